/*
 * Keeps the heading of an OLAP grid: a text for each sliced dimension that the settings name,
 * showing the member that the slice picks. An element joins the text with a copy of the slice and
 * with the fields that can supply the member from a record. The definition's slices are the
 * source, and elements are made or refreshed from them when settings, cube or dimensions change.
 * Before texts are replaced or removed, their looks are kept by dimension name, and makeText gives
 * them to later texts. The lines are cleared before the list of elements changes, and have to be
 * laid out again afterwards.
 */
#include "olap/grid/section_heading.h"

#include "framework/draw/font_manager.h"
#include "framework/objects/archived_class.h"
#include "olap/cubes/query.h"
#include "olap/grid/olap_grid_definition.h"
#include "olap/grid/olap_grid_object.h"
#include "report/bands/section.h"
#include "report/definition/data_kind.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/objects/container_ref.h"
#include "report/text/line_runs.h"
#include "report/text/value_source.h"
#include "text_ids.h"

namespace vr {
namespace {

// Both are twips.
constexpr int32_t kNewTextWidth = 1440;
// SetHeadingSettings takes the size under columns for a heading on the left, and the one under
// rows for any other placement, None included.
constexpr PerAxis<Size> kNewHeadingSize{{8640, 1440}, {1640, 1440}};  // above the grid; beside it

// In an object's location these two say that it belongs to the heading, and which text it is.
constexpr size_t kHeadingPart = 3, kTextPart = 2;
// kNoText stands for the heading itself. Texts are numbered from 0, so an index of 0xFFFF could
// not be told from it.
constexpr uint16_t kInHeading = 2, kNoText = 0xFFFF;

constexpr ArchivedClass kHeadingClasses[] = {
    archived<RDOlapGridSectionHeadingObject>("RDOlapGridSectionHeadingObject"),
    archived<RDSectHeadDimFmtInfo>("RDSectHeadDimFmtInfo"),
    archived<RDSectHeadText>("RDTextObject"),  // It is read as a plain text object.
};

}  // namespace

constinit const ObjectKind kOlapGridSectionHeadingKind{
    .kind = 0,
    .kindClass = 0,
    .exportKind = 84,
    .recordTag = 326,
    .endTag = 327,
    .lengthSize = 4,
    .name = 0,
    .toolTip = textId::olapGridLabels,
    .coclass = nullptr,
    .traits = ObjectTrait::OlapGridSectionHeading,
    .make = makeObject<RDOlapGridSectionHeadingObject>,
};

void registerHeadingClasses() {
  registerArchivedClasses(kHeadingClasses);
}

// ---- The texts

RDSectHeadText::RDSectHeadText(RDOlapGridSectionHeadingObject& heading, std::string_view text)
    : RDTextObject(heading.GetSection()) {
  SetContainerRef(std::make_unique<RDGridSectionHeadingContainerRef>(&heading));
  startWith(text, newTextFont(), {});
  simpleText = true;
}

// The way leads through two owners: the text's container is the heading, and the heading knows its
// grid. Without a container the result is null.
RDReportObject* RDSectHeadText::GetOwningGridObject() const {
  const RDReportObject* heading = ContainerOf(*this);
  return heading ? heading->GetOwningGridObject() : nullptr;
}

void RDSectHeadText::SetSize(Size size) {
  RDTextObject::SetSize(size);
  // A text of another size can move the lines and the body, so the whole grid is laid out again,
  // except during a format event. The cast holds because the heading's owner is an
  // RDOlapGridObject.
  if (auto* grid = static_cast<RDOlapGridObject*>(GetOwningGridObject()); grid && !inFormatEvent())
    grid->Layout();
}

bool RDSectHeadText::DrawContent(QMDrawContext& context, Point offset, std::optional<Color> colour) {
  const Rect box = GetContentRect().moved(offset);
  const Rect inside{box.left + contentInsets.left, box.top + contentInsets.top,
                    box.right - contentInsets.right, box.bottom - contentInsets.bottom};
  // The reference keeps the resolved paragraphs alive while DrawParagraphs works with the bare
  // pointer.
  const Ref<RDParagraphArray> name = BuildResolvedParagraphs(dimension);
  DrawParagraphs(context, inside, {.colour = colour}, /*fillAll=*/false, name.get());
  return true;
}

// ---- The heading

RDOlapGridSectionHeadingObject::RDOlapGridSectionHeadingObject() = default;
RDOlapGridSectionHeadingObject::RDOlapGridSectionHeadingObject(RDOlapGridObject& grid,
                                                               OLAPItemEntry::Placement placement)
    : RDReportObject(grid.GetSection()), placement_(placement) {
  linkTo(grid);
}
RDOlapGridSectionHeadingObject::~RDOlapGridSectionHeadingObject() = default;

void RDOlapGridSectionHeadingObject::linkTo(RDOlapGridObject& grid) {
  // The new reference takes over the offset of the present one; otherwise linking the heading
  // again would move it to the grid's corner.
  const Point offset = GetContainerRef() ? GetContainerRef()->GetOffset() : Point{};
  grid_ = &grid;
  SetContainerRef(std::make_unique<RDGridObjectContainerRef>(&grid, offset));
}

RDReportObject* RDOlapGridSectionHeadingObject::GetOwningGridObject() const {
  return grid_;
}

ErrorCode RDOlapGridSectionHeadingObject::SetSection(RDSection* section) {
  if (auto e = RDReportObject::SetSection(section)) return e;
  // The texts are report objects with a section of their own, so each has to follow the heading.
  for (auto& element : elements_)
    if (auto e = element.text->SetSection(section)) return e;
  return 0;
}

void RDOlapGridSectionHeadingObject::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  RDReportObject::GetUsedFields(fields, walk);
  for (auto& element : elements_) {
    element.text->GetUsedFields(fields, walk);
    // FormatElementText reads these fields, though the text itself does not mention them, so they
    // have to be reported as used too.
    for (const FieldReference& field : element.fields) field.EnumerateFields(fields, walk);
  }
}

// ---- Finding its texts

const RDSectHeadElement* RDOlapGridSectionHeadingObject::GetElementOfObject(
    const RDReportObject& object) const {
  const auto found =
      std::ranges::find_if(elements_, [&](auto& element) { return element.text.get() == &object; });
  // The pointer leads into elements_ and holds only until that list changes. GetObjectLocation
  // subtracts the start of the list from it to get the text's number.
  return found == elements_.end() ? nullptr : &*found;
}

bool RDOlapGridSectionHeadingObject::ContainsObject(const RDReportObject& object) const {
  return &object == this || GetElementOfObject(object);
}

bool RDOlapGridSectionHeadingObject::GetObjectLocation(const RDReportObject& object,
                                                       ObjectLocation& location) const {
  const RDSectHeadElement* element = GetElementOfObject(object);
  if (!element && &object != this) return false;
  location.cell[kHeadingPart] = kInHeading;
  location.cell[kTextPart] = element ? uint16_t(element - elements_.data()) : kNoText;
  return true;
}

RDReportObject* RDOlapGridSectionHeadingObject::GetObjectAtLocation(const ObjectLocation& location) const {
  if (location.cell[kHeadingPart] != kInHeading) return nullptr;
  const uint16_t text = location.cell[kTextPart];
  if (text == kNoText) return const_cast<RDOlapGridSectionHeadingObject*>(this);
  // A location may be older than the present texts, so its number is checked: with three texts, 3
  // gives null.
  return text < elements_.size() ? elements_[text].text.get() : nullptr;
}

// ---- What they show

// In a report that is made of a cube, a column with the names of members has a twin with their aliases.
ErrorCode RDOlapGridSectionHeadingObject::gatherFields(RDSectHeadElement& element) const {
  const bool wantsAliases =
      grid_->GetDefinition().GetUseAliases() && GetReportDefinition()->settings.dataKind == kOlapData;
  element.fields.clear();
  for (RDFieldDefinition* field : element.slice->GetFields()) {
    // Fields that do not belong to the slice's dimension are taken as they are.
    if (wantsAliases && IsFieldOfDimension(element.slice->GetDimensionName(), *field)) {
      ComPtr<IOlapDimension> dimension;
      if (auto e = element.slice->GetDimensionField()->GetDimension(dimension)) return e;
      // The call gets `field` as the one to look up and also as the place for its result, so from
      // here on it is the twin.
      if (auto e = GetGenerationOrLevelField(*dimension, GetReportDefinition()->GetFieldManager(), *field,
                                             /*wantLevel=*/false, field))
        return e;
    }
    // Should two fields lead to the same twin, it is listed once. The order of the slice's fields
    // is kept, and FormatElementText passes them on in it.
    if (!std::ranges::count(element.fields, field, &FieldReference::get))
      element.fields.emplace_back(nullptr, field);
  }
  return 0;
}

// Names a member. After a failure the name is what the member's unique name says. The default member, for
// which a slice needs no name, goes by that of its dimension.
ErrorCode RDOlapGridSectionHeadingObject::nameMember(const RDSectHeadElement& element,
                                                     std::string& text) const {
  const RDOlapGridQualifyDimCondition& slice = *element.slice;
  // The text goes from the plainest name to the best one, so a return at any point below leaves
  // something to show.
  text = slice.GetDimensionName();
  if (slice.IsFieldDriven() || !slice.GetDimensionField()) return 0;
  const std::string& member = slice.GetMemberName();
  if (member.empty()) return 0;
  // Takes what follows the last backslash, so Time\2004\Q1 gives Q1. Without a backslash rfind
  // returns npos, adding 1 wraps it to 0, and the whole name is taken.
  text = member.substr(member.rfind('\\') + 1);
  std::string name;
  // The result goes into a string of its own, so that a failure leaves the name from the line
  // above untouched.
  if (auto e = slice.GetDimensionField()->GetMemberDisplayName(member, grid_->GetDefinition().GetUseAliases(),
                                                               name))
    return e;
  text = std::move(name);
  return 0;
}

ErrorCode RDOlapGridSectionHeadingObject::FormatElementText(const RDSectHeadElement& element,
                                                            DSRecordReader& reader, std::string& text) const {
  // The text as it stands is the answer unless the slice is driven by fields and these give
  // something that is not empty for the current record.
  text = element.text->GetText();
  if (!element.slice->IsFieldDriven()) return 0;
  CurrentRecordValues values(reader);
  std::vector<RDFieldDefinition*> fields;
  for (const FieldReference& field : element.fields)
    if (field) fields.push_back(field.get());
  std::string member;
  if (auto e = getFirstText(fields, values, member)) return e;
  if (!member.empty()) text = std::move(member);
  return 0;
}

ErrorCode RDOlapGridSectionHeadingObject::makeElement(const RDOlapGridQualifyDimCondition& slice,
                                                      RDSectHeadElement& element) const {
  // The element owns a copy, so it does not depend on how long the definition keeps its slice. It
  // does not follow changes to that slice either, which is why refreshElements makes the copy
  // anew.
  element.slice = RDOlapGridQualifyDimCondition::CreateCopy(slice);
  return gatherFields(element);
}

// The element must have been through makeElement, since the dimension's name comes from its slice.
// The text starts at the standard width and one line of its font high; a look that was kept for
// the dimension then replaces both.
void RDOlapGridSectionHeadingObject::makeText(RDSectHeadElement& element, std::string_view text) {
  element.text = std::make_unique<RDSectHeadText>(*this, text);
  element.text->dimension = element.slice->GetDimensionName();
  element.text->SetWidth(kNewTextWidth);
  if (const LogicalFont* font = element.text->GetFont())
    element.text->SetHeight(toTwips(lineHeightOf(font->GetMetrics())));
  const RDSectHeadDimFmtInfo* look = findLook(element.text->dimension);
  if (!look) return;
  // If the former format or border cannot be applied, that is passed over: the text can show its
  // member without them.
  static_cast<void>(element.text->SetObjectFormat(look->format));
  static_cast<void>(element.text->SetAdornment(look->border));
  element.text->SetFirstFontColour(look->look);
  element.text->SetWidth(look->size.cx);
  element.text->SetHeight(look->size.cy);
}

// ---- How they look

RDSectHeadDimFmtInfo* RDOlapGridSectionHeadingObject::findLook(std::string_view dimension) const {
  // The result belongs to looks_. It stays valid when the list grows, because the list holds
  // pointers, but not when its entry is erased.
  const auto found = std::ranges::find_if(looks_, [&](auto& look) { return look->dimension == dimension; });
  return found == looks_.end() ? nullptr : found->get();
}

void RDOlapGridSectionHeadingObject::keepLooks() {
  for (auto& element : elements_) {
    const RDSectHeadText& text = *element.text;
    RDSectHeadDimFmtInfo* look = findLook(text.dimension);
    // There is one look for each dimension, and a newer text overwrites what an earlier one left.
    if (!look) look = looks_.emplace_back(std::make_unique<RDSectHeadDimFmtInfo>()).get();
    look->dimension = text.dimension;
    look->format = *text.GetObjectFormat();
    look->border.Assign(*text.GetAdornment());
    // A text without a font colour leaves the one in the look as it was.
    if (text.GetFontColour()) look->look = *text.GetFontColour();
    look->size = text.GetSize();
  }
}

// ---- Which dimensions it shows

void RDOlapGridSectionHeadingObject::GetHeadingSettings(OLAPItemEntry& settings) const {
  settings.placement = placement_;
  settings.verticalSpacing = spacing_.cy;
  settings.horizontalSpacing = spacing_.cx;
  settings.dimensions.clear();
  for (auto& element : elements_)
    settings.dimensions.emplace_back(nullptr, element.slice->GetDimensionField());
}

ErrorCode RDOlapGridSectionHeadingObject::SetHeadingSettings(const OLAPItemEntry& settings, bool force) {
  const RDOlapGridQualifyDimConditionList& slices = grid_->GetDefinition().GetSlices();
  // This has to be found out first: the placement and the lines it compares are overwritten below.
  const bool moves = force || settings.placement != placement_ || lines_.empty();
  return guarded([&]() -> ErrorCode {
    // What can be refused is tried on these local lists first. If one dimension fails, the heading
    // still has its former texts, lines and placement.
    std::vector<RDSectHeadElement> elements;
    std::vector<std::string> names;
    for (const FieldReference& dimension : settings.dimensions) {
      const auto slice = std::ranges::find_if(
          slices, [&](auto& slice) { return slice->GetDimensionField() == dimension.get(); });
      // A dimension without a slice refuses the settings as a whole. The empty reference needs its
      // own test, as it would match a slice whose dimension field is null.
      if (!dimension || slice == slices.end()) return QMSetError(error::notSupported);
      if (auto e = makeElement(**slice, elements.emplace_back())) return e;
      if (auto e = nameMember(elements.back(), names.emplace_back())) return e;
    }

    // This has to run while elements_ still holds the former texts and before makeText looks for
    // their looks. A dimension that is left out now and named again later thus gets its look back.
    keepLooks();
    for (size_t i = 0; i < elements.size(); ++i) makeText(elements[i], names[i]);
    lines_.clear();
    elements_ = std::move(elements);
    setPlacement(settings.placement, {settings.horizontalSpacing, settings.verticalSpacing});
    // If the placement stays and there were lines, the heading keeps its size and its wrap width,
    // unless `force` asks for new ones.
    if (moves) {
      setOwnSize(placement_ == OLAPItemEntry::Left ? kNewHeadingSize.columns : kNewHeadingSize.rows);
      wrapWidth_ = GetWidth();
    }
    ensureWidth();
    return 0;
  });
}

void RDOlapGridSectionHeadingObject::removeUnslicedOnes() {
  const RDOlapGridQualifyDimConditionList& slices = grid_->GetDefinition().GetSlices();
  const auto isGone = [&](const RDSectHeadElement& element) {
    return !FindSlice(slices, element.text->dimension);
  };
  // If no text has to go, the lines stay valid and are left alone.
  if (std::ranges::none_of(elements_, isGone)) return;
  // The looks are read from the texts, so they have to be kept before these are erased.
  keepLooks();
  lines_.clear();
  std::erase_if(elements_, isGone);
}

void RDOlapGridSectionHeadingObject::refreshElements() {
  const RDOlapGridQualifyDimConditionList& slices = grid_->GetDefinition().GetSlices();
  // After this call each element left has a slice of its dimension, and only therefore can the
  // result of FindSlice be dereferenced below.
  removeUnslicedOnes();
  for (auto& element : elements_) {
    std::string name;
    static_cast<void>(makeElement(*FindSlice(slices, element.text->dimension), element));
    // A failure need not be told here, since nameMember leaves a usable name in any case.
    static_cast<void>(nameMember(element, name));
    static_cast<void>(element.text->SetText(name));
  }
  LayoutLines();
}

void RDOlapGridSectionHeadingObject::RefreshAfterCubeChange() {
  // The order matters: the refresh keeps the looks of texts that it removes, and the next step
  // drops those whose dimension has no slice in the new cube.
  refreshElements();
  std::erase_if(looks_,
                [&](auto& look) { return !FindSlice(grid_->GetDefinition().GetSlices(), look->dimension); });
}

// The cube has lost a dimension that the heading names. Its look cannot be wanted again, and all others that
// are kept go with it; the texts that stay have theirs.
void RDOlapGridSectionHeadingObject::RefreshAfterReconcile() {
  const size_t before = elements_.size();
  removeUnslicedOnes();
  // If the number is the same, no text was removed, and the texts and looks stay as they are.
  if (elements_.size() == before) return;
  converted_.clear();
  // The removal above has just put looks in here, so clearing has to come after it. The refresh
  // below finds nothing more to remove and therefore adds none.
  looks_.clear();
  refreshElements();
}

}  // namespace vr

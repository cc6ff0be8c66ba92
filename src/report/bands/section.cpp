// A section and its objects. Its guidelines lie in section_guidelines.cpp, its stored forms in
// band_records.cpp.
#include "report/bands/section.h"

#include "framework/app/message.h"
#include "framework/base/letters.h"
#include "framework/print/printer.h"
#include "model/library.h"
#include "platform/base/enum_size.h"
#include "platform/com/type.h"
#include "report/bands/areas.h"
#include "report/bands/design_limits.h"
#include "report/bands/layout_edits.h"
#include "report/bands/rulers.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/summary_field.h"
#include "report/needs/automation.h"
#include "report/needs/grids.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kFormattedNameTag = 91;

// The dispatch ids of its options, in the order in which clients hear of them.
enum OptionProperty : int32_t {
  BackColor = 0x70,
  Suppress = 0x72,
  KeepTogether = 0x74,
  // The five names after it count on from here, so NewPageAfter is 0xC2 and SuppressIfBlank is
  // 0xC6. A name put in between would shift the ids of those that follow.
  NewPageBefore = 0xC1,
  NewPageAfter,
  ResetPageNumberAfter,
  PrintAtBottomOfPage,
  UnderlaySection,
  SuppressIfBlank,
};
constexpr OptionProperty kOptionProperties[] = {
    BackColor,           Suppress,        NewPageBefore,   NewPageAfter, KeepTogether, ResetPageNumberAfter,
    PrintAtBottomOfPage, UnderlaySection, SuppressIfBlank,
};
// HideForDrillDown and AreaValue are an area's, and clients do not get the two without a formula.
constexpr size_t kOptionsWithoutProperty = 4;
// Nine ids and the four options without one have to make up the whole of SectionOption. A new
// option stops the build until it is listed above or counted among the four.
static_assert(std::size(kOptionProperties) + kOptionsWithoutProperty == enumSize<SectionOption>());

// Answers a reference, so callers need no test for null: a kind of area that has no row in the
// table ends in an exception.
const BandRow& bandOf(const RDSection& section) {
  const BandRow* band = bandRow(section.GetAreaKind(), section.IsHeader());
  if (!band) QMThrowError(error::notSupported);
  return *band;
}

// A section of a group is named with its grouping, or not at all.
std::string withGrouping(std::string name, const RDSection& section, RDGroupAreaPair::Wording wording) {
  // The cast gives null for a section without an area as well as for one outside groups, and both
  // keep their plain name. An empty grouping in a group drops the name too, so the answer is then
  // empty.
  const auto* group = dynamic_cast<const RDGroupAreaPair*>(section.GetAreaPair());
  if (!group) return name;
  const std::string grouping = group->DescribeGrouping(wording);
  return grouping.empty() ? "" : name + grouping;
}

// Answers null for objects of other kinds. A field object may also have no definition, so callers
// test the answer before they use it.
RDFieldDefinition* shownField(const RDReportObject& object) {
  return object.IsFieldObject() ? object.GetFieldDefinition() : nullptr;
}

const RDSummaryFieldDefinition* asSummary(const RDFieldDefinition* field) {
  return field && field->IsSummaryField() ? static_cast<const RDSummaryFieldDefinition*>(field) : nullptr;
}

// Answers the first match in drawing order. The cast to RDFieldObject holds because shownField
// gives a field only for objects that say they are field objects.
template <class Matches>
RDFieldObject* findShowing(const QMOwnerArray<RDReportObject>& objects, Matches matches) {
  for (auto& object : objects)
    if (const RDFieldDefinition* field = shownField(*object); field && matches(field))
      return static_cast<RDFieldObject*>(object.get());
  return nullptr;
}

// Appends to the list without emptying it, so that one list can gather from several sections. The
// kind must be a trait of drawing objects, because the cast relies on it.
void collectDrawings(const QMOwnerArray<RDReportObject>& objects, ObjectTrait kind,
                     std::vector<RDDrawingObject*>& drawings) {
  for (auto& object : objects)
    if (object->kind().hasAny(kind)) drawings.push_back(static_cast<RDDrawingObject*>(object.get()));
}

}  // namespace

RDSection::RDSection() = default;

// bandOf reads identifier_ while the other members are still being made. It works because the
// class declares identifier_ before height_ and options_; that order of declaration must stay.
RDSection::RDSection(RDArea& area, uint16_t index)
    : identifier_{area.GetIdentifier(), index},
      height_(bandOf(*this).height),
      options_(identifier_.kind, identifier_.header, true) {
  setArea(&area);
  GetName();  // gives it one
}

// Dependents hear of the end first, while the section is still whole. The list of spanning objects
// is swapped for an empty one before the walk, since SetEndSection may call RemoveSpanningObject,
// which would change the list under the loop. The area is let go last, so GetReportDefinition
// still answers while the ruler and the objects are destroyed.
RDSection::~RDSection() {
  NotifyDependents(HintDeleted);
  for (RDDrawingObject* object : std::exchange(spanning_, {})) object->SetEndSection(nullptr);
  ruler_.reset();
  objects_.DeleteAll();
  setArea(nullptr);
}

std::unique_ptr<RDSection> RDSection::CreateSection(uint16_t index) const {
  return area_ ? std::make_unique<RDSection>(*area_, index) : nullptr;
}

Kept<QMProxy> RDSection::CreateProxy() {
  return createAutomationProxy(*this);
}

// ---- Where it stands

void RDSection::placeIn(RDArea& area, uint16_t index) {
  // Does nothing if the section stays in its area; then only the identifier changes, as when
  // sections are numbered anew.
  setArea(&area);
  identifier_ = {area.GetIdentifier(), index};
}

// Keeps the pointer and the registration in step: the section is a dependent of exactly the area
// that it points to. That is how it hears of the area's deletion and drops the pointer before it
// dangles.
void RDSection::setArea(RDArea* area) {
  if (area == area_) return;
  if (area_) area_->RemoveDependent(this);
  area_ = area;
  if (area_) area_->AddDependent(this);
}

void RDSection::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint == HintDeleted && source == area_) setArea(nullptr);
}

RDAreaPair* RDSection::GetAreaPair() const {
  return area_ ? area_->GetAreaPair() : nullptr;
}

RDReportDefinition* RDSection::GetReportDefinition() const {
  return area_ ? area_->GetReportDefinition() : nullptr;
}

QMDocBase* RDSection::GetDocument() const {
  return area_ ? area_->GetDocument() : nullptr;
}

bool RDSection::GetClassID(GUID& id) const {
  id = typeSection.iid;
  return true;
}

bool RDSection::CanInsertSummaryField() const {
  return GetAreaKind() == AreaKind::Report || GetAreaKind() == AreaKind::Group;
}

// Group numbers in the identifier count from 0, so with three groups the innermost is 2. There a
// chart of details is taken only for the pair's own group number; in group 0 or in the report's
// areas any number will do. A section that has a report also has an area, which makes the call on
// the area pair possible.
bool RDSection::CanInsertChart(VRGraphDataType data, int16_t groupNumber) const {
  const RDReportDefinition* report = GetReportDefinition();
  if (!report || !CanInsertSummaryField()) return false;
  const bool ownGroup = groupNumber == GetAreaPair()->GetGroupNumber();
  const bool isInnermost =
      GetAreaKind() == AreaKind::Group && identifier_.groupNumber == report->GetNumberOfGroups() - 1;
  switch (data) {
    case vrGroupGraph: return true;
    case vrDetailGraph: return ownGroup || !isInnermost;
    case vrCrossTabGraph:
    case vrOlapGraph: return ownGroup;
  }
  return false;
}

// ---- Names

std::string RDSection::GetDefaultNamePrefix() const {
  return resourceText(textId::sectionKind);
}

std::string RDSection::MakeLetterSuffix(uint16_t index, bool capitals) {
  return lettersOf(index, capitals ? 'A' : 'a');
}

std::string RDSection::formatName(uint32_t textId) const {
  // A section that has just been made is not in the area's list yet, so this counts only the
  // others. With one section already there, a new second one is described without a letter until
  // it is inserted.
  const bool alone = area_ && area_->GetSections().GetSize() == 1;
  const std::string suffix = alone ? "" : MakeLetterSuffix(identifier_.index);
  // Readers see groups counted from 1, so group number 0 is shown as 1. If the text cannot be
  // formatted, the name is empty.
  return (GetAreaKind() == AreaKind::Group ? QMFormatMessage(textId, identifier_.groupNumber + 1, suffix)
                                           : QMFormatMessage(textId, suffix))
      .value_or("");
}

std::string RDSection::GetDescription() const {
  return withGrouping(formatName(bandOf(*this).name), *this, RDGroupAreaPair::Wording::Long);
}

std::string RDSection::GetLongDescription() const {
  return withGrouping(formatName(bandOf(*this).name), *this, RDGroupAreaPair::Wording::Middle);
}

std::string RDSection::GetShortDescription() const {
  return withGrouping(formatName(bandOf(*this).name), *this, RDGroupAreaPair::Wording::Short);
}

std::string RDSection::GetAbbreviation() const {
  return formatName(bandOf(*this).abbreviation);
}

const std::string& RDSection::GetXmlTagName() {
  return nameXmlTag(xmlTag_, GetReportDefinition(), GetDescription(), "FormattedSection",
                    GetAreaKind() == AreaKind::Page || (area_ && area_->suppressXmlTags));
}

// ---- Height and options

void RDSection::GrowTo(int32_t height) {
  // Growing needs a report, so the section must stand in an area of one. An equal height changes
  // nothing and makes no edit.
  if (height > GetHeight()) SetSectionHeight(*GetReportDefinition(), *this, height);
}

// A height of -50 becomes 0, and one above the limit becomes the limit. In the format event the
// value goes to the override, which ClearTemporaries resets, so the design's height comes back
// afterwards.
void RDSection::SetHeight(int32_t height) {
  height_.set(std::clamp(height, 0, kLongestDesignLength), IsInFormatEvent());
}

// The first call within a format event copies the options into a set for the event, and later
// calls overwrite that set; the design's options stay as they are. Callers may hand back what
// GetSectionOptions gave them, hence the test against assigning an object to itself.
void RDSection::SetSectionOptions(const RDSectionOptions& options) {
  if (IsInFormatEvent() && !eventOptions_) {
    eventOptions_ = std::make_unique<RDSectionOptions>(options);
    return;
  }
  RDSectionOptions& target = IsInFormatEvent() ? *eventOptions_ : options_;
  if (&target != &options) target.Assign(options);
}

bool RDSection::IsVisible() const {
  return !(area_ && area_->GetOptions()->suppress) && !options_->suppress;
}

void RDSection::NotifyOptionsChanged() {
  if (!GetExistingProxy()) return;
  for (OptionProperty property : kOptionProperties) firePropertyChange(*this, property);
}

// In an area of several columns a column's width counts, unless it is 0, which falls through to
// the page. Paper 12240 wide with margins of 360 on both sides gives 11520. Without a report or a
// printer the answer is 0.
int32_t RDSection::GetWidth() const {
  const RDReportDefinition* report = GetReportDefinition();
  if (!report) return 0;
  if (area_->IsMultiColumn() && report->settings.layout.width) return report->settings.layout.width;
  Printer* printer = report->GetPrinter();
  PageMargins margins;
  report->GetPageMargins(margins);
  return printer ? printer->GetPaperSize().cx - margins.left - margins.right : 0;
}

// A line or a box counts with its top where it begins and with its end point where it ends, since
// it may cross sections. A box that starts at 200 here and ends at 900 in another section asks for
// 200 here and 900 there. An empty section needs 0.
int32_t RDSection::GetMinimumHeight(bool allGuidelines) const {
  int32_t lowest = 0;
  for (auto& object : objects_)
    lowest =
        std::max(lowest, object->IsDrawingObject() ? object->GetPosition().y : object->GetFullRect().bottom);
  for (const RDDrawingObject* object : spanning_) lowest = std::max(lowest, object->endPoint.y);
  if (ruler_)
    for (auto& guideline : ruler_->GetGuidelines())
      if (allGuidelines || !guideline->GetConnections().IsEmpty())
        lowest = std::max(lowest, guideline->GetPosition());
  return lowest;
}

int32_t RDSection::GetContentWidth() const {
  int32_t right = 0;
  for (auto& object : objects_) right = std::max(right, object->GetFullRect().right);
  return right;
}

// What may end in another section counts only with its beginning.
int32_t RDSection::GetObjectBottom(const RDReportObject& object) {
  const int32_t top = object.GetPosition().y;
  if (object.IsBoxObject()) return top + static_cast<const RDBoxObject&>(object).GetLineThickness();
  if (object.IsLineObject() && !static_cast<const RDLineObject&>(object).IsHorizontal()) return top;
  return object.GetFullRect().bottom;
}

// ---- Formatting

void RDSection::LeaveFormatting() {
  state_ = SectionState::Design;
  ClearTemporaries();
  if (!GetExistingProxy()) return;
  // Texts also forget that a format event has changed the last one that was printed.
  for (auto& object : objects_) object->ClearFormattingState();
}

void RDSection::ClearTemporaries() {
  // Reads the flag and clears it in one step, so the work is done once per format event and a
  // second call returns at once.
  if (!std::exchange(hadFormatEvent_, false)) return;
  eventOptions_.reset();
  height_.reset();
  for (auto& object : objects_) object->ClearFormattingState();
}

bool RDSection::HasEventLayout() const {
  return height_.isOverridden() ||
         std::ranges::any_of(objects_, [](auto& object) { return object->HasEventLayout(); });
}

RDSection::FormatEventScope::FormatEventScope(RDSection& section) : section_(section) {
  // This must come before the flag is set, since it would clear it again. It also removes what a
  // client set at an earlier printing, so each event starts from the design.
  section_.ClearTemporaries();
  section_.hadFormatEvent_ = true;
  section_.state_ = SectionState::FormatEvent;
}

// The state goes to Formatting, not back to Design, and the flag stays set. What the client has
// changed therefore remains in force for the printing, until ClearTemporaries runs.
RDSection::FormatEventScope::~FormatEventScope() {
  section_.EnterFormatting();
}

void RDSection::FireFormatEvent(DSRecordReader* reader) {
  if (!GetExistingProxy()) return;
  const SectionState before = state_;  // Pages may be formatted without a run, which would end the state.
  // A failure in the client's handler is caught as a code here and thrown again only after the
  // state has been put back. Otherwise an exception would leave the section in the wrong state.
  const ErrorCode failure = guarded([&] { fireSectionFormatEvent(*this, reader); });
  state_ = before;
  QMThrowError(failure);
}

ErrorCode RDSection::WriteFormattedName(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(kFormattedNameTag, kPageRecordVersion, 4)) return e;
  if (auto e = stream.WriteStringInCharset(GetName())) return e;
  return stream.EndRecord();
}

// ---- Objects

int32_t RDSection::IndexOfObject(const RDReportObject* object) const {
  return objects_.Find(object);
}

RDReportObject& RDSection::AddObject(std::unique_ptr<RDReportObject> object) {
  return InsertObject(std::move(object), -1);
}

RDReportObject& RDSection::InsertObject(std::unique_ptr<RDReportObject> inserted, int32_t index) {
  // Taken before the pointer moves into the list, because `inserted` is empty after that.
  RDReportObject& object = *inserted;
  objects_.InsertAt(At{index}, std::move(inserted));
  static_cast<void>(object.SetSection(this));  // it stands here even when it cannot work here
  return object;
}

// The caller becomes the owner, and the object is destroyed if the answer is dropped.
std::unique_ptr<RDReportObject> RDSection::RemoveObject(const RDReportObject& object) {
  return objects_.Remove(&object);
}

int32_t RDSection::SetObjectIndex(const RDReportObject& object, int32_t index) {
  std::unique_ptr<RDReportObject> moved = objects_.Remove(&object);
  if (!moved) return kNotFound;
  // The bound is the size without the moved object. Of four objects three remain, so an index of 9
  // becomes 3, the last place. Here -1 means the first place, while for InsertObject it means the
  // end.
  index = std::clamp(index, 0, objects_.GetSize());
  objects_.InsertAt(At{index}, std::move(moved));
  return index;
}

// The object leaves the list before its dependents are told, so they no longer find it in the
// section. It lives until they have been told and is destroyed on return; callers must not use the
// reference after success. An object from elsewhere is refused and left alone.
ErrorCode RDSection::DeleteObject(RDReportObject& object) {
  const std::unique_ptr<RDReportObject> removed = RemoveObject(object);
  if (!removed) return QMSetError(error::notSupported);
  removed->ReleaseExternalData();
  removed->NotifyDependents(HintDeleted);
  return 0;
}

ErrorCode RDSection::DeleteChartObjects() {
  // Going backwards keeps the indexes still to be visited valid. If deleting object 4 of five also
  // takes object 2, three remain: index 3 is skipped, and the former object 3 is met at index 2.
  for (int32_t i = objects_.GetSize(); i--;)
    if (i < objects_.GetSize() && objects_[i]->IsChartObject())  // one may take others with it
      if (auto e = DeleteObject(*objects_[i])) return e;
  return 0;
}

void RDSection::AddSpanningObject(RDDrawingObject& object) {
  // The section does not own these objects. One that is added twice stands here twice, and a
  // single removal takes out both entries.
  spanning_.push_back(&object);
}

void RDSection::RemoveSpanningObject(RDDrawingObject& object) {
  std::erase(spanning_, &object);
}

int32_t RDSection::CountSubreports() const {
  return int32_t(std::ranges::count_if(objects_, [](auto& object) { return object->IsSubreportObject(); }));
}

// With a text, a chart, a field and a second chart in the section, the second chart gets 1. An
// answer of 0 means the first chart or one that is not here.
int32_t RDSection::IndexOfChart(const RDReportObject& chart) const {
  int32_t index = 0;
  for (auto& object : objects_) {
    if (!object->IsChartObject()) continue;
    if (object.get() == &chart) return index;
    ++index;
  }
  return 0;
}

void RDSection::CollectBoxes(std::vector<RDDrawingObject*>& boxes) const {
  collectDrawings(objects_, ObjectTrait::Box, boxes);
}

void RDSection::CollectLines(std::vector<RDDrawingObject*>& lines) const {
  collectDrawings(objects_, ObjectTrait::Line, lines);
}

void RDSection::CollectFieldDefinitions(std::vector<RDFieldDefinition*>& fields) const {
  for (auto& object : objects_)
    if (RDFieldDefinition* field = shownField(*object)) fields.push_back(field);
}

void RDSection::CollectSummaries(std::vector<RDFieldDefinition*>& summaries) const {
  for (auto& object : objects_)
    if (RDFieldDefinition* field = shownField(*object); asSummary(field)) summaries.push_back(field);
}

void RDSection::VisitUsedFields(FieldCollector& fields, FieldWalk walk) const {
  options_.GetUsedFields(fields, walk);
  for (auto& object : objects_) object->GetUsedFields(fields, walk);
}

bool RDSection::HasMarkedObject(bool deep) const {
  return std::ranges::any_of(objects_, [&](auto& object) {
    return deep ? object->HasDeferredContentDeep() : object->HasDeferredContent();
  });
}

void RDSection::InvalidateLayouts() {
  for (auto& object : objects_) object->InvalidateLayout();
}

void RDSection::RefreshObjectLayouts() {
  for (auto& object : objects_) object->OnDefaultFormatsChanged();
}

// Stops at the first grid that fails; the objects after it are then not refreshed.
ErrorCode RDSection::RefreshObjects() {
  for (int32_t i = 0; i < objects_.GetSize(); ++i) {
    if (objects_[i]->IsTextObject()) static_cast<RDTextObject*>(objects_[i])->RebuildFieldIndex();
    if (objects_[i]->IsGridObject())
      if (auto e = dynamic_cast<GridContents&>(*objects_[i]).RemoveEmptyGroups()) return e;
  }
  return 0;
}

void RDSection::AssignObjectNames() {
  for (auto& object : objects_) object->GetName();  // gives one to those without
}

// ---- Finding objects

bool RDSection::FindElement(const RDReportObject& element, ObjectLocation& location) const {
  ObjectLocation found;
  // The object itself is looked for first, which leaves the cell at its default. Only then is each
  // object asked whether it contains the element, and the first that does gives the place and the
  // cell. The caller's location is written only on success.
  int32_t place = IndexOfObject(&element);
  for (int32_t i = 0; place == kNotFound && i < objects_.GetSize(); ++i)
    if (objects_[i]->GetObjectLocation(element, found)) place = i;
  // No location names an object that a stored section has no room for.
  if (place == kNotFound || place >= ObjectLocation().place) return false;
  location.place = uint16_t(place);
  location.cell = found.cell;
  return true;
}

RDReportObject* RDSection::GetElement(const ObjectLocation& location) const {
  if (location.place >= objects_.GetSize()) return nullptr;
  RDReportObject* object = objects_[location.place];
  // Reverses FindElement: the default cell stands for the object itself, and any other cell is
  // looked up within it.
  return location.cell == ObjectLocation().cell ? object : object->GetObjectAtLocation(location);
}

RDFieldObject* RDSection::FindFieldObject(const RDFieldDefinition& wanted) const {
  return findShowing(objects_, [&](const RDFieldDefinition* field) { return field == &wanted; });
}

RDFieldObject* RDSection::FindSummaryObject(const SummaryOperands& wanted) const {
  return findShowing(objects_, [&](const RDFieldDefinition* field) {
    if (!asSummary(field)) return false;
    SummaryOperands operands = asSummary(field)->GetOperands();
    operands.hierarchical = wanted.hierarchical;  // does not count
    return operands == wanted;
  });
}

// The percentage summarizes another summary, and it is the operation of that inner one which is
// compared. A percentage whose summarized field is no summary does not match.
RDFieldObject* RDSection::FindGroupSummaryObject(VRSummaryType operation, int16_t baseGroup) const {
  return findShowing(objects_, [&](const RDFieldDefinition* field) {
    const RDSummaryFieldDefinition* share = asSummary(field);
    if (!share || !share->IsPercentage() || share->GetPercentageBaseGroup() != baseGroup) return false;
    const RDSummaryFieldDefinition* total = asSummary(share->GetSummarizedField());
    return total && total->GetSummaryOperation() == operation;
  });
}

RDTextObject* RDSection::FindTextObjectByText(std::string_view text) const {
  for (auto& object : objects_)
    if (object->IsTextObject() && static_cast<RDTextObject&>(*object).GetText() == text)
      return static_cast<RDTextObject*>(object.get());
  return nullptr;
}

RDTextObject* RDSection::FindHeadingTextObject(const RDFieldDefinition& field) const {
  if (RDTextObject* heading = FindTextObjectByText(field.GetColumnHeading())) return heading;
  // In older reports it may be the database's description, however long.
  const std::string description = field.GetDatabaseDescription();
  // An empty description would match the first text object without text, so it is not looked for.
  return description.empty() ? nullptr : FindTextObjectByText(description);
}

}  // namespace vr

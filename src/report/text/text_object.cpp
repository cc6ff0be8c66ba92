/*
 * Holds a report text as paragraphs of text runs and embedded fields, and keeps the designed text
 * apart from one that a format event sets for the time being. A new text gets its first paragraph
 * and run from startWith, and SetText swaps all paragraphs at once through replaceParagraphs.
 * Fields point back to this object as their owner, so paragraphs that come in here are given that
 * owner, and the destructor cuts the links. Notices about fields arrive in OnDependencyChanged.
 * While engine_ holds an editor's document, deleting a field or changing the section works on that
 * document as well as on the paragraphs.
 */
#include "report/text/text_object.h"

#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "model/library.h"
#include "report/bands/design_limits.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/objects/container_ref.h"
#include "report/objects/field_object.h"
#include "report/objects/group_naming.h"
#include "report/objects/moved_total.h"
#include "report/objects/object_format.h"
#include "text_ids.h"

namespace vr {
namespace {

// The end tag is derived, so the number after each record tag must stay free: 165 ends with 166,
// and 167 with 168. The two kinds differ only in tag, maker and the trait that is added to Text.
constexpr ObjectKind textKind(uint16_t recordTag, ObjectTrait trait, decltype(ObjectKind::make) make) {
  return {.kind = 2,
          .kindClass = 1,
          .exportKind = 28,
          .recordTag = recordTag,
          .endTag = uint16_t(recordTag + 1),
          .lengthSize = 4,
          .name = textId::textKind,
          .toolTip = textId::textObject,
          .coclass = &typeTextObject,
          .traits = ObjectTrait::Text | trait,
          .make = make};
}

// Answers null for an empty text, for a second paragraph even if that one is empty, and for a
// paragraph with no element or several.
const RDParagraphElement* onlyElement(const RDParagraphArray& paragraphs) {
  return paragraphs.GetSize() == 1 && paragraphs[0]->GetElements().size() == 1 ? &paragraphs[0]->GetElement(0)
                                                                               : nullptr;
}

}  // namespace

constinit const ObjectKind kTextObjectKind = textKind(165, ObjectTrait::CanCopy, makeObject<RDTextObject>);
constinit const ObjectKind kTextInCrossTabKind =
    textKind(167, ObjectTrait::InCrossTab, makeObject<RDTextObjectInCrossTab>);

RDTextObject::RDTextObject() = default;

RDTextObject::RDTextObject(RDSection* section) : RDReportObject(section) {
  if (section) MakeDefaultName();
}

// Only the section is taken from the source; its attributes and event settings do not come along.
// The paragraphs still name their former owner when they are moved in, so RebuildFieldIndex has to
// follow.
RDTextObject::RDTextObject(const RDTextObject& source, RDParagraphArray&& formatted)
    : RDTextObject(source.GetSection()) {
  paragraphs_.Assign(std::move(formatted));
  RebuildFieldIndex();
}

// Others may keep this text's fields, and letting go of one field may end the next one: none may call back.
RDTextObject::~RDTextObject() {
  // A field that has passed to another owner keeps it; only links that lead here are cut.
  for (RDFieldElement* field : GetFieldElements())
    if (field->GetOwner() == this) field->SetOwner(nullptr);
  // The editor's document can hold fields that the paragraphs do not, so it is searched too.
  // Embeds count from 1, which is why n runs from the count down to 1, and an embed may have no
  // element.
  for (int32_t n = engine_ ? engine_->GetEmbedCount() : 0; n > 0; --n)
    if (RDFieldElement* field = engine_->GetEmbedAt(n).element; field && field->GetOwner() == this)
      field->SetOwner(nullptr);
}

// Without a font it takes the one for new texts. The text is marked simple without being looked
// at, so callers should pass a single line.
std::unique_ptr<RDTextObject> RDTextObject::CreateWithText(RDSection* section, std::string_view text,
                                                           LogicalFont* font, Color colour) {
  auto object = std::make_unique<RDTextObject>(section);
  object->startWith(text, font ? font : object->newTextFont(), colour);
  object->simpleText = true;
  return object;
}

ErrorCode RDTextObject::CreateForSection(std::unique_ptr<RDTextObject>& result, RDSection* section) {
  // The result stays null on every failure, as the object is handed over only after the font was
  // found and the first run made.
  result = nullptr;
  return guarded([&]() -> ErrorCode {
    auto object = std::make_unique<RDTextObject>(section);
    LogicalFont* font = object->newTextFont();
    if (!font) return QMSetError(error::textEngineFailed);
    object->startWith("", font, {});
    result = std::move(object);
    return 0;
  });
}

std::unique_ptr<RDTextObject> RDTextObject::makeTemporary(RDSection* section) {
  // The default constructor is used because the one with a section would also make a name. The
  // section is reachable through the container reference alone.
  auto object = std::make_unique<RDTextObject>();
  object->SetContainerRef(std::make_unique<RDSectionContainerRef>(section));
  return object;
}

FontManager* RDTextObject::fonts() const {
  RDReportDefinition* definition = GetReportDefinition();
  return definition ? definition->GetFontManager() : nullptr;
}

LogicalFont* RDTextObject::newTextFont() const {
  return fonts() ? GetNewObjectFont(*fonts(), NewObjectFontSlot::Text) : nullptr;
}

void RDTextObject::report(ErrorCode failure) const {
  // A failure of 0 means success and is not reported; without a report definition there is nobody
  // to tell.
  if (RDReportDefinition* definition = failure ? GetReportDefinition() : nullptr)
    definition->ReportError(failure);
}

// ---- The text

void RDTextObject::startWith(std::string_view text, LogicalFont* font, Color colour) {
  // Even an empty string gets a paragraph with one run, so that the font and colour have a place
  // to be kept.
  AddParagraph(std::make_unique<RDParagraph>())
      .AddElement(makeRef<RDTextElement>(std::string(text), font, colour));
}

RDParagraph& RDTextObject::AddParagraph(std::unique_ptr<RDParagraph> paragraph) {
  paragraph->SetOwner(this);
  return paragraphs_.Add(std::move(paragraph));
}

void RDTextObject::SetParagraphsOwner(RDParagraphArray& target, RDReportObject* owner) {
  // SetAt takes each paragraph out and leaves null in its place, so the indexes hold during the
  // loop; DeleteAll then removes the empty places. The target must be another array, since adding
  // to this one would lengthen the loop without end.
  for (int32_t i = 0; i < paragraphs_.GetSize(); ++i)
    target.Add(paragraphs_.SetAt(At{i}, nullptr)).SetOwner(owner);
  paragraphs_.DeleteAll();
}

// The old ones end when the new ones are in place: fields that go with them may tell this object.
void RDTextObject::replaceParagraphs(RDParagraphArray&& paragraphs) {
  RDParagraphArray old;
  old.Assign(std::move(paragraphs_));
  paragraphs_.Assign(std::move(paragraphs));
  RebuildFieldIndex();
}

const RDParagraphArray& RDTextObject::ownOr(const RDParagraphArray* formatted) const {
  return formatted ? *formatted : paragraphs_;
}

std::string RDTextObject::GetText(bool lineFeeds, const RDParagraphArray* formatted) const {
  // The text of a format event wins even over formatted paragraphs that the caller passes.
  return eventText_ ? *eventText_ : ownOr(formatted).GetText(lineFeeds);
}

ErrorCode RDTextObject::SetText(std::string_view text) {
  return guarded([&]() -> ErrorCode {
    // In a format event the designed paragraphs stay untouched, and the text set here lasts until
    // ClearFormattingState.
    if (inFormatEvent()) {
      eventText_ = text;
      return 0;
    }
    // Built before the old paragraphs go, because it takes its format and font from the first of
    // them.
    const Ref<RDParagraphArray> replacement = BuildResolvedParagraphs(std::string(text));
    replacement->Last().EditFormat().tabStops.clear();  // They belonged to the former text.
    replaceParagraphs(std::move(*replacement));
    return OnParagraphsChanged();
  });
}

int32_t RDTextObject::GetCharacterCount() const {
  // The index just past the last paragraph gives an empty range at the end of the text, and its
  // beginning is the total length.
  return GetParagraphRange(paragraphs_.GetSize()).begin;
}

// Adds up the lengths from the first paragraph on. With lengths 5 and 3, paragraph 0 is 0 to 5,
// paragraph 1 is 5 to 8, and index 2 gives 8 to 8.
TextRange RDTextObject::GetParagraphRange(int32_t paragraph) const {
  TextRange range;
  for (int32_t i = 0; i <= paragraph; ++i)
    range = {range.end, range.end + (i < paragraphs_.GetSize() ? paragraphs_[i]->GetTextLength() : 0)};
  return range;
}

// Judges by the paragraphs themselves, not by the simpleText flag. Tabs, carriage returns, tab
// stops and indents each rule it out, but alignment and line spacing do not.
bool RDTextObject::IsSinglePlainRun() const {
  const RDParagraphElement* run = onlyElement(paragraphs_);
  const ParagraphFormat& format = firstFormat();
  return run && run->IsTextElement() && run->GetText().find_first_of("\t\r") == std::string::npos &&
         format.tabStops.empty() && !format.leftIndent && !format.rightIndent && !format.firstLineIndent;
}

bool RDTextObject::IsSingleFieldElement() const {
  const RDParagraphElement* only = onlyElement(paragraphs_);
  return only && only->IsFieldElement();
}

void RDTextObject::ClearFormattingState() {
  suppressIfDuplicated_.reset();
  maxNumberOfLines_.reset();
  // Must be noted before eventText_ is reset; MayDifferFromLast needs it to see that the text
  // changes back to the designed one.
  lastWasOfEvent_ = eventText_.has_value();
  eventText_.reset();
  eventAlignment_.reset();
  // Has to come before eventLook_ is reset, since that value tells whether an event changed the
  // look.
  if (eventLook_ && GetExistingProxy()) releaseFontObject(*this);
  eventLook_.reset();
  RDReportObject::ClearFormattingState();
}

// ---- The fields

std::vector<RDFieldElement*> RDTextObject::GetFieldElements() const {
  // The list is a snapshot of plain pointers that keep nothing alive. It is not updated when
  // fields are added or deleted.
  std::vector<RDFieldElement*> fields;
  for (auto& paragraph : paragraphs_)
    for (auto& element : paragraph->GetElements())
      if (element->IsFieldElement()) fields.push_back(static_cast<RDFieldElement*>(element.get()));
  return fields;
}

int32_t RDTextObject::GetFieldElementCount() const {
  return int32_t(GetFieldElements().size());
}

RDFieldElement* RDTextObject::GetFieldElement(int32_t index) const {
  TextRange range;
  return GetFieldRange(index, range);
}

// The index goes down only at fields, while the range moves on over every element. With a run of 4
// characters before a field of length 2, field 0 has the range 4 to 6. An index that is negative
// or too high gives null and an empty range.
RDFieldElement* RDTextObject::GetFieldRange(int32_t index, TextRange& range) const {
  range = {};
  for (auto& paragraph : paragraphs_)
    for (auto& element : paragraph->GetElements()) {
      range = {range.end, range.end + element->GetTextLength()};
      if (element->IsFieldElement() && index-- == 0) return static_cast<RDFieldElement*>(element.get());
    }
  range = {};
  return nullptr;
}

void RDTextObject::RebuildFieldIndex() {
  for (auto& paragraph : paragraphs_) paragraph->SetOwner(this);
}

void RDTextObject::DeleteFieldElement(int32_t index) {
  // Holds the field through both steps of deleteField, as the paragraphs may have had the last
  // reference when they let go of it.
  const Ref<RDFieldElement> field(GetFieldElement(index));
  if (field) deleteField(*field);
}

void RDTextObject::deleteField(RDFieldElement& field) {
  DeleteFieldElementPtr(field);
  if (engine_) engine_->DeleteField(field);
}

void RDTextObject::DeleteFieldElementPtr(RDFieldElement& field) {
  const Ref<RDFieldElement> alive(&field);  // it ends when the paragraphs are in order again
  for (auto& paragraph : paragraphs_) {
    const auto& elements = paragraph->GetElements();
    // Compares addresses, so another element that shows the same field definition is not taken for
    // this one.
    const auto found = std::ranges::find(elements, &field, &Ref<RDParagraphElement>::get);
    if (found == elements.end()) continue;
    // A paragraph that would be left empty goes too, unless it is the only one: the text keeps at
    // least one paragraph. The return below is needed because deleting from the array ends the
    // validity of the loop over it.
    if (elements.size() == 1 && paragraphs_.GetSize() > 1)
      paragraphs_.Delete(paragraph.get());
    else
      paragraph->RemoveFieldElement(size_t(found - elements.begin()));
    return;
  }
}

void RDTextObject::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  auto* field = dynamic_cast<RDFieldElement*>(source);
  if (!field) return;
  switch (hint) {
    case HintDeleted:
    case HintSearchEnded: deleteField(*field); break;  // See FieldDefinitionCommand.
    // Returns at once, so new content is not announced: the name matters to the layout only.
    case HintNameChanged: return InvalidateLayout();   // The design view may show names.
    case HintValueTypeChanged: {
      RDFieldDefinition* const shown = field->GetFieldDefinition();
      RDFieldFormat format = field->GetFieldFormat();
      // There are three outcomes: the format is adapted to the new type and stored, or it still
      // suits and stays as it is, or the field takes its default format. A field without a
      // definition always gets the default.
      if (shown && TakeFormatOfNewType(format, *shown, FieldType(value)))
        field->SetFieldFormat(format);
      else if (!shown || !KeepsFormatInNewPeriod(format, *shown, FieldType(value)))
        field->TakeDefaultFormat();
    }
      [[fallthrough]];
    case HintValueLengthChanged: InvalidateLayout(); break;
    default: return;
  }
  announceNewContent();
}

void RDTextObject::OnDefaultFormatsChanged() {
  for (RDFieldElement* field : GetFieldElements()) field->TakeSystemFormats();
  InvalidateLayout();
  announceNewContent();
}

// A group's name has its type only once the groups are read.
ErrorCode RDTextObject::UpdateAfterChange() {
  return guarded([&] {
    for (RDFieldElement* element : GetFieldElements())
      if (const RDFieldDefinition* field = element->GetFieldDefinition(); field && field->IsGroupNameField())
        element->TakeSystemFormats();
  });
}

// While a report is read its objects get their first section, and their fields stay as they are stored.
ErrorCode RDTextObject::SetSection(RDSection* section) {
  RDSection* before = GetSection();
  if (section == before) return 0;
  // This also returns 0 when the object had no section before or gets none now; there is nothing
  // to rebind then.
  if (auto e = RDReportObject::SetSection(section); e || !before || !section) return e;
  if (!TotalFollows(*before, *section)) return 0;
  // The editor's document and the paragraphs are rebound separately. The first failure ends the
  // work, and fields that were rebound before it stay so, as does the new section.
  if (engine_)
    for (RDFieldElement* element : engine_->GetFieldElements())
      if (auto e = element->RebindField(*section)) return e;
  for (auto& paragraph : paragraphs_)
    if (auto e = paragraph->RebindFields(*section)) return e;
  return 0;
}

void RDTextObject::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  RDReportObject::GetUsedFields(fields, walk);
  for (const RDFieldElement* field : GetFieldElements()) field->GetUsedFields(fields, walk);
}

bool RDTextObject::HasFieldElements() const {
  return std::ranges::any_of(paragraphs_, [](auto& paragraph) { return paragraph->HasFieldElements(); });
}

bool RDTextObject::IsMultiLineCapable() const {
  return std::ranges::any_of(GetFieldElements(), &RDFieldElement::HasFormattedTextValue);
}

bool RDTextObject::IsRecordDependent() const {
  // A field without a definition does not count, and a text without fields depends on no record.
  return std::ranges::any_of(GetFieldElements(), [](const RDFieldElement* element) {
    const RDFieldDefinition* field = element->GetFieldDefinition();
    return field && !field->IsEvaluatedBeforeReadingRecords();
  });
}

// ---- In a cell of a cross-tab

RDTextObjectInCrossTab::RDTextObjectInCrossTab(RDReportObject& grid) : RDTextObject(grid.GetSection()) {
  // The grid becomes the container, although the base class was given the section that the grid
  // lies in.
  SetContainerRef(std::make_unique<RDGridObjectContainerRef>(&grid));
}

std::unique_ptr<RDTextObjectInCrossTab> RDTextObjectInCrossTab::CreateInCrossTabCell(RDReportObject& grid,
                                                                                     std::string_view text,
                                                                                     const CellFormat* cell) {
  auto object = std::make_unique<RDTextObjectInCrossTab>(grid);
  // The cell's font is looked up only if there is a cell and a font manager; otherwise the font
  // for new texts is tried.
  LogicalFont* font = cell && object->fonts() ? object->fonts()->GetFont(cell->font) : object->newTextFont();
  // Null is the only sign of failure: the error code of SetObjectFormat is not passed on.
  if (!font || (cell && object->SetObjectFormat(cell->object))) return nullptr;
  object->startWith(text, font, cell ? cell->colour : Color{});
  // Comes after startWith, because the setter works on the paragraphs that exist and would find
  // none before.
  if (cell) object->SetHorAlignment(cell->alignment);
  object->simpleText = true;
  return object;
}

RDReportObject* RDTextObjectInCrossTab::GetOwningGridObject() const {
  return ContainerOf(*this);
}

void RDTextObjectInCrossTab::SetSize(Size size) {
  // The object sets its own size only when ResizeInGrid answers false.
  if (!ResizeInGrid(*this, size)) RDTextObject::SetSize(size);
}

}  // namespace vr

/*
 * Holds what report objects have in common: place, size, format, border, and the names they get in
 * XML. Place, size, format and border have a design value and one that a handler may set during a
 * format event. Their setters ask inFormatEvent which of the two to change, the getters prefer the
 * handler's, and ClearFormattingState drops it again. The way to the section, the report
 * definition and the document starts at the container, and gives null as soon as one link is
 * missing.
 */
#include "report/objects/report_object.h"

#include "framework/app/message.h"
#include "platform/com/type.h"
#include "report/bands/areas.h"
#include "report/bands/design_limits.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/definition/xml_names.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "report/formats/border.h"
#include "report/formats/font_colour.h"
#include "report/needs/automation.h"
#include "report/objects/container_ref.h"
#include "report/objects/guideline.h"
#include "report/objects/object_format.h"
#include "text_ids.h"

namespace vr {
namespace {

// The object gets its own copy, so later changes to the given format do not reach it. Null gives
// the default format.
template <class Format>
SharedFormat<Format> copyOrDefault(const Format* given) {
  return given ? SharedFormat<Format>(std::make_shared<Format>(*given)) : SharedFormat<Format>();
}

// A handler's border is highlighted as the design is, but for what the handler has changed.
void highlightLike(const RDAdornmentType& design, RDAdornmentType& border) {
  const auto follow = [&](BorderAttribute attribute, auto member) {
    // The member pointer lets one lambda compare each of the five attributes. If a handler changes
    // the back colour alone, the border loses the formula for BackColour, and the four line styles
    // take the design's formulas.
    const bool isChanged = (*border).*member != (*design).*member;
    border.SetHighlightFormula(attribute, isChanged ? nullptr : design.GetHighlightFormula(attribute));
  };
  follow(BorderAttribute::LeftLineStyle, &BorderValues::leftLineStyle);
  follow(BorderAttribute::RightLineStyle, &BorderValues::rightLineStyle);
  follow(BorderAttribute::TopLineStyle, &BorderValues::topLineStyle);
  follow(BorderAttribute::BottomLineStyle, &BorderValues::bottomLineStyle);
  follow(BorderAttribute::BackColour, &BorderValues::backColour);
}

}  // namespace

// Leaves the object without a container until SetSection or SetContainerRef gives it one. Until
// then it has no section, its position is 0, 0, and setting a position has no effect.
RDReportObject::RDReportObject() = default;

RDReportObject::RDReportObject(RDSection* section, const RDReportObjectFormat* format,
                               const RDAdornmentType* border)
    : container_(std::make_unique<RDSectionContainerRef>(section)),
      format_(copyOrDefault(format)),
      border_(copyOrDefault(border)) {}

// Dependents are told while they are still attached, and only then is the list emptied. The
// derived parts are already gone by now, so a dependent that hears HintDeleted can use no more
// than the base object.
RDReportObject::~RDReportObject() {
  NotifyDependents(HintDeleted);
  detachWhere([](auto&) { return true; });
}

std::string RDReportObject::GetKindName() const {
  return kind().name ? resourceText(kind().name) : std::string();
}

// If the kind has no coclass, `id` is left as it was and the result is false.
bool RDReportObject::GetClassID(GUID& id) const {
  if (kind().coclass) id = kind().coclass->iid;
  return kind().coclass != nullptr;
}

Kept<QMProxy> RDReportObject::CreateProxy() {
  return createAutomationProxy(*this);
}

// ---- Where it is

RDSection* RDReportObject::GetSection() const {
  return container_ ? container_->GetSection() : nullptr;
}

ErrorCode RDReportObject::SetSection(RDSection* section) {
  if (!container_) container_ = std::make_unique<RDSectionContainerRef>();
  container_->SetSection(section);
  return 0;
}

// The design position belongs to the container, so the object takes on that of the new one.
void RDReportObject::SetContainerRef(std::unique_ptr<RDContainerRef> container) {
  container_ = std::move(container);
}

RDReportDefinition* RDReportObject::GetReportDefinition() const {
  RDSection* section = GetSection();
  return section ? section->GetReportDefinition() : nullptr;
}

QMDocBase* RDReportObject::GetDocument() const {
  RDReportDefinition* report = GetReportDefinition();
  return report ? report->GetDocument() : nullptr;
}

bool RDReportObject::IsInPageArea() const {
  RDSection* section = GetSection();
  return section && section->GetAreaKind() == AreaKind::Page;
}

bool RDReportObject::IsInGridSectionHeading() const {
  return (IsFieldObject() || IsTextObject()) && container_ && container_->IsGridSectionHeadingContainerRef();
}

// False for an object without a section, so its setters then change the design.
bool RDReportObject::inFormatEvent() const {
  RDSection* section = GetSection();
  return section && section->IsInFormatEvent();
}

// ---- Position and size

Point RDReportObject::GetPosition() const {
  if (eventPosition_) return *eventPosition_;
  return container_ ? container_->GetPosition() : Point{};
}

// The limits hold for a handler's position as well as for the design's. Outside a format event, an
// object without a container has nowhere to keep the position, and it is dropped.
void RDReportObject::SetPosition(Point position) {
  position = limitedPoint(position);
  if (inFormatEvent())
    eventPosition_ = position;
  else if (container_)
    container_->SetPosition(position);
}

// The other coordinate comes from the value that is about to be replaced. If a handler has moved
// an object from 100, 200 to 150, 260, then SetLeft(300) in that event gives 300, 260 and leaves
// the design at 100, 200.
void RDReportObject::SetLeft(int32_t x) {
  if (container_) SetPosition({x, (inFormatEvent() ? GetPosition() : container_->GetOffset()).y});
}

void RDReportObject::SetTop(int32_t y) {
  if (container_) SetPosition({(inFormatEvent() ? GetPosition() : container_->GetOffset()).x, y});
}

void RDReportObject::SetSize(Size size) {
  size_.set({limitedLength(size.cx), limitedLength(size.cy)}, inFormatEvent());
}

// These two call the plain SetSize: that of an object in a cell asks its grid, which calls them.
void RDReportObject::SetWidth(int32_t width) {
  // Outside a format event the height is taken from the design, not from GetSize: a handler's size
  // that is still in force would otherwise slip into the design.
  RDReportObject::SetSize({width, (inFormatEvent() ? GetSize() : designSize()).cy});
}

void RDReportObject::SetHeight(int32_t height) {
  RDReportObject::SetSize({(inFormatEvent() ? GetSize() : designSize()).cx, height});
}

// SetSize is virtual, so for a picture this also fits its scale to the new size.
void RDReportObject::SetRect(const Rect& rect) {
  SetPosition(rect.topLeft());
  SetSize(rect.size());
}

Rect RDReportObject::GetContentRect() const {
  return Rect{0, 0, GetWidth(), GetHeight()}.moved(GetPosition());
}

// In a format event, the position counts from the frame that the handler has set.
Rect RDReportObject::GetFullRect() const {
  return (*GetAdornment())->GetOuterRect(GetContentRect());
}

// ---- Formats

RDReportObjectFormat& RDReportObject::designFormat() {
  return format_.own();
}

RDAdornmentType& RDReportObject::designBorder() {
  return border_.own();
}

bool RDReportObject::holdsDesignFormulas() const {
  return format_->HoldsFormulas() || border_->HoldsFormulas();
}

// The result may be the handler's format, which ClearFormattingState destroys, so the pointer must
// not be kept beyond that.
const RDReportObjectFormat* RDReportObject::GetObjectFormat() const {
  return eventFormat_ ? eventFormat_.get() : &*format_;
}

const RDAdornmentType* RDReportObject::GetAdornment() const {
  return eventBorder_ ? eventBorder_.get() : &*border_;
}

ErrorCode RDReportObject::SetObjectFormat(const RDReportObjectFormat& format) {
  return guarded([&] {
    // An empty format is enough here because the next statement overwrites it whole. changedBorder
    // differs: it starts from a copy of the design, as its caller may change just a part.
    if (inFormatEvent() && !eventFormat_) eventFormat_ = std::make_unique<RDReportObjectFormat>();
    (inFormatEvent() ? *eventFormat_ : designFormat()) = format;
  });
}

ErrorCode RDReportObject::SetAdornment(const RDAdornmentType& border) {
  return guarded([&] {
    // A caller may have edited the result of changedBorder in place and pass that same border
    // here. The copy is then skipped, but its highlight formulas are still brought in line below.
    // In a format event this call also creates eventBorder_, which the next line relies on.
    if (&changedBorder() != &border) changedBorder().Assign(border);
    if (inFormatEvent()) highlightLike(*border_, *eventBorder_);
  });
}

// The design border is copied at the first change in a format event. Later calls return the same
// copy, so changes add up until ClearFormattingState.
RDAdornmentType& RDReportObject::changedBorder() {
  if (!inFormatEvent()) return designBorder();
  if (!eventBorder_) eventBorder_ = std::make_unique<RDAdornmentType>(*border_);
  return *eventBorder_;
}

LogicalFont* RDReportObject::GetFont() const {
  const RDFontColour* look = GetFontColour();
  return look ? look->GetFont() : nullptr;
}

// Goes to the design even during a format event. An equal value leaves the design format
// untouched.
void RDReportObject::SetCanGrow(bool canGrow) {
  if ((*format_)->canGrow != canGrow) designFormat().edit().canGrow = canGrow;
}

// The object's own text wins. An empty one falls back on the text of its kind, and if the kind has
// none either, the result is empty.
std::string RDReportObject::GetToolTipText() {
  const std::string& own = (*format_)->toolTipText;
  return own.empty() && kind().toolTip ? resourceText(kind().toolTip) : own;
}

void RDReportObject::SetToolTipText(std::string text) {
  if ((*format_)->toolTipText != text) designFormat().edit().toolTipText = std::move(text);
}

bool RDReportObject::HasHyperlink() const {
  const RDReportObjectFormat& format = *GetObjectFormat();
  // A formula counts even if the fixed link is empty, because its result is known only in
  // printing.
  return !format->hyperlink.empty() || format.HasFormula(ObjectAttribute::Hyperlink);
}

// Asks the formats now in force, so during a format event the handler's formulas count instead of
// the design's.
bool RDReportObject::HasConditionalFormulas() const {
  const RDReportObjectFormat& format = *GetObjectFormat();
  return format.HasFormula(ObjectAttribute::KeepTogether) || format.HasFormula(ObjectAttribute::CanGrow) ||
         GetAdornment()->HasLayoutFormulas() || fontMayChangeLayout();
}

// Formulas for size and face count because they can change the room that text takes. One for the
// colour alone does not.
bool RDReportObject::fontMayChangeLayout() const {
  const RDFontColour* look = GetFontColour();
  return look && (look->HasFormula(FontAttribute::Size) || look->HasFormula(FontAttribute::Face));
}

// Grids and subreports count as growing even with canGrow off, and drawing objects do not even
// with it on.
bool RDReportObject::MayGrow() const {
  return !IsDrawingObject() && ((*GetObjectFormat())->canGrow || IsGridObject() || IsSubreportObject());
}

// Walks the design's formulas only. Those of a format that a handler has set are not included.
void RDReportObject::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  format_->GetUsedFields(fields, walk);
  border_->GetUsedFields(fields, walk);
}

bool RDReportObject::HasFieldReferences() const {
  FieldCollector fields;
  GetUsedFields(fields, {/*printTimeOnly=*/true, /*throughSummaries=*/true, /*formatFormulas=*/true});
  return !fields.fields().empty();
}

void RDReportObject::leaveWith(FieldReference& shown) {
  // The reference is emptied in any case, even if the object then proves not to be in its section
  // and nothing is removed. `report` is held in a local, so an error from RemoveObject can be
  // reported without asking this object again.
  shown.Set(nullptr);
  RDReportDefinition* report = GetReportDefinition();
  if (!report || GetSection()->IndexOfObject(this) < 0)
    return;  // a command keeps it, or the report is ending
  if (auto e = RemoveObject(*report, *this)) report->ReportError(e);
}

void RDReportObject::announceNewContent() {
  ReportObjectNotice notice(*this);
  if (RDReportDefinition* report = GetReportDefinition()) report->Notify(ChangeObjectContent, &notice);
}

// ---- On pages

ErrorCode RDReportObject::CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) {
  return QMSetError(error::notSupported);
}

// An override must call this as well, as RDGraphicObject does, or the handler's values would still
// hold at the next printing.
void RDReportObject::ClearFormattingState() {
  eventPosition_.reset();
  size_.reset();
  eventFormat_ = nullptr;
  eventBorder_ = nullptr;
}

ErrorCode RDReportObject::WriteBounds(QMTSLVStream& stream) {
  const Point at = GetPosition();
  const int32_t above = std::min(at.y, 0);  // what lies above the section is cut off
  if (auto e = stream.WriteCompactPoint({at.x, at.y - above})) return e;
  // With a top of -100 and a height of 500, `above` is -100: the top is written as 0 and the
  // height as 400. A height of 80 would give -20 and is written as 0. For a top of 0 or more
  // nothing changes.
  if (auto e = stream.WriteCompactSize({designSize().cx, std::max(designSize().cy + above, 0)})) return e;
  return stream.WriteCompactRect(contentInsets);
}

// `more` mostly ends with the object's name. The 0 before it means nothing, but belongs to the record's form.
ErrorCode RDReportObject::writeBoundsRecord(QMTSLVStream& stream, const std::function<ErrorCode()>& more) {
  if (auto e = stream.BeginRecord(GetExportKind(), kPageRecordVersion, 2)) return e;
  // The call names the class on purpose. An override such as RDOleObject::WriteBounds calls
  // writeBoundsRecord itself, so a virtual call here would never end.
  if (auto e = RDReportObject::WriteBounds(stream)) return e;
  if (auto e = more()) return e;
  return stream.EndRecord();
}

// ---- XML

static bool showsField(const RDReportObject& object) {
  return (object.IsFieldObject() || object.IsBlobFieldObject()) && object.GetFieldDefinition();
}

std::string RDReportObject::xmlKindWord() {
  struct Word {
    ObjectTrait trait;
    uint32_t text;
  };
  // The first matching trait wins, so the order decides for an object that has several. A field
  // that has lost its definition does not pass showsField and gets the word for Field here.
  static constexpr Word kWords[] = {
      {ObjectTrait::Text, textId::textElement},         {ObjectTrait::Subreport, textId::subreportElement},
      {ObjectTrait::CrossTab, textId::crossTabElement}, {ObjectTrait::OlapGrid, textId::olapElement},
      {ObjectTrait::Ole, textId::oleElement},           {ObjectTrait::Field, textId::fieldElement},
      {ObjectTrait::Chart, textId::chartElement},       {ObjectTrait::Map, textId::mapElement},
  };
  if (showsField(*this)) return GetFieldDefinition()->GetDescriptiveName();
  for (const Word& word : kWords)
    if (is(word.trait)) return resourceText(word.text);
  return resourceText(textId::objectElement);
}

const char* RDReportObject::formattedXmlName() const {
  if (IsTextObject()) return "FormattedText";
  if (IsSubreportObject()) return "FormattedSubreport";
  if (IsGridObject()) return "FormattedGrid";
  if (IsOleObject() || IsAnalysisObject()) return "FormattedPicture";
  if (showsField(*this)) {
    const FieldType type = GetFieldDefinition()->GetValueType();
    if (IsBinaryType(type)) return "FormattedPicture";
    // Relies on the order of FieldType: whatever lies from Int8s to DateTime counts as a plain
    // field. A type that is neither binary nor in this range ends as "UnknownObject".
    if (type >= FieldType::Int8s && type <= FieldType::DateTime) return "FormattedField";
  }
  return "UnknownObject";
}

// Made on first use, so the result is not null and callers need not test it. The object keeps the
// tag.
RDXmlTag* RDReportObject::GetXmlTag() const {
  if (!xmlTag_) xmlTag_ = std::make_unique<RDXmlTag>();
  return xmlTag_.get();
}

void RDReportObject::AssignDefaultXmlName() {
  RDReportDefinition* report = GetReportDefinition();
  if (!report) return;
  RDXmlTag& tag = *GetXmlTag();
  // Names taken from objects are made unique in the report. The fixed ones are not: two text
  // objects both get "FormattedText".
  tag.name = report->settings.xmlNamesFromObjects
                 ? MakeUniqueXmlName(*report, xmlKindWord(), showsField(*this))
                 : formattedXmlName();
  if (tag.name.empty())  // The field's own name is nothing but signs.
    tag.name = MakeUniqueXmlName(*report, resourceText(textId::fieldElement), false);
  // Comes after the fallback above, so that the name added to the report is the final one.
  AddXmlName(*report, tag.name);
  // GetSection needs no test, since the report was reached through it. The flag is only set here:
  // a tag that is already suppressed stays so, even if none of these conditions holds.
  if (GetSection()->suppressXmlTags || GetSection()->GetArea()->suppressXmlTags || IsDrawingObject() ||
      IsOleObject() || IsAnalysisObject())
    tag.suppressed = true;
}

}  // namespace vr

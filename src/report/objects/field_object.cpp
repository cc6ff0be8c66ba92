/*
 * Holds a field object's design formats, follows changes of the shown field, and draws the object
 * in the design view. Conditional formulas are compiled against the field, so a change of field,
 * type or length leads to bindFormulas, which also rebuilds the highlighting from the stored
 * conditions. During a client's format event, changes go to separate event copies that the getters
 * prefer, and ClearFormattingState drops them again. Drawing runs from DrawContent through
 * FormatShownText to FLValue. An object in a cross-tab cell leaves its size and its removal to the
 * grid that holds it.
 */
#include "report/objects/field_object.h"

#include "framework/app/message.h"
#include "framework/base/date.h"
#include "framework/draw/draw_context.h"
#include "framework/options/options_store.h"
#include "framework/print/printer.h"
#include "model/library.h"
#include "report/bands/areas.h"
#include "report/bands/design_limits.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/sample_length.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "report/fields/type_word.h"
#include "report/fields/whole_numbers.h"
#include "report/formats/border.h"
#include "report/formats/default_formats.h"
#include "report/formats/system_formats.h"
#include "report/needs/grids.h"
#include "report/objects/container_ref.h"
#include "report/objects/group_naming.h"
#include "report/objects/moved_total.h"
#include "report/objects/object_format.h"
#include "report/text/line_runs.h"
#include "text_ids.h"
#include "values/data_value.h"
#include "values/format.h"
#include "values/long_value.h"

namespace vr {
namespace {

// Caps on the sample that GetNaturalSize measures. A memo is measured at the cap itself, other
// fields at their own length if that is shorter.
constexpr uint32_t kLongestSample = 40, kLongestSampleInCell = 12;  // characters

// The groups of a cross-tab have numbers that are unique in the report. People count them from 1.
std::string nameInDesign(const RDFieldDefinition& field) {
  const auto* group = dynamic_cast<const RDGroupNameFieldDefinition*>(&field);
  if (!group || group->GetGroupKind() == GroupOwner::Report) return field.GetShortName();
  // Only the low byte counts within the grid: a group number of 0x0103 is named as group 3. A
  // temporary definition with that number makes the name, so the real one stays as it is.
  const auto numberInGrid = uint8_t(group->GetGroupNumber());
  return RDGroupNameFieldDefinition(nullptr, group->GetGroupKind(), numberInGrid).GetShortName();
}

// The step from one line to the next, hence with the external leading. SizeForFont divides by it
// and first checks that it is above 0.
int32_t lineHeight(const FontMetrics& font) {
  return font.ascent + font.descent + font.externalLeading;
}

// A handler's text is highlighted as the design's is, unless the handler has changed the colour.
void highlightTextLike(const RDFontColour& design, RDFontColour& look, RDFieldDefinition* shown,
                       std::span<const HighlightCondition> conditions) {
  // The look may be a copy that carries formulas, so these go first. Once a handler has set
  // another colour they are not built again, and its colour stands. A failure is thrown, so
  // callers run this inside guarded.
  look.ClearHighlightFormulas();
  RDFieldManager* fields = shown ? shown->GetFieldManager() : nullptr;
  if (fields && design.GetHighlightFormula() && look.GetColour() == design.GetColour())
    QMThrowError(look.BuildHighlightFormula(*fields, conditions, shown));
}

// The two kinds differ only in tag, traits and factory. The end tag is the next number: 159 closes
// with 160, and 161 with 162.
constexpr ObjectKind fieldKind(uint16_t tag, ObjectTrait traits, std::unique_ptr<RDReportObject> (*make)()) {
  return {.kind = 1,
          .kindClass = 1,
          .exportKind = 26,
          .recordTag = tag,
          .endTag = uint16_t(tag + 1),
          .lengthSize = 2,
          .name = textId::fieldKind,
          .coclass = &typeFieldObject,
          .traits = ObjectTrait::Field | traits,
          .make = make};
}

}  // namespace

const ObjectKind kFieldObjectKind = fieldKind(159, ObjectTrait::CanCopy, makeObject<RDFieldObject>);
const ObjectKind kFieldInCrossTabKind =
    fieldKind(161, ObjectTrait::InCrossTab, makeObject<RDFieldObjectInCrossTab>);

RDFieldObject::RDFieldObject() = default;
RDFieldObject::~RDFieldObject() = default;

RDFieldObject::RDFieldObject(RDSection* section, RDFieldDefinition* field, LogicalFont* font, Color colour,
                             const RDReportObjectFormat* objectFormat, const RDAdornmentType* border,
                             const RDFieldFormat* fieldFormat)
    : RDReportObject(section, objectFormat, border), look_(font, colour) {
  // The field comes before the formats, because the defaults and the formulas below depend on its
  // type.
  field_.Set(field);
  if (fieldFormat) format_.own() = *fieldFormat;
  // Runs after a given format has been copied in, so for a group's name the defaults have the last
  // word.
  if (field && field->IsGroupNameField()) takeDefaultFormats();
  // A memo starts out able to grow; the constructor for cells turns this off again.
  if (valueType() == FieldType::PersistentMemo) SetCanGrow(true);
  static_cast<void>(
      bindFormulas());  // one that does not fit the field stays stale, and says why when it runs
  if (section) MakeDefaultName();
}

// Answers Unknown without a field, so callers can compare types without a null check of their own.
FieldType RDFieldObject::valueType() const {
  return field_ ? field_->GetValueType() : FieldType::Unknown;
}

// ---- The field

ErrorCode RDFieldObject::SetFieldDefinition(RDFieldDefinition* field) {
  // The object's formulas still rest on the old field.
  const FieldReference before(nullptr, field_.get(), CountedAs::Hold);
  // `before` holds the old field until this method returns, which covers the time until
  // bindFormulas has moved the formulas over.
  field_.Set(field);
  // FitFormat compares the old type with that of field_, so the new field must be set by now.
  // Without an old field there is no type to compare, and the format stays.
  if (before) FitFormat(formatTypeOf(*before));
  return bindFormulas();
}

// Compiles the object's conditional formulas for its field. All are tried; the first failure is answered.
ErrorCode RDFieldObject::bindFormulas() {
  // Later attempts may replace the current error, so the first one is captured here and made
  // current again at the end.
  QMErrorInfoPtr first;
  auto note = [&](ErrorCode e) {
    if (e && !first) first = QMMakeCurrentError(e);
  };
  auto bind = [&](auto& format) {
    // In a cell the formulas may ask for the row or column, so they need to know the object they
    // belong to as well as the field.
    if (IsFieldObjectInCrossTab()) note(format.SetOwnerObject(this));
    note(format.SetCurrentFieldValueSource(field_.get()));
  };
  bind(look_);
  // own() gives the object a format it may write to, so it is called only when there are formulas
  // to bind.
  if (format_->HoldsFormulas()) bind(format_.own());
  if (holdsDesignFormulas()) {
    bind(designFormat());
    bind(designBorder());
  }
  // Highlighting conditions are for numbers. They are dropped for good when the type is another
  // one, and do not come back with a later numeric field.
  if (!IsNumericType(valueType())) conditions_.clear();
  note(applyConditions());
  return first ? QMSetCurrentError(first) : 0;
}

ErrorCode RDFieldObject::SetSection(RDSection* section) {
  // Read before the base class replaces it. A summary is exchanged only on a move between two
  // sections; an object that is just being put in or taken out has one of them at most, and keeps
  // its field.
  RDSection* before = GetSection();
  if (auto e = RDReportObject::SetSection(section)) return e;
  auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(field_.get());
  if (!summary || !summary->GetAreaPair() || !before || !section || !TotalFollows(*before, *section))
    return 0;
  RDSummaryFieldDefinition* there = nullptr;
  if (auto e = summary->GetFieldManager()->GetSummaryForGroup(*summary, section->GetAreaPair(), there))
    return e;
  // Goes through the setter so that the format and the formulas are fitted to the new group's
  // summary too.
  return SetFieldDefinition(there);
}

void RDFieldObject::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  // Messages from anything but the shown field are ignored.
  if (!field_.Is(source)) return;
  switch (hint) {
    case HintDeleted:
    // In a cell onFieldDeleted has the grid delete this object, so no member may be touched
    // afterwards. That is why this case returns at once.
    case HintSearchEnded: return onFieldDeleted();  // The field is about to go (FieldDefinitionCommand).
    // With the stored text empty, GetToolTipText builds one from the field's new name.
    case HintNameChanged: return SetToolTipText({});
    case HintValueTypeChanged:
      // A format taken for the new type may bring a fixed currency symbol, so that is floated
      // again. If none is taken and the old format does not suit the new period either, the
      // defaults replace it; they float the symbol themselves.
      if (TakeFormatOfNewType(format_.own(), *field_, FieldType(value)))
        floatCurrencySymbols();
      else if (!KeepsFormatInNewPeriod(*format_, *field_, FieldType(value)))
        takeDefaultFormats();
      // A new type needs the formulas compiled again, just as a new length does.
      [[fallthrough]];
    case HintValueLengthChanged:
    case HintParameterOptionsChanged:
      static_cast<void>(bindFormulas());  // as for a new object
      // Formulas in a grid's cells may ask for the row or column that this object names.
      if (auto* grid = dynamic_cast<GridContents*>(GetOwningGridObject());
          grid && field_ && field_->IsGroupNameField())
        grid->ForEachObject([](RDReportObject& object) {
          if (auto* cell = dynamic_cast<RDFieldObject*>(&object)) static_cast<void>(cell->bindFormulas());
        });
      announceNewContent();
  }
}

// ---- Formats

RDFontColour& RDFieldObject::changedLook() {
  // Outside an event the design itself is changed. Within one, the first change copies the
  // design's look and later ones add to that copy, so a handler never alters the design.
  if (!inFormatEvent()) return look_;
  if (!eventLook_) eventLook_ = std::make_unique<RDFontColour>(look_);
  return *eventLook_;
}

ErrorCode RDFieldObject::SetFontColour(const RDFontColour& look) {
  return guarded([&] {
    if (inFormatEvent() && !eventLook_)
      eventLook_ = std::make_unique<RDFontColour>(look);  // without first copying the design's formulas
    else
      (inFormatEvent() ? *eventLook_ : look_) = look;
    // A look that is set whole may bring formulas from elsewhere; they give way to ones built from
    // this object's conditions.
    if (eventLook_) highlightTextLike(look_, *eventLook_, field_.get(), conditions_);
  });
}

ErrorCode RDFieldObject::SetTextColour(Color colour) {
  return guarded([&] {
    // The colour is set first, because highlightTextLike compares it with the design's to decide
    // whether highlighting still applies.
    changedLook().SetColour(colour);
    if (eventLook_) highlightTextLike(look_, *eventLook_, field_.get(), conditions_);
  });
}

ErrorCode RDFieldObject::SetFieldFormat(const RDFieldFormat& format) {
  return guarded([&] {
    if (inFormatEvent()) {
      // The return below keeps the event's format away from format_, which is the design's.
      if (!eventFormat_) eventFormat_ = std::make_unique<RDFieldFormat>();
      *eventFormat_ = format;
      return;
    }
    format_.own() = format;
    // The format's formulas may ask for the value. One that does not fit the field says so when it runs.
    static_cast<void>(format_.own().SetCurrentFieldValueSource(field_.get()));
  });
}

ErrorCode RDFieldObject::SetHighlightingConditions(std::vector<HighlightCondition> conditions) {
  // The list is kept even if no formula can be built from it; the caller gets the error.
  conditions_ = std::move(conditions);
  return applyConditions();
}

ErrorCode RDFieldObject::applyConditions() {
  // Clearing comes before the early return, so an empty list or a missing field removes the
  // highlighting that was there.
  look_.ClearHighlightFormulas();
  if (holdsDesignFormulas()) designBorder().ClearHighlightFormulas();
  RDFieldManager* fields = field_ ? field_->GetFieldManager() : nullptr;
  if (!fields || conditions_.empty()) return 0;
  if (auto e = look_.BuildHighlightFormula(*fields, conditions_, field_.get())) return e;
  return designBorder().BuildHighlightFormulas(*fields, conditions_, field_.get());
}

// A group's name stands alone: a symbol at the far edge would belong to no column.
void RDFieldObject::floatCurrencySymbols() {
  // Both parts are read before anything is written, so a format without a fixed symbol is not made
  // the object's own for nothing.
  if (!field_ || !field_->IsGroupNameField()) return;
  for (auto part : {&RDFieldFormat::number, &RDFieldFormat::currency})
    if (((*format_).*part)->currencySymbolType == vrCSTFixedSymbol)
      (format_.own().*part).edit().currencySymbolType = vrCSTFloatingSymbol;
}

void RDFieldObject::takeDefaultFormats() {
  // The default is chosen by type alone. The symbol and the group's period are therefore adjusted
  // after the copy, which would otherwise overwrite them.
  if (field_) RDDefaultFieldFormats::GetInstance().CopyDefaultInto(format_.own(), formatTypeOf(*field_));
  floatCurrencySymbols();
  if (field_) FitFormatToPeriod(format_.own(), *field_);
}

void RDFieldObject::FitFormat(FieldType before) {
  // Without a field the type counts as unchanged, and the format is left alone.
  const FieldType type = field_ ? formatTypeOf(*field_) : before;
  if (type != before) fitFormat(format_.own(), before, type);
}

void RDFieldObject::takeSystemFormats() {
  if (!format_->common->useSystemDefaults) return;
  followSystem(format_.own(), valueType());
  // The system's formats may bring a fixed symbol back.
  floatCurrencySymbols();
}

ErrorCode RDFieldObject::ApplyDefaultFormats() {
  return field_ && field_->IsGroupNameField() ? guarded([&] { takeDefaultFormats(); }) : 0;
}

// A group's name has its type only once the groups are read.
ErrorCode RDFieldObject::UpdateAfterChange() {
  return field_ && field_->IsGroupNameField() ? guarded([&] { takeSystemFormats(); }) : 0;
}

void RDFieldObject::OnDefaultFormatsChanged() {
  // takeSystemFormats makes the same test, but here it also prevents an announcement when nothing
  // has changed.
  if (!format_->common->useSystemDefaults) return;
  takeSystemFormats();
  announceNewContent();
}

std::string RDFieldObject::GetToolTipText() {
  std::string text = RDReportObject::GetToolTipText();
  if (!text.empty() || !field_) return text;
  // The call fills `text` with the field's name and answers its type, which typeWord turns into
  // the id of a word. If the id is 0 the brackets stay empty.
  const uint32_t word = typeWord(field_->GetNameAndValueType(text));
  return text + " (" + (word ? resourceText(word) : "") + ")";
}

void RDFieldObject::ClearFormattingState() {
  // Noted before the event look goes. The client's font object is released only if the font look
  // was changed and a proxy already exists; a changed field format does not matter here.
  const bool fontChanged = eventLook_ != nullptr;
  eventLook_ = nullptr;
  eventFormat_ = nullptr;
  if (fontChanged && GetExistingProxy()) releaseFontObject(*this);
  RDReportObject::ClearFormattingState();
}

// ---- The place

std::optional<Size> RDFieldObject::GetNaturalSize() const {
  LogicalFont* font = GetFont();
  if (!field_) return {};
  const FieldType type = IsMemoType(valueType()) ? FieldType::String : formatTypeOf(*field_);
  // Measures with the default format of the type, not the object's own. A field of 20 characters
  // is measured with 12 in a cell and with 20 elsewhere.
  const RDFieldFormat* format = RDDefaultFieldFormats::GetInstance().GetFormatForValueType(type);
  if (!font || !format) return {};
  const uint32_t longest = IsFieldObjectInCrossTab() ? kLongestSampleInCell : kLongestSample;
  const uint32_t length = IsMemoType(valueType()) ? longest : std::min(sampleLengthOf(*field_), longest);
  FLValueFormat sample;
  FLValueBox anywhere;
  if (FLValue::FormatSample(sample, type, length, *format->values(), anywhere)) return {};
  const Advances& advances = font->GetAdvances();
  return Size{std::max(advances.width(sample.GetKeyText()),
                       FLValue::WidthOfLongValue(type, *format->values(), advances)),
              font->GetMetrics().height};
}

std::optional<int32_t> RDFieldObject::GetBaseline() const {
  return look_.GetFont() ? std::optional(look_.GetFont()->GetMetrics().ascent) : std::nullopt;
}

void RDFieldObject::AdjustMinimumSize(Size& size) const {
  if (!IsStringOrMemoType(valueType())) return;
  const RDStringFieldFormatInstance& text = *GetFieldFormat()->string;
  // Rotated text runs along the height, so there the indents limit cy. A hanging first line takes
  // no extra room: indents of 100 and 50 with a first line of -30 need 150, with a first line of
  // 200 they need 350.
  int32_t& across = (*GetObjectFormat())->rotation ? size.cy : size.cx;
  across = std::max(across, text.leftIndent + text.rightIndent + std::max(text.firstLineIndent, 0));
}

Size RDFieldObject::SizeForFont(const LogicalFont& font) const {
  const LogicalFont* before = GetFont();
  Size size = GetSize();
  // Both metrics serve as divisors for the scaling, so without usable ones the present size is
  // answered.
  if (!before || before->GetMetrics().aveCharWidth <= 0 || lineHeight(before->GetMetrics()) <= 0) return size;
  const bool turned = (*GetObjectFormat())->rotation, isString = IsStringOrMemoType(valueType());
  int32_t &across = turned ? size.cy : size.cx, &down = turned ? size.cx : size.cy;
  // Only whole lines count, and at least one: a height of 500 at 240 a line is 2 lines, which need
  // 600 at 300 a line. A value that is no text and cannot grow has one line.
  const int32_t lines = MayGrow() || isString ? std::max(down / lineHeight(before->GetMetrics()), 1) : 1;
  const int32_t needed = lines * lineHeight(font.GetMetrics());
  // Such a text keeps its width, and its height is raised if needed but not lowered.
  if (isString && !MayGrow()) {
    down = std::max(down, needed);
    return size;
  }
  FLValueFormat sample;
  FLValueBox anywhere;
  // Digits may be wider than the average letter says, and a date that is cut says nothing.
  const bool hasSample = field_ && !isString &&
                         !FLValue::FormatSample(sample, formatTypeOf(*field_), sampleLengthOf(*field_),
                                                *format_->values(), anywhere);
  // The width grows as the sample does: 1000 across, with a sample 400 wide in the old font and
  // 500 in the new, becomes 1250. Without a sample the fonts' metrics decide.
  const int32_t width = hasSample ? before->GetAdvances().width(sample.GetKeyText()) : 0;
  across = width > 0 ? MulDiv(across, font.GetAdvances().width(sample.GetKeyText()), width)
                     : widthInFont(across, before->GetMetrics(), font.GetMetrics());
  down = needed;
  return size;
}

// ---- What it shows

void RDFieldObject::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  // The walk takes the design's look and format even during a format event, so a handler does not
  // change the answer.
  RDReportObject::GetUsedFields(fields, walk);
  look_.GetUsedFields(fields, walk);
  format_->GetUsedFields(fields, walk);
  field_.EnumerateFields(fields, walk);
}

bool RDFieldObject::IsMultiLineCapable() const {
  const RDStringFieldFormat& text = GetFieldFormat()->string;
  // A formula for the text format counts as well, since it may choose RTF or HTML for single
  // records.
  return (valueType() == FieldType::String || valueType() == FieldType::PersistentMemo) &&
         (text->textFormat == vrRTFText || text->textFormat == vrHTMLText ||
          text.HasFormula(StringAttribute::TextFormat));
}

bool RDFieldObject::IsRecordDependent() const {
  return field_ && !field_->IsEvaluatedBeforeReadingRecords();
}

bool RDFieldObject::HasDeferredContent() const {
  return field_ && field_->HasPrintTimeState();
}

bool RDFieldObject::HasDeferredContentDeep() const {
  return field_ && field_->GetPrintTimeStateFlag();
}

bool RDFieldObject::ShowsValue(FieldType type, const void* bytes, const RDFieldFormatInstance& format) {
  if (!bytes) return false;
  // The value itself is tested, not its printed form: with zeros suppressed, 0.004 still prints,
  // even where rounding makes it 0.00.
  if (IsNumericType(type))
    return !(type == FieldType::Currency ? format.currency : format.number)->suppressIfZero ||
           DSDataValue::ToDouble(type, bytes) != 0;
  if (type == FieldType::Date || type == FieldType::Time) return valueAs<int32_t>(bytes) != kNoDate;
  if (type == FieldType::DateTime) return valueAs<DateTime>(bytes) != DateTime{};
  // A text is empty if its first byte is zero. Types not handled above, such as Boolean, print
  // whenever there is a value.
  return !IsStringOrMemoType(type) || *static_cast<const char*>(bytes);
}

ErrorCode RDFieldObject::FormatShownText(FLValueFormat& shown, const FLValueBox& box) const {
  FLValueBox room = box;
  const RDReportObjectFormatInstance& object = **GetObjectFormat();
  const RDFieldFormatInstance& format = *GetFieldFormat()->values();
  // Without a section, or with field names switched off in the options, a sample of the values is
  // shown instead of the name.
  if (!GetNewReportOptions().ShowFields || !GetSection())
    return FLValue::FormatSampleForField(shown, valueType(), sampleLengthOf(*field_), object, format, room);
  // Without an alignment of its own, the name of a numeric field stands at the right, where its
  // values will.
  if (!object.horAlignment && ShowsNumbers(*field_)) room.alignment = vrRightAlign;
  if (auto e = FLValue::FormatForField(shown, nameInDesign(*field_), object, format, room)) return e;
  // This overrides a chosen alignment too: a name 900 wide in a box of 600 starts at the left and
  // is cut at its end.
  if (shown.GetTextWidth() > box.size.cx)
    shown.Alignment = vrLeftAlign;  // The beginning of a name says most.
  return 0;
}

bool RDFieldObject::DrawContent(QMDrawContext& context, Point offset, std::optional<Color> text) {
  if (!field_ || !GetFont()) return false;
  const Rect outer = GetContentRect().moved(offset);
  const Rect box{outer.left + contentInsets.left, outer.top + contentInsets.top,
                 outer.right - contentInsets.right, outer.bottom - contentInsets.bottom};
  FLValueFormat shown;
  Size room = box.size();
  // Rotated text is fitted to the height, so the formatter gets the sides swapped, while DrawText
  // below still gets the box as it lies on the page.
  if ((*GetObjectFormat())->rotation) std::swap(room.cx, room.cy);
  if (auto e = FormatShownText(
          shown, {.context = &context, .fontColour = GetFontColour()->values(), .size = room})) {
    // The error goes to the report, and the object is simply not drawn.
    if (RDReportDefinition* report = GetReportDefinition()) report->ReportError(e);
    return false;
  }
  if (!context.SelectFont(GetFont(), (*GetObjectFormat())->rotation)) return false;
  // A given colour, such as that of a highlighted object, wins over the object's own. The former
  // one is put back below, as other objects draw with the same context.
  const Color before = context.GetDC()->SetTextColor(text.value_or(GetFontColour()->GetColour()));
  FLValue::DrawText(shown, context, box);
  context.GetDC()->SetTextColor(before);
  return true;
}

// ---- In a cell

bool ResizeInGrid(RDReportObject& object, Size size) {
  auto* grid = dynamic_cast<GridCellOwner*>(object.GetOwningGridObject());
  if (!grid) return false;
  // Each side is limited first. The rectangle starts at the object's present position, so only the
  // size is asked to change.
  const Rect rect{0, 0, limitedLength(size.cx), limitedLength(size.cy)};
  grid->ResizeCell(object, rect.moved(object.GetPosition()));
  return true;
}

RDFieldObjectInCrossTab::RDFieldObjectInCrossTab(RDReportObject& grid, RDFieldDefinition* field,
                                                 LogicalFont* font, Color colour)
    : RDFieldObject(grid.GetSection(), field, font, colour) {
  // GetOwningGridObject finds the grid through this reference, and resizing and removal depend on
  // it.
  SetContainerRef(std::make_unique<RDGridObjectContainerRef>(&grid));
  SetCanGrow(false);
}

RDReportObject* RDFieldObjectInCrossTab::GetOwningGridObject() const {
  return ContainerOf(*this);
}

void RDFieldObjectInCrossTab::SetSize(Size size) {
  // A grid's ResizeCell must not come back through this override for the same object, or the two
  // would call each other without end. An object without a grid sets its own size.
  if (!ResizeInGrid(*this, size)) RDFieldObject::SetSize(size);
}

void RDFieldObjectInCrossTab::onFieldDeleted() {
  // The reference goes first, because the grid deletes this object in the next step; nothing may
  // follow that call.
  field_.Set(nullptr);
  if (auto* grid = dynamic_cast<GridCellOwner*>(GetOwningGridObject())) grid->RemoveCellObject(*this);
}

}  // namespace vr

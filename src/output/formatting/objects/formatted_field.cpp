/*
 * Turns a field and its value into lines on a page, in two stages: the value is taken and its
 * format evaluated when the object is created, and Format lays it out later. Strings and
 * persistent memos become paragraphs, which the base class handles; the other types become a value
 * text. The methods that count, keep, draw and search lines therefore go to the base class while
 * `valueText_` is empty. When a text continues on another page, the split state carries the
 * character and line at which the next piece begins.
 */
#include "output/formatting/objects/formatted_field.h"

#include <typeinfo>

#include "formula/host.h"
#include "framework/base/text.h"
#include "output/formatting/formatted_page.h"
#include "output/formatting/objects/split_state.h"
#include "report/bands/section.h"
#include "report/fields/field_data_value.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/formats/border.h"
#include "report/formats/value_formatting.h"
#include "report/objects/field_object.h"
#include "report/objects/group_naming.h"
#include "report/objects/object_format.h"
#include "report/sources/page_count.h"
#include "report/sources/shown_value.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"
#include "values/layout.h"
#include "values/shortened_text.h"

namespace vr {
namespace {

// By so much a field that is kept together overhangs the page, for its section to move it whole.
constexpr int32_t kOverhang = 10;

bool waitsForPageCount(const RDFieldDefinition& field) {
  return NeedsPageCount(field) ||
         (field.IsSpecialVarField() &&
          static_cast<const RDSpecialVarFieldDefinition&>(field).GetSpecialType() == vrSVTPageNofM);
}

// A page outlives the record whose bytes a value borrows, so they are copied. Spilled bytes stay in their
// store, a text without a field has its own, and so has a cached value, which is kept if nobody else holds
// it.
Ref<DSDataValue> lasting(Ref<DSDataValue> value, RDFieldDefinition& field, const void* bytes) {
  const DSDataValue& given = *value;
  // The exact type is compared, so a class derived from one of these does not count as it.
  if (typeid(given) == typeid(DSSpilledDataValue) || !given.GetField()) return value;
  if (typeid(given) == typeid(DSCachedDataValue) && given.GetRefCount() == 1) return value;
  // `bytes` belong to `value`, which as a parameter stays alive until the copy is made.
  return makeRef<DSCachedDataValue>(&field, bytes);
}

// The alignment comes separately because alignment() may replace the default one of the format.
ParagraphFormat paragraphFormatOf(const RDStringFieldFormatInstance& text, int32_t alignment) {
  ParagraphFormat format;
  format.leftIndent = text.leftIndent;
  format.rightIndent = text.rightIndent;
  format.firstLineIndent = text.firstLineIndent;
  format.alignment = alignment;
  format.lineSpacing = text.lineSpacing;
  format.lineSpacingType = text.lineSpacingType;
  return format;
}

bool isMarkedUp(const RDStringFieldFormatInstance& text) {
  return text.textFormat == vrRTFText || text.textFormat == vrHTMLText;
}

bool hasLineThrough(const LogicalFont* font) {
  return font && (font->IsUnderline() || font->IsStrikeout());
}

// Markup alone, such as "<p></p>", shows nothing.
bool isAllWhiteSpace(const RDParagraphArray& text) {
  // Underlined or struck-out spaces draw a line and so count as content; an empty element draws
  // none, whatever its font.
  for (auto& paragraph : text)
    for (auto& element : paragraph->GetElements())
      if (!QMIsAllWhiteSpace(element->GetText()) ||
          (!element->GetText().empty() && hasLineThrough(element->GetFontColour()->font)))
        return false;
  return true;
}

}  // namespace

ErrorCode RDFieldObject::CreateFormattedObject(std::unique_ptr<PFFormattedObject>& result,
                                               DSRecordReader& reader) {
  result = nullptr;
  auto formatted = std::make_unique<PFFormattedFieldObject>(*this);
  Ref<DSDataValue> value;
  if (field_)
    if (auto e = ReadShownValue(reader, *field_.get(), value)) return e;
  if (value && !value->GetField()) formatted->ShowOwnText();
  // TakeValue may store a copy of another class, on which the cast to RangesValue below would
  // fail. This reference keeps the value as it was read.
  const Ref<DSDataValue> read = value;
  if (auto e = formatted->TakeValue(reader, std::move(value))) return e;
  // The first record on a page shows its value even if it repeats the one before. Elsewhere a
  // repeated value is taken away again, and the field stays without one.
  if (formatted->GetValue() && formatted->GetFieldFormat()->common->suppressIfDuplicated &&
      !reader.firstOnPage) {
    bool repeats = false;
    if (auto e = RepeatsShownValue(reader, *field_.get(), *formatted->GetValue(), repeats)) return e;
    if (repeats) formatted->SetValue(nullptr);
  }
  // Ranges are written with the format that TakeValue has just evaluated, so this must follow it.
  // A value that was suppressed above is not brought back, since GetValue() is null by then.
  const bool mayBeRanges = field_ && field_->AllowsRangeValues();
  if (const auto* ranges = mayBeRanges ? dynamic_cast<const RangesValue*>(read.get()) : nullptr;
      ranges && formatted->GetValue()) {
    std::string text;
    if (auto e = ranges->Write(*formatted->GetFieldFormat(), text)) return e;
    formatted->ShowRanges(makeRef<TextOfValue>(text, read));
  }
  result = std::move(formatted);
  return 0;
}

ErrorCode RDFieldObjectInCrossTab::CreateFormattedObjectInGrid(std::unique_ptr<PFFormattedObject>& result,
                                                               DSRecordReader& reader,
                                                               const GridCellValues* cell,
                                                               DSDataValue* value) {
  result = nullptr;
  auto formatted = std::make_unique<PFFormattedFieldObjectInCrossTab>(*this);
  formatted->SetCell(cell);
  if (value && !value->GetField()) formatted->ShowOwnText();
  // The page keeps the grid, and the grid keeps its values.
  if (auto e = formatted->TakeValue(reader, Ref(value), PFFormattedFieldObject::ValueLife::Lasts)) return e;
  result = std::move(formatted);
  return 0;
}

PFFormattedFieldObject::PFFormattedFieldObject(RDFieldObject& object, PFFormattedSection* section)
    : PFFormattedLinesObject(object, section) {
  if (const RDFieldDefinition* field = object.GetFieldDefinition()) valueType_ = field->GetValueType();
}

// ---- The value

bool PFFormattedFieldObject::isParagraphValue() const {
  // A transient memo is text too, but is left out: it goes through layOutValueText, which formats
  // it as a persistent one.
  return valueType_ == FieldType::String || valueType_ == FieldType::PersistentMemo;
}

// Without a value this succeeds with null bytes, so callers must tell null from an error.
ErrorCode PFFormattedFieldObject::valueBytes(const void*& bytes) const {
  bytes = nullptr;
  return value_ ? value_->GetValuePtr(bytes) : 0;
}

ErrorCode PFFormattedFieldObject::describeRecord(FormulaContext& context, FLNamedValues&) const {
  context.currentFieldValue = ValueForFormats(value_.get());
  return 0;
}

ErrorCode PFFormattedFieldObject::TakeValue(DSRecordReader& reader, Ref<DSDataValue> value, ValueLife life) {
  RDFieldDefinition* field = GetReportObject().GetFieldDefinition();
  const RDFieldFormat& format = *GetReportObject().GetFieldFormat();
  value_ = nullptr;
  // Without a field there is nothing to evaluate, and the format keeps the values of the design.
  if (!field) {
    fieldFormat_ = format.values();
    return 0;
  }

  FormulaContext context{&reader};
  FLNamedValues cell;
  if (auto e = describeRecord(context, cell)) return e;
  // `value_` is null at this point, so what describeRecord takes from it is no use to the
  // formulas. They must see the value that is being taken.
  context.currentFieldValue = ValueForFormats(value.get());
  if (auto e = format.Evaluate(context, valueType_, fieldFormat_)) return e;
  const void* bytes = nullptr;
  if (value)
    if (auto e = value->GetValuePtr(bytes)) return e;
  // A value that is not to be shown is no error: `value_` stays null, but the format is already
  // evaluated and can be used.
  if (!RDFieldObject::ShowsValue(valueType_, bytes, *fieldFormat_)) return 0;
  value_ = life == ValueLife::Lasts ? std::move(value) : lasting(std::move(value), *field, bytes);
  return 0;
}

ErrorCode PFFormattedFieldObject::LoadValue() {
  const void* bytes;
  return valueBytes(bytes);
}

void PFFormattedFieldObject::UnloadValue() {
  if (value_) value_->Unload();
}

bool PFFormattedFieldObject::IsBlank() const {
  if (!IsVisible()) return true;
  const void* bytes;
  // A visible field of a type other than text is never blank, and neither is one whose value
  // cannot be read.
  if (!IsStringOrMemoType(valueType_) || valueBytes(bytes)) return false;
  // Before formatting there is no evaluated font, so the one of the design decides. This test
  // precedes the one for white space because a line through spaces can be seen.
  if (hasLineThrough(fontColour_ ? fontColour_->font.get() : GetReportObject().GetFont())) return false;
  if (QMIsAllWhiteSpace(valueText(bytes))) return true;
  // From here on the raw text has visible characters. Only markup can still turn out blank, so the
  // rest is worth its cost for marked-up text alone.
  if (!isParagraphValue() || !fontColour_ || !isMarkedUp(*fieldFormat_->string)) return false;
  if (paragraphs_) return isAllWhiteSpace(whole_ ? *whole_ : *paragraphs_);
  RDParagraphArray text;  // Who only asks whether it is blank has not formatted it.
  // Text that cannot be imported counts as not blank.
  return !RDTextObject::ImportParagraphs(valueText(bytes), fieldFormat_->string->textFormat, *fontColour_,
                                         GetReportObject(), text) &&
         isAllWhiteSpace(text);
}

// ---- Formatting

ErrorCode PFFormattedFieldObject::ResolveFontColour(const FormulaContext& context) {
  const ErrorCode failure = GetReportObject().GetFontColour()->Evaluate(context, fontColour_);
  return withCause(error::fieldNotFormatted, failure);
}

ErrorCode PFFormattedFieldObject::Format(bool&, const FormatRequest& request) {
  continued_ = false;
  const ErrorCode failure = guarded([&] { return format(request); });
  // An error that already says the field was not formatted passes unchanged, so that its cause is
  // not wrapped a second time.
  return failure && failure != error::fieldNotFormatted ? QMSetError(error::fieldNotFormatted, failure)
                                                        : failure;
}

ErrorCode PFFormattedFieldObject::format(const FormatRequest& request) {
  FormulaContext context{&request.reader};
  FLNamedValues cell;
  if (auto e = describeRecord(context, cell)) return e;
  if (auto e = ResolveFormats(context)) return e;
  if (auto e = ResolveFontColour(context)) return e;
  takeDesignBounds();
  const RDFieldDefinition* field = GetReportObject().GetFieldDefinition();
  // A deferred field gets its formats and bounds here but no lines: the test below returns before
  // the layout. Once the page count is known, the same call lays it out.
  deferred_ = request.placeholder && !request.pageCountIsKnown && field && waitsForPageCount(*field);
  lacksPageCount_ = !request.pageCountIsKnown && field && LacksPageCount(request.reader, *field);

  const PFSplitState* before = resumedFrom(request.pageStateIn);
  const bool hasText = takeUp(before);
  // Results of an earlier call must go before the early return, or the line methods would work on
  // an old value text.
  valueText_.reset();
  wholeValue_ = nullptr;
  if (!IsVisible() || deferred_) return 0;
  if (hasText)
    if (auto e = layOutText(request, before)) return e;

  continueIfTooHigh(request);
  // The height alone is made to exceed the page: with a bottom limit of 12000 twips it becomes
  // 12010. If no retry is allowed, the field keeps its height and stays continued. The sum is
  // taken in 64 bits so that a limit near the top of the 32-bit range cannot overflow.
  if (continued_ && format_->keepTogether && !request.noRetry)
    size_.cy = toTwips(int64_t(request.bottomLimit) + kOverhang);
  return 0;
}

// `before`: the piece on the page before, or null.
ErrorCode PFFormattedFieldObject::layOutText(const FormatRequest& request, const PFSplitState* before) {
  const bool hasParagraphs = isParagraphValue();
  // Paragraphs that are already there are kept, so the text is imported once, however often it is
  // laid out.
  if (hasParagraphs && !paragraphs_)
    if (auto e = buildParagraphs()) return e;
  // The lambda may run again in growIfTurned and returns nothing, so the error is kept out here.
  // After a failure further runs leave the value text alone, and the first error is the one
  // returned.
  ErrorCode failure;
  auto layOut = [&] {
    if (hasParagraphs)
      layOutParagraphs();
    else if (!failure)
      failure = layOutValueText(request, before);
  };
  layOut();
  growIfTurned(request, std::ref(layOut));  // A copy of the lambda would need memory for each field.
  return failure;
}

// "Others" stands below the numbers of the other groups.
int32_t PFFormattedFieldObject::alignment() const {
  const RDFieldDefinition* field = GetReportObject().GetFieldDefinition();
  // Only the default alignment gives way to the right; any other choice stands.
  const bool isAmongNumbers = showsOwnText_ && field && ShowsNumbers(*field);
  return isAmongNumbers && format_->horAlignment == vrDefaultAlign ? vrRightAlign : format_->horAlignment;
}

ErrorCode PFFormattedFieldObject::buildParagraphs() {
  const void* bytes;
  if (auto e = valueBytes(bytes)) return e;
  const RDStringFieldFormatInstance& text = *fieldFormat_->string;
  // Built aside and stored only at the end: if the import fails, `paragraphs_` stays null and the
  // next layout tries again.
  auto paragraphs = makeRef<RDParagraphArray>();
  if (isMarkedUp(text)) {
    if (auto e = RDTextObject::ImportParagraphs(valueText(bytes), text.textFormat, *fontColour_,
                                                GetReportObject(), *paragraphs))
      return e;
  } else {
    // Text without markup becomes one paragraph with one run. Only here do indents, line spacing
    // and character spacing of the field format apply; imported text is taken as the import leaves
    // it.
    auto run =
        makeRef<RDTextElement>(std::string(valueText(bytes)), fontColour_->font.get(), fontColour_->colour);
    run->SetCharacterSpacing(text.characterSpacing);
    paragraphs->Add(std::make_unique<RDParagraph>(&GetReportObject(), paragraphFormatOf(text, alignment())))
        .AddElement(std::move(run));
  }
  paragraphs_ = std::move(paragraphs);
  return 0;
}

// Whether an amount with one symbol on each page has had it there.
bool PFFormattedFieldObject::hasSymbolAbove(const FormatRequest& request) const {
  // Without a page nothing can stand above, so the symbol is shown. The type is tested first
  // because only numeric types use the two formats below.
  if (!request.page || !IsNumericType(valueType_)) return false;
  const auto& format = valueType_ == FieldType::Currency ? fieldFormat_->currency : fieldFormat_->number;
  return format->useOneSymbolPerPage && request.page->ShowsValueOf(GetReportObject());
}

ErrorCode PFFormattedFieldObject::layOutValueText(const FormatRequest& request, const PFSplitState* before) {
  FLValueFormat& text = valueText_.emplace();
  FLValueBox box{.context = &request.measuring,
                 .fontColour = fontColour_,
                 .alignment = format_->horAlignment,
                 .canGrow = canGrow(),
                 .showSymbol = !hasSymbolAbove(request),
                 .size = textRoom()};
  // The lines of a turned text run along the height of the field: a field 600 wide and 3000 high
  // is laid out as 3000 by 600. The room left on the page limits only upright text, and only if
  // there is a state in which the rest can be passed on.
  if (isRotated())
    std::swap(box.size.cx, box.size.cy);
  else if (request.pageStateOut)
    box.availableHeight = roomOnPage(request);
  // The height of the earlier pieces is added to the box. If they took 1200 twips and the field
  // offers 800, the box becomes 2000 high, of which 1200 are recorded as used before.
  if (before) {
    text.StartOffset = before->firstCharacter;
    text.LinesBefore = before->line;
    if (text.StartOffset) box.size.cy += text.HeightBefore = before->offset;
  }

  // Taken before the formatting, without the height of earlier pieces: in the example above 2000 -
  // 1200 = 800. The memo below is measured against this room.
  const Size room{box.size.cx, toTwips(int64_t(box.size.cy) - text.HeightBefore)};
  const RDFieldDefinition& field = *GetReportObject().GetFieldDefinition();
  text.Rotation = format_->rotation;
  // By now a transient memo has been read, and is a text in memory like a persistent one.
  if (auto e =
          valueType_ == FieldType::TransientMemo
              ? FLValue::FormatValue(text, FieldType::PersistentMemo, *value_, *fieldFormat_, box)
              : FLValue::FormatForPage(text, field, valueType_, value_.get(), *format_, *fieldFormat_, box)) {
    // A half-filled text must not stay, as the other methods take its presence to mean that it can
    // be drawn and measured.
    valueText_.reset();
    return e;
  }
  const void* bytes = nullptr;
  // Memos are measured by their full text, and other types except numbers by the formatted one.
  // Numbers stay as the formatting returned them.
  if (valueType_ == FieldType::TransientMemo && fontColour_->font && !valueBytes(bytes))
    FLMarkIfCut(text, valueText(bytes), *fontColour_->font, room);
  else if (!IsNumericType(valueType_))
    MarkValueIfCut();
  // A turned text does not continue on another page, and its size is not set here.
  if (isRotated()) {
    text.Continues = false;
    return 0;
  }
  // Without a state to write to, no later piece could pick up the rest, so the text must not claim
  // to continue.
  if (!request.pageStateOut) text.Continues = false;
  if (text.Continues || canGrow()) size_.cy = toTwips(int64_t(box.size.cy) + verticalInsets());
  return 0;
}

// Shortens a one-line value that is wider than its field and keeps the full form in `wholeValue_`,
// for searching and for the next call.
void PFFormattedFieldObject::MarkValueIfCut() {
  constexpr int32_t kRounding = 20;  // twips
  // The full form is put back first; otherwise a second call would measure and shorten the
  // shortened text.
  if (wholeValue_)
    valueText_ = std::move(*std::exchange(wholeValue_, nullptr));  // There may be more room now.
  // Text with several lines, or whose format does not allow clipping, is left as it is.
  if (!valueText_ || !valueText_->Lines.empty() || !valueText_->AllowFieldClipping || !fontColour_->font)
    return;
  const Advances& advances = fontColour_->font->GetAdvances();
  const int32_t width = isRotated() ? textRoom().cy : textRoom().cx;
  const std::string text = valueText_->GetKeyText();
  // The tolerance decides only whether to shorten. In a width of 1000 twips a text of 1015 stays
  // whole, while one of 1030 is shortened to fit 1000.
  if (advances.width(text) <= width + kRounding) return;
  FLValueFormat marked;
  marked.Alignment = valueText_->Alignment;
  marked.Rotation = valueText_->Rotation;
  marked.CanGrow = false;
  marked.FontColour = valueText_->FontColour;
  marked.Text = ShortenText(text, [&](std::string_view part) { return advances.width(part) <= width; });
  // The exchange puts the shortened form in place and moves the full one out in the same step, so
  // neither is lost or copied.
  wholeValue_ = std::make_unique<FLValueFormat>(std::exchange(*valueText_, std::move(marked)));
}

// ---- The lines of a value text

uint32_t PFFormattedFieldObject::countLines() const {
  if (!valueText_) return PFFormattedLinesObject::countLines();
  // A value on a single line may have no entries in `Lines`, yet it still takes up one line.
  return std::max(uint32_t(valueText_->Lines.size()), 1u);
}

int32_t PFFormattedFieldObject::heightOfLines(uint32_t count) const {
  if (!valueText_) return PFFormattedLinesObject::heightOfLines(count);
  // A line is at least 1 twip high, even without a font, so that some lines never have no height.
  // The product is formed in 64 bits before it is limited to twips.
  const int64_t line = fontColour_->font ? FLLineHeight(*fontColour_->font) : 0;
  return toTwips(count * std::max<int64_t>(line, 1));
}

void PFFormattedFieldObject::keepLines(uint32_t count) {
  if (!valueText_) return PFFormattedLinesObject::keepLines(count);
  // `count` must be less than the number of lines, since the first line that leaves is read here,
  // before TruncateLines drops it. Of five lines with three kept, `Lines[3]` gives the character
  // at which the next piece begins.
  valueText_->StartOffset = valueText_->Lines[count].offset;
  valueText_->Continues = true;
  valueText_->TruncateLines(count);
}

void PFFormattedFieldObject::describeRest(PFSplitState& state) const {
  if (!valueText_) return PFFormattedLinesObject::describeRest(state);
  state.atLine = valueText_->Continues;
  state.firstCharacter = valueText_->StartOffset;
  // Lines are counted from the start of the value, not of this piece: 4 before and 3 here give 7,
  // which layOutValueText takes as `LinesBefore` on the next page.
  state.line = valueText_->LinesBefore + countLines();
}

// When the last line of a value text has gone ahead, the page ends behind those that stay.
ErrorCode PFFormattedFieldObject::Split(bool& kept, SplitRequest& request) {
  if (auto e = PFFormattedLinesObject::Split(kept, request)) return e;
  if (!kept || !valueText_ || !valueText_->Continues) return 0;
  const int32_t end = GetRect().bottom + GetBottomBorderExtent();
  // With the field ending at 9000 and lines of 240, a break at 9300 moves up to 9000, while one at
  // 9200 stays: less than a line is left open there.
  if (request.breakLine - end > heightOfLines(1)) request.breakLine = end;
  return 0;
}

// ---- Showing it

void PFFormattedFieldObject::FitToContent(QMDrawContext& measuring) {
  if (!border_ || !border_->tightHorizontal || !IsVisible()) return;
  if (!valueText_) return narrowToLines();
  // A centred number would follow the end that moves in, while a symbol keeps to the other edge.
  const bool hasSymbolAtEdge =
      !valueText_->ReserveLeadingFixed.empty() || !valueText_->ReserveTrailingFixed.empty();
  if (hasSymbolAtEdge && valueText_->Alignment == vrHorCenterAlign) return;
  const Rect room = textRect({});
  if (const auto ink = valueText_->GetInkRect(measuring, room, {.horizontal = true})) {
    // The field moves by as much as the ink lies inside its room and shrinks by the room left
    // over, so the insets stay. With a size of 2000, a room of 1900 and ink 700 wide that begins
    // 1200 in, it moves by 1200 and becomes 800 wide.
    position_ = position_ + (ink->topLeft() - room.topLeft());
    size_ = {size_.cx - room.width() + ink->width(), size_.cy - room.height() + ink->height()};
  }
}

void PFFormattedFieldObject::DrawContent(QMDrawContext& context, const Rect& clip, Point offset) {
  // While the page count is missing, the text would show a wrong number, so nothing is drawn;
  // FindText finds nothing then either.
  if (lacksPageCount_) return;
  if (!valueText_) return PFFormattedLinesObject::DrawContent(context, clip, offset);
  if (IsVisible()) FLValue::DrawText(*valueText_, context, textRect(offset));
}

bool PFFormattedFieldObject::FindText(const TextSearch& search, int32_t& position) const {
  if (lacksPageCount_) return false;
  if (!valueText_) return PFFormattedLinesObject::FindText(search, position);
  // The full form is searched, so that words which the shortening took from view are still found.
  const FLValueFormat& text = wholeValue_ ? *wholeValue_ : *valueText_;
  return text.FindText(search.text, position,
                       {.caseSensitive = search.matchCase, .wholeWord = search.wholeWord});
}

bool PFFormattedFieldObject::HasDrillDownPath() const {
  const RDSection* section = GetReportObject().GetSection();
  const RDFieldDefinition* field = GetReportObject().GetFieldDefinition();
  // The field must be placed in a formatted section and come from a group area of the design.
  // Fields of other kinds, such as special fields, have no path.
  return GetSection() && section && section->GetAreaKind() == AreaKind::Group && field &&
         (field->IsDatabaseField() || field->IsFormulaField() || field->IsSummaryField() ||
          field->IsGroupNameField());
}

}  // namespace vr

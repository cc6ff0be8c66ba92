/*
 * Gives a field inside a text its two appearances: one segment with a name or sample for the
 * design view, and runs or whole paragraphs for a record. Both ways of formatting a record start
 * in resolve, which fetches the value and then evaluates the look and the format with that value
 * as the current one. Formulas are tied to the field, so SetFieldDefinition, SetFieldFormat and
 * TakeDefaultFormat all end in bindFormulas. The element depends on its field and on its owner:
 * changes of the field are passed up to the owner, and the owner's deletion cuts the tie.
 */
#include "report/text/field_element.h"

#include "framework/draw/draw_context.h"
#include "framework/options/options_store.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/constant_fields.h"
#include "report/fields/field_manager.h"
#include "report/fields/sample_length.h"
#include "report/fields/summary_field.h"
#include "report/fields/whole_numbers.h"
#include "report/formats/default_formats.h"
#include "report/formats/system_formats.h"
#include "report/formats/value_formatting.h"
#include "report/objects/field_object.h"
#include "report/objects/group_naming.h"
#include "report/objects/object_format.h"
#include "report/sources/page_count.h"
#include "report/text/text_object.h"
#include "report/text/value_source.h"
#include "values/characters.h"
#include "values/format.h"

namespace vr {
namespace {

// A value that may be RTF or HTML, but turns out to be plain, is cut to the first length. The second is for
// samples in the design view.
constexpr size_t kMostValueCharacters = 32766, kMostSampleCharacters = 50;

ErrorCode notFormatted(ErrorCode cause) {
  return QMSetError(error::embeddedFieldNotFormatted, cause);
}

bool isRichText(VRTextFormat format) {
  return format == vrRTFText || format == vrHTMLText;
}

std::string firstCharacters(std::string_view text, size_t most) {
  return std::string(text.substr(0, LimitTextLength(text, most)));
}

}  // namespace

RDFieldElement::RDFieldElement(RDFieldDefinition& field, LogicalFont* font, Color colour)
    : RDParagraphElement({}, RDFontColour(font, colour)) {
  // Set directly, not through SetFieldDefinition, since TakeDefaultFormat needs the field to
  // choose a format and binds the formulas itself at its end.
  field_.Set(&field);
  TakeDefaultFormat();
}

RDFieldElement::RDFieldElement(RDFontColour look, RDFieldDefinition* field, RDFieldFormat format)
    : RDParagraphElement({}, std::move(look)), format_(std::move(format)) {
  // The look and format may come from another element, as in Duplicate, so their formulas are
  // bound to this field here.
  SetFieldDefinition(field);
}

RDFieldElement::~RDFieldElement() {
  // Takes the element off the owner's dependents; otherwise the owner would go on notifying an
  // object that is gone.
  SetOwner(nullptr);
}

// Only the pieces set here are carried over. The display text is not among them, so the copy has
// to be analysed before it has one.
Ref<RDFieldElement> RDFieldElement::Duplicate(const RDFontColour* look, const RDFieldFormat* format) const {
  auto copy = makeRef<RDFieldElement>(look ? *look : look_, field_.get(), format ? *format : format_);
  copy->width = width;
  copy->emptyValueLine = emptyValueLine;
  copy->characterSpacing_ = characterSpacing_;
  return copy;
}

// Leaves the format as it is, even if the new field has another type; TakeDefaultFormat is the
// call that fits it to the type.
void RDFieldElement::SetFieldDefinition(RDFieldDefinition* field) {
  field_.Set(field);
  bindFormulas();
}

// A formula that does not compile for this field says so when it is evaluated.
void RDFieldElement::bindFormulas() {
  static_cast<void>(look_.SetCurrentFieldValueSource(field_.get()));
  static_cast<void>(format_.SetCurrentFieldValueSource(field_.get()));
}

void RDFieldElement::SetFieldFormat(const RDFieldFormat& format) {
  // GetFieldFormat hands out a reference to format_ itself, so a caller may pass that back. The
  // formulas are bound again even then.
  if (&format != &format_) format_ = format;
  bindFormulas();
}

void RDFieldElement::TakeDefaultFormat() {
  const RDFieldFormat* usual =
      field_ ? RDDefaultFieldFormats::GetInstance().GetFormatForValueType(formatTypeOf(*field_)) : nullptr;
  // Without a field, or when its type has no default, the format becomes a plain one; nothing of
  // the earlier format survives.
  format_ = usual ? *usual : RDFieldFormat();
  if (field_) FitFormatToPeriod(format_, *field_);
  bindFormulas();
}

bool RDFieldElement::TakeSystemFormats() {
  // Also false without a field, whose value type the system formats are chosen by.
  if (!field_ || !format_.common->useSystemDefaults) return false;
  followSystem(format_, field_->GetValueType());
  return true;
}

void RDFieldElement::SetOwner(RDTextObject* owner) {
  // Setting the same owner twice must not register the element twice, as SetOwner(nullptr) removes
  // it just once.
  if (owner == owner_) return;
  if (owner_) owner_->RemoveDependent(this);
  owner_ = owner;
  if (owner_) owner_->AddDependent(this);
}

void RDFieldElement::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  // What does not come from the field comes from the owner, and of its hints only the deletion
  // matters here.
  if (!field_.Is(source)) {
    if (hint == HintDeleted) SetOwner(nullptr);  // it depends on nothing else
    return;
  }
  const Ref<RDFieldElement> alive(this);  // its owner may drop it
  if (owner_) owner_->OnDependencyChanged(this, hint, value);
}

void RDFieldElement::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  RDParagraphElement::GetUsedFields(fields, walk);
  format_.GetUsedFields(fields, walk);
  field_.EnumerateFields(fields, walk);
}

ErrorCode RDFieldElement::RebindField(RDSection& target) {
  auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(field_.get());
  RDReportDefinition* report = target.GetReportDefinition();
  // Anything but a summary with an area pair and a group level above 0 keeps its field, and that
  // counts as success.
  if (!summary || !report || !summary->GetAreaPair() || groupLevelOf(*summary) <= 0) return 0;
  RDSummaryFieldDefinition* matching = nullptr;
  if (auto e = report->GetFieldManager().GetSummaryForGroup(*summary, target.GetAreaPair(), matching))
    return e;
  // Reached only when the search succeeded, so a failure leaves the old field in place. The format
  // is kept.
  SetFieldDefinition(matching);
  return 0;
}

// ---- In the design view

ErrorCode RDFieldElement::GetDisplayText(std::string& text) const {
  text.clear();
  if (!field_) return 0;
  if (GetNewReportOptions().ShowFields) {
    text = field_->GetShortName();
    return 0;
  }
  FLValueFormat sample;
  FLValueBox nowhere;  // The text stays in one piece: the paragraph breaks it.
  if (auto e = FLValue::FormatSample(sample, field_->GetValueType(), sampleLengthOf(*field_),
                                     *format_.values(), nowhere))
    return e;
  text = firstCharacters(sample.GetKeyText(), kMostSampleCharacters);
  return 0;
}

ErrorCode RDFieldElement::DrawInEditor(CDC& dc, const Rect& device) const {
  std::string text;
  if (auto e = GetDisplayText(text)) return e;
  QMDrawContext context(dc);
  if (!look_.GetFont() || !context.SelectFont(look_.GetFont())) return QMSetError(error::systemResourcesLow);

  // The colour for suppressed fields is used only while the text is not being edited, and only if
  // no formula decides on suppression, since a formula may still show the object for some records.
  const RDReportObjectFormat* object =
      owner_ && !owner_->IsInEditHighlight() ? owner_->GetObjectFormat() : nullptr;
  const bool suppressed = object && !(*object)->shown && !object->HasFormula(ObjectAttribute::Suppress);
  const Color colour = suppressed ? GetNewReportOptions().SuppressedFieldTextColour : look_.GetColour();
  const Color before = dc.SetTextColor(colour);
  Rect box = device;
  dc.DrawText(text, box, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
  drawFieldMarks(dc, device, device, colour);
  dc.SetTextColor(before);
  return 0;
}

ErrorCode RDFieldElement::Analyse() {
  std::string text;
  if (auto e = GetDisplayText(text)) return e;
  // A single segment gives the line breaker no boundary inside the field, so it moves the field to
  // the next line whole or lets it stand too wide. RDParagraph::prepareElements calls this again
  // before breaking lines and discards them if the text has changed.
  takeAsOneSegment(std::move(text));
  return 0;
}

// ---- For a record

struct RDFieldElement::Resolved {
  Ref<DSDataValue> value;  // none for null; then there is no format either
  std::shared_ptr<const RDFontColourInstance> look;
  std::shared_ptr<const RDFieldFormatInstance> format;
  FieldType type = FieldType::String;
};

ErrorCode RDFieldElement::resolve(const TextRecord& record, Resolved& result) const {
  const RDFontColour& look = record.look ? *record.look : look_;
  // Set before the value is known, so that a null value still has a font and colour for its empty
  // run. The formulas of the look are then not evaluated.
  result.look = look.values();
  if (auto e = field_ ? record.values.GetFieldValue(*field_, result.value) : 0) return e;
  if (record.formulas.reader && field_ && LacksPageCount(*record.formulas.reader, *field_))
    result.value = nullptr;
  if (!result.value) return 0;
  // A copy, so that this field's value does not remain the current one for other elements
  // formatted with the same record.
  FormulaContext context = record.formulas;
  if (result.value->GetField()) result.type = field_->GetValueType();
  context.currentFieldValue = ValueForFormats(result.value.get());
  if (auto e = look.Evaluate(context, result.look)) return e;
  return format_.Evaluate(context, result.type, result.format);
}

Ref<RDTextElement> RDFieldElement::makeValueText(std::string text, const RDFontColourInstance& look) const {
  auto run = makeRef<RDTextElement>(std::move(text), look.font, look.colour);
  run->fieldValue = true;
  run->SetCharacterSpacing(characterSpacing_);
  // Set only for an empty value whose owner asks for it. The line breaker then gives no height to
  // a line that has nothing else to show.
  run->emptyValueLine = run->GetText().empty() && owner_ && owner_->suppressEmbeddedFieldBlankLines;
  return run;
}

bool RDFieldElement::HasFormattedTextValue() const {
  if (!field_ ||
      (field_->GetValueType() != FieldType::String && field_->GetValueType() != FieldType::PersistentMemo))
    return false;
  // A formula may choose RTF or HTML for some records only, so its presence is enough for a yes.
  // BuildFormattedElements settles it for each record.
  return isRichText(format_.string->textFormat) || format_.string.HasFormula(StringAttribute::TextFormat);
}

ErrorCode RDFieldElement::FormatToTextElement(const TextRecord& record, Ref<RDTextElement>& result) const {
  result = nullptr;
  Resolved resolved;
  if (auto e = resolve(record, resolved)) return notFormatted(e);
  FLValueFormat shown;
  FLValueBox nowhere;  // as for samples
  // Ranges write their own text and do not go through GetValuePtr.
  if (const auto* ranges = dynamic_cast<const RangesValue*>(resolved.value.get())) {
    std::string text;
    if (auto e = ranges->Write(*resolved.format, text)) return notFormatted(e);
    result = makeValueText(std::move(text), *resolved.look);
    return 0;
  }
  if (resolved.value) {
    const void* bytes = nullptr;
    if (auto e = resolved.value->GetValuePtr(bytes)) return notFormatted(e);
    // If the value is not to be shown, `shown` stays empty and the result is an empty run, just as
    // for null.
    if (RDFieldObject::ShowsValue(resolved.type, bytes, *resolved.format))
      if (auto e = FLValue::FormatShownValue(shown, resolved.type, bytes, *resolved.format, nowhere))
        return notFormatted(e);
  }
  result = makeValueText(shown.GetKeyText(), *resolved.look);
  return 0;
}

ErrorCode RDFieldElement::BuildFormattedElements(const TextRecord& record, const ParagraphFormat& around,
                                                 RDParagraphArray& paragraphs) const {
  Resolved resolved;
  const void* bytes = nullptr;
  if (auto e = resolve(record, resolved)) return notFormatted(e);
  if (auto e = resolved.value ? resolved.value->GetValuePtr(bytes) : 0) return notFormatted(e);
  // The value is read as characters up to a terminating zero, so this suits only the fields that
  // HasFormattedTextValue accepts. Null becomes an empty text.
  const std::string_view text = bytes ? static_cast<const char*>(bytes) : "";
  // The test for emptiness must come first: a null value has no format to look into.
  if (!text.empty() && isRichText(resolved.format->string->textFormat)) {
    if (auto e = appendImported(text, resolved, record.look != nullptr, around, paragraphs))
      return notFormatted(e);
    return 0;
  }
  paragraphs.Last().AddElement(makeValueText(firstCharacters(text, kMostValueCharacters), *resolved.look));
  return 0;
}

// What the value says nothing of is as around the field.
static ParagraphFormat formatWithin(const ParagraphFormat& around, ParagraphFormat own) {
  const ParagraphFormat plain;
  // Left cannot be told from unset, so a left-aligned paragraph of the value becomes centred
  // inside a centred one.
  if (own.alignment <= vrLeftAlign) own.alignment = around.alignment;  // left, or the default
  // The indents go together: if the value sets a left indent of 360 and nothing else, its first
  // line indent stays 0 even where the surroundings have 720.
  if (!own.leftIndent && !own.rightIndent && !own.firstLineIndent)
    for (Indent which : {Indent::FirstLine, Indent::Left, Indent::Right})
      own.indent(which) = around.indent(which);
  // Amount and type are taken as a pair, because the type decides whether the amount is a height
  // per line or a proportion.
  if (own.lineSpacing == plain.lineSpacing && own.lineSpacingType == plain.lineSpacingType) {
    own.lineSpacing = around.lineSpacing;
    own.lineSpacingType = around.lineSpacingType;
  }
  if (own.tabStops.empty()) own.tabStops = around.tabStops;
  return own;
}

ErrorCode RDFieldElement::appendImported(std::string_view text, const Resolved& resolved, bool overridden,
                                         const ParagraphFormat& around, RDParagraphArray& paragraphs) const {
  if (!owner_) return QMSetError(error::notSupported);
  // Imported aside first, so that a failed import leaves the caller's paragraphs untouched.
  RDParagraphArray imported;
  if (auto e = RDTextObject::ImportParagraphs(text, resolved.format->string->textFormat, *resolved.look,
                                              *owner_, imported))
    return e;
  const RDFontColour look(resolved.look->font, resolved.look->colour);
  for (int32_t i = 0; i < imported.GetSize(); ++i) {
    // The first imported paragraph continues the one in which the field stands; each later one
    // opens its own.
    if (i) paragraphs.Add(std::make_unique<RDParagraph>(owner_));
    // A paragraph that already has text keeps its format. With "Dear " before the field and a
    // value of two paragraphs, the first joins "Dear " unchanged in format, and the second gets
    // the value's own.
    if (!paragraphs.Last().GetTextLength())
      paragraphs.Last().EditFormat() = formatWithin(around, imported[i]->GetFormat());
    for (Ref<RDParagraphElement>& element : imported[i]->TakeElements()) {
      // Spacing from the value itself survives only if the field has none and the record does not
      // replace the look; a replaced look sets it even to 0.
      if (overridden || characterSpacing_) element->SetCharacterSpacing(characterSpacing_);
      if (overridden) element->SetFont(look);
      paragraphs.Last().AddElement(std::move(element));
    }
  }
  // Behind a line break at the end of the value the text goes on in a new paragraph. The empty run gives that
  // one its height, should nothing follow.
  if (paragraphs.Last().GetElements().back()->GetText().find('\r') != std::string::npos) {
    paragraphs.Add(std::make_unique<RDParagraph>(owner_, around))
        .AddElement(makeRef<RDTextElement>("", look));
  }
  return 0;
}

}  // namespace vr

/*
 * Holds the font and colour of a text as one shared value and works out what formulas make of it
 * for a record. Evaluate takes the font apart into a Look, lets the formulas change that, and asks
 * the font manager for another font if more than the colour differs. Changes put a new value
 * object in place of the old one, so copies that share it are unaffected. The stored forms list
 * their fields in step tables, and fonts come back through the report's font manager.
 */
#include "report/formats/font_colour.h"

#include "framework/draw/font_manager.h"
#include "platform/base/enum_size.h"
#include "platform/draw/font.h"
#include "report/definition/report_definition.h"
#include "report/fields/formula_field.h"
#include "report/formats/font_families.h"
#include "report/objects/object_records.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

constexpr uint16_t kValuesTag = 256, kDefinitionTag = 257, kFontColourEndTag = 258, kPageTag = 13;
constexpr uint16_t kArchiveWithWeight = kArchiveVersion + 1;
constexpr uint32_t kOlderBoldEffect = 1;
constexpr int32_t kColourAttribute = 1;     // its number for FormulaRole
constexpr char kOwnFace[] = "DefaultFont";  // stands for the face that the font has anyway
// Bits that add up: 3 is bold and italic. kStyles is the first number past them and bounds what
// changesBetween accepts.
enum Style : uint32_t { Bold = 1, Italic = 2, kStyles = 4 };

// A font taken apart, as formulas see it.
struct Look {
  // Stays first, since takeApart and EvaluateHighlight fill it by position.
  Color colour;
  double points = 0;
  bool strikeout = false, underline = false;
  uint32_t style = 0;
  // takeApart leaves this alone, so a formula for the face sees kOwnFace as its default and not
  // the font's real name.
  std::string face = kOwnFace;
  bool operator==(const Look&) const = default;
};
// Indexed by FontAttribute, so the rows must keep the order of that enumeration. The assertion
// below checks only their number.
constexpr Attribute<Look> kAttributes[] = {
    attribute<&Look::colour>(FormulaName::FontColor, kDWordResult),
    {FormulaName::FontSize, kNumberResult, [](const Look& look) -> AttributeValue { return look.points; },
     [](Look& look, AttributeValue&& points) {
       // Set as a double, because attribute<> would convert through a whole number and cut 10.5
       // points to 10.
       look.points = std::get<double>(points);
     }},
    attribute<&Look::strikeout>(FormulaName::FontStrikeout, kFlagResult),
    attribute<&Look::underline>(FormulaName::FontUnderline, kFlagResult),
    attribute<&Look::style>(FormulaName::FontStyle, kDWordResult),
    attribute<&Look::face>(FormulaName::FontName, kTextResult),
};
static_assert(std::size(kAttributes) == enumSize<FontAttribute>());

// The 5 marks all but the colour's formula as later ones: a record that ends after the first
// reference still loads, and the rest count as empty.
constexpr FormulaOrder kFormulas{{FontAttribute::Colour, FontAttribute::Size, FontAttribute::Strikeout,
                                  FontAttribute::Underline, FontAttribute::Style, FontAttribute::Face},
                                 5};
constexpr FormulaOrder kArchivedFormulas{{FontAttribute::Colour}};

// Only the colour's formula has a name. The others came when formulas had long been given theirs.
std::string nameOf(uint8_t attribute, bool) {
  return FontAttribute(attribute) == FontAttribute::Colour ? formulaNameText(FormulaName::FontColor) : "";
}

// Sizes are in twips, so 210 becomes 10.5 points. A weight above normal reads as Bold, but the
// exact weight is not lost: changesBetween touches it only when the style changes.
Look takeApart(const RDFontColourInstance& values) {
  const LogicalFont* font = values.font;
  if (!font) return {values.colour};
  return {values.colour, double(font->GetSize()) / kTwipsPerPoint, font->IsStrikeout(), font->IsUnderline(),
          (font->GetWeight() > kNormalFontWeight ? Bold : 0u) | (font->IsItalic() ? Italic : 0u)};
}

// Describes the step from one look to another as a partial format, whose mask names the fields
// that count. Strikeout and underline are named every time, so a missing effect bit switches them
// off.
FontCharFormat changesBetween(const Look& before, const Look& now, const LogicalFont& font,
                              DSRecordReader& reader) {
  FontCharFormat changes{.mask = CFM_STRIKEOUT | CFM_UNDERLINE};
  if (now.strikeout) changes.effects |= CFE_STRIKEOUT;
  if (now.underline) changes.effects |= CFE_UNDERLINE;
  // A name that the list does not hold leaves the face out of the mask, so the font keeps its own.
  const FontFamilyList* families = now.face != kOwnFace ? reader.GetFontFamilyList() : nullptr;
  if (const FontCharFormat* family = families ? families->Find(now.face) : nullptr) {
    changes.mask |= CFM_FACE | CFM_CHARSET;
    changes.faceName = family->faceName;
    changes.secondName = family->secondName;
    // A face chosen without a script carries DEFAULT_CHARSET; the font's present character set
    // then stays.
    changes.charSet = family->charSet == DEFAULT_CHARSET ? font.GetCharSet() : family->charSet;
    changes.pitchAndFamily = family->pitchAndFamily;
  }
  if (now.points != before.points) {
    changes.mask |= CFM_SIZE;
    // Clamped before the conversion, since a negative size would wrap to a huge unsigned one.
    changes.size = uint32_t(
        std::lround(std::clamp<double>(now.points * kTwipsPerPoint, kSmallestFontSize, kLargestFontSize)));
  }
  // A style of 2 gives italic at normal weight, 3 gives bold italic, and from 4 up weight and
  // slant stay as they are.
  if (now.style != before.style && now.style < kStyles) {  // Formulas may answer any number.
    changes.mask |= CFM_BOLD | CFM_ITALIC;
    changes.weight = now.style & Bold ? kBoldFontWeight : kNormalFontWeight;
    if (now.style & Italic) changes.effects |= CFE_ITALIC;
  }
  return changes;
}

// ---- The values in archives and on pages

struct StoredLook : FontCharFormat {
  Color colour{};
  int32_t characterHeight = 0;
  bool vertical = false;
};
constexpr Step<StoredLook> kArchiveSteps[] = {
    field<&StoredLook::faceName>(As::Text),
    field<&StoredLook::secondName>(As::Text),
    field<&StoredLook::charSet>(As::Byte),
    field<&StoredLook::pitchAndFamily>(As::Byte),
    field<&StoredLook::reserved>(As::DWord),
    field<&StoredLook::size>(As::DWord),
    field<&StoredLook::mask>(As::DWord),
    field<&StoredLook::effects>(As::DWord),
    field<&StoredLook::weight>(As::DWord, {.since = kArchiveWithWeight}),
    field<&StoredLook::colour>(As::DWord),
};
constexpr Step<StoredLook> kPageSteps[] = {
    field<&StoredLook::mask>(As::DWord),          field<&StoredLook::faceName>(As::Text),
    field<&StoredLook::secondName>(As::Text),     field<&StoredLook::charSet>(As::Byte),
    field<&StoredLook::pitchAndFamily>(As::Byte), field<&StoredLook::reserved>(As::DWord),
    field<&StoredLook::size>(As::CompactLong),    field<&StoredLook::characterHeight>(As::CompactLong),
    field<&StoredLook::effects>(As::DWord),       field<&StoredLook::weight>(As::DWord),
    field<&StoredLook::colour>(As::DWord),        field<&StoredLook::vertical>(As::Byte),
};
constexpr Step<RDFontColourInstance> kRecordSteps[] = {field<&RDFontColourInstance::colour>(As::DWord)};
constexpr RecordForm<RDFontColourInstance> kRecordForm{kValuesTag, kRecordVersion, 1, kRecordSteps};

// Without a font only the colour is filled in. On this platform a face name that starts with '@'
// means vertical text.
StoredLook storedLook(const RDFontColourInstance& values) {
  const LogicalFont* font = values.font;
  if (!font) return {{}, values.colour};
  return {font->GetCharFormat(), values.colour, font->GetMetrics().height,
          font->GetFaceName().starts_with('@')};
}

// Leaves the values untouched until all fields are read. Without a report or a font manager the
// font becomes null, but the colour is kept.
ErrorCode readLook(QMArchive& archive, uint16_t version, RDReportDefinition* report,
                   RDFontColourInstance& values) {
  StoredLook stored;
  FieldSink sink(archive);
  sink.version = version;
  if (auto e = TransferFields<StoredLook>(sink, stored, kArchiveSteps)) return e;
  // Version 1280 has boldness as bit 1 of the effects: with CFM_BOLD in the mask, effects of 3
  // give the bold weight and effects of 2 the normal one.
  if (version < kArchiveWithWeight && stored.mask & CFM_BOLD)
    stored.weight = stored.effects & kOlderBoldEffect ? kBoldFontWeight : kNormalFontWeight;
  FontManager* fonts = report ? report->GetFontManager() : nullptr;
  values = {fonts ? fonts->GetFontFromCharFormat(stored) : nullptr, stored.colour};
  return 0;
}

}  // namespace

ErrorCode RDFontColourInstance::WritePageContent(QMTSLVStream& stream) const {
  StoredLook stored = storedLook(*this);
  FieldSink sink(stream, true);
  return Transfer(sink, stored, RecordForm<StoredLook>{kPageTag, kPageRecordVersion, 2, kPageSteps});
}

RDFontColour::RDFontColour(LogicalFont* font, Color colour) {
  setValues({font, colour});
}

// The old object is not edited, because copies and earlier results of Evaluate may still hold it.
// Values equal to the defaults use the one shared default object.
void RDFontColour::setValues(RDFontColourInstance values) {
  const auto& usual = sharedDefaults<RDFontColourInstance>();
  values_ = values == *usual ? usual : std::make_shared<RDFontColourInstance>(std::move(values));
}

void RDFontColour::SetFont(LogicalFont* font) {
  setValues({font, GetColour()});
}

void RDFontColour::SetColour(Color colour) {
  setValues({GetFont(), colour});
}

// Turns the rules into one formula that answers a colour. The old highlighting goes first, so an
// empty text or a failure leaves none.
ErrorCode RDFontColour::BuildHighlightFormula(RDFieldManager& fields, std::span<const HighlightRule> rules,
                                              RDFieldDefinition* shown) {
  ClearHighlightFormulas();
  std::string text =
      highlightFormulaText(rules, [](auto& rule) { return highlightColourText(rule.fontColour); });
  if (text.empty()) return 0;
  RDFormulaFieldDefinition* made = nullptr;
  if (auto e = CreateAttributeFormula(fields, std::move(text), kColourAttribute, FormulaName::FontColor,
                                      shown, made))
    return e;
  // Being of the later pass, it sorts behind the conditional formulas, where EvaluateHighlight
  // looks for it.
  setFormula(uint8_t(FontAttribute::Colour), Pass::Highlight, made);
  return 0;
}

// ---- For a record

ErrorCode RDFontColour::Evaluate(const FormulaContext& context,
                                 std::shared_ptr<const RDFontColourInstance>& result) const {
  if (!context.reader || !HasFormulas()) {
    result = values_;
    return 0;
  }
  result = nullptr;
  // The look before stays unchanged as the default of conditional formulas, so none begins from
  // another's result. A highlighting formula runs last and begins from the colour reached so far.
  Look before = takeApart(*values_), now = before;
  for (const AttributeFormula& one : formulas_)
    if (auto e = applyFormula(one, kAttributes[one.attribute], context, before, now)) return e;
  if (now == before) {
    result = values_;
    return 0;
  }

  // The colour is taken out, so that what still differs is the font.
  RDFontColourInstance resolved{values_->font, std::exchange(now.colour, before.colour)};
  FontManager* fonts = context.reader->GetReportDefinition().GetFontManager();
  // If only the colour changed, the two looks are equal by now and the font is kept without a
  // lookup.
  if (fonts && resolved.font && now != before) {
    const FontCharFormat changes = changesBetween(before, now, *resolved.font, *context.reader);
    if (LogicalFont* font = fonts->GetFontForCharFormat(changes, *resolved.font)) resolved.font = font;
  }
  result = std::make_shared<RDFontColourInstance>(std::move(resolved));
  return 0;
}

ErrorCode RDFontColour::EvaluateHighlight(const FormulaContext& context, Color& colour) const {
  if (formulas_.empty() || formulas_.back().pass != Pass::Highlight) return 0;
  // One look can serve as both stored and resolved, because applyFormula reads the default before
  // it writes the result.
  Look look{colour};
  if (auto e =
          applyFormula(formulas_.back(), kAttributes[size_t(FontAttribute::Colour)], context, look, look))
    return e;
  colour = look.colour;
  return 0;
}

// ---- Stored forms

ErrorCode RDFontColour::SaveTSLV(QMTSLVStream& stream) {
  if (!GetFont()) return QMSetError(error::notSupported);
  RDFontColourInstance values = *values_;
  FieldSink sink(stream, true);
  if (auto e = stream.BeginRecord(kDefinitionTag, kRecordVersion, 1)) return e;
  if (auto e = Transfer(sink, values, kRecordForm)) return e;
  if (auto e = saveFormulas(stream, kFormulas)) return e;
  if (auto e = stream.EndRecord()) return e;
  if (auto e = SaveLogicalFont(stream, *GetFont())) return e;
  return writeEndMark(stream, kFontColourEndTag);
}

ErrorCode RDFontColour::ReadTSLV(QMTSLVStream& stream) {
  RDReportDefinition* report = definitionOf(stream);
  if (!report || !report->GetFontManager()) return QMSetError(error::notSupported);
  // A skip would leave formulas that are already held in place, where reading the references
  // replaces or removes the conditional ones.
  if (formulas_.empty())  // Looks that are stored alike share their values, as copies do.
    if (auto known = stream.SkipKnownRecords<RDFontColourInstance>()) {
      values_ = std::move(known);
      return 0;
    }
  const uint64_t start = stream.GetPosition();
  RDFontColourInstance values;
  LogicalFont* font = nullptr;
  FieldSink sink(stream, false);
  if (auto e = enterRecord(stream, kDefinitionTag)) return e;
  if (auto e = Transfer(sink, values, kRecordForm)) return e;
  if (auto e = loadFormulas(stream, kFormulas, nameOf)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  if (auto e = LoadLogicalFont(stream, *report->GetFontManager(), font)) return e;
  setValues({font, values.colour});
  if (auto e = readEndMark(stream, kFontColourEndTag)) return e;
  // Only the values are remembered, so records with formulas must not be matched later.
  if (formulas_.empty()) stream.RememberRecords(start, values_);
  return 0;
}

ErrorCode RDFontColour::LoadTSLV(QMTSLVStream& stream, std::unique_ptr<RDFontColour>& result) {
  return loadNewFormat(stream, result);
}

ErrorCode RDFontColour::SerializeEx(QMArchive& archive) {
  if (auto e = readArchivedValues(archive)) return e;
  return readArchivedFormulas(archive, kArchivedFormulas, false, nameOf);
}

ErrorCode RDFontColour::readArchivedValues(QMArchive& archive) {
  uint16_t version = 0;
  RDFontColourInstance values;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = archive.ReadVersion({kArchiveVersion, kArchiveWithWeight}, &version)) return e;
  if (auto e = readLook(archive, version, definitionOf(archive), values)) return e;
  setValues(std::move(values));
  return 0;
}

ErrorCode RDFontColour::ReadFromArchive(QMArchive& archive, std::unique_ptr<RDFontColour>& result) {
  return archive.ReadObject(result);
}

// No version is written, so ReadArchive has to assume the layout with a weight. Unlike the older
// form, all six formulas follow.
ErrorCode RDFontColour::WriteArchive(QMArchive& archive) const {
  StoredLook stored = storedLook(*values_);
  FieldSink sink(archive);
  if (auto e = TransferFields<StoredLook>(sink, stored, kArchiveSteps)) return e;
  return writeDescribedFormulas(archive, kFormulas);
}

// The font comes from the font manager of the given report, whichever report the bytes were
// written from.
ErrorCode RDFontColour::ReadArchive(QMArchive& archive, RDReportDefinition& report) {
  RDFontColourInstance values;
  if (auto e = readLook(archive, kArchiveWithWeight, &report, values)) return e;
  setValues(std::move(values));
  return readDescribedFormulas(archive, kFormulas, report);
}

}  // namespace vr

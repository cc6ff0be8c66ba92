/*
 * Describes a border's values in tables that are handed out through formatTable: which attributes
 * formulas can set, and which fields go, in what order, into records, archives, slots and pages.
 * The methods of RDAdornmentType work on those values and formulas. BuildHighlightFormulas turns
 * highlighting rules into formulas for the four lines and the background colour, looking up their
 * names in the same attribute table.
 */
#include "report/formats/border.h"

#include "platform/base/enum_size.h"
#include "report/fields/formula_field.h"
#include "report/formats/highlight_lines.h"

namespace vr {
namespace {
namespace borderTable {

using V = RDAdornmentTypeInstance;
using enum BorderAttribute;

// Holds the sixth place in kFormulas, so that the formulas after it keep their positions;
// kAttributes has no row for it.
constexpr auto kTightVerticalFormula = BorderAttribute(FormulaOrder::kDropped);
constexpr int32_t kLineStyleAttribute = 5, kColourAttribute = 2;  // see FormulaRole; 2 also has NoColor

// The rows must follow the order of BorderAttribute, because BuildHighlightFormulas uses the
// enumerator as index.
constexpr Attribute<V> kAttributes[] = {
    attribute<&V::leftLineStyle>(FormulaName::LeftLineStyle, wholeResult(0, 4)),
    attribute<&V::rightLineStyle>(FormulaName::RightLineStyle, wholeResult(0, 4)),
    attribute<&V::topLineStyle>(FormulaName::TopLineStyle, wholeResult(0, 4)),
    attribute<&V::bottomLineStyle>(FormulaName::BottomLineStyle, wholeResult(0, 4)),
    attribute<&V::tightHorizontal>(FormulaName::TightHorizontal, kFlagResult),
    attribute<&V::dropShadow>(FormulaName::DropShadow, kFlagResult),
    attribute<&V::borderColour>(FormulaName::ForeColor, kDWordResult),
    attribute<&V::backColour>(FormulaName::BackColor, kDWordResult),
    {FormulaName::LineWidth, kNumberResult, [](const V& v) -> AttributeValue { return double(v.lineWidth); },
     [](V& v, AttributeValue&& twips) {
       // The clamp comes before the cast, because converting a double outside the range of int32_t
       // is undefined: 3000000000 becomes 2147483647. Fractions are cut off, so 20.7 becomes 20.
       v.lineWidth = int32_t(std::clamp<double>(std::get<double>(twips), INT32_MIN, INT32_MAX));
     }},
    attribute<&V::fillStyle>(FormulaName::FillStyle, wholeResult(0, 8)),  // 8 fills nothing
};
// This catches a missing row, but not two rows that are swapped.
static_assert(std::size(kAttributes) == enumSize<BorderAttribute>());

constexpr size_t kArchivedSteps = 13;  // Archives end before the corners.
// The options touch only the last step, the corner. It must stay last, since archives take the
// first kArchivedSteps of these 14 steps; a step inserted before it would change what archives
// hold.
constexpr std::array<Step<V>, 14> steps(StepOptions corners) {
  return {
      field<&V::leftLineStyle>(As::Compact), field<&V::rightLineStyle>(As::Compact),
      field<&V::topLineStyle>(As::Compact),  field<&V::bottomLineStyle>(As::Compact),
      field<&V::tightHorizontal>(As::Short), field<&V::tightVertical>(As::Short),
      field<&V::dropShadow>(As::Short),      field<&V::borderColour>(As::DWord),
      field<&V::backColour>(As::DWord),      field<&V::lineWidth>(As::Long),
      field<&V::fillStyle>(As::Compact),     field<&V::keepsGap>(As::Short),
      field<&V::placement>(As::Compact),     field<&V::corner>(As::CompactLong, corners),
  };
}
constexpr auto kRecordSteps = steps({.group = 1}), kSlotSteps = steps({});

ErrorCode writePageFlags(FieldSink& sink, V& v) {
  // Four flags share one byte: a border that is tight horizontally and drops a shadow, with the
  // others off, gives 1 + 4 = 5.
  return sink.Records()->WriteByte(
      uint8_t(v.tightHorizontal | v.tightVertical << 1 | v.dropShadow << 2 | v.keepsGap << 3));
}
// The room that the gap and the lines take, in twips.
ErrorCode writePageWidths(FieldSink& sink, V& v) {
  const int32_t line = v.GetExtent(vrLSSingleLine);
  // With a gap of 30 and a single line of 20 this writes 30, 20, 20, 50 and then the extent of a
  // double line. The first failing write ends the loop.
  for (int32_t width : {v.GetGap(), line, line, v.GetGap() + line, v.GetExtent(vrLSDoubleLine)})
    if (auto e = sink.Records()->WriteCompactLong(width)) return e;
  return 0;
}
constexpr Step<V> kPageSteps[] = {
    field<&V::leftLineStyle>(As::Compact),
    field<&V::rightLineStyle>(As::Compact),
    field<&V::topLineStyle>(As::Compact),
    field<&V::bottomLineStyle>(As::Compact),
    call<writePageFlags>(),
    field<&V::borderColour>(As::DWord),
    field<&V::backColour>(As::DWord),
    field<&V::lineWidth>(As::CompactLong),
    field<&V::fillStyle>(As::Compact),
    field<&V::placement>(As::Compact),
    call<writePageWidths>(),
    field<&V::corner>(As::CompactLong),
};

constexpr FormulaOrder kFormulas{{LeftLineStyle, RightLineStyle, TopLineStyle, BottomLineStyle,
                                  TightHorizontal, kTightVerticalFormula, DropShadow, BorderColour,
                                  BackColour, LineWidth, BorderAttribute::FillStyle}};

constexpr FormatTable<V> kTable{
    .attributes = kAttributes,
    .values = {236, kRecordVersion, 1, kRecordSteps},
    .definitionTag = 237,
    .definitionLengthSize = 2,
    .stored = kFormulas,
    .archive = {0, kArchiveVersion, 0, std::span(kSlotSteps).first(kArchivedSteps), kArchiveVersion},
    .archived = kFormulas,
    .archiveHasBase = false,
    .archiveDescribesFormulas = true,
    .slot = kSlotSteps,
    .page = {15, kPageRecordVersion, 2, kPageSteps},
    .settle = [](V& v) { v.backColour = cleanBackColour(v.backColour); },
};

// The lines of a highlighting rule's border as formulas name them.
std::string highlightLineText(const HighlightRule& rule, BorderAttribute side) {
  const HighlightLines* lines = highlightLinesOf(rule.border);
  // A border without any lines gives an empty text, unlike a side whose line is vrLSNoLine.
  if (!lines) return "";
  // The last branch takes anything else as the bottom, so callers must pass one of the four line
  // styles.
  const VRLineStyle line = side == BorderAttribute::LeftLineStyle    ? lines->left
                           : side == BorderAttribute::RightLineStyle ? lines->right
                           : side == BorderAttribute::TopLineStyle   ? lines->top
                                                                     : lines->bottom;
  return line == vrLSNoLine ? "NoLine" : line == vrLSSingleLine ? "SingleLine" : "DoubleLine";
}

}  // namespace borderTable
}  // namespace

template <>
const FormatTable<RDAdornmentTypeInstance>& formatTable() {
  return borderTable::kTable;
}

void RDAdornmentType::Assign(const RDAdornmentType& other) {
  RDFormat::operator=(other);
  if (values()->IsRounded() && values()->dropShadow) edit().dropShadow = false;
}

void RDAdornmentType::Reset() {
  SetValues({});
  RemoveFormulas();
}

// Left and right lines, colours and fill are left out. Of the highlight formulas only top and
// bottom are asked, because BuildHighlightFormulas makes none for the shadow or the width.
bool RDAdornmentType::HasLayoutFormulas() const {
  return HasFormula(BorderAttribute::TopLineStyle) || HasFormula(BorderAttribute::BottomLineStyle) ||
         HasFormula(BorderAttribute::DropShadow) || HasFormula(BorderAttribute::LineWidth) ||
         GetHighlightFormula(BorderAttribute::TopLineStyle) ||
         GetHighlightFormula(BorderAttribute::BottomLineStyle);
}

ErrorCode RDAdornmentType::BuildHighlightFormulas(RDFieldManager& fields,
                                                  std::span<const HighlightRule> rules,
                                                  RDFieldDefinition* shown) {
  // Old formulas go first, since an attribute whose text is empty is skipped below and would
  // otherwise keep the formula of earlier rules.
  ClearHighlightFormulas();
  for (BorderAttribute which :
       {BorderAttribute::LeftLineStyle, BorderAttribute::RightLineStyle, BorderAttribute::TopLineStyle,
        BorderAttribute::BottomLineStyle, BorderAttribute::BackColour}) {
    std::string text = highlightFormulaText(rules, [&](const HighlightRule& rule) -> std::string {
      if (which == BorderAttribute::BackColour) return highlightColourText(rule.backColour);
      return borderTable::highlightLineText(rule, which);
    });
    if (text.empty()) continue;
    RDFormulaFieldDefinition* made = nullptr;
    // An error returns at once: formulas set for earlier attributes remain, while this attribute
    // and the later ones have none.
    if (auto e =
            CreateAttributeFormula(fields, std::move(text),
                                   which == BorderAttribute::BackColour ? borderTable::kColourAttribute
                                                                        : borderTable::kLineStyleAttribute,
                                   borderTable::kAttributes[size_t(which)].name, shown, made))
      return e;
    SetHighlightFormula(which, made);
  }
  return 0;
}

ErrorCode RDAdornmentType::LoadTSLV(QMTSLVStream& stream, std::unique_ptr<RDAdornmentType>& result) {
  return loadNewFormat(stream, result);
}

}  // namespace vr

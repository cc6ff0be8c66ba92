// The records of fonts, borders, and of the options of objects and sections.
#include "output/export/layout/design_formats.h"
#include "output/export/layout/format_rows.h"
#include "output/export/layout/resolved_formats.h"
#include "platform/base/enum_size.h"
#include "report/formats/border.h"
#include "report/formats/font_colour.h"
#include "report/formats/section_options.h"
#include "report/objects/object_format.h"

namespace vr {
namespace {

namespace object {
using R = ExportObjectFormat;
using V = RDReportObjectFormatInstance;
using enum ObjectAttribute;
// Serves FillRecord, which gives values alone, and DescribeObjectFormat, which adds the texts of
// the formulas. The attribute in brackets chooses the formula, so shown carries the text of the
// Suppress formula beside its value.
constexpr ExportFormatRow<R, V> kRows[] = {
    formatRow<&R::shown, &V::shown>(Suppress),
    formatRow<&R::alignment, &V::horAlignment>(HorAlignment),
    formatRow<&R::keepTogether, &V::keepTogether>(KeepTogether),
    formatRow<&R::closeAtPageBreak, &V::notClosedAtPageBreak, Inverted>(CloseAtPageBreak),
    formatRow<&R::canGrow, &V::canGrow>(CanGrow),
    formatRow<&R::toolTip, &V::toolTipText>(ToolTipText),
    formatRow<&R::hyperlink, &V::hyperlink>(Hyperlink),
    formatRow<&R::rotation, &V::rotation>(Rotation),
};
}  // namespace object

namespace section {
using R = ExportSectionFormat;
using V = RDSectionOptionsInstance;
using enum SectionOption;
// Inverted turns the value but not the formula: suppress = true gives shown = 0, while the text of
// the Suppress formula goes over unchanged.
constexpr ExportFormatRow<R, V> kRows[] = {
    formatRow<&R::shown, &V::suppress, Inverted>(Suppress),
    formatRow<&R::shownForDrillDown, &V::hideForDrillDown, Inverted>(HideForDrillDown),
    formatRow<&R::newPageBefore, &V::newPageBefore>(NewPageBefore),
    formatRow<&R::newPageAfter, &V::newPageAfter>(NewPageAfter),
    formatRow<&R::keepTogether, &V::keepTogether>(KeepTogether),
    formatRow<&R::suppressIfBlank, &V::suppressIfBlank>(SuppressIfBlank),
    formatRow<&R::resetPageNumberAfter, &V::resetPageNumberAfter>(ResetPageNumberAfter),
    formatRow<&R::printAtBottomOfPage, &V::printAtBottomOfPage>(PrintAtBottomOfPage),
    formatRow<&R::underlaySection, &V::underlaySection>(UnderlaySection),
    formatRow<&R::backColour, &V::backColor>(BackColor),
};
constexpr size_t kNotExported = 3;  // AreaValue, FreeFormPlacement, ReserveMinimumPageFooter
// Ten rows and the three options left out make 13. A new SectionOption stops the build here until
// it gets a row or is counted in kNotExported.
static_assert(std::size(kRows) + kNotExported == enumSize<SectionOption>());
}  // namespace section

// A missing tool tip or link is null, not empty.
void dropEmptyTexts(ExportObjectFormat& record) {
  // Reads the first character through value, so the rows must have given their values before. The
  // formula stays: a tool tip with an empty value and a formula ends up with a null value and the
  // formula's text.
  for (ExportTextCondition* text : {&record.toolTip, &record.hyperlink})
    if (!*text->value) text->value = nullptr;
}

// Relies on the order of the enumerators: styles after vrLSNoLine up to and including vrLSDotLine
// keep their number, and whatever lies outside becomes vrLSNoLine.
uint16_t exportLineStyle(VRLineStyle style) {
  return style > vrLSNoLine && style <= vrLSDotLine ? uint16_t(style) : uint16_t(vrLSNoLine);
}

}  // namespace

void FillRecord(ExportFontInfo& record, const RDFontColourInstance& look) {
  // Clears what an earlier use left, since without a font the face, height and weight are not
  // written below. This also wipes colourFormula and changes, so those must be set after the call.
  record = {};
  record.size = sizeof record;
  record.colour = uint32_t(look.colour);
  if (const LogicalFont* font = look.font) {
    // The face is borrowed, not copied, so the record is good only as long as the font's name.
    record.face = font->GetFaceName().c_str();
    record.height = font->GetSize();
    record.weight = font->GetWeight();
    record.italic = font->IsItalic();
    record.underline = font->IsUnderline();
    record.strikeout = font->IsStrikeout();
  }
}

// Unlike the font's record, this one is not cleared first: formulas keeps what it had.
void FillRecord(ExportBorderInfo& record, const RDAdornmentTypeInstance& border) {
  record.size = sizeof record;
  record.left = exportLineStyle(border.leftLineStyle);
  record.right = exportLineStyle(border.rightLineStyle);
  record.top = exportLineStyle(border.topLineStyle);
  record.bottom = exportLineStyle(border.bottomLineStyle);
  record.tight = border.tightHorizontal;
  record.dropShadow = border.dropShadow;
  record.borderColour = uint32_t(border.borderColour);
  record.backColour = uint32_t(border.backColour);
}

// Gives values without formulas. The tool tip and link point into the strings of format, which
// must therefore outlive the record.
void FillRecord(ExportObjectFormat& record, const RDReportObjectFormatInstance& format) {
  record.size = sizeof record;
  giveValues(object::kRows, record, format);
  dropEmptyTexts(record);
}

// No row here gives a text, so the record borrows nothing from options. The formula members are
// left alone.
void FillRecord(ExportSectionFormat& record, const RDSectionOptionsInstance& options) {
  record.size = sizeof record;
  giveValues(section::kRows, record, options);
}

const ExportFontInfo* DescribeFont(RecordArena& arena, const RDFontColour& look) {
  auto& record = arena.Make<ExportFontInfo>();
  // The record's face points to text reached through these values, and the look itself may be gone
  // after the call: describePageObject passes a temporary one for an empty text.
  arena.Keep(look.values());
  FillRecord(record, *look.values());
  record.colourFormula = formulaText(arena, look.GetFormula(FontAttribute::Colour));
  // Asks about the formulas of the whole look, whereas colourFormula has the text of the colour's
  // alone.
  record.changes = look.HasFormulas();
  return &record;
}

const ExportBorderInfo* DescribeBorder(RecordArena& arena, const RDAdornmentType& border) {
  using enum BorderAttribute;
  // The order is that of the places in ExportBorderInfo::formulas, so entries must not be moved.
  constexpr BorderAttribute kOrder[] = {LeftLineStyle,   RightLineStyle, TopLineStyle, BottomLineStyle,
                                        TightHorizontal, DropShadow,     BorderColour, BackColour};
  // Places 0 to 4 match kOrder, and from there on each formula moves up by one: DropShadow, at 5
  // in kOrder, goes to 6, and BackColour, at 7, to 8. Place 5 is not written.
  constexpr size_t kEmptyPlace = 5;  // in ExportBorderInfo::formulas
  auto& record = arena.Make<ExportBorderInfo>();
  FillRecord(record, *border);
  for (size_t i = 0; i < std::size(kOrder); ++i)
    record.formulas[i < kEmptyPlace ? i : i + 1] = formulaText(arena, border.GetFormula(kOrder[i]));
  return &record;
}

// Values stand as in the design, with the formula texts beside them, so a caller must look at
// both, as mayHold does.
ExportObjectFormat& DescribeObjectFormat(RecordArena& arena, const RDReportObjectFormat& format) {
  ExportObjectFormat& record = describeFormat(arena, object::kRows, format);
  dropEmptyTexts(record);
  return record;
}

// The record is returned open to change, because AdjustToView alters records of this type to suit
// the exported view.
ExportSectionFormat& DescribeSectionFormat(RecordArena& arena, const RDSectionOptions& options) {
  return describeFormat(arena, section::kRows, options);
}

}  // namespace vr

/*
 * Describes the looks of the report styles as a table, one entry for each style. An entry holds
 * fixed colours and options, and a function that works out an object's border from its place: in
 * which group, in a header or footer, and whether it is a total. These functions keep no state,
 * and some build on others: navyBreak recolours leadingBreak, and tealBox recolours framedTotals,
 * which itself uses framedAll.
 */
#include "report/definition/style_looks.h"

namespace vr {
namespace {

// Blue stands in the high byte and red in the low one, so 0x0000FF is red and 0x800000 navy.
constexpr Color kBlack{}, kRed{0x0000FF}, kMaroon{0x000080}, kNavy{0x800000}, kTeal{0x808000},
    kSilver{0xC0C0C0}, kNearlyBlack{0x080000};

// ---- Borders

constexpr BorderValues framed(VRLineStyle line, Color colour = kBlack) {
  return {.leftLineStyle = line,
          .rightLineStyle = line,
          .topLineStyle = line,
          .bottomLineStyle = line,
          .dropShadow = true,
          .borderColour = colour};
}
constexpr BorderValues kUnderlinedTwice{.bottomLineStyle = vrLSDoubleLine};
constexpr BorderValues kShaded{.dropShadow = true, .backColour = kSilver};

// A total in an inner group's footer gets a line above; in the outermost group's footer it gets
// one below as well. In the report's footer it has only the double line below. In a header each
// object is underlined, unless the report is made of a cube.
BorderValues underTotals(const StyledPlace& at) {
  const bool inHeader = at.header && !at.ofCube;
  BorderValues border;
  if (at.isTotal && !at.header && !at.reportFooter) border.topLineStyle = vrLSSingleLine;
  if (at.isTotal && at.reportFooter)
    border.bottomLineStyle = vrLSDoubleLine;
  else if ((at.isTotal && at.outermostGroup) || inHeader)
    border.bottomLineStyle = vrLSSingleLine;
  return border;
}

// In the outermost group only totals are underlined, while in inner groups everything in the
// header is. A total in the report's footer counts as not outermost, so it gets a single line
// above and a double one below.
BorderValues leadingBreak(const StyledPlace& at) {
  BorderValues border;
  if (at.isTotal && !at.outermostGroup) border.topLineStyle = vrLSSingleLine;
  if (at.outermostGroup ? at.isTotal : at.header)
    border.bottomLineStyle = vrLSSingleLine;
  else if (at.isTotal && at.reportFooter)
    border.bottomLineStyle = vrLSDoubleLine;
  return border;
}

// The report's footer is settled first, so the lines below see only groups. Objects of inner
// groups all get a line above, and in the outermost group only totals get one, below.
BorderValues trailingBreak(const StyledPlace& at) {
  if (at.reportFooter) return at.isTotal ? kUnderlinedTwice : BorderValues{};
  if (!at.outermostGroup) return {.topLineStyle = vrLSSingleLine};
  return {.bottomLineStyle = at.isTotal ? vrLSSingleLine : vrLSNoLine};
}

BorderValues plain(const StyledPlace&) {
  return {};
}

BorderValues framedAll(const StyledPlace& at) {
  return framed(at.reportFooter ? vrLSDoubleLine : vrLSSingleLine);
}

// Leaves only objects of a group's footer that are no totals without a frame.
BorderValues framedTotals(const StyledPlace& at) {
  return at.isTotal || at.header || at.reportFooter ? framedAll(at) : BorderValues{};
}

BorderValues shaded(const StyledPlace&) {
  return kShaded;
}

BorderValues navyBreak(const StyledPlace& at) {
  BorderValues border = leadingBreak(at);
  if (at.outermostGroup) border.borderColour = kNavy;
  return border;
}

BorderValues tealBox(const StyledPlace& at) {
  BorderValues border = framedTotals(at);
  // The report's footer is asked first, so its colour wins over that of a group. The colour is
  // also set where no frame is drawn.
  border.borderColour = at.reportFooter ? kMaroon : at.outermostGroup ? kTeal : kNavy;
  return border;
}

}  // namespace

// The entries must stand in the order of VRReportFormatStyle, as they are found by its value. A
// member that is left out takes its default from FormatStyle: no label at all, the name in the
// header, and rules around headings and totals. An empty StyledItem as label is different, for it
// gives a label without decoration.
constexpr FormatStyle kFormatStyles[] = {
    // vrRFStandardStyle
    {.border = underTotals,
     .headingsUnderlined = true,
     .label = {{kUnderlinedTwice}},
     .rules = StyleRules::None},
    // vrRFLeadingBreakStyle
    {.border = leadingBreak, .label = StyledItem{}, .rules = StyleRules::Groups},
    // vrRFTrailingBreakStyle
    {.border = trailingBreak, .nameInHeader = false, .rules = StyleRules::Groups},
    // vrRFTableStyle
    {.border = plain, .nameInHeader = false, .rules = StyleRules::Table},
    // vrRFDropTableStyle
    {.border = plain, .rules = StyleRules::DropTable},
    // vrRFExecutiveLeadingBreakStyle
    {.border = framedTotals, .title = {framed(vrLSSingleLine)}, .label = {{framed(vrLSDoubleLine)}}},
    // vrRFExecutiveTrailingBreakStyle
    {.border = framedAll, .title = {framed(vrLSSingleLine)}, .nameInHeader = false},
    // vrRFShadingStyle
    {.border = shaded, .title = {kShaded}, .label = {{kShaded}}},
    // vrRFRedBlueBorderStyle
    {.border = navyBreak,
     .outermostGroup = kNavy,
     .title = {{}, kNavy},
     .printDate = kNavy,
     .pageNumber = kNavy,
     .label = {{{}, kNavy}},
     .rules = StyleRules::Groups,
     .thickRule = kRed,
     .headingRule = kNearlyBlack},
    // vrRFMartoonTealBoxStyle
    {.border = tealBox,
     .outermostGroup = kNavy,
     .innerGroups = kTeal,
     .reportTotal = kNavy,
     .title = {framed(vrLSSingleLine, kTeal), kNavy},
     .printDate = kMaroon,
     .pageNumber = kNavy,
     .headings = kTeal,
     .label = {{framed(vrLSDoubleLine, kMaroon), kNavy}},
     .thickRule = kMaroon,
     .headingRule = kMaroon,
     .totalRule = kMaroon},
};

}  // namespace vr

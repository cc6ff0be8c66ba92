// Paper as reports name it: by number. The names are stored with a report, so they are the same in every
// language.
#include <algorithm>

#include "platform/base/units.h"
#include "platform/print/printer.h"

namespace vr {
namespace {

// The two units are each worked out from the size in its own measure, not one from the other, so a
// size in inches gets whole twips that do not pass through rounded tenths of a millimetre.
struct Length {
  int32_t tenthsOfMillimetre, twips;
};
// Only the tenths are rounded, by the added half; the twips are cut off. 8.5 inches give 2159 and
// 12240, while 11.69 inches give 2969 and, from 16833.6, 16833.
consteval Length in(double inches) {
  return {int32_t(inches * 254 + .5), int32_t(inches * kTwipsPerInch)};
}
// A hundred of these tenths make a centimetre, hence the division. The product is formed in 64
// bits because it could overflow 32 before it is divided. What is left of a twip is cut off.
constexpr int32_t twipsOf(int32_t tenthsOfMillimetre) {
  return int32_t(int64_t(tenthsOfMillimetre) * kTwipsPerCentimetre / 100);
}
// Goes through twipsOf, as paperTwips does with a width of its own: 2100 tenths in the settings
// and the table's A4 give the same twips.
consteval Length mm(int32_t millimetres) {
  return {millimetres * 10, twipsOf(millimetres * 10)};
}

// Width and height are those of the sheet before any turning. A form may be wider than it is high,
// as Ledger is with 17 by 11 inches.
struct Form {
  int16_t id;
  const char* name;
  Length width, height;
};
// Letter must stay the first row, since paperTwips falls back on whatever stands there. A new row
// goes where its number belongs.
constexpr Form kForms[] = {
    {1, "Letter", in(8.5), in(11)},
    {2, "Letter Small", in(8.5), in(11)},
    {3, "Tabloid", in(11), in(17)},
    {4, "Ledger", in(17), in(11)},
    {5, "Legal", in(8.5), in(14)},
    {6, "Statement", in(5.5), in(8.5)},
    {7, "Executive", in(7.25), in(10.5)},
    {8, "A3", mm(297), mm(420)},
    {9, "A4", mm(210), mm(297)},
    {10, "A4 Small", mm(210), mm(297)},
    {11, "A5", mm(148), mm(210)},
    {12, "B4 (JIS)", mm(250), mm(354)},
    {13, "B5 (JIS)", mm(182), mm(257)},
    {14, "Folio", in(8.5), in(13)},
    {15, "Quarto", mm(215), mm(275)},
    {16, "10x14", in(10), in(14)},
    {17, "11x17", in(11), in(17)},
    {18, "Note", in(8.5), in(11)},
    {19, "Envelope #9", in(3.875), in(8.875)},
    {20, "Envelope #10", in(4.125), in(9.5)},
    {21, "Envelope #11", in(4.5), in(10.375)},
    {22, "Envelope #12", in(4.75), in(11)},
    {23, "Envelope #14", in(5), in(11.5)},
    {24, "C size sheet", in(17), in(22)},
    {25, "D size sheet", in(22), in(34)},
    {26, "E size sheet", in(34), in(44)},
    {27, "Envelope DL", mm(110), mm(220)},
    {28, "Envelope C5", mm(162), mm(229)},
    {29, "Envelope C3", mm(324), mm(458)},
    {30, "Envelope C4", mm(229), mm(324)},
    {31, "Envelope C6", mm(114), mm(162)},
    {32, "Envelope C65", mm(114), mm(229)},
    {33, "Envelope B4", mm(250), mm(353)},
    {34, "Envelope B5", mm(176), mm(250)},
    {35, "Envelope B6", mm(176), mm(125)},
    {36, "Envelope Italy", mm(110), mm(230)},
    {37, "Envelope Monarch", in(3.875), in(7.5)},
    {38, "6 3/4 Envelope", in(3.625), in(6.5)},
    {39, "US Std Fanfold", in(14.875), in(11)},
    {40, "German Std Fanfold", in(8.5), in(12)},
    {41, "German Legal Fanfold", in(8.5), in(13)},
    {42, "B4 (ISO)", mm(250), mm(353)},
    {43, "Japanese Postcard", mm(100), mm(148)},
    {44, "9x11", in(9), in(11)},
    {45, "10x11", in(10), in(11)},
    {46, "15x11", in(15), in(11)},
    {47, "Envelope Invite", mm(220), mm(220)},
    // 48 and 49 are no paper.
    {50, "Letter Extra", in(9.5), in(12)},
    {51, "Legal Extra", in(9.5), in(15)},
    {52, "Tabloid Extra", in(11.69), in(18)},
    {53, "A4 Extra", in(9.27), in(12.69)},
    {54, "Letter Transverse", in(8.5), in(11)},
    {55, "A4 Transverse", mm(210), mm(297)},
    {56, "Letter Extra Transverse", in(9.5), in(12)},
    {57, "Super A", mm(227), mm(356)},
    {58, "Super B", mm(305), mm(487)},
    {59, "Letter Plus", in(8.5), in(12.69)},
    {60, "A4 Plus", mm(210), mm(330)},
    {61, "A5 Transverse", mm(148), mm(210)},
    {62, "B5 (JIS) Transverse", mm(182), mm(257)},
    {63, "A3 Extra", mm(322), mm(445)},
    {64, "A5 Extra", mm(174), mm(235)},
    {65, "B5 (ISO) Extra", mm(201), mm(276)},
    {66, "A2", mm(420), mm(594)},
    {67, "A3 Transverse", mm(297), mm(420)},
    {68, "A3 Extra Transverse", mm(322), mm(445)},
    // 69 to 118 are paper that only other programs know. Numbers of our own begin behind them.
};
// Stops the build when a number is not below the one after it, so a duplicate is caught as well.
// As the numbers rise, testing the last one against DMPAPER_USER covers them all.
static_assert(std::ranges::adjacent_find(kForms, std::ranges::greater_equal(), &Form::id) ==
                  std::end(kForms) &&
              std::end(kForms)[-1].id < DMPAPER_USER);

}  // namespace

// Built at the first call, in the order of kForms, and never changed afterwards, so callers may
// hold on to the reference.
const std::vector<PaperForm>& paperForms() {
  static const std::vector<PaperForm> forms = [] {
    std::vector<PaperForm> all;
    for (auto& f : kForms)
      all.push_back({f.id,
                     f.name,
                     {f.width.tenthsOfMillimetre, f.height.tenthsOfMillimetre},
                     {f.width.twips, f.height.twips}});
    return all;
  }();
  return forms;
}

// Later sources override earlier ones: the first form, the form with the number, a width or length
// of its own, and at last the turning. Only fields whose bit is set count, and an unknown number
// leaves Letter.
Size paperTwips(const DEVMODE& mode) {
  auto& forms = paperForms();
  Size size = forms.front().twips;
  if (mode.fields & DM_PAPERSIZE)
    for (auto& form : forms)
      if (form.id == mode.paperSize) size = form.twips;
  // Width and length are replaced each for itself, so one alone is combined with the other side of
  // the form. Zero or less keeps the form's side.
  if ((mode.fields & DM_PAPERWIDTH) && mode.paperWidth > 0) size.cx = twipsOf(mode.paperWidth);
  if ((mode.fields & DM_PAPERLENGTH) && mode.paperLength > 0) size.cy = twipsOf(mode.paperLength);
  // The swap comes last because paperWidth and paperLength describe the upright sheet too. Letter
  // in landscape turns from 12240 by 15840 into 15840 by 12240.
  if ((mode.fields & DM_ORIENTATION) && mode.orientation == DMORIENT_LANDSCAPE) std::swap(size.cx, size.cy);
  return size;
}

}  // namespace vr

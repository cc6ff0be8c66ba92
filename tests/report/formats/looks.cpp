// Fonts, borders and highlighting.
#include "format_tools.h"
#include "framework/draw/draw_context.h"
#include "platform/draw/bitmap.h"
#include "report/formats/font_families.h"

using namespace vr;

namespace {

// Drawings are judged against the white of a fresh bitmap, so a white line would count as not
// drawn.
constexpr uint32_t kWhite = 0xFFFFFFFF;
// In twips. At 96 dots per inch a pixel is 15 of them, which puts the content at pixels 30 to 90
// across and 30 to 70 down, with column 60 in the middle.
constexpr Rect kContent{450, 450, 1350, 1050};

// Draws a border once and keeps two rectangles in pixels: `outer`, the room the border claims, and
// `ink`, the smallest one around what was really drawn. The tests compare the two.
struct Drawn {
  explicit Drawn(const BorderValues& border, BorderDrawing how = {}) {
    CDC dc = CDC::onBitmap(pixels);
    QMDrawContext context(dc);
    border.Draw(kContent, context, how);
    outer = border.GetOuterDeviceRect(kContent, context, how);
    // Grows `ink` pixel by pixel. If nothing was drawn it stays empty, which is how the tests
    // recognise an invisible border.
    for (int y = 0; y < 120; ++y)
      for (int x = 0; x < 120; ++x)
        if (inked(x, y)) ink = ink.united({x, y, x + 1, y + 1});
  }
  bool inked(int x, int y) const { return pixels->row(y)[x] != kWhite; }
  // Counts the inked pixels whose left neighbour is blank: a solid line gives 1, a dashed one its
  // number of dashes. It looks one pixel to the left of `outer`, so that must not begin at the
  // bitmap's edge.
  int strokesAlongTop() const {
    int count = 0;
    for (int x = outer.left; x < outer.right; ++x) count += inked(x, outer.top) && !inked(x - 1, outer.top);
    return count;
  }

  std::shared_ptr<Bitmap> pixels = std::make_shared<Bitmap>(120, 120);
  Rect outer, ink;
};

BorderValues framed(VRLineStyle style, BorderValues rest = {}) {
  rest.SetLineStyles(style);
  return rest;
}

}  // namespace

TEST_CASE("Formulas of a font") {
  using enum FontAttribute;
  // Sizes are kept in twentieths of a point, while formulas deal in points: 210 is 10.5 points.
  // Results are held within limits: 0.5 would be 10 but becomes 20, and 2000 would be 40000 but
  // becomes 32760. A style out of range or an unknown face leaves the font as it was.
  const struct {
    FontAttribute attribute;
    std::string formula;
    FontKey font;
  } cases[] = {
      {Size, "DefaultAttribute", {.face = "Arial", .size = 210}},
      {Size, "DefaultAttribute * 2", {.face = "Arial", .size = 420}},
      {Size, "0.5", {.face = "Arial", .size = 20}},
      {Size, "2000", {.face = "Arial", .size = 32760}},
      {Style, "3", {.face = "Arial", .size = 210, .italic = true, .weight = 700}},
      {Style, "7", {.face = "Arial", .size = 210}},
      {Underline, "true", {.face = "Arial", .size = 210, .underline = true}},
      {Strikeout, "not DefaultAttribute", {.face = "Arial", .size = 210, .strikeout = true}},
      {Face, "DefaultAttribute", {.face = "Arial", .size = 210}},
      {Face, "'No such face'", {.face = "Arial", .size = 210}},
      {Face, "'Courier New'", {.face = "Courier New", .size = 210}},
  };
  FormatReport report;
  report.definition().SetPrinter(CreateDefaultPrinter(), false);
  for (auto& c : cases) {
    CAPTURE(c.formula);
    RDFontColour format(report.font(), Color(255));
    // Before a formula is set, resolving hands back the format's own values without a copy.
    CHECK(report.resolve(format) == format.values());
    const bool isFlag = c.attribute == Underline || c.attribute == Strikeout;
    // The formula must be of the kind its attribute takes: a flag for underline and strikeout, a
    // text for the face, a number for the rest.
    format.SetFormula(c.attribute, isFlag                ? report.flag(c.formula)
                                   : c.attribute == Face ? report.text(c.formula)
                                                         : report.number(c.formula));
    CHECK(*report.resolve(format) == RDFontColourInstance{report.font(c.font), Color(255)});
  }
}

TEST_CASE("A face is listed by itself, and with each of its scripts") {
  CDC dc = CDC::onBitmap(std::make_shared<Bitmap>(1, 1));
  FontFamilyList all, fixed;
  all.Fill(dc);
  // Required, not just checked, because the lines below dereference what Find returns.
  REQUIRE((all.Find("Arial") && all.Find("Arial (Greek)")));
  CHECK(all.Find("arial") == all.Find("Arial"));
  // These are Windows character sets: 1 is the default one, for the face by itself, and 161 is
  // Greek.
  CHECK((all.Find("Arial")->charSet == 1 && all.Find("Arial (Greek)")->charSet == 161));
  // Both settings must be made before Fill. One leaves out Arial, which is not of fixed pitch, the
  // other the entry for Greek.
  fixed.fixedPitchOnly = fixed.ignoreScripts = true;
  fixed.Fill(dc);
  CHECK((fixed.Find("Courier New") && !fixed.Find("Courier New (Greek)") && !fixed.Find("Arial")));
}

TEST_CASE("The stored forms of a font") {
  FormatReport report;
  RDFontColour format(report.font(), Color(0x123456)), read;
  format.SetFormula(FontAttribute::Colour, report.number("255"));
  // The record 257 holds the values, 8 the font and 258 the formulas, in this order; the writer
  // below rebuilds the same sequence by hand.
  CHECK(report.records(report.saving(format)) == "257 8 258");
  must(report.readInto(read, report.saving(format)));
  CHECK(read.GetFormula(FontAttribute::Colour)->GetName() == "Font_Color");

  // Nothing is cut from the values here; `shortened` serves to write the 257 record with a single
  // empty reference.
  const Writer head = report.shortened(report.saving(format), 256, 0, 1);
  read.SetFormula(FontAttribute::Size, report.number("9"));
  must(report.readInto(read, [&](QMTSLVStream& stream) {
    must(head(stream));
    must(SaveLogicalFont(stream, *format.GetFont()));
    // An empty record of formulas must be accepted and leave the format with none, although `read`
    // held two: the colour's from the reading above and the size's just set.
    must(stream.BeginRecord(258, 0x700, 0));
    return stream.EndRecord();
  }));
  CHECK((*read.values() == *format.values() && !read.HasFormulas()));

  // The part that both older forms share: the face with its length in front, then among others the
  // size C8, 200. By itself it yields weight 700. The form marked 01 adds 90 01 00 00, 400 with
  // the low byte first, and that weight wins.
  const std::string arial = " 05 41 72 69 61 6C 00 00 00 00 00 00 00 C8 00 00 00 0F 00 00 A8 01 00 00 00 ";
  must(report.readOlder(read, "00 05 00 05" + arial + "FF 00 00 00 00 05", 1));
  CHECK((read.GetFont()->GetWeight() == 700 && read.GetColour() == Color(255)));
  must(report.readOlder(read, "00 05 01 05" + arial + "90 01 00 00 FF 00 00 00 00 05", 1));
  CHECK((read.GetFont()->GetWeight() == 400 && read.GetFont()->GetSize() == 200));
  CHECK(report.readOlder(read, "00 05 02 05" + arial, 9) == 14598);
}

TEST_CASE("The texts of highlighting") {
  // Both values are passed each time, but the text takes only those its comparison needs: 1 uses
  // the first, 6 and 7 both, and 8 neither, leaving the field's value as the condition.
  const std::pair<int, std::string> conditions[] = {{1, "CurrentFieldValue <> 1"},
                                                    {6, "CurrentFieldValue in 1 to 9"},
                                                    {7, "not(CurrentFieldValue in 1 to 9)"},
                                                    {8, "CurrentFieldValue"}};
  for (auto& [kind, text] : conditions)
    CHECK(ConditionFormulaText(HighlightComparison(kind), "1", "9") == text);
  // The top byte decides before the colour itself: 0x020000FF has red in its low byte and still
  // means the default. Only a plain colour is written as its number.
  const std::pair<uint32_t, std::string> colours[] = {
      {0x020000FF, "DefaultAttribute"}, {0x04000000, "NoColor"}, {255, "255"}};
  for (auto& [colour, text] : colours) {
    bool isDefault;
    CHECK(ColourFormulaText(Color(colour), isDefault) == text);
    CHECK(isDefault == (text == "DefaultAttribute"));
  }
}

TEST_CASE("Highlighting works on the results of the other formulas, and is not copied") {
  FormatReport report;
  // With the amounts 120.50, 80.00 and -15.25, row 0 meets neither rule, row 1 the second and row
  // 2 the first.
  const HighlightRule rules[] = {
      {.comparison = HighlightComparison::Less, .value1 = "0", .border = 8, .fontColour = Color(255)},
      {.comparison = HighlightComparison::Between,
       .value1 = "50",
       .value2 = "90",
       .backColour = Color(kHasNoColour)}};
  RDFieldDefinition* shown = &report.field("Orders.Amount");
  RDFontColour font(report.font());
  font.SetFormula(FontAttribute::Colour, report.number("7"));
  // Only the first rule has a font colour, so only it enters the text. The last branch,
  // DefaultAttribute, is the result of the colour's own formula: row 0 shows 7, not the stored
  // colour.
  must(font.BuildHighlightFormula(report.fields(), rules, shown));
  CHECK(font.GetHighlightFormula()->GetFormulaText() ==
        "if CurrentFieldValue < 0 then 255 else\nDefaultAttribute;");
  CHECK((report.resolve(font, 0)->colour == Color(7) && report.resolve(font, 2)->colour == Color(255)));
  CHECK(!RDFontColour(font).GetHighlightFormula());
  // Building again from a rule without a font colour removes the earlier formula instead of
  // keeping one that does nothing.
  must(font.BuildHighlightFormula(report.fields(), std::span(rules).last(1), shown));
  CHECK(!font.GetHighlightFormula());

  RDAdornmentType border({.backColour = Color(9)});
  // A line style's own formula does not count as one for layout, but highlighting that sets a
  // border does.
  border.SetFormula(BorderAttribute::LeftLineStyle, report.number("DashedLine"));
  CHECK(!border.HasLayoutFormulas());
  must(border.BuildHighlightFormulas(report.fields(), rules, shown));
  CHECK(border.HasLayoutFormulas());
  // Row 0 keeps the dashes and the colour 9. Row 1 loses only its background. In row 2 the rule's
  // border replaces all four lines, the dashed one included, and the background stays 9, since
  // that rule names none.
  CHECK(*report.resolve(border, 0) == BorderValues{.leftLineStyle = vrLSDashLine, .backColour = Color(9)});
  CHECK(*report.resolve(border, 1) == BorderValues{.leftLineStyle = vrLSDashLine});
  CHECK(
      *report.resolve(border, 2) ==
      BorderValues{
          vrLSSingleLine, vrLSSingleLine, vrLSSingleLine, vrLSDoubleLine, false, false, false, {}, Color(9)});
}

TEST_CASE("Formulas of a border") {
  FormatReport report;
  RDAdornmentType border;
  // The default width is 20, and 20 * 1.51 = 30.2 is kept as 30.
  border.SetFormula(BorderAttribute::LineWidth, report.number("DefaultAttribute * 1.51"));
  border.SetFormula(BorderAttribute::BackColour, report.number("Red"));
  // With fill style 8 nothing is drawn, although a background colour is set; 9 is already out of
  // range.
  border.SetFormula(BorderAttribute::FillStyle, report.number("8"));
  CHECK(report.resolve(border)->lineWidth == 30);
  CHECK(Drawn(*report.resolve(border)).ink.empty());
  border.SetFormula(BorderAttribute::FillStyle, report.number("9"));
  CHECK(report.givesBadResult(border));

  // Assign takes this border without its shadow, and it removes the formulas that the target held.
  border.Assign(RDAdornmentType(framed(vrLSSingleLine, {.dropShadow = true, .corner = {9, 9}})));
  CHECK((!border->dropShadow && !border.HasFormulas()));
}

TEST_CASE("The room that a border takes") {
  // A single line takes its width and a gap as wide, but at least 20: 20 + 20 = 40. A double one
  // takes line, space, line and gap: 80. At width 0 the space and the gap remain, giving 20 and
  // 40. The width 65300 is cut to 720, so line and gap make 1440. Mirrored, the left line takes
  // its room on the right and without a gap: 60.
  const struct {
    BorderValues border;
    Rect around;
    BorderDrawing how;
  } cases[] = {
      {{}, {0, 0, 0, 0}},
      {{vrLSSingleLine, vrLSDoubleLine}, {40, 0, 80, 0}},
      {{.leftLineStyle = vrLSSingleLine, .rightLineStyle = vrLSDoubleLine, .lineWidth = 0}, {20, 0, 40, 0}},
      {{.bottomLineStyle = vrLSDashLine, .lineWidth = 65300}, {0, 0, 0, 1440}},  // half an inch, and its gap
      {{.leftLineStyle = vrLSDoubleLine, .placement = BorderPlacement::OutsideMirrored}, {0, 0, 60, 0}},
      {framed(vrLSDoubleLine, {.placement = BorderPlacement::Inside}), {0, 0, 0, 0}},
      {{.dropShadow = true}, {0, 0, 80, 80}},
      {framed(vrLSDotLine, {.keepsGap = false}), {20, 0, 20, 20}, {.openTop = true}},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    // The content is an empty rectangle at the origin, so the result is the room itself, with left
    // and top negative.
    CHECK(c.border.GetOuterRect({0, 0, 0, 0}, c.how) ==
          Rect{-c.around.left, -c.around.top, c.around.right, c.around.bottom});
  }
}

// Walks through the combinations because line, placement, corner and shadow affect each other's
// position. The background colour makes sure that there is ink even without lines, so that the
// check of the bounds means something.
TEST_CASE("Each border stays within its outer rectangle") {
  for (VRLineStyle style : {vrLSNoLine, vrLSSingleLine, vrLSDoubleLine, vrLSDashLine, vrLSDotLine})
    for (int placement : {0, 1, 2})
      for (int32_t width : {0, 20, 45, 60})
        for (int32_t corner : {0, 200})
          for (bool shadow : {false, true}) {
            INFO("style ", int(style), " placement ", placement, " width ", width, " corner ", corner,
                 " shadow ", shadow);
            const Drawn drawn(framed(style, {.dropShadow = shadow,
                                             .backColour = Color(255),
                                             .lineWidth = width,
                                             .placement = BorderPlacement(placement),
                                             .corner = {corner, corner}}));
            CHECK(!drawn.ink.empty());
            // The union equals `outer` only if the ink does not reach beyond it.
            CHECK(drawn.outer.united(drawn.ink) == drawn.outer);
          }
}

TEST_CASE("How borders look") {
  CHECK(Drawn({}).ink.empty());
  // Dashes appear only in thin lines: at the default width the top breaks into several strokes, at
  // 40 it is drawn solid.
  CHECK(Drawn(framed(vrLSDashLine)).strokesAlongTop() > 1);
  CHECK(Drawn(framed(vrLSDashLine, {.lineWidth = 40})).strokesAlongTop() == 1);
  const Drawn twice(framed(vrLSDoubleLine, {.lineWidth = 15})),
      round(framed(vrLSSingleLine, {.corner = {300, 300}}));
  // At a width of 15 each line is one pixel: line, blank, line. A wrong rounding to pixels would
  // close the gap.
  CHECK((twice.inked(60, twice.outer.top) && !twice.inked(60, twice.outer.top + 1) &&
         twice.inked(60, twice.outer.top + 2)));
  CHECK(!round.inked(round.outer.left, round.outer.top));
  const BorderValues shadowed = framed(vrLSSingleLine, {.dropShadow = true});
  const Drawn whole(shadowed), cut(shadowed, {.openTop = true});
  // The shadow begins below the top edge, so the top right corner is blank. With an open top the
  // line is missing and the shadow reaches up to the edge, as if the box continued from above.
  CHECK((whole.inked(60, whole.outer.top) && !whole.inked(whole.outer.right - 1, whole.outer.top)));
  CHECK((!cut.inked(60, cut.outer.top) && cut.inked(cut.outer.right - 1, cut.outer.top)));
}

TEST_CASE("The stored forms of a border") {
  FormatReport report;
  RDAdornmentType border({.topLineStyle = vrLSDotLine, .backColour = Color(0x02010203), .corner = {5, 6}}),
      read;
  // Numbers have the high byte first: the colour is 02 01 02 03, the width 00 00 00 14, and the
  // corner the last four bytes.
  CHECK(report.records(report.saving(border), 2) ==
        "00 00 04 00 00 00 00 00 00 00 00 00 00 00 02 01 02 03 00 00 00 14 01 00 01 00 00 05 00 06");
  const BorderValues square{.topLineStyle = vrLSDotLine, .backColour = Color(0x010203)};
  // Without those four bytes the corners are square again. The colour loses its top byte in
  // reading, 0x02010203 becoming 0x010203.
  must(report.readInto(read, report.shortened(report.saving(border), 236, 4, 11)));
  CHECK(*read == square);
  // The archive has the same colour with the low byte first, and no corner. `border` still holds
  // the corner {5, 6}, so this also shows that reading resets it.
  must(report.readOlder(border,
                        "00 05 00 00 00 00 04 00 00 00 00 00 00 00 00 00 00 00 00 00 03 02 01 02 "
                        "14 00 00 00 01 00 01 00 00 00 00 05",
                        11));
  CHECK(*border == square);
  // The page's form has its values one record deep, not two, and carries no formulas' record
  // around them.
  CHECK(report.records([&](QMTSLVStream& s) { return WritePageContent(s, square); }, 1) ==
        "00 00 04 00 08 00 00 00 00 00 01 02 03 00 14 01 00 00 14 00 14 00 14 00 28 00 3C 00 00 00 00");
}

// What has no room on a page says so.
#include "report/fields/special_fields.h"
#include "sheet.h"

using namespace vr;

TEST_CASE_FIXTURE(Sheet,
                  "a text that loses letters or lines ends in an ellipsis, and is found by all its words") {
  const struct {
    std::string text;
    // The height of the box in lines. It need not be whole: 2.8 still shows the third line, 2.5
    // does not.
    double box;
    bool canGrow;
    // Zero sets no limit. With 2 a growing text stops after its second line, and the ellipsis
    // stands there for the third.
    uint16_t mostLines;
    std::string shown;
  } cases[] = {
      {"w001", 1, false, 0, "w001"},
      {"w001", 0.8, false, 0, "w001"},       // a box that is a little too low
      {"w001 w002", 1, false, 0, "w00…"},    // four letters fit
      {"abcdefgh", 1, false, 0, "abc…"},     //
      {"ab w002", 1, false, 0, "ab…"},       // no blank before it
      {"ab\r\ncd", 1, false, 0, "ab…"},      //
      {"ab\r\n\r\ncd", 2, false, 0, "ab…"},  //
      {"w001 \r\n  ", 1, false, 0, "w001"},  // only blanks are lost
      {"w001 w002 w003", 3, false, 0, "w001 w002 w003"},
      {"w001 w002 w003", 2.8, false, 0, "w001 w002 w003"},  // the letters of the last line are there
      {"w001 w002 w003", 2.5, false, 0, "w001 w00…"},       // not a part of them
      {"w001 w002 w003", 1, true, 0, "w001 w002 w003"},
      {"w001 w002 w003", 1, true, 2, "w001 w00…"},
  };
  for (Kind kind : {Kind::String, Kind::Memo, Kind::TransientMemo, Kind::Text})
    for (auto& c : cases) {
      INFO(int(kind), ": ", &c - cases);
      RDReportObject& object = add(kind, c.text, c.box, c.canGrow);
      limitLines(object, c.mostLines);
      const Piece piece = format(object);
      CHECK(drawn(*piece) == c.shown);
      int32_t position = 0;
      if (kind != Kind::TransientMemo)
        CHECK(piece->FindText({.text = c.text.substr(c.text.find_last_of(" \n") + 1)}, position));
    }
}

TEST_CASE_FIXTURE(Sheet, "the ellipsis has the look of the text that it follows") {
  // The ellipsis takes one cell. With 11 cells ten are left, the tenth is a blank and is dropped,
  // and "Dear Ana,…" remains. With 8 the cut falls into the bold name, with 5 behind "Dear".
  const struct {
    int cells;
    const char* shown;
    size_t runs;
  } cases[] = {{12, "Dear Ana, we", 3}, {11, "Dear Ana,…", 3}, {8, "Dear An…", 2}, {5, "Dear…", 1}};
  const FontRef bold = report.definition().GetFontManager()->GetFont(
      {.face = "Courier New", .size = 200, .weight = kBoldFontWeight});
  for (auto& c : cases) {
    RDTextObject& object = addText("Dear ", c.cells);
    object.GetParagraphs()[0]->AddElement(makeRef<RDTextElement>("Ana", bold, Color{}));
    object.GetParagraphs()[0]->AddElement(makeRef<RDTextElement>(", we", font, Color{}));
    const Piece piece = format(object);
    CHECK(drawn(*piece) == c.shown);
    const auto& runs = (*static_cast<PFFormattedTextObject&>(*piece).GetParagraphs())[0]->GetElements();
    REQUIRE(runs.size() == c.runs);
    // Only the case with two runs ends within the name, so only there is the ellipsis bold.
    CHECK(runs.back()->GetFontColour().GetFont() == (c.runs == 2 ? bold : font).get());
  }
}

TEST_CASE_FIXTURE(Sheet, "a date that has no room ends in an ellipsis, and is found whole") {
  RDFieldObject& object = addField("Orders.Date");
  // The whole date has to be read before the box becomes narrower, for it is what the cut one is
  // compared with. Five cells then show four characters and the ellipsis.
  const std::string date = drawn(*format(object));
  object.SetSize({5 * kCell, line});
  const Piece piece = format(object);
  CHECK(drawn(*piece) == date.substr(0, 4) + "…");
  int32_t position = 0;
  CHECK(piece->FindText({.text = date}, position));
}

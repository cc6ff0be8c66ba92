/*
 * Prints one letter for each row of an SQLite table and reads the PDF back. A row becomes the
 * values of a record, formatting puts them into a copy of the letter's paragraphs, and these are
 * broken at the letter's width. The lines are then drawn frame by frame, as many as fit, with a
 * new page behind each frame. What was printed is compared with the words expected over all the
 * rows, so a line that was skipped or drawn twice at a page change shows up.
 */
#include "report/text/pdf.h"
#include "support/sqlite_rows.h"

using namespace vr;
using namespace vr::textTest;

TEST_CASE("A form letter over a database goes on through many frames, and nothing is lost or doubled") {
  SqliteDatabase database;
  database.execute(
      "CREATE TABLE people(name, city);"
      "INSERT INTO people VALUES ('Íñigo Voilà-Déjà', 'São Paulo'), ('Αλέξανδρος Παπαδόπουλος', "
      "'Θεσσαλονίκη'),"
      "('王小明', '北京市朝阳区建国门外大街一号国际贸易中心写字楼')");
  const MemoryRows rows =
      database.rows("SELECT name, city FROM people",
                    {{"People", "Name", FieldType::String, 41}, {"People", "City", FieldType::String, 41}});
  TextReport report;
  report.database().setColumns(rows);
  RDTextObject& letter = report.addText(
      "Dear |{People.Name}|,\r¶we have heard that the weather in |{People.City}| is fine, and enclose our "
      "incomprehensiblycomprehensivecatalogue of umbrellas.\r¶\tYours sincerely,\rall of us",
      {.firstLineIndent = 200, .alignment = vrJustified, .lineSpacing = 0x14000}, 0);
  letter.SetRect({500, 500, 2500, 1300});

  Pdf pdf;
  std::string expected;
  int frames = 0;
  must(rows.forEachRow([&](std::span<const void* const> row) {
    const std::string name = static_cast<const char*>(row[0]), city = static_cast<const char*>(row[1]);
    auto record = report.reader();
    record->values = {{&report.field("People.Name"), ValueBytes::OfText(name)},
                      {&report.field("People.City"), ValueBytes::OfText(city)}};
    // The blanks around the fields are missing here, since the comparison at the end removes white
    // space from both sides.
    expected += "Dear" + name + ", we have heard that the weather in" + city +
                "is fine, and enclose our incomprehensiblycomprehensivecatalogue of umbrellas. Yours "
                "sincerely, all of us";
    Ref<RDParagraphArray> text;
    must(report.format(letter, *record, text));
    letter.BreakAllParagraphs({letter.GetWidth()}, text.get());
    int32_t printed = 0;
    for (uint32_t line = 0; line < text->GetTotalLineCount(); ++frames, pdf.nextPage()) {
      const LinesThatFit fit = text->GetLinesThatFit(letter.GetHeight(), {line}, printed);
      // The frame is 1300 - 500 = 800 high and takes two lines, or one if only one is left. This
      // also rules out a fit of no lines, with which the loop would not end.
      REQUIRE(fit.lines == std::min(2u, text->GetTotalLineCount() - line));
      letter.DrawParagraphs(pdf.context, letter.GetContentRect(), {{line, line + fit.lines}}, false,
                            text.get());
      line += fit.lines;
      // The next fit is told how much height the lines before it have used.
      printed += fit.height;
    }
    return ErrorCode{};
  }));
  CHECK(frames >= 12);
  CHECK(withoutSpace(pdf.read("-raw")) == withoutSpace(expected));
}

/*
 * Exports one small report to several formats and compares what becomes of values that a page
 * can't show plainly: marked-up text, text cut by its frame, and text of many lines. Each test
 * adds objects to the details of a KeptReport, whose own two fields come first, and then sets
 * their formats or frames. The exports run after that, because they read the report as it is at
 * that moment. Page formats are checked for looks, such as fonts and ellipses, and data and text
 * files for the complete text.
 */
#include "library_export.h"
#include "output/export/options_api.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"
#include "sheet_cells.h"
#include "support/kept_report.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("A value of HTML looks as on the page, and tables and XML have its text") {
  KeptReport report(1);
  RDSection& details = report.details();
  report.show(details, report.addFormula("Html", "'<b>Heavy</b> &amp; <i>slanted</i>'"));
  // The object just shown is the last of its section. Its format is read as a copy, changed, and
  // has to be set again to count.
  auto& shown = static_cast<RDFieldObject&>(*details.GetObjects()[details.GetObjects().GetSize() - 1]);
  RDFieldFormat format = *shown.GetFieldFormat();
  format.string.edit().textFormat = vrHTMLText;
  must(shown.SetFieldFormat(format));
  shown.SetSize({3000, 240});

  ExportPageRangeOptions range;
  const std::string pdf = report.folder / "html.pdf";
  writeFile(pdf, LibraryExport("k7mpdf").run(report.document(), 0, &range));
  const std::string fonts = outputOf({"pdffonts", pdf});
  // The blank after the name ends the column of pdffonts, so a font called "-BoldItalic" is not
  // counted as bold.
  CHECK(countOf(fonts, "-Bold ") == 1);
  CHECK(countOf(fonts, "-Italic ") == 1);
  const std::string rtf = LibraryExport("k7mrtf").run(report.document(), 0, &range);
  // The brace right after the word shows that bold ends there and doesn't run on into the rest.
  CHECK(countOf(rtf, "\\b Heavy}") == 1);
  CHECK(countOf(rtf, "\\i slanted}") == 1);
  CHECK(countOf(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)), "'Heavy &amp; slanted|") == 1);
  ExportDataOptions plain;
  // The tags are gone and the entity has become a plain ampersand. In the sheet above and the XML
  // below it is escaped again, as XML demands.
  CHECK(LibraryExport("k7msepv").run(report.document(), 0, &plain) == "s,2,Heavy & slanted\r\n");
  ExportXmlOptions named;
  CHECK(countOf(LibraryExport("k7mxml").run(report.document(), 0, &named), ">Heavy &amp; slanted<") == 1);
}

TEST_CASE("What is cut on the page ends in an ellipsis there, and is whole in data and text files") {
  KeptReport report(1);
  RDSection& details = report.details();
  report.show(details, report.addFormula("Text", "'Handle with the greatest care'"));
  report.show(details, report.addFormula("Day", "CDateTime (2024, 12, 31, 10, 20, 30)"));
  LogicalFont* font = details.GetObjects()[0]->GetFont();
  details.AddObject(RDTextObject::CreateWithText(&details, "A label that is too long", font));
  // Objects 0 and 1 are the report's own, so the new ones start at 2. That one reaches from 4000
  // to 5100, and 1100 units are too narrow for any of the three texts.
  for (int32_t i = 2; i < 5; ++i) details.GetObjects()[i]->SetRect({i * 2000, 0, i * 2000 + 1100, 240});

  ExportPageRangeOptions range;
  const std::string pdf = report.folder / "cut.pdf";
  writeFile(pdf, LibraryExport("k7mpdf").run(report.document(), 0, &range));
  // One ellipsis for each of the three narrow objects.
  CHECK(countOf(outputOf({"pdftotext", pdf, "-"}), "…") == 3);
  // Rich text writes the character by its decimal number: 8230 is U+2026, the ellipsis.
  CHECK(countOf(LibraryExport("k7mrtf").run(report.document(), 0, &range), "\\u8230") == 3);

  CHECK(LibraryExport("k7mtext").run(report.document(), 1) ==
        "s\t2.00\tHandle with the greatest care\t24-12-31  10:20:30 AM\tA label that is too long\n");
  ExportDataOptions plain;
  const std::string values = LibraryExport("k7msepv").run(report.document(), 0, &plain),
                    cells = cellsOf(LibraryExport("k7mxls").run(report.document(), 7));
  for (const std::string& data : {values, cells}) {
    CHECK(countOf(data, "Handle with the greatest care") == 1);
    CHECK(countOf(data, "…") == 0);
  }
}

TEST_CASE("In a text file, lines for which the page has no room stay beside their record") {
  // Height 300 has room for one line, so all three lines are joined by blanks. Height 600 has room
  // for two: "Main Street" stays alone, and "Oslo" and "Norway" share the second, which starts
  // with two tabs for the columns before it.
  const std::pair<int32_t, std::string> cases[] = {
      {300,
       "s\t2.00\tMain Street Oslo Norway\tFor the files\nr\t3.00\tMain Street Oslo Norway\tFor the files\n"},
      {600,
       "s\t2.00\tMain Street\tFor\n\t\tOslo Norway\tthe files\nr\t3.00\tMain Street\tFor\n\t\tOslo "
       "Norway\tthe files\n"},
  };
  for (auto& [height, expected] : cases) {
    KeptReport report(2);
    RDSection& details = report.details();
    report.show(details,
                report.addFormula("Place", "'Main Street' + Chr (10) + 'Oslo' + Chr (10) + 'Norway'"));
    details.AddObject(
        RDTextObject::CreateWithText(&details, "For\nthe\nfiles", details.GetObjects()[0]->GetFont()));
    details.SetHeight(height);
    for (int32_t i = 2; i < 4; ++i) details.GetObjects()[i]->SetRect({i * 2000, 0, i * 2000 + 1900, height});
    CHECK(LibraryExport("k7mtext").run(report.document(), 1) == expected);
  }
}

TEST_CASE("A text that goes over pages, and then has no room, is once in a text file") {
  constexpr int kWords = 200;  // each fills a line, and a page has room for some 60
  // Half of the 200 lines that the words need, so the second half never gets a place on a page and
  // still has to reach the file.
  constexpr uint16_t kMostLines = 100;
  std::string words;
  // Counting from 1000 gives all words the same length. With "word1" and "word10" the search below
  // would find the first within the second.
  for (int i = 0; i < kWords; ++i) words += "word" + std::to_string(1000 + i) + " ";
  KeptReport report(1);
  RDSection& details = report.details();
  auto& text = static_cast<RDTextObject&>(
      details.AddObject(RDTextObject::CreateWithText(&details, words, details.GetObjects()[0]->GetFont())));
  // The width of 1000 leaves room for one word a line, and the height of 240 is just where the
  // text starts to grow.
  text.SetRect({4000, 0, 5000, 240});
  text.SetMaxNumberOfLines(kMostLines);
  RDReportObjectFormat format = *text.GetObjectFormat();
  // Growing lets the text exceed its frame, and without keepTogether it may be split between pages
  // instead of moving as a whole.
  format.edit().canGrow = true;
  format.edit().keepTogether = false;
  must(text.SetObjectFormat(format));

  const std::string file = LibraryExport("k7mtext").run(report.document(), 1);
  // Exactly one: a word lost at a page break or beyond the last line gives 0, and one repeated on
  // the next page gives 2.
  for (int i = 0; i < kWords; ++i) CHECK(countOf(file, "word" + std::to_string(1000 + i)) == 1);
}

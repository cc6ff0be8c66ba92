// A report with all that an export can meet, in formats that other programs read.
#include <filesystem>

#include "library_export.h"
#include "model/IReport.h"
#include "office.h"
#include "output/export/options_api.h"
#include "output/print/pdf_pages.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "sheet_cells.h"
#include "support/orders_report.h"
#include "support/read_report.h"
#include "support/test_pch.h"
#include "whole_report.h"

using namespace vr;

namespace {

std::string lettersOfPdf(const std::string& path) {
  std::string letters;
  for (const auto& page : linesOfPdf(path))
    for (const std::string& line : page) letters += line + '\n';
  return letters;
}

std::string printed(RDReportDocument& document, const std::string& path) {
  choosePdf(*document.GetReportDefinition(), path);
  PrintExportJob* job = nullptr;
  must(document.GetPrintExportJob(job));
  const Variant missing;
  CHECK(job->PrintOut(Variant(false), missing, missing, missing, missing, IReport::iid) == S_OK);
  return lettersOfPdf(path);
}

// The subreport counts its lines, and the section tells how many there were so far.
RDSubreportObject& linesOf(WholeReport& report, RDSection& section) {
  const auto& details = report.details().GetArea()->GetSections();
  // Index 2 is the section that WholeReport gives the subreport, behind the plain details and the
  // suppressed section. A section inserted in front of it would make this cast wrong.
  auto& subreport = static_cast<RDSubreportObject&>(*details[2]->GetObjects()[0]);
  RDReportDefinition& lines = *subreport.GetSubreportDefinition();
  RDFormulaFieldDefinition* counter = nullptr;
  must(lines.GetFieldManager().AddFormulaField("Counter", {}, counter));
  // A Shared variable is common to the subreport and the report around it, and nothing resets it,
  // so the count runs on from sale to sale. A sale without lines adds 1 too: sales 1 to 4 leave 2,
  // 3, 4 and 5, though the table has three lines.
  counter->SetFormulaText("WhilePrintingRecords; Shared NumberVar lines; lines := lines + 1");
  report.show(*lines.GetSection(AreaKind::Detail), *counter);
  report.show(section, report.addFormula("Lines", "WhilePrintingRecords; Shared NumberVar lines; lines"));
  return subreport;
}

}  // namespace

TEST_CASE("Text shows groups, totals, counters and subreports, and nothing of what is suppressed") {
  WholeReport report;
  // The lines of a sale follow its row, in front of the next sale. Sale 4 has no amount, so the
  // running total stays at 1,234,580.32. The Hidden formula leaves no line of its own, yet 40.00
  // at the end shows that it ran four times.
  CHECK(LibraryExport("k7mtext").run(report.document(), 1) ==
        "North\n"
        "1.00\tSmith, \"Joe\"\t12.50\t26-01-31\t26-01-31  08:05:09 AM\ttwo lines\t12.50\t1.00\n"
        "Chain\t2.00\n"
        "Lock\t1.00\n"
        "2.00\t=1+1\t-0.07\t99-12-01\t99-12-01  11:59:59 PM\t<&{\\\t12.43\t2.00\n"
        "12.43\n"
        "South\n"
        "3.00\tΩmega Łódź\t1,234,567.89\t\t\t\t1,234,580.32\t3.00\n"
        "Wheel\t4.00\n"
        "4.00\tO'Hara; tab here\t\t26-02-28\t26-02-28  12:00:00 AM\tplain\t1,234,580.32\t4.00\n"
        "1,234,567.89\n"
        "1,234,580.32\t40.00\n");
}

TEST_CASE("Separated values are the rows of the query, also with running totals and counters") {
  WholeReport report;
  LibraryExport values("k7msepv");
  ExportDataOptions plain;
  const std::string file = values.settings / "exported.csv";
  writeFile(file, values.run(report.document(), 0, &plain));
  SampleDatabase imported(BackEnd::Sqlite, "CREATE TABLE T (A, B, C, D, E, F, G, H, I)");
  outputOf(
      {"sqlite3", "-bail", imported.server(), ".mode csv", ".separator , \\r\\n", ".import " + file + " T"});
  // The last column stands for the counter: the sales have the Ids 1 to 4 in the order in which
  // they are printed, so Id equals the count. The sum is rounded to three places because adding
  // binary fractions can leave remainders.
  CHECK(imported.query("SELECT * FROM T") ==
        report.sales.query(std::string("SELECT Region, ") + SalesReport::kShown +
                           ", round(sum(Amount) OVER (ORDER BY Id), 3), Id FROM Sales"));
}

TEST_CASE("Tables have what a subreport hands to its report, though they leave it out") {
  WholeReport report;
  // Position 3 is directly behind the subreport, so the formula reads the variable after the lines
  // of the same sale have been counted.
  linesOf(report, report.definition().InsertSection(report.details().CreateSection(3)));
  // This suppresses the first details section alone. What is left for a row is the region and the
  // count from the new section.
  report.details().GetDesignOptions().edit().suppress = true;
  ExportDataOptions plain;
  CHECK(LibraryExport("k7msepv").run(report.document(), 0, &plain) ==
        "North,2\r\nNorth,3\r\nSouth,4\r\nSouth,5\r\n");
}

TEST_CASE("Documents hand over from subreports what pages do, though they show more of them") {
  // An ordinary subreport counts to 5. One on demand is not run while the report prints, and
  // without records there is none to run, so both leave the variable at 0.
  const struct {
    bool onDemand;
    const char *selection, *lines;
  } cases[] = {{false, "", "5"}, {true, "", "0"}, {false, "{Sales.Id} > 9", "0"}};
  for (auto& c : cases) {
    CAPTURE(c.onDemand);
    CAPTURE(std::string(c.selection));
    WholeReport report;
    const auto& footer = report.definition().GetAreaPairForLevel(0)->GetFooterArea();
    // The count goes behind the first section of the report footer, which makes it the last line
    // on the pages and the last field in the XML; both checks below rely on that.
    linesOf(report, report.definition().InsertSection(footer.GetSections()[0]->CreateSection(1)))
        .SetOnDemand(c.onDemand);
    must(report.definition().SetSelectionFormula(*report.definition().GetRecordSelectionFormula(),
                                                 c.selection, FLSyntax::Vantrel));
    CHECK(
        printed(report.document(), report.folder / "printed.pdf").ends_with(std::string(c.lines) + ".00\n"));
    ExportXmlOptions named;
    const std::string xml = LibraryExport("k7mxml").run(report.document(), 0, &named);
    // The < is part of the match, so 5 is not taken for the start of a longer number. XML has the
    // bare value where the page shows 5.00.
    CHECK(xml.substr(xml.rfind("<FormattedField>"))
              .starts_with(std::string("<FormattedField>") + c.lines + "<"));
  }
}

TEST_CASE("In a sheet, a subreport on demand has the caption that pages show in its place") {
  WholeReport report;
  auto& subreport =
      static_cast<RDSubreportObject&>(*report.details().GetArea()->GetSections()[2]->GetObjects()[0]);
  subreport.SetOnDemand(true);
  subreport.SetPreviewTabCaptionFormula(report.conditional(kTextAttribute, "'Tab'"));
  LibraryExport sheet("k7mxls");
  // A cell is listed as its address, a blank and its value up to a bar, with an apostrophe in
  // front of texts. The match thus covers the whole value: four sales show the subreport's name,
  // and 'Tab' is not used.
  CHECK(countOf(cellsOf(sheet.run(report.document(), 7)), " 'Lines|") == 4);
  subreport.SetOnDemandCaptionFormula(
      report.conditional(kTextAttribute, "'Lines of sale ' + ToText ({Sales.Id}, 0)"));
  // The formula is worked out for each record, so one cell of the four names sale 3.
  CHECK(countOf(cellsOf(sheet.run(report.document(), 7)), " 'Lines of sale 3|") == 1);
  subreport.SetOnDemandCaptionFormula(nullptr);
  report.select("{Sales.Id} > 9");  // Without a sale there is nothing to open.
  CHECK(countOf(cellsOf(sheet.run(report.document(), 7)), "Lines") == 0);
}

TEST_CASE("Without records of its own, a report has its subreports in sheets and XML, as on pages") {
  WholeReport report;
  const auto select = [](RDReportDefinition& definition, const std::string& condition) {
    must(definition.SetSelectionFormula(*definition.GetRecordSelectionFormula(), condition,
                                        FLSyntax::Vantrel));
  };
  auto& subreport =
      static_cast<RDSubreportObject&>(*report.details().GetArea()->GetSections()[2]->GetObjects()[0]);
  // Without links nothing fills the Sale parameter, so the selection that uses it goes as well.
  // The subreport then reads all three lines, while the report around it finds no record.
  subreport.SetPromptingVarLinks(nullptr);
  select(*subreport.GetSubreportDefinition(), "");
  select(report.definition(), "{Sales.Id} > 9");
  const std::string pages = printed(report.document(), report.folder / "printed.pdf"),
                    cells = cellsOf(LibraryExport("k7mxls").run(report.document(), 7));
  ExportXmlOptions named;
  const std::string xml = LibraryExport("k7mxml").run(report.document(), 0, &named);
  for (const char* shown : {"Chain", "Lock", "Wheel"}) {
    CAPTURE(std::string(shown));
    for (const std::string* output : {&pages, &cells, &xml}) CHECK(countOf(*output, shown) == 1);
  }
}

TEST_CASE("What a subreport finds out stands in the sections behind it, also in a tabular sheet") {
  WholeReport report;
  linesOf(report, report.definition().InsertSection(report.details().CreateSection(3)));
  // Rows follow the sections: sale 1 stands in row 3, Chain and Lock in 4 and 5, its count in row
  // 6. Sale 2 has row 7, its subreport row 8, its count row 9. In a tabular sheet the count has
  // its own column I, behind the eight of the details.
  for (const auto& [tabular, column] : {std::pair{0, "|A"}, {1, "|I"}}) {
    CAPTURE(tabular);
    ExportSheetOptions options{.tabular = tabular};
    const std::string cells = cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &options));
    // Where a sale has no lines, the subreport still shows its count.
    for (const char* cell : {"6 2|", "9 3|", "14 4|", "17 5|"})
      CHECK(countOf(cells, column + std::string(cell)) == 1);
  }
}

TEST_CASE("What hidden formulas make of a subreport's values is the same in each kind of sheet") {
  // Four cases: hidden by its section or by its own format, in a sheet that is tabular or not. The
  // adding formula has to run in each, though none of them shows it.
  for (const bool hidesSection : {false, true})
    for (const int32_t tabular : {0, 1}) {
      CAPTURE(hidesSection);
      CAPTURE(tabular);
      WholeReport report;
      RDSection& footer = *report.definition().GetAreaPairForLevel(0)->GetFooterArea().GetSections()[0];
      linesOf(report, footer);
      RDSection& behind = report.definition().InsertSection(report.details().CreateSection(3));
      report.show(behind, report.addFormula("Add",
                                            "WhilePrintingRecords; Shared NumberVar lines; "
                                            "Global NumberVar all; all := all + lines"));
      if (hidesSection) behind.GetDesignOptions().edit().suppress = true;
      RDReportObject& adder = *behind.GetObjects()[0];
      RDReportObjectFormat format = *adder.GetObjectFormat();
      // One cause of hiding at a time: in a suppressed section the object itself stays visible.
      format.edit().shown = hidesSection;
      must(adder.SetObjectFormat(format));
      // Times 1000 sets the sum apart from the line counts and amounts in other cells, so the
      // search cannot hit one of those.
      report.show(footer, report.addFormula("All", "WhilePrintingRecords; Global NumberVar all; all * 1000"));
      ExportSheetOptions options{.tabular = tabular};
      const std::string cells = cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &options));
      CHECK(countOf(cells, " 14000|") == 1);  // 2 + 3 + 4 + 5
    }
}

TEST_CASE("What a subreport finds out hides the text behind it, also before a colour that counts") {
  WholeReport report;
  linesOf(report, *report.definition().GetAreaPairForLevel(0)->GetFooterArea().GetSections()[0]);
  RDSection& section = *report.details().GetArea()->GetSections()[2];
  const int32_t height = section.GetHeight();
  // The two texts need room under the subreport: they start at the old height and 300 below it,
  // each 240 high, which fits into 600.
  section.SetHeight(height + 600);
  const auto showBelow = [&](const char* name, int32_t top) -> RDReportObject& {
    report.show(section, report.addFormula(name, "'" + std::string(name) + "'"));
    RDReportObject& shown = *section.GetObjects()[section.GetObjects().GetSize() - 1];
    shown.SetRect({0, top, 2000, top + 240});
    return shown;
  };
  RDReportObject& hidden = showBelow("few lines", height);
  RDReportObjectFormat format = *hidden.GetObjectFormat();
  // The count is 2, 3, 4 and 5 behind the four subreports, so the text remains for two sales and
  // is suppressed for the other two. Worked out before the subreport, the condition would see 0,
  // 2, 3 and 4 and leave three texts.
  format.SetFormula(
      ObjectAttribute::Suppress,
      report.conditional(kFlagAttribute, "WhilePrintingRecords; Shared NumberVar lines; lines > 3"));
  must(hidden.SetObjectFormat(format));
  RDReportObject& counting = showBelow("counted", height + 300);
  RDAdornmentType border = *counting.GetAdornment();
  border.SetFormula(BorderAttribute::BackColour,
                    report.conditional(kNumberAttribute, "WhilePrintingRecords; NumberVar n := n + 1; 255"));
  must(counting.SetAdornment(border));
  ExportXmlOptions options;
  CHECK(countOf(LibraryExport("k7mxml").run(report.document(), 0, &options), "few lines") == 2);
  CHECK(countOf(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)), "few lines") == 2);
}

TEST_CASE("The frame of a subreport counts once for each record, as on pages") {
  WholeReport report;
  RDReportObject& subreport = *report.details().GetArea()->GetSections()[2]->GetObjects()[0];
  RDAdornmentType border = *subreport.GetAdornment();
  // The formula counts its own evaluations. Four sales must give n=4; an export that works the
  // frame out once to measure and again to draw would end at n=8.
  border.SetFormula(
      BorderAttribute::BackColour,
      report.conditional(kNumberAttribute, "WhilePrintingRecords; NumberVar frames := frames + 1; 255"));
  must(subreport.SetAdornment(border));
  report.show(*report.definition().GetAreaPairForLevel(0)->GetFooterArea().GetSections()[0],
              report.addFormula("N", "WhilePrintingRecords; NumberVar frames; 'n=' & ToText (frames, 0)"));
  CHECK(countOf(printed(report.document(), report.folder / "printed.pdf"), "n=4") == 1);
  ExportXmlOptions options;
  CHECK(countOf(LibraryExport("k7mxml").run(report.document(), 0, &options), "n=4") == 1);
  CHECK(countOf(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)), "n=4") == 1);
}

TEST_CASE("A record has one row in a tabular sheet where nothing behind its subreport waits for that") {
  WholeReport report;
  linesOf(report, *report.definition().GetAreaPairForLevel(0)->GetFooterArea().GetSections()[0]);
  report.show(report.definition().InsertSection(report.details().CreateSection(3)), report.field("Sales.Id"));
  ExportSheetOptions options{.tabular = 1};
  const std::string cells = cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &options));
  for (const char* cell : {"|A3 1|", "|I3 1|", "|B4 'Chain|", "|A6 2|", "|I6 2|"})
    CHECK(countOf(cells, cell) == 1);
}

TEST_CASE("LibreOffice works out the same sums as SQL, and finds numbers where there are some" *
          doctest::skip(!hasOffice())) {
  WholeReport report;
  const TestFolder read;
  ExportDataOptions plain;
  writeFile(report.folder / "sheet.xlsx", LibraryExport("k7mxls").run(report.document(), 7));
  writeFile(report.folder / "table.dif", LibraryExport("k7mdif").run(report.document(), 0, &plain));
  convertToCsv({report.folder / "sheet.xlsx", report.folder / "table.dif"}, read.path);
  const std::string sheet = readFile(read / "sheet.csv");
  CHECK(sheet.find("\n3,\"Ωmega Łódź\",1234567.891,") != sheet.npos);
  // SQL gives three sums, one for each region and one for the whole. A total stands in the third
  // column of the sheet, hence the two empty cells in front of it.
  for (const TextRow& sum : report.sales.query("SELECT round(sum(Amount), 3) FROM Sales GROUP BY Region "
                                               "UNION SELECT round(sum(Amount), 3) FROM Sales")) {
    CAPTURE(sum[0]);
    CHECK(sheet.find("\n,," + sum[0] + ',') != sheet.npos);
  }
  CHECK(readFile(read / "table.csv").starts_with("\"North\",1,\"Smith, \"\"Joe\"\"\",12.5,\"2026-01-31\","));
}

TEST_CASE("An exported PDF has the texts of the printed one, and checkers accept what is written") {
  WholeReport report;
  const std::string exported = report.folder / "exported.pdf", html = report.folder / "exported.html",
                    xml = report.folder / "exported.xml";
  const std::string onPaper = printed(report.document(), report.folder / "printed.pdf");
  ExportPageRangeOptions all;
  writeFile(exported, LibraryExport("k7mpdf").run(report.document(), 0, &all));
  outputOf({"qpdf", "--check", exported});
  CHECK(lettersOfPdf(exported) == onPaper);

  ExportHtmlOptions inOneFile;
  writeFile(html, LibraryExport("k7mhtml").run(report.document(), 3, &inOneFile));
  CHECK(outputOf({"tidy", "-e", "-q", html}) == "");
  ExportXmlOptions named;
  writeFile(xml, LibraryExport("k7mxml").run(report.document(), 0, &named));
  // The path takes the last section of the document and its first field, the total in the report
  // footer. The value is not rounded as on the page, which has 1,234,580.32.
  CHECK(outputOf({"xmllint", "--xpath", "string((//FormattedSection[last()])[last()]/*[1])", xml}) ==
        "1234580.321\n");
}

TEST_CASE("An exported report file prints without its database") {
  WholeReport report;
  const std::string pages = printed(KeptReport(report.save()).document(), report.folder / "saved.pdf");
  std::vector<std::string> copies;
  for (const uint32_t format : {0, 1}) {
    copies.push_back(report.folder / ("copy" + std::to_string(format) + ".rpt"));
    writeFile(copies.back(), LibraryExport("k7mvr").run(report.document(), format));
  }
  // From here on the copies have to print from the records in them. The exports above come first,
  // while the database can still be read.
  std::filesystem::remove(report.sales.server());
  for (const std::string& copy : copies)
    CHECK(printed(KeptReport(copy).document(), report.folder / "copy.pdf") == pages);
}

TEST_CASE("A report that is saved with its data before any page is shown needs no database") {
  for (const bool forHost : {false, true}) {
    CAPTURE(forHost);
    WholeReport report;
    // The reference is printed from a copy, so that the report itself has shown no page when its
    // data are read and saved below.
    const std::string pages = printed(KeptReport(report.save()).document(), report.folder / "fresh.pdf");
    DataSourceUse source;
    must(readReport(report.document(), source));
    const ComPtr<IStorage> storage = forHost ? report.saveForHost() : nullptr;
    const std::string path = forHost ? "" : report.save();
    std::filesystem::remove(report.sales.server());
    KeptReport kept = forHost ? KeptReport(storage) : KeptReport(path);
    // The reopened report is saved once more before it prints, so the records have to survive a
    // second save without the database.
    CHECK(printed(KeptReport(kept.save()).document(), report.folder / "kept.pdf") == pages);
  }
}

// Reports as plain text.
#include "client/Application.h"
#include "client/CrossTabGroup.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/Database.h"
#include "client/DatabaseTables.h"
#include "client/FieldObject.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/Report.h"
#include "client/SubreportObject.h"
#include "framework/draw/font_manager.h"
#include "library_export.h"
#include "output/export/options_api.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/objects/field_object.h"
#include "report/objects/subreport_object.h"
#include "report/text/paragraph.h"
#include "report/text/text_object.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/kept_report.h"
#include "support/report_over_table.h"
#include "support/sample_database.h"
#include "support/test_pch.h"

using namespace vr;

// Checks what "k7mtext" makes of laid out pages, where columns must be found from the places of
// objects. Reports are built either on KeptReport or through the client classes over a table in
// SQLite, then exported by LibraryExport::run and compared as text. Format 0 lines columns up with
// blanks, 1 puts tabs between them, and 2 breaks pages after a number of lines given in its
// options. Many tests use NULL values, because an empty field must still leave its tab, or what
// follows would slip into the wrong column. Where a test suppresses the details, only the header
// under test is left in the output.
TEST_CASE("Text has one page header, and pages only where they are asked for") {
  KeptReport report(7);  // The last has no amount.
  RDReportDefinition& design = report.definition();
  report.show(*design.GetSection(AreaKind::Page, 0, 0, true), report.addFormula("Head", "'Head'"));
  report.show(*design.GetSection(AreaKind::Page, 0, 0, false), report.addFormula("Foot", "'Foot'"));
  LibraryExport text("k7mtext");
  // Foot is in none of the results, and Head only at the top. With three lines to a page, Head
  // counts as one, so two records fit before the first form feed and three before the second. The
  // last line ends at q with blanks, but keeps its tab in format 1.
  const struct {
    uint32_t format;
    uint16_t lines;
    std::string expected;
  } cases[] = {
      {0, 0,
       "Head\ns           2.00\nr           3.00\nq           4.00\np           5.00\ns           6.00\nr    "
       "       7.00\nq\n"},
      {1, 0, "Head\ns\t2.00\nr\t3.00\nq\t4.00\np\t5.00\ns\t6.00\nr\t7.00\nq\t\n"},
      {2, 3,
       "Head\ns           2.00\nr           3.00\n\fq           4.00\np           5.00\ns           "
       "6.00\n\fr           7.00\nq\n"},
  };
  for (auto& c : cases) {
    ExportPaginatedTextOptions options{.linesPerPage = c.lines};
    // Only format 2 gets options; the others run with a null pointer.
    CHECK(text.run(report.document(), c.format, c.format == 2 ? &options : nullptr) == c.expected);
  }
}

TEST_CASE("Text has the page header also where it begins only behind a title page") {
  KeptReport report(2);
  RDReportDefinition& design = report.definition();
  RDSection &title = *design.GetSection(AreaKind::Report, 0, 0, true),
            &header = *design.GetSection(AreaKind::Page, 0, 0, true);
  report.show(title, report.addFormula("Title", "'Title'"));
  // The title has page 1 to itself, so the records begin on page 2.
  title.GetDesignOptions().edit().newPageAfter = true;
  report.show(header, report.addFormula("Head", "'Head'"));
  // The formula hides the header on page 1. The export therefore cannot take the header from the
  // first page alone, and has to write it where it first appears, between the title and the
  // records.
  header.GetDesignOptions().SetFormula(SectionOption::Suppress,
                                       report.conditional(kFlagAttribute, "PageNumber = 1"));
  CHECK(LibraryExport("k7mtext").run(report.document(), 1) == "Title\nHead\ns\t2.00\nr\t3.00\n");
}

TEST_CASE("An amount that is wider than its field stays in its column, with all its digits") {
  KeptReport report(2);
  auto& objects = report.details().GetObjects();
  objects[0]->SetPosition({1400, 0});
  objects[1]->SetPosition({1500, 0});
  // A width of 60 is far too narrow for "2.00", and the city begins only 100 to the left.
  objects[1]->SetSize({60, 240});
  for (const bool isCut : {true, false}) {  // else pages show "#"
    RDFieldFormat format = *objects[1]->GetFieldFormat();
    // With clipping, pages cut the amount off; without it they replace the digits. The file must
    // have the same full amount either way.
    format.number.edit().allowFieldClipping = isCut;
    must(static_cast<RDFieldObject&>(*objects[1]).SetFieldFormat(format));
    CHECK(LibraryExport("k7mtext").run(report.document(), 1) == "s\t2.00\nr\t3.00\n");
  }
}

TEST_CASE("Records have lines of their own, also where letters are higher than their section") {
  KeptReport report(4);
  // At a height of 60 the letters of one record reach into the lines of its neighbours, so their
  // places alone would not tell the records apart.
  for (auto& object : report.details().GetObjects()) object->SetSize({780, 60});
  report.details().SetHeight(60);
  for (const uint32_t format : {0, 1}) {
    const std::string text = LibraryExport("k7mtext").run(report.document(), format);
    CHECK(countOf(text, "\n") == 4);
    // The amount 5.00 belongs to p, the last of the four, and must come behind it.
    CHECK(text.find("5.00") > text.find("p"));
  }
}

TEST_CASE("Words that are read from the right stand in the order in which they are read") {
  KeptReport report(1);
  report.details().GetDesignOptions().edit().suppress = true;
  const auto header = handleOf<client::Report>(report.document()).Sections()["PH"];
  // The texts mix both directions, beginning with either. The expected lines are the very strings
  // that were put in, so the order of reading is kept and not the order from left to right on the
  // page.
  const std::string texts[] = {"שלום עולם", "שלום one two עולם", "one שלום עולם two", "one שלום עולם"};
  std::string expected;
  for (int32_t top = 0; const std::string& text : texts) {
    client::TextObject object = header.AddTextObject(text, 0, top);
    object.setWidth(4000);
    object.setHeight(240);
    expected += text + "\n";
    // Steps of 300 with a height of 240 keep the texts apart, so each has its own line.
    top += 300;
  }
  CHECK(LibraryExport("k7mtext").run(report.document(), 1) == expected);
}

TEST_CASE("What stands between the tabs of a text keeps its column, also behind an empty one") {
  KeptReport report(1);
  report.details().GetDesignOptions().edit().suppress = true;
  RDSection& header = *report.definition().GetSection(AreaKind::Page, 0, 0, true);
  int32_t top = 0;
  // Two tabs in a row leave the debit empty, and rows with one tab have no credit at all.
  for (const char* row : {"Name\tDebit\tCredit", "Bo\t5.00", "Eve\t\t12.00", "山田\t\t7.00", "54321\t9.00"}) {
    auto text = RDTextObject::CreateWithText(
        &header, row, report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 200}));
    // The tab stops are set while the test still holds the text; InsertObject takes it over below.
    ParagraphFormat& format = text->GetParagraphs()[0]->EditFormat();
    format.tabStops = {{2000, TabAlignment::Right}, {3500, TabAlignment::Right}};
    InsertObject(report.definition(), std::move(text), header, {0, top, 4000, top + 240});
    top += 300;
  }
  // Both stops align to the right, so amounts end below the ends of their headings. 山田 takes four
  // places, two for each letter: it has as many blanks behind it as Eve, though 7.00 is one digit
  // shorter than 12.00.
  CHECK(LibraryExport("k7mtext").run(report.document(), 0) ==
        "Name           Debit          Credit\n"
        "Bo              5.00\n"
        "Eve                           12.00\n"
        "山田                           7.00\n"
        "54321           9.00\n");
  // The tabs come out as they were typed: Eve keeps two, and Bo gets none for the missing credit.
  CHECK(LibraryExport("k7mtext").run(report.document(), 1) ==
        "Name\tDebit\tCredit\nBo\t5.00\nEve\t\t12.00\n山田\t\t7.00\n54321\t9.00\n");
}

TEST_CASE("Tabs of a text leave one blank where the text is turned or stands beside others") {
  KeptReport report(1);
  report.details().GetDesignOptions().edit().suppress = true;
  const auto header = handleOf<client::Report>(report.document()).Sections()["PH"];
  const auto add = [&](const char* text, int32_t left, int32_t top) {
    client::TextObject object = header.AddTextObject(text, left, top);
    object.setWidth(2000);
    object.setHeight(240);
    return object;
  };
  add("17", 0, 0);
  // This text starts with a tab and has two in the middle. As it stands beside "17", its own tabs
  // must not look like columns.
  add("\tone\t\ttwo", 3000, 0);
  // Width and height are swapped afterwards, since the turned text runs along the height.
  client::TextObject turned = add("up\twards", 0, 400);
  turned.setHeight(2000);
  turned.setWidth(240);
  turned.setTextRotationAngle(vrRotate90);
  // The one tab separates the two objects. Within the second, the leading tab is gone and the
  // double one has become a single blank.
  CHECK(LibraryExport("k7mtext").run(report.document(), 1) == "17\tone two\nup wards\n");
  CHECK(LibraryExport("k7mtext").run(report.document(), 0).ends_with("\nup wards\n"));
}

TEST_CASE("Letters that are spaced on pages are whole words in a text file") {
  KeptReport report(1);
  report.details().GetDesignOptions().edit().suppress = true;
  client::Section header = handleOf<client::Report>(report.document()).Sections()["PH"];
  report.addFormula("Words", "'two words, שלום'");
  client::FieldObject field = header.AddFieldObject("{@Words}", 0, 0);
  field.setWidth(5000);
  // The gaps between letters become wide enough to be mistaken for blanks, yet the file must have
  // only the blank that the formula contains, and the Hebrew word in its order.
  field.setCharacterSpacing(250);
  CHECK(LibraryExport("k7mtext").run(report.document(), 1) == "two words, שלום\n");
}

TEST_CASE("Headings that stand upright on pages lie in one row of a text file") {
  KeptReport report(1);
  const auto header = handleOf<client::Report>(report.document()).Sections()["PH"];
  // The headings begin where the city and the amount stand, and differ in length, so turned by 90
  // degrees they do not cover the same height.
  for (const auto& [heading, left] : {std::pair{"City", 0}, {"Amount in euros", 1500}}) {
    client::TextObject text = header.AddTextObject(heading, left, 0);
    text.setTextRotationAngle(vrRotate90);
    text.setWidth(300);
    text.setHeight(1500);
  }
  CHECK(LibraryExport("k7mtext").run(report.document(), 1) == "City\tAmount in euros\ns\t2.00\n");
}

TEST_CASE("Text has the page header once also where a subreport shows it") {
  // 200 records fill more than one page, so the header and the subreport in it are laid out again
  // and again.
  KeptReport report(200);
  RDReportDefinition& subreport = addSubreport(report.document());
  RDSection &header = *report.definition().GetSection(AreaKind::Page, 0, 0, true),
            &inner = *subreport.GetSection(AreaKind::Report, 0, 0, true);
  // The section takes ownership of the object and returns a reference to it, which is used to set
  // the size. The number ties the object to the subreport added above.
  header
      .AddObject(std::make_unique<RDSubreportObject>(&header, nullptr, Color{},
                                                     subreport.GetDocument()->GetSubdocumentNumber()))
      .SetSize({6000, 240});
  report.show(inner, report.addFormula("Head", "'Head'"));
  CHECK(countOf(LibraryExport("k7mtext").run(report.document(), 1), "Head") == 1);
}

TEST_CASE("An empty value keeps its column in a text with tabs, also on the first page and in a subreport") {
  // The first pages have no trace of "b".
  const SampleDatabase database(
      BackEnd::Sqlite,
      "CREATE TABLE t(a INT, b INT, c INT);"
      "INSERT INTO t VALUES(NULL,NULL,NULL);"
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 200)"
      "INSERT INTO t SELECT 1, NULL, 3 FROM n; INSERT INTO t VALUES(NULL,5,NULL)");
  const client::Application application = client::Application::create();
  for (const bool inSubreport : {false, true}) {
    const client::Report report = application.NewReport();
    // The table and fields go into whichever report is shown here, while the export always starts
    // from the outer one.
    const client::Report shown =
        inSubreport ? report.Sections()["RH"].AddSubreportObject("Inner", 0, 0).OpenSubreport() : report;
    shown.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", database.server());
    for (int32_t left = 0; const char* column : {"{t.a}", "{t.b}", "{t.c}"}) {
      shown.Sections()["D"].AddFieldObject(column, left, 0).setDecimalPlaces(0);
      left += 2000;
    }
    const std::string text = LibraryExport("k7mtext").run(documentOf(report.get()), 1);
    // The 200 records with NULL in b need two tabs each, though the only value of b comes in the
    // very last record.
    CHECK(countOf(text, "1\t\t3\n") == 200);
    // The last record is the reverse: a and c are empty, and 5 still has a tab on either side.
    CHECK(text.ends_with("\n\t5\t\n"));
  }
}

TEST_CASE("An empty value keeps its column in a text with tabs beside and below a note that grows") {
  const SampleDatabase database(BackEnd::Sqlite,
                                "CREATE TABLE t(note TEXT, a INT, b INT, c INT);"
                                "INSERT INTO t VALUES('one two three four', 1, NULL, 3), ('x', 1, 2, 3),"
                                "('one two three four', NULL, NULL, 3)");
  const client::Application application = client::Application::create();
  // Places are for a, b and c. Below the note they share one line and move down as it grows.
  // Beside it they stand under each other, so b at 240 is level with the second line of the note:
  // "four" keeps a tab although b is empty.
  const struct {
    const char* what;
    Point places[3];
    const char* expected;
  } cases[] = {
      {"below",
       {{0, 240}, {300, 240}, {600, 240}},
       "one two three \nfour\n1\t\t3\nx\n1\t2\t3\none two three \nfour\n\t\t3\n"},
      {"beside",
       {{2000, 0}, {2000, 240}, {2000, 480}},
       "one two three \t1\nfour\t\n\t3\nx\t1\n\t2\n\t3\none two three \t\nfour\t\n\t3\n"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.what);
    const client::Report report = application.NewReport();
    report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", database.server());
    const client::Section details = report.Sections()["D"];
    const client::FieldObject note = details.AddFieldObject("{t.note}", 0, 0);
    // At this width "one two three four" wraps before "four", while "x" stays on one line, so the
    // same section occurs grown and not grown.
    note.setWidth(1100);
    note.setHeight(240);
    note.setCanGrow(true);
    // The pointer moves along with the columns, one place for each.
    for (const Point* place = c.places; const char* column : {"{t.a}", "{t.b}", "{t.c}"}) {
      const client::FieldObject field = details.AddFieldObject(column, place->x, place->y);
      field.setWidth(280);
      field.setHeight(240);
      field.setDecimalPlaces(0);
      ++place;
    }
    CHECK(LibraryExport("k7mtext").run(documentOf(report.get()), 1) == c.expected);
  }
}

TEST_CASE("An empty value keeps its column in a text with tabs below a subreport, and beside a tight frame") {
  const SampleDatabase database(BackEnd::Sqlite,
                                "CREATE TABLE t(a INT, b INT, c INT, d INT);"
                                "INSERT INTO t VALUES(1, NULL, 3, 4), (1, 2, 3, 4), (NULL, 2, NULL, 4)");
  for (const bool isBelow : {false, true}) {
    const client::Report report = newReportOver(database, "t");
    const client::Section details = report.Sections()["D"];
    if (isBelow) {
      const client::SubreportObject object = details.AddSubreportObject("Inner", 0, 0);
      object.setHeight(200);
      const client::Report inner = object.OpenSubreport();
      // Three lines need more than the object's height of 200, so the subreport grows and pushes
      // down the fields, which were placed at 240.
      for (const int32_t top : {0, 300, 600}) inner.Sections()["RH"].AddTextObject("x", 0, top);
    }
    for (int32_t left = 0; const char* column : {"{t.a}", "{t.b}", "{t.c}", "{t.d}"}) {
      const client::FieldObject field = details.AddFieldObject(column, left, isBelow ? 240 : 0);
      // Only {t.d} at 900 is wide and has the tight frame; the other three are 280 wide and stand
      // 300 apart.
      field.setWidth(left == 900 ? 1200 : 280);
      field.setDecimalPlaces(0);
      field.setBottomLineStyle(vrLSSingleLine);
      field.setEnableTightHorizontal(left == 900);
      left += 300;
    }
    const std::string above = isBelow ? "x\nx\nx\n" : "";
    // The third record has both a and c empty, so it begins with a tab and has two before the 4,
    // next to the frame.
    CHECK(LibraryExport("k7mtext").run(documentOf(report.get()), 1) ==
          above + "1\t\t3\t4\n" + above + "1\t2\t3\t4\n" + above + "\t2\t\t4\n");
  }
}

TEST_CASE("An empty value keeps its column in a text with tabs where its section goes on at the next page") {
  // The note is "a" followed by i * 37 % 60 words: 37 for the first record, 14 for the second,
  // none for the 60th. All lengths from 0 to 59 occur, so the page ends at many different points
  // of a section.
  const SampleDatabase database(
      BackEnd::Sqlite,
      "CREATE TABLE t(note TEXT, a INT, b INT, c INT);"
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 300)"
      "INSERT INTO t SELECT 'a' || replace(hex(zeroblob(i * 37 % 60)), '00', ' word'), 1, NULL, 3 FROM n");
  const client::Report report = newReportOver(database, "t");
  const client::Section details = report.Sections()["D"];
  // Without this a section would move to the next page as a whole, and the note would not be
  // parted from the fields below it.
  details.setKeepTogether(false);
  const client::FieldObject note = details.AddFieldObject("{t.note}", 0, 0);
  note.setWidth(3000);
  note.setHeight(240);
  note.setCanGrow(true);
  for (int32_t left = 0; const char* column : {"{t.a}", "{t.b}", "{t.c}"}) {
    const client::FieldObject field = details.AddFieldObject(column, left, 240);
    field.setWidth(690);
    field.setDecimalPlaces(0);
    left += 700;
  }
  // The pattern includes the line end before it. A note has at least its "a", so there is always a
  // line between two matches and none shares its line end with the next.
  CHECK(countOf(LibraryExport("k7mtext").run(documentOf(report.get()), 1), "\n1\t\t3\n") == 300);
}

TEST_CASE("The cells of a cross-tab stand below their headings in a text with tabs") {
  const SampleDatabase database(
      BackEnd::Sqlite,
      "CREATE TABLE t(a INT, b INT, n INT); INSERT INTO t VALUES(NULL,7,4),(1,NULL,1),(1,2,2)");
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", database.server());
  const client::CrossTabObject sums = report.Sections()["RF"].AddCrossTabObject(0, 0);
  sums.RowGroups().Add("{t.a}");
  sums.ColumnGroups().Add("{t.b}");
  sums.SummaryFields().Add("{t.n}");
  // NULL makes a group of its own with an empty heading, in rows and in columns. So the first line
  // begins with two tabs, one for the corner and one for the empty b, and the second with one.
  // Combinations without records show 0, and the sum of all is 4 + 1 + 2 = 7.
  CHECK(LibraryExport("k7mtext").run(documentOf(report.get()), 1) ==
        "\t\t2\t7\tTotal\n\t0\t0\t4\t4\n1\t1\t2\t0\t3\nTotal\t1\t2\t4\t7\n");
}

TEST_CASE("A cross-tab keeps its columns below the end of what stands to its left in a text with tabs") {
  const SampleDatabase database(BackEnd::Sqlite,
                                "CREATE TABLE t(a INT, n INT); INSERT INTO t VALUES(1,4),(2,1),(2,2)");
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", database.server());
  const client::Section footer = report.Sections()["RF"];
  for (const int32_t left : {0, 6000}) {
    const client::CrossTabObject sums = footer.AddCrossTabObject(left, 0);
    sums.SummaryFields().Add("{t.n}");
    // Only the right cross-tab has rows for a, which makes it two lines longer than the left one.
    if (left) sums.RowGroups().Add("{t.a}");
  }
  // The left cross-tab ends after the second line. The lines below begin with two tabs for its two
  // columns, so 2 and 3 stay under 1 and 4.
  CHECK(LibraryExport("k7mtext").run(documentOf(report.get()), 1) ==
        "\tTotal\t\tTotal\nTotal\t7\t1\t4\n\t\t2\t3\n\t\tTotal\t7\n");
}

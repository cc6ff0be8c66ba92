// Grids in subreports: wider than the paper, or than the room beside something else, and over several pages.
#include <map>

#include "framework/draw/font_manager.h"
#include "output/formatting/clip_scope.h"
#include "output/formatting/objects/sheet.h"
#include "pdf_pages.h"
#include "report/bands/layout_edits.h"
#include "report/objects/subreport_object.h"
#include "support/cross_tab.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"
#include "support/sample_database.h"

using namespace vr;

namespace {

// How often each amount is printed: "101.00" 1.
std::map<std::string, int> amountsOf(KeptReport& report) {
  // Words are split at white space and count as amounts when they hold a point, so names and whole
  // numbers drop out. The result does not depend on the line or page where an amount is printed,
  // only on how often it appears whole.
  std::map<std::string, int> amounts;
  for (auto& page : printedLines(report))
    for (const std::string& line : page) {
      std::istringstream words(line);
      for (std::string word; words >> word;)
        if (word.find('.') != word.npos) ++amounts[word];
    }
  return amounts;
}

struct Grids {
  // T gets two rows for each Id from 1 to 20, such as 101 for Oslo and 201 for Rome at Id 1. The
  // 40 amounts differ from one another, so a missing or doubled cell can be told from the count of
  // its amount alone.
  Grids() {
    std::string rows = "CREATE TABLE T (Id INTEGER, City VARCHAR(9), Amount DOUBLE);";
    for (int id = 1; id <= 20; ++id)
      rows += "INSERT INTO T VALUES (" + std::to_string(id) + ", 'Oslo', " + std::to_string(100 + id) +
              "), (" + std::to_string(id) + ", 'Rome', " + std::to_string(200 + id) + ");";
    table.execute(rows);
  }

  void addWide(RDSection& section, bool ofCube) const {
    // Both grids have few rows and many columns: the cross-tab makes one column for each of the 20
    // Ids, the cube puts two dimensions on its columns.
    if (ofCube)
      addOlapGrid(section, star,
                  {.rows = {{"Product", 1, 3}}, .columns = {{"Date", 1, 2}, {"Region", 1, 3}}});
    else
      addCrossTab(section, {.rows = {"T.City"}, .columns = {"T.Id"}, .summaries = {{"T.Amount"}}});
  }
  // Only this section shows something in its report.
  RDSection& addTable(RDReportDefinition& report, const char* name = "T") const {
    addOrdersTables(report.GetDatabaseDefinition(), {table.server()}, {name});
    must(report.FinishLoading());
    // The heights must go to 0 before anything is inserted, since addSubreportAt and the lists of
    // a later test work from the section's present height.
    for (RDSection* section : report.GetSections()) section->SetHeight(0);
    return *report.GetSection(AreaKind::Report);
  }
  // Answers the section of the new subreport.
  RDSection& addSubreportAt(RDSection& section, const Rect& place, VRLineStyle border = vrLSNoLine) const {
    RDReportDefinition& definition = *section.GetReportDefinition();
    RDReportDefinition& inner = addSubreport(*definition.GetDocument());
    RDSection& made = addTable(inner);
    // The section grows to the lower edge of the place but does not shrink: places ending at 300
    // and then at 700 leave it 700 high.
    SetSectionHeight(definition, section, std::max(section.GetHeight(), place.bottom), false);
    const FontRef font = definition.GetFontManager()->GetFont({.face = "Arial", .size = 200});
    // The object refers to the inner report by its subdocument number, so the inner report has to
    // exist before the object does.
    RDReportObject& object =
        InsertObject(definition,
                     std::make_unique<RDSubreportObject>(&section, font, Color{},
                                                         inner.GetDocument()->GetSubdocumentNumber()),
                     section, place, -1);
    RDAdornmentType around = *object.GetAdornment();
    around.edit().leftLineStyle = around.edit().rightLineStyle = border;
    must(object.SetAdornment(around));
    return made;
  }

  const Star star;
  const SampleDatabase table{BackEnd::Sqlite, ""};
};

}  // namespace

TEST_CASE("All columns of a wide grid are printed, also in subreports") {
  const struct {
    std::string_view what;
    std::vector<Rect> subreports;
    VRLineStyle border = vrLSNoLine;
  } cases[] = {
      {"as wide as the page", {{0, 0, 9000, 300}}},
      {"at its right", {{7000, 0, 9000, 300}}},
      {"wider than the page", {{0, 0, 30000, 300}}},
      {"beside each other", {{0, 0, 5000, 300}, {5200, 0, 10000, 300}}},
      {"with borders that overlap", {{0, 0, 5000, 300}, {5050, 0, 10000, 300}}, vrLSDoubleLine},
      {"below each other", {{3000, 0, 5000, 300}, {0, 400, 2000, 700}}},
      {"without room for a column", {{0, 0, 1000, 300}, {1200, 0, 9000, 300}}},
  };
  const Grids grids;
  for (const bool ofCube : {false, true}) {
    // The same grid placed straight in a report gives the reference, so the test needs no list of
    // the cube's figures.
    KeptReport alone(KeptReport::Bare{});
    grids.addWide(grids.addTable(alone.definition()), ofCube);
    const std::map<std::string, int> once = amountsOf(alone);
    // Guards the reference itself. The cross-tab has 40 cells, 20 column totals such as 302.00,
    // the row totals 2,210.00 and 4,210.00 and 6,420.00 for the whole, 63 amounts; a lost column
    // takes three away and leaves 60, which fails.
    REQUIRE(once.size() > 60);
    for (auto& c : cases) {
      CAPTURE(ofCube);
      CAPTURE(c.what);
      KeptReport report(KeptReport::Bare{});
      for (const Rect& place : c.subreports)
        grids.addWide(
            grids.addSubreportAt(*report.definition().GetSection(AreaKind::Report), place, c.border), ofCube);
      std::map<std::string, int> expected = once;
      // Each subreport holds a whole grid of its own, so with two of them each amount is due
      // twice.
      for (auto& [amount, times] : expected) times *= int(c.subreports.size());
      CHECK(amountsOf(report) == expected);
    }
  }
}

TEST_CASE("Numbers of a grid are whole, and printed once, however far in on the sheet its section begins") {
  const struct {
    std::string_view what;
    int32_t column;  // its width, if the details stand in columns
    std::optional<Rect> subreport;
  } cases[] = {
      {"a grid", 0, {}},
      {"a grid in columns", 5000, {}},
      {"a subreport", 0, Rect{300, 0, 9000, 300}},
      {"a subreport further in", 0, Rect{3000, 0, 5000, 300}},
      {"a subreport in columns", 5000, Rect{300, 0, 4500, 300}},
  };
  const OlapGridShape shapes[] = {
      {.rows = {{"Region", 1, 3}}, .columns = {{"Date", 2, 2}}},
      {.rows = {{"Product", 1, 3}}, .columns = {{"Date", 1, 2}, {"Region", 1, 3}}}};
  const Grids grids;
  grids.table.execute("CREATE TABLE R (Name VARCHAR(9)); INSERT INTO R VALUES ('a'), ('b');");
  for (const OlapGridShape& shape : shapes) {
    KeptReport alone(KeptReport::Bare{});
    addOlapGrid(grids.addTable(alone.definition()), grids.star, shape);
    std::map<std::string, int> expected = amountsOf(alone);
    // R has two records and the grid stands in the details, so it is printed twice. The names a
    // and b hold no point and add nothing to the counts.
    for (auto& [amount, times] : expected) times *= 2;
    for (auto& c : cases)
      for (const int32_t indent : {-500, 400, 900, 3000, 6000, 9500}) {
        CAPTURE(c.what);
        CAPTURE(indent);
        KeptReport report(KeptReport::Bare{});
        RDReportDefinition& definition = report.definition();
        grids.addTable(definition, "R");
        RDSection& record = *definition.GetSection(AreaKind::Detail);
        report.show(record, report.field("R.Name"));
        record.GetArea()->GetOptions().edit().areaValue = indent;
        if (c.column) {
          definition.settings.kind = ReportKind::MultipleColumns;
          definition.settings.layout = {.width = c.column, .horizontalGap = 100, .printingDirection = 1};
        }
        // The grid gets a second detail section, and the indent above is an option of the area
        // that both sections belong to.
        RDSection& section = definition.InsertSection(record.CreateSection(1));
        addOlapGrid(c.subreport ? grids.addSubreportAt(section, *c.subreport) : section, grids.star, shape);
        CHECK(amountsOf(report) == expected);
      }
  }
}

TEST_CASE("Subreports with several grids go over pages below one that has grown") {
  const Grids grids;
  const auto addList = [](RDSection& section) {
    const int32_t top = section.GetHeight() ? section.GetHeight() + 100 : 0;
    addCrossTab(section, {.rows = {"T.Id"}, .summaries = {{"T.Amount"}}}, {0, top});
  };
  for (const int32_t lines : {18, 25, 32, 39}) {
    CAPTURE(lines);
    KeptReport report(KeptReport::Bare{});
    // The bottom margin takes what is left after 720 at the top and 240 for each line, so 18 lines
    // give a page 4320 high between its margins.
    report.definition().SetPageMargins({720, 720, 720, UnPrinter().GetPaperSize().cy - 720 - lines * 240});
    for (const Rect& place : {Rect{0, 200, 5000, 500}, {500, 800, 5200, 1600}, {5300, 800, 10000, 1600}}) {
      RDSection& section = grids.addSubreportAt(*report.definition().GetSection(AreaKind::Report), place);
      addList(section);
      // The lower left subreport gets a second list below its first, which makes four lists in
      // three subreports and explains the 4 expected below.
      if (place.left == 500) addList(section);
    }
    std::map<std::string, int> expected{{"6,420.00", 4}};
    // A row adds up both cities: Id 1 has 101 + 201 = 302.00, Id 20 has 120 + 220 = 340.00.
    for (int id = 1; id <= 20; ++id) expected[std::to_string(300 + 2 * id) + ".00"] = 4;
    CHECK(amountsOf(report) == expected);
  }
}

// The subreport is longer than a page. It moves the break above itself, where the second grid has no room, and
// then that above the second, where the first has none.
TEST_CASE("Two grids, each a little lower than the other, print beside a long subreport") {
  const Grids grids;
  const auto addList = [](RDSection& section, Point at) {
    addCrossTab(section, {.rows = {"T.Id"}, .summaries = {{"T.Amount"}}}, at);
  };
  for (const int32_t second : {300, 500, 700, 900})
    for (const int32_t subreport : {700, 900, 1100, 1400}) {
      CAPTURE(second);
      CAPTURE(subreport);
      KeptReport report(KeptReport::Bare{});
      report.definition().SetPageMargins({720, 720, 720, UnPrinter().GetPaperSize().cy - 720 - 15 * 240});
      RDSection& section = grids.addTable(report.definition());
      addList(grids.addSubreportAt(section, {7500, subreport, 10000, subreport + 300}), {});
      addList(section, {0, 0});
      addList(section, {3500, second});
      // Two lists stand in the section and one in the subreport, so each amount is due three
      // times.
      std::map<std::string, int> expected{{"6,420.00", 3}};
      for (int id = 1; id <= 20; ++id) expected[std::to_string(300 + 2 * id) + ".00"] = 3;
      CHECK(amountsOf(report) == expected);
    }
}

TEST_CASE("What lies outside of what can be seen stays hidden") {
  CDC dc(std::make_shared<ReadingDevice>());
  QMDrawContext context(dc);
  // The two areas have nothing in common, so together they let nothing through. The inner scope
  // overlaps the second alone; when it ends it has to put back this empty clip and not the area of
  // onNextSheet.
  const ClipScope sheet(context, {0, 0, 1000, 1000}), onNextSheet(context, {2000, 0, 3000, 1000});
  { const ClipScope within(context, {2000, 0, 2500, 1000}); }
  CHECK(dc.GetClipRects().empty());
}

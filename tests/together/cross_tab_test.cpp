// Cross-tabs of random reports that somebody changes, beside new ones.
#include "client/Areas.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/viewer/page_source.h"
#include "cross_tab_designs.h"
#include "engine/grids/commands/insert_cross_tab.h"
#include "engine/grids/object/cross_tab_object.h"
#include "orders/report_parts.h"
#include "random_parts.h"
#include "random_report.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/hosted_report.h"
#include "support/seeds.h"
#include "support/test_report.h"

using namespace vr;
using client::Report;

namespace {

// The words of a section, each time that it stands on a page. Nothing if one of these pages is wider than a
// sheet of paper: tables with other widths are parted elsewhere.
std::vector<std::string> wordsIn(const Report& report, const client::Section& section) {
  // Pages are asked for from 1 on until one says that it is the last. Each appearance of the
  // section begins a new entry, so one that shows on two pages gives two, and one without text
  // gives an empty string. The width matters only on pages that show the section.
  const std::string name = section.Name();
  std::vector<std::string> words;
  client::PageSource source(report.get());
  for (int32_t number = 1;; ++number) {
    const PageContent page = source.GetPage({}, number);
    for (const PageSection& shown : page.sections) {
      if (shown.name != name) continue;
      if (page.width > page.printable.cx) return {};
      words.emplace_back();
      for (const PageObject& object : shown.objects)
        for (const PageLine& line : object.lines)
          for (const PageText& text : line.texts) words.back() += text.text + " ";
    }
    if (page.isLast) return words;
  }
}

// With the page break the table begins at the top of a page, whatever the report prints before it.
void addCrossTab(const client::Section& section) {
  section.setNewPageBefore(true);
  const client::CrossTabObject made = section.AddCrossTabObject(0, 0);
  made.RowGroups().Add("{sales.name}");
  made.SummaryFields().Add("{sales.pieces}");
}

}  // namespace

TEST_CASE("A cross-tab that was changed between looks shows the same as a new one") {
  const client::Application application = client::Application::create();
  const SampleDatabase shop(BackEnd::Sqlite, randomShop(BackEnd::Sqlite));
  forEachSeed(seedsUpTo(3), [&](uint32_t seed) {
    const Report report = RandomReport::design(application, shop, seed).report;
    report.setDisplayProgressDialog(false);
    const client::Sections footer = report.Areas()["RF"].Sections();
    // The order counts: changed becomes the last section but one and fresh the last, as sectionAt
    // expects.
    const client::Section changed = footer.Add(), fresh = footer.Add();
    addCrossTab(changed);
    // The section without a table needs the same page break as the other, or the two would begin
    // at different heights.
    fresh.setNewPageBefore(true);

    RDReportDocument& document = documentOf(report.get());
    // Counts from the end, because a random report may have footers of its own. With three
    // sections in all, 2 means index 1, which is changed, and 1 means index 2, which is fresh.
    const auto sectionAt = [&](int32_t fromEnd) -> RDSection& {
      return *document.GetReportDefinition()->GetSection(AreaKind::Report, uint16_t(footer.Count() - fromEnd),
                                                         0, false);
    };
    auto& table = dynamic_cast<RDCrossTabObject&>(*sectionAt(2).GetObjects()[0]);
    Chance chance(seed);
    // The changes pile up on one table, with a look at the pages after each, so that whatever an
    // earlier look left behind would show in a later one.
    for (int look = 0; look < 4; ++look) {
      CAPTURE(look);
      changeCrossTab(document, table, chance);
      // The description is taken after the change, and the new table is made from it alone.
      VCrossTabDescription grid;
      table.GetDefinition().Describe(grid);
      must(document.SubmitCommand(
          std::make_unique<InsertCrossTabCommand>(document, grid, sectionAt(1), Rect{})));
      const auto words = wordsIn(report, changed), expected = wordsIn(report, fresh);
      // Tables that are too wide give no entry and longer ones give several; neither are compared.
      if (words.size() == 1 && expected.size() == 1) CHECK(words == expected);
      // Takes the new table out again, so that the next look finds the section empty.
      must(document.Undo());
    }
  });
}

TEST_CASE("A cross-tab in a group shows the same as in a report of the group's records alone") {
  const client::Application application = client::Application::create();
  const SampleDatabase shop(BackEnd::Sqlite, randomShop(BackEnd::Sqlite));
  forEachSeed(seedsUpTo(3), [&](uint32_t seed) {
    // An empty selection makes the report with groups, any other the one with the records of a
    // single part.
    const auto tablesOf = [&](const char* area, const std::string& selection) {
      const Report report = newReport(application, "Grouped");
      report.setDisplayProgressDialog(false);
      addSales(report, shop);
      report.FormulaFields().Add("Part", "{sales.pieces} mod 3");
      if (selection.empty())
        report.AddGroup(0, report.FormulaFields().GetItemByName("Part"), vrGCAnyValue, vrAscendingOrder);
      report.setRecordSelectionFormula(selection);
      const client::Section section = report.Areas()[area].Sections().Add();
      addCrossTab(section);
      RDReportDocument& document = documentOf(report.get());
      auto& table = dynamic_cast<RDCrossTabObject&>(*document.GetReportDefinition()->GetCrossTabs()[0]);
      // Begins anew with the same seed in each report, so that all of them get the same four
      // changes.
      Chance chance(seed);
      for (int left = 4; left; --left) changeCrossTab(document, table, chance);
      return wordsIn(report, section);
    };
    // Odd seeds put the table into the group's header, even ones into its footer.
    const std::vector<std::string> tables = tablesOf(seed % 2 ? "GH1" : "GF1", "");
    if (tables.empty()) return;
    std::vector<std::string> expected;
    // Goes through the parts in the ascending order of the groups, so that the entries line up.
    for (const char* part : {"0", "1", "2"})
      std::ranges::copy(tablesOf("RF", std::string("{@Part} = ") + part), std::back_inserter(expected));
    CHECK(tables == expected);
  });
}

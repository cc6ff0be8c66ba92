// Cross-tabs of random reports that somebody changes, beside new ones.
#include "client/Areas.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/viewer/page_source.h"
#include "cross_tab_designs.h"
#include "engine/grids/commands/insert_cross_tab.h"
#include "engine/grids/object/cross_tab_object.h"
#include "random_report.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/hosted_report.h"
#include "support/seeds.h"
#include "support/test_report.h"

using namespace vr;
using client::Report;

namespace {

// The words of a section that stands on one sheet of paper, or else "": tables with other widths are parted
// elsewhere.
std::string wordsIn(const Report& report, const client::Section& section) {
  const std::string name = section.Name();
  std::string words;
  client::PageSource source(report.get());
  for (int32_t number = 1;; ++number) {
    const PageContent page = source.GetPage({}, number);
    for (const PageSection& shown : page.sections) {
      if (shown.name != name) continue;
      if (page.width > page.printable.cx || !words.empty()) return "";
      for (const PageObject& object : shown.objects)
        for (const PageLine& line : object.lines)
          for (const PageText& text : line.texts) words += text.text + " ";
    }
    if (page.isLast) return words;
  }
}

}  // namespace

TEST_CASE("A cross-tab that was changed between looks shows the same as a new one") {
  const client::Application application = client::Application::create();
  const SampleDatabase shop(BackEnd::Sqlite, randomShop(BackEnd::Sqlite));
  forEachSeed(seedsUpTo(3), [&](uint32_t seed) {
    const Report report = RandomReport::design(application, shop, seed).report;
    report.setDisplayProgressDialog(false);
    const client::Sections footer = report.Areas()["RF"].Sections();
    const client::Section changed = footer.Add(), fresh = footer.Add();
    for (const client::Section& section : {changed, fresh}) section.setNewPageBefore(true);
    const client::CrossTabObject made = changed.AddCrossTabObject(0, 0);
    made.RowGroups().Add("{sales.name}");
    made.SummaryFields().Add("{sales.pieces}");

    RDReportDocument& document = documentOf(report.get());
    const auto sectionAt = [&](int32_t fromEnd) -> RDSection& {
      return *document.GetReportDefinition()->GetSection(AreaKind::Report, uint16_t(footer.Count() - fromEnd),
                                                         0, false);
    };
    auto& table = dynamic_cast<RDCrossTabObject&>(*sectionAt(2).GetObjects()[0]);
    Chance chance(seed);
    for (int look = 0; look < 4; ++look) {
      CAPTURE(look);
      changeCrossTab(document, table, chance);
      VCrossTabDescription grid;
      table.GetDefinition().Describe(grid);
      must(document.SubmitCommand(
          std::make_unique<InsertCrossTabCommand>(document, grid, sectionAt(1), Rect{})));
      const std::string words = wordsIn(report, changed), expected = wordsIn(report, fresh);
      if (!words.empty() && !expected.empty()) CHECK(words == expected);
      must(document.Undo());
    }
  });
}

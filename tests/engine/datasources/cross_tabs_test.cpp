#include "support/cross_tab.h"
#include "support/grid_text.h"
#include "support/kept_report.h"

using namespace vr;

namespace {

// One in the report's footer, and one in each country's.
void showCrossTabs(KeptReport& report) {
  report.addGroup(report.field("O.Country"));
  for (uint16_t level : {0, 1}) {
    RDAreaPair& pair = *report.definition().GetAreaPairForLevel(level);
    addCrossTab(*pair.GetArea(false).GetSections()[0], {{"O.City"}, {"O.Country"}, {"O.Amount"}});
  }
}

// What pages would show, once for each country. Whoever holds the data source keeps its records.
std::string gridsOf(KeptReport& report, DataSourceUse& source) {
  report.readRecords(source);
  auto reader = makeRef<DSRecordReader>(*source);
  std::string grids;
  for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNext()))
    for (RDReportObject* object : report.definition().GetCrossTabs()) {
      if (!reader->StartsGroup()) continue;
      Ref<DSValueGrid> grid;
      must(GetCrossTabGrid(*reader, static_cast<RDCrossTabObject&>(*object), grid));
      grids += grid ? textOf(*grid) + "\n" : "nothing\n";
    }
  return grids;
}

}  // namespace

TEST_CASE("Cross-tabs of a report that is saved with its data need no database") {
  KeptReport report;
  showCrossTabs(report);
  DataSourceUse source;
  const std::string grids = gridsOf(report, source);
  CHECK(grids.starts_with("A B C D E Total, p 2100 900 1700 500 1300 6500, "));
  CHECK(grids.ends_with("E Total, p 1300 1300, q null null, r 300 300, s 1800 1800, Total 3400 3400\n"));
  report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
    CAPTURE(form);
    DataSourceUse saved;
    CHECK(gridsOf(opened, saved) == grids);
  });
}

TEST_CASE("Saved values belong to the cross-tab that shows them, in whatever order these were inserted") {
  KeptReport report;
  for (bool header : {false, true})
    addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, header),
                {{"O.City"}, {}, {{"O.Amount", header ? vrSTCount : vrSTSum}}});
  DataSourceUse source;
  const std::string grids = gridsOf(report, source);
  const size_t second = grids.find('\n') + 1;
  KeptReport opened(report.save());
  opened.emptyDatabase();
  DataSourceUse saved;
  CHECK(gridsOf(opened, saved) == grids.substr(second) + grids.substr(0, second));
}

TEST_CASE("A report may be saved with the data of cross-tabs that are gone") {
  KeptReport report;
  showCrossTabs(report);
  DataSourceUse source;
  gridsOf(report, source);
  must(report.definition().RemoveObject(*report.definition().GetCrossTabs()[0]));
  KeptReport opened(report.save());
  opened.emptyDatabase();
  DataSourceUse saved;
  CHECK(gridsOf(opened, saved).starts_with("A Total, p 2100 2100, "));
}

#include "engine/datasources/drill_down.h"

#include "orders.h"
#include "report/sources/data_source_manager.h"

using namespace vr;

namespace {

// Countries in order: Åland, Chile, Peru.
const GroupPath kChile{1, {1}}, kTalca{2, {1, 1}};

struct DrilledOrders : Orders {
  DrilledOrders() {
    groupByCountryAndCity();
    for (uint16_t level : {0, 1, 2}) totals.push_back(&showTotal(level));
    must(load());
  }

  // Whoever reads has the group's records from then on.
  DSDrillDownDataSource& drillInto(const GroupPath& path) {
    DSDataSource::DrillDown group;
    std::unique_ptr<DSDataSourceBase> made;
    must(use->AskGroupNodeByPath(path, group));
    const DSDataSourceParameters parameters(&document(), std::move(group));
    must(DSDrillDownDataSource::Create(use.get(), parameters, made));
    auto& drillDown = static_cast<DSDrillDownDataSource&>(*made);
    must(document().GetDataSourceManager()->RegisterDataSource(std::move(made)));
    all.Set(use.get());
    use.Set(&drillDown);
    return drillDown;
  }
  std::string totalsOfFirst() {
    Ref<DSRecordReader> reader = open();
    std::string result;
    for (RDFieldDefinition* total : totals) result += text(*reader, *total) + " ";
    return result;
  }

  std::vector<RDFieldDefinition*> totals;
  DataSourceUse all;
};

}  // namespace

TEST_CASE("A drill-down shows its group's records with the report's totals") {
  const struct {
    std::vector<GroupPath> steps;
    const char *outline, *totals;
  } cases[] = {
      {{kChile}, "1(1 4)2 2(3 7)1", "76 24 14 "},
      {{kTalca}, "2(3 7)2", "76 24 10 "},
      {{kChile, kTalca}, "2(3 7)2", "76 24 10 "},
      {{{1, {2}}}, "1(2 5)1", "76 2 2 "},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    DrilledOrders orders;
    for (const GroupPath& step : c.steps) orders.drillInto(step);
    CHECK(orders.outline() == c.outline);
    CHECK(orders.totalsOfFirst() == c.totals);
  }
}

TEST_CASE_FIXTURE(DrilledOrders, "Its group's last record is the last of the data") {
  DSDrillDownDataSource& chile = drillInto(kChile);
  chile.GetParameters().GetDrillDownParameters()->recordCount = 3;
  const struct {
    uint32_t number;
    DSDataSourceBase::RecordRequest request;
    std::optional<uint32_t> found;
  } cases[] = {
      {2, {}, 2}, {3, {}, {}}, {1, {.filter = true}, {}}, {2, {.filter = true, .forward = false}, 0}};
  selectGroups("{O.City} = 'Arica' and {O.Amount} > 5 or {O.Country} <> 'Chile'");
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    DSRecordStore record;
    must(use->ReadRecord(c.number, record, c.request));
    CHECK((record.endOfData ? std::nullopt : std::optional(record.number)) == c.found);
  }

  chile.GetParameters().GetDrillDownParameters()->recordCount = 0;
  CHECK(outline() == "");
}

TEST_CASE_FIXTURE(DrilledOrders, "A drill-down finds its group again when the records were read anew") {
  DSDrillDownDataSource& chile = drillInto(kChile);
  DSDrillDownDataSource& talca = drillInto(kTalca);
  auto readAgain = [&](const std::string& change) {
    db.execute(change);
    database().setRows(rows);
    chile.GetSelf()->DiscardSavedData();
  };
  readAgain(
      "INSERT INTO o VALUES (8, 'Åland', 'Jomala', 100, '2001-04-01', 1, NULL), "
      "(9, 'Chile', 'Talca', 100, '2001-04-01', 1, NULL)");
  CHECK(outline() == "2(3 7 9)2");
  CHECK(talca.MapRecordNumber(0) == 4);
  readAgain("DELETE FROM o WHERE country = 'Chile' AND city = 'Talca'; DELETE FROM o WHERE country = 'Peru'");
  CHECK(outline() == "");
}

TEST_CASE_FIXTURE(DrilledOrders, "Without its parent a drill-down has nothing, and its users let go") {
  DSDrillDownDataSource& chile = drillInto(kChile);
  all.Set(nullptr);
  document().GetDataSourceManager()->RemoveDataSource(*chile.GetSelf());
  CHECK_FALSE(use);
  CHECK(document().GetDataSourceManager()->GetDataSourceCount() == 0);
}

/*
 * Checks a data source that shows one group's records out of a loaded report. The fixture groups
 * seven orders by country and city. drillInto() asks the source in use for a group's node,
 * registers a new source made from it and puts that one in use, so a second call drills on from
 * the first drill-down. Group paths stay those of the whole report throughout. The tests then
 * compare outlines, totals, filtered records, stored streams and exported trees.
 */
#include "engine/datasources/drill_down.h"

#include "orders.h"
#include "report/sources/data_source_manager.h"

using namespace vr;

namespace {

// Countries in order: Åland, Chile, Peru.
const GroupPath kChile{1, {1}}, kTalca{2, {1, 1}};

// The totals of levels 0, 1 and 2 are shown before load(), so that the first reading already
// covers them. The member all keeps the source that was drilled from in use after use has moved
// on, and a test that wants the parent gone has to clear it first.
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
  // Reads the totals at the record where a newly opened reader stands, without moving it. A total
  // without a value comes out as a dash, and a space follows each one.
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

// The number before a bracket is the outermost level that begins there, the one behind it the
// outermost that ends. Chile gives 1(1 4)2 2(3 7)1: its first city opens the country and its
// second closes it.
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
  // Within Chile only number 0 passes. Peru's records, which follow, pass too, so a forward search
  // from 1 that ran past the group's end would return one of them.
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

TEST_CASE_FIXTURE(DrilledOrders,
                  "A group without selected records has its own totals and path, not the next one's") {
  DSDrillDownDataSource& chile = drillInto(kChile);
  selectGroups("{O.Country} <> 'Chile'");
  // No record of Chile is selected, hence the dash for the city, yet the country's total is
  // Chile's 24 and not Peru's 2.
  CHECK(totalsOfFirst() == "76 24 - ");
  DSRecordStore behindLast;
  must(chile.ReadRecord(0, behindLast, {.filter = true}));
  GroupPath path;
  CHECK(chile.GetGroupPathOfRecord(1, behindLast.number, path));
  CHECK(path == kChile);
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
  CHECK(totalsOfFirst() == "78 25 11 ");
  // Counted in the whole report: records 6 and 8 of Åland and 1 and 4 of Arica come before Talca,
  // which therefore begins at 4.
  CHECK(talca.MapRecordNumber(0) == 4);
  // With Peru gone too, nothing follows Arica, and the place where Talca began lies behind the
  // last record.
  readAgain("DELETE FROM o WHERE country = 'Chile' AND city = 'Talca'; DELETE FROM o WHERE country = 'Peru'");
  CHECK(outline() == "");
}

TEST_CASE_FIXTURE(DrilledOrders, "Who asks a drill-down to stop without a question asks the one that reads") {
  drillInto(kChile);
  drillInto(kTalca).SetAskBeforeStop(false);
  CHECK_FALSE(use->GetAskBeforeStop());
  CHECK_FALSE(use->GetSelf()->GetAskBeforeStop());
}

TEST_CASE_FIXTURE(DrilledOrders, "Without its parent a drill-down has nothing, and its users let go") {
  DSDrillDownDataSource& chile = drillInto(kChile);
  all.Set(nullptr);
  document().GetDataSourceManager()->RemoveDataSource(*chile.GetSelf());
  CHECK_FALSE(use);
  CHECK(document().GetDataSourceManager()->GetDataSourceCount() == 0);
}

TEST_CASE_FIXTURE(DrilledOrders, "A drill-down hands on the list that it has from its file") {
  DSDataSource::DrillDown group;
  must(use->AskGroupNodeByPath(kTalca, group));
  DSDataSourceParameters parameters(&document(), std::move(group));
  std::string stored, again;
  auto writeAll = [&](QMTSLVStream& stream) -> ErrorCode {
    must(stream.BeginRecord(54, 0x701, 1));
    must(stream.WriteCompactWord(2));
    must(stream.WriteShort(0));
    must(stream.EndRecord());
    must(stream.BeginRecord(52, 0x701, 4));
    must(stream.BeginRecord(66, 0x701, 4));
    for (int none = 0; none < 3; ++none) must(stream.WriteWord(0));  // children; unused; alerts
    must(stream.EndRecord());
    must(stream.WriteWord(2));
    for (uint32_t entry : {7, 9}) must(stream.WriteDWord(entry));
    must(stream.EndRecord());
    // The drill-down's own parameters come first, then those of the source it was made from.
    // SaveTSLV() has to give back the same bytes, so the order counts.
    must(parameters.SaveTSLV(stream));
    must(use->GetParameters().SaveTSLV(stream));
    must(stream.BeginRecord(53, 0x701, 0));
    return stream.EndRecord();
  };
  must(write(stored, writeAll));

  DSDrillDownDataSource loaded(use->GetFormattedReport());
  must(read(stored, [&](QMTSLVStream& stream) { return loaded.LoadTSLV(stream, false); }));
  CHECK(loaded.GetAttachedSource() == use.get());
  must(write(again, [&](QMTSLVStream& stream) { return loaded.SaveTSLV(stream); }));
  CHECK(again == stored);
}

TEST_CASE_FIXTURE(DrilledOrders, "Viewers get the group tree, also that of a drill-down") {
  QMMemFile tree, ofDrillDown;
  const GroupPath chile = kChile;
  // Exported before drillInto(), which replaces use.
  must(use->ExportTotaller({.start = &chile}, tree));
  must(drillInto(kChile).ExportTotaller({.start = &chile}, ofDrillDown));
  const std::string bytes = tree.GetBytes();
  CHECK(bytes.find("Talca") != std::string::npos);
  CHECK(bytes.find("Lima") == std::string::npos);
  CHECK(ofDrillDown.GetBytes() == bytes);

  QMFile closed;
  // The file was never opened. The caller gets the general error, and the cause is found in the
  // current error.
  const ErrorCode failure = use->ExportTotaller({}, closed);
  CHECK(failure == error::totalsNotExported);
  CHECK(QMMakeCurrentError(failure)->HasCode(error::invalidFileHandle));
}

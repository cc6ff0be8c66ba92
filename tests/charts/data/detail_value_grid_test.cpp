/*
 * Checks the grid that gives a chart its values and conditions straight from the details of a
 * report: its limits, its sort orders, what happens when fields or conditions go, and how it is
 * saved and read. Most tests fill the grid of Details through show and by, change it, and compare
 * its text, which lists the values, then "by" and the conditions, with a star before values that
 * are not summarized. Others write records by hand to cover older and damaged forms.
 */
#include "charts/chart/chart_definition.h"
#include "charts/data/grids_report.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"

using namespace vr;

namespace {

// The base is built before the member, so definition() is ready when the grid is made from it.
struct Details : GridsReport {
  RDDetailValueGridDefinition grid{definition()};

  // Returns the summary so that a test can sort by that very object or compare pointers with it.
  RDSummaryFieldDefinition& show(const char* of, VRSummaryType operation = vrSTSum) {
    RDSummaryFieldDefinition& summary = ownSummary({&field(of), operation});
    grid.AddSummaryField(summary);
    return summary;
  }
  void by(const char* of) { grid.AddConditionOptions(RDGroupOptions(&field(of))); }
};

uint16_t numberOf(const RDDetailValueGridDefinition& grid, size_t condition) {
  return grid.GetConditionOptions(condition)->GetNumber();
}

}  // namespace

TEST_CASE("Details have up to three conditions, which are numbered after their owner") {
  Details report;
  auto& grid = report.grid;
  for (const char* field : {"Customers.Country", "Customers.Name", "Orders.Date", "Orders.Quantity"})
    report.by(field);
  // The fourth field, Quantity, is turned away without an error.
  CHECK(textOf(grid) == " by Country, Name, Date");
  CHECK_FALSE(grid.GetConditionOptions(0)->GetSpecifiedOrderFormula());
  grid.SetSerialId(7);
  // The numbers come from the serial number: 2 * 7 = 14 for the first condition and 15 for both
  // others. The order formula exists only once that number is set.
  CHECK((numberOf(grid, 0) == 14 && numberOf(grid, 1) == 15 && numberOf(grid, 2) == 15));
  CHECK(grid.GetConditionOptions(0)->GetSpecifiedOrderFormula());

  const RDGroupOptions quantity(&report.field("Orders.Quantity"));
  // Just the last of the three calls has an effect. The third condition cannot be replaced, index
  // 3 is past the end, and index 1 turns Name into Quantity.
  for (size_t i : {2, 3, 1}) grid.ReplaceConditionOptions(i, quantity);
  CHECK(textOf(grid) == " by Country, Quantity, Date");
  CHECK(numberOf(grid, 1) == 15);
  // The report's own group keeps its name and its order.
  const auto* nameField = report.country.GetGroupOptions().GetGroupNameField();
  grid.ReplaceConditionOptions(0, report.country.GetGroupOptions());
  // The grid must make a name field of its own. Sharing the report's would give that field the
  // number of the chart's condition in place of 0.
  CHECK(nameField->GetGroupNumber() == 0);
  CHECK(grid.GetConditionOptions(0)->GetGroupNameField() != nameField);

  // The call drops the conditions even though the flag was not set before. As the grid has no
  // values, its text is then empty.
  grid.SetForEachRecord(false);
  CHECK(textOf(grid).empty());
}

TEST_CASE("A field that is deleted takes its value and its place in the order along") {
  Details report;
  report.addFormula("Net", "{Orders.Amount} * 2");
  const RDSummaryFieldDefinition& net = report.show("@Net");
  report.grid.SetSummarized(0, false);
  const RDSummaryFieldDefinition& quantity = report.show("Orders.Quantity");
  for (const auto* summary : {&net, &quantity})
    report.grid.AddSortField(0,
                             std::make_unique<RDSortField>(const_cast<RDSummaryFieldDefinition*>(summary)));
  CHECK(textOf(report.grid) == "*@Net, Sum of Quantity");
  report.fields().RemoveField(report.field("@Net"));
  CHECK(textOf(report.grid) == "Sum of Quantity");
  // Both orders stood under condition 0. The one by the deleted formula goes with its value, and
  // the other still points to the same summary.
  CHECK(report.grid.GetSortFields(0).size() == 1);
  CHECK(report.grid.GetSortFields(0)[0]->GetField() == &quantity);
}

TEST_CASE("A condition keeps its own order when the one before it goes") {
  Details report;
  auto& grid = report.grid;
  grid.SetSerialId(7);
  RDSummaryFieldDefinition *amount = &report.show("Orders.Amount"),
                           *quantity = &report.show("Orders.Quantity");
  for (const char* field : {"Customers.Country", "Customers.Name", "Orders.Date"}) report.by(field);
  grid.AddSortField(0, std::make_unique<RDSortField>(amount));
  grid.AddSortField(1, std::make_unique<RDSortField>(quantity));

  // Name and Date move down one place and must take their orders along: the order by Quantity goes
  // from 1 to 0, and Date had none. The numbers are given out anew, so Name now has 14.
  grid.DeleteConditionOptions(0);
  CHECK(textOf(grid) == "Sum of Amount, Sum of Quantity by Name, Date");
  CHECK((numberOf(grid, 0) == 14 && numberOf(grid, 1) == 15));
  REQUIRE(grid.GetSortFields(0).size() == 1);
  CHECK(grid.GetSortFields(0)[0]->GetField() == quantity);
  CHECK(grid.GetSortFields(1).empty());

  // Clears the conditions together with their orders; otherwise the new condition at place 0 would
  // inherit the order by Quantity.
  grid.SetForEachRecord(false);
  report.by("Customers.Country");
  CHECK(grid.GetSortFields(0).empty());
}

TEST_CASE("Details come back from records and archives") {
  Details report;
  report.show("Orders.Amount");
  report.show("Orders.Quantity", vrSTAverage);
  report.grid.SetSummarized(1, false);
  report.by("Customers.Country");
  report.by("Customers.Name");
  report.grid.AddSortField(1,
                           std::make_unique<RDSortField>(report.grid.GetSummaryField(1), vrDescendingOrder));
  // Unlike SetForEachRecord(false), this leaves the conditions in place, as the text of the copies
  // shows.
  report.grid.SetForAllRecords(true);
  for (const auto& copy : {report.throughRecords(report.grid), report.throughArchive(report.grid)}) {
    const auto& read = static_cast<const RDDetailValueGridDefinition&>(*copy);
    CHECK(textOf(read) == "Sum of Amount, *Quantity by Country, Name");
    CHECK((read.IsForAllRecords() && !read.IsForEachRecord() && !read.IsOldForm()));
    CHECK(read.GetSortFields(0).empty());
    REQUIRE(read.GetSortFields(1).size() == 1);
    // The order has to point to the summary of the copy and not to the one in the grid that was
    // written.
    CHECK(read.GetSortFields(1)[0]->GetField() == read.GetSummaryField(1));
    CHECK(read.GetSortFields(1)[0]->GetDirection() == vrDescendingOrder);
  }
}

TEST_CASE("What older and damaged records of details say") {
  Details report;
  report.show("Orders.Amount");
  const auto writeSummary = [&](QMTSLVStream& to) {
    return report.grid.GetSummaryField(0)->SaveTSLV(to);
  };
  // Writes a grid of one value and no condition. The flags are optional, and a negative sortPlace
  // leaves the sort records out.
  auto read = [&](bool withFlags, int16_t sortPlace, std::unique_ptr<RDValueGridDefinitionBase>& grid) {
    std::string bytes;
    must(report.write(bytes, [&](QMTSLVStream& to) -> ErrorCode {
      must(to.BeginRecord(294, 0x700, 4));
      for (uint32_t count : {1, 0}) must(to.WriteDWord(count));
      if (withFlags)
        for (int16_t flag : {1, 1}) must(to.WriteShort(flag));
      must(to.EndRecord());
      must(writeSummary(to));
      if (sortPlace >= 0) {
        must(to.BeginRecord(319, 0x700, 4));
        must(to.WriteWord(1));
        must(to.WriteShort(sortPlace));
        must(to.EndRecord());
        must(RDSortField().SaveTSLV(to));
        must(to.BeginRecord(320, 0x700, 1));
        must(to.EndRecord());
      }
      must(to.BeginRecord(295, 0x700, 0));
      return to.EndRecord();
    }));
    return report.read(
        bytes, [&](QMTSLVStream& from) { return RDValueGridDefinitionBase::CreateFromStream(from, grid); });
  };
  std::unique_ptr<RDValueGridDefinitionBase> grid;
  for (bool withFlags : {false, true}) {
    // The first pass has neither flags nor an order, the second has both, with the order at place
    // 0. The old form is recognized in either case, but "for each record" comes from the flags
    // alone.
    must(read(withFlags, withFlags ? 0 : -1, grid));
    const auto& details = static_cast<const RDDetailValueGridDefinition&>(*grid);
    CHECK(textOf(details) == "Sum of Amount");
    CHECK(details.IsOldForm());
    CHECK(details.IsForEachRecord() == withFlags);
    CHECK(details.GetSortFields(0).size() == withFlags);
  }
  // Place 1 does not exist in a grid this small, so the whole read fails. The grid left over from
  // the loop is gone as well, so a caller never holds a stale one after an error.
  CHECK(read(true, 1, grid) == error::notSupported);
  CHECK_FALSE(grid);
}

TEST_CASE("A pie of several values whose record knows no \"for all records\" shows them so") {
  for (const ChartSubtype pies : {ChartSubtype::Pie, ChartSubtype::Pies}) {
    Details report;
    report.show("Orders.Amount");
    report.show("Orders.Quantity");
    report.by("Customers.Country");
    std::string record;
    must(report.write(record, [&](QMTSLVStream& to) -> ErrorCode {
      // The record ends after the two counts, for two values and one condition, and so says
      // nothing about "for all records".
      must(to.BeginRecord(294, 0x700, 4));
      for (uint32_t count : {2, 1}) must(to.WriteDWord(count));
      must(to.EndRecord());
      for (size_t i : {0, 1}) must(report.grid.GetSummaryField(i)->SaveTSLV(to));
      must(report.grid.GetConditionOptions(0)->SaveToStream(to));
      must(to.BeginRecord(295, 0x700, 0));
      return to.EndRecord();
    }));
    std::unique_ptr<RDValueGridDefinitionBase> read;
    must(report.read(
        record, [&](QMTSLVStream& from) { return RDValueGridDefinitionBase::CreateFromStream(from, read); }));
    const auto style = makeRef<RDChartStyle>(report.definition());
    style->settings.types = {ChartType::Pie, pies};
    const auto chart = makeRef<RDChartDefinition>(report.definition(), std::move(read), style);
    // Reading the grid alone cannot settle the question, as it depends on the chart type in the
    // style. A single pie shows both values for all records and drops Country; several pies keep
    // it.
    must(chart->ResolveAfterLoad());
    const auto& grid = static_cast<const RDDetailValueGridDefinition&>(*chart->GetValueGridDefinition());
    CHECK(grid.IsForAllRecords() == (pies == ChartSubtype::Pie));
    CHECK(textOf(grid) == (grid.IsForAllRecords() ? "Sum of Amount, Sum of Quantity"
                                                  : "Sum of Amount, Sum of Quantity by Country"));
  }
}

TEST_CASE("A chart of an older report gets its values, its condition and their order") {
  Details report;
  RDSummaryFieldDefinition& total = report.at(1, {&report.amount});
  // SetGroupSortField reports success as a bool, which is turned into an error code so that must
  // can stop the test.
  must(report.definition().SetGroupSortField(0, std::make_unique<RDSortField>(&total, vrDescendingOrder))
           ? ErrorCode()
           : QMSetError(error::notSupported));
  RDGroupOptions topTwo = report.country.GetGroupOptions();
  topTwo.SetTopOrBottomN(2, true);
  report.country.SetGroupCondition(topTwo);

  for (bool sorted : {true, false}) {
    RDDetailValueGridDefinition grid(report.definition());
    // The second value is either the very total that orders the report's Country group or a count
    // that plays no part in the order.
    RDFieldDefinition* values[] = {&report.field("Orders.Quantity"),
                                   sorted ? &total : &report.at(1, {&report.amount, vrSTCount})};
    grid.SetLegacyFields(values, &report.field("Customers.Country"));
    must(grid.ResolveAfterLoad());
    // Resolving turns the old fields into values and a condition once; a second call must not add
    // them again.
    must(grid.ResolveAfterLoad());  // nothing more
    CHECK(textOf(grid) == (sorted ? "Sum of Quantity, Sum of Amount by Country"
                                  : "Sum of Quantity, Count of Amount by Country"));
    // The group's order and its top two are taken over when the chart shows the total they rest
    // on. With the count, the chart has neither.
    CHECK(grid.GetSortFields(0).size() == sorted);
    CHECK(grid.GetConditionOptions(0)->GetTopOrBottomN() == (sorted ? 2 : 0));
  }
}

TEST_CASE("Whether the values are known while records are read") {
  // Each change is applied to a grid with the sum of Amount by Country. Running totals and
  // percentages are not known until print time. Groups ordered by their totals also rule out
  // gathering while reading, since their order depends on complete totals, but the values
  // themselves need no print time.
  const struct {
    const char* what;
    std::function<void(Details&)> change;
    bool known, printTime;
  } cases[] = {
      {"a sum", [](Details&) {}, true, false},
      {"a running total",
       [](Details& report) {
         RDRunningTotalFieldDefinition* total = nullptr;
         must(report.fields().GetRunningTotalField({&report.amount}, "Total", nullptr, nullptr, total));
         report.show("#Total");
       },
       false, true},
      {"a percentage",
       [](Details& report) {
         RDSummaryFieldDefinition& part = report.ownSummary({&report.amount});
         // The percentage is built on a sum and measured against the same sum.
         report.grid.AddSummaryField(report.ownSummary({&part, vrSTDPercentage, &part}));
       },
       false, true},
      {"groups in the order of their totals",
       [](Details& report) {
         report.definition().SetGroupSortField(
             0, std::make_unique<RDSortField>(&report.at(1, {&report.amount})));
       },
       false, false},
  };
  for (const auto& c : cases) {
    CAPTURE(c.what);
    Details report;
    report.show("Orders.Amount");
    report.by("Customers.Country");
    c.change(report);
    CHECK(report.grid.CanGatherDataWhileReading() == c.known);
    CHECK(report.grid.UsesPrintTimeFields() == c.printTime);
  }
}

TEST_CASE("The older format has no charts of running totals") {
  Details report;
  RDRunningTotalFieldDefinition* total = nullptr;
  must(report.fields().GetRunningTotalField({&report.amount}, "Total", nullptr, nullptr, total));
  report.show("#Total");
  std::string bytes;
  auto save = [&](QMTSLVStream& to) {
    return report.grid.SaveTSLV(to);
  };
  // The same grid is refused for the older format and then saved without error in the default one,
  // so it is the format that rules out the running total.
  CHECK(report.write(bytes, save, OlderFormat) == error::runningTotalChartNotSaved);
  CHECK_FALSE(report.write(bytes, save));
}

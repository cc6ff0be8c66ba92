// A million orders in random order as a cross-tab: countries and customers by years and months, with the sum,
// the count and the average of each cell and of all totals. Against it SQLite's GROUP BY over the four keys,
// with the same rows in memory. Also the memory that this takes beyond the records.
#include <sqlite3.h>
#include <sys/resource.h>

#include "compare.h"
#include "engine/datasources/data_source.h"
#include "engine/grids/cross_tab_description.h"
#include "engine/grids/object/cross_tab_object.h"
#include "engine/totals/totaller.h"
#include "engine/value_grids/cross_tab_grid.h"
#include "framework/base/date.h"
#include "report/bands/layout_edits.h"
#include "support/read_report.h"
#include "support/sqlite_rows.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// 1827 days are the five years from 2000 to 2004, with the leap days of 2000 and 2004.
constexpr uint32_t kOrders = 1'000'000, kCountries = 50, kCustomers = 2'000, kDays = 5 * 365 + 2;

// Both sides make their orders of these numbers.
constexpr char kNumbers[] =
    "WITH RECURSIVE numbers(i) AS (VALUES (0) UNION ALL SELECT i + 1 FROM numbers WHERE i < 999999), "
    "orders(customer, day, cents) AS (SELECT i * 2654435761 % 4294967296 % 2000, "
    "i * 2654435761 % 4294967296 / 2000 % 1827, i * 40503 % 100000 FROM numbers) ";
struct Order {
  uint32_t customer, day, cents;
  // Repeats the arithmetic of kNumbers in 64 bits, where the product can't overflow; a change to
  // one must be made to the other. Order 1: random is 2,654,435,761, so the customer is 1761, the
  // day is 1,327,217 modulo 1827 = 815, and the amount is 40,503 cents.
  explicit Order(uint64_t i) {
    const uint64_t random = i * 2654435761 % 4294967296;
    customer = uint32_t(random % kCustomers);
    day = uint32_t(random / kCustomers % kDays);
    cents = uint32_t(i * 40503 % 100000);
  }
};

// What the two sides must agree on. The sums are whole cents and stay below 100 billion, which a
// double holds exactly, so they can be compared with == whatever the order of adding.
struct Outcome {
  uint32_t cells = 0;
  double cents = 0;
  bool operator==(const Outcome&) const = default;
};

// Countries and customers by years and months, in the report's footer.
struct OrderReport : TestReport {
  OrderReport() {
    // Describes the columns but gives no rows: Totals makes the records itself and hands them to
    // the totaller.
    database().setColumns(makeRows({{"Orders", "Country", FieldType::String, 11},
                                    {"Orders", "Customer", FieldType::String, 17},
                                    {"Orders", "Day", FieldType::Date, 4},
                                    {"Orders", "Amount", FieldType::Currency, 8}},
                                   {}));
    RDSection& footer = *definition().GetAreaPairForLevel(0)->GetArea(false).GetSections()[0];
    std::unique_ptr<RDCrossTabObject> made = RDCrossTabObject::CreateDefault(footer);
    RDCrossTabDefinition& grid = made->GetDefinition();
    // Adds each group behind the last one of its axis, so the order of the calls is the nesting:
    // countries hold customers, and years hold months.
    auto addGroup = [&](Axis axis, const char* name, DatePeriod condition = {}) {
      vr::must(grid.InsertGroup(axis, grid.GetCount(axis), RDGroupOptions(&field(name), int32_t(condition)),
                                name));
    };
    addGroup(Axis::Rows, "Orders.Country");
    addGroup(Axis::Rows, "Orders.Customer");
    addGroup(Axis::Columns, "Orders.Day", DatePeriod::Year);
    addGroup(Axis::Columns, "Orders.Day", DatePeriod::Month);
    // The sum must stay first, as outcomeOf() reads summary field 0.
    for (VRSummaryType operation : {vrSTSum, vrSTCount, vrSTAverage})
      vr::must(grid.InsertSummarizedField(grid.GetSummaryCount(), {&field("Orders.Amount"), operation}));
    // Kept before the move, which leaves made empty. The object then belongs to the report, and
    // this pointer still reaches it.
    crossTab = made.get();
    InsertObject(definition(), std::move(made), footer, crossTab->GetFullRect());
    // Fills use, so source() can be called only after this.
    vr::must(readReport(document(), use));
  }
  DSDataSource& source() { return static_cast<DSDataSource&>(*use); }

  RDCrossTabObject* crossTab;
  DataSourceUse use;
};

class Totals {
 public:
  Totals() : record_(&report_.source()) {
    const int32_t firstDay = QMDateToDayNumber(2000, 1, 1);
    record_.record.resize(report_.source().GetLayoutNumbers().recordLength);
    // Room for all the records at once. Growing step by step would hold old and new copies
    // together and raise the peak before it is first read, which would hide what the totals take.
    records_.reserve(record_.record.size() * kOrders);
    // One record is filled anew for each order, and its bytes are appended to the others.
    for (uint32_t i = 0; i < kOrders; ++i) {
      const Order order(i);
      const int32_t day = firstDay + int32_t(order.day);
      const double cents = order.cents;
      set("Country", ("Country " + std::to_string(order.customer % kCountries)).c_str());
      set("Customer", ("Customer " + std::to_string(order.customer)).c_str());
      set("Day", &day);
      set("Amount", &cents);
      records_.insert(records_.end(), record_.record.begin(), record_.record.end());
    }
  }

  // From the records to the finished value grid.
  Ref<DSCrossTabGrid> run() {
    // Made afresh in each run, so the totals of one round don't add to those of the next.
    Ref<DSTotallerInfo> info;
    DSTotaller::Slot totaller;
    vr::must(DSTotallerInfo::Create(info, report_.source().GetFormattedReport()));
    vr::must(DSTotaller::Create(totaller, *info, false, report_.source()));
    // The records lie end to end, so each step is one record length. AddRecord takes a record
    // store, so the bytes are copied into the shared one first.
    for (size_t at = 0, size = record_.record.size(); at < records_.size(); at += size) {
      std::memcpy(record_.record.data(), &records_[at], size);
      vr::must(totaller->AddRecord(record_));
    }
    // After the last record and before the subtotal is looked up.
    vr::must(totaller->FinishTotals());

    SubtotalHandle whole;
    Ref<DSCrossTabGrid> grid;
    // The empty key asks for the subtotal of the whole report, where the cross-tab in the report
    // footer belongs.
    vr::must(totaller->FindSubtotal({}, whole));
    vr::must(whole->GetCrossTab(*info->FindCrossTabTotallerInfo(*report_.crossTab), grid));
    return grid;
  }

  Outcome outcomeOf(const DSCrossTabGrid& grid) const {
    Outcome outcome;
    const RDFieldDefinition& sum = *report_.crossTab->GetDefinition().GetSummaryField(0);
    for (uint32_t row = 0; row < grid.GetCount(Axis::Rows); ++row)
      for (const auto& cell : grid.GetNode(Axis::Rows, row).GetCells()) {
        // Level 2 on both axes is a customer in a month. Cells of lower levels are totals of
        // these, and adding them would count the same cents again.
        if (cell->GetRowNode().GetLevel() != 2 || cell->GetColumnNode().GetLevel() != 2) continue;
        const void* cents;
        vr::must(cell->GetValue(sum, cents));
        ++outcome.cells;
        outcome.cents += valueAs<double>(cents);
      }
    return outcome;
  }

 private:
  void set(const char* column, const void* value) {
    vr::must(record_.SetFieldText(report_.field(std::string("Orders.") + column), value));
  }

  // The order matters: record_ is built from the report's source, so report_ must be initialized
  // first.
  OrderReport report_;
  DSRecordStore record_;
  RecordBytes records_;
};

// Counts one cell for each row of the result. The count and the average aren't read, but SQLite
// has to compute them as our side does.
Outcome bySqlite(SqliteDatabase& db) {
  Outcome outcome;
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(db.handle(),
                     "SELECT sum(cents), count(cents), avg(cents) FROM sales "
                     "GROUP BY country, customer, year, month",
                     -1, &statement, nullptr);
  for (; sqlite3_step(statement) == SQLITE_ROW; ++outcome.cells)
    outcome.cents += sqlite3_column_double(statement, 0);
  sqlite3_finalize(statement);
  return outcome;
}

// Linux gives the peak in kilobytes. It never falls, so a difference shows only what goes beyond
// all earlier use.
long peakMegabytes() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss / 1024;
}

}  // namespace

int main() {
  Totals totals;
  // Read when the records exist but before the first run, so they aren't counted. SQLite's table
  // comes later for the same reason.
  const long before = peakMegabytes();
  const Outcome ours = totals.outcomeOf(*totals.run());
  // At least 1, so that an unchanged peak doesn't divide by zero. The ratio is the limit over the
  // use: 25 MB would give 2.00.
  const long more = std::max(peakMegabytes() - before, 1L);
  printf("bench cross_tab_memory ratio %.2f (ours %ld MB beyond the records, limit 50 MB)\n",
         50. / double(more), more);

  SqliteDatabase db;
  db.execute(std::string("PRAGMA temp_store = MEMORY; CREATE TABLE sales AS ") + kNumbers +
             "SELECT 'Country ' || customer % 50 AS country, 'Customer ' || customer AS customer, "
             "strftime('%Y', '2000-01-01', day || ' days') AS year, "
             "strftime('%m', '2000-01-01', day || ' days') AS month, cents FROM orders");
  // Checked once before the timing, as the timed runs throw their results away.
  if (ours != bySqlite(db)) {
    puts("cross_tab: the results differ");
    return 1;
  }
  // Only now, so that the memory figure above was taken with the allocator's usual settings.
  keepFreedMemory();
  compare(
      "cross_tab", "SQLite", [&] { totals.run(); }, [&] { bySqlite(db); });
}

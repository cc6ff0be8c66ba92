// Counts, sums and averages of orders in random order: for the report, each country and each customer,
// against SQLite's GROUP BY over the same rows in memory. A plain loop over the same records is the limit.
// Before that, the memory that a million groups take when their totals are spilled.
#include <sqlite3.h>
#include <sys/resource.h>

#include <cstdio>
#include <ctime>
#include <random>

#include "engine/datasources/data_source.h"
#include "engine/totals/totaller.h"
#include "report/bands/layout_edits.h"
#include "report/objects/field_object.h"
#include "support/read_report.h"
#include "support/sqlite_rows.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// The country follows from the customer, as customer 123 is in "Country 23". Grouping by both
// therefore gives one group for each customer that occurs, at most 10,000.
constexpr uint32_t kCountries = 50, kCustomers = 10'000;

struct Order {
  uint32_t customer, cents;
};
std::string countryOf(Order order) {
  return "Country " + std::to_string(order.customer % kCountries);
}
std::string customerOf(Order order) {
  return "Customer " + std::to_string(order.customer);
}

// Counts the processor time of the process, not the time on the clock.
template <class Work>
double seconds(Work work) {
  const std::clock_t start = std::clock();
  work();
  return double(std::clock() - start) / CLOCKS_PER_SEC;
}

struct Outcome {
  double seconds = 0, cents = 0;
  uint32_t groups = 0;
};

// Only the query is timed, not the filling of the table. The sums of the groups are added up to
// the total of the report, for the check in `main`.
Outcome bySqlite(const std::vector<Order>& orders) {
  SqliteDatabase db;
  db.execute(
      "PRAGMA temp_store = MEMORY; CREATE TABLE orders (country TEXT, customer TEXT, cents INTEGER); BEGIN");
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(db.handle(), "INSERT INTO orders VALUES (?, ?, ?)", -1, &statement, nullptr);
  for (Order order : orders) {
    // The text is a temporary that ends with this statement, so SQLite has to take a copy.
    sqlite3_bind_text(statement, 1, countryOf(order).c_str(), -1, SQLITE_TRANSIENT);
    sqlite3_bind_text(statement, 2, customerOf(order).c_str(), -1, SQLITE_TRANSIENT);
    sqlite3_bind_int64(statement, 3, order.cents);
    sqlite3_step(statement);
    sqlite3_reset(statement);
  }
  sqlite3_finalize(statement);
  db.execute("COMMIT");

  Outcome outcome;
  outcome.seconds = seconds([&] {
    sqlite3_prepare_v2(db.handle(),
                       "SELECT count(cents), sum(cents), avg(cents) FROM orders GROUP BY country, customer",
                       -1, &statement, nullptr);
    for (; sqlite3_step(statement) == SQLITE_ROW; ++outcome.groups)
      outcome.cents += sqlite3_column_double(statement, 1);
    sqlite3_finalize(statement);
  });
  return outcome;
}

// Groups by country and customer, with a sum, a count and an average for each and for the report.
struct OrderReport : TestReport {
  OrderReport() {
    // Gives the columns only; `fill` makes the records. The lengths leave room for the longest
    // texts and a zero: "Country 49" needs 11 bytes, and "Customer 0999999" in `peakWithGroups`
    // needs 17.
    const MemoryRows noRows = makeRows({{"Orders", "Country", FieldType::String, 11},
                                        {"Orders", "Customer", FieldType::String, 17},
                                        {"Orders", "Amount", FieldType::Currency, 8}},
                                       {});
    database().setColumns(noRows);
    // The order of these calls sets the levels: country is 1 and customer 2, while level 0 is the
    // whole report.
    addGroup(field("Orders.Country"));
    addGroup(field("Orders.Customer"));
    // Level 0 and the sum come first, so `summaries[0]` is the sum of the report, which
    // `byTotaller` reads. Another order here would need another index there.
    for (uint16_t level : {0, 1, 2})
      for (VRSummaryType operation : {vrSTSum, vrSTCount, vrSTAverage})
        summaries.push_back(&show(summary(amount(), level, operation)));
    // Comes last, so that what is read includes the groups and summaries. It fills `use`, without
    // which `source()` must not be called.
    must(readReport(document(), use));
  }
  RDFieldDefinition& amount() { return field("Orders.Amount"); }
  DSDataSource& source() { return static_cast<DSDataSource&>(*use); }
  // Answers its argument, so that a new summary can be placed in the details and kept in
  // `summaries` at once.
  RDFieldDefinition& show(RDFieldDefinition& shown) {
    InsertObject(definition(), std::make_unique<RDFieldObject>(&details(), &shown, nullptr), details(),
                 {0, 0, 900, 200});
    return shown;
  }
  // The amount is handed over in cents and not in units, so the totals are whole numbers of cents
  // as in SQLite's table.
  void fill(DSRecordStore& record, const std::string& country, const std::string& customer, double cents) {
    record.record.resize(source().GetLayoutNumbers().recordLength);
    must(record.SetFieldText(field("Orders.Country"), country.c_str()));
    must(record.SetFieldText(field("Orders.Customer"), customer.c_str()));
    must(record.SetFieldText(amount(), &cents));
  }

  std::vector<RDFieldDefinition*> summaries;
  DataSourceUse use;
};

// Makes all records before the measurement, then times two passes over them: a plain sum, whose
// time goes into `limit`, and the totaller.
Outcome byTotaller(const std::vector<Order>& orders, double& limit) {
  OrderReport report;
  DSDataSource& source = report.source();
  DSRecordStore record(&source);
  RecordBytes all;
  for (Order order : orders) {
    report.fill(record, countryOf(order), customerOf(order), order.cents);
    // Waits for the first record, because only `fill` gives it its length. All records have the
    // same length, so the bytes need no index.
    if (all.empty()) all.reserve(record.record.size() * orders.size());
    all.insert(all.end(), record.record.begin(), record.record.end());
  }
  // Copies each record into the same `record` before the visit. Both passes pay for this copy, so
  // they differ only in what they do with the record.
  auto forEachRecord = [&, size = record.record.size()](auto visit) {
    for (size_t at = 0; at < all.size(); at += size) {
      std::memcpy(record.record.data(), &all[at], size);
      visit();
    }
  };

  ValueDescription where;
  must(source.DescribeValue(report.amount(), where));
  // Volatile, so that the compiler can neither drop the loop nor join its additions.
  volatile double sum = 0;
  limit = seconds(
      [&] { forEachRecord([&] { sum = sum + valueAs<double>(&record.record[where.place.offset]); }); });

  Outcome outcome;
  outcome.seconds = seconds([&] {
    // Setting up the totaller and looking up the result count as part of its time.
    Ref<DSTotallerInfo> info;
    DSTotaller::Slot totaller;
    must(DSTotallerInfo::Create(info, source.GetFormattedReport()));
    // Passes false because these records come in random order; `peakWithGroups`, whose records
    // come group by group, passes true.
    must(DSTotaller::Create(totaller, *info, false, source));
    forEachRecord([&] { must(totaller->AddRecord(record)); });
    must(totaller->FinishTotals());
    SubtotalHandle whole;
    const DSSummaryArray* results;
    const void* cents = nullptr;
    // The empty key names no group and so finds the subtotal of the whole report.
    must(totaller->FindSubtotal({}, whole));
    must(whole->GetSummaries(results));
    must(results->GetResultBytes(*report.summaries[0], cents));
    // Read while `whole` still exists, since `cents` only points to the result.
    outcome.cents = valueAs<double>(cents);
    // Level 2 is the customers, whose number must equal the rows of SQLite's query.
    outcome.groups = totaller->GetGroupCount(2);
  });
  return outcome;
}

// Orders that arrive in the order of their groups need not stay in memory. Answers the process's peak in MB.
long peakWithGroups(uint32_t customers) {
  OrderReport report;
  DSDataSource& source = report.source();
  Ref<DSTotallerInfo> info;
  DSTotaller::Slot totaller;
  must(DSTotallerInfo::Create(info, source.GetFormattedReport()));
  must(DSTotaller::Create(totaller, *info, true, source));
  DSRecordStore record(&source);
  // Room for "Customer ", seven digits and the zero. The leading zeros make the order of the texts
  // that of the numbers, so the groups arrive sorted.
  char customer[17];
  for (uint32_t i = 0; i < 2 * customers; ++i) {
    // Each customer gets two records in a row: 0 and 1 go to "Customer 0000000", 2 and 3 to the
    // next.
    snprintf(customer, sizeof customer, "Customer %07u", i / 2);
    report.fill(record, "Country", customer, i);
    must(totaller->AddRecord(record));
  }
  must(totaller->FinishTotals());
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss / 1024;
}

}  // namespace

int main() {
  constexpr long kMostMegabytes = 100;
  // Has to run first: the peak belongs to the whole process and never falls, so the vectors of
  // orders below would raise it.
  const long megabytes = peakWithGroups(1'000'000);
  printf("bench totals_spilled_memory ratio %.2f (ours %ld MB for a million groups, limit %ld MB)\n",
         double(kMostMegabytes) / double(megabytes), megabytes, kMostMegabytes);
  for (int millions : {1, 10}) {
    std::mt19937 random(1);
    std::vector<Order> orders(size_t(millions) * 1'000'000);
    for (Order& order : orders) order = {uint32_t(random() % kCustomers), uint32_t(random() % 100'000)};

    double limit = 0;
    // `limit` is filled by the first call. Both sides get the same orders.
    const Outcome ours = byTotaller(orders, limit), peer = bySqlite(orders);
    // Exact comparison of doubles is right here: the totals are whole cents, at most about 10^12
    // for 10 million orders, and doubles hold whole numbers exactly up to 2^53.
    if (ours.cents != peer.cents || ours.groups != peer.groups) {
      puts("totals: the results differ");
      return 1;
    }
    printf("bench totals_%dm ratio %.2f (ours %.3f s, SQLite %.3f s)\n", millions,
           peer.seconds / ours.seconds, ours.seconds, peer.seconds);
    // Here the ratio is the share of our time that the bare loop over the records needs.
    printf("bench totals_%dm_limit ratio %.2f (ours %.3f s, plain loop %.3f s)\n", millions,
           limit / ours.seconds, ours.seconds, limit);
  }
}

// A report reads orders joined to their customers from a SQLite file: selected, totalled at three levels,
// sorted, and walked once from the first record to the last. The peer is SQLite alone on the same file: the
// join in that order, and a GROUP BY for each level. The limit is the bare join, with every column fetched.
//
//   bench_reading [ORDERS]     1,000,000 unless given; with 10,000,000 it also tells the peak of the memory
#include <sqlite3.h>
#include <sys/resource.h>

#include "report/bands/layout_edits.h"
#include "report/definition/sort_field.h"
#include "report/objects/field_object.h"
#include "shop_orders.h"
#include "support/linked_tables.h"
#include "support/read_report.h"
#include "support/sqlite_rows.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Times a whole report, from reading to the walk over its records, against the SQL statements that
// do the same work. ShopReport builds the definition once: tables, shown fields, groups, sort,
// totals and selection. Each call of walk() then reads the report anew and returns the amounts in
// cents, which compareSums sets against the total of sumOfRows. Selection and order are written
// twice, as report settings and as SQL, and have to be changed together.
constexpr const char* kColumns[] = {"orders.id",      "orders.placed",  "orders.amount",    "orders.quantity",
                                    "orders.shipped", "customers.name", "customers.country"};
constexpr char kJoin[] =
    "SELECT o.id, o.placed, o.quantity, o.shipped, c.name, c.country, o.amount"
    " FROM orders o JOIN customers c ON o.customer = c.id WHERE o.quantity > 1";

struct ShopReport : TestReport {
  explicit ShopReport(const DBServerLogOn& logOn) {
    database().setTables({});
    tables.emplace(definition().GetDatabaseDefinition());
    tables->addServerTable("orders", logOn);
    tables->addServerTable("customers", logOn);
    tables->link({"orders.customer", "customers.id"});
    for (const char* column : kColumns) show(field(column), details());
    // Country goes before name, so names are grouped within their country. With the sort by
    // orders.placed this matches the peer's ORDER BY country, name, placed.
    addGroup(field("customers.country"));
    addGroup(field("customers.name"));
    definition().SetRecordSortField(0, std::make_unique<RDSortField>(&field("orders.placed")));
    // Two groups give three levels of totals, for which the peer runs three sums. Each total goes
    // into the first section of its level's footer.
    for (uint16_t level : {0, 1, 2})
      show(summary(field("orders.amount"), level),
           *definition().GetAreaPairForLevel(level)->GetFooterArea().GetSections()[0]);
    // Has to choose the same rows as the WHERE in kJoin, or the sums of the two sides differ.
    QMThrowError(definition().SetSelectionFormula(*definition().GetRecordSelectionFormula(),
                                                  "{orders.quantity} > 1", FLSyntax::Vantrel));
  }
  // All objects get the same rectangle and lie on top of each other; walk() asks for values and
  // draws no page, so their places do not matter.
  void show(RDFieldDefinition& shown, RDSection& section) {
    InsertObject(definition(), std::make_unique<RDFieldObject>(&section, &shown, nullptr), section,
                 {0, 0, 900, 200});
  }

  double walk() {
    // Declared before the reader, so that it is destroyed after it.
    DataSourceUse source;
    QMThrowError(readReport(document(), source));
    auto reader = makeRef<DSRecordReader>(*source);
    QMThrowError(reader->Open({}));
    double cents = 0;
    RDFieldDefinition& amount = field("orders.amount");
    // The end is tested before the first value is taken, so a selection without rows gives 0.
    for (; !reader->IsEndOfData(); QMThrowError(reader->ReadNextForPage())) {
      Ref<DSDataValue> value;
      const void* bytes = nullptr;
      QMThrowError(reader->GetValue(amount, RecordSlot::Current, value));
      QMThrowError(value->GetValuePtr(bytes));
      cents += valueAs<double>(bytes);
    }
    return cents;
  }

  // Optional, so that the constructor's body can empty the database's tables before LinkedTables
  // is built on the definition.
  std::optional<LinkedTables> tables;
};

volatile size_t fetched;  // It keeps the peer's values from being optimised away.

double sumOfRows(sqlite3* database, const std::string& text) {
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(database, text.c_str(), -1, &statement, nullptr);
  // The last column is the one summed, which is why kJoin puts the amount at the end. A statement
  // with a single column, such as the sums by group, has last = 0 and skips the inner loop.
  const int last = sqlite3_column_count(statement) - 1;
  double cents = 0;
  while (sqlite3_step(statement) == SQLITE_ROW) {
    for (int column = 0; column < last; column++) {
      // The type is asked before the value is fetched, since SQLite leaves it undefined after a
      // conversion.
      const bool isText = sqlite3_column_type(statement, column) == SQLITE_TEXT;
      fetched = isText ? sqlite3_column_text(statement, column)[0] : sqlite3_column_int64(statement, column);
    }
    cents += sqlite3_column_double(statement, last) * 100;
  }
  sqlite3_finalize(statement);
  return cents;
}

}  // namespace

int main(int argc, char** argv) {
  const int orders = argc > 1 ? std::atoi(argv[1]) : 1'000'000;
  return measureInFolder("bench_reading", [&](const TestFolder& folder) {
    SqliteDatabase file(folder / "shop.db");
    file.execute(shopTables(orders, kSqliteDay));
    ShopReport report(sqliteLogOn(folder / "shop.db"));
    auto ours = [&] {
      return report.walk();
    };
    compareSums("reading", "sqlite3", ours, [&] {
      const std::string sums = "SELECT sum(amount) FROM (" + std::string(kJoin) + ")";
      // The totals are computed for their cost alone; their results are dropped, and the sorted
      // join gives the sum that is compared.
      for (const char* groups : {"", " GROUP BY country", " GROUP BY country, name"})
        sumOfRows(file.handle(), sums + groups);
      return sumOfRows(file.handle(), kJoin + std::string(" ORDER BY country, name, placed"));
    });
    compareSums("reading_limit", "a bare join", ours, [&] { return sumOfRows(file.handle(), kJoin); });
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives ru_maxrss in kilobytes. It is the peak of the whole process, so filling the
    // tables and running the peer count too.
    printf("  %d orders, %ld MB\n", orders, usage.ru_maxrss / 1024);
  });
}

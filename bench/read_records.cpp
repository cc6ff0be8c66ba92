// Orders joined to their customers, seven mixed columns, through DBDatabaseDefinition. The peers run the same
// statement and fetch every value: a bare sqlite3_step loop, a libpq cursor loop that parses its texts, and
// shapelib's loop over the same xBase file.
//
//   bench_read_records [ORDERS]     1,000,000 unless given
#include <libpq-fe.h>
#include <shapefil.h>
#include <sqlite3.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "framework/base/date.h"
#include "shop_orders.h"
#include "support/folder.h"
#include "support/linked_tables.h"
#include "support/postgres_server.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

// Times full reads of the same orders from a SQLite file, a PostgreSQL server and xBase files, our
// read against a peer each time. Each measure function first writes its data, then builds a
// LinkedTables over it, and hands compareSums two callables that return the total of the amounts
// in cents. Our side goes through sumOfOurRead, which also raises mostBytesOfARead, printed once
// at the end of main. The SQL peers find values by column number, so the order of the columns here
// is tied to the indices in their loops.
constexpr char kStatement[] =
    "SELECT orders.id, orders.placed, orders.amount, orders.quantity, orders.shipped, customers.name,"
    " customers.country FROM orders JOIN customers ON orders.customer = customers.id";
constexpr char kJoinedColumns[] =
    "orders.id orders.placed orders.amount orders.quantity orders.shipped customers.name customers.country";
constexpr char kOrderColumns[] =
    "orders.id orders.placed orders.amount orders.quantity orders.shipped orders.status orders.customer";

// glibc counts large blocks that it maps on their own in hblkhd and the other blocks in use in
// uordblks, so a large buffer would be missing from either figure alone.
size_t allocatedBytes() {
  const auto heap = mallinfo2();
  return heap.uordblks + heap.hblkhd;
}
size_t mostBytesOfARead = 0;

// Walks the records once and adds up the amounts. Our value already is in cents, where the peers
// multiply theirs by 100. One buffer is refilled for each record.
double sumOfOurRead(LinkedTables& tables) {
  constexpr uint32_t kRecordsBetweenLooks = 1 << 16;
  // Taken before PrepareRead, so that what preparing allocates, and the record buffer too, count
  // as memory of the read.
  const size_t bytesBefore = allocatedBytes();
  DBDatabaseDefinition& database = tables.definition;
  QMThrowError(database.PrepareRead());
  DBFieldPosition amount;
  QMThrowError(database.GetReadFieldPosition(tables.field("orders.amount"), amount));
  std::vector<std::byte> record(database.GetRecordSize());
  double cents = 0;
  for (uint32_t count = 0;; count++) {
    bool got = false;
    if (auto e = database.ReadNextRecord(record, got)) QMThrowError(e);
    if (!got) break;
    cents += valueAs<double>(&record[amount.offset]);
    // The heap is looked at for record 0 and then after every 65,536 records, which makes 16 looks
    // in 1,000,000. The inner max gives 0 when the heap has shrunk below bytesBefore; the unsigned
    // subtraction would otherwise wrap to a huge number.
    if (count % kRecordsBetweenLooks == 0)
      mostBytesOfARead = std::max(mostBytesOfARead, std::max(allocatedBytes(), bytesBefore) - bytesBefore);
  }
  database.EndRead();
  return cents;
}

// The link has to express the same join as kStatement, and the columns the same seven values, or
// the two sides would not do equal work.
struct ServerOrders : LinkedTables {
  explicit ServerOrders(const DBServerLogOn& logOn) {
    addServerTable("orders", logOn);
    addServerTable("customers", logOn);
    link({"orders.customer", "customers.id"});
    use(kJoinedColumns);
  }
};

struct XBaseOrders : LinkedTables {
  XBaseOrders(const TestFolder& folder, const char* columns) {
    addFile("orders", folder / "orders.dbf");
    addFile("customers", folder / "customers.dbf");
    link({"orders.customer", "customers.id"});
    use(columns);
  }
};

volatile size_t fetched;  // It keeps the peers' values from being optimised away.

void measureSqlite(const TestFolder& folder, int orders) {
  SqliteDatabase file(folder / "shop.db");
  file.execute(shopTables(orders, kSqliteDay));
  // Preparing and finalizing belong to each run of the peer, as PrepareRead and EndRead belong to
  // each run of ours.
  const auto peer = [&] {
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(file.handle(), kStatement, -1, &statement, nullptr);
    double cents = 0;
    while (sqlite3_step(statement) == SQLITE_ROW) {
      size_t sum = 0;
      // Columns 0, 3 and 4 are fetched as whole numbers and 1, 5 and 6 as texts; column 2, the
      // amount, is read apart for the total.
      for (int column : {0, 3, 4}) sum += sqlite3_column_int64(statement, column);
      for (int column : {1, 5, 6})
        sum += sqlite3_column_text(statement, column)[0] + sqlite3_column_bytes(statement, column);
      cents += sqlite3_column_double(statement, 2) * 100;
      fetched = sum;
    }
    sqlite3_finalize(statement);
    return cents;
  };
  ServerOrders ours(sqliteLogOn(folder / "shop.db"));
  compareSums(
      "read_records_sqlite", "sqlite3", [&] { return sumOfOurRead(ours); }, peer);
}

// For "2005-02-14" the three calls start at characters 0, 5 and 8 and give 2005, 2 and 14: atoi
// stops at a hyphen and takes "02" as decimal.
int32_t parseIsoDate(const char* text) {
  return QMDateToDayNumber(std::atoi(text), std::atoi(text + 5), std::atoi(text + 8));
}

void measurePostgres(int orders) {
  const PostgresDatabase shop;
  shop.execute(shopTables(orders, kPostgresDay));
  shop.registerDataSource("Shop");
  PGconn* connection = PQconnectdb(shop.connectionText().c_str());
  const auto peer = [&] {
    // A cursor declared this way lives only within a transaction, hence the BEGIN in the same
    // string.
    PQclear(PQexec(connection, ("BEGIN; DECLARE c NO SCROLL CURSOR FOR " + std::string(kStatement)).c_str()));
    double cents = 0;
    for (int count = 1; count > 0;) {
      PGresult* batch = PQexec(connection, "FETCH 10000 FROM c");
      // A batch without rows ends the loop: 1,000,000 orders take 100 full batches and an empty
      // one. A failed FETCH has no rows either, so it ends the loop as well.
      count = PQntuples(batch);
      for (int row = 0; row < count; row++) {
        const auto text = [&](int column) {
          return PQgetvalue(batch, row, column);
        };
        // The values arrive as text, a boolean as t or f. The pointers belong to the batch, so
        // everything is parsed before PQclear.
        fetched = std::atoi(text(0)) + parseIsoDate(text(1)) + std::atoi(text(3)) + (text(4)[0] == 't') +
                  std::strlen(text(5)) + std::strlen(text(6));
        cents += std::strtod(text(2), nullptr) * 100;
      }
      PQclear(batch);
    }
    // Closes the cursor with its transaction, so that the next run can declare c again.
    PQclear(PQexec(connection, "COMMIT"));
    return cents;
  };
  ServerOrders ours(postgresLogOn("Shop"));
  compareSums(
      "read_records_postgres", "libpq", [&] { return sumOfOurRead(ours); }, peer);
  PQfinish(connection);
}

void writeXBaseFiles(const TestFolder& folder, int orders) {
  DBFHandle file = DBFCreate((folder / "customers.dbf").c_str());
  DBFAddField(file, "ID", FTInteger, 9, 0);
  DBFAddField(file, "NAME", FTString, 30, 0);
  DBFAddField(file, "COUNTRY", FTString, 20, 0);
  for (int row = 0; row < kCustomers; row++) {
    DBFWriteIntegerAttribute(file, row, 0, row + 1);
    DBFWriteStringAttribute(file, row, 1, ("Customer " + std::to_string(row + 1)).c_str());
    DBFWriteStringAttribute(file, row, 2, ("Country " + std::to_string(row % 50)).c_str());
  }
  DBFClose(file);

  file = DBFCreate((folder / "orders.dbf").c_str());
  DBFAddField(file, "ID", FTInteger, 9, 0);
  DBFAddField(file, "CUSTOMER", FTInteger, 9, 0);
  DBFAddNativeFieldType(file, "PLACED", 'D', 8, 0);
  DBFAddField(file, "AMOUNT", FTDouble, 10, 2);
  DBFAddField(file, "QUANTITY", FTInteger, 4, 0);
  DBFAddField(file, "SHIPPED", FTLogical, 1, 0);
  DBFAddField(file, "STATUS", FTString, 10, 0);
  for (int row = 0; row < orders; row++) {
    DBFWriteIntegerAttribute(file, row, 0, row + 1);
    // From row 271,182 on the product exceeds a 32-bit int, so it is taken in 64 bits. The + 1
    // gives ids from 1 to kCustomers, as customers.dbf has them, so each order finds its customer.
    DBFWriteIntegerAttribute(file, row, 1, int(row * int64_t(7919) % kCustomers + 1));
    // Year, month and day are added in their decimal places. Row 13 gives 20000101 + 50000 + 100 +
    // 13 = 20050214; the day stays at 28 or below, which every month has.
    DBFWriteIntegerAttribute(file, row, 2, 20000101 + row % 8 * 10000 + row % 12 * 100 + row % 28);
    DBFWriteDoubleAttribute(file, row, 3, row % 100000 / 100.0);
    DBFWriteIntegerAttribute(file, row, 4, row % 20);
    DBFWriteLogicalAttribute(file, row, 5, row % 3 ? 'F' : 'T');
    DBFWriteStringAttribute(file, row, 6, "open");
  }
  DBFClose(file);
}

void measureXBase(const TestFolder& folder, int orders) {
  writeXBaseFiles(folder, orders);
  const auto peer = [&] {
    DBFHandle file = DBFOpen((folder / "orders.dbf").c_str(), "rb");
    double cents = 0;
    for (int row = 0, count = DBFGetRecordCount(file); row < count; row++) {
      size_t sum = 0;
      // Field numbers follow the order in writeXBaseFiles. Field 2, the date, is read as one
      // number of eight digits.
      for (int column : {0, 1, 2, 4}) sum += DBFReadIntegerAttribute(file, row, column);
      cents += DBFReadDoubleAttribute(file, row, 3) * 100;
      sum += DBFReadLogicalAttribute(file, row, 5)[0];
      fetched = sum + std::strlen(DBFReadStringAttribute(file, row, 6));
    }
    DBFClose(file);
    return cents;
  };
  // Both objects link the two files, but unlinked asks for no column of customers. It is measured
  // against shapelib first and then serves as the peer of linked, which shows what the link costs.
  XBaseOrders unlinked(folder, kOrderColumns), linked(folder, kJoinedColumns);
  const auto alone = [&] {
    return sumOfOurRead(unlinked);
  };
  compareSums("read_records_xbase", "shapelib", alone, peer);
  // The linked file may double the time: that is a ratio of 0.5.
  compareSums(
      "read_records_xbase_linked", "unlinked", [&] { return sumOfOurRead(linked); }, alone);
}

}  // namespace

int main(int argc, char** argv) {
  const int orders = argc > 1 ? std::atoi(argv[1]) : 1'000'000;
  return measureInFolder("read_records", [&](const TestFolder& folder) {
    measureSqlite(folder, orders);
    measurePostgres(orders);
    measureXBase(folder, orders);
    std::printf("read_records: a read of %d orders holds at most %.1f MB\n", orders, mostBytesOfARead / 1e6);
  });
}

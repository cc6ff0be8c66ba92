/*
 * Gives a database definition tables on an in-memory server and lets a test change either side. A
 * server is found by name, and the drivers use the same finder as the test, so both work on one
 * object. A definition without tables gets a fresh name; for one with tables, the name is read
 * back from the first table's log-on. Structural changes are made on the server first and reach
 * the definition when it is verified, while a MappedColumns answers how old columns map to new
 * ones.
 */
#include "support/test_database.h"

#include <atomic>
#include <mutex>
#include <stdexcept>

#include "database/access/opened_database.h"
#include "database/access/registry/log_on.h"
#include "database/access/tables/choose_tables.h"
#include "database/definition/handle_services.h"
#include "database/definition/link_info.h"
#include "platform/system/library.h"

namespace vr {
namespace {

// Compares the case exactly, unlike the lookups by alias and column further down. Null means that
// the server has no such table.
TestServer::Table* findServerTable(TestServer& server, std::string_view name) {
  const auto found = std::ranges::find(server.tables, name, &TestServer::Table::name);
  return found == server.tables.end() ? nullptr : &*found;
}

// The first column of an unknown table creates that table. A length of 0 falls back to the fixed
// size of the type, so types without one, such as the strings below, have to pass theirs.
TestServer::Column& addColumn(TestServer& server, std::string tableName, std::string name, FieldType type,
                              std::vector<ValueBytes> rows, uint16_t length = 0) {
  TestServer::Table* table = findServerTable(server, tableName);
  if (!table) table = &server.tables.emplace_back(TestServer::Table{std::move(tableName)});
  return table->columns.emplace_back(
      TestServer::Column{{std::move(name), type, length ? length : FixedSizeOf(type)}, std::move(rows)});
}

void addOrdersAndCustomers(TestServer& server) {
  auto whole = [](int32_t n) {
    return ValueBytes::Of(n);
  };
  // The parameter type decides how many bytes are stored, so it has to fit the column: two bytes
  // here for Int16s and Boolean, four in `whole` for Int32s, Date and Time.
  auto small = [](int16_t n) {
    return ValueBytes::Of(n);
  };
  // Currency and Number are held as hundredths in a double: 12050 is 120.50, and a discount of 10
  // is 0.1.
  auto amount = [](double hundredths) {
    return ValueBytes::Of(hundredths);
  };
  auto text = ValueBytes::OfText;
  // Date, Time and Stamp are all filled from these three moments, so the columns agree in each
  // row.
  const DateTime when[] = {{QMDateToDayNumber(2001, 1, 15), QMTimeToSeconds(9, 30, 0)},
                           {QMDateToDayNumber(2001, 2, 20), QMTimeToSeconds(14, 5, 30)},
                           {QMDateToDayNumber(2001, 2, 28), QMTimeToSeconds(23, 59, 59)}};
  using enum FieldType;
  addColumn(server, "Orders", "Id", Int32s, {whole(1), whole(2), whole(3)});
  addColumn(server, "Orders", "Amount", Currency, {amount(12050), amount(8000), amount(-1525)});
  addColumn(server, "Orders", "Discount", Number, {amount(10), amount(0), {}});
  addColumn(server, "Orders", "Quantity", Int16s, {small(3), small(1), small(2)});
  addColumn(server, "Orders", "Date", Date, {whole(when[0].day), whole(when[1].day), whole(when[2].day)});
  addColumn(server, "Orders", "Time", Time,
            {whole(when[0].seconds), whole(when[1].seconds), whole(when[2].seconds)});
  addColumn(server, "Orders", "Stamp", DateTime,
            {ValueBytes::Of(when[0]), ValueBytes::Of(when[1]), ValueBytes::Of(when[2])});
  addColumn(server, "Orders", "Shipped", Boolean, {small(1), small(0), small(1)});
  // The second row is null and the third an empty string; {} and text("") must not be swapped.
  addColumn(server, "Orders", "Notes", PersistentMemo, {text("rush"), {}, text("")}, 255);
  addColumn(server, "Orders", "Photo", Blob, {{}, {}, {}}, 4);
  addColumn(server, "Customers", "Id", Int32s, {whole(7), whole(7), whole(9)});
  addColumn(server, "Customers", "Name", String, {text("Ana"), text("Ana"), text("Björn")}, 41);
  addColumn(server, "Customers", "Country", String, {text("Chile"), text("Chile"), text("Sweden")}, 16);
}

// The map holds weak pointers, so it keeps no server alive. Asking for a name whose server has
// gone creates a new one with the default tables. The lookup leaves an empty entry for an unknown
// name, which the sweep removes along with other expired ones before the new server is stored. The
// lock spans all of this, so two threads asking for one name cannot create two servers.
std::shared_ptr<TestServer> findServer(std::string_view name) {
  static std::mutex mutex;
  static std::map<std::string, std::weak_ptr<TestServer>> servers;
  const std::lock_guard lock(mutex);
  if (auto known = servers[std::string(name)].lock()) return known;
  std::erase_if(servers, [](const auto& entry) { return entry.second.expired(); });
  auto server = std::make_shared<TestServer>();
  addOrdersAndCustomers(*server);
  servers[std::string(name)] = server;
  return server;
}

// Writes findServer into a pointer that the driver exports. This is how a log-on inside the driver
// reaches the very server object that the test changes.
Library introducedDriver(const char* name) {
  const Library driver(name);
  if (!driver) throw std::runtime_error(driver.error());
  *driver.entry<TestServerFinder>("FindTestServer") = findServer;
  return driver;
}

std::string serverNameOf(const DBDatabaseDefinition& definition) {
  // Loaded once, on the first call, and kept until the process ends, so the finder stays in place.
  // The constructor of TestDatabase comes through here before it connects anything.
  static const Library drivers[] = {introducedDriver("x2smem"), introducedDriver("x2omem")};
  static std::atomic<int> serverCount = 0;
  const auto& tables = definition.GetOpenedDatabase().Connection().Tables();
  // The first table speaks for all: they are expected to lie on one server. A table without a
  // log-on makes value() throw. With no tables the counter gives a name not used before, starting
  // with "test 1".
  return tables.empty() ? "test " + std::to_string(++serverCount) : tables[0]->logOn.value().serverName;
}

uint16_t placeOfAlias(const DBDatabaseDefinition& definition, std::string_view wanted) {
  const auto& tables = definition.GetOpenedDatabase().Connection().Tables();
  for (uint16_t place = 0; place < tables.size(); ++place)
    if (DBCompareNames(tables[place]->name, wanted, DBNameMatch::IgnoringCase)) return place;
  throw std::out_of_range(std::string(wanted));
}

// "Orders.Id" gives "Orders". A name without a dot comes back whole.
std::string_view aliasIn(std::string_view qualifiedName) {
  return qualifiedName.substr(0, qualifiedName.find('.'));
}

}  // namespace

// The definition is still empty when TestDatabase looks at it, so it gets a new server with the
// default tables, each of which is then added. `database` holds that server only until the return;
// from then on the log-ons of the definition have to keep it.
std::unique_ptr<DBDatabaseDefinition> TestDatabase::NewDefinition() {
  auto definition = std::make_unique<DBDatabaseDefinition>();
  const TestDatabase database(*definition);
  for (const TestServer::Table& table : database.server().tables) database.addTable(table.name);
  return definition;
}

// The order counts: the name is needed to find the server, and the server has to be held before
// the sessions connect. That way one that had gone is there again, with its default tables, when
// the definition connects to it.
TestDatabase::TestDatabase(DBDatabaseDefinition& definition)
    : definition_(definition), serverName_(serverNameOf(definition)), server_(findServer(serverName_)) {
  QMThrowError(definition.ConnectSessions());
}

void TestDatabase::addTable(const std::string& name, const char* driver) const {
  DBServerLogOn logOn{{.serverName = serverName_}};
  DBSessionAnswer answer;
  QMThrowError(DBRegistryLogOnSession(driver, logOn, {.mayPrompt = false}, answer));
  QMThrowError(definition_.AddTable({.session = answer.session->handle, .location = name, .alias = name}));
}

// Looking the field up also gives it a handle. changeColumn and dropColumn call this for that
// effect alone and ignore the counts.
DBFieldChain::Counts TestDatabase::counts(std::string_view qualifiedName) const {
  DBFieldHandle handle = kNoFieldHandle;
  QMThrowError(definition_.FindQualifiedField(qualifiedName, handle));
  return definition_.GetOpenedDatabase().fields.CountsOf(handle);
}

// ---- The server's side

TestServer::Table& TestDatabase::table(std::string_view alias) const {
  // The alias may differ from the server's name for the table, as after renameTable. So the way
  // goes from alias to place, and from the location stored there to the server's table.
  const auto& tables = definition_.GetOpenedDatabase().Connection().Tables();
  TestServer::Table* table = findServerTable(*server_, tables[placeOfAlias(definition_, alias)]->location);
  if (!table) throw std::out_of_range(std::string(alias));
  return *table;
}

// For "orders.id" the alias is "orders" and the text from position 7 on is "id", which finds the
// column "Id" because case is ignored.
TestServer::Column& TestDatabase::column(std::string_view qualifiedName) const {
  const std::string_view alias = aliasIn(qualifiedName);
  for (TestServer::Column& column : table(alias).columns)
    if (DBCompareNames(column.name, qualifiedName.substr(alias.size() + 1), DBNameMatch::IgnoringCase))
      return column;
  throw std::out_of_range(std::string(qualifiedName));
}

void TestDatabase::removeColumn(std::string_view qualifiedName) const {
  // A copy, since erasing shifts the columns while the predicate still compares with this name.
  const std::string name = column(qualifiedName).name;
  std::erase_if(table(aliasIn(qualifiedName)).columns,
                [&](const TestServer::Column& column) { return column.name == name; });
}

// ---- Changes

void TestDatabase::verify() const {
  QMThrowError(definition_.Verify({.silently = true, .withoutAsking = true}));
}

// The listener is taken away during the verification, so the report's fields are not told, and is
// put back afterwards. The empty mapping answers the dialog meanwhile and leaves vanished columns
// unmapped.
void TestDatabase::verifyUnnoticed() const {
  DBChangeListener* const listener = std::exchange(definition_.GetOpenedDatabase().listener, nullptr);
  const MappedColumns none;
  verify();
  definition_.SetListener(listener);
}

void TestDatabase::add(std::string table, std::string name, FieldType type, std::vector<ValueBytes> rows,
                       uint16_t length) const {
  // Has to be asked before addColumn, which creates a missing table. A new table must be added to
  // the definition, whereas a known one only needs verifying to show its new column.
  const bool isNew = !findServerTable(*server_, table);
  addColumn(*server_, table, std::move(name), type, std::move(rows), length);
  if (isNew)
    addTable(table);
  else
    verifyUnnoticed();
}

// For the dimension "Region" the columns are "Region" and "Region, Gen 2", both without rows.
void TestDatabase::addCube(const std::string& dimension, uint16_t length) const {
  addColumn(*server_, "Cube", dimension, FieldType::String, {}, length).leadingWords[0] = 1;
  addColumn(*server_, "Cube", dimension + ", Gen 2", FieldType::String, {}, length).trailingWords[0] = 2;
  addTable("Cube", kTestCubeDriver);
}

// The definition lets go of its tables before the server's are replaced. It takes the first one
// each time, as the rest move up. The new ones can still log on to the same server, because its
// name is kept in this object and not read from the emptied definition.
void TestDatabase::setTables(std::deque<TestServer::Table> tables) const {
  while (definition_.GetTableCount() > 0) QMThrowError(definition_.RemoveTable(0));
  server_->tables = std::move(tables);
  for (const TestServer::Table& table : server_->tables) addTable(table.name);
}

// Groups the columns by table alias, with the tables in the order in which they first appear. The
// tables have no rows until setRows is called.
void TestDatabase::setColumns(const MemoryRows& rows) const {
  std::deque<TestServer::Table> tables;
  for (const DBColumnInfo& column : rows.columns) {
    auto table = std::ranges::find(tables, column.tableAlias, &TestServer::Table::name);
    if (table == tables.end()) table = tables.insert(table, {column.tableAlias});
    // A type with a fixed size uses that size whatever the column says; others, such as strings,
    // keep the column's own length.
    const uint16_t length = FixedSizeOf(column.type) ? FixedSizeOf(column.type) : column.length;
    table->columns.push_back({{column.name, column.type, length, column.description}});
  }
  setTables(std::move(tables));
}

// The columns are looked up once, in the order of rows.columns, so that value i of each row goes
// to column i. The pointers stay good because no column is added or removed meanwhile. Old rows
// are dropped first, so the new ones replace them.
void TestDatabase::setRows(const MemoryRows& rows) const {
  std::vector<TestServer::Column*> columns;
  for (const DBColumnInfo& column : rows.columns) {
    columns.push_back(&this->column(column.tableAlias + "." + column.name));
    columns.back()->rows.clear();
  }
  QMThrowError(rows.forEachRow([&](std::span<const void* const> row) {
    for (size_t i = 0; i < columns.size(); ++i)
      columns[i]->rows.push_back(ValueBytes::Copy(columns[i]->type, row[i]));
    return ErrorCode();
  }));
}

void TestDatabase::linkTables() const {
  // Starts at 1 because the first table is the from side of each link. Field 0 is joined to field
  // 0, which for the default tables is Orders.Id to Customers.Id. A single table gets no link.
  for (uint16_t to = 1; to < definition_.GetTableCount(); ++to)
    QMThrowError(definition_.AddLink({.toTable = to, .fromFields = {0}, .toFields = {0}}));
}

// Only a column with a handle is followed, so both ask for one first.
void TestDatabase::changeColumn(std::string_view qualifiedName,
                                const std::function<void(FieldDescription&)>& change) const {
  counts(qualifiedName);
  TestServer::Column& changed = column(qualifiedName);
  // Copied before the change, which may rename the column in place. The mapping then leads from
  // the old name to the new one, or from a name to itself if only the type or length changed. It
  // has to live until the verification is over.
  const std::string oldName = changed.name;
  change(changed);
  const MappedColumns mapping = {{oldName, changed.name}};
  verify();
}

void TestDatabase::dropColumn(std::string_view qualifiedName) const {
  counts(qualifiedName);
  removeColumn(qualifiedName);
  const MappedColumns none;
  verify();
}

// Touches the definition alone. The server's table keeps its name, so there is nothing to verify.
void TestDatabase::renameTable(const std::string& oldAlias, const std::string& newAlias) const {
  QMThrowError(definition_.SetTableAlias(placeOfAlias(definition_, oldAlias), newAlias));
}

// Takes over the database dialogs and remembers the ones before. Instances may be nested, as long
// as they end in reverse order, because each puts back what it found.
MappedColumns::MappedColumns(std::initializer_list<std::pair<const std::string, std::string>> newNames)
    : newNames_(newNames), before_(SetDatabaseDialogs(this)) {}

MappedColumns::~MappedColumns() {
  SetDatabaseDialogs(before_);
}

// With {{"Amount", "Total"}}, the item "Amount" is mapped to the field "Total" of the current
// table. Old names have to match in case, and items without an entry are not touched.
ErrorCode MappedColumns::MapFields(std::vector<DBFieldMapItem>& items, const DBTableRecord& current) {
  for (DBFieldMapItem& item : items)
    if (const auto named = newNames_.find(item.name); named != newNames_.end())
      item.mappedTo = DBFindField(current, named->second);
  return 0;
}

}  // namespace vr

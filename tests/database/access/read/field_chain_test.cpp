/*
 * Resolves written names to field handles and follows those handles while tables and fields
 * change. A handle is found by name, kept by counted uses and holds, and asked for its field's
 * present name, so renaming, moving or removing a field shows up as a changed name or as "none".
 * The tests share one small database built anew for each.
 */
#include "database/access/read/field_chain.h"

#include <doctest/doctest.h>

#include "database/access/read/field_services.h"

using namespace vr;

namespace {

// One table and one field have a dot in their names, so neither the first dot nor the last can be
// taken as the divider. The orders record is still used after the second table is appended, so
// appending must leave earlier records in place.
struct TwoTables : DBOpenedDatabase {
  DBTableRecord& orders = addTable("Orders", {"Id", "net.total"});
  DBTableRecord& dotted = addTable("a.b", {"c"});
  const DBOptionsScope quiet{[this] {
    options.morePrintEngineErrorMessages = false;
    return options;
  }()};

  DBTableRecord& addTable(const char* name, std::vector<const char*> fieldNames) {
    DBTableRecord table;
    table.name = name;
    for (const char* field : fieldNames) table.fields.push_back({.name = field, .length = 11});
    return Connection().Append(std::move(table));
  }
  DBFieldHandle find(const char* name) {
    DBFieldHandle handle = kNoFieldHandle;
    const ErrorCode result = DBDefResolveObject(*this, {.descriptor = name}, handle);
    // An error must come with no handle, and success with one.
    CHECK(result == (handle ? ErrorCode() : ErrorCode(error::notSupported)));
    return handle;
  }
  std::string nameOf(DBFieldHandle handle) {
    std::string name;
    return DBDefGetFieldName(*this, handle, name) ? "none" : name;
  }
};

}  // namespace

TEST_CASE_FIXTURE(TwoTables, "a field is found by its table's name and its own") {
  const std::pair<const char*, const char*> cases[] = {
      {"Orders.Id", "Orders.Id"},
      {"Orders:Id", "Orders.Id"},
      {"ORDERS .id", "Orders.Id"},
      {"Orders.net.total", "Orders.net.total"},
      {"Orders:net.total", "Orders.net.total"},
      {"a.b.c", "a.b.c"},
      {"Orders.None", "none"},
      {"Id", "none"},
  };
  for (const auto& [written, found] : cases) CHECK(nameOf(find(written)) == found);
  CHECK(find("Orders.Id") == find("Orders:Id"));
}

TEST_CASE_FIXTURE(TwoTables, "a handle lives as long as it is counted, and is never given out again") {
  const DBFieldHandle id = find("Orders.Id");
  // Releasing a use that was not taken is refused. Then two uses and a hold are counted: the field
  // stays listed as used until the second release, and the handle keeps its name until the hold
  // goes too.
  CHECK(fields.ReleaseUse(id) == error::notSupported);
  REQUIRE((fields.AddUse(id) == 0 && fields.AddUse(id) == 0 && fields.AddHold(id) == 0));
  REQUIRE(fields.ReleaseUse(id) == 0);
  CHECK(fields.UsedFields().size() == 1);
  REQUIRE(fields.ReleaseUse(id) == 0);
  CHECK(fields.UsedFields().empty());
  CHECK(nameOf(id) == "Orders.Id");
  REQUIRE(fields.ReleaseHold(id) == 0);
  CHECK(nameOf(id) == "none");
  // The name gets a new handle, so a stale copy of the old one cannot come to mean another field.
  CHECK(find("Orders.Id") != id);
}

TEST_CASE_FIXTURE(TwoTables, "a handle follows its field through changes of the table") {
  const DBFieldHandle id = find("Orders.Id");
  // The new first field moves Id from position 0 to 1, and the handle follows. The erase below
  // removes position 1, which is Id itself, and leaves the handle without a field until it is
  // bound to Key.
  orders.fields.insert(orders.fields.begin(), {.name = "Key"});
  orders.name = "Sales";
  CHECK(nameOf(id) == "Sales.Id");
  orders.fields.erase(orders.fields.begin() + 1);
  CHECK(nameOf(id) == "none");
  REQUIRE(fields.Rebind(id, {&orders, 0}) == 0);
  CHECK(find("Sales.Key") == id);
}

TEST_CASE_FIXTURE(TwoTables, "a table goes with its links and the handles of its fields") {
  struct Listener final : DBChangeListener {
    std::string gone;
    bool OnColumnChanged(DBFieldHandle, const DBColumnInfo* before, const DBColumnInfo* now) override {
      if (!now) gone += before->tableAlias + "." + before->name;
      return true;
    }
    void OnTableRenamed(std::string_view, std::string_view) override {}
  } heard;
  listener = &heard;
  const DBFieldHandle id = find("Orders.Id"), other = find("a.b.c");
  Connection().links.push_back({&dotted, {0}, &orders});

  // The report comes before the removal, while the table can still give the names that the
  // listener is told.
  DBReportTableFieldsGone(*this, orders);
  CHECK(heard.gone == "Orders.Id");
  // The link from the other table to this one goes as well, though the other table and its handle
  // stay.
  CHECK(DBDefRemoveTable(*this, "Orders") == 0);
  CHECK(DBDefRemoveTable(*this, "Orders") == error::databaseFileNotFound);
  CHECK(Connection().links.empty());
  CHECK(nameOf(id) == "none");
  CHECK(nameOf(other) == "a.b.c");
}

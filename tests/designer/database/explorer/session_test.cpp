// The explorer over real data sources, without a window.
#include "designer/database/explorer/session.h"

#include "database/access/registry/opened_list.h"
#include "database/definition/handle_services.h"
#include "designer/database/explorer/kept_sources.h"
#include "framework/options/options_store.h"
#include "platform/system/registry.h"
#include "platform/window/script.h"
#include "support/sample_database.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

constexpr char kSources[] = "Software\\ODBC\\ODBC.INI";
constexpr char kTables[] =
    "CREATE TABLE orders(id integer, amount numeric); CREATE TABLE Customers(id integer, name text);"
    "CREATE VIEW big AS SELECT * FROM orders";

// The data source "Shop", and another one that leads nowhere.
struct ExploredShop : DataExplorerListener {
  SampleDatabase shop{BackEnd::Sqlite, kTables};
  DBOpenedDatabase database;
  int changes = 0;

  ExploredShop() {
    removeRegistryKey(HKEY_CURRENT_USER, kSources);
    addSource("Shop", shop.server());
    addSource("Closed", "/none/at/all.db");
  }
  ~ExploredShop() {
    ReleaseDataExplorerSession();
    database.Connection().RemoveAll();
    CHECK(!DBReleaseThreadSessions({.kept = true}));
  }
  static void addSource(const std::string& name, const std::string& file) {
    setRegistryValue(HKEY_CURRENT_USER, std::string(kSources) + "\\" + name, "Driver", std::string("SQLite"));
    setRegistryValue(HKEY_CURRENT_USER, std::string(kSources) + "\\" + name, "Database", file);
  }
  void OnTablesChanged(DBOpenedDatabase&) override { ++changes; }

  // By the names from the top, with "/" between them. All but the last are opened.
  static ExplorerNode& node(DataExplorerSession& session, std::string_view path) {
    ExplorerNode* found = &session.GetRoot();
    while (!path.empty()) {
      const size_t end = std::min(path.find('/'), path.size());
      bool refilled = false;
      if (found->GetKind() != ExplorerNodeKind::Root) REQUIRE(!session.OpenNode(*found, refilled));
      found = found->FindChildByName(path.substr(0, end));
      REQUIRE_MESSAGE(found, "no node " << path);
      path.remove_prefix(std::min(end + 1, path.size()));
    }
    return *found;
  }
  // The names, with "*" behind those in use.
  static std::string children(const ExplorerNode& parent) {
    std::string names;
    for (size_t i = 0; i < parent.GetChildCount(); ++i)
      names += (i ? ", " : "") + parent.GetChild(i).GetName() + (parent.GetChild(i).IsInUse() ? "*" : "");
    return names;
  }
  static std::string opened(DataExplorerSession& session, std::string_view path) {
    ExplorerNode& parent = node(session, path);
    bool refilled = false;
    CHECK(!session.OpenNode(parent, refilled));
    return children(parent);
  }
  std::string aliases() const {
    std::string names;
    for (const auto& table : database.Connection().Tables()) names += table->name + " ";
    return names;
  }
};

}  // namespace

TEST_CASE_FIXTURE(ExploredShop, "Tables of a data source are listed, added and removed") {
  DataExplorerScope explorer({.database = &database, .listener = this});
  CHECK(children(explorer->GetRoot()) ==
        "Current Connections, Favorites, History, ODBC, Database Files, More Data Sources, "
        "Dictionary and Query Files");
  CHECK(opened(*explorer, "ODBC") == "Create New Data Source, Connect Using File Data Source, Closed, Shop");
  CHECK(opened(*explorer, "ODBC/Shop") == "big, Customers, orders");
  CHECK(opened(*explorer, "Current Connections") == "Shop*");

  ExplorerNode* const picked[] = {&node(*explorer, "ODBC/Shop/orders"), &node(*explorer, "ODBC/Shop/big")};
  CHECK(!explorer->AddNodes(picked));
  CHECK(aliases() == "orders big ");
  CHECK(changes == 1);
  CHECK(children(node(*explorer, "ODBC/Shop")) == "big*, Customers, orders*");
  CHECK(explorer->GetChoice().tableName == "big");
  CHECK(explorer->GetChoice().driverName == "XQSODBC.DLL");

  // The same table elsewhere in the tree is the same.
  CHECK(opened(*explorer, "Current Connections/Shop") == "big*, Customers, orders*");
  ExplorerNode* const server[] = {&node(*explorer, "ODBC/Shop")};
  CHECK(explorer->RemoveNodes(server) == error::serverInUse);
  CHECK(server[0]->IsInUse());

  CHECK(!explorer->RemoveNodes(std::span(picked)));
  CHECK(aliases() == "");
  CHECK(explorer->RemoveNodes(std::span(picked).first(1)) == error::databaseFileNotFound);
  CHECK(!explorer->RemoveNodes(server));
  CHECK(children(node(*explorer, "ODBC")) ==
        "Create New Data Source, Connect Using File Data Source, Closed, Shop");
}

// A SQLite file with 8,000 tables: from opening its node until the explorer's tree shows them sorted. The
// peer reads the names with SQLite, in their order, and puts them into a plain tree.
#include <sqlite3.h>

#include <QApplication>
#include <QTreeWidget>

#include "designer/database/explorer/node_link.h"
#include "designer/database/explorer/session.h"
#include "platform/window/application.h"
#include "shop_orders.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

constexpr int kTables = 8000;
constexpr Rect kPlace{0, 0, 300, 400};

struct BenchedTree : ExplorerTree {
  std::vector<std::unique_ptr<DBExplorerNodeLink>> links;

  int GetImageIndex(uint32_t) override { return 0; }
  void RemovePlaceholders(HTREEITEM) override {}
  void AdoptLink(std::unique_ptr<DBExplorerNodeLink> link) override { links.push_back(std::move(link)); }
};

// The node of the file, and the item that shows it.
ExplorerNode& addShop(DataExplorerSession& explorer, const std::string& path) {
  ExplorerNode& folder = explorer.GetRoot().GetChild(0);
  ExplorerNode& shop = folder.AddChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::Server, "shop"));
  shop.SetProperty(ExplorerProperty::DriverName, "XQSODBC.DLL");
  shop.SetProperty(ExplorerProperty::ServerType, "ODBC - " + path);
  shop.SetProperty(ExplorerProperty::Server, path);
  shop.expanded = true;
  return shop;
}

void openShop(DataExplorerSession& explorer, ExplorerNode& shop, BenchedTree& tree) {
  DBExplorerNodeLink link(shop, nullptr);
  must(link.InsertIntoTree(tree));
  must(explorer.OpenNode(shop));
  must(link.ExpandChildren(tree, ExplorerExpansion::AsNodesSay));
  PumpMessages();
  must(tree.links.size() == kTables);
  tree.DeleteAllItems();
  tree.links.clear();
  shop.DeleteChildren();
}

void fillPlainTree(QTreeWidget& tree, sqlite3* database) {
  auto* const shop = new QTreeWidgetItem(&tree, {QString("shop")});
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(
      database, "SELECT name FROM sqlite_master WHERE type IN ('table', 'view') ORDER BY name COLLATE NOCASE",
      -1, &statement, nullptr);
  while (sqlite3_step(statement) == SQLITE_ROW)
    new QTreeWidgetItem(shop, {QString(reinterpret_cast<const char*>(sqlite3_column_text(statement, 0)))});
  sqlite3_finalize(statement);
  shop->setExpanded(true);
  QApplication::processEvents();
  must(shop->childCount() == kTables);
  tree.clear();
}

}  // namespace

int main() {
  keepFreedMemory();
  return measureInFolder("bench_explorer", [](const TestFolder& folder) {
    const std::string path = folder / "shop.db";
    SqliteDatabase file(path);
    std::string statements = "BEGIN;";
    for (int i = 0; i < kTables; ++i)
      statements += "CREATE TABLE \"Table " + std::to_string(i * 7919 % kTables) + "\"(id integer);";
    file.execute(statements + "COMMIT");

    CWnd window;
    BenchedTree tree;
    must(window.Create(nullptr, kPlace, 0) && tree.Create(&window, kPlace, 1));
    window.ShowWindow();
    QTreeWidget plain;
    plain.resize(kPlace.width(), kPlace.height());
    plain.show();

    DataExplorerScope explorer({.chooseOnly = true});
    ExplorerNode& shop = addShop(*explorer, path);
    compare(
        "explorer", "SQLite and QTreeWidget", [&] { openShop(*explorer, shop, tree); },
        [&] { fillPlainTree(plain, file.handle()); });
  });
}

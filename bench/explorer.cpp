// A data source with 8,000 tables: from opening its folder until the explorer's tree shows them sorted. The
// peer reads the names with SQLite, in their order, and puts them into a plain tree.
#include <sqlite3.h>

#include <QApplication>
#include <QTreeWidget>

#include "designer/database/explorer/window/explorer_tree.h"
#include "platform/system/registry.h"
#include "platform/window/application.h"
#include "shop_orders.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

constexpr int kTables = 8000;
constexpr Rect kPlace{0, 0, 300, 400};

// Goes through the item and its later siblings, not their children. Answers 0 if none has exactly
// this text.
HTREEITEM itemNamed(const QMTreeCtrl& tree, HTREEITEM item, std::string_view text) {
  while (item && tree.GetItemText(item) != text) item = tree.GetNextSiblingItem(item);
  return item;
}

void ourTree(VDataExplorerTree& tree) {
  // Each round starts over from here, and the items are looked up again afterwards, as no handle
  // is kept between rounds.
  tree.Refresh();
  const HTREEITEM folder = itemNamed(tree, tree.GetRootItem(), "ODBC");
  tree.Expand(folder, true);
  // Looked up only after its folder is expanded, so it works even if the children appear with the
  // expanding.
  const HTREEITEM source = itemNamed(tree, tree.GetChildItem(folder), "Many");
  tree.Expand(source, true);
  PumpMessages();
  // Inside the timing, so a list that is still incomplete can't pass for a quick one.
  must(tree.IsItemExpanded(source) && tree.GetChildCount(source) == kTables);
}

void peerTree(QTreeWidget& tree, sqlite3* database) {
  // Deletes the items of the round before, or the sources would pile up.
  tree.clear();
  sqlite3_stmt* names = nullptr;
  sqlite3_prepare_v2(
      database, "SELECT name FROM sqlite_master WHERE type IN ('table', 'view') ORDER BY name COLLATE NOCASE",
      -1, &names, nullptr);
  // The tables belong to this item and the item to the tree, so one clear() frees them all.
  auto* const source = new QTreeWidgetItem(&tree, {"Many"});
  while (sqlite3_step(names) == SQLITE_ROW)
    new QTreeWidgetItem(source, {reinterpret_cast<const char*>(sqlite3_column_text(names, 0))});
  sqlite3_finalize(names);
  // Opened only when it is full, so the view needn't follow each new row.
  source->setExpanded(true);
  QApplication::processEvents();
  must(source->childCount() == kTables);
}

}  // namespace

int main(int count, char** arguments) {
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  QApplication application(count, arguments);
  keepFreedMemory();
  return measureInFolder("bench_explorer", [](const TestFolder& folder) {
    const std::string path = folder / "many.db";
    // One transaction for all the tables; without it SQLite would commit each of the 8,000
    // statements by itself.
    std::string statements = "BEGIN;";
    // 7919 shares no factor with 8000, so each number from 0 to 7999 comes once and no name
    // repeats. They come unsorted, as Table0, Table7919, Table7838, which leaves the sorting to be
    // done.
    for (int i = 0; i < kTables; ++i)
      statements += "CREATE TABLE Table" + std::to_string(i * 7919 % kTables) + "(id int);";
    SqliteDatabase file(path);
    file.execute(statements + "COMMIT");
    // Registers the file as a data source. The last part of the key is the name that ourTree()
    // looks for under "ODBC".
    const std::string key = "Software\\ODBC\\ODBC.INI\\Many";
    setRegistryValue(HKEY_CURRENT_USER, key, "Driver", std::string("SQLite"));
    setRegistryValue(HKEY_CURRENT_USER, key, "Database", path);

    // The tree gets the explorer by reference and the window as its parent, so both are declared
    // before it and outlive it.
    const DataExplorerScope explorer({});
    CWnd window;
    must(window.Create(nullptr, kPlace, 0));
    VDataExplorerTree tree(&window, 1, *explorer);
    must(tree.Create(WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_LINESATROOT, kPlace, &window, 1));
    window.ShowWindow();
    QTreeWidget peer;
    // Spares the peer from measuring each of its 8,000 rows.
    peer.setUniformRowHeights(true);
    peer.resize(kPlace.width(), kPlace.height());
    peer.show();
    compare(
        "explorer", "SQLite and QTreeWidget", [&] { ourTree(tree); }, [&] { peerTree(peer, file.handle()); });
  });
}

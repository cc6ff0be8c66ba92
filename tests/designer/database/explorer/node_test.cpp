/*
 * Single nodes are tested here without a session or a window: when two of them mean the same
 * connection, how a connect text passes between parent and child, and where sorted children are
 * put.
 */
#include "designer/database/explorer/node.h"

#include <doctest/doctest.h>

#include "database/drivers/sql_driver.h"

using namespace vr;

namespace {

std::unique_ptr<ExplorerNode> serverOf(std::string_view properties) {
  auto node = std::make_unique<ExplorerNode>(ExplorerNodeKind::Server, "shop");
  node->SetProperties(ExplorerProperties::FromText(properties));
  return node;
}

}  // namespace

TEST_CASE("Which nodes lead to the same connection") {
  constexpr char kShop[] = "Database DLL Name=XQSODBC.DLL;Server=Shop;User Name=ana";
  struct {
    const char* other;
    bool same;
  } constexpr kRows[] = {
      {"Server=Shop;User Name=ana;Database DLL Name=xqsodbc.dll", true},
      {"Database DLL Name=XQSODBC.DLL;Server=Shop;User Name=ana;Database=", true},  // Empty means none.
      {"Database DLL Name=XQSODBC.DLL;Server=Shop;User Name=Ana", false},
      {"Database DLL Name=XQSODBC.DLL;Server=shop;User Name=ana", false},
      {"Database DLL Name=XQSODBC.DLL;User Name=ana", false},
  };
  for (const auto& row : kRows) {
    CAPTURE(row.other);
    // The driver is a file name and compares without regard to letter case, but server and user
    // must match exactly: "Ana" is not "ana". A missing server is not the same as "Shop" either.
    CHECK(serverOf(kShop)->IsSameConnection(*serverOf(row.other)) == row.same);
  }
}

TEST_CASE("A new connect text replaces the one that a node inherits") {
  ExplorerNode source(ExplorerNodeKind::BridgeSource, "Shop");
  ExplorerNode& catalog = source.AddChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::BridgeCatalog));
  const auto first = std::make_shared<DBGlobalBuffer>(), second = std::make_shared<DBGlobalBuffer>();
  catalog.SetData(first);
  CHECK(!source.GetData());
  // Without data of its own the catalog uses that of its source, so the next SetData on the
  // catalog has to reach the source and replace the first text there.
  catalog.ClearData();
  source.SetData(first);
  catalog.SetData(second);
  CHECK(source.GetData() == second);
}

TEST_CASE("Children are sorted whatever their letter case") {
  ExplorerNode folder(ExplorerNodeKind::Folder);
  std::vector<std::unique_ptr<ExplorerNode>> tables;
  for (const char* name : {"orders", "Clients", "Zoo", "apples"})
    tables.push_back(std::make_unique<ExplorerNode>(ExplorerNodeKind::Table, name));
  // This is "apples", which is then sorted as "the last", between "orders" and "Zoo".
  tables.back()->SetDescription("the last");
  folder.AddSortedChildren(std::move(tables), /*byDescription=*/true);
  // Equal but for letter case, the new child goes before the one that is there.
  folder.AddSortedChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::Table, "CLIENTS"));
  std::string names;
  for (size_t i = 0; i < folder.GetChildCount(); ++i) names += folder.GetChild(i).GetName() + " ";
  CHECK(names == "CLIENTS Clients orders apples Zoo ");
}

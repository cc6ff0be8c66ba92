/*
 * Explorer nodes are turned into items of a tree control, and the control's items are then
 * compared as text. ExplorerTest holds the window, the tree and a root node; expandRoot lets a
 * link for the root add items for the children, and the tree adopts a link for each of them. The
 * cases change nodes afterwards and expand again, so they also cover what happens to items that
 * are already there.
 */
#include "designer/database/explorer/node_link.h"

#include <doctest/doctest.h>

using namespace vr;

namespace {

// Nodes begin expanded, so that a single expansion shows whole branches. A case that needs a
// closed node resets the flag.
ExplorerNode& add(ExplorerNode& parent, const char* name, ExplorerNodeKind kind) {
  ExplorerNode& child = parent.AddChild(std::make_unique<ExplorerNode>(kind, name));
  child.expanded = true;
  return child;
}

struct Tree : ExplorerTree {
  std::vector<std::unique_ptr<DBExplorerNodeLink>> links;
  std::vector<uint32_t> bitmaps = {22746, 22747};  // a table, and one that has been added

  // Pictures count from 1: 22746 gives 1, 22747 gives 2 and an unlisted bitmap 3. The 2 is what
  // shown() marks with "*".
  int GetImageIndex(uint32_t bitmap) override {
    return int(std::ranges::find(bitmaps, bitmap) - bitmaps.begin()) + 1;
  }
  void AdoptLink(std::unique_ptr<DBExplorerNodeLink> link) override { links.push_back(std::move(link)); }
  void RemovePlaceholders(HTREEITEM item) override {
    std::erase_if(links, [&](const auto& link) {
      ExplorerNode& node = link->GetNode();
      if (node.GetKind() != ExplorerNodeKind::NoItems || GetParentItem(link->GetItem()) != item) return false;
      // The item goes first, while link and node are both there to name it. The link itself is
      // erased after the function has returned true.
      DeleteItem(link->GetItem());
      node.GetParent()->RemoveChild(node);
      return true;
    });
  }

  // Open items have their children in brackets, and "*" marks the selected picture.
  std::string shown(HTREEITEM item) const {
    std::string text;
    for (; item; item = GetNextSiblingItem(item)) {
      text += (text.empty() ? "" : " ") + GetItemText(item) + (GetItemCheck(item) == 2 ? "*" : "");
      if (IsItemExpanded(item)) text += "(" + shown(GetChildItem(item)) + ")";
    }
    return text;
  }
};

struct ExplorerTest {
  CWnd window;
  Tree tree;
  ExplorerNode root{ExplorerNodeKind::Root};

  ExplorerTest() {
    root.expanded = true;
    REQUIRE(window.Create(nullptr, {0, 0, 200, 200}, 0));
    REQUIRE(tree.Create(&window, {0, 0, 200, 200}, 1));
  }
  bool expandRoot() {
    // The link of the root lasts for this call only and is not adopted, so the links of the top
    // items have no parent link.
    return DBExplorerNodeLink(root, nullptr).ExpandChildren(tree, ExplorerExpansion::AsNodesSay);
  }
  std::string shown() const { return tree.shown(tree.GetRootItem()); }
};

}  // namespace

TEST_CASE_FIXTURE(ExplorerTest, "The tree shows the children of expanded nodes, each once") {
  ExplorerNode& shop = add(root, "Shop", ExplorerNodeKind::Server);
  add(shop, "customers", ExplorerNodeKind::Table);
  add(shop, "orders", ExplorerNodeKind::Table).added = true;
  ExplorerNode& closed = add(root, "History", ExplorerNodeKind::Folder);
  add(closed, "Old shop", ExplorerNodeKind::Server);
  closed.expanded = false;

  CHECK(expandRoot());
  CHECK(shown() == "Shop(customers orders*) History");
  // The closed folder has no items below it yet but must tell the control that there are some, or
  // it could not be opened.
  CHECK(tree.NeedsChildren(tree.links.back()->GetItem()));
  CHECK(tree.links.front()->GetParentLink() == nullptr);

  add(root, "Files", ExplorerNodeKind::Folder);
  shop.GetChild(1).added = false;
  // The pictures are renewed by this call. The expansion after it has just "Files" to add, as the
  // other nodes have their items.
  for (const auto& link : tree.links) link->UpdatePicture(tree);
  CHECK(expandRoot());
  CHECK(shown() == "Shop(customers orders) History Files");
}

TEST_CASE_FIXTURE(ExplorerTest, "A placeholder gives way to real children") {
  ExplorerNode& folder = add(root, "Files", ExplorerNodeKind::Folder);
  add(folder, "none", ExplorerNodeKind::NoItems);
  CHECK(expandRoot());
  CHECK(shown() == "Files(none)");

  add(folder, "a.dbf", ExplorerNodeKind::DatabaseFile);
  // The front link is that of "Files", the first to be adopted. Its item is open already, and
  // expanding again swaps the placeholder for the file.
  CHECK(tree.links.front()->ExpandChildren(tree, ExplorerExpansion::AsNodesSay));
  CHECK(shown() == "Files(a.dbf)");
}

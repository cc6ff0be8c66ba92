/*
 * Fills a real tree control from nodes held in memory and compares what it shows with a short
 * text. Node is a model whose children a test can change between two fillings, and Tree keeps the
 * links that a filling hands over. Each test builds nodes, calls ExpandChildren and reads the
 * control back through shown().
 */
#include "designer/database/explorer_node_link.h"

#include <doctest/doctest.h>

using namespace vr;

namespace {

struct Node : ExplorerNode {
  std::string name;
  ExplorerNodeKind kind = ExplorerNodeKind::Root;
  bool expanded = true;
  Node* parent = nullptr;
  std::vector<std::unique_ptr<Node>> children;

  Node& add(std::string childName, ExplorerNodeKind childKind) {
    Node& child = *children.emplace_back(std::make_unique<Node>());
    child.name = childName;
    child.kind = childKind;
    // Nodes right below the root get no parent, so the root is never reported as one. ExpandNode
    // reads the parent of a placeholder, which must therefore lie at least two levels down.
    child.parent = kind == ExplorerNodeKind::Root ? nullptr : this;
    return child;
  }
  ExplorerNodeKind GetKind() const override { return kind; }
  std::string GetDisplayName(uint16_t) const override { return name; }
  uint32_t GetImage() const override { return 1; }
  uint32_t GetSelectedImage() const override { return 2; }
  bool HasChildren() const override { return !children.empty(); }
  bool IsExpanded() const override { return expanded; }
  ExplorerNode* GetParent() const override { return parent; }
  size_t GetChildCount() const override { return children.size(); }
  ExplorerNode* GetChild(size_t position) const override { return children[position].get(); }
};

struct Tree : ExplorerTree {
  std::vector<std::unique_ptr<DBExplorerNodeLink>> links;

  int LoadImages(uint32_t bitmap) override { return int(bitmap); }
  void AdoptLink(std::unique_ptr<DBExplorerNodeLink> link) override { links.push_back(std::move(link)); }
  void ExpandNode(HTREEITEM item) override {
    // Only placeholders directly below the given item go. The item is deleted while its link can
    // still name it, and the node comes last because kind and parent are read from it.
    std::erase_if(links, [&](const auto& link) {
      auto& node = static_cast<Node&>(link->GetNode());
      if (node.kind != ExplorerNodeKind::NoItems || GetParentItem(link->GetItem()) != item) return false;
      DeleteItem(link->GetItem());
      std::erase_if(node.parent->children, [&](const auto& child) { return child.get() == &node; });
      return true;
    });
  }

  // Open items have their children in brackets, and "*" marks the selected picture.
  std::string shown(HTREEITEM item) const {
    // Goes through the siblings and calls itself for the children of open items only. A closed
    // item therefore has no brackets even if its node has children, and a null item gives an empty
    // text.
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
  Node root;

  ExplorerTest() {
    REQUIRE(window.Create(nullptr, {0, 0, 200, 200}, 0));
    REQUIRE(tree.Create(&window, {0, 0, 200, 200}, 1));
  }
  bool expandRoot() {
    // This link lives for one call only and is not put into tree.links, so no link that stays may
    // point to it.
    return DBExplorerNodeLink(root, nullptr).ExpandChildren(tree, ExplorerExpansion::AsNodesSay);
  }
  std::string shown() const { return tree.shown(tree.GetRootItem()); }
};

}  // namespace

TEST_CASE_FIXTURE(ExplorerTest, "The tree shows the children of expanded nodes, each once") {
  Node& driver = root.add("More", ExplorerNodeKind::DriverEntry);
  driver.add("Old", ExplorerNodeKind::Server);
  driver.add("New", ExplorerNodeKind::Server).add("orders", ExplorerNodeKind::Table);
  Node& closed = root.add("History", ExplorerNodeKind::Folder);
  closed.add("Shop", ExplorerNodeKind::Server);
  // Shop must not show below the closed History, whose item still asks for its children.
  closed.expanded = false;

  CHECK(expandRoot());
  CHECK(shown() == "More(Old New*(orders)) History");
  CHECK(tree.NeedsChildren(tree.links.back()->GetItem()));
  CHECK(tree.links.front()->GetParentLink() == nullptr);

  root.add("Files", ExplorerNodeKind::Folder);
  // The second filling finds More and History in place and adds Files alone.
  CHECK(expandRoot());
  CHECK(shown() == "More(Old New*(orders)) History Files");
}

TEST_CASE_FIXTURE(ExplorerTest,
                  "A placeholder gives way to real children, and a missing child ends the filling") {
  Node& folder = root.add("Files", ExplorerNodeKind::Folder);
  folder.add("none", ExplorerNodeKind::NoItems);
  CHECK(expandRoot());
  CHECK(shown() == "Files(none)");

  // The link is owned through a pointer, so this reference holds while the vector of links grows
  // or shrinks.
  DBExplorerNodeLink& link = *tree.links.front();
  folder.add("a.dbf", ExplorerNodeKind::DatabaseFile);
  CHECK(link.ExpandChildren(tree, ExplorerExpansion::AsNodesSay));
  CHECK(shown() == "Files(a.dbf)");

  folder.add("b.dbf", ExplorerNodeKind::DatabaseFile);
  // The children are now a.dbf, b.dbf, null and c.dbf. The filling keeps b.dbf, stops at the null
  // with false and does not reach c.dbf.
  folder.children.push_back(nullptr);
  folder.add("c.dbf", ExplorerNodeKind::DatabaseFile);
  CHECK(!link.ExpandChildren(tree, ExplorerExpansion::AsNodesSay));
  CHECK(shown() == "Files(a.dbf b.dbf)");
}

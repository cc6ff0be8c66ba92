/*
 * Keeps the tree control in step with the session's nodes. links_ owns the link of each item, and
 * the way from a selected item to its node leads through it. Opening, adding and removing follow
 * one path: nodes are gathered from the selection, the session acts on them, items and pictures
 * are brought up to date, and an error is shown last. When logging on, the folder of open
 * connections is listed anew as well. Items go before their links, and links before the nodes they
 * refer to.
 */
#include "designer/database/explorer/window/explorer_tree.h"

#include <algorithm>

#include "designer/database/explorer/kept_sources.h"
#include "framework/controls/tree_walk.h"
#include "framework/options/options_store.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

using Kind = ExplorerNodeKind;

bool isAction(const ExplorerNode& node) {
  return node.GetKind() == Kind::NewConnection || node.GetKind() == Kind::ConnectOption;
}

bool isServer(const ExplorerNode& node) {
  return node.GetKind() == Kind::Server || node.GetKind() == Kind::BridgeSource;
}

// A report reads through one dictionary or query at most, so these are added one at a time.
bool isDocument(const ExplorerNode& node) {
  return node.GetKind() == Kind::DatabaseFile || node.GetKind() == Kind::BridgeTable;
}

bool canBeKept(const ExplorerNode& node) {
  return node.GetKind() == Kind::Server || node.GetKind() == Kind::DatabaseFile;
}

}  // namespace

// ---- The items

// Numbers begin at 1; a picture that is missing has none.
int VDataExplorerTree::GetImageIndex(uint32_t bitmap) {
  // The entry is made with 0 before loading, so a bitmap that cannot be loaded is tried once and
  // keeps 0.
  const auto [known, isNew] = pictures_.try_emplace(bitmap, 0);
  if (isNew)
    if (const auto picture = LoadBitmap(std::to_string(bitmap)))
      known->second = SetImageListFromBitmap(&*picture);
  return known->second;
}

// Takes the link over once its item exists. The item's data holds the link's address, which stays
// the same when the map grows because the map holds only the pointer.
void VDataExplorerTree::AdoptLink(std::unique_ptr<Link> link) {
  const HTREEITEM item = link->GetItem();
  links_[item] = std::move(link);
}

DBExplorerNodeLink* VDataExplorerTree::linkOf(HTREEITEM item) const {
  const auto link = links_.find(item);
  return link == links_.end() ? nullptr : link->second.get();
}

// The tree moves its caret before an item goes, so the links of all items must be sound until then.
void VDataExplorerTree::deleteItem(HTREEITEM item) {
  deleteItemsBelow(item);
  DeleteItem(item);
  links_.erase(item);
}

// Calls deleteItem for each child, which calls this again, so a subtree goes from its leaves
// upward and none of its links stay behind in links_. The children are collected first, as a
// deleted item can no longer lead to its sibling.
void VDataExplorerTree::deleteItemsBelow(HTREEITEM parent) {
  std::vector<HTREEITEM> items;
  for (HTREEITEM item = GetChildItem(parent); item; item = GetNextSiblingItem(item)) items.push_back(item);
  while (!items.empty()) {
    deleteItem(items.back());
    items.pop_back();
  }
}

void VDataExplorerTree::updatePictures() {
  for (const auto& [item, link] : links_) link->UpdatePicture(*this);
}

void VDataExplorerTree::Fill() {
  displayMode = uint16_t(GetDatabaseOptions().DisplayDBFieldBy);
  ExplorerNode& root = session_.GetRoot();
  // ExpandChildren does nothing for a node that is not expanded, so the root must be marked first.
  root.expanded = true;
  root.GetChild(0).expanded |= logsOn();
  // This link has no item and lives only for this call; the root's children become the top items
  // of the tree.
  Link(root, nullptr).ExpandChildren(*this, ExplorerExpansion::AsNodesSay);
  if (logsOn()) listConnections();
}

// The first folder has the open connections.
void VDataExplorerTree::listConnections() {
  // Needs a filled tree: the first top item must be there with its link.
  Link& folder = *linkOf(GetRootItem());
  deleteItemsBelow(folder.GetItem());
  // The result is dropped; open, add and runAction report that of their own step.
  static_cast<void>(session_.OpenNode(folder.GetNode()));
  showChildren(folder);
}

void VDataExplorerTree::Refresh() {
  const CWaitCursor waiting;
  // The control may still ask for links while its items go, and the links refer to nodes, so
  // items, links and nodes are dropped in this order.
  DeleteAllItems();
  links_.clear();
  session_.DiscardTree();
  Fill();
}

// ---- Opening

bool VDataExplorerTree::OnItemExpanding(HTREEITEM item, bool expanding) {
  Link* const link = linkOf(item);
  // An item is also opened while its children are put in.
  if (link && !link->IsExpanding()) {
    // The node keeps the state because ExpandChildren goes by the node, not by the item. Without
    // the test above, inserting children would lead back into open, which deletes the items just
    // being put in.
    link->GetNode().expanded = expanding;
    if (expanding) open(*link);
  }
  return ControlObject::OnItemExpanding(item, expanding);
}

void VDataExplorerTree::open(Link& link) {
  const CWaitCursor waiting;
  // The old items go before the session opens the node, so that no link still refers to a child
  // node that this replaces.
  deleteItemsBelow(link.GetItem());
  const ErrorCode result = session_.OpenNode(link.GetNode());
  showChildren(link);
  showOtherServers();
  // Opening may have logged on to a server. Within the connections folder this is left out, since
  // listing it anew would delete the very item that is being opened and is selected next.
  if (logsOn() && link.GetNode().GetTopRole() != ExplorerRole::CurrentConnections) listConnections();
  SelectItems(link.GetItem(), link.GetItem());
  report(result);
}

// Who has logged on to another server finds its name, and beside it a new node for the one before.
void VDataExplorerTree::showOtherServers() {
  // The links are collected first: showChildren can add new ones to links_, which must not happen
  // while the map is being walked.
  std::vector<Link*> renamed;
  for (const auto& [item, link] : links_)
    if (isServer(link->GetNode()) && GetItemText(item) != link->GetNode().GetDisplayName(displayMode))
      renamed.push_back(link.get());
  for (const Link* link : renamed) {
    SetItemText(link->GetItem(), link->GetNode().GetDisplayName(displayMode));
    if (Link* const folder = linkOf(GetParentItem(link->GetItem()))) showChildren(*folder);
  }
}

void VDataExplorerTree::showChildren(Link& link) {
  link.ExpandChildren(*this, ExplorerExpansion::AsNodesSay);
  link.UpdatePicture(*this);  // Opening it may have logged on.
}

// Where there is nothing to choose from, the only item is selected: a server's only table.
void VDataExplorerTree::OnItemExpanded(HTREEITEM item, bool expanded) {
  const Link* const link = linkOf(item);
  if (expanded && link && !link->IsExpanding()) {
    // Answers the one child that is not an action, or 0 when there is none or more than one.
    const auto onlyChild = [this](HTREEITEM parent) {
      HTREEITEM found = 0;
      for (HTREEITEM child = GetChildItem(parent); child; child = GetNextSiblingItem(child)) {
        const Link* const shown = linkOf(child);
        if (!shown || isAction(shown->GetNode())) continue;
        if (found) return HTREEITEM(0);
        found = child;
      }
      return found;
    };
    // Goes down while there is one way to go. With a server, its one catalog and in it one table,
    // the table is selected. With two tables the walk ends at the catalog, which has children, so
    // the selection stays as it was.
    HTREEITEM last = item;
    while (HTREEITEM only = onlyChild(last)) last = only;
    if (!GetChildItem(last)) SelectItems(last, last);
  }
  ControlObject::OnItemExpanded(item, expanded);
}

// ---- What can be done with the selection

ExplorerNode* VDataExplorerTree::currentNode() const {
  const Link* const link = linkOf(GetSelectedItem());
  return link ? &link->GetNode() : nullptr;
}

std::vector<ExplorerNode*> VDataExplorerTree::selectedNodes() const {
  std::vector<ExplorerNode*> nodes;
  for (HTREEITEM item = GetFirstSelectedItem(); item; item = GetNextSelectedItem(item))
    if (const Link* const link = linkOf(item)) nodes.push_back(&link->GetNode());
  return nodes;
}

// When logging on these are the selected servers not yet in use; otherwise the tables, or a single
// document. isAlone is taken before anything is filtered out: a table and a database file selected
// together give the table alone, not both.
std::vector<ExplorerNode*> VDataExplorerTree::nodesToAdd() const {
  std::vector<ExplorerNode*> nodes = selectedNodes();
  const bool isAlone = nodes.size() == 1;
  std::erase_if(nodes, [&](const ExplorerNode* node) {
    if (logsOn()) return !isServer(*node) || node->IsInUse();
    return node->GetKind() != Kind::Table && !(isAlone && isDocument(*node));
  });
  return nodes;
}

// The only selected item, when it is an action; else 0.
HTREEITEM VDataExplorerTree::selectedAction() const {
  // With nothing selected the item is 0, for which there is no link, and the answer is 0.
  const HTREEITEM item = GetFirstSelectedItem();
  const Link* const link = linkOf(item);
  return link && isAction(link->GetNode()) && !GetNextSelectedItem(item) ? item : 0;
}

bool VDataExplorerTree::CanAdd() const {
  // When logging on, an action does not enable the button, but a double click still runs it
  // through AddCurrent.
  return !nodesToAdd().empty() || (!logsOn() && selectedAction());
}

bool VDataExplorerTree::CanRemove() const {
  const auto isLoggedOn = [](const ExplorerNode* node) {
    return isServer(*node) && node->IsInUse();
  };
  if (logsOn()) return std::ranges::any_of(selectedNodes(), isLoggedOn);
  const ExplorerNode* const current = currentNode();
  return current && current->GetKind() == Kind::Table && current->added;
}

bool VDataExplorerTree::CanKeep() const {
  const auto isSource = [](const ExplorerNode* node) {
    return canBeKept(*node);
  };
  return !IsFavoriteSelected() && std::ranges::any_of(selectedNodes(), isSource);
}

bool VDataExplorerTree::IsFavoriteSelected() const {
  const ExplorerNode* const current = currentNode();
  // The item standing in for missing children may count as a favorite by its place, but there is
  // nothing to delete or rename.
  return current && current->IsFavorite() && current->GetKind() != Kind::NoItems;
}

// ---- Adding

bool VDataExplorerTree::report(ErrorCode result) const {
  QMReportUnlessCancelled(result, GetParent());
  return !result;
}

// What it finds or makes stands beside it.
bool VDataExplorerTree::runAction(HTREEITEM action) {
  // The action must lie below another item. Its parent survives the deletion that follows, while
  // the action's own item and link do not, so the action is used before that and the parent is
  // selected afterwards.
  Link& around = *linkOf(GetParentItem(action));
  const CWaitCursor waiting;
  const ErrorCode result = session_.RunAction(linkOf(action)->GetNode());
  deleteItemsBelow(around.GetItem());
  showChildren(around);
  if (logsOn()) listConnections();
  SelectItems(around.GetItem(), around.GetItem());
  SetFocus();
  return report(result);
}

bool VDataExplorerTree::add(std::span<ExplorerNode* const> nodes) {
  // Nothing to add is no success, so AddSelected does not go on to call onChosen.
  if (nodes.empty()) return false;
  const CWaitCursor waiting;
  const ErrorCode result = session_.AddNodes(nodes);
  showOtherServers();
  if (logsOn()) listConnections();
  updatePictures();
  return report(result);
}

void VDataExplorerTree::AddSelected() {
  const HTREEITEM action = selectedAction();
  const bool isDone = action ? runAction(action) : add(nodesToAdd());
  if (GetSelectedCount() > 1) ClearSelection();
  // This comes last, as onChosen may end the dialog.
  if (isDone && onChosen) onChosen();
}

// Works on the item with the caret alone, even if more are selected. An action run from here does
// not call onChosen, so a dialog that only chooses stays open with what was found.
void VDataExplorerTree::AddCurrent() {
  ExplorerNode* const node = currentNode();
  if (!node) return;
  if (isAction(*node)) {
    runAction(GetSelectedItem());
    return;
  }
  if (logsOn() || (node->GetKind() != Kind::Table && !isDocument(*node))) return;
  const bool isAdded = add({&node, 1});
  ClearSelection();
  if (isAdded && onChosen) onChosen();
}

void VDataExplorerTree::OnItemDblClick(HTREEITEM item) {
  // AddCurrent goes by the caret, so the clicked item must be selected first.
  SelectItems(item, item);
  AddCurrent();
  ControlObject::OnItemDblClick(item);
}

// ---- Removing

void VDataExplorerTree::RemoveSelected() {
  remove(selectedNodes());
}

void VDataExplorerTree::remove(std::vector<ExplorerNode*> nodes) {
  std::erase_if(nodes, [&](const ExplorerNode* node) {
    return !node->IsInUse() || !(logsOn() ? isServer(*node) : node->GetKind() == Kind::Table);
  });
  if (nodes.empty()) return;
  const CWaitCursor waiting;
  // This must come before the nodes are removed: afterwards a node no longer finds its session,
  // and dropClosedConnections could not tell a server just closed from one that was never open.
  if (logsOn()) noteConnections();
  const ErrorCode result = session_.RemoveNodes(nodes);
  if (logsOn()) dropClosedConnections();
  updatePictures();
  ClearSelection();
  report(result);
}

// One session may serve several nodes, which are all closed with it.
void VDataExplorerTree::noteConnections() {
  for (const auto& [item, link] : links_) {
    ExplorerNode& node = link->GetNode();
    if (const DBSessionHandle open = node.FindSession(); open != kNoSession) node.session = open;
  }
}

// The nodes of servers that are logged off go. Data sources and files stay, closed.
void VDataExplorerTree::dropClosedConnections() {
  // Collected first, because deleteItem erases from links_ during the second loop.
  std::vector<Link*> closed;
  for (const auto& [item, link] : links_) {
    const ExplorerNode& node = link->GetNode();
    if (node.session != kNoSession && !node.IsInUse()) closed.push_back(link.get());
  }
  for (const Link* link : closed) {
    ExplorerNode& server = link->GetNode();
    ExplorerNode* const parent = server.GetParent();
    // Copied because deleteItem destroys the link that holds it.
    const HTREEITEM item = link->GetItem();
    deleteItemsBelow(item);
    server.DeleteChildren();
    server.ClearData();
    // Clears what noteConnections wrote, so that a node that stays is not taken for newly closed
    // the next time.
    server.session = kNoSession;
    server.expanded = false;
    // A server that lies in no list stays too.
    const ExplorerRole list = parent ? parent->GetRole() : ExplorerRole::Odbc;
    if (list == ExplorerRole::Odbc || list == ExplorerRole::DatabaseFiles) continue;
    deleteItem(item);
    // The node goes last, since the link deleted above refers to it.
    parent->RemoveChild(server);
  }
}

// ---- Favorites

void VDataExplorerTree::AddSelectedToFavorites() {
  for (const ExplorerNode* node : selectedNodes())
    if (canBeKept(*node)) AddToFavorites(*node);
}

void VDataExplorerTree::DeleteCurrentFavorite() {
  if (IsFavoriteSelected()) DeleteFavorite(*currentNode());
}

}  // namespace vr

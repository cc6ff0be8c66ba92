// The context menu of the explorer's tree, and the new names of favorites.
#include "database/access/registry/shown_server_type.h"
#include "designer/controls/dialog_with_help.h"
#include "designer/database/explorer/kept_sources.h"
#include "designer/database/explorer/window/explorer_tree.h"
#include "dialogs/data-explorer.h"
#include "framework/app/message.h"
#include "platform/window/application.h"
#include "platform/window/command_ui.h"
#include "platform/window/menu.h"

namespace vr {
namespace {

constexpr uint16_t kTreeMenu = 17539;
// The values are the command ids of the menu that openMenu loads, so they can only change together
// with that resource.
enum TreeCommand : uint16_t {
  kAddToReport = 45467,
  kShowProperties = 45468,
  kAddToFavorites = 45472,
  kRenameFavorite = 45473,
  kDeleteFavorite = 45474,
  kRemoveFromReport = 45508,
  kRefresh = 45520
};

class VDataSourcePropertiesDialog : public DialogWithHelp {
 public:
  VDataSourcePropertiesDialog(CWnd* parent, std::string properties)
      : DialogWithHelp(parent, kTemplate), properties_(std::move(properties)) {}

 private:
  using enum dataSourceProperties::Id;

  // The text is only shown, so there is nothing to take back when the dialog saves.
  bool TransferData(bool save) override {
    if (!save) setText(kProperties, properties_);
    return true;
  }

  const std::string properties_;
};

}  // namespace

// Enter does what a double click does. Once the table is there, it closes the dialog.
bool VDataExplorerTree::PreTranslateMessage(const Msg& m) {
  // The window is compared so that Enter in the edit box of a label, which is a window of its own,
  // still ends the editing. For a table already added, and when logging on, the key goes on to the
  // base class.
  if (m.id == WM_KEYDOWN && m.wParam == VK_RETURN && m.window == handle() && !logsOn() && CanAdd())
    if (const ExplorerNode* current = currentNode(); current && !current->added) {
      AddCurrent();
      return true;
    }
  if (m.id != WM_KEYDOWN || m.wParam != VK_F5) return ControlObject::PreTranslateMessage(m);
  Refresh();
  return true;
}

void VDataExplorerTree::OnItemRClick(HTREEITEM item) {
  // A click on the current item keeps a multiple selection, and one beside all items (item 0)
  // leaves the selection alone. A click on another item selects just that one, so the menu's
  // commands act on what was clicked.
  if (item && item != GetSelectedItem()) SelectItems(item, item);
  openMenu(GetCursorPos());
}

void VDataExplorerTree::openMenu(Point onScreen) {
  CMenu menu;
  // The tree itself is the menu's owner, so the commands arrive in its own OnMessage.
  if (menu.LoadMenu(kTreeMenu)) menu.TrackPopupMenu(onScreen, *this);
}

intptr_t VDataExplorerTree::OnMessage(const Msg& m) {
  if (m.id == WM_CONTEXTMENU) {
    openMenu(m.point());
    return 0;
  }
  // onCommand asks the tree for its current item, which sends this function another message. So only commands
  // may get there.
  return m.id == WM_COMMAND && onCommand(m) ? 1 : ControlObject::OnMessage(m);
}

bool VDataExplorerTree::onCommand(const Msg& m) {
  ExplorerNode* const node = currentNode();
  // Without a current node the menu item keeps its state, yet the update counts as handled.
  const auto enable = [&](bool on) {
    if (node) commandUi(m).Enable(on);
    return true;
  };
  const bool isTable = node && node->GetKind() == ExplorerNodeKind::Table;
  const bool isServer = node && node->GetKind() == ExplorerNodeKind::Server;
  switch (m.key()) {
    case command(kAddToReport): AddCurrent(); return true;
    case command(kRemoveFromReport):
      // remove filters once more: a node that is not in use, or is of the wrong kind for the task,
      // is dropped there and nothing happens.
      if (node) remove({node});
      return true;
    case command(kShowProperties): showProperties(); return true;
    // False, when there is no node or it was not kept, hands the message on to the base class.
    case command(kAddToFavorites): return node && AddToFavorites(*node);
    case command(kRenameFavorite): return EditLabel(GetSelectedItem());
    case command(kDeleteFavorite): DeleteCurrentFavorite(); return true;
    // This discards the session's tree, so `node` must not be used afterwards.
    case command(kRefresh): Refresh(); return true;

    case update(kAddToReport): return enable(isTable && !logsOn());
    case update(kRemoveFromReport): return enable(isTable && node->added);
    case update(kShowProperties): return enable(node && !node->GetOwnProperties().IsEmpty());
    case update(kAddToFavorites): return enable(isServer && !node->IsFavorite());
    case update(kRenameFavorite):
    case update(kDeleteFavorite): return enable(IsFavoriteSelected());
  }
  return false;
}

// A line for each entry, the node's own first.
void VDataExplorerTree::showProperties() const {
  const ExplorerNode* const node = currentNode();
  if (!node) return;
  const ExplorerProperties properties = node->GetAllProperties();
  std::string lines;
  // The number of a key is also the resource id of its caption, so each line reads caption=value.
  // Only the server type is turned into another text for display.
  for (const auto& [key, value] : properties.GetEntries())
    lines += resourceText(uint32_t(key)) + "=" +
             (key == ExplorerProperty::ServerType ? DBShownServerType(value) : value) + "\r\n";
  VDataSourcePropertiesDialog(GetParent(), lines).DoModal();
}

// ---- New names

// True refuses: only favorites get new names.
bool VDataExplorerTree::OnBeginLabelEdit(HTREEITEM item) {
  const Link* const link = linkOf(item);
  const bool isFavorite =
      link && link->GetNode().IsFavorite() && link->GetNode().GetKind() != ExplorerNodeKind::NoItems;
  return !isFavorite || ControlObject::OnBeginLabelEdit(item);
}

bool VDataExplorerTree::OnEndLabelEdit(HTREEITEM item, std::optional<std::string_view> text) {
  Link* const link = linkOf(item);
  // The text is missing when the editing was cancelled. False leaves the old label in place; true
  // accepts the new one.
  return link && text && renameFavorite(link->GetNode(), std::string(*text));
}

// The new file is there before the old one goes.
bool VDataExplorerTree::renameFavorite(ExplorerNode& node, const std::string& name) const {
  // A node with the old name is made up front, since DeleteFavorite needs that name after `node`
  // has got the new one.
  const ExplorerNode old(node.GetKind(), node.GetName());
  const std::string description = node.GetDescription();
  // An unchanged name must stop here: the favorite would be saved under it and then deleted as the
  // old one.
  if (name.empty() || name == old.GetName()) return false;
  node.SetName(name);
  if (AddToFavorites(node)) {
    DeleteFavorite(old);
    return true;
  }
  // Nothing was saved, so the node gets back the name and description of the favorite that still
  // exists.
  node.SetName(old.GetName());
  node.SetDescription(description);
  return false;
}

}  // namespace vr

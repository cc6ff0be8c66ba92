// The tree in the explorer's dialog. It shows the session's nodes, and does with the selected ones what the
// buttons and its context menu say. What fails is shown to the user.
#pragma once
#include <functional>
#include <unordered_map>

#include "designer/database/explorer/node_link.h"
#include "designer/database/explorer/session.h"
#include "framework/dialogs/control_object.h"

namespace vr {

class VDataExplorerTree : public ControlObject<ExplorerTree> {
 public:
  VDataExplorerTree(CWnd* owner, uint16_t id, DataExplorerSession& session)
      : ControlObject(owner, id), session_(session) {}

  // Called when the user has chosen, where the task is only to choose.
  std::function<void()> onChosen;

  void Fill();
  void Refresh();  // Everything is fetched anew.

  // ---- What the buttons offer and do. "Current" is the item with the caret.
  bool CanAdd() const;
  bool CanRemove() const;
  bool CanKeep() const;  // as a favorite
  bool IsFavoriteSelected() const;

  void AddSelected();  // adds tables, or logs on
  void AddCurrent();
  void RemoveSelected();  // removes tables, or logs off
  void AddSelectedToFavorites();
  void DeleteCurrentFavorite();  // The favorite stays in sight until its folder is opened anew.

  bool PreTranslateMessage(const Msg&) override;

 protected:
  int GetImageIndex(uint32_t bitmap) override;
  void RemovePlaceholders(HTREEITEM) override {}  // The session keeps none beside real children.
  void AdoptLink(std::unique_ptr<DBExplorerNodeLink>) override;

  bool OnItemExpanding(HTREEITEM, bool expanding) override;
  void OnItemExpanded(HTREEITEM, bool expanded) override;
  void OnItemDblClick(HTREEITEM) override;
  void OnItemRClick(HTREEITEM) override;
  bool OnBeginLabelEdit(HTREEITEM) override;
  bool OnEndLabelEdit(HTREEITEM, std::optional<std::string_view>) override;
  intptr_t OnMessage(const Msg&) override;

 private:
  using Link = DBExplorerNodeLink;

  bool logsOn() const { return session_.GetTask().mode == DataExplorerTask::Mode::LogOn; }
  bool report(ErrorCode) const;
  Link* linkOf(HTREEITEM) const;
  ExplorerNode* currentNode() const;
  std::vector<ExplorerNode*> selectedNodes() const;
  std::vector<ExplorerNode*> nodesToAdd() const;
  HTREEITEM selectedAction() const;

  void listConnections();
  void open(Link&);
  void showChildren(Link&);
  void showOtherServers();
  void deleteItem(HTREEITEM);
  void deleteItemsBelow(HTREEITEM);
  void updatePictures();

  bool runAction(HTREEITEM);
  bool add(std::span<ExplorerNode* const>);
  void remove(std::vector<ExplorerNode*>);
  void noteConnections();
  void dropClosedConnections();

  void openMenu(Point onScreen);
  bool onCommand(const Msg&);
  void showProperties() const;
  bool renameFavorite(ExplorerNode&, const std::string& name) const;

  DataExplorerSession& session_;
  std::unordered_map<uint32_t, int> pictures_;  // their numbers by the ids of the bitmaps
  std::unordered_map<HTREEITEM, std::unique_ptr<Link>> links_;
};

}  // namespace vr

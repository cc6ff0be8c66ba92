// A tree of nodes that each carry an object of the program. A node is described by a record, which is then
// inserted:
//
//   NodeRecord record = CreateRecord();
//   SetRecordText(record, "Products");
//   SetRecordData(record, uintptr_t(object));
//   HTREEITEM node = InsertRecord(parent, record) ? FindRecordNode(record) : 0;
//   FreeRecord(record);
//
// Positions count the nodes in open branches, from 0. The node 0 and the position -1 stand for none. Whoever
// deletes nodes deletes their objects first.
#pragma once
#include <map>
#include <optional>

#include "framework/controls/tree_walk.h"
#include "platform/draw/font.h"

namespace vr {

enum class NodeRecord : uint32_t {};

class CNodeCtrl : public CTreeCtrl {
 public:
  // Takes the dialog's tree over, and answers what InitControl does. False: there is no such control.
  bool SubclassDlgItem(uint16_t id, CWnd& parent);
  virtual bool InitControl();  // Derived classes define their pictures and font here, and then call this.
  // The tree only keeps this value, for its owner.
  virtual void SetUserValue(uintptr_t value) { userValue_ = value; }
  uintptr_t GetUserValue() const { return userValue_; }
  // Then the focus moves without selecting. Ctrl with a click and Space change one node, Shift with a click
  // selects from the focus on, and nodes stay selected when their branch is closed.
  void EnableMultiSelect() { multiSelect_ = true; }

  // ---- Pictures and fonts. Their ids are never 0. A bitmap's top left pixel has the transparent colour.
  void SetPictureSize(Size pixels) { pictureSize_ = pixels; }  // Without it the first bitmap's size counts.
  // A check box for SetRecordStatePicture, which shows whether the node is selected. 0: there are seven
  // already.
  int DefinePicture(const Bitmap& unselected, const Bitmap& selected);
  int DefinePicturePair(const Bitmap& closed, const Bitmap& open);  // for SetRecordPicture
  int DefineFont(const LOGFONT&);

  // ---- Records. False: there is no such record, picture, font, parent or position.
  NodeRecord CreateRecord();
  bool SetRecordText(NodeRecord, std::string_view);
  bool SetRecordData(NodeRecord, uintptr_t data);
  bool SetRecordFont(NodeRecord, int font);  // All nodes are shown in the font that was inserted last.
  // A node with a picture of its own can be opened until MarkNodeChildless.
  bool SetRecordPicture(NodeRecord, int pair);
  bool SetRecordStatePicture(NodeRecord, int checkBox);  // 0: none
  bool InsertRecord(HTREEITEM parent, NodeRecord);       // as the last child
  virtual bool InsertTopLevelRecord(NodeRecord record) { return InsertRecord(0, record); }
  // Before the node at the position, as its sibling. A position behind the last one means the end of the top
  // level.
  virtual bool InsertRecordAtPosition(int position, NodeRecord);
  bool InsertRecordAfter(HTREEITEM sibling, NodeRecord);
  HTREEITEM FindRecordNode(NodeRecord) const;  // the node that it became
  void FreeRecord(NodeRecord record) { records_.erase(record); }

  // ---- Nodes
  void DeleteChildNodes(HTREEITEM);
  void DeleteNode(HTREEITEM);
  void DeleteAllNodes() { DeleteAllItems(); }
  bool ExpandNode(HTREEITEM, bool expand);  // false: it has no children
  bool IsNodeExpanded(HTREEITEM node) const { return GetItemState(node, TVIS_EXPANDED); }
  void MarkNodeChildless(HTREEITEM);  // The node loses its button and its pair of pictures.
  void SetNodeText(HTREEITEM node, std::string_view text) { SetItemText(node, text); }
  uintptr_t GetNodeData(HTREEITEM node) const { return GetItemData(node); }
  uintptr_t GetIndexData(int position) const { return GetNodeData(GetNodeAtIndex(position)); }

  int GetChildCount(HTREEITEM node) const { return countChildren(*this, node); }
  HTREEITEM GetFirstChild(HTREEITEM node) const { return GetChildItem(node); }
  HTREEITEM GetNextSibling(HTREEITEM node) const { return GetNextSiblingItem(node); }
  HTREEITEM GetParentNode(HTREEITEM node) const { return GetParentItem(node); }
  int GetNodeLevel(HTREEITEM) const;  // 0 at the top
  int GetTopLevelCount() const { return topLevel_.count(); }
  HTREEITEM GetTopLevelNode(int index) const { return topLevel_.itemAt(index); }
  int GetNodeCount() const { return shown_.count(); }
  HTREEITEM GetNodeAtIndex(int position) const { return shown_.itemAt(position); }
  int GetNodeIndex(HTREEITEM node) const { return shown_.positionOf(node); }

  // ---- The focus and the selection
  // These two are the same node, whether it is selected or not.
  HTREEITEM GetCurrentNode() const { return GetSelectedItem(); }
  HTREEITEM GetFocusNode() const { return GetSelectedItem(); }
  void SetFocusNode(HTREEITEM);
  void SetFocusIndex(int position) { SetFocusNode(GetNodeAtIndex(position)); }
  bool IsNodeSelected(HTREEITEM node) const { return GetItemState(node, TVIS_SELECTED); }
  bool IsIndexSelected(int position) const { return IsNodeSelected(GetNodeAtIndex(position)); }
  void SelectNode(HTREEITEM, bool select);
  void SelectIndex(int position, bool select) { SelectNode(GetNodeAtIndex(position), select); }
  void SelectAll(bool select);
  int GetSelectedCount() const;

  // ---- Drags
  bool HitTest(Point);  // whether a node's row is there
  HTREEITEM GetHitNode() const { return hitNode_; }
  void SetDropHighlight(HTREEITEM node) { SelectDropTarget(hasItem(*this, node) ? node : 0); }

 protected:
  // ---- Hooks. Their results count for nothing here.
  // A click on a node, after it was selected; or on its button, before it is opened or closed.
  virtual intptr_t OnNodeClick() { return 0; }
  // A double click, which opens and closes nothing by itself; or a key, before it opens or closes the node.
  virtual intptr_t OnNodeActivate() { return 0; }
  virtual intptr_t OnNodeBeginDrag() { return 0; }

  // ---- What a hook is about
  HTREEITEM GetNotifyNode() const { return notice_.node; }
  bool GetNotifyFlag163() const { return notice_.part == TVHT_ONITEMBUTTON; }  // The button was hit.
  bool GetNotifyFlag171() const { return notice_.part & TVHT_ONITEM; }         // Text or pictures were hit.
  int GetNotifyPicture() const;                                                // that was hit; 0: none
  bool IsNotifyNodeExpanded() const { return IsNodeExpanded(notice_.node); }

  intptr_t OnMessage(const Msg&) override;
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

 private:
  struct Record {
    TVITEM item;
    int font = 0;
  };
  struct Notice {
    HTREEITEM node = 0;
    uint32_t part = 0;  // TVHT_; 0 for a key
  };

  int addPictures(CImageList&, uint32_t kind, const Bitmap& first, const Bitmap& second);
  Record* find(NodeRecord);
  bool insert(NodeRecord, HTREEITEM parent, HTREEITEM after);
  void updatePictures(HTREEITEM);
  Notice noticeAt(Point) const;
  intptr_t withUserInput(const Msg&, Notice);
  void selectByPress(HTREEITEM, uintptr_t keys);
  void caretMoved(const NMTREEVIEW&);
  void userOpensOrCloses(HTREEITEM);

  uintptr_t userValue_ = 0;
  bool multiSelect_ = false;
  std::optional<Size> pictureSize_;
  CImageList pairs_, checkBoxes_;
  std::vector<LOGFONT> fonts_;
  int shownFont_ = 0;
  std::map<NodeRecord, Record> records_;
  uint32_t lastRecord_ = 0;
  mutable ItemPositions shown_{*this, ItemPositions::Order::Shown};
  mutable ItemPositions topLevel_{*this, ItemPositions::Order::TopLevel};
  HTREEITEM hitNode_ = 0;
  Notice notice_;
  std::optional<Notice> input_;  // the press or key that the tree is acting on
  // Whether the node that loses the focus, and the one that gets it, were selected before.
  bool oldWasSelected_ = false, newWasSelected_ = false;
};

}  // namespace vr

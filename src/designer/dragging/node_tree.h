// A tree whose nodes are objects of the program, made when their branch is first opened. Its owner says what
// may be dragged where.
//
//   struct Dimension : VTreeNode {
//     using VTreeNode::VTreeNode;
//     bool LoadChildren() override { ... }
//     bool CanDrag() const override { return true; }
//   };
//   tree.AddNode(std::make_unique<Dimension>("Region"));
//
// The parent hears of clicks and drags by the VM_TREE_ messages (framework/dialogs/private_messages.h).
#pragma once
#include <deque>

#include "designer/dragging/drag_tracker.h"
#include "framework/controls/node_control.h"

namespace vr {

class VTreeControl;

class VTreeNode {
 public:
  explicit VTreeNode(std::string text) : text_(std::move(text)) {}
  VTreeNode(const VTreeNode&) = delete;
  virtual ~VTreeNode() = default;

  VTreeControl* GetTree() const { return tree_; }  // null while it stands in none
  VTreeNode* GetParent() const { return parent_; }
  HTREEITEM GetHandle() const { return handle_; }
  const std::string& GetText() const { return text_; }
  const std::vector<std::unique_ptr<VTreeNode>>& GetChildren() const { return children_; }

  // It has the pictures of a branch, and a click opens or closes it. Set it before adding.
  bool isBranch = true;
  bool isChecked = false;

  // Null, and the node is gone: it could not be inserted.
  VTreeNode* AddChild(std::unique_ptr<VTreeNode>);
  VTreeNode* AddAfter(std::unique_ptr<VTreeNode>);  // a sibling behind this one
  virtual void Remove();                            // deletes it, with all below it
  virtual bool Expand(bool);                        // false: it has no children
  bool IsExpanded() const;
  virtual bool CanDrag() const { return false; }
  // Adds the node's children, unless they are there. Called each time before they are shown.
  // False: some could not be had. The tree takes no notice of that.
  virtual bool LoadChildren() { return true; }

 private:
  friend class VTreeControl;

  VTreeControl* tree_ = nullptr;
  VTreeNode* parent_ = nullptr;
  HTREEITEM handle_ = 0;
  std::string text_;
  std::vector<std::unique_ptr<VTreeNode>> children_;
};

struct VTreeDrag {
  VTreeControl* tree;
  VTreeNode* node;
  Point at;  // in the tree
};
inline const VTreeDrag& treeDragIn(const Msg& m) {
  return *reinterpret_cast<const VTreeDrag*>(m.lParam);
}

class VTreeControl : public CNodeCtrl {
 public:
  VTreeControl();
  ~VTreeControl() override;

  bool InitControl() override;     // also called Initialise
  bool plainClickToggles = false;  // A click selects as one with Ctrl does. EnableMultiSelect comes first.

  // Adds a node at the top level. Null: it could not be inserted.
  VTreeNode* AddNode(std::unique_ptr<VTreeNode>);
  const std::vector<std::unique_ptr<VTreeNode>>& GetNodes() const { return nodes_; }
  void DeleteAll();

  VTreeNode* GetSelectedNode() const { return nodeOf(GetCurrentNode()); }
  VTreeNode* NodeFromScreenPoint(Point);  // null: none is there
  void SetDropTargetAt(Point onScreen);   // Highlights the node there. Over none nothing changes.
  void ClearDropTarget();
  VTreeNode* GetDropTarget() const { return nodeOf(dropTarget_); }

 protected:
  intptr_t OnNodeClick() override;
  intptr_t OnNodeActivate() override;
  intptr_t OnNodeBeginDrag() override;
  intptr_t OnMessage(const Msg&) override;

 private:
  friend class VTreeNode;
  VTreeNode* nodeOf(HTREEITEM) const;
  VTreeNode* add(std::unique_ptr<VTreeNode>, VTreeNode* parent, VTreeNode* after);
  std::vector<std::unique_ptr<VTreeNode>>& siblingsOf(const VTreeNode&);
  intptr_t tellParent(uint32_t message, Point);

  std::vector<std::unique_ptr<VTreeNode>> nodes_;
  const Bitmap *closed_ = nullptr, *open_ = nullptr;
  int branchPictures_ = 0, font_ = 0;
  HTREEITEM dropTarget_ = 0;
  HTREEITEM dragged_ = 0;
  DragTracker drag_;
};

// Visits all nodes level by level, and loads them on the way.
class VTreeNodeIterator {
 public:
  explicit VTreeNodeIterator(VTreeControl& tree) : tree_(tree) { Reset(); }
  void Reset();
  VTreeNode* Next();  // null after the last

 private:
  VTreeControl& tree_;
  std::deque<VTreeNode*> pending_;
};

}  // namespace vr

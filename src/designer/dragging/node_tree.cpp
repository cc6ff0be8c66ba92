#include "designer/dragging/node_tree.h"

#include <algorithm>

#include "framework/dialogs/private_messages.h"
#include "framework/draw/shared_gdi.h"
#include "platform/window/application.h"

namespace vr {

// ---- Nodes

VTreeNode* VTreeNode::AddChild(std::unique_ptr<VTreeNode> child) {
  return tree_ ? tree_->add(std::move(child), this, nullptr) : nullptr;
}

VTreeNode* VTreeNode::AddAfter(std::unique_ptr<VTreeNode> sibling) {
  return tree_ ? tree_->add(std::move(sibling), parent_, this) : nullptr;
}

void VTreeNode::Remove() {
  if (!tree_) return;
  if (tree_->GetDropTarget() == this) tree_->ClearDropTarget();
  auto& siblings = tree_->siblingsOf(*this);
  const auto own = std::ranges::find_if(siblings, [this](const auto& node) { return node.get() == this; });
  const std::unique_ptr<VTreeNode> removed = std::move(*own);
  siblings.erase(own);
  tree_->DeleteNode(handle_);
}

bool VTreeNode::Expand(bool expand) {
  if (!tree_) return false;
  if (expand) LoadChildren();
  return tree_->ExpandNode(handle_, expand);
}

bool VTreeNode::IsExpanded() const {
  return tree_ && tree_->IsNodeExpanded(handle_);
}

// ---- The tree

VTreeControl::VTreeControl()
    : drag_(*this, {.onMove = [this](Point at) { drag_.Show(pointerFor(tellParent(VM_TREE_DRAG, at))); },
                    .onDrop =
                        [this](Point at) {
                          tellParent(VM_TREE_DROP, at);
                        }}) {}

VTreeControl::~VTreeControl() {
  for (const Bitmap* picture : {closed_, open_}) ReleaseSharedBitmap(picture);
}

bool VTreeControl::InitControl() {
  constexpr uint16_t kClosed = 4362, kOpen = 4361;
  closed_ = GetSharedBitmap(kClosed);
  open_ = GetSharedBitmap(kOpen);
  if (closed_ && open_) branchPictures_ = DefinePicturePair(*closed_, *open_);
  font_ = DefineFont(GetSharedDialogFont());
  return CNodeCtrl::InitControl();
}

VTreeNode* VTreeControl::nodeOf(HTREEITEM item) const {
  return item ? reinterpret_cast<VTreeNode*>(GetNodeData(item)) : nullptr;
}

std::vector<std::unique_ptr<VTreeNode>>& VTreeControl::siblingsOf(const VTreeNode& node) {
  return node.parent_ ? node.parent_->children_ : nodes_;
}

VTreeNode* VTreeControl::AddNode(std::unique_ptr<VTreeNode> node) {
  return add(std::move(node), nullptr, nullptr);
}

VTreeNode* VTreeControl::add(std::unique_ptr<VTreeNode> node, VTreeNode* parent, VTreeNode* after) {
  const NodeRecord record = CreateRecord();
  SetRecordText(record, node->text_);
  SetRecordData(record, uintptr_t(node.get()));
  if (font_) SetRecordFont(record, font_);
  if (node->isBranch && branchPictures_) SetRecordPicture(record, branchPictures_);
  const bool inserted =
      after ? InsertRecordAfter(after->handle_, record) : InsertRecord(parent ? parent->handle_ : 0, record);
  node->handle_ = FindRecordNode(record);
  FreeRecord(record);
  if (!inserted) return nullptr;

  node->tree_ = this;
  node->parent_ = parent;
  auto& siblings = siblingsOf(*node);
  auto place = siblings.end();
  if (after) {
    place = std::ranges::find_if(siblings, [after](const auto& other) { return other.get() == after; });
    ++place;
  }
  return siblings.insert(place, std::move(node))->get();
}

void VTreeControl::DeleteAll() {
  ClearDropTarget();
  drag_.End();
  if (*this) DeleteAllNodes();
  nodes_.clear();
}

VTreeNode* VTreeControl::NodeFromScreenPoint(Point onScreen) {
  return HitTest(ScreenToClient(onScreen)) ? nodeOf(GetHitNode()) : nullptr;
}

void VTreeControl::SetDropTargetAt(Point onScreen) {
  const VTreeNode* node = NodeFromScreenPoint(onScreen);
  if (node) SetDropHighlight(dropTarget_ = node->handle_);
}

void VTreeControl::ClearDropTarget() {
  if (std::exchange(dropTarget_, 0)) SetDropHighlight(0);
}

// ---- What the user does

intptr_t VTreeControl::OnNodeClick() {
  VTreeNode* node = nodeOf(GetNotifyNode());
  if (node && node->isBranch) node->Expand(!node->IsExpanded());
  if (CWnd* parent = GetParent()) parent->PostMessage(VM_TREE_CLICK, TREE_CLICK, intptr_t(this));
  return 0;
}

intptr_t VTreeControl::OnNodeActivate() {
  // A key hits neither the node's button nor its text and pictures.
  const bool byKey = !GetNotifyFlag171() && !GetNotifyFlag163();
  VTreeNode* node = nodeOf(GetNotifyNode());
  if (byKey) {
    if (node) node->Expand(!node->IsExpanded());
  } else if (CWnd* parent = GetParent()) {
    parent->PostMessage(VM_TREE_CLICK, TREE_DOUBLE_CLICK, intptr_t(this));
  }
  return 0;
}

intptr_t VTreeControl::OnNodeBeginDrag() {
  const VTreeNode* node = nodeOf(GetNotifyNode());
  if (!node || !node->CanDrag()) return 0;
  dragged_ = node->handle_;
  if (tellParent(VM_TREE_BEGIN_DRAG, ScreenToClient(GetCursorPos()))) drag_.Begin();
  return 0;
}

intptr_t VTreeControl::tellParent(uint32_t message, Point at) {
  const VTreeDrag drag{this, nodeOf(dragged_), at};
  CWnd* parent = GetParent();
  if (!parent || !drag.node) return message == VM_TREE_BEGIN_DRAG ? 0 : intptr_t(DragAnswer::None);
  return parent->SendMessage(message, 0, intptr_t(&drag));
}

intptr_t VTreeControl::OnMessage(const Msg& m) {
  if (const auto answer = drag_.Handle(m)) return *answer;
  if (m.id == WM_DESTROY) DeleteAll();
  if (m.id == WM_LBUTTONDOWN && plainClickToggles && m.wParam == MK_LBUTTON && HitTest(m.point())) {
    Msg toggles = m;
    toggles.wParam |= MK_CONTROL;
    return CNodeCtrl::OnMessage(toggles);
  }
  return CNodeCtrl::OnMessage(m);
}

// ---- The iterator

void VTreeNodeIterator::Reset() {
  pending_.clear();
  for (const auto& node : tree_.GetNodes()) pending_.push_back(node.get());
}

VTreeNode* VTreeNodeIterator::Next() {
  if (pending_.empty()) return nullptr;
  VTreeNode* node = pending_.front();
  pending_.pop_front();
  node->LoadChildren();
  for (const auto& child : node->GetChildren()) pending_.push_back(child.get());
  return node;
}

}  // namespace vr

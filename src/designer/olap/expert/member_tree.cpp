/*
 * Shows the members of a dimension as tree items, and turns a selection into marks and back.
 * AddDimension puts in the top items; branches are read later, when LoadChildren goes through
 * addChildren, addAll and add. An item holds its mark in isMarked and relation, and the control's
 * own selection only mirrors it: showMarks copies marks to the control, takeUserMark carries a
 * press back. Marks of members that are not loaded wait in unseen_ until takeMark hands them over.
 * ReadSelection therefore needs the top items in place, and write completes the marks before it
 * lists them.
 */
#include "designer/olap/expert/member_tree.h"

#include <algorithm>

#include "framework/app/message.h"
#include "framework/base/text.h"
#include "olap/cubes/alias_order.h"
#include "olap/cubes/component_error.h"
#include "platform/com/bstr.h"
#include "platform/window/message_box.h"
#include "platform/window/wait_cursor.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr std::string_view kPathSeparator = "\\\\";
constexpr uint32_t kMembersBelowSelected = 50110;  // a text

std::string textOfMember(IOlapMember& member, bool useAliases) {
  Bstr text;
  if (useAliases && succeeded(member.GetAlias(text.out())) && !text.text().empty()) return text.text();
  return succeeded(member.GetName(text.out())) ? text.text() : std::string();
}

std::string uniqueNameOf(IOlapMember& member) {
  Bstr name;
  return succeeded(member.GetUniqueName(name.out())) ? name.text() : std::string();
}

// Whether the first member stands above the second one. Both names are in lower case.
bool isAbove(std::string_view name, std::string_view other) {
  // The separator must follow the prefix, so `total` is above `total\\east` but not above
  // `totals`.
  return other.starts_with(name) && other.substr(name.size()).starts_with(kPathSeparator);
}

VOlapTreeItem& itemIn(const std::unique_ptr<VTreeNode>& node) {
  return static_cast<VOlapTreeItem&>(*node);
}

// The relation goes back too, because loadKept and unmark look at it without asking for isMarked.
void dropMark(VOlapTreeItem& item) {
  item.isMarked = false;
  item.relation = VOlapTreeItem::kAlone;
}

}  // namespace

// ---- Members

VOlapTreeItem::VOlapTreeItem(VOlapDimensionTreeCtrl& owner, ComPtr<IOlapMember> member)
    : VTreeNode(textOfMember(*member, owner.useAliases_)),
      owner_(owner),
      member_(std::move(member)),
      uniqueName_(uniqueNameOf(*member_)) {
  isBranch = false;  // A click marks or selects it.
}

bool VOlapTreeItem::LoadChildren() {
  if (isLoaded_) return *isLoaded_;
  // The result of this one try is kept. After a failure, later calls answer false without asking
  // the cube again, and the children read until then stay in the tree.
  isLoaded_ = false;
  const CWaitCursor wait;
  const HRESULT h = owner_.addChildren(*member_, this);
  if (GetChildren().empty()) owner_.MarkNodeChildless(GetHandle());
  return *(isLoaded_ = succeeded(h));
}

// ---- Filling

VOlapDimensionTreeCtrl::~VOlapDimensionTreeCtrl() {
  if (isFiltered_) static_cast<void>(dimension_->SetFilter(nullptr, 0));
}

// Has to run before members are added: add looks at checkBox_ to decide whether an item takes a
// mark. Where only one member can be selected, it stays 0.
bool VOlapDimensionTreeCtrl::InitControl() {
  if (use_ == Use::MarkSeveral) {
    EnableMultiSelect();
    const auto empty = LoadBitmap("MEMBERUNMARKED"), ticked = LoadBitmap("MEMBERMARKED");
    if (empty && ticked) checkBox_ = DefinePicture(*empty, *ticked);
  }
  return VTreeControl::InitControl();
}

HRESULT VOlapDimensionTreeCtrl::addChildren(IOlapMember& of, VOlapTreeItem* parent) {
  Members members;
  ComPtr<IOlapMember> child;
  HRESULT h = dimension_->GetFirstChild(&of, isFiltered_, child.out());
  while (succeeded(h) && child) {
    // The next sibling is asked for while child still holds the member. If a step fails, what was
    // read so far is still added, and the caller gets the failure.
    ComPtr<IOlapMember> next;
    h = dimension_->GetNextSibling(child.get(), isFiltered_, next.out());
    members.push_back(std::move(child));
    child = std::move(next);
  }
  addAll(std::move(members), parent);
  return h;
}

void VOlapDimensionTreeCtrl::addAll(Members members, VOlapTreeItem* parent) {
  if (useAliases_) std::ranges::stable_sort(members, {}, PlaceByAlias);
  for (ComPtr<IOlapMember>& member : members) add(std::move(member), parent);
}

VOlapTreeItem* VOlapDimensionTreeCtrl::add(ComPtr<IOlapMember> member, VOlapTreeItem* parent) {
  // Asks only for a first child, so that the item can show a button before its branch is read.
  // This must happen before member is moved away. A failure counts as no children.
  ComPtr<IOlapMember> child;
  const bool hasChildren =
      succeeded(dimension_->GetFirstChild(member.get(), isFiltered_, child.out())) && child;
  auto made = std::make_unique<VOlapTreeItem>(*this, std::move(member));
  auto* item =
      static_cast<VOlapTreeItem*>(parent ? parent->AddChild(std::move(made)) : AddNode(std::move(made)));
  if (!item) return nullptr;
  if (hasChildren) SetItem({.mask = TVIF_CHILDREN, .item = item->GetHandle(), .children = 1});
  if (checkBox_) {
    // The picture for an unmarked member. OlapButtonTree::ShowRows tells how it is found.
    SetItemState(item->GetHandle(), INDEXTOSTATEIMAGEMASK(-checkBox_ - 1), TVIS_STATEIMAGEMASK);
    takeMark(*item);
    SelectNode(item->GetHandle(), item->isMarked);
  }
  return item;
}

ErrorCode VOlapDimensionTreeCtrl::AddDimension(RDOlapDimensionFieldDefinition& field,
                                               const RDOlapDimensionSelection* offered) {
  if (auto e = field.GetDimension(dimension_)) return e;
  if (offered) return addOffered(*offered);
  int16_t hasHierarchy = 0;
  ComPtr<IOlapMember> member;
  HRESULT h = dimension_->GetRoot(&hasHierarchy, member.out());
  if (failed(h) || !member) return setComponentError(error::fieldObjectsFailed, h);
  // Without a hierarchy the root is the one item at the top. Otherwise the root is not shown, and
  // its children become level 0.
  if (!hasHierarchy) {
    add(std::move(member), nullptr);
    return 0;
  }
  h = addChildren(*member, nullptr);
  return failed(h) ? setComponentError(error::fieldObjectsFailed, h) : 0;
}

// The filter lists its members with all that they have below them, which the branches show.
ErrorCode VOlapDimensionTreeCtrl::addOffered(const RDOlapDimensionSelection& offered) {
  ComPtr<IOlapMemberFilter> filter;
  if (auto e = offered.GetMembers(*dimension_, filter)) return QMSetError(error::dimensionFilterNotSet, e);
  HRESULT h = dimension_->SetFilter(filter.get(), offered.lastGeneration);
  if (failed(h)) return setComponentError(error::dimensionFilterNotSet, h);
  isFiltered_ = true;
  std::string last;
  Members members;
  ComPtr<IOlapMember> member;
  for (h = filter->GetFirstMember(member.out()); succeeded(h) && member;
       h = filter->GetNextMember(member.out())) {
    const std::string name = lowerText(uniqueNameOf(*member));
    // Of `a`, `a\\b`, `a\\b\\c` and `d`, only `a` and `d` become top items, since last remains `a`
    // until `d` comes. This relies on the filter giving a member directly before those below it.
    if (!last.empty() && isAbove(last, name)) continue;
    last = name;
    members.push_back(member);
  }
  addAll(std::move(members), nullptr);
  return failed(h) ? setComponentError(error::fieldObjectsFailed, h) : 0;
}

bool VOlapDimensionTreeCtrl::CanFocusOpen() const {
  return focusItem() && ItemHasChildren(GetFocusNode());
}

// ---- One member

void VOlapDimensionTreeCtrl::SelectMember(std::string_view uniqueName) {
  // Goes down one level per round: for `a\\b` it finds `a`, opens it, and finds `a\\b` among the
  // children. If a level has no match, the search ends, and branches opened on the way stay open.
  const std::string sought = lowerText(uniqueName);
  const Items* items = &GetNodes();
  while (true) {
    const auto on = std::ranges::find_if(*items, [&](const auto& node) {
      const std::string name = lowerText(itemIn(node).GetUniqueName());
      return name == sought || isAbove(name, sought);
    });
    if (on == items->end()) return;
    VOlapTreeItem& item = itemIn(*on);
    if (lowerText(item.GetUniqueName()) == sought) {
      SetFocusNode(item.GetHandle());
      SelectNode(item.GetHandle(), true);
      EnsureVisible(item.GetHandle());
      return;
    }
    item.Expand(true);
    items = &item.GetChildren();
  }
}

std::string VOlapDimensionTreeCtrl::GetSelectedUniqueName() const {
  const VOlapTreeItem* item = focusItem();
  return item && IsNodeSelected(item->GetHandle()) ? item->GetUniqueName() : std::string();
}

// ---- Marks

template <class F>
void VOlapDimensionTreeCtrl::forEach(const Items& items, F&& f) const {
  for (const auto& node : items) {
    f(itemIn(node));
    forEach(node->GetChildren(), f);
  }
}

VOlapDimensionTreeCtrl::Levels VOlapDimensionTreeCtrl::markedLevels() const {
  Levels levels;
  forEach(GetNodes(), [&](const VOlapTreeItem& item) {
    if (!item.isMarked) return;
    const int level = GetNodeLevel(item.GetHandle());
    if (levels.top < 0 || level < levels.top) levels.top = level;
    levels.last = std::max(levels.last, level);
  });
  return levels;
}

bool VOlapDimensionTreeCtrl::HasMarks() const {
  return mode_ == RDOlapDimensionSelection::AllMembers || markedLevels().top >= 0;
}

// An item that has just been loaded is marked if an item above it is, for it too, or if the selection has it.
void VOlapDimensionTreeCtrl::takeMark(VOlapTreeItem& item) {
  // An item is marked by the mode, by a parent that keeps its children, or by an item further up
  // that keeps its descendants. So kChildren reaches the children, but not the grandchildren.
  const VOlapTreeItem* parent = item.GetParent();
  item.isMarked = mode_ == RDOlapDimensionSelection::AllMembers ||
                  (parent && parent->isMarked && parent->relation == VOlapTreeItem::kChildren);
  for (const VOlapTreeItem* above = parent; above && !item.isMarked; above = above->GetParent())
    item.isMarked = above->isMarked && above->relation == VOlapTreeItem::kDescendants;
  // The item's own entry also brings a relation, while a mark from above leaves kAlone. It is
  // erased so that openMarked finds only marks that still wait for their item.
  if (const auto own = unseen_.find(lowerText(item.GetUniqueName())); own != unseen_.end()) {
    item.isMarked = true;
    item.relation = own->second;
    unseen_.erase(own);
  }
}

void VOlapDimensionTreeCtrl::showMarks() {
  forEach(GetNodes(), [&](const VOlapTreeItem& item) {
    if (IsNodeSelected(item.GetHandle()) != item.isMarked) SelectNode(item.GetHandle(), item.isMarked);
  });
}

void VOlapDimensionTreeCtrl::MarkAll() {
  mode_ = RDOlapDimensionSelection::AllMembers;
  isChanged_ = true;
  unseen_.clear();
  forEach(GetNodes(), [](VOlapTreeItem& item) {
    item.isMarked = true;
    item.relation = VOlapTreeItem::kAlone;
  });
  showMarks();
}

void VOlapDimensionTreeCtrl::ClearMarks() {
  // The mode has to change as well, or takeMark would go on marking each loaded item, and mark
  // would do nothing.
  mode_ = RDOlapDimensionSelection::ListedMembers;
  isChanged_ = true;
  unseen_.clear();
  forEach(GetNodes(), dropMark);
  showMarks();
}

void VOlapDimensionTreeCtrl::MarkWithChildren() {
  if (VOlapTreeItem* item = focusItem()) mark(*item, VOlapTreeItem::kChildren);
}

void VOlapDimensionTreeCtrl::MarkWithDescendants() {
  if (VOlapTreeItem* item = focusItem()) mark(*item, VOlapTreeItem::kDescendants);
}

void VOlapDimensionTreeCtrl::toggle(VOlapTreeItem& item) {
  if (item.isMarked)
    unmark(item);
  else
    mark(item, VOlapTreeItem::kAlone);
}

void VOlapDimensionTreeCtrl::mark(VOlapTreeItem& item, int32_t relation) {
  if (mode_ == RDOlapDimensionSelection::AllMembers) return;
  isChanged_ = true;
  // Closes the gap up to the topmost marked level, taken before the item has its new mark. If that
  // is level 1 and the item is on level 3, its parents on levels 2 and 1 are marked, the one on
  // level 0 is not. Gaps below a newly marked item are left to fillGaps.
  if (const int top = markedLevels().top; top >= 0)
    for (VOlapTreeItem* above = item.GetParent();
         above && !above->isMarked && GetNodeLevel(above->GetHandle()) >= top; above = above->GetParent())
      above->isMarked = true;

  // What only its former relation kept goes with that.
  if (item.isMarked && item.relation == VOlapTreeItem::kDescendants) forEach(item.GetChildren(), dropMark);
  item.isMarked = true;
  item.relation = relation;
  const auto include = [](VOlapTreeItem& below) {
    below.isMarked = true;
    below.relation = VOlapTreeItem::kAlone;
  };
  if (relation == VOlapTreeItem::kDescendants) forEach(item.GetChildren(), include);
  if (relation == VOlapTreeItem::kChildren)
    for (const auto& child : item.GetChildren()) itemIn(child).isMarked = true;
  showMarks();
}

// Members that another one keeps with it stay: their own marks take over what that one has said of them.
void VOlapDimensionTreeCtrl::unmark(VOlapTreeItem& item) {
  constexpr uint32_t kAll = RDOlapDimensionSelection::AllMembers,
                     kListed = RDOlapDimensionSelection::ListedMembers;
  isChanged_ = true;
  const auto handDown = [](const Items& items) {
    for (const auto& node : items) itemIn(node).relation = VOlapTreeItem::kDescendants;
  };
  // Taking one member away ends the mode, so the top items take over. Say `t` has `a` and `b`, `a`
  // has `a1` and `a2`, and the closed `a1` is unmarked: `t` hands down to `a` and `b`, then `a` to
  // `a1` and `a2`. In the end `t` and `a` are marked alone, `a2` and `b` with their descendants,
  // and `a1` not at all.
  if (std::exchange(mode_, kListed) == kAll) handDown(GetNodes());
  std::vector<VOlapTreeItem*> path;  // from the top
  for (VOlapTreeItem* above = item.GetParent(); above; above = above->GetParent())
    path.insert(path.begin(), above);
  // Runs from the top, because an item may get kDescendants only in the step before, and must then
  // pass it on itself.
  for (VOlapTreeItem* above : path) {
    const bool keepsAll = above->relation == VOlapTreeItem::kDescendants;
    if (keepsAll) handDown(above->GetChildren());
    // The parent may have kept only its children, and the item as one of them.
    if (keepsAll || above == path.back()) above->relation = VOlapTreeItem::kAlone;
  }

  const int32_t relation = item.relation;
  dropMark(item);
  // An open branch keeps the marks of its children, each now with its own descendants. In a closed
  // one they go with the item.
  if (relation == VOlapTreeItem::kDescendants && item.IsExpanded()) {
    handDown(item.GetChildren());
  } else if (relation == VOlapTreeItem::kDescendants) {
    forEach(item.GetChildren(), dropMark);
  } else if (relation == VOlapTreeItem::kChildren && !item.IsExpanded()) {
    for (const auto& child : item.GetChildren()) dropMark(itemIn(child));
  }
  showMarks();
}

// ---- Selections

void VOlapDimensionTreeCtrl::ReadSelection(const RDOlapDimensionSelection& selection) {
  if (selection.mode == RDOlapDimensionSelection::AllMembers) {
    MarkAll();
  } else {
    ClearMarks();
    // ClearMarks has set ListedMembers, so the selection's own mode comes after it. The top items
    // take their marks from unseen_ at once, others when they are loaded.
    mode_ = selection.mode;
    for (const OlapMemberItem& member : selection.members)
      unseen_.emplace(lowerText(member.uniqueName), member.relation);
    for (const auto& node : GetNodes()) takeMark(itemIn(node));
    showMarks();
    openMarked(GetNodes());
  }
  // Comes last, because MarkAll and ClearMarks have set it.
  isChanged_ = false;
}

// Opens branches in which members of the selection lie.
void VOlapDimensionTreeCtrl::openMarked(const Items& items) {
  for (const auto& node : items) {
    VOlapTreeItem& item = itemIn(node);
    // Names that begin with this path stand side by side in the sorted map, so one lookup tells
    // whether there are any. The separator keeps the item's own entry out.
    const std::string path = lowerText(item.GetUniqueName()).append(kPathSeparator);
    const auto below = unseen_.lower_bound(path);
    if (below == unseen_.end() || !below->first.starts_with(path)) continue;
    item.Expand(true);
    openMarked(item.GetChildren());
  }
}

// Answers whether something had to be marked.
bool VOlapDimensionTreeCtrl::fillGaps(const Items& items, int level, int top) {
  bool filled = false;
  for (const auto& node : items) {
    VOlapTreeItem& item = itemIn(node);
    // Children come first, so that a mark climbs several levels in one pass. With top 0 and a mark
    // on level 3, the item above it on level 2 is marked, then the one on level 1.
    filled |= fillGaps(item.GetChildren(), level + 1, top);
    if (item.isMarked || level < top) continue;
    const bool isGap =
        std::ranges::any_of(item.GetChildren(), [](const auto& child) { return itemIn(child).isMarked; });
    item.isMarked = isGap;
    filled |= isGap;
  }
  return filled;
}

// Members that others keep with them get their own marks when they are loaded.
ErrorCode VOlapDimensionTreeCtrl::loadKept(const Items& items, bool keepsAll) const {
  for (const auto& node : items) {
    VOlapTreeItem& item = itemIn(node);
    // Passed down, so that kDescendants loads everything below the item, while kChildren loads one
    // level. The loaded items get their marks in add.
    const bool keepsBelow = keepsAll || (item.isMarked && item.relation == VOlapTreeItem::kDescendants);
    if ((keepsBelow || item.relation == VOlapTreeItem::kChildren) && !item.LoadChildren())
      return QMSetError(error::fieldObjectsFailed);
    if (auto e = loadKept(item.GetChildren(), keepsBelow)) return e;
  }
  return 0;
}

// Marks all children of a marked member that has no marked one, down to the last generation with marks.
ErrorCode VOlapDimensionTreeCtrl::fillEnds(const Items& items, int levelsBelow, bool& filled) {
  if (levelsBelow <= 0) return 0;
  const auto isMarked = [](const auto& node) {
    return itemIn(node).isMarked;
  };
  for (const auto& node : items) {
    VOlapTreeItem& item = itemIn(node);
    if (item.isMarked && std::ranges::none_of(item.GetChildren(), isMarked)) {
      if (!item.LoadChildren()) return QMSetError(error::fieldObjectsFailed);
      // The call below goes on from these new marks. If the last generation with marks is level 2,
      // a lone mark on level 0 spreads to level 1 and from there to level 2. A member without
      // children ends its branch early.
      for (const auto& child : item.GetChildren()) itemIn(child).isMarked = filled = true;
    }
    if (auto e = fillEnds(item.GetChildren(), levelsBelow - 1, filled)) return e;
  }
  return 0;
}

ErrorCode VOlapDimensionTreeCtrl::WriteSelection(RDOlapDimensionSelection& selection) {
  return write(selection, false);
}

ErrorCode VOlapDimensionTreeCtrl::WriteSelectionExpanded(RDOlapDimensionSelection& selection) {
  return write(selection, true);
}

ErrorCode VOlapDimensionTreeCtrl::write(RDOlapDimensionSelection& selection, bool singly) {
  const auto isSingle = [](const OlapMemberItem& member) {
    return member.relation == VOlapTreeItem::kAlone;
  };
  // An unchanged selection must still be written anew if each member is wanted by itself, but it
  // has the mode for all or a member with a relation.
  const bool isAsWanted = !singly || (selection.mode != RDOlapDimensionSelection::AllMembers &&
                                      std::ranges::all_of(selection.members, isSingle));
  if (!isChanged_ && isAsWanted) return 0;
  const bool filledGaps = fillGaps(GetNodes(), 0, markedLevels().top);
  bool filledEnds = false;
  if (singly) {
    // Comes before fillEnds, because the items loaded here can bring marks on a deeper level,
    // which markedLevels then has to count.
    if (auto e = loadKept(GetNodes(), mode_ == RDOlapDimensionSelection::AllMembers)) return e;
    if (auto e = fillEnds(GetNodes(), markedLevels().last, filledEnds)) return e;
  }
  std::string added = filledGaps ? resourceText(textId::parentMembersSelected) : "";
  if (filledEnds) added += (added.empty() ? "" : "\n") + resourceText(kMembersBelowSelected);
  if (!added.empty()) {
    showMarks();
    QMMessageBox(this, added, GetParent()->GetWindowText(), MB_OK | MB_ICONINFORMATION);
  }
  const CWaitCursor wait;
  // The caller's selection is replaced only after the last step that can answer an error.
  RDOlapDimensionSelection written(selection.dimension);
  written.mode = singly ? uint32_t(RDOlapDimensionSelection::ListedMembers) : mode_;
  if (singly) {
    if (auto e = listSingly(GetNodes(), written)) return e;
  } else if (mode_ != RDOlapDimensionSelection::AllMembers) {
    if (auto e = listMarks(GetNodes(), written)) return e;
  }
  if (auto e = written.UpdateGenerations(*dimension_)) return e;
  selection.CopyFrom(written);
  return 0;
}

// Leaves out what an item above keeps with it.
ErrorCode VOlapDimensionTreeCtrl::listMarks(const Items& items, RDOlapDimensionSelection& selection) const {
  for (const auto& node : items) {
    const VOlapTreeItem& item = itemIn(node);
    const VOlapTreeItem* parent = item.GetParent();
    // If `a` keeps its children `a1` and `a2`, and `a2` its descendants, then `a` and `a2` are
    // listed with their relations, and `a1` is left out.
    const bool isKept = parent && parent->isMarked && parent->relation == VOlapTreeItem::kChildren;
    if (item.isMarked && !(isKept && item.relation == VOlapTreeItem::kAlone))
      if (auto e = selection.AddMember(item.GetUniqueName(), item.relation)) return e;
    if (item.isMarked && item.relation == VOlapTreeItem::kDescendants) continue;
    if (auto e = listMarks(item.GetChildren(), selection)) return e;
  }
  return 0;
}

ErrorCode VOlapDimensionTreeCtrl::listSingly(const Items& items, RDOlapDimensionSelection& selection) const {
  for (const auto& node : items) {
    const VOlapTreeItem& item = itemIn(node);
    // Writing each mark as kAlone is complete only because write has called loadKept before.
    if (item.isMarked)
      if (auto e = selection.AddMember(item.GetUniqueName(), VOlapTreeItem::kAlone)) return e;
    if (auto e = listSingly(item.GetChildren(), selection)) return e;
  }
  return 0;
}

// ---- What the user does

// A press changes the mark of one member, whatever keys are held.
void VOlapDimensionTreeCtrl::takeUserMark() {
  VOlapTreeItem* item = use_ == Use::MarkSeveral ? focusItem() : nullptr;
  // The control has handled the input by now, so a difference between its selection and the mark
  // is the user's change. toggle brings both together again through showMarks.
  if (item && item->isMarked != IsNodeSelected(item->GetHandle())) toggle(*item);
}

intptr_t VOlapDimensionTreeCtrl::OnMessage(const Msg& m) {
  if (m.id == WM_RBUTTONDOWN) return 0;
  if (use_ == Use::SelectOne || (m.id != WM_LBUTTONDOWN && m.id != WM_KEYDOWN))
    return VTreeControl::OnMessage(m);
  Msg input = m;
  if (m.id == WM_LBUTTONDOWN) {
    input.wParam = MK_LBUTTON | MK_CONTROL;  // As if Ctrl were held, the press leaves other nodes selected.
    // Kept for OnNodeActivate. The second press of a double click arrives as WM_LBUTTONDBLCLK and
    // does not come through here, so the state before the first one stays.
    beforePress_ = {mode_, isChanged_, {}};
    forEach(GetNodes(), [&](VOlapTreeItem& item) {
      beforePress_.items.push_back({&item, item.isMarked, item.relation});
    });
  }
  const intptr_t answer = VTreeControl::OnMessage(input);
  if (*this) takeUserMark();
  return answer;
}

intptr_t VOlapDimensionTreeCtrl::OnNodeClick() {
  // The branch's button was hit, so the tree is about to open the branch.
  if (GetNotifyFlag163()) reinterpret_cast<VTreeNode*>(GetNodeData(GetNotifyNode()))->LoadChildren();
  return VTreeControl::OnNodeClick();
}

// A double click on a member opens or closes its branch, and takes back the mark that its first press has
// made.
intptr_t VOlapDimensionTreeCtrl::OnNodeActivate() {
  if (GetNotifyFlag171()) {
    if (use_ == Use::MarkSeveral) {
      mode_ = beforePress_.mode;
      isChanged_ = beforePress_.isChanged;
      // All items are put back, not only the one that was hit, because mark and unmark can also
      // change its parents, its siblings and what lies below it.
      for (const auto& [item, isMarked, relation] : beforePress_.items) {
        item->isMarked = isMarked;
        item->relation = relation;
      }
      showMarks();
    }
    auto* node = reinterpret_cast<VTreeNode*>(GetNodeData(GetNotifyNode()));
    // Comes after the marks are back, since items loaded now take theirs from those above them.
    node->Expand(!node->IsExpanded());
  }
  return VTreeControl::OnNodeActivate();
}

}  // namespace vr

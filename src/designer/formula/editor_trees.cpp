/*
 * Fills three docked trees and carries their state over refills and from one editor to the next.
 * That state is one static TreeMemory with the sort flag and the paths of open branches. A refill
 * replaces the items, so it first notes which branches are open, then fills the tree, then opens
 * the branches with those paths again. RememberBranches does the first step alone, and has to be
 * called while the trees still have their items.
 */
#include "designer/formula/editor_trees.h"

#include <unordered_set>

#include "designer/fields/tree_ids.h"
#include "framework/app/message.h"
#include "framework/controls/tree_walk.h"
#include "platform/window/style.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kFirstId = kFieldTreeId;  // The trees of functions and of operators follow.
constexpr uint32_t kTitles[] = {textId::fieldTreeTitle, textId::functionTreeTitle, textId::operatorTreeTitle};
constexpr uint32_t kTreeStyle =
    WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS;

struct TreeMemory {
  bool sorted = false;
  bool knowsBranches = false;                 // Until then, the first level is open.
  std::unordered_set<std::string> openPaths;  // the texts of an item and of those above it
};

TreeMemory& treeMemory() {
  static TreeMemory memory;
  return memory;
}

// A refill makes new items, so a branch is known by its texts: Name below Customer below Tables
// gives "Tables.Customer.Name".
std::string pathOf(const QMTreeCtrl& tree, HTREEITEM item) {
  std::string path = tree.GetItemText(item);
  while ((item = tree.GetParentItem(item))) path = tree.GetItemText(item) + "." + path;
  return path;
}

template <class Visit>
void forEachBranch(const QMTreeCtrl& tree, Visit visit) {
  // The next item is sought after the visit, so children that were added by opening a branch are
  // visited too.
  for (HTREEITEM item = tree.GetRootItem(); item; item = nextItemInDepth(tree, item))
    if (tree.ItemHasChildren(item) || tree.NeedsChildren(item)) visit(item, pathOf(tree, item));
}

void openBranches(QMTreeCtrl& tree) {
  const TreeMemory& memory = treeMemory();
  forEachBranch(tree, [&](HTREEITEM item, const std::string& path) {
    // Opening does not set knowsBranches, so in the first editor all three trees start with their
    // first level open.
    if (memory.openPaths.contains(path) || (!memory.knowsBranches && !tree.GetParentItem(item)))
      tree.Expand(item, true);
  });
}

void rememberBranches(const QMTreeCtrl& tree) {
  TreeMemory& memory = treeMemory();
  forEachBranch(tree, [&](HTREEITEM item, const std::string& path) {
    if (!tree.IsItemExpanded(item)) {
      // Only branches that the tree has now are updated; other paths stay remembered.
      memory.openPaths.erase(path);
      return;
    }
    memory.openPaths.insert(path);
    memory.knowsBranches = true;
  });
}

}  // namespace

// Each tree refers to its own pane, so the panes are made in place and must not be moved or
// copied.
FormulaEditorTrees::FormulaEditorTrees(CFrameWnd& frame, const Sources& sources)
    : frame_(frame),
      panes_{{{frame, kFirstId, sources[0]},
              {frame, kFirstId + 1, sources[1]},
              {frame, kFirstId + 2, sources[2]}}} {}

bool FormulaEditorTrees::Create() {
  for (size_t i = 0; i < panes_.size(); ++i) {
    Pane& pane = panes_[i];
    const auto id = uint16_t(kFirstId + i);
    if (!pane.bar.Create(resourceText(kTitles[i])) || !pane.tree.Create(kTreeStyle, {}, &pane.bar, id))
      return false;
    frame_.DockControlBar(pane.bar, DockSide::Left, frame_.GetClientRect().width() / 3);
    fill(pane);
    openBranches(pane.tree);
  }
  return true;
}

void FormulaEditorTrees::fill(Pane& pane) {
  if (auto e = pane.source.fill(pane.tree, AreSorted())) QMReportError(e, &frame_);
}

void FormulaEditorTrees::Refill(FormulaTree which) {
  Pane& pane = panes_[size_t(which)];
  rememberBranches(pane.tree);
  fill(pane);
  openBranches(pane.tree);
}

void FormulaEditorTrees::RefillAll() {
  for (size_t i = 0; i < panes_.size(); ++i) Refill(FormulaTree(i));
}

void FormulaEditorTrees::ToggleSorted() {
  // The flag changes first, because fill reads it.
  treeMemory().sorted = !treeMemory().sorted;
  RefillAll();
}

bool FormulaEditorTrees::AreSorted() {
  return treeMemory().sorted;
}

void FormulaEditorTrees::RememberBranches() const {
  for (const Pane& pane : panes_) rememberBranches(pane.tree);
}

std::optional<FormulaTree> FormulaEditorTrees::Find(uintptr_t id) const {
  if (id < kFirstId || id >= kFirstId + panes_.size()) return {};
  return FormulaTree(id - kFirstId);
}

std::optional<FormulaTree> FormulaEditorTrees::GetFocused() const {
  for (size_t i = 0; i < panes_.size(); ++i)
    if (CWnd::GetFocus() == &panes_[i].tree) return FormulaTree(i);
  return {};
}

}  // namespace vr

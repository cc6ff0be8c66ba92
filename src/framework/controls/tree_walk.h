// Ways through the items of a tree.
#pragma once
#include <unordered_map>
#include <vector>

#include "platform/window/tree.h"

namespace vr {

bool hasItem(const CTreeCtrl&, HTREEITEM);
bool liesInOpenBranches(const CTreeCtrl&, HTREEITEM);   // false also for an item that is gone
int countChildren(const CTreeCtrl&, HTREEITEM parent);  // the direct ones; of 0, the items at the top
// The item behind this one, depth first, in open and closed branches. 0 behind the last one below `branch`.
HTREEITEM nextItemInDepth(const CTreeCtrl&, HTREEITEM, HTREEITEM branch = 0);

// The positions of a tree's items in some order, from 0. The walk goes on from where it was, until the tree
// changes.
class ItemPositions {
 public:
  enum class Order : uint8_t { AllInDepth, Shown, TopLevel };
  ItemPositions(const CTreeCtrl& tree, Order order) : tree_(tree), order_(order) {}

  HTREEITEM itemAt(int position);  // 0: there is none
  int positionOf(HTREEITEM);       // -1: it has none
  int count();

 private:
  void forgetIfChanged();
  bool walkOn();

  const CTreeCtrl& tree_;
  Order order_;
  HWND window_ = 0;
  uint32_t changeCount_ = 0;
  std::vector<HTREEITEM> items_;
  std::unordered_map<HTREEITEM, int> positions_;
};

}  // namespace vr

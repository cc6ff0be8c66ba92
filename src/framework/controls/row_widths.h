// The widths of a list's rows, so that the widest is known at once, also after a row has gone.
#pragma once
#include <map>

namespace vr {

class RowWidths {
 public:
  void add(int width) { ++rows_[width]; }
  void remove(int width) {  // A width that was never added changes nothing.
    if (auto found = rows_.find(width); found != rows_.end() && --found->second == 0) rows_.erase(found);
  }
  void clear() { rows_.clear(); }
  int widest() const { return rows_.empty() ? 0 : rows_.rbegin()->first; }

 private:
  std::map<int, int> rows_;  // how many have each width
};

}  // namespace vr

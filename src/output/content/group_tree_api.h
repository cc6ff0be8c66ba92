// The tree of a report's groups, as the engine writes it for viewers (engine/totals/group_tree.cpp).
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/error.h"

namespace vr {

struct TreeGroup {
  std::vector<int32_t> path;  // its number within its parent, from the outermost level
  std::string name;
  bool hasMore = false;          // The stream leaves out what is inside it.
  std::vector<size_t> children;  // in GroupTree::groups
};

struct GroupTree {
  std::vector<TreeGroup> groups;
  std::vector<size_t> roots;
};

// Damaged bytes answer an error.
ErrorCode ReadGroupTree(std::string bytes, GroupTree&);

}  // namespace vr

// Reads the records that engine/totals/group_tree.cpp writes and lists.
#include <map>

#include "framework/files/memory_file.h"
#include "framework/objects/record_stream.h"
#include "output/content/group_tree_api.h"

namespace vr {
namespace {

constexpr uint16_t kTreeVersion = 1360, kMostTreeLevels = 25;
enum TreeTag : uint16_t { EndOfTree = 0, TreeRecord = 400, TreeGroupRecord, TreeLevelRecord, EndOfTreeLevel };

class TreeReader {
 public:
  TreeReader(QMTSLVStream& stream, GroupTree& tree) : stream_(stream), tree_(tree) {}

  ErrorCode read() {
    for (bool isFirst = true;; isFirst = false) {
      uint16_t tag, version;
      uint32_t length;
      if (auto e = stream_.ReadRecordHeader(tag, version, length)) return e;
      if (isFirst != (tag == TreeRecord)) return QMSetError(error::notSupported);
      if (tag == TreeGroupRecord)
        if (auto e = readGroup()) return e;
      if (tag == TreeLevelRecord) openInHierarchy_.clear();
      if (auto e = stream_.EndReadRecord()) return e;
      if (tag == EndOfTree) return 0;
    }
  }

 private:
  ErrorCode readGroup() {
    uint16_t levels = 0, depth = 0;
    int32_t children = 0, inHierarchy = 0;
    TreeGroup group;
    if (auto e = stream_.ReadCompactWord(levels)) return e;
    if (levels == 0 || levels > kMostTreeLevels) return QMSetError(error::notSupported);
    if (auto e = stream_.ReadString(group.name)) return e;
    group.path.resize(levels);
    for (int32_t& number : group.path)
      if (auto e = stream_.ReadCompactLong(number)) return e;
    if (auto e = stream_.ReadCompactLong(children)) return e;
    if (auto e = stream_.ReadCompactWord(depth)) return e;
    if (auto e = stream_.ReadCompactLong(inHierarchy)) return e;
    group.hasMore = children || inHierarchy;
    add(std::move(group), depth, children > 0);
    return 0;
  }

  // Groups of a hierarchy follow the one above them; the others stand in the group around them.
  void add(TreeGroup group, size_t depth, bool hasInside) {
    const std::vector<int32_t> around(group.path.begin(), group.path.end() - 1);
    if (around != around_) openInHierarchy_.clear();
    around_ = around;
    openInHierarchy_.resize(std::min(depth, openInHierarchy_.size()));

    const size_t index = tree_.groups.size();
    const auto parent = places_.find(around);
    std::vector<size_t>* siblings = &tree_.roots;
    if (!openInHierarchy_.empty())
      siblings = &childrenBelow(openInHierarchy_.back());
    else if (parent != places_.end())
      siblings = &childrenInside(parent->second);
    siblings->push_back(index);
    openInHierarchy_.push_back(index);
    if (hasInside) places_.emplace(group.path, index);
    tree_.groups.push_back(std::move(group));
  }

  // `hasMore` is for groups whose children the stream leaves out. This one has a child here. But where that
  // comes from the hierarchy, the groups inside may still be left out: they come with a later level.
  std::vector<size_t>& childrenInside(size_t index) {
    tree_.groups[index].hasMore = false;
    return tree_.groups[index].children;
  }
  std::vector<size_t>& childrenBelow(size_t index) {
    TreeGroup& group = tree_.groups[index];
    group.hasMore = places_.contains(group.path);
    return group.children;
  }

  QMTSLVStream& stream_;
  GroupTree& tree_;
  std::map<std::vector<int32_t>, size_t> places_;  // of the groups that have others inside
  std::vector<int32_t> around_;
  std::vector<size_t> openInHierarchy_;  // the last group and those above it
};

}  // namespace

ErrorCode ReadGroupTree(std::string bytes, GroupTree& tree) {
  QMMemFile file(std::move(bytes));
  QMTSLVStream stream(&file, kTreeVersion);
  return TreeReader(stream, tree).read();
}

}  // namespace vr

// The group tree, or a window of it, as viewers get it. All records have version 1360.
//
//   400 { levels, bits of the levels that are not hidden, groups of the first level }
//   for each level, if there are records:
//     402 { level, flags: 1 innermost, and other queries go deeper | 2 hierarchical }
//     401 { length of path, name, path, children, depth in hierarchy, children in hierarchy } ...
//     403
//   0
#include "engine/totals/totaller.h"
#include "framework/objects/record_stream.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

// In calls of BeginRecord the version is followed by how many bytes the record's length has; 0: it has no
// value.
constexpr uint16_t kVersion = 1360;
enum Tag : uint16_t { EndOfTree = 0, Tree = 400, Group, Level, EndOfLevel };
enum LevelFlag : uint8_t { MoreQueries = 1, Hierarchical = 2 };
constexpr uint32_t kUnlimited = ~0u;

class GroupTreeWriter {
 public:
  GroupTreeWriter(DSTotallerBase& totaller, QMTSLVStream& stream, const GroupTreeWindow& window)
      : totaller_(totaller),
        source_(totaller.GetDataSource()),
        stream_(stream),
        window_(window),
        start_(window.start ? *window.start : GroupPath{}),
        levels_(std::min(totaller.GetInfo().GetGroupCount(), GroupPath::kMostLevels)) {}

  ErrorCode write() {
    SubtotalHandle report;
    if (auto e = totaller_.FindSubtotal({}, report)) return e;
    if (auto e = writeHead(report ? report->GetChildCount() : 0)) return e;
    const int last =
        window_.depth && window_.start ? std::min<int>(start_.count + window_.depth, levels_) : levels_;
    for (level_ = 1; report && level_ <= last; ++level_)
      if (auto e = writeLevel(*report)) return e;
    return writeMark(EndOfTree);
  }

 private:
  const RDAreaPair* pairOf(uint16_t level) const {
    return source_.GetFormattedReport().GetAreaPairForLevel(level);
  }

  ErrorCode writeMark(Tag tag) {
    if (auto e = stream_.BeginRecord(tag, kVersion, 0)) return e;
    return stream_.EndRecord();
  }

  ErrorCode writeHead(uint32_t firstLevelGroups) {
    uint32_t shown = 1;
    for (uint16_t level = 1; level <= levels_; ++level)
      if (!pairOf(level) || !pairOf(level)->IsHidden()) shown |= 1u << level;
    const int levels = std::min<int>(totaller_.GetInfo().GetWriteLevelCount() - 1, GroupPath::kMostLevels);
    if (auto e = stream_.BeginRecord(Tree, kVersion, 1)) return e;
    if (auto e = stream_.WriteCompactShort(int16_t(levels))) return e;
    if (auto e = stream_.WriteDWord(shown)) return e;
    if (auto e = stream_.WriteCompactULong(firstLevelGroups)) return e;
    return stream_.EndRecord();
  }

  ErrorCode writeLevel(const DSSubtotalHandle& report) {
    const DSDataSourceManager* manager = source_.GetDataSourceManager();
    uint8_t flags = 0;
    if (level_ == totaller_.GetInfo().GetGroupCount() && manager && manager->GetLevelRanges().size() > 1)
      flags |= MoreQueries;
    if (pairOf(level_) && pairOf(level_)->UsesHierarchicalGrouping()) flags |= Hierarchical;
    if (auto e = stream_.BeginRecord(Level, kVersion, 1)) return e;
    if (auto e = stream_.WriteCompactWord(level_)) return e;
    if (auto e = stream_.WriteByte(flags)) return e;
    if (auto e = stream_.EndRecord()) return e;

    std::ranges::transform(window_.sizes, allowances_.begin(),
                           [](uint32_t size) { return size ? size : kUnlimited; });
    if (auto e = writeChildren(report)) return e;
    return writeMark(EndOfLevel);
  }

  // The first of as many groups as are allowed, with the one of the path in their middle.
  static uint32_t firstAround(uint32_t middle, uint32_t allowance, uint32_t count) {
    const uint32_t half = allowance / 2;
    if (count - middle >= half) return middle > half ? middle - half : 0;
    return count > allowance ? count - allowance : 0;
  }

  // Follows the path of the start to its group, and from there visits all groups that the window allows. If
  // a group of the path is on the written level and the window is limited, its neighbours are written too.
  ErrorCode writeChildren(const DSSubtotalHandle& parent) {
    const uint16_t outer = parent.GetLevel();
    const bool written = outer + 1 == level_;
    uint32_t& allowance = allowances_[outer];
    const uint32_t count = parent.GetChildCount();
    if (!allowance || !count) return 0;

    uint32_t first = outer == start_.count ? window_.firstIndex : 0, end = count;
    if (outer < start_.count) {
      first = start_.entry[outer];
      if (first < count && written && allowance != kUnlimited)
        first = firstAround(first, allowance, count);
      else
        end = first + 1;
    }
    if (first >= count) return QMSetError(error::invalidGroupPosition);
    for (uint32_t i = first; i < end && allowance; ++i) {
      // The records that name the groups may still have to be sorted.
      if (source_.CheckCancel(false)) return QMSetError(error::userCancelled);
      SubtotalHandle child;
      if (auto e = parent.GetChild(i, child)) return e;
      if (auto e = written ? writeGroup(*child) : writeChildren(*child)) return e;
      if (allowance != kUnlimited) --allowance;
    }
    return 0;
  }

  ErrorCode writeGroup(const DSSubtotalHandle& group) {
    const GroupPath path = source_.MakePathAbsolute(group.path);
    std::string name;
    if (auto e = totaller_.GetGroupName(name, group)) return e;
    if (auto e = stream_.BeginRecord(Group, kVersion, 2)) return e;
    if (auto e = stream_.WriteCompactWord(path.count)) return e;
    if (auto e = stream_.WriteStringInCharset(name)) return e;
    for (uint16_t i = 0; i < path.count; ++i)
      if (auto e = stream_.WriteCompactULong(path.entry[i])) return e;
    if (auto e = stream_.WriteCompactULong(group.GetChildCount())) return e;
    if (auto e = stream_.WriteCompactWord(group.GetHierarchyDepth())) return e;
    if (auto e = stream_.WriteCompactULong(group.GetHierarchyChildCount())) return e;
    return stream_.EndRecord();
  }

  DSTotallerBase& totaller_;
  DSDataSourceBase& source_;
  QMTSLVStream& stream_;
  const GroupTreeWindow& window_;
  const GroupPath start_;
  const uint16_t levels_;
  uint16_t level_ = 0;                                       // that is being written
  std::array<uint32_t, GroupPath::kMostLevels> allowances_;  // groups that may still be visited, from level 1
};

}  // namespace

ErrorCode DSTotallerBase::Write(QMTSLVStream& stream, const GroupTreeWindow& window) {
  return guarded([&] { return GroupTreeWriter(*this, stream, window).write(); });
}

}  // namespace vr

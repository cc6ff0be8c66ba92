#include "olap/values/outline_order.h"

#include <algorithm>
#include <functional>
#include <unordered_set>

#include "engine/grids/object/cross_tab_object.h"
#include "engine/value_grids/cross_tab_grid.h"
#include "engine/value_grids/node_text.h"

namespace vr {
namespace {

// Some members of a dimension, and those above them.
class PartOfOutline {
 public:
  // Takes lines of the same group. Answers false if they keep their order: those that are no members do, and
  // all others beside one that the outline does not have.
  bool Take(const DSCrossTabGrid& grid, Axis axis, const std::vector<uint32_t>& lines,
            OutlineOfGroups& outlines) {
    const size_t group = grid.GetNode(axis, lines[0]).GetLevel() - 1u;
    const RDGroupOptions* options = grid.GetCrossTab().GetDefinition().GetGroupOptions(axis, group);
    outline_ = options ? outlines.Find(axis, group) : nullptr;
    if (!outline_) return false;
    order_ = options->GetSortDirection();
    return std::ranges::all_of(
        lines, [&](uint32_t line) { return add(TextOfNode(grid.GetNode(axis, line)), line); });
  }

  // Lists all lines, each after those below it, and the highest ones.
  void List(std::vector<uint32_t>& lines, std::vector<uint32_t>& highest) {
    listBelow(MemberOutline::kNone, lines, &highest);
  }

 private:
  bool add(const std::string& name, uint32_t line) {
    const std::optional<uint32_t> member = outline_->Find(name);
    if (!member || !lines_.emplace(*member, line).second) return false;
    for (uint32_t at = *member; at != MemberOutline::kNone && known_.insert(at).second;
         at = outline_->At(at).parent)
      below_[outline_->At(at).parent].push_back(at);
    return true;
  }

  void listBelow(uint32_t parent, std::vector<uint32_t>& lines, std::vector<uint32_t>* highest) {
    std::vector<uint32_t>& members = below_[parent];
    const auto nameOf = [&](uint32_t member) -> const std::string& {
      return outline_->At(member).name;
    };
    std::ranges::sort(members);
    if (order_ == vrAscendingOrder) std::ranges::stable_sort(members, std::less<>(), nameOf);
    if (order_ == vrDescendingOrder) std::ranges::stable_sort(members, std::greater<>(), nameOf);
    for (const uint32_t member : members) {
      const auto line = lines_.find(member);
      const bool isShown = line != lines_.end();
      if (below_.contains(member)) listBelow(member, lines, isShown ? nullptr : highest);
      if (!isShown) continue;
      lines.push_back(line->second);
      if (highest) highest->push_back(line->second);
    }
  }

  const MemberOutline* outline_ = nullptr;
  VRSortDirection order_ = vrOriginalOrder;
  std::unordered_map<uint32_t, uint32_t> lines_;  // by member
  std::unordered_set<uint32_t> known_;
  std::unordered_map<uint32_t, std::vector<uint32_t>> below_;
};

}  // namespace

uint32_t MemberOutline::Add(std::string name, uint32_t parent) {
  const auto place = uint32_t(members_.size());
  places_.try_emplace(name, place);
  members_.push_back({std::move(name), parent});
  return place;
}

std::optional<uint32_t> MemberOutline::Find(std::string_view name) const {
  const auto found = places_.find(std::string(name));
  return found == places_.end() ? std::nullopt : std::optional(found->second);
}

// The lines that a total adds up stand before it. So each is settled before its total is.
ErrorCode DSCrossTabGrid::OrderByOutline(Axis axis, OutlineOfGroups& outlines) {
  std::vector<std::vector<uint32_t>> parts(GetCount(axis));  // of each total
  std::vector<uint32_t> roots;                               // lines that no total has taken so far
  std::vector<bool> isAdjusted(GetCount(axis));
  for (uint32_t total = 0; total < GetCount(axis); ++total) {
    DSGridNode& node = GetNode(axis, total);
    const auto first = std::ranges::find_if(
        roots, [&](uint32_t line) { return GetNode(axis, line).GetLevel() > node.GetLevel(); });
    std::vector<uint32_t>& lines = parts[total];
    lines.assign(first, roots.end());
    roots.erase(first, roots.end());
    roots.push_back(total);
    // A grand total over a single line repeats it. The total of a group stays in that case.
    if (lines.size() == 1 && node.GetLevel() == 0) node.hidden = true;

    std::vector<uint32_t> summed = lines;
    isAdjusted[total] = std::ranges::any_of(lines, [&](uint32_t line) { return isAdjusted[line]; });
    if (PartOfOutline members; lines.size() > 1 && members.Take(*this, axis, lines, outlines)) {
      lines.clear();
      std::vector<uint32_t> highest;
      members.List(lines, highest);
      if (highest.size() < lines.size()) {
        node.hidden = highest.size() == 1;
        for (uint32_t line : lines) GetNode(axis, line).isPartOfAnother = true;
        for (uint32_t line : highest) GetNode(axis, line).isPartOfAnother = false;
        summed = std::move(highest);
        isAdjusted[total] = true;
      }
    }
    if (isAdjusted[total])
      if (auto e = mergeFrom(axis, total, summed)) return e;
  }

  std::vector<uint32_t> places;
  const std::function<void(uint32_t)> place = [&](uint32_t line) {
    for (uint32_t part : parts[line]) place(part);
    places.push_back(line);
  };
  for (uint32_t root : roots) place(root);
  reorder(axis, places);
  return 0;
}

}  // namespace vr

// What the objects of one page share, as the page's stream collects it before it writes.
#pragma once
#include <algorithm>
#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace vr {

// Values that stand in the stream once. Equal ones have one index, that of the first.
template <class T>
class DistinctTable {
 public:
  using Comparison = bool (*)(const T&, const T&);
  explicit DistinctTable(Comparison areEqual) : areEqual_(areEqual) {}

  void Add(const T* value) {  // Null is ignored.
    if (!value || indexes_.contains(value)) return;
    const auto found = std::ranges::find_if(distinct_, [&](const T* one) { return areEqual_(*one, *value); });
    indexes_.emplace(value, int16_t(found - distinct_.begin()));
    if (found == distinct_.end()) distinct_.push_back(value);
  }
  int16_t GetIndex(const T* value) const {  // Answers -1 if it was not added.
    const auto found = indexes_.find(value);
    return found == indexes_.end() ? int16_t(-1) : found->second;
  }
  auto begin() const { return distinct_.begin(); }
  auto end() const { return distinct_.end(); }

 private:
  Comparison areEqual_;
  std::vector<const T*> distinct_;
  std::unordered_map<const T*, int16_t> indexes_;
};

class RDReportDefinition;

// Things that count by themselves in each report whose parts are on the page.
template <class T>
class ByReport {
 public:
  const std::vector<T*>& Of(const RDReportDefinition* report) const {
    static const std::vector<T*> none;
    const auto group = std::ranges::find(groups_, report, &Group::report);
    return group == groups_.end() ? none : group->members;
  }
  // Adds an entry behind those that do not follow it in the order; without an order, at the end.
  template <class Order = bool (*)(const T&, const T&)>
  void Add(
      const RDReportDefinition* report, T& member,
      Order isBefore = [](const T&, const T&) { return false; }) {
    auto group = std::ranges::find(groups_, report, &Group::report);
    if (group == groups_.end()) group = groups_.insert(group, {report, {}});
    std::vector<T*>& members = group->members;
    if (!group->known.insert(&member).second) return;
    const auto behind =
        std::ranges::upper_bound(members, &member, [&](const T* a, const T* b) { return isBefore(*a, *b); });
    if (behind != members.end()) group->indexes.clear();
    members.insert(behind, &member);
  }
  int16_t GetIndex(const RDReportDefinition* report,
                   const T& member) const {  // Answers -1 if it is not there.
    const auto group = std::ranges::find(groups_, report, &Group::report);
    if (group == groups_.end()) return -1;
    for (size_t i = group->indexes.size(); i < group->members.size(); ++i)
      group->indexes.emplace(group->members[i], int16_t(i));
    const auto found = group->indexes.find(&member);
    return found == group->indexes.end() ? int16_t(-1) : found->second;
  }

 private:
  struct Group {
    const RDReportDefinition* report;
    std::vector<T*> members;
    std::unordered_set<const T*> known;
    mutable std::unordered_map<const T*, int16_t> indexes;  // of the first members
  };
  std::vector<Group> groups_;
};

}  // namespace vr

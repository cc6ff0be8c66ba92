// What has changed in a report since its records were read.
#pragma once
#include <cstdint>
#include <initializer_list>

namespace vr {

enum class Change : uint8_t {
  ReadFields,           // a column or SQL expression that is read with each record
  BeforeReadingFields,  // a column whose value is known before records are read
  Tables,               // the tables of the used columns
  Filter,               // the supplementary selection: a second formula that each record must pass
  GroupSelection,
  SortKeys,   // of the records
  GroupSort,  // the order of groups by their totals
  Groups,
  // For groups in specified order that discard the records of all groups which the order does not name. (The
  // names come from RDGroupOptions::IsSpecifiedOrderWithOthersKept, which is true for these groups.)
  KeptOthersGroups,  // such a group has changed or come
  KeptOthersGone,    // such a group has gone, or no longer discards the others
  GroupTopN,
  GroupNameFormula,
  Summaries,
  RunningTotals,
  BeforeReadingFormulas,
  WhileReadingFormulas,
  WhilePrintingFormulas,
  SectionFormulas,  // which print-time formulas the sections show
  CrossTabs,
  Alerts,  // what a condition or a message rests on
};

class Changes {
 public:
  constexpr Changes() = default;
  constexpr Changes(std::initializer_list<Change> changes) {
    for (Change change : changes) Add(change);
  }
  static constexpr Changes All() {
    Changes all;
    all.bits_ = ~0u;
    return all;
  }

  constexpr void Add(Change change) { bits_ |= 1u << uint8_t(change); }
  constexpr void Add(Changes other) { bits_ |= other.bits_; }
  constexpr bool Has(Change change) const { return bits_ >> uint8_t(change) & 1; }
  constexpr bool HasAnyOf(Changes mask) const { return bits_ & mask.bits_; }
  constexpr bool IsEmpty() const { return !bits_; }
  constexpr bool operator==(const Changes&) const = default;

  constexpr bool HasAnyChange() const;
  constexpr bool HasGroupingChange() const;

 private:
  uint32_t bits_ = 0;
};

// The totals have to be made anew.
inline constexpr Changes kGroupingChanges{Change::Summaries, Change::Groups,    Change::CrossTabs,
                                          Change::GroupSort, Change::GroupTopN, Change::GroupNameFormula};
// These too, as the records are taken anew.
inline constexpr Changes kChangesOfTotals = [] {
  Changes changes{Change::Filter, Change::Alerts, Change::WhileReadingFormulas};
  changes.Add(kGroupingChanges);
  return changes;
}();
// Changes that only say more about Change::Groups.
inline constexpr Changes kChangesOfOthers{Change::KeptOthersGroups, Change::KeptOthersGone};

constexpr bool Changes::HasGroupingChange() const {
  return HasAnyOf(kGroupingChanges);
}
constexpr bool Changes::HasAnyChange() const {
  return bits_ & ~kChangesOfOthers.bits_;
}

}  // namespace vr

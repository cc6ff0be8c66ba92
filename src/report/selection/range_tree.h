// What record selections say about single fields, as a tree by which a server can be asked:
//
//   {Orders.Id} > 3 and ({Customers.Name} = "A" or {Customers.City} = "B")    And { Id, Or { Name, City } }
//
// Under one connective the ranges of a field are one leaf, where they can be combined. What no range can say
// is true: then the tree admits more records than are selected.
#pragma once
#include <functional>
#include <map>
#include <vector>

#include "report/selection/selection_analysis.h"
#include "report/selection/selection_ranges.h"
#include "values/value_order.h"

namespace vr {

struct ReadRequest;

struct SelectionRangeNode {
  enum Kind : uint8_t { True, Ranges, And, Or };

  // The value of a field in a record; null for null.
  using ValueOf = std::function<const void*(RDFieldDefinition&)>;
  bool Admits(const ValueOf&) const;
  // Whether it admits all records that the other one does. False also where ranges cannot tell.
  bool Includes(const SelectionRangeNode& other) const;

  Kind kind = True;
  SelectionRangeSet ranges = SelectionRangeSet();  // Only the kind Ranges has them.
  std::vector<SelectionRangeNode> children;  // Two or more of And and Or, neither True nor of the same kind.
  bool isReordered = false;  // Ranges of a later child were joined with those of an earlier one.

 private:
  // Whether one node includes another. Ways through nested alternatives lead to the same two many times over.
  using Known = std::map<std::pair<const SelectionRangeNode*, const SelectionRangeNode*>, bool>;

  bool admitsNull(const RDFieldDefinition&) const;
  bool mayStopAtNull(const SelectionRangeNode& records) const;  // at one of the fields that it is about
  bool hasWiderAlternative(const SelectionRangeNode& other, Known&) const;
  bool includes(const SelectionRangeNode& other, Known&) const;
  bool compare(const SelectionRangeNode& other, Known&) const;
};

// The records of one group, or of all groups of a level but some. Groups tell more values apart than
// conditions do: {Name} = "Bo" also holds for "Bo ", which is another group.
struct DrilledGroups {
  RDFieldDefinition* field;
  ValueOrder order;
  std::vector<ValueBytes> values;
  bool areLeftOut = false;

  bool Admits(const void* value) const;
};

class ServerSelectionRangeTree final : public SelectionAccumulator {
 public:
  // Each of these adds one more condition that must hold.
  ErrorCode AddSelection(const SelectionItem&, bool& analysable) override;  // Also called Build.
  void AddRange(std::vector<SelectionRangeSet> alternatives);
  void Merge(SelectionRangeNode);
  void AddGroups(DrilledGroups groups) { groups_.push_back(std::move(groups)); }

  const SelectionRangeNode& GetRoot() const { return root_; }  // The root is True when nothing is restricted.
  const std::vector<DrilledGroups>& GetGroups() const { return groups_; }  // They only narrow the ranges.

  // Makes the tree the request's selection, and names the SQL expressions that it is about. A driver is given
  // as much of it as it understands (pushed_selection.h). Also called MakeIndexedCopy and CollectFieldRanges.
  void DescribeTo(ReadRequest&) const;

 private:
  SelectionRangeNode root_;
  std::vector<DrilledGroups> groups_;
};

}  // namespace vr

/*
 * Reduces a selection to a tree of And, Or and field ranges, in which True stands for a condition
 * that limits nothing. nodeOf builds the tree from a formula, joined and append flatten it and
 * combine ranges of one field, and Merge adds each new condition to the root with And. The
 * finished tree tests records, tells whether it includes another selection, and is described to a
 * server. Since a formula stops at nulls, the order of alternatives matters, and isReordered
 * records where it was lost.
 */
#include "report/selection/range_tree.h"

#include <algorithm>

#include "database/access/server/push_down.h"

namespace vr {
namespace {

using Node = SelectionRangeNode;

bool isCombined(Node& node, const Node& more, Node::Kind connective) {
  if (node.kind != Node::Ranges || more.kind != Node::Ranges || node.ranges.field != more.ranges.field)
    return false;
  // A failed attempt must leave `node` intact, because append goes on to offer `more` to the next
  // child.
  return connective == Node::And ? node.ranges.Intersect(more.ranges, {.keepOnFailure = true})
                                 : node.ranges.Union(more.ranges, /*keepOnFailure=*/true);
}

void append(Node& parent, Node child) {
  if (child.kind == parent.kind) {
    parent.isReordered |= child.isReordered;
    for (Node& one : child.children) append(parent, std::move(one));
    return;
  }
  // The predicate itself combines, and the search ends at the first success. If `a`, `b` and then
  // another range of `a` arrive, the last is merged into the first and now stands before `b`,
  // which sets isReordered.
  const auto same =
      std::ranges::find_if(parent.children, [&](Node& one) { return isCombined(one, child, parent.kind); });
  if (same == parent.children.end())
    parent.children.push_back(std::move(child));
  else
    parent.isReordered |= same + 1 != parent.children.end();
}

// True drops out of an And but swallows an Or. A single remaining operand is returned itself, so
// And and Or nodes have at least two children; with none left the result is True.
Node joined(Node::Kind connective, std::vector<Node> operands) {
  Node all{connective};
  for (Node& one : operands) {
    if (one.kind != Node::True)
      append(all, std::move(one));
    else if (connective == Node::Or)
      return {};
  }
  if (all.children.size() > 1) return all;
  return all.children.empty() ? Node() : Node(std::move(all.children.front()));
}

Node leaf(SelectionRangeSet ranges) {
  return ranges.kind == RangeKind::Any ? Node() : Node{Node::Ranges, std::move(ranges)};
}

Node nodeOf(const SelectionItem& item, bool& analysable) {
  if (item.kind != SelectionItem::And && item.kind != SelectionItem::Or)
    return leaf(SelectionRangeSet::FromFormula(item, analysable).value_or(SelectionRangeSet()));
  const Node::Kind connective = item.kind == SelectionItem::And ? Node::And : Node::Or;
  std::vector<Node> operands;
  for (const SelectionItem& operand : item.operands) {
    if (connective == Node::Or && operand.IsNeverTrue())
      analysable = false;  // It may still stop at a null, where the others would select.
    else
      operands.push_back(nodeOf(operand, analysable));
  }
  return joined(connective, std::move(operands));
}

// What the database has no words for stays true, and the server is not taken to select the whole.
SQLSelection describe(const Node& node, ReadRequest& request) {
  if (node.kind == Node::Ranges) {
    auto ranges = node.ranges.FromFieldList();
    // The limit keeps the index, one less than the new count, within 16 bits.
    if (!ranges || request.ranges.size() == UINT16_MAX || !DBNameInRequest(*node.ranges.field, request))
      return {};
    request.ranges.push_back(std::move(*ranges));
    return {.kind = SQLSelectionNode::Range, .range = uint16_t(request.ranges.size() - 1)};
  }
  // No True node gets here: DescribeTo skips such a root, and joined leaves none among the
  // children.
  SQLSelection selection{node.kind == Node::And ? SQLSelectionNode::And : SQLSelectionNode::Or};
  for (const Node& child : node.children) selection.children.push_back(describe(child, request));
  return selection;
}

}  // namespace

bool SelectionRangeNode::Admits(const ValueOf& valueOf) const {
  const auto admits = [&](const Node& child) {
    return child.Admits(valueOf);
  };
  switch (kind) {
    case Ranges: return ranges.Admits(valueOf(*ranges.field));
    case Or: return std::ranges::any_of(children, admits);
    // Covers And and also True, which has no children and so admits everything.
    default: return std::ranges::all_of(children, admits);
  }
}

// Asks whether a record admitted by this tree may have a null in the field. Ranges of other fields
// say nothing about it and so allow it.
bool SelectionRangeNode::admitsNull(const RDFieldDefinition& field) const {
  const auto admits = [&](const Node& child) {
    return child.admitsNull(field);
  };
  switch (kind) {
    case Ranges: return ranges.field != &field || ranges.Admits(nullptr);
    case Or: return std::ranges::any_of(children, admits);
    default: return std::ranges::all_of(children, admits);
  }
}

// Asks whether any field tested below this node may be null in the records that `records` admits.
bool SelectionRangeNode::mayStopAtNull(const SelectionRangeNode& records) const {
  if (kind == Ranges) return records.admitsNull(*ranges.field);
  return std::ranges::any_of(children, [&](const Node& child) { return child.mayStopAtNull(records); });
}

// A formula stops at the first null that it meets, and then selects nothing, whatever its later alternatives
// say.
bool SelectionRangeNode::hasWiderAlternative(const SelectionRangeNode& other, Known& known) const {
  // Take `a = 1 or b = 2` against `b = 2`. The second alternative is wide enough, but `a` may be
  // null in those records and stop the formula first, so the answer is false. Against `a = 1`
  // nothing comes before the first alternative, and it counts. After reordering, all other
  // alternatives are checked, not just the earlier ones.
  for (auto one = children.begin(); one != children.end(); ++one) {
    const auto stops = [&](const Node& child) {
      return &child != &*one && child.mayStopAtNull(other);
    };
    if (one->includes(other, known) &&
        std::none_of(children.begin(), isReordered ? children.end() : one, stops))
      return true;
  }
  return false;
}

bool SelectionRangeNode::Includes(const SelectionRangeNode& other) const {
  Known known;
  return includes(other, known);
}

bool SelectionRangeNode::includes(const SelectionRangeNode& other, Known& known) const {
  // Answers are kept by the addresses of both nodes, so neither tree may change during a call. The
  // iterator is used again after compare has added further pairs, so Known must keep iterators
  // valid on insertion. The provisional entry is not read early, as each step descends on one
  // side.
  const auto [pair, isNew] = known.try_emplace({this, &other});
  if (isNew) pair->second = compare(other, known);
  return pair->second;
}

// True means that inclusion was shown; false may mean just that it was not. The order of the cases
// matters. The alternatives of `other` are split first, since different children here may cover
// them. This And is split before that of `other`: with `a = 1 and b = 2` on both sides, no single
// child of `other` implies the whole, but each condition here finds its match.
bool SelectionRangeNode::compare(const SelectionRangeNode& other, Known& known) const {
  const auto isNarrower = [&](const Node& child) {
    return includes(child, known);
  };
  const auto isWider = [&](const Node& child) {
    return child.includes(other, known);
  };
  if (kind == True) return true;
  if (other.kind == Or) return std::ranges::all_of(other.children, isNarrower);
  if (kind == And) return std::ranges::all_of(children, isWider);
  if (kind == Or && hasWiderAlternative(other, known)) return true;
  if (other.kind == And) return std::ranges::any_of(other.children, isNarrower);
  return kind == Ranges && other.kind == Ranges && ranges.Includes(other.ranges);
}

bool DrilledGroups::Admits(const void* value) const {
  // With the values 3 and 4, 3 is refused if they are left out and admitted if not; for 7 it is
  // the reverse.
  return areLeftOut ==
         std::ranges::none_of(values, [&](const ValueBytes& one) { return order(value, one.data()) == 0; });
}

// The code answered is 0 in every case; what could not be analysed shows in `analysable`, which
// the caller must set to true beforehand.
ErrorCode ServerSelectionRangeTree::AddSelection(const SelectionItem& item, bool& analysable) {
  Merge(nodeOf(item, analysable));
  return 0;
}

// One alternative that limits nothing, or an empty list, makes the whole Or True, and the root
// stays as it was.
void ServerSelectionRangeTree::AddRange(std::vector<SelectionRangeSet> alternatives) {
  std::vector<Node> operands;
  for (SelectionRangeSet& one : alternatives) operands.push_back(leaf(std::move(one)));
  Merge(joined(Node::Or, std::move(operands)));
}

void ServerSelectionRangeTree::Merge(SelectionRangeNode node) {
  root_ = joined(Node::And, {std::move(root_), std::move(node)});
}

void ServerSelectionRangeTree::DescribeTo(ReadRequest& request) const {
  // Ranges are named by their index in this list, so it must start empty. A True root leaves the
  // request without a selection.
  request.ranges.clear();
  request.selection.reset();
  if (root_.kind != Node::True) request.selection = describe(root_, request);
}

}  // namespace vr

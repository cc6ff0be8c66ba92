/*
 * Turns a report's selection into the ranges and the condition tree that a driver can take, and
 * clears isWhole wherever the result may admit more than the report selects. DBPushSelection makes
 * one And of the request, checks its indexes and hands it to SelectionPruner, which walks the tree
 * recursively and appends to pushed.ranges as it goes. What the driver cannot take becomes an
 * empty selection: an And goes on without it, an Or falls as a whole. So the result errs towards
 * more records, among which the report can still select.
 */
#include "database/access/server/pushed_selection.h"

#include <algorithm>

#include "database/access/read/driver_ranges.h"

namespace vr {
namespace {

using Node = SQLSelectionNode;

// A pair without either end is the test for null here, not a range without limits.
bool isOpenPair(const RangeElement& entry) {
  return entry.lower.IsNull() && entry.upper.IsNull();
}

bool testsForNull(const NamedFieldRanges& ranges) {
  return std::ranges::any_of(ranges.entries, isOpenPair);
}

// A pair with equal ends asks for equality alone, so "a" to "a" passes where "a" to "f" needs a
// database that orders texts as the report does.
bool needsOrderOfTexts(const NamedFieldRanges& ranges) {
  return IsStringOrMemoType(ranges.type) &&
         std::ranges::any_of(ranges.entries,
                             [](const RangeElement& entry) { return entry.lower != entry.upper; });
}

// A driver reads as many bytes as the type has, and counts the pairs in 16 bits.
bool isWellFormed(const NamedFieldRanges& ranges) {
  // Size 0 means a type without a fixed length. Then a value must be a text or memo that begins
  // with the pattern's keyword, whose length describeNamedRanges hands on with the pair.
  const size_t size = FixedSizeOf(ranges.type);
  const auto fits = [&](const ValueBytes& end) {
    if (end.IsNull()) return true;
    if (size) return end.size() == size && ranges.pattern == PatternKind::None;
    const std::string_view bytes(static_cast<const char*>(end.data()), end.size());
    return IsStringOrMemoType(ranges.type) && bytes.starts_with(patternKeyword(ranges.pattern));
  };
  return !ranges.entries.empty() && ranges.entries.size() <= UINT16_MAX &&
         std::ranges::all_of(ranges.entries, [&](const RangeElement& entry) {
           return fits(entry.lower) && fits(entry.upper);
         });
}

RangeDescription describeNamedRanges(const NamedFieldRanges& ranges) {
  RangeDescription range{ranges.field, ranges.type, ranges.length, ranges.positive, ranges.pattern};
  for (const RangeElement& entry : ranges.entries)
    range.pairs.push_back(DBDriverPairOf(entry, patternKeyword(ranges.pattern).size()));
  return range;
}

// Must run before pruning, because prune and collectLeaves index the request's ranges unchecked. A
// node without children passes; prune deals with it.
bool namesOnlyRanges(const SQLSelection& node, size_t rangeCount) {
  if (node.kind == Node::Range) return node.range < rangeCount;
  return std::ranges::all_of(node.children,
                             [&](const SQLSelection& child) { return namesOnlyRanges(child, rangeCount); });
}

class SelectionPruner {
 public:
  SelectionPruner(const ReadRequest& request, const DBSelectionLimits& limits, DBPushedSelection& pushed)
      : given_(request.ranges), limits_(limits), pushed_(pushed) {}

  SQLSelection prune(const SQLSelection& node) {
    if (node.kind == Node::Range) return leaf(given_[node.range]);
    if (node.kind == Node::And) return all(node);
    return node.kind == Node::Or && limits_.alternatives && !node.children.empty() ? any(node) : dropped();
  }

 private:
  // An empty selection, which all records pass, in place of what the driver cannot be given.
  SQLSelection dropped() {
    pushed_.isWhole = false;
    return {};
  }

  // The new leaf counts in pushed_.ranges, not in the request: if the request's range 0 was
  // dropped, its range 1 becomes 0 here.
  SQLSelection add(const std::string& table, RangeDescription range) {
    pushed_.ranges.push_back({table, std::move(range)});
    return {.kind = Node::Range, .range = uint16_t(pushed_.ranges.size() - 1)};
  }

  SQLSelection leaf(const NamedFieldRanges& ranges) {
    // One leaf may add two ranges, itself and its test for null, so there must be room for both:
    // with 65533 ranges present it still passes, with 65534 it is dropped.
    if (!isWellFormed(ranges) || !limits_.takes(ranges) || pushed_.ranges.size() + 2 > UINT16_MAX ||
        (testsForNull(ranges) && !limits_.nullTests) || (needsOrderOfTexts(ranges) && !limits_.ordersTexts))
      return dropped();
    if (!limits_.nullsBecomeValues) return add(ranges.table, describeNamedRanges(ranges));

    // The report may select a null for the value that it becomes, so all nulls must come too.
    if (testsForNull(ranges) || !limits_.nullTests || !limits_.alternatives) return dropped();
    // A null that comes along may stand for a value outside the range, so the report has to select
    // again.
    pushed_.isWhole = false;
    // A range with one pair, which has no ends, is the test for null.
    const RangeDescription isNull{ranges.field, ranges.type, ranges.length, true, PatternKind::None, {{}}};
    // Elements in braces are evaluated from left to right, so the range lands directly before its
    // test for null.
    return {Node::Or, {add(ranges.table, describeNamedRanges(ranges)), add(ranges.table, isNull)}};
  }

  // Leaving out a child of an And can only let more records through, so the rest stays useful.
  // Nested Ands are merged into this one, which leaves just ranges and Ors as children.
  SQLSelection all(const SQLSelection& node) {
    SQLSelection result{Node::And};
    for (const SQLSelection& child : node.children) {
      SQLSelection kept = prune(child);
      if (kept.kind == Node::And)
        std::ranges::move(kept.children, std::back_inserter(result.children));
      else if (kept.kind != Node::True)
        result.children.push_back(std::move(kept));
    }
    // An And with nothing left must come back as the empty selection, since an enclosing Or looks
    // for True to learn that one of its alternatives has no condition.
    return result.children.empty() ? SQLSelection() : result;
  }

  SQLSelection any(const SQLSelection& node) {
    const size_t rangesBefore = pushed_.ranges.size();
    SQLSelection result{Node::Or};
    for (const SQLSelection& child : node.children) {
      if (result.children.emplace_back(prune(child)).kind != Node::True) continue;
      // The ranges of earlier alternatives must go too, because without a tree all listed ranges
      // must hold. Had A been added and B then refused, A left in the list would shut out the
      // records that only B admits.
      pushed_.ranges.resize(rangesBefore);
      return dropped();
    }
    if (mayPassANull(node)) pushed_.isWhole = false;
    return result;
  }

  void collectLeaves(const SQLSelection& node, std::vector<const NamedFieldRanges*>& leaves) const {
    if (node.kind == Node::Range) leaves.push_back(&given_[node.range]);
    for (const SQLSelection& child : node.children) collectLeaves(child, leaves);
  }

  // A formula stops at the first null that it meets, and selects nothing; SQL goes on to the next
  // alternative. They agree when all is about one field, and only the first leaf asks for its null.
  bool mayPassANull(const SQLSelection& alternatives) const {
    std::vector<const NamedFieldRanges*> leaves;
    collectLeaves(alternatives, leaves);
    // There is a first leaf, as any() gets here after every alternative has kept a condition. For
    // A = 1 or B = 2 the second leaf names another field: with A null and B 2, SQL admits the
    // record and the formula does not.
    return std::any_of(leaves.begin() + 1, leaves.end(), [&](const NamedFieldRanges* later) {
      return later->table != leaves[0]->table || later->field != leaves[0]->field ||
             (later->positive && testsForNull(*later));
    });
  }

  const std::vector<NamedFieldRanges>& given_;
  const DBSelectionLimits& limits_;
  DBPushedSelection& pushed_;
};

}  // namespace

ErrorCode DBPushSelection(const ReadRequest& request, const DBSelectionLimits& limits,
                          DBPushedSelection& pushed) {
  pushed = {};
  SQLSelection whole{Node::And};
  if (request.selection)
    whole.children.push_back(*request.selection);
  else
    for (size_t i = 0; i < request.ranges.size(); i++)
      whole.children.push_back({Node::Range, {}, uint16_t(i)});
  // The cast to 16 bits would turn index 65536 into 0, so the count is checked before an index is
  // used.
  if (request.ranges.size() > UINT16_MAX || !namesOnlyRanges(whole, request.ranges.size()))
    return QMSetError(error::notSupported);

  // As whole is an And and nested Ands are merged, alternatives show up as Ors directly among the
  // children of kept.
  SQLSelection kept = SelectionPruner(request, limits, pushed).prune(whole);
  // Without alternatives the list of ranges says it all.
  if (std::ranges::count(kept.children, Node::Or, &SQLSelection::kind)) pushed.tree = std::move(kept);
  return 0;
}

}  // namespace vr

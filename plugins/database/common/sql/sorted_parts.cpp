#include "plugins/database/common/sql/sorted_parts.h"

#include <algorithm>
#include <thread>

namespace vr::sql {
namespace {

constexpr unsigned kParts = 4;
constexpr uint64_t kRowsWorthParts = 100'000;

std::string fromTableOf(const SortedQuery::RowNumber& one) {
  return " FROM " + one.table + " AS " + quoteName(one.alias);
}

}  // namespace

std::vector<std::string> SortedParts::conditionsFor(const SortedQuery& query) {
  // Asked once, since the system reads a file to answer.
  static const bool hasProcessors = std::thread::hardware_concurrency() >= kParts;
  if (!hasProcessors) return {};
  if (std::ranges::none_of(query.rowNumbers, [&](const auto& one) { return canBeLarge(one); })) return {};
  const SqlitePlan& plan = plans_.of(query.text);
  if (!plan.sortsRows()) return {};
  const auto scanned = std::ranges::find_if(query.rowNumbers, [&](const SortedQuery::RowNumber& one) {
    return plan.beginsWithAllRowsOf(one.alias);
  });
  if (scanned == query.rowNumbers.end() || !isLarge(*scanned)) return {};

  const int64_t first = numbersOf(*scanned).first, last = numbersOf(*scanned).last;
  // The numbers can lie further apart than an int64_t counts, so their distance is unsigned.
  const auto start = [&](unsigned part) {
    return std::to_string(int64_t(uint64_t(first) + (uint64_t(last) - uint64_t(first)) / kParts * part));
  };
  const std::string& number = scanned->column;
  std::vector<std::string> conditions = {number + " < " + start(1)};
  for (unsigned part = 1; part + 1 < kParts; ++part)
    conditions.push_back(number + " >= " + start(part) + " AND " + number + " < " + start(part + 1));
  conditions.push_back(number + " >= " + start(kParts - 1));
  return conditions;
}

// Row numbers that are out of date do no harm: the conditions reach beyond them, and a table that has grown
// large is only sorted more slowly.
SortedParts::RowNumbers& SortedParts::numbersOf(const SortedQuery::RowNumber& one) {
  if (const auto known = rowNumbers_.find(one.table); known != rowNumbers_.end()) return known->second;
  const auto end = [&](const char* function) {
    return "(SELECT " + (function + ('(' + one.column)) + ')' + fromTableOf(one) + ')';
  };
  const auto answer = connection_.prepare("SELECT " + end("min") + ", " + end("max"));
  answer->run({});
  const Cell* cells = answer->next();
  return rowNumbers_[one.table] = {cells[0].integer, cells[1].integer};
}

bool SortedParts::canBeLarge(const SortedQuery::RowNumber& one) {
  const RowNumbers& numbers = numbersOf(one);
  return uint64_t(numbers.last) - uint64_t(numbers.first) >= kRowsWorthParts;
}

// Whether a table is large. Its row numbers alone do not tell that: they can have wide gaps.
bool SortedParts::isLarge(const SortedQuery::RowNumber& one) {
  if (!canBeLarge(one)) return false;
  std::optional<bool>& known = numbersOf(one).isLarge;
  if (!known) {
    const std::string lastNeeded = std::to_string(kRowsWorthParts - 1);
    const auto row = connection_.prepare("SELECT 1" + fromTableOf(one) + " LIMIT 1 OFFSET " + lastNeeded);
    row->run({});
    known = row->next() != nullptr;
  }
  return *known;
}

}  // namespace vr::sql

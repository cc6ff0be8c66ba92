/*
 * Keeps running totals for each column of every open group, and offers a SUBTOTAL formula only if
 * those totals come to the report's own value. Cells first wait with the row they stand in, and
 * are counted once a later row, a group's begin or its end comes. Groups form a stack: counting
 * goes to the innermost, and an ended group's totals pass to the one around it.
 */
#include "plugins/export/k7mxls/sheet_totals.h"

#include <algorithm>
#include <cmath>

namespace vr {
namespace {

// How far a function may be from the report's value: by what adding up in another order changes, and by no
// cent of a large total, whose cells may be rounded.
double nearness(double value) {
  // At 50 this allows 0.00000005; from a million on it stays at 0.001.
  return std::min(1e-9 * std::max(1.0, std::abs(value)), 0.001);
}

// SUBTOTAL leaves out cells with a SUBTOTAL of their own.
enum SubtotalFunction { Average = 1, CountOfFilled = 3, Most = 4, Least = 5, Sum = 9 };

}  // namespace

void SheetTotals::begin() {
  // Cells still waiting belong to the group around, so they are counted before the new one is
  // pushed.
  countWaiting();
  groups_.push_back({book_.sheet(), book_.nextRow(), {}});
}

void SheetTotals::end() {
  countWaiting();
  const Group ended = std::move(groups_.back());
  // Popped before the loop, as cells() then finds the group around. So each end() needs a begin()
  // besides the constructor's.
  groups_.pop_back();
  for (uint16_t column = 0; column < ended.columns.size(); ++column) {
    const Cells& from = ended.columns[column];
    Cells& to = cells(column);
    to.numbers += from.numbers;
    to.all += from.all;
    to.sum += from.sum;
    to.least = std::min(to.least, from.least);
    to.most = std::max(to.most, from.most);
  }
}

SheetTotals::Cells& SheetTotals::cells(uint16_t column) {
  std::vector<Cells>& columns = groups_.back().columns;
  // The reference returned holds only until the next resize.
  if (columns.size() <= column) columns.resize(column + size_t(1));
  return columns[column];
}

void SheetTotals::addNumber(uint16_t column, double value) {
  add({column, value});
}

void SheetTotals::addOther(uint16_t column) {
  add({column, {}});
}

void SheetTotals::add(const Waiting& cell) {
  if (book_.row() != waitingRow_) countWaiting();
  waitingRow_ = book_.row();
  waiting_.push_back(cell);
}

void SheetTotals::countWaiting() {
  for (const auto& [column, number] : waiting_) {
    Cells& to = cells(column);
    ++to.all;
    if (!number) continue;
    ++to.numbers;
    to.sum += *number;
    to.least = std::min(to.least, *number);
    to.most = std::max(to.most, *number);
  }
  waiting_.clear();
}

std::optional<std::string> SheetTotals::formulaFor(ExportSummary summary, uint16_t column, double value) {
  if (book_.row() != waitingRow_) countWaiting();
  const Group& group = groups_.back();
  if (column >= group.columns.size() || group.sheet != book_.sheet() || group.firstRow >= book_.row())
    return {};
  const Cells& cells = group.columns[column];
  // Without numbers the average would divide by zero, and least and most would still be infinite.
  if (!cells.all || (!cells.numbers && summary != ExportSummary::Count)) return {};
  double result = 0;
  int function = 0;
  const auto use = [&](SubtotalFunction chosen, double given) {
    function = chosen;
    result = given;
  };
  switch (summary) {
    case ExportSummary::Sum: use(Sum, cells.sum); break;
    case ExportSummary::Average: use(Average, cells.sum / double(cells.numbers)); break;
    case ExportSummary::Maximum: use(Most, cells.most); break;
    case ExportSummary::Minimum: use(Least, cells.least); break;
    case ExportSummary::Count: use(CountOfFilled, double(cells.all)); break;
    default: return {};
  }
  if (std::abs(result - value) > nearness(value)) return {};
  // Rows count from 0: a sum in column 2 with firstRow 4, written in row 20, gives
  // "=SUBTOTAL(9,C5:C20)".
  return "=SUBTOTAL(" + std::to_string(function) + ',' + cellName(group.firstRow, column) + ':' +
         cellName(book_.row() - 1, column) + ')';
}

}  // namespace vr

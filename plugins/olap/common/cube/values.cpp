#include "plugins/olap/common/cube/values.h"

#include <algorithm>
#include <cmath>

#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/cells/field_values.h"
#include "plugins/database/common/sql/catalog.h"
#include "plugins/database/common/sql/dialect.h"
#include "plugins/olap/common/cube/cube.h"

namespace vr::cube {

using cells::Cell;
using cells::CellKind;
using cells::Failure;

namespace {

constexpr uint32_t kNoRank = UINT32_MAX;   // no chosen member
constexpr uint64_t kOutside = UINT64_MAX;  // the cell of a fact that counts for none of the chosen members
constexpr uint64_t kMostCells = uint64_t(1) << 60;

std::optional<double> numberOf(const Cell& cell) {
  switch (cell.kind) {
    case CellKind::Null: return {};
    case CellKind::Real: return cell.real;
    case CellKind::Decimal:
      if (cell.scale == 0) return double(cell.integer);
      break;
    default: break;
  }
  return cells::movePoint(cell, /*places=*/0);
}

}  // namespace

// ---- Totals

void Total::add(Operation operation, double more, int64_t moreCount) {
  switch (operation) {
    case Operation::Count: break;
    case Operation::Min: value = count == 0 ? more : std::min(value, more); break;
    case Operation::Max: value = count == 0 ? more : std::max(value, more); break;
    case Operation::Sum:
    case Operation::Average: {
      // What the addition rounds off is kept. So money in binary fractions adds up as if it were exact.
      const double sum = value + more;
      lost += std::abs(value) >= std::abs(more) ? (value - sum) + more : (more - sum) + value;
      value = sum;
    }
  }
  count += moreCount;
}

void Total::add(Operation operation, const Total& more) {
  if (more.count == 0) return;
  add(operation, more.value, more.count);
  lost += more.lost;
}

std::optional<double> Total::result(Operation operation) const {
  if (operation == Operation::Count) return double(count);
  if (count == 0) return {};
  // A sum that has left the numbers has lost nothing.
  const double sum = std::isfinite(lost) ? value + lost : value;
  return operation == Operation::Average ? sum / double(count) : sum;
}

// ---- Cells

size_t CellTable::slotOf(uint64_t cell) const {
  constexpr uint64_t kSpread = 0x9E3779B97F4A7C15;  // gives cells with near numbers slots far apart
  size_t slot = size_t((cell * kSpread) >> 32) & (slots_.size() - 1);
  while (slots_[slot] != 0 && cells_[slots_[slot] - 1] != cell) slot = (slot + 1) & (slots_.size() - 1);
  return slot;
}

Total* CellTable::at(uint64_t cell) {
  size_t slot = slotOf(cell);
  if (slots_[slot] == 0) {
    if (2 * (cells_.size() + 1) > slots_.size()) {
      grow();
      slot = slotOf(cell);
    }
    cells_.push_back(cell);
    totals_.resize(cells_.size() * measures_);
    slots_[slot] = uint32_t(cells_.size());
  }
  return &totals_[(slots_[slot] - 1) * measures_];
}

const Total* CellTable::find(uint64_t cell) const {
  const uint32_t place = slots_[slotOf(cell)];
  return place == 0 ? nullptr : totals(place - 1);
}

void CellTable::grow() {
  slots_.assign(slots_.size() * 2, 0);
  for (size_t i = 0; i < cells_.size(); ++i) slots_[slotOf(cells_[i])] = uint32_t(i + 1);
}

CellValues::Found CellValues::totalOf(std::span<const MemberIndex> members) const {
  uint64_t cell = 0;
  size_t measure = 0;
  for (size_t i = 0; i < shown_.size(); ++i) {
    const ShownDimension& dimension = shown_[i];
    const uint32_t rank = members[i] < dimension.ranks.size() ? dimension.ranks[members[i]] : kNoRank;
    if (rank == kNoRank) return {};
    if (dimension.stride == 0)
      measure = rank;
    else
      cell += rank * dimension.stride;
  }
  const Total* totals = cells_.find(cell);
  return {totals ? &totals[measure] : nullptr, operations_[measure]};
}

std::optional<double> CellValues::find(std::span<const MemberIndex> members) const {
  const auto [total, operation] = totalOf(members);
  return total ? total->result(operation) : std::nullopt;
}

std::optional<double> CellValues::findTogether(std::span<const MemberIndex> members, size_t place,
                                               std::span<const MemberIndex> together) const {
  std::vector<MemberIndex> one(members.begin(), members.end());
  std::optional<Total> sum;
  Operation operation = Operation::Sum;
  for (const MemberIndex member : together) {
    one[place] = member;
    const Found found = totalOf(one);
    if (!found.total) continue;
    if (!sum) sum.emplace();
    sum->add(operation = found.operation, *found.total);
  }
  return sum ? sum->result(operation) : std::nullopt;
}

// ---- Reading

// Reads the facts once. A fact counts for the nearest chosen member above it in each dimension, and from
// there for the chosen members above that.
class ValueReader {
 public:
  ValueReader(const std::vector<Dimension>& dimensions, const CellRequest& request)
      : dimensions_(dimensions) {
    const uint32_t measuresDimension = uint32_t(dimensions.size() - 1);
    for (const ChosenMembers& chosen : request.sliced)
      if (chosen.dimension != measuresDimension)
        slice(chosen);
      else if (!chosen.members.empty())
        measures_ = {chosen.members[0]};
    for (const ChosenMembers& chosen : request.shown) show(chosen, chosen.dimension == measuresDimension);
  }

  // What a row of the query has for a measure.
  struct Source {
    int value = -1;           // The measure's column. The row counts as nothing where it is null.
    int count = -1;           // The column that tells how many facts the row stands for; else it is one.
    std::string_view column;  // The name of the measure's own column.
  };
  const std::vector<MemberIndex>& measures() const { return measures_; }
  std::vector<uint32_t> keyDimensions() const {
    std::vector<uint32_t> dimensions;
    for (const Key& key : keys_) dimensions.push_back(key.dimension);
    return dimensions;
  }

  // The keys come first in a row.
  CellValues read(sql::Rows& rows, const std::vector<Source>& sources, std::vector<Operation> operations) {
    CellTable finest(sources.size());
    while (const Cell* row = rows.next()) {
      const uint64_t cell = cellOf(row);
      if (cell == kOutside) continue;
      Total* totals = finest.at(cell);
      for (size_t i = 0; i < sources.size(); ++i) addFact(totals[i], operations[i], sources[i], row);
    }
    CellValues values;
    values.cells_ = CellTable(sources.size());
    values.operations_ = std::move(operations);
    for (size_t i = 0; i < finest.size(); ++i)
      rollUp(values, finest.cell(i), finest.totals(i), /*axis=*/0, /*to=*/0);
    for (Axis& axis : axes_) values.shown_.push_back(std::move(axis.shown));
    return values;
  }
  bool sawStrays(size_t key) const { return keys_[key].sawStrays; }

 private:
  struct Key {
    uint32_t dimension = 0;
    std::vector<uint64_t> parts;  // For each member, what it adds to the number of the cell, or kOutside.
    bool sawStrays = false;
  };
  struct Axis {
    CellValues::ShownDimension shown;
    std::vector<uint32_t> above;  // For each rank, that of the nearest chosen member above.
  };

  // For each member its own rank, or else that of the nearest chosen member above it.
  std::vector<uint32_t> nearestRanks(uint32_t dimension, const std::vector<uint32_t>& ranks) const {
    std::vector<uint32_t> nearest = ranks;
    for (MemberIndex i = 0; i < nearest.size(); ++i)  // A parent comes before its children.
      if (const MemberIndex parent = dimensions_[dimension][i].parent;
          nearest[i] == kNoRank && parent != kNoMember)
        nearest[i] = nearest[parent];
    return nearest;
  }
  std::vector<uint32_t> ranksOf(const ChosenMembers& chosen, std::vector<MemberIndex>& members) const {
    std::vector<uint32_t> ranks(dimensions_[chosen.dimension].size(), kNoRank);
    for (const MemberIndex member : chosen.members) {
      if (member >= ranks.size() || ranks[member] != kNoRank) continue;
      ranks[member] = uint32_t(members.size());
      members.push_back(member);
    }
    return ranks;
  }
  // The key is read only if it decides something.
  void addKey(uint32_t dimension, const std::vector<uint32_t>& nearest, uint64_t stride) {
    Key key{.dimension = dimension};
    for (const uint32_t rank : nearest) key.parts.push_back(rank == kNoRank ? kOutside : rank * stride);
    if (std::ranges::any_of(key.parts, [](uint64_t part) { return part != 0; }))
      keys_.push_back(std::move(key));
  }

  void slice(const ChosenMembers& chosen) {
    std::vector<MemberIndex> members;
    addKey(chosen.dimension, nearestRanks(chosen.dimension, ranksOf(chosen, members)), /*stride=*/0);
  }

  void show(const ChosenMembers& chosen, bool isMeasures) {
    std::vector<MemberIndex> members;
    Axis axis{.shown = {.dimension = chosen.dimension, .ranks = ranksOf(chosen, members)}};
    if (!isMeasures) {
      const std::vector<uint32_t> nearest = nearestRanks(chosen.dimension, axis.shown.ranks);
      for (const MemberIndex member : members) {
        const MemberIndex parent = dimensions_[chosen.dimension][member].parent;
        axis.above.push_back(parent == kNoMember ? kNoRank : nearest[parent]);
      }
      axis.shown.stride = stride_;
      addKey(chosen.dimension, nearest, stride_);
      if (members.size() > kMostCells / stride_) throw Failure(DriverCode::Failed, cubeText::tooLarge);
      stride_ *= std::max<uint64_t>(members.size(), 1);
    }
    if (isMeasures) measures_ = std::move(members);
    axes_.push_back(std::move(axis));
  }

  uint64_t cellOf(const Cell* row) {
    uint64_t cell = 0;
    bool isInside = true;
    for (Key& key : keys_) {
      const Dimension& dimension = dimensions_[key.dimension];
      MemberIndex leaf = dimension.keys.find(*row++);
      if (leaf == kNoMember) {
        leaf = dimension.strays;
        key.sawStrays = true;
      }
      isInside &= key.parts[leaf] != kOutside;
      cell += key.parts[leaf];
    }
    return isInside ? cell : kOutside;
  }

  static void addFact(Total& total, Operation operation, Source source, const Cell* row) {
    if (source.value >= 0 && row[source.value].kind == CellKind::Null) return;
    double value = 0;
    if (operation != Operation::Count) {
      const Cell& cell = row[source.value];
      const auto number = numberOf(cell);
      if (!number && cell.kind == CellKind::Text && cells::withoutBlanks(cell.bytes).empty()) return;
      if (!number) cells::failOnMisfit(std::string(source.column), cell);
      value = *number;
    }
    total.add(operation, value, source.count < 0 ? 1 : row[source.count].integer);
  }

  // Adds the totals to all chosen cells above and including this one.
  void rollUp(CellValues& values, uint64_t cell, const Total* totals, size_t axis, uint64_t to) {
    if (axis == axes_.size()) {
      Total* sums = values.cells_.at(to);
      for (size_t i = 0; i < values.operations_.size(); ++i) sums[i].add(values.operations_[i], totals[i]);
      return;
    }
    const auto& [shown, above] = axes_[axis];
    // The measures are no part of a cell's number.
    if (above.empty()) return rollUp(values, cell, totals, axis + 1, to);
    for (auto rank = uint32_t(cell / shown.stride % above.size()); rank != kNoRank; rank = above[rank])
      rollUp(values, cell, totals, axis + 1, to + rank * shown.stride);
  }

  const std::vector<Dimension>& dimensions_;
  std::vector<Key> keys_;
  std::vector<Axis> axes_;
  std::vector<MemberIndex> measures_ = {0};
  uint64_t stride_ = 1;
};

CellValues Cube::read(const CellRequest& request, const sql::StopCheck& shouldStop) {
  ValueReader reader(dimensions_, request);
  const sql::Transaction transaction(session_);

  // A server adds up by the keys, so that few rows travel. It does so as for other reports, and only numbers:
  // texts that look like them, and booleans, are read row by row.
  bool isGrouped = !session_->isSqlite();
  std::vector<sql::ValueForms> forms;  // of each measure, for the server
  const std::unique_ptr<sql::Dialect> dialect =
      isGrouped ? transaction->dialect(sql::LetterCase::Ignored) : nullptr;
  for (const MemberIndex measure : reader.measures()) {
    const sql::Column& column = measureColumns_[measure];
    forms.emplace_back();
    if (!isGrouped || definition_.measures[measure].operation == Operation::Count) continue;
    const auto found =
        dialect->formsOf({.sql = sql::quoteName(column.name), .column = column, .type = FieldType::Number});
    isGrouped = found.has_value();
    if (found) forms.back() = *found;
  }

  std::vector<std::string> columns;
  const auto columnOf = [&](const std::string& expression) {
    const auto place = int(std::ranges::find(columns, expression) - columns.begin());
    if (place == int(columns.size())) columns.push_back(expression);
    return place;
  };
  const std::vector<uint32_t> keys = reader.keyDimensions();
  for (const uint32_t key : keys) columns.push_back(memberValue(factKeys_[key]));

  std::vector<ValueReader::Source> sources;
  std::vector<Operation> operations;
  for (const MemberIndex measure : reader.measures()) {
    const Operation operation = definition_.measures[measure].operation;
    const sql::Column& column = measureColumns_[measure];
    ValueReader::Source source{.column = column.name};
    if (!isGrouped) {
      if (!column.name.empty())
        source.value = columnOf(sql::readableValue(column, sql::quoteName(column.name)));
    } else {
      const sql::ValueForms& form = forms[sources.size()];
      if (operation == Operation::Count || operation == Operation::Average)
        source.count = columnOf("count(" + (column.name.empty() ? "*" : sql::quoteName(column.name)) + ")");
      if (operation == Operation::Min) source.value = columnOf("min(" + form.ranked + ")");
      if (operation == Operation::Max) source.value = columnOf("max(" + form.ranked + ")");
      if (operation == Operation::Sum || operation == Operation::Average)
        source.value = columnOf("sum(" + form.addend + ")" + form.addendScale);
    }
    sources.push_back(source);
    operations.push_back(operation);
  }
  if (columns.empty()) columns.push_back("1");  // Rows are only counted, but a query needs a column.

  std::string query;
  for (const std::string& column : columns) query += (query.empty() ? "SELECT " : ", ") + column;
  query += " FROM " + quoteTable(facts_);
  if (isGrouped) {
    for (size_t i = 0; i < keys.size(); ++i) query += (i == 0 ? " GROUP BY " : ", ") + std::to_string(i + 1);
    query += " HAVING count(*) > 0";  // Without keys, a row would come even if there are no facts.
  }

  const auto readFacts = [&] {
    const std::unique_ptr<sql::Rows> rows =
        isGrouped ? transaction->streamReduced(query) : transaction->stream(query);
    return reader.read(*rows, sources, std::move(operations));
  };
  CellValues values = shouldStop ? sql::runUnlessStopped(*transaction, shouldStop, readFacts) : readFacts();
  for (size_t i = 0; i < keys.size(); ++i) mayHaveStrays_[keys[i]] = reader.sawStrays(i);
  return values;
}

}  // namespace vr::cube

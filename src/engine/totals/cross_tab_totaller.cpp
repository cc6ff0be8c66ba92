#include "engine/totals/cross_tab_totaller.h"

#include "engine/grids/object/cross_tab_object.h"
#include "engine/totals/totaller.h"
#include "report/fields/database_field.h"
#include "report/fields/field_data_value.h"
#include "report/fields/formula_field.h"
#include "report/sources/data_source_base.h"

namespace vr {
namespace {

Ref<DSDataValue> keptValue(RDFieldDefinition* field, const ArenaValue& value) {
  if (!field || !value.data()) return nullptr;
  return makeRef<DSCachedDataValue>(field, ValueBytes::Copy(field->GetValueType(), value.data()));
}

}  // namespace

CrossTabPlan::CrossTabPlan(DSTotaller& totaller, const DSCrossTabTotallerInfo& info)
    : totaller(totaller), info(info) {
  DSDataSourceBase* source = &totaller.GetDataSource();
  for (Axis axis : kAxes) {
    const auto& groups = info.GetGroups(axis);
    for (const auto& group : groups) {
      levels[axis].push_back(
          {*group,
           {*group, source},
           {group->GetNameFormula(), source},
           dynamic_cast<RDOLAPDatabaseFieldDefinition*>(group->GetGroupField()) != nullptr});
      discardsOthers = discardsOthers || group->HasDiscardedGroup();
    }
    auto isOfFirstValue = [&](const auto& group) {
      return group->GetGroupField() == groups[0]->GetGroupField() && !group->GetSecondField() &&
             !group->IsOriginalOrder();
    };
    isOfOneValue[axis] = groups.size() > 1 && std::ranges::all_of(groups, isOfFirstValue);
  }
  for (uint16_t i = 0; i < info.GetSummaries().size(); ++i)
    if (info.GetSummaries()[i].GetFeed() == SummaryFeed::Records)
      feeders.emplace_back(info.GetSummaries(), i, source);
  OwnedSummaries none(info.GetSummaries());
  emptyCell.assign(none.array.GetSlots(), none.array.GetSlots() + none.array.GetSize());
}

// A group of rows or of columns, or the grand total of a side.
struct DSCrossTabTotaller::Group {
  explicit Group(DSTotallerArena& arena) : finder(arena) {}
  Group(DSTotallerArena& arena, Group& parent, const DSGroupSubtotalInfo& info, uint32_t number,
        const GroupKey& key)
      : parent(&parent),
        info(&info),
        level(uint16_t(parent.level + 1)),
        number(number),
        first(arena, key.first),
        second(arena, key.second),
        finder(arena) {}

  // The cell in the column, or the free place where it belongs. Columns have small numbers, which are their
  // places in most rows.
  Cell*& PlaceOfCell(uint32_t column) const;
  void AddCell(DSTotallerArena&, Cell&);
  GroupKey GetKey() const { return {first.bytes(), second.bytes()}; }
  int Compare(const GroupKey& key) const { return compareGroups(*info, GetKey(), key); }
  void Name(DSTotallerArena& arena, uint32_t record, const GroupKey& key, std::string_view text) {
    namedBy = record;
    replace(arena, first, key.first);
    replace(arena, second, key.second);
    replace(arena, name, text);
  }

  static void replace(DSTotallerArena& arena, ArenaValue& value, std::string_view bytes) {
    if (sameBytes(value.bytes(), bytes)) return;
    value.release(arena);
    value = {arena, bytes};
  }

  static constexpr uint32_t kNobody = ~0u;
  Group* parent = nullptr;  // null for the grand total, as the next
  const DSGroupSubtotalInfo* info = nullptr;
  uint16_t level = 0;
  uint32_t number = 0;  // in order of arrival
  uint32_t line = 0;    // its place in the grid, once all groups are there
  ArenaValue first, second, name;
  ArenaValue latestBoolean;    // what its last record says, if groups of a boolean arrive in order
  uint32_t namedBy = kNobody;  // the sequence number of the record that gave these
  GroupFinder<Group> finder;
  ArenaArray<Group*> members;  // those that arrive in order; once it is settled, all
  ArenaArray<Cell*> cells;     // of a row: a hash table, a power of two, at most half of its places taken
  uint32_t cellCount = 0;
};

// What has been gathered where a row meets a column. Its summaries lie right behind it, so that a record
// touches memory in one place.
struct alignas(SummarySlot) DSCrossTabTotaller::Cell {
  uint32_t column;  // the number of the column's group
  SummarySlot* GetSummaries() { return reinterpret_cast<SummarySlot*>(this + 1); }
};

DSCrossTabTotaller::Cell*& DSCrossTabTotaller::Group::PlaceOfCell(uint32_t column) const {
  const uint32_t last = cells.size() - 1;
  // The upper bits are added so that columns a power of two apart do not meet at the same place.
  for (uint32_t at = column + (column >> 6) + (column >> 12);; ++at)
    if (Cell*& cell = cells[at & last]; !cell || cell->column == column) return cell;
}

void DSCrossTabTotaller::Group::AddCell(DSTotallerArena& arena, Cell& added) {
  if (cellCount >= cells.size() / 2) {
    ArenaArray<Cell*> before;
    before.resize(arena, std::max(2 * cells.size(), 4u));
    std::swap(cells, before);
    for (Cell* cell : before)
      if (cell) PlaceOfCell(cell->column) = cell;
    before.release(arena);
  }
  PlaceOfCell(added.column) = &added;
  ++cellCount;
}

DSCrossTabTotaller::DSCrossTabTotaller(const CrossTabPlan& plan)
    : plan_(plan),
      arena_(makeRef<DSTotallerArena>(DSCrossTabGrid::kFirstArenaBlock)),
      innermost_{GroupFinder<Group>(*arena_), GroupFinder<Group>(*arena_)} {
  for (Axis axis : kAxes) groups_[axis].append(*arena_, arena_->Make<Group>(*arena_));
}

// ---- Records

ErrorCode DSCrossTabTotaller::AddRecord(DSRecordStore& record) {
  if (plan_.discardsOthers) {
    bool discarded;
    if (auto e = isDiscarded(record, discarded); e || discarded) return e;
  }
  Group *row, *column;
  if (auto e = findGroup(Axis::Rows, record, row)) return e;
  if (auto e = findGroup(Axis::Columns, record, column)) return e;
  bool isNew;
  DSSummaryArray cell = findCell(*row, *column, isNew);
  for (const SummaryFeeder& feeder : plan_.feeders)
    if (auto e = feeder.Feed(cell, record, isNew, *arena_)) return e;
  return 0;
}

ErrorCode DSCrossTabTotaller::isDiscarded(DSRecordStore& record, bool& discarded) const {
  discarded = false;
  for (Axis axis : kAxes)
    for (const CrossTabPlan::Level& level : plan_.levels[axis]) {
      if (!level.info.HasDiscardedGroup()) continue;
      GroupKeyFields::Values values;
      if (auto e = level.keyFields.Read(record, values)) return e;
      discarded = discarded || level.info.IsDiscarded(values.first.bytes);
    }
  return 0;
}

ErrorCode DSCrossTabTotaller::findGroup(Axis axis, DSRecordStore& record, Group*& group) {
  GroupKeyFields::Values values;
  if (plan_.isOfOneValue[axis]) {
    if (auto e = plan_.levels[axis][0].keyFields.Read(record, values)) return e;
    if ((group = innermost_[axis].FindByBytes(values.key))) {
      // No group is named by a later record than the groups within it.
      const uint32_t number = record.GetSequenceNumber();
      for (Group* named = group; named->parent && number < named->namedBy; named = named->parent)
        if (auto e = nameGroup(plan_.levels[axis][named->level - 1], values.key, record, *named)) return e;
      return 0;
    }
  }
  group = groups_[axis][0];
  for (const CrossTabPlan::Level& level : plan_.levels[axis]) {
    if (auto e = level.keyFields.Read(record, values)) return e;
    if (Group* known = group->finder.FindByBytes(values.key))
      group = known;
    else if (auto e = enterGroup(axis, *group, values.key, group))
      return e;
    if (auto e = nameGroup(level, values.key, record, *group)) return e;
  }
  if (plan_.isOfOneValue[axis]) innermost_[axis].Remember(values.key, *group);
  return 0;
}

// Records may come in any order. The name is that of the one that was read first: equal texts may differ in
// their letters, and a formula may call each record otherwise.
ErrorCode DSCrossTabTotaller::nameGroup(const CrossTabPlan::Level& level, const GroupKey& key,
                                        DSRecordStore& record, Group& group) const {
  const uint32_t number = record.GetSequenceNumber();
  const bool isNamed = group.namedBy != Group::kNobody;
  if (isNamed && (number >= group.namedBy || level.info.IsOriginalOrder())) return 0;
  RecordValue value;
  if (auto e = level.name.Read(record, value)) return e;
  group.Name(*arena_, number, key, bytesOfValue(level.name.GetType(), value.bytes));
  return 0;
}

ErrorCode DSCrossTabTotaller::enterGroup(Axis axis, Group& parent, const GroupKey& key, Group*& group) {
  const CrossTabPlan::Level& level = plan_.levels[axis][parent.level];
  auto create = [&](Group*& made) -> ErrorCode {
    if (groups_[axis].size() == DSCrossTabGrid::kMostLines) return QMSetError(error::gridTooLarge);
    made = arena_->Make<Group>(*arena_, parent, level.info, groups_[axis].size(), key);
    groups_[axis].append(*arena_, made);
    return 0;
  };
  if (!level.info.IsOriginalOrder()) return parent.finder.FindOrCreate(key, group, create);

  if (level.showsMembers && (group = parent.finder.FindByBytes(key))) return 0;
  Group* last = parent.members.empty() ? nullptr : parent.members.back();
  if (last && continuesGroup(level.info, last->GetKey(), last->latestBoolean.data(), key)) {
    group = last;
  } else {
    if (auto e = create(group)) return e;
    parent.members.append(*arena_, group);
    // A cube repeats its members for each one of its other dimensions.
    if (level.showsMembers) parent.finder.Remember(key, *group);
  }
  if (level.keyFields.IsBoolean()) group->latestBoolean = {*arena_, key.first};
  return 0;
}

DSSummaryArray DSCrossTabTotaller::findCell(Group& row, const Group& column, bool& isNew) {
  Cell* cell = row.cells.empty() ? nullptr : row.PlaceOfCell(column.number);
  isNew = !cell;
  if (isNew) {
    const std::vector<SummarySlot>& empty = plan_.emptyCell;
    cell = new (arena_->Allocate(sizeof(Cell) + empty.size() * sizeof(SummarySlot))) Cell{column.number};
    std::uninitialized_copy(empty.begin(), empty.end(), cell->GetSummaries());
    row.AddCell(*arena_, *cell);
  }
  return {plan_.info.GetSummaries(), cell->GetSummaries()};
}

SummarySlot* DSCrossTabTotaller::newSummaries() const {
  DSSummaryArray summaries;
  summaries.Init(plan_.info.GetSummaries(), *arena_);
  return summaries.GetSlots();
}

// ---- Other totallers

ErrorCode DSCrossTabTotaller::Absorb(DSCrossTabTotaller& other) {
  PerAxis<std::vector<Group*>> own;
  for (Axis axis : kAxes) {
    own[axis].resize(other.groups_[axis].size());
    if (auto e = join(axis, *groups_[axis][0], *other.groups_[axis][0], own[axis])) return e;
  }
  for (const Group* row : other.groups_.rows)
    for (Cell* cell : row->cells) {
      if (!cell) continue;
      bool isNew;
      findCell(*own.rows[row->number], *own.columns[cell->column], isNew)
          .Merge({plan_.info.GetSummaries(), cell->GetSummaries()}, *arena_);
    }
  other.Forget();
  return 0;
}

void DSCrossTabTotaller::Forget() {
  groups_ = {};
  arena_ = nullptr;
}

ErrorCode DSCrossTabTotaller::join(Axis axis, Group& own, Group& theirs, std::vector<Group*>& ownByNumber) {
  ownByNumber[theirs.number] = &own;
  theirs.finder.MoveGroupsTo(theirs.members);
  for (Group* member : theirs.members) {
    Group* group;
    if (auto e = enterGroup(axis, own, member->GetKey(), group)) return e;
    group->latestBoolean = member->latestBoolean;
    if (member->namedBy < group->namedBy)
      group->Name(*arena_, member->namedBy, member->GetKey(), member->name.bytes());
    if (auto e = join(axis, *group, *member, ownByNumber)) return e;
  }
  return 0;
}

// ---- The grid

// Rows for which cells still arrive: on each level at most one. A total has its row once its members are
// through, and each column's total comes behind its members too.
class DSCrossTabTotaller::RowsInProgress {
 public:
  RowsInProgress(const DSCrossTabTotaller& totaller, size_t levels, const std::vector<Group*>& columns)
      : totaller_(totaller),
        columns_(columns),
        rows_(levels, Row{std::vector<SummarySlot*>(columns.size())}) {}

  // A cell of the innermost level also counts for the totals of its columns.
  void addCell(size_t level, uint32_t column, SummarySlot* cell) {
    rows_[level].cells[column] = cell;
    rows_[level].filled.push_back(column);
    for (const Group* total = columns_[column]->parent; total; total = total->parent)
      merge(level, total->line, cell);
  }
  // Adds the row to that of the level around it, and leaves it to the grid.
  void endRow(size_t level, uint32_t line, DSCrossTabGrid& grid) {
    Row& row = rows_[level];
    std::ranges::sort(row.filled);
    for (uint32_t column : row.filled) {
      SummarySlot* cell = std::exchange(row.cells[column], nullptr);
      if (level) merge(level - 1, column, cell);
      DSSummaryArray summaries(infos_, cell);
      grid.AddCell(line, column, summaries);
    }
    row.filled.clear();
  }

 private:
  struct Row {
    std::vector<SummarySlot*> cells;  // by column; null where there are no data
    std::vector<uint32_t> filled = {};
  };
  void merge(size_t level, uint32_t column, SummarySlot* cell) {
    SummarySlot*& total = rows_[level].cells[column];
    if (!total) {
      total = totaller_.newSummaries();
      rows_[level].filled.push_back(column);
    }
    DSSummaryArray(infos_, total).Merge({infos_, cell}, *totaller_.arena_);
  }

  const DSCrossTabTotaller& totaller_;
  const DSSummaryInfoList& infos_ = totaller_.plan_.info.GetSummaries();
  const std::vector<Group*>& columns_;
  std::vector<Row> rows_;  // by level
};

// Members come before their total.
void DSCrossTabTotaller::listLines(Group& group, std::vector<Group*>& lines) {
  group.finder.MoveGroupsTo(group.members);
  for (Group* member : group.members) listLines(*member, lines);
  group.line = uint32_t(lines.size());
  lines.push_back(&group);
}

void DSCrossTabTotaller::appendNode(DSCrossTabGrid& grid, Axis axis, const Group& group) {
  std::array<Ref<DSDataValue>, 3> values;
  if (group.info)
    values = {keptValue(group.info->GetGroupField(), group.first),
              keptValue(group.info->GetSecondField(), group.second),
              keptValue(group.info->GetNameFormula(), group.name)};
  grid.AppendNode(axis, group.level, std::move(values));
}

ErrorCode DSCrossTabTotaller::Finish() {
  auto& crossTab = static_cast<RDCrossTabObject&>(plan_.info.GetCrossTab());
  auto grid = makeRef<DSCrossTabGrid>(crossTab, Ref(&plan_.info.GetSummaries()), arena_);
  PerAxis<std::vector<Group*>> lines;
  for (Axis axis : {Axis::Columns, Axis::Rows}) {
    listLines(*groups_[axis][0], lines[axis]);
    for (const Group* group : lines[axis]) appendNode(*grid, axis, *group);
  }
  addCells(*grid, lines);
  if (!plan_.totaller.IsCancelled()) {
    if (auto e = grid->ApplyOutlineOrder()) return e;
    if (auto e = grid->ApplyGroupSorts()) return e;
    grid->BuildTrees();
    grid_ = std::move(grid);
  }
  Forget();
  return 0;
}

void DSCrossTabTotaller::addCells(DSCrossTabGrid& grid, const PerAxis<std::vector<Group*>>& lines) {
  RowsInProgress rows(*this, plan_.levels.rows.size() + 1, lines.columns);
  std::vector<std::pair<uint32_t, Cell*>> cells;  // of one row, by the lines of their columns
  for (const Group* row : lines.rows) {
    if (plan_.totaller.IsCancelled()) break;
    cells.clear();
    for (Cell* cell : row->cells)
      if (cell) cells.emplace_back(groups_.columns[cell->column]->line, cell);
    std::ranges::sort(cells);
    for (auto [column, cell] : cells) rows.addCell(row->level, column, cell->GetSummaries());
    rows.endRow(row->level, row->line, grid);
  }
}

// ---- The totals of one level

CrossTabTotallers::CrossTabTotallers(DSTotaller& totaller, const DSSubtotalInfo& level) {
  for (const auto& info : level.GetCrossTabs()) plans_.emplace_back(totaller, *info);
}

uint32_t CrossTabTotallers::AddGroup() {
  const auto group = uint32_t(totallers_.size() / plans_.size());
  for (const CrossTabPlan& plan : plans_) totallers_.push_back(std::make_unique<DSCrossTabTotaller>(plan));
  return group;
}

void CrossTabTotallers::ForgetUnfinished() {
  for (const Totaller& totaller : totallers_)
    if (!totaller->GetGrid()) totaller->Forget();
}

}  // namespace vr

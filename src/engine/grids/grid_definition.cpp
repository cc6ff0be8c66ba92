/*
 * Keeps the rows, columns and cells of a grid consistent while its shape or its summaries change
 * and while it is loaded. Cells are owned in one list, sorted by column and then by row, and rows
 * and columns only point to them. After a change to the cells or to the order of a side,
 * arrangeCells must run before places or crossings are looked up; then Renumber and the grid's
 * Layout bring numbers, labels and positions up to date. The cells show the same summaries in the
 * same order, so the first one can answer for the others.
 */
#include "engine/grids/grid_definition.h"

#include <unordered_set>

#include "engine/grids/group_names.h"
#include "engine/grids/object/grid_object.h"
#include "engine/grids/ranking_summary.h"
#include "framework/base/text.h"
#include "framework/draw/font_manager.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"

namespace vr {

RDGridObjectDefinition::~RDGridObjectDefinition() = default;

// ---- Rows and columns

std::optional<size_t> RDGridObjectDefinition::GetIndexOf(const RDGridGroup& group) const {
  // The remembered place counts only if this very group stands there, so a group of another grid
  // gets no index.
  return GetAt(group.GetAxis(), group.place_) == &group ? std::optional(group.place_) : std::nullopt;
}

// ---- Cells

size_t RDGridObjectDefinition::GetCellCount() const {
  return cells_.size();
}

RDGridCell* RDGridObjectDefinition::GetCellAt(size_t i) const {
  return i < cells_.size() ? cells_[i].get() : nullptr;
}

RDGridCell* RDGridObjectDefinition::FindCell(const RDGridGroup& row, const RDGridGroup& column) const {
  // This searches the row's own list, which arrangeCells fills. A new cell is not found before
  // that.
  const auto found = std::ranges::find(row.cells_, &column, &RDGridCell::GetColumn);
  return found == row.cells_.end() ? nullptr : *found;
}

RDGridCell* RDGridObjectDefinition::GetInnermostCell() const {
  const RDGridGroup *row = GetLast(Axis::Rows), *column = GetLast(Axis::Columns);
  return row && column ? FindCell(*row, *column) : nullptr;
}

size_t RDGridObjectDefinition::GetCellIndex(const RDGridGroup& group) const {
  size_t index = 0;
  // The flag adds 0 or 1. With flags true, false, true the third group gets index 1. The group's
  // own flag does not matter, and a group that is not on this side gets the full count.
  for (const auto& one : sides_[group.GetAxis()]) {
    if (one.get() == &group) break;
    index += one->takesPartInCells;
  }
  return index;
}

RDGridGroup* RDGridObjectDefinition::GetCellGroup(Axis axis, size_t cellIndex) const {
  for (const auto& group : sides_[axis])
    if (group->takesPartInCells && cellIndex-- == 0) return group.get();
  return nullptr;
}

// Every order of cells follows from the order of the rows and of the columns.
void RDGridObjectDefinition::arrangeCells() {
  // The places must be right on both sides before the sort, which compares by them. The lists are
  // emptied here because they may still name deleted cells.
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetCount(axis); ++i) {
      GetAt(axis, i)->place_ = i;
      GetAt(axis, i)->cells_.clear();
    }
  // With three rows and two columns that all take part, the cell of column 1 and row 2 comes at 1
  // * 3 + 2 = 5. FinishLoading relies on this order.
  std::ranges::sort(cells_, {}, [](const auto& cell) {
    return std::pair(cell->GetColumn()->place_, cell->GetRow()->place_);
  });
  // As the cells are sorted by now, a row gets its cells in column order and a column gets them in
  // row order.
  for (const auto& cell : cells_)
    for (Axis axis : kAxes) cell->groups_[axis]->cells_.push_back(cell.get());
}

// ---- Changing the shape

// A new cell has the summaries and the margins that the others have.
ErrorCode RDGridObjectDefinition::makeCell(RDGridGroup& row, RDGridGroup& column,
                                           std::vector<std::unique_ptr<RDGridCell>>& cells) {
  auto cell = CreateCell();
  if (!cells_.empty()) cell->margins = cells_.front()->margins;
  cell->groups_ = {&row, &column};
  // The summaries are those of the first present cell. In a grid without cells the new one starts
  // empty.
  for (size_t i = 0; i < GetSummaryCount(); ++i)
    if (auto e = cell->AddField(*GetSummaryField(i), nullptr)) return e;
  // The cell goes to the caller's list and not into the grid, so the caller can drop the whole
  // batch after an error.
  cells.push_back(std::move(cell));
  return 0;
}

ErrorCode RDGridObjectDefinition::makeCells(RDGridGroup& group,
                                            std::vector<std::unique_ptr<RDGridCell>>& cells) {
  // The group need not be in the grid yet: only the other side is searched. Insert depends on
  // this.
  if (!group.takesPartInCells) return 0;
  for (const auto& crossing : sides_[other(group.GetAxis())]) {
    if (!crossing->takesPartInCells) continue;
    RDGridGroup &row = group.IsRow() ? group : *crossing, &column = group.IsRow() ? *crossing : group;
    if (auto e = makeCell(row, column, cells)) return e;
  }
  return 0;
}

ErrorCode RDGridObjectDefinition::SettleCells(const std::function<bool(const RDGridGroup&)>& takesPart) {
  return guarded([&]() -> ErrorCode {
    PerAxis<std::vector<RDGridGroup*>> taking;
    for (Axis axis : kAxes)
      for (const auto& group : sides_[axis])
        if (takesPart(*group)) taking[axis].push_back(group.get());
    // The limit is tested before any cell is made. It applies to the crossings wanted, not to the
    // cells present.
    if (taking.rows.size() * taking.columns.size() > kMostCells) return QMSetError(error::notSupported);
    std::vector<std::unique_ptr<RDGridCell>> made;
    for (RDGridGroup* column : taking.columns)
      for (RDGridGroup* row : taking.rows)
        if (!FindCell(*row, *column))
          if (auto e = makeCell(*row, *column, made)) return e;
    // Up to here only local lists were filled, so an error return leaves the grid as it was. The
    // room is enough even if no old cell goes.
    cells_.reserve(cells_.size() + made.size());

    // The flags change only after takesPart has been asked about the groups, so it may itself look
    // at the old flags.
    for (Axis axis : kAxes) {
      for (const auto& group : sides_[axis]) group->takesPartInCells = false;
      for (RDGridGroup* group : taking[axis]) group->takesPartInCells = true;
    }
    // The row and column lists still point to the cells deleted here, until arrangeCells builds
    // them anew.
    std::erase_if(cells_, [](const auto& cell) {
      return !cell->GetRow()->takesPartInCells || !cell->GetColumn()->takesPartInCells;
    });
    std::ranges::move(made, std::back_inserter(cells_));
    arrangeCells();
    return 0;
  });
}

ErrorCode RDGridObjectDefinition::Insert(Axis axis, size_t place, std::unique_ptr<RDGridGroup> group) {
  if (group->GetAxis() != axis || GetGroupCount(axis) >= kMostGroups) return QMSetError(error::notSupported);
  RDGridGroup& inserted = *group;
  // A place past the end means the end: with four groups on the axis, place 9 becomes 4.
  place = std::min(place, GetCount(axis));
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    std::vector<std::unique_ptr<RDGridCell>> made;
    // Making the cells and reserving their room come before the insertion, since they can fail and
    // would then have nothing to undo.
    if (auto e = makeCells(inserted, made)) return e;
    if (cells_.size() + made.size() > kMostCells) return QMSetError(error::notSupported);
    cells_.reserve(cells_.size() + made.size());
    // This empties the local pointer, and that is how the code after the lambda knows that the
    // group went in. From here on the group is reached through the reference.
    sides_[axis].insert(sides_[axis].begin() + place, std::move(group));
    std::ranges::move(made, std::back_inserter(cells_));
    arrangeCells();
    Renumber(axis);
    // The style is looked up by the place the group has now. Without an entry, the label and the
    // total are made with no style.
    const GridStyleEntry* style = GetStyle().formats.GetHeading(axis, place);
    if (auto e = inserted.CreateLabelObject(style && style->hasLabel ? &style->label : nullptr)) return e;
    return inserted.CreateTotalObject(style && style->hasTotal ? &style->total : nullptr);
  });
  if (group) return failure;  // It was not inserted, and nothing has changed.
  // The label or the total can fail when the group is already in. Then it leaves with its cells,
  // and the remaining groups get their old numbers back.
  if (failure) {
    takeOut(axis, place);
    Renumber(axis);
  }
  grid_.Layout();
  grid_.UnifyCellSizes();  // The new cells have the natural size of their objects.
  return failure;
}

// Removes a group and its cells without a new layout or new numbers, which are left to the caller.
// The place must exist.
void RDGridObjectDefinition::takeOut(Axis axis, size_t place) {
  const RDGridGroup* group = GetAt(axis, place);
  // The cells go before the group, because they point to it. The crossing groups still list them
  // until arrangeCells has run.
  std::erase_if(cells_, [&](const auto& cell) { return cell->GetGroup(axis) == group; });
  sides_[axis].erase(sides_[axis].begin() + place);
  arrangeCells();
}

void RDGridObjectDefinition::Delete(Axis axis, size_t place) {
  if (place >= GetCount(axis)) return;
  takeOut(axis, place);
  grid_.Layout();
  Renumber(axis);
}

// What they were compiled for may be gone, or have another type now. They would go on without it until the
// report is opened again.
void RDGridObjectDefinition::checkFormulasAgain() const {
  const RDReportDefinition* report = grid_.GetReportDefinition();
  if (!report) return;
  for (RDFieldDefinition* field : report->GetFieldManager().GetFields(FieldKind::Formula)) {
    auto* formula = static_cast<RDFormulaFieldDefinition*>(field);
    const RDReportObject* owner = formula->GetOwnerObject();
    // Only formulas that belong to an object of this grid are marked; other formulas of the report
    // stay compiled.
    if (owner && owner->GetOwningGridObject() == &grid_) formula->MarkStale();
  }
}

void RDGridObjectDefinition::Swap(Axis axis, size_t first, size_t second) {
  if (first == second || std::max(first, second) >= GetCount(axis)) return;
  std::swap(sides_[axis][first], sides_[axis][second]);
  arrangeCells();
  Renumber(axis);
  grid_.Layout();
}

// Turns the grid: each row becomes a column, with its label, its total and its cells.
ErrorCode RDGridObjectDefinition::Pivot() {
  // The sides and the groups of the cells must be exchanged together, or a cell would name a
  // column as its row.
  sides_.Transpose();
  for (const auto& cell : cells_) cell->groups_.Transpose();
  for (Axis axis : kAxes)
    for (const auto& group : sides_[axis]) {
      // The size is read while the group still has its old axis.
      group->header = group->GetHeaderSize();  // Layout finds it anew, unless a side has no dimension.
      group->axis_ = axis;
      group->ResetObjectSizes();
    }
  // The order of cells changes too. With three rows and two columns, the cell at row 2 and column
  // 0 was at 0 * 3 + 2 = 2; as row 0 and column 2 it is at 2 * 2 + 0 = 4.
  arrangeCells();
  for (Axis axis : kAxes) Renumber(axis);
  grid_.Layout();
  grid_.UnifyCellSizes();
  return 0;
}

void RDGridObjectDefinition::Renumber(Axis axis) {
  // The numbering is finished before any label is bound again. After a swap of groups 0 and 1,
  // giving the first its new 0 leaves two groups with 0 for a moment.
  for (size_t i = 0; i < GetGroupCount(axis); ++i) GetGroup(axis, i)->SetGroupNumber(uint8_t(i));
  for (size_t i = 0; i < GetGroupCount(axis); ++i) GetGroup(axis, i)->RebindLabel();
  checkFormulasAgain();
}

// ---- Summaries

size_t RDGridObjectDefinition::GetSummaryCount() const {
  // A grid without cells has no summaries, even if it has rows or columns.
  return cells_.empty() ? 0 : cells_.front()->GetObjectCount();
}

RDFieldDefinition* RDGridObjectDefinition::GetSummaryField(size_t i) const {
  return cells_.empty() ? nullptr : cells_.front()->GetFieldAt(i);
}

ErrorCode RDGridObjectDefinition::InsertSummary(size_t place, RDFieldDefinition& summaryField) {
  // As with groups, a place past the end adds the summary after the last one.
  place = std::min(place, GetSummaryCount());
  ErrorCode failure = 0;
  size_t done = 0;
  for (; done < cells_.size(); ++done) {
    RDGridCell& cell = *cells_[done];
    const ObjectInGridFmtOptions* style =
        GetStyle().formats.GetCell(cell.GetRow()->place_, cell.GetColumn()->place_);
    if ((failure = cell.InsertField(place, summaryField, style))) break;
  }
  if (failure)
    while (done) cells_[--done]->RemoveObjectAt(place);
  grid_.Layout();
  return failure;
}

void RDGridObjectDefinition::RemoveSummary(size_t i) {
  for (const auto& cell : cells_)
    if (i < cell->GetObjectCount()) cell->RemoveObjectAt(i);
  // The group options are adjusted for the place that is gone. Conditions of another kind fail the
  // cast and are passed over.
  for (Axis axis : kAxes)
    for (const auto& group : sides_[axis])
      if (auto* crossTab = dynamic_cast<RDCrossTabGroupCondition*>(&group->GetCondition()))
        followRemovedSummary(crossTab->GetGroupOptions(), i);
  grid_.Layout();
}

void RDGridObjectDefinition::SwapSummaries(size_t first, size_t second) {
  for (const auto& cell : cells_) cell->SwapObjects(first, second);
  grid_.Layout();
}

void RDGridObjectDefinition::ReplaceSummary(RDFieldDefinition& summaryField, const RDReportObject& shownBy) {
  std::optional<size_t> index;
  // The place of the object in its own cell tells which summary is meant, and the same place is
  // then changed in the other cells. An object that is in no cell changes nothing.
  for (size_t i = 0; i < cells_.size() && !index; ++i) index = cells_[i]->FindObject(shownBy);
  if (!index) return;
  for (const auto& cell : cells_)
    if (RDFieldObjectInCrossTab* object = cell->GetObjectAt(*index))
      // A formula that does not fit the new field stays stale, and says why when it runs.
      static_cast<void>(object->SetFieldDefinition(&summaryField));
}

// Finds how high a line must be for what stands beside the object. The label or total of a group
// gets INT32_MAX, and an object that is not in the grid gets 0.
int32_t RDGridObjectDefinition::GetLineHeightBeside(const RDReportObject& object) const {
  for (Axis axis : kAxes)
    for (const auto& group : sides_[axis])
      if (group->OwnsObject(object)) return INT32_MAX;
  int32_t height = 0;
  for (const auto& holder : cells_) {
    const auto index = holder->FindObject(object);
    if (!index) continue;
    const auto line = uint16_t(*index / holder->GetObjectMatrix().column);
    // A heading is compared by the room it has beyond the object's height. For an object 250 high
    // and a heading 500 high with a line height of 400, it asks for 400 + 250 - 500 = 150.
    const RDGridGroup& row = *holder->GetRow();
    for (const RDGridCell* cell : row.cells_) cell->MeasureObjectRow(object, height, line);
    // A heading has the room of all lines of its row. One without width does not show.
    for (const RDReportObject* heading :
         std::initializer_list<const RDReportObject*>{row.GetLabel(), row.GetTotal()})
      if (heading && heading->GetWidth() && heading->GetFont())
        height = std::max(height, int32_t(lineHeightOf(heading->GetFont()->GetMetrics())) +
                                      object.GetHeight() - heading->GetHeight());
    // The object stands in one cell only, so the search ends with its row.
    break;
  }
  return height;
}

// ---- Groups by what they are called

std::optional<FieldType> RDGridObjectDefinition::FindGroupValueType(std::string_view alias) const {
  const std::string wanted = lowerText(alias);
  // Case does not count in the comparison, but an empty alias finds nothing, even if a group has
  // an empty name. Of several groups with the same name the first one answers.
  if (wanted.empty()) return {};
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetGroupCount(axis); ++i) {
      const RDGridGroup& group = *GetGroup(axis, i);
      if (lowerText(GetNameInFormulas(group)) == wanted) return GetTypeInFormulas(group);
    }
  return {};
}

std::vector<std::string> RDGridObjectDefinition::GetGroupNames() const {
  std::vector<std::string> names;
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetGroupCount(axis); ++i) names.push_back(GetNameInFormulas(*GetGroup(axis, i)));
  return names;
}

RDGridGroup* RDGridObjectDefinition::FindGroupByNameField(const RDFieldDefinition& field) const {
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetGroupCount(axis); ++i)
      if (GetGroup(axis, i)->GetCondition().GetGroupNameField() == &field) return GetGroup(axis, i);
  return nullptr;
}

bool RDGridObjectDefinition::HasSpecifiedOrderGroup() const {
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetGroupCount(axis); ++i)
      if (GetGroup(axis, i)->IsSpecifiedOrder()) return true;
  return false;
}

void RDGridObjectDefinition::SetTotalText(Axis axis, size_t place, std::string_view text) {
  RDGridGroup* group = GetAt(axis, place);
  if (!group || !group->GetTotal()) return;
  // There is no result to carry an error, so it goes to the report, if the grid has one.
  if (auto e = group->GetTotal()->SetText(text))
    if (RDReportDefinition* report = grid_.GetReportDefinition()) report->ReportError(e);
}

// ---- Stored forms

ErrorCode RDGridObjectDefinition::PrepareToLoad(PerAxis<size_t> groups, size_t cells) {
  // The one extra place is for the grand total, which GetGroupCount leaves out.
  for (Axis axis : kAxes)
    if (groups[axis] > kMostGroups + 1) return QMSetError(error::notSupported);
  // There is at most one cell for a crossing, so three rows and two columns allow six. The counts
  // are tested before memory is reserved for them.
  if (cells > groups.rows * groups.columns) return QMSetError(error::notSupported);
  return guarded([&] {
    for (Axis axis : kAxes) sides_[axis].reserve(groups[axis]);
    cells_.reserve(cells);
  });
}

template <class T>
ErrorCode RDGridObjectDefinition::loadInto(std::vector<std::unique_ptr<T>>& list, QMTSLVStream& stream,
                                           std::unique_ptr<T> part) {
  // The part joins the list only when it has been read, so the list never holds the one that
  // failed.
  if (auto e = part->LoadTSLV(stream)) return e;
  list.push_back(std::move(part));
  return 0;
}

ErrorCode RDGridObjectDefinition::LoadLists(QMTSLVStream& stream, PerAxis<uint16_t> groups, uint16_t cells) {
  return guarded([&]() -> ErrorCode {
    // The stored order is columns, rows and then cells, whatever the order of kAxes.
    for (Axis axis : {Axis::Columns, Axis::Rows})
      for (uint16_t i = 0; i < groups[axis]; ++i)
        if (auto e = loadInto(sides_[axis], stream, CreateGroup(axis))) return e;
    for (uint16_t i = 0; i < cells; ++i)  // Each finds its row and its column.
      if (auto e = loadInto(cells_, stream, CreateCell())) return e;
    return 0;
  });
}

ErrorCode RDGridObjectDefinition::FinishLoading() {
  return guarded([&]() -> ErrorCode {
    for (Axis axis : kAxes)
      if (GetGroupCount(axis) > kMostGroups) return QMSetError(error::notSupported);
    // This test has to come before arrangeCells, which follows both pointers without asking.
    for (const auto& cell : cells_)
      if (!cell->GetRow() || !cell->GetColumn()) return QMSetError(error::notSupported);
    arrangeCells();
    // Walks the crossings in the order of arrangeCells and expects one cell at each. A second cell
    // for the first crossing would stand at place 1, where another crossing is due, and so be
    // refused. A gap shows in the same way.
    size_t next = 0;
    for (const auto& column : sides_.columns)
      for (const auto& row : sides_.rows) {
        if (!row->takesPartInCells || !column->takesPartInCells) continue;
        const RDGridCell* cell = GetCellAt(next++);
        if (!cell || cell->GetRow() != row.get() || cell->GetColumn() != column.get() ||
            cell->GetObjectCount() != GetSummaryCount())
          return QMSetError(error::notSupported);
      }
    // Cells left over belong to no expected crossing.
    if (next != cells_.size()) return QMSetError(error::notSupported);
    // The conditions are attached last, when the grid has passed the tests and its groups are in
    // their final order.
    for (Axis axis : kAxes)
      for (size_t i = 0; i < GetGroupCount(axis); ++i) {
        RDGridGroup& group = *GetGroup(axis, i);
        group.GetCondition().Attach(group);
      }
    return 0;
  });
}

// In an older report each row and column lists its cells, which came before. They may lie in another grid.
ErrorCode RDGridObjectDefinition::takeArchivedCells(Axis axis) {
  // The listed cells are compared by address only, so a cell of another grid is refused before
  // anything is written to it.
  std::unordered_set<const RDGridCell*> own;
  for (const auto& cell : cells_) own.insert(cell.get());
  for (const auto& group : sides_[axis]) {
    if (!group || group->GetAxis() != axis || group->definition_ != this)
      return QMSetError(error::notSupported);
    for (RDGridCell* cell : group->cells_) {
      if (!own.contains(cell)) return QMSetError(error::notSupported);
      // The older form of a cell names no row or column, so this list supplies them. FinishLoading
      // refuses a cell that still lacks one.
      cell->groups_[axis] = group.get();
    }
  }
  return 0;
}

ErrorCode RDGridObjectDefinition::SerializeLists(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  // The cells come first in the archive, so that the rows and columns can refer to them.
  QMOwnerArray<RDGridCell> cells;
  if (auto e = SerializeObjects(archive, cells)) return e;
  while (!cells.IsEmpty()) {
    auto cell = cells.RemoveAt(0);
    if (!cell || cell->GetDefinition() != this) return QMSetError(error::notSupported);
    cells_.push_back(std::move(cell));
  }
  for (Axis axis : kAxes) {
    QMOwnerArray<RDGridGroup> groups;
    if (auto e = SerializeObjects(archive, groups)) return e;
    while (!groups.IsEmpty()) sides_[axis].push_back(groups.RemoveAt(0));
    if (auto e = takeArchivedCells(axis)) return e;
  }
  // This also sorts the cells and replaces the lists that came with the groups.
  return FinishLoading();
}

}  // namespace vr

/*
 * Keeps the cells of a grid in one flat list, row after row, where the column count turns an index
 * into a row and a column. Adding or removing a cell therefore shifts those after it. Cell sizes
 * leave out the margins, and LayoutColumns and LayoutRows place the cells by these sizes, so
 * widths and heights must be even beforehand. Records and older archives fill a new list, which
 * adopt checks and takes over, whereas LoadFromArchive changes only the look and place of cells
 * that exist already.
 */
#include "report/objects/field_grid.h"

#include "framework/draw/logical_font.h"
#include "framework/objects/archived_class.h"
#include "report/objects/container_ref.h"
#include "report/objects/object_records.h"

namespace vr {

// The head of the stored grid. The row count is written for the format, but adopt does not use it,
// since the rows follow from the cells and columns.
struct RDFieldGrid::Shape {
  int32_t marginAcross = 0, marginDown = 0;
  uint16_t cells = 0, rows = 0, columns = 0;

  static constexpr uint16_t kTag = 219, kEndTag = 220;
  ErrorCode transfer(FieldSink sink) {
    // Records pack all five numbers, while archives give them fixed sizes. The order is the same
    // in both.
    const bool compact = sink.Records();
    for (int32_t* margin : {&marginAcross, &marginDown})
      if (auto e = TransferValue(sink, *margin, compact ? As::Compact : As::Long)) return e;
    for (uint16_t* count : {&cells, &rows, &columns})
      if (auto e = TransferValue(sink, *count, compact ? As::Compact : As::Word)) return e;
    return 0;
  }
};

namespace {

// The object must have a container reference, as every cell that is laid out or stored here does.
Point offsetOf(const RDReportObject& cell) {
  return cell.GetContainerRef()->GetOffset();
}

// Stops at the first error and leaves what was copied before it in place.
ErrorCode copyLook(const RDFieldObject& from, RDFieldObject& to) {
  if (auto e = to.SetObjectFormat(*from.GetObjectFormat())) return e;
  if (auto e = to.SetFieldFormat(*from.GetFieldFormat())) return e;
  if (auto e = to.SetAdornment(*from.GetAdornment())) return e;
  if (auto e = to.SetFontColour(*from.GetFontColour())) return e;
  if (auto e = to.SetHighlightingConditions(from.GetHighlightingConditions())) return e;
  to.contentInsets = from.contentInsets;
  // The copied formulas still name the object `from`, which is deleted soon. Setting the field again binds
  // them to this one. A formula that does not compile stays stale, and says why when it runs.
  static_cast<void>(to.SetFieldDefinition(to.GetFieldDefinition()));
  return 0;
}

}  // namespace

// At least one column is kept, because FindCellOfObject divides by the count.
RDFieldGrid::RDFieldGrid(Size margins, uint16_t columns)
    : margins(margins), columns_(std::max<uint16_t>(columns, 1)) {}
RDFieldGrid::~RDFieldGrid() = default;

// The last row may be short, and a row past the end is empty. With 7 cells in 3 columns, row 2 has
// one cell and row 3 has none.
std::span<const std::unique_ptr<RDFieldGrid::Cell>> RDFieldGrid::rowAt(uint16_t row) const {
  const size_t first = std::min(indexOf({row, 0}), cells_.size());
  return std::span(cells_).subspan(first, std::min<size_t>(columns_, cells_.size() - first));
}

// Looks for the very same object, not an equal one. In 3 columns, index 7 is row 2, column 1.
std::optional<RDFieldGrid::Place> RDFieldGrid::FindCellOfObject(const RDReportObject& object) const {
  for (size_t i = 0; i < cells_.size(); ++i)
    if (cells_[i].get() == &object) return Place{uint16_t(i / columns_), uint16_t(i % columns_)};
  return {};
}

// Does more than find: if the object is a cell, its whole column takes the width of the rectangle
// and its whole row the height.
std::optional<RDFieldGrid::Place> RDFieldGrid::FindCell(const RDReportObject& object, const Rect& rect) {
  const auto at = FindCellOfObject(object);
  if (at) {
    SetColumnWidth(at->column, rect.width());
    SetRowHeight(at->row, rect.height());
  }
  return at;
}

// ---- Cells come and go

ErrorCode RDFieldGrid::Resize(std::unique_ptr<Cell> cell) {
  return SetCellByIndex(cells_.size(), std::move(cell));
}

ErrorCode RDFieldGrid::InsertCell(Place at, std::unique_ptr<Cell> cell) {
  // A column past the end is cut to the column count, so the cell goes behind the last one of that
  // row, where the next row begins.
  return SetCellByIndex(indexOf({at.row, std::min(at.column, columns_)}), std::move(cell));
}

ErrorCode RDFieldGrid::SetCellByIndex(size_t index, std::unique_ptr<Cell> cell) {
  // Counts are stored in 16 bits, so 65535 cells are the most a grid can hold.
  if (!cell || cells_.size() == UINT16_MAX) return QMSetError(error::notSupported);
  return guarded([&] { cells_.insert(cells_.begin() + std::min(index, cells_.size()), std::move(cell)); });
}

std::unique_ptr<RDFieldGrid::Cell> RDFieldGrid::RemoveCell(Place at) {
  return GetCell(at) ? RemoveCellByIndex(indexOf(at)) : nullptr;
}

// The caller becomes the owner of the cell. Each later cell moves up by one index, so places found
// before are no longer valid.
std::unique_ptr<RDFieldGrid::Cell> RDFieldGrid::RemoveCellByIndex(size_t index) {
  if (index >= cells_.size()) return nullptr;
  auto cell = std::move(cells_[index]);
  cells_.erase(cells_.begin() + index);
  return cell;
}

std::unique_ptr<RDFieldGrid::Cell> RDFieldGrid::RemoveObject(const RDReportObject& object) {
  const auto at = FindCellOfObject(object);
  return at ? RemoveCell(*at) : nullptr;
}

void RDFieldGrid::SwapCells(size_t first, size_t second) {
  if (std::max(first, second) < cells_.size()) std::swap(cells_[first], cells_[second]);
}

// ---- Layout

int32_t RDFieldGrid::GetColumnWidth(uint16_t column) {
  if (column >= GetColumnCount()) return 0;
  int32_t widest = 0;
  for (size_t i = column; i < cells_.size(); i += columns_) widest = std::max(widest, cells_[i]->GetWidth());
  SetColumnWidth(column, widest);
  return widest + 2 * margins.cx;
}

void RDFieldGrid::SetColumnWidth(uint16_t column, int32_t width) {
  // Without the check of the column, column 5 in a grid of 3 would start at cell 5 and change
  // column 2 from the second row on.
  for (size_t i = column; column < columns_ && i < cells_.size(); i += columns_) cells_[i]->SetWidth(width);
}

// The first cell speaks for its row, which holds as long as heights are set through SetRowHeight.
int32_t RDFieldGrid::GetRowHeight(uint16_t row) const {
  const Cell* first = GetCell({row, 0});
  return first ? first->GetHeight() + 2 * margins.cy : 0;
}

void RDFieldGrid::SetRowHeight(uint16_t row, int32_t height) {
  for (auto& cell : rowAt(row)) cell->SetHeight(height);
}

// The height goes in and out and only grows, so one value can gather the maximum over several
// rows.
void RDFieldGrid::GetMaxLineHeightInRow(const RDReportObject* skipped, int32_t& height, uint16_t row) const {
  for (auto& cell : rowAt(row)) {
    if (cell.get() == skipped || !cell->GetFont()) continue;
    const FontMetrics& font = cell->GetFont()->GetMetrics();
    height = std::max(height, font.ascent + font.descent + font.externalLeading);
  }
}

// Gives the height as well as the width. Through GetColumnWidth it also evens out the width of
// each column.
Size RDFieldGrid::GetTotalWidth() {
  Size total;
  for (uint16_t column = 0; column < GetColumnCount(); ++column) total.cx += GetColumnWidth(column);
  for (uint16_t row = 0; row < GetRowCount(); ++row) total.cy += GetRowHeight(row);
  return total;
}

// Changes only the position across. From 0 with a margin of 40, cells 1000 and 500 wide go to 40
// and 1120. Each row adds up its own widths, so columns line up only if their cells are equally
// wide.
void RDFieldGrid::LayoutColumns(int32_t left) {
  for (uint16_t row = 0; row < GetRowCount(); ++row) {
    int32_t x = left;
    for (auto& cell : rowAt(row)) {
      cell->SetPosition({x + margins.cx, offsetOf(*cell).y});
      x += cell->GetWidth() + 2 * margins.cx;
    }
  }
}

void RDFieldGrid::LayoutRows(int32_t top) {
  for (uint16_t row = 0; row < GetRowCount(); ++row) {
    for (auto& cell : rowAt(row)) cell->SetPosition({offsetOf(*cell).x, top + margins.cy});
    // Takes the height from the last cell of the row, so each row counted must have at least one.
    top += rowAt(row).back()->GetHeight() + 2 * margins.cy;
  }
}

void RDFieldGrid::DrawAll(QMDrawContext& context, Point offset, std::optional<Color> colour) {
  for (auto& cell : cells_) cell->Draw(context, offset, colour.has_value());
}

// ---- Stored forms

RDFieldGrid::Shape RDFieldGrid::shape() const {
  return {margins.cx, margins.cy, GetCellCount(), GetRowCount(), GetColumnCount()};
}

// Checks everything before it changes anything, so a refused grid stays as it was. A column count
// of 0 is allowed only without cells, and becomes 1.
ErrorCode RDFieldGrid::adopt(const Shape& stored, std::vector<std::unique_ptr<Cell>> cells) {
  if (cells.size() > UINT16_MAX || (!cells.empty() && !stored.columns))
    return QMSetError(error::notSupported);
  margins = {stored.marginAcross, stored.marginDown};
  columns_ = std::max<uint16_t>(stored.columns, 1);
  cells_ = std::move(cells);
  return 0;
}

ErrorCode RDFieldGrid::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(Shape::kTag, kRecordVersion, 1)) return e;
  if (auto e = shape().transfer(FieldSink(stream, true))) return e;
  if (auto e = stream.EndRecord()) return e;
  // The cells follow the head as records of their own, and the end mark closes the list.
  for (auto& cell : cells_)
    if (auto e = cell->SaveTSLV(stream)) return e;
  return writeEndMark(stream, Shape::kEndTag);
}

ErrorCode RDFieldGrid::LoadFromStream(QMTSLVStream& stream, RDReportObject& owner) {
  Shape stored;
  std::vector<std::unique_ptr<Cell>> cells;
  if (auto e = enterRecord(stream, Shape::kTag)) return e;
  if (auto e = stored.transfer(FieldSink(stream, false))) return e;
  if (auto e = stream.EndReadRecord()) return e;
  // Each pass adds an empty slot for Create to fill. After an error the local list deletes what
  // was read, and the grid keeps its old cells.
  while (cells.size() < stored.cells)
    if (auto e = Cell::Create(stream, owner, cells.emplace_back())) return e;
  if (auto e = readEndMark(stream, Shape::kEndTag)) return e;
  return adopt(stored, std::move(cells));
}

ErrorCode RDFieldGrid::SerializeEx(QMArchive& archive) {
  Shape stored;
  std::vector<std::unique_ptr<Cell>> cells;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = archive.ReadLong(stored.marginAcross)) return e;
  if (auto e = archive.ReadLong(stored.marginDown)) return e;
  if (auto e = archive.ReadWord(stored.cells)) return e;
  if (auto e = archive.ReadWord(stored.rows)) return e;
  for (uint16_t row = 0; row < stored.rows; ++row) {
    QMOwnerArray<Cell> read;
    if (auto e = SerializeObjects(archive, read)) return e;
    // Older archives store each row as a list of its own and no column count, so the first row
    // gives it.
    if (row == 0) stored.columns = uint16_t(read.GetSize());
    while (!read.IsEmpty())
      if (!cells.emplace_back(read.RemoveAt(0))) return QMSetError(error::notSupported);
  }
  return adopt(stored, std::move(cells));
}

// Writes object, offset and size in the order in which LoadLookInGrid reads them.
ErrorCode StoreObjectInGrid(QMArchive& archive, RDReportObject& object) {
  if (auto e = object.StoreToArchive(archive)) return e;
  if (auto e = archive.WritePoint(offsetOf(object))) return e;
  return archive.WriteSize(object.GetSize());
}

// The archived object is read into a temporary one, and only its look, offset and size pass to the
// present cell, which keeps its own field.
ErrorCode LoadLookInGrid(QMArchive& archive, const DataObject* data, RDSection* section,
                         RDFieldObjectInCrossTab& present) {
  std::unique_ptr<RDFieldObjectInCrossTab> read;
  Point offset;
  Size size;
  if (auto e = CreateArchived(archive, read)) return e;
  if (auto e = read->LoadFromArchive(archive, data, section)) return e;
  if (auto e = copyLook(*read, present)) return e;
  if (auto e = archive.ReadPoint(offset)) return e;
  if (auto e = archive.ReadSize(size)) return e;
  present.SetPosition(offset);
  present.SetHeight(size.cy);
  present.SetWidth(size.cx);
  return 0;
}

ErrorCode RDFieldGrid::StoreToArchive(QMArchive& archive) {
  if (auto e = shape().transfer(FieldSink(archive))) return e;
  for (auto& cell : cells_)
    if (auto e = StoreObjectInGrid(archive, *cell)) return e;
  return 0;
}

ErrorCode RDFieldGrid::LoadFromArchive(QMArchive& archive, const DataObject* data, RDSection* section) {
  Shape stored;
  if (auto e = stored.transfer(FieldSink(archive))) return e;
  // Cells are matched by their order alone, so the stored grid must have as many as this one. Its
  // rows and columns are not taken over.
  if (stored.cells != cells_.size()) return QMSetError(error::notSupported);
  margins = {stored.marginAcross, stored.marginDown};
  // An error part way leaves the new margins and the cells done so far as they are.
  for (auto& cell : cells_)
    if (auto e = LoadLookInGrid(archive, data, section, *cell)) return e;
  return 0;
}

}  // namespace vr

// The stored forms of cells.
#include "engine/grids/grid_cell.h"
#include "engine/grids/object/grid_object.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

// What the record and the archive forms have in common, between the stream and the cell. The
// archive forms leave the groups unused.
struct StoredCell {
  Size margins, size;
  Point position;
  PerAxis<uint16_t> groups;  // places among those that take part in cells
};
// The order of these steps is the layout of the record. The same list serves writing and reading,
// so a change here changes both.
constexpr Step<StoredCell> kCellSteps[] = {
    field<&StoredCell::margins>(As::Long),
    field<&StoredCell::position>(As::CompactLong),
    field<&StoredCell::size>(As::CompactLong),
    call<[](FieldSink& sink, StoredCell& cell) {
      return TransferValue(sink, cell.groups.rows, As::Word);
    }>(),
    call<[](FieldSink& sink, StoredCell& cell) {
      return TransferValue(sink, cell.groups.columns, As::Word);
    }>(),
};
constexpr RecordForm<StoredCell> kCellForm{214, kRecordVersion, 1, kCellSteps};
// Archives keep no places of row and column, and use other number formats than the records do.
constexpr Step<StoredCell> kCellArchiveSteps[] = {
    field<&StoredCell::margins>(As::DWord),
    field<&StoredCell::position>(As::Long),
    field<&StoredCell::size>(As::Long),
};
constexpr uint16_t kCrossTabCellTag = 215, kCrossTabCellEndTag = 216;

Rect rectOf(const StoredCell& cell) {
  return Rect{0, 0, cell.size.cx, cell.size.cy}.moved(cell.position);
}

}  // namespace

// ---- Records

ErrorCode RDGridCell::SaveTSLV(QMTSLVStream& stream) {
  StoredCell cell{margins, rect_.size(), rect_.topLeft()};
  // Groups that take part in no cells are not counted. If the second of three rows is such a one,
  // a cell in the third row stores 1. Both groups of the cell must be set.
  for (Axis axis : kAxes) cell.groups[axis] = uint16_t(definition_->GetCellIndex(*groups_[axis]));
  FieldSink sink(stream, true);
  return Transfer(sink, cell, kCellForm);
}

ErrorCode RDGridCell::LoadRecord(QMTSLVStream& stream) {
  StoredCell cell;
  FieldSink sink(stream, false);
  if (auto e = Transfer(sink, cell, kCellForm)) return e;
  margins = cell.margins;
  rect_ = rectOf(cell);
  // The stored places mean something only when the rows and columns have been read, with their
  // flags for taking part in cells. That is why a grid loads its cells last.
  for (Axis axis : kAxes) {
    groups_[axis] = definition_->GetCellGroup(axis, cell.groups[axis]);
    if (!groups_[axis]) return QMSetError(error::notSupported);
  }
  return 0;
}

ErrorCode RDCrossTabCell::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(kCrossTabCellTag, kRecordVersion, 1)) return e;
  if (auto e = RDGridCell::SaveTSLV(stream)) return e;
  // Record 215 holds only the general part. The objects follow it and run up to the mark 216, so
  // LoadTSLV also leaves the record before it reads them.
  if (auto e = stream.EndRecord()) return e;
  if (auto e = objects_.SaveTSLV(stream)) return e;
  return writeEndMark(stream, kCrossTabCellEndTag);
}

ErrorCode RDCrossTabCell::LoadTSLV(QMTSLVStream& stream) {
  if (auto e = enterRecord(stream, kCrossTabCellTag)) return e;
  if (auto e = LoadRecord(stream)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  if (auto e = objects_.LoadFromStream(stream, GetDefinition()->GetGridObject())) return e;
  return readEndMark(stream, kCrossTabCellEndTag);
}

// ---- Archives

ErrorCode RDGridCell::StoreToArchive(QMArchive& archive) {
  StoredCell cell{margins, rect_.size(), rect_.topLeft()};
  FieldSink sink(archive);
  return TransferFields<StoredCell>(sink, cell, kCellArchiveSteps);
}

// Sets the margins and the rectangle only. The row and the column of the cell stay what they were.
ErrorCode RDGridCell::LoadFromArchive(QMArchive& archive, RDSection*) {
  StoredCell cell;
  FieldSink sink(archive);
  if (auto e = TransferFields<StoredCell>(sink, cell, kCellArchiveSteps)) return e;
  margins = cell.margins;
  rect_ = rectOf(cell);
  return 0;
}

ErrorCode RDCrossTabCell::StoreToArchive(QMArchive& archive) {
  if (auto e = RDGridCell::StoreToArchive(archive)) return e;
  return objects_.StoreToArchive(archive);
}

ErrorCode RDCrossTabCell::LoadFromArchive(QMArchive& archive, RDSection* section) {
  if (auto e = RDGridCell::LoadFromArchive(archive, section)) return e;
  return objects_.LoadFromArchive(archive, nullptr, section);
}

// ---- Older reports

ErrorCode RDGridCell::SerializeEx(QMArchive& archive) {
  StoredCell cell;
  uint16_t unused = 0;
  RDGridObject* grid = nullptr;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = archive.ReadSize(cell.margins)) return e;
  // This word has no use here, but must be read to reach the position.
  if (auto e = archive.ReadWord(unused)) return e;
  if (auto e = archive.ReadPoint(cell.position)) return e;
  if (auto e = archive.ReadSize(cell.size)) return e;
  margins = cell.margins;
  rect_ = rectOf(cell);
  // The objects of the kind lie between the sizes and the reference to the grid. SerializeEx is
  // final, so a kind joins in through this hook.
  if (auto e = readArchivedObjects(archive)) return e;
  if (auto e = archive.ReadBorrowedObject(grid)) return e;
  if (!grid) return QMSetError(error::notSupported);
  // The cell learns here which grid it belongs to, but not its row or column. Those come from the
  // lists that the groups keep, in RDGridObjectDefinition::takeArchivedCells.
  definition_ = &grid->GetDefinition();
  return 0;
}

ErrorCode RDCrossTabCell::readArchivedObjects(QMArchive& archive) {
  return objects_.SerializeEx(archive);
}

}  // namespace vr

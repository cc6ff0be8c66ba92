#include "olap/grid/olap_grid_cell.h"

#include "engine/grids/object/grid_object.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

constexpr uint16_t kCellTag = 217, kCellEndTag = 218;

}  // namespace

ErrorCode RDOlapGridCell::InsertField(size_t index, RDFieldDefinition& measure,
                                      const ObjectInGridFmtOptions* style) {
  if (GetObjectCount()) return QMSetError(error::notSupported);
  return RDCrossTabCell::InsertField(index, measure, style);
}

// ---- Records

ErrorCode RDOlapGridCell::SaveTSLV(QMTSLVStream& stream) {
  RDFieldObjectInCrossTab* object = GetObjectAt(0);
  if (auto e = stream.BeginRecord(kCellTag, kRecordVersion, 1)) return e;
  if (auto e = RDGridCell::SaveTSLV(stream)) return e;
  if (auto e = stream.WriteWord(object != nullptr)) return e;
  if (auto e = stream.EndRecord()) return e;
  if (auto e = object ? object->SaveTSLV(stream) : 0) return e;
  return writeEndMark(stream, kCellEndTag);
}

ErrorCode RDOlapGridCell::LoadTSLV(QMTSLVStream& stream) {
  uint16_t hasObject = 0;
  if (auto e = enterRecord(stream, kCellTag)) return e;
  if (auto e = LoadRecord(stream)) return e;
  if (auto e = stream.ReadWord(hasObject)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  if (hasObject) {
    std::unique_ptr<RDFieldObjectInCrossTab> object;
    if (auto e = RDFieldObjectInCrossTab::Create(stream, GetDefinition()->GetGridObject(), object)) return e;
    if (auto e = objects_.Resize(std::move(object))) return e;
  }
  return readEndMark(stream, kCellEndTag);
}

// ---- Archives

ErrorCode RDOlapGridCell::StoreToArchive(QMArchive& archive) {
  if (auto e = RDGridCell::StoreToArchive(archive)) return e;
  return GetObjectAt(0) ? StoreObjectInGrid(archive, *GetObjectAt(0)) : 0;
}

ErrorCode RDOlapGridCell::LoadFromArchive(QMArchive& archive, RDSection* section) {
  if (auto e = RDGridCell::LoadFromArchive(archive, section)) return e;
  return GetObjectAt(0) ? LoadLookInGrid(archive, nullptr, section, *GetObjectAt(0)) : 0;
}

ErrorCode RDOlapGridCell::readArchivedObjects(QMArchive& archive) {
  uint16_t count = 0;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = archive.ReadWord(count)) return e;
  if (!count) return 0;
  std::unique_ptr<RDFieldObjectInCrossTab> object;
  if (auto e = archive.ReadObject(object)) return e;
  return objects_.Resize(std::move(object));
}

}  // namespace vr

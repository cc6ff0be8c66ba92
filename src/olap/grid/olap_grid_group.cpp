/*
 * Stores and reads one row or column of an OLAP grid, and tells which dimension it belongs to. The
 * condition writes its generation field between a record and an end mark, but not its selection,
 * which the grid stores and hands back later. The group chooses its pair of tags by axis and
 * leaves the rest of the record to the base class. ShowGeneration sets the field that
 * GetDimensionField and HasTotalAt go by.
 */
#include "olap/grid/olap_grid_group.h"

#include "engine/grids/grid_definition.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

constexpr uint16_t kConditionTag = 221, kConditionEndTag = 222;

}  // namespace

ErrorCode RDOlapGridGroupCondition::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(kConditionTag, kRecordVersion, 1)) return e;
  if (auto e = field_.Save(stream)) return e;
  if (auto e = stream.EndRecord()) return e;
  return writeEndMark(stream, kConditionEndTag);
}

ErrorCode RDOlapGridGroupCondition::LoadTSLV(QMTSLVStream& stream) {
  if (auto e = enterRecord(stream, kConditionTag)) return e;
  if (auto e = field_.Load(stream)) return e;
  // A field that is missing here refuses the record, so a condition that was read with success has
  // one.
  if (!field_) return QMSetError(error::unsupportedVersion);
  if (auto e = stream.EndReadRecord()) return e;
  return readEndMark(stream, kConditionEndTag);
}

// The selection belongs to the archive, and other rows refer to it too: each takes a copy, and the definition
// lets them share one again.
ErrorCode RDOlapGridGroupCondition::SerializeEx(QMArchive& archive) {
  RDOlapDimensionSelection* stored = nullptr;
  FieldReference field;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = archive.ReadBorrowedObject(stored)) return e;
  if (auto e = readArchivedField(archive, field)) return e;
  // The cast makes a field of any other kind null, which the next line refuses along with a
  // missing selection.
  field_.Set(dynamic_cast<RDOlapGenerationFieldDefinition*>(field.get()));
  if (!stored || !field_) return QMSetError(error::unsupportedVersion);
  selection_ = CopySelection(*stored);
  return 0;
}

// ---- Rows and columns

RDOlapGridGroup::RDOlapGridGroup(Axis axis, RDGridObjectDefinition* definition, uint8_t number)
    : RDGridGroup(axis, std::make_unique<RDOlapGridGroupCondition>(), definition, number) {}

RDOlapDimensionFieldDefinition* RDOlapGridGroup::GetDimensionField() const {
  const RDOlapGenerationFieldDefinition* field = GetCondition().GetField();
  return field ? field->GetDimensionField() : nullptr;
}

void RDOlapGridGroup::ShowGeneration(RDOlapGenerationFieldDefinition& field) {
  GetCondition().SetField(&field);
  RebindLabel();
}

bool RDOlapGridGroup::HasTotalAt(size_t position) const {
  // With two generations of one dimension followed by one of another, position 0 gives true and
  // position 1 false; a null neighbour gives false.
  const auto* next = static_cast<const RDOlapGridGroup*>(GetDefinition()->GetAt(GetAxis(), position + 1));
  return next && next->GetDimensionField() == GetDimensionField();
}

ErrorCode RDOlapGridGroup::SaveTSLV(QMTSLVStream& stream) {
  return SaveRecords(stream, IsRow() ? kRowTags : kColumnTags);
}

ErrorCode RDOlapGridGroup::LoadTSLV(QMTSLVStream& stream) {
  return LoadRecords(stream, IsRow() ? kRowTags : kColumnTags);
}

}  // namespace vr

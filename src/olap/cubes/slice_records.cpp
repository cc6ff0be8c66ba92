// How reports and the clipboard keep the slices of grids. On the clipboard a slice is:
//
//   dimension's field, count 0, optional member, 2 if the member has the flag, else 0
//   dimension's field, count, fields, whether there is a selection, [selection], whether fields tell
#include "olap/cubes/optional_text.h"
#include "olap/cubes/slice_condition.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_record_sink.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

// LoadTSLV and SaveTSLV both open the record with this tag, so it must stay the same for stored
// reports to load.
constexpr uint16_t kSliceTag = 228;
// The later form adds a word for the member's flag; SerializeEx reads it for 0x501 alone.
constexpr uint16_t kArchivedWithName = 0x500, kArchivedWithFlag = 0x501;
constexpr uint16_t kCopiedWithFlag = 2;  // 0 and 1 say whether fields tell

}  // namespace

// The result is set after the whole slice has loaded, so a caller never gets one that was read
// halfway.
ErrorCode RDOlapGridQualifyDimCondition::Create(QMTSLVStream& stream, Kept& condition) {
  condition = nullptr;
  auto read = std::make_unique<RDOlapGridQualifyDimCondition>();
  if (auto e = read->LoadTSLV(stream)) return e;
  condition = std::move(read);
  return 0;
}

ErrorCode RDOlapGridQualifyDimCondition::SaveTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  auto count = int64_t(fields_.size());
  if (auto e = sink.Begin(kSliceTag, kRecordVersion, 2)) return e;
  if (auto e = dimension_.Save(stream)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  for (const FieldReference& field : fields_)
    if (auto e = field.Save(stream)) return e;
  // The loader has just the count to go by: 0 means that a member and its flag follow, another
  // count means that they are left out. Both sides must keep to this.
  if (!IsFieldDriven()) {
    if (auto e = transferOptional(sink, member_)) return e;
    if (auto e = stream.WriteBool(memberFlag_)) return e;
  }
  if (auto e = stream.WriteWord(selection_ != nullptr)) return e;
  if (auto e = stream.WriteBool(IsFieldDriven())) return e;
  if (auto e = sink.End()) return e;
  // The selection writes records of its own, so it follows after End has closed record 228. The
  // word written above tells the loader to expect it.
  return selection_ ? selection_->SaveTSLV(stream) : 0;
}

ErrorCode RDOlapGridQualifyDimCondition::LoadTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  int64_t count = 0;
  if (auto e = sink.Begin(kSliceTag, kRecordVersion, 2)) return e;
  if (auto e = dimension_.Load(stream)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  // Clears the old name, flag, fields and selection. It must come before the loop, since it would
  // drop the fields just read.
  SetMemberName({});
  for (int64_t i = 0; i < count; ++i) {
    FieldReference field(this);
    if (auto e = field.Load(stream)) return e;
    // References that lead to no field are dropped, so fewer may be kept than `count` says.
    if (field) fields_.push_back(std::move(field));
  }
  // This asks `count` and not the fields kept. If a record names two fields and both are lost, it
  // still holds no member, and reading one would take the next values for it.
  if (count == 0) {
    if (auto e = transferOptional(sink, member_)) return e;
    if (auto e = TransferValue(sink, memberFlag_, As::Compact)) return e;
  }
  // Stays 0 when the record ends here, and the slice then loads without a selection.
  uint16_t hasSelection = 0;
  // End skips the last field: `count` has told already whether fields tell the members.
  if (sink.BytesLeft() > 0)
    if (auto e = stream.ReadWord(hasSelection)) return e;
  if (auto e = sink.End()) return e;
  if (!hasSelection) return 0;
  SetSelection(makeRef<RDOlapDimensionSelection>());
  return selection_->LoadTSLV(stream);
}

ErrorCode RDOlapGridQualifyDimCondition::StoreToArchive(QMArchive& archive) {
  // The dimension's description comes first in the stored form, so a slice without a dimension
  // cannot be stored.
  if (!dimension_) return QMSetError(error::notSupported);
  FieldSink sink(archive);
  auto count = int64_t(fields_.size());
  if (auto e = dimension_->WriteEmbeddedDescription(archive)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  if (!IsFieldDriven()) {
    if (auto e = transferOptional(sink, member_)) return e;
    // This one word takes the place of the closing word of the field form. It is 2 or 0 here,
    // while the field form ends with true.
    return archive.WriteWord(memberFlag_ ? kCopiedWithFlag : 0);
  }
  for (const FieldReference& field : fields_)
    if (auto e = field->WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteBool(selection_ != nullptr)) return e;
  if (auto e = selection_ ? selection_->TransferArchive(archive) : 0) return e;
  return archive.WriteBool(true);  // Fields tell.
}

ErrorCode RDOlapGridQualifyDimCondition::LoadFromArchive(QMArchive& archive, RDFieldManager& manager) {
  FieldSink sink(archive);
  RDFieldDefinition* field = nullptr;
  int64_t count = 0;
  uint16_t hasSelection = 0, byFields = 0;
  if (auto e = manager.ReadEmbeddedField(archive, field)) return e;
  // The cast gives null for a missing field and for one of another kind, so both end in the same
  // error before the slice is changed.
  auto* dimension = dynamic_cast<RDOlapDimensionFieldDefinition*>(field);
  if (!dimension) return QMSetError(error::notSupported);
  SetDimensionField(dimension);
  if (auto e = sink.Count(As::Word, count)) return e;
  SetMemberName({});
  if (count == 0) {
    if (auto e = transferOptional(sink, member_)) return e;
    if (auto e = archive.ReadWord(byFields)) return e;
    // Only 2 sets the flag. A word of 0 or 1 tells about fields and leaves it false.
    memberFlag_ = byFields == kCopiedWithFlag;
    return 0;
  }
  for (; count > 0; --count) {
    if (auto e = manager.ReadEmbeddedField(archive, field)) return e;
    fields_.emplace_back(this, field);
  }
  if (auto e = archive.ReadWord(hasSelection)) return e;
  if (hasSelection) {
    SetSelection(makeRef<RDOlapDimensionSelection>());
    if (auto e = selection_->TransferArchive(archive)) return e;
  }
  // The count has already shown that fields tell the members, so the value goes unused. It is read
  // so that the archive stands behind the slice for whatever is read next.
  return archive.ReadWord(byFields);
}

ErrorCode RDOlapGridQualifyDimCondition::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  uint16_t version = 0, byFields = 0, flag = 0;
  RDFieldDefinition* field = nullptr;
  if (auto e = archive.ReadVersion({kArchivedWithName, kArchivedWithFlag}, &version)) return e;
  if (auto e = RDFieldDefinition::ReadArchived(archive, field)) return e;
  auto* dimension = dynamic_cast<RDOlapDimensionFieldDefinition*>(field);
  if (!dimension) return QMSetError(error::notSupported);
  SetDimensionField(dimension);
  if (auto e = archive.ReadWord(byFields)) return e;
  // Here a word of its own, not a count, chooses between the two forms.
  if (!byFields) {
    std::optional<std::string> member;
    if (auto e = archive.ReadOptionalString(member)) return e;
    // A report of form 0x500 has no flag. Nothing is read for it then, and `flag` stays 0.
    if (auto e = version == kArchivedWithFlag ? archive.ReadWord(flag) : 0) return e;
    SetMemberName(member.value_or(""), flag);
    return 0;
  }
  std::vector<RDFieldDefinition*> fields;
  if (auto e = readArchivedFields(archive, fields)) return e;
  // The fields are gathered first and set in one step, so an error in the list leaves the slice
  // without any of them.
  SetFields(fields);
  return 0;
}

}  // namespace vr

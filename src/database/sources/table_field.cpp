// A stored field is four records:
//
//   0x5012   id (32 bits); type, length, kind of table, the two driver words, type words 1 and 2, second
//            length, type word 4 (16 bits each)
//   0x5013   name
//   0x5014   name of the table
//   0x5015   file location
//
// A dictionary has the same in a row of its fields' file (DictFile::Fields), in another order.
#include "database/sources/table_field.h"

#include "database/access/read/read_buffers.h"
#include "database/access/text_lengths.h"
#include "database/sources/host_description.h"
#include "database/sources/record_run.h"
#include "database/sources/table_source.h"

namespace vr {
namespace {

ErrorCode transferField(RecordRun run, uint32_t& id, PhysFieldInfo& info, std::string& fileLocation) {
  // Lengths are stored in a form that depends on the type. When reading, these two values are only
  // placeholders, which the record's numbers replace.
  uint16_t length = lengthInFile(info.type, info.length), keyLength = lengthInFile(info.type, info.keyLength);
  run.Numbers(0x5012, id, info.type, length, info.tableType, info.driverWord1, info.driverWord2,
              info.typeWord1, info.typeWord2, keyLength, info.typeWord4);
  // Must follow the numbers: in a read, info.type is by now the stored type, and the conversion
  // back needs that one. The driver's text, info.description, is not among the records.
  info.length = lengthFromFile(info.type, length);
  info.keyLength = lengthFromFile(info.type, keyLength);
  run.Text(0x5013, info.name);
  run.Text(0x5014, info.tableName);
  run.Text(0x5015, fileLocation);
  return run.Result();
}

// The table as a driver is told of it when the record is to hold nothing but this field.
TableDescription describeForOneField(const DBTableSource& table, uint16_t position) {
  // `position` must come from FindField on the same table, as it is used as an index without a
  // test. For a field of length 20 the result is a record of 20 bytes with one field at offset 0
  // and an empty key area, whatever the table had selected before.
  TableDescription description = table.BuildDataFileInfo();
  for (FieldDescription& field : description.fields) field.inRecord = field.inKeys = false;
  FieldDescription& wanted = description.fields[position];
  wanted.inRecord = true;
  wanted.recordOffset = 0;
  description.recordLength = wanted.length;
  description.recordFieldCount = 1;
  description.keyAreaLength = description.keyFieldCount = 0;
  return description;
}

ErrorCode startReadingWhole(DBTableSource& table, const TableDescription& description) {
  const TableIndexes indexes = table.BuildIndexInfo();
  if (!table.IsServerSource()) return table.InitDataFileForReading(description, &indexes, {});
  // The query below holds only pointers to the description, the indexes and these parameters, so
  // all of them must live until InitQueryForReading has returned. A stored procedure must have a
  // list here; for other tables the pointer stays null.
  const std::optional<DBParamList> parameters = table.GetParameterList();
  SQLQueryArguments query;
  query.tables.push_back({.file = table.GetOpenHandle(),
                          .table = &description,
                          .indexes = &indexes,
                          .params = table.IsStoredProcedure() ? &*parameters : nullptr});
  SQLGeneratedParts generated;
  return table.InitQueryForReading(query, generated);
}

}  // namespace

DBTableField::DBTableField(DBTableSource& owner, PhysFieldInfo info, uint32_t id)
    : QMObjectWithID(owner.IdOrNew(id)), owner_(&owner), info_(std::move(info)) {}

// The id and the uses stay as they were. The owner is a plain pointer, so the table must outlive
// the field.
void DBTableField::SetOwner(DBTableSource& owner) {
  owner_ = &owner;
  info_.tableName = owner.GetTableName();
}

std::string DBTableField::GetQualifiedName() const {
  return owner_->GetTableName() + "." + info_.name;
}

FieldDescription DBTableField::Describe() const {
  // This copies only the part that a driver knows; the table's name and kind stay behind.
  FieldDescription description = info_;
  description.inRecord = flat.selected;
  description.recordOffset = flat.offset;
  // A length of 0 means that the layout set none. A text of 4096 that was given 254 is described
  // with 254, and with 0 it keeps its 4096.
  if (flat.length) description.length = flat.length;
  description.inKeys = second.selected;
  // Else it stays that of the column: by it a driver sees that the text shares its room with others.
  if (second.selected) description.keyLength = GetKeyLength();
  description.keyOffset = second.offset;
  return description;
}

uint16_t DBTableField::GetKeyLength() const {
  return DBRoomForKey(info_, owner_->IsServerSource());
}

uint32_t DBTableField::ReleaseUse() {
  // One release too many answers 0 and does not wrap round to a huge count.
  return useCount_ > 0 ? --useCount_ : 0;
}

ErrorCode DBTableField::GetValue(std::span<std::byte> buffer, uint16_t& length) const {
  length = 0;
  // The buffer is measured by the field's full length, even if the layout gave it less. With 4096
  // and 254, all 4096 bytes are zeroed and at most 254 are copied, so the rest reads as zeros.
  if (buffer.size() < info_.length) return QMSetError(error::notSupported);
  if (!flat.selected) return 0;
  std::ranges::fill(buffer.first(info_.length), std::byte());
  return owner_->CopyFlatValue(buffer.first(flat.length), flat.index, flat.offset, length);
}

ErrorCode DBTableField::GetSecondValue(std::span<std::byte> buffer, uint16_t& length) const {
  length = 0;
  // The length is worked out anew and not taken from info_.keyLength, which can be smaller in a
  // stored description.
  const uint16_t keyLength = GetKeyLength();
  if (buffer.size() < keyLength) return QMSetError(error::notSupported);
  if (!second.selected) return 0;
  return owner_->CopySecondValue(buffer.first(keyLength), second.index, second.offset, length);
}

ErrorCode DBTableField::GetValuePointer(const std::byte*& value) const {
  value = nullptr;
  // This has to be an error, unlike in GetValue: a null pointer with success already means that
  // the value is null.
  if (!flat.selected) return QMSetError(error::fileNotOpenedAt, 0, owner_->GetTableName());
  return owner_->GetFlatValuePointer(value, flat.length, flat.index, flat.offset);
}

ErrorCode DBTableField::OpenForReading() {
  const std::optional<uint16_t> position = owner_->FindField(*this);
  if (!position) return QMSetError(error::notSupported);
  // Tested while the table is still closed, so that a length that does not suit the type needs no
  // cleaning up.
  if (!DBSlotFitsType(info_.type, info_.length)) return QMSetError(error::fileIntegrityError);
  if (auto e = owner_->OpenDataFile()) return e;
  FirstFailure failure;
  failure.Note(startReadingWhole(*owner_, describeForOneField(*owner_, *position)));
  // The result of closing goes into the same object as the first failure and is not returned in
  // its place.
  if (failure.Raise()) failure.Note(owner_->CloseDataFile());
  return failure.Raise();
}

// Needs a successful OpenForReading. Its layout puts this field alone at offset 0, so the caller's
// buffer can serve as the whole record and one flag is enough for the nulls. `isNull` is written
// only on success.
ErrorCode DBTableField::ReadNextRecord(std::span<std::byte> value, bool& isNull, bool& got) {
  got = false;
  if (value.size() < info_.length) return QMSetError(error::notSupported);
  std::ranges::fill(value.first(info_.length), std::byte());
  DriverFlag null = 0;
  if (auto e = owner_->ReadNextRecurringRecord({.values = value.data(), .nulls = &null}, got)) return e;
  isNull = null != 0;
  return 0;
}

void DBTableField::EndReading() {
  // May also be called when the table is already closed. A failure to close is dropped on purpose,
  // as there is no result to carry it.
  if (owner_->IsOpen()) (void)owner_->CloseDataFile();
}

ErrorCode DBTableField::WriteTagged(QMTLVFile& file) const {
  // transferField takes references because it also reads, so a const field hands it copies.
  uint32_t id = GetID();
  PhysFieldInfo info = info_;
  std::string location = fileLocation;
  return transferField({file, RecordRun::Write}, id, info, location);
}

ErrorCode DBTableField::ReadTagged(QMTLVFile& file) {
  uint32_t id = GetID();
  const ErrorCode result = transferField({file, RecordRun::Read}, id, info_, fileLocation);
  // The id is set whatever the result. Until a record has supplied another, it is the field's
  // present one.
  SetID(id);
  return result;
}

// Each value lies at a fixed offset of the row, a text with the room that it has there.
ErrorCode DBTableField::LoadFromDictionaryRow(std::string_view bytes) {
  CatalogRow row(bytes);
  SetID(row.Long(0));
  info_.name = row.Text(4, 64);
  fileLocation = row.Text(68, 256);
  info_.tableName = row.Text(324, 64);
  // The type must be read before the two lengths, because their conversion depends on it. The
  // places can be checked by adding: the table's name at 324 has room for 64, which leads to 388,
  // and three words of two bytes lead to the text at 394.
  info_.type = FieldType(row.Word(388));
  info_.length = lengthFromFile(info_.type, row.Word(390));
  info_.tableType = TableKind(row.Word(392));
  info_.description = row.Text(394, 64);
  info_.driverWord1 = row.Word(458);
  info_.driverWord2 = row.Word(460);
  info_.typeWord1 = row.Word(462);
  info_.typeWord2 = row.Word(464);
  info_.keyLength = lengthFromFile(info_.type, row.Word(466));
  info_.typeWord4 = row.Word(468);
  return row.Result();
}

ErrorCode DBTableField::ImportFromObject(const DictHostObject& object) {
  HostProperties host(object);
  info_.name = host.Text("name");
  // The property called "description" holds the file location here; info_.description is not
  // filled from the host.
  fileLocation = host.Text("description");
  info_.tableName = host.Text("table");
  info_.type = FieldType(host.Word("valueType"));
  // The host's lengths are taken as they are, without the conversion that rows and records need.
  info_.length = host.Word("length");
  // The owner supplies the kind of table, so it must have been set up before its fields are
  // imported.
  info_.tableType = owner_->GetTableType();
  info_.driverWord2 = host.Word("driverWord2");
  info_.typeWord1 = host.Word("typeWord1");
  info_.typeWord2 = host.Word("typeWord2");
  info_.keyLength = host.Word("keyLength");
  info_.typeWord4 = host.Word("typeWord4");
  return host.Result();
}

}  // namespace vr

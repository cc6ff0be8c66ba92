// The two records of a table source, and the reads that fill them.
//
//   flat record     the selected fields' values side by side; one spare byte; the computed values
//   second record   the selected fields' keys, each with a spare byte behind it
//
// Each record has one null flag for each of its values, in the same order.
#include <algorithm>

#include "database/access/read/data_file.h"
#include "database/access/read/read_buffers.h"
#include "database/dictionary/document.h"
#include "database/sources/table_source.h"

namespace vr {
namespace {

// Offsets and lengths within a record are kept in 16 bits, so a record cannot be longer.
constexpr size_t kMostSourceRecordBytes = 0xFFFF;
constexpr DriverFlag kIsNull = 1;

// How a field lies in one of the two records.
struct SourceRecordForm {
  // Pointers to members let layOut serve both records with one piece of code.
  DBReadPlace DBTableField::*place;
  uint16_t FieldDescription::*valueLength;
  size_t spareBytes;
  bool mayCutTexts;  // to make the record fit; a key is of use only as a whole
};
constexpr SourceRecordForm kFlatForm = {&DBTableField::flat, &FieldDescription::length,
                                        /*spareBytes=*/0, /*mayCutTexts=*/true};
constexpr SourceRecordForm kSecondForm = {&DBTableField::second, &FieldDescription::keyLength,
                                          /*spareBytes=*/1, /*mayCutTexts=*/false};

// A stored length that is too short for its type would let the driver write behind the value.
// `furtherBytes` are wanted behind the fields.
ErrorCode layOut(const DBTableSource& table, const SourceRecordForm& form, size_t furtherBytes,
                 DBSourceRecord& record) {
  // Emptied first, so a failure leaves no record instead of one that no longer fits the fields'
  // places.
  record = {};
  std::vector<DBReadPlace*> places;
  std::vector<uint16_t*> texts;
  size_t otherBytes = furtherBytes;
  for (size_t i = 0; i < table.GetFieldCount(); ++i) {
    DBReadPlace& place = table.GetField(i).*form.place;
    if (!place.selected) continue;
    FieldDescription info = table.GetField(i).GetPhysFieldInfo();
    info.keyLength = table.GetField(i).GetKeyLength();
    if (!DBSlotFitsType(info.type, info.*form.valueLength)) return QMSetError(error::fileIntegrityError);
    // A key's slot is at least as long as the field's value: a key length of 4 and a value length
    // of 10 give 10. In the flat record both are the same number.
    place.length = std::max(info.*form.valueLength, info.length);
    places.push_back(&place);
    // Texts are set aside by the address of their length, through which DBShareTextRoom may
    // shorten them. Everything else has a fixed size and is added up.
    if (form.mayCutTexts && info.type == FieldType::String)
      texts.push_back(&place.length);
    else
      otherBytes += place.length + form.spareBytes;
  }
  // The inner minimum keeps the unsigned subtraction from wrapping: if the other fields need 70000
  // bytes, the texts get a room of 0.
  DBShareTextRoom(std::move(texts), kMostSourceRecordBytes - std::min(otherBytes, kMostSourceRecordBytes));

  // Offsets are given in a second pass, because the lengths are final only after the texts have
  // shared their room. Slots of 4 and 10 bytes start at 0 and 4 in the flat record, but at 0 and 5
  // in the second, where a spare byte follows each.
  size_t count = 0, length = 0;
  for (DBReadPlace* place : places) {
    place->index = uint16_t(count++);
    place->offset = uint16_t(length);
    length += place->length + form.spareBytes;
  }
  // Tested on the full-width sum, since the offsets above were already cut to 16 bits. Keys and
  // fixed-size values cannot shrink, so they can still end up here.
  if (length + furtherBytes > kMostSourceRecordBytes) return QMSetError(error::fieldNotInRecord);
  // The extra byte behind the fields is not part of the stored length. Every value starts out as
  // null.
  record = {uint16_t(count), uint16_t(length), std::vector<std::byte>(length + 1),
            std::vector<DriverFlag>(count, kIsNull)};
  return 0;
}

// The sum is made in size_t, so 16-bit arguments cannot wrap. The sizes tested are those of the
// whole vectors, computed values included.
ErrorCode requireInside(const DBSourceRecord& record, size_t index, size_t offset, size_t length) {
  const bool inside = index < record.nulls.size() && offset + length <= record.values.size();
  return inside ? ErrorCode{} : QMSetError(error::notSupported);
}

// A null value succeeds with zeros and a length of 0. Otherwise the length is the size of the
// destination, which the caller must match to the value, as only the record's end is checked.
ErrorCode copyRecordValue(const DBSourceRecord& record, size_t index, size_t offset, std::span<std::byte> to,
                          uint16_t& length) {
  length = 0;
  if (auto e = requireInside(record, index, offset, to.size())) return e;
  if (record.nulls[index]) {
    std::ranges::fill(to, std::byte());
    return 0;
  }
  std::copy_n(record.values.begin() + offset, to.size(), to.begin());
  length = uint16_t(to.size());
  return 0;
}

void makeAllNull(DBSourceRecord& record) {
  std::ranges::fill(record.values, std::byte());
  std::ranges::fill(record.nulls, kIsNull);
}

// Older drivers never touch the flags of the values, so these are cleared before a read. They are put back
// when it has brought no record.
template <class Read>
ErrorCode readOverOldFlags(DBSourceRecord& flat, DBSourceRecord& second, bool& got, Read read) {
  // All flags are saved, but only those of the fields are cleared. With 3 fields and 2 computed
  // values, the last two flags keep their state until the read sets them.
  for (DBSourceRecord* record : {&flat, &second}) {
    record->earlierNulls = record->nulls;
    std::fill_n(record->nulls.begin(), record->fieldCount, 0);
  }
  const ErrorCode result = read();
  // The read sets this through the reference, so it must be false whenever no record came, also
  // after an error.
  if (!got)
    for (DBSourceRecord* record : {&flat, &second})
      std::ranges::copy(record->earlierNulls, record->nulls.begin());
  return result;
}

}  // namespace

// ---- The flat record

void DBTableSource::SelectFlatField(DBTableField& field) {
  // Only marks the field. Its index and offset mean something after the next layout.
  field.flat.selected = true;
}

ErrorCode DBTableSource::LayoutFlatRecord() {
  return layOut(*this, kFlatForm, 0, flat_);
}

ErrorCode DBTableSource::LayoutFlatRecordWithExpressions() {
  // The computed values are measured first, because layOut has to count them towards the record's
  // limit before it shares out room for texts.
  size_t count = 0, length = 0;
  for (const SQLQueryField& field : GetCatalog().selection.fields) {
    if (!DBIsComputedField(field)) continue;
    if (!DBSlotFitsType(field.type, field.length)) return QMSetError(error::fileIntegrityError);
    ++count;
    length += field.length;
  }
  if (auto e = layOut(*this, kFlatForm, length, flat_)) return e;
  // Fields of 20 bytes have 21 with the spare one; 10 computed bytes make it 31. The record's
  // length and fieldCount stay those of the fields, and the readers use them to find where the
  // computed part begins.
  flat_.values.resize(flat_.values.size() + length);
  flat_.nulls.resize(flat_.nulls.size() + count, kIsNull);
  return 0;
}

// The selections go with the places, in both records, so fields must be selected again before the
// next layout.
void DBTableSource::ClearFlatRecordLayout() {
  flat_ = {};
  for (const auto& field : fields_) field->flat = {};
  ClearSecondRecordLayout();
}

ErrorCode DBTableSource::CopyFlatValue(std::span<std::byte> to, uint16_t index, uint16_t offset,
                                       uint16_t& length) const {
  length = 0;
  // Keeps computed values out, whose flags lie behind those of the fields; CopyRecurringValue
  // reads them.
  if (index >= flat_.fieldCount) return QMSetError(error::notSupported);
  return copyRecordValue(flat_, index, offset, to, length);
}

// A null value is a success with a null pointer, and its bytes are zeroed. Any other pointer leads
// into the record itself: the next read may overwrite the value, and a new layout makes the
// pointer invalid.
ErrorCode DBTableSource::GetFlatValuePointer(const std::byte*& value, uint16_t length, uint16_t index,
                                             uint16_t offset) {
  value = nullptr;
  if (auto e = requireInside(flat_, index, offset, length)) return e;
  if (flat_.nulls[index])
    std::fill_n(flat_.values.begin() + offset, length, std::byte());
  else
    value = flat_.values.data() + offset;
  return 0;
}

ErrorCode DBTableSource::CopyRecurringValue(std::span<std::byte> to, uint16_t index, uint16_t offset,
                                            uint16_t& length) const {
  // Index and offset count from the start of the computed part. With 3 fields in 20 bytes, index 1
  // at offset 8 means flag 4 and byte 29.
  return copyRecordValue(flat_, flat_.fieldCount + index, flat_.length + 1 + offset, to, length);
}

void DBTableSource::ClearFlatRecord() {
  makeAllNull(flat_);
}

// ---- The second record

void DBTableSource::SelectSecondField(DBTableField& field) {
  field.second.selected = true;
}

ErrorCode DBTableSource::LayoutSecondRecord() {
  return layOut(*this, kSecondForm, 0, second_);
}

void DBTableSource::ClearSecondRecordLayout() {
  second_ = {};
  for (const auto& field : fields_) field->second = {};
}

ErrorCode DBTableSource::CopySecondValue(std::span<std::byte> to, uint16_t index, uint16_t offset,
                                         uint16_t& length) const {
  return copyRecordValue(second_, index, offset, to, length);
}

void DBTableSource::ClearSecondRecord() {
  makeAllNull(second_);
}

// ---- Opening and reading

ErrorCode DBTableSource::requireOpen() const {
  return file_ ? ErrorCode{} : QMSetError(error::notSupported);
}

DriverHandle DBTableSource::GetOpenHandle() const {
  return file_ ? file_->Handle() : 0;
}

// The file is taken out before it is closed, so the source counts as closed even when closing
// fails.
ErrorCode DBTableSource::CloseDataFile() {
  if (auto e = requireOpen()) return e;
  return std::exchange(file_, nullptr)->Close();
}

// A source that is already open passes untouched. Otherwise the file is dropped again, and success
// leaves the source closed.
ErrorCode DBTableSource::TestOpen() {
  if (IsOpen()) return 0;
  if (auto e = OpenDataFile()) return e;
  file_.reset();
  return 0;
}

// Ends the reading only; the file stays open.
ErrorCode DBTableSource::TermDataFileForReading() {
  if (auto e = requireOpen()) return e;
  return file_->EndReading();
}

ErrorCode DBTableSource::NRecurringRecordsToRead(uint32_t& count) {
  count = 0;
  if (auto e = requireOpen()) return e;
  return file_->CountRecords(count);
}

// Having nothing open is no error here, unlike in the functions around it.
ErrorCode DBTableSource::KeepForLater() {
  return file_ ? file_->KeepForLater() : ErrorCode();
}

// Taken anew for each read, since a layout replaces the vectors and with them these addresses.
RecordBuffers DBTableSource::ownRecords() {
  return {flat_.values.data(), flat_.nulls.data(), second_.values.data(), second_.nulls.data()};
}

ErrorCode DBTableSource::ReadNextRecord(bool& got) {
  return readOverOldFlags(flat_, second_, got, [&] { return ReadNextRecurringRecord(ownRecords(), got); });
}

ErrorCode DBTableSource::ReadNextRecurringRecord(const RecordBuffers& buffers, bool& got) {
  got = false;
  if (auto e = requireOpen()) return e;
  // Tells the file where computed values go, which must be settled before the record is read.
  prepareRecordRead();
  file_->reading = true;  // Another table of its query may have started the reading.
  uint32_t skipped = 0;
  return file_->ReadNext(buffers, got, skipped);
}

ErrorCode DBTableSource::LookupMatchingRecurringRecord(const LookupKey& key, bool& got) {
  got = false;
  if (auto e = requireOpen()) return e;
  const ErrorCode result =
      readOverOldFlags(flat_, second_, got, [&] { return file_->LookUp(key, ownRecords(), got); });
  // A first lookup without a match makes all values null, undoing the flags that were just put
  // back. A later one leaves the record found before it in place.
  if (!got && key.first)
    for (DBSourceRecord* record : {&flat_, &second_}) std::ranges::fill(record->nulls, kIsNull);
  return result;
}

ErrorCode DBTableSource::FetchMemoField(const std::byte* slot, FieldType type, std::string& contents) {
  contents.clear();
  if (auto e = requireOpen()) return e;
  return file_->FetchMemo(slot, type, contents);
}

// ---- What only some kinds can do

ErrorCode DBTableSource::InitDataFileForReading(const TableDescription&, const TableIndexes*,
                                                std::span<const RangeDescription>) {
  return QMSetError(error::notSupported);
}

ErrorCode DBTableSource::InitDataFileAndIndexForReading(const TableDescription&, const TableIndexes&,
                                                        LookupOptions) {
  return QMSetError(error::notSupported);
}

// The answer for kinds that run no queries; DBServerTableSource overrides it.
ErrorCode DBTableSource::InitQueryForReading(SQLQueryArguments&, SQLGeneratedParts&, SQLQueryProgress*) {
  return QMSetError(error::notSupported);
}

ErrorCode DBTableSource::FetchIndexesFromDriver(const std::string&) {
  return QMSetError(error::notSupported);
}

}  // namespace vr

#include "database/sources/record_run.h"

#include "database/access/stored_text.h"
#include "database/dictionary/document.h"

namespace vr {

void RecordRun::Texts(uint16_t tag, std::initializer_list<std::string*> texts) {
  std::string data;
  if (direction_ == Write)
    for (const std::string* text : texts) data += toStoredText(withoutEnd(*text)) + '\0';
  if (!transfer(tag, data) || direction_ == Write) return;
  if (!data.ends_with('\0')) data += '\0';  // The last text may lack its end.
  ByteReader reader(data);
  for (std::string* text : texts) *text = fromStoredText(reader.line());
  if (!reader.ok()) Refuse();
}

void RecordRun::Refuse() {
  if (!failed_) note(QMSetError(error::invalidTlvRecord));
}

bool RecordRun::transfer(uint16_t tag, std::string& data) {
  if (failed_) return false;
  uint16_t found = tag;
  note(direction_ == Write ? file_.WriteRecord(tag, data) : file_.ReadRecord(found, data));
  if (found != tag) Refuse();
  return !failed_;
}

void RecordRun::note(ErrorCode result) {
  failure_.Note(result);
  if (result) failed_ = true;
}

// The most UTF-8 that a character of code page 1252 takes. Both conversions leave the text's zero out, and
// the one to the file rounds up.
constexpr int kMostBytesPerStoredByte = 3;

uint16_t lengthInFile(FieldType type, uint16_t length) {
  if (type != FieldType::String || length == 0) return length;
  return uint16_t((length - 1 + kMostBytesPerStoredByte - 1) / kMostBytesPerStoredByte + 1);
}

uint16_t lengthFromFile(FieldType type, uint16_t stored) {
  if (type != FieldType::String || stored == 0) return stored;
  return uint16_t(std::min((stored - 1) * kMostBytesPerStoredByte + 1, int(UINT16_MAX)));
}

std::string CatalogRow::Text(size_t offset, size_t room) {
  return fromStoredText(withoutEnd(Bytes(offset, room)));
}

std::string_view CatalogRow::Bytes(size_t offset, size_t size) {
  if (offset + size <= bytes_.size()) return bytes_.substr(offset, size);
  tooShort_ = true;
  return {};
}

ErrorCode CatalogRow::Result() const {
  return tooShort_ ? QMSetError(error::dictionaryIntegrityError) : ErrorCode{};
}

// The file is sorted by the owner's id, so an owner's members follow each other.
ErrorCode readMemberIds(DictTableFile& file, uint32_t ownerId, size_t count, std::vector<uint32_t>& ids) {
  ids.clear();
  while (ids.size() < count) {
    if (!(ids.empty() ? file.Seek(ownerId) : file.GetNext()))
      return QMSetError(error::dictionaryIntegrityError);
    CatalogRow row(file.GetRecord());
    if (row.Long(0) != ownerId) return QMSetError(error::dictionaryIntegrityError);
    ids.push_back(row.Long(4));
    if (auto e = row.Result()) return e;
  }
  return 0;
}

}  // namespace vr

// The two ways in which table sources lie in files: as runs of tagged records, and as the rows of a
// dictionary's table files. Numbers are little-endian, and texts are those of access/stored_text.h with a
// zero behind them.
#pragma once
#include <algorithm>
#include <array>
#include <initializer_list>
#include <string>
#include <type_traits>
#include <vector>

#include "database/access/registry/first_failure.h"
#include "framework/files/tlv_file.h"
#include "platform/ole/byte_reader.h"
#include "values/field_type.h"

namespace vr {

class DictTableFile;

// Writes or reads records in a fixed order, so that one function describes both ways. After a failure it does
// nothing more.
class RecordRun {
 public:
  enum Direction { Write, Read };
  RecordRun(QMTLVFile& file, Direction direction) : file_(file), direction_(direction) {}

  // One record of these values. A truth or an enumeration takes 16 bits, anything else its own size. A longer
  // record may be read.
  template <class... Values>
  void Numbers(uint16_t tag, Values&... values) {
    std::string data;
    if (direction_ == Write) (appendNumber(data, StoredAs<Values>(values)), ...);
    if (!transfer(tag, data) || direction_ == Write) return;
    ByteReader reader(data);
    ((values = Values(reader.number<StoredAs<Values>>())), ...);
    if (!reader.ok()) Refuse();
  }
  // One record of these texts, each behind the other.
  void Texts(uint16_t tag, std::initializer_list<std::string*>);
  void Text(uint16_t tag, std::string& text) { Texts(tag, {&text}); }

  bool IsReading() const { return direction_ == Read; }
  void Refuse();  // What was read makes no sense.
  ErrorCode Result() const { return failure_.Raise(); }

 private:
  template <class T>
  using StoredAs = std::conditional_t<std::is_enum_v<T> || std::is_same_v<T, bool>, uint16_t, T>;
  bool transfer(uint16_t tag, std::string& data);
  void note(ErrorCode);

  QMTLVFile& file_;
  const Direction direction_;
  FirstFailure failure_;
  bool failed_ = false;
};

// The length of a field's value, as files have it and as it is here. Files count the bytes of a text in its
// code page, and its zero; here each of these bytes may take three.
uint16_t lengthInFile(FieldType, uint16_t length);
uint16_t lengthFromFile(FieldType, uint16_t lengthInFile);

// A row of a dictionary's table file. What lies behind its end reads as 0 or empty, and is noted.
class CatalogRow {
 public:
  explicit CatalogRow(std::string_view bytes) : bytes_(bytes) {}

  uint16_t Word(size_t offset) { return ByteReader(Bytes(offset, sizeof(uint16_t))).number<uint16_t>(); }
  uint32_t Long(size_t offset) { return ByteReader(Bytes(offset, sizeof(uint32_t))).number<uint32_t>(); }
  std::string Text(size_t offset, size_t room);  // It ends at its zero, or with its room.
  std::string_view Bytes(size_t offset, size_t size);

  ErrorCode Result() const;  // A row that was too short is error::dictionaryIntegrityError.

 private:
  const std::string_view bytes_;
  bool tooShort_ = false;
};

// The members of a table or an index, from a file whose rows hold the owner's id and a member's. Fewer than
// `count` of them are error::dictionaryIntegrityError.
ErrorCode readMemberIds(DictTableFile&, uint32_t ownerId, size_t count, std::vector<uint32_t>& ids);

}  // namespace vr

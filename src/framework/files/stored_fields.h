// Records that grew from version to version: fields at fixed places, little-endian, and later versions have
// more of them. A table names each field's place and the lengths that a record may have:
//
//   struct FormulaHeader {
//     uint16_t readTime = 0, printTime = 0;
//     uint16_t syntax = 1;                       // What a record has that ends before the field.
//     std::string name;
//   };
//   using H = FormulaHeader;
//   constexpr StoredFields kFormulaHeader{
//       {4, 6, 70},                              // Every longer record is read like the last one.
//       {storedAt<&H::readTime>(0), storedAt<&H::printTime>(2), storedAt<&H::syntax>(4),
//        storedAt<&H::name>(6, 64)}};            // A text of code page 1252 in 64 bytes, up to its zero.
//   if (auto e = kFormulaHeader.read(file, 0x100C, header)) return e;
//
// A truth or an enumeration takes 16 bits unless a width is given, any other number its own size.
#pragma once
#include <algorithm>
#include <array>
#include <cstddef>
#include <initializer_list>
#include <type_traits>

#include "framework/base/error.h"
#include "framework/files/tlv_file.h"
#include "platform/base/text.h"
#include "platform/ole/byte_reader.h"

namespace vr {

template <class Record>
struct StoredField {
  uint16_t offset = 0, size = 0;
  void (*read)(Record&, std::string_view bytes) = nullptr;  // The bytes are as many as `size`.
  void (*write)(const Record&, std::string& bytes) = nullptr;
  bool endsWithZero = false;
};

namespace stored_fields {

template <class>
struct MemberOf;
template <class R, class V>
struct MemberOf<V R::*> {
  using Record = R;
  using Value = V;
};

template <class Value>
constexpr auto storedType() {
  if constexpr (std::is_enum_v<Value> || std::is_same_v<Value, bool>)
    return uint16_t{};
  else
    return Value{};
}

}  // namespace stored_fields

// A number.
template <auto member, class Stored = decltype(stored_fields::storedType<
                                               typename stored_fields::MemberOf<decltype(member)>::Value>())>
requires std::is_arithmetic_v<Stored>
constexpr auto storedAt(uint16_t offset) {
  using Member = stored_fields::MemberOf<decltype(member)>;
  using Record = typename Member::Record;
  return StoredField<Record>{offset, sizeof(Stored),
                             [](Record& record, std::string_view bytes) {
                               record.*member = typename Member::Value(ByteReader(bytes).number<Stored>());
                             },
                             [](const Record& record, std::string& bytes) {
                               appendNumber(bytes, Stored(record.*member));
                             }};
}

// A text. A longer one is cut when it is written, so that its zero has room.
template <auto member>
requires std::is_same_v<typename stored_fields::MemberOf<decltype(member)>::Value, std::string>
constexpr auto storedAt(uint16_t offset, uint16_t size) {
  using Record = typename stored_fields::MemberOf<decltype(member)>::Record;
  return StoredField<Record>{
      offset, size,
      [](Record& record, std::string_view bytes) { record.*member = fromCodePage(withoutEnd(bytes)); },
      [](const Record& record, std::string& bytes) { bytes = toCodePage(withoutEnd(record.*member)); }, true};
}

template <class Record, size_t kFields>
class StoredFields {
 public:
  static constexpr size_t kMostLengths = 12;

  constexpr StoredFields(std::initializer_list<uint16_t> ascendingLengths,
                         const StoredField<Record> (&fields)[kFields])
      : lengthCount_(ascendingLengths.size()) {
    std::copy(ascendingLengths.begin(), ascendingLengths.end(), lengths_.begin());
    std::copy(fields, fields + kFields, fields_.begin());
  }

  constexpr uint16_t longest() const { return lengths_[lengthCount_ - 1]; }
  constexpr bool accepts(size_t length) const {
    const auto end = lengths_.begin() + lengthCount_;
    return length >= longest() || std::find(lengths_.begin(), end, length) != end;
  }

  // A length that no version has answers error::invalidTlvRecord, and the record is as it was. Fields that
  // the bytes do not cover get the value that a new Record has.
  ErrorCode read(std::string_view bytes, Record& record) const {
    if (!accepts(bytes.size())) return QMSetError(error::invalidTlvRecord);
    Record made;
    for (const StoredField<Record>& field : fields_)
      if (size_t(field.offset) + field.size <= bytes.size())
        field.read(made, bytes.substr(field.offset, field.size));
    record = std::move(made);
    return 0;
  }
  // The next record of the file, which must have the tag: another one answers error::invalidTlvRecord.
  ErrorCode read(QMTLVFile& file, uint16_t tag, Record& record) const {
    uint16_t found = 0;
    std::string data;
    if (auto e = file.ReadRecord(found, data)) return e;
    return found == tag ? read(data, record) : QMSetError(error::invalidTlvRecord);
  }

  // The newest form. What no field covers is 0.
  std::string write(const Record& record) const {
    std::string bytes(longest(), '\0');
    for (const StoredField<Record>& field : fields_) {
      std::string value;
      field.write(record, value);
      value.resize(std::min<size_t>(value.size(), field.size - field.endsWithZero));
      value.resize(field.size);
      bytes.replace(field.offset, field.size, value);
    }
    return bytes;
  }
  ErrorCode write(QMTLVFile& file, uint16_t tag, const Record& record) const {
    return file.WriteRecord(tag, write(record));
  }

 private:
  std::array<uint16_t, kMostLengths> lengths_{};
  size_t lengthCount_;
  std::array<StoredField<Record>, kFields> fields_{};
};

}  // namespace vr

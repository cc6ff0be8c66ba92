// Moves values into or out of the records of stored_records.h, so that one description of a group both writes
// and reads it. The first failure holds: after it nothing is written, and nothing that is read changes.
#pragma once
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "database/access/registry/first_failure.h"
#include "database/definition/stored_records.h"
#include "framework/files/tlv_file.h"

namespace vr::stored {

// One value of a record, or a row of them, and the bytes that it takes there.
class Slot {
 public:
  // A flag and an enumeration take 16 bits, and a number its own size, unless `size` gives the bytes.
  template <class T>
  Slot(T& value) : Slot(value, std::is_enum_v<T> || std::is_same_v<T, bool> ? 2 : sizeof(T)) {}
  template <class T>
  Slot(T& value, size_t size)
      : value_(&value),
        size_(size),
        get_([](const void* from, size_t) { return uint32_t(*static_cast<const T*>(from)); }),
        set_([](void* to, size_t, uint32_t number) { *static_cast<T*>(to) = T(number); }) {}
  Slot(std::span<uint16_t> words);
  template <size_t count>
  Slot(std::array<uint16_t, count>& words) : Slot(std::span<uint16_t>(words)) {}
  Slot(std::vector<uint16_t>& words) : Slot(std::span<uint16_t>(words)) {}

  size_t size() const { return size_ * count_; }
  std::string Pack() const;
  // Takes the value from the front of the bytes. It stays as it is when they are too few.
  void Unpack(std::string_view bytes) const;

 private:
  void* value_;
  size_t size_, count_ = 1;
  uint32_t (*get_)(const void*, size_t element);
  void (*set_)(void*, size_t element, uint32_t);
};

// Also: DBDefinitionTLV.
class Stream {
 public:
  enum class Direction { Write, Read };
  Stream(QMTLVFile&, Direction);

  bool IsReading() const { return direction_ == Direction::Read; }
  char letter = kNewestLetter;
  // Whether streams of this letter have the record.
  bool Has(const Record& record) const { return letter >= record.forms[0].letter; }
  // Whether the record is the next one of a stream that is being read.
  bool IsNext(const Record&);
  // Whether the record is still to come in such a stream.
  bool IsAhead(const Record&) const;
  // The tag and the length of the next record; 0 when there is none.
  uint16_t NextTag() const;
  size_t NextLength() const;
  // For what may be missing: whether the record comes next, or else whether it is to be written.
  bool Carries(const Record& record, bool isWritten) {
    return IsReading() ? IsNext(record) : !failed_ && isWritten;
  }

  // A reader seeks the record. One that is missing or damaged is error::notSupported.
  void Bytes(const Record&, std::string&, size_t leastLength = 0);
  void Text(const Record&, std::string&);
  // A text that is written unless it is empty.
  void OptionalText(const Record&, std::string&);
  // Answers the length of the record's form. The values beyond that stay as they are.
  size_t Values(const Record&, std::initializer_list<Slot>);

  // The size of a list as a count.
  uint16_t CountOf(size_t size);
  // Gives a list that is being read its size, unless the stream has too few records left for that.
  template <class List>
  void Resize(List& list, size_t count) {
    if (IsReading() && hasRoomFor(count)) list.resize(count);
  }
  // A record that holds nothing but the size of the list.
  template <class List>
  void Count(const Record& record, List& list) {
    uint16_t count = CountOf(list.size());
    Values(record, {count});
    Resize(list, count);
  }

  void Fail(ErrorCode);  // 0 is no failure.
  bool Failed() const { return failed_; }
  ErrorCode Result() const { return failure_.Raise(); }

 private:
  struct ReadRecord {
    uint16_t tag = 0;
    std::string data;
  };
  bool hasRoomFor(size_t records);
  void failToRead();

  QMTLVFile& file_;
  const Direction direction_;
  std::vector<ReadRecord> records_;  // A reader takes all at once.
  size_t next_ = 0;
  QMErrorInfoPtr ending_;  // Why there are no more records.
  FirstFailure failure_;
  bool failed_ = false;
};

// A block of bytes that is a text with nothing but zeros behind it is stored as texts are. Others stay.
std::string toStoredBlock(std::string_view);
std::string fromStoredBlock(std::string_view);

}  // namespace vr::stored

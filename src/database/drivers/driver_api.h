// What the engine and a database driver hand each other, whatever the driver's kind.
//
// A driver is a shared object whose entries are found by name. Every entry takes a DriverMessage last and
// answers a DriverCode; no exception leaves it. The entries of each kind stand in file_api.h, sql_api.h,
// olap_api.h, dictionary_api.h, directory_api.h and info_lib_api.h. A driver defines one so:
//
//   VR_DRIVER_ENTRY(file_entry, CloseDataFile)(DriverHandle* file, DriverMessage message) { ... }
//
// A block that a fetch entry hands out stays the driver's, and comes back through the matching free entry. A
// block that the engine hands in lives for that call only. Texts are UTF-8 and end with a zero; one that "may
// be null" means the same as an empty one. description_api.h has classes that build and read the blocks.
//
// Our drivers bear several threads; an outside one that does not must be used by one thread only, or through
// the server thread (EnableDLLServerThread; see QMDLLModule).
#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

#include "values/field_type.h"
#include "values/pattern_kind.h"

// Begins the definition of an entry. Parameters other than those of its kind's signature do not compile.
#define VR_DRIVER_ENTRY(kind, name)                                      \
  extern "C" __attribute__((visibility("default"))) vr::kind::name name; \
  extern "C" vr::DriverCode name

namespace vr {

enum class DriverCode : int32_t {
  Ok,
  Failed,  // The message says why.
  MemoryFull,
  FileNotFound,
  FilePermission,
  FileIntegrity,
  UserCancelled,
  NotSupported,
  NotImplemented,
  ServerError,  // The message says why.
  IncorrectPassword,
  SessionNotOpened,
  ServerNotOpened,  // Also a connection that was lost.
  Handled,          // The driver has told the user itself.
  TableNotOpened,   // No other driver is to be tried for this file.
  StillExecuting,
  OkWithNotice,  // Counts as success.
};

// A buffer of kDriverMessageSize zeros, in which an entry may leave a text about its failure.
using DriverMessage = char*;
inline constexpr size_t kDriverMessageSize = 255;

// Writes as many whole characters of the text as fit into the buffer, and a zero.
inline void putDriverText(char* buffer, size_t size, std::string_view text) {
  if (size == 0) return;
  size_t length = std::min(text.size(), size - 1);
  while (length > 0 && length < text.size() && (text[length] & 0xC0) == 0x80) --length;
  std::copy_n(text.data(), length, buffer);
  buffer[length] = 0;
}

// The way for an entry to fail: `return driverFailure(message, DriverCode::Failed, why);`
inline DriverCode driverFailure(DriverMessage message, DriverCode code, std::string_view text) {
  putDriverText(message, kDriverMessageSize, text);
  return code;
}

// Names an open file, session, dictionary or directory. Only its driver knows what it means; 0 is none.
using DriverHandle = uintptr_t;
// A yes or no: 0 is no.
using DriverFlag = uint16_t;

// The entry that tells the interface version of a driver. Without it the version is 1.0.
using DriverVersionEntry = DriverCode(uint16_t* major, uint16_t* minor, DriverMessage);

// Bits that tell an open entry what the user wants.
namespace open_option {
inline constexpr uint32_t kDateTimeAsString = 0x2;
inline constexpr uint32_t kStringsNotDos = 0x4;  // The option "DOSString" is off.
inline constexpr uint32_t kMemosNotDos = 0x8;    // The option "DOSMemo" is off.
inline constexpr uint32_t kDateTimeAsDateTime = 0x20;
inline constexpr uint32_t kDateTimeAsDate = 0x40;
inline constexpr uint32_t kSystemTables = 0x1;    // A directory lists them too.
inline constexpr uint32_t kWithoutPrompt = 0x10;  // A dictionary or directory does not ask for a log-on.
}  // namespace open_option

// What CanFetchDataFileIndexInfo answers.
enum class IndexInfoSupport : uint32_t { Never, NoneKnown, SomeKnown, AllKnown };

// ---- Tables

// How much of a field record a driver knows. Its interface version decides.
enum class FieldLayout : uint16_t {
  Current,  // DriverFieldRecord, from version 1.55.
  Layout1,  // FieldRecordLayout1, as a rule from version 1.52.
  Layout2,  // FieldRecordLayout2.
};

struct FieldRecordLayout2 {
  const char* name = nullptr;
  uint16_t type = uint16_t(FieldType::String);
  uint16_t length = 0;                        // The bytes of a value in the record; a string's zero counts.
  const char* description = nullptr;          // May be null.
  uint16_t driverWord1 = 0, driverWord2 = 0;  // The driver's own; reports store them.
  uint16_t typeWord1 = 0, typeWord2 = 0;      // The driver's own as well.
  uint16_t keyLength = 0;                     // The bytes of a value in the key area and in a key.
  uint16_t typeWord4 = 0;                     // The driver's own as well.
  DriverFlag inRecord = 0;                    // A read puts the value into the record, at recordOffset.
  uint16_t recordOffset = 0;
  DriverFlag inKeys = 0;  // A read puts the value into the key area, at keyOffset.
  uint16_t keyOffset = 0;
};

struct FieldRecordLayout1 : FieldRecordLayout2 {
  const char* secondName = nullptr;  // May be null.
};

// A member of an OLAP dimension. All texts but the name may be null. In a field that the engine hands in, the
// report has chosen the members that are `selected`, and `length` is the code of that choice (olapCode).
// `consolidation` says how a member adds to its parent, as a place in "+-*/%~".
struct ExtraMemberInfo {
  const char* name = nullptr;
  const char* alias = nullptr;
  uint16_t type = uint16_t(FieldType::String), length = 0;
  uint16_t generation = 0, level = 0, consolidation = 0;
  const char* formula = nullptr;
  const char* attributes = nullptr;
  DriverFlag expenseReporting = 0, shared = 0, selected = 0;
};

// What follows the second name describes a field that is an OLAP dimension, or one of its generations.
struct DriverFieldRecord : FieldRecordLayout1 {
  uint16_t subFieldCount = 0;
  // Whether the field is a dimension, then the report's options for it (olap/outline/outline_reader.h).
  uint16_t leadingWords[4] = {};
  uint16_t valueCount = 0;
  // The number of a generation, and 0 for any other field. Reports store the other two, which nobody reads.
  uint16_t trailingWords[3] = {0, 0, 1};
  const char* firstExtraText = nullptr;   // The alias table that names the members; may be null.
  const char* secondExtraText = nullptr;  // The tag of a special dimension, such as "Time"; may be null.
  // The n-th texts are a member and one of its children. Each array has valueCount of them, or is null.
  const char* const* firstValues = nullptr;
  const char* const* secondValues = nullptr;
  const ExtraMemberInfo* const* subFields = nullptr;  // Has subFieldCount members.
};

enum class TableKind : uint16_t {
  Flat,  // The table has one record.
  Recurring,
  StoredProcedure,
};

struct DataFileInfo {
  TableKind kind = TableKind::Recurring;
  const char* name = nullptr;  // May be null.
  uint16_t subType = 0;        // The driver's own; reports store it.
  uint16_t fieldCount = 0;
  void* fields = nullptr;  // An array of records in the driver's FieldLayout.
  // The engine sets these when it prepares a read.
  uint16_t recordLength = 0, recordFieldCount = 0;
  uint16_t keyAreaLength = 0, keyFieldCount = 0;
};

// ---- Indexes

// File drivers before version 1.3 know only this much of an index.
struct OldIndexRecord {
  DriverFlag unique = 0;
  uint16_t keyFieldCount = 0;
  const uint16_t* keyFields = nullptr;  // Positions among the table's fields.
  const char* expression = nullptr;     // Describes the key where there are no key fields. May be null.
  uint16_t expressionLength = 0;        // The bytes of such a key.
  uint16_t indexType = 0;               // The driver's own.
  DriverFlag defaultFile = 1, defaultTag = 1;  // The driver needs no file name, or no tag name, to find it.
  const char* fileName = nullptr;              // May be null.
  const char* tagName = nullptr;               // May be null.
};

struct DriverIndexRecord : OldIndexRecord {
  DriverFlag ascending = 1, caseSensitive = 1;
};

inline constexpr size_t kMaxChosenIndexes = 255;

struct IndexInfo {
  uint16_t indexCount = 0;
  void* indexes = nullptr;  // An array of DriverIndexRecord, or of OldIndexRecord.
  // The engine sets these when it prepares a read. All are positions in the array.
  uint16_t rangeIndex = 0;  // The index whose leading keys the ranges are about.
  uint16_t chosenCount = 0;
  uint16_t chosen[kMaxChosenIndexes] = {};  // The index to read in the order of, or those that links reach.
};

// How a table is looked up through its chosen index.
struct LookupOptions {
  uint16_t keyLength = 0;       // The bytes of the key that each look-up brings.
  DriverFlag partialMatch = 0;  // A text of the key need only be the beginning of the table's.
};

// ---- Ranges

// An end that is null is open. A pair without either end tests for null.
struct RangeValuePair {
  const void* lower = nullptr;
  DriverFlag lowerInclusive = 1;
  const void* upper = nullptr;
  DriverFlag upperInclusive = 1;
};

// The values of one field that a read is to deliver.
struct RangeRecord {
  const char* fieldName = nullptr;
  uint16_t type = uint16_t(FieldType::String);
  uint16_t length = 0;
  DriverFlag positive = 1;  // Otherwise the pairs exclude.
  uint16_t pairCount = 0;
  const RangeValuePair* pairs = nullptr;
  PatternKind pattern = PatternKind::None;  // Each value of a pattern begins with its patternKeyword.
};

// A range for file drivers before version 1.14, which take one pair. Before 1.6 they get no field name.
struct OldRangeBounds {
  uint16_t type = uint16_t(FieldType::String);
  uint16_t length = 0;
  RangeValuePair pair;
  DriverFlag positive = 1;
};
struct OldRangeRecord {
  const char* fieldName = nullptr;
  OldRangeBounds bounds;
};

// ---- Records
//
// A read fills two areas. Each field that is `inRecord` gets its value at `values + recordOffset`, and each
// that is `inKeys` at `keys + keyOffset`, both in the field's type (values/field_type.h). The n-th such
// field, in the order of the table's description, owns the n-th flag of `nulls` or `keyNulls`; non-zero means
// null. A read that finds no record leaves all four alone.
//
// The key of a look-up is its parts one after the other, each in the type and keyLength of the index's field
// at that position.
//
// The slot of a memo or blob holds a reference that only the driver understands, and that differs from row to
// row. Fetching it gives a text, or for a blob a DriverBlob.

// The bytes of the blob follow it.
struct DriverBlob {
  uint32_t size = 0;
};

// The contents of what a memo entry handed out for a field of that type.
inline std::string_view memoContents(const char* fetched, FieldType type) {
  if (!fetched) return {};
  if (!IsBinaryType(type)) return fetched;
  return {fetched + sizeof(DriverBlob), valueAs<DriverBlob>(fetched).size};
}

// Makes what a memo entry hands out for a field of that type. freeDriverText takes it back.
inline char* newDriverMemo(std::string_view contents, FieldType type) {
  const DriverBlob blob{uint32_t(contents.size())};
  const size_t start = IsBinaryType(type) ? sizeof blob : 0;
  char* memo = new char[start + contents.size() + 1];
  std::memcpy(memo, &blob, start);
  *std::copy(contents.begin(), contents.end(), memo + start) = 0;
  return memo;
}
inline char* newDriverText(std::string_view text) {
  return newDriverMemo(text, FieldType::String);
}
inline void freeDriverText(char** text) {
  delete[] * text;
  *text = nullptr;
}

}  // namespace vr

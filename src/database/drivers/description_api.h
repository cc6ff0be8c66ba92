// Descriptions of tables, indexes and ranges that own what they hold, and their conversion from and to the
// blocks of driver_api.h. The engine and our drivers both use them.
//
//   TableDescription table = describeTable(*info, layout);  // reads a block
//   TableBlock block(table, layout);                        // is a DataFileInfo for as long as it lives
//
// A block keeps its own copy of the description. A text that may be null is null in a block when it is empty.
// A description with more elements than a block can count throws std::length_error.
#pragma once
#include <array>
#include <span>
#include <string>
#include <vector>

#include "database/drivers/driver_api.h"

namespace vr {

// The members mean what those of ExtraMemberInfo do.
struct MemberDescription {
  std::string name, alias;
  FieldType type = FieldType::String;
  uint16_t length = 0, generation = 0, level = 0, consolidation = 0;
  std::string formula, attributes;
  bool expenseReporting = false, shared = false, selected = false;
  bool operator==(const MemberDescription&) const = default;
};

// The members mean what those of DriverFieldRecord do.
struct FieldDescription {
  std::string name;
  FieldType type = FieldType::String;
  uint16_t length = 0;
  std::string description;
  uint16_t driverWord1 = 0, driverWord2 = 0;
  uint16_t typeWord1 = 0, typeWord2 = 0, keyLength = 0, typeWord4 = 0;
  bool inRecord = false;
  uint16_t recordOffset = 0;
  bool inKeys = false;
  uint16_t keyOffset = 0;
  std::string secondName;

  std::array<uint16_t, 4> leadingWords{};
  std::array<uint16_t, 3> trailingWords{0, 0, 1};
  std::string firstExtraText, secondExtraText;
  std::vector<std::pair<std::string, std::string>> values;  // The two value lists, side by side.
  std::vector<MemberDescription> subFields;
  bool operator==(const FieldDescription&) const = default;
};

// The members mean what those of DataFileInfo do.
struct TableDescription {
  TableKind kind = TableKind::Recurring;
  std::string name;
  uint16_t subType = 0;
  std::vector<FieldDescription> fields;
  uint16_t recordLength = 0, recordFieldCount = 0;
  uint16_t keyAreaLength = 0, keyFieldCount = 0;
  bool operator==(const TableDescription&) const = default;
};

// The members mean what those of DriverIndexRecord do.
struct IndexDescription {
  bool unique = false;
  std::vector<uint16_t> keyFields;
  std::string expression;
  uint16_t expressionLength = 0, indexType = 0;
  bool defaultFile = true, defaultTag = true;
  std::string fileName, tagName;
  bool ascending = true, caseSensitive = true;
  bool operator==(const IndexDescription&) const = default;
};

// The indexes of a table, and which of them a read uses. The members mean what those of IndexInfo do.
struct TableIndexes {
  std::vector<IndexDescription> indexes;
  uint16_t rangeIndex = 0;
  std::vector<uint16_t> chosen;
  bool operator==(const TableIndexes&) const = default;
};

// The members mean what those of RangeRecord do.
struct RangeDescription {
  // An end is a value of the range's type without a keyword; a text has its zero. An empty end is open.
  struct Pair {
    std::vector<uint8_t> lower, upper;
    bool lowerInclusive = true, upperInclusive = true;
    bool operator==(const Pair&) const = default;
  };
  std::string fieldName;
  FieldType type = FieldType::String;
  uint16_t length = 0;
  bool positive = true;
  PatternKind pattern = PatternKind::None;
  std::vector<Pair> pairs;
  bool operator==(const RangeDescription&) const = default;
};

// The log-on texts of a file. For a table inside a directory, the server is the directory's path and the
// database its connect text.
struct FileLogOn {
  std::string server, database, user, password;
  bool operator==(const FileLogOn&) const = default;
};

// Between a text that may be null and a string.
inline std::string driverText(const char* text) {
  return text ? text : "";
}
inline const char* textOrNull(const std::string& text) {
  return text.empty() ? nullptr : text.c_str();
}

// The text in a buffer that a driver has filled, even if it left out the zero.
template <size_t size>
std::string bufferText(const char (&buffer)[size]) {
  return {buffer, strnlen(buffer, size)};
}

// The elements of an array in a block; none when it is null.
template <class T>
std::span<const T> driverArray(const T* elements, size_t count) {
  return {elements, elements ? count : 0};
}
std::vector<std::string> driverTexts(const char* const* texts, size_t count);

// The size of a list as a block counts it.
uint16_t driverCount(size_t size);

enum class IndexLayout { Current, Old };  // DriverIndexRecord or OldIndexRecord.

// What a layout lacks keeps its default. An array that is null counts as empty.
TableDescription describeTable(const DataFileInfo&, FieldLayout);
TableIndexes describeIndexes(const IndexInfo&, IndexLayout = IndexLayout::Current);
RangeDescription describeRange(const RangeRecord&);
MemberDescription describeMember(const ExtraMemberInfo&);
ExtraMemberInfo memberRecordOf(const MemberDescription&);  // The record shares the texts of the description.

// Whether every key field of the indexes is one of the table's fields.
bool keysLieIn(const TableIndexes&, const TableDescription&);

// A driver hands one out as `*info = new TableBlock(...)`, and takes it back with freeDriverBlock.
class TableBlock : public DataFileInfo {
 public:
  TableBlock(TableDescription, FieldLayout);
  TableBlock(const TableBlock&) = delete;

 private:
  struct Lists {
    std::vector<const char*> firstValues, secondValues;
    std::vector<ExtraMemberInfo> members;
    std::vector<const ExtraMemberInfo*> subFields;
  };
  static DriverFieldRecord recordOf(const FieldDescription&, Lists&);

  const TableDescription description_;
  std::vector<Lists> lists_;  // One for each field, to which the field's record points.
  std::vector<DriverFieldRecord> current_;
  std::vector<FieldRecordLayout1> layout1_;
  std::vector<FieldRecordLayout2> layout2_;
};

class IndexBlock : public IndexInfo {
 public:
  explicit IndexBlock(TableIndexes, IndexLayout = IndexLayout::Current);
  IndexBlock(const IndexBlock&) = delete;

 private:
  const TableIndexes description_;
  std::vector<DriverIndexRecord> current_;
  std::vector<OldIndexRecord> old_;
};

// Puts the keyword before each value of a pattern.
class RangeBlock : public RangeRecord {
 public:
  explicit RangeBlock(RangeDescription);
  RangeBlock(const RangeBlock&) = delete;

 private:
  RangeDescription description_;
  std::vector<RangeValuePair> pairs_;
};

// Whether a driver that takes one pair can be told the range. It cannot hear of several pairs, of a test for
// null, or of an ordinary text that begins like a pattern.
bool fitsOldRange(const RangeRecord&);
// The range for such a driver; it shares the record's values. A range that does not fit becomes one that
// admits all records.
OldRangeRecord oldRangeOf(const RangeRecord&);

// Frees a block that was made with `new TableBlock` or `new IndexBlock`, and empties the pointer.
void freeDriverBlock(DataFileInfo**);
void freeDriverBlock(IndexInfo**);

}  // namespace vr

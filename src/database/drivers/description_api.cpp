/*
 * Translates between the C records exchanged with database drivers and the descriptions the
 * program works with. On the way in, records of an older layout are first widened to the current
 * one, and then their texts and arrays are copied, so that a description does not depend on the
 * driver's memory. On the way out, a block takes over a description and fills its record with
 * pointers into it, so the block must live as long as a driver reads from it. Pointers into a list
 * are taken only when that list has stopped growing. Older layouts are cut from finished current
 * records.
 */
#include "database/drivers/description_api.h"

#include <stdexcept>

namespace vr {

std::vector<std::string> driverTexts(const char* const* texts, size_t count) {
  std::vector<std::string> copies;
  for (const char* text : driverArray(texts, count)) copies.push_back(driverText(text));
  return copies;
}

// Throws rather than wrap around: 65,536 elements would otherwise be announced as 0.
uint16_t driverCount(size_t size) {
  if (size > UINT16_MAX) throw std::length_error("A driver block counts at most 65,535 elements.");
  return uint16_t(size);
}

// Each older record is the beginning of the current one. The rest keeps the values of a new record.
template <class Current, class Older>
static std::vector<Current> widenedRecords(const void* records, size_t count) {
  std::vector<Current> widened;
  // The array is walked in steps of the older record's size, so the layout must be the one the
  // driver used; with another, reading would go astray from the second record on. The cast limits
  // the assignment to the part that both records share.
  for (const Older& record : driverArray(static_cast<const Older*>(records), count))
    static_cast<Older&>(widened.emplace_back()) = record;
  return widened;
}

// ---- Tables

MemberDescription describeMember(const ExtraMemberInfo& member) {
  // A flag may arrive as any number, and whatever is not zero counts as true.
  return {.name = driverText(member.name),
          .alias = driverText(member.alias),
          .type = FieldType(member.type),
          .length = member.length,
          .generation = member.generation,
          .level = member.level,
          .consolidation = member.consolidation,
          .formula = driverText(member.formula),
          .attributes = driverText(member.attributes),
          .expenseReporting = member.expenseReporting != 0,
          .shared = member.shared != 0,
          .selected = member.selected != 0};
}

// The record borrows its texts from the member, which must neither move nor change while the
// record is in use.
ExtraMemberInfo memberRecordOf(const MemberDescription& member) {
  return {.name = member.name.c_str(),
          .alias = textOrNull(member.alias),
          .type = uint16_t(member.type),
          .length = member.length,
          .generation = member.generation,
          .level = member.level,
          .consolidation = member.consolidation,
          .formula = textOrNull(member.formula),
          .attributes = textOrNull(member.attributes),
          .expenseReporting = member.expenseReporting,
          .shared = member.shared,
          .selected = member.selected};
}

static FieldDescription describeField(const DriverFieldRecord& record) {
  FieldDescription field{.name = driverText(record.name),
                         .type = FieldType(record.type),
                         .length = record.length,
                         .description = driverText(record.description),
                         .driverWord1 = record.driverWord1,
                         .driverWord2 = record.driverWord2,
                         .typeWord1 = record.typeWord1,
                         .typeWord2 = record.typeWord2,
                         .keyLength = record.keyLength,
                         .typeWord4 = record.typeWord4,
                         .inRecord = record.inRecord != 0,
                         .recordOffset = record.recordOffset,
                         .inKeys = record.inKeys != 0,
                         .keyOffset = record.keyOffset,
                         .secondName = driverText(record.secondName),
                         .leadingWords = std::to_array(record.leadingWords),
                         .trailingWords = std::to_array(record.trailingWords),
                         .firstExtraText = driverText(record.firstExtraText),
                         .secondExtraText = driverText(record.secondExtraText)};
  // Either list may be missing, and its half of the pair is then made from a null text. If both
  // are missing, the count is not looked at.
  if (record.firstValues || record.secondValues)
    for (size_t i = 0; i < record.valueCount; ++i)
      field.values.emplace_back(driverText(record.firstValues ? record.firstValues[i] : nullptr),
                                driverText(record.secondValues ? record.secondValues[i] : nullptr));
  // Null entries are dropped, so a description may hold fewer sub-fields than the record
  // announces.
  for (const ExtraMemberInfo* member : driverArray(record.subFields, record.subFieldCount))
    if (member) field.subFields.push_back(describeMember(*member));
  return field;
}

// The current layout is copied too, so that describeTable handles one type of record whatever the
// driver's age. The copies still point to the driver's texts until describeField has taken them
// over.
static std::vector<DriverFieldRecord> currentFieldRecords(const DataFileInfo& info, FieldLayout layout) {
  if (layout == FieldLayout::Layout2)
    return widenedRecords<DriverFieldRecord, FieldRecordLayout2>(info.fields, info.fieldCount);
  if (layout == FieldLayout::Layout1)
    return widenedRecords<DriverFieldRecord, FieldRecordLayout1>(info.fields, info.fieldCount);
  return widenedRecords<DriverFieldRecord, DriverFieldRecord>(info.fields, info.fieldCount);
}

TableDescription describeTable(const DataFileInfo& info, FieldLayout layout) {
  TableDescription table{.kind = info.kind,
                         .name = driverText(info.name),
                         .subType = info.subType,
                         .recordLength = info.recordLength,
                         .recordFieldCount = info.recordFieldCount,
                         .keyAreaLength = info.keyAreaLength,
                         .keyFieldCount = info.keyFieldCount};
  const std::vector<DriverFieldRecord> records = currentFieldRecords(info, layout);
  table.fields.reserve(records.size());
  for (const DriverFieldRecord& record : records) table.fields.push_back(describeField(record));
  return table;
}

// Fills `lists` with the arrays to which the record points. It must start empty and belong to this
// field alone, because the counts come from the field while the pointers lead to the start of the
// lists.
DriverFieldRecord TableBlock::recordOf(const FieldDescription& field, Lists& lists) {
  DriverFieldRecord record;
  // Assigning through the base sets the older beginning in one step; the members that only the
  // current record has are set one by one below.
  static_cast<FieldRecordLayout2&>(record) = {.name = field.name.c_str(),
                                              .type = uint16_t(field.type),
                                              .length = field.length,
                                              .description = textOrNull(field.description),
                                              .driverWord1 = field.driverWord1,
                                              .driverWord2 = field.driverWord2,
                                              .typeWord1 = field.typeWord1,
                                              .typeWord2 = field.typeWord2,
                                              .keyLength = field.keyLength,
                                              .typeWord4 = field.typeWord4,
                                              .inRecord = field.inRecord,
                                              .recordOffset = field.recordOffset,
                                              .inKeys = field.inKeys,
                                              .keyOffset = field.keyOffset};
  record.secondName = textOrNull(field.secondName);
  std::ranges::copy(field.leadingWords, record.leadingWords);
  std::ranges::copy(field.trailingWords, record.trailingWords);
  record.firstExtraText = textOrNull(field.firstExtraText);
  record.secondExtraText = textOrNull(field.secondExtraText);

  // The pairs are split into two parallel arrays, as the record wants them. For (1, one) and (2,
  // two), the first list holds 1 and 2, the second one and two.
  for (const auto& [first, second] : field.values) {
    lists.firstValues.push_back(first.c_str());
    lists.secondValues.push_back(second.c_str());
  }
  record.valueCount = driverCount(field.values.size());
  // Taken after the last push_back, which may move the array.
  record.firstValues = lists.firstValues.data();
  record.secondValues = lists.secondValues.data();

  for (const MemberDescription& member : field.subFields) lists.members.push_back(memberRecordOf(member));
  // A loop of its own, because the addresses hold only once `members` is complete. Taken while it
  // grew, the address of the first member could be stale after the second was added.
  for (const ExtraMemberInfo& member : lists.members) lists.subFields.push_back(&member);
  record.subFieldCount = driverCount(field.subFields.size());
  record.subFields = lists.subFields.data();
  return record;
}

// The description is moved in before anything points to it, and lists_ takes its size from the
// moved description, so description_ has to be declared first. There is one entry in lists_ for
// each field from the start, so none moves while records are being made.
TableBlock::TableBlock(TableDescription table, FieldLayout layout)
    : description_(std::move(table)), lists_(description_.fields.size()) {
  kind = description_.kind;
  // From here on texts come from description_, never from the parameter, which has been moved
  // from.
  name = textOrNull(description_.name);
  subType = description_.subType;
  fieldCount = driverCount(description_.fields.size());
  recordLength = description_.recordLength;
  recordFieldCount = description_.recordFieldCount;
  keyAreaLength = description_.keyAreaLength;
  keyFieldCount = description_.keyFieldCount;

  // The loop may run to fieldCount because driverCount has refused a larger number of fields
  // instead of shortening it.
  for (size_t i = 0; i < fieldCount; ++i) current_.push_back(recordOf(description_.fields[i], lists_[i]));
  if (layout == FieldLayout::Layout2) {
    // Copies just the beginning of each record. A driver steps through the array by the size of
    // its own record, so it could not walk through current_. The copied pointers still lead into
    // description_ and lists_.
    layout2_.assign(current_.begin(), current_.end());
    fields = layout2_.data();
  } else if (layout == FieldLayout::Layout1) {
    layout1_.assign(current_.begin(), current_.end());
    fields = layout1_.data();
  } else {
    fields = current_.data();
  }
}

void freeDriverBlock(DataFileInfo** info) {
  // The block must have been made as a TableBlock with new, since the cast is not checked.
  // Deleting through that type also frees the description and the arrays. A null block is fine,
  // and as the pointer is cleared, a second call does nothing.
  delete static_cast<TableBlock*>(*info);
  *info = nullptr;
}

// ---- Indexes

static IndexDescription describeIndex(const DriverIndexRecord& record) {
  // The numbers are copied out of the driver's array, in the order in which they make up the key.
  const auto keyFields = driverArray(record.keyFields, record.keyFieldCount);
  return {.unique = record.unique != 0,
          .keyFields = {keyFields.begin(), keyFields.end()},
          .expression = driverText(record.expression),
          .expressionLength = record.expressionLength,
          .indexType = record.indexType,
          .defaultFile = record.defaultFile != 0,
          .defaultTag = record.defaultTag != 0,
          .fileName = driverText(record.fileName),
          .tagName = driverText(record.tagName),
          .ascending = record.ascending != 0,
          .caseSensitive = record.caseSensitive != 0};
}

static DriverIndexRecord indexRecordOf(const IndexDescription& index) {
  // Key fields and texts are borrowed from the index, so the caller must pass one that stays in
  // place, not a temporary.
  const OldIndexRecord beginning{.unique = index.unique,
                                 .keyFieldCount = driverCount(index.keyFields.size()),
                                 .keyFields = index.keyFields.data(),
                                 .expression = textOrNull(index.expression),
                                 .expressionLength = index.expressionLength,
                                 .indexType = index.indexType,
                                 .defaultFile = index.defaultFile,
                                 .defaultTag = index.defaultTag,
                                 .fileName = textOrNull(index.fileName),
                                 .tagName = textOrNull(index.tagName)};
  // The old record is the base of the current one, so it comes first in the braces, followed by
  // the two members that the current one adds.
  return {beginning, index.ascending, index.caseSensitive};
}

TableIndexes describeIndexes(const IndexInfo& info, IndexLayout layout) {
  // A count beyond the limit is cut, so that nothing past it is read from a driver's block.
  // IndexBlock, which gets its numbers from the program, throws instead.
  const size_t chosenCount = std::min<size_t>(info.chosenCount, kMaxChosenIndexes);
  TableIndexes table{.rangeIndex = info.rangeIndex, .chosen = {info.chosen, info.chosen + chosenCount}};
  const auto records =
      layout == IndexLayout::Old
          ? widenedRecords<DriverIndexRecord, OldIndexRecord>(info.indexes, info.indexCount)
          : widenedRecords<DriverIndexRecord, DriverIndexRecord>(info.indexes, info.indexCount);
  for (const DriverIndexRecord& record : records) table.indexes.push_back(describeIndex(record));
  return table;
}

// Key fields are positions counted from 0: with three fields, 0 to 2 pass and 3 fails. An index
// without key fields, such as one on an expression, passes.
bool keysLieIn(const TableIndexes& indexes, const TableDescription& table) {
  for (const IndexDescription& index : indexes.indexes)
    for (uint16_t field : index.keyFields)
      if (field >= table.fields.size()) return false;
  return true;
}

IndexBlock::IndexBlock(TableIndexes table, IndexLayout layout) : description_(std::move(table)) {
  // Must come before the copy below, which writes into the record's own array without checking its
  // size.
  if (description_.chosen.size() > kMaxChosenIndexes) throw std::length_error("Too many indexes are chosen.");
  indexCount = driverCount(description_.indexes.size());
  rangeIndex = description_.rangeIndex;
  chosenCount = uint16_t(description_.chosen.size());
  std::ranges::copy(description_.chosen, chosen);

  // Goes by reference, because the records point into the elements of description_; a copy would
  // be gone after its turn.
  for (const IndexDescription& index : description_.indexes) current_.push_back(indexRecordOf(index));
  if (layout == IndexLayout::Old) {
    // As with the older field layouts, the array needs the spacing of the old record, so the
    // current ones are cut down into it.
    old_.assign(current_.begin(), current_.end());
    indexes = old_.data();
  } else {
    indexes = current_.data();
  }
}

void freeDriverBlock(IndexInfo** info) {
  delete static_cast<IndexBlock*>(*info);
  *info = nullptr;
}

// ---- Ranges

static std::vector<uint8_t> describeRangeEnd(const RangeRecord& range, const void* end) {
  // An open end becomes an empty vector, which RangeBlock turns back into a null pointer.
  if (!end) return {};
  const auto type = FieldType(range.type);
  // In a block, each value of a pattern begins with the pattern's keyword.
  const auto* value = static_cast<const uint8_t*>(end) + patternKeyword(range.pattern).size();
  // The terminating zero is kept, so the text abc gives four bytes.
  if (IsStringOrMemoType(type)) return {value, value + valueText(value).size() + 1};
  // A type of fixed size determines the number of bytes itself; only for the others does the
  // range's length count.
  return {value, value + (FixedSizeOf(type) ? FixedSizeOf(type) : range.length)};
}

RangeDescription describeRange(const RangeRecord& record) {
  RangeDescription range{.fieldName = driverText(record.fieldName),
                         .type = FieldType(record.type),
                         .length = record.length,
                         .positive = record.positive != 0,
                         .pattern = record.pattern};
  for (const RangeValuePair& pair : driverArray(record.pairs, record.pairCount))
    range.pairs.push_back({.lower = describeRangeEnd(record, pair.lower),
                           .upper = describeRangeEnd(record, pair.upper),
                           .lowerInclusive = pair.lowerInclusive != 0,
                           .upperInclusive = pair.upperInclusive != 0});
  return range;
}

RangeBlock::RangeBlock(RangeDescription range) : description_(std::move(range)) {
  const std::string_view keyword = patternKeyword(description_.pattern);
  // The reverse of describeRangeEnd: it puts the keyword in front and closes a text with a zero if
  // it has none. It changes the block's own copy, so it may run only once for an end; a second run
  // would add the keyword again. The address is taken last, since both insertions may move the
  // bytes.
  auto handOver = [&](std::vector<uint8_t>& end) -> const void* {
    if (end.empty()) return nullptr;
    end.insert(end.begin(), keyword.begin(), keyword.end());
    if (IsStringOrMemoType(description_.type) && end.back() != 0) end.push_back(0);
    return end.data();
  };
  for (auto& pair : description_.pairs)
    pairs_.push_back({handOver(pair.lower), pair.lowerInclusive, handOver(pair.upper), pair.upperInclusive});

  fieldName = description_.fieldName.c_str();
  type = uint16_t(description_.type);
  length = description_.length;
  positive = description_.positive;
  pairCount = driverCount(pairs_.size());
  pairs = pairs_.data();
  pattern = description_.pattern;
}

// An old driver knows a pattern only by its keyword, so an ordinary text that begins with one would pass for
// it.
static bool passesForPattern(const RangeRecord& range, const void* end) {
  // With a pattern the keyword is meant to be there, and a value that is not text cannot be
  // mistaken for one.
  if (range.pattern != PatternKind::None || !IsStringOrMemoType(FieldType(range.type))) return false;
  return std::ranges::any_of(
      std::array{PatternKind::Like, PatternKind::StartsWith, PatternKind::Attribute},
      [&](PatternKind kind) { return valueText(end).starts_with(patternKeyword(kind)); });
}

bool fitsOldRange(const RangeRecord& range) {
  // An old record has room for one pair, so a choice of two values does not fit.
  if (range.pairCount != 1) return false;
  const RangeValuePair& pair = *range.pairs;
  // One end is enough, as in a range with only a lower bound; a pair without either says nothing
  // an old driver could use.
  return (pair.lower || pair.upper) && !passesForPattern(range, pair.lower) &&
         !passesForPattern(range, pair.upper);
}

OldRangeRecord oldRangeOf(const RangeRecord& range) {
  // Name, type and length are given in any case. A range that does not fit keeps its bounds as
  // they are in a new record, and fitsOldRange tells the two cases apart.
  OldRangeRecord old{range.fieldName, {.type = range.type, .length = range.length}};
  if (fitsOldRange(range)) {
    // Copies the pair but not the values, which still belong to the range's block. The pattern
    // needs no place of its own, because its keyword stands at the front of the value.
    old.bounds.pair = *range.pairs;
    old.bounds.positive = range.positive;
  }
  return old;
}

}  // namespace vr

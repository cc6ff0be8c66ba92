// The records of one table, with those of its fields, parameters and indexes.
#include <algorithm>

#include "database/access/registry/connection_text.h"
#include "database/access/registry/driver_names.h"
#include "database/access/stored_text.h"
#include "database/definition/stored_groups.h"

namespace vr::stored {
namespace {

// Whatever a report has stored, a date of these drivers is as long as the text "2001-03-15 00:00:00.000".
constexpr uint16_t kJetDateLength = 23;
constexpr uint16_t kIndexTypeWithFile = 2, kIndexTypeWithoutFile = 1;

// ---- Fields

void transferMember(Stream& stream, MemberDescription& member) {
  // A reader compares an optional text with the next record alone, so these calls must keep the
  // order in which the records are written.
  stream.Text(kMemberName, member.name);
  stream.OptionalText(kMemberAlias, member.alias);
  stream.OptionalText(kMemberFormula, member.formula);
  stream.OptionalText(kMemberAttributes, member.attributes);
  stream.Values(kMemberWords,
                {member.type, member.length, member.generation, member.level, member.consolidation,
                 member.expenseReporting, member.shared, member.selected});
}

using ValuePair = std::pair<std::string, std::string>;

void transferValueList(Stream& stream, const Record& record, std::vector<ValuePair>& values,
                       std::string ValuePair::*side) {
  // A writer stops at the end of the list, a reader at the first record with another tag, adding
  // pairs as needed. The lists of first and second values run one after the other: three firsts
  // and two seconds give three pairs, the last with an empty second.
  for (size_t i = 0; i < UINT16_MAX && stream.Carries(record, i < values.size()); ++i) {
    if (i == values.size()) values.emplace_back();
    stream.Text(record, values[i].*side);
  }
}

void transferField(Stream& stream, const DBTableRecord& table, DBFieldRecord& field) {
  // Derived from the table's kind for the writer. A reader needs the variable only to take up the
  // value, which it then drops.
  bool isRecurring = table.kind != TableKind::Flat;
  stream.Text(kFieldName, field.name);
  stream.Values(kFieldWords, {field.type, field.length, isRecurring, field.driverWord1, field.driverWord2,
                              field.typeWord1, field.typeWord2, field.keyLength, field.typeWord4});
  // This has to follow kFieldWords, which would overwrite the length, and relies on the driver
  // name that transferTable has read before the fields.
  if (stream.IsReading() && field.type == FieldType::Date && DBIsJetDriver(table.driverName))
    field.length = kJetDateLength;
  stream.OptionalText(kFirstExtraText, field.firstExtraText);
  stream.OptionalText(kSecondExtraText, field.secondExtraText);

  uint16_t memberCount = stream.CountOf(field.subFields.size()),
           valueCount = stream.CountOf(field.values.size());
  // A reader sizes subFields by memberCount, but takes as many values as there are records for
  // them, whatever valueCount says.
  stream.Values(kMemberHeader, {memberCount, field.leadingWords, valueCount, field.trailingWords});
  stream.Resize(field.subFields, memberCount);
  for (MemberDescription& member : field.subFields) transferMember(stream, member);
  transferValueList(stream, kFirstValue, field.values, &ValuePair::first);
  transferValueList(stream, kSecondValue, field.values, &ValuePair::second);

  stream.OptionalText(kFieldDescription, field.description);
  // The second name has no record here, so it is set from the description in both directions, even
  // when that is empty.
  field.secondName = field.description;
}

// ---- Parameters

void convertValues(DBParamDesc& parameter, std::string (*convert)(SQLDataType, std::string_view)) {
  // The conversion depends on sqlType, so a reader may call this only after the parameter's words
  // are in.
  for (PhysDbParamValue& value : parameter.values) {
    value.value = convert(parameter.sqlType, value.value);
    value.end = convert(parameter.sqlType, value.end);
  }
}

void transferBound(Stream& stream, std::string& bytes) {
  uint16_t length = stream.CountOf(bytes.size());
  stream.Values(kValueLength, {length});
  // The record must hold at least the stored length, and the resize below drops any surplus:
  // length 3 with a record of 4 bytes keeps the first 3.
  stream.Bytes(kValueBytes, bytes, length);
  bytes.resize(length);
}

void transferAllValues(Stream& stream, std::vector<PhysDbParamValue>& values) {
  stream.Count(kValueCount, values);
  for (PhysDbParamValue& value : values) {
    stream.Values(kValueIsRange, {value.isRange});
    stream.Values(kValueBounds, {value.inclusion});
    transferBound(stream, value.value);
    // isRange was transferred just above, so a reader knows by now whether a second bound follows.
    if (value.isRange) transferBound(stream, value.end);
  }
}

// The shorter forms say by the value alone that a parameter is null.
void takeFirstValue(DBParamDesc& parameter, std::string value, size_t wordsLength) {
  if (wordsLength == kOldestParameterWords) parameter.SetValueKind();
  // A value that is not the null text becomes the only one. The null text makes a parameter null
  // in just the two forms named below; with any other length nothing is changed here, and isNull
  // keeps what the words gave it.
  if (!IsNullValueText(value))
    parameter.values = {{.value = std::move(value)}};
  else if (wordsLength == kOldestParameterWords)
    parameter.SetNull(DBParamDesc::Null::Force);
  else if (wordsLength == kParameterWordsWithKind)
    parameter.SetNull();
}

// Answers whether it had the oldest form.
bool transferParameter(Stream& stream, DBParamDesc& parameter) {
  // The values are converted in place before the first of them is copied, so that both the first
  // value and the full list go out in stored form.
  if (!stream.IsReading()) convertValues(parameter, toStoredValue);
  // A parameter without values is written with the null text as its first value.
  std::string first = parameter.values.empty() ? std::string(kSQLNullValueText, sizeof kSQLNullValueText)
                                               : parameter.values[0].value;
  uint16_t firstLength = stream.CountOf(first.size());

  stream.Text(kParameterName, parameter.name);
  // For a reader this is the length of the form it met, by which takeFirstValue and the result
  // judge the age of the parameter. A writer gets the number of bytes packed. Slots beyond a
  // shorter form keep their values.
  const size_t wordsLength = stream.Values(kParameterWords, {parameter.sqlType,
                                                             parameter.columnSize,
                                                             parameter.decimalDigits,
                                                             firstLength,
                                                             parameter.valueKind,
                                                             {parameter.nullAllowed, 4},
                                                             {parameter.isNull, 4},
                                                             parameter.flags,
                                                             {parameter.extra, 2}});
  stream.Bytes(kFirstParameterValue, first);
  if (stream.IsReading()) takeFirstValue(parameter, std::move(first), wordsLength);
  // With default flags the first value is all there is. Otherwise the full list follows, and a
  // reader resizes the list that takeFirstValue may have begun and overwrites its entries. The
  // flags come from the words, so this cannot move ahead of them.
  if (!parameter.HasDefaultFlags()) transferAllValues(stream, parameter.values);
  if (stream.IsReading()) convertValues(parameter, fromStoredValue);
  return wordsLength == kOldestParameterWords;
}

bool transferParameters(Stream& stream, DBTableRecord& table) {
  const bool isProcedure = table.kind == TableKind::StoredProcedure;
  DBParamList parameters = isProcedure ? table.parameters.value_or(DBParamList()) : DBParamList();
  uint16_t count = stream.CountOf(parameters.size());
  // The count is written for every kind of table, as 0 for those that are no procedure, so a
  // reader can expect the record each time.
  stream.Values(kParameterCount, {count});
  if (!isProcedure) return false;

  bool hadOldestForm = false;
  stream.Resize(parameters, count);
  // The call stands to the right of |= so that it runs for each parameter. A short-circuiting "or"
  // would skip the records of those after the first old one.
  for (DBParamDesc& parameter : parameters) hadOldestForm |= transferParameter(stream, parameter);
  // A procedure without parameters ends up with an empty list, not with none.
  table.parameters = std::move(parameters);
  return hadOldestForm;
}

// ---- Indexes

void transferKeys(Stream& stream, const Record& record, std::vector<uint16_t>& keys, uint16_t count) {
  std::string bytes = Slot(keys).Pack();
  // Each key takes two bytes, so 3 keys need a record of at least 6. A longer one is accepted and
  // its rest ignored.
  stream.Bytes(record, bytes, count * sizeof(uint16_t));
  // After a failure the bytes need not match the count, so the keys are left alone.
  if (stream.Failed()) return;
  keys.resize(count);
  Slot(keys).Unpack(bytes);
}

void transferIndex(Stream& stream, const IndexRecords& records, DBIndexRecord& index) {
  uint16_t keyCount = stream.CountOf(index.keyFields.size());
  // A name that is present overrules the default: with a file name set, defaultFile turns false
  // and the name is written below. A reader's flags are then replaced by those of the record.
  index.defaultFile &= index.fileName.empty();
  index.defaultTag &= index.tagName.empty();
  stream.Values(records.words, {index.unique, keyCount, index.defaultFile, index.defaultTag, index.indexType,
                                index.ascending, index.caseSensitive});
  // Streams of earlier letters do not settle the type, so it follows from defaultFile: 1 when that
  // is set, otherwise 2. The words must have been read first.
  if (stream.letter < kIndexTypeSince)
    index.indexType = index.defaultFile ? kIndexTypeWithoutFile : kIndexTypeWithFile;

  // An index has either key fields or an expression, and a key count of 0 announces the
  // expression.
  if (keyCount) {
    transferKeys(stream, records.keys, index.keyFields, keyCount);
  } else {
    stream.Text(records.expression, index.expression);
    stream.Values(records.expressionLength, {index.expressionLength});
  }
  if (!index.defaultFile) stream.Text(records.fileName, index.fileName);
  if (!index.defaultTag) stream.Text(records.tagName, index.tagName);
}

void transferIndexList(Stream& stream, const IndexRecords& records, std::vector<DBIndexRecord>& indexes) {
  stream.Count(records.count, indexes);
  for (DBIndexRecord& index : indexes) transferIndex(stream, records, index);
}

void transferIndexes(Stream& stream, DBTableRecord& table) {
  // The generated indexes are the tail of the table's list and are stored twice. Of 5 indexes with
  // 2 generated, the first list holds all 5 and the second the last 2. A reader keeps only the
  // size of the second, which marks off the tail of the first.
  std::vector generated(table.indexes.begin() + table.OwnIndexes().size(), table.indexes.end());
  transferIndexList(stream, kIndexes, table.indexes);
  transferIndexList(stream, kGeneratedIndexes, generated);
  table.generatedIndexCount = uint16_t(generated.size());
}

// ---- Where the table lies

// A password may also hide in the other texts, which some drivers take for connect texts.
void removePasswords(DBTableRecord& table) {
  table.connectText = DBWithoutPassword(table.connectText);
  if (!table.logOn) return;
  table.logOn->password.clear();
  table.logOn->serverName = DBWithoutPassword(table.logOn->serverName);
  table.logOn->database = DBWithoutPassword(table.logOn->database);
}

void transferLogOn(Stream& stream, DBServerLogOn& logOn) {
  stream.Text(kServerName, logOn.serverName);
  stream.Text(kDatabaseName, logOn.database);
  stream.Text(kUserName, logOn.userId);
  // transferTable has emptied this before writing, but the record is still written so that the
  // sequence stays whole.
  stream.Text(kPassword, logOn.password);
}

template <class T>
T& madeIfMissing(std::optional<T>& value) {
  // Gives both directions something to refer to: a reader an empty value to fill, a writer empty
  // texts where a server table has no log-on.
  return value ? *value : value.emplace();
}

void transferLocationRecord(Stream& stream, DBTableRecord& table) {
  // A writer sets these from what the table has. A reader's are replaced by the words and then
  // decide which texts to expect. Streams before kTableKindSince carry only the subtype, so there
  // they keep what the given table implies.
  bool hasDictionary = table.dictionaryFile.has_value(), hasDatabaseFile = table.databaseFile.has_value();
  bool hasPhysicalName = !table.physicalName.empty();
  if (stream.letter < kTableKindSince)
    stream.Values(kTableWords, {table.subType});
  else
    stream.Values(kTableWords, {table.kind, table.subType, hasDictionary, table.isServerTable,
                                hasDatabaseFile, hasPhysicalName});
  // A writer always writes the flag, while a reader takes it only if it comes next.
  if (stream.Carries(kTableFlag, true)) stream.Values(kTableFlag, {table.markedForRelocation});

  if (hasDictionary) stream.Text(kDictionaryFile, madeIfMissing(table.dictionaryFile));
  if (table.isServerTable) transferLogOn(stream, madeIfMissing(table.logOn));
  if (hasDatabaseFile) {
    stream.Text(kDatabaseFile, madeIfMissing(table.databaseFile).path);
    stream.Text(kNameInDatabaseFile, table.databaseFile->tableName);
  }
  if (hasDatabaseFile || stream.Has(kConnectText)) stream.Text(kConnectText, table.connectText);
  if (hasPhysicalName) stream.Text(kPhysicalName, table.physicalName);
}

}  // namespace

// Writing changes the table too: passwords are removed, and parameter values and index flags are
// adjusted in place. The order of the steps matters to a reader, since the fields depend on the
// driver name and the table's kind, and the parameters on the kind. The result tells whether any
// parameter had the oldest form.
bool transferTable(Stream& stream, DBTableRecord& table) {
  if (!stream.IsReading()) removePasswords(table);
  stream.Text(kDriverName, table.driverName);
  stream.Text(kLocation, table.location);
  stream.Text(kFileName, table.fileName);
  stream.Text(kAlias, table.name);
  transferLocationRecord(stream, table);

  stream.Count(kFieldCount, table.fields);
  // Fields are stored last first: A, B, C is written as C, B, A. A reader fills its list from the
  // back as well, which restores the order.
  for (auto field = table.fields.rbegin(); field != table.fields.rend(); ++field)
    transferField(stream, table, *field);
  const bool hadOldestForm = transferParameters(stream, table);
  transferIndexes(stream, table);
  return hadOldestForm;
}

}  // namespace vr::stored

/*
 * Drives one opened table through the calls of the driver and turns what arrives in the record
 * buffers into lines of text. A read first lays the fields side by side in the buffers, then
 * starts the driver on that layout, fetches records until there are no more or one fails, adds the
 * failure's text and ends the read. Descriptions and indexes may be changed between reads, since
 * the layout is made anew for each.
 */
#include "plugins/database/x2bxbse/xbase_fixture.h"

using namespace vr;

namespace {

std::string twoXBaseDigits(int number) {
  return formatPadded(number, /*zeros=*/true, 2);
}

std::string shownXBaseDate(int32_t day) {
  const CalendarDate date = QMDayNumberToDate(day);
  return std::to_string(date.year) + '-' + twoXBaseDigits(date.month) + '-' + twoXBaseDigits(date.day);
}

std::string shownXBaseValue(FieldType type, const std::byte* slot) {
  switch (type) {
    case FieldType::Int32s: return std::to_string(valueAs<int32_t>(slot));
    case FieldType::Number:
    // The record holds a number multiplied by kNumberScale, so it is divided before it is shown.
    case FieldType::Currency: return formatNumber(valueAs<double>(slot) / kNumberScale, 15, false);
    case FieldType::Boolean: return valueAs<uint16_t>(slot) ? "true" : "false";
    case FieldType::Date: return shownXBaseDate(valueAs<int32_t>(slot));
    case FieldType::DateTime: {
      const auto moment = valueAs<DateTime>(slot);
      const TimeOfDay time = QMSecondsToTime(moment.seconds);
      return shownXBaseDate(moment.day) + ' ' + twoXBaseDigits(time.hour) + ':' +
             twoXBaseDigits(time.minute) + ':' + twoXBaseDigits(time.second);
    }
    default: return std::string(valueText(slot));
  }
}

}  // namespace

// Takes the text from the current error, not from the code, so it must be called before another
// call replaces that error. Everything from the quote before an absolute path to the message's
// last slash is dropped: "/tmp/a/t.dbf" becomes "t.dbf".
std::string xbaseFailureText(ErrorCode code) {
  if (!code) return "";
  std::string message;
  static_cast<void>(QMGetCurrentError().GetDescribedMessage(message));
  // The folder of a test has another name each time.
  if (const size_t start = message.find("\"/"); start != message.npos)
    message.erase(start + 1, message.rfind('/') - start);
  return std::to_string(code.value) + " " + message;
}

OpenedXBaseTable::OpenedXBaseTable(PhysDbDriver& driver, const std::string& path,
                                   const std::string& indexPath)
    : driver_(driver) {
  OpenedDataFile opened;
  REQUIRE((indexPath.empty() ? driver.OpenDataFileIfRecognized(path, {}, opened)
                             : driver.OpenDataAndIndexFileIfRecognized(path, indexPath, opened)) == 0);
  if (!opened.recognized) return;
  handle = opened.handle;
  REQUIRE(driver.FetchDataFileInfo(handle, table) == 0);
  REQUIRE(driver.FetchDataFileIndexInfo(handle, &table, indexes) == 0);
}

OpenedXBaseTable::~OpenedXBaseTable() {
  if (handle) CHECK(driver_.CloseDataFile(handle) == 0);
}

// Fields of lengths 4 and 8 get the offsets 0 and 4 in a record of 12 bytes. The sum has to fit 16
// bits. The pointers returned are good until the next call, which may move the buffers.
RecordBuffers OpenedXBaseTable::placeFields() {
  uint16_t offset = 0;
  for (FieldDescription& field : table.fields) {
    field.inRecord = true;
    field.recordOffset = offset;
    offset += field.length;
  }
  values_.assign(offset, {});
  nulls_.assign(table.fields.size(), 0);
  return {values_.data(), nulls_.data()};
}

// The line is added once it is complete, so a memo that fails leaves no half record behind.
ErrorCode OpenedXBaseTable::appendRecord(std::string& to) {
  std::string line;
  for (size_t i = 0; i < table.fields.size(); ++i) {
    const FieldDescription& field = table.fields[i];
    const std::byte* slot = values_.data() + field.recordOffset;
    std::string text = "NULL";
    if (!nulls_[i] && (IsMemoType(field.type) || IsBinaryType(field.type))) {
      if (auto e = driver_.FetchPersistentMemoField(handle, slot, field.type, text)) return e;
      if (IsBinaryType(field.type)) text = hexOf(text);
    } else if (!nulls_[i]) {
      text = shownXBaseValue(field.type, slot);
    }
    line += (i ? "|" : "") + text;
  }
  to += line + '\n';
  return 0;
}

std::string OpenedXBaseTable::read(const std::vector<RangeDescription>& ranges) {
  const RecordBuffers buffers = placeFields();
  std::string records;
  skipped = 0;
  ErrorCode e = driver_.InitDataFileForReading(handle, table, &indexes, ranges, &limitsRanges);
  onBegin();
  size_t count = 0;
  for (bool got = true; !e && got;) {
    uint32_t passed = 0;
    e = driver_.ReadNextRecurringRecord(handle, buffers, got, passed);
    skipped += passed;
    if (!got) break;
    e = appendRecord(records);
    onRecord(++count);
  }
  // The error must be put into words before the read is ended, as that is another call of the
  // driver.
  records += xbaseFailureText(e);
  CHECK(driver_.TermDataFileForReading(handle) == 0);
  return records;
}

std::string OpenedXBaseTable::lookUp(const std::vector<std::string>& parts, bool partial) {
  const RecordBuffers buffers = placeFields();
  const std::vector<uint16_t>& keyFields = indexes.indexes[indexes.chosen.at(0)].keyFields;
  std::string bytes, records;
  std::vector<DriverFlag> partNulls;
  for (const std::string& part : parts) {
    const size_t end = bytes.size() + table.fields[keyFields.at(partNulls.size())].keyLength;
    // Pads a part with zeros to the length of its key field, or cuts it there: "2" in a key of 4
    // bytes becomes one digit and three zeros. The next part starts right behind.
    bytes.append(part).resize(end);
    partNulls.push_back(part.empty());
  }
  LookupKey key{reinterpret_cast<const std::byte*>(bytes.data()), partNulls.data(), uint16_t(parts.size())};
  ErrorCode e =
      driver_.InitDataFileAndIndexForReading2(handle, table, indexes, {uint16_t(bytes.size()), partial});
  onBegin();
  // The key is marked as first for one call. The later ones go on to further records that match.
  for (bool got = true; !e && got; key.first = false) {
    const auto before = values_;
    e = driver_.LookupMatchingRecurringRecord(handle, key, buffers, got);
    if (got) e = appendRecord(records);
    // A lookup that finds nothing must leave the record as it was.
    if (!got && !e) CHECK(values_ == before);
  }
  records += xbaseFailureText(e);
  CHECK(driver_.TermDataFileForReading(handle) == 0);
  return records;
}

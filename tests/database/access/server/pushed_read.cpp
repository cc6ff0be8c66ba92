/*
 * Lets tests write values, fields and ranges as short text, run a read on a sample database and
 * compare the rows as text again. Tables are added first, then describe() hands the request to the
 * database and keeps a copy, in which typeOf(), read() and readTexts() look up the types of
 * expressions and summaries. Values go in through valueOf() and come out through textOfValue(),
 * which use the same date and time layouts. Failures of the database calls end the test, with the
 * root error message where REQUIRE_MESSAGE is used.
 */
#include "database/access/server/pushed_read.h"

#include <sstream>

#include "database/access/server/query_text.h"
#include "database/definition/stored.h"
#include "framework/base/date.h"
#include "framework/base/number_text.h"
#include "support/stored.h"

namespace vr::pushed {
namespace {

// The parts are found by position, so month and day need their leading zeros. std::stoi stops at
// the first character that isn't a digit: "2024-03-09" gives 2024, then 3 from "03-09", then 9. A
// time after the day is ignored for the same reason.
int32_t dayIn(const std::string& text) {
  return QMDateToDayNumber(std::stoi(text), std::stoi(text.substr(5)), std::stoi(text.substr(8)));
}

int32_t secondsIn(const std::string& text) {
  return QMTimeToSeconds(std::stoi(text), std::stoi(text.substr(3)), std::stoi(text.substr(6)));
}

std::string twoDigits(int number) {
  return formatPadded(number, /*zeros=*/true, 2);
}

std::string textOfDay(int32_t day) {
  const CalendarDate date = QMDayNumberToDate(day);
  return std::to_string(date.year) + '-' + twoDigits(date.month) + '-' + twoDigits(date.day);
}

std::string textOfSeconds(int32_t seconds) {
  const TimeOfDay time = QMSecondsToTime(seconds);
  return twoDigits(time.hour) + ':' + twoDigits(time.minute) + ':' + twoDigits(time.second);
}

ValueBytes valueAt(const std::vector<std::byte>& record, DBFieldPosition position, FieldType type) {
  // Each field has one bit in the bytes at the start of the record, lowest bit first, and a clear
  // bit means null. Field number 10 is bit 2 of byte 1.
  const bool isThere = std::to_integer<int>(record[position.number / 8]) >> position.number % 8 & 1;
  return ValueBytes::Copy(type, isThere ? &record[position.offset] : nullptr);
}

}  // namespace

ReadRequest::Field field(std::string_view name) {
  // Without a dot, find() returns npos and dot + 1 wraps round to 0, so the whole text becomes the
  // name and the table stays empty. typeOf() takes an empty table to mean an expression of the
  // request.
  const size_t dot = name.find('.');
  return {std::string(dot == name.npos ? "" : name.substr(0, dot)), std::string(name.substr(dot + 1))};
}

std::vector<ReadRequest::Field> fields(std::string_view names) {
  std::vector<ReadRequest::Field> all;
  std::istringstream words{std::string(names)};
  for (std::string name; words >> name;) all.push_back(field(name));
  return all;
}

ValueBytes valueOf(FieldType type, std::string_view given) {
  const std::string text(given);
  switch (type) {
    case FieldType::Int32s: return ValueBytes::Of(int32_t(std::stoi(text)));
    case FieldType::Number:
    // The exponent scales by 100 while the text is parsed, so "12.5" becomes "12.5e2", or 1250.
    // Text that already has an exponent won't work here.
    case FieldType::Currency: return ValueBytes::Of(std::stod(text + "e2"));
    case FieldType::Boolean: return ValueBytes::Of(int16_t(text == "true"));
    case FieldType::Date: return ValueBytes::Of(dayIn(text));
    case FieldType::Time: return ValueBytes::Of(secondsIn(text));
    // The time starts at index 11, after the ten characters of the day and one separator.
    case FieldType::DateTime: return ValueBytes::Of(DateTime{dayIn(text), secondsIn(text.substr(11))});
    default: return ValueBytes::OfText(text);
  }
}

// Twelve digits leave out what the order of adding does to a sum.
std::string textOfValue(FieldType type, const ValueBytes& value) {
  const void* bytes = value.data();
  if (!bytes) return "NULL";
  switch (type) {
    case FieldType::Int32s: return std::to_string(valueAs<int32_t>(bytes));
    case FieldType::Number:
    case FieldType::Currency: return formatNumber(valueAs<double>(bytes) / kNumberScale, 12, false);
    case FieldType::Boolean: return valueAs<int16_t>(bytes) ? "true" : "false";
    case FieldType::Date: return textOfDay(valueAs<int32_t>(bytes));
    case FieldType::Time: return textOfSeconds(valueAs<int32_t>(bytes));
    case FieldType::DateTime:
      return textOfDay(valueAs<DateTime>(bytes).day) + ' ' + textOfSeconds(valueAs<DateTime>(bytes).seconds);
    default: return std::string(valueText(bytes));
  }
}

void Report::add(const SampleDatabase& sample, const std::string& alias, const std::string& location) {
  addServerTable(alias, sample.isSqlite() ? sqliteLogOn(sample.server()) : postgresLogOn(sample.server()),
                 location);
}

FieldType Report::typeOf(const ReadRequest::Field& named) const {
  // The name must belong to an expression of the request last given to describe(), because the
  // result of the search is dereferenced directly.
  if (named.table.empty())
    return std::ranges::find(request.expressions, named.name, &ReadRequest::Expression::name)->type;
  return table(named.table).fields[DBFindField(table(named.table), named.name).value()].type;
}

void Report::describe(ReadRequest next) {
  request = std::move(next);
  const ErrorCode result = DBDefDescribeRead(database, request);
  REQUIRE_MESSAGE(result == 0, rootMessage());
}

bool Report::can(SQLCapability capability) {
  bool answer = false;
  const ErrorCode result = DBDefServerCan(database, capability, answer);
  REQUIRE_MESSAGE(result == 0, rootMessage());
  return answer;
}

std::string Report::statement() {
  std::string text;
  const ErrorCode result = DBDefGetQueryText(database, text);
  REQUIRE_MESSAGE(result == 0, rootMessage());
  return text;
}

// Each record holds the wanted fields in the order given, followed by the summaries if the
// database delivers groups. readTexts() relies on this order to find the types.
std::vector<Record> Report::read(const std::vector<ReadRequest::Field>& wanted) {
  const ErrorCode prepared = DBDefPrepareRead(database);
  REQUIRE_MESSAGE(prepared == 0, rootMessage());
  // The find calls fill in each position through a reference into this vector. The reference is
  // used up before the next emplace_back, which may move the elements.
  std::vector<std::pair<DBFieldPosition, FieldType>> places;
  for (const ReadRequest::Field& one : wanted)
    QMThrowError(
        DBDefFindReadField(database, one, places.emplace_back(DBFieldPosition(), typeOf(one)).first));
  for (size_t i = 0; DBDefDeliversGroups(database) && i < request.summaries.size(); i++)
    QMThrowError(DBDefFindReadSummary(
        database, i, places.emplace_back(DBFieldPosition(), request.summaries[i].type).first));

  std::vector<Record> records;
  // One buffer serves all rows, so the values of a row are taken out before the next one is read.
  record.resize(DBDefGetRecordSize(database));
  for (bool got = true; got;) {
    const ErrorCode result = DBDefReadNextRecord(database, record, got);
    REQUIRE_MESSAGE(result == 0, rootMessage());
    // The call that finds no more rows still succeeds, so leaving here keeps an empty record out
    // of the result.
    if (!got) break;
    Record& values = records.emplace_back();
    for (const auto& [position, type] : places) values.push_back(valueAt(record, position, type));
  }
  DBDefEndRead(database);
  return records;
}

TextRows Report::readTexts(const std::vector<ReadRequest::Field>& wanted) {
  TextRows texts;
  for (const Record& values : read(wanted)) {
    TextRow& row = texts.emplace_back();
    // Indexes past the wanted fields belong to summaries: with two wanted fields, value 3 has the
    // type of summaries[1].
    for (size_t i = 0; i < values.size(); i++)
      row.push_back(textOfValue(
          i < wanted.size() ? typeOf(wanted[i]) : request.summaries[i - wanted.size()].type, values[i]));
  }
  return texts;
}

void Report::saveAndOpenAgain() {
  auto memory = std::make_unique<QMMemFile>();
  // Taken before the move, this reference still reaches the bytes once the file owns the memory,
  // and is good only while that file lives.
  const QMMemFile& written = *memory;
  QMTLVDiskFile saved(std::move(memory));
  QMThrowError(DBDefWriteStream(database, saved));
  QMTLVDiskFile file(std::make_unique<QMMemFile>(written.GetBytes()));
  std::unique_ptr<DBOpenedDatabase> opened;
  QMThrowError(DBDefReadStream(file, {}, opened));
  // Links aren't among the parts carried over below, so a database with links would come back
  // incomplete.
  REQUIRE(opened->Connection().links.empty());

  // The old tables go first, so that the reopened ones replace them instead of joining them. The
  // request kept by describe() stays, and typeOf() goes on using it.
  database.Connection().RemoveAll();
  database.fields = {};
  for (const auto& one : opened->Connection().Tables())
    database.Connection().Append(*one).logOn->password = kPostgresPassword;
  database.Connection().parameterSets = std::move(opened->Connection().parameterSets);
  database.serverRequest = opened->serverRequest;
}

NamedFieldRanges rangesOn(const Report& report, std::string_view name, const std::vector<std::string>& pairs,
                          bool positive, PatternKind pattern) {
  const ReadRequest::Field named = field(name);
  const FieldType type = report.typeOf(named);
  NamedFieldRanges ranges{named.table, named.name, type, FixedSizeOf(type), positive, {}, pattern};
  // An empty end becomes a value without content, so "10.." has a lower end only.
  const auto endOf = [&](const std::string& text) {
    return text.empty() ? ValueBytes() : DBMakePushdownValue(valueOf(type, text), pattern);
  };
  for (const std::string& pair : pairs) {
    // "10<.<20" leaves the two flags after the ends at their defaults, while "10..20" sets both. A
    // text with neither mark, such as "10", is a range whose two ends are equal.
    if (const size_t at = pair.find("<.<"); at != pair.npos)
      ranges.entries.push_back({endOf(pair.substr(0, at)), endOf(pair.substr(at + 3))});
    else if (const size_t dots = pair.find(".."); dots != pair.npos)
      ranges.entries.push_back({endOf(pair.substr(0, dots)), endOf(pair.substr(dots + 2)), true, true});
    else
      ranges.entries.push_back({endOf(pair), endOf(pair), true, true});
  }
  return ranges;
}

// Gives an empty text when no error is current.
std::string rootMessage() {
  const QMErrorInfoPtr error = QMGetCurrentError();
  return error ? error->GetRootMessage() : "";
}

}  // namespace vr::pushed

// A parameter's record, 0x1042, has 1030 bytes:
//
//     0   whether it has a default value; 0; type (16 bits each)
//     6   name, prompt, default value, and an empty text (256 bytes each)
//
// The default value lies there as its type does in memory. Only the types of `isStored` can have one.
#include "database/dictionary/query/parameters.h"

#include <charconv>
#include <cmath>

#include "database/access/stored_text.h"
#include "database/dictionary/query/stored_query.h"
#include "database/dictionary/records.h"
#include "database/drivers/sql_text_api.h"
#include "framework/app/message.h"
#include "framework/base/date.h"
#include "framework/base/number_text.h"
#include "framework/base/text.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kParameter = 0x1042;
constexpr size_t kRoom = 256;
constexpr int32_t kMostCharacters = 255;  // of a text that a query is given
constexpr std::string_view kOpening = "{?";

// Relies on the order of FieldType: everything up to Date, and String besides. Time and DateTime
// lie outside, so their records never carry a default value.
bool isStored(FieldType type) {
  return type <= FieldType::Date || type == FieldType::String;
}

// Fills up with zeros, or cuts, to exactly 256 bytes.
std::string inRoom(std::string bytes) {
  bytes.resize(kRoom);
  return bytes;
}

// The stored form can differ in length from the text, so the text itself is shortened and
// converted anew until at most 255 bytes result. That leaves room for at least one closing zero.
std::string textInRoom(std::string_view text) {
  std::string stored = toStoredText(withoutEnd(text));
  while (stored.size() >= kRoom) {
    text = cutText(text, text.size() - 1);
    stored = toStoredText(text);
  }
  return inRoom(std::move(stored));
}

// Only the first default value is kept, and a null one counts as none. The size is the same in
// every case: 3 numbers of 2 bytes and 4 rooms of 256 make 1030.
std::string recordOf(const RDPromptingVarFieldDefinition& parameter) {
  const FieldType type = parameter.GetValueType();
  const ValueBytes* value = isStored(type) ? parameter.GetNthDefaultValue(0) : nullptr;
  if (value && value->IsNull()) value = nullptr;
  std::string record;
  appendNumber(record, uint16_t(value != nullptr));
  appendNumber(record, uint16_t(0));
  appendNumber(record, uint16_t(type));
  record += textInRoom(parameter.GetName()) + textInRoom(parameter.settings().prompt);
  if (!value)
    record += inRoom("");
  else if (type == FieldType::String)
    record += textInRoom(valueText(value->data()));
  else
    record += inRoom({static_cast<const char*>(value->data()), value->size()});
  return record + inRoom("");
}

// kNoDate is no real day number and must not reach the conversion; it becomes the empty
// CalendarDate, which FormatParameterValue checks for.
CalendarDate dateOf(int32_t day) {
  return day == kNoDate ? CalendarDate() : QMDayNumberToDate(day);
}

std::string dateText(int32_t day) {
  return isoDate(dateOf(day));
}

std::string timeText(int32_t seconds) {
  return isoTime(seconds == kNoTime ? TimeOfDay() : QMSecondsToTime(seconds));
}

// The largest double has 309 digits before the point, so with a sign, a point and 6 decimals it
// still fits into the 400 characters.
std::string fixedNumber(double value, int decimals) {
  char text[400];
  const auto end = std::to_chars(text, std::end(text), value, std::chars_format::fixed, decimals).ptr;
  return {text, end};
}

// Where each name begins and ends. One that never ends is the last, and its end is npos.
struct Placeholder {
  // `end` is one past the closing brace: in "x = {?a}" start is 4 and end is 8.
  size_t start, end;
};

// The search goes on from the closing brace, so the places are in ascending order and never
// overlap. An opening inside a name belongs to that name: "{?a{?b}" is one placeholder.
std::vector<Placeholder> findPlaceholders(std::string_view text) {
  std::vector<Placeholder> found;
  for (size_t at = 0; (at = text.find(kOpening, at)) != text.npos;) {
    const size_t end = text.find('}', at);
    found.push_back({at, end == text.npos ? end : end + 1});
    if (end == text.npos) break;
    at = end;
  }
  return found;
}

// Whether the place lies within a text of SQL in single quotes, and not within a quoted name.
bool isWithinLiteral(std::string_view text, const std::vector<SQLTextRole>& roles, size_t place) {
  // Goes back to where the quoted run begins, then replays its quotes up to the place. In 'it''s
  // {?p}' the doubled quote closes and reopens the text, so it ends open. A run that begins with
  // another character, such as a double quote, answers false at once.
  size_t start = place;
  while (start > 0 && roles[start - 1] == SQLTextRole::Quoted) --start;
  bool isOpen = false;
  for (const char c : text.substr(start, place - start)) {
    if (c == '\'')
      isOpen = !isOpen;
    else if (!isOpen)
      return false;
  }
  return isOpen;
}

}  // namespace

// ---- Values

bool IsPlaceholder(std::string_view text) {
  // Looks at the opening only; whether a closing brace follows is not checked.
  return text.starts_with(kOpening);
}

// Succeeds only with a value that is not null. Otherwise the user is told which parameter lacks
// one, under `shownName` if that is given, and the caller gets an error and must stop.
// `found.type` may be set even then.
ErrorCode FindParameterValue(const DictFieldManager& manager, std::string_view name,
                             std::string_view subreportName, DictParameterValue& found,
                             std::string_view shownName) {
  if (const RDPromptingVarFieldDefinition* parameter = manager.FindParameterField(name)) {
    found.type = parameter->GetValueType();
    found.value = ValueBytes::Copy(found.type, manager.GetPromptBytes(*parameter, subreportName));
    if (!found.value.IsNull()) return 0;
  }
  const std::string missing(shownName.empty() ? name : shownName);
  // Without a display nobody could answer a message box, so the error itself carries the name.
  // With one, the box has already told the user, and the caller only learns of a cancellation.
  if (!hasDisplay()) return QMSetError(ErrorCode(textId::parameterWithoutValue), 0, missing);
  QMMessageBoxIds(textId::missingParameter, textId::parameterWithoutValue, MB_OK | MB_ICONEXCLAMATION,
                  missing);
  return QMSetError(error::userCancelled);
}

// Gives the value as plain text, without the quotes or escapes that SQL needs; ExpandSQLText adds
// those. A type not listed gives an empty text.
std::string FormatParameterValue(const DictParameterValue& parameter, FieldType fieldType) {
  const void* value = parameter.value.data();
  switch (parameter.type) {
    case FieldType::Number:
    case FieldType::Currency: {
      // Numbers are held multiplied by kNumberScale. For an integer field they are rounded down,
      // not towards zero: 2.5 gives "2" and -2.5 gives "-3". Otherwise 2.5 gives "2.500000".
      const double number = valueAs<double>(value) / kNumberScale;
      return IsIntegerType(fieldType) ? fixedNumber(std::floor(number), 0) : fixedNumber(number, 6);
    }
    case FieldType::Boolean: return std::to_string(valueAs<int16_t>(value));
    case FieldType::Date: {
      const CalendarDate date = dateOf(valueAs<int32_t>(value));
      if (date == CalendarDate()) return "Date (0, 0, 0)";
      return "Date (" + std::to_string(date.year) + ", " + formatPadded(date.month, /*zeros=*/true, 2) +
             ", " + formatPadded(date.day, /*zeros=*/true, 2) + ")";
    }
    case FieldType::Time: return timeText(valueAs<int32_t>(value));
    case FieldType::DateTime: {
      const auto moment = valueAs<DateTime>(value);
      return dateText(moment.day) + " " + timeText(moment.seconds);
    }
    case FieldType::String: return QMString::Left(valueText(value), kMostCharacters);
    default: return {};
  }
}

std::string FormatSQLDate(int32_t day) {
  return "{d '" + dateText(day) + "'}";
}

// ---- The user's statement

ErrorCode ExpandSQLText(const DictFieldManager& manager, std::string_view text,
                        std::string_view subreportName, std::string& expanded) {
  expanded.clear();
  const std::vector<Placeholder> placeholders = findPlaceholders(text);
  // A quote or a dash in a parameter's name is no part of the statement's SQL, so names are overwritten
  // before quotes and comments are looked for.
  std::string statement(text);
  // Each character is replaced by one other, so the positions in `roles` hold for `text` as well.
  // A name that never ends is overwritten up to the end of the text.
  for (const auto [start, end] : placeholders)
    std::fill(statement.begin() + start, statement.begin() + std::min(end, text.size()), 'x');
  const std::vector<SQLTextRole> roles = SQLRolesOf(statement);

  // `taken` is how far `text` has been copied. After an error `expanded` may hold the part built
  // so far, and is not to be used.
  size_t taken = 0;
  for (const auto [start, end] : placeholders) {
    // Nothing is asked for here, and `taken` stays, so the placeholder is copied unchanged with
    // the text that follows. As this comes before the check for a missing brace, an unclosed name
    // in a comment is no error.
    if (roles[start] == SQLTextRole::Comment) continue;
    if (end == text.npos) return QMSetError(error::invalidTlvRecord);
    const size_t name = start + kOpening.size();
    DictParameterValue parameter;
    if (auto e = FindParameterValue(manager, text.substr(name, end - 1 - name), subreportName, parameter))
      return e;
    std::string value = FormatParameterValue(parameter);
    // The text "Date (...)" is not SQL and is replaced altogether, while the ISO texts of the next
    // two types only need their ODBC escape around them.
    if (parameter.type == FieldType::Date) value = FormatSQLDate(valueAs<int32_t>(parameter.value.data()));
    if (parameter.type == FieldType::Time) value = "{t '" + value + "'}";
    if (parameter.type == FieldType::DateTime) value = "{ts '" + value + "'}";
    // Quotes are doubled in any case, so that the value cannot end the literal. In plain code the
    // literal's own quotes are added: it's becomes 'it''s'. Inside a literal the statement already
    // has them. Within a quoted name a text value is refused.
    if (parameter.type == FieldType::String) {
      QMString::Replace(value, "'", "''");
      if (roles[start] == SQLTextRole::Code)
        value = "'" + value + "'";
      else if (!isWithinLiteral(statement, roles, start))
        return QMSetError(error::notSupported);
    }
    expanded.append(text.substr(taken, start - taken)).append(value);
    taken = end;
  }
  expanded += text.substr(taken);
  return 0;
}

ErrorCode DictStoredQuery::GetExpandedSQLText(std::string& text) {
  return ExpandSQLText(GetFieldManager(), sqlText_, subreportName, text);
}

// ---- Records

ErrorCode DictStoredQuery::SaveParameterFields(QMTLVFile& file) {
  // No count is written: loading takes records for as long as their tag is kParameter.
  for (size_t i = 0; i < GetFieldManager().GetParameterFieldCount(); ++i)
    if (auto e = file.WriteRecord(kParameter, recordOf(*GetFieldManager().GetParameterField(i)))) return e;
  return 0;
}

// Only peeks at the tag, so the first record of another kind is left for the caller. An error in a
// later record leaves the parameters created before it in the manager.
ErrorCode DictStoredQuery::LoadParameterFields(QMTLVFile& file) {
  for (uint16_t tag = 0;;) {
    if (auto e = peekTag(file, tag)) return e;
    if (tag != kParameter) return 0;
    std::string data;
    if (auto e = file.ReadRecord(tag, data)) return e;
    ByteReader record(data);
    const bool hasDefault = record.number<uint16_t>() != 0;
    record.number<uint16_t>();  // always 0
    const auto type = FieldType(record.number<uint16_t>());
    // Each call takes the next 256 bytes, so the name has to be read before the prompt, and both
    // before the value.
    const auto text = [&] {
      return fromStoredText(withoutEnd(record.take(kRoom)));
    };
    const std::string name = text();
    ParameterSettings settings{.prompt = text()};
    const std::string_view value = record.take(kRoom);
    // One check covers all the reads above, and has to come before the value's bytes are used.
    // Time and DateTime are accepted, but a default value marked for them is ignored.
    if (!record.ok() || name.empty() ||
        (!isStored(type) && type != FieldType::Time && type != FieldType::DateTime))
      return QMSetError(error::invalidTlvRecord);
    if (hasDefault && type == FieldType::String)
      settings.defaults.push_back({ValueBytes::OfText(fromStoredText(withoutEnd(value))), ""});
    else if (hasDefault && isStored(type))
      settings.defaults.push_back({ValueBytes(value.data(), FixedSizeOf(type)), ""});
    GetFieldManager().GetOrCreateParameterField(name, type, settings);
  }
}

}  // namespace vr

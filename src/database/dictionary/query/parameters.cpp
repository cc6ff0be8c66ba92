// A parameter's record, 0x1042, has 1030 bytes:
//
//     0   whether it has a default value; 0; type (16 bits each)
//     6   name, prompt, default value, and an empty text (256 bytes each)
//
// The default value lies there as its type does in memory. Types that have no place there have no default.
#include "database/dictionary/query/parameters.h"

#include <charconv>
#include <cmath>

#include "database/access/stored_text.h"
#include "database/dictionary/query/stored_query.h"
#include "database/dictionary/records.h"
#include "framework/app/message.h"
#include "framework/base/date.h"
#include "framework/base/text.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kParameter = 0x1042;
constexpr size_t kRoom = 256;
constexpr std::string_view kOpening = "{?";

bool isStored(FieldType type) {
  return type <= FieldType::Date || type == FieldType::String;
}

std::string inRoom(std::string bytes) {
  bytes.resize(kRoom);
  return bytes;
}

std::string textInRoom(std::string_view text) {
  std::string stored = toStoredText(withoutEnd(text));
  while (stored.size() >= kRoom) {
    text = cutText(text, text.size() - 1);
    stored = toStoredText(text);
  }
  return inRoom(std::move(stored));
}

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

std::string digits(int64_t number, size_t least) {
  std::string text = std::to_string(number);
  return text.size() < least ? std::string(least - text.size(), '0') + text : text;
}

std::string fixedNumber(double value, int decimals) {
  char text[400];
  const auto end = std::to_chars(text, std::end(text), value, std::chars_format::fixed, decimals).ptr;
  return {text, end};
}

std::string doubled(std::string_view text) {
  std::string result(text);
  QMString::Replace(result, "'", "''");
  return result;
}

// What encloses text in a statement.
enum class Enclosure { None, Literal, Comment, Other };

struct Quotes {
  std::string_view opening, closing;
  Enclosure kind;
};
constexpr Quotes kQuotes[] = {{"'", "'", Enclosure::Literal},   {"\"", "\"", Enclosure::Other},
                              {"`", "`", Enclosure::Other},     {"[", "]", Enclosure::Other},
                              {"--", "\n", Enclosure::Comment}, {"/*", "*/", Enclosure::Comment}};

bool isDigitCharacter(char c) {
  return c >= '0' && c <= '9';
}

bool isNameCharacter(char c) {
  const char lower = char(c | 0x20);
  return (lower >= 'a' && lower <= 'z') || isDigitCharacter(c) || c == '_' || (c & 0x80) != 0;
}

// Follows a statement, and knows in what each place stands.
class StatementScanner {
 public:
  Enclosure GetEnclosure() const { return kind_; }

  // How many characters from here on belong together.
  size_t Advance(std::string_view text, size_t at) {
    const std::string_view rest = text.substr(at);
    if (kind_ != Enclosure::None) {
      if (hasEscapes_ && rest[0] == '\\') return std::min<size_t>(2, rest.size());
      if (!rest.starts_with(closing_)) return 1;
      // Two quotes are one character of the text.
      if (closing_.size() == 1 && rest.substr(1).starts_with(closing_) && kind_ != Enclosure::Comment)
        return 2;
      kind_ = Enclosure::None;
      return closing_.size();
    }
    const bool followsName = at > 0 && isNameCharacter(text[at - 1]);
    const bool followsE =
        followsName && (text[at - 1] | 0x20) == 'e' && (at == 1 || !isNameCharacter(text[at - 2]));
    for (const Quotes& quotes : kQuotes)
      if (rest.starts_with(quotes.opening)) {
        // E'it\'s' of PostgreSQL
        hasEscapes_ = quotes.kind == Enclosure::Literal && followsE;
        enter(hasEscapes_ ? Enclosure::Other : quotes.kind, quotes.closing);
        return quotes.opening.size();
      }
    // $name$ a text of PostgreSQL $name$
    if (rest[0] != '$' || followsName) return 1;
    size_t end = 1;
    while (end < rest.size() && isNameCharacter(rest[end])) ++end;
    if (end == rest.size() || rest[end] != '$' || isDigitCharacter(rest[1])) return 1;
    hasEscapes_ = false;
    enter(Enclosure::Other, rest.substr(0, end + 1));
    return end + 1;
  }

 private:
  void enter(Enclosure kind, std::string_view closing) {
    kind_ = kind;
    closing_ = closing;
  }

  Enclosure kind_ = Enclosure::None;
  std::string_view closing_;
  bool hasEscapes_ = false;
};

}  // namespace

// ---- Values

bool IsPlaceholder(std::string_view text) {
  return text.starts_with(kOpening);
}

ErrorCode FindParameterValue(const DictFieldManager& manager, std::string_view name,
                             std::string_view subreportName, DictParameterValue& found) {
  if (const RDPromptingVarFieldDefinition* parameter = manager.FindParameterField(name)) {
    found.type = parameter->GetValueType();
    const DSPromptingVarValue* given = manager.FindPromptValue(parameter->GetName(), subreportName);
    const void* value = given ? given->GetDiscreteValue(0) : nullptr;
    if (!given)
      if (const ValueBytes* first = parameter->GetNthDefaultValue(0)) value = first->data();
    found.value = ValueBytes::Copy(found.type, value);
    if (!found.value.IsNull()) return 0;
  }
  QMMessageBoxIds(textId::missingParameter, textId::parameterWithoutValue, MB_OK | MB_ICONEXCLAMATION,
                  std::string(name));
  return QMSetError(error::userCancelled);
}

std::string FormatParameterValue(const DictParameterValue& parameter, FieldType fieldType) {
  const void* value = parameter.value.data();
  switch (parameter.type) {
    case FieldType::Number:
    case FieldType::Currency: {
      const double number = valueAs<double>(value) / kNumberScale;
      return IsIntegerType(fieldType) ? fixedNumber(std::floor(number), 0) : fixedNumber(number, 6);
    }
    case FieldType::Boolean: return std::to_string(valueAs<int16_t>(value));
    case FieldType::Date: {
      const auto day = valueAs<int32_t>(value);
      const CalendarDate date = day == kNoDate ? CalendarDate() : QMDayNumberToDate(day);
      if (day == kNoDate) return "Date (0, 0, 0)";
      return "Date (" + std::to_string(date.year) + ", " + digits(date.month, 2) + ", " +
             digits(date.day, 2) + ")";
    }
    case FieldType::String: return std::string(cutText(valueText(value), kRoom - 1));
    default: return {};
  }
}

std::string FormatSQLDate(int32_t day) {
  const CalendarDate date = day == kNoDate ? CalendarDate() : QMDayNumberToDate(day);
  return "{d '" + digits(date.year, 4) + "-" + digits(date.month, 2) + "-" + digits(date.day, 2) + "'}";
}

// ---- The user's statement

ErrorCode ExpandSQLText(const DictFieldManager& manager, std::string_view text,
                        std::string_view subreportName, std::string& expanded) {
  expanded.clear();
  StatementScanner scanner;
  for (size_t at = 0; at < text.size();) {
    const Enclosure enclosure = scanner.GetEnclosure();
    if (!IsPlaceholder(text.substr(at)) || enclosure == Enclosure::Comment) {
      const size_t length = scanner.Advance(text, at);
      expanded += text.substr(at, length);
      at += length;
      continue;
    }
    const size_t nameStart = at + kOpening.size(), end = text.find('}', nameStart);
    if (end == text.npos) return QMSetError(error::invalidTlvRecord);
    DictParameterValue parameter;
    if (auto e =
            FindParameterValue(manager, text.substr(nameStart, end - nameStart), subreportName, parameter))
      return e;
    at = end + 1;
    const bool isText = parameter.type == FieldType::String;
    if (isText && enclosure == Enclosure::Other) return QMSetError(error::notSupported);
    const std::string value = parameter.type == FieldType::Date
                                  ? FormatSQLDate(valueAs<int32_t>(parameter.value.data()))
                                  : FormatParameterValue(parameter);
    if (!isText)
      expanded += value;
    else
      expanded += enclosure == Enclosure::Literal ? doubled(value) : "'" + doubled(value) + "'";
  }
  return 0;
}

ErrorCode DictStoredQuery::GetExpandedSQLText(std::string& text) {
  return ExpandSQLText(GetFieldManager(), sqlText_, subreportName, text);
}

// ---- Records

ErrorCode DictStoredQuery::SaveParameterFields(QMTLVFile& file) {
  for (size_t i = 0; i < GetFieldManager().GetParameterFieldCount(); ++i)
    if (auto e = file.WriteRecord(kParameter, recordOf(*GetFieldManager().GetParameterField(i)))) return e;
  return 0;
}

ErrorCode DictStoredQuery::LoadParameterFields(QMTLVFile& file) {
  for (uint16_t tag = 0;;) {
    if (auto e = peekTag(file, tag)) return e;
    if (tag != kParameter) return 0;
    std::string data;
    if (auto e = file.ReadRecord(tag, data)) return e;
    ByteReader record(data);
    const bool hasDefault = record.number<uint16_t>() != 0;
    record.number<uint16_t>();
    const auto type = FieldType(record.number<uint16_t>());
    const auto text = [&] {
      return fromStoredText(withoutEnd(record.take(kRoom)));
    };
    const std::string name = text();
    ParameterSettings settings{.prompt = text()};
    const std::string_view value = record.take(kRoom);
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

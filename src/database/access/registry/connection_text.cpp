#include "database/access/registry/connection_text.h"

#include <algorithm>

#include "platform/system/names.h"

namespace vr {
namespace {

constexpr std::string_view kShapeProvider = "msdatashape";

bool isShapeProvider(std::string_view provider) {
  return equalNames(provider.substr(0, kShapeProvider.size()), kShapeProvider);
}

std::string shapedConnection(std::string_view text) {
  const std::optional<DBConnectValue> provider = DBFindConnectValue("provider", text);
  std::string shaped(text);
  if (provider && isShapeProvider(provider->value)) return shaped;
  if (provider) shaped.insert(provider->keyPosition, "Data ");
  return "Provider=MSDataShape;" + shaped;
}

// Where a value that begins at `start` ends. A closing brace or quote that is doubled belongs to the value.
size_t endOfConnectValue(std::string_view text, size_t start, bool insideQuotes) {
  size_t end = std::min(text.find_first_not_of(" \t", start), text.size());
  const char opening = end < text.size() ? text[end] : '\0';
  if (opening == '{' || opening == '\'' || (opening == '"' && !insideQuotes)) {
    const char closing = opening == '{' ? '}' : opening;
    do end = text.find(closing, end + 1);
    while (end != text.npos && ++end < text.size() && text[end] == closing);
  }
  return std::min(text.find_first_of(insideQuotes ? ";\"" : ";", end), text.size());
}

// What stands between the braces or quotes around a value, where a doubled closing one stands for one.
// Nothing if none stand around it.
std::optional<std::string> insideOfConnectValue(std::string_view value) {
  constexpr std::string_view kOpening = "{'\"", kClosing = "}'\"";
  const size_t kind = value.size() < 2 ? kOpening.npos : kOpening.find(value[0]);
  if (kind == kOpening.npos || !value.ends_with(kClosing[kind])) return {};
  std::string inside;
  for (size_t i = 1; i + 1 < value.size(); ++i) {
    inside += value[i];
    if (value[i] == kClosing[kind] && value[i + 1] == kClosing[kind]) ++i;
  }
  return inside;
}

// DBFindConnectValue ends each value at the first ";". One in braces or quotes may go on behind it: that is
// answered whole, without them. Any other stays as it was found.
std::string wholeConnectValue(const DBConnectValue& found, std::string_view text) {
  const size_t start = text.find('=', found.keyPosition) + 1;
  const std::string_view whole =
      DBWithoutOuterSpace(text.substr(start, endOfConnectValue(text, start, /*insideQuotes=*/false) - start));
  return whole.find(';') == whole.npos ? found.value : insideOfConnectValue(whole).value_or(found.value);
}

// The last value for the key that is not empty, as it stands.
std::string_view effectiveConnectValue(std::string_view key, std::string_view text) {
  std::string_view effective;
  for (size_t mark; (mark = text.find_first_of("=;")) != text.npos;) {
    const size_t end =
        text[mark] == '=' ? endOfConnectValue(text, mark + 1, /*insideQuotes=*/false) : mark + 1;
    const std::string_view value = DBWithoutOuterSpace(text.substr(mark + 1, end - mark - 1));
    if (!value.empty() && equalNames(DBWithoutOuterSpace(text.substr(0, mark)), key)) effective = value;
    text.remove_prefix(end);
  }
  return effective;
}

// The second search also finds keys with blanks before them. People write these, and drivers allow them.
std::string firstConnectValue(std::initializer_list<std::string_view> keys, std::string_view text) {
  for (std::string_view key : keys)
    if (const auto found = DBFindConnectValue(key, text))
      if (std::string value = wholeConnectValue(*found, text); !value.empty()) return value;
  for (std::string_view key : keys)
    if (const std::string_view value = effectiveConnectValue(key, text); !value.empty())
      return value.find(';') == value.npos ? DBEffectiveConnectValue(key, text)
                                           : insideOfConnectValue(value).value_or(std::string(value));
  return {};
}

std::string connectionDescriptor(std::string_view text) {
  std::string descriptor = "provider=" + std::string(kShapeProvider);
  auto append = [&](const std::string& key, const std::string& value) {
    if (!value.empty()) descriptor += ";" + key + "=" + value;
    return !value.empty();
  };
  if (!append("data source", firstConnectValue({"data source", "dsn"}, text))) {
    append("driver", DBGetConnectValue("driver", text));
    append("server", DBGetConnectValue("server", text));
  }
  const std::string provider = DBGetConnectValue("provider", text);
  append("data provider", isShapeProvider(provider) ? DBGetConnectValue("data provider", text) : provider);
  return descriptor;
}

// The keys are "PWD" and "Password", also behind a qualifier as in "Jet OLEDB:Database Password".
bool isPasswordKey(std::string_view key) {
  key = key.substr(0, key.find_last_not_of(" \t\r\n") + 1);
  key.remove_prefix(key.find_last_of(" \t\r\n:") + 1);
  return equalNames(key, "pwd") || equalNames(key, "password");
}

template <class Test>
std::string withoutConnectEntries(std::string_view text, const Test& isKeyToDrop) {
  std::string kept;
  bool insideQuotes = false;  // A quoted value may be a connection text of its own.
  while (!text.empty()) {
    const size_t mark = std::min(text.find_first_of("=;\""), text.size() - 1);
    if (text[mark] == '=' && isKeyToDrop(text.substr(0, mark))) {
      text.remove_prefix(endOfConnectValue(text, mark + 1, insideQuotes));
      if (text.starts_with(';'))
        text.remove_prefix(1);
      else if (kept.ends_with(';'))
        kept.pop_back();
      continue;
    }
    if (text[mark] == '"') insideQuotes = !insideQuotes;
    kept += text.substr(0, mark + 1);
    text.remove_prefix(mark + 1);
  }
  return kept;
}

}  // namespace

std::string_view DBWithoutOuterSpace(std::string_view text) {
  constexpr std::string_view kWhiteSpace = " \t\r\n\v\f";
  text = text.substr(0, text.find_last_not_of(kWhiteSpace) + 1);
  return text.substr(std::min(text.find_first_not_of(kWhiteSpace), text.size()));
}

std::optional<DBConnectValue> DBFindConnectValue(std::string_view key, std::string_view text) {
  for (size_t start = 0; start < text.size(); ++start) {
    if (start > 0 && text[start - 1] != ';' && text[start - 1] != '"') continue;
    if (!equalNames(text.substr(start, key.size()), key)) continue;
    const size_t equalSign = text.find_first_not_of(' ', start + key.size());
    if (equalSign == text.npos || text[equalSign] != '=') continue;

    std::string_view value = text.substr(equalSign + 1);
    if (const size_t end = value.find(';'); end != value.npos)
      value = value.substr(0, end);
    else if (value.ends_with('"'))
      value.remove_suffix(1);
    return DBConnectValue{std::string(value), start};
  }
  return {};
}

std::string DBGetConnectValue(std::string_view key, std::string_view text) {
  return DBFindConnectValue(key, text).value_or(DBConnectValue()).value;
}

std::string DBEffectiveConnectValue(std::string_view key, std::string_view text) {
  const std::string_view effective = effectiveConnectValue(key, text);
  const auto inside = effective.starts_with('{') ? insideOfConnectValue(effective) : std::nullopt;
  return inside.value_or(std::string(effective));
}

std::string DBWithoutPassword(std::string_view text) {
  return withoutConnectEntries(text, isPasswordKey);
}

std::string DBWithoutConnectKeys(std::string_view text, std::initializer_list<std::string_view> keys) {
  return withoutConnectEntries(text, [&](std::string_view found) {
    return std::ranges::any_of(
        keys, [&](std::string_view key) { return equalNames(DBWithoutOuterSpace(found), key); });
  });
}

DBConnectParts DBParseOleDbConnectString(std::string_view text) {
  DBConnectParts parts = {.source = firstConnectValue({"data source", "dsn", "server"}, text),
                          .database = firstConnectValue({"database", "dbq", "db"}, text),
                          .userId = firstConnectValue({"user id", "uid"}, text),
                          .password = firstConnectValue({"password", "pwd"}, text)};
  for (std::string* part : {&parts.source, &parts.database, &parts.userId})
    *part = DBWithoutOuterSpace(*part);
  if (parts.source.empty()) parts.source = "unknown";
  return parts;
}

DBBuiltConnection DBBuildOleDbConnectString(std::string_view text, DBConnectForm form) {
  DBBuiltConnection built = {DBParseOleDbConnectString(text), std::string(text)};
  if (form == DBConnectForm::Shaped)
    built.text = shapedConnection(text);
  else
    built.source = connectionDescriptor(text);
  return built;
}

}  // namespace vr

// Connection texts of the form "key=value;key=value". Keys ignore letter case. A key stands at the start of
// the text, or right behind a ";" or a double quote.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace vr {

std::string_view DBWithoutOuterSpace(std::string_view);

struct DBConnectValue {
  std::string value;       // as it stands, but for a double quote that ends the whole text
  size_t keyPosition = 0;  // in bytes
};
// The first entry with this key; nothing when there is none.
std::optional<DBConnectValue> DBFindConnectValue(std::string_view key, std::string_view text);
// The value of the first entry with this key; empty when there is none.
std::string DBGetConnectValue(std::string_view key, std::string_view text);

// The value that a driver goes by: the last one that is not empty. White space around key and value, and
// braces around the value, do not count; within these, a doubled closing one stands for one.
std::string DBEffectiveConnectValue(std::string_view key, std::string_view text);

// The text without its entries for passwords, whose values may stand in braces or quotes.
std::string DBWithoutPassword(std::string_view text);
// The text without the entries that have these keys.
std::string DBWithoutConnectKeys(std::string_view text, std::initializer_list<std::string_view> keys);

struct DBConnectParts {
  std::string source, database, userId, password;
};
// What the text says of a log-on. The source is "unknown" when it names none.
DBConnectParts DBParseOleDbConnectString(std::string_view text);

// The first is for a driver that takes no connect text, and so learns the connection from the server's name.
enum class DBConnectForm {
  Descriptor,  // The source becomes a description of the connection, and the text stays.
  Shaped,      // The text is rewritten to pass through the data-shape provider.
};
struct DBBuiltConnection : DBConnectParts {
  std::string text;
};
DBBuiltConnection DBBuildOleDbConnectString(std::string_view text, DBConnectForm);

}  // namespace vr

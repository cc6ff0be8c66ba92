/*
 * Turns what a user logs on with into the settings of a connection, and keeps named settings in
 * the registry. One table ties the name of each key to its member of DataSource, and reading,
 * writing and connect texts go through it. resolveDataSource lays its sources over each other: the
 * registered one or a bare SQLite one, then the log-on's database, then the connect text, so that
 * the later one wins.
 */
#include "plugins/database/common/sql/data_source.h"

#include <algorithm>
#include <optional>

#include "framework/app/message.h"
#include "framework/base/text.h"
#include "platform/system/registry.h"
#include "plugins/database/common/cells/cell.h"
#include "plugins/database/common/cells/failure.h"
#include "text_ids.h"

namespace vr::sql {
namespace {

constexpr uint32_t kUnreadableLine = 50324;  // a text in res/strings
constexpr char kDataSourcesKey[] = "Software\\ODBC\\ODBC.INI";
// The order matters: registeredDataSource stops at the first root that has the key, and
// dataSourceNames keeps the first spelling of a name.
constexpr RegistryRoot kDataSourceRoots[] = {HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE};

struct DataSourceKey {
  const char* name;
  std::string DataSource::*value;
};
// User and password have no row, so they are neither stored nor taken from a connect text.
constexpr DataSourceKey kDataSourceKeys[] = {
    {"Driver", &DataSource::driver}, {"Database", &DataSource::database}, {"Server", &DataSource::server},
    {"Port", &DataSource::port},     {"SSLMode", &DataSource::sslMode},
};

// Whether an unreadable line may have been meant for one of these keys. SSLMode counts anywhere in it: where
// the end of a line is missing, it stands behind another value.
bool namesDataSourceKey(std::string_view line) {
  // Only SSLMODE is sought behind the "=", so "Description=server room" does not count. Without a
  // "=" the whole line is the name.
  const std::string text = upperText(line), name = text.substr(0, text.find('='));
  return text.find("SSLMODE") != text.npos ||
         std::ranges::any_of(kDataSourceKeys, [&](const DataSourceKey& key) {
           return name.find(upperText(key.name)) != name.npos;
         });
}

std::optional<DataSource> registeredDataSource(const std::string& name) {
  // A backslash would lead to another key of the registry.
  if (name.empty() || name.find('\\') != name.npos) return {};
  const std::string key = std::string(kDataSourcesKey) + '\\' + name;
  for (const RegistryRoot root : kDataSourceRoots) {
    // The first key found settles it: values that it lacks are not filled in from the other root.
    if (!registryKeyExists(root, key)) continue;
    // Such a line may have asked for encryption, without which the password would be sent in the open.
    for (const std::string& line : unreadableLines(root, key))
      if (namesDataSourceKey(line))
        throw cells::Failure(DriverCode::SessionNotOpened, kUnreadableLine, {name, line});
    DataSource source;
    for (const auto& [valueName, value] : kDataSourceKeys) {
      // A port stored as the number 5433 becomes the text "5433".
      const auto number = registryNumber(root, key, valueName);
      source.*value = number ? std::to_string(*number) : registryText(root, key, valueName).value_or("");
    }
    return source;
  }
  return {};
}

// Takes a value and the ";" behind it from the front of the text.
std::string takeConnectValue(std::string_view& text) {
  text = cells::withoutBlanks(text);
  std::string value;
  size_t end = 0;
  if (text.starts_with('{')) {
    // From "{a;b}}c};Port=1" this takes "a;b}c" and leaves "Port=1". Without a closing brace the
    // value runs to the end of the text.
    for (end = 1; end < text.size(); ++end) {
      // A doubled brace stands for one, a single one ends the value.
      if (text[end] == '}' && !text.substr(++end).starts_with('}')) break;
      value += text[end];
    }
  } else {
    value = cells::withoutBlanks(text.substr(0, text.find(';')));
  }
  end = text.find(';', end);
  text.remove_prefix(end == text.npos ? text.size() : end + 1);
  return value;
}

void applyConnectText(std::string_view text, DataSource& source) {
  // A piece without "=" is passed over. An empty value leaves the earlier one standing, and of two
  // equal names the later wins.
  for (size_t end; (end = text.find_first_of("=;")) != text.npos;) {
    const std::string name = lowerText(cells::withoutBlanks(text.substr(0, end)));
    const bool hasValue = text[end] == '=';
    text.remove_prefix(end + 1);
    const std::string value = hasValue ? takeConnectValue(text) : "";
    for (const DataSourceKey& key : kDataSourceKeys)
      if (!value.empty() && name == lowerText(key.name)) source.*key.value = value;
  }
}

}  // namespace

bool DataSource::hasDriver(const char* name) const {
  return equalInAnyCase(driver, name);
}

DataSource resolveDataSource(const LogOn& logOn) {
  const auto registered = registeredDataSource(logOn.server);
  DataSource source = registered.value_or(DataSource{.driver = kSqliteDriver});
  if (registered && !logOn.database.empty()) source.database = logOn.database;
  applyConnectText(logOn.connectText, source);
  // This waits for the connect text, which may have named another driver or the database itself.
  if (!registered && source.database.empty())
    source.database = source.hasDriver(kSqliteDriver) ? logOn.server : logOn.database;
  source.user = logOn.user;
  source.password = logOn.password;
  return source;
}

std::string usualDatabase(const LogOn& logOn) {
  DataSource source = registeredDataSource(logOn.server).value_or(DataSource());
  applyConnectText(logOn.connectText, source);
  return source.database;
}

void registerDataSource(const std::string& name, const DataSource& source) {
  const std::string key = std::string(kDataSourcesKey) + '\\' + name;
  RegistryChange change(HKEY_CURRENT_USER);
  // Without this, a value that is now empty would survive from the old data source.
  change.removeKey(key);
  for (const auto& [valueName, value] : kDataSourceKeys)
    if (!(source.*value).empty()) change.set(key, valueName, source.*value);
  change.commit();
}

std::vector<std::string> dataSourceNames() {
  std::vector<std::string> names;
  for (const RegistryRoot root : kDataSourceRoots)
    std::ranges::move(registryKeys(root, kDataSourcesKey), std::back_inserter(names));
  // Equal names must be neighbours for std::unique. As the sort is stable, the user's "Sales"
  // stays and the machine's "SALES" goes.
  std::ranges::stable_sort(names, {}, lowerText);
  names.erase(std::unique(names.begin(), names.end(), equalInAnyCase), names.end());
  return names;
}

std::string sqliteFileFilter() {
  return resourceText(textId::sqliteFiles) + "|" + resourceText(textId::sqlitePatterns) + "|" +
         resourceText(textId::allFiles) + "|*||";
}

}  // namespace vr::sql

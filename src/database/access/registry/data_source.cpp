#include "database/access/registry/data_source.h"

#include "platform/system/registry.h"

namespace vr {

std::optional<std::string> DBDataSourceValue(const std::string& name, std::string_view valueName) {
  if (name.empty() || name.find('\\') != name.npos) return {};  // Either would lead to another key.
  const std::string key = "Software\\ODBC\\ODBC.INI\\" + name;
  for (const RegistryRoot root : {HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE})
    if (registryKeyExists(root, key)) return registryText(root, key, valueName).value_or("");
  return {};
}

}  // namespace vr

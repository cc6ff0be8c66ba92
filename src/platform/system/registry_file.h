// The registry's text file. People may edit it.
//
//   # a comment                            or behind ";"
//   [HKEY_CURRENT_USER\Software\Vantrel]   a key; the values up to the next one are in it
//   "Name" = "text"                        with \\ \" \n \r \t \x7F; "" in place of the name is the key's own
//   "Path" = expand "%HOME%/reports"
//   "Count" = 12                           0 to 4294967295, also 0x0C
//   "Picture" = bytes 00 FF 7A
//   "Recent" = list "one" "two"
//
// A line that cannot be read is reported and written back as it was; so is all that follows a key that cannot
// be read.
#pragma once
#include <map>

#include "platform/system/registry.h"

namespace vr {

struct RegistryEntry {
  std::string name;
  std::optional<RegistryValue> value;
  std::string line;  // without a value: a comment, or what could not be read
};
bool isComment(std::string_view line);

struct RegistryKey {
  std::string path;  // as it was first written
  std::vector<RegistryEntry> entries;
  RegistryEntry* find(std::string_view name);
  const RegistryEntry* find(std::string_view name) const {
    return const_cast<RegistryKey*>(this)->find(name);
  }
};
struct RegistryTree {
  std::map<std::string, RegistryKey, std::less<>>
      keys;  // by path in lower case; "" holds what stands before all keys

  const RegistryKey* find(std::string_view path) const;
  RegistryKey& make(std::string_view path);  // with the keys that it lies in
};

RegistryTree readRegistry(std::string_view text, const std::string& path, std::vector<std::string>& faults);
std::string writeRegistry(const RegistryTree&);

}  // namespace vr

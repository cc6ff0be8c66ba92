// Settings by key and name. Keys are paths such as "Software\\Vantrel"; they and names ignore ASCII letter
// case.
//
//   HKEY_CURRENT_USER    the user's file: registry.txt in vantrel-reports below the XDG configuration folder
//   HKEY_CLASSES_ROOT    the same file, and below it HKEY_LOCAL_MACHINE\SOFTWARE\Classes, which is only read
//   HKEY_LOCAL_MACHINE   /etc/xdg/vantrel-reports/registry.txt, for all users
//
// What reads never fails: a missing or unreadable file has no values. What writes throws CFileException.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace vr {

enum RegistryRoot : uint8_t { HKEY_CLASSES_ROOT, HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE };
struct ExpandableText {  // %NAME% stands for an environment variable
  std::string text;
  bool operator==(const ExpandableText&) const = default;
};
using RegistryValue =
    std::variant<std::string, uint32_t, std::vector<uint8_t>, std::vector<std::string>, ExpandableText>;

std::optional<RegistryValue> registryValue(RegistryRoot, std::string_view key, std::string_view name);
// Expandable texts come expanded.
std::optional<std::string> registryText(RegistryRoot, std::string_view key, std::string_view name);
std::optional<uint32_t> registryNumber(RegistryRoot, std::string_view key, std::string_view name);
bool registryKeyExists(RegistryRoot, std::string_view key);
std::vector<std::string> registryKeys(RegistryRoot, std::string_view key);    // the names of the keys in it
std::vector<std::string> registryValues(RegistryRoot, std::string_view key);  // the names of its values

// Changes that happen together or not at all. Nobody else changes the file meanwhile, so what is read here
// still holds at the commit. Each commit writes the file once: many changes belong in one. Changes that the
// same thread makes within it, also through the functions below, become part of it.
class RegistryChange {
 public:
  explicit RegistryChange(RegistryRoot);  // waits for other changes, 10 seconds at most
  ~RegistryChange();                      // without commit() nothing has happened
  RegistryChange(const RegistryChange&) = delete;
  std::optional<RegistryValue> value(std::string_view key, std::string_view name) const;
  void set(std::string_view key, std::string_view name, RegistryValue);  // makes the key
  void makeKey(std::string_view key);
  bool removeValue(std::string_view key, std::string_view name);  // Answers false if there was no such value.
  bool removeKey(std::string_view key);                           // with all keys in it
  void commit();                                                  // ends it

 private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
};
void setRegistryValue(RegistryRoot, std::string_view key, std::string_view name, RegistryValue);
bool removeRegistryValue(RegistryRoot, std::string_view key, std::string_view name);
bool removeRegistryKey(RegistryRoot, std::string_view key);

// What could not be read: "file:line: what is wrong". Such lines stay in the file as they are.
std::vector<std::string> registryFaults();
std::vector<std::string> unreadableLines(RegistryRoot, std::string_view key);  // those below the key
std::string expandEnvironment(std::string_view text);                          // an unknown %NAME% stays

// For tests and hosts with settings of their own. An empty path is the usual place.
void useRegistryFiles(const std::string& user, const std::string& machine);

}  // namespace vr

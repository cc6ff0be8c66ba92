// One key of the registry, with its texts and numbers. Nothing throws: a failure is an empty text, false, or
// a walk that has ended. Only the machine's owner can write below HKEY_LOCAL_MACHINE.
#pragma once
#include <vector>

#include "mxlib/text/string.h"
#include "platform/system/registry.h"

namespace vr {

inline constexpr char kMakerKey[] = "Software\\Brenlow Software\\";

class SRegistryKey {
 public:
  // The parent path ends with a backslash; the sub path must not.
  SRegistryKey(const SString& subPath, const SString& parentPath, RegistryRoot root = HKEY_LOCAL_MACHINE)
      : m_subKey(parentPath + subPath), root_(root) {}

  bool Exists() const;
  // A number reads as its decimal text. Values of other types read as empty, expandable texts too.
  SString GetString(const SString& name) const;
  // Getting with a default stores the default where the value reads as empty, and answers what is stored
  // then.
  SString GetString(const SString& name, const SString& defaultValue) const;
  SString GetString(const SString& name, uint32_t defaultValue) const;
  // Setting makes the key if it is missing.
  bool SetString(const SString& name, const SString& text) const { return set(name, text.native()); }
  bool SetNumber(const SString& name, uint32_t number) const { return set(name, number); }

 private:
  friend class SRegistrySubkeyIterator;
  friend class SRegistryValueIterator;
  const std::string& path() const;
  bool set(const SString& name, RegistryValue) const;

  SString m_subKey;
  RegistryRoot root_;
};

// Walks names as they were when the walk began. It stands on the first at once.
class SRegistryWalk {
 public:
  bool IsAtEnd() const { return index_ >= names_.size(); }
  bool Next();  // Answers false at the end.
  SString GetName() const { return IsAtEnd() ? SString() : SString(names_[index_]); }

 protected:
  explicit SRegistryWalk(std::vector<std::string> names) : names_(std::move(names)) {}

 private:
  std::vector<std::string> names_;
  size_t index_ = 0;
};

class SRegistrySubkeyIterator : public SRegistryWalk {
 public:
  explicit SRegistrySubkeyIterator(const SRegistryKey& key)
      : SRegistryWalk(registryKeys(key.root_, key.path())) {}
};

class SRegistryValueIterator : public SRegistryWalk {
 public:
  explicit SRegistryValueIterator(const SRegistryKey& key)
      : SRegistryWalk(registryValues(key.root_, key.path())), key_(key) {}
  SString GetData() const;  // Empty for all but plain texts.

 private:
  SRegistryKey key_;
};

}  // namespace vr

#include "mxlib/system/registry_key.h"

#include "mxlib/log/assertion.h"
#include "mxlib/text/string_conv.h"
#include "platform/base/error.h"

namespace vr {

static SString plainTextOf(const std::optional<RegistryValue>& value) {
  auto* text = value ? std::get_if<std::string>(&*value) : nullptr;
  return text ? SString(*text) : SString();
}

const std::string& SRegistryKey::path() const {
  SAssert(!m_subKey.native().ends_with('\\'), R"(m_subKey.getAt ( m_subKey.getNChars () - 1 ) != '\\')",
          "Win95 doesn't like opening \\ ending reg keys");
  return m_subKey.native();
}

bool SRegistryKey::Exists() const {
  return registryKeyExists(root_, path());
}

SString SRegistryKey::GetString(const SString& name) const {
  auto value = registryValue(root_, path(), name.native());
  auto* number = value ? std::get_if<uint32_t>(&*value) : nullptr;
  return number ? SStringConv::ToString(*number) : plainTextOf(value);
}

SString SRegistryKey::GetString(const SString& name, const SString& defaultValue) const {
  SString text = GetString(name);
  if (!text.isEmpty() || defaultValue.isEmpty() || !SetString(name, defaultValue)) return text;
  text = GetString(name);
  SAssert(text == defaultValue, "defaultValue == retval");
  return text;
}

SString SRegistryKey::GetString(const SString& name, uint32_t defaultValue) const {
  SString text = GetString(name);
  if (!text.isEmpty() || !SetNumber(name, defaultValue)) return text;
  text = GetString(name);
  SAssert(text == SStringConv::ToString(defaultValue), "retval == SStringConv::ToString(defaultValue)");
  return text;
}

bool SRegistryKey::set(const SString& name, RegistryValue value) const {
  try {
    setRegistryValue(root_, path(), name.native(), std::move(value));
    return true;
  } catch (const CFileException&) {
    return false;
  }
}

bool SRegistryWalk::Next() {
  if (!IsAtEnd()) ++index_;
  return !IsAtEnd();
}

SString SRegistryValueIterator::GetData() const {
  return IsAtEnd() ? SString() : plainTextOf(registryValue(key_.root_, key_.path(), GetName().native()));
}

}  // namespace vr

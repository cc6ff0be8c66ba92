#include "database/sources/host_description.h"

#include <charconv>

#include "framework/base/error.h"

namespace vr {

DictHostObject::Value HostProperties::fetch(std::string_view name) {
  std::optional<DictHostObject::Value> value;
  if (!failed_) value = object_.GetProperty(name);
  failed_ = !value;
  return value.value_or(std::monostate());
}

template <class T>
T HostProperties::take(DictHostObject::Value value) {
  if (T* wanted = std::get_if<T>(&value)) return std::move(*wanted);
  failed_ = true;
  return {};
}

std::string HostProperties::Text(std::string_view name) {
  DictHostObject::Value value = fetch(name);
  return std::holds_alternative<std::monostate>(value) ? "" : take<std::string>(std::move(value));
}

uint32_t HostProperties::Number(std::string_view name) {
  DictHostObject::Value value = fetch(name);
  if (std::holds_alternative<std::monostate>(value)) return 0;
  const std::string* text = std::get_if<std::string>(&value);
  if (!text) return uint32_t(take<int32_t>(std::move(value)));
  int32_t number = 0;  // A text that is no number counts as 0.
  const size_t start = std::min(text->find_first_not_of(" \t+"), text->size());
  std::from_chars(text->data() + start, text->data() + text->size(), number);
  return uint32_t(number);
}

std::string HostProperties::RequiredText(std::string_view name) {
  return take<std::string>(fetch(name));
}

std::vector<std::string> HostProperties::RequiredTexts(std::string_view name) {
  return take<std::vector<std::string>>(fetch(name));
}

DictHostObject::Items HostProperties::Items(std::string_view collection) {
  std::optional<DictHostObject::Items> items;
  if (!failed_) items = object_.GetItems(collection);
  failed_ = !items || std::ranges::any_of(*items, std::logical_not());
  return failed_ ? DictHostObject::Items() : std::move(*items);
}

ErrorCode HostProperties::Result() const {
  return failed_ ? QMSetError(error::dictionaryIntegrityError) : ErrorCode{};
}

}  // namespace vr

/*
 * Keeps the properties of a node as a short list of keys and values, and turns them into one text
 * and back. GetText writes them as key=value with ";" between, and FromText reads that form again.
 * The keys are texts from the resources, so both directions must run with the same resources.
 */
#include "designer/database/explorer/properties.h"

#include <algorithm>

#include "framework/app/message.h"

namespace vr {
namespace {

// The keys that FromText recognizes. A property left out here would be written by GetText but
// dropped on reading.
constexpr ExplorerProperty kProperties[] = {
    ExplorerProperty::DriverName, ExplorerProperty::Directory,  ExplorerProperty::SourceType,
    ExplorerProperty::TableType,  ExplorerProperty::Server,     ExplorerProperty::Database,
    ExplorerProperty::UserName,   ExplorerProperty::ServerType, ExplorerProperty::TableName,
    ExplorerProperty::AliasName,
};

std::string keyText(ExplorerProperty key) {
  return resourceText(uint32_t(key));
}

// The value at the beginning of the text, which loses it with its ";".
std::string takePropertyValue(std::string_view& rest) {
  const bool isQuoted = rest.starts_with('"');
  // A quoted value ends at a quote followed by ";", so it may contain ";" itself: "a;b";Server=x
  // yields a;b and leaves Server=x.
  size_t end = isQuoted ? rest.find("\";", 1) : rest.find(';');
  if (isQuoted && end != rest.npos) ++end;
  std::string_view value = rest.substr(0, end);
  // Without a ";" the value is the whole rest. Adding 1 to npos would give 0, and the text would
  // never be used up.
  rest.remove_prefix(end == rest.npos ? rest.size() : end + 1);
  if (isQuoted) value.remove_prefix(1);
  if (isQuoted && value.ends_with('"')) value.remove_suffix(1);
  return std::string(value);
}

}  // namespace

const std::string* ExplorerProperties::Find(ExplorerProperty key) const {
  const auto entry = std::ranges::find(entries_, key, &Entry::first);
  return entry == entries_.end() ? nullptr : &entry->second;
}

void ExplorerProperties::Set(ExplorerProperty key, std::string value) {
  const auto entry = std::ranges::find(entries_, key, &Entry::first);
  if (entry == entries_.end())
    entries_.push_back({key, std::move(value)});
  else
    entry->second = std::move(value);
}

void ExplorerProperties::Remove(ExplorerProperty key) {
  std::erase_if(entries_, [key](const auto& entry) { return entry.first == key; });
}

// Keys that are present keep their values, even empty ones.
void ExplorerProperties::Inherit(const ExplorerProperties& others) {
  for (const auto& [key, value] : others.entries_)
    if (!Find(key)) entries_.push_back({key, value});
}

std::string ExplorerProperties::GetText() const {
  std::string text;
  for (const auto& [key, value] : entries_) {
    if (!text.empty()) text += ';';
    const char* const quote = value.find_first_of(";=\"") == value.npos ? "" : "\"";
    text.append(keyText(key)).append("=").append(quote).append(value).append(quote);
  }
  return text;
}

ExplorerProperties ExplorerProperties::FromText(std::string_view rest) {
  ExplorerProperties properties;
  while (!rest.empty()) {
    // A remainder without "=" ends the reading, and what was read before it is kept.
    const size_t equals = rest.find('=');
    if (equals == rest.npos) break;
    const std::string_view key = rest.substr(0, equals);
    rest.remove_prefix(equals + 1);
    // Taken even when the key is unknown, so that the next key is found. Of a repeated key the
    // first value counts.
    std::string value = takePropertyValue(rest);
    for (const ExplorerProperty known : kProperties)
      if (key == keyText(known) && !properties.Find(known)) properties.Set(known, std::move(value));
  }
  return properties;
}

}  // namespace vr

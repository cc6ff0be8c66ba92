#include "platform/com/live_objects.h"

#include <charconv>
#include <map>
#include <mutex>

namespace vr {
namespace {

constexpr std::string_view kPrefix = "0x";

struct LiveObjectTable {
  std::mutex lock;
  std::map<uint32_t, ComPtr<IUnknown>> objects;
  uint32_t last = 0;
};

LiveObjectTable& liveObjects() {
  static LiveObjectTable table;
  return table;
}

}  // namespace

LiveObject::LiveObject(IUnknown& object) {
  LiveObjectTable& table = liveObjects();
  const std::lock_guard locked(table.lock);
  number_ = ++table.last;
  table.objects.emplace(number_, ComPtr<IUnknown>(&object));
}

LiveObject::~LiveObject() {
  ComPtr<IUnknown> released;  // after the lock: letting go may end other objects
  LiveObjectTable& table = liveObjects();
  const std::lock_guard locked(table.lock);
  const auto found = table.objects.find(number_);
  released = std::move(found->second);
  table.objects.erase(found);
}

std::string LiveObject::GetName() const {
  char digits[8];
  const auto end = std::to_chars(std::begin(digits), std::end(digits), number_, 16).ptr;
  return std::string(kPrefix).append(digits, end);
}

ComPtr<IUnknown> LiveObject::Find(std::string_view name) {
  uint32_t number = 0;
  if (!name.starts_with(kPrefix)) return {};
  name.remove_prefix(kPrefix.size());
  const auto [end, error] = std::from_chars(name.data(), name.data() + name.size(), number, 16);
  return error == std::errc() && end == name.data() + name.size() ? Find(number) : ComPtr<IUnknown>();
}

ComPtr<IUnknown> LiveObject::Find(uint32_t number) {
  LiveObjectTable& table = liveObjects();
  const std::lock_guard locked(table.lock);
  const auto found = table.objects.find(number);
  return found == table.objects.end() ? ComPtr<IUnknown>() : found->second;
}

}  // namespace vr

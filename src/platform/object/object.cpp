#include "platform/object/object.h"

#include <mutex>
#include <shared_mutex>
#include <typeindex>

namespace vr {
namespace {

struct Rows {
  std::shared_mutex changing;  // a host may load another library with classes while files are read
  std::unordered_map<std::string_view, const ArchivedClass*> byName;
  std::unordered_map<std::type_index, const ArchivedClass*> byType;
};
Rows& rows() {
  static Rows* all = new Rows;  // never destroyed: somebody may ask while the program ends
  return *all;
}

}  // namespace

void registerArchivedClasses(std::span<const ArchivedClass> table) {
  std::unique_lock lock(rows().changing);
  for (auto& row : table) {
    rows().byName.emplace(row.name, &row);
    rows().byType.emplace(*row.type, &row);
  }
}

const ArchivedClass* findArchivedClass(std::string_view name) {
  std::shared_lock lock(rows().changing);
  auto found = rows().byName.find(name);
  return found == rows().byName.end() ? nullptr : found->second;
}

const ArchivedClass* findArchivedClass(const CObject& object) {
  std::shared_lock lock(rows().changing);
  auto found = rows().byType.find(typeid(object));
  return found == rows().byType.end() ? nullptr : found->second;
}

}  // namespace vr

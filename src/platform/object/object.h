// The base of objects that an archive stores (archive.h), and the list of their classes by the names that
// files have for them.
#pragma once
#include <span>
#include <string_view>
#include <typeinfo>

#include "platform/base/error.h"

namespace vr {

class CArchive;
class CObject {
 public:
  virtual ~CObject() = default;
  virtual void Serialize(CArchive&) {}
};

// One row for each class that a stored file names. Type tests are dynamic_cast; other classes need no row.
struct ArchivedClass {
  std::string_view name;
  uint16_t schema;  // Objects with another one are refused.
  const std::type_info* type;
  CObject* (*create)();
};
template <class T>
constexpr ArchivedClass archived(std::string_view name, uint16_t schema = 0) {
  return {name, schema, &typeid(T), []() -> CObject* {
            return new T;
          }};
}
// Called with each folder's table at start, not by static objects.
void registerArchivedClasses(std::span<const ArchivedClass>);
const ArchivedClass* findArchivedClass(std::string_view name);
const ArchivedClass* findArchivedClass(const CObject&);

}  // namespace vr

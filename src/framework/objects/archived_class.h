// Objects that store their class and then their fields, as on the clipboard. Anybody can put a block there,
// so the class that it names is not taken on trust.
#pragma once
#include "framework/objects/archive.h"

namespace vr {

// Reads what QMArchive::WriteClass wrote and makes a new, empty object of that class. One that is not derived
// from T answers error::notSupported. After a failure the object is null.
template <class T>
ErrorCode CreateArchived(QMArchive& archive, std::unique_ptr<T>& object) {
  object = nullptr;
  const ArchivedClass* row = nullptr;
  if (auto e = archive.ReadClass(row)) return e;
  return guarded([&]() -> ErrorCode {
    std::unique_ptr<CObject> made(row->create());
    if (!dynamic_cast<T*>(made.get())) return QMSetError(error::notSupported);
    object.reset(dynamic_cast<T*>(made.release()));
    return 0;
  });
}

// Writes the class of the object. One that is not registered answers error::notSupported.
inline ErrorCode WriteClassOf(QMArchive& archive, const CObject& object) {
  const ArchivedClass* row = findArchivedClass(object);
  return row ? archive.WriteClass(*row) : QMSetError(error::notSupported);
}

}  // namespace vr

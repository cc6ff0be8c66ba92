// The two bases of all data values. They know no fields.
#include "engine/data_value.h"
#include "framework/archive.h"

namespace vr {
namespace {

// Stores nothing but version words: each of the two bases first lets its own base serialize and
// then adds or checks 1280, so a value begins with two of them.
constexpr uint16_t kArchiveVersion = 1280;

ErrorCode serializeVersion(QMArchive& archive) {
  return archive.IsStoring() ? archive.WriteWord(kArchiveVersion) : archive.ReadVersion({kArchiveVersion});
}

}  // namespace

ErrorCode DSDataValueBase::SerializeEx(QMArchive& archive) {
  if (auto e = QMObject::SerializeEx(archive)) return e;
  return serializeVersion(archive);
}

ErrorCode DSDataValue::GetValuePtr(const void*& bytes) const {
  bytes = nullptr;
  return 0;
}

// The count goes into a local because no member may be touched once the object has deleted itself.
uint32_t DSDataValue::Release() const {
  const uint32_t left = --references_;
  if (!left) delete this;
  return left;
}

ErrorCode DSDataValue::SerializeEx(QMArchive& archive) {
  if (auto e = DSDataValueBase::SerializeEx(archive)) return e;
  return serializeVersion(archive);
}

}  // namespace vr

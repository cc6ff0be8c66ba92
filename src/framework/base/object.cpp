#include "framework/base/object.h"

#include "framework/base/error.h"
#include "framework/objects/archive.h"

namespace vr {

void QMObject::Serialize(CArchive& archive) {
  QMThrowError(SerializeEx(static_cast<QMArchive&>(archive)));
}

struct QMObjectWithDependencies::Dependents {
  std::vector<QMObject*> objects;
  // For each notification under way: how many objects, from the first on, still wait for it.
  std::vector<size_t> untold;
};

QMObjectWithDependencies::~QMObjectWithDependencies() {
  if (!dependents_) return;
  dependents_->objects.clear();
  for (size_t& count : dependents_->untold) count = 0;
}

void QMObjectWithDependencies::AddDependent(QMObject* dependent) {
  if (!dependents_) dependents_ = std::make_shared<Dependents>();
  dependents_->objects.push_back(dependent);
}

// There may be thousands, and those that go soon were added last.
void QMObjectWithDependencies::RemoveDependent(QMObject* dependent) {
  if (!dependents_) return;
  auto& objects = dependents_->objects;
  const auto latest = std::find(objects.rbegin(), objects.rend(), dependent);
  if (latest == objects.rend()) return;
  const auto found = latest.base() - 1;
  for (size_t& count : dependents_->untold)
    if (size_t(found - objects.begin()) < count) --count;
  objects.erase(found);
}

void QMObjectWithDependencies::NotifyDependents(int32_t hint, intptr_t value) {
  if (!dependents_) return;
  struct Notification {
    std::shared_ptr<Dependents> list;  // stays when the source goes
    size_t depth = list->untold.size();
    size_t& untold() { return list->untold[depth]; }
    ~Notification() { list->untold.pop_back(); }
  } notification{dependents_};
  notification.list->untold.push_back(notification.list->objects.size());
  while (notification.untold()) {
    QMObject* next = notification.list->objects[--notification.untold()];
    next->OnDependencyChanged(this, hint, value);
  }
}

}  // namespace vr

#include "framework/base/object.h"

#include "framework/base/error.h"
#include "framework/objects/archive.h"

namespace vr {

void QMObject::Serialize(CArchive& archive) {
  QMThrowError(SerializeEx(static_cast<QMArchive&>(archive)));
}

// Objects also tell that they go where memory has run out. So a notification needs none.
struct QMObjectWithDependencies::Dependents {
  struct Notification {
    explicit Notification(std::shared_ptr<Dependents> told)
        : list(std::move(told)), untold(list->objects.size()), outer(std::exchange(list->latest, this)) {}
    ~Notification() { list->latest = outer; }

    const std::shared_ptr<Dependents> list;  // stays when the source goes
    size_t untold;                           // so many objects, from the first on, still wait for it
    Notification* const outer;               // It is under way too.
  };
  std::vector<QMObject*> objects;
  Notification* latest = nullptr;
};

QMObjectWithDependencies::~QMObjectWithDependencies() {
  if (!dependents_) return;
  dependents_->objects.clear();
  for (auto* each = dependents_->latest; each; each = each->outer) each->untold = 0;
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
  for (auto* each = dependents_->latest; each; each = each->outer)
    if (size_t(found - objects.begin()) < each->untold) --each->untold;
  objects.erase(found);
}

void QMObjectWithDependencies::NotifyDependents(int32_t hint, intptr_t value) {
  if (!dependents_) return;
  Dependents::Notification notification(dependents_);
  while (notification.untold) {
    QMObject* next = notification.list->objects[--notification.untold];
    next->OnDependencyChanged(this, hint, value);
  }
}

}  // namespace vr

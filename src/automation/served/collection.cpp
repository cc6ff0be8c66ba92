#include "automation/served/collection.h"

namespace vr {
namespace {

class ItemWalk : public QMCollection {
 public:
  explicit ItemWalk(CollectionBody& items) : QMCollection(&items), items_(items) {}

 protected:
  ComPtr<QMCollection> CreateClone() override { return ComPtr<QMCollection>(new ItemWalk(items_)); }
  // The walk counts items from 1. A count of -1 says that the object is gone.
  int32_t GetCount() override { return failed(items_.admits(Need::Object)) ? -1 : items_.itemCount(); }
  ComPtr<IDispatch> GetItem(int32_t index) override { return items_.itemAt(index - 1); }

 private:
  CollectionBody& items_;  // held as the parent
};

}  // namespace

Kept<QMCollection> CollectionBody::NewEnum() {
  return makeKept<ItemWalk>(*this);
}

}  // namespace vr

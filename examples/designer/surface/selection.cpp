/*
 * Keeps the selected objects in order and tells others when they change. Toggling and dropping
 * build a new list and hand it to set(), the one place that stores it, repaints and calls
 * onChange.
 */
#include "designer/surface/selection.h"

#include <algorithm>

#include "platform/com/safe_array.h"

using namespace vr;
using client::ReportObject;

void Selection::set(std::vector<ReportObject> objects) {
  // An empty object stands for none, so setting just that clears the selection.
  std::erase(objects, ReportObject());
  // Order counts here: the same objects in another order are a change.
  if (objects == objects_) return;
  const std::vector<ReportObject> before = std::exchange(objects_, std::move(objects));
  std::ranges::for_each(before, repaint_);
  std::ranges::for_each(objects_, repaint_);
  if (onChange) onChange();
}

void Selection::toggle(const ReportObject& object) {
  if (contains(object)) return drop(object);
  // Works on a copy, because set() compares with objects_ and would see no change otherwise.
  std::vector<ReportObject> objects = objects_;
  objects.push_back(object);
  set(std::move(objects));
}

void Selection::drop(const ReportObject& object) {
  std::vector<ReportObject> objects = objects_;
  std::erase(objects, object);
  set(std::move(objects));
}

bool Selection::contains(const ReportObject& object) const {
  return std::ranges::find(objects_, object) != objects_.end();
}

ReportObject Selection::only() const {
  return objects_.size() == 1 ? objects_[0] : ReportObject();
}

client::Value Selection::list() const {
  const SAFEARRAYBOUND bound{uint32_t(objects_.size()), 0};
  Variant array;
  array.parray = SafeArrayCreate(VT_DISPATCH, 1, &bound);
  if (!array.parray) throw std::bad_alloc();
  array.vt = VT_ARRAY | VT_DISPATCH;
  for (int32_t i = 0; i < int32_t(objects_.size()); ++i)
    client::check(SafeArrayPutElement(array.parray, &i, static_cast<IDispatch*>(objects_[size_t(i)].get())));
  return array;
}

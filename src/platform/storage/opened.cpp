/*
 * Tracks which objects are open below which, in a map from directory id to object that lies in the
 * parent. An object enters itself, and either leaves again or is cut off from above.
 */
#include "platform/storage/opened.h"

#include "platform/storage/storage_object.h"

namespace vr {

Opened::Opened(std::shared_ptr<Volume> volume, uint32_t mode)
    : volume_(std::move(volume)), id_(Directory::kRoot), mode_(mode) {}

Opened::Opened(StorageObject& parent, Directory::Id id, uint32_t mode)
    : volume_(parent.volume_), parent_(&parent), id_(id), mode_(mode) {}

void Opened::enter() {
  parent_->elements_.emplace(id_, this);
}

void Opened::leave() {
  if (!parent_) return;
  auto& siblings = parent_->elements_;
  auto [first, last] = siblings.equal_range(id_);
  // Clones have the same id, so the entry to erase is told by its address.
  siblings.erase(std::find_if(first, last, [&](auto& open) { return open.second == this; }));
}

void Opened::endElements() {
  while (!elements_.empty()) {
    Opened& element = *elements_.begin()->second;
    elements_.erase(elements_.begin());
    element.ended_ = true;
    // Without a parent, leave() later does nothing: the entry is already gone.
    element.parent_ = nullptr;
    elements_.merge(element.elements_);  // instead of going down, however deep they lie
  }
}

void Opened::endElement(Directory::Id id) {
  for (auto [first, last] = elements_.equal_range(id); first != last; first = elements_.erase(first)) {
    Opened& element = *first->second;
    element.endElements();
    element.ended_ = true;
    element.parent_ = nullptr;
  }
}

}  // namespace vr

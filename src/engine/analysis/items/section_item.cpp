/*
 * Ties a section to the formula items it shows by registering this object as a dependent of the
 * section and of each item. Whichever of them reports its deletion is dropped, so the destructor
 * unregisters only from those still held.
 */
#include "engine/analysis/items/section_item.h"

#include "report/bands/section.h"

namespace vr {

DSSectionAssociationItem::DSSectionAssociationItem(RDSection& section,
                                                   std::vector<DSFormulaAssociationItem*> items)
    : section_(&section), items_(std::move(items)) {
  section_->AddDependent(this);
  for (DSFormulaAssociationItem* item : items_) item->AddDependent(this);
}

DSSectionAssociationItem::~DSSectionAssociationItem() {
  if (section_) section_->RemoveDependent(this);
  for (DSFormulaAssociationItem* item : items_) item->RemoveDependent(this);
}

void DSSectionAssociationItem::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  changed_ = true;
  // Other hints only set the flag; the links stay as they are.
  if (hint != HintDeleted) return;
  if (source == section_) {
    section_->RemoveDependent(this);
    section_ = nullptr;
    return;
  }
  const auto item = std::ranges::find(items_, source);
  if (item == items_.end()) return;
  (*item)->RemoveDependent(this);
  items_.erase(item);
}

}  // namespace vr

// The print-time formulas that a section shows, in the order in which they are evaluated.
#pragma once
#include "engine/analysis/items/association_item.h"

namespace vr {

class RDSection;

class DSSectionAssociationItem : public QMAssociationItem {
 public:
  // The items belong to the analysis, and leave the list when they end.
  DSSectionAssociationItem(RDSection&, std::vector<DSFormulaAssociationItem*>);
  ~DSSectionAssociationItem() override;

  RDSection* GetSection() const { return section_; }  // null once it has gone
  const std::vector<DSFormulaAssociationItem*>& GetItems() const { return items_; }
  bool GetChanged() const { return changed_; }  // by any notice of the two; nothing but tests heeds it
  bool RefersTo(const void* section) const override { return section == section_; }
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

 private:
  RDSection* section_;
  std::vector<DSFormulaAssociationItem*> items_;
  bool changed_ = false;
};

}  // namespace vr

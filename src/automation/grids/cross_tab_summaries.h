// What a cross-tab summarises: each is one value in every cell.
#pragma once
#include "automation/served/collection.h"
#include "automation/served/field_argument.h"
#include "engine/grids/object/cross_tab_object.h"
#include "served/IObjectSummaryFieldDefinitions.h"

namespace vr {

class CMCrossTabSummaries : public Collection<CMCrossTabSummaries, IObjectSummaryFieldDefinitions> {
 public:
  explicit CMCrossTabSummaries(RDCrossTabObject& crossTab) : Collection(crossTab) {}

  int32_t Count() const { return int32_t(definition().GetSummaryCount()); }
  Result<RDFieldDefinition*> Item(int32_t index) const;
  // The sum of numbers, and how many there are of other values. error::invalidFieldName for a field that
  // cannot be summarised.
  Status Add(Ready, const FieldArgument&);
  Status Delete(Ready, int32_t index);

 private:
  RDCrossTabObject& crossTab() const { return about<RDCrossTabObject>(); }
  RDCrossTabDefinition& definition() const { return crossTab().GetDefinition(); }
};

}  // namespace vr

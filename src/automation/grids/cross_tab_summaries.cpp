#include "automation/grids/cross_tab_summaries.h"

#include "automation/grids/cross_tab_changes.h"
#include "engine/grids/cross_tab_description.h"
#include "report/fields/field_definition.h"

namespace vr {

Result<RDFieldDefinition*> CMCrossTabSummaries::Item(int32_t index) const {
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  return definition().GetSummaryField(size_t(index - 1));
}

Status CMCrossTabSummaries::Add(Ready, const FieldArgument& field) {
  if (!field->CanBeGrouped()) return QMSetError(error::invalidFieldName);
  RecordChange();
  if (auto e = definition().InsertSummarizedField(SIZE_MAX,
                                                  {field.get(), field->IsNumeric() ? vrSTSum : vrSTCount}))
    return e;
  crossTabChanged(crossTab());
  return {};
}

Status CMCrossTabSummaries::Delete(Ready, int32_t index) {
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  RecordChange();
  definition().RemoveSummary(size_t(index - 1));
  crossTabChanged(crossTab());
  return {};
}

}  // namespace vr

#include "automation/grids/cross_tab_summaries.h"

#include "automation/grids/cross_tab_changes.h"
#include "engine/grids/cross_tab_description.h"
#include "report/fields/field_definition.h"
#include "report/fields/summary_kinds.h"

namespace vr {

Result<RDFieldDefinition*> CMCrossTabSummaries::Item(int32_t index) const {
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  return definition().GetSummaryField(size_t(index - 1));
}

Status CMCrossTabSummaries::Add(Ready, const FieldArgument& field) {
  if (!field->CanBeGrouped()) return QMSetError(error::invalidFieldName);
  VCrossTabDescription shown;
  definition().Describe(shown);
  VCrossTabSummarizedField added(field.get(), usualSummaryOf(*field));
  // Equal summaries are one field, which would change its type for both. The parameter, which means nothing
  // to these types, keeps them apart.
  const auto isEqual = [&](const VCrossTabSummarizedField& other) {
    return other.field.get() == added.field.get() && other.operation == added.operation &&
           other.parameter == added.parameter;
  };
  while (std::ranges::any_of(shown.summaries, isEqual)) ++added.parameter;
  RecordChange();
  if (auto e = definition().InsertSummarizedField(/*place: the end*/ SIZE_MAX, added)) return e;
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

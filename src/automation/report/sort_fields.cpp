#include "automation/report/sort_fields.h"

#include "report/bands/areas.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/summary_field.h"

namespace vr {
namespace {

// Sort keys know no other order: the rest of the enumeration belongs to groups.
bool isSortDirection(VRSortDirection direction) {
  return direction == vrAscendingOrder || direction == vrDescendingOrder;
}

// Records are ordered before their memos and pictures are fetched, and before anything is printed. Groups are
// ordered by their own summaries. One of the whole report is the same for all of them.
Status checkSortField(const RDFieldDefinition& field, bool ofRecords) {
  if (ofRecords && (field.IsMemo() || field.IsBinary() || field.IsEvaluatedWhilePrintingRecords()))
    return E_INVALIDARG;
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
  const RDAreaPair* pair = summary ? summary->GetAreaPair() : nullptr;
  return ofRecords || (pair && pair->IsGroupPair()) ? Status() : QMSetError(error::invalidSummaryField);
}

}  // namespace

// ---- One key

Status RDSortFieldProxy::SetSortDirection(Ready, VRSortDirection direction) {
  if (!isSortDirection(direction)) return E_INVALIDARG;
  object().SetDirection(direction);
  changed();
  return {};
}

Status RDSortFieldProxy::SetField(Ready, const FieldArgument& field) {
  const auto& ofRecords = document()->GetReportDefinition()->GetRecordSortFields();
  if (auto s = checkSortField(
          *field,
          std::ranges::find(ofRecords, &object(), &std::unique_ptr<RDSortField>::get) != ofRecords.end()))
    return s;
  object().SetField(field.get());
  changed();
  return {};
}

void RDSortFieldProxy::changed() {
  RecordChange();
  document()->GetReportDefinition()->Changed(ChangeSortFields);
}

// ---- The list

const QMOwnerArray<RDSortField>& CMSortFields::list() const {
  const RDReportDefinition& report = *document()->GetReportDefinition();
  return kind_ == OfRecords ? report.GetRecordSortFields() : report.GetGroupSortFields();
}

int32_t CMSortFields::Count() const {
  return list().GetSize();
}

Result<RDSortField*> CMSortFields::Item(int32_t index) const {
  return itemOf(list(), index);
}

Status CMSortFields::Add(Ready, const FieldArgument& field, VRSortDirection direction) {
  if (!isSortDirection(direction)) return E_INVALIDARG;
  if (auto s = checkSortField(*field, kind_ == OfRecords)) return s;
  RDReportDefinition& report = *document()->GetReportDefinition();
  auto key = std::make_unique<RDSortField>(field.get(), direction);
  if (kind_ == OfRecords)
    report.SetRecordSortField(Count(), std::move(key));
  else
    report.SetGroupSortField(Count(), std::move(key));
  RecordChange();
  report.Notify(ChangeSortFields);  // The change of the list has marked the report as modified already.
  return {};
}

Status CMSortFields::Delete(Ready, int32_t index) {
  RDReportDefinition& report = *document()->GetReportDefinition();
  const bool deleted = kind_ == OfRecords ? report.RemoveRecordSortField(index - 1)
                                          : report.RemoveGroupSortField(index - 1, /*resetTopN=*/true);
  if (!deleted) return E_INVALIDARG;
  RecordChange();
  report.Notify(ChangeSortFields);
  return {};
}

}  // namespace vr

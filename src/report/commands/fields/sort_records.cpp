/*
 * Replaces the list of sort fields of a report, for its records or for its groups. The wanted list
 * is turned into snapshots of fields with their directions when the command is made, and set
 * builds new sort fields from such snapshots. Both commands share this path and differ only in
 * present and replace, which choose the list that is read and written.
 */
#include "report/commands/fields/sort_records.h"

#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {
namespace {

// Keeps the sorts in their given order. Each entry is added with its direction first, and its
// field is then described in place; a failure leaves the list incomplete, so it must not be used
// after an error.
ErrorCode keepSorts(const RDReportDefinition& report, const auto& sorts, std::vector<KeptSort>& kept) {
  kept.clear();
  for (const auto& sort : sorts)
    if (auto e = SnapshotField(report, *sort->GetField(),
                               kept.emplace_back(KeptSort{{}, sort->GetDirection()}).field))
      return e;
  return 0;
}

std::vector<KeptSort> keepNewSorts(const RDReportDocument& report,
                                   std::span<const RDSortField* const> sorts) {
  std::vector<KeptSort> kept;
  // An error becomes an exception, as this runs while a constructor initializes its base.
  QMThrowError(keepSorts(*report.GetReportDefinition(), sorts, kept));
  return kept;
}

}  // namespace

SortRecordsCommand::SortRecordsCommand(RDReportDocument& report, std::span<const RDSortField* const> sorts)
    : SortRecordsCommand(report, textId::sortRecords, sorts) {}

SortRecordsCommand::SortRecordsCommand(RDReportDocument& report, int32_t nameId,
                                       std::span<const RDSortField* const> sorts)
    : ValueCommand(keepNewSorts(report, sorts), report, nameId) {}

const QMOwnerArray<RDSortField>& SortRecordsCommand::present() const {
  return GetReportDefinition().GetRecordSortFields();
}

void SortRecordsCommand::replace(std::span<const RDSortField* const> sorts) {
  GetReportDefinition().SetRecordSortFields(sorts);
}

ErrorCode SortRecordsCommand::get(std::vector<KeptSort>& kept) const {
  return keepSorts(GetReportDefinition(), present(), kept);
}

ErrorCode SortRecordsCommand::set(const std::vector<KeptSort>& kept) {
  // This vector owns the new sort fields, while the one below lists them as plain pointers for
  // replace. They are destroyed when set returns, so an override of replace must not hold on to
  // the pointers.
  std::vector<std::unique_ptr<RDSortField>> sorts;
  std::vector<const RDSortField*> all;
  for (const KeptSort& one : kept) {
    FieldReference field;
    // Returning here leaves the report's list untouched, since replace runs only after all fields
    // are restored.
    if (auto e = RestoreField(GetReportDefinition(), one.field, field)) return e;
    all.push_back(sorts.emplace_back(std::make_unique<RDSortField>(field.get(), one.direction)).get());
  }
  replace(all);
  // Record sorts and group sorts are announced with the same change.
  GetReportDefinition().Changed(ChangeSortFields);
  return 0;
}

// ---- Groups

const int32_t SortGroupsCommand::kName = textId::sortRecords + 1;  // "Sort Groups" has no id of its own.

SortGroupsCommand::SortGroupsCommand(RDReportDocument& report, std::span<const RDSortField* const> sorts)
    : SortRecordsCommand(report, kName, sorts) {}

const QMOwnerArray<RDSortField>& SortGroupsCommand::present() const {
  return GetReportDefinition().GetGroupSortFields();
}

void SortGroupsCommand::replace(std::span<const RDSortField* const> sorts) {
  GetReportDefinition().SetGroupSortFields(sorts);
}

}  // namespace vr

#include "report/commands/fields/sort_records.h"

#include "framework/objects/archive.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {
namespace {

// Keeps a count, then the sort fields.
ErrorCode keepSorts(const RDReportDefinition& report, std::span<const RDSortField* const> sorts,
                    Snapshot& snapshot) {
  return snapshot.write(report, [&](QMArchive& archive) -> ErrorCode {
    if (auto e = archive.WriteLong(int32_t(sorts.size()))) return e;
    for (const RDSortField* sort : sorts)
      if (auto e = sort->Write(archive)) return e;
    return 0;
  });
}

Snapshot keepNewSorts(const RDReportDefinition& report, std::span<const RDSortField* const> sorts) {
  Snapshot kept;
  QMThrowError(keepSorts(report, sorts, kept));
  return kept;
}

}  // namespace

SortRecordsCommand::SortRecordsCommand(RDReportDocument& report, std::span<const RDSortField* const> sorts)
    : ValueCommand(keepNewSorts(*report.GetReportDefinition(), sorts), report, textId::sortRecords) {}

ErrorCode SortRecordsCommand::get(Snapshot& snapshot) const {
  std::vector<const RDSortField*> sorts;
  for (auto& sort : GetReportDefinition().GetRecordSortFields()) sorts.push_back(sort.get());
  return keepSorts(GetReportDefinition(), sorts, snapshot);
}

ErrorCode SortRecordsCommand::set(const Snapshot& snapshot) {
  RDReportDefinition& report = GetReportDefinition();
  std::vector<std::unique_ptr<RDSortField>> sorts;
  const ErrorCode failure = snapshot.read(report, [&](QMArchive& archive) -> ErrorCode {
    int32_t count = 0;
    if (auto e = archive.ReadLong(count)) return e;
    for (int32_t i = 0; i < count; ++i)
      if (auto e = RDSortField::Read(archive, report.GetFieldManager(), sorts.emplace_back())) return e;
    return 0;
  });
  if (failure) return failure;
  std::vector<const RDSortField*> all;
  for (const std::unique_ptr<RDSortField>& sort : sorts) all.push_back(sort.get());
  report.SetRecordSortFields(all);
  report.Changed(ChangeSortFields);
  return 0;
}

}  // namespace vr

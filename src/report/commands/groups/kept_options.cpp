/*
 * Writes a group's options to a snapshot and reads them back as a new object that the caller owns.
 */
#include "report/commands/groups/kept_options.h"

#include "framework/objects/archived_class.h"
#include "report/definition/report_definition.h"

namespace vr {

ErrorCode keepGroupOptions(const RDReportDefinition& report, const RDGroupOptions& options, Snapshot& kept) {
  return kept.write(report, [&](QMArchive& archive) { return options.StoreToMemoryArchive(archive); });
}

ErrorCode readGroupOptions(RDReportDefinition& report, const Snapshot& kept,
                           std::unique_ptr<RDGroupOptions>& result) {
  return kept.read(report, [&](QMArchive& archive) -> ErrorCode {
    std::unique_ptr<RDGroupOptions> options;
    // The object is created from the archive first, then loads its contents from the same archive.
    // The result is set only after both succeed, so a failure leaves it untouched.
    if (auto e = CreateArchived(archive, options)) return e;
    if (auto e = options->LoadFromMemoryArchive(archive, report, nullptr)) return e;
    result = std::move(options);
    return 0;
  });
}

}  // namespace vr

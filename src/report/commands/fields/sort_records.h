#pragma once
#include <span>

#include "report/commands/snapshot.h"
#include "report/commands/value_command.h"

namespace vr {

class RDSortField;

// Replaces the sort fields of the records.
class SortRecordsCommand : public ValueCommand<Snapshot> {
 public:
  // The given sort fields stay the caller's.
  SortRecordsCommand(RDReportDocument&, std::span<const RDSortField* const>);

 private:
  ErrorCode get(Snapshot&) const override;
  ErrorCode set(const Snapshot&) override;
};

}  // namespace vr

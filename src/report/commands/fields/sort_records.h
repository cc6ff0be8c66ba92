// Commands that replace the fields by which a report sorts its records, or its groups.
#pragma once
#include <span>

#include "model/enums.h"
#include "report/commands/snapshot.h"
#include "report/commands/value_command.h"

namespace vr {

class RDSortField;

struct KeptSort {
  Snapshot field;
  VRSortDirection direction;
  bool operator==(const KeptSort&) const = default;
};

// Replaces the sort fields of the records.
class SortRecordsCommand : public ValueCommand<std::vector<KeptSort>> {
 public:
  // The given sort fields stay the caller's.
  SortRecordsCommand(RDReportDocument&, std::span<const RDSortField* const>);

 protected:
  SortRecordsCommand(RDReportDocument&, int32_t nameId, std::span<const RDSortField* const>);
  // These two say which of the report's lists the command is about.
  virtual const QMOwnerArray<RDSortField>& present() const;
  virtual void replace(std::span<const RDSortField* const>);

 private:
  ErrorCode get(std::vector<KeptSort>&) const override;
  ErrorCode set(const std::vector<KeptSort>&) override;
};

// Replaces the summaries by which groups are sorted.
class SortGroupsCommand : public SortRecordsCommand {
 public:
  static const int32_t kName;
  SortGroupsCommand(RDReportDocument&, std::span<const RDSortField* const>);

 private:
  const QMOwnerArray<RDSortField>& present() const override;
  void replace(std::span<const RDSortField* const>) override;
};

}  // namespace vr

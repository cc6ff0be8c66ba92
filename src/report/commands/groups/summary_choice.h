// What a summary computes, as people choose it, and the field that matches the choice.
#pragma once
#include <optional>

#include "model/enums.h"
#include "report/commands/snapshot.h"

namespace vr {

class RDAreaPair;
class RDSummaryFieldDefinition;

struct SummaryChoice {
  VRSummaryType operation = vrSTSum;
  const RDFieldDefinition* second = nullptr;
  uint16_t parameter = 0;  // N, or P of a percentile
  bool acrossHierarchy = false;
  // As a percentage of the same summary over a wider group. 0 is the report, 1 to n are its groups.
  std::optional<uint16_t> percentageOf;
  bool operator==(const SummaryChoice&) const = default;
};

class KeptSummaryChoice {
 public:
  KeptSummaryChoice(const RDReportDefinition&, const SummaryChoice&);

  bool isPercentage() const { return choice_.percentageOf.has_value(); }
  // Finds or makes the summary of the field over the pair's group, or over the report. Answers
  // error::notSupported if the operation does not suit the field or lacks its second one, or if there is no
  // such wider group.
  ErrorCode findSummary(RDAreaPair&, RDFieldDefinition&, FieldReference&) const;
  // The same where another summary stands, which may be that of a cross-tab. That has no percentages.
  ErrorCode findSummaryLike(const RDSummaryFieldDefinition& present, RDFieldDefinition&,
                            FieldReference&) const;

 private:
  ErrorCode check(const RDFieldDefinition&) const;
  ErrorCode findSecond(const RDReportDefinition&, FieldReference&) const;

  SummaryChoice choice_;  // The second field in it is good only for the constructor.
  std::optional<Snapshot> second_;
};

// The pair of the report, or of its groups from 1 on. Answers null if there is none.
RDAreaPair* pairOfLevel(const RDReportDefinition&, uint16_t level);

}  // namespace vr

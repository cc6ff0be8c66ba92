// The groups of a report as its experts edit them, with the summaries of each.
#pragma once
#include "designer/experts/section_content.h"
#include "framework/base/array.h"
#include "report/fields/summary_field.h"
#include "report/objects/group_options.h"

namespace vr {

// Whether the field shows something of the table, also through formulas and summaries. Null does not.
bool RestsOnTable(RDFieldDefinition*, std::string_view alias);

// Where a summary is shown besides its group, and as what.
struct SummaryUses {
  bool grandTotal = false;
  bool isPercentage = false;
  uint16_t percentageBase = 0;  // the level of the group of which it is a percentage; 0: of the grand total
  // The report has it only for a chart, an order or a formula: its group does not show it.
  bool unplaced = false;
};

class GroupWizardSortItem : public QMObject {
 public:
  // Says that the groups are not ordered by the summary.
  static constexpr VRSortDirection kNotSorted = vrOriginalOrder;

  explicit GroupWizardSortItem(const SummaryOperands&, const SummaryUses& = {});
  GroupWizardSortItem(const GroupWizardSortItem&);

  RDFieldDefinition* GetField() const { return field_.get(); }
  SummaryOperands GetSummary() const { return {field_.get(), operation, second_.get(), parameter}; }
  void SetSummary(const SummaryOperands&);
  bool IsSorted() const { return sortDirection != kNotSorted; }
  bool UsesTable(std::string_view alias) const;

  VRSummaryType operation;
  uint16_t parameter;  // N, or P of a percentile
  VRSortDirection sortDirection = kNotSorted;
  SummaryUses uses;

 private:
  FieldReference field_, second_;
};

class GroupWizardInfo : public QMObject {
 public:
  GroupWizardInfo() = default;
  explicit GroupWizardInfo(const RDGroupOptions& groupOptions) : options(groupOptions) {}
  GroupWizardInfo(const GroupWizardInfo&);  // A copy has no content and no subreport.

  bool UsesTable(std::string_view alias) const;

  RDGroupOptions options;
  QMOwnerArray<GroupWizardSortItem> summaries;
  // What the report's chart shows of the group, if that is none of the summaries: a percentage, for example.
  FieldReferenceTo<RDSummaryFieldDefinition> chartedSummary{nullptr, CountedAs::Hold};
  bool shown = true;             // False: its header and footer are hidden until somebody drills down.
  ExpertSectionContent content;  // of its header
  bool existing = false;         // The group was read from the report.
  enum class Subreport : uint8_t { None, InHeader, InFooter } subreport = Subreport::None;
};

// The summaries of a group that are used: first those by which the groups are sorted, in that order.
struct SummaryInOrder {
  RDSummaryFieldDefinition* field;
  VRSortDirection direction;  // GroupWizardSortItem::kNotSorted for the others
};
std::vector<SummaryInOrder> CollectSummariesInOrder(const RDReportDefinition&, const RDGroupAreaPair&);

}  // namespace vr

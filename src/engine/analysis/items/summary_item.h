// What the analysis remembers of summaries and running totals.
//
//   20 { 65, area pair, whether in a cross-tab, [its index], field, operation, 0,
//        [second field, parameter], [second index], [hierarchical] }
#pragma once
#include "engine/analysis/items/association_item.h"
#include "report/fields/running_total.h"

namespace vr {

// What a summary or a running total adds up.
class SummaryItem : public DSFieldAssociationItem {
 public:
  // The operands as they were when the records were read.
  SummaryOperands GetOperands() const {
    return {summarized_.get(), operation_, second_.get(), parameter_, hierarchical_};
  }
  // Whether the field adds up something else, or what it adds up has changed.
  bool HasOtherOperands(const RDSummaryFieldDefinitionBase&, const ChangedFormulas&) const;
  // Whether the field is in use, and an SQL expression that it adds up has got another text.
  bool HasOtherExpressions() const;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

 protected:
  explicit SummaryItem(RDSummaryFieldDefinitionBase*);
  void rememberExpressions();

  FieldReference summarized_{this, CountedAs::Hold}, second_{this, CountedAs::Hold};
  VRSummaryType operation_ = vrSTSum;
  uint16_t parameter_ = 0;
  VRHierarchicalSummaryType hierarchical_ = vrHierarchicalSummaryNone;

 private:
  // The texts of SQL expressions among the operands. Where the server adds them up, no column has them.
  std::string expressions_;
};

class DSRunningTotalAssociationItem : public SummaryItem {
 public:
  explicit DSRunningTotalAssociationItem(RDRunningTotalFieldDefinition* = nullptr);
  RDRunningTotalFieldDefinition* GetField() const;
  bool IsChanged(const RDRunningTotalFieldDefinition&, const ChangedFormulas&) const;

 private:
  bool admits(const RDFieldDefinition& field) const override { return field.IsRunningTotalField(); }

  // A condition itself follows the deletion of what it watches. This one remembers that it watched something.
  struct Condition {
    Condition(QMObject* owner, const RDRunningTotalCondition&);
    bool IsChanged(const RDRunningTotalCondition&, const ChangedFormulas&) const;

    VRRunningTotalCondition kind;
    FieldReference watched;  // the field or the formula
    uint16_t group;
  };
  std::vector<Condition> conditions_;  // when it counts, and when it is reset
};

class DSSummaryAssociationItem : public SummaryItem {
 public:
  explicit DSSummaryAssociationItem(RDSummaryFieldDefinition* = nullptr);
  RDSummaryFieldDefinition* GetField() const;
  bool IsChanged(const RDSummaryFieldDefinition&, const ChangedFormulas&) const;
  // For the values of a chart, which has summaries of its own: without the field, and a percentage as the
  // summary that it is made from.
  ErrorCode SaveForGrid(QMTSLVStream&);
  void BindToGrid(RDSummaryFieldDefinition&);  // Call it after such a one was read.
  ErrorCode SerializeEx(QMArchive&) override;

  bool isPlaceUnknown = false;      // Records of a file may have its values, but the file doesn't say where.
  uint16_t secondIndex = kNoIndex;  // of one that the server delivers: its place among the record's values

 private:
  bool admits(const RDFieldDefinition& field) const override { return field.IsSummaryField(); }
  ErrorCode transferRecord(FieldSink&) override;
  ErrorCode transferCrossTab(FieldSink&);
  void followOperands();  // Call it when they were read.

  int16_t areaPairIndex_ = -1;
  const RDReportObject* crossTab_ = nullptr;  // It may have gone.
  // For a summary of running totals: how these were when it was made, so that it notices their changes.
  std::unique_ptr<DSRunningTotalAssociationItem> summarizedTotal_, secondTotal_;
};

}  // namespace vr

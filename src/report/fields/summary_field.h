// What the totallers compute: a field, summarized over a group, the report, a cross-tab or a chart.
#pragma once
#include "model/enums.h"
#include "platform/base/enum_size.h"
#include "report/bands/band_place.h"
#include "report/fields/field_definition.h"

namespace vr {

class RDAreaPair;

constexpr bool isSummaryOperation(int32_t number) {
  return number >= 0 && size_t(number) < enumSize<VRSummaryType>();
}

// What is summarized, and how. A percentage summarizes one summary, and has that of its base as the second.
struct SummaryOperands {
  RDFieldDefinition* field = nullptr;
  VRSummaryType operation = vrSTSum;
  RDFieldDefinition* second = nullptr;
  uint16_t parameter = 0;  // N, or P of a percentile
  VRHierarchicalSummaryType hierarchical = vrHierarchicalSummaryNone;
  bool operator==(const SummaryOperands&) const = default;
};

class RDSummaryFieldDefinitionBase : public RDFieldDefinition {
 public:
  RDFieldDefinition* GetSummarizedField() const final { return field_.get(); }
  RDFieldDefinition* GetSecondarySummarizedField() const { return second_.get(); }
  VRSummaryType GetSummaryOperation() const { return operation_; }
  uint16_t GetOperationParameter() const { return parameter_; }
  VRHierarchicalSummaryType GetHierarchicalSummaryType() const { return hierarchical_; }
  SummaryOperands GetOperands() const {
    return {field_.get(), operation_, second_.get(), parameter_, hierarchical_};
  }
  bool IsPercentage() const { return operation_ == vrSTDPercentage; }
  int16_t GetPercentageBaseGroup() const;  // Groups count from 1; a lower number means the report.

  virtual void SetSummarizedField(RDFieldDefinition*);
  void SetSecondarySummarizedField(RDFieldDefinition*);
  // With `update` the value type follows, and dependents hear of it.
  virtual void SetSummaryOperation(VRSummaryType, bool update);
  void SetOperationParameter(uint16_t parameter) { parameter_ = parameter; }
  void SetHierarchicalSummaryType(VRHierarchicalSummaryType type) { hierarchical_ = type; }
  ErrorCode UpdateValueType() final;
  void UpdateValueTypeAndNotify();

  EvaluationLevel GetEvaluationLevel() const final { return EvaluationLevel::WhilePrinting; }
  bool IsStringSensitive() const override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  void EnumerateFields(FieldCollector&, FieldWalk) override;
  bool RestsOnSingleUseDatabaseField() const final;

  ErrorCode ResolveFieldReferences(std::span<const DeferredFieldReference>) override;
  ErrorCode WriteEmbeddedDescription(QMArchive&) const override;
  bool CheckOlderFormat(std::string& message) const final;

 protected:
  explicit RDSummaryFieldDefinitionBase(RDFieldManagerBase* owner, const SummaryOperands& = {});
  std::string nameOver(const std::string& operand) const;  // "Sum of " and the operand
  // The fields that are stored with it. Some may be null.
  virtual std::vector<RDFieldDefinition*> operandFields() const;
  void dropOperands();
  void countOperands(CountedAs);

  ErrorCode transferRecord(FieldRecordSink&) override;
  // A percentage answers the operands of the summary that it is made from.
  SummaryOperands storedOperands() const;
  ErrorCode refuseCircles(std::span<RDFieldDefinition* const> operands) const;

  int16_t percentageBaseGroup_ = -1;
  VRSummaryType percentageBaseOperation_ = vrSTSum;  // Kept from reading until the base summaries are made.

 private:
  bool nestsTooDeep(const RDFieldDefinition*, int depth) const;

  FieldReference field_{this}, second_{this};
  VRSummaryType operation_ = vrSTSum;
  uint16_t parameter_ = 0;
  VRHierarchicalSummaryType hierarchical_ = vrHierarchicalSummaryNone;
};

enum class SummaryLocation : int16_t { CrossTab, AreaPair, AnalysisObject };

// A summary ends when it is neither used nor held any more, unless it stays unused. One that only runs use or
// hold uses no column itself.
class RDSummaryFieldDefinition : public RDSummaryFieldDefinitionBase {
 public:
  static constexpr FieldKind kKind = FieldKind::Summary;
  // Makes an empty field, to be filled by reading.
  explicit RDSummaryFieldDefinition(RDFieldManagerBase* owner = nullptr);
  RDSummaryFieldDefinition(RDFieldManagerBase* owner, RDAreaPair*, const SummaryOperands&);
  // Makes a summary of a cross-tab or of an analysis object.
  RDSummaryFieldDefinition(RDFieldManagerBase* owner, SummaryLocation, RDReportObject*,
                           const SummaryOperands&, int16_t percentageBaseGroup = -1);
  ~RDSummaryFieldDefinition() override;

  FieldKind GetStorageKind() const final { return kKind; }
  SummaryLocation GetLocationKind() const { return location_; }
  RDAreaPair* GetAreaPair() const { return pair_; }
  RDReportObject* GetCrossTab() const { return location_ == SummaryLocation::CrossTab ? object_ : nullptr; }
  int16_t GetGroupNumber() const;  // Answers 0 for the report, and -1 without a pair.
  bool IsGroupOrNoPair() const;    // False for a total of the whole report: it selects no groups.
  // Whether the area belongs to a group inside that of the summary; for a total of the report, to any group.
  // For a summary of a chart or a map, and if `forced`, the answer is always true. Only tests call it.
  bool IsShownInArea(const RDAreaPairIdentifier&, bool forced) const;
  bool IsEqual(const QMObject*) const override;
  ErrorCode ResolveLocation();  // Call it once the areas are loaded.

  std::string GetDescriptiveName() const final;
  std::string GetFormulaName() const final;
  std::string GetShortName() const final { return GetFormulaName(); }
  std::string GetShortNameFor(bool operandOnly) const final;
  std::string GetFormulaReference() const final;

  void AddUse() final;
  void ReleaseUse() final;
  void ReleaseHold() final;
  // Runs use summaries of the innermost group, to add up the totals of outer ones. That neither brings a
  // summary into the report nor ends one that a program has added and nothing shows yet.
  void AddUseOfRun();
  void ReleaseUseOfRun();
  uint32_t GetUsesOfReport() const { return GetUseCount() - usesOfRuns_; }
  // False if only runs use the summary, or did when it was stored, or if it has left the report and is still
  // held.
  bool IsInReport() const {
    return staysUnused_ || GetUsesOfReport() > 0 || !(wasOnlyForRuns_ || IsUsedOrHeld());
  }
  bool WasOnlyForRuns() const { return wasOnlyForRuns_; }  // when it was stored
  void StayUnused() { staysUnused_ = true; }               // until the report has used it, and does no more
  void LeaveReport();                                      // It ends once nothing uses or holds it.

  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  ErrorCode ReadTSLV(QMTSLVStream&, DeferredFieldReferences* = nullptr) override;
  ErrorCode WriteEmbeddedDescription(QMArchive&) const override;
  ErrorCode SerializeEx(QMArchive&) override;
  // The summaries of analysis objects belong to the manager too, but stand in none of its lists.
  ErrorCode WriteObjectSummary(QMArchive&) const;
  static ErrorCode ReadObjectSummary(QMArchive&, RDReportObject*, RDFieldManager&,
                                     RDSummaryFieldDefinition*&);

 private:
  ErrorCode transferRecord(FieldRecordSink&) override;
  void setAreaPair(RDAreaPair*);
  void restIfIdle();
  RDAreaPair* pairOfGroup(int32_t number) const;
  bool crossTabExists() const;
  uint16_t currentLocationNumber() const;
  ErrorCode rebuildPercentage();

  SummaryLocation location_ = SummaryLocation::AreaPair;
  RDAreaPair* pair_ = nullptr;
  RDReportObject* object_ = nullptr;
  uint16_t locationNumber_ = kNoIndex;  // as it was read
  uint32_t usesOfRuns_ = 0;             // They are among the uses.
  bool staysUnused_ = false;
  bool wasOnlyForRuns_ = false;
};

}  // namespace vr

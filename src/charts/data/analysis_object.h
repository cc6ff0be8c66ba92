// What charts and maps share: report objects that show totals of the report, once or for each group.
//
//   kind's record { 179 { 174 { ... } }  natural size }   parts   the definition's records   end mark
//   archive         graphic object, definition, natural size, instances, the report's name
//
// All of that is written and read here. A kind adds its row, its definition, and how it is drawn.
#pragma once
#include "charts/data/analysis_definition.h"
#include "report/needs/charts.h"
#include "report/objects/picture_object.h"

namespace vr {

class RDAnalysisObject : public RDGraphicObject, public AnalysisContents {
 public:
  ~RDAnalysisObject() override;

  RDAnalysisObjectDefinition* GetDefinition() const { return definition_.get(); }  // null if it was stored so
  virtual void SetDefinition(Ref<RDAnalysisObjectDefinition>);
  RDValueGridDefinitionBase* GetValueGridDefinition() const;  // null without a definition
  bool HasData(ValueGridKind kind) const { return definition_ && definition_->HasData(kind); }

  // Where its data come from: all records, or those of one group. Outside of the report's and the groups'
  // areas there is no such place, and nothing to show.
  RDAreaPair* GetPlacement() const { return placement_; }
  std::optional<uint16_t> GetPlacementLevel() const;  // 0: the report; n: the n-th group

  // ---- AnalysisContents
  std::vector<RDFieldDefinition*> GetNumericConditionFields() const override;
  void CollectValueGridFields(FieldCollector&) const override;
  const RDReportObject* GetShownGrid() const override;
  void UpdateStyleFromData() override {}
  ErrorCode SaveInstances(QMArchive&) const override;
  ErrorCode LoadInstances(QMArchive&) override;
  ErrorCode StoreData(QMArchive&) const override;
  ErrorCode LoadData(QMArchive&) override;
  std::vector<int16_t> GetPercentageLevels() const override;
  void SetPercentageLevels(const std::vector<int16_t>&) override;
  int32_t GetDataKind() const override;
  bool RemoveField(const RDFieldDefinition*) override;
  ErrorCode DiscardValues() override;
  ErrorCode DiscardLayout() override;

  // ---- RDReportObject
  ErrorCode SetSection(RDSection*) override;
  std::optional<Size> GetNaturalSize() const override { return naturalSize_; }
  void SetNaturalSize(Size size) override { naturalSize_ = size; }
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  bool IsRecordDependent() const override { return HasData(ValueGridKind::Detail); }
  bool CanFormatInSection()
      const override;  // Headers can; what stands in a footer may have its data too late.
  AnalysisData GetAnalysisData() const override;
  ErrorCode UpdateAfterChange() override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  ErrorCode WriteBounds(QMTSLVStream&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*) override;

 protected:
  RDAnalysisObject() = default;  // Makes an empty object, to be filled by reading.
  RDAnalysisObject(RDSection*, Ref<RDAnalysisObjectDefinition>);

  // An empty definition of the kind; without a report it is filled from records.
  virtual Ref<RDAnalysisObjectDefinition> makeDefinition(RDReportDefinition*) const = 0;

  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode SaveParts(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;

 private:
  ErrorCode writeDataKind(QMTSLVStream&) const;
  void follow(RDAreaPair*);
  void placeIn(RDSection*);

  RDAreaPair* placement_ = nullptr;
  Ref<RDAnalysisObjectDefinition> definition_;
  Size naturalSize_{1440, 1440};
};

}  // namespace vr

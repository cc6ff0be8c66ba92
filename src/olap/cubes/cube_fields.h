// The fields by which grids refer to their cube: a dimension, one generation of it, and the measure that the
// cells show. The field manager makes each once.
//
//   123 { 113, dimension, place of its cube in the report's list }
//   124 { 113, generation, place of its dimension's field among those of its kind }
//   125 { 113 }
#pragma once
#include "olap/cubes/cube_info.h"
#include "report/fields/field_definition.h"

namespace vr {

// A field that leaves the report as soon as nobody uses or holds it any more.
class RDOlapPlaceField : public RDFieldDefinition, public OlapFieldPlace {
 public:
  using RDFieldDefinition::RDFieldDefinition;
  void ReleaseUse() final;
  void ReleaseHold() final;
};

class RDOlapDimensionFieldDefinition final : public RDOlapPlaceField {
 public:
  static constexpr FieldKind kKind = FieldKind::OlapDimension;
  explicit RDOlapDimensionFieldDefinition(RDFieldManagerBase* owner = nullptr) : RDOlapPlaceField(owner) {}
  RDOlapDimensionFieldDefinition(RDFieldManagerBase* owner, RDOlapCubeInfo&, std::string dimension);

  RDOlapCubeInfo* GetCubeInfo() const { return cube_.get(); }  // Only one that is being read has none.
  const std::string& GetDimensionName() const { return dimensionName_; }

  // ---- These open the cube if need be, and answer the errors of RDOlapCubeInfo::FindDimension too.
  ErrorCode GetDimension(ComPtr<IOlapDimension>&);
  // Answers error::fieldObjectsFailed when there is no such member, or error::fieldNamesFailed.
  ErrorCode GetMemberDisplayName(std::string_view uniqueName, bool useAliases, std::string&);
  // Takes "Region, Level 1" and "Region, Gen 2" for generation 2. Answers error::denormalizedNamesFailed.
  ErrorCode ParseGenerationName(std::string_view, int16_t& generation, bool& isLevel);

  FieldKind GetStorageKind() const override { return kKind; }
  std::string GetDescriptiveName() const override;  // with the name of its cube
  OlapCube* GetCube() const override { return cube_.get(); }
  RDFieldDefinition* GetDimensionField() const override { return nullptr; }
  uint16_t GetLevel() const override { return 0; }
  ErrorCode WriteEmbeddedDescription(QMArchive&) const override;
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode transferRecord(FieldRecordSink&) override;

 private:
  Ref<RDOlapCubeInfo> cube_;
  std::string dimensionName_;
  // Kept for as long as the cube stays open.
  ComPtr<IOlapCube> openCube_;
  ComPtr<IOlapDimension> dimension_;
};

class RDOlapGenerationFieldDefinition final : public RDOlapPlaceField {
 public:
  static constexpr FieldKind kKind = FieldKind::OlapGeneration;
  explicit RDOlapGenerationFieldDefinition(RDFieldManagerBase* owner = nullptr) : RDOlapPlaceField(owner) {}
  RDOlapGenerationFieldDefinition(RDFieldManagerBase* owner, RDOlapDimensionFieldDefinition&,
                                  int16_t generation);
  ~RDOlapGenerationFieldDefinition() override;

  int16_t GetGeneration() const { return generation_; }  // from 1; -1 in one that is being read

  FieldKind GetStorageKind() const override { return kKind; }
  std::string GetDescriptiveName() const override;
  OlapCube* GetCube() const override { return dimension_ ? dimension_->GetCube() : nullptr; }
  RDOlapDimensionFieldDefinition* GetDimensionField() const override { return dimension_.get(); }
  uint16_t GetLevel() const override { return uint16_t(generation_); }
  ErrorCode WriteEmbeddedDescription(QMArchive&) const override;
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode transferRecord(FieldRecordSink&) override;

 private:
  FieldReferenceTo<RDOlapDimensionFieldDefinition> dimension_;
  int16_t generation_ = -1;
};

class RDOlapGridSummaryFieldDefinition final : public RDFieldDefinition {
 public:
  static constexpr FieldKind kKind = FieldKind::OlapGridSummary;
  explicit RDOlapGridSummaryFieldDefinition(RDFieldManagerBase* owner = nullptr);
  FieldKind GetStorageKind() const override { return kKind; }
  ErrorCode transferRecord(FieldRecordSink&) override;
};

// Finds or makes the field; the cube is one of the report's.
ErrorCode findDimensionField(RDFieldManager&, OlapCube&, std::string_view dimension,
                             RDOlapDimensionFieldDefinition*&);

// Makes the classes of fields, selections and slices known to archives. Called once, at start.
void registerCubeClasses();

}  // namespace vr

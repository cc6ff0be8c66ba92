// A row or column of an OLAP grid: one generation of one dimension. Those of a dimension stand next to each
// other, from the first generation to the last, and share its selection of members. Only those of the last
// dimension take part in cells. Also called RDOlapGridRow and RDOlapGridColumn.
//
//   212 (row) 208 (column) { 205 or 204 }   condition [label] [total]   213 (row) 209 (column)
//   221 { generation field }   222             the condition; grid_group.h has the other records
//
// The grid stores the selections, each once, and gives them back to the conditions.
#pragma once
#include "engine/grids/grid_group.h"
#include "olap/cubes/cube_fields.h"
#include "olap/cubes/dimension_selection.h"

namespace vr {

class RDOlapGridGroupCondition : public RDGridGroupCondition {
 public:
  RDOlapDimensionSelection* GetSelection() const { return selection_.get(); }
  void SetSelection(Ref<RDOlapDimensionSelection> selection) { selection_ = std::move(selection); }
  RDOlapGenerationFieldDefinition* GetField() const { return field_.get(); }  // null only while it is read
  void SetField(RDOlapGenerationFieldDefinition* field) { field_.Set(field); }

  RDFieldDefinition* GetConditionField() const override { return field_.get(); }
  RDFieldDefinition* GetGroupNameField() const override { return field_.get(); }

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;
  ErrorCode SerializeEx(QMArchive&) override;  // reads the older form

 private:
  Ref<RDOlapDimensionSelection> selection_;
  FieldReferenceTo<RDOlapGenerationFieldDefinition> field_{this};
};

class RDOlapGridGroup : public RDGridGroup {
 public:
  explicit RDOlapGridGroup(Axis, RDGridObjectDefinition* = nullptr, uint8_t number = 0);

  RDOlapGridGroupCondition& GetCondition() const {
    return static_cast<RDOlapGridGroupCondition&>(RDGridGroup::GetCondition());
  }
  RDOlapDimensionSelection* GetSelection() const { return GetCondition().GetSelection(); }
  RDOlapDimensionFieldDefinition* GetDimensionField() const;  // null without a field
  void ShowGeneration(RDOlapGenerationFieldDefinition&);      // The label follows.

  // The members of a generation are the totals of those in the dimension's next one. Also called
  // IsFollowedBySameDimension.
  bool HasTotalAt(size_t position) const override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;

 private:
  static constexpr KindTags kRowTags{212, 213}, kColumnTags{208, 209};
};

}  // namespace vr

// What an OLAP grid shows of its cube: dimensions on the rows, others on the columns, and one member of each
// remaining one, its slice.
//
// A dimension on a side is a run of rows or columns that share a selection, one for each generation. All that
// changes the shape lays the grid out anew, and tells its dependents (olap_grid_object.h).
#pragma once
#include "engine/grids/grid_definition.h"
#include "olap/grid/olap_grid_group.h"
#include "olap/grid_choice.h"

namespace vr {

class RDOlapCubeInfo;
class RDOlapGridObject;

class RDOlapGridStyle : public RDGridStyle {
 public:
  RDOlapGridStyle() { options.lines.withoutGrandTotal = true; }
  void ApplyOptions(const OLAPGridOptions&);  // Also called ApplyOptionsToStyle.
};

class RDOlapGridDefinition : public RDGridObjectDefinition {
 public:
  explicit RDOlapGridDefinition(RDOlapGridObject&, std::unique_ptr<RDOlapGridStyle> = nullptr);
  ~RDOlapGridDefinition() override;

  using RDGridObjectDefinition::GetStyle;
  RDOlapGridStyle& GetStyle() override { return *style_; }
  RDOlapGridGroup* GetAt(Axis axis, size_t i) const {
    return static_cast<RDOlapGridGroup*>(RDGridObjectDefinition::GetAt(axis, i));
  }

  // ---- The cube
  RDOlapCubeInfo* GetCubeInfo() const { return cube_.get(); }
  void SetCubeInfo(RDOlapCubeInfo*);     // one of its report's cube manager
  void BindCube(const RDOlapCubeInfo&);  // Finds or adds an equal one there.
  // Shows the same dimensions of another cube. Those that it lacks are handled as by ReconcileDimensions, and
  // answer error::gridDimensionsNotFound or error::sliceDimensionsNotFound.
  ErrorCode ChangeCube(RDOlapCubeInfo&);
  // Adapts to the dimensions that the cube has now. Missing ones stay on rows and columns, so that the user
  // can replace them; `dropped` are slices.
  ErrorCode ReconcileDimensions(const std::vector<RDFieldDefinition*>&, bool& missing, bool& dropped);

  // ---- Dimensions on rows and columns, outermost first
  size_t GetDimensionCount(Axis) const override;
  size_t GetDimensionFirst(Axis,
                           size_t dimension) const override;  // the count of rows or columns past the end
  size_t GetDimensionSize(Axis, size_t dimension) const override;
  size_t GetDimensionOf(Axis, size_t place) const override;
  RDOlapDimensionSelection* GetDimension(Axis, size_t) const;  // null past the end
  size_t GetMatrixCount(Axis) const override;                  // the generations of the last dimension

  // Groups that stay keep their looks. The selections become the grid's own: do not change them afterwards.
  ErrorCode SetRowsAndColumns(const PerAxis<RDOlapSelectionList>&, const RDOlapGridQualifyDimConditionList&);
  ErrorCode GetRowsAndColumns(PerAxis<RDOlapSelectionList>&,
                              RDOlapGridQualifyDimConditionList&) const;  // copies

  // ---- Slices: the member that is shown of each other dimension, sorted by the dimensions' names
  const RDOlapGridQualifyDimConditionList& GetSlices() const { return slices_; }
  ErrorCode SetSliceConditions(const RDOlapGridQualifyDimConditionList&);  // Copies them.
  bool HasFieldDrivenSlices() const;  // A field's value tells the member of one.

  // ---- Looks
  bool GetUseAliases() const { return useAliases_; }  // Members are shown by their aliases.
  void SetUseAliases(bool);
  void GetOptions(OLAPGridOptions&) const;
  // All but the style, which has its own part of this.
  void SetOptions(const OLAPGridOptions&);

 private:
  friend class RDOlapGridObject;  // It stores the definition.
  std::unique_ptr<RDGridCell> CreateCell() override;
  std::unique_ptr<RDGridGroup> CreateGroup(Axis) override;

  std::unique_ptr<RDOlapGridStyle> style_;  // never null
  Ref<RDOlapCubeInfo> cube_;
  RDOlapGridQualifyDimConditionList slices_;
  bool useAliases_ = true;
};

}  // namespace vr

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
  ErrorCode Pivot() override;
  RDOlapGridGroup* GetAt(Axis axis, size_t i) const {
    return static_cast<RDOlapGridGroup*>(RDGridObjectDefinition::GetAt(axis, i));
  }

  // ---- The cube
  RDOlapCubeInfo* GetCubeInfo() const { return cube_.get(); }
  void BindCube(const RDOlapCubeInfo&);  // Finds it among those of the report, or adds it.
  // Shows the same dimensions of another cube. Dimensions that this cube lacks are handled as by
  // ReconcileDimensions, and answer error::gridDimensionsNotFound or error::sliceDimensionsNotFound.
  ErrorCode ChangeCube(const RDOlapCubeInfo&);
  // Adapts to the dimensions that the cube has now. Missing ones stay on rows and columns, so that the user
  // can replace them; `dropped` are slices. Levels that a dimension has lost go from the grid.
  ErrorCode ReconcileDimensions(const std::vector<RDFieldDefinition*>&, bool& missing, bool& dropped);

  // ---- Dimensions on rows and columns, outermost first
  size_t GetDimensionCount(Axis) const override;
  size_t GetDimensionFirst(Axis,
                           size_t dimension) const override;  // the count of rows or columns past the end
  size_t GetDimensionSize(Axis, size_t dimension) const override;
  size_t GetDimensionOf(Axis, size_t place) const override;
  RDOlapDimensionSelection* GetDimension(Axis, size_t) const;  // null past the end

  // Groups that stay keep their looks. The selections become the grid's own: do not change them afterwards.
  ErrorCode SetRowsAndColumns(const PerAxis<RDOlapSelectionList>&, const RDOlapGridQualifyDimConditionList&);
  void GetRowsAndColumns(PerAxis<RDOlapSelectionList>&,
                         RDOlapGridQualifyDimConditionList&) const;  // copies

  // ---- Slices: the member that is shown of each other dimension, sorted by the dimensions' names
  const RDOlapGridQualifyDimConditionList& GetSlices() const { return slices_; }
  ErrorCode SetSliceConditions(const RDOlapGridQualifyDimConditionList&);  // Copies them.
  bool NeedsSameValues(const RDOlapGridDefinition&) const;  // whether both read the same from their cube
  bool HasFieldDrivenSlices() const;                        // A field's value tells the member of one.

  // ---- Looks
  bool GetUseAliases() const { return useAliases_; }  // Members are shown by their aliases.
  void SetUseAliases(bool);
  void GetOptions(OLAPGridOptions&) const;
  // Sets all options but the style, which has its own part of them.
  void SetOptions(const OLAPGridOptions&);

  // ---- Stored forms. The grid object writes its records.
  // The selections, each once, and for each row or column the place of its own among them.
  void ListSelections(Axis, RDOlapSelectionList&, std::vector<uint16_t>& places) const;
  // Gives the groups that were read their selections. Answers error::unsupportedVersion when a place is none.
  ErrorCode TakeSelections(Axis, const RDOlapSelectionList&, const std::vector<uint16_t>& places);
  ErrorCode LoadSlices(QMTSLVStream&, uint16_t count);
  ErrorCode StoreToArchive(QMArchive&);
  ErrorCode LoadFromArchive(QMArchive&, RDSection&);
  ErrorCode SerializeEx(QMArchive&) override;  // reads what follows the lists in the older form
  ErrorCode ShareSelections();                 // after the lists were read in that form

 private:
  struct WantedGroup;

  std::unique_ptr<RDGridCell> CreateCell() override;
  std::unique_ptr<RDGridGroup> CreateGroup(Axis) override;
  size_t runFrom(Axis, size_t first) const;
  ErrorCode planGroups(const RDOlapSelectionList&, std::vector<WantedGroup>&) const;
  ErrorCode arrangeGroups(Axis, const std::vector<WantedGroup>&);
  bool showsSelections(const PerAxis<RDOlapSelectionList>&) const;
  ErrorCode ensureCellObjects();
  void takeSlices(const RDOlapGridQualifyDimConditionList&);
  ErrorCode moveToCube();
  ErrorCode sliceNewDimensions(const std::vector<RDFieldDefinition*>& present);
  ErrorCode refreshGenerations(Axis, size_t first);
  ErrorCode dropLostGenerations();
  ErrorCode findGeneration(RDOlapDimensionFieldDefinition&, int16_t, RDOlapGenerationFieldDefinition*&) const;
  RDFieldManager* fields() const;

  std::unique_ptr<RDOlapGridStyle> style_;  // never null
  Ref<RDOlapCubeInfo> cube_;
  RDOlapGridQualifyDimConditionList slices_;
  bool useAliases_ = true;
};

}  // namespace vr

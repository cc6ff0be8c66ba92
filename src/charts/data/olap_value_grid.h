// Shows an OLAP grid by the members of its outermost dimension on the rows, on the columns, or on both. Of
// each other dimension of the grid it shows one member.
//
//   292 { number of the grid, layout, second mode, subdivided, members' names, count of conditions, bound,
//         levels and names of the shown dimensions }   conditions (olap/cubes/slice_condition.h)   293
//
// "Bound" says that there was a grid when this was stored. It is sought again after loading.
#pragma once
#include <array>

#include "charts/data/value_grid_definition.h"
#include "olap/cubes/slice_condition.h"

namespace vr {

class RDOlapGridObject;

class RDOlapValueGridDefinition : public RDValueGridDefinitionBase {
 public:
  // For each of the two shown dimensions: so many generations below the first one that the grid shows.
  using Levels = std::array<int32_t, 2>;

  explicit RDOlapValueGridDefinition(RDReportDefinition&);
  // Call BuildDimensionConditions next.
  RDOlapValueGridDefinition(RDReportDefinition&, RDOlapGridObject&, GridLayout, bool subdivided, Levels = {});
  ~RDOlapValueGridDefinition() override;

  ValueGridKind GetKind() const override { return ValueGridKind::Olap; }
  RDOlapGridObject* GetOlapGridObject() const { return grid_; }  // null if it has gone
  void SetOlapGridObject(RDOlapGridObject*);
  const RDReportObject* GetShownGrid() const override;

  // ---- What it shows
  GridLayout GetLayoutMode() const { return layout_; }
  void SetLayoutMode(GridLayout layout) { layout_ = layout; }
  int32_t GetSecondMode() const { return secondMode_; }  // only stored and handed on; nothing heeds it
  void SetSecondMode(int32_t mode) { secondMode_ = mode; }
  void SetSubdivided(bool subdivided) { subdivided_ = subdivided; }
  size_t GetConditionCount() const override { return subdivided_ ? 2 : 1; }

  struct ShownDimension {
    Axis axis;
    size_t place;                         // among the dimensions on that side
    RDOlapDimensionSelection* selection;  // never null
    size_t level;                         // the row or column of the grid whose members are shown
  };
  // The members of the first make the groups, those of the second the series. The grid may have none for it.
  std::optional<ShownDimension> GetShownDimension(size_t which) const;
  // How many generations the grid shows below that one; 0 without a dimension.
  size_t GetLevelsBelow(size_t which) const;
  const Levels& GetLevels() const { return levels_; }
  // Takes the first generation of each shown dimension of which the grid has several members: a total alone
  // would be a single bar.
  ErrorCode ChooseLevels();
  const std::array<std::string, 2>& GetDimensionNames() const { return dimensionNames_; }

  // ---- The members of the other dimensions
  const RDOlapGridQualifyDimConditionList& GetDimensionConditions() const { return conditions_; }
  const std::vector<std::string>& GetMemberNames() const { return memberNames_; }  // as the grid shows them
  // Takes the chosen members, and else the first one that the grid shows. After a failure there are none.
  ErrorCode BuildDimensionConditions(const RDOlapGridQualifyDimConditionList& chosen = {});
  // Takes the conditions that were made for the grid as it is now, with a name for each.
  void SetDimensionConditions(RDOlapGridQualifyDimConditionList, std::vector<std::string> names);

  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  ErrorCode ResolveAfterLoad() override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&) override;

  struct Stored;

 private:
  ErrorCode LoadTSLVBody(QMTSLVStream&) override;
  Stored toStored() const;
  void takeStored(Stored);
  void noteGrid();
  bool isGridAsNoted() const;
  void followGrid();
  void nameDimensions();
  void nameMembers();
  void followNames();

  RDOlapGridObject* grid_ = nullptr;
  GridLayout layout_ = GridLayout::Rows;
  int32_t secondMode_ = 0;
  bool subdivided_ = false, bound_ = false;
  uint8_t gridNumber_ = 0;  // by which it finds the grid again
  RDOlapGridQualifyDimConditionList conditions_;
  std::vector<std::string> memberNames_;  // one for each condition
  Levels levels_{};
  std::array<std::string, 2> dimensionNames_;
  // The grid for which the conditions were made.
  PerAxis<RDOlapSelectionList> notedDimensions_;
  bool notedAliases_ = false;
};

}  // namespace vr

// What the report expert's page "Fields" offers of the cube that a report reads as a table. All of it is
// shown in one tree: the nodes of dimensions and members have an OLAPMemberItem, and those of parameters and
// formulas a VReportFieldListItem.
#pragma once
#include "designer/olap/members/member_views.h"
#include "report/fields/database_field.h"

namespace vr {

class RDFieldManager;

using OlapColumnReference = FieldReferenceTo<RDOLAPDatabaseFieldDefinition>;
// The report's fields for the dimensions and the values of its cubes, and for their generations.
std::vector<OlapColumnReference> CollectOlapFields(RDFieldManager&);

class CubeOffer {
 public:
  // What a cube offers, as lists show it. The first four are the member views.
  enum View : uint8_t { Members, Generations, Levels, TimeSeries, Variables, Formulas, ViewCount };

  explicit CubeOffer(RDFieldManager& fields) : fields_(fields) {}

  // Logs on to the server of the report's first cube. Fails as CubeMembers::Open does.
  ErrorCode Open();
  const CubeMembers& GetCube() const { return cube_; }
  const std::vector<OlapColumnReference>& GetDimensions() const { return dimensions_; }
  RDOLAPDatabaseFieldDefinition* GetValues() const { return values_.get(); }  // null before it is open
  RDOLAPDatabaseFieldDefinition* GetTimeDimension();                          // null: there is none
  bool
  HasLatest();  // Whether the server has a variable for the latest period. Its variables become parameters.

  // Replaces what the tree shows. The alias table is that of each dimension.
  ErrorCode Show(QMTreeCtrl&, View, const std::string& aliasTable);
  void Clear(QMTreeCtrl&);
  ErrorCode ExpandItem(QMTreeCtrl& tree, HTREEITEM node) { return members_.ExpandItem(tree, node); }
  ErrorCode ExpandSelected(QMTreeCtrl&);  // with all that lies below
  ErrorCode Relabel(QMTreeCtrl&, const RDFieldDefinition& dimension, const std::string& aliasTable);

 private:
  ErrorCode listFields(QMTreeCtrl&, View);

  RDFieldManager& fields_;
  CubeMembers cube_;
  OLAPMemberTreeFiller members_{cube_};
  std::vector<OlapColumnReference> dimensions_;
  OlapColumnReference values_{nullptr, CountedAs::Hold};
  FieldItems listed_;  // parameters or formulas
  std::optional<RDOLAPDatabaseFieldDefinition*> timeDimension_;
  std::optional<bool> hasLatest_;
};

}  // namespace vr

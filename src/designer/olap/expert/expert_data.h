// What the OLAP expert works on while it runs. What the user chooses lies in the settings of the report
// experts (ReportExpertInfo::olapGrid), from which the report is built; the report itself changes only by its
// tables, and only if it is new.
//
//   OLAPGridExpertData data(settings);
//   if (auto e = data.Start()) return e;
//   if (auto e = data.SetCube(cube)) return e;        // all dimensions are sliced now
//   data.choice().dimensions[Axis::Rows].push_back(...);
#pragma once
#include "database/access/registry/session_handle.h"
#include "database/drivers/sql_driver.h"
#include "designer/experts/report_expert_info.h"

namespace vr {

class RDArea;
class RDAreaPair;
class RDOlapDimensionFieldDefinition;

// What the caller of the expert knows already. The expert opens the database at once.
struct OlapExpertStart {
  std::string databaseName, databaseType;
  std::string connectionString;  // scrambled (olap/cubes/text_scrambler.h)
  std::string layoutFile;        // of another tool: the rows, columns and slices to begin with
  // ---- Once the layout is read
  bool deletesFile = false;
  bool finishes = false;  // The expert ends as if the user had pressed OK.

  RDOlapGridObject* grid = nullptr;  // the one to change; null: the report's first
  bool makesGrid = false;            // a new one, also in a report that exists
};

class OLAPGridExpertData {
 public:
  // The settings know the report.
  explicit OLAPGridExpertData(ReportExpertInfo&, OlapExpertStart = {});
  OLAPGridExpertData(const OLAPGridExpertData&) = delete;

  // Reads the first grid of the report, unless the caller wants a new one. A report without a grid is not for
  // this expert: the settings get the kind Standard. Without a report, the settings make a new one.
  ErrorCode Start();
  void Finish();  // when the user has confirmed his choice

  ReportExpertInfo& settings() const { return settings_; }
  RDReportDefinition& report() const { return settings_.GetReportDefinition(); }
  OlapGridChoice& choice() const { return settings_.olapGrid->choice; }
  GridStyleChoice& style() const { return settings_.gridStyle; }
  RDOlapGridObject* grid() const { return settings_.olapGrid->gridObject; }  // null: it is new
  bool IsNewGrid() const { return !grid(); }

  // ---- The cube
  // What the caller knows, with a readable connection string; nothing the second time.
  OlapExpertStart TakeStart() { return std::exchange(start_, {}); }
  RDOlapCubeInfo* GetCube() const { return settings_.olapGrid->cube.get(); }  // null: none is chosen yet
  // Takes a cube of the report, and begins the choice anew: a slice of each dimension, which the heading
  // names. For a new grid it logs on to the driver that shows the cube as tables, and adds these to the
  // report. After a failure the former cube stays; only when no table can be added, there is none.
  ErrorCode SetCube(RDOlapCubeInfo&);
  ErrorCode FindDimensionField(std::string_view dimension, RDOlapDimensionFieldDefinition*&) const;

  // Rows and columns that stay keep the names that formulas know them by, wherever they stand then.
  void SetDimensions(PerAxis<RDOlapSelectionList>);

  // ---- What there must be before other pages make sense. The checks tell the user what is missing.
  bool HasRowsAndColumns() const;
  bool CheckCube(CWnd* expert) const;
  bool CheckRowsAndColumns(CWnd* expert) const;

  // Copies the slice with all of its pages' fields and members. A grid of an outer group has only some of
  // them; the innermost has all, until the user has chosen others.
  ErrorCode ReadPage(const RDOlapGridQualifyDimCondition&,
                     std::unique_ptr<RDOlapGridQualifyDimCondition>&) const;

  // Call it after other dimensions are sliced than before. The heading then drops those that are no longer
  // sliced, and names each new one. Groups by dimensions that stand on rows or columns go.
  void FollowSlices(const std::vector<std::string>& slicedBefore);

  // ---- Removing groups of the report
  void RemoveGroupsOfDimension(std::string_view dimension);  // by any field of the dimension
  void RemoveGroupsBy(const std::vector<RDFieldDefinition*>&);
  void RemoveGroupsOfEmptySlices();  // of the dimensions that the grid shows with one member

 private:
  ErrorCode startFromReport();
  ErrorCode replaceTables(DBSessionHandle, const std::vector<SQLTableName>&);

  ReportExpertInfo& settings_;
  OlapExpertStart start_;
};

// Whether both make the same grid. One that is to stay as it is needs no command.
bool SameOlapChoices(const OlapGridChoice&, const OlapGridChoice&);

// The grid that the expert changes: in the details or the nearest section before them, or else after them.
// Null: there is none.
RDOlapGridObject* FindOlapGrid(const RDReportDefinition&);
// The grid that the expert keeps in this header: the one that it changes, or else the first of the same cube.
// Others are the user's. Null: there is none.
RDOlapGridObject* FindGridOfExpert(const ReportExpertInfo&, const RDArea& header);
// The area pair of the group by this field, or else the report's own.
RDAreaPair& FindGroupAreaPair(const RDReportDefinition&, const RDFieldDefinition&);

}  // namespace vr

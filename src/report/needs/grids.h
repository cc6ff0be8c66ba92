// What the report model asks of cross-tabs and OLAP grids. Report objects of these kinds derive from one of
// these classes too.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "framework/base/error.h"
#include "platform/base/types.h"
#include "report/fields/group_owner.h"
#include "values/field_type.h"

namespace vr {

class FieldCollector;
class OlapCube;
class RDFieldDefinition;
class RDGroupOptions;
class RDReportObject;

// What the clipboard form of a grid leaves out, because a copy gets its own: its number, and the names of the
// objects in it.
struct GridIdentity {
  uint8_t identifier = 0;
  std::vector<std::string> names;
};

// The heading of an OLAP grid.
struct HeadingSizes {
  Size heading;
  int32_t wrapWidth = 0;  // The heading's texts wrap there.
  std::vector<Size> texts;
};

// All that the layout of a grid follows from, besides its style and its borders.
struct GridSizes {
  std::vector<Size> objects;     // labels, totals and values
  int32_t totalLabelWidth = -1;  // while row labels are indented; -1: not set yet
  HeadingSizes heading;
};

class GridContents {
 public:
  virtual uint8_t GetGridIdentifier() const = 0;  // no other grid of its kind in the report has it
  virtual GridIdentity GetIdentity() { return {}; }
  // For a grid that undo brings back. It does not take a number that another grid has by now.
  virtual void TakeIdentity(const GridIdentity&) {}
  // Visits its labels, totals and values.
  virtual void ForEachObject(const std::function<void(RDReportObject&)>&) const {}
  // Above 0 if one of its rows or columns has a specified order. The groups of the report then need the
  // formulas of their own orders too.
  virtual size_t GetDataKindCount() const = 0;
  virtual void CountLabels() = 0;             // Numbers the groups of its rows and columns anew.
  virtual ErrorCode RemoveEmptyGroups() = 0;  // Removes the groups and summaries whose field is gone.
  virtual std::optional<FieldType> GetRowColumnValueType(std::string_view name) const = 0;
  // As the formulas of its objects call them.
  virtual std::vector<std::string> GetRowColumnNames() const { return {}; }
  virtual void CollectValueGridFields(FieldCollector&) const = 0;

  // ---- For an object in one of its cells
  // The highest line among the other objects that stand in line with it; 0 if there are none.
  virtual int32_t GetLineHeightBeside(const RDReportObject&) const { return 0; }
  // All cells show that summary where they showed the object's.
  virtual void ReplaceSummary(RDFieldDefinition& summary, const RDReportObject& shownBy) {}
  virtual GridSizes GetSizes() const { return {}; }
  // Lays the grid out. Its shape must be that from which the sizes come.
  virtual void SetSizes(const GridSizes&) {}
  virtual void OnBorderChanged() {}

 protected:
  ~GridContents() = default;
};

class CrossTabContents : public GridContents {
 public:
  virtual size_t GetGroupCount() const = 0;
  virtual RDGroupOptions* GetGroup(size_t index) = 0;
  virtual RDGroupOptions* FindGroup(GroupOwner rowOrColumn, uint8_t index) = 0;
  // Null for groups that have no top or bottom N.
  virtual RDFieldDefinition* GetRankingSummary(const RDGroupOptions&) const { return nullptr; }
  // Removes the groups and summaries that use the field. The field may be deleted with its last use. Answers
  // false if nothing is left that a page could show.
  virtual bool RemoveField(const RDFieldDefinition*) { return false; }
  virtual void Refresh() = 0;  // Gives each row and column an order formula of its own again.

 protected:
  ~CrossTabContents() = default;
};

class OlapGridContents : public GridContents {
 public:
  virtual OlapCube* GetCubeInfo() const = 0;
  virtual void UpdateHeadings() = 0;
  // Answers the full rectangle that the grid would have if a heading, or a text in it, grew by so much. The
  // growth becomes what the heading has room for.
  virtual Rect GetRectForHeading(const RDReportObject&, Size& growth) const = 0;
  // Brings the grid in line with the dimensions that its cube has now. The flags say which are gone, as for
  // warnOfLostDimensions.
  virtual ErrorCode ReplaceDimension(const std::vector<RDFieldDefinition*>&, bool& missing,
                                     bool& dropped) = 0;

 protected:
  ~OlapGridContents() = default;
};

// The warning that dimensions are gone from a cube: `missing` ones on rows or columns, `dropped` ones of
// slices. Answers 0 when there are none.
ErrorCode warnOfLostDimensions(bool missing, bool dropped);

void registerGridClasses();  // Makes their classes known to archives. Called once, at start.

}  // namespace vr

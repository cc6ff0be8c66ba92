// One row or column of a grid: the grand total, or one level of groups. Only the axis tells them apart, so
// there are no classes for rows and for columns. Cross-tabs and OLAP grids have a kind of their own.
//
//   205 (row) 204 (column) { 203 { colour, size, position, header size, ... } }
//   210 (row) 206 (column) { 205 or 204 }   condition [label] [total]   211 (row) 207 (column)
//
// Lengths are twips. Positions count from the section's top left corner, as those of report objects do.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/grids/axis.h"
#include "engine/grids/grid_condition.h"
#include "framework/base/ref.h"
#include "report/formats/highlighting.h"

namespace vr {

class DSDataValue;
class DSGridNode;
class RDFieldObjectInCrossTab;
class RDGridCell;
class RDGridObjectDefinition;
class RDReportObject;
class RDTextObjectInCrossTab;
struct ObjectInGridFmtOptions;
struct ObjectLocation;

class RDGridGroup : public QMObject {
 public:
  ~RDGridGroup() override;

  Axis GetAxis() const { return axis_; }
  bool IsRow() const { return axis_ == Axis::Rows; }
  bool IsColumn() const { return axis_ == Axis::Columns; }
  RDGridObjectDefinition* GetDefinition() const { return definition_; }
  RDGridGroupCondition& GetCondition() const { return *condition_; }
  bool IsSpecifiedOrder() const { return condition_->IsSpecifiedOrder(); }
  // The innermost group is no total and has the names beside the cells, so neither option counts for it.
  bool IsSuppressed() const;  // its subtotal, or the grand total that it is
  bool IsLabelSuppressed() const;

  uint8_t GetGroupNumber() const { return number_; }  // among the groups of its side; a grand total keeps 0
  void SetGroupNumber(uint8_t);
  const std::string& GetAlias() const { return alias_; }  // what formulas call it
  void SetAlias(std::string);                             // The formulas of the report follow.
  Color colour = kNoColour;                               // behind its label and its total
  Color GetFillColour() const;   // Looks up the system colour that clients may choose.
  bool takesPartInCells = true;  // There are cells only where two such groups meet.

  // ---- The cells, in the order of the other side. The definition owns them.
  size_t GetCellCount() const { return cells_.size(); }
  RDGridCell* GetCellAt(size_t i) const { return i < cells_.size() ? cells_[i] : nullptr; }
  // The highest of a row, the widest of a column; null if all are alike.
  RDGridCell* GetLargestCell() const;

  // ---- The objects. The label shows the group's name, the total reads "Total".
  RDFieldObjectInCrossTab* GetLabel() const { return label_.get(); }
  RDTextObjectInCrossTab* GetTotal() const { return total_.get(); }
  // Creating a label or a total replaces the one before. Without a group-name field there is no label.
  ErrorCode CreateLabelObject(const ObjectInGridFmtOptions*);
  ErrorCode CreateTotalObject(const ObjectInGridFmtOptions*);
  void RemoveLabel() { label_ = nullptr; }  // The label's field is gone.
  void RebindLabel();
  void ResetObjectSizes();
  bool OwnsObject(const RDReportObject&) const;
  bool FindObject(const RDReportObject&, ObjectLocation&) const;
  RDReportObject* GetObject(const ObjectLocation&) const;

  // ---- Where it stands among the cells
  Rect GetRect() const { return rect_; }
  // Moves the group in one direction: downwards along Axis::Rows. Cells follow along the group's own axis.
  void SetPosition(Axis direction, int32_t);
  void ComputeSize();  // from its cells
  // Gives all its cells the rectangle's height in that row of objects, or its width. False if none holds it.
  bool ResizeObject(const RDReportObject&, const Rect&);

  // ---- The heading. All sizes but `header` count in the margin and the spacing of the first cell.
  Size header;  // what is reserved for the total
  Size GetCellMargins() const;
  Size GetObjectSpacing() const;
  void SetObjectSpacing(Axis direction, int32_t);  // in all its cells
  Size GetHeaderSize() const;
  void SetHeaderSize(Size);
  Size GetLabelSize() const;  // 0 without a label; likewise for the total
  Size GetTotalSize() const;
  void SetTotalSize(Size);
  Rect GetLabelRect() const;
  Rect GetTotalRect() const;
  void SetHeaderExtent(int32_t);  // the length along the axis that the heading spans
  // Places the label and the total. `end` says across the axis where the band of headings ends, and along it
  // where the label begins.
  virtual void PositionObjects(Point end);

  // ---- What the kinds answer differently
  virtual bool HasTotalAt(
      size_t position) const = 0;  // whether there is a total at that place of the side's list
  // What its label shows for a row or column of the values.
  virtual ErrorCode MakeLabelValue(const DSGridNode&, Ref<DSDataValue>&) const;

  // ---- Stored forms
  ErrorCode SaveTSLV(QMTSLVStream&) override;     // record 205 or 204
  virtual ErrorCode LoadTSLV(QMTSLVStream&) = 0;  // the kind's record, with all that follows
  ErrorCode SerializeEx(QMArchive&) final;        // reads the older form
  ErrorCode StoreToArchive(QMArchive&) const;
  // The present label stays and takes the stored one's looks; the total is replaced.
  ErrorCode LoadFromArchive(QMArchive&, RDSection*);

 protected:
  RDGridGroup(Axis, std::unique_ptr<RDGridGroupCondition>, RDGridObjectDefinition*, uint8_t number);

  // The kind's record around 205 or 204, then condition, label and total, then the kind's end mark.
  struct KindTags {
    uint16_t record, end;
  };
  ErrorCode SaveRecords(QMTSLVStream&, KindTags);
  ErrorCode LoadRecords(QMTSLVStream&, KindTags);
  // The older form differs in these between the kinds.
  virtual ErrorCode readArchivedCondition(QMArchive&);
  virtual ErrorCode readArchivedHeader(QMArchive&);

 private:
  friend class RDGridObjectDefinition;  // It keeps the lists of cells, and moves groups to the other side.
  // How ObjectLocation::cell names the objects of a heading.
  static constexpr size_t kObjectInLocation = 3;
  static constexpr uint16_t kTotalPlace = 0, kLabelPlace = 1;

  bool isInnermost() const;
  ErrorCode loadRecord(QMTSLVStream&);
  ErrorCode loadParts(QMTSLVStream&);
  const RDGridCell* measuringCell() const;
  Size roomAround() const;  // the margin and the spacing on each side of an object
  void placeInGrid(RDReportObject&, Point inSection) const;
  ErrorCode loadLabelLook(QMArchive&, RDSection*);
  ErrorCode loadTotal(QMArchive&, RDSection*);

  Axis axis_;
  RDGridObjectDefinition* definition_;
  std::unique_ptr<RDGridGroupCondition> condition_;  // never null
  std::vector<RDGridCell*> cells_;
  size_t place_ = 0;  // in the list of its side
  Rect rect_;
  std::unique_ptr<RDFieldObjectInCrossTab> label_;
  std::unique_ptr<RDTextObjectInCrossTab> total_;
  std::string alias_;
  uint8_t number_;
  bool hasLabel_ = false, hasTotal_ = false;  // as they were read
};

// Also called RDCrossTabRow and RDCrossTabColumn.
class RDCrossTabGroup : public RDGridGroup {
 public:
  explicit RDCrossTabGroup(Axis, RDGridObjectDefinition* = nullptr, uint8_t number = 0);

  const RDGroupOptions& GetGroupOptions() const;
  void SetGroupOptions(const RDGroupOptions&);  // The only way to change them. Attaches them to this group.

  bool HasTotalAt(size_t position) const override;
  ErrorCode MakeLabelValue(const DSGridNode&, Ref<DSDataValue>&) const override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;

 private:
  static constexpr KindTags kRowTags{210, 211}, kColumnTags{206, 207};

  ErrorCode readArchivedCondition(QMArchive&) override;
  ErrorCode readArchivedHeader(QMArchive&) override;
};

}  // namespace vr

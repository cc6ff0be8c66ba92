// The report object that shows a grid. Its size comes from what its definition holds.
//
//   184 { 158 { ... }, switches, bands, placed position, number, counts, name }
//   parts   the lines' table   columns   rows   cells
//
//             +-----------------+
//             |  column labels  |
//   +---------+-----------------+   the origin is where the three bands meet
//   |   row   |      cells      |
//   |  labels |                 |
//   +---------+-----------------+
#pragma once
#include "engine/grids/grid_definition.h"
#include "report/needs/grids.h"
#include "report/objects/field_object.h"
#include "report/objects/report_object.h"

namespace vr {

struct StoredGrid;

class RDGridObject : public RDReportObject, public GridCellOwner {
 public:
  static constexpr size_t kMostInReport = 255;  // of each kind

  RDGridObjectDefinition& GetDefinition() const { return *definition_; }
  RDGridStyle& GetStyle() const { return definition_->GetStyle(); }
  uint8_t GetGridNumber() const { return number_; }  // no other grid of its kind in the report has it
  size_t GetGroupNumber() const;  // which group's area it stands in, from 1; 0 for other areas
  bool HasCellMargins() const;
  void SetCellMargins(bool);  // Lays nothing out.

  // ---- Layout
  virtual void Layout();  // Sizes the grid and places its rows and columns.
  // Places the rows and columns anew if the grid has moved since. Readers of their places call it first.
  void followPosition() const;
  // Makes the cells of a row equally high and those of a column equally wide. False if they were.
  bool UnifyCellSizes();
  virtual Point GetOrigin() const { return {bands_.cx, bands_.cy}; }
  virtual Rect GetBodyRect() const { return GetContentRect(); }  // without a heading beside it
  // The labels' bands as pages show them: without suppressed labels.
  virtual int32_t GetRowLabelBandWidth() const { return 0; }
  virtual int32_t GetColumnLabelBandHeight() const { return bands_.cy; }
  // The room that a line takes: 0 if the grid shows no lines, or neither the kind nor a partner is drawn.
  virtual int32_t GetGridLineWidth(GridLineKind) const;
  bool IsGridLineDrawn(GridLineKind) const;

  // ---- For clients and the design view
  struct Hit {
    VRGridObjectCursorHitType type = vrHitNothing;
    int32_t row = -1, column = -1;
    RDReportObject* object = nullptr;
  };
  virtual Hit GetCursorHitInfo(Point inSection) const;
  virtual ErrorCode Pivot() { return definition_->Pivot(); }
  void CollectOrderFields(std::vector<RDFieldDefinition*>&, bool customOrder) const;

  // ---- What the report asks of grids of both kinds (report/needs/grids.h)
  GridIdentity GetIdentity() const;
  void TakeIdentity(const GridIdentity&);
  void ReplaceSummary(RDFieldDefinition& summary, const RDReportObject& shownBy);
  GridSizes GetSizes() const;
  void SetSizes(const GridSizes&);

  // ---- Undo. All that commands on grids can change; the place, the number and the names stay.
  virtual ErrorCode StoreLayout(QMArchive&) { return QMSetError(error::notSupported); }
  // Replaces what the grid has. After a failure it is empty.
  virtual ErrorCode LoadLayout(QMArchive&) { return QMSetError(error::notSupported); }

  // ---- GridCellOwner
  void ResizeCell(RDReportObject&, const Rect&) override;  // also a label or a total
  void RemoveCellObject(RDReportObject&) override;

  // ---- RDReportObject
  bool CanResize() const override { return false; }
  ErrorCode SetSection(RDSection*) override;
  void SetRect(const Rect&) override;
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  bool ContainsObject(const RDReportObject&) const override;
  bool GetObjectLocation(const RDReportObject&, ObjectLocation&) const override;
  RDReportObject* GetObjectAtLocation(const ObjectLocation&) const override;
  ErrorCode UpdateAfterChange() override;  // Names its objects, when all stored names are known.
  void InvalidateLayout() override;
  void OnDefaultFormatsChanged() override;
  ErrorCode WriteBounds(QMTSLVStream&) override;
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color>) override;
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*) override;

 protected:
  RDGridObject();                     // Makes an empty object, to be filled by reading.
  explicit RDGridObject(RDSection*);  // The kind then sets its definition.
  ~RDGridObject() override;

  // Enters the list of the report of its section, if there is one. With a new number, which no other grid
  // has, it answers error::memoryFull if the report can take no more.
  enum class Numbered { Anew, AsStored };
  ErrorCode joinReport(Numbered);
  // What the clipboard form has beyond that of a report object.
  ErrorCode storeOptions(QMArchive&) const;
  ErrorCode loadOptions(QMArchive&);
  void forEachObject(const std::function<void(RDReportObject&)>&) const;  // of rows, then columns, then cells
  // Call it after reading. Lengths that no edit could have made answer error::notSupported.
  ErrorCode layOutStored();
  ErrorCode loadLists(
      QMTSLVStream&);  // rows, columns and cells, which the records announce; joins the report
  void PositionRowsAndColumns() const;
  // The lines around the three bands and between their rows and columns, in section coordinates.
  virtual void listLines(std::vector<GridLine>&) const;
  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode SaveParts(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;

  std::unique_ptr<RDGridObjectDefinition>
      definition_;  // each kind makes its own at once; never null after that
  uint8_t number_ = 0;
  // What the record says, for reading what follows it.
  struct {
    PerAxis<uint16_t> groups;
    uint16_t cells = 0;
  } announced_;

 private:
  StoredGrid stored() const;
  void adopt(const StoredGrid&);
  void leaveReport();
  int32_t layOutHeadings(Axis);  // Answers the length of the labels' band, without its borders.
  int32_t layOutSideBySide(Axis);
  int32_t layOutIndented();
  void resizeWithin(RDReportObject&, const Rect&);
  void resizeHeading(Axis, size_t place, bool isLabel, const Rect&);
  void shareGrowth(Axis, size_t first, size_t end, int32_t growth);

  RDReportDefinition* listedIn_ = nullptr;
  Size bands_;            // the width of the row labels and the height of the column labels
  mutable Point placed_;  // where the grid stood when its rows and columns were placed
};

// A grid that the report knows as one of its kind: CrossTabContents or OlapGridContents.
template <class Contents>
class RDGridObjectOf : public RDGridObject, public Contents {
 public:
  uint8_t GetGridIdentifier() const override { return GetGridNumber(); }
  GridIdentity GetIdentity() override { return RDGridObject::GetIdentity(); }
  void TakeIdentity(const GridIdentity& identity) override { RDGridObject::TakeIdentity(identity); }
  void ForEachObject(const std::function<void(RDReportObject&)>& visit) const override {
    forEachObject(visit);
  }
  void CountLabels() override {
    for (Axis axis : kAxes) definition_->Renumber(axis);
  }
  std::optional<FieldType> GetRowColumnValueType(std::string_view name) const override {
    return definition_->FindGroupValueType(name);
  }
  std::vector<std::string> GetRowColumnNames() const override { return definition_->GetGroupNames(); }
  int32_t GetLineHeightBeside(const RDReportObject& object) const override {
    return definition_->GetLineHeightBeside(object);
  }
  void ReplaceSummary(RDFieldDefinition& summary, const RDReportObject& shownBy) override {
    RDGridObject::ReplaceSummary(summary, shownBy);
  }
  GridSizes GetSizes() const override { return RDGridObject::GetSizes(); }
  void SetSizes(const GridSizes& sizes) override { RDGridObject::SetSizes(sizes); }
  void OnBorderChanged() override { Layout(); }

 protected:
  using RDGridObject::RDGridObject;
};

}  // namespace vr

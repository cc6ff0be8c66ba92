// An OLAP grid in a section: the values of a cube, by members on rows and columns. A heading beside it names
// the members of all other dimensions.
//
//   187 { 184 { ... }, aliases, slices, cube, selections of columns, of rows, and for each column and row the
//   place of its selection, size without the heading }   selections of columns, of rows   parts   slices
//   heading   188
#pragma once
#include "engine/grids/object/grid_object.h"
#include "olap/grid/olap_grid_definition.h"

namespace vr {

class FieldSink;
class RDOlapGridSectionHeadingObject;

extern const ObjectKind kOlapGridObjectKind;

// What a grid tells its dependents, besides HintDeleted. Whoever keeps its values drops them at
// HintValuesOutdated. No other hint may have the same number (report/hints.h).
enum OlapGridHint : int32_t {
  HintSlicesChanged = 13,  // or whether members are shown by aliases
  HintSidesSwapped = 1071,
  HintValuesOutdated = 1072,
  HintMembersRead = 1073,  // anew from the cube, which may call them otherwise now
};

class RDOlapGridObject : public RDGridObjectOf<OlapGridContents> {
 public:
  // What its heading adds to the things that the cursor can hit.
  static constexpr VRGridObjectCursorHitType kHitHeading{9}, kHitHeadingText{10};

  RDOlapGridObject();  // Makes an empty object, to be filled by reading.
  // Makes a grid with a heading, but without rows and columns; null if the report can take no more. The cube
  // is found among those of the report, or added.
  static std::unique_ptr<RDOlapGridObject> CreateNew(RDSection&, const RDOlapCubeInfo&,
                                                     std::unique_ptr<RDOlapGridStyle>);
  ~RDOlapGridObject() override;

  RDOlapGridDefinition& GetDefinition() const { return static_cast<RDOlapGridDefinition&>(*definition_); }
  RDOlapGridStyle& GetStyle() const { return GetDefinition().GetStyle(); }

  // ---- The heading: null only while it is being read
  RDOlapGridSectionHeadingObject* GetHeading() const { return heading_.get(); }
  void SetHeading(std::unique_ptr<RDOlapGridSectionHeadingObject>);
  void GetHeadingSettings(OLAPItemEntry&) const;
  // With `force` the heading gets the size that a new one has, also where its placement stays.
  ErrorCode SetHeadingSettings(const OLAPItemEntry&, bool force = false);

  // Changes the definition's cube, and the heading.
  ErrorCode ChangeCube(const RDOlapCubeInfo&);

  // ---- OlapGridContents
  size_t GetDataKindCount() const override { return 0; }
  ErrorCode RemoveEmptyGroups() override { return 0; }
  void CollectValueGridFields(FieldCollector&) const override {}
  OlapCube* GetCubeInfo() const override;
  void UpdateHeadings() override;  // Also called ClearHeadingObjects.
  Rect GetRectForHeading(const RDReportObject&, Size& growth) const override;
  GridSizes GetSizes() const override;
  void SetSizes(const GridSizes&) override;
  // Also called ReconcileDimensions, as in the definition.
  ErrorCode ReplaceDimension(const std::vector<RDFieldDefinition*>&, bool& missing, bool& dropped) override;

  // ---- RDGridObject
  ErrorCode StoreLayout(QMArchive&) override;
  ErrorCode LoadLayout(QMArchive&) override;
  void Layout() override;  // Also called BuildCells.
  Point GetOrigin() const override;
  Rect GetBodyRect() const override;
  int32_t GetRowLabelBandWidth() const override;
  Hit GetCursorHitInfo(Point inSection) const override;
  ErrorCode Pivot() override;  // Also called SwapRowsAndColumns.

  // ---- RDReportObject
  const ObjectKind& kind() const override { return kOlapGridObjectKind; }
  ErrorCode SetSection(RDSection*) override;
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  bool GetObjectLocation(const RDReportObject&, ObjectLocation&) const override;
  RDReportObject* GetObjectAtLocation(const ObjectLocation&) const override;
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color>) override;
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override;
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*) override;

 protected:
  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode SaveParts(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;

 private:
  RDOlapGridObject(RDSection&, std::unique_ptr<RDOlapGridStyle>);

  Point bodyOffset() const;
  ErrorCode loadHeading(QMTSLVStream&);
  ErrorCode storeContents(QMArchive&);
  ErrorCode loadContents(QMArchive&, RDSection&);

  std::unique_ptr<RDOlapGridSectionHeadingObject> heading_;
  Size body_;  // without the heading
  // What the record holds besides the grid's, also for reading what follows it.
  struct Stored {
    ErrorCode Transfer(FieldSink);

    bool useAliases = true;
    uint16_t slices = 0, cube = 0;
    PerAxis<uint16_t> selections;
    PerAxis<std::vector<uint16_t>> places;  // of each group's selection
    Size body;                              // Readers find it anew.
  } announcedParts_;
};

void registerOlapGridClasses();  // Makes their classes known to archives. Called once, at start.

}  // namespace vr

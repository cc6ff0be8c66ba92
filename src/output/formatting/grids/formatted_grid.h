// A grid on one page. What is too wide goes on in further pieces to the right, each on a sheet of its own,
// and what is too high on the next page. All pieces of a page show the same rows. Lengths are twips, and
// positions within a piece count from its top left corner.
//
//   shown_lines.h        which rows and columns of the values are shown
//   grid_layout.cpp      what fits on this page, and in which piece
//   grid_cells.cpp       the objects in cells and headings
//   room_for_names.h     which columns and row labels are wider than in the design
//   room_for_values.h    the same for their numbers
//   heading_room.h      how much room that leaves for each heading
//   grid_headings.cpp    where the headings lie, and what they cover
//   shown_names.h        names that still have no room
//   grid_drawing.cpp     lines, backgrounds, and what lies at a point
//   grid_page_record.cpp the grid in the content of a page
#pragma once
#include <memory>
#include <memory_resource>
#include <vector>

#include "engine/grids/object/grid_lines.h"
#include "engine/value_grids/value_grid.h"
#include "framework/base/pool.h"
#include "output/formatting/objects/formatted_object.h"
#include "output/formatting/objects/in_grid_cell.h"

namespace vr {

class PFFormattedGridObject;
class RDFieldObjectInCrossTab;
class RDGridCell;
class RDGridObject;

// Where the objects of a cell or a heading stand, and what their conditional formulas see.
class PFGridPlace : public GridCellValues {
 public:
  PFGridPlace(PFFormattedGridObject& piece, const Rect& rect) : piece(piece), rect(rect) {}

  PFFormattedGridObject& piece;
  Rect rect;

 protected:
  // The groups of these rows and columns, with those around them.
  ErrorCode listGroups(std::initializer_list<const DSGridNode*>, std::vector<FLNamedValue>&) const;

 private:
  mutable GroupValueList groups_;
};

// One placed cell. Objects that show no value are null, so that the others keep their places; there are none
// where nothing is shown, as in most cells of a large grid. Also called PFCrossTabGridCell and
// PFOlapGridCell.
class PFGridCell final : public PFGridPlace, public Pooled<PFGridCell, 8192> {
 public:
  // The memory is for its list of objects, and must outlive it.
  PFGridCell(PFFormattedGridObject& piece, const Rect& rect, const RDGridCell& design,
             PerAxis<const DSGridNode*> nodes, PerAxis<uint16_t> place, std::pmr::memory_resource& memory)
      : PFGridPlace(piece, rect), design(design), nodes(nodes), place(place), objects(&memory) {}

  const RDGridCell& design;
  const PerAxis<const DSGridNode*> nodes;
  const PerAxis<uint16_t> place;  // among the rows and columns of the piece
  std::pmr::vector<std::unique_ptr<PFFormattedObject>> objects;

  ErrorCode GetCellContext(std::vector<FLNamedValue>& rowsAndColumns) const override;
  ErrorCode Format(const FormatRequest&, const DSGridCell&);
  // What the object shows: null for no value.
  ErrorCode GetSummaryValue(const DSGridCell&, size_t object, Ref<DSDataValue>&) const;

 private:
  ErrorCode makeObject(RDFieldObjectInCrossTab&, DSDataValue*, const FormatRequest&,
                       std::unique_ptr<PFFormattedObject>&);
  ErrorCode widenObject(size_t, int32_t wider);
};

// One row or column of a piece.
struct PFGridBand {
  const DSGridNode* node;
  uint32_t line;  // its place in the values, in display order
  Rect rect;      // of its cells
};

// What a heading covers in the table that is written with a page. That table counts the headings too.
struct TableLines {
  uint16_t first = 0, last = 0;
};

// The value of a group, or the title of its total. It may cover several rows or columns.
class PFGridHeading final : public PFGridPlace {
 public:
  enum Kind : uint8_t {
    Value,
    Total,
    Background,  // Lies behind indented labels, and shows nothing.
  };
  PFGridHeading(PFFormattedGridObject& piece, const DSGridNode& node, Kind kind)
      : PFGridPlace(piece, {}), node(node), kind(kind) {}

  const DSGridNode& node;
  const Kind kind;
  PerAxis<TableLines> lines;
  std::unique_ptr<PFFormattedObject> object;  // null if it shows nothing

  Axis GetAxis() const { return node.GetAxis(); }
  ErrorCode GetCellContext(std::vector<FLNamedValue>& rowOrColumn) const override;
  ErrorCode Format(const FormatRequest&);
  ErrorCode FitObject();  // into its rectangle
  Point GetInsets() const;
};

class PFFormattedGridObject : public PFFormattedObject {
 public:
  using Pieces = std::vector<std::unique_ptr<PFFormattedObject>>;

  ~PFFormattedGridObject() override;
  RDGridObject& GetGridObject() const;
  DSValueGrid* GetValueGrid() const { return values_.get(); }
  const RoomForNames& GetRoomForNames() const { return *room_; }
  PFFormattedGridObject* GetNextPiece() const { return nextPiece_; }
  bool ShowsRowLabels() const { return showsRowLabels_; }
  const std::vector<PFGridBand>& GetBands(Axis axis) const { return bands_[axis]; }
  const std::vector<std::unique_ptr<PFGridCell>>& GetCells() const { return cells_; }
  const std::vector<std::unique_ptr<PFGridHeading>>& GetHeadings() const { return headings_; }
  // The lines that are drawn. They are listed once, for drawing and for saving.
  const std::vector<GridLine>& GetLines();

  struct Hit {
    enum Part : uint8_t { Nothing, Heading, Cell, SectionHeading, SectionHeadingText } part = Nothing;
    PFFormattedObject* object = nullptr;
  };
  virtual Hit HitTest(Point inSection) const;

  bool IsGrid() const override { return true; }
  bool IsSimpleObject() const override { return false; }
  bool CanSplit() const override { return true; }  // between two rows, also if its format keeps it together
  bool CanUsePlaceholder() const override { return IsVisible() && !noContent && !resumed_; }
  void SetPosition(Point) override;  // The further pieces keep their distance.
  ErrorCode Format(bool& dropped, const FormatRequest&) override;
  Pieces TakeFurtherPieces() override { return std::exchange(furtherPieces_, {}); }
  bool WidensPage() const override { return showsAnything(); }
  void StandAlone();  // From now on the piece knows nothing of the others, and is as wide as its own columns.
  ErrorCode Split(bool& kept, SplitRequest&) override;
  void FitToContent(QMDrawContext& measuring) override;
  void DrawContent(QMDrawContext&, const Rect& clip, Point offset) override;
  std::vector<const PFFormattedObject*> ListObjectsWithin() const override;
  void RegisterResources(PageContentWriter&) override;
  ErrorCode Save(PageContentWriter&, Point offset) override;

  // ---- What the kinds supply
  virtual ErrorCode FetchValueGrid(DSRecordReader&, Ref<DSValueGrid>&) = 0;  // null if there are no values
  // Whether the title of a total also stands beside the lines of its group, and for which members.
  virtual bool StretchesTotalHeadings() const { return false; }
  virtual bool SharesHeadingNode(const DSGridNode& member, const DSGridNode& total) const { return false; }
  // What the next page needs to go on at that row of the values.
  virtual PFSplitState CreateSplitState(uint32_t row) const;

  // ---- For a heading that stands above or beside the grid
  virtual Point GetOrigin() const { return {}; }  // where the grid itself begins
  virtual void AdjustForHeading(Rect&) const {}   // Takes the heading's room off.
  virtual ErrorCode SaveHeading(PageContentWriter&, Point offset) { return 0; }
  // What shows the heading, or a text of it; null if that is not on this page.
  virtual PFFormattedObject* FindHeadingObject(const RDReportObject&) const { return nullptr; }

 protected:
  explicit PFFormattedGridObject(RDGridObject&, PFFormattedSection* = nullptr);

  // Lays out this piece and all to its right, once the values are there.
  virtual ErrorCode LayoutPieces(bool& dropped, const FormatRequest&);
  virtual std::unique_ptr<PFFormattedGridObject> createPiece() const = 0;  // an empty one of the same kind
  virtual void coverHeading() {}  // Makes the object as large as its heading at least.
  virtual void listLines(std::vector<GridLine>&) const;
  int32_t lineWidth(GridLineKind) const;
  bool isLineDrawn(GridLineKind) const;
  bool isLineSeen(GridLineKind) const;  // False also for a line that is drawn without a colour.
  // False also for the first piece of a grid that has no room on its sheet. All of it stands on the next one.
  bool showsAnything() const { return !bands_.rows.empty() && (!bands_.columns.empty() || namesEnd_); }
  Rect getBody() const;  // all cells of the piece; without a width if it only names the rows
  struct LineEdges {
    int32_t begin, end;
  };
  LineEdges edgesAt(GridPlace) const;  // the sides of the lines there

 private:
  struct PieceStart;
  friend class PFGridHeading;

  void clear();
  ErrorCode format(bool& dropped, const FormatRequest&);
  void takeRoomForNames(bool isTorn);
  bool fitsSheet(const FormatRequest&) const;  // with all columns, and the room for names that it has
  // Places the rows that fit, and answers the first that does not.
  std::optional<uint32_t> placeRows(uint32_t first, int32_t room);
  // Places the columns that fit on its sheet, and answers where the next piece starts.
  std::optional<PieceStart> placeColumns(const PieceStart&, const FormatRequest&);
  void widenForNames(int32_t room);
  void alignBands();
  ErrorCode formatContent(const FormatRequest&);
  ErrorCode formatCells(const FormatRequest&);
  PFFormattedGridObject& addPiece(PFFormattedGridObject& before, int32_t left);
  int32_t ownWidth() const;                             // without the pieces that follow
  void addLastLine(const PFFormattedGridObject& last);  // its room, where lines have no width
  void updateSizes(int32_t room);
  int32_t rowLabelBandWidth() const;
  void continueAt(uint32_t row, FLVariableSnapshot* nextPage);
  ErrorCode removeRowsFrom(size_t count);

  // ---- Headings
  ErrorCode makeHeadings(Axis, const FormatRequest&);
  ErrorCode makeIndentedHeadings(const FormatRequest&);
  ErrorCode addHeading(const DSGridNode&, PFGridHeading::Kind, const FormatRequest&, PFGridHeading*&);
  uint16_t countHeadingLines(Axis) const;  // the table's rows above, or columns beside, the cells

  // ---- Drawing
  struct HeadingEdges {  // those of its part of the grid that a heading touches
    bool left, top, right, bottom;
  };
  HeadingEdges edgesOf(const PFGridHeading&) const;
  void listBorder(GridLineKind, std::vector<GridLine>&) const;
  void listHeadingLines(const PFGridHeading&, std::vector<GridLine>&) const;
  // The lines below a row, column or heading, and to its right.
  PerAxis<GridLineKind> linesBehind(Axis, const PFGridBand&) const;
  PerAxis<GridLineKind> linesBehind(const PFGridHeading&) const;
  // What a background fills: it takes also the place of lines behind it that are not seen.
  Rect filledRect(Rect, const PerAxis<GridLineKind>& behind) const;
  void drawBands(QMDrawContext&, const Rect& clip, Point offset) const;
  void drawHeadingBackground(QMDrawContext&, const PFGridHeading&, Point offset) const;
  void fillBackground(QMDrawContext&, Rect, const PerAxis<GridLineKind>& behind, Color) const;

  // ---- In the content of a page
  ErrorCode saveBands(PageContentWriter&, Point at) const;
  ErrorCode saveHeadings(PageContentWriter&, Point at, Point offset) const;

  Ref<DSValueGrid> values_;
  std::shared_ptr<const RoomForNames> room_;
  bool isTorn_ = false;  // It has room for the names of groups that are torn between pages.
  PerAxis<std::vector<PFGridBand>> bands_;
  std::pmr::monotonic_buffer_resource cellMemory_;
  std::vector<std::unique_ptr<PFGridCell>> cells_;  // column by column
  std::vector<std::unique_ptr<PFGridHeading>> headings_;
  std::vector<int32_t> labelColumns_;  // where the second column of indented labels begins, and the next
  std::optional<std::vector<GridLine>> lines_;  // none until they are needed
  Pieces furtherPieces_;                        // until they are taken
  PFFormattedGridObject *nextPiece_ = nullptr, *previousPiece_ = nullptr;
  int32_t lastLineEnd_ = INT32_MAX;  // where the sheet ends on which the piece does
  int32_t namesEnd_ = 0;             // of a piece that only names the rows, as no column has room beside them
  bool showsRowLabels_ = true;
};

}  // namespace vr

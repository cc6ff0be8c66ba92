// What of a grid fits on a page, and how its columns are shared out among pieces.
#include <numeric>

#include "engine/grids/object/grid_object.h"
#include "output/formatting/grids/formatted_grid.h"
#include "output/formatting/grids/room_for_names.h"
#include "output/formatting/grids/shown_lines.h"
#include "output/formatting/objects/split_state.h"
#include "report/formats/border.h"
#include "report/sources/record_reader.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

constexpr int32_t kPieceGap = 60;             // before a piece at the left edge of its sheet
constexpr int32_t kFarthest = INT32_MAX / 4;  // Nobody prints miles of paper, and sums stay in range.
constexpr int32_t kThinLine = 20;             // room for a last line that has no width

// The group's rectangle belongs to the design, so every line of one group has the same length
// here: its height for a row, its width for a column.
int32_t lengthOf(const DSGridNode& line) {
  return along(line.GetAxis(), line.GetGroup().GetRect()).length();
}

bool showsColumns(const DSValueGrid& values) {
  for (uint32_t i = 0; i < values.GetCount(Axis::Columns); ++i)
    if (!IsLineHidden(values.GetNode(Axis::Columns, i))) return true;
  return false;
}

}  // namespace

PFFormattedGridObject::PFFormattedGridObject(RDGridObject& grid, PFFormattedSection* section)
    : PFFormattedObject(grid, section) {}
PFFormattedGridObject::~PFFormattedGridObject() = default;

// The cast holds because the constructor takes nothing but an RDGridObject.
RDGridObject& PFFormattedGridObject::GetGridObject() const {
  return static_cast<RDGridObject&>(GetReportObject());
}

int32_t PFFormattedGridObject::lineWidth(GridLineKind kind) const {
  return GetGridObject().GetGridLineWidth(kind);
}

bool PFFormattedGridObject::isLineDrawn(GridLineKind kind) const {
  return GetGridObject().IsGridLineDrawn(kind);
}

// The area of the cells, measured from the object's position, without row names or column
// headings. It reads the rows' top and bottom and the columns' left and right, which are set when
// bands are placed; alignBands fills in the other edges from it. A piece that has only names gets
// a body without width at namesEnd_.
Rect PFFormattedGridObject::getBody() const {
  if (!showsAnything()) return {};
  if (bands_.columns.empty())
    return {namesEnd_, bands_.rows.front().rect.top, namesEnd_, bands_.rows.back().rect.bottom};
  return {bands_.columns.front().rect.left, bands_.rows.front().rect.top, bands_.columns.back().rect.right,
          bands_.rows.back().rect.bottom};
}

void PFFormattedGridObject::SetPosition(Point position) {
  // The following pieces move by the same distance, so position_ must still hold the old place
  // here. If this piece goes from 100 to 150, one at 900 goes to 950, and the call passes on down
  // the chain.
  if (nextPiece_) nextPiece_->SetPosition(nextPiece_->position_ + (position - position_));
  position_ = position;
}

void PFFormattedGridObject::clear() {
  headings_.clear();
  cells_.clear();
  // The cells are emptied first, so that none is left when their memory is released.
  cellMemory_.release();
  bands_ = {};
  labelColumns_.clear();
  namesEnd_ = 0;
  lines_.reset();
  furtherPieces_.clear();
  // This points into furtherPieces_, whose pieces have just been destroyed.
  nextPiece_ = nullptr;
  values_ = nullptr;
}

// ---- Formatting

ErrorCode PFFormattedGridObject::Format(bool& dropped, const FormatRequest& request) {
  continued_ = false;
  clear();
  const ErrorCode failure = guarded([&] { return format(dropped, request); });
  // Any other failure is reported as gridDoesNotFit too, with the first error handed on to
  // QMSetError.
  return failure && failure != error::gridDoesNotFit ? QMSetError(error::gridDoesNotFit, failure) : failure;
}

ErrorCode PFFormattedGridObject::format(bool& dropped, const FormatRequest& request) {
  if (auto e = ResolveFormats({&request.reader})) return e;
  takeDesignBounds();
  if (!IsVisible()) return 0;
  if (auto e = FetchValueGrid(request.reader, values_)) return e;
  if (!values_) return 0;
  // On a resumed page the lines hidden so far must stay hidden, because the row in the split state
  // was chosen with them.
  if (!resumedFrom(request.pageStateIn)) ForgetHiddenLines(*values_);
  return LayoutPieces(dropped, request);
}

// Where a piece takes up the columns. The default is the first column on the first sheet, with the
// rows not yet named.
struct PFFormattedGridObject::PieceStart {
  uint32_t column = 0;
  int32_t sheet = 0;     // to the right of that on which the grid begins
  bool isNamed = false;  // An earlier piece has named the rows.
};

// Rows are placed once, for all pieces; then each pass of the loop fills one piece with columns
// until none are left over. The order matters: the room for names must be known before columns are
// placed, and bands must be aligned before the content is formatted.
ErrorCode PFFormattedGridObject::LayoutPieces(bool& dropped, const FormatRequest& request) {
  const int32_t top = resumed_ ? position_.y : std::max(position_.y - request.sectionOffset, 0);
  // The room is measured from the object's top, as the bands are. With a limit of 15000, a
  // position of 3000, a section offset of 1000 and a border of 20, it is 15000 - 2000 - 20 =
  // 12980.
  const int32_t room = toTwips(int64_t(request.bottomLimit) - top - GetBottomBorderExtent());
  const PFSplitState* before = resumedFrom(request.pageStateIn);

  std::optional<uint32_t> rest;
  if (showsColumns(*values_))  // Rows without columns would fill pages with nothing.
    rest = placeRows(before ? before->row : 0, room);
  // All pages of a grid have the widths of the first.
  const bool goesOn = before && before->row;
  // A state with row 0 has the grid begin on this page, so the choice is made afresh; otherwise it
  // comes from the page before.
  takeRoomForNames(goesOn ? before->isTorn : rest.has_value());
  // A name that is cut where its group is torn is better than a further sheet for each page.
  if (!goesOn && isTorn_ && !fitsSheet(request)) takeRoomForNames(/*isTorn=*/false);
  if (rest && bands_.rows.empty()) {
    // At the top of a page, where no other page has more room either, the grid can never go on.
    if (request.noRetry && request.pageStateOut && top <= GetTopBorderExtent())
      return QMSetError(error::gridDoesNotFit);
    // Not even one row fits. The caller learns this from `dropped`, not from an error.
    dropped = true;
    return 0;
  }
  // This comes before any piece is added, since addPiece copies continued_.
  if (rest) continueAt(*rest, request.pageStateOut);

  PFFormattedGridObject* piece = this;
  for (std::optional<PieceStart> start = PieceStart{}; start;) {
    // An empty result means that this is the last piece.
    start = piece->placeColumns(*start, request);
    piece->alignBands();
    if (noContent) break;                  // The piece's width does not matter then.
    if (piece->showsAnything() || !start)  // Else all of it stands on the next sheet.
      if (auto e = piece->formatContent(request)) return e;
    if (request.reader.CheckCancel()) {
      dropped = true;
      return 0;
    }
    if (!start) break;
    // The left border lies before the piece.
    const int32_t gap = std::max(kPieceGap, lineWidth(GridLineKind::RowLabelsRight));
    const int32_t distance = request.furtherSheets ? request.furtherSheets->distance : request.rightLimit;
    // Positions count from the section, sheets from the left edge of the first one. Sheet 1 at a
    // distance of 11000, with a gap of 60 and a section at 500, gives 10560. The call is made on
    // the first piece, which thereby owns all the others.
    piece = &addPiece(*piece, toTwips(int64_t(start->sheet) * distance + gap - request.sectionLeft));
    if (request.furtherSheets) piece->border_ = border_;
  }
  updateSizes(room);
  return 0;
}

void PFFormattedGridObject::takeRoomForNames(bool isTorn) {
  isTorn_ = isTorn;
  // The result is kept with the values, one for each state of isTorn, so pieces and pages that
  // share the values measure names only once.
  std::shared_ptr<const RoomForNames>& names = values_->roomForNames[isTorn];
  if (!names) names = std::make_shared<RoomForNames>(FindRoomForNames(*values_, isTorn));
  room_ = names;
}

// ---- Rows and columns

bool PFFormattedGridObject::fitsSheet(const FormatRequest& request) const {
  const int32_t between = lineWidth(GridLineKind::CellsVertical);
  // This sum is never smaller than the end that placeColumns finds before it widens anything: it
  // adds an inner line behind the last column as well. Three columns with lines of 20 between them
  // and 30 at the right take 90 for lines here, but 70 there.
  int64_t end = int64_t(request.sectionLeft) + GetOuterRect().right - GetRect().right + position_.x +
                GetOrigin().x + rowLabelBandWidth() + lineWidth(GridLineKind::CellsRight);
  for (uint32_t i = 0; i < values_->GetCount(Axis::Columns); ++i) {
    DSGridNode& column = values_->GetNode(Axis::Columns, i, GridOrder::Display);
    if (!IsLineHidden(column)) end += lengthOf(column) + room_->widerColumns[i] + between;
  }
  return end < request.rightLimit;
}

// Depends on room_, so takeRoomForNames must have been called before.
int32_t PFFormattedGridObject::rowLabelBandWidth() const {
  const std::vector<int32_t>& wider = room_->widerRowLabels;
  return GetGridObject().GetRowLabelBandWidth() + std::accumulate(wider.begin(), wider.end(), 0);
}

// Returns the first row that finds no room, or nothing if all fit. The index counts hidden rows
// too, so the next page can start from it directly.
std::optional<uint32_t> PFFormattedGridObject::placeRows(uint32_t first, int32_t room) {
  const int32_t between = lineWidth(GridLineKind::CellsHorizontal);
  // Any row may turn out to be the last, so the wider of both lines must fit below each. With
  // headings of 400, rows of 300, lines of 20 and 30 and a room of 1100, the rows end at 730 and
  // 1050 with their line; the third would end at 1370, so 2 is returned.
  const int32_t behind = std::max(between, lineWidth(GridLineKind::CellsBottom));
  int64_t y = int64_t(GetOrigin().y) + GetGridObject().GetColumnLabelBandHeight();
  for (uint32_t i = first; i < values_->GetCount(Axis::Rows); ++i) {
    DSGridNode& row = values_->GetNode(Axis::Rows, i, GridOrder::Display);
    if (IsLineHidden(row)) continue;
    const int32_t height = lengthOf(row);
    if (y + height + behind > room) return i;
    // The check above keeps y within 32 bits. Left and right stay 0 until alignBands.
    bands_.rows.push_back({&row, i, {0, int32_t(y), 0, int32_t(y + height)}});
    y += height + between;
  }
  return {};
}

// Fills this piece from start.column on and returns where the next one begins, if there is one.
// `x` counts from the object's left edge, while `end` and endOf count from the left edge of the
// first sheet.
std::optional<PFFormattedGridObject::PieceStart> PFFormattedGridObject::placeColumns(
    const PieceStart& start, const FormatRequest& request) {
  const GridOptions& options = GetGridObject().GetStyle().options;
  const int32_t between = lineWidth(GridLineKind::CellsVertical);
  const int32_t border = GetOuterRect().right - GetRect().right;
  const int32_t behind = std::max(between, lineWidth(GridLineKind::CellsRight)) + border;
  const FurtherSheets further =
      request.furtherSheets.value_or(FurtherSheets{request.rightLimit, request.rightLimit});
  // Only where sheets follow at once do they show a column that is torn between them.
  const bool cuts = (options.keepColumnsTogether || request.furtherSheets) && further.distance > 0;
  const auto endOf = [&](int64_t sheet) {
    // With a right limit of 11000, a distance of 12000 and a width of 11500, sheet 0 ends at 11000
    // and sheet 2 at 24000 + 11500 = 35500.
    return sheet * further.distance + (sheet ? further.width : request.rightLimit);
  };
  const int64_t left = int64_t(request.sectionLeft) + position_.x;
  showsRowLabels_ = !start.isNamed || options.repeatRowLabels;
  int64_t x = int64_t(GetOrigin().x) + (showsRowLabels_ ? rowLabelBandWidth() : 0);
  int64_t sheet = start.sheet;
  if (cuts && (sheet || !request.furtherSheets))  // The names may end on a later one.
    sheet = std::max(sheet, (left + x) / further.distance);
  std::optional<PieceStart> next;
  for (uint32_t i = start.column; i < values_->GetCount(Axis::Columns); ++i) {
    DSGridNode& column = values_->GetNode(Axis::Columns, i, GridOrder::Display);
    if (IsLineHidden(column)) continue;
    const int32_t width = lengthOf(column) + room_->widerColumns[i];
    const int64_t end = left + x + width + behind;
    // Columns from here on are not placed, and no further piece is asked for.
    if (end > kFarthest) break;
    if (cuts && end >= endOf(sheet)) {
      // The piece has a column already, so this one simply opens the next piece. Below, it would
      // be the first, and moving it on is useful only if it finds more room there.
      if (!bands_.columns.empty()) {
        next = PieceStart{.column = i, .sheet = int32_t(sheet + 1), .isNamed = true};
        break;
      }
      const int32_t names = showsRowLabels_ ? rowLabelBandWidth() : 0;
      // With names of 2000 and a limit of 12000, a column ending at 12500 fits without them, as
      // 10500 is less. It then starts 2000 further left.
      if (start.isNamed && end - names < endOf(sheet)) {  // Repeated names give way.
        showsRowLabels_ = false;
        x -= names;
      } else if (!start.isNamed && names && left + x < endOf(sheet) &&
                 kPieceGap + width + behind < further.width) {
        // The names stay on this sheet by themselves, and the column goes to the next, where it
        // fits if names are not repeated. namesEnd_ tells getBody where this piece ends.
        namesEnd_ = toTwips(x);
        next = PieceStart{.column = i, .sheet = int32_t(sheet + 1), .isNamed = true};
        break;
      } else if (request.furtherSheets && !start.sheet) {
        // Nothing is placed here, not even names: isNamed stays false, so the next piece still
        // shows them. As its sheet is 1, this cannot happen twice.
        return PieceStart{.sheet = 1};  // where there is more room
      } else {
        // Later columns are judged by the sheet on which this one ends: at a distance of 12000, an
        // end of 30000 gives sheet 2.
        sheet = end / further.distance;  // A column that is wider than a sheet goes over several.
      }
    }
    bands_.columns.push_back({&column, i, {toTwips(x), 0, toTwips(x + width), 0}});
    x += width + between;
  }
  // Only a piece with a neighbour can have a torn group. The 1 keeps the widened end strictly
  // below the sheet's end, as the test in the loop demands.
  if (next || start.isNamed) widenForNames(toTwips(endOf(sheet) - 1 - behind - left - getBody().right));
  // Taken after widening, for ownWidth counts it. The 1 finds the sheet of the last twip: a piece
  // from 500 that is 11500 wide ends at 12000, which still belongs to sheet 0 at a distance of
  // 12000.
  if (further.distance > 0)
    lastLineEnd_ = toTwips(endOf((left + ownWidth() - 1) / further.distance) - border - request.sectionLeft);
  return next;
}

// Of a group that goes on at another sheet, only a narrow column may stand here, below a long name.
void PFFormattedGridObject::widenForNames(int32_t room) {
  std::vector<PFGridBand>& columns = bands_.columns;
  if (columns.empty()) return;
  // Only groups around the first or last column can go on at another sheet. They are visited from
  // the inside out, and `room` shrinks with each widening.
  for (const DSGridNode* edge : {columns.front().node, columns.back().node})
    for (const DSGridNode* group = edge; group && room > 0; group = group->GetParent()) {
      const auto isWithin = [&](const PFGridBand& column) {
        const DSGridNode* node = column.node;
        while (node && node != group) node = node->GetParent();
        return node != nullptr;
      };
      const auto first = std::ranges::find_if(columns, isWithin);
      const auto behind = std::find_if_not(first, columns.end(), isWithin);
      // There is always such a column, because the edge column lies within each of its own groups.
      PFGridBand& last = behind[-1];
      // The span is measured anew each time, so earlier widening counts. If the name lacks 300 and
      // the room is 200, the last column grows by 200 and the search ends.
      const int32_t lack = std::min(LackForName(*group, *room_, last.rect.right - first->rect.left), room);
      last.rect.right += lack;
      for (auto column = behind; column != columns.end(); ++column)
        column->rect = column->rect.moved({lack, 0});
      room -= lack;
    }
}

// Gives the rows the width of all columns, and the columns the height of all rows.
void PFFormattedGridObject::alignBands() {
  // Must run again whenever rows or columns change, since each axis takes its extent from the
  // other.
  const Rect body = getBody();
  for (Axis axis : kAxes)
    for (PFGridBand& band : bands_[axis]) {
      across(axis, band.rect).begin = across(axis, body).begin;
      across(axis, band.rect).end = across(axis, body).end;
    }
}

// ---- Pieces

PFFormattedGridObject& PFFormattedGridObject::addPiece(PFFormattedGridObject& before, int32_t left) {
  std::unique_ptr<PFFormattedGridObject> next = before.createPiece();
  next->SetSection(GetSection());
  next->position_ = {left, position_.y};
  next->format_ = format_;
  next->resumed_ = resumed_;
  next->continued_ = continued_;
  next->values_ = values_;
  next->room_ = room_;
  // The rows are copied with the first piece's left and right edges; alignBands replaces these
  // once the new piece has its columns.
  next->bands_.rows = bands_.rows;
  next->previousPiece_ = &before;
  before.nextPiece_ = next.get();

  // The first piece has the border around them all.
  RDAdornmentTypeInstance border = *border_;
  border.leftLineStyle = border.rightLineStyle = border.topLineStyle = border.bottomLineStyle = vrLSNoLine;
  border.dropShadow = false;
  next->border_ = std::make_shared<RDAdornmentTypeInstance>(border);
  PFFormattedGridObject& added = *next;
  furtherPieces_.push_back(std::move(next));
  return added;
}

// The width of this piece alone, from its own left edge. size_.cx also spans the pieces that
// follow.
int32_t PFFormattedGridObject::ownWidth() const {
  return bands_.columns.empty() ? GetOrigin().x + (showsRowLabels_ ? rowLabelBandWidth() : 0)
                                : bands_.columns.back().rect.right + lineWidth(GridLineKind::CellsRight);
}

void PFFormattedGridObject::StandAlone() {
  if (!nextPiece_ && !previousPiece_) return;
  nextPiece_ = previousPiece_ = nullptr;
  // Without its neighbours the piece must no longer span what follows it.
  size_.cx = ownWidth();
  addLastLine(*this);
  coverHeading();
  UpdateBounds();
}

// No sheet follows for such a line alone.
void PFFormattedGridObject::addLastLine(const PFFormattedGridObject& last) {
  // The line gets up to 20 twips, but not beyond the sheet on which the last piece ends.
  // lastLineEnd_ counts from the section, hence the subtraction; the outer max keeps the size from
  // shrinking.
  if (!lineWidth(GridLineKind::CellsRight))
    size_.cx = std::max(size_.cx, std::min(size_.cx + kThinLine, last.lastLineEnd_ - position_.x));
}

// Each piece is as wide as all that follows it.
void PFFormattedGridObject::updateSizes(int32_t room) {
  const Size behind{lineWidth(GridLineKind::CellsRight), lineWidth(GridLineKind::CellsBottom)};
  PFFormattedGridObject* piece = this;
  while (piece->nextPiece_) piece = piece->nextPiece_;
  const PFFormattedGridObject& last = *piece;
  // Runs from the last piece back to this one, because each width needs that of the next piece. A
  // piece at 0 whose neighbour stands at 10560 and is 3000 wide gets 13560.
  for (; piece; piece = piece == this ? nullptr : piece->previousPiece_) {
    const Point origin = piece->GetOrigin();
    Size size{piece->ownWidth(), origin.y + GetGridObject().GetColumnLabelBandHeight()};
    if (!piece->bands_.rows.empty())
      size.cy = piece->bands_.rows.back().rect.bottom + behind.cy;
    else  // A piece's empty room is cut like that of any object.
      size.cy = heightLeft(size.cy);
    if (const PFFormattedGridObject* next = piece->nextPiece_)
      size.cx = toTwips(int64_t(next->position_.x) + next->size_.cx - piece->position_.x);
    piece->size_ = size;
  }
  coverHeading();
  addLastLine(last);
  if (!behind.cy) size_.cy = std::max(size_.cy, std::min(size_.cy + kThinLine, room));
}

// ---- Page breaks

PFSplitState PFFormattedGridObject::CreateSplitState(uint32_t row) const {
  PFSplitState state(&GetReportObject(), /*offset=*/0);
  state.row = row;
  // The next page needs this to give the names the same room, and so the columns the same widths.
  state.isTorn = isTorn_;
  return state;
}

void PFFormattedGridObject::continueAt(uint32_t row, FLVariableSnapshot* nextPage) {
  continued_ = true;
  if (nextPage) addSplitState(*nextPage, CreateSplitState(row));
}

ErrorCode PFFormattedGridObject::Split(bool& kept, SplitRequest& request) {
  if (!IsVisible() || bands_.rows.empty()) return PFFormattedObject::Split(kept, request);
  // The same allowance as in placeRows, so both agree on which rows fit.
  const int32_t behind =
      std::max(lineWidth(GridLineKind::CellsHorizontal), lineWidth(GridLineKind::CellsBottom));
  const int32_t room = toTwips(int64_t(request.breakLine) - position_.y - GetBottomBorderExtent());
  const std::vector<PFGridBand>& rows = bands_.rows;
  // Rows are in order from the top, so all before the first that is too low can stay.
  const auto rest =
      std::ranges::find_if(rows, [&](const PFGridBand& row) { return row.rect.bottom + behind > room; });
  kept = rest != rows.begin();
  // Not even the first row fits. Unless the split is forced, this is no error: `kept` tells the
  // caller.
  if (!kept) return request.force ? QMSetError(error::gridDoesNotFit) : ErrorCode{};
  if (rest == rows.end()) return 0;

  // The line and the count are both taken before rows are removed, which makes `rest` invalid.
  continueAt(rest->line, request.pageStateOut);
  const auto count = size_t(rest - rows.begin());
  // All pieces hold the same rows, so one count cuts them all at the same place.
  for (PFFormattedGridObject* piece = this; piece; piece = piece->nextPiece_) {
    piece->continued_ = true;
    if (auto e = piece->removeRowsFrom(count)) return e;
  }
  updateSizes(room);
  return 0;
}

// Needs a count of at least 1, since the last remaining row is read below; Split returns earlier
// if no row stays.
ErrorCode PFFormattedGridObject::removeRowsFrom(size_t count) {
  bands_.rows.resize(count);
  alignBands();
  // These lines were made for the former height.
  lines_.reset();
  std::erase_if(cells_, [&](auto& cell) { return cell->place.rows >= count; });
  const int32_t bottom = bands_.rows.back().rect.bottom;
  // Headings that begin below the cut go; those that reach across it are shortened in the loop.
  // Column headings lie above the rows and stay as they are.
  std::erase_if(headings_, [&](auto& heading) { return heading->rect.top >= bottom; });
  for (auto& heading : headings_) {
    if (heading->rect.bottom <= bottom) continue;
    heading->rect.bottom = bottom;
    // The table begins with the column headings' lines. With two of these and five rows left, the
    // last line is 2 + 5 - 1 = 6.
    heading->lines.rows.last = uint16_t(countHeadingLines(Axis::Rows) + count - 1);
    if (auto e = heading->FitObject()) return e;
  }
  return 0;
}

void PFFormattedGridObject::FitToContent(QMDrawContext& measuring) {
  for (auto& cell : cells_)
    for (auto& object : cell->objects)
      if (object) object->FitToContent(measuring);
}

}  // namespace vr

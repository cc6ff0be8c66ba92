/*
 * Formats an OLAP grid together with a heading that stands above it or to its left. LayoutPieces
 * formats the heading first, since origin_ then tells the base class how much room is left for the
 * rows and columns. Heading and rows may end on different pages, so the split state carries both
 * the row to go on at and what is left of the heading. Drawing, saving and hit testing then treat
 * the heading, if this piece has one, apart from the grid.
 */
#include "output/formatting/grids/formatted_olap_grid.h"

#include "olap/grid/olap_grid_group.h"
#include "olap/values/grid_values.h"
#include "output/formatting/objects/split_state.h"
#include "report/sources/data_source_base.h"
#include "report/sources/record_reader.h"

namespace vr {

ErrorCode RDOlapGridObject::CreateFormattedObject(std::unique_ptr<PFFormattedObject>& result,
                                                  DSRecordReader&) {
  return guarded([&] { result = std::make_unique<PFFormattedOlapGridObject>(*this); });
}

PFFormattedOlapGridObject::PFFormattedOlapGridObject(RDOlapGridObject& object, PFFormattedSection* section)
    : PFFormattedGridObject(object, section) {}

ErrorCode PFFormattedOlapGridObject::FetchValueGrid(DSRecordReader& reader, Ref<DSValueGrid>& values) {
  const ErrorCode failure = GetOlapGridValues(reader, grid(), values);
  if (!failure) return 0;
  // Cleared before either return, so that a failed fetch hands on no values. After a cancel the
  // caller sees success with null, which stands for a grid without values.
  values = nullptr;
  if (!QMIsUserCancelled(failure)) return failure;  // A cancelled log-on leaves the grid without values.
  if (DSDataSourceBase* source = reader.GetDataSource()) source->OnValuesRefused();
  return 0;
}

bool PFFormattedOlapGridObject::SharesHeadingNode(const DSGridNode& member, const DSGridNode& total) const {
  const auto dimensionOf = [](const DSGridNode& node) {
    return static_cast<RDOlapGridGroup&>(node.GetGroup()).GetDimensionField();
  };
  // For the total of a year, a quarter from the same dimension field answers false, and a product
  // from another one answers true. The cast needs every node here to belong to an RDOlapGridGroup.
  return dimensionOf(member) != dimensionOf(total);
}

// The first piece has the heading. One above it takes its room from all of them.
std::unique_ptr<PFFormattedGridObject> PFFormattedOlapGridObject::createPiece() const {
  auto piece = std::make_unique<PFFormattedOlapGridObject>(grid());
  // Rows must lie at the same height in all pieces, so the room above is passed on. origin_.x
  // stays 0, as a heading at the left takes its width from the first piece only.
  piece->origin_.y = origin_.y;
  return piece;
}

void PFFormattedOlapGridObject::SetPosition(Point position) {
  // Must come before the base call, because the distance is measured from the old position_.
  if (heading_) heading_->SetPosition(heading_->GetPosition() + (position - position_));
  PFFormattedGridObject::SetPosition(position);
}

// ---- Formatting

PFSplitState PFFormattedOlapGridObject::CreateSplitState(uint32_t row) const {
  PFSplitState state = PFFormattedGridObject::CreateSplitState(row);
  state.heading = headingRest_;
  // A heading above that is complete on this page is not done: it is printed again over the rows
  // on the next one. One at the left is done as soon as nothing of it is left.
  state.headingDone = !headingRest_ && !(heading_ && isHeadingAbove());
  return state;
}

ErrorCode PFFormattedOlapGridObject::LayoutPieces(bool& dropped, const FormatRequest& request) {
  // A layout may follow an earlier one, whose heading and offsets must not count.
  heading_ = nullptr;
  headingRest_ = nullptr;
  origin_ = {};
  if (!design().GetLineCount()) return PFFormattedGridObject::LayoutPieces(dropped, request);
  return isHeadingAbove() ? formatWithHeadingAbove(dropped, request)
                          : formatWithHeadingLeft(dropped, request);
}

void PFFormattedOlapGridObject::coverHeading() {
  if (!heading_) return;
  const Rect rect = heading_->GetOuterRect();
  // With the grid at 100, a height of 450 and a heading that ends at 700, the height becomes 600.
  size_ = {std::max(size_.cx, rect.right - position_.x), std::max(size_.cy, rect.bottom - position_.y)};
}

ErrorCode PFFormattedOlapGridObject::formatHeading(bool& dropped, const FormatRequest& request) {
  const PFSplitState* before = resumedFrom(request.pageStateIn);
  // heading_ stays null then, which the callers take as a page without a heading.
  if (before && before->headingDone) return 0;
  // This state only lists what goes on of the heading. It belongs to no page, so its page number is 0.
  const Ref<FLVariableSnapshot> rest = request.pageStateOut ? makeRef<FLVariableSnapshot>(0u) : nullptr;
  FormatRequest how = request;
  how.pageStateIn = before ? before->heading.get() : nullptr;
  how.pageStateOut = rest.get();
  how.sectionOffset = 0;

  std::unique_ptr<PFFormattedObject> made;
  if (auto e = design().CreateFormattedObject(made, request.reader)) return e;
  heading_.reset(static_cast<PFFormattedSectionHeadingObject*>(made.release()));
  heading_->SetSection(GetSection());
  heading_->noContent = noContent;
  if (const PFSplitState* own = findSplitState(how.pageStateIn, design())) heading_->Resume(*own);
  // The heading's position counts from the top of what the section has on this page, as the limit does.
  const Point place = position_ + (design().GetPosition() - grid().GetPosition());
  // What earlier pages have printed of the section is taken off here, which is why sectionOffset
  // is 0 in the request. With an offset of 600, a heading designed at 1000 is formatted at 400 and
  // then put back to 1000. The minimum keeps the grid's own share from going below 0.
  const int32_t printed = resumed_ ? 0 : std::min(request.sectionOffset, position_.y);
  heading_->SetPosition({place.x, place.y - printed});
  if (auto e = heading_->Format(dropped, how)) return e;
  heading_->SetPosition(place);
  if (dropped)
    heading_ = nullptr;
  else if (heading_->IsContinued())
    headingRest_ = rest;
  return 0;
}

ErrorCode PFFormattedOlapGridObject::formatWithHeadingAbove(bool& dropped, const FormatRequest& request) {
  if (auto e = formatHeading(dropped, request); e || dropped) return e;
  if (!heading_) return PFFormattedGridObject::LayoutPieces(dropped, request);

  // From here on, this tells whether the rows all go to the next page, either because the heading
  // is unfinished or because the base class finds no room for them below it.
  bool moves = headingRest_ != nullptr;  // The grid begins below its end.
  origin_.y = heading_->GetOuterRect().bottom - position_.y;
  if (!moves) {
    FormatRequest below = request;
    below.noRetry = false;  // Without the heading, the next page has more room.
    if (auto e = PFFormattedGridObject::LayoutPieces(moves, below)) return e;
    // A cancelled layout is given up whole, and must not leave a split state for a next page.
    if (request.reader.CheckCancel()) {
      dropped = true;
      return 0;
    }
  }
  if (moves) {
    const PFSplitState* before = resumedFrom(request.pageStateIn);
    // No row has been placed, so the next page starts at the same row as this one, or at 0 if the
    // grid begins here.
    PFSplitState state = CreateSplitState(before ? before->row : 0);
    // With noRetry, a finished heading is not repeated, so that the rows get the whole height of
    // the next page. Otherwise it is printed there again above them.
    state.headingDone = !headingRest_ && request.noRetry;
    if (request.pageStateOut) addSplitState(*request.pageStateOut, state);
    continued_ = true;
    // Only the heading remains on this page, and coverHeading makes the size that of the heading
    // alone.
    size_ = {};
  }
  coverHeading();
  return 0;
}

ErrorCode PFFormattedOlapGridObject::formatWithHeadingLeft(bool& dropped, const FormatRequest& request) {
  const PFSplitState* before = resumedFrom(request.pageStateIn);
  origin_.x = design().GetFullRect().width();  // Also below its end, so that the columns stand in line.
  if (auto e = formatHeading(dropped, request); e || dropped) return e;
  // kAllRows marks a grid whose rows ended on an earlier page while the heading still goes on.
  if (before && before->row == kAllRows)
    size_ = {};
  else if (auto e = PFFormattedGridObject::LayoutPieces(dropped, request); e || dropped)
    return e;
  // The rows end here but the heading does not, so the grid must continue for its sake.
  // headingRest_ is only set where the request has a pageStateOut, so that can be dereferenced.
  if (headingRest_ && !continued_) {
    continued_ = true;
    addSplitState(*request.pageStateOut, CreateSplitState(kAllRows));
  }
  coverHeading();
  return 0;
}

// The heading has been cut already, as far as that is possible.
ErrorCode PFFormattedOlapGridObject::Split(bool& kept, SplitRequest& request) {
  // With a break at 5000, a heading that ends at 5200 cannot be parted here: the object stays
  // whole if forced, and otherwise is not kept. One that ends at exactly 5000 lets the rows be
  // split.
  if (heading_ && heading_->GetOuterRect().bottom > request.breakLine) {
    kept = request.force;
    return 0;
  }
  if (auto e = PFFormattedGridObject::Split(kept, request)) return e;
  // The rows that remain may be lower than the heading beside them.
  if (kept) coverHeading();
  return 0;
}

// ---- Showing it

void PFFormattedOlapGridObject::FitToContent(QMDrawContext& measuring) {
  if (heading_) heading_->FitToContent(measuring);
  PFFormattedGridObject::FitToContent(measuring);
}

std::vector<const PFFormattedObject*> PFFormattedOlapGridObject::ListObjectsWithin() const {
  std::vector<const PFFormattedObject*> all = PFFormattedGridObject::ListObjectsWithin();
  if (heading_) all.insert(all.begin(), heading_.get());
  return all;
}

void PFFormattedOlapGridObject::DrawContent(QMDrawContext& context, const Rect& clip, Point offset) {
  if (heading_) heading_->Draw(context, clip, offset);
  PFFormattedGridObject::DrawContent(context, clip, offset);
}

PFFormattedGridObject::Hit PFFormattedOlapGridObject::HitTest(Point point) const {
  if (PFFormattedObject* hit = heading_ ? heading_->HitTest(point) : nullptr)
    return {hit == heading_.get() ? Hit::SectionHeading : Hit::SectionHeadingText, hit};
  return PFFormattedGridObject::HitTest(point);
}

PFFormattedObject* PFFormattedOlapGridObject::FindHeadingObject(const RDReportObject& object) const {
  return heading_ ? heading_->FindCell(object) : nullptr;
}

// ---- Pages

void PFFormattedOlapGridObject::RegisterResources(PageContentWriter& stream) {
  PFFormattedGridObject::RegisterResources(stream);
  if (heading_) heading_->RegisterResources(stream);
}

void PFFormattedOlapGridObject::AdjustForHeading(Rect& rect) const {
  // The limits leave an empty rectangle instead of a reversed one: with an origin of 800, one from
  // 0 to 500 becomes 500 to 500.
  rect.left = std::min(rect.left + origin_.x, rect.right);
  rect.top = std::min(rect.top + origin_.y, rect.bottom);
}

ErrorCode PFFormattedOlapGridObject::SaveHeading(PageContentWriter& stream, Point offset) {
  return heading_ ? heading_->Save(stream, offset) : ErrorCode{};
}

}  // namespace vr

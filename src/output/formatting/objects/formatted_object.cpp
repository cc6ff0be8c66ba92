// Every object's record in a page begins alike:
//
//   flags     1 byte    1 resumed | 2 continued | 4 place and size follow | 8 shown
//   indexes   compact   of its object format, its border, its report object
//   place     point     only if it or the size is not the design's; what lies above the section is cut off
//   size      size      with the place
//
// In place of an object that is deferred:   83 { place, size, tool tip }
#include "output/formatting/objects/formatted_object.h"

#include "formula/host.h"
#include "output/formatting/objects/page_content_writer.h"
#include "output/formatting/objects/split_state.h"
#include "report/formats/border.h"
#include "report/objects/object_format.h"
#include "report/objects/report_object.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

// Takes an object from the formats of its record to its place on a page, over page breaks, onto a
// device and into the page's content. Formats come first: until they are resolved an object counts
// as invisible, unsplittable and closed at page breaks. A cut is remembered as the height printed
// so far: Split leaves it in the next page's state, Resume hands it to the piece there, and
// position, remaining height and open edges follow from it. Withdraw undoes that entry if the
// object leaves the page after all.
constexpr uint16_t kPlaceholderTag = 83;
enum : uint8_t { kResumed = 1, kContinued = 2, kOwnBounds = 4, kShown = 8 };

}  // namespace

PFFormattedObject::PFFormattedObject(RDReportObject& object, PFFormattedSection* section)
    : reportObject_(object), section_(section) {}
PFFormattedObject::~PFFormattedObject() = default;

// ---- Formats

ErrorCode PFFormattedObject::ResolveFormats(const FormulaContext& context) {
  if (!format_)
    if (auto e = reportObject_.GetObjectFormat()->Evaluate(context, format_))
      return QMSetError(error::formatsNotResolved, e);
  // Unlike the object format, the border is evaluated at every call, even if one has been set
  // before.
  if (auto e = reportObject_.GetAdornment()->Evaluate(context, border_))
    return QMSetError(error::formatsNotResolved, e);
  return 0;
}

bool PFFormattedObject::IsVisible() const {
  return format_ && format_->shown;
}

// ---- Position and size

Rect PFFormattedObject::GetRect() const {
  // Asks the virtual GetPosition, so that a class with its own position gets a fitting rect. The
  // sums are made in 64 bits, lest they overflow before toTwips.
  const Point at = GetPosition();
  return {at.x, at.y, toTwips(int64_t(at.x) + size_.cx), toTwips(int64_t(at.y) + size_.cy)};
}

Rect PFFormattedObject::GetOuterRect() const {
  return border_ ? border_->GetOuterRect(GetRect()) : GetRect();
}

// A middle piece, both resumed and continued, can be open at both ends, a first piece only at its
// bottom.
BorderDrawing PFFormattedObject::openEdges() const {
  if (!resumed_ && !continued_) return {};
  return {.openTop = resumed_ && IsOpenAtPageBreak(), .openBottom = continued_ && IsOpenAtPageBreak()};
}

// Around an empty rect at the origin, the outer rect shows the border's extent alone: a top of -20
// gives 20.
int32_t PFFormattedObject::GetTopBorderExtent() const {
  return !border_ || openEdges().openTop ? 0 : -border_->GetOuterRect({}).top;
}

int32_t PFFormattedObject::GetBottomBorderExtent() const {
  return !border_ || openEdges().openBottom ? 0 : border_->GetOuterRect({}).bottom;
}

// ---- Formatting

void PFFormattedObject::Resume(const PFSplitState& state) {
  resumed_ = true;
  resumeOffset_ = state.offset;
}

const PFSplitState* PFFormattedObject::resumedFrom(const FLVariableSnapshot* pageStateIn) const {
  return resumed_ ? findSplitState(pageStateIn, reportObject_) : nullptr;
}

void PFFormattedObject::takeDesignBounds() {
  // The heading of an OLAP grid places its texts itself.
  if (!reportObject_.IsInGridSectionHeading()) position_ = reportObject_.GetPosition();
  size_ = reportObject_.GetSize();
  if (!resumed_) return;
  // Leaves just enough room above for the border. This needs border_ and format_, so both must be
  // resolved before.
  position_.y = GetTopBorderExtent();
  size_.cy = heightLeft(size_.cy);
}

// The line that closes an open border may be all that is left. Viewers get nothing that has no height.
int32_t PFFormattedObject::heightLeft(int32_t whole) const {
  // Of 1000 twips with 600 printed, 400 are left. With all 1000 printed it is 0, or 1 at an open
  // border.
  return std::max(whole - resumeOffset_, resumed_ && IsOpenAtPageBreak() ? 1 : 0);
}

ErrorCode PFFormattedObject::PlaceAtDesignBounds(DSRecordReader& reader) {
  FormulaContext context{&reader};
  FLNamedValues cell;
  // The order counts: the formulas in the formats may need what describeRecord adds to the
  // context, and the bounds need the border.
  if (auto e = describeRecord(context, cell)) return QMSetError(error::objectNotPlaced, e);
  if (auto e = ResolveFormats(context)) return QMSetError(error::objectNotPlaced, e);
  takeDesignBounds();
  return 0;
}

ErrorCode PFFormattedObject::Format(bool&, const FormatRequest&) {
  if (resumed_) position_.y = GetTopBorderExtent();
  return 0;
}

// ---- Page breaks

bool PFFormattedObject::IsOpenAtPageBreak() const {
  return format_ && format_->notClosedAtPageBreak;
}

bool PFFormattedObject::CanSplit() const {
  // Without a resolved format it cannot be split.
  return format_ && !format_->keepTogether && !unsplittable_;
}

ErrorCode PFFormattedObject::Split(bool& kept, SplitRequest& request) {
  kept = true;
  // A break line above the object gives the height 0, not a negative one.
  size_.cy = std::max(request.breakLine - position_.y, 0);
  // With no next page to go on at, the piece is cut but does not count as continued, so its bottom
  // edge stays closed.
  if (!request.pageStateOut) return 0;
  // The offset counts from the start of the whole object: a piece resumed at 600 that keeps 300
  // leaves 900. With 300 alone, the next page would print parts again.
  addSplitState(*request.pageStateOut, {&reportObject_, resumeOffset_ + size_.cy});
  continued_ = true;
  return 0;
}

void PFFormattedObject::Withdraw(const FLVariableSnapshot* pageStateIn,
                                 FLVariableSnapshot* pageStateOut) const {
  if (!pageStateOut) return;
  // A resumed object gets back the state that this page began with. For a first piece the entry
  // must go, or the next page would resume an object that it should begin.
  if (const PFSplitState* before = resumedFrom(pageStateIn))
    addSplitState(*pageStateOut, *before);
  else  // The list holds the states of all objects, not only of subreports.
    pageStateOut->RemoveSubreport(&reportObject_);
}

// ---- Drawing

void PFFormattedObject::Draw(QMDrawContext& context, const Rect& clip, Point offset) {
  if (!IsVisible()) return;
  Rect box = GetRect().moved(offset);
  // Moves only the box of the border. DrawContent gets the plain offset and finds its place
  // itself.
  AdjustContentRect(box, offset);
  DrawBorder(context, box);
  DrawContent(context, clip, offset);
}

void PFFormattedObject::DrawBorder(QMDrawContext& context, const Rect& box) const {
  if (border_ && IsVisible()) border_->Draw(box, context, openEdges());
}

// ---- For a viewer

std::string PFFormattedObject::GetToolTipText() const {
  return format_ && !format_->toolTipText.empty() ? format_->toolTipText : reportObject_.GetToolTipText();
}

const std::string& PFFormattedObject::GetSecondText() const {
  return (format_ ? format_ : reportObject_.GetObjectFormat()->values())->hyperlink;
}

bool PFFormattedObject::IsLink() const {
  // For a subreport a hyperlink does not count, only whether it is on demand.
  return reportObject_.IsSubreportObject() ? reportObject_.IsOnDemand() : !GetSecondText().empty();
}

ErrorCode PFFormattedObject::GetDrillDownInfo(const DSReportParameters&, Point, DrillDownInfo& info) const {
  info = {};
  return 0;
}

// ---- Into the content of a page

void PFFormattedObject::RegisterResources(PageContentWriter& stream) {
  // SaveCommon asks the same stream for the indexes of these three, so they are registered before
  // the object is saved.
  stream.AddReportObject(reportObject_);
  stream.AddObjectFormat(format_.get());
  stream.AddBorder(border_.get());
}

ErrorCode PFFormattedObject::SaveCommon(PageContentWriter& stream, Point offset) const {
  const bool ownBounds = GetPosition() != reportObject_.GetPosition() || size_ != reportObject_.GetSize() ||
                         reportObject_.HasSizeOverride();
  // A resumed piece that is visible and has its own bounds gets 1 + 4 + 8 = 13.
  if (auto e = stream.WriteByte(uint8_t((resumed_ ? kResumed : 0) | (continued_ ? kContinued : 0) |
                                        (ownBounds ? kOwnBounds : 0) | (IsVisible() ? kShown : 0))))
    return e;
  for (int16_t index : {stream.GetObjectFormatIndex(format_.get()), stream.GetBorderIndex(border_.get()),
                        stream.GetReportObjectIndex(reportObject_)})
    if (auto e = stream.WriteCompactShort(index)) return e;
  if (!ownBounds) return 0;
  const Point at = GetPosition() + offset;
  // An object at -100 that is 500 high is written at 0 with a height of 400. One that lies wholly
  // above gets the height 0.
  if (auto e = stream.WriteCompactPoint({at.x, std::max(at.y, 0)})) return e;
  return stream.WriteCompactSize({size_.cx, std::max(size_.cy + std::min(at.y, 0), 0)});
}

ErrorCode PFFormattedObject::saveTexts(PageContentWriter& stream) const {
  const std::string_view own = format_ ? format_->toolTipText : std::string_view();  // if not the design's
  if (auto e = stream.WriteStringInCharset(own.empty() || own == reportObject_.GetToolTipText() ? "" : own))
    return e;
  return stream.WriteStringInCharset(GetSecondText());
}

ErrorCode PFFormattedObject::SavePlaceholder(PageContentWriter& stream) const {
  // Has no flags and no indexes, so that neither formats nor registered resources are needed for
  // it.
  if (auto e = stream.BeginRecord(kPlaceholderTag, kPageRecordVersion, /*lengthSize=*/2)) return e;
  if (auto e = stream.WriteCompactPoint(GetPosition())) return e;
  if (auto e = stream.WriteCompactSize(size_)) return e;
  if (auto e = stream.WriteStringInCharset(reportObject_.GetToolTipText())) return e;
  return stream.EndRecord();
}

}  // namespace vr

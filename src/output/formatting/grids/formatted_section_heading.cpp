// In the content of a page:
//
//   85 { common, tool tip, second text }   the texts, as in cells: each with its row and its place there   86
#include "output/formatting/grids/formatted_section_heading.h"

#include "output/formatting/grids/room_for_names.h"
#include "output/formatting/grids/shown_names.h"
#include "output/formatting/objects/page_content_writer.h"
#include "output/formatting/objects/split_state.h"
#include "report/objects/object_format.h"
#include "report/sources/record_reader.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

// Lays out the share of a grid's heading that fits on one page, cuts it at the page's end, then
// draws, searches and saves what stayed. Format builds the rows one after another with addRow and
// gives them all to Split, which cuts the last one through cutRow and drops the rest. Split leaves
// the line to begin with in the outgoing page state, and Format on the next page resumes from
// there. Whatever follows works on rows_ alone, so it knows only the lines of this page.
constexpr uint16_t kHeadingStartTag = 85, kHeadingEndTag = 86;

// Nobody knows beforehand which members the records name. Returns what the text lacks in width to be whole.
int32_t lackFor(const std::string& shown, const RDTextObject& text) {
  const RDReportObjectFormat& format = *text.GetObjectFormat();
  // A text that grows, is turned or has no font colour lacks nothing, so it keeps its designed
  // width.
  if (format->canGrow || isTurned(format->rotation) || !text.GetFontColour()) return 0;
  const Rect& insets = text.contentInsets;
  const Size box{text.GetWidth() - insets.left - insets.right, text.GetHeight() - insets.top - insets.bottom};
  // The limit is at least the width of the box, so a box wider than kWidestName is not measured
  // against less than it has.
  return WidthForText(shown, *text.GetFontColour(), box, std::max(box.cx, kWidestName)) - box.cx;
}

}  // namespace

ErrorCode RDOlapGridSectionHeadingObject::CreateFormattedObject(std::unique_ptr<PFFormattedObject>& result,
                                                                DSRecordReader&) {
  return guarded([&] { result = std::make_unique<PFFormattedSectionHeadingObject>(*this); });
}

// ---- Formatting

void PFFormattedSectionHeadingObject::SetPosition(Point position) {
  // Rows and cells lie in the same coordinates as position_, so all move by the difference. Split
  // later takes the height from the bottom of the last row and would get it wrong if the rows
  // stayed behind.
  const Point way = position - position_;
  position_ = position;
  for (PFSectionHeadingRow& row : rows_) {
    row.top += way.y;
    row.bottom += way.y;
  }
  forEachCell([&](PFFormattedObject& cell) { cell.SetPosition(cell.GetPosition() + way); });
}

ErrorCode PFFormattedSectionHeadingObject::addRow(size_t line, int32_t top, const FormatRequest& request) {
  const RDSectHeadLine& design = heading().GetLines()[line];
  const auto elements = std::span(heading().GetElements()).subspan(design.first, design.count);
  // If a text of this line left a rest on the page before, the line was cut there, and texts
  // without a rest have ended. Of three texts where only the second was cut, only the second is
  // made here.
  const bool wasCut = std::ranges::any_of(
      elements, [&](auto& element) { return findSplitState(request.pageStateIn, *element.text); });
  // Top and bottom start out equal, so a line without texts has no height.
  PFSectionHeadingRow& row = rows_.emplace_back(PFSectionHeadingRow{line, top, top, {}});
  int32_t wider = 0;  // the texts so far. Those beside the grid have no room for that.
  for (const RDSectHeadElement& element : elements) {
    RDTextObject& text = *element.text;
    const PFSplitState* before = findSplitState(request.pageStateIn, text);
    if (wasCut && !before) continue;
    std::unique_ptr<PFFormattedObject> made;
    std::string shown;
    if (auto e = text.CreateFormattedObject(made, request.reader)) return e;
    if (auto e = heading().FormatElementText(element, request.reader, shown)) return e;
    auto& cell = static_cast<PFFormattedResolvedTextObject&>(
        *row.cells.emplace_back(static_cast<PFFormattedLinesObject*>(made.release())));
    const int64_t room =
        int64_t(request.rightLimit) - request.sectionLeft - position_.x - design.size.cx - wider;
    const int32_t lack = heading().GetPlacement() == OLAPItemEntry::Above
                             ? std::min(lackFor(shown, text), toTwips(std::max<int64_t>(room, 0)))
                             : 0;
    // This moves the string away, so the lack has to be measured before.
    cell.ApplyText(std::move(shown));
    cell.SetSection(GetSection());
    cell.noContent = noContent;
    if (before) cell.Resume(*before);
    if (auto e = cell.ResolveFormats({&request.reader})) return e;
    // The design places the text relative to the heading. The top border is added so that the
    // border, not the text, begins at the top of the row.
    const Point at{position_.x + text.GetPosition().x - heading().GetPosition().x + wider,
                   top + cell.GetTopBorderExtent()};
    cell.SetPosition(at);
    bool dropped = false;
    if (auto e = cell.Format(dropped, request)) return QMSetError(error::objectNotFormatted, e);
    if (lack)
      if (auto e = cell.Relayout({cell.GetSize().cx + lack, cell.GetSize().cy})) return e;
    // The texts that follow in the line move right by as much as this one grew.
    wider += lack;
    cell.SetPosition(at);  // The rest of a text believes that it begins the page.
    row.bottom = std::max(row.bottom, cell.GetOuterRect().bottom);
    size_.cx = std::max(size_.cx, cell.GetOuterRect().right - position_.x);
  }
  return 0;
}

ErrorCode PFFormattedSectionHeadingObject::Format(bool& dropped, const FormatRequest& request) {
  continued_ = false;
  rows_.clear();
  if (auto e = ResolveFormats({&request.reader})) return e;
  // An invisible heading returns with this: its designed width, no height and no rows.
  size_ = {heading().GetWidth(), 0};
  if (!IsVisible()) return 0;
  const PFSplitState* before = resumedFrom(request.pageStateIn);
  const size_t count = heading().GetLines().size();
  const int32_t gap = heading().GetSpacing().cy;
  int32_t y = position_.y + gap;
  for (size_t line = before ? before->row : 0; line < count; ++line) {
    // The first line is made even if it starts below the limit, so that Split has a row to decide
    // about.
    if (!rows_.empty() && y >= request.bottomLimit) break;
    if (auto e = guarded([&] { return addRow(line, y, request); })) return e;
    y = rows_.back().bottom + gap;
  }
  // Nothing is left to show, which does not count as dropped.
  if (rows_.empty()) return 0;
  // Split runs even if everything fits, because the final height and continued_ are set there.
  SplitRequest cut{request.bottomLimit, request.pageStateIn, request.pageStateOut, request.noRetry};
  bool kept = false;
  if (auto e = Split(kept, cut)) return e;
  dropped = !kept;
  return 0;
}

// ---- Page breaks

ErrorCode PFFormattedSectionHeadingObject::cutRow(PFSectionHeadingRow& row, SplitRequest& request, bool& kept,
                                                  bool& goesOn) {
  // A text that fits and has ended is left alone. One that was already cut during its own Format
  // may fit and still go on, so it counts too. If nothing crosses the line, kept stays as it came
  // in, so the caller must pass true.
  for (auto& cell : row.cells) {
    const bool crosses = cell->GetOuterRect().bottom > request.breakLine;
    if (!crosses && !cell->IsContinued()) continue;
    kept = request.force || cell->CanSplit();
    if (kept && crosses)
      if (auto e = cell->Split(kept, request)) return e;
    // One text that cannot be cut moves the whole row, even if others before it have been cut
    // already.
    if (!kept) return 0;
    goesOn |= cell->IsContinued();
  }
  // Cut texts are shorter now, so the height is taken anew.
  row.bottom = row.top;
  for (auto& cell : row.cells) row.bottom = std::max(row.bottom, cell->GetOuterRect().bottom);
  return 0;
}

ErrorCode PFFormattedSectionHeadingObject::Split(bool& kept, SplitRequest& request) {
  size_t count = 0;
  bool goesOn = false;
  // A row that does not fit adds nothing to the count and ends the loop. A row that goes on is
  // counted and ends it too, since nothing may stand below a cut line.
  for (bool fits = true; count < rows_.size() && fits && !goesOn; count += fits) {
    SplitRequest cut = request;
    // Only the first row may be forced; later ones can still move to the next page whole.
    cut.force = request.force && count == 0;
    if (auto e = cutRow(rows_[count], cut, fits, goesOn)) return e;
  }
  // This includes a row that cutRow gave up after some of its texts had been cut.
  for (size_t i = count; i < rows_.size(); ++i)
    for (auto& cell : rows_[i].cells) cell->Withdraw(request.pageStateIn, request.pageStateOut);
  rows_.resize(count);
  kept = count > 0;
  if (!kept) return 0;

  const size_t next = rows_.back().line + !goesOn;  // A line that was cut goes on itself.
  continued_ = next < heading().GetLines().size();
  size_.cy = rows_.back().bottom - position_.y;
  // With the break at 1000, the last row ending at 980 and a spacing of 50, only 20 are added. A
  // forced row may end below the break; then nothing is.
  if (!continued_)  // What stands below it needs the spacing, the end of the page does not.
    size_.cy += std::clamp(request.breakLine - rows_.back().bottom, 0, heading().GetSpacing().cy);
  if (!continued_ || !request.pageStateOut) return 0;
  PFSplitState rest(&heading(), /*offset=*/0);
  rest.row = uint32_t(next);
  addSplitState(*request.pageStateOut, rest);
  return 0;
}

// ---- Showing it

void PFFormattedSectionHeadingObject::FitToContent(QMDrawContext& measuring) {
  forEachCell([&](PFFormattedObject& cell) { cell.FitToContent(measuring); });
}

std::vector<const PFFormattedObject*> PFFormattedSectionHeadingObject::ListObjectsWithin() const {
  std::vector<const PFFormattedObject*> all;
  forEachCell([&](const PFFormattedObject& cell) { all.push_back(&cell); });
  return all;
}

void PFFormattedSectionHeadingObject::DrawContent(QMDrawContext& context, const Rect& clip, Point offset) {
  forEachCell([&](PFFormattedObject& cell) { cell.Draw(context, clip, offset); });
}

// Starts with the heading itself, so a point between the texts hits that. Where texts overlap, the
// later one wins, which is also drawn later.
PFFormattedObject* PFFormattedSectionHeadingObject::HitTest(Point point) {
  if (!GetOuterRect().contains(point)) return nullptr;
  PFFormattedObject* hit = this;
  forEachCell([&](PFFormattedObject& cell) {
    if (cell.GetOuterRect().contains(point)) hit = &cell;
  });
  return hit;
}

PFFormattedObject* PFFormattedSectionHeadingObject::FindCell(const RDReportObject& object) {
  PFFormattedObject* found = &object == &heading() ? this : nullptr;
  forEachCell([&](PFFormattedObject& cell) {
    if (&cell.GetReportObject() == &object) found = &cell;
  });
  return found;
}

// ---- Pages

void PFFormattedSectionHeadingObject::RegisterResources(PageContentWriter& stream) {
  PFFormattedObject::RegisterResources(stream);
  forEachCell([&](PFFormattedObject& cell) { cell.RegisterResources(stream); });
}

ErrorCode PFFormattedSectionHeadingObject::Save(PageContentWriter& stream, Point offset) {
  if (auto e = stream.BeginRecord(kHeadingStartTag, kPageRecordVersion, /*lengthSize=*/4)) return e;
  if (auto e = SaveCommon(stream, {})) return e;
  if (auto e = saveTexts(stream)) return e;
  if (auto e = stream.EndRecord()) return e;
  // The texts follow as records of their own between the two tags. Their row counts from 0 on this
  // page and is not the line of the design.
  for (size_t row = 0; row < rows_.size(); ++row)
    for (size_t i = 0; i < rows_[row].cells.size(); ++i)
      if (auto e = rows_[row].cells[i]->SaveInCell(stream, {uint16_t(row), uint16_t(i)}, offset)) return e;
  if (auto e = stream.BeginRecord(kHeadingEndTag, kPageRecordVersion, /*lengthSize=*/4)) return e;
  return stream.EndRecord();
}

}  // namespace vr

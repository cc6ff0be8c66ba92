#include "output/formatting/objects/lines_object.h"

#include <numeric>

#include "framework/base/text.h"
#include "output/formatting/objects/page_content_writer.h"
#include "output/formatting/objects/split_state.h"
#include "report/bands/design_limits.h"
#include "report/objects/object_format.h"
#include "report/objects/report_object.h"
#include "report/text/cut_text.h"
#include "report/text/line_runs.h"
#include "values/layout.h"

namespace vr {
namespace {

constexpr uint16_t kEndOfLinesTag = 50, kEndOfLinesInCellTag = 60;

// A compact word holds no more.
uint16_t storedLineNumber(uint32_t line) {
  return uint16_t(std::min<uint32_t>(line, INT16_MAX));
}

// The characters of the text before the line.
int32_t countCharactersBefore(uint32_t line, const RDParagraphArray& text) {
  int32_t count = 0;
  for (auto& paragraph : text) {
    const bool isWithin = line < paragraph->GetLineCount();
    const TextPlace end = isWithin ? paragraph->GetLineStart(line).start
                                   : TextPlace{.element = uint32_t(paragraph->GetElements().size())};
    for (uint32_t i = 0; i < end.element; ++i)
      count += QMString::GetLength(paragraph->GetElement(i).GetText());
    if (isWithin)
      return count +
             QMString::GetLength(
                 std::string_view(paragraph->GetElement(end.element).GetText()).substr(0, end.offset));
    line -= paragraph->GetLineCount();
  }
  return count;
}

}  // namespace

// ---- The box

bool PFFormattedLinesObject::isRotated() const {
  return format_ && isTurned(format_->rotation);
}

bool PFFormattedLinesObject::canGrow() const {
  return format_->canGrow;
}

int32_t PFFormattedLinesObject::verticalInsets() const {
  const Rect& insets = GetReportObject().contentInsets;
  return toTwips(int64_t(insets.top) + insets.bottom);
}

Size PFFormattedLinesObject::textRoom() const {
  const Rect& insets = GetReportObject().contentInsets;
  return {toTwips(int64_t(size_.cx) - insets.left - insets.right),
          toTwips(int64_t(size_.cy) - verticalInsets())};
}

Rect PFFormattedLinesObject::textRect(Point offset) const {
  const Rect box = GetRect().moved(offset), &insets = GetReportObject().contentInsets;
  Rect inner{toTwips(int64_t(box.left) + insets.left), toTwips(int64_t(box.top) + insets.top),
             toTwips(int64_t(box.right) - insets.right), toTwips(int64_t(box.bottom) - insets.bottom)};
  AdjustContentRect(inner, offset);
  return inner;
}

// An object that begins on this page still has its place in the whole section, of which earlier pages have
// shown a part.
int32_t PFFormattedLinesObject::roomOnPage(const FormatRequest& request) const {
  const int64_t top =
      resumed_ ? position_.y : std::max<int64_t>(int64_t(position_.y) - request.sectionOffset, 0);
  return toTwips(request.bottomLimit - top - verticalInsets() - GetBottomBorderExtent());
}

// ---- The lines

int32_t PFFormattedLinesObject::GetLinesHeight(uint32_t from, uint32_t limit) const {
  return paragraphs_ && from < limit ? paragraphs_->GetLinesHeight({from, limit}) : 0;
}

int32_t PFFormattedLinesObject::heightOfLines(uint32_t count) const {
  return GetLinesHeight(shown_.first, shown_.first + count);
}

uint32_t PFFormattedLinesObject::linesThatFit(int32_t room) const {
  uint32_t fit = 0;
  for (uint32_t most = countLines(); fit < most;) {
    const uint32_t tried = std::midpoint(most, fit);  // rounds towards the first
    if (heightOfLines(tried) <= room)
      fit = tried;
    else
      most = tried - 1;
  }
  return fit;
}

void PFFormattedLinesObject::describeRest(PFSplitState& state) const {
  state.line = shown_.limit;
  state.atLine = shown_.limit < endLine_;
  if (!state.atLine) return;
  state.paragraphs = paragraphs_;
  state.whole = whole_;
}

// ---- Formatting

bool PFFormattedLinesObject::takeUp(const PFSplitState* state) {
  paragraphs_ = state ? state->paragraphs : nullptr;
  whole_ = state ? state->whole : nullptr;
  endLine_ = state ? state->line : 0;
  shown_ = {endLine_, endLine_};
  return !state || state->atLine;
}

// The first piece makes all lines. A box that does not grow shows as well the line that its bottom cuts.
void PFFormattedLinesObject::layOutParagraphs() {
  if (!shown_.first) {
    if (whole_) paragraphs_ = std::exchange(whole_, nullptr);
    const Size size = isRotated() ? Size{textRoom().cy, textRoom().cx} : textRoom();
    const LineRoom room{size.cx, size.cy, canGrow()};
    paragraphs_->BreakAllParagraphs(room);
    if (auto marked = MarkIfCut(*paragraphs_, room, canGrow() ? mostLines() : 0))
      whole_ = std::exchange(paragraphs_, std::move(marked));
  }
  endLine_ = paragraphs_->GetTotalLineCount();
  if (canGrow() && mostLines()) endLine_ = std::min(endLine_, mostLines());
  shown_.limit = endLine_ = std::max(endLine_, shown_.first);
  if (canGrow() && !isRotated())
    size_.cy = std::max(size_.cy, toTwips(int64_t(heightOfLines(countLines())) + verticalInsets()));
}

void PFFormattedLinesObject::growIfTurned(const FormatRequest& request, const std::function<void()>& layOut) {
  if (!isRotated() || !canGrow()) return;
  const int32_t across = textRoom().cx;
  if (heightOfLines(countLines()) <= across) return;
  auto widthOfLinesAt = [&](int32_t height) {
    size_.cy = height;
    layOut();
    return heightOfLines(countLines());
  };

  // What cannot move to the next page must end on this one.
  const int64_t room = request.noRetry ? int64_t(roomOnPage(request)) + verticalInsets() : INT32_MAX;
  int32_t low = size_.cy, high = std::max(low, limitedLength(toTwips(room)));
  const int32_t wanted = std::max(across, widthOfLinesAt(high));
  while (low < high) {
    const int32_t tried = std::midpoint(low, high);
    if (widthOfLinesAt(tried) <= wanted)
      high = tried;
    else
      low = tried + 1;
  }
  const int32_t needed = widthOfLinesAt(high);
  if (needed > across) size_.cx = limitedLength(toTwips(int64_t(size_.cx) + needed - across));
}

ErrorCode PFFormattedLinesObject::Relayout(Size size) {
  if (size == size_) return 0;
  size_ = size;
  if (!paragraphs_) return 0;
  for (auto& paragraph : whole_ ? *whole_ : *paragraphs_) paragraph->DiscardLines();
  return guarded([&] { layOutParagraphs(); });
}

// The state that it leaves holds if all of this piece prints; Split and Withdraw replace it.
void PFFormattedLinesObject::continueIfTooHigh(const FormatRequest& request) {
  if (isRotated() || !request.pageStateOut) return;
  const PFSplitState state = rest();
  if (!state.atLine && textRoom().cy <= roomOnPage(request)) return;
  addSplitState(*request.pageStateOut, state);
  continued_ = true;
}

// ---- Page breaks

PFSplitState PFFormattedLinesObject::rest() const {
  PFSplitState state(&GetReportObject(), /*offset=*/0);
  describeRest(state);
  state.offset = toTwips(int64_t(resumeOffset_) + (state.atLine ? heightOfLines(countLines()) : size_.cy));
  return state;
}

// What is left may be lines, some of the box, or only the line that closes an open border.
void PFFormattedLinesObject::leaveRest(const SplitRequest& request) {
  if (!request.pageStateOut) return;
  const PFSplitState state = rest();
  const bool borderIsLeft = IsOpenAtPageBreak() && size_.cy > 0 && GetRect().bottom <= request.breakLine &&
                            GetOuterRect().bottom > request.breakLine;
  continued_ = state.atLine || state.offset < GetReportObject().GetHeight() || borderIsLeft;
  if (continued_)
    addSplitState(*request.pageStateOut, state);
  else  // Format may have left a state. The list holds those of all objects, not only of subreports.
    request.pageStateOut->RemoveSubreport(&GetReportObject());
}

// Marks the text as cut after so many lines, as in a page footer, whose texts go on nowhere. Answers false
// for a text without paragraphs.
bool PFFormattedLinesObject::markEndAfter(uint32_t count) {
  if (!paragraphs_ || shown_.first) return false;
  auto marked = MarkIfCut(whole_ ? *whole_ : *paragraphs_, {.width = textRoom().cx}, count);
  if (!marked) return false;
  if (!whole_) whole_ = std::move(paragraphs_);
  paragraphs_ = std::move(marked);
  shown_.limit = endLine_ = paragraphs_->GetTotalLineCount();
  return true;
}

ErrorCode PFFormattedLinesObject::Split(bool& kept, SplitRequest& request) {
  kept = false;
  if (position_.y >= request.breakLine) return 0;
  if (isRotated()) {
    kept = request.force;
    return 0;
  }

  const int32_t border = IsOpenAtPageBreak() ? 0 : GetBottomBorderExtent();
  const int32_t available = toTwips(int64_t(request.breakLine) - position_.y - border);
  const int32_t room = toTwips(int64_t(available) - verticalInsets());
  const uint32_t count = countLines();
  uint32_t fit = linesThatFit(room);
  if (!request.force && (count ? !fit : available <= 0)) return 0;

  // When only the box is too high, the last line goes with its rest, which else would be empty.
  if (fit == count && count > 1 && request.pageStateOut && heightOfLines(count) < room) --fit;
  if (count && !fit) fit = 1;
  // A line that must stay is as high as its spacing says, which may be too much to compute with.
  const int32_t lines = std::min(toTwips(int64_t(heightOfLines(fit)) + verticalInsets()),
                                 std::max(available, kLongestDesignLength));
  const bool isMarked = fit < count && !request.pageStateOut && markEndAfter(fit);
  if (fit < count && !isMarked) keepLines(fit);
  size_.cy = std::min(size_.cy, fit < count ? lines : std::max({available, count ? lines : 0, 1}));
  kept = true;
  if (auto e = guarded([&] { leaveRest(request); })) return QMSetError(error::objectNotSplit, e);
  return 0;
}

// ---- Showing them

void PFFormattedLinesObject::narrowToLines() {
  if (!paragraphs_ || !countLines() || isRotated()) return;
  std::optional<int32_t> alignment;
  int64_t widest = 0;
  uint32_t line = 0;
  for (auto& paragraph : *paragraphs_) {
    const ParagraphFormat& format = paragraph->GetFormat();
    // vrDefaultAlign, the least, is at the left too.
    const int32_t own = std::max<int32_t>(alignment_.value_or(format.alignment), vrLeftAlign);
    for (uint32_t i = 0; i < paragraph->GetLineCount(); ++i, ++line) {
      if (line < shown_.first || line >= shown_.limit) continue;
      // Lines that keep to different edges, or to both, need all of the box.
      const bool fillsRoom = own == vrJustified && paragraph->GetSpaceExtra(i);
      if (own != alignment.value_or(own) || fillsRoom || paragraph->GetLineSplit(i)) return;
      alignment = own;
      const RDLineRecord& end = paragraph->GetLineStart(i + 1);
      // A tab stop at the very edge would be none.
      const bool hasTabs = end.firstTab != paragraph->GetLineStart(i).firstTab;
      widest = std::max(widest, int64_t(end.rightEdge) + format.rightIndent + hasTabs);
    }
  }
  const int32_t spare = toTwips(textRoom().cx - widest);
  if (spare <= 0) return;
  position_.x += alignment == vrRightAlign ? spare : alignment == vrHorCenterAlign ? spare / 2 : 0;
  size_.cx -= spare;
}

void PFFormattedLinesObject::DrawContent(QMDrawContext& context, const Rect&, Point offset) {
  if (!paragraphs_ || !countLines() || !IsVisible()) return;
  paragraphs_->DrawLines(context, textRect(offset), {shown_, alignment_}, format_->rotation);
}

// The pieces of a text that goes on over pages share it. Each has the matches that begin in its lines, and
// the last one also those in what has no room.
bool PFFormattedLinesObject::FindText(const TextSearch& search, int32_t& position) const {
  const RDParagraphArray* text = whole_ ? whole_.get() : paragraphs_.get();
  if (!text) return false;
  int32_t found = std::max(position, shown_.first ? countCharactersBefore(shown_.first, *paragraphs_) : 0);
  if (!FLFindText(text->GetText(), search.text, found,
                  {.caseSensitive = search.matchCase, .wholeWord = search.wholeWord}))
    return false;
  if (shown_.limit < endLine_ && found >= countCharactersBefore(shown_.limit, *paragraphs_)) return false;
  position = found;
  return true;
}

// ---- Pages

// If the page's content keeps texts whole, the piece that ends in "…" is written with all that follows, for
// this record only.
ErrorCode PFFormattedLinesObject::saveShown(PageContentWriter& stream, Point offset,
                                            std::optional<CellPlace> cell) {
  const bool hasMark = whole_ && shown_.first < shown_.limit && shown_.limit == endLine_;
  if (!hasMark || !stream.keepsTexts || isRotated()) return save(stream, offset, cell);
  Ref<RDParagraphArray> all = WholeTextFrom(shown_, *paragraphs_, *whole_);
  const LineRange shown = std::exchange(shown_, {0, all->GetTotalLineCount()});
  const Ref<RDParagraphArray> marked = std::exchange(paragraphs_, std::move(all));
  const ErrorCode failure = save(stream, offset, cell);
  paragraphs_ = marked;
  shown_ = shown;
  return failure;
}

void PFFormattedLinesObject::registerFontsOf(const RDParagraphArray& paragraphs, PageContentWriter& stream) {
  for (auto& paragraph : paragraphs)
    for (auto& element : paragraph->GetElements()) stream.AddFont(element->GetFontColour().values().get());
}

ErrorCode PFFormattedLinesObject::saveLineNumbers(PageContentWriter& stream) const {
  if (auto e = stream.WriteCompactWord(storedLineNumber(shown_.first + 1))) return e;
  return stream.WriteCompactWord(storedLineNumber(shown_.limit));
}

ErrorCode PFFormattedLinesObject::saveCellPlace(PageContentWriter& stream, std::optional<CellPlace> cell) {
  if (!cell) return 0;
  if (auto e = stream.WriteCompactWord(cell->row)) return e;
  return stream.WriteCompactWord(cell->column);
}

ErrorCode PFFormattedLinesObject::saveLines(PageContentWriter& stream, bool inCell, int endLengthSize) const {
  if (paragraphs_ && countLines())
    if (auto e = paragraphs_->SaveFormattedLines(stream, shown_, alignment_, continued_)) return e;
  const uint16_t tag = inCell ? kEndOfLinesInCellTag : kEndOfLinesTag;
  if (auto e = stream.BeginRecord(tag, kPageRecordVersion, endLengthSize)) return e;
  return stream.EndRecord();
}

}  // namespace vr

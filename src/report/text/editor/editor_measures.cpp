// Lines, places, and how much room the text needs. Plain numbers in calls of the engine are explained beside
// its entries in engine_api.h.
#include <algorithm>

#include "framework/draw/draw_context.h"
#include "report/text/editor/display_context.h"
#include "report/text/editor/engine_formats.h"
#include "report/text/editor/rich_text_editor.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

EngineRect boundsOfLine(EngineDocument* document, int32_t number) {
  EngineRect bounds{};
  pgLineNumToBounds(document, number, 0, 0, &bounds);
  return bounds;
}

int32_t widthInTwips(const EngineRect& rect) {
  return QMDisplayDC().GetScaler().FromDeviceWidth(rect.right - rect.left);
}

EngineRect roomForLines(EngineDocument* document) {
  EngineRect seen{}, lines{};
  pgAreaBounds(document, &seen, &lines);
  return lines;
}

}  // namespace

// ---- Lines

int32_t RDRichTextEditor::GetNumLines() const {
  const EngineLock lock;
  return pgNumLines(document_);
}

int32_t RDRichTextEditor::OffsetToLineNum(int32_t offset, bool lineBegins) const {
  const EngineLock lock;
  return pgOffsetToLineNum(document_, offset, lineBegins);
}

int32_t RDRichTextEditor::GetLinesHeight(int32_t first, int32_t last) const {
  const EngineLock lock;
  return boundsOfLine(document_, last).bottom - boundsOfLine(document_, first).top;
}

int32_t RDRichTextEditor::GetTotalTextHeight() const {
  const EngineLock lock;
  return pgTotalTextHeight(document_, 1);
}

int32_t RDRichTextEditor::GetFirstLineAscent() const {
  const EngineLock lock;
  const UsedMemory<EngineDocRecord> record(document_);
  TextRange line;
  pgLineNumToOffset(document_, 1, &line.begin, &line.end);
  // The caret's last place on a wrapped line is before its last character.
  if (GetNumLines() > 1) {
    TextRange next;
    pgLineNumToOffset(document_, 2, &next.begin, &next.end);
    if (next.begin < GetParagraphRange(1).end) line.end = next.begin;
  }
  int32_t ascent = 0;
  do {
    const UsedMemory<EngineEmbed> embed(embedAt(line.begin));
    EngineStyleWalk walk{line.begin, nullptr, line.end};
    pgPrepareStyleWalk(record.get(), line.begin, &walk, 0);
    const int32_t ofRun = embed ? embed->height - embed->descent : walk.style ? walk.style->ascent : 0;
    ascent = std::max(ascent, ofRun);
    line.begin = walk.nextRun;
  } while (line.begin < line.end);
  pgPrepareStyleWalk(record.get(), 0, nullptr, 0);
  return ascent;
}

// ---- Places

Rect RDRichTextEditor::GetCharRectAtPoint(Point point) const {
  const EngineLock lock;
  const EnginePoint at{point.y, point.x};
  EngineRect bounds{};
  pgCharacterRect(document_, pgPtToChar(document_, &at, 0), 0, 1, &bounds);
  return rectOf(bounds);
}

Point RDRichTextEditor::GetCaretPoint(bool scrolled, bool bottomRight) const {
  const EngineLock lock;
  EngineRect bounds{};
  pgCharacterRect(document_, GetSelection().end, scrolled, 1, &bounds);
  return bottomRight ? Point{bounds.right, bounds.bottom} : Point{bounds.left, bounds.top};
}

// ---- Room

void RDRichTextEditor::GetUnwrappedWidth(int32_t& width) const {
  const EngineLock lock;
  if (GetNumPars() != 1) return;
  const int32_t lines = GetNumLines();
  // All lines but the last are taken for full.
  const int64_t unwrapped = int64_t(lines - 1) * width + widthInTwips(boundsOfLine(document_, lines));
  width = std::max(width, toTwips(unwrapped));
}

void RDRichTextEditor::GetSingleLineWidth(int32_t& width) const {
  const EngineLock lock;
  if (GetNumPars() != 1 || GetNumLines() != 1) return;
  if (const int32_t line = widthInTwips(boundsOfLine(document_, 1)); line > 0) width = line;
}

void RDRichTextEditor::GetAreaWidthAtLeast(int32_t& width) const {
  const EngineLock lock;
  width = std::max(width, roomForLines(document_).right);
}

void RDRichTextEditor::GetAreaHeightAtLeast(int32_t& height) const {
  const EngineLock lock;
  height = std::max(height, roomForLines(document_).bottom);
}

void RDRichTextEditor::AddFontHeight(int32_t& total) const {
  total += GetFontAndStyle().size;
}

}  // namespace vr

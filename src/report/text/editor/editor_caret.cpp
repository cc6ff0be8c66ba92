// Moves of the caret by Home and End. All of them draw: that is the `true` of select, and the last 1 of
// pgScroll. Other plain numbers in calls of the engine are explained beside its entries in engine_api.h.
#include "report/text/editor/rich_text_editor.h"

namespace vr {

int32_t RDRichTextEditor::movingEnd() const {
  const TextRange selected = GetSelection();
  return selected.begin != selected.end && anchor_ == selected.end ? selected.begin : selected.end;
}

int32_t RDRichTextEditor::fixedEnd() const {
  const TextRange selected = GetSelection();
  return movingEnd() == selected.end ? selected.begin : selected.end;
}

void RDRichTextEditor::extendTo(int32_t place) {
  select({fixedEnd(), place}, true);
}

TextRange RDRichTextEditor::lineOf(int32_t offset) const {
  TextRange line;
  pgFindLine(document_, offset, &line.begin, &line.end);
  return line;
}

void RDRichTextEditor::CaretToTextStart() {
  const EngineLock lock;
  pgScroll(document_, 0, EngineScroll::Top, 1);
  select({0, 0}, true);
}

void RDRichTextEditor::CaretToTextEnd() {
  const EngineLock lock;
  pgScroll(document_, 0, EngineScroll::End, 1);
  select({GetTextSize(), GetTextSize()}, true);
}

void RDRichTextEditor::CaretToLineStart() {
  const EngineLock lock;
  const int32_t begin = lineOf(GetSelection().end).begin;
  select({begin, begin}, true);
}

// Unlike Home, it goes by the caret itself (-1), which stands at the beginning of a selection that was made
// backwards.
void RDRichTextEditor::CaretToLineEnd() {
  const EngineLock lock;
  TextRange line;
  pgLineNumToOffset(document_, pgOffsetToLineNum(document_, -1, 1), &line.begin, &line.end);
  select({line.end, line.end}, true);
}

void RDRichTextEditor::ExtendToTextStart() {
  const EngineLock lock;
  pgScroll(document_, 0, EngineScroll::Top, 1);
  extendTo(0);
}

void RDRichTextEditor::ExtendToTextEnd() {
  const EngineLock lock;
  pgScroll(document_, 0, EngineScroll::End, 1);
  extendTo(GetTextSize());
}

void RDRichTextEditor::ExtendToLineStart() {
  const EngineLock lock;
  extendTo(lineOf(movingEnd()).begin);
}

void RDRichTextEditor::ExtendToLineEnd() {
  const EngineLock lock;
  extendTo(lineOf(movingEnd()).end);
}

}  // namespace vr

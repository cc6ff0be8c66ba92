// The one kind of undo step. It is made before an edit, for the range that the edit may change. How far that
// range reaches afterwards follows from what the edit leaves alone behind it.
#pragma once
#include "plugins/text/vrpaig80/text.h"

namespace vr::textEngine {

struct UndoStep {
  int32_t begin = 0;   // characters before the range
  int32_t behind = 0;  // characters behind it
  Piece before;
  Selection selection;

  // The caller keeps references to embeds, which stay good for as long as the step lives: also when the text
  // has gone, and another one shows the same fields by embeds of its own.
  std::vector<EmbedRef> shown;   // those that stand in the range after the edit
  std::vector<EmbedRef> others;  // All embeds of the text, if the edit is one of formats.
};

UndoStep stepFor(const Text&, EngineUndoVerb);
// What the verb's edit may change: the selection, or what the key deletes beside the caret; for a format its
// whole paragraphs.
Range rangeOfEdit(const Text&, EngineUndoVerb);
// Takes the edit back, and answers the step that makes it again. Answers none, and changes nothing, if the
// text is shorter than what the step leaves alone.
std::optional<UndoStep> undo(Text&, const UndoStep&);

}  // namespace vr::textEngine

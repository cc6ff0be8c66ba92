// Undo of what was edited in a text.
#include "report/text/editor/rich_text_editor.h"

namespace vr {

ErrorCode RDRichTextEditor::PrepareUndoForFormat(UndoState& state) {
  state = nullptr;
  return QMSetError(error::notImplemented);
}

ErrorCode RDRichTextEditor::PrepareUndoForEmbed(UndoState& state) {
  state = nullptr;
  return QMSetError(error::notImplemented);
}

}  // namespace vr

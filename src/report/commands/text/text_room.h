// What every command does after the editor's text has changed.
#pragma once
#include "report/commands/objects/move_resize.h"

namespace vr {

class RDTextObject;

// The room that a text takes, in twips. While it is edited in place, its edits must have been read back.
struct TextExtent {
  explicit TextExtent(RDTextObject&);
  bool isOnOneLine;  // Also if the line is cut off at the object's edge.
  int32_t width;     // without line wraps
  int32_t height;    // with them
};

// Reads the editor's text back into the object. While it is edited in place, it does that by itself when
// somebody asks for its paragraphs; only new or missing fields are read at once, for what uses a field
// decides what is read and stored.
ErrorCode ReadTextBack(RDTextObject&);

// ---- Commands that give it a size; null if it has that. The baseline stays on its guideline.
std::unique_ptr<QMCommand> ResizeOnGuideline(RDReportDocument&, const RDReportObject&, const Rect&,
                                             uint16_t noticeTag = 0);  // any object, after it has changed
std::unique_ptr<QMCommand> ResizeForText(RDReportDocument&, const RDTextObject&, Size,
                                         uint16_t noticeTag = 0);
// For a text that takes more room than before its look has changed. One that stood on one line stays there if
// there is room beside it: it gets wider, away from the edge at which it is aligned.
std::unique_ptr<QMCommand> GrowWithText(RDReportDocument&, RDTextObject&, const TextExtent& before);

// The text's size, or one that shows all lines. Nothing makes an object that cannot grow larger on a page.
Size SizeForLines(RDTextObject&);

// Tells the report of an edit. What it tells follows from the name of the edit's command.
void TellTextEdited(RDReportDefinition&, RDTextObject&, int32_t nameId);

}  // namespace vr

// What every command does after the editor's text has changed.
#pragma once
#include "report/commands/objects/move_resize.h"

namespace vr {

class RDTextObject;

// Reads the editor's text back into the object. While it is edited in place, it does that by itself when
// somebody asks for its paragraphs; only new or missing fields are read at once, for what uses a field
// decides what is read and stored.
ErrorCode ReadTextBack(RDTextObject&);

// Answers null if the object has that size. The baseline is that from before the edit.
std::unique_ptr<QMCommand> ResizeForText(RDReportDocument&, const RDTextObject&, Size, int32_t oldBaseline,
                                         uint16_t noticeTag = 0);

// Tells the report of an edit. What it tells follows from the name of the edit's command.
void TellTextEdited(RDReportDefinition&, RDTextObject&, int32_t nameId);

}  // namespace vr

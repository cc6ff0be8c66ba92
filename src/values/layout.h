// A text is fitted into its box: as it is where there is nothing to measure, as one line in a box of that
// height, else broken into lines between its words. What the page has no room for continues in a later piece.
#pragma once
#include "values/format.h"

namespace vr {

class LogicalFont;
struct RDStringFieldFormatInstance;

// The step of FLValue::FormatValue for strings and memos. Answers error::systemResourcesLow without a font.
ErrorCode FLLayOutString(FLValueFormat&, std::string_view text, const RDStringFieldFormatInstance&,
                         FLValueBox&);

// The last line of the piece ends in "…" if it shows nothing of what follows, or the room less than three
// quarters of that line's height. The room is that of the whole piece.
void FLMarkIfCut(FLValueFormat&, std::string_view text, const LogicalFont&, Size room);

// Selects the value's own font into the context. Answers null if it has none, or the context refuses it.
const LogicalFont* FLSelectFont(const FLValueFormat&, QMDrawContext&, uint16_t rotation = 0);
int32_t FLLineHeight(const LogicalFont&);

// A search in what is shown, where no-break spaces, tabs and breaks are blanks. The position is as for
// FLValueFormat::FindText.
bool FLFindText(std::string_view shown, std::string_view sought, int32_t& position, TextMatch);

}  // namespace vr

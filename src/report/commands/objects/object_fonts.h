// Change the looks of objects past the history, as styles and the commands for several objects do. Each
// object also gets the size and the place that it needs then.
#pragma once
#include <span>

#include "framework/draw/char_format.h"
#include "model/enums.h"
#include "report/commands/objects/move_resize.h"

namespace vr {

class LogicalFont;
class RDAdornmentType;
class RDFontColour;

// ---- One object. What is neither a field nor a text answers error::notSupported for its font.
ErrorCode SetObjectFontColour(RDReportObject&, const RDFontColour&);
ErrorCode SetObjectFont(RDReportObject&, const FontCharFormat& changes, std::optional<Color> = {});
ErrorCode SetObjectBorder(RDReportObject&, const RDAdornmentType&);

// ---- The fields and the texts among several objects. A failure leaves those behind it as they are.
using ReportObjects = std::span<RDReportObject* const>;
ErrorCode SetObjectsFont(ReportObjects, const FontCharFormat& changes);
ErrorCode SetObjectsFontName(ReportObjects, std::string face);
ErrorCode SetObjectsFontSize(ReportObjects, double points);
ErrorCode SetObjectsFontStyle(ReportObjects, VRChangeFontStyle, bool on);

// ---- For commands that make such a change and the move that belongs to it
MoveResizeRequest resizeForFont(const RDReportObject&, Size, const LogicalFont&);
// Keeps the border within the section, at the left and at the top.
MoveResizeRequest makeRoomForBorder(const RDReportObject&, const RDAdornmentType&);

}  // namespace vr

// Change the looks of objects past the history, as styles do. Each object also gets the size and the place
// that it needs then.
#pragma once
#include <functional>

#include "framework/draw/char_format.h"
#include "report/commands/objects/move_resize.h"

namespace vr {

class LogicalFont;
class RDAdornmentType;
class RDTextObject;

// What is neither a field nor a text answers error::notSupported for its font.
ErrorCode SetObjectFont(RDReportObject&, const FontCharFormat& changes, std::optional<Color> = {});
ErrorCode SetObjectBorder(RDReportObject&, const RDAdornmentType&);

// For a client, which has chosen the size itself: `change` gives the object the font, and the object only
// grows, as far as its lines need that.
ErrorCode GrowWithFont(RDReportObject&, const LogicalFont&, const std::function<ErrorCode()>& change);
// The same for any change of a text's look, such as its indents or the spacing of its lines.
ErrorCode GrowWithLook(RDTextObject&, const std::function<ErrorCode()>& change);

// Keeps the border within the section, at the left and at the top.
MoveResizeRequest makeRoomForBorder(const RDReportObject&, const RDAdornmentType&);

}  // namespace vr

// Controls and rows that a program draws.
#pragma once
#include <functional>

#include "platform/window/controls.h"

class QPainter;
class QRect;

namespace vr {

struct Peer;

// Has the program draw into `box` of the control, in the control's coordinates.
void drawThrough(Peer&, QPainter&, const QRect& box, const std::function<void(CDC&)>&);
// Like drawThrough, by WM_DRAWITEM; `item` says what is drawn.
void drawItem(Peer&, QPainter&, const QRect& box, DRAWITEMSTRUCT item);
// The same for all of a control, when its WM_PAINT comes. `type` is an ODT_ number, `state` has ODS_ bits.
void drawWhole(Peer&, uint32_t type, uint32_t state);

std::string withoutMarks(std::string_view);  // "&Name" as it is shown without an access key

}  // namespace vr

// Which properties of the object model a change of an object concerns, by their dispatch ids.
#include "report/needs/automation.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// clang-format off
enum : int32_t {
  // Names without a number count on from the one before, so Height is 105 and Font 118. A name put
  // in between would shift those that follow.
  Left = 102, Top, Width, Height, LeftLineStyle, RightLineStyle, TopLineStyle, BottomLineStyle,
  EnableTightHorizontal, HasDropShadow, BackColor, BorderColor, Suppress, CloseAtPageBreak, KeepTogether, TextColor,
  Font, HorAlignment = 120, CanGrow = 122,
  LineColor = 200, FillColor, Right, Bottom, LineStyle, LineThickness = 208, ExtendToBottomOfSection,
  CornerEllipseHeight = 543, CornerEllipseWidth,
};
// The properties of a field's format, in the order in which they are announced.
constexpr std::pair<int32_t, int32_t> kFieldFormatRuns[] = {
    {123, 123}, {125, 130}, {133, 135}, {131, 132}, {136, 156}, {399, 403}, {497, 499}, {502, 502}, {504, 506},
};
// clang-format on

}  // namespace

// Announces the change only if a proxy exists already, and does not make one for it. The answer is
// true either way.
bool RDReportObject::FirePropertyChange(int32_t dispatchId) {
  if (GetExistingProxy()) firePropertyChange(*this, dispatchId);
  return true;
}

void RDReportObject::raise(std::initializer_list<int32_t> dispatchIds) {
  for (int32_t id : dispatchIds) FirePropertyChange(id);
}

// Drawing objects are described by their far ends, the others by width and height.
void RDReportObject::RaisePositionChanges() {
  if (IsDrawingObject())
    raise({Left, Top, Right, Bottom});
  else
    raise({Left, Top, Width, Height});
}

// Lines and boxes have one line style for the whole object, while other kinds have one for each
// side.
void RDReportObject::RaiseBorderChanges() {
  if (IsLineObject())
    raise({LineColor, LineStyle, LineThickness});
  else if (IsBoxObject())
    raise({LineColor, LineStyle, FillColor, LineThickness, HasDropShadow, CornerEllipseHeight,
           CornerEllipseWidth});
  else
    raise({BackColor, BorderColor, LeftLineStyle, TopLineStyle, RightLineStyle, BottomLineStyle,
           HasDropShadow, EnableTightHorizontal});
}

void RDReportObject::RaiseObjectFormatChanges() {
  raise({CloseAtPageBreak, Suppress, KeepTogether});
  if (IsFieldObject() || IsTextObject()) raise({CanGrow, HorAlignment});
  if (IsDrawingObject()) raise({ExtendToBottomOfSection});
}

// Does nothing unless the field format changed and the object is a field. Both ends of a run
// belong to it, so {125, 130} announces six properties.
void RDReportObject::RaisePropertyChanges(bool fieldFormatChanged) {
  if (!fieldFormatChanged || !IsFieldObject()) return;
  for (auto [first, last] : kFieldFormatRuns)
    for (int32_t id = first; id <= last; ++id) FirePropertyChange(id);
}

void RDReportObject::RefreshTextProxy() {
  if (!GetExistingProxy() || !(IsFieldObject() || IsTextObject())) return;
  FirePropertyChange(TextColor);
  // The font object is brought up to date before Font is announced, so that a listener who reads
  // it at once gets the new font.
  refreshFontObject(*this);
  FirePropertyChange(Font);
}

}  // namespace vr

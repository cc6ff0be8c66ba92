// How a design host shows an object.
#include "automation/served/places.h"
#include "designer/host/objects/object_design.h"
#include "framework/draw/draw_context.h"

namespace vr {

static Status hand(const Rect& rect, int32_t& left, int32_t& top, int32_t& right, int32_t& bottom) {
  std::tie(left, top, right, bottom) = std::tie(rect.left, rect.top, rect.right, rect.bottom);
  return {};
}

Status ObjectDesign::getFullRect(int32_t& left, int32_t& top, int32_t& right, int32_t& bottom) const {
  return hand(object().GetFullRect(), left, top, right, bottom);
}
Status ObjectDesign::getContentRect(int32_t& left, int32_t& top, int32_t& right, int32_t& bottom) const {
  return hand(object().GetContentRect(), left, top, right, bottom);
}

// A line or box that reaches into another section is as long as what its host shows between. These lengths
// only follow the view, so they are set without a command.
Status ObjectDesign::setLineBoxWidth(Idle, int32_t width) {
  object().SetWidth(checkedPoint(width, 0).x);
  return {};
}
Status ObjectDesign::setLineBoxHeight(Idle, int32_t height) {
  object().SetHeight(checkedPoint(0, height).y);
  return {};
}
Status ObjectDesign::setLineBoxTop(Idle, int32_t top) {
  object().SetTop(checkedPoint(0, top).y);
  return {};
}

One ObjectDesign::canMove() const {
  return object().CanMove();
}
One ObjectDesign::canResize() const {
  return object().CanResize();
}

int32_t ObjectDesign::getObjectBaseline() const {
  return object().GetBaselineOrHeight();
}

std::string ObjectDesign::getToolTipText() const {
  return object().GetToolTipText();
}

Status ObjectDesign::drawObject(HostDevice device, int16_t num, int16_t den, int32_t xOffset,
                                int32_t yOffset) {
  if (num <= 0 || den <= 0) return E_INVALIDARG;
  CDC& dc = device;
  const int saved = dc.SaveDC();
  QMDrawContext context(dc, uint16_t(num), uint16_t(den));
  object().Draw(context, {xOffset, yOffset}, /*highlighted=*/false);
  context.DetachDC();
  dc.RestoreDC(saved);
  return {};
}

}  // namespace vr

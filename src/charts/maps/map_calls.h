// What the files of the map renderer share.
#pragma once
#include <algorithm>
#include <cmath>

#include "charts/maps/geoset.h"
#include "charts/maps/map_client.h"
#include "platform/base/error.h"
#include "platform/com/font.h"
#include "platform/draw/path.h"

namespace vr::mapDrawing {
using namespace mapControl;

inline constexpr int16_t kRegionField = 1;  // of a dataset; the values follow
inline constexpr int32_t kMostValues = 20;  // of each region

// Answers false if the control refused something, which ended the calls.
template <class F>
bool attempt(F&& calls) {
  try {
    calls();
    return true;
  } catch (const COleException&) {
    return false;
  }
}

// The number without its fraction, and within the range of whole numbers.
inline int32_t truncated(double v) {
  return int32_t(std::clamp(std::isnan(v) ? 0.0 : v, double(INT32_MIN), double(INT32_MAX)));
}

Size hundredthsOf(double cx, double cy);  // of a millimetre, from twips

inline RectF boxOf(const MapObject<Rectangle>& r) {
  return {r.number(Rectangle::Left), r.number(Rectangle::Top), r.number(Rectangle::Right),
          r.number(Rectangle::Bottom)};
}
inline Rect wholeBoxOf(const MapObject<Rectangle>& r) {
  const RectF box = boxOf(r);
  return {truncated(box.left), truncated(box.top), truncated(box.right), truncated(box.bottom)};
}

inline void setTextSize(const MapObject<Style>& style, double points) {
  const Variant font = style.call(Style::TextFont);
  const ComPtr<IFont> now = ComPtr<IDispatch>(font.pdispVal).as<IFont>();
  FONTDESC changed = describe(*now);
  changed.size = {std::llround(points * 10000)};  // CURRENCY has four decimals.
  style.put(Style::TextFont, OleCreateFontIndirect(changed).as<IDispatch>().get());
}

Variant madeCoordSys(const DSMapCoordSys&);  // as an object of the control

}  // namespace vr::mapDrawing

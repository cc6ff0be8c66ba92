// What lies at a point of a drawn map.
#include <charconv>

#include "charts/maps/map_calls.h"
#include "charts/maps/map_renderer.h"
#include "platform/system/locale.h"

namespace vr::mapDrawing {
namespace {

// A number with as many decimals as it needs, at most six. In some regions "12.345" is twelve thousand.
std::string shownNumber(double v) {
  char digits[400];
  const auto end = std::to_chars(digits, std::end(digits), v, std::chars_format::fixed, 6).ptr;
  std::string text(digits, end);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  if (const size_t point = text.find('.'); point != text.npos)
    text.replace(point, 1, GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_SDECIMAL).value_or("."));
  return text;
}

}  // namespace

// The point is relative to the rectangle, of which the map covers its part; so some of the window may lie
// outside.
PointF DSMapControlBase::ToMapCoordinates(Point point, const Rect& place) {
  const double width = std::max(truncated(place.width() * instance_->GetMapShare()), 1),
               height = std::max(place.height(), 1);
  seePart(width / height);
  const double scale = std::min(window_.cx / width, window_.cy / height);
  const double x = point.x * scale + (window_.cx - width * scale) / 2,
               y = point.y * scale + (window_.cy - height * scale) / 2;
  const auto there = control_.object<MapPoint>(Control::ConvertPoint, {x, y, int16_t(ToMap)});
  return {there.number(MapPoint::X), there.number(MapPoint::Y)};
}

MapObject<Feature> DSMapControlBase::featureAt(Point point, const Rect& place) {
  const Rect map{0, 0, truncated(place.width() * instance_->GetMapShare()), place.height()};
  point = point - place.topLeft();
  if (!map.contains(point)) return {};
  const PointF metres = ToMapCoordinates(point, place);
  const auto there = createMapObject<MapPoint>(kPoint);
  there.call(MapPoint::Set, {metres.x, metres.y});
  const auto found = itemsOf<Feature>(themeLayer_.object<Features>(Layer::SearchAtPoint, {there}));
  return found.empty() ? MapObject<Feature>() : found.front();
}

// The region's name is the one that the values give it, else the map's.
bool DSMapControlBase::HitTestRegion(Point point, const Rect& place, std::string& name) {
  name.clear();
  if (!instance_ || !instance_->drawable || !themeLayer_) return false;
  attempt([&] {
    const auto feature = featureAt(point, place);
    if (!feature) return;
    const std::vector<std::string>& names = instance_->regionNames;
    const auto row = size_t(feature.number(Feature::Key)) - 1;
    name = row < names.size() && !names[row].empty() ? names[row] : feature.text(Feature::Name);
  });
  return !name.empty();
}

bool DSMapControlBase::GetToolTipText(Point point, const Rect& place, std::string& text) {
  text.clear();
  if (!instance_ || !instance_->drawable || !theme_) return false;
  attempt([&] {
    const auto kind = ThemeKind(int32_t(theme_.number(Theme::Kind)));
    const auto feature = kind == Bars || kind == Pies ? MapObject<Feature>() : featureAt(point, place);
    if (!feature) return;
    text = feature.text(Feature::Name);
    const auto row = int32_t(feature.number(Feature::Key));
    if (dataset_.number(Dataset::FieldCount) != 2) return;  // Only a single value is told beside the name.
    const Variant value = dataset_.call(Dataset::Value, {row, kRegionField + 1});
    if (value.vt == VT_R8) text += " : " + shownNumber(value.dblVal);
  });
  return !text.empty();
}

}  // namespace vr::mapDrawing

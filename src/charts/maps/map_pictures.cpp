// Drawings are printed into metafiles once, and played on every page.
#include "charts/maps/map_calls.h"
#include "charts/maps/map_renderer.h"
#include "framework/app/message.h"
#include "framework/draw/draw_context.h"
#include "platform/base/units.h"
#include "text_ids.h"

namespace vr::mapDrawing {
namespace {

int32_t part(int32_t length, double share) {
  return truncated(length * share);
}

void play(QMDrawContext& context, const Metafile& picture, const Rect& place) {
  context.GetDC()->PlayMetafile(picture, context.TwipsRectToDevice(place));
}

// The map covers its area and is cut off there; the legend stands in the corner of the strip beside it.
void DrawComposite(QMDrawContext& context, const Rect& place, const DSMapInstance& instance,
                   const Metafile* map, const Metafile* legend) {
  Rect mapArea = place;
  // The legend's strip is cut from the right: at a width of 1000 and a map share of 0.75 it gets
  // 250. With a share of 1 it has no width.
  mapArea.right -= part(place.width(), 1 - instance.GetMapShare());
  const Rect legendArea{mapArea.right, place.top, place.right, place.bottom};
  if (legend) {
    Rect box = legendArea;
    const double aspect = instance.legendAspect;
    // Fits the whole legend into the strip. In one of 250 by 600, an aspect of 0.5 would need a
    // width of 300 for the full height, so the width decides and the height becomes 500.
    if (box.width() < box.height() * aspect)
      box.bottom = box.top + part(box.width(), 1 / aspect);
    else
      box.right = box.left + part(box.height(), aspect);
    const Brush white{BrushStyle::Solid, rgb(0xFF, 0xFF, 0xFF)};
    // Fills the whole strip, not just the box of the legend, so that nothing shows through below
    // or beside it.
    context.FillRect(legendArea, &white);
    play(context, *legend, box);
  }
  if (!map) return;
  Size size = mapArea.size();
  // Here the larger size wins, so the map covers its area. In one of 750 by 500, an aspect of 2
  // gives 1000 by 500, and 125 stick out on either side.
  if (size.cy * instance.mapAspect >= size.cx)
    size.cx = part(size.cy, instance.mapAspect);
  else
    size.cy = part(size.cx, 1 / instance.mapAspect);
  const Point corner{mapArea.left + (mapArea.width() - size.cx) / 2,
                     mapArea.top + (mapArea.height() - size.cy) / 2};
  const int saved = context.GetDC()->SaveDC();
  // Cuts off what sticks out. Saving and restoring the context keeps this clipping from what is
  // drawn afterwards.
  context.IntersectClipRect(mapArea);
  play(context, *map, {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy});
  context.GetDC()->RestoreDC(saved);
}

// What has no place on the map is named below it, since its values show nowhere.
void writeNamesNotFound(QMDrawContext& context, const Rect& place, const DSMapInstance& instance) {
  constexpr int32_t kFontHeight = 140, kLineHeight = 180, kMargin = 40;  // twips
  constexpr int32_t kLeastLines = 6;  // A lower map is worth more than the names.
  std::string names;
  for (const std::string& name : instance.unmatchedNames)
    if (name.find_first_not_of(' ') != name.npos) names += (names.empty() ? "" : ", ") + name;
  // The least height is 6 lines of 180, that is 1080 twips.
  if (names.empty() || place.height() < kLeastLines * kLineHeight) return;
  const std::string text = QMFormatMessage(textId::namesNotOnMap, names).value_or(names);

  CDC& dc = *context.GetDC();
  const int saved = dc.SaveDC();
  LOGFONT font;
  font.faceName = "Arial";
  // A negative height asks GDI for the height of the characters, without the leading of the line.
  font.height = -context.TwipsSizeToDevice({kFontHeight, kFontHeight}).cy;
  dc.SelectFont(font);
  dc.SetBkOpaque(false);
  dc.SetTextColor(rgb(0x60, 0x60, 0x60));
  Rect line = context.TwipsRectToDevice(
      {place.left + kMargin, place.bottom - kLineHeight, place.right, place.bottom});
  // The white ground is only as wide as the text, which can be measured only after the font is
  // selected. A longer text ends at the right edge with an ellipsis.
  line.right = std::min(line.right, line.left + dc.GetTextExtent(text).cx);
  dc.FillSolidRect(line, rgb(0xFF, 0xFF, 0xFF));
  // Without DT_NOPREFIX an ampersand in a name would underline the next letter instead of being
  // shown.
  dc.DrawText(text, line, DT_SINGLELINE | DT_END_ELLIPSIS | DT_NOPREFIX);
  dc.RestoreDC(saved);
}

const Metafile* pictureOf(const std::optional<Metafile>& picture) {
  return picture ? &*picture : nullptr;
}

}  // namespace

Size hundredthsOf(double cx, double cy) {
  constexpr double kTwips = kTwipsPerCentimetre / 1000.0;  // of a hundredth of a millimetre
  constexpr double kMost = 1'000'000;                      // ten metres
  const auto length = [&](double twips) {
    // An inch, 1440 twips, gives about 2540. The lower limit keeps a picture from having no
    // extent, the upper one keeps the number within an int32_t.
    return int32_t(std::clamp(twips / kTwips, 1.0, kMost));
  };
  return {length(cx), length(cy)};
}

// ---- Drawing

void DSMapControlBase::SetMapSize(Size twips) {
  // Does nothing while the picture that is there still serves the size.
  if (!instance_ || (instance_->mapPicture && instance_->IsDrawnFor(twips))) return;
  attempt([&] {
    RenderToMetafile(twips);
    RenderLegendToMetafile(twips);
    // Set last: if either picture fails, the old size stays, and the next call can draw again.
    instance_->drawnFor = twips;
  });
  // Also needed after a failure, since the map's picture may already have been replaced by then.
  instance_->NoteCacheBytes();
}

ErrorCode DSMapControlBase::DrawPictures(DSMapInstance& instance, Size twips) {
  // Tested before PrepareMap, so that playing a finished picture again does not touch the control.
  if (instance.mapPicture && instance.IsDrawnFor(twips)) return 0;
  // Only errors of the preparation are returned. A failure while drawing leaves the instance
  // without a new picture.
  if (auto e = PrepareMap(&instance)) return e;
  SetMapSize(twips);
  return 0;
}

void DSMapControlBase::RenderToMetafile(Size twips) {
  if (!theme_ || (instance_->mapPicture && instance_->IsDrawnFor(twips))) return;
  // The legend has a picture of its own and must not be printed into that of the map.
  theme_.object<Legend>(Theme::Legend).put(Legend::IsVisible, false);
  // The lower limit of 1 keeps the divisions below from a zero.
  const double width = std::max(twips.cx * instance_->GetMapShare(), 1.0), height = std::max(twips.cy, 1);
  // Chooses the size by the rule of DrawComposite, so that the picture covers its area. For 3000
  // by 3000 twips and an aspect of 2 the height decides: 12000 by 6000, which is twice the 6000 by
  // 3000 it is played at.
  const double aspect = instance_->mapAspect;
  seePart(width / height);
  // The control leaves out what would not show at the size that it is asked for. At twice the size of its
  // place, a map is still fine enough for a printer.
  const Size size = aspect <= width / height ? hundredthsOf(2 * width, 2 * width / aspect)
                                             : hundredthsOf(2 * height * aspect, 2 * height);
  MetafileRecorder recorder(size);
  control_.call(Control::PrintMap, {int32_t(recorder.dc().handle()), 0, 0, size.cx, size.cy});
  instance_->mapPicture = recorder.finish();
}

// The picture covers its area, in whatever proportions that has.
void DSMapControlBase::seePart(double aspect) {
  // Shrinks only the side that is too long. For a window of 800 by 400 and an aspect of 1, the
  // seen part is 400 by 400; at least one pixel is left of either side.
  const double whole = double(window_.cx) / window_.cy;
  control_.call(Control::SetSeenPart, {std::max(int32_t(std::min(1.0, aspect / whole) * window_.cx), 1),
                                       std::max(int32_t(std::min(1.0, whole / aspect) * window_.cy), 1)});
}

// ---- Playing

void DSMapControlBase::DrawMap(QMDrawContext& context, const Rect& place, const DSMapInstance* instance) {
  // Null stands for the instance that the renderer holds now. DrawMapOnly and DrawLegendOnly draw
  // nothing for null instead.
  if (!instance) instance = instance_.get();
  if (!instance || !instance->drawable) {
    attempt([&] { playPlaceholder(context, place); });
    return;
  }
  DrawComposite(context, place, *instance, pictureOf(instance->mapPicture),
                pictureOf(instance->legendPicture));
  // Comes last, so that the line of names lies on top of the map.
  writeNamesNotFound(context, place, *instance);
}

void DSMapControlBase::DrawMapOnly(QMDrawContext& context, const Rect& place, const DSMapInstance* instance) {
  if (instance) DrawComposite(context, place, *instance, pictureOf(instance->mapPicture), nullptr);
}

void DSMapControlBase::DrawLegendOnly(QMDrawContext& context, const Rect& place,
                                      const DSMapInstance* instance) {
  if (instance) DrawComposite(context, place, *instance, nullptr, pictureOf(instance->legendPicture));
}

// The world without data, drawn by a control of its own.
void DSMapControlBase::playPlaceholder(QMDrawContext& context, const Rect& place) {
  constexpr Size kHundredths{14000, 6900};  // of a millimetre; the control's window has a pixel for each 20
  constexpr int32_t kMargin = 3;            // device units
  // Made at the first use and then kept, whatever the place, since a metafile can be scaled when
  // it is played.
  if (!placeholder_) {
    const auto sample = createMapObject<Control>(kControl);
    // Gives a window of 700 by 345 pixels.
    sample.call(Control::Resize, {kHundredths.cx / 20, kHundredths.cy / 20});
    sample.put(Control::Geoset, kSampleGeoset);
    sample.put(Control::TitleText, "");
    MetafileRecorder recorder(kHundredths);
    sample.call(Control::PrintMap, {int32_t(recorder.dc().handle()), 0, 0, kHundredths.cx, kHundredths.cy});
    // Stored only when complete, so an error on the way leaves it empty and the next drawing tries
    // again.
    placeholder_ = recorder.finish();
  }
  const Rect box = context.TwipsRectToDevice(place).inflated(-kMargin, -kMargin);
  // The smaller scale wins, so the whole world is seen, unlike a real map, which is cut off. A box
  // of 700 by 700 gives 0.05 and about 0.10, and 0.05 is taken.
  const double scale = std::min(double(box.width()) / kHundredths.cx, double(box.height()) / kHundredths.cy);
  const Size size{part(kHundredths.cx, scale), part(kHundredths.cy, scale)};
  const Point corner = box.topLeft() + Point{(box.width() - size.cx) / 2, (box.height() - size.cy) / 2};
  // In a very small place the margins leave nothing to draw in.
  if (size.cx > 0 && size.cy > 0)
    context.GetDC()->PlayMetafile(*placeholder_,
                                  {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy});
}

}  // namespace vr::mapDrawing

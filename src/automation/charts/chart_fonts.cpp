// The fonts of a chart as its clients hold them. A style keeps their heights in pixels of a screen.
#include "automation/charts/chart_settings.h"
#include "framework/draw/font_manager.h"
#include "platform/base/units.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

constexpr int32_t pixelsFromTwips(int32_t twips) {
  return twips / kTwipsPerPixel;
}
// The size of a font in twips. Of the sizes that have as many pixels, the one with a whole number of points.
constexpr int32_t twipsFromPixels(int32_t pixels) {
  const int32_t exact = pixels * kTwipsPerPixel;
  const int32_t whole = (exact + kTwipsPerPoint - 1) / kTwipsPerPoint * kTwipsPerPoint;
  return pixelsFromTwips(whole) == pixels ? whole : exact;
}

FontKey keyOf(const LOGFONT& font) {
  FontKey key = FontKey::from(font);
  if (font.height < 0) key.size = twipsFromPixels(-font.height);
  return key;
}

}  // namespace

// Another style, as a dialog or undo gives it to the chart, has other fonts.
ConnectedFont& ChartStyleProxy::connectedFont(ChartText which) {
  const uint32_t id = style().GetId();
  if (std::exchange(styleOfFonts_, id) != id) fonts_ = {};
  std::unique_ptr<ConnectedFont>& font = fonts_[size_t(which)];
  if (!font)
    font = std::make_unique<ConnectedFont>(
        *this, [this, which](LogicalFont& changed) { return applyFont(which, changed); }, Need::Ready);
  return *font;
}

ComPtr<IFontDisp> ChartStyleProxy::fontOf(ChartText which) {
  FontManager* fonts = object().GetReportDefinition()->GetFontManager();
  Result<ComPtr<IFontDisp>> font =
      connectedFont(which).Get(fonts ? fonts->GetFont(keyOf(settings().font(which))) : nullptr);
  refuse(font.status);
  return font.value;
}

Status ChartStyleProxy::setFontOf(ChartText which, IFontDisp* font) {
  if (!font) return E_INVALIDARG;
  RecordChange();
  return connectedFont(which).Put(font);
}

// Also called when the client changes the font object, which leaves undo and redo alone.
Status ChartStyleProxy::applyFont(ChartText which, const LogicalFont& font) {
  refuse(admits(Need::Ready));
  settings().font(which) = font.GetKey().toLogFont(-pixelsFromTwips(font.GetSize()));
  style().ApplyToGraph();
  TellObjectChanged(object(), ChangeObjectContent);
  return {};
}

}  // namespace vr

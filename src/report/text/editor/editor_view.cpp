// Devices, zoom, scrolling and drawing. Plain numbers in calls of the engine are explained beside its entries
// in engine_api.h.
#include <algorithm>

#include "framework/draw/draw_context.h"
#include "platform/window/window.h"
#include "report/text/editor/display_context.h"
#include "report/text/editor/engine_formats.h"
#include "report/text/editor/rich_text_editor.h"

namespace vr {
namespace {

// Zooms at which letters would stand badly, and what is taken for them. They are in percent. Whatever the
// denominator is, only the numerator is looked up: other programs lay texts out in the same way.
constexpr struct {
  int16_t numerator, better;
} kBetterZooms[] = {{58, 57},   {59, 60},   {62, 61},   {63, 64},   {65, 64},   {66, 67},   {73, 72},
                    {74, 75},   {77, 78},   {81, 80},   {83, 82},   {85, 84},   {86, 87},   {89, 88},
                    {90, 88},   {91, 93},   {92, 93},   {97, 96},   {98, 96},   {99, 100},  {104, 103},
                    {105, 103}, {106, 103}, {107, 109}, {108, 109}, {111, 110}, {112, 110}, {113, 114},
                    {115, 114}, {116, 117}, {119, 118}, {121, 120}, {122, 123}, {124, 123}, {125, 126},
                    {127, 128}, {129, 128}, {130, 131}, {132, 131}, {134, 133}, {136, 135}, {138, 137},
                    {140, 139}, {142, 141}, {144, 143}, {146, 145}, {148, 147}, {149, 150}, {151, 150},
                    {153, 152}, {154, 152}, {155, 157}, {156, 157}, {158, 157}, {159, 160}};

EngineScale zoomOf(const QMDrawContext& context) {
  uint16_t numerator = 1, denominator = 1;
  context.GetZoom(numerator, denominator);
  return RDRichTextEditor::NormaliseZoom({int16_t(numerator), int16_t(denominator)});
}

// Puts back the context of the device, and the drawing device of the document.
class DrawingDevice {
 public:
  DrawingDevice(EngineDocument* document, CDC& context, EngineScale scale)
      : document_(document), context_(context), saved_(context.SaveDC()) {
    context.SetViewportOrg({0, 0});
    before_ = pgSetScaledDrawingDevice(document, context.handle(), &scale);
  }
  ~DrawingDevice() {
    pgReleaseDrawingDevice(document_, before_);
    context_.RestoreDC(saved_);
  }
  DrawingDevice(const DrawingDevice&) = delete;

 private:
  EngineDocument* const document_;
  CDC& context_;
  const int saved_;
  HDC before_ = 0;
};

void setDefaultDevice(EngineDocument* document, HWND window, HDC context) {
  const EngineLock lock;
  EngineGlobals* globals = GetEngineGlobals();
  if (!globals) return;
  const HDC printDevice = pgGetPrintDevice(document);
  EngineDevice device{};
  pgInitDevice(globals, window, context, &device);
  pgSetDefaultDevice(document, &device);
  pgSetPrintDevice(document, printDevice);
}

}  // namespace

// ---- Devices

void RDRichTextEditor::SetPrintDevice(CDC* context) {
  const EngineLock lock;
  pgSetPrintDevice(document_, context ? context->handle() : 0);
}

void RDRichTextEditor::SetDeviceWindow(CWnd* window) {
  window_ = window ? window->handle() : 0;
  setDefaultDevice(document_, window_, 0);
}
void RDRichTextEditor::SetDeviceDC(CDC* context) {
  setDefaultDevice(document_, 0, context ? context->handle() : 0);
}
void RDRichTextEditor::SetDisplayDevice() {
  SetDeviceDC(GetDisplayDC().GetDC());
}

QMDrawContext& RDRichTextEditor::GetDisplayDC() {
  return QMDisplayDC();
}

Size RDRichTextEditor::GetResolution() const {
  const EngineLock lock;
  const UsedMemory<EngineDocRecord> record(document_);
  return {int32_t(record->resolution >> 16), int32_t(record->resolution & 0xFFFF)};
}

// ---- Zoom and area

EngineScale RDRichTextEditor::NormaliseZoom(EngineScale zoom) {
  const auto* better =
      std::ranges::find(kBetterZooms, zoom.numerator, [](auto& row) { return row.numerator; });
  if (better != std::end(kBetterZooms)) zoom.numerator = better->better;
  return zoom;
}

void RDRichTextEditor::SetScaling(EngineScale zoom) {
  const EngineLock lock;
  zoom_ = NormaliseZoom(zoom);
  pgSetScaling(document_, &zoom_, 0);
}

Rect RDRichTextEditor::UnscaleRect(EngineScale zoom, const Rect& rect) {
  const EngineLock lock;
  const EngineScale normal = NormaliseZoom(zoom), inverse{normal.denominator, normal.numerator};
  const EngineRect scaled = engineRectOf(rect);
  EngineRect result{};
  pgScaleRectToRect(&inverse, &scaled, &result, 0);
  return rectOf(result);
}

void RDRichTextEditor::SetAreaBounds(const Rect& area, std::optional<int32_t> lineWidth) {
  const EngineLock lock;
  const Size twips = GetDisplayDC().DeviceSizeToTwips(area.size());
  const EngineRect seen = engineRectOf(area), lines{0, 0, twips.cy, lineWidth.value_or(twips.cx)};
  pgSetAreaBounds(document_, &seen, &lines);
}

Rect RDRichTextEditor::GetAreaBounds() const {
  const EngineLock lock;
  EngineRect seen{}, lines{};
  pgAreaBounds(document_, &seen, &lines);
  return rectOf(seen);
}

// ---- Scrolling

bool RDRichTextEditor::ScrollToView() {
  const EngineLock lock;
  const TextRange selected = GetSelection();
  const bool endMoved = selected.begin != selected.end && selected.begin == selection_.begin;
  return pgScrollToView(document_, endMoved ? selected.end : selected.begin, 0, 2, 1, 1);
}

void RDRichTextEditor::SetScrollValues(Point values) {
  const EngineLock lock;
  pgSetScrollValues(document_, values.x, values.y, 1, 1);
}
void RDRichTextEditor::ScrollToTop() {
  const EngineLock lock;
  pgScroll(document_, 0, EngineScroll::Top, 1);
}
void RDRichTextEditor::ScrollLineOn() {
  const EngineLock lock;
  pgScroll(document_, 0, EngineScroll::LineOn, 1);
}
void RDRichTextEditor::ScrollPixels(Point distance) {
  const EngineLock lock;
  pgScrollPixels(document_, distance.x, distance.y, 1);
}

// ---- Drawing

void RDRichTextEditor::Draw(const Rect& device, QMDrawContext& context, bool onPageColour) {
  const EngineLock lock;
  EngineGlobals* globals = GetEngineGlobals();
  if (!globals) return;
  CDC& target = *context.GetDC();
  const int32_t targetResolution = target.GetDeviceCaps(LOGPIXELSX), resolution = GetResolution().cx;
  // A device of another resolution than the document's, such as a printer, is drawn to like one with a zoom.
  EngineScale zoom{int16_t(targetResolution), int16_t(resolution)};
  zoom = targetResolution != resolution ? NormaliseZoom(zoom) : zoom_ = zoomOf(context);

  // The engine fills nothing behind text whose background is that of all texts.
  const EngineColor backColour = globals->backColour;
  if (onPageColour) SetEngineBackColor(GetBackColor());
  EngineRect seen{}, lines{};
  pgAreaBounds(document_, &seen, &lines);
  seen = engineRectOf(zoom.numerator == zoom.denominator ? device : UnscaleRect(zoom, device));
  pgSetAreaBounds(document_, &seen, &lines);
  {
    const DrawingDevice drawing(document_, target, zoom);
    // Who types sees the place of the caret, without empty room below the text.
    if (IsHighlightActive())
      pgScrollPixels(document_, 0, 0, 0);
    else
      pgScroll(document_, 0, EngineScroll::Top, 0);
    pgDisplay(document_, 0, 0, 0, 0, 3);
  }
  globals->backColour = backColour;
}

void RDRichTextEditor::DrawScaled(const Rect& device, QMDrawContext& context) {
  const EngineLock lock;
  const EngineScale zoom = zoomOf(context);
  SetAreaBounds(zoom.numerator == zoom.denominator ? device : UnscaleRect(zoom, device));
  SetScaling(zoom);
  pgErasePageArea(document_, 0);
  pgDisplay(document_, 0, 0, 0, 0, 1);
}

}  // namespace vr

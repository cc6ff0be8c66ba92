/*
 * Lets callers draw, measure and print in twips on a device context that it borrows. scaler_ holds
 * zoom, resolution and origin, and positions pass through it on their way to the device and back.
 * Texts are measured on the last usable context in a chain of references, so that a screen can
 * follow a printer's widths, but are drawn on this one. AttachDCZoom comes before drawing and
 * measuring, which use dc_ unchecked; the page sizes and SelectFont also cope without a device.
 */
#include "framework/draw/draw_context.h"

#include "framework/base/error.h"
#include "framework/draw/logical_font.h"
#include "framework/picture/global_dib.h"
#include "platform/print/printer.h"

namespace vr {
namespace {

constexpr Size kPageWithoutDevice{kTwipsPerInch, kTwipsPerInch};
constexpr int32_t kDragFrame = 4;  // units of the device

template <class Convert>
Rect convertCorners(const Rect& r, Convert convert) {
  // Both corners are converted, not a corner and a size, so rectangles that share an edge still
  // share it after rounding. Where an axis is mirrored, the result has its sides swapped.
  Point a = convert(r.topLeft()), b = convert(Point{r.right, r.bottom});
  return {a.x, a.y, b.x, b.y};
}
Rect toDeviceUnits(const CDC& dc, const Rect& r) {
  return convertCorners(r, [&](Point p) { return dc.LPtoDP(p); });
}
Rect toLogicalUnits(const CDC& dc, const Rect& r) {
  return convertCorners(r, [&](Point p) { return dc.DPtoLP(p); });
}

// Turns positions into distances: each position but the last becomes the distance to the next.
void makeDeltas(std::vector<int32_t>& positions) {
  // {0, 5, 12} becomes {5, 7, 12}. Going forwards matters: the next entry must still be a position
  // when it is read.
  for (size_t i = 0; i + 1 < positions.size(); ++i) positions[i] = positions[i + 1] - positions[i];
}

}  // namespace

QMDrawContext::~QMDrawContext() {
  // Comes first, so that contexts that measure with this one drop their pointer to it while it
  // still exists.
  NotifyDependents(HintDeleted);
  DetachDC();
}

bool QMDrawContext::AttachDCZoom(CDC& dc, uint16_t numerator, uint16_t denominator) {
  dc_ = &dc;
  zoomNumerator_ = numerator;
  zoomDenominator_ = denominator;
  origin_ = {};
  // Device units per twip: at 96 dots per inch and a zoom of 1/2 the ratio is 96 / 2880, so 1440
  // twips become 48 pixels. The origin starts again at 0; a caller that wants another sets it
  // after attaching.
  scaler_.SetRatiosAndOrigin(numerator * dc.GetDeviceCaps(LOGPIXELSX), denominator * kTwipsPerInch,
                             numerator * dc.GetDeviceCaps(LOGPIXELSY), denominator * kTwipsPerInch, origin_);
  // font_ is cleared first, or SelectFont would take the font for selected already and do nothing.
  if (font_) SelectFont(std::exchange(font_, nullptr), angle_);  // in the size that it has now
  return true;
}

CDC* QMDrawContext::DetachDC() {
  // Needs dc_, so it comes before the pointer is given up. The device context goes back to the
  // caller without this context's font.
  SelectFont(nullptr);
  leaveReference();
  return std::exchange(dc_, nullptr);
}

void QMDrawContext::GetZoom(uint16_t& numerator, uint16_t& denominator) const {
  numerator = zoomNumerator_;
  denominator = zoomDenominator_;
}

void QMDrawContext::SetOrigin(Point origin) {
  origin_ = origin;
  scaler_.SetOrigin(origin);
}

// ---- The reference

bool QMDrawContext::SetReferenceContext(QMDrawContext* reference) {
  // Refuses a chain that leads back here, since measuringContext would go round it without end.
  // Null passes and just ends the present reference.
  for (auto* link = reference; link; link = link->reference_)
    if (link == this) return false;
  leaveReference();
  if (reference) reference->AddDependent(this);
  reference_ = reference;
  return true;
}

void QMDrawContext::leaveReference() {
  // The pointer is cleared before the call, so a second call does nothing.
  if (reference_) std::exchange(reference_, nullptr)->RemoveDependent(this);
}

void QMDrawContext::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint == HintDeleted && source == reference_) leaveReference();
}

// The last of the chain of references, with this one's font. A printer that is not installed has no device.
QMDrawContext& QMDrawContext::measuringContext() {
  QMDrawContext* last = this;
  // Each context hands its font and angle to the next, and the fonts stay selected there
  // afterwards. The walk ends before the first reference without a device.
  for (; last->reference_ && last->reference_->dc_; last = last->reference_)
    last->reference_->SelectFont(last->font_, last->angle_);
  return *last;
}

// ---- The page

Size QMDrawContext::GetPhysicalPageSize() const {
  if (!dc_) return kPageWithoutDevice;
  // At full size, 5100 dots at 600 per inch are 12240 twips, or 8.5 inches.
  return DeviceSizeToTwips({dc_->GetDeviceCaps(PHYSICALWIDTH), dc_->GetDeviceCaps(PHYSICALHEIGHT)});
}

Size QMDrawContext::GetPrintableSize() const {
  if (!dc_) return kPageWithoutDevice;
  return DeviceSizeToTwips({dc_->GetDeviceCaps(HORZRES), dc_->GetDeviceCaps(VERTRES)});
}

Point QMDrawContext::GetPrintableOffset() const {
  if (!dc_) return {};
  auto [x, y] = DeviceSizeToTwips({dc_->GetDeviceCaps(PHYSICALOFFSETX), dc_->GetDeviceCaps(PHYSICALOFFSETY)});
  return {x, y};
}

// ---- Units

Point QMDrawContext::TwipsToDevice(Point p, bool deviceTransform) const {
  // The scaler gives logical units of the device context; deviceTransform adds the context's own
  // mapping. DeviceToTwips undoes the two in the opposite order.
  p = {scaler_.ToDeviceX(p.x), scaler_.ToDeviceY(p.y)};
  return deviceTransform ? dc_->LPtoDP(p) : p;
}

Size QMDrawContext::TwipsSizeToDevice(Size s) const {
  return {scaler_.ToDeviceWidth(s.cx), scaler_.ToDeviceHeight(s.cy)};
}

Rect QMDrawContext::TwipsRectToDevice(const Rect& r, bool deviceTransform) const {
  return convertCorners(r, [&](Point p) { return TwipsToDevice(p, deviceTransform); });
}

Point QMDrawContext::DeviceToTwips(Point p, bool deviceTransform) const {
  if (deviceTransform) p = dc_->DPtoLP(p);
  return {scaler_.FromDeviceX(p.x), scaler_.FromDeviceY(p.y)};
}

Size QMDrawContext::DeviceSizeToTwips(Size s) const {
  return {scaler_.FromDeviceWidth(s.cx), scaler_.FromDeviceHeight(s.cy)};
}

Rect QMDrawContext::DeviceRectToTwips(const Rect& r, bool deviceTransform) const {
  return convertCorners(r, [&](Point p) { return DeviceToTwips(p, deviceTransform); });
}

// ---- Shapes

Color QMDrawContext::SetPixelTwips(Point p, Color color, const QMRotation* frame) {
  return dc_->SetPixel(TwipsToDevice(frame ? frame->RotatePoint(p) : p), color);
}

void QMDrawContext::Rectangle(const Rect& r) {
  dc_->Rectangle(TwipsRectToDevice(r));
}

void QMDrawContext::FillRect(const Rect& r, const Brush* brush) {
  if (brush) dc_->FillRect(TwipsRectToDevice(r), *brush);
}

void QMDrawContext::DrawDragRect(const Rect* box, const Rect* lastBox) {
  auto around = [&](const Rect* r) {
    // The box is widened in true device units and then turned back into logical ones, so the frame
    // has the same thickness at every zoom.
    return r ? toLogicalUnits(*dc_, TwipsRectToDevice(*r, true).inflated(kDragFrame, kDragFrame)) : Rect{};
  };
  const Rect now = around(box), before = around(lastBox);
  constexpr Size kFrame{kDragFrame, kDragFrame};
  dc_->DrawDragRect(box ? &now : nullptr, kFrame, lastBox ? &before : nullptr, kFrame);
}

Point QMDrawContext::MoveTo(Point p) {
  return DeviceToTwips(dc_->MoveTo(TwipsToDevice(p)));
}

void QMDrawContext::LineTo(Point p) {
  dc_->LineTo(TwipsToDevice(p));
}

bool QMDrawContext::DrawBitmap(const GlobalDib& dib, const Rect& r) {
  return dib.Draw(*dc_, TwipsRectToDevice(r));
}

// ---- Clipping

bool QMDrawContext::GetClipRegion(std::vector<Rect>& region) const {
  // Only the bounding box of the clipping, in device units. It is normalized because a mapping
  // whose y axis points up swaps top and bottom.
  region = {toDeviceUnits(*dc_, dc_->GetClipBox()).normalized()};
  return true;
}

bool QMDrawContext::SelectClipRgn(const std::vector<Rect>& region) {
  dc_->SelectClipRects(region);
  return true;
}

bool QMDrawContext::IntersectClipRect(const Rect& r) {
  dc_->IntersectClipRect(TwipsRectToDevice(r));
  return true;
}

bool QMDrawContext::GetClipBoxTwips(Rect& box) const {
  box = DeviceRectToTwips(dc_->GetClipBox());
  return true;
}

bool QMDrawContext::RectVisible(const Rect& r) const {
  return dc_->RectVisible(TwipsRectToDevice(r));
}

// ---- Fonts

std::optional<LOGFONT> QMDrawContext::deviceFont(const LogicalFont& font, uint16_t angle) const {
  LOGFONT result;
  if (isPrinterContext_) {
    // Without a printer font there is nothing to select, and SelectFont answers false. A printer
    // font keeps its own height; the zoom is applied only in the other branch.
    if (!font.GetPrinterFont()) return {};
    result = *font.GetPrinterFont();
  } else {
    result = font.GetLogFont(true);
    // However far one zooms out, the height must not become 0: that asks for the system's size.
    if (result.height) result.height = std::max(1, scaler_.ToDeviceHeight(result.height));
  }
  result.escapement = result.orientation = angle * 10;  // tenths of a degree
  return result;
}

bool QMDrawContext::SelectFont(LogicalFont* font, uint16_t angle) {
  // Compares the pointer, not the attributes: a font changed in place is selected anew only after
  // another one, or null, was selected.
  if (font == font_ && angle == angle_) return true;
  if (!dc_) return false;
  const std::optional<LOGFONT> chosen = font ? deviceFont(*font, angle) : LOGFONT{};
  // On failure an empty LOGFONT is selected and font_ becomes null, so the earlier font does not
  // linger and the next call tries again.
  dc_->SelectFont(chosen ? *chosen : LOGFONT{});
  font_ = chosen ? font : nullptr;
  angle_ = chosen ? angle : 0;
  return chosen.has_value();
}

// ---- Measuring

Size QMDrawContext::GetTextExtent(std::string_view text) {
  return measuringContext().GetOutputTextExtent(text);
}

Size QMDrawContext::GetTextExtentEx(std::string_view text, std::vector<int32_t>& positions, bool asDeltas) {
  // An empty text has the same positions everywhere: the reference need not select the font for it.
  return (text.empty() ? *this : measuringContext()).GetOutputTextExtentEx(text, positions, asDeltas);
}

Size QMDrawContext::GetOutputTextExtent(std::string_view text) const {
  return DeviceSizeToTwips(dc_->GetTextExtent(text));
}

Size QMDrawContext::GetOutputTextExtentEx(std::string_view text, std::vector<int32_t>& positions,
                                          bool asDeltas) const {
  dc_->SetTextJustification(0, 0);  // Blanks that were widened for an earlier text are not.
  const Size extent = dc_->GetTextExtentEx(text, positions);
  // The device gives the end of each character; with the 0 in front, n characters have n + 1
  // positions. As deltas these are n advances followed by the total width.
  positions.insert(positions.begin(), 0);
  for (int32_t& position : positions) position = scaler_.FromDeviceWidth(position);
  if (asDeltas) makeDeltas(positions);
  return DeviceSizeToTwips(extent);
}

// ---- Drawing text

bool QMDrawContext::TextOutString(Point at, std::string_view text) {
  return dc_->TextOut(TwipsToDevice(at), text);
}

// A line that fits its box shows its lowest letters whole, however the places of both are rounded to pixels.
static Rect roomFor(const TextRun& run, const LogicalFont* font) {
  constexpr int64_t kRounding = kTwipsPerInch / 20;  // Nearly 5 pixels of a screen, at full size.
  Rect room = *run.box;
  if (!font) return room;
  const FontMetrics& metrics = font->GetMetrics();
  // Summed in 64 bits, as positions near the ends of the 32-bit range would overflow.
  const int64_t baseline = int64_t(run.at.y) + (run.align & TA_BASELINE ? 0 : metrics.ascent);
  // Only a line that fits gets more room. With its baseline at 300 and a descent of 50, a box that
  // ends at 350 is extended to 422; one that ends at 340 stays, and goes on cutting the line.
  if (baseline + metrics.descent <= room.bottom)
    room.bottom = int32_t(std::min<int64_t>(room.bottom + kRounding, INT32_MAX));
  return room;
}

bool QMDrawContext::TextOut(const TextRun& run, std::span<const int32_t> deviceAdvances) {
  // The device reads one advance for each byte of the text, so a shorter list must not reach it. A
  // longer one is fine: measured lists end with the total.
  if (!deviceAdvances.empty() && deviceAdvances.size() < run.text.size()) return false;
  const Point at = TwipsToDevice(run.frame ? run.frame->RotatePoint(run.at) : run.at);
  Rect box;
  if (run.box) {
    // Room is added before the turn, while down still means down the line.
    const Rect room = roomFor(run, font_);
    box = TwipsRectToDevice(run.frame ? run.frame->RotateRect(room) : room);
  }
  const uint32_t align = dc_->SetTextAlign(run.align);
  const bool drawn = dc_->ExtTextOut(at, run.options, run.box ? &box : nullptr, run.text,
                                     deviceAdvances.empty() ? nullptr : deviceAdvances.data());
  // Puts back the alignment found before, so that one run does not affect what is drawn next.
  dc_->SetTextAlign(align);
  return drawn;
}

// Draws a run with the spacing of the layout instead of that of the output font. Given advances
// are converted along the axis on which the text runs. Without them, a printer uses its own
// spacing, and other devices take the widths measured on the reference.
bool QMDrawContext::PlacedTextOut(const TextRun& run, std::span<const int32_t> twipsAdvances) {
  const bool turned = angle_ != 0;  // such text advances along y
  if (!twipsAdvances.empty()) {
    advances_.resize(twipsAdvances.size());
    if (turned)
      scaler_.ToDeviceYArray(twipsAdvances, advances_.data(), true, run.at.y);
    else
      scaler_.ToDeviceXArray(twipsAdvances, advances_.data(), true, run.at.x);
    return TextOut(run, advances_);
  }
  if (isPrinterContext_) return TextOut(run);
  GetTextExtentEx(run.text, advances_);
  // Positions are rounded first and subtracted afterwards, so errors do not add up. At 15 twips a
  // pixel, 0, 100, 200, 300 give 0, 7, 13, 20 and thus advances of 7, 6, 7; three advances rounded
  // singly would make 21.
  for (int32_t& position : advances_)
    position = turned ? scaler_.ToDeviceHeight(position) : scaler_.ToDeviceWidth(position);
  makeDeltas(advances_);
  return TextOut(run, advances_);
}

int32_t QMDrawContext::DrawText(std::string_view text, Rect& box, uint32_t format) {
  Rect device = TwipsRectToDevice(box);
  const int32_t height = dc_->DrawText(text, device, format | DT_NOPREFIX);
  // The device may change the rectangle, as DT_CALCRECT asks it to, so the caller gets it back in
  // twips, rounded by the two conversions.
  box = DeviceRectToTwips(device);
  return scaler_.FromDeviceHeight(height);
}

// ---- Printing

// Makes a failure the current error, and answers false then: QMSetError answers the code.
static bool succeeded(ErrorCode result) {
  return !result || !QMSetError(result);
}

bool QMDrawContext::StartDoc(const std::string& name, const std::string& outputFile) {
  auto* job = dynamic_cast<PrintJob*>(dc_);
  return succeeded(job ? job->StartDoc(name, outputFile) : error::notSupported);
}

bool QMDrawContext::EndDoc(bool abort) {
  auto* job = dynamic_cast<PrintJob*>(dc_);
  // Only a regular end can fail. An abort answers true even when dc_ is no print job.
  if (!abort) return succeeded(job ? job->EndDoc() : error::notSupported);
  if (job) job->AbortDoc();
  return true;
}

bool QMDrawContext::StartPage() {
  // Forgets the font at each page boundary, so the caller must select it again for the new page;
  // SelectFont then really passes it to the device.
  SelectFont(nullptr);
  auto* job = dynamic_cast<PrintJob*>(dc_);
  if (!job || !job->documentIsOpen()) return succeeded(error::notSupported);
  job->StartPage();
  return true;
}

bool QMDrawContext::EndPage() {
  SelectFont(nullptr);
  auto* job = dynamic_cast<PrintJob*>(dc_);
  return succeeded(job ? job->EndPage() : error::notSupported);
}

}  // namespace vr

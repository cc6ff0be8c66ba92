// Draws and measures in twips on a device context, at any zoom. A position always lands on the same unit of
// the device, whatever was drawn before it.
//
// With a reference, the context of the report's printer, texts are measured there and each character is drawn
// where the printer would put it.
//
// Arrays that go with a text have one entry for each byte: the first byte of a character carries its advance,
// the others 0. "Device" means the logical units of the device context; with deviceTransform, its own mapping
// is applied too.
#pragma once
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "framework/base/object.h"
#include "framework/draw/scale.h"
#include "platform/base/units.h"
#include "platform/draw/dc.h"

namespace vr {

class GlobalDib;
class LogicalFont;

struct TextRun {
  Point at;
  std::string_view text;
  uint32_t options = 0, align = 0;    // ETO_..., TA_...
  const Rect* box = nullptr;          // The options fill it, or clip to it.
  const QMRotation* frame = nullptr;  // turns the point and the box
};

class QMDrawContext : public QMObjectWithDependencies {
 public:
  QMDrawContext() = default;
  explicit QMDrawContext(CDC& dc, uint16_t zoomNumerator = 1, uint16_t zoomDenominator = 1) {
    AttachDCZoom(dc, zoomNumerator, zoomDenominator);
  }
  QMDrawContext(const QMDrawContext&) = delete;
  ~QMDrawContext() override;

  // The device context must outlive the attachment. Only the page queries work without one.
  bool AttachDC(CDC& dc) { return AttachDCZoom(dc, 1, 1); }
  bool AttachDCZoom(CDC&, uint16_t numerator, uint16_t denominator);  // the origin is (0, 0) again
  CDC* DetachDC();                                                    // gives up font and reference too
  CDC* GetDC() const { return dc_; }
  void GetZoom(uint16_t& numerator, uint16_t& denominator) const;
  void SetOrigin(Point);  // is added to every position
  Point GetOrigin() const { return origin_; }
  const QMScaler& GetScaler() const { return scaler_; }

  // Answers false if that context refers to this one. Also called SetFontManager.
  bool SetReferenceContext(QMDrawContext*);
  QMDrawContext* GetReferenceContext() const { return reference_; }
  void SetPrinterContext(bool is) { isPrinterContext_ = is; }  // fonts were realised for this very device
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  // ---- The page; a square inch without a device context
  Size GetPhysicalPageSize() const;
  Size GetPrintableSize() const;
  Point GetPrintableOffset() const;

  // ---- Units
  Point TwipsToDevice(Point, bool deviceTransform = false) const;
  Size TwipsSizeToDevice(Size) const;
  Rect TwipsRectToDevice(const Rect&, bool deviceTransform = false) const;
  Point DeviceToTwips(Point, bool deviceTransform = false) const;
  Size DeviceSizeToTwips(Size) const;
  Rect DeviceRectToTwips(const Rect&, bool deviceTransform = false) const;
  // Devices here take all coordinates, so nothing needs to be cut.
  void ClampLine(Point&, Point&) const {}
  void ClampRect(Rect&) const {}

  // ---- Shapes
  Pen SelectPen(const Pen& pen) { return dc_->SelectPen(pen); }  // its width is in the device's units
  Color SetPixelTwips(Point, Color, const QMRotation* frame = nullptr);
  void Rectangle(const Rect&);
  void FillRect(const Rect&, const Brush*);  // null fills nothing
  // Moves the frame that shows a drag. Null: there is none now, or was none before.
  void DrawDragRect(const Rect* box, const Rect* lastBox);
  Point MoveTo(Point);  // Answers the position from before.
  void LineTo(Point);
  bool DrawBitmap(const GlobalDib&, const Rect&);

  // ---- Clipping. Regions are rectangles in the device's own units.
  bool GetClipRegion(std::vector<Rect>& region) const;  // the box around what can be seen
  bool SelectClipRgn(const std::vector<Rect>& region);  // An empty list removes the clipping.
  bool IntersectClipRect(const Rect&);  // Always answers true, also if the region becomes empty.
  bool GetClipBoxTwips(Rect&) const;
  bool RectVisible(const Rect&) const;

  // ---- Text
  // The font is not kept alive: select none before its manager goes. angle: degrees, 0, 90 or 270.
  bool SelectFont(LogicalFont*, uint16_t angle = 0);
  LogicalFont* GetFont() const { return font_; }
  uint16_t GetAngle() const { return angle_; }

  // Measures through the reference context. Also called GetTextExtentChars.
  Size GetTextExtent(std::string_view);
  // `positions` gets where each byte begins and, as one more, where the text ends; with `asDeltas`, advances
  // in place of the beginnings. There is no limit, so all characters always fit.
  Size GetTextExtentEx(std::string_view, std::vector<int32_t>& positions, bool asDeltas = false);
  Size GetOutputTextExtent(std::string_view) const;  // on this very device
  Size GetOutputTextExtentEx(std::string_view, std::vector<int32_t>& positions, bool asDeltas = false) const;

  bool TextOutString(Point, std::string_view);
  bool TextOut(const TextRun&, std::span<const int32_t> deviceAdvances = {});
  // Draws each character where the layout in twips has it; without advances, where the reference measures it.
  // Also called DrawJustifiedText.
  bool PlacedTextOut(const TextRun&, std::span<const int32_t> twipsAdvances = {});
  // Answers the height. Also called ExtTextOutRect.
  int32_t DrawText(std::string_view, Rect& box, uint32_t format);

  // ---- Printing, on a device context from Printer::MakeDC. A job that fails leaves nothing behind, and
  // the current error tells why.
  // Without a file it prints to the printer's port.
  bool StartDoc(const std::string& name, const std::string& outputFile = {});
  bool EndDoc(bool abort = false);
  bool StartPage();  // this and EndPage leave no font selected
  bool EndPage();

 private:
  std::optional<LOGFONT> deviceFont(const LogicalFont&, uint16_t angle) const;
  QMDrawContext& measuringContext();
  void leaveReference();

  CDC* dc_ = nullptr;
  QMDrawContext* reference_ = nullptr;
  uint16_t zoomNumerator_ = 0, zoomDenominator_ = 0;
  Point origin_;
  QMScaler scaler_;
  bool isPrinterContext_ = false;
  LogicalFont* font_ = nullptr;
  uint16_t angle_ = 0;
  std::vector<int32_t> advances_;  // reused, so that drawing allocates nothing
};

constexpr bool IsWindowsNT() {  // for those who fear devices with 16-bit coordinates; nothing here asks
  return true;
}

}  // namespace vr

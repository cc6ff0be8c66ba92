// A device context: draws and measures in logical units on a window, a bitmap, a metafile or a printer's
// page. Pens, brushes and fonts are values: selecting copies them and answers the previous one.
#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "platform/draw/font.h"
#include "platform/draw/path.h"

namespace vr {

enum class PenStyle : uint8_t { Solid, Dash, Dot, DashDot, DashDotDot, Null, InsideFrame };
enum class PenEnd : uint8_t { Round, Square, Flat };  // of lines wider than a pixel
enum class PenJoin : uint8_t { Round, Bevel, Miter };
struct Pen {
  PenStyle style = PenStyle::Solid;
  int32_t width = 1;  // logical; 0: one pixel
  Color color{};
  PenEnd end = PenEnd::Round;
  PenJoin join = PenJoin::Round;
  bool operator==(const Pen&) const = default;
};
enum class BrushStyle : uint8_t { Solid, Null, Hatched, Pattern };
struct Brush {
  BrushStyle style = BrushStyle::Solid;
  Color color{};
  uint8_t hatch = 0;        // 0 horizontal, 1 vertical, 2 falling, 3 rising, 4 cross, 5 diagonal cross
  uint8_t pattern[8] = {};  // 8 x 8, top row first; 0 bits take the text colour, 1 bits the background's
  bool operator==(const Brush&) const = default;
};
enum : int {
  MM_TEXT = 1,
  MM_LOMETRIC,
  MM_HIMETRIC,
  MM_LOENGLISH,
  MM_HIENGLISH,
  MM_TWIPS,
  MM_ISOTROPIC,
  MM_ANISOTROPIC
};
enum : uint32_t {
  TA_LEFT = 0,
  TA_UPDATECP = 1,
  TA_RIGHT = 2,
  TA_CENTER = 6,
  TA_TOP = 0,
  TA_BOTTOM = 8,
  TA_BASELINE = 24,
  ETO_OPAQUE = 2,
  ETO_CLIPPED = 4
};
enum : uint32_t {
  DT_LEFT = 0,
  DT_TOP = 0,
  DT_CENTER = 1,
  DT_RIGHT = 2,
  DT_VCENTER = 4,
  DT_BOTTOM = 8,
  DT_WORDBREAK = 0x10,
  DT_SINGLELINE = 0x20,
  DT_EXPANDTABS = 0x40,
  DT_TABSTOP = 0x80,  // with it, bits 8 to 15 are characters a tab
  DT_NOCLIP = 0x100,
  DT_EXTERNALLEADING = 0x200,
  DT_CALCRECT = 0x400,
  DT_NOPREFIX = 0x800,
  DT_EDITCONTROL = 0x2000,
  DT_PATH_ELLIPSIS = 0x4000,
  DT_END_ELLIPSIS = 0x8000,
  DT_WORD_ELLIPSIS = 0x40000,
  DT_HIDEPREFIX = 0x100000
};
enum : int {  // raster operations for pens and fills
  R2_BLACK = 1,
  R2_NOTMERGEPEN,
  R2_MASKNOTPEN,
  R2_NOTCOPYPEN,
  R2_MASKPENNOT,
  R2_NOT,
  R2_XORPEN,
  R2_NOTMASKPEN,
  R2_MASKPEN,
  R2_NOTXORPEN,
  R2_NOP,
  R2_MERGENOTPEN,
  R2_COPYPEN,
  R2_MERGEPENNOT,
  R2_MERGEPEN,
  R2_WHITE
};
enum : uint32_t {
  SRCCOPY = 0x00CC0020,
  SRCPAINT = 0x00EE0086,
  SRCAND = 0x008800C6,
  SRCINVERT = 0x00660046,
  DSTINVERT = 0x00550009,
  NOTSRCCOPY = 0x00330008,
  NOTSRCERASE = 0x001100A6,
  SRCERASE = 0x00440328,
  MERGEPAINT = 0x00BB0226,
  PATCOPY = 0x00F00021,
  PATINVERT = 0x005A0049,
  BLACKNESS = 0x00000042,
  WHITENESS = 0x00FF0062
};
enum : int {  // GetDeviceCaps
  TECHNOLOGY = 2,
  HORZSIZE = 4,
  VERTSIZE = 6,
  HORZRES = 8,
  VERTRES = 10,
  BITSPIXEL = 12,
  PLANES = 14,
  NUMCOLORS = 24,
  RASTERCAPS = 38,
  LOGPIXELSX = 88,
  LOGPIXELSY = 90,
  PHYSICALWIDTH = 110,
  PHYSICALHEIGHT = 111,
  PHYSICALOFFSETX = 112,
  PHYSICALOFFSETY = 113
};

class Advances;  // advances.h
class Bitmap;    // bitmap.h
class Metafile;  // metafile.h

// What a context draws on. A new target (a printed page, a recording) implements this; coordinates are device
// units.
struct DrawTarget;

class CDC {
 public:
  explicit CDC(std::shared_ptr<DrawTarget>);  // one context at a time on a target
  CDC(CDC&&) noexcept;
  virtual ~CDC();
  static CDC onBitmap(std::shared_ptr<Bitmap>);
  static CDC forMeasuring(int dpi = 96);  // any thread, without a display
  HDC handle();  // a serial number for signatures that carry one; gone with the context
  static CDC* from(HDC);

  int GetDeviceCaps(int index) const;
  int SetMapMode(int);
  int GetMapMode() const;
  Point SetWindowOrg(Point);
  Size SetWindowExt(Size);
  Point SetViewportOrg(Point);
  Size SetViewportExt(Size);
  Transform SetWorldTransform(const Transform&);  // before the mapping mode
  Point LPtoDP(Point) const;
  Point DPtoLP(Point) const;
  int SaveDC();
  bool RestoreDC(int saved = -1);  // to what SaveDC answered; -1: the last that was saved

  Pen SelectPen(const Pen&);
  Brush SelectBrush(const Brush&);
  LOGFONT SelectFont(const LOGFONT&);
  const Pen& GetPen() const;
  const Brush& GetBrush() const;
  const LOGFONT& GetFont() const;
  std::string GetTextFace() const;  // the name of the font that is really used
  Color SetTextColor(Color);
  Color GetTextColor() const;
  Color SetBkColor(Color);
  bool SetBkOpaque(bool);
  uint32_t SetTextAlign(uint32_t);
  void SetTextJustification(int32_t extra, int32_t spaces);  // extra width, shared by so many spaces
  int32_t SetTextCharacterExtra(int32_t);
  int SetROP2(int);
  bool SetWindingFill(bool);  // inside a polygon is what its lines go around
  Point SetBrushOrg(Point);   // device units

  Point MoveTo(Point);
  Point GetCurrentPosition() const;
  void LineTo(Point);  // without its end point
  void Polyline(const std::vector<Point>&);
  void Polygon(const std::vector<Point>&);
  void DrawPath(const Path&, bool fill, bool stroke = true);  // logical units, with fractions
  void Rectangle(Rect);
  void RoundRect(Rect, Size corner);
  void Ellipse(Rect);
  void Arc(Rect, Point start, Point end);
  void Pie(Rect, Point start, Point end);
  void Chord(Rect, Point start, Point end);
  void FillRect(Rect, const Brush&);
  void FillSolidRect(Rect, Color);
  void FrameRect(Rect, const Brush&);
  void InvertRect(Rect);
  void DrawFocusRect(Rect);
  // A frame that follows the mouse: inverts the new one and takes back the last. Drawn twice it is gone.
  void DrawDragRect(const Rect* box, Size frame, const Rect* lastBox, Size lastFrame);
  void PatBlt(Rect, uint32_t rasterOperation);
  Color SetPixel(Point, Color);
  Color GetPixel(Point) const;

  void IntersectClipRect(Rect);
  void ExcludeClipRect(Rect);
  void IntersectClipPath(const Path&);             // by winding number
  void SelectClipRects(const std::vector<Rect>&);  // device units, as regions are; none: everything
  std::vector<Rect> GetClipRects() const;          // device units
  Rect GetClipBox() const;
  bool RectVisible(Rect) const;

  // `advances` has one entry for each byte of the text; that of a character's first byte counts.
  bool ExtTextOut(Point, uint32_t options, const Rect* box, std::string_view,
                  const int32_t* advances = nullptr);
  bool TextOut(Point p, std::string_view text) { return ExtTextOut(p, 0, nullptr, text); }
  int DrawText(std::string_view, Rect& box, uint32_t format);  // answers the height
  // Tabs go to the next of the stops, counted from the origin; one stop repeats, none: every eight average
  // characters.
  Size TabbedTextOut(Point, std::string_view, const std::vector<int32_t>& stops, int32_t origin);
  Size GetTextExtent(std::string_view) const;
  Size GetTextExtentEx(std::string_view,
                       std::vector<int32_t>& ends) const;  // the width up to and with each byte
  TEXTMETRIC GetTextMetrics() const;
  // The advances of the selected font, without justification and extra spacing.
  Advances GetAdvances() const;

  void DrawBitmap(const Bitmap&, Rect to, Rect from, uint32_t rasterOperation = SRCCOPY);
  void PlayMetafile(const Metafile&, Rect to);
  DrawTarget& target() const;

  struct State;  // dc_state.h

 protected:
  void setTarget(std::shared_ptr<DrawTarget>);  // The new target must be of the same kind and size.

 private:
  std::unique_ptr<State> s_;
};

}  // namespace vr

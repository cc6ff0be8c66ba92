// Enhanced metafiles. Each record begins with its type and its length in bytes, a multiple of 4. Coordinates
// are logical units of 32 bits, or of 16 in the types whose names end so. Regions are in device units.
#pragma once
#include "platform/draw/bytes.h"
#include "platform/draw/path.h"

namespace vr::emf {

enum Type : uint32_t {
  Header = 1,
  PolyBezier = 2,
  Polygon = 3,
  Polyline = 4,
  PolyBezierTo = 5,
  PolylineTo = 6,
  PolyPolyline = 7,
  PolyPolygon = 8,
  SetWindowExt = 9,
  SetWindowOrg = 10,
  SetViewportExt = 11,
  SetViewportOrg = 12,
  SetBrushOrg = 13,
  EndOfFile = 14,
  SetPixel = 15,
  SetMapMode = 17,
  SetBkMode = 18,
  SetPolyFillMode = 19,
  SetRop2 = 20,
  SetTextAlign = 22,
  SetTextColor = 24,
  SetBkColor = 25,
  OffsetClipRgn = 26,
  MoveTo = 27,
  ExcludeClipRect = 29,
  IntersectClipRect = 30,
  ScaleViewportExt = 31,
  ScaleWindowExt = 32,
  SaveDC = 33,
  RestoreDC = 34,
  SetWorldTransform = 35,
  ModifyWorldTransform = 36,
  SelectObject = 37,
  CreatePen = 38,
  CreateBrush = 39,
  DeleteObject = 40,
  AngleArc = 41,
  Ellipse = 42,
  Rectangle = 43,
  RoundRect = 44,
  Arc = 45,
  Chord = 46,
  Pie = 47,
  LineTo = 54,
  ArcTo = 55,
  PolyDraw = 56,
  SetArcDirection = 57,
  BeginPath = 59,
  EndPath = 60,
  CloseFigure = 61,
  FillPath = 62,
  StrokeAndFillPath = 63,
  StrokePath = 64,
  SelectClipPath = 67,
  AbortPath = 68,
  FillRgn = 71,
  FrameRgn = 72,
  InvertRgn = 73,
  PaintRgn = 74,
  ExtSelectClipRgn = 75,
  BitBlt = 76,
  StretchBlt = 77,
  MaskBlt = 78,
  PlgBlt = 79,
  SetDIBitsToDevice = 80,
  StretchDIBits = 81,
  ExtCreateFont = 82,
  ExtTextOutA = 83,
  ExtTextOutW = 84,
  PolyBezier16 = 85,
  Polygon16 = 86,
  Polyline16 = 87,
  PolyBezierTo16 = 88,
  PolylineTo16 = 89,
  PolyPolyline16 = 90,
  PolyPolygon16 = 91,
  PolyDraw16 = 92,
  CreateMonoBrush = 93,
  CreateDibPatternBrush = 94,
  ExtCreatePen = 95,
  PolyTextOutA = 96,
  PolyTextOutW = 97,
  SmallTextOut = 108,
  AlphaBlend = 114,
  TransparentBlt = 116,
  GradientFill = 118
};

// The header's fields, counted from the record's start.
enum HeaderField : uint32_t {
  Bounds = 8,  // what is drawn on, device units, right and bottom inside
  Frame = 24,  // the picture, hundredths of a millimetre
  Signature = 40,
  Version = 44,
  Bytes = 48,
  Records = 52,
  Handles = 56,            // 16 bits; objects and one more
  DescriptionLength = 60,  // characters of 16 bits
  DescriptionOffset = 64,
  DeviceSize = 72,  // The size of the device that it was made for, in its units.
  DeviceMillimetres = 80,
  DeviceMicrometres = 100,
  HeaderSize = 108,
  SmallestHeader = 88
};
constexpr uint32_t kSignature = 0x464D4520;  // " EMF"
constexpr uint32_t kVersion = 0x10000;

// Objects of the system's own have the highest bit set.
enum Stock : uint32_t {
  WhiteBrush = 0x80000000,
  LightGreyBrush,
  GreyBrush,
  DarkGreyBrush,
  BlackBrush,
  NullBrush,
  WhitePen,
  BlackPen,
  NullPen,
  FirstFont = 0x8000000A,
  SystemFont = 0x8000000D,
  LastFont = 0x80000011
};

enum PenBits : uint32_t {
  PenStyleMask = 0xF,
  PenEndMask = 0xF00,
  PenJoinMask = 0xF000,
  GeometricPen = 0x10000  // width in logical units
};
enum RegionMode : uint32_t { And = 1, Or = 2, Xor = 3, Without = 4, Copy = 5 };
enum TextOption : uint32_t {
  GlyphNumbers = 0x10,
  NoBox = 0x100,
  SmallCharacters = 0x200,
  UpAndAcross = 0x2000
};

}  // namespace vr::emf

namespace vr {

// Where the picture lies, in units of the device that it was made for.
struct MetafileFrame : RectF {
  int dpiX = 96, dpiY = 96;
  explicit MetafileFrame(const Bytes& file);
};

}  // namespace vr

// Old metafiles. All numbers are words of 16 bits unless said otherwise.
//
//   placeable   22 bytes   0x9AC6CDD7 (32 bits), 0, the picture's left, top, right, bottom, units an inch,
//                          0 (32 bits), checksum; only in files
//   header      18 bytes   kind (1 in memory, 2 in a file), 9, version 0x300, length of the whole (32 bits),
//                          objects, length of the longest record (32 bits), 0
//   records                length (32 bits), function, parameters, most of them the last one first
//
// Lengths count words.
#pragma once
#include "platform/draw/metafile.h"

namespace vr {

std::optional<Metafile> readOldMetafile(std::string_view bytes, Size hundredthsOfMillimetre);
// Pictures with more dots for each inch of the drawing are reduced to so many.
std::string writeOldMetafile(const Metafile&, std::optional<int> mostDotsPerInch = {});

namespace wmf {

enum Function : uint16_t {
  EndOfFile = 0,
  SaveDC = 0x001E,
  SetBkMode = 0x0102,
  SetMapMode = 0x0103,
  SetRop2 = 0x0104,
  SetPolyFillMode = 0x0106,
  RestoreDC = 0x0127,
  InvertRegion = 0x012A,
  PaintRegion = 0x012B,
  SelectClipRegion = 0x012C,
  SelectObject = 0x012D,
  SetTextAlign = 0x012E,
  SetTextCharExtra = 0x0108,
  DibCreatePatternBrush = 0x0142,
  DeleteObject = 0x01F0,
  CreatePatternBrush = 0x01F9,
  SetBkColor = 0x0201,
  SetTextColor = 0x0209,
  SetTextJustification = 0x020A,
  SetWindowOrg = 0x020B,
  SetWindowExt = 0x020C,
  SetViewportOrg = 0x020D,
  SetViewportExt = 0x020E,
  OffsetWindowOrg = 0x020F,
  OffsetViewportOrg = 0x0211,
  LineTo = 0x0213,
  MoveTo = 0x0214,
  OffsetClipRgn = 0x0220,
  CreatePen = 0x02FA,
  CreateFont = 0x02FB,
  CreateBrush = 0x02FC,
  Polygon = 0x0324,
  Polyline = 0x0325,
  ScaleWindowExt = 0x0410,
  ScaleViewportExt = 0x0412,
  ExcludeClipRect = 0x0415,
  IntersectClipRect = 0x0416,
  Ellipse = 0x0418,
  Rectangle = 0x041B,
  SetPixel = 0x041F,
  TextOut = 0x0521,
  PolyPolygon = 0x0538,
  RoundRect = 0x061C,
  PatBlt = 0x061D,
  CreateRegion = 0x06FF,
  Arc = 0x0817,
  Pie = 0x081A,
  Chord = 0x0830,
  DibBitBlt = 0x0940,
  ExtTextOut = 0x0A32,
  DibStretchBlt = 0x0B41,
  SetDibToDev = 0x0D33,
  StretchDib = 0x0F43,
  CreatePalette = 0x00F7
};
constexpr uint32_t kPlaceable = 0x9AC6CDD7;
constexpr size_t kPlaceableSize = 22, kHeaderSize = 18;

}  // namespace wmf
}  // namespace vr

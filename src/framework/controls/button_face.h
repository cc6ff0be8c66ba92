// Paints the face of a button: its fill, its edges and its picture.
#pragma once
#include <array>

#include "platform/draw/bitmap.h"

namespace vr {

class CDC;

enum ButtonColour : uint8_t {
  ButtonFill,
  ButtonPressedFill,
  ButtonOuterLight,
  ButtonInnerLight,
  ButtonInnerDark,
  ButtonOuterDark,
  ButtonText,
  ButtonFrame
};
using ButtonColours = std::array<Color, 16>;  // by ButtonColour; the last eight are not read
ButtonColours systemButtonColours();

// Which cell of a bitmap is the image.
struct ImageStrip {
  enum Kind : uint16_t {
    WholeBitmap,
    CellIndex,     // `indexOrRow` counts the cells row by row.
    RowAndColumn,  // `indexOrRow` and `column` are the cell's row and column.
    PixelPosition  // `indexOrRow` and `column` are the cell's top and left.
  };
  Kind kind = WholeBitmap;
  uint16_t cellWidth = 0, cellHeight = 0, indexOrRow = 0, column = 0;
  bool operator==(const ImageStrip&) const = default;
};

class ButtonFacePainter {
 public:
  enum Side : uint32_t {
    SideInset = 0x400,  // The lines leave the corners out.
    SideBottom = 0x1000,
    SideTop = 0x2000,
    SideRight = 0x4000,
    SideLeft = 0x8000
  };
  enum EdgeKind : uint32_t { RaisedOuter = 1, SunkenOuter = 2, RaisedInner = 4, SunkenInner = 8 };
  enum EdgeFlag : uint32_t {
    EdgeLeft = 1,
    EdgeTop = 2,
    EdgeRight = 4,
    EdgeBottom = 8,
    EdgeAllSides = 0xF,
    EdgeFrame = 0x40,
    EdgeInset = 0x80,
    EdgePressedFill = 0x100,
    EdgeFaceFill = 0x200
  };
  enum ImageFlag : uint32_t {
    ImageMapped = 3,  // to the colours of buttons, with a transparent corner (draw/button_colours.h)
    ImagePlain = 4,   // copied; disabled it is not drawn
    ImageKindMask = 0xF,
    ImageDisabled = 0x20
  };
  // The size of a cell, with its corner at 0; the whole bitmap; or where the cell lies in it.
  enum class ImagePart : uint8_t { CellAtOrigin, Whole, Cell };

  // Without a context the painter only measures. Without colours it takes the system's.
  explicit ButtonFacePainter(CDC*, const ButtonColours* = nullptr);
  const ButtonColours& GetColours() const { return colours_; }
  void SetImageStrip(ImageStrip strip) { strip_ = strip; }
  // The whole bitmap when there is no strip. An index into a bitmap that holds no whole cell means the first.
  Rect GetImageRect(const Bitmap&, ImagePart) const;

  void FillRect(Rect, Color);
  void DrawSides(Rect, Color, uint32_t sides);  // The right and bottom lines lie on `right` and `bottom`.
  // From one pixel within the rectangle inwards: fill, frame, outer edge, inner edge. The rectangle becomes
  // that of the inner edge.
  void DrawEdge(Rect&, uint32_t kinds, uint32_t flags);
  bool DrawImage(Point, const Bitmap&, uint32_t flags);  // false: there is no context

 private:
  void drawBevel(Rect, uint32_t flags, ButtonColour leftAndTop, ButtonColour rightAndBottom);

  CDC* dc_;
  ImageStrip strip_;
  ButtonColours colours_;
};

}  // namespace vr

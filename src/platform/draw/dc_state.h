// The inside of a device context, for the files that make it up.
//
// A point goes from logical units through the world transform, the mapping mode and, while a metafile plays,
// the place where it plays, to device units. On a fine screen these are its pixels: the last step, from the
// units that programs know, is part of `place`. A line of one such unit is `unit()` pixels wide.
#pragma once
#include "platform/draw/font_catalog.h"
#include "platform/draw/region.h"
#include "platform/draw/target.h"

namespace vr {

// The selected font in device units.
struct DeviceFont {
  FontChoice choice;
  double em = 0;       // height of an em
  double stretch = 1;  // width of characters in proportion to their natural one
  double ascent = 0, descent = 0;
  PointF along{1, 0}, down{0, 1};  // The directions of the text, of length 1.
};

struct CDC::State {
  struct Values {
    int mapMode = MM_TEXT;
    Point windowOrg, viewportOrg;
    Size windowExt{1, 1}, viewportExt{1, 1};
    int dpiX = 96, dpiY = 96;  // The resolution of the page that mapping modes measure.
    Transform world, place;
    Pen pen;
    Brush brush;
    LOGFONT font;
    Color textColor{}, backColor = rgb(255, 255, 255);
    bool opaque = true, winding = false;
    uint32_t align = 0;
    int rop2 = R2_COPYPEN;
    int32_t spaceExtra = 0, characterExtra = 0, justifiedSpaces = 0;
    Point brushOrg, position;
    std::shared_ptr<const Clip> clip;  // null: everything
  };

  std::shared_ptr<DrawTarget> target;
  DeviceInfo info;
  Values v;
  std::vector<Values> saved;
  HDC handle = 0;

  // Kept until what they come from changes.
  Transform toDevice;
  double scaleX = 1, scaleY = 1;  // device units a logical one
  std::optional<DeviceFont> deviceFont;
  std::shared_ptr<const Clip> sentClip;
  bool clipIsSent = false;

  // Reused, so that drawing allocates nothing.
  Path path;
  struct TextBuffers {
    std::vector<uint32_t> glyphs;
    std::vector<double> positions;
    std::vector<char32_t> characters;
    std::vector<const FontFace*> faces;
  } text;

  void mappingChanged();
  PointF device(PointF p) const { return toDevice(p); }
  PointF device(Point p) const { return toDevice({double(p.x), double(p.y)}); }
  RectF device(const Rect&) const;  // The result is upright, and on a display lies on whole units.
  Path device(const Path&) const;  // A path whose sides are all upright lies on whole units of a display too.
  PointF onUnit(PointF p) const {  // A display has no fractions.
    return info.technology == DeviceInfo::Display ? wholeUnits(p) : p;
  }
  static PointF wholeUnits(PointF);
  Rect logical(const Rect& device) const;
  Point logical(PointF device) const;
  bool isUpright() const { return toDevice.b == 0 && toDevice.c == 0; }

  const DeviceFont& font();
  double unit() const;  // device units that a thin line covers
  double cell() const;  // side of a pattern's cell
  Fill fillOf(const Brush&) const;
  Boxes boxesOf(const Clip*) const;  // null: everything
  Rect everything() const;           // All that can be drawn on.
  Boxes visible() const;             // All that can be seen, in device units.
  void clipTo(Boxes);
  DrawTarget& out();  // the target, with its clip set

  void fill(const Path&, const Brush&, int rop2);
  void fill(const RectF&, const Fill&);
  void stroke(const Path&);              // device units, with the selected pen
  double penWidth() const;               // device units
  PointF middle() const;                 // from a unit's corner to where a line of the pen's width runs
  double lastUnit() const;               // what a box's right and bottom lie beyond the line
  RectF lineIn(const RectF& box) const;  // where the line of a shape in a box runs
};

}  // namespace vr

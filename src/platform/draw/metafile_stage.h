// What the players of both kinds of metafiles share: objects, and drawing on a context.
#pragma once
#include <variant>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/bytes.h"
#include "platform/draw/dc.h"

namespace vr {

class MetafileStage {
 protected:
  explicit MetafileStage(CDC& dc) : dc_(dc) {}

  using Object = std::variant<std::monostate, Pen, Brush, LOGFONT>;
  void select(const Object&);

  static Pen penOf(uint32_t style, int32_t width, Color);  // as the system numbers styles
  static Brush brushOf(uint32_t style, Color, uint32_t hatch);
  // Patterns of black and white stay, others become their average colour.
  static Brush brushOf(const std::optional<Bitmap>&);

  // Text as it was stored, an advance for each of its units if there are any.
  void drawText(Point at, uint32_t options, const Rect& box, std::string_view bytes,
                const std::vector<int32_t>& advances);
  void drawText(Point at, uint32_t options, const Rect& box, std::u16string_view,
                const std::vector<int32_t>& advances);

  // With `fromBelow` the part counts from the picture's lower edge.
  void drawPicture(const std::optional<Bitmap>&, Rect to, Rect part, bool fromBelow, uint32_t operation);

  CDC& dc_;
};

}  // namespace vr

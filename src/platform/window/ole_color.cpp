/*
 * Reads a colour number by its top byte: plain, nearest or system colour.
 */
#include "platform/window/ole_color.h"

#include "platform/window/application.h"

namespace vr {

std::optional<Color> OleTranslateColor(uint32_t given) {
  constexpr uint32_t kNone = 0xFFFFFFFF, kKind = 0xFF000000, kSystem = 0x80000000, kNearest = 0x02000000;
  const uint32_t kind = given & kKind, value = given & ~kKind;
  if (given == kNone || kind == 0) return Color(given);
  if (kind == kNearest) return Color(value);
  // 0x80000100 leaves 0x100, past the last system index allowed, and answers nothing.
  if (kind != kSystem || value > 0xFF) return {};
  return GetSysColor(int(value));
}

}  // namespace vr

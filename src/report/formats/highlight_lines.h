// The lines that a condition of the highlighting expert gives to a value's border.
#pragma once
#include <cstddef>
#include <iterator>

#include "report/formats/border.h"

namespace vr {

struct HighlightLines {
  VRLineStyle left, right, top, bottom;
};

// From a condition's border 1 on.
inline constexpr HighlightLines kHighlightLines[] = {
    {vrLSNoLine, vrLSNoLine, vrLSNoLine, vrLSNoLine},
    {vrLSSingleLine, vrLSSingleLine, vrLSSingleLine, vrLSSingleLine},
    {vrLSDoubleLine, vrLSDoubleLine, vrLSDoubleLine, vrLSDoubleLine},
    {vrLSNoLine, vrLSNoLine, vrLSNoLine, vrLSSingleLine},
    {vrLSNoLine, vrLSNoLine, vrLSNoLine, vrLSDoubleLine},
    {vrLSNoLine, vrLSNoLine, vrLSSingleLine, vrLSNoLine},
    {vrLSNoLine, vrLSNoLine, vrLSDoubleLine, vrLSNoLine},
    {vrLSSingleLine, vrLSSingleLine, vrLSSingleLine, vrLSDoubleLine},
};

// Null where the object keeps its own lines.
constexpr const HighlightLines* highlightLinesOf(int32_t border) {
  return border > 0 && size_t(border) <= std::size(kHighlightLines) ? &kHighlightLines[border - 1] : nullptr;
}

}  // namespace vr

// Numbers that are stored whole, and are shown in a larger unit with decimals.
//
//   constexpr ShownUnit kPoints{.parts = 20, .decimals = 1, .least = 0, .most = 500};
//   DDX_ScaledNumber(x, kSpacing, spacing_, kPoints);  // 30 is shown as 1.5
#pragma once
#include "platform/window/data_exchange.h"

namespace vr {

struct ShownUnit {
  int32_t parts;  // how many of the stored ones make a shown one
  int decimals;
  double least, most;  // that can be typed
};

// Leaves the number as it is while the edit still shows it, rounded or out of the range.
void DDX_ScaledNumber(CDataExchange&, uint16_t id, int32_t& number, const ShownUnit&);

}  // namespace vr

// The units of lengths. Reports count in twips; metafiles, and other programs, in hundredths of a millimetre.
#pragma once
#include "platform/base/types.h"

namespace vr {

inline constexpr int32_t kTwipsPerInch = 1440, kTwipsPerPoint = 20;
inline constexpr int32_t kTwipsPerCentimetre = 567;  // rounded from 566.93, as everywhere in a report
inline constexpr int32_t kHundredthsPerInch = 2540;
// The resolution that is assumed for a screen which does not tell its own.
inline constexpr int32_t kScreenDpi = 96, kTwipsPerPixel = kTwipsPerInch / kScreenDpi;

inline int32_t twipsOfHundredths(int32_t length) {
  return MulDiv(length, kTwipsPerCentimetre, 1000);
}
inline int32_t hundredthsOfTwips(int32_t length) {
  return MulDiv(length, 1000, kTwipsPerCentimetre);
}

}  // namespace vr

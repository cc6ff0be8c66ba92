/*
 * Compares what was typed with the rounded number, not the stored one: with 20 parts and no
 * decimals, 33 shows as 2 and stays 33 instead of becoming 40.
 */
#include "designer/format/text/scaled_number.h"

#include <cmath>

#include "framework/dialogs/number_fields.h"

namespace vr {

void DDX_ScaledNumber(CDataExchange& x, uint16_t id, int32_t& number, const ShownUnit& unit) {
  const double scale = std::pow(10, unit.decimals);
  const double shown = std::round(double(number) / unit.parts * scale) / scale;
  double typed = shown;
  DDXDouble(x, id, typed);
  if (typed == shown) return;
  DDVMinMaxDouble(x, typed, unit.least, unit.most);
  number = int32_t(std::lround(typed * unit.parts));
}

}  // namespace vr

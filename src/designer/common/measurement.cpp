/*
 * Moves lengths between twips and edits that show them with two decimals. The rounding loses
 * twips, so an unchanged text must not be read back, and the range check has to accept a limit as
 * it reads after rounding.
 */
#include "designer/common/measurement.h"

#include <algorithm>
#include <cmath>

#include "framework/app/message.h"
#include "framework/base/number_text.h"
#include "framework/dialogs/number_fields.h"
#include "report/formats/default_formats.h"
#include "text_ids.h"

namespace vr {

static constexpr int kDecimals = 2;

int GetMeasurementSystem() {
  return int(RDDefaultFieldFormats::GetInstance().measurementSystem);
}

void DDX_Measurement(CDataExchange& x, uint16_t id, int32_t& twips) {
  const int unit = GetMeasurementSystem();
  const std::string shown = QMFormatNumber(TwipsToUnits(twips, unit), kDecimals, /*fixed=*/true);
  std::string text = shown;
  DDX_Text(x, id, text);
  // For example, 50 twips are 0.0347 inch and show as 0.03. Reading that back would give about 43,
  // so an untouched edit leaves the 50 alone.
  if (!x.save || text == shown) return;
  const auto typed = QMParseNumberLocale(text);
  // The next line needs a number, so Fail must not return here.
  if (!typed) x.Fail(resourceText(textId::numberMissing));
  twips = UnitsToTwips(*typed, unit);
}

// A limit holds as the user reads it, though that may be a little less or more.
void DDV_MeasurementRange(CDataExchange& x, int32_t twips, int32_t minTwips, int32_t maxTwips) {
  const int unit = GetMeasurementSystem();
  // kScale has to match kDecimals. A maximum of 55 twips is 0.0382 inch and shows as 0.04, which
  // is 57.6 twips, so a typed 0.04 is accepted although it exceeds 55.
  const auto shown = [&](int32_t length) {
    constexpr double kScale = 100;
    return std::floor(TwipsToUnits(length, unit) * kScale + 0.5) / kScale;
  };
  const double least = shown(minTwips), most = shown(maxTwips);
  if (twips >= std::min(minTwips, UnitsToTwips(least, unit)) &&
      twips <= std::max(maxTwips, UnitsToTwips(most, unit)))
    return;
  DDVMinMaxDouble(x, TwipsToUnits(twips, unit), least, most);
}

void DDX_MeasurementUnit(CDataExchange& x, uint16_t label) {
  std::string unit =
      resourceText(GetMeasurementSystem() == kUnitInches ? textId::inches : textId::centimeters);
  if (!x.save) DDX_Text(x, label, unit);
}

}  // namespace vr

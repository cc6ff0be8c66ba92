// Lengths in dialogs: held in twips, and shown in the user's unit with two decimals.
//
//   DDX_Measurement(x, kWidth, width_);
//   DDV_MeasurementRange(x, width_, 0, kWidestPage);
//   DDX_MeasurementUnit(x, kWidthUnit);
#pragma once
#include "platform/window/data_exchange.h"

namespace vr {

int GetMeasurementSystem();  // kUnitInches; all else means centimetres
// Saving refuses what is no number, and leaves the length as it is while the edit still shows it.
void DDX_Measurement(CDataExchange&, uint16_t id, int32_t& twips);
void DDV_MeasurementRange(CDataExchange&, int32_t twips, int32_t minTwips, int32_t maxTwips);
void DDX_MeasurementUnit(CDataExchange&, uint16_t label);

}  // namespace vr

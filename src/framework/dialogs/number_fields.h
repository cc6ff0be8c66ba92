// Edits that hold numbers with decimals, written with the user's decimal separator, and lengths in such
// edits.
#pragma once
#include <string_view>

#include "platform/window/data_exchange.h"

namespace vr {

// A float is shown rounded to 3 decimals and a double to 7. `fixed` shows all those decimals; otherwise as
// many digits are shown in all, unless the whole part needs more. Saving refuses what is no number, and
// leaves the value as it is while the edit still shows it.
void DDXFloat(CDataExchange&, uint16_t id, float& value, bool fixed = false);
void DDXDouble(CDataExchange&, uint16_t id, double& value, bool fixed = false);
// Saving refuses a value outside the range. Call them right after the exchange of the value: a refusal leads
// the user to the edit that was exchanged last.
void DDVMinMaxFloat(CDataExchange&, float value, float minimum, float maximum);
void DDVMinMaxDouble(CDataExchange&, double value, double minimum, double maximum);

// Whether a text holds only digits and at most one decimal separator, or nothing.
bool IsNumericText(std::string_view);
// False: the edit's text was not numeric. It is the fallback now, and the user has heard a beep.
bool CheckNumericField(CWnd& dialog, uint16_t id, std::string_view fallback);

inline constexpr int kUnitInches = 2;  // Every other unit means centimetres.
double TwipsToUnits(int32_t twips, int unit);
int32_t UnitsToTwips(double value, int unit);  // What is too large gives the largest number of its sign.

}  // namespace vr

// Asks what to do about data that the chart's type cannot show.
#pragma once
#include <optional>

#include "charts/chart/chart_style_settings.h"

namespace vr {

class CWnd;

enum class UnfitDataAnswer { Continue, ReturnToExpert, ChooseType };

std::optional<UnfitDataAnswer> askAboutUnfitData(CWnd* parent, const ChartStyleSettings::DataNeeds&);

}  // namespace vr

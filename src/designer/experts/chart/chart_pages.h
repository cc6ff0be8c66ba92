// The pages of the Chart Expert that edit its settings.
#pragma once
#include <memory>

#include "framework/dialogs/property_sheet.h"

namespace vr {

class VChartExpertSheet;

std::unique_ptr<QMPropertyPage> makeChartTypePage(VChartExpertSheet&);
std::unique_ptr<QMPropertyPage> makeChartAxesPage(VChartExpertSheet&);
std::unique_ptr<QMPropertyPage> makeChartOptionsPage(VChartExpertSheet&);
std::unique_ptr<QMPropertyPage> makeChartTextPage(VChartExpertSheet&);

}  // namespace vr

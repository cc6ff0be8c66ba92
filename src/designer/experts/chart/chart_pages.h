// The pages of the Chart Expert that edit its settings.
#pragma once
#include <memory>

#include "framework/dialogs/property_sheet.h"

namespace vr {

class VChartExpertSheet;

// Null: there is no such page yet, and the sheet goes without it.
std::unique_ptr<QMPropertyPage> makeChartTypePage(VChartExpertSheet&);
std::unique_ptr<QMPropertyPage> makeChartAxesPage(VChartExpertSheet&);
std::unique_ptr<QMPropertyPage> makeChartOptionsPage(VChartExpertSheet&);
std::unique_ptr<QMPropertyPage> makeChartTextPage(VChartExpertSheet&);

}  // namespace vr

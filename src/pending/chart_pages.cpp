// The pages of the Chart Expert for types, axes, options and texts.
#include "designer/experts/chart/chart_pages.h"

namespace vr {

std::unique_ptr<QMPropertyPage> makeChartTypePage(VChartExpertSheet&) {
  return nullptr;
}
std::unique_ptr<QMPropertyPage> makeChartAxesPage(VChartExpertSheet&) {
  return nullptr;
}
std::unique_ptr<QMPropertyPage> makeChartOptionsPage(VChartExpertSheet&) {
  return nullptr;
}
std::unique_ptr<QMPropertyPage> makeChartTextPage(VChartExpertSheet&) {
  return nullptr;
}

}  // namespace vr

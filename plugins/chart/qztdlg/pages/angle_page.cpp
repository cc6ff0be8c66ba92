/*
 * Offers the named viewing angles in one list, bound to the ViewingAngle attribute of the edited
 * graph.
 */
#include "plugins/chart/qztdlg/pages/angle_page.h"

#include "text_ids.h"

namespace vr::chartDialogs {
namespace {

constexpr uint16_t kNames = textId::viewingAngles;
// Row n shows the text kNames + n, so a new angle needs its text at the matching place.
constexpr ChoiceOf<int16_t> kAngleNames[] = {
    {kNames, vrStandardAngle},
    {kNames + 1, vrFromTheTopAngle},
    {kNames + 2, vrDistortedAngle},
    {kNames + 3, vrDistortedStandardAngle},
    {kNames + 4, vrTallAndNarrowAngle},
    {kNames + 5, vrShortAndWideAngle},
    {kNames + 6, vrShorterAndWiderAngle},
    {kNames + 7, vrGroupsEyeAngle},
    {kNames + 8, vrGroupEmphasisAngle},
    {kNames + 9, vrFewSeriesAngle},
    {kNames + 10, vrFewGroupsAngle},
    {kNames + 11, vrThickWallForGroupsAngle},
    {kNames + 12, vrThickWallForSeriesAngle},
    {kNames + 13, vrThickWallStandardAngle},
    {kNames + 14, vrBirdsEyeAngle},
    {kNames + 15, vrMaxViewAngle},
};

}  // namespace

AnglePage::AnglePage(EditedChart& chart) : ChartPage(kTemplate, chart) {
  bindChoice(kAngles, value(chartAttribute::ViewingAngle), kAngleNames);
}

void AnglePage::UpdateControls() {
  // The page can also open for a flat chart, and then the list is disabled.
  enable(kAngles, IsThreeD(chart_.type()));
}

}  // namespace vr::chartDialogs

/*
 * Binds the layout of the data to the edited graph: swapped or reversed series and groups, the
 * colouring, and the second data axis. The first three are plain flags, while the last two need
 * setters that do more than store one value.
 */
#include "plugins/chart/qztdlg/pages/data_page.h"

#include "plugins/chart/qztdlg/second_axis.h"
#include "text_ids.h"

namespace vr::chartDialogs {
namespace {

namespace attribute = chartAttribute;

constexpr ChoiceOf<int16_t> kColourings[] = {{textId::colourBySeries, kColourBySeries},
                                             {textId::colourByGroup, kColourByGroup}};
constexpr ChoiceOf<SecondAxis> kSecondAxes[] = {{textId::secondAxisNone, SecondAxis::None},
                                                {textId::secondAxisShared, SecondAxis::Shared},
                                                {textId::secondAxisApart, SecondAxis::Apart}};

}  // namespace

DataPage::DataPage(EditedChart& chart) : ChartPage(kTemplate, chart) {
  const GraphLook look = chart.look();
  bindCheck(kSwap, flag(attribute::SwapSeriesAndGroups));
  bindCheck(kReverseSeries, flag(attribute::ReverseSeries));
  bindCheck(kReverseGroups, flag(attribute::ReverseGroups));
  // Reading uses the getter of the plain binding, and just writing is special. LegendOfSeries must
  // change along with the colouring: it is off for kColourByGroup and on otherwise.
  bindChoice(kColouring,
             {value(attribute::Colouring).get,
              [=](int16_t by) {
                look.set(attribute::Colouring, by);
                // The legend explains the colours.
                look.set(attribute::LegendOfSeries, by != kColourByGroup);
              }},
             kColourings);
  bindChoice(kSecondAxis,
             Bound<SecondAxis>{[=] { return secondAxisOf(look.type()); },
                               [=](SecondAxis axis) {
                                 // The second axis is no attribute of its own but part of the
                                 // chart type, so the current type is converted and stored again.
                                 look.set(attribute::Type, withSecondAxis(look.type(), axis));
                               }},
             kSecondAxes);
}

void DataPage::UpdateControls() {
  // The type is asked for each time, because the choice of a second axis on this page replaces it.
  enable(kColouring, HasAxes(chart_.type()));
  enable(kSecondAxis, canHaveSecondAxis(chart_.type()));
}

}  // namespace vr::chartDialogs

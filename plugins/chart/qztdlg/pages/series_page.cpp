/*
 * Edits one row at a time: a series, or a group where groups have the colours. The list sets row_,
 * and riser() turns it into the element whose attributes the bindings read and write. The bindings
 * look at row_ when they run, not when they are made, so one set of controls serves the whole
 * list. The colour has no binding: a dialog asks for it, and the sample shows it as its
 * background.
 */
#include "plugins/chart/qztdlg/pages/series_page.h"

#include "framework/dialogs/dialog_helpers.h"
#include "platform/window/controls.h"
#include "plugins/chart/qztdlg/marker_shapes.h"
#include "plugins/chart/qztdlg/value_labels.h"

namespace vr::chartDialogs {
namespace {

namespace attribute = chartAttribute;

constexpr int32_t kMostOffset = 100;

}  // namespace

SeriesPage::SeriesPage(EditedChart& chart) : ChartPage(kTemplate, chart) {
  const GraphLook look = chart.look();
  // The dialog opens on the element that was selected in the report. A negative index means that
  // there is none, and row 0 is taken.
  row_ = std::max<int16_t>(listsGroups() ? chart.selected.group : chart.selected.series, 0);
  // `this` is captured so that riser() is worked out at each call. An element stored here would
  // tie the control to the first row for good.
  bindChoice(kMarkerShape,
             Bound<int16_t>{[=, this] { return look.get(attribute::MarkerShape, riser()); },
                            [=, this](int16_t shape) {
                              look.set(attribute::MarkerShape, shape, riser());
                            }},
             kMarkerShapes);
  auto shown = [=, this](ChartValueLabel what) {
    // ValueLabels is made anew at each call because it is tied to one row.
    return Bound<bool>{[=, this] { return ValueLabels(look, row_).shows(what); },
                       [=, this](bool on) {
                         ValueLabels(look, row_).show(what, on);
                       }};
  };
  bindCheck(kValues, shown(kLabelValue));
  bindCheck(kLabels, shown(kLabelName));
  bindCheck(kSecondAxis, {[=, this] { return look.get(attribute::OnSecondAxis, riser()) != 0; },
                          [=, this](bool on) {
                            look.set(attribute::OnSecondAxis, on, riser());
                          }});
  constexpr ChartElement kSlices{ChartObject::Slice};
  bindNumber(kOffset, 0, kMostOffset,
             Bound<int16_t>{[=, this] { return look.getIndexed(attribute::SliceOffset, row_, kSlices); },
                            [=, this](int16_t percent) {
                              look.set(attribute::SliceOffset, {row_, percent}, kSlices);
                            }});
}

// A pie lists its series whatever its colouring says.
bool SeriesPage::listsGroups() const {
  return !IsPie(chart_.type()) && chart_.look().get(attribute::Colouring) == kColourByGroup;
}
// With row 2 this is group 2 of no particular series, or else series 2 as a whole.
ChartElement SeriesPage::riser() const {
  return listsGroups() ? ChartElement{ChartObject::Riser, kNoChartElement, row_}
                       : ChartElement{ChartObject::Riser, row_};
}

void SeriesPage::DoDataExchange(CDataExchange& x) {
  // The list is filled when data go to the controls, not when they are saved. Filling drops the
  // selection, so it is set again from row_ afterwards.
  if (!x.save) {
    auto& names = control<CListBox>(kNames);
    names.ResetContent();
    int16_t series = 0, groups = 0;
    chartBridge::GetSGCount(chart_.graph(), &series, &groups, 0);  // All callers pass 0.
    for (int16_t i = 0; i < (listsGroups() ? groups : series); ++i) {
      // The empty name stays if the bridge sets none. A row is added even then, because its place
      // in the list must equal the number of the series or group.
      const char* name = "";
      if (listsGroups())
        chartBridge::GetGraphGroupsLabel(chart_.graph(), i, &name);
      else
        chartBridge::GetGraphSeriesLabel(chart_.graph(), i, &name);
      names.AddString(name);
    }
    names.SetCurSel(row_);
  }
  ChartPage::DoDataExchange(x);
}

void SeriesPage::UpdateControls() {
  const ChartTypeCode type = chart_.type();
  // A group has just a colour here; the other settings belong to a series.
  const bool isChosen = selectedRow(kNames) >= 0, isSeries = isChosen && !listsGroups();
  enable(kColour, isChosen);
  enable(kMarkerShape, isSeries && (type.kind == ChartKind::Line || type.kind == ChartKind::Special));
  enable({kValues, kLabels}, isSeries);
  enable(kSecondAxis, isSeries && HasSecondDataAxis(type));
  enable(kOffset, isSeries && IsPie(type));
}

intptr_t SeriesPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kNames, LBN_SELCHANGE):
      // row_ must change before UpdateData, which loads the controls through bindings that read
      // it. In the other order they would show the previous row.
      row_ = int16_t(selectedRow(kNames));
      UpdateData(false);
      control(kSample).Invalidate();
      return 0;
    case command(kColour): chooseColour(); return 0;
    case WM_CTLCOLOR:
      // The message comes for other controls too, so their handles are compared and just the
      // sample gets the colour.
      if (auto& colours = *reinterpret_cast<ControlColors*>(m.lParam);
          colours.window == control(kSample).handle())
        colours.background = chart_.look().get(attribute::Colour, riser());
      return 0;
  }
  return ChartPage::OnMessage(m);
}

void SeriesPage::chooseColour() {
  QMColourDialog dialog(chart_.look().get(attribute::Colour, riser()), 0, this);
  if (dialog.DoModal() != IDOK) return;
  chart_.look().set(attribute::Colour, dialog.GetColor(), riser());
  control(kSample).Invalidate();
  // The colour goes straight into the graph and not through a binding, so the page itself has to
  // report the change.
  chart_.onChanged();
}

}  // namespace vr::chartDialogs

/*
 * Turns the user's clicks into a layout, a place and a header or footer for the chart, and writes
 * them straight into the sheet's choice. The controls are then filled anew from that choice, so
 * data flows from click to choice to display and the saving half of the exchange has nothing to
 * do. Of the four panels, UpdateControls shows at most the one that belongs to the current layout.
 */
#include "designer/experts/chart/data_page.h"

#include <algorithm>

#include "framework/app/message.h"
#include "platform/window/image_list.h"
#include "text_ids.h"

namespace vr {

// Callers take the row number as an index into their own vector, as choosePlace does with places_,
// so the control must not sort its entries.
void fillChartList(CComboBox& list, const std::vector<std::string>& texts, size_t selected) {
  list.ResetContent();
  for (const std::string& text : texts) list.AddString(text);
  list.SetCurSel(int(selected));
}

// The panels stand in the order of ValueGridKind, because panel() uses the kind as their index.
VChartExpertDataPage::VChartExpertDataPage(VChartExpertSheet& sheet)
    : QMPropertyPage(kTemplate),
      sheet_(sheet),
      panels_{makeChartDetailPanel(sheet), makeChartGroupPanel(sheet), makeChartCrossTabPanel(sheet),
              makeChartOlapPanel(sheet)} {}

bool VChartExpertDataPage::OnInitDialog() {
  constexpr Color kMask = rgb(192, 192, 192);
  const CImageList pictures("CHARTLAYOUT", 40, kMask);
  for (const auto& [button, layout] : kLayouts)
    control<CButton>(button).SetBitmap(pictures.GetImage(int(layout)));
  // The panels come before the base class goes on, since DoDataExchange hands the exchange to one
  // of them.
  for (const auto& panel : panels_)
    if (panel->CreateChild(this)) PlaceOver(kPanel, *panel);
  return QMPropertyPage::OnInitDialog();
}

bool VChartExpertDataPage::OnSetActive() {
  sheet_.OnDataChanged();
  return QMPropertyPage::OnSetActive();
}

// ---- Where the chart stands

// A chart of a grid stands where the grid does. One of groups needs groups below it.
void VChartExpertDataPage::listPlaces() {
  // Place 0 is the whole report and place n is groups[n - 1], so two groups make the loop try 0, 1
  // and 2. A grid's chart gets its present place as the sole entry.
  ChartChoice& choice = sheet_.choice();
  const ChartSource& source = sheet_.source();
  places_.clear();
  if (choice.layout == ValueGridKind::CrossTab || choice.layout == ValueGridKind::Olap) {
    places_ = {choice.place};
  } else {
    for (size_t place = 0; place <= source.groups.size(); ++place)
      if (source.Offers(choice.layout, place)) places_.push_back(uint16_t(place));
    // A chart of records can stand anywhere, so its group has gone: the innermost one takes it.
    if (!places_.empty() && !std::ranges::count(places_, choice.place))
      choice.place = choice.layout == ValueGridKind::Detail ? places_.back() : places_.front();
  }
  std::vector<std::string> texts;
  for (const uint16_t place : places_)
    texts.push_back(!place || place > source.groups.size()
                        ? resourceText(textId::oncePerReport)
                        : QMFormatMessage(textId::forEach, source.groups[place - 1u].name).value_or(""));
  fillChartList(control<CComboBox>(kPlace), texts,
                size_t(std::ranges::find(places_, choice.place) - places_.begin()));
}

void VChartExpertDataPage::choosePlace() {
  const int row = selectedRow(kPlace);
  if (row < 0 || size_t(row) >= places_.size()) return;
  sheet_.choice().place = places_[size_t(row)];
  // The groups depend on the place, so they are fitted again before the page is filled.
  sheet_.choice().groups.FitTo(sheet_.source(), sheet_.choice().place);
  UpdateData(false);
}

// ---- The layout

void VChartExpertDataPage::chooseLayout() {
  for (const auto& [button, layout] : kLayouts)
    if (isChecked(button)) sheet_.ChooseLayout(layout);
  UpdateData(false);
}

void VChartExpertDataPage::DoDataExchange(CDataExchange& x) {
  if (x.save) return;  // The choice has what the user did.
  // This goes first: it may move choice.place, which FitTo and the place's row depend on.
  listPlaces();
  ChartChoice& choice = sheet_.choice();
  choice.groups.FitTo(sheet_.source(), choice.place);
  DDX_Radio(x, choice.layout, kLayouts);
  setChecked(kHeader, !choice.inFooter);
  setChecked(kFooter, choice.inFooter);
  panel(choice.layout).UpdateData(false);
}

void VChartExpertDataPage::UpdateControls() {
  const ValueGridKind shown = sheet_.choice().layout;
  for (const auto& [button, layout] : kLayouts) {
    enable(button, sheet_.Offers(layout));
    panel(layout).ShowWindow(layout == shown && sheet_.Offers(layout) ? SW_SHOWNA : SW_HIDE);
  }
  // The other two layouts have a single place, so there is nothing to pick.
  enable(kPlace, shown == ValueGridKind::Detail || shown == ValueGridKind::Group);
  sheet_.OnDataChanged();
}

intptr_t VChartExpertDataPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kPlace, CBN_SELCHANGE): choosePlace(); return 0;
    case command(kHeader):
    // Both buttons end here, and the state of the footer button alone decides.
    case command(kFooter): sheet_.choice().inFooter = isChecked(kFooter); return 0;
    case command(kDetail):
    case command(kGroup):
    case command(kCrossTab):
    case command(kOlap): chooseLayout(); return 0;
  }
  return QMPropertyPage::OnMessage(m);
}

}  // namespace vr

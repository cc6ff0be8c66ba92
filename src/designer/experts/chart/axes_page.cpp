// The page with the grid lines and the scales of the chart's axes. Flat charts and three-dimensional ones
// have a panel each, in the same place.
#include <list>

#include "designer/controls/filtered_edits.h"
#include "designer/experts/chart/chart_pages.h"
#include "designer/experts/chart/chart_rows.h"
#include "designer/experts/chart/chart_sheet.h"
#include "dialogs/chart-expert.h"
#include "framework/base/number_text.h"
#include "framework/dialogs/typing.h"

namespace vr {

namespace chart_axes_page {
using namespace format_rows;
using Axis = ChartValueAxis;

// Both panels use the same ids.
using enum flatAxesPanel::Id;

// A greater number that is typed is cut to this one.
constexpr int32_t kMostDivisions = 100;
// Used both for showing a number and for recognizing in read() that the text is still the one
// shown. The two must agree, or an untouched edit would count as typed.
constexpr int kDecimals = 2;

// ---- The controls of an axis

template <auto Member, VRGridlineType lines>
constexpr auto gridlines(uint16_t id) {
  using V = decltype(classOf(Member));
  // One check box stands for one bit of the member, so any remaining bit counts as 1.
  return check<Member>(id).through([](const V& v) -> RowValue { return int32_t((v.*Member & lines) != 0); },
                                   [](V& v, const RowValue& on) {
                                     // The other kind of line shares the member and has to
                                     // survive: with both on, clearing the major lines leaves the
                                     // minor ones.
                                     const int32_t others = v.*Member & ~lines;
                                     v.*Member =
                                         VRGridlineType(std::get<int32_t>(on) ? others | lines : others);
                                   });
}
template <auto Member>
constexpr std::array<FormatRow<decltype(classOf(Member))>, 2> gridlineRows(uint16_t major, uint16_t minor) {
  return {gridlines<Member, vrMajorGridlines>(major), gridlines<Member, vrMinorGridlines>(minor)};
}

// The ids that differ between two data axes. With them one set of rows and one AxisNumbers class
// serve either axis.
struct DataAxisControls {
  uint16_t autoScale, autoRange, minimum, maximum, format, automatic, manual, divisions;
};
constexpr DataAxisControls kFirst{kAutoScale, kAutoRange, kMinimum, kMaximum,
                                  kFormat,    kAutomatic, kManual,  kDivisions};
// The data axis of a three-dimensional chart, or the second one of a flat chart.
constexpr DataAxisControls kOther{kOtherAutoScale, kOtherAutoRange, kOtherMinimum, kOtherMaximum,
                                  kOtherFormat,    kOtherAutomatic, kOtherManual,  kOtherDivisions};

// Minimum, maximum and divisions have ids but no rows, since AxisNumbers reads and writes them.
constexpr std::array<FormatRow<Axis>, 4> dataRows(const DataAxisControls& axis) {
  return {check<&Axis::autoScale>(axis.autoScale), check<&Axis::autoRange>(axis.autoRange),
          listed<&Axis::format, kChartNumberFormats>(axis.format, kChartNumberFormatTexts),
          radio<&Axis::divisionMethod>({axis.automatic, axis.manual})};
}

constexpr auto kFirstRows = dataRows(kFirst), kOtherRows = dataRows(kOther);
constexpr auto kGroupLines = gridlineRows<&ChartLook::groupGridlines>(kMajorGroupLines, kMinorGroupLines);
// The second and the third line of "Show gridlines".
constexpr auto kSecondLines = gridlineRows<&Axis::gridlines>(kMajorSecondLines, kMinorSecondLines),
               kThirdLines = gridlineRows<&Axis::gridlines>(kMajorThirdLines, kMinorThirdLines);

// ---- The numbers. They are written when the user types them, and never else: the edits show fewer decimals
// than an axis can have.

class AxisNumbers {
 public:
  // Both arguments are kept as references and must outlive this object. The panels pass an axis of
  // the sheet's settings and one of the constants above.
  AxisNumbers(Axis& axis, const DataAxisControls& controls) : axis_(axis), controls_(controls) {}

  const DataAxisControls& controls() const { return controls_; }
  const Axis& axis() const { return axis_; }

  void Attach(CWnd& panel) {
    minimum_.SubclassDlgItem(controls_.minimum, panel);
    maximum_.SubclassDlgItem(controls_.maximum, panel);
    divisions_.SubclassDlgItem(controls_.divisions, panel);
  }
  // If setting these texts makes the edits report a change, read() finds the text it expects and
  // leaves the axis alone.
  void Show() {
    minimum_.SetDouble(axis_.minimum, kDecimals);
    maximum_.SetDouble(axis_.maximum, kDecimals);
    divisions_.SetWindowText(std::to_string(axis_.divisions));
  }
  // A greater minimum takes the maximum along at once; a smaller maximum the minimum, once it is typed.
  bool OnMessage(const Msg& m) {
    // With a range from 0 to 10, typing 25 passes through 2, which changes nothing else, and then
    // lifts the maximum to 25.
    if (m.key() == command(controls_.minimum, EN_CHANGE)) {
      if (!read(minimum_, axis_.minimum) || axis_.minimum <= axis_.maximum) return true;
      axis_.maximum = axis_.minimum;
      maximum_.SetDouble(axis_.maximum, kDecimals);
    } else if (m.key() == command(controls_.maximum, EN_CHANGE)) {
      // The minimum has to wait here. With a minimum of 20, typing 50 passes through 5, which
      // would pull the minimum down to 5 for good. The mark is added with |= so that a later
      // change without a new number does not clear it.
      maximumTyped_ |= read(maximum_, axis_.maximum);
    } else if (m.key() == command(controls_.divisions, EN_CHANGE)) {
      // An empty edit gives no number and leaves the axis as it is. The limit is applied to the
      // unsigned number, before the cast, so a huge one becomes 100 and not a negative count.
      const std::optional<uint32_t> typed = divisions_.GetUnsigned();
      if (typed && int64_t(*typed) != axis_.divisions)
        axis_.divisions = int32_t(std::min<uint32_t>(*typed, kMostDivisions));
    } else if (m.key() == command(controls_.maximum, EN_KILLFOCUS) ||
               m.key() == command(controls_.divisions, EN_KILLFOCUS)) {
      // Now the edits show what the axis really holds: 250 typed divisions turn into 100, an
      // emptied edit gets its number back, and a lowered minimum appears.
      Settle();
      Show();
    } else {
      return false;
    }
    return true;
  }
  // The mark is cleared on the way, so a second call does nothing. DoDataExchange calls this too,
  // for a maximum that is saved while its edit still has the focus.
  void Settle() {
    if (std::exchange(maximumTyped_, false)) axis_.minimum = std::min(axis_.minimum, axis_.maximum);
  }

 private:
  // False: there is no number, or the one that was shown.
  static bool read(const VFilteredComboEdit& edit, double& value) {
    // An axis minimum of 0.123 is shown as 0.12. Taking that text back would cut the value to
    // 0.12, so a text equal to the formatted value is not a typed number.
    const std::optional<double> typed = edit.GetDouble();
    if (!typed || edit.GetWindowText() == QMFormatNumber(value, kDecimals, true)) return false;
    value = *typed;
    return true;
  }

  Axis& axis_;
  const DataAxisControls& controls_;
  VFilteredComboEdit minimum_{MinusSign::Allowed, DecimalSign::OfUser},
      maximum_{MinusSign::Allowed, DecimalSign::OfUser};
  VFilteredEdit divisions_{MinusSign::Refused};
  // Set while a typed maximum has not yet been compared with the minimum; Settle clears it.
  bool maximumTyped_ = false;
};

// ---- The panels

class AxesPanel : public FormatRowsPage {
 protected:
  AxesPanel(uint16_t templateId, VChartExpertSheet& sheet) : FormatRowsPage(templateId), sheet_(sheet) {
    AddRows(static_cast<ChartLook&>(sheet.settings()), kGroupLines);
  }

  // The lines come apart from the other rows because their ids depend on the panel, while both
  // sets change the same axis. The controls are kept by reference, so they must live as long as
  // the panel.
  void AddDataAxis(StyleAxis which, const DataAxisControls& controls, std::span<const FormatRow<Axis>> lines,
                   std::span<const FormatRow<Axis>> rows) {
    Axis& axis = sheet_.settings().axis(which);
    AddRows(axis, lines);
    AddRows(axis, rows);
    axes_.emplace_back(axis, controls);
  }

  bool OnInitDialog() override {
    // The edits are bound before the base class initializes the panel, so that anything it fills
    // in finds them ready.
    for (AxisNumbers& axis : axes_) axis.Attach(*this);
    return FormatRowsPage::OnInitDialog();
  }
  // Saving writes no numbers from the edits, as the axis has had them since they were typed. It
  // merely settles a maximum that is still pending.
  void DoDataExchange(CDataExchange& x) override {
    FormatRowsPage::DoDataExchange(x);
    for (AxisNumbers& axis : axes_) {
      if (x.save) {
        axis.Settle();
        continue;
      }
      axis.Show();
      offerCustomChoice(control<CComboBox>(axis.controls().format), kChartNumberFormatTexts);
    }
  }
  void UpdateControls() override {
    FormatRowsPage::UpdateControls();
    for (const AxisNumbers& numbers : axes_) {
      const DataAxisControls& controls = numbers.controls();
      const Axis& axis = numbers.axis();
      // Automatic scaling and the typed range exclude each other: autoRange opens the first and
      // closes the edits and the format.
      enable(controls.autoScale, axis.autoRange);
      enable({controls.minimum, controls.maximum, controls.format}, !axis.autoRange);
      enable(controls.divisions, axis.divisionMethod == vrManualDivision);
    }
  }
  intptr_t OnMessage(const Msg& m) override {
    for (AxisNumbers& axis : axes_)
      if (axis.OnMessage(m)) return 0;
    // The base class owns the row of the radio buttons, so it gets the click first. UpdateControls
    // then reads the division method and enables the edit before typeInto turns to it.
    const intptr_t answer = FormatRowsPage::OnMessage(m);
    for (const AxisNumbers& axis : axes_)
      if (m.key() == command(axis.controls().manual)) {
        UpdateControls();
        typeInto(*this, axis.controls().divisions);
      }
    return answer;
  }
  // Enter and Escape are for the sheet.
  void OnOK() override { sheet_.PressOk(); }
  void OnCancel() override { sheet_.PressCancel(); }

  VChartExpertSheet& sheet_;

 private:
  // A list, because its elements never move when it grows. Each holds edits that are bound to
  // windows, and references that cannot be reassigned.
  std::list<AxisNumbers> axes_;
};

class VChartExpertAxes2DDialog : public AxesPanel {
 public:
  explicit VChartExpertAxes2DDialog(VChartExpertSheet& sheet) : AxesPanel(flatAxesPanel::kTemplate, sheet) {
    AddDataAxis(StyleAxis::Data, kFirst, kSecondLines, kFirstRows);
    AddDataAxis(StyleAxis::SecondData, kOther, kThirdLines, kOtherRows);
  }

 private:
  void UpdateControls() override {
    AxesPanel::UpdateControls();
    // The controls of the "Data2" axis. Of flat charts only those with an unlisted subtype have one.
    show({kOtherLinesLabel, kMajorThirdLines, kMinorThirdLines, kOtherValuesLabel, kOther.autoScale,
          kOther.autoRange, kOther.minimum, kOther.maximum, kOther.format, kOtherDivisionsLabel,
          kOther.automatic, kOther.manual, kOther.divisions},
         sheet_.settings().types.IsThreeDLike());
  }
};

// The series axis has grid lines but no scale, so it takes the second line. The data axis moves to
// the third line and to the kOther controls, although the flat panel binds that same axis to
// kFirst.
class VChartExpertAxes3DDialog : public AxesPanel {
 public:
  explicit VChartExpertAxes3DDialog(VChartExpertSheet& sheet) : AxesPanel(solidAxesPanel::kTemplate, sheet) {
    AddRows(sheet.settings().axis(StyleAxis::Series), kSecondLines);
    AddDataAxis(StyleAxis::Data, kOther, kThirdLines, kOtherRows);
  }
};

class VChartExpertAxesPage : public QMPropertyPage {
 public:
  explicit VChartExpertAxesPage(VChartExpertSheet& sheet)
      : QMPropertyPage(kTemplate), sheet_(sheet), flat_(sheet), solid_(sheet) {}

 private:
  using enum chartExpertAxesPage::Id;

  bool OnInitDialog() override {
    // Both panels are created whatever the chart's type, so a change of type needs no more than
    // showing the other one.
    for (AxesPanel* panel : {static_cast<AxesPanel*>(&flat_), static_cast<AxesPanel*>(&solid_)})
      if (panel->CreateChild(this)) PlaceOver(kPanel, *panel);
    return QMPropertyPage::OnInitDialog();
  }
  // The hidden panel takes part as well. On saving its numbers are merely settled, so it does not
  // put old texts over what was typed in the visible one.
  void DoDataExchange(CDataExchange& x) override {
    for (AxesPanel* panel : {static_cast<AxesPanel*>(&flat_), static_cast<AxesPanel*>(&solid_)})
      panel->UpdateData(x.save);
  }
  // SW_SHOWNA shows a panel without activating it, so the focus stays where it is.
  void UpdateControls() override {
    const bool isThreeD = sheet_.settings().types.IsThreeD();
    flat_.ShowWindow(isThreeD ? SW_HIDE : SW_SHOWNA);
    solid_.ShowWindow(isThreeD ? SW_SHOWNA : SW_HIDE);
  }

  VChartExpertSheet& sheet_;
  VChartExpertAxes2DDialog flat_;
  VChartExpertAxes3DDialog solid_;
};

}  // namespace chart_axes_page

std::unique_ptr<QMPropertyPage> makeChartAxesPage(VChartExpertSheet& sheet) {
  return std::make_unique<chart_axes_page::VChartExpertAxesPage>(sheet);
}

}  // namespace vr

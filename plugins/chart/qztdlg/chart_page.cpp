/*
 * Moves values between a chart and the controls of a dialog page. Each bind function joins a
 * control to a getter and a setter and adds them to the page's bindings. Filling the page runs
 * these for all controls, while a change message runs only those of the control that sent it, and
 * then reports the change through onChanged. Leaving the page or pressing OK takes the touched
 * controls once more, so that a number that is not valid is noticed.
 */
#include "plugins/chart/qztdlg/chart_page.h"

#include <cmath>

#include "framework/base/number_text.h"
#include "framework/dialogs/number_fields.h"
#include "platform/res/resource.h"
#include "text_ids.h"

namespace vr::chartDialogs {
namespace {

constexpr VRNumberFormat kAutomaticFormat = VRNumberFormat(-1);  // as many decimals as are needed
constexpr uint16_t kFormatTexts = textId::chartNumberFormats;
// The texts have consecutive ids, so the rows must keep their order: kFormatTexts + 2 belongs to
// vrTwoDecimal. bindChoice holds a reference to the table, which therefore has to outlive the
// pages.
constexpr ChoiceOf<VRNumberFormat> kFormats[] = {
    {textId::automaticNumberFormat, kAutomaticFormat},
    {kFormatTexts, vrNoDecimal},
    {kFormatTexts + 1, vrOneDecimal},
    {kFormatTexts + 2, vrTwoDecimal},
    {kFormatTexts + 3, vrThousandsNoDecimal},
    {kFormatTexts + 4, vrMillionsNoDecimal},
    {kFormatTexts + 5, vrCurrencyNoDecimal},
    {kFormatTexts + 6, vrCurrencyTwoDecimal},
    {kFormatTexts + 7, vrCurrencyThousands},
    {kFormatTexts + 8, vrCurrencyMillions},
    {kFormatTexts + 9, vrPercentNoDecimal},
    {kFormatTexts + 10, vrPercentOneDecimal},
    {kFormatTexts + 11, vrPercentTwoDecimal},
};

}  // namespace

std::string ChartPage::caption() const {
  const DialogTemplate* found = resources().dialog(templateId());
  return found ? found->caption : std::string();
}

// ---- What a control is bound to

Bound<int16_t> ChartPage::value(ChartAttribute<int16_t> attribute, ChartElement element) const {
  const GraphLook look = chart_.look();
  return {[=] { return look.get(attribute, element); },
          [=](int16_t value) {
            look.set(attribute, value, element);
          }};
}
Bound<bool> ChartPage::flag(ChartAttribute<int16_t> attribute, ChartElement element) const {
  const GraphLook look = chart_.look();
  // A stored 5 shows as checked and stays 5 while the box is left alone, since bind compares only
  // the two bools.
  return {[=] { return look.get(attribute, element) != 0; },
          [=](bool on) {
            look.set(attribute, on, element);
          }};
}

// ---- Controls

void ChartPage::bindCheck(uint16_t control, Bound<bool> bound) {
  bind(control, std::move(bound), [=](CDataExchange& x, bool& on) { DDX_Check(x, control, on); });
}
void ChartPage::bindText(uint16_t control, Bound<std::string> bound) {
  bind(control, std::move(bound), [=](CDataExchange& x, std::string& text) { DDX_Text(x, control, text); });
}
void ChartPage::bindNumber(uint16_t control, int32_t least, int32_t most, Bound<int32_t> bound) {
  // takeFrom asks this at each keystroke, before the exchange runs. With limits of 1 and 100, 7
  // passes, 2.5 fails the comparison with its floor, and 101 fails the range.
  auto isValid = [=, this] {
    const auto number = QMParseNumberLocale(text(control));
    return number && *number == std::floor(*number) && *number >= least && *number <= most;
  };
  bind(
      control, std::move(bound),
      [=](CDataExchange& x, int32_t& number) { DDX_Number(x, control, number, least, most); }, isValid);
}
// The limits must lie within the range of int16_t, because the setter narrows the number: 40000
// would arrive as -25536.
void ChartPage::bindNumber(uint16_t control, int32_t least, int32_t most, const Bound<int16_t>& bound) {
  bindNumber(control, least, most, Bound<int32_t>{bound.get, [set = bound.set](int32_t number) {
                                                    set(int16_t(number));
                                                  }});
}
void ChartPage::bindDecimal(uint16_t control, Bound<double> bound, double least, double most) {
  auto isValid = [=, this] {
    const auto number = QMParseNumberLocale(text(control));
    return number && *number >= least && *number <= most;
  };
  bind(
      control, std::move(bound),
      [=](CDataExchange& x, double& number) {
        DDXDouble(x, control, number);
        DDVMinMaxDouble(x, number, least, most);
      },
      isValid);
}
// There must be at least one attribute, as the first is read for display. bind calls the setter
// only if the choice differs from that one's format, so choosing the format already shown leaves
// differing other attributes as they are.
void ChartPage::bindFormat(uint16_t control, std::vector<ChartAttribute<ChartNumberFormat>> attributes,
                           std::function<void()> whenChosen) {
  const GraphLook look = chart_.look();
  bindChoice(control,
             Bound<VRNumberFormat>{[=] {
                                     const ChartNumberFormat format = look.get(attributes.front());
                                     return format.kind == ChartNumberKind::Automatic
                                                ? kAutomaticFormat
                                                : ReadNumberFormat(format);
                                   },
                                   [=](VRNumberFormat format) {
                                     for (const auto& attribute : attributes)
                                       look.set(attribute, BuildNumberFormat(format));
                                     whenChosen();
                                   }},
             kFormats);
}

// When values are taken from the controls, one that the user has not touched is neither checked nor written:
// the chart keeps what it had.
void ChartPage::DoDataExchange(CDataExchange& x) {
  for (Binding& binding : bindings_) {
    if (x.save && (!binding.isTouched || !control(binding.control).IsWindowEnabled())) continue;
    binding.exchange(x);
    // Cleared after the exchange, because filling an edit control sends EN_CHANGE, which marks its
    // binding as touched through takeFrom.
    binding.isTouched = false;
  }
}

void ChartPage::takeFrom(uint16_t control) {
  for (Binding& binding : bindings_) {
    if (binding.control != control) continue;
    // Marked before the check, and not cleared here, so that DoDataExchange looks at the control
    // again when the page is left.
    binding.isTouched = true;
    // The chart keeps the last valid number. With a most of 100, typing 150 brings 1 and then 15
    // into the chart, and 150 is passed over.
    if (binding.isValid && !binding.isValid()) continue;
    CDataExchange x{*this, true};
    binding.exchange(x);
    chart_.onChanged();
  }
}

intptr_t ChartPage::OnMessage(const Msg& m) {
  // Controls without a binding may send these codes too; takeFrom finds nothing for them, and the
  // base class gets the message in either case.
  if (m.id == WM_COMMAND)
    // Combo boxes send the same code as lists.
    for (const uint16_t change : {BN_CLICKED, LBN_SELCHANGE, EN_CHANGE})
      if (m.code() == change) takeFrom(m.control());
  return QMDialog::OnMessage(m);
}

void ChartPage::OnOK() {
  // ChartDialog::OnOK then takes the values of the shown page, and ends the dialog only if that
  // succeeds.
  GetParent()->SendMessage(WM_COMMAND, IDOK);
}
void ChartPage::OnCancel() {
  GetParent()->SendMessage(WM_COMMAND, IDCANCEL);
}

}  // namespace vr::chartDialogs

/*
 * Asks a modal question and returns the chosen answer, or nothing if the dialog ends without OK.
 * The dialog writes through a reference into a local variable of askAboutUnfitData, which is read
 * after OK.
 */
#include "designer/experts/chart/data_type_dialog.h"

#include "dialogs/chart-expert.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr size_t kMostNamedValues = 4;  // The text gives no number for more.

// Needs of 1 condition and 3 values give the texts "1" and "3"; with 5 values the second is blank.
// If either count is zero there is no explanation at all.
std::string explain(const ChartStyleSettings::DataNeeds& needed) {
  if (!needed.conditions || !needed.values) return {};
  const std::string values = needed.values <= kMostNamedValues ? std::to_string(needed.values) : "";
  std::string text =
      QMFormatMessage(textId::chartFieldsNeeded, needed.conditions == 1 ? "1" : "2", values).value_or("");
  if (needed.orOneConditionAndManyValues) text += resourceText(textId::chartFieldsAlternative);
  return text + ".";
}

class VChartDataTypeDialog : public QMDialog {
 public:
  // Both references are kept, so what they refer to must live until DoModal returns.
  VChartDataTypeDialog(CWnd* parent, const ChartStyleSettings::DataNeeds& needed, UnfitDataAnswer& answer)
      : QMDialog(kTemplate, parent), needed_(needed), answer_(answer) {}

 private:
  using enum chartDataTypeDialog::Id;

  void DoDataExchange(CDataExchange& x) override {
    static constexpr ChoiceOf<UnfitDataAnswer> kAnswers[] = {{kContinue, UnfitDataAnswer::Continue},
                                                             {kReturn, UnfitDataAnswer::ReturnToExpert},
                                                             {kChoose, UnfitDataAnswer::ChooseType}};
    if (!x.save) setText(kExplanation, explain(needed_));
    DDX_Radio(x, answer_, kAnswers);
  }

  const ChartStyleSettings::DataNeeds& needed_;
  UnfitDataAnswer& answer_;
};

}  // namespace

std::optional<UnfitDataAnswer> askAboutUnfitData(CWnd* parent, const ChartStyleSettings::DataNeeds& needed) {
  // This is also the button that is checked when the dialog opens.
  auto answer = UnfitDataAnswer::Continue;
  if (VChartDataTypeDialog(parent, needed, answer).DoModal() != IDOK) return {};
  return answer;
}

}  // namespace vr

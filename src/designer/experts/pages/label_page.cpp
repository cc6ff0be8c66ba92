/*
 * Edits the size, gaps, margins and printing direction of mailing labels. The user either takes a
 * listed type, which replaces all lengths at once, or types single lengths, which turns the label
 * into a user-defined one. The members refer straight into the settings, so each change takes
 * effect there immediately. The numbers of labels across and down are computed again from these
 * values whenever the controls are updated.
 */
#include <array>

#include "designer/common/measurement.h"
#include "designer/controls/label_count.h"
#include "designer/experts/expert_pages.h"
#include "designer/experts/pages/label_types.h"
#include "dialogs/mailing-labels.h"
#include "framework/app/message.h"
#include "framework/base/number_text.h"
#include "framework/dialogs/number_fields.h"
#include "report/bands/design_limits.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

// The step "Label": the size of mailing labels, and how they lie on the paper.
class VMailingLabelsPage : public VWizardPageDialog {
 public:
  VMailingLabelsPage(CWnd* expert, ReportExpertInfo&);

 private:
  using enum labelPage::Id;
  struct Length {
    uint16_t edit, unit;  // controls
    // Refers to the length in the settings, so storing here changes the label or the margins
    // themselves.
    int32_t& twips;
    std::string accepted = {};  // what the edit shows, or showed before something that is no number
  };

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  void listTypes();
  void chooseType();
  void takeLength(Length&);

  ReportExpertInfo& settings_;
  SectionLayoutRecord& label_ = settings_.labelLayout;
  PageMargins& margins_ = settings_.labelMargins;
  std::vector<MailingLabelType> types_ = LoadMailingLabelTypes();
  // Binds to label_ and margins_, so it has to be declared after them: members are initialised in
  // the order of their declaration.
  std::array<Length, 8> lengths_{{{kWidth, kWidthUnit, label_.width},
                                  {kHeight, kHeightUnit, label_.height},
                                  {kHorizontalGap, kHorizontalGapUnit, label_.horizontalGap},
                                  {kVerticalGap, kVerticalGapUnit, label_.verticalGap},
                                  {kTop, kTopUnit, margins_.top},
                                  {kBottom, kBottomUnit, margins_.bottom},
                                  {kLeft, kLeftUnit, margins_.left},
                                  {kRight, kRightUnit, margins_.right}}};
};

VMailingLabelsPage::VMailingLabelsPage(CWnd* expert, ReportExpertInfo& settings)
    : VWizardPageDialog(kTemplate, expert), settings_(settings) {
  PageMargins all;
  settings.GetReportDefinition().GetPageMargins(all);
  // margins_ is a reference, so the merged margins are in the settings as soon as the page is
  // constructed.
  margins_ = all.Merge(margins_);
}

bool VMailingLabelsPage::OnInitDialog() {
  listTypes();
  return VWizardPageDialog::OnInitDialog();
}

void VMailingLabelsPage::listTypes() {
  auto& list = control<CComboBox>(kType);
  list.AddString(resourceText(textId::userDefinedLabel));
  // Row 0 stands for a label of the user's own. The types follow in order, so types_[0] is in row
  // 1, and chooseType() subtracts 1 again.
  list.SetCurSel(0);
  for (const MailingLabelType& type : types_) {
    const std::string name = GetLabelDisplayName(type.label);
    const int row = list.AddString(name);
    // A label without a name is not compared at all and stays in row 0.
    if (!label_.labelName.empty() && name == GetLabelDisplayName(label_)) list.SetCurSel(row);
  }
}

void VMailingLabelsPage::DoDataExchange(CDataExchange& x) {
  constexpr int kDecimals = 3;
  constexpr ChoiceOf<int32_t> kDirections[] = {{kAcrossThenDown, 0}, {kDownThenAcross, 1}};
  VWizardPageDialog::DoDataExchange(x);
  DDX_Radio(x, label_.printingDirection, kDirections);
  // Saving has nothing to do for the lengths, because takeLength() stores each one as it is typed.
  if (x.save) return;
  for (Length& length : lengths_) {
    // Twips are converted to the user's unit of measurement: 1440 of them are one inch, shown with
    // three decimals. The text is also kept as the last accepted one.
    length.accepted =
        QMFormatNumber(TwipsToUnits(length.twips, GetMeasurementSystem()), kDecimals, /*fixed=*/true);
    DDX_Text(x, length.edit, length.accepted);
    DDX_MeasurementUnit(x, length.unit);
  }
}

void VMailingLabelsPage::UpdateControls() {
  const RDReportDefinition& report = settings_.GetReportDefinition();
  setText(kAcross, std::to_string(CountLabelsAcross(report, margins_, label_)));
  setText(kDown, std::to_string(CountLabelsDown(report, margins_, label_, /*withoutPageSections=*/true)));
  SendWizardCommand(GetParent(), settings_.IsComplete());
}

intptr_t VMailingLabelsPage::OnMessage(const Msg& m) {
  if (m.key() == command(kType, CBN_SELCHANGE)) {
    chooseType();
    return 0;
  }
  for (Length& length : lengths_)
    if (m.key() == command(length.edit, EN_CHANGE)) {
      takeLength(length);
      return 0;
    }
  return VWizardPageDialog::OnMessage(m);
}

void VMailingLabelsPage::chooseType() {
  const int type = selectedRow(kType) - 1;
  // The row for user-defined labels changes nothing, so the current lengths remain as a starting
  // point.
  if (type < 0) return;
  // Both assignments go through references into the settings, to which lengths_ refers too.
  // UpdateData(false) then shows the new values in the edits.
  margins_ = types_[size_t(type)].margins;
  label_ = types_[size_t(type)].label;
  UpdateData(false);
}

// A label of another size is none of the type any more.
void VMailingLabelsPage::takeLength(Length& length) {
  // Input that is refused leaves the stored length and the name of the type as they were.
  if (!CheckNumericField(*this, length.edit, length.accepted)) return;
  length.accepted = text(length.edit);
  // Text that yields no number counts as 0. The upper limit applies to the stored length, while
  // the edit keeps what was typed.
  const double typed = QMParseNumberLocale(length.accepted).value_or(0);
  length.twips = std::min(UnitsToTwips(typed, GetMeasurementSystem()), kLongestDesignLength);
  label_.labelName.clear();
  label_.labelText.clear();
  // Selecting a row from code sends no CBN_SELCHANGE, so this does not lead to chooseType().
  control<CComboBox>(kType).SetCurSel(0);
}

}  // namespace

VWizardPageDialog* makeExpertLabelPage(CWnd* expert, ReportExpertInfo& settings) {
  return new VMailingLabelsPage(expert, settings);
}

}  // namespace vr

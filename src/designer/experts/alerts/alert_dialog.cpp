#include "designer/experts/alerts/alert_dialog.h"

#include "designer/format/formula_buttons.h"
#include "designer/formula/editor.h"
#include "dialogs/alerts.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/controls/image_button.h"
#include "framework/dialogs/dialog.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

class VReportAlertCreateDialog : public QMDialog {
 public:
  VReportAlertCreateDialog(CWnd* parent, RDReportDefinition& report, RDReportAlert* present)
      : QMDialog(kTemplate, parent), report_(report), present_(present) {
    if (!present) return;
    alert_ = describeAlert(*present);
    condition_.Set(RDFormulaFieldDefinition::Duplicate(present->GetConditionFormula()));
    message_.Set(RDFormulaFieldDefinition::Duplicate(present->GetMessageFormula()));
  }

  const AlertDefinition& alert() const { return alert_; }
  bool isChanged() const {
    return !present_ || formulaChanged_ || alert_.name != present_->GetName() ||
           alert_.defaultMessage != present_->GetDefaultMessage() || alert_.enabled != present_->IsEnabled();
  }

 private:
  using enum alertDialog::Id;
  static constexpr int kMostCharacters = 255;

  bool OnInitDialog() override {
    if (present_) SetWindowText(resourceText(textId::editAlert));
    return QMDialog::OnInitDialog();
  }
  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kName, alert_.name, kMostCharacters);
    if (x.save) QMString::Trim(alert_.name);
    if (x.save && isTaken(alert_.name)) x.Fail(resourceText(textId::alertNameUsed));
    DDX_Text(x, kMessage, alert_.defaultMessage, kMostCharacters);
    DDX_Check(x, kEnabled, alert_.enabled);
  }
  void UpdateControls() override {
    enable(IDOK, !QMIsAllWhiteSpace(text(kName)) && (!isChecked(kEnabled) || hasCode(condition_)));
    showFormulaPicture(control<QMImageButton>(kMessageFormula), hasCode(message_) ? message_.get() : nullptr);
  }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kCondition):
        edit(condition_, alert_.condition, {FLFormulaKind::AlertCondition}, "_ac", message_);
        return 0;
      case command(kMessageFormula):
        edit(message_, alert_.message, {FLFormulaKind::AlertMessage}, "_mf", condition_);
        return 0;
    }
    return QMDialog::OnMessage(m);
  }

  bool isTaken(const std::string& name) const {
    const RDReportAlert* other = report_.FindReportAlert(name);
    return other && other != present_;
  }
  static bool hasCode(const FormulaReference& formula) {
    return formula && formula->HasText() && formula->IsCompiled();
  }

  // The editor works on formulas of the dialog, which end with it. While it checks one of them, the other is
  // linked to it, so that the check knows which fields the other uses (CanEvaluateLinkedFormula).
  void edit(FormulaReference& formula, std::optional<AlertFormula>& wanted, const FormulaRole& role,
            const char* suffix, const FormulaReference& other) {
    if (!formula) {
      RDFormulaFieldDefinition* made = nullptr;
      if (auto e = report_.GetFieldManager().AddFormulaField(text(kName) + suffix, role, made))
        return QMReportError(e, this);
      formula.Set(made);
    }
    formula->SetLinkedFormula(other.get());
    if (EditFormulaOfObject(this, *formula)) {
      formulaChanged_ = true;
      if (!wanted) wanted.emplace();
      static_cast<FormulaText&>(*wanted) = {formula->GetFormulaText(), formula->GetSyntax()};
      if (!formula->HasText()) wanted.reset();
    }
    formula->SetLinkedFormula(nullptr);
  }

  RDReportDefinition& report_;
  RDReportAlert* const present_;  // null for a new alert
  AlertDefinition alert_;
  FormulaReference condition_, message_;
  bool formulaChanged_ = false;
};

}  // namespace

std::optional<AlertDefinition> askForAlert(CWnd* parent, RDReportDefinition& report, RDReportAlert* present) {
  VReportAlertCreateDialog dialog(parent, report, present);
  if (dialog.DoModal() != IDOK || !dialog.isChanged()) return {};
  return dialog.alert();
}

}  // namespace vr

/*
 * Asks for a field's name in a dialog and accepts it only if it is valid and free among the fields
 * of its kind. askForFieldName picks the texts for the kind and lends the dialog its own string,
 * which the data exchange fills, trims and tests. The report's fields are only read.
 */
#include "designer/fields/name_dialog.h"

#include "dialogs/enter-field-name.h"
#include "formula/field_names.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/dialogs/dialog.h"
#include "report/commands/fields/kept_field.h"
#include "report/fields/field_kinds.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

struct NameTexts {
  FieldKind kind;
  uint32_t renaming, naming, isEmpty, isUsed;
};
// A kind without a row here gets no dialog, and askForFieldName answers nothing for it.
constexpr NameTexts kTexts[] = {
    {FieldKind::Formula, textId::renameFormula, textId::formulaNameCaption, textId::formulaNameEmpty,
     textId::formulaNameUsed},
    {FieldKind::Parameter, textId::renameParameter, textId::parameterNameCaption, textId::parameterNameEmpty,
     textId::parameterExists},
    {FieldKind::RunningTotal, textId::renameRunningTotal, textId::runningTotalNameCaption,
     textId::runningTotalNameEmpty, textId::runningTotalNameUsed},
    {FieldKind::SQLExpression, textId::renameSqlExpressionCaption, textId::sqlExpressionNameCaption,
     textId::sqlExpressionNameEmpty, textId::sqlExpressionNameUsed},
};

class VEnterFieldNameDialog : public QMDialog {
 public:
  VEnterFieldNameDialog(CWnd* parent, const RDFieldManager& fields, const NameTexts& texts, std::string& name)
      : QMDialog(kTemplate, parent), fields_(fields), texts_(texts), name_(name), currentName_(name) {}

 private:
  using enum fieldNameDialog::Id;

  bool OnInitDialog() override {
    const bool moveFocus = QMDialog::OnInitDialog();
    SetWindowText(resourceText(!currentName_.empty() ? texts_.renaming : texts_.naming));
    return moveFocus;
  }

  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kName, name_, kLongestFieldName);
    if (!x.save) return;
    // Trimming comes before the tests, so a name of blanks counts as empty. It works on the
    // caller's string, which is therefore returned trimmed.
    QMString::Trim(name_);
    if (name_.empty()) x.Fail(resourceText(texts_.isEmpty));
    if (!canStandInBraces(name_)) x.Fail(resourceText(error::invalidName.value));
    // Changing "Total" to "TOTAL" skips the search, which would find the field itself.
    if (!isOwnNameInOtherLetters() && fields_.FindFieldByNameAndKind(name_, texts_.kind))
      x.Fail(resourceText(texts_.isUsed));
  }

  // A name can be changed to other letter case. An unchanged one counts as used: by the field itself.
  bool isOwnNameInOtherLetters() const { return name_ != currentName_ && sameFieldName(name_, currentName_); }

  // OK stays disabled while the name is blank, in line with the test for an empty name after
  // trimming.
  void UpdateControls() override { enable(IDOK, !QMIsAllWhiteSpace(text(kName))); }

  const RDFieldManager& fields_;
  const NameTexts& texts_;
  std::string& name_;
  // This has to be a copy, because the exchange overwrites name_ while the title and the tests
  // still need the old name.
  const std::string currentName_;  // empty: the field is new
};

}  // namespace

std::optional<std::string> askForFieldName(CWnd* parent, const RDFieldManager& fields, FieldKind kind,
                                           std::string name) {
  const auto texts = std::ranges::find(kTexts, kind, &NameTexts::kind);
  name = QMString::Left(name, kLongestFieldName);
  // The kind is tested first, since the dialog must not be given the end of the table as its
  // texts. After a cancel the string is dropped with whatever was typed.
  if (texts == std::end(kTexts) || VEnterFieldNameDialog(parent, fields, *texts, name).DoModal() != IDOK)
    return {};
  return name;
}

}  // namespace vr

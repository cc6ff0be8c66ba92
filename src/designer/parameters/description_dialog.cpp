/*
 * Lets the user describe one of several values, or type another of them to describe instead. The
 * dialog writes into variables of defineDescription, which after OK searches the texts for the
 * value to get its number. A text that is not among them is accepted only if the user agrees to
 * lose the description, and the result is then empty.
 */
#include "designer/parameters/description_dialog.h"

#include "designer/parameters/values/value_text.h"
#include "dialogs/parameters.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

class DefineDescriptionDialog : public QMDialog {
 public:
  DefineDescriptionDialog(CWnd* parent, FieldType type, std::string& value, std::string& description,
                          const std::vector<std::string>& valueTexts)
      : QMDialog(kTemplate, parent),
        type_(type),
        value_(value),
        description_(description),
        valueTexts_(valueTexts) {}

 private:
  using enum descriptionDialog::Id;

  // The value is chosen already: what is typed first is its description.
  bool OnInitDialog() override {
    QMDialog::OnInitDialog();
    control(kDescription).SetFocus();
    return false;
  }

  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kValue, value_);
    DDX_Text(x, kDescription, description_);
  }

  bool ValidateChanges(uintptr_t) override {
    // Normalising comes first, so that a listed value typed in another form still matches, here
    // and in the search of defineDescription.
    if (NormalizeParameterValueText(type_, value_) && std::ranges::count(valueTexts_, value_)) return true;
    const int answer = QMMessageBox(this, resourceText(textId::askLoseDescription), GetWindowText(),
                                    MB_OKCANCEL | MB_DEFBUTTON2 | MB_ICONEXCLAMATION);
    if (answer == IDOK) return true;
    control(kValue).SetFocus();
    return false;
  }

  const FieldType type_;
  std::string& value_;
  std::string& description_;
  const std::vector<std::string>& valueTexts_;
};

}  // namespace

std::optional<DescribedDefault> defineDescription(CWnd* parent, FieldType type,
                                                  const std::vector<std::string>& valueTexts,
                                                  DescribedDefault chosen) {
  std::string value = valueTexts.at(chosen.value);
  if (DefineDescriptionDialog(parent, type, value, chosen.description, valueTexts).DoModal() != IDOK)
    return {};
  const auto found = std::ranges::find(valueTexts, value);
  // Reached when the user has agreed to lose the description. Among equal texts the first one gets
  // it.
  if (found == valueTexts.end()) return {};
  chosen.value = size_t(found - valueTexts.begin());
  return chosen;
}

}  // namespace vr

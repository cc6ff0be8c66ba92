/*
 * Shows a modal dialog with a prompt and one text box, and returns what was typed. The form that
 * takes resource ids loads both texts and then calls the form that takes strings. The dialog works
 * directly on the caller's string, which must therefore live as long as the dialog.
 */
#include "designer/fields/text_prompt.h"

#include "designer/controls/dialog_with_help.h"
#include "dialogs/input.h"
#include "framework/app/message.h"

namespace vr {
namespace {

class VInputDialog : public DialogWithHelp {
 public:
  VInputDialog(CWnd* parent, std::string_view caption, std::string_view prompt, std::string& text,
               int mostLength)
      : DialogWithHelp(parent, kTemplate), prompt_(prompt), text_(text), mostLength_(mostLength) {
    SetCaption(std::string(caption));
  }

 private:
  using enum textPrompt::Id;

  void SetupDialog() override {
    DialogWithHelp::SetupDialog();
    setText(kPrompt, prompt_);
  }
  void DoDataExchange(CDataExchange& x) override {
    DialogWithHelp::DoDataExchange(x);
    // A limit of 0 or less means none.
    if (mostLength_ > 0)
      DDX_Text(x, kText, text_, mostLength_);
    else
      DDX_Text(x, kText, text_);
  }

  const std::string prompt_;
  std::string& text_;
  const int mostLength_;
};

}  // namespace

std::optional<std::string> askForText(CWnd* parent, std::string_view caption, std::string_view prompt,
                                      std::string text, int mostLength) {
  // The dialog edits this function's own copy, so a cancelled text is simply dropped.
  if (VInputDialog(parent, caption, prompt, text, mostLength).DoModal() != IDOK) return {};
  return text;
}

std::optional<std::string> askForText(CWnd* parent, uint32_t captionId, uint32_t promptId, std::string text,
                                      int mostLength) {
  // These own the characters that the views passed on point to, so they must live until the dialog
  // is closed.
  const std::optional<std::string> caption = QMLoadString(captionId), prompt = QMLoadString(promptId);
  if (!caption || !prompt) return {};
  return askForText(parent, *caption, *prompt, std::move(text), mostLength);
}

}  // namespace vr

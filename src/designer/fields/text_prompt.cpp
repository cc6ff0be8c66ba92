#include "designer/fields/text_prompt.h"

#include "framework/app/message.h"
#include "framework/dialogs/dialog.h"

namespace vr {
namespace {

class TextPrompt : public QMDialog {
 public:
  TextPrompt(CWnd* parent, uint32_t caption, uint32_t prompt, std::string& text, int mostLength)
      : QMDialog(kDialog, parent), caption_(caption), prompt_(prompt), text_(text), mostLength_(mostLength) {}

 private:
  enum : uint16_t { kDialog = 16647, kPrompt = 10001, kText = 10002 };

  bool OnInitDialog() override {
    SetWindowText(resourceText(caption_));
    setText(kPrompt, resourceText(prompt_));
    return QMDialog::OnInitDialog();
  }
  void DoDataExchange(CDataExchange& x) override { DDX_Text(x, kText, text_, mostLength_); }

  const uint32_t caption_, prompt_;
  std::string& text_;
  const int mostLength_;
};

}  // namespace

std::optional<std::string> askForText(CWnd* parent, uint32_t captionId, uint32_t promptId, std::string text,
                                      int mostLength) {
  if (TextPrompt(parent, captionId, promptId, text, mostLength).DoModal() != IDOK) return {};
  return text;
}

}  // namespace vr

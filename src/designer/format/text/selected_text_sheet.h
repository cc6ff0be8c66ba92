// The sheet "Text Format" for what is selected in a text object, while its text is edited.
//
//   VTextFormatSheet sheet(parent, text);
//   if (sheet.DoModal() == IDOK && sheet.GetResult())
//     if (auto command = sheet.ApplyToTextObject()) document.ConfirmAndSubmitCommand(std::move(command));
#pragma once
#include "designer/format/text/changed_look.h"
#include "designer/format/text/font_pages.h"
#include "designer/format/text/paragraph_page.h"
#include "designer/format/text/tabs_page.h"

namespace vr {

class VTextFormatSheet : public QMPropertySheet {
 public:
  VTextFormatSheet(CWnd* parent, RDTextObject&);  // which must have an editor

  bool GetResult() const;  // whether the user has changed anything
  // Gives the selection what was changed. The command makes room for the text, and can take the change back.
  // Null: there is nothing to take back, or the user was told why it failed.
  std::unique_ptr<QMCommand> ApplyToTextObject();
  // Applies the changes without a command, for a text that no report has yet.
  ErrorCode ApplyToSelection();

 private:
  static FormatSample sampleOf(const RDTextObject&);
  ErrorCode makeCommand(std::unique_ptr<QMCommand>&);
  void applyLook();
  void applyParagraph();
  ErrorCode applyLookToFields();

  RDTextObject& text_;
  const FormatSample before_;
  FormatSample sample_;
  VTextFontPage font_;
  VParagraphFormatPage paragraph_;
  VTabsPage tabs_;
};

}  // namespace vr

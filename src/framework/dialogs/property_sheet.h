// The tabbed dialogs of the framework and their pages (docs/dialogs.md).
#pragma once
#include "framework/dialogs/dialog_base.h"
#include "platform/window/property_sheet.h"

namespace vr {

class QMPropertyPage : public DialogBase<CPropertyPage> {
 public:
  explicit QMPropertyPage(uint16_t templateId) : DialogBase(templateId) {}
};

// Where the row of a modal sheet's buttons stands.
enum class ButtonArrangement { Standard = 0, Left = 1, Centred = 2 };

class QMPropertySheet : public DialogBase<CPropertySheet> {
 public:
  // The caption is a text, or the id of one.
  explicit QMPropertySheet(uint16_t caption, CWnd* parent = nullptr, int selectPage = 0);
  explicit QMPropertySheet(std::string_view caption, CWnd* parent = nullptr, int selectPage = 0);

  // The next three setters are called before the sheet opens.
  void ShowApplyButton(bool show);
  void SetButtonArrangement(ButtonArrangement arrangement) { arrangement_ = arrangement; }
  // The sheet opens on the first page with this template, or else on its first page. 0: on the page that is
  // active.
  void SetStartPage(uint16_t templateId) { startPage_ = templateId; }
  int DoModal() override;

 protected:
  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;

 private:
  void ArrangeButtons();
  int indexOfStartPage() const;

  ButtonArrangement arrangement_ = ButtonArrangement::Standard;
  uint16_t startPage_ = 0;
};

}  // namespace vr

// The Section Expert: a list of the report's sections, and pages with the options of the chosen line. Nothing
// reaches the report before its command runs:
//
//   VFormatSectionSheet sheet(parent, report, &section);
//   if (sheet.DoModal() == IDOK) document.ConfirmAndSubmitCommand(sheet.MakeCommand());
#pragma once
#include "designer/sections/columns_page.h"
#include "designer/sections/edited_sections.h"
#include "dialogs/section-expert.h"
#include "framework/controls/list_boxes.h"
#include "framework/dialogs/dialog.h"

namespace vr {

// The list and its buttons, beside the pages. It tells which one the user has used.
class SectionListPanel : public QMDialog {
 public:
  using enum sectionListPanel::Id;

  explicit SectionListPanel(std::function<void(uint16_t control)> whenUsed);
  void Show(const EditedSections&);  // with its current line
  int GetChosenLine() const { return list_.GetCurSel(); }
  void FocusList() { list_.SetFocus(); }

 private:
  bool OnInitDialog() override;
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override {}  // A panel does not end itself.
  void OnCancel() override {}

  const std::function<void(uint16_t)> whenUsed_;
  QMExtentListBox list_;
};

class VFormatSectionSheet : public QMPropertySheet {
 public:
  // The line of this section is chosen first.
  VFormatSectionSheet(CWnd* parent, const RDReportDefinition&, const RDSection* current);

  // The user's choice of columns, and whether he has none: see DetailColumns. Nothing here calls these two.
  bool GetMultipleColumns() const { return columns_.on; }
  bool IsFixedMultipleColumns() const { return columns_.fixed; }
  // Call it once, after OK. Null: nothing was changed.
  std::unique_ptr<QMCommand> MakeCommand();

 private:
  bool OnInitDialog() override;
  intptr_t OnMessage(const Msg&) override;
  void placeList();
  void useList(uint16_t control);
  void showLine();
  void choosePages();
  void updateOk();

  const RDReportDefinition& report_;
  EditedSections sections_;
  DetailColumns columns_;
  SectionListPanel list_;
  VSectionCommonPage common_;
  VSectionColorPage color_;
  VSectionLayoutPage layout_;
};

}  // namespace vr

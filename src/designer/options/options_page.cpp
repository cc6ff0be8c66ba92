/*
 * Fills the copies of the pages before their sheet opens, and writes them back only after OK.
 */
#include "designer/options/options_page.h"

#include "framework/choosers/folder_dialog.h"
#include "text_ids.h"

namespace vr {

void OptionsPage::LoadOptions() {
  for (const auto& copy : copies_) copy->Load();
}

// The groups are saved in the order in which AddOptions added them.
void OptionsPage::SaveOptions() {
  for (const auto& copy : copies_) copy->Save();
}

void OptionsPage::BrowseForFolder(uint16_t edit) {
  QMFolderDialog dialog(this, text(edit));
  if (dialog.DoModal() == IDOK) setText(edit, dialog.GetFolder());
}

bool ChangeOptions(CWnd* parent, const std::vector<OptionsPage*>& pages) {
  QMPropertySheet sheet(textId::defaultSettings, parent);
  for (OptionsPage* page : pages) {
    page->LoadOptions();
    sheet.AddPage(*page);
  }
  if (sheet.DoModal() != IDOK) return false;
  // Pages that were never shown take part too, as their copies were loaded above.
  for (OptionsPage* page : pages) page->SaveOptions();
  return true;
}

}  // namespace vr

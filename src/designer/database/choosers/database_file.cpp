/*
 * Runs the same file dialog for two callers. ChooseDatabase has no controller and takes one path
 * from the closed dialog. ChooseDatabaseFile passes a controller, which opens each file while the
 * dialog is still up, so that only the way it ended is left to report.
 */
#include "designer/database/choosers/database_file.h"

#include "designer/database/file_chooser.h"
#include "designer/fields/add_tables.h"
#include "framework/app/message.h"
#include "framework/controls/main_window.h"
#include "framework/options/options_store.h"
#include "text_ids.h"

namespace vr {

DBFileOpenDlg::DBFileOpenDlg(CWnd* parent, const std::vector<DBFileFilter>& filters,
                             VAddTableController* tables)
    : CFileDialog(
          /*open=*/true, {}, {},
          OFN_HIDEREADONLY | OFN_NOCHANGEDIR | OFN_PATHMUSTEXIST | OFN_SHAREAWARE | OFN_NOTESTFILECREATE,
          fileDialogFilters(filters), parent),
      tables_(tables) {
  using enum databaseFileType::Id;
  templateOfOwn = kTemplate;
  title = resourceText(textId::chooseDatabaseFile);
  initialFolder = GetReportDirectory();
}

bool DBFileOpenDlg::addsSeveral() const {
  return tables_ && !tables_->GetSingleAdd();
}

bool DBFileOpenDlg::OnInitDialog() {
  const bool isFocusFree = CFileDialog::OnInitDialog();
  // OK now adds a file and may leave the dialog open, and Cancel is the way out, so both get
  // labels that say so.
  if (addsSeveral()) {
    GetDlgItem(IDOK)->SetWindowText(resourceText(textId::addButton));
    GetDlgItem(IDCANCEL)->SetWindowText(resourceText(textId::doneButton));
  }
  if (tables_) {
    // The button ends the dialog, so it needs a caller that goes on with another one.
    GetDlgItem(kServerTable)->EnableWindow(tables_->GetRepeat());
    tables_->OnDialogOpened(*this);
  }
  return isFocusFree;
}

// True keeps the dialog open.
bool DBFileOpenDlg::OnFileNameOK() {
  const bool isAdded = !tables_ || tables_->OpenFile(GetPathName());
  // A file that the controller fails to open keeps the dialog up for another try. After a success
  // it stays only when several files are wanted and more can be added.
  const bool staysOpen = !isAdded || (addsSeveral() && tables_->CanAdd());
  return staysOpen;
}

intptr_t DBFileOpenDlg::OnMessage(const Msg& m) {
  if (m.key() == command(kServerTable)) {
    // The button's id becomes the answer of DoModal, by which both callers recognize it.
    EndDialog(kServerTable);
    return 0;
  }
  // The controller hears of it before the base class does, while the dialog's controls still
  // exist.
  if (m.id == WM_DESTROY && tables_) tables_->OnDialogClosing();
  return CFileDialog::OnMessage(m);
}

ErrorCode DatabaseDialogs::ChooseDatabase(CWnd* owner, const std::vector<DBFileFilter>& filters,
                                          std::string& path, bool& wantsExplorer) {
  DBFileOpenDlg dialog(owner ? owner : GetMainWindow(), filters);
  const int result = dialog.DoModal();
  wantsExplorer = result == DBFileOpenDlg::kServerTable;
  if (result != IDOK && !wantsExplorer) return QMSetError(error::userCancelled);
  // When the user asks for a server, the caller's path stays as it was.
  if (!wantsExplorer) path = dialog.GetPathName();
  return 0;
}

ErrorCode ChooseDatabaseFile(CWnd* parent, VAddTableController& tables, bool& goOn) {
  const int result = DBFileOpenDlg(parent, DBDatabaseFileFilters(), &tables).DoModal();
  goOn = result == DBFileOpenDlg::kServerTable;
  return result == IDCANCEL ? QMSetError(error::userCancelled) : ErrorCode{};
}

}  // namespace vr

// "Choose Database File": the file dialog for a new database. In place of a file, the user may ask for a
// table on a server.
#pragma once
#include "database/access/database_dialogs.h"
#include "dialogs/database-file.h"
#include "platform/window/file_dialog.h"

namespace vr {

class VAddTableController;

class DBFileOpenDlg : public CFileDialog {
 public:
  using enum databaseFileType::Id;

  // With a controller, the dialog adds the tables of one file after another. DoModal answers IDOK, IDCANCEL,
  // or kServerTable when the user asks for a table of a server.
  DBFileOpenDlg(CWnd* parent, const std::vector<DBFileFilter>&, VAddTableController* = nullptr);

 private:
  bool addsSeveral() const;
  bool OnInitDialog() override;
  bool OnFileNameOK() override;
  intptr_t OnMessage(const Msg&) override;

  VAddTableController* const tables_;
};

// Adds tables of files. `goOn`: the user asks for one on a server.
ErrorCode ChooseDatabaseFile(CWnd* parent, VAddTableController&, bool& goOn);

}  // namespace vr

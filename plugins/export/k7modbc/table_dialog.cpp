/*
 * Shows the dialog for the data source, the log-on and the table's name, and hands it to `askWith`
 * together with the form of the options.
 */
#include "plugins/export/k7modbc/table_dialog.h"

#include "dialogs/export-records.h"
#include "plugins/export/common/options_dialog.h"

namespace vr {
namespace {

class TableDialog : public QMDialog {
 public:
  explicit TableDialog(CWnd* parent) : QMDialog(kTemplate, parent) {}

  // The options only point into the dialog's strings, so they hold no longer than the dialog does,
  // and only while its fields are unchanged.
  ExportTableOptions GetOptions() const {
    return {.dataSource = source_.c_str(),
            .userId = user_.c_str(),
            .password = password_.c_str(),
            .tableName = table_.c_str()};
  }

 private:
  using enum databaseTableDialog::Id;

  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kSource, source_);
    DDX_Text(x, kUser, user_);
    DDX_Text(x, kPassword, password_);
    DDX_Text(x, kTable, table_);
  }
  // User and password may stay empty; a SQLite file is opened without them.
  void UpdateControls() override { enable(IDOK, !text(kSource).empty() && !text(kTable).empty()); }

  std::string source_, user_, password_, table_;
};

}  // namespace

FormatOptions askForTable(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  return askWith(TableDialog(parent), form);
}

}  // namespace vr

#include "plugins/export/k7modbc/table_dialog.h"

#include "framework/dialogs/dialog.h"

namespace vr {
namespace {

struct TableChoice {
  std::string source, user, password, table;
};

class TableDialog : public QMDialog {
 public:
  TableDialog(CWnd* parent, TableChoice& choice) : QMDialog(kDialog, parent), choice_(choice) {}

 private:
  enum : uint16_t { kDialog = 50463, kSource = 1000, kUser = 1001, kPassword = 1002, kTable = 1003 };

  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kSource, choice_.source);
    DDX_Text(x, kUser, choice_.user);
    DDX_Text(x, kPassword, choice_.password);
    DDX_Text(x, kTable, choice_.table);
  }
  void UpdateControls() override { enable(IDOK, !text(kSource).empty() && !text(kTable).empty()); }

  TableChoice& choice_;
};

}  // namespace

FormatOptions askForTable(CWnd* parent, const ExportReportInfo&, const OptionsForm& form) {
  TableChoice choice;
  if (TableDialog(parent, choice).DoModal() != IDOK) throw ExportFailure(kExportCancelled);
  const ExportTableOptions options{.dataSource = choice.source.c_str(),
                                   .userId = choice.user.c_str(),
                                   .password = choice.password.c_str(),
                                   .tableName = choice.table.c_str()};
  return {form, &options};
}

}  // namespace vr

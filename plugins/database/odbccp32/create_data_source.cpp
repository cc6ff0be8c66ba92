// The installer library: the user makes a data source of the SQL driver, without a password.
#include <algorithm>

#include "designer/database/explorer/installer_api.h"
#include "dialogs/create-data-source.h"
#include "framework/app/message.h"
#include "framework/base/error.h"
#include "framework/base/text.h"
#include "framework/dialogs/dialog.h"
#include "platform/window/controls.h"
#include "platform/window/file_dialog.h"
#include "plugins/database/common/cells/cell.h"
#include "plugins/database/common/sql/data_source.h"

namespace vr::sql {
namespace {

constexpr uint32_t kSourceExists = 50321, kBadSourceName = 50322;  // texts

// Asks for a database file or a server, and registers the choice under a name. OnOK has UpdateData
// carry the controls into the members, which also checks the name, and only then writes the
// source.
class CreateDataSourceDialog : public QMDialog {
 public:
  CreateDataSourceDialog(CWnd* parent, std::string name)
      : QMDialog(kTemplate, parent), name_(std::move(name)) {}

 private:
  using enum createDataSourceDialog::Id;

  bool OnInitDialog() override {
    auto& modes = control<CComboBox>(kSslMode);
    for (const char* mode : {"disable", "allow", "prefer", "require", "verify-ca", "verify-full"})
      modes.AddString(mode);
    // The base fills the controls from the members, so the usual mode is chosen behind it.
    const bool isFocusFree = QMDialog::OnInitDialog();
    // The -1 makes the search begin at the first entry.
    modes.SetCurSel(modes.FindStringExact(-1, "prefer"));
    return isFocusFree;
  }

  // Serves both directions. The name is checked only on the way from the controls to the members,
  // after every member has its value.
  void DoDataExchange(CDataExchange& x) override {
    constexpr ChoiceOf<bool> kKinds[] = {{kIsFile, false}, {kIsServer, true}};
    DDX_Radio(x, isServer_, kKinds);
    DDX_Text(x, kFile, file_);
    DDX_Text(x, kHost, server_.server);
    DDX_Text(x, kPort, server_.port);
    DDX_Text(x, kDatabase, server_.database);
    DDX_Text(x, kSslMode, server_.sslMode);
    DDX_Text(x, kName, name_);
    if (x.save) checkName(x);
  }

  // The name is kept without its blanks, and that form is compared and registered. Letter case
  // does not count: "Sales" is refused where "SALES" exists.
  void checkName(CDataExchange& x) {
    name_ = cells::withoutBlanks(name_);
    if (name_.find('\\') != name_.npos) x.Fail(resourceText(kBadSourceName));
    const auto isThisName = [&](const std::string& other) {
      return equalInAnyCase(other, name_);
    };
    if (std::ranges::any_of(dataSourceNames(), isThisName))
      x.Fail(QMFormatMessage(kSourceExists, name_).value_or(""));
  }

  void UpdateControls() override {
    const bool isServer = isChecked(kIsServer);
    enable({kFile, kBrowse}, !isServer);
    enable({kHost, kPort, kDatabase, kSslMode}, isServer);
    // Blanks are taken off as in checkName, which does not look for an empty name itself; this is
    // what holds such a name back. For a server the database must be filled in, while host and
    // port may be empty.
    const bool isNamed = !cells::withoutBlanks(text(kName)).empty();
    enable(IDOK, isNamed && !text(isServer ? kDatabase : kFile).empty());
  }

  intptr_t OnMessage(const Msg& m) override {
    if (m.key() != command(kBrowse)) return QMDialog::OnMessage(m);
    CFileDialog files(/*open=*/true, "", "", OFN_FILEMUSTEXIST, sqliteFileFilter(), this);
    // When the file dialog is cancelled, the path typed before stays.
    if (files.DoModal() == IDOK) setText(kFile, files.GetPathName());
    return 0;
  }

  // A source that cannot be written keeps the dialog open.
  void OnOK() override {
    // When the exchange fails, nothing is registered and the user can correct the input.
    if (!UpdateData()) return;
    const DataSource file = {.driver = kSqliteDriver, .database = file_};
    if (auto e = guarded([&] { registerDataSource(name_, isServer_ ? server_ : file); }))
      return QMReportError(e, this);
    EndDialog(IDOK);
  }

  std::string name_, file_;
  bool isServer_ = false;
  // The first exchange shows these values in the controls. 5432 is the usual port of PostgreSQL.
  DataSource server_ = {.driver = kPostgresDriver, .server = "localhost", .port = "5432"};
};

}  // namespace
}  // namespace vr::sql

// Declares the entry with the type that its callers use, so a definition with other parameters
// would not compile.
extern "C" __attribute__((visibility("default"))) vr::SQLCreateDataSourceEntry SQLCreateDataSource;

// Answers 1 only when a source was registered, since OnOK ends with IDOK after that alone. A null
// name opens the dialog with an empty one.
extern "C" int32_t SQLCreateDataSource(uint32_t window, const char* name) {
  return vr::sql::CreateDataSourceDialog(vr::windowFrom(window), name ? name : "").DoModal() == vr::IDOK;
}

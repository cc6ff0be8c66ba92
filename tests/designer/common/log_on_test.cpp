/*
 * Checks what happens when a field or an SQL expression needs a server to which nobody is logged
 * on. The fixture saves a report, logs off and opens it again, so the first use of the server
 * brings up the log-on dialog. Each test queues the script for that dialog before it makes the
 * call.
 */
#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseTables.h"
#include "client/Report.h"
#include "designer/common/field_values.h"
#include "designer/formula/editor.h"
#include "designer/formula/editor_frame.h"
#include "dialogs/sql-log-on.h"
#include "framework/options/options_store.h"
#include "platform/window/script.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"
#include "support/folder.h"
#include "support/sample_database.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// A report that was saved and opened again, when nobody is logged on to its server any more.
struct ReportOnServer {
  // The block ends the first report before the log-off. Logging off must come before the report is
  // opened again, or the old connection could serve it and no log-on dialog would appear.
  ReportOnServer() {
    {
      const client::Report made = application.NewReport();
      made.Database().Tables().Add("orders", {}, {}, {}, "XQSODBC.DLL", shop.server(), {}, {}, kPostgresUser,
                                   kPostgresPassword);
      made.Save(folder / "orders.rpt");
    }
    application.LogOffServer("XQSODBC.DLL", shop.server(), {}, kPostgresUser);
    report = application.OpenReport(folder / "orders.rpt");
  }
  // Goes from the client's interface to the document object behind it: the object is asked for its
  // IUnknown, which the cast then follows to the document class. The report member keeps the
  // document alive after identity is gone.
  RDFieldManager& fields() const {
    const ComPtr<IUnknown> identity = ComPtr<IUnknown>(report.get()).as<IUnknown>();
    return dynamic_cast<RDReportDocument&>(*identity).GetReportDefinition()->GetFieldManager();
  }
  // Members are destroyed in reverse order, so the report goes first, then the application, and
  // the database outlives both.
  const SampleDatabase shop{BackEnd::Postgres,
                            "CREATE TABLE orders (id integer); INSERT INTO orders VALUES (77), (5)"};
  const TestFolder folder;
  const client::Application application = client::Application::create();
  client::Report report;
};

}  // namespace

TEST_CASE_FIXTURE(ReportOnServer, "The time for a field's values begins after the log-on") {
  RDFieldDefinition* id = nullptr;
  REQUIRE(fields().FindFieldByName("orders.id", id) == 0);
  // A reference, so that the script can change the limit while the read is waiting in the log-on
  // dialog.
  int32_t& limit = GetDatabaseOptions().BrowseTimeout;
  // One millisecond would be used up by the log-on if its time counted. The script lifts the limit
  // just before OK, so the read itself cannot run out of time, and a limit taken before the log-on
  // would show.
  const int32_t before = std::exchange(limit, 1);
  DialogScript(logOnDialog::kTemplate)
      .setText(logOnDialog::kPassword, kPostgresPassword)
      .step("no more limit",
            [&](CDialog&) {
              limit = 0;
              return true;
            })
      .press(IDOK)
      .queue();
  BrowsedValues values;
  CHECK(ReadFieldValues(*id, {}, values) == 0);
  CHECK(values.size() == 2);
  CHECK(DialogScript::failures() == "");
  limit = before;
}

TEST_CASE_FIXTURE(ReportOnServer,
                  "Who writes an SQL expression logs on first, and reads why the server refuses it") {
  RDSQLExpressionFieldDefinition* expression = nullptr;
  REQUIRE(fields().GetSQLExpressionField("Wrong", expression) == 0);
  // The table has only the column id, so the server must refuse this text.
  expression->SetExpressionText("abs(\"orders\".\"total\")");
  // Scripts are queued in the order the windows open: first the log-on, then the editor, which
  // Escape leaves without accepting.
  DialogScript(logOnDialog::kTemplate).setText(logOnDialog::kPassword, kPostgresPassword).press(IDOK).queue();
  DialogScript(FormulaEditorFrame::kFrame).keys("{Escape}").queue();
  CHECK_FALSE(EditSQLExpression(nullptr, *expression));
  CHECK(DialogScript::failures() == "");
  CHECK(expression->Check() == error::sqlExpressionNotCompiled);
  CHECK(QMGetCurrentError()->text() == "column orders.total does not exist");
}

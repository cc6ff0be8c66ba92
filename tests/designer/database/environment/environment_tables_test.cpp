/*
 * Imports commands of a data environment, found in a project folder, as tables of a report and
 * checks the alias, location and field names that result. A command can come in by its exact name,
 * by a member that leads to the root of its tree, through the dialog that lists the commands, or
 * straight from a connection and a command object. A tree becomes one table whose fields carry the
 * path of commands in their names. Refused calls have to leave the number of tables as it was.
 */
#include "designer/database/environment/environment_tables.h"

#include "client/ProjectFolder.h"
#include "database/definition/database_definition.h"
#include "database/definition/handle_services.h"
#include "designer/database/environment/environment_dialog.h"
#include "designer/database/environment/host_object.h"
#include "designer/database/environment/project_folder.h"
#include "designer/database/import/data_report.h"
#include "dialogs/data-environment.h"
#include "framework/options/options_store.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/report_template.h"
#include "support/dialog_look.h"
#include "support/sample_database.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

struct Project {
  Project() { REQUIRE(document->OnNewDocument()); }

  DBDatabaseDefinition& database() const { return document->GetReportDefinition()->GetDatabaseDefinition(); }
  // The alias of the last table, its location and its fields.
  std::string lastTable() const {
    // Needs at least one table: without any, the index would wrap to 65535.
    const auto last = uint16_t(database().GetTableCount() - 1);
    std::string text;
    DBTableLocation place;
    std::vector<DBColumnInfo> fields;
    CHECK(database().GetTableAlias(last, text) == 0);
    CHECK(database().GetTableLocation(last, place) == 0);
    CHECK(database().GetTableFields(last, fields) == 0);
    text += " at " + place.location + ':';
    for (const DBColumnInfo& field : fields) text += ' ' + field.name;
    return text;
  }

  // The order of the members matters: components is opened from the path of files, which therefore
  // has to be declared first.
  const DataReportFolder files;
  const ComPtr<IDispatch> components = OpenProjectFolder(files.folder.path);
  const Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
};

// The customers are grouped by country, which comes first and without a prefix. The fields of the
// customers and of their orders follow, with their path before them.
constexpr char kCustomers[] =
    "Shop_Customers at VBDataEnvironment: country Customers-id Customers-name Customers-country "
    "Customers-Orders-id Customers-Orders-customer Customers-Orders-total";
constexpr char kOrders[] = "Shop_Orders at VBDataEnvironment: id customer total";

}  // namespace

TEST_CASE("Hosts open the project of a folder by its class") {
  const DataReportFolder files;
  const client::Object project = client::ProjectFolder::create().Open(files.folder.path);
  CHECK(project.get("Count").number() == 1);
  // Item counts from 1, so this is the only member.
  CHECK(project.call("Item", {1}).object().get("Name").text() == "Shop");
}

TEST_CASE("A command of a data environment becomes a table") {
  const Project project;
  // The cases share one project, so the second import of Orders finds its alias taken and gets _1.
  // Names are compared with their case, which is why customers is refused.
  const struct {
    const char *environment, *command, *table;  // Without a table it is refused.
  } cases[] = {
      {"Shop", "Orders", kOrders},
      {"Shop", "Customers", kCustomers},
      {"Shop", "customers", nullptr},
      {"Other", "Orders", nullptr},
      {"Shop", "Orders", "Shop_Orders_1 at VBDataEnvironment: id customer total"},
  };
  for (const auto& one : cases) {
    CAPTURE(one.command);
    const uint16_t before = project.database().GetTableCount();
    const HRESULT result = ImportDataEnvironmentCommand(project.document.get(), project.components.get(),
                                                        one.environment, one.command);
    CHECK(result == (one.table ? S_OK : E_INVALIDARG));
    CHECK(project.database().GetTableCount() == before + (one.table != nullptr));
    if (one.table) CHECK(project.lastTable() == one.table);
  }
  // Formulas can name it, whatever the command is called.
  CHECK(MakeAdoSourceFromConnection(
            *project.document, {MakeHostObject({}), "Data Source=" + project.files.shop.server()},
            MakeHostObject({{"CommandText", "orders"}, {"CommandType", 2}}).get(), "Shop_a}b") == S_OK);
  // The closing brace of the given name has become an underscore in the alias.
  CHECK(project.lastTable() == "Shop_a_b at VBDataEnvironment: id customer total");
  CHECK(ImportDataEnvironmentCommand(project.document.get(), nullptr, "Shop", "Orders") == E_INVALIDARG);
  CHECK(ImportDataEnvironmentCommand(nullptr, project.components.get(), "Shop", "Orders") == E_INVALIDARG);
}

TEST_CASE("Any member leads to the table of its tree") {
  // A child leads to its root: Orders, which becomes a table of its own when imported as a
  // command, brings in the whole tree of Customers here.
  for (const char* member : {"Shop.Orders", "Shop.Customers", "Shop.Customers_Grouping.country"}) {
    const Project project;
    CAPTURE(member);
    CHECK(ImportDataEnvironmentHierarchy(project.document.get(), project.components.get(), member) == S_OK);
    CHECK(project.lastTable() == kCustomers);
  }
  const Project project;
  // Refused are an unknown member, a name without its environment, an empty member and an empty
  // string.
  for (const char* member : {"Shop.Nothing", "Orders", "Shop.", ""})
    CHECK(ImportDataEnvironmentHierarchy(project.document.get(), project.components.get(), member) ==
          E_INVALIDARG);
  CHECK(project.database().GetTableCount() == 0);
}

TEST_CASE("The commands are shown below their connections, and a field stands for its command") {
  using enum dataEnvironmentDialog::Id;
  const Project project;
  DataEnvironments found;
  REQUIRE(EnumDataEnvironmentCommands(project.components.get(), found) == S_OK);
  REQUIRE(found.commands.size() == 2);

  const auto okIs = [](bool enabled) {
    return [enabled](CDialog& dialog) {
      return dialog.GetDlgItem(IDOK)->IsWindowEnabled() == enabled;
    };
  };
  // OK stays disabled at the start and on a connection, which is no command.
  DialogScript(kTemplate)
      .expect(okIs(false))
      .expand(kTree, "Shop")
      .expand(kTree, "Archive")
      .select(kTree, "Archive")
      .expect(okIs(false))
      .expand(kTree, "Customers")
      .expand(kTree, "Orders")
      .step("look", looksRight())
      .select(kTree, "total")
      .expect(okIs(true))
      .press(IDOK)
      .queue();
  // The result is an index into found.commands. Choosing the field total gives the command it
  // belongs to, at index 1.
  CHECK(askForDataEnvironmentCommand(nullptr, found.commands) == 1);
  DialogScript(kTemplate).press(IDCANCEL).queue();
  CHECK_FALSE(askForDataEnvironmentCommand(nullptr, found.commands));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Only a tree of commands is asked about, and can be chosen anew") {
  using enum dataEnvironmentDialog::Id;
  const Project project;
  RDReportDefinition* report = project.document->GetReportDefinition();
  IDispatch* components = project.components.get();
  REQUIRE(ImportDataEnvironmentCommand(project.document.get(), components, "Shop", "Orders") == S_OK);
  // A flat table passes without a question, so no answer is queued, and there is nothing to choose
  // anew. A missing report is E_FAIL for the check but S_FALSE for the choice.
  CHECK(CheckShapeCommand(report, nullptr) == S_OK);
  CHECK(ChooseDataEnvironmentCommand(report, components, nullptr) == S_FALSE);
  CHECK(CheckShapeCommand(nullptr, nullptr) == E_FAIL);
  CHECK(ChooseDataEnvironmentCommand(nullptr, components, nullptr) == S_FALSE);
  CHECK(ChooseDataEnvironmentCommand(report, nullptr, nullptr) == S_FALSE);

  REQUIRE(ImportDataEnvironmentCommand(project.document.get(), components, "Shop", "Customers") == S_OK);
  // For a tree the check does ask: No gives S_FALSE and Yes gives S_OK.
  DialogScript::answer("based on a VB DataEnvironment", IDNO);
  CHECK(CheckShapeCommand(report, nullptr) == S_FALSE);
  DialogScript::answer("based on a VB DataEnvironment", IDYES);
  CHECK(CheckShapeCommand(report, nullptr) == S_OK);

  DialogScript(kTemplate)
      .expand(kTree, "Shop")
      .expand(kTree, "Archive")
      .expand(kTree, "Customers")
      .doubleClick(kTree, "Orders")
      .queue();
  CHECK(ChooseDataEnvironmentCommand(report, components, nullptr) == S_OK);
  CHECK(DialogScript::failures() == "");
  CHECK_FALSE(IsShapeCommand(project.database()));
  CHECK(project.database().Verify({.silently = true}) == 0);
  // The table keeps the alias it got from Customers, while its fields are now those of Orders,
  // without a prefix.
  CHECK(project.lastTable() == "Shop_Customers at VBDataEnvironment: id customer total");
}

TEST_CASE("Who has designed a connection logs on with his own name") {
  const SampleDatabase shop(BackEnd::Postgres, "CREATE TABLE orders(id int);");
  const ComPtr<IDispatch> command = MakeHostObject({{"CommandText", "SELECT id FROM orders"}});
  // A design name that is not empty wins over the name in the text, and its password is used even
  // when it is empty or wrong, without falling back on the text. Only a missing DesignPassword
  // leaves the password of the text in force. With an empty name the design password is ignored,
  // as in the second case.
  const struct {
    const char *textPassword, *designer, *designPassword;  // Null: the property is missing.
    bool isRight;
  } cases[] = {
      {kPostgresPassword, nullptr, nullptr, true},       {kPostgresPassword, "", "guess", true},
      {"guess", kPostgresUser, kPostgresPassword, true}, {kPostgresPassword, kPostgresUser, "guess", false},
      {kPostgresPassword, kPostgresUser, "", false},     {kPostgresPassword, kPostgresUser, nullptr, true},
  };
  GetDatabaseOptions().morePrintEngineErrorMessages = false;
  for (const auto& one : cases) {
    CAPTURE(&one - cases);
    HostObjectProperties properties = {{"Name", "Archive"}};
    if (one.designer) properties.emplace_back("DesignUserName", one.designer);
    if (one.designPassword) properties.emplace_back("DesignPassword", one.designPassword);
    const Project project;
    const DataEnvironmentConnection connection = {
        MakeHostObject(properties),
        "Data Source=" + shop.server() + ";User ID=" + kPostgresUser + ";Password=" + one.textPassword};
    CHECK(MakeAdoSourceFromConnection(*project.document, connection, command.get()) ==
          (one.isRight ? S_OK : E_FAIL));
    // The project is new in each case, so the count is 1 or, after a refused log-on, 0, and can be
    // compared with the bool.
    CHECK(project.database().GetTableCount() == one.isRight);
  }
}

/*
 * Manages the tables a report draws on: the user adds them from several sources, removes them or
 * attaches index files. Every way of adding runs through add(), which creates the report document
 * if there is none, runs the given step, and drops a new document again if it brought no table.
 * The database definition holds the tables; the list box mirrors it row for row and is filled anew
 * after a change. The settings then note whether cubes, relational tables or both are in use.
 */
#include "designer/experts/dialog/data_page.h"

#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/server_choice.h"
#include "database/access/tables/index_files.h"
#include "database/definition/database_definition.h"
#include "designer/database/environment/environment_dialog.h"
#include "designer/database/environment/environment_tables.h"
#include "designer/database/explorer/session.h"
#include "designer/experts/dialog/steps.h"
#include "designer/fields/add_tables.h"
#include "framework/app/message.h"
#include "platform/window/controls.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

constexpr std::string_view kCommandDriver = "xqsado.dll";  // x2sado: the second letter does not count
// The dialogs that add tables open at 1/5 of the expert's width and 1/2.5 of its height.
constexpr float kAcross = 5, kDown = 2.5F;

// Offers the servers of the driver for commands, and no other. The session is not needed here: the registry
// keeps it, and the dialog for servers lists it.
ErrorCode logOnToCommandServer(CWnd* owner) {
  DBServerChoiceOptions options;
  for (const std::string& driver : DBRegistry().ListDrivers())
    if (!DBDriverNamesMatch(driver, kCommandDriver)) options.excludedDrivers.push_back(driver);
  DBServerChoice chosen;
  bool wantsFile = false;
  if (auto e = DBLogOnServerChoice(owner, options, chosen, wantsFile)) return e;
  DBClientLogOn client{.driverName = chosen.driverName};
  client.logOn.serverType = chosen.server;
  DBSessionHandle session = kNoSession;
  return DBLogOnAnew(client, session);
}

}  // namespace

bool VReportExpertDataPage::OnInitDialog() {
  std::shared_ptr<PhysSQLDriver> driver;
  DataEnvironments found;
  // GetDriver answers an error code, so its negation means that the driver was found. The host's
  // components are tested first, because the enumeration is handed their pointer.
  hasProject_ = settings_.host.components &&
                !failed(EnumDataEnvironmentCommands(settings_.host.components.get(), found)) &&
                !found.environments.empty() && !DBRegistry().GetDriver(kCommandDriver, driver);
  enable({kProject, kProjectHint}, hasProject_);
  enable(kEnvironment, hasProject_ && !found.commands.empty());
  return VWizardPageDialog::OnInitDialog();
}

void VReportExpertDataPage::DoDataExchange(CDataExchange& x) {
  if (!x.save) listTables(0);
}

intptr_t VReportExpertDataPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kOther):
      add([this]() -> ErrorCode {
        VPlacedAddTableController tables(&database(), *GetParent(), kAcross, kDown);
        // Shows a table as soon as it is opened, with the newest selected. Once the dialog is
        // done, add() selects the first new one instead.
        tables.onTableOpened = [this] {
          listTables(countTables() - 1);
        };
        tables.AddByDefaultType(false);
        return 0;
      });
      return 0;
    case command(kProject): addFromProject(); return 0;
    case command(kEnvironment): addFromEnvironment(); return 0;
    case command(kDelete): removeTable(); return 0;
    case command(kAddIndex): {
      const ErrorCode e =
          DBAttachIndexWithMessage(GetParent(), database().GetOpenedDatabase(), selectedTable());
      QMReportUnlessCancelled(e, this);
      return 0;
    }
  }
  return VWizardPageDialog::OnMessage(m);
}

// ---- The list

DBDatabaseDefinition& VReportExpertDataPage::database() const {
  return settings_.GetReportDefinition().GetDatabaseDefinition();
}

// Answers 0 while there is no document, and asks database() only when there is one.
uint16_t VReportExpertDataPage::countTables() const {
  return settings_.document ? database().GetTableCount() : uint16_t(0);
}

std::string VReportExpertDataPage::selectedTable() const {
  std::string alias;
  if (const int row = selectedRow(kTables); row >= 0)
    static_cast<void>(database().GetTableAlias(uint16_t(row), alias));
  return alias;
}

void VReportExpertDataPage::listTables(int selected) {
  auto& list = control<CListBox>(kTables);
  list.ResetContent();
  for (uint16_t i = 0; i < countTables(); ++i) {
    std::string alias;
    static_cast<void>(database().GetTableAlias(i, alias));
    list.AddString(alias);
  }
  // A row past the end falls back to the last one, and an empty list gives -1, which selects
  // nothing. After row 2 of three is removed, two remain and row 1 is selected.
  list.SetCurSel(std::min(selected, list.GetCount() - 1));
}

void VReportExpertDataPage::UpdateControls() {
  const std::string table = selectedTable();
  // The only table has to stay as long as fields are chosen, even if UsesTable does not report it.
  const bool isLastInUse = countTables() == 1 && !settings_.fields.empty();
  bool lacksIndexes = false;
  enable(kDelete, !table.empty() && !isLastInUse && !settings_.UsesTable(table));
  // The name is tested first, so the database is not asked when no table is selected. If the query
  // fails, the button stays disabled.
  enable(kAddIndex, !table.empty() &&
                        !DBTableLacksIndexInfo(database().GetOpenedDatabase(), table, lacksIndexes) &&
                        lacksIndexes);
}

// ---- Adding and removing

void VReportExpertDataPage::add(const std::function<ErrorCode()>& addTables) {
  // Serves both as the old number of tables and as the row of the first one added: with two tables
  // present and three added, row 2 is selected afterwards.
  const uint16_t before = countTables();
  const bool isNew = !settings_.document;
  ErrorCode failure = isNew ? settings_.CreateDocument() : ErrorCode{};
  // The step runs only if the document could be created, as it works on the database inside it.
  if (!failure) failure = addTables();
  QMReportUnlessCancelled(failure, this);
  // A report that was there already stays without tables too, since other steps have made choices for it.
  if (isNew && countTables() == 0) settings_.DropDocument();
  if (countTables() > before) noteAdded(/*isFirst=*/before == 0);
  listTables(before);
  if (!CanLinkTables(settings_)) return;
  CWnd* const expert = GetParent();
  // The tab is shown whenever tables can be linked, but the expert moves on to it only if their
  // number has changed.
  expert->SendMessage(EXPERT_MSG_SHOW_LINKS_TAB);
  // The second tab is "Links". This page is gone afterwards.
  if (countTables() != before) expert->SendMessage(EXPERT_MSG_GO_TO_TAB, 1);
}

void VReportExpertDataPage::noteAdded(bool isFirst) {
  if (isFirst) {
    database().options().dataSourceWord = 0;  // No cube has a script yet (UsesScriptMethod).
    // Read only with the first tables, so adding more does not overwrite the margins already in
    // the settings.
    settings_.GetReportDefinition().GetPageMargins(settings_.labelMargins);
  }
  noteSources();
}

void VReportExpertDataPage::noteSources() {
  // With three tables of which one is a cube, both flags are set; with a single cube only this
  // one; with no tables neither.
  settings_.olapSource = database().CountCubes() > 0;
  settings_.relationalSource = database().CountCubes() < countTables();
}

void VReportExpertDataPage::addFromProject() {
  add([this]() -> ErrorCode {
    // Logging on is part of the step, so that add() handles a failure or a cancel and drops a
    // document made just for it.
    if (auto e = logOnToCommandServer(this)) return e;
    // The explorer counts as taken while this lives, so the plain dialog for servers opens.
    const DataExplorerScope withoutExplorer({});
    VPlacedAddTableController(&database(), *GetParent(), kAcross, kDown).AddFromServers({});
    return 0;
  });
}

void VReportExpertDataPage::addFromEnvironment() {
  DataEnvironments project;
  if (failed(EnumDataEnvironmentCommands(settings_.host.components.get(), project))) return;
  // Asked before add() is called, so that a cancel creates no document.
  const std::optional<size_t> chosen = askForDataEnvironmentCommand(this, project.commands);
  if (!chosen) return;
  add([&]() -> ErrorCode {
    const DataEnvironmentItem& command = project.commands[*chosen];
    std::string name;
    if (auto e = QMSetOleError(DispatchGetProperty(command.object.get(), "Name", name))) return e;
    DataEnvironmentConnection connection;
    if (auto e = QMSetOleError(GetDataEnvironmentConnection(command, project.connections, connection)))
      return e;
    // The source is named after its environment and command: Sales and Orders give Sales_Orders.
    return QMSetOleError(MakeAdoSourceFromConnection(*settings_.document, connection, command.object.get(),
                                                     command.environment + '_' + name));
  });
}

void VReportExpertDataPage::removeTable() {
  const int row = selectedRow(kTables);
  if (auto e = database().RemoveTableByName(selectedTable())) return QMReportError(e, this);
  // The table removed may have been the last cube or the last relational one.
  noteSources();
  listTables(row);
  // UpdateControls disables the button for removing when no table is left, so the focus moves to
  // one that adds tables.
  if (!countTables()) control(hasProject_ ? kProject : kOther).SetFocus();
}

}  // namespace vr

// The life of a definition, and its stream.
#include "database/definition/database_definition.h"

#include <algorithm>

#include "database/access/registry/driver_names.h"
#include "database/definition/handle_services.h"
#include "database/definition/stored.h"
#include "database/definition/stored_document.h"
#include "database/definition/table_drivers.h"
#include "database/definition/table_list.h"
#include "database/definition/work.h"
#include "framework/app/message.h"
#include "platform/system/names.h"
#include "report/definition/report_definition.h"
#include "report/document/kept_tables.h"
#include "report/document/report_document.h"
#include "report/document/report_tree.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/needs/automation.h"
#include "text_ids.h"

namespace vr {
namespace {

// Whether the text of any formula names the column. A formula that nothing uses holds no handle of its
// fields, so only its text can tell. Renaming, in a copy of the text, succeeds where the name occurs.
bool isNamedInFormula(const RDReportDefinition& report, const DBColumnInfo& column) {
  // The visitor answers false at the first formula that names the column, and the outer negation
  // turns this into true.
  return !report.GetFieldManager().ForEach<RDFormulaFieldDefinition>([&](const auto& formula) {
    std::string text = formula.GetFormulaText();
    return !RDFieldManager::RenameColumnInFormulaText(text, column.tableAlias, column.name, {});
  });
}

}  // namespace

DBDatabaseDefinition::DBDatabaseDefinition(RDReportDocument* owner)
    : DBDatabaseDefinition(owner, std::make_unique<DBOpenedDatabase>()) {}

DBDatabaseDefinition::DBDatabaseDefinition(RDReportDocument* owner,
                                           std::unique_ptr<DBOpenedDatabase> database)
    : database_(std::move(database)), work_(std::make_unique<Work>()) {
  // Comes after both members exist, because a path found through the owner is written into the
  // work and the database.
  SetOwner(owner);
}

DBDatabaseDefinition::~DBDatabaseDefinition() {
  // Ending reads and logging off may set errors of their own. The one that was current before is
  // put back, so that destroying a definition on a failure path does not hide the reason.
  const QMErrorInfoPtr earlier = QMGetCurrentError();
  EndSubsetRead();
  static_cast<void>(DBDefDestroy(database_));
  static_cast<void>(QMSetCurrentError(earlier));
}

// An owner without a path, or none at all, leaves the earlier report path in force.
void DBDatabaseDefinition::SetOwner(RDReportDocument* owner) {
  owner_ = owner;
  const std::string path = owner ? FileOfTables(*owner) : "";
  if (!path.empty()) SetReportPath(path);
}

QMDocBase* DBDatabaseDefinition::GetDocument() const {
  return owner_;
}

Kept<QMProxy> DBDatabaseDefinition::CreateProxy() {
  return createAutomationProxy(*this);
}

// The new database must not be null. Both reads end first, while the database they belong to is
// still in place. The old database gives up its listener, so what the caller does with it
// afterwards is not reported there. Its sessions are not logged off here: LoadFromStream, for one,
// passes the result to DBDefDestroy.
std::unique_ptr<DBOpenedDatabase> DBDatabaseDefinition::SetOpenedDatabase(
    std::unique_ptr<DBOpenedDatabase> database) {
  EndSubsetRead();
  EndRead();
  database->listener = std::exchange(database_->listener, nullptr);
  // The new database has not heard of the report's path, which is kept in the work for this
  // purpose.
  if (!work_->reportPath.empty()) DBDefSetDefaultLocation(*database, work_->reportPath);
  return std::exchange(database_, std::move(database));
}

DBReportOptions& DBDatabaseDefinition::options() {
  return database_->options;
}

const DBReportOptions& DBDatabaseDefinition::options() const {
  return database_->options;
}

void DBDatabaseDefinition::SetListener(DBChangeListener* listener) {
  database_->listener = listener;
}

DBChangeKind DBDatabaseDefinition::GetState() const {
  return database_->changeKind;
}

void DBDatabaseDefinition::SetState(DBChangeKind kind) {
  database_->changeKind = kind;
}

// The report's own read and the subset read each block the change.
ErrorCode DBDatabaseDefinition::requireNoRead() const {
  return IsReading() || HasSubsetRead() ? QMSetError(error::databaseAlreadyRead) : 0;
}

// ---- The stream

ErrorCode DBDatabaseDefinition::LoadFromReport(RDReportDocument& document) {
  if (!document.rootStorage) return QMSetError(error::notSupported);
  std::unique_ptr<QMTLVFile> stream;
  if (auto e = QMOpenStreamTLVFile(*document.rootStorage, kDatabaseStreamName, stream)) return e;
  return LoadFromStream(*stream);
}

ErrorCode DBDatabaseDefinition::SaveToReport(RDReportDocument& document) {
  if (!document.rootStorage) return QMSetError(error::notSupported);
  std::unique_ptr<QMTLVFile> stream;
  if (auto e = QMCreateStreamTLVFile(*document.rootStorage, kDatabaseStreamName, stream)) return e;
  if (auto e = SaveToStream(*stream)) return e;
  // Closing is a step of its own because it can fail too, and a destructor could not hand that
  // failure to the caller.
  return stream->Close();
}

// The stream is read into a separate database, which takes the place of the present one only after
// success. A failure on the way therefore leaves tables, listener and path untouched.
ErrorCode DBDatabaseDefinition::LoadFromStream(QMTLVFile& stream) {
  if (auto e = requireNoRead()) return e;
  // Collects the connections of the other reports under the same parent document for the reading
  // of the stream. This report is left out, since its own connection is about to be replaced.
  // Without an owner or a parent the list stays empty.
  std::vector<DBConnectionRecord*> around;
  if (RDReportDocument* main = owner_ ? owner_->GetParentDocument() : nullptr)
    forEachReport(*main, [&](RDReportDocument& each) {
      if (&each != owner_ && each.GetReportDefinition())
        around.push_back(
            &each.GetReportDefinition()->GetDatabaseDefinition().GetOpenedDatabase().Connection());
    });
  std::unique_ptr<DBOpenedDatabase> loaded;
  if (auto e = DBDefReadStream(stream, work_->reportPath, loaded, around))
    return QMSetError(error::databaseDefinitionNotCreated, e);
  std::unique_ptr<DBOpenedDatabase> replaced = SetOpenedDatabase(std::move(loaded));
  static_cast<void>(DBDefDestroy(replaced));  // A server that refuses the log-off does not undo the load.
  return 0;
}

// The connection goes through the choice of drivers before anything is written, so saving can
// change the open definition and not just the stream.
ErrorCode DBDatabaseDefinition::SaveToStream(QMTLVFile& stream) {
  DBPreferNewerDrivers(database_->Connection());
  return DBDefWriteStream(*database_, stream);
}

// A definition that reads through a document needs an owner with a report definition by now,
// because the callback uses both without a test. The callback lets columns count that only the
// text of an unused formula mentions. The fields are checked after the move has succeeded, and a
// failed move skips that check.
ErrorCode DBDatabaseDefinition::OnReportLoaded() {
  if (!database_->HasDocument()) return 0;
  const auto isNamed = [&](const DBColumnInfo& column) {
    return isNamedInFormula(*owner_->GetReportDefinition(), column);
  };
  if (auto e = DBMoveToChangedDictionary(*database_, isNamed)) return e;
  return database_->CheckDocumentFields();
}

// The path is kept as well as applied, because later loads and replaced databases need it again.
void DBDatabaseDefinition::SetReportPath(std::string_view path) {
  work_->reportPath = path;
  DBDefSetDefaultLocation(*database_, path);
}

std::vector<std::unique_ptr<QMObject>> DBDatabaseDefinition::DescribeTables() const {
  DBTableList list;
  GetTableLocations(list);
  std::vector<std::unique_ptr<QMObject>> entries;
  // The list is a local copy, so its nodes can be emptied into the entries without touching the
  // tables.
  for (DBTableList::Node& node : list.nodes)
    entries.push_back(std::make_unique<DBTableEntry>(std::move(*node.current)));
  return entries;
}

// One server table whose driver name contains either text is enough for a no. The name is put in
// lower case first, so its spelling does not matter, and tables that are not on a server never
// count. With a yes, the message stays as the caller passed it.
bool DBDatabaseDefinition::CanSaveInOlderFormat(std::string& message) const {
  const auto needsNewerFormat = [](const std::unique_ptr<DBTableRecord>& table) {
    const std::string driver = lowerName(table->driverName);
    return table->isServerTable &&
           (driver.find("soledb") != driver.npos || driver.find("sado") != driver.npos);
  };
  if (std::ranges::none_of(database_->Connection().Tables(), needsNewerFormat)) return true;
  message = resourceText(textId::notInVersion7);
  static_cast<void>(QMSetError(ErrorCode{textId::notInVersion7}));  // The text's id is also the error's code.
  return false;
}

}  // namespace vr

// Adding to the report what the user has picked, and removing it.
#include <algorithm>

#include "database/access/registry/first_failure.h"
#include "database/access/tables/choose_tables.h"
#include "database/definition/handle_services.h"
#include "database/dictionary/document.h"
#include "database/drivers/sql_driver.h"
#include "designer/database/explorer/servers.h"
#include "platform/system/names.h"

namespace vr {
namespace {

// Copies the texts, so the choice does not depend on the node afterwards. Only the node's own
// table name counts, while the rest may be inherited. The session is left for the caller to fill
// in.
DataExplorerChoice choiceOf(const ExplorerNode& node) {
  const std::string* const table = node.GetOwnProperty(ExplorerProperty::TableName);
  return {.kind = node.GetKind(),
          .tableName = table ? *table : "",
          .tableKind = node.tableKind,
          .driverName = node.GetPropertyText(ExplorerProperty::DriverName),
          .directory = node.GetPropertyText(ExplorerProperty::Directory),
          .server = node.GetPropertyText(ExplorerProperty::Server),
          .database = node.GetPropertyText(ExplorerProperty::Database),
          .userName = node.GetPropertyText(ExplorerProperty::UserName)};
}

ErrorCode addFileTable(DBOpenedDatabase& database, const DataExplorerChoice& choice) {
  return DBChooseTableForAlias(database, {.path = choice.directory, .tableName = choice.tableName});
}

ErrorCode addServerTable(DBOpenedDatabase& database, const DataExplorerChoice& choice) {
  return DBChooseTableEx(database,
                         {.session = choice.session, .location = choice.tableName, .kind = choice.tableKind});
}

// A report reads through one dictionary or query. Another one takes its place only when that has no tables.
ErrorCode addDocument(DBOpenedDatabase& database, const ExplorerNode& node) {
  const bool isFromBridge = node.GetKind() == ExplorerNodeKind::BridgeTable;
  // A DatabaseFile is refused as soon as there is a document, even one without tables. Only a
  // BridgeTable may follow a document with 0 tables.
  if (database.document && (!isFromBridge || database.document->GetTableCount() > 0))
    return QMSetError(error::notSupported);
  DBDatabaseChoice choice = {.kind = DBChoiceKind::Dictionary,
                             .path = node.GetPropertyText(ExplorerProperty::Directory)};
  if (isFromBridge) {
    if (!node.GetParent() || !node.GetData()) return QMSetError(error::notSupported);
    // The catalog and the table travel in one text with a line break between them: "Sales" and
    // "Orders" become "Sales\nOrders". The inherited connect text goes along as the entry.
    choice.path = node.GetParent()->GetName() + "\n" + node.GetName();
    choice.entry = node.GetData()->Text();
  }
  return DBRunDatabaseChoice(database, choice);
}

// Whether the node is what was picked, wherever else in the tree it stands.
bool leadsTo(const ExplorerNode& node, const DataExplorerChoice& choice) {
  // Compares the fields that choiceOf fills, and reads a missing table name as empty just as it
  // does. The session is left out, so a table is still recognized after a new log-on.
  const std::string* const table = node.GetOwnProperty(ExplorerProperty::TableName);
  return node.GetKind() == choice.kind && (table ? *table : std::string()) == choice.tableName &&
         node.tableKind == choice.tableKind &&
         equalNames(node.GetPropertyText(ExplorerProperty::DriverName), choice.driverName) &&
         node.GetPropertyText(ExplorerProperty::Directory) == choice.directory &&
         node.GetPropertyText(ExplorerProperty::Server) == choice.server &&
         node.GetPropertyText(ExplorerProperty::Database) == choice.database &&
         node.GetPropertyText(ExplorerProperty::UserName) == choice.userName;
}

}  // namespace

// One failure does not stop the nodes after it. The choice that remains is that of the last node,
// or an empty one if that node failed. The listener is told once, after the whole list, even when
// something failed.
ErrorCode DataExplorerSession::AddNodes(std::span<ExplorerNode* const> nodes) {
  FirstFailure failure;
  for (ExplorerNode* node : nodes) {
    const ErrorCode result = addNode(*node);
    if (result) choice_ = {};
    failure.Note(result);
  }
  if (!nodes.empty()) tellOfTables();
  return failure.Raise();
}

ErrorCode DataExplorerSession::addNode(ExplorerNode& node) {
  const bool isDocument =
      node.GetKind() == ExplorerNodeKind::DatabaseFile || node.GetKind() == ExplorerNodeKind::BridgeTable;
  // For these two kinds the node's kind decides, and its source type is not consulted.
  const ExplorerSourceType type = isDocument ? ExplorerSourceType::Document : node.GetSourceType();
  DBSessionHandle session = kNoSession;
  // Only a server source is logged on; for the others the choice keeps kNoSession.
  if (type == ExplorerSourceType::Server)
    if (auto e = LogOnNode(node, session)) return e;
  choice_ = choiceOf(node);  // A log-on may have told the user's name.
  choice_.session = session;
  // What a bridge has is also opened for a task that only chooses.
  const bool isOnlyChosen = task_.chooseOnly && node.GetKind() != ExplorerNodeKind::BridgeTable;
  // Success, with the choice noted but the report's database untouched.
  if (type == ExplorerSourceType::Unknown || isOnlyChosen) return 0;
  // For a server node or a group on a server, being logged on is enough. Elsewhere only a table
  // can be added.
  if (!isDocument && node.GetKind() != ExplorerNodeKind::Table)
    return type == ExplorerSourceType::Server ? ErrorCode{} : QMSetError(error::notSupported);

  DBOpenedDatabase& database = GetOpenedDatabase();
  if (isDocument) {
    if (auto e = addDocument(database, node)) return e;
    // A document has no alias; markAdded relies on the empty text to give its node none.
    added_.push_back({choice_, {}});
    return 0;
  }
  const auto& tables = database.Connection().Tables();
  // Counted beforehand because choosing may succeed without adding a table, which the comparison
  // below turns into an error.
  const size_t before = tables.size();
  if (auto e = type == ExplorerSourceType::Server ? addServerTable(database, choice_)
                                                  : addFileTable(database, choice_))
    return e;
  if (tables.size() == before) return QMSetError(error::tableNotOpened);
  database.changeKind = DBChangeKind::TableChosen;
  // The new table is the last one. Its name is kept as the alias by which removeTable finds it
  // again.
  added_.push_back({choice_, tables.back()->name});
  return 0;
}

// Tables are removed and servers logged off; nodes of other kinds, such as documents, are passed
// over.
ErrorCode DataExplorerSession::RemoveNodes(std::span<ExplorerNode* const> nodes) {
  FirstFailure failure;
  for (ExplorerNode* node : nodes) {
    if (node->GetKind() == ExplorerNodeKind::Table) failure.Note(removeTable(*node));
    // Another node of the same server may have come first.
    if (node->GetKind() == ExplorerNodeKind::Server && node->IsInUse()) failure.Note(LogOffServerNode(*node));
  }
  if (!nodes.empty()) tellOfTables();
  return failure.Raise();
}

// Finds the table by the alias that markAdded gave the node. A node without its own alias, or
// whose table is gone from the report, ends in an error.
ErrorCode DataExplorerSession::removeTable(const ExplorerNode& node) {
  const std::string* const alias = node.GetOwnProperty(ExplorerProperty::AliasName);
  DBOpenedDatabase& database = GetOpenedDatabase();
  DBTableRecord* const table = alias ? DBFindTableRecord(database.Connection(), *alias) : nullptr;
  if (!table) return QMSetError(error::databaseFileNotFound);
  // Copied before the deletion, after which the record must not be read any more.
  const std::string removed = table->name;
  if (auto e = DBDefDeleteTable(database, *table)) return e;
  std::erase_if(added_, [&](const AddedTable& added) { return added.alias == removed; });
  return 0;
}

// The nodes are marked before the listener is called, so it finds their state up to date. There
// may be no tree yet, and no listener.
void DataExplorerSession::tellOfTables() {
  if (root_) markAdded(*root_);
  if (task_.listener) task_.listener->OnTablesChanged(GetOpenedDatabase());
}

// Goes through the whole tree, as the same table can stand in several places, for instance below a
// favorite and below a current connection. If it was added twice, as A and B, the node bears the
// alias A; once A is removed, the next run gives it B and it stays marked.
void DataExplorerSession::markAdded(ExplorerNode& node) const {
  const auto added =
      std::ranges::find_if(added_, [&](const AddedTable& table) { return leadsTo(node, table.choice); });
  if (added != added_.end() && !added->alias.empty())
    node.SetProperty(ExplorerProperty::AliasName, added->alias);
  else if (node.added)
    node.RemoveProperty(ExplorerProperty::AliasName);
  // Set last, because the branch above needs the former value: it takes the alias only from a node
  // that was marked until now.
  node.added = added != added_.end();
  for (size_t child = 0; child < node.GetChildCount(); ++child) markAdded(node.GetChild(child));
}

}  // namespace vr

/*
 * Notes where the tables of a database lie, and moves the tables of a database by such notes.
 * Filling makes one entry from each table record, or a single one for the dictionary of a report
 * that is based on a document. Applying looks for a node whose stored entry fits the table and
 * gives the table what the node's current entry says. Server tables are matched by driver and
 * log-on, file tables by path and database file, and a dictionary by the location of the database.
 * Nodes that lack one of the two entries are passed over.
 */
#include "database/definition/table_list.h"

#include <algorithm>

#include "database/access/file_location.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/driver_names.h"
#include "database/access/registry/session.h"
#include "database/access/table_driver.h"
#include "database/definition/stored_document.h"
#include "framework/app/message.h"
#include "framework/objects/record_stream.h"
#include "platform/base/enum_size.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

using EntryKind = DBTableEntry::Kind;

DBTableEntry entryOfTable(const DBTableRecord& table) {
  DBTableEntry entry;
  entry.kind = table.isServerTable ? EntryKind::Server : EntryKind::File;
  entry.driverName = table.driverName;
  entry.location = table.GetFullPath();
  if (table.databaseFile) entry.container = table.databaseFile->path;
  if (!table.isServerTable) return entry;
  if (table.logOn) entry.logOn = *table.logOn;
  entry.connectBuffer = table.connectBuffer;
  return entry;
}

bool isOnServerOf(const DBTableRecord& table, const DBTableEntry& entry) {
  // logOn is tested before it is dereferenced, so a server table without a log-on matches no
  // entry.
  return table.isServerTable && table.logOn && DBDriverNamesMatch(table.driverName, entry.driverName) &&
         DBLeadsThere({*table.logOn, table.connectBuffer.get()}, {entry.logOn, entry.connectBuffer.get()},
                      DBLogOnMatch::User);
}

void takeServerOf(DBTableRecord& table, const DBTableEntry& entry) {
  // This test reads the driver and the connect buffer, so it must come before they are
  // overwritten. On the same server with the same user, the table keeps its log-on and only the
  // driver name, buffer and session change.
  if (!isOnServerOf(table, entry)) {
    table.logOn = DBServerLogOn{entry.logOn};
    DBForgetOldName(table);
  }
  table.driverName = entry.driverName;
  table.connectBuffer = entry.connectBuffer;
  table.session = kNoSession;
}

// Several entries of the list may stand for the table's server. The one with the table's location decides, or
// else the first that moved to another server.
void moveServerTable(DBTableRecord& table, const DBTableList& list) {
  const DBTableList::Node* chosen = nullptr;
  for (const DBTableList::Node& node : list.nodes) {
    if (!node.stored || !node.current || node.stored->kind != EntryKind::Server ||
        node.current->kind != EntryKind::Server || !isOnServerOf(table, *node.stored))
      continue;
    // An entry with the table's own location outranks an earlier choice. Say the first node moves
    // table B from server S1 to S2, and the second moves table A from S1 to S3: table A goes to
    // S3, although the first node had been chosen before.
    if (node.stored->location == table.location) {
      if (table.location != node.current->location) DBForgetOldName(table);
      table.location = node.current->location;
      chosen = &node;
      break;
    }
    // From such a node the table takes only the server; its location stays.
    if (!chosen && !isOnServerOf(table, *node.current)) chosen = &node;
  }
  // takeServerOf drops the session, so it is not called when only the location has changed. The
  // buffers are compared as pointers: another buffer with the same text counts as a change.
  if (chosen && (!isOnServerOf(table, *chosen->current) ||
                 chosen->current->connectBuffer != chosen->stored->connectBuffer))
    takeServerOf(table, *chosen->current);
}

void moveFileTable(DBTableRecord& table, const DBTableList& list) {
  const DBTableEntry own = entryOfTable(table);
  for (const DBTableList::Node& node : list.nodes) {
    if (!node.stored || !node.current || node.stored->kind != EntryKind::File ||
        node.current->kind != EntryKind::File || !sameStoredPath(node.stored->location, own.location) ||
        !sameStoredPath(node.stored->container, own.container))
      continue;
    // The comparison is with the full path as it was on entry, and an unchanged path is not set
    // again.
    if (node.current->location != own.location) table.SetFullPath(node.current->location);
    if (table.databaseFile) table.databaseFile->path = node.current->container;
    // The first match ends the search. With nodes for X to Y and Y to Z, a table at X stops at Y.
    return;
  }
}

void replaceDictionary(DBOpenedDatabase& database, const DBTableList::Node& node) {
  if (!node.stored || !node.current || node.stored->kind != EntryKind::Dictionary ||
      node.current->kind != EntryKind::Dictionary)
    return;
  const std::string &before = node.stored->container, &now = node.current->container;
  // A database that does not lie where the stored entry says is left alone, and no message
  // appears.
  if (sameStoredPath(before, now) || !sameStoredPath(database.location, before)) return;
  database.location = now;
  database.secondaryLocation.clear();  // It would lead back to the old one.
  QMMessageBoxIds(textId::propagateSetLocation, textId::subreportDictionaryChanged,
                  MB_OK | MB_ICONEXCLAMATION);
}

}  // namespace

std::string_view DBTableEntry::GetKindText() const {
  constexpr std::string_view kTexts[] = {"DICT", "FILE", "SQL"};
  // The texts stand in the order of the enumeration. A new kind without a text does not compile.
  static_assert(std::size(kTexts) == enumSize<decltype(kind)>());
  return kTexts[size_t(kind)];
}

ErrorCode DBTableEntry::SaveTSLV(QMTSLVStream& stream) {
  std::vector<std::string> texts = {std::string(GetKindText()), driverName};
  if (kind == Kind::Server) {
    const bool namesOlap = driverName.find(resourceText(textId::olapServer)) != driverName.npos;
    // A server table is written as 8 texts, the other kinds as 4. A connect text that is left out
    // is written as an empty one, so the number of texts stays the same.
    texts.insert(texts.end(), {logOn.serverType, logOn.serverName, logOn.database, location, logOn.userId,
                               connectBuffer && !namesOlap ? DBWithoutPassword(connectBuffer->Text()) : ""});
  } else {
    texts.insert(texts.end(), {location, container});
  }
  for (const std::string& text : texts)
    if (auto e = stream.WriteStringOrNull(&text)) return e;
  return 0;
}

DBTableList::Node* DBTableList::Find(uint16_t index) {
  const auto found = std::ranges::find(nodes, index, &Node::index);
  return found == nodes.end() ? nullptr : &*found;
}

DBTableList::Node& DBTableList::NodeOf(uint16_t index) {
  Node* known = Find(index);
  // Appending may move the nodes, so references from earlier calls do not outlast this one.
  return known ? *known : nodes.emplace_back(Node{index});
}

void DBTableList::KeepCurrentAsStored() {
  // A node without a current entry loses its stored one too.
  for (Node& node : nodes) node.stored = node.current;
}

// Stored entries are not touched. Filling, KeepCurrentAsStored and filling again after a change
// therefore give both sides of the change.
void DBDefFillTableList(const DBOpenedDatabase& database, DBTableList& list) {
  if (DBIsBasedOnDocument(database)) {
    DBTableEntry& entry = list.NodeOf(0).current.emplace();
    entry.kind = EntryKind::Dictionary;
    entry.container = database.location;
    return;
  }
  for (uint16_t index = 0; const auto& table : database.Connection().Tables())
    list.NodeOf(index++).current = entryOfTable(*table);
}

void DBDefApplyTableList(DBOpenedDatabase& database, const DBTableList& list) {
  for (const auto& table : database.Connection().Tables()) {
    if (table->isServerTable)
      moveServerTable(*table, list);
    else
      moveFileTable(*table, list);
  }
  if (DBIsBasedOnDocument(database))
    for (const DBTableList::Node& node : list.nodes) replaceDictionary(database, node);
}

}  // namespace vr

/*
 * Opens data files and puts their tables, with the links between them, into a dictionary's view. A
 * file is first opened into the catalog's list of physical tables; each source then becomes a
 * stored table under a free name, or is withdrawn if the user gives none. Links come last, since
 * addLink looks up both ends among the tables that the view already has.
 */
#include "designer/fields/dictionary_tables.h"

#include "database/access/opened_tables.h"
#include "database/dictionary/catalog.h"
#include "database/dictionary/link.h"
#include "database/dictionary/table.h"
#include "designer/fields/text_prompt.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "platform/window/message_watch.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr size_t kLongestName = 254;

// Gives the table a free name that formulas can say. False: the user gave up.
bool giveFreeName(CWnd* parent, const DictView& view, DictStoredTable& table) {
  std::string name = DBProposeTableName(table.GetName(), {}, {});
  // Each answer is tested again, so a second name that is taken brings the prompt back.
  while (view.FindTableByName(name)) {
    auto other = askForText(parent, textId::tableNameCaption, textId::tableNameUsed, name, kLongestName);
    if (!other) return false;
    name = *std::move(other);
  }
  table.SetName(name);
  return true;
}

DictStoredTable* tableOf(const DictView& view, const DBTableSource* source) {
  for (size_t i = 0; i < view.GetOwnTableCount(); ++i)
    if (view.GetOwnTable(i).GetPhysicalTable() == source) return &view.GetOwnTable(i);
  return nullptr;
}

// A link to a table that was left out, or on a field that is missing, is left out too.
void addLink(DictView& view, const DBFileLinkRecord& link) {
  DictStoredTable *from = tableOf(view, link.fromTable), *to = tableOf(view, link.toTable);
  // The null tests come first: link.toTable is read only once its table is known to be in the
  // view.
  if (!from || !to || link.toIndex >= link.toTable->GetIndexCount()) return;
  DictLinkDescription made = {.from = from,
                              .to = to,
                              .toIndexes = {&link.toTable->GetIndex(link.toIndex)},
                              .lookupType = link.lookupType,
                              .partialMatch = link.partialMatch,
                              .joinType = link.joinType};
  for (const uint16_t number : link.fromFieldNumbers) {
    DictStoredField* field = number < link.fromTable->GetFieldCount()
                                 ? from->FindFieldByPhysicalField(link.fromTable->GetField(number))
                                 : nullptr;
    // One unknown field drops the whole link, as a link on the remaining fields would match other
    // records. In a table of five fields, number 5 is already out of range.
    if (!field) return;
    made.fromFields.push_back(field);
  }
  view.AsDocument().AddLink(made);
}

// Some failures are told where they happen, and only while the database options allow it.
void tellOfFailure(CWnd* parent, ErrorCode failure, const MessageWatch& watch) {
  std::string reason;
  static_cast<void>(QMMakeCurrentError(failure).GetDescribedMessage(reason));
  // Cancelling needs no message, and a failure that was already shown is not told twice.
  if (!QMIsUserCancelled(failure) && !watch.HasShownAny())
    applicationMessageBox(reason, MB_ICONEXCLAMATION, parent);
}

}  // namespace

bool canAddTablesTo(const DictStoredCatalog& catalog, DictView& view) {
  return catalog.IsMasterView(view.AsDocument());
}

bool addTablesFromFile(CWnd* parent, DictStoredCatalog& catalog, DictView& view,
                       const DBDataFileRequest& request) {
  DBTableSourceList& sources = catalog.GetPhysicalTables();
  DBAddedSources added;
  // Starts before the file is opened, so that it covers the messages shown while opening.
  const MessageWatch watch;
  const ErrorCode failure = sources.DBPromptAndOpenDataFile(request, added);
  if (failure) {
    // A failure can come after some sources were added; these leave the catalog again.
    for (const DBTableSource* source : added.tables) sources.Remove(*source);
    tellOfFailure(parent, failure, watch);
  }
  if (failure || added.tables.empty()) return false;

  addSourcesToView(parent, catalog, view, std::move(added));
  return true;
}

void addSourcesToView(CWnd* parent, DictStoredCatalog& catalog, DictView& view, DBAddedSources added) {
  for (DBTableSource* source : added.tables) {
    auto table = DictStoredTable::CreateFromSource(catalog, view.AsDocument(), *source);
    if (giveFreeName(parent, view, *table)) {
      view.AddTable(std::move(table));
    } else {
      // The stored table was made from the source, so it goes before the source is removed.
      table.reset();
      std::erase_if(added.links,
                    [&](auto& link) { return link.fromTable == source || link.toTable == source; });
      catalog.GetPhysicalTables().Remove(*source);
    }
  }
  for (const DBFileLinkRecord& link : added.links) addLink(view, link);
}

}  // namespace vr

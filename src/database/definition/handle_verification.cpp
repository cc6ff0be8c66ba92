// The commands that end in verifying the database.
#include <optional>

#include "database/access/file_location.h"
#include "database/access/tables/choose_tables.h"
#include "database/access/tables/verify.h"
#include "database/definition/document_location.h"
#include "database/definition/handle_services.h"
#include "database/definition/stored_document.h"
#include "database/definition/table_list.h"
#include "database/dictionary/document.h"
#include "database/documents/document_fields.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "platform/window/wait_cursor.h"
#include "text_ids.h"

namespace vr {
namespace {

ErrorCode verifyDocument(DBOpenedDatabase& database) {
  const CWaitCursor waiting;
  if (auto e = database.RemapDocumentFields()) return e;
  database.infoFieldRefs.clear();  // The document's own fields have taken their places.
  return DBRecheckQueryFile(database);
}

void tellOfLostFields(const DBOpenedDatabase& database) {
  const std::vector<DBFieldHandle> lost = DBFindLostFields(database);
  if (!lost.empty() && database.options.morePrintEngineErrorMessages) DBTellOfMissingFields(database, lost);
}

ErrorCode relocateDocument(DBOpenedDatabase& database, DatabaseLocationRequest& request) {
  std::string path = database.location;
  if (auto e = GetDatabaseDialogs().ChooseDocumentLocation(request.owner, path)) return e;
  if (path.empty()) return QMSetError(error::userCancelled);
  // A file that was missing may be back in its place. Of a dictionary the user may want another view.
  const bool isInPlace = database.HasDocument() && sameStoredPath(path, database.location);
  if (isInPlace && (database.document->AsQuery() || DBNamesCatalogEntry(database))) return 0;
  // The report's fields are still those of this catalog, until they have been mapped.
  const std::shared_ptr<DictCatalog> former = database.catalog;
  const DictDocument* present = database.document;
  DBTableList changes;
  DBDefFillTableList(database, changes);
  changes.KeepCurrentAsStored();
  const DBViewChoice view{.asks = true, .owner = request.owner, .keepsPresent = isInPlace};
  if (auto e = DBAttachDocumentFile(database, path, {}, view)) return e;
  if (database.document == present) return 0;
  DBDefFillTableList(database, changes);
  if (request.locationChanges) *request.locationChanges = std::move(changes);
  request.changed = true;
  tellOfLostFields(database);
  return verifyDocument(database);
}

}  // namespace

ErrorCode DBDefSetLocationAndVerify(DBOpenedDatabase& database, DatabaseLocationRequest& request) {
  request.operation = DatabaseLocationRequest::Operation::SetLocation;
  request.changed = false;
  if (DBIsBasedOnDocument(database)) return relocateDocument(database, request);
  if (auto e = DBDefRunLocationDialog(database, request)) return e;
  return request.changed ? DBDefVerify(database) : ErrorCode{};
}

ErrorCode DBDefVerify(DBOpenedDatabase& database, const DBVerifyManner& manner) {
  if (database.HasDocument()) {
    if (auto e = verifyDocument(database)) return e;
    if (!manner.silently)
      QMMessageBoxIds(textId::verifyDatabase, textId::databaseUpToDate, MB_OK | MB_ICONEXCLAMATION);
    return 0;
  }
  if (!database.infoFieldRefs.empty()) return QMSetError(error::databaseFileNotFound);
  std::optional<CWaitCursor> waiting;
  if (!manner.silently) waiting.emplace();
  bool changed = false;
  const ErrorCode result = DBVerifyDatabase(database,
                                            {.showMessages = !manner.withoutAsking,
                                             .quiet = manner.silently,
                                             .mayLoseColumns = manner.mayLoseColumns},
                                            changed);
  if (manner.changed && changed) *manner.changed = true;
  return result;
}

}  // namespace vr

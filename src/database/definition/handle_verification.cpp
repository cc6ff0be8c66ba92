// The commands that end in verifying the database.
#include <optional>

#include "database/access/tables/choose_tables.h"
#include "database/access/tables/verify.h"
#include "database/definition/document_location.h"
#include "database/definition/handle_services.h"
#include "database/definition/stored_document.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "platform/window/wait_cursor.h"
#include "text_ids.h"

namespace vr {
namespace {

ErrorCode verifyDocument(DBOpenedDatabase& database) {
  const CWaitCursor waiting;
  // If this fails, the references below are kept. They may be cleared only once the fields have
  // been mapped.
  if (auto e = database.RemapDocumentFields()) return e;
  database.infoFieldRefs.clear();  // The document's own fields have taken their places.
  return DBRecheckQueryFile(database);
}

}  // namespace

ErrorCode DBDefSetLocationAndVerify(DBOpenedDatabase& database, DatabaseLocationRequest& request) {
  request.operation = DatabaseLocationRequest::Operation::SetLocation;
  request.changed = false;
  // This way verifies by itself, so DBDefVerify is not called for it here. The dialog of tables
  // does not verify, hence the call below when something has changed.
  if (DBIsBasedOnDocument(database)) return DBDefRunDocumentLocation(database, request);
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
  // References that are still waiting although there is no document belong to a dictionary that
  // could not be opened. Verifying tables would not help them.
  if (!database.infoFieldRefs.empty()) return QMSetError(error::databaseFileNotFound);
  // It is optional so that a silent run has no wait cursor. Otherwise the cursor lasts until the
  // return.
  std::optional<CWaitCursor> waiting;
  if (!manner.silently) waiting.emplace();
  bool changed = false;
  const ErrorCode result = DBVerifyDatabase(database,
                                            {.showMessages = !manner.withoutAsking,
                                             .quiet = manner.silently,
                                             .mayLoseColumns = manner.mayLoseColumns},
                                            changed);
  // It is only ever set to true here, so the caller has to start it at false.
  if (manner.changed && changed) *manner.changed = true;
  return result;
}

}  // namespace vr

/*
 * Exchanges the document that a database reads through for that of another file, either for a
 * program or after the user has chosen. Both ways first note what the database has, then attach
 * the new file and look for fields in use that its document lacks. The change then stands and is
 * verified silently, or what was noted is put back. The note has to come first, because attaching
 * changes the same members.
 */
#include "database/definition/document_location.h"

#include "database/access/file_location.h"
#include "database/access/tables/choose_tables.h"
#include "database/definition/handle_services.h"
#include "database/definition/stored_document.h"
#include "database/definition/table_list.h"
#include "database/dictionary/document.h"
#include "database/documents/document_fields.h"
#include "database/documents/field_ref.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"

namespace vr {
namespace {

// What a database reads through, so that it can have that again.
class FormerDocument {
 public:
  explicit FormerDocument(DBOpenedDatabase& database)
      : database_(database),
        catalog_(database.catalog),
        document_(database.document),
        documentId_(database.documentId),
        location_(database.location),
        secondaryLocation_(database.secondaryLocation),
        options_(database.options) {}
  FormerDocument(const FormerDocument&) = delete;

  // The destructor puts nothing back, so whoever gives up the change has to call this before
  // returning.
  void Restore() const {
    database_.document = document_;
    database_.catalog = catalog_;
    database_.documentId = documentId_;
    database_.location = location_;
    database_.secondaryLocation = secondaryLocation_;
    database_.options = options_;
  }

 private:
  DBOpenedDatabase& database_;
  const std::shared_ptr<DictCatalog> catalog_;  // It owns the report's fields until they have been mapped.
  DictDocument* const document_;
  const uint32_t documentId_;
  const std::string location_, secondaryLocation_;
  const DBReportOptions options_;
};

// The handles of fields in use that the document lacks. One that was only looked at, as in a list of all
// fields, has a handle too.
std::vector<DBFieldHandle> findLostFields(const DBOpenedDatabase& database) {
  std::vector<DBFieldHandle> lost = DBFindMissingFields(database);
  // A handle with no uses but one hold stays in the list. Only where both counts are 0 is it left
  // out.
  std::erase_if(lost, [&](DBFieldHandle handle) {
    const DBFieldChain::Counts counts = database.fields.CountsOf(handle);
    return counts.uses + counts.holds == 0;
  });
  return lost;
}

}  // namespace

ErrorCode DBDefSetDocumentLocation(DBOpenedDatabase& database, const std::string& path) {
  const FormerDocument former(database);
  if (auto e = DBAttachDocumentFile(database, path)) return e;
  if (const std::vector<DBFieldHandle> lost = findLostFields(database); !lost.empty()) {
    if (!database.options.morePrintEngineErrorMessages || !hasDisplay()) {
      const std::string name = database.fields.ObjectOf(lost.front())->Describe().fullName;
      former.Restore();
      return QMSetError(error::dictionaryFieldNotFound, 0, name);
    }
    // The answer is not looked at: here the user is told of the loss but cannot refuse it, unlike
    // in DBDefRunDocumentLocation.
    DBTellOfMissingFields(database, lost);
  }
  return DBDefVerify(database, {.silently = true});
}

ErrorCode DBDefRunDocumentLocation(DBOpenedDatabase& database, DatabaseLocationRequest& request) {
  std::string path = database.location;
  if (auto e = GetDatabaseDialogs().ChooseDocumentLocation(request.owner, path)) return e;
  // The dialog starts from the present location. An empty path counts as cancelling.
  if (path.empty()) return QMSetError(error::userCancelled);
  // A file that was missing may be back in its place. Of a dictionary the user may want another view.
  const bool isInPlace = database.HasDocument() && sameStoredPath(path, database.location);
  if (isInPlace && (database.document->AsQuery() || DBNamesCatalogEntry(database))) return 0;
  const FormerDocument former(database);
  // Is compared after the attaching. If the database still has this document, there is nothing to
  // verify, and the request is not marked as changed.
  const DictDocument* present = database.document;
  DBTableList changes;
  DBDefFillTableList(database, changes);
  // The list is filled twice. The places found now become the stored ones, and the second filling,
  // after the attaching, sets the new ones against them.
  changes.KeepCurrentAsStored();
  const DBViewChoice view{.asks = true, .owner = request.owner, .keepsPresent = isInPlace};
  if (auto e = DBAttachDocumentFile(database, path, {}, view)) return e;
  if (database.document == present) return 0;
  const std::vector<DBFieldHandle> lost = findLostFields(database);
  // Without the option for such messages the fields are lost without a question, and the change
  // goes on.
  if (!lost.empty() && database.options.morePrintEngineErrorMessages &&
      !DBTellOfMissingFields(database, lost, MB_OKCANCEL)) {
    former.Restore();
    return QMSetError(error::userCancelled);
  }
  DBDefFillTableList(database, changes);
  if (request.locationChanges) *request.locationChanges = std::move(changes);
  // Is set before the verification, so the request counts as changed even if that fails.
  request.changed = true;
  return DBDefVerify(database, {.silently = true});
}

}  // namespace vr

#include "database/definition/document_location.h"

#include "database/access/tables/choose_tables.h"
#include "database/definition/handle_services.h"
#include "database/documents/document_fields.h"
#include "database/documents/field_ref.h"
#include "platform/window/application.h"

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

}  // namespace

std::vector<DBFieldHandle> DBFindLostFields(const DBOpenedDatabase& database) {
  std::vector<DBFieldHandle> lost = DBFindMissingFields(database);
  std::erase_if(lost, [&](DBFieldHandle handle) {
    const DBFieldChain::Counts counts = database.fields.CountsOf(handle);
    return counts.uses + counts.holds == 0;
  });
  return lost;
}

ErrorCode DBDefSetDocumentLocation(DBOpenedDatabase& database, const std::string& path) {
  const FormerDocument former(database);
  if (auto e = DBAttachDocumentFile(database, path)) return e;
  if (const std::vector<DBFieldHandle> lost = DBFindLostFields(database); !lost.empty()) {
    if (!database.options.morePrintEngineErrorMessages || !hasDisplay()) {
      const std::string name = database.fields.ObjectOf(lost.front())->Describe().fullName;
      former.Restore();
      return QMSetError(error::dictionaryFieldNotFound, 0, name);
    }
    DBTellOfMissingFields(database, lost);
  }
  return DBDefVerify(database, {.silently = true});
}

}  // namespace vr

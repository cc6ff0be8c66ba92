// What a report stores of its dictionary or query, and how it opens that again
// (definition/stored_document.h).
//
// The catalog is stored as its records, in imploded pieces, with what its views show. A query goes without
// the rows of its last run: a report that is to keep records has them in its own saved data.
#include <algorithm>

#include "database/access/file_location.h"
#include "database/definition/stored_document.h"
#include "database/dictionary/catalog.h"
#include "database/dictionary/records.h"
#include "database/documents/document_fields.h"
#include "database/documents/field_ref.h"
#include "database/sources/server_source.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/compressed_records.h"
#include "framework/files/memory_file.h"
#include "platform/window/application.h"

namespace vr {
namespace {

// A piece is kept without a tag, and gets this one while it is in a stream.
constexpr uint16_t kPieceTag = 1;
constexpr uint64_t kMostExpandedBytes = uint64_t(1) << 28;  // A forged report cannot fill the memory.

// Marks all that the catalog's views show as in use, for as long as it is saved. Also:
// SetDictionaryEmbedding.
class EmbeddingMarks {
 public:
  explicit EmbeddingMarks(DictStoredCatalog& catalog) : catalog_(catalog) { set(true); }
  EmbeddingMarks(const EmbeddingMarks&) = delete;
  ~EmbeddingMarks() { set(false); }

 private:
  void set(bool marked) {
    catalog_.saveUsedOnly = marked;
    for (size_t i = 0; i < catalog_.GetViewCount(); ++i) catalog_.GetView(i).SetFieldMode(marked);
  }
  DictStoredCatalog& catalog_;
};

ErrorCode compressInto(std::vector<std::string>& pieces, std::string bytes) {
  QMMemFile source(std::move(bytes));
  QMTLVDiskFile records(std::make_unique<QMMemFile>());
  if (auto e = CompressToRecords(records, kPieceTag, source)) return e;
  uint64_t position = 0;
  if (auto e = records.Seek(0, CFile::begin, position)) return e;
  for (uint16_t tag = 0, next = 0;;) {
    if (auto e = peekTag(records, next)) return e;
    if (next == 0) return 0;
    if (auto e = records.ReadRecord(tag, pieces.emplace_back())) return e;
  }
}

ErrorCode storeCatalog(DictStoredCatalog& catalog, std::string& bytes) {
  auto memory = std::make_unique<QMMemFile>();
  QMMemFile& written = *memory;
  QMTLVDiskFile records(std::move(memory));
  const EmbeddingMarks marks(catalog);
  if (auto e = catalog.SaveToStream(records, /*withData=*/false)) return e;
  bytes = written.Detach();
  return 0;
}

ErrorCode embedCatalog(DictStoredCatalog& catalog, std::vector<std::string>& pieces) {
  std::string bytes;
  if (auto e = storeCatalog(catalog, bytes)) return e;
  return compressInto(pieces, std::move(bytes));
}

// Passwords and sessions are not stored.
void takeLogOns(const DBTableSourceList& known, DBTableSourceList& tables) {
  for (size_t i = 0; i < tables.GetCount(); ++i) {
    auto* table = dynamic_cast<DBServerTableSource*>(&tables.GetAt(i));
    const auto* same =
        table ? dynamic_cast<const DBServerTableSource*>(known.FindTableByID(table->GetID())) : nullptr;
    if (!same) continue;
    table->SetLogOn(same->GetLogOn());
    table->RefreshSession(same->GetSession());
  }
}

// The document's fields that the report uses, in their order.
ErrorCode listUsedFields(const DBOpenedDatabase& database, DBStoredDocument& stored) {
  std::vector<const DictField*> used;
  for (const DBFieldHandle handle : database.fields.Handles())
    if (const DBQueryObjectRef* reference = database.fields.ObjectOf(handle))
      used.push_back(reference->GetTarget());
  for (size_t t = 0; t < database.document->GetTableCount(); ++t) {
    DictTable& table = database.document->GetTable(t);
    if (!table.Open()) return QMSetError(error::dictionaryIntegrityError);
    stored.fieldCount += table.GetFieldCount();
    for (size_t i = 0; i < table.GetFieldCount(); ++i)
      if (std::ranges::count(used, &table.GetField(i)))
        stored.usedFields.push_back(DBMakeInfoFieldRef(table.GetField(i)));
    table.Close();
  }
  return 0;
}

void attach(DBOpenedDatabase& database, std::shared_ptr<DictCatalog> catalog, DictDocument& document) {
  QMThrowError(database.SetDocument(&document));
  database.catalog = std::move(catalog);
}

// The document that the report has used. Null when there is none.
DictDocument* findDocument(const DictCatalog& catalog, uint32_t id) {
  DictView* view = static_cast<const DictStoredCatalog&>(catalog).FindViewById(id);
  return view ? &view->AsDocument() : nullptr;
}

// The handles of the report's fields that the changed document no longer has.
std::vector<DBFieldHandle> findMissingFields(const DBOpenedDatabase& database, DictDocument& changed) {
  std::vector<DBFieldHandle> missing = database.fields.Handles();
  std::erase_if(missing, [&](DBFieldHandle handle) {
    const DictField* field = DBDocumentFieldOf(database, handle);
    return !field || changed.FindFieldOfFormerVersion(*field);
  });
  return missing;
}

// Refuses to go on without a field that the report uses or holds, since nobody would notice that it is gone.
// A field without a use or a hold only offers its values for a parameter, and the report prints without them.
ErrorCode checkPrintsWithout(const DBOpenedDatabase& database, std::span<const DBFieldHandle> missing) {
  for (const DBFieldHandle handle : missing)
    if (const DBFieldChain::Counts counts = database.fields.CountsOf(handle); counts.uses + counts.holds > 0)
      return QMSetError(error::dictionaryFieldNotFound, 0,
                        DBDocumentFieldOf(database, handle)->GetQualifiedName());
  return 0;
}

// Tells the listener of all fields, with or without a handle: formulas that nobody uses may name them too.
void tellOfRenamedFields(DBChangeListener& listener, DictDocument& former, DictDocument& changed) {
  constexpr DBFieldHandle kWithoutHandle = ~kNoFieldHandle;
  DBFindShownField(former, [&](const DictField& field) {
    const DictField* match = changed.FindFieldOfFormerVersion(field);
    if (!match || match->GetQualifiedName() == field.GetQualifiedName()) return false;
    const DBColumnInfo before = DBDescribeDocumentField(field), now = DBDescribeDocumentField(*match);
    listener.OnColumnChanged(kWithoutHandle, &before, &now);
    return false;  // The search goes on, so that all fields are looked at.
  });
}

}  // namespace

ErrorCode DBDescribeStoredDocument(const DBOpenedDatabase& database, DBStoredDocument& stored) {
  auto* catalog = dynamic_cast<DictStoredCatalog*>(&database.document->GetCatalog());
  stored = {};
  if (!catalog) return QMSetError(error::dictionaryIntegrityError);
  stored.path = catalog->GetLocation().GetFullPath();
  if (auto e = listUsedFields(database, stored)) return e;
  for (const DBTableSource* table : database.document->CollectTables())
    if (table->IsServerSource()) stored.tableLogOns.push_back(table->GetLogOnInfo());
  const ErrorCode result = guarded([&] { return embedCatalog(*catalog, stored.embeddedQuery); });
  return result ? QMSetError(error::dictionaryIntegrityError, result) : result;
}

bool DBNamesCatalogEntry(const DBOpenedDatabase& database) {
  const auto fileName = [](const std::string& path) {
    return lowerText(DBFileLocation::FromPath(path).fileName);
  };
  return !database.secondaryLocation.empty() &&
         fileName(database.secondaryLocation) != fileName(database.location);
}

ErrorCode DBOpenStoredDocument(DBOpenedDatabase& database, const std::string& path,
                               const std::string& openText) {
  std::shared_ptr<DictCatalog> catalog;
  if (auto e = DictCatalog::OpenFile(path, openText, catalog)) return e;
  DictDocument* document = findDocument(*catalog, database.documentId);
  if (!document) document = catalog->GetDocument();
  // The first view of a dictionary can stand in for one that is gone, but no query for another one.
  if (!document || (document->AsQuery() && document->GetID() != database.documentId))
    return QMSetError(error::dictionaryIntegrityError);
  if (DictQueryDocument* query = document->AsQuery()) {
    query->rememberedFields = database.infoFieldRefs;
    const ErrorCode result = query->Run(/*readRows=*/false);
    query->rememberedFields.clear();
    if (result) return QMSetError(error::serverNotOpened, result);
  }
  return guarded([&] { attach(database, std::move(catalog), *document); });
}

ErrorCode DBOpenEmbeddedQuery(DBOpenedDatabase& database, const std::string& path,
                              std::span<const std::string> pieces) {
  const auto open = [&]() -> ErrorCode {
    QMTLVDiskFile records(std::make_unique<QMMemFile>());
    for (const std::string& piece : pieces)
      if (auto e = records.WriteRecord(kPieceTag, piece)) return e;
    uint64_t position = 0;
    if (auto e = records.Seek(0, CFile::begin, position)) return e;
    QMMemFile expanded;
    if (auto e = DecompressRecordsToFile(records, kPieceTag, expanded, {.mostBytes = kMostExpandedBytes}))
      return e;

    std::shared_ptr<DictCatalog> catalog;
    QMTLVDiskFile stored(std::make_unique<QMMemFile>(expanded.Detach()));
    if (auto e = DictStoredCatalog::Create(stored, path, DictSharing::OpenAnew, catalog)) return e;
    DictDocument* document = findDocument(*catalog, database.documentId);
    if (!document) document = catalog->GetDocument();
    if (!document) return QMSetError(error::dictionaryIntegrityError);
    attach(database, std::move(catalog), *document);
    return 0;
  };
  const ErrorCode result = guarded(open);
  return result ? QMSetError(error::dictionaryIntegrityError, result) : result;
}

ErrorCode DBReadBesideOthers(DBOpenedDatabase& database) {
  if (!database.HasDocument() || database.document->AsQuery() ||
      !std::ranges::any_of(database.document->CollectTables(), &DBTableSource::IsOpen))
    return 0;
  auto& shared = static_cast<DictStoredCatalog&>(database.document->GetCatalog());
  std::string bytes;
  if (auto e = guarded([&] { return storeCatalog(shared, bytes); })) return e;
  std::shared_ptr<DictCatalog> own;
  QMTLVDiskFile stored(std::make_unique<QMMemFile>(std::move(bytes)));
  if (auto e = DictStoredCatalog::Create(stored, shared.GetLocation().GetFullPath(), DictSharing::OpenAnew, own))
    return e;
  DictDocument* document = findDocument(*own, database.document->GetID());
  if (!document) return QMSetError(error::dictionaryIntegrityError);
  takeLogOns(shared.GetPhysicalTables(), own->GetPhysicalTables());
  database.document = document;
  database.catalog = std::move(own);
  return 0;
}

void DBNoteChangedDictionary(DBOpenedDatabase& database, const std::shared_ptr<DictCatalog>& changed) {
  const auto* former = dynamic_cast<const DictView*>(database.document);
  DictView* named = static_cast<const DictStoredCatalog&>(*changed).FindViewByName(former->GetName());
  DictDocument* view = named ? &named->AsDocument() : findDocument(*changed, database.documentId);
  if (view) static_cast<DictStoredCatalog&>(*database.catalog).changedView = {changed, view};
}

ErrorCode DBMoveToChangedDictionary(DBOpenedDatabase& database,
                                    const std::function<bool(const DBColumnInfo&)>& isNamedInFormula) {
  // The former catalog stays until the end: the handles stand for its fields until they have been mapped.
  const auto former = std::dynamic_pointer_cast<DictStoredCatalog>(database.catalog);
  const std::shared_ptr<DictDocument> changed =
      former ? std::exchange(former->changedView, nullptr) : nullptr;
  if (!changed) return 0;
  const std::vector<DBFieldHandle> missing = findMissingFields(database, *changed);
  // Formulas keep the name of a lost field, and would read the column that has it now.
  const DictField* replaced = DBFindShownField(*database.document, [&](const DictField& field) {
    const std::string name = field.GetQualifiedName();
    if (!changed->FindFieldByQualifiedName(name) || changed->FindFieldOfFormerVersion(field)) return false;
    const auto isField = [&](DBFieldHandle handle) {
      return DBDocumentFieldOf(database, handle) == &field;
    };
    return std::ranges::any_of(missing, isField) || isNamedInFormula(DBDescribeDocumentField(field));
  });
  if (replaced) return QMSetError(error::dictionaryFieldNotFound, 0, replaced->GetQualifiedName());
  if (!database.options.morePrintEngineErrorMessages || !hasDisplay()) {
    if (auto e = checkPrintsWithout(database, missing)) return e;
  } else if (!missing.empty()) {
    DBTellOfMissingFields(database, missing);
  }
  if (database.listener) tellOfRenamedFields(*database.listener, *database.document, *changed);
  // `changed` keeps its catalog alive too (DBNoteChangedDictionary).
  database.catalog = std::shared_ptr<DictCatalog>(changed, &changed->GetCatalog());
  database.document = changed.get();
  database.documentId = changed->GetID();
  return DBRemapDocumentFields(database, [&](const DBQueryObjectRef& reference) {
    const DictField* field = reference.GetTarget();
    return field ? changed->FindFieldOfFormerVersion(*field) : DBFindReplacementField(*changed, reference);
  });
}

}  // namespace vr

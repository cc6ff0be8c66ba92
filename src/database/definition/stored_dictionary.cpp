// The records of a database that is read through a dictionary or a query.
#include "database/access/file_location.h"
#include "database/access/stored_text.h"
#include "database/definition/stored_document.h"
#include "database/definition/stored_groups.h"
#include "database/dictionary/document.h"
#include "framework/base/text.h"

namespace vr::stored {
namespace {

constexpr size_t kShortPathBytes = 80, kLongPathBytes = 260;
constexpr size_t kDocumentIdAt = 2 * kShortPathBytes, kLongPathsAt = kDocumentIdAt + 4;
constexpr char kInfoViewText[] = "TORNAVEX";

// The text in its stored form, in exactly `size` bytes. It is cut at a character, so that a terminator fits.
// The first cut only saves work: a stored byte comes from at most three bytes of UTF-8.
std::string fixedText(std::string_view text, size_t size) {
  std::string bytes = toStoredText(text);
  for (text = cutText(text, 3 * size); bytes.size() >= size; bytes = toStoredText(text))
    text = cutText(text, text.size() - 1);
  bytes.resize(size);
  return bytes;
}

// The way from the report's folder to the dictionary, so that both can be moved together. Empty when there is
// none.
std::string placeFromReport(const DBOpenedDatabase& database, const std::string& path) {
  const std::string& folder = database.Connection().reportFolder;
  DBFileLocation place = DBFileLocation::FromPath(path);
  place.ComputeRelativeFolder(folder);
  return place.GetPathFromBase(folder) == path ? place.relativeFolder + place.fileName : "";
}

std::string secondLocation(const DBOpenedDatabase& database, const DBStoredDocument& document) {
  if (database.secondaryLocation.empty()) return placeFromReport(database, database.location);
  // The dictionary has gone from its place, and the report reads through its own copy, which finds the tables
  // from where it was opened.
  if (database.HasDocument() && !DBNamesCatalogEntry(database))
    return placeFromReport(database, document.path);
  return database.secondaryLocation;
}

void writeReference(Stream& stream, const DBOpenedDatabase& database, const DBStoredDocument& document) {
  uint32_t id = database.documentId;
  const std::string secondary = secondLocation(database, document);
  std::string bytes = fixedText(database.location, kShortPathBytes) + fixedText(secondary, kShortPathBytes) +
                      Slot(id).Pack() + fixedText(database.location, kLongPathBytes) +
                      fixedText(secondary, kLongPathBytes);
  stream.Bytes(kDictionaryReference, bytes);
}

void readReference(Stream& stream, DBOpenedDatabase& database) {
  std::string bytes;
  stream.Bytes({stream.NextTag()}, bytes);  // It is the next record, whatever its tag.
  const bool isShortForm = bytes.size() < kLongPathsAt + 2 * kLongPathBytes;
  bytes.resize(kLongPathsAt + 2 * kLongPathBytes);
  auto pathAt = [&](size_t place) {
    std::string path = bytes.substr(kLongPathsAt + place * kLongPathBytes, kLongPathBytes - 1);
    if (isShortForm && !path[0]) path = bytes.substr(place * kShortPathBytes, kShortPathBytes - 1);
    return fromStoredText(path.c_str());
  };
  database.location = pathAt(0);
  database.secondaryLocation = pathAt(1);
  Slot(database.documentId).Unpack(std::string_view(bytes).substr(kDocumentIdAt));
}

void transferFieldReferences(Stream& stream, size_t fieldCount, std::vector<DBInfoFieldRef>& fields) {
  if (!stream.Carries(kReferenceCount, true)) return;
  uint16_t count = stream.CountOf(fieldCount);
  stream.Values(kReferenceCount, {count});
  for (size_t i = 0; i < count && stream.Carries(kReferenceName, i < fields.size()); ++i) {
    DBInfoFieldRef& field = i < fields.size() ? fields[i] : fields.emplace_back();
    stream.Text(kReferenceName, field.fullName);
    stream.Values(kReferenceWords, {field.tableId, field.fieldId, field.type, field.length, field.words});
    stream.Text(kReferenceDescription, field.description);
  }
}

void writeDocumentLogOns(Stream& stream, DBStoredDocument& document) {
  std::string infoView = kInfoViewText, noPassword;
  if (document.isInfoView) stream.Text(kInfoViewWord, infoView);
  for (DBLogOnTexts& logOn : document.tableLogOns) {
    stream.Text(kDatabaseName, logOn.database);
    stream.Text(kUserName, logOn.userId);
    stream.Text(kPassword, noPassword);
  }
}

// Passes over the log-ons of the document's tables, so that the records behind them are met.
void skipDocumentLogOns(Stream& stream) {
  std::string unread;
  stream.OptionalText(kInfoViewWord, unread);
  while (stream.IsNext(kDatabaseName))
    for (const Record& record : {kDatabaseName, kUserName, kPassword}) stream.OptionalText(record, unread);
}

// Where the dictionary lies if it was moved with the report. Empty when the report does not know.
std::string pathFromReport(const DBOpenedDatabase& database) {
  DBFileLocation relative = DBFileLocation::FromPath(database.secondaryLocation);
  relative.relativeFolder = relative.folder;
  if (relative.fileName.empty()) return {};
  return relative.GetPathFromBase(database.Connection().reportFolder).value_or("");
}

// Tries the place relative to the report, the stored path, and that path with the open text. Answers whether
// the report reads through one of them. A query that cannot run counts as missing, since the report's copy of
// it has the columns; `moved` is its place then.
bool openDictionary(DBOpenedDatabase& database, std::string& moved, const std::string& openText) {
  std::vector<std::pair<std::string, std::string>> attempts;
  if (!moved.empty()) attempts.emplace_back(moved, "");
  attempts.emplace_back(database.location, "");
  if (!openText.empty()) attempts.emplace_back(database.location, openText);

  for (const auto& [path, text] : attempts) {
    const ErrorCode result = DBOpenStoredDocument(database, path, text);
    if (result && result != error::serverNotOpened) continue;
    database.location = path;
    database.dictionaryOpenText = text;
    if (result) moved = path;
    return !result;
  }
  // The text is kept for the next save: elsewhere it may open the dictionary.
  database.dictionaryOpenText = openText;
  return false;
}

// Whether it has the report's view and, under the stored ids and names, each field that the report uses. The
// result of a query has names alone.
bool isAsStored(const DBOpenedDatabase& database, uint32_t viewId) {
  if (database.document->AsQuery())
    return std::ranges::all_of(database.infoFieldRefs, [&](const DBInfoFieldRef& stored) {
      return database.document->FindFieldByQualifiedName(stored.fullName) != nullptr;
    });
  return database.documentId == viewId &&
         std::ranges::all_of(database.infoFieldRefs, [&](const DBInfoFieldRef& stored) {
           const DictField* field = database.document->FindFieldById(stored.fieldId, stored.tableId);
           return field && field->GetQualifiedName() == stored.fullName &&
                  (stored.tableId == 0 || field->GetTable()->GetID() == stored.tableId);
         });
}

// Puts the report's own copy of the former dictionary in the place of one that was edited or made anew. Ids
// and names alone cannot tell which of its fields the report means, but the copy can. Without a copy, the
// user may choose the dictionary again.
ErrorCode openFormerDictionary(DBOpenedDatabase& database, uint32_t viewId,
                               std::span<const std::string> copy) {
  const bool isQuery = database.document->AsQuery() != nullptr;
  if (isQuery && copy.empty()) return 0;  // Who uses a field hears that it is missing.
  const std::shared_ptr<DictCatalog> changed = std::exchange(database.catalog, nullptr);
  database.document = nullptr;
  database.documentId = viewId;
  if (copy.empty()) return 0;
  if (auto e = DBOpenEmbeddedQuery(database, database.location, copy)) return e;
  // A query that lacks a column of the report has no other to offer. Its next run names the column.
  if (!isQuery) DBNoteChangedDictionary(database, changed);
  return 0;
}

}  // namespace

void writeDictionary(Stream& stream, const DBOpenedDatabase& database) {
  DBStoredDocument document = {.fieldCount = database.infoFieldRefs.size(),
                               .usedFields = database.infoFieldRefs};
  if (database.HasDocument()) stream.Fail(DBDescribeStoredDocument(database, document));
  std::string openText = database.dictionaryOpenText;
  SQLUserParts userParts = database.serverRequest.userParts;
  DBReportOptions options = database.options;

  writeReference(stream, database, document);
  stream.OptionalText(kDictionaryOpenText, openText);
  transferFieldReferences(stream, document.fieldCount, document.usedFields);
  for (std::string& piece : document.embeddedQuery) stream.Bytes(kEmbeddedQuery, piece);
  transferUserSql(stream, userParts);
  transferOptions(stream, options);
  writeDocumentLogOns(stream, document);
}

void readDictionary(Stream& stream, DBOpenedDatabase& database) {
  std::string openText;
  std::vector<std::string> embeddedQuery;
  readReference(stream, database);
  stream.OptionalText(kDictionaryOpenText, openText);
  transferFieldReferences(stream, 0, database.infoFieldRefs);
  while (stream.IsNext(kEmbeddedQuery)) stream.Bytes(kEmbeddedQuery, embeddedQuery.emplace_back());
  if (stream.Failed()) return;

  std::string moved = pathFromReport(database);
  const bool namesEntry = DBNamesCatalogEntry(database);
  const uint32_t viewId = database.documentId;
  const bool isOpened = openDictionary(database, moved, openText);
  if (database.HasDocument() && !isAsStored(database, viewId))
    stream.Fail(openFormerDictionary(database, viewId, embeddedQuery));
  else if (!isOpened && !embeddedQuery.empty())
    stream.Fail(DBOpenEmbeddedQuery(database, moved.empty() || namesEntry ? database.location : moved,
                                    embeddedQuery));
  if (!stream.Failed() && !database.HasDocument() && database.infoFieldRefs.empty())
    stream.Fail(QMSetError(error::databaseFileNotFound));
  if (database.HasDocument()) database.infoFieldRefs.clear();
  if (isOpened && !namesEntry) database.secondaryLocation.clear();  // Each save works it out anew.

  // Beside a dictionary that has been opened, the user's parts of the SQL may be missing.
  if (!isOpened || stream.IsAhead(kUserSqlWords)) transferUserSql(stream, database.serverRequest.userParts);
  transferOptions(stream, database.options);
  skipDocumentLogOns(stream);
}

}  // namespace vr::stored

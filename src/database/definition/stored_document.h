// What the stored definition asks of the files of dictionaries and queries.
#pragma once
#include <functional>

#include "database/access/opened_database.h"

namespace vr {

// What is stored of the document that a database is read through.
struct DBStoredDocument {
  std::string path;       // Where it was opened: its tables are sought from there.
  size_t fieldCount = 0;  // The number of fields of all its tables.
  std::vector<DBInfoFieldRef> usedFields;
  std::vector<std::string> embeddedQuery;  // The query document's file, in imploded pieces.
  bool isInfoView = false;                 // Nobody sets it.
  std::vector<DBLogOnTexts> tableLogOns;   // There is one for each table that has its own.
};
// A document that cannot be saved answers error::dictionaryIntegrityError.
ErrorCode DBDescribeStoredDocument(const DBOpenedDatabase&, DBStoredDocument&);

// Attaches the file's document with the database's `documentId`, or else a dictionary's first view. One that
// has no tables yet is opened with the database's `infoFieldRefs`. A document that does not open answers
// error::serverNotOpened; any other failure means that the file does not.
ErrorCode DBOpenStoredDocument(DBOpenedDatabase&, const std::string& path, const std::string& openText);
// Attaches the current or else the first query of the file in these pieces, and takes its id. Its tables are
// sought from the folder of `path`, where the file would lie. One that is no catalog answers
// error::dictionaryIntegrityError.
ErrorCode DBOpenEmbeddedQuery(DBOpenedDatabase&, const std::string& path,
                              std::span<const std::string> pieces);

// A dictionary's tables serve one read at a time. While somebody reads them, this gives the database a copy of
// the dictionary, with its log-ons, in place of the one that it shares.
ErrorCode DBReadBesideOthers(DBOpenedDatabase&);

// For a report that is loaded with its own copy, as its dictionary has changed. The first notes the
// dictionary: its view that is called like that of the copy, or else that with its id; without either the
// report stays with the copy. The second attaches that view, once the report has its fields. Those that are
// gone there leave the report, and the user is told. One in use answers error::dictionaryFieldNotFound where
// nobody can be told; so does any that the report has or a formula names, if its name has gone to another
// column.
void DBNoteChangedDictionary(DBOpenedDatabase&, const std::shared_ptr<DictCatalog>&);
ErrorCode DBMoveToChangedDictionary(DBOpenedDatabase&,
                                    const std::function<bool(const DBColumnInfo&)>& isNamedInFormula);

// Whether the report reads through a dictionary or a query. One that could not be opened has left the names
// of its fields.
inline bool DBIsBasedOnDocument(const DBOpenedDatabase& database) {
  return database.HasDocument() || !database.infoFieldRefs.empty();
}

// Whether the database's second location is the name of a catalog's entry. A dictionary's place ends in its
// file's name.
bool DBNamesCatalogEntry(const DBOpenedDatabase&);

// Checks the tables of the query file at the database's location against those that its document reads. For a
// dictionary there is nothing to check.
ErrorCode DBRecheckQueryFile(DBOpenedDatabase&);

}  // namespace vr

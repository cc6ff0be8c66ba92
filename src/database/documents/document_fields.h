// The fields and links of a database that is read through a document: a dictionary or a query. The services
// of access/read/field_services.h call these functions by themselves where there is a document. Without one,
// these find nothing.
//
// A report stores its reference to such a field in 136 bytes:
//
//   table id   4 bytes
//   field id   4 bytes
//   name     128 bytes   "table.field" as a stored text with its zero; "0" when there is none
#pragma once
#include "database/access/opened_database.h"

namespace vr {

class DBTableField;
class DictField;

// ---- Finding

// The first field of the document's tables for which `holds` is true; null when there is none.
DictField* DBFindShownField(DictDocument&, const std::function<bool(const DictField&)>& holds);

// By "table.field" or "table:field" as the document calls them, else as its physical tables do, else by
// DBFindDocumentFieldByName. Null when there is none.
DictField* DBFindDocumentField(const DBOpenedDatabase&, std::string_view name);
// For a query: the result field that shows the column named behind the first "." of the name.
DictField* DBFindDocumentFieldByName(const DBOpenedDatabase&, std::string_view dottedName);
// The field of this document that can take the place of the referenced one; null when there is none.
DictField* DBFindReplacementField(DictDocument&, const DBQueryObjectRef&);
// A remembered field is one that a report has stored of a document that could not be opened. This finds the
// one with exactly this name; null when there is none. Also: FindInfoFieldRefByBlock.
const DBInfoFieldRef* DBLookUpInfoFieldRef(const DBOpenedDatabase&, std::string_view fullName);

// The handle of the document's field of that name, or of a remembered one; kNoFieldHandle when there is none.
DBFieldHandle DBAddDocumentField(DBOpenedDatabase&, std::string_view name);
// The same by a stored reference, whose ids count before its name. One that is cut short or names no field
// answers error::notSupported.
ErrorCode DBDefResolveDocumentField(DBOpenedDatabase&, std::string_view descriptor, DBFieldHandle&);
std::string DBMakeDocumentFieldDescriptor(const DBInfoFieldRef&);

// ---- What a handle stands for

// The document's field, or the column of a table, behind a handle; null for any other handle. A formula and a
// column of a query's result have no column of a table.
DictField* DBDocumentFieldOf(const DBOpenedDatabase&, DBFieldHandle);
DBTableField* DBPhysicalFieldOf(const DBOpenedDatabase&, DBFieldHandle);

DBColumnInfo DBDescribeDocumentField(const DictField&);
DBColumnInfo DBDescribeDocumentField(const DBQueryObjectRef&);
// The values that the document keeps for browsing the field; none for any other handle.
std::vector<ValueBytes> DBDefGetQueryFieldValues(const DBOpenedDatabase&, DBFieldHandle);

// The fields that the next read delivers, each once. One that the document no longer has answers
// error::dictionaryFieldNotFound.
ErrorCode DBCollectDocumentFields(const DBOpenedDatabase&, std::vector<DictField*>&);

// The handles whose fields the document does not have, also of fields that nothing uses.
std::vector<DBFieldHandle> DBFindMissingFields(const DBOpenedDatabase&);
// Shows the user which fields the report loses, as its document does not have them. False: he was given the
// choice, by MB_OKCANCEL, and refuses.
bool DBTellOfMissingFields(const DBOpenedDatabase&, std::span<const DBFieldHandle>, uint32_t buttons = 0);

// Lets each handle stand for the field that `find` answers for it, and tells the listener what has become of
// it. Null means that its field is gone. During a read it answers error::databaseAlreadyRead.
ErrorCode DBRemapDocumentFields(DBOpenedDatabase&,
                                const std::function<DictField*(const DBQueryObjectRef&)>& find);

// ---- Links

// Appends the working form of every link of the document. One that does not open, or lacks a table, answers
// error::dictionaryIntegrityError.
ErrorCode DBDefBuildQueryLinks(DBOpenedDatabase&, std::vector<std::unique_ptr<DBTableLink>>&);
void DBDefClearQueryLinks(DBOpenedDatabase&);  // Only tests call it.

}  // namespace vr

// The tables of an opened database by their places, from 0: where each lies, and what its driver is given to
// find it. With a document they are that document's physical tables. A place past the end answers
// error::notSupported.
#pragma once
#include "database/access/opened_database.h"

namespace vr {

class DBTableSource;
struct DictConnectInfo;

// ---- The tables

// A query without tables counts as one when it has a log-on of its own. Also: DBDefGetSessionTableCount.
size_t DBDefCountSessionTables(const DBOpenedDatabase&);
// The same, but of a document it counts the tables that it shows. Only tests call it. Also:
// DBDefCountTablesDirect.
size_t DBDefCountTablesOrQuery(const DBOpenedDatabase&);
// The record of a table that is read without a document.
ErrorCode DBDefTableAt(const DBOpenedDatabase&, size_t table, DBTableRecord*&);
// The place of a table's record; nothing for a table of another report.
std::optional<size_t> DBDefGetSessionIndex(const DBOpenedDatabase&, const DBTableRecord&);
// A physical table of the document.
ErrorCode DBDefSourceAt(const DBOpenedDatabase&, size_t table, DBTableSource*&);
// The log-on of a query without tables; null for every other database.
DictConnectInfo* DBDefQueryLogOn(const DBOpenedDatabase&);

// ---- Locations

// For a table in a database file: that file, the table's name in it and its connect text. For any other: its
// path, or its location on the server. Also: DBDefGetTableFilePath.
ErrorCode DBDefTableFilePath(const DBOpenedDatabase&, size_t table, DBTableLocation&);
// Takes the three texts without the blanks around them. The tables that share a dictionary of the Jet drivers
// move together; so do all tables when they share a database file, and the first gets only a new path. Also:
// DBDefSetTableFilePath.
ErrorCode DBDefSetTableFileLocation(DBOpenedDatabase&, size_t table, DBTableLocation);

// The table's own stored path as one text. These two answer error::databaseFileNotFound past the end. Only
// tests call them.
ErrorCode DBDefGetTableNameHandle(const DBOpenedDatabase&, size_t table, std::string& path);
ErrorCode DBDefSetTableNameFromHandle(DBOpenedDatabase&, size_t table, std::string_view path);

// ---- The driver's private data

// Also: DBDefGetTableDataSource.
ErrorCode DBDefTableDataSource(const DBOpenedDatabase&, size_t table, DBTablePrivateData&);
ErrorCode DBDefSetTableDataSource(DBOpenedDatabase&, size_t table, const DBTablePrivateData&);
// Data without bytes have no kind. Where they are the address of a record set of the host, the table holds a
// reference to it from now on.
void DBSetTablePrivateData(DBTableRecord&, const DBTablePrivateData&);

}  // namespace vr

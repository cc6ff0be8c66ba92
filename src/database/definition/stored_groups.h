// The groups of records of which the stored definition consists. A function whose name begins with "transfer"
// writes or reads, as the stream does; it may change what it writes, so it gets a copy.
#pragma once
#include "database/access/opened_database.h"
#include "database/definition/stored_stream.h"

namespace vr::stored {

// Answers whether a parameter had the oldest form.
bool transferTable(Stream&, DBTableRecord&);
void transferOptions(Stream&, DBReportOptions&);

// The count and the links. The tables have been read before.
void writeLinks(Stream&, const DBLinkList&);
void readLinks(Stream&, DBConnectionRecord&);

// What the user has written for FROM and WHERE, and much later for ORDER BY.
void transferUserSql(Stream&, SQLUserParts&);
void transferUserOrder(Stream&, SQLUserParts::Clause&);

void writePrivateData(Stream&, const DBConnectionRecord&);
void readPrivateData(Stream&, DBConnectionRecord&);
void writeConnectBuffers(Stream&, const DBConnectionRecord&);
void readConnectBuffers(Stream&, DBConnectionRecord&);

// All that stands in place of the tables when the database is read through a dictionary or a query.
void writeDictionary(Stream&, const DBOpenedDatabase&);
void readDictionary(Stream&, DBOpenedDatabase&);

}  // namespace vr::stored

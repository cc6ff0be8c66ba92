// Converting a report's tables to another driver. The wish is noted in the report's options, and carried out
// by DBOptionsApply. The old driver need not be installed.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "database/access/opened_database.h"

namespace vr {

// Notes the wish, and marks the change as pending when it is needed. The options have room for 31 bytes of
// the name.
void DBOptionsSetNamedValue(DBOpenedDatabase&, bool requested, std::string_view driverName);
// Whether the requested driver is installed and some table has another one.
bool DBDefDriverChangeNeeded(const DBOpenedDatabase&);
// A database with a document has no change pending: its tables belong to the document.
bool DBDefIsDriverChangePending(const DBOpenedDatabase&);
// Carries out a pending change and forgets the wish. Answers whether a table has another driver now. During
// a read the change stays pending.
bool DBOptionsApply(DBOpenedDatabase&);
// Gives one table the driver, and answers whether it had another. For a server, the table gets an empty
// log-on. For a directory or a dictionary, it gets the file driver of that family and a place that stands in
// until the user sets its location.
bool DBSessionReplaceDriver(DBTableRecord&, std::string_view driverName);

bool DBDefUsesJetOrDao(const DBOpenedDatabase&);  // Nothing here calls it.

// What the dialog for the conversion shows.
struct DBDriverChoices {
  struct Offer {
    std::string name, typeName;
  };
  bool requested = false;
  std::string usedNames, usedTypes;  // A blank stands before each of them.
  std::vector<Offer> offers;
  std::optional<size_t> selected;  // the requested driver among the offers
};
// A database with a document is offered nothing.
DBDriverChoices DBDefListDriverChoices(const DBOpenedDatabase&);

}  // namespace vr

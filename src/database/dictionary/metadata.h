// Dictionaries that an outside component describes. Beside what sources/host_description.h lists, there are:
//
//   the dictionary   version ("1.1B"), security (a text, empty unless it asks for a log-on);
//                    items: views, links. Its tables are those of the master view
//   a view           name; items: tables, graphics, links
//   a view's table   name, description, fieldCount; items: fields
//   a view's field   name, description, userType, isFormula, table and physicalField (of its physical field);
//                    items: browseValues, each with its text
//   a link           description, fromTable, toTable, lookupType, partialMatch, joinType, fromFieldCount,
//                    indexCount, fromFields and indexes (lists of names)
//   a graphic        name, description, path
#pragma once
#include <memory>
#include <string>

#include "database/dictionary/document.h"

namespace vr {

// A missing component answers error::databaseFileNotFound, and so does one that does not open the dictionary.
ErrorCode openMetadata(const std::string& connectText, const std::string& path,
                       std::shared_ptr<const DictHostObject>& dictionary);

}  // namespace vr

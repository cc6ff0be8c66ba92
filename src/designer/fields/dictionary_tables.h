// Adds the tables of data files to the view of a dictionary.
#pragma once
#include "database/documents/source_list.h"

namespace vr {

class CWnd;
class DictStoredCatalog;
class DictView;

// Only the master view has tables of its own.
bool canAddTablesTo(const DictStoredCatalog&, DictView&);

// Adds what the file has, with its links. A table whose name is taken gets another one from the user, or is
// left out. False: nothing was added, which the user has been told.
bool addTablesFromFile(CWnd* parent, DictStoredCatalog&, DictView&, const DBDataFileRequest&);

}  // namespace vr

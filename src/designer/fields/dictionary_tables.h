// Adds the tables of data files to the view of a dictionary.
#pragma once
#include "database/documents/source_list.h"

namespace vr {

class CWnd;
class DictStoredCatalog;
class DictView;

// Whether tables can be added to a view. Only the master view has tables of its own.
bool canAddTablesTo(const DictStoredCatalog&, DictView&);

// Shows the tables in the view, and links them. One whose name is taken gets another from the user, or leaves
// the dictionary with its links.
void addSourcesToView(CWnd* parent, DictStoredCatalog&, DictView&, DBAddedSources);

// The same for what a file has. False: nothing was added, which the user has been told.
bool addTablesFromFile(CWnd* parent, DictStoredCatalog&, DictView&, const DBDataFileRequest&);

}  // namespace vr

// The data sources that the user keeps as favorites, and the five that were used last. Each is a file of its
// own (data_source_file.h), which only the user can read.
#pragma once
#include <string>

namespace vr {

class ExplorerNode;

// The folder of the favorites, with its last separator. The last five lie in a folder in it.
std::string GetDataSourceFolder();

// A table is never kept, and that is no failure. False: the source was not kept, and the user has been told.
bool AddToFavorites(const ExplorerNode&);
// Deletes the file of the favorite with this name. False: there was none, or it could not be deleted.
bool DeleteFavorite(const ExplorerNode&);
// Makes a source the one used last. It takes the place of the source with its name, or else of the oldest. An
// OLAP server is never kept: that answers false, and no message says so.
bool AddToHistory(const ExplorerNode&);

// Append a node for each file that can be read: the favorites by their names, the others from the newest.
void LoadFavorites(ExplorerNode& folder);
void LoadHistory(ExplorerNode& folder);

}  // namespace vr

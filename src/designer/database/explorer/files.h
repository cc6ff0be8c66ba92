// The explorer's database files, dictionaries and queries.
#pragma once
#include "designer/database/explorer/session.h"

namespace vr {

// The database files in the data folder; its action lets the user find others anywhere.
ErrorCode FillDatabaseFiles(ExplorerNode& folder, const DataExplorerTask&, ExplorerAction);
// Lists the tables of a file, a dictionary or a directory.
ErrorCode OpenFileNode(ExplorerNode&, const DataExplorerTask&, ExplorerAction);
// Opens a server or a file, as the node's source says.
ErrorCode OpenServerOrFile(ExplorerNode&, const DataExplorerTask&, ExplorerAction);

// The actions that find dictionaries and queries, and what the bridge reaches where it is installed.
ErrorCode FillDocuments(ExplorerNode& folder, const DataExplorerTask&, ExplorerAction);
// Lets the user choose a dictionary or a query, which becomes a child.
ErrorCode FindDocument(ExplorerNode& finder, const DataExplorerTask&, ExplorerAction);

// The name of the folder for documents, which depends on whether the bridge is there.
uint32_t DocumentsFolderText();

}  // namespace vr

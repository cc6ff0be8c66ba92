// The explorer's servers: which there are, logging on to them, and listing their tables.
#pragma once
#include <vector>

#include "database/drivers/sql_driver.h"
#include "designer/database/explorer/session.h"

namespace vr {

// ---- How the nodes are filled

// The sessions that are open.
ErrorCode FillCurrentConnections(ExplorerNode& folder, const DataExplorerTask&, ExplorerAction);
// The data sources of the SQL driver. Its actions make a new one, or log on to a file.
ErrorCode FillOdbcDataSources(ExplorerNode& folder, const DataExplorerTask&, ExplorerAction);
// What the other server drivers offer. Cubes are there only for choosing.
ErrorCode FillMoreDataSources(ExplorerNode& folder, const DataExplorerTask&, ExplorerAction);
// Logs on to one of those, as a new child.
ErrorCode OpenDriverEntry(ExplorerNode& entry, const DataExplorerTask&, ExplorerAction);
// Logs on, and lists the tables.
ErrorCode OpenServerNode(ExplorerNode&, const DataExplorerTask&, ExplorerAction);

// ---- Steps that others need

// Logs on to the server of the node, or to that above a table. An open session of the same log-on serves. The
// node remembers what the log-on has given, and a new connection enters the history.
ErrorCode LogOnNode(ExplorerNode&, DBSessionHandle&);
// Makes the node the server of a data source, or of a SQLite file by its path.
void SetDataSource(ExplorerNode&, const std::string& name);
// Makes the node the server of the cubes in this file, each of which is a table.
void SetCubes(ExplorerNode&, const std::string& path);
// Logs off the server, whoever has logged on to it.
ErrorCode LogOffServerNode(const ExplorerNode&);

// Adds a node for each table, sorted if the user wishes so. Where there are both, tables and stored
// procedures get groups.
void AddTableNodes(ExplorerNode&, ExplorerSourceType, std::vector<SQLTableName>);

}  // namespace vr

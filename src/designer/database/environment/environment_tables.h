// Tables over the commands of a host's data environments. The driver for such commands reads them; their
// location is "VBDataEnvironment", and they keep the command's text, so that a saved report needs no host.
//
// A project is the collection of its components (host_project.h).
#pragma once
#include "designer/database/environment/host_project.h"

namespace vr {

class CWnd;
class DBDatabaseDefinition;
class RDReportDefinition;
class RDReportDocument;

// Logs on with the connection, and adds the command's table behind the others. An alias that is taken gets
// "_1" behind it; without one the table is named as the user's options say. After a failure there is no new
// table.
HRESULT MakeAdoSourceFromConnection(RDReportDocument&, const DataEnvironmentConnection&, IDispatch* command,
                                    const std::string& alias = {});

// Adds the table of a command, called ENVIRONMENT_COMMAND. Without a document, a project or such a command
// these two answer E_INVALIDARG.
HRESULT ImportDataEnvironmentCommand(RDReportDocument*, IDispatch* project, std::string_view environment,
                                     std::string_view command);
// The same for the top command of the tree to which "ENVIRONMENT.MEMBER" belongs. A member is a command, its
// groups or its grand totals.
HRESULT ImportDataEnvironmentHierarchy(RDReportDocument*, IDispatch* project, std::string_view memberPath);

// Whether a table reads a tree of commands. Another driver could hardly give the same records.
bool IsShapeCommand(const DBDatabaseDefinition&);
// Whether the tables are chosen among the project's commands: one reads a tree, and the project has any.
bool TakesTablesFromProject(const DBDatabaseDefinition&, IDispatch* project);
// Asks whether to go on with a conversion all the same. S_FALSE: no.
HRESULT CheckShapeCommand(const RDReportDefinition*, CWnd* parent);
// Lets the user choose the command of such a table anew. S_FALSE: there is no such table, nothing to choose,
// or the user has cancelled.
HRESULT ChooseDataEnvironmentCommand(RDReportDefinition*, IDispatch* project, CWnd* parent);
// Lets the user choose a command, and adds its table. S_FALSE: the user has cancelled.
HRESULT AddChosenDataEnvironmentCommand(RDReportDocument&, IDispatch* project, CWnd* parent);

}  // namespace vr

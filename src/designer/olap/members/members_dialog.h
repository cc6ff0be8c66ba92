// The dialog in which a user chooses which members a report shows of a cube's dimension.
#pragma once

namespace vr {

class CWnd;
class RDOLAPDatabaseFieldDefinition;
class RDReportDocument;

// The field is one of the report's, used or held; for a generation its dimension is changed. A change
// discards the saved data, and can be undone. False: the user cancelled or changed nothing, or it failed and
// the user was told.
bool RunMembersDialog(CWnd* parent, RDReportDocument&, RDOLAPDatabaseFieldDefinition&);

}  // namespace vr

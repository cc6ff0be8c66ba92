// How users reach the cubes of an OLAP database. The experts and the dialog that changes a grid's cube share
// this.
#pragma once
#include <string>

#include "olap/cubes/cube_info.h"

namespace vr {

class CComboBox;
class CWnd;

enum class OlapLogOnMode {
  Ask,     // The user chooses a type of database, and the component asks for the rest.
  // The connection string serves again. Texts without a type of database mean a cube of the component itself,
  // and nobody is asked for the type; otherwise the user chooses it again.
  Stored,
};
// Opens a database and tells how to reach it again, all but the cube. After a failure the texts stay as they
// were. Answers error::userCancelled, or what OLAPDatabaseManager answers.
ErrorCode LogOnToOLAPDatabase(CWnd* parent, OlapLogOnMode, OlapCubeTexts&, ComPtr<IOlapConnection>&);

// Lists the cubes, and selects the one of this name or else the first that begins so. Without a name, the
// first one is selected; without a connection, the name alone is listed. Answers error::cubeListFailed when
// there are none.
ErrorCode FillCubeComboBox(CComboBox&, IOlapConnection*, const std::string& cubeToSelect);

// Finds or adds the chosen cube in the report. Null: the texts name nothing.
RDOlapCubeInfo* AddCubeFromTexts(RDReportDefinition&, const OlapCubeTexts&, ComPtr<IOlapConnection>);

}  // namespace vr

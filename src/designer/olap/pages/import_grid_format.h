// Layouts of OLAP grids from files of another tool. A library that the machine's owner installs reads them
// (import_library_api.h).
#pragma once
#include <string>

#include "designer/olap/expert/expert_data.h"

namespace vr {

class CWnd;

bool CanImportOLAPGridFormat();  // The library is there.

// Puts the cube's dimensions on rows and columns as in the file, with their members, and slices the others.
// What the cube lacks is left out. Asks for the file unless a path is given, and answers its path. After a
// failure nothing has changed: error::userCancelled, importOpenFailed, importInvalidFormat,
// importUnknownError, and those of the cube.
ErrorCode ImportOLAPGridFormat(CWnd* parent, OLAPGridExpertData&, std::string& path);

}  // namespace vr

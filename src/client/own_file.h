// The file of a report that a person edits for hours, beside other people and programs.
#pragma once
#include "client/Report.h"

namespace vr::client {

enum class OthersChanges { Keep, Overwrite };

// Saves the report to the file in which it lives from then on: nobody else can save to that one meanwhile,
// and the former one is free. (Report::SaveAs to another path only leaves a copy there.) It also saves a
// report that could only be read when it was opened, as soon as the others have closed the file.
//
// Throws a Failure. Its status is STG_E_NOTCURRENT if somebody has changed the report's own file since it was
// opened or saved here, and those changes are to be kept.
void SaveToOwnFile(const Report&, const std::string& path, VRReportFileFormat, OthersChanges);

}  // namespace vr::client

// Makes a report of a DataReport of the host development environment.
//
// A DataReport is a form file (form_text.h) with sections and the controls that stand in them. Beside it lie
// a binary file with its pictures, and the form file of the data environment whose commands it reads. The
// report gets the table of these commands (environment_file.h), a group for each group header, and an object
// for each control.
#pragma once
#include "errors.h"
#include "platform/com/basics.h"

namespace vr {

class RDReportDocument;

// Fills a new report. The project holds the data environment; without one, the files beside the DataReport
// do. What cannot be converted costs only that control, and stands in a log beside the file (import_log.h).
// When a file is missing or none of these, or when the commands cannot be read, the log says so, nothing has
// changed, and the answer is error::unsupportedVersion.
ErrorCode ImportDataReportDesigner(RDReportDocument&, IDispatch* project, const std::string& path);

}  // namespace vr

// A subreport that was made from a report file can be brought up to date with that file. The new design takes
// the old one's place only when it is whole: after any failure the old subreport is as it was.
#pragma once
#include <span>
#include <string>

#include "framework/base/error.h"

namespace vr {

class RDReportDocument;
class RDSubreportObject;
struct SubreportImportInfo;

enum class ReimportMode {
  WhenOpened,  // Takes the subreports that follow their files, if the file has changed.
  OnRequest,   // Takes each one that has a file.
};

struct ReimportResult {
  bool done = false;          // False without an error: nothing in the file has changed.
  bool linksChanged = false;  // A link was dropped, because its field has gone from the main report.
};

// Opens a report file without its data as a new subreport, which no object shows yet. What stood in the
// file's page areas stands in report areas now. The report around it stays as it was. After a failure there
// is no subreport.
ErrorCode OpenAsSubreport(RDReportDocument& main, const std::string& path, RDReportDocument*& subreport);

// The wanted name, or with the first number that makes it the only one: "Orders - 01". Subreports are found
// by name.
std::string FreeSubreportName(RDReportDocument& subreport, const std::string& wanted);

// Answers true only if the file is there.
bool NeedsReimport(const SubreportImportInfo&, ReimportMode);
// The subreport keeps its name, its file and its links, and gets a new document.
ErrorCode ReimportSubreport(RDSubreportObject&, ReimportMode, ReimportResult&);
// Imports those subreports again that need it. One that fails stays as it is; its document has reported the
// error.
void CheckSubreportsForReimport(std::span<RDReportDocument* const> subreports, ReimportMode);

}  // namespace vr

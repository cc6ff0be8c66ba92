// The options of one report: how its records are read and converted, and how it is shown.
#pragma once
#include <optional>

namespace vr {

class CWnd;
class RDReportDefinition;

// What the caller has to do after the options were changed.
struct ChangedReportOptions {
  bool verifyDatabase = false;  // Date-times are converted another way, so fields have other types.
  bool discardData = false;     // Saved records are not those that would be read now.
};
// The new options are the report's already. Nothing: the user has cancelled, or changed nothing.
std::optional<ChangedReportOptions> RunReportOptionsDialog(CWnd* parent, RDReportDefinition&);

}  // namespace vr

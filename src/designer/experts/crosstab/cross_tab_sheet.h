// Format Cross-Tab: the dialog for the contents and the style of a cross-tab.
//
//   VCrossTabDescription grid;
//   object.GetDefinition().Describe(grid);
//   if (auto chosen = RunCrossTabExpert(parent, report, grid))
//     submit FormatCrossTabCommand(document, object, *chosen);
#pragma once
#include <optional>

#include "engine/grids/cross_tab_description.h"

namespace vr {

class CWnd;
class RDReportDefinition;

// Has the user change the cross-tab. A new one begins with the first style of the gallery. Nothing: the user
// has cancelled.
enum class CrossTabOrigin { Existing, New };
std::optional<VCrossTabDescription> RunCrossTabExpert(CWnd* parent, RDReportDefinition&, VCrossTabDescription,
                                                      CrossTabOrigin = CrossTabOrigin::Existing);

}  // namespace vr

// The way back from the OLAP expert into a report that had the grid already.
//
//   if (ChangesMoreThanGrid(settings)) return BuildExpertReport(document, settings);
//   change = MakeOlapGridChange(settings);
#pragma once
#include <memory>

namespace vr {

class QMCommand;
class ReportExpertInfo;
struct ExpertOlapGrid;

// Whether other groups are going to give the grid its pages than in the report.
bool ChangesPages(const ExpertOlapGrid&);

// Whether the user has also chosen another cube, chart or groups, or a grid that the report does not have.
// The report must be built anew then.
bool ChangesMoreThanGrid(const ReportExpertInfo&);

// Gives the grid what was chosen, by one step that can be undone. Where several groups make its pages, the
// grids in the headers of the wider ones get the same choice. Null: nothing was changed.
std::unique_ptr<QMCommand> MakeOlapGridChange(const ReportExpertInfo&);

}  // namespace vr

// The objects of a report, over all its sections.
#pragma once
#include <optional>
#include <vector>

#include "framework/base/error.h"
#include "platform/base/types.h"

namespace vr {

class RDDrawingObject;
class RDReportDefinition;
class RDReportDocument;
class RDReportObject;
class RDSection;
class RDSubreportObject;
struct GuidelinePositions;
struct ObjectLocation;

ObjectLocation GetObjectLocation(const RDReportDefinition&, const RDReportObject&);
RDReportObject* GetObjectAtLocation(const RDReportDefinition&, const ObjectLocation&);
int32_t GetContentWidth(const RDReportDefinition&);  // the rightmost edge of all objects, in twips
void CollectBoxes(const RDReportDefinition&, std::vector<RDDrawingObject*>&);
void CollectLines(const RDReportDefinition&, std::vector<RDDrawingObject*>&);
// Lines and boxes that cross the position in the section, wherever they begin. Only a test calls it.
std::vector<RDDrawingObject*> CollectObjectsSpanning(const RDReportDefinition&, const RDSection&,
                                                     int32_t position);
// RDSection::HasMarkedObject with `deep`, for any section. Nothing here calls it.
bool HasSectionObjectWithFlag(const RDReportDefinition&);
GuidelinePositions GetGuidelineSnapPositions(const RDReportDefinition&, const Rect&,
                                             std::optional<int32_t> baseline, const RDReportObject&);

// ---- Subreports. Look-ups answer null.
RDSubreportObject* FindSubreportObjectForDocument(const RDReportDefinition&, const RDReportDocument&);
bool ContainsSubreport(const RDReportDefinition&, const RDReportDocument&);
// Of alerts, only those of subreports count.
bool NeedsRunningTotalsOrAlerts(const RDReportDefinition&);

// ---- Cross-tabs and cube grids
// The seed chooses where the search for a free one begins. Answers nothing if all are taken.
std::optional<uint8_t> NewGridIdentifier(const RDReportDefinition&, const RDReportObject&, uint32_t seed);
RDReportObject* FindCrossTab(const RDReportDefinition&, uint8_t identifier);
RDReportObject* FindOlapGrid(const RDReportDefinition&, uint8_t identifier);
// Whether a row or column of any cross-tab has a specified order (GridContents::GetDataKindCount).
bool HasCrossTabWithData(const RDReportDefinition&);
void RefreshCrossTabs(RDReportDefinition&);
void RefreshOlapGridHeadings(RDReportDefinition&);
// Gives the grids the dimensions that their cubes have now. error::gridDimensionsNotFound and
// error::sliceDimensionsNotFound are only warnings: all grids have been seen to by then.
ErrorCode RefreshOlapGrids(RDReportDefinition&);

}  // namespace vr

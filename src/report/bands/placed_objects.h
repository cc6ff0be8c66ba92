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
int32_t GetContentWidth(const RDReportDefinition&);
void CollectBoxes(const RDReportDefinition&, std::vector<RDDrawingObject*>&);
void CollectLines(const RDReportDefinition&, std::vector<RDDrawingObject*>&);
std::vector<RDDrawingObject*> CollectObjectsSpanning(const RDReportDefinition&, const RDSection&,
                                                     int32_t position);
// Whether any section has an object whose content can only be completed later.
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
bool HasCrossTabWithData(const RDReportDefinition&);
void RefreshCrossTabs(RDReportDefinition&);
void RefreshOlapGridHeadings(RDReportDefinition&);
ErrorCode RefreshOlapGrids(RDReportDefinition&);

}  // namespace vr

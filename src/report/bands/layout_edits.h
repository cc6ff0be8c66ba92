// Edits of a report's sections and of the objects in them. Each tells the report
// (RDReportDefinition::Changed). In a section's own format event, the design stays as it is and nobody is
// told.
#pragma once
#include <memory>

#include "framework/base/error.h"
#include "model/enums.h"
#include "platform/base/types.h"

namespace vr {

class RDArea;
class RDFieldDefinition;
class RDFieldFormat;
class RDFieldObject;
class RDFontColour;
class RDGraphicObject;
class RDReportDefinition;
class RDReportObject;
class RDReportObjectFormat;
class RDSection;
class RDTextObject;
struct PictureScale;

enum class ObjectOrder { Forward, ToFront, Backward, ToBack };

// A section becomes no lower than its contents need, unless `force` says so. Clients get `noticeValue` with
// the notice.
void SetSectionHeight(RDReportDefinition&, RDSection&, int32_t height, bool force = false,
                      uint16_t noticeValue = 0);
void ToggleSectionSuppress(RDReportDefinition&, RDSection&);
void ToggleAreaHideForDrillDown(RDReportDefinition&, RDArea&);

// ---- Where objects stand
// The index is the place in the drawing order; -1 lays the object over all others.
RDReportObject& InsertObject(RDReportDefinition&, std::unique_ptr<RDReportObject>, RDSection&, const Rect&,
                             int32_t index = -1);
// Moves an object in the drawing order, and answers its new index; -1 if it lies as far as it can, and then
// tells nobody.
int32_t ChangeObjectOrder(RDReportDefinition&, RDReportObject&, ObjectOrder);
// Clients get flags and tag with the notice. Flags are 1 for a move by itself, 0 for a step of a larger
// change (MoveNotice in report/commands/object_place.h). In a report of labels or columns, an object that has
// no room in the section's width stays where it is, and the answer is 0 all the same.
ErrorCode MoveObject(RDReportDefinition&, RDReportObject&, const Rect&, uint16_t flags = 0, uint16_t tag = 0);
ErrorCode MoveObjectToSection(RDReportDefinition&, RDReportObject&, RDSection&, const Rect&,
                              uint16_t flags = 0, uint16_t tag = 0);
// A move as a drag does it: the object keeps its size, gets the place in the drawing order unless that is -1,
// and clients hear of an insertion too.
ErrorCode PlaceObject(RDReportDefinition&, RDReportObject&, RDSection&, Point, int32_t index = -1,
                      uint16_t flags = 0);

// ---- How they look
// How a field object shows its value.
ErrorCode SetFieldObjectValue(RDReportDefinition&, RDFieldObject&, const RDFieldFormat&);
// The same for all objects that show the same group name as this one. It tells nobody. Nothing here calls it.
void SetValueOfGroupNameObjects(RDReportDefinition&, RDFieldObject&, const RDFieldFormat&);
// The font and the colour of a field, a text or a subreport.
ErrorCode SetObjectProperty(RDReportDefinition&, RDReportObject&, const RDFontColour&);
ErrorCode SetObjectFormat(RDReportDefinition&, RDReportObject&, const RDReportObjectFormat&);
// Nothing here calls it: ChangeTextFormatCommand aligns texts by itself.
void SetTextAlignment(RDReportDefinition&, RDTextObject&, VRAlignment);
ErrorCode RecropPicture(RDReportDefinition&, RDGraphicObject&, const PictureScale&);

// ---- Removing them
// Deletes the object. `deleted` only goes into the notice, where nobody reads it.
ErrorCode RemoveObject(RDReportDefinition&, RDReportObject&, bool deleted = true);
ErrorCode DeleteChartObjects(RDReportDefinition&);
void RemoveAllSubreportObjects(RDReportDefinition&);
void DeleteCrossTabsUsingField(RDReportDefinition&, const RDFieldDefinition&);
void DeleteObjectsUsingField(RDReportDefinition&, const RDFieldDefinition&);

}  // namespace vr

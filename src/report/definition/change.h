// What the model tells its document after a change (RDReportDefinition::Changed): a code, and with some codes
// a notice. Notices are plain data on the sender's stack; the object model shows them to its clients.
#pragma once
#include <string>
#include <vector>

#include "framework/document/history.h"
#include "platform/base/types.h"

namespace vr {

class QMObjectWithProxy;
class RDArea;
class RDAreaPair;
class RDFieldDefinition;
class RDReportDocument;
class RDReportObject;
class RDSection;

enum ChangeCode : int32_t {
  ChangeSectionHeight = 1000,   // SectionChangeNotice
  ChangeObjectInserted = 1001,  // ObjectRectNotice; also placed, or moved in the drawing order
  ChangeObjectRemoved = 1002,   // ObjectChangeEvent, before it happens
  ChangeObjectMoved = 1003,     // ObjectSectionNotice
  ChangeObjectContent = 1004,   // ReportObjectNotice
  ChangeDataDiscarding = 1005,  // before it happens
  ChangeTableName = 1008,
  ChangeDatabaseOptions = 1009,  // also when tables or their connections have changed
  ChangeFormulaAdded = 1010,
  ChangeFormulaDeleted = 1011,
  ChangeFormulaText = 1012,      // FieldTextNotice
  ChangeFormulaName = 1013,      // FieldTextNotice
  ChangeParameterEdited = 1014,  // without a notice
  ChangeParameterAdded = 1015,
  ChangeParameterDeleted = 1016,
  ChangeParameterName = 1017,  // FieldTextNotice
  ChangeFieldFormat = 1018,    // ReportObjectNotice
  ChangeGuidelines = 1019,     // GuidelineChangeNotice when a command tells it
  ChangeObjectFont = 1020,     // ReportObjectNotice
  ChangeObjectFormat = 1021,   // ObjectFormatNotice
  ChangeSortFields = 1022,
  ChangeTextEdited = 1023,  // This and the next three come with a ReportObjectNotice.
  ChangeTextSelection = 1024,
  ChangeTextFormat = 1025,
  ChangeTextAlignment = 1026,
  ChangeGroups = 1027,
  ChangeSections = 1028,  // SectionIndexNotice when only one section's options changed
  // SectionIndexNotice, before it happens. Its value is 1 if the section is deleted.
  ChangeSectionRemoved = 1029,
  ChangeGroupRemoved = 1030,  // GroupRemovalNotice, before it happens
  ChangeAreaOptions = 1031,   // AreaChangeNotice
  ChangeSubreportLinks = 1033,
  ChangePrinter = 1034,
  ChangePageMargins = 1035,
  ChangeSeveralObjects = 1037,  // the looks of several objects at once
  ChangeSavedDataDiscarded = 1038,
  ChangeReport = 1042,  // The report has other contents. ReportNotice when a subreport goes.
  ChangeTableLocations = 1043,
  ChangeGridItem = 1045,  // Nothing here sends it.
  ChangeStringCompare = 1046,
  ChangeTotalsDiscarded = 1048,    // ReportNotice
  ChangeSectionVisibility = 1049,  // SectionIndexNotice
  ChangeSuppressIfNoRecords = 1051,
  ChangeSubreportMoved = 1052,  // Sent to the subreport's own document.
  ChangeTitle = 1053,
  ChangeRunningTotalDeleted = 1056,  // also when a deleted one comes back
  ChangeRunningTotalAdded = 1057,
  ChangeRunningTotalEdited = 1058,
  ChangeRunningTotalName = 1059,  // FieldTextNotice
  ChangeSQLExpressionAdded = 1060,
  ChangeSQLExpressionDeleted = 1061,
  ChangeSQLExpressionText = 1062,  // FieldTextNotice
  ChangeSQLExpressionName = 1063,  // FieldTextNotice
  ChangeGroupingOnServer = 1064,
  ChangeParameterOptions = 1065,      // without a notice
  ChangeFieldUsed = 1067,             // FieldDefinitionNotice: its first use
  ChangeFieldUnused = 1068,           // FieldDefinitionNotice: its last use went
  ChangeRunningTotalInserted = 1069,  // as an object
  ChangeShowAllHeaders = 1070,
  ChangeRefreshState = 1072,
  ChangeObjectName = 2000,  // RenameNotice
  ChangeObjectProperties = 2001,
  ChangeSubreportName = 2002,  // RenameNotice
  ChangeReportOption = 2003,
  ChangeReportProperties = 2004,  // title, author and others that concern no page at once
  ChangeFindResult = 2005,        // FindResultNotice
  ChangeAlertName = 2006,         // RenameNotice, with the new name
  ChangeAlerts = 2007,
};

// `value` is 1 if the section is shown or suppressed by the change, or is deleted for good; else 0.
struct SectionIndexNotice : QMChangeData {
  SectionIndexNotice(RDSection& section, uint16_t meaning) : section(section) { value = meaning; }
  RDSection& section;
};
struct SectionChangeNotice : SectionIndexNotice {  // `value` holds the caller's flag.
  SectionChangeNotice(RDSection& section, int32_t previousHeight, uint16_t flag)
      : SectionIndexNotice(section, flag), previousHeight(previousHeight) {}
  int32_t previousHeight;
};
struct GuidelineChangeNotice : QMChangeData {  // `value` holds the sender's tag.
  explicit GuidelineChangeNotice(uint16_t tag) { value = tag; }
};
struct AreaChangeNotice : QMChangeData {
  explicit AreaChangeNotice(RDArea& area) : area(area) {}
  RDArea& area;
};
struct GroupRemovalNotice : QMChangeData {
  GroupRemovalNotice(RDAreaPair& pair, bool deleted, uint16_t groupNumber)
      : pair(pair), deleted(deleted), groupNumber(groupNumber) {}
  RDAreaPair& pair;
  bool deleted;  // Nobody reads it.
  uint16_t groupNumber;
};

struct ReportObjectNotice : QMChangeData {
  explicit ReportObjectNotice(RDReportObject& object) : object(object) {}
  RDReportObject& object;
};
void TellObjectChanged(RDReportObject&, ChangeCode);  // tells its report, with such a notice
struct ObjectChangeEvent : ReportObjectNotice {
  ObjectChangeEvent(RDReportObject& object, bool deleted) : ReportObjectNotice(object), deleted(deleted) {}
  bool deleted;  // Nobody reads it.
};
struct ObjectFormatNotice : ReportObjectNotice {
  ObjectFormatNotice(RDReportObject& object, bool hadFormulas)
      : ReportObjectNotice(object), hadConditionalFormulas(hadFormulas) {}
  bool hadConditionalFormulas;
};
struct ObjectRectNotice : ReportObjectNotice {
  ObjectRectNotice(RDReportObject& object, RDSection* section, const Rect& rect)
      : ReportObjectNotice(object), section(section), rect(rect) {}
  RDSection* section;
  Rect rect;
};
// Section and rectangle are those from before the move. `value` holds the caller's flags: commands give 0 for
// a move that is only a step of a larger change, and else 1 (MoveNotice in commands/object_place.h).
struct ObjectSectionNotice : ObjectRectNotice {
  ObjectSectionNotice(RDReportObject&, uint16_t flags, uint16_t tag);  // Made before a move, from the object.
  ObjectSectionNotice(RDReportObject& object, RDSection* section, const Rect& rect, bool hadFormulas,
                      uint16_t flags)
      : ObjectRectNotice(object, section, rect), hadConditionalFormulas(hadFormulas) {
    value = flags;
  }
  bool hadConditionalFormulas;
  uint16_t tag = 0;  // The sender may use it freely. Commands give 1 when typing has caused the move.
};

// Sends ChangeObjectMoved after a move. A subreport's own document hears of it too.
void tellObjectMoved(ObjectSectionNotice&);

struct ReportNotice : QMChangeData {
  explicit ReportNotice(RDReportDocument& report) : report(report) {}
  RDReportDocument& report;
};
struct RenameNotice : QMChangeData {
  RenameNotice(QMObjectWithProxy& object, std::string name) : object(object), name(std::move(name)) {}
  QMObjectWithProxy& object;
  std::string name;  // The name from before the change.
};
struct FieldDefinitionNotice : QMChangeData {
  explicit FieldDefinitionNotice(RDFieldDefinition& field) : field(field) {}
  RDFieldDefinition& field;
};
struct FieldTextNotice : FieldDefinitionNotice {
  FieldTextNotice(RDFieldDefinition& field, std::string before)
      : FieldDefinitionNotice(field), before(std::move(before)) {}
  std::string before;  // The field's name or text before the change.
};
// Nothing here sends it: changes of a parameter come without a notice. Clients would get both texts.
struct ParameterFieldNotice : FieldTextNotice {
  ParameterFieldNotice(RDFieldDefinition& field, std::string text, std::string secondText)
      : FieldTextNotice(field, std::move(text)), secondText(std::move(secondText)) {}
  std::string secondText;
};
struct FindResultNotice : QMChangeData {
  std::vector<RDReportObject*> found;
};

}  // namespace vr

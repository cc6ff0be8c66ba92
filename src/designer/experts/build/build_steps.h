// The steps that turn an expert's settings into a report, in their order. Each answers its first failure, and
// what it has done by then stays. Lengths are twips.
#pragma once
#include <unordered_map>
#include <unordered_set>

#include "designer/experts/report_expert_info.h"
#include "platform/base/types.h"

namespace vr {

class InsertObjectCommand;
class LogicalFont;
class RDFieldObject;
class RDGroupAreaPair;
class RDReportObject;
class RDSection;

struct ExpertBuild {
  static constexpr int32_t kGap = 240;  // between columns, and between one object and the next below

  RDReportDocument& document;
  RDReportDefinition& report;
  ReportExpertInfo& settings;
  std::unordered_map<const RDFieldDefinition*, int32_t> columns = {};  // where each field's column begins
  // So many of the chosen groups, counted from the outermost, get areas of their own: BuildGroups finds out.
  // The records are only sorted by the others.
  uint16_t groupsWithAreas = 0;
  std::unordered_set<const RDFieldDefinition*> placedFields = {};  // by an earlier run; they stay
  bool keepsStyle = false;  // Nobody has chosen another one than that of the earlier run.
  // Where the headings of an earlier run stood, how they looked, and what the user has made of them.
  struct Headings {
    int32_t top, height;
    LogicalFont* font;
    Color colour;
  };
  std::optional<Headings> earlierHeadings = {};
  std::vector<std::pair<const RDFieldDefinition*, RDReportObject*>> headings = {};  // that this run has made
  std::unordered_map<const RDFieldDefinition*, std::string> editedHeadings = {};

  bool IsFor(std::initializer_list<ExpertKind> kinds) const {
    return std::ranges::count(kinds, settings.expertKind) > 0;
  }
  // Whether the style arranges the fields in columns. In letters and forms they stay where they are put.
  bool HasColumns() const { return !IsFor({ExpertKind::FormLetter, ExpertKind::Form}); }
};

// ---- What an earlier run has made (earlier_run.cpp)
ErrorCode RemovePreviousExpertObjects(ExpertBuild&);
ErrorCode ClearPreviousSummaries(ExpertBuild&);  // the report's totals that are not chosen again
ErrorCode UpdatePreviousGroups(ExpertBuild&);    // Deletes those that are not chosen again, and their order.

// ---- Fields (cube_fields.cpp, field_layout.cpp, label_layout.cpp)
// For cubes that are read as tables: by which aliases fields show their members, and how many of them.
ErrorCode ApplyCubeSettings(ExpertBuild&);
// The size of a value of the field, with that many characters if it is a text.
Size MeasureSampleText(const RDReportDefinition&, const RDFieldDefinition&, uint32_t length);
// A text may be longer than the sample for which its field has room. It then goes on in further lines.
void LetLongTextsGrow(const RDSection&, const RDFieldDefinition&);
ErrorCode BuildStandardLayout(ExpertBuild&);
// Where portrait has no room for readable columns, the page is turned. Call it before a style narrows them.
ErrorCode TurnCrowdedPage(ExpertBuild&);
// Where a subreport has no page header, the style leaves its headings alone.
ErrorCode PutHeadingsAboveColumns(ExpertBuild&);
ErrorCode BuildMailLabelLayout(ExpertBuild&);
void SetUpLabelPage(ExpertBuild&);
void ShowOnlyDetails(ExpertBuild&);  // Labels stay on their sheet then.

// ---- Groups and totals (groups.cpp)
// Whether both are the same summary, also as a percentage.
bool IsSameSummary(const GroupWizardSortItem&, const GroupWizardSortItem&);
// Null: the group does not show that total. Of the report only the first section of its footer counts: grand
// totals elsewhere are the user's.
RDFieldObject* FindShown(const RDAreaPair&, const GroupWizardSortItem&);
// The report's group for each of these; null: there is none.
std::vector<RDGroupAreaPair*> FindGroups(const RDReportDefinition&, const QMOwnerArray<GroupWizardInfo>&);
ErrorCode BuildGroups(ExpertBuild&);
ErrorCode BuildTotals(ExpertBuild&);
ErrorCode BuildSortFields(ExpertBuild&);
void ApplyDrillDownHiding(ExpertBuild&);

// ---- The title (title.cpp)
// It stands above a chart or a cross-tab that begins the report. Styles put it into the page's header, below.
ErrorCode PlaceTitle(ExpertBuild&);
int32_t BelowTitle(const RDSection&);  // where the next object may begin; 0 without a title

// ---- Objects (grids.cpp, charts.cpp, area_contents.cpp, subreport.cpp)
ErrorCode BuildCrossTab(ExpertBuild&);
ErrorCode BuildOlapGrid(ExpertBuild&);
ErrorCode BuildExpertCharts(ExpertBuild&);
ErrorCode BuildAreaTexts(ExpertBuild&);
ErrorCode BuildAreaPictures(ExpertBuild&);
ErrorCode InsertLetterheadPicture(ExpertBuild&);
ErrorCode BuildSubreport(ExpertBuild&);
// Before the group is deleted. The expert's subreport stands in the report's footer then.
ErrorCode MoveSubreportOutOf(ExpertBuild&, const RDAreaPair& group);

// ---- Putting objects into sections (placing.cpp)
// Styles hide a section as long as it is empty.
ErrorCode ShowSection(ExpertBuild&, const RDSection&);
// Runs the command, and gives the object that it has made.
ErrorCode InsertObject(ExpertBuild&, InsertObjectCommand&&, RDReportObject*&);
bool Overlap(const Rect&, const Rect&);
// Where the lowest object ends. Page numbers do not count, nor does `skipped`.
int32_t LowestObjectBottom(const RDSection&, const RDReportObject* skipped = nullptr);
// The place that is asked for, or else the same below all objects, if one stands there.
Rect FindFreePlace(const RDSection&, const Rect&, const RDReportObject* moved = nullptr);

}  // namespace vr

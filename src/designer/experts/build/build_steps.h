// The steps that turn an expert's settings into a report, in their order. Each answers its first failure, and
// what it has done by then stays. Lengths are twips.
#pragma once
#include <unordered_map>
#include <unordered_set>

#include "designer/experts/report_expert_info.h"
#include "platform/base/types.h"

namespace vr {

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
  std::unordered_set<const RDFieldDefinition*> placedFields = {};  // those of a form, which stay
  // What an earlier run leaves to this one: where its headings stood, and what the user has made of them.
  std::optional<int32_t> headingTop = {};
  std::unordered_map<const RDFieldDefinition*, std::string> editedHeadings = {};

  bool IsFor(std::initializer_list<ExpertKind> kinds) const {
    return std::ranges::count(kinds, settings.expertKind) > 0;
  }
};

// ---- What an earlier run has made (earlier_run.cpp)
// In a form the fields that are still chosen stay where they are. All others are placed anew.
ErrorCode RemovePreviousExpertObjects(ExpertBuild&);
ErrorCode ClearPreviousSummaries(ExpertBuild&);  // the report's totals that are not chosen again
ErrorCode UpdatePreviousGroups(ExpertBuild&);    // Deletes those that are not chosen again, and all sorts.

// ---- Fields (alias_tables.cpp, field_layout.cpp, label_layout.cpp)
ErrorCode ApplyAliasTables(ExpertBuild&);  // in whose words fields of cubes show their members
// The size of a value of the field, with that many characters if it is a text.
Size MeasureSampleText(const RDReportDefinition&, const RDFieldDefinition&, uint32_t length);
ErrorCode BuildStandardLayout(ExpertBuild&);
ErrorCode BuildMailLabelLayout(ExpertBuild&);
void SetUpLabelPage(ExpertBuild&);
void ShowOnlyDetails(ExpertBuild&);  // Labels stay on their sheet then.

// ---- Groups and totals (groups.cpp)
// Whether both are the same summary, also as a percentage.
bool IsSameSummary(const GroupWizardSortItem&, const GroupWizardSortItem&);
RDFieldObject* FindShown(const RDSection&,
                         const GroupWizardSortItem&);  // null: the section has no such total
// The report's group for each of these; null: there is none.
std::vector<RDGroupAreaPair*> FindGroups(const RDReportDefinition&, const QMOwnerArray<GroupWizardInfo>&);
ErrorCode BuildGroups(ExpertBuild&);
ErrorCode BuildTotals(ExpertBuild&);
ErrorCode BuildSortFields(ExpertBuild&);
void ApplyDrillDownHiding(ExpertBuild&);

// ---- Objects (grids.cpp, charts.cpp, area_contents.cpp, subreport.cpp)
ErrorCode BuildCrossTab(ExpertBuild&);
ErrorCode BuildOlapGrid(ExpertBuild&);
ErrorCode BuildExpertCharts(ExpertBuild&);
ErrorCode BuildAreaTexts(ExpertBuild&);
ErrorCode BuildAreaPictures(ExpertBuild&);
ErrorCode InsertLetterheadPicture(ExpertBuild&);
ErrorCode BuildSubreport(ExpertBuild&);

// ---- Room in a section (free_room.cpp)
// Where the lowest object ends. Page numbers do not count, nor does `skipped`.
int32_t LowestObjectBottom(const RDSection&, const RDReportObject* skipped = nullptr);
// The place that is asked for, or else the same below all objects, if one stands there.
Rect FindFreePlace(const RDSection&, const Rect&, const RDReportObject* moved = nullptr);

}  // namespace vr

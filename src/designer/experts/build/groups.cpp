// The steps that make the expert's groups with their totals, and the orders of groups and records.
#include "designer/experts/build/build_steps.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/groups/group_commands.h"
#include "report/commands/groups/insert_summary.h"
#include "report/commands/objects/move_resize.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/objects/field_object.h"

namespace vr {
namespace {

using Summaries = QMOwnerArray<GroupWizardSortItem>;

// Tells whether the object shows this very summary. Both must be percentages or both not. A
// percentage must also have the same base group, with a negative base read as 0, and then the
// summary beneath it is compared. Objects without a field, or with a field of another kind, never
// match.
bool showsChosen(const RDReportObject& object, const GroupWizardSortItem& item) {
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(object.GetFieldDefinition());
  if (!summary || summary->IsPercentage() != item.uses.isPercentage) return false;
  if (item.uses.isPercentage) {  // It summarizes a summary.
    if (std::max<int16_t>(summary->GetPercentageBaseGroup(), 0) != item.uses.percentageBase) return false;
    // From here on `summary` is the inner summary, since the operands that the item holds describe
    // what is summed and not the percentage made from it.
    summary = dynamic_cast<const RDSummaryFieldDefinition*>(summary->GetSummarizedField());
    if (!summary) return false;
  }
  SummaryOperands operands = summary->GetOperands();
  // The flag is cleared in this copy alone. Left in, a hierarchical summary in the report would
  // not be recognized, and the caller would insert a second one.
  operands.hierarchical = vrHierarchicalSummaryNone;  // The expert's settings do not say whether it is one.
  return operands == item.GetSummary();
}

// Totals stand below their columns, on one line. Several of one column take a line each.
class TotalPlaces {
 public:
  // New totals line up with the highest total in the footer, or start at 0 when it has none. The
  // snapshot decides whether totals without a column begin at the middle of the first column or at
  // the left edge.
  TotalPlaces(const ExpertBuild& build, const RDSection& footer) : build_(build), footer_(footer) {
    int32_t top = INT32_MAX;
    for (auto& object : footer.GetObjects())
      if (isTotalObject(*object)) top = std::min(top, object->GetPosition().y);
    if (top < INT32_MAX) top_ = top;
    if (build.settings.snapshot) x_ = middleOfFirstColumn();
  }

  // Gives the rectangle for one total. The caller has to run the command for it before asking for
  // the next, because the search for a free line looks at the objects that the footer holds at
  // that moment. Two calls in a row without that could return the same place.
  Rect next(const RDFieldDefinition& field, VRSummaryType operation, const RDReportObject* present) {
    const Size size = sizeOfNewTotal(build_.report, field, operation);
    const auto column = build_.columns.find(&field);
    const bool hasColumn = column != build_.columns.end();
    // A total that is there already keeps its place and size unless the style has arranged a
    // column for its field. A field in `placedFields` keeps its total where it is even then.
    if (present && (!hasColumn || !build_.HasColumns() || build_.placedFields.contains(&field)))
      return present->GetContentRect();
    const int32_t left = hasColumn ? column->second : x_;
    x_ += size.cx + ExpertBuild::kGap;
    Rect rect{left, 0, left + size.cx, size.cy};
    // An existing total follows its column sideways and takes the new size, but stays on its own
    // line.
    if (present) return rect.moved({0, present->GetPosition().y});
    // Each try goes one height of the new total further down. With `top_` at 100 and a height of
    // 220, a total in the way at 100 sends the new one to 320, and another one there to 540.
    rect = rect.moved({0, top_});
    while (isTaken(rect)) rect = rect.moved({0, size.cy});
    return rect;
  }

 private:
  static bool isTotalObject(const RDReportObject& object) {
    const RDFieldDefinition* field = object.GetFieldDefinition();
    return field && field->IsSummaryField();
  }
  // Where totals without a column begin. The style of an earlier run has made the first column wide: a total
  // in its left half would come before the group's name.
  int32_t middleOfFirstColumn() const {
    // The leftmost object wins, whatever its section. Drawing objects and totals are passed over,
    // as they say nothing about where a column begins. An object at 200 that is 2000 wide gives
    // 1200.
    const RDReportObject* first = nullptr;
    const auto take = [&](const RDSection& section) {
      for (auto& object : section.GetObjects())
        if (!object->IsDrawingObject() && !isTotalObject(*object) &&
            (!first || object->GetPosition().x < first->GetPosition().x))
          first = &*object;
    };
    for (auto& section : build_.report.GetDetailArea()->GetHeaderArea().GetSections()) take(*section);
    // Without a usable object in the details, the footer's own objects serve, and 0 is the result
    // if these give none either.
    if (!first) take(footer_);
    return first ? first->GetPosition().x + first->GetWidth() / 2 : 0;
  }
  // Where the style arranges columns, it makes room for totals that are wider than theirs.
  bool isTaken(const Rect& rect) const {
    // Text and other objects that are not totals do not block a place. With arranged columns, a
    // total counts only if it has the same left edge, so a wide neighbour that reaches into this
    // column does not push the new total down a line.
    return std::ranges::any_of(footer_.GetObjects(), [&](auto& object) {
      const Rect other = object->GetContentRect();
      return isTotalObject(*object) && (build_.HasColumns() ? other.left == rect.left : true) &&
             Overlap(other, rect);
    });
  }

  const ExpertBuild& build_;
  const RDSection& footer_;
  int32_t top_ = 0;  // of the highest total that is there
  int32_t x_ = 0;    // of the next total without a column
};

// Nobody has placed the total, and the user has not made another one of it.
bool staysUnplaced(const ReportExpertInfo& settings, const GroupWizardSortItem& item) {
  // The base of a percentage is not compared here, unlike in `IsSameSummary`.
  const auto isSame = [&](auto& earlier) {
    return earlier->uses.unplaced && earlier->uses.isPercentage == item.uses.isPercentage &&
           earlier->GetSummary() == item.GetSummary();
  };
  // Both sides have to be unplaced: the item now, and an equal one in any group of the snapshot.
  // Without a snapshot nothing is held back, so a first run inserts each total.
  return item.uses.unplaced && settings.snapshot &&
         std::ranges::any_of(settings.snapshot->groups,
                             [&](auto& group) { return std::ranges::any_of(group->summaries, isSame); });
}

// Level 0 is the report itself, and level n is the group at index n - 1. Totals go to the first
// section of the footer. One that fails does not stop those after it, and the first failure is
// what the caller gets.
ErrorCode insertTotals(ExpertBuild& build, uint16_t level, const Summaries& totals) {
  const LogicalFont* font = GetNewObjectFont(*build.report.GetFontManager(), NewObjectFontSlot::SummaryField);
  const RDAreaPair& pair = *build.report.GetAreaPairForLevel(level);
  const auto& sections = pair.GetFooterArea().GetSections();
  if (!font || sections.IsEmpty()) return QMSetError(error::memoryFull);
  const RDSection& footer = *sections[0];
  TotalPlaces places(build, footer);
  ErrorCode failure = 0;
  for (auto& item : totals) {
    RDFieldDefinition* field = item->GetField();
    // For a summary of a summary, the column to stand below is that of the field summarized, so
    // one layer is taken off before the place is looked up.
    if (field && field->IsSummaryField())
      field = static_cast<RDSummaryFieldDefinition*>(field)->GetSummarizedField();
    // In a group this searches the header before the footer, so a total shown in both counts as
    // placed in the header and is skipped below.
    const RDFieldObject* present = FindShown(pair, *item);
    // A summary that the user has placed elsewhere, such as in the header, stays there.
    if (!field || (present && present->GetSection() != &footer) ||
        (level > 0 && staysUnplaced(build.settings, *item)))
      continue;
    const SummaryOperands summary = item->GetSummary();
    const Rect rect = places.next(*field, summary.operation, present);
    SummaryChoice choice{summary.operation, summary.second, summary.parameter};
    // `percentageOf` is left unset for plain summaries, whose base has no meaning.
    if (item->uses.isPercentage) choice.percentageOf = item->uses.percentageBase;
    std::unique_ptr<QMCommand> command;
    if (present)
      command =
          std::make_unique<MoveResizeCommand>(build.document, *present, MoveResizeRequest{.rect = rect});
    else  // `true`: a summary that the footer has already goes to the rectangle.
      command = std::make_unique<InsertSummaryCommand>(
          build.document, QMCommand::kNoName, NewSummary{*field, choice, font->GetKey(), rect, true}, level);
    // Run at once and not gathered, so that `places` sees this total when it looks for the next
    // free line.
    const ErrorCode e = ReportExpertInfo::RunCommand(std::move(command));
    if (!failure) failure = e;
  }
  return failure;
}

// `place` counts from 0, but the chart's place counts groups from 1: a chart at place 1 belongs to
// the group at index 0.
bool needsArea(const ReportExpertInfo& settings, int32_t place) {
  const GroupWizardInfo& group = *settings.groups[place];
  return !group.summaries.IsEmpty() || group.options.GetSortDirection() == vrSpecifiedOrder ||
         group.content.HasContent() || group.existing ||
         (settings.subreport && group.subreport != GroupWizardInfo::Subreport::None) ||
         (settings.chart.IsWanted() && settings.chart.choice.place == place + 1);
}

// Groups are dropped from the innermost end only, up to the first that needs its areas. If the
// first and third of four groups need them, the count is 3: the second stays because a group
// inside it does. `BuildSortFields` turns the dropped ones into orders of records. With an OLAP
// grid no group is dropped.
uint16_t countGroupsWithAreas(const ReportExpertInfo& settings) {
  int32_t count = settings.groups.GetSize();
  if (settings.expertKind == ExpertKind::Olap && settings.olapGrid) return uint16_t(count);
  while (count > 0 && !needsArea(settings, count - 1)) --count;
  return uint16_t(count);
}

}  // namespace

// The base group matters for percentages alone; two plain summaries are equal even if their bases
// differ.
bool IsSameSummary(const GroupWizardSortItem& a, const GroupWizardSortItem& b) {
  return a.GetSummary() == b.GetSummary() && a.uses.isPercentage == b.uses.isPercentage &&
         (!a.uses.isPercentage || a.uses.percentageBase == b.uses.percentageBase);
}

// Searches all sections of a group's header and then of its footer. For a pair that is not a
// group's, it looks at the first section of the footer and nowhere else. Null means that the
// summary is not shown there.
RDFieldObject* FindShown(const RDAreaPair& pair, const GroupWizardSortItem& item) {
  const auto findIn = [&](const RDSection& section) -> RDFieldObject* {
    for (auto& object : section.GetObjects())
      if (showsChosen(*object, item)) return dynamic_cast<RDFieldObject*>(object.get());
    return nullptr;
  };
  if (!pair.IsGroupPair()) {
    const auto& footer = pair.GetFooterArea().GetSections();
    return footer.IsEmpty() ? nullptr : findIn(*footer[0]);
  }
  for (const bool header : {true, false})
    for (auto& section : pair.GetArea(header).GetSections())
      if (RDFieldObject* found = findIn(*section)) return found;
  return nullptr;
}

// Groups of equal conditions are matched first, and then those by the same field: a group that the user has
// changed from weeks to months is still the same.
std::vector<RDGroupAreaPair*> FindGroups(const RDReportDefinition& report,
                                         const QMOwnerArray<GroupWizardInfo>& groups) {
  // The result runs parallel to `groups`, with null for a group that the report lacks. A pair is
  // given out once, so two groups by the same field never share one.
  std::vector<RDGroupAreaPair*> found(size_t(groups.GetSize()));
  // The pass has to be the outer loop. Take wanted groups by week and by month of one date, and a
  // report that has the month: group by group, the week would claim the month's pair by its field.
  // This way the month gets it first and the week stays null.
  for (const bool fieldOnly : {false, true})
    for (size_t i = 0; i < found.size(); ++i)
      for (uint16_t n = 0; RDGroupAreaPair* pair = found[i] ? nullptr : report.GetGroupAreaPair(n); ++n)
        if (!std::ranges::count(found, pair) &&
            pair->IsSameGroupAs(groups[int32_t(i)]->options, /*ignoreOrder=*/true, fieldOnly))
          found[i] = pair;
  return found;
}

// Changes or inserts the groups, puts them in order, and adds their totals last. Later steps rely
// on the result: the first `groupsWithAreas` groups of the report match those of the settings,
// index by index.
ErrorCode BuildGroups(ExpertBuild& build) {
  QMOwnerArray<GroupWizardInfo>& groups = build.settings.groups;
  const uint16_t count = build.groupsWithAreas = countGroupsWithAreas(build.settings);
  // Found before any command runs, so null still marks the groups that are new when their headers
  // are set up below.
  const std::vector<RDGroupAreaPair*> present = FindGroups(build.report, groups);
  for (int32_t i = 0; i < count; ++i) {
    GroupWizardInfo& group = *groups[i];
    if (build.IsFor({ExpertKind::Olap}) && !group.existing) group.shown = false;  // until it gets a grid
    // A specified order without its specified groups cannot be carried out. The settings
    // themselves change, but the count above is already made, so the group keeps its areas.
    if (group.options.GetSortDirection() == vrSpecifiedOrder && !group.options.GetSpecifiedGroups())
      group.options.SetSortDirection(vrAscendingOrder);
    std::unique_ptr<QMCommand> command;
    // The expert has no choices for repeating the header, keeping the group together or the
    // indent, so the pair's present values are handed back with the change.
    if (const RDGroupAreaPair* pair = present[size_t(i)])
      command = std::make_unique<ChangeGroupCommand>(
          build.document, *pair,
          ChangeGroupCommand::Change{group.options, pair->repeatGroupHeader, pair->keepGroupTogether,
                                     pair->groupIndent});
    else
      command = std::make_unique<InsertGroupCommand>(build.document, NewGroup{.options = group.options});
    if (auto e = ReportExpertInfo::RunCommand(std::move(command))) {
      // Other steps fetch pairs by index up to this count and use them without a check. If 3
      // groups were planned and the report has 1, the count becomes 1, and the other two are
      // treated as orders of records.
      build.groupsWithAreas = std::min(count, build.report.GetNumberOfGroups());  // Later steps go on.
      return e;
    }
  }
  // Matched afresh, as the inserted groups have pairs only now. Groups of the report that are not
  // among the first `count` follow behind, in their present order, so that the new order names
  // each pair.
  std::vector<RDGroupAreaPair*> order = FindGroups(build.report, groups);
  order.resize(count);
  for (uint16_t n = 0; RDGroupAreaPair* pair = build.report.GetGroupAreaPair(n); ++n)
    if (!std::ranges::count(order, pair)) order.push_back(pair);
  if (auto e = ReportExpertInfo::RunCommand(std::make_unique<ReorderGroupCommand>(build.document, order)))
    return e;
  for (uint16_t i = 0; i < count; ++i)  // No page ends with the heading of a new group.
    if (!present[i]) order[i]->GetHeaderArea().GetOptions().edit().keepTogether = true;
  // Totals come after the reordering, because a level finds its group by position: before it,
  // level 1 could be another group.
  ErrorCode failure = 0;
  for (uint16_t i = 0; i < count; ++i)
    if (!groups[i]->summaries.IsEmpty()) {
      const ErrorCode e = insertTotals(build, uint16_t(i + 1), groups[i]->summaries);
      if (!failure) failure = e;
    }
  return failure;
}

// Grand totals use level 0, where `insertTotals` does not hold back unplaced ones.
ErrorCode BuildTotals(ExpertBuild& build) {
  if (build.settings.grandTotals.IsEmpty()) return 0;
  return insertTotals(build, 0, build.settings.grandTotals);
}

// The expert does not show orders of records by a group's field, such as by the day within each month.
static void keepHiddenSorts(const ExpertBuild& build, QMOwnerArray<RDSortField>& sorts) {
  const auto isHidden = [&](const RDSortField& sort) {
    const auto groups = std::span(build.settings.groups.begin(), build.groupsWithAreas);
    return std::ranges::any_of(groups, [&](auto& group) {
      return group->existing && group->options.GetConditionField() == sort.GetField();
    });
  };
  // A hidden order returns to its former index, or to the end if the new list is shorter: one that
  // was at index 2 goes to index 1 of a list of one. The index matters, since earlier orders take
  // precedence. Copies are added, as the new list owns its items.
  const QMOwnerArray<RDSortField>& former = build.report.GetRecordSortFields();
  for (int32_t i = 0; i < former.GetSize(); ++i)
    if (isHidden(*former[i]))
      sorts.InsertAt(At{std::min(i, sorts.GetSize())}, std::make_unique<RDSortField>(*former[i]));
}

// Needs the group order that `BuildGroups` has set, since group i of the settings is looked up as
// pair i of the report. The report's lists are replaced at the very end, so an error on the way
// leaves both as they were.
ErrorCode BuildSortFields(ExpertBuild& build) {
  QMOwnerArray<RDSortField> recordSorts, groupSorts;
  for (uint16_t i = 0; i < build.settings.groups.GetSize(); ++i) {
    const GroupWizardInfo& group = *build.settings.groups[i];
    if (i >= build.groupsWithAreas) {
      const VRSortDirection direction = group.options.GetSortDirection();
      if (direction != vrOriginalOrder)  // It leaves the records as they come.
        recordSorts.Add(std::make_unique<RDSortField>(group.options.GetConditionField(), direction));
      continue;
    }
    for (auto& item : group.summaries) {
      if (!item->IsSorted()) continue;
      RDSummaryFieldDefinition* summary = nullptr;
      if (auto e = build.report.GetFieldManager().GetGroupSummaryField(build.report.GetGroupAreaPair(i),
                                                                       item->GetSummary(), summary))
        return e;
      groupSorts.Add(std::make_unique<RDSortField>(summary, item->sortDirection));
    }
  }
  // Has to come before the new orders are set, because it reads the former ones from the report.
  keepHiddenSorts(build, recordSorts);
  // The lists only point to the sorts; the two arrays above own them until the function returns.
  const auto listOf = [](const QMOwnerArray<RDSortField>& sorts) {
    std::vector<const RDSortField*> list;
    for (auto& sort : sorts) list.push_back(sort.get());
    return list;
  };
  build.report.SetRecordSortFields(listOf(recordSorts));
  build.report.SetGroupSortFields(listOf(groupSorts));
  return 0;
}

void ApplyDrillDownHiding(ExpertBuild& build) {
  // The edit flips the state and does not set it, so the present state is checked first. Otherwise
  // a second run would undo the first.
  const auto show = [&](RDArea& area, bool shown) {
    if (area.IsDrillDownVisible() != shown) ToggleAreaHideForDrillDown(build.report, area);
  };
  for (uint16_t i = 0; i < build.groupsWithAreas; ++i) {
    const RDGroupAreaPair& pair = *build.report.GetGroupAreaPair(i);
    RDArea &header = pair.GetHeaderArea(), &footer = pair.GetFooterArea();
    // With a kept style, one visible area is enough for the group to count as shown. A hidden
    // header over a visible footer is then left alone if the group is to be shown, but both areas
    // are hidden if it is not.
    const bool shown = build.settings.groups[i]->shown;
    // The style of a table has hidden only the headers.
    if (build.keepsStyle && shown == (header.IsDrillDownVisible() || footer.IsDrillDownVisible())) continue;
    show(header, shown);
    show(footer, shown);
  }
  // The details follow their setting even where the style is kept.
  show(build.report.GetDetailArea()->GetHeaderArea(), build.settings.detailShown);
}

}  // namespace vr

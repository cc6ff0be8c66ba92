/*
 * Works out how deep into its groups a report needs records, as ranges of levels that begin at the
 * report itself (level 0), pass through its groups (1 for the outermost) and end at the details.
 * GroupLevelUsage first walks the areas and notes for each level what is shown, what is used and
 * what keeps state. LevelSearch then tries one rule after another on these notes; a rule can push
 * the current level deeper, never back. Whatever level is left when the rules for the levels so
 * far are done ends a range, and the search goes on one level below it. ComputeLevelRanges runs
 * such a search for one pass, and the same usage can serve several passes.
 */
#include "report/sources/grouping_levels.h"

#include "database/definition/database_definition.h"
#include "formula/run/code.h"
#include "formula/ufl/definition.h"
#include "formula/ufl/libraries.h"
#include "report/bands/areas.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/fields/constant_fields.h"
#include "report/fields/database_field.h"
#include "report/fields/formula_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "report/formats/field_format.h"
#include "report/needs/automation.h"
#include "report/objects/report_object.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/objects/xml_source.h"
#include "report/text/text_object.h"
#include "values/value_order.h"

namespace vr {
namespace {

// Fields that are only summarized are left out: the server that forms the groups reads those itself.
constexpr FieldWalk kShownFields{.formatFormulas = true};
// Totals of these kinds can be made from those of inner groups: sums and counts are added up, and
// the largest of the maxima is the maximum. Any operation that is not listed makes checkSummary
// ask for the details.
constexpr VRSummaryType kServerOperations[] = {vrSTSum, vrSTMaximum, vrSTMinimum, vrSTCount};

// Answers null for unused formulas and for those evaluated before records are read, besides fields
// that are no formulas. So the callers need not test for these again.
const RDFormulaFieldDefinition* asRecordFormula(const RDFieldDefinition& field) {
  auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field);
  return formula && formula->IsUsed() && !formula->IsEvaluatedBeforeReadingRecords() ? formula : nullptr;
}

// Whether the formula calls OnFirstRecord or OnLastRecord.
bool asksWhereItStands(const RDFormulaFieldDefinition& formula) {
  // Without compiled code the loop does not run, and the answer is no.
  const FLCode* code = formula.GetCompiled().code.get();
  for (uint32_t at = 0; code && at < code->size();) {
    const FLInstruction instruction = code->Decode(at);
    if (instruction.opcode == FLOpcode::CallFunction &&
        (instruction.function == FLFunctionId::OnFirstRecord ||
         instruction.function == FLFunctionId::OnLastRecord))
      return true;
    // Instructions have different lengths. Any other step could land inside one and read its
    // operands as an opcode.
    at = instruction.next;
  }
  return false;
}

// A function that no library knows counts as one without state.
bool callsWithState(uint16_t function) {
  const FLUserFunctionDef* known = FLUserFunctionLibraries::GetFunction(function);
  return known && known->keepsState;
}

// Whether the formula goes on with what it had for another record.
bool keepsState(const RDFormulaFieldDefinition& formula) {
  // Merely reading a global variable does not count here. checkFormula covers that case by the
  // level at which the variable is assigned.
  return formula.GetProperties().AssignsGlobalOrShared ||
         std::ranges::any_of(formula.GetCompiled().userFunctions, callsWithState);
}

// Such a formula runs once for each record that arrives. One that adds 1 each time ends at 1000
// for 1000 records, but at 10 if a server delivers them as 10 groups.
bool countsReadRecords(const RDFormulaFieldDefinition& formula) {
  return formula.IsEvaluatedWhileReadingRecords() && keepsState(formula);
}

// A hidden area still begins pages for those that follow it.
bool breaksPagesByFormula(const RDArea& area) {
  using enum SectionOption;
  // Only breaks that depend on a formula count, in the area or in one of its sections. The reset
  // of the page number is looked up in the area alone.
  const RDSectionOptions& options = area.GetOptions();
  const auto hasBreak = [](const RDSectionOptions& one) {
    return one.HasFormula(NewPageBefore) || one.HasFormula(NewPageAfter);
  };
  return hasBreak(options) || options.HasFormula(ResetPageNumberAfter) ||
         std::ranges::any_of(area.GetSections(),
                             [&](auto& section) { return hasBreak(section->GetSectionOptions()); });
}

// A text object is judged by its own setting and never gets to the format. For other objects, a
// formula for the attribute is enough, whatever it would answer, since nothing is evaluated here.
bool comparesRecords(const RDReportObject& object) {
  if (const auto* text = dynamic_cast<const RDTextObject*>(&object)) return text->GetSuppressIfDuplicated();
  const RDFieldFormat* format = object.GetFieldFormat();
  return format && (format->common->suppressIfDuplicated ||
                    format->common.HasFormula(CommonAttribute::SuppressIfDuplicated));
}

bool comparesRecords(const RDAreaPair& pair) {
  for (const RDArea* area : {&pair.GetHeaderArea(), &pair.GetFooterArea()})
    for (auto& section : area->GetSections())
      if (std::ranges::any_of(section->GetObjects(), [](auto& object) { return comparesRecords(*object); }))
        return true;
  return false;
}

// The XML export writes fields into attributes of areas that don't show them.
void collectXmlFields(const RDReportDefinition& report, const RDXmlTag& tag, FieldCollector& fields) {
  for (const RDXmlAttribute& attribute : tag.GetAttributes())
    if (const RDReportObject* source = FindXmlSource(report, attribute))
      source->GetUsedFields(fields, kShownFields);
}

// One section with a format event is enough. The answer holds for the whole report, because
// nothing tells which fields a handler will read.
bool hasHandlers(const RDReportDefinition& report) {
  return report.GetDocument()->HasEventSinks() ||
         std::ranges::any_of(report.GetSections(),
                             [](const RDSection* section) { return hasFormatEvent(*section); });
}

// Collects the fields that an area pair shows or exports. A group's own options may name others.
void collectShown(const RDReportDefinition& report, const RDAreaPair& pair, FieldCollector& fields) {
  // The qualified name bypasses the override of a group's pair, so that the fields of its options,
  // such as the one it groups by, are not taken for shown. checkSingleValues relies on this;
  // otherwise every group would seem to show its condition field.
  pair.RDAreaPair::VisitUsedFields(fields, kShownFields, /*withSections=*/true);
  for (RDArea* area : {&pair.GetHeaderArea(), &pair.GetFooterArea()}) {
    collectXmlFields(report, area->GetXmlTag(), fields);
    for (auto& section : area->GetSections()) {
      collectXmlFields(report, section->GetXmlTag(), fields);
      for (auto& object : section->GetObjects()) collectXmlFields(report, *object->GetXmlTag(), fields);
    }
  }
}

// The group tree has the names of all groups, also of those that no section shows.
void collectName(const RDGroupAreaPair& group, FieldCollector& fields) {
  const RDGroupOptions& options = group.GetGroupOptions();
  if (options.groupNameSource == RDGroupOptions::kNameFromFormula && options.GetGroupNameFormula())
    options.GetGroupNameFormula()->EnumerateFields(fields, kShownFields);
}

// Of texts that differ in letter case only, a server's group has one, and all records may have another.
bool isLinkedBySpelling(const RDReportDefinition& report) {
  // Say the records have "Ab" and "AB". The server's single group passes one of them to the
  // subreport, which tells them apart and finds only part of its records. Links to parameters are
  // left out, as their values do not come from the records.
  const auto tellsSpellings = [](const RDSubreportObject* object) {
    const RDReportDefinition* subreport = object->GetSubreportDefinition();
    const RDSubreportPromptingVarLinkObject* links = object->GetPromptingVarLinks();
    return links && subreport && !subreport->IsCaseInsensitiveCompare() &&
           std::ranges::any_of(links->GetLinks(), [](auto& link) {
             const RDFieldDefinition* field = link->GetMainReportField();
             return field && !field->IsPromptingVarField() && IsStringOrMemoType(field->GetValueType());
           });
  };
  return report.IsCaseInsensitiveCompare() &&
         std::ranges::any_of(report.GetSubreportObjects(), tellsSpellings);
}

// Answers 0 for a key that is missing, which raise() ignores, so callers can pass the result on
// unchecked.
template <class Map>
uint16_t levelIn(const Map& levels, const typename Map::key_type& key) {
  auto found = levels.find(key);
  return found == levels.end() ? 0 : found->second;
}

// Good for one run: afterwards level_ is one past the details, and a second run would answer no
// ranges. It refers to the usage and the trace without copying them, so both must outlive it.
class LevelSearch {
 public:
  LevelSearch(const GroupLevelUsage& usage, LevelPass pass, const LevelTrace& trace)
      : usage_(usage),
        report_(usage.report),
        trace_(trace),
        pass_(pass),
        forQueries_(pass != LevelPass::Formatting),
        details_(usage.detailLevel) {}

  // The rules for the report as a whole come first, because the loop over the levels starts with
  // the level they leave. There is always at least one range, and the last one ends at the
  // details.
  LevelRanges run() {
    const bool detailsShown = report_.GetDetailArea() && !report_.GetDetailArea()->IsHidden();
    // Without server grouping the search starts at the details, so that no later rule matters and
    // the only range is {0, details_}.
    const bool fromDetails = detailsShown || pass_ == LevelPass::QueriesWithoutServerGrouping;
    raise(fromDetails ? details_ : innermostShownLevel(), "Group visibility");
    if (forQueries_ && !report_.GetPerformGroupingOnServer())
      raise(details_, "Grouping on server turned off");
    if (forQueries_ && report_.GetDocument()->IsSubreport() && isSelectedByParameters())
      raise(details_, "Links select");
    if (forQueries_ && isLinkedBySpelling(report_))
      raise(details_, "A subreport tells apart what is one group");
    if (const RDFormulaFieldDefinition* search = report_.GetRecordSearchFormula();
        forQueries_ && search && !search->GetFormulaText().empty())
      raise(details_, "A search looks at each record");
    // Goes from the details upwards, so the first hit is the deepest and ends the loop. With
    // level_ 1 and such breaks at levels 2 and 3, level 3 raises level_ to 3, and level 2 is no
    // longer below it.
    for (uint16_t hidden = details_; hidden > level_; --hidden)
      if (usage_.breaksPagesByFormula[hidden]) raise(hidden, "A hidden area may begin a page");
    // Not restricted to queries: what sets the variable has to run even where its level is hidden.
    raise(usage_.sharedLevel, "Sets a shared variable");
    if (forQueries_ && usage_.hasHandlers) raise(details_, "A client's handler may read any field");
    // This formula is in none of the collected lists, so the fields to which it refers are checked
    // along with it. The same goes for the alerts' formulas.
    checkField(report_.GetGroupSelectionFormula(), true);
    checkFields(usage_.pageFields);
    checkSingleValues(usage_.pageFields);
    if (forQueries_ && usage_.pageComparesRecords) raise(details_, "Compares with the record before");
    for (const Ref<RDReportAlert>& alert : report_.GetReportAlerts()) {
      checkField(alert->GetConditionFormula(), true);
      checkField(alert->GetMessageFormula(), true);
    }

    // The first range serves the report as it is shown. Who drills down to its last level needs the next one,
    // which goes at least one level deeper. Fields of a level may need deeper records, and so move the end of
    // the range.
    LevelRanges ranges;
    // With three groups, details_ is 4. If level_ is 1 and a field of level 1 needs level 2, the
    // inner loop goes on to level 2 and the first range is {0, 2}. Then from and level_ become 3,
    // which gives {0, 3}, and at last {0, 4}. Levels before `from` were checked for an earlier
    // range.
    for (uint16_t from = 0; level_ <= details_; from = ++level_) {
      for (uint16_t i = from; i <= level_ && !atDetails(); ++i) {
        if (forQueries_ && usage_.comparesRecords[i]) raise(details_, "Compares with the record before");
        // Level i belongs to group i - 1, counted from 0. The loop stops at the details, so i is a
        // group's level here and the pair exists.
        if (forQueries_ && i > 0) checkGroupCondition(*report_.GetGroupAreaPair(i - 1));
        checkFields(usage_.fieldsByLevel[i]);
        // Takes the shown fields and not all used ones, among which is the condition field of the
        // group itself.
        checkSingleValues(usage_.shownByLevel[i]);
      }
      // Must follow the inner loop, since only then is it known which levels the range leaves out.
      if (forQueries_) checkHiddenLevels();
      ranges.push_back({0, level_});
    }
    return ranges;
  }

 private:
  bool atDetails() const { return level_ >= details_; }

  // The level is compared as a signed number before it is narrowed, so a caller may pass 0 or less
  // to no effect. Anything beyond the details is cut to them. The trace hears only of rules that
  // changed the level, so a rule that is missing there may still apply.
  void raise(int32_t to, std::string_view reason) {
    if (to <= level_ || atDetails()) return;
    level_ = uint16_t(std::min<int32_t>(to, details_));
    if (trace_) trace_(level_, reason);
  }

  // Whether a selection has parameters. Then a server may select for some of their values and not for others,
  // and links give a subreport other values for each record.
  bool isSelectedByParameters() const {
    // Either selection may be missing. Parameters are also found in the formulas on which a
    // selection rests, since the fields are enumerated from the selection as a whole.
    FieldCollector fields;
    for (RDFormulaFieldDefinition* selection :
         {report_.GetRecordSelectionFormula(), report_.GetSupplementarySelectionFormula()})
      if (selection) selection->EnumerateFields(fields, {});
    return std::ranges::any_of(fields, [](auto* field) { return field->IsPromptingVarField(); });
  }

  // Answers 1 at least: there is no query for the report's totals alone.
  uint16_t innermostShownLevel() const {
    // With four groups of which the inner two are hidden, this goes from 4 over 3 to 2. Without
    // groups it starts at 0, and the answer 1 is then the level of the details.
    uint16_t level = details_ - 1;
    while (level > 1 && report_.GetGroupAreaPair(level - 1)->IsHidden()) --level;
    return std::max<uint16_t>(level, 1);
  }

  // Who opens a group sees totals of it, and of what is around it, as they were computed before, and counts
  // of all records. The server computes the totals that are shown.
  void checkHiddenLevels() {
    const auto isShown = [&](const RDFieldDefinition* total) {
      const auto has = [&](const FieldCollector& fields) {
        return std::ranges::count(fields, total) > 0;
      };
      // The end is one past level_, so the last level of the range counts as shown.
      return has(usage_.pageFields) ||
             std::any_of(usage_.fieldsByLevel.begin(), usage_.fieldsByLevel.begin() + level_ + 1, has);
    };
    // Concerns totals of groups inside the range which nothing in it shows, so that no query would
    // deliver them. A null field is not missing, which allows for totals without a second field.
    const auto isMissing = [&](const RDFieldDefinition* field) {
      auto* total = dynamic_cast<const RDSummaryFieldDefinition*>(field);
      return total && total->GetAreaPair() && total->GetGroupNumber() <= level_ && !isShown(total);
    };
    // Once the range ends at the details, nothing is hidden and the loop does not run.
    for (uint16_t hidden = level_ + 1; hidden <= details_; ++hidden)
      for (RDFieldDefinition* field : usage_.fieldsByLevel[hidden]) {
        // A percentage of an inner total has the total around it as its second field.
        auto* total = dynamic_cast<const RDSummaryFieldDefinition*>(field);
        if (total && (isMissing(total) || isMissing(total->GetSecondarySummarizedField())))
          return raise(details_, "A hidden level shows a total of a group around it");
        if (auto* formula = asRecordFormula(*field); formula && countsReadRecords(*formula))
          return raise(details_, "A hidden level counts the records that are read");
      }
  }

  bool isDictionaryFormula(const RDFieldDefinition& field) const {
    auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(&field);
    bool isFormula = false;
    // If the call itself answers nonzero, the column counts as a formula whatever isFormula holds,
    // and the grouping goes to the details.
    return column &&
           (report_.GetDatabaseDefinition().IsDictionaryFormula(column->GetFieldHandle(), isFormula) ||
            isFormula);
  }

  // A group stays with the server only if it is on a plain column and in an order other than the
  // original or a specified one. The null test must stay first, as the tests after it use the
  // field.
  void checkGroupCondition(const RDGroupAreaPair& group) {
    const RDGroupOptions& options = group.GetGroupOptions();
    const RDFieldDefinition* field = options.GetConditionField();
    if (!field) return raise(details_, "Grouping on null conditionfield");
    if (field->IsFormulaField()) return raise(details_, "Grouping on a formula");
    if (isDictionaryFormula(*field)) return raise(details_, "Grouping on a formula field in a dictionary");
    if (options.GetSortDirection() == vrOriginalOrder) return raise(details_, "Original order group");
    if (options.GetSortDirection() == vrSpecifiedOrder) return raise(details_, "Specified value group");
    // Groups can be sorted by a total that no section shows, so it is checked here. Totals of
    // groups below the range wait until a later range reaches them.
    for (auto& sort : report_.GetGroupSortFields()) {
      auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(sort->GetField());
      if (summary && summary->GetAreaPair() && summary->GetGroupNumber() <= level_) checkField(summary, true);
    }
  }

  void checkFields(const FieldCollector& fields) {
    for (RDFieldDefinition* field : fields) checkField(field, false);
  }

  // The tests are no alternatives: a field passes through each that fits its type, and for queries
  // also through checkServerGives. References are checked without following them again, so the
  // recursion ends there.
  void checkField(RDFieldDefinition* field, bool withReferences) {
    if (!field || !field->IsUsed() || atDetails()) return;
    if (auto* formula = asRecordFormula(*field)) checkFormula(*formula);
    if (auto* special = dynamic_cast<RDSpecialVarFieldDefinition*>(field)) checkSpecial(*special);
    if (auto* total = dynamic_cast<RDRunningTotalFieldDefinition*>(field)) checkRunningTotal(*total);
    if (forQueries_)
      checkServerGives(*field);
    else if (auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(field);
             summary && !summary->GetAreaPair())
      checkCharted(summary->GetSummarizedField());
    if (!withReferences) return;
    FieldCollector references;
    field->EnumerateFields(references, kShownFields);
    checkFields(references);
  }

  // A chart of details reads its group's records again, if it shows what is evaluated while printing. It
  // begins with the running totals and variables of the page (GroupStart), which must have gone through the
  // records before it.
  void checkCharted(RDFieldDefinition* value) {
    if (value && value->IsEvaluatedWhilePrintingRecords()) checkField(value, true);
  }

  void checkFormula(const RDFormulaFieldDefinition& formula) {
    // Neighbouring records are needed for formatting as well, whereas the next two rules concern
    // only what a query delivers.
    if (formula.GetProperties().UsesPreviousOrNext) raise(details_, "Refers to the record before or after");
    if (forQueries_ && asksWhereItStands(formula)) raise(details_, "Refers to the first or last record");
    if (forQueries_ && countsReadRecords(formula)) raise(details_, "Counts the records that are read");
    // If a group footer shows a variable to which a formula in the details adds, the variable's
    // level is that of the details, and the range must reach them for the footer to be right.
    for (auto& variable : formula.GetCompiled().variables)
      raise(levelIn(usage_.variableLevels, variable.get()),
            "Refers to formula variable that is modified at lower level");
    for (uint16_t function : formula.GetCompiled().userFunctions)
      raise(levelIn(usage_.sideEffectLevels, function), "Formula has UFL with side effects");
  }

  void checkSpecial(const RDSpecialVarFieldDefinition& special) {
    if (special.GetSpecialType() == vrSVTRecordNumber)
      raise(details_, "Reference to RecordN special var field");
    // Needs the innermost group, as groups of all levels are counted. In a report without groups
    // this is level 0 and changes nothing.
    if (special.GetSpecialType() == vrSVTGroupNumber)
      raise(details_ - 1, "Reference to GroupN special var field");
  }

  // Only a total that is evaluated on a change of group, and reset on one or not at all, can do
  // without details. Evaluated for group 2 and reset for group 1, it needs level 2.
  void checkRunningTotal(const RDRunningTotalFieldDefinition& total) {
    const RDRunningTotalCondition &evaluate = total.GetEvaluateCondition(),
                                  &reset = total.GetResetCondition();
    const bool resetsByGroup = reset.GetConditionKind() == vrRTEvalOnChangeOfGroup;
    if (evaluate.GetConditionKind() != vrRTEvalOnChangeOfGroup ||
        (!resetsByGroup && reset.GetConditionKind() != vrRTEvalNoCondition))
      return raise(details_, "Running total needs detail level records");
    if (resetsByGroup) raise(reset.GetGroupNumber(), "Running total resets on change of group");
    raise(evaluate.GetGroupNumber(), "Running total evaluates on change of group");
  }

  void checkServerGives(const RDFieldDefinition& field) {
    if (auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field))
      checkSummary(*summary);
    else if (field.IsGroupNameField())
      raise(groupLevelOf(field), "Reference to group name field at lower level");
    else if (field.IsSQLExpressionField() ||
             (field.IsDatabaseField() && !field.IsEvaluatedBeforeReadingRecords()))
      checkColumn(field);
  }

  // No return is needed after a rule fires, since raise() does nothing once the details are
  // reached. The last rule serves an outer section that shows a total of an inner group.
  void checkSummary(const RDSummaryFieldDefinition& summary) {
    if (!summary.GetAreaPair()) raise(details_, "Crosstab or detail chart");
    if (summary.GetSummarizedField() && summary.GetSummarizedField()->IsFormulaField())
      raise(details_, "Summarizing a formula");
    if (std::ranges::count(kServerOperations, summary.GetSummaryOperation()) == 0)
      raise(details_, "Summary operation not supported");
    raise(summary.GetGroupNumber(), "Summary refers to inner group");
  }

  // A server that groups delivers a column only if some group is on it. With groups on country and
  // city, a city shown at level 1 is found at index 1 and raises the level to 2. If two groups are
  // on the same field, the outer one is found.
  void checkColumn(const RDFieldDefinition& field) {
    auto group = std::ranges::find(usage_.conditionFields, &field);
    if (group == usage_.conditionFields.end()) return raise(details_, "Reference to field from details");
    raise(int32_t(group - usage_.conditionFields.begin()) + 1,
          "Reference to field from lower grouping level");
    if (field.IsDatabaseField() && field.GetValueType() == FieldType::Boolean)
      raise(details_, "Can't do group by on boolean or bit fields");
  }

  // Of the dates of a week, a section shows that of its first or last record. A server that groups by dates
  // does not tell which one that is.
  void checkSingleValues(const FieldCollector& shown) {
    if (!forQueries_) return;
    for (const RDFieldDefinition* field : shown)
      if (std::ranges::count(usage_.conditionFields, field))
        raise(levelOfSingleValues(*field), "Shows one of several values of a group's field");
  }

  // That of the outermost group whose records all have the same value of the field, or the details.
  uint16_t levelOfSingleValues(const RDFieldDefinition& field) const {
    // With a date grouped by month at level 1 and by its exact value at level 2, the answer is 2:
    // a month holds several dates. checkColumn would be content with level 1, so this rule is
    // needed besides it.
    const uint16_t exact = ValueOrder::Exact(field.GetValueType(), nullptr).condition;
    for (uint16_t n = 0; const RDGroupAreaPair* group = report_.GetGroupAreaPair(n); ++n) {
      const RDGroupOptions& options = group->GetGroupOptions();
      if (options.GetConditionField() == &field && options.GetCondition() == exact &&
          !reordersOthers(options, n + 1))
        return n + 1;
    }
    return details_;
  }

  // "Others" has the values of several groups. Groups within it bring these into another order.
  bool reordersOthers(const RDGroupOptions& options, uint16_t level) const {
    // The last test asks whether there is a group within this one. With three groups, details_ is
    // 4: level 2 has one, level 3 has none.
    return usage_.ordersOthers && options.GetTopOrBottomN() && !options.DiscardsOtherGroups() &&
           level + 1 < details_;
  }

  const GroupLevelUsage& usage_;
  RDReportDefinition& report_;
  const LevelTrace& trace_;
  const LevelPass pass_;
  const bool forQueries_;
  const uint16_t details_;
  uint16_t level_ = 0;
};

}  // namespace

// The vectors have an entry for level 0 and one for the details: with two groups, detailLevel is 3
// and they have four. Members are initialized in the order of their declaration, so detailLevel
// must be declared before the vectors it sizes.
GroupLevelUsage::GroupLevelUsage(RDReportDefinition& report)
    : report(report),
      detailLevel(report.GetNumberOfGroups() + 1),
      shownByLevel(detailLevel + 1),
      fieldsByLevel(detailLevel + 1),
      breaksPagesByFormula(detailLevel + 1),
      comparesRecords(detailLevel + 1),
      hasHandlers(vr::hasHandlers(report)) {
  if (const RDAreaPair* page = report.GetPageAreaPair()) {
    collectShown(report, *page, pageFields);
    pageComparesRecords = vr::comparesRecords(*page);
  }
  // Must come before the loop, which copies the shown fields of level 0 into fieldsByLevel.
  collectXmlFields(report, report.GetXmlTag(), shownByLevel[0]);
  // Entry n belongs to level n + 1. A group without a condition field still gets its null entry;
  // checkColumn computes levels from the positions, which would shift otherwise.
  for (uint16_t n = 0; const RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n)
    conditionFields.push_back(group->GetGroupOptions().GetConditionField());

  // Must go from the outside in: later levels overwrite earlier ones, so that sharedLevel and both
  // maps end with the deepest level. A variable assigned at levels 1 and 3 is left with 3.
  for (uint16_t level = 0; level <= detailLevel; ++level) {
    if (const RDAreaPair* pair = report.GetAreaPairForLevel(level)) {
      collectShown(report, *pair, shownByLevel[level]);
      if (level > 0 && level < detailLevel)
        collectName(*report.GetGroupAreaPair(level - 1), shownByLevel[level]);
      fieldsByLevel[level] = shownByLevel[level];
      // This call is virtual, unlike the one in collectShown, and so adds the fields of a group's
      // options. They go into fieldsByLevel only, after the copy. The sections are left out
      // because the copy already has their fields.
      pair->VisitUsedFields(fieldsByLevel[level], kShownFields, /*withSections=*/false);
      comparesRecords[level] = vr::comparesRecords(*pair);
      breaksPagesByFormula[level] =
          vr::breaksPagesByFormula(pair->GetHeaderArea()) || vr::breaksPagesByFormula(pair->GetFooterArea());
    }
    for (const RDFieldDefinition* field : fieldsByLevel[level]) {
      const RDFormulaFieldDefinition* formula = asRecordFormula(*field);
      if (!formula) continue;
      if (formula->GetProperties().AssignsShared) sharedLevel = level;
      // Every variable of a formula that assigns a global or shared one is noted, even those it
      // only reads. That can ask for a deeper level than needed, but misses none.
      if (formula->GetProperties().AssignsGlobalOrShared)
        for (auto& variable : formula->GetCompiled().variables) variableLevels[variable.get()] = level;
      for (uint16_t index : formula->GetCompiled().userFunctions)
        if (callsWithState(index)) sideEffectLevels[index] = level;
    }
  }
}

// The usage is only read, so it can be computed once and passed in for each pass. An empty trace
// is allowed.
LevelRanges ComputeLevelRanges(const GroupLevelUsage& usage, LevelPass pass, const LevelTrace& trace) {
  return LevelSearch(usage, pass, trace).run();
}

}  // namespace vr

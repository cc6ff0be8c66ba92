/*
 * Takes one random step in the design of a report and answers in words what it was. designRandomly
 * undoes, redoes, or picks the report or one of its subreports and has a command made for it,
 * either by designCrossTab or by an edit of kEdits called on a Person. A null command is told as
 * "nothing"; otherwise the command is submitted, and a true result from SubmitCommand means it was
 * refused. Two edits, newFormula and runningTotal, submit a command of their own first, because
 * the field they then insert must exist. The order of kEdits and of the draws decides what a seed
 * does.
 */
#include "random_designs.h"

#include "chance.h"
#include "cross_tab_designs.h"
#include "framework/draw/font_manager.h"
#include "random_charts.h"
#include "report/bands/areas.h"
#include "report/commands/fields/formula_commands.h"
#include "report/commands/fields/running_total_commands.h"
#include "report/commands/fields/sort_records.h"
#include "report/commands/fields/subreport_links.h"
#include "report/commands/formats/insert_field.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/groups/change_summary.h"
#include "report/commands/groups/insert_summary.h"
#include "report/commands/objects/clear_objects.h"
#include "report/commands/sections/format_sections.h"
#include "report/commands/sections/section_order.h"
#include "report/commands/sections/section_visibility.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_field.h"
#include "report/formats/font_colour.h"
#include "report/formats/section_options.h"
#include "report/objects/field_object.h"
#include "report/objects/subreport_object.h"
#include "support/hosted_report.h"
#include "support/test_report.h"
#include "text_ids.h"

namespace vr {
namespace random_designs {

using Command = std::unique_ptr<QMCommand>;

// The names with "@" are formulas. In a report without them, field() gives sales.id instead.
constexpr const char* kColumns[] = {"sales.name",   "sales.country", "sales.price",
                                    "sales.pieces", "sales.day",     "sales.stock",
                                    "people.born",  "@Letters",      "@Even"};
// otherFormula can turn "Letters" into a text, so a total may be asked of a field that is no
// number.
constexpr const char* kNumbers[] = {"sales.pieces", "sales.price", "sales.stock", "@Letters"};

// Makes commands for one document. It keeps references, so the document and the Chance must
// outlive it. The edits answer null if the report has nothing for them to work on.
class Person {
 public:
  Person(RDReportDocument& document, Chance& chance) : document_(document), chance_(chance) {}

  Command subtotal() {
    constexpr VRSummaryType kTotals[] = {vrSTSum,   vrSTAverage,       vrSTMaximum, vrSTMinimum,
                                         vrSTCount, vrSTDistinctCount, vrSTDMedian};
    SummaryChoice choice{.operation = chance_.any(kTotals)};
    // Both levels are drawn even if only the first is used below. They may be equal.
    const uint16_t levels[] = {anyLevel(), anyLevel()};
    // A percentage needs a level outside its own: for level 2 that is 0 or 1, and level 0 has
    // none. The whole choice is replaced here, so the operation drawn above no longer counts.
    if (levels[0] && chance_.oneIn(3)) choice = {.percentageOf = uint16_t(chance_.below(levels[0]))};
    const NewSummary summary{.field = field(chance_.any(kNumbers)),
                             .choice = choice,
                             .font = font(),
                             .rect = anyPlace(),
                             .moveExisting = chance_.oneIn(2)};
    return std::make_unique<InsertSummaryGroupCommand>(document_, textId::insertSubtotalCaption, summary,
                                                       std::span(levels).first(chance_.oneIn(3) ? 2 : 1));
  }
  Command otherTotal() {
    std::vector<RDReportObject*> shown;
    // Only totals that are shown somewhere can be changed, since the command takes the object and
    // not the field.
    for (RDFieldObject* object : fieldObjects())
      if (object->GetFieldDefinition()->IsSummaryField()) shown.push_back(object);
    if (shown.empty()) return nullptr;
    constexpr VRSummaryType kTotals[] = {vrSTSum, vrSTMaximum, vrSTCount, vrSTDistinctCount};
    SummaryChoice choice{.operation = chance_.any(kTotals)};
    // Drawn from all levels, and not only from those outside the total as in subtotal.
    if (chance_.oneIn(3)) choice.percentageOf = anyLevel();
    return std::make_unique<ChangeSummaryCommand>(document_, *shown[chance_.below(shown.size())], choice);
  }

  Command newGroup() {
    RDFieldDefinition& by = field(chance_.any(kColumns));
    const RDGroupOptions options(&by, anyPeriod(by), anyDirection());
    return std::make_unique<InsertGroupCommand>(
        document_, NewGroup{options, chance_.oneIn(2), chance_.oneIn(2), chance_.oneIn(2)});
  }
  Command otherGroup() {
    RDGroupAreaPair* const group = anyGroup();
    if (!group) return nullptr;
    // A copy, so the group itself is untouched until the command runs.
    RDGroupOptions options(group->GetGroupOptions());
    // Named groups go with a specified order, which a direction or a field drawn here would
    // replace.
    if (options.GetSpecifiedGroups() || options.hierarchical) return nullptr;
    if (chance_.oneIn(2)) options.SetSortDirection(anyDirection());
    if (chance_.oneIn(3)) {
      RDFieldDefinition& by = field(chance_.any(kColumns));
      options.SetConditionField(&by);
      // The period has to follow the field: one drawn for a date would be left on a column of
      // names.
      options.SetCondition(anyPeriod(by));
    }
    return std::make_unique<ChangeGroupCommand>(
        document_, *group, ChangeGroupCommand::Change{options, chance_.oneIn(2), chance_.oneIn(2)});
  }
  Command noGroup() {
    RDGroupAreaPair* const group = anyGroup();
    if (!group || !chance_.oneIn(3)) return nullptr;  // It ends the history.
    return std::make_unique<DeleteGroupCommand>(document_, *group);
  }
  Command otherOrderOfGroups() {
    std::vector<RDGroupAreaPair*> all = groups();
    if (all.size() < 2) return nullptr;
    // Moves the outermost entry to the end: 1, 2, 3 becomes 2, 3, 1. With fewer than two groups
    // this would change nothing, hence the test above.
    std::rotate(all.begin(), all.begin() + 1, all.end());
    return std::make_unique<ReorderGroupCommand>(document_, all);
  }
  // The groups of a level by a total, or only the best of them, or as they come.
  Command rank() {
    RDGroupAreaPair* const group = anyGroup();
    if (!group || group->GetGroupOptions().hierarchical) return nullptr;
    // keys owns the sort fields and sorts only points to them, so keys has to live as long as
    // sorts is used. The pointers hold when keys grows.
    std::vector<std::unique_ptr<RDSortField>> keys;
    std::vector<const RDSortField*> sorts;
    for (RDFieldDefinition* field : fields().GetFields(FieldKind::Summary)) {
      const auto& total = static_cast<const RDSummaryFieldDefinition&>(*field);
      // Totals count groups from 1 while the options count from 0, so the totals of group 0 have
      // the number 1. The test for an empty list keeps the first numeric total in use and passes
      // over the rest.
      if (total.GetGroupNumber() == group->GetGroupOptions().GetNumber() + 1 && field->IsUsed() &&
          field->IsNumeric() && sorts.empty())
        sorts.push_back(keys.emplace_back(std::make_unique<RDSortField>(field, anyDirection())).get());
    }
    RDGroupOptions options(group->GetGroupOptions());
    // Keeping the best 1 to 3 groups needs a total to rank by. Without one N is 0, and the empty
    // list of sorts leaves the groups as they come.
    const bool keepsBest = !sorts.empty() && chance_.oneIn(2);
    options.SetTopOrBottomN(uint16_t(keepsBest ? 1 + chance_.below(3) : 0), chance_.oneIn(2));
    // Two commands go as one, under the name of the sort: first the options with their N, then the
    // sorts.
    auto all = std::make_unique<QMStepwiseGroupCommand>(document_, SortGroupsCommand::kName);
    // The header, the keeping together and the indent are handed over as they are, so that only N
    // and its direction change.
    all->Add(std::make_unique<ChangeGroupCommand>(
        document_, *group,
        ChangeGroupCommand::Change{options, group->repeatGroupHeader, group->keepGroupTogether,
                                   group->groupIndent}));
    all->Add(std::make_unique<SortGroupsCommand>(document_, sorts));
    return all;
  }

  Command sort() {
    // The id as the last key settles the order of records that are equal in the first, such as
    // several from one country.
    const RDSortField first(&field(chance_.any(kColumns)), anyDirection()), last(&field("sales.id"));
    const RDSortField* const sorts[] = {&first, &last};
    return std::make_unique<SortRecordsCommand>(document_, sorts);
  }

  Command select() {
    constexpr const char* kConditions[] = {"{sales.pieces} <> 5", "{sales.id} > 11", "{sales.name} <> \"Bo\"",
                                           "Length ({sales.name}) > 2"};
    RDFormulaFieldDefinition& formula = *definition().GetRecordSelectionFormula();
    const std::string now = formula.GetFormulaText();
    // Conditions pile up with each selection. "{sales.id} > 11" becomes "({sales.id} > 11) and
    // {sales.pieces} <> 5"; the brackets keep the old text together whatever operators it has. An
    // empty formula gets no brackets, which would not parse.
    return edit(formula, (now.empty() ? "" : "(" + now + ") and ") + chance_.any(kConditions));
  }
  Command selectGroups() {
    RDFormulaFieldDefinition& formula = *definition().GetGroupSelectionFormula();
    // An empty text takes the selection away. Otherwise a total is compared, as groups are chosen
    // by their totals and not by single records.
    return edit(formula, chance_.oneIn(3) ? "" : anyTotal() + (chance_.oneIn(2) ? " > 9" : " < 99"));
  }
  Command otherFormula() {
    // Some of these change the type of the result: "Letters" can become a text and "Even" a
    // number. Groups, totals and charts that use them then meet another type than before.
    constexpr const char* kTexts[][2] = {{"Letters", "Length ({sales.name}) + {sales.id} mod 2"},
                                         {"Letters", "Length ({sales.country})"},
                                         {"Letters", "{sales.name}"},
                                         {"Even", "{sales.id} mod 2 = 0"},
                                         {"Even", "{sales.pieces} > Length ({sales.name})"},
                                         {"Even", "{sales.pieces} mod 3"}};
    const auto& [name, text] = chance_.any(kTexts);
    // A subreport may lack the formula, and then there is nothing to edit.
    RDFormulaFieldDefinition* const formula = fields().FindFormulaFieldByName(name);
    return formula ? edit(*formula, text) : nullptr;
  }
  // A formula with a total, in any section. Its name doesn't depend on how many formulas there are: steps
  // that can be undone keep some that an opened report lacks.
  Command newFormula() {
    // Takes the first free number: with "Told 0" and "Told 2" present the name is "Told 1".
    int number = 0;
    while (fields().FindFormulaFieldByName("Told " + std::to_string(number))) ++number;
    // The total is drawn whether or not the text chosen below uses it.
    const std::string name = "Told " + std::to_string(number), total = anyTotal();
    // Among these are formulas for different times of evaluation: some can be worked out from a
    // record, others need totals or the printed order. Of the two with the variable all, one adds
    // to it and the other only shows it, so what the second shows depends on where both stand.
    const std::string texts[] = {total + " * 2",
                                 "if " + total + " > 9 then {sales.name}",
                                 "{sales.pieces} % Sum ({sales.pieces})",
                                 "WhilePrintingRecords; NumberVar all := all + {sales.pieces}; all",
                                 "WhilePrintingRecords; NumberVar all; all",
                                 "RecordNumber",
                                 "GroupNumber",
                                 "Previous ({sales.name})",
                                 "OnLastRecord"};
    // Submitted here and not returned, since InsertFieldCommand needs a field that exists. If it
    // is refused, the answer is null and the step is told as "nothing". The formula is a step
    // apart from its insertion, so it stays if the insertion is refused.
    if (document_.SubmitCommand(
            std::make_unique<NewFormulaCommand>(document_, name, FormulaText{chance_.any(texts)})))
      return nullptr;
    return insert(*fields().FindFormulaFieldByName(name));
  }
  Command column() { return insert(field(chance_.any(kColumns))); }

  Command runningTotal() {
    const auto always = makeRef<RDRunningTotalCondition>(vrRTEvalNoCondition),
               reset = makeRef<RDRunningTotalCondition>(vrRTEvalNoCondition),
               evaluate = makeRef<RDRunningTotalCondition>(vrRTEvalNoCondition);
    // Without a condition the total runs through the whole report. With one it starts again at
    // each change of the group drawn, if the report has any.
    if (RDGroupAreaPair* const group = chance_.oneIn(2) ? anyGroup() : nullptr) {
      reset->SetConditionKind(vrRTEvalOnChangeOfGroup);
      reset->SetGroupArea(group);
    }
    // The total then takes a value only when this column changes, and not with each record.
    if (chance_.oneIn(3)) {
      evaluate->SetConditionKind(vrRTEvalOnChangeOfField);
      evaluate->SetConditionField(&field(chance_.any(kColumns)));
    }
    const RunningTotalRequest request{
        {&field(chance_.any(kNumbers)), chance_.oneIn(2) ? vrSTSum : vrSTCount}, *evaluate, *reset};
    const std::vector<RDFieldDefinition*>& known = fields().GetFields(FieldKind::RunningTotal);
    // Half of the time a total that exists is edited in place. It is found by name, and no new
    // object is put on the report.
    if (!known.empty() && chance_.oneIn(2))
      return std::make_unique<EditRunningTotalCommand>(
          document_, known[chance_.below(known.size())]->GetName(), request);
    // Numbered by how many there are: with two running totals known, the next is "So far 2".
    const std::string name = "So far " + std::to_string(known.size());
    if (document_.SubmitCommand(std::make_unique<NewRunningTotalCommand>(document_, name, request)))
      return nullptr;
    // The command above has succeeded, so the name must be found.
    return insert(*findNamedField(definition(), FieldKind::RunningTotal, name));
  }

  // Of a section, or of its area, which are one where it is alone.
  Command sectionOption() {
    constexpr SectionOption kOptions[] = {SectionOption::Suppress,
                                          SectionOption::NewPageAfter,
                                          SectionOption::NewPageBefore,
                                          SectionOption::KeepTogether,
                                          SectionOption::ResetPageNumberAfter,
                                          SectionOption::PrintAtBottomOfPage,
                                          SectionOption::SuppressIfBlank};
    // A section may be drawn from an area with several, and the choice below between area and
    // section rests on that.
    RDSection& section = anySection();
    RDArea& area = *section.GetArea();
    std::unique_ptr<RDSectionOptions> options;
    // A lone section and its area are formatted as one, so the combined options take both.
    // Otherwise one of the two is copied, the area one time in three.
    if (area.GetSections().GetSize() == 1) {
      options = std::make_unique<RDCombinedSectionOptions>(area.GetOptions(), section.GetDesignOptions());
    } else {
      options = std::make_unique<RDSectionOptions>();
      options->Assign(chance_.oneIn(3) ? area.GetOptions() : section.GetDesignOptions());
    }
    // Either plain flags are set or a single option gets a formula, not both in one step.
    if (chance_.oneIn(3)) {
      options->edit().suppress = chance_.oneIn(4);
      options->edit().newPageAfter = chance_.oneIn(4);
      options->edit().keepTogether = chance_.oneIn(2);
    } else {
      const std::string texts[] = {anyTotal() + " > 20", "{sales.pieces} > 6", "{sales.id} mod 2 = 0",
                                   "RecordNumber mod 5 = 0", "PageNumber = 1"};
      RDFormulaFieldDefinition* formula = nullptr;
      // A format formula belongs to its option and has no name of its own. It is added to the
      // field manager right here, ahead of the command, because SetFormula needs a field to point
      // to.
      must(fields().AddFormulaField(std::string(kUnnamedFormula), {FLFormulaKind::Format, kFlagAttribute},
                                    formula));
      formula->SetFormulaText(chance_.any(texts));
      // Any text may meet any option, for instance a page break after each record with an even id.
      options->SetFormula(chance_.any(kOptions), formula);
    }
    // Starts from the present columns and layout, as the command takes them along with the section
    // and would otherwise change them too.
    SectionFormatting wanted = formatting();
    // The section is named by its area and its index in it. The item owns the edited options from
    // here on.
    wanted.items.push_back({&area, section.GetIdentifier().index, std::move(options), true});
    return std::make_unique<FormatSectionsCommand>(document_, std::move(wanted));
  }
  Command showSection() { return std::make_unique<ShowHideSectionCommand>(document_, anySection()); }
  Command showArea() {
    // The area is the one of a random section, so an area with more sections is drawn more often.
    const RDArea& area = *anySection().GetArea();
    return std::make_unique<AreaCommand>(document_, textId::hideSections, area);
  }
  Command newSection() {
    return std::make_unique<InsertSectionCommand>(document_, *anySection().GetArea(), 0);
  }
  Command columns() {
    // What isn't set below keeps its present value. The layout is given even when multiple columns
    // are switched off.
    SectionFormatting wanted = formatting();
    wanted.multipleColumns = chance_.oneIn(2);
    wanted.layout.width = 5000;
    wanted.layout.printingDirection = int32_t(chance_.below(2));
    wanted.layout.formatGroups = chance_.oneIn(2);
    return std::make_unique<FormatSectionsCommand>(document_, std::move(wanted));
  }

  Command remove() {
    std::vector<RDReportObject*> all;
    // Subreports are passed over, so this edit leaves linkSubreport and the steps within
    // subreports something to work on.
    for (RDSection* section : definition().GetSections())
      for (const auto& object : section->GetObjects())
        if (!object->IsSubreportObject()) all.push_back(object.get());
    if (all.empty()) return nullptr;
    // The command takes a list; this is a span of one, over the element drawn.
    return std::make_unique<ClearObjectsCommand>(document_, std::span(&all[chance_.below(all.size())], 1));
  }
  Command highlight() {
    RDFieldObject* const object = anyFieldObject();
    // The rule compares numbers, so another kind of field ends the step. No second object is
    // tried.
    if (!object || !object->GetFieldDefinition()->IsNumeric()) return nullptr;
    return std::make_unique<HighlightingCommand>(
        document_, *object,
        std::vector<HighlightRule>{{.comparison = HighlightComparison::Greater,
                                    .value1 = std::to_string(chance_.below(20)),
                                    .backColour = Color{0x00FFFF}}});
  }
  Command colour() {
    RDFieldObject* const object = anyFieldObject();
    if (!object) return nullptr;
    // Changes go to this copy, and the object has its old look until the command runs.
    RDFontColour look = *object->GetFontColour();
    constexpr int32_t kColourAttribute = 1;
    const std::string texts[] = {anyTotal() + " > 9", "{sales.pieces} > 6", "{sales.id} mod 2 = 0"};
    RDFormulaFieldDefinition* formula = nullptr;
    // As in sectionOption, the formula must be in the field manager before the look can refer to
    // it.
    must(fields().AddFormulaField(std::string(kUnnamedFormula),
                                  {FLFormulaKind::Format, kColourAttribute, FormulaName::FontColor},
                                  formula));
    // With "{sales.pieces} > 6" a field is red from 7 pieces on. DefaultAttribute leaves the
    // colour set for the object itself in the other cases.
    formula->SetFormulaText("if " + chance_.any(texts) + " then Red else DefaultAttribute");
    look.SetFormula(FontAttribute::Colour, formula);
    return std::make_unique<ChangeFontColourCommand>(document_, *object, look);
  }
  Command linkSubreport() {
    const std::vector<RDSubreportObject*>& all = definition().GetSubreportObjects();
    if (all.empty()) return nullptr;
    const RDSubreportObject& object = *all[chance_.below(all.size())];
    // The parameters are those of the subreport, since a link hands a value of the main report to
    // one of them.
    const auto& parameters =
        object.GetSubreportDefinition()->GetFieldManager().GetFields(FieldKind::Parameter);
    if (parameters.empty()) return nullptr;
    const char* const column = chance_.any(kColumns);
    // A formula of the main report need not exist in the subreport, where the lookup below insists
    // on finding the name.
    if (column[0] == '@') return nullptr;
    RDFieldDefinition* compared = nullptr;
    // The same column is looked up twice: here in the subreport and through field() in the main
    // report.
    must(object.GetSubreportDefinition()->GetFieldManager().FindFieldByName(column, compared));
    const SubreportLinkRequest request{.parameter = parameters[chance_.below(parameters.size())]->GetName(),
                                       .mainField = &field(column),
                                       .comparedField = compared};
    return std::make_unique<ChangeSubreportLinkCommand>(document_, object, request);
  }

  // Wraps a function of random_charts.h as a member without arguments. Each function makes a
  // member of its own, so its address fits the type that kEdits holds.
  template <Command (*edit)(RDReportDocument&, Chance&)>
  Command chart() {
    return edit(document_, chance_);
  }

 private:
  RDReportDefinition& definition() const { return *document_.GetReportDefinition(); }
  RDFieldManager& fields() const { return definition().GetFieldManager(); }
  RDFieldDefinition& field(std::string_view name) const { return fieldOfShop(definition(), name); }
  FontKey font() const {
    return definition().GetFontManager()->GetFont({.face = "Arial", .size = 180})->GetKey();
  }
  Rect anyPlace() {
    // One of five places side by side, 0 to 8000. A left of 4000 gives a right of 5900, which
    // leaves 100 before the next. Two insertions can still draw the same place.
    const int32_t left = int32_t(chance_.below(5)) * 2000;
    return {left, 0, left + 1900, 240};
  }
  VRSortDirection anyDirection() { return chance_.oneIn(2) ? vrDescendingOrder : vrAscendingOrder; }

  std::vector<RDGroupAreaPair*> groups() const {
    std::vector<RDGroupAreaPair*> all;
    // The number of groups isn't asked for: the loop ends at the first index for which there is no
    // pair.
    for (uint16_t n = 0; RDGroupAreaPair* group = definition().GetGroupAreaPair(n); ++n) all.push_back(group);
    return all;
  }
  RDGroupAreaPair* anyGroup() {
    const std::vector<RDGroupAreaPair*> all = groups();
    return all.empty() ? nullptr : all[chance_.below(all.size())];
  }
  // Dates by the day, the month, the year ...
  int32_t anyPeriod(const RDFieldDefinition& by) {
    // The periods run from 0 to vrGCAnnually, hence the 1 added to the bound. Fields that are not
    // dates get 0.
    return by.GetValueType() == FieldType::Date ? int32_t(chance_.apart().below(vrGCAnnually + 1)) : 0;
  }
  // 0 stands for the whole report and 1 for the first group: with two groups the level is 0, 1 or
  // 2.
  uint16_t anyLevel() { return uint16_t(chance_.below(groups().size() + 1)); }
  // Gives the text of a total for use in a formula, over the whole report or over one of its
  // groups.
  std::string anyTotal() {
    // The bracket stays open for the group, which is added before it is closed.
    constexpr const char* kCalls[] = {"Sum ({sales.pieces}", "Count ({sales.id}", "Maximum ({sales.price}"};
    RDGroupAreaPair* const group = chance_.oneIn(3) ? nullptr : anyGroup();
    std::string of;
    if (group) {
      const RDGroupOptions& options = group->GetGroupOptions();
      const RDFieldDefinition& by = *options.GetConditionField();
      const std::string period = GetGroupConditionName(by.GetValueType(), options.GetCondition());
      // A group by country gives "Sum ({sales.pieces}, {sales.country})". A group with a period
      // names it too, as a third argument in quotes, so that the total matches the group as it is
      // formed.
      of = ", {" + by.GetFormulaName() + "}" + (period.empty() ? "" : ", \"" + period + "\"");
    }
    return chance_.any(kCalls) + of + ")";
  }

  SectionFormatting formatting() const {  // as it is
    const ReportSettings& settings = definition().settings;
    // Anything but the columnar kind counts as having multiple columns.
    return {.multipleColumns = settings.kind != ReportKind::Columnar, .layout = settings.layout};
  }
  RDSection& anySection() {
    const std::vector<RDSection*>& all = definition().GetSections();
    return *all[chance_.below(all.size())];
  }
  std::vector<RDFieldObject*> fieldObjects() const {
    std::vector<RDFieldObject*> all;
    for (RDSection* section : definition().GetSections())
      for (const auto& object : section->GetObjects())
        if (auto* shown = dynamic_cast<RDFieldObject*>(object.get())) all.push_back(shown);
    return all;
  }
  RDFieldObject* anyFieldObject() {
    const std::vector<RDFieldObject*> all = fieldObjects();
    return all.empty() ? nullptr : all[chance_.below(all.size())];
  }
  // Shared by the edits that put a field on the report. The section may be any, so the same field
  // can stand in a header, among the details or in a footer.
  Command insert(const RDFieldDefinition& shown) {
    return std::make_unique<InsertFieldCommand>(
        document_, shown, FieldInsertion{.section = anySection(), .rect = anyPlace(), .font = font()});
  }
  Command edit(RDFormulaFieldDefinition& formula, const std::string& text) {
    return std::make_unique<EditFormulaCommand>(document_, formula, FormulaText{text});
  }

  RDReportDocument& document_;
  Chance& chance_;
};

// The name becomes part of the answer of designRandomly, and make is called on a Person for the
// document edited. A new edit needs a method without arguments that answers a command, or null if
// it has nothing to do.
constexpr struct {
  const char* name;
  Command (Person::*make)();
} kEdits[] = {{"a subtotal", &Person::subtotal},
              {"another total", &Person::otherTotal},
              {"a group", &Person::newGroup},
              {"another group", &Person::otherGroup},
              {"a group less", &Person::noGroup},
              {"another order of groups", &Person::otherOrderOfGroups},
              {"ranked groups", &Person::rank},
              {"another sort", &Person::sort},
              {"a selection", &Person::select},
              {"a selection of groups", &Person::selectGroups},
              {"another formula", &Person::otherFormula},
              {"a new formula", &Person::newFormula},
              {"a column", &Person::column},
              {"a running total", &Person::runningTotal},
              {"an option of a section", &Person::sectionOption},
              {"a section shown or hidden", &Person::showSection},
              {"an area shown or hidden", &Person::showArea},
              {"a section", &Person::newSection},
              {"columns", &Person::columns},
              {"an object less", &Person::remove},
              {"highlighting", &Person::highlight},
              {"a colour", &Person::colour},
              {"another link", &Person::linkSubreport},
              {"a chart", &Person::chart<insertChart>},
              {"another chart", &Person::chart<changeChart>},
              {"a chart elsewhere", &Person::chart<moveChart>},
              {"a copy of a chart", &Person::chart<copyChart>}};

}  // namespace random_designs

std::string designRandomly(const client::Report& report, uint32_t seed) {
  Chance chance(seed);
  using random_designs::kEdits;
  RDReportDocument& document = documentOf(report.get());
  const uint32_t what = chance.below(6);
  // Undo and Redo give a true result when they are refused. They go to the main document, also if
  // the last edit was made in a subreport.
  if (what == 0) return document.Undo() ? "Undo (refused)" : "Undo";
  // When the second draw fails, the step goes on as an edit. So Undo takes one step in six and
  // Redo one in twelve.
  if (what == 1 && chance.oneIn(2)) return document.Redo() ? "Redo (refused)" : "Redo";
  const int32_t subreports = document.GetSubreportCount();
  // The count is tested first, so no subreport is drawn where there are none.
  const bool within = subreports && chance.oneIn(4);
  RDReportDocument& edited =
      within ? *document.GetSubreport(int32_t(chance.below(size_t(subreports)))) : document;
  // The cross-tab edits have a Chance of their own, which also decides whether one is made.
  // designCrossTab gets the main document along with the one edited.
  if (Chance own = chance.apart(); own.oneIn(4)) {
    random_designs::Command command = designCrossTab(edited, document, own);
    if (!command) return "nothing";
    return std::string(within ? "in a subreport a cross-tab" : "a cross-tab") +
           std::string(edited.SubmitCommand(std::move(command)) ? " (refused)" : "");
  }
  const auto& edit = chance.any(kEdits);
  // The Person is gone at the end of this line, so a command must not refer to it, only to the
  // document.
  random_designs::Command command = (random_designs::Person(edited, chance).*edit.make)();
  if (!command) return "nothing";
  // A refused step may read "in a subreport a column (refused)".
  return (within ? "in a subreport " : "") + std::string(edit.name) +
         std::string(edited.SubmitCommand(std::move(command)) ? " (refused)" : "");
}

}  // namespace vr

/*
 * Finds out what a report's selections of records rest on and puts it into forms that can be
 * compared. The functions that are given a report start from the selections in use.
 * AnalyseSelections turns them into ranges and DescribeSelections into a sorted list of texts;
 * both give up where variables are in play. ReadingSelection::Includes then compares two
 * selections by either form, to tell whether one covers the other.
 */
#include "engine/analysis/reading_selection.h"

#include <algorithm>

#include "engine/analysis/items/special_fields.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_terms.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_walk.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/selection/selection_analysis.h"
#include "report/sources/parameter_values.h"
#include "report/sources/parameters.h"

namespace vr {
namespace {

void addConditions(RDFormulaFieldDefinition& selection, SelectionTexts& texts) {
  const std::string& text = selection.GetFormulaText();
  const FLNodePtr tree = ParseSelectionFormula(selection);
  // Such a selection stays one text, so it matches only where the other has the very same whole
  // text.
  if (selection.GetSyntax() == FLSyntax::Basic || HasStatements(tree.get())) {
    texts.push_back(text);
    return;
  }
  // Each term is a text of its own, so that a selection with terms A and B is seen to hold all the
  // texts of one with A alone.
  for (const FLParseNode* term : CollectAndTerms(tree.get())) texts.emplace_back(textOf(*term, text));
}

// AddGround writes a single text for these two. If addSpecialValues listed the time by its value
// as well, two runs on one day would differ.
bool isMoment(VRSpecialVarType type) {
  return type == vrSVTPrintDate || type == vrSVTPrintTime;
}

bool tellsTime(const RDFieldDefinition& field) {
  if (field.IsFormulaField())
    return static_cast<const RDFormulaFieldDefinition&>(field).GetProperties().UsesCurrentDateTime;
  const auto* special = dynamic_cast<const RDSpecialVarFieldDefinition*>(&field);
  return special && isMoment(special->GetSpecialType());
}

// What a special field stands for, such as the report's title, belongs to the selection that names it.
void addSpecialValues(const FieldCollector& fields, RDReportDocument& document, SelectionTexts& texts) {
  for (const StoredSpecialField& row : kStoredSpecialFields) {
    const bool isNamed =
        !isMoment(row.type) && std::ranges::any_of(fields, [&](const RDFieldDefinition* field) {
          const auto* special = dynamic_cast<const RDSpecialVarFieldDefinition*>(field);
          return special && special->GetSpecialType() == row.type;
        });
    if (!isNamed) continue;
    const ValueBytes value = row.value(document, nullptr);
    // The type goes first, so that equal values of two different special fields stay distinct. The
    // size is passed along because a value may contain zero bytes.
    texts.push_back(std::to_string(row.type) + "\n" +
                    std::string(static_cast<const char*>(value.data()), value.size()));
  }
}

}  // namespace

std::vector<RDFormulaFieldDefinition*> SelectionsInUse(const RDFormattedReport& report) {
  std::vector<RDFormulaFieldDefinition*> selections = {
      report.GetRecordSelectionFormula(), report.GetDefinition().GetSupplementarySelectionFormula()};
  // After this, callers may dereference each entry without a check. The result may be empty, and
  // the vector does not own the formulas.
  std::erase_if(selections, [](auto* formula) { return !formula || !formula->GetCompiled().code; });
  return selections;
}

ErrorCode AnalyseSelections(const RDFormattedReport& report, const DSDataSourceParameters& parameters,
                            ServerSelectionRangeTree& tree, bool& saysAll) {
  // This is a success with nothing added to the tree; only saysAll tells the caller that the
  // ranges are incomplete.
  if (SelectsByVariables(report)) {  // Where one counts records, another may leave out none before.
    saysAll = false;
    return 0;
  }
  const ParameterContext values = ParameterContextOf(parameters);
  for (const RDFormulaFieldDefinition* selection : SelectionsInUse(report)) {
    bool analysable = false;
    if (auto e = AnalyseSelectionFormula(selection, values, tree, analysable, /*keepFormulasAsFields=*/false))
      return e;
    // The flag is only ever lowered, so the caller must set it to true beforehand. One selection
    // that cannot be analysed makes it false for both.
    saysAll &= analysable;
  }
  return 0;
}

// Gathers the formulas reached from the selections that assign a global or shared variable, then
// looks for a used formula that takes one of these variables from another formula. With `of`
// given, only takers of that evaluation level count.
bool SelectionSetsVariables(const RDFormattedReport& report, std::optional<EvaluationLevel> of) {
  const std::vector<RDFormulaFieldDefinition*> selections = SelectionsInUse(report);
  FieldCollector fields;  // The selections themselves are among them.
  for (RDFormulaFieldDefinition* selection : selections) selection->EnumerateFields(fields, {});
  std::vector<const RDFormulaFieldDefinition*> setting;
  for (const RDFieldDefinition* field : fields)
    if (field->IsFormulaField())
      if (const auto* formula = static_cast<const RDFormulaFieldDefinition*>(field);
          formula->GetProperties().AssignsGlobalOrShared)
        setting.push_back(formula);
  if (setting.empty()) return false;
  const auto takesAny = [&](RDFieldDefinition* field) {
    if (!field->IsUsed() || (of && of != field->GetEvaluationLevel())) return false;
    auto& taking = static_cast<RDFormulaFieldDefinition&>(*field);
    const auto setsAny = [&](const VariableSet& variables) {
      return std::ranges::any_of(setting, [&](const auto* formula) {
        // Those that a selection names see all records too, and leave pages what they set for the last one.
        const bool isForOthers =
            std::ranges::count(selections, formula) ||
            (formula->IsEvaluatedWhileReadingRecords() && field->IsEvaluatedWhilePrintingRecords());
        // A formula that takes only what it sets itself does not count. If a selection sets a
        // variable and a page formula shows it, the answer is yes. If a formula named by the
        // selection sets it while reading, only takers evaluated while printing count.
        return isForOthers && formula != field && MaySetAny(*formula, variables);
      });
    };
    // To follow a formula may take long. Those that it names are asked for themselves.
    VariableSet own;
    for (const auto& variable : taking.GetCompiled().variables) own.insert(variable.get());
    return setsAny(own) && setsAny(FindTakenVariables(taking));
  };
  return std::ranges::any_of(report.GetDefinition().GetFieldManager().GetFields(FieldKind::Formula),
                             takesAny) ||
         std::ranges::any_of(selections, takesAny);
}

bool SelectsByVariables(const RDFormattedReport& report) {
  // No level is given, so takers of every level count. A selection may also look back at former
  // records without any variable being shared.
  return SelectionSetsVariables(report) ||
         std::ranges::any_of(SelectionsInUse(report), [](auto* one) { return SelectsByFormerRecords(*one); });
}

bool SelectsByClock(const RDFormattedReport& report) {
  FieldCollector fields;
  for (RDFormulaFieldDefinition* selection : SelectionsInUse(report)) selection->EnumerateFields(fields, {});
  // With a fixed date of printing the answer is no, whatever the fields are.
  return !report.GetDefinition().GetDocument()->IsPrintDateFixed() &&
         std::ranges::any_of(fields, [](auto* field) { return tellsTime(*field); });
}

// What rests on the current time counts as the same for the rest of the day, unless somebody has set the date
// of printing.
void AddGround(std::span<RDFormulaFieldDefinition* const> conditions, RDReportDocument& document,
               SelectionTexts& texts) {
  // Texts are only appended here, so a caller that wants them compared by Includes must sort them
  // afterwards.
  FieldCollector fields;
  for (RDFormulaFieldDefinition* condition : conditions) condition->EnumerateFields(fields, {});
  bool countsFromDate = false;
  for (const RDFieldDefinition* field : fields) {
    countsFromDate |= tellsTime(*field);
    if (!field->IsFormulaField()) continue;
    const auto* formula = static_cast<const RDFormulaFieldDefinition*>(field);
    // The text of a condition still reads the same when a formula that it names has been altered,
    // so that formula's text is listed too. The conditions themselves are left out, as their whole
    // texts would undo the splitting into terms.
    if (!std::ranges::count(conditions, formula))
      texts.push_back(formula->GetFormulaName() + "\n" + formula->GetFormulaText());
  }
  // Without a text of its own, today's selection would seem to find the records of every other date.
  if (countsFromDate)
    texts.push_back(document.IsPrintDateFixed() ? std::to_string(document.GetPrintDate()) + " " +
                                                      std::to_string(document.GetPrintTime())
                                                : "today " + std::to_string(document.GetPrintDate()));
  addSpecialValues(fields, document, texts);
}

std::optional<SelectionTexts> DescribeSelections(const RDFormattedReport& report) {
  // No value means that texts cannot describe the selection. A report without selections gets an
  // empty list instead, which every other list includes.
  if (SelectionSetsVariables(report)) return {};
  SelectionTexts texts;
  const std::vector<RDFormulaFieldDefinition*> selections = SelectionsInUse(report);
  for (RDFormulaFieldDefinition* selection : selections) {
    // What a selection takes from a variable does not show in its text, so equal texts would not
    // mean equal records.
    if (!FindTakenVariables(*selection).empty()) return {};
    addConditions(*selection, texts);
  }
  AddGround(selections, *report.GetDefinition().GetDocument(), texts);
  // std::ranges::includes in ReadingSelection::Includes needs both lists in ascending order.
  std::ranges::sort(texts);
  return texts;
}

bool ReadingSelection::Includes(const ReadingSelection& other) const {
  if (servesAny) return true;
  // Letter case matters only if this selection compares texts; otherwise a difference in the
  // setting is ignored.
  if (comparesTexts && comparesLetterCase != other.comparesLetterCase) return false;
  // Fewer conditions find more records, so the other's list must contain all of this one's: {A}
  // here includes {A, B} there, but not the reverse. A text that stands twice here must stand
  // twice there. If the texts fail or are lacking, the ranges may still give a yes.
  return (*texts && *other.texts && std::ranges::includes(**other.texts, **texts)) ||
         (ranges && other.ranges && ranges->Includes(*other.ranges));
}

}  // namespace vr

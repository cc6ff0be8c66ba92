/*
 * Turns the values of a report's parameters into the list of questions for the dialog: those never
 * asked for drop out, and booleans of one group become a single entry. The predicates of
 * PromptedParameter derive from the settings what an entry can take; for a group they read the
 * settings of its first member. Entries point to the caller's values and do not own them, so the
 * values must outlive the list.
 */
#include "designer/parameters/prompt/prompted_parameters.h"

#include <algorithm>

#include "designer/parameters/values/value_text.h"
#include "framework/app/message.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/pick_list_order.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr int32_t kNeverPrompted = 1;  // ParameterSettings::optionWord

// The server's variables are parameters too, but without the '?' before the name, and have their values.
bool isAskedFor(const DSPromptingVarValue* value) {
  const RDPromptingVarFieldDefinition* field = value ? value->GetField() : nullptr;
  return field && field->GetFormulaName().starts_with('?') && field->settings().optionWord != kNeverPrompted;
}

// The report counts too: group 1 of the main report and group 1 of a subreport are two questions.
bool areOfOneGroup(const RDPromptingVarFieldDefinition& a, const RDPromptingVarFieldDefinition& b) {
  return a.GetReportDefinition() == b.GetReportDefinition() &&
         a.settings().groupNumber == b.settings().groupNumber;
}

// Empty for the main report. A stored procedure's parameters may belong to no report yet.
std::string subreportOf(const RDPromptingVarFieldDefinition& field) {
  const RDReportDefinition* report = field.GetReportDefinition();
  const RDReportDocument* document = report ? report->GetDocument() : nullptr;
  return document && document->IsSubreport() ? document->GetReportName() : "";
}

std::string listedName(const PromptedParameter& parameter) {
  const std::string& name = parameter.field().GetName();
  const uint16_t group = parameter.settings().groupNumber;
  const std::string subreport = subreportOf(parameter.field());
  if (subreport.empty()) return parameter.IsGroup() ? *QMFormatMessage(textId::groupEntry, group) : name;
  return parameter.IsGroup() ? *QMFormatMessage(textId::groupOfSubreport, group, subreport)
                             : *QMFormatMessage(textId::parameterOfSubreport, name, subreport);
}

}  // namespace

bool PromptedParameter::IsGroup() const {
  return field().IsAskedInGroup();
}

bool PromptedParameter::MayBeNull() const {
  return settings().parameterType == vrStoreProcedureParameter && settings().nullAllowed && !IsGroup();
}

bool PromptedParameter::TakesRanges() const {
  return field().GetValueType() != FieldType::Boolean && settings().rangeValues;
}

// One kind at least is allowed in any case: without ranges, single values are.
bool PromptedParameter::TakesDiscreteValues() const {
  return !TakesRanges() || settings().discreteAndRangeValues;
}

bool PromptedParameter::TakesList() const {
  if (IsGroup()) return !settings().exclusiveGroup;
  if (field().GetValueType() == FieldType::Boolean) return false;
  // A parameter for either one value or one range also gets the list, where the user sees which of
  // the two was entered.
  return settings().multipleValues || (TakesRanges() && TakesDiscreteValues());
}

bool PromptedParameter::IsAnswered() const {
  // A group is answered only when each member has a value. Null counts just where MayBeNull allows
  // it.
  return std::ranges::all_of(members, [&](const DSPromptingVarValue* value) {
    return value->GetDiscreteCount() || value->GetRangeCount() || (MayBeNull() && value->IsNullValue());
  });
}

std::vector<std::string> PromptedParameter::GetMemberTexts() const {
  const auto promptOf = [](const DSPromptingVarValue* value) {
    return value->GetField()->settings().prompt;
  };
  std::vector<std::string> texts;
  for (const DSPromptingVarValue* member : members) {
    std::string text = promptOf(member);
    // Prompts are compared as they stand in the settings, so a name already added to one text does
    // not hide a duplicate. The prompts Show, Show and none, for members A, B and C, give "Show
    // (A)", "Show (B)" and "(C)".
    const bool isUnique = std::ranges::count(members, text, promptOf) == 1;
    const std::string name = "(" + member->GetField()->GetName() + ")";
    if (text.empty())
      text = name;
    else if (!isUnique)
      text += " " + name;
    texts.push_back(std::move(text));
  }
  return texts;
}

std::vector<PromptedParameter> ListPromptedParameters(std::span<DSPromptingVarValue* const> values) {
  std::vector<PromptedParameter> listed;
  for (DSPromptingVarValue* value : values) {
    if (!isAskedFor(value)) continue;
    PromptedParameter own{.members = {value}};
    // Members of a group need not follow each other: a later one joins the entry that the first
    // has opened, and the entry keeps its place and name.
    const auto group = std::ranges::find_if(listed, [&](const PromptedParameter& other) {
      return own.IsGroup() && other.IsGroup() && areOfOneGroup(own.field(), other.field());
    });
    if (group != listed.end()) {
      group->members.push_back(value);
    } else {
      own.name = listedName(own);
      listed.push_back(std::move(own));
    }
  }
  return listed;
}

std::string RangeListText(FieldType type, const DSPromptingVarValue::Range& range, int column) {
  const auto shown = [&](const ValueBytes& bound, uint8_t open) {
    const bool isOpen = bound.IsNull() || (range.info & open);
    return isOpen ? std::string() : FitToColumn(ParameterValueText(type, bound), column);
  };
  // No lower bound and 10 as an included upper one give "(", a tab and "10]". The brackets follow
  // the include flags and are added after the cut, so that a long text can't lose them.
  return (range.info & vrRangeIncludeLowerBound ? "[" : "(") + shown(range.start, vrRangeNoLowerBound) +
         "\t" + shown(range.end, vrRangeNoUpperBound) + (range.info & vrRangeIncludeUpperBound ? "]" : ")");
}

}  // namespace vr

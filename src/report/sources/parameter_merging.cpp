// Brings the parameters of a run in step with the report's parameter fields, and asks for missing values.
#include <set>

#include "database/access/connection_record.h"
#include "database/access/database_dialogs.h"
#include "database/definition/database_definition.h"
#include "database/drivers/sql_params.h"
#include "report/definition/report_definition.h"
#include "report/document/report_tree.h"
#include "report/fields/field_manager.h"
#include "report/objects/subreport_links.h"
#include "report/sources/parameter_values.h"
#include "report/sources/parameters.h"
#include "report/sources/prompting_value.h"
#include "report/sources/proposed_values.h"
#include "text_ids.h"

namespace vr {
namespace {

using ValueList = std::vector<DSPromptingVarValue*>;

constexpr int32_t kNeverAskedFor = 1;  // ParameterSettings::optionWord

DBDatabaseDefinition& databaseOf(const RDPromptingVarFieldDefinition& parameter) {
  return parameter.GetReportDefinition()->GetDatabaseDefinition();
}

// The value that a variable of a cube's server always has; null for other parameters.
const ValueBytes* fixedValueOf(const RDPromptingVarFieldDefinition& parameter) {
  return parameter.GetFormulaName().starts_with('&') ? parameter.GetNthDefaultValue(0) : nullptr;
}

// Before a value is known, the database's own counts if a table has just been chosen together with values for
// its parameters. Later it counts after a verification, which may have asked for another one.
bool isTakenFromDatabase(const RDPromptingVarFieldDefinition& parameter, bool isNew) {
  if (!parameter.IsFromDatabase()) return false;
  const DBChangeKind state = databaseOf(parameter).GetState();
  return !parameter.stateWord ||
         (isNew ? state == DBChangeKind::FilledFromDirectory || state == DBChangeKind::TableChosenExtended
                : state == DBChangeKind::Verified);
}

// The states of the database that only say where the next filling of a set takes its values from. They end
// with it.
bool isSettledByFilling(DBChangeKind state) {
  using enum DBChangeKind;
  return state == FilledFromDirectory || state == Verified || state == TableChosen ||
         state == TableChosenExtended;
}

bool isAskedFor(const DSPromptingVarValue* value) {
  return value->GetField()->settings().optionWord != kNeverAskedFor;
}

thread_local Ref<DSReportParameters> proposed;  // those of the innermost ProposedValues; may be null

// The question begins with the proposed values. They also stay when the user cancels it.
void propose(const ValueList& values) {
  if (!proposed) return;
  for (DSPromptingVarValue* value : values)
    for (auto& entry : proposed->GetEntries()) {
      const DSPromptingVarValue* last = entry->FindPromptingValue(value->GetField()->GetSequenceNumber());
      if (!value->IsGiven() && last && last->GetField() == value->GetField()) value->CopyFrom(*last);
    }
}

ErrorCode askUser(const ValueList& values) {
  if (std::ranges::none_of(values, isAskedFor)) return 0;
  propose(values);
  const ErrorCode answer = GetDatabaseDialogs().EnterParameterValues(values);
  if (!answer || QMIsUserCancelled(answer))
    for (DSPromptingVarValue* value : values) value->MarkGiven();
  return answer;
}

ErrorCode handToDatabase(const ValueList& values) {
  for (const DSPromptingVarValue* value : values) {
    const RDPromptingVarFieldDefinition* parameter = value->GetField();
    if (!parameter || !parameter->IsFromDatabase()) continue;
    bool changed;
    if (auto e = databaseOf(*parameter)
                     .SetParameterValues(parameter->GetDatabaseParameterName(), value->BuildDriverValues(),
                                         changed))
      return e;
  }
  return 0;
}

}  // namespace

ProposedValues::ProposedValues(Ref<DSReportParameters> last)
    : last_(std::move(last)), outer_(std::exchange(proposed, last_)) {}
ProposedValues::~ProposedValues() {
  proposed = outer_;
}

// ---- One report's

std::vector<RDPromptingVarFieldDefinition*> DSDataSourceParameters::fieldsToFill(
    bool useSubreportLinks) const {
  const RDReportDefinition* definition = report_ ? report_->GetReportDefinition() : nullptr;
  if (!definition) return {};
  const RDReportDefinition* parent = useSubreportLinks ? definition->GetParentDefinition() : nullptr;
  const RDSubreportPromptingVarLinkObject* links = parent ? FindSubreportLinks(*parent, *report_) : nullptr;
  std::vector<RDPromptingVarFieldDefinition*> fields;
  for (size_t i = 0; auto* field = definition->GetFieldManager().GetParameterField(i, /*usedOnly=*/true); ++i)
    if (!links || !links->FindLink(field->GetSequenceNumber())) fields.push_back(field);
  return fields;
}

void DSDataSourceParameters::mergeValue(RDPromptingVarFieldDefinition& field,
                                        const DSDataSourceParameters* earlier) {
  DSPromptingVarValue* value = FindPromptingValue(field.GetSequenceNumber());
  const bool isNew = !value;
  if (isNew) value = values_.emplace_back(std::make_unique<DSPromptingVarValue>(&field)).get();
  value->waitsForUse = false;
  if (const ValueBytes* fixed = fixedValueOf(field)) return value->SetSingleValue(fixed->data());

  const DSPromptingVarValue* answer =
      earlier ? earlier->FindPromptingValue(field.GetSequenceNumber()) : nullptr;
  if (answer && answer->IsGiven()) value->CopyFrom(*answer);
  if (isTakenFromDatabase(field, isNew)) value->TakeDatabaseValues();
}

ErrorCode DSDataSourceParameters::Merge(const ParameterMerging& how, const DSReportParameters* earlier) {
  const ErrorCode failure = guarded([&] {
    const std::vector<RDPromptingVarFieldDefinition*> fields = fieldsToFill(how.useSubreportLinks);
    std::erase_if(values_, [&](auto& value) {
      const RDPromptingVarFieldDefinition* field = value->GetField();
      // A value that was given for a field without a use is kept for later, but only by those who ask for
      // `toPrompt`: the sets of runs, and data sources that have records.
      value->waitsForUse = how.toPrompt && field && !field->IsUsed() && value->IsGiven();
      return !value->waitsForUse &&
             (!value->IsComplete(/*valueRequired=*/false) || !std::ranges::count(fields, field));
    });
    const DSDataSourceParameters* entry = earlier ? earlier->Find(*report_) : nullptr;
    for (RDPromptingVarFieldDefinition* field : fields) mergeValue(*field, entry);
    if (!how.toPrompt) return;

    std::set<uint16_t> openGroups;  // A group of booleans is asked for as a whole.
    for (auto& value : values_)
      if (!value->IsGiven() && value->GetField()->IsAskedInGroup())
        openGroups.insert(value->GetField()->settings().groupNumber);
    for (RDPromptingVarFieldDefinition* field : fields) {
      DSPromptingVarValue* value = FindPromptingValue(field->GetSequenceNumber());
      if (!value->IsGiven() ||
          (field->IsAskedInGroup() && openGroups.contains(field->settings().groupNumber)))
        how.toPrompt->push_back(value);
    }
  });
  return withCause(error::parameterValueNotCreated, failure);
}

bool DSDataSourceParameters::AreValuesComplete(bool valueRequired, bool useSubreportLinks) const {
  const std::vector<RDPromptingVarFieldDefinition*> fields = fieldsToFill(useSubreportLinks);
  const auto waiting = std::ranges::count_if(values_, &DSPromptingVarValue::waitsForUse);
  return values_.size() - size_t(waiting) == fields.size() && std::ranges::all_of(fields, [&](auto* field) {
           const DSPromptingVarValue* value = FindPromptingValue(field->GetSequenceNumber());
           // One that still waits was given before its field came into use.
           return value && !value->waitsForUse && value->IsComplete(valueRequired);
         });
}

void DSDataSourceParameters::SetDefaultValues() {
  for (auto& value : values_) {
    const ValueBytes* byDefault = value->GetField() ? value->GetField()->GetNthDefaultValue(0) : nullptr;
    value->SetSingleValue(byDefault ? byDefault->data() : nullptr);
  }
}

// ---- The parameters of a tree

ErrorCode DSReportParameters::mergeEntries(ValueList& toPrompt) {
  const ErrorCode failure = guarded([&] {
    std::vector<RDReportDocument*> reports;
    forEachReport(*report_, [&](RDReportDocument& report) { reports.push_back(&report); });
    std::erase_if(entries_, [&](auto& entry) { return std::ranges::count(reports, entry->report_) == 0; });
    for (RDReportDocument* report : reports)
      if (!Find(*report)) entries_.push_back(std::make_unique<DSDataSourceParameters>(report));
  });
  if (failure) return QMSetError(error::parametersNotCreated, failure);
  for (auto& entry : entries_)
    if (auto e = entry->Merge({.useSubreportLinks = !report_->IsSubreport(), .toPrompt = &toPrompt}))
      return e;
  return 0;
}

ErrorCode DSReportParameters::Fill(bool prompt) {
  if (!report_) return QMSetError(error::parametersNotCreated, error::notSupported);
  ValueList toPrompt;
  const ErrorCode failure = mergeEntries(toPrompt);
  forEachReport(*report_, [](RDReportDocument& report) {
    RDReportDefinition* definition = report.GetReportDefinition();
    if (definition && isSettledByFilling(definition->GetDatabaseDefinition().GetState()))
      definition->GetDatabaseDefinition().SetState(DBChangeKind::None);
  });
  if (failure || !prompt || toPrompt.empty()) return failure;
  if (auto e = askUser(toPrompt)) return e;
  return handToDatabase(toPrompt);
}

ErrorCode RequireParameterValues(const DSReportParameters& parameters) {
  for (auto& entry : parameters.GetEntries())
    for (auto& value : entry->GetValues())
      if (value->GetField() && !value->waitsForUse && isAskedFor(value.get()) &&
          !value->IsComplete(/*valueRequired=*/true))
        return QMSetError(ErrorCode(textId::parameterWithoutValue), 0, value->GetField()->GetName());
  return 0;
}

bool DSReportParameters::AreValuesComplete(bool valueRequired) const {
  if (!report_) return false;
  size_t reports = 0;
  bool complete = true;
  forEachReport(*report_, [&](RDReportDocument& report) {
    const DSDataSourceParameters* entry = Find(report);
    complete = complete && entry && entry->AreValuesComplete(valueRequired, !report_->IsSubreport());
    ++reports;
  });
  return complete && reports == entries_.size();
}

}  // namespace vr

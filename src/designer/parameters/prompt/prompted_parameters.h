// What the user is asked for when a report runs: single parameters, and groups of booleans as a whole.
#pragma once
#include <span>
#include <string>
#include <vector>

#include "report/sources/prompting_value.h"

namespace vr {

struct PromptedParameter {
  std::string name;                           // as it is listed, with the subreport's
  std::vector<DSPromptingVarValue*> members;  // one, unless it is a group

  DSPromptingVarValue& value() const { return *members.front(); }
  const RDPromptingVarFieldDefinition& field() const { return *value().GetField(); }
  const ParameterSettings& settings() const { return field().settings(); }

  bool IsGroup() const;
  bool MayBeNull() const;
  bool TakesRanges() const;
  bool TakesDiscreteValues() const;
  bool TakesList() const;  // several values, or both kinds
  bool IsAnswered() const;
  // What stands for each member of a group: its prompting text, with its name where that is not enough.
  std::vector<std::string> GetMemberTexts() const;
};

// Parameters that are never asked for are left out.
std::vector<PromptedParameter> ListPromptedParameters(std::span<DSPromptingVarValue* const>);

// A range in a list of two columns: "[2001/01/01<tab>2001/12/31)". A bracket includes its bound. Wider texts
// are cut. The width of a column is in dialog units.
std::string RangeListText(FieldType, const DSPromptingVarValue::Range&, int column);

}  // namespace vr

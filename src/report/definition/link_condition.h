// The condition by which a subreport selects for a link: {Orders.Id} = {?Pm-Orders.Id}
//
// Commands and the object model change the texts, so these only say what they would be.
#pragma once
#include <optional>
#include <string>

namespace vr {

class RDFieldDefinition;
class RDFormulaFieldDefinition;
class RDReportDefinition;

// A text that selects nothing yet takes the condition on a line of its own, whether it compiles or not. A
// selection in the Basic syntax takes it as a statement.
std::string TextWithLinkCondition(RDFormulaFieldDefinition&, const std::string& condition);

// The rest of the formula without its conditions "field = parameter"; nothing if it has none.
std::optional<std::string> TextWithoutLinkCondition(RDFormulaFieldDefinition&, const RDFieldDefinition& field,
                                                    const RDFieldDefinition& parameter);

// Whether a formula or a selection of the report names the field, also in a text that nobody uses: such a
// formula counts no fields. The parameter of a link that ends stays as long as one does.
bool IsNamedByFormula(const RDReportDefinition&, const RDFieldDefinition&);

}  // namespace vr

/*
 * Puts a grid's summaries and conditions into one line of text, so a test compares a whole grid
 * with one string.
 */
#include "charts/data/grids_report.h"

namespace vr {

std::string textOf(const RDValueGridDefinitionBase& definition) {
  const auto& grid = dynamic_cast<const RDStandardValueGridDefinition&>(definition);
  std::string text;
  for (size_t i = 0; i < grid.GetSummaryCount(); ++i) {
    const bool summarized = grid.IsSummarized(i);
    text += (i ? ", " : "") + std::string(summarized ? "" : "*") +
            grid.GetSummaryField(i)->GetShortNameFor(!summarized);
  }
  for (size_t i = 0; i < grid.GetConditionCount(); ++i) {
    const RDFieldDefinition* field = grid.GetConditionField(i);
    // A condition without a field shows as "?" and keeps its place.
    text += (i ? ", " : " by ") + (field ? field->GetName() : "?");
  }
  return text;
}

}  // namespace vr

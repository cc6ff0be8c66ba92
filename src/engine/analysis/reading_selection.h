// By what records were selected when they were read. It tells whether another selection finds all of its
// records among them, so that the database need not be asked.
#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "report/selection/range_tree.h"

namespace vr {

class DSDataSourceParameters;
class RDFormattedReport;
class RDFormulaFieldDefinition;
class RDReportDocument;
enum class EvaluationLevel : int32_t;

// The record selections of the report that have anything to say.
std::vector<RDFormulaFieldDefinition*> SelectionsInUse(const RDFormattedReport&);

// Whether they set variables that other formulas take from them, or those of one level; also by formulas that
// they name. Formulas that are evaluated again, without the selections, would miss what these set.
bool SelectionSetsVariables(const RDFormattedReport&, std::optional<EvaluationLevel> of = {});

// Whether they do so, or count in variables: "NumberVar n := n + 1; n mod 3 = 0" selects every third record.
// Then all records are read, and have their formulas evaluated. A variable that each record sets anew counts
// nothing.
bool SelectsByVariables(const RDFormattedReport&);

// Whether they select other records on another day, as nobody has set the date of printing.
bool SelectsByClock(const RDFormattedReport&);

// What these say about single fields, for the values of the parameters. `saysAll` becomes false if they also
// say something else.
ErrorCode AnalyseSelections(const RDFormattedReport&, const DSDataSourceParameters&,
                            ServerSelectionRangeTree&, bool& saysAll);

// All that a record has to meet, in alphabetical order: conditions, and the texts of formulas that they use.
// Nothing if they rest on variables that others may set.
using SelectionTexts = std::vector<std::string>;
std::optional<SelectionTexts> DescribeSelections(const RDFormattedReport&);

// Adds what conditions rest on besides the records: the texts of the formulas that they use, what special
// fields stand for, and the day.
void AddGround(std::span<RDFormulaFieldDefinition* const> conditions, RDReportDocument&, SelectionTexts&);

struct ReadingSelection {
  std::shared_ptr<const std::optional<SelectionTexts>> texts;
  // Nothing where they do not say all. Their fields are only compared: one may be gone, and with it its
  // column.
  std::optional<SelectionRangeNode> ranges;
  bool comparesLetterCase = true;
  bool comparesTexts = true;  // Else letter case does not matter. A file does not tell.
  // Records of a file serve any selection, as their database may be gone, until the report has read that.
  bool servesAny = false;

  // Whether it selects all that the other one does. False also where only the records can tell.
  bool Includes(const ReadingSelection& other) const;
};

}  // namespace vr

// What commands keep of formulas, so that undo gives them back: their places, their fields and their texts.
#pragma once
#include <functional>
#include <vector>

#include "report/commands/fields/kept_field.h"
#include "report/fields/formula_field.h"

namespace vr {

// Where a formula is found again: by its name, since undo may have made it anew, or as one of the report's
// own. Formulas of formats and the like have no name, and are gone when their user is.
class FormulaPlace {
 public:
  explicit FormulaPlace(RDFormulaFieldDefinition&);
  RDFormulaFieldDefinition* find(const RDReportDefinition&) const;  // Answers null if it is gone.

 private:
  FLFormulaKind kind_;
  std::string name_;
  FormulaReference formula_{nullptr, CountedAs::Nothing};
};

// The formulas in use that do not compile.
std::vector<RDFormulaFieldDefinition*> FindFaultyFormulas(const RDReportDefinition&);

// A faulty formula keeps the fields of its last good text, also in the stored report. A command that lets it
// compile replaces these fields, and undo brings them back from here.
class FaultyFormulas {
 public:
  ErrorCode keep(const RDReportDefinition&);
  // The formulas that name the field, also good ones, before it goes. They know it again once it is back.
  ErrorCode keepNaming(const RDFieldDefinition&);
  ErrorCode restore(const RDReportDefinition&) const;

 private:
  ErrorCode add(RDFormulaFieldDefinition&);

  std::vector<std::pair<FormulaPlace, FieldRecord>> formulas_;
};

// A rename of a field or an alert rewrites the formulas that name it. Undo gives them their old texts:
// renaming it back would also change texts that had the new name all along, and would lose the letter case of
// others.
class FormulaTexts {
 public:
  ErrorCode rename(RDReportDefinition&, const std::function<ErrorCode()>& rename);
  ErrorCode renameBack(RDReportDefinition&, const std::function<ErrorCode()>& rename) const;

 private:
  struct Changed {
    FormulaPlace place;
    std::string before, after;
  };
  std::vector<Changed> changed_;
};

}  // namespace vr

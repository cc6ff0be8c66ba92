// What a formula was compiled to, kept to tell later whether it has changed. All comparisons of formulas with
// an earlier state go through it.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "framework/base/date.h"
#include "values/value_bytes.h"

namespace vr {

class FLCode;
class FLFormulaVariable;
class RDFormulaFieldDefinition;

class CompiledCopy {
 public:
  CompiledCopy() = default;
  explicit CompiledCopy(const RDFormulaFieldDefinition*);
  // For records of a file, which may have had another name when they were read.
  static CompiledCopy OfFile(const RDFormulaFieldDefinition*);

  bool IsEmpty() const { return !code_; }  // also for a formula that was not compiled, or without a statement
  // Whether the formula still compiles to the same code, type and length, and the special fields that it
  // names stand for the same. Where there was no code, the text tells. Null equals only null and a formula
  // without text.
  bool Matches(const RDFormulaFieldDefinition*) const;
  // The code of "MonthToDate" is another one each month. That is no difference unless somebody has set the
  // date of printing, then or now.
  bool MatchesButForTime(const RDFormulaFieldDefinition&) const;
  bool UsesSharedVariables() const;                   // those that other formulas can use too
  bool UsesVariable(const FLFormulaVariable&) const;  // by its scope and name

 private:
  std::shared_ptr<const FLCode> code_;
  FieldType type_ = FieldType::Unknown;
  uint32_t length_ = 0;
  std::string text_;
  DateTime moment_;
  std::vector<ValueBytes> specialValues_;  // of its other special fields, such as the report's title
  bool followsClock_ = false;              // Nobody had set the date of printing.
};

}  // namespace vr

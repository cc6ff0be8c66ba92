// The formulas, parameters, running totals and SQL expressions that come into a report with what is pasted.
// They go again when that is undone.
#pragma once
#include "report/commands/fields/field_followers.h"
#include "report/commands/fields/kept_field.h"

namespace vr {

class DataObject;

class PastedFields {
 public:
  // Lets `read` read the data, which may be another report's: then a name that is taken means the field that
  // has it only if both say the same. After a failure none has come.
  ErrorCode gather(RDReportDefinition&, const DataObject&, const std::function<ErrorCode()>& read);
  ErrorCode takeOut(RDReportDefinition&);  // Call it when nothing uses them any more.
  ErrorCode putBack(RDReportDefinition&);  // Call it before anything uses them again.

 private:
  struct Field {
    FieldKind kind;
    std::string name;
    KeptField kept;
  };
  enum Moment { Coming, Going };
  ErrorCode removeAll(const RDReportDefinition&);
  void tell(RDReportDefinition&, Moment) const;

  std::vector<Field> fields_;  // in the order in which they came
  FieldFollowers followers_;
};

}  // namespace vr

// What is done with each record of a reading, worked out once for all of them. It is good until the report
// changes.
#pragma once
#include "engine/totals/record_field.h"
#include "report/definition/report_alert.h"
#include "report/fields/formula_field.h"
#include "report/saved/record_filter.h"

namespace vr {

class DSReportAnalysis;

struct RecordTaking {
  struct Formula {
    RDFormulaFieldDefinition* field;
    ValueDescription place;
    ErrorCode StoreInto(DSRecordStore&, DSRecordReader&) const;
  };
  static std::vector<Formula> FormulasOf(DSReportAnalysis&, EvaluationLevel);

  std::vector<Formula> formulas;  // Each stands behind those that it uses.
  // Formulas that set variables, or use such formulas. A record that is left out must not count in them:
  // whether it comes at all depends on what the server can select.
  std::vector<Formula> formulasOfSelected;
  std::vector<RDFormulaFieldDefinition*> selections;  // All must hold.
  std::optional<DSRecordFilter> ofReport;             // For an alert's records: those that its report shows.
  std::vector<RecordField> groupOrders;               // A record that they discard does not pass.
  std::vector<Ref<RDReportAlert>> alerts;             // They are raised by single records.
  bool totals = true;
};

// Tells when to look at the clock and at waiting messages: after some hundred records, and after each one
// while they come slowly.
class ReadingPace {
 public:
  bool IsDue() { return !--left_ && restart(); }

 private:
  bool restart();

  static constexpr uint32_t kMostRecords = 512, kSlow = 20;  // milliseconds
  uint32_t step_ = 1, left_ = 1, lastTick_ = 0;
};

}  // namespace vr

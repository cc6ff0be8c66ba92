/*
 * Runs a fixed sequence of six checks on a report and stops at the first that fails, handing back
 * its error code, or 0 when the report may run. Most of the work compares the time at which a
 * field can be evaluated with the time at which a total, group, grid or chart needs its value. The
 * cross-tab step also changes the report by dropping empty groups, so a refusal by the grid check
 * after it leaves that change in place.
 */
#include "report/definition/run_checks.h"

#include "framework/app/message.h"
#include "framework/print/printer.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_kinds.h"
#include "report/needs/charts.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// The error carries the field's formula name so that the message can point at it. Without a field
// the name is empty.
ErrorCode refuse(ErrorCode why, const RDFieldDefinition* field) {
  return QMSetError(why, 0, field ? field->GetFormulaName() : std::string());
}

// A formula that has not compiled cannot say when it is evaluated, and fails with an error of its own.
bool isNoRecordField(const RDFieldDefinition& field) {
  auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field);
  return !field.IsEvaluatedWhileReadingRecords() && (!formula || formula->IsCompiled());
}

// No total is known before all records are, so a formula that uses one cannot be totalled itself; but a chart
// of records is filled later. Only pages know the numbers of records, groups and pages, and running totals.
bool isTotalledTooEarly(RDFieldDefinition* field, bool inChart) {
  // Null is accepted because callers pass a missing operand straight in. A field that is no
  // formula passes here, since only the fields used inside a formula are looked at.
  if (!field || !field->IsFormulaField()) return false;
  FieldCollector fields;
  field->EnumerateFields(fields, {});
  return std::ranges::any_of(fields, [&](const RDFieldDefinition* used) {
    if (used->IsSummaryField()) return !inChart;
    return used->IsEvaluatedWhilePrintingRecords() && (used->GetStorageKind() == FieldKind::SpecialVar ||
                                                       used->GetStorageKind() == FieldKind::RunningTotal);
  });
}

ErrorCode checkPageAreas(const RDReportDefinition& report) {
  const RDAreaPair* page = report.GetPageAreaPair();
  // Without a page pair or a printer there is nothing to measure against, and the check passes.
  if (!page || !report.GetPrinter()) return 0;
  PageMargins margins;
  report.GetPageMargins(margins);
  // Widened to 64 bits before subtracting, so extreme margins cannot overflow.
  const int64_t room = int64_t(report.GetPrinter()->GetPaperSize().cy) - margins.top - margins.bottom;
  if (room <= 0) return QMSetError(error::noRoomForBody);
  const int64_t needed =
      int64_t(page->GetHeaderArea().GetFixedHeight()) + page->GetFooterArea().GetFixedHeight();
  // Equality is refused too, because the body needs some height: with paper 15840 and margins of
  // 360 each, room is 15120, so 15119 passes and 15120 does not.
  return needed < room ? 0 : QMSetError(error::pageHeaderFooterTooLarge);
}

ErrorCode checkSummaries(const RDReportDefinition& report) {
  const RDFieldManager& fields = report.GetFieldManager();
  for (size_t i = 0; auto* summary = fields.GetFieldAt<RDSummaryFieldDefinition>(i); ++i) {
    const RDAreaPair* pair = summary->GetAreaPair();
    // This stands before the test for use, so even an unused summary is refused when its pair is
    // neither a group nor the report.
    if (pair && !pair->IsGroupPair() && pair->GetKind() != AreaKind::Report)
      return refuse(error::summaryWithoutGroup, summary);
    if (!summary->IsUsed()) continue;
    // A summary with neither an area pair nor a cross-tab is taken to belong to a chart, which
    // lets its operand use other summaries.
    const bool inChart = !pair && !summary->GetCrossTab();
    RDFieldDefinition* second =
        takesSecondField(summary->GetSummaryOperation()) ? summary->GetSecondarySummarizedField() : nullptr;
    for (RDFieldDefinition* operand : {summary->GetSummarizedField(), second}) {
      if (isTotalledTooEarly(operand, inChart)) return refuse(error::fieldNotSummarizable, operand);
      // A percentage asks more of its operand than other totals do: unless it is itself a summary,
      // it must be known while records are read.
      if (summary->IsPercentage() && operand && !operand->IsSummaryField() && isNoRecordField(*operand))
        return refuse(error::percentageFieldEvaluatedTooLate, operand);
    }
  }
  return 0;
}

ErrorCode checkRunningTotals(const RDReportDefinition& report) {
  const RDFieldManager& fields = report.GetFieldManager();
  for (size_t i = 0; auto* total = fields.GetFieldAt<RDRunningTotalFieldDefinition>(i); ++i) {
    if (!total->IsUsed()) continue;
    FieldCollector exempt, needed;  // The total itself and its conditions may be evaluated while printing.
    exempt.Add(total);
    for (const RDRunningTotalCondition* condition :
         {&total->GetEvaluateCondition(), &total->GetResetCondition()}) {
      exempt.Add(condition->GetConditionField());
      exempt.Add(condition->GetConditionFormula());
    }
    total->EnumerateFields(needed, kAllFields);
    for (const RDFieldDefinition* field : needed) {
      // Fields that are ready before the first record count as early too. Summaries are let
      // through whatever their time.
      const bool early = field->IsEvaluatedBeforeReadingRecords() || field->IsEvaluatedWhileReadingRecords();
      if (!early && !field->IsSummaryField() && !exempt.Contains(field))
        return refuse(error::runningTotalFieldEvaluatedTooLate, field);
    }
  }
  return 0;
}

ErrorCode checkGroups(const RDReportDefinition& report) {
  for (uint16_t n = 0; const RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n) {
    // The specified order is checked first, so its error wins over one about the group's field.
    if (auto e = group->GetGroupOptions().CheckSpecifiedOrder()) return e;
    const RDFieldDefinition* field = group->GetGroupOptions().GetConditionField();
    if (!field) return QMSetError(error::groupWithoutField);  // It went with its table.
    if (isNoRecordField(*field)) return refuse(error::groupFieldEvaluatedTooLate, field);
  }
  return 0;
}

ErrorCode settleCrossTabs(const RDReportDefinition& report) {
  // The cast is to a reference, so a cross-tab that were no grid would throw rather than be
  // skipped.
  for (RDReportObject* crossTab : report.GetCrossTabs())
    if (auto e = dynamic_cast<GridContents&>(*crossTab).RemoveEmptyGroups()) return e;
  return 0;
}

ErrorCode checkValueGrids(const RDReportDefinition& report) {
  for (const RDSection* section : report.GetSections()) {
    for (auto& object : section->GetObjects()) {
      auto* analysis = dynamic_cast<const AnalysisContents*>(object.get());
      if (!analysis) continue;
      // These conditions must be numeric whatever their time of evaluation, so they are checked
      // apart from the late fields below.
      for (const RDFieldDefinition* field : analysis->GetNumericConditionFields())
        if (!field->IsNumeric()) return refuse(error::gridConditionNotNumeric, field);
      FieldCollector late;
      object->GetUsedFields(late, {.printTimeOnly = true, .formatFormulas = true});
      for (const RDFieldDefinition* field : late)
        if (field->HasPrintTimeState()) return refuse(error::gridFieldEvaluatedTooLate, field);
    }
  }
  return 0;
}

}  // namespace

ErrorCode CheckBeforeRun(RDReportDefinition& report) {
  // The order decides which error is reported when several apply. Cross-tabs lose their empty
  // groups before the grids are examined for late fields.
  for (auto check :
       {checkPageAreas, checkSummaries, checkRunningTotals, checkGroups, settleCrossTabs, checkValueGrids})
    if (auto e = check(report)) return e;
  return 0;
}

}  // namespace vr

// How details lie side by side. Neither command tells the document: the one that runs them does.
#pragma once
#include "report/bands/section_layout.h"
#include "report/commands/value_command.h"
#include "report/definition/report_definition.h"

namespace vr {

// Supplies the base class with access to the report's kind; the base holds the value to be set.
// Both accessors work on the settings directly and cannot fail.
class DetailLayoutModeCommand : public ValueCommand<ReportKind> {
 public:
  DetailLayoutModeCommand(RDReportDocument& report, ReportKind kind) : ValueCommand(kind, report) {}

 private:
  ErrorCode get(ReportKind& kind) const override {
    kind = GetReportDefinition().settings.kind;
    return 0;
  }
  ErrorCode set(const ReportKind& kind) override {
    GetReportDefinition().settings.kind = kind;
    return 0;
  }
};

// Replaces the layout record as a whole, including the horizontal gap from which placement works
// out the column pitch. To change one member, start from a copy of the current record, or the
// others are overwritten too.
class DetailLayoutRecordCommand : public ValueCommand<SectionLayoutRecord> {
 public:
  DetailLayoutRecordCommand(RDReportDocument& report, SectionLayoutRecord layout)
      : ValueCommand(std::move(layout), report) {}

 private:
  ErrorCode get(SectionLayoutRecord& layout) const override {
    layout = GetReportDefinition().settings.layout;
    return 0;
  }
  ErrorCode set(const SectionLayoutRecord& layout) override {
    GetReportDefinition().settings.layout = layout;
    return 0;
  }
};

}  // namespace vr

// Exports a report as texts: a line for each section that shows, with what its objects say.
#pragma once
#include "output/export/job/recorded_export.h"
#include "support/test_pch.h"

namespace vr {

// For each record the library's callback walks the areas that print there, and describe turns each
// object into text. A test may replace describe. Since callbacks and job_ point into this export,
// it has to stay where it was made.
class WalkedReport : public RecordedExport {
 public:
  std::vector<std::string> lines;
  // What a line has of an object. By default its formatted value.
  std::function<std::string(const ExportReportObjectInfo&)> describe = [this](const auto& object) {
    return textOf(object);
  };

  WalkedReport() {
    // A test that sets onRecord itself replaces this walk and gets no lines.
    recorder.onRecord = [this](const ExportRecordInfo& record) {
      walk(*recorder.report, record);
      return 0;
    };
  }
  const ExportJobInfo& job() const { return *job_; }

  std::string textOf(const ExportReportObjectInfo& object) const {
    const ExportValueFormat* value = nullptr;
    ExportValueType type;
    const int32_t answer = job().GetFormattedValue(job().context, &object, &value, &type);
    // A refusal becomes a text such as "(3)", so it shows up in the compared line and the null
    // value is not read.
    return answer ? "(" + std::to_string(answer) + ")" : value->text;
  }
  template <class Record, class Callback>
  const Record* ask(Callback callback, const ExportRecord& object) const {
    const Record* record = nullptr;
    return callback(job().context, &object, &record) ? nullptr : record;
  }

  // The lines of a subreport stand before that of the section that it is in.
  std::string walkSubreport(const ExportReportObjectInfo& object) {
    const auto& report = *static_cast<const ExportSubreportObject*>(object.details)->report;
    // Set before the call below, because the records of the subreport arrive while ExportSubreport
    // runs.
    recorder.onSubreportRecord = [&](const ExportRecordInfo& record) {
      // While a record of the subreport is walked, job() must be the subreport's, or describe
      // would ask the outer job about objects that are not its own. It is put back after each
      // record.
      const ExportJobInfo* around = std::exchange(job_, &recorder.subreportJob);
      walk(report, record);
      job_ = around;
      return 0;
    };
    const int32_t answer = job().ExportSubreport(job().context, &object, &recorder.subreportJob);
    return answer ? "(" + std::to_string(answer) + ")" : "";
  }

 private:
  // The areas lie pair by pair: those before the details come in this order, those behind them in reverse.
  void walk(const ExportReportInfo& report, const ExportRecordInfo& record) {
    using enum ExportAreaKind;
    std::vector<const ExportAreaInfo*> before, behind;
    const uint32_t groups = uint32_t(std::ranges::count(report.areas, GroupFooter, kindOf));
    for (const ExportAreaInfo* area : report.areas) {
      // Counted from the innermost group: of two groups, number 1 gives 2 and number 2 gives 1. A
      // record with groupsBegun 1 therefore opens the inner header alone.
      const uint32_t fromInside = area->group ? groups - area->group->number + 1 : 0;
      // A report without records has the number 0: it gets its header but no details.
      if ((area->kind == ReportHeader && record.recordNumber <= 1) ||
          (area->kind == GroupHeader && fromInside <= record.groupsBegun) ||
          (area->kind == Details && record.recordNumber))
        before.push_back(area);
      if ((area->kind == GroupFooter && fromInside <= record.groupsEnded) ||
          (area->kind == SubreportFooter && record.isLast))
        behind.insert(behind.begin(), area);
    }
    // Moves the details behind all headers; being stable, it keeps the headers in their order.
    std::ranges::stable_partition(before, [](auto* area) { return area->kind != Details; });
    before.insert(before.end(), behind.begin(), behind.end());
    for (const ExportAreaInfo* area : before)
      for (const ExportSectionInfo* section : area->sections) walk(*area, *section);
  }
  static ExportAreaKind kindOf(const ExportAreaInfo* area) { return area->kind; }

  void walk(const ExportAreaInfo& area, const ExportSectionInfo& section) {
    REQUIRE(job().PushCondition(job().context, &section, 1) == kExportDone);
    // The section is already open, so a second push must be refused, as must a second pop below.
    CHECK(job().PushCondition(job().context, &section, 1) == kExportWrongObject);
    const auto shows = [&](const ExportRecord& band) {
      auto* format = ask<ExportSectionFormat>(job().GetSectionFormat, band);
      return format && format->shown.value && format->shownForDrillDown.value;
    };
    std::string line;
    // Objects of hidden sections are described too. A subreport adds its lines during this loop,
    // before this line is stored. No separator is put while the line is still empty, so a leading
    // object without text leaves no trace.
    for (const ExportReportObjectInfo* object : section.objects)
      line += (line.empty() ? "" : " | ") + describe(*object);
    // A section shows only if its area does as well.
    if (shows(area) && shows(section)) lines.push_back(line);
    CHECK(job().PopConditions(job().context) == kExportDone);
    CHECK(job().PopConditions(job().context) == kExportWrongObject);
  }

  const ExportJobInfo* job_ = &recorder.job;
};

}  // namespace vr

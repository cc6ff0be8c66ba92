// The sections that an export library works on. Their formulas run when they are pushed, so that counters and
// running texts go on as on a page.
#pragma once
#include <functional>
#include <vector>

#include "output/export/layout/export_layout.h"
#include "report/definition/report_definition.h"
#include "report/sources/record_reader.h"

namespace vr {

// Whether pages leave the whole report out. Then none of its formulas run, and none of its sections show.
inline bool isLeftOut(DSRecordReader& reader) {
  return reader.HasNoRecords() && reader.GetReportDefinition().GetSuppressPrintingIfNoRecords();
}

// Each operation answers an ExportCode: kExportNoMemory for any failure of the engine. With `seek`, the
// formulas of the sections run at once; else only when the library calls TestConditions.
class PushedSections {
 public:
  // `setPageNumber` asks the library for the page number that the reader shows to formulas.
  PushedSections(const ExportLayout& layout, DSRecordReader& reader, std::function<ErrorCode()> setPageNumber)
      : layout_(layout), reader_(reader), setPageNumber_(std::move(setPageNumber)) {}
  PushedSections(const PushedSections&) = delete;
  ~PushedSections() { clear(); }

  int32_t PushConditions(const ExportAreaInfo*, int32_t seek);
  int32_t PushCondition(const ExportSectionInfo*, int32_t seek);
  int32_t PopConditions();
  int32_t TestConditions();
  uint32_t GetNumber() const { return sections_.empty() ? 0 : number_; }  // another one for each push

 private:
  int32_t begin(int32_t seek);
  void clear();

  const ExportLayout& layout_;
  DSRecordReader& reader_;
  const std::function<ErrorCode()> setPageNumber_;
  std::vector<RDSection*> sections_;
  uint32_t number_ = 0;
};

}  // namespace vr

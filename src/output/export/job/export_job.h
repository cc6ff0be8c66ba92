// The engine's side of one job of a format library: it gives the library records or pages, and answers its
// callbacks.
//
//   ExportJob         records; alone it exports a subreport, within the job of the report around it
//   RecordExportJob   records, and subreports
//   PageExportJob     pages
#pragma once
#include "output/export/job/export_session.h"
#include "output/export/job/pushed_sections.h"
#include "output/export/job/record_values.h"

namespace vr {

class ExportGridCells;
class ExportProgressDialog;
class ExportProgressListener;

struct ExportJobContext {};  // What libraries point at: the base of a job.

class ExportJob : public ExportJobContext {
 public:
  ExportJob(ExportSession&, ExportHandle, RDReportDocument&, DSDataSourceBase&);
  ExportJob(const ExportJob&) = delete;
  virtual ~ExportJob();

  // Reads the records, and runs the library's job over them. The dialog may be null.
  ErrorCode Run(ExportProgressDialog* = nullptr);
  // The shared variables with which a subreport begins.
  void SetSharedVariables(Ref<FLVariableValueSet> variables) { shared_ = std::move(variables); }

  // ---- Callbacks (callbacks.cpp)
  int32_t WriteOutput(uint32_t file, const void* bytes, uint32_t length, uint32_t* written);
  int32_t SeekOutput(uint32_t file, int32_t origin, int64_t offset, uint64_t* position);
  virtual int32_t ExportSubreport(const ExportRecord*, ExportHandle);
  virtual int32_t GetRecordInfo(ExportRecordInfo*);
  int32_t GetGroupPath(uint32_t level, ExportGroupPath*);
  int32_t GetGridLayout(const ExportRecord*, const ExportGridLayoutEx**);
  int32_t GetRecordGridLayout(const ExportGridLayout**);
  // What answers all others. They are null when no records are read.
  PushedSections* GetSections() const { return sections_.get(); }
  ExportRecordValues* GetValues() const { return values_.get(); }
  ExportRecordValues* GetValuesAt(uint32_t record);  // counted from 1
  uint32_t GetRecordsDone() const { return recordsDone_; }
  // The error of a callback. It explains why the library fails next, if it does.
  void KeepFailure(QMErrorInfoPtr failure) { callbackFailure_ = std::move(failure); }

 protected:
  virtual ErrorCode ProcessData();
  virtual void DescribeCallbacks(ExportJobInfo&) const;

  bool IsSecondOver();                 // True once a second: then progress is shown, and a cancel heard.
  void ShowProgress(uint32_t record);  // counted from 0
  void ShowCounting(uint32_t page,
                    uint32_t records);  // A report that shows the count of its pages has it first.
  void ShowCounted();
  ErrorCode checked(int32_t answer);  // The error for what the library has answered.
  DSDataSourceBase& source() const { return *source_.get(); }

  ExportSession& session_;
  ExportFormatDll& library_;
  const ExportHandle handle_;
  RDReportDocument& document_;
  PrintOutputContext measuring_;
  Ref<DSRecordReader> reader_;
  uint32_t recordsDone_ = 0;

 private:
  ErrorCode readRecords();
  ErrorCode openReader();
  ErrorCode startLibrary();
  ErrorCode endLibrary();
  ErrorCode checkFormulas();
  ErrorCode sendRecord(uint16_t groupCount, bool isLast);
  void describeRecord(ExportRecordInfo&) const;
  ErrorCode setPageNumber();
  ExportGridCells& gridCells();

  DataSourceUse source_;
  std::string targetFolder_;
  ExportJobInfo info_{};
  QMErrorInfoPtr callbackFailure_;  // since the library was called
  uint32_t recordCount_ = 0;
  std::optional<uint32_t> pageNumber_;
  Ref<FLVariableValueSet> shared_;
  std::unique_ptr<PushedSections> sections_;
  std::unique_ptr<ExportRecordValues> values_;

  std::unique_ptr<ExportGridCells> grid_;
  bool offersGrid_ = false;  // The record ends a group; only then an older library gets a grid.

  Ref<DSRecordReader> otherReader_;  // for callbacks that ask for another record
  std::unique_ptr<ExportRecordValues> otherValues_;
  uint32_t otherRecord_ = 0;

  ExportProgressDialog* dialog_ = nullptr;
  std::unique_ptr<ExportProgressListener> progress_;
  uint32_t second_ = 0;  // when it began, in ticks
};

class RecordExportJob final : public ExportJob {
 public:
  using ExportJob::ExportJob;
  int32_t ExportSubreport(const ExportRecord*, ExportHandle) override;

 private:
  ErrorCode ProcessData() override;
};

class PageExportJob final : public ExportJob {
 public:
  using ExportJob::ExportJob;
  int32_t GetRecordInfo(ExportRecordInfo*) override;

 private:
  class Pages;
  ErrorCode ProcessData() override;
  void DescribeCallbacks(ExportJobInfo&) const override;

  Pages* pages_ = nullptr;  // while they are exported
};

}  // namespace vr

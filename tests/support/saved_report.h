// Reports that go through their files, with a data source that makes up its records. What fails here throws.
//
//   Kept<FiledReport> report = FiledReport::sample(1000);   // two subreports, and data for all three
//   must(report->DoSave(path, true));
//   CHECK(FiledReport::open(path)->describe() == report->describe());
#pragma once
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_tree.h"
#include "report/objects/field_object.h"
#include "report/objects/subreport_object.h"
#include "report/saved/record_store.h"
#include "report/saved/saved_records.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/source_records.h"
#include "support/test_report.h"

namespace vr {

// Each record has a number, a name, a text and a picture; now and then one of them is null.
class MadeUpSource : public DSDataSourceBase {
 public:
  static constexpr FieldPlace kNumber{1, 0, 4, FieldType::Int32s}, kName{5, 1, 16, FieldType::String};
  static constexpr SavedRecordsShape kShape{.recordLength = 25, .memoFields = 2};
  static inline std::function<ErrorCode(MadeUpSource&)> onRead, onSave;

  MadeUpSource(RDFormattedReport& report, const DSDataSourceParameters& parameters,
               SourceKind kind = SourceKind::Main)
      : DSDataSourceBase(report, parameters), kind_(kind) {}

  uint32_t rows = 3;  // that a reading gives
  bool allowsDrillDown = true, markedForRefresh = false;
  std::function<void(DSDrillDownParameters&)> describeGroup;

  static void makeUp(uint32_t row, DSRecordStore& record);
  // "1000 records" when each is as it was made up.
  std::string check();

  SourceKind GetSourceKind() const override { return kind_; }
  const RecordLayout& layout(RecordKind kind) const override;
  bool IsComplete() const override { return HasSavedData(); }
  bool HasSavedData() const override { return bool(records_); }
  void DiscardSavedData() override { records_ = nullptr; }
  void MarkForRefresh() override { markedForRefresh = true; }
  ErrorCode ReadAllRecords(DSReadProgressListener*) override;
  bool AllowsDrillDown() const override { return allowsDrillDown; }
  ErrorCode AskGroupNodeByPath(const GroupPath& path, std::unique_ptr<DSDrillDownParameters>& group) override;

  ErrorCode ForgetSavedDataStreams() override { return records_ ? records_->ReleaseStreams(true) : 0; }
  ErrorCode SaveTSLV(QMTSLVStream& stream) override;
  ErrorCode LoadTSLV(QMTSLVStream& stream, bool) override;

 private:
  SourceKind kind_;
  Ref<SRSavedRecords> records_;
};

class MadeUpAnalysis : public DSDataSourceAnalysis {
 public:
  bool stale = false, usable = true;

  ErrorCode CanRead(DSDataSourceBase&, bool& can) override;  // if the server can group
  ErrorCode Analyse(const AnalysisRequest&) override { return 0; }
  ErrorCode ApplyTo(DSDataSourceBase&, const AnalysisRequest&) override { return 0; }
  ErrorCode GetResult(bool& needRefresh) override {
    needRefresh = stale;
    return 0;
  }
  bool CanUseSavedData() const override { return usable; }
  ErrorCode CompareWithReport(QMTSLVStream&) override { return 0; }
};

extern const DataSourceFactories kMadeUpSources;

RDFieldDefinition& fieldOf(RDReportDefinition& report, std::string_view formulaName);

RDReportObject& showField(RDSection& section, RDFieldDefinition& field);

class FiledReport : public RDReportDocument {
 public:
  FiledReport();

  static Kept<FiledReport> empty();
  static Kept<FiledReport> sample(uint32_t rows);
  static Kept<FiledReport> open(const std::string& path, OpenMode mode = OpenToRead);

  RDReportDefinition& definition() const { return *GetReportDefinition(); }
  DSDataSourceManager& sources() const { return *GetDataSourceManager(); }

  RDSubreportObject& addSubreport(std::string name);
  void addParameters();
  static MadeUpSource& sourceFor(const DSDataSourceParameters& parameters);
  static MadeUpSource& read(RDReportDocument& report, uint32_t rows);
  static MadeUpSource& read(const DSDataSourceParameters& parameters, uint32_t rows);

  // "Orders: 1000 records; Lines: 10 records; Notes:"
  std::string describe();
  static std::string sampleOf(uint32_t rows, const std::string& name = "Orders");
  static constexpr std::string_view kSampleWithoutData = "Orders:; Lines:; Notes:";

  bool ReportError(ErrorCode code) override;
  std::vector<ErrorCode> errors;
  Ref<DSReportParameters> parameters;
};

// ---- The streams of a storage

std::string streamNamed(IStorage& storage, std::string_view beginning);  // empty: there is none

std::string bytesOfStream(IStorage& storage, std::string_view beginning);

void replaceStream(IStorage& storage, const std::string& name, std::string_view bytes);

}  // namespace vr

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

  static void makeUp(uint32_t row, DSRecordStore& record) {
    record.record.assign(kShape.recordLength, {});
    const std::string name = "Björn " + std::to_string(row * 7919 % 1000);
    memcpy(&record.record[kNumber.offset], &row, sizeof row);
    kNumber.setPresent(record.record.data(), true);
    if (row % 7) memcpy(&record.record[kName.offset], name.data(), name.size());
    kName.setPresent(record.record.data(), row % 7);
    record.SetSequenceNumber(row);
    record.memos = {DSMemoValueBuffer(FieldType::PersistentMemo), DSMemoValueBuffer(FieldType::Blob)};
    if (row % 3) record.memos[0].SetText(row % 500 == 1 ? std::string(70000, 'x') + name : name);
    if (row % 5 == 0) record.memos[1].SetBlock(std::string("\0\377\0", 3) + name);
  }
  // "1000 records" when each is as it was made up.
  std::string check() {
    if (!records_) return "no records";
    DSRecordStore read, expected;
    for (uint32_t row = 0; row < records_->GetRecordCount(); ++row) {
      makeUp(row, expected);
      read.memos = {DSMemoValueBuffer(FieldType::PersistentMemo), DSMemoValueBuffer(FieldType::Blob)};
      bool same = !records_->ReadRecord(row, read) && read.record == expected.record;
      for (size_t i = 0; same && i < 2; ++i)
        same = !read.memos[i].Load() && read.memos[i].GetBlock() == expected.memos[i].GetBlock();
      if (!same) return "record " + std::to_string(row) + " is wrong";
    }
    return std::to_string(records_->GetRecordCount()) + " records";
  }

  SourceKind GetSourceKind() const override { return kind_; }
  const RecordLayout& layout(RecordKind kind) const override {
    static const RecordLayout kLayout{{kNumber, kName}};
    return kind == RecordKind::Record ? kLayout : DSDataSourceBase::layout(kind);
  }
  bool IsComplete() const override { return HasSavedData(); }
  bool HasSavedData() const override { return bool(records_); }
  void DiscardSavedData() override { records_ = nullptr; }
  void MarkForRefresh() override { markedForRefresh = true; }
  ErrorCode ReadAllRecords(DSReadProgressListener*) override {
    if (auto e = onRead ? onRead(*this) : 0) return e;
    records_ = CreateSavedRecords(kShape, *this);
    DSRecordStore record;
    for (uint32_t row = 0; row < rows; ++row) {
      makeUp(row, record);
      if (auto e = records_->AppendRecord(record)) return e;
    }
    return records_->FinishReading();
  }
  bool AllowsDrillDown() const override { return allowsDrillDown; }
  ErrorCode AskGroupNodeByPath(const GroupPath& path,
                               std::unique_ptr<DSDrillDownParameters>& group) override {
    group = std::make_unique<DSDrillDownParameters>();
    group->groupPath = path;
    if (describeGroup) describeGroup(*group);
    return 0;
  }

  ErrorCode ForgetSavedDataStreams() override { return records_ ? records_->ReleaseStreams(true) : 0; }
  ErrorCode SaveTSLV(QMTSLVStream& stream) override {
    if (auto e = onSave ? onSave(*this) : 0) return e;
    if (auto e = SaveKind(stream)) return e;
    if (auto e = SaveLinks(stream)) return e;
    if (auto e = GetParameters().SaveTSLV(stream)) return e;
    return records_ ? records_->SaveTSLV(stream) : QMSetError(error::notSupported);
  }
  ErrorCode LoadTSLV(QMTSLVStream& stream, bool) override {
    std::unique_ptr<DSDataSourceParameters> parameters;
    if (auto e = LoadLinks(stream)) return e;
    if (auto e = DSDataSourceParameters::CreateFromTSLV(stream, parameters)) return e;
    SetParameters(*parameters);
    records_ = makeRef<SRSavedRecords>(*this);
    return records_->LoadTSLV(stream);
  }

 private:
  SourceKind kind_;
  Ref<SRSavedRecords> records_;
};

class MadeUpAnalysis : public DSDataSourceAnalysis {
 public:
  bool stale = false, usable = true;

  ErrorCode Analyse(const AnalysisRequest&) override { return 0; }
  ErrorCode ApplyTo(DSDataSourceBase&, const AnalysisRequest&) override { return 0; }
  ErrorCode GetResult(bool& needRefresh) override { return needRefresh = stale, 0; }
  bool CanUseSavedData() const override { return usable; }
  ErrorCode CompareWithReport(QMTSLVStream&) override { return 0; }
};

inline const DataSourceFactories kMadeUpSources{
    [](RDFormattedReport&, Ref<DSDataSourceAnalysis>& made) -> ErrorCode {
      return made = makeRef<MadeUpAnalysis>(), 0;
    },
    [](RDFormattedReport& report, const DSDataSourceParameters& parameters, DataSourceFactories::Source& made)
        -> ErrorCode { return made = std::make_unique<MadeUpSource>(report, parameters), 0; },
    [](DSDataSourceBase* parent, const DSDataSourceParameters& parameters,
       DataSourceFactories::Source& made) -> ErrorCode {
      if (!parent) return error::notSupported;
      return made = std::make_unique<MadeUpSource>(parent->GetFormattedReport(), parameters,
                                                   SourceKind::DrillDown),
             0;
    },
    [](SourceKind kind, RDFormattedReport& report, DataSourceFactories::Source& made) -> ErrorCode {
      return made = std::make_unique<MadeUpSource>(report, DSDataSourceParameters(), kind), 0;
    },
    kEngineDataSources.readArchived,
};

inline RDFieldDefinition& fieldOf(RDReportDefinition& report, std::string_view formulaName) {
  RDFieldDefinition* found = nullptr;
  must(report.GetFieldManager().FindFieldByName(formulaName, found));
  return *found;
}

inline RDReportObject& showField(RDSection& section, RDFieldDefinition& field) {
  LogicalFont* font =
      GetNewObjectFont(*field.GetReportDefinition()->GetFontManager(), NewObjectFontSlot::Field);
  return section.AddObject(std::make_unique<RDFieldObject>(&section, &field, font, Color{}));
}

class FiledReport : public RDReportDocument {
 public:
  FiledReport() {
    setDataSourceFactories(kMadeUpSources);
    DBDatabaseDefinition::SetFactory([](RDReportDocument&) -> std::unique_ptr<DBDatabaseDefinition> {
      return std::make_unique<TestDatabase>();
    });
  }

  static Kept<FiledReport> empty() {
    auto report = makeKept<FiledReport>();
    if (!report->ResetReportDefinition()) throw std::runtime_error("no report");
    must(report->definition().Initialize(nullptr, std::make_unique<UnPrinter>(), true));
    must(report->definition().FinishLoading());
    return report;
  }
  static Kept<FiledReport> sample(uint32_t rows) {
    Kept<FiledReport> report = empty();
    RDReportDefinition& definition = report->definition();
    report->SetReportName("Orders");
    RDPromptingVarFieldDefinition* parameter = nullptr;
    RDFormulaFieldDefinition* formula = nullptr;
    must(definition.GetFieldManager().AddParameterField("Least", FieldType::Number, {.prompt = "From?"},
                                                        parameter));
    must(definition.GetFieldManager().AddFormulaField("Running", {}, formula));
    formula->SetFormulaText("WhilePrintingRecords; CurrencyVar soFar := soFar + {Orders.Amount}");
    showField(*definition.GetSection(AreaKind::Detail), *formula);
    for (const char* name : {"Lines", "Notes"}) report->addSubreport(name);

    MadeUpSource& main = read(*report, rows);
    for (int32_t i = 0; i < 2; ++i) main.AddChild(read(*report->GetSubreport(i), 10 + i));
    report->addParameters();
    return report;
  }
  static Kept<FiledReport> open(const std::string& path, OpenMode mode = OpenToRead) {
    auto report = makeKept<FiledReport>();
    must(report->OpenDocumentFile(path, mode));
    return report;
  }

  RDReportDefinition& definition() const { return *GetReportDefinition(); }
  DSDataSourceManager& sources() const { return *GetDataSourceManager(); }

  RDSubreportObject& addSubreport(std::string name) {
    RDReportDefinition& subreport = vr::addSubreport(*this);
    must(subreport.FinishLoading());
    subreport.GetDocument()->SetReportName(std::move(name));
    showField(*subreport.GetSection(AreaKind::Detail), fieldOf(subreport, "Customers.Name"));
    RDSection& details = *definition().GetSection(AreaKind::Detail);
    LogicalFont* font = GetNewObjectFont(*definition().GetFontManager(), NewObjectFontSlot::Field);
    return static_cast<RDSubreportObject&>(details.AddObject(std::make_unique<RDSubreportObject>(
        &details, font, Color{}, subreport.GetDocument()->GetSubdocumentNumber())));
  }
  void addParameters() {
    must(DSReportParameters::Create(*this, parameters, false));
    AddParameterSet(*parameters);
  }
  static MadeUpSource& sourceFor(const DSDataSourceParameters& parameters) {
    DSDataSourceBase* source = nullptr;
    must(parameters.GetReport()->GetDataSourceManager()->GetDataSource(parameters, source));
    return static_cast<MadeUpSource&>(*source);
  }
  static MadeUpSource& read(RDReportDocument& report, uint32_t rows) {
    MadeUpSource& source = sourceFor(DSDataSourceParameters(&report));
    source.rows = rows;
    must(source.ReadAllRecords(nullptr));
    return source;
  }

  // "Orders: 1000 records; Lines: 10 records; Notes:"
  std::string describe() {
    std::string text;
    forEachReport(*this, [&](RDReportDocument& report) {
      text += (text.empty() ? "" : "; ") + report.GetReportName() + ":";
      for (int32_t i = 0; DSDataSourceBase* source = report.GetDataSourceManager()->GetDataSourceAt(i); ++i)
        text += " " + static_cast<MadeUpSource*>(source)->check();
    });
    return text;
  }
  static std::string sampleOf(uint32_t rows, const std::string& name = "Orders") {
    return name + ": " + std::to_string(rows) + " records; Lines: 10 records; Notes: 11 records";
  }
  static constexpr std::string_view kSampleWithoutData = "Orders:; Lines:; Notes:";

  bool ReportError(ErrorCode code) override {
    errors.push_back(code);
    return true;
  }
  std::vector<ErrorCode> errors;
  Ref<DSReportParameters> parameters;
};

// ---- The streams of a storage

inline std::string streamNamed(IStorage& storage, std::string_view beginning) {  // empty: there is none
  std::vector<StorageStat> elements;
  if (failed(storage.Elements(elements))) throw std::runtime_error("no elements");
  for (const StorageStat& element : elements)
    if (element.name.starts_with(beginning)) return element.name;
  return {};
}

inline std::string readStream(IStorage& storage, std::string_view beginning) {
  QMOleStreamFile file;
  uint64_t length = 0;
  must(file.OpenStream(storage, streamNamed(storage, beginning), CFile::modeRead | CFile::shareExclusive));
  must(file.GetLength(length));
  std::string bytes(length, 0);
  must(length ? file.ReadAll(bytes.data(), length) : 0);
  return bytes;
}

inline void writeStream(IStorage& storage, const std::string& name, std::string_view bytes) {
  QMOleStreamFile file;
  must(file.CreateStream(storage, name, CFile::modeCreate | CFile::modeWrite | CFile::shareExclusive));
  must(file.Write(bytes.data(), bytes.size()));
  must(file.Close());
}

}  // namespace vr

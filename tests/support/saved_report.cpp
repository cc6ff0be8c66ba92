#include "support/saved_report.h"

#include "report/sources/prompting_value.h"

namespace vr {

void MadeUpSource::makeUp(uint32_t row, DSRecordStore& record) {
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

std::string MadeUpSource::check() {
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

const RecordLayout& MadeUpSource::layout(RecordKind kind) const {
  static const RecordLayout kLayout{{kNumber, kName}};
  return kind == RecordKind::Record ? kLayout : DSDataSourceBase::layout(kind);
}

ErrorCode MadeUpSource::ReadAllRecords(DSReadProgressListener*) {
  if (auto e = onRead ? onRead(*this) : 0) return e;
  records_ = CreateSavedRecords(kShape, *this);
  DSRecordStore record;
  for (uint32_t row = 0; row < rows; ++row) {
    makeUp(row, record);
    if (auto e = records_->AppendRecord(record)) return e;
  }
  return records_->FinishReading();
}

ErrorCode MadeUpSource::AskGroupNodeByPath(const GroupPath& path,
                                           std::unique_ptr<DSDrillDownParameters>& group) {
  group = std::make_unique<DSDrillDownParameters>();
  group->groupPath = path;
  if (describeGroup) describeGroup(*group);
  return 0;
}

ErrorCode MadeUpSource::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = onSave ? onSave(*this) : 0) return e;
  if (auto e = SaveKind(stream)) return e;
  if (auto e = SaveLinks(stream)) return e;
  if (auto e = GetParameters().SaveTSLV(stream)) return e;
  return records_ ? records_->SaveTSLV(stream) : QMSetError(error::notSupported);
}

ErrorCode MadeUpSource::LoadTSLV(QMTSLVStream& stream, bool) {
  std::unique_ptr<DSDataSourceParameters> parameters;
  if (auto e = LoadLinks(stream)) return e;
  if (auto e = DSDataSourceParameters::CreateFromTSLV(stream, parameters)) return e;
  SetParameters(*parameters);
  records_ = makeRef<SRSavedRecords>(*this);
  return records_->LoadTSLV(stream);
}

ErrorCode MadeUpAnalysis::CanRead(DSDataSourceBase& source, bool& can) {
  return source.GetFormattedReport().GetDefinition().GetDatabaseDefinition().CanGroupOnServer(can);
}

const DataSourceFactories kMadeUpSources{
    [](RDFormattedReport&, Ref<DSDataSourceAnalysis>& made) -> ErrorCode {
      made = makeRef<MadeUpAnalysis>();
      return 0;
    },
    [](RDFormattedReport& report, const DSDataSourceParameters& parameters,
       DataSourceFactories::Source& made) -> ErrorCode {
      made = std::make_unique<MadeUpSource>(report, parameters);
      return 0;
    },
    [](DSDataSourceBase* parent, const DSDataSourceParameters& parameters,
       DataSourceFactories::Source& made) -> ErrorCode {
      if (!parent) return error::notSupported;
      made = std::make_unique<MadeUpSource>(parent->GetFormattedReport(), parameters, SourceKind::DrillDown);
      return 0;
    },
    [](SourceKind kind, RDFormattedReport& report, DataSourceFactories::Source& made) -> ErrorCode {
      made = std::make_unique<MadeUpSource>(report, DSDataSourceParameters(), kind);
      return 0;
    },
    kEngineDataSources.readArchived,
};

RDFieldDefinition& fieldOf(RDReportDefinition& report, std::string_view formulaName) {
  RDFieldDefinition* found = nullptr;
  must(report.GetFieldManager().FindFieldByName(formulaName, found));
  return *found;
}

RDReportObject& showField(RDSection& section, RDFieldDefinition& field) {
  LogicalFont* font =
      GetNewObjectFont(*field.GetReportDefinition()->GetFontManager(), NewObjectFontSlot::Field);
  return section.AddObject(std::make_unique<RDFieldObject>(&section, &field, font, Color{}));
}

FiledReport::FiledReport() {
  setDataSourceFactories(kMadeUpSources);
}

Kept<FiledReport> FiledReport::empty() {
  auto report = makeKept<FiledReport>();
  if (!report->ResetReportDefinition()) throw std::runtime_error("no report");
  must(report->definition().Initialize(TestDatabase::NewDefinition(), std::make_unique<UnPrinter>(), true));
  must(report->definition().FinishLoading());
  return report;
}

Kept<FiledReport> FiledReport::sample(uint32_t rows) {
  Kept<FiledReport> report = empty();
  RDReportDefinition& definition = report->definition();
  report->SetReportName("Orders");
  RDPromptingVarFieldDefinition* parameter = nullptr;
  RDFormulaFieldDefinition* formula = nullptr;
  must(definition.GetFieldManager().AddParameterField("Least", FieldType::Number, {.prompt = "From?"},
                                                      parameter));
  must(definition.GetFieldManager().AddFormulaField("Running", {}, formula));
  formula->SetFormulaText(
      "WhilePrintingRecords; CurrencyVar soFar := soFar + {Orders.Amount}; soFar > {?Least}");
  showField(*definition.GetSection(AreaKind::Detail), *formula);
  for (const char* name : {"Lines", "Notes"}) report->addSubreport(name);

  report->addParameters();
  DSDataSourceParameters& values = *report->parameters->Find(*report);
  const double five = 5 * kNumberScale;
  values.FindPromptingValue(parameter->GetSequenceNumber())->SetSingleValue(&five);
  MadeUpSource& main = read(values, rows);
  for (int32_t i = 0; i < 2; ++i) main.AddChild(read(*report->GetSubreport(i), 10 + i));
  return report;
}

Kept<FiledReport> FiledReport::open(const std::string& path, OpenMode mode) {
  auto report = makeKept<FiledReport>();
  must(report->OpenDocumentFile(path, mode));
  return report;
}

RDSubreportObject& FiledReport::addSubreport(std::string name) {
  RDReportDefinition& subreport = vr::addSubreport(*this);
  must(subreport.FinishLoading());
  subreport.GetDocument()->SetReportName(std::move(name));
  showField(*subreport.GetSection(AreaKind::Detail), fieldOf(subreport, "Customers.Name"));
  RDSection& details = *definition().GetSection(AreaKind::Detail);
  LogicalFont* font = GetNewObjectFont(*definition().GetFontManager(), NewObjectFontSlot::Field);
  return static_cast<RDSubreportObject&>(details.AddObject(std::make_unique<RDSubreportObject>(
      &details, font, Color{}, subreport.GetDocument()->GetSubdocumentNumber())));
}

void FiledReport::addParameters() {
  must(DSReportParameters::Create(*this, parameters, false));
  AddParameterSet(*parameters);
}

MadeUpSource& FiledReport::sourceFor(const DSDataSourceParameters& parameters) {
  DSDataSourceBase* source = nullptr;
  must(parameters.GetReport()->GetDataSourceManager()->GetDataSource(parameters, source));
  return static_cast<MadeUpSource&>(*source);
}

MadeUpSource& FiledReport::read(RDReportDocument& report, uint32_t rows) {
  return read(DSDataSourceParameters(&report), rows);
}

MadeUpSource& FiledReport::read(const DSDataSourceParameters& parameters, uint32_t rows) {
  MadeUpSource& source = sourceFor(parameters);
  source.rows = rows;
  must(source.ReadAllRecords(nullptr));
  return source;
}

std::string FiledReport::describe() {
  std::string text;
  forEachReport(*this, [&](RDReportDocument& report) {
    text += (text.empty() ? "" : "; ") + report.GetReportName() + ":";
    for (int32_t i = 0; DSDataSourceBase* source = report.GetDataSourceManager()->GetDataSourceAt(i); ++i)
      text += " " + static_cast<MadeUpSource*>(source)->check();
  });
  return text;
}

std::string FiledReport::sampleOf(uint32_t rows, const std::string& name) {
  return name + ": " + std::to_string(rows) + " records; Lines: 10 records; Notes: 11 records";
}

bool FiledReport::ReportError(ErrorCode code) {
  errors.push_back(code);
  return true;
}

std::string streamNamed(IStorage& storage, std::string_view beginning) {
  std::vector<StorageStat> elements;
  if (failed(storage.Elements(elements))) throw std::runtime_error("no elements");
  for (const StorageStat& element : elements)
    if (element.name.starts_with(beginning)) return element.name;
  return {};
}

std::string bytesOfStream(IStorage& storage, std::string_view beginning) {
  QMOleStreamFile file;
  uint64_t length = 0;
  must(file.OpenStream(storage, streamNamed(storage, beginning), CFile::modeRead | CFile::shareExclusive));
  must(file.GetLength(length));
  std::string bytes(length, 0);
  must(length ? file.ReadAll(bytes.data(), length) : 0);
  return bytes;
}

void replaceStream(IStorage& storage, const std::string& name, std::string_view bytes) {
  QMOleStreamFile file;
  must(file.CreateStream(storage, name, CFile::modeCreate | CFile::modeWrite | CFile::shareExclusive));
  must(file.Write(bytes.data(), bytes.size()));
  must(file.Close());
}

}  // namespace vr

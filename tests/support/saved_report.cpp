/*
 * Builds reports over made-up tables, reads them into saved records, and tells whether the records
 * still hold what was made up. Each value follows from its row number alone, so nothing has to be
 * kept for the comparison, even after a report was saved and opened again. sample makes the report
 * and its two subreports, describe sums up what their sources hold, and sampleOf gives the text to
 * expect.
 */
#include "support/saved_report.h"

#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/definition/formatted_report.h"
#include "report/objects/blob_object.h"
#include "report/objects/field_object.h"
#include "report/saved/record_store.h"
#include "report/saved/saved_records.h"
#include "report/sources/prompting_value.h"

namespace vr {
namespace {

// sampleOf has the resulting 10 and 11 written out in its text, so the two must change together.
constexpr uint32_t kRowsOfSubreports = 10;  // of the first one; the next has one more

// The function is called once to fill the table and again to check the record, so it must give the
// same answer for the same row.
struct MadeUpColumn {
  const char* name;
  ValueBytes (*value)(uint32_t row);
};

// Rows 0, 1 and 2 give the numbers 0, 919 and 838, so the names are not in the order of the rows.
// They repeat after 1000 rows.
std::string customerOf(uint32_t row) {
  return "Björn " + std::to_string(row * 7919 % 1000);
}

constexpr MadeUpColumn kColumns[] = {
    {"Orders.Id",
     [](uint32_t row) {
       return ValueBytes::Of(row);
     }},
    {"Customers.Name",
     [](uint32_t row) {
       // Rows 0, 7, 14 and so on have no name.
       return row % 7 ? ValueBytes::OfText(customerOf(row)) : ValueBytes();
     }},
    {"Orders.Notes",
     [](uint32_t row) {
       if (row % 3 == 0) return ValueBytes();
       // Row 1 gets 70000 letters before the name, more than a 16-bit length can tell. Row 501
       // would too, but it is divisible by three and so has no notes.
       return ValueBytes::OfText((row % 500 == 1 ? std::string(70000, 'x') : "") + customerOf(row));
     }},
    {"Orders.Photo",
     [](uint32_t row) {
       // The length is given because the text would otherwise end at its first zero byte.
       const std::string bytes = std::string("\0\377\0", 3) + customerOf(row);
       return row % 5 ? ValueBytes() : ValueBytes(bytes.data(), bytes.size());
     }},
};

// Gives the report's tables so many rows, and shows all that is made up.
void makeUp(RDReportDefinition& report, uint32_t rows) {
  const TestDatabase database(report.GetDatabaseDefinition());
  RDSection& details = *report.GetSection(AreaKind::Detail);
  database.linkTables();
  // All columns get the same number of rows, also those with no made-up values, such as
  // Orders.Amount, which the formula of the sample uses.
  for (TestServer::Table& table : database.server().tables)
    for (TestServer::Column& column : table.columns) column.rows.resize(rows);
  for (const MadeUpColumn& made : kColumns) {
    std::vector<ValueBytes>& values = database.column(made.name).rows;
    for (uint32_t row = 0; row < rows; ++row) values[row] = made.value(row);
    RDFieldDefinition& field = fieldOf(report, made.name);
    if (IsBinaryType(field.GetValueType()))
      details.AddObject(std::make_unique<RDBlobFieldObject>(&details, &field));
    else
      showField(details, field);
  }
}

// A value that cannot be read is as good as none.
ValueBytes valueOf(DSRecordStore& record, RDFieldDefinition& field) {
  // A spilled value knows its own length, which is passed on to the copy; for other values the
  // length is given as 0.
  Ref<DSDataValue> value;
  const void* bytes = nullptr;
  if (record.GetValue(field, value) || !value || value->GetValuePtr(bytes)) return {};
  const auto* spilled = dynamic_cast<const DSSpilledDataValue*>(value.get());
  return ValueBytes::Copy(field.GetValueType(), bytes, spilled ? spilled->GetLength() : 0);
}

// "1000 records" when each is as it was made up.
std::string compareRecords(DSDataSourceBase& source) {
  // Stops at the first difference and names its row and column, as in "record 3 has another
  // Orders.Id". A source without saved data gives "no records", while one that saved an empty
  // table gives "0 records".
  SRSavedRecords* saved = source.HasSavedData() ? source.GetSavedRecords(/*load=*/true) : nullptr;
  if (!saved) return "no records";
  std::vector<RDFieldDefinition*> fields;
  // The lookup writes the field it finds straight into the new last element, so the fields stay in
  // the order of kColumns and share its index.
  for (const MadeUpColumn& made : kColumns)
    if (source.GetFormattedReport().GetDefinition().GetFieldManager().FindFieldByName(made.name,
                                                                                      fields.emplace_back()))
      return "no field " + std::string(made.name);
  DSRecordStore record(&source);
  for (uint32_t row = 0; row < saved->GetRecordCount(); ++row) {
    const std::string name = "record " + std::to_string(row);
    // Natural order is needed because the expected value is computed from the row number; in a
    // sorted order, it would belong to another record.
    if (saved->ReadRecord(row, record, SRSavedRecords::AllParts, /*naturalOrder=*/true))
      return name + " cannot be read";
    record.BeginRecord();
    for (size_t i = 0; i < fields.size(); ++i)
      if (valueOf(record, *fields[i]) != kColumns[i].value(row))
        return name + " has another " + kColumns[i].name;
  }
  return std::to_string(saved->GetRecordCount()) + " records";
}

}  // namespace

RDFieldDefinition& fieldOf(RDReportDefinition& report, std::string_view formulaName) {
  RDFieldDefinition* found = nullptr;
  must(report.GetFieldManager().FindFieldByName(formulaName, found));
  return *found;
}

RDReportObject& showField(RDSection& section, RDFieldDefinition& field) {
  // The font comes from the font manager of the field's own report, which for a subreport is not
  // that of the main report.
  LogicalFont* font =
      GetNewObjectFont(*field.GetReportDefinition()->GetFontManager(), NewObjectFontSlot::Field);
  return section.AddObject(std::make_unique<RDFieldObject>(&section, &field, font, Color{}));
}

// The definition is reset before it is initialized with a test database, and loading is finished
// last, so callers can add fields and objects at once.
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
  RDSection& details = *definition.GetSection(AreaKind::Detail);
  report->SetReportName("Orders");
  RDPromptingVarFieldDefinition* parameter = nullptr;
  RDFormulaFieldDefinition* formula = nullptr;
  // The parameter comes before the formula, whose text refers to it as {?Least}.
  must(definition.GetFieldManager().AddParameterField("Least", FieldType::Number, {.prompt = "From?"},
                                                      parameter));
  must(definition.GetFieldManager().AddFormulaField("Running", {}, formula));
  formula->SetFormulaText(
      "WhilePrintingRecords; CurrencyVar soFar := soFar + {Orders.Amount}; soFar > {?Least}");
  showField(details, *formula);
  makeUp(definition, rows);
  // Lines gets 10 rows and Notes 11, so a mix-up of the two subreports shows in the counts.
  uint32_t rowsOfSubreport = kRowsOfSubreports;
  for (const char* name : {"Lines", "Notes"})
    makeUp(*report->addSubreport(name).GetSubreportDefinition(), rowsOfSubreport++);

  report->addParameters();
  // Number values are held multiplied by kNumberScale, so the parameter's 5 has to be scaled as
  // well.
  const double five = 5 * kNumberScale;
  report->parameters->Find(*report)
      ->FindPromptingValue(parameter->GetSequenceNumber())
      ->SetSingleValue(&five);
  // Reading comes last, when the fields, the rows and the parameter's value are all in place.
  must(report->readAll());
  return report;
}

Kept<FiledReport> FiledReport::open(const std::string& path, OpenMode mode) {
  auto report = makeKept<FiledReport>();
  must(report->OpenDocumentFile(path, mode));
  return report;
}

RDSubreportObject& FiledReport::addSubreport(std::string name) {
  // The qualifier is needed because this method hides the function of the same name.
  RDReportDefinition& subreport = vr::addSubreport(*this);
  must(subreport.FinishLoading());
  subreport.GetDocument()->SetReportName(std::move(name));
  showField(*subreport.GetSection(AreaKind::Detail), fieldOf(subreport, "Customers.Name"));
  RDSection& details = *definition().GetSection(AreaKind::Detail);
  LogicalFont* font = GetNewObjectFont(*definition().GetFontManager(), NewObjectFontSlot::Field);
  // The object refers to its subreport only by the subdocument number, so the subreport has to
  // exist before it.
  return static_cast<RDSubreportObject&>(details.AddObject(std::make_unique<RDSubreportObject>(
      &details, font, Color{}, subreport.GetDocument()->GetSubdocumentNumber())));
}

void FiledReport::addParameters() {
  must(DSReportParameters::Create(*this, parameters, false));
  AddParameterSet(*parameters);
}

// Uses the parameters without a check, so addParameters has to run first. Records that are
// incomplete or unusable count as an error even when the call itself reports none.
ErrorCode FiledReport::readAll() {
  bool complete = true, usable = true;
  if (auto e = sources().ReadRecordsFor(*parameters, complete, usable, /*read=*/true, /*olderFormat=*/false))
    return e;
  return complete && usable ? 0 : QMSetError(error::notSupported);
}

// The report is the one that the parameters name, which may be a subreport and not this one.
DSDataSourceBase& FiledReport::sourceFor(const DSDataSourceParameters& parameters) {
  DSDataSourceBase* source = nullptr;
  must(parameters.GetReport()->GetDataSourceManager()->GetDataSource(parameters, source));
  return *source;
}

DSDataSourceBase& FiledReport::read(RDReportDocument& report) {
  DSDataSourceBase* source = &sourceFor(DSDataSourceParameters(&report));
  // Preparing can change the pointer, so the reading goes on with the source that it leaves there.
  must(report.GetDataSourceManager()->PrepareDataSources(source, {}));
  must(source->ReadAllRecords(nullptr));
  return *source;
}

// A sample of 1000 rows gives "Orders: 1000 records; Lines: 10 records; Notes: 11 records". A
// report with several sources has their results one after another, and one with none has just its
// name and the colon.
std::string FiledReport::describe() {
  std::string text;
  forEachReport(*this, [&](RDReportDocument& report) {
    text += (text.empty() ? "" : "; ") + report.GetReportName() + ":";
    for (int32_t i = 0; DSDataSourceBase* source = report.GetDataSourceManager()->GetDataSourceAt(i); ++i)
      text += " " + compareRecords(*source);
  });
  return text;
}

std::string FiledReport::sampleOf(uint32_t rows, const std::string& name) {
  return name + ": " + std::to_string(rows) + " records; Lines: 10 records; Notes: 11 records";
}

// Keeps the code in the list, where a test can look at it afterwards.
bool FiledReport::ReportError(ErrorCode code) {
  errors.push_back(code);
  return true;
}

// Gives the full name of the first element that begins so, or an empty text if there is none.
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
  // An empty stream is not read at all, and gives an empty text.
  must(length ? file.ReadAll(bytes.data(), length) : 0);
  return bytes;
}

// Takes the whole name, unlike bytesOfStream, so a caller that knows only the beginning asks
// streamNamed first. Creating the stream drops its former contents, so shorter bytes leave nothing
// of the old ones behind.
void replaceStream(IStorage& storage, const std::string& name, std::string_view bytes) {
  QMOleStreamFile file;
  must(file.CreateStream(storage, name, CFile::modeCreate | CFile::modeWrite | CFile::shareExclusive));
  must(file.Write(bytes.data(), bytes.size()));
  must(file.Close());
}

}  // namespace vr

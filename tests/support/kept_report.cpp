#include "support/kept_report.h"

#include "framework/draw/font_manager.h"
#include "platform/window/script.h"
#include "report/definition/sort_field.h"
#include "report/objects/field_object.h"
#include "report/sources/data_source_manager.h"
#include "support/damaged_report.h"
#include "support/memory_rows.h"

namespace vr {
namespace {

MemoryRows madeUpOrders(int count) {
  auto letter = [](char first, int n) {
    return ValueBytes::OfText(std::string(1, char(first + n)));
  };
  auto number = [](int n) {
    return ValueBytes::Of(n * kNumberScale);
  };
  std::vector<std::vector<ValueBytes>> rows;
  for (int id = 1; id <= count; ++id)
    rows.push_back({number(id), letter('A', id * 7 % 5), letter('p', id * 11 % 4),
                    id % 7 ? number(id % 90 + 1) : ValueBytes(),
                    id % 3 ? ValueBytes() : ValueBytes::OfText("n" + std::to_string(id % 10))});
  return makeRows({{"O", "Id", FieldType::Number, 8},
                   {"O", "Country", FieldType::String, 2},
                   {"O", "City", FieldType::String, 2},
                   {"O", "Amount", FieldType::Number, 8},
                   {"O", "Note", FieldType::PersistentMemo, 255}},
                  std::move(rows));
}

}  // namespace

KeptReport::KeptReport(int orders) {
  const MemoryRows rows = madeUpOrders(orders);
  database().setColumns(rows);
  database().setRows(rows);
  for (const char* name : {"O.City", "O.Amount"}) show(name);
  takeParameters();
}

KeptReport::KeptReport(Bare) {
  database().setTables({});
  takeParameters();
}

KeptReport::KeptReport(const std::string& path) : TestReport(Empty{}) {
  must(document().OpenDocumentFile(path, QMDoc::OpenToEdit));
  takeParameters();
}

KeptReport::KeptReport(ComPtr<IStorage> ofHost) : TestReport(Empty{}) {
  must(document().OnOpenEmbedding(std::move(ofHost)));
  takeParameters();
}

void KeptReport::takeParameters() {
  must(DSReportParameters::Create(document(), parameters_, false));
  document().AddParameterSet(*parameters_);
}

// ---- The report's design

void KeptReport::show(RDSection& section, RDFieldDefinition& field) {
  constexpr Size kSize{780, 240};
  const FontRef font = definition().GetFontManager()->GetFont({.face = "Courier New", .size = 200});
  const int32_t before = section.GetObjects().GetSize();
  RDReportObject& object = section.AddObject(std::make_unique<RDFieldObject>(&section, &field, font));
  object.SetPosition({before * (kSize.cx + 20), 0});
  object.SetSize(kSize);
  section.SetHeight(kSize.cy);
}

void KeptReport::showTotal(uint16_t level) {
  show(*definition().GetAreaPairForLevel(level)->GetFooterArea().GetSections()[0],
       summary(field("O.Amount"), level));
}

void KeptReport::sortBy(std::string_view name, VRSortDirection direction) {
  definition().SetRecordSortField(definition().GetRecordSortFields().GetSize(),
                                  std::make_unique<RDSortField>(&field(name), direction));
}

void KeptReport::select(const std::string& condition) {
  must(definition().SetSelectionFormula(*definition().GetRecordSelectionFormula(), condition,
                                        FLSyntax::Vantrel));
}

void KeptReport::setFormula(std::string_view name, std::string text) {
  static_cast<RDFormulaFieldDefinition&>(field(name)).SetFormulaText(std::move(text));
  document().SetModified(true);
}

// ---- The report's pages and file

void KeptReport::readRecords(DataSourceUse& source) {
  DSDataSourceManager& manager = *document().GetDataSourceManager();
  DSDataSourceBase* found = nullptr;
  must(manager.GetDataSource(*parameters_->Find(document()), found));
  source.Set(found);
  must(manager.PrepareDataSources(found, {}));
  must(found->ReadAllRecords(nullptr));
}

std::string KeptReport::pages() {
  document().ResetFormatters(false);
  return words.ofReport(document());
}

void KeptReport::emptyDatabase() {
  for (TestServer::Table& table : database().server().tables)
    for (TestServer::Column& column : table.columns) column.rows.clear();
}

std::string KeptReport::save(FileFormat format, bool withTotals) {
  const std::string path = folder / "kept.rpt";
  document().SetSaveDataWithReport(true);
  document().SetSecondSavedDataFlag(withTotals);
  must(document().SaveToFile(path, true, format));
  if (const std::string failures = DialogScript::failures(); !failures.empty())
    throw std::runtime_error(failures);
  return path;
}

void KeptReport::forEachSavedForm(const std::function<void(KeptReport&, const std::string&)>& visit) {
  for (FileFormat format : {FileFormat::Current, FileFormat::Older})
    for (bool withTotals : {false, true}) {
      KeptReport opened(save(format, withTotals));
      opened.emptyDatabase();
      visit(opened, std::string(format == FileFormat::Older ? "older" : "current") +
                        (withTotals ? " form with totals" : " form"));
    }
}

ComPtr<IStorage> KeptReport::saveForHost() {
  ComPtr<IStorage> storage = newStorage();
  document().SetSaveDataWithReport(true);
  must(document().SaveEmbedding(*storage, false));
  must(document().SaveCompleted(nullptr));
  return storage;
}

}  // namespace vr

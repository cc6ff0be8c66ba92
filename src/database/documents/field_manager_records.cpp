// A catalog's formulas and physical tables in its three forms. In a stream each formula is four records, and
// the tables follow, each as DBTableSource writes it:
//
//   0x501E   "@" and its name        0x5029   the name of its field
//   0x501F   its text                0x502A   the help text of that field
//
// A row of the catalog's formulas holds the same four at 0, 64, 1600 and 1664, the name without the "@". A
// host describes a formula by name, text, fieldName and description.
#include "database/dictionary/records.h"
#include "database/documents/field_manager.h"
#include "database/documents/source_list.h"
#include "database/sources/host_description.h"
#include "database/sources/record_run.h"

namespace vr {
namespace {

constexpr uint16_t kFormulaNameTag = 0x501E;
constexpr std::string_view kLocationKindEnd = "://";

ErrorCode transferFormula(RecordRun run, auto& formula) {
  run.Text(kFormulaNameTag, formula.name);
  run.Text(0x501F, formula.text);
  run.Text(0x5029, formula.fieldName);
  run.Text(0x502A, formula.helpText);
  return run.Result();
}

}  // namespace

// The text is only kept here: the tables are loaded after the formulas, so none could compile yet.
ErrorCode DictFieldManager::takeStoredFormula(const StoredFormula& stored) {
  const std::string_view name = std::string_view(stored.name).substr(stored.name.starts_with('@'));
  if (name.empty()) return QMSetError(error::dictionaryIntegrityError);
  const Formula& formula = getOrCreate(name);
  if (!stored.fieldName.empty()) formula.field->SetName(stored.fieldName);
  formula.field->SetHelpText(stored.helpText);
  formula.definition->SetFormulaText(stored.text);
  return 0;
}

ErrorCode DictFieldManager::SaveFormulasAndSources(QMTLVFile& file) const {
  const bool usedOnly = GetOwner().GetCatalog().saveUsedOnly;
  for (const auto& [definition, field] : formulas_) {
    if (usedOnly && definition->flagWord == 0) continue;
    StoredFormula stored = {definition->GetFormulaName(), definition->GetFormulaText(), field->GetName(),
                            field->GetHelpText()};
    if (auto e = transferFormula({file, RecordRun::Write}, stored)) return e;
  }
  // The user's own SQL runs where the query's first table lies, whether or not a column comes from that.
  DictDocument* document = GetOwner().GetCatalog().GetDocument();
  const DictQueryDocument* query = document ? document->AsQuery() : nullptr;
  const bool allTables = !usedOnly || (query && !query->GetSQLText().empty());
  for (size_t i = 0; i < sources().GetCount(); ++i) {
    DBTableSource& table = sources().GetAt(i);
    if (!allTables && !table.AnyFieldMarked()) continue;
    if (auto e = table.WriteRecords(file)) return e;
  }
  return 0;
}

ErrorCode DictFieldManager::LoadFormulasAndSources(QMTLVFile& file) {
  uint16_t tag = 0;
  if (auto e = peekTag(file, tag)) return e;
  while (tag == kFormulaNameTag) {
    StoredFormula stored;
    if (auto e = transferFormula({file, RecordRun::Read}, stored)) return e;
    if (auto e = takeStoredFormula(stored)) return e;
    if (auto e = peekTag(file, tag)) return e;
  }
  while (const auto kind = DBTableSource::KindOfTag(tag)) {
    auto table = DBTableSource::Create(*kind, sources());
    if (auto e = table->ReadRecords(file)) return e;
    sources().Add(std::move(table));
    if (auto e = peekTag(file, tag)) return e;
  }
  return 0;
}

ErrorCode DictFieldManager::LoadSourcesFromCatalog() {
  DictCatalog& catalog = GetOwner().GetCatalog();
  DictTableFile& formulas = catalog.GetTableFile(DictFile::Formulas);
  for (bool found = formulas.GetFirst(); found; found = formulas.GetNext()) {
    CatalogRow row(formulas.GetRecord());
    const StoredFormula stored = {row.Text(0, 64), row.Text(64, 1536), row.Text(1600, 64),
                                  row.Text(1664, 256)};
    if (auto e = row.Result()) return e;
    if (auto e = takeStoredFormula(stored)) return e;
  }
  DictTableFile& tables = catalog.GetTableFile(DictFile::Tables);
  for (bool found = tables.GetFirst(); found; found = tables.GetNext()) {
    auto table = DBTableSource::Create(DBTableSource::KindOfCatalogRecord(tables.GetRecord()), sources());
    if (auto e = table->InitFromCatalogRecord()) return e;
    sources().Add(std::move(table));
  }
  return 0;
}

ErrorCode DictFieldManager::LoadSourcesFromHost() {
  const DictHostObject* provider = GetOwner().GetCatalog().GetDescriptionProvider();
  if (!provider) return QMSetError(error::dictionaryIntegrityError);
  HostProperties dictionary(*provider);
  const DictHostObject::Items formulas = dictionary.Items("formulas"), tables = dictionary.Items("tables");
  if (auto e = dictionary.Result()) return e;

  for (const auto& item : formulas) {
    HostProperties host(*item);
    const StoredFormula stored = {host.Text("name"), host.Text("text"), host.Text("fieldName"),
                                  host.Text("description")};
    if (auto e = host.Result()) return e;
    if (auto e = takeStoredFormula(stored)) return e;
  }
  for (const auto& item : tables) {
    const std::string location = HostProperties(*item).Text("location");
    const size_t kindEnd = location.find(kLocationKindEnd);
    if (kindEnd == location.npos) return QMSetError(error::dictionaryIntegrityError);
    auto table = DBTableSource::Create(DBTableSource::KindOfName(location.substr(0, kindEnd)), sources(),
                                       /*id=*/0);
    if (auto e = table->InitFromDescription(item)) return e;
    sources().Add(std::move(table));
  }
  return 0;
}

}  // namespace vr

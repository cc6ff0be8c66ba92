// The fields that show a physical field or a formula of the catalog.
#include "database/dictionary/catalog.h"
#include "database/dictionary/records.h"
#include "database/sources/host_description.h"
#include "database/sources/table_source.h"
#include "formula/ufl/libraries.h"
#include "framework/base/text.h"
#include "platform/system/stack.h"

namespace vr {
namespace {

void noteTable(std::vector<DBTableSource*>& tables, DBTableSource& table) {
  if (!std::ranges::count(tables, &table)) tables.push_back(&table);
}

}  // namespace

// ---- A physical field

DictDatabaseField::DictDatabaseField(DictStoredTable& table, std::string_view name, std::string_view helpText,
                                     DBTableField& physical, uint32_t id)
    : DictStoredField(table.GetCatalog(), &table, id), physical_(&physical) {
  name_ = name;
  helpText_ = helpText;
  physical_->AddUse();
}

DictDatabaseField::~DictDatabaseField() {
  if (physical_) physical_->ReleaseUse();
}

ErrorCode DictDatabaseField::show(DBTableField* physical) {
  if (!physical) return QMSetError(error::dictionaryIntegrityError);
  physical_ = physical;
  physical_->AddUse();
  return 0;
}

void DictDatabaseField::transfer(RecordRun& run) {
  if (physical_) physicalId_ = physical_->GetID();
  transferWithId(run, *this, 0x5026, physicalId_, aggregate, optionWord);
  if (aggregate > DictAggregate::Count) run.Refuse();
  run.Text(dict_record::FieldName, name_);
  run.Text(dict_record::FieldHelp, helpText_);
}

// Mostly it is a field of the table's own physical table, whose fields are there while the table opens.
ErrorCode DictDatabaseField::findSource() {
  const DBTableSource* table = table_ ? table_->GetPhysicalTable() : nullptr;
  DBTableField* field = table ? table->FindFieldById(physicalId_) : nullptr;
  return show(field ? field : catalog_.GetPhysicalTables().FindFieldByID(physicalId_));
}

ErrorCode DictDatabaseField::findSourceOfRow(DictRow& row) {
  physicalId_ = row.Number("PFieldID");
  return findSource();
}

ErrorCode DictDatabaseField::findSourceOfHost(const DictHostObject& description) {
  HostProperties host(description);
  const std::string table = host.RequiredText("table"), field = host.Text("physicalField");
  if (auto e = host.Result()) return e;
  return show(catalog_.GetFieldManager().FindPhysicalField(table, field.empty() ? name_ : field));
}

// A physical field keeps its help text in `fileLocation`. One with the id kScratchId belongs to no catalog,
// and gets the text from here.
void DictDatabaseField::SetHelpText(std::string_view text) {
  DictStoredField::SetHelpText(text);
  if (physical_ && physical_->GetID() == DBTableSource::kScratchId) physical_->fileLocation = text;
}

std::string DictDatabaseField::GetHelpText() const {
  return helpText_.empty() && physical_ ? physical_->fileLocation : helpText_;
}

std::string DictDatabaseField::GetSourceName() const {
  return physical_ ? physical_->GetName() : std::string();
}

std::string DictDatabaseField::GetReferenceName() const {
  return physical_ ? physical_->GetQualifiedName() : std::string();
}

void DictDatabaseField::SetFieldMode(uint16_t mode) {
  if (mode == GetFieldMode()) return;
  DictStoredField::SetFieldMode(mode);
  if (physical_) physical_->extraWord = mode;
}

FieldType DictDatabaseField::GetValueType() const {
  return physical_ ? physical_->GetPhysFieldInfo().type : FieldType::String;
}

uint16_t DictDatabaseField::GetLength() const {
  return physical_ ? physical_->GetPhysFieldInfo().length : 0;
}

DBTableSource* DictDatabaseField::GetSourceTable() const {
  return physical_ ? &physical_->GetOwner() : nullptr;
}

bool DictDatabaseField::CollectSourceTables(std::vector<DBTableSource*>& tables) {
  if (!physical_) return false;
  physical_->GetOwner().SelectFlatField(*physical_);
  noteTable(tables, physical_->GetOwner());
  return true;
}

bool DictDatabaseField::CollectSourceFields(std::vector<DBTableSource*>& tables) {
  if (!physical_) return false;
  physical_->GetOwner().SelectSecondField(*physical_);
  noteTable(tables, physical_->GetOwner());
  return true;
}

ErrorCode DictDatabaseField::CopyValue(std::span<std::byte> buffer, uint16_t& length) {
  if (physical_) return physical_->GetValue(buffer, length);
  return DictStoredField::CopyValue(buffer, length);
}

ErrorCode DictDatabaseField::CopyKeyValue(std::span<std::byte> buffer, uint16_t& length) {
  if (physical_) return physical_->GetSecondValue(buffer, length);
  return DictStoredField::CopyValue(buffer, length);
}

ErrorCode DictDatabaseField::GetMemoValue(const std::byte* slot, std::string& contents) {
  if (physical_) return physical_->GetOwner().FetchMemoField(slot, GetValueType(), contents);
  return DictStoredField::GetMemoValue(slot, contents);
}

ErrorCode DictDatabaseField::OpenForReading() {
  return physical_ ? physical_->OpenForReading() : QMSetError(error::notSupported);
}

ErrorCode DictDatabaseField::ReadNextRecord(std::span<std::byte> value, bool& isNull, bool& got) {
  return physical_ ? physical_->ReadNextRecord(value, isNull, got) : QMSetError(error::notSupported);
}

void DictDatabaseField::EndReading() {
  if (physical_) physical_->EndReading();
}

// ---- A formula

DictFormulaField::DictFormulaField(DictStoredTable& table, std::string_view name,
                                   RDFormulaFieldDefinition& formula, uint32_t id)
    : DictStoredField(table.GetCatalog(), &table, id), formula_(nullptr, &formula) {
  name_ = name;
}

RDFormulaFieldDefinition* DictFormulaField::GetFormula() const {
  return formula_.get();
}

// The formula compiles with the table's other formulas (DictStoredTable::CompileFormulas).
ErrorCode DictFormulaField::show(std::string_view formulaName) {
  RDFormulaFieldDefinition* formula =
      catalog_.GetFieldManager().FindFormula(formulaName.substr(formulaName.starts_with('@')));
  if (!formula) return QMSetError(error::dictionaryIntegrityError);
  formula_.Set(formula);
  return 0;
}

ErrorCode DictFormulaField::Compile() const {
  if (!formula_) return QMSetError(error::dictionaryIntegrityError);
  if (formula_->IsCompiled() || isCompiling_) return 0;
  if (isStackNearlyFull()) return QMSetError(error::badFormulaCode);
  isCompiling_ = true;  // Through the fields that it names, a formula may lead back to itself.
  const ErrorCode result = formula_->Compile();
  isCompiling_ = false;
  return result;
}

void DictFormulaField::transfer(RecordRun& run) {
  if (formula_) formulaName_ = formula_->GetFormulaName();
  transferWithId(run, *this, 0x5027);
  run.Text(dict_record::FieldName, name_);
  run.Text(dict_record::FormulaName, formulaName_);
  run.Text(dict_record::FieldHelp, helpText_);
}

ErrorCode DictFormulaField::findSource() {
  return show(formulaName_);
}

ErrorCode DictFormulaField::findSourceOfRow(DictRow& row) {
  return show(row.Text("FormName"));
}

ErrorCode DictFormulaField::findSourceOfHost(const DictHostObject&) {
  return show(name_);
}

std::string DictFormulaField::GetReferenceName() const {
  return formula_ ? formula_->GetFormulaName() : std::string();
}

// What the formula rests on, directly or through others. A formula that does not compile has no fields.
struct DictFormulaField::Rests {
  std::vector<RDFormulaFieldDefinition*> formulas;  // The formula itself is the first.
  std::vector<DictField*> fields;                   // Fields with values of their own.
  ErrorCode failure = 0;
};

DictFormulaField::Rests DictFormulaField::findRests() const {
  Rests rests;
  const auto note = [](auto& list, auto* one) {
    if (one && !std::ranges::count(list, one)) list.push_back(one);
  };
  note(rests.formulas, formula_.get());
  rests.failure = Compile();
  for (size_t i = 0; i < rests.formulas.size() && !rests.failure; ++i) {
    RDFormulaFieldDefinition& formula = *rests.formulas[i];
    if (!formula.IsCompiled()) rests.failure = formula.Compile();
    for (RDFieldDefinition* named : formula.GetReferencedFields()) {
      auto* shown = dynamic_cast<DictFieldDefinition*>(named);
      auto* inner = shown ? dynamic_cast<DictFormulaField*>(&shown->GetDictField()) : nullptr;
      if (shown && !inner)
        note(rests.fields, &shown->GetDictField());
      else
        note(rests.formulas, inner ? inner->GetFormula() : dynamic_cast<RDFormulaFieldDefinition*>(named));
    }
  }
  return rests;
}

void DictFormulaField::SetFieldMode(uint16_t mode) {
  if (mode == GetFieldMode()) return;
  DictStoredField::SetFieldMode(mode);
  const Rests rests = findRests();
  for (RDFormulaFieldDefinition* formula : rests.formulas) formula->flagWord = mode;
  for (DictField* field : rests.fields)
    if (auto* stored = dynamic_cast<DictStoredField*>(field)) stored->SetFieldMode(mode);
}

FieldType DictFormulaField::GetValueType() const {
  (void)Compile();
  return formula_ ? formula_->GetValueType() : FieldType::String;
}

// A formula counts the characters of its text and the zero behind them, but a field's length is in bytes.
// Only fields give a formula more than kShortText, and these have counted bytes already.
uint16_t DictFormulaField::GetLength() const {
  constexpr uint32_t kShortText = 256, kMostBytesOfCharacter = 4;
  const FieldType type = GetValueType();
  const uint32_t length = formula_ ? formula_->GetLength() : 0;
  if (type != FieldType::String || length == 0) return uint16_t(length);
  return uint16_t(std::max(length, (std::min(length, kShortText) - 1) * kMostBytesOfCharacter + 1));
}

// A formula that asks to be evaluated while printing has a value for each record too.
bool DictFormulaField::IsWhileReadingRecords() const {
  (void)Compile();
  return !formula_ || !formula_->IsEvaluatedBeforeReadingRecords();
}

DBTableSource* DictFormulaField::GetSourceTable() const {
  const Rests rests = findRests();
  return rests.fields.empty() ? nullptr : rests.fields.front()->GetSourceTable();
}

bool DictFormulaField::CollectSourceTables(std::vector<DBTableSource*>& tables) {
  const Rests rests = findRests();
  return !rests.failure && std::ranges::all_of(rests.fields, [&](DictField* field) {
    return field->CollectSourceTables(tables);
  });
}

// A formula takes even its keys from the flat record, so they can come from one table only.
bool DictFormulaField::CollectSourceFields(std::vector<DBTableSource*>& tables) {
  return CollectSourceTables(tables) && tables.size() == 1;
}

ErrorCode DictFormulaField::CopyValue(std::span<std::byte> buffer, uint16_t& length) {
  length = 0;
  std::ranges::fill(buffer, std::byte());
  if (!formula_) return QMSetError(error::notSupported);
  if (auto e = formula_->Evaluate({})) return e;
  const ValueBytes value = ValueBytes::Copy(GetValueType(), formula_->GetResultData());
  if (value.IsNull() || buffer.empty()) return 0;
  std::string_view bytes(static_cast<const char*>(value.data()), value.size());
  if (IsStringOrMemoType(GetValueType()))
    bytes = cutText(bytes.substr(0, bytes.size() - 1), buffer.size() - 1);  // Both leave out the ending zero.
  else if (bytes.size() > buffer.size())
    return QMSetError(error::notSupported);
  std::memcpy(buffer.data(), bytes.data(), bytes.size());
  length = uint16_t(buffer.size());  // As for a column, it is that of the whole field.
  return 0;
}

// A formula that does not depend on the record has a single row. User functions begin anew with it.
ErrorCode DictFormulaField::OpenForReading() {
  FLFormulaInterface* host = catalog_.GetFieldManager().GetFormulaInterface();
  if (auto e = Compile()) return e;
  if (auto e = host->GetUserFunctionLibraries().StartJob(host->GetUserFunctionState())) return e;
  hasGivenRow_ = false;
  return 0;
}

ErrorCode DictFormulaField::ReadNextRecord(std::span<std::byte> value, bool& isNull, bool& got) {
  got = false;
  if (value.size() < GetLength()) return QMSetError(error::notSupported);
  uint16_t length = 0;
  if (auto e = CopyValue(value, length)) return e;
  isNull = length == 0;
  got = !IsWhileReadingRecords() && !std::exchange(hasGivenRow_, true);
  return 0;
}

}  // namespace vr

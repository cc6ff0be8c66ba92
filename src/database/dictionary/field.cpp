/*
 * Creates, saves and loads the columns of a dictionary or query, and reads the values of a query's
 * result columns. CreateForTag makes an empty field of the kind that a record tag names, and
 * LoadFromStream then fills it through that kind's transfer, which serves SaveToStream as well.
 * Loading from a catalog row or a host description takes the common texts here and leaves the rest
 * to findSourceOfRow or findSourceOfHost, which fail unless a kind overrides them. A result field
 * stores no value of its own: a read goes through its table and view to the query, which must have
 * a current record.
 */
#include "database/dictionary/field.h"

#include <cstring>

#include "database/dictionary/catalog.h"
#include "database/dictionary/records.h"
#include "database/documents/info_lib_query.h"
#include "database/sources/host_description.h"

namespace vr {
namespace {

// The id 1 only stands in until the stored one is read; 0 would use up an id of the catalog.
template <class Field>
std::unique_ptr<DictStoredField> emptyField(DictStoredTable& table) {
  return std::make_unique<Field>(table.GetCatalog(), &table, 1);
}

// The tags must match those that each kind's transfer writes, or a saved field could not be
// created again.
constexpr struct {
  uint16_t tag;
  std::unique_ptr<DictStoredField> (*create)(DictStoredTable&);
} kDictFieldKinds[] = {
    {0x5026, emptyField<DictDatabaseField>},
    {0x5027, emptyField<DictFormulaField>},
    {0x5037, emptyField<DictExpressionField>},
    {0x5040, emptyField<DictResultField>},
};

}  // namespace

// An id of 0 draws the next one from the catalog, so even a field that is soon discarded uses one
// up.
DictStoredField::DictStoredField(DictStoredCatalog& catalog, DictStoredTable* table, uint32_t id)
    : DictField(id ? id : catalog.NextId()), catalog_(catalog), table_(table) {}

// Dependents are told here, and not only by the base's destructor: a formula that loses the field calls
// ReleaseUse, which the base no longer has.
DictStoredField::~DictStoredField() {
  NotifyDependents(HintDeleted);
}

std::unique_ptr<DictStoredField> DictStoredField::CreateForTag(uint16_t tag, DictStoredTable& table) {
  for (const auto& kind : kDictFieldKinds)
    if (kind.tag == tag) return kind.create(table);
  return nullptr;
}

DictTable* DictStoredField::GetTable() const {
  return table_;
}

void DictStoredField::SetName(std::string_view name) {
  name_ = name;
  catalog_.MarkModified();
}

void DictStoredField::SetHelpText(std::string_view text) {
  helpText_ = text;
  catalog_.MarkModified();
}

// The count is unsigned, so a release too many must stop at 0: wrapping around would leave the
// field in use for good.
void DictStoredField::ReleaseUse() {
  if (uses_ > 0) --uses_;
}

// ---- The value

ErrorCode DictStoredField::ReadNextRecord(std::span<std::byte>, bool&, bool&) {
  return QMSetError(error::notSupported);
}

ErrorCode DictStoredField::CopyValue(std::span<std::byte>, uint16_t& length) {
  length = 0;
  return QMSetError(error::notSupported);
}

ErrorCode DictStoredField::CopyKeyValue(std::span<std::byte> buffer, uint16_t& length) {
  return CopyValue(buffer, length);
}

ErrorCode DictStoredField::GetMemoValue(const std::byte*, std::string&) {
  return QMSetError(error::notSupported);
}

// ---- Stored forms

ErrorCode DictStoredField::SaveToStream(QMTLVFile& file) {
  RecordRun run(file, RecordRun::Write);
  transfer(run);
  return run.Result();
}

// The source is looked up only after the records were read without an error, since the lookup
// rests on what they contain.
ErrorCode DictStoredField::LoadFromStream(QMTLVFile& file) {
  RecordRun run(file, RecordRun::Read);
  transfer(run);
  if (auto e = run.Result()) return e;
  return findSource();
}

// Sets the members directly, because SetName and SetHelpText would mark the catalog as modified
// just for being loaded.
ErrorCode DictStoredField::LoadFromCatalog(DictRow row) {
  SetID(row.Number("DictFldID"));
  name_ = row.Text("FieldName");
  helpText_ = row.Text("HelpText");
  userType = uint16_t(row.Number("UserType"));
  if (auto e = findSourceOfRow(row)) return e;
  return row.Result();
}

ErrorCode DictStoredField::LoadFromHost(const DictHostObject& description) {
  HostProperties host(description);
  name_ = host.Text("name");
  helpText_ = host.Text("description");
  userType = host.Word("userType");
  if (auto e = host.Result()) return e;
  return findSourceOfHost(description);
}

ErrorCode DictStoredField::findSourceOfRow(DictRow&) {
  return QMSetError(error::notSupported);
}

ErrorCode DictStoredField::findSourceOfHost(const DictHostObject&) {
  return QMSetError(error::notSupported);
}

ErrorCode DictStoredField::LoadBrowseValues() {
  if (catalog_.GetVersion().minor == 0) return 0;
  DictTableFile& values = catalog_.GetTableFile(DictFile::BrowseValues);
  for (bool found = values.Seek(GetID()); found; found = values.GetNext()) {
    DictRow row(DictFile::BrowseValues, values.GetRecord());
    // The rows of one field lie together, so the first other id ends the list. For field 7, rows
    // with the ids 7, 7, 9 give two values and stop at the 9.
    if (row.Number("BrowseId") != GetID()) return 0;
    const std::string text = row.Text("ValueStr");
    if (text.empty()) continue;
    if (auto e = catalog_.CountLoadedRows(1)) return e;
    browseValues_.push_back(ValueBytes::OfText(text));
  }
  return 0;
}

ErrorCode DictStoredField::LoadBrowseValuesFromHost(const DictHostObject& description) {
  if (catalog_.GetVersion().minor == 0) return 0;
  HostProperties host(description);
  for (const auto& item : host.Items("browseValues")) {
    HostProperties value(*item);
    browseValues_.push_back(ValueBytes::OfText(value.Text("text")));
    if (auto e = value.Result()) return e;
  }
  return host.Result();
}

// ---- A column of a query's result. All of them have the id 1: their names tell them apart.

DictResultField::DictResultField(DictStoredTable& table, std::string_view name, const SavedDataField& column)
    : DictStoredField(table.GetCatalog(), &table, 1), column_(column) {
  name_ = name;
}

// Joins two ways of finding a column: its null flag goes by the field's present position in the
// table, its bytes by the stored offset and length. The value is a view into the query's record,
// not a copy, so it must be used before the query moves on.
ErrorCode DictResultField::findCurrent(Current& current) const {
  DictQueryDocument* document = table_ && table_->GetView() ? table_->GetView()->AsQuery() : nullptr;
  current.query = document ? document->GetQuery() : nullptr;
  const SavedDataRecord* record = current.query ? current.query->GetCurrentRecord() : nullptr;
  const std::optional<size_t> position = table_ ? table_->FindPosition(*this) : std::nullopt;
  if (!record || !position) return QMSetError(error::notSupported);
  // The row's first column belongs to the info library, so the table's first field is the second column.
  const size_t flag = *position + 1;
  // Widening to size_t keeps the sum from wrapping. In a row of 12 bytes, offset 8 with length 4
  // just fits, and length 5 is refused.
  if (flag >= record->nulls.size() || size_t(column_.offset) + column_.length > record->values.size())
    return QMSetError(error::fileIntegrityError);
  if (auto e = current.query->CheckFits(flag)) return e;
  current.isNull = record->nulls[flag] != 0;
  current.value = std::span(record->values).subspan(column_.offset, column_.length);
  return 0;
}

// A null succeeds with length 0 and a zeroed slot, but the buffer must have room for the whole
// column even then.
ErrorCode DictResultField::CopyValue(std::span<std::byte> buffer, uint16_t& length) {
  length = 0;
  Current current;
  if (auto e = findCurrent(current)) return e;
  if (buffer.size() < column_.length) return QMSetError(error::notSupported);
  if (current.isNull) {
    std::memset(buffer.data(), 0, column_.length);
    return 0;
  }
  // The slots of texts are long, and std::ranges::copy takes them byte by byte.
  std::memcpy(buffer.data(), current.value.data(), column_.length);
  length = column_.length;
  return 0;
}

ErrorCode DictResultField::GetMemoValue(const std::byte* slot, std::string& contents) {
  contents.clear();
  Current current;
  if (auto e = findCurrent(current)) return e;
  return current.isNull ? ErrorCode{} : current.query->FetchMemo(slot, column_.type, contents);
}

// The length has its own form in the file, so a local copy is converted and passed on. Only
// reading converts it back into the column; saving leaves the column as it was.
void DictResultField::transfer(RecordRun& run) {
  uint16_t length = lengthInFile(column_.type, column_.length), reserved = 0;
  transferWithId(run, *this, 0x5040, column_.type, column_.offset, length, reserved);
  if (run.IsReading()) column_.length = lengthFromFile(column_.type, length);
  run.Text(dict_record::FieldName, name_);
}

// ---- An expression

void DictExpressionField::transfer(RecordRun& run) {
  uint16_t reserved = 0;
  transferWithId(run, *this, 0x5037, reserved);
  run.Text(dict_record::FieldName, name_);
  run.Text(dict_record::FieldHelp, helpText_);
  run.Text(0x5038, expression_);
}

}  // namespace vr

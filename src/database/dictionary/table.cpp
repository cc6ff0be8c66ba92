/*
 * Keeps the fields that a dictionary table shows and loads them late. The first Open brings them
 * in from the physical table, the catalog's rows or a host's description, and later ones only
 * raise a count. The last Close releases the physical table's fields and indexes but keeps the
 * table's own, so reopening is cheap. Whether a load is due is decided by comparing
 * declaredFieldCount_ with the size of fields_, so code that changes the list must keep the two in
 * step. Tables read from a record stream get their fields at once instead.
 */
#include "database/dictionary/table.h"

#include <algorithm>

#include "database/dictionary/catalog.h"
#include "database/dictionary/records.h"
#include "database/drivers/driver_dll.h"
#include "database/sources/host_description.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "platform/window/message_box.h"
#include "platform/window/wait_cursor.h"

namespace vr {

// An id of 0 draws a new one from the catalog. The base takes it before catalog_ is set, hence the
// use of the parameter.
DictStoredTable::DictStoredTable(DictStoredCatalog& catalog, DictDocument* view, std::string_view name,
                                 std::string_view helpText, uint32_t id)
    : DictTable(id ? id : catalog.NextId()),
      catalog_(catalog),
      view_(view),
      name_(name),
      helpText_(helpText) {}

std::unique_ptr<DictStoredTable> DictStoredTable::CreateFromSource(DictStoredCatalog& catalog,
                                                                   DictDocument& view, DBTableSource& source,
                                                                   uint32_t id) {
  // A physical table keeps its help text as its relative location.
  auto table = std::make_unique<DictStoredTable>(catalog, &view, source.GetTableName(),
                                                 source.GetRelativeLocation(), id);
  // This also sets the declared count, so a later Open finds nothing left to load.
  table->createFieldsFromSource(source);
  if (catalog.IsMasterView(view)) table->physical_ = &source;
  return table;
}

// The table's own dependents are told first, while its fields still exist, and then those of each
// field.
DictStoredTable::~DictStoredTable() {
  NotifyDependents(HintDeleted);
  dropFields(0);
}

void DictStoredTable::SetName(std::string_view name) {
  name_ = name;
  catalog_.MarkModified();
  if (physical_) physical_->SetTableName(name);
}

void DictStoredTable::SetHelpText(std::string_view text) {
  helpText_ = text;
  catalog_.MarkModified();
  if (physical_) physical_->SetRelativeLocation(text);
}

std::string DictStoredTable::GetHelpText() const {
  return helpText_.empty() && physical_ ? physical_->GetRelativeLocation() : helpText_;
}

// ---- The table's fields

std::optional<size_t> DictStoredTable::FindPosition(const DictField& field) const {
  // Compares addresses, so a field of another table is not found even if its id is the same.
  for (size_t i = 0; i < fields_.size(); ++i)
    if (fields_[i].get() == &field) return i;
  return {};
}

template <class Holds>
DictStoredField* DictStoredTable::findField(Holds holds) const {
  const auto found = std::ranges::find_if(fields_, [&](const auto& field) { return holds(*field); });
  return found == fields_.end() ? nullptr : found->get();
}

DictStoredField* DictStoredTable::FindFieldById(uint32_t id) const {
  return findField([&](const DictStoredField& field) { return field.GetID() == id; });
}

// Fields without a physical one, such as formulas, never match. If several show the same physical
// field, the first in the list is the answer.
DictStoredField* DictStoredTable::FindFieldByPhysicalId(uint32_t id) const {
  return findField([&](const DictStoredField& field) {
    return field.GetPhysicalField() && field.GetPhysicalField()->GetID() == id;
  });
}

DictStoredField* DictStoredTable::FindFieldByPhysicalField(const DBTableField& physical) const {
  return findField([&](const DictStoredField& field) { return field.GetPhysicalField() == &physical; });
}

DictStoredField& DictStoredTable::AddField(std::unique_ptr<DictStoredField> field) {
  return InsertField(std::move(field), fields_.size());
}

// A position past the end means the end: with 3 fields, position 9 inserts at 3. The declared
// count only rises where the list outgrows it, so a table whose fields are still to be loaded
// keeps its announced number and is loaded when opened.
DictStoredField& DictStoredTable::InsertField(std::unique_ptr<DictStoredField> field, size_t position) {
  field->table_ = this;
  DictStoredField& added =
      **fields_.insert(fields_.begin() + std::min(position, fields_.size()), std::move(field));
  declaredFieldCount_ = std::max(declaredFieldCount_, fields_.size());
  catalog_.MarkModified();
  return added;
}

DictField& DictStoredTable::AddFormulaField(std::string_view name, RDFormulaFieldDefinition& formula) {
  return AddField(std::make_unique<DictFormulaField>(*this, name, formula));
}

std::unique_ptr<DictField> DictStoredTable::RemoveField(DictField& field) {
  const std::optional<size_t> position = FindPosition(field);
  if (!position) return nullptr;
  // Moved out before the erase, so that only an empty slot is destroyed and the caller gets the
  // living field.
  std::unique_ptr<DictStoredField> removed = std::move(fields_[*position]);
  fields_.erase(fields_.begin() + *position);
  // Without this a loaded table of 5 fields would hold 4 and still declare 5, and the next opening
  // would read them all again behind those it has.
  --declaredFieldCount_;
  catalog_.MarkModified();
  return removed;
}

// Dependents are told before a field ends, while they can still ask what it shows.
void DictStoredTable::dropFields(size_t left) {
  // Goes from the back, so the first `left` fields keep their places. Open uses this to take back
  // just what a failed load has added.
  while (fields_.size() > left) {
    fields_.back()->NotifyDependents(HintDeleted);
    fields_.pop_back();
  }
}

void DictStoredTable::SetFieldMode(uint16_t mode) {
  // The fields may not have been read yet, and only those in the list can be marked. A table that
  // cannot be opened stays as it is.
  if (!Open()) return;
  for (const auto& field : fields_) field->SetFieldMode(mode);
  Close();
}

// Does not open the table, so of its own fields only those already loaded count.
bool DictStoredTable::IsMarked() const {
  return (physical_ && physical_->AnyFieldMarked()) ||
         std::ranges::any_of(fields_, [](const auto& field) { return field->GetFieldMode() != 0; });
}

// Where the table shows only the first fields of an index's key, the index serves for these.
std::vector<DBTableItemIndex> DictStoredTable::BuildIndexList() {
  // Entry i belongs to the physical index i, even if it ends up without fields. For a key of A, B
  // and C where only A and C are shown, the entry holds just A: C cannot serve without B before
  // it.
  std::vector<DBTableItemIndex> list(physical_ ? physical_->GetIndexCount() : 0);
  for (size_t i = 0; i < list.size(); ++i)
    for (const DBTableField* key : physical_->GetIndex(i).GetPhysIndexInfo().keyFields) {
      DictStoredField* shown = FindFieldByPhysicalField(*key);
      if (!shown) break;
      list[i].keyFields.push_back(shown);
    }
  return list;
}

// ---- Opening

bool DictStoredTable::Open() {
  // Counted before the load, so a nested Open goes from 1 to 2 and returns at once, and its Close
  // goes back to 1 without releasing anything under the running load.
  if (openCount_++ > 0) return true;  // The table is also open while its own formulas compile.
  const size_t oldCount = fields_.size();
  const bool hasPhysical = physical_ != nullptr;
  // The physical table comes first, since loadFields may take its fields from there. Failure here
  // only gives the count back.
  if (hasPhysical && physical_->LoadFieldsAndIndexes()) {
    --openCount_;
    return false;
  }
  // Formulas that had to be left out do not make the opening fail. The user is told of them and
  // the other fields are shown.
  if (!loadFields()) {
    tellOfFaultyFormulas();
    return true;
  }
  // Rows of the catalog's files count against a limit (CountLoadedRows); a host's descriptions do not.
  if (!description_)
    for (size_t i = oldCount; i < fields_.size(); ++i)
      catalog_.ForgetLoadedRows(1 + fields_[i]->browseValues_.size());
  // Only after the rows are given back, since that needs each field's browse values: a field with
  // 3 of them gives back 4 rows.
  dropFields(oldCount);
  if (hasPhysical) physical_->ReleaseFieldsAndIndexes();
  --openCount_;
  return false;
}

void DictStoredTable::Close() {
  // A Close without an Open is ignored, as the unsigned count would wrap around below 0.
  if (openCount_ == 0 || --openCount_ > 0) return;
  if (physical_) physical_->ReleaseFieldsAndIndexes();
}

ErrorCode DictStoredTable::loadFields() {
  // A declared count of 0 means that the table shows whatever its physical table has. The rows are
  // counted before any field is made, so a refusal leaves the list empty.
  if (declaredFieldCount_ == 0 && physical_) {
    if (auto e = catalog_.CountLoadedRows(physical_->GetFieldCount())) return e;
    createFieldsFromSource(*physical_);
    return 0;
  }
  // True for a table that was loaded before, and for one that has no fields at all.
  if (fields_.size() >= declaredFieldCount_) return 0;
  const CWaitCursor waiting;
  if (auto e = description_ ? loadFieldsFromHost() : loadFieldsFromCatalog()) return e;
  leaveOutFaultyFormulas();
  return 0;
}

// Faulty formulas go, and then others that named them. No earlier error may count as their reason.
void DictStoredTable::leaveOutFaultyFormulas() {
  // Each search starts again at the first field, because leaving out one formula can break another
  // that stands before it. Every round removes a field, so the loop ends.
  const auto findFaulty = [&] {
    return std::ranges::find_if(fields_, [](const auto& field) {
      const auto* formula = dynamic_cast<const DictFormulaField*>(field.get());
      if (!formula) return false;
      QMClearError();
      return bool(formula->Compile());
    });
  };
  for (auto faulty = findFaulty(); faulty != fields_.end(); faulty = findFaulty()) {
    std::string reason;
    // Read right after the search, whose last step was the failed compile, so the current error is
    // that of this formula.
    static_cast<void>(QMGetCurrentError().GetDescribedMessage(reason));
    const DictStoredField& field = **faulty;
    faultyFormulas_ += "\n" + field.GetName() + " (" + field.GetReferenceName() + "): " + reason;
    (*faulty)->NotifyDependents(HintDeleted);
    // The text and the notice above need the field, so it goes last. The iterator is invalid from
    // here on, and the loop searches anew.
    fields_.erase(faulty);
  }
  // Of 6 fields read with 2 faulty, 4 are left and 4 declared. Otherwise the next opening would
  // load all of them again.
  declaredFieldCount_ = fields_.size();
}

void DictStoredTable::tellOfFaultyFormulas() {
  // Where messages are held back the text is kept, and a later opening of the closed table tries
  // again.
  if (faultyFormulas_.empty() || !DBShowsErrors()) return;
  constexpr uint32_t kFormulasFaulty = 28862;  // the id of its text
  QMMessageBoxIds(error::databaseErrorCaption.value, kFormulasFaulty, MB_ICONEXCLAMATION, name_,
                  std::exchange(faultyFormulas_, {}));
}

// Appends without clearing, so a second run would show each field twice. The count set at the end
// keeps loadFields from doing that.
void DictStoredTable::createFieldsFromSource(DBTableSource& source) {
  for (size_t i = 0; i < source.GetFieldCount(); ++i) {
    DBTableField& field = source.GetField(i);
    // `fileLocation` is the field's help text.
    fields_.push_back(std::make_unique<DictDatabaseField>(*this, field.GetName(), field.fileLocation, field));
  }
  declaredFieldCount_ = fields_.size();
}

ErrorCode DictStoredTable::loadFieldsFromCatalog() {
  if (!catalog_.OpenFieldFiles()) return QMSetError(error::dictionaryIntegrityError);
  // The result is kept aside so that the files are closed after a failure too.
  const ErrorCode result = readFieldRows();
  catalog_.CloseFiles();
  return result;
}

ErrorCode DictStoredTable::readFieldRows() {
  std::vector<uint32_t> ids;
  if (auto e =
          readMemberIds(catalog_.GetTableFile(DictFile::DictTableFields), GetID(), declaredFieldCount_, ids))
    return e;
  DictTableFile& rows = catalog_.GetTableFile(DictFile::DictFields);
  for (const uint32_t id : ids) {
    // Counted before the row is sought, so the limit stops a long list early.
    if (auto e = catalog_.CountLoadedRows(1)) return e;
    // A listed id without a row means that the two files disagree, which fails the load rather
    // than dropping the field.
    if (!rows.Seek(id)) return QMSetError(error::dictionaryIntegrityError);
    DictRow row(DictFile::DictFields, rows.GetRecord());
    // A field without a physical one is a formula. Only the fields of views have browse values.
    if (auto e = appendField(row.Number("PFieldID") == 0, [&](DictStoredField& field) {
          if (auto e = field.LoadFromCatalog(row)) return e;
          return physical_ ? ErrorCode{} : field.LoadBrowseValues();
        }))
      return e;
  }
  return 0;
}

ErrorCode DictStoredTable::loadFieldsFromHost() {
  HostProperties host(*description_);
  for (const auto& item : host.Items("fields")) {
    HostProperties field(*item);
    // A host's description of a physical table lists other tables' fields too.
    if (physical_ && !equalInAnyCase(field.RequiredText("table"), physical_->GetTableName())) continue;
    const bool isFormula = !physical_ && field.Number("isFormula") != 0;
    if (auto e = field.Result()) return e;
    if (auto e = appendField(isFormula, [&](DictStoredField& made) {
          if (auto e = made.LoadFromHost(*item)) return e;
          return physical_ ? ErrorCode{} : made.LoadBrowseValuesFromHost(*item);
        }))
      return e;
  }
  // With 8 announced and 6 listed, a count left at 8 would make the next opening add the 6 again.
  declaredFieldCount_ = fields_.size();  // A host may list fewer than it has announced.
  return host.Result();
}

template <class Load>
ErrorCode DictStoredTable::appendField(bool isFormula, Load load) {
  std::unique_ptr<DictStoredField> field;
  if (isFormula)
    field = std::make_unique<DictFormulaField>(catalog_, this, 0);
  else
    field = std::make_unique<DictDatabaseField>(catalog_, this, 0);
  // The field joins the list only once it is loaded, so a failed one is destroyed here and fields_
  // holds complete fields only.
  if (auto e = load(*field)) return e;
  fields_.push_back(std::move(field));
  return 0;
}

ErrorCode DictStoredTable::CompileFormulas() const {
  // An index stays usable if a compile makes fields_ grow, where an iterator would not. Fields not
  // loaded yet are not reached.
  for (size_t i = 0; i < fields_.size(); ++i)
    if (const auto* formula = dynamic_cast<const DictFormulaField*>(fields_[i].get()))
      if (auto e = formula->Compile()) return e;
  return 0;
}

// ---- Stored forms

ErrorCode DictStoredTable::SaveToStream(QMTLVFile& file) {
  // Opened so that fields not read so far are written too.
  if (!Open()) return QMSetError(error::dictionaryIntegrityError);
  const ErrorCode result = writeRecords(file);
  Close();
  return result;
}

// Also: IsSaved.
bool DictStoredTable::isWritten(const DictStoredField& field) const {
  if (!catalog_.saveUsedOnly) return true;
  // Without a physical table the field's mark decides. With one, its database fields are all
  // written, and only formulas are tested further.
  if (!physical_) return field.GetFieldMode() != 0;
  const auto* formula = dynamic_cast<const DictFormulaField*>(&field);
  return !formula || (formula->GetFormula() && formula->GetFormula()->flagWord != 0);
}

ErrorCode DictStoredTable::writeRecords(QMTLVFile& file) {
  // Chosen before anything is written, since the head states their number and the reader takes
  // exactly that many fields.
  std::vector<DictStoredField*> written;
  for (const auto& field : fields_)
    if (isWritten(*field)) written.push_back(field.get());
  // The count has 16 bits: 65536 fields would be stored as 0.
  if (written.size() > UINT16_MAX) return QMSetError(error::notSupported);

  uint32_t physicalId = physical_ ? physical_->GetID() : 0;
  uint16_t count = uint16_t(written.size());
  RecordRun run(file, RecordRun::Write);
  transferHead(run, physicalId, count);
  if (auto e = run.Result()) return e;
  for (DictStoredField* field : written)
    if (auto e = field->SaveToStream(file)) return e;
  return 0;
}

void DictStoredTable::transferHead(RecordRun& run, uint32_t& physicalId, uint16_t& fieldCount) {
  // The same calls write and read the head, so both follow one order. A change here alters the
  // stored form.
  transferWithId(run, *this, 0x5023, physicalId, fieldCount);
  run.Text(0x5024, name_);
  run.Text(0x5025, helpText_);
}

ErrorCode DictStoredTable::LoadFromStream(QMTLVFile& file) {
  uint32_t physicalId = 0;
  uint16_t count = 0, tag = 0;
  RecordRun run(file, RecordRun::Read);
  transferHead(run, physicalId, count);
  if (auto e = run.Result()) return e;
  // An id of 0 stands for no physical table. The catalog's physical tables must be there before
  // this is read.
  if (physicalId != 0) physical_ = catalog_.GetPhysicalTables().FindTableByID(physicalId);

  for (; count > 0; --count) {
    // The tag is only looked at, to choose the kind of field, and the field's own load then reads
    // it.
    if (auto e = peekTag(file, tag)) return e;
    std::unique_ptr<DictStoredField> field = DictStoredField::CreateForTag(tag, *this);
    if (!field) return QMSetError(error::invalidTlvRecord);
    if (auto e = field->LoadFromStream(file)) return e;
    // Must come before the next peek, which would otherwise meet an extension's tag instead of a
    // field's.
    if (auto e = skipExtensions(file, kFieldExtensions, catalog_.GetVersion())) return e;
    fields_.push_back(std::move(field));
  }
  // Tells Open that nothing is left to load. The formulas are not compiled here, see
  // CompileFormulas.
  declaredFieldCount_ = fields_.size();
  return skipExtensions(file, kTableExtensions, catalog_.GetVersion());
}

ErrorCode DictStoredTable::LoadFromCatalog(DictRow row) {
  SetID(row.Number("DctTblID"));
  name_ = row.Text("DctTblName");
  helpText_ = row.Text("HelpText");
  // Only the number is taken here. Until the first Open, the table answers that it has no fields.
  declaredFieldCount_ = row.Number("nFields");
  if (const uint32_t id = row.Number("PTableID"); id != 0)
    physical_ = catalog_.GetPhysicalTables().FindTableByID(id);
  return row.Result();
}

ErrorCode DictStoredTable::LoadFromHost(std::shared_ptr<const DictHostObject> description, bool inView) {
  HostProperties host(*description);
  name_ = host.Text("name");
  helpText_ = host.Text("description");
  declaredFieldCount_ = host.Word("fieldCount");
  if (auto e = host.Result()) return e;
  // Looked up only after the name has been read without error. A table in a view stays without
  // one, which later makes loadFieldsFromHost accept every listed field and read browse values.
  if (!inView) physical_ = catalog_.GetPhysicalTables().FindTable(name_, DBTableSourceList::By::Alias);
  // Kept for the first Open, which reads the fields from it.
  description_ = std::move(description);
  return 0;
}

}  // namespace vr

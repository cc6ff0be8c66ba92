/*
 * Keeps a link, which joins fields of one table to indexes of another, and moves it between its
 * forms: the catalog's rows, a host's description and a saved stream. From a catalog or a host it
 * first takes the tables and the numbers of fields and indexes. The first Open then finds the
 * fields and indexes themselves, and keeps both tables open until the matching Close. From a
 * stream the link is resolved at once. Setters mark the catalog as modified, and saving opens the
 * link first, so that its members are there to be written.
 */
#include "database/dictionary/link.h"

#include <algorithm>

#include "database/access/stored_text.h"
#include "database/dictionary/catalog.h"
#include "database/dictionary/records.h"
#include "database/sources/host_description.h"
#include "database/sources/server_source.h"
#include "framework/app/message.h"
#include "text_ids.h"

namespace vr {
namespace {

// What a link's record names when a table of it has no physical one.
constexpr uint32_t kNoPhysicalTable = 2;
constexpr uint16_t kTexts = 0x502C;

// Without a table the answer is no.
bool isProcedure(const DBTableSource* table) {
  return table && table->IsStoredProcedure();
}

// The names of fields or indexes, for the designer.
std::string listed(const auto& items, auto nameOf) {
  // The separator goes before an item when the list has something already, so two names give "A,
  // B". An empty list gives a text that says so.
  std::string list;
  for (const auto* item : items) list += (list.empty() ? "" : ", ") + nameOf(*item);
  return list.empty() ? resourceText(textId::noLinkFields) : list;
}

// A number without a meaning, as another program may have stored it, gives the plain kind.
DBLookupType lookupTypeOf(uint32_t stored) {
  return stored <= uint32_t(DBLookupType::Series) ? DBLookupType(stored) : DBLookupType::Parallel;
}
// The range has a lower end too: a number below Equal or above NotEqual gives Equal.
SQLJoinType joinTypeOf(uint32_t stored) {
  const bool isKnown = stored >= uint32_t(SQLJoinType::Equal) && stored <= uint32_t(SQLJoinType::NotEqual);
  return isKnown ? SQLJoinType(stored) : SQLJoinType::Equal;
}

// A missing table gives an empty name, so that BuildName and GetDescription also work for an
// unfinished link.
std::string nameOfTable(const DictTable* table) {
  return table ? table->GetName() : std::string();
}

}  // namespace

// An id of 0 asks the catalog for a new one. The members that come with the description count as
// complete, so Open does not look for stored ones.
DictStoredLink::DictStoredLink(DictStoredCatalog& catalog, DictDocument& view, DictLinkDescription made,
                               uint32_t id)
    : DictLink(id ? id : catalog.NextId()), catalog_(catalog), view_(&view), made_(std::move(made)) {
  noteCounts();
}

// The declared counts say how many members the link should have. loadMembers compares them with
// what is there, to see whether it must load and whether the result is whole.
void DictStoredLink::noteCounts() {
  declaredFieldCount_ = made_.fromFields.size();
  declaredIndexCount_ = made_.toIndexes.size();
}

// Moves the value in and marks the catalog as modified, even if the value is the same as before.
template <class Value>
void DictStoredLink::set(Value& member, Value value) {
  member = std::move(value);
  catalog_.MarkModified();
}

void DictStoredLink::SetHelpText(std::string_view text) {
  set(helpText_, std::string(text));
}
void DictStoredLink::SetLookupType(DBLookupType type) {
  set(made_.lookupType, type);
}
void DictStoredLink::SetPartialMatch(bool partial) {
  set(made_.partialMatch, partial);
}
void DictStoredLink::SetJoinType(SQLJoinType type) {
  set(made_.joinType, type);
}
void DictStoredLink::SetFromTable(DictTable* table) {
  set(made_.from, table);
  // The fields belong to the former table, so they go with it. The caller sets the table first and
  // the fields after it.
  SetFromFields({});
}
void DictStoredLink::SetToTable(DictTable* table) {
  set(made_.to, table);
  // The indexes belong to the former target and would otherwise lead GetToPhysicalTable back to
  // it.
  SetToIndexes({});
}
void DictStoredLink::SetFromFields(std::vector<DictField*> fields) {
  set(made_.fromFields, std::move(fields));
  // The declared count follows the change. With the old count, a shorter list would look as if it
  // were not loaded yet, and the next Open would replace it by the stored one.
  declaredFieldCount_ = made_.fromFields.size();
}
void DictStoredLink::SetToIndexes(std::vector<DBTableIndex*> indexes) {
  set(made_.toIndexes, std::move(indexes));
  // Kept in step for the same reason as the count of fields.
  declaredIndexCount_ = made_.toIndexes.size();
}

// ---- What it is

// A table has its physical one only in the master view. Elsewhere the fields and indexes lead to it.
DBTableSource* DictStoredLink::GetFromPhysicalTable() const {
  if (made_.from && made_.from->GetPhysicalTable()) return made_.from->GetPhysicalTable();
  // The first field with a source table decides. Fields without one are passed over.
  for (const DictField* field : made_.fromFields)
    if (DBTableSource* table = field->GetSourceTable()) return table;
  return nullptr;
}

DBTableSource* DictStoredLink::GetToPhysicalTable() const {
  if (made_.to && made_.to->GetPhysicalTable()) return made_.to->GetPhysicalTable();
  // The first index stands for the others, and its owner is the table.
  return made_.toIndexes.empty() ? nullptr : &made_.toIndexes.front()->GetOwner();
}

// The first field alone decides. There is no type when it has no physical field, as with a
// formula.
std::optional<FieldType> DictStoredLink::GetFromType() const {
  if (made_.fromFields.empty() || !made_.fromFields.front()->GetPhysicalField()) return {};
  return made_.fromFields.front()->GetValueType();
}

// Both ends must be tables of a server, and of the same source. A missing table fails the cast,
// and so makes this no server link.
bool DictStoredLink::IsServerLink() const {
  const auto* from = dynamic_cast<const DBServerTableSource*>(GetFromPhysicalTable());
  const auto* to = dynamic_cast<const DBServerTableSource*>(GetToPhysicalTable());
  return from && to && from->MatchesSource(*to);
}

// Refuses one case: a link within a server that starts at a stored procedure.
bool DictStoredLink::AllowsServerJoin() const {
  return !isProcedure(GetFromPhysicalTable()) || !IsServerLink();
}

// Looks at the last field of the last index's key, and answers whether it is a text. For a link
// within a server the answer is no, whatever the field.
bool DictStoredLink::EndsOnTextKey() const {
  if (IsServerLink() || made_.toIndexes.empty()) return false;
  const auto& keys = made_.toIndexes.back()->GetPhysIndexInfo().keyFields;
  return !keys.empty() && keys.back()->GetPhysFieldInfo().type == FieldType::String;
}

// Looks for a link in the same view that starts at the same table and leads to a different one. A
// second link to the same target does not count.
bool DictStoredLink::HasOtherLinksFromTable() const {
  for (size_t i = 0; i < view_->GetLinkCount(); ++i) {
    const DictLink& other = view_->GetLink(i);
    if (other.GetFromTable() == made_.from && other.GetToTable() != made_.to) return true;
  }
  return false;
}

std::string DictStoredLink::BuildName() const {
  return nameOfTable(made_.from) + "--->" + nameOfTable(made_.to);
}

std::string DictStoredLink::GetDescription() const {
  // Both lists take what is loaded at the moment. Before the first Open, a link from the catalog
  // has no members yet and shows the text for an empty list.
  const std::string from = listed(made_.fromFields, [](const DictField& field) { return field.GetName(); });
  const std::string to =
      listed(made_.toIndexes, [](const DBTableIndex& index) { return index.GetDescription(); });
  return QMFormatMessage(made_.fromFields.size() > 1 ? textId::linkOfFields : textId::linkOfField,
                         nameOfTable(made_.from), from, nameOfTable(made_.to),
                         resourceText(IsServerLink() ? textId::fieldLink : textId::indexLink), to)
      .value_or(std::string());
}

// The link itself is passed over, so one that is already in the view can be validated again. The
// direction counts: a link from A to B does not clash with one from B to A.
bool DictStoredLink::isLinkedIn(const DictDocument& view) const {
  for (size_t i = 0; i < view.GetLinkCount(); ++i) {
    const DictLink& other = view.GetLink(i);
    if (&other != this && other.GetFromTable() == made_.from && other.GetToTable() == made_.to) return true;
  }
  return false;
}

// The first failing check decides the answer. The tables are checked before the rest, which
// compares and uses them. A warning comes with the answer 0, so the caller has to look at the text
// too.
ErrorCode DictStoredLink::Validate(const DictDocument& view, std::string& warning) const {
  warning.clear();
  if (!made_.from || !made_.to) return QMSetError(error::linkFileMissing);
  if (made_.from == made_.to) return QMSetError(error::linkToItself);
  // There is no message of its own for a link without fields.
  if (made_.fromFields.empty() || isLinkedIn(view)) return QMSetError(error::linkExists);
  if (IsServerLink()) {  // On a server, each field has an index of its own.
    if (made_.fromFields.size() != made_.toIndexes.size()) return QMSetError(error::sqlLinkFieldCount);
    if (!AllowsServerJoin()) return QMSetError(error::sqlProcedureLink);
  } else if (made_.toIndexes.empty()) {
    // Outside a server the numbers may differ, because one index can have several key fields. One
    // index is the least.
    return QMSetError(error::linkIndexMissing);
  }
  // Compares the total lengths of both sides. A difference gives a warning and does not forbid the
  // link.
  if (GetFromLength() != GetToKeyLength())
    warning = QMFormatMessage(error::linkLengthsDiffer.value, GetFromLength(), GetToKeyLength()).value_or("");
  return 0;
}

// Sets the mode at both ends: on the from-fields and on the key fields of the target. The link is
// opened for this because its members may not be loaded yet. If that fails, nothing changes.
void DictStoredLink::SetFieldMode(uint16_t mode) {
  if (!Open()) return;
  for (DictField* field : made_.fromFields)
    if (auto* stored = dynamic_cast<DictStoredField*>(field)) stored->SetFieldMode(mode);
  for (DBTableField* key : GetToKeyFields()) key->extraWord = mode;
  Close();
}

// Both ends must be marked, as a table of the view and by some field of its physical table. The
// master view is asked about first, so that the early answer leaves nothing open.
bool DictStoredLink::IsMarked() {
  if (catalog_.IsMasterView(*view_) || !Open()) return false;
  const auto isMarked = [](const DictTable* table, const DBTableSource* physical) {
    const auto* stored = dynamic_cast<const DictStoredTable*>(table);
    return stored && stored->IsMarked() && physical && physical->AnyFieldMarked();
  };
  const bool result =
      isMarked(made_.from, GetFromPhysicalTable()) && isMarked(made_.to, GetToPhysicalTable());
  Close();
  return result;
}

// ---- Opening

bool DictStoredLink::Open() {
  // Each successful Open opens both tables once more, and its Close releases them. If the second
  // table fails, the first is closed again, so a failed Open leaves nothing to close.
  if (!made_.from || !made_.to || !made_.from->Open()) return false;
  if (!made_.to->Open()) {
    made_.from->Close();
    return false;
  }
  // Just the outermost Open loads. The count is raised before that, so that the Close below can
  // take back the count and both tables.
  if (openCount_++ > 0 || !loadMembers()) return true;  // loadMembers answers 0 for success.
  // A partly loaded list must not stay, for GetDescription and others would show it as the link's
  // own.
  made_.fromFields.clear();
  made_.toIndexes.clear();
  Close();
  return false;
}

// A surplus Close does nothing. The tables are released in the reverse order of Open.
void DictStoredLink::Close() {
  if (openCount_ == 0) return;
  --openCount_;
  made_.to->Close();
  made_.from->Close();
}

ErrorCode DictStoredLink::loadMembers() {
  // Members that are there already are kept. A link that was made or resolved from a stream
  // therefore does not read its stored form here, and neither does one that declares no members.
  if (made_.fromFields.size() >= declaredFieldCount_ && made_.toIndexes.size() >= declaredIndexCount_)
    return 0;
  made_.fromFields.clear();
  made_.toIndexes.clear();
  // A description is kept when the link came from a host, and it then takes the place of the
  // catalog's rows.
  if (auto e = description_ ? loadMembersFromHost() : loadMembersFromCatalog()) return e;
  // With a part of its fields alone, it would join rows that do not belong together.
  const bool isComplete =
      made_.fromFields.size() == declaredFieldCount_ && made_.toIndexes.size() == declaredIndexCount_;
  return isComplete ? ErrorCode{} : QMSetError(error::dictionaryIntegrityError);
}

// Copies ids and names out while the files are open, and looks up the objects after they are
// closed. Thus one CloseFiles serves both success and failure.
ErrorCode DictStoredLink::loadMembersFromCatalog() {
  std::vector<StoredField> fields;
  std::vector<uint32_t> indexes;
  if (!catalog_.OpenFieldFiles()) return QMSetError(error::dictionaryIntegrityError);
  ErrorCode result = readFieldRows(fields);
  if (!result && declaredIndexCount_ > 0)
    result =
        readMemberIds(catalog_.GetTableFile(DictFile::LinkIndexes), GetID(), declaredIndexCount_, indexes);
  catalog_.CloseFiles();
  if (result) return result;
  for (const StoredField& field : fields)
    if (auto e = takeField(field)) return e;
  for (const uint32_t id : indexes) takeIndex(id);
  return 0;
}

// Seek finds the first row of this link, and GetNext goes on from there in the order of the tag.
// Three declared fields take one Seek and two GetNext.
ErrorCode DictStoredLink::readFieldRows(std::vector<StoredField>& fields) {
  DictTableFile& rows = catalog_.GetTableFile(DictFile::LinkFields);
  while (fields.size() < declaredFieldCount_) {
    if (!(fields.empty() ? rows.Seek(GetID()) : rows.GetNext()))
      return QMSetError(error::dictionaryIntegrityError);
    DictRow row(DictFile::LinkFields, rows.GetRecord());
    // A row of another link means that this one has fewer rows than it declares.
    if (row.Number("DTblLinkID") != GetID()) return QMSetError(error::dictionaryIntegrityError);
    fields.push_back({row.Number("PFieldID"), row.Text("FormName")});
    if (auto e = row.Result()) return e;
  }
  return 0;
}

// An id of 0 stands for a formula, which is found by its name. A field that is not found is left
// out without a failure here, and the callers notice it by comparing the counts. A formula that
// does not compile does fail.
ErrorCode DictStoredLink::takeField(const StoredField& stored) {
  DictField* found = nullptr;
  if (stored.physicalId != 0) {
    if (const auto* from = dynamic_cast<const DictStoredTable*>(made_.from))
      found = from->FindFieldByPhysicalId(stored.physicalId);
  } else {
    const DictTable& formulas = catalog_.GetFieldManager().GetFormulaTable();
    // The stored name lacks the "@" that the reference name has: "Total" matches "@Total".
    for (size_t i = 0; i < formulas.GetFieldCount() && !found; ++i)
      if (formulas.GetField(i).GetReferenceName() == "@" + stored.formulaName) found = &formulas.GetField(i);
    if (const auto* formula = dynamic_cast<const DictFormulaField*>(found))
      if (auto e = formula->Compile()) return e;
  }
  if (found) made_.fromFields.push_back(found);
  return 0;
}

// An unknown id, or a target without a physical table, adds nothing. As with fields, the count
// shows it afterwards.
void DictStoredLink::takeIndex(uint32_t id) {
  const DBTableSource* table = made_.to->GetPhysicalTable();
  if (DBTableIndex* index = table ? table->FindIndexById(id) : nullptr) made_.toIndexes.push_back(index);
}

// The host gives names in place of ids, and indexes are known by their descriptions. A name that
// is not found is passed over, and loadMembers then finds the count too small.
ErrorCode DictStoredLink::loadMembersFromHost() {
  HostProperties host(*description_);
  for (const std::string& name : host.RequiredTexts("fromFields"))
    if (DictField* field = made_.from->FindFieldByName(name)) made_.fromFields.push_back(field);
  const DBTableSource* table = made_.to->GetPhysicalTable();
  for (const std::string& name : host.RequiredTexts("indexes"))
    for (size_t i = 0; table && i < table->GetIndexCount(); ++i)
      if (table->GetIndex(i).GetDescription() == name) {
        made_.toIndexes.push_back(&table->GetIndex(i));
        // The first match is taken. A second index with the same description would make the count
        // too large.
        break;
      }
  return host.Result();
}

// ---- Stored forms

// The records' values, in their order.
struct DictStoredLink::Record {
  // The ids lie in fixed places: two for the tables, then kMostFields for fields, then
  // kMostIndexes for indexes. Places that are not used hold 0, and the two counts say how many are
  // in use.
  static constexpr size_t kTables = 2, kIndexesAt = kTables + kMostFields;
  std::array<uint32_t, kIndexesAt + kMostIndexes> ids = {kNoPhysicalTable, kNoPhysicalTable};
  uint16_t fieldCount = 0, indexCount = 0;
  std::vector<std::string> formulas;  // One for each from-field without an id.
};

// One list of values serves reading and writing, so both keep the same order. std::apply turns the
// array into single arguments, one for each id.
void DictStoredLink::transfer(RecordRun& run, Record& record) {
  const auto transferNumbers = [&](auto&... ids) {
    transferWithId(run, *this, 0x502B, ids..., record.fieldCount, record.indexCount, made_.lookupType,
                   made_.partialMatch, made_.joinType);
  };
  std::apply(transferNumbers, record.ids);
}

// The help text comes first, even when it is empty, then the names of the formulas in the order of
// the fields. Each ends with a zero, which is what readTexts splits them by.
ErrorCode DictStoredLink::writeTexts(QMTLVFile& file, const Record& record) const {
  std::string texts = toStoredText(helpText_) + '\0';
  for (const std::string& formula : record.formulas) texts += toStoredText(formula) + '\0';
  return file.WriteRecord(kTexts, texts);
}

ErrorCode DictStoredLink::readTexts(QMTLVFile& file, Record& record) {
  uint16_t tag = 0;
  std::string texts;
  if (auto e = file.ReadRecord(tag, texts)) return e;
  if (tag != kTexts) return QMSetError(error::invalidTlvRecord);
  // The last text may lack its closing zero. With it, the loop below can treat that text like the
  // others.
  if (!texts.ends_with('\0')) texts += '\0';
  ByteReader reader(texts);
  helpText_ = fromStoredText(reader.line());
  while (reader.left() > 0) record.formulas.push_back(fromStoredText(reader.line()));
  return 0;
}

ErrorCode DictStoredLink::SaveToStream(QMTLVFile& file) {
  // Opening loads the members, without which the counts and ids would be written as if there were
  // none.
  if (!Open()) return QMSetError(error::dictionaryIntegrityError);
  Record record;
  const ErrorCode result = describe(record);
  Close();
  // Nothing has been written up to here, so a link that cannot be described leaves the stream as
  // it was.
  if (result) return result;
  RecordRun run(file, RecordRun::Write);
  transfer(run, record);
  if (auto e = run.Result()) return e;
  return writeTexts(file, record);
}

ErrorCode DictStoredLink::describe(Record& record) const {
  // The places for ids are fixed in number, so this must come before they are filled.
  if (made_.fromFields.size() > kMostFields || made_.toIndexes.size() > kMostIndexes)
    return QMSetError(error::notSupported);
  // A table without a physical one keeps the number that the record starts with.
  if (const DBTableSource* table = made_.from->GetPhysicalTable()) record.ids[0] = table->GetID();
  if (const DBTableSource* table = made_.to->GetPhysicalTable()) record.ids[1] = table->GetID();
  for (const DictField* field : made_.fromFields) {
    const DBTableField* physical = field->GetPhysicalField();
    // The count is also the next free place, and moves on by one. The 0 for a formula tells the
    // reader to take the next name from the texts.
    record.ids[Record::kTables + record.fieldCount++] = physical ? physical->GetID() : 0;
    if (physical) continue;
    const std::string name = field->GetReferenceName();
    // The comparison gives 1 or 0, which is the number of characters to skip: "@Total" gives
    // "Total", and a name without the sign stays whole.
    record.formulas.push_back(name.substr(name.starts_with('@')));  // without the "@"
  }
  // Indexes start at their own fixed place, however many fields there are.
  for (const DBTableIndex* index : made_.toIndexes)
    record.ids[Record::kIndexesAt + record.indexCount++] = index->GetID();
  return 0;
}

// Answers 0 with isResolved false when the records were read well but their tables are not in this
// catalog, or the names of formulas do not match the fields in number. Both records have been read
// by then, so the stream stands behind the link.
ErrorCode DictStoredLink::LoadFromStream(QMTLVFile& file, bool& isResolved) {
  isResolved = false;
  Record record;
  RecordRun run(file, RecordRun::Read);
  transfer(run, record);
  // The counts cut the parts out of the array below, so they must be within its limits before they
  // are used.
  if (record.fieldCount > kMostFields || record.indexCount > kMostIndexes) run.Refuse();
  if (auto e = run.Result()) return e;
  if (auto e = readTexts(file, record)) return e;
  // The stored numbers went into the enumerations unchecked, so they are brought into range here.
  made_.lookupType = lookupTypeOf(uint32_t(made_.lookupType));
  made_.joinType = joinTypeOf(uint32_t(made_.joinType));

  // A link from formulas alone begins at the table of formulas, which has no physical one.
  const DictFieldManager& manager = catalog_.GetFieldManager();
  const std::span ids(record.ids);
  const auto fields = ids.subspan(Record::kTables, record.fieldCount);
  // The ids 0, 17, 0 make two formulas among three fields, and need two names. Since not all three
  // are formulas, the from-table is then looked up by its id.
  const auto formulaCount = size_t(std::ranges::count(fields, 0u));
  if (ids[0] == kNoPhysicalTable && formulaCount > 0 && formulaCount == fields.size())
    made_.from = &manager.GetFormulaTable();
  else
    made_.from = manager.FindTableByPhysicalId(ids[0]);
  made_.to = manager.FindTableByPhysicalId(ids[1]);
  if (!made_.from || !made_.to || record.formulas.size() != formulaCount) return 0;
  // The names have no ids with them, so they are handed out in order, one for each 0.
  auto formula = record.formulas.begin();
  for (const uint32_t id : fields)
    if (auto e = takeField({id, id == 0 ? *formula++ : std::string()})) return e;
  for (const uint32_t id : ids.subspan(Record::kIndexesAt, record.indexCount)) takeIndex(id);
  // The link now counts as loaded, and a later Open does not look for its rows in the catalog. The
  // record's own counts are compared below, to find members that could not be resolved.
  noteCounts();
  if (made_.fromFields.size() != record.fieldCount || made_.toIndexes.size() != record.indexCount)
    return QMSetError(error::dictionaryIntegrityError);
  isResolved = true;
  return 0;
}

// Takes over the tables and the counts, and leaves the members to the first Open. A target that is
// not found stays null, and Open then answers false.
ErrorCode DictStoredLink::LoadFromCatalog(DictRow row) {
  const DictFieldManager& manager = catalog_.GetFieldManager();
  SetID(row.Number("DLinkID"));
  helpText_ = row.Text("HelpText");
  made_.from = manager.FindTableByPhysicalId(row.Number("FromPTblID"));
  // A table that is not found is taken to be the table of formulas, which has no physical id to be
  // found by.
  if (!made_.from) made_.from = &manager.GetFormulaTable();
  made_.to = manager.FindTableByPhysicalId(row.Number("ToPTblID"));
  made_.lookupType = lookupTypeOf(row.Number("LookupType"));
  made_.partialMatch = row.Number("PartMatch") != 0;
  made_.joinType = joinTypeOf(row.Number("JoinType"));
  // With these counts above the empty lists, loadMembers sees that it has something to load.
  declaredFieldCount_ = row.Number("NFromFld");
  declaredIndexCount_ = row.Number("NIndexes");
  return row.Result();
}

// Does the same as LoadFromCatalog from a host's object, with the tables looked up by name in the
// master view.
ErrorCode DictStoredLink::LoadFromHost(std::shared_ptr<const DictHostObject> description) {
  HostProperties host(*description);
  DictView& tables = catalog_.GetMasterView();
  helpText_ = host.Text("description");
  made_.from = tables.FindTableByName(host.Text("fromTable"));
  if (!made_.from) made_.from = &catalog_.GetFieldManager().GetFormulaTable();
  made_.to = tables.FindTableByName(host.Text("toTable"));
  made_.lookupType = lookupTypeOf(host.Number("lookupType"));
  made_.partialMatch = host.Number("partialMatch") != 0;
  made_.joinType = joinTypeOf(host.Number("joinType"));
  declaredFieldCount_ = host.Word("fromFieldCount");
  declaredIndexCount_ = host.Word("indexCount");
  // Kept for loadMembersFromHost, which needs it at the first Open. The move passes on the
  // ownership and leaves the object where it is, so host can still be asked for its result.
  description_ = std::move(description);
  return host.Result();
}

}  // namespace vr

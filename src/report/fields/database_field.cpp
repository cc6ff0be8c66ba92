/*
 * Ties report fields to columns of the database: plain columns, dimensions of a cube with their
 * selected members, and single generations of a dimension. A field finds its column by handle or,
 * without one, by table alias and name, and tells the database when its first use or hold begins
 * and its last one ends. Stored records nest by class, each class wrapping the record of its base,
 * and loading ends by taking the type and length from the column itself. A generation also points
 * to its dimension's field, whose selection it translates into members of its own level before
 * handing it over.
 */
#include "report/fields/database_field.h"

#include <algorithm>
#include <charconv>

#include "database/access/opened_database.h"
#include "database/definition/database_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_record_sink.h"

namespace vr {
namespace {

constexpr uint16_t kDatabaseBaseTag = 114, kDatabaseTag = 115, kOlapTag = 116, kOlapCrossTabTag = 117;
constexpr uint16_t kOlapArchiveVersion = 0x501;
constexpr uint8_t kDescribedAsEarly = 0x02;

// Each of the three lists has a count of its own.
struct StoredMembers {
  // Entries at the same index belong to one member. The number of names decides how many members
  // there are.
  std::vector<std::string> names;
  std::vector<uint16_t> codes, levels;
};
constexpr Step<StoredMembers> kMemberSteps[] = {
    valueList<&StoredMembers::names, As::Text>(As::Word),
    valueList<&StoredMembers::codes, As::Word>(As::Word),
    valueList<&StoredMembers::levels, As::Word>(As::Word),
};

// The name of a dimension, and the number of its generation. 0 if the name has none.
std::pair<std::string, uint16_t> splitName(const std::string& name) {
  constexpr std::string_view kSuffix = ", Gen ";
  // For "Year, Gen 3" this is 10, the index of the first trailing digit; cutting the six
  // characters of the suffix before it leaves "Year" and the number 3. A name of digits alone
  // gives 0, as npos + 1 wraps around.
  const size_t digits = name.find_last_not_of("0123456789") + 1;
  uint16_t number = 0;
  const auto read = std::from_chars(name.data() + digits, name.data() + name.size(), number);
  // A name without trailing digits, with a number above 65535 or with other text before the digits
  // is returned whole.
  if (read.ec != std::errc() || !std::string_view(name).substr(0, digits).ends_with(kSuffix))
    return {name, 0};
  return {name.substr(0, digits - kSuffix.size()), number};
}

ErrorCode transferMembers(FieldSink& sink, std::vector<OlapMember>& members) {
  StoredMembers stored;
  for (const OlapMember& member : members) {
    stored.names.push_back(member.name);
    stored.codes.push_back(member.code);
    stored.levels.push_back(member.level);
  }
  // The same steps store and load. When loading, the lists built above are empty, or are replaced
  // by what is read, and the members are rebuilt only below.
  if (auto e = TransferFields(sink, stored, kMemberSteps)) return e;
  if (sink.IsStoring()) return 0;
  // The lists are counted separately and may differ in length. Missing codes and levels become 0,
  // and surplus ones are dropped.
  stored.codes.resize(stored.names.size());
  stored.levels.resize(stored.names.size());
  members.clear();
  for (size_t i = 0; i < stored.names.size(); ++i)
    members.push_back({std::move(stored.names[i]), stored.codes[i], stored.levels[i]});
  return 0;
}

// Hands over the field's members in two lists: those with lower codes, and those from `secondListFrom` on.
void handOver(const RDOLAPDatabaseFieldDefinition& field, OlapSelection& to, uint16_t secondListFrom) {
  std::vector<OlapMember> first, second;
  for (const OlapMember& member : field.GetMembers())
    (member.code < secondListFrom ? first : second).push_back(member);
  to.Select(field.GetNameWithoutGeneration(), std::move(first), std::move(second));
}

}  // namespace

RDDatabaseFieldDefinition::RDDatabaseFieldDefinition(RDFieldManagerBase* owner) : RDFieldDefinition(owner) {}

RDDatabaseFieldDefinition::RDDatabaseFieldDefinition(RDFieldManagerBase* owner,
                                                     DBDatabaseDefinition& database, DBFieldHandle handle)
    : RDFieldDefinition(owner), database_(&database), handle_(handle) {
  DBColumnInfo column;
  // GetColumn answers 0 on success, so the flag is taken only from a column that was found and is
  // false otherwise.
  early_ = !GetColumn(column) && column.early;
}

RDDatabaseFieldDefinition::~RDDatabaseFieldDefinition() {
  // Gives back the counts that the database still has from this field. A kind that was not counted
  // is not released.
  releaseColumn(CountedAs::Use);
  releaseColumn(CountedAs::Hold);
}

// ---- The column

ErrorCode RDDatabaseFieldDefinition::findColumn(DBFieldHandle& handle) const {
  if (!database_) return QMSetError(error::notSupported);
  handle = handle_;
  // A known handle is used as it is; otherwise the column is looked up as "table.name". The handle
  // found goes only to the caller, and countColumn is what keeps it.
  return handle != kNoFieldHandle ? 0 : database_->FindQualifiedField(GetFormulaName(), handle);
}

ErrorCode RDDatabaseFieldDefinition::GetColumn(DBColumnInfo& column) const {
  DBFieldHandle handle;
  if (auto e = findColumn(handle)) return e;
  return database_->GetColumnInfo(handle, column);
}

// A handle that was never counted may have become another column's since it was found.
void RDDatabaseFieldDefinition::countColumn(CountedAs as) {
  // As long as one kind is counted, the handle is trusted. Otherwise it must still lead to a
  // column with this alias and name, or it is forgotten and findColumn searches by name.
  if (DBColumnInfo column; handle_ != kNoFieldHandle && !counted_[0] && !counted_[1])
    if (GetColumn(column) || column.tableAlias != tableAlias_ || column.name != GetName())
      handle_ = kNoFieldHandle;
  DBFieldHandle handle;
  if (auto e = findColumn(handle)) return reportError(e);
  handle_ = handle;
  // The exchange lets each kind be counted once at most, however often this is called, so that one
  // release balances it.
  if (!std::exchange(counted_[size_t(as)], true)) database_->CountField(handle_, as);
}

void RDDatabaseFieldDefinition::releaseColumn(CountedAs as) {
  // The release needs the handle, so it comes before the handle is forgotten. While the other kind
  // still holds the column, the handle stays.
  if (std::exchange(counted_[size_t(as)], false)) database_->ReleaseField(handle_, as);
  if (!IsUsedOrHeld()) handle_ = kNoFieldHandle;
}

void RDDatabaseFieldDefinition::AddUse() {
  // Whoever hears of the first use may ask for records at once.
  if (!IsUsed()) countColumn(CountedAs::Use);
  RDFieldDefinition::AddUse();
}

void RDDatabaseFieldDefinition::ReleaseUse() {
  RDFieldDefinition::ReleaseUse();
  // The base class has lowered the count by now. Only the end of the last use gives the column
  // back; earlier ones leave it counted.
  if (GetUseCount() == 0) releaseColumn(CountedAs::Use);
}

void RDDatabaseFieldDefinition::AddHold() {
  RDFieldDefinition::AddHold();
  if (GetHoldCount() == 1) countColumn(CountedAs::Hold);
}

void RDDatabaseFieldDefinition::ReleaseHold() {
  RDFieldDefinition::ReleaseHold();
  if (GetHoldCount() == 0) releaseColumn(CountedAs::Hold);
}

ErrorCode RDDatabaseFieldDefinition::UpdateValueType() {
  DBColumnInfo column;
  // Nothing of the field has changed yet when the column cannot be found, so the old alias, name
  // and type survive the error.
  if (auto e = GetColumn(column)) return QMSetError(error::databaseFieldNotUpdated, e);
  SetTableAlias(std::move(column.tableAlias));
  SetName(std::move(column.name));
  SetTypeAndLength(column.type, column.length);
  early_ = column.early;
  return 0;
}

// ---- Names

void RDDatabaseFieldDefinition::SetTableAlias(std::string alias) {
  // Without this test the owner would be told of a rename that changes nothing.
  if (alias == tableAlias_) return;
  tableAlias_ = std::move(alias);
  if (GetOwner()) GetOwner()->OnFieldRenamed(*this);
}

std::string RDDatabaseFieldDefinition::GetFormulaName() const {
  // This is also the name by which findColumn searches: alias "Orders" and name "ID" give
  // "Orders.ID".
  return tableAlias_ + '.' + GetName();
}

std::string RDDatabaseFieldDefinition::GetDatabaseDescription() const {
  DBColumnInfo column;
  return GetColumn(column) ? std::string() : column.description;
}

// ---- Stored forms

ErrorCode RDDatabaseFieldDefinition::CreateFromTSLV(QMTSLVStream& stream, RDFieldManager& owner,
                                                    DeferredFieldReferences* deferred,
                                                    std::unique_ptr<RDFieldDefinition>& field) {
  uint16_t tag, version;
  uint32_t length;
  // The tag has to be read before anything is made, as it decides which class the field gets.
  if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
  std::unique_ptr<RDDatabaseFieldDefinition> made;
  switch (tag) {
    case kDatabaseTag: made = std::make_unique<RDDatabaseFieldDefinition>(&owner); break;
    case kOlapTag: made = std::make_unique<RDOLAPDatabaseFieldDefinition>(&owner); break;
    case kOlapCrossTabTag: made = std::make_unique<RDOLAPCrossTabFieldDefinition>(&owner); break;
    default: return QMSetError(error::notSupported);
  }
  if (version > kFieldRecordVersion) return QMSetError(error::unsupportedVersion);
  FieldRecordSink sink(stream, false, *made);
  // The header was consumed above, but transferRecord begins with a Record for that same tag, so
  // the sink must know that it is already inside.
  sink.MarkEntered();
  if (auto e = made->transferRecord(sink)) return e;
  if (auto e = sink.Resolve(deferred)) return e;
  field = std::move(made);
  return 0;
}

ErrorCode RDDatabaseFieldDefinition::transferRecord(FieldRecordSink& sink) {
  // Derived classes put their records around this one, so a generation is stored as 117 { 116 {
  // 115 { 114 } } }, each with its own data after the inner record.
  return sink.Record(kDatabaseTag, 4, [&] {
    if (auto e = sink.Record(kDatabaseBaseTag, 2, [&] { return RDFieldDefinition::transferRecord(sink); }))
      return e;
    if (!sink.IsStoring()) return readColumn(sink);
    DBFieldHandle handle;
    // Storing needs a column that can be found; a field that has lost its column ends the save
    // with an error.
    if (auto e = findColumn(handle)) return e;
    return database_->WriteColumnReference(handle, *sink.Records());
  });
}

ErrorCode RDDatabaseFieldDefinition::readColumn(FieldSink& sink) {
  database_ = GetOwner() ? GetOwner()->GetDatabaseDefinition() : nullptr;
  if (!database_) return QMSetError(error::notSupported);
  // The handle must be read first, since GetColumn below uses it to ask for the name, type and
  // length.
  if (auto e = sink.Records() ? database_->ReadColumnReference(handle_, *sink.Records())
                              : database_->ReadArchivedColumnReference(handle_, *sink.Archive()))
    return e;
  DBColumnInfo column;
  if (auto e = GetColumn(column)) return e;
  if (database_->GetOpenedDatabase().HasDocument()) SetName(column.name);
  // Set directly and not through SetTableAlias, so the owner is not told of a rename while the
  // field is being loaded.
  tableAlias_ = std::move(column.tableAlias);
  early_ = column.early;
  // Values come as the column has them, whatever a damaged file may say.
  SetTypeAndLength(column.type, column.length);
  return 0;
}

ErrorCode RDDatabaseFieldDefinition::describeKind(QMTSLVStream& stream, uint8_t& flags) const {
  // The bit is added to the caller's flags, whose other bits stay as they are.
  if (early_) flags |= kDescribedAsEarly;
  return stream.WriteStringInCharset(tableAlias_);
}

ErrorCode RDDatabaseFieldDefinition::WriteEmbeddedDescription(QMArchive& archive) const {
  if (auto e = RDFieldDefinition::WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteString(tableAlias_)) return e;
  return archive.WriteString(GetName());
}

ErrorCode RDDatabaseFieldDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDFieldDefinition::SerializeEx(archive)) return e;
  for (int layer = 0; layer < 2; ++layer)  // as records have 114 within 115
    if (auto e = archive.ReadVersion({kFieldArchiveVersion})) return e;
  FieldSink sink(archive);
  return readColumn(sink);
}

// ---- A dimension

bool RDOLAPDatabaseFieldDefinition::IsColumnPropertySet() const {
  DBColumnInfo column;
  return !GetColumn(column) && column.olapProperty;
}

bool RDOLAPDatabaseFieldDefinition::SetMemberLists(std::vector<OlapMember> members) {
  members_ = std::move(members);
  return true;
}

bool RDOLAPDatabaseFieldDefinition::HasSpecialMemberCodes() const {
  return std::ranges::any_of(members_, [](const OlapMember& member) {
    return member.code < olapCode::FirstRelation || member.code == olapCode::ChildrenAtGeneration ||
           member.code == olapCode::DescendantsAtGeneration;
  });
}

bool RDOLAPDatabaseFieldDefinition::SelectDefaultMember() {
  // A selection that exists is left alone, and a column without the property gets none.
  if (!members_.empty() || !IsColumnPropertySet()) return false;
  members_.push_back({GetShortName(), 0, 1});  // The topmost member is called like its dimension.
  return true;
}

void RDOLAPDatabaseFieldDefinition::HandOverSelection(OlapSelection& to) {
  handOver(*this, to, olapCode::FirstOtherCode);
}

void RDOLAPDatabaseFieldDefinition::LoadBackSelection(OlapSelection& from) {
  // The selection is found under the name by which handOver gave it away, so both must use the
  // name without generation.
  members_ = from.TakeSelection(GetNameWithoutGeneration());
}

ErrorCode RDOLAPDatabaseFieldDefinition::transferRecord(FieldRecordSink& sink) {
  return sink.Record(kOlapTag, 4, [&] {
    if (auto e = RDDatabaseFieldDefinition::transferRecord(sink)) return e;
    return transferMembers(sink, members_);
  });
}

ErrorCode RDOLAPDatabaseFieldDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDDatabaseFieldDefinition::SerializeEx(archive)) return e;
  if (auto e = archive.ReadVersion({kOlapArchiveVersion})) return e;
  FieldSink sink(archive);
  return transferMembers(sink, members_);
}

// ---- One generation of it

bool RDOLAPCrossTabFieldDefinition::SetGeneration(uint16_t generation) {
  generation_ = generation;
  return true;
}

std::string RDOLAPCrossTabFieldDefinition::GetNameWithoutGeneration() const {
  return splitName(GetName()).first;
}

void RDOLAPCrossTabFieldDefinition::TakeGenerationFrom(const std::string& column) {
  // A column name without the suffix sets the generation to 0.
  generation_ = splitName(column).second;
}

RDOLAPDatabaseFieldDefinition* RDOLAPCrossTabFieldDefinition::GetDimensionField() {
  // The dimension is searched only while no field is set. If the search fails or finds a field of
  // the wrong kind, the answer is null and the next call tries again.
  if (RDFieldManager* manager = dimensionField_ ? nullptr : GetFieldManager()) {
    RDDatabaseFieldDefinition* found = nullptr;
    if (!manager->GetDatabaseField(GetNameWithoutGeneration(), GetTableAlias(), found))
      static_cast<void>(setDimensionField(found));
  }
  return dimensionField_.get();
}

ErrorCode RDOLAPCrossTabFieldDefinition::setDimensionField(RDFieldDefinition* field) {
  // Null is accepted and clears the reference. Another generation is refused although it derives
  // from the dimension's class, and the cast below relies on the field being a dimension.
  if (field && (!field->IsOlapField() || dynamic_cast<RDOLAPCrossTabFieldDefinition*>(field)))
    return QMSetError(error::unsupportedVersion);
  dimensionField_.Set(static_cast<RDOLAPDatabaseFieldDefinition*>(field));
  return 0;
}

// Says what is selected of the dimension by members of this generation: a member below it is replaced by its
// ancestor here, and one above it by its descendants.
bool RDOLAPCrossTabFieldDefinition::AdaptSelectionToGeneration() {
  const RDOLAPDatabaseFieldDefinition* dimension = GetDimensionField();
  if (!dimension) return false;
  members_.clear();
  for (const auto& [name, code, level] : dimension->GetMembers()) {
    // With generation 2, a member of level 3 is replaced by its ancestor at level 2. So are the
    // children or descendants of a member of level 2, since they lie below this generation.
    if (level > generation_ ||
        (level == generation_ && (code == olapCode::Children || code == olapCode::Descendants))) {
      std::optional<std::string> ancestor;
      if (code < olapCode::FirstOtherCode)  // Otherwise no server knows the name as a member's.
        ancestor = GetDatabaseDefinition()->GetOlapAncestor(dimension->GetFieldHandle(), name, generation_);
      // If no ancestor was found or asked for, a descriptive text such as 'Ancestor of "East"'
      // takes the place of its name.
      members_.push_back(
          {ancestor.value_or("Ancestor of \"" + name + '"'), olapCode::AncestorAtGeneration, generation_});
    } else if (level == generation_) {
      members_.push_back({name, code, level});
    } else if (code == olapCode::Descendants || code == olapCode::MemberAndDescendants) {
      // The member keeps its own higher level, and the new code says that its descendants at this
      // generation are meant.
      members_.push_back({name, olapCode::DescendantsAtGeneration, level});
    } else if ((code == olapCode::Children || code == olapCode::MemberAndChildren) &&
               level + 1 == generation_) {
      members_.push_back({name, olapCode::ChildrenAtGeneration, level});
    }
  }
  return true;
}

// Here the first list also has whole generations and levels, and time series; the second has only relatives
// of members.
void RDOLAPCrossTabFieldDefinition::HandOverAdaptedSelection(OlapSelection& to) {
  // Without a dimension the members stay as they were and are handed over unadapted.
  AdaptSelectionToGeneration();
  handOver(*this, to, olapCode::FirstRelation);
}

ErrorCode RDOLAPCrossTabFieldDefinition::transferRecord(FieldRecordSink& sink) {
  return sink.Record(kOlapCrossTabTag, 4, [&]() -> ErrorCode {
    if (auto e = RDOLAPDatabaseFieldDefinition::transferRecord(sink)) return e;
    if (auto e = TransferValue(sink, generation_, As::Word)) return e;
    // A record may end after the generation. Then no reference is read, and GetDimensionField
    // finds the dimension by name when it is asked for.
    return sink.HasMore() ? sink.Reference(dimensionField_.get()) : 0;
  });
}

ErrorCode RDOLAPCrossTabFieldDefinition::ResolveFieldReferences(
    std::span<const DeferredFieldReference> stored) {
  std::vector<RDFieldDefinition*> fields;
  if (auto e = findStoredFields(stored, fields)) return e;
  // Only the first reference counts, and having none is no error.
  return fields.empty() ? 0 : setDimensionField(fields[0]);
}

ErrorCode RDOLAPCrossTabFieldDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDOLAPDatabaseFieldDefinition::SerializeEx(archive)) return e;
  if (auto e = archive.ReadVersion({kOlapArchiveVersion})) return e;
  if (auto e = archive.ReadWord(generation_)) return e;
  RDFieldDefinition* dimension = nullptr;
  if (auto e = ReadArchived(archive, dimension)) return e;
  // This applies the same test as a load from records, so an archived field that is no dimension
  // fails the load.
  return setDimensionField(dimension);
}

}  // namespace vr

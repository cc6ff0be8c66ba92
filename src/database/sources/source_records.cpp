// A table source is stored in three forms: as a row of a dictionary's tables, as a host's description, and as
// this run of tagged records.
//
//   the kind's tag   id (32 bits); kind of table, sub-type, number of fields, number of indexes, and on a
//                    server number of parameters (16 bits each)
//   texts            one record each: those of kCommonTexts, then the kind's own
//   0x500D           on a server: its type, the server, the database and the user, each with its zero
//   the records of each field, of each index and of each parameter
#include "database/sources/file_source.h"
#include "database/sources/host_description.h"
#include "database/sources/record_run.h"
#include "database/sources/server_source.h"
#include "database/sources/stored_source.h"
#include "framework/base/text.h"
#include "platform/base/enum_size.h"
#include "platform/system/names.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

// One row says where a text lives in each of the three stored forms: `tag` serves the record run,
// `offset` and `room` the catalog's row, and `property` the host's description. `member` is the
// slot in StoredSource that all three fill, so a new text needs one row and no further code.
struct SourceText {
  std::string StoredSource::*member;
  uint16_t tag;
  size_t offset, room;  // These place it in the catalog's row.
  std::string_view property;
};

// The places follow each other without gaps, which helps to check a new one. The relative folder
// begins at 580 and has room for 128, so the log-on id comes at 708; its four bytes lead to 712,
// and two texts of 128 lead on to 968.
constexpr size_t kLogOnIdOffset = 708, kDictionaryOffset = 712, kDirectoryOffset = 968;
constexpr size_t kTableTypeOffset = 1288, kSubTypeOffset = 1290, kCountsOffset = 1292;

// A tag may occur twice in one source: records are read in a fixed order, not found by their tags.
// clang-format off
constexpr SourceText kCommonTexts[] = {
    // A description names its driver by a key, which takeDriverOfDescription looks up.
    {&StoredSource::driverName,              0x500C, 1224,               64, "driverKey"},
    {&StoredSource::tableName,               0x5007, 4,                  64, "name"},
    {&StoredSource::fileName,                0x5009, 388,                64, "fileName"},
    {&StoredSource::folder,                  0x500A, 452,               128, "folder"},
    {&StoredSource::relativeFolder,          0x500B, 580,               128, "relativeFolder"},
    {&StoredSource::relativeLocation,        0x5008, 68,                256, "description"},
};
// The alias lies at 324, where a directory's row has its user. The same bytes mean different
// things by kind, so the kind must be known before a row is read.
constexpr SourceText kDictionaryTexts[] = {
    {&StoredSource::internalAlias,           0x500E, 324,                64, "internalAlias"},
    {&StoredSource::containerPath,           0x500A, kDictionaryOffset, 128, "dictLocation"},
    {&StoredSource::containerRelativeFolder, 0x500B, 840,               128, "dictRelLocation"},
};
// A table inside a directory has no relative folder. The row has the connect text in that place.
constexpr SourceText kDirectoryTexts[] = {
    {&StoredSource::user,                    0x5039, 324,                64, "userId"},
    {&StoredSource::connectText,             0x5011, 580,               128, "dirConnectInfo"},
    {&StoredSource::containerPath,           0x500A, kDirectoryOffset,  128, "dirLocation"},
    {&StoredSource::containerRelativeFolder, 0x500B, 1096,              128, "dirRelLocation"},
};
// clang-format on

template <class Source>
std::unique_ptr<DBTableSource> emptySource(DBTableSourceOwner& owner, uint32_t id) {
  // An instance of this function for each class gives all kinds the same signature, so that the
  // table below can hold them as plain function pointers.
  return std::make_unique<Source>(owner, id);
}

struct SourceKindRow {
  DBTableSourceKind kind;
  std::string_view name;
  std::span<const SourceText> ownTexts;
  std::unique_ptr<DBTableSource> (*create)(DBTableSourceOwner&, uint32_t id);
};
constexpr SourceKindRow kSourceKinds[] = {
    {DBTableSourceKind::File, "PC_DB", {}, emptySource<DBFileTableSource>},
    {DBTableSourceKind::Dictionary, "PC_DCT", kDictionaryTexts, emptySource<DBDictionaryTableSource>},
    {DBTableSourceKind::Directory, "PC_DIR", kDirectoryTexts, emptySource<DBDirectoryTableSource>},
    {DBTableSourceKind::Server, "", {}, emptySource<DBServerTableSource>},
};
static_assert(size_t(DBTableSourceKind::File) + std::size(kSourceKinds) ==
              enumSize<DBTableSourceKind, size_t(DBTableSourceKind::File)>());

// The result of the search is used without a test for its end, so each kind passed in must have
// its row in kSourceKinds.
const SourceKindRow& rowOfKind(DBTableSourceKind kind) {
  return *std::ranges::find(kSourceKinds, kind, &SourceKindRow::kind);
}

// All three stored forms walk the texts through here. For the record run this order is the file
// format itself: moving a row of the tables would make runs already written unreadable.
template <class Visit>
void forEachSourceText(DBTableSourceKind kind, Visit visit) {
  // The visitor is handed over by value, once here and once below. It must keep what it gathers
  // behind references, as the lambdas in this file do.
  std::ranges::for_each(kCommonTexts, visit);
  std::ranges::for_each(rowOfKind(kind).ownTexts, visit);
}

// Reading and writing share this one sequence, and the mode of `run` decides the direction, so the
// two cannot drift apart. `s` is therefore not const: a read fills it. Single steps are not
// tested; the outcome is asked for once, at the end.
ErrorCode transferSource(RecordRun run, DBTableSourceKind kind, StoredSource& s) {
  const bool onServer = kind == DBTableSourceKind::Server;
  if (onServer)
    run.Numbers(uint16_t(kind), s.id, s.tableType, s.subType, s.fieldCount, s.indexCount, s.parameterCount);
  else
    run.Numbers(uint16_t(kind), s.id, s.tableType, s.subType, s.fieldCount, s.indexCount);
  // For a table in a dictionary the six common texts come first, then 0x500E, 0x500A and 0x500B.
  // The first 0x500A goes to `folder` and the second to `containerPath`, by position alone.
  forEachSourceText(kind, [&](const SourceText& text) { run.Text(text.tag, s.*text.member); });
  if (onServer)
    run.Texts(0x500D, {&s.logOn.serverType, &s.logOn.serverName, &s.logOn.database, &s.logOn.userId});
  return run.Result();
}

// ---- The catalog and the host

bool storesParameterCount(const DictCatalog& catalog) {
  // Letter 'A' gives false, 'B' and later give true. The answer shifts the places of the other
  // counts in a catalog's row, and it decides whether a description is asked for a parameter
  // count.
  return catalog.GetVersion().letter >= 'B';
}

ErrorCode readLogOnOfCatalog(DictCatalog& catalog, uint32_t id, DBLogOnTexts& logOn) {
  DictTableFile& file = catalog.GetTableFile(DictFile::LogOns);
  if (!file.Seek(id)) return QMSetError(error::dictionaryIntegrityError);
  CatalogRow row(file.GetRecord());
  const std::string user = row.Text(260, 128);  // A line feed and what follows it are no part of the name.
  // The whole struct is replaced, and serverType, which is not named here, takes its default.
  // Without a line feed, find gives npos and substr keeps the full name; "ann\nx" becomes "ann".
  logOn = {.serverName = row.Text(4, 128),
           .database = row.Text(132, 128),
           .userId = user.substr(0, user.find('\n'))};
  return row.Result();
}

// Replaces the driver's key by its name, and takes the log-on that goes with it.
ErrorCode takeDriverOfDescription(const DictHostObject* dictionary, StoredSource& stored) {
  if (!dictionary) return QMSetError(error::dictionaryIntegrityError);
  // The first driver with the key wins. If none has it, the description refers to something the
  // dictionary lacks, and that is answered as an integrity error.
  for (const auto& item : HostProperties(*dictionary).Items("drivers")) {
    HostProperties driver(*item);
    // Up to this point driverName still holds the key. It must be compared before the next line
    // overwrites it with the name.
    if (driver.Text("key") != stored.driverName) continue;
    stored.driverName = driver.RequiredText("name");
    stored.logOn = {.serverName = driver.Text("server"),
                    .database = driver.Text("database"),
                    .userId = driver.Text("user")};
    return driver.Result();
  }
  return QMSetError(error::dictionaryIntegrityError);
}

// ---- Fields, indexes and parameters

// One of the three lists of a source, and where the catalog and the host keep it.
template <class Part>
struct PartList {
  // This refers to the source's own vector, so what the loaders append is in the source at once.
  // Undoing a failed load is left to loadMissingLists.
  std::vector<std::unique_ptr<Part>>& parts;
  size_t storedCount;
  DictFile members, rows;
  std::string_view collection;

  // A stored count of 0 makes a list complete from the start, and nothing is fetched for it.
  bool IsComplete() const { return parts.size() >= storedCount; }
};

// Makes a part that belongs to `source`, lets `load` fill it, and adds it only if that succeeded.
// A part that fails is destroyed here, while those appended before it stay.
template <class Part, class Load>
ErrorCode appendPart(std::vector<std::unique_ptr<Part>>& parts, DBTableSource& source, uint32_t id,
                     Load load) {
  // The empty braces stand for an empty description. They could not be passed through
  // std::make_unique, which cannot deduce a type from them.
  std::unique_ptr<Part> part(new Part(source, {}, id));
  if (auto e = load(*part)) return e;
  parts.push_back(std::move(part));
  return 0;
}

// `count` is the size the list is to reach, not the number to add: with 2 parts present and a
// count of 5, three are read. The scratch id holds only until the stored one replaces it; an id of
// 0 would draw a new one from the catalog.
template <class Part>
ErrorCode readParts(std::vector<std::unique_ptr<Part>>& parts, size_t count, DBTableSource& source,
                    QMTLVFile& file) {
  while (parts.size() < count)
    if (auto e = appendPart(parts, source, DBTableSource::kScratchId,
                            [&](Part& part) { return part.ReadTagged(file); }))
      return e;
  return 0;
}

// No count is written here. A reader learns it from the source's first record, so that record must
// have been made from these same lists.
template <class Part>
ErrorCode writeParts(const std::vector<std::unique_ptr<Part>>& parts, QMTLVFile& file) {
  for (const auto& part : parts)
    if (auto e = part->WriteTagged(file)) return e;
  return 0;
}

template <class Part>
ErrorCode loadPartFromRow(Part& part, std::string_view row, DictCatalog& catalog) {
  // An index needs a second file, because the ids of its key fields are not in its own row. The
  // choice is made at compile time, since each class has only the method that fits it.
  if constexpr (std::is_same_v<Part, DBTableIndex>)
    return part.LoadFromDictionaryRows(row, catalog.GetTableFile(DictFile::IndexKeys));
  else
    return part.LoadFromDictionaryRow(row);
}

// Works in two steps: the members' file gives the ids of the parts that belong to this source,
// then each id is looked up in the file of rows. An id without a row fails the whole load.
template <class Part>
ErrorCode loadPartsFromCatalog(DBTableSource& source, const PartList<Part>& list) {
  DictCatalog& catalog = source.GetCatalog();
  std::vector<uint32_t> ids;
  if (auto e = readMemberIds(catalog.GetTableFile(list.members), source.GetID(), list.storedCount, ids))
    return e;
  DictTableFile& rows = catalog.GetTableFile(list.rows);
  // The record is fetched when the lambda runs, not when it is made, so it is the one on which the
  // Seek in the loop has just placed the file.
  auto load = [&](Part& part) {
    return loadPartFromRow(part, rows.GetRecord(), catalog);
  };
  for (uint32_t id : ids) {
    if (!rows.Seek(id)) return QMSetError(error::dictionaryIntegrityError);
    if (auto e = appendPart(list.parts, source, DBTableSource::kScratchId, load)) return e;
  }
  return 0;
}

// The host lists the parts of other tables too.
template <class Part>
ErrorCode loadPartsFromHost(DBTableSource& source, const PartList<Part>& list,
                            const DictHostObject* description) {
  if (!description) return QMSetError(error::dictionaryIntegrityError);
  HostProperties host(*description);
  for (const auto& item : host.Items(list.collection)) {
    HostProperties properties(*item);
    const std::string table = properties.RequiredText("table");
    // Tested before the comparison: a part that does not name its table is a failure and not a
    // part of some other table.
    if (auto e = properties.Result()) return e;
    if (!equalInAnyCase(table, source.GetTableName())) continue;
    // The id of 0 makes the constructor take a new one from the catalog, because fields and
    // indexes get no id from the host's object.
    if (auto e = appendPart(list.parts, source, 0, [&](Part& part) { return part.ImportFromObject(*item); }))
      return e;
  }
  return host.Result();
}

// Dictionaries describe the memos and blobs of xBase files four bytes shorter than their driver now does.
void widenOldReference(PhysFieldInfo& field) {
  const bool isReference = field.type == FieldType::PersistentMemo || field.type == FieldType::Blob;
  // A length of 4 becomes 8, and the second form gets the same 8. A field that already has 8 or
  // more is left as it is, its key length included.
  if (!isReference || field.length >= 8) return;
  field.length += 4;
  field.keyLength = field.length;
}

}  // namespace

// The new source is still empty. ReadRecords, InitFromCatalogRecord or InitFromDescription fills
// it, and the kind must be settled before, by one of the three functions below or by the caller.
std::unique_ptr<DBTableSource> DBTableSource::Create(DBTableSourceKind kind, DBTableSourceOwner& owner,
                                                     uint32_t id) {
  return rowOfKind(kind).create(owner, id);
}

// The value of a kind is also the tag that opens its records. Another tag gives an empty result,
// by which a caller can tell that no source begins here.
std::optional<DBTableSourceKind> DBTableSource::KindOfTag(uint16_t tag) {
  for (const SourceKindRow& row : kSourceKinds)
    if (uint16_t(row.kind) == tag) return row.kind;
  return {};
}

// A name that is in no row is not an error: it counts as a server.
DBTableSourceKind DBTableSource::KindOfName(std::string_view name) {
  const auto row = std::ranges::find(kSourceKinds, name, &SourceKindRow::name);
  return row != std::end(kSourceKinds) ? row->kind : DBTableSourceKind::Server;
}

// The order of the tests decides when several places are filled: a dictionary's path goes before a
// directory's, and both go before a log-on id. A row with none of them is a plain file.
DBTableSourceKind DBTableSource::KindOfCatalogRecord(std::string_view bytes) {
  CatalogRow row(bytes);
  if (!row.Text(kDictionaryOffset, 1).empty()) return DBTableSourceKind::Dictionary;
  if (!row.Text(kDirectoryOffset, 1).empty()) return DBTableSourceKind::Directory;
  return row.Long(kLogOnIdOffset) != 0 ? DBTableSourceKind::Server : DBTableSourceKind::File;
}

// All three stored forms end here. The counts kept now are what LoadFieldsAndIndexes later
// compares the lists with, and the driver is bound last, when its name, the table's places and the
// kind's own part are set.
ErrorCode DBTableSource::takeStored(const StoredSource& stored) {
  SetID(stored.id);
  tableType_ = stored.tableType;
  tableSubType_ = stored.subType;
  storedFieldCount_ = stored.fieldCount;
  storedIndexCount_ = stored.indexCount;
  storedParameterCount_ = IsServerSource() ? stored.parameterCount : 0;
  driverName_ = stored.driverName;
  tableName_ = stored.tableName;
  // The order here is file name, relative folder, folder, which is not that of StoredSource. All
  // three are strings, so a swap would compile without complaint.
  location_ = {stored.fileName, stored.relativeFolder, stored.folder};
  relativeLocation_ = stored.relativeLocation;
  takeOwnPart(stored);
  return bindDriver();
}

ErrorCode DBTableSource::WriteRecords(QMTLVFile& file) {
  // The counts written below are the real sizes of the lists, so the lists must be loaded first.
  if (auto e = LoadFieldsAndIndexes()) return e;
  ReleaseFieldsAndIndexes();  // This only counts: the lists stay.
  // The counts are stored in 16 bits. 70000 fields would be written as 4464, and a reader would
  // take the remaining ones for something else. The test comes before the first record is written.
  if (std::max({fields_.size(), indexes_.size(), parameters_.size()}) > UINT16_MAX)
    return QMSetError(error::notSupported);
  StoredSource stored{.id = GetID(),
                      .tableType = tableType_,
                      .subType = tableSubType_,
                      .fieldCount = uint16_t(fields_.size()),
                      .indexCount = uint16_t(indexes_.size()),
                      .parameterCount = uint16_t(parameters_.size()),
                      .driverName = driverName_,
                      .tableName = tableName_,
                      .fileName = location_.fileName,
                      .folder = location_.folder,
                      .relativeFolder = location_.relativeFolder,
                      .relativeLocation = relativeLocation_};
  storeOwnPart(stored);
  if (auto e = transferSource({file, RecordRun::Write}, GetKind(), stored)) return e;
  if (auto e = writeParts(fields_, file)) return e;
  if (auto e = writeParts(indexes_, file)) return e;
  return writeParts(parameters_, file);
}

ErrorCode DBTableSource::ReadRecords(QMTLVFile& file) {
  StoredSource stored;
  if (auto e = transferSource({file, RecordRun::Read}, GetKind(), stored)) return e;
  // Fields must come before indexes: an index finds its key fields by id through its owner while
  // it is read. Without them it would end up with no key fields and no longer unique.
  if (auto e = readParts(fields_, stored.fieldCount, *this, file)) return e;
  if (auto e = readParts(indexes_, stored.indexCount, *this, file)) return e;
  if (auto e = readParts(parameters_, stored.parameterCount, *this, file)) return e;
  return takeStored(stored);
}

// The tables' file must already stand on this source's record, and this source must be of the kind
// which that record has.
ErrorCode DBTableSource::InitFromCatalogRecord() {
  DictCatalog& catalog = GetCatalog();
  CatalogRow row(catalog.GetTableFile(DictFile::Tables).GetRecord());
  StoredSource stored{.id = row.Long(0),
                      .tableType = TableKind(row.Word(kTableTypeOffset)),
                      .subType = row.Word(kSubTypeOffset)};
  // With a parameter count the three words lie at 1292, 1294 and 1296, in the order parameters,
  // fields, indexes. Without one, fields are at 1292 and indexes at 1294.
  size_t counts = kCountsOffset;
  if (storesParameterCount(catalog)) {
    stored.parameterCount = row.Word(counts);
    counts += 2;
  }
  stored.fieldCount = row.Word(counts);
  stored.indexCount = row.Word(counts + 2);
  forEachSourceText(GetKind(),
                    [&](const SourceText& text) { stored.*text.member = row.Text(text.offset, text.room); });
  // The loop has also put the connect text from 580 into relativeFolder, so this has to come after
  // it.
  if (IsDirectorySource()) stored.relativeFolder.clear();
  const uint32_t logOnId = row.Long(kLogOnIdOffset);
  // Tested before the log-on is looked up, so that an id from an unreadable row is not used for a
  // search.
  if (auto e = row.Result()) return e;
  if (IsServerSource())
    if (auto e = readLogOnOfCatalog(catalog, logOnId, stored.logOn)) return e;
  return takeStored(stored);
}

ErrorCode DBTableSource::InitFromDescription(std::shared_ptr<const DictHostObject> description) {
  HostProperties host(*description);
  // The source keeps the id it was created with, as none is taken from the description.
  StoredSource stored{.id = GetID(),
                      .subType = host.Word("subType"),
                      .fieldCount = host.Word("fieldCount"),
                      .indexCount = host.Word("indexCount")};
  if (IsServerSource() && storesParameterCount(GetCatalog()))
    stored.parameterCount = host.Word("parameterCount");
  // The description does not say what kind of table it is, but only procedures have parameters.
  if (stored.parameterCount > 0) stored.tableType = TableKind::StoredProcedure;
  forEachSourceText(GetKind(),
                    [&](const SourceText& text) { stored.*text.member = host.Text(text.property); });
  if (IsDirectorySource()) stored.relativeFolder.clear();
  if (auto e = host.Result()) return e;
  // driverName holds a key until this call, so it must come before takeStored, which binds the
  // driver by its name.
  if (auto e = takeDriverOfDescription(GetCatalog().GetDescriptionProvider(), stored)) return e;
  if (auto e = takeStored(stored)) return e;
  SetDescriptionObject(std::move(description));
  return 0;
}

ErrorCode DBTableSource::LoadFieldsAndIndexes() {
  const bool isComplete = fields_.size() >= storedFieldCount_ && indexes_.size() >= storedIndexCount_ &&
                          parameters_.size() >= storedParameterCount_;
  if (!isComplete)
    if (auto e = loadMissingLists()) return e;
  // Each success counts as one use, also when the lists were already there, and is to be matched
  // by one ReleaseFieldsAndIndexes. A failure counts nothing.
  ++loadCount_;
  return 0;
}

// Fills only the lists that are short, from the host if the catalog has a description provider and
// else from the catalog's files. Either all of them succeed or each goes back to its former size.
ErrorCode DBTableSource::loadMissingLists() {
  const CWaitCursor waiting;
  const bool fromHost = GetCatalog().GetDescriptionProvider() != nullptr;
  if (!fromHost && !GetCatalog().OpenFieldFiles()) return QMSetError(error::dictionaryIntegrityError);
  auto load = [&]<class Part>(const PartList<Part>& list) -> ErrorCode {
    if (list.IsComplete()) return 0;
    return fromHost ? loadPartsFromHost(*this, list, description_.get()) : loadPartsFromCatalog(*this, list);
  };
  const size_t oldFields = fields_.size(), oldParameters = parameters_.size(), oldIndexes = indexes_.size();
  // Fields are loaded first because indexes look up their key fields among them. After a failure
  // the later lists are skipped, but control still reaches the closing of the files and the
  // undoing below.
  ErrorCode result = load(
      PartList<DBTableField>{fields_, storedFieldCount_, DictFile::TableFields, DictFile::Fields, "fields"});
  if (!result)
    result = load(PartList<DBTableParameter>{parameters_, storedParameterCount_, DictFile::TableParameters,
                                             DictFile::Parameters, "parameters"});
  if (!result)
    result = load(PartList<DBTableIndex>{indexes_, storedIndexCount_, DictFile::TableIndexes,
                                         DictFile::Indexes, "indexes"});
  if (!fromHost) GetCatalog().CloseFiles();
  if (result) {
    // Indexes go first, since they hold plain pointers to fields that are about to be destroyed.
    indexes_.resize(oldIndexes);
    parameters_.resize(oldParameters);
    fields_.resize(oldFields);
    return result;
  }

  // Only fields added by this call are widened. Those from tagged records do not pass here:
  // WriteRecords loads the lists before it stores them, so the lengths in the records are already
  // the wide ones.
  if (IsFileSource() && equalNames(driverName_, "XQBXBSE.DLL"))
    for (const auto& field : std::span(fields_).subspan(oldFields))
      widenOldReference(field->GetPhysFieldInfo());
  // A host may list fewer than it has announced. They are not to be fetched again.
  storedFieldCount_ = fields_.size();
  storedParameterCount_ = parameters_.size();
  storedIndexCount_ = indexes_.size();
  return 0;
}

}  // namespace vr

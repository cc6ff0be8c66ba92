// How a query lies in records (query/stored_query.h).
#include <algorithm>

#include "database/dictionary/catalog.h"
#include "database/dictionary/query/stored_query.h"
#include "database/dictionary/records.h"
#include "database/documents/info_lib_query.h"
#include "framework/base/path.h"
#include "framework/base/text.h"
#include "framework/compressed_records.h"
#include "platform/system/file.h"

namespace vr {
namespace {

// The first one means that there is no dictionary. The others are treated alike.
constexpr const char* kDictionaryKinds[] = {"00000000", "DEDIDOVI", "DIVIRUDA"};
constexpr uint16_t kDictionaryKind = 0x503B, kSortItem = 0x502F, kFilterItem = 0x5031, kFilterValue = 0x5032,
                   kSqlText = 0x5036, kLogOn = 0x500D, kFirstText = 0x503A, kSecondText = 0x503C,
                   kQueryName = 0x503D, kRelativePath = 0x503E, kDictionaryPath = 0x503F, kTable = 0x5023,
                   kHeadings = 0x5041, kColumns = 0x601E, kColumn = 0x601F, kColumnName = 0x6020;

// An optional kind may be absent in both directions: saving passes over a file that does not
// exist, and loading passes over a tag that is not next.
struct DataFileKind {
  uint16_t tag;
  const char* extension;
  bool isOptional = false;
};
// The order is that of the records in the stream. Loading looks for the first tag alone to tell
// whether there are rows at all, so the first kind must not be an optional one.
constexpr DataFileKind kDataFiles[] = {{0x5033, ".dbf"}, {0x5034, ".mdx"}, {0x5035, ".dbt", true}};
constexpr uint64_t kMostDataBytes = uint64_t(1) << 30;  // A forged query cannot fill the disk.

// Only peeks, so the record is still there for whoever reads it. At the end of the stream peekTag
// gives 0, which matches no tag used here, so a missing part is an answer and not a failure.
ErrorCode isNext(QMTLVFile& file, uint16_t tag, bool& isNext) {
  uint16_t next = 0;
  const ErrorCode result = peekTag(file, next);
  isNext = !result && next == tag;
  return result;
}

// A record that is missing leaves the text as it is.
ErrorCode readOptionalText(QMTLVFile& file, uint16_t tag, std::string& text) {
  bool isThere = false;
  if (auto e = isNext(file, tag, isThere)) return e;
  if (!isThere) return 0;
  RecordRun run(file, RecordRun::Read);
  run.Text(tag, text);
  return run.Result();
}

// An empty text leaves no record behind. It comes back empty only because readOptionalText leaves
// a fresh query's empty member alone.
ErrorCode writeOptionalText(QMTLVFile& file, uint16_t tag, std::string text) {
  if (text.empty()) return 0;
  RecordRun run(file, RecordRun::Write);
  run.Text(tag, text);
  return run.Result();
}

}  // namespace

// The numbers from the head record. The parts carry no end mark, so loading relies on these to
// know how many of each to read.
struct DictStoredQuery::Counts {
  uint16_t tables = 0, links = 0, sorts = 0, filters = 0, expressions = 0;
};

// One body serves both directions: a writing run takes the values from the variables, a reading
// run puts them there. The numbers of screens, queries and graphics are written as 0, and what is
// read for them is dropped.
void DictStoredQuery::transferHead(RecordRun& run, Counts& counts) {
  uint16_t screens = 0, queries = 0, graphics = 0;
  transferWithId(run, *this, kTag, counts.tables, screens, queries, graphics, counts.links, counts.sorts,
                 counts.filters, counts.expressions, queryOption);
  run.Text(dict_record::ViewName, name_);
  run.Text(dict_record::ViewHelp, helpText_);
  std::string kind = kDictionaryKinds[basedOn_];
  run.Text(kDictionaryKind, kind);
  // After reading, the text becomes a position again, whatever its case: "dedidovi" gives 1. An
  // unknown kind gives 0, so the query counts as having no dictionary. After writing, the search
  // finds the position it started from.
  const auto found =
      std::ranges::find_if(kDictionaryKinds, [&](const char* known) { return upperText(kind) == known; });
  basedOn_ = found == std::end(kDictionaryKinds) ? 0 : uint8_t(found - kDictionaryKinds);
}

void DictStoredQuery::transferSortItem(RecordRun& run, DictQuerySortItem& item) {
  run.Numbers(kSortItem, item.id, item.fieldId, item.direction, item.secondWord);
}

// When writing, the count is the size of the list, so no value is added. When reading into a new
// item, the list grows with the records: for a count of 3, i meets the sizes 0, 1 and 2 and adds
// one value each time. The first failure ends the loop, so a large count alone does not make a
// large list.
void DictStoredQuery::transferFilterItem(RecordRun& run, DictQueryFilterItem& item) {
  uint16_t count = uint16_t(item.values.size());
  run.Numbers(kFilterItem, item.id, item.fieldId, item.condition, item.firstOption, item.secondOption, count);
  for (uint16_t i = 0; i < count && !run.Result(); ++i) {
    if (i == item.values.size()) item.values.emplace_back();
    run.Text(kFilterValue, item.values[i]);
  }
}

// ---- The whole

ErrorCode DictStoredQuery::SaveToStream(QMTLVFile& file, bool withData) {
  const auto links = linksToSave();
  // The counts in the records have 16 bits, and 65536 items would be written as 0. The longest
  // list is therefore measured before the first record is written, and the casts below rely on it.
  size_t most =
      std::max({tables_.size(), links.size(), sortItems.size(), filterItems.size(), expressionFields.size()});
  for (const DictQueryFilterItem& item : filterItems) most = std::max(most, item.values.size());
  if (most > UINT16_MAX) return QMSetError(error::notSupported);

  RecordRun run(file, RecordRun::Write);
  Counts counts{uint16_t(tables_.size()), uint16_t(links.size()), uint16_t(sortItems.size()),
                uint16_t(filterItems.size()), uint16_t(expressionFields.size())};
  transferHead(run, counts);
  // The tables and links write to the file themselves and do not see a failure that the run holds,
  // so it is asked for before they start.
  if (auto e = run.Result()) return e;
  for (const auto& table : tables_)
    if (auto e = table->SaveToStream(file)) return e;
  for (DictStoredLink* link : links)
    if (auto e = link->SaveToStream(file)) return e;
  for (DictQuerySortItem& item : sortItems) transferSortItem(run, item);
  for (DictQueryFilterItem& item : filterItems) transferFilterItem(run, item);
  if (auto e = run.Result()) return e;
  for (const auto& field : expressionFields)
    if (auto e = field->SaveToStream(file)) return e;
  // Without the rows, the tag 0x5033 is missing, and a query loaded from these records has its use
  // of saved data switched off.
  if (withData)
    if (auto e = SaveDataFiles(file)) return e;
  if (auto e = SaveConnection(file)) return e;
  if (auto e = SaveDictionaryReference(file)) return e;
  if (result_)
    if (auto e = result_->SaveToStream(file)) return e;
  return writeOptionalText(file, kHeadings, columnHeadings_);
}

// Expects a new query, since the lists are appended to. The parts must be read in the order in
// which SaveToStream writes them. Behind the expressions each step first peeks for its own tag, so
// a stream that ends there still loads.
ErrorCode DictStoredQuery::LoadFromStream(QMTLVFile& file, bool& followsReference) {
  RecordRun run(file, RecordRun::Read);
  Counts counts;
  transferHead(run, counts);
  if (auto e = run.Result()) return e;
  if (auto e = loadTables(file, counts.tables)) return e;
  if (auto e = loadLinks(file, counts.links)) return e;
  if (auto e = loadQueryParts(file, counts)) return e;
  if (auto e = LoadDataFiles(file)) return e;
  if (auto e = LoadConnection(file)) return e;
  if (auto e = LoadDictionaryReference(file, followsReference)) return e;
  if (auto e = loadResultTable(file)) return e;
  if (auto e = skipExtensions(file, kViewExtensions, catalog_.GetVersion())) return e;
  return readOptionalText(file, kHeadings, columnHeadings_);
}

ErrorCode DictStoredQuery::loadQueryParts(QMTLVFile& file, const Counts& counts) {
  RecordRun run(file, RecordRun::Read);
  for (uint16_t i = 0; i < counts.sorts && !run.Result(); ++i)
    transferSortItem(run, sortItems.emplace_back());
  for (uint16_t i = 0; i < counts.filters && !run.Result(); ++i)
    transferFilterItem(run, filterItems.emplace_back());
  // The expressions read from the file directly, so a failure among the sort and filter items has
  // to end the loading here.
  if (auto e = run.Result()) return e;
  for (uint16_t i = 0; i < counts.expressions; ++i) {
    auto field = std::make_unique<DictExpressionField>(catalog_);
    if (auto e = field->LoadFromStream(file)) return e;
    expressionFields.push_back(std::move(field));
  }
  return 0;
}

ErrorCode DictStoredQuery::loadResultTable(QMTLVFile& file) {
  bool isThere = false;
  if (auto e = isNext(file, kTable, isThere)) return e;
  if (!isThere) return 0;
  auto table = std::make_unique<DictStoredTable>(catalog_, this, "Query", "", 1);
  if (auto e = table->LoadFromStream(file)) return e;
  // Set only once the table is read completely, so a failure leaves no half-filled result.
  result_ = std::move(table);
  return 0;
}

// ---- The rows of its last run

void DictStoredQuery::makeDataFolder() {
  dataFolder_ = std::make_unique<PrivateFolder>();
  // The slash binds before the plus, so the extension is added to the joined path: a folder named
  // "abc" gets "abc.dbf" inside it.
  dataFilePath_ = *dataFolder_ / QMSplitPath(dataFolder_->path).name + ".dbf";
}

// Changes nothing but the extension, so the files belong together through dataFilePath_, also when
// that path was set from outside.
std::string DictStoredQuery::dataFile(std::string_view extension) const {
  PathParts parts = QMSplitPath(dataFilePath_);
  parts.extension = extension;
  return QMMakePath(parts);
}

void DictStoredQuery::DeleteDataFiles() {
  if (!dataFilePath_.empty())
    for (const DataFileKind& kind : kDataFiles)
      static_cast<void>(guarded([&] {
        // Each file has its own guard, and its outcome is dropped: one that cannot be removed does
        // not keep the others from being tried.
        if (const std::string path = dataFile(kind.extension); fileExists(path)) removeFile(path);
      }));
  // Must come after the loop, because dataFile builds each path from this one.
  dataFilePath_.clear();
  dataFolder_.reset();
  if (query_) query_->SetAllRead(false);
}

ErrorCode DictStoredQuery::SaveDataFiles(QMTLVFile& file) {
  if (!usesSavedData_) return 0;
  // Saved rows are wanted but there is no file for them. This fails, so that no query is stored
  // that silently lacks its rows.
  if (dataFilePath_.empty()) return QMSetError(error::databaseFileNotFound);
  if (query_) {
    // The files hold only the rows that have been read so far. Asking for the last possible one reads them
    // all.
    bool found = false;
    if (!query_->IsAllRead())
      if (auto e = query_->ReadRecord(UINT32_MAX - 1, found)) return e;
    if (auto e = query_->Disconnect()) return e;
  }
  const auto save = [&]() -> ErrorCode {
    for (const DataFileKind& kind : kDataFiles) {
      const std::string path = dataFile(kind.extension);
      if (kind.isOptional && !fileExists(path)) continue;
      QMFile source;
      if (auto e = source.Open(path, CFile::modeRead | CFile::shareDenyNone)) return e;
      if (auto e = CompressToRecords(file, kind.tag, source)) return e;
    }
    return 0;
  };
  // The query is connected again even when saving failed, and the first of the two failures is the
  // one reported.
  FirstFailure failure;
  failure.Note(save());
  if (query_) failure.Note(query_->Reconnect());
  return failure.Raise();
}

ErrorCode DictStoredQuery::LoadDataFiles(QMTLVFile& file) {
  // Stays false until all files are unpacked, so neither a query without rows nor a failure
  // halfway leaves it claiming saved data.
  usesSavedData_ = false;
  bool isThere = false;
  if (auto e = isNext(file, kDataFiles[0].tag, isThere)) return e;
  if (!isThere) return 0;
  if (auto e = guarded([&] { makeDataFolder(); })) return e;
  uint64_t bytesLeft = kMostDataBytes;
  for (const DataFileKind& kind : kDataFiles) {
    if (auto e = isNext(file, kind.tag, isThere)) return e;
    if (!isThere && kind.isOptional) continue;
    QMFile target;
    uint64_t length = 0;
    if (auto e = target.Open(dataFile(kind.extension),
                             CFile::modeCreate | CFile::modeReadWrite | CFile::shareDenyWrite))
      return e;
    if (auto e = DecompressRecordsToFile(file, kind.tag, target, {.mostBytes = bytesLeft})) return e;
    if (auto e = target.GetLength(length)) return e;
    // The limit holds for the files together: a table of 600 MiB leaves 424 MiB of the 1 GiB for
    // the index and memo. The minimum keeps the unsigned difference from wrapping below zero.
    bytesLeft -= std::min(bytesLeft, length);
    if (auto e = target.Close()) return e;
  }
  usesSavedData_ = true;
  return 0;
}

// ---- The connection

// An SQL text that the library would build again is not stored. Where that cannot be told, the text is
// stored.
ErrorCode DictStoredQuery::SaveConnection(QMTLVFile& file) {
  std::string built;
  const std::vector<DictStoredField*> fields = ownFields();
  // A text that fails to build counts as not built, and so does one that differs in a single
  // character; both are stored. Parameters stay as names, so the comparison does not depend on
  // their values.
  const bool isBuilt = query_ && !sqlText_.empty() && !fields.empty() &&
                       !BuildSQLText(fields, DictParameters::Keep, built) && built == sqlText_;
  if (!isBuilt)
    if (auto e = writeOptionalText(file, kSqlText, sqlText_)) return e;
  if (connectInfo_) {
    DBServerLogOn logOn = connectInfo_->logOn;
    // The record keeps its fourth text, since loading reads four, but the password of the
    // connection never gets into it.
    std::string noPassword;
    RecordRun run(file, RecordRun::Write);
    run.Texts(kLogOn, {&logOn.serverName, &logOn.database, &logOn.userId, &noPassword});
    if (auto e = run.Result()) return e;
  }
  if (auto e = writeOptionalText(file, kFirstText, firstConnectionText_)) return e;
  if (auto e = writeOptionalText(file, kSecondText, secondConnectionText_)) return e;
  return writeOptionalText(file, kQueryName, name_);
}

ErrorCode DictStoredQuery::LoadConnection(QMTLVFile& file) {
  if (auto e = readOptionalText(file, kSqlText, sqlText_)) return e;
  bool isThere = false;
  if (auto e = isNext(file, kLogOn, isThere)) return e;
  if (isThere) {
    DictConnectInfo& own = connectInfo_.emplace();
    // The driver is not in the record, so it is filled in here.
    own.driverName = own.kQueryDriver;
    RecordRun run(file, RecordRun::Read);
    run.Texts(kLogOn, {&own.logOn.serverName, &own.logOn.database, &own.logOn.userId, &own.logOn.password});
    if (auto e = run.Result()) return e;
  }
  if (auto e = readOptionalText(file, kFirstText, firstConnectionText_)) return e;
  if (auto e = readOptionalText(file, kSecondText, secondConnectionText_)) return e;
  connectionChanged_ = !secondConnectionText_.empty();
  std::string name;  // It stands in the query's head too, and is passed over here.
  return readOptionalText(file, kQueryName, name);
}

// ---- The dictionary that it is based on

ErrorCode DictStoredQuery::SaveDictionaryReference(QMTLVFile& file) {
  if (!IsBasedOnDictionary()) return 0;
  DBFileLocation location = DBFileLocation::FromPath(dictionaryPath_);
  location.ComputeRelativeFolder(catalog_.GetBaseFolder());
  // An empty relative path is still written, because loading takes this record as the sign that
  // both paths follow.
  std::string relative = location.relativeFolder.empty() ? "" : location.relativeFolder + location.fileName;
  RecordRun run(file, RecordRun::Write);
  run.Text(kRelativePath, relative);
  run.Text(kDictionaryPath, dictionaryPath_);
  return run.Result();
}

// Only a dictionary is opened: a query file could lead to another one, and back.
ErrorCode DictStoredQuery::LoadDictionaryReference(QMTLVFile& file, bool& followsReference) {
  bool isThere = false;
  if (auto e = isNext(file, kRelativePath, isThere)) return e;
  if (!IsBasedOnDictionary() || !isThere) return 0;
  std::string relative, absolute;
  RecordRun run(file, RecordRun::Read);
  run.Text(kRelativePath, relative);
  run.Text(kDictionaryPath, absolute);
  if (auto e = run.Result()) return e;
  // Kept even when the dictionary is not looked for or not found, so that saving the query again
  // does not lose the reference.
  dictionaryPath_ = absolute;
  if (!followsReference) return 0;

  // The dictionary is sought from the query's own folder first, then where it was.
  DBFileLocation location = DBFileLocation::FromPath(relative);
  // The stored path is relative, so the folder taken from it is handed over as the relative one
  // before the base folder is applied.
  location.relativeFolder = location.folder;
  const std::string places[] = {
      relative.empty() ? "" : location.GetPathFromBase(catalog_.GetBaseFolder()).value_or(""), absolute};
  for (const std::string& path : places) {
    const bool isDictionary = hasFileExtension(path, "dc5") || hasFileExtension(path, "dct");
    std::shared_ptr<DictCatalog> dictionary;
    // Opening is only a test: the dictionary is released at the end of the turn and just its path
    // is kept. An empty place has no matching extension and is passed over.
    if (!isDictionary || DictCatalog::OpenFile(path, "", dictionary)) continue;
    dictionaryPath_ = QMFullPath(path);
    return 0;
  }
  // Not finding it is no failure. The query loads, and the caller learns from this flag that the
  // reference led nowhere.
  followsReference = false;
  return 0;
}

// ---- The columns of its rows

ErrorCode DictStoredQuery::SaveColumnDescriptions(QMTLVFile& file) {
  const SavedDataDescription* columns = GetColumnDescriptions();
  if (!columns) return 0;
  uint16_t count = uint16_t(columns->fields.size()), recordLength = columns->recordLength, reserved = 0;
  RecordRun run(file, RecordRun::Write);
  run.Numbers(kColumns, count, recordLength);
  for (uint16_t i = 0; i < count; ++i) {
    // A copy, because the run takes variables that it could also read into, while the descriptions
    // are const.
    SavedDataField column = columns->fields[i];
    uint16_t length = lengthInFile(column.type, column.length);
    run.Numbers(kColumn, column.type, i, column.offset, length, reserved, reserved);
    run.Text(kColumnName, column.name);
  }
  return run.Result();
}

ErrorCode DictStoredQuery::LoadColumnDescriptions(QMTLVFile& file) {
  bool isThere = false;
  if (auto e = isNext(file, kColumns, isThere)) return e;
  if (!isThere) return 0;
  SavedDataDescription columns;
  uint16_t count = 0;
  RecordRun run(file, RecordRun::Read);
  run.Numbers(kColumns, count, columns.recordLength);
  for (uint16_t i = 0; i < count && !run.Result(); ++i) {
    SavedDataField& column = columns.fields.emplace_back();
    // The column's number is read and dropped; the order of the records alone decides its
    // position.
    uint16_t number = 0, length = 0, reserved = 0;
    run.Numbers(kColumn, column.type, number, column.offset, length, reserved, reserved);
    run.Text(kColumnName, column.name);
    column.length = lengthFromFile(column.type, length);
    // A number is never longer than its type.
    if (IsNumericType(column.type)) column.length = std::min(column.length, FixedSizeOf(column.type));
  }
  if (auto e = run.Result()) return e;
  // Taken over only when every column has been read, so a failure leaves no partial list.
  storedColumns_ = std::move(columns);
  return 0;
}

}  // namespace vr

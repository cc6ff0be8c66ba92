// A driver that reads tables file by file. Each operation picks the entry of the driver's version, converts
// the blocks, and answers the engine's code; file_api.h says what the entries do.
#pragma once
#include <span>

#include "database/drivers/description_api.h"
#include "database/drivers/driver_dll.h"
#include "database/drivers/file_api.h"

namespace vr {

struct FileLogOn {
  std::string server, database, user, password;
  bool operator==(const FileLogOn&) const = default;
};

struct FileOpenOptions {
  bool withDefaultIndex = false;  // The index file that belongs to the table is opened too.
  FileLogOn logOn;
};

struct OpenedDataFile {
  DriverHandle handle = 0;
  bool recognized = false;  // Without it there is nothing to close.
  std::string name;         // The driver's name for the table, if it gave one.
};

struct SQLCompatibility {
  bool isSQL = false, canBuildQuery = false, canExecuteQuery = false;
};

struct LockingSupport {
  bool possible = false, preferred = false;
};

// One table of a query that an SQL-compatible file driver runs.
struct FileQueryTable {
  DriverHandle file = 0;
  const TableDescription* table = nullptr;
  const TableIndexes* indexes = nullptr;    // May be null.
  const RangeDescription* range = nullptr;  // May be null.
};

// A link of such a query. Its tables are positions in the query's list.
struct FileQueryLink {
  size_t from = 0, to = 0;
  std::vector<uint16_t> fromFields, toFields;
  uint16_t joinType = 0;
};

class PhysDbDriver : public DriverDLL {
 public:
  explicit PhysDbDriver(std::string_view name);

  ErrorCode Start() override { return InitPhysicalDatabase(); }
  ErrorCode End() override { return TermPhysicalDatabase(); }
  ErrorCode InitPhysicalDatabase();
  ErrorCode TermPhysicalDatabase();
  // Each thread that uses the driver calls the pair. A driver that is not thread-safe hears only of the first
  // and of the last.
  ErrorCode OpenSession();
  ErrorCode TermSession();
  ErrorCode FetchDatabaseName(std::string& name);

  // ---- A driver that is too old for a question answers no.
  ErrorCode CanRecognizeDataFile(bool& answer);
  ErrorCode CanFetchDataFileInfo(bool& answer);
  ErrorCode CanFetchDataFileIndexInfo(IndexInfoSupport& answer);
  ErrorCode CanBuildIndex(bool& answer);
  ErrorCode CanFetchNRecurringRecords(bool& answer);
  ErrorCode CanReadSortedOrder(bool& answer);
  ErrorCode CanReadRangeOfValues(bool& answer);
  ErrorCode CanUseRecordLocking(LockingSupport& answer);
  ErrorCode CanUseFileLocking(LockingSupport& answer);
  ErrorCode SQLCompatible(SQLCompatibility& answer);
  bool GetSQLCompatibleFlag();  // Whether it can execute a query; false when it cannot be asked.
  bool IsVersionAtLeast13() const { return GetVersion().reaches(3); }
  bool IsVersionAtLeast115() const { return GetVersion().reaches(15); }

  // ---- For a driver that is too old these succeed and give nothing.
  ErrorCode LogOnServer(const FileLogOn&, DriverHandle& server);
  ErrorCode LogOffServer(DriverHandle& server);
  ErrorCode ParseLogOnInfo(const std::string& connectText, FileLogOn&);
  ErrorCode RebuildConnectBuf(const FileLogOn&, std::string& connectText);  // Changes the given text.

  // ---- A file that the driver does not recognise is no failure.
  ErrorCode OpenDataFileIfRecognized(const std::string& path, const FileOpenOptions&, OpenedDataFile&);
  ErrorCode OpenDataAndIndexFileIfRecognized(const std::string& path, const std::string& indexPath,
                                             OpenedDataFile&);
  // Either description may be null.
  ErrorCode OpenDataFileAndIndexChoice(const std::string& path, const TableDescription*, const TableIndexes*,
                                       const FileLogOn&, DriverHandle& file);
  ErrorCode CloseDataFile(DriverHandle& file);  // The handle is 0 afterwards.

  // `given` is what the caller already knows of the table. A driver that hands out nothing leaves a
  // description without fields, or without indexes.
  ErrorCode FetchDataFileInfo(DriverHandle file, TableDescription&, const TableDescription* given = nullptr);
  // An index whose key names a field that the table lacks is error::fileIntegrityError.
  ErrorCode FetchDataFileIndexInfo(DriverHandle file, const TableDescription*, TableIndexes&);

  // `limitsRanges` learns whether the driver leaves out the records that lie outside the ranges.
  ErrorCode InitDataFileForReading(DriverHandle file, const TableDescription&, const TableIndexes*,
                                   std::span<const RangeDescription> ranges, bool* limitsRanges = nullptr);
  ErrorCode InitDataFileAndIndexForReading2(DriverHandle file, const TableDescription&, const TableIndexes&,
                                            LookupOptions);
  ErrorCode BuildAndExecSQLQuery(std::span<const FileQueryTable>, std::span<const FileQueryLink>,
                                 bool drivesRead);
  ErrorCode TermDataFileForReading(DriverHandle file);
  ErrorCode NRecurringRecordsToRead(DriverHandle file, uint32_t& count);

  // `gotRecord` is false after a failure. A driver before version 1.5 leaves `nulls` alone.
  ErrorCode ReadFlatRecord(DriverHandle file, const RecordBuffers&, bool& gotRecord);
  ErrorCode ReadNextRecurringRecord(DriverHandle file, const RecordBuffers&, bool& gotRecord,
                                    uint32_t& skipped);
  ErrorCode LookupMatchingRecurringRecord(DriverHandle file, const LookupKey&, const RecordBuffers&,
                                          bool& gotRecord);

  // The text, or for a blob the bytes, that a slot of the record refers to.
  ErrorCode FetchMemoField(const std::byte* slot, std::string& text);
  ErrorCode FetchPersistentMemoField(DriverHandle file, const std::byte* slot, FieldType,
                                     std::string& contents);

  ErrorCode UseRecordLocking(DriverHandle file);
  ErrorCode UseFileLocking(DriverHandle file);

 private:
  ErrorCode RefuseVersion() override;
  IndexLayout indexLayout() const { return IsVersionAtLeast13() ? IndexLayout::Current : IndexLayout::Old; }

  static EntryRule since(uint16_t minor) { return {.from = minor, .absent = 0}; }
  static EntryRule variant(uint16_t from, uint16_t upTo = 0xFFFF) { return {from, upTo, RequiredSilently}; }

#define VR_ENTRY(name, member, ...) DriverEntry<file_entry::name> member{*this, #name, __VA_ARGS__}
  VR_ENTRY(CanRecognizeDataFile, canRecognize_);
  VR_ENTRY(CanFetchDataFileInfo, canFetchInfo_);
  VR_ENTRY(CanFetchDataFileIndexInfo, canFetchIndexes_);
  VR_ENTRY(CanBuildIndex, canBuildIndex_);
  VR_ENTRY(CanFetchNRecurringRecords, canCount_);
  VR_ENTRY(SQLCompatible, sqlCompatible_, since(7));
  VR_ENTRY(CanReadSortedOrder, canSort_, since(1));
  VR_ENTRY(CanReadRangeOfValues, canReadRanges_, since(1));
  VR_ENTRY(CanUseRecordLocking, canLockRecords_);
  VR_ENTRY(CanUseFileLocking, canLockFiles_);
  VR_ENTRY(InitPhysicalDatabase, init_, {.startsOrEnds = true});
  VR_ENTRY(TermPhysicalDatabase, term_, {.startsOrEnds = true});
  VR_ENTRY(OpenSession, openSession_, since(9));
  VR_ENTRY(TermSession, termSession_, since(9));
  VR_ENTRY(LogOnServer, logOn_, since(10));
  VR_ENTRY(LogOffServer, logOff_, since(10));
  VR_ENTRY(ParseLogOnInfo, parseLogOn_, since(12));
  VR_ENTRY(RebuildConnectBuf, rebuildConnect_, since(12));
  VR_ENTRY(FetchDatabaseName, fetchName_);
  VR_ENTRY(FreeDatabaseName, freeName_);
  VR_ENTRY(OpenDataFileIfRecognized2, open_, variant(0, 1));
  VR_ENTRY(OpenDataFileIfRecognizedVer12, open12_, variant(2, 3));
  VR_ENTRY(OpenDataFileIfRecognizedVer14, open14_, variant(4, 7));
  VR_ENTRY(OpenDataFileIfRecognizedVer18, open18_, variant(8, 9));
  VR_ENTRY(OpenDataFileIfRecognizedVer110, open110_, variant(10, 12));
  VR_ENTRY(OpenDataFileIfRecognizedVer113, open113_, variant(13));
  VR_ENTRY(OpenDataAndIndexFileIfRecognized, openWithIndex_, variant(0, 3));
  VR_ENTRY(OpenDataAndIndexFileIfRecogVer14, openWithIndex14_, variant(4, 9));
  VR_ENTRY(OpenDataAndIndexFileIfRecogV110, openWithIndex110_, variant(10, 12));
  VR_ENTRY(OpenDataAndIndexFileIfRecogV113, openWithIndex113_, variant(13));
  VR_ENTRY(OpenDataFileAndIndexChoice, openChoice_, variant(0, 7));
  VR_ENTRY(OpenDataFileAndIndexChoiceVer18, openChoice18_, variant(8, 9));
  VR_ENTRY(OpenDataFileAndIndexChoiceVer110, openChoice110_, variant(10, 12));
  VR_ENTRY(OpenDataFileAndIndexChoiceVer113, openChoice113_, variant(13));
  VR_ENTRY(CloseDataFile, close_);
  VR_ENTRY(FetchDataFileInfo, fetchInfo_);
  VR_ENTRY(FreeDataFileInfo, freeInfo_);
  VR_ENTRY(FetchDataFileIndexInfo, fetchIndexes_);
  VR_ENTRY(FreeDataFileIndexInfo, freeIndexes_);
  VR_ENTRY(BuildAndExecSQLQuery, query_, {.from = 7});
  VR_ENTRY(InitDataFileForReading, initRead_, variant(0, 0));
  VR_ENTRY(InitDataFileForReadingVer11, initRead11_, variant(1, 6));
  VR_ENTRY(InitDataFileForReadingVer17, initRead17_, variant(7));
  VR_ENTRY(InitDataFileAndIndexForReading2, initLookup2_, {.upTo = 14, .need = Optional});
  VR_ENTRY(InitDataFileAndIndexForReading, initLookup_, {.upTo = 14, .onlyIf = [this] {
                                                           return !initLookup2_;
                                                         }});
  VR_ENTRY(InitDataFileAndIndexForReadV115, initLookup115_, {.from = 15});
  VR_ENTRY(TermDataFileForReading, termRead_);
  VR_ENTRY(NRecurringRecordsToRead, count_);
  VR_ENTRY(ReadFlatRecord, readFlat_, variant(0, 4));
  VR_ENTRY(ReadFlatRecordVer15, readFlat15_, variant(5));
  VR_ENTRY(ReadNextRecurringRecord, readNext_, variant(0, 4));
  VR_ENTRY(ReadNextRecurringRecordVer15, readNext15_, variant(5));
  VR_ENTRY(LookupMatchingRecurringRecord, lookUp_, variant(0, 4));
  VR_ENTRY(LookupMatchingRecurringRecVer15, lookUp15_, variant(5));
  VR_ENTRY(FetchMemoField, fetchMemo_);
  VR_ENTRY(FreeMemoField, freeMemo_);
  VR_ENTRY(FetchPersistentMemoField, fetchPersistentMemo_, {.from = 1});
  VR_ENTRY(FreePersistentMemoField, freePersistentMemo_, {.from = 1});
  VR_ENTRY(UseRecordLocking, lockRecords_);
  VR_ENTRY(UseFileLocking, lockFiles_);
#undef VR_ENTRY

  uint32_t sessionCount_ = 0;  // Only the thread that enters the library changes it.
};

}  // namespace vr

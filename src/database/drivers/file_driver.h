// A driver that reads tables file by file. Each operation picks the entry of the driver's version, converts
// the blocks, and answers the engine's code; file_api.h says what the entries do.
#pragma once
#include <span>

#include "database/drivers/description_api.h"
#include "database/drivers/driver_dll.h"
#include "database/drivers/file_api.h"

namespace vr {

struct SQLQueryLink;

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
  const LookupOptions* lookup = nullptr;    // Null unless the table is looked up.
  const RangeDescription* range = nullptr;  // May be null.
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
  IndexLayout GetIndexLayout() const {
    return IsVersionAtLeast13() ? IndexLayout::Current : IndexLayout::Old;
  }

  // ---- For a driver that is too old these succeed and give nothing. A log-on text that does not fit its
  // block answers error::sessionNotOpened.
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

  // `limitsRanges` learns whether the driver leaves out all records that lie outside the ranges.
  ErrorCode InitDataFileForReading(DriverHandle file, const TableDescription&, const TableIndexes*,
                                   std::span<const RangeDescription> ranges, bool* limitsRanges = nullptr);
  ErrorCode InitDataFileAndIndexForReading2(DriverHandle file, const TableDescription&, const TableIndexes&,
                                            LookupOptions);
  ErrorCode BuildAndExecSQLQuery(std::span<const FileQueryTable>, std::span<const SQLQueryLink>,
                                 bool drivesRead);
  ErrorCode KeepForLater(DriverHandle file);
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
  static EntryRule since(uint16_t minor) { return {.from = minor, .absent = 0}; }
  static EntryRule variant(uint16_t from, uint16_t upTo = 0xFFFF) { return {from, upTo, RequiredSilently}; }

  VR_BIND(file_entry, CanRecognizeDataFile, canRecognize_);
  VR_BIND(file_entry, CanFetchDataFileInfo, canFetchInfo_);
  VR_BIND(file_entry, CanFetchDataFileIndexInfo, canFetchIndexes_);
  VR_BIND(file_entry, CanBuildIndex, canBuildIndex_);
  VR_BIND(file_entry, CanFetchNRecurringRecords, canCount_);
  VR_BIND(file_entry, SQLCompatible, sqlCompatible_, since(7));
  VR_BIND(file_entry, CanReadSortedOrder, canSort_, since(1));
  VR_BIND(file_entry, CanReadRangeOfValues, canReadRanges_, since(1));
  VR_BIND(file_entry, CanUseRecordLocking, canLockRecords_);
  VR_BIND(file_entry, CanUseFileLocking, canLockFiles_);
  VR_BIND(file_entry, InitPhysicalDatabase, init_, {.startsOrEnds = true});
  VR_BIND(file_entry, TermPhysicalDatabase, term_, {.startsOrEnds = true});
  VR_BIND(file_entry, OpenSession, openSession_, since(9));
  VR_BIND(file_entry, TermSession, termSession_, since(9));
  VR_BIND(file_entry, LogOnServer, logOn_, since(10));
  VR_BIND(file_entry, LogOffServer, logOff_, since(10));
  VR_BIND(file_entry, ParseLogOnInfo, parseLogOn_, since(12));
  VR_BIND(file_entry, RebuildConnectBuf, rebuildConnect_, since(12));
  VR_BIND(file_entry, FetchDatabaseName, fetchName_);
  VR_BIND(file_entry, FreeDatabaseName, freeName_);
  VR_BIND(file_entry, OpenDataFileIfRecognized2, open_, variant(0, 1));
  VR_BIND(file_entry, OpenDataFileIfRecognizedVer12, open12_, variant(2, 3));
  VR_BIND(file_entry, OpenDataFileIfRecognizedVer14, open14_, variant(4, 7));
  VR_BIND(file_entry, OpenDataFileIfRecognizedVer18, open18_, variant(8, 9));
  VR_BIND(file_entry, OpenDataFileIfRecognizedVer110, open110_, variant(10, 12));
  VR_BIND(file_entry, OpenDataFileIfRecognizedVer113, open113_, variant(13));
  VR_BIND(file_entry, OpenDataAndIndexFileIfRecognized, openWithIndex_, variant(0, 3));
  VR_BIND(file_entry, OpenDataAndIndexFileIfRecogVer14, openWithIndex14_, variant(4, 9));
  VR_BIND(file_entry, OpenDataAndIndexFileIfRecogV110, openWithIndex110_, variant(10, 12));
  VR_BIND(file_entry, OpenDataAndIndexFileIfRecogV113, openWithIndex113_, variant(13));
  VR_BIND(file_entry, OpenDataFileAndIndexChoice, openChoice_, variant(0, 7));
  VR_BIND(file_entry, OpenDataFileAndIndexChoiceVer18, openChoice18_, variant(8, 9));
  VR_BIND(file_entry, OpenDataFileAndIndexChoiceVer110, openChoice110_, variant(10, 12));
  VR_BIND(file_entry, OpenDataFileAndIndexChoiceVer113, openChoice113_, variant(13));
  VR_BIND(file_entry, CloseDataFile, close_);
  VR_BIND(file_entry, FetchDataFileInfo, fetchInfo_);
  VR_BIND(file_entry, FreeDataFileInfo, freeInfo_);
  VR_BIND(file_entry, FetchDataFileIndexInfo, fetchIndexes_);
  VR_BIND(file_entry, FreeDataFileIndexInfo, freeIndexes_);
  VR_BIND(file_entry, BuildAndExecSQLQuery, query_, {.from = 7});
  VR_BIND(file_entry, InitDataFileForReading, initRead_, variant(0, 0));
  VR_BIND(file_entry, InitDataFileForReadingVer11, initRead11_, variant(1, 6));
  VR_BIND(file_entry, InitDataFileForReadingVer17, initRead17_, variant(7));
  VR_BIND(file_entry, InitDataFileAndIndexForReading2, initLookup2_, {.upTo = 14, .need = Optional});
  VR_BIND(file_entry, InitDataFileAndIndexForReading, initLookup_, {.upTo = 14, .onlyIf = [this] {
                                                                      return !initLookup2_;
                                                                    }});
  VR_BIND(file_entry, InitDataFileAndIndexForReadV115, initLookup115_, {.from = 15});
  VR_BIND(file_entry, KeepForLater, keep_, {.need = Optional, .absent = 0});
  VR_BIND(file_entry, TermDataFileForReading, termRead_);
  VR_BIND(file_entry, NRecurringRecordsToRead, count_);
  VR_BIND(file_entry, ReadFlatRecord, readFlat_, variant(0, 4));
  VR_BIND(file_entry, ReadFlatRecordVer15, readFlat15_, variant(5));
  VR_BIND(file_entry, ReadNextRecurringRecord, readNext_, variant(0, 4));
  VR_BIND(file_entry, ReadNextRecurringRecordVer15, readNext15_, variant(5));
  VR_BIND(file_entry, LookupMatchingRecurringRecord, lookUp_, variant(0, 4));
  VR_BIND(file_entry, LookupMatchingRecurringRecVer15, lookUp15_, variant(5));
  VR_BIND(file_entry, FetchMemoField, fetchMemo_);
  VR_BIND(file_entry, FreeMemoField, freeMemo_);
  VR_BIND(file_entry, FetchPersistentMemoField, fetchPersistentMemo_, {.from = 1});
  VR_BIND(file_entry, FreePersistentMemoField, freePersistentMemo_, {.from = 1});
  VR_BIND(file_entry, UseRecordLocking, lockRecords_);
  VR_BIND(file_entry, UseFileLocking, lockFiles_);

  uint32_t sessionCount_ = 0;  // Only the thread that enters the library changes it.
};

}  // namespace vr

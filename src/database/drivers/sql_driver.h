// A driver that reaches a server, whose name begins with "XQS". Each operation picks the entry of the
// driver's version, converts the blocks, gives back what the driver handed out, and answers the engine's
// code; sql_api.h says what the entries do. An optional entry that the driver lacks answers
// error::notImplemented.
//
// In thread-safe mode, a driver that is not thread-safe may still allow single connections on any thread. It
// is asked before each call that names a session or a table.
#pragma once
#include <span>

#include "database/drivers/file_driver.h"
#include "database/drivers/sql_params.h"
#include "database/drivers/sql_query.h"

namespace vr {

struct DBScalarFunction;

// The connect buffer of a session, which tables share.
struct DBGlobalBuffer {
  uint32_t kind = 0;
  std::string bytes;         // A connect text is followed by two zeros.
  bool compareText = false;  // Only a log-on with the same bytes may share the session.

  static DBGlobalBuffer OfText(std::string_view text) { return {.bytes = std::string(text) + '\0' + '\0'}; }
  std::string_view Text() const { return bytes.c_str(); }
  bool operator==(const DBGlobalBuffer&) const = default;
};

// What a driver keeps with a table from one open to the next.
struct DBTablePrivateData {
  uint32_t kind = 0;
  std::string bytes;
  bool operator==(const DBTablePrivateData&) const = default;
};

struct SQLLogOnRequest {
  std::string password;
  bool noPrompt = false;
  std::optional<bool> mayPrompt;  // For a driver that takes options. Without it, the opposite of noPrompt.
  uint16_t callerValue = 0;
};

struct SQLTableName {
  std::string location, description;
  TableKind kind = TableKind::Recurring;
  bool operator==(const SQLTableName&) const = default;
};

struct SQLJoinChoice {
  SQLJoinType type = SQLJoinType::Equal;
  std::string text;
  bool operator==(const SQLJoinChoice&) const = default;
};

struct SQLForeignKey {
  std::string fromTable, toTable;
  std::vector<std::string> fromFields, toFields;
  bool operator==(const SQLForeignKey&) const = default;
};

struct SQLTableToOpen {
  std::string location;
  std::string name;  // The table's own name as it was stored; it may be empty.
  TableKind kind = TableKind::Recurring;
  DBTablePrivateData* privateData = nullptr;  // May be null. A successful open brings it up to date.
};

struct SQLTableComment {
  std::string text;
  bool flag = false;
};

struct SQLExpressionTable {
  std::string location, alias;
};

class PhysSQLDriver : public DriverDLL {
 public:
  explicit PhysSQLDriver(std::string_view name);

  ErrorCode Start() override { return SQLInitPhysicalDatabase(); }
  ErrorCode End() override { return SQLTermPhysicalDatabase(); }
  ErrorCode SQLInitPhysicalDatabase();
  ErrorCode SQLTermPhysicalDatabase();

  // ---- What the driver can do

  bool IsVersionAtLeast117() const { return GetVersion().reaches(17); }
  bool IsSortedOrderReadable();  // These two are false below 1.17, and when the driver cannot be asked.
  bool IsRangeOfValuesReadable();
  int GetDataFileInfoLevel() const;  // 1 to 4: which entries describe tables and their parameters.
  bool HasTableLinkPathInfo() const { return getLinkPaths_ && freeLinkPaths_; }

  ErrorCode SQLServerCompatible(SQLCompatibility& answer);
  ErrorCode SQLCanReadSortedOrder(bool& answer);
  ErrorCode SQLCanReadRangeOfValues(bool& answer);
  ErrorCode SQLCanRecognizeDataFile(bool& answer);
  ErrorCode SQLCanFetchDataFileInfo(bool& answer);
  ErrorCode SQLCanFetchDataFileIndexInfo(IndexInfoSupport& answer);
  ErrorCode SQLCanBuildIndex(bool& answer);
  ErrorCode SQLCanFetchNRecurringRecords(bool& answer);
  ErrorCode SQLCanUseRecordLocking(LockingSupport& answer);
  ErrorCode SQLCanUseFileLocking(LockingSupport& answer);
  ErrorCode SQLLogOnPromptOptions(bool& logOnAsksForServer);
  ErrorCode SQLCanDoServerSideProcess(bool& answer);
  ErrorCode SQLCanProcessSelection(bool& answer);
  ErrorCode SQLCanProcessSorting(bool& answer);
  // The log-on block may be null, and the session 0.
  ErrorCode SQLGetCapability(const SQLServerLogOnBlock*, SQLSession, SQLCapability, SQLAnswer&);
  // The same, but where the driver has no such entry its older entries answer. What they cannot tell is
  // error::sqlFeatureNotSupported.
  ErrorCode GetServerCapability(const SQLServerLogOnBlock*, SQLSession, SQLCapability, SQLAnswer&);

  // The server types that the driver offers, or with a server name the type of that server.
  ErrorCode SQLFetchDatabaseName(const std::string& server, std::vector<std::string>& names);
  // For a driver below 1.2 the engine answers the four joins that all of them knew.
  ErrorCode SQLFetchJoinOptionInfo(std::vector<SQLJoinChoice>&);
  ErrorCode SQLFetchDatabasebitmap(const std::string& serverType, void*& bitmap);
  ErrorCode SQLFreeDatabasebitmap(void* bitmap);

  // ---- Sessions. A log-on may change the block's texts, and the password when it prompts.

  // Logs on through the newest entry that the driver has. `connect` brings the connect buffer; when it is
  // empty, it receives one that the driver makes. Also: PhysSQLOpenDriver.
  ErrorCode LogOn(SQLServerLogOnBlock&, SQLLogOnRequest&, DBGlobalBuffer& connect, SQLSession&);
  ErrorCode SQLLogOnSQLServerWithExtendableOptions(SQLServerLogOnBlock&, SQLLogOnRequest&,
                                                   DBGlobalBuffer& connect, SQLSession&);
  ErrorCode SQLLogOnSQLServer(SQLServerLogOnBlock&, SQLLogOnRequest&, SQLSession&);
  ErrorCode SQLLogOnSQLServerWithPrivateInfo(SQLServerLogOnBlock&, void* privateInfo, SQLSession&);
  ErrorCode SQLLogOffSQLServer(SQLSession);
  ErrorCode SQLFetchConnectInfo(SQLSession, SQLConnectInfo&);

  ErrorCode SQLChooseSQLTable(SQLSession, SQLServerLogOnBlock&, std::string& location);
  // The tables that the user's fetch options ask for. The second adds descriptions if the driver has them.
  ErrorCode SQLFetchTableNameList(SQLSession, SQLServerLogOnBlock&, std::vector<SQLTableName>&);
  ErrorCode SQLFetchTableNameListWithDescriptions(SQLSession, SQLServerLogOnBlock&,
                                                  std::vector<SQLTableName>&);
  // The foreign keys between two locations. An answer that is marked as failed is error::notSupported.
  ErrorCode SQLGetTableLinkPathInfo(SQLSession, const std::string& from, const std::string& to,
                                    std::vector<SQLForeignKey>&);

  // The character that opens a quoted name, then the one that closes it.
  ErrorCode SQLGetQuoteCharInfoFromServer(SQLSession, std::string& characters);
  ErrorCode SQLGetFunctionInfoFromServer(SQLSession, std::vector<DBScalarFunction>&, bool flag = false);
  ErrorCode SQLParseSQLExpressionOnServer(SQLSession, const std::string& text,
                                          std::span<const SQLExpressionTable>, FieldType&, uint16_t& length);

  // ---- Tables. One that the driver does not recognise is no failure.

  ErrorCode SQLOpenDataFileIfRecognized(SQLSession, SQLServerLogOnBlock&, const SQLTableToOpen&,
                                        OpenedDataFile&);
  ErrorCode SQLOpenDataAndIndexFileIfRecog(SQLSession, SQLServerLogOnBlock&, const std::string& location,
                                           const std::string& index, OpenedDataFile&);
  // Either description may be null.
  ErrorCode SQLOpenDataFileAndIndexChoice(SQLSession, SQLServerLogOnBlock&, const std::string& location,
                                          const TableDescription*, const TableIndexes*, SQLDataFile&);
  ErrorCode SQLCloseDataFile(SQLSession, SQLDataFile&);  // The handle is 0 afterwards.
  ErrorCode SQLUseRecordLocking(SQLDataFile);
  ErrorCode SQLUseFileLocking(SQLDataFile);

  // Describes a table through the entry of the driver's level; a stored procedure with these parameters.
  // `given` is what the caller already knows. A driver that hands out nothing leaves a table without fields.
  ErrorCode SQLFetchDataFileInfo(SQLDataFile, TableDescription&, const DBParamList* = nullptr,
                                 const TableDescription* given = nullptr);
  // Fetches the parameters of a stored procedure, and as much of its description as the driver knows without
  // their values. Any other table has no list, and may be left without fields.
  ErrorCode FetchDataFileInfoWithParams(SQLDataFile, TableDescription&, std::optional<DBParamList>&,
                                        const TableDescription* given = nullptr);
  ErrorCode SQLFetchDataFileExtendedInfo(SQLDataFile, SQLTableComment&);
  // An index whose key names a field that the table lacks is error::fileIntegrityError.
  ErrorCode SQLFetchDataFileIndexInfo(SQLDataFile, const TableDescription*, TableIndexes&);
  // The parameters of a stored procedure at levels 1 and 2. For another kind of table nothing happens.
  ErrorCode SQLFetchTableParamInfo(SQLDataFile, TableKind, std::optional<DBParamList>&);
  // The driver asks the user for the values. After a failure or a cancel the list is as it was.
  ErrorCode SQLPromptForTableParams(DBParamList&);

  // ---- Queries

  // Builds the query and executes it. While the server is at work it asks the driver again, until `progress`
  // says that the user stops it: error::userCancelled. Without one, such a driver is error::notSupported.
  ErrorCode BuildAndExecute(const SQLQueryArguments&, SQLGeneratedParts&, SQLQueryProgress* = nullptr);
  // One such call, which may answer error::queryStillExecuting. A link to a table that is not in the query is
  // error::notSupported.
  ErrorCode SQLBuildAndExecSQLQuery(const SQLQueryArguments&, SQLGeneratedParts&, SQLQueryOptions = {});
  ErrorCode SQLCancelExecution(const SQLQueryArguments&);

  // ---- Records. `gotRecord` is false after a failure. The status may be null; where it is given, it decides
  // whether a failure of SQLReadNextRecurringRecord is shown.

  ErrorCode SQLReadFlatRecord(SQLSession, SQLDataFile, const RecordBuffers&, bool& gotRecord,
                              const SQLReadStatus* = nullptr, std::span<const SQLWantedField> = {});
  ErrorCode SQLReadNextRecurringRecord(SQLSession, SQLDataFile, const RecordBuffers&, bool& gotRecord,
                                       uint32_t& skipped, const SQLReadStatus* = nullptr,
                                       std::span<const SQLWantedField> = {});
  ErrorCode SQLLookupMatchingRecurringRecord(SQLSession, SQLDataFile, const LookupKey&, const RecordBuffers&,
                                             bool& gotRecord);
  ErrorCode SQLResetRecurringRecord(SQLSession, SQLDataFile);
  ErrorCode SQLNRecurringRecordsToRead(SQLDataFile, uint32_t& count);
  ErrorCode SQLTermDataFileForReading(SQLDataFile);

  // The text, or for a blob the bytes, that a slot of the record refers to.
  ErrorCode SQLFetchMemoField(const std::byte* slot, std::string& text);
  ErrorCode SQLFetchPersistentMemoField(SQLDataFile, const std::byte* slot, FieldType, std::string& contents);

 protected:
  // Fills the open options that the block points to from the database options.
  virtual void ApplyDatabaseOptions(SQLServerLogOnBlock&) const;
  // How a call for this session, or for this table, is made.
  CallOptions ForSession(SQLSession session) const {
    return {.onCallingThread = QueryThreadSafeMode(session, 0)};
  }
  CallOptions ForFile(SQLDataFile file) const { return {.onCallingThread = QueryThreadSafeMode(0, file)}; }

 private:
  class LentLogOn;
  class LentQuery;

  // Whether a call that would go to the server thread may stay on this one.
  bool QueryThreadSafeMode(SQLSession, SQLDataFile) const;
  // Runs the steps on this thread if the options allow that, and otherwise where the library may be entered.
  ErrorCode runWith(const CallOptions&, const std::function<ErrorCode()>& steps);
  ErrorCode logOnBy(SQLServerLogOnBlock&, SQLSession&,
                    const std::function<ErrorCode(const CallOptions&)>& entry);
  ErrorCode takePrivateData(SQLTablePrivateInfo&, const void* lent, DBTablePrivateData&);
  ErrorCode fetchDescription(TableDescription&, const TableDescription* given,
                             const std::function<ErrorCode(DriverFlag given, DataFileInfo**)>& entry);
  ErrorCode callQueryEntry(LentQuery&, SQLServerLogOnBlock*, DriverCode&, DriverMessage);
  ErrorCode takeGeneratedParts(LentQuery&, SQLGeneratedParts&);

  static EntryRule extra() { return {.need = Optional, .absent = error::notImplemented}; }
  static EntryRule alternative() { return {.need = Optional}; }
  // A free entry is required when the entry whose blocks it frees is there.
  static EntryRule partnerOf(const DriverFunction& fetch, ErrorCode absent = error::notSupported) {
    return {.absent = absent, .onlyIf = [&fetch] {
              return bool(fetch);
            }};
  }
  // The older entry is looked up only when the newer one is missing.
  static EntryRule insteadOf(const DriverFunction& newer, EntryRule rule = {}) {
    rule.onlyIf = [&newer] {
      return !newer;
    };
    return rule;
  }
  // One of the two must be there.
  static EntryRule besides(const DriverFunction& other, EntryRule rule) {
    rule.optionalIf = [&other] {
      return bool(other);
    };
    return rule;
  }
  // It is looked up only while no entry of a higher level has been found.
  EntryRule atLevel1(EntryRule rule) const {
    rule.onlyIf = [this] {
      return GetDataFileInfoLevel() == 1;
    };
    return rule;
  }

#define VR_ENTRY(name, member, ...) DriverEntry<sql_entry::name> member{*this, #name, __VA_ARGS__}
  VR_ENTRY(SQLServerCompatible, serverCompatible_);
  VR_ENTRY(SQLGetCapability, getCapability_, extra());
  VR_ENTRY(SQLCanReadSortedOrder, canSort_);
  VR_ENTRY(SQLCanReadRangeOfValues, canReadRanges_);
  VR_ENTRY(SQLCanRecognizeDataFile, canRecognize_);
  VR_ENTRY(SQLCanFetchDataFileInfo, canFetchInfo_);
  VR_ENTRY(SQLCanFetchDataFileIndexInfo, canFetchIndexes_);
  VR_ENTRY(SQLCanBuildIndex, canBuildIndex_);
  VR_ENTRY(SQLCanFetchNRecurringRecords, canCount_);
  VR_ENTRY(SQLCanUseRecordLocking, canLockRecords_);
  VR_ENTRY(SQLCanUseFileLocking, canLockFiles_);

  VR_ENTRY(SQLInitPhysicalDatabase2, init2_, {.need = Optional, .startsOrEnds = true});
  VR_ENTRY(SQLInitPhysicalDatabase, init_,
           insteadOf(init2_, {.absent = error::notImplemented, .startsOrEnds = true}));
  VR_ENTRY(SQLTermPhysicalDatabase, term_, {.absent = error::notImplemented, .startsOrEnds = true});

  VR_ENTRY(SQLLogOnPromptOptions, promptOptions_, extra());
  VR_ENTRY(SQLCanDoServerSideProcess, canGroup_, extra());
  VR_ENTRY(SQLCanProcessSelection, canSelect_, extra());
  VR_ENTRY(SQLCanProcessSorting, canProcessSorting_, extra());
  VR_ENTRY(SQLGetQuoteCharInfoFromServer, getQuotes_, extra());
  VR_ENTRY(SQLParseSQLExpressionOnServer, parseExpression_, extra());
  VR_ENTRY(SQLFreeQuoteCharInfoFromServer, freeQuotes_, extra());
  VR_ENTRY(SQLGetFunctionInfoFromServer, getFunctions_, extra());
  VR_ENTRY(SQLFreeFunctionInfoFromServer, freeFunctions_, extra());
  VR_ENTRY(SQLCancelExecution, cancel_, extra());

  VR_ENTRY(SQLLogOnSQLServer, logOn_, {.upTo = 5});
  VR_ENTRY(SQLLogOnSQLServerWithExtendableOptions, logOnWithOptions_,
           {.from = 6, .need = Optional, .absent = error::notImplemented});
  VR_ENTRY(SQLLogOnSQLServerVer16, logOn16_, insteadOf(logOnWithOptions_, {.from = 6}));
  VR_ENTRY(SQLLogOnSQLServerWithPrivateInfo, logOnWithPrivateInfo_, {.from = 1});
  VR_ENTRY(SQLFetchJoinOptionInfo, fetchJoins_, {.from = 2});
  VR_ENTRY(SQLFreeJoinOptionInfo, freeJoins_, {.from = 2});
  VR_ENTRY(SQLLogOffSQLServer, logOff_);
  VR_ENTRY(SQLChooseSQLTable, chooseTable_);

  VR_ENTRY(SQLFetchTableNameListWithDescriptions, listDescribed_, extra());
  VR_ENTRY(SQLFreeTableNameListWithDescriptions, freeDescribed_,
           partnerOf(listDescribed_, error::notImplemented));
  VR_ENTRY(SQLFetchTableNameList, list_, besides(listDescribed_, {.upTo = 8}));
  VR_ENTRY(SQLFetchTableNameListVer19, list19_, besides(listDescribed_, {.from = 9}));
  VR_ENTRY(SQLFreeTableNameList, freeList_, {.onlyIf = [this] {
             return list_ || list19_;
           }});
  VR_ENTRY(SQLFetchDatabaseName, fetchName_, {.upTo = 6});
  VR_ENTRY(SQLFreeDatabaseName, freeName_, {.upTo = 6});
  VR_ENTRY(SQLFetchDatabaseNameVer17, fetchNames_, {.from = 7});
  VR_ENTRY(SQLFreeDatabaseNameVer17, freeNames_, {.from = 7});

  VR_ENTRY(SQLOpenDataFileIfRecognized, open_, {.upTo = 8, .need = RequiredSilently});
  VR_ENTRY(SQLOpenDataFileIfRecognizedVer19, open19_, {.from = 9, .need = RequiredSilently});
  VR_ENTRY(SQLOpenDataAndIndexFileIfRecog, openWithIndex_, {.need = RequiredSilently});
  VR_ENTRY(SQLOpenDataFileAndIndexChoice, openChoice_);
  VR_ENTRY(SQLCloseDataFile, close_);

  VR_ENTRY(SQLFetchDataFileInfoVer70Ex, fetchInfo4_, alternative());
  VR_ENTRY(SQLFetchStdProcParamInfoEx, fetchParams4_, partnerOf(fetchInfo4_));
  VR_ENTRY(SQLFreeStdProcParamInfoEx, freeParams4_, partnerOf(fetchInfo4_));
  VR_ENTRY(SQLBuildAndExecSQLQueryVer70Ex, query4_, partnerOf(fetchInfo4_));
  VR_ENTRY(SQLFetchDataFileInfoVer70, fetchInfo3_, insteadOf(fetchInfo4_, alternative()));
  VR_ENTRY(SQLFetchStdProcParamInfo, fetchParams3_, partnerOf(fetchInfo3_));
  VR_ENTRY(SQLFreeStdProcParamInfo, freeParams3_, partnerOf(fetchInfo3_));
  VR_ENTRY(SQLBuildAndExecSQLQueryVer70, query3_, partnerOf(fetchInfo3_));
  VR_ENTRY(SQLFetchDataFileInfoVer2, fetchInfo2_, atLevel1(alternative()));
  VR_ENTRY(SQLFetchDataFileInfo, fetchInfo1_, atLevel1({}));
  VR_ENTRY(SQLFreeDataFileInfo, freeInfo_);
  VR_ENTRY(SQLFetchDataFileExtendedInfo, fetchExtended_, extra());
  VR_ENTRY(SQLFreeDataFileExtendedInfo, freeExtended_, partnerOf(fetchExtended_, error::notImplemented));
  VR_ENTRY(SQLFetchDataFileIndexInfo, fetchIndexes_);
  VR_ENTRY(SQLFreeDataFileIndexInfo, freeIndexes_);

  VR_ENTRY(SQLBuildAndExecSQLQueryVer60, query60_, alternative());
  VR_ENTRY(SQLBuildAndExecSQLQuery, query_, besides(query60_, {.upTo = 3}));
  VR_ENTRY(SQLBuildAndExecSQLQueryVer14, query14_, besides(query60_, {.from = 4, .upTo = 4}));
  VR_ENTRY(SQLBuildAndExecSQLQueryVer15, query15_, besides(query60_, {.from = 5, .upTo = 9}));
  VR_ENTRY(SQLBuildAndExecSQLQueryVer110, query110_, besides(query60_, {.from = 10, .upTo = 13}));
  VR_ENTRY(SQLBuildAndExecSQLQueryVer20, query20_, besides(query60_, {.from = 14, .need = RequiredSilently}));
  VR_ENTRY(SQLFreeSQLQuery, freeQuery_, {.from = 5, .upTo = 9});
  VR_ENTRY(SQLFreeSQLQueryVer110, freeQuery110_, {.from = 10});

  VR_ENTRY(SQLTermDataFileForReading, termRead_, {.absent = error::notImplemented});
  VR_ENTRY(SQLNRecurringRecordsToRead, count_, {.absent = error::notImplemented});
  VR_ENTRY(SQLReadFlatRecord20, readFlat20_, alternative());
  VR_ENTRY(SQLReadFlatRecord, readFlat_, besides(readFlat20_, {.need = RequiredSilently}));
  VR_ENTRY(SQLReadNextRecurringRecord20, readNext20_, alternative());
  VR_ENTRY(SQLReadNextRecurringRecord, readNext_, besides(readNext20_, {.need = RequiredSilently}));
  VR_ENTRY(SQLResetRecurringRecord, reset_, extra());
  VR_ENTRY(SQLLookupMatchingRecurringRecord, lookUp_, {.need = RequiredSilently});
  VR_ENTRY(SQLFetchMemoField, fetchMemo_);
  VR_ENTRY(SQLFreeMemoField, freeMemo_);
  VR_ENTRY(SQLFetchPersistentMemoField, fetchPersistentMemo_);
  VR_ENTRY(SQLFreePersistentMemoField, freePersistentMemo_);
  VR_ENTRY(SQLUseRecordLocking, lockRecords_);
  VR_ENTRY(SQLUseFileLocking, lockFiles_);

  VR_ENTRY(SQLFetchTableParamInfo, fetchParams_, {.from = 17});
  VR_ENTRY(SQLPromptForTableParams, promptForParams_, {.from = 17});
  VR_ENTRY(SQLFreeTableParamInfo, freeParams_, {.from = 17});

  VR_ENTRY(SQLFetchConnectInfo, fetchConnectInfo_, extra());
  VR_ENTRY(SQLFetchDatabasebitmap, fetchBitmap_, extra());
  VR_ENTRY(SQLFreeDatabasebitmap, freeBitmap_, extra());
  VR_ENTRY(SQLOpenTableEx, openEx_, alternative());
  VR_ENTRY(SQLFreeTablePrivateInfo, freePrivateInfo_, {.need = Optional, .absent = 0});
  VR_ENTRY(SQLCheckThreadSafeModeForDriver, checkMode_, alternative());
  VR_ENTRY(SQLGetThreadSafeModeForDriver, getMode_, alternative());
  VR_ENTRY(SQLSetThreadSafeModeForDriver, setMode_, alternative());
  VR_ENTRY(SQLGetTableLinkPathInfo, getLinkPaths_, extra());
  VR_ENTRY(SQLFreeTableLinkPathInfo, freeLinkPaths_, partnerOf(getLinkPaths_, error::notImplemented));
#undef VR_ENTRY
};

}  // namespace vr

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
  uint16_t callerValue = 0;       // For the driver alone; the engine leaves it 0.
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
  bool flag = false;  // The driver's own; nobody reads it.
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
  bool OffersResetRecurringRecord() const { return bool(reset_); }
  // Whether the driver has the newer entry for opening tables. Only such a driver is told when letter case
  // counts for nothing.
  bool OffersOpenTableEx() const { return bool(openEx_); }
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
  // The engine does not call these two: it gets the picture through DBBitmapLibrary.
  ErrorCode SQLFetchDatabasebitmap(void*& owner, void*& bitmap);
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
  // The functions that SQL expressions may call. `flag` goes to the driver as it is; ours take no notice of
  // it.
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
  using LogOnEntry = std::function<ErrorCode(const CallOptions&, SQLServerLogOnBlock*)>;
  using DescriptionEntry = std::function<ErrorCode(DriverFlag given, DataFileInfo**)>;

  // Whether a call that would go to the server thread may stay on this one.
  bool QueryThreadSafeMode(SQLSession, SQLDataFile) const;
  // Runs the steps on this thread if the options allow that, and otherwise where the library may be entered.
  ErrorCode runWith(const CallOptions&, const std::function<ErrorCode()>& steps);
  ErrorCode logOnBy(SQLServerLogOnBlock&, SQLSession&, const LogOnEntry&);
  ErrorCode listWithDescriptions(SQLSession, SQLServerLogOnBlock&, std::vector<SQLTableName>&);
  ErrorCode takePrivateData(SQLTablePrivateInfo&, const DBTablePrivateData& lent, DBTablePrivateData& kept);
  ErrorCode fetchDescription(TableDescription&, const TableDescription* given, const DescriptionEntry&);
  bool takesQueryOptions() const;
  SQLOmissions omissionsOf(const LentQuery&) const;
  DriverCode callQueryEntry(LentQuery&, SQLServerLogOnBlock*, DriverMessage);
  ErrorCode freeQueryTexts(LentQuery&);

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
  // One of the two entries must be there.
  static EntryRule besides(const DriverFunction& other, EntryRule rule) {
    rule.optionalIf = [&other] {
      return bool(other);
    };
    return rule;
  }
  // The entry is looked up only while no entry of a higher level has been found.
  EntryRule atLevel1(EntryRule rule) const {
    rule.onlyIf = [this] {
      return GetDataFileInfoLevel() == 1;
    };
    return rule;
  }

  // The order counts: a rule may ask only for entries that are declared before its own.
  VR_BIND(sql_entry, SQLServerCompatible, serverCompatible_);
  VR_BIND(sql_entry, SQLGetCapability, getCapability_, extra());
  VR_BIND(sql_entry, SQLCanReadSortedOrder, canSort_);
  VR_BIND(sql_entry, SQLCanReadRangeOfValues, canReadRanges_);
  VR_BIND(sql_entry, SQLCanRecognizeDataFile, canRecognize_);
  VR_BIND(sql_entry, SQLCanFetchDataFileInfo, canFetchInfo_);
  VR_BIND(sql_entry, SQLCanFetchDataFileIndexInfo, canFetchIndexes_);
  VR_BIND(sql_entry, SQLCanBuildIndex, canBuildIndex_);
  VR_BIND(sql_entry, SQLCanFetchNRecurringRecords, canCount_);
  VR_BIND(sql_entry, SQLCanUseRecordLocking, canLockRecords_);
  VR_BIND(sql_entry, SQLCanUseFileLocking, canLockFiles_);

  VR_BIND(sql_entry, SQLInitPhysicalDatabase2, init2_, {.need = Optional, .startsOrEnds = true});
  VR_BIND(sql_entry, SQLInitPhysicalDatabase, init_,
          insteadOf(init2_, {.absent = error::notImplemented, .startsOrEnds = true}));
  VR_BIND(sql_entry, SQLTermPhysicalDatabase, term_, {.absent = error::notImplemented, .startsOrEnds = true});

  VR_BIND(sql_entry, SQLLogOnPromptOptions, promptOptions_, extra());
  VR_BIND(sql_entry, SQLCanDoServerSideProcess, canGroup_, extra());
  VR_BIND(sql_entry, SQLCanProcessSelection, canSelect_, extra());
  VR_BIND(sql_entry, SQLCanProcessSorting, canProcessSorting_, extra());
  VR_BIND(sql_entry, SQLGetQuoteCharInfoFromServer, getQuotes_, extra());
  VR_BIND(sql_entry, SQLParseSQLExpressionOnServer, parseExpression_, extra());
  VR_BIND(sql_entry, SQLFreeQuoteCharInfoFromServer, freeQuotes_, extra());
  VR_BIND(sql_entry, SQLGetFunctionInfoFromServer, getFunctions_, extra());
  VR_BIND(sql_entry, SQLFreeFunctionInfoFromServer, freeFunctions_, extra());
  VR_BIND(sql_entry, SQLCancelExecution, cancel_, extra());

  VR_BIND(sql_entry, SQLLogOnSQLServer, logOn_, {.upTo = 5});
  VR_BIND(sql_entry, SQLLogOnSQLServerWithExtendableOptions, logOnWithOptions_,
          {.from = 6, .need = Optional, .absent = error::notImplemented});
  VR_BIND(sql_entry, SQLLogOnSQLServerVer16, logOn16_, insteadOf(logOnWithOptions_, {.from = 6}));
  VR_BIND(sql_entry, SQLLogOnSQLServerWithPrivateInfo, logOnWithPrivateInfo_, {.from = 1});
  VR_BIND(sql_entry, SQLFetchJoinOptionInfo, fetchJoins_, {.from = 2});
  VR_BIND(sql_entry, SQLFreeJoinOptionInfo, freeJoins_, {.from = 2});
  VR_BIND(sql_entry, SQLLogOffSQLServer, logOff_);
  VR_BIND(sql_entry, SQLChooseSQLTable, chooseTable_);

  VR_BIND(sql_entry, SQLFetchTableNameListWithDescriptions, listDescribed_, extra());
  VR_BIND(sql_entry, SQLFreeTableNameListWithDescriptions, freeDescribed_,
          partnerOf(listDescribed_, error::notImplemented));
  VR_BIND(sql_entry, SQLFetchTableNameList, list_, besides(listDescribed_, {.upTo = 8}));
  VR_BIND(sql_entry, SQLFetchTableNameListVer19, list19_, besides(listDescribed_, {.from = 9}));
  VR_BIND(sql_entry, SQLFreeTableNameList, freeList_, {.onlyIf = [this] {
            return list_ || list19_;
          }});
  VR_BIND(sql_entry, SQLFetchDatabaseName, fetchName_, {.upTo = 6});
  VR_BIND(sql_entry, SQLFreeDatabaseName, freeName_, {.upTo = 6});
  VR_BIND(sql_entry, SQLFetchDatabaseNameVer17, fetchNames_, {.from = 7});
  VR_BIND(sql_entry, SQLFreeDatabaseNameVer17, freeNames_, {.from = 7});

  VR_BIND(sql_entry, SQLOpenDataFileIfRecognized, open_, {.upTo = 8, .need = RequiredSilently});
  VR_BIND(sql_entry, SQLOpenDataFileIfRecognizedVer19, open19_, {.from = 9, .need = RequiredSilently});
  VR_BIND(sql_entry, SQLOpenDataAndIndexFileIfRecog, openWithIndex_, {.need = RequiredSilently});
  VR_BIND(sql_entry, SQLOpenDataFileAndIndexChoice, openChoice_);
  VR_BIND(sql_entry, SQLCloseDataFile, close_);

  VR_BIND(sql_entry, SQLFetchDataFileInfoVer70Ex, fetchInfo4_, alternative());
  VR_BIND(sql_entry, SQLFetchStdProcParamInfoEx, fetchParams4_, partnerOf(fetchInfo4_));
  VR_BIND(sql_entry, SQLFreeStdProcParamInfoEx, freeParams4_, partnerOf(fetchInfo4_));
  VR_BIND(sql_entry, SQLBuildAndExecSQLQueryVer70Ex, query4_, partnerOf(fetchInfo4_));
  VR_BIND(sql_entry, SQLFetchDataFileInfoVer70, fetchInfo3_, insteadOf(fetchInfo4_, alternative()));
  VR_BIND(sql_entry, SQLFetchStdProcParamInfo, fetchParams3_, partnerOf(fetchInfo3_));
  VR_BIND(sql_entry, SQLFreeStdProcParamInfo, freeParams3_, partnerOf(fetchInfo3_));
  VR_BIND(sql_entry, SQLBuildAndExecSQLQueryVer70, query3_, partnerOf(fetchInfo3_));
  VR_BIND(sql_entry, SQLFetchDataFileInfoVer2, fetchInfo2_, atLevel1(alternative()));
  VR_BIND(sql_entry, SQLFetchDataFileInfo, fetchInfo1_, atLevel1({}));
  VR_BIND(sql_entry, SQLFreeDataFileInfo, freeInfo_);
  VR_BIND(sql_entry, SQLFetchDataFileExtendedInfo, fetchExtended_, extra());
  VR_BIND(sql_entry, SQLFreeDataFileExtendedInfo, freeExtended_,
          partnerOf(fetchExtended_, error::notImplemented));
  VR_BIND(sql_entry, SQLFetchDataFileIndexInfo, fetchIndexes_);
  VR_BIND(sql_entry, SQLFreeDataFileIndexInfo, freeIndexes_);

  VR_BIND(sql_entry, SQLBuildAndExecSQLQueryVer60, query60_, alternative());
  VR_BIND(sql_entry, SQLBuildAndExecSQLQuery, query_, besides(query60_, {.upTo = 3}));
  VR_BIND(sql_entry, SQLBuildAndExecSQLQueryVer14, query14_, besides(query60_, {.from = 4, .upTo = 4}));
  VR_BIND(sql_entry, SQLBuildAndExecSQLQueryVer15, query15_, besides(query60_, {.from = 5, .upTo = 9}));
  VR_BIND(sql_entry, SQLBuildAndExecSQLQueryVer110, query110_, besides(query60_, {.from = 10, .upTo = 13}));
  VR_BIND(sql_entry, SQLBuildAndExecSQLQueryVer20, query20_,
          besides(query60_, {.from = 14, .need = RequiredSilently}));
  VR_BIND(sql_entry, SQLFreeSQLQuery, freeQuery_, {.from = 5, .upTo = 9});
  VR_BIND(sql_entry, SQLFreeSQLQueryVer110, freeQuery110_, {.from = 10});

  VR_BIND(sql_entry, SQLTermDataFileForReading, termRead_, {.absent = error::notImplemented});
  VR_BIND(sql_entry, SQLNRecurringRecordsToRead, count_, {.absent = error::notImplemented});
  VR_BIND(sql_entry, SQLReadFlatRecord20, readFlat20_, alternative());
  VR_BIND(sql_entry, SQLReadFlatRecord, readFlat_, besides(readFlat20_, {.need = RequiredSilently}));
  VR_BIND(sql_entry, SQLReadNextRecurringRecord20, readNext20_, alternative());
  VR_BIND(sql_entry, SQLReadNextRecurringRecord, readNext_, besides(readNext20_, {.need = RequiredSilently}));
  VR_BIND(sql_entry, SQLResetRecurringRecord, reset_, extra());
  VR_BIND(sql_entry, SQLLookupMatchingRecurringRecord, lookUp_, {.need = RequiredSilently});
  VR_BIND(sql_entry, SQLFetchMemoField, fetchMemo_);
  VR_BIND(sql_entry, SQLFreeMemoField, freeMemo_);
  VR_BIND(sql_entry, SQLFetchPersistentMemoField, fetchPersistentMemo_);
  VR_BIND(sql_entry, SQLFreePersistentMemoField, freePersistentMemo_);
  VR_BIND(sql_entry, SQLUseRecordLocking, lockRecords_);
  VR_BIND(sql_entry, SQLUseFileLocking, lockFiles_);

  VR_BIND(sql_entry, SQLFetchTableParamInfo, fetchParams_, {.from = 17});
  VR_BIND(sql_entry, SQLPromptForTableParams, promptForParams_, {.from = 17});
  VR_BIND(sql_entry, SQLFreeTableParamInfo, freeParams_, {.from = 17});

  VR_BIND(sql_entry, SQLFetchConnectInfo, fetchConnectInfo_, extra());
  VR_BIND(sql_entry, SQLFetchDatabasebitmap, fetchBitmap_, extra());
  VR_BIND(sql_entry, SQLFreeDatabasebitmap, freeBitmap_, extra());
  VR_BIND(sql_entry, SQLOpenTableEx, openEx_, alternative());
  VR_BIND(sql_entry, SQLFreeTablePrivateInfo, freePrivateInfo_, {.need = Optional, .absent = 0});
  VR_BIND(sql_entry, SQLCheckThreadSafeModeForDriver, checkMode_, alternative());
  VR_BIND(sql_entry, SQLGetThreadSafeModeForDriver, getMode_, alternative());
  VR_BIND(sql_entry, SQLSetThreadSafeModeForDriver, setMode_, alternative());
  VR_BIND(sql_entry, SQLGetTableLinkPathInfo, getLinkPaths_, extra());
  VR_BIND(sql_entry, SQLFreeTableLinkPathInfo, freeLinkPaths_,
          partnerOf(getLinkPaths_, error::notImplemented));
};

}  // namespace vr

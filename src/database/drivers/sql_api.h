// The entries of an SQL driver, whose name begins with "XQS". Versions up to 1.55 are known.
//
//   log on -> open each table -> describe it, or
//                             -> build and execute one query over the open tables -> read or look up records
//          -> end the reading -> close each table -> log off
//
// Each entry takes the message buffer after the arguments that stand here. A library of version 1.55 and
// description level 4 is called, of each family, through the entry that is named first. To be accepted it
// must export some of the older ones too; sql_driver.h says which entries may be missing.
#pragma once
#include "database/drivers/sql_blocks_api.h"

namespace vr::sql_entry {

template <class... Arguments>
using Entry = DriverCode(Arguments..., DriverMessage);

// The library as a whole

using PhysSQLVersionNumber = DriverVersionEntry;
using SQLInitPhysicalDatabase2 = Entry<uint16_t /*engine major*/, uint16_t /*minor*/, uint8_t /*revision*/>;
using SQLInitPhysicalDatabase = Entry<>;
using SQLTermPhysicalDatabase = Entry<>;

using SQLServerCompatible =
    Entry<DriverFlag* /*isSQLDriver*/, DriverFlag* /*buildsQueries*/, DriverFlag* /*executesQueries*/>;
using Question = Entry<uint32_t* /*answer*/>;  // Not 0 is yes.
using SQLCanReadSortedOrder = Question;
using SQLCanReadRangeOfValues = Question;
using SQLCanRecognizeDataFile = Question;
using SQLCanFetchDataFileInfo = Question;
using SQLCanBuildIndex = Question;
using SQLCanFetchNRecurringRecords = Question;
using SQLCanDoServerSideProcess = Question;
using SQLCanProcessSelection = Question;
using SQLCanProcessSorting = Question;
using SQLLogOnPromptOptions = Question;  // Yes: the log-on asks for the server, so the engine need not.
using SQLCanFetchDataFileIndexInfo = Entry<IndexInfoSupport*>;
using SQLCanUseRecordLocking = Entry<DriverFlag* /*possible*/, DriverFlag* /*preferred*/>;
using SQLCanUseFileLocking = SQLCanUseRecordLocking;
// The log-on block and the session may be missing.
using SQLGetCapability = Entry<const SQLServerLogOnBlock*, SQLSession, SQLCapability, SQLAnswer*>;

// Fills the caller's array, which has room for `most`, with the server types. With a server name that is not
// empty, only with the type of that server; with none, if there is no such server.
using SQLFetchDatabaseNameVer17 =
    Entry<char** /*names*/, uint16_t /*most*/, uint16_t* /*count*/, const char* /*server*/>;
using SQLFreeDatabaseNameVer17 = Entry<char** /*names*/, uint16_t /*count*/>;
using SQLFetchDatabaseName = Entry<char** /*name*/>;
using SQLFreeDatabaseName = Entry<char** /*name*/>;
// Fills the caller's array, which has room for `most`.
using SQLFetchJoinOptionInfo = Entry<SQLJoinOption**, uint16_t /*most*/, uint16_t* /*count*/>;
using SQLFreeJoinOptionInfo = Entry<SQLJoinOption**, uint16_t /*count*/>;
// The picture that the library has of its kind of database. Only the library knows the form of both values,
// and only the bitmap is given back.
using SQLFetchDatabasebitmap = Entry<void** /*owner*/, void** /*bitmap*/>;
using SQLFreeDatabasebitmap = Entry<void* /*bitmap*/>;

// A mode other than 0 allows the calls of one connection on any thread. One of the two handles is missing.
using SQLCheckThreadSafeModeForDriver = Entry<const SQLServerLogOnBlock*, uint16_t* /*mode*/>;
using SQLSetThreadSafeModeForDriver = Entry<SQLSession, uint16_t /*mode*/>;
using SQLGetThreadSafeModeForDriver = Entry<SQLSession, SQLDataFile, uint16_t* /*mode*/>;

// Sessions

// The password's buffer has kSQLLogOnTextSize bytes. A library that prompts may put the new password there.
using SQLLogOnSQLServerWithExtendableOptions =
    Entry<SQLServerLogOnBlock*, SQLSession*, char* /*password*/, DriverFlag /*noPrompt*/, SQLLogOnOptions*>;
using SQLLogOnSQLServerVer16 =
    Entry<SQLServerLogOnBlock*, SQLSession*, char* /*password*/, DriverFlag /*noPrompt*/>;
using SQLLogOnSQLServer = Entry<SQLServerLogOnBlock*, SQLSession*, char* /*password*/>;
using SQLLogOnSQLServerWithPrivateInfo = Entry<SQLServerLogOnBlock*, SQLSession*, void* /*privateInfo*/>;
using SQLLogOffSQLServer = Entry<SQLSession>;
using SQLFetchConnectInfo = Entry<SQLSession, SQLConnectInfo*>;

// The buffer for the location has kSQLLogOnTextSize bytes.
using SQLChooseSQLTable = Entry<SQLSession, SQLServerLogOnBlock*, char* /*location*/>;
// The calls for table names fill the caller's arrays, which have room for `most`, with the locations of
// tables.
using SQLFetchTableNameListWithDescriptions =
    Entry<SQLSession, SQLServerLogOnBlock*, char** /*names*/, char** /*descriptions*/, TableKind*,
          uint16_t /*most*/, uint32_t* /*count*/, const SQLFetchOptions*>;
using SQLFetchTableNameListVer19 = Entry<SQLSession, SQLServerLogOnBlock*, char** /*names*/, TableKind*,
                                         uint16_t /*most*/, uint32_t* /*count*/, const SQLFetchOptions*>;
using SQLFetchTableNameList = Entry<SQLSession, SQLServerLogOnBlock*, char** /*names*/, uint32_t* /*count*/>;
using SQLFreeTableNameListWithDescriptions =
    Entry<char** /*names*/, char** /*descriptions*/, uint32_t /*count*/>;
using SQLFreeTableNameList = Entry<char** /*names*/, uint32_t /*count*/>;

// The foreign keys that lead from one location to another.
using SQLGetTableLinkPathInfo = Entry<SQLSession, const char* /*from*/, const char* /*to*/,
                                      uint16_t /*reserved*/, const SQLLinkPathOptions*, SQLLinkPathInfo**>;
using SQLFreeTableLinkPathInfo = Entry<SQLLinkPathInfo*>;

// The character that opens a quoted name, then the one that closes it.
using SQLGetQuoteCharInfoFromServer = Entry<SQLSession, char** /*characters*/>;
using SQLFreeQuoteCharInfoFromServer = Entry<char* /*characters*/>;
// Without a session, the driver answers the functions that all its servers have.
using SQLGetFunctionInfoFromServer = Entry<SQLSession, SQLFunctionInfo**, uint16_t /*flag*/>;
using SQLFreeFunctionInfoFromServer = Entry<SQLFunctionInfo*>;
// Checks an expression over these tables, and answers the type and length of its value. A command's location
// is kSQLCommandMark and then its text.
using SQLParseSQLExpressionOnServer =
    Entry<SQLSession, const char* /*text*/, uint16_t /*tableCount*/, const char* const* /*locations*/,
          const char* const* /*aliases*/, FieldType*, uint16_t* /*length*/>;

// Tables

// A table that does not exist is no failure: it is not recognized. The request and the private data may be
// missing. The message buffer holds "XTabReport" when the table is opened for a cross-tab report.
using SQLOpenTableEx = Entry<SQLSession, SQLServerLogOnBlock*, SQLOpenTableDesc*, DriverFlag* /*recognized*/,
                             SQLDataFile*, SQLOpenRequest*, SQLTablePrivateInfo*>;
using SQLOpenDataFileIfRecognizedVer19 =
    Entry<SQLSession, SQLServerLogOnBlock*, const char* /*location*/, TableKind, const char** /*name*/,
          DriverFlag* /*recognized*/, SQLDataFile*>;
using SQLOpenDataFileIfRecognized =
    Entry<SQLSession, SQLServerLogOnBlock*, const char* /*location*/, uint16_t /*reserved*/,
          DriverFlag* /*recognized*/, SQLDataFile*, uint16_t /*reserved*/, const char** /*name*/>;
using SQLOpenDataAndIndexFileIfRecog =
    Entry<SQLSession, SQLServerLogOnBlock*, const char* /*location*/, const char* /*index*/,
          DriverFlag* /*recognized*/, SQLDataFile*, const char** /*name*/>;
using SQLOpenDataFileAndIndexChoice = Entry<SQLSession, SQLServerLogOnBlock*, const char* /*location*/,
                                            const DataFileInfo*, const IndexInfo*, SQLDataFile*>;
using SQLCloseDataFile = Entry<SQLSession, SQLDataFile*>;
using SQLFreeTablePrivateInfo = Entry<SQLTablePrivateInfo*>;
using SQLUseRecordLocking = Entry<SQLDataFile>;
using SQLUseFileLocking = Entry<SQLDataFile>;

// With `given` set, the variable holds a description that the library is to complete. The last argument is a
// variable that holds the parameters of a stored procedure, or nothing.
template <class Params>
using FetchDescription = Entry<SQLDataFile, DriverFlag /*given*/, DataFileInfo**, Params**>;
using SQLFetchDataFileInfoVer70Ex = FetchDescription<SQLParamListB>;
using SQLFetchDataFileInfoVer70 = FetchDescription<SQLParamListA>;
using SQLFetchDataFileInfoVer2 = FetchDescription<SQLParamList>;
using SQLFetchDataFileInfo = Entry<SQLDataFile, DriverFlag /*given*/, DataFileInfo**>;
using SQLFreeDataFileInfo = Entry<DataFileInfo**>;
using SQLFetchDataFileExtendedInfo = Entry<SQLDataFile, uint32_t /*kind*/, SQLExtendedInfo**>;
using SQLFreeDataFileExtendedInfo = Entry<SQLExtendedInfo**>;
using SQLFetchDataFileIndexInfo = Entry<SQLDataFile, const DataFileInfo*, IndexInfo**>;
using SQLFreeDataFileIndexInfo = Entry<IndexInfo**>;

// The parameters of a stored procedure and, where it is known, the description of its result. For any other
// table the library leaves both variables empty.
using SQLFetchStdProcParamInfoEx = Entry<SQLDataFile, DataFileInfo**, SQLParamListB**>;
using SQLFreeStdProcParamInfoEx = Entry<SQLParamListB**>;
using SQLFetchStdProcParamInfo = Entry<SQLDataFile, DataFileInfo**, SQLParamListA**>;
using SQLFreeStdProcParamInfo = Entry<SQLParamListA**>;
using SQLFetchTableParamInfo = Entry<SQLDataFile, SQLParamList**>;
using SQLPromptForTableParams = Entry<const SQLParamList*, SQLParamList** /*answer*/>;
using SQLFreeTableParamInfo = Entry<SQLParamList**>;

// Queries

// Prepares the read of a group of open tables. The arrays up to `lookups` have an element for each table;
// those of `params`, `indexes` and `lookups` may be empty.
//
// When the group `drivesRead`, its first table is read record by record. Otherwise that table is looked up by
// the key fields of its chosen index, or read from its start for each record of an unlinked table. With
// `textOnly` nothing is executed. With `groupOnServer` a row is wanted for each group instead of each record.
template <class Params, class... More>
using BuildQuery = Entry<SQLSession, SQLServerLogOnBlock*, const SQLDataFile*, const DataFileInfo* const*,
                         Params* const* /*params*/, const SQLSortFields*, const IndexInfo* const* /*indexes*/,
                         const LookupOptions* const* /*lookups*/, uint16_t /*tableCount*/,
                         const SQLQueryTableRecord* const* /*ranges*/, uint16_t /*rangeCount*/,
                         const SQLLink* const*, uint16_t /*linkCount*/, DriverFlag /*drivesRead*/,
                         DriverFlag /*textOnly*/, const SQLUserClauses*, SQLGeneratedClauses*, More...>;
template <class Params>
using BuildQueryWithGroups =
    BuildQuery<Params, DriverFlag /*groupOnServer*/, const SQLWantedField*, uint16_t /*wantedCount*/,
               const SQLSortFields* /*groups*/, const SQLExpression*, uint16_t /*expressionCount*/,
               const SQLQueryOptions*>;
using SQLBuildAndExecSQLQueryVer70Ex = BuildQueryWithGroups<SQLParamListB>;
using SQLBuildAndExecSQLQueryVer70 = BuildQueryWithGroups<SQLParamListA>;
using SQLBuildAndExecSQLQueryVer60 = BuildQueryWithGroups<SQLParamList>;
using SQLBuildAndExecSQLQueryVer20 = BuildQuery<SQLParamList>;

// The older forms know neither parameters nor sort fields.
template <class Range, class... More>
using BuildPlainQuery =
    Entry<SQLSession, SQLServerLogOnBlock*, const SQLDataFile*, const DataFileInfo* const*,
          const IndexInfo* const*, const LookupOptions* const*, uint16_t /*tableCount*/, const Range* const*,
          uint16_t /*rangeCount*/, const SQLLink* const*, uint16_t /*linkCount*/, DriverFlag /*drivesRead*/,
          More...>;
using SQLBuildAndExecSQLQueryVer110 = BuildPlainQuery<SQLQueryTableRecord, DriverFlag /*textOnly*/,
                                                      const SQLUserClauses*, SQLGeneratedClauses*>;
// Below 1.8 the ranges are SQLQueryTableRecordV1.
using SQLBuildAndExecSQLQueryVer15 = BuildPlainQuery<void, DriverFlag /*textOnly*/, char** /*text*/>;
using SQLBuildAndExecSQLQueryVer14 = BuildPlainQuery<SQLQueryTableRecordV1>;
// This form of the call takes at most one range for each table.
using SQLBuildAndExecSQLQuery =
    Entry<SQLSession, SQLServerLogOnBlock*, const SQLDataFile*, const DataFileInfo* const*,
          const IndexInfo* const*, const LookupOptions* const*, const OldRangeRecord* const*,
          uint16_t /*tableCount*/, const SQLLink* const*, uint16_t /*linkCount*/, DriverFlag /*drivesRead*/>;

// The calls that free a query free its texts only; the query lives until its tables end their reading. The
// message buffer holds "GROUPBY", which tells that the clauses have that member.
using SQLFreeSQLQueryVer110 = Entry<SQLGeneratedClauses*>;
using SQLFreeSQLQuery = Entry<char** /*text*/>;
using SQLCancelExecution = Entry<SQLSession, SQLServerLogOnBlock*, const SQLDataFile*,
                                 const DataFileInfo* const*, uint16_t /*tableCount*/, void* /*reserved*/>;

// Records. driver_api.h describes the four buffers, the key and memos.

template <class... More>
using ReadRecord = Entry<SQLSession, SQLDataFile, std::byte* /*values*/, DriverFlag* /*nulls*/,
                         std::byte* /*keys*/, DriverFlag* /*keyNulls*/, DriverFlag* /*gotRecord*/, More...>;
using SQLReadNextRecurringRecord20 =
    ReadRecord<uint32_t* /*skipped*/, const SQLWantedField*, uint16_t /*wantedCount*/, const SQLReadStatus*>;
using SQLReadNextRecurringRecord = ReadRecord<uint32_t* /*skipped*/>;
using SQLReadFlatRecord20 = ReadRecord<const SQLWantedField*, uint16_t /*wantedCount*/, const SQLReadStatus*>;
using SQLReadFlatRecord = ReadRecord<>;
using SQLLookupMatchingRecurringRecord =
    Entry<SQLSession, SQLDataFile, const std::byte* /*key*/, const DriverFlag* /*partNulls*/,
          uint16_t /*partCount*/, DriverFlag /*firstTime*/, std::byte* /*values*/, DriverFlag* /*nulls*/,
          std::byte* /*keys*/, DriverFlag* /*keyNulls*/, DriverFlag* /*gotRecord*/>;
// The next read starts with the first record again.
using SQLResetRecurringRecord = Entry<SQLSession, SQLDataFile>;
using SQLNRecurringRecordsToRead = Entry<SQLDataFile, uint32_t* /*count*/>;
using SQLTermDataFileForReading = Entry<SQLDataFile>;

// The calls for memos take the bytes of the memo's slot in the record.
using SQLFetchMemoField = Entry<const std::byte* /*slot*/, char** /*memo*/>;
using SQLFreeMemoField = Entry<char** /*memo*/>;
using SQLFetchPersistentMemoField = Entry<SQLDataFile, const std::byte* /*slot*/, char** /*memo*/>;
using SQLFreePersistentMemoField = Entry<SQLDataFile, char** /*memo*/>;

}  // namespace vr::sql_entry

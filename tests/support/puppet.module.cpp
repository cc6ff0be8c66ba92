// A database driver of every kind and version, whose entries the test brings (puppet_driver.h).
//
// Each entry is an indirect function: whenever somebody looks it up, the test is asked for its address, and
// may answer that there is none.

extern "C" {

// Must be set from outside before any entry is looked up, since it starts as null and the
// resolvers call it unchecked. ENTRY(OpenSession), for example, makes noteOpenSession,
// findOpenSession and the indirect function OpenSession. Looking up OpenSession runs
// findOpenSession, which calls PuppetFind("OpenSession", noteOpenSession) and hands back whatever
// address that returns. Returning byDefault picks the noting function, another address puts the
// test's own function in its place, and null means that there is no such entry. C linkage keeps
// the plain name, so that the variable can be found by it too.
void* (*PuppetFind)(const char* name, void* byDefault);
// Used when a default entry is called, not when it is looked up, so it must be set before the
// first such call and may be exchanged between calls. If the default of OpenSession is called
// twice, this receives "OpenSession" twice, and both calls return 0. A function that PuppetFind
// supplied in place of the default does not pass through here, so a test that wants it in the same
// record has to note it itself. The name is a string literal of this module: copy it if it is
// needed after the module is unloaded.
void (*PuppetNote)(const char* name);

// By default an entry notes its name, ignores its arguments and succeeds.
#define ENTRY(name)                                                                             \
  static int note##name() {                                                                     \
    PuppetNote(#name);                                                                          \
    return 0;                                                                                   \
  }                                                                                             \
  int (*find##name())() {                                                                       \
    return reinterpret_cast<int (*)()>(PuppetFind(#name, reinterpret_cast<void*>(note##name))); \
  }                                                                                             \
  int name() __attribute__((ifunc("find" #name)));

// clang-format off
// File drivers
ENTRY(PhysDbVersionNumber) ENTRY(CanRecognizeDataFile) ENTRY(CanFetchDataFileInfo)
ENTRY(CanFetchDataFileIndexInfo) ENTRY(CanBuildIndex) ENTRY(CanFetchNRecurringRecords) ENTRY(SQLCompatible)
ENTRY(CanReadSortedOrder) ENTRY(CanReadRangeOfValues) ENTRY(CanUseRecordLocking) ENTRY(CanUseFileLocking)
ENTRY(InitPhysicalDatabase) ENTRY(TermPhysicalDatabase) ENTRY(OpenSession) ENTRY(TermSession)
ENTRY(LogOnServer) ENTRY(LogOffServer) ENTRY(ParseLogOnInfo) ENTRY(RebuildConnectBuf) ENTRY(FetchDatabaseName)
ENTRY(FreeDatabaseName) ENTRY(OpenDataFileIfRecognized2) ENTRY(OpenDataFileIfRecognizedVer12)
ENTRY(OpenDataFileIfRecognizedVer14) ENTRY(OpenDataFileIfRecognizedVer18)
ENTRY(OpenDataFileIfRecognizedVer110) ENTRY(OpenDataFileIfRecognizedVer113)
ENTRY(OpenDataAndIndexFileIfRecognized) ENTRY(OpenDataAndIndexFileIfRecogVer14)
ENTRY(OpenDataAndIndexFileIfRecogV110) ENTRY(OpenDataAndIndexFileIfRecogV113)
ENTRY(OpenDataFileAndIndexChoice) ENTRY(OpenDataFileAndIndexChoiceVer18)
ENTRY(OpenDataFileAndIndexChoiceVer110) ENTRY(OpenDataFileAndIndexChoiceVer113) ENTRY(CloseDataFile)
ENTRY(FetchDataFileInfo) ENTRY(FreeDataFileInfo) ENTRY(FetchDataFileIndexInfo) ENTRY(FreeDataFileIndexInfo)
ENTRY(BuildAndExecSQLQuery) ENTRY(InitDataFileForReading) ENTRY(InitDataFileForReadingVer11)
ENTRY(InitDataFileForReadingVer17) ENTRY(InitDataFileAndIndexForReading2)
ENTRY(InitDataFileAndIndexForReading) ENTRY(InitDataFileAndIndexForReadV115) ENTRY(TermDataFileForReading)
ENTRY(NRecurringRecordsToRead) ENTRY(ReadFlatRecord) ENTRY(ReadFlatRecordVer15) ENTRY(ReadNextRecurringRecord)
ENTRY(ReadNextRecurringRecordVer15) ENTRY(LookupMatchingRecurringRecord)
ENTRY(LookupMatchingRecurringRecVer15) ENTRY(FetchMemoField) ENTRY(FreeMemoField)
ENTRY(FetchPersistentMemoField) ENTRY(FreePersistentMemoField) ENTRY(UseRecordLocking) ENTRY(UseFileLocking)

// Dictionary drivers
ENTRY(PhysDictVersionNumber) ENTRY(CanFetchSingleDataFileInfo) ENTRY(CanFetchDataFileLinksInfo)
ENTRY(InitPhysicalDictionary) ENTRY(TermPhysicalDictionary) ENTRY(FetchDictionaryName)
ENTRY(FreeDictionaryName) ENTRY(OpenDictionaryIfRecognized) ENTRY(OpenDictionaryIfRecognizedVer16)
ENTRY(CloseDictionary) ENTRY(FetchLimitedDictInfo) ENTRY(FetchDictionaryInfo) ENTRY(FetchDictionaryInfo2)
ENTRY(FreeDictionaryInfo) ENTRY(FetchDictFileInfo) ENTRY(FetchDictFileInfoVer16) ENTRY(FreeDictFileInfo)

// Directory drivers
ENTRY(PhysDirVersionNumber) ENTRY(CanFetchFileLinksInfo) ENTRY(DefaultFileLinkLookupType)
ENTRY(InitPhysicalDirectory) ENTRY(TermPhysicalDirectory) ENTRY(FetchDirectoryName) ENTRY(FreeDirectoryName)
ENTRY(OpenDirectoryIfRecognizedEx) ENTRY(OpenDirectoryIfRecognizedVer8) ENTRY(OpenDirectoryIfRecognized)
ENTRY(CloseDirectory) ENTRY(FirstDirectoryEntry) ENTRY(NextDirectoryEntry) ENTRY(SeekDirectoryEntry)
ENTRY(FetchDirectoryEntryFileInfo) ENTRY(FreeDirectoryEntryFileInfo) ENTRY(FetchDirectoryEntryFileLinks)
ENTRY(FreeDirectoryEntryFileLinks)

// Info libraries
ENTRY(InfoLibVersionNumber) ENTRY(CanReadDetailAndTotal) ENTRY(InitInfoLib) ENTRY(TermInfoLib)
ENTRY(QueryExecuteSQL) ENTRY(BuildSQLQuery) ENTRY(FreeSQLQuery) ENTRY(BuildAndExecuteSQLQuery)
ENTRY(ReadNextDynaSetRecord) ENTRY(CloseSQLQuery) ENTRY(CreateSavedData) ENTRY(OpenSavedData)
ENTRY(CloseSavedData) ENTRY(HasSavedData) ENTRY(InvalidSavedData) ENTRY(RefreshSavedData)
ENTRY(FetchSavedDataInfo) ENTRY(FreeSavedDataInfo) ENTRY(GetNRecordsInSavedData) ENTRY(ReadSavedData)
ENTRY(FetchSDPersistentMemoField) ENTRY(FreeSDPersistentMemoField) ENTRY(DisconnectDataSource)
ENTRY(ReconnectDataSource)

// SQL drivers
ENTRY(PhysSQLVersionNumber) ENTRY(SQLServerCompatible) ENTRY(SQLGetCapability) ENTRY(SQLCanReadSortedOrder)
ENTRY(SQLCanReadRangeOfValues) ENTRY(SQLCanRecognizeDataFile) ENTRY(SQLCanFetchDataFileInfo)
ENTRY(SQLCanFetchDataFileIndexInfo) ENTRY(SQLCanBuildIndex) ENTRY(SQLCanFetchNRecurringRecords)
ENTRY(SQLCanUseRecordLocking) ENTRY(SQLCanUseFileLocking) ENTRY(SQLInitPhysicalDatabase2)
ENTRY(SQLInitPhysicalDatabase) ENTRY(SQLTermPhysicalDatabase) ENTRY(SQLLogOnPromptOptions)
ENTRY(SQLCanDoServerSideProcess) ENTRY(SQLCanProcessSelection) ENTRY(SQLCanProcessSorting)
ENTRY(SQLGetQuoteCharInfoFromServer) ENTRY(SQLParseSQLExpressionOnServer)
ENTRY(SQLFreeQuoteCharInfoFromServer) ENTRY(SQLGetFunctionInfoFromServer) ENTRY(SQLFreeFunctionInfoFromServer)
ENTRY(SQLCancelExecution) ENTRY(SQLLogOnSQLServer) ENTRY(SQLLogOnSQLServerWithExtendableOptions)
ENTRY(SQLLogOnSQLServerVer16) ENTRY(SQLLogOnSQLServerWithPrivateInfo) ENTRY(SQLFetchJoinOptionInfo)
ENTRY(SQLFreeJoinOptionInfo) ENTRY(SQLLogOffSQLServer) ENTRY(SQLChooseSQLTable)
ENTRY(SQLFetchTableNameListWithDescriptions) ENTRY(SQLFreeTableNameListWithDescriptions)
ENTRY(SQLFetchTableNameList) ENTRY(SQLFetchTableNameListVer19) ENTRY(SQLFreeTableNameList)
ENTRY(SQLFetchDatabaseName) ENTRY(SQLFreeDatabaseName) ENTRY(SQLFetchDatabaseNameVer17)
ENTRY(SQLFreeDatabaseNameVer17) ENTRY(SQLOpenDataFileIfRecognized) ENTRY(SQLOpenDataFileIfRecognizedVer19)
ENTRY(SQLOpenDataAndIndexFileIfRecog) ENTRY(SQLOpenDataFileAndIndexChoice) ENTRY(SQLCloseDataFile)
ENTRY(SQLFetchDataFileInfoVer70Ex) ENTRY(SQLFetchStdProcParamInfoEx) ENTRY(SQLFreeStdProcParamInfoEx)
ENTRY(SQLBuildAndExecSQLQueryVer70Ex) ENTRY(SQLFetchDataFileInfoVer70) ENTRY(SQLFetchStdProcParamInfo)
ENTRY(SQLFreeStdProcParamInfo) ENTRY(SQLBuildAndExecSQLQueryVer70) ENTRY(SQLFetchDataFileInfoVer2)
ENTRY(SQLFetchDataFileInfo) ENTRY(SQLFreeDataFileInfo) ENTRY(SQLFetchDataFileExtendedInfo)
ENTRY(SQLFreeDataFileExtendedInfo) ENTRY(SQLFetchDataFileIndexInfo) ENTRY(SQLFreeDataFileIndexInfo)
ENTRY(SQLBuildAndExecSQLQueryVer60) ENTRY(SQLBuildAndExecSQLQuery) ENTRY(SQLBuildAndExecSQLQueryVer14)
ENTRY(SQLBuildAndExecSQLQueryVer15) ENTRY(SQLBuildAndExecSQLQueryVer110) ENTRY(SQLBuildAndExecSQLQueryVer20)
ENTRY(SQLFreeSQLQuery) ENTRY(SQLFreeSQLQueryVer110) ENTRY(SQLTermDataFileForReading)
ENTRY(SQLNRecurringRecordsToRead) ENTRY(SQLReadFlatRecord20) ENTRY(SQLReadFlatRecord)
ENTRY(SQLReadNextRecurringRecord20) ENTRY(SQLReadNextRecurringRecord) ENTRY(SQLResetRecurringRecord)
ENTRY(SQLLookupMatchingRecurringRecord) ENTRY(SQLFetchMemoField) ENTRY(SQLFreeMemoField)
ENTRY(SQLFetchPersistentMemoField) ENTRY(SQLFreePersistentMemoField) ENTRY(SQLUseRecordLocking)
ENTRY(SQLUseFileLocking) ENTRY(SQLFetchTableParamInfo) ENTRY(SQLPromptForTableParams)
ENTRY(SQLFreeTableParamInfo) ENTRY(SQLFetchConnectInfo) ENTRY(SQLFetchDatabasebitmap)
ENTRY(SQLFreeDatabasebitmap) ENTRY(SQLOpenTableEx) ENTRY(SQLFreeTablePrivateInfo)
ENTRY(SQLCheckThreadSafeModeForDriver) ENTRY(SQLGetThreadSafeModeForDriver)
ENTRY(SQLSetThreadSafeModeForDriver) ENTRY(SQLGetTableLinkPathInfo) ENTRY(SQLFreeTableLinkPathInfo)

// OLAP drivers
ENTRY(SQLFetchChildrenNameOfMember) ENTRY(SQLFetchGenerationNameOfMember) ENTRY(SQLFetchLevelNameOfMember)
ENTRY(SQLFreeChildrenNameOfMember) ENTRY(SQLFreeGenerationNameOfMember) ENTRY(SQLFreeLevelNameOfMember)
ENTRY(SQLFetchMemberListFromGen) ENTRY(SQLFetchMemberListFromLev) ENTRY(SQLFreeMemberListFromGen)
ENTRY(SQLFreeMemberListFromLev) ENTRY(SQLHasChildrenOfMember) ENTRY(SQLFetchGenLevelOfMember)
ENTRY(SQLFetchMemberDesc) ENTRY(SQLFreeMemberDesc) ENTRY(SQLFetchEssbaseConnectInfo)
ENTRY(SQLFetchChildrenOfMember) ENTRY(SQLFreeChildrenOfMember) ENTRY(SQLFetchGenerationNumOfMember)
ENTRY(SQLFetchDimensionNameOfMember) ENTRY(SQLFreeDimensionNameOfMember) ENTRY(SQLFetchAncestorNameOfMember)
ENTRY(SQLFreeAncestorNameOfMember) ENTRY(SQLPassDataFileInfo) ENTRY(SQLIsAlias) ENTRY(SQLOpenOutline)
ENTRY(SQLCloseOutline) ENTRY(SQLGetAppDb) ENTRY(SQLFreeAppDb) ENTRY(SQLFetchMemberInfo)
ENTRY(SQLFreeMemberInfo) ENTRY(SQLFetchAllOutlineInfo) ENTRY(SQLFetchPartialOutlineInfo)
ENTRY(SQLFreeAllParentChildrenInfo) ENTRY(SQLFreeAllExtraMemberInfo) ENTRY(SQLFetchSubVariables)
ENTRY(SQLFreeSubVariables) ENTRY(SQLFetchDimUserAttributes) ENTRY(SQLFreeDimUserAttributes)
ENTRY(SQLIsTimeDimension) ENTRY(SQLFetchDTSMembers) ENTRY(SQLFreeDTSMembers) ENTRY(SQLFetchAliasTables)
ENTRY(SQLFreeAliasTables)

// Thread-safe libraries
ENTRY(IsThreadSafe) ENTRY(InitPerThread) ENTRY(UninitPerThread)
// clang-format on
}

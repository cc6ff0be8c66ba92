// The user's database settings. Values that stand in the registry have its names.
#pragma once
#include "framework/options/options.h"

namespace vr {

struct DatabaseOptionsGroup {
  // DatabaseOptions. Aliases: new tables are named without asking. AutoSmartLinkWhenEnterGL: they are linked
  // without asking too, as LinkMethod says.
  bool Aliases = true, AutoSmartLinkWhenEnterGL = true, CaseSensitiveSQLData = false,
       ConvertNullToDefault = false;
  // The files that dialogs offer as databases and as indexes, and the folder in which they begin.
  std::string DatabaseSelector = "*.mdb;*.db;*.dbf;*.ddf", IndexSelector = "*.*", DataDirectory;
  bool DOSMemo = true, DOSString = true;  // whether drivers translate them from the character set of DOS
  // IndexSpeed: indexes and servers select records, where they can. GroupingOnServer needs it.
  bool IndexSpeed = true, GroupingOnServer = false;
  bool SkipServerTypeDialog = false;  // A log-on takes ServerType, and does not ask for the kind of server.
  int16_t DisplayDBFieldBy = 0;       // in lists: Name, Description, NameAndDescription
  bool SortFieldNames = false, SortTableNames = true;
  std::string DatabaseDLLPath, CommandDLLPath;  // only kept
  // DoAsyncQuery: queries can be cancelled while they run. BrowseDistinct: lists of a field's values leave
  // out equal ones.
  bool DoAsyncQuery = false, BrowseDistinct = true, ShowAllHeadersOnDrillDown = false,
       AlwaysSortLocally = false;
  int16_t LinkMethod = 1;  // LinkByName, LinkByKey

  // DatabaseServer. With these a log-on to a server of that type begins.
  std::string ServerType, ServerName, DatabaseName, UserID, DataFile;
  int16_t ConvertDateTimeOption = 2;        // VRConvertDateTimeType; 2 keeps date-times
  bool CountNRecordsBeforeReading = false;  // only kept
  // SQL drivers may warn of more records.
  int16_t NRecordsThreshold = 500;
  // Lists of a field's values end there.
  int32_t MaxNBrowseValues = 500, BrowseTimeout = 5000;  // milliseconds
  // For cubes: their drivers get these as they are (OlapDriver::ApplyDatabaseOptions). Without StoreOutline
  // we do not ask for outlines either. StringWidth and UsingAliasTable are only kept.
  int16_t StringWidth = 20, OlapDeciamlsReturn = 2, IndentGenOffset = 0;
  bool UsingAliasTable = true, SuppressMissing = false, SuppressZero = false, StoreOutline = true;

  // FetchOptions: which tables of a server are listed. SQL drivers get all of them.
  bool IncludeBaseTable = true, IncludeView = true, IncludeSystemTable = false, IncludeSynonym = false,
       IncludeStoredProcedure = false, IncludeAlias = false;
  std::string TableNameLike, OwnerNameLike;  // patterns with % and _, at most 128 bytes
  bool PromptRestrictionDialog = false, CountNTablesToReturn = false;
  int32_t NTablesThreshold = 500, NTablesMax = 8000;

  // Essbase
  bool UseRegularAPI = true;  // for the drivers of cubes, as those above

  // The following options are not stored. They hold until the engine stops, for the thread that sets them.
  bool morePrintEngineErrorMessages = true;  // whether the database layer shows its errors
  // The server's name for a log-on without ServerName, which nothing here sets; and the source that a report
  // expert was given last.
  std::string defaultDictionary, defaultDataSource;
  bool saveDataWithReport = true, saveSummariesWithReport = true;  // Defaults for new reports.
  bool suppressPrintingIfNoRecords = false;                        // The default for new reports.
  bool cartesianProduct = false;    // Each record of a table is read with each of those that are not linked.
  bool olderDriverLoaded = false;   // A driver of minor interface version 55 is loaded. Nothing reads it.
  bool crossTabReport = false;      // SQL drivers are told so. Nothing here sets it.
  int16_t olapGenerationCount = 0;  // that of the report that is being read, for the drivers of cubes
  // By the last run of the options page. Nothing reads them.
  bool sortFieldNamesChanged = false, sortTableNamesChanged = false;
  uint32_t changeCount = 0;  // the options page counts it up, so that lists know when they are out of date

  void Load();
  void Save();
  void Merge(const DatabaseOptionsGroup& changed, const DatabaseOptionsGroup& before);  // see options_store.h
  bool operator==(const DatabaseOptionsGroup&) const = default;
};

}  // namespace vr

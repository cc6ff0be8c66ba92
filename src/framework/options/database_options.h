// The user's database settings. Values that stand in the registry have its names.
#pragma once
#include "framework/options/options.h"

namespace vr {

struct DatabaseOptionsGroup {
  // DatabaseOptions
  bool Aliases = true, AutoSmartLinkWhenEnterGL = true, CaseSensitiveSQLData = false,
       ConvertNullToDefault = false;
  std::string DatabaseSelector = "*.mdb;*.db;*.dbf;*.ddf", IndexSelector = "*.*", DataDirectory;
  bool DOSMemo = true, DOSString = true;  // whether drivers translate them from the character set of DOS
  bool IndexSpeed = true, GroupingOnServer = false;  // GroupingOnServer needs IndexSpeed.
  bool SkipServerTypeDialog = false;
  int16_t DisplayDBFieldBy = 0;  // Name, Description, NameAndDescription
  bool SortFieldNames = false, SortTableNames = true;
  std::string DatabaseDLLPath, CommandDLLPath;
  bool DoAsyncQuery = false, BrowseDistinct = true, ShowAllHeadersOnDrillDown = false,
       AlwaysSortLocally = false;
  int16_t LinkMethod = 1;  // LinkByName, LinkByKey

  // DatabaseServer
  std::string ServerType, ServerName, DatabaseName, UserID, DataFile;
  int16_t ConvertDateTimeOption = 2;  // VRConvertDateTimeType; 2 keeps date-times
  bool CountNRecordsBeforeReading = false;
  // SQL drivers may warn of more records.
  int16_t NRecordsThreshold = 500;
  int32_t MaxNBrowseValues = 500, BrowseTimeout = 5000;  // milliseconds
  // For cubes: their drivers get these as they are (OlapDriver::ApplyDatabaseOptions). StringWidth and
  // UsingAliasTable are only kept.
  int16_t StringWidth = 20, OlapDeciamlsReturn = 2, IndentGenOffset = 0;
  bool UsingAliasTable = true, SuppressMissing = false, SuppressZero = false, StoreOutline = true;

  // FetchOptions
  bool IncludeBaseTable = true, IncludeView = true, IncludeSystemTable = false, IncludeSynonym = false,
       IncludeStoredProcedure = false, IncludeAlias = false;
  std::string TableNameLike, OwnerNameLike;  // at most 128 bytes
  bool PromptRestrictionDialog = false, CountNTablesToReturn = false;
  int32_t NTablesThreshold = 500, NTablesMax = 8000;

  // Essbase
  bool UseRegularAPI = true;

  // The following options are not stored. They hold until the engine stops, for the thread that sets them.
  bool morePrintEngineErrorMessages = true;  // whether the database layer shows its errors
  std::string defaultDictionary, defaultDataSource;
  bool saveDataWithReport = true, saveSummariesWithReport = true;  // Defaults for new reports.
  bool suppressPrintingIfNoRecords = false;                        // The default for new reports.
  bool cartesianProduct = false;
  bool olderDriverLoaded = false;  // A driver of minor interface version 55 is loaded.
  bool crossTabReport = false;     // SQL drivers are told so
  int16_t olapGenerationCount = 0;
  bool sortFieldNamesChanged = false, sortTableNamesChanged = false;  // by the last run of the options page
  uint32_t changeCount = 0;  // the options page counts it up, so that lists know when they are out of date

  void Load();
  void Save();
  void Merge(const DatabaseOptionsGroup& changed, const DatabaseOptionsGroup& before);  // see options_store.h
  bool operator==(const DatabaseOptionsGroup&) const = default;
};

}  // namespace vr

// The descriptions of what has been opened.
#include <algorithm>

#include "database/access/open_error.h"
#include "database/access/opened_tables.h"
#include "database/access/remembered_parameters.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/base/text.h"
#include "platform/system/registry.h"
#include "platform/window/wait_cursor.h"
#include "text_ids.h"

namespace vr {
namespace {

ErrorCode requireFields(const TableDescription& table, std::string_view path) {
  if (!table.fields.empty()) return 0;
  return QMSetError(error::fileIntegrityError, DBFailAndShow(error::noFieldsInFile, path));
}

// The name under which the report remembers a procedure's values.
const std::string& procedureName(const DBLogOnInfo& opened, const DBOpenedTableInfo& info) {
  // The reference points into one of the two arguments, so it must not outlive them.
  return info.table.name.empty() ? opened.path : info.table.name;
}

// A missing list and an empty one count alike: there is nothing to settle.
bool hasParameters(const DBOpenedTableInfo& info) {
  return info.parameters && !info.parameters->empty();
}

// A procedure has no use for a range, or for several values, and would get one of them.
bool takesOneValue(const DBParamDesc& param) {
  // A list with no value passes too. {5} passes, while {5, 7} and the single range 1 to 9 are
  // refused.
  return param.values.size() <= 1 && std::ranges::none_of(param.values, &PhysDbParamValue::isRange);
}

// Fills the parameters with values and then checks them. describeServerFields may call it twice,
// because the parameters can become known before or after the fields. Without parameters, or when
// the options forbid prompting, it succeeds and leaves everything as it is.
ErrorCode settleParameters(DBConnectionRecord& connection, const DBLogOnInfo& opened, DBOpenedTableInfo& info,
                           const DBServerTableOptions& options) {
  if (!hasParameters(info) || !options.mayPrompt) return 0;
  const bool hasOwnPrompt = DBHasOwnODBCPrompt(opened.session->logOn.serverName);
  if (hasOwnPrompt) info.parameters->SetFlagAll(1);  // The data source prompts for the values itself.
  // Exactly one side may prompt: when the data source does, the prompt here is turned off, so the
  // user is not asked twice.
  if (auto e = SyncStoredProcParams(connection, procedureName(opened, info), *info.parameters,
                                    {.mayPrompt = !hasOwnPrompt, .callerValues = options.callerValues}))
    return e;
  // Checked only after the values have been synchronised, since that step may have put them there.
  return std::ranges::all_of(*info.parameters, takesOneValue) ? ErrorCode()
                                                              : QMSetError(error::invalidParameterValues);
}

// A procedure's result may depend on its values, so these are settled before it is described. A driver of
// level 1 tells of parameters only afterwards, and below version 1.17 not at all.
ErrorCode describeServerFields(DBConnectionRecord& connection, const DBLogOnInfo& opened,
                               DBOpenedTableInfo& info, const DBServerTableOptions& options) {
  // The session is used unchecked, so the caller must have made sure that a server table is open,
  // as DBOpenServerTable does by its kind.
  PhysSQLDriver& driver = *opened.session->driver;
  if (auto e = driver.FetchDataFileInfoWithParams(opened.handle, info.table, info.parameters, options.given))
    return e;
  if (auto e = settleParameters(connection, opened, info, options)) return e;
  // The first call may already have brought the fields. If not, they are asked for again, now with
  // the settled values.
  if (info.table.fields.empty()) {
    // The pointer leads into `info` and is null when the driver gave no parameter list at all.
    const DBParamList* values = info.parameters ? &*info.parameters : nullptr;
    if (auto e = driver.SQLFetchDataFileInfo(opened.handle, info.table, values, options.given)) return e;
  }
  if (auto e = requireFields(info.table, opened.path)) return e;
  // At level 2 the work ends here, as it does at level 1 with version 1.16. Level 1 with 1.17 goes
  // on to ask for the parameters.
  if (driver.GetDataFileInfoLevel() >= 2 || !driver.IsVersionAtLeast117()) return 0;
  if (auto e = driver.SQLFetchTableParamInfo(opened.handle, info.table.kind, info.parameters)) return e;
  return settleParameters(connection, opened, info, options);
}

// The kind is tested first, because the dictionary driver is used without a test of its own. A
// dictionary that was read without error but lists no files still counts as a failure.
ErrorCode fetchDictionary(const DBLogOnInfo& dictionary, bool namesOnly, std::vector<DictionaryFile>& files) {
  if (dictionary.kind != DBOpenedKind::Dictionary) return QMSetError(error::notSupported);
  const CWaitCursor waiting;
  if (auto e = dictionary.dictionaryDriver->FetchDictionaryInfo(dictionary.handle, files, namesOnly))
    return e;
  if (!files.empty()) return 0;
  return QMSetError(error::fileIntegrityError, DBFailAndShow(error::noFilesInDictionary, dictionary.path));
}

}  // namespace

ErrorCode DBFetchDictionaryInfo(const DBLogOnInfo& dictionary, std::vector<DictionaryFile>& files) {
  return fetchDictionary(dictionary, /*namesOnly=*/false, files);
}

ErrorCode DBFetchDictionaryNames(const DBLogOnInfo& dictionary, std::vector<DictionaryFile>& files) {
  return fetchDictionary(dictionary, /*namesOnly=*/true, files);
}

ErrorCode DBFetchDataFileInfo(const DBLogOnInfo& file, DBOpenedTableInfo& info,
                              const TableDescription* given) {
  // Cleared before anything can fail, so a refused call leaves no old description behind. For that
  // reason `given` must not point into `info`.
  info = {};
  if (file.kind != DBOpenedKind::DataFile) return QMSetError(error::notSupported);
  if (auto e = file.fileDriver->FetchDataFileInfo(file.handle, info.table, given)) return e;
  if (auto e = requireFields(info.table, file.path)) return e;
  return file.fileDriver->FetchDataFileIndexInfo(file.handle, &info.table, info.indexes);
}

ErrorCode DBOpenTableByLocation(const std::shared_ptr<PhysDbDriver>& driver, const std::string& path,
                                const FileLogOn& logOn, DBOpenedTableInfo& info,
                                const TableDescription* given) {
  info = {};
  DBLogOnInfo opened;
  // The message gets folder and file name separately, but the caller receives the code of the
  // opening itself.
  if (auto e = DBOpenDataFile(driver, path, logOn, opened)) {
    DBShowOpenError(e, folderOf(path), fileNameOf(path));
    return e;
  }
  // A location that opened as something other than a data file is refused here by the test of its
  // kind.
  return DBFetchDataFileInfo(opened, info, given);
}

ErrorCode DBOpenServerTable(DBConnectionRecord& connection, const DBLogOnInfo& opened,
                            DBOpenedTableInfo& info, const DBServerTableOptions& options) {
  // As with a data file, neither `given` nor the caller's values may lie inside `info`, which is
  // emptied here.
  info = {};
  if (opened.kind != DBOpenedKind::ServerTable) return QMSetError(error::notSupported);
  if (auto e = describeServerFields(connection, opened, info, options)) {
    // The failure is kept aside first, because restoring the parameters may set an error of its
    // own. Afterwards it becomes the current error again.
    const QMErrorInfoPtr failure = QMMakeCurrentError(e);
    RestoreStoredProcParams(connection, procedureName(opened, info));
    return QMSetCurrentError(failure);
  }
  PhysSQLDriver& driver = *opened.session->driver;
  // A driver that has no such call does not spoil the description; the comment then simply stays
  // without an answer.
  if (auto e = driver.SQLFetchDataFileExtendedInfo(opened.handle, info.comment);
      e && e != error::notImplemented)
    return e;
  return driver.SQLFetchDataFileIndexInfo(opened.handle, &info.table, info.indexes);
}

ErrorCode DBFetchOpenedInfo(DBConnectionRecord& connection, const DBLogOnInfo& opened,
                            DBOpenedTableInfo& info) {
  if (opened.kind == DBOpenedKind::ServerTable) return DBOpenServerTable(connection, opened, info);
  return DBFetchDataFileInfo(opened, info);
}

bool DBHasOwnODBCPrompt(std::string_view dataSource) {
  // An empty name would leave the key of the parent that holds all data sources.
  if (dataSource.empty()) return false;
  const std::string key = "Software\\ODBC\\ODBC.INI\\" + std::string(dataSource);
  // Only the name part of the driver's path is compared, in upper case, so its folder does not
  // matter. A missing key or value gives an empty name.
  const std::string driver =
      upperText(QMSplitPath(registryText(HKEY_CURRENT_USER, key, "Driver").value_or("")).name);
  // An empty string is found in every text, so without this test an unknown data source would
  // count as listed.
  if (driver.empty()) return false;
  auto isListedIn = [&](std::string_view list) {
    // A plain search within the text, so the list may use any separator, and part of a listed name
    // matches as well.
    return upperText(list).find(driver) != std::string::npos;
  };
  return isListedIn(resourceText(textId::odbcDriverFiles)) ||
         isListedIn(registryText(HKEY_CURRENT_USER, "Software\\Brenlow Software\\DBDriverOptions",
                                 "NameOfDllHasPrompt")
                        .value_or(""));
}

}  // namespace vr

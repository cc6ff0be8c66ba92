// The settings in force. Groups are loaded on first use and written back when the engine stops. In
// thread-safe mode each thread works on a copy of its own. The stored values that it has changed return to
// the shared store when the thread ends, or when options are saved; of two changes to one value the later to
// return counts. Values that other programs have stored meanwhile stay, unless this one has changed them.
#pragma once
#include <memory>

#include "framework/options/database_options.h"
#include "framework/options/designer_options.h"
#include "framework/options/recent_strings.h"

namespace vr {

class OptionsStore {
 public:
  static OptionsStore& GetInstance();  // the calling thread's
  OptionsStore();
  // Makes a thread's copy, which must end before the shared store.
  explicit OptionsStore(OptionsStore& shared);
  ~OptionsStore();

  NewReportOptions& GetNewReportGroup();
  NewObjectOptions& GetNewObjectGroup();
  FormulaEditorOptions& GetFormulaEditorGroup();
  SQLEditorOptions& GetSQLEditorGroup();
  InsertFieldsSheetOptions& GetInsertFieldsGroup();
  SavedDataOptions& GetSavedDataGroup();
  ExportOptionsGroup& GetExportGroup();
  DatabaseOptionsGroup& GetDatabaseGroup();
  RecentStringList& GetRecentStringList();  // Also called GetFindOptions and GetDesignerFindSettings.

  void LoadAll();  // Loads all groups except the SQL editor's, which only that editor needs.
  // Saves the groups that were loaded, with the changes of all copies. The copies must not be in use
  // meanwhile.
  void SaveAll();
  void Clear();  // they are loaded again when they are asked for

  std::string dataDirectory, reportDirectory, exportDirectory;  // remembered until the program ends

 private:
  struct Groups;
  template <class G>
  G& group();
  void returnChanges();
  OptionsStore* const shared_ = nullptr;  // Only a copy has one.
  std::unique_ptr<Groups> groups_;
};

inline NewReportOptions& GetNewReportOptions() {
  return OptionsStore::GetInstance().GetNewReportGroup();
}
inline NewObjectOptions& GetNewObjectOptions() {
  return OptionsStore::GetInstance().GetNewObjectGroup();
}
inline FormulaEditorOptions& GetFormulaEditorOptions() {
  return OptionsStore::GetInstance().GetFormulaEditorGroup();
}
inline SQLEditorOptions& GetSQLEditorOptions() {
  return OptionsStore::GetInstance().GetSQLEditorGroup();
}
inline SavedDataOptions& GetSavedDataOptions() {
  return OptionsStore::GetInstance().GetSavedDataGroup();
}
inline ExportOptionsGroup& GetExportOptions() {
  return OptionsStore::GetInstance().GetExportGroup();
}
inline DatabaseOptionsGroup& GetDatabaseOptions() {
  return OptionsStore::GetInstance().GetDatabaseGroup();
}
inline RecentStringList& GetRecentStringList() {
  return OptionsStore::GetInstance().GetRecentStringList();
}

// The folders in which file dialogs begin. Setting keeps the folder of a path. While there is none, it is the
// DataDirectory of the options for data, and their ReportDirectory for the others.
std::string GetDataDirectory();
std::string GetReportDirectory();
std::string GetExportDirectory();
void SetDataDirectory(std::string_view path);
void SetReportDirectory(std::string_view path);
void SetExportDirectory(std::string_view path);  // empty: none

// Call it when the engine stops, and no other thread works in it.
void SaveOptions();
void FreeOptions();

}  // namespace vr

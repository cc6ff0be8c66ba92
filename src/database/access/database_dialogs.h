// What the database layer asks the user: one operation for each dialog. Each answers 0 when the user
// confirmed, error::userCancelled when not, and error::mainWindowNotFound when it needs the application's
// main window and there is none. A null owner stands for that window.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "database/access/registry/session_handle.h"
#include "framework/base/error.h"
#include "values/field_type.h"

namespace vr {

class DBOpenedDatabase;
class DictCatalog;
class DictDocument;
struct DBTableList;
class DSPromptingVarValue;
struct DBLogOnInfo;
struct DBTableRecord;
struct SQLGeneratedParts;
struct SQLUserParts;

struct DBFileFilter {
  std::string description, pattern;
  bool operator==(const DBFileFilter&) const = default;
};

// The filters of the dialog for a new database; the first has the user's own pattern.
std::vector<DBFileFilter> DBDatabaseFileFilters();

// A line of the list of server types.
struct DBServerChoice {
  std::string server, driverName;
  bool operator==(const DBServerChoice&) const = default;
};

// A line of the list of open sessions.
struct DBSessionChoice {
  std::string text;
  DBSessionHandle session = kNoSession;
};

// The "Choose SQL Table" dialog, which the one who wants a table makes.
class DBServerTableChooser {
 public:
  virtual ~DBServerTableChooser() = default;
  // Whether the log-on that comes first when there is no session offers to switch to data files.
  virtual bool WantsSwitch() const = 0;
  virtual void SetSessions(std::vector<DBSessionChoice>) = 0;
  // Lists the tables of the current session, and answers how many there are.
  virtual ErrorCode FillTableList(size_t& count) = 0;
  virtual void TakeOnlyTable() = 0;  // chooses it without running the dialog
  // The user may ask to switch to another way of choosing.
  virtual ErrorCode Run(CWnd* owner, bool& switchWanted) = 0;
};

// What the dialog that lists a report's tables is to do, and what it has done.
struct DatabaseLocationRequest {
  enum class Operation { Remove, SetLocation, SetAlias };
  Operation operation = Operation::SetLocation;
  CWnd* owner = nullptr;
  DBTableRecord* selected = nullptr;  // Null stands for the first table. It ends as the one last selected.
  DBTableList* locationChanges = nullptr;  // May be null. It gets the old and the new locations.
  bool propagated = false;                 // The user has let other tables follow a change.
  bool changed = false;                    // Some table has another location or driver.
};

// A field that the report uses, of a table that has changed.
struct DBFieldMapItem {
  std::string name, description;
  FieldType type = FieldType::String;
  std::optional<uint16_t> mappedTo;  // The field's position in the table as that is now.
};

// The bodies stand with the dialogs, in designer/. Tests override them, to answer in the user's place.
class DatabaseDialogs {
 public:
  virtual ~DatabaseDialogs() = default;

  // "Alias Name": the user confirms or edits a table's name.
  virtual ErrorCode ConfirmAlias(std::string& name);
  // "Choose Database File", for another place of a table's file. It starts at `path`.
  virtual ErrorCode ChooseFile(CWnd* owner, const std::vector<DBFileFilter>&, std::string& path);
  // The file dialog for a new database. In place of a file the user may ask for the explorer.
  virtual ErrorCode ChooseDatabase(CWnd* owner, const std::vector<DBFileFilter>&, std::string& path,
                                   bool& wantsExplorer);
  // The explorer, in which the user opens a database. Unless it is `done`, the user wants to go back.
  virtual ErrorCode ExploreDatabases(CWnd* owner, DBLogOnInfo& opened, bool& done);
  // The explorer, in which the user logs on and off. It is `shown` only when the application has an explorer
  // session that is not in use.
  virtual ErrorCode ExploreLogOns(bool& shown);
  // "Log On Server": `chosen` is a position in the list. The user may ask to switch to data files instead.
  virtual ErrorCode ChooseServer(CWnd* owner, const std::vector<DBServerChoice>&, size_t& chosen,
                                 bool& switchWanted);
  // "Enter Parameter Values": the user edits the values of a stored procedure.
  virtual ErrorCode EnterParameterValues(const std::vector<DSPromptingVarValue*>&);
  // Shows the text that a driver has made of a query.
  virtual ErrorCode ShowQueryText(const std::string& text);
  // "Show SQL Query": the user may edit the parts that go around the generated ones.
  virtual ErrorCode ShowSQLQuery(const SQLGeneratedParts&, SQLUserParts&);
  // "Remove Database from Report", "Set Location" or "Set Alias". It changes the tables in place, and counts
  // as confirmed when it has changed one.
  virtual ErrorCode EditTables(DBOpenedDatabase&, DatabaseLocationRequest&);
  // The explorer, in which the user adds tables to a report. Also: DBDefShowDataExplorer.
  virtual ErrorCode ExploreForReport(DBOpenedDatabase&);
  // "Map Fields": the user pairs the report's fields with those of the table as it is now, or leaves them.
  virtual ErrorCode MapFields(std::vector<DBFieldMapItem>&, const DBTableRecord& current);
  // The file dialog for an index file. It starts at `path`.
  virtual ErrorCode ChooseIndexFile(CWnd* owner, const std::string& title, const std::vector<DBFileFilter>&,
                                    std::string& path);
  // The view of a dictionary through which a report is to read. It asks only if there are several, and begins
  // with the one that is called like `view`, which may be null or of another dictionary.
  virtual ErrorCode ChooseView(CWnd* owner, DictCatalog&, DictDocument*& view);
  // "File Open", for a dictionary or a query. It starts at `path`.
  virtual ErrorCode ChooseDictionary(CWnd* owner, std::string& path);
  // The explorer and "Choose New Location", for the dictionary or query that a report reads through.
  virtual ErrorCode ChooseDocumentLocation(CWnd* owner, std::string& path);
};

// The dialogs in force. SetDatabaseDialogs answers those that were set before; null stands for the library's.
DatabaseDialogs& GetDatabaseDialogs();
DatabaseDialogs* SetDatabaseDialogs(DatabaseDialogs*);

}  // namespace vr

// The data sources that the designer can reach, as one tree, and what becomes of those that the user picks.
// It needs no window: a tree control only mirrors its nodes.
//
//   DataExplorerScope explorer({.database = &database});
//   ...                              // a dialog lets the user open, add and remove nodes
//   explorer->GetChoice().directory  // what was added or chosen last
//
// What has been fetched stays for the next use. All of it runs on the thread of the user interface.
#pragma once
#include "database/access/opened_database.h"
#include "designer/database/explorer/node.h"

namespace vr {

class CWnd;

class DataExplorerListener {
 public:
  // The explorer has added tables to the report, or removed some.
  virtual void OnTablesChanged(DBOpenedDatabase&) = 0;

 protected:
  ~DataExplorerListener() = default;
};

// What the explorer is opened for.
struct DataExplorerTask {
  enum class Mode : uint8_t { Tables = 0, LogOn = 2 };  // Nothing depends on the numbers.

  DBOpenedDatabase* database = nullptr;  // It gets the tables. Null stands for an empty one.
  DataExplorerListener* listener = nullptr;
  bool chooseOnly = false;  // Adding only logs on and records the choice.
  Mode mode = Mode::Tables;
  CWnd* owner = nullptr;  // of the dialogs that a node opens
};

// What was added or chosen last. Also: GetSelectedTableName, GetSelectedTableKind, GetSelectedDllName,
// GetSelectedDirectory, GetSelectedNodeKind, GetSelectedSessionIndex.
struct DataExplorerChoice {
  ExplorerNodeKind kind = ExplorerNodeKind::Root;  // Root: nothing
  std::string tableName;                           // empty when it is no table
  TableKind tableKind = TableKind::Recurring;
  std::string driverName;
  std::string directory;  // the path of a database file, a dictionary or a query
  std::string server, database, userName;
  DBSessionHandle session = kNoSession;  // of that server
};

// What a node is to do: open, or what its action of this kind says.
enum class ExplorerAction : uint8_t { Open, NewConnection, ConnectOption };

class DataExplorerSession {
 public:
  DataExplorerSession();
  ~DataExplorerSession();
  DataExplorerSession(const DataExplorerSession&) = delete;

  // ---- The use that is going on; see DataExplorerScope.

  const DataExplorerTask& GetTask() const { return task_; }
  DBOpenedDatabase& GetOpenedDatabase();
  // A dialog does this when it opens.
  void ResetSelection() { choice_ = {}; }
  const DataExplorerChoice& GetChoice() const { return choice_; }

  // ---- The tree

  // The root has the folders of the top level; the first of them has the open connections.
  ExplorerNode& GetRoot();
  // Forgets all nodes, so that all is fetched anew.
  void DiscardTree();

  // Lists what is in the node: the first time, and again when that may be out of date. The children that it
  // had are gone then. A node without any gets one that says so. A log-on that the user cancels answers
  // error::userCancelled. Also: AddDataSource, RefreshFolder.
  ErrorCode OpenNode(ExplorerNode&);
  // Does what the action says to the node above it: makes a new connection, or finds a file. Also:
  // AddDataSourceEx, ActivateNode.
  ErrorCode RunAction(const ExplorerNode& action);

  // ---- What the user picks. These go on after a failure, and answer the first; IsInUse of each node says
  // what has become of it. The listener hears of them at the end.

  // Adds tables, dictionaries and queries to the report, and logs on to servers. What fails is not the
  // choice; where the task is only to choose, success means that there is one.
  ErrorCode AddNodes(std::span<ExplorerNode* const>);
  // Removes tables from the report, and logs servers off.
  ErrorCode RemoveNodes(std::span<ExplorerNode* const>);

 private:
  friend class DataExplorerScope;

  void attach(const DataExplorerTask&);
  void detach(const DataExplorerTask& before);
  void buildRoot();
  ErrorCode fill(ExplorerNode&, ExplorerAction);
  bool isOutdated(const ExplorerNode&) const;
  ErrorCode addNode(ExplorerNode&);
  ErrorCode removeTable(const ExplorerNode&);
  void tellOfTables();
  void markAdded(ExplorerNode&) const;  // and the nodes below it

  DataExplorerTask task_;
  int scopes_ = 0;
  std::unique_ptr<DBOpenedDatabase> ownDatabase_;  // where the task has none
  DataExplorerChoice choice_;
  struct AddedTable {
    DataExplorerChoice choice;
    std::string alias;  // empty for a dictionary or a query
  };
  std::vector<AddedTable> added_;  // to this task's report

  // The last task. With another listener or choice the generation rises, and some folders are out of date.
  const void* lastListener_ = nullptr;  // It is only compared.
  bool lastChooseOnly_ = false;
  uint32_t generation_ = 0;
  std::unique_ptr<ExplorerNode> root_;
};

// While it lives, the session works for this task. Then it forgets the database, the listener and which
// tables were added.
class DataExplorerScope {
 public:
  explicit DataExplorerScope(const DataExplorerTask&);
  ~DataExplorerScope();
  DataExplorerScope(const DataExplorerScope&) = delete;

  // Whether there is one already. Its owner shows the explorer in a window of its own. Also: GetFlags,
  // SetFlags.
  static bool IsTaken();

  DataExplorerSession& operator*() const;
  DataExplorerSession* operator->() const { return &**this; }

 private:
  const DataExplorerTask before_;
};

}  // namespace vr

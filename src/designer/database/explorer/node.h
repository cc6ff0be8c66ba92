// A node of the explorer's tree of data sources. A node owns its children.
#pragma once
#include <memory>
#include <optional>
#include <span>

#include "database/access/registry/session_handle.h"
#include "database/drivers/driver_api.h"
#include "designer/database/explorer/properties.h"

namespace vr {

struct DBGlobalBuffer;
struct DBLogOnTexts;

enum class ExplorerNodeKind : int32_t {
  Root,
  NewConnection,  // an action: "Make New Connection", "Create New Data Source", "Find Database File"
  ConnectOption,  // an action: "Connect Using File Data Source"
  Server,         // a server, or a database file
  DriverEntry,    // a data source that a driver offers, or a group of them
  Folder,         // one of those at the top
  Table,          // a table, view or stored procedure
  TableGroup,     // "Tables" or "Stored Procedures", where there are both
  NoItems,        // A node that stands in for the children of a node without any.
  // Nothing depends on the number.
  BridgeSource = 10,
  BridgeCatalog,
  BridgeTable,
  DatabaseFile,  // a dictionary or a query, which is added as a whole
  FindDatabaseFile,
  FindQueryFile,
};

// What a folder is for. Only folders have a role, and the list of data sources within the documents.
enum class ExplorerRole : uint8_t {
  None,
  CurrentConnections,
  Favorites,
  History,
  Odbc,
  DatabaseFiles,
  MoreDataSources,
  Documents,  // dictionaries and queries
};

enum class ExplorerSourceType : uint8_t { Unknown, File, Server, Document };

class ExplorerNode {
 public:
  explicit ExplorerNode(ExplorerNodeKind, std::string name = {}, ExplorerRole = ExplorerRole::None);
  ~ExplorerNode();
  ExplorerNode(const ExplorerNode&) = delete;

  ExplorerNodeKind GetKind() const { return kind_; }
  ExplorerRole GetRole() const { return role_; }
  ExplorerRole GetTopRole() const;  // that of the folder at the top in which it lies

  const std::string& GetName() const { return name_; }
  void SetName(std::string);  // The node loses its description.
  const std::string& GetDescription() const { return description_; }
  void SetDescription(std::string description) { description_ = std::move(description); }
  // The mode is a value of the option "DisplayDBFieldBy": the name, the description, or both.
  std::string GetDisplayName(int displayMode) const;

  // The resource ids of its picture, and of the one for a node that is in use.
  uint32_t GetImage() const;
  uint32_t GetSelectedImage() const;
  // Whether it is a server that is logged on, or has been added to the report.
  bool IsInUse() const;
  // False for what is added, chosen or done as it is; otherwise it can be opened.
  bool HasChildren() const;

  // ---- The tree

  ExplorerNode* GetParent() const { return parent_; }  // The root and the folders below it have none.
  size_t GetChildCount() const { return children_.size(); }
  ExplorerNode& GetChild(size_t position) const { return *children_[position]; }
  ExplorerNode* FindChildByName(std::string_view) const;  // null when there is none
  // The child of that kind, and with that name; null when there is none.
  ExplorerNode* FindChild(ExplorerNodeKind, std::string_view name) const;

  ExplorerNode& AddChild(std::unique_ptr<ExplorerNode>);
  // Adds a child before the first one whose name is not less, whatever the letter case.
  ExplorerNode& AddSortedChild(std::unique_ptr<ExplorerNode>);
  // Appends children in the order of their names; of their descriptions, when those are wanted and there.
  void AddSortedChildren(std::vector<std::unique_ptr<ExplorerNode>>, bool byDescription);
  // Answers null when it is not a child.
  std::unique_ptr<ExplorerNode> RemoveChild(const ExplorerNode&);
  void DeleteChildren() { children_.clear(); }

  // Adds the action with this text as the first child, unless it is there already.
  void AddNewConnectionChild(uint32_t text = textId::makeNewConnection);
  void AddConnectOptionChild(uint32_t text = textId::connectWithDataLink);

  // ---- What leads to the data source. "Inherited" means: its own, or that of the nearest node above.

  void SetProperty(ExplorerProperty key, std::string value) { properties_.Set(key, std::move(value)); }
  void RemoveProperty(ExplorerProperty key) { properties_.Remove(key); }
  // The node's own property; null when it has none.
  const std::string* GetOwnProperty(ExplorerProperty key) const { return properties_.Find(key); }
  const std::string* GetProperty(ExplorerProperty) const;  // inherited; null when there is none
  std::string GetPropertyText(ExplorerProperty) const;     // inherited; empty when there is none
  const ExplorerProperties& GetOwnProperties() const { return properties_; }
  void SetProperties(ExplorerProperties properties) { properties_ = std::move(properties); }
  ExplorerProperties GetAllProperties() const;  // with all that are inherited

  ExplorerSourceType GetSourceType() const;  // inherited
  void SetSourceType(ExplorerSourceType);

  // The connect text with which its server was logged on; inherited, and null when there is none.
  std::shared_ptr<DBGlobalBuffer> GetData() const;
  // Replaces the data that the node inherits, where they stand. Without any, they are set here.
  void SetData(std::shared_ptr<DBGlobalBuffer>);
  void ClearData() { data_.reset(); }

  DBLogOnTexts GetLogOn() const;
  // The open session of this server: that of its last log-on, or another one that a log-on would take.
  // kNoSession without one, and for what is no server.
  DBSessionHandle FindSession() const;
  // Whether both lead to one server, as the same user.
  bool IsSameConnection(const ExplorerNode&, bool compareData = false) const;
  bool IsFavorite() const;  // one that the user has kept

  // ---- The session's notes

  bool expanded = false;
  TableKind tableKind = TableKind::Recurring;
  bool added = false;                    // The report has this table, dictionary or query.
  DBSessionHandle session = kNoSession;  // the server's, as of the last log-on
  uint32_t optionsChangeCount = 0;       // that of the database options when it was filled
  uint32_t fillGeneration = 0;           // that of the session when it was filled
  std::shared_ptr<void> bridge;          // what a BridgeSource stays connected through

 private:
  ExplorerNode& insertChild(size_t position, std::unique_ptr<ExplorerNode>);
  void addAction(ExplorerNodeKind, uint32_t text);
  const ExplorerNode* nodeWithData() const;

  const ExplorerNodeKind kind_;
  const ExplorerRole role_;
  std::string name_, description_;
  ExplorerNode* parent_ = nullptr;
  std::vector<std::unique_ptr<ExplorerNode>> children_;
  ExplorerProperties properties_;
  std::shared_ptr<DBGlobalBuffer> data_;
};

}  // namespace vr

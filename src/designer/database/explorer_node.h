// A node of the data explorer, as far as the tree that shows it needs it.
#pragma once
#include <cstdint>
#include <string>

namespace vr {

enum class ExplorerNodeKind : int32_t {
  Root,
  NewConnection,
  ConnectOption,
  Server,
  DriverEntry,
  Folder,
  Table,
  TableGroup,
  NoItems,  // It stands in for the children of a node that has none.
  BridgeSource = 10,
  BridgeCatalog,
  BridgeTable,
  DatabaseFile,
  FindDatabaseFile,
  FindQueryFile,
};

class ExplorerNode {
 public:
  virtual ~ExplorerNode() = default;

  virtual ExplorerNodeKind GetKind() const = 0;
  // The mode is a value of the option "DisplayDBFieldBy".
  virtual std::string GetDisplayName(uint16_t displayMode) const = 0;
  // The resource ids of its picture, and of the one for a connected server or an added table.
  virtual uint32_t GetImage() const = 0;
  virtual uint32_t GetSelectedImage() const = 0;

  virtual bool HasChildren() const = 0;  // It is true as well while they have not been fetched.
  virtual bool IsExpanded() const = 0;
  virtual ExplorerNode* GetParent() const = 0;  // The root and the folders below it have none.
  virtual size_t GetChildCount() const = 0;
  virtual ExplorerNode* GetChild(size_t position) const = 0;  // Null when it cannot be had.
};

}  // namespace vr

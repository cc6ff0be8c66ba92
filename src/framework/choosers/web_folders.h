// Web folders are the WebDAV folders that the desktop has mounted. They are read like any other folder; only
// their addresses tell where they really are.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/com/basics.h"

namespace vr {

bool WebFoldersAvailable();  // whether one is mounted

// A web folder, or an entry within one. The children of the root are the mounted folders.
class QMShellFolderNode {
 public:
  QMShellFolderNode() = default;  // the root

  // Reads the folder's children anew: folders first, then by name. After a failure it keeps those that it
  // had.
  HRESULT Enumerate();
  void DeleteChildren() { children.clear(); }
  int FindChild(std::string_view name) const;  // in other letter case if need be; -1: none
  bool HasChild(std::string_view name) const { return FindChild(name) != -1; }

  QMShellFolderNode* parent = nullptr;
  std::string name;
  std::string address;  // "https://example.com/reports"; empty for the root
  std::string path;     // where it is mounted; empty for the root
  bool isFolder = true;
  std::vector<std::unique_ptr<QMShellFolderNode>> children;
};

}  // namespace vr

// Finding the library of a driver, and what a server driver's library offers beside the driver itself.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "database/drivers/driver_api.h"
#include "platform/system/library.h"

namespace vr {

// The file that is loaded for a driver: "C:\APP\XQSODBC.DLL" gives "X2SODBC.DLL". The folder is dropped, so
// that a name from a report finds only what findLibrary allows.
std::string DBCompanionName(std::string_view driverName);

// The picture that a server driver has of its kind of database. Only tests ask for it.
class DBBitmapLibrary {
 public:
  // Null when the driver's library is missing, or lacks one of the two entries.
  static std::unique_ptr<DBBitmapLibrary> Open(std::string_view driverName);
  ~DBBitmapLibrary() { Close(); }

  // Answers whether the library gave both; only it knows their form. The picture lives until the next call of
  // any operation.
  bool Fetch(void*& owner, void*& picture);
  void FreeCurrent();
  void Close();

 private:
  using FetchEntry = DriverCode(void** owner, void** picture, char* work);
  using FreeEntry = DriverCode(void* picture, char* work);

  Library library_;
  FetchEntry* fetch_ = nullptr;
  FreeEntry* free_ = nullptr;
  void* current_ = nullptr;
};

struct DBTextGroup {
  uint32_t value = 0;  // A number of the caller's for the group, never 0.
  std::vector<std::string> texts;
  std::string name;
};

// Texts that are collected under names, such as the server types of each driver. Only tests use it.
class DBTextGroupList {
 public:
  const DBTextGroup* Find(std::string_view name) const;  // Letter case counts. Null when there is none.
  // A new group takes the value; an existing one keeps its own. Without a value or a name nothing is added.
  void AddText(std::string text, uint32_t value, std::string_view name);
  const std::vector<DBTextGroup>& groups() const { return groups_; }

 private:
  std::vector<DBTextGroup> groups_;
};

}  // namespace vr

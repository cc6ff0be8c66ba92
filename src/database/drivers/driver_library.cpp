#include "database/drivers/driver_library.h"

#include "framework/base/path.h"

namespace vr {

constexpr size_t kBitmapWorkSize = 260;  // A buffer that the library's entries expect as their last argument.

std::string DBCompanionName(std::string_view driverName) {
  std::string name = fileNameOf(driverName);
  if (name.size() > 1) name[1] = '2';  // "XQSODBC.DLL" is loaded as "X2SODBC.DLL".
  return name;
}

std::unique_ptr<DBBitmapLibrary> DBBitmapLibrary::Open(std::string_view driverName) {
  auto opened = std::make_unique<DBBitmapLibrary>();
  opened->library_ = Library(DBCompanionName(driverName));
  opened->fetch_ = opened->library_.entry<FetchEntry>("SQLFetchDatabasebitmap");
  opened->free_ = opened->library_.entry<FreeEntry>("SQLFreeDatabasebitmap");
  if (!opened->fetch_ || !opened->free_) return nullptr;
  return opened;
}

bool DBBitmapLibrary::Fetch(void*& owner, void*& picture) {
  owner = nullptr;
  picture = nullptr;
  if (!fetch_) return false;
  FreeCurrent();
  char work[kBitmapWorkSize] = {};
  fetch_(&owner, &picture, work);
  current_ = picture;
  return owner && picture;
}

void DBBitmapLibrary::FreeCurrent() {
  if (!current_) return;
  char work[kBitmapWorkSize] = {};
  free_(current_, work);
  current_ = nullptr;
}

void DBBitmapLibrary::Close() {
  FreeCurrent();
  fetch_ = nullptr;
  free_ = nullptr;
  library_ = {};
}

const DBTextGroup* DBTextGroupList::Find(std::string_view name) const {
  const auto group = std::ranges::find(groups_, name, &DBTextGroup::name);
  return group == groups_.end() ? nullptr : &*group;
}

void DBTextGroupList::AddText(std::string text, uint32_t value, std::string_view name) {
  if (!value || name.empty()) return;
  const auto group = std::ranges::find(groups_, name, &DBTextGroup::name);
  if (group == groups_.end())
    groups_.push_back({value, {std::move(text)}, std::string(name)});
  else
    group->texts.push_back(std::move(text));
}

}  // namespace vr

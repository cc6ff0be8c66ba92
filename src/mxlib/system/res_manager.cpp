#include "mxlib/system/res_manager.h"

#include <algorithm>
#include <atomic>

#include "mxlib/log/assertion.h"
#include "mxlib/system/helpers.h"
#include "mxlib/system/registry_key.h"
#include "platform/system/file.h"
#include "platform/system/library.h"
#include "platform/system/locale.h"
#include "platform/system/names.h"
#include "platform/window/resource_picture.h"

namespace vr {
namespace {

constexpr char kStringsBaseName[] = "stringres";
constexpr char kEnglish[] = "en";
constexpr int kLongestMessage = 256;

// The module with the texts is set once and never destroyed, because the logger needs texts while the program
// ends.
std::atomic<const SResManager::Module*> stringsLibrary;

std::optional<SResManager::Module> readModule(const std::string& folder,
                                              const std::string& translation = {}) {
  try {
    auto resources = loadResources(folder, translation);
    if (!resources) return {};
    return SResManager::Module{translation.empty() ? folder : folder + "/" + translation,
                               std::move(*resources)};
  } catch (const CResourceException&) {
    return {};
  }
}

// The folders that libraries may come from, the registered one first.
std::vector<std::string> stringsFolders() {
  std::string registered = SRegistryKey("Shared Tools\\Strings", kMakerKey).GetString("Path").native();
  std::vector<std::string> folders = libraryFolders();
  std::stable_partition(folders.begin(), folders.end(),
                        [&](auto& folder) { return sameFile(folder, registered); });
  return folders;
}

// Looks for an installed library, such as "stringres_de", and then for our own texts. The language is an
// abbreviated name, such as "DEU", or kEnglish. Installed libraries have its first letters in their names,
// our folders the language's code: for "JPN" these are "stringres_jp" and "ja".
std::optional<SResManager::Module> findModule(const SString& baseName, const std::string& language) {
  SString stem = baseName + "_" + lowerName(language.substr(0, 2));
  for (auto& folder : stringsFolders())
    if (auto module = readModule(MakePath({.folder = folder, .name = stem}).native())) return module;
  if (baseName != kStringsBaseName) return {};
  std::string translation = languageTag(language).substr(0, 2);
  if (translation.empty()) return {};
  // Our English texts lie in the folder itself, their translations in subfolders.
  return readModule(resourceFolder() + "-mxlib", translation == kEnglish ? "" : translation);
}

}  // namespace

void SResManager::Init() {
  if (stringsLibrary) return;
  // No lock is held meanwhile: loading may log, and the logger comes here under its own lock.
  auto loaded = LoadLibrary(kStringsBaseName);
  if (!loaded) return;
  static const auto& first = *new Module(std::move(*loaded));
  stringsLibrary = &first;
}

std::optional<SResManager::Module> SResManager::LoadLibrary(const SString& baseName) {
  auto module =
      findModule(baseName, GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_SABBREVLANGNAME).value_or(kEnglish));
  if (!module) module = findModule(baseName, kEnglish);
  static std::atomic<bool> reported;
  if (!module && !reported.exchange(true))
    SAssert(false, "resHandle", "Could not find string resource DLL. Some strings may not appear.");
  return module;
}

SString SResManager::GetLibraryPath() {
  const Module* module = stringsLibrary;
  return module ? module->path : SString();
}

SString SResManager::LoadString(uint32_t id) {
  Init();
  const Module* module = stringsLibrary;
  return module ? SString(module->resources.text(id).value_or("")).getLeft(kLongestMessage) : SString();
}

SString SResManager::LoadHTML(const Resources& module, uint16_t id) {
  const std::string* page = module.file(FileKind::Data, std::to_string(id));
  if (!page) return {};
  SAssert(!page->empty(), "dwResSize > 0");
  return *page;
}

std::optional<Bitmap> SResManager::LoadImage(const Resources& module, const SString& idOrName) {
  return LoadBitmap(module, idOrName.native(), FileKind::Picture);
}

std::optional<Bitmap> SResManager::LoadIcon(const Resources& module, const SString& idOrName) {
  return LoadBitmap(module, idOrName.native(), FileKind::Icon);
}

std::optional<Bitmap> SResManager::LoadCursor(const Resources& module, const SString& idOrName) {
  return LoadBitmap(module, idOrName.native(), FileKind::Cursor);
}

}  // namespace vr

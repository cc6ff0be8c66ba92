/*
 * Finds features by name and map files by file name. Names are compared in a reduced form, made by
 * comparableName both when a feature is added and when one is sought, so the two sides must keep
 * using the same function. Maps come from a list of folders in which the earlier folder wins, and
 * openMap keeps what it has read in a cache that all threads share.
 */
#include "plugins/map/vrmap/geography.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <filesystem>
#include <mutex>

#include "platform/base/text.h"
#include "platform/system/file.h"
#include "platform/system/library.h"
#include "platform/system/registry.h"

namespace vr::maps {

// "Côte d'Ivoire" becomes "cotedivoire": folding removes the case, NFKD splits ô into o and an
// accent, and the loop drops the accent, the apostrophe and the space. The loop steps by whole
// characters, as some take two UTF-16 units.
std::string comparableName(std::string_view name) {
  UErrorCode status = U_ZERO_ERROR;
  const icu::Normalizer2* parts = icu::Normalizer2::getNFKDInstance(status);
  if (U_FAILURE(status)) return std::string(name);
  icu::UnicodeString text = icu::UnicodeString::fromUTF8({name.data(), int32_t(name.size())});
  text = parts->normalize(text.foldCase(), status);
  const auto isAccent = [](UChar32 c) {
    return c >= 0x300 && c < 0x370;
  };
  std::string letters;
  for (int32_t i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
    const UChar32 c = text.char32At(i);
    // Marks that are no accents are vowels, as in Hindi, and tell names apart.
    if (!isAccent(c) && (u_isalnum(c) || U_GET_GC_MASK(c) & U_GC_M_MASK))
      appendCharacter(letters, char32_t(c));
  }
  return letters;
}

void Geography::add(Feature feature, const std::vector<std::string>& names) {
  const size_t number = features.size();
  // emplace does not replace, so the first feature of a shown name keeps it.
  byName_.emplace(comparableName(feature.name), number);
  for (const std::string& name : names) {
    const auto [known, isNew] = byOtherName_.emplace(comparableName(name), number);
    // The entry stays with npos instead of being erased, so a third feature with the same code
    // cannot claim it. A name that one feature repeats does no harm.
    if (!isNew && known->second != number) known->second = npos;
  }
  include(bounds, feature.shape.bounds);
  features.push_back(std::move(feature));
}

size_t Geography::find(std::string_view name) const {
  const std::string sought = comparableName(name);
  // Names of nothing but spaces or punctuation all reduce to an empty text and would otherwise
  // match one another.
  if (sought.empty()) return npos;
  if (const auto found = byName_.find(sought); found != byName_.end()) return found->second;
  const auto found = byOtherName_.find(sought);
  return found == byOtherName_.end() ? npos : found->second;
}

namespace {

constexpr char kMapEnding[] = "*.geojson";

std::vector<std::string> mapFolders() {
  std::vector<std::string> folders = {moduleFolder() + "/data/vrmap"};
  const auto listed = registryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "MapFolders");
  if (const auto* more = listed ? std::get_if<std::vector<std::string>>(&*listed) : nullptr)
    for (const std::string& folder : *more)
      if (folder.starts_with('/')) folders.push_back(folder);
  return folders;
}

// A null geography is kept too, so a damaged file is not read again until its time changes.
struct ReadFile {
  std::filesystem::file_time_type changed;
  std::shared_ptr<const Geography> geography;
};

std::shared_ptr<const Geography> readMap(const std::string& path, const std::string& fileName) try {
  CFile file(path, CFile::modeRead | CFile::shareDenyNone);
  std::string bytes(file.GetLength(), '\0');
  bytes.resize(file.Read(bytes.data(), bytes.size()));
  std::shared_ptr<Geography> geography = readGeography(bytes);
  if (!geography) return nullptr;
  geography->file = fileName;
  if (geography->name.empty()) geography->name = std::filesystem::path(fileName).stem();
  return geography;
} catch (const CFileException&) {
  return nullptr;
}

}  // namespace

// Of equal names only the first is listed, which agrees with openMap, where the first folder that
// has the file wins.
std::vector<std::string> mapFiles() {
  std::vector<std::string> files;
  for (const std::string& folder : mapFolders())
    for (std::string& name : filesIn(folder, kMapEnding))
      if (std::find(files.begin(), files.end(), name) == files.end()) files.push_back(std::move(name));
  return files;
}

std::shared_ptr<const Geography> openMap(std::string_view fileName) {
  static std::mutex reading;
  static std::unordered_map<std::string, ReadFile> known;
  for (const std::string& folder : mapFolders()) {
    // Only names that are listed are opened: a report cannot lead out of the folder.
    const std::vector<std::string> names = filesIn(folder, kMapEnding);
    if (std::find(names.begin(), names.end(), fileName) == names.end()) continue;
    const std::string path = folder + "/" + std::string(fileName);
    std::error_code failure;
    const auto changed = std::filesystem::last_write_time(path, failure);
    // The lock is held while the file is read, so two threads do not read the same map twice.
    // Replacing an entry leaves older geographies alive for the layers that still hold them.
    std::lock_guard lock(reading);
    const auto [file, isNew] = known.try_emplace(path);
    if (isNew || file->second.changed != changed)
      file->second = {changed, readMap(path, std::string(fileName))};
    return file->second.geography;
  }
  return nullptr;
}

}  // namespace vr::maps

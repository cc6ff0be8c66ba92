/*
 * Finds the folder of resource scripts for a library and a language, and loads it if its version
 * fits. LoadResourceDll picks the languages to try, TryLoadResourceDll goes from the full language
 * to its short form, and LoadResourceDllFile reads one folder and checks it. Errors are recorded
 * along the way, so the last attempt decides what the caller sees.
 */
#include "framework/app/resource_library.h"

#include "framework/app/system.h"
#include "framework/base/error.h"
#include "platform/system/file.h"
#include "platform/system/library.h"
#include "platform/system/locale.h"

namespace vr {
namespace {

std::string scriptsFolder(std::string_view baseName) {
  constexpr std::string_view kEnding = "_res_";
  std::string owner = libraryTitle(baseName);
  // The ending is dropped before the comparison, so the name of this library's resources matches
  // the title of its own file and leads to the plain folder.
  if (owner.ends_with(kEnding)) owner.resize(owner.size() - kEnding.size());
  return owner == libraryTitle(modulePath()) ? resourceFolder() : resourceFolder() + "-" + owner;
}

std::optional<Resources> readScripts(const std::string& folder, std::string_view language) {
  if (language.empty()) return {};
  auto translated = loadResources(folder, language);
  // Only English falls back to the scripts in the folder itself. For another language that would
  // pass off English texts as a translation, and the caller would not go on to its next choice.
  return translated || language != "en" ? std::move(translated) : loadResources(folder);
}

ErrorCode LoadResourceDllFile(Resources& out, std::string_view baseName, uint32_t expectedVersion,
                              std::string_view letters, std::string_view language) {
  std::string name = std::string(baseName).append(letters);
  std::optional<Resources> loaded;
  try {
    loaded = readScripts(scriptsFolder(baseName), language);
  } catch (const CResourceException& fault) {
    // The place of the fault goes into the error's text. Since nothing was loaded, the case then
    // ends like a missing folder, as libraryLoadFailed.
    name += ": " + fault.place;
  }
  if (!loaded) return QMSetError(error::libraryLoadFailed, 0, name);
  // A version of 0 is told apart from a wrong one by the inner error notSupported. The output is
  // assigned only after both checks.
  if (!loaded->version()) return QMSetError(error::libraryBindFailed, QMSetError(error::notSupported), name);
  if (loaded->version() != expectedVersion) return QMSetError(error::libraryBindFailed, 0, name);
  out = std::move(*loaded);
  return 0;
}

}  // namespace

bool HasTranslation(std::string_view baseName) {
  const std::string folder = scriptsFolder(baseName);
  const uint16_t hosts = QMFindLocaleAtom();
  for (const uint32_t language : {uint32_t(hosts ? hosts : LOCALE_USER_DEFAULT), LOCALE_USER_DEFAULT}) {
    const std::string tag = languageTag(QMGetLocaleLanguageAbbrev(language));
    // Tries the full tag and then the part before the hyphen, as de-DE and then de. The bare
    // folder is not tried, since its scripts are English.
    for (const std::string& name : {tag, tag.substr(0, tag.find('-'))})
      if (!name.empty() && fileExists(folder + "/" + name)) return true;
  }
  return false;
}

ErrorCode TryLoadResourceDll(Resources& out, std::string_view baseName, uint32_t expectedVersion,
                             std::string_view languageLetters) {
  std::string language = languageTag(languageLetters);
  ErrorCode e = LoadResourceDllFile(out, baseName, expectedVersion, languageLetters, language);
  // Only three letters have a shorter form to try: after DEU with de-DE comes DE with de.
  if (!e || languageLetters.size() != 3) return e;
  return LoadResourceDllFile(out, baseName, expectedVersion, languageLetters.substr(0, 2),
                             language.substr(0, language.find('-')));
}

ErrorCode LoadResourceDll(Resources& out, std::string_view baseName, uint32_t expectedVersion,
                          uint16_t language) {
  if (!language) language = QMFindLocaleAtom();
  std::string wanted = language ? QMGetLocaleLanguageAbbrev(language) : "";
  std::string users = QMGetLocaleLanguageAbbrev(LOCALE_USER_DEFAULT);
  if (!wanted.empty()) {
    ErrorCode e = TryLoadResourceDll(out, baseName, expectedVersion, wanted);
    // If the wanted language is also the user's, a second round would only repeat the same
    // failure.
    if (!e || wanted == users) return e;
  }
  if (users.empty()) return QMSetError(error::libraryBindFailed, 0, std::string(baseName));
  return TryLoadResourceDll(out, baseName, expectedVersion, users);
}

}  // namespace vr

/*
 * Loads texts from resource folders made for the test and checks which language is taken, how
 * versions are judged and which error remains when nothing fits. The fixture builds one small
 * module with a text file for all and one per language, and links it to where the loader looks.
 * Each language's text 1 is its own name, so reading that text shows which file was loaded.
 */
#include "framework/app/resource_library.h"

#include <unistd.h>

#include <filesystem>

#include "framework/app/message.h"
#include "framework/app/module_app.h"
#include "framework/app/system.h"
#include "support/folder.h"
#include "support/region.h"

using namespace vr;
namespace fs = std::filesystem;

namespace {
constexpr uint32_t kVersion = 0x08000000;
constexpr uint16_t kGerman = 7, kEnglish = 9, kSpanish = 10, kFrench = 12, kItalian = 16, kJapanese = 17,
                   kPortuguese = 22, kDutch = 19;

// The resource libraries of another module. Text 1 tells the language; only English has text 2.
struct Libraries {
  TestFolder folder;
  // The process number keeps test programs that run at the same time out of each other's folders.
  std::string owner = "test" + std::to_string(getpid());
  std::string baseName = owner + "_res_", link = resourceFolder() + "-" + owner;

  Libraries() {
    // The file above the language folders holds the English texts; it is the one place where text
    // 2 exists.
    writeFile(folder / "all.res", "version 8.0\nstrings\n  1 \"en\"\n  2 \"Page %1l\"\n");
    for (const char* language : {"de", "de-CH", "ja", "pt-BR"}) add(language, "version 8.0\n");
    add("fr", "version 7.0\n");
    add("es", "");
    add("nl", "nonsense\n");
    // The link stands beside the real resource folder, so the loader finds the module by its base
    // name alone. The destructor has to remove it, as it lies outside the test folder.
    fs::create_directory_symlink(folder.path, link);
  }
  ~Libraries() {
    fs::remove(link);
    // Loads that fail leave a current error on the thread, which would otherwise reach the next
    // test.
    QMClearError();
  }
  void add(const std::string& language, const std::string& head) {
    fs::create_directory(folder / language);
    writeFile(folder / (language + "/texts.res"), head + "strings\n  1 \"" + language + "\"\n");
  }
};
}  // namespace

TEST_CASE("The wanted language comes first, then the user's") {
  Libraries libraries;
  struct {
    uint16_t wanted;
    const char *user, *loaded;
    // The root takes the code declared before it, so a case names the root only where it differs,
    // and the two members must keep this order.
    ErrorCode code = 0, root = code;
  } cases[] = {
      {kGerman, "en_US", "de"},
      {kJapanese, "en_US", "ja"},
      {kPortuguese, "en_US", "pt-BR"},
      {kEnglish, "de_DE", "en"},
      {0, "de_CH", "de-CH"},
      {0, "de_AT", "de"},
      {0, "en_GB", "en"},
      {kItalian, "de_DE", "de"},
      {kFrench, "de_DE", "de"},
      {kItalian, "it_IT", "", error::libraryLoadFailed},
      {kFrench, "it_IT", "", error::libraryLoadFailed},
      {kDutch, "nl_NL", "", error::libraryLoadFailed},
      {kItalian, "fr_FR", "", error::libraryBindFailed},
      {kSpanish, "es_ES", "", error::libraryBindFailed, error::notSupported},  // it has no version
  };
  // French has version 7.0 and is passed over for German when the user is German. When both tries
  // fail, the code tells of the user's language: French wanted by an Italian user ends as a failed
  // load, Italian wanted by a French user as a failed bind. English does not step in.
  for (auto& c : cases) {
    CAPTURE(c.wanted);
    CAPTURE(c.user);
    UserRegion region(c.user);
    Resources loaded;
    CHECK(LoadResourceDll(loaded, libraries.baseName, kVersion, c.wanted) == c.code);
    CHECK(loaded.text(1).value_or("") == c.loaded);
    if (c.code) CHECK(QMGetCurrentError()->GetRootCode() == c.root);
  }
}

TEST_CASE("A host chooses the language by its environment") {
  Libraries libraries;
  // With both variables set German is loaded; Japanese shows only once 7 is gone. Both are unset
  // again because the environment belongs to the whole process.
  setenv("VRWLCID17", "", 1);
  setenv("VRWLCID7", "", 1);
  Resources loaded;
  CHECK(LoadResourceDll(loaded, libraries.baseName, kVersion) == 0);
  CHECK(loaded.text(1) == "de");
  unsetenv("VRWLCID7");
  CHECK(QMFindLocaleAtom() == kJapanese);
  unsetenv("VRWLCID17");
  CHECK(QMFindLocaleAtom() == 0);
}

TEST_CASE("The application loads its own texts and those of other modules") {
  Libraries libraries;
  QMModuleApp app;
  CHECK(app.LoadResourceLibrary("vrdsgnrt_res_", kVersion + 1) == error::libraryBindFailed);
  CHECK(app.LoadResourceLibrary("vrdsgnrt_res_", kVersion) == 0);
  CHECK(resourceText(error::diskFull.value) == "Disk full.");
  CHECK(app.RegisterResourceModule(libraries.baseName, kVersion, kGerman, 5) == 0);
  CHECK(QMLoadModuleFormattedString(1, 5) == "de");
  // The German file has no text 2, so the English one answers, with the 3 put in place of %1l.
  CHECK(QMLoadModuleFormattedString(2, 5, {3}) == "Page 3");
}

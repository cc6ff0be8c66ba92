/*
 * Runs the page translator against a small test library that writes the arguments it received into
 * the output file instead of real HTML. Reading that file back shows how page styles, toolbars,
 * links and group paths reach the library. The content of the input file makes the library refuse
 * or fail, and its call log shows when it was begun, closed and ended. A conversion needs a
 * successful Load first.
 */
#include "output/export/translator.h"

#include <filesystem>
#include <fstream>

#include "framework/app/module_app.h"
#include "framework/app/system.h"
#include "platform/system/registry.h"
#include "support/library_folders.h"

using namespace vr;

namespace {

struct Translation : TestLibraryFolders {
  const std::string input = first / "page.epf", output = first / "page.html", url = "http://host/r";
  Library library = install("translator", "translator32.so");
  // The installed file ends in ".so" while the translator is given a ".dll" name, so Load has to
  // find the one by the other.
  PageExportTranslator translator{"translator32.dll"};

  PageExportTranslator::Conversion request(bool links = false) { return {input, output, url, links}; }
  void give(const char* text) { std::ofstream(input) << text; }
  std::string result() const {
    std::ifstream file(output);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  // Asks through the fixture's own handle on the library, so the log can still be read after the
  // translator has unloaded.
  std::string calls() const { return library.entry<const char*()>("Calls")(); }
};

// Levels count from 1: for {2, 1} it enters 2 at level 1, then 1 at level 2, which the library is
// shown as "2-1".
GroupPath path(std::initializer_list<uint32_t> numbers) {
  GroupPath made;
  for (uint32_t number : numbers) made.enter(made.count + 1, number);
  return made;
}

}  // namespace

TEST_CASE("A page and a group tree become HTML by the library's hand") {
  Translation t;
  QMModuleApp app;
  app.registryKey = "Company";
  app.profileName = "Designer";
  // The pages below get their image folder from this registry value.
  setRegistryValue(HKEY_LOCAL_MACHINE, QMMakeMachineSettingsKey("VRImage"), "VRImagePath", "/srv/images");
  t.give("good");
  // Even good input fails as long as the library is not loaded.
  CHECK(t.translator.ConvertPage(t.request(), {}, vrPlainPageStyle, vrToolbarRefreshButton) == E_FAIL);
  REQUIRE(t.translator.Load() == S_OK);
  // Loading twice is allowed but begins the library once: the log holds a single "begin256 ".
  REQUIRE(t.translator.Load() == S_OK);
  CHECK(t.calls() == "begin256 ");

  // Of these rows only the second hands its toolbar on; with frames, the same 1 arrives as 0. The
  // link style is 5 without links, 4 with frames and 1 in the other two rows.
  const struct {
    bool links;
    VRHTMLPageStyle style;
    int32_t toolbar;
    const char* wanted;
  } kPages[] = {
      {false, vrPlainPageStyle, 3, "links0 style5 target - frame - open - images /srv/images look0 toolbar0"},
      {true, vrToolbarPageStyle, 1,
       "links1 style1 target - frame - open - images /srv/images look1 toolbar1"},
      {true, vrFramePageStyle, 1, "links1 style4 target - frame - open - images /srv/images look2 toolbar0"},
      {true, vrToolbarAtBottomPageStyle, 2,
       "links1 style1 target - frame - open - images /srv/images look4 toolbar0"},
  };
  for (auto& one : kPages) {
    CHECK(t.translator.ConvertPage(t.request(one.links), path({2, 1}), one.style,
                                   VRHTMLToolbarStyle(one.toolbar)) == S_OK);
    CHECK(t.result() == std::string("page of 2-1 at http://host/r ") + one.wanted);
  }
  // The second path, 0-4, arrives both as the tree's group and as the path to open. A tree gets no
  // image folder, although the registry names one.
  CHECK(t.translator.ConvertTotaller(t.request(true), path({0}), path({0, 4})) == S_OK);
  CHECK(t.result() ==
        "tree of 0-4 at http://host/r links1 style3 target _parent frame VantrelViewerPageFrame open 0-4 "
        "images - "
        "look0 toolbar0");
}

TEST_CASE("An export that the library refuses or cannot finish fails, and is closed if it began") {
  Translation t;
  REQUIRE(t.translator.Load() == S_OK);
  t.give("refused");
  CHECK(t.translator.ConvertTotaller(t.request(), {}, {}) == E_FAIL);
  t.give("damaged");
  CHECK(t.translator.ConvertTotaller(t.request(), {}, {}) == E_FAIL);
  t.give("good");
  // The input is good, so it is the page style 5 that fails. It does so without an export being
  // begun, or the log would hold a second "closed".
  CHECK(t.translator.ConvertPage(t.request(true), {}, VRHTMLPageStyle(5), vrToolbarRefreshButton) == E_FAIL);
  t.translator.Unload();
  CHECK(t.translator.ConvertTotaller(t.request(), {}, {}) == E_FAIL);
  t.translator.Unload();
  // The one "closed" belongs to the damaged export, since the refused one never began. The second
  // Unload adds no second "end".
  CHECK(t.calls() == "begin256 closed end ");
}

TEST_CASE("A library without the entries is let go, and one that is missing is reported") {
  Translation t;
  // A library made for another purpose serves as one that lacks the translator's entries. Load
  // still answers S_OK for it, and only the conversion fails.
  t.install("export_format", "noentries32.so");
  PageExportTranslator useless("noentries32.dll"), missing("nowhere32.dll");
  CHECK(useless.Load() == S_OK);
  CHECK(useless.ConvertTotaller(t.request(), {}, {}) == E_FAIL);
  CHECK(missing.Load() == E_FAIL);
}

// Exports into several files, and what they leave beside them.
#include "plugins/export/common/new_files.h"

#include <filesystem>

#include "support/accidents.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

std::vector<std::string> namesIn(const std::string& folder) {
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(folder))
    names.push_back(entry.path().filename());
  std::ranges::sort(names);
  return names;
}

}  // namespace

TEST_CASE("What a killed export leaves goes with the next one, and what another still writes stays") {
  const TestFolder folder;
  std::filesystem::create_directory(folder / ".~vr-export-settings");  // no folder of an export
  const pid_t killed = inChild([&] {
    NewFiles files(folder / "orders.html");
    writeFile(files.Add("orders.html"), "half a page");
    raise(SIGKILL);
  });
  waitpid(killed, nullptr, 0);
  REQUIRE(namesIn(folder / "").size() == 2);
  {
    NewFiles slow(folder / "slow.html");
    writeFile(slow.Add("slow.html"), "slow");
    {
      NewFiles quick(folder / "orders.html");
      writeFile(quick.Add("orders.html"), "whole");
      CHECK(namesIn(folder / "").size() == 3);  // with the folders of these two
      quick.Publish();
    }
    slow.Publish();
  }
  CHECK(namesIn(folder / "") == std::vector<std::string>{".~vr-export-settings", "orders.html", "slow.html"});
}

TEST_CASE("Behind a link, the file to which it leads is written over") {
  const TestFolder folder, site;
  writeFile(site / "index.html", "old");
  std::filesystem::create_symlink(site / "index.html", folder / "orders.html");
  NewFiles files(folder / "orders.html");
  writeFile(files.Add("orders.html"), "new");
  writeFile(files.Add("orders-2.html"), "second");
  files.Publish();
  CHECK(readFile(site / "index.html") == "new");
  CHECK(std::filesystem::is_symlink(folder / "orders.html"));
  CHECK(readFile(folder / "orders-2.html") == "second");
}

TEST_CASE("Files that are written over keep their rights") {
  using std::filesystem::perms;
  const TestFolder folder;
  writeFile(folder / "orders.html", "old");
  const perms privately = perms::owner_read | perms::owner_write;
  std::filesystem::permissions(folder / "orders.html", privately);
  NewFiles files(folder / "orders.html");
  writeFile(files.Add("orders.html"), "new");
  files.Publish();
  CHECK(readFile(folder / "orders.html") == "new");
  CHECK(std::filesystem::status(folder / "orders.html").permissions() == privately);
}

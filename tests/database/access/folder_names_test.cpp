/*
 * Checks that findNameInFolder returns a name as the disk spells it, or an empty text if none
 * matches. The files change between calls on the same folder, so an answer from an outdated
 * listing would show. The tests set the folder's modification time by hand, since that time may
 * fail to tell of a change.
 */
#include "database/access/folder_names.h"

#include <chrono>
#include <thread>

#include "support/folder.h"

using namespace vr;

TEST_CASE("A name is found in any letter case, also when it comes or goes after the folder was listed") {
  const TestFolder folder;
  const std::filesystem::path place = folder / "";
  // Dates the folder an hour back, so its last change no longer looks recent. It must follow
  // writeFile, which renews the time.
  const auto settle = [&] {
    std::filesystem::last_write_time(place,
                                     std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
  };
  writeFile(folder / "shop.db", "");
  settle();
  CHECK(findNameInFolder(place, "SHOP.DB") == "shop.db");
  CHECK(findNameInFolder(place, "T.DBF") == "");
  writeFile(folder / "t.dbf", "");
  CHECK(findNameInFolder(place, "T.DBF") == "t.dbf");
  writeFile(folder / "T.dbf", "");
  settle();
  // Neither file is spelled as asked, so both match equally; "T" sorts before "t".
  CHECK(findNameInFolder(place, "t.DBF") == "T.dbf");  // the first by name
  std::filesystem::remove(folder / "T.dbf");
  CHECK(findNameInFolder(place, "T.DBF") == "t.dbf");
  CHECK(findNameInFolder(place / "gone", "T.DBF") == "");
}

TEST_CASE("A folder whose time does not tell of a change is listed anew all the same") {
  using namespace std::chrono_literals;
  using Clock = std::filesystem::file_time_type::clock;
  const auto now = std::chrono::floor<std::chrono::seconds>(Clock::now());
  const struct {
    std::filesystem::file_time_type changed;
    std::chrono::milliseconds wait;
  } cases[] = {
      {now, 0ms},                // Its clock knows whole seconds only.
      {now - 1h + 5ms, 2100ms},  // It is that of a server which keeps the time.
  };
  for (const auto& [changed, wait] : cases) {
    CAPTURE(wait.count());
    const TestFolder folder;
    const std::filesystem::path place = folder / "";
    std::filesystem::last_write_time(place, changed);
    CHECK(findNameInFolder(place, "T.DBF") == "");
    writeFile(folder / "t.dbf", "");
    // Adding the file renewed the folder's time. Setting the old value again leaves nothing in the
    // time that betrays the new file.
    std::filesystem::last_write_time(place, changed);
    std::this_thread::sleep_for(wait);
    CHECK(findNameInFolder(place, "T.DBF") == "t.dbf");
  }
}

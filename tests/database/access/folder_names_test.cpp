#include "database/access/folder_names.h"

#include <chrono>

#include "support/folder.h"

using namespace vr;

TEST_CASE("A name is found in any letter case, also when it comes or goes after the folder was listed") {
  const TestFolder folder;
  const std::filesystem::path place = folder / "";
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
  CHECK(findNameInFolder(place, "t.DBF") == "T.dbf");  // the first by name
  std::filesystem::remove(folder / "T.dbf");
  CHECK(findNameInFolder(place, "T.DBF") == "t.dbf");
  CHECK(findNameInFolder(place / "gone", "T.DBF") == "");
}

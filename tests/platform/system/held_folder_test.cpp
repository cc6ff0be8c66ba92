/*
 * Checks that making a held folder clears away what a dead process left under the same start, but
 * spares folders that were given away, are still held or were never locked.
 */
#include "platform/system/held_folder.h"

#include <sys/stat.h>

#include "platform/system/file.h"
#include "support/accidents.h"
#include "support/folder.h"

using namespace vr;

TEST_CASE("What a killed program has left in its folders goes with the next one's first, and nothing else") {
  const TestFolder temporary;
  const std::string start = temporary / "~vr";
  const auto makeAndDie = [&](bool givesAway) {
    const pid_t process = inChild([&] {
      const std::string folder = makeHeldFolder(start);
      writeFile(folder + "/page", "1");
      if (givesAway) giveHeldFolderAway(folder);
    });
    waitpid(process, nullptr, 0);
  };
  makeAndDie(true);
  makeAndDie(false);
  const std::string others = temporary / "~vr123456";  // by somebody who holds no lock
  mkdir(others.c_str(), 0700);
  CHECK(filesIn(temporary.path, "*").size() == 3);

  const std::string ours = makeHeldFolder(start);
  // The abandoned folder has gone and ours has come: again three, with the given away and the
  // unlocked one.
  CHECK(filesIn(temporary.path, "*").size() == 3);
  CHECK(fileExists(others));
  makeAndDie(false);  // He looks for what others have left, too.
  CHECK(fileExists(ours));
  removeHeldFolder(ours);
  CHECK(!fileExists(ours));
}

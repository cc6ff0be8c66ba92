// Programs that call anything at any moment. VR_SEEDS=FIRST-LAST runs some of them again, or many more; then
// each call is shown before it is made.
#include <filesystem>

#include "host_reports.h"
#include "random_host.h"
#include "support/folder.h"
#include "support/seeds.h"
#include "support/slow_clock.h"

using namespace vr;

TEST_CASE("Each call does its work or is refused, whatever runs at that moment") {
  const TestFolder folder("/dev/shm");
  const client::Application application = client::Application::create();
  designHostReports(application, folder.path);
  const SlowClock clock(300);
  // With the sixth, data are discarded that only a page still uses, which goes with them. With the last one,
  // an object is removed that somebody is inserting with a group.
  forEachSeed({1, 2, 3, 4, 5, 6000667, 10000139}, [&](uint32_t seed) {
    const std::filesystem::path own = folder / "host";
    std::filesystem::create_directory(own);
    std::filesystem::current_path(own);
    setenv("HOME", own.c_str(), 1);  // where dialogs propose to put files
    RandomHost host(application, seed, areSeedsAsked());
    host.Run(12);
    CHECK(host.GetUnclear() == "");
    std::filesystem::current_path("/");
    std::filesystem::remove_all(own);
  });
}

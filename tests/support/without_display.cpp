/*
 * Starts this program's own executable again through env, without the display variables.
 */
#include "support/without_display.h"

#include <unistd.h>

#include "support/folder.h"

void runWithoutDisplay(const std::string& testCases) {
  // By number, since /proc/self/exe in env's process would be env itself.
  const std::string program = "/proc/" + std::to_string(getpid()) + "/exe";
  outputOf(
      {"env", "-u", "DISPLAY", "-u", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM=", program, "-tc=" + testCases});
}

/*
 * Puts shell scripts named lpstat, lpoptions and lp in a test folder and places that folder first
 * in PATH, so that printing finds them before the system's own. The lp script leaves its arguments
 * and the printed file in the folder for the test to read, and write lets a test add a script or
 * replace one.
 */
#include "support/print_programs.h"

#include <cstdlib>
#include <filesystem>

PrintPrograms::PrintPrograms() {
  // The printers are listed only if the first argument is -e; otherwise the script prints nothing
  // and fails.
  write("lpstat", "[ \"$1\" = -e ] && printf 'Office\\nPDF\\nLabel_2\\n'");
  // The asterisk marks the current choice of each option, here A4 and Auto.
  write("lpoptions",
        "echo 'PageSize/Media Size: Letter *A4'; echo 'InputSlot/Media Source: *Auto Upper Photo'");
  // The empty loop leaves the last argument in "last", which is taken as the file to print and
  // copied to "printed". If a file named "broken" exists in the folder, lp still records
  // everything but prints no request id and exits with 1.
  write("lp", "printf '%s\\n' \"$@\" >" + path + "/arguments; for last; do :; done; cat \"$last\" >" + path +
                  "/printed; [ ! -e " + path + "/broken ] && echo 'request id is Office-1 (1 file(s))'");
  setenv("PATH", (path + ":" + getenv("PATH")).c_str(), 1);
  // Temporary files go to a folder of their own, apart from the scripts and what they record.
  setenv("TMPDIR", (path + "/spool").c_str(), 1);
  std::filesystem::create_directory(*this / "spool");
}

void PrintPrograms::write(const std::string& name, const std::string& script) {
  writeFile(*this / name, "#!/bin/sh\n" + script + "\n");
  // A script can be started by name only if it is executable; 0700 grants that to the owner alone.
  std::filesystem::permissions(*this / name, std::filesystem::perms(0700));
}

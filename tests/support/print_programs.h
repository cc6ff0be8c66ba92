// Programs that stand for those of the system's printing: they note their arguments and keep the file. The
// list of printers is remembered for a while, so a test that uses them needs a test program of its own.
#pragma once
#include <cstdlib>
#include <filesystem>

#include "support/folder.h"

struct PrintPrograms : TestFolder {
  PrintPrograms() {
    write("lpstat", "[ \"$1\" = -e ] && printf 'Office\\nPDF\\nLabel_2\\n'");
    write("lpoptions",
          "echo 'PageSize/Media Size: Letter *A4'; echo 'InputSlot/Media Source: *Auto Upper Photo'");
    write("lp", "printf '%s\\n' \"$@\" >" + path + "/arguments; for last; do :; done; cat \"$last\" >" +
                    path + "/printed; [ ! -e " + path + "/broken ]");
    setenv("PATH", (path + ":" + getenv("PATH")).c_str(), 1);
    setenv("TMPDIR", (path + "/spool").c_str(), 1);
    std::filesystem::create_directory(*this / "spool");
  }
  void write(const std::string& name, const std::string& script) {
    writeFile(*this / name, "#!/bin/sh\n" + script + "\n");
    std::filesystem::permissions(*this / name, std::filesystem::perms(0700));
  }
};

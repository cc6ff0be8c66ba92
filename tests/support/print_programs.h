// Programs that stand for those of the system's printing: they note their arguments and keep the file. The
// list of printers is remembered for a while, so a test that uses them needs a test program of its own.
#pragma once

#include "support/folder.h"

struct PrintPrograms : TestFolder {
  PrintPrograms();
  void write(const std::string& name, const std::string& script);
};

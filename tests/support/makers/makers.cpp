/*
 * Passes the lines to a Python script through a file in a temporary folder.
 */
#include "support/makers/makers.h"

#include "support/folder.h"

void makeFile(const std::string& maker, const std::string& lines, const std::string& path) {
  const TestFolder folder;
  writeFile(folder / "lines", lines);
  // -B keeps Python from writing bytecode into the source folder.
  outputOf({kSystemPython, "-B", sourceFolder() + "/tests/support/makers/" + maker + ".py", folder / "lines",
            path});
}

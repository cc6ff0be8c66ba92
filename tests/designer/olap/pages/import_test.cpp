// Grid layouts of another tool, by a library that a test installs.
#include "designer/olap/pages/import_grid_format.h"
#include "platform/window/standard_dialogs.h"
#include "shown_page.h"
#include "support/library_folders.h"

using namespace vr;

namespace {

struct Import : TestLibraryFolders, OlapPages {
  Import() { install("grid_layouts", "ImpQRV.so"); }

  // Writes the lines to a file and imports it. The path is filled in, so no file dialog is needed;
  // the test that cancels passes an empty one.
  ErrorCode run(const std::string& lines) {
    writeFile(folder / "grid.txt", lines);
    std::string path = folder / "grid.txt";
    return ImportOLAPGridFormat(nullptr, data, path);
  }
  // "Date 2-2 (1)" for each dimension: its generations, and how many members are listed.
  std::string side(Axis axis) const {
    std::string text;
    for (const auto& selection : data.choice().dimensions[axis])
      addWord(text, selection->dimension + ' ' + std::to_string(selection->firstGeneration) + '-' +
                        std::to_string(selection->lastGeneration) + " (" +
                        std::to_string(selection->members.size()) + ')');
    return text;
  }
  std::string grid() const { return side(Axis::Rows) + " / " + side(Axis::Columns) + " / " + slices(); }

  TestFolder folder;
};

}  // namespace

// Weather is not in the cube and vanishes from rows and slices alike. Region gets generation 2
// from its two countries, while Product in mode 0 lists no members and spans generations 1 to 3.
// Date has lost its column and becomes a slice, and the slice on Region is dropped because Region
// is a row.
TEST_CASE("A layout brings its dimensions, members and slices; what the cube lacks is left out") {
  Import import;
  const QMErrorInfoPtr earlier = QMGetCurrentError();
  CHECK(CanImportOLAPGridFormat());
  CHECK(import.run("layout\n"
                   "row|Weather|1|\\\\Weather\n"
                   "row|Region|1|\\\\Region\\\\France|\\\\Region\\\\Germany\n"
                   "column|Product|0\n"
                   "slice|Measures|\\\\Orders\n"
                   "slice|Region|\\\\Region\\\\France\n"
                   "slice|Weather|\\\\Weather\n") == 0);
  CHECK(import.grid() == "Region 2-2 (2) / Product 1-3 (0) / Measures=Orders Date=Date");
  // Names that the cube lacks must not leave an error behind after a successful import.
  CHECK(QMGetCurrentError() == earlier);
}

TEST_CASE("Members come in batches") {
  // The counts lie just below, at and just above 256, so a last batch that is full, or holds a
  // single member, is covered. The same country is repeated, and each repeat counts.
  for (const size_t count : {255, 256, 257}) {
    Import import;
    std::string line = "row|Region|1";
    for (size_t i = 0; i < count; ++i) line += "|\\\\Region\\\\France";
    CHECK(import.run("layout\n" + line + '\n') == 0);
    CHECK(import.side(Axis::Rows) == "Region 2-2 (" + std::to_string(count) + ")");
  }
}

// All attempts share one expert, so a change left by any of them would show in the last
// comparison.
TEST_CASE("A layout that cannot be read changes nothing") {
  Import import;
  const std::string before = import.grid();
  CHECK(import.run("") == error::importOpenFailed);
  CHECK(import.run("other\n") == error::importInvalidFormat);
  // Mode 1 takes its generations from the listed members, and here there are none.
  CHECK(import.run("layout\nrow|Region|1\n") == error::generationCountFailed);
  CHECK(import.run("fails 80040509\n") == error::notSupported);
  CHECK(import.run("fails 8004050A\n") == error::importUnknownError);
  DialogScript(kFileDialog).press(IDCANCEL).queue();
  std::string path;
  CHECK(ImportOLAPGridFormat(nullptr, import.data, path) == error::userCancelled);
  CHECK(DialogScript::failures() == "");
  CHECK(import.grid() == before);
}

TEST_CASE("Without its library, or with one that lacks an entry, nothing can be imported") {
  OlapPages pages;
  std::string path = "grid.txt";
  CHECK_FALSE(CanImportOLAPGridFormat());
  CHECK(ImportOLAPGridFormat(nullptr, pages.data, path) == error::importUnknownError);
  TestLibraryFolders folders;
  // This library has the expected file name but not the entries. CanImportOLAPGridFormat is
  // satisfied with it; the import itself fails.
  folders.install("sample", "ImpQRV.so");
  CHECK(CanImportOLAPGridFormat());
  CHECK(ImportOLAPGridFormat(nullptr, pages.data, path) == error::importUnknownError);
}

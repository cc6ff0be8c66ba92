// Importing a pick list of 60,000 lines in alphabetical order. The peer reads the file, cuts it into lines
// and sorts them by std::stable_sort with the same comparison.
#include "designer/parameters/values/pick_list.h"

#include <fstream>

#include "compare.h"
#include "support/folder.h"

using namespace vr;

static constexpr size_t kLines = 60'000;

int main() {
  keepFreedMemory();
  const TestFolder folder;
  const std::string path = folder / "towns.txt";
  std::string file = "%%%%Sort\taa\r\n";
  for (size_t i = 0; i < kLines; ++i)
    file +=
        "Town " + std::to_string(i * 7919 % kLines) + "\tThe place of visitor " + std::to_string(i) + "\r\n";
  writeFile(path, file);

  compare(
      "pick_list", "stable_sort",
      [&] {
        CPickList list({.type = FieldType::String}, false);
        must(list.ImportFile(path));
        must(list.values.size() == kLines);
      },
      [&] {
        std::ifstream input(path);
        std::vector<std::string> lines;
        for (std::string line; std::getline(input, line);) lines.push_back(line.substr(0, line.find('\t')));
        std::ranges::stable_sort(lines, [](auto& a, auto& b) { return QMStrCmp(a, b) < 0; });
        must(lines.size() == kLines + 1);
      });
}

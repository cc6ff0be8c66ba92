// Files of a test: a folder that is gone afterwards, and where the checkout and the test modules lie.
#pragma once
#include <string>
#include <string_view>
#include <vector>

class TestFolder {
 public:
  TestFolder() : TestFolder("/tmp") {}
  explicit TestFolder(const std::string& within);
  ~TestFolder();
  TestFolder(const TestFolder&) = delete;
  std::string operator/(std::string_view name) const { return path + "/" + std::string(name); }
  std::string path;
};
std::string readFile(const std::string& path);  // throws when it is not there
void writeFile(const std::string& path, std::string_view bytes);
std::string sourceFolder();                     // the checkout
std::string modulePath(std::string_view name);  // tests/**/NAME.module.cpp, built
// Runs a program by its argument list; answers what it printed. Throws when it is missing or fails.
std::string outputOf(const std::vector<std::string>& arguments);
// Runs cases of this program, also skipped ones, beside a copy of the system that lacks one library, as
// "vrmap.so".
std::string outputWithout(std::string_view library, const std::string& testCases);
// Splits what a database's program has printed: the byte 1F stands between columns, and 1E or 00 ends a row.
std::vector<std::vector<std::string>> splitRows(std::string_view output);

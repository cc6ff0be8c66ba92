// Which file a printer has written that writes files: it gives each a new name, and tells nobody.
#pragma once
#include <set>
#include <string>
#include <vector>

class PrintedFile {
 public:
  PrintedFile();             // before the print
  std::string path() const;  // after it; empty: there is none
 private:
  std::set<std::string> files() const;

  std::vector<std::string> folders_;  // where printers write
  std::set<std::string> before_;
};

// Which file a printer has written that writes files: it gives each a new name, and tells nobody.
#pragma once
#include <set>
#include <string>

class PrintedFile {
 public:
  PrintedFile();             // before the print
  std::string path() const;  // after it; empty: there is none
 private:
  const std::set<std::string> before_;
};

#pragma once
#include <sstream>

#include "support/folder.h"

// The lines of each page, with one blank between their words.
inline std::vector<std::vector<std::string>> linesOfPdf(const std::string& path) {
  std::vector<std::vector<std::string>> pages;
  std::istringstream all(outputOf({"pdftotext", "-layout", path, "-"}));
  for (std::string page; std::getline(all, page, '\f');) {
    pages.emplace_back();
    std::istringstream lines(page);
    for (std::string line; std::getline(lines, line);) {
      std::istringstream words(line);
      std::string joined;
      for (std::string word; words >> word;) joined += (joined.empty() ? "" : " ") + word;
      if (!joined.empty()) pages.back().push_back(joined);
    }
  }
  return pages;
}

/*
 * Prints a report to a PDF in a temporary folder and returns its text as pages of lines, so that
 * tests can compare plain strings whatever the spacing of the layout.
 */
#pragma once
#include <sstream>

#include "model/IReport.h"
#include "support/folder.h"
#include "support/orders_report.h"
#include "support/test_report.h"

// The lines of each page, with one blank between their words.
inline std::vector<std::vector<std::string>> linesOfPdf(const std::string& path) {
  std::vector<std::vector<std::string>> pages;
  std::istringstream all(outputOf({"pdftotext", "-layout", path, "-"}));
  for (std::string page; std::getline(all, page, '\f');) {
    // The page is added before its lines are read, so a blank page still counts and later pages
    // keep their index.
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

// Prints the report into a new file.
inline std::vector<std::vector<std::string>> printedLines(vr::TestReport& report) {
  const TestFolder folder;
  const std::string path = folder / "printed.pdf";
  vr::choosePdf(report.definition(), path);
  vr::PrintExportJob* job = nullptr;
  vr::must(report.document().GetPrintExportJob(job));
  const vr::Variant missing;
  if (job->PrintOut(vr::Variant(false), missing, missing, missing, missing, vr::IReport::iid) != vr::S_OK)
    throw std::runtime_error("the report was not printed");
  // The text is read while folder is still in scope, since the PDF lies in it.
  return linesOfPdf(path);
}

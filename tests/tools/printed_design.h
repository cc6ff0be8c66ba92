#pragma once
#include <cstdio>
#include <filesystem>

#include "client/Application.h"

namespace vr {

// Prints a saved report to a PDF beside it, and names the file.
inline void printDesign(const client::Application& application, const std::filesystem::path& design) {
  const std::string pdf = std::filesystem::path(design).replace_extension("pdf");
  const client::Report report = application.OpenReport(design);
  report.setDisplayProgressDialog(false);
  report.SelectPrinter("PDF", "PDF", pdf);
  report.PrintOut(false);
  printf("Printed %d pages\n  %s\n", report.PrintingStatus().NumberOfPages(), pdf.c_str());
}

}  // namespace vr

/*
 * Finds the file of a print by listing the PDF files in the folders that are printers' ports, once
 * before and once after.
 */
#include "designer/printed_file.h"

#include "platform/print/printer.h"
#include "platform/system/file.h"

using namespace vr;

static std::set<std::string> filesOfPrinters() {
  std::set<std::string> files;
  for (const PrinterInfo& printer : printers()) {
    const auto place = fileStatus(printer.port);
    if (!place || !place->isFolder) continue;
    for (const std::string& name : filesIn(printer.port, "*.pdf")) files.insert(printer.port + "/" + name);
  }
  return files;
}

PrintedFile::PrintedFile() : before_(filesOfPrinters()) {}

std::string PrintedFile::path() const {
  // Of several new files, the first in sorted order is the answer.
  for (const std::string& file : filesOfPrinters())
    if (!before_.contains(file)) return file;
  return "";
}

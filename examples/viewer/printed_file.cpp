/*
 * Finds a printer's output by comparing two listings: the constructor keeps the PDF files that are
 * there, and path returns one that has come since. An object thus serves for one print.
 */
#include "viewer/printed_file.h"

#include "platform/print/printer.h"
#include "platform/system/file.h"

using namespace vr;

PrintedFile::PrintedFile() {
  for (const PrinterInfo& printer : printers())
    if (const auto place = fileStatus(printer.port); place && place->isFolder)
      folders_.push_back(printer.port);
  // Must follow the loop, because files looks only into the folders gathered there.
  before_ = files();
}

std::set<std::string> PrintedFile::files() const {
  std::set<std::string> all;
  for (const std::string& folder : folders_)
    for (const std::string& name : filesIn(folder, "*.pdf")) all.insert(folder + "/" + name);
  return all;
}

std::string PrintedFile::path() const {
  // Of several new files, the first in the order of their paths is returned.
  for (const std::string& file : files())
    if (!before_.contains(file)) return file;
  return "";
}

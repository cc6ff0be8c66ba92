// Tells a destination what the format is going to write.
#pragma once
#include <deque>
#include <string>
#include <vector>

#include "output/export/export_api.h"

namespace vr {

class RDReportDocument;

// What the report's file is called; for a report without one, what it would be called.
std::string reportFileNameOf(RDReportDocument&);

class ExportFormatDescription {
 public:
  ExportFormatDescription(RDReportDocument&, const ExportFormatInfo&, ExportHandle, const ExportFileList*);
  ExportFormatDescription(const ExportFormatDescription&) = delete;
  const ExportFormatOutput& GetRecord() const { return record_; }
  // Call it again when the library's list has grown: it adds only the new files.
  void AddFiles(const ExportFileList*);

 private:
  const char* keep(std::string);  // The copy lives as long as this description.
  const char* keep(const char* text) { return text ? keep(std::string(text)) : nullptr; }

  const std::string baseName_;  // of the report's file
  std::deque<std::string> texts_;
  std::deque<ExportFileSpec> files_;
  std::deque<std::vector<const ExportFileSpec*>> lists_;  // A destination may have kept any of them.
  ExportFormatOutput record_;
};

}  // namespace vr

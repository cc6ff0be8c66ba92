// The modules export_format and export_destination are small libraries: the one writes the lines per page
// that it is told, the other puts the file where it is told. A test decides what their user answers.
#pragma once
#include <string>
#include <vector>

#include "output/export/export_api.h"
#include "output/export/options_api.h"

struct ExportPuppet {
  int32_t initialize = 0;
  uint16_t version = vr::kExportVersion500;
  std::vector<vr::ExportFormatInfo> formats;
  std::vector<vr::ExportDestinationInfo> destinations;
  uint16_t callerFreesOptions = 1;

  // ---- The user of its options dialog
  int32_t answer = vr::kExportDone;
  uint16_t linesPerPage = 0;
  std::string path;

  std::string log;
  void note(const std::string& event) { log += (log.empty() ? "" : " ") + event; }
};

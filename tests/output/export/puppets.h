// The modules export_format and export_destination answer what a test tells them, and note what they are
// asked.
#pragma once
#include <string>
#include <vector>

#include "output/export/export_api.h"

struct ExportPuppet {
  int32_t initialize = 0;
  uint16_t version = vr::kExportVersion500;
  std::vector<vr::ExportFormatInfo> formats;
  std::vector<vr::ExportDestinationInfo> destinations;
  uint16_t callerFreesOptions = 1;
  std::string log;

  void note(const std::string& event) { log += (log.empty() ? "" : " ") + event; }
};

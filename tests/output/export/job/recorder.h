// The modules export_recorder, older_recorder and export_receiver are libraries that do as a test says, and
// note what they are asked.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "output/export/export_api.h"

struct ExportRecorder {
  // ---- What it is
  uint16_t version = vr::kExportVersion800;
  vr::ExportFormatInfo format{.name = "Recorded", .formatId = 3};
  std::vector<vr::ExportFileInfo> files{{.extension = "txt"}};
  int32_t initAnswer = 0, startAnswer = 0, endAnswer = 0;
  std::vector<std::pair<uint32_t, uint32_t>> ranges;

  // ---- What it does
  std::function<int32_t(const vr::ExportRecordInfo&)> onRecord;
  std::function<int32_t(const vr::ExportRecordInfo&)> onSubreportRecord;
  std::function<int32_t(uint32_t page, bool last, std::string_view content)> onPage;
  std::function<bool(uint32_t page)> isPageNeeded;

  // ---- What it was given
  const vr::ExportReportInfo* report = nullptr;
  vr::ExportJobInfo job{}, subreportJob{};
  std::string log;

  void note(const std::string& event) { log += (log.empty() ? "" : " ") + event; }
  int32_t write(std::string_view text, uint32_t file = 0) const {
    uint32_t written = 0;
    return job.WriteOutput(job.context, file, text.data(), uint32_t(text.size()), &written);
  }
};

struct ExportReceiver {
  vr::ExportDestinationInfo destination{.name = "Received", .destinationId = 1};
  vr::ExportDestinationIO io;
  int32_t initAnswer = 0, deliveryAnswer = 0;
  std::function<void(const vr::ExportOutputFiles&)> onDelivery;

  std::string suggestedName, reportFileName, title;
  std::string log, written;  // the latter through its callbacks
  void note(const std::string& event) { log += (log.empty() ? "" : " ") + event; }
};

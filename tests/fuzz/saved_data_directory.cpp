/*
 * Gives the bytes behind the first to openDamaged as one of two named streams; a first byte
 * divisible by four picks ReportParametersStream.
 */
#include "support/damaged_report.h"
#include "whole_report.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size) vr::openDamaged(data[0] % 4 ? "DataSourceManager" : "ReportParametersStream", data + 1, size - 1);
  return 0;
}

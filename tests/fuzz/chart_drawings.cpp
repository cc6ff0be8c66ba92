/*
 * Passes each fuzz input to openDamagedDrawings and always returns 0.
 */
#include "support/damaged_drawings.h"
#include "whole_report.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  vr::openDamagedDrawings(data, size);
  return 0;
}

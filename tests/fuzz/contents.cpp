/*
 * Passes each fuzz input to openDamaged under the name "Contents".
 */
#include "support/damaged_report.h"
#include "whole_report.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  vr::openDamaged("Contents", data, size);
  return 0;
}

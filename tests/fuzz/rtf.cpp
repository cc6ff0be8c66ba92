// Any bytes are read as RTF without harm, and give paragraphs as a text holds them.
#include "import.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  return fuzzImport(vr::textEngine::readRtf, data, size);
}

// Any bytes are read as HTML without harm, and give paragraphs as a text holds them.
#include "import.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  return fuzzImport(vr::textEngine::readHtml, data, size);
}

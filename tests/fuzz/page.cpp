// Any bytes are read as a page without harm, and what was read can be drawn.
#include "output/content/page_reader_api.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace vr;
  PageContent page;
  static_cast<void>(readPage({reinterpret_cast<const char*>(data), size}, page));
  CDC dc = CDC::onBitmap(std::make_shared<Bitmap>(64, 64));
  drawPage(page, dc);
  return 0;
}

// Metafiles and pictures as they come from files and the clipboard: read, play, write again.
#include "platform/draw/metafile.h"

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace vr;
  std::string_view bytes(reinterpret_cast<const char*>(data), size);
  if (auto dib = readDib(bytes)) writeDib(*dib, 8);
  readPicture(bytes);
  if (auto metafile = Metafile::read(bytes)) {
    auto page = std::make_shared<Bitmap>(64, 64);
    CDC::onBitmap(page).PlayMetafile(*metafile, {0, 0, 64, 64});
    metafile->oldFormat();
  }
  return 0;
}

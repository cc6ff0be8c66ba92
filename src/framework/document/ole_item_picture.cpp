// Makes an OLE item from a picture file. No other operation of OLE items needs the picture decoders.
#include "framework/document/ole_item.h"
#include "framework/picture/global_dib.h"
#include "platform/draw/bitmap.h"

namespace vr {

ErrorCode QMOleItem::CreateFromPictureFile(const std::string& path) {
  GlobalDib dib;
  if (auto e = dib.LoadFromFile(path)) return e;
  return guarded([&]() -> ErrorCode {
    return CreateStaticFromDib(readDib(bytesOf(dib.Detach())).value()) ? 0 : QMSetError(error::memoryFull);
  });
}

}  // namespace vr

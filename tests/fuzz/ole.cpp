// Damaged objects of other programs. The first byte says what the rest is: 0 an OLE 1.0 stream, 1 a picture's
// cache, 2 a picture file, 3 what the object is linked to, 4 what it is.
#include "platform/draw/dc.h"
#include "platform/ole/ole1.h"
#include "platform/ole/stored_object.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (!size) return 0;
  std::string_view bytes(reinterpret_cast<const char*>(data) + 1, size - 1);
  constexpr std::string_view streams[] = {"", "\2OlePres000", "CONTENTS", "\1Ole", "\1CompObj"};
  ComPtr<IStorage> storage;
  if (failed(StgCreateInMemory(storage))) return 0;
  HRESULT status = data[0] % 5 ? writeStream(*storage, streams[data[0] % 5], bytes)
                               : OleConvertOLESTREAMToIStorage(bytes, *storage);
  std::unique_ptr<StoredObject> object;
  if (failed(status) || failed(StoredObject::load(storage, object))) return 0;
  auto surface = std::make_shared<Bitmap>(40, 30);
  CDC dc = CDC::onBitmap(surface);
  object->Draw(dc, {0, 0, 40, 30});
  for (ClipFormat format : {CF_DIB, CF_METAFILEPICT, CF_ENHMETAFILE}) static_cast<void>(object->data(format));
  if (const LinkSource* link = object->link()) static_cast<void>(object->setLink(LinkSource(*link)));
  if (auto picture = object->presentation()) static_cast<void>(object->setPresentation(*picture));
  static_cast<void>(object->extent());
  return 0;
}

// Any bytes are read as a catalog without harm, and what was read can be opened and written again.
#include <cstdlib>

#include "database/dictionary/catalog.h"
#include "framework/files/memory_file.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  QMTLVDiskFile file(std::make_unique<QMMemFile>(std::string(reinterpret_cast<const char*>(data), size)));
  DictStoredCatalog catalog;
  if (catalog.LoadFromStream(file, "/fuzz/shop.dc5", false)) return 0;
  for (size_t i = 0; i < catalog.GetViewCount(); ++i) {
    DictDocument& view = catalog.GetView(i).AsDocument();
    view.CollectTables();
    for (size_t link = 0; link < view.GetLinkCount(); ++link)
      if (view.GetLink(link).Open()) view.GetLink(link).Close();
    catalog.GetView(i).SetFieldMode(1);
  }
  catalog.saveUsedOnly = true;
  QMTLVDiskFile written(std::make_unique<QMMemFile>());
  static_cast<void>(catalog.SaveToStream(written, false));
  return 0;
}

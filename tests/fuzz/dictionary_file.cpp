// Any dictionary's file is refused, or opens with its views, without harm. The input has the tables expanded
// (expanded_records.h).
#include "database/dictionary/catalog.h"
#include "expanded_records.h"
#include "platform/window/script.h"
#include "support/folder.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TestFolder folder("/dev/shm");
  const std::string path = folder / "shop.dc5";
  writeFile(path, withCompressedRecords({reinterpret_cast<const char*>(data), size}));
  DialogScript::answer("No box has this text", IDOK);  // With a script waiting, no message box waits.
  std::shared_ptr<DictCatalog> opened;
  if (!DictCatalog::OpenFile(path, "", opened)) {
    auto& catalog = dynamic_cast<DictStoredCatalog&>(*opened);
    for (size_t i = 0; i < catalog.GetViewCount(); ++i) {
      DictDocument& view = catalog.GetView(i).AsDocument();
      view.CollectTables();
      for (size_t link = 0; link < view.GetLinkCount(); ++link)
        if (view.GetLink(link).Open()) view.GetLink(link).Close();
    }
  }
  DialogScript::failures();
  return 0;
}

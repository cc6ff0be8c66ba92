// Damaged objects are refused or read without harm, from records and from the clipboard, and as an older
// report's archive. The input: 1 byte which object, 1 byte which form, then changes of 2 bytes where and 1
// byte what.
#include "../report/objects/design.h"
#include "report/objects/object_clipboard.h"
#include "support/cross_tab.h"
#include "support/damaged_bytes.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 2) return 0;
  Design report;
  report.fill();
  addCrossTab(report.details(), {.rows = {"Customers.Country", {"Orders.Date", 4}},
                                 .columns = {"Orders.Shipped"},
                                 .summaries = {"Orders.Amount", {"Orders.Quantity", vrSTMaximum}}});
  RDReportObject& model = *report.details().GetObjects()[data[0] % report.details().GetObjects().GetSize()];
  auto damaged = [&](const std::string& bytes) {
    return withChanges(bytes, data + 2, size - 2);
  };
  std::unique_ptr<RDReportObject> object;
  std::string bytes;
  if (data[1] % 3 == 0) {
    must(report.write(bytes, [&](QMTSLVStream& stream) { return model.SaveTSLV(stream); }));
    static_cast<void>(report.read(damaged(bytes), [&](QMTSLVStream& stream) {
      return RDReportObject::CreateFromStream(stream, &report.details(), object);
    }));
  } else if (data[1] % 3 == 1) {
    COleDataSource clipboard;
    must(model.CopyToClipboard(clipboard, {}));
    clipboard.CacheGlobalData(objectClipboardFormat(), damaged(*clipboard.data(objectClipboardFormat())));
    static_cast<void>(RDReportObject::CreateFromDataObject(clipboard, &report.details(), object));
  } else {
    QMMemFile file(std::string(data + 2, data + size));
    QMArchive archive(file, CArchive::load, &report.document());
    static_cast<void>(guarded([&] { return model.kind().make()->SerializeEx(archive); }));
  }
  if (object)
    static_cast<void>(report.write(bytes, [&](QMTSLVStream& stream) { return object->SaveTSLV(stream); }));
  return 0;
}

// A damaged block of text is refused or pasted without harm, and what was pasted can be measured and copied.
// The input is a list of changes to a good block: 2 bytes where, 1 byte what.
#include "platform/ole/ole.h"
#include "report/bands/section.h"
#include "report/text/text_object.h"
#include "support/damaged_bytes.h"
#include "support/test_report.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const ClipFormat own = RDTextObject::GetOwnClipboardFormat();
  static const std::string whole = [&] {
    TestReport report;
    auto text = RDTextObject::CreateWithText(&report.details(), "Dear\t", nullptr);
    RDParagraph& paragraph = *text->GetParagraphs()[0];
    paragraph.EditFormat().AddTabStop({900, TabAlignment::Decimal});
    paragraph.AddElement(makeRef<RDFieldElement>(report.field("Customers.Name"), text->GetFont()));
    paragraph.AddElement(
        makeRef<RDFieldElement>(report.addFormula("Net", "{Orders.Amount} * 2"), text->GetFont()));
    COleDataSource source;
    must(text->CopyToDataSource(source));
    return *source.data(own);
  }();
  const std::string bytes = withChanges(whole, data, size);
  TestReport report;
  COleDataSource source;
  source.CacheGlobalData(own, std::move(bytes));
  RDTextObject pasted(&report.details());
  if (pasted.PasteFromDataObject(source)) return 0;
  pasted.MeasureText();
  static_cast<void>(pasted.CopyToDataSource(source));
  return 0;
}

// All pages of the orders report as streams, against printing them into a PDF.
#include "compare.h"
#include "framework/files/memory_file.h"
#include "output/content/page_content_stream.h"
#include "support/folder.h"
#include "support/orders_pages.h"

using namespace vr;

namespace {

// Each page is saved through a content stream into a memory file of its own, while the peer prints
// the same report. The byte total serves only for the final check that something was written.
constexpr int kOrders = 15'000;

size_t writeStreams(OpenReport& report) {
  size_t size = 0;
  forEachPage(report, [&](PFFormattedPage& page) {
    QMMemFile file;
    PFPageContentStream stream(&file);
    must(page.Save(stream));
    // Comes before the size is taken, so that nothing still held by the stream is missed.
    must(stream.Flush());
    size += file.GetBytes().size();
  });
  return size;
}

}  // namespace

int main() {
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  const TestFolder folder;
  OpenReport report = ordersReport(folder / "orders", kOrders);
  size_t size = 0;
  compare(
      "page_stream", "PDF", [&] { size = writeStreams(report); },
      [&] { report.printTo(folder / "orders.pdf"); });
  must(size > 0);
}

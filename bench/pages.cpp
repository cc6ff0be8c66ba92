// The orders report into a PDF, from its sorted records and with the pass that counts its pages. The peer
// gets the texts ready: the same strings, places and fonts. Then a report of 10,000 pages, for its memory.
#include <sys/resource.h>

#include <chrono>
#include <cstdio>

#include "drawing_bench.h"
#include "ready_texts.h"

using namespace vr;

namespace {

constexpr int kOrders = 15'000, kOrdersOfLongReport = 540'000, kRounds = 5;

template <class Work>
double seconds(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

long peakMegabytes() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss / 1024;
}

void measureSpeed(const std::string& name) {
  OpenReport report = ordersReport(name, kOrders);
  const auto texts = textsOf(report);
  double a = 1e9, b = 1e9;  // the best of some rounds: others work on the machine too
  for (int i = 0; i < kRounds; ++i) {
    a = std::min(a, seconds([&] { report.printTo(name + ".pdf"); }));
    b = std::min(b, seconds([&] { drawReadyTexts(*texts, name + "-peer.pdf"); }));
  }
  printf("bench pages ratio %.2f (ours %.3f s, QPdfWriter %.3f s)\n", b / a, a, b);
}

void measureMemory(const std::string& name) {
  struct LastPage : DSReadProgressListener {
    void OnPrintingPage(uint32_t page) override { number = page; }
    uint32_t number = 0;
  };
  OpenReport report = ordersReport(name, kOrdersOfLongReport);
  const long withRecords = peakMegabytes();
  const auto last = std::make_shared<LastPage>();
  report.job().progressListener = last;
  const double time = seconds([&] { report.printTo(name + ".pdf"); });
  printf("  %u pages in %.1f s and %ld MB; %ld MB before the first page\n", last->number, time,
         peakMegabytes(), withRecords);
}

}  // namespace

int main(int argc, char** argv) {
  const DrawingBench bench(argc, argv);
  measureSpeed(bench / "orders");
  measureMemory(bench / "long");
}

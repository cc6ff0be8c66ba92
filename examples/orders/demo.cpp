// Designs a report over a generated database, saves it, opens it again and prints it to a PDF:  demo [FOLDER]
#include <cstdio>
#include <filesystem>

#include "orders/orders_database.h"
#include "orders/orders_report.h"

using namespace vr;

namespace {

constexpr int kOrders = 15'000;

class ShownProgress : public DSReadProgressListener {
 public:
  void OnFormattingPage(uint32_t page) override { show("Counting pages", page); }
  void OnPrintingPage(uint32_t page) override { show("Printing page ", pages = page); }
  uint32_t pages = 0;

 private:
  static void show(const char* step, uint32_t page) {
    constexpr uint32_t kEvery = 50;
    if (page % kEvery) return;
    printf("  %s %4u\n", step, page);
    fflush(stdout);
  }
};

void run(const std::filesystem::path& folder) {
  const std::string data = folder / "orders.db", design = folder / "orders.rpt", pdf = folder / "orders.pdf";
  std::filesystem::create_directories(folder);
  std::filesystem::remove(data);
  printf("Generating %d orders in %s\n", kOrders, data.c_str());
  SqliteDatabase database(data);
  generateOrders(database, kOrders);

  puts("Designing and saving the report");
  saveOrdersReport({data}, design);
  puts("Opening it and printing its records");
  OpenReport report(design);
  auto progress = std::make_shared<ShownProgress>();
  report.job().progressListener = progress;
  report.printTo(pdf);
  printf("Printed %u records on %u pages\n\nReport: %s\nPDF:    %s\n", report.job().GetRecordsPrinted(),
         progress->pages, design.c_str(), pdf.c_str());
}

}  // namespace

int main(int argc, char** argv) try {
  run(std::filesystem::absolute(argc > 1 ? argv[1] : "."));
} catch (const std::exception& e) {
  fprintf(stderr, "demo: %s\n", e.what());
  return 1;
}

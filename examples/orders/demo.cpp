// Designs a report over a generated database, saves it, opens it again, and prints and exports it:
//   demo [FOLDER [ORDERS]]
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "client/Application.h"
#include "client/ReportAlert.h"
#include "client/ReportAlertInstance.h"
#include "client/ReportAlertInstances.h"
#include "client/ReportAlerts.h"
#include "orders/orders_database.h"
#include "orders/orders_report.h"
#include "orders/products.h"
#include "orders/sales_report.h"

using namespace vr;
using namespace vr::client;

namespace {

constexpr int kOrders = 15'000;
constexpr char kCountry[] = "Brasil";

// Keeps its handler attached for as long as the object lives. The handler holds `this`, so the
// object must stay where it was built while it listens.
class Progress {
 public:
  explicit Progress(const Report& report)
      : listening_(report.onBeforeFormatPage([this](int32_t page) { show(page); })) {}

 private:
  // The pages are counted first, and then printed.
  void show(int32_t page) {
    constexpr int32_t kEvery = 50;
    if (page == 1) ++pass_;
    if (page % kEvery) return;
    printf("  %s %4d\n", pass_ == 1 ? "Counting pages" : "Printing page ", page);
    fflush(stdout);
  }

  int pass_ = 0;
  // Declared last, so it starts after pass_ has its value and ends before pass_ goes.
  Listening listening_;
};

// Exporting and printing with `false` ask the user nothing.
void exportTo(const Report& report, VRExportFormatType format, const std::string& path) {
  const ExportOptions options = report.ExportOptions();
  // The options belong to the report, which run exports four times: Reset drops what the previous
  // export set.
  options.Reset();
  options.setFormatType(format);
  options.setDestinationType(vrEDTDiskFile);
  options.setDiskFileName(path);
  report.Export(false);
  printf("  %s\n", path.c_str());
}

void printTo(const Report& report, const std::string& pdf) {
  report.setDisplayProgressDialog(false);
  report.SelectPrinter("PDF", "PDF", pdf);
  report.setPaperSize(vrPaperA4);
  const Progress progress(report);
  report.PrintOut(false);
  const PrintingStatus status = report.PrintingStatus();
  printf("Printed %d records on %d pages\n  %s\n", status.NumberOfRecordPrinted(), status.NumberOfPages(),
         pdf.c_str());
}

void tellAlerts(const Report& report) {
  for (const ReportAlert& alert : report.ReportAlerts())
    for (const ReportAlertInstance& raised : alert.AlertInstances())
      printf("  %s: %s\n", alert.Name().c_str(), raised.AlertMessage().c_str());
}

void run(const std::filesystem::path& folder, int orders) {
  std::filesystem::create_directories(folder);
  const std::string data = folder / "orders.db", design = folder / "orders.rpt", logo = folder / "logo.png";
  printf("Generating %d orders in %s\n", orders, data.c_str());
  // The database is closed again when this call returns, before the report reads it.
  makeDatabase(data, [orders](sqlite3& database) {
    generateOrders(database, orders);
    addProducts(database);
  });
  // The unnamed stream closes the file at the end of this statement, so the logo is complete when
  // the design takes it in.
  std::ofstream(logo, std::ios::binary) << shopLogo();

  puts("Designing and saving the report");
  const Application application = Application::create();
  designOrdersReport(application, data, logo).Save(design);
  printf("  %s\n", design.c_str());

  puts("Opening it and printing its records");
  const Report report = application.OpenReport(design);
  // Kept in a named variable until run ends: an unnamed one would stop listening at the semicolon,
  // before anything is printed.
  const Listening listening = markLargeAmounts(report);
  const ParameterFieldDefinition country = report.ParameterFields().GetItemByName("Country");
  country.SetCurrentValue(kEveryCountry);
  printTo(report, folder / "orders.pdf");
  tellAlerts(report);

  puts("Exporting all orders");
  exportTo(report, vrEFTCommaSeparatedValues, folder / "orders.csv");
  exportTo(report, vrEFTExcel80, folder / "orders.xlsx");
  printf("Exporting those of %s\n", kCountry);
  // Stays set for both exports below. It has to be spelt as in the generated list of countries, or
  // the selection finds no records.
  country.SetCurrentValue(kCountry);
  exportTo(report, vrEFTPortableDocFormat, folder / "country.pdf");
  exportTo(report, vrEFTHTML40, folder / "country.html");

  puts("Printing the sales as charts and as a cross-tab");
  const std::string salesDesign = folder / "sales.rpt";
  designSalesReport(application, data).Save(salesDesign);
  printTo(application.OpenReport(salesDesign), folder / "sales.pdf");
}

}  // namespace

// The handler also covers std::stoi, which throws on an ORDERS such as "many"; the program then
// ends with 1.
int main(int argc, char** argv) try {
  run(std::filesystem::absolute(argc > 1 ? argv[1] : "."), argc > 2 ? std::stoi(argv[2]) : kOrders);
} catch (const std::exception& e) {
  fprintf(stderr, "demo: %s\n", e.what());
  return 1;
}

// Threads that work with reports in a program that has no window yet.
#include <thread>

#include "client/Application.h"
#include "client/Report.h"
#include "platform/window/window.h"
#include "support/exported_file.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/orders_database.h"
#include "support/orders_report.h"

using namespace vr;

TEST_CASE("Several threads print and export at once, and none of them takes the program's windows") {
  const TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 200);
  saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");

  constexpr VRExportFormatType kFormats[] = {vrEFTPortableDocFormat, vrEFTCommaSeparatedValues, vrEFTRichText,
                                             vrEFTVantrelReport};
  // Each thread writes just the string of its own index, so the array needs no lock.
  std::string failures[std::size(kFormats)];
  const client::Application application = client::Application::create();  // The engine lives as long as it.
  {
    // A jthread is joined when it is destroyed, so the end of this block waits for all the threads
    // before the failures are read.
    std::vector<std::jthread> threads;
    for (size_t i = 0; i < std::size(kFormats); ++i)
      threads.emplace_back([&, i] {
        // The failure is caught within the thread, because an exception that leaves a thread's
        // function ends the whole program.
        failures[i] = failureOf([&] {
          const client::Report report = client::Application::create().OpenReport(folder / "orders.rpt");
          exportTo(report, kFormats[i], folder / ("exported" + std::to_string(i)));
          report.SelectPrinter("PDF", "PDF", folder / ("printed" + std::to_string(i) + ".pdf"));
          report.PrintOut(false);
        });
      });
  }
  for (const std::string& failure : failures) CHECK(failure == "");
  // The main thread must still be able to make a window after the others have exported and
  // printed.
  CHECK(CWnd().Create(nullptr, {0, 0, 10, 10}, 0));
}

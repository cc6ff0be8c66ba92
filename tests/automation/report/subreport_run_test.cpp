// A subreport that a client opens by itself, and prints.
#include "client/Database.h"
#include "client/Report.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "output/formatting/subreport/customers.h"
#include "output/print/pdf_pages.h"
#include "support/handles.h"

using namespace vr;
using client::Report;

// The subreport is printed through its own handle, and on each page its handler tries to change or
// print the reports around it. Failures are collected as texts and compared after the run, when
// the same changes must work again.
TEST_CASE("Handlers of a subreport's own run can pull nothing away from under it") {
  const TestFolder folder;
  Customers book({{"Ana", 90}, {"Bo", 2}});
  book.addSubreport();
  book.fillTables();
  const Report main = handleOf<Report>(book.report.document());
  const auto orders = handleOf<Report>(*book.report.document().GetSubreport(0));
  const auto other = handleOf<Report>(*book.report.document().GetSubreport(1));
  // The printer is chosen on the main report only, yet the subreport's own run below writes to
  // this file.
  main.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", folder / "orders.pdf");
  main.setDisplayProgressDialog(false);
  orders.setDisplayProgressDialog(false);
  // Without its selection the subreport prints the records of both customers, 90 + 2 = 92 lines,
  // which the count of printed lines relies on.
  orders.setRecordSelectionFormula("");
  book.page(1);

  int32_t pages = 0;
  std::vector<std::string> answers;
  const auto changing = orders.onBeforeFormatPage([&](int32_t) {
    const std::string text = std::to_string(++pages);
    // Emptied on each page, so what is compared in the end is the last page's nine answers: two
    // for each of three reports, then three more.
    answers.clear();
    for (const Report& report : {orders, main, other}) {
      // Not wrapped in failureOf, since the subject may change during the run; afterwards it holds
      // the number of the last page.
      report.setReportSubject(text);
      answers.push_back(failureOf([&] { report.setReportTitle(text); }));
      answers.push_back(failureOf([&] { report.DiscardSavedData(); }));
    }
    answers.push_back(failureOf([&] { main.PrintOut(false); }));
    answers.push_back(failureOf([&] { main.Sections()["D"].DeleteObject(Variant(2)); }));
    answers.push_back(failureOf([&] { orders.GetReportVariableValue("none"); }));
  });
  orders.PrintOut(false);
  const std::string refused = "E_ACCESSDENIED";
  // In the order asked: the running subreport and its main report refuse both changes, the idle
  // subreport allows them, and the main report refuses to print or lose an object. Reading a
  // variable is allowed and fails only for its name.
  CHECK(answers == std::vector<std::string>{refused, refused, refused, refused, "", "", refused, refused,
                                            "Named report variable does not exist."});
  std::vector<std::string> printed;
  for (const auto& page : linesOfPdf(folder / "orders.pdf"))
    printed.insert(printed.end(), page.begin(), page.end());
  CHECK(pages > 1);
  CHECK(printed.size() == 92);

  // Afterwards all are ready again.
  CHECK(main.ReportSubject() == std::to_string(pages));
  main.setReportTitle("Customers");
  CHECK(book.report.document().GetTitle() == "Customers");  // the printer's queue shows it
  main.Sections()["D"].DeleteObject(Variant(2));
  main.PrintOut(false);
}

TEST_CASE("A printed PDF has the title of its report, and that of a subreport the subreport's name") {
  const TestFolder folder;
  Customers book({{"Ana", 90}});
  book.addSubreport();
  book.fillTables();
  const Report main = handleOf<Report>(book.report.document());
  const auto orders = handleOf<Report>(*book.report.document().GetSubreport(0));
  book.report.document().GetSubreport(0)->SetReportName("Orders");
  main.setReportTitle("Customers");
  orders.setRecordSelectionFormula("");
  main.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", folder / "printed.pdf");
  // Both reports print to the same path, so the file is inspected before the next round. The
  // newline in the comparison makes the title match to its end.
  for (const auto& [report, title] : {std::pair(main, "Customers"), {orders, "Orders"}}) {
    report.setDisplayProgressDialog(false);
    report.PrintOut(false);
    CHECK(outputOf({"pdfinfo", folder / "printed.pdf"})
              .starts_with("Title:           " + std::string(title) + "\n"));
  }
}

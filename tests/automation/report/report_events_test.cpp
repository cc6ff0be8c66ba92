// What clients see and may do while a report is formatted.
#include "client/Report.h"
#include "output/formatting/book.h"
#include "support/handles.h"
#include "support/orders_pages.h"

using namespace vr;
using client::Report;

namespace {

struct PrintedBook : Book {
  using Book::Book;
  void print() {
    fillTables();
    const Report report = handleOf<Report>(this->report.document());
    report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", folder / "book.pdf");
    report.setDisplayProgressDialog(false);
    report.PrintOut(false);
  }
  TestFolder folder;
};

}  // namespace

TEST_CASE("A client's handler shares variables with formulas, and cannot change the design") {
  PrintedBook book;
  const Report report = handleOf<Report>(book.report.document());
  book.show(book.details(),
            "WhilePrintingRecords; Global CurrencyVar paid; Global NumberVar factor; paid := 2 * factor");
  report.AddReportVariable(vrRVString, "Note");

  std::vector<std::string> answers;
  const auto before = report.onBeforeFormatPage([&](int32_t) {
    answers = {
        failureOf([&] { report.SetReportVariableValue("FACTOR", 2.5); }),
        failureOf([&] { report.SetReportVariableValue("factor", "much"); }),
        failureOf([&] { report.SetReportVariableValue("none", 1); }),
        failureOf([&] { report.SetReportVariableValue("note", std::string(300, 'x')); }),
        failureOf([&] { report.AddGroup(0, {}, vrGCAnyValue, vrAscendingOrder); }),
        failureOf([&] { report.PrintOut(false); }),
    };
  });
  double paid = 0;
  size_t note = 0;
  const auto after = report.onAfterFormatPage([&](int32_t) {
    paid = report.GetReportVariableValue("paid").number();
    note = textOf(report.GetReportVariableValue("note").bstrVal).size();
  });
  book.print();
  CHECK(answers == std::vector<std::string>{"", "E_INVALIDARG", "Named report variable not exist.", "",
                                            "E_ACCESSDENIED", "E_ACCESSDENIED"});
  CHECK(paid == 5);
  CHECK(note == 254);
  CHECK(failureOf([&] { report.GetReportVariableValue("paid"); }) == "E_ACCESSDENIED");
  CHECK(failureOf([&] { report.AddReportVariable(vrRVNumber, "NOTE"); }) ==
        "Report variable already exists.");
}

TEST_CASE("A handler cancels a report without records") {
  PrintedBook book(std::vector<std::string>{});
  int32_t pages = 0, asked = 0;
  const Report report = handleOf<Report>(book.report.document());
  const auto counting = report.onBeforeFormatPage([&](int32_t) { ++pages; });
  {
    const auto cancelling = report.onNoData([&](bool& cancel) { cancel = ++asked; });
    book.print();
  }
  CHECK(asked > 0);
  CHECK(pages == 0);
}

TEST_CASE("A handler may let go of the report's last reference") {
  const TestFolder folder;
  Report report = handleOf<Report>(ordersReport(folder / "orders", 5).document());
  report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", folder / "orders.pdf");
  report.setDisplayProgressDialog(false);
  IReport* const raw = report.get();
  int32_t pages = 0;
  client::Listening listening = report.onBeforeFormatPage([&](int32_t) {
    ++pages;
    report = {};
    listening = {};
  });
  const Variant none = Variant::missing();
  CHECK(raw->PrintOut(Variant(false), none, none, none, none) == S_OK);
  CHECK(pages == 1);
}

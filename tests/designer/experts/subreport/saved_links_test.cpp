// Reports that are saved with their data after a user has linked their subreports otherwise.
#include "client/Report.h"
#include "client/viewer/page_source.h"
#include "designer/experts/subreport/links_page.h"
#include "framework/document/history.h"
#include "report/objects/subreport_object.h"
#include "support/handles.h"
#include "support/kept_report.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/shown_words.h"

using namespace vr;

namespace {

// Returns the words on the document's pages as formatted at the time of the call. The formatters
// are dropped first, so that a second call after a change of links does not repeat what an earlier
// one laid out.
std::string pagesShownOf(RDReportDocument& document) {
  document.ResetFormatters(false);  // as a viewer's refresh does
  const auto report = handleOf<client::Report>(document);
  report.setDisplayProgressDialog(false);
  client::PageSource source(report.get());
  return wordsOnPages(source);
}

// Builds a bare report over 40 generated orders with a subreport "Inner" in its report footer.
// Both definitions get the tables of the same database file, so a field name such as "Orders.id"
// can be looked up on either side of a link.
struct OrdersInReport : KeptReport {
  OrdersInReport() : KeptReport(Bare{}) {
    SqliteDatabase database(folder / "orders.db");
    generateOrders(database, 40);
    const client::SubreportObject inner = report.Sections()["RF"].AddSubreportObject("Inner", 0, 0);
    const client::Report subreport = inner.OpenSubreport();
    for (RDReportDefinition* each : {&definition(), object().GetSubreportDefinition()})
      addOrdersTables(each->GetDatabaseDefinition(), {folder / "orders.db"}, {"Orders", "Customers"});
    subreport.Sections()["D"].AddFieldObject("{Orders.id}", 0, 0);
    show("Orders.id");
  }
  // Its initialiser runs before the body of the constructor above, which already needs it to reach
  // the sections.
  const client::Report report = handleOf<client::Report>(document());  // as its host, which keeps its records
  RDSubreportObject& object() const { return *definition().GetSubreportObjects()[0]; }

  // Links by name: the main report's field on one side, the subreport's field of the same name on
  // the other. The command gets the whole list, so a second call replaces the earlier links
  // instead of adding to them.
  void selectBy(std::initializer_list<const char*> names) {
    RDReportDocument& subreport = *object().GetSubreportDocument();
    LinkItems items;
    for (const char* name : names) {
      RDFieldDefinition* selecting = nullptr;
      must(subreport.GetReportDefinition()->GetFieldManager().FindFieldByName(name, selecting));
      items.push_back(std::make_unique<VLinkListItem>(subreport, field(name), selecting));
    }
    must(document().SubmitCommand(
        MakeSubreportLinksCommand(document(), definition().GetSubreportObjects(), std::move(items))));
  }
};

}  // namespace

TEST_CASE_FIXTURE(OrdersInReport,
                  "A subreport that has lost a link is saved with the records that it shows") {
  selectBy({"Orders.id", "Orders.customer"});
  const std::string one = pagesShownOf(document());
  save();  // The records of the first link stay with the report.
  selectBy({"Orders.customer"});
  const std::string several = pagesShownOf(document());
  // Without the link on the order's id, the subreport shows the orders of a customer and no longer
  // a single one.
  CHECK(several.size() > one.size());
  CHECK(pagesShownOf(KeptReport(save()).document()) == several);
}

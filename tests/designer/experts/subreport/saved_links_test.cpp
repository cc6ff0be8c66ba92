// Reports that are saved with their data after a user has linked their subreports otherwise.
#include "client/Report.h"
#include "client/viewer/page_source.h"
#include "designer/experts/subreport/links_page.h"
#include "output/print/viewed.h"
#include "report/objects/subreport_object.h"
#include "support/handles.h"
#include "support/kept_report.h"
#include "support/orders_database.h"
#include "support/orders_report.h"

using namespace vr;

namespace {

std::string firstPageOf(RDReportDocument& document) {
  const auto report = handleOf<client::Report>(document);
  report.setDisplayProgressDialog(false);
  return wordsOn(client::PageSource(report.get()).GetPage({}, 1).sections);
}

struct OrdersInReport : KeptReport {
  OrdersInReport() : KeptReport(Bare{}) {
    SqliteDatabase database(folder / "orders.db");
    generateOrders(database, 20);
    const auto report = handleOf<client::Report>(document());
    const client::SubreportObject inner = report.Sections()["RF"].AddSubreportObject("Inner", 0, 0);
    const client::Report subreport = inner.OpenSubreport();
    for (RDReportDefinition* each : {&definition(), object().GetSubreportDefinition()})
      addOrdersTables(each->GetDatabaseDefinition(), {folder / "orders.db"}, {"Orders"});
    subreport.Sections()["D"].AddFieldObject("{Orders.product}", 0, 0);
    show("Orders.id");
  }
  RDSubreportObject& object() const { return *definition().GetSubreportObjects()[0]; }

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
  const std::string one = firstPageOf(document());
  selectBy({"Orders.customer"});
  const std::string several = firstPageOf(document());
  CHECK(several.size() > one.size());
  CHECK(firstPageOf(KeptReport(save()).document()) == several);
}

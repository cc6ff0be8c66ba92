// A report that contains a subreport, which an expert has made too.
#include "designer/experts/build/expert_report.h"
#include "report/bands/areas.h"
#include "report/fields/field_manager.h"
#include "report/objects/subreport_object.h"

using namespace vr;

TEST_CASE("A group shows the subreport that is linked to it, and each of the two can change") {
  ExpertReport report(ExpertKind::ContainSubreport);
  report.choose({"Orders.Product", "Orders.Quantity"});
  report.addGroup("Customers.Country", {{"Orders.Quantity"}});

  RDReportDocument& made = *report.document().CreateSubreport();
  made.SetReportDefinition(std::make_unique<RDReportDefinition>(&made));
  RDReportDefinition& inner = *made.GetReportDefinition();
  must(inner.Initialize());
  addOrdersTables(inner.GetDatabaseDefinition(), {report.folder / "orders.db"}, {"Customers"});
  RDFieldDefinition *name = nullptr, *country = nullptr;
  must(inner.GetFieldManager().FindFieldByName("Customers.Name", name));
  must(inner.GetFieldManager().FindFieldByName("Customers.Country", country));
  ReportExpertInfo customers(&made);
  customers.AddField(*name);
  must(BuildExpertReport(made, customers));

  ReportExpertInfo& settings = report.settings();
  settings.subreport = std::make_unique<SubreportChoice>(report.document(), HostDesigners());
  settings.subreport->name = "Customers";
  must(settings.subreport->TakeCreated(made));
  settings.subreport->GetLinks().items.push_back(
      std::make_unique<VLinkListItem>(made, report.field("Customers.Country"), country));
  settings.ListSubreportPlaces();
  settings.subreportPlace.SetArea({{AreaKind::Group, 0}, true});
  report.build();
  const std::string layout = report.layout(), printed = report.print();
  const std::string shown =
      report.select("SELECT 'name' || char(10) || name FROM customers WHERE country = 'France'");
  CHECK_MESSAGE(printed.find(shown) != std::string::npos, printed, "has no ", shown);

  report.enterAgain();
  report.build();
  CHECK(report.layout() == layout);
  CHECK(report.print() == printed);

  ReportExpertInfo again(&made);
  must(again.InitFromReport());
  again.AddField(*country);
  must(BuildExpertReport(made, again));
  const std::string both = report.select(
      "SELECT 'name country' || char(10) || name || ' ' || country FROM customers WHERE country = 'France'");
  CHECK(report.print().find(both) != std::string::npos);

  // In the report's footer it stands once, and no longer in the group.
  report.enterAgain();
  report.settings().subreportPlace.SetArea({{AreaKind::Report}, false});
  report.build();
  REQUIRE(report.definition().GetSubreportObjects().size() == 1);
  CHECK(report.definition().GetSubreportObjects()[0]->GetSection() ==
        &report.section(AreaKind::Report, false));
}

// A report that contains a subreport, which an expert has made too.
#include "designer/experts/build/expert_report.h"
#include "output/print/pdf_pages.h"
#include "report/bands/areas.h"
#include "report/commands/objects/guided_move.h"
#include "report/fields/field_manager.h"
#include "report/objects/subreport_object.h"

using namespace vr;

namespace {

// An empty one, over the customers.
RDReportDocument& makeSubreport(const ExpertReport& report) {
  // The subreport has a document and a definition of its own, and the definition is initialised
  // before tables are added to it. It reads the same database file as the outer report but has
  // only the customers, so "Customers.Name" is a different field object in each of the two.
  RDReportDocument& made = *report.document().CreateSubreport();
  made.SetReportDefinition(std::make_unique<RDReportDefinition>(&made));
  must(made.GetReportDefinition()->Initialize());
  addOrdersTables(made.GetReportDefinition()->GetDatabaseDefinition(), {report.folder / "orders.db"},
                  {"Customers"});
  return made;
}

void takeSubreport(ExpertReport& report, RDReportDocument& made) {
  // Replaces an earlier choice together with its links and its name. Links have to be added after
  // this call, and the subreport enters the report only with the next build.
  report.settings().subreport = std::make_unique<SubreportChoice>(report.document(), HostDesigners());
  report.settings().subreport->name = "Customers";
  must(report.settings().subreport->TakeCreated(made));
}

}  // namespace

TEST_CASE("A group shows the subreport that is linked to it, and each of the two can change") {
  ExpertReport report(ExpertKind::ContainSubreport);
  report.choose({"Orders.Product", "Orders.Quantity"});
  report.addGroup("Customers.Country", {{"Orders.Quantity"}});

  RDReportDocument& made = makeSubreport(report);
  RDReportDefinition& inner = *made.GetReportDefinition();
  // These are looked up in the subreport's definition. The fields of the same names in the outer
  // report would not do here.
  RDFieldDefinition *name = nullptr, *country = nullptr;
  must(inner.GetFieldManager().FindFieldByName("Customers.Name", name));
  must(inner.GetFieldManager().FindFieldByName("Customers.Country", country));
  // The subreport is made by a run of its own, with settings for its own document, before the
  // outer report takes it in.
  ReportExpertInfo customers(&made);
  customers.AddField(*name);
  must(BuildExpertReport(made, customers));

  ReportExpertInfo& settings = report.settings();
  takeSubreport(report, made);
  // Ties the country of the outer report to that of the subreport, so that each group shows just
  // the customers of its own country.
  settings.subreport->GetLinks().items.push_back(
      std::make_unique<VLinkListItem>(made, report.field("Customers.Country"), country));
  // Group 0 is the outermost, and true means its header.
  settings.subreportPlace.SetArea({{AreaKind::Group, 0}, true});
  report.build();
  const std::string layout = report.layout(), printed = report.print();
  // The subreport's column heading, followed by the customer of France alone. Without the link
  // other customers would be listed as well.
  const std::string shown =
      report.select("SELECT 'name' || char(10) || name FROM customers WHERE country = 'France'");
  CHECK_MESSAGE(printed.find(shown) != std::string::npos, printed, "has no ", shown);

  report.enterAgain();
  report.build();
  CHECK(report.layout() == layout);
  CHECK(report.print() == printed);

  // Only the subreport is changed and built here. The outer report isn't built again, but its next
  // print must show the added column.
  ReportExpertInfo again(&made);
  must(again.InitFromReport());
  again.AddField(*country);
  must(BuildExpertReport(made, again));
  const std::string both = report.select(
      "SELECT 'name country' || char(10) || name || ' ' || country FROM customers WHERE country = 'France'");
  CHECK(report.print().find(both) != std::string::npos);

  // In the report's footer it stands once, and no longer in the group.
  report.enterAgain();
  // The count of one below shows that the subreport has been moved and not put in a second time.
  report.settings().subreportPlace.SetArea({{AreaKind::Report}, false});
  report.build();
  REQUIRE(report.definition().GetSubreportObjects().size() == 1);
  CHECK(report.definition().GetSubreportObjects()[0]->GetSection() ==
        &report.section(AreaKind::Report, false));
}

TEST_CASE("A subreport stays in its group when groups are moved, and outlives it") {
  // The index counts groups from 0, and the flag tells header from footer: the country's header
  // and the footer of the customer's name.
  constexpr RDAreaIdentifier kPageHeader{{AreaKind::Page}, true}, kCountry{{AreaKind::Group, 0}, true},
      kName{{AreaKind::Group, 1}, false};
  // Each case has a place before the second run, a change to the settings, and the place after it.
  // The abbreviations count groups from 1, so index 1 in a footer is GF2.
  constexpr struct {
    const char* name;
    RDAreaIdentifier before;
    void (*change)(ReportExpertInfo&);
    const char* after;
  } kCases[] = {
      {"no change", kName, [](ReportExpertInfo&) {}, "GF2"},
      {"the user has moved it to the page header", kPageHeader, [](ReportExpertInfo&) {}, "PH"},
      {"groups are exchanged", kCountry,
       [](ReportExpertInfo& settings) { settings.groups.InsertAt(At{1}, settings.groups.RemoveAt(0)); },
       "GH2"},
      {"the group before it goes", kName, [](ReportExpertInfo& settings) { settings.groups.DeleteAt(0); },
       "GF1"},
      {"its group goes", kCountry, [](ReportExpertInfo& settings) { settings.groups.DeleteAt(0); }, "RF"},
      {"its group goes, and it gets another place", kCountry,
       [](ReportExpertInfo& settings) {
         // Without the next line the subreport would go to the report's footer, as in the case
         // before. A place that is chosen expressly comes first.
         settings.groups.DeleteAt(0);
         settings.subreportPlace.SetArea({{AreaKind::Detail}, true});
       },
       "D"},
  };
  for (auto& [name, before, change, after] : kCases) {
    CAPTURE(std::string(name));
    ExpertReport report(ExpertKind::ContainSubreport);
    report.choose({"Orders.Product"});
    report.addGroup("Customers.Country", {{"Orders.Quantity"}});
    report.addGroup("Customers.Name", {{"Orders.Quantity"}});
    takeSubreport(report, makeSubreport(report));
    // The page header isn't chosen in the settings. In that case the subreport is built at its
    // usual place and then moved there by the command below.
    if (before.kind == AreaKind::Group) report.settings().subreportPlace.SetArea(before);
    report.build();
    // Moves the object in the finished report, as a user would by hand. The expert learns of the
    // new place only when it is entered again.
    if (before.kind == AreaKind::Page)
      must(ReportExpertInfo::RunCommand(std::make_unique<MoveResizeGuidedCommand>(
          report.document(), *report.definition().GetSubreportObjects()[0],
          GuidedMoveRequest{report.section(AreaKind::Page), {0, 0}})));

    report.enterAgain();
    change(report.settings());
    report.build();
    REQUIRE(report.definition().GetSubreportObjects().size() == 1);
    CHECK(report.definition().GetSubreportObjects()[0]->GetSection()->GetAbbreviation() == after);
  }
}

TEST_CASE("The group of a new subreport is removed before the report is made") {
  ExpertReport report(ExpertKind::ContainSubreport);
  report.choose({"Orders.Product"});
  report.addGroup("Customers.Country", {{"Orders.Quantity"}});
  report.addGroup("Customers.Name", {{"Orders.Quantity"}});
  takeSubreport(report, makeSubreport(report));
  // The place is chosen and its group deleted before anything is built, so there is no object yet
  // whose place could be read. It must end in the report's footer, just like one that was already
  // placed.
  report.settings().subreportPlace.SetArea({{AreaKind::Group, 1}, true});
  report.settings().groups.DeleteAt(1);
  report.build();
  REQUIRE(report.definition().GetSubreportObjects().size() == 1);
  CHECK(report.definition().GetSubreportObjects()[0]->GetSection()->GetAbbreviation() == "RF");
}

TEST_CASE("Another subreport for the one in the page's header stands in the report's footer") {
  ExpertReport report(ExpertKind::ContainSubreport);
  report.choose({"Orders.Product"});
  takeSubreport(report, makeSubreport(report));
  report.build();
  // A reference to the definition's list and not a copy, so it also shows the subreport that the
  // second build adds.
  const auto& placed = report.definition().GetSubreportObjects();
  must(ReportExpertInfo::RunCommand(std::make_unique<MoveResizeGuidedCommand>(
      report.document(), *placed[0], GuidedMoveRequest{report.section(AreaKind::Page), {0, 0}})));
  report.enterAgain();
  // A new choice, so the second build adds another object. The first was moved by hand and stays,
  // which makes two, and the new one doesn't inherit its place in the page header.
  takeSubreport(report, makeSubreport(report));
  report.build();
  REQUIRE(placed.size() == 2);
  CHECK(placed[1]->GetSection()->GetAbbreviation() == "RF");
}

TEST_CASE("The totals above a long subreport stand below the last record") {
  // So many records take many pages. The subreport isn't linked to a group, so it lists all
  // customers.
  ExpertReport report(ExpertKind::ContainSubreport, 2400);
  report.choose({"Customers.Id"});
  report.addGroup("Customers.Country", {{"Customers.Id"}});
  RDReportDocument& made = makeSubreport(report);
  ReportExpertInfo customers(&made);
  RDFieldDefinition* name = nullptr;
  must(made.GetReportDefinition()->GetFieldManager().FindFieldByName("Customers.Name", name));
  customers.AddField(*name);
  must(BuildExpertReport(made, customers));
  takeSubreport(report, made);
  report.build();
  report.print();
  // Read from the file that the print above has left in the folder.
  const auto pages = linesOfPdf(report.folder / "printed.pdf");
  CHECK(std::ranges::any_of(pages, [](const std::vector<std::string>& page) {
    // Finds the grand total as a whole line and looks at the line just before it on the same page.
    // That must be the total of the last country, with no part of the subreport between them.
    const auto total = std::ranges::find(page, "3,321 Grand Total:");
    return total != page.end() && total[-1] == "230 Sverige";
  }));
}

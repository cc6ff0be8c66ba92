/*
 * Prints reports of customers whose orders stand in a subreport, and compares the pages with
 * queries of the same SQLite database or with pages made earlier. Several tests start from
 * saveWithRecords, which leaves a database, a plain design and a report that holds its records.
 * They then move or delete the database, change the design or the links, and check whether the
 * first page still comes out as before. A failed attempt is followed by another rendering, since
 * the records kept in the report must outlive it.
 */
#include <filesystem>

#include "designer/experts/subreport/link_items.h"
#include "framework/draw/font_manager.h"
#include "output/print/viewed.h"
#include "pdf_pages.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_object.h"
#include "report/sources/data_source_manager.h"
#include "support/customer_report.h"
#include "support/orders_database.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Leaves a report in "kept.rpt" with the records of all its customers and their orders, over "orders.db".
void saveWithRecords(const TestFolder& folder, int orders, bool onDemand) {
  {
    // The block closes this connection before a report opens the same file.
    SqliteDatabase database(folder / "orders.db");
    generateOrders(database, orders);
  }
  saveCustomerReport({folder / "orders.db"}, OrdersOfCustomer::InSubreport, folder / "customers.rpt");
  OpenReport report(folder / "customers.rpt");
  report.document().GetReportDefinition()->GetSubreportObjects()[0]->SetOnDemand(onDemand);
  // This has to be set before the report is printed, because records of subreports are otherwise
  // dropped along with their pages.
  report.document().SetSaveDataWithReport(true);
  // Printing the whole report is what reads the records that "kept.rpt" is to hold. The design in
  // "customers.rpt" was written earlier and has neither the records nor the two settings made
  // here.
  report.printTo(folder / "customers.pdf");
  checkOrders(report.document().SaveToFile(folder / "kept.rpt", true));
}

}  // namespace

TEST_CASE("Linked subreports print the orders of each customer, as SQLite has them") {
  TestFolder folder;
  const OrdersServer server{folder / "orders.db"};
  SqliteDatabase database(server.name);
  generateOrders(database, 900);  // Customers get none, one, some, and several pages of them.
  // Customer 2 ends up with no orders and customer 3 with the one of the lowest id, while customer
  // 4 takes over those of everyone above 20 and so fills several pages. The view spells each order
  // as the report prints it: order 17 begins with "17.00 ", then come the product and the
  // quantity.
  database.execute(
      "DELETE FROM orders WHERE customer = 2; DELETE FROM orders WHERE customer = 3 AND id > "
      "(SELECT min(id) FROM orders WHERE customer = 3); UPDATE orders SET customer = 4 WHERE customer > 20;"
      "CREATE VIEW lines AS SELECT customer, id, printf('%d.00 ', id) || product || ' ' || quantity AS line "
      "FROM orders");
  saveCustomerReport(server, OrdersOfCustomer::InSubreport, folder / "customers.rpt");

  using Design = RDReportDefinition;
  static constexpr char kAll[] = "SELECT * FROM lines";
  // The format is changed in a copy and handed back as a whole, so a case names just the one
  // property it is about.
  const auto edit = [](RDSubreportObject& object, auto change) {
    RDReportObjectFormat format(*object.GetObjectFormat());
    change(format.edit());
    must(object.SetObjectFormat(format));
  };
  // Each case pairs a change of the design with the query for the order lines it should leave. Its
  // columns must be customer, id and line. A subreport that cannot grow shows its first order, for
  // which SQLite takes the line from the row that has min(id). A hidden one adds nothing, and one
  // on demand leaves the word "Orders" for each customer, even for one without orders.
  const struct {
    std::string_view what;
    std::function<void(Design&, RDSubreportObject&)> design;
    const char* orders = kAll;
  } cases[] = {
      {"as designed",
       [](Design&, RDSubreportObject&) {
       }},
      {"two side by side",
       [&](Design& report, RDSubreportObject&) { addOrdersOfCustomer(report, server, 7400); },
       "SELECT customer, id, line || ' ' || substr(line, 1, length(line) - 2) FROM lines"},
      {"kept together",
       [&](Design&, RDSubreportObject& orders) {
         edit(orders, [](auto& f) { f.keepTogether = true; });
       }},
      {"unable to grow",
       [&](Design&, RDSubreportObject& orders) { edit(orders, [](auto& f) { f.canGrow = false; }); },
       "SELECT customer, min(id), line FROM lines GROUP BY customer"},
      {"hidden", [&](Design&, RDSubreportObject& orders) { edit(orders, [](auto& f) { f.shown = false; }); },
       "SELECT * FROM lines WHERE false"},
      {"on demand", [](Design&, RDSubreportObject& orders) { orders.SetOnDemand(true); },
       "SELECT id, 1, 'Orders' FROM customers"},
      {"in the footer of a group",
       [](Design& report, RDSubreportObject& orders) {
         RDFieldDefinition* customer = nullptr;
         must(report.GetFieldManager().FindFieldByName("Customers.Id", customer));
         // The report takes ownership of the new group and returns a reference, through which the
         // group is set up further.
         RDGroupAreaPair& group =
             report.InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(uint16_t(0), &report));
         // Ascending order of the customers' ids matches the ORDER BY of the expected lines.
         group.SetGroupCondition(RDGroupOptions(customer, 0, vrAscendingOrder));
         RDSection& footer = *group.GetFooterArea().GetSections()[0];
         // The orders of customer 4 run over several pages, so the footer that now holds them must
         // be free to break.
         footer.GetDesignOptions().edit().keepTogether = false;
         must(MoveObjectToSection(report, orders, footer, {0, 0, 7200, 240}));
       }},
      {"in details taller than the page",
       [](Design& report, RDSubreportObject&) {
         // The added height is blank, so the expected lines are the same as for the plain design.
         SetSectionHeight(report, *report.GetSection(AreaKind::Detail), 16000, true);
       }},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    // The design is opened anew from the file, so the change of one case does not reach the next.
    OpenReport report(folder / "customers.rpt");
    Design& design = *report.document().GetReportDefinition();
    c.design(design, *design.GetSubreportObjects()[0]);
    report.printTo(folder / "customers.pdf");

    std::string lines, expected;
    // Page breaks are dropped here: the comparison is about which lines are printed and in what
    // order, not about where a page ends.
    for (auto& page : linesOfPdf(folder / "customers.pdf"))
      for (const std::string& line : page) lines += line + "\n";
    // The customer's own line gets 0 as its id and so sorts ahead of the orders. Customer 3, for
    // example, gives "3.00 " and the name, then the one order left. UNION ALL matches columns by
    // position, which is why the queries of the cases need the same three.
    for (auto& row : database.query("SELECT line FROM (SELECT id AS customer, 0 AS id, "
                                    "printf('%d.00 ', id) || name AS line FROM customers UNION ALL " +
                                    std::string(c.orders) + ") ORDER BY customer, id"))
      expected += row[0] + "\n";
    CHECK(lines == expected);
  }
}

TEST_CASE("The records of subreports go with their pages, unless they are to be saved") {
  // The limit for a run that does not save is half the number of customers, so it fails if one
  // source for each of them stays behind.
  constexpr int kCustomers = 40, kMostHeld = 20;
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, kCustomers * 30);
  saveCustomerReport({folder / "orders.db"}, OrdersOfCustomer::InSubreport, folder / "customers.rpt");
  std::vector<std::vector<std::string>> first;
  for (const bool saves : {false, true}) {
    CAPTURE(saves);
    OpenReport report(folder / "customers.rpt");
    report.document().SetSaveDataWithReport(saves);
    report.printTo(folder / "first.pdf");
    const DSDataSourceManager& sources = *report.document().GetSubreport(0)->GetDataSourceManager();
    // Sources are numbered without gaps, and the first null ends the count.
    int held = 0;
    while (sources.GetDataSourceAt(held)) ++held;
    if (saves)
      CHECK(held >= kCustomers);
    else
      CHECK(held <= kMostHeld);

    // Without saving, many of the records are gone by now and have to be read again, yet the pages
    // must be the same.
    report.printTo(folder / "again.pdf");
    // The pages of the run that does not save become the measure for both runs.
    if (first.empty()) first = linesOfPdf(folder / "first.pdf");
    CHECK(linesOfPdf(folder / "first.pdf") == first);
    CHECK(linesOfPdf(folder / "again.pdf") == first);
  }
}

// Beside each order its subreport shows how many pieces all customers have bought up to it. The total of
// them stands at the report's end.
TEST_CASE("Subreports add up a total, and print again without their database") {
  TestFolder folder;
  const std::string file = folder / "orders.db", kept = folder / "kept.rpt";
  std::string total;
  {
    SqliteDatabase database(file);
    generateOrders(database, 900);
    // SQLite's own sum is taken while the database still exists, as the value that the report must
    // reach by adding up order by order.
    total = database.query("SELECT sum(quantity) FROM orders")[0][0];
  }
  saveCustomerReport({file}, OrdersOfCustomer::InSubreport, folder / "customers.rpt");
  OpenReport report(folder / "customers.rpt");
  report.document().SetSaveDataWithReport(true);
  RDReportDefinition& main = *report.document().GetReportDefinition();
  RDReportDefinition& lines = *report.document().GetSubreport(0)->GetReportDefinition();
  // The section is made visible and 240 units high before the field goes in, so that it has room
  // for one line.
  const auto show = [](RDSection& in, RDFieldDefinition& field, int32_t left) {
    RDReportDefinition& design = *in.GetReportDefinition();
    in.GetDesignOptions().edit().suppress = false;
    SetSectionHeight(design, in, 240, true);
    InsertObject(
        design,
        std::make_unique<RDFieldObject>(
            &in, &field, design.GetFontManager()->GetFont({.face = "Arial", .size = 180}), Color{}, nullptr),
        in, {left, 0, left + 2000, 240});
  };
  const auto formula = [](RDReportDefinition& design, const std::string& step) -> RDFieldDefinition& {
    RDFormulaFieldDefinition* made = nullptr;
    checkOrders(design.GetFieldManager().AddFormulaField("Total", {}, made));
    // WhilePrintingRecords puts the evaluation into the printing of each record, and Shared lets
    // the main report see what the subreport has added. A step ending in a semicolon goes before
    // the final ToText; an empty one just shows the total. No decimals and an empty separator give
    // plain digits, as SQLite writes its sum.
    made->SetFormulaText("WhilePrintingRecords; Shared NumberVar total; " + step + "ToText(total, 0, '')");
    return *made;
  };
  RDSection& footer = *main.GetSection(AreaKind::Report, 0, 0, false);
  footer.GetDesignOptions().edit().newPageBefore = false;
  RDSpecialVarFieldDefinition* pageOfPages = nullptr;
  checkOrders(main.GetFieldManager().GetSpecialVarField(vrSVTPageNofM, pageOfPages));
  // The step runs once for each order line printed. The formula in the report footer has no step
  // of its own: it reads the total after the last customer, so it depends on the footer being
  // printed last.
  show(*lines.GetSection(AreaKind::Detail), formula(lines, "total := total + {Orders.Quantity}; "), 7200);
  show(footer, formula(main, ""), 0);
  // Both fields of the footer stand at the same height, so the PDF yields them as one line, the
  // total followed by the page number.
  show(footer, *pageOfPages, 2400);

  report.printTo(folder / "before.pdf");
  const auto before = linesOfPdf(folder / "before.pdf");
  const std::string count = std::to_string(before.size());
  CHECK(before.size() > 10);
  // The number of pages read from the PDF must agree with both numbers in "Page N of M" on the
  // last line.
  CHECK(before.back().back() == total + " Page " + count + " of " + count);
  checkOrders(report.document().SaveToFile(kept, true));
  // With the file gone, the second printing has just the saved records to work from. The total
  // must also start from nothing again, or the running sums would differ.
  must(QMRemoveFile(file));
  OpenReport(kept).printTo(folder / "after.pdf");
  CHECK(linesOfPdf(folder / "after.pdf") == before);
}

TEST_CASE("A formula of a subreport that fails for a customer who was shown before leaves the others alone") {
  TestFolder folder;
  saveWithRecords(folder, 50, false);
  // This is the plain design without records, and the database is still in place, so failures
  // below come from the formula and not from missing data.
  OpenReport report(folder / "customers.rpt");
  RDReportDefinition& main = *report.document().GetReportDefinition();
  RDReportDefinition& lines = *report.document().GetSubreport(0)->GetReportDefinition();
  RDFormulaFieldDefinition* share = nullptr;
  must(lines.GetFieldManager().AddFormulaField("Share", {}, share));
  // The formula first returns the linked parameter itself, which cannot fail for any customer.
  share->SetFormulaText("{?Customer}");
  RDSection& details = *lines.GetSection(AreaKind::Detail);
  LogicalFont* font = lines.GetFontManager()->GetFont({.face = "Arial", .size = 180});
  InsertObject(lines, std::make_unique<RDFieldObject>(&details, share, font, Color{}, nullptr), details,
               {7200, 0, 9200, 240});
  // Each call narrows the customers, renders the first page and tells whether that worked.
  const auto shows = [&](const std::string& customers) {
    must(main.SetSelectionFormula(*main.GetRecordSelectionFormula(), customers, FLSyntax::Vantrel));
    Variant page;
    return report.job().RenderEPF({}, "", 1, &page, kCaller) == S_OK;
  };
  // This shows customers 1 to 3 with the harmless formula, so that customer 2 has been shown
  // before the formula changes.
  CHECK(shows("{Customers.Id} <= 3"));
  // For customer 3 this is 10 / 1 = 10 and for customer 1 it is 10 / -1 = -10. Customer 2 divides
  // by zero, so a selection that includes 2 fails while 3 alone and, after the failure, 1 alone
  // still work.
  must(lines.SetSelectionFormula(*share, "10 / ({?Customer} - 2)", FLSyntax::Vantrel));
  CHECK(shows("{Customers.Id} = 3"));
  CHECK_FALSE(shows("{Customers.Id} <= 3"));
  CHECK(shows("{Customers.Id} = 1"));
}

TEST_CASE("Without the database, a subreport has its records again once its former links are back") {
  TestFolder folder;
  saveWithRecords(folder, 300, false);

  OpenReport kept(folder / "kept.rpt");
  RDReportDocument& document = kept.document();
  Variant before;
  REQUIRE(kept.job().RenderEPF({}, "", 1, &before, kCaller) == S_OK);
  RDSubreportObject* const orders = document.GetReportDefinition()->GetSubreportObjects()[0];
  LinkItems links;
  BuildLinkItemsFromSubreport(*orders, links);
  // The order of the cases matters. The first runs with the database in place and deletes it
  // afterwards, so the other two find it gone.
  const struct { bool withParameter, isDatabaseLost; } cases[] = {{true, false}, {true, true}, {false, true}};
  for (const auto& c : cases) {  // It selects nothing; then nothing feeds the parameter.
    // The link keeps its parameter but no longer compares it with a field of the subreport, so
    // other records are needed than those saved.
    links.at(0)->SetSubreportField(nullptr);
    if (!c.withParameter) links.clear();
    must(document.ConfirmAndSubmitCommand(
        MakeSubreportLinksCommand(document, {&orders, 1}, std::move(links))));
    Variant changed, now;
    // Rendering with changed links must fail exactly when the database is gone, as the saved
    // records do not answer the new question.
    CHECK((kept.job().RenderEPF({}, "", 1, &changed, kCaller) != S_OK) == c.isDatabaseLost);
    if (!c.isDatabaseLost) must(QMRemoveFile(folder / "orders.db"));  // after the first page of many
    // Undo brings back the former links, and with them the page must be the same byte for byte,
    // although the database can no longer be read.
    must(document.Undo());
    REQUIRE(kept.job().RenderEPF({}, "", 1, &now, kCaller) == S_OK);
    CHECK(bytesOf(now) == bytesOf(before));
    // The links were moved into the command, so the next case needs them built again from the
    // restored subreport.
    BuildLinkItemsFromSubreport(*orders, links);
  }
}

TEST_CASE(
    "A report that is saved without the database loses only the records of a subreport with new links") {
  TestFolder folder;
  const std::string database = folder / "orders.db", saved = folder / "saved.rpt";
  saveWithRecords(folder, 50, false);
  // The database is moved and not deleted, because the subreport has to read its orders from it
  // once the report is printed.
  std::filesystem::rename(database, folder / "away");
  {
    OpenReport kept(folder / "kept.rpt");
    RDSubreportObject* const orders = kept.document().GetReportDefinition()->GetSubreportObjects()[0];
    LinkItems links;
    BuildLinkItemsFromSubreport(*orders, links);
    // The changed link makes the subreport's saved records useless, while those of the customers
    // remain valid.
    links.at(0)->SetSubreportField(nullptr);
    must(kept.document().ConfirmAndSubmitCommand(
        MakeSubreportLinksCommand(kept.document(), {&orders, 1}, std::move(links))));
    must(kept.document().SaveToFile(saved, true));
  }
  std::filesystem::rename(folder / "away", database);
  // The new name serves as a marker: it would show up on the first page if the customers were read
  // again instead of being taken from the saved report.
  SqliteDatabase(database).execute("UPDATE customers SET name = 'Another'");
  OpenReport report(saved);
  CHECK(report.document().HasSavedData(true));
  report.printTo(folder / "after.pdf");
  CHECK(linesOfPdf(folder / "after.pdf").at(0).at(0).find("Another") == std::string::npos);
}

// The report and its subreport each get another column, and lose it again.
TEST_CASE("Without the database, a changed report keeps its records and those of its subreport") {
  struct Changed {
    bool main, subreport;
  };
  // Three ways of changing, each with and without a save in between, give six runs, each in a
  // folder of its own.
  for (const Changed changed : {Changed{true, false}, {false, true}, {true, true}})
    for (const bool isSaved : {false, true}) {
      CAPTURE(changed.main);
      CAPTURE(changed.subreport);
      CAPTURE(isSaved);
      TestFolder folder;
      saveWithRecords(folder, 50, false);
      must(QMRemoveFile(folder / "orders.db"));
      const auto firstPage = [](OpenReport& report, Variant& bytes) {
        bytes = Variant();  // The call does not free what was there before.
        return report.job().RenderEPF({}, "", 1, &bytes, kCaller);
      };
      // The added fields are ones that the saved records lack, so the changed report cannot be
      // rendered without the database.
      const auto addColumns = [&](RDReportDocument& document) {
        const auto add = [](RDReportDefinition& report, const char* name) {
          RDFieldDefinition* field = nullptr;
          must(report.GetFieldManager().FindFieldByName(name, field));
          RDSection& details = *report.GetSection(AreaKind::Detail);
          LogicalFont* font = report.GetFontManager()->GetFont({.face = "Arial", .size = 180});
          InsertObject(report, std::make_unique<RDFieldObject>(&details, field, font, Color{}, nullptr),
                       details, {7000, 0, 7900, 200});
        };
        if (changed.main) add(*document.GetReportDefinition(), "Customers.Country");
        if (changed.subreport) add(*document.GetSubreport(0)->GetReportDefinition(), "Orders.Day");
      };
      const auto removeColumns = [&](RDReportDocument& document) {
        // The column added before is expected to be the last object of the details, so removal
        // must follow an addition with nothing inserted in between.
        const auto removeLast = [](RDReportDefinition& report) {
          const auto& objects = report.GetSection(AreaKind::Detail)->GetObjects();
          must(RemoveObject(report, *objects[objects.GetSize() - 1]));
        };
        if (changed.main) removeLast(*document.GetReportDefinition());
        if (changed.subreport) removeLast(*document.GetSubreport(0)->GetReportDefinition());
      };

      OpenReport kept(folder / "kept.rpt");
      Variant before, now;
      REQUIRE(firstPage(kept, before) == S_OK);
      addColumns(kept.document());
      CHECK(firstPage(kept, now) != S_OK);
      // The failed rendering must leave the old records in the document, since they are needed
      // again once the column is gone.
      CHECK(kept.document().HasSavedData(false));
      if (isSaved) {
        // Saving happens while the design and the records do not match. The new file must carry
        // the old records along, which shows when its columns are removed and the first page
        // equals the one from the start.
        must(kept.document().SaveToFile(folder / "changed.rpt", true));
        OpenReport saved(folder / "changed.rpt");
        CHECK(saved.document().HasSavedData(false));
        CHECK(firstPage(saved, now) != S_OK);
        removeColumns(saved.document());
        REQUIRE(firstPage(saved, now) == S_OK);
        CHECK(bytesOf(now) == bytesOf(before));
      }
      // The document that stayed open is checked too, so saving must not have cost it its records.
      removeColumns(kept.document());
      REQUIRE(firstPage(kept, now) == S_OK);
      CHECK(bytesOf(now) == bytesOf(before));
    }
}

TEST_CASE("A refresh without the database leaves the records of the report and its subreport") {
  TestFolder folder;
  saveWithRecords(folder, 50, false);
  const std::string database = folder / "orders.db", away = folder / "away.db";
  std::filesystem::rename(database, away);
  OpenReport kept(folder / "kept.rpt");
  // A failed rendering ends the test at once, so the comparisons below work on real pages.
  const auto firstPage = [&] {
    Variant bytes;
    REQUIRE(kept.job().RenderEPF({}, "", 1, &bytes, kCaller) == S_OK);
    return bytesOf(bytes);
  };
  const auto refresh = [&] {
    return kept.job().Refresh(kCaller, [] {});
  };
  const std::string before = firstPage();
  // The second round shows that a failed refresh leaves nothing behind that would change the
  // outcome of the next one.
  for (int i = 0; i < 2; ++i) {
    CHECK(refresh() != S_OK);
    CHECK(kept.document().HasSavedData(false));
    CHECK(firstPage() == before);
  }
  // A client may give a value to a parameter that there is not.
  const auto refuse = [] {
    // The callback throws in the middle of the refresh, which must pass the error on to the caller
    // and still leave the old records in place.
    QMThrowError(QMSetError(error::invalidParameterValues));
  };
  CHECK_THROWS(static_cast<void>(kept.job().Refresh(kCaller, refuse)));
  CHECK(QMGetCurrentError()->code() == error::invalidParameterValues);
  CHECK(kept.document().HasSavedData(false));
  CHECK(firstPage() == before);
  std::filesystem::rename(away, database);
  // The changed names make a successful refresh visible: the first page must now differ from the
  // saved one.
  SqliteDatabase(database).execute("UPDATE customers SET name = 'Another'");
  CHECK(refresh() == S_OK);
  CHECK(firstPage() != before);
}

TEST_CASE(
    "A run that has read a changed subreport anew drops the records of customers that it no longer shows") {
  TestFolder folder;
  saveWithRecords(folder, 300, false);
  OpenReport report(folder / "kept.rpt");
  RDReportDefinition& main = *report.document().GetReportDefinition();
  RDReportDocument& subreport = *report.document().GetSubreport(0);
  RDReportDefinition& orders = *subreport.GetReportDefinition();
  RDSection& details = *orders.GetSection(AreaKind::Detail);
  RDFieldDefinition* day = nullptr;
  // The orders were saved without their day, so adding it forces the subreport to be read anew.
  must(orders.GetFieldManager().FindFieldByName("Orders.Day", day));
  LogicalFont* font = orders.GetFontManager()->GetFont({.face = "Arial", .size = 180});
  InsertObject(orders, std::make_unique<RDFieldObject>(&details, day, font, Color{}, nullptr), details,
               {7000, 0, 7900, 200});
  // Just customers 1, 2 and 3 remain, of the many whose orders were saved.
  must(main.SetSelectionFormula(*main.GetRecordSelectionFormula(), "{Customers.Id} < 4", FLSyntax::Vantrel));
  report.printTo(folder / "few.pdf");
  const DSDataSourceManager& sources = *subreport.GetDataSourceManager();
  // Sources 0 to 2 are there and 3 is not, which makes one for each customer shown. The inner
  // parentheses are needed because CHECK cannot take a bare && apart.
  CHECK((sources.GetDataSourceAt(2) && !sources.GetDataSourceAt(3)));
}

TEST_CASE("A view that fails without the database leaves the records that the report was saved with") {
  TestFolder folder;
  // With the subreport on demand, the page has a link in its place, and following that link is
  // what needs the database.
  saveWithRecords(folder, 50, true);
  must(QMRemoveFile(folder / "orders.db"));

  OpenReport kept(folder / "kept.rpt");
  const auto firstPage = [&] {
    Variant bytes;
    REQUIRE(kept.job().RenderEPF({}, "", 1, &bytes, kCaller) == S_OK);
    PageContent page;
    must(readPage(bytesOf(bytes), page));
    return page.sections;
  };
  const std::vector<PageSection> page = firstPage();
  const auto hasSubreport = [](const PageObject& object) {
    return object.kind == PageObject::Kind::LinkToSubreport;
  };
  const auto section =
      std::ranges::find_if(page, [&](auto& each) { return std::ranges::any_of(each.objects, hasSubreport); });
  // The section is used in the next statement, so the test must stop here if no link was found.
  REQUIRE(section != page.end());
  const Rect link = std::ranges::find_if(section->objects, hasSubreport)->rect;
  // One view points 20 units inside the link's corner, as a click would; the other asks by a group
  // path.
  const ViewContext views[] = {
      {.reportName = "Orders", .containingPage = 1, .x = link.left + 20, .y = link.top + 20},
      {.groupPath = {1, {9}}},
  };
  for (const ViewContext& view : views) {
    uint32_t number = 1;
    CHECK(kept.job().GetPage(view, number, kCaller) != S_OK);
    // After each failure the first page is rendered again and compared by its words.
    CHECK(wordsOn(firstPage()) == wordsOn(page));
  }
  uint32_t number = 1;
  CHECK(kept.job().SearchByFormula({}, "", "{Customers.country} > ''", number, vrForward, kCaller) != S_OK);
  CHECK(wordsOn(firstPage()) == wordsOn(page));
}

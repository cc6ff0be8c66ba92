// From the gallery to the printed report, as a user goes who has nothing but a data source.
#include "charts/chart/chart_style.h"
#include "charts/commands/chart_commands.h"
#include "designer/experts/build/build_report.h"
#include "designer/experts/gallery/report_gallery.h"
#include "dialogs/insert-subreport.h"
#include "dialogs/report-expert.h"
#include "dialogs/report-fields.h"
#include "dialogs/report-gallery.h"
#include "framework/document/summary_info.h"
#include "report/bands/layout_edits.h"
#include "report/commands/sections/section_command.h"
#include "report/objects/subreport_object.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/dialog_look.h"
#include "support/orders_report.h"
#include "support/orders_shop.h"

namespace vr {
namespace {

using namespace report_expert;

// Names and orders, in groups of countries with the sums of what was ordered.
void makeStandardReport(RDReportDocument& document, bool withGroups = true) {
  // Looks a field up by its full name, such as "Orders.Id". The pointer is dereferenced without a
  // test of its own, so must stands between the lookup and the return.
  const auto field = [&](std::string_view name) -> RDFieldDefinition& {
    RDFieldDefinition* found = nullptr;
    must(document.GetReportDefinition()->GetFieldManager().FindFieldByName(name, found));
    return *found;
  };
  // The settings are filled by hand with what a user would choose in the dialogs, so that the
  // tests below start from a finished report without running a script first.
  ReportExpertInfo settings(&document);
  settings.expertKind = ExpertKind::Standard;
  settings.AddField(field("Orders.Id"));
  settings.AddField(field("Customers.Name"));
  // Add returns the group that it has taken over, which lets the sum be hung on it in the same
  // statement. Without groups the report is a plain list of orders and names, which is what the
  // test with the subreport starts from.
  if (withGroups)
    settings.groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&field("Customers.Country"))))
        .summaries.Add(
            std::make_unique<GroupWizardSortItem>(SummaryOperands{&field("Orders.Quantity"), vrSTSum}));
  // The kind, fields and groups must all be in the settings by now, since the report is built from
  // them in this one call.
  must(BuildExpertReport(document, settings));
}

}  // namespace

// Runs the whole way: the gallery yields the kind of expert, the expert fills the settings,
// BuildExpertReport turns them into a report, and the printed text is compared with what the
// database itself adds up.
TEST_CASE("A user goes from the gallery to a finished report") {
  using enum reportExpert::Id;
  OrdersShop shop;
  // The script is queued before the dialog exists, because DoModal does not return until the
  // dialog is closed and nothing could be pressed from here in the meantime.
  DialogScript(reportGallery::kTemplate).select(reportGallery::kExperts, "Standard").press(IDOK).queue();
  VReportGalleryDialog gallery(nullptr);
  REQUIRE(gallery.DoModal() == IDOK);

  // Answers the question that pressing kClearAllLinks raises further down. The links are then made
  // again by key, so the sums below rest on what the links page makes and not on links that were
  // there before.
  DialogScript::answer("remove all the links", IDYES);
  DialogScript(kTemplate)
      .step("choose tables", OrdersShop::addsTables({"orders", "customers"}))
      .step("data", onPage(DialogScript(expertDataPage::kTemplate).press(expertDataPage::kOther)))
      .step("links", onPage(DialogScript(expertLinksPage::kTemplate)
                                .press(expertLinksPage::kClearAllLinks)
                                .check(expertLinksPage::kByKey)
                                .press(expertLinksPage::kSmartLinkAll)))
      .step("look", looksRight("expert-run-links"))
      .press(kNext)
      .step("fields", onPage(DialogScript(expertFieldsPage::kTemplate)
                                 .click(kFieldTree, "id")
                                 .press(expertFieldsPage::kAdd)
                                 .click(kFieldTree, "quantity")
                                 .press(expertFieldsPage::kAdd)))
      .press(kNext)
      .step("groups", onPage(DialogScript(expertGroupPage::kTemplate)
                                 .expand(expertGroupPage::kTree, "customers")
                                 .click(expertGroupPage::kTree, "country")
                                 .press(expertGroupPage::kAdd)))
      .press(kNext)
      .step("totals", onPage(DialogScript(expertTotalPage::kTemplate)
                                 .select(expertTotalPage::kSummaries, 1)  // All numbers are proposed.
                                 .check(expertTotalPage::kGrandTotal)))
      .press(IDOK)
      .queue();
  // The settings start without a document. The expert has to supply one, and it is used through
  // settings.document as soon as the expert has ended.
  ReportExpertInfo settings;
  REQUIRE(RunReportExpert(nullptr, gallery.GetResult(), settings));
  // The steps run inside RunReportExpert, so their failures can be read no earlier than here.
  CHECK(DialogScript::failures() == "");
  must(BuildExpertReport(*settings.document, settings));

  std::string printed;
  for (const std::string& line : shop.print(*settings.document)) printed += line + '\n';
  // The first half of the query gives one row for each country with its sum, the second half adds
  // one row with the sum over all orders. The same loop thus checks both the group totals and the
  // grand total that was ticked on the totals page.
  for (const auto& row : shop.database.query(
           "SELECT c.country, sum(o.quantity) FROM orders o JOIN customers c ON c.id = o.customer GROUP BY 1 "
           "UNION ALL SELECT '', sum(quantity) FROM orders")) {
    CAPTURE(printed);
    // Name and sum are looked for separately in the whole text, so the check does not depend on
    // how the expert lays out a group.
    CHECK(printed.find(row[0]) != std::string::npos);
    CHECK(printed.find(row[1]) != std::string::npos);
  }
}

// Changes are made on several pages, the first cancel is taken back and the second one is
// confirmed. Afterwards the stored form, the modified flag and the returned command must all show
// that nothing has happened.
TEST_CASE("A user who cancels after visiting and changing every step leaves the report as it was") {
  using enum reportExpert::Id;
  OrdersShop shop;
  const Kept<RDReportDocument> document = shop.newReport();
  makeStandardReport(*document);
  const std::string before = OrdersShop::storedOf(*document);
  // Building the report may have marked the document as modified. The flag is cleared here so that
  // its state at the end speaks of the expert alone.
  document->SetModified(false);

  // Clearing the links asks for a confirmation, and going on with tables that are no longer linked
  // brings up the second message. The first test links the tables again and so needs no answer to
  // that one.
  DialogScript::answer("remove all the links", IDYES);
  DialogScript::answer("multiple starting points", IDOK);
  // Two answers for the two presses of IDCANCEL below, in their order: No keeps the expert open,
  // Yes closes it.
  for (const int button : {IDNO, IDYES}) DialogScript::answer("want to leave this expert?", button);
  // Next leads from Data to Links, Fields and Group. The five presses after the group is added
  // pass Total, Top N, Chart and Select and end at Style. Back then leaves Style, so the new title
  // belongs to a page that is no longer shown when cancel is pressed. On the second visit to
  // Group, index 1 is the product group that was added after the country.
  DialogScript(kTemplate)
      .press(kNext)
      .step("links", onPage(DialogScript(expertLinksPage::kTemplate).press(expertLinksPage::kClearAllLinks)))
      .press(kNext)
      .step("fields", onPage(DialogScript(expertFieldsPage::kTemplate)
                                 .setText(expertFieldsPage::kHeading, "Number of the order")
                                 .click(kFieldTree, "day")
                                 .press(expertFieldsPage::kAdd)))
      .press(kNext)
      .step("groups", onPage(DialogScript(expertGroupPage::kTemplate)
                                 .click(expertGroupPage::kTree, "product")
                                 .press(expertGroupPage::kAdd)))
      .press(kNext)
      .press(kNext)
      .press(kNext)
      .press(kNext)
      .press(kNext)
      .step(
          "style",
          onPage(DialogScript(expertStylePage::kTemplate).setText(expertStylePage::kTitle, "Another title")))
      .press(kBack)
      .press(IDCANCEL)  // by mistake
      .select(kTabs, "Group")
      .step("groups", onPage(DialogScript(expertGroupPage::kTemplate).select(expertGroupPage::kGroups, 1)))
      .press(IDCANCEL)
      .queue();
  // ReenterReportExpert hands its change over as a command. After a cancel the pointer must still
  // be empty, so that there is nothing to undo.
  std::unique_ptr<QMCommand> change;
  CHECK(ReenterReportExpert(nullptr, *document, change) == error::userCancelled);
  CHECK_FALSE(change);
  CHECK(DialogScript::failures() == "");
  CHECK(OrdersShop::storedOf(*document) == before);
  CHECK(!document->IsModified());
}

// Each page is left twice, once merely opened and once changed. The question is expected in the
// second case and no answer is prepared for it in the first. Cancel is pressed while the page is
// still open, so the expert has to notice a change that no move to another page has taken over.
TEST_CASE("Who leaves the expert is asked about what he has changed on the page that he sees") {
  using enum expertLinksPage::Id;
  OrdersShop shop;
  const Kept<RDReportDocument> document = shop.newReport();
  makeStandardReport(*document);
  // Here kTemplate and kClearAllLinks belong to the links page because of the using enum above,
  // which is why the expert's own template is written out in full in the loop. Each case holds two
  // scripts for the same page, one that opens it and one that changes something.
  const struct {
    const char* tab;
    DialogScript page, change;
  } cases[] = {
      {"Links", DialogScript(kTemplate), DialogScript(kTemplate).press(kClearAllLinks)},
      {"Fields", DialogScript(expertFieldsPage::kTemplate),
       DialogScript(expertFieldsPage::kTemplate).setText(expertFieldsPage::kHeading, "Number")},
      {"Style", DialogScript(expertStylePage::kTemplate),
       DialogScript(expertStylePage::kTemplate).setText(expertStylePage::kTitle, "Another title")},
  };
  for (auto& c : cases)
    for (const bool changes : {false, true}) {
      CAPTURE(std::string(c.tab));
      CAPTURE(changes);
      // Clearing the links brings up two messages of its own before the expert asks about leaving.
      // The template id tells this case from the other two, whose changes are plain text.
      if (changes && c.page.templateId() == kTemplate) {
        DialogScript::answer("remove all the links", IDYES);
        DialogScript::answer("multiple starting points", IDOK);
      }
      if (changes) DialogScript::answer("want to leave this expert?", IDYES);
      DialogScript(reportExpert::kTemplate)
          .select(reportExpert::kTabs, c.tab)
          .step("page", onPage(changes ? c.change : c.page))
          .press(IDCANCEL)
          .queue();
      std::unique_ptr<QMCommand> change;
      CHECK(ReenterReportExpert(nullptr, *document, change) == error::userCancelled);
      CHECK(DialogScript::failures() == "");
    }
}

// The expert for a subreport runs inside a page of the expert for the report around it. The test
// checks that a result accepted inside takes effect when the outer expert ends with OK and is
// dropped when it is cancelled, and which of the two has the last word on the title.
TEST_CASE("A subreport that is placed already changes only when the report around it is finished") {
  using enum reportExpert::Id;
  OrdersShop shop;
  const Kept<RDReportDocument> document = shop.newReport();
  RDReportDefinition& report = *document->GetReportDefinition();
  makeStandardReport(*document, false);
  // Returns a step that queues the script for an expert which is about to open. It must therefore
  // stand right before the press that opens it, as in run below. The list and the button are
  // copied into the step, because it runs after this call has returned.
  const auto choosesFields = [](std::vector<const char*> fields, uint16_t button) {
    return [=](CDialog&) {
      DialogScript page(expertFieldsPage::kTemplate);
      for (const char* field : fields) page.click(kFieldTree, field).press(expertFieldsPage::kAdd);
      DialogScript(kTemplate)
          .select(kTabs, "Fields")
          .step("fields", onPage(page))
          .select(kTabs, "Style")
          .step(
              "title",
              onPage(
                  DialogScript(expertStylePage::kTemplate).setText(expertStylePage::kTitle, "Title of both")))
          .press(button)
          .queue();
      return true;
    };
  };
  // The expert for the subreport runs twice, and the user gives up what he has chosen the second time. Then
  // he looks at the title of the whole report, and may type another one.
  const auto givesUp = choosesFields({"day"}, IDCANCEL);
  // Runs the outer expert once and opens the inner one twice from its Subreport page. The step
  // named first prepares the first inner run and again the second; without again the second one is
  // cancelled by givesUp. The button ends the outer expert.
  const auto run = [&](const std::function<bool(CDialog&)>& first, uint16_t button,
                       const char* outerTitle = nullptr, const std::function<bool(CDialog&)>& again = {}) {
    // Without an outer title the page is still visited but not touched, which shows whether merely
    // looking at the title writes an old one back.
    DialogScript style(expertStylePage::kTemplate);
    if (outerTitle) style.setText(expertStylePage::kTitle, outerTitle);
    // Queues one question for each expert that is cancelled after a change. With givesUp and
    // IDCANCEL there are two, with givesUp and IDOK one, and with a step for again and IDOK none.
    for (const bool losesChoices : {!again, button == IDCANCEL})
      if (losesChoices) DialogScript::answer("want to leave this expert?", IDYES);
    DialogScript(kTemplate)
        .select(kTabs, "Subreport")
        .step("subreport", onPage(DialogScript(insertSubreportPage::kTemplate)
                                      .step("source", onPage(DialogScript(subreportSourceStep::kTemplate)
                                                                 .setText(subreportSourceStep::kName, "Inner")
                                                                 .step("first", first)
                                                                 .press(subreportSourceStep::kExpert)
                                                                 .step("again", again ? again : givesUp)
                                                                 .press(subreportSourceStep::kExpert)))))
        .select(kTabs, "Style")
        .step("title", onPage(style))
        .press(button)
        .queue();
    std::unique_ptr<QMCommand> change;
    // Both branches are turned into an ErrorCode so that the conditional has one type. The command
    // is not submitted here: the checks after run read the document directly, so an accepted
    // change must have been carried out by the time the call returns.
    CHECK(ReenterReportExpert(nullptr, *document, change) ==
          (button == IDOK ? ErrorCode(0) : ErrorCode(error::userCancelled)));
    CHECK(DialogScript::failures() == "");
  };
  // Puts everything that a cancelled expert could have touched into one string: the stored report,
  // the records and report name of each subreport, and the modified flag as its last character.
  // One comparison then covers them all.
  const auto everything = [&] {
    std::string all = OrdersShop::storedOf(*document);
    for (const RDSubreportObject* object : report.GetSubreportObjects())
      all += recordsOf(*object->GetSubreportDefinition()) + object->GetSubreportDocument()->GetReportName();
    return all + std::to_string(document->IsModified());
  };
  // The inner expert starts without a table here, so one is chosen first. With a single table
  // there is nothing to link, and Next leads from Data straight to Fields.
  const auto makesSubreport = [&](CDialog&) {
    DialogScript(kTemplate)
        .step("choose a table", OrdersShop::addsTables({"orders"}))
        .step("data", onPage(DialogScript(expertDataPage::kTemplate).press(expertDataPage::kOther)))
        .press(kNext)
        .step("fields", onPage(DialogScript(expertFieldsPage::kTemplate)
                                   .click(kFieldTree, "product")
                                   .press(expertFieldsPage::kAdd)))
        .press(IDOK)
        .queue();
    return true;
  };
  // The report was built as a standard one, and that expert has no Subreport tab. Changing the
  // stored kind makes the next entry open the expert that has it.
  report.settings.dataKind = int32_t(ExpertKind::ContainSubreport);
  // Leaves one command in the undo history. After the cancelled run the test asks for its name, to
  // see that the expert has not emptied the history on the way.
  must(document->SubmitCommand(std::make_unique<SectionHeightCommand>(
      *document, *report.GetSection(AreaKind::Detail), 900, SectionHeightCommand::Guidelines::Stay)));
  // The flag is part of what everything returns, so it has to be cleared before the string is
  // taken.
  document->SetModified(false);
  const std::string without = everything();
  // The inner expert ends with OK and makes a subreport, but the outer one is cancelled, so the
  // subreport must not show up in the report.
  run(makesSubreport, IDCANCEL);
  CHECK(everything() == without);
  std::string undone;
  CHECK(document->GetUndoName(undone));
  run(makesSubreport, IDOK);
  REQUIRE(report.GetSubreportObjects().size() == 1);

  // The accepted run has changed the report, so the flag is cleared again and a new state is taken
  // that includes the subreport.
  document->SetModified(false);
  const std::string before = everything();
  // The same choice is made twice, first with the outer expert cancelled and then with it
  // accepted. The first run must leave the placed subreport alone, and the second must add
  // quantity but not day, which was chosen in the inner run that was given up.
  run(choosesFields({"quantity"}, IDOK), IDCANCEL);
  CHECK(everything() == before);
  run(choosesFields({"quantity"}, IDOK), IDOK);
  // The line breaks on both sides demand that the headings fill a whole line, so "product quantity
  // day" would not pass for "product quantity".
  const auto checkHeadings = [&](const std::string& headings) {
    std::string printed;
    for (const std::string& line : shop.print(*document)) printed += line + '\n';
    CHECK_MESSAGE(printed.find('\n' + headings + '\n') != std::string::npos, printed);
  };
  checkHeadings("product quantity");
  CHECK(document->GetSummaryTitle() == "Title of both");

  // The inner expert sets "Title of both" in each of these runs, but the title typed afterwards on
  // the outer Style page must win.
  for (const char* title : {"Title of the whole", "Another title"}) {
    run(choosesFields({}, IDOK), IDOK, title);
    CHECK(document->GetSummaryTitle() == title);
  }
  // With nothing typed outside, the title from the inner expert replaces "Another title" again.
  run(choosesFields({}, IDOK), IDOK);
  CHECK(document->GetSummaryTitle() == "Title of both");

  // Unlike choosesFields, this step changes no title and ends with OK. Passed for both inner runs
  // it leaves nothing to be given up, so run queues no question.
  const auto finishes = [](const DialogScript& fields) {
    return [=](CDialog&) {
      DialogScript(kTemplate).select(kTabs, "Fields").step("fields", onPage(fields)).press(IDOK).queue();
      return true;
    };
  };
  // The first inner run renames the heading of product, and the second opens the same page and
  // accepts it unchanged. The new heading has to survive that second pass.
  run(finishes(DialogScript(expertFieldsPage::kTemplate).setText(expertFieldsPage::kHeading, "Ordered")),
      IDOK, nullptr, finishes(DialogScript(expertFieldsPage::kTemplate)));
  checkHeadings("Ordered quantity");
}

// Puts a cross-tab and a chart of the group into one report and then accepts the cross-tab expert
// without any change. The chart must still be there afterwards.
TEST_CASE("A cross-tab expert keeps the chart that the user has made of a group") {
  OrdersShop shop;
  const Kept<RDReportDocument> document = shop.newReport();
  RDReportDefinition& report = *document->GetReportDefinition();
  makeStandardReport(*document);
  addCrossTab(*report.GetSection(AreaKind::Report),
              {{"Customers.Country"}, {"Orders.Product"}, {"Orders.Quantity"}});
  // Makes the next entry open the cross-tab expert, although the report was built by the standard
  // one.
  report.settings.dataKind = int32_t(ExpertKind::CrossTab);
  // The source is taken from the report after the group has been built, since the proposed chart
  // is to show that group.
  const ChartSource source(report);
  std::unique_ptr<RDValueGridDefinitionBase> data;
  must(proposeChart(source).Build(report, source, data));
  must(document->SubmitCommand(std::make_unique<InsertChartCommand>(
      *document, std::move(data), makeRef<RDChartStyle>(report),
      *report.GetSection(AreaKind::Report, 0, 0, false), Rect{0, 3000, 4000, 6000})));

  DialogScript(reportExpert::kTemplate).press(IDOK).queue();
  std::unique_ptr<QMCommand> change;
  REQUIRE(ReenterReportExpert(nullptr, *document, change) == 0);
  CHECK(DialogScript::failures() == "");
  // Any chart in any section will do, because the expert may build its sections anew and the
  // object need not be the same one.
  CHECK(std::ranges::any_of(report.GetSections(), [](const RDSection* section) {
    return std::ranges::any_of(section->GetObjects(), [](auto& object) { return object->IsChartObject(); });
  }));
}

// The report is saved, opened again from its file and then entered, so the expert can work with
// nothing but what the file holds. The test changes one field and one group and looks for the rest
// in print.
TEST_CASE("A report that is entered again changes only in what the user has changed") {
  using enum expertGroupPage::Id;
  OrdersShop shop;
  const std::string file = shop.folder / "orders.rpt";
  {
    // The block ends the first document's scope before the file is opened below, so nothing is
    // carried over in memory.
    const Kept<RDReportDocument> document = shop.newReport();
    makeStandardReport(*document);
    // The text is inserted directly into the section and not through the expert's settings, so the
    // expert has to leave in place something that it did not make.
    RDSection& footer = *document->GetReportDefinition()->GetSection(AreaKind::Page, 0, 0, false);
    InsertObject(*document->GetReportDefinition(),
                 RDTextObject::CreateWithText(&footer, "Placed by hand", nullptr), footer, {0, 0, 4000, 240});
    must(document->SaveToFile(file, false));
  }
  OpenReport report(file);
  // Product is added as a field, then the country group at index 0 is removed and a group by
  // product put in its place. The number of groups therefore stays at one. In the groups step the
  // short names are those of the group page.
  DialogScript(reportExpert::kTemplate)
      .select(reportExpert::kTabs, "Fields")
      .step("fields", onPage(DialogScript(expertFieldsPage::kTemplate)
                                 .click(kFieldTree, "product")
                                 .press(expertFieldsPage::kAdd)))
      .press(reportExpert::kNext)
      .step(
          "groups",
          onPage(
              DialogScript(kTemplate).select(kGroups, 0).press(kRemove).click(kTree, "product").press(kAdd)))
      .press(IDOK)
      .queue();
  std::unique_ptr<QMCommand> change;
  REQUIRE(ReenterReportExpert(nullptr, report.document(), change) == 0);
  CHECK(DialogScript::failures() == "");

  std::string printed;
  for (const std::string& line : shop.print(report.document())) printed += line + '\n';
  CAPTURE(printed);
  const auto stands = [&](const std::string& text) {
    return printed.find(text) != std::string::npos;
  };
  CHECK(stands("Placed by hand"));
  // The new field stands between the two that were there before, not at the end.
  CHECK(stands("id product name"));
  // Builds each expected record in the order of the columns, with single spaces between the
  // values. The records are looked for one by one in the whole text, since grouping by product
  // changes their order.
  for (const std::string& row : shop.column("SELECT o.id || ' ' || o.product || ' ' || c.name FROM orders o "
                                            "JOIN customers c ON c.id = o.customer"))
    CHECK(stands(row));
  CHECK(report.document().GetReportDefinition()->GetNumberOfGroups() == 1);
}

}  // namespace vr

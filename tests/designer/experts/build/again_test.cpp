// The expert runs again on a report that it has made.
#include <set>

#include "automation/notices/host.h"
#include "charts/chart/chart_object.h"
#include "charts/chart/chart_style.h"
#include "charts/commands/chart_commands.h"
#include "charts/data/group_value_grid.h"
#include "client/Report.h"
#include "database/access/opened_database.h"
#include "database/definition/database_definition.h"
#include "designer/experts/build/build_steps.h"
#include "designer/experts/build/expert_report.h"
#include "framework/draw/font_manager.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/commands/objects/guided_move.h"
#include "report/commands/sections/section_command.h"
#include "report/commands/sections/section_visibility.h"
#include "report/definition/format_styles.h"
#include "report/definition/sort_field.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/handles.h"

using namespace vr;

namespace {

// Checks what a second run of a report expert does to a report it has built, and to what a user
// has done to that report meanwhile. A test fills the settings and builds, may then change the
// report by hand, takes the settings anew with enterAgain, changes them or not, and builds again.
// The result is held against the report's own earlier layout and print, or against a fresh report
// that got the final choice at once. enterAgain replaces the settings, so changes to them have to
// follow it. Many tests start from Totals: two nested groups with totals, and a chart.
struct Totals : ExpertReport {
  explicit Totals(int32_t style = 0) : ExpertReport(ExpertKind::Standard) {
    choose({"Orders.Day", "Orders.Product", "Orders.Quantity", "Orders.Price"});
    addGroup("Customers.Country", {{"Orders.Quantity"}});
    addGroup("Customers.Name", {{"Orders.Quantity"}, {"Orders.Price", vrSTMaximum}});
    settings().styleIndex = style;
    // The chart is proposed from the groups that the settings hold by now, so it has to come after
    // both addGroup calls.
    addChart();
  }
};

// Puts a text straight into the report, as a user's own object that the expert did not make. The
// box is 1000 wide and 220 high, so a text at {6000, 200} reaches to {7000, 420}.
RDReportObject& writeText(RDSection& section, const char* text, Point at) {
  RDReportDefinition& report = *section.GetReportDefinition();
  LogicalFont* font = report.GetFontManager()->GetFont({.face = "Arial", .size = 180});
  return InsertObject(report, RDTextObject::CreateWithText(&section, text, font), section,
                      {at.x, at.y, at.x + 1000, at.y + 220});
}

}  // namespace

TEST_CASE("Run again without a change, it leaves the report as it was, in each style") {
  for (int32_t style = 0; style < kFormatStyleCount; ++style) {
    CAPTURE(style);
    // Each style gets a report of its own, so that nothing one style leaves behind can reach the
    // next.
    Totals report(style);
    report.build();
    report.checkSameWhenBuiltAgain();
  }
}

TEST_CASE("Groups keep their order by a total that is only shown as a percentage") {
  ExpertReport report(ExpertKind::Standard);
  report.choose({"Orders.Product"});
  // The order hangs on the sum itself, while the item is marked as a percentage afterwards,
  // through the reference that addGroup returns. The second run has to find both in the report
  // again.
  report.addGroup("Customers.Country", {{"Orders.Quantity", vrSTSum, vrDescendingOrder}})
      .summaries[0]
      ->uses.isPercentage = true;
  report.build();
  report.checkSameWhenBuiltAgain();
}

TEST_CASE("Run again without a change, it leaves totals of fields that the details do not show") {
  ExpertReport report(ExpertKind::Standard);
  report.choose({"Orders.Product", "Customers.Country"});
  // Neither the price nor the number of the order is among the chosen columns. The number is
  // totalled by maximum here and by count in the next group: a total is told by its field together
  // with its operation.
  report.addGroup("Orders.Quantity", {{"Orders.Price", vrSTAverage}, {"Orders.Id", vrSTMaximum}});
  report.addGroup("Orders.Product", {{"Orders.Price", vrSTAverage}, {"Orders.Id", vrSTCount}});
  report.settings().styleIndex = 8;
  report.build();
  report.checkSameWhenBuiltAgain();
}

TEST_CASE("Run again, it knows the headings of older reports, which are the database's descriptions") {
  ExpertReport report(ExpertKind::Standard);
  report.choose({"Orders.Product", "Orders.Quantity"});
  report.build();
  const RDSection& header = report.section(AreaKind::Page);
  for (const char* name : {"Orders.Product", "Orders.Quantity"}) {
    RDFieldDefinition& field = report.field(name);
    RDTextObject* heading = header.FindHeadingTextObject(field);
    REQUIRE(heading);
    // With the name in front, the descriptions come to 59 and 60 characters.
    const std::string description = std::string(name) + " is explained here in more than forty letters";
    // The description goes into the open database's column first, then the same words into the
    // heading. FindHeadingTextObject must then still lead from the field to that heading, although
    // its text is no longer the column's name.
    for (auto& table : report.definition().GetDatabaseDefinition().GetOpenedDatabase().Connection().Tables())
      for (DBFieldRecord& column : table->fields)
        if (column.name == field.GetName()) column.description = description;
    must(heading->SetText(description));
    CHECK(header.FindHeadingTextObject(field) == heading);
  }
  // Counted after the headings were changed. One object more at the end is the heading of the
  // price; a higher count would mean that an old heading was not recognized and was made a second
  // time.
  const int32_t before = header.GetObjects().GetSize();
  report.enterAgain();
  report.choose({"Orders.Price"});
  report.build();
  CHECK(report.section(AreaKind::Page).GetObjects().GetSize() == before + 1);
}

TEST_CASE("Run again without a change, it leaves what the user has moved") {
  for (const ExpertKind kind : {ExpertKind::Standard, ExpertKind::MailingLabels}) {
    CAPTURE(int(kind));
    ExpertReport report(kind);
    report.choose({"Orders.Id", "Customers.Name"});
    // Only the standard report gets a group. The style and the label size below are set for both
    // kinds.
    if (kind == ExpertKind::Standard) report.addGroup("Customers.Country", {{"Orders.Quantity"}});
    report.settings().styleIndex = vrRFTableStyle;
    report.settings().labelLayout = {.width = 4000, .height = 1000};
    report.build();
    // The first object of the details stands for the field that was chosen first.
    RDReportObject& id = *report.section(AreaKind::Detail).GetObjects()[0];
    // Moves it 300 to the right and 60 down, before checkSameWhenBuiltAgain takes its picture of
    // the layout. An expert that put it back into its column would thus be noticed.
    must(MoveObject(report.definition(), id, id.GetContentRect().moved({300, 60})));
    report.checkSameWhenBuiltAgain();
  }
}

TEST_CASE("Run again without a change, it leaves a section hidden that holds a chart") {
  Totals report;
  report.build();
  RDSection& header = report.section(AreaKind::Report);
  must(report.document().SubmitCommand(std::make_unique<ShowHideSectionCommand>(report.document(), header)));
  // Makes sure that the command has hidden the section; otherwise the last check would prove
  // nothing.
  REQUIRE(header.GetSectionOptions()->suppress);
  report.checkSameWhenBuiltAgain();
  // Asked for on its own, since layout() writes a section's height and objects but not whether it
  // is suppressed. The reference from before the second run is used again, so the section has to
  // be the same object.
  CHECK(header.GetSectionOptions()->suppress);
}

TEST_CASE("Run again without a change, it puts no title above a chart where the user has none") {
  Totals report;
  report.build();
  // The first run must have made a title, as the pointer is followed unchecked. It goes before the
  // layout is recorded, so a title that came back would show as a difference.
  must(RemoveObject(report.definition(), *FindTitleInReportHeader(report.definition())));
  report.checkSameWhenBuiltAgain();
}

TEST_CASE(
    "Columns keep their order, and totals stand behind the group's name, when other totals are chosen") {
  // One total in the first round, two of the same field in the second.
  for (const std::initializer_list<ExpertReport::Total> totals :
       {std::initializer_list<ExpertReport::Total>{{"Orders.Id", vrSTMinimum}},
        {{"Orders.Id", vrSTMinimum}, {"Orders.Id", vrSTSum}}}) {
    ExpertReport report(ExpertKind::Standard), fresh(ExpertKind::Standard);
    for (ExpertReport* one : {&report, &fresh}) one->choose({"Orders.Product", "Orders.Customer"});
    report.addGroup("Orders.Day", {{"Orders.Quantity", vrSTMaximum}});
    report.build();
    report.enterAgain();
    // Only the groups are emptied; the columns that enterAgain has read from the report stay. The
    // report then gets the same group as the fresh one, but over a layout that was made for the
    // maximum of the quantity.
    report.settings().groups.DeleteAll();
    for (ExpertReport* one : {&report, &fresh}) {
      one->addGroup("Orders.Day", totals);
      one->build();
    }
    CHECK(report.print() == fresh.print());
  }
}

TEST_CASE("What is chosen otherwise changes, and what the user has placed stays") {
  Totals report;
  report.build();
  // Index 1 is the group by customer name. It outlives the change below, which deletes the group
  // by country at index 0, and so its header and the note in it must stay.
  writeText(*report.definition().GetGroupAreaPair(1)->GetHeaderArea().GetSections()[0], "Note", {6000, 200});
  writeText(report.section(AreaKind::Report, false), "End", {6000, 900});
  report.enterAgain();
  report.settings().fields.erase(report.settings().fields.begin() + 1);  // the product
  // The columns are now day, quantity, price and id, in the order in which the fresh report
  // chooses them. The new one joins at the end.
  report.choose({"Orders.Id"});
  // With the country gone, the customer name moves up to be the first group and the product
  // becomes the second.
  report.settings().groups.DeleteAt(0);
  report.addGroup("Orders.Product", {{"Orders.Quantity", vrSTAverage}});
  report.build();

  ExpertReport fresh(ExpertKind::Standard);
  fresh.choose({"Orders.Day", "Orders.Quantity", "Orders.Price", "Orders.Id"});
  fresh.addGroup("Customers.Name", {{"Orders.Quantity"}, {"Orders.Price", vrSTMaximum}});
  fresh.addGroup("Orders.Product", {{"Orders.Quantity", vrSTAverage}});
  fresh.addChart();
  fresh.build();
  // Takes out every occurrence, searching from the start each time. The word must not be empty: it
  // would be found at 0 without end.
  const auto without = [](std::string text, const std::string& word) {
    for (size_t at = text.find(word); at != std::string::npos; at = text.find(word))
      text.erase(at, word.size());
    return text;
  };
  const std::string printed = report.print();
  CHECK(printed.find(" Note\n") != std::string::npos);
  CHECK(printed.find("\nEnd\n") != std::string::npos);
  // The note shares its line with other words, so only " Note" is cut and the line break stays.
  // "End" has a line to itself and goes with its break, or an empty line would be left over.
  CHECK(without(without(printed, " Note"), "End\n") == fresh.print());
}

TEST_CASE("A heading that was edited keeps its text, and other texts above the columns stay") {
  Totals report;
  report.build();
  RDSection& header = report.section(AreaKind::Page);
  must(header.FindTextObjectByText("quantity")->SetText("Pieces"));
  const RDReportObject& day = *header.FindTextObjectByText("day");
  // Stands at the same x as the heading of the day, at a height of 560, so it could be mistaken
  // for a heading of that column.
  writeText(header, "Draft", {day.GetPosition().x, 560});
  // Unlike the edited heading, a removed one is expected back: "product" is among the texts at the
  // end.
  must(RemoveObject(report.definition(), *header.FindTextObjectByText("product")));
  report.enterAgain();
  report.choose({"Orders.Id"});
  report.build();
  std::set<std::string> texts;
  for (auto& object : header.GetObjects())
    if (const auto* text = dynamic_cast<const RDTextObject*>(object.get())) texts.insert(text->GetText());
  // "quantity" is missing from the expected texts because "Pieces" has taken its place. A set
  // shows which texts there are, not how often each occurs.
  CHECK(texts == std::set<std::string>{"Draft", "Pieces", "day", "id", "price", "product"});
}

TEST_CASE("Without a chart, the expert removes its own and no other") {
  Totals report;
  report.build();
  report.enterAgain();
  report.addChart(1);  // a second one, as if the user had placed it
  // addChart leaves chartObject as it is. Without this line the build would take the first chart
  // and move it into the group; with null it inserts another one.
  report.settings().chart.chartObject = nullptr;
  report.build();
  // Writes a section's abbreviation once for each chart in it, in the order of the sections. It
  // reads the report at each call, so it can be used again after the next build.
  const auto charts = [&] {
    std::string sections;
    for (const RDSection* section : report.definition().GetSections())
      for (auto& object : section->GetObjects())
        if (object->IsChartObject()) sections += section->GetAbbreviation() + ' ';
    return sections;
  };
  CHECK(charts() == "RH GH1 ");
  report.enterAgain();
  // A chart without a style means that none is wanted. Of the two, the one in the report's header
  // goes, so that is the one enterAgain has taken for the expert's own.
  report.settings().chart.style = nullptr;
  report.build();
  CHECK(charts() == "GH1 ");
}

TEST_CASE("A chart that moves into a group stands clear of the group's name") {
  Totals report;
  report.build();
  report.enterAgain();
  // The pointer is kept over the build, to show that this very chart has moved and was not
  // replaced by a new one. enterAgain has to come first, as it fills chartObject.
  RDAnalysisObject* chart = report.settings().chart.chartObject;
  REQUIRE(chart);
  report.addChart(1);
  report.build();
  const RDSection& header = *report.definition().GetGroupAreaPair(0)->GetHeaderArea().GetSections()[0];
  REQUIRE(chart->GetSection() == &header);
  // With the chart alone in the header, the loop below would have nothing to compare.
  REQUIRE(header.GetObjects().GetSize() > 1);
  // The chart is left out, since it would overlap itself. The second pair of parentheses is needed
  // because doctest cannot take an expression with || apart.
  for (auto& object : header.GetObjects())
    CHECK((object.get() == chart || !Overlap(object->GetContentRect(), chart->GetContentRect())));
}

TEST_CASE("A chart that the user has made of a grid goes on showing that grid") {
  ExpertReport report(ExpertKind::Standard);
  report.choose({"Orders.Product"});
  report.build();
  RDSection& footer = report.section(AreaKind::Report, false);
  // The loop leaves this pointing to the second cross-tab, the one with products as rows. A chart
  // that fell back to the first grid of the report would therefore fail the check.
  const RDCrossTabObject* shown = nullptr;
  for (const char* rows : {"Customers.Country", "Orders.Product"})
    shown = &addCrossTab(footer, {{rows}, {"Customers.Name"}, {"Orders.Quantity"}});
  const ChartSource source(report.definition(), shown);
  std::unique_ptr<RDValueGridDefinitionBase> data;
  must(proposeChart(source).Build(report.definition(), source, data));
  auto style = makeRef<RDChartStyle>(report.definition());
  must(report.document().SubmitCommand(std::make_unique<InsertChartCommand>(
      report.document(), std::move(data), style, footer, Rect{0, 3000, 4000, 6000})));

  report.enterAgain();
  // Taken from the new settings, which are built without a change. Afterwards the chart must still
  // refer to the same cross-tab object, not just to one with equal content.
  const RDAnalysisObject* chart = report.settings().chart.chartObject;
  report.build();
  REQUIRE(chart);
  CHECK(chart->GetValueGridDefinition()->GetShownGrid() == shown);
}

TEST_CASE("A group can be removed with the cross-tab that a chart shows, and with the chart") {
  // The group is removed in each case. A chart goes with the cross-tab that it shows, wherever the
  // chart itself stands. If only the chart is in the group, it is moved out and remains. In the
  // last case its cross-tab goes too, but a second one in the report's footer is there to be
  // shown, so one chart is left.
  const struct {
    const char* what;
    bool gridInGroup, chartInGroup, hasOther;
    int charts;  // that are left
  } cases[] = {
      {"the cross-tab goes", true, false, false, 0},
      {"both go", true, true, false, 0},
      {"the chart's group goes", false, true, false, 1},
      {"another cross-tab stays, with one summary", true, false, true, 1},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    ExpertReport report(ExpertKind::Standard);
    report.choose({"Orders.Product"});
    report.addGroup("Customers.Country", {{"Orders.Quantity"}});
    report.build();
    RDSection& ofReport = report.section(AreaKind::Report);
    RDSection& ofGroup = *report.definition().GetGroupAreaPair(0)->GetHeaderArea().GetSections()[0];
    const RDCrossTabObject& shown =
        addCrossTab(c.gridInGroup ? ofGroup : ofReport,
                    {{"Orders.Product"}, {"Customers.Name"}, {"Orders.Quantity", "Orders.Price"}});
    if (c.hasOther)
      addCrossTab(report.section(AreaKind::Report, false), {{"Orders.Product"}, {}, {"Orders.Quantity"}});
    const ChartSource source(report.definition(), &shown);
    ChartChoice choice = proposeChart(source);
    choice.place = c.chartInGroup ? 1 : 0;
    // Picks the second summary, the price. The other cross-tab has only the quantity, so a chart
    // that changes over to it cannot keep index 1.
    choice.crossTab.summary = 1;
    std::unique_ptr<RDValueGridDefinitionBase> data;
    must(choice.Build(report.definition(), source, data));
    must(report.document().SubmitCommand(std::make_unique<InsertChartCommand>(
        report.document(), std::move(data), makeRef<RDChartStyle>(report.definition()),
        c.chartInGroup ? ofGroup : ofReport, Rect{0, 3000, 4000, 6000})));

    report.enterAgain();
    report.settings().groups.DeleteAll();
    // Place 1 means the header of the first group, which no longer exists once the groups are
    // deleted. 0 is the report's header.
    if (c.chartInGroup) report.settings().chart.choice.place = 0;  // as the groups' page does
    // Called directly instead of through build(), so that an error code fails this check rather
    // than throwing, and the charts are still counted.
    CHECK(BuildExpertReport(report.document(), report.settings()) == 0);
    int charts = 0;
    for (const RDSection* section : report.definition().GetSections())
      charts += int(std::ranges::count_if(section->GetObjects(), [](auto& o) { return o->IsChartObject(); }));
    CHECK(charts == c.charts);
  }
}

TEST_CASE("Undo ends where an expert has changed the report") {
  Totals report;
  report.build();
  // Gives the document a step that can be undone. The check after it shows that there is one, so
  // that its absence at the end must come from the second build.
  must(report.document().SubmitCommand(std::make_unique<SectionHeightCommand>(
      report.document(), report.section(AreaKind::Detail), 900, SectionHeightCommand::Guidelines::Stay)));
  std::string name;
  CHECK(report.document().GetUndoName(name));
  report.enterAgain();
  report.build();
  CHECK_FALSE(report.document().GetUndoName(name));
}

TEST_CASE("Who hears of an expert's steps may not change the report before it is done") {
  // Held in an optional because the host is declared later and would otherwise be destroyed first.
  // The reset at the end turns that order round.
  std::optional<Totals> report(std::in_place);
  Host host(report->document());
  {
    const auto client = handleOf<client::Report>(report->document());
    int heard = 0;
    // Called while build() is at work. Each time it tries to delete a group through the client's
    // interface and must be refused.
    host.hear = [&](int32_t, IUnknown*) {
      ++heard;
      CHECK(failureOf([&] { client.DeleteGroup(1); }) == "E_ACCESSDENIED");
    };
    report->build();
    // Had no notice arrived, the check inside the callback would not have run at all.
    CHECK(heard > 0);
    // Taken off before the call below, which is now meant to succeed: its own notices would
    // otherwise reach a callback that expects a refusal.
    host.hear = nullptr;
    client.DeleteGroup(1);
  }
  report.reset();  // before its host
}

TEST_CASE("A step that fails is told, and the others are done") {
  ExpertReport report(ExpertKind::CrossTab);
  report.settings().crossTabInLastGroup = true;  // There is none.
  // The error is returned only as the result and does not end the work. The title that the fixture
  // has given the document still gets printed, as the next check shows.
  CHECK(BuildExpertReport(report.document(), report.settings()) == error::notSupported);
  CHECK(report.print().starts_with("Orders of our customers"));
}

TEST_CASE("Records found by other links are read anew") {
  ExpertReport report(ExpertKind::Standard);
  // Gives order 1 a customer number that is meant to belong to nobody. An inner join drops such an
  // order; a left outer join keeps it, with an empty name.
  report.database.execute("UPDATE orders SET customer = 999 WHERE id = 1");
  report.choose({"Orders.Id", "Customers.Name"});
  report.build();
  // A line with the order's number and nothing after it. The line breaks on both sides keep 10 or
  // 21 from matching.
  const std::string withoutCustomer = "\n1\n";
  // This print also matters for what follows: it has the records read under the old links, and the
  // last print must not use them again.
  CHECK(report.print().find(withoutCustomer) == std::string::npos);
  report.enterAgain();
  report.settings().EnterReport();
  // The links are changed directly in the connection, between EnterReport and KeepReport, and not
  // through a field of the settings.
  for (DBLinkRecord& link :
       report.definition().GetDatabaseDefinition().GetOpenedDatabase().Connection().links)
    link.joinType = SQLJoinType::LeftOuter;
  report.settings().KeepReport();
  report.build();
  CHECK(report.print().find(withoutCustomer) != std::string::npos);
}

TEST_CASE("Records are read anew at once when the last total of their table goes") {
  ExpertReport report(ExpertKind::Standard), fresh(ExpertKind::Standard);
  report.choose({"Customers.Country"});
  report.addGroup("Orders.Product", {{"Orders.Id"}});
  report.build();
  // The text is not used. The report has to have read its records while it still needs the orders,
  // or there would be nothing old to hold on to.
  report.print();
  report.enterAgain();
  report.settings().groups.DeleteAll();
  report.build();
  report.enterAgain();  // What the settings before held has gone.
  fresh.choose({"Customers.Country"});
  fresh.build();
  // Joined records that were kept would repeat a customer's country for each of their orders,
  // where the fresh report reads the customers alone.
  CHECK(report.print() == fresh.print());
}

TEST_CASE("Records stay sorted by the field of a group") {
  ExpertReport report(ExpertKind::Standard);
  report.choose({"Orders.Id", "Orders.Day"});
  report.addGroup("Orders.Day", {{"Orders.Quantity"}}).options.SetCondition(vrGCMonthly);
  report.addGroup("Orders.Id");
  report.build();
  const RDSortField byDay(&report.field("Orders.Day"), vrDescendingOrder),
      byId(&report.field("Orders.Id"), vrAscendingOrder);
  const RDSortField* const sorts[] = {&byDay, &byId};
  // Set on the definition after the first build, so the order of the days comes from the user and
  // not from the settings.
  report.definition().SetRecordSortFields(sorts);
  // The second round goes on with the report of the first. While both groups exist, both sort
  // fields stay, the day first and descending. Once the group by day is deleted, its sort field
  // goes with it and the one by id moves up to index 0.
  for (const bool hasGroup : {true, false}) {
    report.enterAgain();
    if (!hasGroup) report.settings().groups.DeleteAt(0);
    report.build();
    const auto& kept = report.definition().GetRecordSortFields();
    REQUIRE(kept.GetSize() == (hasGroup ? 2 : 1));
    CHECK(kept[0]->IsEqual(hasGroup ? &byDay : &byId));
  }
}

TEST_CASE("A total is removed wherever its group shows it, and only what was placed is placed again") {
  Totals report;
  report.build();
  const RDAreaPair& country = *report.definition().GetGroupAreaPair(0);
  const SummaryOperands quantity{&report.field("Orders.Quantity"), vrSTSum};
  // Looks the total up at the time of the call and moves it to x = 3000 at the top of the given
  // section.
  const auto moveTo = [&](const RDSection& section) {
    must(ReportExpertInfo::RunCommand(std::make_unique<MoveResizeGuidedCommand>(
        report.document(), *country.FindSummaryObject(quantity), GuidedMoveRequest{section, {3000, 0}})));
  };
  moveTo(*country.GetHeaderArea().GetSections()[0]);
  report.enterAgain();
  report.settings().groups[0]->summaries.DeleteAll();
  // Left in place, the chart would go on needing the sum, and the check could not tell whether the
  // moved object was found and removed.
  report.settings().chart.style = nullptr;  // It has shown that total.
  report.build();
  CHECK_FALSE(country.FindSummaryObject(quantity));

  Totals charted;
  charted.build();
  const RDAreaPair& pair = *charted.definition().GetGroupAreaPair(0);
  const SummaryOperands shown{&charted.field("Orders.Quantity"), vrSTSum};
  // Here the object goes but its sum lives on in the chart. So the settings still list one
  // summary, yet the build must not place an object for it again.
  must(RemoveObject(charted.definition(), *pair.FindSummaryObject(shown)));
  charted.enterAgain();
  CHECK(charted.settings().groups[0]->summaries.GetSize() == 1);  // The chart shows it.
  charted.build();
  CHECK_FALSE(pair.FindSummaryObject(shown));
  charted.enterAgain();
  charted.settings().groups[0]->summaries.DeleteAll();
  // An item made anew, with the same field and operation. Unlike the one that was read from the
  // report, it counts as chosen by the user, so the build does place it.
  charted.settings().groups[0]->summaries.Add(std::make_unique<GroupWizardSortItem>(shown));
  charted.build();
  CHECK(pair.FindSummaryObject(shown));
}

TEST_CASE("A table shows the totals that the user has placed in the headers of its groups") {
  Totals report;
  report.build();
  const RDAreaPair& country = *report.definition().GetGroupAreaPair(0);
  const RDReportObject& total = *country.FindSummaryObject({&report.field("Orders.Quantity"), vrSTSum});
  // Only the total of the outer group is moved into a header. The inner group keeps its totals
  // where they were, and the last two checks tell the groups apart by this.
  must(ReportExpertInfo::RunCommand(std::make_unique<MoveResizeGuidedCommand>(
      report.document(), total, GuidedMoveRequest{*country.GetHeaderArea().GetSections()[0], {3000, 0}})));
  report.enterAgain();
  report.settings().styleIndex = vrRFTableStyle;
  report.build();
  CHECK(country.GetHeaderArea().IsDrillDownVisible());
  CHECK_FALSE(report.definition().GetGroupAreaPair(1)->GetHeaderArea().IsDrillDownVisible());
}

TEST_CASE("The total and the name of a group that goes make no columns") {
  ExpertReport report(ExpertKind::Standard), fresh(ExpertKind::Standard);
  report.choose({"Orders.Product"});
  report.addGroup("Customers.Country", {{"Orders.Quantity"}});
  report.build();
  report.enterAgain();
  const RDAreaPair& group = *report.definition().GetGroupAreaPair(0);
  for (auto& object : group.GetFooterArea().GetSections()[0]->GetObjects())
    report.settings().AddField(*object->GetFieldDefinition());
  // The product, and two fields from the group's footer: its name and its total. The count makes
  // sure that both were really added before the groups are deleted.
  REQUIRE(report.settings().fields.size() == 3);
  report.settings().groups.DeleteAll();
  report.build();
  fresh.choose({"Orders.Product"});
  fresh.build();
  CHECK(report.print() == fresh.print());
}

TEST_CASE("Grand totals that the user has placed elsewhere are no longer the expert's") {
  Totals report;
  report.build();
  RDReportDefinition& definition = report.definition();
  const SummaryOperands quantity{&report.field("Orders.Quantity"), vrSTSum};
  // Counts the objects in one section that show this very sum. The cast gives null for texts and
  // for fields of other kinds, and these are passed over.
  const auto countIn = [&](const RDSection& section) {
    return std::ranges::count_if(section.GetObjects(), [&](auto& object) {
      const auto* shown = dynamic_cast<const RDSummaryFieldDefinition*>(object->GetFieldDefinition());
      return shown && shown->GetOperands() == quantity;
    });
  };
  const RDSection& footer = report.section(AreaKind::Report, false);
  const auto& total = dynamic_cast<const RDFieldObject&>(*footer.FindSummaryObject(quantity));
  RDSection& header = report.section(AreaKind::Report);
  // Stands for a copy that the user has placed: it shares the field and font of the expert's grand
  // total, but lies in the report's header.
  InsertObject(
      definition,
      std::make_unique<RDFieldObject>(&header, total.GetFieldDefinition(), total.GetFont(), Color{}, nullptr),
      header, {0, 6000, 2000, 6240});
  report.enterAgain();
  // One in each section shows that the expert neither adopts the copy nor makes a further total
  // because of it.
  report.build();
  CHECK(countIn(header) == 1);
  CHECK(countIn(footer) == 1);
  report.enterAgain();
  report.settings().groups.DeleteAll();
  report.settings().chart.style = nullptr;
  report.build();
  // With the groups and the chart gone, nothing in the settings asks for the sum. The expert
  // clears away its own object in the footer and leaves the user's.
  CHECK(countIn(header) == 1);
  CHECK(countIn(footer) == 0);
}

TEST_CASE("A chart of a percentage goes on showing it") {
  ExpertReport report(ExpertKind::Standard);
  report.choose({"Orders.Product"});
  // The same sum twice, once plain and once as a percentage, so that the chart has a similar total
  // to confuse it with.
  report.addGroup("Customers.Country", {{"Orders.Quantity"}, {"Orders.Quantity"}})
      .summaries[1]
      ->uses.isPercentage = true;
  report.build();
  const ChartSource source(report.definition());
  ChartChoice choice = proposeChart(source);
  const std::vector<ChartSummary>& offered = source.groups[0].summaries;
  const auto percentage =
      std::ranges::find_if(offered, [](auto& summary) { return summary.field->IsPercentage(); });
  REQUIRE(percentage != offered.end());
  // The choice holds an index, which is the distance of the match from the start of the list. It
  // applies only to the source that offered the list.
  choice.groups.summary = size_t(percentage - offered.begin());
  std::unique_ptr<RDValueGridDefinitionBase> data;
  must(choice.Build(report.definition(), source, data));
  RDSection& footer = report.section(AreaKind::Report, false);
  must(report.document().SubmitCommand(std::make_unique<InsertChartCommand>(
      report.document(), std::move(data), makeRef<RDChartStyle>(report.definition()), footer,
      Rect{0, 3000, 4000, 6000})));

  // First without a change, then with a group added inside the first one. The settings are read
  // anew in each round, so the chart is fetched again as well.
  for (const bool anotherGroup : {false, true}) {
    CAPTURE(anotherGroup);
    report.enterAgain();
    const RDAnalysisObject* chart = report.settings().chart.chartObject;
    REQUIRE(chart);
    if (anotherGroup) report.addGroup("Orders.Product", {{"Orders.Quantity"}});
    report.build();
    const auto* shown = dynamic_cast<const RDGroupValueGridDefinition*>(chart->GetValueGridDefinition());
    REQUIRE(shown);
    REQUIRE(shown->GetSummaryField(0));
    CHECK(shown->GetSummaryField(0)->IsPercentage());
  }
}

/*
 * Checks which sources of records subreports get, when they share them, and whether a save of the
 * report would have them all. Neighbours builds a report of ten goods whose subreport takes the
 * country of the current record as its parameter. A test may change that design, reads the main
 * report with readReport, and then either opens subreports at the records of a reader or lets the
 * check for saved data search for them. The main report has to be read first, because the
 * subreports' sources are counted and compared as children of its source.
 */
#include "output/print/output_target.h"
#include "platform/window/script.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "report/definition/formatted_report.h"
#include "report/fields/special_fields.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/sources/parameters.h"
#include "report/sources/subreport_source.h"
#include "server_report.h"

using namespace vr;

namespace {

// Calls a test's hook before each refresh of the subreport's data, so that the test can step in
// during a search. An empty hook is skipped.
struct WatchedSubreport : RDSubreportObject {
  using RDSubreportObject::RDSubreportObject;
  ErrorCode RefreshData(const InstanceRun& run, DSRecordReader& reader, bool& ready) override {
    if (beforeRefresh) beforeRefresh(reader);
    return RDSubreportObject::RefreshData(run, reader, ready);
  }
  std::function<void(DSRecordReader&)> beforeRefresh;
};

// Each of the goods has a subreport with all goods of its country, which is shown nowhere else.
struct Neighbours : GoodsReport {
  explicit Neighbours(BackEnd backEnd) : GoodsReport(backEnd) {
    sortBy("goods.id");
    TestDatabase(subreport.GetDatabaseDefinition()).setTables({});
    addGoods(*subreportTables, backEnd);
    must(subreport.GetFieldManager().AddParameterField("Pm-country", FieldType::String, {}, country));
    // The formula names the parameter, which therefore has to be added first. The comparison
    // ignores letter case: "Chile" finds the ids 1, 3 and 7, though 7 has "chile". A null country
    // finds none.
    must(subreport.SetSelectionFormula(*subreport.GetRecordSelectionFormula(),
                                       "{goods.country} = {?Pm-country}", FLSyntax::Vantrel));
    must(subreport.GetFieldManager().FindFieldByName("goods.id", id));
    subreport.SetRecordSortField(0, std::make_unique<RDSortField>(id));
    auto links = std::make_unique<RDSubreportPromptingVarLinkObject>();
    links->AddLink(country, &field("goods.country"), nullptr);
    object.SetPromptingVarLinks(std::move(links));
    must(DSReportParameters::Create(document(), parameters, false));
  }

  RDReportDefinition& subreport = addSubreport(document());
  std::unique_ptr<LinkedTables> subreportTables =
      std::make_unique<LinkedTables>(subreport.GetDatabaseDefinition());
  WatchedSubreport& object =
      static_cast<WatchedSubreport&>(details().AddObject(std::make_unique<WatchedSubreport>(
          &details(), nullptr, Color{}, subreport.GetDocument()->GetSubdocumentNumber())));
  RDPromptingVarFieldDefinition* country = nullptr;
  RDFieldDefinition* id = nullptr;
  Ref<DSReportParameters> parameters;

  // Hides the object where the condition is true, so "{goods.id} > 3" shows it for the ids 1 to 3.
  // The format is changed in a copy, which keeps its other settings.
  void suppress(std::string condition) {
    RDReportObjectFormat format(*object.GetObjectFormat());
    format.SetFormula(ObjectAttribute::Suppress, conditional(kFlagAttribute, std::move(condition)));
    must(object.SetObjectFormat(format));
  }
  // The formula is true for every id, so there is one outer group, and the object moves into its
  // footer. Of the inner groups, Peru has 2 goods and stays, while Sweden has the ids 4, 8 and 9,
  // a count of 3, and is refused.
  void moveBehindRefusedGroup() {
    addGroup(addFormula("All", "{goods.id} > 0"));
    addGroup(field("goods.country"));
    must(definition().SetSelectionFormula(*definition().GetGroupSelectionFormula(),
                                          "Count({goods.id}, {goods.country}) < 3", FLSyntax::Vantrel));
    must(MoveObjectToSection(definition(), object, footer(1), {0, 0, 900, 200}));
  }
  void moveToPageHeader() {
    RDSection& header = *definition().GetPageAreaPair()->GetHeaderArea().GetSections()[0];
    must(MoveObjectToSection(definition(), object, header, {0, 0, 900, 200}));
  }

  // Whether a save would have all data.
  ErrorCode check(bool read, bool& usable) {
    document().AddParameterSet(*parameters);
    bool complete = false;
    // With read, the check also reads the records that subreports still lack. A failure is handed
    // back, so that a test can expect a cancelled search.
    const ErrorCode failure = document().CheckSavedDataComplete(complete, usable, {.read = read});
    CHECK(complete);
    return failure;
  }
  bool isUsable(bool read = false) {
    bool usable = false;
    must(check(read, usable));
    return usable;
  }

  // Stops after the last page or after count pages, whichever comes first. page is null before the
  // first round, so it is tested before lastPage. The source must have been read.
  void formatPages(uint32_t count = UINT32_MAX, bool forPrinter = false) {
    PageOutputTarget output(document(), *source, *parameters);
    output.formatsPagesOnce = forPrinter;
    PrintOutputContext measuring(document());
    Ref<PFFormattedPage> page;
    for (uint32_t number = 1; number <= count && !(page && page->lastPage); ++number)
      must(output.FormatPage(number, measuring, page));
  }
};

}  // namespace

TEST_CASE("Each record's subreport has its own records, and equal values share them") {
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    Neighbours report(backEnd);
    must(readReport(report.document(), report.source));
    auto reader = makeRef<DSRecordReader>(*report.source);
    std::string all;
    for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNext())) {
      bool ready = false;
      // The source is prepared at the reader's record, then the link values of that same record
      // are computed, and the manager is asked for the source that has them.
      must(PrepareSubreportSource(report.object, {*report.parameters}, *reader, ready));
      std::unique_ptr<DSDataSourceParameters> values;
      must(UpdateSubreportParameters(report.object, *report.parameters, *reader, values));
      DSDataSourceBase* source =
          report.subreport.GetDocument()->GetDataSourceManager()->FindDataSourceForSubreport(*values);
      REQUIRE(source);
      all += GoodsReport::textOf(*source, {report.id}) + "/ ";
    }
    // Id 6 has no country, so its part is empty, yet it has a source too. The six values are
    // Chile, Peru, Sweden, null, chile and Åland.
    CHECK(all ==
          "100 300 700 / 200 500 / 100 300 700 / 400 800 900 / 200 500 / / 100 300 700 / 400 800 900 / "
          "400 800 900 / 1000 / ");
    CHECK(report.source->GetChildren().size() == 6);  // "chile" is another value
    for (const DSDataSourceBase* child : report.source->GetChildren()) CHECK(child->IsComplete());
  }
}

TEST_CASE("Saved data have the records of every subreport that pages show") {
  const struct {
    std::string_view name;
    void (*design)(Neighbours&);
    // The number of distinct link values among the subreports that are shown, at most six; 0 means
    // that a save needs no subreport at all.
    size_t sources;
  } cases[] = {
      {"in the details", [](Neighbours&) {}, 6},
      {"in hidden details", [](Neighbours& r) { r.details().GetDesignOptions().edit().suppress = true; }, 0},
      {"in details that only a drill-down shows",
       [](Neighbours& r) { r.details().GetArea()->GetOptions().edit().hideForDrillDown = true; }, 6},
      {"shown for the first three records", [](Neighbours& r) { r.suppress("{goods.id} > 3"); }, 2},
      {"shown for the third record that is printed",
       [](Neighbours& r) {
         // n starts at 0 and grows by one with each printed record, so only id 3 is shown, which
         // needs the one source for Chile.
         r.details().GetDesignOptions().SetFormula(
             SectionOption::Suppress,
             r.conditional(kFlagAttribute, "WhilePrintingRecords; NumberVar n := n + 1; n <> 3"));
       },
       1},
      {"shown until it has set a shared variable",
       [](Neighbours& r) {
         RDFormulaFieldDefinition* formula = nullptr;
         must(r.subreport.GetFieldManager().AddFormulaField("Shown", {}, formula));
         formula->SetFormulaText("WhilePrintingRecords; Shared NumberVar shown := 1");
         RDSection& lines = *r.subreport.GetSection(AreaKind::Detail);
         // The formula needs a place in the subreport to run. The first subreport sets the
         // variable to 1, and the condition below then hides the later ones.
         InsertObject(r.subreport, std::make_unique<RDFieldObject>(&lines, formula, nullptr), lines,
                      {0, 0, 900, 200});
         r.suppress("Shared NumberVar shown; shown = 1");
       },
       1},
      {"in the report's footer",
       [](Neighbours& r) {
         must(MoveObjectToSection(r.definition(), r.object, r.footer(0), {0, 0, 900, 200}));
       },
       1},
      {"the same for all records", [](Neighbours& r) { r.object.SetPromptingVarLinks(nullptr); }, 1},
      {"in the page's header, which shows the first record of its page",
       [](Neighbours& r) { r.moveToPageHeader(); }, 1},
      {"in the header of the third page alone",
       [](Neighbours& r) {
         r.object.SetPromptingVarLinks(nullptr);
         r.moveToPageHeader();
         r.suppress("{goods.id} <> 3");
         // With one record on each page and the records sorted by id, page 3 has id 3, the only
         // one that the condition lets through.
         r.details().GetDesignOptions().edit().newPageAfter = true;
       },
       1},
      {"in the page's header, but hidden",
       [](Neighbours& r) {
         r.moveToPageHeader();
         RDReportObjectFormat format(*r.object.GetObjectFormat());
         format.edit().shown = false;
         must(r.object.SetObjectFormat(format));
       },
       0},
      {"in a header that each page repeats, of groups that ignore letter case",
       [](Neighbours& r) {
         r.definition().SetCaseInsensitiveCompare(true);
         RDGroupAreaPair& group = r.addGroup(r.field("goods.country"));
         // Without regard to letter case there are five groups, as Chile takes the ids 1, 3 and 7.
         // The repeated header follows the record of its page, so the page of id 7 adds the value
         // "chile", which makes six.
         group.repeatGroupHeader = true;
         RDSection& header = *group.GetHeaderArea().GetSections()[0];
         must(MoveObjectToSection(r.definition(), r.object, header, {0, 0, 900, 200}));
         r.details().GetDesignOptions().edit().newPageAfter = true;
       },
       6},
      {"in a header that each page repeats, by the name of a group within",
       [](Neighbours& r) {
         r.addGroup(r.addFormula("All", "{goods.id} > 0")).repeatGroupHeader = true;
         r.addGroup(r.field("goods.country"));
         RDGroupNameFieldDefinition* name = nullptr;
         // This index counts from 0, so 1 is the inner group, by country. The object itself goes
         // into the header of the outer group, which spans all records.
         must(r.fields().GetGroupNameField(GroupOwner::Report, 1, name));
         auto links = std::make_unique<RDSubreportPromptingVarLinkObject>();
         links->AddLink(r.country, name, nullptr);
         r.object.SetPromptingVarLinks(std::move(links));
         RDSection& header = *r.definition().GetGroupAreaPair(0)->GetHeaderArea().GetSections()[0];
         must(MoveObjectToSection(r.definition(), r.object, header, {0, 0, 900, 200}));
         r.details().GetDesignOptions().edit().newPageAfter = true;
       },
       5},
      {"in details that only a drill-down shows, by a formula that counts",
       [](Neighbours& r) {
         r.details().GetArea()->GetOptions().edit().hideForDrillDown = true;
         r.suppress("WhilePrintingRecords; NumberVar n := n + 1; n > 99");
       },
       6},
      {"in the footer of a group whose last inner group is refused",
       [](Neighbours& r) { r.moveBehindRefusedGroup(); }, 1},
      {"in that footer, of a report that hides the inner groups",
       [](Neighbours& r) {
         r.moveBehindRefusedGroup();
         r.details().GetArea()->GetOptions().edit().hideForDrillDown = true;
         for (const bool header : {true, false})
           r.definition().GetGroupAreaPair(1)->GetArea(header).GetOptions().edit().hideForDrillDown = true;
       },
       1},
      {"shown by a formula that counts anew in each drill-down",
       [](Neighbours& r) {
         r.addGroup(r.field("goods.country"));
         // One count over the whole report would show only two subreports. Each drill-down into a
         // country starts again with n = 1, so its first record is shown there, which gives all
         // six.
         r.suppress("WhilePrintingRecords; NumberVar n := n + 1; n > 2");
       },
       6},
      {"shown by the number of the page",
       [](Neighbours& r) {
         r.details().GetDesignOptions().SetFormula(SectionOption::Suppress,
                                                   r.conditional(kFlagAttribute, "PageNumber > 99"));
       },
       6},
  };
  for (auto& c : cases) {
    CAPTURE(c.name);
    Neighbours report(BackEnd::Sqlite);
    c.design(report);
    must(readReport(report.document(), report.source));
    // Nothing has been read for subreports yet, so the data suffice only where none is shown. This
    // check must not read any itself, hence the empty list after it.
    CHECK(report.isUsable() == !c.sources);
    CHECK(report.source->GetChildren().empty());
    CHECK(report.isUsable(true));
    // A copy, to compare by address later: another search has to find the same sources and not
    // make new ones.
    const std::vector<DSDataSourceBase*> children = report.source->GetChildren();
    CHECK(children.size() == c.sources);
    CHECK(report.isUsable());
    CHECK(report.isUsable(true));
    CHECK(report.source->GetChildren() == children);
    // With pages and states gone, all pages are formatted anew. A further source here would mean
    // that the search had missed a subreport that a page shows.
    report.document().DiscardFormattedPages({.alsoStates = true});
    report.formatPages();
    CHECK(report.source->GetChildren() == children);
  }
}

TEST_CASE("A cancelled search for the records of subreports keeps those that it has, and can go on") {
  Neighbours report(BackEnd::Sqlite);
  must(readReport(report.document(), report.source));
  // Stops the search midway. The records before this one have already given Chile and Peru, hence
  // at least two sources below.
  report.object.beforeRefresh = [](DSRecordReader& reader) {
    if (reader.GetRecordNumber() == 3) reader.GetDataSource()->SetCancelled(true, CancelScope::WithChildren);
  };
  bool usable = false;
  CHECK(report.check(true, usable) == error::userCancelled);
  const std::vector<DSDataSourceBase*> found = report.source->GetChildren();
  CHECK(found.size() >= 2);

  // Without the hook the search can pass that record. The sources found before must still be the
  // same objects, at the start of the list.
  report.object.beforeRefresh = nullptr;
  CHECK(report.isUsable(true));
  const std::vector<DSDataSourceBase*>& all = report.source->GetChildren();
  CHECK(all.size() == 6);
  CHECK(std::equal(found.begin(), found.end(), all.begin()));
  for (const DSDataSourceBase* child : all) CHECK(child->IsComplete());
}

TEST_CASE("Saved data lose the subreports of records that are not selected any more") {
  Neighbours report(BackEnd::Sqlite);
  // Both conditions are applied to the same report, so the second pass has to drop sources of the
  // first: the ids 1, 2 and 3 need only Chile and Peru.
  for (const auto& [condition, sources] :
       {std::pair("{goods.id} > 0", 6u), std::pair("{goods.id} < 4", 2u)}) {
    report.select(condition);
    must(readReport(report.document(), report.source));
    CHECK(report.isUsable(true));
    CHECK(report.source->GetChildren().size() == sources);
  }
}

TEST_CASE("Saved data have the subreports on demand that somebody has opened, as they are now") {
  Neighbours report(BackEnd::Sqlite);
  report.object.SetOnDemand(true);
  must(readReport(report.document(), report.source));
  CHECK(report.isUsable());
  CHECK(report.isUsable(true));
  CHECK(report.source->GetChildren().empty());

  auto reader = makeRef<DSRecordReader>(*report.source);
  DSDataSourceBase* opened = nullptr;
  must(reader->Open({}));
  must(BuildSubreportSource(report.object, *report.parameters, *reader, {}, opened));
  CHECK(report.isUsable());
  // The formula changes after the subreport was opened for the first record, so the records read
  // for it no longer fit. Of Chile's ids 1, 3 and 7, only 1 and 7 have a stock of 3, as that of id
  // 3 is null; this gives "100 700 ".
  must(report.subreport.SetSelectionFormula(*report.subreport.GetRecordSelectionFormula(),
                                            "{goods.country} = {?Pm-country} and {goods.stock} = 3",
                                            FLSyntax::Vantrel));
  must(report.document().AnalyseAllReports({}));
  must(report.source->ReadAllRecords(nullptr));
  CHECK_FALSE(report.isUsable());
  CHECK(report.isUsable(true));
  REQUIRE(report.source->GetChildren().size() == 1);
  CHECK(GoodsReport::textOf(*report.source->GetChildren()[0], {report.id}) == "100 700 ");
}

TEST_CASE("What printing has let go of is read again for a save, also after a page was viewed") {
  Neighbours report(BackEnd::Sqlite);
  report.moveToPageHeader();
  report.details().GetDesignOptions().edit().newPageAfter = true;
  must(readReport(report.document(), report.source));
  // After a pass that formats pages once, the sources are no longer all there. Viewing page 1 does
  // not make up for the others, as each of the ten pages has its own record in the header.
  report.formatPages(UINT32_MAX, true);
  report.formatPages(1);
  CHECK_FALSE(report.isUsable());
  CHECK(report.isUsable(true));
  CHECK(report.source->GetChildren().size() == 6);
}

TEST_CASE("A subreport whose records could not be read anew is read by a later run") {
  Neighbours report(BackEnd::Sqlite);
  RDFieldDefinition* stock = nullptr;
  must(report.subreport.GetFieldManager().FindFieldByName("goods.stock", stock));
  RDGroupAreaPair& group =
      report.subreport.InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(0, &report.subreport));
  const auto order = [&](VRSortDirection direction) {
    group.SetGroupCondition(RDGroupOptions(stock, 0, direction));
    report.subreport.Changed(ChangeGroups);
  };
  const auto readFirst = [&] {
    must(readReport(report.document(), report.source));
    auto reader = makeRef<DSRecordReader>(*report.source);
    must(reader->Open({}));
    DSDataSourceBase* source = nullptr;
    must(BuildSubreportSource(report.object, *report.parameters, *reader, {.keep = true}, source));
    return GoodsReport::textOf(*source, {report.id});
  };
  order(vrAscendingOrder);
  // Id 3 has a null stock and comes first, then the ids 1 and 7, whose stock is 3.
  CHECK(readFirst() == "300 | 100 700 ");

  const auto readAfterFailure = [&] {
    // Other tests use the same database, so the table must get its name back. CHECK_THROWS goes on
    // even if nothing is thrown, so the second rename is reached either way.
    goodsOn(BackEnd::Sqlite).execute("ALTER TABLE goods RENAME TO gone");
    CHECK_THROWS(readFirst());
    goodsOn(BackEnd::Sqlite).execute("ALTER TABLE gone RENAME TO goods");
    DialogScript::failures();  // The driver's own message.
    return readFirst();
  };
  // Only the database knows the original order.
  order(vrOriginalOrder);
  // In the original order only neighbouring records form a group. The stocks are 3, null and 3, so
  // the ids 1 and 7 stay apart.
  CHECK(readAfterFailure() == "100 | 300 | 700 ");
  // The second round starts without the subreport's saved records, and the run after the failure
  // must still give the same groups.
  report.subreport.GetDocument()->GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/false);
  CHECK(readAfterFailure() == "100 | 300 | 700 ");
}

// A subreport's links may give values that no server selects by, such as none.
TEST_CASE("A linked subreport has the totals of its groups also where the server is to form them") {
  for (BackEnd backEnd : kBackEnds)
    for (const bool serverGroups : {false, true}) {
      CAPTURE(int(backEnd));
      CAPTURE(serverGroups);
      Neighbours report(backEnd);
      RDReportDefinition& subreport = report.subreport;
      RDFieldDefinition *stock = nullptr, *price = nullptr;
      must(subreport.GetFieldManager().FindFieldByName("goods.stock", stock));
      must(subreport.GetFieldManager().FindFieldByName("goods.price", price));
      RDGroupAreaPair& group =
          subreport.InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(0, &subreport));
      group.SetGroupCondition(RDGroupOptions(stock));
      RDSummaryFieldDefinition* total = nullptr;
      // The summary belongs to the group, which therefore has to be inserted first.
      must(subreport.GetFieldManager().GetGroupSummaryField(&group, {price, vrSTSum}, total));
      RDSection& footer = *group.GetFooterArea().GetSections()[0];
      InsertObject(subreport, std::make_unique<RDFieldObject>(&footer, total, nullptr), footer,
                   {0, 0, 900, 200});
      subreport.GetDetailArea()->GetHeaderArea().GetOptions().edit().hideForDrillDown = true;
      subreport.SetPerformGroupingOnServer(serverGroups);

      must(readReport(report.document(), report.source));
      auto reader = makeRef<DSRecordReader>(*report.source);
      std::string totals;
      for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNext())) {
        DSDataSourceBase* source = nullptr;
        must(BuildSubreportSource(report.object, *report.parameters, *reader, {.keep = true}, source));
        auto goods = makeRef<DSRecordReader>(*source);
        // A total is taken at the last record of its group, so it appears once however many
        // records the group has.
        for (must(goods->Open({})); !goods->IsEndOfData(); must(goods->ReadNext()))
          if (goods->EndsGroup()) totals += GoodsReport::text(*goods, *total) + " ";
        totals += "/ ";
      }
      // For Chile, the null stock gives 99.99, written 9999, and the stock of 3 gives 12.50 - 3.25
      // = 9.25, written 925. Groups come by ascending stock, so Sweden's 2, 8 and 12 give 1250,
      // 5000 and 700. The null country has no groups and leaves its part empty.
      CHECK(totals ==
            "9999 925 / 10 1250 / 9999 925 / 1250 5000 700 / 10 1250 / / 9999 925 / 1250 5000 700 / "
            "1250 5000 700 / 100 / ");
    }
}

/*
 * Adds objects at random to a report that has its tables and groups already, and holds the
 * functions that give it those tables. Parts::add throws the dice for each kind of object, and
 * most kinds ask anywhere for a new section, so that they cover nothing else. Much is done through
 * the client objects; maps, cube grids and chart edits go straight to the document behind them.
 * Tables are taken by their position: 1 is sales, 2 is people and, once it is there, 3 is
 * capitals. Code that adds tables has to keep that order.
 */
#include "random_parts.h"

#include "charts/maps/map_object.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/BlobFieldObject.h"
#include "client/CrossTabGroup.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/FieldDefinitions.h"
#include "client/GraphObject.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/ReportAlerts.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "client/TextObject.h"
#include "client/VROleObject.h"
#include "cross_tab_designs.h"
#include "database/access/tables/choose_tables.h"
#include "database/definition/database_definition.h"
#include "engine/grids/cross_tab_definition.h"
#include "engine/grids/object/cross_tab_object.h"
#include "framework/document/history.h"
#include "olap/cubes/slice_condition.h"
#include "orders/report_parts.h"
#include "platform/draw/bitmap.h"
#include "platform/system/file.h"
#include "random_charts.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/subreport_object.h"
#include "support/folder.h"
#include "support/hosted_report.h"
#include "support/olap_grid.h"
#include "support/sums_by_group.h"
#include "support/test_report.h"

namespace vr {
namespace random_parts {

using namespace client;

class Parts {
 public:
  Parts(const Report& report, const SampleDatabase& shop, const std::vector<std::string>& groups,
        Chance& chance)
      : report_(report), shop_(shop), groups_(groups), chance_(chance) {}

  // Each part has its own throw, so a report may get none of them or many. Frames and maps need
  // groups, and a map needs the country as the outermost one, because it sums by group 0. The
  // answer is true once designCharts has run, here or for a subreport; a chart from addChart does
  // not count.
  bool add() {
    if (chance_.oneIn(3)) addTexts();
    if (chance_.oneIn(4)) addPicture();
    if (chance_.oneIn(3)) addSubreport();
    if (chance_.oneIn(3)) addCrossTab();
    if (chance_.oneIn(3)) addChart();
    if (chance_.oneIn(5)) addCapitals();
    if (chance_.oneIn(5)) addExpression();
    if (chance_.oneIn(5)) addAlert();
    if (chance_.oneIn(5)) addUnbound();
    if (chance_.oneIn(5)) addBasic();
    if (!groups_.empty() && chance_.oneIn(5)) addFrame();
    if (!groups_.empty() && groups_[0] == "{sales.country}" && chance_.oneIn(2)) addMap();
    Chance own = chance_.apart();
    if (own.oneIn(3)) addCubeGrid(own);
    if (own.oneIn(3)) designCharts(documentOf(report_.get()), own);
    return hasCharts_;
  }

 private:
  // A new section at the end of an area, where nothing else stands.
  Section anywhere(std::initializer_list<const char*> plain) {
    // The numbers run through the plain areas first, then through the header and footer of each
    // group. With three plain areas and two groups there are seven: 0 to 2 are plain, 3 is GH1, 4
    // is GF1, 5 is GH2 and 6 is GF2.
    const uint32_t which = chance_.below(plain.size() + groups_.size() * 2);
    std::string area = which < plain.size() ? plain.begin()[which] : "";
    if (area.empty()) {
      const uint32_t group = which - uint32_t(plain.size());
      area = (group % 2 ? "GF" : "GH") + std::to_string(group / 2 + 1);
    }
    const Section section = report_.Areas()[area].Sections().Add();
    section.setHeight(kLine);
    return section;
  }

  void addTexts() {
    const Section section = anywhere({"RH", "RF", "D"});
    const TextObject text =
        section.AddTextObject("A text of many words that goes over several lines", 100, 0);
    text.setWidth(2000);
    text.setCanGrow(true);
    if (chance_.oneIn(3)) text.setMaxNumberOfLines(2);
    if (chance_.oneIn(3)) text.SetLineSpacing(1.5, vrMultipleSpacing);
    if (chance_.oneIn(3)) text.setFirstLineIndent(200);
    // A column that is left out does not move left on, so it leaves no gap. All three together
    // stand at 2500, 5100 and 7700.
    int32_t left = 2500;
    for (const auto& [column, format] : {std::pair{"{sales.note}", vrStandardText},
                                         {"{sales.html}", vrHTMLText},
                                         {"{sales.rtf}", vrRTFText}}) {
      if (chance_.oneIn(3)) continue;
      const FieldObject shown = section.AddFieldObject(column, left, 0);
      left += 2600;
      shown.setWidth(2500);
      shown.setHeight(kLine);
      shown.setTextFormat(format);
      shown.setCanGrow(true);
    }
  }

  void addPicture() {
    if (chance_.oneIn(2)) {
      anywhere({"D"}).AddBlobFieldObject("{people.face}", 9000, 0);
      return;
    }
    // The folder has to stay in scope until the picture has been added from it.
    const TestFolder folder;
    writeFile(folder / "picture.bmp", writeBitmapFile(Bitmap(40 + int(chance_.below(40)), 30)));
    anywhere({"RH", "RF", "D", "PH"}).AddPictureObject(folder / "picture.bmp", 9000, 0);
  }

  void addSubreport() {
    const Section section = anywhere({"RH", "RF", "D"});
    const SubreportObject shown =
        chance_.oneIn(4) ? importReport(section) : section.AddSubreportObject("Inner", 200, 0);
    shown.setWidth(8000);
    shown.setHeight(kLine);
    const Report inner = shown.OpenSubreport();
    // An imported report brings its tables along; a new subreport has none yet.
    if (!inner.Database().Tables().Count()) addSales(inner, shop_);
    for (const Section& section : inner.Sections()) section.setSuppress(true);
    inner.RecordSortFields().Add(inner.Database().Tables()[1].Fields().GetItemByName("id"), vrAscendingOrder);
    inner.FormulaFields().Add("Inner", "\"~\" + ToText ({sales.id}, 0, \"\")");
    styled(band(inner, "D", kLine).AddFieldObject("{@Inner}", 0, 0), 2000, kPlain);
    if (chance_.oneIn(2))
      styled(band(inner, "RF", kLine).AddSummaryFieldObject("{sales.price}", vrSTSum, 2100, 0), 4000, kPlain);
    if (chance_.oneIn(3)) {
      inner.AddGroup(0, inner.Database().Tables()[1].Fields().GetItemByName("pieces"), vrGCAnyValue,
                     vrDescendingOrder);
      styled(band(inner, "GF1", kLine).AddSummaryFieldObject("{sales.price}", vrSTMaximum, 2100, 0), 4000,
             kPlain);
      inner.Areas()["D"].setHideForDrillDown(chance_.oneIn(2));
    }
    if (chance_.oneIn(4)) {
      Chance own = chance_.apart();
      fillCrossTab(inner.Sections()["RF"], own.oneIn(2) ? vrGCDaily : vrGCAnnually);
    }
    if (chance_.oneIn(3)) shareVariable(inner, section);
    if (chance_.oneIn(3)) inner.setRecordSelectionFormula("{sales.pieces} < 9 or {sales.id} > 30");
    // The last link starts from the formula Letters, which Designer::design adds to the outer
    // report before any parts. It ties the length of a name to the pieces.
    constexpr const char* kLinks[][2] = {
        {"{sales.id}", "{sales.id}"},           {"{sales.name}", "{sales.name}"},
        {"{sales.pieces}", "{sales.pieces}"},   {"{sales.day}", "{sales.day}"},
        {"{sales.country}", "{sales.country}"}, {"{people.born}", "{people.born}"},
        {"{@Letters}", "{sales.pieces}"}};
    // Takes one or two neighbours in the list and goes round its end: two links from 6 are those
    // at 6 and 0. As the list is longer than two, no link comes twice.
    for (uint32_t left = 1 + chance_.below(2), which = chance_.below(std::size(kLinks)); left;
         --left, ++which) {
      const auto& [outside, inside] = kLinks[which % std::size(kLinks)];
      shown.Links().Add(outside, inside);
    }
    if (Chance own = chance_.apart(); own.oneIn(3)) designCharts(documentOf(inner.get()), own);
    if (!chance_.oneIn(4)) return;
    // This goes through the sections of the outer report, so each subreport found there is shown
    // on demand, not just the new one.
    for (RDSection* section : definition().GetSections())
      for (const auto& object : section->GetObjects())
        if (object->IsSubreportObject()) static_cast<RDSubreportObject&>(*object).SetOnDemand(true);
  }

  // The imported report's page areas stay behind.
  SubreportObject importReport(const Section& section) {
    // The report must be saved before ImportSubreport reads it, and the folder must still be in
    // scope then.
    const TestFolder folder;
    const Report report = newReport(report_.Application(), "Outside");
    addSales(report, shop_);
    styled(report.Sections()["PH"].AddTextObject("Left out", 0, 0), 3000, kPlain);
    report.Save(folder / "outside.rpt");
    return section.ImportSubreport(folder / "outside.rpt", 200, 0);
  }

  // The subreport counts its records for the section behind it.
  void shareVariable(const Report& inner, const Section& section) {
    // The counting formula answers an empty text, so it shows nothing itself. Both formulas run
    // while records print, and the one that reads stands in a section added after the subreport's,
    // so it comes when the counting is done. After 12 records it shows "seen12". Nothing sets the
    // number back, so it grows from one showing of the subreport to the next.
    inner.FormulaFields().Add("Seen", "WhilePrintingRecords; Shared NumberVar seen := seen + 1; \"\"");
    band(inner, "D", kLine).AddFieldObject("{@Seen}", 4000, 0);
    report_.FormulaFields().Add("Seen",
                                "WhilePrintingRecords; Shared NumberVar seen; \"seen\" + ToText (seen, 0)");
    const Section behind = section.Parent().Sections().Add();
    behind.setHeight(kLine);
    behind.AddFieldObject("{@Seen}", 0, 0);
  }

  void addCrossTab() {
    const CrossTabObject table =
        fillCrossTab(anywhere({"RH", "RF"}), chance_.oneIn(2) ? vrGCMonthly : vrGCDaily);
    if (chance_.oneIn(3)) anywhere({"RH", "RF"}).AddGraphObject(vrCrossTabGraph, 0, 0, table);
  }
  // Fills a cross-tab in whichever report the section belongs to, which may be a subreport. So the
  // document is found through the section's parents and not through definition(), which gives the
  // outer report.
  CrossTabObject fillCrossTab(const Section& section, VRGroupCondition columns) {
    const CrossTabObject table = section.AddCrossTabObject(0, 0);
    Chance own = chance_.apart();
    const bool hasGroups = !own.oneIn(8);  // else it is one total
    if (hasGroups) table.RowGroups().Add("{sales.name}");
    if (chance_.oneIn(3) && hasGroups) table.RowGroups().Add("{sales.country}");
    if (!chance_.oneIn(4) && hasGroups) table.ColumnGroups().Add("{sales.day}").setCondition(columns);
    if (chance_.oneIn(4)) table.setEnableSuppressEmptyRows(true);
    if (chance_.oneIn(4)) table.setEnableRepeatRowLabels(true);
    if (chance_.oneIn(4)) table.setEnableSuppressColumnGrandTotals(true);
    if (chance_.oneIn(4)) table.setEnableSuppressRowGrandTotals(true);
    if (chance_.oneIn(4)) table.setEnableKeepColumnsTogether(true);
    if (chance_.oneIn(4)) table.setEnableShowCellMargins(false);
    table.SummaryFields().Add("{sales.pieces}");
    if (chance_.oneIn(3)) table.SummaryFields().Add("{sales.price}");
    for (const CrossTabGroups& groups : {table.RowGroups(), table.ColumnGroups()})
      for (const CrossTabGroup& group : groups) {
        if (chance_.oneIn(4)) group.setSortDirection(vrDescendingOrder);
        if (chance_.oneIn(4)) group.setEnableSuppressSubtotal(true);
        if (chance_.oneIn(4)) group.setEnableSuppressLabel(true);
      }
    // What only styles say. The report may have several cross-tabs, and any of them gets it.
    const auto& grids = documentOf(section.Parent().Parent().get()).GetReportDefinition()->GetCrossTabs();
    auto& grid = static_cast<RDGridObject&>(*grids[chance_.below(grids.size())]);
    GridOptions& options = grid.GetStyle().options;
    options.totalsFirst = {chance_.oneIn(4), chance_.oneIn(4)};
    options.indentRowLabels = chance_.oneIn(4);
    auto& definition = static_cast<RDCrossTabDefinition&>(grid.GetDefinition());
    // A table without row groups has no level to choose from, and below would be asked for a
    // number under 0.
    if (chance_.oneIn(4) && definition.GetGroupCount(Axis::Rows)) keepTopRows(definition);
    // The options and groups were changed in the objects themselves, without a command, so the
    // grid is laid out here, when all of them are set.
    grid.Layout();
    if (own.oneIn(2))
      changeCrossTab(documentOf(section.Parent().Parent().get()), static_cast<RDCrossTabObject&>(grid), own);
    return table;
  }

  // The groups of one level of rows that rank first, by any of the summaries.
  void keepTopRows(RDCrossTabDefinition& table) {
    // Ranks the groups of one level, drawn at random, and sets a limit of one to three. The
    // options are copied, changed and set as a whole, so what they say beside the ranking stays.
    // rankingSummary counts from 0.
    auto& rows = static_cast<RDCrossTabGroup&>(
        *table.GetGroup(Axis::Rows, chance_.below(table.GetGroupCount(Axis::Rows))));
    RDGroupOptions options(rows.GetGroupOptions());
    options.SetTopOrBottomN(uint16_t(1 + chance_.below(3)), chance_.oneIn(2));
    options.rankingSummary = uint16_t(chance_.below(table.GetSummaryCount()));
    rows.SetGroupOptions(options);
  }

  // Shows either the groups by their sums, in the report header, or the records by name. The
  // header's 3300 hold a chart that begins at 300 and is 3000 high.
  void addChart() {
    const bool ofGroups = !groups_.empty() && chance_.oneIn(2);
    const GraphObject chart = (ofGroups ? band(report_, "RH", 3300) : anywhere({"RH", "RF"}))
                                  .AddGraphObject(ofGroups ? vrGroupGraph : vrDetailGraph, 0, 300);
    chart.setWidth(6000);
    chart.setHeight(3000);
    chart.ConditionFields().Add(ofGroups ? groups_[0] : "{sales.name}");
    if (ofGroups && groups_.size() > 1 && chance_.oneIn(2)) chart.ConditionFields().Add(groups_[1]);
    const RunningTotalFieldDefinitions totals = report_.RunningTotalFields();
    // A running total serves charts of records alone, and just where the report has got one
    // before. own is split off in any case, whichever way the test goes.
    if (Chance own = chance_.apart(); ofGroups || !totals.Count() || own.oneIn(2)) {
      chart.SummaryFields().Add(ofGroups ? "Sum ({sales.pieces})" : "{sales.pieces}");
      return;
    }
    chart.SummaryFields().Add(totals[1].Name());
    for (const auto set : {&GraphObject::setTitle, &GraphObject::setDataTitle})
      (chart.*set)("So far");  // The total may get another name.
  }

  // As a person does it, who changes his mind.
  void designCharts(RDReportDocument& document, Chance& chance) {
    // Set before the edits, which may all turn out to have nothing to do. So the answer of add
    // says that charts may cover texts, not that they do.
    hasCharts_ = true;
    for (uint32_t left = 1 + chance.below(4); left; --left) {
      constexpr auto kEdits = std::array{insertChart, changeChart, moveChart, copyChart, formatCrossTab};
      if (auto command = kEdits[chance.below(kEdits.size())](document, chance))
        must(document.SubmitCommand(std::move(command)));
    }
    // Undoing in this document then does not reach back into the making of its charts.
    document.ClearHistory();
  }

  void addMap() {
    // The map is put into the document directly, with sums by the outermost group, which is level
    // 0 here. Its height of 3000 fits into the 3300 of the section.
    band(report_, "RH", 3300);
    RDSection& header = *definition().GetSection(AreaKind::Report, 0);
    auto sums = sumsByGroup(definition(), 0, "sales.pieces");
    InsertObject(
        definition(),
        std::make_unique<RDMapObject>(
            header, makeRef<RDMapDefinition>(definition(), std::move(sums), nullptr, makeRef<RDMapStyle>())),
        header, {0, 0, 6000, 3000});
  }

  // Another cube, which has one of the shop's countries. The records may tell of which one a grid shows the
  // sales.
  void addCubeGrid(Chance& chance) {
    // Made by the first call and shared by all later ones, so it is const once it is ready. Peru
    // is one of the shop's countries and Germany is not.
    static const std::shared_ptr<const Star> star = [] {
      auto made = std::make_shared<Star>();
      made->database.execute("UPDATE city SET country = 'Peru' WHERE country = 'Germany'");
      return made;
    }();
    const OlapGridShape shapes[] = {
        {.rows = {{"Region", 1, 3}}, .columns = {{"Date", 2, 2}}, .heading = {"Product"}},
        {.rows = {{"Date", 2, 4}}, .columns = {{"Product", 2, 2}}, .heading = {"Region", "Measures"}},
        {.rows = {{"Product", 2, 3}, {"Date", 2, 2}}, .columns = {{"Measures", 1, 1}}, .heading = {"Region"}},
    };
    OlapGridShape shape = chance.any(shapes);
    if (chance.oneIn(2)) shape.placement = OLAPItemEntry::Left;
    const bool inDetails = chance.oneIn(2);
    const Sections sections = report_.Areas()[inDetails ? "D" : "RF"].Sections();
    sections.Add();
    // The section just added is the last one, and the document counts from 0: of three sections it
    // is number 2.
    RDSection& section = *definition().GetSection(inDetails ? AreaKind::Detail : AreaKind::Report,
                                                  uint16_t(sections.Count() - 1), 0, inDetails);
    RDOlapGridObject& grid = addOlapGrid(section, *star, shape);
    RDOlapGridQualifyDimConditionList slices = CopySlices(grid.GetDefinition().GetSlices());
    RDOlapGridQualifyDimCondition* const region = FindSlice(slices, "Region");
    // Without a slice for the region there is nothing to tie to the records. With one, half of the
    // grids have it follow sales.country. The slices are a copy, so the change takes effect when
    // they are set again.
    if (!region || chance.oneIn(2)) return;
    RDFieldDefinition* country = nullptr;
    must(definition().GetFieldManager().FindFieldByName("sales.country", country));
    region->SetFields({&country, 1});
    must(grid.GetDefinition().SetSliceConditions(slices));
    showInHeading(grid, {"Region"}, shape.placement);
  }

  // Not every country has one. A dictionary has their table already.
  void addCapitals() {
    const DatabaseTables tables = report_.Database().Tables();
    // The left outer join keeps sales whose country has no capital, such as those of Brazil. An
    // inner join would drop them, while the queries of RandomReport read sales alone and would
    // still expect them.
    if (tables.Count() < 3) {
      addTable(report_, shop_, "capitals");
      report_.Database().Links().Add(tables[1], tables[3], "{sales.country}", "{capitals.country}",
                                     vrJTLeftOuter, vrLTLookupParallel, false, -1);
    }
    anywhere({"D"}).AddFieldObject("{capitals.capital}", 0, 0);
  }

  void addExpression() {
    // The database works this out, not the report. In the details it is shown as it is; in a
    // group's header or footer it may be summed instead.
    report_.SQLExpressionFields().Add("Twice", "sales.pieces * 2");
    const Section section = anywhere({"D"});
    // A server that forms the groups may add it up.
    if (Chance own = chance_.apart(); section.Parent().Kind() != vrDetail && own.oneIn(2))
      section.AddSummaryFieldObject("{%Twice}", vrSTSum, 0, 0);
    else
      section.AddFieldObject("{%Twice}", 0, 0);
  }

  void addAlert() {
    // The order matters: the alert's condition names the formula Limit, and the formula Alert asks
    // for the alert by its name.
    report_.FormulaFields().Add("Limit", "9");
    report_.ReportAlerts().Add("Many", "Many pieces", true, "{sales.pieces} > {@Limit}");
    report_.FormulaFields().Add("Alert", "if IsAlertTriggered (\"Many\") then AlertMessage (\"Many\")");
    anywhere({"D"}).AddFieldObject("{@Alert}", 0, 0);
  }

  void addUnbound() {
    anywhere({"D"}).AddUnboundFieldObject(vrStringField, 0, 0).SetUnboundFieldSource("{sales.name}");
  }

  // A formula in the other syntax.
  void addBasic() {
    // The syntax is set back at once, because the formulas added later are written in the other
    // one. This one adds up the even numbers up to the pieces: 7 gives 2 + 4 + 6 = 12.
    report_.setFormulaSyntax(vrBasicSyntaxFormula);
    report_.FormulaFields().Add("Basic",
                                "Dim all As Number\r\nDim i As Number\r\nFor i = 1 To {sales.pieces}\r\n"
                                "  If i Mod 2 = 0 Then all = all + i\r\nNext i\r\nformula = all");
    report_.setFormulaSyntax(vrVantrelSyntaxFormula);
    anywhere({"D"}).AddFieldObject("{@Basic}", 0, 0);
  }

  // A box and a line around a group, over as many pages as it takes, and a line from each record to its end.
  void addFrame() {
    // Groups count from 1 in the names of sections. The last argument names the section where a
    // box or line ends, so one that begins in GH2 can reach GF2 whatever lies between.
    const std::string level = std::to_string(1 + chance_.below(groups_.size()));
    const Section header = report_.Sections()["GH" + level];
    header.AddBoxObject(0, 0, 9000, 200, "GF" + level);
    header.AddLineObject(50, 0, 50, 200, chance_.oneIn(2) ? "GF" + level : "D");
    report_.Sections()["D"].AddLineObject(100, 0, 100, 200, "GF" + level);
  }

  RDReportDefinition& definition() const { return *documentOf(report_.get()).GetReportDefinition(); }

  const Report& report_;
  const SampleDatabase& shop_;
  const std::vector<std::string>& groups_;
  Chance& chance_;
  bool hasCharts_ = false;
};

}  // namespace random_parts

// Puts the name in the place of what follows the last slash: "tmp/shop.db" and "odd.dbf" give
// "tmp/odd.dbf". Without a slash rfind gives npos, adding 1 makes that 0, and the name stands by
// itself.
static std::string beside(const SampleDatabase& shop, const std::string& name) {
  return shop.server().substr(0, shop.server().rfind('/') + 1) + name;
}
std::string fileBeside(const SampleDatabase& shop, const std::string& table) {
  return beside(shop, table + ".dbf");
}
std::string dictionaryBeside(const SampleDatabase& shop) {
  return beside(shop, "shop.dc5");
}

// Tries the ways to read a table in this order: a command, an xBase file beside the database, the
// table on the server.
void addTable(const client::Report& report, const SampleDatabase& shop, const char* name) {
  const client::DatabaseTables tables = report.Database().Tables();
  if (const std::string command = commandFor ? commandFor(name) : ""; !command.empty()) {
    report.Database().AddADOCommand("Data Source=" + shop.server() + ";User ID=" + kPostgresUser, command);
    // A command's table comes last in the list and gets the name of the table it stands for, so
    // that fields such as {sales.id} are found as before.
    return tables[tables.Count()].setName(name);
  }
  const std::string file = fileBeside(shop, name);
  if (fileExists(file))
    tables.Add(file);
  else if (shop.isSqlite())
    tables.Add(name, {}, {}, {}, "XQSODBC.DLL", shop.server());
  else
    tables.Add(name, {}, {}, {}, "XQSODBC.DLL", shop.server(), {}, {}, kPostgresUser);
}

void addSales(const client::Report& report, const SampleDatabase& shop) {
  // A dictionary takes the place of all that follows, so it has to bring sales as the first table
  // and people as the second, joined.
  if (const std::string dictionary = dictionaryBeside(shop); fileExists(dictionary)) {
    RDReportDefinition& definition = *documentOf(report.get()).GetReportDefinition();
    return must(DBAttachDocumentFile(definition.GetDatabaseDefinition().GetOpenedDatabase(), dictionary));
  }
  for (const char* name : {"sales", "people"}) addTable(report, shop, name);
  const client::DatabaseTables tables = report.Database().Tables();
  // randomShop gives each name that occurs in sales one row in people, so this equal join neither
  // drops nor doubles a sale.
  report.Database().Links().Add(tables[1], tables[2], "{sales.name}", "{people.name}", vrJTEqual,
                                vrLTLookupParallel, false, -1);
}

bool addRandomParts(const client::Report& report, const SampleDatabase& shop,
                    const std::vector<std::string>& groups, Chance& chance) {
  return random_parts::Parts(report, shop, groups, chance).add();
}

// Unlike addCapitals this joins by equality, so sales without a capital leave the report. If there
// is a third table already, nothing is done. Otherwise the capital is counted, put into a
// cross-tab or made a group.
void joinCapitals(const client::Report& report, const SampleDatabase& shop, Chance& chance) {
  const client::DatabaseTables tables = report.Database().Tables();
  if (tables.Count() > 2) return;
  addTable(report, shop, "capitals");
  report.Database().Links().Add(tables[1], tables[3], "{sales.country}", "{capitals.country}", vrJTEqual,
                                vrLTLookupParallel, false, -1);
  const client::Section line = report.Areas()["RF"].Sections().Add();
  line.setHeight(kLine);
  const uint32_t how = chance.below(3);
  if (how == 0) {
    line.AddSummaryFieldObject("{capitals.capital}", vrSTCount, 0, 0);
  } else if (how == 1) {
    const client::CrossTabObject table = line.AddCrossTabObject(0, 0);
    table.RowGroups().Add("{capitals.capital}");
    table.SummaryFields().Add("{sales.pieces}");
  } else {
    // At 0 it becomes the outermost group, and the groups there before move inward.
    report.AddGroup(0, tables[3].Fields().GetItemByName("capital"), vrGCAnyValue, vrAscendingOrder);
  }
}

// The group needs a summary beforehand; chooseGroups adds one right before it calls this. When all
// groups are merely sorted, the limit and the fate of the others are left as they are. Otherwise
// the limit is one to four groups.
void rankGroups(const client::Area& header, Chance& chance) {
  constexpr VRTopBottomNGroupSortOrder kOrders[] = {vrAllGroupsSorted, vrTopNGroups, vrBottomNGroups};
  const VRTopBottomNGroupSortOrder order = chance.any(kOrders);
  header.setTopOrBottomNGroupSortOrder(vrTopNGroups);  // It chooses a summary, by which all can be sorted.
  header.setTopOrBottomNGroupSortOrder(order);
  if (order == vrAllGroupsSorted) return;
  header.setNumberOfTopOrBottomNGroups(int16_t(1 + chance.below(4)));
  header.setDiscardOtherGroups(chance.oneIn(2));
}

}  // namespace vr

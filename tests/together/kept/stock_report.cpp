/*
 * Builds a sample database and a report over it, then takes that report from one StockDesign to
 * another so that its pages can be read as text. StockDatabase makes the tables and, except on
 * SQLite, keeps a log on open while it lives. The StockReport constructor lays out a plain report
 * grouped by shelf and hands the rest to Change, which compares two designs and alters what
 * differs. Change therefore relies on its first argument describing the report as it stands. The
 * page methods then read the result through a client::PageSource, as a whole, by group or by
 * subreport.
 */
#include "stock_report.h"

#include <algorithm>

#include "client/Area.h"
#include "client/Areas.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ReportAlerts.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Sections.h"
#include "client/SortFields.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "database/access/registry/log_on.h"
#include "orders/report_parts.h"
#include "output/content/view_names_api.h"
#include "report/bands/areas.h"
#include "report/commands/groups/group_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/hosted_report.h"
#include "support/shown_words.h"
#include "support/test_report.h"

namespace vr {

using client::Report;

static constexpr char kDriver[] = "XQSODBC.DLL";

// Integer division puts 400 goods on shelves 0 to 9: good 42 gives 294 / 300 = 0, good 43 gives
// 301 / 300 = 1, and good 400 gives 9. Shelf 0 has a null in above, while shelf 5 lies below 5 / 2
// = 2, so the shelves form one tree. The kind is null where i % 5 is 4, and 'Red' and 'red' differ
// in letter case alone. Rooms exist for shelves 1 to 4, so the other shelves find no room.
static constexpr char kStock[] = R"(
  CREATE TABLE goods(id int, shelf int, box int, price int, above int, kind varchar(9));
  WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 400)
    INSERT INTO goods SELECT i, i * 7 / 300, i % 3, i * 31 % 17, nullif(i * 7 / 300, 0) / 2,
      CASE i % 5 WHEN 0 THEN 'Red' WHEN 1 THEN 'red' WHEN 2 THEN 'Blue' WHEN 3 THEN 'green' END FROM n;
  CREATE TABLE rooms(room int, size int);
  INSERT INTO rooms VALUES (1, 10), (2, 20), (3, 30), (4, 40))";

static DBServerLogOn logOnTo(const StockDatabase& stock) {
  return {{.serverName = stock.server(), .userId = kPostgresUser}, kPostgresPassword};
}
StockDatabase::StockDatabase(BackEnd backEnd) : SampleDatabase(backEnd, kStock) {
  if (isSqlite()) {
    // With write-ahead logging, readers and a writer don't block each other on the same database
    // file.
    execute("PRAGMA journal_mode = WAL");
    return;
  }
  // The session handle isn't kept. The destructor ends the log on by the same driver name and log
  // on data, so both must be built alike.
  DBClientLogOn client{.driverName = kDriver, .logOn = logOnTo(*this)};
  DBSessionHandle session = kNoSession;
  must(DBLogOnServerByName(client, session));
}
// This runs before the SampleDatabase part is destroyed, so the server's name can still be asked
// for. The result is dropped, unlike that of the log on, which goes through must.
StockDatabase::~StockDatabase() {
  if (!isSqlite()) static_cast<void>(DBLogOffServerByName(kDriver, logOnTo(*this)));
}
// Makes the tables unreachable and brings them back. On SQLite this is done by renaming them, so
// calls must alternate between true and false: a second true would find no goods to rename.
void StockDatabase::setAway(bool away) const {
  if (!isSqlite()) return postgres().setAway(away);
  execute(away ? "ALTER TABLE goods RENAME TO gone; ALTER TABLE rooms RENAME TO left"
               : "ALTER TABLE gone RENAME TO goods; ALTER TABLE left RENAME TO rooms");
}

// Describes the design in words. The selection, the rooms and the groups are given in each case,
// the other settings just where they are set, so index 0 of named and least goes unmentioned.
std::string StockDesign::text() const {
  std::string all = std::string("\"") + kSelections[selection] + "\", rooms \"" + kRooms[rooms] + "\"" +
                    (hidesDetails ? ", groups only" : "") + (serverGroups ? ", server groups" : "") + ", by";
  for (const std::string& group : groups) all += " " + group;
  if (named) all += ", names " + std::to_string(named);
  if (least) all += ", from " + std::to_string(kLeast[least]);
  for (const auto& [isSo, what] : {std::pair{descends, "descending"},
                                   {showsHighest, "highest"},
                                   {hasRoomOfShelf && !linksRoom, "all rooms for each shelf"},
                                   {linksRoom, "room of each shelf"},
                                   {runs, "running total"},
                                   {alerts, "alert"},
                                   {crossTab, "cross-tab"},
                                   {tree, "tree"},
                                   {largestOnly, "largest only"},
                                   {countsCase, "letter case"},
                                   {convertsMemos, "other memos"}})
    if (isSo) all += std::string(", ") + what;
  return all;
}

static client::SubreportObject subreportObjectNamed(const Report& report, const std::string& name) {
  for (const client::Section& section : report.Sections())
    for (const client::Object& object : section.ReportObjects())
      if (const auto shown = object.as<client::SubreportObject>(); shown && shown.SubreportName() == name)
        return shown;
  // An empty object stands for a name that isn't found. The callers here go straight on to open it
  // or to ask for its links, so the subreport must exist.
  return {};
}
Report subreportNamed(const Report& report, const std::string& name) {
  return subreportObjectNamed(report, name).OpenSubreport();
}

// The parameter is added on the first call and given a new value on later ones. The collection
// counts from 1.
void giveLeast(const Report& report, uint32_t least) {
  const client::ParameterFieldDefinitions parameters = report.ParameterFields();
  if (!parameters.Count()) parameters.Add("Least", vrNumberField);
  parameters[1].SetCurrentValue(kLeast[least]);
}

// Compares the order of the groups that both lists have, leaving out the others. For shelf, box,
// kind against kind, shelf, what remains is shelf, kind against kind, shelf, which is not the same
// order.
static bool hasSameOrder(std::vector<std::string> one, std::vector<std::string> other) {
  const std::vector<std::string> all = one;
  std::erase_if(one, [&](const std::string& group) { return !std::ranges::count(other, group); });
  std::erase_if(other, [&](const std::string& group) { return !std::ranges::count(all, group); });
  return one == other;
}

// Both designs must list shelf. That group stays in place because its header and footer hold
// objects the constructor put there, so the others are moved around it. From shelf, box to box,
// shelf, the order differs: box is deleted and then added again at position 0.
void StockReport::changeGroups(const StockDesign& before, const StockDesign& now) const {
  std::vector<std::string> groups = before.groups;
  const auto stays = [&](const std::string& group) {
    return group == "shelf" ||
           (std::ranges::count(now.groups, group) && hasSameOrder(before.groups, now.groups));
  };
  // Going from the last group to the first keeps the positions still to be visited valid after a
  // deletion. DeleteGroup counts from 1, while AddGroup below counts from 0.
  for (size_t i = groups.size(); i--;)
    if (!stays(groups[i])) {
      report.DeleteGroup(int16_t(i + 1));
      groups.erase(groups.begin() + ptrdiff_t(i));
    }
  // The groups that stayed are in the wanted order, so when position i is reached, the ones before
  // it are already right and a missing group belongs exactly at i.
  for (size_t i = 0; i < now.groups.size(); ++i)
    if (!std::ranges::count(groups, now.groups[i])) {
      report.AddGroup(int16_t(i), report.Database().Tables()[1].Fields().GetItemByName(now.groups[i]),
                      vrGCAnyValue, vrAscendingOrder);
      groups.insert(groups.begin() + ptrdiff_t(i), now.groups[i]);
    }
}

// Pages show a section's objects in the order in which they came. So those that stay come again too.
void StockReport::changeDetails(const StockDesign& before, const StockDesign& now) const {
  if (now.runs == before.runs && now.alerts == before.alerts) return;
  const client::Section details = report.Sections()["D"];
  // Both objects go first, even one that stays, and before the fields they show are deleted below.
  // If just the running total is new, Alert is taken out and put back after Run, while its formula
  // and alert are kept.
  if (before.runs) details.DeleteObject("Run");
  if (before.alerts) details.DeleteObject("Alert");
  if (now.runs && !before.runs) {
    const client::RunningTotalFieldDefinition total = report.RunningTotalFields().Add("Run");
    total.SetSummarizedField("{goods.price}");
    total.setSummaryType(vrSTSum);
  }
  if (now.alerts && !before.alerts) {
    // The formula refers to the alert by name, so the alert is added before it and, further down,
    // deleted after it.
    report.ReportAlerts().Add("Dear", "Dear!", true, "{goods.price} > 14");
    report.FormulaFields().Add("Alert", "if IsAlertTriggered (\"Dear\") then AlertMessage (\"Dear\")");
  }
  if (!now.runs && before.runs) report.RunningTotalFields().Delete("Run");
  if (!now.alerts && before.alerts) {
    report.FormulaFields().Delete("Alert");
    report.ReportAlerts().Delete("Dear");
  }
  if (now.runs) details.AddFieldObject("{#Run}", 8000, 0).setName("Run");
  if (now.alerts) details.AddFieldObject("{@Alert}", 9000, 0).setName("Alert");
}

void StockReport::changeFooter(const StockDesign& before, const StockDesign& now) const {
  if (now.showsHighest == before.showsHighest && now.crossTab == before.crossTab) return;
  const client::Section footer = report.Sections()["RF"];
  // As with the details, both objects are removed and then put back in a fixed order, so a report
  // reached by several changes matches one built at once.
  if (before.showsHighest) footer.DeleteObject("Highest");
  if (before.crossTab) footer.DeleteObject("Boxes");
  if (now.showsHighest)
    footer.AddSummaryFieldObject("{goods.price}", vrSTMaximum, 6000, 0).setName("Highest");
  if (!now.crossTab) return;
  const client::CrossTabObject table = footer.AddCrossTabObject(0, 500);
  // There are row groups but no column groups, which gives a row for each of the boxes 0, 1 and 2.
  table.RowGroups().Add("{goods.box}");
  table.SummaryFields().Add("{goods.price}");
  table.setName("Boxes");
}

// Each shelf below another one. Where that ends, its columns are given up too, as in the designer.
void StockReport::arrangeTree(uint16_t group, bool isTree) const {
  // The group is counted from 0 here, but area names count from 1, so group 0 has the header GH1.
  RDReportDocument& document = documentOf(report.get());
  const RDGroupAreaPair& pair = *document.GetReportDefinition()->GetGroupAreaPair(group);
  const client::Area header = report.Areas()["GH" + std::to_string(group + 1)];
  if (isTree) {
    header.SetInstanceIDField("{goods.shelf}");
    header.SetParentIDField("{goods.above}");
    return header.setEnableHierarchicalGroupSorting(true);
  }
  // The change is made on a copy of the current options, so the group's other settings survive.
  // One command then clears the flag and both fields together.
  RDGroupOptions options = pair.GetGroupOptions();
  options.hierarchical = false;
  options.SetInstanceIdField(nullptr);
  options.SetParentIdField(nullptr);
  must(document.SubmitCommand(
      std::make_unique<ChangeGroupCommand>(document, pair, ChangeGroupCommand::Change{options})));
}

// As in the designer.
void StockReport::nameShelves(uint16_t group, const StockDesign& design) const {
  RDReportDocument& document = documentOf(report.get());
  RDGroupAreaPair& pair = *document.GetReportDefinition()->GetGroupAreaPair(group);
  RDGroupOptions options(pair.GetGroupOptions());
  // Named shelves take precedence over a direction. With named at 0, the direction from the design
  // is put back instead.
  options.SetSortDirection(design.named      ? vrSpecifiedOrder
                           : design.descends ? vrDescendingOrder
                                             : vrAscendingOrder);
  // Each named shelf becomes a range with its own condition, such as "Shelf 3" for {goods.shelf} =
  // 3. Goods that match none of the ranges are discarded rather than gathered in a group of their
  // own.
  RDValueRangeList named{.othersMode = OthersMode::Discarded};
  for (const int shelf : kNamedShelves[design.named])
    named.ranges.push_back({"Shelf " + std::to_string(shelf), "{goods.shelf} = " + std::to_string(shelf)});
  if (design.named) options.SetSpecifiedGroups(&named);
  must(document.SubmitCommand(
      std::make_unique<ChangeGroupCommand>(document, pair, ChangeGroupCommand::Change{options})));
}

// The order of the steps matters: a parameter has to exist before a formula uses it, and the
// groups must be settled before the shelf group is looked up. A difference in hasRoomOfShelf is
// not acted on, since the constructor alone places that subreport, so both designs should agree on
// it.
void StockReport::Change(const StockDesign& before, const StockDesign& now) const {
  // The value is also given where it didn't change but the selection lies in the range that needs
  // the parameter, since the parameter may not have been added yet.
  if (now.least != before.least || now.selection >= kSelectionsWithoutParameter) giveLeast(report, now.least);
  if (now.selection != before.selection) report.setRecordSelectionFormula(kSelections[now.selection]);
  if (now.rooms != before.rooms) subreportNamed(report, "Rooms").setRecordSelectionFormula(kRooms[now.rooms]);
  if (now.hidesDetails != before.hidesDetails) report.Areas()["D"].setHideForDrillDown(now.hidesDetails);
  if (now.serverGroups != before.serverGroups) report.setPerformGroupingOnServer(now.serverGroups);
  if (now.countsCase != before.countsCase) report.setCaseInsensitiveSQLData(!now.countsCase);
  // This flips whatever the report has now, so going back to the earlier design flips it back.
  if (now.convertsMemos != before.convertsMemos) report.setTranslateDosMemos(!report.TranslateDosMemos());
  changeGroups(before, now);
  // The position is taken from the new list and counts from 1. With the groups box, shelf it is 2,
  // so the header is GH2, and the methods that count from 0 are given 1.
  const auto shelf = std::ranges::find(now.groups, "shelf") - now.groups.begin() + 1;
  const client::Area header = report.Areas()["GH" + std::to_string(shelf)];
  if (now.largestOnly != before.largestOnly) {
    header.setTopOrBottomNGroupSortOrder(now.largestOnly ? vrTopNGroups : vrAllGroupsUnsorted);
    if (now.largestOnly) header.setNumberOfTopOrBottomNGroups(4);
  }
  if (now.tree != before.tree) arrangeTree(uint16_t(shelf - 1), now.tree);
  if (now.descends != before.descends)
    header.setSortDirection(now.descends ? vrDescendingOrder : vrAscendingOrder);
  // Setting a sort direction just above replaces the specified order. So named shelves are set
  // again after a change of direction or tree, even if the names themselves are the same.
  if (now.named != before.named ||
      (now.named && (now.descends != before.descends || now.tree != before.tree)))
    nameShelves(uint16_t(shelf - 1), now);
  changeDetails(before, now);
  changeFooter(before, now);
  if (now.linksRoom == before.linksRoom) return;
  // The subreport Room must be there, which takes a design with hasRoomOfShelf. It has at most the
  // one link added here, so deleting the first one removes it.
  const client::SubreportLinks links = subreportObjectNamed(report, "Room").Links();
  if (now.linksRoom)
    links.Add("{goods.shelf}", "{rooms.room}");
  else
    links.Delete(1);
}

StockReport::StockReport(const client::Application& application, const std::string& database,
                         const StockDesign& design)
    : report(newReport(application, "Stock")) {
  report.Database().Tables().Add("goods", {}, {}, {}, kDriver, database, {}, {}, kPostgresUser);
  report.AddGroup(0, report.Database().Tables()[1].Fields().GetItemByName("shelf"), vrGCAnyValue,
                  vrAscendingOrder);
  band(report, "GH1", kLine).AddFieldObject("{goods.shelf}", 0, 0);
  band(report, "D", kLine).AddFieldObject("{goods.id}", 3000, 0);
  band(report, "GF1", kLine).AddSummaryFieldObject("{goods.price}", vrSTSum, 6000, 0);
  const auto addRooms = [&](const char* section, const char* name) {
    const Report rooms = band(report, section, kLine).AddSubreportObject(name, 0, 0).OpenSubreport();
    rooms.Database().Tables().Add("rooms", {}, {}, {}, kDriver, database, {}, {}, kPostgresUser);
    band(rooms, "D", kLine).AddFieldObject("{rooms.room}", 0, 0);
  };
  addRooms("RF", "Rooms");
  if (design.hasRoomOfShelf) addRooms("GF1", "Room");
  // The ids are unique, so the goods within a group come in a definite order, whatever order the
  // database returns them in.
  report.RecordSortFields().Add(report.Database().Tables()[1].Fields().GetItemByName("id"), vrAscendingOrder);
  report.setDisplayProgressDialog(false);
  documentOf(report.get()).SetSaveDataWithReport(true);  // Else a subreport's records go with its pages.
  // The starting design has to match what was just built: default settings, plus the room
  // subreport if it was placed. Change then does the rest, by the same path as later changes.
  Change({.hasRoomOfShelf = design.hasRoomOfShelf}, design);
}

StockReport::StockReport(Report opened) : report(std::move(opened)) {
  report.setDisplayProgressDialog(false);
}

std::string StockReport::pages(size_t most) const {
  client::PageSource source(report.get());
  return wordsOnPages(source, {}, most);
}
// The remainder lets any number pick a group: with 10 groups, 23 picks the one at index 3. Without
// groups the text is empty.
std::string StockReport::pagesOfGroup(size_t which) const {
  const GroupTree tree = client::PageSource(report.get()).GetGroupTree({});
  return tree.groups.empty() ? "" : pagesOfGroup(pathText(tree.groups[which % tree.groups.size()].path));
}
std::string StockReport::pagesOfGroup(const std::string& path) const {
  client::PageSource source(report.get());
  return wordsOnPages(source, {path});
}
// Goes through the pages until a subreport with this title turns up, and reads that one alone. For
// Room, which is in the footer of each shelf, this is the first one shown. The text is empty if
// the last page is passed without a match.
std::string StockReport::pagesOfSubreport(const std::string& name) const {
  client::PageSource source(report.get());
  for (int32_t number = 1;; ++number) {
    const PageContent page = source.GetPage({}, number);
    for (const PageSection& section : page.sections)
      for (const PageObject& object : section.objects) {
        if (object.kind != PageObject::Kind::Subreport) continue;
        // The point lies a little inside the object's corner, so that it hits the object itself.
        // The view found has a title to compare and a name by which its pages are asked for.
        const auto view = source.GetViewAt({}, page, object.rect.topLeft() + Point{10, 10});
        if (view && view->title == name) return wordsOnPages(source, view->name);
      }
    if (page.isLast) return "";
  }
}

bool StockReport::showsPageWithFault() const {
  // The formula starts out valid so that it can be placed as a field, and is broken afterwards.
  // The fault then shows when a page is made.
  const client::FormulaFieldDefinition formula = report.FormulaFields().Add("Faulty", "{goods.id}");
  const client::Section details = report.Sections()["D"];
  details.AddFieldObject("{@Faulty}", 9500, 0).setName("Faulty");
  formula.setText("{goods.id} *");
  bool shows = true;
  try {
    pages(1);
  } catch (const client::Failure&) {
    shows = false;
  }
  // The object goes before the formula it shows. With both gone the report is as it was, and the
  // check can be repeated.
  details.DeleteObject("Faulty");
  report.FormulaFields().Delete("Faulty");
  return shows;
}

}  // namespace vr

// Random series of what people do with a report while its database comes and goes. What it has read is given
// up only when its successor is complete. VR_SEEDS=FIRST-LAST runs some of them again, or many more; then
// each step is shown before it is made.
#include <doctest/doctest.h>

#include <filesystem>
#include <map>

#include "client/Area.h"
#include "client/Areas.h"
#include "client/ExportOptions.h"
#include "client/Sections.h"
#include "client/SortFields.h"
#include "client/SubreportObject.h"
#include "client/viewer/page_source.h"
#include "orders/report_parts.h"
#include "output/content/view_names_api.h"
#include "output/print/viewed.h"
#include "platform/window/script.h"
#include "report/definition/report_definition.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/sample_database.h"
#include "support/seeds.h"
#include "together/chance.h"

using namespace vr;
using client::Application;
using client::Report;

namespace {

constexpr char kStock[] = R"(
  PRAGMA journal_mode = WAL;
  CREATE TABLE goods(id int, shelf int, box int, price int);
  WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 400)
    INSERT INTO goods SELECT i, i * 7 / 300, i % 3, i * 31 % 17 FROM n;
  CREATE TABLE rooms(room int, size int);
  INSERT INTO rooms VALUES (1, 10), (2, 20), (3, 30), (4, 40))";

constexpr const char* kSelections[] = {"",
                                       "{goods.shelf} > 2",
                                       "{goods.shelf} > 5",
                                       "{goods.id} > 200",
                                       "{goods.price} < 9",
                                       "{goods.shelf} > 1 and {goods.price} < 12",
                                       "{goods.id} > {?Least}",
                                       "{goods.shelf} * 30 > {?Least}"};
constexpr uint32_t kSelectionsWithoutParameter = 6;
constexpr int kLeast[] = {0, 100, 250};
constexpr const char* kRooms[] = {"", "{rooms.room} > 2", "{rooms.size} < 30"};

// What people change.
struct Design {
  uint32_t selection = 0, rooms = 0;
  uint32_t least = 0;  // what the parameter's value is
  bool hidesDetails = false, serverGroups = false;
  std::vector<std::string> groups{"shelf"};
  bool descends = false, showsHighest = false;  // the order of the shelves, and a total of all
  auto operator<=>(const Design&) const = default;
  std::string text() const {
    std::string all = std::string("\"") + kSelections[selection] + "\", rooms \"" + kRooms[rooms] + "\"" +
                      (hidesDetails ? ", groups only" : "") + (serverGroups ? ", server groups" : "") +
                      ", by";
    for (const std::string& group : groups) all += " " + group;
    if (least) all += ", from " + std::to_string(kLeast[least]);
    return all + (descends ? ", descending" : "") + (showsHighest ? ", highest" : "");
  }
};

Report roomsOf(const Report& report) {
  for (const client::Section& section : report.Sections())
    for (const client::Object& object : section.ReportObjects())
      if (const auto shown = object.as<client::SubreportObject>()) return shown.OpenSubreport();
  return {};
}
bool hasSameOrder(std::vector<std::string> one, std::vector<std::string> other) {
  const std::vector<std::string> all = one;
  std::erase_if(one, [&](const std::string& group) { return !std::ranges::count(other, group); });
  std::erase_if(other, [&](const std::string& group) { return !std::ranges::count(all, group); });
  return one == other;
}
void giveLeast(const Report& report, uint32_t least) {
  const client::ParameterFieldDefinitions parameters = report.ParameterFields();
  if (!parameters.Count()) parameters.Add("Least", vrNumberField);
  parameters[1].SetCurrentValue(kLeast[least]);
}
void show(const Report& report, const Design& before, const Design& now) {
  if (now.least != before.least || now.selection >= kSelectionsWithoutParameter) giveLeast(report, now.least);
  if (now.selection != before.selection) report.setRecordSelectionFormula(kSelections[now.selection]);
  if (now.rooms != before.rooms) roomsOf(report).setRecordSelectionFormula(kRooms[now.rooms]);
  if (now.hidesDetails != before.hidesDetails) report.Areas()["D"].setHideForDrillDown(now.hidesDetails);
  if (now.serverGroups != before.serverGroups) report.setPerformGroupingOnServer(now.serverGroups);
  std::vector<std::string> groups = before.groups;
  const auto stays = [&](const std::string& group) {
    return group == "shelf" ||
           (std::ranges::count(now.groups, group) && hasSameOrder(before.groups, now.groups));
  };
  for (size_t i = groups.size(); i--;)
    if (!stays(groups[i])) {
      report.DeleteGroup(int16_t(i + 1));
      groups.erase(groups.begin() + ptrdiff_t(i));
    }
  for (size_t i = 0; i < now.groups.size(); ++i)
    if (!std::ranges::count(groups, now.groups[i])) {
      report.AddGroup(int16_t(i), report.Database().Tables()[1].Fields().GetItemByName(now.groups[i]),
                      vrGCAnyValue, vrAscendingOrder);
      groups.insert(groups.begin() + ptrdiff_t(i), now.groups[i]);
    }
  if (now.descends != before.descends) {
    const auto shelf = std::ranges::find(now.groups, "shelf") - now.groups.begin() + 1;
    report.Areas()["GH" + std::to_string(shelf)].setSortDirection(now.descends ? vrDescendingOrder
                                                                               : vrAscendingOrder);
  }
  const client::Section footer = report.Sections()["RF"];
  if (now.showsHighest && !before.showsHighest)
    footer.AddSummaryFieldObject("{goods.price}", vrSTMaximum, 6000, 0).setName("Highest");
  if (!now.showsHighest && before.showsHighest) footer.DeleteObject("Highest");
}

class Shown {
 public:
  Shown(const Application& application, const std::string& database) {
    report = newReport(application, "Stock");
    report.Database().Tables().Add("goods", {}, {}, {}, "XQSODBC.DLL", database);
    report.AddGroup(0, report.Database().Tables()[1].Fields().GetItemByName("shelf"), vrGCAnyValue,
                    vrAscendingOrder);
    band(report, "GH1", kLine).AddFieldObject("{goods.shelf}", 0, 0);
    band(report, "D", kLine).AddFieldObject("{goods.id}", 3000, 0);
    band(report, "GF1", kLine).AddSummaryFieldObject("{goods.price}", vrSTSum, 6000, 0);
    const auto object = band(report, "RF", kLine).AddSubreportObject("Rooms", 0, 0);
    const Report rooms = object.OpenSubreport();
    rooms.Database().Tables().Add("rooms", {}, {}, {}, "XQSODBC.DLL", database);
    band(rooms, "D", kLine).AddFieldObject("{rooms.room}", 0, 0);
    report.RecordSortFields().Add(report.Database().Tables()[1].Fields().GetItemByName("id"),
                                  vrAscendingOrder);
    report.setDisplayProgressDialog(false);
    documentOf(report.get()).SetSaveDataWithReport(true);  // Else a subreport's records go with its pages.
  }
  explicit Shown(Report opened) : report(std::move(opened)) { report.setDisplayProgressDialog(false); }

  std::string pages(size_t most = SIZE_MAX) const {
    client::PageSource source(report.get());
    return pagesOf(source, {}, most);
  }
  // What opens where somebody clicks on a group's name.
  std::string pagesOfGroup(size_t which) const {
    client::PageSource source(report.get());
    const GroupTree tree = source.GetGroupTree({});
    if (tree.groups.empty()) return "";
    return pagesOf(source, {pathText(tree.groups[which % tree.groups.size()].path)}, SIZE_MAX);
  }
  static std::string pagesOf(client::PageSource& source, const client::ReportViewName& view, size_t most) {
    std::string words;
    for (int32_t number = 1; size_t(number) <= most; ++number) {
      const PageContent page = source.GetPage(view, number);
      words += wordsOn(page.sections) + " / ";
      if (page.isLast) break;
    }
    return words;
  }

  Report report;
};

class Series {
 public:
  static constexpr uint32_t kFirstWithBoxesAround = 100'000, kFirstWithAnyGroups = 200'000,
                            kFirstWithAnyTotals = 300'000, kFirstWithOpenedGroups = 400'000,
                            kFirstWithParameters = 500'000;
  Series(const Application& application, uint32_t seed, bool tells)
      : application_(application),
        seed_(seed),
        chance_(seed),
        tells_(tells),
        shown_(application, stock_.server()) {
    if (!chance_.oneIn(2)) return;
    Design now = design_;
    now.hidesDetails = now.serverGroups = true;
    change(now);
  }

  void run(int steps) {
    while (steps-- && problem.empty()) step();
    if (problem.empty()) returnToKept();
  }
  std::string problem;

 private:
  void tell(const std::string& what) {
    if (tells_) fprintf(stderr, "  %s%s\n", isAway_ ? "(away) " : "", what.c_str());
  }
  void fail(const std::string& what) {
    problem = what;
    tell("FAILURE: " + what);
  }

  const std::string& expected(const Design& design) {
    static std::map<Design, std::string> known;
    std::string& pages = known[design];
    if (pages.empty()) {
      static const SampleDatabase witness(BackEnd::Sqlite, kStock);
      const Shown fresh(application_, witness.server());
      show(fresh.report, {}, design);
      pages = fresh.pages();
    }
    return pages;
  }

  // What a look has shown must be right, and must come where the database is there or the records were kept.
  void judge(const std::string& failure, const std::string& pages, bool isWhole) {
    followSelection();
    if (!failure.empty()) {
      tell("= " + failure);
      if (!isAway_) return fail("fails with its database: " + failure);
      if (kept_ == design_ && !hasViewerSelected_) return fail("has lost its records: " + failure);
      return;
    }
    const std::string& all = expected(design_);
    const bool mayBeOthers = isOpened_ && !(kept_ && design_.selection == kept_->selection &&
                                            design_.rooms == kept_->rooms && design_.least == kept_->least);
    if (!mayBeOthers && (isWhole ? pages != all : !all.starts_with(pages)))
      return fail("shows\n" + pages + "\ninstead of\n" + all);
    if (isWhole && !mayBeOthers) kept_ = design_;
    // For a column that they lack, others have been read.
    if (isWhole && mayBeOthers && kept_ && lacksColumnOf(design_, *kept_)) kept_.reset();
    hasBegun_ = !isWhole && kept_ != design_;
    // For a viewer's selection, and for what follows it, the subreport is read anew too.
    if (hasBegun_ || (hasViewerSelected_ && !isWhole && !isAway_)) noteWhetherAllCame();
  }
  static bool lacksColumnOf(const Design& wanted, const Design& read) {
    const auto bySize = [](const Design& design) {
      return std::string_view(kRooms[design.rooms]).starts_with("{rooms.size}");
    };
    const auto has = [&](const std::string& group) {
      return std::ranges::count(read.groups, group) > 0;
    };
    return !std::ranges::all_of(wanted.groups, has) || (bySize(wanted) && !bySize(read)) ||
           (wanted.showsHighest && !read.showsHighest);
  }
  // Few records come at once.
  void noteWhetherAllCame() {
    if (client::PageSource(shown_.report.get()).HasAllRecords()) kept_.reset();
  }
  // A viewer's selection that fails gives way to the one before.
  void followSelection() {
    const std::string now = shown_.report.RecordSelectionFormula();
    design_.selection = uint32_t(std::ranges::find(kSelections, now) - std::begin(kSelections));
  }
  void look(size_t most) {
    tell("look at " + (most == SIZE_MAX ? "all" : std::to_string(most)));
    std::string pages;
    const std::string failure = failureOf([&] { pages = shown_.pages(most); });
    judge(failure, pages, most == SIZE_MAX);
    if (failure.empty()) hasViewerSelected_ = false;
  }
  // It reads what a server has grouped.
  void openGroup() {
    const uint32_t which = chance_.below(20);
    tell("open group " + std::to_string(which));
    std::string pages;
    const std::string failure = failureOf([&] { pages = shown_.pagesOfGroup(which); });
    followSelection();
    if (!failure.empty()) {
      tell("= " + failure);
      const bool needsDatabase = design_.hidesDetails && design_.serverGroups;
      if (!isAway_ || (kept_ == design_ && !hasViewerSelected_ && !needsDatabase))
        return fail("opens no group: " + failure);
      return;
    }
    if (isOpened_ || hasViewerSelected_) return;
    hasBegun_ |= kept_ != design_;
    static const SampleDatabase witness(BackEnd::Sqlite, kStock);
    const Shown fresh(application_, witness.server());
    show(fresh.report, {}, design_);
    const std::string expected = fresh.pagesOfGroup(which);
    if (pages != expected) return fail("group shows\n" + pages + "\ninstead of\n" + expected);
    if (kept_ != design_) noteWhetherAllCame();
  }
  void change(const Design& now) {
    tell("change to " + now.text());
    show(shown_.report, design_, now);
    design_ = now;
  }
  uint32_t selections() const {
    return seed_ < kFirstWithParameters ? kSelectionsWithoutParameter : uint32_t(std::size(kSelections));
  }
  void changeAny() {
    Design now = design_;
    switch (chance_.below(seed_ < kFirstWithAnyTotals ? 7 : seed_ < kFirstWithParameters ? 9 : 11)) {
      case 9:
      case 10: now.least = chance_.below(std::size(kLeast)); break;
      case 0: now.hidesDetails = !now.hidesDetails; break;
      case 1: now.serverGroups = !now.serverGroups; break;
      case 2: changeGroups(now.groups); break;
      case 7: now.descends = !now.descends; break;
      case 8: now.showsHighest = !now.showsHighest; break;
      case 3: now.rooms = chance_.below(std::size(kRooms)); break;
      default: now.selection = chance_.below(selections());
    }
    change(now);
  }
  // One comes or goes. The shelves stay.
  void changeGroups(std::vector<std::string>& groups) {
    const bool isAny = seed_ >= kFirstWithAnyGroups;
    const std::string group = isAny && chance_.oneIn(2) ? "price" : "box";
    if (std::erase(groups, group)) return;
    const size_t place = isAny                            ? chance_.below(groups.size() + 1)
                         : seed_ >= kFirstWithBoxesAround ? 0
                                                          : groups.size();
    groups.insert(groups.begin() + ptrdiff_t(place), group);
  }
  void returnToKept() {
    if (!kept_) return;
    change(*kept_);
    look(SIZE_MAX);
  }
  void selectInViewer() { selectInViewer(chance_.below(kSelectionsWithoutParameter)); }
  void selectInViewer(uint32_t selection) {
    tell("viewer selects \"" + std::string(kSelections[selection]) + "\"");
    PrintExportJob* job = nullptr;
    must(documentOf(shown_.report.get()).GetPrintExportJob(job));
    Variant bytes;
    const bool shows = job->RenderEPF({}, kSelections[selection], 1, &bytes, kCaller) == S_OK;
    if (shows) hasViewerSelected_ = true;
    if (!shows && isAway_ && !(kept_ && kept_->selection == selection)) return followSelection();
    judge(shows ? "" : "no page", shows ? wordsOfStream(bytes) + " / " : "", false);
  }
  void refresh() {
    if (design_.selection >= kSelectionsWithoutParameter) return;  // It would ask for the value.
    tell("refresh");
    client::PageSource source(shown_.report.get());
    const std::string failure = failureOf([&] { source.Refresh(); });
    followSelection();
    tell("= " + failure);
    if (failure.empty() == isAway_) return fail("refresh: " + failure);
    if (failure.empty()) {
      isOpened_ = false;
      kept_.reset();  // The subreport has yet to be read.
      hasBegun_ = true;
    }
  }
  void readAll() {
    tell("read");
    const std::string failure = failureOf([&] { shown_.report.ReadRecords(); });
    judge(failure, "", false);
    if (failure.empty() && kept_ != design_ && !isOpened_) kept_.reset();  // as above
  }
  void cancel() {
    tell("cancel after a page");
    const auto heard = shown_.report.onBeforeFormatPage([&](int32_t) { shown_.report.CancelPrinting(); });
    static_cast<void>(failureOf([&] { shown_.pages(chance_.oneIn(2) ? 1 : SIZE_MAX); }));
    followSelection();
    hasBegun_ |= !isAway_;
    if (kept_ != design_ || hasViewerSelected_) noteWhetherAllCame();
  }
  void saveAndOpen() {
    const bool withTotals = chance_.oneIn(2);
    save(withTotals, !chance_.oneIn(3));
  }
  void save(bool withTotals, bool opens) {
    tell(withTotals ? "save with totals" : "save without totals");
    const std::string path = folder_ / (std::to_string(++files_) + ".rpt");
    documentOf(shown_.report.get()).SetSaveDataWithReport(true);
    documentOf(shown_.report.get()).SetSecondSavedDataFlag(withTotals);
    shown_.report.Save(path);
    const bool hasRead = kept_ || hasBegun_ || isOpened_;
    if (!isAway_ && !isOpened_ && hasRead) kept_ = design_;  // It reads all of what was shown.
    if (isOpened_ && kept_ != design_) kept_.reset();        // The file has some of them, or others.
    if (isAway_ && hasBegun_) kept_.reset();  // A query that is open may go on without its table.
    if (!opens) return;
    if (kept_ && kept_->showsHighest && !design_.showsHighest) kept_.reset();  // The file lacks that total.
    tell("open");
    shown_.report = {};
    shown_ = Shown(application_.OpenReport(path));
    if (shown_.report.ParameterFields().Count()) giveLeast(shown_.report, design_.least);  // Files keep none.
    isOpened_ = hasRead;
    hasViewerSelected_ = false;
  }
  void moveDatabase() {
    isAway_ = !isAway_;
    tell(isAway_ ? "the database goes" : "the database comes back");
    stock_.execute(isAway_ ? "ALTER TABLE goods RENAME TO gone; ALTER TABLE rooms RENAME TO left"
                           : "ALTER TABLE gone RENAME TO goods; ALTER TABLE left RENAME TO rooms");
  }
  void step() {
    switch (chance_.below(seed_ < kFirstWithOpenedGroups ? 16 : 19)) {
      case 16:
      case 17:
      case 18: return openGroup();
      case 0:
      case 1: return look(1);
      case 2:
      case 3: return look(SIZE_MAX);
      case 4: return refresh();
      case 5: return selectInViewer();
      case 6: return readAll();
      case 7: return cancel();
      case 8: return saveAndOpen();
      case 9:
      case 10: return moveDatabase();
      case 11: return returnToKept();
      default: return changeAny();
    }
  }

  const Application& application_;
  const uint32_t seed_;
  Chance chance_;
  const bool tells_;
  const TestFolder folder_{"/dev/shm"};
  const SampleDatabase stock_{BackEnd::Sqlite, kStock};
  Shown shown_;
  Design design_;
  std::optional<Design> kept_;  // that for which all records were read last
  bool isAway_ = false;
  bool isOpened_ = false;  // The records came with its file, and another selection only chooses among them.
  bool hasBegun_ = false;  // another reading
  bool hasViewerSelected_ = false;  // The next look has no selection again.
  int files_ = 0;
};

}  // namespace

TEST_CASE("What was read is given up only when its successor is complete") {
  const Application application = Application::create();
  forEachSeed({1, 32, 1047, 2044, 3017, 3067, 3083, 4006, 6125, 7037, 7231, 7278, 9182, 23395, 200262, 500087,
               500699},
              [&](uint32_t seed) {
                Series series(application, seed, areSeedsAsked());
                series.run(14);
                CHECK(series.problem == "");
                DialogScript::failures();  // The driver's own messages.
              });
}

TEST_CASE("A report keeps its records after a program has discarded those of a subreport") {
  const Application application = Application::create();
  const SampleDatabase stock(BackEnd::Sqlite, kStock);
  const TestFolder folder;
  const Shown shown(application, stock.server());
  const std::string pages = shown.pages();
  for (const bool printsAgain : {false, true}) {
    CAPTURE(printsAgain);
    roomsOf(shown.report).DiscardSavedData();
    if (printsAgain) CHECK(shown.pages() == pages);
    shown.report.Save(folder / "kept.rpt");
    stock.execute("ALTER TABLE goods RENAME TO gone; ALTER TABLE rooms RENAME TO left");
    CHECK(Shown(application.OpenReport(folder / "kept.rpt")).pages() == pages);
    stock.execute("ALTER TABLE gone RENAME TO goods; ALTER TABLE left RENAME TO rooms");
  }
}

TEST_CASE(
    "After a refresh that failed, a group is opened, and the report still has its subreport's records") {
  const Application application = Application::create();
  const SampleDatabase stock(BackEnd::Sqlite, kStock);
  const Shown shown(application, stock.server());
  const std::string pages = shown.pages();
  stock.execute("ALTER TABLE goods RENAME TO gone; ALTER TABLE rooms RENAME TO left");
  CHECK_THROWS(client::PageSource(shown.report.get()).Refresh());
  CHECK(shown.pagesOfGroup(1) != "");
  CHECK(shown.pages() == pages);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE("A file has the records for a parameter's value that the report uses only since its last run") {
  const Application application = Application::create();
  const SampleDatabase stock(BackEnd::Sqlite, kStock);
  const TestFolder folder;
  for (const bool isInSelection : {true, false}) {
    CAPTURE(isInSelection);
    const Shown shown(application, stock.server());
    giveLeast(shown.report, 1);
    shown.pages();
    if (isInSelection) {
      shown.report.setRecordSelectionFormula("{goods.id} > {?Least}");
    } else {
      shown.report.FormulaFields().Add("Above", "{goods.id} - {?Least}");
      shown.report.Sections()["D"].AddFieldObject("{@Above}", 8000, 0);
    }
    shown.report.Save(folder / "kept.rpt");
    const std::string pages = shown.pages();
    stock.execute("ALTER TABLE goods RENAME TO gone; ALTER TABLE rooms RENAME TO left");
    const Shown opened(application.OpenReport(folder / "kept.rpt"));
    giveLeast(opened.report, 1);
    CHECK(opened.pages() == pages);
    stock.execute("ALTER TABLE gone RENAME TO goods; ALTER TABLE left RENAME TO rooms");
  }
}

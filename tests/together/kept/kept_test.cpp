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
                                       "{goods.shelf} > 1 and {goods.price} < 12"};
constexpr const char* kRooms[] = {"", "{rooms.room} > 2", "{rooms.size} < 30"};

// What people change.
struct Design {
  uint32_t selection = 0, rooms = 0;
  bool hidesDetails = false, serverGroups = false, hasBoxes = false;
  auto operator<=>(const Design&) const = default;
  std::string text() const {
    return std::string("\"") + kSelections[selection] + "\", rooms \"" + kRooms[rooms] + "\"" +
           (hidesDetails ? ", groups only" : "") + (serverGroups ? ", server groups" : "") +
           (hasBoxes ? ", boxes" : "");
  }
};

Report roomsOf(const Report& report) {
  for (const client::Section& section : report.Sections())
    for (const client::Object& object : section.ReportObjects())
      if (const auto shown = object.as<client::SubreportObject>()) return shown.OpenSubreport();
  return {};
}
void show(const Report& report, const Design& before, const Design& now) {
  if (now.selection != before.selection) report.setRecordSelectionFormula(kSelections[now.selection]);
  if (now.rooms != before.rooms) roomsOf(report).setRecordSelectionFormula(kRooms[now.rooms]);
  if (now.hidesDetails != before.hidesDetails) report.Areas()["D"].setHideForDrillDown(now.hidesDetails);
  if (now.serverGroups != before.serverGroups) report.setPerformGroupingOnServer(now.serverGroups);
  if (now.hasBoxes && !before.hasBoxes)
    report.AddGroup(1, report.Database().Tables()[1].Fields().GetItemByName("box"), vrGCAnyValue,
                    vrAscendingOrder);
  if (!now.hasBoxes && before.hasBoxes) report.DeleteGroup(2);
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
    std::string words;
    for (int32_t number = 1; size_t(number) <= most; ++number) {
      const PageContent page = source.GetPage({}, number);
      words += wordsOn(page.sections) + " / ";
      if (page.isLast) break;
    }
    return words;
  }

  Report report;
};

class Series {
 public:
  Series(const Application& application, uint32_t seed, bool tells)
      : application_(application), chance_(seed), tells_(tells), shown_(application, stock_.server()) {
    if (chance_.oneIn(2)) change({.hidesDetails = true, .serverGroups = true});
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
    const bool mayBeOthers =
        isOpened_ && !(kept_ && design_.selection == kept_->selection && design_.rooms == kept_->rooms);
    if (!mayBeOthers && (isWhole ? pages != all : !all.starts_with(pages)))
      return fail("shows\n" + pages + "\ninstead of\n" + all);
    if (isWhole && !mayBeOthers) kept_ = design_;
    hasBegun_ = !isWhole && kept_ != design_;
    // Few records come at once.
    if (hasBegun_ && client::PageSource(shown_.report.get()).HasAllRecords()) kept_.reset();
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
  void change(const Design& now) {
    tell("change to " + now.text());
    show(shown_.report, design_, now);
    design_ = now;
  }
  void changeAny() {
    Design now = design_;
    switch (chance_.below(7)) {
      case 0: now.hidesDetails = !now.hidesDetails; break;
      case 1: now.serverGroups = !now.serverGroups; break;
      case 2: now.hasBoxes = !now.hasBoxes; break;
      case 3: now.rooms = chance_.below(std::size(kRooms)); break;
      default: now.selection = chance_.below(std::size(kSelections));
    }
    change(now);
  }
  void returnToKept() {
    if (!kept_) return;
    change(*kept_);
    look(SIZE_MAX);
  }
  void selectInViewer() { selectInViewer(chance_.below(std::size(kSelections))); }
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
    hasBegun_ = true;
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
    tell("open");
    shown_.report = {};
    shown_ = Shown(application_.OpenReport(path));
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
    switch (chance_.below(16)) {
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
  Chance chance_;
  const bool tells_;
  const TestFolder folder_{"/dev/shm"};
  const SampleDatabase stock_{BackEnd::Sqlite, kStock};
  Shown shown_;
  Design design_;
  std::optional<Design> kept_;  // that for which all records were read last
  bool isAway_ = false;
  bool isOpened_ = false;  // Its records came with its file, and another selection only chooses among them.
  bool hasBegun_ = false;  // another reading
  bool hasViewerSelected_ = false;  // The next look has no selection again.
  int files_ = 0;
};

}  // namespace

TEST_CASE("What was read is given up only when its successor is complete") {
  const Application application = Application::create();
  forEachSeed({1, 32, 1047, 2044, 3017, 3067, 3083, 4006, 6125, 7037, 7278}, [&](uint32_t seed) {
    Series series(application, seed, areSeedsAsked());
    series.run(14);
    CHECK(series.problem == "");
    DialogScript::failures();  // The driver's own messages.
  });
}

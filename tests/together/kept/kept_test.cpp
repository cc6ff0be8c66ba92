// Random series of what people do with a report while its database comes and goes. What it has read is given
// up only when its successor is complete. VR_SEEDS=FIRST-LAST runs some of them again, or many more; then
// each step is shown before it is made.
#include <doctest/doctest.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <ctime>
#include <filesystem>
#include <map>

#include "client/Area.h"
#include "client/Areas.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/SQLExpressionFieldDefinition.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "client/Sections.h"
#include "output/print/viewed.h"
#include "platform/window/script.h"
#include "report/document/report_document.h"
#include "report/document/report_use.h"
#include "report/sources/data_source_manager.h"
#include "stock_report.h"
#include "support/exported_file.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/seeds.h"
#include "together/chance.h"

using namespace vr;
using client::Application;
using client::Report;

namespace {

// While it lives, the clock shows the next day.
class LaterDay {
 public:
  // Each living object adds one day for the whole process: the replaced clock_gettime near the end
  // of the file multiplies days by 24 hours. Two objects at once would show the day after
  // tomorrow. Copies are forbidden, because the destructor of a copy would take away a day that no
  // constructor had added.
  LaterDay() { ++days; }
  LaterDay(const LaterDay&) = delete;
  ~LaterDay() { --days; }
  // Atomic because any thread that asks for the time reads it. It starts at zero, and with zero
  // the replaced clock gives the true time.
  static inline std::atomic<int> days;
};

// Drives one report through random steps and keeps a small model beside it: design_ is what the
// report should look like now, kept_ the design whose records it must still have, and the flags
// tell what the model can't be sure of. Most steps end in judge, which compares the report with
// the model and then brings the model up to date. Where the model is unsure, it forgets kept_ and
// so demands less, rather than report a failure that is none.
class Series {
 public:
  // From each of these seeds on, a series may do one kind of thing more. Below its threshold a
  // kind draws no number from chance_, so an older seed still makes the same steps. For example,
  // 200262 puts groups in any place but never draws a selection with a parameter, while 1250071
  // does all but the named groups.
  static constexpr uint32_t kFirstWithBoxesAround = 100'000, kFirstWithAnyGroups = 200'000,
                            kFirstWithAnyTotals = 300'000, kFirstWithOpenedGroups = 400'000,
                            kFirstWithParameters = 500'000, kFirstWithAnyParts = 600'000,
                            kFirstWithLostFiles = 700'000, kFirstWithFaults = 900'000,
                            kFirstOnServer = 1'000'000, kFirstWithKinds = 1'100'000,
                            kFirstWithOptions = 1'200'000, kFirstWithNames = 1'400'000;
  // The members are initialized in the order of their declaration, and some of them draw numbers,
  // so that order is part of what a seed means. design_ draws here only from kFirstWithAnyParts
  // on, since && stops before the draw for a smaller seed.
  Series(const Application& application, uint32_t seed, bool tells)
      : application_(application),
        seed_(seed),
        chance_(seed),
        tells_(tells),
        design_{.hasRoomOfShelf = seed >= kFirstWithAnyParts && chance_.oneIn(2)},
        shown_(application, stock_.server(), design_) {
    // The other half of the series starts over groups that the server forms. Nothing has been read
    // at this point, so the change costs no records and kept_ stays empty.
    if (!chance_.oneIn(2)) return;
    StockDesign now = design_;
    now.hidesDetails = now.serverGroups = true;
    if (seed >= kFirstWithKinds) now.groups = {"kind", "shelf"};
    change(now);
  }

  // Stops after the first step that sets problem, since the model and the report have parted by
  // then and later findings would mean nothing.
  void run(int steps) {
    while (steps-- && problem.empty()) step();
    // The closing check. Whatever the steps have done, the records that the model still believes
    // in must show their pages, also when the database is away at the end.
    if (problem.empty()) returnToKept();
  }
  std::string problem;

 private:
  void tell(const std::string& what) {
    if (tells_) fprintf(stderr, "  %s%s\n", isAway_ ? "(away) " : "", what.c_str());
  }
  // It throws nothing. Callers return at once, and run ends before the next step. If two checks of
  // one step fail, problem has the later message.
  void fail(const std::string& what) {
    problem = what;
    tell("FAILURE: " + what);
  }

  // The measure for all comparisons: the pages of a fresh report with the same design. They come
  // from a database of its own that is never taken away, so they can be had while stock_ is gone.
  // The map is static, so all series of the process share the answers, and references into it stay
  // valid when others are added.
  const std::string& expected(const StockDesign& design) {
    static std::map<StockDesign, std::string> known;
    std::string& pages = known[design];
    // An empty text counts as not known yet.
    if (pages.empty()) {
      static const StockDatabase witness;
      const StockReport fresh(application_, witness.server(), design);
      pages = fresh.pages();
    }
    return pages;
  }

  // What a look has shown must be right, and must come where the database is there or the records were kept.
  void judge(const std::string& failure, const std::string& pages, bool isWhole) {
    // This comes first because a failed look may have put an earlier selection back. The checks
    // below must compare with the selection that the report has now.
    followSelection();
    if (!failure.empty()) {
      tell("= " + failure);
      // With the database there, no look may fail. While it is away, a failure is wrong only if
      // the kept records would have served this design and no viewer's selection has displaced
      // them.
      if (!isAway_) return fail("fails with its database: " + failure);
      if (hasAllThatItShows() && !hasViewerSelected_) return fail("has lost its records: " + failure);
      return;
    }
    const std::string& all = expected(design_);
    // Records from a file may be fewer than the database has, so their pages can't be held against
    // those of a fresh report. An exception is a design that selects the same goods and rooms with
    // the same value as kept_, for which the file is known to be complete.
    const bool mayBeOthers = isOpened_ && !(kept_ && design_.selection == kept_->selection &&
                                            design_.rooms == kept_->rooms && design_.least == kept_->least);
    // A look at some pages must show the beginning of the whole. Callers that have no pages to
    // compare pass an empty text, which is a beginning of any, so that for them only the failure
    // and the model count.
    if (!mayBeOthers && (isWhole ? pages != all : !all.starts_with(pages)))
      return fail("shows\n" + pages + "\ninstead of\n" + all);
    // A look at everything has read everything, so from now on the report owes these records.
    if (isWhole && !mayBeOthers) kept_ = design_;
    // For a column that they lack, or another option, others have been read.
    if (isWhole && mayBeOthers && kept_ && needsOthers(design_, *kept_)) kept_.reset();
    // A look at a part may have started a new reading beside the kept records. An empty kept_
    // differs from any design, so a first look at one page counts as a beginning too.
    hasBegun_ = !isWhole && kept_ != design_;
    // For a viewer's selection, and for what follows it, the subreport is read anew too.
    if (hasBegun_ || (hasViewerSelected_ && !isWhole && !isAway_)) noteWhetherAllCame();
  }
  // Tells whether records read with one list of named shelves serve another list. Records read
  // without names serve all. Otherwise the wanted design must have names too, and each of its
  // shelves must be in the list that was read: from {1, 2} to {1} would do, from {1} to {1, 2}
  // would not.
  static bool hasNamed(const StockDesign& read, const StockDesign& wanted) {
    const std::vector<int>& all = kNamedShelves[read.named];
    return !read.named || (wanted.named && std::ranges::all_of(kNamedShelves[wanted.named], [&](int shelf) {
                             return std::ranges::count(all, shelf) > 0;
                           }));
  }
  // Tells whether the wanted design takes a column or an option that the reading lacked.
  // Selections and parameter values are left to the callers. Mind the order of the arguments: here
  // the wanted design comes first, in hasNamed the read one.
  static bool needsOthers(const StockDesign& wanted, const StockDesign& read) {
    const auto bySize = [](const StockDesign& design) {
      return std::string_view(kRooms[design.rooms]).starts_with("{rooms.size}");
    };
    const auto has = [&](const std::string& group) {
      return std::ranges::count(read.groups, group) > 0;
    };
    const auto formsGroups = [](const StockDesign& design) {
      return design.hidesDetails && design.serverGroups;
    };
    // Only the memo option counts in both directions. The columns count in one: records read for
    // {"shelf", "box"} serve {"shelf"}, but not the other way round. Groups that a server has
    // formed stand for no details, so they serve neither a report that wants the details nor one
    // with alerts.
    return wanted.convertsMemos != read.convertsMemos || !std::ranges::all_of(wanted.groups, has) ||
           (formsGroups(read) && (!formsGroups(wanted) || wanted.alerts)) ||
           (bySize(wanted) && !bySize(read)) || (wanted.showsHighest && !read.showsHighest) ||
           (wanted.crossTab && !read.crossTab) || (wanted.tree && !read.tree) || !hasNamed(read, wanted);
  }
  // The details that were read serve any report on them that uses no other column.
  bool hasAllThatItShows() const {
    // No kept design means that nothing is owed, and the same design needs no further test. This
    // early answer is also the only way to a yes for groups of a server, because the return below
    // refuses them.
    if (!kept_ || kept_ == design_) return kept_.has_value();
    const auto usesBox = [](const StockDesign& design) {
      return design.crossTab || std::ranges::count(design.groups, "box");
    };
    const auto usesKind = [](const StockDesign& design) {
      return std::ranges::count(design.groups, "kind") > 0;
    };
    // Another value of a parameter takes another reading.
    const bool isSelected = (!kept_->selection && design_.selection < kSelectionsWithoutParameter) ||
                            (design_.selection == kept_->selection && design_.least == kept_->least);
    // Options of the reading must be equal, while a column may have been read without being wanted
    // now. A no is harmless here: it only permits a look to fail while the database is away.
    return !(kept_->hidesDetails && kept_->serverGroups) && isSelected &&
           design_.convertsMemos == kept_->convertsMemos && design_.rooms == kept_->rooms &&
           design_.linksRoom == kept_->linksRoom && (usesBox(*kept_) || !usesBox(design_)) &&
           (usesKind(*kept_) || !usesKind(design_)) && (kept_->tree || !design_.tree) &&
           hasNamed(*kept_, design_);
  }
  // Few records come at once. Those of a report without a selection were there.
  void noteWhetherAllCame() {
    // Records of everything stay good whatever has been read meanwhile, so they are still owed.
    if (kept_ && !kept_->selection && hasAllThatItShows()) return;
    // If the report now has all records of some reading, the former ones may have been given up
    // for them. The model can't tell for which design that is, so it demands nothing until the
    // next whole look.
    if (client::PageSource(shown_.report.get()).HasAllRecords()) kept_.reset();
  }
  // A viewer's selection that fails gives way to the one before. A program's stays.
  void followSelection() {
    // Asks the report itself which selection it has and brings design_ into line. Every selection
    // in a series comes from kSelections, so the search below finds its number.
    const std::string now = shown_.report.RecordSelectionFormula();
    if (hasProgramSelected_ && now != kSelections[design_.selection])
      fail("selects \"" + now + "\" instead of what the program does");
    design_.selection = uint32_t(std::ranges::find(kSelections, now) - std::begin(kSelections));
  }
  // SIZE_MAX stands for all pages and makes the look a whole one for judge. Only a whole look can
  // set kept_ there.
  void look(size_t most) {
    tell("look at " + (most == SIZE_MAX ? "all" : std::to_string(most)));
    std::string pages;
    const std::string failure = failureOf([&] { pages = shown_.pages(most); });
    judge(failure, pages, most == SIZE_MAX);
    // Cleared after judge, which still needs to know of the viewer's selection. After a failure it
    // stays set, because then no look without that selection has succeeded yet.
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
      // Groups formed by a server come without their details, so to open one takes another query.
      // Such a failure is excused while the database is away, even if all groups themselves are
      // there.
      const bool needsDatabase = design_.hidesDetails && design_.serverGroups;
      if (!isAway_ || (hasAllThatItShows() && !hasViewerSelected_ && !needsDatabase))
        return fail("opens no group: " + failure);
      return;
    }
    // For a column that they lack, or another option, others have been read.
    if (isOpened_ && kept_ && needsOthers(design_, *kept_)) noteWhetherAllCame();
    if (hasViewerSelected_ && !isAway_) noteWhetherAllCame();  // as in judge
    // Without a fresh report to compare with, there is nothing more to check: a file may have
    // fewer records, and a viewer's selection may still be at work.
    if (isOpened_ || hasViewerSelected_) return;
    hasBegun_ |= kept_ != design_;
    static const StockDatabase witness;
    const StockReport fresh(application_, witness.server(), design_);
    // Read anew each time rather than kept as in expected, for the pages depend on the group as
    // well as on the design.
    const std::string expected = fresh.pagesOfGroup(which);
    if (pages != expected) return fail("group shows\n" + pages + "\ninstead of\n" + expected);
    // Opening a group may have finished a reading for the present design, with which the kept
    // records may go.
    if (kept_ != design_) noteWhetherAllCame();
  }
  void openSubreport() {
    // The second subreport exists only in designs that have hasRoomOfShelf. For others nothing is
    // drawn, so older seeds keep their course.
    const char* const name = design_.hasRoomOfShelf && chance_.oneIn(2) ? "Room" : "Rooms";
    tell(std::string("open subreport ") + name);
    std::string pages;
    const std::string failure = failureOf([&] { pages = shown_.pagesOfSubreport(name); });
    // The pages go to judge as an empty text because they are those of the subreport, not a
    // beginning of the whole report. They are compared below with those of a fresh one.
    judge(failure, "", false);
    if (!failure.empty() || isOpened_ || hasViewerSelected_) return;
    static const StockDatabase witness;
    const StockReport fresh(application_, witness.server(), design_);
    const std::string expected = fresh.pagesOfSubreport(name);
    if (pages != expected) fail("subreport shows\n" + pages + "\ninstead of\n" + expected);
  }
  // All changes by a program pass through here, so that the report and design_ can't part. Change
  // gets both designs, the first of which must be what the report has now.
  void change(const StockDesign& now) {
    tell("change to " + now.text());
    if (kept_ && kept_->linksRoom && !now.linksRoom) kept_.reset();  // The same link is another one later.
    shown_.Change(design_, now);
    // Only a selection that differs is one that the program has made. It has to be compared before
    // design_ is overwritten. From then on followSelection insists on it until a viewer selects.
    hasProgramSelected_ |= now.selection != design_.selection;
    design_ = now;
  }
  // Seeds from 1'000'000 to 1'099'999 all run on Postgres, and above that only the odd ones:
  // 1103005 does, 1100004 runs on Sqlite, as does any seed below a million.
  static bool isOnServer(uint32_t seed) {
    return seed >= kFirstOnServer && (seed < kFirstWithKinds || seed % 2);
  }
  uint32_t selections() const {
    return seed_ < kFirstWithParameters ? kSelectionsWithoutParameter : uint32_t(std::size(kSelections));
  }
  // The last number whose first seed has been reached. So a seed means the same when kinds are added.
  uint32_t since(std::initializer_list<std::pair<uint32_t, uint32_t>> numbers) const {
    // The pairs must ascend by their first seeds, since a later pair that is reached replaces an
    // earlier one. In changeAny, seed 500087 passes 0, 300'000 and 500'000 and so gets 11, while
    // 610999 gets 17.
    uint32_t reached = 0;
    for (const auto& [first, number] : numbers)
      if (seed_ >= first) reached = number;
    return reached;
  }
  // Changes one property at a time. Newer kinds are drawn before the switch, each with one chance
  // in three, so that its numbers keep their meaning for older seeds. From 1'400'000 on, names
  // change in 9 of 27 cases, memos in 6, letter case in 4, and the switch has the remaining 8.
  void changeAny() {
    StockDesign now = design_;
    if (seed_ >= kFirstWithNames && chance_.oneIn(3)) {
      now.named = chance_.below(std::size(kNamedShelves));
      return change(now);
    }
    if (seed_ >= kFirstWithOptions && chance_.oneIn(3)) {
      now.convertsMemos = !now.convertsMemos;
      return change(now);
    }
    if (seed_ >= kFirstWithKinds && chance_.oneIn(3)) {
      now.countsCase = !now.countsCase;
      return change(now);
    }
    // The cases need not be in order, but a number must keep its meaning. 4, 5 and 6 fall to the
    // default, so that a selection changes more often than any other property here.
    switch (chance_.below(
        since({{0, 7}, {kFirstWithAnyTotals, 9}, {kFirstWithParameters, 11}, {kFirstWithAnyParts, 17}}))) {
      case 11: now.runs = !now.runs; break;
      case 12: now.alerts = !now.alerts; break;
      case 13: now.crossTab = !now.crossTab; break;
      case 14: now.tree = !now.tree; break;
      case 15: now.largestOnly = !now.largestOnly; break;
      // A link is made only where the report has the subreport for it. A series never changes
      // hasRoomOfShelf, so elsewhere this stays false.
      case 16: now.linksRoom = now.hasRoomOfShelf && !now.linksRoom; break;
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
    // From 1'100'000 on, half of the draws give the kind and a quarter each the price and the box.
    // Below 200'000 it is the box without any draw.
    const std::string group = seed_ >= kFirstWithKinds && chance_.oneIn(2) ? "kind"
                              : isAny && chance_.oneIn(2)                  ? "price"
                                                                           : "box";
    // A group that is there goes, and one that is not comes, so no column is grouped by twice.
    if (std::erase(groups, group)) return;
    // To {"shelf"}, a seed below 100'000 adds the box behind, and one from there to 199'999 adds
    // it in front. Later seeds draw one of all the places, including that behind the last group.
    const size_t place = isAny                            ? chance_.below(groups.size() + 1)
                         : seed_ >= kFirstWithBoxesAround ? 0
                                                          : groups.size();
    groups.insert(groups.begin() + ptrdiff_t(place), group);
  }
  // The strictest step. It goes back to the design whose records are owed and looks at all pages,
  // which must then come without the database too.
  void returnToKept() {
    if (!kept_) return;
    // The argument refers into kept_, which change can reset. It doesn't here, because its
    // condition asks for a link in kept_ that the new design lacks, and both are the same object.
    change(*kept_);
    look(SIZE_MAX);
  }
  // A viewer gets only selections without a parameter.
  void selectInViewer() { selectInViewer(chance_.below(kSelectionsWithoutParameter)); }
  void selectInViewer(uint32_t selection) {
    tell("viewer selects \"" + std::string(kSelections[selection]) + "\"");
    PrintExportJob* job = nullptr;
    must(documentOf(shown_.report.get()).GetPrintExportJob(job));
    Variant bytes;
    // The viewer's selection may take the place of the program's, so followSelection must no
    // longer insist on that.
    hasProgramSelected_ = false;
    const bool shows = job->RenderEPF({}, kSelections[selection], 1, &bytes, kCaller) == S_OK;
    // The groups of a server have no records to choose from.
    const bool choosesAmongKept =
        kept_ && !kept_->selection && hasAllThatItShows() && !(kept_->hidesDetails && kept_->serverGroups);
    // The viewer's page then came from a reading of its own, and until a look without that
    // selection succeeds, the model can't tell what is there.
    if (shows && !choosesAmongKept) hasViewerSelected_ = true;
    // While the database is away, a viewer may ask for records that were not kept, and no page is
    // the right answer. If it asks for the very selection that was kept, judge decides.
    if (!shows && isAway_ && !(kept_ && kept_->selection == selection)) return followSelection();
    // The separator marks the end of a page in the texts that are compared, so the viewer's one
    // page has to match the whole first page and not merely its first words.
    judge(shows ? "" : "no page", shows ? wordsOfStream(bytes) + " / " : "", false);
  }
  void refresh() {
    if (design_.selection >= kSelectionsWithoutParameter) return;  // It would ask for the value.
    tell("refresh");
    client::PageSource source(shown_.report.get());
    const std::string failure = failureOf([&] { source.Refresh(); });
    followSelection();
    tell("= " + failure);
    // A refresh must succeed exactly when the database is there. Equal values mean that it failed
    // with it or succeeded without it.
    if (failure.empty() == isAway_) return fail("refresh: " + failure);
    // After success the model starts over as for a report that no file has filled. After a failure
    // nothing is changed, so the kept records are still owed.
    if (failure.empty()) {
      // A program's selection comes back after a viewer's, and would ask for the value that has gone.
      if (shown_.report.ParameterFields().Count()) giveLeast(shown_.report, design_.least);
      isOpened_ = false;
      kept_.reset();  // The subreport has yet to be read.
      hasBegun_ = true;
    }
  }
  void readAll() {
    tell("read");
    const std::string failure = failureOf([&] { shown_.report.ReadRecords(); });
    judge(failure, "", false);
    // The report's own records are those of the present design now, but those of the subreport may
    // still be of the former one. Neither design can be called complete, except where both are the
    // same.
    if (failure.empty() && kept_ != design_ && !isOpened_) kept_.reset();  // as above
  }
  // It stays open beside all that follows.
  void openWindow() {
    tell(window_ ? "close the window" : "open a window");
    // The same step opens and closes it. While it is open, it holds the report in use during
    // whatever steps follow. Only a failure of its first page is judged, not the words on that
    // page.
    if (window_) return window_.reset();
    window_.emplace(shown_.report.get());
    judge(failureOf([&] { window_->GetPage({}, 1); }), "", false);
  }
  void lookWithFault() {
    tell("look with a faulty formula");
    // The look must fail, with or without the database. The model isn't changed, so later steps
    // find out if the failure has cost any records.
    if (shown_.showsPageWithFault()) return fail("shows a faulty formula");
    followSelection();
  }
  // By a column that the records may lack.
  void search() {
    tell("search");
    PrintExportJob* job = nullptr;
    must(documentOf(shown_.report.get()).GetPrintExportJob(job));
    uint32_t page = 1;
    const bool finds = job->SearchByFormula({}, "", "{goods.box} = 1", page, vrForward, kCaller) == S_OK;
    tell(finds ? "= found" : "= not found");
    followSelection();
    // If nothing was found, or no database could have been read, the kept records are still owed.
    if (!finds || isAway_) return;
    kept_.reset();  // For that column others have been read.
    hasBegun_ = true;
  }
  void exportValues() {
    tell("export");
    judge(failureOf([&] { exportTo(shown_.report, vrEFTCommaSeparatedValues, folder_ / "values.csv"); }), "",
          false);
  }
  // Stops the printing from within the event before a page is formatted. Whether that look fails
  // isn't judged. What counts is that a broken reading leaves the former records usable for later
  // steps.
  void cancel() {
    tell("cancel after a page");
    // The handler is connected for as long as this object lives, so it must outlast the look and
    // be gone before the next step.
    const auto heard = shown_.report.onBeforeFormatPage([&](int32_t) { shown_.report.CancelPrinting(); });
    static_cast<void>(failureOf([&] { shown_.pages(chance_.oneIn(2) ? 1 : SIZE_MAX); }));
    followSelection();
    // Without the database, no other reading can have begun.
    hasBegun_ |= !isAway_;
    if (kept_ != design_ || hasViewerSelected_) noteWhetherAllCame();
  }
  void saveAndOpen() {
    // Drawn in a statement of its own, which settles the order of the two draws. As arguments of
    // one call they could be made in either order, and a seed would not mean the same everywhere.
    const bool withTotals = chance_.oneIn(2);
    save(withTotals, !chance_.oneIn(3));
  }
  // Saves with data and, if asked, goes on with the file instead of the report. The lines after
  // the save work out which records the file or the report can still owe, and each of them may
  // only make the model demand less, except where the save itself has read everything.
  void save(bool withTotals, bool opens, VRReportFileFormat format = vr80FileFormat) {
    tell(std::string(format == vr70FileFormat ? "copy in the older format" : "save") +
         (withTotals ? " with totals" : " without totals"));
    // Writing over the last file matters because the report may have been opened from it.
    // Otherwise each save gets the next number, such as 3.rpt after two files.
    const bool savesAgain = seed_ >= kFirstWithAnyParts && files_ && chance_.oneIn(2);
    if (!savesAgain) ++files_;
    const std::string path = folder_ / (std::to_string(files_) + ".rpt");
    documentOf(shown_.report.get()).SetSaveDataWithReport(true);
    documentOf(shown_.report.get()).SetSecondSavedDataFlag(withTotals);
    if (format == vr80FileFormat) {
      shown_.report.Save(path);
    } else {
      const std::string refusal = failureOf([&] { shown_.report.SaveAs(path, format); });
      tell("= " + refusal);
      // The design has something that the older format can't express. That has no bearing on the
      // records, so the model stays as it is.
      if (refusal.ends_with("cannot be saved to Vantrel Reports 7.0 format.")) return;
      // It cannot hold records that the report does not show as it is now.
      if (isAway_ && kept_ != design_ && refusal.find(" cannot be saved. ") != refusal.npos) return;
      if (!refusal.empty()) return fail("is not saved: " + refusal);
    }
    // Worked out before kept_ is changed below: if anything has been read, the report that is
    // opened later starts with records from its file.
    const bool hasRead = kept_ || hasBegun_ || isOpened_;
    if (!isAway_ && !isOpened_ && hasRead) kept_ = design_;  // It reads all of what was shown.
    if (isOpened_ && kept_ != design_) kept_.reset();        // The file has some of them, or others.
    if (isAway_ && hasBegun_) kept_.reset();  // A query that is open may go on without its table.
    // The losses below concern just the file. The report in memory goes on with all that it had.
    if (!opens) return;
    if (format == vr70FileFormat && kept_ != design_) kept_.reset();  // It has only what the report shows.
    if (kept_ && kept_->linksRoom != design_.linksRoom)
      kept_.reset();  // Records for other links stay behind.
    if (kept_ && kept_->showsHighest && !design_.showsHighest) kept_.reset();  // The file lacks that total.
    // Nor can it hold groups of a server that are more than those of the report.
    if (kept_ && kept_->hidesDetails && kept_->serverGroups && kept_->groups.size() > design_.groups.size())
      kept_.reset();
    if (kept_) kept_->convertsMemos = design_.convertsMemos;  // The file does not tell how they were read.
    tell("open");
    // The window refers to the report, so it goes first. Then the report is let go of before the
    // path is opened, because an opened report holds its file.
    window_.reset();
    shown_.report = {};
    shown_ = StockReport(application_.OpenReport(path));
    if (shown_.report.ParameterFields().Count()) giveLeast(shown_.report, design_.least);  // Files keep none.
    // hasProgramSelected_ is left as it was: a selection that a program has made must be in the
    // file too, and followSelection goes on insisting on it.
    isOpened_ = hasRead;
    hasViewerSelected_ = false;
  }
  void moveDatabase() {
    isAway_ = !isAway_;
    tell(isAway_ ? "the database goes" : "the database comes back");
    // The database goes in one of two ways: its tables are away, or, for half of the Sqlite series
    // from 700'000 on, the whole file is. On Postgres it is the tables in any case.
    if (!losesFile_ || !stock_.isSqlite()) return stock_.setAway(isAway_);
    const std::string file = stock_.server(), elsewhere = file + ".away";
    // One call serves both directions. The name has to come back exactly as it was, since the
    // report knows the database by it.
    std::filesystem::rename(isAway_ ? file : elsewhere, isAway_ ? elsewhere : file);
  }
  void step() {
    // Numbers are only added at the end, so each one means the same step for every seed that can
    // draw it. 12 to 15 change the design: 4 of 16 steps for the first seeds, 4 of 28 once all
    // kinds are there.
    switch (chance_.below(since({{0, 16},
                                 {kFirstWithOpenedGroups, 19},
                                 {kFirstWithAnyParts, 22},
                                 {kFirstWithLostFiles, 24},
                                 {kFirstWithFaults, 28}}))) {
      case 24:
      case 25: return lookWithFault();
      case 26:
      case 27: return search();
      case 22:
      case 23: return openSubreport();
      case 21: return openWindow();
      case 19: return exportValues();
      case 20: return save(chance_.oneIn(2), chance_.oneIn(2), vr70FileFormat);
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

  // Declared in the order in which they need each other: chance_ before the members that draw from
  // it, and the database before the report that reads it. They are destroyed the other way round,
  // so the window closes before its report, and the report goes before its database and files.
  const Application& application_;
  const uint32_t seed_;
  Chance chance_;
  const bool tells_;
  // A folder in memory, which keeps many series with many saves quick.
  const TestFolder folder_{"/dev/shm"};
  const StockDatabase stock_{isOnServer(seed_) ? BackEnd::Postgres : BackEnd::Sqlite};
  StockDesign design_;
  const bool losesFile_ = seed_ >= kFirstWithLostFiles && chance_.oneIn(2);  // else its tables
  StockReport shown_;
  // Empty while no window is open.
  std::optional<client::PageSource> window_;
  // Empty means that nothing is owed: a look may then fail while the database is away.
  std::optional<StockDesign> kept_;  // that for which all records were read last
  bool isAway_ = false;
  bool isOpened_ = false;  // The records came with its file, and another selection only chooses among them.
  bool hasBegun_ = false;  // another reading
  bool hasViewerSelected_ = false;   // The next look has no selection again.
  bool hasProgramSelected_ = false;  // since the last viewer
  int files_ = 0;
};

// The words of the first page that a viewer with a selection of its own sees.
std::string pageSelecting(const StockReport& shown, const std::string& selection) {
  PrintExportJob* job = nullptr;
  must(documentOf(shown.report.get()).GetPrintExportJob(job));
  Variant bytes;
  return job->RenderEPF({}, selection, 1, &bytes, kCaller) == S_OK ? wordsOfStream(bytes) : "failed";
}

// With hidden details.
void formRoomsOnServer(const Report& rooms, const std::vector<const char*>& groups) {
  // Each group is put behind those that are there, since its place is the number of groups so far.
  // {"size", "room"} thus gives size outside and room within.
  for (const char* group : groups)
    rooms.AddGroup(int16_t(rooms.GroupNameFields().Count()),
                   rooms.Database().Tables()[1].Fields().GetItemByName(group), vrGCAnyValue,
                   vrAscendingOrder);
  // The server is left to form the groups only together with hidden details, as formsGroups in
  // Series has it. The sum in the footer is a total that has to come from the server as well.
  rooms.Areas()["D"].setHideForDrillDown(true);
  rooms.setPerformGroupingOnServer(true);
  rooms.Sections()["GF1"].AddSummaryFieldObject("{rooms.room}", vrSTSum, 6000, 0);
}

// Reports over the stock, and the file of one.
struct KeptStock {
  // Uses the same path each time, so a second call writes over the file of the first one. The
  // report passed in stays as it was and can be changed and looked at afterwards.
  StockReport savedAndOpened(const StockReport& shown) const {
    shown.report.Save(folder / "kept.rpt");
    return StockReport(application.OpenReport(folder / "kept.rpt"));
  }

  // The fixture is made anew for each test case, so no file or missing table is left from the one
  // before. The reports are locals of the tests and thus go before these members.
  const Application application = Application::create();
  const StockDatabase stock;
  const TestFolder folder;
};

}  // namespace

TEST_CASE("What was read is given up only when its successor is complete") {
  const Application application = Application::create();
  // Between them, the seeds lie on both sides of the thresholds in Series, from below 100'000 to
  // beyond 1'400'000. Those around 1'011'000 run on Postgres, and 8300370, being even, on Sqlite
  // with all kinds of steps.
  forEachSeed(
      {1,      32,     1047,    2044,    3017,    3067,    3083,    4006,    6125,    7037,   7231,   7278,
       9182,   23395,  200262,  500087,  500699,  501008,  600086,  610999,  710171,  711727, 711873, 840026,
       900000, 900302, 1011001, 1011031, 1011045, 1100004, 1103005, 1250071, 1400038, 8300370},
      [&](uint32_t seed) {
        Series series(application, seed, areSeedsAsked());
        // At most 14 steps, and then the look at what was kept.
        series.run(14);
        CHECK(series.problem == "");
        DialogScript::failures();  // The driver's own messages.
      });
}

TEST_CASE_FIXTURE(KeptStock,
                  "A report keeps its records after a program has discarded those of a subreport") {
  const StockReport shown(application, stock.server());
  const std::string pages = shown.pages();
  for (const bool printsAgain : {false, true}) {
    CAPTURE(printsAgain);
    subreportNamed(shown.report, "Rooms").DiscardSavedData();
    // Without this look, the save below has to see to the subreport's records itself. With it,
    // they have been read again before.
    if (printsAgain) CHECK(shown.pages() == pages);
    shown.report.Save(folder / "kept.rpt");
    stock.setAway(true);
    CHECK(StockReport(application.OpenReport(folder / "kept.rpt")).pages() == pages);
    stock.setAway(false);
  }
}

TEST_CASE_FIXTURE(
    KeptStock,
    "A file has the records of before an option for reading was turned, also if groups came or went since") {
  const StockDesign plain, boxes{.groups = {"box", "shelf"}};
  for (const auto& [before, now] : {std::pair{plain, boxes}, {boxes, plain}})
    for (const bool looksMeanwhile : {false, true}) {
      CAPTURE(looksMeanwhile);
      const StockReport shown(application, stock.server(), before);
      const std::string pages = shown.pages();
      stock.setAway(true);
      if (looksMeanwhile) {
        StockDesign fewerRooms = before;
        fewerRooms.rooms = 1;
        shown.Change(before, fewerRooms);
        CHECK(shown.pages() != pages);
        shown.Change(fewerRooms, now);
        // From boxes to plain, the new design has fewer groups and finds all its columns in the
        // records. From plain to boxes, the records lack the box, so the look must fail.
        CHECK(failureOf([&] { shown.pages(); }).empty() == (now.groups.size() < before.groups.size()));
      }
      StockDesign changed = now;
      changed.convertsMemos = true;
      // The first argument has to be what the report has at this moment, and that depends on
      // whether the look in between has already brought it to now.
      shown.Change(looksMeanwhile ? now : before, changed);
      const StockReport opened = savedAndOpened(shown);
      // Only the groups are turned back, as both designs have the memo option off. The opened
      // report keeps it on and must show its records all the same, since a file doesn't tell how
      // they were read.
      opened.Change(now, before);
      CHECK(opened.pages() == pages);
      // In the report itself the option is turned back too, for it knows how its records were
      // read.
      shown.Change(changed, before);
      CHECK(shown.pages() == pages);
      stock.setAway(false);
    }
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock,
    "A file that has the records of before another option shows those that its selection selects") {
  const StockDesign few{.selection = 1};
  StockDesign fewer{.selection = 5};
  std::string pages[2];
  for (const bool convertsMemos : {false, true}) {
    const StockReport shown(application, stock.server(), few);
    shown.pages();
    stock.setAway(true);
    fewer.convertsMemos = convertsMemos;
    shown.Change(few, fewer);
    shown.report.Save(folder / "kept.rpt");
    pages[convertsMemos] = StockReport(application.OpenReport(folder / "kept.rpt")).pages();
    stock.setAway(false);
  }
  // The run without the option is the measure for the one with it. The option may not make the
  // file show records that the later selection leaves out.
  CHECK(pages[0] == pages[1]);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock,
    "After another option, a file shows no groups that its server has formed for another selection") {
  for (const auto& [read, now] : {std::pair{1u, 2u}, {2u, 1u}}) {
    CAPTURE(read);
    const StockDesign before{.selection = read, .hidesDetails = true, .serverGroups = true};
    StockDesign other = before;
    other.selection = now;
    other.convertsMemos = true;
    const StockReport shown(application, stock.server(), before);
    shown.pages();
    stock.setAway(true);
    shown.Change(before, other);
    shown.report.Save(folder / "kept.rpt");
    // The database returns before the file is opened. The groups formed for the former selection
    // don't serve the new one, so the right pages can only come from a new reading.
    stock.setAway(false);
    CHECK(StockReport(application.OpenReport(folder / "kept.rpt")).pages() ==
          StockReport(application, stock.server(), other).pages());
  }
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock,
    "Groups of a server outlast any saves without it after another option, also if groups got names since") {
  const StockDesign before{.hidesDetails = true, .serverGroups = true};
  StockDesign now = before;
  now.convertsMemos = true;
  now.named = 2;
  const StockReport shown(application, stock.server(), before);
  const std::string pages = shown.pages();
  stock.setAway(true);
  shown.Change(before, now);
  // This opened report is dropped at once. The point is that the first save must leave the groups
  // intact for the second.
  savedAndOpened(shown);
  const StockReport opened = savedAndOpened(shown);
  // Only the names are taken back below. The memo option stays on in the opened report, which must
  // still show the groups.
  StockDesign unnamed = now;
  unnamed.named = 0;
  opened.Change(now, unnamed);
  CHECK(opened.pages() == pages);
  shown.Change(now, before);
  CHECK(shown.pages() == pages);
  stock.setAway(false);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(KeptStock,
                  "A report that has lost a group since its server formed them is saved with its data") {
  const StockDesign two{.hidesDetails = true, .serverGroups = true, .groups = {"shelf", "box"}};
  StockDesign one = two;
  one.groups = {"shelf"};
  for (const VRReportFileFormat format : {vr70FileFormat, vr80FileFormat}) {
    CAPTURE(format);
    const StockReport shown(application, stock.server(), two);
    shown.pages();
    shown.Change(two, one);
    shown.report.SaveAs(folder / "kept.rpt", format);
    // Taken after the save, so the look can't have helped it. The file was written while the
    // report had groups by shelf and box in memory but showed only those by shelf.
    const std::string pages = shown.pages();
    stock.setAway(true);
    CHECK(StockReport(application.OpenReport(folder / "kept.rpt")).pages() == pages);
    stock.setAway(false);
  }
}

TEST_CASE_FIXTURE(
    KeptStock,
    "A file tells for which selection a server has formed its groups, also if another group came since") {
  for (const auto& [read, now] : {std::pair{0u, 1u}, {1u, 2u}, {1u, 0u}}) {
    CAPTURE(read);
    CAPTURE(now);
    const StockDesign before{.selection = read, .hidesDetails = true, .serverGroups = true};
    const StockReport shown(application, stock.server(), before);
    const std::string pages = shown.pages();
    stock.setAway(true);
    StockDesign other = before;
    other.selection = now;
    shown.Change(before, other);
    // Left out for selection 0, which would need groups that were not formed for selection 1.
    if (now) CHECK(shown.pages() != pages);  // It chooses among the groups.
    StockDesign grouped = other;
    // The server's groups don't have the kind, so the file is saved with a design that they can't
    // serve. They must be in it nonetheless, with the selection for which they were formed.
    grouped.groups = {"kind", "shelf"};
    shown.Change(other, grouped);
    const StockReport opened = savedAndOpened(shown);
    opened.Change(grouped, other);
    // With selection 0, the groups of selection 1 would look like a complete answer although
    // others are missing. An error is right here, and wrong pages are not.
    if (!now) CHECK_THROWS(opened.pages());  // They are not all groups.
    opened.Change(other, before);
    CHECK(opened.pages() == pages);
    stock.setAway(false);
  }
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock,
    "A file has the totals of a server's groups, also if a look has failed and another total came since") {
  const StockDesign few{.selection = 1, .hidesDetails = true, .serverGroups = true};
  StockDesign all = few;
  all.selection = 0;
  StockDesign highest = all;
  highest.showsHighest = true;
  const StockReport shown(application, stock.server(), few);
  const std::string pages = shown.pages();
  stock.setAway(true);
  shown.Change(few, all);
  // The groups were formed for selection 1 alone. This failed look, and the total that is added
  // next, must both leave them in place for the save.
  CHECK_THROWS(shown.pages());
  shown.Change(all, highest);
  const StockReport opened = savedAndOpened(shown);
  opened.Change(highest, few);
  CHECK(opened.pages() == pages);
  stock.setAway(false);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock,
    "A report is saved with its records also if a server's groups in a subreport have one too many") {
  const StockReport shown(application, stock.server());
  const Report rooms = subreportNamed(shown.report, "Rooms");
  formRoomsOnServer(rooms, {"size", "room"});
  const std::string first = shown.pages(1);
  // The first page alone may not have reached the subreport. This look reads its groups as well,
  // before the database goes.
  shown.pages();
  stock.setAway(true);
  // Takes away the inner group, by room, so that the groups that were read are one level deeper
  // than those of the design.
  rooms.DeleteGroup(2);
  CHECK(savedAndOpened(shown).pages(1) == first);
  stock.setAway(false);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(KeptStock,
                  "A report over a server's groups is saved with its data while a formula has a fault") {
  for (const bool isInSubreport : {false, true}) {
    CAPTURE(isInSubreport);
    const bool groups = !isInSubreport;
    const StockReport shown(application, stock.server(), {.hidesDetails = groups, .serverGroups = groups});
    if (isInSubreport) formRoomsOnServer(subreportNamed(shown.report, "Rooms"), {"size"});
    const std::string pages = shown.pages();
    const auto faultyIn = [&](const StockReport& whole) {
      return isInSubreport ? subreportNamed(whole.report, "Rooms") : whole.report;
    };
    const Report edited = faultyIn(shown);
    // The formula begins with a valid text, so the field can be placed in the header. It gets its
    // fault afterwards, when the records have been read.
    const client::FormulaFieldDefinition formula = edited.FormulaFields().Add("Faulty", "1");
    edited.Sections()["GH1"].AddFieldObject("{@Faulty}", 9500, 0).setName("Faulty");
    formula.setText("1 *");
    const StockReport opened = savedAndOpened(shown);
    stock.setAway(true);
    // The fault goes together with the field that shows it. The groups from the file must then be
    // enough for all pages, in the report or in its subreport.
    faultyIn(opened).Sections()["GH1"].DeleteObject("Faulty");
    CHECK(opened.pages() == pages);
    stock.setAway(false);
  }
}

TEST_CASE_FIXTURE(
    KeptStock, "With a faulty formula, no file has a server's totals of an SQL expression that has changed") {
  const StockReport shown(application, stock.server(), {.hidesDetails = true, .serverGroups = true});
  const client::SQLExpressionFieldDefinition times =
      shown.report.SQLExpressionFields().Add("Times", "\"goods\".\"shelf\" * 2");
  shown.report.Sections()["GF1"].AddSummaryFieldObject("{%Times}", vrSTSum, 9000, 0);
  shown.pages();
  // The totals in memory are those of the doubled shelf: a record on shelf 3 counted 6 and must
  // count 15 from now on.
  times.setText("\"goods\".\"shelf\" * 5");
  const client::FormulaFieldDefinition formula = shown.report.FormulaFields().Add("Faulty", "1");
  shown.report.Sections()["RH"].AddFieldObject("{@Faulty}", 0, 0).setName("Faulty");
  formula.setText("1 *");
  const StockReport opened = savedAndOpened(shown);
  // The database is there all the time, so both reports can read the new totals once the fault is
  // gone. If the file had the old ones, the opened report would show those instead.
  for (const StockReport* report : {&shown, &opened}) report->report.Sections()["RH"].DeleteObject("Faulty");
  CHECK(opened.pages() == shown.pages());
}

TEST_CASE_FIXTURE(KeptStock,
                  "A file has what a subreport has read by itself since the report's data were discarded") {
  const StockReport shown(application, stock.server());
  // The subreport is run as a report of its own. What it reads that way must survive when the data
  // of the report around it are discarded.
  const StockReport rooms(subreportNamed(shown.report, "Rooms"));
  giveLeast(rooms.report, 0);
  rooms.report.setRecordSelectionFormula("{rooms.size} > {?Least} + 20");
  const std::string pages = rooms.pages();
  shown.report.DiscardSavedData();
  CHECK(rooms.pages() == pages);
  shown.report.Save(folder / "kept.rpt");
  stock.setAway(true);
  const Report opened = application.OpenReport(folder / "kept.rpt");
  CHECK(StockReport(subreportNamed(opened, "Rooms")).pages() == pages);  // With the value that it had.
}

TEST_CASE("A subreport that runs by itself has the value that a program gave it and let go of it") {
  const Application application = Application::create();
  const StockDatabase stock;
  const StockReport shown(application, stock.server());
  // All handles to the subreport and its parameter end with each call, so a value can last only if
  // the report itself keeps it.
  const auto give = [&](int value) {
    const Report rooms = subreportNamed(shown.report, "Rooms");
    if (!rooms.ParameterFields().Count()) rooms.ParameterFields().Add("Most", vrNumberField);
    rooms.setRecordSelectionFormula("{rooms.room} = {?Most}");
    // With several values allowed, the second call adds to the first: 2, and then 2 and 4. The
    // formula selects the rooms that are equal to any of them.
    rooms.ParameterFields()[1].setEnableMultipleValues(true);
    rooms.ParameterFields()[1].AddCurrentValue(value);
  };
  const auto pages = [&] {
    return StockReport(subreportNamed(shown.report, "Rooms")).pages();
  };
  give(2);
  CHECK(pages() == "2 / ");
  give(4);
  CHECK(pages() == "2 4 / ");
  CHECK(shown.pages().ends_with(" 2 4 / "));
  CHECK(pages() == "2 4 / ");
}

TEST_CASE(
    "After a refresh that failed, a group is opened, and the report still has its subreport's records") {
  const Application application = Application::create();
  const StockDatabase stock;
  const StockReport shown(application, stock.server());
  const std::string pages = shown.pages();
  stock.setAway(true);
  CHECK_THROWS(client::PageSource(shown.report.get()).Refresh());
  // Opening a group right after the failed refresh must not make the report take that attempt for
  // a new reading and give up the subreport's records.
  CHECK(shown.pagesOfGroup(1) != "");
  CHECK(shown.pages() == pages);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock,
    "A file has the records for a parameter's value that the report uses only since its last run") {
  for (const bool isInSelection : {true, false}) {
    CAPTURE(isInSelection);
    const StockReport shown(application, stock.server());
    // Nothing uses the parameter yet, so the first run is made without regard to its value.
    giveLeast(shown.report, 1);
    shown.pages();
    if (isInSelection) {
      shown.report.setRecordSelectionFormula("{goods.id} > {?Least}");
    } else {
      shown.report.FormulaFields().Add("Above", "{goods.id} - {?Least}");
      shown.report.Sections()["D"].AddFieldObject("{@Above}", 8000, 0);
    }
    // Saved before the next look, so the save itself has to find out that the records now depend
    // on the value.
    shown.report.Save(folder / "kept.rpt");
    const std::string pages = shown.pages();
    stock.setAway(true);
    const StockReport opened(application.OpenReport(folder / "kept.rpt"));
    giveLeast(opened.report, 1);
    CHECK(opened.pages() == pages);
    stock.setAway(false);
  }
}

TEST_CASE_FIXTURE(KeptStock,
                  "A report that has its former parameter value again is saved with the records of that") {
  const std::string path = folder / "kept.rpt";
  std::string pages;
  {
    const StockReport shown(application, stock.server());
    giveLeast(shown.report, 1);
    shown.report.setRecordSelectionFormula("{goods.id} > {?Least}");
    pages = shown.pages();
    shown.report.Save(path);
  }
  {
    const StockReport opened(application.OpenReport(path));
    giveLeast(opened.report, 2);
    // Now the records for two values are about: those from the file for 1 and those just read for
    // 2. The save that follows must write the ones for the value that is set then.
    opened.pages();  // It reads the database.
    giveLeast(opened.report, 1);
    opened.report.Save(path);
  }
  stock.setAway(true);
  const StockReport again(application.OpenReport(path));
  giveLeast(again.report, 1);
  CHECK(again.pages() == pages);
}

TEST_CASE_FIXTURE(
    KeptStock,
    "A report that is opened for another value of its parameter is saved with the new records only") {
  const std::string path = folder / "kept.rpt";
  const auto sourcesOf = [](const Report& report) {
    return documentOf(report.get()).GetDataSourceManager()->GetDataSourceCount();
  };
  const auto openFor = [&](uint32_t least) {
    StockReport opened(application.OpenReport(path));
    // A file with one data source more for each save would show that former records had been
    // carried along.
    CHECK(sourcesOf(opened.report) == 1);
    giveLeast(opened.report, least);
    return opened;
  };
  {
    const StockReport shown(application, stock.server(), {.selection = 6, .hasRoomOfShelf = true});
    shown.pages();
    shown.report.Save(path);
  }
  // Each turn asks for another value than the file was saved with: from 0 to 1, then to 2, and
  // back to 0. So no turn can do without the database.
  for (const uint32_t least : {1, 2, 0}) {
    CAPTURE(least);
    const StockReport opened = openFor(least);
    stock.setAway(true);
    CHECK_THROWS(opened.pages());
    CHECK(sourcesOf(opened.report) > 0);  // The former ones stay until there are others.
    stock.setAway(false);
    opened.pages();
    opened.report.Save(path);
  }
  const StockReport last = openFor(0);
  stock.setAway(true);
  CHECK(last.pages() != "");
  stock.setAway(false);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE("A running total goes by a parameter's latest value, also if only its condition uses that") {
  const Application application = Application::create();
  const StockDatabase stock;
  const StockReport shown(application, stock.server());
  // Leaves the records of two runs behind, with 0 as the latest value. Nothing but the condition
  // of the running total below uses the parameter, so the total has to find the right value by
  // itself.
  for (const int least : {1, 0}) {
    giveLeast(shown.report, least);
    shown.pages();
  }
  const client::RunningTotalFieldDefinition above = shown.report.RunningTotalFields().Add("Above");
  above.SetSummarizedField("{goods.id}");
  above.setSummaryType(vrSTCount);
  above.setEvaluateConditionFormula("{goods.id} > {?Least}");
  shown.report.Sections()["D"].AddFieldObject("{#Above}", 8000, 0);
  const std::string pages = shown.pages();
  // With all data discarded and the value given again, the second look is the measure for the
  // first.
  shown.report.DiscardSavedData();
  giveLeast(shown.report, 0);
  CHECK(pages == shown.pages());
}

TEST_CASE_FIXTURE(KeptStock,
                  "Without its database, an opened report keeps the groups that its server has formed") {
  // They lack the price.
  const StockDesign design{.selection = 5, .hidesDetails = true, .serverGroups = true};
  const StockReport shown(application, stock.server(), design);
  const std::string pages = shown.pages();
  shown.pagesOfGroup(1);  // Its records go into the file too.
  shown.report.Save(folder / "kept.rpt");
  stock.setAway(true);
  for (const bool refreshes : {false, true}) {
    CAPTURE(refreshes);
    const StockReport opened(application.OpenReport(folder / "kept.rpt"));
    StockDesign withAlert = design;
    withAlert.alerts = true;
    if (refreshes) {
      CHECK_THROWS(client::PageSource(opened.report.get()).Refresh());
    } else {
      opened.Change(design, withAlert);
      // Back to the first design without a look between. The alert would need what the groups
      // lack, but merely having had it must not cost them.
      opened.Change(withAlert, design);
    }
    CHECK(opened.pages() == pages);
  }
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock,
    "A file has the groups that a server has formed, also where the report has got named groups since") {
  const StockDesign before{.hidesDetails = true, .serverGroups = true};
  StockDesign now = before;
  now.named = 2;
  now.selection = 1;
  const StockReport shown(application, stock.server(), before);
  const std::string pages = shown.pages();
  stock.setAway(true);
  shown.Change(before, now);
  // The file is saved with names and a selection that the groups were not formed for. They still
  // have to be in it for the way back.
  const StockReport opened = savedAndOpened(shown);
  opened.Change(now, before);
  CHECK(opened.pages() == pages);
}

TEST_CASE_FIXTURE(
    KeptStock,
    "Without its database, an opened report keeps groups of a server that show a value of \"Others\"") {
  const StockReport shown(
      application, stock.server(),
      {.hidesDetails = true, .serverGroups = true, .groups = {"shelf", "box"}, .largestOnly = true});
  const client::Section header = shown.report.Sections()["GH1"];
  // Removed before anything is read, so that the records are read without this field. It is added
  // again once the database is gone.
  header.DeleteObject(header.ReportObjects()[1]);
  shown.pages();
  stock.setAway(true);
  header.AddFieldObject("{goods.shelf}", 0, 0);  // Older versions had it from the server.
  const StockReport opened = savedAndOpened(shown);
  // Only success is asked for. There are no earlier pages to compare with, since the field was not
  // in the header then.
  CHECK(failureOf([&] { opened.pages(); }) == "");
  stock.setAway(false);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE("A running total that an opened report gets counts \"Others\" as in all records") {
  const Application application = Application::create();
  const StockDatabase stock;
  stock.execute("DELETE FROM goods WHERE shelf = 1 AND box = 0");
  const TestFolder folder;
  const StockReport shown(
      application, stock.server(),
      {.hidesDetails = true, .serverGroups = true, .groups = {"shelf", "box"}, .largestOnly = true});
  const client::Section header = shown.report.Sections()["GH1"];
  header.DeleteObject(header.ReportObjects()[1]);
  for (const char* area : {"GH2", "GF2"}) shown.report.Areas()[area].setHideForDrillDown(true);
  shown.pages();
  shown.report.Save(folder / "kept.rpt");
  for (const bool looksFirst : {false, true}) {
    CAPTURE(looksFirst);
    const StockReport opened(application.OpenReport(folder / "kept.rpt"));
    if (looksFirst) opened.pages();
    const client::RunningTotalFieldDefinition total = opened.report.RunningTotalFields().Add("Shelves");
    total.SetSummarizedField("{goods.shelf}");
    // Counts once for each group of the first level, so the group of "Others" matters: many
    // shelves stand behind it, and the groups in the file have to yield the same count as all
    // records.
    total.setEvaluateGroupNumber(1);
    opened.report.Sections()["GF1"].AddFieldObject("{#Shelves}", 8000, 0);
    const std::string pages = opened.pages();
    // Makes the same report read everything from the database, which is the measure for what it
    // showed from the file.
    opened.report.DiscardSavedData();
    CHECK(pages == opened.pages());
  }
}

TEST_CASE_FIXTURE(KeptStock,
                  "Without its database, an opened report shows the details of a group more than once") {
  const StockReport shown(application, stock.server(), {.hidesDetails = true, .serverGroups = true});
  const std::string pages = shown.pages(), group = shown.pagesOfGroup(0);
  CHECK(shown.pages() == pages);  // The file has the group's records all the same.
  shown.report.Save(folder / "kept.rpt");
  stock.setAway(true);
  const StockReport opened(application.OpenReport(folder / "kept.rpt"));
  // Twice, because neither opening the group nor showing the whole report afterwards may use up
  // the group's records.
  for (int time = 0; time < 2; ++time) {
    CAPTURE(time);
    CHECK(opened.pagesOfGroup(0) == group);
    CHECK(opened.pages() == pages);
    CHECK_THROWS(opened.pagesOfGroup(1));  // Nobody has read that one.
  }
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE("Without its database, a report that shows one group keeps the subreports of the others") {
  const Application application = Application::create();
  const StockDatabase stock;
  const StockReport shown(application, stock.server(), {.hasRoomOfShelf = true, .linksRoom = true});
  const std::string pages = shown.pages();
  stock.setAway(true);
  // Turned and turned back, so the option ends as it was. Nothing is looked at in between, and the
  // records must still count as read with it.
  for (int turn = 0; turn < 2; ++turn) shown.report.setTranslateDosMemos(!shown.report.TranslateDosMemos());
  static_cast<void>(shown.pagesOfGroup(0));
  CHECK(shown.pages() == pages);
}

TEST_CASE_FIXTURE(
    KeptStock, "After another order of the groups, a file shows no group with the records of another one") {
  // The groups are named by their places: "3" is the third shelf, "3-1" the first box on it. In
  // another order the same place belongs to another group, which is how records could be mistaken.
  const struct {
    std::vector<std::string> groups;
    std::string opened;
  } cases[] = {{{"shelf"}, "3"}, {{"shelf", "box"}, "3"}, {{"shelf", "box"}, "3-1"}};
  for (const auto& [groups, group] : cases)
    for (const bool byTotals : {false, true}) {
      const StockDesign design{.hidesDetails = true, .serverGroups = true, .groups = groups};
      StockDesign reordered = design;
      (byTotals ? reordered.largestOnly : reordered.descends) = true;
      CAPTURE(reordered.text());
      CAPTURE(group);
      const StockReport shown(application, stock.server(), design);
      const std::string before = shown.pagesOfGroup(group);
      shown.Change(design, reordered);
      const StockReport opened = savedAndOpened(shown);
      const StockReport fresh(application, stock.server(), reordered);
      const std::string now = fresh.pagesOfGroup(group);
      // Makes sure that the new order does put another group in that place. If both were the same,
      // the two checks below would prove nothing.
      CHECK(now != before);
      CHECK(opened.pagesOfGroup(group) == now);
      CHECK(shown.pagesOfGroup(group) == now);
    }
}

TEST_CASE("A viewer's selection chooses among the records that are there, and costs none of them") {
  const Application application = Application::create();
  const StockDatabase stock;
  const StockReport shown(application, stock.server());
  const std::string pages = shown.pages();
  CHECK(pageSelecting(shown, "{goods.price} < 9") != "failed");
  stock.setAway(true);
  CHECK(pageSelecting(shown, "{goods.price} > 9") != "failed");
  CHECK(shown.pages() == pages);
}

TEST_CASE(
    "A selection without texts has its records in either letter case, also after a viewer's that fails") {
  const Application application = Application::create();
  const StockDatabase stock;
  const StockDesign few{.selection = 3};
  const StockReport shown(application, stock.server(), few);
  const std::string pages = shown.pages();
  stock.setAway(true);
  StockDesign now = few;
  now.countsCase = true;
  shown.Change(few, now);
  // Records of selection 3 are not all records, so another selection can't be served from them,
  // and the viewer gets no page. The program's selection must come back with its records.
  CHECK(pageSelecting(shown, "{goods.price} > 9") == "failed");
  CHECK(shown.pages() == pages);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE(
    "What a program selects after a viewer holds for all who select nothing, also while a refresh fails") {
  const Application application = Application::create();
  const StockDatabase stock;
  const StockReport shown(application, stock.server());
  const auto show = [&](const std::string& selection) {
    return pageSelecting(shown, selection);
  };
  const char *const few = "{goods.id} > 200", *const cheap = "{goods.price} < 9";
  const std::string ofFew = show(few);
  for (const std::string selection : {cheap, ""}) {
    CAPTURE(selection);
    // Selection 4 is the text of cheap, and 0 stands for none, so this is the fresh measure for
    // what the program selects in this turn.
    const std::string pages =
        StockReport(application, stock.server(), {.selection = selection.empty() ? 0u : 4u}).pages();
    // Each turn begins with the viewer's selection again, so that the program's comes after it.
    // The viewer's page must not be touched by what the program selected in the turn before.
    CHECK(show(few) == ofFew);
    shown.report.setRecordSelectionFormula(selection);
    stock.setAway(true);
    CHECK_THROWS(client::PageSource(shown.report.get()).Refresh());
    // The failed refresh must not bring back the viewer's selection or the one before it.
    CHECK(shown.report.RecordSelectionFormula() == selection);
    stock.setAway(false);
    CHECK(shown.pages() == pages);
    CHECK(shown.report.RecordSelectionFormula() == selection);
  }
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE("What a program selects holds for all who select nothing, also after a viewer's own selection") {
  const Application application = Application::create();
  const StockDatabase stock;
  const std::string cheap = "{goods.price} < 9", few = "{goods.id} > 200";
  const std::string pages = StockReport(application, stock.server(), {.selection = 4}).pages();
  const struct {
    std::vector<std::string> before;  // what the program selects before the viewer
    std::string viewer;
    // In all four cases the last word of the program is cheap, before or after the viewer. In the
    // third, few is set first and must be replaced, and in the fourth the viewer's few must give
    // way again.
    std::vector<std::string> after;
  } cases[] = {{{cheap}, cheap, {}}, {{}, cheap, {cheap}}, {{}, cheap, {few, cheap}}, {{cheap}, few, {}}};
  for (const auto& [before, viewer, after] : cases) {
    CAPTURE(viewer);
    CAPTURE(after.size());
    const StockReport shown(application, stock.server());
    PrintExportJob* job = nullptr;
    must(documentOf(shown.report.get()).GetPrintExportJob(job));
    for (const std::string& selection : before) shown.report.setRecordSelectionFormula(selection);
    Variant bytes;
    CHECK(job->RenderEPF({}, viewer, 1, &bytes, kCaller) == S_OK);
    for (const std::string& selection : after) shown.report.setRecordSelectionFormula(selection);
    CHECK(shown.pages() == pages);
    CHECK(shown.report.RecordSelectionFormula() == cheap);
  }
}

TEST_CASE_FIXTURE(
    KeptStock, "A file tells with which value its records were read, also where its selection does without") {
  const std::string path = folder / "kept.rpt";
  const StockDesign design{.selection = 6, .least = 1};
  const StockReport shown(application, stock.server(), design);
  const std::string pages = shown.pages();
  shown.report.Save(path);
  stock.setAway(true);
  StockDesign other = design;
  other.selection = 1;
  other.least = 2;
  const StockReport opened(application.OpenReport(path));
  // The report now has selection 1 and the value 2, though its records were read for 1. The save
  // must note the value of the reading, or the last step would take them for records of 2.
  opened.Change(design, other);
  opened.report.Save(path);
  const StockReport again(application.OpenReport(path));
  again.Change(other, design);
  CHECK(again.pages() == pages);
}

TEST_CASE_FIXTURE(
    KeptStock, "An opened report that has read its database finds all records of another selection there") {
  const StockDesign kept{.selection = 7, .least = 2}, wider{.selection = 6, .least = 2};
  const StockReport shown(application, stock.server(), kept);
  shown.pages();
  shown.report.Save(folder / "kept.rpt");
  const std::string pages = StockReport(application, stock.server(), wider).pages();
  for (const uint32_t selection : {kept.selection, wider.selection}) {  // while it reads for another value
    CAPTURE(selection);
    // With another value the report must read the database, first for the narrower selection and
    // then for the wider one. On the way back to least 2, the file's records for selection 7 must
    // not pass for all those of selection 6.
    const StockDesign between{.selection = selection, .least = 0};
    const StockReport opened(application.OpenReport(folder / "kept.rpt"));
    opened.Change(kept, between);
    opened.pages();
    opened.Change(between, wider);
    CHECK(opened.pages() == pages);
  }
}

TEST_CASE_FIXTURE(KeptStock,
                  "A file tells for which selection it has all records, also where its report selects more") {
  const std::string path = folder / "kept.rpt", more = kSelections[7],
                    fewer = more + " and {goods.shelf} > 5";
  for (const bool areGroups : {false, true}) {
    const StockDesign design{
        .selection = 7, .least = 1, .hidesDetails = areGroups, .serverGroups = areGroups};
    const StockReport selecting(application, stock.server(), design);
    const std::string pagesOfMore = selecting.pages();
    selecting.report.setRecordSelectionFormula(fewer);
    const std::string pagesOfFewer = selecting.pages();
    // Once with records that the report has read itself, and once with records that came from a
    // file, which has to pass on what it was told about them.
    for (const bool isOpened : {false, true}) {
      CAPTURE(areGroups);
      CAPTURE(isOpened);
      StockReport shown(application, stock.server(), design);
      shown.report.setRecordSelectionFormula(fewer);
      shown.pages();
      const auto reopen = [&] {
        shown.report.Save(path);
        shown.report = {};  // It holds the file.
        shown.report = application.OpenReport(path);
      };
      if (isOpened) reopen();
      stock.setAway(true);
      shown.report.setRecordSelectionFormula(more);
      reopen();
      // The report selects more than was read, but the database is away, so it shows what the file
      // has. The next save must still say that the records are those of fewer.
      CHECK(shown.pages() == pagesOfFewer);  // All that there is.
      reopen();
      stock.setAway(false);
      giveLeast(shown.report, 0);
      shown.pages();  // It reads the database.
      // Back to the value of the file's records while the database is there. The file is complete
      // only for fewer, so all the records for more must come from the database.
      giveLeast(shown.report, 1);
      CHECK(shown.pages() == pagesOfMore);

      const StockReport again(application.OpenReport(path));
      giveLeast(again.report, 0);
      again.pages();
      stock.setAway(true);
      giveLeast(again.report, 1);
      // For this selection the file is complete. It must be found again after a reading for
      // another value, although it was saved while the report selected more.
      again.report.setRecordSelectionFormula(fewer);
      CHECK(again.pages() == pagesOfFewer);
      stock.setAway(false);
    }
  }
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock, "Without its database, an opened report keeps its records whatever fails one after another") {
  const StockReport shown(application, stock.server(), {.selection = 4});
  const std::string pages = shown.pages();
  shown.report.Save(folder / "kept.rpt");
  stock.setAway(true);
  const StockReport opened(application.OpenReport(folder / "kept.rpt"));
  PrintExportJob* job = nullptr;
  must(documentOf(opened.report.get()).GetPrintExportJob(job));
  Variant none;
  uint32_t page = 1;
  // The records lack the box, so the viewer's page and the search that follows both need the
  // database and fail. They and the faulty formula come one after another on the same report, and
  // none may cost it anything.
  CHECK(job->RenderEPF({}, "{goods.box} = 1", 1, &none, kCaller) != S_OK);
  CHECK(job->SearchByFormula({}, "", "{goods.box} = 1", page, vrForward, kCaller) != S_OK);
  CHECK_FALSE(opened.showsPageWithFault());
  CHECK(opened.pages() == pages);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock, "Without its database, an opened report keeps its records while no more files can be opened") {
  // Pages with several parts that come from the file, so that the limit below can strike at
  // different moments.
  const StockReport shown(application, stock.server(), {.selection = 3, .rooms = 2, .serverGroups = true});
  const std::string pages = shown.pages();
  shown.report.Save(folder / "kept.rpt");
  stock.setAway(true);
  rlimit usual{};
  REQUIRE(getrlimit(RLIMIT_NOFILE, &usual) == 0);
  int failures = 0;
  for (rlim_t most = 0; most < 50; ++most) {
    CAPTURE(most);
    // Opened before the limit is set. So the failures arise while the pages are made, and each
    // turn has a new report that has lost nothing yet.
    const StockReport opened(application.OpenReport(folder / "kept.rpt"));
    // Only the lower limit is changed. The upper one stays, since a process without privileges
    // could not raise it again.
    const rlimit few{.rlim_cur = most, .rlim_max = usual.rlim_max};
    REQUIRE(setrlimit(RLIMIT_NOFILE, &few) == 0);
    const std::string failure = failureOf([&] { opened.pages(); });
    // Put back before any check, because all that follows may have to open files.
    setrlimit(RLIMIT_NOFILE, &usual);
    failures += !failure.empty();
    CHECK(opened.pages() == pages);
  }
  // At least one limit must have made a look fail. Otherwise the test would not have shown that
  // records survive a failure.
  CHECK(failures > 0);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(KeptStock, "A file of the older format has no records that its report leaves out") {
  const StockDesign cheap{.selection = 4};
  const std::string pages = StockReport(application, stock.server(), cheap).pages();
  for (const size_t seen : {size_t(1), SIZE_MAX}) {  // On the first page, the subreport has yet to be read.
    CAPTURE(seen);
    const StockReport shown(application, stock.server());
    shown.pages(seen);
    shown.Change({}, cheap);
    stock.setAway(true);
    shown.report.SaveAs(folder / "kept.rpt", vr70FileFormat);
    // With the database back, records that the file lacks can be read. A difference in the pages
    // then means that it has some that the report leaves out.
    stock.setAway(false);
    const StockReport opened(application.OpenReport(folder / "kept.rpt"));
    CHECK(opened.pages() == pages);
  }
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock,
    "A save in the older format that would lose the records fails, and leaves the file as it was") {
  const std::string path = folder / "kept.rpt";
  const StockReport made(application, stock.server());
  const std::string pages = made.pages();
  made.report.SaveAs(path, vr70FileFormat);
  const StockReport shown(application.OpenReport(path));
  stock.setAway(true);
  shown.Change({}, {.groups = {"shelf", "box"}});  // The records lack the box.
  CHECK_THROWS_WITH(shown.report.SaveAs(path, vr70FileFormat),
                    "kept.rpt cannot be saved. The table \"goods\" does not exist.");
  // The report was opened from this very path. A save that began to write before it failed would
  // destroy the only records that are left.
  CHECK(StockReport(application.OpenReport(path)).pages() == pages);
  shown.Change({.groups = {"shelf", "box"}}, {});
  CHECK(shown.pages() == pages);
  shown.report.SaveAs(path, vr70FileFormat);
  CHECK(StockReport(application.OpenReport(path)).pages() == pages);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock,
    "A save in the older format that would lose groups of a server fails, also after one was deleted") {
  const std::string path = folder / "kept.rpt";
  const StockDesign two{.hidesDetails = true, .serverGroups = true, .groups = {"shelf", "box"}};
  StockDesign one = two;
  one.groups = {"shelf"};
  const StockReport made(application, stock.server(), two);
  const std::string pages = made.pages();
  made.report.SaveAs(path, vr70FileFormat);
  const StockReport shown(application.OpenReport(path));
  stock.setAway(true);
  // One group fewer is shown, but the groups that were read have both levels. This format has only
  // what the report shows, and that can't be had without the database.
  shown.Change(two, one);
  CHECK_THROWS_WITH(shown.report.SaveAs(path, vr70FileFormat),
                    "kept.rpt cannot be saved. The table \"goods\" does not exist.");
  CHECK(StockReport(application.OpenReport(path)).pages() == pages);
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(KeptStock,
                  "Without its database, an opened report is saved after it has lost or changed a group") {
  const std::string path = folder / "kept.rpt";
  for (const bool areGroups : {true, false})
    for (const std::vector<std::string>& groups : {std::vector<std::string>{"shelf"}, {"shelf", "kind"}}) {
      CAPTURE(areGroups);
      CAPTURE(groups.size());
      const StockDesign before{
          .hidesDetails = areGroups, .serverGroups = areGroups, .groups = {"shelf", "box"}};
      StockDesign now = before;
      now.groups = groups;
      const StockReport made(application, stock.server(), before);
      made.pages();
      documentOf(made.report.get()).SetSecondSavedDataFlag(true);
      made.report.SaveAs(path, vr80FileFormat);
      const StockReport shown(application.OpenReport(path));
      stock.setAway(true);
      shown.Change(before, now);
      // The save must not fail, though the records may not serve the new groups. For {"shelf",
      // "kind"} they lack the kind.
      shown.report.Save(path);
      stock.setAway(false);
      // Compared with the database back, for the kind has to be read then. The groups that were
      // saved may not be taken for those of the new design.
      CHECK(shown.pages() == StockReport(application, stock.server(), now).pages());
    }
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE_FIXTURE(
    KeptStock,
    "Records that a selection by the date has found serve another selection only on the same day") {
  // The remainder of the number is compared with the day of the week, so each day takes other
  // goods. If today takes 10, with remainder 3, tomorrow takes 11, with remainder 4.
  const std::string path = folder / "kept.rpt",
                    // Two days have no record in common.
      selection = "{goods.id} mod 7 = DayOfWeek (CurrentDate) - 1 and {goods.id} > {?Least}";
  const auto select = [](const StockReport& shown, const std::string& text) {
    giveLeast(shown.report, 1);
    shown.report.setRecordSelectionFormula(text);
  };
  const auto pagesOf = [&](const std::string& text) {
    const StockReport fresh(application, stock.server());
    select(fresh, text);
    return fresh.pages();
  };
  const StockReport shown(application, stock.server());
  select(shown, selection);
  const std::string pages = shown.pages();
  shown.report.Save(path);
  // By way of another value, the report gets records from the database. On its return to 1, it
  // must decide whether those from the file still serve.
  const auto openAfterOtherValue = [&] {
    StockReport opened(application.OpenReport(path));
    giveLeast(opened.report, 0);
    opened.pages();  // It reads the database.
    giveLeast(opened.report, 1);
    return opened;
  };
  {
    const StockReport opened = openAfterOtherValue();
    // On the same day they do, and the missing database proves that nothing was read again.
    stock.setAway(true);
    CHECK(opened.pages() == pages);
    stock.setAway(false);
  }
  // From here to the end of the test case, the clock is a day ahead.
  const LaterDay tomorrow;
  // A file that is merely opened shows what it was saved with, whatever the day.
  CHECK(StockReport(application.OpenReport(path)).pages() == pages);
  // Here the selection has to be met anew, and the file's records are those of the day before.
  // They must not be used, although the text and the value are the same.
  CHECK(openAfterOtherValue().pages() == pagesOf(selection));
  const std::string fewer = selection + " and {goods.shelf} > 3";
  // A narrower selection could usually choose among the records that are there. These were found
  // on another day, so they don't contain what it selects now.
  shown.report.setRecordSelectionFormula(fewer);
  CHECK(shown.pages() == pagesOf(fewer));
}

// Takes the place of the system's function in this program and its libraries.
extern "C" __attribute__((visibility("default"))) int clock_gettime(clockid_t clock,
                                                                    timespec* time) noexcept {
  // Asks the kernel directly. A call by name would come back to this function without end.
  const int status = int(syscall(SYS_clock_gettime, clock, time));
  // Only the time of day is moved, by 86400 seconds for each LaterDay. Other clocks stay true, so
  // measured durations and timeouts don't jump. After a failure the time is left alone, and the
  // status goes to the caller.
  if (!status && clock == CLOCK_REALTIME) time->tv_sec += LaterDay::days * time_t(24 * 60 * 60);
  return status;
}

TEST_CASE("The pages of groups that somebody has opened go with their records") {
  const Application application = Application::create();
  const StockDatabase stock;
  const StockReport shown(application, stock.server());
  RDReportDocument& document = documentOf(shown.report.get());
  client::PageSource viewer(shown.report.get());
  viewer.GetPage({}, 1);
  // Each opened group gets pages of its own beside those of the viewer, which stays open to the
  // end of the test case.
  for (uint32_t which = 0; which < 3; ++which) static_cast<void>(shown.pagesOfGroup(which));
  { const HeldDesign nextRun(document); }
  const std::vector<DSReportParameters*> sets = document.GetParameterSets();
  // Without any set, the loop below would check nothing and still pass.
  CHECK_FALSE(sets.empty());
  for (const DSReportParameters* set : sets)
    CHECK(document.FindFormatter(/*of no data source=*/nullptr, set) == nullptr);
}

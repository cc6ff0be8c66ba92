// Reports over linked tables, changed after somebody has looked at them. VR_SEEDS=FIRST-LAST runs some of
// them again, or many more.
#include <doctest/doctest.h>

#include <algorithm>

#include "client/SQLExpressionFieldDefinitions.h"
#include "client/viewer/page_source.h"
#include "linked_report.h"
#include "output/content/view_names_api.h"
#include "platform/window/script.h"
#include "random_tables.h"
#include "report/document/report_document.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/seeds.h"
#include "support/shown_words.h"
#include "support/test_report.h"

using namespace vr;
using client::Application;
using client::Report;

namespace {

// Gives back the words of the pages or, when reading them fails, the text of that failure, so that
// two reports can be compared even if both are refused. Words are assigned after the last page has
// been read; a failure half way leaves no partial text.
std::string pagesOrMessage(const Report& report, const client::ReportViewName& view = {}) {
  std::string words;
  const std::string failure = failureOf([&] {
    client::PageSource source(report.get());
    words = wordsOnPages(source, view);
  });
  DialogScript::failures();  // The driver's own messages.
  return failure.empty() ? words : failure;
}
// The number wraps round the count of groups, so the same number opens the same group in two
// reports whose trees are alike. A report without groups gives "". A failure inside the opened
// group already comes back as words; the outer catch is for the tree itself.
std::string anyOpenedGroup(const Report& report, uint32_t which) {
  std::string words;
  const std::string failure = failureOf([&] {
    const std::vector<TreeGroup> groups = client::PageSource(report.get()).GetGroupTree({}).groups;
    if (!groups.empty()) words = pagesOrMessage(report, {pathText(groups[which % groups.size()].path)});
  });
  return failure.empty() ? words : failure;
}

// The seed is kept rather than the change, since changeLinked makes the same change from it again
// on a new report.
struct LinkedChange {
  uint32_t seed;
  bool isUndone;  // as far as it can be
};
// Makes the change and returns its name for the list of steps. A refused change is named
// "(refused)", and checkLinked counts the parentheses to see whether two reports refused equally
// often.
std::string makeChange(const Report& report, const LinkedShop& shop, const LinkedChange& change, bool looks) {
  RDReportDocument& document = documentOf(report.get());
  const auto commands = [&] {
    QMStringArray names;
    return document.GetUndoNames(names);
  };
  // One change may consist of several commands, or of none if it was refused. So undoing goes on
  // until the count is back at what it was before, and earlier changes stay.
  const int before = commands();
  std::string name;
  const std::string refusal = failureOf([&] { name = changeLinked(report, shop, change.seed); });
  if (!refusal.empty()) name = "(refused)";
  if (!change.isUndone) return name + "; ";
  // Reading the pages between the change and its undoing makes the undo work on a report that has
  // already been shown. The new report, with which it is compared, skips this.
  if (looks) pagesOrMessage(report);
  while (commands() > before) must(document.Undo());
  return name + " and undo; ";
}

// The caller moves its handle in, so that the empty assignment lets go of the report before its
// file is opened again.
Report openedAgain(Report report, const Application& application, const std::string& path, bool savesTotals) {
  documentOf(report.get()).SetSaveDataWithReport(true);
  documentOf(report.get()).SetSecondSavedDataFlag(savesTotals);
  report.SaveAs(path, vr80FileFormat);
  report = {};
  report = application.OpenReport(path);
  report.setDisplayProgressDialog(false);
  return report;
}

// The linked tables in data files, which another program writes anew between two runs, and the same rows in a
// database.
struct WrittenFiles {
  struct Table {
    std::string name, columns;
  };
  // The names must be those of kLinkedTables. write() cuts these texts at "; " and takes the last
  // column's name up to the last space, so the last column must end in its type, without "null"
  // behind it.
  const Table tables[5] = {{"buys", "id N(4,0); who N(4,0); item N(4,0); pieces N(4,0)"},
                           {"people", "name C(9) null; number N(4,0); town N(4,0)"},
                           {"towns", "place C(9); code N(4,0); size N(4,0)"},
                           {"items", "kind C(9); number N(4,0); price N(4,0)"},
                           {"marks", "item N(4,0); mark N(4,0)"}};
  // Both start from the same rows, and write() runs each statement on both, so they stay equal.
  const SampleDatabase files{BackEnd::Sqlite, kLinkedTables}, server{BackEnd::Sqlite, kLinkedTables};

  WrittenFiles() {
    for (const auto& [name, columns] : tables) putInFile(files, name, columns);
  }
  std::string write(Chance& chance) const {
    auto [name, columns] = chance.any(tables);
    // The last column comes to stand behind the first one.
    const size_t second = columns.find(';'), last = columns.rfind(';');
    // For items, the text behind the last semicolon is " price N(4,0)"; without its first space
    // and what follows the last one, "price" remains.
    const std::string column = columns.substr(last + 2, columns.rfind(' ') - last - 2);
    // "kind; number; price" becomes "kind; price; number". With two columns both semicolons are
    // the same one and nothing moves. The table in the database keeps its order; what changes is
    // the layout of the file.
    if (chance.oneIn(2))
      columns = columns.substr(0, second) + columns.substr(last) + columns.substr(second, last - second);
    // Takes about a third of the rows. Both databases have had the same statements in the same
    // order, so the same rows are hit in each.
    const std::string rows = " WHERE rowid % 3 = " + std::to_string(chance.below(3));
    const std::string changes[] = {"DELETE FROM " + name + rows,
                                   "INSERT INTO " + name + " SELECT * FROM " + name + rows,
                                   "UPDATE " + name + " SET " + column + " = NULL" + rows,
                                   "UPDATE " + name + " SET " + column + " = " + column + " + 1" + rows};
    const std::string& change = chance.any(changes);
    for (const SampleDatabase* each : {&files, &server}) each->execute(change);
    // Must follow the statements, as the file is written from the rows that the database holds
    // now.
    putInFile(files, name, columns);
    return change + "; ";
  }
};

// Keeps one report through five rounds of changes, saving and looking, and compares it with a new
// report on which the same changes are made in one go. With written files, the rows change in
// between too, and a report on the server's tables is a third witness.
void checkLinked(const Application& application, const LinkedShop& shop, uint32_t seed,
                 const WrittenFiles* written = nullptr) {
  const TestFolder folder("/dev/shm");
  Chance chance(seed + 1);
  Report shown = linkedReport(application, shop, seed);
  std::vector<LinkedChange> changes;
  std::string steps;
  bool isOpened = false;
  for (int round = 0; round < 5; ++round) {
    for (uint32_t left = 1 + chance.below(2); left; --left) {
      // A run makes at most ten changes, so the seeds of run 94 lie from 9400 to 9409 and don't
      // meet those of another run.
      changes.push_back({seed * 100 + uint32_t(changes.size()), chance.oneIn(5)});
      const std::string name = makeChange(shown, shop, changes.back(), /*looks=*/true);
      steps += name;
      // An opened report would choose among the records that it has.
      if (isOpened && name.starts_with("select")) shown.DiscardSavedData();
    }
    if (chance.oneIn(4)) {
      steps += "save and open; ";
      shown = openedAgain(std::move(shown), application, folder / (std::to_string(round) + ".rpt"),
                          chance.oneIn(2));
      isOpened = true;
    }
    if (written && chance.oneIn(2)) {
      steps += written->write(chance);
      shown.DiscardSavedData();
    }
    // Some rounds read one page and compare nothing, so that the next changes meet a report that
    // may have been read in part. A failure here is left for a later comparison to show.
    if (chance.oneIn(3)) {
      steps += "look at a page; ";
      static_cast<void>(failureOf([&] { client::PageSource(shown.get()).GetPage({}, 1); }));
      continue;
    }
    CAPTURE(steps);
    // Both texts hold the names of the same changes, so a differing count of "(" means that one
    // report refused what the other took. They can't be compared then, and the run ends.
    const auto refusals = [](const std::string& made) {
      return std::ranges::count(made, '(');
    };
    std::string made;
    // Clears the names first, because it runs a second time for the server; the refusals of the
    // first run must be compared before that.
    const auto makeAnew = [&](const LinkedShop& in) {
      const Report report = linkedReport(application, in, seed);
      made.clear();
      for (const LinkedChange& change : changes) made += makeChange(report, in, change, /*looks=*/false);
      return report;
    };
    const Report fresh = makeAnew(shop);
    // An opened report lets a table go that only a formula names which nothing uses.
    if (refusals(made) != refusals(steps)) return;
    const std::string pages = pagesOrMessage(fresh);
    if (written) {
      const Report onServer = makeAnew({written->server, written->server, /*joinsAll=*/true});
      onServer.setEnableSelectDistinctRecords(false);  // Files know neither these nor SQL expressions.
      if (!onServer.SQLExpressionFields().Count()) {
        // The check below compares single characters in any order: "Bo Anna" matches "Anna Bo",
        // while a missing or repeated record changes the count of its letters.
        const std::string expected = pagesOrMessage(onServer);
        CAPTURE(pages);
        CAPTURE(expected);
        // Joined records have no order of their own on a server.
        CHECK(std::ranges::is_permutation(pages, expected));
      }
    }
    CHECK(pagesOrMessage(shown) == pages);
    const uint32_t group = chance.below(20);
    if (group < 7) CHECK(anyOpenedGroup(shown, group) == anyOpenedGroup(fresh, group));
    // Reads the same report once more by the slower way, without grouping on the server or an
    // index. The data must go first, or there would be no need to read again.
    fresh.setPerformGroupingOnServer(false);
    fresh.setUseIndexForSpeed(false);
    fresh.DiscardSavedData();
    CHECK(pagesOrMessage(fresh) == pages);
    steps += "look; ";
  }
}

}  // namespace

TEST_CASE("A report over linked tables that is changed after a look shows the same as a new one") {
  const Application application = Application::create();
  const SampleDatabase sqlite(BackEnd::Sqlite, kLinkedTables), other(BackEnd::Sqlite, kLinkedTables),
      postgres(BackEnd::Postgres, kLinkedTables);
  application.LogOnServer("XQSODBC.DLL", postgres.server(), {}, kPostgresUser, kPostgresPassword);
  // The seeds below leave the remainders 1, 2, 3 and 0 when divided by four, so each shop has its
  // turn. The shops hold references, and the databases must outlive them.
  const LinkedShop shops[] = {{sqlite, sqlite}, {sqlite, other}, {postgres, postgres}, {sqlite, sqlite}};
  // In the last three, a column of a linked table comes into details that are hidden, or leaves them.
  forEachSeed({1, 94, 187, 652}, [&](uint32_t seed) {
    CHECK(failureOf([&] { checkLinked(application, shops[seed % std::size(shops)], seed); }) == "");
  });
  application.LogOffServer("XQSODBC.DLL", postgres.server(), {}, kPostgresUser);
}

TEST_CASE("A report over linked data files shows what they hold now, as one over a database does") {
  const Application application = Application::create();
  forEachSeed({2}, [&](uint32_t seed) {
    // Made anew for each seed, since checkLinked changes the rows and a seed must give the same
    // run whenever it is started.
    const WrittenFiles written;
    CHECK(failureOf([&] {
            checkLinked(application, {written.files, written.files, /*joinsAll=*/true}, seed, &written);
          }) == "");
  });
}

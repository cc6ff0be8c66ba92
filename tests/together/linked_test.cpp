// Reports over linked tables, changed after somebody has looked at them. VR_SEEDS=FIRST-LAST runs some of
// them again, or many more.
#include <doctest/doctest.h>

#include <algorithm>

#include "client/viewer/page_source.h"
#include "linked_report.h"
#include "output/content/view_names_api.h"
#include "output/print/viewed.h"
#include "platform/window/script.h"
#include "report/document/report_document.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/seeds.h"
#include "support/test_report.h"

using namespace vr;
using client::Application;
using client::Report;

namespace {

std::string pagesOrMessage(const Report& report, const client::ReportViewName& view = {}) {
  std::string words;
  const std::string failure = failureOf([&] {
    client::PageSource source(report.get());
    for (int32_t number = 1;; ++number) {
      const PageContent page = source.GetPage(view, number);
      words += wordsOn(page.sections) + " / ";
      if (page.isLast) break;
    }
  });
  DialogScript::failures();  // The driver's own messages.
  return failure.empty() ? words : failure;
}
std::string anyOpenedGroup(const Report& report, uint32_t which) {
  std::string words;
  const std::string failure = failureOf([&] {
    const std::vector<TreeGroup> groups = client::PageSource(report.get()).GetGroupTree({}).groups;
    if (!groups.empty()) words = pagesOrMessage(report, {pathText(groups[which % groups.size()].path)});
  });
  return failure.empty() ? words : failure;
}

struct LinkedChange {
  uint32_t seed;
  bool isUndone;  // as far as it can be
};
std::string makeChange(const Report& report, const LinkedShop& shop, const LinkedChange& change, bool looks) {
  RDReportDocument& document = documentOf(report.get());
  const auto commands = [&] {
    QMStringArray names;
    return document.GetUndoNames(names);
  };
  const int before = commands();
  std::string name;
  const std::string refusal = failureOf([&] { name = changeLinked(report, shop, change.seed); });
  if (!refusal.empty()) name = "(refused)";
  if (!change.isUndone) return name + "; ";
  if (looks) pagesOrMessage(report);
  while (commands() > before) must(document.Undo());
  return name + " and undo; ";
}

Report openedAgain(Report report, const Application& application, const std::string& path, bool savesTotals) {
  documentOf(report.get()).SetSaveDataWithReport(true);
  documentOf(report.get()).SetSecondSavedDataFlag(savesTotals);
  report.SaveAs(path, vr80FileFormat);
  report = {};
  report = application.OpenReport(path);
  report.setDisplayProgressDialog(false);
  return report;
}

void checkLinked(const Application& application, const LinkedShop& shop, uint32_t seed) {
  const TestFolder folder("/dev/shm");
  Chance chance(seed + 1);
  Report shown = linkedReport(application, shop, seed);
  std::vector<LinkedChange> changes;
  std::string steps;
  bool isOpened = false;
  for (int round = 0; round < 5; ++round) {
    for (uint32_t left = 1 + chance.below(2); left; --left) {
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
    if (chance.oneIn(3)) {
      steps += "look at a page; ";
      static_cast<void>(failureOf([&] { client::PageSource(shown.get()).GetPage({}, 1); }));
      continue;
    }
    CAPTURE(steps);
    const Report fresh = linkedReport(application, shop, seed);
    std::string made;
    for (const LinkedChange& change : changes) made += makeChange(fresh, shop, change, /*looks=*/false);
    // An opened report lets a table go that only a formula names which nothing uses.
    if (std::ranges::count(made, '(') != std::ranges::count(steps, '(')) return;
    const std::string pages = pagesOrMessage(fresh);
    CHECK(pagesOrMessage(shown) == pages);
    const uint32_t group = chance.below(20);
    if (group < 7) CHECK(anyOpenedGroup(shown, group) == anyOpenedGroup(fresh, group));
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
  const LinkedShop shops[] = {{sqlite, sqlite}, {sqlite, other}, {postgres, postgres}, {sqlite, sqlite}};
  // In the last three, a column of a linked table comes into details that are hidden, or leaves them.
  forEachSeed({1, 94, 187, 652}, [&](uint32_t seed) {
    CHECK(failureOf([&] { checkLinked(application, shops[seed % std::size(shops)], seed); }) == "");
  });
  application.LogOffServer("XQSODBC.DLL", postgres.server(), {}, kPostgresUser);
}

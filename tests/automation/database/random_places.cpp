// Reports over files of two names in four folders. A program leads their tables to other files, saves them
// elsewhere, copies them and moves them, alone or together with the files.
// VR_SEEDS=FIRST-LAST runs some of them again, or many more.
#include <algorithm>
#include <filesystem>
#include <map>
#include <set>

#include "../../together/chance.h"
#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client_shop.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/seeds.h"
#include "support/xbase_tables.h"

using namespace vr;
namespace fs = std::filesystem;

namespace {

constexpr const char *kFolders[] = {"", "a/", "a/b/", "c/"}, *kNames[] = {"t.dbf", "shop.db"};

// The word in a file's only record tells its kind and folder, so a printed row shows which file
// was read. Each word fills the eight characters of K, as "server 2" does.
struct File {
  uint32_t folder = 0;
  bool isServer = false;
  std::string name() const { return kNames[isServer]; }
  std::string within() const { return kFolders[folder] + name(); }
  std::string word() const { return (isServer ? "server " : "xbase  ") + std::to_string(folder); }
};

struct Trial {
  explicit Trial(uint32_t seed) : chance(seed), place(chance.below(4)) {
    writeXBaseTable(folder / "t.dbf", {"K C(8)", {File().word()}});
    outputOf({"sqlite3", folder / "shop.db",
              "CREATE TABLE t(K CHAR(8)); INSERT INTO t VALUES ('" + File{0, true}.word() + "')"});
    for (uint32_t at = 0; at < 4; ++at)
      for (const bool isServer : {false, true}) {
        const File file = {at, isServer};
        std::string bytes = readFile(folder / file.name());
        const std::string word = File{0, isServer}.word();
        // The new word is as long as the old, so no offset or length inside the copied file
        // changes and both formats stay readable.
        bytes.replace(bytes.find(word), word.size(), file.word());
        fs::create_directories(root() + kFolders[at]);
        writeFile(root() + file.within(), bytes);
      }
  }

  // Each move raises the number, so paths taken from root() before it lead nowhere afterwards.
  std::string root() const { return folder / ("world" + std::to_string(moves) + "/"); }
  std::string reportFolder() const { return root() + kFolders[place]; }
  std::string reportPath() const { return reportFolder() + "list.rpt"; }

  void tell(const std::string& step) { steps += step + "\n"; }

  std::string pathOf(const File& file) const { return root() + file.within(); }
  File anyFile(bool isServer) { return {chance.below(4), isServer}; }

  // The list holds what the report should read in the order of its tables, entry 0 for
  // Tables()[1], so both must change together.
  void add(const client::Report& report, std::vector<File>& tables) {
    const File file = tables.emplace_back(anyFile(chance.oneIn(2)));
    tell("add " + pathOf(file));
    if (file.isServer)
      report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", pathOf(file));
    else
      report.Database().Tables().Add(pathOf(file));
  }

  // A table keeps its kind. It is led first to a folder "gone/" that nothing here creates and then
  // to a real file, so the second step starts from a missing one. The list must not be empty.
  void lead(const client::Report& report, std::vector<File>& tables) {
    const size_t which = chance.below(tables.size());
    File& file = tables[which] = anyFile(tables[which].isServer);
    const client::DatabaseTable table = report.Database().Tables()[int32_t(which) + 1];
    for (const std::string& path : {root() + "gone/" + file.name(), pathOf(file)}) {
      tell("lead " + std::to_string(which) + " to " + path);
      if (file.isServer)
        table.SetLogOnInfo(path);
      else
        table.setLocation(path);
    }
  }

  client::Report partOf(const client::Report& report) const {
    return report.Sections()["RF"].ReportObjects()[1].as<client::SubreportObject>().OpenSubreport();
  }

  void check(const client::Report& report) {
    // Saved data goes first, since rows must come from the files as they are now and not from an
    // earlier reading.
    report.DiscardSavedData();
    check(report, main);
    if (!part.empty()) check(partOf(report), part);
  }
  // The tables have no links and one record each, so exactly one row comes out, with a word for
  // each table. Names are asked of the report, since several tables may have files of the same
  // name.
  void check(const client::Report& report, const std::vector<File>& tables) {
    TextRow expected, columns;
    for (size_t i = 0; i < tables.size(); ++i) {
      expected.push_back(tables[i].word());
      columns.push_back(report.Database().Tables()[int32_t(i) + 1].Name() + ".K");
    }
    INFO(steps);
    REQUIRE(rowsOf(documentOf(report.get()), columns) == TextRows{expected});
  }

  void make() {
    const client::Report report = application.NewReport();
    for (uint32_t count = 1 + chance.below(3); count; --count) add(report, main);
    if (chance.oneIn(2)) {
      tell("part:");
      const client::Report inner = application.NewReport();
      for (uint32_t count = 1 + chance.below(2); count; --count) add(inner, part);
      inner.Save(folder / "part.rpt");
      report.Sections()["RF"].ImportSubreport(folder / "part.rpt", 0, 0);
    }
    check(report);
    tell("save " + reportPath());
    report.Save(reportPath());
    // Saving must leave the open report reading the same files.
    check(report);
  }

  void change() {
    const client::Report report = application.OpenReport(reportPath());
    // This first check shows whether the report found its files after the step before, ahead of
    // any change.
    check(report);
    for (uint32_t changes = chance.below(3); changes; --changes) {
      if (chance.oneIn(3))
        add(report, main);
      else if (part.empty() || chance.oneIn(2))
        lead(report, main);
      else
        lead(partOf(report), part);
      check(report);
    }
    report.Save(reportPath());
    check(report);
  }

  void saveElsewhere() {
    const client::Report report = application.OpenReport(reportPath());
    // The new folder is drawn after opening, since reportPath() depends on it. The old report file
    // stays behind.
    place = chance.below(4);
    tell("save " + reportPath());
    report.Save(reportPath());
  }

  void copy() {
    const std::string all = folder / "copy/", alone = folder / "alone/";
    fs::copy(root(), all, fs::copy_options::recursive);
    tell("copy all");
    check(application.OpenReport(all + kFolders[place] + "list.rpt"));
    fs::remove_all(all);
    if (moves) return;  // The report may know files by their old places, and find them beside itself.
    fs::create_directory(alone);
    fs::copy(reportPath(), alone);
    tell("copy the report");
    check(application.OpenReport(alone + "list.rpt"));
    fs::remove_all(alone);
  }

  // Whether a file lies beside the report, or another one of its name tells where both were.
  bool isFoundAgain() const {
    std::map<std::string, std::set<uint32_t>> folders;
    for (const auto* tables : {&main, &part})
      for (const File& file : *tables) folders[file.name()].insert(file.folder);
    // Example: with the report in folder 0, a name used only in folder 1 fails, while one used in
    // folders 1 and 3 passes. Tables of the subreport count too.
    return std::ranges::all_of(
        folders, [&](const auto& name) { return name.second.size() > 1 || name.second.contains(place); });
  }

  void move() {
    if (!isFoundAgain()) return;
    // root() is asked on both sides of the increment: once for the old name and once for the new.
    const std::string before = root();
    ++moves;
    tell("move all to " + root());
    fs::rename(before, root());
  }

  void run() {
    make();
    for (uint32_t steps = chance.below(4); steps; --steps) {
      // move stands twice, so it gets half of the draws. Whatever the way, change() then opens and
      // checks the report, even where move did nothing.
      void (Trial::*const kWays[])() = {&Trial::saveElsewhere, &Trial::copy, &Trial::move, &Trial::move};
      (this->*chance.any(kWays))();
      change();
    }
  }

  // The order of these members matters: place is drawn from chance, and folder outlives the
  // application, as members go in reverse order.
  TestFolder folder;
  Chance chance;
  const client::Application application = client::Application::create();
  uint32_t place;  // the report's folder
  int moves = 0;
  std::vector<File> main, part;
  std::string steps;
};

}  // namespace

TEST_CASE("Tables show the records of the files that they were given, wherever these move with the report") {
  forEachSeed(seedsUpTo(3), [](uint32_t seed) { Trial(seed).run(); });
}

// Random programs of everyday: they change reports, run, save and copy them, open them again into the same
// variable, meet failures and go on, while others look at the same reports. Each report shows what one shows
// that was made in one go.
// VR_SEEDS=FIRST-LAST runs more of them. What fails shows its steps, and VR_SKIP=,3,17, leaves some of them
// out, so that those remain that matter.
#include <doctest/doctest.h>

#include <regex>

#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/ExportOptions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/viewer/page_source.h"
#include "everyday_settings.h"
#include "grouped_report.h"
#include "long_list.h"
#include "onlooker.h"
#include "platform/window/script.h"
#include "random_changes.h"
#include "random_parts.h"
#include "random_report.h"
#include "random_selection.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/exported_file.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/model_walk.h"
#include "support/seeds.h"

using namespace vr;
using client::Application;
using client::Report;

namespace {

// What a report is told for its runs, and files do not keep; parameters, which then lack values; and the
// names of tables, by which random changes find their columns.
const std::set<std::string> kOfSession = {"IExportOptions", "IPageEngine", "IParameterFieldDefinition",
                                          "IDatabaseTable.Name", "IReport.FormulaSyntax"};

// False for the seeds 0 to 7, true for 8 to 15, false again for 16 to 23. The test case chooses
// the database by it and Program::design the report, and the two must agree.
bool isLong(uint32_t seed) {
  return seed / 8 % 2;
}

// The looks of all pages in one string, so that a missing page or one too many makes a difference
// as well.
std::string lookOf(const Report& report) {
  report.setDisplayProgressDialog(false);
  client::PageSource source(report.get());
  std::string all;
  for (int32_t number = 1;; ++number) {
    const PageContent page = source.GetPage({}, number);
    all += lookOf(page);
    if (page.isLast) return all;
  }
}

// Nothing says in which order equal records are added up, on which the last digits of a variance depend.
std::string firstDifference(std::string shown, std::string expected) {
  if (shown == expected) return "";
  // What a PDF file draws is compressed, and becomes another with the case of a letter.
  const std::string texts[] = {shown.substr(0, shown.find("%PDF")),
                               expected.substr(0, expected.find("%PDF"))};
  if (texts[0] != texts[1]) std::tie(shown, expected) = std::tie(texts[0], texts[1]);
  // Decimals after the ninth are cut off, not rounded: .12345678912 becomes .123456789. Both sides
  // are treated alike.
  for (std::string* text : {&shown, &expected})
    *text = withoutCase(std::regex_replace(*text, std::regex("(\\.\\d{9})\\d+"), "$1"));
  const auto [one, other] = std::ranges::mismatch(shown, expected);
  // If one string is only the beginning of the other, just one of the two is at its end, and that
  // counts as a difference.
  if (one == shown.end() && other == expected.end()) return "";
  const auto around = [](const std::string& all, auto place) {
    // Up to 150 characters before the place and 300 in all. A difference at 400 shows 250 to 549;
    // one at 100 shows the text from its start.
    const size_t at = size_t(place - all.begin()), from = at < 150 ? 0 : at - 150;
    return all.substr(from, 300);
  };
  return around(shown, one) + "\n INSTEAD OF\n" + around(expected, other);
}

// A failure becomes the result, so two reports that fail with the same words count as equal. After
// a failure the result is still empty, as the assignment was not reached.
std::string resultOf(const std::function<std::string()>& get) {
  std::string result;
  const std::string failure = failureOf([&] { result = get(); });
  // An option's formula has no name until the report is opened again.
  return failure.starts_with('@') ? failure.substr(failure.find(':')) : failure + result;
}

// Keeps two variables with reports and two files, and beside each the list of changes that led to
// it. A change is a number from which make draws everything, so design can repeat the list on a
// new report, and compare holds the two against each other. Whatever alters what a variable's
// report shows must therefore be added to its changes, and whatever is not added must leave no
// trace.
class Program {
 public:
  Program(const Application& application, const SampleDatabase& shop, const SampleDatabase& copy,
          uint32_t seed)
      : application_(application), shop_(shop), copy_(copy), seed_(seed), chance_(seed) {
    for (Variable& variable : variables_) variable.report = design({});
    // Both files must exist before the first step, which may already open one. The variable is
    // chosen by the number of the file, so there must be no more files than variables.
    for (uint32_t file = 0; file < std::size(files_); ++file) save(variables_[file], file);
  }

  // Stops at the first problem. If there is none, both variables are looked at in the end, so that
  // the effects of the last steps are seen too.
  void run(int steps) {
    while (steps-- && problem.empty()) step();
    for (Variable& variable : variables_)
      if (problem.empty()) look(variable);
  }
  // Empty as long as all is well, then the steps so far and what went wrong.
  std::string problem;

 private:
  using Changes = std::vector<uint32_t>;
  // Beyond the random changes: all parameters have their usual values, or Onlooker's has one from 1 on.
  static constexpr uint32_t kAnswers = 1'000'000;
  // What the file contains, as changes, and how often it was written.
  struct File {
    Changes changes;
    int saves = 0;
  };
  struct Variable {
    Report report;
    Changes changes;
    int file = -1;        // that it was opened from
    int savesBefore = 0;  // of that file
    // True from opening until the records are discarded, even if the file was saved without data.
    bool hasRecordsOfFile = false;
    std::unique_ptr<Onlooker> onlookers[2];
  };

  // The number in front of a step is the one that VR_SKIP takes.
  void tell(const std::string& what) { history_ += std::to_string(number_) + " " + what + "\n"; }
  void fail(const std::string& what) { problem = history_ + "FAILURE: " + what; }

  Report design(const Changes& changes) {
    // Seed 9 gives a long list, 17 a random report and 16, which is divisible by 4, a grouped one.
    const Report report = isLong(seed_) ? longList(application_, shop_, seed_)
                          : seed_ % 4   ? RandomReport::design(application_, shop_, seed_).report
                                        : groupedReport(application_, shop_, seed_);
    setParameters(report);
    // Depends on the seed alone, so that a variable's report and the new ones beside it have the
    // same options.
    if (seed_ % 8 < 4) {
      RDReportDefinition& definition = *documentOf(report.get()).GetReportDefinition();
      definition.GetDatabaseDefinition().options().useIndexForSpeed = true;
      definition.SetPerformGroupingOnServer(!report.ConvertNullFieldToDefault());
    }
    // The order matters, since a later change finds what the earlier ones left.
    for (const uint32_t change : changes) make(report, change);
    return report;
  }
  // The number chooses the kind of change and is also the seed of its draws. Of 16 numbers in a
  // row, four change the report at random, one logs on, one selects, four change the model, and
  // six set something in a loop: 18 leaves 2 and selects, 21 leaves 5 and goes to setInLoop. A
  // failure is only reported, because the same change has to fail in the new report too.
  std::string make(const Report& report, uint32_t change) {
    std::string made;
    Chance chance(change);
    const std::string failure = failureOf([&] {
      // These two return at once; the numbers above kAnswers carry the answer, as 1,000,003 does
      // for 3.
      if (change == kAnswers) return setParameters(report);
      if (change > kAnswers) return answer(report, change - kAnswers);
      if (change % 4 == 0)
        made = changeRandomly(report, change);
      else if (change % 16 == 1)
        made = logOn(report, chance);
      else if (change % 16 == 2)
        made = selectAnew(report, chance);
      else if (change % 4 == 3) {
        made = ModelWalk(report.get(), "Report").changeOne(chance.below(UINT32_MAX), kOfSession);
        made += " " + DialogScript::failures();  // Of the server, and formulas that do not fit the new types.
      } else
        made = setInLoop(anyPartOf(report, chance), chance);
      // Comes after the change, which may have added parameters or taken their values.
      setParameters(report);
    });
    return made + (failure.empty() ? "" : " (" + failure + ")");
  }
  // The report or one of its subreports.
  static Report anyPartOf(const Report& report, Chance& chance) {
    std::vector<Report> all{report};
    for (const client::Section& section : report.Sections())
      for (const client::Object& object : section.ReportObjects())
        if (const auto inner = object.as<client::SubreportObject>()) all.push_back(inner.OpenSubreport());
    // Half of the time the report itself, otherwise one of all, itself included. With three
    // subreports it is chosen in 5 of 8 cases.
    return all[chance.oneIn(2) ? 0 : chance.below(all.size())];
  }
  static bool asks(const Report& report) {
    for (const client::ParameterFieldDefinition& parameter : report.ParameterFields())
      if (parameter.ParameterFieldName() == Onlooker::kParameter) return true;
    return false;
  }
  // Does nothing if the report lacks the parameter, so it can be repeated on all kinds of reports.
  static void answer(const Report& report, uint32_t most) {
    if (asks(report))
      report.ParameterFields().GetItemByName(Onlooker::kParameter).SetCurrentValue(int32_t(most));
  }
  // As a program does that makes a report for each customer.
  std::string selectAnew(const Report& report, Chance& chance) {
    constexpr const char* kSelections[] = {"", "{sales.name} = \"Bo\"", "{sales.name} = \"Anna\"",
                                           "{sales.country} <> \"Peru\"", "{sales.pieces} in 2 to 6"};
    const char* const selection = chance.any(kSelections);
    report.setRecordSelectionFormula(selection);
    // A report goes on choosing among the records with which it was opened.
    for (Variable& variable : variables_)
      if (variable.report == report && std::exchange(variable.hasRecordsOfFile, false))
        report.DiscardSavedData();
    return std::string("select \"") + selection + "\"";
  }
  // To one of two databases that have the same tables.
  std::string logOn(const Report& report, Chance& chance) {
    // All draws are made here, before the first table is logged on, so a failure later on does not
    // shift them.
    const SampleDatabase& shop = chance.oneIn(2) ? shop_ : copy_;
    const bool verifies = chance.oneIn(3);
    const Report part = anyPartOf(report, chance);
    for (const client::DatabaseTable& table : part.Database().Tables()) table.SetLogOnInfo(shop.server());
    if (verifies) part.Database().Verify();
    return std::string("log on to the ") + (&shop == &shop_ ? "first" : "second") +
           (verifies ? ", verify" : "");
  }
  std::string pathOf(int file) const { return folder_ / ("file" + std::to_string(file) + ".rpt"); }

  // The result of the report under test is fetched first. Short results are written into the
  // history, of long ones only the length.
  void compare(const std::function<std::string()>& get, const std::function<std::string()>& getExpected) {
    const std::string shown = resultOf(get);
    tell("= " + (shown.size() < 100 ? shown : std::to_string(shown.size()) + " bytes"));
    const std::string difference = firstDifference(shown, resultOf(getExpected));
    if (!difference.empty()) fail(difference);
  }
  void look(Variable& variable) {
    tell("look at " + nameOf(variable));
    compare([&] { return lookOf(variable.report); }, [&] { return lookOf(design(variable.changes)); });
  }
  // They see the same as somebody who looks at a new report alone.
  void lookBeside(Variable& variable) {
    // Each variable has up to two onlookers, who go on from step to step. One in eight times the
    // chosen one is replaced by a new one.
    std::unique_ptr<Onlooker>& onlooker = variable.onlookers[chance_.below(2)];
    if (!onlooker || chance_.oneIn(8))
      onlooker = std::make_unique<Onlooker>(variable.report, asks(variable.report) ? chance_.below(10) : 0);
    // Must come before design, so that the new report gets the same answer. It stays in the list
    // for later comparisons too. An answer of 0 means that there is none to give.
    if (onlooker->answer) variable.changes.push_back(kAnswers + onlooker->answer);
    const Report fresh = design(variable.changes);
    for (const Report& report : {variable.report, fresh}) report.setDisplayProgressDialog(false);
    const Onlooker::Look look = onlooker->next(chance_);
    tell("onlooker " + std::to_string(&onlooker - variable.onlookers) + " of " + nameOf(variable) +
         ", answer " + std::to_string(onlooker->answer) + ": " + look.name);
    // The look is drawn once and taken twice, by the onlooker and by another who is made after him
    // for the new report.
    Onlooker alone(fresh, *onlooker);
    compare([&] { return look.take(*onlooker); }, [&] { return look.take(alone); });
  }
  void exportIt(Variable& variable) {
    const VRExportFormatType format = anyFormat(chance_);
    const bool isDisturbed = chance_.oneIn(4);
    tell("export " + nameOf(variable) + " as " + std::to_string(format) + (isDisturbed ? ", disturbed" : ""));
    const Report fresh = design(variable.changes);
    // Declared outside of the if, because the exports run only in compare and the handlers are
    // needed until then.
    client::Listening disturbing, neutral;
    int left = int(chance_.below(20));
    if (isDisturbed) {
      disturbing = variable.report.Sections()["D"].onFormat([&](const client::Object&) {
        // If left starts at 3, the fourth call disturbs. Afterwards left is negative and not zero
        // again, so it happens once, or not at all if there are fewer calls.
        if (!left--) disturb(variable);
      });
      // The new report gets a handler that does nothing, so that both are exported with somebody
      // listening.
      neutral = fresh.Sections()["D"].onFormat([](const client::Object&) {});
    }
    compare([&] { return exported(variable.report, format, chance_); },
            [&] { return exported(fresh, format, chance_); });
  }
  // A report that is busy refuses all of these.
  void disturb(Variable& variable) {
    const Report& report = variable.report;
    for (const std::unique_ptr<Onlooker>& onlooker : variable.onlookers)
      if (onlooker) static_cast<void>(failureOf([&] { onlooker->open({}, 1); }));
    static_cast<void>(failureOf([&] { report.DiscardSavedData(); }));
    static_cast<void>(failureOf([&] { report.ReadRecords(); }));
    static_cast<void>(failureOf([&] { report.setRecordSelectionFormula("{sales.id} = 5"); }));
    static_cast<void>(failureOf([&] { exportTo(report, vrEFTText, folder_ / "other"); }));
  }
  // A page is seen, or an export ends early, and nobody needs the rest.
  void breakOff(Variable& variable) {
    const uint32_t how = chance_.below(4);
    constexpr const char* kHows[] = {"look at a page of ", "cancel an export of ", "fail while exporting ",
                                     "read some rows of "};
    tell(kHows[how] + nameOf(variable));
    const Report& report = variable.report;
    const std::string failure = failureOf([&] {
      if (how == 0) {
        static_cast<void>(client::PageSource(report.get()).GetPage({}, 1));
      } else if (how == 3) {
        int32_t rows = 5;
        static_cast<void>(report.GetNextRows(1, rows));
      } else {
        int left = int(chance_.below(20));
        const client::Listening listening = report.Sections()["D"].onFormat([&](const client::Object&) {
          // If left starts at 2, two calls pass and the third throws or cancels. Later calls pass
          // again, since left is then below zero.
          if (left--) return;
          if (how == 2) throw client::Failure(E_FAIL, "enough");
          report.CancelPrinting();
        });
        exportTo(report, vrEFTRichText, folder_ / "broken off");
      }
    });
    if (!failure.empty()) tell("= " + failure);
  }
  // The number comes from the place in variables_, so only references to its elements may be
  // passed, not copies.
  std::string nameOf(const Variable& variable) const { return std::to_string(&variable - variables_); }

  void save(Variable& variable, uint32_t to) {
    const int file = int(to);
    const bool withData = chance_.oneIn(2);
    tell("save " + nameOf(variable) + " to " + std::to_string(file) + (withData ? " with data" : ""));
    // Has to be set before Save, which is to write the file with or without records.
    documentOf(variable.report.get()).SetSaveDataWithReport(withData);
    const std::string failure = failureOf([&] { variable.report.Save(pathOf(file)); });
    // Saving may fail in two cases: the file was written by somebody else since this variable
    // opened it, or another variable was opened from it. Even then the message must say that it is
    // in use, and success is accepted as well.
    bool mayFail = variable.file == file && variable.savesBefore != files_[file].saves;
    for (const Variable& other : variables_) mayFail |= &other != &variable && other.file == file;
    if (!failure.empty()) {
      tell("= " + failure);
      if (!mayFail || failure.find("in use") == failure.npos) fail("is not saved: " + failure);
      // The file keeps its old contents, and so its entry keeps the old changes.
      return;
    }
    files_[file] = {variable.changes, files_[file].saves + 1};
    // The variable's own save is no reason for a later refusal. Opened at 2 saves, it goes to 3
    // with the file; if the other variable then writes the file, that has 4 and the two differ.
    if (variable.file == file) variable.savesBefore = files_[file].saves;
  }

  void open(Variable& variable, uint32_t from) {
    const int file = int(from);
    const bool copies = chance_.oneIn(4);
    tell("open " + std::to_string(file) + " as " + nameOf(variable) + (copies ? ", a copy" : ""));
    const std::string failure = failureOf([&] {
      // The onlookers belong to the report that the variable is about to give up, so they go
      // first.
      for (std::unique_ptr<Onlooker>& onlooker : variable.onlookers) onlooker.reset();
      variable.report = application_.OpenReport(
          pathOf(file), client::Value(int32_t(copies ? vrOpenReportByTempCopy : vrOpenReportByDefault)));
    });
    if (!failure.empty()) return fail("is not opened: " + failure);
    // From here on the variable has the history of the file; what was done to its former report no
    // longer counts.
    variable.changes = files_[file].changes;
    variable.file = file;
    variable.savesBefore = files_[file].saves;
    variable.hasRecordsOfFile = true;
    // Must follow the assignment of the changes, since it adds to them.
    answerAsUsual(variable);
  }
  // Adds the change and makes it, so that the list and the report stay in step.
  void answerAsUsual(Variable& variable) {
    variable.changes.push_back(kAnswers);
    make(variable.report, kAnswers);
  }
  void discard(Variable& variable) {
    tell("discard the records of " + nameOf(variable));
    variable.report.DiscardSavedData();
    // There are no records of the file left, so selectAnew need not discard them.
    variable.hasRecordsOfFile = false;
    answerAsUsual(variable);
  }

  // None of these calls is added to the changes: the report has to go on as if they had not been
  // made.
  void meetFailure(Variable& variable) {
    const struct {
      const char* name;
      std::function<void(const Report&)> call;
    } kFaults[] = {
        {"unknown field",
         [](const Report& r) {
           r.Sections()["D"].AddFieldObject("{sales.none}", 0, 0);
         }},
        {"unknown section",
         [](const Report& r) {
           r.Sections()["X"];
         }},
        {"faulty selection",
         [](const Report& r) {
           r.setRecordSelectionFormula("{sales.id} >");
         }},
        {"no folder",
         [](const Report& r) {
           r.Save("/nowhere/a.rpt");
         }},
        {"no such group",
         [](const Report& r) {
           r.DeleteGroup(99);
         }},
        {"no file",
         [this](const Report&) {
           application_.OpenReport("/nowhere/a.rpt");
         }},
        {"export into no folder",
         [](const Report& r) {
           exportTo(r, vrEFTText, "/nowhere/a.txt");
         }},
    };
    const auto& fault = chance_.any(kFaults);
    // Read before the call, because a faulty formula may remain in the report and would spoil the
    // later runs. It is put back only if it became another.
    const std::string selection = variable.report.RecordSelectionFormula();
    tell(std::string("meet a failure: ") + fault.name);
    const std::string failure = failureOf([&] { fault.call(variable.report); });
    tell("= " + failure);
    if (variable.report.RecordSelectionFormula() != selection)
      variable.report.setRecordSelectionFormula(selection);
  }

  bool isSkipped() const {
    // The number is sought with a comma on both sides, so that 3 does not match 13. That is why
    // the list begins and ends with a comma.
    const char* skipped = getenv("VR_SKIP");
    return skipped && std::string(skipped).find("," + std::to_string(number_) + ",") != std::string::npos;
  }
  void step() {
    // Each step has draws of its own, so leaving one out does not shift the others: step 3 of seed
    // 10 begins with 1003. The number goes up for skipped steps too. With 100 steps or more, seeds
    // would begin to share draws.
    chance_ = Chance(seed_ * 100 + uint32_t(++number_));
    if (isSkipped()) return;
    Variable& variable = variables_[chance_.below(std::size(variables_))];
    const uint32_t file = chance_.below(std::size(files_));
    // Looks beside the variable take 7 of 20 draws, changes and exports 3 each.
    switch (chance_.below(20)) {
      case 0:
      case 1:
      case 2: {
        // Stays below kAnswers, whose number and those above it have their own meaning.
        const uint32_t change = chance_.below(kAnswers);
        variable.changes.push_back(change);
        return tell("change " + nameOf(variable) + ": " + make(variable.report, change));
      }
      case 3: return look(variable);
      // Back to the file that the report came from, as programs mostly save; to the drawn one if
      // it was not opened from a file.
      case 4: return save(variable, variable.file >= 0 ? uint32_t(variable.file) : file);
      case 5: return save(variable, file);
      case 6: return open(variable, file);
      case 7: return meetFailure(variable);
      case 8:
      case 9:
      case 10: return exportIt(variable);
      case 11: return breakOff(variable);
      case 12: return discard(variable);
      default: return lookBeside(variable);
    }
  }

  const Application& application_;
  const SampleDatabase &shop_, &copy_;
  const uint32_t seed_;
  Chance chance_;
  // Stands before variables_ and so is destroyed after them, which keeps the folder until the
  // reports are gone.
  const TestFolder folder_{"/dev/shm"};
  int number_ = 0;  // of the step
  File files_[2];
  Variable variables_[2];
  std::string history_;
};

}  // namespace

TEST_CASE("Everyday programs have the reports that they would have made in one go") {
  const std::string few = randomShop(BackEnd::Sqlite), many = longShop(BackEnd::Sqlite);
  // Each pair is filled by the same script, so that a report shows the same whichever database it
  // is logged on to. The index is isLong: 0 for the short shop, 1 for the long one.
  const SampleDatabase shops[] = {{BackEnd::Sqlite, few}, {BackEnd::Sqlite, many}},
                       copies[] = {{BackEnd::Sqlite, few}, {BackEnd::Sqlite, many}};
  const Application application = Application::create();
  forEachSeed({10, 16}, [&](uint32_t seed) {
    Program program(application, shops[isLong(seed)], copies[isLong(seed)], seed);
    program.run(40);
    CHECK(program.problem == "");
  });
}

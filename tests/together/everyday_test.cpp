// Random programs of everyday: they change reports, run, save and copy them, open them again into the same
// variable, meet failures and go on. Each report shows what one shows that was made in one go.
// VR_SEEDS=FIRST-LAST runs more of them. What fails shows its steps.
#include <doctest/doctest.h>

#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/ExportOptions.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/viewer/page_source.h"
#include "everyday_settings.h"
#include "random_changes.h"
#include "random_parts.h"
#include "random_report.h"
#include "random_selection.h"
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

// What a report is told for its runs, and files do not keep; and parameters, which then lack values.
const std::set<std::string> kOfSession = {"IExportOptions", "IPageEngine", "IParameterFieldDefinition",
                                          "IReport.FormulaSyntax"};

// All that one sees: the places, fonts and colours too.
void appendSheet(const PageContent& page, const PageSheet& sheet, std::string& all) {
  const auto number = [&](int64_t n) {
    all += " " + std::to_string(n);
  };
  const auto place = [&](const Rect& r) {
    for (const int32_t n : {r.left, r.top, r.right, r.bottom}) number(n);
  };
  for (const std::vector<DrawnShape>* shapes : {&sheet.boxes, &sheet.lines})
    for (const DrawnShape& shape : *shapes) {
      all += "\nshape";
      place(shape.rect);
    }
  for (const PageSection& section : sheet.sections) {
    all += "\nsection";
    place(section.rect);
    number(uint32_t(section.background));
    for (const PageObject& object : section.objects) {
      all += "\n  object";  // New objects take free numbers in their names.
      place(object.rect);
      if (object.border >= 0) {
        const auto& border = page.borders[size_t(object.border)];
        number(uint32_t(border.background));
      }
      for (const PageLine& line : object.lines)
        for (const PageText& text : line.texts) {
          const PageFont& font = page.fonts[text.font];
          all += " '" + text.text + "' " + font.face;
          for (const int64_t n : {int64_t(font.size), int64_t(font.weight), int64_t(uint32_t(font.colour))})
            number(n);
        }
      for (const PageSheet& inner : object.subreport) appendSheet(page, inner, all);
    }
  }
}

std::string lookOf(const Report& report) {
  std::string all;
  const std::string failure = failureOf([&] {
    report.setDisplayProgressDialog(false);
    client::PageSource source(report.get());
    for (int32_t number = 1;; ++number) {
      const PageContent page = source.GetPage({}, number);
      all += "\npage " + std::to_string(page.width);
      appendSheet(page, page, all);
      if (page.isLast) return;
    }
  });
  return failure.empty() ? all : failure;
}

// A group of "Peru" and "peru" has the name that comes first, and nothing says which does.
std::string firstDifference(std::string shown, std::string expected) {
  for (std::string* text : {&shown, &expected})
    std::ranges::transform(*text, text->begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
  const auto [one, other] = std::ranges::mismatch(shown, expected);
  if (one == shown.end() && other == expected.end()) return "";
  const auto around = [](const std::string& all, auto place) {
    const size_t at = size_t(place - all.begin()), from = at < 150 ? 0 : at - 150;
    return all.substr(from, 300);
  };
  return around(shown, one) + "\n INSTEAD OF\n" + around(expected, other);
}

class Program {
 public:
  Program(const Application& application, const SampleDatabase& shop, const SampleDatabase& copy,
          uint32_t seed)
      : application_(application), shop_(shop), copy_(copy), seed_(seed), chance_(seed) {
    for (Variable& variable : variables_) variable.report = design({});
    for (uint32_t file = 0; file < std::size(files_); ++file) save(variables_[file], file);
  }

  void run(int steps) {
    while (steps-- && problem.empty()) step();
    for (Variable& variable : variables_)
      if (problem.empty()) look(variable);
  }
  std::string problem;

 private:
  using Changes = std::vector<uint32_t>;
  struct File {
    Changes changes;
    int saves = 0;
  };
  struct Variable {
    Report report;
    Changes changes;
    int file = -1;        // that it was opened from
    int savesBefore = 0;  // of that file
    bool hasRecordsOfFile = false;
  };

  void tell(const std::string& what) { history_ += what + "\n"; }
  void fail(const std::string& what) { problem = history_ + "FAILURE: " + what; }

  Report design(const Changes& changes) {
    const Report report = RandomReport::design(application_, shop_, seed_).report;
    for (const uint32_t change : changes) make(report, change);
    return report;
  }
  std::string make(const Report& report, uint32_t change) {
    std::string made;
    Chance chance(change);
    const std::string failure = failureOf([&] {
      if (change % 4 == 0)
        made = changeRandomly(report, change);
      else if (change % 16 == 1)
        made = logOn(report, chance);
      else if (change % 16 == 2)
        made = selectAnew(report, chance);
      else if (change % 4 == 3)
        made = ModelWalk(report.get(), "Report").changeOne(chance.below(UINT32_MAX), kOfSession);
      else
        made = setInLoop(anyPartOf(report, chance), chance);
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
    return all[chance.oneIn(2) ? 0 : chance.below(all.size())];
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
    const SampleDatabase& shop = chance.oneIn(2) ? shop_ : copy_;
    const bool verifies = chance.oneIn(3);
    const Report part = anyPartOf(report, chance);
    for (const client::DatabaseTable& table : part.Database().Tables()) table.SetLogOnInfo(shop.server());
    if (verifies) part.Database().Verify();
    return std::string("log on to the ") + (&shop == &shop_ ? "first" : "second") +
           (verifies ? ", verify" : "");
  }
  std::string pathOf(int file) const { return folder_ / ("file" + std::to_string(file) + ".rpt"); }

  void look(Variable& variable) {
    tell("look at " + nameOf(variable));
    const std::string difference = firstDifference(lookOf(variable.report), lookOf(design(variable.changes)));
    if (!difference.empty()) fail(difference);
  }
  void exportIt(Variable& variable) {
    constexpr VRExportFormatType kFormats[] = {
        vrEFTCommaSeparatedValues, vrEFTXML, vrEFTRichText, vrEFTHTML40, vrEFTPaginatedText,
        vrEFTReportDefinition};
    const VRExportFormatType format = chance_.any(kFormats);
    tell("export " + nameOf(variable) + " as " + std::to_string(format));
    std::string files[2];
    const Report fresh = design(variable.changes);
    for (const Report* report : {static_cast<const Report*>(&variable.report), &fresh}) {
      const std::string path = folder_ / "exported";
      std::string& file = files[report == &fresh];
      const std::string failure = failureOf([&] { exportTo(*report, format, path); });
      file = failure.empty() ? readFile(path) : failure;
    }
    tell("= " + std::to_string(files[0].size()) + " bytes");
    const std::string difference = firstDifference(files[0], files[1]);
    if (!difference.empty()) fail(difference);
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
          if (left--) return;
          if (how == 2) throw client::Failure(E_FAIL, "enough");
          report.CancelPrinting();
        });
        exportTo(report, vrEFTRichText, folder_ / "broken off");
      }
    });
    if (!failure.empty()) tell("= " + failure);
  }
  std::string nameOf(const Variable& variable) const { return std::to_string(&variable - variables_); }

  void save(Variable& variable, uint32_t to) {
    const int file = int(to);
    const bool withData = chance_.oneIn(2);
    tell("save " + nameOf(variable) + " to " + std::to_string(file) + (withData ? " with data" : ""));
    documentOf(variable.report.get()).SetSaveDataWithReport(withData);
    const std::string failure = failureOf([&] { variable.report.Save(pathOf(file)); });
    bool mayFail = variable.file == file && variable.savesBefore != files_[file].saves;
    for (const Variable& other : variables_) mayFail |= &other != &variable && other.file == file;
    if (!failure.empty()) {
      tell("= " + failure);
      if (!mayFail || failure.find("in use") == failure.npos) fail("is not saved: " + failure);
      return;
    }
    files_[file] = {variable.changes, files_[file].saves + 1};
    if (variable.file == file) variable.savesBefore = files_[file].saves;
  }

  void open(Variable& variable, uint32_t from) {
    const int file = int(from);
    const bool copies = chance_.oneIn(4);
    tell("open " + std::to_string(file) + " as " + nameOf(variable) + (copies ? ", a copy" : ""));
    const std::string failure = failureOf([&] {
      variable.report = application_.OpenReport(
          pathOf(file), client::Value(int32_t(copies ? vrOpenReportByTempCopy : vrOpenReportByDefault)));
    });
    if (!failure.empty()) return fail("is not opened: " + failure);
    variable.changes = files_[file].changes;
    variable.file = file;
    variable.savesBefore = files_[file].saves;
    variable.hasRecordsOfFile = true;
    setParameters(variable.report);
  }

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
    const std::string selection = variable.report.RecordSelectionFormula();
    tell(std::string("meet a failure: ") + fault.name);
    const std::string failure = failureOf([&] { fault.call(variable.report); });
    tell("= " + failure);
    if (variable.report.RecordSelectionFormula() != selection)
      variable.report.setRecordSelectionFormula(selection);
  }

  void step() {
    Variable& variable = variables_[chance_.below(std::size(variables_))];
    const uint32_t file = chance_.below(std::size(files_));
    switch (chance_.below(10)) {
      case 0:
      case 1:
      case 2: {
        const uint32_t change = chance_.below(1'000'000);
        variable.changes.push_back(change);
        return tell("change " + nameOf(variable) + ": " + make(variable.report, change));
      }
      case 3: return look(variable);
      case 4: return save(variable, variable.file >= 0 ? uint32_t(variable.file) : file);
      case 5: return save(variable, file);
      case 6: return open(variable, file);
      case 7: return meetFailure(variable);
      case 8: return exportIt(variable);
      case 9: return breakOff(variable);
    }
  }

  const Application& application_;
  const SampleDatabase &shop_, &copy_;
  const uint32_t seed_;
  Chance chance_;
  const TestFolder folder_{"/dev/shm"};
  File files_[2];
  Variable variables_[2];
  std::string history_;
};

}  // namespace

TEST_CASE("Everyday programs have the reports that they would have made in one go") {
  const SampleDatabase shop(BackEnd::Sqlite, randomShop(BackEnd::Sqlite)),
      copy(BackEnd::Sqlite, randomShop(BackEnd::Sqlite));
  const Application application = Application::create();
  forEachSeed({10, 16}, [&](uint32_t seed) {
    Program program(application, shop, copy, seed);
    program.run(40);
    CHECK(program.problem == "");
  });
}

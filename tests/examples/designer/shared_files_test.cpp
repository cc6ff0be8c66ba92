// The designer's file among other people and programs, who write it too.
#include <filesystem>

#include "client/PrintingStatus.h"
#include "designer_user.h"
#include "support/accidents.h"
#include "varied_report.h"

using namespace vr;

namespace {

const std::string kInUse = "cannot be saved. The file is in use by another application.";
const std::string kChanged = "has been changed by someone else meanwhile. Overwrite it?";

auto saveThough(std::string message, int answer) {
  return [=](CDialog& d) {
    DialogScript::answer(message, answer);
    return chooseInMenu("File|Save")(d);
  };
}
auto isSaved(DesignWindow& window) {
  return [&window](CDialog&) {
    return !window.file().isChanged();
  };
}

// Works in a window of its own, which is gone afterwards.
void changeAndSave(const std::string& path, const char* title, std::function<bool(CDialog&)> save) {
  DesignWindow window(path);
  sit(window,
      steps().step("change", setTitle(window, title)).step("save", save).step("leave", [&](CDialog& d) {
        return window.file().isChanged() ? leave()(d) : closeWindow(d);
      }));
}
std::string titleIn(const std::string& path) {
  return client::Application::create().OpenReport(path).ReportTitle();
}

// A new report in a file of its own, and the name of another one that it can move to.
struct MovableReport {
  const TestFolder folder;
  const std::string former = folder / "former.rpt", present = folder / "present.rpt";
  MovableReport() { DesignWindow().newFile()->report().Save(former); }
};

}  // namespace

TEST_CASE("A report with its records is saved whole, though another program has overwritten its file") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  const std::string path = folder / "varied.rpt", copy = folder / "copy.rpt";
  const auto preview = chooseInMenu("View|Preview");
  const auto overwrite = [](std::string file) {
    return doing([=] { writeFile(file, "short"); });  // As `cp` does: it stays the same file.
  };
  {
    DesignWindow window(path);
    sit(window,
        steps().step("read", preview).step("save", chooseInMenu("File|Save")).step("close", closeWindow));
  }
  std::filesystem::remove(folder / "orders.db");
  {
    DesignWindow window(path);
    sit(window, steps()
                    .step("overwrite", overwrite(path))
                    .step("change", setTitle(window, "Edited"))
                    .step("preview", preview)
                    .step("design", preview)
                    .step("save as", chooseFile("File|Save As", copy))
                    .step("overwrite", overwrite(copy))
                    .step("change", setTitle(window, "Edited again"))
                    .step("save", saveThough(kChanged, IDYES))
                    .expect(isSaved(window))
                    .step("close", closeWindow));
  }
  DesignWindow window(copy);
  sit(window, steps()
                  .step("preview", preview)
                  .expect([&](CDialog&) {
                    return window.report().ReportTitle() == "Edited again" &&
                           window.file().report().PrintingStatus().NumberOfRecordSelected() == 40;
                  })
                  .step("close", closeWindow));
}

TEST_CASE("After Save As the new file is the one that others cannot save to") {
  const MovableReport report;
  const std::string &former = report.former, &present = report.present;
  DesignWindow window(former);
  sit(window, steps()
                  .step("change", setTitle(window, "Mine"))
                  .step("save as", chooseFile("File|Save As", present))
                  .expect(isSaved(window))
                  .step("close", closeWindow));
  changeAndSave(present, "Theirs", saveThough("present.rpt " + kInUse, IDOK));
  changeAndSave(former, "Theirs", chooseInMenu("File|Save"));
  CHECK(titleIn(present) == "Mine");
  CHECK(titleIn(former) == "Theirs");
}

TEST_CASE("After a Save As that fails the report is still in its former file") {
  const MovableReport report;
  const std::string &former = report.former, &present = report.present;
  DesignWindow window(former);
  sit(window, steps()
                  .step("change", setTitle(window, "Mine"))
                  .step("save as",
                        [&](CDialog& d) {
                          const FullDisk full(0);
                          DialogScript::answer("present.rpt cannot be saved. Disk full.", IDOK);
                          return chooseFile("File|Save As", present)(d);
                        })
                  .step("others save", doing([&] {
                          changeAndSave(former, "Theirs", saveThough("former.rpt " + kInUse, IDOK));
                        }))
                  .step("save", chooseInMenu("File|Save"))
                  .expect(isSaved(window))
                  .step("close", closeWindow));
  CHECK(titleIn(former) == "Mine");
  CHECK(!std::filesystem::exists(present));
}

TEST_CASE("Who opened a file that others had open saves it when they have closed it") {
  const struct {
    const char* saved;  // by the others, before they close it
    int answer;
    const char *titleThere, *titleElsewhere;
  } cases[] = {
      {nullptr, IDOK, "Mine", nullptr},
      {"Theirs", IDYES, "Mine", nullptr},
      {"Theirs", IDNO, "Theirs", "Mine"},
      {"Theirs", IDCANCEL, "Theirs", nullptr},
  };
  for (const auto& c : cases) {
    CAPTURE(c.answer);
    const TestFolder folder;
    const std::string path = folder / "shared.rpt", elsewhere = folder / "elsewhere.rpt";
    DesignWindow().newFile()->report().Save(path);
    std::optional<client::Report> others = client::Application::create().OpenReport(path);
    DesignWindow window(path);
    DialogScript script = steps();
    script.step("change", setTitle(window, "Mine"))
        .step("save", saveThough("shared.rpt " + kInUse, IDOK))
        .step("they close it", doing([&] {
                if (c.saved) {
                  others->setReportTitle(c.saved);
                  others->Save(path);
                }
                others.reset();
              }));
    if (c.answer == IDNO)
      script.step("name", doing([&] {
                    DialogScript(kFileDialog).setText(CFileDialog::kName, elsewhere).press(IDOK).queue();
                  }));
    script.step("save again", c.saved ? saveThough(kChanged, c.answer) : chooseInMenu("File|Save"))
        .expect([&](CDialog&) { return window.file().isChanged() == (c.answer == IDCANCEL); })
        .step("leave", c.answer == IDCANCEL ? leave() : closeWindow);
    sit(window, script);
    CHECK(titleIn(path) == c.titleThere);
    CHECK(std::filesystem::exists(elsewhere) == bool(c.titleElsewhere));
    if (c.titleElsewhere) CHECK(titleIn(elsewhere) == c.titleElsewhere);
  }
}

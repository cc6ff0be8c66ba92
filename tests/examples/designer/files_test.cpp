// The designer's files.
#include <filesystem>

#include "designer_user.h"
#include "support/accidents.h"

using namespace vr;

static std::function<bool(CDialog&)> setTitle(DesignWindow& window, const char* title) {
  return doing([&window, title] { window.report().setReportTitle(title); });
}

TEST_CASE("A report is saved under a name, and opens again") {
  const TestFolder folder;
  const std::string path = folder / "orders.rpt";
  DesignWindow window;
  const auto isCalled = [](const char* title) {
    return [title](CDialog& d) {
      return d.GetWindowText() == title;
    };
  };
  sit(window, steps()
                  .expect(isCalled("Untitled - Designer"))
                  .step("look", looksRight("designer-empty"))
                  .step("change", setTitle(window, "Größe"))
                  .step("save", chooseFile("File|Save", path))
                  .expect(isCalled("orders.rpt - Designer"))
                  .expect([&](CDialog&) { return !window.file().isChanged(); })
                  .step("change again", setTitle(window, "Größe 2"))
                  .step("save in place", chooseInMenu("File|Save"))
                  .step("another one", doing([&] { window.open(window.newFile()); }))
                  .step("open", chooseFile("File|Open", path))
                  .expect([&](CDialog&) { return window.report().ReportTitle() == "Größe 2"; })
                  .step("close", closeWindow));
}

TEST_CASE("Closing a changed report asks") {
  const TestFolder folder;
  const std::string path = folder / "kept.rpt";
  DesignWindow window;
  const auto close = [](int answer) {
    return [answer](CDialog& d) {
      DialogScript::answer("Save the changes to Untitled?", answer);
      return closeWindow(d);
    };
  };
  sit(window, steps()
                  .step("change", setTitle(window, "Kept"))
                  .step("stay", close(IDCANCEL))
                  .expect([&](CDialog&) { return window.report().ReportTitle() == "Kept"; })
                  .step("save", [&](CDialog& d) {
                    DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(IDOK).queue();
                    return close(IDYES)(d);
                  }));
  CHECK(std::filesystem::exists(path));
}

TEST_CASE("What cannot be opened or saved is told, and the work in the window is still there") {
  const TestFolder folder;
  writeFile(folder / "damaged.rpt", "this is no report");
  DesignWindow window;
  sit(window, steps()
                  .step("change", setTitle(window, "Work"))
                  .step("open",
                        [&](CDialog& d) {
                          DialogScript::answer("damaged.rpt cannot be opened. ", IDOK);
                          return chooseFile("File|Open", folder / "damaged.rpt")(d);
                        })
                  .step("save",
                        [&](CDialog& d) {
                          const FullDisk full(0);
                          DialogScript::answer("work.rpt cannot be saved. Disk full.", IDOK);
                          return chooseFile("File|Save", folder / "work.rpt")(d);
                        })
                  .expect([&](CDialog&) { return window.report().ReportTitle() == "Work"; })
                  .expect([&](CDialog&) { return window.file().isChanged() && window.file().path().empty(); })
                  .step("leave", leave()));
  CHECK(!std::filesystem::exists(folder / "work.rpt"));
}

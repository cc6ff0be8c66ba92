// A client of the installed library:  client REPORT PLUGIN...
// It shows where the library and its texts lie, and one of the texts. The plugins must load. Then it prints
// the report to a PDF beside it, twice, so that the engine ends and starts again.
#include <automation/exports.h>
#include <client/Application.h>
#include <errors.h>
#include <platform/res/resource.h>
#include <platform/system/library.h>

#include <cstdio>
#include <filesystem>

using namespace vr::client;

static void print(const std::string& path) {
  Object field;
  {
    const Report report = Application::create().OpenReport(path);
    report.ParameterFields()[1].SetCurrentValue("All");
    report.SelectPrinter("PDF", "PDF", path + ".pdf");
    report.PrintOut(false);
    field = report.Sections()["D"].ReportObjects()["Amount"];
  }
  // The field alone keeps its report, and the engine.
  const bool isAlive = vr::DllCanUnloadNow() == vr::S_FALSE;
  std::printf("%s %s\n", field.get("Name").text().c_str(), isAlive ? "is alive" : "is alone");
}

int main(int argc, char** argv) try {
  std::filesystem::current_path("/");  // as services do
  std::puts(vr::moduleFolder().c_str());
  std::puts(vr::resourceFolder().c_str());
  std::puts(vr::LoadString(vr::error::notImplemented.value).value_or("no text").c_str());
  for (int i = 2; i < argc; ++i)
    if (const vr::Library plugin(argv[i]); !plugin) std::puts(plugin.error().c_str());
  for (int times = 0; times < 2; ++times) {
    print(argv[1]);
    if (vr::DllCanUnloadNow() != vr::S_OK) std::puts("The engine stays.");
  }
} catch (const std::exception& e) {
  std::puts(e.what());
  return 1;
}

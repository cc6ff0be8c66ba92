// Printers of the system.
#include <doctest/doctest.h>

#include <csignal>
#include <filesystem>

#include "platform/print/printer.h"
#include "support/print_programs.h"

using namespace vr;

TEST_CASE("printers of the system") {
  PrintPrograms programs;
  std::string names;
  // A star marks the default, so one string checks names, order and default.
  for (auto& printer : printers()) names += printer.name + (printer.isDefault ? "* " : " ");
  CHECK(names == "PDF* Office Label_2 ");
  setDefaultPrinter("Office");
  CHECK(defaultPrinter()->name == "Office");
  using Sources = std::vector<std::pair<int16_t, std::string>>;
  CHECK(paperSources("Office") == Sources{{DMBIN_AUTO, "Auto"}, {1, "Upper"}, {DMBIN_USER + 2, "Photo"}});

  DEVMODE mode;
  mode.fields = DM_PAPERSIZE | DM_ORIENTATION | DM_COPIES | DM_DUPLEX | DM_DEFAULTSOURCE | DM_COLOR;
  mode.paperSize = DMPAPER_A4;
  mode.orientation = DMORIENT_LANDSCAPE;
  mode.copies = 3;
  mode.duplex = DMDUP_VERTICAL;
  mode.defaultSource = DMBIN_USER + 2;
  mode.color = DMCOLOR_MONOCHROME;
  CHECK(printerInformation("Office", mode).GetDeviceCaps(PHYSICALOFFSETX) == 360);
  PrintJob job("Office", "", mode);
  // Runs the same job from start to end and returns the first error, which is false after success;
  // the checks below call it again under other conditions.
  auto print = [&] {
    if (auto e = job.StartDoc("-d Title; $(x)")) return e;
    job.StartPage().TextOut({0, 0}, "on paper");
    return job.EndDoc();
  };
  CHECK_FALSE(print());
  // The title starts like an option and holds shell characters, yet has to arrive as one argument.
  // Landscape leaves the medium at 210x297.
  CHECK(readFile(programs / "arguments")
            .starts_with(
                "-d\nOffice\n-t\n-d Title; $(x)\n-n\n3\n-o\nmedia=custom_210x297mm_210x297mm\n-o\n"
                "sides=two-sided-long-edge\n-o\nprint-color-mode=monochrome\n-o\nInputSlot=Photo\n--\n/"));
  CHECK(outputOf({"pdftotext", programs / "printed", "-"}).starts_with("on paper"));

  // With SIGCHLD ignored the kernel reaps children itself and a plain waitpid fails with ECHILD,
  // so success has to be recognized without it.
  const auto handler = signal(SIGCHLD, SIG_IGN);  // as some servers do
  CHECK_FALSE(print());
  // From here on printing fails, with the same error under either handler.
  writeFile(programs / "broken", "");
  CHECK(print().value == 14539);
  signal(SIGCHLD, handler);
  CHECK(print().value == 14539);
  CHECK(std::filesystem::is_empty(programs / "spool"));
}

#include <filesystem>
#include <thread>

#include "dialogs/print.h"
#include "framework/print/printer.h"
#include "platform/window/script.h"
#include "support/print_programs.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("a printer of the system gets one copy, or a file gets it") {
  PrintPrograms programs;
  const DEVMODE settings{.fields = DM_COPIES, .copies = 3};
  auto printer = CreatePrinterForReport("winspool", "office", "Ne00:", &settings, true);
  REQUIRE(printer);
  PageMargins margins;
  CHECK((printer->GetPrintableMargins(margins) && margins == PageMargins{360, 360, 360, 360}));

  auto dc = printer->MakeDC();
  QMDrawContext page(*dc);
  auto print = [&](const std::string& file) {
    return page.StartDoc("Orders", file) && page.StartPage() && page.EndPage() && page.EndDoc();
  };
  REQUIRE(print(programs / "kept.pdf"));
  CHECK(readFile(programs / "kept.pdf").starts_with("%PDF"));
  // Has to come before the next print, which goes to the printer.
  CHECK_FALSE(std::filesystem::exists(programs / "printed"));
  REQUIRE(print({}));
  // The name "office" reaches the program as "Office", and one copy is asked for although the
  // settings keep 3.
  CHECK(readFile(programs / "arguments").starts_with("-d\nOffice\n-t\nOrders\n-n\n1\n"));
  CHECK(printer->GetDevModeHandle()->copies == 3);
}

TEST_CASE(
    "printers come and go: one that goes while somebody chooses it stays chosen, one that comes prints") {
  PrintPrograms programs;
  const auto away = CreatePrinterForReport("CUPS", "Photo", "lp:Photo", nullptr, /*strict=*/false);
  using enum printSetupDialog::Id;
  DialogScript(kTemplate)
      .select(kPrinterName, "Label_2")
      .press(kLandscape)
      .step("its list is read again after ten seconds",
            [&](CDialog&) {
              // From here on Label_2, already selected, is missing from the list and Photo is in
              // it.
              programs.write("lpstat", "echo Office; echo Photo");
              std::this_thread::sleep_for(std::chrono::milliseconds(10'100));
              return true;
            })
      .press(IDOK)
      .queue();
  const auto printer = CreatePrinterFromPrintDialog(nullptr, nullptr);
  CHECK(DialogScript::failures() == "");
  DEVNAMES names;
  std::optional<DEVMODE> settings;
  REQUIRE((printer && printer->GetDeviceNames(names, settings)));
  CHECK(names.device == "Label_2");
  // A4 in twips, 11907 by 16839, with the sides swapped by the landscape button.
  CHECK(printer->GetPaperSize() == Size{16839, 11907});

  const auto dc = away->MakeDC();
  QMDrawContext page(*dc);
  REQUIRE((page.StartDoc("Orders") && page.StartPage() && page.EndPage() && page.EndDoc()));
  CHECK(readFile(programs / "arguments").starts_with("-d\nPhoto\n"));
}

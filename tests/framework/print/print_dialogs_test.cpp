/*
 * Plays scripted input into the print dialog and the printer setup dialog, and checks the job
 * settings or the printer that come out. A DialogScript has to be queued before the call that
 * opens the dialog, because that call returns only when the dialog is closed. Expectations are
 * small functions run on the open dialog, and what went wrong in them is read afterwards from
 * DialogScript::failures().
 */
#include "framework/print/print_dialogs.h"

#include "dialogs/print.h"
#include "framework/print/printer.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

auto isChecked(uint16_t id, bool on = true) {
  // Captured by value, since the script runs the function long after isChecked has returned.
  return [=](CDialog& d) {
    return bool(d.item<CButton>(id)->GetCheck()) == on;
  };
}
auto isEmpty(uint16_t id) {
  return [=](CDialog& d) {
    return d.GetDlgItem(id)->GetWindowText().empty();
  };
}
auto printerControlsAre(bool enabled) {
  using enum printSetupDialog::Id;
  return [=](CDialog& d) {
    constexpr std::array kControls{kPrinterName, kProperties, kDefaultProperties, kPaperSize,
                                   kPaperSource, kPortrait,   kLandscape};
    // All of them must agree, so a mixed state fails for true as well as for false.
    return std::ranges::all_of(kControls,
                               [&](uint16_t id) { return d.GetDlgItem(id)->IsWindowEnabled() == enabled; });
  };
}

std::unique_ptr<Printer> choose(const Printer* current, DialogScript script) {
  script.queue();
  // The result is null when the dialog was cancelled.
  auto chosen = CreatePrinterFromPrintDialog(nullptr, current);
  CHECK(DialogScript::failures() == "");
  return chosen;
}

}  // namespace

TEST_CASE("choosing pages and copies") {
  using enum printDialog::Id;
  auto user = [] {
    return DialogScript(kTemplate);
  };
  // Text in kFrom or kTo is enough to choose a range, without a press on kPages. After a press on
  // kPages the keys must land in kFrom, so that press has to move the focus. An empty kTo leaves
  // the last page at its default.
  struct {
    const char* what;
    // RunPrintDialog changes this in place, and it is then compared with the settings after.
    PrintJobSettings before;
    DialogScript script;
    PrintJobSettings after;
  } cases[] = {
      {"all pages, whatever the fields hold",
       {},
       user().expect(isChecked(kAll)).setText(kFrom, "7").press(kAll),
       {}},
      {"a range", {}, user().setText(kFrom, "2").setText(kTo, "5"), {2, 5}},
      {"all from the second page on",
       {},
       user().expect(isEmpty(kTo)).press(kPages).keys("2"),
       {.firstPage = 2}},
      {"the range of before",
       {3, 4, true, 2, "out.pdf"},
       user().expect(isChecked(kPages)),
       {3, 4, true, 2, "out.pdf"}},
      {"not collated",
       {},
       user().expect(isChecked(kCollate)).check(kCollate, false).setText(kCopies, "4"),
       {.collate = false, .copies = 4}},
      {"one copy after all", {.copies = 3}, user().setText(kCopies, "1"), {}},
  };
  // The 9 copies belong to the printer. Cases that start from default settings must not end with
  // them in the job.
  const DEVMODE settings{.fields = DM_COPIES, .copies = 9};
  auto printer = CreateDefaultPrinterWithDevMode(&settings);
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    c.script.press(IDOK).queue();
    CHECK(printer->RunPrintDialog(nullptr, c.before));
    CHECK(c.before == c.after);
    CHECK(DialogScript::failures() == "");
  }

  PrintJobSettings untouched;
  // A change is made before cancelling, to show that it is dropped.
  user().check(kCollate, false).press(IDCANCEL).queue();
  CHECK_FALSE(printer->RunPrintDialog(nullptr, untouched));
  CHECK(untouched == PrintJobSettings{});
}

TEST_CASE("one copy leaves the count to the printer's settings") {
  QMPrintDialog dialog(nullptr, DEVMODE{.fields = DM_COPIES, .copies = 3}, {}, {}, 1, 65535);
  DialogScript(printDialog::kTemplate).press(IDOK).queue();
  REQUIRE(dialog.DoModal() == IDOK);
  // The job asks for one copy, so the 3 of the DEVMODE come through.
  CHECK(dialog.GetSettings().copies == 3);
  CHECK(dialog.GetFromPage() == -1);
}

TEST_CASE("choosing a printer") {
  using enum printSetupDialog::Id;
  auto usual = CreateDefaultPrinter();
  // The test case runs from the top for each subcase, so the steps added to this script never pile
  // up.
  DialogScript user(kTemplate);
  SUBCASE("cancelled") {
    CHECK_FALSE(choose(usual.get(), user.press(IDCANCEL)));
  }
  SUBCASE("none, and one again") {
    auto none = choose(usual.get(), user.check(kNoPrinter).expect(printerControlsAre(false)).press(IDOK));
    CHECK_FALSE(none->IsNamedPrinter());
    auto again = choose(none.get(), DialogScript(kTemplate)
                                        .expect(printerControlsAre(false))
                                        .check(kNoPrinter, false)
                                        .expect(printerControlsAre(true))
                                        .press(IDOK));
    // Leaving "no printer" leads back to the default printer, without settings of its own.
    CHECK((again->IsDefaultPrinter() && !again->GetDevModeHandle()));
  }
  SUBCASE("own paper, and the printer's again") {
    // Pressing kLandscape must clear kDefaultProperties by itself, as the paper now differs from
    // the printer's own.
    auto across = choose(usual.get(), user.expect(isChecked(kDefaultProperties))
                                          .press(kLandscape)
                                          .expect(isChecked(kDefaultProperties, false))
                                          .select(kPaperSize, "A5")
                                          .press(IDOK));
    CHECK(across->IsDefaultPrinter());
    // A5 is 8391 by 11907 twips upright; landscape swaps the two.
    CHECK(across->GetPaperSize() == Size{11907, 8391});
    auto again = choose(across.get(), DialogScript(kTemplate)
                                          .check(kDefaultProperties)
                                          .expect([](CDialog& d) {
                                            return d.GetDlgItem(kPaperSize)->GetWindowText() == "A4" &&
                                                   d.item<CButton>(kPortrait)->GetCheck();
                                          })
                                          .press(IDOK));
    // With the default properties checked again, the settings are removed, not replaced by a copy
    // of the printer's.
    CHECK_FALSE(again->GetDevModeHandle());
  }
  SUBCASE("what the dialog does not show stays") {
    // Copies and duplex have to be carried over from the old settings. Paper 8 is A3, 16839 by
    // 23814 twips upright.
    const DEVMODE before{.fields = DM_PAPERSIZE | DM_COPIES | DM_DUPLEX,
                         .paperSize = 8,
                         .copies = 3,
                         .duplex = DMDUP_VERTICAL};
    // The temporary printer lives until the end of this statement, so the pointer holds while the
    // dialog is open.
    auto after = choose(CreateDefaultPrinterWithDevMode(&before).get(), user.press(kLandscape).press(IDOK));
    CHECK(after->GetPaperSize() == Size{23814, 16839});
    CHECK((after->GetDevModeHandle()->copies == 3 && after->GetDevModeHandle()->duplex == DMDUP_VERTICAL));
    const UnPrinter none(&before);
    CHECK(choose(&none, DialogScript(kTemplate).press(IDOK))->GetPaperSize() == Size{16839, 23814});
  }
  SUBCASE("other paper for the same file") {
    SpecificPrinter toFile("PDF", "PDF", "/tmp/out.pdf", nullptr);
    CHECK(choose(&toFile, user.select(kPaperSize, "A5").press(IDOK))->GetDevNamesHandle()->port ==
          "/tmp/out.pdf");
  }
}

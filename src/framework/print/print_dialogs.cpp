/*
 * Runs the two print dialogs on top of CPrintDialog. The constructors translate the caller's
 * settings into the base's fields, and OnInitDialog sets the controls that the base does not know.
 * While a dialog is open, OnMessage keeps the answers of those controls in members, so that they
 * can be read after it has closed. Pages and copies are translated back only after OK.
 */
#include "framework/print/print_dialogs.h"

#include "dialogs/print.h"
#include "platform/window/controls.h"

namespace vr {

// ---- The printer

namespace {

constexpr uint16_t kPrinterControls[] = {printSetupDialog::kPrinterName,       printSetupDialog::kProperties,
                                         printSetupDialog::kDefaultProperties, printSetupDialog::kPaperSize,
                                         printSetupDialog::kPaperSource,       printSetupDialog::kPortrait,
                                         printSetupDialog::kLandscape};
}  // namespace

QMPrintSetupDialog::QMPrintSetupDialog(CWnd* parent, std::optional<DEVNAMES> names,
                                       std::optional<DEVMODE> settings, bool customProperties, bool noPrinter)
    : CPrintDialog(/*setupOnly=*/true, printSetupDialog::kTemplate, parent),
      customProperties_(customProperties && !noPrinter),
      noPrinter_(noPrinter) {
  // Without a printer the names and settings passed in are dropped, and customProperties_ is false
  // whatever the caller asked for.
  if (noPrinter) return;
  devNames = std::move(names);
  devMode = std::move(settings);
}

bool QMPrintSetupDialog::OnInitDialog() {
  const bool setFocus = CPrintDialog::OnInitDialog();
  // The base goes first; then the two check boxes get their state from the members.
  setCustomProperties(customProperties_);
  item<CButton>(printSetupDialog::kNoPrinter)->SetCheck(noPrinter_);
  enablePrinterControls();
  return setFocus;
}

intptr_t QMPrintSetupDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(printSetupDialog::kNoPrinter):
      noPrinter_ = item<CButton>(printSetupDialog::kNoPrinter)->GetCheck();
      enablePrinterControls();
      return 0;
    case command(printSetupDialog::kDefaultProperties):
      // Ticking the box brings the printer's defaults back; clearing it only sets the flag.
      customProperties_ = !item<CButton>(printSetupDialog::kDefaultProperties)->GetCheck();
      if (!customProperties_) takePrinterDefaults();
      return 0;
    case command(printSetupDialog::kPortrait):
    case command(printSetupDialog::kLandscape):
    case command(printSetupDialog::kPaperSize, CBN_SELCHANGE):
    case command(printSetupDialog::kPaperSource, CBN_SELCHANGE):
    // Touching any of these makes the properties custom. The break lets the base handle the
    // message as well, unlike the returns above.
    case command(printSetupDialog::kProperties): setCustomProperties(true); break;
  }
  return CPrintDialog::OnMessage(m);
}

void QMPrintSetupDialog::enablePrinterControls() {
  // The "no printer" box is not in the list, so the user can still clear it.
  for (uint16_t id : kPrinterControls) GetDlgItem(id)->EnableWindow(!noPrinter_);
}

void QMPrintSetupDialog::setCustomProperties(bool custom) {
  customProperties_ = custom;
  item<CButton>(printSetupDialog::kDefaultProperties)->SetCheck(!custom);
}

// ---- Pages and copies

QMPrintDialog::QMPrintDialog(CWnd* parent, std::optional<DEVMODE> settings, std::optional<DEVNAMES> names,
                             const PrintJobSettings& job, int lowestPage, int highestPage)
    : CPrintDialog(/*setupOnly=*/false, printDialog::kTemplate, parent), job_(job) {
  const bool allPages = job.firstPage == 1 && job.lastPage == PrintJobSettings::kToTheEnd;
  flags = PD_NOSELECTION | PD_HIDEPRINTTOFILE | (allPages ? PD_ALLPAGES : PD_PAGENUMS);
  devMode = std::move(settings);
  devNames = std::move(names);
  minPage = lowestPage;
  maxPage = highestPage;
  fromPage = int(job.firstPage);
  // The open end is shown as 65535, and DoModal turns that number back into kToTheEnd.
  toPage = job.lastPage == PrintJobSettings::kToTheEnd ? PrintJobSettings::kShownAsTheEnd : int(job.lastPage);
  copies = job.copies;
}

int QMPrintDialog::DoModal() {
  // Read before the dialog runs, since that may change devMode.
  const int printersCopies = devMode && (devMode->fields & DM_COPIES) ? devMode->copies : 0;
  const int result = CPrintDialog::DoModal();
  if (result == IDOK) {
    job_.firstPage = PrintRange() ? uint32_t(fromPage) : 1;
    const bool limited = PrintRange() && toPage != PrintJobSettings::kShownAsTheEnd;
    job_.lastPage = limited ? uint32_t(toPage) : PrintJobSettings::kToTheEnd;
    // One copy leaves the count to the printer's settings, unless the user has typed it over a larger one.
    const bool leftOpen = copies == 1 && job_.copies == 1 && printersCopies > 0;
    // At this point job_.copies is still the count from before. With 3 in the printer's settings,
    // a job of 1 left at 1 gives 3, but a job of 5 set to 1 gives 1.
    job_.copies = uint16_t(leftOpen ? printersCopies : copies);
  }
  devMode.reset();
  devNames.reset();
  return result;
}

bool QMPrintDialog::OnInitDialog() {
  const bool setFocus = CPrintDialog::OnInitDialog();
  item<CButton>(printDialog::kCollate)->SetCheck(job_.collate);
  return setFocus;
}

intptr_t QMPrintDialog::OnMessage(const Msg& m) {
  if (m.key() != command(printDialog::kCollate)) return CPrintDialog::OnMessage(m);
  // Taken at each click, so job_.collate changes even if the user then cancels.
  job_.collate = item<CButton>(printDialog::kCollate)->GetCheck();
  return 0;
}

}  // namespace vr

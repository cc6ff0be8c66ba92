/*
 * Answers which printers there are, which one is the default, and what a page on each looks like.
 * There are two kinds, the built-in PDF printer and those of the system, and kDrivers says what
 * each kind can do. mergeSettings reduces the wanted settings to what that table allows and
 * settles the paper; printerInformation passes its result to pageOf for the measures. The default
 * is kept in the registry by name, so it can name a printer that is gone, and readers then fall
 * back to PDF.
 */
#include <langinfo.h>
#include <locale.h>

#include "platform/draw/target.h"
#include "platform/print/cups.h"
#include "platform/print/device.h"
#include "platform/system/program.h"
#include "platform/system/registry.h"

namespace vr {
namespace {

constexpr std::string_view kSystemDriver = "CUPS";
constexpr std::string_view kSettings = "Printers", kDefault = "Default";

// What kinds of printers can do.
struct Driver {
  std::string_view name;
  uint32_t fields;  // beyond paper and orientation
  int margin;       // twips on each side that stay white
};
// The order matters: driverOf uses the comparison with kPdfPrinter as the index, 0 for PDF and 1
// for any other name.
constexpr Driver kDrivers[] = {
    {kPdfPrinter, DM_COLOR, 0},
    {kSystemDriver, DM_COLOR | DM_COPIES | DM_COLLATE | DM_DEFAULTSOURCE | DM_DUPLEX, 360},
};
const Driver& driverOf(std::string_view printer) {
  return kDrivers[printer != kPdfPrinter];
}

// A system printer's port is "lp:" and its name; that of PDF is a folder, the home folder if there
// is none for documents.
PrinterInfo infoOf(const std::string& name) {
  if (name != kPdfPrinter) return {name, std::string(kSystemDriver), "lp:" + name};
  std::string documents = specialFolder(SpecialFolder::Documents);
  return {name, name, documents.empty() ? homeFolder() : documents};
}

std::string defaultName() {
  return registryText(HKEY_CURRENT_USER, kSettings, kDefault).value_or(std::string(kPdfPrinter));
}

// The paper of the user's country: A4 nearly everywhere.
int16_t usualPaper() {
  locale_t locale = newlocale(LC_PAPER_MASK, "", nullptr);
  if (!locale) return DMPAPER_A4;
  // This entry is no text: the lower half of the "pointer" is the height itself.
  intptr_t millimetres = intptr_t(nl_langinfo_l(_NL_PAPER_HEIGHT, locale));
  // The height was handed over as a value, so it outlives the locale.
  freelocale(locale);
  return int32_t(millimetres) == 279 ? DMPAPER_LETTER : DMPAPER_A4;
}

// A paper number decides alone: with DM_PAPERSIZE set, the form's name is not looked at, even if
// the number is unknown. Null when nothing matches.
const PaperForm* formOf(const DEVMODE& mode) {
  for (auto& form : paperForms())
    if (mode.fields & DM_PAPERSIZE ? form.id == mode.paperSize
                                   : (mode.fields & DM_FORMNAME) && form.name == mode.formName)
      return &form;
  return nullptr;
}

}  // namespace

std::vector<PrinterInfo> printers() {
  std::vector<PrinterInfo> all = {infoOf(std::string(kPdfPrinter))};
  for (auto& name : systemPrinters())
    if (name != kPdfPrinter) all.push_back(infoOf(name));  // one that writes PDF files too is not missed
  // A chosen name that is not in the list leaves the mark on the first entry, PDF, so exactly one
  // printer is the default.
  std::string chosen = defaultName();
  auto found = std::find_if(all.begin(), all.end(), [&](auto& printer) { return printer.name == chosen; });
  (found == all.end() ? all.front() : *found).isDefault = true;
  return all;
}

std::optional<PrinterInfo> defaultPrinter() {
  std::string name = defaultName();
  if (name != kPdfPrinter) {
    auto names = systemPrinters();
    if (std::find(names.begin(), names.end(), name) == names.end()) name = kPdfPrinter;
  }
  PrinterInfo printer = infoOf(name);
  printer.isDefault = true;
  return printer;
}

// The name is not checked here; printers and defaultPrinter do that when they read it.
void setDefaultPrinter(const std::string& name) {
  setRegistryValue(HKEY_CURRENT_USER, kSettings, kDefault, name);
}

// Every printer is offered all forms, and looks for the paper that comes nearest (printOnSystem).
std::vector<PaperForm> paperForms(const std::string&) {
  return paperForms();
}

std::vector<std::pair<int16_t, std::string>> paperSources(const std::string& printer) {
  std::vector<std::pair<int16_t, std::string>> sources;
  if (driverOf(printer).fields & DM_DEFAULTSOURCE) sources = systemPaperSources(printer);
  if (sources.empty()) sources.emplace_back(DMBIN_AUTO, "Auto");
  return sources;
}

// Starts from full defaults, lets the wanted fields that the driver knows replace them, then
// corrects values out of range.
DEVMODE mergeSettings(const std::string& printer, const DEVMODE& wanted) {
  const Driver& driver = driverOf(printer);
  DEVMODE mode;
  mode.deviceName = printer;
  mode.fields =
      DM_ORIENTATION | DM_PAPERSIZE | DM_FORMNAME | DM_PRINTQUALITY | DM_YRESOLUTION | driver.fields;
  mode.printQuality = mode.yResolution = kPageDpi;
  mode.color = DMCOLOR_COLOR;
  mode.defaultSource = DMBIN_AUTO;
  mode.paperSize = usualPaper();
  DEVMODE possible = wanted;
  // Paper and resolution are masked out here: the paper is settled below, and the resolution stays
  // kPageDpi. For PDF, three wanted copies remain one, as its fields lack DM_COPIES.
  possible.fields &= driver.fields | DM_ORIENTATION;
  mode.take(possible);
  if (mode.orientation != DMORIENT_LANDSCAPE) mode.orientation = DMORIENT_PORTRAIT;
  if (mode.duplex < DMDUP_SIMPLEX || mode.duplex > DMDUP_HORIZONTAL) mode.duplex = DMDUP_SIMPLEX;
  if (mode.defaultSource <= 0) mode.defaultSource = DMBIN_AUTO;
  mode.copies = std::max<int16_t>(mode.copies, 1);

  constexpr uint32_t kOwnSize = DM_PAPERLENGTH | DM_PAPERWIDTH;
  // Asks `wanted`, not `mode`, which has the usual paper already and would hide that none was
  // named. A known form wins over measures of one's own; those count only if both are given and
  // positive.
  const PaperForm* form = formOf(wanted);
  if (!form && (wanted.fields & kOwnSize) == kOwnSize && wanted.paperLength > 0 && wanted.paperWidth > 0) {
    mode.fields = (mode.fields | kOwnSize) & ~DM_FORMNAME;
    mode.paperSize = DMPAPER_USER;
    mode.paperLength = wanted.paperLength;
    mode.paperWidth = wanted.paperWidth;
    return mode;
  }
  // Relies on paperForms() having both papers that usualPaper can answer, since the form is used
  // without a test.
  if (!form) form = formOf(mode);  // the usual paper, which has a form
  mode.paperSize = form->id;
  mode.formName = form->name;
  return mode;
}

DeviceInfo pageOf(const std::string& printer, const DEVMODE& mode) {
  DeviceInfo page;
  page.technology = DeviceInfo::Printer;
  page.dpiX = page.dpiY = kPageDpi;
  page.bitsPerPixel = 24;
  page.paper = paperTwips(mode);  // a unit is a twip
  int margin = driverOf(printer).margin;
  page.margin = {margin, margin};
  // The margin goes off both sides: 12240 twips across with margins of 360 leave 11520. At least 1
  // remains on tiny paper.
  page.size = {std::max(page.paper.cx - 2 * margin, 1), std::max(page.paper.cy - 2 * margin, 1)};
  return page;
}

CDC printerInformation(const std::string& printer, const DEVMODE& mode) {
  return CDC(measuringTarget(pageOf(printer, mergeSettings(printer, mode))));
}

}  // namespace vr

/*
 * Runs the dialogs in which the user picks a printer, its paper and the pages of a job. At the
 * start the caller's wishes are merged with what the printer offers; after that the controls
 * change a working copy of the settings. The caller's fields get the result on OK, once the page
 * numbers have been read and found valid. A dialog for setup shows paper and has no pages to read.
 */
#include "platform/window/print_dialog.h"

#include <charconv>
#include <cmath>

#include "dialogs/print.h"
#include "platform/draw/bitmap.h"
#include "platform/res/resource.h"
#include "platform/system/locale.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "platform/window/data_exchange.h"
#include "platform/window/message_box.h"
#include "platform/window/standard_dialogs.h"
#include "text_ids.h"

namespace vr {

namespace {
using printDialog::kAll, printDialog::kCopies, printDialog::kFrom, printDialog::kPages, printDialog::kPrinter,
    printDialog::kTo;
using printSetupDialog::kLandscape, printSetupDialog::kPaperSize, printSetupDialog::kPaperSource,
    printSetupDialog::kPortrait, printSetupDialog::kPrinterName, printSetupDialog::kProperties,
    printSetupDialog::kSheet, printSetupDialog::kStatus, printSetupDialog::kType, printSetupDialog::kWhere;
constexpr uint16_t kHelp = 1038, kCollate = 1041, kSelection = 1057;  // Our own templates leave them out.

// Controls that the template lacks are passed over, so one class can serve templates with
// different fields.
void show(const CDialog& d, uint16_t id, std::string_view text) {
  if (CWnd* w = d.GetDlgItem(id)) w->SetWindowText(text);
}
void check(const CDialog& d, uint16_t id, bool on) {
  if (auto* b = d.item<CButton>(id)) b->SetCheck(on);
}
bool isChecked(const CDialog& d, uint16_t id) {
  auto* b = d.item<CButton>(id);
  return b && b->GetCheck();
}

// Numbers as the user writes them.
std::string decimalPoint() {
  return GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_SDECIMAL).value_or(".");
}
std::string written(double value, int digits) {
  char text[64];
  std::string t(text, std::to_chars(text, std::end(text), value, std::chars_format::fixed, digits).ptr);
  // to_chars writes "." in every locale, so it is exchanged here. Without digits there is no point
  // to find.
  if (digits) t.replace(t.find('.'), 1, decimalPoint());
  return t;
}
std::optional<double> readNumber(std::string t) {
  std::erase(t, ' ');
  // from_chars knows only the point. Where the user's sign is a comma, "1 234,5" becomes 1234.5;
  // "12a" is refused, since something is left over after the number.
  if (size_t at = t.find(decimalPoint()); at != t.npos) t.replace(at, decimalPoint().size(), ".");
  double value = 0;
  auto [end, error] = std::from_chars(t.data(), t.data() + t.size(), value, std::chars_format::fixed);
  if (t.empty() || error != std::errc() || end != t.data() + t.size()) return {};
  return value;
}
// What is typed next takes the place of the text.
void enter(CWnd& field) {
  field.SetFocus();
  field.SendMessage(EM_SETSEL, 0, -1);
}
// Reads a number from a field. For one outside the limits the user is told, and the answer is nothing.
std::optional<double> readNumber(CDialog& d, uint16_t field, double least, double most, int digits = 0) {
  CWnd* w = d.GetDlgItem(field);
  auto typed = readNumber(w->GetWindowText());
  // With no digits a fraction is refused as well: 2.5 copies brings the message although it lies
  // within the limits.
  if (typed && *typed >= least && *typed <= most && (digits || *typed == std::floor(*typed))) return typed;
  constexpr uint32_t kNumberTooSmall = 61717;  // "Please enter %1s or a larger number."
  // An upper limit of kUncounted stands for an unknown end and would tell the user nothing, so the
  // text then names only the least.
  const bool isLimited = most < CPrintDialog::kUncounted;
  std::string text = LoadString(isLimited ? textId::numberOutOfRange : kNumberTooSmall).value_or("%1s ...");
  for (auto [mark, limit] : {std::pair("%1s", least), {"%2s", most}})
    if (size_t at = text.find(mark); at != text.npos) text.replace(at, 3, written(limit, digits));
  MessageBox(&d, text, d.GetWindowText(), MB_ICONEXCLAMATION);
  enter(*w);
  return {};
}

// The rows of a list have numbers. None is chosen when the number is not among them, as with paper of an own
// size.
template <class Rows, class Row>
void fill(const CDialog& d, uint16_t id, const Rows& rows, int16_t chosen, Row row) {
  auto* list = d.item<CComboBox>(id);
  if (!list) return;
  list->ResetContent();
  for (auto& r : rows) {
    auto [number, text] = row(r);
    int at = list->AddString(text);
    // The row goes by the index that AddString returned, not by a count, so number and text stay
    // together wherever the list puts it.
    list->SetItemData(at, uintptr_t(number));
    if (number == chosen) list->SetCurSel(at);
  }
}
int16_t chosenIn(const CDialog& d, uint16_t id) {
  auto* list = d.item<CComboBox>(id);
  // The list must exist: both callers are answering a message from it.
  return int16_t(list->GetItemData(list->GetCurSel()));
}

// A sheet with lines of text.
std::shared_ptr<Bitmap> sheet(bool across) {
  auto pixels = std::make_shared<Bitmap>(32, 32);
  CDC dc = CDC::onBitmap(pixels);
  dc.FillSolidRect({0, 0, 32, 32}, GetSysColor(COLOR_BTNFACE));
  Rect page = across ? Rect{2, 6, 30, 26} : Rect{6, 2, 26, 30};
  dc.FillSolidRect(page, rgb(255, 255, 255));
  dc.FrameRect(page, {.color = rgb(0, 0, 0)});
  // The lines lie four pixels apart: six on the upright page, at 6, 10 and so on to 26, and four
  // on the one lying across, at 10 to 22.
  for (int y = page.top + 4; y < page.bottom - 3; y += 4)
    dc.FillSolidRect({page.left + 4, y, page.right - 4, y + 1}, rgb(128, 128, 128));
  return pixels;
}

// What else a printer can do.
class PrinterProperties : public CDialog {
 public:
  PrinterProperties(DEVMODE& m, CWnd* parent)
      : CDialog(standardDialog(kTemplate), parent),
        mode_(m),
        sides_(m.duplex - DMDUP_SIMPLEX),  // the radio buttons stand in the order of the DMDUP_ values
        color_(m.color == DMCOLOR_COLOR) {}

 protected:
  void DoDataExchange(CDataExchange& x) override {
    DDX_Radio(x, kOneSide, sides_);
    DDX_Check(x, kInColour, color_);
  }
  bool OnInitDialog() override {
    // The three radio buttons need ids that follow one another. Where the bit in fields is
    // missing, the choice is seen but cannot be changed.
    for (int i = 0; i < 3; ++i) GetDlgItem(uint16_t(kOneSide + i))->EnableWindow(mode_.fields & DM_DUPLEX);
    GetDlgItem(kInColour)->EnableWindow(mode_.fields & DM_COLOR);
    return CDialog::OnInitDialog();
  }
  void OnOK() override {
    CDialog::OnOK();
    // A duplex of 0 gave sides_ the value -1, which stands for no button. Without max it would be
    // written back as 0 and not as DMDUP_SIMPLEX.
    mode_.duplex = int16_t(DMDUP_SIMPLEX + std::max(0, sides_));
    mode_.color = color_ ? DMCOLOR_COLOR : DMCOLOR_MONOCHROME;
  }

 private:
  using enum printerProperties::Id;
  DEVMODE& mode_;
  int sides_, color_;
};
}  // namespace

// ---- the printer

bool CPrintDialog::OnInitDialog() {
  printers_ = printers();
  auto wanted = [&](const PrinterInfo& p) {
    return devNames ? p.name == devNames->device : p.isDefault;
  };
  // A printer that devNames asks for but that is not in the list gives way to the default one, and
  // the port in devNames is then not used.
  auto found = std::ranges::find_if(printers_, wanted);
  if (found == printers_.end())
    found = std::ranges::find_if(printers_, &PrinterInfo::isDefault);
  else if (devNames && !devNames->port.empty())
    found->port = devNames->port;  // choosing paper does not change where the pages go
  chosen_ = int(found - printers_.begin());
  settings_ = mergeSettings(printer().name, devMode.value_or(DEVMODE{}));
  if (auto* list = item<CComboBox>(kPrinterName)) {
    for (auto& p : printers_) list->AddString(p.name);
    list->SetCurSel(chosen_);
  }
  showPrinter();
  setupOnly_ ? showPaper() : showPages();
  return CDialog::OnInitDialog();
}

void CPrintDialog::showPrinter() {
  show(*this, kPrinter, printer().name);
  show(*this, kType, printer().driver);
  show(*this, kWhere, printer().port);
  show(*this, kStatus, printer().isDefault ? LoadString(textId::defaultPrinter).value_or("") : "");
}

void CPrintDialog::showPaper() {
  fill(*this, kPaperSize, paperForms(printer().name), settings_.paperSize,
       [](auto& f) { return std::pair(f.id, f.name); });
  fill(*this, kPaperSource, paperSources(printer().name), settings_.defaultSource, [](auto& s) { return s; });
  bool across = settings_.orientation == DMORIENT_LANDSCAPE;
  check(*this, kPortrait, !across);
  check(*this, kLandscape, across);
  // The member owns the picture, since the control is handed a bare pointer.
  sheet_ = sheet(across);
  if (auto* picture = item<CStatic>(kSheet)) picture->SetBitmap(sheet_.get());
}

void CPrintDialog::takePrinterDefaults() {
  settings_ = mergeSettings(printer().name, {});
  showPaper();
}

void CPrintDialog::editProperties() {
  // The properties are edited in a copy, so that Cancel leaves settings_ as it was.
  DEVMODE edited = settings_;
  if (PrinterProperties(edited, this).DoModal() == IDOK) settings_ = edited;
}

intptr_t CPrintDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kPrinterName, CBN_SELCHANGE):
      chosen_ = item<CComboBox>(kPrinterName)->GetCurSel();
      // What was chosen so far goes into the merge with the new printer, so it is not simply
      // dropped.
      settings_ = mergeSettings(printer().name, settings_);
      showPrinter();
      if (setupOnly_) showPaper();
      return 0;
    case command(kPaperSize, CBN_SELCHANGE):
      settings_.take({.fields = DM_PAPERSIZE, .paperSize = chosenIn(*this, kPaperSize)});
      return 0;
    case command(kPaperSource, CBN_SELCHANGE):
      settings_.take({.fields = DM_DEFAULTSOURCE, .defaultSource = chosenIn(*this, kPaperSource)});
      return 0;
    case command(kPortrait):
    case command(kLandscape):
      if (!setupOnly_) break;
      settings_.orientation = m.control() == kLandscape ? DMORIENT_LANDSCAPE : DMORIENT_PORTRAIT;
      showPaper();
      return 0;
    case command(kPages):
      if (CWnd* first = GetDlgItem(kFrom)) enter(*first);
      return 0;
    case command(kFrom, EN_CHANGE):
    case command(kTo, EN_CHANGE):
      if (setupOnly_) break;
      // Typing a page number chooses the pages. The other two buttons are cleared here by hand; a
      // template without the selection is no trouble, as check passes over it.
      for (uint16_t id : std::initializer_list<uint16_t>{kAll, kSelection, kPages})
        check(*this, id, id == kPages);
      return 0;
    case command(kProperties): editProperties(); return 0;
    case command(kHelp): SendMessage(WM_COMMANDHELP); return 0;
  }
  return CDialog::OnMessage(m);
}

// ---- the pages

void CPrintDialog::showPages() {
  show(*this, kFrom, std::to_string(fromPage));
  show(*this, kTo, toPage == kUncounted ? "" : std::to_string(toPage));
  show(*this, kCopies, std::to_string(copies));
  // The buttons are set after the texts: a change in the page fields makes OnMessage check kPages,
  // and these lines must have the last word.
  check(*this, kCollate, flags & PD_COLLATE);
  check(*this, kPages, flags & PD_PAGENUMS);
  check(*this, kSelection, flags & PD_SELECTION);
  check(*this, kAll, !(flags & (PD_PAGENUMS | PD_SELECTION)));
  auto enable = [&](uint16_t id, bool on) {
    if (CWnd* w = GetDlgItem(id)) w->EnableWindow(on);
  };
  enable(kSelection, !(flags & PD_NOSELECTION));
  for (uint16_t id : {kPages, kFrom, kTo}) enable(id, !(flags & PD_NOPAGENUMS));
}

bool CPrintDialog::readPages() {
  bool range = isChecked(*this, kPages);
  auto read = [&](uint16_t field, int least, int most, int& value) {
    if (!GetDlgItem(field)) return true;
    auto typed = readNumber(*this, field, least, most);
    value = int(typed.value_or(value));
    return typed.has_value();
  };
  // The range is read into locals, and the members change only when all fields were valid. The
  // copies come last, and a refused number leaves them as they were, so the dialog can go on after
  // an error.
  int from = fromPage, to = toPage;
  if (range && !read(kFrom, minPage, maxPage, from)) return false;
  // An empty last page means up to the end: 12 if maxPage is 12, or kUncounted if nobody knows.
  // Otherwise the first page is the lower limit, so 5 to 3 is refused with 5 as the least.
  const CWnd* const end = GetDlgItem(kTo);
  if (range && end && end->GetWindowText().empty())
    to = std::min(maxPage, kUncounted);
  else if (range && !read(kTo, from, maxPage, to))
    return false;
  if (!read(kCopies, 1, 9999, copies)) return false;
  fromPage = from;
  toPage = to;
  // Only the three bits that the user can change are replaced. Flags of 0x14 with pages chosen and
  // collating switched off become 6: PD_NOSELECTION stays and PD_PAGENUMS is added.
  flags = (flags & ~(PD_PAGENUMS | PD_SELECTION | PD_COLLATE)) | (range ? PD_PAGENUMS : 0) |
          (isChecked(*this, kSelection) ? PD_SELECTION : 0) | (isChecked(*this, kCollate) ? PD_COLLATE : 0);
  return true;
}

void CPrintDialog::OnOK() {
  // Returning without the base class keeps the dialog open. The user has had the message by then,
  // and the faulty field has the focus.
  if (!setupOnly_ && !readPages()) return;
  const PrinterInfo& p = printer();
  devNames = DEVNAMES{p.driver, p.name, p.port, p.isDefault};
  devMode = mergeSettings(p.name, settings_);
  CDialog::OnOK();
}

}  // namespace vr

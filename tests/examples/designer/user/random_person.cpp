#include "random_person.h"

#include <algorithm>
#include <array>

#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "designer/formula/pane.h"
#include "examples/designer/designer_user.h"
#include "platform/window/controls.h"
#include "support/stage.h"

namespace vr {
namespace {

constexpr uint16_t kFormulaEditor = 16628, kFormulaPane = 59648, kHyperlinkPage = 22745,
                   kNumberStylePage = 16840;
// A kind of hyperlink without an address is none, and the list of styles drops one of the user's that is not
// taken.
constexpr uint16_t kForgetful[] = {kHyperlinkPage, kNumberStylePage, 101};
// Their buttons change the report at once, whatever closes them.
constexpr uint16_t kActAtOnce[] = {kFormulaEditor, 16673, 16674, 16675};
constexpr int kMostDialogs = 4;  // above each other

// What leaves the report and the window, and what the person does by itself.
constexpr std::string_view kLeftOut[] = {
    "&New...",
    "&Open...",
    "&Save",
    "Save &As...",
    "Save a &Copy...",
    "&Print...",
    "&Export...",
    "E&xit",
    "&Preview",
    "&Undo",
    "&Redo",
    "Undo All",
    "Redo All",
    "&Refresh Data",
    "&Object...",
    "&Fields",
    "Opt&ions...",
    "Zoom &In",
    "Zoom &Out",
    "&Actual Size",
    "Log &On Server...",
    "Show S&QL Query...",  // The report then has the totals that the query needs.
};
// The history does not hold these: undo leaves the printer and the options of the report as they are.
constexpr std::string_view kBesideHistory[] = {"P&rinter Setup...", "Report Op&tions..."};
// Those that show one of several things begin with the first of them again, and stand not here.
constexpr std::string_view kShownAgain[] = {
    "Pa&ge Setup...",        "&Document Properties...", "Report Op&tions...", "&Format...",
    "&Highlighting...",      "Summary &Operation...",   "&Chart|&Expert...",  "&Chart|&Options...",
    "&Chart|&Grid Lines...", "&Chart|T&itles...",       "Cross-&Tab...",      "Subre&port|&Links...",
    "&Group Expert...",      "Sort &Records...",
};

}  // namespace

RandomPerson::RandomPerson(DesignWindow& window, DialogHand& hand, bool tells)
    : window_(window), hand_(hand), tells_(tells), report_(window.file().report()) {}

std::vector<RandomPerson::Choice> RandomPerson::commands() {
  std::vector<Choice> all;
  uint16_t id = kFirstCommand;
  for (const Menu& menu : menus())
    for (const Command& command : menu.commands) {
      if (command.run && !std::ranges::count(kLeftOut, command.text))
        all.push_back({id, std::ranges::count(kShownAgain, command.text) > 0});
      ++id;
    }
  return all;
}

void RandomPerson::tell(const std::string& what) const {
  if (tells_) fprintf(stderr, "%*s%s\n", 2 + 2 * open_, "", what.c_str());
}

// ---- One act

std::string RandomPerson::Act() {
  done_.clear();
  if (!window_.surface()) window_.showMainReport();
  std::string wrong;
  switch (hand_.below(12)) {
    case 0:
      tell(done_ = "undo");
      wrong = report_.Undo();
      break;
    case 1:
      tell(done_ = "redo");
      wrong = report_.Redo();
      break;
    case 2:
      tell(done_ = "drag");
      listen();
      hand_.drag(*window_.surface());
      break;
    case 3: writeText(); break;
    case 4: dropField(); break;
    case 5: useField(); break;
    case 6:
      wrong = onSelected(*std::ranges::find_if(commands_, [copies = hand_.below(2)](const Choice& choice) {
        return commandOf(choice.id)->text == std::string_view(copies ? "&Copy" : "&Paste");
      }));
      break;
    default: wrong = onSelected(hand_.oneOf(commands_));
  }
  if (wrong.empty()) {
    window_.endEditing();
    PumpMessages();
    window_.SendMessage(WM_KICKIDLE);
    wrong = report_.Look();
  }
  DialogScript::failures();  // Not all that is tried can be done.
  return wrong.empty() ? "" : done_ + ": " + wrong;
}

std::string RandomPerson::onSelected(const Choice& choice) {
  selectObjects();
  const std::string wrong = report_.Look();  // A click may place what an insertion waits with.
  return wrong.empty() && canRun(window_, *commandOf(choice.id)) ? run(choice) : wrong;
}

std::string RandomPerson::TakeAllBack() {
  window_.endEditing();
  const std::string wrong = report_.UndoAll();
  return wrong.empty() ? "" : "undo all: " + wrong;
}

void RandomPerson::select(std::vector<client::ReportObject> objects) {
  window_.surface()->selection.set(std::move(objects));
}

// Mostly one object, now and then a section.
void RandomPerson::selectObjects() {
  Surface& surface = *window_.surface();
  if (hand_.below(4) == 0) return clickMouse(surface, hand_.anywhere(surface));
  std::vector<client::ReportObject> all, some;
  for (const Band& band : surface.bands().all())
    for (const client::Object& object : band.section.ReportObjects())
      all.push_back(object.as<client::ReportObject>());
  if (all.empty()) return;
  for (int count = hand_.below(4) ? 1 : 2 + hand_.below(3); count > 0; --count) {
    const client::ReportObject& one = hand_.oneOf(all);
    if (std::ranges::find(some, one) == some.end()) some.push_back(one);
  }
  select(std::move(some));
}

void RandomPerson::writeText() {
  static constexpr const char* kKeys[] = {"Größe €",  "{Enter}",  "{Delete}", "{Left}",
                                          "{Ctrl+A}", "{Ctrl+B}", "{Ctrl+X}", "{Ctrl+V}"};
  Surface& surface = *window_.surface();
  for (const Band& band : surface.bands().all())
    for (const client::Object& object : band.section.ReportObjects())
      if (const auto text = object.as<client::ReportObject>();
          text.Kind() == vrTextObject && hand_.below(2)) {
        listen();
        tell(done_ = "write");
        select({text});
        surface.editText(text, surface.pixelsOf(surface.bands().contentOf(text)).topLeft() + Point{2, 2});
        for (int keys = 1 + hand_.below(5); keys > 0; --keys) {
          const char* const one = hand_.oneOf(kKeys);
          tell(one);
          steps().keys(one).run(window_);
        }
        return;
      }
}

void RandomPerson::dropField() {
  static constexpr const char* kFields[][2] = {
      {"orders", "quantity"}, {"customers", "name"}, {"Special Fields", "Page Number"}};
  const auto& [branch, field] = hand_.oneOf(kFields);
  auto& tree = *window_.item<FieldTree>(DesignWindow::kFields);
  if (!tree.IsWindowVisible()) return;
  listen();
  tell(done_ = std::string("drop ") + field);
  steps().expand(DesignWindow::kFields, branch).click(DesignWindow::kFields, field).run(window_);
  if (const auto data = tree.selectedData())
    dropOn(*window_.surface(), data, DropCopy, hand_.anywhere(*window_.surface()));
}

// What the menu of the field tree offers.
void RandomPerson::useField() {
  const ::FieldKind& kind = hand_.oneOf(fieldKinds());
  const std::vector<ListedField> fields = kind.list(window_.report());
  const std::array actions{kind.edit, kind.rename, kind.remove};
  const auto action = hand_.oneOf(actions);
  if (fields.empty() || !action) return;
  const ListedField& field = hand_.oneOf(fields);
  if (!field.offer.field) return;
  listen();
  tell(done_ = (action == kind.edit ? "edit " : action == kind.rename ? "rename " : "remove ") + field.name);
  window_.run([&] { action(field.offer.field, int32_t(window_.handle())); });
}

std::string RandomPerson::run(const Choice& choice) {
  listen();
  tell(done_ = commandOf(choice.id)->text);
  confirmed_ = false;
  page_.reset();
  const bool hasDialog = std::string_view(commandOf(choice.id)->text).ends_with("...");
  window_.SendMessage(WM_COMMAND, choice.id);
  if (!hasDialog) return "";
  if (!confirmed_) {
    const std::string wrong = report_.LookUnchanged();
    return wrong.empty() ? "" : "it was cancelled, but " + wrong;
  }
  if (std::ranges::count(kBesideHistory, commandOf(choice.id)->text)) report_.BeginAnew();
  return choice.isShownAgain && page_ && window_.surface() ? openAgain(choice) : "";
}

std::string RandomPerson::openAgain(const Choice& choice) {
  const std::string told = DialogScript::failures();
  if (told.find("nobody answered") != told.npos || !canRun(window_, *commandOf(choice.id))) return "";
  std::string differences;
  bool isFirst = true;
  DialogScript::whenUnexpected([&](CDialog& dialog) {
    if (std::exchange(isFirst, false) && OpenPage(dialog, page_->page))
      differences = Differences(*page_, PageShownBy(dialog));
  });
  window_.SendMessage(WM_COMMAND, choice.id);
  return differences.empty() ? "" : "opened again, it shows something else: " + differences;
}

// ---- Dialogs

void RandomPerson::listen() {
  DialogScript::whenUnexpected([this](CDialog& dialog) { use(dialog); });
  for (int questions = 0; questions < 4; ++questions)
    DialogScript::answer("?", hand_.below(3) ? IDYES : hand_.below(2) ? IDNO : IDCANCEL);
}

void RandomPerson::use(CDialog& dialog) {
  const HWND window = dialog.handle();
  const auto isOpen = [&] {
    return windowFrom(window) && dialog.IsWindowVisible();
  };
  const std::string name = dialog.GetWindowText() + " " + std::to_string(dialog.templateId());
  done_ += " > " + name;
  ++open_;
  tell(name);
  confirmed_ |= std::ranges::count(kActAtOnce, dialog.templateId()) > 0;
  if (dialog.templateId() == kFormulaEditor && hand_.below(4)) useFormulaEditor(dialog);
  for (int tries = open_ < kMostDialogs ? hand_.below(8) : 0; tries > 0 && isOpen(); --tries) {
    hand_.ChangeSomething(dialog);
    PumpMessages();
  }
  if (!isOpen()) confirmed_ = true;  // A double click may confirm it, or a button that goes on to another.
  if (isOpen() && hand_.below(4)) {
    const ShownPage page = PageShownBy(dialog);
    DialogScript(dialog.templateId()).press(IDOK).run(dialog);
    PumpMessages();
    if (!isOpen()) {
      tell("OK");
      confirmed_ = true;
      if (open_ == 1 && !std::ranges::count(kForgetful, page.page)) page_ = page;
    }
  }
  if (isOpen()) {
    tell("Cancel");
    if (open_ == 1) page_.reset();  // It was asked again.
    if (dialog.GetDlgItem(IDCANCEL))
      DialogScript(dialog.templateId()).press(IDCANCEL).run(dialog);
    else
      dialog.SendMessage(WM_CLOSE);
  }
  --open_;
}

void RandomPerson::useFormulaEditor(CDialog& dialog) {
  static constexpr const char* kFormulas[] = {"1",           "{Orders.quantity} * 2", "\"a\"",
                                              "CurrentDate", "{Orders.quantity} > 3", "{Customers.name}",
                                              "if 1 then"};
  auto* const pane = dialog.item<FormulaEditCtrl>(kFormulaPane);
  if (!pane) return;
  const char* const text = hand_.oneOf(kFormulas);
  tell(text);
  pane->SetSel(0, -1);
  pane->ReplaceSel(text, true);
  pumpUntil([] { return CWnd::GetFocus() != nullptr; });
  DialogScript(kFormulaEditor).keys("{Ctrl+S}").run(dialog);
}

}  // namespace vr

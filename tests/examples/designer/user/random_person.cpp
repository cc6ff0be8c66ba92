#include "random_person.h"

#include <algorithm>
#include <array>

#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "designer/formula/editor_frame.h"
#include "dialogs/database-location.h"
#include "dialogs/font-format.h"
#include "dialogs/format-pages.h"
#include "dialogs/grouping.h"
#include "dialogs/tabs-format.h"
#include "dialogs/text-font-format.h"
#include "examples/designer/designer_user.h"
#include "platform/window/controls.h"
#include "support/stage.h"

namespace vr {
namespace {

// A kind of hyperlink without an address is none, the list of styles drops one of the user's that is not
// taken, no font has a style that somebody has made up, tab stops wait to be chosen again, and a value that
// was typed for a named group has joined the others.
constexpr uint16_t kForgetful[] = {
    hyperlinkPage::kTemplate,     numberStylePage::kTemplate, 101,
    textFontPage::kTemplate,      objectFontPage::kTemplate,  tabsPage::kTemplate,
    specifiedOrderPage::kTemplate};
// Their buttons change the report at once, whatever closes them.
constexpr uint16_t kActAtOnce[] = {FormulaEditorFrame::kFrame, removeDatabaseDialog::kTemplate,
                                   setLocationDialog::kTemplate, setAliasDialog::kTemplate};
constexpr int kMostDialogs = 4;  // above each other
constexpr int kMostQuestions = 4;
constexpr int kAnyCommand = -1;  // the only act where pages are shown

// What leaves the report and the window, and what the person does by itself.
constexpr std::string_view kLeftOut[] = {
    "&New...",
    "&Open...",
    "&Save",
    "Save &As...",
    "Save a &Copy...",
    "E&xit",
    "&Undo",
    "&Redo",
    "Undo All",
    "Redo All",
    "&Object...",
    "&Fields",
    "Zoom &In",
    "Zoom &Out",
    "&Actual Size",
    "Show S&QL Query...",  // The report then has the totals that the query needs.
};
// These send the report elsewhere, or log on: the person looks at them and cancels.
constexpr std::string_view kOnlyLookedAt[] = {"&Print...", "&Export...", "Log &On Server..."};
// The history does not hold these: undo leaves the printer and the options of the report as they are.
constexpr std::string_view kBesideHistory[] = {"P&rinter Setup...", "Report Op&tions..."};
// Each time these ask for something new. All others show what was confirmed in them.
constexpr std::string_view kAskAnew[] = {
    "Text from &File...",
    "For&mula Field...",
    "&Parameter Field...",
    "S&QL Expression Field...",
    "&Running Total Field...",
    "&Group...",
    "&Subtotal...",
    "Gr&and Total...",
    "Summar&y...",
    "&Cross-Tab...",
    "C&hart...",
    "Su&breport...",
    "P&icture...",
    "Hyperlin&k...",
    "&Add Tables...",
    "&Remove Tables...",
    "&Delete Group...",
    "&Browse Data...",
    "&Find...",
};

// A condition that every record meets is none, and is no longer there. Where all groups are shown, the list
// of summaries only waits for one to be added.
bool hasNothingChosen(const ShownPage& page) {
  return std::ranges::any_of(page.controls, [](const auto& shown) {
    return shown.second == "'is any value.'" || shown.second == "'All'";
  });
}

}  // namespace

RandomPerson::RandomPerson(DesignWindow& window, DialogHand& hand, bool tells)
    : window_(window), hand_(hand), tells_(tells), report_(window.file().report()) {}

std::vector<RandomPerson::Choice> RandomPerson::commands() {
  std::vector<Choice> all;
  uint16_t id = kFirstCommand;
  for (const Menu& menu : menus())
    for (const Command& command : menu.commands) {
      if (command.run && !std::ranges::count(kLeftOut, command.text))
        all.push_back({id,
                       {.isOnlyLookedAt = std::ranges::count(kOnlyLookedAt, command.text) > 0,
                        .isShownAgain = !std::ranges::count(kAskAnew, command.text),
                        .isBesideHistory = std::ranges::count(kBesideHistory, command.text) > 0}});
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
  std::string wrong;
  if (!window_.surface() && hand_.below(3)) window_.showMainReport();
  switch (window_.surface() ? hand_.below(12) : kAnyCommand) {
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
    case 3: wrong = writeText(); break;
    case 4: dropField(); break;
    case 5: wrong = useField(); break;
    case 6:
      wrong = onSelected(*std::ranges::find_if(commands_, [copies = hand_.below(2)](const Choice& choice) {
        return commandOf(choice.id)->text == std::string_view(copies ? "&Copy" : "&Paste");
      }));
      break;
    case 7:
    case 8:
    case 9:
      selectObjects();
      wrong = report_.Look();
      if (wrong.empty()) wrong = useMenu(OfObjects);
      break;
    default: wrong = onSelected(hand_.oneOf(commands_));
  }
  if (wrong.empty()) {
    window_.endEditing();
    pumpUntil([this] { return !window_.isAtWork(); });
    PumpMessages();
    window_.SendMessage(WM_KICKIDLE);
    failures();
    wrong = report_.Look(wasAsked_);
  }
  return wrong.empty() ? "" : done_ + ": " + wrong;
}

std::string RandomPerson::onSelected(const Choice& choice) {
  if (window_.surface()) selectObjects();
  const std::string wrong = report_.Look();  // A click may place what an insertion waits with.
  return wrong.empty() && canRun(window_, *commandOf(choice.id)) ? run(choice) : wrong;
}

// Only these menus have what fits the object, such as a chart or a total, or the text that is edited.
std::string RandomPerson::useMenu(Context context) {
  std::vector<Choice> offered;
  for (const Choice& choice : commands_)
    if (const Command& command = *commandOf(choice.id);
        command.contexts & context && canRun(window_, command))
      offered.push_back(choice);
  if (offered.empty()) return "";
  Choice choice = hand_.oneOf(offered);
  choice.dialog.isOfText = context == OfText;
  return run(choice);
}

std::string RandomPerson::TakeAllBack() {
  window_.endEditing();
  const std::string wrong = report_.UndoAll();
  return wrong.empty() ? "" : "undo all: " + wrong;
}

void RandomPerson::select(std::vector<client::ReportObject> objects) {
  window_.surface()->selection.set(std::move(objects));
}

// What a click within the object selects: of a grid mostly a cell, or a text of its heading.
client::ReportObject RandomPerson::clicked(const client::ReportObject& object) {
  const Bands& bands = window_.surface()->bands();
  const Rect box = bands.boxOf(object);
  const Point within{hand_.below(std::max(box.width(), 1)), hand_.below(std::max(box.height(), 1))};
  const client::ReportObject found = bands.objectAt(box.topLeft() + within);
  return found ? found : object;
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
    client::ReportObject one = hand_.oneOf(all);
    if (hand_.below(2)) one = clicked(one);
    if (std::ranges::find(some, one) == some.end()) some.push_back(one);
  }
  select(std::move(some));
}

std::string RandomPerson::writeText() {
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
        return surface.text && hand_.below(2) ? useMenu(OfText) : "";
      }
  return "";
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
std::string RandomPerson::useField() {
  const ::FieldKind& kind = hand_.oneOf(fieldKinds());
  const std::vector<ListedField> fields = kind.list(window_.report());
  const std::array actions{kind.edit, kind.rename, kind.remove};
  const auto action = hand_.oneOf(actions);
  if (fields.empty() || !action) return "";
  const ListedField& field = hand_.oneOf(fields);
  if (!field.offer.field) return "";
  tell(done_ = (action == kind.edit ? "edit " : action == kind.rename ? "rename " : "remove ") + field.name);
  const auto act = [&] {
    window_.run([&] { action(field.offer.field, int32_t(window_.handle())); });
  };
  if (action != kind.remove) return useDialog(act, {.isShownAgain = true});
  listen();
  act();
  return "";
}

std::string RandomPerson::run(const Choice& choice) {
  const std::string_view text = commandOf(choice.id)->text;
  done_ = text;
  if (Surface* const surface = window_.surface())
    for (const client::ReportObject& object : surface->selection.all()) done_ += " " + object.Name();
  tell(done_);
  const auto perform = [&] {
    window_.SendMessage(WM_COMMAND, choice.id);
  };
  if (text.ends_with("...")) return useDialog(perform, choice.dialog);
  listen();
  perform();
  return "";
}

// ---- Dialogs

// Opens a dialog for the person, and then once more if it shows what was confirmed in it.
std::string RandomPerson::useDialog(const std::function<void()>& open, DialogKind kind) {
  listen();
  confirmed_ = hasTouched_ = false;
  mayConfirm_ = !kind.isOnlyLookedAt;
  page_.reset();
  const size_t before = report_.CountSteps();
  // A look would end the editing of a text.
  const auto whatChanged = [&](size_t steps) -> std::string {
    if (!kind.isOfText) return report_.LookUnchanged();
    return report_.CountSteps() == steps ? "" : "there is a new step";
  };
  open();
  if (!confirmed_) {
    const std::string wrong = whatChanged(before);
    return wrong.empty() ? "" : "it was cancelled, but " + wrong;
  }
  const std::string told = failures();
  // The chart engine fills in what its automatic settings come to. Who was asked may have agreed to losing
  // the history.
  if (kind.isShownAgain && !kind.isOfText && !hasTouched_ && !wasAsked_ && !done_.starts_with("&Chart|")) {
    const std::string wrong = report_.LookUnchanged();
    if (!wrong.empty()) return "it was confirmed as it opened, but " + wrong;
  }
  if (kind.isBesideHistory) report_.BeginAnew();
  // Who was asked whether to go on may have said no.
  if (!kind.isShownAgain || !page_ || wasAsked_ || told.find("nobody answered") != told.npos) return "";
  std::string wrong = kind.isOfText ? "" : report_.Look(wasAsked_), differences;
  if (!wrong.empty()) return wrong;
  const size_t confirmed = report_.CountSteps();
  bool isFirst = true;
  DialogScript::whenUnexpected([&](CDialog& dialog) {
    if (!std::exchange(isFirst, false) || !OpenPage(dialog, *page_)) return;
    tell("shown again: " + dialog.GetWindowText());
    differences = Differences(*page_, PageShownBy(dialog));
  });
  open();
  if (!differences.empty()) return "opened again, it shows something else: " + differences;
  wrong = whatChanged(confirmed);
  return wrong.empty() ? "" : "it was only looked at, but " + wrong;
}

void RandomPerson::listen() {
  DialogScript::whenUnexpected([this](CDialog& dialog) { use(dialog); });
  for (answers_ = 0; answers_ < kMostQuestions; ++answers_)
    DialogScript::answer("?", DialogScript::buttonAt(hand_.below(3) ? 0 : 2 - hand_.below(2)));
  wasAsked_ = false;
}

// Not all that is tried can be done. What is asked may be whether to go on without undo.
std::string RandomPerson::failures() {
  std::string all = DialogScript::failures();
  CHECK_MESSAGE(all.find("not enough free System Resources") == all.npos, done_);  // An exception got out.
  int unused = 0;
  for (size_t at = 0; (at = all.find("no message box said", at)) != all.npos; ++at) ++unused;
  wasAsked_ |= unused < std::exchange(answers_, 0);
  return all;
}

void RandomPerson::use(CDialog& dialog) {
  const HWND window = dialog.handle();
  const auto isOpen = [&] {
    return windowFrom(window) && dialog.IsWindowVisible();
  };
  const std::string name = dialog.GetWindowText() + " " + std::to_string(dialog.templateId());
  done_ += " > " + name;
  ++open_;
  ++dialogs_;
  tell(name);
  confirmed_ |= std::ranges::count(kActAtOnce, dialog.templateId()) > 0;
  if (dialog.templateId() == FormulaEditorFrame::kFrame && hand_.below(4)) useFormulaEditor(dialog);
  for (int tries = open_ < kMostDialogs ? hand_.below(8) : 0; tries > 0 && isOpen(); --tries) {
    hand_.ChangeSomething(dialog);
    hasTouched_ = true;
    PumpMessages();
  }
  if (!isOpen()) confirmed_ = true;  // A double click may confirm it, or a button that goes on to another.
  if (isOpen() && (mayConfirm_ || open_ > 1) && hand_.below(4)) {
    const ShownPage page = PageShownBy(dialog);
    const int before = dialogs_;
    DialogScript(dialog.templateId()).press(IDOK).run(dialog);
    PumpMessages();
    if (!isOpen()) {
      tell("OK");
      confirmed_ = true;
      const bool wasAsked = dialogs_ != before;  // and may have chosen something else
      if (open_ == 1 && !wasAsked && !std::ranges::count(kForgetful, page.page) && !hasNothingChosen(page))
        page_ = page;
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
  auto* const pane = dialog.item<FormulaEditCtrl>(FormulaEditorFrame::kPane);
  if (!pane) return;
  const char* const text = hand_.oneOf(kFormulas);
  tell(text);
  hasTouched_ = true;
  pane->SetSel(0, -1);
  pane->ReplaceSel(text, true);
  pumpUntil([] { return CWnd::GetFocus() != nullptr; });
  DialogScript(FormulaEditorFrame::kFrame).keys("{Ctrl+S}").run(dialog);
}

}  // namespace vr

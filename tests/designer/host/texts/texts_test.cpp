// A design host edits texts in place, and has only the members of the text for it.
#include "client/CrossTabObject.h"
#include "client/DCrossTabObject.h"
#include "client/DReport.h"
#include "client/DTextObject.h"
#include "client/FieldDefinition.h"
#include "client/TextObject.h"
#include "designer/host/design.h"
#include "dialogs/boolean-format.h"
#include "platform/ole/ole.h"
#include "platform/system/file.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script_steps.h"
#include "platform/window/standard_dialogs.h"
#include "report/text/editor/rich_text_editor.h"
#include "report/text/text_tools.h"
#include "support/cross_tab.h"
#include "support/folder.h"
#include "support/handles.h"
#include "text_ids.h"

using namespace vr;
using namespace vr::textTest;
using client::DTextObject;

namespace {

struct HostedText {
  explicit HostedText(const char* written) : text(report.addText(written)) {
    window.Create(nullptr, {0, 0, 600, 300}, 0);
  }
  ~HostedText() { text.EndInPlaceEdit(); }

  void start() { design.startEditing(int32_t(window.handle()), 0, 0, 400, 200); }
  void type(std::string_view typed) {
    for (const char16_t unit : toUtf16(typed)) design.handleOnChar(int16_t(unit));
  }
  void press(uint32_t key, KeyModifiers with = {}) {
    design.handleOnKeyDown(int16_t(key), with.shift, with.ctrl, with.alt);
  }
  void selectAll() {
    press(VK_HOME, {.ctrl = true});
    press(VK_END, {.shift = true, .ctrl = true});
  }
  std::string selectedField() {
    bool isSelected = false;
    std::string name;
    design.getSelectedEmbeddedField(isSelected, name);
    CHECK(isSelected == !name.empty());
    return name;
  }
  void clickField() {
    selectAll();
    Rect box;
    design.getSelectedEmbededFieldRect(box.left, box.top, box.right, box.bottom);
    const Point middle{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
    design.handleLButtonDown(int32_t(window.handle()), MK_LBUTTON, middle.x, middle.y);
    design.handleLButtonUp(0, middle.x, middle.y);
  }
  client::FieldDefinition field(const char* name) {
    return handleOf<client::FieldDefinition>(*report.field(name).GetProxy());
  }
  std::string written() {  // as it would be saved now
    must(text.ReadBackEdits());
    return text.GetText();
  }
  std::string undo() {  // the name of what was undone
    const auto design = handleOf<client::DReport>(report.document());
    bool can = false;
    std::string name;
    design.canUndo(can, name);
    design.performUndo();
    return name;
  }

  TextReport report;
  RDTextObject& text;
  CWnd window;
  DTextObject design = handleOf<DTextObject>(*text.GetProxy());
};

HRESULT statusOf(const std::function<void()>& call) {
  try {
    call();
  } catch (const client::Failure& failure) {
    return failure.status;
  }
  return S_OK;
}

}  // namespace

TEST_CASE("What is typed arrives, character by character, and is undone") {
  HostedText t("on");
  t.start();
  CHECK(t.design.isCurrentEditing());
  t.press(VK_END);
  t.type("e Größe 😀€");
  CHECK(handleOf<client::TextObject>(*t.text.GetProxy()).Text() == "one Größe 😀€");
  t.design.handleOnChar(int16_t(0xDC00));  // half a character
  CHECK(t.written() == "one Größe 😀€");
  t.press(VK_LEFT, {.shift = true});
  t.press(VK_LEFT, {.shift = true});
  CHECK(t.design.getSelectedText() == "😀€");
  t.press(VK_DELETE);
  CHECK(t.written() == "one Größe ");
  CHECK(t.undo() == "Edit Text");
  t.design.endEditing();
  CHECK_FALSE(t.design.isCurrentEditing());
  CHECK(t.text.GetText() == "one Größe 😀€");
  while (t.text.GetText() != "on") CHECK(t.undo() == "Edit Text");
}

TEST_CASE(
    "Fields are inserted into a text, whether it is edited or not, and keep a width that they are given") {
  HostedText t("by ");
  const auto window = int32_t(t.window.handle());
  t.design.insertSpecialVarField(window, vrSVTPageNumber);
  CHECK((t.text.GetText() == "[]by " && !t.design.isCurrentEditing()));
  t.start();
  t.press(VK_END);
  t.design.insertEmbeddedField(window, t.field("Customers.Name"));
  CHECK(t.written() == "[]by []");
  CHECK(t.design.isCurrentEditing());
  CHECK(t.undo() == "Insert Field in Text Object");
  CHECK(t.written() == "[]by ");

  CHECK_FALSE(t.design.hasEmbeddedFieldSelected());
  t.clickField();
  CHECK(t.design.hasEmbeddedFieldSelected());
  CHECK(t.selectedField() == "PageNumber");
  const auto widthOfField = [&] {
    Rect box;
    t.design.getSelectedEmbededFieldRect(box.left, box.top, box.right, box.bottom);
    return box.width();
  };
  const int32_t measured = widthOfField();
  constexpr int32_t kTwips = 15;  // a pixel
  for (const int32_t pixels : {20, 8, 0}) {
    t.design.changeEmbeddedFieldSize(pixels * kTwips);
    CHECK(widthOfField() == (pixels ? pixels : measured));
    CHECK(t.selectedField() == "PageNumber");
  }
  CHECK(statusOf([&] { t.design.changeEmbeddedFieldSize(-1); }) == E_INVALIDARG);
  t.design.endEditing();
  CHECK(t.text.GetText() == "[]by ");
}

TEST_CASE("A selected field is formatted by its sheet") {
  HostedText t("{Orders.Shipped}");
  t.start();
  t.clickField();
  for (const uint16_t button : {IDCANCEL, IDOK}) {
    DialogScript(uint16_t(textId::formatEditor))
        .step("words",
              onPage(DialogScript(booleanPage::kTemplate).select(booleanPage::kOutputType, "1 or 0")))
        .press(button)
        .queue();
    t.design.formatEmbededField(int32_t(t.window.handle()));
    CHECK(DialogScript::failures() == "");
    const bool isChanged = button == IDOK;
    CHECK((t.text.GetFieldElement(0)->GetFieldFormat().boolean->outputType == vrOneOrZero) == isChanged);
  }
}

TEST_CASE("Cut and pasted, a text keeps its fields; another program's text looks like what is around it") {
  HostedText t("Dear |{Customers.Name}|, hello");
  t.start();
  t.selectAll();
  t.design.copyTextToClipboard();
  t.press(VK_DELETE);
  CHECK(t.written() == "");
  t.design.performPaste(*clipboard()->data(CF_UNICODETEXT));
  CHECK(t.written() == "Dear [], hello");
  CHECK(t.text.GetFieldElement(0)->GetFieldDefinition() == &t.report.field("Customers.Name"));

  t.selectAll();
  editorOf(t.text).SetTextColor(Color(7));
  t.press(VK_END);
  t.design.performPaste(" two\r\nlines");
  CHECK(t.written() == "Dear [], hello two\rlines");
  CHECK(t.text.GetTextColourAt(20) == Color(7));
}

TEST_CASE("Who hears of a paste's first step may end the editing, and the rest still takes its place") {
  HostedText t("Dear |{Customers.Name}|, hello");
  t.start();
  t.selectAll();
  t.design.copyTextToClipboard();
  t.report.onChange = [&](int32_t code, QMChangeData*) {
    if (code == ChangeObjectFormat) t.design.endEditing();
  };
  t.design.performPaste(*clipboard()->data(CF_UNICODETEXT));
  t.report.onChange = nullptr;
  CHECK_FALSE(t.design.isCurrentEditing());
  CHECK(t.text.GetText() == "Dear [], hello");
}

TEST_CASE("Who hears that a program's new text has driven out a field may read that text") {
  HostedText t("by |{Customers.Name}");
  t.start();
  const auto text = handleOf<client::TextObject>(*t.text.GetProxy());
  t.report.onChange = [&](int32_t, QMChangeData*) {
    CHECK(text.Text() == "new");
  };
  text.SetText("new");
  t.report.onChange = nullptr;
  CHECK(t.report.sent(ChangeFieldUnused));
  CHECK(t.written() == "new");
}

TEST_CASE("A text takes no more lines than a report can store") {
  HostedText t("old text");
  t.start();
  CHECK(failureOf([&] { t.design.performPaste(std::string(70'000, '\r')); }) == "Not supported.");
  CHECK(t.written() == "old text");
  CHECK(t.report.reread());
}

TEST_CASE("A file's text takes the place of what is selected, and a failure is that of the file") {
  const TestFolder folder;
  writeFile(folder / "letter.rtf", "{\\rtf1 from \\b a file}");
  HostedText t("old text");
  t.start();
  t.press(VK_RIGHT, {.shift = true});
  const auto insert = [&](const std::string& path, uint16_t button) {
    DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(button).queue();
    const std::string failure = failureOf([&] { t.design.insertFromFile(int32_t(t.window.handle())); });
    CHECK(DialogScript::failures() == "");
    return failure;
  };
  CHECK(insert(folder / "letter.rtf", IDCANCEL) == "");
  CHECK(t.written() == "old text");
  CHECK(insert(folder / "letter.rtf", IDOK) == "");
  CHECK(t.written() == "from a fileld text");
  const CFile inUse(folder / "letter.rtf", CFile::modeReadWrite | CFile::shareExclusive);
  CHECK(insert(folder / "letter.rtf", IDOK) == "The file is in use by another application.");
  CHECK(t.written() == "from a fileld text");
}

TEST_CASE("A text that is only activated keeps what was typed, too") {
  HostedText t("a");
  t.design.activateTextObject(int32_t(t.window.handle()));
  t.press(VK_END);
  t.type("b");
  t.design.deactivateTextObject();
  CHECK(t.text.GetText() == "ab");
}

TEST_CASE("A text in a cross-tab names it") {
  TestReport report;
  RDCrossTabObject& sales =
      addCrossTab(report.details(), {.rows = {"Customers.Country"}, .summaries = {"Orders.Amount"}});
  const auto grid = handleOf<client::DCrossTabObject>(*sales.GetProxy());
  const Rect all = sales.GetContentRect();
  DTextObject text;
  for (int32_t y = all.top; y < all.bottom; y += 60)
    for (int32_t x = all.left; x < all.right && !text; x += 60) {
      client::ReportObject object;
      VRGridObjectCursorHitType hit{};
      grid.getCursorHitInfo(x, y, object, hit);
      if (object) text = object.as<DTextObject>();
    }
  REQUIRE(text);
  CHECK(text.isTextObjectInCrossTab());
  CHECK(text.getTextObjectInCrossTabParent() == handleOf<client::CrossTabObject>(*sales.GetProxy()));
}

TEST_CASE("Members that need an editor, a selected field or a cross-tab say so where there is none") {
  HostedText t("{Orders.Id}|a");
  const DTextObject& d = t.design;
  const auto window = int32_t(t.window.handle());
  int32_t n = 0;
  const std::function<void()> needEditor[] = {
      [&] { d.handleOnChar('a'); },
      [&] { d.handleOnKeyDown(VK_LEFT, false, false, false); },
      [&] { d.handleLButtonDown(window, 0, 1, 1); },
      [&] { d.handleOnScroll(1, 1, 0, 0, 9, 9); },
      [&] { d.getSelection(n, n); },
      [&] { d.getCurrentSelectionOffset(n, n); },
      [&] { d.getSelectedText(); },
      [&] { d.setSelectionByPoint(1, 1); },
      [&] { d.performPaste("a"); },
      [&] { d.insertFromFile(window); },
  };
  const std::function<void()> needField[] = {
      [&] { d.formatEmbededField(window); },
      [&] { d.getSelectedEmbededFieldRect(n, n, n, n); },
      [&] { d.changeEmbeddedFieldSize(100); },
  };
  for (const auto& call : needEditor) CHECK(statusOf(call) == E_UNEXPECTED);
  for (const auto& call : needField) CHECK(statusOf(call) == E_UNEXPECTED);
  CHECK((t.selectedField() == "" && !d.hasEmbeddedFieldSelected()));
  CHECK(statusOf([&] { d.getTextObjectInCrossTabParent(); }) == E_UNEXPECTED);
  CHECK_FALSE(d.isTextObjectInCrossTab());

  t.start();
  t.press(VK_END);
  for (const auto& call : needField) CHECK(statusOf(call) == E_UNEXPECTED);
  CHECK(statusOf([&] { d.handleOnScroll(0, 1, 0, 0, 9, 9); }) == E_INVALIDARG);
  CHECK(statusOf([&] { d.startEditing(0, 0, 0, 9, 9); }) == E_INVALIDARG);
}

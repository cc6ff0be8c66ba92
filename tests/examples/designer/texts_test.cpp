// A person writes texts on the report, by mouse and keys alone.
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/TextObject.h"
#include "designer/looks.h"
#include "designer_user.h"
#include "dialogs/text-font-format.h"
#include "platform/com/font.h"
#include "support/stage.h"
#include "text_ids.h"

using namespace vr;

// Handles messages until some window of this thread has the focus. After a dialog or a menu the
// focus comes back only with later messages, and keys pressed before that would be lost.
static std::function<bool(CDialog&)> waitForFocus() {
  return doing([] { pumpUntil([] { return CWnd::GetFocus() != nullptr; }); });
}

TEST_CASE("While a text is edited, keys and menus mean the text; what needs the report ends that") {
  const TestFolder folder;
  DesignWindow window;
  // Looked up at each call, because File|Open puts another report in the window and an object kept
  // from before would belong to the old one. The items count from 1.
  const auto text = [&] {
    return window.report().Sections()["RH"].ReportObjects()[1].as<client::TextObject>();
  };
  // A point in the middle of the report header's height. The surface is asked for anew each time,
  // as there is none while the preview is shown.
  const auto place = [&] {
    Surface& surface = *window.surface();
    const Rect band = surface.find("Report Header").value();
    return Point{surface.origin().x + 100, (band.top + band.bottom) / 2};
  };
  const auto isEdited = [&](bool expected) {
    return [&, expected](CDialog&) {
      return bool(window.surface()->text) == expected;
    };
  };
  // Reports a difference through CHECK, which names both texts, and returns true so that the steps
  // go on.
  const auto reads = [&](const char* expected) {
    return [&, expected](CDialog&) {
      CHECK(text().Text() == std::string(expected));
      return true;
    };
  };
  // A little right of and below the point where the text was placed, so that the click falls
  // inside it.
  const auto doubleClick = doing([&] { clickMouse(*window.surface(), place() + Point{4, 4}, 0, true); });
  // The keys make "Größe €" bold, cut it and paste it twice. Ctrl+Z takes back the second paste
  // only, and "!" gives "Größe €!"; the weight shows that bold survived the cutting. Saving writes
  // what has been typed so far but lets the editing go on: " twice" follows behind "Saved", and
  // the file opened afterwards has both. F5 leaves for the preview, which ends the editing and
  // keeps ", shown".
  sit(window, steps()
                  .step("insert", chooseInMenu("Insert|Text Object"))
                  .step("place", doing([&] { clickMouse(*window.surface(), place()); }))
                  .step("edit", doubleClick)
                  .keys("Größe €{Ctrl+A}{Ctrl+B}{Ctrl+X}{Ctrl+V}{Ctrl+V}")
                  .step("look", looksRight("designer-text"))
                  .keys("{Ctrl+Z}!")
                  .expect(isEdited(true))
                  .keys("{Escape}")
                  .expect(isEdited(false))
                  .expect(reads("Größe €!"))
                  .expect([&](CDialog&) { return describe(*text().Font().as<IFont>()).weight >= 700; })
                  .step("edit again", doubleClick)
                  .keys("{Ctrl+A}{Delete}Saved{Ctrl+0}")
                  .expect(isEdited(true))
                  .step("save", chooseFile("File|Save", folder / "text.rpt"))
                  .expect(isEdited(true))
                  .step("focus", waitForFocus())
                  .keys(" twice{Ctrl+S}")
                  .expect(isEdited(true))
                  .step("open", chooseFile("File|Open", folder / "text.rpt"))
                  .expect(reads("Saved twice"))
                  .step("edit the saved one", doubleClick)
                  .step("focus", waitForFocus())
                  .keys("{End}, shown{F5}")
                  .step("back", chooseInMenu("View|Preview"))
                  .step("main report", doing([&] { window.showMainReport(); }))
                  .expect(isEdited(false))
                  .expect(reads("Saved twice, shown"))
                  .step("leave", leave()));
}

TEST_CASE("While a text is edited, Format is about what is selected in it") {
  DesignWindow window;
  const auto edit = [&] {
    const auto text =
        window.report().Sections()["RH"].AddTextObject("Total due", 300, 0).as<client::ReportObject>();
    // Starts the editing without the mouse, at the top left corner of the text as the surface
    // finds it by name.
    window.surface()->editText(text, window.surface()->find(text.Name()).value().topLeft());
  };
  const auto format = [](CDialog& d) {
    DialogScript(textId::textFormat)
        .step("size", onPage(DialogScript(textFontPage::kTemplate).setText(textFontPage::kSize, "20")))
        .press(IDOK)
        .queue();
    return chooseInMenu("Format|Format...")(d);
  };
  const auto hasSize = [&](int points) {
    return [&, points](CDialog&) {
      // The size of a FONTDESC is a currency value, counted in ten-thousandths: 20 points are
      // 200000.
      CHECK(selectedFont(window)->size.value == points * 10000);
      return true;
    };
  };
  // End and three times Shift+Left select "due", which gets 20 points. Home and Shift+Right then
  // select the "T", which must still have 10: the dialog changed the selected letters and not the
  // whole text. The dialog takes the focus, so it is awaited again before the next keys.
  sit(window, steps()
                  .step("edit", doing(edit))
                  .step("focus", waitForFocus())
                  .keys("{End}{Shift+Left}{Shift+Left}{Shift+Left}")
                  .step("format", format)
                  .expect(hasSize(20))
                  .step("focus", waitForFocus())
                  .keys("{Home}{Shift+Right}")
                  .expect(hasSize(10))
                  .step("leave", leave()));
}

TEST_CASE("A text that was made bold while it was typed stays bold in another size") {
  DesignWindow window;
  client::TextObject text;
  const auto insert = [&] {
    text = window.report().Sections()["RH"].AddTextObject("Total due", 300, 0);
    Surface& surface = *window.surface();
    surface.selection.set({text.as<client::ReportObject>()});
    // Not bold at first, so the weight found at the end can only come from Ctrl+B.
    CHECK(selectedFont(window)->weight < 700);  // The bar shows it.
    surface.editText(text.as<client::ReportObject>(), surface.find(text.Name()).value().topLeft());
  };
  // Bold is given to the letters while they are edited, the size to the whole object after Escape.
  // Setting the size must not bring back the weight that the object had before.
  sit(window, steps()
                  .step("insert", doing(insert))
                  .step("focus", waitForFocus())
                  .keys("{Ctrl+A}{Ctrl+B}{Escape}")
                  .step("enlarge", doing([&] { setFontSize(window, 16); }))
                  .expect([&](CDialog&) {
                    const FONTDESC font = describe(*text.Font().as<IFont>());
                    CHECK(font.weight >= 700);
                    CHECK(font.size.value == 160000);
                    return true;
                  })
                  .step("leave", leave()));
}

TEST_CASE("Whoever chooses a field in the tree while typing goes on behind it") {
  DesignWindow window;
  const auto edit = [&] {
    // Starts empty, so that the final text consists only of what the steps put in.
    const auto text = window.report().Sections()["RH"].AddTextObject("", 300, 0).as<client::ReportObject>();
    window.surface()->editText(text, window.surface()->find(text.Name()).value().topLeft());
  };
  // Choosing a field moves the focus to the tree, yet the text must stay open and take the focus
  // back after each double click. Otherwise " of " would not land between the two fields.
  sit(window,
      steps()
          .step("edit", doing(edit))
          .step("see fields", doing([&] { window.SendMessage(WM_KICKIDLE); }))
          .expand(DesignWindow::kFields, "Special Fields")
          .step("leave the text", doing([&] { window.item<CWnd>(DesignWindow::kFields)->SetFocus(); }))
          .doubleClick(DesignWindow::kFields, "Page Number")
          .keys(" of ")
          .doubleClick(DesignWindow::kFields, "Total Page Count")
          .step("read", doing([&] {
                  const auto text = window.surface()->text->object().as<client::TextObject>();
                  CHECK(text.Text() == "[] of []");
                }))
          .step("leave", leave()));
}

TEST_CASE("The menu makes a field within a text wider and narrower by the same step at each zoom") {
  DesignWindow window;
  int32_t measured = 0;
  // Measures the selected field in pixels and converts by the present scale, so that widths taken
  // at different zooms can be compared.
  const auto width = [&] {  // of the field, in twips
    Rect field;
    window.surface()->text->object().as<client::DTextObject>().getSelectedEmbededFieldRect(
        field.left, field.top, field.right, field.bottom);
    return window.surface()->scale().toTwips(field.width());
  };
  const auto isWider = [&](int32_t twips) {
    return [&, twips](CDialog&) {
      CHECK(width() - measured == twips);
      return true;
    };
  };
  const auto edit = [&] {
    const auto text = window.report().Sections()["RH"].AddTextObject("", 300, 0).as<client::ReportObject>();
    // Leaves the field room to grow within the text.
    text.setWidth(5000);
    Surface& surface = *window.surface();
    // Worked out at each call, from where the text's contents are drawn at that moment.
    const auto start = [&] {
      const Rect area = surface.pixelsOf(surface.bands().contentOf(text));
      return Point{area.left + 4, area.top + 8};
    };
    surface.editText(text, start());
    surface.text->insert({.special = vrSVTPageNumber});
    // The field now stands where the editing began, so this click selects it; both the measuring
    // and the menu commands need it selected.
    clickMouse(surface, start());
    measured = width();
  };
  const auto wider = chooseInMenu("Format|Field in Text|Wider");
  // Each expectation is the difference from the first width, in twips. Wider gives 120, fitting
  // returns to 0 and Narrower gives -120. At zoom 200 one more Wider must add the same 120 and end
  // at 0 again; a step counted in pixels of the screen would add only half of that.
  sit(window, steps()
                  .step("edit", doing(edit))
                  .step("wider", wider)
                  .expect(isWider(120))
                  .step("fit", chooseInMenu("Format|Field in Text|Fit to Content"))
                  .expect(isWider(0))
                  .step("narrower", chooseInMenu("Format|Field in Text|Narrower"))
                  .expect(isWider(-120))
                  .step("zoom", doing([&] { window.surface()->setZoom(200); }))
                  .step("wider again", wider)
                  .expect(isWider(0))
                  .step("leave", leave()));
}

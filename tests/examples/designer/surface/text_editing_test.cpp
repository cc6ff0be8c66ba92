// Texts that are edited in place on the designer's surface.
#include <set>

#include "client/FormulaFieldDefinitions.h"
#include "client/TextObject.h"
#include "designer/surface/inserting.h"
#include "examples/designer/surface/shown_design.h"
#include "platform/base/text.h"
#include "platform/ole/ole.h"
#include "support/cross_tab.h"
#include "support/handles.h"
#include "support/olap_grid.h"
#include "support/test_report.h"
#include "text_ids.h"

namespace {

// Sends its messages straight to the surface, so each one is handled before the next line runs and
// no window needs the focus. WM_KEYDOWN carries keys that move or delete, WM_CHAR carries letters,
// and nothing turns one into the other.
struct Typing : ShownDesign {
  using ShownDesign::ShownDesign;
  void press(uint16_t key) { surface.SendMessage(WM_KEYDOWN, key); }
  void type(std::string_view typed) {
    // The loop has no step of its own: nextCharacter moves `at` past the character it reads, so
    // "ö" goes as one message although it takes several bytes.
    for (size_t at = 0; at < typed.size();) surface.SendMessage(WM_CHAR, nextCharacter(typed, at));
  }
};

// A text to edit, and far to its right a second one, "Other", that a test can click to leave the
// first. The surface reads the report again once both are there.
struct Written : Typing {
  explicit Written(const char* text) : object(addText("RH", text, 300, 100)) {
    addText("RH", "Other", 4000, 100);
    surface.readAgain();
  }
  // Worked out at each call, because zooming and scrolling move the text.
  Rect place() { return surface.pixelsOf(surface.bands().contentOf(object.as<ReportObject>())); }
  // Only the way down follows the zoom: 8 pixels at 100, 4 at 50, 32 at 400. Callers scale `right`
  // themselves.
  Point at(int right) {
    const Rect area = place();
    return {area.left + right, area.top + 8 * surface.zoom() / 100};
  }
  // One pixel from the left edge puts the caret before the first letter, so Delete right after
  // this turns "one" into "ne".
  void open() { clickMouse(surface, at(1), 0, true); }

  const client::TextObject object;
};

}  // namespace

TEST_CASE("A double click edits a text, and Escape or a click elsewhere ends that") {
  Written design("one");
  const Bitmap before = design.freshPicture();
  design.open();
  REQUIRE(design.surface.text);
  design.press(VK_END);
  design.type(" Größe €");
  const Bitmap kept = design.picture();
  writeLook(kept, "surface-text-edited");
  CHECK(areEqual(kept, design.freshPicture()));
  design.press(VK_ESCAPE);
  CHECK_FALSE(design.surface.text);
  CHECK(design.object.Text() == "one Größe €");
  // The text stays selected when its editing ends; selected() puts a space after the name.
  CHECK(design.selected() == "one Größe € ");
  CHECK(areEqual(design.picture(), design.freshPicture()));

  design.open();
  design.press(VK_DELETE);
  clickMouse(design.surface, design.middleOf("Other"));
  CHECK_FALSE(design.surface.text);
  CHECK(design.selected() == "Other ");
  // The loop below undoes until the first text is back, so the test does not settle how many steps
  // the typing makes.
  CHECK(design.object.Text() == "ne Größe €");
  while (design.object.Text() != "one") design.surface.design().performUndo();
  // The first picture was taken with nothing selected, so the selection has to go before the two
  // are compared.
  design.surface.selection.set({});
  CHECK(areEqual(design.picture(), before));
}

TEST_CASE("The mouse reaches the same letter at each zoom, wherever the surface has scrolled to") {
  // Filled by the first round, at zoom 100; the other zooms must then give the same string.
  std::string expected;
  for (const int zoom : {100, 50, 175, 400}) {
    CAPTURE(zoom);
    Written design("WWWWWWWWWW");
    design.open();
    design.surface.setZoom(zoom);
    // The high word holds the turn of the wheel, and -120 is one notch. The cast to 16 bits keeps
    // the sign from filling the bits above that word.
    design.surface.SendMessage(WM_MOUSEWHEEL, uintptr_t(uint16_t(-120)) << 16);
    // The same spot in the text at each zoom: 55 pixels at 100, 27 at 50, 96 at 175 and 220 at
    // 400.
    clickMouse(design.surface, design.at(55 * zoom / 100));
    design.type("x");
    design.surface.endEditing();
    const std::string written = design.object.Text();
    if (expected.empty()) expected = written;
    CHECK(written == expected);
  }
  // The x must stand between two letters: 0 would be before the first W, 10 behind the last.
  CHECK((expected.find('x') > 0 && expected.find('x') < 10));
}

TEST_CASE("The texts of a cross-tab are edited where it draws them") {
  TestReport report;
  addCrossTab(*report.definition().GetSection(AreaKind::Report),
              {.rows = {"Customers.Country"}, .summaries = {"Orders.Amount"}}, {300, 300});
  Typing design(handleOf<client::Report>(report.document()));
  // Double-clicks, and tells whether that began an edit.
  const auto openAt = [&](Point at) {
    clickMouse(design.surface, at, 0, true);
    return bool(design.surface.text);
  };
  // Where the cross-tab draws a text is not worked out here: the loop tries every 8 pixels
  // downwards until a double click opens one.
  Point at = design.surface.origin() + Point{30, 30};
  while (at.y < 120 && !openAt(at)) at.y += 8;
  REQUIRE(design.surface.text);
  // Taken while the editing lasts, since surface.text is empty after endEditing.
  const auto text = design.surface.text->object().as<client::TextObject>();
  design.type("x");
  const Bitmap kept = design.picture();
  writeLook(kept, "surface-text-in-cross-tab");
  CHECK(areEqual(kept, design.freshPicture()));
  design.surface.endEditing();
  CHECK(text.Text().find('x') != std::string::npos);
}

TEST_CASE("Of the texts of a cube's grid only those of totals are edited, and the others formatted") {
  const Star star;
  TestReport report;
  addOlapGrid(*report.definition().GetSection(AreaKind::Report), star,
              {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 1}}, .heading = {"Product"}}, {300, 300});
  Typing design(handleOf<client::Report>(report.document()));
  Surface& surface = design.surface;
  std::set<std::string> tried;
  for (Point at = surface.origin(); at.y < 160; at.y += 8)
    for (at.x = surface.origin().x; at.x < 400; at.x += 20) {
      const auto text = surface.bands().objectAt(surface.twipsAt(at)).as<client::TextObject>();
      // Neighbouring points often hit the same text, so each different wording is tried only once.
      if (!text || !tried.insert(text.Text()).second) continue;
      const bool isTotal = text.Text() == "Total";
      // The answer has to be queued before the double click, which opens the format editor for
      // these texts.
      if (!isTotal) DialogScript(textId::formatEditor).press(IDCANCEL).queue();
      clickMouse(surface, at, 0, true);
      CHECK(bool(surface.text) == isTotal);
      surface.endEditing();
    }
  CHECK(DialogScript::failures() == "");
  // Without this count the loop would also pass if it had met no text at all.
  CHECK(tried.size() == 2);
}

TEST_CASE("What is typed below the last line that fits is seen for as long as the text is edited") {
  Written design("one");
  design.open();
  design.press(VK_END);
  design.type("\r");
  // Taken after the line break, so that only the W can make the next picture differ.
  const Bitmap before = design.picture();
  design.type("W");
  const Bitmap typed = design.picture();
  CHECK_FALSE(areEqual(typed, before));
  // Left changes no letter, only where the caret stands, and that must be seen on the lower line
  // too.
  design.press(VK_LEFT);
  CHECK_FALSE(areEqual(design.picture(), typed));
  design.surface.endEditing();
  CHECK(design.object.Text() == "one\rW");
}

TEST_CASE("What is selected in the text is cut, and pasted elsewhere in it") {
  Written design("one two");
  design.open();
  const Point from = design.at(0), to = design.at(200);
  dragMouse(design.surface, {from, {from.x + 20, from.y}, to});
  TextEditing& text = *design.surface.text;
  CHECK(text.hasSelection());
  text.copy();
  CHECK(clipboard()->data(CF_UNICODETEXT) == "one two");
  // Copying and then removing makes the cut. The caret ends behind what is pasted, so the second
  // paste follows the first.
  text.remove();
  CHECK_FALSE(text.hasSelection());
  text.paste();
  text.paste();
  design.surface.endEditing();
  CHECK(design.object.Text() == "one twoone two");
}

TEST_CASE("A field is dropped into the text that is edited, where the caret shows it") {
  Written design("by ");
  const auto field = design.report.FormulaFields().Add("Net", "100").as<client::FieldDefinition>();
  // Whatever is dragged counts as the field Net here, because the function does not look at the
  // data.
  const FieldDrops drops(design.surface, [&](const DataObject&) { return DraggedField{.field = field}; });
  const auto data = std::make_shared<COleDataSource>();
  data->CacheGlobalData(CF_UNICODETEXT, "Net");
  design.open();
  // One pixel inside the right edge lies behind "by ", so the field lands at the end of the text.
  CHECK(dropOn(design.surface, data, DropCopy, design.at(design.place().width() - 1)) == DropCopy);
  // While a text is edited the field goes in at the caret, and no dragging begins to place it.
  insertField(design.surface, {.special = vrSVTPageNumber});
  CHECK_FALSE(design.surface.isDragging());
  const Bitmap kept = design.picture();
  writeLook(kept, "surface-text-fields");
  CHECK(areEqual(kept, design.freshPicture()));
  design.surface.endEditing();
  // Each field within a text reads as "[]".
  CHECK(design.object.Text() == "by [][]");
  CHECK(design.host.heard == "");
}

TEST_CASE("A text that goes while it is edited takes the editing along") {
  Written design("one");
  design.open();
  design.type("a");
  design.surface.design().deleteReportObjects(design.surface.selection.list());
  CHECK_FALSE(design.surface.text);
  // No text is edited any more, so this b must reach nothing: undoing the deletion brings back
  // "aone".
  design.type("b");
  design.surface.design().performUndo();
  CHECK(design.section("RH").ReportObjects()[1].as<client::TextObject>().Text() == "aone");
  CHECK(areEqual(design.picture(), design.freshPicture()));
}

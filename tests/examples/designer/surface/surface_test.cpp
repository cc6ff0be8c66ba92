// The surface of the designer over new reports, as a person sees and uses it.
#include "client/Areas.h"
#include "client/BoxObject.h"
#include "client/LineObject.h"
#include "client/SubreportObject.h"
#include "designer/surface/copying.h"
#include "examples/designer/surface/cross_tab_design.h"
#include "framework/options/options_store.h"
#include "platform/system/thread.h"
#include "platform/window/scroll.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/folder.h"
#include "support/hosted_report.h"
#include "text_ids.h"

using namespace vr;
using client::ReportObject;

TEST_CASE("Clicks and a rubber band select objects") {
  ShownDesign design;
  design.addText("RH", "Title", 300, 100);
  design.addText("D", "One", 300, 0);
  design.addText("D", "Two", 3000, 0);
  design.section("D").AddLineObject(200, 400, 6000, 400).setName("Line");
  writeLook(design.picture(), "surface");
  Surface& surface = design.surface;
  const auto click = [&](const char* shown, uintptr_t keys = 0) {
    clickMouse(surface, design.middleOf(shown), keys);
    return design.selected();
  };
  CHECK(click("Two") == "Two ");
  CHECK(click("Title") == "Title ");
  // Shift adds what was not selected and, in the next line, takes out what was. The names come in
  // the order of selection, not of place.
  CHECK(click("One", MK_SHIFT) == "Title One ");
  CHECK(click("Title", MK_SHIFT) == "One ");
  CHECK(click("Line") == "Line ");

  CHECK(click("Two", MK_SHIFT) == "Line Two ");
  // Without Shift a click on one of several selected objects leaves only that one.
  CHECK(click("Two") == "Two ");

  const Rect one = *surface.find("One"), two = *surface.find("Two");
  // Both texts begin at the top of the section, so this band is only 4 pixels high, from 1 to 5
  // pixels below their upper edge. It touches them without enclosing them.
  const Point before{one.left - 5, one.top + 5}, after{two.right + 5, two.top + 1};
  dragMouse(surface, {before, {100, 100}, after});
  CHECK(design.selected() == "One Two ");  // It takes what it touches.
  // Drawn upwards this time, from below the texts to above them, so the corners come in the other
  // order.
  dragMouse(surface, {{one.left - 5, one.bottom + 3}, {two.right + 5, one.top - 10}});
  CHECK(design.selected() == "One Two ");
  clickMouse(surface, {one.left + 2, one.bottom + 100});
  CHECK(design.selected() == "");
}

TEST_CASE("The surface scrolls while something is dragged outside, and Escape ends that") {
  ShownDesign design;
  // 15000 twips are 1000 pixels, more than the window of 700, so there is something to scroll to.
  design.section("PH").setHeight(15000);
  design.addText("RH", "Title", 300, 100);
  PumpMessages();
  Surface& surface = design.surface;
  // The second point lies 200 pixels below the window, and the mouse rests there without moving.
  const Point start{200, 300}, below{200, 900};
  const int32_t top = surface.origin().y;
  dragMouse({{&surface, start}, {&surface, below}}, 0, [&] {
    // Scrolling goes on by itself while messages are handled, and the origin falls as it does.
    // After 100 rounds of about 10 milliseconds the loop gives up, so a surface that doesn't
    // scroll fails the check and doesn't hang the test.
    for (int i = 0; i < 100 && surface.origin().y > top - 200; ++i) {
      PumpMessages();
      CEvent().Lock(10);
    }
  });
  CHECK(surface.origin().y <= top - 200);

  surface.setZoom(50);
  // Brings the title back into view, so that the origin is at the top again. The collection counts
  // from 1.
  surface.show(design.report.Sections()["RH"].ReportObjects()[1].as<ReportObject>());
  CHECK(surface.origin().y == top);
  dragMouse({{&surface, {160, 20}}, {&surface, {600, 60}}}, 0,
            [&] { surface.SendMessage(WM_KEYDOWN, VK_ESCAPE); });
  CHECK(design.selected() == "");
  // The same drag without Escape does select the title, which shows that the one before was
  // stopped by the key and did not just miss.
  dragMouse(surface, {{160, 20}, {600, 60}});
  CHECK(design.selected() == "Title ");
}

TEST_CASE("What a narrower paper leaves beside it can be scrolled to, and dragged back") {
  ShownDesign design;
  design.report.setPaperOrientation(vrLandscape);
  // 13500 twips fit only while the paper is turned. After the change back the text lies beyond the
  // right edge.
  const client::TextObject far = design.addText("D", "Far", 13500, 0);
  design.report.setPaperOrientation(vrPortrait);
  PumpMessages();
  Surface& surface = design.surface;
  // More pages than there are, so the surface ends up as far to the right as it goes.
  for (int i = 0; i < 10; ++i) surface.SendMessage(WM_HSCROLL, SB_PAGEDOWN);
  const Point text = design.middleOf("Far");
  REQUIRE(surface.GetClientRect().contains(text));
  // 400 pixels are 6000 twips, which takes the text from 13500 to about 7500, within the section
  // again.
  dragMouse(surface, {text, text - Point{400, 0}});
  CHECK(ShownDesign::contentOf(far).left < design.section("D").Width());
}

TEST_CASE("The surface knows the section that was clicked, and asks its host for menus and subreports") {
  ShownDesign design;
  design.section("RF").AddSubreportObject("Inner", 0, 0);
  PumpMessages();
  Surface& surface = design.surface;
  writeLook(design.picture(), "surface-subreport");
  // Nothing has been clicked yet, and then the first section counts as the chosen one.
  CHECK(surface.section() == design.section("RH"));
  const Rect footer = *surface.find("Page Footer");
  clickMouse(surface, {5, footer.top + 5});  // in the gutter
  CHECK(surface.section() == design.section("PF"));
  // The double click asks the host for the subreport and the right click for the menu, in this
  // order, hence "Inner menu ".
  clickMouse(surface, design.middleOf("Inner"), 0, true);
  clickMouse(surface, design.middleOf("Inner"), MK_RBUTTON);
  CHECK(design.host.heard == "Inner menu ");
  CHECK(surface.section() == design.section("RF"));
}

TEST_CASE("A double click opens the Format Editor of what is no text") {
  ShownDesign design;
  design.section("D").AddLineObject(200, 100, 6000, 100).setName("Line");
  PumpMessages();
  // Queued before the click, since the dialog has to be answered while the click is still being
  // handled.
  DialogScript(textId::formatEditor).press(IDCANCEL).queue();
  clickMouse(design.surface, design.middleOf("Line"), 0, true);
  CHECK(DialogScript::failures() == "");
  // A cancelled dialog must leave no undo step.
  CHECK(design.nextUndo() == "");
}

TEST_CASE("A double click on the headings leaves what is scrolled behind them alone") {
  ShownDesign design;
  design.section("D").AddLineObject(0, 100, 9000, 100).setName("Line");
  design.surface.setZoom(200);
  // The line begins at the left edge of the paper, so after this scroll part of it lies behind the
  // headings at the height that is clicked below.
  design.surface.SendMessage(WM_HSCROLL, SB_PAGEDOWN);
  PumpMessages();
  const Rect line = *design.surface.find("Line");
  const Point onPaper{line.right - 20, design.middleOf("Line").y};
  // One answer is queued for two double clicks. The first, on the paper, uses it up, and the
  // second, on the headings, must open nothing.
  DialogScript(textId::formatEditor).press(IDCANCEL).queue();
  clickMouse(design.surface, onPaper, 0, true);
  clickMouse(design.surface, {5, onPaper.y}, 0, true);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Inside an empty box a click finds what lies there, and nothing when there is nothing") {
  ShownDesign design;
  const client::BoxObject box = design.section("RH").AddBoxObject(200, 60, 5000, 100, design.section("D"));
  design.addText("PH", "Inside", 1000, 100);
  PumpMessages();
  Surface& surface = design.surface;
  const Rect frame = *surface.find(box.Name());
  const auto click = [&](Point at) {
    clickMouse(surface, at);
    return design.selected();
  };
  // Both points are at the same height, 20 pixels above the lower edge. One is on the left line of
  // the box, the other well away from its lines.
  const Point edge{frame.left + 1, frame.bottom - 20}, inside{frame.right - 20, frame.bottom - 20};
  CHECK(click(edge) == box.Name() + " ");
  CHECK(click(design.middleOf("Inside")) == "Inside ");
  CHECK(click(inside) == "");
  // A filled box covers its inside, so the very click that found nothing before must now find the
  // box.
  box.setFillColor(0xC0FFFF);
  CHECK(click(inside) == box.Name() + " ");
}

TEST_CASE("A click in a cross-tab selects what stands in the cell, until the cross-tab goes") {
  CrossTabDesign shown;
  ShownDesign& design = *shown.design;
  Surface& surface = design.surface;
  const ReportObject cell = shown.clickLastCell();
  CHECK(cell.Name() != shown.grid.Name());
  const Rect place = surface.pixelsOf(surface.bands().boxOf(cell));
  // The intersection equals the place only if the place lies wholly within the cells.
  CHECK(place.intersected(shown.cells()) == place);
  writeLook(design.picture(), "surface-cells");

  surface.selection.set({shown.grid.as<ReportObject>()});
  copySelection(surface);
  pasteObjects(surface);
  PumpMessages();
  // Pasting leaves the copy as the only selected object.
  const ReportObject copy = surface.selection.only();
  const Rect copied = surface.pixelsOf(surface.bands().boxOf(copy));
  clickMouse(surface, {copied.right - 20, copied.bottom - 10});
  // A cell of the copy has to be selected, and not the copy as a whole. The second pair of
  // brackets is for CHECK, which can't take && apart.
  CHECK((surface.selection.only() && surface.selection.only() != copy));
  // The undo takes away the copy and with it the selected cell, so the selection must not keep an
  // object that is gone.
  surface.design().performUndo();
  PumpMessages();
  CHECK(surface.selection.all().empty());
}

TEST_CASE("Drags are undone and redone with the pictures from before, and Find shows what it finds") {
  ShownDesign design;
  const auto text = design.addText("PF", "Text", 300, 100).as<ReportObject>();
  // 1000 pixels of page header push the details and the page footer out of the window, so the
  // moves lead into view and out of it again.
  design.section("PH").setHeight(15000);
  const client::DReport report = design.surface.design();
  // Pictures 1 and 2 are only placeholders until the loop fills them. Picture i shows the report
  // after i moves.
  Bitmap pictures[3] = {design.freshPicture(), Bitmap(1, 1), Bitmap(1, 1)};
  for (int i = 1; i < 3; ++i) {
    // Start and end enclose what becomes a single undo step, so each performUndo below takes back
    // one whole move.
    report.startChangingReportObjects(vrMoveReportObject);
    report.moveOneReportObject(text, design.section(i == 1 ? "RH" : "D"), 1000, 50, {}, 0, 0);
    report.endChangingReportObjects();
    pictures[i] = design.picture();
  }
  // Two moves were made, so the first undo has to give picture 1 and the second picture 0. The
  // redos then go through 1 and 2.
  for (int i : {1, 0}) {
    report.performUndo();
    CHECK(areEqual(design.picture(), pictures[i]));
  }
  for (int i : {1, 2}) {
    report.performRedo();
    CHECK(areEqual(design.picture(), pictures[i]));
  }

  // The second move left the text in the details, where it is the only object and so the first of
  // the engine's list.
  RDReportObject& engineObject =
      *documentOf(design.report.get()).GetReportDefinition()->GetSection(AreaKind::Detail)->GetObjects()[0];
  FindResultNotice found;
  found.found = {&engineObject};
  // The notice goes through the report's definition, and the surface must answer by selecting the
  // object and scrolling to it.
  documentOf(design.report.get()).GetReportDefinition()->Changed(ChangeFindResult, &found);
  CHECK(design.selected() == "Text ");
  const Rect place = *design.surface.find("Text");
  // True only if the whole text is in the window. It stood below the high page header, so this
  // needs a scroll.
  CHECK(place.intersected(design.surface.GetClientRect()) == place);
}

TEST_CASE("The user's options say what the surface shows, and where things snap to") {
  // A copy and not a reference, so it keeps the old values while the options are changed. It is
  // written back at the end for the tests that follow.
  const NewReportOptions before = GetNewReportOptions();
  ShownDesign design;
  design.section("PH").setSuppress(true);
  design.addText("RH", "Title", 300, 100).setSuppress(true);
  NewReportOptions& options = GetNewReportOptions();
  options.GridVisibleInEditWin = true;
  options.GridSize = 200;
  // Changed options show only once the surface has read them again.
  design.surface.readAgain();
  const Bitmap withGrid = design.picture();
  writeLook(withGrid, "surface-grid");
  CHECK(design.surface.find("Page Header"));
  // The lines count from the top of the section and not of the report: 710 is 110 below 600, which
  // goes to 200, so 600 + 200 = 800. Across, 1110 goes to 1200.
  CHECK(design.surface.snapped({1110, 710}) == Point{1200, 800});  // The page header begins at 600.
  // There and back again gives the same twips here, because 300 and 600 are whole pixels of 15
  // twips.
  CHECK(design.surface.twipsAt(design.surface.pixelsOf({300, 600, 0, 0}).topLeft()) == Point{300, 600});

  options.GridVisibleInEditWin = options.ShowRulerInEditWin = options.SnapToGrid = false;
  options.ShowHiddenSectionInEditWin = false;
  design.surface.readAgain();
  CHECK(!areEqual(design.picture(), withGrid));
  CHECK(!design.surface.find("Page Header"));
  CHECK(design.surface.snapped({1110, 710}) == Point{1110, 710});
  // With the ruler off the first section begins at the very top of the window.
  CHECK(design.surface.pixelsOf({}).top == 0);
  GetNewReportOptions() = before;
}

TEST_CASE("A tip tells what lies under the mouse") {
  ShownDesign design;
  design.addText("RH", "Title", 300, 100);
  design.addText("PH", "Heading", 300, 100);
  PumpMessages();
  const auto tipAt = [&](Point pixel) -> std::string {
    hoverMouse(design.surface, pixel);
    // A tip comes only after the mouse has rested for a while. The loop handles messages until it
    // is there, but gives up after about two seconds.
    for (int i = 0; i < 200 && design.surface.shownTip().empty(); ++i) {
      PumpMessages();
      CEvent().Lock(10);
    }
    return design.surface.shownTip();
  };
  // At 5 pixels from the left the mouse is over the gutter, where the tip names the section.
  CHECK(tipAt({5, 70}) == "Page Header");
  CHECK(tipAt(design.middleOf("Title")) == "Text Object");
  // The turn of the wheel is in the upper half of the parameter. The cast to 16 bits keeps the
  // minus sign of -120 from spreading into the bits above. The mouse stays put while the report
  // moves, so the old tip must go.
  design.surface.SendMessage(WM_MOUSEWHEEL, uintptr_t(uint16_t(-120)) << 16);  // Something else is there now.
  CHECK(design.surface.shownTip() == "");
  CHECK(tipAt(design.middleOf("Heading")) == "Text Object");
}

TEST_CASE("The picture that notices keep up is the one that is drawn afresh") {
  ShownDesign design;
  Surface& surface = design.surface;
  const client::TextObject title = design.addText("RH", "Größe €", 300, 100);
  const client::TextObject other = design.addText("D", "Other", 1500, 50);
  const client::LineObject line = design.section("RF").AddLineObject(100, 300, 4000, 300);
  const client::BoxObject box = design.section("RH").AddBoxObject(200, 60, 5000, 100, design.section("D"));
  const client::Sections details = design.report.Areas()["D"].Sections();
  Bitmap before = design.freshPicture();
  // Takes the kept picture before the fresh one and wants them equal. The fresh one must also
  // differ from that of the step before, so a change that can't be seen fails too. Each step
  // builds on the last, and moving or leaving out one changes what the next is compared with.
  auto check = [&, number = 0](const std::string& change) mutable {
    CAPTURE(change);
    const Bitmap kept = design.picture(), fresh = design.freshPicture();
    writeLook(kept, "surface-" + std::to_string(++number));
    CHECK(areEqual(kept, fresh));
    CHECK(!areEqual(fresh, before));
    before = fresh;
  };
  surface.selection.set({line.as<ReportObject>()});
  check("a selected line");
  surface.selection.set({title.as<ReportObject>()});
  check("a selected text");
  title.setLeft(2000);
  check("moved");
  title.setHeight(500);
  check("resized");
  other.setTextColor(0xFF);
  check("another colour");
  other.setHasDropShadow(true);
  check("with a shadow");
  other.SetText("Another");
  check("another text");
  design.section("PH").setHeight(9000);
  check("a higher section");
  design.section("PH").setSuppress(true);
  check("suppressed");
  design.report.Areas()["RF"].setHideForDrillDown(true);
  check("shown by a drill-down only");
  details[1].setBackColor(0xC0FFFF);
  check("coloured");
  // Adds a second details section and selects a text in it, so that deleting the section below
  // also takes a selected object away.
  surface.selection.set({details.Add().AddTextObject("Second", 100, 100).as<ReportObject>()});
  check("another section");
  // Sections count from 1, so this is the one just added.
  details.Delete(2);
  check("without it");
  CHECK(surface.selection.all().empty());
  box.setFillColor(0xFFC0C0);
  check("a filled box");
  // The title is no longer selected here, so only the object itself has to vanish from the
  // picture.
  design.section("RH").DeleteObject(title);
  check("deleted");
  // What was already drawn may be shifted by a scroll, and the strip that comes into view has to
  // fit to it without a seam.
  surface.SendMessage(WM_VSCROLL, SB_LINEDOWN);
  check("scrolled");
  surface.setZoom(125);
  check("zoomed");
  surface.SendMessage(WM_HSCROLL, SB_PAGEDOWN);
  check("scrolled to the side");
}

// A person who clicks, drags and presses keys at random.
#include "designer/surface/copying.h"
#include "designer/surface/inserting.h"
#include "examples/designer/surface/random_hand.h"
#include "examples/designer/surface/shown_design.h"
#include "platform/ole/ole.h"
#include "platform/window/scroll.h"
#include "support/folder.h"

namespace {

class RandomUser : RandomHand {
 public:
  RandomUser(ShownDesign& design, uint32_t seed) : RandomHand(seed), design_(design) {}

  // One act out of sixteen equally likely numbers. 0 to 8 each do one thing and return, 9 to 11
  // begin an insertion and then drag, which may draw or place the new object, and 12 to 15 only
  // drag.
  void act() {
    Surface& surface = design_.surface;
    static constexpr void (*kInsertions[])(Surface&) = {
        insertText, insertLine, insertBox, [](Surface& s) { insertField(s, {.special = vrSVTPageNumber}); },
        [](Surface& s) {
          insertUnboundField(s, vrNumberField);
        }};
    static constexpr int kKeys[] = {VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_ESCAPE};
    switch (below(16)) {
      case 0: return surface.setZoom(75 + 25 * below(4));
      case 1: surface.SendMessage(WM_VSCROLL, below(2) ? SB_LINEDOWN : SB_LINEUP); return;
      case 2: return clickMouse(surface, anywhere(surface), below(2) ? MK_SHIFT : 0);
      case 3: surface.SendMessage(WM_KEYDOWN, uintptr_t(oneOf(kKeys))); return;
      // Undoing may fail at such a moment. The host catches a client failure and notes it, so the
      // run goes on.
      case 4: design_.host.run([&] { surface.design().performUndo(); }); return;
      case 5: design_.host.run([&] { surface.design().performRedo(); }); return;
      case 6:
        design_.host.run([&] { surface.design().deleteReportObjects(surface.selection.list()); });
        return;
      case 7: design_.host.run([&] { copySelection(surface); }); return;
      case 8:
        if (canPaste()) pasteObjects(surface);
        return;
      case 9:
      case 10:
      // There is no return here, so control leaves the switch and reaches the drag below.
      case 11: oneOf(kInsertions)(surface);
    }
    drag(surface);
  }

 private:
  ShownDesign& design_;
};

}  // namespace

TEST_CASE("After random clicks, drags and keys the surface shows the report, which can be undone and saved") {
  const TestFolder folder;
  for (const uint32_t seed : {1, 2}) {
    CAPTURE(seed);
    // What an earlier run or another program left there would make the pastes, and so the whole
    // run, differ.
    clearClipboard();
    ShownDesign design;
    RandomUser user(design, seed);
    for (int i = 0; i < 100; ++i) {
      CAPTURE(i);
      user.act();
      // Only every tenth act is checked, from 0 to 90, so ten times for each seed.
      if (i % 10) continue;
      // The kept picture has to be taken first, since the fresh one repaints the whole surface and
      // would cover up what was wrong.
      const Bitmap kept = design.picture(), fresh = design.freshPicture();
      if (areEqual(kept, fresh)) continue;
      writeLook(kept, "surface-random-kept");
      writeLook(fresh, "surface-random-fresh");
      FAIL("The kept picture is another one.");
    }
    // The last act may have left an insertion waiting for its click. Its outline and the selection
    // are not part of the report and must not be in the picture that is compared after the redo.
    design.surface.giveUp();
    design.surface.selection.set({});
    const Bitmap last = design.freshPicture();
    writeLook(last, "surface-random");
    // Counted before the undo, because exactly as many steps are redone afterwards.
    const int32_t steps = design.undoSteps();
    design.surface.design().performUndoEx(steps);
    CHECK(design.nextUndo() == "");
    design.surface.design().performRedoEx(steps);
    CHECK(areEqual(design.picture(), last));
    design.report.SaveAs(folder / "random.rpt", vr80FileFormat);
    CHECK(client::Application::create().OpenReport(folder / "random.rpt").Sections().Count() ==
          design.report.Sections().Count());
  }
}

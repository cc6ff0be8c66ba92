// Copied objects on the designer's surface.
#include "designer/surface/copying.h"

#include "client/BoxObject.h"
#include "client/SubreportObject.h"
#include "examples/designer/surface/shown_design.h"
#include "platform/ole/transfer.h"
#include "support/handles.h"

TEST_CASE("Copied objects are pasted where the last click was, with their places to each other") {
  clearClipboard();
  CHECK_FALSE(canPaste());
  ShownDesign design;
  Surface& surface = design.surface;
  const auto one = design.addText("RH", "One", 300, 100).as<ReportObject>();
  const auto two = design.addText("PH", "Two", 1500, 50).as<ReportObject>();
  const auto box =
      design.section("RH").AddBoxObject(600, 50, 1200, 30, design.section("PH")).as<ReportObject>();
  const auto paste = [&](Point twips) {
    clickMouse(surface, design.placeIn("Report Footer", twips));
    REQUIRE(canPaste());
    pasteObjects(surface);
    CHECK(design.host.heard == "");
    std::string places;
    for (const ReportObject& object : surface.selection.all()) places += design.placeOf(object) + "; ";
    return places;
  };

  surface.selection.set({one});
  copySelection(surface);
  CHECK(paste({3000, 120}) == "RF 3000,120; ");
  CHECK(design.contentOf(surface.selection.only()).size() == design.contentOf(one).size());

  surface.selection.set({one, two, box});
  copySelection(surface);
  for (const bool inOtherProgram : {false, false, true}) {  // The clipboard still has them.
    CAPTURE(inOtherProgram);
    if (inOtherProgram) {
      const auto received = std::make_shared<COleDataSource>();
      received->CacheGlobalData(clipboard()->formats().at(0),
                                dataAs(*clipboard(), mimeTypes(*clipboard()).at(0)));
      received->SetClipboard(received);
    }
    CHECK(paste({6000, 120}) == "RF 6000,170; PF 7200,120; RF 6300,120; ");
    const auto pasted = surface.selection.all()[2].as<client::BoxObject>();
    CHECK(pasted.BottomRightSection() == design.section("PF"));
    CHECK(pasted.Bottom() == 100);
    surface.design().performUndoEx(3);
  }
}

TEST_CASE("What cannot be pasted cannot be copied, and leaves the clipboard alone") {
  ShownDesign design;
  const auto text = design.addText("RH", "One", 300, 100).as<ReportObject>();
  const auto inner = design.section("RF").AddSubreportObject("Inner", 0, 0).as<ReportObject>();
  design.surface.selection.set({text});
  copySelection(design.surface);
  const std::shared_ptr<DataObject> copied = clipboard();
  for (const auto& objects : {std::vector{inner}, std::vector{text, inner}}) {
    design.surface.selection.set(objects);
    CHECK(failureOf([&] { copySelection(design.surface); }) == "Inner cannot be copied. Not supported.");
    CHECK(clipboard() == copied);
  }
  clearClipboard();
}

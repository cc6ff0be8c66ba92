// Undo to the start and redo to the end show at each step what the design view showed before.
#include "client/DReport.h"
#include "client/Report.h"
#include "framework/draw/draw_context.h"
#include "platform/draw/bitmap.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "support/cross_tab.h"
#include "support/design_host.h"
#include "support/handles.h"

using namespace vr;

namespace {

// All sections below each other, with their objects.
std::string pictureOf(const RDReportDefinition& report) {
  // The bitmap is filled with white first, so that places where nothing is drawn are equal in
  // every picture. What falls outside the 600 by 600 pixels is not compared.
  constexpr Size kPixels{600, 600};
  auto bitmap = std::make_shared<Bitmap>(kPixels.cx, kPixels.cy);
  CDC dc = CDC::onBitmap(bitmap);
  dc.FillSolidRect({0, 0, kPixels.cx, kPixels.cy}, rgb(255, 255, 255));
  QMDrawContext context(dc);
  // Each section is drawn below the sum of the heights before it. The line at its lower edge makes
  // a changed section height visible even where no object lies.
  for (int32_t top = 0; const RDSection* section : report.GetSections()) {
    for (const auto& object : section->GetObjects()) object->Draw(context, {0, top}, false);
    top += section->GetHeight();
    const Brush line;
    context.FillRect({0, top, 9000, top + 15}, &line);
  }
  // The encoded bytes serve as the picture, so equal strings mean equal pictures.
  return writePng(*bitmap);
}

}  // namespace

TEST_CASE("Undo and redo show the same pictures as the edits") {
  TestReport test;
  const auto report = handleOf<client::Report>(test.document());
  const auto design = report.as<client::DReport>();
  const client::Section details = report.Sections()["D"], footer = report.Sections()["RF"];
  const client::ReportObject title = details.AddTextObject("Sales", 0, 0, {}).as<client::ReportObject>(),
                             amount = details.AddFieldObject("{Orders.Amount}", 2000, 0)
                                          .as<client::ReportObject>(),
                             box = details.AddBoxObject(100, 300, 900, 600, {}).as<client::ReportObject>();
  addCrossTab(test.details(), {.rows = {"Customers.Country"}, .summaries = {"Orders.Amount"}}, {4000, 0});
  // Moves and resizes are accepted only between these two calls and are applied by the second, so
  // each use makes one step.
  const auto drag = [&](VRChangeObjectType type, const std::function<void()>& changes) {
    design.startChangingReportObjects(type);
    changes();
    design.endChangingReportObjects();
  };
  // The edits build on each other and must run in this order. Their bodies look up objects only
  // when they run, not when the list is made.
  const std::function<void()> edits[] = {
      [&] {
        drag(vrMoveReportObject, [&] {
          design.moveOneReportObject(title, details, 300, 60, {}, 0, 0);
          design.moveOneReportObject(amount, footer, 2000, 100, {}, 0, 0);
        });
      },
      [&] {
        // Stretches the box from the details into the footer, so that undo also has to restore an
        // end in another section.
        drag(vrResizeReportObject,
             [&] { design.resizeOneReportObject(box, 100, 300, 1500, 900, details, footer, 1500, 400); });
      },
      [&] { design.deleteReportObjects(selected({test.details().GetObjects()[0]})); },
      [&] { drag(vrMoveReportObject, [&] { design.moveOneReportObject(box, footer, 0, 0, {}, 0, 0); }); },
      [&] {
        // The pointers are copied first, since the deletion changes the very list that is being
        // walked.
        std::vector<QMObjectWithProxy*> left;
        for (const auto& object : test.details().GetObjects()) left.push_back(object.get());
        design.deleteReportObjects(selected(left));
      }};

  // Entry 0 is the state before any edit and entry i the state after i edits: five edits give six
  // pictures.
  std::vector<std::string> pictures = {pictureOf(test.definition())};
  for (const auto& edit : edits) {
    edit();
    pictures.push_back(pictureOf(test.definition()));
    // An edit that changed nothing visible would let a broken undo pass. The second pair of
    // parentheses keeps the test framework from printing the bytes of both pictures on failure.
    CHECK((pictures.back() != pictures[pictures.size() - 2]));
  }
  // The decrement happens in the condition, so the body sees 4 down to 0 and the unsigned index
  // never wraps within it.
  for (size_t i = pictures.size() - 1; i-- > 0;) {
    CAPTURE(i);
    design.performUndo();
    CHECK((pictureOf(test.definition()) == pictures[i]));
  }
  // Starts at 1, because the first redo leads from picture 0 to picture 1.
  for (size_t i = 1; i < pictures.size(); ++i) {
    CAPTURE(i);
    design.performRedo();
    CHECK((pictureOf(test.definition()) == pictures[i]));
  }
}

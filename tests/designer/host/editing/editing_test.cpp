// What a design host does with the objects of its surface.
#include "framework/draw/font_manager.h"
#include "model/IDReport.h"
#include "model/IFieldDefinition.h"
#include "model/IReportObject.h"
#include "model/ISection.h"
#include "platform/com/font.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"
#include "support/design_host.h"

using namespace vr;

namespace {

// Drives the COM design interface of a report and then reads the model to see what each call did.
// Moves and resizes are collected between a start and an end call and reach the objects at the
// end, as one history step, while edits of a selection take effect in the call itself. Every test
// builds its own surface with two field objects in the details section, so no history is shared
// between tests. The members depend on their order: the report comes first, and the sections must
// be bound before objects are placed in them.
struct EditedSurface {
  TestReport report;
  ComPtr<IDReport> design = designed<IDReport>(report.document());
  RDSection& details = report.details();
  RDSection& footer = *report.definition().GetSection(AreaKind::Report, 0, 0, false);
  RDReportObject& amount = place("Orders.Amount", 0);
  RDReportObject& id = place("Orders.Id", 2000);

  // Runs while the members are still being initialized, so it may use only the report and the
  // details section, which are declared earlier. Each object is 1000 wide and 200 high: a left of
  // 2000 gives the rectangle 2000, 0, 3000, 200.
  RDReportObject& place(const char* field, int32_t left) {
    LogicalFont* font = report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 200});
    return InsertObject(report.definition(),
                        std::make_unique<RDFieldObject>(&details, &report.field(field), font), details,
                        {left, 0, left + 1000, 200});
  }
  // The interface wrappers are temporaries that live until the call has returned, which keeps the
  // raw pointers valid for its whole length.
  HRESULT move(RDReportObject& object, RDSection& section, Point to) {
    return design->moveOneReportObject(designed<IReportObject>(object).get(),
                                       designed<ISection>(section).get(), to.x, to.y, nullptr, 0, 0);
  }
  // Gives the name of the step that would be undone next, or an empty text if there is none. The
  // flag is compared with 1 because the interface does not answer with VARIANT_TRUE, which is -1.
  // The name belongs to the caller, so it is adopted and thereby freed.
  std::string undoName() {
    VARIANT_BOOL can = 0;
    BSTR name = nullptr;
    REQUIRE(design->canUndo(&can, &name) == S_OK);
    CHECK((can == 1) == (name != nullptr));
    return Bstr::adopt(name).text();
  }
};

}  // namespace

TEST_CASE("A drag of several objects is one step of the history") {
  EditedSurface s;
  CHECK(s.move(s.amount, s.details, {100, 0}) == E_UNEXPECTED);  // Nobody has begun.

  // Esc: the host begins no end, and the next drag forgets the moves.
  REQUIRE(s.design->startChangingReportObjects(vrMoveReportObject) == S_OK);
  CHECK(s.move(s.amount, s.details, {700, 0}) == S_OK);
  REQUIRE(s.design->startChangingReportObjects(vrMoveReportObject) == S_OK);
  CHECK(s.design->endChangingReportObjects() == S_OK);
  // An end without pending moves succeeds but adds no step. The move to 700, 0 must not turn up
  // here either.
  CHECK(s.undoName() == "");

  REQUIRE(s.design->startChangingReportObjects(vrMoveReportObject) == S_OK);
  CHECK(s.move(s.amount, s.details, {100, 40}) == S_OK);
  CHECK(s.move(s.id, s.footer, {300, 0}) == S_OK);
  // Until the end call the moves are only noted, so the model still has the old position.
  CHECK(s.amount.GetPosition() == Point{0, 0});
  CHECK(s.design->endChangingReportObjects() == S_OK);
  // A move keeps the size: 1000 by 200 from 0, 0 becomes 100, 40, 1100, 240.
  CHECK(s.amount.GetContentRect() == Rect{100, 40, 1100, 240});
  CHECK(s.footer.GetObjects().GetSize() == 1);
  CHECK(s.undoName() == "Move Objects");
  CHECK(s.design->performUndoEx(100000) == S_OK);
  // One undo takes back both moves, including the change of section, because they were collected
  // under the same start.
  CHECK(s.amount.GetPosition() == Point{0, 0});
  CHECK(s.footer.GetObjects().GetSize() == 0);
  CHECK(s.design->performRedo() == S_OK);
  CHECK(s.amount.GetPosition() == Point{100, 40});
}

TEST_CASE("A resize keeps to the section, and a box may end in a later one") {
  EditedSurface s;
  RDReportObject& box =
      InsertObject(s.report.definition(),
                   std::make_unique<RDBoxObject>(DrawingSpan{&s.details, {100, 50}, &s.details, {500, 90}},
                                                 DrawingPen{}, kNoColour),
                   s.details, {100, 50, 500, 90});
  // Passes the object's present section as the one it starts in. A null end section stands for an
  // object that ends where it starts; the end point is then left at 0, 0.
  auto resize = [&](RDReportObject& object, const Rect& to, RDSection* end, Point endPoint) {
    const auto section = designed<ISection>(*object.GetSection());
    const ComPtr<ISection> endSection = end ? designed<ISection>(*end) : ComPtr<ISection>();
    return s.design->resizeOneReportObject(designed<IReportObject>(object).get(), to.left, to.top, to.right,
                                           to.bottom, section.get(), endSection.get(), endPoint.x,
                                           endPoint.y);
  };
  REQUIRE(s.design->startChangingReportObjects(vrResizeReportObject) == S_OK);
  CHECK(resize(s.id, {2000, 0, 2500, 300}, nullptr, {}) == S_OK);
  CHECK(resize(box, {100, 50, 600, 400}, &s.footer, {600, 60}) == S_OK);
  // The right edge, 400, lies left of the left edge, 500. A refused resize does not end the drag:
  // the two accepted before it are still applied by the end call.
  CHECK(resize(s.amount, {500, 0, 400, 100}, nullptr, {}) == E_INVALIDARG);
  // This rectangle is in order but far too wide, so it is refused for its extent alone.
  CHECK(resize(s.amount, {0, 0, INT32_MAX, 100}, nullptr, {}) == E_INVALIDARG);
  CHECK(s.design->endChangingReportObjects() == S_OK);
  CHECK(s.id.GetContentRect() == Rect{2000, 0, 2500, 300});
  CHECK(static_cast<RDBoxObject&>(box).GetEndSection() == &s.footer);
  // The bottom is counted from the top of the section where the box starts, so the height of the
  // details is added to the end point. With details 300 high it would be 300 + 60 = 360; the 400
  // passed above plays no part.
  CHECK(box.GetContentRect() ==
        Rect{100, 50, 600, s.details.GetHeight() + 60});  // The end says how high it is.
  CHECK(s.undoName() == "Resize Objects");

  // The end call has closed the drag, so a move needs a new start, just as before the first one.
  CHECK(s.move(box, s.footer, {0, 0}) == E_UNEXPECTED);
  // A kind of change that cannot be started is answered with E_OUTOFMEMORY, unlike the bad
  // rectangles above, which give E_INVALIDARG.
  CHECK(s.design->startChangingReportObjects(VRChangeObjectType(2)) == E_OUTOFMEMORY);
}

TEST_CASE("Selections are deleted and change their looks at once") {
  EditedSurface s;
  const Variant both = selected({&s.amount, &s.id});
  CHECK(s.design->changeMultipleObjectFontSize(both, 20) == S_OK);
  CHECK(s.design->changeMultipleObjectFontStyle(both, vrCFSBold, VARIANT_TRUE) == S_OK);
  CHECK(s.design->changeMultipleObjectAlignment(both, vrRightAlign) == S_OK);
  for (RDReportObject* object : {&s.amount, &s.id}) {
    // The interface takes points and the font key holds twentieths of a point: 20 * 20 = 400.
    CHECK(object->GetFont()->GetKey().size == 400);
    CHECK(object->GetFont()->GetKey().weight == 700);
    CHECK((*object->GetObjectFormat())->horAlignment == vrRightAlign);
  }
  // The size of a COM font is a currency value, scaled by 10000: 80000 is 8 points, which makes 8
  // * 20 = 160 in the font key.
  const ComPtr<IFont> courier = OleCreateFontIndirect({.name = "Courier New", .size = {80000}});
  CHECK(s.design->changeMultipleObjectFont(both, courier.as<IFontDisp>().get()) == S_OK);
  // The whole key is compared, so the weight must be back at the default of FontKey; the 700 set
  // above does not survive the new font.
  for (RDReportObject* object : {&s.amount, &s.id})
    CHECK(object->GetFont()->GetKey() == FontKey{.face = "Courier New", .size = 160});

  CHECK(s.design->deleteReportObjects(both) == S_OK);
  CHECK(s.details.GetObjects().GetSize() == 0);
  CHECK(s.undoName() == "Clear Objects");
  CHECK(s.design->performUndo() == S_OK);
  // Both objects return with a single undo, as the selection was deleted in one step.
  CHECK(s.details.GetObjects().GetSize() == 2);
}

TEST_CASE("What no selection can take leaves the history") {
  EditedSurface s;
  // Puts a step with a known name on top of the history, so that a step left behind by one of the
  // failing calls below would hide it.
  REQUIRE(s.design->deleteReportObjects(selected({&s.id})) == S_OK);
  const Variant amount = selected({&s.amount});
  CHECK(failed(s.design->changeMultipleObjectFontStyle(amount, VRChangeFontStyle(9), VARIANT_TRUE)));
  CHECK(failed(s.design->changeMultipleObjectFontSize(amount, 0)));
  CHECK(failed(s.design->changeMultipleObjectAlignment(amount, VRAlignment(9))));
  CHECK(failed(s.design->changeMultipleObjectFont(amount, nullptr)));
  CHECK(s.undoName() == "Clear Objects");
}

TEST_CASE("A selection holds only objects of its report") {
  EditedSurface s, other;
  // Made while both objects exist. One of them is removed later, which leaves a list that is
  // partly out of date.
  const Variant gone = selected({&s.amount, &s.id});
  const struct {
    const char* what;
    Variant list;
    HRESULT status;
  } cases[] = {{"no list", Variant(1), DISP_E_TYPEMISMATCH},
               {"another report's", selected({&s.id, &other.id}), E_INVALIDARG},
               {"a section", selected({&s.details}), E_INVALIDARG},
               {"nothing", selected({}), S_OK}};
  for (const auto& one : cases) {
    CAPTURE(std::string(one.what));
    CHECK(s.design->deleteReportObjects(one.list) == one.status);
  }
  // Removes the object directly in the model, past the design interface, so this adds no step to
  // the history.
  must(RemoveObject(s.report.definition(), s.amount));
  // One missing object is enough to refuse the whole list, even though the other is still in its
  // section.
  CHECK(s.design->changeMultipleObjectFontSize(gone, 20) == E_INVALIDARG);
  // The remaining object was also in the list with another report's object. That it is still here
  // shows that such a list is refused before anything is deleted.
  CHECK(s.details.GetObjects().GetSize() == 1);
  CHECK(s.undoName() == "");
}

TEST_CASE("The history tells all names, the next one first") {
  EditedSurface s;
  // Neither 0 nor 1, so the check below can tell an answer from a variable that was not written.
  VARIANT_BOOL can = 7;
  Variant names;
  CHECK(s.design->canUndoEx(&can, &names) == S_OK);
  CHECK(can == 0);
  CHECK(names.vt == VT_EMPTY);
  REQUIRE(s.design->startChangingReportObjects(vrMoveReportObject) == S_OK);
  REQUIRE(s.move(s.amount, s.details, {100, 0}) == S_OK);
  REQUIRE(s.design->endChangingReportObjects() == S_OK);
  REQUIRE(s.design->deleteReportObjects(selected({&s.id})) == S_OK);
  CHECK(s.design->canUndoEx(&can, &names) == S_OK);
  CHECK(can == 1);
  REQUIRE(names.vt == (VT_ARRAY | VT_BSTR));
  for (int32_t i = 0; const char* expected : {"Clear Objects", "Move Objects"}) {
    BSTR name = nullptr;
    // SafeArrayGetElement hands out a copy of the string, so every name has to be adopted to be
    // freed.
    REQUIRE(SafeArrayGetElement(names.parray, &i, &name) == S_OK);
    CHECK(Bstr::adopt(name).text() == expected);
    ++i;
  }
}

TEST_CASE("New objects are as large as what they will show") {
  EditedSurface s;
  // Calls a size method with its own arguments followed by the two outputs. The size starts at -1,
  // -1, which shows whether the method wrote to them.
  auto of = [&](auto member, auto... argument) {
    Size size{-1, -1};
    CHECK((s.design.get()->*member)(argument..., &size.cx, &size.cy) == S_OK);
    return size;
  };
  auto ofField = [&](const char* name) {
    return of(&IDReport::getFieldDefaultSize, designed<IFieldDefinition>(s.report.field(name)).get());
  };
  const Size text = of(&IDReport::getTextObjectDefaultSize), name = ofField("Customers.Name");
  CHECK(text.cx > 1000);
  CHECK(text.cy == name.cy);
  CHECK(ofField("Orders.Id").cx < name.cx);
  CHECK(of(&IDReport::getUnboundFieldDefaultSize, vrDateField).cy == name.cy);
  // A blob field has no default size: the call succeeds but leaves both outputs as they were.
  CHECK(of(&IDReport::getUnboundFieldDefaultSize, vrBlobField) == Size{-1, -1});
  CHECK(of(&IDReport::getSpecialVarDefaultSize, vrSVTPageNumber).cx > 0);
  CHECK(of(&IDReport::getSubreportDefaultSize) == Size{8640, 720});
  CHECK(of(&IDReport::getCrossTabDefaultSize) == Size{1440, 200});
  int32_t width = 0, height = 0;
  CHECK(s.design->getFieldDefaultSize(nullptr, &width, &height) == E_INVALIDARG);
}

// New objects on the designer's surface.
#include "designer/surface/inserting.h"

#include "client/BoxObject.h"
#include "client/DSection.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/LineObject.h"
#include "examples/designer/surface/shown_design.h"
#include "platform/window/file_dialog.h"
#include "platform/window/standard_dialogs.h"
#include "support/folder.h"
#include "support/handles.h"

namespace {

// The only selected object, with its place.
std::string inserted(ShownDesign& design) {
  const ReportObject object = design.surface.selection.only();
  return object ? design.placeOf(object) : "nothing";
}

}  // namespace

TEST_CASE("An outline follows the mouse until a click places the object, which is then selected") {
  ShownDesign design;
  Surface& surface = design.surface;
  const auto field = design.report.FormulaFields().Add("Net", "100").as<client::FieldDefinition>();
  const struct {
    const char* name;
    // The functions refer to surface and field, so both have to outlive the table.
    std::function<void()> insert;
    VRObjectKind kind;
  } kInsertions[] = {
      {"text", [&] { insertText(surface); }, vrTextObject},
      {"field", [&] { insertField(surface, {.field = field}); }, vrFieldObject},
      {"special field", [&] { insertField(surface, {.special = vrSVTPageNumber}); }, vrFieldObject},
      {"unbound field", [&] { insertUnboundField(surface, vrDateField); }, vrFieldObject},
  };
  for (const auto& [name, insert, kind] : kInsertions) {
    CAPTURE(name);
    const std::string before = design.nextUndo();
    insert();
    hoverMouse(surface, design.placeIn("Page Header", {1200, 120}));
    writeLook(design.picture(), std::string("surface-inserting-") + name);
    // The click comes after Escape and at the very place of the outline, so an insertion that was
    // not really given up would put its object there.
    surface.SendMessage(WM_KEYDOWN, VK_ESCAPE);
    clickMouse(surface, design.placeIn("Page Header", {1200, 120}));
    CHECK(inserted(design) == "nothing");
    CHECK(design.nextUndo() == before);

    insert();
    clickMouse(surface, design.placeIn("Page Header", {1200, 120}));
    CHECK(design.host.heard == "");
    CHECK(inserted(design) == "PH 1200,120");
    // A failed CHECK lets the test go on, so Kind is asked only if there is an object.
    if (surface.selection.only()) CHECK(surface.selection.only().Kind() == kind);
    // A single undo has to take back the whole insertion. It also leaves the report as the next
    // row expects it.
    surface.design().performUndo();
    CHECK(inserted(design) == "nothing");
    CHECK(design.nextUndo() == before);
  }
}

TEST_CASE("Who places a cross-tab where none can stand is told where") {
  ShownDesign design;
  insertCrossTab(design.surface);
  clickMouse(design.surface, design.placeIn("Page Header", {1200, 120}));
  // The host adds a failure's message to what it heard instead of letting it out, so the click
  // itself returns normally.
  CHECK(design.host.heard.find("header or footer of the report or of a group") != std::string::npos);
  CHECK(inserted(design) == "nothing");
}

TEST_CASE("A picture that was chosen is kept until it is placed, or given up") {
  const TestFolder folder;
  const std::string path = folder / "Logo.png";
  writeFile(path, writePng(Bitmap(40, 20)));
  ShownDesign design;
  Surface& surface = design.surface;
  const auto choose = [&] {
    // The answers are queued first because the dialog keeps insertPicture from returning until it
    // is closed.
    DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(IDOK).queue();
    insertPicture(surface);
    CHECK(DialogScript::failures() == "");
  };
  const Point there = design.placeIn("Page Footer", {600, 120});
  DialogScript(kFileDialog).press(IDCANCEL).queue();
  insertPicture(surface);
  // Without a chosen file there is nothing to place, so no outline may follow the mouse.
  CHECK_FALSE(surface.isDragging());

  choose();
  choose();  // in place of the one before
  // The second choice replaced the first, so one click places one picture and it is the only
  // object selected.
  clickMouse(surface, there);
  CHECK(inserted(design) == "PF 600,120");
  CHECK(surface.selection.only().Kind() == vrOleObject);

  choose();
  surface.SendMessage(WM_KEYDOWN, VK_ESCAPE);
  // insertOleObject is given only a place and takes the picture from what was chosen before. After
  // Escape none may be left, so the call has to fail.
  CHECK(failureOf([&] { design.section("PF").as<client::DSection>().insertOleObject(0, 0); }) != "");
}

TEST_CASE("Lines and boxes are drawn by a drag, also across sections") {
  ShownDesign design;
  Surface& surface = design.surface;
  const Point start = design.placeIn("Report Header", {600, 120});
  // The mouse first hovers elsewhere, which must not count as the start, and then goes 5 pixels
  // past the end and back, so only the point of release may decide the size.
  const auto draw = [&](void (*insert)(Surface&), Point from, Point to) {
    insert(surface);
    hoverMouse(surface, from + Point{30, 30});
    dragMouse(surface, {from, to + Point{5, 5}, to});
    CHECK(design.host.heard == "");
    return inserted(design);
  };
  const Point end = design.placeIn("Details", {3000, 120});

  // Drawn backwards, from the details up to the report header. The upper left corner still becomes
  // the start of the box, and the point of the press its lower right end.
  CHECK(draw(insertBox, end, start) == "RH 600,120");
  const auto box = surface.selection.only().as<client::BoxObject>();
  CHECK(box.BottomRightSection() == design.section("D"));
  CHECK(box.Right() == 3000);
  CHECK(box.Bottom() == 120);

  // 100 pixels across and only 10 down make a level line, so its bottom stays at 120.
  CHECK(draw(insertLine, start, start + Point{100, 10}) == "RH 600,120");
  CHECK(surface.selection.only().as<client::LineObject>().Bottom() == 120);
  // Here the way down is the longer one, so the 10 pixels to the side are dropped and the line
  // stands upright at 600.
  CHECK(draw(insertLine, start, {start.x + 10, end.y}) == "RH 600,120");
  const auto upright = surface.selection.only().as<client::LineObject>();
  CHECK(upright.Right() == 600);
  CHECK(upright.EndSection() == design.section("D"));
  CHECK(areEqual(design.picture(), design.freshPicture()));

  const std::string before = design.nextUndo();
  // The mouse strays 5 pixels on the way but is released where it was pressed, so no line comes of
  // it and no undo step either.
  draw(insertLine, start, start);  // only a click
  CHECK(design.nextUndo() == before);
}

TEST_CASE("Fields of another window are dropped where their outline is") {
  ShownDesign design;
  const auto field = design.report.FormulaFields().Add("Net", "100").as<client::FieldDefinition>();
  const ClipFormat format = RegisterClipboardFormat("Test Field");
  // Decides for each drag from outside whether it carries a field; an empty result refuses it. The
  // function refers to format and field, which are declared before drops and so outlive it.
  const FieldDrops drops(design.surface, [&](const DataObject& data) -> std::optional<DraggedField> {
    return data.has(format) ? std::optional<DraggedField>({.field = field}) : std::nullopt;
  });
  const auto drop = [&](ClipFormat kind) {
    const auto data = std::make_shared<COleDataSource>();
    // The content is the same for both kinds, so only the format makes the difference between a
    // refused and an accepted drop.
    data->CacheGlobalData(kind, "Net");
    return dropOn(design.surface, data, DropCopy, design.placeIn("Page Footer", {600, 120}));
  };
  CHECK(drop(CF_UNICODETEXT) == DropNone);
  CHECK(inserted(design) == "nothing");
  CHECK(drop(format) == DropCopy);
  CHECK(inserted(design) == "PF 600,120");
  // The drop ends the outline, so a later mouse move or click must not place a second field.
  CHECK_FALSE(design.surface.isDragging());
}

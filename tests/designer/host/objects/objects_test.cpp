// What a design host does with single objects, and the Format Editor for a selection.
#include <set>

#include "client/DFieldObject.h"
#include "client/DReport.h"
#include "client/DReportObject.h"
#include "client/DSection.h"
#include "client/FieldObject.h"
#include "client/ReportObject.h"
#include "client/Section.h"
#include "client/TextObject.h"
#include "designer/format/objects/drawing_format.h"
#include "dialogs/boolean-format.h"
#include "dialogs/common-format.h"
#include "dialogs/cross-tab.h"
#include "dialogs/date-time-format.h"
#include "dialogs/format-pages.h"
#include "dialogs/highlighting.h"
#include "dialogs/line-format.h"
#include "dialogs/number-format.h"
#include "dialogs/text-font-format.h"
#include "framework/draw/font_manager.h"
#include "model/IDFieldObject.h"
#include "platform/base/text.h"
#include "platform/com/connection.h"
#include "platform/com/font.h"
#include "platform/window/script_steps.h"
#include "report/bands/layout_edits.h"
#include "report/commands/objects/object_fonts.h"
#include "report/objects/drawing_object.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/design_host.h"
#include "support/format_pages.h"
#include "support/handles.h"
#include "text_ids.h"

using namespace vr;
using client::DReport;
using client::DReportObject;

namespace {

// Edits single report objects and whole selections as a design host does, then looks at the model,
// the saved report and the undo name. The held template turns a model object into a client handle
// by way of its design interface, and DesignedObjects adds drawing objects and the call for the
// Format Editor to a report fixture. For the editor, queueEditor first queues the page scripts,
// and then format opens it for the selection. After a change, format also undoes and redoes it, so
// the checks that follow see the redone state.
template <class H>
H held(QMObjectWithProxy& object) {
  return H(designed<typename H::Interface>(object));
}

// The design handle and the model references lead to the same document, so a test can prepare
// objects directly in the model, change them through the handle and read the result from the model
// again.
struct DesignedObjects : FormatReport {
  DReport design = handleOf<DReport>(document());

  RDBoxObject& addBox() {
    return add(std::make_unique<RDBoxObject>(DrawingSpan{&details(), {100, 0}, &details(), {2000, 200}},
                                             DrawingPen{}, kNoColour));
  }
  // Both ends lie at 100 from the top, so the line is level and its height is 0.
  RDLineObject& addLine() {
    return add(std::make_unique<RDLineObject>(DrawingSpan{&details(), {100, 100}, &details(), {2000, 100}},
                                              DrawingPen{}));
  }
  // Opens the Format Editor, whose script is queued. What it changes can be undone as a whole.
  void format(const std::vector<QMObjectWithProxy*>& objects) {
    // The state is compared as the saved report, so a difference in what is stored counts even if
    // it is in an object outside the selection.
    const std::string before = save(), former = undoName();
    design.formatReportObjects(client::Value(selected(objects)), 0);
    const std::string after = save();
    // An editor that changed nothing has to leave the undo name as it was, be it empty or that of
    // an earlier edit. One that did change something shows its own name instead.
    CHECK(undoName() == (after == before ? former : "Change Format"));
    // Without a change the editor has added no step, and the undo below would take back an earlier
    // edit of the test.
    if (after == before) return;
    design.performUndo();
    CHECK(save() == before);
    design.performRedo();
    CHECK(save() == after);
  }
  // The name starts out empty and stays so while there is nothing to undo, which is why callers
  // can compare it with "" and the flag is not passed on.
  std::string undoName() {
    bool can = false;
    std::string name;
    design.canUndo(can, name);
    return name;
  }
};

}  // namespace

TEST_CASE("An object moves within its section and to another one, and back by undo") {
  DesignedObjects s;
  RDFieldObject& amount = s.addField("Orders.Amount");
  const DReportObject object = held<DReportObject>(amount);
  RDSection& footer = *s.definition().GetSection(AreaKind::Report, 0, 0, false);
  const Rect before = amount.GetContentRect();

  // The four numbers are edges and not a size: left, top, right, bottom. The empty section handle
  // with the two zeros says that no end section is given, as would matter for a line.
  object.changeObjectBounds(300, 20, 900, 200, {}, 0, 0);
  CHECK(amount.GetContentRect() == Rect{300, 20, 900, 200});
  object.moveObject(held<client::Section>(footer), 100, 40, {}, 0, 0);
  CHECK(footer.GetObjects().GetSize() == 1);
  // Two steps are taken back, first the move to the footer and then the change of the bounds. The
  // object is back in the details with the rectangle that it had when it was added.
  s.design.performUndoEx(2);
  REQUIRE(s.details().GetObjects().GetSize() == 1);
  CHECK(s.details().GetObjects()[0]->GetContentRect() == before);
  // The right edge at 300 would lie left of the left edge at 900, a width of -600, so the host
  // gets an error.
  CHECK(failureOf([&] { object.changeObjectBounds(900, 0, 300, 200, {}, 0, 0); }) == "E_INVALIDARG");
}

// A file keeps only such lines.
TEST_CASE("A line stays level or upright, whatever its host asks for") {
  // A level line takes the top that is asked for and drops the bottom: 50 to 200 becomes 50 to 50.
  // An upright one takes the left edge for both sides: 300 to 900 becomes 300 to 300. An end point
  // moves the right end of a level line, to 700 in the second case, but not the side of an upright
  // one. The slanted line of the last case ends up upright, although it is wider than high.
  const struct {
    Point from, to;
    Rect asked;
    std::optional<Point> end;  // in the report's footer
    Rect rect;
  } cases[] = {
      {{100, 100}, {2000, 100}, {300, 50, 900, 200}, {}, {300, 50, 900, 50}},
      {{100, 100}, {2000, 100}, {300, 50, 900, 200}, Point{700, 30}, {300, 50, 700, 50}},
      {{100, 0}, {100, 150}, {300, 50, 900, 200}, {}, {300, 50, 300, 200}},
      {{100, 0}, {100, 150}, {300, 50, 900, 200}, Point{200, 30}, {300, 50, 300, 0}},
      {{100, 0}, {500, 150}, {100, 0, 500, 150}, {}, {100, 0, 100, 150}},
  };
  for (auto& c : cases) {
    CAPTURE(c.rect.bottom);
    DesignedObjects s;
    RDSection& footer = *s.definition().GetSection(AreaKind::Report, 0, 0, false);
    held<client::DSection>(s.details()).insertLineObject(c.from.x, c.from.y, c.to.x, c.to.y, {});
    auto& line = dynamic_cast<RDLineObject&>(*s.details().GetObjects()[0]);
    // Checked before the bounds change as well, since inserting a slanted line must already
    // straighten it: one of its two extents has to be 0.
    CHECK((line.IsHorizontal() ? line.GetHeight() : line.GetWidth()) == 0);
    const client::Section end = c.end ? held<client::Section>(footer) : client::Section();
    const Point to = c.end.value_or(Point());
    held<DReportObject>(line).changeObjectBounds(c.asked.left, c.asked.top, c.asked.right, c.asked.bottom,
                                                 end, to.x, to.y);
    Rect expected = c.rect;
    // An upright line can reach into the footer, and its height then depends on the sections that
    // it crosses. The bottom in the table is therefore not compared; the end section and the other
    // three edges are.
    if (c.end && !line.IsHorizontal()) {
      CHECK(line.GetEndSection() == &footer);
      expected.bottom = line.GetContentRect().bottom;  // It adds up over the sections.
    }
    CHECK(line.GetContentRect() == expected);
    CHECK(line.endPoint.x == expected.right);
    // The report is written and read again, because the stored form has to give the same rectangle
    // as the one in memory.
    const std::unique_ptr<TestReport> reread = s.reread();
    CHECK(reread->details().GetObjects()[0]->GetContentRect() == expected);
  }
}

TEST_CASE("The drawing order counts within the layers of boxes, lines and all others") {
  DesignedObjects s;
  const DReportObject back = held<DReportObject>(s.addBox()), front = held<DReportObject>(s.addBox()),
                      line = held<DReportObject>(s.addLine()),
                      text = held<DReportObject>(s.addText("Over all"));
  // The four digits stand for forward, backward, to front and to back. For example, "1010" is an
  // object at the very back of its layer, which can go up but not down.
  const auto ways = [](const DReportObject& object) {
    std::string all;
    for (const auto way : {vrMoveForward, vrMoveBackward, vrMoveToFront, vrMoveToBack})
      all += object.canMoveObjectOrder(way) ? '1' : '0';
    return all;
  };
  CHECK(ways(back) == "1010");
  CHECK(ways(front) == "0101");
  // The line has no other line beside it and the text no other text, so neither can move, although
  // both share the section with two boxes.
  CHECK(ways(line) == "0000");
  CHECK(ways(text) == "0000");
  // A number that names no direction has to leave the order as it was.
  front.moveObjectOrder(VRObjectMoveDirection(7));
  CHECK(ways(front) == "0101");
  // Of the two boxes, the front one goes behind the other, so it now gives the digits that the
  // rear one gave before.
  front.moveObjectOrder(vrMoveToBack);
  CHECK(ways(front) == "1010");
  CHECK(s.undoName() == "Send To Back");

  const DReportObject above = held<DReportObject>(s.addText("Over that"));
  // The new line comes between two texts in the order in which objects were added, but it belongs
  // to another layer and must not count as a step for them.
  s.addLine();
  const DReportObject top = held<DReportObject>(s.addText("Over both"));
  above.moveObjectOrder(vrMoveForward);  // past the line, which is no step that anybody sees
  // The texts now run "Over all", "Over both", "Over that". The middle one can go both ways, and
  // the one that was moved has nothing above it any more.
  CHECK(ways(top) == "1111");
  CHECK(ways(above) == "0101");
}

TEST_CASE("Fonts and alignments change by commands, and the given font object stays connected") {
  DesignedObjects s;
  RDTextObject& text = s.addText("Title");
  // The fonts are fetched from the section anew at each call, since a command gives the object
  // another one. The text was added first and has index 0, the field has index 1.
  const std::pair<DReportObject, LogicalFont* (*)(DesignedObjects&)> cases[] = {
      {held<DReportObject>(s.addField("Orders.Amount")),
       [](DesignedObjects& s) {
         return s.details().GetObjects()[1]->GetFont();
       }},
      {held<DReportObject>(text),
       [](DesignedObjects& s) {
         return s.details().GetObjects()[0]->GetFont();
       }},
  };
  for (const auto& [object, fontOf] : cases) {
    // The pointer itself is kept, so after the undo the object must have this very font again and
    // not just one that looks the same.
    const LogicalFont* const before = fontOf(s);
    // The size in a FONTDESC counts ten-thousandths of a point: 240000 are 24 points, which the
    // report keeps in twips as 24 times 20, or 480.
    const ComPtr<IFont> font = OleCreateFontIndirect({.name = "Arial", .size = {240000}, .weight = 700});
    object.setFont(font.as<IFontDisp>());
    CHECK(fontOf(s)->GetKey().size == 24 * kTwipsPerPoint);
    CHECK(s.undoName() == "Change Font");
    // The host gets back the font object that it gave, not a new one with the same properties.
    CHECK(object.getFont() == font.as<IFontDisp>());
    object.setAlignment(vrRightAlign);
    CHECK(object.getAlignment() == vrRightAlign);
    s.design.performUndoEx(2);
    CHECK(object.getAlignment() != vrRightAlign);
    CHECK(fontOf(s) == before);
  }
  const DReportObject line = held<DReportObject>(s.addLine());
  // A line has neither a font nor an alignment, and both calls have to fail in the same way. The
  // next check is needed because two calls that both succeed would compare equal too.
  CHECK(failureOf([&] { line.getFont(); }) == failureOf([&] { line.setAlignment(vrLeftAlign); }));
  CHECK(failureOf([&] { line.getFont(); }) != "");
}

TEST_CASE("A text with several fonts takes only what is new in a font, and a font without news whole") {
  DesignedObjects s;
  RDTextObject& text = s.addText("small ");
  RDFontColour large = text.GetParagraphs()[0]->GetElements()[0]->GetFontColour();
  // The mask admits just the size, so face and weight come from the text's own font. The 600 twips
  // are 30 points.
  large.SetFont(s.definition().GetFontManager()->GetFontForCharFormat({.mask = CFM_SIZE, .size = 600},
                                                                      *text.GetFont()));
  text.GetParagraphs()[0]->AddElement(makeRef<RDTextElement>("LARGE", large));
  // The paragraphs were changed directly, so the text object has to be told before anything else
  // relies on them.
  must(text.OnParagraphsChanged());
  // Writes each run as its text, followed by "30 " if it has 600 twips and "bold " if it is bold.
  // A run with neither shows its bare text.
  const auto looks = [&] {
    std::string all;
    for (auto& run : text.GetParagraphs()[0]->GetElements()) {
      const FontKey font = run->GetFontColour().GetFont()->GetKey();
      all +=
          run->GetText() + (font.size == 600 ? "30 " : "") + (font.weight == kBoldFontWeight ? "bold " : "");
    }
    return all;
  };
  CHECK(looks() == "small LARGE30 ");

  const DReportObject object = held<DReportObject>(text);
  // The description comes from the object's present font, so the weight is the only thing new in
  // it. Both runs get bold, and the second one keeps its 30 points.
  FONTDESC font = describe(*object.getFont().as<IFont>());
  font.weight = kBoldFontWeight;
  object.setFont(OleCreateFontIndirect(font).as<IFontDisp>());
  CHECK(looks() == "small bold LARGE30 bold ");
  // The same font again differs in nothing from what the object has, so it is taken whole and the
  // large size goes. Both runs then look alike and become one, which is why "bold " appears just
  // once, after LARGE.
  object.setFont(OleCreateFontIndirect(font).as<IFontDisp>());
  CHECK(looks() == "small LARGEbold ");
  s.design.performUndoEx(2);
  CHECK(looks() == "small LARGE30 ");
}

TEST_CASE("An object that was given another one's font keeps it when that one gets a new font") {
  DesignedObjects s;
  RDTextObject &first = s.addText("first"), &second = s.addText("second");
  const FontKey before = second.GetFont()->GetKey();
  const auto given = held<client::TextObject>(second);
  // The second text gets the very font object of the first one, the case in which a later change
  // to the first could reach the second by mistake.
  given.setFont(held<client::TextObject>(first).Font());
  held<DReportObject>(first).setFont(
      OleCreateFontIndirect({.name = "Arial", .size = {300000}, .weight = 700}).as<IFontDisp>());
  // Both texts began with the same font, so the second one's earlier key also describes the font
  // that it was given.
  CHECK(describe(*given.Font().as<IFont>()) == before.toFontDesc());
  // The font object must still accept changes after the first text has gone over to another, and
  // the second text must not take on the 30 points of that new font.
  CHECK(given.Font().as<IFont>()->put_Italic(true) == S_OK);
  CHECK(second.GetFont()->GetKey().size == before.size);
}

TEST_CASE("Half a point of a font's size stays while it gets bold, and goes when somebody asks for that") {
  DesignedObjects s;
  RDTextObject& text = s.addText("Title");
  // 210 twips are ten and a half points.
  text.SetFirstFontColour(
      RDFontColour(s.definition().GetFontManager()->GetFont({.face = "Arial", .size = 210}), {}));
  const DReportObject object = held<DReportObject>(text);
  FONTDESC font = describe(*object.getFont().as<IFont>());
  font.weight = kBoldFontWeight;
  object.setFont(OleCreateFontIndirect(font).as<IFontDisp>());
  // Just the weight differed from what the host had read, so the size keeps its half point.
  CHECK(text.GetFont()->GetSize() == 210);
  // 100000 are 10 points or 200 twips. This time the size itself is new compared with what the
  // font reports, so it is taken over.
  font.size.value = 100000;
  object.setFont(OleCreateFontIndirect(font).as<IFontDisp>());
  CHECK(text.GetFont()->GetSize() == 200);
}

// ---- The Format Editor

namespace {

// The page scripts run in the order given, inside the editor's own script, and the button is
// pressed after the last of them. OK is pressed unless the caller names another button.
void queueEditor(const std::vector<DialogScript>& pages, uint16_t button = IDOK) {
  DialogScript editor(textId::formatEditor);
  for (const DialogScript& page : pages)
    editor.step("page " + std::to_string(page.templateId()), onPage(page));
  editor.press(button).queue();
}

}  // namespace

TEST_CASE("All selected fields take what the user changes, and keep the rest") {
  using enum textFontPage::Id;
  DesignedObjects s;
  RDFieldObject& one = s.addField("Orders.Shipped");
  RDFieldObject& other = s.addField("Orders.Shipped");
  RDTextObject& text = s.addText("Shipped");
  must(other.SetTextColour(Color(0xFF)));
  // The same changes serve two runs, one that is cancelled and one that is confirmed, so that the
  // button alone makes the difference.
  const std::vector<DialogScript> changes = {
      DialogScript(booleanPage::kTemplate).select(booleanPage::kOutputType, "Yes or No"),
      DialogScript(kTemplate).check(kUnderline)};
  const auto isUnderlined = [](const RDReportObject& object) {
    return object.GetFont()->GetKey().underline;
  };

  // Pages that were filled in must have no effect once the editor is cancelled, neither on the
  // fields nor on the document's modified flag.
  queueEditor(changes, IDCANCEL);
  s.format({&one, &other});
  CHECK_FALSE(isUnderlined(one));
  CHECK_FALSE(s.document().IsModified());

  queueEditor(changes);
  s.format({&one, &other});
  for (const RDFieldObject* field : {&one, &other}) {
    CHECK(isUnderlined(*field));
    CHECK(field->GetFieldFormat()->boolean->outputType == vrYesOrNo);
  }
  // The user touched the underline and the output type but not the colour, so the second field
  // keeps its own instead of getting that of the first.
  CHECK(other.GetFontColour()->GetColour() == Color(0xFF));
  CHECK(s.document().IsModified());

  queueEditor({DialogScript(commonPage::kTemplate).check(commonPage::kSuppressDuplicates),
               DialogScript(kTemplate).check(kUnderline).setText(kCharacterSpacing, "3")});
  // A field keeps these settings in its field format and a text keeps them in the object itself.
  // One choice has to reach both places.
  s.format({&one, &text});
  CHECK(isUnderlined(text));
  CHECK(text.GetSuppressIfDuplicated());
  CHECK(one.GetFieldFormat()->common->suppressIfDuplicated);
  CHECK(one.GetFieldFormat()->string->characterSpacing == text.GetCharacterSpacing());
  // The comparison above would also hold if both spacings were still 0, so it takes this check to
  // show that the 3 has arrived.
  CHECK(text.GetCharacterSpacing() > 0);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Fields and texts that are selected with a line take what lines lack, the first one too") {
  using enum commonPage::Id;
  DesignedObjects s;
  RDFieldObject &one = s.addField("Customers.Name"), &other = s.addField("Customers.Name");
  RDTextObject& text = s.addText("Text");
  queueEditor({DialogScript(kTemplate).check(kSuppressDuplicates).check(kCanGrow).setText(kMostLines, "3")});
  // The line has none of these settings. It stands second, so the test shows that it neither keeps
  // them from the field before it nor stops them from reaching the objects behind it.
  s.format({&one, &s.addLine(), &other, &text});
  CHECK(DialogScript::failures() == "");
  for (const RDFieldObject* field : {&one, &other}) {
    CHECK(field->GetFieldFormat()->common->suppressIfDuplicated);
    CHECK(field->GetFieldFormat()->string->maxNumberOfLines == 3);
  }
  CHECK(text.GetSuppressIfDuplicated());
  CHECK(text.GetMaxNumberOfLines() == 3);
}

TEST_CASE("All selected objects take what the first one has, if the user chooses it") {
  using enum commonPage::Id;
  DesignedObjects s;
  RDFieldObject &one = s.addField("Orders.Shipped"), &other = s.addField("Orders.Shipped");
  must(other.SetTextColour(Color(0xFF)));
  RDReportObjectFormat hidden;
  hidden.edit().horAlignment = vrRightAlign;
  hidden.edit().shown = false;
  must(other.SetObjectFormat(hidden));
  // The first field has the default alignment and black already. A comparison of its format before
  // and after would find no change, yet the second field must still get what was chosen.
  queueEditor({DialogScript(kTemplate).select(kAlignment, "Default"),
               DialogScript(textFontPage::kTemplate).select(textFontPage::kColour, "Black")});
  s.format({&one, &other});
  CHECK((*other.GetObjectFormat())->horAlignment == vrDefaultAlign);
  // Nobody touched the visibility, so the second field stays hidden although the first one is
  // shown.
  CHECK_FALSE((*other.GetObjectFormat())->shown);
  CHECK(other.GetFontColour()->GetColour() == Color{});

  RDFieldObject &name = s.addField("Customers.Name"), &markup = s.addField("Customers.Name");
  RDFieldFormat format = *markup.GetFieldFormat();
  format.string.edit().textFormat = vrHTMLText;
  must(markup.SetFieldFormat(format));
  // The first field holds plain text already. Choosing "None" must all the same turn the second
  // one from HTML into plain text.
  queueEditor(
      {DialogScript(paragraphFormatPage::kTemplate).select(paragraphFormatPage::kInterpretation, "None")});
  s.format({&name, &markup});
  CHECK(markup.GetFieldFormat()->string->textFormat == vrStandardText);

  RDTextObject &text = s.addText("One"), &otherText = s.addText("Other");
  text.SetSuppressIfDuplicated(true);
  // Clearing the box and checking it again ends where the first text started. It is still a choice
  // by the user, and so it goes to the other text and to the field.
  queueEditor({DialogScript(kTemplate).check(kSuppressDuplicates, false).check(kSuppressDuplicates)});
  s.format({&text, &otherText, &one});
  CHECK(otherText.GetSuppressIfDuplicated());
  CHECK(one.GetFieldFormat()->common->suppressIfDuplicated);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A selected text that could grow stops growing when it is turned with the others") {
  DesignedObjects s;
  RDTextObject &one = s.addText("One"), &other = s.addText("Other");
  // The first text cannot grow anyway, so turning it shows no change in that setting. The second
  // one could grow and has to lose this as a consequence of the rotation, though nobody asked for
  // it on the page.
  one.SetCanGrow(false);
  other.SetCanGrow(true);
  queueEditor({DialogScript(commonPage::kTemplate).select(commonPage::kRotation, "90")});
  s.format({&one, &other});
  CHECK(DialogScript::failures() == "");
  CHECK((*other.GetObjectFormat())->rotation == 90);
  CHECK_FALSE((*other.GetObjectFormat())->canGrow);
}

TEST_CASE("Line spacing and the font's style reach all selected objects, also where the first one had them") {
  constexpr int32_t kSingle = ParagraphFormat::kSingleSpacing;
  DesignedObjects s;
  RDTextObject &one = s.addText("One"), &other = s.addText("Other");
  RDFieldObject& field = s.addField("Orders.Shipped");
  // The text and the field get double spacing while the first text keeps single spacing, so the
  // "1" typed below is news to the later objects alone.
  other.SetLineSpacing(2 * kSingle, vrMultipleSpacing);
  RDFieldFormat format = *field.GetFieldFormat();
  format.string.edit().lineSpacing = 2 * kSingle;
  must(field.SetFieldFormat(format));
  // The first text is bold and the others are italic. "Regular" therefore has to clear italic too,
  // which the first text did not have.
  must(SetObjectFont(one, {.mask = CFM_BOLD, .weight = 700}, {}));
  for (RDReportObject* object : std::initializer_list<RDReportObject*>{&other, &field})
    must(SetObjectFont(*object, {.mask = CFM_ITALIC, .effects = CFE_ITALIC}, {}));

  queueEditor({DialogScript(paragraphFormatPage::kTemplate).setText(paragraphFormatPage::kSpacing, "1"),
               DialogScript(textFontPage::kTemplate).select(textFontPage::kStyle, "Regular")});
  s.format({&one, &other, &field});
  CHECK(DialogScript::failures() == "");
  CHECK(other.GetParagraphs()[0]->GetFormat().lineSpacing == kSingle);
  CHECK(field.GetFieldFormat()->string->lineSpacing == kSingle);
  // Applying "not bold, not italic" to a font must give the same font key again, which holds just
  // when the font is neither already.
  for (const RDReportObject* object : std::initializer_list<RDReportObject*>{&one, &other, &field})
    CHECK(object->GetFont()->GetKey().changedBy(
              {.mask = CFM_BOLD | CFM_ITALIC, .weight = kNormalFontWeight}) == object->GetFont()->GetKey());
}

TEST_CASE("Undo stays when the user chooses what all selected objects have already") {
  DesignedObjects s;
  RDFieldObject &one = s.addField("Orders.Shipped"), &other = s.addField("Orders.Shipped");
  RDTextObject& text = s.addText("Text");
  // This leaves a step to undo, so the test can tell whether the editor replaces its name. It also
  // makes the objects differ in something that the user does not touch.
  held<DReportObject>(other).setAlignment(vrRightAlign);
  const std::string undone = s.undoName();
  CHECK(undone != "");
  // Once a field comes first in the selection and once a text, with the same field behind it.
  // Black and a spacing of 0 are what all of them have already.
  for (RDReportObject* first : std::initializer_list<RDReportObject*>{&one, &text}) {
    queueEditor({DialogScript(textFontPage::kTemplate)
                     .select(textFontPage::kColour, "Black")
                     .setText(textFontPage::kCharacterSpacing, "0")});
    s.format({first, &other});
    CHECK(s.undoName() == undone);
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("All selected dates follow the system, also where the first one did already") {
  DesignedObjects s;
  RDFieldObject &first = s.addField("Orders.Date"), &other = s.addField("Orders.Date");
  RDFieldFormat format = *other.GetFieldFormat();
  // The second field gets a date format of its own with "~" as separator, while the first one
  // follows the system. Choosing the system's type has to remove all of that from the second.
  format.common.edit().useSystemDefaults = false;
  format.date.edit().windowsDefaultType = vrNotUsingWindowsDefaults;
  format.date.edit().firstSeparator = "~";
  must(other.SetFieldFormat(format));
  // The Customize button opens a second sheet within the first. Its script is queued in a step of
  // the outer one, just before the button is pressed.
  const auto chooseType = [](CDialog&) {
    const DialogScript date = DialogScript(datePage::kTemplate).select(datePage::kDateType, "Windows Short");
    DialogScript(textId::customStyles).step("date", onPage(date)).press(IDOK).queue();
    return true;
  };
  queueEditor({DialogScript(dateTimeStylePage::kTemplate)
                   .step("the sheet", chooseType)
                   .press(dateTimeStylePage::kCustomize)});
  s.format({&first, &other});
  CHECK(DialogScript::failures() == "");
  // The whole date format is compared, so an old separator that was left behind would fail as
  // well.
  CHECK(*other.GetFieldFormat()->date == *first.GetFieldFormat()->date);
  CHECK(other.GetFieldFormat()->common->useSystemDefaults);
}

TEST_CASE("All selected numbers are shown as the user chooses") {
  using enum numberStylePage::Id;
  using Amount = RDNumericFieldFormatInstance;
  // As with the dates, the script for the inner sheet is queued from a step of the outer one. The
  // page script is captured by value, since it runs long after this call has returned.
  const auto customizes = [](DialogScript number) {
    return DialogScript(kTemplate)
        .step("the sheet",
              [=](CDialog&) {
                DialogScript(textId::customStyles).step("number", onPage(number)).press(IDOK).queue();
                return true;
              })
        .press(kCustomize);
  };
  // The second field starts with no decimals and without thousands separators. The ready-made
  // style gives it both; choosing "1.00" gives it two decimals and the rounding but no separators;
  // a text for zero leaves the decimals at 0.
  const struct {
    DialogScript change;
    std::function<bool(const Amount&)> expected;
  } cases[] = {
      // A ready-made style has two decimals, as the first field has already.
      {DialogScript(kTemplate).select(kStyles, 4),
       [](const Amount& v) {
         return v.decimalPlaces == 2 && v.thousandsSeparators;
       }},
      {customizes(DialogScript(numberPage::kTemplate).select(numberPage::kDecimalPlaces, "1.00")),
       [](const Amount& v) {
         return v.decimalPlaces == 2 && v.roundingType == vrRoundToHundredth && !v.thousandsSeparators;
       }},
      {customizes(DialogScript(numberPage::kTemplate).setText(numberPage::kZeroText, "nil")),
       [](const Amount& v) {
         return v.decimalPlaces == 0 && v.zeroValueString == "nil";
       }},
  };
  for (const auto& one : cases) {
    DesignedObjects s;
    RDFieldObject &first = s.addField("Orders.Discount"), &other = s.addField("Orders.Discount");
    for (RDFieldObject* field : {&first, &other}) {
      RDFieldFormat format = *field->GetFieldFormat();
      // The second field follows the system's defaults and the first does not. The fields also
      // differ in decimals, 2 against 0, so values copied from the first field without being
      // chosen would show.
      format.common.edit().useSystemDefaults = field == &other;
      format.number.edit().thousandsSeparators = false;
      format.number.edit().SetDecimalPlaces(field == &first ? 2 : 0);
      if (field == &other)
        format.number.SetFormula(NumericAttribute::UseLeadingZero, s.conditional(kFlagAttribute, "False"));
      must(field->SetFieldFormat(format));
    }
    queueEditor({one.change});
    s.format({&first, &other});
    CHECK(DialogScript::failures() == "");
    CHECK(one.expected(*other.GetFieldFormat()->number));
    CHECK(!other.GetFieldFormat()->common->useSystemDefaults);  // It would lose them again.
    CHECK(other.GetFieldFormat()->number.HasFormulas());        // Nobody was asked about them.
  }
}

TEST_CASE("Sections grow with the lines and boxes that get wider") {
  DesignedObjects s;
  RDLineObject& line = s.addLine();
  RDBoxObject& box = s.addBox();
  SetSectionHeight(s.definition(), s.details(), 0);  // as low as its objects let it be
  // The height is measured at its lowest, so wider lines cannot hide in spare room at the bottom
  // of the section.
  const int32_t before = s.details().GetHeight();
  queueEditor({DialogScript(drawingPage::kTemplate).press(drawingPage::kWidest)});
  s.format({&line, &box});
  CHECK(DialogScript::failures() == "");
  for (const RDDrawingObject* drawing : std::initializer_list<const RDDrawingObject*>{&line, &box}) {
    CHECK(GetDrawingFormat(*drawing).lineWidth == 70);
    // The lower edge must still fit into the section with the wider line, which can take a higher
    // section than before.
    CHECK(drawing->GetFullRect().bottom <= s.details().GetHeight());
  }
  CHECK(s.details().GetHeight() >= before);
}

TEST_CASE("All selected lines and boxes take the line of the first one, if the user chooses it") {
  using enum drawingPage::Id;
  const DrawingFormat wide{.lineWidth = 40, .lineColour = Color(0xFF)};
  // Each case chooses one property and expects the box to keep the other: the hairline leaves the
  // colour, and black leaves the width of 40. The dashed style keeps the colour but gives up the
  // width.
  const struct {
    DialogScript choice;
    DrawingFormat expected;
  } cases[] = {
      {DialogScript(kTemplate).press(kHairline), {.lineColour = Color(0xFF)}},
      {DialogScript(kTemplate).select(kLineColour, "Black"), {.lineWidth = 40}},
      {DialogScript(kTemplate).select(kStyle, "Dashed"),  // Broken lines are thin.
       {.lineStyle = vrLSDashLine, .lineColour = Color(0xFF)}},
  };
  for (const auto& [choice, expected] : cases) {
    DesignedObjects s;
    RDBoxObject& box = s.addBox();
    must(ApplyDrawingChanges(box, GetDrawingFormat(box), wide));
    queueEditor({choice});
    // The box was added first, but the line leads the selection. The line has the standard look,
    // so a hairline and black are what it shows already.
    s.format({&s.addLine(), &box});
    CHECK(DialogScript::failures() == "");
    CHECK(GetDrawingFormat(box) == expected);
  }
}

TEST_CASE("A broken line stays thin when it is selected with one that gets wider") {
  DesignedObjects s;
  RDBoxObject& box = s.addBox();
  const DrawingFormat dashed{.lineStyle = vrLSDashLine};
  must(ApplyDrawingChanges(box, GetDrawingFormat(box), dashed));
  queueEditor({DialogScript(drawingPage::kTemplate).press(drawingPage::kWidest)});
  s.format({&s.addLine(), &box});
  CHECK(DialogScript::failures() == "");
  // The whole format is compared: the box must become neither wider nor solid, although the line
  // in front of it can take the greater width.
  CHECK(GetDrawingFormat(box) == dashed);
}

// A client that shows an object's properties, and reads each one anew that is said to have changed.
class PropertyWindow : public Parts<CCmdTarget, IPropertyNotifySink> {
 public:
  // The ids go into a set, since a property may be announced more than once and the tests ask just
  // whether it was announced at all.
  HRESULT OnChanged(int32_t id) override {
    changed_.insert(id);
    return S_OK;
  }
  // S_OK lets the change go ahead; S_FALSE would forbid it.
  HRESULT OnRequestEdit(int32_t) override { return S_OK; }
  // Notifications carry dispatch ids, so the object itself is asked for the id behind the name. A
  // name that it does not know ends the test at once instead of passing for a property that was
  // not announced.
  bool hasHeardOf(IDispatch& object, std::string_view property) const {
    const std::u16string name = toUtf16(property);
    const char16_t* const names = name.c_str();
    int32_t id = 0;
    REQUIRE(object.GetIDsOfNames({}, &names, 1, 0, &id) == S_OK);
    return changed_.contains(id);
  }

 private:
  std::set<int32_t> changed_;
};

TEST_CASE("Clients hear which properties the Format Editor has changed") {
  DesignedObjects s;
  // The script changes nothing but the line width, yet clients must also hear of properties such
  // as Suppress or Bottom, so the news covers more than the one value that was chosen.
  const struct {
    RDReportObject& object;
    std::vector<const char*> properties;
  } kCases[] = {
      {s.addLine(), {"LineThickness", "Suppress", "Bottom"}},
      {s.addBox(), {"LineThickness", "FillColor", "Suppress"}},
  };
  for (const auto& [object, properties] : kCases) {
    IDispatch* const client = object.GetIDispatch(false);
    // The raw pointer is kept for hasHeardOf, which the sink interface does not offer. It may be
    // used as long as sink holds the object, that is, within this pass of the loop.
    auto* const window = new PropertyWindow;
    const ComPtr<IPropertyNotifySink> sink(window);
    uint32_t cookie = 0;
    // The window must be connected before the editor runs, because changes made earlier are not
    // told to it afterwards.
    REQUIRE(advise(client, IPropertyNotifySink::iid, sink.get(), &cookie) == S_OK);
    queueEditor({DialogScript(drawingPage::kTemplate).press(drawingPage::kWidest)});
    s.format({&object});
    for (const char* property : properties) {
      CAPTURE(property);
      CHECK(window->hasHeardOf(*client, property));
    }
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Fields tell what can be done with them, and open their dialogs") {
  DesignedObjects s;
  // Adds a field of the given name and writes one mark for each answer: s for summaries, t for
  // subtotals, h for highlighting, S for being a summary itself, and a dash for no. A number gives
  // "sth-", while a customer's name can be summarized and nothing else.
  const auto can = [&](const char* name) {
    const auto field = held<client::DFieldObject>(s.addField(name));
    return std::string{field.canBeSummarized() ? 's' : '-', field.canBeSubtotalled() ? 't' : '-',
                       field.canHighlight() ? 'h' : '-', field.isSummaryField() ? 'S' : '-'};
  };
  CHECK(can("Orders.Amount") == "sth-");
  CHECK(can("Customers.Name") == "s---");
  RDFieldObject& amount = s.addField("Orders.Amount");
  const auto field = held<client::DFieldObject>(amount);
  CHECK(field.getFieldFormattedName() == "Amount");
  // A column is not a summary, so there is nothing to edit and the call has to fail.
  CHECK(failureOf([&] { field.editSummaryField(); }) != "");
  DialogScript(highlightingExpert::kTemplate).press(IDCANCEL).queue();
  field.changeHighlight();
  CHECK(DialogScript::failures() == "");
  // Adding the fields left no step in the undo history, so an empty name shows that the cancelled
  // dialog left none either.
  CHECK(s.undoName() == "");
}

TEST_CASE("A cross-tab that is confirmed as it was is nothing to undo") {
  DesignedObjects s;
  const auto crossTab = held<DReportObject>(addCrossTab(
      s.details(),
      {.rows = {"Customers.Country"}, .columns = {"Orders.Date"}, .summaries = {"Orders.Amount"}}));
  // Adding the cross-tab may have marked the document as modified. The flag is cleared so that the
  // last check speaks of the dialog alone.
  s.document().SetModified(false);
  DialogScript(crossTabSheet::kTemplate).press(IDOK).queue();
  crossTab.formatCrossTab(0);
  CHECK(DialogScript::failures() == "");
  CHECK(s.undoName() == "");
  CHECK_FALSE(s.document().IsModified());
}

TEST_CASE("With the current field value as hyperlink, each of several fields leads to its own") {
  DesignedObjects s;
  const std::vector<RDFieldObject*> fields{&s.addField("Customers.Name"), &s.addField("Customers.Country"),
                                           &s.addField("Orders.Amount")};
  queueEditor({DialogScript(hyperlinkPage::kTemplate).press(hyperlinkPage::kFieldValue)});
  // The range of field pointers is converted into the vector of base pointers that format takes.
  s.format({fields.begin(), fields.end()});
  CHECK(DialogScript::failures() == "");
  std::string links;
  for (const RDFieldObject* field : fields) {
    // The link is a formula on the object's format. It must name the field that the object shows,
    // and not the first field of the selection for all of them.
    const auto* formula = field->GetObjectFormat()->GetFormula(ObjectAttribute::Hyperlink);
    links += (formula ? formula->GetFormulaText() : "none") + " ";
  }
  CHECK(links == "{Customers.Name} {Customers.Country} none ");  // A number is no address.
}

TEST_CASE("The cells of a cross-tab take conditions, which are stored with them") {
  using enum highlightingExpert::Id;
  DesignedObjects s;
  RDCrossTabObject& grid = addCrossTab(
      s.details(),
      {.rows = {"Customers.Country"}, .columns = {"Orders.Date"}, .summaries = {"Orders.Amount"}});
  // The cell is looked up in the grid at each use, so the checks read what the grid holds now and
  // not a reference from before the edit.
  const auto cell = [&]() -> RDFieldObject& {
    return dynamic_cast<RDFieldObject&>(*grid.GetDefinition().GetCellAt(0)->GetObjectAt(0));
  };
  DialogScript(kTemplate)
      .select(kComparison, "greater than")
      .setText(kFirstEdit, "1000")
      .select(kBackColour, "Yellow")
      .press(kOK)
      .queue();
  held<client::DFieldObject>(cell()).changeHighlight();
  CHECK(DialogScript::failures() == "");
  CHECK(s.undoName() != "");
  CHECK(cell().GetHighlightingConditions().size() == 1);
  CHECK(s.reread()->save() == s.save());  // It does not grow each time that it is opened.
  queueEditor({DialogScript(commonPage::kTemplate)
                   .step("formula", writesFormula(commonPage::kSuppressFormula, "CurrentFieldValue > 5"))});
  // The editor opens here through the object's own formatObject and not through the report's call
  // for a selection, so the checks of DesignedObjects::format do not run and the undo name is
  // compared directly.
  held<DReportObject>(cell()).formatObject(0);
  CHECK(DialogScript::failures() == "");
  CHECK(s.undoName() == "Change Format");
}

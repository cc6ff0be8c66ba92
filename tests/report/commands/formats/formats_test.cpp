// What changes with the look of an object; random edits test that undo takes it back.
#include "report/commands/formats/font_commands.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/formats/several_objects.h"
#include "report/commands/formats/stacking_order.h"
#include "report/commands/objects/commands_report.h"
#include "report/fields/formula_field.h"
#include "report/objects/object_format.h"
#include "text_ids.h"

namespace vr {

// Submits commands that change fonts, formats, borders, highlighting, stacking and picture size,
// and checks the objects, the codes sent and the names in the history. Several commands change
// more than they were asked to: a larger font or picture also needs a higher section, and a border
// moves its object. The codes show these side effects in the order in which they happen. A command
// that is refused sends nothing and leaves no step in the history.
TEST_CASE("commands on looks have names for Undo, and tell what they change") {
  CommandsReport report;
  report.details().SetHeight(2000);
  RDFieldObject &back = report.addField(report.field("Orders.Id")),
                &object = report.addField(report.field("Orders.Amount"));
  // A third field lies in front, so object stands in the middle and can go both backward and
  // forward.
  report.addField(report.field("Orders.Date"));
  object.SetRect({100, 0, 1600, 220});
  RDReportObjectFormat right = *object.GetObjectFormat();
  right.edit().horAlignment = vrRightAlign;
  BorderValues lines;
  lines.SetLineStyles(vrLSSingleLine);

  // Undoes the command after judging it, so the history holds just one name each time. The changes
  // are cleared before the undo, whose codes are compared on their own.
  const auto check = [&](ErrorCode result, const std::string& name, const Codes& done, const Codes& undone) {
    CAPTURE(name);
    CHECK(result == 0);
    CHECK(report.undoNames() == Names{name});
    CHECK(report.changes == done);
    report.changes.clear();
    must(report.document().Undo());
    CHECK(report.changes == undone);
  };
  const Codes inserted{ChangeObjectInserted}, moved{ChangeObjectMoved}, format{ChangeObjectFormat};
  check(report.submit<ChangeObjectFormatCommand>(object, right), "Change Format", format, format);
  // Undo takes the steps back from the last to the first, so the two codes come in the opposite
  // order.
  check(report.submit<ChangeAdornmentCommand>(object, lines), "Change Object Adornment",
        {ChangeObjectProperties, ChangeObjectMoved}, {ChangeObjectMoved, ChangeObjectProperties});
  check(report.submit<HighlightingCommand>(object, std::vector{HighlightRule{.value1 = "100"}}),
        "Highlighting", moved, moved);
  check(report.submit<StackingOrderCommand>(object, textId::sendBackward), "Send Backward", inserted,
        inserted);
  check(report.submit<StackingOrderCommand>(object, textId::bringForward), "Bring Forward", inserted,
        inserted);
  check(report.submit<StackingOrderCommand>(back, textId::bringToFront), "Bring To Front", inserted,
        inserted);
}

TEST_CASE("an object grows with its font, but not with its colour") {
  CommandsReport report;
  RDFieldObject& field = report.addField(report.field("Orders.Amount"));
  // An empty FontCharFormat asks for no change of the font itself. With the colour alone, the
  // object keeps its size and no code for moving or for the section is sent.
  must(report.submit<ChangeFontCommand>(field, FontCharFormat{}, Color{0x0000FF}));
  CHECK(report.changes == Codes{ChangeObjectFont});
  CHECK(field.GetFontColour()->GetColour() == Color{0x0000FF});

  const Size before = field.GetSize();
  // Sizes count twenty to the point, so 600 is 30 points. The field grows in both directions and
  // the section has to make room first.
  must(report.submit<ChangeFontCommand>(field, FontCharFormat{.mask = CFM_SIZE, .size = 600}));
  CHECK(report.changes == Codes{ChangeSectionHeight, ChangeObjectMoved, ChangeObjectFont});
  CHECK(field.GetFont()->GetKey().size == 600);
  CHECK((field.GetWidth() > before.cx && field.GetHeight() > before.cy));
  CHECK(report.undoNames() == Names{"Change Font", "Change Font"});
}

TEST_CASE("each run and each paragraph of a text gets back what it had") {
  CommandsReport report;
  RDTextObject& text = report.add(RDTextObject::CreateWithText(&report.details(), "one", report.font()));
  // The second paragraph has an alignment and a colour of its own, so that restoring one value for
  // the whole text would show.
  text.AddParagraph(std::make_unique<RDParagraph>(nullptr, ParagraphFormat{.alignment = vrRightAlign}))
      .AddElement(makeRef<RDTextElement>("two", report.font(), Color{0xFF}));

  must(report.submit<ChangeTextFormatCommand>(text, vrHorCenterAlign));
  CHECK(report.changes == Codes{ChangeTextAlignment});
  must(report.submit<ChangeTextFontCommand>(text, FontCharFormat{}, Color{0xFF00}));
  CHECK(text.GetParagraphs()[1]->GetFormat().alignment == vrHorCenterAlign);
  CHECK(text.GetParagraphs()[1]->GetElement(0).GetFontColour().GetColour() == Color{0xFF00});
  // The first undo takes back the colour and the second the alignment.
  must(report.document().Undo());
  must(report.document().Undo());
  CHECK(text.GetParagraphs()[0]->GetFormat().alignment == vrDefaultAlign);
  CHECK(text.GetParagraphs()[1]->GetFormat().alignment == vrRightAlign);
  CHECK(text.GetParagraphs()[1]->GetElement(0).GetFontColour().GetColour() == Color{0xFF});
}

TEST_CASE("a new border pushes its object into the section") {
  CommandsReport report;
  RDFieldObject& field = report.addField(report.field("Orders.Amount"));
  field.SetRect({0, 0, 500, 200});
  BorderValues border;
  border.SetLineStyles(vrLSSingleLine);
  must(report.submit<ChangeAdornmentCommand>(field, border));
  // The border lies around the content, so with the content at 0, 0 it would stick out of the
  // section. The object is moved until the full rectangle begins at the origin; undo returns the
  // content to its old place.
  CHECK(field.GetFullRect().topLeft() == Point{});
  must(report.document().Undo());
  CHECK(field.GetContentRect() == Rect{0, 0, 500, 200});
}

TEST_CASE("formulas of a format know the field's value after every change") {
  CommandsReport report;
  RDFieldObject& field = report.addField(report.field("Orders.Amount"));
  RDReportObjectFormat format = *field.GetObjectFormat();
  // CurrentFieldValue has a meaning only where the formula is told its field, so this formula
  // compiles as long as that link is kept.
  format.SetFormula(ObjectAttribute::Suppress,
                    &report.addFormula(std::string(kUnnamedFormula), "CurrentFieldValue > 10",
                                       {.kind = FLFormulaKind::Format,
                                        .formatAttribute = kFlagAttribute,
                                        .currentFieldValue = field.GetFieldDefinition()}));
  must(field.SetObjectFormat(format));
  // Fetches the formula from the object's present format, as a command may have put another in its
  // place. Compile gives zero for success, hence the negation.
  const auto compiles = [&] {
    return !field.GetObjectFormat()->GetFormula(ObjectAttribute::Suppress)->Compile();
  };
  format.edit().horAlignment = vrHorCenterAlign;
  must(report.submit<ChangeObjectFormatCommand>(field, format));
  CHECK(compiles());
  must(report.document().Undo());
  CHECK(compiles());
}

TEST_CASE("only numbers are highlighted") {
  CommandsReport report;
  const std::vector<HighlightRule> rules{{.value1 = "100", .border = 1}};
  const std::pair<const char*, bool> cases[] = {
      {"Orders.Amount", true}, {"Orders.Id", true}, {"Orders.Date", false}, {"Customers.Name", false}};
  for (const auto& [name, isNumber] : cases) {
    CAPTURE(name);
    RDFieldObject& object = report.addField(report.field(name));
    CHECK(!report.submit<HighlightingCommand>(object, rules) == isNumber);
    // As a size, true is 1 and false is 0: a number gets the one rule, a date or a text gets none.
    CHECK(object.GetHighlightingConditions().size() == size_t(isNumber));
  }
}

TEST_CASE("an object that lies in front cannot go further") {
  CommandsReport report;
  report.addField(report.field("Orders.Id"));
  RDFieldObject& back = report.addField(report.field("Orders.Amount"));
  RDFieldObject& front = report.addField(report.field("Orders.Date"));
  // The field added last lies in front, so there is no place further forward.
  CHECK(report.submit<StackingOrderCommand>(front, textId::bringForward) == error::notSupported);
  CHECK(report.changes.empty());
  // Index 0 is the furthest back. Id, Amount, Date become Date, Id, Amount, which puts Amount at
  // 2.
  must(report.submit<StackingOrderCommand>(front, textId::sendToBack));
  CHECK(report.details().IndexOfObject(&front) == 0);
  CHECK(report.details().IndexOfObject(&back) == 2);
  CHECK(report.undoNames() == Names{"Send To Back"});
}

TEST_CASE("a picture's section grows with it") {
  CommandsReport report;
  auto& photo =
      report.add(std::make_unique<RDBlobFieldObject>(&report.details(), &report.field("Orders.Photo")));
  photo.SetPictureData(makeBlock(writePng(Design::picture())));
  photo.ComputeCropScale({});
  const int32_t height = photo.GetHeight();
  // The scales are in thousandths, so 5000 makes the height five times what it was. The section
  // must then reach at least to the picture's lower edge.
  must(report.submit<ChangePictureFormatCommand>(photo, PictureScale{{}, 1000, 5000}));
  CHECK(photo.GetHeight() == 5 * height);
  CHECK(report.details().GetHeight() >= photo.GetFullRect().bottom);
  // A scale of 0 would leave no width, so it is refused.
  CHECK(report.submit<ChangePictureFormatCommand>(photo, PictureScale{{}, 0, 1000}) == error::notSupported);
}

TEST_CASE("a change of several objects is one step of the history") {
  CommandsReport report;
  RDFieldObject& field = report.addField(report.field("Orders.Amount"));
  auto& text = report.add(RDTextObject::CreateWithText(&report.details(), "Total", report.font()));
  RDReportObject* const both[] = {&field, &text};
  must(report.submit<ChangeFontCommand>(field, FontCharFormat{}, Color{0x0000FF}));
  must(report.submit<AlignObjectsCommand>(both, vrRightAlign));
  // Each object sends its own code, and one for the whole change follows.
  CHECK(report.changes == Codes{ChangeObjectFormat, ChangeTextAlignment, ChangeSeveralObjects});
  CHECK((*field.GetObjectFormat())->horAlignment == vrRightAlign);
  CHECK(text.GetHorAlignment() == vrRightAlign);
  // The newest step comes first. Aligning two objects has added one name, so a single undo takes
  // back both.
  CHECK(report.undoNames() == Names{"Change Format", "Change Font"});
  must(report.submit<ChangeObjectsFontStyleCommand>(both, vrCFSBold, true));
  must(report.submit<ChangeObjectsFontSizeCommand>(both, 7));
  must(report.submit<ChangeObjectsFontNameCommand>(both, "Courier New"));
  for (const RDReportObject* object : both) {
    const FontKey font = object->GetFont()->GetKey();
    // 7 points are kept as 140, at twenty to the point.
    CHECK((font.weight == kBoldFontWeight && font.size == 140 && font.face == "Courier New"));
  }
}

}  // namespace vr

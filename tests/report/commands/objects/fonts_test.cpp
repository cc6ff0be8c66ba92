// How large objects are in new fonts and borders.
#include "report/bands/layout_edits.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/formats/several_objects.h"
#include "report/commands/objects/commands_report.h"
#include "report/commands/objects/object_fonts.h"
#include "report/commands/text/text_groups.h"
#include "text_ids.h"

namespace vr {

namespace {

// Changes fonts and borders by single commands, commands for several objects, and direct edits,
// then measures the objects. Sizes of fonts and rectangles are in twips, 20 to a point. The tests
// check that objects grow as far as their text needs, without leaving the page, covering a
// neighbour or losing their guideline. Most set a rectangle first, change the font, and compare
// the new rectangle with a rule or with the old one.
const FontCharFormat& large() {
  static const FontCharFormat kLarge{.mask = CFM_SIZE, .size = 400};
  return kLarge;
}

// The height of one line, leading included. The tests multiply it by the number of lines to get
// the height that an object should have.
int32_t lineOf(const LogicalFont& font) {
  const FontMetrics& metrics = font.GetMetrics();
  return metrics.ascent + metrics.descent + metrics.externalLeading;
}

}  // namespace

TEST_CASE("an object in a larger font is as high as it needs, whoever sets that") {
  using Set = void (*)(CommandsReport&, RDReportObject&);
  // Four ways to the same 20 point font. Each must give the same height; only the width of a field
  // may differ, in the last one.
  const std::pair<const char*, Set> setters[] = {
      {"one",
       [](auto& report, auto& object) {
         must(report.template submit<ChangeFontCommand>(object, large()));
       }},
      {"several",
       [](auto& report, auto& object) {
         // The subreport in the selection must not make the command fail for the text beside it.
         RDReportObject* const objects[] = {&object, &report.addLinkedSubreport()};
         // This command takes points: 20 points are the 400 twips of large().
         must(report.template submit<ChangeObjectsFontSizeCommand>(objects, 20));
       }},
      {"style",
       [](auto&, auto& object) {
         must(SetObjectFont(object, large()));
       }},
      {"client",
       [](auto& report, auto& object) {
         FontKey key = object.GetFont()->GetKey();
         key.size = large().size;
         LogicalFont& font = *report.definition().GetFontManager()->GetFont(key);
         // The font is set inside the callback, so GrowWithFont can deal with the object both
         // before and after the change.
         must(GrowWithFont(object, font, [&] {
           return SetObjectProperty(report.definition(), object, RDFontColour(&font));
         }));
       }},
  };
  // The width and the lines describe the object before the change, as seen along its text. "Total"
  // has room enough in 2000 and keeps that width, but must grow from 500. A name with a height of
  // two lines keeps two, now of the larger font.
  const struct {
    const char* shown;
    uint16_t rotation;
    int32_t left, width, lines, newLines;
    bool isWider;
  } cases[] = {
      {"{Orders.Amount}", 0, 100, 1500, 1, 1, true},
      {"{Orders.Amount}", 90, 100, 1500, 1, 1, true},
      {"{Customers.Name}", 0, 100, 1500, 1, 1, false},  // A text that is cut off stays as wide as it is.
      {"{Customers.Name}", 0, 100, 1500, 2, 2, false},
      {"Total", 0, 100, 2000, 1, 1, false},
      {"Total", 0, 100, 500, 1, 1, true},
      {"Total", 90, 100, 500, 1, 1, true},
      {"Net\rTotal", 0, 100, 2000, 2, 2, false},
  };
  for (const auto& [setter, set] : setters)
    for (const auto& c : cases) {
      CAPTURE(std::string(setter));
      CAPTURE(std::string(c.shown));
      CAPTURE(c.rotation);
      CommandsReport report;
      const std::string_view shown = c.shown;
      // Braces mark a field: "{Orders.Amount}" has 15 characters, and the 13 after the first are
      // its name.
      RDReportObject& object =
          shown.starts_with('{')
              ? static_cast<RDReportObject&>(report.addField(report.field(shown.substr(1, shown.size() - 2))))
              : report.add(RDTextObject::CreateWithText(&report.details(), shown, report.font()));
      Design::editFormat(object, [&](auto& format) { format.edit().rotation = c.rotation; });
      Size size{c.width, c.lines * lineOf(*report.font())};
      // Text turned by 90 degrees runs along the height, so width and height change places here
      // and again after the font is set. The checks can then treat all cases alike.
      if (c.rotation) std::swap(size.cx, size.cy);
      object.SetRect(Rect{0, 0, size.cx, size.cy}.moved({c.left, 0}));
      set(report, object);
      CHECK(object.GetFont()->GetKey().size == large().size);
      Size after = object.GetSize();
      if (c.rotation) std::swap(after.cx, after.cy);
      // A client has chosen the width of a field.
      CHECK((after.cx > c.width) ==
            (c.isWider && !(setter == std::string("client") && object.IsFieldObject())));
      CHECK(after.cy == c.newLines * lineOf(*object.GetFont()));
      // The section must have grown along with an object that became too high for it.
      CHECK(report.details().GetHeight() >= object.GetFullRect().bottom);
    }
}

TEST_CASE("a font that comes and goes leaves the width as it was") {
  CommandsReport report;
  RDReportObject* const number = &report.addField(report.field("Orders.Amount"));
  const std::span objects(&number, 1);
  // Each width goes through ten commands, and none is undone: the old width has to come out of the
  // calculation itself. Were a single twip lost to rounding each time, the sum of it would show at
  // the end.
  for (const int32_t width : {1000, 1001, 1402, 1503}) {
    number->SetRect({0, 0, width, 300});
    for (int i = 0; i < 5; ++i)
      for (const bool on : {true, false})
        must(report.submit<ChangeObjectsFontStyleCommand>(objects, vrCFSBold, on));
    CHECK(number->GetWidth() == width);
  }
}

TEST_CASE("a number or a date that shows whole does so in any font") {
  constexpr int32_t kRounding = 20;  // so many twips may lack on pages
  CommandsReport report;
  for (const auto& [field, widest] :
       {std::pair{"Orders.Date", "12/28/2000"}, {"Orders.Amount", "$88,888.88"}})
    for (const char* face : {"DejaVu Serif", "Liberation Mono", "Liberation Sans Narrow"})
      for (const uint32_t weight : {400, 700}) {
        CAPTURE(face);
        RDReportObject& object = report.addField(report.field(field));
        // Exactly as wide as the widest value in the present font, so the field shows whole with
        // nothing to spare.
        object.SetRect({0, 0, object.GetFont()->GetAdvances().width(widest), 300});
        must(report.submit<ChangeFontCommand>(
            object, FontCharFormat{.mask = CFM_FACE | CFM_BOLD, .faceName = face, .weight = weight}));
        // Makes sure that the object really has the new face; otherwise the width below would be
        // compared in the old one.
        CHECK(object.GetFont()->GetKey().face == face);
        CHECK(object.GetWidth() + kRounding >= object.GetFont()->GetAdvances().width(widest));
      }
}

TEST_CASE("a heading stays on the page, and keeps the edge at which it is aligned") {
  // The heading grows away from the edge at which it is aligned: to the right, to the left, or to
  // both sides. In the last case it fills the page already, so neither edge can move.
  const struct {
    VRAlignment alignment;
    int32_t left, right;  // from the page's edges
    const char* edge;
  } cases[] = {{vrLeftAlign, 1000, 5000, "left"},
               {vrRightAlign, 5000, 1000, "right"},
               {vrHorCenterAlign, 4000, 4000, "centre"},
               {vrLeftAlign, 0, 0, "both"}};
  for (const auto& c : cases) {
    CAPTURE(std::string(c.edge));
    CommandsReport report;
    auto& heading = report.add(
        RDTextObject::CreateWithText(&report.details(), "All orders of the last three years", report.font()));
    heading.SetHorAlignment(c.alignment);
    const int32_t page = report.details().GetWidth();
    const Rect before{c.left, 0, page - c.right, 300};
    heading.SetRect(before);
    must(report.submit<ChangeFontCommand>(heading, FontCharFormat{.mask = CFM_SIZE, .size = 480}));
    const Rect after = heading.GetContentRect();
    CHECK((after.left >= 0 && after.right <= page));
    const std::string edge = c.edge;
    CHECK((after.left == before.left) == (edge == "left" || edge == "both"));
    CHECK((after.right == before.right) == (edge == "right" || edge == "both"));
    // Centred means that left and right add up to the page width. An odd width cannot be halved
    // exactly, hence the tolerance of 1.
    if (edge == "centre") CHECK(std::abs(after.left + after.right - page) <= 1);
    must(report.document().Undo());
    CHECK(heading.GetContentRect() == before);
  }
}

TEST_CASE("a heading does not cover what stands beside it") {
  CommandsReport report;
  const auto add = [&](const char* text, const Rect& rect) -> RDTextObject& {
    auto& added = report.add(RDTextObject::CreateWithText(&report.details(), text, report.font()));
    added.SetRect(rect);
    return added;
  };
  // Between the heading and its neighbour lie 100 twips, from 800 to 900. The heading may widen
  // into that gap and no further, while its height has to exceed the old 240.
  RDTextObject& heading = add("Orders", {100, 0, 800, 240});
  const RDTextObject& next = add("Date", {900, 0, 1600, 240});
  must(report.submit<ChangeFontCommand>(heading, large()));
  CHECK(heading.GetContentRect().right <= next.GetContentRect().left);
  CHECK(heading.GetHeight() > 240);
}

TEST_CASE("what gets other letters stays on its guideline, beside the others there") {
  using Set = void (*)(CommandsReport&, RDReportObject&, const FontCharFormat&);
  constexpr std::pair<const char*, Set> kSetters[] = {
      {"command",
       [](auto& report, auto& object, auto& changes) {
         must(report.template submit<ChangeFontCommand>(object, changes));
       }},
      {"client",
       [](auto& report, auto& object, auto& changes) {
         FontKey key = object.GetFont()->GetKey();
         key.size = changes.size;
         LogicalFont& font = *report.definition().GetFontManager()->GetFont(key);
         must(GrowWithFont(object, font, [&] {
           return SetObjectProperty(report.definition(), object, RDFontColour(&font));
         }));
       }},
      {"in the text",
       [](auto& report, auto& object, auto& changes) {
         auto* text = dynamic_cast<RDTextObject*>(&object);
         // A field has no text to edit, so nothing changes for it here and the checks below look
         // at the layout as it was attached.
         if (!text) return;
         // The editor needs the engine's document, and the command changes what is selected; hence
         // this order.
         must(text->EnsureEngineDocument());
         editorOf(*text).SelectAll();
         must(report.template submit<TextChangeGroupCommand>(*text, TextLook{.font = changes},
                                                             textId::changeFont));
       }},
  };
  for (const auto& [setter, set] : kSetters)
    for (const char* changedOne : {"Total", "Orders.Amount", "Customers.Name"})
      for (const uint32_t size : {120u, 800u}) {
        // Both a smaller font, 6 points, and a larger one, 40 points, since the objects may have
        // to move up or down.
        CAPTURE(std::string(setter));
        CAPTURE(std::string(changedOne));
        CAPTURE(size);
        // Either the text changes beside a field of amounts, or the named field changes beside the
        // text.
        const bool changesText = changedOne == std::string("Total");
        CommandsReport report;
        auto& text = report.add(RDTextObject::CreateWithText(&report.details(), "Total", report.font()));
        text.SetRect({1700, 0, 3000, 220});
        RDFieldObject& field = report.addField(report.field(changesText ? "Orders.Amount" : changedOne));
        field.SetRect({0, 0, 1500, 220});
        // Puts the text and the field on guidelines first; the rule checked below is about objects
        // that hang there together.
        report.details().AttachObjectsToGuidelines({.fill = true, .refit = true});
        report.details().GetDesignOptions().edit().freeFormPlacement = false;
        RDReportObject& changed = changesText ? static_cast<RDReportObject&>(text) : field;
        set(report, changed, {.mask = CFM_SIZE, .size = size});
        // The higher of the two begins at the top of the section, and both baselines agree. If one
        // has its baseline 600 below its top and the other 150, they must stand at 0 and 450.
        CHECK(std::min(text.GetPosition().y, field.GetPosition().y) == 0);
        CHECK(text.GetPosition().y + text.GetBaselineOrHeight() ==
              field.GetPosition().y + field.GetBaselineOrHeight());
      }
}

TEST_CASE("names and styles of fonts") {
  CommandsReport report;
  RDFieldObject& object = report.addField(report.field("Orders.Amount"));
  RDReportObject* const objects[] = {&object};
  const auto key = [&] {
    return object.GetFont()->GetKey();
  };
  must(report.submit<ChangeObjectsFontStyleCommand>(objects, vrCFSBold, true));
  must(report.submit<ChangeObjectsFontStyleCommand>(objects, vrCFSItalic, true));
  must(report.submit<ChangeObjectsFontStyleCommand>(objects, vrCFSUnderline, true));
  must(report.submit<ChangeObjectsFontNameCommand>(objects, "Courier New"));
  // The four changes add up: each sets its own property and leaves those set before it.
  CHECK((key().weight == kBoldFontWeight && key().italic && key().underline && key().face == "Courier New"));
  must(report.submit<ChangeObjectsFontStyleCommand>(objects, vrCFSBold, false));
  CHECK(key().weight == kNormalFontWeight);
  // A style number that the command does not know is refused; guarded() hands over the error as a
  // code.
  CHECK(guarded([&] {
          return report.submit<ChangeObjectsFontStyleCommand>(objects, VRChangeFontStyle(3), true);
        }) == error::notSupported);
  // The empty font changes leave only the colour to set.
  must(SetObjectFont(object, {}, Color{0x0000FF}));
  CHECK(object.GetFontColour()->GetColour() == Color{0x0000FF});
}

TEST_CASE("an object keeps its size in the font that it has") {
  CommandsReport report;
  RDFieldObject& number = report.addField(report.field("Orders.Amount"));
  RDReportObject* const objects[] = {&number};
  must(report.submit<ChangeObjectsFontStyleCommand>(objects, vrCFSBold, true));
  // A size that the font would not call for. Setting bold or the face again changes nothing, so
  // the object must not be fitted anew.
  number.SetSize({900, 700});
  must(report.submit<ChangeObjectsFontStyleCommand>(objects, vrCFSBold, true));
  must(report.submit<ChangeObjectsFontNameCommand>(objects, number.GetFont()->GetKey().face));
  CHECK(number.GetSize() == Size{900, 700});
}

TEST_CASE("a border finds room within its section") {
  CommandsReport report;
  RDFieldObject& object = report.addField(report.field("Orders.Amount"));
  object.SetRect({0, 0, 500, 200});
  RDAdornmentType border = *object.GetAdornment();
  border.edit().SetLineStyles(vrLSSingleLine);
  must(SetObjectBorder(object, border));
  // The full rectangle includes the border. The object stood at the section's corner, so it has to
  // move inwards, by as much as the border needs, and keeps its own size.
  CHECK(object.GetFullRect().topLeft() == Point{});
  CHECK(object.GetSize() == Size{500, 200});
}

}  // namespace vr

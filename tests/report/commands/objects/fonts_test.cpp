// Changes of fonts and borders past the history.
#include "report/commands/objects/commands_report.h"
#include "report/commands/objects/object_fonts.h"

namespace vr {

TEST_CASE("an object in another font shows as much as before") {
  CommandsReport report;
  RDFieldObject& number = report.addField(report.field("Orders.Amount"));
  RDFieldObject& name = report.addField(report.field("Customers.Name"));
  RDTextObject& text = report.add(RDTextObject::CreateWithText(&report.details(), "Total", report.font()));
  const FontMetrics before = report.font()->GetMetrics();
  text.SetRect({100, 0, 1600, 3 * (before.ascent + before.descent + before.externalLeading)});
  RDReportObject* const objects[] = {&number, &name, &text, &report.addLinkedSubreport()};
  const Size oldName = name.GetSize();

  must(SetObjectsFontSize(objects, 20));
  const FontMetrics now = number.GetFont()->GetMetrics();
  CHECK(number.GetFont()->GetKey().size == 400);
  CHECK(text.GetFontAt(0)->GetKey().size == 400);
  const int32_t wide = 1500 * now.aveCharWidth / before.aveCharWidth;
  const int32_t line = now.ascent + now.descent + now.externalLeading;
  CHECK(number.GetSize() == Size{wide, line});
  CHECK(text.GetSize() == Size{wide, 3 * line});
  CHECK(name.GetSize() == oldName);  // A text that is cut off stays as wide as it is.
  CHECK(report.details().GetHeight() >= text.GetFullRect().bottom);
  CHECK(report.undoNames().empty());
}

TEST_CASE("names and styles of fonts") {
  CommandsReport report;
  RDFieldObject& object = report.addField(report.field("Orders.Amount"));
  RDReportObject* const objects[] = {&object};
  const auto key = [&] {
    return object.GetFont()->GetKey();
  };
  must(SetObjectsFontStyle(objects, vrCFSBold, true));
  must(SetObjectsFontStyle(objects, vrCFSItalic, true));
  must(SetObjectsFontStyle(objects, vrCFSUnderline, true));
  must(SetObjectsFontName(objects, "Courier New"));
  CHECK((key().weight == kBoldFontWeight && key().italic && key().underline && key().face == "Courier New"));
  must(SetObjectsFontStyle(objects, vrCFSBold, false));
  CHECK(key().weight == kNormalFontWeight);
  CHECK(SetObjectsFontStyle(objects, VRChangeFontStyle(3), true) == error::notSupported);
  must(SetObjectFont(object, {}, Color{0x0000FF}));
  CHECK(object.GetFontColour()->GetColour() == Color{0x0000FF});
}

TEST_CASE("an object keeps its size in the font that it has") {
  CommandsReport report;
  RDFieldObject& number = report.addField(report.field("Orders.Amount"));
  RDReportObject* const objects[] = {&number};
  must(SetObjectsFontStyle(objects, vrCFSBold, true));
  number.SetSize({900, 700});
  must(SetObjectsFontStyle(objects, vrCFSBold, true));
  must(SetObjectsFontName(objects, number.GetFont()->GetKey().face));
  CHECK(number.GetSize() == Size{900, 700});
}

TEST_CASE("a border finds room within its section") {
  CommandsReport report;
  RDFieldObject& object = report.addField(report.field("Orders.Amount"));
  object.SetRect({0, 0, 500, 200});
  RDAdornmentType border = *object.GetAdornment();
  border.edit().SetLineStyles(vrLSSingleLine);
  must(SetObjectBorder(object, border));
  CHECK(object.GetFullRect().topLeft() == Point{});
  CHECK(object.GetSize() == Size{500, 200});
}

}  // namespace vr

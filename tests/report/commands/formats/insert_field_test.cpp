// Where a new field and its heading land, and the fields that are made on the way.
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/rulers.h"
#include "report/commands/fields/kept_field.h"
#include "report/commands/formats/insert_new_field.h"
#include "report/commands/objects/commands_report.h"
#include "report/fields/formula_field.h"
#include "report/text/line_width.h"
#include "text_ids.h"

namespace vr {
namespace {

// The rectangle measures 1500 by 220 and is moved so that its top left lies at the corner: {700,
// 0} gives 700 to 2200. The font goes along as its key.
FieldInsertion at(const RDSection& section, Point corner, const LogicalFont& font, bool withHeading) {
  return {.section = section,
          .rect = Rect{0, 0, 1500, 220}.moved(corner),
          .font = font.GetKey(),
          .withHeading = withHeading};
}

}  // namespace

TEST_CASE("a field comes with a heading above it and a guideline at its left") {
  CommandsReport report;
  RDSection& header = report.section(AreaKind::Page, true);
  header.SetHeight(200);
  must(report.submit<InsertFieldCommand>(report.field("Orders.Amount"),
                                         at(report.details(), {700, 0}, *report.font(), true)));
  REQUIRE(header.GetObjects().GetSize() == 1);
  auto& heading = dynamic_cast<RDTextObject&>(*header.GetObjects()[0]);
  CHECK(heading.GetText() == "Amount");
  CHECK(heading.GetHorAlignment() == vrRightAlign);
  CHECK(heading.GetPosition() == Point{700, 0});
  CHECK(heading.GetWidth() == 1500);

  // The same left edge of 700 lets the second field share the first one's guideline, so the count
  // stays at one. Its heading is the second object in the header, hence index 1 below.
  must(report.submit<InsertFieldCommand>(report.field("Customers.Name"),
                                         at(report.details(), {700, 300}, *report.font(), true)));
  CHECK(report.definition().GetRuler()->GetGuidelines().GetSize() == 1);
  CHECK(dynamic_cast<RDTextObject&>(*header.GetObjects()[1]).GetHorAlignment() == vrLeftAlign);

  // One undo for each field: a heading and a guideline belong to the step that made them, and the
  // ruler goes as well once both steps are taken back.
  must(report.document().Undo());
  must(report.document().Undo());
  CHECK(header.GetObjects().IsEmpty());
  CHECK(report.definition().GetRuler() == nullptr);
}

TEST_CASE("a long heading over numbers grows to the left, and at the page's edge to the right") {
  // The field is 100 wide and placed at fieldLeft; fieldRight is where it has to end. From -300 it
  // would end at -200, but it is moved to start at 0 and so ends at 100.
  static constexpr struct {
    int32_t fieldLeft, fieldRight;
  } kCases[] = {
      {3000, 3100}, {100, 200}, {0, 100}, {-300, 100},  // The last one and its heading move onto the page.
  };
  for (const auto& one : kCases) {
    CAPTURE(one.fieldLeft);
    CommandsReport report;
    FieldInsertion place = at(report.details(), {}, *report.font(), true);
    place.rect = Rect{0, 0, 100, 220}.moved({one.fieldLeft, 0});
    must(report.submit<InsertFieldCommand>(report.field("Orders.Quantity"), place));
    // Measured in the font that the report keeps for new headings, since the field's own font may
    // give another width.
    const int32_t width = widthOfLine("Quantity", *GetNewObjectFont(*report.definition().GetFontManager(),
                                                                    NewObjectFontSlot::FieldHeading));
    const Rect heading = report.section(AreaKind::Page, true).GetObjects()[0]->GetContentRect();
    // Heading and field end together as long as the page has room: at 3100 the heading starts at
    // 3100 - width. If the field ends at 200 and the heading is wider than that, max gives 0 and
    // the heading runs on past the field.
    CHECK(heading.left == std::max(one.fieldRight - width, 0));
    CHECK(heading.width() == width);
    CHECK(report.details().GetObjects()[0]->GetContentRect().right == one.fieldRight);
  }
}

TEST_CASE("an unbound field is a formula with an empty value of its type") {
  static constexpr struct {
    FieldType type;
    const char* text;
  } kCases[] = {
      {FieldType::Number, "0.0"},
      {FieldType::Currency, "$0.0"},
      {FieldType::Boolean, "True"},
      {FieldType::Date, "Date(0, 0, 0)"},
      {FieldType::Time, "Time(0, 0, 0)"},
      {FieldType::String, "Space(10)"},
      {FieldType::DateTime, "DateTime(0, 0, 0, 0, 0, 0)"},
  };
  CommandsReport report;
  for (const auto& one : kCases) {
    CAPTURE(one.text);
    // The rounds share one name, which works because undo takes the formula away together with its
    // object.
    must(report.submit<InsertFieldByNameCommand>(textId::insertField, "Unbound", one.type,
                                                 at(report.details(), {}, *report.font(), false)));
    const RDFormulaFieldDefinition* formula = report.fields().FindFormulaFieldByName("Unbound");
    REQUIRE(formula);
    // The comparison is exact, down to the space between the semicolon and the line break.
    CHECK(formula->GetFormulaText() == std::string("WhileReadingRecords; \n") + one.text);
    CHECK(formula->GetValueType() == one.type);
    must(report.document().Undo());
    CHECK(!report.fields().FindFormulaFieldByName("Unbound"));
    CHECK(report.details().GetObjects().IsEmpty());
  }
}

TEST_CASE("a running total is made and inserted at once") {
  CommandsReport report;
  const auto always = makeRef<RDRunningTotalCondition>(vrRTEvalNoCondition);
  const RunningTotalRequest total{{&report.field("Orders.Amount")}, *always, *always};
  const FieldInsertion place = at(report.details(), {}, *report.font(), false);
  must(report.submit<InsertRunningTotalFieldCommand>("So far", total, place));
  CHECK(report.changes.back() == ChangeRunningTotalInserted);
  CHECK(report.details().GetObjects()[0]->GetFieldDefinition()->GetName() == "So far");
  // The name is taken by now, so the same request is refused. It leaves the list of changes empty
  // and adds no second step to undo.
  CHECK(report.submit<InsertRunningTotalFieldCommand>("So far", total, place) == error::notSupported);
  CHECK(report.changes.empty());
  CHECK(report.undoNames() == Names{"Insert Field"});
}

}  // namespace vr

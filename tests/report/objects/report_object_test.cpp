/*
 * Tests how objects in a section behave while a report is designed and formatted. Using the Design
 * fixture, the tests change an object during a format event and take the changes back, draw a
 * field name, and evaluate format and group formulas for single records. The last ones check the
 * arithmetic between the size and the scales of a picture, and that objects disappear along with
 * the database columns they show.
 */
#include <doctest/doctest.h>

#include "design.h"
#include "support/page_words.h"

using namespace vr;

TEST_CASE_FIXTURE(Design, "What a format event changes shows there, and is gone afterwards") {
  RDFieldObject& amount = addField(field("Orders.Amount"));
  // Both are taken before the event: the text to see that the design returns, the records to see
  // that saving in between still writes the design.
  const std::string design = describe(amount), records = save();
  {
    // The changes are made while this scope lives. Its end does not undo them, as the checks below
    // show; LeaveFormatting does.
    const RDSection::FormatEventScope event(details());
    amount.SetRect({500, 40, 900, 400});
    must(amount.SetTextColour(Color{0x00FF00}));
    editFormat(amount, [](RDReportObjectFormat& format) { format.edit().shown = false; });
  }
  CHECK(amount.GetContentRect() == Rect{500, 40, 900, 400});
  CHECK((*amount.GetFontColour())->colour == Color{0x00FF00});
  CHECK_FALSE((*amount.GetObjectFormat())->shown);
  CHECK(save() == records);
  details().LeaveFormatting();
  CHECK(describe(amount) == design);
  // The position is checked apart, because describe leaves it out.
  CHECK((amount.GetPosition() == Point{100, 0} && (*amount.GetObjectFormat())->shown));
}

TEST_CASE_FIXTURE(Design, "The design shows the whole name of a field, also of a turned one") {
  RDFieldObject& amount = addField(field("Orders.Amount"));
  // At 90 and 270 degrees width and height are exchanged, so the text has the same length of 1000
  // to run along.
  for (const auto& [angle, size] :
       {std::pair(0, Size{1000, 240}), {90, Size{240, 1000}}, {270, Size{240, 1000}}}) {
    CAPTURE(angle);
    amount.SetRect({0, 0, size.cx, size.cy});
    editFormat(amount, [&](RDReportObjectFormat& format) { format.edit().rotation = uint16_t(angle); });
    PageWords shown;
    REQUIRE(amount.DrawContent(shown.context(), {}, {}));
    CHECK(shown.drawn() == "Amount");
  }
}

TEST_CASE_FIXTURE(Design, "Formulas of the object format work record by record") {
  RDFieldObject& amount = addField(field("Orders.Amount"));
  auto formulas = [&](std::string alignment) {
    editFormat(amount, [&](RDReportObjectFormat& format) {
      format.SetFormula(ObjectAttribute::Suppress, conditional(kFlagAttribute, "Not {Orders.Shipped}"));
      format.SetFormula(ObjectAttribute::HorAlignment, conditional(kNumberAttribute, alignment));
      format.SetFormula(ObjectAttribute::Rotation,
                        conditional(kNumberAttribute, "If {Orders.Id} = 3 Then 90 Else 0"));
    });
  };
  formulas("{Orders.Quantity}");
  std::shared_ptr<const RDReportObjectFormatInstance> values;
  // Each row holds shown, alignment and rotation. The first record is shipped with quantity 3, so
  // it is shown with alignment 3; only the third has the id 3 and is turned by 90.
  const std::tuple<bool, int32_t, uint16_t> expected[] = {{true, 3, 0}, {false, 1, 0}, {true, 2, 90}};
  for (size_t row = 0; row < 3; ++row) {
    must(amount.GetObjectFormat()->Evaluate({reader(row).get()}, values));
    CHECK(std::tuple(values->shown, values->horAlignment, values->rotation) == expected[row]);
  }
  // 9 is no alignment, so the evaluation fails, and the values left from the third record are
  // cleared rather than kept.
  formulas("9");
  const ErrorCode failure = amount.GetObjectFormat()->Evaluate({reader().get()}, values);
  CHECK(failure.value == 28931);
  CHECK_FALSE(values);
}

TEST_CASE_FIXTURE(Design, "The formula of a specified order puts named groups first, and the others last") {
  RDGroupOptions options(&field("Orders.Amount"), 0, vrSpecifiedOrder);
  const RDValueRangeList named{{{"Refunds", "{Orders.Amount} < 0"}, {"Large", "{Orders.Amount} > 100"}},
                               OthersMode::Together};
  options.SetSpecifiedGroups(&named);
  RDGroupAreaPair& group = addGroup(field("Orders.Amount"));
  group.SetGroupCondition(options);
  RDFormulaFieldDefinition* order = group.GetGroupOptions().GetSpecifiedOrderFormula();
  REQUIRE(order);
  must(group.GetGroupOptions().CheckSpecifiedOrder());

  std::vector<size_t> rows{0, 1, 2};  // 120.50, 80, -15.25
  // The formula is evaluated anew for each key the sort asks for. -15.25 falls into Refunds, the
  // first group, 120.50 into Large, the second, and 80 into neither, so the rows come out as 2, 0,
  // 1.
  std::ranges::sort(rows, {}, [&](size_t row) {
    must(order->Evaluate({reader(row).get()}));
    return valueAs<double>(order->GetResultData());
  });
  CHECK(rows == std::vector<size_t>{2, 0, 1});

  // A second group makes a formula of its own, and the first keeps its text.
  const std::string text = order->GetFormulaText();
  const RDValueRangeList other{{{"All", "True"}}};
  // The same options object is used again with other groups, to see that the first group does not
  // share its formula with it.
  options.SetSpecifiedGroups(&other);
  RDGroupAreaPair& inner = addGroup(field("Orders.Id"));
  inner.SetGroupCondition(options);
  CHECK(inner.GetGroupOptions().GetSpecifiedOrderFormula() != order);
  CHECK(order->GetFormulaText() == text);
}

TEST_CASE_FIXTURE(Design,
                  "A picture's size and its scales follow each other; an empty one divides by nothing") {
  auto& photo = add(std::make_unique<RDBlobFieldObject>(&details(), &field("Orders.Photo")));
  photo.SetPictureData(makeBlock(writePng(picture())));
  // The bitmap has 40 by 20 pixels, and each counts 15 units: 600 by 300.
  CHECK(*photo.GetNaturalSize() == Size{600, 300});
  photo.ComputeCropScale({{100, 0, 100, 0}, 2000, 1000});
  // 600 less 100 on either side leaves 400, doubled to 800. The height is neither cropped nor
  // scaled.
  CHECK(photo.GetSize() == Size{800, 300});
  // 400 at 2001 thousandths is 800.4, which a whole size cannot hold. Working the scale out from
  // the size 800 would give 2000, so the move below must leave the scale alone.
  photo.ComputeCropScale({{100, 0, 100, 0}, 2001, 1000});
  photo.SetRect(photo.GetContentRect().moved({10, 0}));
  CHECK(photo.GetCropScale().scaleX == 2001);  // A move does not round it.
  photo.SetSize({200, 600});
  // 200 of 400 is 500 thousandths, and 600 of 300 is 2000.
  CHECK((photo.GetCropScale().scaleX == 500 && photo.GetCropScale().scaleY == 2000));
  photo.SetNaturalSize({});
  photo.SetSize({50, 50});
  // With a natural size of nothing there is no ratio to work out, so the scale keeps its last
  // value.
  CHECK(photo.GetCropScale().scaleX == 500);
}

TEST_CASE_FIXTURE(Design, "An object goes with its field") {
  addField(field("Orders.Amount"));
  // Two neighbours on the same field: a loop that removes objects while it walks the list could
  // easily skip the second.
  addField(field("Orders.Amount"));
  add(std::make_unique<RDBlobFieldObject>(&details(), &field("Orders.Photo")));
  addField(field("Orders.Id"));
  database().dropColumn("Orders.Amount");
  database().dropColumn("Orders.Photo");
  REQUIRE(details().GetObjects().GetSize() == 1);
  CHECK(first<RDFieldObject>().GetFieldDefinition() == &field("Orders.Id"));
}

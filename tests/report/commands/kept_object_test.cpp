// What commands keep of objects and fields.
#include "report/commands/kept_object.h"

#include <doctest/doctest.h>

#include "framework/objects/archive.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "report/fields/constant_fields.h"
#include "report/objects/design.h"
#include "report/text/field_element.h"

namespace vr {

// Round trips through KeptObject and Snapshot, the stores from which commands bring back what they
// removed. An object is taken out of a report, the report may change meanwhile, and the object is
// put back. A comparison then shows whether the saved report, the format or the summary levels are
// what they should be. References to an object or a summary from before a takeOut are not used
// after it; the tests look the object up again in its section. The last two tests cover refusals
// and failed writes.
TEST_CASE("an object of any kind comes back as it was stored") {
  Design report;
  report.fill();
  RDGuideline& guideline = report.definition().AddGuideline(100);
  RDGuideline& top = report.details().AddGuideline(0, false);
  report.addField(report.field("Orders.Id"));
  for (auto& object : report.details().GetObjects()) {
    object->AttachToGuidelines(guideline);
    object->AttachToGuidelines(top);
  }
  // The loop must have made exactly two connections, or the round trips below would not cover
  // objects that hang on a guideline.
  REQUIRE(guideline.GetConnections().GetSize() == 2);
  // These uses keep the fields at their places in the report's lists.
  const FieldReference uses[] = {{nullptr, &report.field("@Net")},
                                 {nullptr, &report.field("Orders.Shipped")},
                                 {nullptr, &report.field("Orders.Photo")},
                                 {nullptr, &report.field("Orders.Id")}};

  // Copied before the loop, as the picture object itself is taken out and put back there. The last
  // check finds the object anew and compares its data with this copy.
  const Block sample = report.first<RDBlobFieldObject>().GetPictureData();

  const auto& objects = report.details().GetObjects();
  // Counts by index because the list loses and regains an object in each pass. An object that came
  // back at another place would make the loop skip one or visit one twice, and the comparison with
  // the saved report would fail first.
  for (int32_t place = 0; place < objects.GetSize(); ++place) {
    const std::string name = objects[place]->GetName();
    CAPTURE(name);
    const std::string before = report.save();
    KeptObject kept;
    must(kept.takeOut(*objects[place]));
    CHECK(report.sent(ChangeObjectRemoved));
    // Shows that the removal reaches the saved report; without this the equality after putBack
    // could hold for an object that was never taken out.
    CHECK(report.save() != before);
    must(kept.putBack(report.definition()));
    CHECK(report.sent(ChangeObjectInserted));
    CHECK((report.save() == before));
    // Forgets the notices of this pass, so that sent() cannot be satisfied by them in the next
    // one.
    report.changes.clear();
  }
  CHECK((report.first<RDBlobFieldObject>().GetPictureData() == sample));
}

TEST_CASE("an object comes back with the format of the type that its column has got meanwhile") {
  Design report;
  // Two objects show the same field. The one that stays follows the change of the column from 2
  // decimals to 0; the other is out of the report at that moment and must catch up when it
  // returns.
  RDFieldDefinition& discount = report.field("Orders.Discount");
  const RDFieldObject& stayed = report.addField(discount);
  RDFieldObject& deleted = report.addField(discount);
  REQUIRE(stayed.GetFieldFormat()->number->decimalPlaces == 2);
  KeptObject kept;
  must(kept.takeOut(deleted));
  report.database().changeColumn("Orders.Discount", [](FieldDescription& column) {
    column.type = FieldType::Int32s;
    column.length = 4;
  });
  REQUIRE(stayed.GetFieldFormat()->number->decimalPlaces == 0);
  must(kept.putBack(report.definition()));
  const auto& objects = report.details().GetObjects();
  // The deleted object was added last, so it comes back at the last place of the list.
  CHECK(objects[objects.GetSize() - 1]->GetFieldFormat()->number->decimalPlaces == 0);
}

TEST_CASE("summaries keep their level in the footer of another group") {
  Design report;
  report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Customers.Id"));
  // Groups count from 0 here, so 1 is the footer of Customers.Id, the inner group. For summaries
  // level 0 is the report, 1 is Customers.Country and 2 is Customers.Id.
  RDSection& footer = *report.definition().GetSection(AreaKind::Group, 0, 1, false);
  RDFieldDefinition& amount = report.field("Orders.Amount");
  const auto summaryCount = [&] {
    return report.fields().CountSummariesWithoutCrossTab();
  };
  // Returns the object that now stands in the footer, and callers must go on with that one. Index
  // 0 is right only while the footer holds nothing else.
  const auto takeOutAndPutBack = [&](RDReportObject& object) -> RDReportObject& {
    const size_t summaries = summaryCount();
    KeptObject kept;
    must(kept.takeOut(object));
    CHECK(summaryCount() == 0);  // The history uses no field.
    must(kept.putBack(report.definition()));
    CHECK(summaryCount() == summaries);
    return *footer.GetObjects()[0];
  };

  SUBCASE("in a field object and in the formula of its format") {
    // A grand total, level 0, stands in a footer of level 2, and its format formula sums at level
    // 1. Neither may be bound to the footer's own group on the way back.
    RDReportObject& object =
        footer.AddObject(std::make_unique<RDFieldObject>(&footer, &report.summary(amount, 0), report.font()));
    Design::editFormat(object, [&](RDReportObjectFormat& format) {
      format.SetFormula(
          ObjectAttribute::Suppress,
          &report.addFormula("Object_Visibility", "Sum({Orders.Amount}, {Customers.Country}) > 9",
                             {FLFormulaKind::Format, kFlagAttribute}));
    });
    CHECK(groupLevelOf(*takeOutAndPutBack(object).GetFieldDefinition()) == 0);
    CHECK(report.summary(amount, 1).IsUsed());
  }
  SUBCASE("in a percentage") {
    for (uint16_t base : {0, 2}) {  // Reordered groups may have left the base inside.
      CAPTURE(base);
      RDSummaryFieldDefinition* percentage = nullptr;
      must(report.fields().GetGroupSummaryField(
          report.definition().GetAreaPairForLevel(1),
          {&report.summary(amount, 1), vrSTDPercentage, &report.summary(amount, base)}, percentage));
      RDReportObject& object =
          footer.AddObject(std::make_unique<RDFieldObject>(&footer, percentage, report.font()));
      // The name is copied now, because the percentage leaves the report's fields with its only
      // object.
      const std::string name = percentage->GetFormulaName();
      RDReportObject& back = takeOutAndPutBack(object);
      const auto* shown = dynamic_cast<RDSummaryFieldDefinition*>(back.GetFieldDefinition());
      REQUIRE(shown);
      CHECK(shown->GetFormulaName() == name);
      CHECK(shown->GetPercentageBaseGroup() == base);
      // Empties the footer for the next base: the helper reads index 0 and expects no summaries
      // once its object is out.
      must(RemoveObject(report.definition(), back));
    }
  }
  SUBCASE("in a text") {
    auto text = RDTextObject::CreateWithText(&footer, "Totals", report.font());
    // The order 1, 0, 2 is neither rising nor falling, so levels that were sorted or mixed up on
    // the way back would show.
    for (uint16_t level : {1, 0, 2})
      text->GetParagraphs()[0]->AddElement(
          makeRef<RDFieldElement>(report.summary(amount, level), report.font()));
    text->RebuildFieldIndex();
    auto& back = static_cast<RDTextObject&>(takeOutAndPutBack(footer.AddObject(std::move(text))));
    std::vector<int32_t> levels;
    for (const RDFieldElement* element : back.GetFieldElements())
      levels.push_back(groupLevelOf(*element->GetFieldDefinition()));
    CHECK(levels == std::vector{1, 0, 2});
  }
}

TEST_CASE("what cannot come back is refused") {
  Design report;
  KeptObject kept;
  // Nothing has been taken out yet, so there is nothing to put back.
  CHECK(kept.putBack(report.definition()) == error::notSupported);
  CHECK(kept.takeOut(report.addLinkedSubreport()) == error::notSupported);

  RDFieldObject& object = report.addField(report.field("Orders.Id"));
  RDGuideline& guideline = report.definition().AddGuideline(100);
  object.AttachToGuidelines(guideline);
  must(kept.takeOut(object));
  // The kept object was attached to this guideline. With the guideline gone putBack refuses, and
  // leaves no half-restored object in the section.
  report.definition().DeleteGuideline(guideline);
  CHECK(kept.putBack(report.definition()) == error::notSupported);
  CHECK(report.details().GetObjects().GetSize() == 1);  // The subreport is still there.
}

TEST_CASE("a snapshot is read many times, and outlasts a write that fails") {
  TestReport report;
  Snapshot snapshot;
  // The second write fails in its callback. Both reads below must still find the text of the
  // first, so a failed write may not replace what the snapshot holds.
  must(snapshot.write(report.definition(), [](QMArchive& archive) { return archive.WriteString("Σύνολο"); }));
  CHECK(snapshot.write(report.definition(), [](QMArchive&) { return QMSetError(error::notSupported); }) ==
        error::notSupported);
  for (int i = 0; i < 2; ++i) {
    std::string text;
    must(snapshot.read(report.definition(), [&](QMArchive& archive) { return archive.ReadString(text); }));
    CHECK(text == "Σύνολο");
  }
  FieldReference field;
  // An empty snapshot names no field, and restoring from it gives an error code, which is not 0.
  CHECK(RestoreField(report.definition(), Snapshot(), field));
}

}  // namespace vr

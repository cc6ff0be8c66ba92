// What a deletion does to the history.
#include "report/commands/fields/formula_commands.h"
#include "report/commands/objects/clear_objects.h"
#include "report/commands/objects/commands_report.h"
#include "report/commands/objects/move_resize.h"
#include "report/commands/sections/section_order.h"
#include "report/text/field_element.h"

namespace vr {

// Clears objects by command and looks at what Undo brings back. Each test builds a report, submits
// commands through its document, and compares the objects and fields before and after. A subreport
// in the selection empties the undo history; other objects return together with the fields that
// they use.
TEST_CASE("only subreports are gone for good, with all that could be undone") {
  const struct {
    const char* what;
    bool blocks;
    Names left;
  } cases[] = {
      {"a field", false, {"Clear Objects", "Move/Resize"}},
      {"a text with a field", false, {"Clear Objects", "Move/Resize"}},
      {"a subreport", true, {}},
  };
  // Runs by reference, because the address of the case gives its index below; a copy would break
  // that.
  for (const auto& one : cases) {
    INFO(std::string(one.what));
    CommandsReport report;
    RDFieldObject& field = report.addField(report.field("Orders.Id"));
    auto made = RDTextObject::CreateWithText(&report.details(), "Total ", report.font());
    made->GetParagraphs()[0]->AddElement(
        makeRef<RDFieldElement>(report.field("Orders.Amount"), report.font()));
    made->RebuildFieldIndex();
    RDReportObject &text = report.add(std::move(made)), &subreport = report.addLinkedSubreport();
    // In the order of the cases, so that case 0 adds the field, 1 the text and 2 the subreport.
    RDReportObject* const objects[] = {&field, &text, &subreport};
    // Gives the history an earlier entry, which must survive an ordinary deletion and vanish with
    // a subreport.
    must(report.submit<MoveResizeCommand>(field, MoveResizeRequest{.rect = {0, 0, 50, 50}}));

    // The field is named twice, and goes once.
    const std::vector<RDReportObject*> cleared{&field, objects[&one - cases], &field};
    auto command = std::make_unique<ClearObjectsCommand>(report.document(), cleared);
    CHECK(command->BlocksUndo() == one.blocks);
    must(report.document().SubmitCommand(std::move(command)));
    CHECK(report.undoNames() == one.left);
    // Of three objects, the first case clears only the field and leaves 2; the others clear two
    // and leave 1.
    CHECK(report.details().GetObjects().GetSize() == (one.what == cases[0].what ? 2 : 1));
    must(report.document().Undo());
    // With a subreport the history is empty, so Undo succeeds without bringing anything back and 1
    // object remains.
    CHECK(report.details().GetObjects().GetSize() == (one.blocks ? 1 : 3));
  }
}

TEST_CASE("a faulty formula still knows the fields of its last good text when its only object comes back") {
  CommandsReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  const RDFieldObject& object = report.addField(net);
  // The command accepts the text although it is faulty. The formula goes on referring to one
  // field.
  must(report.submit<EditFormulaCommand>(net, FormulaText{"{Orders.Amount} > {?Least}"}));
  const std::vector<RDFieldDefinition*> known = net.GetReferencedFields();
  CHECK(known.size() == 1);
  must(report.submit<ClearObjectCommand>(object));
  // The formula's object was the only thing that used the field, through the formula.
  CHECK_FALSE(known[0]->IsUsed());
  must(report.document().Undo());
  // Compares pointers: the same definitions must be back, not equal ones.
  CHECK(net.GetReferencedFields() == known);
  CHECK(known[0]->IsUsed());
}

TEST_CASE("a cleared grand total comes back, also when the report has no header and footer any more") {
  CommandsReport report;
  report.addGroup(report.field("Customers.Country"));
  RDSection& footer = report.section(AreaKind::Group, false);
  RDReportObject* const total[] = {&footer.AddObject(std::make_unique<RDFieldObject>(
      &footer, &report.summary(report.field("Orders.Amount")), report.font()))};
  // The total stands in a group footer, so it survives this loop. Undo takes back only the last
  // command, hence the report sections are still missing when the total returns.
  for (bool header : {true, false})
    must(report.submit<DeleteSectionCommand>(report.section(AreaKind::Report, header)));
  must(report.submit<ClearObjectsCommand>(total));
  must(report.document().Undo());
  REQUIRE(footer.GetObjects().GetSize() == 1);
  const auto* shown =
      dynamic_cast<const RDSummaryFieldDefinition*>(footer.GetObjects()[0]->GetFieldDefinition());
  REQUIRE(shown);
  CHECK(shown->GetAreaPair() == report.definition().GetReportAreaPair());
}

}  // namespace vr

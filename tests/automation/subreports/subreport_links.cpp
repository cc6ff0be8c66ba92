/*
 * Drives the links of a subreport through the client's collection and checks what each change
 * leaves behind: the text of the selection formulas, the subreport's parameter fields and the
 * error of a refused call. Adding a link normally makes a parameter and joins a condition on it to
 * a selection, and deleting the link by its position takes both out again. The later tests hold
 * the exceptions, such as a parameter that the subreport already had or one that a formula still
 * names.
 */
#include "automation/subreports/subreport_links.h"

#include "client/FieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/Report.h"
#include "client/SubreportLinks.h"
#include "report/bands/layout_edits.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/commands/fields/subreport_links.h"
#include "report/definition/change.h"
#include "support/handles.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// The condition that the first link to {Orders.Id} writes. The parameter is called after the
// subreport's field and not the main report's: {?Names} linked to {Customers.Name} makes
// Pm-Customers.Name.
const std::string kId = "{Orders.Id}={?Pm-Orders.Id}";
// Given when the main report's field is linked already, and also when the subreport's parameter is
// fed already.
constexpr const char* kExists = "It exists already.";

// The members are set up from top to bottom and need this order: the object takes the number of
// the subreport's document, and the links come from the object.
struct Linked {
  TestReport report;
  RDReportDefinition& subreport = addSubreport(report.document());
  TestDatabase tables{subreport.GetDatabaseDefinition()};
  RDSubreportObject& object = static_cast<RDSubreportObject&>(
      InsertObject(report.definition(),
                   std::make_unique<RDSubreportObject>(&report.details(), nullptr, Color{},
                                                       subreport.GetDocument()->GetSubdocumentNumber()),
                   report.details(), {0, 0, 1000, 200}));
  client::SubreportLinks links = handleOf<client::SubreportObject>(*object.GetProxy()).Links();
  RDFormulaFieldDefinition& records = *subreport.GetRecordSelectionFormula();

  // The result is dropped because one selection, "{Orders.Id} >", is faulty, and its text has to
  // be set all the same.
  void select(std::string text, FLSyntax syntax = FLSyntax::Vantrel) const {
    static_cast<void>(subreport.SetSelectionFormula(records, std::move(text), syntax));
  }
  std::string add(const char* mainField, const char* subreportField) const {
    return failureOf([&] { links.Add(mainField, subreportField); });
  }
  size_t parameters() const { return subreport.GetFieldManager().GetFields(FieldKind::Parameter).size(); }
};

}  // namespace

TEST_CASE("A link makes its parameter, and the subreport selects by it") {
  Linked linked;
  CHECK(linked.add("{Orders.Id}", "{Orders.Id}") == "");
  CHECK(linked.records.GetFormulaText() == kId);
  CHECK(linked.report.sent(ChangeSubreportLinks));
  auto* parameter = linked.subreport.GetFieldManager().FindParameterFieldByName("Pm-Orders.Id");
  REQUIRE(parameter);
  CHECK(parameter->settings().prompt == "Pm-Orders.Id");
  CHECK(parameter->GetValueType() == FieldType::Number);

  CHECK(linked.add("{Orders.Amount}", "{Orders.Id}") == "");
  CHECK(linked.records.GetFormulaText() == kId + "\r\nand\r\n{Orders.Id}={?Pm-Orders.Id??01}");
  CHECK(linked.records.IsCompiled());
  CHECK(linked.add("{Orders.Id}", "{Orders.Amount}") == kExists);
  CHECK(linked.add("{Orders.Nothing}", "{Orders.Id}") == "E_INVALIDARG");
  CHECK(linked.add("{Customers.Id}", "{Orders.Nothing}") == "E_INVALIDARG");
  CHECK(linked.add("{Customers.Name}", "{Orders.Id}") == "E_INVALIDARG");  // No text is a number.
  CHECK(linked.add("{Customers.Id}", "{Orders.Photo}") ==
        "Blob field or memo field cannot be used in a formula.");
  // Five calls were refused, and there are still two links and two parameters: a refusal must
  // leave neither a condition nor a parameter behind.
  CHECK(linked.records.IsCompiled());
  CHECK(linked.links.Count() == 2);
  CHECK(linked.parameters() == 2);

  // A link object stands for a position.
  const client::SubreportLink second = linked.links[2];
  CHECK(second.MainReportField().Name() == "{Orders.Amount}");
  CHECK(second.SubreportField().Name() == "{Orders.Id}");
  // Positions run from 1 to 2 here. 65537 is 0x10001, which would come out as position 1 if it
  // were cut to 16 bits.
  for (int32_t outside : {0, 3, 65537})
    CHECK(failureOf([&] { linked.links.Delete(outside); }) == "DISP_E_BADINDEX");
  // Otherwise the change that Add sent would still be there to satisfy the check after Delete.
  linked.report.changes.clear();
  linked.links.Delete(1);
  CHECK(linked.report.sent(ChangeSubreportLinks));
  CHECK(linked.records.GetFormulaText() == "{Orders.Id}={?Pm-Orders.Id??01}");
  // The link to {Orders.Amount} has moved up to position 1, so nothing is left at position 2.
  CHECK(failureOf([&] { second.MainReportField(); }) == "DISP_E_BADINDEX");
  linked.links.Delete(1);
  CHECK(!linked.records.HasText());
  CHECK(linked.parameters() == 0);
}

TEST_CASE("The parameter that a link makes takes what the main report's takes, before any run") {
  Linked linked;
  linked.report.addParameter("Names", FieldType::String, {.multipleValues = true});
  REQUIRE(linked.add("{?Names}", "{Customers.Name}") == "");
  const auto* parameter = linked.subreport.GetFieldManager().FindParameterFieldByName("Pm-Customers.Name");
  REQUIRE(parameter);
  CHECK(parameter->AllowsMultipleValues());
  CHECK(linked.records.IsCompiled());
}

TEST_CASE("A subreport's own parameter takes what it took before once the edit or the link has gone") {
  Linked linked;
  RDReportDocument& document = linked.report.document();
  // The second command below gets this field's address after the edit, so the edit has to change
  // the field in place.
  const RDFieldDefinition& names = linked.report.addParameter("Names", FieldType::String);
  RDPromptingVarFieldDefinition *own = nullptr, *other = nullptr;
  must(linked.subreport.GetFieldManager().AddParameterField("Own", FieldType::String, {}, own));
  must(linked.subreport.GetFieldManager().AddParameterField("Other", FieldType::String, {}, other));
  REQUIRE(linked.add("{?Names}", "{?Own}") == "");

  must(document.ConfirmAndSubmitCommand(std::make_unique<EditParameterCommand>(
      document, "Names", FieldType::String, ParameterSettings{.multipleValues = true})));
  CHECK(own->AllowsMultipleValues());
  must(document.ConfirmAndSubmitCommand(std::make_unique<ChangeSubreportLinkCommand>(
      document, linked.object, SubreportLinkRequest{"Other", &names})));
  CHECK(other->AllowsMultipleValues());
  // Steps go back in reverse: the first undo puts the link back on Own while Names still allows
  // several values, and the second takes that away.
  must(document.Undo());
  CHECK_FALSE(other->AllowsMultipleValues());
  CHECK(own->AllowsMultipleValues());
  must(document.Undo());
  CHECK_FALSE(own->AllowsMultipleValues());

  // Only the edit is done again, so the link is still on Own when it is deleted.
  must(document.Redo());
  CHECK(own->AllowsMultipleValues());
  linked.links.Delete(1);
  CHECK_FALSE(own->AllowsMultipleValues());
}

TEST_CASE("A formula can be linked before it is right, but not with a type that does not fit") {
  Linked linked;
  RDFormulaFieldDefinition& name = linked.report.addFormula("Name", "{Customers.Name}");
  REQUIRE_FALSE(name.IsCompiled());  // Nothing uses it yet.
  const client::FieldDefinition field = handleOf<client::FieldDefinition>(*name.GetProxy());
  // Add has to find out the type by itself, as nothing has compiled the formula. It is a text,
  // which cannot feed a number.
  CHECK(failureOf([&] { linked.links.Add(field, "{Orders.Id}"); }) == "E_INVALIDARG");
  RDFormulaFieldDefinition& later = linked.report.addFormula("Later", "{Orders.Id} +");
  // This formula breaks off after the plus sign and has no type to compare, so the link is let
  // through.
  linked.links.Add(handleOf<client::FieldDefinition>(*later.GetProxy()), "{Orders.Id}");
  CHECK(linked.links.Count() == 1);
}

TEST_CASE("The condition of a link joins any selection, and leaves it as it was") {
  // The second text stands before the condition once it is added, the third is what Delete leaves.
  // The brackets round the "or" are needed since "and" binds more tightly: without them a record
  // with 1 would pass whatever the parameter holds. The line break keeps the condition out of a //
  // comment.
  const struct {
    const char *before, *with, *after;
  } kSelections[] = {
      {"{Orders.Id} > 1", "{Orders.Id} > 1\r\nand\r\n", "{Orders.Id} > 1"},
      {"{Orders.Id} > 1 and {Orders.Id} < 9 // most",
       "{Orders.Id} > 1 and {Orders.Id} < 9 // most\r\nand\r\n", "{Orders.Id} > 1 and\r\n{Orders.Id} < 9"},
      {"{Orders.Id} = 1 or {Orders.Id} = 2", "({Orders.Id} = 1 or {Orders.Id} = 2)\r\nand\r\n",
       "({Orders.Id} = 1 or {Orders.Id} = 2)"},
      {"{Orders.Id} > 1; // few;\r\n;", "{Orders.Id} > 1 // few;\r\n\r\nand\r\n", "{Orders.Id} > 1"},
      {"if {Orders.Id} = 1 then true else false", "(if {Orders.Id} = 1 then true else false)\r\nand\r\n",
       "(if {Orders.Id} = 1 then true else false)"},
      {"// all", "// all\r\n", ""},
      {"{Orders.Id} >", "{Orders.Id} >\r\n", nullptr},  // faulty: nothing can be taken out again
  };
  for (auto& row : kSelections) {
    CAPTURE(row.before);
    // A new report for each row, so the parameter is Pm-Orders.Id every time and kId fits.
    Linked linked;
    linked.select(row.before);
    REQUIRE(linked.add("{Orders.Id}", "{Orders.Id}") == "");
    CHECK(linked.records.GetFormulaText() == row.with + kId);
    linked.links.Delete(1);
    // A null third text means that the selection stays as Add left it; the link goes nevertheless.
    CHECK(linked.records.GetFormulaText() == (row.after ? row.after : row.with + kId));
    CHECK(linked.links.Count() == 0);
  }
}

TEST_CASE("The condition of a link is a statement in a selection of Basic syntax") {
  // A row without a third text expects its first one back. "formula = formula and" goes on from
  // the value reached so far, so an "or" in the statement before needs no brackets. After a mere
  // comment there is no such value, and the condition starts with "formula = ".
  const struct {
    const char *before, *with, *after = before;
  } kSelections[] = {
      {"", ""},
      {"formula = {Orders.Id} = 1 or {Orders.Id} = 2",
       "formula = {Orders.Id} = 1 or {Orders.Id} = 2\r\nformula = formula and "},
      {"' all", "' all\r\nformula = "},
      // The comment goes on in the next line, which must not be the condition's.
      {"formula = true ' all _", "formula = true ' all _\r\n\r\nformula = formula and ",
       "formula = true ' all _\r\n"},
  };
  for (auto& row : kSelections) {
    CAPTURE(row.before);
    Linked linked;
    linked.select(row.before, FLSyntax::Basic);
    REQUIRE(linked.add("{Orders.Id}", "{Orders.Id}") == "");
    CHECK(linked.records.GetFormulaText() == row.with + kId);
    CHECK(linked.records.IsCompiled());
    CHECK(linked.add("{Orders.Amount}", "{Orders.Amount}") == "");
    CHECK(linked.records.IsCompiled());
    linked.links.Delete(1);
    CHECK(linked.records.GetFormulaText().starts_with(row.with + std::string("{Orders.Amount}=")));
    linked.links.Delete(1);
    CHECK(linked.records.GetFormulaText() == row.after);
  }
}

TEST_CASE("A parameter of the subreport can be fed as it is") {
  Linked linked;
  RDPromptingVarFieldDefinition* since = nullptr;
  must(linked.subreport.GetFieldManager().AddParameterField("Since", FieldType::Number, {}, since));
  // The link feeds Since directly: no parameter is made and no condition is written.
  CHECK(linked.add("{Orders.Id}", "{?Since}") == "");
  CHECK(linked.add("{Orders.Amount}", "{?Since}") == kExists);
  CHECK(!linked.records.HasText());
  // Without a condition there is no field of the subreport to name.
  CHECK(failureOf([&] { linked.links[1].SubreportField(); }) == "E_INVALIDARG");
  linked.links.Delete(1);
  CHECK(linked.parameters() == 1);

  CHECK(linked.add("{Orders.Id}", "{?Since}") == "");
  handleOf<client::Report>(*linked.subreport.GetDocument()).ParameterFields().Delete("Since");
  CHECK(linked.links.Count() == 0);
}

TEST_CASE("The parameter of a link stays when a formula of the subreport names it") {
  Linked linked;
  CHECK(linked.add("{Orders.Id}", "{Orders.Id}") == "");
  RDFormulaFieldDefinition* title = nullptr;
  must(linked.subreport.GetFieldManager().AddFormulaField("Title", {}, title));
  // The lower case counts as the same name, so the parameter is in use and outlives its link.
  title->SetFormulaText("{?pm-orders.id} + 1");
  linked.links.Delete(1);
  CHECK(linked.links.Count() == 0);
  CHECK(!linked.records.HasText());
  CHECK(linked.parameters() == 1);
  CHECK(!title->Compile());
}

TEST_CASE("What is known only at print time selects groups") {
  Linked linked;
  // A sum is there only after the records have been read, so it cannot choose among them; the
  // condition goes to the group selection instead.
  CHECK(linked.add("{Orders.Amount}", "Sum ({Orders.Amount})") == "");
  CHECK(!linked.records.HasText());
  CHECK(linked.subreport.GetGroupSelectionFormula()->IsCompiled());
  CHECK(linked.subreport.GetGroupSelectionFormula()->GetFormulaText().starts_with(
      "Sum ({Orders.Amount})={?Pm-"));
  linked.links.Delete(1);
  CHECK(!linked.subreport.GetGroupSelectionFormula()->HasText());
}

TEST_CASE("Links are changed in the design only, and end with their subreport") {
  Linked linked;
  CHECK(linked.add("{Orders.Id}", "{Orders.Id}") == "");
  const client::SubreportLink link = linked.links[1];
  linked.report.details().EnterFormatting();
  CHECK(linked.add("{Orders.Amount}", "{Orders.Amount}") == "E_ACCESSDENIED");
  CHECK(failureOf([&] { linked.links.Delete(1); }) == "E_ACCESSDENIED");
  linked.report.details().LeaveFormatting();
  REQUIRE(!RemoveObject(linked.report.definition(), linked.object));
  CHECK(failureOf([&] { link.MainReportField(); }) == "E_POINTER");
  CHECK(failureOf([&] { static_cast<void>(linked.links.Count()); }) == "E_POINTER");
}

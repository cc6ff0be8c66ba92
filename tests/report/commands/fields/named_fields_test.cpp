// Formulas, parameters, running totals and SQL expressions: what the random edits cannot see.
#include "report/bands/layout_edits.h"
#include "report/commands/fields/formula_commands.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/commands/fields/running_total_commands.h"
#include "report/commands/fields/sql_expression_commands.h"
#include "report/commands/objects/clear_objects.h"
#include "report/commands/objects/commands_report.h"
#include "report/fields/field_names.h"
#include "report/fields/special_fields.h"
#include "report/text/field_element.h"
#include "support/cross_tab.h"

namespace vr {

// Submits commands on fields to a small report and checks the result, the codes sent and what undo
// and redo bring back. Many cases take the same path: build a field and its users, save the report
// as text, submit an edit that changes a type or breaks a formula, then undo it and compare. Type
// changes travel from a formula to the summaries, groups, objects and other formulas that rest on
// it, so undo has to restore those as well. Where no object shows a field, a reference on the
// stack is its user.
TEST_CASE("commands on fields tell the document, and have names for Undo") {
  CommandsReport report;
  const RDRunningTotalCondition always;
  const RunningTotalRequest sum{{&report.field("Orders.Amount")}, always, always};
  RDFormulaFieldDefinition& net = report.addFormula("Net", "1");
  report.addParameter("Since", FieldType::Date);

  // Judges a command and then undoes it, so the next one meets the same fields: Net and Since
  // still have their old names. The changes are cleared in between, or the code sent by the
  // command itself could pass for that of its undo.
  auto check = [&](ErrorCode result, const std::string& name, int32_t change, int32_t undone) {
    CAPTURE(name);
    CHECK(result == 0);
    CHECK(report.undoNames().front() == name);
    CHECK(report.sent(change));
    report.changes.clear();
    CHECK(report.document().Undo() == 0);
    CHECK(report.sent(undone));
  };
  check(report.submit<NewFormulaCommand>("Gross", FormulaText{"2"}), "New Formula", 1010, 1010);
  check(report.submit<EditFormulaCommand>(net, FormulaText{"2"}), "Edit Formula", 1012, 1012);
  check(report.submit<RenameFormulaCommand>("Net", "Gross"), "Rename Formula", 1013, 1013);
  check(report.submit<NewParameterCommand>("Until", FieldType::Date, ParameterSettings()), "New Parameter",
        1015, 1015);
  check(report.submit<EditParameterCommand>("Since", FieldType::Date, ParameterSettings{.prompt = "?"}),
        "Edit Parameter", 1014, 1014);
  check(report.submit<RenameParameterCommand>("Since", "Until"), "Rename Parameter", 1017, 1017);
  check(report.submit<DeleteParameterCommand>("Since"), "Delete Parameter", 1016, 1016);
  check(report.submit<DeleteFormulaCommand>("Net"), "Delete Formula", 1011, 1011);
  // The one call here whose undo is expected to send another code than the command: 1057 when the
  // running total is made, 1056 when it goes.
  check(report.submit<NewRunningTotalCommand>("So far", sum), "New Running Total", 1057, 1056);

  RDSQLExpressionFieldDefinition* twice = nullptr;
  must(report.fields().GetSQLExpressionField("Twice", twice));
  SetSQLExpressionText(report.definition(), *twice, "Orders.Amount * 2");
  check(report.submit<NewSQLExpressionCommand>("Thrice", "Orders.Amount * 3"), "New SQL Expression", 1060,
        1060);
  check(report.submit<EditSQLExpressionCommand>("Twice", "Customers.Name"), "Edit SQL Expression", 1062,
        1062);
  // The edit to Customers.Name has been undone by check, so both the text and the type that
  // follows from it must be the first ones again.
  CHECK(twice->GetExpressionText() == "Orders.Amount * 2");
  CHECK(twice->GetValueType() == FieldType::Currency);
  check(report.submit<RenameSQLExpressionCommand>("Twice", "Double"), "Rename SQL Expression", 1063, 1063);
  check(report.submit<DeleteSQLExpressionCommand>("Twice"), "Delete SQL Expression", 1061, 1061);
}

TEST_CASE("a faulty formula that comes back tells the formulas that use its running total") {
  CommandsReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  const RDRunningTotalCondition always;
  must(report.submit<NewRunningTotalCommand>("So far", RunningTotalRequest{{&net}, always, always}));
  RDFormulaFieldDefinition& large = report.addFormula("Large", "{#So far} > 100");
  const FormulaReference used(nullptr, &large);
  // Net names itself here, so it is faulty. The next edit makes it the constant 2, and Large,
  // which reaches Net through the running total, no longer reads records.
  must(report.submit<EditFormulaCommand>(net, FormulaText{"{@Net} * 2"}));
  must(report.submit<EditFormulaCommand>(net, FormulaText{"2"}));
  CHECK_FALSE(large.GetProperties().UsesRecordData);
  // This brings back the faulty text, not the first one. Large must hear of it even so and count
  // as using record data again.
  must(report.document().Undo());
  CHECK(large.GetProperties().UsesRecordData);
}

TEST_CASE("an SQL expression that the database refuses is not made") {
  CommandsReport report;
  // The database has no such column. Besides the error, the lookup below shows that no half-made
  // field stays in the report.
  CHECK(report.submit<NewSQLExpressionCommand>("Bad", "Orders.Nothing") == error::sqlExpressionNotCompiled);
  CHECK(!report.fields().FindSQLExpressionFieldByName("Bad"));
}

TEST_CASE("a column whose values a parameter offers has its field, or the report would forget the link") {
  CommandsReport report;
  // Submits settings that link Land to a column and returns the link that was stored. The result
  // is a copy, since a lambda without a declared return type drops the reference, so a later edit
  // cannot change it.
  const auto offered = [&](const char* column, auto submit) {
    must(submit(ParameterSettings{.linkedFieldName = column}));
    const std::string& name = report.fields().FindParameterFieldByName("Land")->settings().linkedFieldName;
    // Both sides must agree: the link is empty exactly when the report has no field for the
    // column. For Customers.Country both are false, for Customers.Gone both are true.
    CHECK(name.empty() == !report.fields().FindDatabaseFieldByAnyName(column));
    return name;
  };
  const auto add = [&](const ParameterSettings& settings) {
    return report.submit<NewParameterCommand>("Land", FieldType::String, settings);
  };
  const auto edit = [&](const ParameterSettings& settings) {
    return report.submit<EditParameterCommand>("Land", FieldType::String, settings);
  };
  // This call makes Land, which the two edits after it need. A column that does not exist is no
  // error: the last edit succeeds and stores an empty link.
  CHECK(offered("Customers.Country", add) == "Customers.Country");
  CHECK(offered("Customers.Name", edit) == "Customers.Name");
  CHECK(offered("Customers.Gone", edit) == "");
}

TEST_CASE("a name that is taken is refused") {
  CommandsReport report;
  report.addFormula("Net", "1");
  report.addFormula("Gross", "2");
  // Names are compared without regard to case, so NET collides with Net.
  CHECK(report.submit<NewFormulaCommand>("NET", FormulaText{"3"}) == error::notSupported);
  CHECK(report.submit<RenameFormulaCommand>("Gross", "Net") == error::notSupported);
  // A closing brace ends a field's name in a formula's text, as in {@Net}, so a name cannot
  // contain one.
  CHECK(report.submit<RenameFormulaCommand>("Gross", "Gro}ss") == error::invalidName);
  // A formula does not collide with itself: Gross may become gross, though the two are equal when
  // case is ignored.
  CHECK(report.submit<RenameFormulaCommand>("Gross", "gross") == 0);
  CHECK(report.submit<RenameFormulaCommand>("None", "Some") == error::notSupported);
}

TEST_CASE("summaries and formats that follow a formula's type come back with it") {
  CommandsReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  RDFieldObject& object = report.addField(net);
  const RDFieldObject& total = report.addField(report.summary(net));
  // Looks the summary up anew at each call. A kept reference would dangle, because the summary
  // that stands at 0 first is gone once its object is cleared.
  auto operation = [&] {
    return report.fields().GetFieldAt<RDSummaryFieldDefinition>(0)->GetSummaryOperation();
  };
  must(object.SetHighlightingConditions({HighlightCondition{.value1 = "100"}}));
  object.SetToolTipText("without tax");

  // A text cannot be added up, so the summary turns from a sum into a count.
  must(report.submit<EditFormulaCommand>(net, FormulaText{"\"none\""}));
  CHECK(operation() == vrSTCount);
  must(report.submit<ClearObjectCommand>(total));  // The summary goes too, and a new one comes back.
  must(report.document().Undo());
  // The first undo brought back the object with a new summary; this one undoes the edit. It must
  // find that new summary and make it a sum, though the edit had changed the old one.
  must(report.document().Undo());
  CHECK(operation() == vrSTSum);
  CHECK(object.GetHighlightingConditions().size() == 1);
  CHECK(object.GetToolTipText() == "without tax");
}

TEST_CASE("a formula changes its type though a run still has the total of a cross-tab that is gone") {
  CommandsReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  RDReportObject& crossTab =
      addCrossTab(report.details(), {.rows = {"Orders.Date"}, .summaries = {{"@Net"}}});
  // Takes the part of the run. It still holds the summary after the cross-tab that used it has
  // been removed, so the edit and its undo must both get through with a total that no object
  // shows.
  const FieldReference ofRun(nullptr, report.fields().GetFields(FieldKind::Summary)[0], CountedAs::Hold);
  must(RemoveObject(report.definition(), crossTab));
  CHECK(report.submit<EditFormulaCommand>(net, FormulaText{"\"none\""}) == 0);
  CHECK(report.document().Undo() == 0);
}

TEST_CASE("a formula that names a total finds it again, once what that sums up is a number again") {
  CommandsReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  report.addField(report.summary(net));
  // Share has no link to the total in its text; it names it by what is summed up. While Net is a
  // text there is no such sum to find.
  const FormulaReference share(nullptr, &report.addFormula("Share", "{@Net} % Sum ({@Net})"));
  must(report.submit<EditFormulaCommand>(net, FormulaText{"\"none\""}));
  must(report.document().Undo());
  // One summary means that Share came back to the total already in the report, and that no second
  // sum of Net was made for it.
  CHECK(report.fields().GetFields(FieldKind::Summary).size() == 1);
}

TEST_CASE("summaries and groups that follow an SQL expression's type come back with it") {
  constexpr int32_t kMonthly = 4;
  CommandsReport report;
  // Makes the field and sets its text directly, not by a command, so the history holds nothing but
  // the edits made in the loop.
  const auto add = [&](const char* name, const char* text) -> RDSQLExpressionFieldDefinition& {
    RDSQLExpressionFieldDefinition* made = nullptr;
    must(report.fields().GetSQLExpressionField(name, made));
    SetSQLExpressionText(report.definition(), *made, text);
    return *made;
  };
  report.addField(report.summary(add("Net", "Orders.Amount * 2")));
  report.addGroup(add("Day", "Orders.Date"), kMonthly);
  add("Who", "Customers.Name");
  // This text is no valid SQL. The edits of Odd therefore start from a faulty field, and undo has
  // to bring that state back along with the maximum and the cross-tab's column.
  report.addField(report.summary(add("Odd", "nobody understands it"), 0, vrSTMaximum));
  addCrossTab(report.details(), {.rows = {"%Who"}, .columns = {"%Odd"}, .summaries = {"Orders.Id"}});
  const std::string stored = report.save();
  // The edits give fields other types under their users: the sum of Net meets a text, the monthly
  // group of Day has no date, and the cross-tab's row Who becomes a number. Odd gets a number
  // first and then a text.
  for (const auto& [name, text] : {std::pair("Net", "Customers.Name"),
                                   {"Day", "Customers.Name"},
                                   {"Who", "Orders.Amount"},
                                   {"Odd", "Orders.Amount"},
                                   {"Odd", "Customers.Name"}}) {
    must(report.submit<EditSQLExpressionCommand>(name, text));
    const std::string edited = report.save();
    must(report.document().Undo());
    CHECK(report.save() == stored);
    // Redo must give the same report as the first edit did. The undo after it returns to the
    // stored state, so that the next pair does not build on this one.
    must(report.document().Redo());
    CHECK(report.save() == edited);
    must(report.document().Undo());
  }
}

TEST_CASE("summaries of a faulty formula come back when a rename that mended it is undone") {
  CommandsReport report;
  report.addParameter("Limit", FieldType::Number);
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  const FieldReferenceTo<RDSummaryFieldDefinition> total(nullptr, &report.summary(net));
  // No parameter is called Least yet, so Net becomes faulty and its total stays a sum. The rename
  // of Limit mends Net, whose comparison gives a boolean, and then the total must become a count.
  must(report.submit<EditFormulaCommand>(net, FormulaText{"{Orders.Amount} > {?Least}"}));
  const FieldType type = total->GetValueType();
  for (int i = 0; i < 2; ++i) {
    // The first pass submits the rename and the second redoes it; the total must go from sum to
    // count and back in both.
    must(i ? report.document().Redo() : report.submit<RenameParameterCommand>("Limit", "Least"));
    CHECK(total->GetSummaryOperation() == vrSTCount);
    must(report.document().Undo());
    CHECK(total->GetSummaryOperation() == vrSTSum);
    CHECK(total->GetValueType() == type);
  }
}

TEST_CASE("a faulty formula compiles when the field comes that it lacked, and is as before without it") {
  CommandsReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  const FieldReferenceTo<RDSummaryFieldDefinition> total(nullptr, &report.summary(net));
  // There is no formula Label yet, so Net cannot compile and the total keeps its sum. Once Label
  // comes, Net is a text and the total a count.
  must(report.submit<EditFormulaCommand>(net, FormulaText{"{@Label} & \"!\""}));
  const std::string stored = report.save();
  for (int i = 0; i < 2; ++i) {
    must(i ? report.document().Redo() : report.submit<NewFormulaCommand>("Label", FormulaText{"\"many\""}));
    CHECK(net.IsCompiled());
    CHECK(total->GetSummaryOperation() == vrSTCount);
    // Label goes and Net is faulty again. The saved report must match the one from before Label
    // came, with what had followed Net's type taken back too.
    must(report.document().Undo());
    CHECK(report.save() == stored);
  }
}

TEST_CASE("a formula that rested on itself compiles when its running total takes another field") {
  CommandsReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  const FormulaReference used(nullptr, &net);
  const RDRunningTotalCondition always;
  must(report.submit<NewRunningTotalCommand>("So far", RunningTotalRequest{{&net}, always, always}));
  // A circle: So far sums up Net, and Net now names So far. The edit is accepted all the same and
  // leaves Net uncompiled.
  must(report.submit<EditFormulaCommand>(net, FormulaText{"{#So far} + 1"}));
  CHECK_FALSE(net.IsCompiled());
  const std::string stored = report.save();
  const RunningTotalRequest ofAmounts{{&report.field("Orders.Amount")}, always, always};
  // This breaks the circle from the other side. Net's own text is not touched, so it compiles only
  // if the command on the running total reaches the formulas that use it.
  must(report.submit<EditRunningTotalCommand>("So far", ofAmounts));
  CHECK(net.IsCompiled());
  must(report.document().Undo());
  // The inner parentheses make the comparison a plain bool, so a failure does not print two whole
  // reports.
  CHECK((report.save() == stored));
}

TEST_CASE("an unused formula that a new one lets compile is as before without it") {
  CommandsReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  must(net.Compile());
  // Net was compiled for Orders.Amount and now has a text that is not compiled yet. As nothing
  // uses Net, it stays in that state and is saved so.
  net.SetFormulaText("{Orders.Id} * 2");
  const std::string stored = report.save();
  must(report.submit<NewFormulaCommand>("Twice", FormulaText{"{@Net} * 2"}));
  const std::string withNew = report.save();
  // Twice names Net, so making it has compiled Net as well, and the column is now that of the
  // newer text. Undo must therefore put Net back too, and not merely remove Twice.
  CHECK(net.GetReferencedFields() == std::vector<RDFieldDefinition*>{&report.field("Orders.Id")});
  must(report.document().Undo());
  CHECK(report.save() == stored);
  must(report.document().Redo());
  CHECK(report.save() == withNew);
}

TEST_CASE("totals of each day hear when the group's field is no date any more, and when it is one again") {
  CommandsReport report;
  RDFormulaFieldDefinition& day = report.addFormula("Day", "{Orders.Date}");
  must(day.Compile());
  report.addGroup(day);
  RDFormulaFieldDefinition& total = report.addFormula("Total", "Sum ({Orders.Quantity}, {@Day}, \"daily\")");
  const FieldReference used(nullptr, &total);
  REQUIRE(total.IsCompiled());
  // Total adds up by day, which needs a date. With Day as a text it stops compiling, although its
  // own text is unchanged, so the edit must reach it through the group's field.
  must(report.submit<EditFormulaCommand>(day, FormulaText{"\"none\""}));
  CHECK_FALSE(total.IsCompiled());
  must(report.document().Undo());
  CHECK(total.IsCompiled());
}

TEST_CASE("groups and texts treat a date as before, once its formula has that type again") {
  constexpr int32_t kMonthly = 4;
  CommandsReport report;
  RDFormulaFieldDefinition& day = report.addFormula("Day", "{Orders.Date}");
  must(day.Compile());
  const RDGroupOptions& group = report.addGroup(day, kMonthly).GetGroupOptions();
  REQUIRE(group.GetCondition() == kMonthly);
  RDFormulaFieldDefinition& total =
      report.addFormula("Total", "Sum ({Orders.Quantity}, {@Day}, \"monthly\")");
  const FieldReference used(nullptr, &total);
  REQUIRE(total.IsCompiled());
  auto made = RDTextObject::CreateWithText(&report.details(), "On ", report.font());
  made->GetParagraphs()[0]->AddElement(makeRef<RDFieldElement>(day, report.font()));
  // The element was added to the paragraph and not through the text object, so the index is
  // rebuilt before GetFieldElement asks for it.
  made->RebuildFieldIndex();
  RDFieldElement& shown = *report.add(std::move(made)).GetFieldElement(0);
  RDFieldFormat format = shown.GetFieldFormat();
  // The indent is set in the string part of the format while Day is still a date. It must survive
  // the time as a text and the way back.
  format.string.edit().leftIndent = 300;
  shown.SetFieldFormat(format);

  must(report.submit<EditFormulaCommand>(day, FormulaText{"\"none\""}));
  // A text has no months, so the group's condition drops from 4 to 0, and Total, which asks for
  // "monthly", no longer compiles. The undo has to restore the condition as well, or Total would
  // find no monthly group.
  CHECK(group.GetCondition() == 0);
  CHECK_FALSE(total.IsCompiled());
  must(report.document().Undo());
  CHECK(group.GetCondition() == kMonthly);
  CHECK(total.IsCompiled());
  CHECK((*shown.GetFieldFormat().string).leftIndent == 300);
}

TEST_CASE("a group for each change of a boolean is sorted once its formula has become a text") {
  constexpr int32_t kOnChangeToYes = 1;
  CommandsReport report;
  RDFormulaFieldDefinition& large = report.addFormula("Large", "{Orders.Quantity} > 2");
  must(large.Compile());
  const RDGroupOptions& group = report.addGroup(large, kOnChangeToYes, vrOriginalOrder).GetGroupOptions();
  // A group that begins at each change to Yes depends on the records as they come, so this
  // condition goes with the original order.
  REQUIRE(group.NeedsOriginalOrder());
  must(report.submit<EditFormulaCommand>(large, FormulaText{"{Customers.Country}"}));
  // That condition means nothing for a text: it becomes 0, and the order that came with it gives
  // way to ascending. Undo must bring back the pair, 1 and the original order.
  CHECK(group.GetCondition() == 0);
  CHECK(group.GetSortDirection() == vrAscendingOrder);
  must(report.document().Undo());
  CHECK(group.GetCondition() == kOnChangeToYes);
  CHECK(group.GetSortDirection() == vrOriginalOrder);
}

TEST_CASE("a cross-tab looks as before, once its formulas have their types again") {
  constexpr int32_t kMonthly = 4;
  CommandsReport report;
  RDFormulaFieldDefinition &day = report.addFormula("Day", "{Orders.Date}"),
                           &net = report.addFormula("Net", "{Orders.Amount} * 2");
  for (RDFormulaFieldDefinition* formula : {&day, &net}) must(formula->Compile());
  const RDCrossTabDefinition& grid =
      addCrossTab(report.details(), {.rows = {{"@Day", kMonthly}},
                                     .columns = {"Customers.Country"},
                                     .summaries = {{"@Net", vrSTMaximum}, "@Net"}})
          .GetDefinition();
  RDFieldObject& cell = *grid.GetCellAt(0)->GetObjectAt(0);
  must(cell.SetHighlightingConditions({HighlightCondition{.value1 = "100"}}));
  RDFieldFormat format = *cell.GetFieldFormat();
  format.number.edit().decimalPlaces = 5;
  must(cell.SetFieldFormat(format));
  cell.SetToolTipText("In euros");
  const std::string before = report.save();

  // Day makes the rows and Net the values in the cells, so the two edits strike different parts of
  // the grid.
  for (RDFormulaFieldDefinition* formula : {&day, &net}) {
    CAPTURE(formula->GetName());
    must(report.submit<EditFormulaCommand>(*formula, FormulaText{"\"none\""}));
    // The report has to differ here, or the comparison after the undo would prove nothing.
    CHECK(report.save() != before);
    must(report.document().Undo());
    CHECK((report.save() == before));
  }
}

TEST_CASE("a deleted formula holds its columns again when it comes back") {
  CommandsReport report;
  must(report.submit<NewFormulaCommand>("Net", FormulaText{"{Orders.Amount} * 2"}));
  const std::string before = report.save();
  must(report.submit<DeleteFormulaCommand>("Net"));
  must(report.document().Undo());
  // Purging drops fields that nothing refers to. If the restored formula did not hold
  // Orders.Amount again, the column would go now and the saved report would differ.
  report.definition().PurgeUnusedFields();
  CHECK((report.save() == before));
}

TEST_CASE("a formula that nothing uses still names a field whose deletion is undone") {
  CommandsReport report;
  const RDRunningTotalCondition always;
  const RunningTotalRequest sum{{&report.field("Orders.Amount")}, always, always};
  must(report.submit<NewRunningTotalCommand>("So far", sum));
  RDFormulaFieldDefinition& more = report.addFormula("More", "{#So far} + 1");
  // Nothing uses More, so it is compiled by hand; from this it knows the running total as a field
  // it refers to.
  must(more.Compile());
  must(report.submit<DeleteRunningTotalCommand>("So far"));
  // The text still says {#So far}, but the reference to the deleted field is gone. Undo must make
  // it again, though no object or formula asks for More.
  CHECK(more.GetReferencedFields().empty());
  must(report.document().Undo());
  CHECK(more.GetReferencedFields() == std::vector{&report.field("#So far")});
}

TEST_CASE("a rename that is undone spares texts that had the new name all along") {
  CommandsReport report;
  report.addFormula("Net", "1");
  // Old names Gross before there is such a formula. After the rename it reads just like User,
  // {@Gross} + 1, so undo cannot tell from the texts alone which of them to change back.
  const RDFormulaFieldDefinition& old = report.addFormula("Old", "{@Gross} + 1");
  const RDFormulaFieldDefinition& user = report.addFormula("User", "{@net} + 1");
  must(report.submit<RenameFormulaCommand>("Net", "Gross"));
  CHECK(user.GetFormulaText() == "{@Gross} + 1");
  must(report.document().Undo());
  CHECK(old.GetFormulaText() == "{@Gross} + 1");
  // The small n is back as it was typed. Putting the old name in place of the new one would have
  // given {@Net}.
  CHECK(user.GetFormulaText() == "{@net} + 1");
}

TEST_CASE("groups keep their order when the formula on which they rest is renamed") {
  CommandsReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  must(net.Compile());
  const RDGroupOptions& group = report.addGroup(net).GetGroupOptions();
  const std::string before = report.save();
  must(report.submit<RenameFormulaCommand>("Net", "Gross"));
  // The group's order has a formula of its own that rests on Net, so it must follow the rename to
  // compile.
  CHECK(group.GetSpecifiedOrderFormula()->IsCompiled());
  must(report.document().Undo());
  CHECK((report.save() == before));
}

TEST_CASE("booleans that are asked for in one group are exclusive together") {
  CommandsReport report;
  const ParameterSettings grouped{.placeInGroup = true, .groupNumber = 1, .exclusiveGroup = false};
  report.addParameter("A", FieldType::Boolean, grouped);
  const auto& b = report.addParameter("B", FieldType::Boolean, grouped);
  const auto& text = report.addParameter("Text", FieldType::String, grouped);

  ParameterSettings exclusive = grouped;
  exclusive.exclusiveGroup = true;
  // Text asks for the same group number but is no boolean. It keeps its own flag and passes
  // nothing on to B.
  must(report.submit<EditParameterCommand>("Text", FieldType::String, exclusive));
  CHECK(text.settings().exclusiveGroup);
  CHECK(!b.settings().exclusiveGroup);
  // A is a boolean, so its flag goes to B as well, and the undo must take it back from B, though
  // the command named A alone.
  must(report.submit<EditParameterCommand>("A", FieldType::Boolean, exclusive));
  CHECK(report.sent(ChangeParameterOptions));
  CHECK(b.settings().exclusiveGroup);
  must(report.document().Undo());
  CHECK(!b.settings().exclusiveGroup);
}

TEST_CASE("deleting a field that only the records of the last run hold can be undone") {
  CommandsReport report;
  // A reference counted as a hold is not a use: the parameter can be deleted with one undoable
  // step, and the deletion empties the reference. Since would end the history if an object showed
  // it, as the next test has it.
  const FieldReference held(nullptr, &report.addParameter("Since", FieldType::Date), CountedAs::Hold);
  const std::string before = report.save();
  must(report.submit<DeleteParameterCommand>("Since"));
  CHECK_FALSE(held);
  REQUIRE(report.undoNames().size() == 1);
  must(report.document().Undo());
  CHECK(report.save() == before);
}

TEST_CASE("deleting a parameter in use cannot be undone") {
  CommandsReport report;
  report.addField(report.addParameter("Since", FieldType::Date));
  // The object that shows Since goes with it, and the history is emptied, so there is nothing left
  // to undo.
  must(report.submit<DeleteParameterCommand>("Since"));
  CHECK(report.undoNames().empty());
  CHECK(report.details().GetObjects().GetSize() == 0);
}

TEST_CASE("a field's users let go before it is deleted, and the history ends") {
  CommandsReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "1");
  report.addField(net);
  // Puts a step into the history, so that finding it empty below shows that the next command
  // cleared it.
  must(report.submit<NewFormulaCommand>("Gross", FormulaText{"2"}));
  must(report.submit<FieldDefinitionCommand>(net));
  CHECK(report.undoNames().empty());
  // The object has let go of Net, but Net itself is still there to be asked: the command prepares
  // a deletion and does not carry it out.
  CHECK(!net.IsUsed());
}

TEST_CASE("a running total that would rest on itself is refused, and what shows the old one stays") {
  CommandsReport report;
  const RDRunningTotalCondition always;
  must(report.submit<NewRunningTotalCommand>(
      "Most", RunningTotalRequest{{&report.field("Orders.Amount"), vrSTMaximum}, always, always}));
  RDFieldObject& object = report.addField(*report.fields().FindRunningTotalFieldByName("Most"));
  must(object.SetHighlightingConditions({HighlightCondition{.value1 = "100"}}));
  object.SetToolTipText("until now");
  RDFormulaFieldDefinition& label = report.addFormula("Label", "if {#Most} > 1 then \"many\" else \"few\"");
  must(label.Compile());
  // Label names Most, so a maximum of Label would make Most rest on itself.
  CHECK(report.submit<EditRunningTotalCommand>("Most",
                                               RunningTotalRequest{{&label, vrSTMaximum}, always, always}));
  // Highlighting suits numbers, and Label is a text. Had the command switched the type before it
  // refused, the object would have lost its conditions.
  CHECK(object.GetHighlightingConditions().size() == 1);
  CHECK(object.GetToolTipText() == "until now");
}

}  // namespace vr

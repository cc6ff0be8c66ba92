/*
 * Drives SelectionEditor against small reports: stored selection formulas are read as one
 * condition per field, a condition is changed through Save, and the resulting formula text is
 * compared exactly. EditedSelection stores both formulas before it creates the editor; after that,
 * show() picks the current field, Save() replaces its condition, and records() or groups() return
 * the text. Save and SetText give 0 on success. The last case builds the editor for a named group
 * instead, where the conditions are alternatives joined by "or" rather than terms of a selection.
 */
#include "report/definition/selection_editor.h"

#include <doctest/doctest.h>

#include "support/test_report.h"
#include "support/user_in.h"

using namespace vr;
using Entry = ConditionEntry;

namespace {

// A report together with the editor of its selections. The editor is an optional so that it can be
// created after the formulas are stored, and destroyed with reset() while the report lives on.
struct EditedSelection : TestReport {
  explicit EditedSelection(const char* records, const char* groups = "") {
    auto& formulas = definition();
    must(formulas.SetSelectionFormula(*formulas.GetRecordSelectionFormula(), records, FLSyntax::Vantrel));
    must(formulas.SetSelectionFormula(*formulas.GetGroupSelectionFormula(), groups, FLSyntax::Vantrel));
    // Must come after both formulas are set, because the editor takes its conditions from the
    // definition it is given here.
    editor.emplace(definition());
  }

  // Finds or adds the field's condition, and makes it the current one.
  const Entry& show(std::string_view name) {
    editor->Select(editor->AddField(field(name)));
    REQUIRE(editor->GetCurrent());
    return editor->GetEntry();
  }
  // Puts a space after each name, the last one too, so expected texts end with a space.
  std::string fieldNames() const {
    std::string names;
    for (size_t i = 0; i < editor->GetCount(); ++i) names += editor->GetField(i).GetFormulaName() + " ";
    return names;
  }
  // Returns the editor's own text. The report's formula can differ from it, since saving a
  // condition leaves the report as it was.
  const std::string& records() const { return editor->GetText(SelectionEditor::Records); }
  const std::string& groups() const { return editor->GetText(SelectionEditor::Groups); }

  std::optional<SelectionEditor> editor;
};

// Joins the number of the kind with the values, so one comparison covers both: Between with two
// amounts becomes "7 $10.00 $20.00". The formula text of the entry is not included.
std::string textOfEntry(const Entry& entry) {
  std::string text = std::to_string(int(entry.kind));
  for (auto& value : entry.values) text += " " + value;
  return text;
}

}  // namespace

TEST_CASE("Each field of a selection has one condition") {
  EditedSelection report(
      "{Orders.Amount} >= 10 and\r\n{Customers.Country} = \"Chile\" and {Orders.Amount} <= 20 // both\r\n");
  // Fields stand in the order of their first mention, and Orders.Amount is listed once although
  // two terms name it.
  CHECK(report.fieldNames() == "Orders.Amount Customers.Country ");
  CHECK(textOfEntry(report.show("Customers.Country")) == "1 Chile");
  // The terms >= 10 and <= 20 are read together as one Between, which is kind 7.
  CHECK(textOfEntry(report.show("Orders.Amount")) == "7 $10.00 $20.00");
  // The text of an entry gathers the field's own terms only, joined anew with "and" and a line
  // break; the term on the country and the trailing remark are not part of it.
  CHECK(report.editor->GetEntry().text == "{Orders.Amount} >= 10 and\r\n{Orders.Amount} <= 20");

  SUBCASE("What was not changed keeps its text") {
    const std::string before = report.records();
    // Saves a copy of the current entry. An equal entry must leave the whole text alone, including
    // the order of the terms and the remark, instead of writing it anew.
    CHECK(report.editor->Save(Entry(report.editor->GetEntry())) == 0);
    CHECK(report.records() == before);
  }
  SUBCASE("A new condition stands at the end") {
    CHECK(report.editor->Save({RangeKind::Less, {"30"}}) == 0);
    // Both old terms on the amount are gone, the untouched term moves up, and the new one follows
    // it. The typed 30 is written as currency.
    CHECK(report.records() == "{Customers.Country} = \"Chile\" and\r\n{Orders.Amount} < $30.00");
    CHECK(textOfEntry(report.editor->GetEntry()) == "3 $30.00");
  }
  SUBCASE("Any value leaves no condition") {
    CHECK(report.editor->Save({}) == 0);
    CHECK(report.records() == "{Customers.Country} = \"Chile\"");
    // The field stays in the list without a condition until RemoveCurrent takes it off.
    CHECK(report.editor->GetCount() == 2);
    CHECK(report.editor->RemoveCurrent() == 0);
    CHECK(report.fieldNames() == "Customers.Country ");
  }
  SUBCASE("What does not compile changes nothing") {
    const std::string before = report.records();
    // "abc" is no amount, so Save returns an error, leaves it as the current error and keeps the
    // old text.
    CHECK(report.editor->Save({RangeKind::Equal, {"abc"}}) != 0);
    CHECK(QMGetCurrentError());
    CHECK(report.records() == before);
  }
  SUBCASE("Formula text may be about other fields") {
    CHECK(report.editor->Save({RangeKind::Formula, {}, "{Orders.Amount} > 5 or {Orders.Id} = 1 // new"}) ==
          0);
    // The "or" needs parentheses to be joined by "and". The closing one goes on a new line,
    // because the remark runs to the end of its line and would swallow it.
    CHECK(report.records() ==
          "{Customers.Country} = \"Chile\" and\r\n({Orders.Amount} > 5 or {Orders.Id} = 1 // new\r\n)");
    // Orders.Amount keeps its first place in the list although its term now stands last in the
    // text; Orders.Id is new and comes at the end.
    CHECK(report.fieldNames() == "Orders.Amount Customers.Country Orders.Id ");
    // The term names two fields, so it can't be shown as a condition on one of them. Save then
    // still returns 0, but the text keeps its end.
    CHECK(!report.editor->IsEditable());
    CHECK(report.editor->Save({RangeKind::Equal, {"1"}}) == 0);
    CHECK(report.records().ends_with("new\r\n)"));
  }
}

TEST_CASE("A condition is joined to alternatives as a whole") {
  EditedSelection report("{Orders.Id} = 1 or {Orders.Id} > 2");
  report.show("Orders.Shipped");
  CHECK(report.editor->Save({RangeKind::True}) == 0);
  // "and" binds more tightly than "or". Without the parentheses an order with Id 1 would be
  // selected even if it was not shipped.
  CHECK(report.records() == "({Orders.Id} = 1 or {Orders.Id} > 2) and\r\n{Orders.Shipped}");
}

TEST_CASE("Values that a person did not touch stay as exact as they were") {
  EditedSelection report("{Orders.Amount} in [1.2345, 2] and {Orders.Stamp} = Date (2001, 2, 3)");
  // The amount shows as many decimals as it needs, $1.2345 beside $2.00, so that saving the shown
  // text does not round it.
  CHECK(textOfEntry(report.show("Orders.Amount")) == "9 $1.2345 $2.00");
  CHECK(report.editor->Save({RangeKind::OneOf, {"3", "$1.2345"}}) == 0);
  CHECK(report.records().ends_with("{Orders.Amount} in [$3.00, $1.2345]"));
  // A copy, since the following Save changes the editor's entry while these values are passed to
  // it.
  const Entry day = report.show("Orders.Stamp");
  CHECK(report.editor->Save({RangeKind::NotEqual, day.values}) == 0);
  // The value stays a Date after its trip through the shown text and does not become a DateTime.
  CHECK(report.records().ends_with("{Orders.Stamp} <> Date (2001, 02, 03)"));
}

TEST_CASE("Conditions on summaries select groups") {
  EditedSelection report("{Orders.Id} > 0");
  report.addGroup(report.field("Customers.Country"));
  // The summary belongs to group level 1, so the group on the country has to be added first.
  auto& sum = report.summary(report.field("Orders.Amount"), 1);
  const FieldReference used(nullptr, &sum);
  report.editor->Select(report.editor->AddField(sum));
  CHECK(report.editor->Save({RangeKind::Greater, {"100"}}) == 0);
  // A condition on a summary goes to the group selection, and the record selection stays as it
  // was.
  CHECK(report.groups() == "Sum ({Orders.Amount}, {Customers.Country}) > $100.00");
  CHECK(report.records() == "{Orders.Id} > 0");
  // A summary made without a group level can't be added, nor can the notes field: AddField gives
  // an empty result for both.
  CHECK(!report.editor->AddField(report.summary(report.field("Orders.Amount"))));
  CHECK(!report.editor->AddField(report.field("Orders.Notes")));

  // With true as the second argument, even a plain database field belongs to the group selection.
  SelectionEditor groupsOnly(report.definition(), true);
  CHECK(groupsOnly.SelectionOf(report.field("Orders.Id")) == SelectionEditor::Groups);
}

TEST_CASE("A selection that assigns variables is edited as text") {
  EditedSelection report("numberVar least := 2; {Orders.Id} > least");
  // The assignment keeps the record selection from being split into conditions, so no field is
  // listed. The empty group selection still counts as one made of conditions.
  CHECK(!report.editor->HasConditions(SelectionEditor::Records));
  CHECK(report.editor->HasConditions(SelectionEditor::Groups));
  CHECK(report.editor->GetCount() == 0);
  // The field can be added and made current all the same, but its condition can't be edited.
  report.show("Orders.Id");
  CHECK(!report.editor->IsEditable());
  CHECK(report.editor->SetText(SelectionEditor::Records, "{Orders.Id} > ") != 0);
  CHECK(report.editor->SetText(SelectionEditor::Records, "{Orders.Id} > 2") == 0);
  // The accepted text is split at once, and the current entry shows it without another Select:
  // kind 4 with the value 2.
  CHECK(textOfEntry(report.editor->GetEntry()) == "4 2");
}

TEST_CASE("Dates of a selection keep their days where new date fields show none") {
  const UserIn region("en_US");
  // A copy of the default format; the change counts only once StoreDefault puts it back, which has
  // to happen before the reports are made.
  RDFieldFormat march = *RDDefaultFieldFormats::GetInstance().GetFormatForValueType(FieldType::Date);
  march.date.edit().ApplyWindowsPicture("MMMM yyyy");
  RDDefaultFieldFormats::GetInstance().StoreDefault(march, FieldType::Date);
  const struct {
    const char* before;
    std::vector<std::string> values;
    const char* after;
  } cases[] = {
      {"{Orders.Date} in [Date (2001, 3, 5), Date (2001, 3, 20)]",
       {"3/5/2001", "3/20/2001", "4/1/2001"},
       "{Orders.Date} in [Date (2001, 03, 05), Date (2001, 03, 20), Date (2001, 04, 01)]"},
      {"{Orders.Date} in Date (2001, 3, 1) to Date (2001, 3, 31)",
       {"2/1/2001", "3/31/2001"},
       "{Orders.Date} in Date (2001, 02, 01) to Date (2001, 03, 31)"},
  };
  for (const auto& test : cases) {
    EditedSelection report(test.before);
    // Copied so that the values can be replaced while the kind read from the formula, a list or a
    // range, stays.
    Entry entry = report.show("Orders.Date");
    entry.values = test.values;
    CHECK(report.editor->Save(entry) == 0);
    CHECK(report.records() == test.after);
  }
}

TEST_CASE("Where money has other separators than plain numbers, an amount is typed with either") {
  const UserIn region("fr_CH");
  // Decimal comma, decimal point and currency sign all have to give the same amount of 24.95.
  for (const char* typed : {"24,95", "24.95", "24.95 CHF"}) {
    EditedSelection report("");
    report.show("Orders.Amount");
    CHECK(report.editor->Save({RangeKind::Equal, {typed}}) == 0);
    CHECK(report.records() == "{Orders.Amount} = $24.95");
  }
}

TEST_CASE("A day that is compared with moments stands for all of it") {
  // A value typed without a time is written as a Date and one with a time as a DateTime, while a
  // parameter is written by its name.
  const struct {
    Entry entry;
    const char* formula;
  } cases[] = {
      {{RangeKind::Equal, {"2/28/2001"}}, "{Orders.Stamp} = Date (2001, 02, 28)"},
      {{RangeKind::GreaterOrEqual, {"2/28/2001"}}, "{Orders.Stamp} >= Date (2001, 02, 28)"},
      {{RangeKind::Between, {"2/1/2001", "2/28/2001"}},
       "{Orders.Stamp} in Date (2001, 02, 01) to Date (2001, 02, 28)"},
      {{RangeKind::Less, {"2/28/2001 9:30:00AM"}}, "{Orders.Stamp} < DateTime (2001, 02, 28, 09, 30, 00)"},
      {{RangeKind::GreaterOrEqual, {"{?Since}"}}, "{Orders.Stamp} >= {?Since}"},
  };
  for (const auto& test : cases) {
    EditedSelection report("");
    // The parameter must exist before Save, or {?Since} would not compile.
    report.addParameter("Since", FieldType::Date);
    report.show("Orders.Stamp");
    CHECK(report.editor->Save(test.entry) == 0);
    CHECK(report.records() == test.formula);
    // Only the kind is compared on reading back, as the shown form of the values may differ from
    // what was typed.
    CHECK(textOfEntry(report.editor->GetEntry()).starts_with(std::to_string(int(test.entry.kind))));
  }
}

TEST_CASE("The report does not change while its selections are edited") {
  EditedSelection report("{Orders.Id} > 1");
  // Setting up the report may have marked it as modified, so the mark is cleared before the first
  // copy is taken.
  report.document().SetModified(false);
  const std::string before = report.save();
  report.show("Customers.Country");
  CHECK(report.editor->Save({RangeKind::OneOf, {"Chile", "{?Unknown}"}}) != 0);
  CHECK(report.editor->Save({RangeKind::OneOf, {"Chile", "Sweden"}}) == 0);
  // The editor is destroyed before the comparison, so the test also covers that closing it writes
  // nothing to the report.
  report.editor.reset();
  CHECK(report.save() == before);
  CHECK(!report.document().IsModified());
}

TEST_CASE("A named group has a condition for each alternative") {
  TestReport report;
  RDFieldDefinition& country = report.field("Customers.Country");
  SelectionEditor group(report.definition(), country, "");
  // Even an empty text has one alternative, of kind Any, so there is something to fill in.
  CHECK(group.GetCount() == 1);
  group.Select(0);
  CHECK(int(group.GetEntry().kind) == int(RangeKind::Any));
  CHECK(group.Save({RangeKind::StartsWith, {"C"}}) == 0);
  CHECK(group.AddAlternative() == 0);
  CHECK(group.GetCurrent() == 1);
  // The new alternative still admits any value, and joined by "or" it makes the first one
  // pointless. The whole text is therefore just the field compared with itself.
  CHECK(group.GetTextOfGroup() == "{Customers.Country} = {Customers.Country}");
  CHECK(group.Save({RangeKind::Equal, {"Sweden"}}) == 0);
  CHECK(group.GetTextOfGroup() ==
        "{Customers.Country} startswith \"C\" or\r\n{Customers.Country} = \"Sweden\"");
  group.Select(0);
  CHECK(textOfEntry(group.GetEntry()) == "21 C");
  CHECK(group.Save({RangeKind::Equal, {"Chile"}}) == 0);
  // A changed alternative keeps its place, unlike a changed condition of a record selection, which
  // moves to the end.
  CHECK(group.GetTextOfGroup() == "{Customers.Country} = \"Chile\" or\r\n{Customers.Country} = \"Sweden\"");
}

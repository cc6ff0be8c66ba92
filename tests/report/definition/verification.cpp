/*
 * Checks how a report follows its database when that is verified, and what the checks on opening,
 * running and saving answer. The cases alter columns, tables or server answers of a test database,
 * call VerifyDatabase, and see whether fields, formulas, groups and subreports came along. Dialogs
 * are scripted, so their answers have to be queued before the call that shows them, and
 * DialogScript::failures() must be empty afterwards. Other cases are tables whose rows prepare a
 * fresh report and name the expected result.
 */
#include "report/definition/verification.h"

#include <doctest/doctest.h>

#include "platform/base/block.h"
#include "platform/window/script.h"
#include "report/definition/run_checks.h"
#include "report/definition/stored_design.h"
#include "report/fields/sample_picture.h"
#include "support/cross_tab.h"
#include "support/full_report.h"

using namespace vr;

TEST_CASE("An unchanged database is up to date") {
  TestReport report;
  DialogScript::answer("The database is up to date.", IDOK);
  CHECK(VerifyDatabase(report.definition()) == 0);
  CHECK(DialogScript::failures() == "");
  // Verifying alone must not mark the report as modified when nothing differs.
  CHECK(!report.document().IsModified());
}

TEST_CASE("Verifying follows a renamed column, and compiles again") {
  TestReport report;
  FormulaReference twice(nullptr, &report.addFormula("Twice", "{Orders.Amount} * 2"));
  // A reference into the database itself, so the new name and type below change what the report
  // will find, while the report still knows the column as Amount.
  FieldDescription& amount = report.database().column("Orders.Amount");
  amount.name = "Total";
  amount.type = FieldType::Number;
  // Nothing passes this on: it works by being alive during the verification, so it has to be
  // declared before the call and stay in scope.
  const MappedColumns mapping = {{"Amount", "Total"}};
  DialogScript::answer("has changed", IDOK);
  DialogScript::answer("The database is now up to date.", IDOK);
  CHECK(VerifyDatabase(report.definition()) == 0);
  CHECK(twice->GetFormulaText() == "{Orders.Total} * 2");
  CHECK(twice->IsCompiled());
  // The formula's own type follows the column's new one, which shows that it was really compiled
  // again and not just given a new text.
  CHECK(twice->GetValueType() == FieldType::Number);
  CHECK(report.document().IsModified());
  CHECK(!report.definition().IsBusy());
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Fields that were mapped onto one column follow it, and go with it") {
  TestReport report;
  const TestDatabase database = report.database();
  const auto verify = [&] {
    CHECK(VerifyDatabase(report.definition(), {.silently = true}) == 0);
  };
  // Only a verification uses the column whose values a parameter offers.
  report.addParameter("Limit", report.field("Orders.Amount").GetValueType(),
                      {.linkedFieldName = "Orders.Amount"});
  const FieldReference discount(nullptr, &report.field("Orders.Discount"));
  {
    // Both removed columns are mapped onto Quantity, so from here on several fields stand for one
    // column. The block ends this mapping before the next one begins.
    const MappedColumns mapping = {{"Amount", "Quantity"}, {"Discount", "Quantity"}};
    database.removeColumn("Orders.Amount");
    database.removeColumn("Orders.Discount");
    verify();
  }
  {
    // Discount has to follow although the mapping names only Quantity, the column it was put on in
    // the step before.
    const MappedColumns mapping = {{"Quantity", "Pieces"}};
    database.column("Orders.Quantity").name = "Pieces";
    verify();
  }
  CHECK(discount->GetFormulaName() == "Orders.Pieces");
  // An empty mapping offers no substitute for the removed column, so the field is deleted and the
  // reference to it becomes empty.
  const MappedColumns none;
  database.removeColumn("Orders.Pieces");
  verify();
  CHECK(!discount);
  CHECK(report.save() != "");  // A field without its column makes it fail.
}

TEST_CASE("A group keeps its condition when its column's new type has it too") {
  // A condition that the new type knows too is kept by name. Otherwise the group falls back: "by
  // minute" on a DateTime becomes "daily" once the column is a Date, and a String has no named
  // condition, which gives an empty name.
  struct {
    FieldType before, after;
    std::string_view condition, kept;
  } const cases[] = {
      {FieldType::Date, FieldType::DateTime, "quarterly", "quarterly"},
      {FieldType::DateTime, FieldType::Date, "annually", "annually"},
      {FieldType::DateTime, FieldType::Time, "by minute", "by minute"},
      {FieldType::DateTime, FieldType::Date, "by minute", "daily"},
      {FieldType::Date, FieldType::String, "monthly", ""},
  };
  for (const auto& c : cases) {
    CAPTURE(c.condition);
    TestReport report;
    FieldDescription& column = report.database().column("Orders.Date");
    RDFieldDefinition& field = report.field("Orders.Date");
    auto changeType = [&](FieldType type) {
      column.type = type;
      // Types without a fixed size, such as String, get a length of 20.
      column.length = FixedSizeOf(type) ? FixedSizeOf(type) : 20;
      DialogScript::answer("has changed", IDOK);
      DialogScript::answer("The database is now up to date.", IDOK);
      REQUIRE(VerifyDatabase(report.definition()) == 0);
    };
    // Brings the column to the row's starting type by a verification of its own. The group is
    // added only afterwards, so that just the second change acts on its condition.
    if (field.GetValueType() != c.before) changeType(c.before);
    RDGroupOptions& group = report.addGroup(field).GetGroupOptions();
    group.SetCondition(LookupGroupConditionName(c.condition, c.before).value());
    changeType(c.after);
    CHECK(GetGroupConditionName(field.GetValueType(), group.GetCondition()) == c.kept);
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("What has changed in one table holds although another one is missing") {
  TestReport report;
  const TestDatabase database = report.database();
  database.options().morePrintEngineErrorMessages = false;
  const FieldReference amount(nullptr, &report.field("Orders.Amount"));
  CHECK(!report.document().IsModified());
  database.column("Orders.Amount").name = "Total";
  // Customers disappears while Orders only has a renamed column. The verification fails for the
  // first, but must keep what it did for the second.
  std::erase_if(database.server().tables, [](auto& table) { return table.name == "Customers"; });
  const MappedColumns mapping = {{"Amount", "Total"}};
  CHECK(VerifyDatabase(report.definition(), {.silently = true}) != 0);
  CHECK(amount->GetFormulaName() == "Orders.Total");
  CHECK(report.document().IsModified());
}

TEST_CASE("Subreports are verified unless the user cancels") {
  const struct {
    std::optional<DriverCode>
        main;  // What its changed table answers to being opened. Nothing: it is unchanged.
    ErrorCode result;
    bool reachesSubreport;
  } cases[] = {
      {{}, 0, true},
      {DriverCode::Ok, 0, true},
      {DriverCode::NotSupported, error::notSupported, true},
      {DriverCode::UserCancelled, 0, false},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    TestReport report;
    report.database().options().morePrintEngineErrorMessages = false;
    const TestDatabase subreport(addSubreport(report.document()).GetDatabaseDefinition());
    // A longer column makes the subreport differ from its database, and it stays that way until a
    // verification gets to it.
    subreport.column("Customers.Name").length = 60;
    if (c.main) {
      // Only a changed table is opened again, so the server's answer counts only in the rows that
      // change the main report too.
      report.database().column("Customers.Name").length = 60;
      report.database().server().openAnswer = *c.main;
    }
    CHECK(VerifyDatabase(report.definition(), {.silently = true}) == c.result);
    // Still being changed means the verification never got there. An unsupported table does not
    // stop it from going on to the subreport, whereas a cancelling user does.
    CHECK(subreport.definition().HasChanged() != c.reachesSubreport);
    // An error is reported once. Cancelling gives 0 and reports nothing.
    CHECK(report.errors == (c.result ? std::vector{c.result} : std::vector<ErrorCode>()));
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("An older OLAP report is offered for verifying until the user agrees") {
  TestReport report;
  report.definition().settings.dataKind = 16;
  report.document().fileVersion = kOlderFileVersion;
  FieldReference use(nullptr, &report.field("Customers.Name"));
  // Declining leaves the question open, so the next call asks again. Agreeing settles it: the last
  // call has no answer queued and must show no dialog.
  DialogScript::answer("Verify Database", IDCANCEL);
  CHECK(CheckOnOpen(report.definition()) == error::userCancelled);
  DialogScript::answer("Verify Database", IDOK);
  DialogScript::answer("up to date", IDOK);
  CHECK(CheckOnOpen(report.definition()) == 0);
  CHECK(CheckOnOpen(report.definition()) == 0);
  CHECK(DialogScript::failures() == "");

  // A level in the name counts when nothing or "(long)" follows it; with "(short)" the name is
  // treated as if it had none.
  const std::pair<const char*, bool> names[] = {{"Market", true},
                                                {"Market, level 1", false},
                                                {"Market, level 1 (short)", true},
                                                {"Market, level 1 (long)", false}};
  for (auto [name, lacksLevel] : names) {
    use->SetName(name);
    CHECK(HasFieldsWithoutLevelNames(report.definition()) == lacksLevel);
  }
}

TEST_CASE("What keeps a report from running") {
  // Static, so that the rows can call it without capturing it; a lambda with a capture would not
  // convert to their function pointer.
  static constexpr auto late = [](TestReport & r) -> auto& {
    return r.addFormula("Late", "WhilePrintingRecords; 1");
  };
  // A row changes a fresh report and may put a field into use, which keeps it in use until the
  // check has run. Without that a late running total passes, as the "Unused" row shows.
  const struct {
    ErrorCode code;
    void (*spoil)(TestReport&, FieldReference& use);
  } cases[] = {
      {0,
       [](TestReport& r, FieldReference&) {
         fillReport(r);
       }},
      {29826,
       [](TestReport& r, FieldReference&) {
         r.definition().GetSection(AreaKind::Page)->SetHeight(20000);
       }},
      {0,
       [](TestReport& r, FieldReference& use) {
         use.Set(&r.summary(r.field("Orders.Amount"), 1));  // in the details: the whole report's
       }},
      {29207,  // The total is not known while the shares are added up.
       [](TestReport& r, FieldReference& use) {
         use.Set(&r.summary(r.addFormula("Share", "{Orders.Amount} / Sum ({Orders.Amount})"), 0));
       }},
      {29207,  // Nor is it while a cross-tab adds them up.
       [](TestReport& r, FieldReference&) {
         // The total enters the formula only after the cross-tab has been built on it, so the
         // check must look at the present text and not at what held when the cross-tab was made.
         RDFormulaFieldDefinition& share = r.addFormula("Share", "{Orders.Amount}");
         addCrossTab(*r.definition().GetSection(AreaKind::Report), {{"Orders.Id"}, {}, {"@Share"}});
         share.SetFormulaTextAndSyntax("{Orders.Amount} / Sum ({Orders.Amount})", FLSyntax::Vantrel);
         must(share.Compile());
       }},
      {0,
       [](TestReport& r, FieldReference& use) {
         use.Set(&r.summary(late(r), 0));
       }},
      {29207,  // Only pages know it.
       [](TestReport& r, FieldReference& use) {
         use.Set(&r.summary(r.addFormula("Line", "{Orders.Amount} * RecordNumber"), 0));
       }},
      {29830,
       [](TestReport& r, FieldReference& use) {
         use.Set(&r.summary(late(r), 0, vrSTDPercentage));
       }},
      {29848,
       [](TestReport& r, FieldReference& use) {
         use.Set(&addRunningTotal(r, "So far", late(r)));
       }},
      {0,
       [](TestReport& r, FieldReference&) {
         addRunningTotal(r, "Unused", late(r));
       }},
      {29827,
       [](TestReport& r, FieldReference&) {
         r.addGroup(late(r));
       }},
      {29698,
       [](TestReport& r, FieldReference&) {
         r.addGroup(r.field("Orders.Id"));
         // Tells the group that its field is deleted while the group itself stays, which leaves it
         // without a condition field.
         r.field("Orders.Id").NotifyDependents(HintDeleted);
       }},
      {29849,
       [](TestReport& r, FieldReference&) {
         r.addGroup(r.field("Orders.Id"), 0, vrSpecifiedOrder);
       }},
  };
  for (auto& c : cases) {
    CAPTURE(c.code.value);
    TestReport report;
    // Declared after the report, so it lets go of its field before the report is destroyed.
    FieldReference use;
    c.spoil(report, use);
    CHECK(CheckBeforeRun(report.definition()) == c.code);
  }
}

TEST_CASE("What the older format cannot hold is named") {
  TestReport report;
  std::string message;
  CHECK(CanSaveInFormat(report.definition(), FileFormat::Older, message));
  report.addGroup(report.field("Orders.Id")).GetGroupOptions().hierarchical = true;
  CHECK(CanSaveInFormat(report.definition(), FileFormat::Current, message));
  CHECK(!CanSaveInFormat(report.definition(), FileFormat::Older, message));
  CHECK(message.starts_with("Hierarchical Grouping"));

  // The hierarchical group is still there, so Basic syntax is expected to be named ahead of it.
  message.clear();
  report.definition().GetGroupSelectionFormula()->SetFormulaTextAndSyntax("formula = true", FLSyntax::Basic);
  CHECK(!CanSaveInFormat(report.definition(), FileFormat::Older, message));
  CHECK(message.starts_with("Formulas with Basic syntax"));
}

TEST_CASE("The sample of a blob field is its first value that is a picture") {
  TestReport report;
  // 40 bytes of header and one row: three bytes of colour, padded to a multiple of four, make 44.
  // The numbers are little-endian and small, so setting their lowest byte is enough.
  std::string dib(44, '\0');  // one pixel of 24 bits
  dib[0] = 40;
  dib[4] = dib[8] = dib[12] = 1;
  dib[14] = 24;
  CHECK(!GetSamplePicture(report.definition(), report.field("Orders.Photo")));
  // The first row is text and has to be passed over. Before this the column has no rows, and the
  // sample is null.
  report.database().column("Orders.Photo").rows = {ValueBytes::OfText("no picture"),
                                                   {dib.data(), dib.size()}};
  CHECK(bytesOf(GetSamplePicture(report.definition(), report.field("Orders.Photo"))) == dib);
  CHECK(!GetSamplePicture(report.definition(), report.field("Orders.Notes")));
}

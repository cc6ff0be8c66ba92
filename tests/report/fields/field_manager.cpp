/*
 * Checks how a report's field manager finds, adds, counts, walks and purges fields. Each case
 * builds its own TestReport, puts fields into it and then questions the manager that
 * report.fields() returns, so the cases share no state. Where identity matters the checks compare
 * addresses of field objects; where the content or order of a list matters they compare names. A
 * FieldReference plays the part of a user: while it points at a field, that field counts as used
 * or held, and several cases depend on when such a reference is made or cleared.
 */
#include "manager_tools.h"

using namespace vr;

TEST_CASE("A name finds its field by its prefix") {
  TestReport report;
  report.addFormula("Total", "1");
  report.addFormula("Größe über alles", "2");
  report.addFormula("ſıx", "6");
  report.conditional(kFlagAttribute, "true")->SetName("Object_Visibility");
  report.addParameter("Since", FieldType::Date);
  report.addParameter("&Month", FieldType::String);
  addRunningTotal(report, "Total", report.field("Orders.Amount"));
  addRunningTotal(report, "TOTAL", report.field("Orders.Amount"));
  addExpression(report, "Upper");

  // A name with a prefix that finds nothing is no error: the result stays 0 and the field stays
  // null, as for "@Tota". A name without a prefix is taken for a column, so "Total" fails with
  // 28961 although a formula and a running total of that name exist.
  const struct {
    const char *name, *found;
    ErrorCode result = 0;
  } cases[] = {
      {"@total", "@Total"},
      {"@GRÖßE ÜBER ALLES", "@Größe über alles"},
      {"@six", "@ſıx"},  // the capitals of these letters are shorter than they are
      {"@Tota", ""},
      {"@", ""},
      {"@Object_Visibility", ""},  // a format's formula cannot be named
      {"?SINCE", "?Since"},
      {"&month", "&Month"},
      {"?Month", ""},
      {"#Total", "#Total"},
      {"#TOTAL", "#TOTAL"},
      {"#total", ""},  // running totals mind the letter case
      {"%upper", "%Upper"},
      {"Orders.Amount", "Orders.Amount"},
      {"customers.NAME", "Customers.Name"},
      {"Orders.Missing", "", 28961},
      {"Total", "", 28961},
      {"", "", 28961},
  };
  for (auto& c : cases) {
    CAPTURE(c.name);
    // Starts as null in each pass, so a lookup that finds nothing compares as the empty name.
    RDFieldDefinition* field = nullptr;
    CHECK(report.fields().FindFieldByName(c.name, field) == c.result);
    CHECK((field ? field->GetFormulaName() : "") == c.found);
    if (c.result) CHECK(QMGetCurrentError()->text() == c.name);
  }
  // Here the name goes without its prefix and the letter case is ignored even for a running total,
  // unlike "#total" above. The kind must match, and database fields are not found this way
  // although Orders.Amount has a field.
  CHECK(report.fields().FindFieldByNameAndKind("total", FieldKind::RunningTotal));
  CHECK(!report.fields().FindFieldByNameAndKind("Since", FieldKind::Formula));
  CHECK(!report.fields().FindFieldByNameAndKind("Orders.Amount", FieldKind::Database));
}

TEST_CASE("Lookups follow renamed and removed fields, and the first namesake wins") {
  TestReport report;
  RDFieldManager& fields = report.fields();
  auto &first = report.addFormula("A", "1"), &second = report.addFormula("B", "2");
  // Both formulas now answer to "B", since letter case is ignored. The one that was added first
  // wins, and the other is found once the first is removed.
  first.SetName("b");
  CHECK(!fields.FindFormulaFieldByName("A"));
  CHECK(fields.FindFormulaFieldByName("B") == &first);
  fields.RemoveField(first);
  CHECK(fields.FindFormulaFieldByName("B") == &second);
  fields.RemoveField(second);
  CHECK(!fields.FindFormulaFieldByName("B"));
}

TEST_CASE("An alert's formula does not take the place of a named one") {
  TestReport report;
  RDFormulaFieldDefinition* condition =
      addAlert(report, "Refund", "{Orders.Amount} < 0").GetConditionFormula();
  RDFormulaFieldDefinition& named = report.addFormula("Refund", "5");
  CHECK(&named != condition);
  CHECK(&report.field("@Refund") == &named);
  // Adding a name that exists in another letter case gives back the existing formula, not a second
  // one. The condition of the alert takes no part in that search.
  CHECK(&report.addFormula("REFUND", "6") == &named);
}

TEST_CASE("A column has one field, also while nobody uses it") {
  TestReport report;
  RDFieldDefinition& amount = report.field("Orders.Amount");
  FieldReference(nullptr, &amount).Set(nullptr);  // now it has no handle
  RDDatabaseFieldDefinition* again = nullptr;
  // The column comes first and the table second, both in any letter case. The same object must
  // come back although its last use has ended.
  CHECK(report.fields().GetDatabaseField("amount", "orders", again) == 0);
  CHECK(again == &amount);
  DBFieldHandle id = kNoFieldHandle;
  must(report.database().definition().FindQualifiedField("Orders.Id", id));
  // Without the request to create, a column that has no field yet is a success with a null result,
  // and it overwrites the pointer left from the lookup before. The unknown handle 99 is an error
  // even with the request.
  CHECK(report.fields().GetDatabaseFieldById(id, false, again) == 0);
  CHECK(!again);
  CHECK(report.fields().GetDatabaseFieldById(99, true, again) == 28962);
  // Orders.Id must be missing here: asking for it by its handle did not add it.
  CHECK(namesIn(report.fields(), FieldKind::Database) == "Orders.Amount");
}

TEST_CASE("The generations of a dimension stand together") {
  TestReport report;
  report.database().addCube("Market", 80);
  // Orders.Id is asked for between the two names of the cube, so a list in plain order of creation
  // would separate them. The manager has to put the second generation directly behind its
  // dimension.
  for (const char* name : {"Cube.Market", "Orders.Id", "Cube.Market, Gen 2"}) report.field(name);
  CHECK(namesIn(report.fields(), FieldKind::Database) == "Cube.Market Cube.Market, Gen 2 Orders.Id");
  const auto* generation = dynamic_cast<RDOLAPCrossTabFieldDefinition*>(&report.field("Cube.Market, Gen 2"));
  REQUIRE(generation);
  CHECK(generation->GetGeneration() == 2);
}

TEST_CASE("Formulas and parameters by their index") {
  TestReport report;
  const RDFieldManager& fields = report.fields();
  auto* format = report.conditional(kFlagAttribute, "true");
  auto* typed = &report.addFormula("Order", "1", {FLFormulaKind::AnonymousTyped});
  auto* named = &report.addFormula("Net", "1");
  // The three formulas stand at 0, 1 and 2 in the order of their creation. The filters change what
  // an index counts: with namedOnly, 0 skips the format and the typed formula and gives "Net";
  // withTyped lets the typed one back in, so 0 gives "Order". An index with the bit 0x8000 picks a
  // formula of the report itself, such as 0x8001 for the record selection, and finds nothing when
  // namedOnly is set.
  const struct {
    uint16_t index;
    bool namedOnly, withTyped;
    RDFormulaFieldDefinition* formula;
  } cases[] = {
      {0, false, false, format},
      {0, true, false, named},
      {0, true, true, typed},
      {1, true, false, nullptr},
      {3, false, false, nullptr},
      {0x8001, false, false, report.definition().GetRecordSelectionFormula()},
      {0x800A, false, false, report.definition().GetSupplementarySelectionFormula()},
      {0x8001, true, false, nullptr},
      {0x8005, false, false, nullptr},
      {0xFFFF, false, false, nullptr},
  };
  for (auto& c : cases) {
    // The loop variable is a reference into the array, so this difference is the number of the
    // row.
    CAPTURE(&c - cases);
    CHECK(fields.GetFormulaField(c.index, {.namedOnly = c.namedOnly, .withTyped = c.withTyped}) == c.formula);
  }
  CHECK(fields.GetFormulaFieldCount({.namedOnly = true, .withTyped = true}) == 2);

  // The references keep A and C in use until the end of the case, while B stays unused. With true
  // the index passes over B, so 1 means C; without it 1 means B.
  FieldReference a(nullptr, &report.addParameter("&A", FieldType::Number));
  report.addParameter("B", FieldType::Number);
  FieldReference c(nullptr, &report.addParameter("C", FieldType::Number));
  CHECK(fields.GetParameterField(1, true)->GetName() == "C");
  CHECK(fields.GetParameterField(1)->GetName() == "B");
  CHECK(fields.GetParameterFieldCount(true) == 2);
  // A and C are both used, but one of them is not counted as prompted. They differ in the "&"
  // before the name of A.
  CHECK(fields.CountPromptedParameters(true) == 1);
}

TEST_CASE("A walk survives the removal of the field that it visits") {
  TestReport report;
  for (const char* name : {"A", "B", "C", "D"}) report.addFormula(name, "1");
  std::string visited;
  // The walk goes from the back to the front, so removing the visited field does not shift those
  // still to come. After D, C and B the text has three letters, the callback returns false, the
  // walk stops and reports false, and A remains.
  CHECK(!report.fields().ForEach<RDFormulaFieldDefinition>([&](RDFormulaFieldDefinition& formula) {
    visited += formula.GetName();
    report.fields().RemoveField(formula);
    return visited.size() < 3;
  }));
  CHECK(visited == "DCB");
  CHECK(namesIn(report.fields(), FieldKind::Formula) == "@A");
}

TEST_CASE("Adding a parameter again updates it") {
  TestReport report;
  auto& first = report.addParameter("Least", FieldType::Number, {.defaults = {{ValueBytes::Of(1.0)}}});
  const ParameterSettings settings{
      .prompt = "Who?", .editMask = "AAA", .defaults = {{ValueBytes::OfText("x"), "the x"}}};
  RDPromptingVarFieldDefinition* again = nullptr;
  // The prefix and the other letter case still lead to the existing parameter. Its type and
  // settings are replaced in place, so pointers to it stay valid.
  CHECK(report.fields().AddParameterField("?least", FieldType::String, settings, again, true) == 0);
  CHECK(again == &first);
  CHECK(first.GetValueType() == FieldType::String);
  CHECK(first.settings().prompt == "Who?");
  CHECK(first.settings().editMask == "AAA");
  CHECK(first.settings().defaults == settings.defaults);
}

TEST_CASE("Equal summaries are one field") {
  TestReport report;
  RDFieldManager& fields = report.fields();
  RDFieldDefinition& amount = report.field("Orders.Amount");
  RDGroupAreaPair& group = report.addGroup(report.field("Customers.Name"));
  auto &part = report.summary(amount, 1), &whole = report.summary(amount, 0);
  CHECK(&report.summary(amount, 1) == &part);
  CHECK(part.GetValueType() == FieldType::Currency);

  RDSummaryFieldDefinition *percentage = nullptr, *found = nullptr;
  must(fields.GetGroupSummaryField(&group, {&part, vrSTDPercentage, &whole}, percentage));
  // The same summary with another operation: the percentage with its operation changed to a sum is
  // the existing field at the group, not a new one.
  must(fields.GetSummaryFieldLike(*percentage, {.operation = vrSTSum}, found));
  CHECK(found == &part);
  // Moving the sum from its group to the area of the whole report leads to the summary that was
  // made for level 0.
  must(fields.GetSummaryForGroup(part, report.definition().GetReportAreaPair(), found));
  CHECK(found == &whole);
  CHECK(fields.CountUsedGroupSummaries() == 1);
}

TEST_CASE("Purging takes what nobody uses or holds") {
  TestReport report;
  RDFieldManager& fields = report.fields();
  // False means that nothing was removed.
  CHECK(!fields.PurgeUnusedFields());

  RDFieldDefinition& amount = report.field("Orders.Amount");
  const FieldReference firstLeftover = watch(report.addFormula("Record_Selection", ""));
  const FieldReference leftover = watch(report.addFormula("Other", ""));
  // Renamed afterwards, because adding "Record_Selection" a second time would give back the first
  // formula instead of a namesake.
  leftover->SetName("Record_Selection");
  const FieldReference unused = watch(report.summary(amount));
  const FieldReference held(nullptr, &report.summary(amount, 0, vrSTMaximum), CountedAs::Hold);
  RDSummaryFieldDefinition* nowhere = nullptr;
  // A summary without a group. PurgeUnusedSummaries takes this one but leaves the unused summary
  // of the report, which goes with PurgeUnusedFields.
  must(fields.GetGroupSummaryField(nullptr, {&amount}, nowhere));
  const FieldReference homeless = watch(*nowhere);

  fields.PurgeUnusedSummaries();
  CHECK(!homeless);
  CHECK(bool(unused));
  CHECK(fields.PurgeUnusedFields());
  CHECK(bool(firstLeftover));
  CHECK(!leftover);
  CHECK(!unused);
  CHECK(bool(held));
  // The remaining use is that of the held maximum; the summaries that were purged have given
  // theirs back.
  CHECK(amount.GetUseCount() == 1);
}

TEST_CASE("Only shared variables set the first usage flag") {
  for (auto [text, flag] : {std::pair("Shared NumberVar x; x", true), {"Global NumberVar x; x", false}}) {
    TestReport report;
    RDFieldDefinition& formula = report.addFormula("F", text);
    // The flag counts for formulas in use, so the unused formula must not set it, whatever its
    // text.
    CHECK(!report.fields().AnyUsedFormulaHasFirstUsageFlag());
    const FieldReference use(nullptr, &formula);
    CHECK(report.fields().AnyUsedFormulaHasFirstUsageFlag() == flag);
  }
}

TEST_CASE("Users that outlive the report hear of its end") {
  struct User : QMObject {
    void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) override {
      // A set, so a field that sends the hint twice counts once. The pointers serve for counting
      // and must not be followed after the report is gone.
      if (hint == HintDeleted && dynamic_cast<RDFieldDefinition*>(source)) told.insert(source);
    }
    std::set<QMObject*> told;
    std::vector<FieldReference> fields;
  } user;
  {
    TestReport report;
    fillReport(report);
    // One field of each kind, and the summary below makes five. Each has one reference, so the
    // number of references equals the number of fields that must be heard from.
    for (const char* name : {"@Net", "#So far", "?Least", "Orders.Id"})
      user.fields.emplace_back(&user, &report.field(name));
    user.fields.emplace_back(&user, &report.summary(report.field("@Net"), 1));
  }
  CHECK(user.told.size() == user.fields.size());
  // The references were emptied by the fields' end, so none of them is left pointing at a
  // destroyed object.
  CHECK(std::ranges::none_of(user.fields, [](auto& field) { return bool(field); }));
}

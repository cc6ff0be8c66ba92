/*
 * Changes summaries and running totals as a client would and checks what becomes of them and of
 * whatever depends on them: formulas, percentages, number formats and the use counts of other
 * fields. Tests on a TestReport send the client's calls through NamedClient and look at the field
 * definitions directly. Those that need printed text or saved files build a report over a small
 * SQLite table. FieldReference objects keep fields in use during a test, so how long they live
 * matters to the results.
 */
#include "automation/fields/summary_proxies.h"
#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldObject.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SummaryFieldDefinition.h"
#include "client/SummaryFieldDefinitions.h"
#include "database/drivers/whole_numbers_api.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "report/needs/automation.h"
#include "report/objects/field_object.h"
#include "support/client.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/report_over_table.h"
#include "support/sample_database.h"
#include "support/test_report.h"

using namespace vr;

namespace {

struct Put {
  const char* property;
  Variant value;
  HRESULT status;
  // The property as a 32-bit integer after the put, whether that succeeded or not.
  int32_t after;
};

// Runs the puts in order on one field, so each starts from the value that the one before it left.
void checkPuts(const NamedClient& client, std::initializer_list<Put> puts) {
  for (const Put& put : puts) {
    CAPTURE(put.property);
    CAPTURE(&put - puts.begin());
    CHECK(client.put(put.property, put.value) == put.status);
    // Read again after a refused put too, which must have kept the old value.
    Variant now = client(put.property);
    REQUIRE(now.changeType(VT_I4) == S_OK);
    CHECK(now.lVal == put.after);
  }
}

constexpr HRESULT kCannotConvert = automationStatus(error::cannotConvertSummaryType);
constexpr HRESULT kMismatch = automationStatus(error::runningTotalConditionMismatch);

}  // namespace

TEST_CASE("Clients choose what a summary does with its field") {
  TestReport report;
  RDGroupAreaPair& group = report.addGroup(report.field("Customers.Country"));
  RDSummaryFieldDefinition& summary = report.summary(report.field("Customers.Name"), 1, vrSTMaximum);
  const FieldReference used(nullptr, &summary);
  const NamedClient client(summary);
  // The maximum of a text field can become a count, but not a sum or a percentage. The parameter
  // is cut to 16 bits: 70'000 - 65'536 = 4464.
  checkPuts(client, {{"SummaryType", vrSTSum, kCannotConvert, vrSTMaximum},
                     {"SummaryType", vrSTDPercentage, kCannotConvert, vrSTMaximum},
                     {"SummaryType", 127, automationStatus(error::invalidSummaryType), vrSTMaximum},
                     {"SummaryType", vrSTCount, S_OK, vrSTCount},
                     {"HierarchicalSummaryType", 2, E_INVALIDARG, vrHierarchicalSummaryNone},
                     {"SummaryOperationParameter", 70'000, S_OK, 4464}});
  CHECK(report.sent(ChangeGroups));

  // Amount is a currency field, so the sum that was refused for names is now allowed, and the
  // value type of the summary follows.
  CHECK(client.call("SetSummarizedField", {"{Orders.Amount}"}) == S_OK);
  checkPuts(client, {{"SummaryType", vrSTSum, S_OK, vrSTSum}});
  CHECK(summary.GetValueType() == FieldType::Currency);
  CHECK(client.call("SetSummarizedField", {client.get()}) == E_INVALIDARG);  // It cannot rest on itself.
  // The call is not refused although the operation is a sum; it changes the operation along with
  // the field.
  CHECK(client.call("SetSummarizedField", {"{Customers.Name}"}) == S_OK);
  CHECK(client("SummaryType").lVal == vrSTCount);  // There is no sum of texts.
  auto& proxy = static_cast<RDSummaryFieldDefinitionProxy&>(*summary.GetProxy());
  // The group was chosen when the summary was made, and none of the changes above has moved it.
  CHECK(proxy.HeaderArea() == &group.GetHeaderArea());
  CHECK(client("ForCrossTab").boolVal == VARIANT_FALSE);
}

TEST_CASE("Clients total no running total, but a stored report that does so prints") {
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE t(a int); INSERT INTO t VALUES (5), (6)");
  const client::Report report = newReportOver(shop, "t", client::Application::create());
  report.RunningTotalFields().Add("So far").SetSummarizedField("{t.a}");
  report.Sections()["RF"].AddSummaryFieldObject("{t.a}", vrSTCount, 0, 0);
  const client::SummaryFieldDefinition count = report.SummaryFields()[1];
  for (const char* field : {"{#So far}", "RecordNumber"}) {
    CHECK(failureOf([&] { count.SetSummarizedField(field); }) == "This field cannot be summarized.");
    CHECK(failureOf([&] { count.SetSecondarySummarizedField(field); }) == "This field cannot be summarized.");
  }
  // The refused calls have left the count on {t.a}, which has two rows.
  CHECK(pagesOf(documentOf(report.get())) == "2");

  // Sets the field on the definition itself, which accepts what the client's call refuses.
  // Printing must still finish, and the count is then 0.
  RDFieldManager& fields = documentOf(report.get()).GetReportDefinition()->GetFieldManager();
  static_cast<RDSummaryFieldDefinition*>(fields.GetFields(FieldKind::Summary)[0])
      ->SetSummarizedField(fields.GetFields(FieldKind::RunningTotal)[0]);
  CHECK(pagesOf(documentOf(report.get())) == "0");
}

TEST_CASE("A summary uses a second field only while its operation takes one") {
  TestReport report;
  RDFieldDefinition &amount = report.field("Orders.Amount"), &weight = report.field("Orders.Discount");
  RDSummaryFieldDefinition* summary = nullptr;
  must(report.fields().GetGroupSummaryField(report.definition().GetReportAreaPair(),
                                            {&amount, vrSTDWeightedAvg, &weight}, summary));
  const FieldReference shown(nullptr, summary);
  // The reference to the summary counts as a use of the weight as well, because a weighted average
  // needs it.
  CHECK(weight.GetUseCount() == 1);
  CHECK(NamedClient(*summary).put("SummaryType", vrSTCount) == S_OK);
  CHECK(weight.GetUseCount() == 0);  // It would be read, and keep records apart that look alike.
  // The field is kept although a count has no need of it. It becomes used once the operation is a
  // weighted average again, two checks further on.
  CHECK(NamedClient(*summary).call("SetSecondarySummarizedField", {"{Orders.Quantity}"}) == S_OK);
  CHECK(report.field("Orders.Quantity").GetUseCount() == 0);
  CHECK(NamedClient(*summary).put("SummaryType", vrSTDWeightedAvg) == S_OK);
  CHECK(report.field("Orders.Quantity").GetUseCount() == 1);
}

TEST_CASE("A second field that waits for its operation changes nothing, and makes no circle later") {
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE t(a int); INSERT INTO t VALUES (5), (6)");
  const TestFolder folder;
  const client::Application application = client::Application::create();
  const client::Report report = newReportOver(shop, "t", application);
  report.Sections()["RF"].AddSummaryFieldObject("{t.a}", vrSTSum, 0, 0);
  const client::FormulaFieldDefinition weight = report.FormulaFields().Add("Weight", "{t.a}");
  // The summary is a sum, so the formula merely waits as its second field.
  report.SummaryFields()[1].SetSecondarySummarizedField("{@Weight}");
  for (const char* text : {"PageNumber", "'heavy'"}) {  // Neither can be a weight.
    weight.setText(text);
    // 5 + 6, whatever the waiting formula says.
    CHECK(pagesOf(documentOf(report.get())) == "11");
  }

  const client::RunningTotalFieldDefinition one = report.RunningTotalFields().Add("One"),
                                            two = report.RunningTotalFields().Add("Two");
  for (const client::RunningTotalFieldDefinition& total : {one, two}) total.SetSummarizedField("{t.a}");
  // Both may name each other as long as neither operation takes a second field. When One becomes a
  // weighted average it really depends on Two, so the same change to Two would close the circle
  // and is refused.
  one.SetSecondarySummarizedField("{#Two}");
  two.SetSecondarySummarizedField("{#One}");
  one.setSummaryType(vrSTDWeightedAvg);
  CHECK(failureOf([&] { two.setSummaryType(vrSTDWeightedAvg); }) == "E_INVALIDARG");
  // The file still holds the second field of Two, which waits and points back to One; opening it
  // must bring back both totals.
  report.Save(folder / "totals.rpt");
  CHECK(application.OpenReport(folder / "totals.rpt").RunningTotalFields().Count() == 2);
}

TEST_CASE("Records that look alike stay one beside a total that does not take its second field") {
  const SampleDatabase shop(BackEnd::Sqlite,
                            "CREATE TABLE t(a int, w int); INSERT INTO t VALUES (5, 1), (5, 2)");
  const TestFolder folder;
  const client::Application application = client::Application::create();
  client::Report report = newReportOver(shop, "t", application);
  report.setEnableSelectDistinctRecords(true);
  report.Sections()["D"].AddFieldObject("{t.a}", 0, 0);
  report.Sections()["RF"].AddSummaryFieldObject("{t.a}", vrSTCount, 0, 0);
  // The count takes no second field, so {t.w} must not become part of the records.
  report.SummaryFields()[1].SetSecondarySummarizedField("{t.w}");
  // The rows differ only in w. If w were read, they would stay two records and print "5 5 2";
  // without it they are one record, counted once.
  CHECK(pagesOf(documentOf(report.get())) == "5 1");
  report.Save(folder / "count.rpt");
  // Opening the file must not make the stored {t.w} count as a use either.
  report = application.OpenReport(folder / "count.rpt");
  CHECK(pagesOf(documentOf(report.get())) == "5 1");
}

TEST_CASE("A second field that an earlier release stored for a total that takes none goes") {
  TestReport report;
  RDFieldDefinition &amount = report.field("Orders.Amount"), &weight = report.field("Orders.Discount");
  RDSummaryFieldDefinition& count = report.summary(amount, 0, vrSTCount);
  // Describes a field by its position among the database fields, as a reference to be resolved
  // later. The field must be in that list, or the position is one past its end.
  const auto stored = [&](const RDFieldDefinition& field) {
    const auto& columns = report.fields().GetFields(FieldKind::Database);
    return DeferredFieldReference{&count, FieldKind::Database,
                                  uint16_t(std::ranges::find(columns, &field) - columns.begin())};
  };
  // The order gives the roles: first the summarized field, then the second one. Here the second is
  // dropped for a count, whereas one that a client sets is kept waiting.
  must(count.ResolveFieldReferences(std::array{stored(amount), stored(weight)}));
  CHECK(count.GetSummarizedField() == &amount);
  CHECK(count.GetSecondarySummarizedField() == nullptr);
  CHECK(weight.GetUseCount() == 0);
}

TEST_CASE("Formulas keep their totals when a client changes the summaries that they named") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  const char* count = "Count ({Customers.Name}, {Customers.Country})";
  const char* share = "PercentOfSum ({Orders.Amount}, {Customers.Country})";
  // Puts both formulas in use; their texts name the summaries that are looked up below.
  const FieldReference formulas[] = {{nullptr, &report.addFormula("Names", count)},
                                     {nullptr, &report.addFormula("Share", share)}};
  // Searches by formula text because a new operation changes that text. The result is null if no
  // summary has it.
  const auto find = [&](std::string_view reference) -> RDFieldDefinition* {
    for (RDFieldDefinition* summary : report.fields().GetFields(FieldKind::Summary))
      if (summary->GetFormulaReference() == reference) return summary;
    return nullptr;
  };
  const FieldReference shown(nullptr, find(count));
  REQUIRE(shown);
  // The summary that is shown becomes a maximum, but the formula still says Count. There must be a
  // count for it afterwards, and it has to be another object than the shown one.
  CHECK(NamedClient(*shown).put("SummaryType", vrSTMaximum) == S_OK);
  REQUIRE(find(count));
  CHECK(find(count) != shown.get());

  // Nothing but formulas uses these.
  CHECK(NamedClient(*find(count)).put("SummaryType", vrSTMinimum) == S_OK);
  CHECK(find(count));
  // The percentage rests on this sum. Making the sum an average must not turn the share into a
  // percentage of averages.
  CHECK(NamedClient(*find("Sum ({Orders.Amount}, {Customers.Country})")).put("SummaryType", vrSTAverage) ==
        S_OK);
  CHECK(find(share));
}

TEST_CASE("A percentage stays one of the same summaries when a client changes these") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  // The part is the total of a country, the whole that of the entire report.
  RDSummaryFieldDefinition &part = report.summary(report.field("Orders.Amount"), 1),
                           &whole = report.summary(report.field("Orders.Amount"));
  const FieldReference shown[] = {{nullptr, &part}, {nullptr, &whole}};
  RDSummaryFieldDefinition* share = nullptr;
  must(report.fields().GetGroupSummaryField(part.GetAreaPair(), {&part, vrSTDPercentage, &whole}, share));
  const FieldReference used(nullptr, share);
  const std::string before = share->GetFormulaReference();
  // Each of the two becomes a count in turn. The text of the percentage must stay the same, so it
  // still has to rest on sums.
  for (RDSummaryFieldDefinition* changed : {&part, &whole}) {
    CHECK(NamedClient(*changed).put("SummaryType", vrSTCount) == S_OK);
    CHECK(share->GetFormulaReference() == before);
  }
}

TEST_CASE("A percentage is one of the same total of a wider group, whatever a client gives it") {
  TestReport report;
  for (const char* name : {"Customers.Country", "Customers.Name"}) report.addGroup(report.field(name));
  // Level 0 is the whole report, 1 is Country and 2 is Name within Country.
  const auto totalOf = [&](const char* name, uint16_t level) -> RDSummaryFieldDefinition& {
    return report.summary(report.field(name), level);
  };
  RDSummaryFieldDefinition &part = totalOf("Orders.Amount", 2), &whole = totalOf("Orders.Amount", 0),
                           &country = totalOf("Orders.Amount", 1), &discount = totalOf("Orders.Discount", 2);
  const FieldReference shown[] = {{nullptr, &part}, {nullptr, &whole}, {nullptr, &country}};
  RDSummaryFieldDefinition* share = nullptr;
  must(report.fields().GetGroupSummaryField(part.GetAreaPair(), {&part, vrSTDPercentage, &whole}, share));
  const FieldReference used(nullptr, share);
  const NamedClient client(*share);
  const auto give = [&](const char* call, RDSummaryFieldDefinition& field) {
    return client.call(call, {NamedClient(field).get()});
  };
  // Refused as the whole: a plain field, the part itself and the total of another field. The
  // Country total of the same field is wider than the part and is taken.
  CHECK(client.call("SetSecondarySummarizedField", {"{Orders.Amount}"}) == E_INVALIDARG);
  CHECK(give("SetSecondarySummarizedField", part) == E_INVALIDARG);
  CHECK(give("SetSecondarySummarizedField", totalOf("Orders.Discount", 0)) == E_INVALIDARG);
  CHECK(give("SetSecondarySummarizedField", country) == S_OK);
  CHECK(share->GetSecondarySummarizedField() == &country);

  // The whole is now the Country total at level 1, and a part at level 0 would be wider than that.
  CHECK(give("SetSummarizedField", whole) == E_INVALIDARG);
  // A new part of another field takes the whole with it: the level stays 1, but the field becomes
  // Discount.
  CHECK(give("SetSummarizedField", discount) == S_OK);
  CHECK(share->GetSecondarySummarizedField() == &totalOf("Orders.Discount", 1));

  RDRunningTotalFieldDefinition* running = nullptr;  // as a faulty file may bring it
  must(report.fields().GetRunningTotalField({&report.field("Orders.Amount")}, "Running", {}, {}, running));
  // Set on the definition, not by a client's put. The running total was made without a second
  // field, so this percentage has no whole.
  running->SetSummaryOperation(vrSTDPercentage, /*update=*/false);
  CHECK(NamedClient(*running).call("SetSummarizedField", {NamedClient(part).get()}) == E_INVALIDARG);
}

TEST_CASE("Totals have the decimals that their values need after a client has changed them") {
  TestReport report;
  // With a column of whole numbers, sums and maxima need no decimals, while averages and variances
  // get two.
  report.database().changeColumn(
      "Orders.Discount", [](FieldDescription& column) { column.driverWord2 = kColumnOfWholeNumbers; });
  RDRunningTotalFieldDefinition* soFar = nullptr;
  must(report.fields().GetRunningTotalField({&report.field("Orders.Discount")}, "So far", {}, {}, soFar));
  RDSummaryFieldDefinition& sum = report.summary(report.field("Orders.Discount"));
  for (RDFieldDefinition* total : std::initializer_list<RDFieldDefinition*>{&sum, soFar}) {
    CAPTURE(total->GetFormulaReference());
    // Adds an object that shows the total to the details section. InsertObject takes over the new
    // object, so the caller goes on with the reference that it returns.
    const auto add = [&]() -> RDFieldObject& {
      RDSection& section = report.details();
      return static_cast<RDFieldObject&>(InsertObject(
          report.definition(), std::make_unique<RDFieldObject>(&section, total, nullptr, Color{}), section,
          {0, 0, 1000, 200}));
    };
    // The first object keeps the format that it gets by itself; the second is given one of its
    // own.
    RDFieldObject &shown = add(), &own = add();
    RDFieldFormat format = *own.GetFieldFormat();
    // With the system defaults off, the five decimals belong to this object and must outlast each
    // change of the operation.
    format.common.edit().useSystemDefaults = false;
    format.number.edit().decimalPlaces = 5;
    must(own.SetFieldFormat(format));
    const struct {
      VRSummaryType operation;
      int16_t decimals;
    } cases[] = {{vrSTAverage, 2}, {vrSTSum, 0}, {vrSTPopVariance, 2}, {vrSTMaximum, 0}};
    // The expected decimals alternate between 2 and 0, so a format that is not updated fails at
    // the next step.
    for (const auto& [operation, decimals] : cases) {
      CAPTURE(operation);
      CHECK(NamedClient(*total).put("SummaryType", operation) == S_OK);
      CHECK(shown.GetFieldFormat()->number->decimalPlaces == decimals);
      CHECK(own.GetFieldFormat()->number->decimalPlaces == 5);
    }
  }
}

TEST_CASE("A refused call leaves a summary that no object shows yet") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  // Counts as nothing, so the summary remains unused, and the check below can ask whether it still
  // exists.
  const FieldReference unused(nullptr, &report.summary(report.field("Orders.Amount"), 1, vrSTSum),
                              CountedAs::Nothing);
  const NamedClient details(report.details());
  const size_t count = report.fields().GetFields(FieldKind::Summary).size();
  // Both calls fail, but only after the text has been looked up. The sum that was there before
  // must stay, and the average made for the call must go, so the number of summaries is unchanged.
  for (const char* text : {"Sum ({Orders.Amount}, {Customers.Country})",       // there
                           "Average ({Orders.Amount}, {Customers.Country})"})  // made by the look-up
    CHECK(failed(details.call("AddBlobFieldObject", {text, 0, 0})));
  CHECK(unused);
  CHECK(report.fields().GetFields(FieldKind::Summary).size() == count);
}

TEST_CASE("A field that a call has only named counts as unused again") {
  TestReport report;
  report.addFormula("Net", "{Orders.Amount} * 2");
  // Naming the formula puts it in use for the length of the call, and with it the Amount that it
  // reads. The failed call must take back both.
  CHECK(failed(NamedClient(report.details()).call("AddBlobFieldObject", {"{@Net}", 0, 0})));
  CHECK_FALSE(report.field("Orders.Amount").IsUsed());
}

TEST_CASE("Clients tell a running total when to count and when to start anew") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  RDRunningTotalFieldDefinition* total = nullptr;
  must(report.fields().GetRunningTotalField({&report.field("Orders.Amount")}, "So far", {}, {}, total));
  const NamedClient client(*total);

  // No group condition is set yet, so asking for its number is an error and gives no default.
  CHECK(client.call("EvaluateGroupNumber") == kMismatch);
  // The report has one group, so 2 is out of range.
  CHECK(client.put("EvaluateGroupNumber", 2) == E_INVALIDARG);
  checkPuts(client, {{"EvaluateGroupNumber", 1, S_OK, 1}});
  CHECK(client("EvaluateCondition").lVal == vrRTEvalOnChangeOfGroup);

  report.addFormula("Half", "{#So far} / 2");
  // Taken after "Half" was added and before the condition gets a formula, so that the check near
  // the end can tell whether the condition's formula is gone.
  const size_t formulas = report.fields().GetFormulaFieldCount();
  report.document().formulaSyntax = FLSyntax::Basic;
  CHECK(client.put("EvaluateConditionFormula", "formula = {Orders.Amount} > 5") == S_OK);
  CHECK(client("EvaluateCondition").lVal == vrRTEvalOnFormula);
  CHECK(textOf(client("EvaluateConditionFormula").bstrVal) == "formula = {Orders.Amount} > 5");
  CHECK(report.document().lastFormulaSyntax == FLSyntax::Basic);
  // The condition rests on a formula now, so it has no field to return.
  CHECK(client.call("EvaluateConditionField") == kMismatch);

  CHECK(client.call("SetResetConditionField", {"{Customers.Country}"}) == S_OK);
  CHECK(total->GetResetCondition().GetConditionField() == &report.field("Customers.Country"));
  const FieldReference half(nullptr, &report.field("@Half"));
  // "Half" is computed from this running total, so resetting the total when "Half" changes would
  // be a circle. The field set before must remain as the condition.
  CHECK(client.call("SetResetConditionField", {"{@Half}"}) == E_INVALIDARG);
  CHECK(client("ResetCondition").lVal == vrRTEvalOnChangeOfField);

  CHECK(client.call("SetNoEvaluateCondition") == S_OK);
  CHECK(client("EvaluateCondition").lVal == vrRTEvalNoCondition);
  CHECK(report.fields().GetFormulaFieldCount() == formulas);  // The condition's formula went with it.
  CHECK(report.sent(ChangeRunningTotalEdited));
}

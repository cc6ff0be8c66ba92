/*
 * Checks summaries, percentages and running totals over a report grouped by country and then by
 * month. A summary is found or made from its operands and its level, and a percentage is a summary
 * whose two operands are summaries themselves. References decide how long they live: when the last
 * use or hold goes, the summary goes and releases what it rests on. Around that, the tests cover
 * names and formula texts, changes to fields and groups, and the way through records, archives and
 * pasting.
 */
#include "field_tools.h"
#include "framework/app/message.h"
#include "report/fields/running_total.h"
#include "report/fields/summary_kinds.h"
#include "text_ids.h"

using namespace vr;
using namespace vr::fieldTest;

namespace {

// By country, then by month.
struct Grouped : TestReport {
  // The order of these members makes the groups: country becomes level 1 and month level 2, inside
  // it. Level 0 is the whole report.
  RDGroupAreaPair& country = addGroup(field("Customers.Country"));
  RDGroupAreaPair& month =
      addGroup(field("Orders.Date"), *LookupGroupConditionName("monthly", FieldType::Date));
  RDFieldDefinition& amount = field("Orders.Amount");

  // Takes a level, not a group index: 0 gives the total of the report and 1 the summary of the
  // first group.
  RDSummaryFieldDefinition& at(uint16_t level, const SummaryOperands& operands) {
    RDSummaryFieldDefinition* made = nullptr;
    must(fields().GetGroupSummaryField(definition().GetAreaPairForLevel(level), operands, made));
    return *made;
  }
  // Both operands are summaries of the amount with the same operation: the one at level is the
  // share, and the one at base is what it is measured against.
  RDSummaryFieldDefinition& percentage(uint16_t level, uint16_t base, VRSummaryType of = vrSTSum) {
    return at(level, {&summary(amount, level, of), vrSTDPercentage, &summary(amount, base, of)});
  }
  RDRunningTotalFieldDefinition& total(RDFieldDefinition& of, Ref<RDRunningTotalCondition> evaluate = nullptr,
                                       Ref<RDRunningTotalCondition> reset = nullptr) {
    RDRunningTotalFieldDefinition* made = nullptr;
    must(fields().GetRunningTotalField({&of}, "Total", evaluate, reset, made));
    return *made;
  }
};

Ref<RDRunningTotalCondition> onChangeOf(RDFieldDefinition& field) {
  auto condition = makeRef<RDRunningTotalCondition>(vrRTEvalOnChangeOfField);
  condition->SetConditionField(&field);
  return condition;
}

Ref<RDRunningTotalCondition> onChangeOf(RDAreaPair& group) {
  auto condition = makeRef<RDRunningTotalCondition>(vrRTEvalOnChangeOfGroup);
  condition->SetGroupArea(&group);
  return condition;
}

}  // namespace

TEST_CASE("The type of a summary") {
  using enum FieldType;
  // A deviation is in the unit of its field and stays Currency, but a variance is in squared units
  // and becomes a plain Number. A count is an Int32s of 4 bytes whatever it counts, while a
  // maximum of texts keeps the length of the column.
  const struct {
    VRSummaryType operation;
    std::string field;
    FieldType type;
    uint32_t length;
  } cases[] = {
      {vrSTSum, "Orders.Amount", Currency, 8},
      {vrSTSum, "Orders.Quantity", Number, 8},
      {vrSTSampleStandardDeviation, "Orders.Amount", Currency, 8},
      {vrSTSampleVariance, "Orders.Amount", Number, 8},
      {vrSTMaximum, "Customers.Name", String, 41},
      {vrSTMaximum, "Orders.Quantity", Number, 8},
      {vrSTDMode, "Orders.Date", Date, 4},
      {vrSTDNthLargest, "Orders.Amount", Currency, 8},
      {vrSTCount, "Orders.Notes", Int32s, 4},
      {vrSTDistinctCount, "Orders.Amount", Int32s, 4},
  };
  TestReport report;
  for (const auto& c : cases) {
    CAPTURE(c.operation);
    const auto& summary = report.summary(report.field(c.field), 0, c.operation);
    CHECK(summary.GetValueType() == c.type);
    CHECK(summary.GetLength() == c.length);
    CHECK(summary.IsStringSensitive() == (c.type == String));
  }
  // Letter case decides how many texts are different, but not how many there are.
  CHECK(report.summary(report.field("Customers.Name"), 0, vrSTDistinctCount).IsStringSensitive());
  CHECK(!report.summary(report.field("Customers.Name"), 0, vrSTCount).IsStringSensitive());
}

TEST_CASE("The name of a summary, and a text by which formulas find it again") {
  Grouped report;
  RDFieldDefinition *amount = &report.amount, *quantity = &report.field("Orders.Quantity");
  // The text names the field, then the group unless the level is 0, then the condition of a date
  // group. A percentage adds its base group at the end, but leaves it out when the base is the
  // whole report, as the pair with levels 1 and 0 shows.
  const struct {
    RDSummaryFieldDefinition& summary;
    std::string name, text;
  } cases[] = {
      {report.at(0, {amount}), "Sum of Orders.Amount", "Sum ({Orders.Amount})"},
      {report.at(1, {amount, vrSTAverage}), "Avg of Orders.Amount",
       "Average ({Orders.Amount}, {Customers.Country})"},
      {report.at(2, {amount}), "Sum of Orders.Amount", "Sum ({Orders.Amount}, {Orders.Date}, \"monthly\")"},
      {report.at(0, {amount, vrSTDNthLargest, nullptr, 3}), "Nth largest (N = 3) of Orders.Amount ",
       "NthLargest (3, {Orders.Amount})"},
      {report.at(0, {amount, vrSTDWeightedAvg, quantity}),
       "Weighted avg of Orders.Amount with Orders.Quantity",
       "WeightedAverage ({Orders.Amount}, {Orders.Quantity})"},
      {report.percentage(1, 0), "Percentage of Sum of Orders.Amount",
       "PercentOfSum ({Orders.Amount}, {Customers.Country})"},
      {report.percentage(2, 1, vrSTCount), "Percentage of Count of Orders.Amount",
       "PercentOfCount ({Orders.Amount}, {Orders.Date}, \"monthly\", {Customers.Country})"},
  };
  // Keeps the formulas, and so their summaries, until the end. The cases hold plain references to
  // summaries, and the first is read again after the loop.
  std::vector<FieldReference> uses;
  for (const auto& c : cases) {
    CAPTURE(c.text);
    CHECK(c.summary.GetFormulaName() == c.name);
    CHECK(c.summary.GetFormulaReference() == c.text);
    // The formula gets the text that the summary gave. The summary counts as used only if the
    // compiler led that text back to this very object.
    uses.push_back(use(report.addFormula(std::to_string(uses.size()), c.text)));
    CHECK(c.summary.IsUsed());
  }
  CHECK(cases[0].summary.GetShortNameFor(false) == "Sum of Amount");
  CHECK(cases[0].summary.GetShortNameFor(true) == "Amount");
}

TEST_CASE("Formulas can name the summary of each operation, and lists have a text for it") {
  Grouped report;
  std::string reason, bytes;
  std::vector<FieldReference> uses;
  for (size_t i = 0; i < enumSize<VRSummaryType>(); ++i) {
    CAPTURE(i);
    // The loop runs over the enumeration itself, so an operation added to it is checked here
    // without a change to this test.
    const auto operation = VRSummaryType(i);
    if (operation == vrSTDPercentage) continue;  // Lists offer it beside the operations.
    CHECK(resourceText(textId::summaryOperations + uint32_t(i)) != "");
    const SummaryKind& kind = summaryKindOf(operation);
    // Operands must fit the operation: a second field only where the kind has one, and 3 as the
    // parameter only where it takes one.
    RDSummaryFieldDefinition& summary = report.at(
        0, {&report.amount, operation, kind.hasSecondField() ? &report.field("Orders.Quantity") : nullptr,
            uint16_t(kind.argument == SummaryArgument::Parameter ? 3 : 0)});
    CHECK(summary.GetFormulaName() != "");
    // Version 7.0 knows the operations before the percentage.
    const bool isKnown = operation < vrSTDPercentage;
    // The check made beforehand and the save below must agree, or a user would be told that a
    // report can be saved when it cannot.
    CHECK(summary.CheckOlderFormat(reason) == isKnown);
    const auto save = [&](QMTSLVStream& to) {
      return summary.SaveTSLV(to);
    };
    // The negation binds before the comparison: write returns 0 on success, so this says that
    // writing succeeds exactly for the known operations.
    CHECK(!report.write(bytes, save, OlderFormat) == isKnown);
    uses.push_back(use(report.addFormula(std::to_string(i), summary.GetFormulaReference())));
    CHECK(summary.IsUsed());
    if (!kind.hasPercentage) continue;
    // Level 1 against level 0, so the text needs no base group.
    const RDSummaryFieldDefinition& share = report.percentage(1, 0, operation);
    uses.push_back(use(report.addFormula("share " + std::to_string(i), share.GetFormulaReference())));
    CHECK(share.IsUsed());
  }
}

TEST_CASE("Summaries that no formula can name") {
  Grouped report;
  // A summary of a chart belongs to no area of the report, hence the null, and so there is no
  // group that a text could name.
  const RDSummaryFieldDefinition ofChart(&report.fields(), SummaryLocation::AnalysisObject, nullptr,
                                         {&report.amount});
  CHECK(ofChart.GetFormulaReference() == "");
  // The median has no percentage function in formulas, although the percentage itself can be made.
  CHECK(report.percentage(1, 0, vrSTDMedian).GetFormulaReference() == "");
  // With default options the date group has no condition to put into a text, so its summary loses
  // the reference that it had as a monthly group.
  report.month.SetGroupCondition(RDGroupOptions());
  CHECK(report.summary(report.amount, 2).GetFormulaReference() == "");
}

TEST_CASE("A summary is shown in the groups within its own") {
  Grouped report;
  // Levels and areas count differently: level 1 is the group area with index 0. A summary at level
  // 1 is therefore not shown in area 0, its own group, but in area 1, which lies within. The
  // report and detail areas are no groups and show none.
  const struct {
    uint16_t level;
    RDAreaPairIdentifier area;
    bool shown;
  } cases[] = {
      {0, {AreaKind::Group, 0}, true}, {0, {AreaKind::Report}, false}, {1, {AreaKind::Group, 0}, false},
      {1, {AreaKind::Group, 1}, true}, {1, {AreaKind::Detail}, false},
  };
  for (const auto& c : cases)
    CHECK(report.summary(report.amount, c.level).IsShownInArea(c.area, false) == c.shown);
}

TEST_CASE("A summary ends with its last use and its last hold") {
  Grouped report;
  // A watching reference does not count, so it keeps nothing alive. It turns empty when the
  // summary goes.
  const FieldReference summary = watch(report.percentage(2, 1));
  FieldReference held(nullptr, summary.get(), CountedAs::Hold);
  // This use ends at once, and the hold alone keeps the percentage.
  use(*summary);
  CHECK(summary);
  // With the hold the percentage goes, then the two summaries it was made from, and then the use
  // of the amount.
  held.Set(nullptr);
  CHECK(report.fields().GetFields(FieldKind::Summary).empty());
  CHECK_FALSE(report.amount.IsUsed());
}

TEST_CASE("A reference can move from a percentage to the summary that only it kept") {
  Grouped report;
  FieldReference shown = use(report.percentage(1, 0));
  // The new summary is kept by nothing but the percentage that the reference is about to leave.
  // Set must take the new field before it releases the old one, or its argument would be destroyed
  // on the way. The summary at level 0 goes with the percentage.
  shown.Set(&report.summary(report.amount, 1));
  CHECK(report.fields().GetFields(FieldKind::Summary) == std::vector{shown.get()});
}

TEST_CASE("What a field's new type does to its summaries") {
  // An operation stays where the new type still allows it: the Nth largest works on strings but
  // not on memos, a weighted average needs numbers. Otherwise it falls back to a count, which
  // works for any type.
  const struct {
    VRSummaryType operation;
    FieldType newType;
    VRSummaryType afterwards;
  } cases[] = {
      {vrSTDWeightedAvg, FieldType::Number, vrSTDWeightedAvg},
      {vrSTDWeightedAvg, FieldType::String, vrSTCount},
      {vrSTDNthLargest, FieldType::String, vrSTDNthLargest},
      {vrSTDNthLargest, FieldType::PersistentMemo, vrSTCount},
  };
  for (const auto& c : cases) {
    Grouped report;
    // The amount is both the first and the second field, so one changed column reaches the summary
    // in two ways.
    auto& summary = report.at(0, {&report.amount, c.operation, &report.amount, 2});
    Listener listener(summary);
    // A verification would not map an amount to a memo, so the fields are told directly.
    const DBColumnInfo before{"Orders", "Amount", FieldType::Currency, 8},
        now{"Orders", "Amount", c.newType, 8};
    DBChangeListener& fields = *report.database().definition().GetOpenedDatabase().listener;
    fields.OnColumnChanged(static_cast<RDDatabaseFieldDefinition&>(report.amount).GetFieldHandle(), &before,
                           &now);
    fields.OnColumnChanged(kNoFieldHandle, nullptr, nullptr);
    // A count has neither a second field nor a parameter, so both must be cleared with the change,
    // not left over from the old operation.
    const bool counts = c.afterwards == vrSTCount;
    CHECK(summary.GetOperands() == SummaryOperands{&report.amount, c.afterwards,
                                                   counts ? nullptr : &report.amount,
                                                   uint16_t(counts ? 0 : 2)});
    // One hint is expected, although the column stands in both places.
    CHECK(listener.heard() == Hints{HintValueTypeChanged});
  }
}

TEST_CASE("A summary that loses its field or its group tells its dependents that it goes") {
  Grouped report;
  auto& ofAmount = report.at(0, {&report.amount, vrSTDCovariance, &report.field("Orders.Id")});
  Listener first(ofAmount);
  report.database().dropColumn("Orders.Amount");
  CHECK(first.heard() == Hints{HintDeleted});
  // Losing the first field clears the second as well, even though Orders.Id is still there. The
  // operation remains.
  CHECK(ofAmount.GetOperands() == SummaryOperands{nullptr, vrSTDCovariance});
  CHECK(ofAmount.GetFormulaName() == "");

  Listener second(report.summary(report.field("Orders.Id"), 2));
  // Nothing uses this summary, so it is destroyed with its group. The one above has a listener,
  // and so it stays and sends the hint.
  const FieldReference unused = watch(report.summary(report.field("Orders.Id"), 2, vrSTCount));
  report.definition().DeleteGroupAreaPair(report.month, true);
  CHECK(second.heard() == Hints{HintDeleted});
  CHECK_FALSE(unused);
}

TEST_CASE("A percentage is stored as the summary that it is made from") {
  Grouped report;
  auto& percentage = report.percentage(2, 1, vrSTAverage);
  const FieldReference used = use(report.addFormula("Share", percentage.GetFormulaReference()));
  const Value amount =
      reference("Orders.Amount", FieldKind::Database, report.fields().GetFieldIndex(&report.amount));
  // The record holds the average and the amount, not the percentage operation and the two
  // summaries that the operands name in memory. The outer record ends with the level, 2.
  CHECK(isSavedAs(report, percentage,
                  record(127, 4,
                         {record(126, 4,
                                 {head("", FieldType::Number, 8), compact(vrSTAverage), compact(0), word(0),
                                  amount, noReference(), word(1), word(1), compact(0)}),
                          word(1), word(2)})));

  const auto copy = report.reread();
  // Reading makes the two averages anew from the one record. They come before the percentage that
  // rests on them, which is why it has index 2.
  REQUIRE(copy->fields().GetFields(FieldKind::Summary).size() == 3);
  CHECK(copy->fields().GetFields(FieldKind::Summary)[2]->GetFormulaReference() ==
        percentage.GetFormulaReference());

  std::string bytes, message;
  CHECK(report.write(
            bytes, [&](QMTSLVStream& to) { return percentage.SaveTSLV(to); }, OlderFormat) ==
        error::percentageNotInOldFormat);
  // The check and the save both refuse, so the refusal can be known before anything is written.
  CHECK_FALSE(percentage.CheckOlderFormat(message));
}

TEST_CASE("The base of a percentage follows its group") {
  Grouped report;
  RDGroupAreaPair& shipped = report.addGroup(report.field("Orders.Shipped"));
  // Level 3 is the shipping date and its base, level 2, is the month.
  const FieldReferenceTo<RDSummaryFieldDefinition> percentage(nullptr, &report.percentage(3, 2));
  report.definition().ReorderGroups(std::array{&report.month, &report.country, &shipped});
  // The month is now the first group. The base refers to the group and not to its old number, so
  // it reads 1.
  CHECK(percentage->GetPercentageBaseGroup() == 1);

  // Reports have been saved with a base that lies inside.
  report.definition().ReorderGroups(std::array{&report.country, &shipped, &report.month});
  // The percentage is now at level 2 and its base at level 3, inside it. In memory the base still
  // follows its group; on reading it is moved to the next group outside, level 1, the country.
  CHECK(percentage->GetPercentageBaseGroup() == 3);
  const auto copy = report.reread();
  CHECK(copy->fields().GetFields(FieldKind::Summary)[2]->GetFormulaReference() ==
        "PercentOfSum ({Orders.Amount}, {Orders.Shipped}, {Customers.Country})");
}

TEST_CASE("Short and damaged records of summaries") {
  Grouped report;
  auto& summary = report.summary(report.amount);
  // Leaves out the last three values of a full summary record, so reading has to supply them
  // itself. The default location and level place the summary in the first group.
  auto stored = [&](int operation, const Value& of, int location = 1) {
    return record(
        127, 4,
        {record(126, 4,
                {head("", FieldType::Date, 4), compact(operation), compact(0), word(0), of, noReference()}),
         word(location), word(1)});
  };
  // The name is empty, so the field is found by its kind and index alone.
  const Value date = reference("", FieldKind::Database, 1);
  REQUIRE_FALSE(readInto(report, summary, stored(vrSTMinimum, date)));
  // Reading just takes in the stored location, and this second step finds the group for it. That
  // is why location 3, further down, passes the reading and fails here.
  REQUIRE_FALSE(summary.ResolveLocation());
  CHECK(summary.GetFormulaReference() == "Minimum ({Orders.Date}, {Customers.Country})");

  // No operation has this number, so the record is refused before it can index anything by
  // operation.
  CHECK(readInto(report, summary, stored(127, date)) == error::unsupportedVersion);
  // There is no formula with this index.
  CHECK(readInto(report, summary, stored(vrSTSum, reference("", FieldKind::Formula, 99))) ==
        error::unsupportedVersion);
  CHECK(readInto(report, summary, stored(vrSTSum, reference("", FieldKind::Summary, 0))) ==
        error::unsupportedVersion);  // itself
  REQUIRE_FALSE(readInto(report, summary, stored(vrSTSum, date, 3)));
  CHECK(summary.ResolveLocation() == error::notSupported);
}

TEST_CASE("A stored total of the details or of the page is that of the whole report") {
  Grouped report;
  RDSummaryFieldDefinition total(&report.fields());
  const FieldReference isStored(nullptr, &report.amount);
  const Value amount =
      reference("Orders.Amount", FieldKind::Database, report.fields().GetFieldIndex(&report.amount));
  // The level 0xFFFF is no group. ResolveLocation must turn it into level 0 and not look for a
  // group with that number.
  REQUIRE_FALSE(readInto(report, total,
                         record(127, 4,
                                {record(126, 4,
                                        {head("", FieldType::Currency, 8), compact(vrSTSum), compact(0),
                                         word(0), amount, noReference()}),
                                 word(1), word(0xFFFF)})));
  REQUIRE_FALSE(total.ResolveLocation());
  CHECK(total.GetGroupNumber() == 0);
  CHECK(total.GetFormulaReference() == "Sum ({Orders.Amount})");
}

TEST_CASE("The summaries of charts come back from archives and from records") {
  Grouped report;
  // The caller owns the summary, unlike those that the report's fields make. A base group of -1
  // means that there is none.
  auto ofChart = [&](const SummaryOperands& operands, int16_t baseGroup = -1) {
    return std::make_unique<RDSummaryFieldDefinition>(&report.fields(), SummaryLocation::AnalysisObject,
                                                      nullptr, operands, baseGroup);
  };
  const auto count = ofChart({&report.amount, vrSTCount});
  // The hold keeps the count alive when the percentage releases it. Without it the last use would
  // end the object while the unique_ptr still owns it.
  count->AddHold();
  // The two cases differ in what must survive: a covariance has a second field and the parameter
  // 4, a percentage has the base group 2.
  for (const auto& summary : {ofChart({&report.amount, vrSTDCovariance, &report.field("Orders.Id"), 4}),
                              ofChart({count.get(), vrSTDPercentage, count.get()}, 2)}) {
    RDSummaryFieldDefinition *copied = nullptr, read(&report.fields());
    REQUIRE_FALSE(stored::fromArchive(
        stored::asArchive([&](QMArchive& to) { return summary->WriteObjectSummary(to); }),
        [&](QMArchive& from) {
          return RDSummaryFieldDefinition::ReadObjectSummary(from, nullptr, report.fields(), copied);
        }));
    REQUIRE_FALSE(readInto(report, read, [&](QMTSLVStream& to) { must(summary->SaveTSLV(to)); }));
    // Both ways must give back the same summary, so the copy from the archive and the one from the
    // record go through the same checks.
    for (const RDSummaryFieldDefinition* other : {copied, &read}) {
      CHECK(other->GetFormulaName() == summary->GetFormulaName());
      CHECK(other->GetOperationParameter() == summary->GetOperationParameter());
      CHECK(other->GetPercentageBaseGroup() == summary->GetPercentageBaseGroup());
      CHECK(other->GetSecondarySummarizedField() != nullptr);
    }
  }
  // Neither making nor reading these summaries may enter them among the fields of the report.
  CHECK(report.fields().GetFields(FieldKind::Summary).empty());
}

TEST_CASE("A running total rests on its field and on its conditions") {
  Grouped report;
  auto& net = report.addFormula("Net", "{Orders.Amount}");
  auto& total = report.total(net, onChangeOf(report.field("Orders.Id")));
  // The walk goes down before it goes on: the total, the formula it sums, the column under that
  // formula, and then the field of the condition.
  CHECK(walked(total, {}) == std::vector<std::string>{"#Total", "@Net", "Orders.Amount", "Orders.Id"});
  CHECK(total.DependsOnFormula(net));
  std::string name;
  // The type comes through the formula: Net gives the amount, and a sum of Currency is Currency.
  CHECK(total.GetNameAndValueType(name) == FieldType::Currency);
  CHECK(name == "#Total: Sum of @Net");

  Listener listener(total);
  // Both hints are due, since a count turns Currency into a whole number and the name no longer
  // begins with a sum.
  total.SetSummaryOperation(vrSTCount, true);
  CHECK(listener.heard() == Hints{HintValueTypeChanged, HintNameChanged});
  // The new kind has no use for a field, so the condition must let go of Orders.Id, which nothing
  // else uses.
  CHECK(total.GetEvaluateCondition().SetConditionKind(vrRTEvalOnFormula));
  CHECK_FALSE(report.field("Orders.Id").IsUsed());
}

TEST_CASE("A running total goes with its field, unless it is used") {
  // With Nothing the reference just watches, and the total goes with the column. With Use the
  // total has to stay, though its field is gone, because something still points to it.
  for (CountedAs as : {CountedAs::Nothing, CountedAs::Use}) {
    Grouped report;
    const FieldReference total(nullptr, &report.total(report.amount), as);
    report.database().dropColumn("Orders.Amount");
    CHECK(bool(total) == (as == CountedAs::Use));
  }
}

TEST_CASE("A condition follows its group, and lapses with it") {
  Grouped report;
  // The condition belongs to the total, so this reference is good as long as the total is.
  const RDRunningTotalCondition& reset =
      report.total(report.amount, nullptr, onChangeOf(report.month)).GetResetCondition();
  CHECK(reset.GetGroupNumber() == 2);
  report.definition().DeleteGroupAreaPair(report.country, true);
  // The condition holds the group and not its number, so the month counts as 1 once the country
  // before it is gone.
  CHECK(reset.GetGroupNumber() == 1);
  report.definition().DeleteGroupAreaPair(report.month, true);
  // When its own group goes, the condition turns into none and does not keep a pointer to it.
  CHECK(reset.GetConditionKind() == vrRTEvalNoCondition);
}

TEST_CASE("Conditions are saved and pasted, also on a field that is stored after them") {
  Grouped report, other;
  RDSQLExpressionFieldDefinition* expression = nullptr;
  REQUIRE_FALSE(report.fields().GetSQLExpressionField("Upper", expression));
  // The evaluating condition needs a field that is stored later than the total, so it can be bound
  // to that field only after all of them have been read.
  auto& total = report.total(report.amount, onChangeOf(report.field("%Upper")), onChangeOf(report.month));
  TestReport copy(TestReport::Empty{});
  static_cast<void>(copy.load(report.save()));  // the empty expression does not compile
  // The same checks go over both ways into another report: one total was saved and loaded, the
  // other pasted into a report that has groups of its own.
  for (RDFieldDefinition* field : {&copy.field("#Total"), &pasted(total, other)}) {
    auto& read = static_cast<RDRunningTotalFieldDefinition&>(*field);
    CHECK(read.GetSummarizedField()->GetFormulaName() == "Orders.Amount");
    CHECK(read.GetEvaluateCondition().GetConditionField()->GetFormulaName() == "%Upper");
    // Index 1 is the second group, the month. It is compared with the pair of the report that now
    // has the field, so a pointer left to the source report would not pass.
    CHECK(read.GetResetCondition().GetGroupArea() == field->GetReportDefinition()->GetGroupAreaPair(1));
  }
}

/*
 * Checks how a field travels from one report to another: it writes its own description into an
 * archive, and the receiving report's field manager reads that and either finds a fitting field or
 * makes a new one. The helper paste joins both halves and returns the receiver's field, so the
 * tests compare addresses to tell reuse from creation. A section passed along decides which group
 * a pasted summary belongs to. The last case feeds in faulty and shortened bytes and expects an
 * error and no field.
 */
#include "report/fields/field_descriptions.h"

#include "manager_tools.h"

using namespace vr;
using namespace stored;

namespace {

std::string describe(const RDFieldDefinition& field) {
  return asArchive([&](QMArchive& archive) { return field.WriteEmbeddedDescription(archive); });
}

uint32_t read(TestReport& report, std::string bytes, RDFieldDefinition*& field,
              RDSection* section = nullptr) {
  return fromArchive(std::move(bytes), [&](QMArchive& archive) {
    return report.fields().ReadEmbeddedField(archive, field, section);
  });
}

// The argument's static type decides the cast: with a concrete type, a field that arrives as
// another kind throws std::bad_cast, while the base class lets any kind pass. The owner check
// makes sure that the result belongs to the receiving report.
template <class T>
T& paste(const T& field, TestReport& into, RDSection* section = nullptr) {
  RDFieldDefinition* pasted = nullptr;
  REQUIRE(read(into, describe(field), pasted, section) == 0);
  REQUIRE(pasted->GetOwner() == &into.fields());
  return dynamic_cast<T&>(*pasted);
}

// The order sets the group numbers: Customers.Country is group 0 and Orders.Date is group 2, which
// the running-total tests rely on.
void addGroups(TestReport& report) {
  for (const char* name : {"Customers.Country", "Customers.Name", "Orders.Date", "Orders.Id"})
    report.addGroup(report.field(name));
}

}  // namespace

TEST_CASE("A field of each kind arrives whole in another report, and only once") {
  TestReport from, to;
  fillReport(from);
  addGroups(to);
  RDSummaryFieldDefinition* weighted = nullptr;
  must(from.fields().GetGroupSummaryField(
      from.definition().GetGroupAreaPair(0),
      {&from.field("@Net"), vrSTDWeightedAvg, &from.field("Orders.Quantity"), 0, vrSummaryAcrossHierarchy},
      weighted));
  const RDFieldDefinition* fields[] = {
      &from.field("Orders.Amount"),
      &from.field("@Net"),
      &from.field("#So far"),
      &from.field("%Upper"),
      weighted,
      from.fields().FindSpecialVarField(vrSVTPageNofM),
      from.fields().GetReportGroupNameField(1),
  };
  RDSection* footer = to.definition().GetSection(AreaKind::Group, 0, 0, false);
  for (const RDFieldDefinition* field : fields) {
    CAPTURE(field->GetFormulaName());
    const RDFieldDefinition& pasted = paste(*field, to, footer);
    // Writing the copy gives the same bytes as writing the source, so nothing that a description
    // holds was lost. Pasting again must return the same object, which shows that the manager
    // looks for a match before it makes a field.
    CHECK(describe(pasted) == describe(*field));
    CHECK(&paste(*field, to, footer) == &pasted);
  }
}

TEST_CASE("A named field that is there stays as it is; an anonymous formula is always new") {
  TestReport from, to;
  to.addFormula("Net", "1");
  addExpression(to, "Upper", "1");
  CHECK(paste(from.addFormula("Net", "2"), to).GetFormulaText() == "1");
  CHECK(paste(addExpression(from, "Upper", "2"), to).GetExpressionText() == "1");
  // Formulas of these kinds are not matched by name: although Net exists already, each paste makes
  // a new one.
  for (int kind : {5, 6, 8, 9, 12, 13}) {
    CAPTURE(kind);
    auto& formula = from.addFormula("Net", "3", {FLFormulaKind(kind)});
    auto& first = paste(formula, to);
    CHECK(first.GetFormulaText() == "3");
    CHECK(&paste(formula, to) != &first);
  }
}

TEST_CASE("A parameter arrives whole, and one that is there stays as it is") {
  TestReport from, to, third;
  auto& own = to.addParameter("&Least", FieldType::String, {.prompt = "Mine?"});
  auto& described = from.addParameter("&Least", FieldType::Number,
                                      {.prompt = "From?",
                                       .limits = {true, 1, 9},
                                       .defaults = {{ValueBytes::Of(500.0), "five"}},
                                       .parameterType = vrQueryParameter,
                                       .nullAllowed = false,
                                       .optionWord = 3});
  CHECK(&paste(described, to) == &own);
  CHECK(own.settings().prompt == "Mine?");
  CHECK(own.GetValueType() == FieldType::String);
  CHECK(paste(described, third).settings() == described.settings());
}

TEST_CASE("Of another report, a field whose name is taken gets one of its own unless both say the same") {
  TestReport from, to;
  const auto addAll = [](TestReport& report, const char* text, FieldType type, const char* summed) {
    const auto always = makeRef<RDRunningTotalCondition>(vrRTEvalNoCondition);
    RDRunningTotalFieldDefinition* total = nullptr;
    must(report.fields().GetRunningTotalField({&report.field(summed)}, "Sum", always, always, total));
    return std::array<RDFieldDefinition*, 4>{&report.addFormula("Net", text),
                                             &report.addParameter("City", type), total,
                                             &addExpression(report, "Upper", text)};
  };
  const auto own = addAll(to, "1", FieldType::String, "Orders.Amount");
  const auto same = addAll(from, "1", FieldType::String, "Orders.Amount");
  TestReport third;
  const auto others = addAll(third, "2", FieldType::Number, "Orders.Quantity");
  const std::string names[] = {"Net 2", "City 2", "Sum 2", "Upper 2"};
  // While this object lives, a taken name leads to a new field unless the definitions agree.
  // Without it, as in the tests above, the field that is there would win.
  const ForeignFields foreign;
  for (size_t i = 0; i < own.size(); ++i) {
    CAPTURE(names[i]);
    CHECK(&paste(*same[i], to) == own[i]);
    const RDFieldDefinition& other = paste(*others[i], to);
    CHECK(other.GetName() == names[i]);
    // The second paste has to recognise Net 2 as the earlier copy; otherwise each paste would add
    // a field with yet another number.
    CHECK(&paste(*others[i], to) == &other);
  }
}

TEST_CASE("A pasted parameter keeps the column whose values it offers when the report is saved") {
  TestReport from, to;
  paste(from.addParameter("Country", FieldType::String, {.linkedFieldName = "Customers.Country"}), to);
  to.fields().ApplyParameterLinks(true);
  CHECK(to.reread()->fields().GetParameterField(0)->settings().linkedFieldName == "Customers.Country");
}

TEST_CASE("A running total that is there keeps its conditions, and nothing stays of the pasted ones") {
  TestReport from, to;
  addGroups(from);
  addGroups(to);
  auto evaluate = makeRef<RDRunningTotalCondition>(vrRTEvalOnFormula);
  evaluate->SetConditionFormula(
      &from.addFormula("", "{Orders.Shipped}", {FLFormulaKind::RunningTotalCondition}));
  auto reset = makeRef<RDRunningTotalCondition>(vrRTEvalOnChangeOfGroup);
  reset->SetGroupArea(from.definition().GetGroupAreaPair(2));
  RDRunningTotalFieldDefinition* total = nullptr;
  must(from.fields().GetRunningTotalField({&from.field("Orders.Amount")}, "Sent", evaluate, reset, total));

  auto& pasted = paste(*total, to);
  CHECK(pasted.GetEvaluateCondition().GetConditionFormula()->GetFormulaText() == "{Orders.Shipped}");
  const size_t formulas = to.fields().GetFormulaFieldCount();
  // The source now differs from the copy. Pasting it again must find the existing total, leave its
  // reset at group 2, and keep nothing of the condition formula that came along, which the
  // unchanged formula count shows.
  reset->SetConditionKind(vrRTEvalNoCondition);
  CHECK(&paste(*total, to) == &pasted);
  CHECK(pasted.GetResetCondition().GetGroupArea() == to.definition().GetGroupAreaPair(2));
  CHECK(to.fields().GetFormulaFieldCount() == formulas);
}

TEST_CASE("A running total that watches a group counts and sums on where there is none") {
  TestReport from, to;
  addGroups(from);
  const auto byDay = makeRef<RDRunningTotalCondition>(vrRTEvalOnChangeOfGroup);
  byDay->SetGroupArea(from.definition().GetGroupAreaPair(2));
  RDRunningTotalFieldDefinition* total = nullptr;
  must(from.fields().GetRunningTotalField({&from.field("Orders.Amount")}, "Sum", byDay, byDay, total));
  // The receiving report has no groups, so neither condition has anything to watch. Both fall back
  // to vrRTEvalNoCondition, and the paste itself still succeeds.
  const auto& pasted = paste(*total, to);
  CHECK(pasted.GetEvaluateCondition().GetConditionKind() == vrRTEvalNoCondition);
  CHECK(pasted.GetResetCondition().GetConditionKind() == vrRTEvalNoCondition);
}

TEST_CASE("The base of a percentage lies outside the group that it is pasted into") {
  TestReport from;
  addGroups(from);
  RDFieldDefinition& amount = from.field("Orders.Amount");
  RDSummaryFieldDefinition* percentage = nullptr;
  must(from.fields().GetGroupSummaryField(
      from.definition().GetGroupAreaPair(3),
      {&from.summary(amount, 4), vrSTDPercentage, &from.summary(amount, 3)}, percentage));
  // The base is worked out anew for the place where the percentage lands: at group index 3 it is
  // 3, at index 1 it is 1. At index 0 and outside the groups nothing lies further out, and it is
  // 0.
  const struct {
    AreaKind kind;
    uint16_t group;
    int16_t base;
  } cases[] = {
      {AreaKind::Group, 3, 3},  {AreaKind::Group, 2, 2}, {AreaKind::Group, 1, 1},  {AreaKind::Group, 0, 0},
      {AreaKind::Report, 0, 0}, {AreaKind::Page, 0, 0},  {AreaKind::Detail, 0, 0},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    // Each case gets a new report, since a percentage pasted earlier might otherwise be found
    // again.
    TestReport to;
    addGroups(to);
    RDSection* section = to.definition().GetSection(c.kind, 0, c.group);
    auto& pasted = paste(*percentage, to, section);
    // An area pair that belongs to no group may answer with a negative number, which the summary
    // holds as 0.
    CHECK(pasted.GetGroupNumber() == std::max<int16_t>(section->GetAreaPair()->GetGroupNumber(), 0));
    CHECK(pasted.GetPercentageBaseGroup() == c.base);
  }
}

TEST_CASE("Descriptions that cannot be read") {
  // The bytes 06 and 02 are the lengths of the names behind them. Rows that append this
  // description supply a valid operand, so their failure comes from what precedes it.
  const std::string id = hex("00 00 06") + "Orders" + hex("02") + "Id";
  std::string endless;
  // Each round opens another summary, so the description is nested 100,000 levels deep. The reader
  // has to stop with an error before the stack is used up.
  for (int i = 0; i < 100'000; ++i) endless += hex("02 00 00 00 00 00");
  const struct {
    const char* what;
    std::string bytes;
    uint32_t result;
  } cases[] = {
      {"another table", hex("00 00 05") + "Sales" + hex("06") + "Amount", 28961},
      {"no such kind", hex("0B 00"), 14593},
      {"no such operation", hex("02 00 7F 00 00 00") + id, 14596},
      {"a percentage of no summary", hex("02 00 13 00 00 00") + id, 14596},
      {"a generation of no dimension", hex("07 00 01 00") + id, 14596},
      {"a condition that is no formula", hex("09 00 00 00 01 00 00 00 00 00 00 00 00 03 00") + id, 14596},
      {"summaries of summaries without end", endless, 14596},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    TestReport report;
    RDFieldDefinition* field = nullptr;
    CHECK(read(report, c.bytes, field) == c.result);
    CHECK(!field);
    if (c.result == 28961) CHECK(QMGetCurrentError()->text() == "Sales.Amount");
  }

  TestReport report;
  const std::string whole = describe(addRunningTotal(report, "So far", report.addFormula("Net", "1")));
  // Each shorter beginning, the empty one included, has to fail and leave no field behind; a
  // truncated description must not pass for a smaller complete one.
  for (size_t size = 0; size < whole.size(); ++size) {
    RDFieldDefinition* field = nullptr;
    CHECK(read(report, whole.substr(0, size), field) != 0);
    CHECK(!field);
  }
}

// Random summaries, each beside a formula that names it as formulas do, also after the groups have changed.
// VR_SEEDS=FIRST-LAST brings more.
#include "platform/base/enum_size.h"
#include "report/commands/groups/group_commands.h"
#include "report/fields/summary_kinds.h"
#include "server_report.h"
#include "support/seeds.h"
#include "together/chance.h"

using namespace vr;

namespace {

// Each seed drives one Chance, from which a report with up to two groups and up to six pairs of
// summary and formula is built. Both fields of a pair go into the same footer, and every record
// read is then a point at which their texts must agree. The groups are then changed under the same
// pairs and the report is read again, so the field pointers in pairs_ have to outlive that change.
// Groups come before summaries, because a summary draws its level from the groups that exist.
constexpr const char* kSummedColumns[] = {"goods.name", "goods.country", "goods.price", "goods.day",
                                          "goods.stock"};

class Summarized : public GoodsReport {
 public:
  explicit Summarized(Chance& chance) : GoodsReport(BackEnd::Sqlite), chance_(chance) {
    definition().SetPerformGroupingOnServer(chance.oneIn(2));
    // A draw that hits a column already grouped adds nothing, so two rounds may leave one group.
    for (uint32_t left = chance.below(3); left; --left) insertGroup();
    for (int i = 0; i < 6; ++i) addSummary();
  }

  void changeGroups() {
    insertGroup();
    if (hasPercentage_) return;  // The group of its whole must stay around that of its part.
    std::vector<RDGroupAreaPair*> order;
    // Inserting at the front reverses the order: groups A, B, C are submitted as C, B, A.
    for (uint16_t n = 0; RDGroupAreaPair* group = definition().GetGroupAreaPair(n); ++n)
      order.insert(order.begin(), group);
    must(document().SubmitCommand(std::make_unique<ReorderGroupCommand>(document(), order)));
  }

  // "" or the summary whose formula has another value.
  std::string difference() {
    // Reading again on each call is what lets the second call see the changed groups.
    must(readReport(document(), source));
    const auto reader = makeRef<DSRecordReader>(*source);
    for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNext()))
      for (const auto& [summary, formula] : pairs_)
        if (exactText(*reader, *summary) != exactText(*reader, *formula))
          return summary->GetFormulaReference();
    return "";
  }

 private:
  // By a column that makes no group yet.
  void insertGroup() {
    RDFieldDefinition& column = field(chance_.any(kSummedColumns));
    for (uint16_t n = 0; const RDGroupAreaPair* group = definition().GetGroupAreaPair(n); ++n)
      if (group->GetGroupOptions().GetConditionField() == &column) return;
    // Only a date column draws a condition, from 0 to 7; the others take 0.
    const RDGroupOptions options(&column,
                                 column.GetValueType() == FieldType::Date ? int32_t(chance_.below(8)) : 0);
    must(document().SubmitCommand(std::make_unique<InsertGroupCommand>(document(), NewGroup{options})));
  }
  void addSummary() {
    // With two groups this gives 0, 1 or 2, where 0 stands outside them.
    const uint16_t level = uint16_t(chance_.below(definition().GetNumberOfGroups() + 1u));
    SummaryOperands operands{&field(chance_.any(kSummedColumns)),
                             VRSummaryType(chance_.below(enumSize<VRSummaryType>()))};
    // An operation that does not suit the column is dropped without another try, so there can be
    // fewer than six pairs.
    if (!canSummarize(operands.operation, *operands.field)) return;
    const SummaryKind& kind = summaryKindOf(operands.operation);
    if (kind.hasSecondField()) operands.second = &field("goods.stock");
    if (kind.argument == SummaryArgument::Parameter) operands.parameter = uint16_t(1 + chance_.below(4));
    RDSummaryFieldDefinition* summary = &find(level, operands);
    // Level 0 is left out because a percentage needs a whole at a lower level: at level 2 the
    // whole is drawn from 0 or 1, with the same operands as the part.
    if (level && canSummarize(vrSTDPercentage, *summary) && chance_.oneIn(2)) {
      hasPercentage_ = true;
      RDSummaryFieldDefinition& whole = find(uint16_t(chance_.below(level)), operands);
      summary = &find(level, {summary, vrSTDPercentage, &whole});
    }
    show(*summary, &footer(level));
    // The number of pairs so far keeps the names distinct: F0, F1 and so on.
    RDFieldDefinition& formula =
        addFormula("F" + std::to_string(pairs_.size()), summary->GetFormulaReference());
    pairs_.emplace_back(summary, &show(formula, &footer(level)));
  }
  RDSummaryFieldDefinition& find(uint16_t level, const SummaryOperands& operands) {
    RDSummaryFieldDefinition* found = nullptr;
    must(fields().GetGroupSummaryField(definition().GetAreaPairForLevel(level), operands, found));
    return *found;
  }
  // A count is a whole number, and its formula's a fraction.
  static std::string exactText(DSRecordReader& reader, RDFieldDefinition& field) {
    Ref<DSDataValue> value;
    const void* bytes = nullptr;
    must(reader.GetValue(field, RecordSlot::Current, value));
    if (value) must(value->GetValuePtr(bytes));
    // A null equals only another null here, not a zero or an empty text.
    if (!bytes) return "-";
    // Going through double gives a count of 3 and a formula's 3.0 the same text, "3.000000";
    // digits past the sixth decimal are not compared.
    if (field.IsNumeric()) return std::to_string(DSDataValue::ToDouble(field.GetValueType(), bytes));
    if (field.GetValueType() == FieldType::String) return std::string(valueText(bytes));
    return std::to_string(valueAs<int32_t>(bytes));
  }

  Chance& chance_;
  std::vector<std::pair<RDFieldDefinition*, RDFieldDefinition*>> pairs_;
  // Once set it stays set, as the percentage remains in the report.
  bool hasPercentage_ = false;
};

}  // namespace

TEST_CASE("A formula that names a summary has its value, whatever is summarized and by which groups") {
  forEachSeed(seedsUpTo(20), [](uint32_t seed) {
    Chance chance(seed);
    Summarized report(chance);
    // Comparing with "" rather than testing a bool makes a failure show the reference of the
    // summary that differs.
    CHECK(report.difference() == "");
    report.changeGroups();
    CHECK(report.difference() == "");
  });
}

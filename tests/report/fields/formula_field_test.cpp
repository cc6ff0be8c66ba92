/*
 * Checks the life of a formula field: what its role gives it, when it compiles, which fields it
 * keeps in use, what its users hear, and how it is evaluated and stored. Much of it rests on one
 * rule: a formula uses the fields in its text only while somebody uses the formula, so many cases
 * create or clear a reference to start or end that chain. Compile and the evaluating methods
 * return an error code, so a false result means success. The readers from report.reader supply the
 * row that a formula is evaluated on.
 */
#include <pthread.h>

#include "field_tools.h"
#include "formula/error.h"
#include "formula/variables/variable.h"
#include "report/definition/formula_interface.h"

using namespace vr;
using namespace vr::fieldTest;
using Names = std::vector<std::string>;

namespace {

// Runs the body on a thread with a stack of the given size, so that depth can be tested
// independently of the stack the tests run on.
void runOnStackOf(size_t bytes, std::function<void()> body) {
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, bytes);
  // A lambda without captures converts to the plain function pointer that pthread_create takes.
  // The body travels as the void pointer.
  auto run = [](void* function) -> void* {
    (*static_cast<std::function<void()>*>(function))();
    return nullptr;
  };
  pthread_t thread;
  REQUIRE(pthread_create(&thread, &attributes, run, &body) == 0);
  // The thread reads the body through its address, so this function must not return before the
  // thread has ended.
  pthread_join(thread, nullptr);
  pthread_attr_destroy(&attributes);
}

// Evaluation yields numbers in hundredths, so a scaled 32000 is 320. The row picks the record that
// the columns are read from.
double valueOf(TestReport& report, RDFormulaFieldDefinition& formula, size_t row = 0) {
  double scaled = 0;
  must(formula.EvaluateToNumber({report.reader(row).get()}, {}, scaled));
  return scaled / 100;
}

// The count is taken from the list of references, so the two cannot disagree. "last" ends the
// inner record and "later" follows it in the outer one; leaving either empty gives a shorter form
// of the record.
Value formulaRecord(Values references, Values last, Values later) {
  Values base{head("Net", FieldType::Currency, 8),
              word(int(references.size())),
              all(references),
              text("{Orders.Amount}"),
              compact(0),
              compact(0),
              word(1)};
  base.insert(base.end(), 6, word(0));
  base.push_back(all(last));
  return record(119, 4, {record(118, 4, base), all(later)});
}

}  // namespace

TEST_CASE("What a formula's role gives it") {
  using enum FLFormulaKind;
  using enum FieldType;
  // Some roles replace the given name by one of their own, others keep it. An unknown kind such as
  // 99 behaves like a named formula, and a format with an unknown name keeps "Given" and the type
  // String.
  const struct {
    FormulaRole role;
    std::string name;
    FieldType type;
    bool sendsNotices = false;
  } cases[] = {
      {{Named}, "Given", String, true},
      {{RecordSelection}, "Record_Selection", Boolean},
      {{GroupSearch}, "Group_Search", Boolean},
      {{AnonymousNumber}, "Given", Number},
      {{RunningTotalCondition}, "Running_Total_Condition_Formula", String},
      {{ListedCondition}, "Given", String, true},
      {{AlertCondition}, "Given", Boolean},
      {{FLFormulaKind(99)}, "Given", String, true},
      {{Format, 22, FormulaName::SuppressIfZero}, "Suppress_If_Zero", Boolean},
      {{Format, 33, FormulaName::SectionVisibility}, "Section_Visibility", Boolean},
      {{Format, 23, FormulaName::ToolTipText}, "Tool_Tip_Text", String},
      {{Format, 34, FormulaName::FontSize}, "Font_Size", Number},
      {{Format, 1, FormulaName::FontColor}, "Font_Color", Number},
      {{Format, 35, FormulaName(255)}, "Given", String},
      {{Format, -1}, "Given", String},
  };
  for (const auto& c : cases) {
    CAPTURE(c.name);
    // Made without a manager: name, type and notices must follow from the role alone.
    const RDFormulaFieldDefinition formula(nullptr, "Given", c.role);
    CHECK(formula.GetName() == c.name);
    CHECK(formula.GetValueType() == c.type);
    CHECK(formula.SendsUseNotices() == c.sendsNotices);
  }
}

TEST_CASE("A formula uses what it names only while it is used itself") {
  TestReport report;
  auto& net = report.addFormula("Net", "{Orders.Amount} + {Orders.Amount}");
  auto& twice = report.addFormula("Twice", "{@Net} * 2");
  RDFieldDefinition& amount = report.field("Orders.Amount");
  REQUIRE_FALSE(twice.Compile());
  // Compiling alone uses nothing, although it has found the column through two formulas.
  CHECK_FALSE(amount.IsUsed());

  FieldReference used = use(twice);
  // The column is named twice in one text but counts once. Its use comes from "Net", which is
  // itself used by "Twice".
  CHECK(amount.GetUseCount() == 1);
  CHECK(net.GetValueType() == FieldType::Currency);
  CHECK(twice.GetEvaluationLevel() == EvaluationLevel::WhileReading);
  // Twice (Amount + Amount) is four times the amount, so an amount of 80 in row 1 gives 320.
  CHECK(valueOf(report, twice, 1) == 320);
  CHECK(twice.RestsOnSingleUseDatabaseField());
  CHECK(twice.IsInList(std::array{&amount}));
  CHECK_FALSE(net.IsInList(std::array{used.get()}));

  used.Set(nullptr);
  CHECK_FALSE(amount.IsUsedOrHeld());
  // The compiled code goes with the last use, so evaluating without a user is an error and not a
  // silent compile.
  CHECK(twice.Evaluate({}) == error::badFormulaCode);
  // It is stored with what it names, whoever has looked at it.
  CHECK(twice.GetReferencedFields() == std::vector<RDFieldDefinition*>{&net});
}

TEST_CASE("Which formulas end with their last use") {
  using enum FLFormulaKind;
  for (auto [kind, ends] : {std::pair{Named, false},
                            {AnonymousNumber, true},
                            {Format, true},
                            {AnonymousCondition, false},
                            {RunningTotalCondition, false},
                            {AnonymousTyped, true},
                            {AlertCondition, true},
                            {AlertMessage, true}}) {
    TestReport report;
    const FieldReference formula = watch(report.addFormula("F", "", {kind}));
    {
      // While the report is busy, the end of the last use must not destroy the formula, as
      // somebody may still be working with it. The second use, after this scope, is the one that
      // ends it.
      const RDReportDefinition::BusyScope busy(report.definition());
      use(*formula);
      REQUIRE(formula);
    }
    use(*formula);
    // An emptied watch means that the formula is gone. The watch itself does not keep it alive.
    CHECK(!formula == ends);
  }
}

TEST_CASE("A format's formula that is still held tells its holders to let go") {
  TestReport report;
  Listener holder(*report.conditional(kNumberAttribute, "1"), CountedAs::Hold);
  const FieldReference formula = watch(*holder.field);
  // The only use ends here, but the holder still has the formula. It hears that the formula is to
  // be deleted, yet the object lives on until the holder clears its reference below.
  use(*formula);
  CHECK(holder.heard() == Hints{HintDeleted});
  holder.field.Set(nullptr);
  CHECK_FALSE(formula);
}

TEST_CASE("A new text reaches the formulas that build on it") {
  TestReport report;
  auto& base = report.addFormula("Base", "2");
  auto& built = report.addFormula("Built", "{@Base} * 10");
  Listener ofBuilt(built), ofBase(base);

  // The same text again must not cost a compile or disturb the users.
  base.SetFormulaText("2");
  CHECK(base.IsCompiled());
  CHECK(ofBase.heard().empty());

  base.SetFormulaText("3");
  CHECK(ofBase.heard() == Hints{HintTextChanged});
  // "Built" was not touched itself: 3 * 10 shows that it works with the new base.
  CHECK(valueOf(report, built) == 30);
  CHECK(built.changed);

  base.SetFormulaText("{Orders.Amount}");
  // The list holds everything since the listener was made. The step from "2" to "3" is missing
  // from it, because the type of the result stayed the same. The column brings a new type and a
  // new level, which do reach the users of "Built".
  CHECK(ofBuilt.heard() == Hints{HintValueTypeChanged, HintNameChanged, HintEvaluationLevelChanged});
  // The amount in row 0 is 120.50, and ten times that is 1205.
  CHECK(valueOf(report, built) == 1205);
}

TEST_CASE("A formula with a running total uses what that adds up") {
  TestReport report;
  auto& base = report.addFormula("Base", "{Orders.Quantity} * 2");
  RDRunningTotalFieldDefinition* soFar = nullptr;
  must(report.fields().GetRunningTotalField({&base}, "So far", makeRef<RDRunningTotalCondition>(),
                                            makeRef<RDRunningTotalCondition>(), soFar));
  auto& total = report.addFormula("Total", "{#So far}");
  const FieldReference use(nullptr, &total);
  // "Total" names just the running total, yet its property has to follow the text of "Base" two
  // steps away. The third text switches it back on after the constant has switched it off.
  for (const auto& [text, usesRecords] :
       {std::pair("{Orders.Quantity} * 2", true), {"2", false}, {"{Orders.Quantity}", true}}) {
    base.SetFormulaText(text);
    must(base.Compile());
    CHECK(total.GetProperties().UsesRecordData == usesRecords);
  }
}

TEST_CASE("While the report is busy, formulas only become stale") {
  TestReport report;
  auto& limit = report.addParameter("Limit", FieldType::Number);
  auto& base = report.addFormula("Base", "{?Limit}");
  auto& built = report.addFormula("Built", "{@Base} + {?Limit}");
  Listener listener(built);
  const RDReportDefinition::BusyScope busy(report.definition());
  limit.SetValueType(FieldType::Currency);
  CHECK_FALSE(base.IsCompiled());
  CHECK_FALSE(built.IsCompiled());
  // "Built" depends on the parameter directly and through "Base", but its user hears of the change
  // once.
  CHECK(listener.heard() == Hints{HintStale});
}

TEST_CASE("A formula that loses a field is stale; a search is over") {
  TestReport report;
  auto& net = report.addFormula("Net", "{Orders.Amount} * {Orders.Quantity}");
  const FieldReference used = use(net);
  RDFormulaFieldDefinition& search = *report.definition().GetRecordSearchFormula();
  search.SetFormulaText("{Orders.Amount} > 0");
  REQUIRE_FALSE(search.Compile());

  // Both formulas name this column. The net formula keeps its text and its other field but can no
  // longer be evaluated, while the search loses its text.
  report.database().dropColumn("Orders.Amount");
  CHECK(walked(net, kAllFields) == Names{"@Net", "Orders.Quantity"});
  CHECK(net.GetCompiled().fields.size() == 1);
  // Starts as true to show that a failed evaluation sets it to false, so a record does not pass by
  // accident.
  bool holds = true;
  CHECK(net.EvaluateCondition(nullptr, holds) == error::badFormulaCode);
  CHECK_FALSE(holds);
  CHECK_FALSE(search.HasText());
  CHECK_FALSE(search.EvaluateCondition(nullptr, holds));
  // A condition without a text is met and is no error.
  CHECK(holds);
}

TEST_CASE("Formulas in a circle do not compile, and leave nothing in use") {
  TestReport report;
  auto& a = report.addFormula("A", "{@B} + 1");
  auto& b = report.addFormula("B", "1");
  FieldReference used = use(a);
  // "A" is in use and names "B", so this text closes the circle at a moment when both are
  // connected.
  b.SetFormulaText("{@A} + 1");
  CHECK_FALSE(a.IsCompiled());
  CHECK(b.Compile().value == 29226);
  used.Set(nullptr);
  // The failed compile must have taken back every use it had begun. Otherwise the two formulas
  // would keep each other in use for good.
  CHECK_FALSE(b.IsUsedOrHeld());
}

TEST_CASE("A fault at the end of a long chain is found at once") {
  TestReport report;
  report.addFormula("F0", "1 +");
  // If each link tried its predecessor twice, the last one would cause 2 to the power of 60
  // compiles. The case ends in a reasonable time only if a failure is not tried again at each
  // level.
  for (int i = 1; i <= 60; ++i)
    report.addFormula("F" + std::to_string(i), "{@F" + std::to_string(i - 1) + "}");
  const FieldReference last = use(report.field("@F60"));
  CHECK_FALSE(last->AsFormula()->IsCompiled());
}

TEST_CASE("A chain of 1,000 formulas answers an error, also on a small stack") {
  for (bool usedOneByOne : {false, true}) {  // Then no compile is deep, but the evaluation is.
    CAPTURE(usedOneByOne);
    runOnStackOf(512 * 1024, [&] {
      TestReport report;
      FieldReference last = use(report.addFormula("F0", "{Orders.Id}"));
      for (int i = 1; i <= 1000; ++i) {
        auto& link = report.addFormula("F" + std::to_string(i), "{@F" + std::to_string(i - 1) + "} + 1");
        // In the second pass each link is used at once, so its predecessor is already compiled.
        // The new reference is made before the old one is released, which keeps the chain in use
        // throughout. In the first pass the last link alone is used, and its compile has to go
        // down the whole chain.
        if (usedOneByOne || i == 1000) last = use(link);
      }
      auto& formula = static_cast<RDFormulaFieldDefinition&>(*last);
      CHECK((usedOneByOne ? formula.Evaluate({report.reader().get()}) : formula.Compile()) != 0);
      CHECK(QMGetCurrentError()->GetRootCode() == error::formulaTooComplex);
      FieldCollector used;
      // Nothing is checked here beyond the return: a walk over 1,000 links must also manage with
      // the small stack.
      formula.EnumerateFields(used, {});
    });
  }
}

TEST_CASE("Variables are counted while the formula is used") {
  TestReport report;
  auto& counter = report.addFormula("Count", "WhilePrintingRecords; Global NumberVar n := n + 1");
  auto& local = report.addFormula("Local", "Local NumberVar m := 1");
  FLFormulaVariableManager& variables = report.document().GetFormulaInterface()->GetVariableManager();
  FieldReference used = use(counter), usedLocal = use(local);
  REQUIRE_FALSE(counter.Compile());
  CHECK(variables.FindVariable("n", FLScope::Global, nullptr)->GetReferenceCount() == 1);
  CHECK(counter.HasPrintTimeState());
  // IsEmpty is not about the text: the local formula has one and still answers true, while the
  // formula that changes a global variable does not.
  CHECK_FALSE(counter.IsEmpty());
  CHECK(local.IsEmpty());
  used.Set(nullptr);
  // The variable belongs to the formulas that use it and goes away with the last of them.
  CHECK(variables.FindVariable("n", FLScope::Global, nullptr) == nullptr);
}

TEST_CASE("Whole numbers from 1 to 3") {
  // The default is 2, so "DefaultAttribute + 1" gives 3. An empty text and a null column give the
  // default itself. A result outside 1 to 3, or one that is not whole, is an error and leaves 0.
  const struct {
    const char* text;
    int64_t whole;
    ErrorCode code = 0;
  } cases[] = {
      {"1", 1},
      {"3", 3},
      {"DefaultAttribute + 1", 3},
      {"{Orders.Discount}", 2},  // null: the default
      {"", 2},
      {"4", 0, error::badFormulaResult},
      {"0", 0, error::badFormulaResult},
      {"2.5", 0, error::badFormulaResult},
      {"1 +", 0, error::badFormulaCode},
  };
  TestReport report;
  for (const auto& c : cases) {
    CAPTURE(c.text);
    const FormulaReference formula(nullptr, report.conditional(kNumberAttribute, c.text));
    // A value that no row expects, so a call that leaves the result untouched fails the check.
    int64_t whole = -1;
    // The default is passed in hundredths: 200 means 2.
    CHECK(formula->EvaluateToWhole({report.reader(2).get()}, FLRunValue::Number(200), 1, 3, whole) == c.code);
    CHECK(whole == c.whole);
    CHECK(formula->GetValueType() == FieldType::Number);
    if (c.code == error::badFormulaResult)
      CHECK(FLFormulaErrorInfo::FindInChain(QMGetCurrentError())->formula() == formula.get());
  }
}

TEST_CASE("Texts compare as the report says, and the reader from before comes back") {
  TestReport report;
  const FormulaReference formula(nullptr, report.conditional(kFlagAttribute, "{Customers.Name} = \"ANA\""));
  RDReportFormulaInterface& host = *report.document().GetFormulaInterface();
  const auto outer = report.reader(2);
  // Attaches another reader first. Each evaluation below brings its own, and must put this one
  // back when it is done.
  const RDReportFormulaInterface::ReaderScope attached(host, outer.get());
  for (bool ignoreCase : {true, false}) {
    report.definition().SetCaseInsensitiveCompare(ignoreCase);
    // Starts as the opposite of what is expected, so an evaluation that does not write its result
    // is noticed.
    bool truth = !ignoreCase;
    REQUIRE_FALSE(formula->EvaluateToBoolean({report.reader(0).get()}, {}, truth));
    CHECK(truth == ignoreCase);
  }
  CHECK(host.GetRecordReader() == outer.get());
  CHECK(formula->IsStringSensitive());
}

TEST_CASE("Texts that are known when a formula compiles compare as the report says now") {
  TestReport report;
  // Both sides are constants, so the answer can be settled while compiling. A change of the
  // report's setting must therefore reach the compiled formula, and also its user, which does not
  // compare any texts itself.
  report.addFormula("Same", "\"ana\" = \"ANA\"");
  const FormulaReference user(nullptr, report.conditional(kFlagAttribute, "not {@Same}"));
  for (bool ignoreCase : {false, true, false}) {
    report.definition().SetCaseInsensitiveCompare(ignoreCase);
    bool truth = ignoreCase;
    REQUIRE_FALSE(user->EvaluateToBoolean({report.reader(0).get()}, {}, truth));
    // With case ignored "Same" is true, and "not" turns it into false. The third pass shows that
    // the way back works as well.
    CHECK(truth == !ignoreCase);
  }
}

TEST_CASE("A variable keeps its type while others count on it, and what compiles now does not") {
  TestReport report;
  const FieldReference counting = use(report.addFormula("Count", "Global NumberVar n := n + 1"));
  RDFormulaFieldDefinition& unused = report.addFormula("Unused", "Global NumberVar n");
  REQUIRE_FALSE(unused.Compile());
  unused.SetFormulaText("Global StringVar n := 'x'");
  // "Count" is in use and declares n as a number, so a text variable of that name is refused.
  CHECK(unused.Compile() == error::variableTypeConflict);

  RDFormulaFieldDefinition& outer = report.addFormula("Outer", "Global NumberVar m");
  const FieldReference shown = use(outer);
  report.addFormula("Inner", "Global StringVar m := 'x'");
  // The old text of "Outer" declared m as a number and nobody else did. While "Outer" is compiled
  // anew its own former declaration must not count, so "Inner" is free to make m a text.
  outer.SetFormulaText("{@Inner} + 'y'");
  CHECK_FALSE(outer.Compile());
}

TEST_CASE("Walks over formulas") {
  TestReport report;
  report.addFormula("Share", "{Orders.Quantity} / Sum({Orders.Discount})");
  const FieldReference format = use(*report.conditional(kNumberAttribute, "{@Share}"));
  CHECK(walked(*format, {}).empty());
  CHECK(walked(*format, {.printTimeOnly = true, .formatFormulas = true}) == Names{"@???", "@Share"});
  CHECK(walked(report.field("@Share"), {}).size() == 3);
  // The formula itself, the column, the sum and the column that is summed make four. The plain
  // walk meets three of them.
  CHECK(walked(report.field("@Share"), kAllFields).size() == 4);
}

TEST_CASE("Duplicates") {
  TestReport report;
  auto& named = report.addFormula("Net", "1");
  // A named formula is shared and not copied, so the caller gets the same object back. Null stays
  // null.
  CHECK(RDFormulaFieldDefinition::Duplicate(&named) == &named);
  CHECK(RDFormulaFieldDefinition::Duplicate(nullptr) == nullptr);

  auto& typed = report.addFormula("Order", "{Orders.Date}", {FLFormulaKind::AnonymousTyped});
  typed.SetTypeAndLength(FieldType::Date, 4);
  typed.SetLinkedFormula(&named);
  FormulaReference copy(nullptr, RDFormulaFieldDefinition::Duplicate(&typed));
  CHECK(copy.get() != &typed);
  CHECK(copy->IsCompiled());
  // The link counts as a use of the named formula, once from the original and once from the copy.
  // Releasing the copy must give its share back.
  CHECK(named.GetUseCount() == 2);
  copy.Set(nullptr);
  CHECK(named.GetUseCount() == 1);
}

TEST_CASE("The record of a formula, also in its shorter forms") {
  TestReport report;
  auto& net = report.addFormula("Net", "{Orders.Amount}");
  const FieldReference used = use(net);
  // Index 0 is right because the column is in use through "Net", and records number the used
  // database fields.
  const Value amount = reference("Orders.Amount", FieldKind::Database, 0);
  CHECK(isSavedAs(report, net, formulaRecord({amount}, {compact(0)}, {word(0), word(0)})));

  RDFormulaFieldDefinition read(&report.fields());
  // The list counts two references, one of them empty. The empty one is skipped in reading and
  // does not show among the fields below.
  REQUIRE_FALSE(
      readInto(report, read, formulaRecord({amount, noReference()}, {compact(1)}, {word(1), word(1)})));
  CHECK(read.GetSyntax() == FLSyntax::Basic);
  CHECK(read.GetPrintTimeStateFlag());
  CHECK(read.GetEvaluationLevel() == EvaluationLevel::WhileReading);
  CHECK(read.GetReferencedFields() == std::vector{&report.field("Orders.Amount")});
  // The use comes from "Net". The formula that was just read names the column too but has no user,
  // so it adds nothing.
  CHECK(report.field("Orders.Amount").GetUseCount() == 1);
  read.SetFormulaText("if");
  FieldReference firstUse = use(read);
  firstUse.Set(nullptr);
  // The text "if" does not compile. Even after a use has begun and ended, the references from the
  // record must remain, or saving the formula again would lose them.
  CHECK(read.GetReferencedFields() == std::vector{&report.field("Orders.Amount")});

  // Without the later values the reader falls back to its defaults, and must not keep the Basic
  // syntax from the record before.
  REQUIRE_FALSE(readInto(report, read, formulaRecord({}, {}, {})));
  CHECK(read.GetSyntax() == FLSyntax::Vantrel);
  CHECK_FALSE(read.GetProperties().UsesAlerts);

  // The first reference is good and the second points to a formula that does not exist. The whole
  // list is dropped, so no half of it is left.
  CHECK(readInto(report, read, formulaRecord({amount, reference("", FieldKind::Formula, 7)}, {}, {})) ==
        error::unsupportedVersion);
  CHECK(read.GetReferencedFields().empty());
}

TEST_CASE("Formulas that a damaged file links in a circle are walked once") {
  TestReport report;
  auto& self = report.addFormula("Net", "");
  // The formula is the first of its kind, so index 0 in its own record refers to itself.
  REQUIRE_FALSE(readInto(report, self, formulaRecord({reference("", FieldKind::Formula, 0)}, {}, {})));
  CHECK(walked(self, kAllFields) == Names{"@Net"});
  CHECK_FALSE(self.IsInList({}));
  // Keeps the new text below from being compiled, so the notice has to travel along the stored
  // references, which lead in a circle.
  const RDReportDefinition::BusyScope busy(report.definition());
  Listener listener(self);
  self.SetFormulaText("1");
  // One hint of each sort: the notice comes back to the formula but is not sent a second time.
  CHECK(listener.heard() == Hints{HintTextChanged, HintStale});
}

TEST_CASE("Basic syntax is not for the older format") {
  TestReport report;
  auto& formula = report.addFormula("Net", "");
  formula.SetFormulaTextAndSyntax("formula = 1", FLSyntax::Basic);
  // The message goes in with the name to complain about and comes out with the reason added to it.
  std::string bytes, message = "Orders";
  CHECK(report.write(
            bytes, [&](QMTSLVStream& to) { return formula.SaveTSLV(to); }, OlderFormat) ==
        error::basicSyntaxNotInOldFormat);
  CHECK_FALSE(formula.CheckOlderFormat(message));
  CHECK(message == "Orders: Formulas with Basic syntax cannot be saved to Vantrel Reports 7.0 format.");
}

TEST_CASE("A conditional formula travels to another report") {
  TestReport from, to;
  const std::string bytes = stored::asArchive([&](QMArchive& archive) {
    return RDFormulaFieldDefinition::SerializeConditionFormula(archive,
                                                               from.conditional(kTextAttribute, "\"a\""));
  });
  CHECK(bytes == stored::hex("01 00 01 00 03") + "???\3\"a\"" + stored::hex("00 00 06 00 17 00 00 00 00 00"));
  FormulaReference formula;
  auto read = [&](QMArchive& archive) {
    return RDFormulaFieldDefinition::ReadConditionFormula(archive, to.fields(), formula);
  };
  REQUIRE_FALSE(stored::fromArchive(bytes, read));
  std::string value;
  // Evaluated without a reader, which a constant does not need. The result comes from the second
  // report, where the formula was read.
  CHECK_FALSE(formula->EvaluateToString({}, {}, value));
  CHECK(value == "a");
  // The leading word is the one that announced a formula above, but a database field follows. It
  // must be refused, because the caller would treat it as a formula.
  CHECK(stored::fromArchive(stored::hex("01 00") + description(from.field("Orders.Id")), read) == 14598);
}

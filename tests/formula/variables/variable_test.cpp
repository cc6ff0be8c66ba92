/*
 * Runs short formulas against a report that keeps variable values, and checks which variable a
 * name means, how long it lives and how sets of values are copied, merged, compared and put back.
 * A formula run through `report.run` leaves its values in `report.values`; `Create` takes a
 * snapshot of them, and `Update` later puts that snapshot back. A subreport is built on its main
 * report, so shared values can be watched from both sides. The last tests cover what makes
 * compiled formulas stale, and a bare interface as host.
 */
#include "reports.h"
#include "support/region.h"

using namespace vr;

TEST_CASE("A name is one variable in each scope, and a local one in each formula") {
  ReportWithValues report;
  // The address of a formula's first variable stands for its identity, so equal pointers mean one
  // variable. `at(0)` throws for a text that declares none.
  const auto variableOf = [&](const char* text) {
    return report.compile(text).compiled.variables.at(0).get();
  };
  // A variable without a scope word is global, and letter case is folded beyond ASCII: "Größe" and
  // "GRÖßE" are one name.
  CHECK(variableOf("numberVar Größe") == variableOf("global numberVar GRÖßE"));
  CHECK(variableOf("numberVar x") != variableOf("shared numberVar x"));
  CHECK(variableOf("local numberVar x") != variableOf("local numberVar x"));
}

TEST_CASE("A name is the same variable in any letter case, in any region") {
  // Turkish pairs "i" with a dotted capital, so folding by the user's region would make "items"
  // and "ITEMS" two names. The second formula assigns nothing, so the 5 can come from the first
  // one only.
  const UserRegion turkey("tr_TR");  // where "i" is no "I"
  ReportWithValues report;
  report.run("global numberVar items := 5");
  CHECK(report.run("global numberVar ITEMS").amount() == 5);
}

TEST_CASE("A variable goes with its last formula, and empties the sets that have it") {
  ReportWithValues report;
  TestFormula &first = report.compile("numberVar x := 1"), &second = report.compile("numberVar x");
  report.run("numberVar y := 2");
  // Taken before `first` is evaluated, so it holds y but no value for x, while `with` below holds
  // both. That difference decides which set is emptied at the end.
  const auto without = FLVariableValueSet::Create(*report.values, FLValueSetKind::All);
  REQUIRE(!first.evaluate());
  const auto with = FLVariableValueSet::Create(*report.values, FLValueSetKind::All);

  // Compiling "0" makes a formula give up x. The check at the start of the second round shows that
  // x and its value outlive the first formula, as `second` still uses them.
  for (TestFormula* formula : {&first, &second}) {
    CHECK(with->FindValue(report.variable("x")));
    formula->SetFormulaTextAndSyntax("0", FLSyntax::Vantrel);
    REQUIRE(!formula->Compile());
  }
  CHECK(!report.GetVariableManager().FindVariable("x", FLScope::Global, nullptr));
  // y still has its formula, but its value is gone as well: a set that held x is emptied as a
  // whole. `without` never held x and keeps y.
  CHECK(!with->FindValue(report.variable("y")));
  CHECK(without->FindValue(report.variable("y")));
}

TEST_CASE("A subreport's shared variable reaches the main report") {
  ReportWithValues main;
  {
    // The subreport ends with this block, and the last check shows that the shared 25 (12.5 * 2)
    // outlives it. The global `own` belongs to the subreport alone, so the main report reads 0.
    ReportWithValues subreport(&main);
    subreport.run("shared currencyVar total := $12.5; global numberVar own := 1");
    CHECK(main.run("shared currencyVar total := total * 2").amount() == 25);
    CHECK(main.run("numberVar own").amount() == 0);
    CHECK(subreport.run("shared currencyVar total").amount() == 25);
  }
  CHECK(main.run("shared currencyVar total").amount() == 25);
}

TEST_CASE("A subreport that goes back takes shared variables along, also those that had no value yet") {
  ReportWithValues main;
  ReportWithValues subreport(&main);
  main.run("WhilePrintingRecords; shared numberVar a := 1");
  // Here a is 1 and b has no value yet. Going back must therefore both restore a and remove b,
  // which then reads as 0 instead of 2.
  const auto before = FLVariableValueSet::Create(*subreport.values, FLValueSetKind::Printing);
  subreport.run("WhilePrintingRecords; shared numberVar a := 2; shared numberVar b := 2");
  REQUIRE(!subreport.values->Update(before.get()));
  CHECK(main.run("shared numberVar a").amount() == 1);
  CHECK(main.run("shared numberVar b").amount() == 0);
}

TEST_CASE("Sets copy and merge by their kind") {
  ReportWithValues report;
  report.run("BeforeReadingRecords; numberVar before := 1");
  report.run("WhileReadingRecords; numberVar reading := 1");
  report.run("WhilePrintingRecords; numberVar printing := 1; shared numberVar both := 1");
  report.values->ReplaceLibraryStates({makeRef<FLUserFunctionState>("k7nsample", "state")});
  // The order here fixes the positions in the expected strings: before, reading, printing, shared.
  FLFormulaVariable* variables[] = {&report.variable("before"), &report.variable("reading"),
                                    &report.variable("printing"), &report.variable("both", FLScope::Shared)};
  // Writes a set as one character for each variable, its amount as a digit or '-' for no value,
  // then " state" if the set has library states. The digit is right only for amounts from 0 to 9.
  const auto contentOf = [&](const FLVariableValueSet& set) {
    std::string content;
    for (FLFormulaVariable* variable : variables) {
      const FLRunValue* value = set.FindValue(*variable);
      content += value ? char('0' + value->amount()) : '-';
    }
    return content + (set.GetLibraryStates().empty() ? "" : " state");
  };

  using enum FLValueSetKind;
  // An update replaces just what the source's kind covers, and a missing value there is copied as
  // missing. From a Printing set, "2222" becomes "2211 state"; from an empty one, "22--". A
  // Reading set also clears the printing values, and SharedOnly leaves library states out. The
  // kind 9 behaves as All.
  const struct {
    FLValueSetKind kind;
    const char *copy, *updated, *updatedFromEmpty;  // a set of twos is updated
  } cases[] = {
      {All, "1111 state", "1111 state", "----"},     {FLValueSetKind(9), "1111 state", "1111 state", "----"},
      {Reading, "11-- state", "11-- state", "----"}, {Printing, "--11 state", "2211 state", "22--"},
      {SharedOnly, "---1", "2221", "2222"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.copy);
    const auto updatedFrom = [&](const FLVariableValueSet& source) {
      FLVariableValueSet twos(&report);
      // `Number` counts in hundredths, so 200 is the amount 2.
      for (FLFormulaVariable* variable : variables) twos.ValueOf(*variable) = FLRunValue::Number(200);
      REQUIRE(!twos.Update(&source));
      return contentOf(twos);
    };
    const auto copy = FLVariableValueSet::Create(*report.values, c.kind);
    CHECK(contentOf(*copy) == c.copy);
    CHECK(updatedFrom(*copy) == c.updated);
    CHECK(updatedFrom(FLVariableValueSet(&report, c.kind)) == c.updatedFromEmpty);
  }

  // Updating a set from itself must not lose values, as clearing the target before reading the
  // source would. Null empties the set.
  REQUIRE(!report.values->Update(report.values.get()));
  CHECK(contentOf(*report.values) == "1111 state");
  REQUIRE(!report.values->Update(nullptr));
  CHECK(contentOf(*report.values) == "----");
}

TEST_CASE("Two runs have the same values when every variable has the same, letter by letter") {
  // The order of assignment does not count, but a missing variable, letter case and the kind of
  // range end do. The long arrays differ in element 300 alone, so the comparison must reach the
  // last element.
  const struct {
    const char *one, *other;
    bool same = false;
  } cases[] = {
      {"numberVar a := 1; numberVar b := 2", "numberVar b := 2; numberVar a := 1", true},
      {"numberVar a := 1; numberVar b := 2", "numberVar a := 1"},
      {"numberVar a := 1", "numberVar a := 2"},
      {"stringVar a := 'x'", "stringVar a := 'X'"},
      {"numberVar range a := 1 to 5; 0", "numberVar range a := 1 to_ 5; 0"},
      {"stringVar array a; redim a[300]; a[300] := 'last'",
       "stringVar array a; redim a[300]; a[300] := 'last'", true},
      {"stringVar array a; redim a[300]; a[300] := 'last'",
       "stringVar array a; redim a[300]; a[300] := 'other'"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.other);
    ReportWithValues report;
    report.run(c.one);
    const auto before = FLVariableValueSet::Create(*report.values, FLValueSetKind::All);
    // Without this the second run would start from the values of the first, and in the second case
    // the old b would hide that `other` never sets it.
    REQUIRE(!report.values->Update(nullptr));
    report.run(c.other);
    CHECK(report.values->HasSameValues(*before) == c.same);
  }
}

TEST_CASE("A subreport that goes back to a page takes the shared values back too") {
  ReportWithValues main, subreport(&main);
  main.run("shared stringVar array names := ['a', 'b']; 0");
  // The formula below changes one element in place. The snapshot must not see that change, or
  // going back would bring "changed" instead of 'b'.
  const auto atPageStart = FLVariableValueSet::Create(*subreport.values, FLValueSetKind::Printing);
  subreport.run("shared stringVar array names; names[2] := 'changed'");
  CHECK(main.run("shared stringVar array names; names[2]").text() == "changed");
  REQUIRE(!subreport.values->Update(atPageStart.get()));
  CHECK(main.run("shared stringVar array names; names[2]").text() == "b");
}

TEST_CASE("Another print time makes stale what has the old one in its code") {
  ReportWithValues report;
  // The three formulas form a chain: @last uses @user, which uses @today, which has the date.
  // Compiling @last compiles the other two as well.
  TestFormula& last = report.addNamedFormula("@last", "{@user} + 1");
  TestFormula& user = report.addNamedFormula("@user", "{@today} + 1");
  TestFormula& today = report.addNamedFormula("@today", "CurrentDate");
  TestFormula& other = report.compile("1");
  REQUIRE(!last.Compile());

  report.SetPrintDateTime(report.GetPrintDate(), report.GetPrintTime());
  CHECK((last.isCompiled && user.isCompiled && today.isCompiled));
  // Read before the print date is reset, and compared with >=, so that the test also passes when
  // midnight falls in between.
  const int32_t before = QMGetToday();
  report.SetPrintDateTime(kNoDate, kNoTime);
  CHECK(report.GetPrintDate() >= before);
  // Staleness has to travel along both references to @last, while a formula without the date stays
  // compiled.
  CHECK(!(last.isCompiled || user.isCompiled || today.isCompiled));
  CHECK(other.isCompiled);
}

TEST_CASE("A host that knows nothing still runs formulas without fields") {
  FLFormulaInterface host;
  REQUIRE(!host.Initialize());
  TestFormula counting(host, "@", "numberVar n := n + 1", FLSyntax::Vantrel, FLFormulaKind::Named);
  REQUIRE(!counting.Compile());
  // n starts at 0 and keeps its value between evaluations, so two of them give 2.
  REQUIRE(!counting.evaluate());
  REQUIRE(!counting.evaluate());
  CHECK(counting.GetResult().amount() == 2);
  counting.text = "{a.b}";
  CHECK(counting.Compile() == error::unknownFieldName);
}


/*
 * Checks the report's definition as a whole: its standard areas, options, margins and printer,
 * what subreports share with the main report, and the work done at the end of loading. Most tests
 * set something on a TestReport and compare both the value read back and the list of changes that
 * the report has recorded. FinishLoading can be called repeatedly on one report, and the tests use
 * this to try one case after another.
 */
#include <doctest/doctest.h>

#include "framework/options/options_store.h"
#include "report/bands/rulers.h"
#include "report/definition/change.h"
#include "support/full_report.h"

using namespace vr;

namespace {

// A printer whose margins the test chooses. Without any it answers false and leaves the caller's
// margins untouched.
struct MarginPrinter : UnPrinter {
  explicit MarginPrinter(std::optional<PageMargins> margins) : margins(margins) {}
  bool GetPrintableMargins(PageMargins& out) override {
    if (margins) out = *margins;
    return margins.has_value();
  }
  std::optional<PageMargins> margins;
};

}  // namespace

TEST_CASE("A new report has five sections in print order, and five empty formulas") {
  TestReport report;
  std::vector<std::string> sections;
  for (RDSection* section : report.definition().GetSections()) sections.push_back(section->GetAbbreviation());
  CHECK(sections == std::vector<std::string>{"RH", "PH", "D", "RF", "PF"});
  CHECK(report.definition().GetRecordSelectionFormula()->GetName() == "Record_Selection");
  CHECK(report.definition().GetGroupSearchFormula()->GetName() == "Group_Search");
  // The selection formulas belong to the definition and are not counted among the formula fields.
  CHECK(report.fields().GetFormulaFieldCount() == 0);

  report.definition().DeleteAllAreaPairs();
  CHECK(report.definition().GetSections().empty());
  // The second call finds the areas in place and adds none, or there would be ten sections.
  report.definition().CreateStandardAreas();
  report.definition().CreateStandardAreas();
  CHECK(report.definition().GetSections().size() == 5);
}

TEST_CASE("A new report starts with the user's options for databases") {
  DatabaseOptionsGroup& user = GetDatabaseOptions();
  // The options are shared by the whole program, so they are put back at the end; other tests
  // would otherwise start with changed ones.
  const DatabaseOptionsGroup before = user;
  for (const bool on : {true, false}) {
    user.suppressPrintingIfNoRecords = user.ShowAllHeadersOnDrillDown = on;
    const TestReport report;
    CHECK(report.definition().GetSuppressPrintingIfNoRecords() == on);
    CHECK(report.definition().GetShowAllHeadersOnDrillDown() == on);
  }
  user = before;
}

// Each margin is settled by itself, in the order left, right, top, bottom. In the first row the
// printer's 0 for the top counts as none and becomes 360, whereas a 0 set on the report is kept,
// as the third row shows. The result is false when a margin is open and the printer knows none.
TEST_CASE("Margins that are not set are the printer's, and 360 where it has none") {
  const struct {
    PageMargins own;
    std::optional<PageMargins> printer;
    PageMargins result;
    bool known;
  } cases[] = {
      {{}, {{100, 200, 0, 400}}, {100, 200, 360, 400}, true},
      {{.left = 720}, {{100, 200, 300, 400}}, {720, 200, 300, 400}, true},
      {{.top = 0}, {}, {360, 360, 0, 360}, false},  // its own 0 stays
      {{1, 2, 3, 4}, {}, {1, 2, 3, 4}, true},       // the printer is not asked
  };
  for (auto& c : cases) {
    TestReport report;
    report.definition().SetPrinter(std::make_unique<MarginPrinter>(c.printer), true);
    report.definition().SetPageMargins(c.own);
    PageMargins margins;
    CHECK(report.definition().GetPageMargins(margins) == c.known);
    CHECK(margins == c.result);
    CHECK(report.changes == std::vector<int32_t>{ChangePrinter, ChangePageMargins});
  }
}

// Setting the value that an option already has sends nothing, which is why the first call passes
// the initial state. Case sensitivity is passed inverted because that option starts switched on.
TEST_CASE("An option tells of a change, unless the report is busy") {
  const struct {
    void (*set)(RDReportDefinition&, bool);
    int32_t code;
    bool modifies;
  } cases[] = {
      {[](auto& r, bool on) { r.SetCaseInsensitiveCompare(!on); }, 1046, true},
      {[](auto& r, bool on) { r.SetSuppressPrintingIfNoRecords(on); }, 1051, true},
      {[](auto& r, bool on) { r.SetPerformGroupingOnServer(on); }, 1064, true},
      {[](auto& r, bool on) { r.SetShowAllHeadersOnDrillDown(on); }, 1070, false},
  };
  for (auto& c : cases) {
    CAPTURE(c.code);
    TestReport report;
    c.set(report.definition(), false);
    CHECK(report.changes.empty());
    {
      // The value does change inside this block, only silently. That is why setting it back
      // afterwards is a real change and sends exactly one message.
      RDReportDefinition::BusyScope busy(report.definition());
      c.set(report.definition(), true);
    }
    CHECK(report.changes.empty());
    CHECK(!report.document().IsModified());
    c.set(report.definition(), false);
    CHECK(report.changes == std::vector{c.code});
    CHECK(report.document().IsModified() == c.modifies);
  }
}

TEST_CASE("Texts compare as the report's option says") {
  TestReport report;
  CHECK(report.definition().GetStringCompare()("chile", "CHILE") == 0);
  report.definition().SetCaseInsensitiveCompare(false);
  CHECK(report.definition().GetStringCompare()("chile", "CHILE") != 0);
}

// Switching on grouping by the server also switches off the conversion of nulls.
TEST_CASE("Grouping on the server needs indexes, and keeps nulls") {
  TestReport report;
  report.database().options().convertNullFieldToDefault = true;
  report.definition().SetPerformGroupingOnServer(true);
  CHECK(report.definition().GetPerformGroupingOnServer());
  CHECK(!report.database().options().convertNullFieldToDefault);

  report.database().options().useIndexForSpeed = false;
  // Without indexes the request to switch on ends in switched off. The first of these calls
  // changes the value and sends the second message; the repeated one finds it off already and
  // sends nothing.
  report.definition().SetPerformGroupingOnServer(true);
  report.definition().SetPerformGroupingOnServer(true);
  CHECK(!report.definition().GetPerformGroupingOnServer());
  CHECK(report.changes == std::vector<int32_t>{1064, 1064});
}

// The conversion is set after the grouping, because the setter would clear it. Loading must take
// both values as stored and not go through that rule.
TEST_CASE("A report that converts nulls still does when it is opened, also with grouping on the server") {
  TestReport report;
  report.definition().SetPerformGroupingOnServer(true);
  report.database().options().convertNullFieldToDefault = true;
  const auto opened = report.reread();
  CHECK(opened->definition().GetPerformGroupingOnServer());
  CHECK(opened->database().options().convertNullFieldToDefault);
}

// The second subreport is nested in the first, so a lookup that goes up by one step alone would
// not reach the main report.
TEST_CASE("Subreports at any depth share the main report's printer and fonts") {
  TestReport report;
  RDReportDefinition& first = addSubreport(report.document());
  RDReportDefinition& second = addSubreport(*first.GetDocument());
  CHECK(second.GetParentDefinition() == &first);
  CHECK(second.GetPrinter() == report.definition().GetPrinter());
  CHECK(second.GetFontManager() == report.definition().GetFontManager());
  CHECK(second.GetPageAreaPair() == nullptr);

  // Set on a subreport, the option has no effect on what is read there; set on the main report, it
  // does.
  first.SetMorePrintEngineErrorMessages(false);
  CHECK(first.GetDatabaseOptions().morePrintEngineErrorMessages);
  report.definition().SetMorePrintEngineErrorMessages(false);
  CHECK(!first.GetDatabaseOptions().morePrintEngineErrorMessages);
}

// A printer that is not installed gives no device context, and without one nothing can be
// measured. Loading must put one in its place that has it, and tell of the change.
TEST_CASE("The end of loading replaces a printer that cannot measure") {
  TestReport report;
  report.definition().SetPrinter(
      std::make_unique<SpecificPrinter>("driver", "Not installed", "port", nullptr), false);
  REQUIRE(report.definition().FinishLoading() == 0);
  CHECK(report.definition().GetPrinter()->HasDC());
  CHECK(report.sent(ChangePrinter));
}

// A copy is emptied when it has the name and the text of the record selection and nothing uses it.
// The three calls of FinishLoading try the full match, then another text, then the same text in
// use.
TEST_CASE("The end of loading dissolves guidelines, and empties stray copies of the record selection") {
  TestReport report;
  report.definition().AddGuideline(1000);
  report.details().AddGuideline(100, false);
  report.details().GetDesignOptions().edit().freeFormPlacement = false;
  report.definition().GetRecordSelectionFormula()->SetFormulaText("true");
  auto& stray = report.addFormula("Record_Selection", "true");
  REQUIRE(report.definition().FinishLoading() == 0);
  CHECK(!report.definition().GetRuler());
  CHECK(!report.details().GetRuler());
  CHECK(report.details().GetSectionOptions()->freeFormPlacement);
  CHECK(stray.GetFormulaText() == "");

  stray.SetFormulaText("{Orders.Id} > 1");  // the user's own
  // The text now differs from the record selection "true", so it is kept, also when unused
  // formulas are removed after compiling.
  REQUIRE(report.definition().FinishLoading() == 0);
  REQUIRE(report.definition().CompileSelectionFormulas() == 0);
  CHECK(!report.fields().RemoveUnusedRecordSelectionFormulas());
  CHECK(stray.GetFormulaText() == "{Orders.Id} > 1");

  stray.SetFormulaText("true");
  // Holds on to the formula during the last call. Name and text match again, and this use alone
  // saves the text.
  FieldReference use(nullptr, &stray);
  REQUIRE(report.definition().FinishLoading() == 0);
  CHECK(stray.GetFormulaText() == "true");
}

// Both are declared outside the block, so the report is destroyed first. The reference becomes
// empty, and the alert lives on through its own count but lets go of its owner and its condition.
TEST_CASE("References and alerts may outlive their report") {
  FieldReference amount;
  Ref<RDReportAlert> alert;
  {
    TestReport report;
    fillReport(report);
    amount.Set(&report.field("Orders.Amount"));
    alert = report.definition().GetReportAlerts().front();
  }
  CHECK(!amount);
  CHECK(!alert->GetOwner());
  CHECK(!alert->GetConditionFormula());
}

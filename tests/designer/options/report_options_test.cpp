/*
 * Changes report options through the scripted dialog and checks both the report and the answer.
 * The dialog writes into the report it is given; what it returns only says whether the database
 * must be verified or the saved data discarded, and is empty if nothing changed. The helper change
 * queues the steps with the closing button, runs the dialog and checks for failed steps, while
 * shows makes a predicate that looks at a check box while the dialog is still open.
 */
#include "designer/options/report_options.h"

#include "dialogs/report-options.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "support/change_controls.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"
#include "support/test_report.h"

namespace vr::report_options_test {
namespace {

// clang-format off
// clang-format on

DialogScript dialog() {
  return DialogScript(reportOptionsDialog::kTemplate);
}

// The button is pressed last, after the steps, so a caller that wants Cancel passes IDCANCEL and
// leaves it out of the script.
std::optional<ChangedReportOptions> change(RDReportDefinition& report, DialogScript steps,
                                           int button = IDOK) {
  steps.press(uint16_t(button)).queue();
  auto changed = RunReportOptionsDialog(nullptr, report);
  CHECK(DialogScript::failures() == "");
  return changed;
}

// Captures by value, because the predicate runs inside the dialog, long after this call has
// returned. Both states must match: a box that is disabled but still checked does not pass for an
// unchecked one.
std::function<bool(CDialog&)> shows(uint16_t button, bool enabled, bool checked) {
  return [=](CDialog& dialog) {
    CWnd& check = *dialog.GetDlgItem(button);
    return check.IsWindowEnabled() == enabled && (check.SendMessage(BM_GETCHECK) == BST_CHECKED) == checked;
  };
}

}  // namespace

TEST_CASE("report options are changed one by one, and say what follows") {
  using enum reportOptionsDialog::Id;
  const struct {
    DialogScript steps;
    std::function<void(DBReportOptions&)> expected;
    bool verify = false, discard = false;
  } cases[] = {
      {dialog().select(kConvertDateTimes, "To String"),
       [](auto& o) { o.convertDateTimeType = vrConvertDateTimeToString; }, true},
      {dialog().check(kTranslateDosStrings, false), [](auto& o) { o.translateDosStrings = false; }, false,
       true},
      {dialog().select(kPreviewStart, "Full Size"),
       [](auto& o) {
         o.previewStart = DBReportOptions::PreviewStart::FullSize;
       }},
      {dialog().check(kBrowseDistinct, false).check(kMoreMessages, false),
       [](auto& o) {
         o.browseDistinct = o.morePrintEngineErrorMessages = false;
       }},
      {dialog().check(kSqlDataCaseSensitive, false),
       [](auto& o) {
         // The check box works the other way round: clearing it makes the comparison case
         // sensitive.
         o.sqlDataCaseSensitive = true;
       }},
  };
  for (const auto& one : cases) {
    TestReport report;
    // Starts from the report's own options and applies the one expected change, so comparing the
    // whole set also catches an option that changed along with it.
    DBReportOptions expected = report.database().options();
    one.expected(expected);
    const auto changed = change(report.definition(), one.steps);
    // An empty answer would mean that the dialog saw no change, and the flags below could not be
    // read.
    REQUIRE(changed);
    CHECK(changed->verifyDatabase == one.verify);
    CHECK(changed->discardData == one.discard);
    CHECK(report.database().options() == expected);
    CHECK(report.definition().IsCaseInsensitiveCompare() == !expected.sqlDataCaseSensitive);
  }
}

TEST_CASE("report options outside the database reach the report") {
  TestReport report;
  const auto changed = change(
      report.definition(),
      dialog().check(reportOptionsDialog::kShowAllHeaders).check(reportOptionsDialog::kAlwaysSortLocally));
  CHECK(changed->discardData);
  CHECK(report.definition().GetShowAllHeadersOnDrillDown());
  CHECK(report.definition().settings.alwaysSortLocally);
}

TEST_CASE("without a change, and after Cancel, the report options stay") {
  TestReport report;
  RDReportDefinition& definition = report.definition();
  DBReportOptions& options = report.database().options();
  definition.SetPerformGroupingOnServer(true);  // This server can do neither.
  options.selectDistinct = true;
  options.convertNullFieldToDefault = true;
  const std::string before = report.save();
  // A copy is needed, since options refers to the report's own set and would change with it.
  const DBReportOptions optionsBefore = options;
  CHECK_FALSE(change(definition, dialog()));
  CHECK_FALSE(change(definition, dialog().step("all", changesEverything()), IDCANCEL));
  CHECK(report.save() == before);
  CHECK(options == optionsBefore);
}

TEST_CASE("grouping on the server needs indexes, and leaves nulls alone") {
  using enum reportOptionsDialog::Id;
  TestReport report;
  report.database().server().claimsToGroup = true;
  DBReportOptions& options = report.database().options();
  options.convertNullFieldToDefault = true;
  // The order matters. Grouping clears and disables the conversion of nulls; without indexes,
  // grouping is cleared and disabled in turn. The conversion is then allowed again but stays
  // unchecked, so its earlier true is lost. Indexes have to come back before grouping can be
  // checked once more.
  change(report.definition(), dialog()
                                  .check(kGroupOnServer)
                                  .step("nulls stay", shows(kConvertNulls, false, false))
                                  .check(kUseIndexes, false)
                                  .step("no grouping", shows(kGroupOnServer, false, false))
                                  .step("nulls may be converted", shows(kConvertNulls, true, false))
                                  .check(kUseIndexes)
                                  .check(kGroupOnServer)
                                  .step("look", looksRight()));
  CHECK(report.definition().GetPerformGroupingOnServer());
  CHECK_FALSE(options.convertNullFieldToDefault);
}

TEST_CASE("a subreport has the error messages of its main report") {
  TestReport report;
  RDReportDefinition& subreport = addSubreport(report.document());
  // The box is disabled but shows a checked state, and an OK without other steps counts as no
  // change.
  CHECK_FALSE(
      change(subreport, dialog().step("fixed", shows(reportOptionsDialog::kMoreMessages, false, true))));
}

}  // namespace vr::report_options_test

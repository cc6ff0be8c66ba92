// Alerts as clients make them, change them and learn of them.
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/PrintingStatus.h"
#include "client/Report.h"
#include "client/ReportAlert.h"
#include "client/ReportAlertInstance.h"
#include "client/ReportAlertInstances.h"
#include "client/ReportAlerts.h"
#include "client/Section.h"
#include "client/SubreportObject.h"
#include "report/commands/fields/alert_commands.h"
#include "report/definition/report_alert.h"
#include "report/sources/data_source_manager.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/kept_report.h"

using namespace vr;
using namespace vr::client;

namespace {

// A report over 20 orders.
struct WatchedReport {
  // The order of these fields matters: the report is a handle of the document in test, and the
  // alerts come from the report.
  KeptReport test;
  const client::Report report = handleOf<client::Report>(test.document());
  const ReportAlerts alerts = report.ReportAlerts();

  // It has one record, whose id is 3.
  client::Report addSubreport() const {
    const client::Report inner = report.Sections()["RF"].AddSubreportObject("Inner", 0, 0).OpenSubreport();
    // A number is stored scaled, so the id 3 is written as 3 * kNumberScale.
    const MemoryRows rows =
        makeRows({{"I", "Id", FieldType::Number, 8}}, {{ValueBytes::Of(3 * kNumberScale)}});
    const TestDatabase database(documentOf(inner.get()).GetReportDefinition()->GetDatabaseDefinition());
    database.setColumns(rows);
    database.setRows(rows);
    inner.Sections()["D"].AddFieldObject("{I.Id}", 0, 0);
    return inner;
  }
  std::string names() const {
    std::string text;
    // A space follows each name, the last one too, so expected texts end in a space.
    for (const ReportAlert& alert : alerts) text += alert.Name() + " ";
    return text;
  }
};

// What its instances say; "-" if there is none.
std::string messageOf(const ReportAlert& alert) {
  std::string text;
  for (const ReportAlertInstance& instance : alert.AlertInstances()) text += instance.AlertMessage();
  // The "-" tells no instance from an instance with an empty message. The text is added to it so
  // that a loop that finds instances while Count says 0 shows in the failed check.
  return alert.AlertInstances().Count() ? text : "-" + text;
}

}  // namespace

TEST_CASE_FIXTURE(WatchedReport, "An alert tells whether the records raised it, and with which message") {
  // An empty message formula leaves the default message, "Much", to be told. A message on totals
  // is worked out over all the records even if a single record raised the alert: order 7 raises
  // the sixth row's alert, which tells the count, 20.
  const struct {
    const char *condition, *message;
    bool enabled;
    const char* told;
  } rows[] = {
      {"{O.Amount} > 18", "\"Order \" + ToText ({O.Id}, 0)", true, "Order 18"},
      {"{O.Amount} > 18", "", true, "Much"},
      {"{O.Amount} > 18", "", false, "-"},
      {"{O.Amount} > 1000", "", true, "-"},
      {"Sum ({O.Amount}) > 150", "ToText (Count ({O.Id}), 0)", true, "20"},
      {"{O.Id} = 7", "ToText (Count ({O.Id}), 0)", true, "20"},  // Any record may raise it.
      {"", "\"Never\"", true, "-"},
  };
  std::vector<ReportAlert> added;
  for (auto& row : rows) {
    // The name is built before the alert is pushed, so the alerts are A0, A1 and so on, matching
    // the index of their row.
    added.push_back(
        alerts.Add("A" + std::to_string(added.size()), "Much", row.enabled, row.condition, row.message));
    // No records have been read yet, so even an alert whose condition will hold has no instance.
    CHECK(messageOf(added.back()) == "-");
  }
  report.ReadRecords();
  const auto check = [&](const ReportAlerts& of) {
    for (size_t i = 0; i < std::size(rows); ++i) {
      INFO(i << " " << rows[i].condition);
      // Looked up as "a0" though added as "A0", which also shows that names are found without
      // regard to case.
      CHECK(messageOf(of["a" + std::to_string(i)]) == rows[i].told);
    }
  };
  check(alerts);
  test.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
    INFO(form);
    // The check reads no records itself, so the opened report has to bring the messages with it.
    check(handleOf<client::Report>(opened.document()).ReportAlerts());
  });

  report.DiscardSavedData();
  // This alert told "Order 18" before; its instance goes with the data.
  CHECK(messageOf(added[0]) == "-");
}

TEST_CASE_FIXTURE(WatchedReport, "A report that has its records watches them anew when an alert changes") {
  const auto run = [&](const char* name) {
    // Asking for the number of pages makes the report run, and only then is there an outcome for
    // messageOf to read. The records are not asked for explicitly anywhere in this test.
    CHECK(report.PrintingStatus().NumberOfPages() == 1);
    return messageOf(alerts[name]);
  };
  const ReportAlert large = alerts.Add("Large", "Much", true, "{O.Amount} > 1000");
  CHECK(run("Large") == "-");
  large.setConditionFormula("{O.Amount} > 18");
  CHECK(run("Large") == "Much");
  large.setIsEnabled(false);
  CHECK(run("Large") == "-");
  large.setIsEnabled(true);
  large.setDefaultMessage("Plenty");
  CHECK(run("Large") == "Plenty");
  // Submits the command directly instead of calling Add on the client's alerts, yet the alert must
  // be found by name there. It has no message formula, so it tells its default, "Here".
  must(test.document().SubmitCommand(std::make_unique<AddAlertCommand>(
      test.document(),
      AlertDefinition{"New", "Here", true, AlertFormula{{"{O.Id} = 3", FLSyntax::Vantrel}}, {}})));
  CHECK(run("New") == "Here");
}

TEST_CASE_FIXTURE(WatchedReport,
                  "Alerts follow the formulas that are their limits, and the date of printing") {
  const FormulaFieldDefinition limit =
      report.FormulaFields().Add("Limit", "1000").as<FormulaFieldDefinition>();
  // Each alert depends on the limit or the date in its own way: in a condition on records, in one
  // on totals, only in the message, and through CurrentDate. Order 1 raises "Message" in each row,
  // so that its text shows the current limit.
  const ReportAlert alerted[] = {
      alerts.Add("Record", "Much", true, "{O.Amount} > {@Limit}"),
      alerts.Add("Report", "Much", true, "Sum ({O.Amount}) / 10 > {@Limit}"),
      alerts.Add("Message", "", true, "{O.Id} = 1", "ToText ({@Limit}, 0, \"\")"),
      alerts.Add("Day", "Today", true, "{O.Id} = Day (CurrentDate)"),
  };
  constexpr DATE kMarch = 45352;  // March 1, 2024
  // Each row is told apart from the one before by one change. From the second to the third only
  // the day moves, from 25 to 7: there are 20 orders, so no id equals 25, but order 7 matches and
  // raises "Day".
  const struct {
    const char* limit;
    int day;
    const char* told;
  } rows[] = {
      {"1000", 25, "- - 1000 - "},
      {"18", 25, "Much Much 18 - "},
      {"18", 7, "Much Much 18 Today "},
      {"500", 25, "- - 500 - "},
  };
  for (auto& row : rows) {
    limit.setText(row.limit);
    // Day 1 must give March 1 itself, hence the - 1: day 25 is 45352 + 24 = 45376.
    report.setPrintDate(kMarch + row.day - 1);
    test.document().ResetFormatters(true);  // as each change of an open report does
    CHECK(report.PrintingStatus().NumberOfPages() == 1);
    std::string told;
    for (const ReportAlert& alert : alerted) told += messageOf(alert) + " ";
    CHECK(told == row.told);
  }
}

TEST_CASE_FIXTURE(WatchedReport, "A condition on records takes the place of one on totals") {
  const ReportAlert alert = alerts.Add("Late", "Late", true, "Sum ({O.Amount}) > 1000");
  // The message formula changes along with the condition: it reads {O.Id} from the record that
  // raised the alert, so "20" shows that the alert is now judged record by record. The default
  // message would have given "Late".
  alert.setConditionFormula("{O.Id} = 20");
  alert.setMessageFormula("ToText ({O.Id}, 0)");
  report.ReadRecords();
  CHECK(messageOf(alert) == "20");
}

TEST_CASE_FIXTURE(WatchedReport, "An alert on totals that fails does so in each run, until it has gone") {
  const auto run = [&] {
    // Gives the text of the failure, or an empty text if the run succeeds.
    return failureOf([&] { report.PrintingStatus().NumberOfPages(); });
  };
  const ReportAlert large = alerts.Add("Large", "Much", true, "Count ({O.Id}) = 20");
  CHECK(run() == "");
  // The count is 20, so the divisor is 20 - 20 = 0, which is known only once the totals are.
  alerts.Add("Ratio", "High", true, "1 / (Count ({O.Id}) - 20) > 1");
  // The second run must fail as well: a failed run may not leave the report looking finished.
  for (int i = 0; i < 2; ++i) CHECK(run() == "Ratio: Division by zero.");
  alerts.Delete("Ratio");
  CHECK(run() == "");
  // The failures of the other alert have not cost this one its message.
  CHECK(messageOf(large) == "Much");
}

TEST_CASE_FIXTURE(WatchedReport,
                  "An alert tells of the first record that was read, in whatever order they are shown") {
  // If the shown order counted, the alert would tell of an order with a large amount instead of
  // order 10, the first one read whose amount is above 10.
  test.sortBy("O.Amount", vrDescendingOrder);
  const ReportAlert alert = alerts.Add("Large", "", true, "{O.Amount} > 10", "ToText ({O.Id}, 0)");
  // The changes add up, as each is made on top of those before it. The first does nothing and
  // gives the plain case; the selection drops order 3 but keeps order 10.
  const std::function<void()> changes[] = {
      [] {},
      [&] { alerts.Add("Other", "", true, "False"); },
      [&] { report.setRecordSelectionFormula("{O.Id} <> 3"); },
      [&] { test.addGroup(test.field("O.City")); },
  };
  for (size_t i = 0; i < std::size(changes); ++i) {
    INFO(i);
    changes[i]();
    report.ReadRecords();
    CHECK(messageOf(alert) == "10");
  }
}

TEST_CASE_FIXTURE(WatchedReport, "The records of other parameter values leave an alert's message alone") {
  const ParameterFieldDefinition id = report.ParameterFields().Add("Id", vrNumberField);
  const ReportAlert alert = alerts.Add("Wanted", "", true, "{O.Id} = {?Id}", "ToText ({O.Id}, 0)");
  const auto run = [&](int wanted) {
    // Each value matches one order, so the message names the value that the run was made for, and
    // a message left from another value would show.
    id.SetCurrentValue(wanted);
    CHECK(report.PrintingStatus().NumberOfPages() == 1);
    CHECK(messageOf(alert) == std::to_string(wanted));
  };
  run(9);
  const DSDataSourceManager& sources = *test.document().GetDataSourceManager();
  {
    // The hold covers the runs for 6 and 9 and the change of selection, so the source at position
    // 0 stays in use while the alert is raised for other values.
    const DataSourceHold ofOtherPages(sources.GetDataSourceAt(0));
    run(6);
    run(9);
    // Both 6 and 9 are below 15, so the new selection still leaves each value an order that raises
    // the alert.
    report.setRecordSelectionFormula("{O.Id} < 15");
    run(6);
  }
  // What follows is about a report saved with the data of more than one parameter value, so there
  // is no point in going on without two sources.
  REQUIRE(sources.GetDataSourceCount() == 2);
  const std::string path = test.save();
  CHECK(messageOf(alert) == "6");
  KeptReport opened(path);
  const client::Report reopened = handleOf<client::Report>(opened.document());
  const ReportAlert again = reopened.ReportAlerts()[1];
  // Nothing has run since opening: "6", the value of the last run before saving, comes from the
  // file.
  CHECK(messageOf(again) == "6");
  // Starts with 9 because the report was saved at 6, then goes there and back, so that each step
  // changes the value.
  for (const int wanted : {9, 6, 9}) {
    reopened.ParameterFields()[1].SetCurrentValue(wanted);
    CHECK(reopened.PrintingStatus().NumberOfPages() == 1);
    CHECK(messageOf(again) == std::to_string(wanted));
  }
}

TEST_CASE_FIXTURE(WatchedReport, "By position, the alerts of subreports follow the report's own") {
  const client::Report inner = addSubreport();
  const ReportAlert ofInner = inner.ReportAlerts().Add("Inner", "Third order", true, "{I.Id} = 3");
  alerts.Add("Outer", "", true, "False");
  // "Inner" was added first but comes second, so it is not the order of adding that counts.
  CHECK(names() == "Outer Inner ");
  CHECK(inner.ReportAlerts().Count() == 1);
  // Position 2 reaches the subreport's alert from here, but its name does not: names are looked up
  // among the report's own.
  CHECK(failureOf([&] { alerts["Inner"]; }) == "Invalid Name.");
  CHECK(alerts[2].Parent().Parent());

  report.setDisplayProgressDialog(false);
  report.SelectPrinter("PDF", "PDF", test.folder / "alerts.pdf");
  // Printing runs the subreport too, and its single record, with id 3, raises the alert there.
  report.PrintOut(false);
  CHECK(messageOf(ofInner) == "Third order");
  CHECK(messageOf(alerts["Outer"]) == "-");
  report.DiscardSavedData();
  // Reads the subreport's own definition, to see that discarding the data of the outer report
  // clears the message there as well.
  CHECK(documentOf(inner.get()).GetReportDefinition()->GetReportAlerts()[0]->GetRaisedMessage().empty());

  // Deleting by position reaches into the subreport, whose own collection must then be empty.
  alerts.Delete(2);
  CHECK(names() == "Outer ");
  CHECK(inner.ReportAlerts().Count() == 0);
}

TEST_CASE_FIXTURE(WatchedReport, "Formulas and hosts follow an alert's new name") {
  const ReportAlert alert = alerts.Add("Late", "", true, "False");
  const RDFormulaFieldDefinition& formula = test.addFormula("Told", "IsAlertTriggered (\"Late\")");
  std::string told;
  test.onChange = [&](int32_t code, QMChangeData* notice) {
    // The notice is a RenameNotice only under this code, so the code is tested before the cast.
    // The names are joined without a separator.
    if (code == ChangeAlertName) told += static_cast<RenameNotice*>(notice)->name;
  };
  // The same name again sends no notice. The next call changes only the case, which does count as
  // a change, so "LATE" and "Overdue" are told.
  alert.setName("Late");
  alert.setName("LATE");
  alert.setName("Overdue");
  CHECK(told == "LATEOverdue");
  CHECK(formula.GetFormulaText() == "IsAlertTriggered (\"Overdue\")");
}

TEST_CASE_FIXTURE(WatchedReport, "What does not fit is refused, and changes nothing") {
  const ReportAlert late = alerts.Add("Late", "", true, "False"), other = alerts.Add("Other", "", true, "");
  // Adding the two alerts marked the document as modified; the mark is cleared so that the last
  // check speaks for the refused calls alone.
  test.document().SetModified(false);
  // Names clash without regard to case, and positions run from 1 to 2 here. An unknown name is
  // refused in different words by a lookup and by Delete.
  const struct {
    const char* what;
    std::function<void()> call;
    const char* failure;
  } rows[] = {
      {"a second alert of one name", [&] { alerts.Add("LATE", "", true, ""); }, "Invalid Name."},
      {"the name of another", [&] { other.setName("late"); }, "Invalid Name."},
      {"an unknown name", [&] { alerts["Early"]; }, "Invalid Name."},
      {"no name", [&] { alerts[""]; }, "DISP_E_BADINDEX"},
      {"position 0", [&] { alerts[0]; }, "DISP_E_BADINDEX"},
      {"position 3", [&] { alerts[3]; }, "DISP_E_BADINDEX"},
      {"no position", [&] { alerts[1.5]; }, "E_POINTER"},
      {"deleting an unknown name", [&] { alerts.Delete("Early"); }, "DISP_E_BADINDEX"},
      {"deleting position 3", [&] { alerts.Delete(3); }, "DISP_E_BADINDEX"},
      {"the instance of one that was not raised", [&] { late.AlertInstances()[1]; }, "DISP_E_BADINDEX"},
  };
  for (auto& row : rows) {
    INFO(row.what);
    CHECK(failureOf(row.call) == row.failure);
  }
  CHECK(names() == "Late Other ");
  CHECK(!test.document().IsModified());
}

TEST_CASE_FIXTURE(WatchedReport, "Each change is one that closing the report asks about") {
  const ReportAlert alert = alerts.Add("Late", "", true, "False");
  // The order matters: Delete uses the name given by the first change, and it comes after the
  // setters because the handle is of no use once its alert is gone.
  const std::function<void()> changes[] = {
      [&] { alert.setName("Overdue"); },
      [&] { alert.setDefaultMessage("Late"); },
      [&] { alert.setIsEnabled(false); },
      [&] { alert.setConditionFormula("True"); },
      [&] { alert.setMessageFormula("\"Late\""); },
      [&] { alerts.Delete("Overdue"); },
      [&] { alerts.Add("Early", "", false, ""); },
  };
  for (size_t i = 0; i < std::size(changes); ++i) {
    INFO(i);
    // Cleared before each change, or the mark left by one would hide that the next sets none.
    test.document().SetModified(false);
    changes[i]();
    CHECK(test.document().IsModified());
  }
}

TEST_CASE_FIXTURE(WatchedReport, "A deleted alert is gone for its clients, also while the data know it") {
  const ReportAlert alert = alerts.Add("Late", "Late", true, "{O.Id} = 3");
  report.ReadRecords();
  // The handles are taken while the alert exists and has been raised by order 3, so that they
  // outlive it below.
  const ReportAlertInstances instances = alert.AlertInstances();
  const ReportAlertInstance instance = instances[1];
  alerts.Delete("late");
  CHECK(failureOf([&] { alert.setConditionFormula("True"); }) == "E_POINTER");
  CHECK(failureOf([&] { instance.AlertMessage(); }) == "E_POINTER");
  CHECK(failureOf([&] { instances.Parent(); }) == "E_POINTER");
  // The count answers 0 where the other calls fail, so a client that loops over the instances
  // simply finds none.
  CHECK(instances.Count() == 0);
  // The formula of the condition must not stay behind among the report's formula fields.
  CHECK(test.fields().GetFormulaFieldCount() == 0);
}

TEST_CASE_FIXTURE(WatchedReport, "A run that fails over an alert's formula names the alert") {
  const struct {
    const char *condition, *told;
  } cases[] = {
      {"{O.Id}", "Large: The formula result must be a boolean."},
      {"{O.Gone} = 1", "Large, {O.Gone}: This field name is not known."},
  };
  for (auto& c : cases) {
    // Adding accepts both conditions; they fail only when the records are read.
    alerts.Add("Large", "", true, c.condition);
    CHECK(failureOf([&] { report.ReadRecords(); }) == c.told);
    // Frees the name for the next case, as a second "Large" would be refused, and takes the
    // failing condition out of the next run.
    alerts.Delete("Large");
  }
}

/*
 * Runs a report with parameters from the making of its parameters to the printed rows, with
 * dialogs driven by queued scripts. AskedReport builds a database, a report and its parameters,
 * and both tests then print through its job. The first test answers the prompt and compares the
 * order numbers in the PDF with the result of an SQL query. The second gives no values and expects
 * printing and exporting to fail with a message and no file. A script must be queued before the
 * call that opens its dialog.
 */
#include <filesystem>
#include <set>

#include "controls.h"
#include "dialogs/parameters.h"
#include "framework/objects/automation_error.h"
#include "model/IReport.h"
#include "output/print/pdf_pages.h"
#include "platform/window/application.h"
#include "platform/window/script.h"
#include "report/commands/fields/parameter_commands.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/test_pch.h"
#include "support/test_report.h"
#include "support/without_display.h"

using namespace vr;

namespace {

// Small and Large are tested separately, so choosing both keeps quantities below 3 and above 6,
// while 3 to 6 drop out. Medium is also made as a parameter but has no part here.
constexpr char kSelection[] =
    "{Customers.Country} in {?Countries} and {Orders.Day} in {?Days} and {Orders.Product} = {?Code} and "
    "(({?Small} and {Orders.Quantity} < 3) or ({?Large} and {Orders.Quantity} > 6))";

// Orders of products with codes as "TE-03". Their report asks for each part of its selection.
struct AskedReport {
  AskedReport() {
    generateOrders(database, 2000);
    // Even ids get TE and odd ids OI, followed by the remainder of id by 5: 14 becomes TE-04 and 7
    // becomes OI-02.
    database.execute(
        "UPDATE orders SET product = substr('TEOI', 1 + id % 2 * 2, 2) || printf('-%02d', id % 5)");
    saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
    report.emplace(folder / "orders.rpt");

    // Each parameter starts from its own copy of this script, so the steps added for one do not
    // reach the next.
    const DialogScript each(parameterDialog::kTemplate);
    make("Countries", DialogScript(each).check(parameterDialog::kMultiple));
    make("Days", DialogScript(each).select(parameterDialog::kType, "Date").check(parameterDialog::kRange));
    make("Code", DialogScript(each).press(parameterDialog::kSetDefaults), ">LL-00");
    for (const char* name : {"Small", "Medium", "Large"})
      make(name, DialogScript(each)
                     .select(parameterDialog::kType, "Boolean")
                     .setText(parameterDialog::kPrompt, name)
                     .check(parameterDialog::kPlaceInGroup)
                     .check(parameterDialog::kExclusive, false));
    // The formula names five of the parameters, so they are made before it is set.
    must(definition().SetSelectionFormula(*definition().GetRecordSelectionFormula(), kSelection,
                                          FLSyntax::Vantrel));
    choosePdf(definition(), pdf);
  }

  RDReportDefinition& definition() { return *report->document().GetReportDefinition(); }
  // The user makes a parameter.
  void make(const char* name, DialogScript script, const char* mask = nullptr) {
    // The name and OK come after the steps of the caller. For Code, the script has pressed
    // kSetDefaults by then, so the second script, with the mask, serves the dialog opened in the
    // middle of the first.
    script.setText(parameterDialog::kName, name).press(IDOK).queue();
    if (mask)
      DialogScript(defaultValuesDialog::kTemplate)
          .setText(defaultValuesDialog::kMask, mask)
          .press(IDOK)
          .queue();
    std::string made;
    std::unique_ptr<QMCommand> command;
    must(RunNewParameterField(nullptr, report->document(), made, command));
    CHECK(DialogScript::failures() == "");
    REQUIRE(command);
    must(report->document().SubmitCommand(std::move(command)));
  }
  HRESULT print() {
    const Variant missing;
    return report->job().PrintOut(Variant(false), missing, missing, missing, missing, IReport::iid);
  }
  // Takes the lines that start with a digit as orders and keeps their text up to the first space.
  // Being a set, the result ignores the printed order and would hide an order printed twice.
  std::set<std::string> printedOrders() const {
    std::set<std::string> orders;
    for (const auto& page : linesOfPdf(pdf))
      for (const std::string& line : page)
        if (isdigit(line[0])) orders.insert(line.substr(0, line.find(' ')));
    return orders;
  }

  // The order of these members matters: the paths below are built from folder, and destruction
  // runs backwards, so the report and the database go before their folder. The report is optional
  // because its file exists only once the constructor has saved it.
  TestFolder folder;
  const std::string pdf = folder / "orders.pdf";
  SqliteDatabase database{folder / "orders.db"};
  std::optional<OpenReport> report;
};

}  // namespace

TEST_CASE("A report asks for its parameters, and prints the rows that they select") {
  using enum enterValuesDialog::Id;
  for (const std::string from : {"2024-03-15", ""}) {  // empty: any day
    CAPTURE(from);
    // A new report for each round, so that values given in one cannot answer the prompt of the
    // next.
    AskedReport asked;
    DialogScript script(kTemplate);
    script.setText(kDiscrete, "France")
        .press(kAddDiscrete)
        .setText(kDiscrete, "Côte d'Ivoire")
        .press(kAddDiscrete)
        .setText(kDiscrete, "Perú")
        .press(kAddDiscrete)
        .select(kParameters, "Days")
        .check(kNoUpper);
    // The upper end is already open, so without a start date the range has no bounds.
    from.empty() ? script.check(kNoLower) : script.setText(kStartDate, from);
    // The mask of Code turns the typed te04 into TE-04: letters become capitals and the hyphen is
    // filled in.
    script.select(kParameters, "Code")
        .keys("te04")
        .select(kParameters, "Group #0")
        .select(kDiscrete, "Small")
        .press(kAddDiscrete)
        .select(kDiscrete, "Large")
        .press(kAddDiscrete)
        .press(IDOK)
        .queue();
    CHECK(asked.print() == S_OK);
    CHECK(DialogScript::failures() == "");

    std::set<std::string> expected;
    for (const auto& row :
         asked.database.query("SELECT o.id FROM orders o JOIN customers c ON c.id = o.customer "
                              "WHERE c.country IN ('France', 'Côte d''Ivoire', 'Perú') AND o.day >= '" +
                              from + "' AND o.product = 'TE-04' AND (o.quantity < 3 OR o.quantity > 6)"))
      expected.insert(row[0]);
    // Without this, two empty sets would pass as equal.
    CHECK(expected.size() > 5);
    CHECK(asked.printedOrders() == expected);
  }
}

TEST_CASE("A report whose parameters are not given is neither printed nor exported, and says why") {
  AskedReport asked;
  PrintExportJob& job = asked.report->job();
  CHECK(job.exportOptions.SetFormatType(vrEFTCommaSeparatedValues) == S_OK);
  CHECK(job.exportOptions.SetDestinationType(vrEDTDiskFile) == S_OK);
  // The export writes to the same path as the printing, so one check for the file covers both.
  job.exportOptions.diskFileName = asked.pdf;
  for (bool prints : {true, false}) {
    CAPTURE(prints);
    if (hasDisplay()) DialogScript(enterValuesDialog::kTemplate).press(IDCANCEL).queue();
    CHECK((prints ? asked.print() : job.Export(Variant(false), IReport::iid)) != S_OK);
    CHECK(QMGetCurrentError()->GetRootMessage() ==
          (hasDisplay() ? "User cancelled." : "The parameter \"Countries\" has no value."));
    // Nobody is asked again until the data are discarded, and nothing is selected by what nobody gave.
    CHECK(asked.print() != S_OK);
    CHECK(QMGetCurrentError()->GetRootMessage() == "The parameter \"Countries\" has no value.");
    CHECK_FALSE(std::filesystem::exists(asked.pdf));
    // Makes the job ask again, so the export in the second round meets the prompt and not the
    // remembered refusal.
    job.DiscardSavedData();
  }
  // The run started below has no display and returns here, so it does not start another.
  if (!hasDisplay()) return;
  CHECK(DialogScript::failures() == "");
  CHECK_NOTHROW(runWithoutDisplay("A report whose parameters are not given*"));
}

/*
 * Imports DataReports written to a temporary folder and checks the printed words, the objects, the
 * log and the error code. A test takes a DataReportFolder, changes its files or its database,
 * imports it into a document from newReport() and then looks at the result. The changes must come
 * before the import, which reads the files. When the import has something to log, it asks about
 * the log file, so the answer has to be queued beforehand.
 */
#include "designer/database/import/data_report_import.h"

#include <iostream>

#include "data_report.h"
#include "database/definition/database_definition.h"
#include "framework/options/options_store.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/report_template.h"
#include "report/formats/border.h"
#include "report/objects/object_format.h"
#include "report/objects/report_object.h"
#include "support/orders_report.h"
#include "support/page_words.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Each customer's orders, his sum, that of the country and that of all.
constexpr char kSalesWords[] =
    "Salesof2026 "
    "ES Ana 80 95 175.00 Cleo 70 70.00 245.00 "
    "SE Bo 5 5.00 Dag 15 15.00 20.00 "
    "265.00";

// The template only creates the document; OnNewDocument must succeed before anything is imported
// into it, or the test ends here.
Kept<RDReportDocument> newReport() {
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());
  return document;
}

// Puts the object's kind, position, size and alignment into one line, such as "Text 0,0 2880x300
// right". Lines, red and hidden are added only where they apply, so a plain object has a short
// text.
std::string described(const RDReportObject& object) {
  // The alignment of the object is the index, so it must lie between 0 and 3.
  constexpr const char* kAlignments[] = {"default", "left", "centred", "right"};
  const Point at = object.GetPosition();
  const BorderValues& border = **object.GetAdornment();
  std::string text = object.GetKindName() + ' ' + std::to_string(at.x) + ',' + std::to_string(at.y) + ' ' +
                     std::to_string(object.GetWidth()) + 'x' + std::to_string(object.GetHeight()) + ' ' +
                     kAlignments[(*object.GetObjectFormat())->horAlignment];
  // The right edge stands for the whole border; the other three are not compared.
  if (border.rightLineStyle) text += " lines" + std::to_string(border.rightLineStyle);
  if (border.fillStyle == FillStyle::Solid && border.backColour == rgb(255, 0, 0)) text += " red";
  if (!(*object.GetObjectFormat())->shown) text += " hidden";
  return text;
}

// What the import writes into its log.
std::string imported(const DataReportFolder& files, RDReportDocument& document, ErrorCode expected) {
  // The question comes up during the import, so its answer is queued first. failures() tells
  // afterwards whether the dialogs went as planned.
  DialogScript::answer("Check log file", IDOK);
  CHECK(ImportDataReportDesigner(document, nullptr, files.report) == expected);
  CHECK(DialogScript::failures() == "");
  return readFile(files.folder / "Sales.log");
}

// Changes the first occurrence only. A text that is not found ends the test, for otherwise a case
// would go on with an undamaged file and prove nothing.
std::string replaced(std::string text, const std::string& old, const std::string& with) {
  const size_t at = text.find(old);
  REQUIRE(at != text.npos);
  return text.replace(at, old.size(), with);
}

}  // namespace

// The brackets mark where the words begin and end among the other output of the test program.
TEST_CASE("The next process prints the import" * doctest::skip()) {  // the case below starts it
  std::cout << '<' << PageWords().ofReport(OpenReport(getenv("VR_IMPORTED_REPORT")).document()) << '>';
}

TEST_CASE("A DataReport becomes a report with the same rows and totals") {
  const std::string words = kSalesWords;
  // Both the log and the words must be the same for each database, so nothing may depend on the
  // kind of connection.
  for (const BackEnd backEnd : kBackEnds) {
    const DataReportFolder files(backEnd);
    const Kept<RDReportDocument> document = newReport();
    REQUIRE(ImportDataReportDesigner(*document, nullptr, files.report) == 0);
    CHECK(readFile(files.folder / "Sales.log").empty());
    CHECK(PageWords().ofReport(*document) == words);

    const std::string saved = files.folder / "sales.rpt";
    checkOrders(document->SaveToFile(saved, false));
    // The password is in the imported environment, but it must not get into the saved report.
    CHECK(readFile(saved).find(kPostgresPassword) == std::string::npos);
    if (backEnd == BackEnd::Postgres) continue;  // The next process would ask for the password.
    // The environment variable hands the path to the new process, which inherits it.
    setenv("VR_IMPORTED_REPORT", saved.c_str(), 1);
    // Starts this same program again, so that the report has to print from its file alone, without
    // anything left in memory. The filter must match the name of the skipped case above, and
    // without --no-skip that case would not run.
    const std::string said =
        outputOf({"/proc/self/exe", "--no-skip", "-tc=The next process prints the import"});
    CHECK(said.find('<' + words + '>') != said.npos);
  }
}

TEST_CASE("What cannot be imported says why, and leaves the report as it was") {
  // These three helpers return functions that damage one folder later, when the loop has made it.
  const auto without = [](const char* name) {
    return [name](const DataReportFolder& files) {
      removeFile(files.folder / name);
    };
  };
  const auto report = [](const std::string& old, const std::string& with) {
    // The texts are captured by value because the arguments are gone by the time the function
    // runs.
    return [=](const DataReportFolder& files) {
      writeFile(files.report, replaced(files.design(), old, with));
    };
  };
  const auto environment = [](const std::string& old, const std::string& with) {
    return [=](const DataReportFolder& files) {
      writeFile(files.folder / "SHOP.DSR", replaced(files.environment(), old, with));
    };
  };
  GetDatabaseOptions().morePrintEngineErrorMessages = false;
  const std::string noDatabase = "Could not access the database from the Data Environment. ";
  // Each case breaks one thing and names the words that must appear in the log. In "a circle"
  // Customers gets Orders as its parent while Orders already has Customers, so neither command can
  // come first. The cut-off files lack only their last End.
  const struct {
    const char* name;
    std::function<void(const DataReportFolder&)> damage;
    std::string message;
  } cases[] = {
      {"no report", without("Sales.dsr"), "Could not open "},
      {"another designer", report("{78E9", "{78EA"), "isn't a Data Report file."},
      {"cut-off report", report("\nEnd\n", "\n"), "isn't a Data Report file."},
      {"unbound", report("Bindings", "Binding"), "doesn't have a valid Data Environment."},
      {"no companion", without("sales.dsx"), "Missing DataReport DSX File "},
      {"no environment", without("SHOP.DSR"), "Missing DataEnvironment DSR File "},
      {"cut-off environment", environment("\nEnd\n", "\n"), noDatabase},
      {"no such command", report("\"Customers_Grouping\"", "\"Clients\""), noDatabase},
      {"a circle", environment("CommandType     =   2", "ParentCommandName = \"Orders\""), noDatabase},
      {"no database", [](const DataReportFolder& files) { removeFile(files.shop.server()); }, noDatabase},
      {"no such table", environment("\"customers\"", "\"clients\""), noDatabase},
  };
  for (const auto& one : cases) {
    CAPTURE(std::string(one.name));
    // Each case gets its own folder and database, as the damage stays in the files.
    const DataReportFolder files;
    one.damage(files);
    const Kept<RDReportDocument> document = newReport();
    RDReportDefinition& definition = *document->GetReportDefinition();
    // The records are compared as a whole, so a change anywhere in the definition that they cover
    // would show, not just a table left behind.
    const std::string before = recordsOf(definition);
    // The error code is the same for all cases, so only the log tells the reasons apart. The
    // message is searched for, not compared, because a file name may follow it.
    CHECK(imported(files, *document, error::unsupportedVersion).find(one.message) != std::string::npos);
    CHECK(definition.GetDatabaseDefinition().GetTableCount() == 0);
    CHECK(recordsOf(definition) == before);
  }
}

TEST_CASE("Each control becomes an object of its kind, or stands in the log") {
  // The first text ends where the field's name belongs, so each case adds its own.
  const std::string shows = "DataMember = \"Orders\"\nDataField = ", size = "Object.Width = ";
  // An empty object with an empty log means that the control is dropped without a word, as with
  // type 99. Lines lose their thin side: 2000 by 15 becomes 2000x0, and 15 by 200 becomes 0x200.
  // The colour &HFF& has its red in the lowest byte. A picture that can't be read leaves a red box
  // in its place, besides the line in the log.
  const struct {
    DataReportFolder::Control control;
    std::string object, log;
  } cases[] = {
      {{3, "A", "Object.Caption = \"Hi\"\nAlignment = 1\n"}, "Text 0,0 2880x300 right", ""},
      {{3, "A", "Object.Visible = 0 'False\n"}, "Text 0,0 2880x300 left hidden", ""},
      {{3, "A", "BackStyle = 1\nBackColor = &HFF&\nObject.BorderStyle = 2\n"},
       "Text 0,0 2880x300 left lines3 red",
       ""},
      {{4, "A", shows + "\"total\"\n"}, "Field 0,0 2880x300 left", ""},
      {{4, "A", shows + "\"none\"\n"},
       "",
       "Invalid field Shop_Customers.Customers-Orders-none in TextBox 'A' in section 'S'.\n"},
      {{4, "A", "DataMember = \"Nobody\"\nDataField = \"total\"\n"},
       "",
       "Invalid field Nobody.total in TextBox 'A' in section 'S'.\n"},
      {{4, "A", ""}, "", "Unbound TextBox 'A' in section 'S'.\n"},
      {{5, "A", size + "2000\nObject.Height = 15\n"}, "Line 0,0 2000x0 left", ""},
      {{5, "A", size + "15\nObject.Height = 200\n"}, "Line 0,0 0x200 left", ""},
      {{6, "A", "Object.BorderStyle = 0\n"}, "Box 0,0 2880x300 left lines1 hidden", ""},
      {{7, "A", "Picture = \"Sales.dsx\":0000\n"},
       "Box 0,0 2880x300 left lines1 red",
       "Included graphic 'A' in section 'S' couldn't be converted.\n"},
      {{13, "A", shows + "\"total\"\n"}, "", ""},  // It has nothing to add up in the details.
      {{99, "A", ""}, "", ""},
  };
  for (const auto& one : cases) {
    CAPTURE(one.control.type);
    CAPTURE(one.control.values);
    const DataReportFolder files;
    // The single section has the code of the details, where the objects are looked for below.
    writeFile(files.report, files.design({{4, "S", {one.control}}}));
    const Kept<RDReportDocument> document = newReport();
    // No question is asked for an empty log, so an answer is queued only where text is expected.
    if (!one.log.empty()) DialogScript::answer("Check log file", IDOK);
    CHECK(ImportDataReportDesigner(*document, nullptr, files.report) == 0);
    CHECK(readFile(files.folder / "Sales.log") == one.log);
    CHECK(DialogScript::failures() == "");
    std::string objects;
    // The texts are joined without a separator, so a second object would also make the comparison
    // fail.
    for (const auto& object : document->GetReportDefinition()->GetSection(AreaKind::Detail)->GetObjects())
      objects += described(*object);
    CHECK(objects == one.object);
  }
}

TEST_CASE("Details that show customers alone have each of them once, whatever his orders") {
  const DataReportFolder files;
  auto sections = files.sections();
  const DataReportFolder::Control name = sections[2].controls[0];
  // The total at the end now works on the names of the customers and must give 4. Counted by
  // orders it would give 5, since Ana has two.
  sections[6].controls[0].values = "DataMember = \"Customers\"\nDataField = \"name\"\nFunctionType = 4\n";
  // Only the country's header, the names, an empty footer and the end remain, so no control shows
  // an order. Ana must still not be printed twice for her orders 80 and 95.
  writeFile(files.report,
            files.design({sections[1], {4, "Details", {name}}, {5, "Footer", {}}, sections[6]}));
  const Kept<RDReportDocument> document = newReport();
  REQUIRE(ImportDataReportDesigner(*document, nullptr, files.report) == 0);
  CHECK(readFile(files.folder / "Sales.log").empty());
  CHECK(PageWords().ofReport(*document) == "ES Ana Cleo SE Bo Dag 4");
}

TEST_CASE("Customers of the same name stay apart, also where their names come first") {
  const DataReportFolder files;
  // Now both customers in ES are called Ana, and only their ids tell them apart.
  files.shop.execute("UPDATE customers SET name = 'Ana' WHERE name = 'Cleo'");
  // Swaps the first two fields in two steps: Field1 becomes "name" here, and the next step turns
  // the "name" of Field2 into "id". That step searches up to Field3, as otherwise it would hit the
  // new Field1.
  std::string environment = replaced(files.environment(), "\"id\"", "\"name\"");
  writeFile(files.folder / "SHOP.DSR",
            replaced(environment, "\"name\"\n      EndProperty\n      BeginProperty Field3",
                     "\"id\"\n      EndProperty\n      BeginProperty Field3"));
  const Kept<RDReportDocument> document = newReport();
  REQUIRE(ImportDataReportDesigner(*document, nullptr, files.report) == 0);
  // Two sums, 175.00 and 70.00, show two groups; customers joined by name would have one sum of
  // 245.00.
  CHECK(PageWords().ofReport(*document) ==
        "Salesof2026 ES Ana 80 95 175.00 Ana 70 70.00 245.00 SE Bo 5 5.00 Dag 15 15.00 20.00 265.00");
}

TEST_CASE("A function takes each record of its member once, whatever lies below it") {
  // The name is made from member and type, which keeps the controls of this test apart.
  const auto function = [](std::string member, std::string field, int type) {
    return DataReportFolder::Control{13, member + std::to_string(type),
                                     "DataMember = \"" + member + "\"\nDataField = \"" + field +
                                         "\"\nFunctionType = " + std::to_string(type) + '\n'};
  };
  const DataReportFolder files;
  // Eve must appear though she has nothing in the details, and she counts in the functions over
  // customers.
  files.shop.execute("INSERT INTO customers VALUES (5, 'Eve', 'SE')");  // without orders
  auto sections = files.sections();
  // For ES the ids 1 and 3 give the sum 4 and the average 2.00. Taken once for each order, Ana's
  // id would count twice and the sum would be 5. For SE the ids 2, 4 and 5 give 11 and 3.67.
  sections[5].controls = {function("Customers", "id", 0), function("Customers", "id", 1)};
  // At the end stand 5 customers, 2 countries and 5 orders, each counted at its own level.
  sections[6].controls = {function("Customers", "name", 4), function("Customers_Grouping", "country", 4),
                          function("Orders", "id", 4)};
  writeFile(files.report, files.design(sections));
  const Kept<RDReportDocument> document = newReport();
  REQUIRE(ImportDataReportDesigner(*document, nullptr, files.report) == 0);
  CHECK(readFile(files.folder / "Sales.log").empty());
  CHECK(PageWords().ofReport(*document) ==
        "Salesof2026 ES Ana 80 95 175.00 Cleo 70 70.00 4 2.00 "
        "SE Bo 5 5.00 Dag 15 15.00 Eve 11 3.67 5 2 5.00");
}

TEST_CASE(
    "A command that is grouped by two fields makes two groups, and its header belongs to the inner one") {
  const DataReportFolder files;
  // Adds the name as a second grouping field. Its block stands before that of Grouping1, so the
  // numbers must decide which group is the outer one.
  writeFile(files.folder / "SHOP.DSR",
            replaced(files.environment(), "NumGroups       =   1",
                     "NumGroups = 2\nBeginProperty Grouping2\nName = \"name\"\nEndProperty\n"));
  // The first "country" in the report is the field of the country's header, which now shows the
  // name and therefore prints each customer's name twice.
  writeFile(files.report, replaced(files.design(), "\"country\"", "\"name\""));
  const Kept<RDReportDocument> document = newReport();
  REQUIRE(ImportDataReportDesigner(*document, nullptr, files.report) == 0);
  const RDReportDefinition& report = *document->GetReportDefinition();
  // The groups are country, name and the customer himself, from the outside in.
  REQUIRE(report.GetNumberOfGroups() == 3);
  // Nothing in the report is meant for the outer group, so its header has no height, while the
  // inner one has the 360 of the header in the report.
  CHECK(report.GetSection(AreaKind::Group, 0, 0)->GetHeight() == 0);
  CHECK(report.GetSection(AreaKind::Group, 0, 1)->GetHeight() == 360);
  CHECK(PageWords().ofReport(*document) ==
        "Salesof2026 Ana Ana 80 95 175.00 175.00 Cleo Cleo 70 70.00 70.00 "
        "Bo Bo 5 5.00 5.00 Dag Dag 15 15.00 15.00 265.00");
}

TEST_CASE("Group headers take the commands that the report reads, also behind those of another report") {
  const DataReportFolder files;
  // The higher number moves first. The other way round there would be two blocks called
  // Recordset2, and the second step would move the wrong one.
  std::string environment = replaced(files.environment(), "Recordset2", "Recordset3");
  environment = replaced(environment, "Recordset1", "Recordset2");
  // Stock takes the first place although the report doesn't read it. Group headers matched by mere
  // position would be given the wrong command.
  writeFile(files.folder / "SHOP.DSR",
            replaced(environment, "NumRecordsets   =   2",
                     "NumRecordsets = 3\nBeginProperty Recordset1\nCommandName = \"Stock\"\nNumFields = 1\n"
                     "BeginProperty Field1\nName = \"pieces\"\nEndProperty\nEndProperty"));
  // Behind the header of each order comes one for which there is no command.
  auto sections = files.sections();
  // The position is checked by name, because the insertions below depend on it.
  const auto details = sections.begin() + 3;
  REQUIRE(details->name == "Lines");
  const DataReportFolder::Control lost = {3, "Lost", "Object.Caption = \"lost\"\n"};
  // The footers go in behind the details first. This may move the whole vector and end the life of
  // the iterator, so the next insertion counts from begin() again; the details are still at 3
  // because nothing changed before them.
  sections.insert(details + 1, {{5, "NoFooter", {lost}}, {5, "OrderFooter", {}}});
  sections.insert(sections.begin() + 3, {{3, "OrderHeader", {}}, {3, "NoHeader", {lost}}});
  writeFile(files.report, files.design(sections));

  const Kept<RDReportDocument> document = newReport();
  REQUIRE(ImportDataReportDesigner(*document, nullptr, files.report) == 0);
  CHECK(readFile(files.folder / "Sales.log").empty());
  // Country, customer and order make three groups. The fourth pair of header and footer is left
  // out with its text "lost", and the log says nothing of it.
  CHECK(document->GetReportDefinition()->GetNumberOfGroups() == 3);
  CHECK(PageWords().ofReport(*document) == kSalesWords);
}

/*
 * Reads the different values of a report field through ReadFieldValues, either directly or by way
 * of the browse dialogs and the combo box that offer them to a user. TestReport supplies the rows,
 * and textsOf turns a result into one string that a test can compare. Dialogs block their caller,
 * so a DialogScript is queued before the call that opens one, and DialogScript::failures() is
 * asked afterwards. The database options are shared by the whole process, so tests that change
 * them hold a KeptOptions.
 */
#include "designer/common/field_values.h"

#include "automation/database/client_shop.h"
#include "designer/common/browse_field.h"
#include "designer/common/field_browse_list.h"
#include "dialogs/list-choice.h"
#include "framework/options/options_store.h"
#include "platform/window/script.h"
#include "report/formats/default_formats.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"
#include "support/test_report.h"
#include "support/timed_work.h"

using namespace vr;

namespace {

// The brackets keep an empty text visible: one empty value gives "[]", no value at all gives "".
std::string textsOf(const BrowsedValues& values) {
  std::string texts;
  for (const BrowsedValue& value : values) texts += "[" + value.text + "]";
  return texts;
}

// Copies the options when it is declared, so it must stand before the first change to them. The
// destructor puts them back even when a REQUIRE leaves the test early.
struct KeptOptions {
  DatabaseOptionsGroup before = GetDatabaseOptions();
  ~KeptOptions() { GetDatabaseOptions() = before; }
};

// The seven rows of a column "Orders.Code".
void addCodes(const TestReport& report) {
  std::vector<ValueBytes> rows;
  for (const char* code : {"b", "B", "a", "", "ä", "b"}) rows.push_back(ValueBytes::OfText(code));
  // A null row, which is not the same as the empty text above: the empty text is expected as "[]",
  // the null adds no value.
  rows.push_back({});
  report.database().add("Orders", "Code", FieldType::String, rows, 11);
}

}  // namespace

TEST_CASE("A report keeps its options while a server looks for values, when a program may save it") {
  const KeptOptions kept;
  GetDatabaseOptions().BrowseTimeout = 900;  // milliseconds
  // The recursion has no end condition, so the count never arrives and only the time limit can end
  // the read.
  const SampleDatabase endless(BackEnd::Sqlite,
                               "CREATE VIEW late AS WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 "
                               "FROM n) SELECT count(*) AS id FROM n");
  const TestReport report;
  const ClientTables tables(report.document());
  REQUIRE(tables.add("late", endless) == S_OK);
  const DBReportOptions own = report.definition().GetDatabaseOptions();
  // Without this count the test would also pass if the timed work had never run during the read.
  int looks = 0;
  const TimedWork program(10, [&] {
    ++looks;
    CHECK(report.definition().GetDatabaseOptions() == own);
  });
  BrowsedValues values;
  // The answer is dropped on purpose: this test is about the options during the wait, not about
  // how the wait ends.
  static_cast<void>(ReadFieldValues(report.field("late.id"), {}, values));
  CHECK(looks > 0);
}

TEST_CASE("A field's different values come in their order") {
  const KeptOptions kept;
  TestReport report;
  addCodes(report);
  report.addFormula("Net", "{Orders.Amount} * 2");
  // With the codes b, B, a, "", ä, b and null, a limit of 2 stops after "b" and "B", so hasAll is
  // false. A limit of 7 equals the number of rows and still counts as complete, and 0 means no
  // limit. Ignoring case merges "b" with "B" but keeps "a" and "ä" apart.
  const struct {
    const char* field;
    int32_t mostRecords;
    bool caseInsensitive;
    const char* texts;
    ErrorCode answer;
    bool hasAll = true;
  } cases[] = {
      {"Customers.Name", 500, false, "[Ana][Björn]", {}},
      {"Orders.Amount", 500, false, "[($15.25)][$80.00][$120.50]", {}},
      {"Orders.Shipped", 500, false, "[False][True]", {}},
      {"Orders.Photo", 500, false, "", {}},    // it has only null values
      {"Orders.Notes", 500, false, "[]", {}},  // a memo
      {"Orders.Code", 0, false, "[][a][ä][b][B]", {}},
      {"Orders.Code", 0, true, "[][a][ä][b]", {}},  // the first of "b" and "B"
      {"Orders.Code", 7, false, "[][a][ä][b][B]", {}},
      {"Orders.Code", 2, false, "[b][B]", {}, false},
      {"@Net", 500, false, "", error::notSupported},
  };
  for (const auto& c : cases) {
    CAPTURE(c.field);
    GetDatabaseOptions().MaxNBrowseValues = c.mostRecords;
    report.definition().SetCaseInsensitiveCompare(c.caseInsensitive);
    // An old entry shows that a read replaces the list instead of adding to it, also when the
    // field is refused, as "@Net" is.
    BrowsedValues values{{"left from before"}};
    // Starts as the opposite of what is expected, so the check fails unless the call sets it, even
    // for the refused formula.
    bool hasAll = !c.hasAll;
    CHECK(ReadFieldValues(report.field(c.field), {}, values, &hasAll) == c.answer);
    CHECK(textsOf(values) == c.texts);
    CHECK(hasAll == c.hasAll);
  }
}

TEST_CASE("The parameters that fit a field come before its values") {
  TestReport report;
  report.addParameter("Least", FieldType::Number);
  report.addParameter("Names", FieldType::String);
  report.addParameter("Day", FieldType::Date);
  // Least, Names and Day take one discrete value. Range takes only ranges and List takes several
  // values, so these two are offered only when severalValues is set. Parameters come in the order
  // they were added, and only those whose type fits the field: Day is offered for the date and
  // time column Stamp.
  report.addParameter("Range", FieldType::Number, {.discreteValues = false, .rangeValues = true});
  report.addParameter("List", FieldType::Number, {.multipleValues = true});
  const struct {
    const char* field;
    bool severalValues;
    const char* texts;
  } cases[] = {
      {"Orders.Quantity", false, "[{?Least}][1][2][3]"},
      {"Orders.Quantity", true, "[{?Least}][{?Range}][{?List}][1][2][3]"},
      {"Customers.Country", false, "[{?Names}][Chile][Sweden]"},
      {"Orders.Stamp", false, "[{?Day}][1/15/2001  9:30:00AM][2/20/2001  2:05:30PM][2/28/2001 11:59:59PM]"}};
  for (const auto& c : cases) {
    BrowsedValues values;
    CHECK(ReadFieldValues(report.field(c.field), {.parameters = true, .severalValues = c.severalValues},
                          values) == 0);
    CHECK(textsOf(values) == c.texts);
  }
}

TEST_CASE("Reading stops when its time is over") {
  const KeptOptions kept;
  TestReport report;
  std::vector<ValueBytes> rows;
  // The numbers are all different, so each record read gives one value, and a shorter list proves
  // that reading stopped early.
  for (int32_t i = 0; i < 200'000; ++i) rows.push_back(ValueBytes::Of(i));
  report.database().add("Orders", "Number", FieldType::Int32s, rows);
  // With the record limit off, the time limit of one millisecond is the only thing that can cut
  // the read short. Running out of time is no error: the answer is 0 and the values found so far
  // are kept.
  GetDatabaseOptions().MaxNBrowseValues = 0;
  GetDatabaseOptions().BrowseTimeout = 1;
  BrowsedValues values;
  bool hasAll = true;
  CHECK(ReadFieldValues(report.field("Orders.Number"), {}, values, &hasAll) == 0);
  CHECK(!values.empty());
  CHECK(values.size() < rows.size());
  CHECK(!hasAll);
}

TEST_CASE("A read that fails is tried once more, and leaves the report as it was") {
  TestReport report;
  RDFieldDefinition& name = report.field("Customers.Name");
  TestServer& server = report.database().server();
  BrowsedValues values;
  // Counted from the rows already delivered, so the failure strikes at the second row of this
  // read, after it has begun. The second try must then give the whole list.
  server.failsAtRow = server.rowsRead + 2;
  CHECK(ReadFieldValues(name, {}, values) == 0);
  CHECK(textsOf(values) == "[Ana][Björn]");
  // This answer stays in force, so the second try fails too. The list from the successful read
  // above must then be emptied.
  server.openAnswer = DriverCode::Failed;
  CHECK(ReadFieldValues(name, {}, values) != 0);
  CHECK(values.empty());
  // The field must not stay held, and the distinct option must be on again, although the read
  // ended in an error.
  CHECK_FALSE(name.IsUsedOrHeld());
  CHECK(report.database().options().browseDistinct);
}

TEST_CASE("The user looks at a field's values, and takes one over") {
  using enum pasteDataList::Id;
  TestReport report;
  // The inner lambda runs only when the dialog is open, long after this call has returned, so it
  // copies the prompt.
  const auto shows = [](std::string prompt) {
    return [=](CDialog& dialog) {
      CHECK(dialog.GetWindowText() == "Customers.Name");
      CHECK(dialog.GetDlgItem(fieldDataList::kPrompt)->GetWindowText() == prompt);
      return true;
    };
  };
  const std::string prompt =
      "Type: String\nLength: " + std::to_string(report.field("Customers.Name").GetLength() - 1);

  // Without a place for a chosen value the dialog is for looking only: the answer is false even
  // though a row is selected and OK is pressed.
  DialogScript(fieldDataList::kTemplate)
      .expect(shows(prompt))
      .select(fieldDataList::kList, "Björn")
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  CHECK_FALSE(BrowseFieldData(nullptr, report.field("Customers.Name")));

  ValueBytes chosen;
  // With a place for the value the other template is used, and OK stays disabled until a row is
  // selected.
  DialogScript(kTemplate)
      .expect([](CDialog& dialog) { return !dialog.GetDlgItem(IDOK)->IsWindowEnabled(); })
      .select(kList, "Björn")
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  CHECK(BrowseFieldData(nullptr, report.field("Customers.Name"), &chosen));
  CHECK(chosen == ValueBytes::OfText("Björn"));

  const KeptOptions kept;
  // One record is fewer than the field has, so the prompt gains the line about further values.
  GetDatabaseOptions().MaxNBrowseValues = 1;
  DialogScript(kTemplate)
      .expect(shows(prompt + "\nThere may be more values: not all records were read."))
      .step("look", looksRight())
      .select(kList, "Ana")
      .press(IDCANCEL)
      .queue();
  // Cancel must leave the earlier choice alone, although "Ana" was selected before it.
  CHECK_FALSE(BrowseFieldData(nullptr, report.field("Customers.Name"), &chosen));
  CHECK(chosen == ValueBytes::OfText("Björn"));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Each value that can be taken over has a text of its own, whatever new fields show") {
  RDDefaultFieldFormats& formats = RDDefaultFieldFormats::GetInstance();
  // The second copy is taken before the picture changes, so that the shared default can be put
  // back at the end.
  RDFieldFormat months = *formats.GetFormatForValueType(FieldType::Date), whole = months;
  months.date.edit().ApplyWindowsPicture("MMMM yyyy");
  // With this picture 5 and 31 March 2001 would both read "March 2001", and a user could not tell
  // which one is taken over. The list is expected to show the whole date instead.
  formats.StoreDefault(months, FieldType::Date);
  TestReport report;
  const int32_t fifth = QMDateToDayNumber(2001, 3, 5), last = QMDateToDayNumber(2001, 3, 31);
  report.database().add("Orders", "Due", FieldType::Date, {ValueBytes::Of(fifth), ValueBytes::Of(last), {}});
  ValueBytes chosen;
  DialogScript(pasteDataList::kTemplate).select(pasteDataList::kList, "3/31/2001").press(IDOK).queue();
  CHECK(BrowseFieldData(nullptr, report.field("Orders.Due"), &chosen));
  CHECK(chosen == ValueBytes::Of(last));
  CHECK(DialogScript::failures() == "");
  formats.StoreDefault(whole, FieldType::Date);
}

TEST_CASE("A combo box reads the values when its list is first opened") {
  TestReport report;
  report.addParameter("Who", FieldType::String);
  VFieldBrowseList values(/*withParameters=*/true);
  Stage stage("combo 100 w90");
  VFieldBrowseListBox box(&stage, kTested, &values);
  stage.open();
  values.SetOwner(&report.field("Customers.Name"));
  box.SetWindowText("An");
  CHECK(box.GetCount() == 0);

  // The second opening must not add the rows again: the count stays at the parameter plus two
  // names. The typed "An" must not be completed to "Ana" either.
  for (int opened = 0; opened < 2; ++opened) {
    box.SendMessage(CB_SHOWDROPDOWN, 1);
    CHECK(box.GetCount() == 3);
    CHECK(box.GetWindowText() == "An");
    box.SendMessage(CB_SHOWDROPDOWN, 0);
  }
  CHECK(values.GetValueText(0, false) == "{?Who}");
  CHECK(values.GetValueText(2, false) == "Björn");
  // An index just past the last row gives no text instead of an error.
  CHECK_FALSE(values.GetValueText(3, false));

  // Setting SingleValues keeps the rows. SeveralValues empties the box, since other parameters may
  // fit then.
  box.SetKind(FieldBrowseKind::SingleValues);
  CHECK(box.GetCount() == 3);
  box.SetKind(FieldBrowseKind::SeveralValues);
  CHECK(box.GetCount() == 0);

  // The box is not opened again after the owner changes, so the text must be found without that.
  // "{?Who}" is a string parameter and no longer fits, so row 0 is a date.
  values.SetOwner(&report.field("Orders.Date"));
  CHECK(values.GetValueText(0, false) == "Date (2001, 01, 15)");
}

TEST_CASE("The user hears why a list stays empty, and can open it again") {
  TestReport report;
  TestServer& server = report.database().server();
  VFieldBrowseList values;
  Stage stage("combo 100 w90");
  VFieldBrowseListBox box(&stage, kTested, &values);
  stage.open();
  values.SetOwner(&report.field("Customers.Name"));
  server.openAnswer = DriverCode::Failed;
  // Queued before the list opens, because the message appears while the opening is still being
  // handled.
  DialogScript::answer("", IDOK);
  box.SendMessage(CB_SHOWDROPDOWN, 1);
  box.SendMessage(CB_SHOWDROPDOWN, 0);
  CHECK(DialogScript::failures() == "");
  CHECK(box.GetCount() == 0);
  // The failed read must not count as done: the next opening reads again and finds both names.
  server.openAnswer = {};
  box.SendMessage(CB_SHOWDROPDOWN, 1);
  CHECK(box.GetCount() == 2);
}

TEST_CASE("A cube's dimension offers the members that are selected of it") {
  TestReport report;
  report.database().addCube("Market", 20);
  auto& market = dynamic_cast<RDOLAPDatabaseFieldDefinition&>(report.field("Cube.Market"));
  // The members are expected in the order given here, West before East, not sorted as a column's
  // values are.
  market.SetMemberLists({{.name = "West"}, {.name = "East"}});
  BrowsedValues values;
  CHECK(ReadFieldValues(market, {}, values) == 0);
  CHECK(textsOf(values) == "[West][East]");
}

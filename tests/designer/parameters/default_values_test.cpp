/*
 * Plays scripts against the dialog for a parameter's default values and compares the description
 * it returns. playValues queues the script, and a second one for a dialog opened from within, then
 * runs askForDefaultValues and checks for failed steps; an empty answer means Cancel. textsOf
 * shows the result and rowsAre the lists while the dialog is open. Expected messages are announced
 * with DialogScript::answer before the dialog starts, in the order in which they will appear.
 */
#include "designer/parameters/default_values_dialog.h"
#include "designer/parameters/parameter_dialog.h"
#include "dialogs/parameters.h"
#include "platform/window/controls.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "report/fields/pick_list_order.h"
#include "report/formats/default_formats.h"
#include "support/dialog_look.h"
#include "support/folder.h"
#include "support/region.h"
#include "support/stage.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Gives each default as "[value]" or "[value: description]", in list order, so one string
// comparison covers values, descriptions and their order.
std::string textsOf(const ParameterDescription& parameter) {
  std::string texts;
  for (const ParameterDefault& entry : parameter.settings.defaults)
    texts += "[" + ParameterValueText(parameter.type, entry.value) +
             (entry.description.empty() ? "" : ": " + entry.description) + "]";
  return texts;
}

// The CHECK is there to print both strings when they differ; the returned bool alone would only
// tell the script that a step failed. A row of the list of defaults holds a tab between value and
// description, so a value without a description reads "[Sweden\t]".
auto rowsAre(uint16_t list, std::string rows) {
  return [=](CDialog& dialog) {
    const auto& box = *dialog.item<CListBox>(list);
    std::string shown;
    for (int row = 0; row < box.GetCount(); ++row) shown += "[" + box.GetText(row) + "]";
    CHECK(shown == rows);
    return shown == rows;
  };
}

// The outer script is queued first because its dialog opens first; the inner one is taken up when
// a button of the outer dialog opens the next. Both must be waiting before askForDefaultValues,
// which does not return in between. The script is copied, as the caller's is const.
std::optional<ParameterDescription> playValues(TestReport& report, const DialogScript& script,
                                               const ParameterDescription& parameter,
                                               std::optional<DialogScript> dialogWithin = {}) {
  DialogScript(script).queue();
  if (dialogWithin) dialogWithin->queue();
  auto answer = askForDefaultValues(nullptr, report.definition(), parameter);
  CHECK(DialogScript::failures() == "");
  return answer;
}

}  // namespace

TEST_CASE("Default values are taken from a field, and typed") {
  using enum defaultValuesDialog::Id;
  TestReport report;
  // A value is in one list at a time: Sweden leaves the available values when it is added, so
  // kAddAll adds only Chile behind the typed Peru. Removing Sweden offers it again. Peru is then
  // the first row, and kDown moves it below Chile, which gives "[Chile][Peru]".
  const auto answer = playValues(report,
                                 DialogScript(kTemplate)
                                     .select(kBrowseTable, 2)
                                     .select(kBrowseField, "Country")
                                     .expect(rowsAre(kAvailable, "[Chile][Sweden]"))
                                     .select(kAvailable, "Sweden")
                                     .press(kAdd)
                                     .setText(kValue, "Peru")
                                     .press(kAdd)
                                     .press(kAddAll)
                                     .expect(rowsAre(kDefaults, "[Sweden\t][Peru\t][Chile\t]"))
                                     .step("look", looksRight())
                                     .select(kDefaults, 0)
                                     .press(kRemove)
                                     .expect(rowsAre(kAvailable, "[Sweden]"))
                                     .press(kDown)
                                     .press(IDOK),
                                 {"Country", 0, FieldType::String});
  REQUIRE(answer);
  CHECK(textsOf(*answer) == "[Chile][Peru]");
  // Browsing is not only a source of values: the field that was picked becomes the parameter's
  // linked field.
  CHECK(answer->settings.linkedFieldName == "Customers.Country");
}

TEST_CASE("The members of a cube's dimension are offered") {
  TestReport report;
  report.database().addCube("Market", 20);
  // The cast to a reference throws if the field is not of this kind, which ends the test here.
  auto& market = dynamic_cast<RDOLAPDatabaseFieldDefinition&>(report.field("Cube.Market"));
  // West comes before East on purpose: the dialog must keep the order of the member list and not
  // sort it.
  market.SetMemberLists({{.name = "West"}, {.name = "East"}});
  playValues(report,
             DialogScript(defaultValuesDialog::kTemplate)
                 .expect(rowsAre(defaultValuesDialog::kAvailable, "[West][East]"))
                 .press(IDCANCEL),
             {"Market", 0, FieldType::String, {.linkedFieldName = "Cube.Market"}});
}

TEST_CASE("A pick list is exported, edited as text and imported") {
  using enum defaultValuesDialog::Id;
  TestReport report;
  const TestFolder folder;
  const std::string file = folder / "sizes.txt";
  const DialogScript choose = DialogScript(kFileDialog).setText(CFileDialog::kName, file).press(IDOK);
  // Numbers are stored a hundredfold: 1000.0 stands for 10.00 and 12.5 for 0.125.
  const ParameterDescription parameter{
      "Size",
      0,
      FieldType::Number,
      {.defaults = {{ValueBytes::Of(1000.0), "ten"}, {ValueBytes::Of(12.5), ""}},
       .showDescriptionOnly = true}};

  CHECK(!playValues(report, DialogScript(kTemplate).press(kExport).press(IDCANCEL), parameter, choose));
  // The settings come first, on lines with four percent signs, then a line for each value. The tab
  // is written only if a description follows, and 0.125 keeps its third decimal although 10.00 has
  // two.
  CHECK(readFile(file) == "%%%%ShowDescOnly\t1\r\n%%%%Decimal\t.\r\n10.00\tten\r\n0.125\r\n");

  // Covers what a user may do to the file by hand: plain line feeds, no line for the decimal
  // separator, and "many", which is no number and is passed over without a message.
  writeFile(file, "%%%%Sort\tnd\n%%%%ShowDescOnly\t0\n7\tseven\nmany\n10\tTen!\n");
  const auto imported = playValues(report,
                                   DialogScript(kTemplate)
                                       .press(kImport)
                                       .select(kDefaults, 0)
                                       .step("look", looksRight("defaultValuesDialog_number"))
                                       .press(IDOK),
                                   parameter, choose);
  REQUIRE(imported);
  // An import merges. 10 was there already and only gets the new description, 7 is added, and
  // 0.125 stays although the file lacks it. The order comes from "nd", numeric descending.
  CHECK(textsOf(*imported) == "[10.00: Ten!][7.00: seven][0.125]");
  CHECK(imported->settings.sortMethod == vrNumericDescending);
  CHECK(!imported->settings.showDescriptionOnly);

  // The file cannot be written, and the user hears of it.
  DialogScript::answer("", IDOK);
  // Linux lets nobody create a file in /proc, not even root, so the export fails whatever rights
  // the test has.
  playValues(report, DialogScript(kTemplate).press(kExport).press(IDCANCEL), parameter,
             DialogScript(kFileDialog).setText(CFileDialog::kName, "/proc/sizes.txt").press(IDOK));
}

TEST_CASE("What is offered and accepted stays as it was until the user confirms") {
  using enum defaultValuesDialog::Id;
  TestReport report;
  const std::string before = report.save();
  // The later date stands first on purpose. Both descriptions are "b", so sorting on them gives a
  // tie, and the dialog must not use it to swap the two.
  ParameterDescription parameter{"Since",
                                 0,
                                 FieldType::Date,
                                 {.limits = {.enabled = true, .minimumDate = QMDateToDayNumber(2001, 3, 15)},
                                  .defaults = {{ValueBytes::Of(QMDateToDayNumber(2002, 1, 1)), "b"},
                                               {ValueBytes::Of(QMDateToDayNumber(2001, 5, 1)), "b"}},
                                  .linkedFieldName = "Orders.Date",
                                  .sortOnDescription = true,
                                  .sortMethod = vrAlphanumericAscending}};
  // The dates on offer are all before the minimum of 2001-03-15: limits do not filter the
  // available values.
  const auto same = playValues(
      report,
      DialogScript(kTemplate).expect(rowsAre(kAvailable, "[1/15/2001][2/20/2001][2/28/2001]")).press(IDOK),
      parameter);
  REQUIRE(same);
  CHECK(same->settings == parameter.settings);

  // Goes through browsing, adding and removing before the Cancel, since each of these could leave
  // something behind in the report.
  CHECK(!playValues(report,
                    DialogScript(kTemplate)
                        .select(kBrowseTable, 2)
                        .select(kBrowseField, 1)
                        .setText(kValueDate, "2003-02-28")
                        .press(kAdd)
                        .select(kDefaults, 0)
                        .step("look", looksRight("defaultValuesDialog_date"))
                        .press(kRemoveAll)
                        .press(IDCANCEL),
                    parameter));
  CHECK(report.save() == before);
  // Looking at a field's values must not leave the field marked as used, or it would seem to be
  // needed by the report after the dialog has closed.
  for (const char* field : {"Customers.Id", "Orders.Date"}) CHECK_FALSE(report.field(field).IsUsedOrHeld());
}

TEST_CASE("Moments and times are picked") {
  using enum defaultValuesDialog::Id;
  TestReport report;
  // The value is added before the limits are set, as 2003-02-28 lies beyond the maximum of
  // 2002-12-31 that follows. Cancel then closes the dialog without that conflict having to be
  // settled.
  const auto moment = playValues(report,
                                 DialogScript(kTemplate)
                                     .setText(kValueDate, "2003-02-28")
                                     .setText(kValueTime, "14:05:30")
                                     .press(kAdd)
                                     .check(kLimited)
                                     .setText(kMinimumDate, "2000-01-01")
                                     .setText(kMinimumTime, "00:00:00")
                                     .setText(kMaximumDate, "2002-12-31")
                                     .setText(kMaximumTime, "12:00:00")
                                     .step("look", looksRight("defaultValuesDialog_moment"))
                                     .press(IDCANCEL),
                                 {"At", 0, FieldType::DateTime});
  CHECK(!moment);

  // The message belongs to the first OK, where 08:00 is the minimum and 07:00 the maximum. The
  // dialog stays open, and the second OK passes with 17:30.
  DialogScript::answer("minimum cannot be larger", IDOK);
  // A parameter of type Time has just one control for each moment, and it is the one named for the
  // date; the separate time controls serve only date and time together.
  const auto time = playValues(report,
                               DialogScript(kTemplate)
                                   .check(kLimited)
                                   .setText(kMinimumDate, "08:00:00")
                                   .setText(kMaximumDate, "07:00:00")
                                   .press(IDOK)
                                   .setText(kMaximumDate, "17:30:00")
                                   .setText(kValueDate, "09:15:00")
                                   .press(kAdd)
                                   .step("look", looksRight("defaultValuesDialog_time"))
                                   .press(IDOK),
                               {"From", 0, FieldType::Time});
  REQUIRE(time);
  CHECK(time->settings.limits.minimumTime == QMTimeToSeconds(8, 0, 0));
  CHECK(time->settings.limits.maximumTime == QMTimeToSeconds(17, 30, 0));
  REQUIRE(time->settings.defaults.size() == 1);
  CHECK(time->settings.defaults[0].value == ValueBytes::Of(QMTimeToSeconds(9, 15, 0)));
}

TEST_CASE("Where years are counted by emperors, dates are typed") {
  using enum defaultValuesDialog::Id;
  const UserRegion japan("ja_JP");
  // The default formats are a shared instance that may have been made under another region.
  // Releasing it makes the dialog build them anew for Japan.
  RDDefaultFieldFormats::ReleaseInstance();
  TestReport report;
  const auto answer = playValues(report,
                                 DialogScript(kTemplate)
                                     .check(kLimited)
                                     .setText(kMinimum, "2001/1/1")
                                     .setText(kMaximum, "2001/12/31")
                                     .setText(kValue, "2001/3/15")
                                     .press(kAdd)
                                     .step("look", looksRight("defaultValuesDialog_typed_date"))
                                     .press(IDOK),
                                 {"Since", 0, FieldType::Date});
  // Later tests must not inherit the Japanese formats. This stands before the REQUIRE, which
  // leaves the test at once if it fails.
  RDDefaultFieldFormats::ReleaseInstance();
  REQUIRE(answer);
  CHECK(answer->settings.limits.minimumDate == QMDateToDayNumber(2001, 1, 1));
  REQUIRE(answer->settings.defaults.size() == 1);
  CHECK(answer->settings.defaults[0].value == ValueBytes::Of(QMDateToDayNumber(2001, 3, 15)));
}

TEST_CASE("Wrong limits and values are refused") {
  using enum defaultValuesDialog::Id;
  TestReport report;
  // For a string the limits are lengths, from 0 to 255, so "ab" with its 2 characters is too short
  // for a minimum of 3. For numbers and currencies they bound the value itself: 9.5 is above 9,
  // and 1.125 has one decimal too many.
  const struct {
    FieldType type;
    const char *least, *most, *typed, *message;
  } cases[] = {
      {FieldType::String, "0", "0", "", "both minimum and maximum equal to zero"},
      {FieldType::String, "0", "256", "", "maximum must be between 0 and 255"},
      {FieldType::String, "x", "9", "", "minimum must be between 0 and 255"},
      {FieldType::String, "3", "2", "", "minimum cannot be larger"},
      {FieldType::String, "3", "5", "ab", "minimum length for this field is 3"},
      {FieldType::Number, "1", "x", "", "enter a number"},
      {FieldType::Number, "1", "9", "9.5", "between 1.00 and 9.00"},
      {FieldType::Number, "1", "9", "1.125", "only up to 2 decimal place"},
      {FieldType::Currency, "$1", "9", "$9.50", "between 1.00 and 9.00"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.message));
    // One answer for each case: the wrong entry must bring up a single message, and a second one
    // would have no answer waiting.
    DialogScript::answer(c.message, IDOK);
    // The limits are already checked by kAdd, which is why cases with nothing typed get their
    // message there. The list must still be empty afterwards. Cancel ends the run, as OK would
    // look at the wrong limits again.
    playValues(report,
               DialogScript(kTemplate)
                   .check(kLimited)
                   .setText(kMinimum, c.least)
                   .setText(kMaximum, c.most)
                   .setText(kValue, c.typed)
                   .press(kAdd)
                   .step("look", looksRight("defaultValuesDialog_limited"))
                   .expect(rowsAre(kDefaults, ""))
                   .press(IDCANCEL),
               {"P", 0, c.type});
  }
}

TEST_CASE("Default values that new limits or a mask refuse are lost only if the user agrees") {
  using enum defaultValuesDialog::Id;
  TestReport report;
  const ParameterDescription parameter{
      "Code",
      0,
      FieldType::String,
      {.defaults = {{ValueBytes::OfText("12"), ""}, {ValueBytes::OfText("abc"), "letters"}}}};
  // Two answers for two presses of OK. The first declines, so the dialog stays open with all its
  // values and "34" can be added; the second agrees, and only then is "abc" dropped, because it
  // does not fit the mask of two digits.
  DialogScript::answer("lose some of the default values", IDCANCEL);
  DialogScript::answer("lose some of the default values", IDOK);
  const auto masked = playValues(report,
                                 DialogScript(kTemplate)
                                     .check(kLimited)
                                     .setText(kMask, "00")
                                     .press(IDOK)
                                     .setText(kValue, "34")
                                     .press(kAdd)
                                     .step("look", looksRight("defaultValuesDialog_mask"))
                                     .press(IDOK),
                                 parameter);
  REQUIRE(masked);
  CHECK(textsOf(*masked) == "[12][34]");
  CHECK(masked->settings.editMask == "00");
  // kLimited was checked, but no minimum or maximum was typed, so no limits are kept.
  CHECK(!masked->settings.limits.enabled);
}

TEST_CASE("A mask's empty positions are blanks in a default value") {
  using enum defaultValuesDialog::Id;
  TestReport report;
  const auto answer = playValues(
      report,
      DialogScript(kTemplate).setText(kMask, "99/99").setText(kValue, "1_/3_").press(kAdd).press(IDOK),
      {"P", 0, FieldType::String});
  REQUIRE(answer);
  // The underscores mark positions left empty. The one after the 1 becomes a blank and holds the
  // place, while the one at the end is dropped: "1_/3_" gives "1 /3".
  CHECK(textsOf(*answer) == "[1 /3]");
}

TEST_CASE("A boolean parameter offers its two values") {
  using enum defaultValuesDialog::Id;
  TestReport report;
  // Both values are on offer without any field being browsed. The order and its key are chosen
  // after the values are added, and all three choices must reach the settings.
  const auto answer = playValues(report,
                                 DialogScript(kTemplate)
                                     .expect(rowsAre(kAvailable, "[False][True]"))
                                     .press(kAddAll)
                                     .select(kDisplay, "Description")
                                     .select(kOrder, "Alphabetical descending")
                                     .select(kSortKey, "Description")
                                     .step("look", looksRight("defaultValuesDialog_boolean"))
                                     .press(IDOK),
                                 {"Urgent", 0, FieldType::Boolean});
  REQUIRE(answer);
  CHECK(answer->settings.defaults.size() == 2);
  CHECK(answer->settings.showDescriptionOnly);
  CHECK(answer->settings.sortOnDescription);
  CHECK(answer->settings.sortMethod == vrAlphanumericDescending);
}

TEST_CASE("A default value gets a description") {
  using enum descriptionDialog::Id;
  TestReport report;
  // The inner dialog starts from the selected "a" but is switched to "b" there. The description
  // must go to the value that was named last, and "a" keeps its "first".
  const auto answer =
      playValues(report,
                 DialogScript(defaultValuesDialog::kTemplate)
                     .select(defaultValuesDialog::kDefaults, 0)
                     .press(defaultValuesDialog::kDescribe)
                     .press(IDOK),
                 {"P",
                  0,
                  FieldType::String,
                  {.defaults = {{ValueBytes::OfText("a"), "first"}, {ValueBytes::OfText("b"), ""}}}},
                 DialogScript(kTemplate)
                     .expect([](CDialog& d) {
                       // The focus may arrive only after some more messages have been handled, so
                       // this waits for it instead of testing once.
                       return pumpUntil([&] { return CWnd::GetFocus() == d.GetDlgItem(kDescription); });
                     })
                     .setText(kValue, "b")
                     .setText(kDescription, "new")
                     .press(IDOK));
  REQUIRE(answer);
  CHECK(textsOf(*answer) == "[a: first][b: new]");
}

TEST_CASE("A parameter's dialog takes its default values over") {
  using enum defaultValuesDialog::Id;
  TestReport report;
  // The parameter's own dialog opens first and its script is queued first; kSetDefaults then opens
  // the dialog that takes the second script. playValues does not fit here, as it opens the inner
  // dialog directly.
  DialogScript(parameterDialog::kTemplate).press(parameterDialog::kSetDefaults).press(IDOK).queue();
  DialogScript(kTemplate).setText(kValue, "a").press(kAdd).setText(kMask, "Password").press(IDOK).queue();
  const auto answer = askForParameter(nullptr, report.definition(), ParameterDialogMode::Edit,
                                      {"P", 0, FieldType::String, {.multipleValues = true}});
  CHECK(DialogScript::failures() == "");
  REQUIRE(answer);
  CHECK(textsOf(*answer) == "[a]");
  CHECK(answer->settings.editMask == "Password");
  // The parameter came in with multiple values allowed. After the mask "Password" is taken over
  // they no longer are, so the inner dialog's answer also affects settings beyond the defaults.
  CHECK(!answer->settings.multipleValues);
}

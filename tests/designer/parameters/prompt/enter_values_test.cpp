/*
 * Plays scripts into the dialog that asks for parameter values and checks the values it leaves
 * behind. Prompt creates the fields in a test report and holds one value object for each; ask()
 * hands these to the dialog, and answers() turns them into one line of text for comparison. The
 * value objects outlive a single ask(), so a second ask() in the same case opens with what the
 * first one stored. Answers to message boxes have to be queued before ask(), which returns only
 * when the dialog is closed.
 */
#include "controls.h"
#include "database/access/remembered_parameters.h"
#include "designer/format/values/format_styles.h"
#include "designer/parameters/prompt/enter_values_dialog.h"
#include "designer/parameters/prompt/prompted_parameters.h"
#include "dialogs/parameters.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "report/fields/pick_list_order.h"
#include "report/formats/default_formats.h"
#include "support/dialog_look.h"
#include "support/region.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Numbers are held multiplied by kNumberScale, so a default value has to be scaled the same way to
// be shown as 0.125 or 5.00.
ParameterDefault offered(double value, std::string description = {}) {
  return {ValueBytes::Of(value * kNumberScale), std::move(description)};
}
// Takes the literal texts, while numbers go to the overload above, so the tables of default values
// can mix both forms without naming a type.
ParameterDefault offered(std::string_view text, std::string description = {}) {
  return {ValueBytes::OfText(text), std::move(description)};
}
// Takes the settings by value and returns them changed, so that it can be wrapped around ranges()
// or a designated initializer in a single expression.
ParameterSettings severalValues(ParameterSettings settings = {}) {
  settings.multipleValues = true;
  return settings;
}
// Leaves discreteAndRangeValues as it was given. ranges() alone allows only ranges;
// ranges({.discreteAndRangeValues = true}) allows single values beside them.
ParameterSettings ranges(ParameterSettings settings = {}) {
  settings.discreteValues = false;
  settings.rangeValues = true;
  return settings;
}

// Asks for the parameters, and tells what they hold then: "Since 2001/03/15; Names 'A', 'B'; Price [1;2)".
class Prompt {
 public:
  // Must be declared before the values: members are destroyed in reverse order, and each value is
  // built on a pointer to a field that belongs to this report.
  TestReport report;
  // Held by pointer, so that references returned by add() stay valid when the vector grows. The
  // order is that of the add() calls, and answers() follows it.
  std::vector<std::unique_ptr<DSPromptingVarValue>> values;

  // Puts the field into the report first, since the value needs its address. The returned
  // reference lets a case set a starting value or read the result directly.
  DSPromptingVarValue& add(std::string name, FieldType type, const ParameterSettings& settings = {}) {
    RDPromptingVarFieldDefinition& field = report.addParameter(std::move(name), type, settings);
    return *values.emplace_back(std::make_unique<DSPromptingVarValue>(&field));
  }

  // Returns true for OK and false for Cancel. The script is copied, so one script can be extended
  // and played twice. The dialog gets plain pointers and the values remain owned here.
  bool ask(const DialogScript& script) {
    DialogScript(script).queue();
    std::vector<DSPromptingVarValue*> asked;
    for (auto& value : values) asked.push_back(value.get());
    const bool isConfirmed = PromptForParameterValues(nullptr, asked);
    CHECK(DialogScript::failures() == "");
    return isConfirmed;
  }

  // Separates the values of one parameter by ", " and the parameters by " | ". A parameter without
  // a value keeps its place as an empty text, so three unanswered ones give " |  | ".
  std::string answers() const {
    std::string all;
    for (auto& value : values) {
      const FieldType type = value->GetField()->GetValueType();
      std::string own;
      for (size_t i = 0; i < value->GetDiscreteCount(); ++i)
        own += (i ? ", " : "") + ParameterValueText(type, ValueBytes::Copy(type, value->GetDiscreteValue(i)));
      for (size_t i = 0; i < value->GetRangeCount(); ++i) {
        own += (i ? ", " : "") + RangeListText(type, *value->GetRange(i), 1000);
        // RangeListText puts a tab between start and end. Each one is replaced as soon as its
        // range is appended, so the search from the front finds the tab of the newest range.
        own[own.find('\t')] = ';';
      }
      // Comparing addresses recognises the first element without a counter.
      all += (&value == &values.front() ? "" : " | ") + own;
    }
    return all;
  }
};

// Compares all rows in order, so an extra, missing or moved row fails. The cast to a reference
// throws if the control is not a list box, instead of yielding a null pointer.
auto lists(uint16_t list, std::vector<std::string> rows) {
  return [=](CDialog& dialog) {
    auto& box = dynamic_cast<CListBox&>(*dialog.GetDlgItem(list));
    std::vector<std::string> shown;
    for (int i = 0; i < box.GetCount(); ++i) shown.push_back(box.GetText(i));
    return shown == rows;
  };
}
auto hasText(uint16_t id, std::string text) {
  return [=](CDialog& dialog) {
    return dialog.GetDlgItem(id)->GetWindowText() == text;
  };
}
// Without a selection GetCurSel() is negative, so that is ruled out before the row's text is
// fetched.
auto isSelected(uint16_t list, std::string row) {
  return [=](CDialog& dialog) {
    auto& box = dynamic_cast<CListBox&>(*dialog.GetDlgItem(list));
    return box.GetCurSel() >= 0 && box.GetText(box.GetCurSel()) == row;
  };
}
auto isShown(uint16_t id, bool shown = true) {
  return [=](CDialog& dialog) {
    return dialog.GetDlgItem(id)->IsWindowVisible() == shown;
  };
}
auto isEnabled(uint16_t id, bool enabled = true) {
  return [=](CDialog& dialog) {
    return dialog.GetDlgItem(id)->IsWindowEnabled() == enabled;
  };
}

}  // namespace

// The parameter with optionWord 1 does not appear in the list of questions, and its value stays
// empty. It still counts in answers(), which explains the separator at the end of the expected
// texts.
TEST_CASE("Each parameter is asked for, and Cancel leaves all as they were") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  prompt.add("Name", FieldType::String, {.prompt = "Whose?"});
  prompt.add("Price", FieldType::Number,
             {.defaults = {offered(0.125, "an eighth"), offered(100), offered(10)}});
  prompt.add("Hidden", FieldType::Number, {.optionWord = 1});
  // Played twice, once with Cancel and once with OK, so that the two results can differ only
  // through the last button. "0.125" is the first default value, proposed without anything being
  // typed.
  const DialogScript typing = DialogScript(kTemplate)
                                  .expect(lists(kParameters, {"Name", "Price"}))
                                  .expect(hasText(kPrompt, "Whose?"))
                                  .setText(kDiscrete, "O'Neil")
                                  .step("look", looksRight("enterValuesDialog_string"))
                                  .select(kParameters, "Price")
                                  .expect(hasText(kDiscrete, "0.125"));
  CHECK(!prompt.ask(DialogScript(typing).press(IDCANCEL)));
  CHECK(prompt.answers() == " |  | ");
  CHECK(prompt.ask(DialogScript(typing).press(IDOK)));
  CHECK(prompt.answers() == "O'Neil | 0.125 | ");
  // The text "10" is no beginning of "100".
  CHECK(
      prompt.ask(DialogScript(kTemplate).select(kParameters, "Price").setText(kDiscrete, "10").press(IDOK)));
  // O'Neil was not typed again: it is the value stored by the ask() before.
  CHECK(prompt.answers() == "O'Neil | 10.00 | ");
}

TEST_CASE("Several values are gathered in a list, none of them twice") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  prompt.add("Countries", FieldType::String,
             severalValues({.defaults = {offered("FR", "France"), offered("DE", "Germany"), offered("IT")}}));
  // Add puts "FR" in the list and proposes the next default value, "DE". Typing "FR" again and
  // adding it leaves a single row. The rows stand in the order in which they were added, not in
  // that of the default values, hence "DE" after "Peru".
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .expect(isEnabled(kDelete, false))
                       .press(kAddDiscrete)  // and the next one is shown
                       .expect(hasText(kDiscrete, "DE"))
                       .setText(kDiscrete, "FR")
                       .press(kAddDiscrete)
                       .setText(kDiscrete, "Peru")
                       .press(kAddDiscrete)
                       .select(kDiscrete, "DE - Germany")
                       .press(kAddDiscrete)
                       .expect(lists(kList, {"FR", "Peru", "DE"}))
                       .step("look", looksRight("enterValuesDialog_several"))
                       .select(kList, "Peru")
                       .press(kDelete)
                       .press(IDOK)));
  // The list alone counts while it has rows; what stands in the field after the last Add does not
  // come along.
  CHECK(prompt.answers() == "FR, DE");
  // They are there again. An empty list takes what the field holds.
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .expect(lists(kList, {"FR", "DE"}))
                       .select(kList, "DE")
                       .press(kDelete)
                       .press(kDelete)
                       .setText(kDiscrete, "Peru")
                       .press(IDOK)));
  CHECK(prompt.answers() == "Peru");
}

// Works with keys alone, so it depends on where the focus goes. After Alt+A typing must go on in
// the field and replace the proposed text; otherwise "Peru" would be mixed with the "DE" that Add
// has just put there. For ranges three tabs lead from the start to the end, and after Alt+D typing
// begins at the start again.
TEST_CASE("Whoever types several values one after the other gets each of them as it was typed") {
  Prompt prompt;
  prompt.add("Countries", FieldType::String, severalValues({.defaults = {offered("FR"), offered("DE")}}));
  prompt.add("Years", FieldType::Number, severalValues(ranges()));
  CHECK(prompt.ask(DialogScript(enterValuesDialog::kTemplate)
                       .keys("FR{Alt+A}Peru{Alt+A}Chile{Alt+A}")
                       .select(enterValuesDialog::kParameters, "Years")
                       .keys("1{Tab}{Tab}{Tab}2{Alt+D}3{Tab}{Tab}{Tab}4{Alt+D}")
                       .press(IDOK)));
  CHECK(prompt.answers() == "FR, Peru, Chile | [1.00;2.00], [3.00;4.00]");
}

// Leaving a question takes over what was typed or chosen there, even though Add was not pressed.
// "Peru", "Rome", the range from 1 to 2 and the date all get into their answers this way.
TEST_CASE("Who enters one of several values without Add has it also after a look at the next question") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  prompt.add("Countries", FieldType::String, severalValues());
  prompt.add("Cities", FieldType::String, severalValues({.defaults = {offered("Bonn"), offered("Rome")}}));
  prompt.add("Years", FieldType::Number, severalValues(ranges()));
  prompt.add("Colours", FieldType::String, severalValues({.defaults = {offered("red"), offered("blue")}}));
  prompt.add("Holidays", FieldType::Date, severalValues());
  prompt.add("Name", FieldType::String);
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .select(kParameters, "Holidays")
                       .setText(kDiscreteDate, "2001-01-06")
                       .select(kParameters, "Countries")
                       .setText(kDiscrete, "Peru")
                       .select(kParameters, "Cities")
                       .select(kDiscrete, "Rome")
                       .select(kParameters, "Years")
                       .setText(kStart, "1")
                       .setText(kEnd, "2")
                       .select(kParameters, "Colours")
                       .select(kParameters, "Countries")
                       .expect(lists(kList, {"Peru"}))
                       .select(kParameters, "Colours")
                       .expect(lists(kList, {}))  // What is only proposed is no answer yet.
                       .select(kParameters, "Name")
                       .press(IDOK)));
  // "red" was merely proposed, so its list was still empty on coming back, but OK accepts the
  // proposal of a question that has been shown. "Name" was left blank and adds nothing after the
  // last separator.
  CHECK(prompt.answers() == "Peru | Rome | [1.00;2.00] | red | 1/6/2001 | ");
}

// Two cases in one dialog. For "Country" the field shows descriptions and typed keys do not alter
// it; choosing "Germany" stores the value "DE". For "Size" the first default value, 20, lies above
// the maximum of 10, so the first OK is refused, and the dialog stays at that question until 5 is
// chosen.
TEST_CASE("Values may be offered by their descriptions alone, and be all that can be entered") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  prompt.add("Country", FieldType::String,
             {.defaults = {offered("FR", "France"), offered("DE", "Germany"), offered("IT")},
              .disallowEditing = true,
              .showDescriptionOnly = true});
  prompt.add(
      "Size", FieldType::Number,
      {.limits = {.enabled = true, .minimum = 1, .maximum = 10}, .defaults = {offered(20), offered(5)}});
  DialogScript::answer("must be between 1.00 and 10.00", IDOK);  // also for what is offered
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .expect(hasText(kDiscrete, "France"))
                       .keys("IT")
                       .expect(hasText(kDiscrete, "France"))
                       .select(kDiscrete, "Germany")
                       .press(IDOK)
                       .select(kDiscrete, "5.00")
                       .press(IDOK)));
  CHECK(prompt.answers() == "DE | 5.00");
}

// The value "DE" is set beforehand and is second in the list. One step down gives "IT" only if the
// list starts from there; starting at "FR" it would give "DE".
TEST_CASE("The arrow keys go on from the value that is shown") {
  Prompt prompt;
  prompt
      .add("Country", FieldType::String,
           {.defaults = {offered("FR", "France"), offered("DE", "Germany"), offered("IT", "Italy")}})
      .SetSingleValue("DE");
  CHECK(prompt.ask(DialogScript(enterValuesDialog::kTemplate)
                       .expect(hasText(enterValuesDialog::kDiscrete, "DE"))
                       .keys("{Down}")
                       .press(IDOK)));
  CHECK(prompt.answers() == "IT");
}

// Each ask() opens with the range left by the one before, so the steps build on each other:
// [12.50;200.00), then without a start, then without an end, then without either. The last call
// changes nothing and shows that a range open at both ends is recognised when the dialog opens
// again.
TEST_CASE("A range has a start and an end, one of them, or none") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  prompt.add("Price", FieldType::Currency, ranges());
  // Meant for the first OK, where the start of 12.5 lies above the end of 2.
  DialogScript::answer("minimum cannot be larger", IDOK);
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .setText(kStart, "12.5")
                       .setText(kEnd, "2")
                       .press(IDOK)
                       .setText(kEnd, "200")
                       .check(kIncludesEnd, false)
                       .step("look", looksRight("enterValuesDialog_range"))
                       .press(IDOK)));
  CHECK(prompt.answers() == "[12.50;200.00)");
  // An open start disables both the field and the box that includes it. The end is not touched and
  // remains excluded, as chosen before.
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .expect(hasText(kStart, "12.50"))
                       .check(kNoLower)
                       .expect(isEnabled(kStart, false))
                       .expect(isEnabled(kIncludesStart, false))
                       .step("look", looksRight("enterValuesDialog_open_range"))
                       .press(IDOK)));
  CHECK(prompt.answers() == "(;200.00)");
  // With the start back and the end open, the start is included again: "[3.00;)".
  CHECK(prompt.ask(
      DialogScript(kTemplate).check(kNoLower, false).check(kNoUpper).setText(kStart, "3").press(IDOK)));
  CHECK(prompt.answers() == "[3.00;)");
  CHECK(prompt.ask(DialogScript(kTemplate).expect(hasText(kStart, "3.00")).check(kNoLower).press(IDOK)));
  CHECK(prompt.answers() == "(;)");
  CHECK(prompt.ask(DialogScript(kTemplate).expect(isEnabled(kStart, false)).press(IDOK)));
  CHECK(prompt.answers() == "(;)");
}

// Goes through the kinds of date and time questions in one dialog, because they share controls
// that must be shown, hidden and filled anew at each change of question. The three selections
// before OK go back over earlier questions to show that their answers survive this.
TEST_CASE("Dates are picked, or chosen from the default values") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  const ValueBytes march = ValueBytes::Of(QMDateToDayNumber(2001, 3, 15));
  prompt.add("Since", FieldType::Date);
  // A date with default values has two ways of entry, and kFromDefaults switches between the
  // picker and the list. The picked 3/16/2001 is carried over into the list field, and the chosen
  // 3/15/2001 is still the answer after switching back.
  prompt.add("Until", FieldType::Date, {.defaults = {{march, "Ides"}}});
  // Single days and ranges are both allowed here. A single day is stored as a range that starts
  // and ends on it, hence [1/1/2001;1/1/2001] in the expected text.
  prompt.add("Holidays", FieldType::Date, severalValues(ranges({.discreteAndRangeValues = true})));
  prompt.add("Moment", FieldType::DateTime);
  // A time is entered through kDiscreteDate, not kDiscreteTime, which serves the time of day of a
  // DateTime. The entered 23:59:59 lies one second above the minimum.
  prompt.add("Hour", FieldType::Time,
             {.limits = {.enabled = true, .minimumTime = QMTimeToSeconds(23, 59, 58)}});
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .expect(isShown(kDiscrete, false))
                       .expect(isShown(kFromDefaults, false))
                       .setText(kDiscreteDate, "2000-02-29")
                       .step("look", looksRight("enterValuesDialog_date"))
                       .select(kParameters, "Until")
                       .expect(isShown(kDiscrete))
                       .check(kFromDefaults, false)
                       .expect(isShown(kDiscrete, false))
                       .setText(kDiscreteDate, "2001-03-16")
                       .check(kFromDefaults)
                       .expect(hasText(kDiscrete, "3/16/2001"))
                       .select(kDiscrete, "3/15/2001 - Ides")
                       .check(kFromDefaults, false)
                       .step("look", looksRight("enterValuesDialog_defaults"))
                       .select(kParameters, "Holidays")
                       .setText(kDiscreteDate, "2001-01-01")
                       .press(kAddDiscrete)
                       .setText(kStartDate, "2001-07-01")
                       .setText(kEndDate, "2001-08-31")
                       .press(kAddRange)
                       .step("look", looksRight("enterValuesDialog_both"))
                       .select(kParameters, "Moment")
                       .setText(kDiscreteDate, "2002-03-04")
                       .setText(kDiscreteTime, "11:12:13")
                       .step("look", looksRight("enterValuesDialog_moment"))
                       .select(kParameters, "Hour")
                       .setText(kDiscreteDate, "23:59:59")
                       .step("look", looksRight("enterValuesDialog_time"))
                       .select(kParameters, "Since")
                       .select(kParameters, "Hour")
                       .select(kParameters, "Moment")
                       .press(IDOK)));
  CHECK(prompt.answers() ==
        "2/29/2000 | 3/15/2001 | [1/1/2001;1/1/2001], [7/1/2001;8/31/2001] | 3/4/2002 11:12:13AM | "
        "11:59:59PM");
}

// Stores each date style in turn as the default for new date fields and enters the same date. The
// region is fixed for the whole case, so the results do not depend on the machine's settings.
TEST_CASE("Dates are asked for whatever style new date fields have") {
  const UserRegion region("en_US");
  for (const ValueStyle& style : VDateTimeStyleTable(FieldType::Date)) {
    CAPTURE(style.text);
    // Drops the defaults of the round before, so that each style is applied to fresh ones.
    RDDefaultFieldFormats::ReleaseInstance();
    RDFieldFormat format = *RDDefaultFieldFormats::GetInstance().GetFormatForValueType(FieldType::Date);
    StyledParts{FieldType::Date}.Copy(style.format, format);
    RDDefaultFieldFormats::GetInstance().StoreDefault(format, FieldType::Date);
    Prompt prompt;
    const auto& since = prompt.add("Since", FieldType::Date);
    CHECK(prompt.ask(DialogScript(enterValuesDialog::kTemplate)
                         .setText(enterValuesDialog::kDiscreteDate, "2001-03-15")
                         .press(IDOK)));
    // Compares the day number rather than a text, since a text could vary with the style under
    // test. The count comes first because there may be no value to read, and the outer parentheses
    // let the macro take the whole condition as one expression.
    CHECK((since.GetDiscreteCount() &&
           valueAs<int32_t>(since.GetDiscreteValue(0)) == QMDateToDayNumber(2001, 3, 15)));
  }
  // The default formats are shared by the process, so the last style must not stay behind for
  // other cases.
  RDDefaultFieldFormats::ReleaseInstance();
}

// "To" has not been shown when OK is pressed. The dialog does not store a date for it unseen, but
// stays open and selects that question; the next OK then finishes.
TEST_CASE("A date that nobody has looked at is shown before it counts") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  for (const char* name : {"From", "To", "Paid"}) prompt.add(name, FieldType::Date);
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .setText(kDiscreteDate, "2001-01-01")
                       .select(kParameters, "Paid")
                       .setText(kDiscreteDate, "2001-03-15")
                       .press(IDOK)
                       .expect(isSelected(kParameters, "To"))
                       .setText(kDiscreteDate, "2001-01-31")
                       .press(IDOK)));
  CHECK(prompt.answers() == "1/1/2001 | 1/31/2001 | 3/15/2001");
}

// Only one message is queued although OK is pressed four times. The first press just leads to the
// unread "From". The second finds it still empty and brings the message. The third leads on to
// "Places", which has not been read either, and the fourth closes the dialog.
TEST_CASE("A question without an answer is read before anything is said about it") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  for (const char* name : {"From", "To"}) prompt.add(name, FieldType::Number);
  prompt.add("Places", FieldType::Number, ranges());
  DialogScript::answer("Please enter a number.", IDOK);
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .select(kParameters, "To")
                       .setText(kDiscrete, "20")
                       .press(IDOK)
                       .expect(isSelected(kParameters, "From"))
                       .press(IDOK)
                       .setText(kDiscrete, "10")
                       .press(IDOK)
                       .expect(isSelected(kParameters, "Places"))
                       .setText(kStart, "1")
                       .setText(kEnd, "3")
                       .press(IDOK)));
  CHECK(prompt.answers() == "10.00 | 20.00 | [1.00;3.00]");
}

// The two right arrows leave the year of the start selected when OK is refused. Typing "2/15/2001"
// works only if entry begins again at the month; if the year were still selected, the first digits
// would go there.
TEST_CASE("After a range that ends before it begins its whole start is typed anew") {
  Prompt prompt;
  prompt.add("Days", FieldType::Date, ranges());
  DialogScript::answer("minimum cannot be larger", IDOK);
  CHECK(prompt.ask(DialogScript(enterValuesDialog::kTemplate)
                       .setText(enterValuesDialog::kEndDate, "2001-03-01")
                       .setText(enterValuesDialog::kStartDate, "2001-03-15")
                       .keys("{Right}{Right}")  // its year
                       .press(IDOK)
                       .keys("2/15/2001")
                       .press(IDOK)));
  CHECK(prompt.answers() == "[2/15/2001;3/1/2001]");
}

// Parameters with the same group number make up one question, wherever they stand among the
// others. In an exclusive group choosing one member makes it true and the others false, while a
// group that is not exclusive gathers its true members in a list.
TEST_CASE("Booleans of a group are asked for together") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  // The return type is spelled out because a lambda with a deduced type would return a copy
  // instead of the reference.
  const auto grouped = [&](std::string name, std::string text, uint16_t group, bool exclusive,
                           bool isTrue = false) -> DSPromptingVarValue& {
    return prompt.add(name, FieldType::Boolean,
                      {.prompt = text,
                       .defaults = {{ValueBytes::Of(uint16_t(isTrue)), ""}},
                       .placeInGroup = true,
                       .groupNumber = group,
                       .exclusiveGroup = exclusive});
  };
  grouped("Road", "By road", 1, true);
  grouped("Paid", "State", 2, false, true);
  grouped("Rail", "By rail", 1, true);
  grouped("Sent", "State", 2, false);
  grouped("Lost", "", 2, false);
  grouped("Sea", "By sea", 3, true);
  grouped("Air", "By air", 3, true);
  // "State" belongs to two members, so the name is added to tell them apart, and "Lost", which has
  // no prompt, shows its name alone. "Paid" is listed from the start because its default value is
  // true.
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .expect(lists(kParameters, {"Group #1", "Group #2", "Group #3"}))
                       .select(kDiscrete, "By rail")
                       .select(kParameters, "Group #2")
                       .expect(lists(kList, {"State (Paid)"}))
                       .select(kDiscrete, "(Lost)")
                       .press(kAddDiscrete)
                       .step("look", looksRight("enterValuesDialog_group"))
                       .select(kList, "State (Paid)")
                       .press(kDelete)
                       .press(IDOK)));
  // In the order of the add() calls, not by group. Group #3 was never opened, and its first
  // member, "Sea", becomes the true one.
  CHECK(prompt.answers() == "False | False | True | False | True | True | False");
}

// The number and the group are entered through the same field. The limits of 1 to 10 belong to
// "Count" and must be gone when the group is shown. No group number is given, so the group is
// called "Group #0".
TEST_CASE("What a parameter allows does not count for the group shown after it") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  prompt.add("Count", FieldType::Number, {.limits = {.enabled = true, .minimum = 1, .maximum = 10}});
  for (const char* name : {"Road", "Rail"})
    prompt.add(name, FieldType::Boolean, {.prompt = name, .placeInGroup = true, .exclusiveGroup = true});
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .setText(kDiscrete, "3")
                       .select(kParameters, "Group #0")
                       .select(kDiscrete, "Rail")
                       .step("look", looksRight("enterValuesDialog_exclusive"))
                       .press(IDOK)));
  CHECK(prompt.answers() == "3.00 | False | True");
}

TEST_CASE("A mask counts for texts, and brings back no limits that are off") {
  Prompt prompt;
  // The bounds are filled in but not enabled. The code of eight characters and the number 1234.5
  // both go beyond 5 and must still be accepted. The number also ignores its mask "00".
  const ParameterLimits off{.minimum = 3, .maximum = 5};
  prompt.add("Code", FieldType::String, {.limits = off, .editMask = "00000000"});
  prompt.add("Count", FieldType::Number, {.limits = off, .editMask = "00"});
  CHECK(prompt.ask(DialogScript(enterValuesDialog::kTemplate)
                       .keys("12345678")
                       .select(enterValuesDialog::kParameters, "Count")
                       .setText(enterValuesDialog::kDiscrete, "1234.5")
                       .press(IDOK)));
  CHECK(prompt.answers() == "12345678 | 1,234.50");
}

// "Small" does not fit the mask "00/00", which is meant for the value behind it. The description
// must appear uncut, and OK stores "12/34".
TEST_CASE("A description shows whole, whatever the mask") {
  Prompt prompt;
  prompt.add("Size", FieldType::String,
             {.editMask = "00/00", .defaults = {offered("12/34", "Small")}, .showDescriptionOnly = true});
  CHECK(prompt.ask(DialogScript(enterValuesDialog::kTemplate)
                       .expect(hasText(enterValuesDialog::kDiscrete, "Small"))
                       .press(IDOK)));
  CHECK(prompt.answers() == "12/34");
}

// Checks the limits at Add and not just at OK. The first default value, 20, is proposed in spite
// of the maximum of 10, but adding it brings the message and leaves the list empty.
TEST_CASE("A list takes nothing beyond the limits, also where it is offered") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  prompt.add("Sizes", FieldType::Number,
             severalValues({.limits = {.enabled = true, .minimum = 1, .maximum = 10},
                            .defaults = {offered(20), offered(5)}}));
  DialogScript::answer("must be between 1.00 and 10.00", IDOK);
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .press(kAddDiscrete)
                       .expect(lists(kList, {}))
                       .select(kDiscrete, "5.00")
                       .press(kAddDiscrete)
                       .press(IDOK)));
  CHECK(prompt.answers() == "5.00");
}

// The entered day is the same as that of the minimum, so the time decides: 08:00 is before noon
// and is refused, 12:30 is after it and gets into the list.
TEST_CASE("A list takes no moment before the first that is allowed") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  const int32_t day = QMDateToDayNumber(2001, 3, 15), noon = 12 * 60 * 60;
  ParameterLimits limits{.enabled = true};
  limits.minimumDateTime = {day, noon};
  prompt.add("Moments", FieldType::DateTime, severalValues({.limits = limits}));
  DialogScript::answer("must be between", IDOK);
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .setText(kDiscreteDate, "2001-03-15")
                       .setText(kDiscreteTime, "08:00:00")
                       .press(kAddDiscrete)
                       .expect(lists(kList, {}))
                       .setText(kDiscreteTime, "12:30:00")
                       .press(kAddDiscrete)
                       .press(IDOK)));
  CHECK(prompt.answers() == "3/15/2001 12:30:00PM");
}

TEST_CASE("An open range is known again, whatever value is left at its open end") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  const double bound = 200 * kNumberScale;
  DSPromptingVarValue& price = prompt.add("Price", FieldType::Number, severalValues(ranges()));
  // Passes the same number for both ends, although the flags say that there is no lower bound. The
  // 200 at the open end is a leftover that must neither be shown nor count when ranges are
  // compared: adding the shown range again leaves one row. That row still has the tab which
  // answers() replaces by a semicolon.
  must(price.AddRange(&bound, &bound, vrRangeNoLowerBound | vrRangeIncludeUpperBound));
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .expect(lists(kList, {"(\t200.00]"}))
                       .press(kAddRange)
                       .expect(lists(kList, {"(\t200.00]"}))
                       .press(IDOK)));
  CHECK(prompt.answers() == "(;200.00]");
}

// Add replaces the row instead of appending a second one, so "1" is gone once "2" is added. The
// parameter allows ranges as well, and its single value is stored as a range from 2 to 2.
TEST_CASE("What takes a value or a range, but not several, keeps the last one") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  prompt.add("Price", FieldType::Number, ranges({.discreteAndRangeValues = true}));
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .setText(kDiscrete, "1")
                       .press(kAddDiscrete)
                       .setText(kDiscrete, "2")
                       .press(kAddDiscrete)
                       .expect(lists(kList, {"2.00"}))
                       .press(IDOK)));
  CHECK(prompt.answers() == "[2.00;2.00]");
}

// "perhaps" is refused and the dialog stays open. "TRUE" is accepted in capitals and comes back as
// "True", so what is stored is the truth value and not the typed text.
TEST_CASE("A single boolean takes what passes for one") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  prompt.add("Paid", FieldType::Boolean);
  DialogScript::answer("Please enter a boolean value", IDOK);
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .setText(kDiscrete, "perhaps")
                       .step("look", looksRight("enterValuesDialog_boolean"))
                       .press(IDOK)
                       .setText(kDiscrete, "TRUE")
                       .press(IDOK)));
  CHECK(prompt.answers() == "True");
  CHECK(prompt.ask(DialogScript(kTemplate).select(kDiscrete, "False").press(IDOK)));
  CHECK(prompt.answers() == "False");
}

// An untouched mask, "__-__", may be left for another question, but a begun one may not: after "a"
// the change to "Count" is refused and "a_-__" stays in place. The keys "b12" then go on where
// typing stopped and step over the hyphen. For "Count" 11 is refused and 10, the maximum itself,
// accepted. That OK leads on to "Rest", which has not been read yet.
TEST_CASE("What is entered must be a value of the parameter, and the dialog stays until it is") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  prompt.add("Code", FieldType::String, {.editMask = "LL-00"});
  prompt.add("Count", FieldType::Number, {.limits = {.enabled = true, .minimum = 1, .maximum = 10}});
  prompt.add("Rest", FieldType::Number);
  DialogScript::answer("should be a letter", IDOK);
  DialogScript::answer("must be between 1.00 and 10.00", IDOK);
  CHECK(prompt.ask(DialogScript(kTemplate)
                       .expect(hasText(kDiscrete, "__-__"))
                       .select(kParameters, "Count")  // Another question can be read first,
                       .expect(hasText(kDiscrete, ""))
                       .select(kParameters, "Code")
                       .keys("a")
                       .select(kParameters, "Count")  // but what was begun must be finished.
                       .expect(hasText(kDiscrete, "a_-__"))
                       .keys("b12")
                       .step("look", looksRight("enterValuesDialog_mask"))
                       .select(kParameters, "Count")
                       .setText(kDiscrete, "11")
                       .press(IDOK)
                       .setText(kDiscrete, "10")
                       .press(IDOK)
                       .expect(hasText(kDiscrete, ""))
                       .setText(kDiscrete, "3")
                       .press(IDOK)));
  CHECK(prompt.answers() == "ab-12 | 10.00 | 3.00");
}

TEST_CASE("A password is never listed, and stays as it is unless another is typed") {
  Prompt prompt;
  prompt.add("Secret", FieldType::String, {.editMask = "Password"}).SetSingleValue("sesame");
  // The field is a combo box, so a stored password could turn up in its drop-down list. This looks
  // for an empty list, not at the text.
  const auto listsNothing = [](CDialog& dialog) {
    return dynamic_cast<CComboBox&>(*dialog.GetDlgItem(enterValuesDialog::kDiscrete)).GetCount() == 0;
  };
  CHECK(prompt.ask(DialogScript(enterValuesDialog::kTemplate)
                       .expect(listsNothing)
                       .step("look", looksRight("enterValuesDialog_password"))
                       .press(IDOK)));
  CHECK(prompt.answers() == "sesame");
}

// Since the field lists no passwords, the typed text is compared with the default values. "rice"
// is the second of them, so a match with any one is enough, and "wheat" brings the message and
// leaves the dialog open.
TEST_CASE("Where only default values may be entered, one of several passwords is typed") {
  Prompt prompt;
  prompt.add(
      "Secret", FieldType::String,
      {.editMask = "Password", .defaults = {offered("sesame"), offered("rice")}, .disallowEditing = true});
  DialogScript::answer("Incorrect password.", IDOK);
  CHECK(prompt.ask(DialogScript(enterValuesDialog::kTemplate)
                       .setText(enterValuesDialog::kDiscrete, "wheat")
                       .press(IDOK)
                       .setText(enterValuesDialog::kDiscrete, "rice")
                       .press(IDOK)));
  CHECK(prompt.answers() == "rice");
}

TEST_CASE("The parameter of a stored procedure may be null") {
  using enum enterValuesDialog::Id;
  // It is asked for before there is a field in the report.
  DBStoredProcParam limit("Limit", FieldType::Number,
                          severalValues({.parameterType = vrStoreProcedureParameter}));
  // The null pointer makes the value null, so the dialog opens with kIsNull ticked and the entry
  // controls disabled.
  limit.value.SetSingleValue(nullptr);
  // Does what Prompt::ask() does, for a value that belongs to the stored procedure's parameter and
  // not to a Prompt. The CHECK expects OK each time.
  const auto ask = [&](const DialogScript& script) {
    DialogScript(script).queue();
    CHECK(PromptForParameterValues(nullptr, std::vector{&limit.value}));
    CHECK(DialogScript::failures() == "");
  };
  ask(DialogScript(kTemplate)
          .expect(isEnabled(kDiscrete, false))
          .expect(isEnabled(kList, false))
          .step("look", looksRight("enterValuesDialog_null"))
          .check(kIsNull, false)
          .setText(kDiscrete, "5")
          .press(kAddDiscrete)
          .press(IDOK));
  CHECK(valueAs<double>(limit.value.GetDiscreteValue(0)) == 5 * kNumberScale);
  // Null outweighs the list: "5.00" is still a row when the box is ticked, and the value is null
  // afterwards.
  ask(DialogScript(kTemplate).expect(lists(kList, {"5.00"})).check(kIsNull).press(IDOK));
  CHECK(limit.value.IsNullValue());
}

// Opens no dialog, but checks the list of questions that one would be built from. Main report and
// subreport have parameters of the same names and groups of the same number. They must stay
// separate, with the subreport's name added to its own.
TEST_CASE("What is listed tells its subreport") {
  TestReport report;
  RDReportDefinition& lines = addSubreport(report.document());
  lines.GetDocument()->SetReportName("Lines");
  std::vector<std::unique_ptr<DSPromptingVarValue>> values;
  std::vector<DSPromptingVarValue*> asked;
  const ParameterSettings grouped{.placeInGroup = true, .groupNumber = 3};
  for (RDReportDefinition* of : {&report.definition(), &lines}) {
    // Goes through the field manager of the report in hand, because TestReport::addParameter has
    // no argument for a subreport. The unique_ptr keeps the value alive and the plain pointer goes
    // into the list of what is asked.
    const auto add = [&](const char* name, FieldType type, const ParameterSettings& settings) {
      RDPromptingVarFieldDefinition* field = nullptr;
      must(of->GetFieldManager().AddParameterField(name, type, settings, field));
      asked.push_back(values.emplace_back(std::make_unique<DSPromptingVarValue>(field)).get());
    };
    add("Since", FieldType::Date, {});
    add("Paid", FieldType::Boolean, grouped);
    add("Sent", FieldType::Boolean, grouped);
  }
  std::string listed;
  for (const PromptedParameter& one : ListPromptedParameters(asked))
    listed += one.name + ": " + std::to_string(one.members.size()) + "; ";
  CHECK(listed == "Since: 1; Group #3: 2; Since (Lines): 1; Group #3 (Lines): 2; ");
}

// Neither value can be rebuilt from what an edit field shows: a third has no finite decimal form,
// and the text has a line break and more than 300 characters. Both have to come back unchanged as
// long as nobody edits them, so the exact comparison of doubles is intended.
TEST_CASE("Exact values survive the dialog") {
  Prompt prompt;
  const double third = 100.0 / 3;
  prompt.add("Rate", FieldType::Number).SetSingleValue(&third);
  const std::string lines = "two\r\nlines, " + std::string(300, 'x');
  prompt.add("Text", FieldType::String).SetSingleValue(lines.c_str());
  CHECK(prompt.ask(
      DialogScript(enterValuesDialog::kTemplate).select(enterValuesDialog::kParameters, "Text").press(IDOK)));
  CHECK(valueAs<double>(prompt.values[0]->GetDiscreteValue(0)) == third);
  CHECK(valueText(prompt.values[1]->GetDiscreteValue(0)) == lines);
}

TEST_CASE("A long question is shown whole, also when it is not the first") {
  using enum enterValuesDialog::Id;
  Prompt prompt;
  // The text has 15 characters, so the loop stops at exactly 240 after sixteen repetitions.
  std::string question;
  while (question.size() < 240) question += "Which of them? ";
  prompt.add("Name", FieldType::String);
  prompt.add("Hours", FieldType::Time,
             severalValues(ranges({.prompt = question, .discreteAndRangeValues = true})));
  // The long question is the second, so the layout has to make room for it after the dialog has
  // opened with a short one. A value and a range open at the end are added first to fill the list.
  // Only the look matters, so the script ends with Cancel.
  CHECK(!prompt.ask(DialogScript(kTemplate)
                        .select(kParameters, "Hours")
                        .press(kAddDiscrete)
                        .check(kNoUpper)
                        .press(kAddRange)
                        .step("look", looksRight("enterValuesDialog_question"))
                        .press(IDCANCEL)));
}

/*
 * Plays scripted input into the parameter dialog and the description dialog and checks what comes
 * back: a command, a changed ParameterDescription, or the index of a default value. A script and
 * the answers to expected message boxes are queued before the call that opens the dialog, because
 * that call runs until the dialog closes. Afterwards DialogScript::failures() must be empty, which
 * is how a failed expectation inside the dialog reaches the test. The first two cases also submit
 * the command to the document and look at the field it leaves there; the others stop at the
 * returned answer.
 */
#include "designer/parameters/description_dialog.h"
#include "designer/parameters/parameter_dialog.h"
#include "dialogs/parameters.h"
#include "platform/window/script.h"
#include "report/commands/fields/parameter_commands.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Captures by value, because the predicate runs only when the queued script is played, after these
// arguments are gone.
auto isEnabled(uint16_t id, bool enabled = true) {
  return [=](CDialog& dialog) {
    return dialog.GetDlgItem(id)->IsWindowEnabled() == enabled;
  };
}

// The name is the same throughout, so that cases differ only in type and settings.
ParameterDescription described(FieldType type, ParameterSettings settings = {}) {
  return {"Since", 0, type, std::move(settings)};
}

// Queues a copy, so the caller's script stays as it was. Failures are checked here, which leaves
// callers only the answer to look at. It is empty when the dialog gives none, so a caller may
// dereference it only where its script ends in an accepted OK.
std::optional<ParameterDescription> play(TestReport& report, const DialogScript& script,
                                         ParameterDescription parameter,
                                         ParameterDialogMode mode = ParameterDialogMode::Edit) {
  DialogScript(script).queue();
  auto answer = askForParameter(nullptr, report.definition(), mode, std::move(parameter));
  CHECK(DialogScript::failures() == "");
  return answer;
}

}  // namespace

// Three messages answer three presses of OK. "until" collides with "Until", so case does not make
// names different, and "Countries}" is refused for its brace. The third message does not keep the
// dialog open: "&&Countries " comes out as "Countries", without the ampersands and the trailing
// blank. Blanks alone leave OK disabled, just like an empty name.
TEST_CASE("A new parameter is described, and made by its command") {
  using enum parameterDialog::Id;
  TestReport report;
  report.addParameter("Until", FieldType::Date);
  DialogScript::answer("named 'until' already exists", IDOK);
  DialogScript::answer("Invalid Name", IDOK);
  DialogScript::answer("begin with '&' are reserved", IDOK);
  DialogScript(kTemplate)
      .expect(isEnabled(IDOK, false))
      .setText(kName, "  ")
      .expect(isEnabled(IDOK, false))
      .setText(kName, "until")
      .press(IDOK)
      .setText(kName, "Countries}")
      .press(IDOK)
      .setText(kName, "&&Countries ")
      .setText(kPrompt, "Which ones?")
      .expect(isEnabled(kDiscreteAndRange, false))
      .check(kMultiple)
      .press(kDiscreteAndRange)
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  std::string name;
  std::unique_ptr<QMCommand> command;
  // The return value 0 says nothing about OK or Cancel, as the next case shows. What counts is
  // whether a command was filled in, hence the REQUIRE before it is moved away.
  REQUIRE(RunNewParameterField(nullptr, report.document(), name, command) == 0);
  CHECK(DialogScript::failures() == "");
  CHECK(name == "Countries");
  REQUIRE(command);
  must(report.document().SubmitCommand(std::move(command)));
  const auto* made = report.fields().FindParameterFieldByName("Countries");
  REQUIRE(made);
  CHECK(made->GetValueType() == FieldType::String);
  CHECK(made->settings().prompt == "Which ones?");
  CHECK(made->AllowsMultipleValues());
  CHECK(made->GetDiscreteOrRangeKind() == vrDiscreteAndRangeValue);
}

// Both runs return 0, so a cancelled dialog is recognised only by the command that stays null.
// That is why the same pointer can serve for the second run.
TEST_CASE("An edited parameter gets its command, and a cancelled dialog none") {
  using enum parameterDialog::Id;
  TestReport report;
  auto& parameter = report.addParameter("Since", FieldType::Date, {.prompt = "From when?"});
  std::unique_ptr<QMCommand> command;
  DialogScript(kTemplate).setText(kPrompt, "x").press(IDCANCEL).queue();
  CHECK(RunEditParameterField(nullptr, report.document(), parameter, command) == 0);
  CHECK(!command);
  // The name cannot be changed while editing, only when the parameter is made.
  DialogScript(kTemplate).expect(isEnabled(kName, false)).setText(kPrompt, "Since when?").press(IDOK).queue();
  CHECK(RunEditParameterField(nullptr, report.document(), parameter, command) == 0);
  CHECK(DialogScript::failures() == "");
  REQUIRE(command);
  // The dialog works on its own description. The field keeps the old prompt until the command is
  // submitted.
  CHECK(parameter.settings().prompt == "From when?");
  must(report.document().SubmitCommand(std::move(command)));
  CHECK(parameter.settings().prompt == "Since when?");
}

// Choosing the type the parameter already has must change nothing, while a real change resets the
// settings as a whole. The comparison with ParameterSettings() therefore also covers
// showDescriptionOnly and sortMethod, which the title does not name.
TEST_CASE("Another type drops default values, limits and mask") {
  using enum parameterDialog::Id;
  TestReport report;
  ParameterSettings settings{
      .limits = {.enabled = true, .maximum = 3},
      .editMask = "000",
      .defaults = {{ValueBytes::OfText("123"), "first"}, {ValueBytes::OfText("4"), ""}},
      .showDescriptionOnly = true,
      .sortMethod = vrNumericAscending};
  const auto same = play(report, DialogScript(kTemplate).select(kType, "String").press(IDOK),
                         described(FieldType::String, settings));
  CHECK(same->settings == settings);
  const auto changed = play(report, DialogScript(kTemplate).select(kType, "Number").press(IDOK),
                            described(FieldType::String, settings));
  CHECK(changed->type == FieldType::Number);
  CHECK(changed->settings == ParameterSettings());

  // The database says what type its parameters have.
  settings.parameterType = vrStoreProcedureParameter;
  // Only the state of the type list matters here, so the script cancels and the answer is dropped.
  play(report, DialogScript(kTemplate).expect(isEnabled(kType, false)).press(IDCANCEL),
       described(FieldType::String, settings));
}

// Starts from settings that allow several values, discrete and range alike, and checks how they
// are brought into line when something else rules them out: an unticked box, a password mask, or a
// stored procedure.
TEST_CASE("What can be chosen goes together") {
  using enum parameterDialog::Id;
  TestReport report;
  const ParameterSettings several{.defaults = {{ValueBytes::OfText("a"), ""}, {ValueBytes::OfText("b"), ""}},
                                  .disallowEditing = true,
                                  .multipleValues = true,
                                  .discreteValues = false,
                                  .rangeValues = true,
                                  .discreteAndRangeValues = true};
  // Unticking several values takes "discrete and range" along and falls back to discrete values.
  // The ban on editing stays; the two default values are still there to choose from.
  const auto single =
      play(report,
           DialogScript(kTemplate).step("look", looksRight("parameter")).check(kMultiple, false).press(IDOK),
           described(FieldType::String, several));
  CHECK(single->settings.discreteValues);
  CHECK(!single->settings.discreteAndRangeValues);
  CHECK(single->settings.disallowEditing);

  // With the mask "Password" and no default values, the boxes for several values, ranges and
  // editing are disabled. The script touches none of them, so it is the dialog itself that turns
  // the contradicting settings it was given into a single, discrete, editable value.
  ParameterSettings password = several;
  password.editMask = "Password";
  password.defaults.clear();
  const auto secret = play(report,
                           DialogScript(kTemplate)
                               .expect(isEnabled(kMultiple, false))
                               .expect(isEnabled(kRange, false))
                               .expect(isEnabled(kMayEdit, false))
                               .step("look", looksRight("parameter_password"))
                               .press(IDOK),
                           described(FieldType::String, password));
  CHECK(!secret->settings.multipleValues);
  CHECK(secret->settings.discreteValues);
  CHECK(!secret->settings.disallowEditing);

  // The default values stay this time. Several values and ranges are still disabled, and OK clears
  // them from the settings that came in.
  ParameterSettings ofProcedure = several;
  ofProcedure.parameterType = vrStoreProcedureParameter;
  const auto one = play(report,
                        DialogScript(kTemplate)
                            .expect(isEnabled(kMultiple, false))
                            .expect(isEnabled(kRange, false))
                            .press(IDOK),
                        described(FieldType::String, ofProcedure));
  CHECK(!one->settings.multipleValues);
  CHECK(one->settings.discreteValues);
}

TEST_CASE("A boolean's group number lies between 0 and 255") {
  using enum parameterDialog::Id;
  TestReport report;
  // The number field is disabled until the parameter is placed in a group, so the box must be
  // ticked before the text is set.
  const auto grouped = [&](const char* number) {
    return play(report,
                DialogScript(kTemplate)
                    .expect(isEnabled(kGroupNumber, false))
                    .check(kPlaceInGroup)
                    .check(kExclusive, false)
                    .setText(kGroupNumber, number)
                    .step("look", looksRight("parameter_boolean"))
                    .press(IDOK),
                described(FieldType::Boolean));
  };
  // Both ends of the permitted range, one of them with blanks around it. atoi skips the leading
  // blank and stops at the trailing one, so it yields 255 for the comparison.
  for (const char* number : {"0", " 255 "}) {
    const auto answer = grouped(number);
    CHECK(answer->settings.placeInGroup);
    CHECK(!answer->settings.exclusiveGroup);
    CHECK(answer->settings.groupNumber == atoi(number));
  }
  // "00" is refused although its value is 0, so the way the number is written counts too. A
  // refused OK leaves the dialog open, which is why each script needs a Cancel to end it.
  for (const char* refused : {"00", "256", "-1", "1.5", "x", ""}) {
    CAPTURE(refused);
    DialogScript::answer("must be between 0 and 255", IDOK);
    play(report,
         DialogScript(kTemplate)
             .check(kPlaceInGroup)
             .setText(kGroupNumber, refused)
             .press(IDOK)
             .press(IDCANCEL),
         described(FieldType::Boolean));
  }
}

TEST_CASE("A description goes to the default value that is named") {
  using enum descriptionDialog::Id;
  const std::vector<std::string> values{"1.00", "2.50"};
  // Each row starts from the description "old" at index 0. Untouched, the index stays 0. " 2.5"
  // finds "2.50" at index 1, so values are matched as numbers and not as texts. "3" and "x" match
  // nothing, and answering the question with OK closes the dialog without a result.
  const struct {
    const char* value;  // null: it is not touched
    const char* question;
    int answer;
    int described;  // -1: none
  } cases[] = {
      {nullptr, nullptr, 0, 0},
      {" 2.5", nullptr, 0, 1},
      {"3", "does not match", IDOK, -1},
      {"x", "does not match", IDOK, -1},
  };
  for (auto& c : cases) {
    DialogScript script(kTemplate);
    if (c.value) script.setText(kValue, c.value);
    if (c.question) DialogScript::answer(c.question, c.answer);
    script.setText(kDescription, "new").step("look", looksRight()).press(IDOK).queue();
    const auto answer = defineDescription(nullptr, FieldType::Number, values, {0, "old"});
    CHECK(DialogScript::failures() == "");
    // An empty answer is mapped to -1, so that one comparison covers both outcomes.
    CHECK((answer ? int(answer->value) : -1) == c.described);
    if (answer) CHECK(answer->description == "new");
  }
  // Who wants to keep the description goes on.
  DialogScript::answer("does not match", IDCANCEL);
  // Cancel at the question keeps the dialog open for another value. "1" then matches "1.00", which
  // moves the description from index 1, where it started, to index 0.
  DialogScript(kTemplate).setText(kValue, "3").press(IDOK).setText(kValue, "1").press(IDOK).queue();
  CHECK(defineDescription(nullptr, FieldType::Number, values, {1, "old"})->value == 0);
  CHECK(DialogScript::failures() == "");
}

/*
 * Checks how typed values are validated, masked and shown, first in the bare validator and then in
 * an edit and a combo box on a dialog. The validator tests hand texts to ValidateText and compare
 * the message and position of the fault. The control tests set a mask and a text, mostly play keys
 * through a DialogScript, and read back what the control then holds. A masked edit has two
 * readings: the window shows an underscore at an empty place, where GetText gives a blank.
 */
#include "designer/parameters/values/typed_value_controls.h"
#include "framework/base/date.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

// A stage on which one edit takes typed values.
struct ValueStage : Stage {
  explicit ValueStage(const char* controls) : Stage(controls) {
    // The dialog must be open first, because subclassing needs the control's window to exist.
    open();
    edit.SubclassDlgItem(kTested, *this);
  }
  TypedValueEdit edit;
};

TEST_CASE("A typed text is checked by type and limits") {
  const ParameterLimits off, from1To10{.enabled = true, .minimum = 1, .maximum = 10};
  // until2000 never gets a minimumDate, and its message then names 1/1/1601 as the lower limit.
  ParameterLimits in2000 = off, until2000 = off;
  in2000.enabled = until2000.enabled = true;
  in2000.minimumDate = QMDateToDayNumber(2000, 1, 1);
  in2000.maximumDate = until2000.maximumDate = QMDateToDayNumber(2000, 12, 31);
  // Enabled, but with neither length set: the eleven characters of "a long text" pass.
  ParameterLimits anyLength{.enabled = true};
  // Limits with three decimals are told in full, as 0.007 and 1.007, whereas 1 and 10 are told as
  // 1.00 and 10.00.
  const ParameterLimits precise{.enabled = true, .minimum = 0.007, .maximum = 1.007};
  const struct {
    FieldType type;
    ParameterLimits limits;
    const char *text, *message;
    // Counted from 0: the x of "1x1" is at 1. A text that is too long is faulted at the first
    // character beyond the limit, so a limit of 10 gives position 10.
    int position = 0;
  } cases[] = {
      {FieldType::Number, off, "", "You must enter a value for this field."},
      {FieldType::Number, off, "11", ""},
      {FieldType::Number, off, "1x1", "This character should be a digit.", 1},
      {FieldType::Number, off, "-", "This character should be a digit."},
      {FieldType::Number, from1To10, "10", ""},
      {FieldType::Number, from1To10, "11", "The value must be between 1.00 and 10.00."},
      {FieldType::Currency, from1To10, "$0.99", "The value must be between 1.00 and 10.00."},
      {FieldType::Number, precise, "1.007", ""},
      {FieldType::Number, precise, "3", "The value must be between 0.007 and 1.007."},
      {FieldType::String, off, "", ""},
      {FieldType::String, from1To10, "", "You must enter a value for this field."},
      {FieldType::String, from1To10, "ééééééééééé", "The maximum length for this field is 10.", 10},
      {FieldType::String,
       {.enabled = true, .minimum = 3, .maximum = 5},
       "ab",
       "The minimum length for this field is 3."},
      {FieldType::String, anyLength, "a long text", ""},
      {FieldType::Date, off, "2/30/2000", "Please enter a date value.\nFor example: \"M/D/YYYY\"."},
      {FieldType::Date, in2000, "2/29/2000", ""},
      {FieldType::Date, in2000, "2/28/2001", "The date must be between 1/1/2000 and 12/31/2000."},
      {FieldType::Date, until2000, "1/1/2001", "The date must be between 1/1/1601 and 12/31/2000."},
      {FieldType::Boolean, from1To10, "maybe", ""},
  };
  for (auto& c : cases) {
    CAPTURE(c.text);
    ValueTextValidator validator;
    validator.SetValueType(c.type);
    validator.limits = c.limits;
    const auto fault = validator.ValidateText(c.text);
    // No fault is read as an empty message at position 0, which lets one table hold both accepted
    // and refused texts.
    CHECK((fault ? fault->message : "") == c.message);
    CHECK((fault ? fault->position : 0) == c.position);
  }
}

TEST_CASE("A string is checked by its mask, but a password has none") {
  ValueTextValidator validator;
  validator.SetEditMask("00/00");
  CHECK(validator.ValidateText("12/345")->message == "The maximum length for this field is 5.");
  CHECK(validator.ValidateText("12/345")->position == 5);
  CHECK(validator.ValidateText("1x/34")->position == 1);
  // The validator still has the mask 00/00 from above, so each password mask must replace it and
  // not merely add to it.
  for (const char* mask : {"*", "PASSWORD"}) {
    validator.SetEditMask(mask);
    CHECK(validator.IsPassword());
    CHECK(validator.GetEditMask() == "");
    // Under 00/00 this text would fail twice, for the x and for its length.
    CHECK(!validator.ValidateText("1x/345"));
  }
}

TEST_CASE("An edit follows its mask") {
  // The text is set before the keys are played. Backspace empties a place without pulling later
  // digits forward: 12/34 becomes 1_/34. A typed separator leaves the rest of its part empty, so
  // 1/3/56 gives 1_/3_/56.
  const struct {
    const char *mask, *text, *keys, *shown, *value;
  } cases[] = {
      {"00/00", "", "{Home}12", "12/__", "12/  "},
      {"00/00", "", "1x/3", "1_/3_", "1 /3 "},  // The Tab key has selected all.
      {"00/00/00", "", "12/34/56", "12/34/56", "12/34/56"},
      {"00/00/00", "", "1/3/56", "1_/3_/56", "1 /3 /56"},
      {"(999) 999", "", "(123) 456", "(123) 456", "(123) 456"},
      {"00/00/00", "", "12//56", "12/__/56", "12/  /56"},
      {"00/00", "12/34", "{Home}{Right}{Right}{Backspace}", "1_/34", "1 /34"},
      {"00/00", "12/34", "{Home}{Shift+Right}{Ctrl+X}{End}{Ctrl+V}{Home}{Right}{Ctrl+V}", "_1/24", " 1/24"},
      {"00/00", "12/34", "{Ctrl+A}{Delete}5{Ctrl+Z}", "5_/__", "5 /  "},
      {"00/00", "12/34", "{Home}9{Escape}", "12/34", "12/34"},
      {"", "12", "{End}x{Backspace}y", "12y", "12y"},
      {"Password", "", "secret", "secret", "secret"},
  };
  for (auto& c : cases) {
    CAPTURE(c.mask);
    CAPTURE(c.keys);
    // The other edit comes first, so that Tab moves the focus from it into the tested one.
    ValueStage stage("edit 101\n  edit 100");
    TypedValueEdit& edit = stage.edit;
    edit.SetEditMask(c.mask);
    edit.SetText(c.text);
    stage.play(DialogScript(kStage).keys("{Tab}").keys(c.keys));
    CHECK(edit.GetWindowText() == c.shown);
    CHECK(edit.GetText() == c.value);
  }
}

TEST_CASE("A mask keeps its places while an input method composes") {
  const struct {
    const char *mask, *text, *keys, *composed, *shown;
    // Only places of the mask count, not separators. With 3 at the end of ab/cd, the letters b, c
    // and d go; x and y fill the first two of these places and the last stays empty, which gives
    // ax/y_.
    int replaced = 0;  // characters before the caret
  } cases[] = {
      {"LL/LL", "ab/cd", "{Home}{Right}", "é", "aé/cd"}, {"00/00", "12/34", "{Home}{Right}", "é", "12/34"},
      {"LL/LL", "ab/cd", "{End}", "é", "ab/cé", 1},      {"LL/LL", "ab/cd", "{End}", "xy", "ax/y_", 3},
      {"LL/LL", "ab/c", "{End}{Left}", "é", "ab/é_", 1}, {"LL/LL", "ab/cd", "{End}", "", "ab/__", 2}};
  for (auto& c : cases) {
    CAPTURE(c.text);
    CAPTURE(c.composed);
    ValueStage stage("edit 101\n  edit 100");
    TypedValueEdit& edit = stage.edit;
    edit.SetEditMask(c.mask);
    edit.SetText(c.text);
    stage.play(DialogScript(kStage).keys("{Tab}").keys(c.keys).step("compose", [&](CDialog&) {
      // This must run as a step of the script, after the keys have put the caret where the
      // composition begins.
      composeText(c.composed, "´", c.replaced);
      return true;
    }));
    CHECK(edit.GetWindowText() == c.shown);
  }
}

TEST_CASE("A text moves into a new mask, but a password never shows") {
  ValueStage stage("edit 100");
  TypedValueEdit& edit = stage.edit;
  edit.SetText("1234");
  edit.SetEditMask("00/00");
  CHECK(edit.GetWindowText() == "12/34");
  // The digits move without their separator: 12/34 is refilled as 12-3, and the 4 is lost for want
  // of a place.
  edit.SetEditMask("00-0");
  CHECK(edit.GetWindowText() == "12-3");
  edit.SetEditMask("*");
  CHECK(edit.GetWindowText() == "");
  CHECK((edit.GetStyle() & ES_PASSWORD) != 0);
  edit.SetText("secret");
  // Leaving the password mask clears the text too, otherwise "secret" would become readable here.
  edit.SetEditMask("");
  CHECK(edit.GetWindowText() == "");
  CHECK((edit.GetStyle() & ES_PASSWORD) == 0);
}

TEST_CASE("A fault is told, and the field selects it") {
  ValueStage stage("edit 100");
  TypedValueEdit& edit = stage.edit;
  edit.SetValueType(FieldType::Number);
  edit.SetText("1x1");
  // The answer is queued beforehand, because the message box holds up ValidateControlText until it
  // is closed.
  DialogScript::answer("should be a digit", IDOK);
  CHECK(!edit.ValidateControlText());
  CHECK(DialogScript::failures() == "");
  int start = 0, end = 0;
  edit.GetSel(start, end);
  CHECK(start == 1);
  // The end lies behind the last selected character, so 1 to 2 covers just the x.
  CHECK(end == 2);
  edit.SetText("11");
  CHECK(edit.ValidateControlText());
}

TEST_CASE("A combo box chooses the entry that has just this text") {
  Stage stage("edit 101\n  combo 100");
  TypedValueCombo combo(&stage, kTested);
  stage.open();
  for (const char* entry : {"100", "10", "12/34", "as ordered"}) combo.AddString(entry);
  combo.GetEdit().SetText("10");
  // Entry 0, "100", also begins with "10", but only an equal text is chosen.
  CHECK(combo.GetCurSel() == 1);
  combo.GetEdit().SetText("1");
  // No entry equals "1", so nothing is selected, yet the typed text stays.
  CHECK(combo.GetCurSel() == CB_ERR);
  CHECK(combo.GetWindowText() == "1");

  combo.GetEdit().SetEditMask("00/00");
  // All cases use the same combo box, whose mask stays set. In the first, two steps right from
  // Home put the caret before the slash, and the 7 replaces the 3 behind it.
  const struct {
    const char *entry, *keys, *text;
  } cases[] = {
      {"12/34", "{Down}{Home}{Right}{Right}7", "12/74"},
      {"as ordered", "{Right}", "as ordered"},
      {"as ordered", "{Shift+Tab}{Tab}5{Escape}", "as ordered"},
      {"as ordered", "5", "5_/__"},  // Typing over what does not follow the mask begins anew.
  };
  for (auto& c : cases) {
    stage.play(DialogScript(kStage).select(kTested, c.entry).keys(c.keys));
    CHECK(combo.GetWindowText() == c.text);
  }
  combo.SetReadOnly(true);
  stage.play(DialogScript(kStage).keys("{Home}1{Delete}"));
  // This is the text that the last case above left, so a new case at the end of that table changes
  // what is expected here.
  CHECK(combo.GetWindowText() == "5_/__");
}

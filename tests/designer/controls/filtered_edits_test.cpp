/*
 * Types keys into number fields and compares the text that is left with the number read from it.
 * Most fields are attached to a control of an open stage; those that take the stage in their
 * constructor are made before it opens. Each case gets a stage of its own, so no text is carried
 * over.
 */
#include "designer/controls/filtered_edits.h"

#include "support/region.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("Whole numbers") {
  // A minus is either dropped or, where allowed, taken at any place: "12-3" stays as typed and is
  // read as 12, up to the minus. A number that is too large keeps its text and is read as
  // UINT32_MAX, while an empty field gives no value at all.
  const struct {
    MinusSign minus;
    const char *keys, *text;
    std::optional<uint32_t> value;
  } cases[] = {
      {MinusSign::Refused, "-1a.é2", "12", 12},
      {MinusSign::Refused, "x", "", std::nullopt},
      {MinusSign::Refused, "123{Backspace}", "12", 12},
      {MinusSign::Refused, "99999999999", "99999999999", UINT32_MAX},
      {MinusSign::Allowed, "12-3", "12-3", 12},
  };
  for (auto& c : cases) {
    Stage stage("edit 100");
    stage.open();
    VFilteredEdit edit(c.minus);
    edit.SubclassDlgItem(kTested, stage);
    stage.play(DialogScript(kStage).keys(c.keys));
    CHECK(edit.GetWindowText() == c.text);
    CHECK(edit.GetUnsigned() == c.value);
  }
}

TEST_CASE("Numbers with decimals in a combo box") {
  // DecimalSign::OfUser takes its comma from this region. In the first case the second minus, the
  // point, the second comma, the x and the last minus are dropped, which leaves "-2,50".
  UserRegion german("de_DE");
  const struct {
    MinusSign minus;
    DecimalSign decimal;
    const char *keys, *text;
    double value;
  } cases[] = {
      {MinusSign::Allowed, DecimalSign::OfUser, "--2.,5,0x-", "-2,50", -2.5},
      {MinusSign::Refused, DecimalSign::Point, "-2,.5.", "2.5", 2.5},
      {MinusSign::Allowed, DecimalSign::Point, "5{Home}-{Home}3-", "-5",
       -5},  // Nothing stands before the minus.
      {MinusSign::Allowed, DecimalSign::Point, "-1.5{Ctrl+A}.3", ".3", 0.3},  // What is selected is replaced.
      {MinusSign::Allowed, DecimalSign::Point, "-", "-", 0},
  };
  for (auto& c : cases) {
    Stage stage("combo 100");
    stage.open();
    VFilteredComboBox combo(c.minus, c.decimal);
    combo.SubclassDlgItem(kTested, stage);
    REQUIRE(combo.SubclassEdit());
    // An empty field has no number, whereas a lone minus counts as 0 in the last case.
    CHECK(!combo.GetEdit().GetDouble());
    stage.play(DialogScript(kStage).keys(c.keys));
    CHECK(combo.GetWindowText() == c.text);
    CHECK(combo.GetEdit().GetDouble() == c.value);
    combo.GetEdit().SetDouble(2.5, 2);
    CHECK(combo.GetWindowText() == (c.decimal == DecimalSign::Point ? "2.50" : "2,50"));
  }
}

TEST_CASE("Digits as a number of 16 bits") {
  const struct {
    const char* keys;
    uint16_t value;
    int count;
  } cases[] = {{"", 0, 0}, {"-4x2", 42, 2}, {"65536", 65535, 5}, {"1234567", 65535, 6}};
  for (auto& c : cases) {
    Stage stage("edit 100");
    VDigitsItemEdit edit(&stage, kTested);
    stage.open();
    stage.play(DialogScript(kStage).keys(c.keys));
    // Starts at a value that no case expects, so that a call which leaves it alone is noticed,
    // also for the empty field, which must give 0.
    uint16_t value = 7;
    CHECK(edit.GetWindowNumberText(value) == c.count);
    CHECK(value == c.value);
  }
}

TEST_CASE("The Tab key selects all of a plain edit, but not of one that keeps its selection") {
  Stage stage("edit 100\n  edit 101");
  VNoSelectAllEdit keeping(&stage, kTested);
  stage.open();
  // The second Tab leads back to the first edit, where "c" is still selected, so X makes "abX".
  // The third enters the plain edit and selects all of "abc", so X replaces it.
  stage.play(DialogScript(kStage).keys("abc{Shift+Left}{Tab}abc{Shift+Left}{Tab}X{Tab}X"));
  CHECK(keeping.GetWindowText() == "abX");
  CHECK(stage.GetDlgItem(101)->GetWindowText() == "X");
}

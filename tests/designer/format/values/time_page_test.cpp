/*
 * Plays scripts on the Time page and checks the format they leave, or the text that a sample time
 * prints with it. The page works on the sample held by FormatPages, while the field object keeps
 * its own format. A second script in the same test starts from what the first one left. That is
 * how the tests tell a value the user changed from one the page merely displayed.
 */
#include "designer/format/values/time_page.h"

#include "dialogs/time-format.h"
#include "report/formats/default_formats.h"
#include "support/format_pages.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// clang-format off
// clang-format on

std::function<bool(CDialog&)> enabled(std::vector<uint16_t> ids, bool on) {
  // The ids and the flag are captured by copy, because the script calls this long after enabled
  // has returned.
  return [=](CDialog& page) {
    for (uint16_t id : ids) CHECK(page.GetDlgItem(id)->IsWindowEnabled() == on);
    return true;
  };
}

}  // namespace

TEST_CASE("each change on the Time page is in the format at once, and ends the system's default") {
  using enum timePage::Id;
  // The texts for the halves of the day carry their own blank: " AM" moved to the front prints "
  // AM01:23:45". Choosing the clock that is already chosen is no change and keeps the default,
  // while clearing the default alone leaves the text as it was.
  const struct {
    DialogScript change;
    std::string shown;
    bool isDefault = false;
  } cases[] = {
      {DialogScript(kTemplate).check(k12Hours), "01:23:45 AM", true},  // it was chosen already
      {DialogScript(kTemplate).check(k24Hours), "01:23:45"},
      {DialogScript(kTemplate).setText(kAm, " in the morning"), "01:23:45 in the morning"},
      {DialogScript(kTemplate).select(kSymbolPosition, "AM 01:23"), " AM01:23:45"},
      {DialogScript(kTemplate).select(kHourType, "5").select(kSecondType, "None"), " 1:23 AM"},
      {DialogScript(kTemplate).setText(kHourMinuteSeparator, "h"), "01h23:45 AM"},
      {DialogScript(kTemplate).check(kUseSystemDefault, false), "01:23:45 AM"},
  };
  for (const auto& one : cases) {
    FormatPages time("Orders.Time");
    time.play<VTimeFormatPage>(one.change);
    CHECK(time.shown() == one.shown);
    CHECK(time.sample.field->common->useSystemDefaults == one.isDefault);
  }
}

TEST_CASE("the system's default replaces what was chosen on the Time page") {
  FormatPages time("Orders.Time");
  time.play<VTimeFormatPage>(DialogScript(timePage::kTemplate)
                                 .setText(timePage::kHourMinuteSeparator, "h")
                                 .check(timePage::kUseSystemDefault));
  CHECK(*time.sample.field->time == *RDDefaultFieldFormats::GetInstance().GetSystemFormat().time);
  CHECK(time.sample.field->common->useSystemDefaults);
}

TEST_CASE("the Time page leaves alone what the user did not touch") {
  FormatPages time("Orders.Time");
  RDTimeFieldFormatInstance odd = *time.sample.field->time;
  // The list cannot show this value, so a page that wrote back its selection on closing would lose
  // it. It must survive an empty script, and also the later one that changes just the separator.
  odd.hourType = VRHourType(7);  // no row of its list
  odd.timeBase = vr24Hour;
  time.sample.field->time.SetValues(odd);
  time.play<VTimeFormatPage>(DialogScript(timePage::kTemplate));
  CHECK(*time.sample.field->time == odd);
  CHECK(time.sample.field->common->useSystemDefaults);

  odd.hourMinuteSeparator = "h";
  time.play<VTimeFormatPage>(DialogScript(timePage::kTemplate).setText(timePage::kHourMinuteSeparator, "h"));
  CHECK(*time.sample.field->time == odd);
}

TEST_CASE("only a clock of 12 hours has texts for the halves of the day") {
  using enum timePage::Id;
  FormatPages time("Orders.Time");
  time.play<VTimeFormatPage>(DialogScript(kTemplate)
                                 .expect(enabled({kAm, kSymbolPosition, kAmFormula}, true))
                                 .check(k24Hours)
                                 .expect(enabled({kAm, kSymbolPosition, kAmFormula}, false))
                                 .step("look", looksRight("time-page"))
                                 .check(k12Hours)
                                 .expect(enabled({kAm, kSymbolPosition, kAmFormula}, true)));
}

TEST_CASE("formulas of the Time page are those of the copy, and there are none without a report") {
  using enum timePage::Id;
  FormatPages time("Orders.Time");
  const RDTimeFieldFormat& format = time.sample.field->time;
  time.play<VTimeFormatPage>(DialogScript(kTemplate).step("formula", writesFormula(kHourTypeFormula, "2")));
  CHECK(format.GetFormula(TimeAttribute::HourType)->GetFormulaText() == "2");
  CHECK(!time.object.GetFieldFormat()->time.HasFormulas());

  // The formula is changed after this copy was taken, and the copy must still give back "2".
  // Copying a sample therefore has to copy its formulas too, not share them.
  const FormatSample backup = time.sample;
  time.play<VTimeFormatPage>(DialogScript(kTemplate).step("formula", writesFormula(kHourTypeFormula, "1")));
  CHECK(format.GetFormula(TimeAttribute::HourType)->GetFormulaText() == "1");
  time.sample = backup;
  CHECK(format.GetFormula(TimeAttribute::HourType)->GetFormulaText() == "2");

  // Without fields there is nothing a formula could belong to, so its button must be hidden.
  time.owner.fields = nullptr;
  time.play<VTimeFormatPage>(DialogScript(kTemplate).expect([](CDialog& page) {
    CHECK(!page.GetDlgItem(kHourTypeFormula)->IsWindowVisible());
    return true;
  }));
}

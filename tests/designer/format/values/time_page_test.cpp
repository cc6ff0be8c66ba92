#include "designer/format/values/time_page.h"

#include "report/formats/default_formats.h"
#include "support/format_pages.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// clang-format off
enum : uint16_t { kPage = 16413, k12Hours = 16721, k24Hours = 16722, kAm = 16723, kPosition = 17384, kHour = 16725,
                  kSecond = 16727, kHourMinute = 16668, kHourFormula = 16715, kAmFormula = 16713 };
// clang-format on

std::function<bool(CDialog&)> enabled(std::vector<uint16_t> ids, bool on) {
  return [=](CDialog& page) {
    for (uint16_t id : ids) CHECK(page.GetDlgItem(id)->IsWindowEnabled() == on);
    return true;
  };
}

}  // namespace

TEST_CASE("each change on the Time page is in the format at once, and ends the system's default") {
  const struct {
    DialogScript change;
    std::string shown;
    bool isDefault = false;
  } cases[] = {
      {DialogScript(kPage).check(k12Hours), "01:23:45 AM", true},  // it was chosen already
      {DialogScript(kPage).check(k24Hours), "01:23:45"},
      {DialogScript(kPage).setText(kAm, " in the morning"), "01:23:45 in the morning"},
      {DialogScript(kPage).select(kPosition, "AM 01:23"), " AM01:23:45"},
      {DialogScript(kPage).select(kHour, "5").select(kSecond, "None"), " 1:23 AM"},
      {DialogScript(kPage).setText(kHourMinute, "h"), "01h23:45 AM"},
      {DialogScript(kPage).check(kUseSystemDefault, false), "01:23:45 AM"},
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
  time.play<VTimeFormatPage>(DialogScript(kPage).setText(kHourMinute, "h").check(kUseSystemDefault));
  CHECK(*time.sample.field->time == *RDDefaultFieldFormats::GetInstance().GetSystemFormat().time);
  CHECK(time.sample.field->common->useSystemDefaults);
}

TEST_CASE("the Time page leaves alone what the user did not touch") {
  FormatPages time("Orders.Time");
  RDTimeFieldFormatInstance odd = *time.sample.field->time;
  odd.hourType = VRHourType(7);  // no row of its list
  odd.timeBase = vr24Hour;
  time.sample.field->time.SetValues(odd);
  time.play<VTimeFormatPage>(DialogScript(kPage));
  CHECK(*time.sample.field->time == odd);
  CHECK(time.sample.field->common->useSystemDefaults);

  odd.hourMinuteSeparator = "h";
  time.play<VTimeFormatPage>(DialogScript(kPage).setText(kHourMinute, "h"));
  CHECK(*time.sample.field->time == odd);
}

TEST_CASE("only a clock of 12 hours has texts for the halves of the day") {
  FormatPages time("Orders.Time");
  time.play<VTimeFormatPage>(DialogScript(kPage)
                                 .expect(enabled({kAm, kPosition, kAmFormula}, true))
                                 .check(k24Hours)
                                 .expect(enabled({kAm, kPosition, kAmFormula}, false))
                                 .step("look", looksRight("time-page"))
                                 .check(k12Hours)
                                 .expect(enabled({kAm, kPosition, kAmFormula}, true)));
}

TEST_CASE("formulas of the Time page are those of the copy, and there are none without a report") {
  FormatPages time("Orders.Time");
  const RDTimeFieldFormat& format = time.sample.field->time;
  time.play<VTimeFormatPage>(DialogScript(kPage).step("formula", writesFormula(kHourFormula, "2")));
  CHECK(format.GetFormula(TimeAttribute::HourType)->GetFormulaText() == "2");
  CHECK(!time.object.GetFieldFormat()->time.HasFormulas());

  const FormatSample backup = time.sample;
  time.play<VTimeFormatPage>(DialogScript(kPage).step("formula", writesFormula(kHourFormula, "1")));
  CHECK(format.GetFormula(TimeAttribute::HourType)->GetFormulaText() == "1");
  time.sample = backup;
  CHECK(format.GetFormula(TimeAttribute::HourType)->GetFormulaText() == "2");

  time.owner.fields = nullptr;
  time.play<VTimeFormatPage>(DialogScript(kPage).expect([](CDialog& page) {
    CHECK(!page.GetDlgItem(kHourFormula)->IsWindowVisible());
    return true;
  }));
}

/*
 * Exchanges lengths between a number field and a variable in twips, of which 1440 make an inch, in
 * the unit the user has set. Width is a small window whose data exchange runs the functions under
 * test, and Unit restores the shared unit setting. UpdateData(false) fills the controls, and
 * UpdateData(true) reads them back and answers false when the input is refused.
 */
#include "designer/common/measurement.h"

#include "framework/dialogs/number_fields.h"
#include "report/formats/default_formats.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

struct Width : Stage {
  int32_t twips = 0, most = 1440 * 100;
  Width() : Stage("edit 100 w40 text 101 \"?\"") { open(); }
  void DoDataExchange(CDataExchange& x) override {
    DDX_Measurement(x, kTested, twips);
    // The range is checked only on reading back, after twips has received the typed length.
    if (x.save) DDV_MeasurementRange(x, twips, 0, most);
    DDX_MeasurementUnit(x, 101);
  }
  std::string text(uint16_t id) { return GetDlgItem(id)->GetWindowText(); }
};

// Since now refers to the shared setting, assigning to it switches the unit everywhere. It must be
// declared before the copy that is made from it.
struct Unit {
  MeasurementSystem& now = RDDefaultFieldFormats::GetInstance().measurementSystem;
  MeasurementSystem before = now;
  ~Unit() { now = before; }
};

}  // namespace

TEST_CASE("Lengths are shown and typed in the user's unit") {
  Unit unit;
  // 1000 twips are 1.764 cm, shown as 1.76, and 1.76 cm would convert back to 998. The last case
  // therefore shows that an unchanged text leaves the stored length alone. A typed 2 cm is 1133.9
  // twips, rounded to 1134.
  const struct {
    MeasurementSystem system;
    int32_t before;
    const char *shown, *label, *typed;
    int32_t after;
  } cases[] = {
      {MeasurementSystem::Inches, 1440, "1.00", "in", "0.5", 720},
      {MeasurementSystem::Centimetres, 1000, "1.76", "cm", "2", 1134},
      {MeasurementSystem::Centimetres, 1000, "1.76", "cm", "1.76", 1000},  // it was not changed
  };
  for (const auto& c : cases) {
    unit.now = c.system;
    Width width;
    width.twips = c.before;
    width.UpdateData(false);
    CHECK(width.text(kTested) == c.shown);
    CHECK(width.text(101) == c.label);
    width.GetDlgItem(kTested)->SetWindowText(c.typed);
    CHECK(width.UpdateData(true));
    CHECK(width.twips == c.after);
  }
}

TEST_CASE("What is no length, or out of range, is refused with a message") {
  Unit unit;
  unit.now = MeasurementSystem::Centimetres;
  for (const auto& [typed, message] : {std::pair{"abc", "enter a number."}, {"3", "between 0 and 2.54"}}) {
    Width width;
    // 1440 twips are one inch, so the message must name 2.54 as the limit in centimetres.
    width.most = 1440;
    width.UpdateData(false);
    width.GetDlgItem(kTested)->SetWindowText(typed);
    DialogScript::answer(message, IDOK);
    CHECK_FALSE(width.UpdateData(true));
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Whoever types a limit as the message tells it is not refused") {
  Unit unit;
  // 10855 twips are 7.538 inches, which the message rounds to 7.54, and that converts back to
  // 10858, above the limit. It must be accepted all the same. 5760 twips are exactly 10.16 cm, so
  // there the limit itself counts as inside.
  for (const auto& [system, most, limit] : {std::tuple{MeasurementSystem::Inches, 10855, "7.54"},
                                            {MeasurementSystem::Centimetres, 5760, "10.16"}}) {
    unit.now = system;
    Width width;
    width.most = most;
    width.UpdateData(false);
    for (const char* typed : {"99", limit}) {
      width.GetDlgItem(kTested)->SetWindowText(typed);
      // A message is expected only for "99". The comparison is of pointers, which works because
      // the second typed text is limit itself.
      if (typed != limit) DialogScript::answer("between 0 and " + std::string(limit) + ".", IDOK);
      CHECK(width.UpdateData(true) == (typed == limit));
    }
  }
  CHECK(DialogScript::failures() == "");
}

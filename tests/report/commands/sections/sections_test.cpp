// The commands on a section that others run as their steps.
#include "report/bands/bands_report.h"
#include "report/commands/sections/section_layout.h"
#include "report/commands/sections/section_options_command.h"
#include "report/definition/change.h"

namespace vr {

// The section starts at 1000 with guidelines at 200 and 900. Adjust drops the one at 900 when the
// height falls to 500, and adds others below it when the height grows to 2000. Stay keeps the two
// as they are, even the one at 900 in a section of 500.
TEST_CASE("guidelines follow a section's height where placement is not free") {
  using enum SectionHeightCommand::Guidelines;
  const struct {
    int32_t height;
    SectionHeightCommand::Guidelines guidelines;
    bool keepsLowest, addsMore;
  } cases[] = {{500, Adjust, false, false},
               {500, Stay, true, false},
               {2000, Adjust, true, true},
               {2000, Stay, true, false}};
  for (const auto& one : cases) {
    CAPTURE(&one - cases);
    BandsReport report;
    RDSection& section = report.details();
    section.SetHeight(1000);
    for (int32_t position : {200, 900}) section.AddGuideline(position, false);
    report.told();
    must(report.document().SubmitCommand(
        std::make_unique<SectionHeightCommand>(report.document(), section, one.height, one.guidelines)));
    // The last new guideline may need a little more.
    CHECK((one.addsMore ? section.GetHeight() >= one.height : section.GetHeight() == one.height));
    CHECK(report.told().front() == ChangeSectionHeight);
    const std::vector<int32_t> positions = guidelinePositions(section);
    // The count is compared with a bool, so a guideline that is kept must be there exactly once.
    CHECK(std::ranges::count(positions, 900) == one.keepsLowest);
    CHECK((section.GetLastGuideline()->GetPosition() > 900) == one.addsMore);
    must(report.document().Undo());
    CHECK(guidelinePositions(section) == std::vector{200, 900});
  }
}

TEST_CASE("each section hears that its area is suppressed, and the area that it is hidden") {
  BandsReport report;
  RDSection& section = report.details();
  report.addSection(*section.GetArea());
  RDSectionOptions options;
  // Starting from the area's own options makes suppress and hideForDrillDown the only ones set
  // here; default options could change others along with them.
  options.Assign(section.GetArea()->GetOptions());
  options.edit().suppress = options.edit().hideForDrillDown = true;
  // The area has two sections, so visibility is told twice, and then the area's options once. Undo
  // has to tell the same list in the same order.
  const Codes told{ChangeSectionVisibility, ChangeSectionVisibility, ChangeAreaOptions};
  // Drops what the setup has told, so that the next call returns just the notices of the command.
  report.told();
  must(report.document().SubmitCommand(std::make_unique<SectionOptionsCommand>(
      report.document(), section, options, SectionOptionsCommand::Level::Area)));
  CHECK(report.told() == told);
  CHECK((section.GetArea()->GetOptions()->suppress && !section.GetSectionOptions()->suppress));
  must(report.document().Undo());
  CHECK(report.told() == told);
  CHECK_FALSE(section.GetArea()->GetOptions()->suppress);
}

TEST_CASE("objects hang on guidelines once placement is free no longer") {
  BandsReport report;
  RDSection& section = report.details();
  PlainObject& text = report.addText(section, {100, 300, 500, 500}, 160);
  RDSectionOptions options;
  options.edit().freeFormPlacement = false;
  must(report.document().SubmitCommand(std::make_unique<SectionOptionsCommand>(
      report.document(), section, options, SectionOptionsCommand::Level::Section)));
  CHECK_FALSE(section.GetSectionOptions()->freeFormPlacement);
  REQUIRE(text.FindGuidelineConnection());
  // The guideline runs 160 below the top of the text, the value given to addText, and not along
  // its edge: at 460 for a text at 300.
  CHECK(text.FindGuidelineConnection()->GetPosition() == text.GetPosition().y + 160);
  must(report.document().Undo());
  CHECK(section.GetSectionOptions()->freeFormPlacement);
  // The section had no ruler before the command, so Undo must remove it and not just empty it.
  CHECK_FALSE(section.GetRuler());
  CHECK(text.GetPosition() == Point{100, 300});
}

}  // namespace vr

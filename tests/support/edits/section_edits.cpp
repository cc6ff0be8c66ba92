/*
 * Builds randomly drawn commands that insert, delete, move, merge, show, hide and format sections,
 * and that add or move guidelines. Nearly all begin with a random section and reach its area from
 * there, so an area picked this way holds at least one section. Places and indexes are drawn from
 * the present section counts, and a builder returns null where the draw finds no valid target. The
 * formatting command is the widest: it gathers several actions, section options and page settings
 * into a single request.
 */
#include "report/bands/areas.h"
#include "report/bands/rulers.h"
#include "report/commands/sections/format_sections.h"
#include "report/commands/sections/guideline_commands.h"
#include "report/commands/sections/merge_sections.h"
#include "report/commands/sections/section_order.h"
#include "report/commands/sections/section_visibility.h"
#include "support/edits/edits.h"
#include "text_ids.h"

namespace vr {
namespace {

using Command = std::unique_ptr<QMCommand>;

int32_t sectionCount(const RDArea& area) {
  return area.GetSections().GetSize();
}

// One place more than there are sections.
int32_t anyPlace(Choices& choices, const RDArea& area) {
  // With two sections the places are 0, 1 and 2, where 2 is behind the last section.
  return choices.between(0, sectionCount(area));
}

Command insertSection(EditedReport& report, Choices& choices) {
  const RDArea& area = *report.anySection(choices).GetArea();
  return std::make_unique<InsertSectionCommand>(report.document(), area, anyPlace(choices, area));
}

Command deleteSection(EditedReport& report, Choices& choices) {
  const RDSection& section = report.anySection(choices);
  const RDAreaPair& pair = *section.GetAreaPair();
  // The header and footer areas of a pair may not both become empty. With one section in each the
  // sum is 2 and either may go, which leaves one area empty. With 1 and 0 the section stays.
  if (sectionCount(pair.GetHeaderArea()) + sectionCount(pair.GetFooterArea()) == 1) return nullptr;
  return std::make_unique<DeleteSectionCommand>(report.document(), section);
}

Command moveSection(EditedReport& report, Choices& choices) {
  const RDSection& section = report.anySection(choices);
  return std::make_unique<MoveSectionCommand>(report.document(), section,
                                              anyPlace(choices, *section.GetArea()));
}

Command mergeSections(EditedReport& report, Choices& choices) {
  std::vector<RDSection*> sections = report.definition().GetSections();
  // A section merges with the one below it, so the last of each area is normally left out: in an
  // area of three, index 2 gives 2 + 1 == 3. One time in ten the last ones stay in, and the
  // command may get a section with nothing below.
  if (!choices.oneIn(10))
    std::erase_if(sections,
                  [](auto* s) { return s->GetIdentifier().index + 1 == sectionCount(*s->GetArea()); });
  // Happens when each area has a single section, as the filter then removes them all.
  if (sections.empty()) return nullptr;
  const RDSection& section = *choices.from(sections);
  return std::make_unique<MergeSectionsCommand>(
      report.document(), section,
      SectionMerging{.takeLowerOptions = choices.oneIn(3),
                     .arrange = !section.GetSectionOptions()->freeFormPlacement});
}

Command showSection(EditedReport& report, Choices& choices) {
  return std::make_unique<ShowHideSectionCommand>(report.document(), report.anySection(choices));
}

Command showArea(EditedReport& report, Choices& choices) {
  return std::make_unique<AreaCommand>(report.document(), textId::hideSections,
                                       *report.anySection(choices).GetArea());
}

SectionListItem anyItem(EditedReport& report, Choices& choices) {
  RDSection& section = report.anySection(choices);
  RDArea& area = *section.GetArea();
  std::unique_ptr<RDSectionOptions> options;
  // The only section of an area stands for the area too, so its item combines the options of both.
  // With more sections an item carries one of the two sets, drawn at random.
  if (sectionCount(area) == 1) {
    options = std::make_unique<RDCombinedSectionOptions>(area.GetOptions(), section.GetDesignOptions());
  } else {
    options = std::make_unique<RDSectionOptions>();
    options->Assign(choices.oneIn(2) ? area.GetOptions() : section.GetDesignOptions());
  }
  options->edit().newPageBefore = choices.oneIn(2);
  options->edit().suppress = choices.oneIn(2);
  options->edit().freeFormPlacement = choices.oneIn(2);
  return {&area, section.GetIdentifier().index, std::move(options), !choices.oneIn(4)};
}

Command formatSections(EditedReport& report, Choices& choices) {
  using enum SectionAction::Kind;
  // Starts from the report's own settings, so the command sees a change of columns or layout only
  // where the draws below make one.
  SectionFormatting wanted{.multipleColumns = report.definition().settings.kind != ReportKind::Columnar,
                           .layout = report.definition().settings.layout};
  const RDArea& area = *report.anySection(choices).GetArea();
  for (int32_t left = choices.between(0, 4); left > 0; --left) {
    // Relies on the kinds from InsertBelow to MoveDown having consecutive values.
    const SectionAction::Kind kind =
        SectionAction::Kind(choices.between(int32_t(InsertBelow), int32_t(MoveDown)));
    const bool moves = kind == MoveUp || kind == MoveDown;
    // A lone section has nowhere to move, and the range below would be empty. The turn is used up
    // all the same, so fewer actions than drawn may result.
    if (moves && sectionCount(area) == 1) continue;
    const int32_t last = sectionCount(area) - 1;
    // The first section cannot move up nor the last one down. With three sections last is 2, so
    // MoveUp draws from 1 to 2, MoveDown from 0 to 1 and the other kinds from 0 to 2. Indexes come
    // from the area as it is now and take no account of earlier actions in the list.
    wanted.actions.push_back({kind, &area, choices.between(kind == MoveUp, last - (kind == MoveDown))});
  }
  // Items are drawn independently of the actions and of each other, so both may name the same
  // section.
  for (int32_t left = choices.between(0, 2); left > 0; --left)
    wanted.items.push_back(anyItem(report, choices));
  if (choices.oneIn(4)) wanted.multipleColumns = !wanted.multipleColumns;
  if (choices.oneIn(4)) wanted.layout.width = choices.between(1000, 6000);
  return std::make_unique<FormatSectionsCommand>(report.document(), std::move(wanted));
}

Command addGuideline(EditedReport& report, Choices& choices) {
  return std::make_unique<AddGuidelineCommand>(report.document(), report.anyPoint(choices).x);
}

Command moveGuideline(EditedReport& report, Choices& choices) {
  const RDSection& section = report.anySection(choices);
  // Without guidelines the draw below would have no valid index.
  if (!section.GetGuidelineCount()) return nullptr;
  const RDGuideline& guideline = *section.GetGuideline(choices.between(0, section.GetGuidelineCount() - 1));
  // Guidelines inside a section move vertically, so only y of the drawn point counts, whereas
  // addGuideline takes x.
  return std::make_unique<MoveGuidelineCommand>(
      report.document(), section, guideline,
      GuidelineMove{.position = report.anyPoint(choices).y,
                    .objects = GuidelineMove::Objects(choices.between(0, 2)),
                    .arrange = !section.GetSectionOptions()->freeFormPlacement});
}

constexpr EditRow kSectionRows[] = {
    {"insert a section", insertSection},     {"delete a section", deleteSection},
    {"move a section", moveSection},         {"merge sections", mergeSections},
    {"show or hide a section", showSection}, {"show or hide an area", showArea},
    {"format sections", formatSections},     {"add a guideline", addGuideline},
    {"move a guideline", moveGuideline},
};

}  // namespace

std::span<const EditRow> sectionEdits() {
  return kSectionRows;
}

}  // namespace vr

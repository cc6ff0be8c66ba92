// Whatever is done to the sections, the report ends as the list shows.
#include "designer/sections/edited_sections.h"

#include "support/edits/edited_report.h"
#include "support/seeds.h"
#include "support/test_pch.h"

namespace vr::edited_sections_test {

using V = RDSectionOptionsInstance;
using enum SectionOption;
// Serves both to draw a random change and to write out the lines. An option that is absent here is
// neither changed by changeOption nor compared by flag.
constexpr std::pair<SectionOption, bool V::*> kFlags[] = {{Suppress, &V::suppress},
                                                          {HideForDrillDown, &V::hideForDrillDown},
                                                          {NewPageBefore, &V::newPageBefore},
                                                          {NewPageAfter, &V::newPageAfter},
                                                          {KeepTogether, &V::keepTogether},
                                                          {SuppressIfBlank, &V::suppressIfBlank},
                                                          {ResetPageNumberAfter, &V::resetPageNumberAfter},
                                                          {PrintAtBottomOfPage, &V::printAtBottomOfPage},
                                                          {UnderlaySection, &V::underlaySection}};

// Only what the pages offer for such a line.
void changeOption(TestReport& report, RDSectionOptions& options, Choices& choices) {
  const auto [option, flag] = choices.from(kFlags);
  if (!options.Applies(option)) return;
  // One time in three the formula is changed instead of the flag: half of these times it is
  // removed with a null, otherwise it is set. HideForDrillDown only ever has its flag changed.
  if (choices.oneIn(3) && option != HideForDrillDown)
    options.SetFormula(option,
                       choices.oneIn(2) ? nullptr : report.conditional(kFlagAttribute, "RecordNumber > 1"));
  else
    options.edit().*flag = choices.oneIn(2);
}

// Pairs each command with the question whether it is offered; run may only be called after
// isOffered has said yes for the current line.
struct Action {
  const char* name;
  bool (EditedSections::*isOffered)() const;
  void (EditedSections::*run)();
};
constexpr Action kActions[] = {{"delete", &EditedSections::CanDelete, &EditedSections::Delete},
                               {"merge", &EditedSections::CanMerge, &EditedSections::Merge},
                               {"move up", &EditedSections::CanMoveUp, &EditedSections::MoveUp},
                               {"move down", &EditedSections::CanMoveDown, &EditedSections::MoveDown}};

// Answers what was done to which line.
std::string change(TestReport& report, EditedSections& sections, Choices& choices) {
  // Read before anything is done, so that the story names the line as it stood then, not as the
  // change left it.
  const std::vector<std::string> lines = sections.GetLineTexts();
  sections.SetCurrentLine(choices.between(0, int32_t(lines.size()) - 1));
  const std::string line = lines[size_t(sections.GetCurrentLine())] + ": ";
  if (choices.oneIn(6)) {
    sections.Insert();
    return line + "insert";
  }
  const Action& action = choices.from(kActions);
  // If the action is not offered, or the draw goes against it, the options of the line are changed
  // instead.
  if (choices.oneIn(2) && (sections.*action.isOffered)()) {
    (sections.*action.run)();
    return line + action.name;
  }
  changeOption(report, sections.GetOptions(), choices);
  return line + "change options";
}

// Each line with its options: off, on, or by a formula.
std::vector<std::string> shownBy(EditedSections& sections) {
  std::vector<std::string> lines = sections.GetLineTexts();
  for (int i = 0; i < int(lines.size()); ++i) {
    // The options belong to the current line, so the loop has to move it; afterwards the last line
    // is current.
    sections.SetCurrentLine(i);
    const RDSectionOptions& options = sections.GetOptions();
    lines[size_t(i)] += ' ';
    for (auto [option, flag] : kFlags) {
      // With suppress on and given by a formula and all other flags off, a line ends in
      // "xf--------".
      lines[size_t(i)] += (*options).*flag ? 'x' : '-';
      if (options.HasFormula(option)) lines[size_t(i)] += 'f';
    }
    // Written separately because it is not in kFlags, and only where the line can have it.
    if (options.Applies(FreeFormPlacement)) lines[size_t(i)] += options->freeFormPlacement ? " free" : "";
  }
  return lines;
}

TEST_CASE(
    "random edits of the sections reach the report as the list shows them, and one undo takes them back") {
  constexpr size_t kNoFlags = 2;  // the colour, and an area's value
  // Stops the test when the format table gains an attribute that neither kFlags nor the count
  // above covers.
  REQUIRE(std::size(kFlags) + kNoFlags == formatTable<V>().attributes.size());
  forEachSeed(seedsUpTo(120), [&](uint32_t seed) {
    // All random draws come from this one object, so a seed repeats its whole story. An additional
    // draw shifts all that follow it.
    Choices choices(seed);
    EditedReport report(choices.from(kEditedKinds));
    RDReportDefinition& definition = report.definition();
    for (int32_t more = choices.between(0, 3); more > 0; --more)
      definition.InsertSection(report.anySection(choices).CreateSection(0));
    for (RDSection* section : definition.GetSections()) {
      changeOption(report, section->GetDesignOptions(), choices);
      changeOption(report, section->GetArea()->GetOptions(), choices);
      // Set directly, since changeOption cannot reach it.
      section->GetDesignOptions().edit().freeFormPlacement = choices.oneIn(2);
    }
    // Saved only after the random preparation, because undo takes back the command and not this
    // setup.
    const std::string before = report.stored();

    std::string story;
    std::vector<std::string> wanted;
    SectionFormatting changes{.multipleColumns = definition.settings.kind != ReportKind::Columnar,
                              .layout = definition.settings.layout};
    {
      EditedSections sections(definition, nullptr);
      for (int32_t left = choices.between(1, 8); left > 0; --left)
        story += "\n" + change(report, sections, choices);
      // The expected lines are read while the list still holds its edits, before the changes are
      // taken from it.
      wanted = shownBy(sections);
      sections.TakeChanges(changes);
    }
    INFO(story);
    auto command = std::make_unique<FormatSectionsCommand>(report.document(), std::move(changes));
    // Must be asked now, as the next line gives the command away.
    const bool canUndo = command->CanUndo();
    must(report.document().SubmitCommand(std::move(command)));
    {
      // A new list is built from the report itself; the edited one would only repeat what it
      // already showed.
      EditedSections now(definition, nullptr);
      CHECK(shownBy(now) == wanted);
    }
    // Ends this seed only. Without undo there is nothing to compare with the saved text.
    if (!canUndo) return;
    must(report.document().Undo());
    CHECK(report.stored() == before);
  });
}

}  // namespace vr::edited_sections_test

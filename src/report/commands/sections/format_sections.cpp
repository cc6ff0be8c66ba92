/*
 * Carries out a batch of section changes as one command: first the deletions, insertions, merges
 * and moves in their listed order, then the options of the changed items, then the column layout.
 * Each change runs as a command of its own through children_, so Undo and Redo only have to go
 * through those children. The order matters, because an action counts its place from what the
 * earlier actions left, and an item counts its place from the result of all actions. Do uses the
 * request up and works once; a repetition goes through Redo.
 */
#include "report/commands/sections/format_sections.h"

#include "report/bands/areas.h"
#include "report/commands/sections/merge_sections.h"
#include "report/commands/sections/section_options_command.h"
#include "report/commands/sections/section_order.h"
#include "report/definition/change.h"
#include "text_ids.h"

namespace vr {
namespace {

using enum SectionAction::Kind;

bool losesSubreport(const SectionAction& action) {
  // Asks the whole area and not just the section to be deleted: action.place holds only once the
  // earlier actions are done, and this runs before any of them.
  return action.kind == Delete &&
         std::ranges::any_of(action.area->GetSections(), [](auto& s) { return s->CountSubreports() > 0; });
}

// Only means something for moves: from place 3, MoveUp gives 2 and MoveDown gives 4. For other
// kinds the result is place + 1, which makeEdit does not use.
int32_t placeAfter(const SectionAction& move) {
  return move.place + (move.kind == MoveUp ? -1 : 1);
}

// Whether both move the same section the same way.
bool continues(const SectionAction& move, const SectionAction& next) {
  return next.kind == move.kind && next.area == move.area && next.place == placeAfter(move);
}

// Answers null for an action that is unknown.
std::unique_ptr<QMCommand> makeEdit(RDReportDocument& report, const SectionAction& action,
                                    const RDSection& section, int32_t newPlace) {
  switch (action.kind) {
    case Delete: return std::make_unique<DeleteSectionCommand>(report, section);
    // The new section takes the index after the named one: InsertBelow at place 2 puts it at 3.
    case InsertBelow: return std::make_unique<InsertSectionCommand>(report, *action.area, action.place + 1);
    case MergeBelow:
      // The guidelines are arranged only where the upper section does not allow free placement.
      return std::make_unique<MergeSectionsCommand>(
          report, section, SectionMerging{.arrange = !section.GetSectionOptions()->freeFormPlacement});
    case MoveUp:
    case MoveDown: return std::make_unique<MoveSectionCommand>(report, section, newPlace);
  }
  return nullptr;
}

// The places come from the request and may not fit the area, so a place outside it gives null:
// with three sections, only 0 to 2 are found.
RDSection* sectionAt(const RDArea& area, int32_t place) {
  return place >= 0 && place < area.GetSections().GetSize() ? area.GetSections()[place] : nullptr;
}

}  // namespace

// canUndo_ reads wanted_, not the parameter, which has been moved from by then. This relies on
// wanted_ being declared before canUndo_. It is also settled before any action runs, while the
// subreports can still be counted.
FormatSectionsCommand::FormatSectionsCommand(RDReportDocument& report, SectionFormatting wanted)
    : QMStepwiseGroupCommand(report, textId::formatSections),
      wanted_(std::move(wanted)),
      canUndo_(std::ranges::none_of(wanted_->actions, losesSubreport)) {}

ErrorCode FormatSectionsCommand::Do() {
  // The request leaves the member before anything runs, so a second Do finds nothing and answers
  // notSupported, even if the first one failed.
  const std::optional<SectionFormatting> wanted = std::exchange(wanted_, std::nullopt);
  if (!wanted) return QMSetError(error::notSupported);
  const ErrorCode failure = guarded([&] { return format(*wanted); });
  if (failure) return children_.abandon(failure);
  GetReportDefinition().Changed(ChangeSections);
  return 0;
}

ErrorCode FormatSectionsCommand::Undo() {
  if (auto e = children_.undo()) return e;
  GetReportDefinition().Changed(ChangeSections);
  return 0;
}

ErrorCode FormatSectionsCommand::Redo() {
  if (auto e = children_.redo()) return e;
  GetReportDefinition().Changed(ChangeSections);
  return 0;
}

ErrorCode FormatSectionsCommand::format(const SectionFormatting& wanted) {
  const std::vector<SectionAction>& actions = wanted.actions;
  for (size_t i = 0; i < actions.size(); ++i) {
    // Moves of one section that follow each other become a single command, from its first place to its last.
    const SectionAction& first = actions[i];
    // MoveUp at places 4, 3 and 2 is one run: i stops at the last of them, whose placeAfter is 1,
    // so a single command moves the section from 4 to 1. A MoveUp followed by a MoveDown is not
    // joined, as the kinds differ.
    const bool moves = first.kind == MoveUp || first.kind == MoveDown;
    while (moves && i + 1 < actions.size() && continues(actions[i], actions[i + 1])) ++i;
    // Looked up only now, when the commands before it have run, because the place counts from the
    // state they left.
    const RDSection* section = sectionAt(*first.area, first.place);
    auto edit = section ? makeEdit(GetDocument(), first, *section, placeAfter(actions[i])) : nullptr;
    if (!edit) return QMSetError(error::notSupported);
    if (auto e = children_.run(std::move(edit))) return e;
  }
  for (const SectionListItem& item : wanted.items)
    if (item.changed)
      if (auto e = changeOptions(item)) return e;
  return changeLayout(wanted);
}

ErrorCode FormatSectionsCommand::changeOptions(const SectionListItem& item) {
  using enum SectionOptionsCommand::Level;
  const RDSection* section = sectionAt(*item.area, item.place);
  if (!section || !item.options) return QMSetError(error::notSupported);
  const auto change = [&](const RDSectionOptions& options, SectionOptionsCommand::Level level) {
    return children_.run(std::make_unique<SectionOptionsCommand>(GetDocument(), *section, options, level));
  };
  // Options that are not combined say themselves whether they belong to a section or to its area,
  // so one command is enough.
  if (!item.options->IsCombined()) return change(*item.options, (*item.options)->isSection ? Section : Area);
  RDSectionOptions ofArea, ofSection;
  static_cast<const RDCombinedSectionOptions&>(*item.options).SplitInto(ofArea, ofSection);
  ofSection.CopyOption(SectionOption::FreeFormPlacement, *item.options);  // It is not split.
  if (auto e = change(ofArea, Area)) return e;
  return change(ofSection, Section);
}

ErrorCode FormatSectionsCommand::changeLayout(const SectionFormatting& wanted) {
  const ReportSettings& settings = GetReportDefinition().settings;
  // Both answers are taken before a command runs, since settings refers to the report's own
  // settings and the command changes the kind. Other kinds of report are never switched.
  const bool switchesOn = settings.kind == ReportKind::Columnar && wanted.multipleColumns;
  const bool switchesOff = settings.kind == ReportKind::MultipleColumns && !wanted.multipleColumns;
  if (switchesOn || switchesOff)
    if (auto e = children_.run(std::make_unique<DetailLayoutModeCommand>(
            GetDocument(), switchesOn ? ReportKind::MultipleColumns : ReportKind::Columnar)))
      return e;
  // After switching on, the layout is written even if it equals the present one. Without a switch
  // it is written only if columns are wanted and the layout differs; after switching off, not at
  // all.
  if (!switchesOn && (!wanted.multipleColumns || wanted.layout == settings.layout)) return 0;
  return children_.run(std::make_unique<DetailLayoutRecordCommand>(GetDocument(), wanted.layout));
}

}  // namespace vr

/*
 * Turns the differences between two samples into commands for a whole text object: one for the
 * look of its runs, one for its paragraphs. Each is added only if some part of the text doesn't
 * yet have what is wanted, so settings that change nothing leave no command behind. AddTextChanges
 * depends only on its arguments and thus works for texts other than the one on the sheet, which
 * calls it after collecting the changes common to all objects.
 */
#include "designer/format/text/text_sheet.h"

#include "designer/format/text/changed_look.h"
#include "report/commands/formats/font_commands.h"
#include "report/definition/report_definition.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// A text without runs counts as having the look. If no spacing was chosen, each run is compared
// with its own spacing, which always matches.
bool hasLookEverywhere(const RDTextObject& text, const TextLook& look) {
  return std::ranges::all_of(text.GetParagraphs(), [&](const auto& paragraph) {
    return std::ranges::all_of(paragraph->GetElements(), [&](const Ref<RDParagraphElement>& run) {
      return HasLook(run->GetFontColour(), look) &&
             run->GetCharacterSpacing() == look.characterSpacing.value_or(run->GetCharacterSpacing());
    });
  });
}

// Gives a paragraph what the user has changed of all.
ChangeParagraphsCommand::Change changeOf(const FormatSample& before, const FormatSample& now) {
  std::vector<std::pair<Indent, int32_t>> indents;
  for (const Indent which : kIndents)
    if (IsIndentMeant(before, now, which)) indents.emplace_back(which, now.paragraph.indent(which));
  const bool changesSpacing = IsLineSpacingMeant(before, now);
  // Captures copies, so the change can still be carried out when the samples are gone.
  return [=, spacing = now.paragraph.lineSpacing, type = now.paragraph.lineSpacingType](auto& format) {
    for (const auto& [which, twips] : indents) format.indent(which) = twips;
    if (!changesSpacing) return;
    format.lineSpacing = spacing;
    format.lineSpacingType = type;
  };
}

}  // namespace

void AddTextChanges(const RDTextObject& text, const FormatSample& before, const FormatSample& now,
                    FormatCommands& commands) {
  RDReportDocument& report = *text.GetReportDefinition()->GetDocument();
  const TextLook look = GetChangedLook(before, now);
  if (!hasLookEverywhere(text, look))
    commands.push_back(
        std::make_unique<ChangeFontCommand>(report, text, look.font, look.colour, look.characterSpacing));
  const ChangeParagraphsCommand::Change change = changeOf(before, now);
  // Tries the change on a copy of the paragraph's format. If a left indent of 720 is wanted and
  // every paragraph has it, no command is made; a single one without it brings a command for the
  // whole text.
  const auto isAsMeant = [&](const auto& paragraph) {
    ParagraphFormat meant = paragraph->GetFormat();
    change(meant);
    return meant == paragraph->GetFormat();
  };
  if (!std::ranges::all_of(text.GetParagraphs(), isAsMeant))
    commands.push_back(std::make_unique<ChangeParagraphsCommand>(report, text, change));
}

// The paragraph page isn't told to show the alignment, so its group stays hidden here and the page
// leaves that value alone.
VTextPropertySheet::VTextPropertySheet(CWnd* parent, RDTextObject& text, FormatTab start)
    : VObjectPropertySheet(parent, &text, MakeObjectSample(text), formulasOf(text), start),
      font_(*text.GetReportDefinition()->GetFontManager()),
      paragraph_(LineWidthOf(text)) {
  Add(common_, FormatTab::Common);
  Add(border_, FormatTab::Border);
  Add(font_, FormatTab::Font);
  Add(paragraph_, FormatTab::Paragraph);
  Add(hyperlink_, FormatTab::Hyperlink);
}

void VTextPropertySheet::CollectChanges(FormatCommands& commands) const {
  VObjectPropertySheet::CollectChanges(commands);
  // The cast relies on the constructor, which hands the base class an RDTextObject.
  AddTextChanges(static_cast<const RDTextObject&>(*object_), before_, sample_, commands);
}

}  // namespace vr

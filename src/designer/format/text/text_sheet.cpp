#include "designer/format/text/text_sheet.h"

#include "designer/format/text/changed_look.h"
#include "report/commands/objects/object_fonts.h"
#include "report/commands/text/text_room.h"
#include "report/definition/report_definition.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

ErrorCode applyLook(RDTextObject& text, const TextLook& changes) {
  if (changes.font.mask || changes.colour)
    if (auto e = SetObjectFont(text, changes.font, changes.colour)) return e;
  return changes.characterSpacing ? text.SetCharacterSpacing(*changes.characterSpacing) : 0;
}

void applyParagraphs(RDTextObject& text, const FormatSample& before, const FormatSample& now) {
  for (const Indent which : kIndents)
    if (IsIndentMeant(before, now, which)) text.SetParagraphIndent(which, now.paragraph.indent(which));
  if (IsLineSpacingMeant(before, now))
    text.SetLineSpacing(now.paragraph.lineSpacing, now.paragraph.lineSpacingType);
}

// Whether there is nothing to do.
bool isAsMeant(const RDTextObject& text, const TextLook& look, const FormatSample& before,
               const FormatSample& now) {
  const auto hasLook = [&](const Ref<RDParagraphElement>& run) {
    return HasLook(run->GetFontColour(), look) &&
           run->GetCharacterSpacing() == look.characterSpacing.value_or(run->GetCharacterSpacing());
  };
  return std::ranges::all_of(text.GetParagraphs(), [&](const auto& paragraph) {
    ParagraphFormat meant = paragraph->GetFormat();
    for (const Indent which : kIndents)
      if (IsIndentMeant(before, now, which)) meant.indent(which) = now.paragraph.indent(which);
    if (IsLineSpacingMeant(before, now)) {
      meant.lineSpacing = now.paragraph.lineSpacing;
      meant.lineSpacingType = now.paragraph.lineSpacingType;
    }
    return meant == paragraph->GetFormat() && std::ranges::all_of(paragraph->GetElements(), hasLook);
  });
}

}  // namespace

ErrorCode ApplyTextChanges(RDTextObject& text, const FormatSample& before, const FormatSample& now,
                           bool& changed) {
  const TextLook look = GetChangedLook(before, now);
  if (isAsMeant(text, look, before, now)) return 0;
  changed = true;
  if (auto e = applyLook(text, look)) return e;
  applyParagraphs(text, before, now);
  text.InvalidateLayout();
  TellTextEdited(*text.GetReportDefinition(), text, textId::changeFormat);
  return 0;
}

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

ErrorCode VTextPropertySheet::ApplyChanges(bool& changed) {
  if (auto e = VObjectPropertySheet::ApplyChanges(changed)) return e;
  return ApplyTextChanges(static_cast<RDTextObject&>(*object_), before_, sample_, changed);
}

}  // namespace vr

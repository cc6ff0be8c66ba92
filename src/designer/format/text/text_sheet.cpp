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

void applyParagraph(RDTextObject& text, const ParagraphFormat& before, const ParagraphFormat& now) {
  for (const Indent which : {Indent::Left, Indent::Right, Indent::FirstLine})
    if (now.indent(which) != before.indent(which)) text.SetParagraphIndent(which, now.indent(which));
  if (now.lineSpacing != before.lineSpacing || now.lineSpacingType != before.lineSpacingType)
    text.SetLineSpacing(now.lineSpacing, now.lineSpacingType);
}

}  // namespace

ErrorCode ApplyTextChanges(RDTextObject& text, const FormatSample& before, const FormatSample& now,
                           bool& changed) {
  const TextLook look = GetChangedLook(before, now);
  if (isSameLook(look) && now.paragraph == before.paragraph) return 0;
  changed = true;
  if (auto e = applyLook(text, look)) return e;
  applyParagraph(text, before.paragraph, now.paragraph);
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

/*
 * Lets the user choose the fonts that new objects get, one button for each kind of text. OnMessage
 * finds the slot that belongs to the button, and chooseFont shows its font in the font dialog and
 * writes the answer back into the slot. The slot is part of the page's options, so no further
 * copying is needed here.
 */
#include "designer/options/fonts_page.h"

#include "dialogs/options.h"
#include "framework/choosers/font_dialog.h"
#include "platform/draw/dc.h"

namespace vr {

namespace fonts_page {
using enum fontOptionsPage::Id;

struct SlotButton {
  uint16_t button;
  NewObjectFontSlot slot;
};
// A new slot needs just a line here, as OnMessage searches this table.
constexpr SlotButton kButtons[] = {
    {kField, NewObjectFontSlot::Field},
    {kText, NewObjectFontSlot::Text},
    {kSummaryField, NewObjectFontSlot::SummaryField},
    {kFieldHeading, NewObjectFontSlot::FieldHeading},
    {kGroupNameField, NewObjectFontSlot::GroupNameField},
};
}  // namespace fonts_page

VFontsOptionsPage::VFontsOptionsPage()
    : OptionsPage(fonts_page::kTemplate), newObjects_(AddOptions(GetNewObjectOptions)) {}

intptr_t VFontsOptionsPage::OnMessage(const Msg& m) {
  for (const auto& [button, slot] : fonts_page::kButtons) {
    // Messages that match no button fall through to the base class.
    if (m.key() != command(button)) continue;
    chooseFont(*newObjects_.GetFontSlot(int(slot)));
    return 0;
  }
  return OptionsPage::OnMessage(m);
}

void VFontsOptionsPage::chooseFont(NewObjectFont& font) {
  CDC device = CDC::forMeasuring();  // It has the fonts of every printer.
  const std::optional<LOGFONT> chosen = askForFont(this,
                                                   {.height = font.TwipSize,
                                                    .weight = font.Weight,
                                                    .italic = font.Italic,
                                                    .underline = font.Underline,
                                                    .strikeOut = font.StrikeOut,
                                                    .charSet = uint8_t(font.CharSet),
                                                    .pitchAndFamily = uint8_t(font.Pitch),
                                                    .faceName = font.Face},
                                                   device);
  // Without a choice the slot keeps its font.
  if (!chosen) return;
  font = {.Face = chosen->faceName,
          .TwipSize = chosen->height,
          .Weight = chosen->weight,
          .Italic = chosen->italic,
          .Underline = chosen->underline,
          .StrikeOut = chosen->strikeOut,
          .Pitch = chosen->pitchAndFamily,
          .CharSet = chosen->charSet};
}

}  // namespace vr

// The font and the alignment of what is selected: of a part of the text that is being edited, or else of all
// selected objects.
#pragma once
#include <optional>

#include "model/enums.h"
#include "platform/com/font.h"

class DesignWindow;

std::optional<vr::FONTDESC> selectedFont(DesignWindow&);  // the first object's; nothing: none has a font
std::optional<vr::VRAlignment> selectedAlignment(DesignWindow&);

void setFontName(DesignWindow&, const std::string&);
void setFontSize(DesignWindow&, int points);
void setFontStyle(DesignWindow&, vr::VRChangeFontStyle, bool on);
// Each object takes only what differs between the two, and keeps the rest of its font.
void changeFont(DesignWindow&, const vr::FONTDESC& before, const vr::FONTDESC& now);
void setAlignment(DesignWindow&, vr::VRAlignment);

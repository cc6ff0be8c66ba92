// Which face of which file stands for a font that somebody asks for.
#pragma once
#include "platform/draw/font.h"
#include "platform/draw/font_face.h"

namespace vr {

constexpr int kBoldWeight = 600;  // from here on a font counts as bold

struct FontChoice {
  const FontFace* face = nullptr;
  bool embolden = false, slant = false;  // Set if the face lacks that style, so that it must be imitated.
  bool operator==(const FontChoice&) const = default;
};
FontChoice chooseFace(const LOGFONT&);    // throws CResourceException when no font is installed at all
std::string faceNameFor(const LOGFONT&);  // the name by which people know the font that is used: "Arial"
std::vector<const FontFace*> facesOf(std::string_view faceName);  // its styles; none if it is not installed
// A face that has the character, like the one that lacks it; null when there is none.
const FontFace* fallbackFace(char32_t, const FontFace& like);

}  // namespace vr

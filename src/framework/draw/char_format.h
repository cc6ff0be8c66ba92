// A font, or some of its attributes, as text objects and format dialogs pass it on.
#pragma once
#include <cstdint>
#include <string>

namespace vr {

enum : uint32_t {  // which fields count
  CFM_BOLD = 1,    // the weight
  CFM_ITALIC = 2,
  CFM_UNDERLINE = 4,
  CFM_STRIKEOUT = 8,
  CFM_CHARSET = 0x08000000,
  CFM_FACE = 0x20000000,
  CFM_SIZE = 0x80000000,
};
enum : uint32_t { CFE_ITALIC = 2, CFE_UNDERLINE = 4, CFE_STRIKEOUT = 8 };

struct FontCharFormat {
  static constexpr uint32_t kWholeFont =
      CFM_SIZE | CFM_FACE | CFM_CHARSET | CFM_STRIKEOUT | CFM_UNDERLINE | CFM_ITALIC | CFM_BOLD;

  uint32_t mask = 0;
  std::string faceName, secondName;  // the second: the script of a listed font
  uint8_t charSet = 1, pitchAndFamily = 0;
  uint32_t reserved = 0;  // the kind of a listed font: TRUETYPE_FONTTYPE
  uint32_t size = 0;      // twips
  uint32_t effects = 0;
  uint32_t weight = 0;

  bool operator==(const FontCharFormat&) const = default;
  // Also compares what the mask leaves out.
  bool IsEqual(const FontCharFormat& other) const { return *this == other; }
};

}  // namespace vr

#include "report/text/editor/engine_formats.h"

#include <algorithm>

#include "platform/base/enum_size.h"
#include "report/text/editor/engine_binding.h"

namespace vr {
namespace {

constexpr int32_t kTwipsPerHalfPoint = kTwipsPerPoint / 2;
constexpr int kHalfPointBits = 15;  // of a 16.16 number of points

// The text engine's justifications, by VRAlignment.
constexpr EngineJustification kJustifications[] = {EngineJustification::Default, EngineJustification::Left,
                                                   EngineJustification::Centre, EngineJustification::Right,
                                                   EngineJustification::Justified};
static_assert(std::size(kJustifications) == enumSize<VRAlignment>());

constexpr struct {
  TabAlignment alignment;
  EngineTabKind kind;
} kTabs[] = {
    {TabAlignment::Left, EngineTabKind::Left},
    {TabAlignment::Centre, EngineTabKind::Centre},
    {TabAlignment::Right, EngineTabKind::Right},
    {TabAlignment::Decimal, EngineTabKind::Decimal},
};

int16_t flag(bool on) {
  return on ? -1 : 0;
}

}  // namespace

// ---- Fonts

EngineFont engineFontOf(const FontKey& key) {
  EngineFont font{};
  key.face.copy(font.face, sizeof font.face - 1);
  font.pitchAndFamily = key.pitchAndFamily();
  font.charSet = key.charSet;
  return font;
}

EngineChange<EngineStyle> engineStyleOf(const FontKey& key) {
  return EngineChange<EngineStyle>()
      .set(&EngineStyle::size, key.size / kTwipsPerHalfPoint << kHalfPointBits)
      .set(&EngineStyle::bold, flag(key.weight == kBoldFontWeight))
      .set(&EngineStyle::italic, flag(key.italic))
      .set(&EngineStyle::underline, flag(key.underline))
      .set(&EngineStyle::strikeOut, flag(key.strikeout));
}

FontKey fontKeyOf(const EngineFont& font, const EngineStyle& style) {
  FontKey key{.face = font.face,
              .charSet = font.charSet,
              .size = (style.size >> kHalfPointBits) * kTwipsPerHalfPoint,
              .italic = style.italic != 0,
              .underline = style.underline != 0,
              .strikeout = style.strikeOut != 0,
              .weight = style.bold ? kBoldFontWeight : kNormalFontWeight};
  key.setPitchAndFamily(font.pitchAndFamily);
  return key;
}

void setDefaultFont(EngineGlobals& globals, const FontKey& key) {
  globals.defaultFont = engineFontOf(key);
  const EngineStyle from = engineStyleOf(key).values;
  for (auto field :
       {&EngineStyle::bold, &EngineStyle::italic, &EngineStyle::underline, &EngineStyle::strikeOut})
    globals.defaultStyle.*field = from.*field;
  globals.defaultStyle.size = from.size;
}

// ---- Paragraphs

std::optional<EngineJustification> justificationOf(int32_t alignment) {
  if (alignment < 0 || size_t(alignment) >= std::size(kJustifications)) return {};
  return kJustifications[alignment];
}

int32_t alignmentOf(EngineJustification justification) {
  const auto* found = std::ranges::find(kJustifications, justification);
  return found == std::end(kJustifications) ? int32_t(vrLeftAlign) : int32_t(found - kJustifications);
}

EngineTabKind tabKindOf(TabAlignment alignment) {
  for (const auto& tab : kTabs)
    if (tab.alignment == alignment) return tab.kind;
  return EngineTabKind::None;
}

std::optional<TabAlignment> tabAlignmentOf(EngineTabKind kind) {
  for (const auto& tab : kTabs)
    if (tab.kind == kind) return tab.alignment;
  return {};
}

// ---- Rectangles

EngineRect engineRectOf(const Rect& rect) {
  EngineRect result{};
  RectToRectangle(&rect, &result);
  return result;
}

Rect rectOf(const EngineRect& rect) {
  Rect result{};
  RectangleToRect(&rect, 0, &result);
  return result;
}

}  // namespace vr

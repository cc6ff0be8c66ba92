// Between the formats of texts and the records of the engine.
#pragma once
#include "framework/draw/font_key.h"
#include "report/text/editor/engine_api.h"
#include "report/text/paragraph.h"

namespace vr {

// Some fields of a record, and the mask that applies only these.
template <class Record>
struct EngineChange {
  Record values{}, mask{};

  template <class Field>
  EngineChange& set(Field Record::*field, Field value) {
    values.*field = value;
    std::memset(&(mask.*field), 0xFF, sizeof(Field));
    return *this;
  }
};

// Sizes are cut to half points, and only a weight of 700 is bold.
EngineFont engineFontOf(const FontKey&);
EngineChange<EngineStyle> engineStyleOf(const FontKey&);
FontKey fontKeyOf(const EngineFont&, const EngineStyle&);
void setDefaultFont(EngineGlobals&, const FontKey&);

std::optional<EngineJustification> justificationOf(int32_t alignment);  // Answers none for an unknown one.
int32_t alignmentOf(EngineJustification);
EngineTabKind tabKindOf(TabAlignment);
std::optional<TabAlignment> tabAlignmentOf(EngineTabKind);

EngineRect engineRectOf(const Rect&);
Rect rectOf(const EngineRect&);

}  // namespace vr

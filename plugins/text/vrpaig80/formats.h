// Formats as the callers have them. Of a record, those fields count whose mask has all bits set.
#pragma once
#include "plugins/text/vrpaig80/document.h"

namespace vr::textEngine {

void apply(CharacterStyle&, const EngineFont&, const EngineFont& mask);
void apply(CharacterStyle&, const EngineStyle&, const EngineStyle& mask);
void apply(ParagraphStyle&, const EngineParagraph&, const EngineParagraph& mask);

EngineFont fontOf(const CharacterStyle&);
EngineStyle styleOf(const Style&);
EngineParagraph formatOf(const ParagraphStyle&);

}  // namespace vr::textEngine

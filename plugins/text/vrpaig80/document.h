// What an EngineDocument reference leads to: a text, and how it is shown.
#pragma once
#include "plugins/text/vrpaig80/text.h"

namespace vr::textEngine {

struct Document : EngineDocument {
  explicit Document(const EngineGlobals&);
  static Document& from(EngineDocument* reference) { return *static_cast<Document*>(reference); }

  Text text;
  EngineDocRecord record{};
  uint32_t attributes = 0;  // see EngineDocInfo

  // ---- View. Pixels of the default device, before scaling.
  EngineRect visibleArea{}, textArea{};
  int32_t scrolledX = 0, scrolledY = 0;
  EngineScale scale{1, 1};
  EngineDevice defaultDevice{};
  HDC printDevice = 0;
  EngineColor pageColour{};
  EngineHilite hilite = EngineHilite::Hidden;
};

}  // namespace vr::textEngine

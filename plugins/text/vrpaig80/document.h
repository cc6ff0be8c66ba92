// What an EngineDocument reference leads to: a text, and how it is shown.
#pragma once
#include "plugins/text/vrpaig80/text.h"
#include "plugins/text/vrpaig80/undo.h"

namespace vr {

struct EngineShape {
  EngineRect area;
};
struct EngineUndo {
  std::shared_ptr<textEngine::UndoStep> step;
};

namespace textEngine {

EngineRect scaled(EngineRect, EngineScale);

struct Document : EngineDocument {
  explicit Document(const EngineGlobals&);
  Document(const Document& source, Range);  // a copy of the range, with the units of the source
  static Document& from(EngineDocument* reference) { return *static_cast<Document*>(reference); }
  static Document& from(EngineDocRecord* record) { return *static_cast<Record*>(record)->document; }

  // Lengths in the text are twips, those of the callers pixels.
  int32_t twipsOf(int32_t pixels) const { return MulDiv(pixels, 1440, horizontalResolution()); }
  int32_t pixelsOf(int32_t twips) const { return MulDiv(twips, horizontalResolution(), 1440); }
  int32_t horizontalResolution() const { return int32_t(record.resolution >> 16); }

  // Does what the key does, one of kEngineKeys. Answers false for keys that it does not know.
  bool press(char32_t key, bool extend);
  void redraw();  // Lets the window of the default device paint its text again.

  struct Record : EngineDocRecord {
    Document* document;
  };
  Text text;
  Record record{};
  uint32_t attributes = 0;           // see EngineDocInfo
  std::weak_ptr<UndoStep> prepared;  // for the next embed
  EngineStyle walked{};              // what a walk through the styles shows

  // ---- View. Pixels of the default device, before scaling.
  EngineRect visibleArea{}, textArea{};
  int32_t scrolledX = 0, scrolledY = 0;
  EngineScale scale{1, 1};
  EngineDevice defaultDevice{};
  HDC printDevice = 0;
  EngineColor pageColour{};
  EngineHilite hilite = EngineHilite::Hidden;
};

}  // namespace textEngine
}  // namespace vr

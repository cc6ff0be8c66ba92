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
StyleRef defaultStyle(const EngineGlobals&);  // that of new and of imported text

struct Document : EngineDocument {
  explicit Document(const EngineGlobals&);
  Document(const Document& source, Range);  // a copy of the range, with the units of the source
  static Document& from(EngineDocument* reference) { return *static_cast<Document*>(reference); }
  static Document& from(EngineDocRecord* record) { return *static_cast<Record*>(record)->document; }

  int32_t horizontalResolution() const { return int32_t(record.resolution >> 16); }
  int32_t verticalResolution() const { return int32_t(record.resolution & 0xFFFF); }
  int32_t lineWidth() const { return lineRoom.right - lineRoom.left; }
  EngineScale scale() const { return drawingScale.value_or(screenScale); }

  // Does what the key does, one of kEngineKeys. Answers false for keys that it does not know.
  bool press(char32_t key, bool extend);
  void setDefaultDevice(const EngineDevice&);  // The text has its resolution from then on.

  // ---- View (view_*.cpp)
  void redraw();  // Lets the window of the default device paint its text again.
  // Drawing goes to the context that was set for drawing, else to the default device.
  void erase();
  void display();
  // The modifiers are kEngineExtend and kEngineWords. A drag by words keeps the one where it began.
  void dragSelect(const EnginePoint&, EngineDrag, int32_t modifiers);
  void scrollTo(int64_t x, int64_t y);  // pixels; stops where the text does
  void scroll(EngineScroll);
  bool scrollToView(int32_t offset);            // Answers whether it had to.
  void moveToLine(int32_t lines, bool extend);  // up or down

  struct Record : EngineDocRecord {
    Document* document;
  };
  Text text;
  Record record{};
  uint32_t attributes = 0;           // see EngineDocInfo
  std::weak_ptr<UndoStep> prepared;  // The step for inserting the next embed, which is then noted in it.
  EngineStyle walked{};              // what a walk through the styles shows
  const EngineGlobals* globals;

  // ---- View. Pixels of the default device, before scaling.
  EngineRect visibleArea{};
  EngineRect lineRoom{};  // twips
  int32_t scrolledX = 0, scrolledY = 0;
  EngineScale screenScale{1, 1};
  std::optional<EngineScale> drawingScale;  // while it draws on another device
  EngineDevice defaultDevice{};
  HDC printDevice = 0;  // only given back to the caller
  EngineColor pageColour{0xFFFFFF};
  EngineHilite hilite = EngineHilite::Hidden, caret = EngineHilite::Hidden;
  std::optional<Range> pressed;  // what the button selected, until it is released

 private:
  template <class Draw>
  void drawWith(Draw);
};

}  // namespace textEngine
}  // namespace vr

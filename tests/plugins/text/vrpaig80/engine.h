// A started engine with one document, for tests that call the entries as the editor does.
#pragma once
#include <memory>

#include "plugins/text/vrpaig80/exports.h"

namespace vr::textEngine {

// Starts the memory first, since pgInit is given it; both live in globals, which must outlast each
// document made with them.
struct TestEngine {
  TestEngine() {
    pgMemStartup(&globals.memory, 0);
    pgInit(&globals, &globals.memory);
  }
  EngineGlobals globals{};
};

// Owns an engine and one document in it. The conversion to EngineDocument* lets tests pass the
// object straight to the engine's entries.
class TestDocument {
 public:
  // 15 twips make a pixel at 96 dots per inch, as an inch has 1440 twips.
  static constexpr int32_t kTwipsPerPixel = 15, kEmbedWidth = 30, kEmbedHeight = 16;  // pixels
  explicit TestDocument(std::string_view text = "") {
    const EngineRect none{};
    const std::unique_ptr<EngineShape> shape(pgRectToShape(&engine.globals.memory, &none));
    reference = pgNew(&engine.globals, -1, shape.get(), shape.get(), 0, kEngineNewAttributes);
    insert(text);
  }
  // The body of a destructor runs before the members go, so the engine is still alive when the
  // document is disposed of.
  ~TestDocument() { pgDispose(reference); }
  // A copy would dispose of the same document a second time.
  TestDocument(const TestDocument&) = delete;
  operator EngineDocument*() const { return reference; }

  void insert(std::string_view text) {
    pgInsert(reference, text.data(), int32_t(text.size()), -1, EngineInsertMode::Data, 0, 0);
  }
  bool press(char32_t key, bool shift = false) {
    // Only the low eight bits of the key are passed on.
    const char byte = char(uint8_t(key));
    return pgInsert(reference, &byte, 1, -1, EngineInsertMode::Keystroke, shift ? kEngineExtend : 0, 0);
  }
  EngineEmbedRef* insertEmbed(void* element, EngineEmbedCallback* callback) {
    EngineEmbedRef* embed = pgNewEmbedRef(&engine.globals.memory, kEngineFieldEmbed, 0, 0, 0, 0, 0, 0);
    auto* record = static_cast<EngineEmbed*>(UseMemory(embed));
    record->element = element;
    // The record holds twips: 30 pixels become 450, and 16 pixels of height become 240.
    record->width = kEmbedWidth * kTwipsPerPixel;
    record->height = kEmbedHeight * kTwipsPerPixel;
    record->descent = 3 * kTwipsPerPixel;
    pgInsertEmbedRef(reference, embed, -1, 0, callback, 0, 0);
    return embed;
  }
  void setArea(int32_t width, int32_t height) {
    // Rectangles are given as top, left, bottom, right. The visible area is in pixels, while the
    // area of the lines is in twips.
    const EngineRect seen{0, 0, height, width}, lines{0, 0, 0, width * kTwipsPerPixel};
    pgSetAreaBounds(reference, &seen, &lines);
  }
  EngineRect letter(int32_t offset) const {
    EngineRect box{};
    pgCharacterRect(reference, offset, 1, 1, &box);
    return box;
  }
  // The mouse where the letter begins.
  void drag(EngineDrag verb, int32_t offset, int32_t modifiers = 0) {
    const EngineRect box = letter(offset);
    // A point has its vertical part first. Half the height of the letter keeps it well inside the
    // line.
    const EnginePoint point{(box.top + box.bottom) / 2, box.left};
    pgDragSelect(reference, &point, verb, modifiers, 0, 0);
  }

  std::string text() const {
    // Reads the stored text directly, without going through an entry of the engine.
    const Text& held = Document::from(reference).text;
    return held.textIn({0, held.size()});
  }
  EngineRange selection() const {
    EngineRange selected{};
    pgGetSelection(reference, &selected.begin, &selected.end);
    return selected;
  }

  // Declared as a member, so it is started before the constructor's body calls pgNew.
  TestEngine engine;
  EngineDocument* reference = nullptr;
};

}  // namespace vr::textEngine

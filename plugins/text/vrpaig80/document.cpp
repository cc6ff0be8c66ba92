/*
 * Builds text documents, fresh from the globals or as a copy of a range, and turns editing keys
 * into changes of their text. Both constructors link the record back to its document, which
 * Document::from() needs to get from a record to its owner. press() works on the current
 * selection: arrows move the caret, while the delete keys select what shall go and paste nothing
 * over it.
 */
#include "plugins/text/vrpaig80/document.h"

#include "platform/draw/dc.h"
#include "plugins/text/vrpaig80/formats.h"

namespace vr::textEngine {
namespace {

// The upper 16 bits are pixels per inch across, the lower 16 those down, as horizontalResolution()
// and verticalResolution() unpack them: 96 by 96 gives 0x00600060.
uint32_t resolutionOf(const CDC& context) {
  return uint32_t(context.GetDeviceCaps(LOGPIXELSX)) << 16 | uint32_t(context.GetDeviceCaps(LOGPIXELSY));
}

}  // namespace

StyleRef defaultStyle(const EngineGlobals& globals) {
  CharacterStyle look;
  apply(look, globals.defaultFont, everyEngineField<EngineFont>());
  apply(look, globals.defaultStyle, everyEngineField<EngineStyle>());
  return sharedStyle(look);
}

EngineRect scaled(EngineRect r, EngineScale scale) {
  // MulDiv rounds to the nearest whole number, so at 3/2 an edge of 5 becomes 8.
  const auto by = [&](int32_t value) {
    return MulDiv(value, scale.numerator, scale.denominator);
  };
  return {by(r.top), by(r.left), by(r.bottom), by(r.right)};
}

Document::Document(const EngineGlobals& globals)
    : EngineDocument{{&record, 1}},
      text(defaultStyle(globals), sharedStyle(ParagraphStyle{})),
      globals(&globals) {
  record.resolution = resolutionOf(CDC::forMeasuring());
  record.document = this;
}

// Attributes, view and default device are not taken over; they start with their defaults.
Document::Document(const Document& source, Range range)
    : EngineDocument{{&record, 1}},
      text(source.text.styleAt(range.begin), source.text.paragraphs()[0].format),
      globals(source.globals) {
  text.exchange({0, 0}, source.text.copy(range));
  record.resolution = source.record.resolution;
  record.document = this;
}

void Document::setDefaultDevice(const EngineDevice& device) {
  defaultDevice = device;
  const CDC* context = CDC::from(device.context);
  record.resolution = context ? resolutionOf(*context) : resolutionOf(CDC::forMeasuring());
}

bool Document::press(char32_t key, bool extend) {
  const Selection before = text.selection;
  const Range selected = before.range();
  // Unless it extends the selection, an arrow only goes to the edge of what is selected.
  const auto move = [&](int32_t next, int32_t edge) {
    // With 3 to 7 selected, a plain left arrow puts the caret at 3 and a right one at 7. When
    // extending, the anchor stays and only the caret moves.
    const int32_t caret = extend || selected.empty() ? next : edge;
    text.select(extend ? before.anchor : caret, caret);
  };
  const auto erase = [&](EngineUndoVerb verb) {
    const Range erased = rangeOfEdit(text, verb);
    text.select(erased.begin, erased.end);
    text.paste({});
  };
  switch (key) {
    case kEngineKeys.left: move(text.caretPlace(before.caret - 1, /*forwards=*/false), selected.begin); break;
    case kEngineKeys.right: move(text.caretPlace(before.caret + 1, /*forwards=*/true), selected.end); break;
    case kEngineKeys.up: moveToLine(-1, extend); break;
    case kEngineKeys.down: moveToLine(1, extend); break;
    case kEngineKeys.backspace: erase(EngineUndoVerb::Backspace); break;
    case kEngineKeys.forwardDelete: erase(EngineUndoVerb::ForwardDelete); break;
    default: return false;
  }
  return true;
}

}  // namespace vr::textEngine

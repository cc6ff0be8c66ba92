/*
 * Gathers the text that a reader finds into runs and paragraphs, and limits names, sizes and
 * lengths. Text goes to the open paragraph until endParagraph moves that to the piece; finish ends
 * what is still open and moves the piece out, so it comes last.
 */
#include "plugins/text/vrpaig80/import_text.h"

#include <algorithm>
#include <cmath>

#include "platform/base/text.h"
#include "platform/base/units.h"

namespace vr::textEngine {
namespace {

// Without the cast, bytes of UTF-8 from 0x80 up would be negative where char is signed, and be
// erased.
bool isControl(char c) {
  return uint8_t(c) < ' ' && c != '\t';
}

int32_t withinBounds(double value, int32_t least, int32_t most) {
  return std::isnan(value) ? least : int32_t(std::clamp(std::round(value), double(least), double(most)));
}

}  // namespace

void ImportedText::append(std::string_view text, const InheritedLook& look, const InheritedFormat& format) {
  if (isAtStart()) setFormat(look, format);
  Run run{std::string(text), look.shared(), nullptr, 0};
  std::erase_if(run.text, isControl);
  // Counted after the erasing, so that the number fits the text that is kept.
  run.characters = int32_t(characterCount(run.text));
  textEngine::append(open_, std::move(run));
}

void ImportedText::setFormat(const InheritedLook& look, const InheritedFormat& format) {
  open_.format = format.shared();
  open_.end = look.shared();
}

void ImportedText::dropLastByte() {
  Run& last = open_.runs.back();
  last.text.pop_back();
  // Without an empty run, isAtStart holds again.
  if (!--last.characters) open_.runs.pop_back();
}

Piece ImportedText::finish(const InheritedLook& look, const InheritedFormat& format) {
  // Input without text still gives one paragraph.
  if (!isAtStart() || piece_.paragraphs.empty()) {
    if (!open_.format) setFormat(look, format);
    endParagraph();
  }
  return std::move(piece_);
}

std::string importedFace(std::string_view name) {
  constexpr int kMostCharacters = 63;
  size_t end = 0;
  for (int i = 0; i < kMostCharacters && end < name.size(); ++i) nextCharacter(name, end);
  return std::string(name.substr(0, end));
}

int32_t importedHalfPoints(double halfPoints) {
  return withinBounds(halfPoints, 2, 2 * 1638);
}

int32_t importedLength(double twips) {
  constexpr int32_t kMost = 22 * kTwipsPerInch;
  return withinBounds(twips, -kMost, kMost);
}

}  // namespace vr::textEngine

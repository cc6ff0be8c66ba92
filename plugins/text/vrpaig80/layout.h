// Measures styles, breaks a paragraph into the lines that the page will have, and places the text on them.
#pragma once
#include "platform/draw/advances.h"
#include "platform/draw/font.h"
#include "plugins/text/vrpaig80/text.h"

namespace vr::textEngine {

struct StyleMeasures {
  Advances advances;
  int32_t ascent = 0, descent = 0, externalLeading = 0;
};
const StyleMeasures& measuresOf(const Style&);  // measures it once
LOGFONT fontInTwips(const CharacterStyle&);
int64_t widthOf(const Style&, std::string_view);
int32_t pitchOf(const Style&);  // the width of every character, or 0: as the font has it

Lines breakIntoLines(const Paragraph&, int32_t width);

// A piece of a line that is drawn by itself. Its characters run in one direction.
struct Fragment {
  const Run* run;
  uint32_t from, to;   // bytes of the run's text
  int32_t begin, end;  // characters from the paragraph's begin
  SegmentKind kind;
  bool fromRight = false;
  int64_t left = 0, width = 0;  // twips from the edge of the area

  std::string_view text() const { return std::string_view(run->text).substr(from, to - from); }
  int64_t xOf(int32_t offset) const;  // where a caret stands
  int32_t offsetAt(int64_t x) const;  // the nearest place of a caret
};

// Answers the fragments of a line from left to right. They lead to the paragraph's runs.
std::vector<Fragment> fragmentsOf(const Paragraph&, const Lines&, size_t line);

}  // namespace vr::textEngine

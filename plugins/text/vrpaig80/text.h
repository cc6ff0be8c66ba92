// A text as the engine holds it: paragraphs of runs. All that changes a text goes through Text::exchange, so
// that one kind of undo step takes back everything (undo.h).
//
// Offsets count characters: a break between paragraphs is one, an embed two. Lengths are twips; entries turn
// them into pixels and back. Everything here is used by one thread at a time.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/line_breaks.h"
#include "report/text/editor/engine_api.h"

namespace vr::textEngine {

inline constexpr int32_t kEmbedCharacters = 2;

struct Range {
  int32_t begin = 0, end = 0;
  bool operator==(const Range&) const = default;
  int32_t size() const { return end - begin; }
  bool empty() const { return begin == end; }
};

// ---- Styles. Equal ones are one object, so they are compared by their addresses.

struct CharacterStyle {
  std::string face;  // at most 63 characters
  uint8_t pitchAndFamily = 0, charSet = 0;
  int32_t halfPoints = 20;
  bool bold = false, italic = false, underline = false, strikeOut = false;
  Color textColour{}, backColour{};
  int32_t characterSpacing = 0;  // points, 16.16
  bool operator==(const CharacterStyle&) const = default;
};

struct StyleMeasures;  // advances and heights at 1440 units an inch (layout.h)

struct Style {
  CharacterStyle look;
  mutable std::shared_ptr<const StyleMeasures> measures;  // null until the style is first measured
};
using StyleRef = std::shared_ptr<const Style>;
StyleRef sharedStyle(const CharacterStyle&);

struct ParagraphStyle {
  EngineJustification justification = EngineJustification::Left;
  int32_t leftIndent = 0, rightIndent = 0;
  int32_t firstLineIndent = 0;    // added to the left one
  int32_t lineSpacing = 0x10000;  // 16.16, a multiple
  int32_t exactSpacing = 0;       // counts instead of the multiple unless it is 0
  std::vector<EngineTab> tabs;    // by position, in twips, one at each; none of kind None
};
bool operator==(const ParagraphStyle&, const ParagraphStyle&);
using ParagraphStyleRef = std::shared_ptr<const ParagraphStyle>;
ParagraphStyleRef sharedStyle(const ParagraphStyle&);

// ---- Runs and paragraphs

// Lives as long as a text, a copy or an undo step has it. Text counts in record.uses the places that show it;
// copies and steps do not count. When no place is left, the caller's element is handed back: what only the
// history knows must not keep it.
struct Embed : EngineEmbedRef {
  Embed() : EngineEmbedRef{{&record, 1}} {}
  ~Embed() { releaseElement(); }
  Embed(const Embed&) = delete;
  void releaseElement();  // Calls the callback with Dispose, without a document.
  EngineEmbed record{};
  EngineEmbedCallback* callback = nullptr;
};
using EmbedRef = std::shared_ptr<Embed>;

struct Run {
  std::string text;  // without paragraph breaks; empty for an embed
  StyleRef style;
  EmbedRef embed;
  int32_t characters = 0;
};

struct Paragraph {
  ParagraphStyleRef format;
  std::vector<Run> runs;  // None is empty, and neighbours of the same style are one run.
  StyleRef end;           // of the break behind it, and of what is typed into it while it is empty
};

int32_t lengthOf(const Paragraph&);  // characters, without the break
void append(Paragraph&, Run);        // joins it with the last one if both are text of the same style

// ---- Lines. They are made when somebody asks for them, and only for paragraphs that lack them.

// What stays together where a line ends, or a part of a longer word whose font changes.
struct Segment {
  uint32_t run = 0, from = 0, to = 0;  // the run's number, and bytes of its text
  int32_t begin = 0;                   // characters from the paragraph's begin
  SegmentKind kind = SegmentKind::Word;
  int64_t left = 0;  // the widths of all before it; a tab has that of a blank
};

struct Line {
  int32_t begin = 0,
          textEnd = 0;          // characters from the paragraph's begin; blanks behind the text don't count
  int32_t top = 0, ascent = 0;  // from the paragraph's top, with the line spacing
  int32_t shift = 0;            // how far its alignment moves it to the right
  int32_t left = 0, right = 0;  // of its text, before it is moved
  int32_t gapExtra = 0;         // what a justified line adds to each gap behind its last tab
  std::vector<int32_t> tabs;    // where the text behind each tab begins, before it is moved
};

struct Lines {
  int32_t room = -1;              // the width for which they were made
  std::vector<Segment> segments;  // and one more, which only says where the last one ends
  std::vector<Line> lines;        // one at least
  int32_t height = 0;
  bool shaped = false;  // some of the text needs shaping
};

// Text that stands in no document: what was copied, imported, or replaced. Between two paragraphs lies a
// break, and none behind the last. So a word is one paragraph, and a break alone is two empty ones.
struct Piece {
  std::vector<Paragraph> paragraphs;
  int32_t size() const;
  bool empty() const { return size() == 0; }
};
// Breaks at "\r", "\n" and "\r\n".
Piece pieceOf(std::string_view text, const StyleRef&, const ParagraphStyleRef&);

struct Selection {
  int32_t anchor = 0, caret = 0;  // The caret is the end that moves, and may lie before the anchor.
  StyleRef typing;                // chosen for the next character, while nothing is selected; else null
  int32_t column = -1;            // While the caret goes up and down: the twips at which it strives to stay.
  Range range() const;            // in order
};

struct Place {
  size_t paragraph = 0;
  int32_t offset = 0;  // from the paragraph's begin
};

class Text {
 public:
  Text(StyleRef, ParagraphStyleRef);  // an empty text: one empty paragraph
  ~Text();
  Text(const Text&) = delete;

  Selection selection;
  // Puts both ends of the selection where a caret can stand, so that all of the range is selected.
  void select(int32_t anchor, int32_t caret);
  // For a look at another range, which may begin and end within a letter, as a run of text does. Who selects
  // the first one again before the next change gets all of it back: its direction, and the style that was
  // chosen for typing.
  void selectForNow(int32_t anchor, int32_t caret);

  // ---- Reading
  int32_t size() const { return size_; }
  const std::vector<Paragraph>& paragraphs() const { return paragraphs_; }
  Place placeOf(int32_t offset) const;  // An offset outside the text is taken for its nearest end.
  // The range of a paragraph, with the break behind it, unless it is the last.
  Range rangeOf(size_t paragraph) const;
  std::string textIn(Range) const;             // a break is "\r"; embeds leave nothing
  char32_t characterAt(int32_t offset) const;  // '\r' for a break; 0 for an embed, and at the end
  Piece copy(Range) const;                     // shares the embeds
  // Of the character before the offset in its paragraph, else of the one behind it; of what is typed into an
  // empty paragraph.
  StyleRef styleAt(int32_t offset) const;
  const ParagraphStyleRef& formatAt(int32_t offset) const;
  StyleRef typingStyle() const;  // what the selection gives to a character that replaces it

  // The nearest place, backwards or forwards, where a caret can stand: not inside an embed, nor between a
  // letter and its combining marks.
  int32_t caretPlace(int32_t offset, bool forwards) const;
  int32_t outOfEmbed(int32_t offset, bool forwards) const;  // the same, but perhaps within a letter
  // Around the offset, or before it: a word, blanks, an embed, or one other letter. Empty where a line ends.
  Range wordAt(int32_t offset) const;

  struct FoundEmbed {
    EmbedRef embed;  // null: there is none
    int32_t offset = 0;
  };
  FoundEmbed nextEmbed(int32_t from) const;       // the first one that begins there or later
  std::vector<FoundEmbed> embedsIn(Range) const;  // that lie in it as a whole
  // The first and the last one of which the range holds something. One that only begins where it ends does
  // not count, unless the text ends there too.
  std::pair<size_t, size_t> paragraphsIn(Range) const;

  // ---- Changing
  // Puts the piece where the range was, and answers what stood there, so that the opposite exchange gives
  // back the text as it was. All paragraphs that it touches take the formats and the ends of the piece, also
  // the first and the last, of which it may hold only a part. Leaves the selection alone.
  Piece exchange(Range, Piece);
  // Replaces the selection, and puts the caret behind it. Where text of a paragraph stays before or behind
  // it, that paragraph keeps its format.
  void paste(Piece);
  void type(std::string_view text);                                  // a paste in the typing style
  void restyle(Range, const std::function<void(CharacterStyle&)>&);  // An empty one changes the typing style.
  void reformat(Range, const std::function<void(ParagraphStyle&)>&);  // all paragraphs that the range touches

  // Breaks the paragraph if its lines were not yet made for this width. An exchange discards the lines of the
  // paragraphs that it touches.
  const Lines& linesOf(size_t paragraph, int32_t width) const;

 private:
  std::vector<Paragraph> paragraphs_;  // one at least
  std::vector<int32_t> begins_;        // where the paragraph with the same index begins
  mutable std::vector<Lines> lines_;   // of the paragraph with the same index
  int32_t size_ = 0;
  Selection left_;  // by selectForNow
};

}  // namespace vr::textEngine

// What Unicode says about setting a text, whatever its font: whether a glyph for each character will do,
// which characters belong together, and in which order they stand on a line.
//
// A cluster is what a reader takes for one letter: a base with its accents and vowel signs, or an Indic
// syllable. Places in a text are bytes.
#pragma once
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

namespace vr {

// ---- Plain text, and the other

// Answers true for marks, for letters that join, combine or run from right to left, and for the characters
// that steer these. A text without any is plain: one glyph for each character, from left to right.
bool needsShaping(char32_t);
bool needsShaping(std::string_view text);

// ---- Clusters

size_t clusterEnd(std::string_view text, size_t start);  // The start must lie before the end of the text.
std::vector<size_t> clusterEnds(std::string_view text);
// How many columns the text takes in a font whose letters are equally wide: ideographs and the like take two.
int64_t columnsOf(std::string_view text);

// Answers the length of the longest beginning, or end, that has whole clusters and passes the test; 0 if
// there is none. The test sees each part alone, since letters change their form where a word is cut.
using FitTest = std::function<bool(std::string_view part)>;
size_t fittingBeginning(std::string_view text, const FitTest&);
size_t fittingEnd(std::string_view text, const FitTest&);

// ---- Directions

enum class TextDirection { LeftToRight, RightToLeft };

// Answers the direction of the first letter that has one, which is that of a paragraph that begins so.
std::optional<TextDirection> directionOf(std::string_view text);
// Answers an invisible character. Put before a line or a piece of one, it gives that its direction.
std::string_view directionMark(TextDirection);

struct DirectedRun {
  size_t from = 0, to = 0;
  TextDirection direction = TextDirection::LeftToRight;
};
// Cuts a line by the bidirectional algorithm, and answers its runs from left to right.
std::vector<DirectedRun> visualRuns(std::string_view line);

}  // namespace vr

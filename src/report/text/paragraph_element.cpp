/*
 * Cuts a text into segments, gives each boundary a running width in twips and finds how much of a
 * segment fits into a given width. Measure analyses first if need be, then adds up the widths from
 * boundary to boundary. A new font or spacing drops the measures alone, while ResetAnalysis drops
 * the boundaries too. Widths come from the font's advances, or from a count of cells when a
 * character spacing is set.
 */
#include "report/text/paragraph_element.h"

#include "platform/base/text.h"
#include "platform/draw/beginnings.h"
#include "platform/draw/scripts.h"
#include "report/text/line_runs.h"
#include "report/text/line_width.h"

namespace vr {
namespace {

// The static table lets a reference be returned when there is no font.
const Advances& advancesOf(const LogicalFont* font) {
  static const Advances kNone;
  return font ? font->GetAdvances() : kNone;
}

}  // namespace

int32_t RDParagraphElement::GetTextLength() const {
  return int32_t(characterCount(text_));
}

void RDParagraphElement::SetFont(const RDFontColour& look) {
  // The caller may pass what GetFontColour answered, which is look_ itself.
  if (&look != &look_) look_ = look;
  ResetMeasures();
}

void RDParagraphElement::SetFont(LogicalFont* font) {
  look_.SetFont(font);
  ResetMeasures();
}

const FontMetrics& RDParagraphElement::GetFontMetrics() const {
  static constexpr FontMetrics kNone;
  return look_.GetFont() ? look_.GetFont()->GetMetrics() : kNone;
}

void RDParagraphElement::SetCharacterSpacing(int32_t spacing) {
  characterSpacing_ = spacing;
  ResetMeasures();
}

void RDParagraphElement::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  look_.GetUsedFields(fields, walk);
}

// ---- Segments

ErrorCode RDParagraphElement::Analyse() {
  // Boundary 0 exists even for an empty text, so an empty vector means not analysed. This also
  // keeps Measure from cutting up what takeAsOneSegment has set.
  if (!boundaries_.empty()) return 0;
  constexpr size_t kUsualSegmentLength = 3;
  boundaries_.reserve(2 + text_.size() / kUsualSegmentLength);
  boundaries_.emplace_back();
  uint32_t gaps = 0;
  const TextSegments segments(text_);
  for (size_t at = 0; at < text_.size();) {
    const auto [kind, end] = segments.from(at);
    at = end;
    // The size before the push is the number of this segment: in "to be\t\r" the tab gets 4 and
    // the line break 5.
    if (kind == SegmentKind::Tab || kind == SegmentKind::LineBreak)
      stops_.push_back(uint32_t(boundaries_.size()));
    gaps += kind == SegmentKind::Space;
    boundaries_.push_back({0, uint32_t(at), gaps, kind});
  }
  return 0;
}

// The whole text becomes one word, even with blanks or tabs in it, and stops_ stays empty. The
// same text again keeps its boundaries and widths.
void RDParagraphElement::takeAsOneSegment(std::string text) {
  if (!boundaries_.empty() && text == text_) return;
  ResetAnalysis();
  text_ = std::move(text);
  boundaries_.emplace_back();
  if (!text_.empty()) boundaries_.push_back({.offset = uint32_t(text_.size())});
}

void RDParagraphElement::ResetAnalysis() {
  boundaries_.clear();
  stops_.clear();
  ResetMeasures();
}

// A tab counts as a blank until its stop is known.
void RDParagraphElement::Measure() {
  if (measured_) return;
  // Not a field's own Analyse, which would ask for its display text again.
  static_cast<void>(RDParagraphElement::Analyse());
  for (size_t i = 1; i < boundaries_.size(); ++i) {
    const TextBoundary& before = boundaries_[i - 1];
    TextBoundary& end = boundaries_[i];
    end.width = before.width;
    if (end.kind == SegmentKind::Tab)
      end.width += HasFixedPitch() ? characterSpacing_ : characterWidth(' ');
    else if (end.kind != SegmentKind::LineBreak)
      end.width += TextWidth(before.offset, end.offset);
  }
  measured_ = true;
}

// In "to be\t\r", 0 leads to 4, behind the tab. From 4 the answer is 4 again, as the line break is
// next, so the caller has to step over the break itself.
uint32_t RDParagraphElement::FindRunEnd(uint32_t from) const {
  const auto stop = std::ranges::upper_bound(stops_, from);
  if (stop == stops_.end()) return GetLastBoundary();
  return boundaries_[*stop].kind == SegmentKind::Tab ? *stop : *stop - 1;
}

// ---- Within a segment

int64_t RDParagraphElement::characterWidth(char32_t c) const {
  const Advances& advances = advancesOf(look_.GetFont());
  Advances::Sum sum;
  advances.add(sum, c);
  return advances.width(sum);
}

int64_t RDParagraphElement::TextWidth(uint32_t from, uint32_t to) const {
  const std::string_view piece = std::string_view(text_).substr(from, to - from);
  if (!HasFixedPitch()) return advancesOf(look_.GetFont()).width(piece);
  const size_t cells = needsShaping(piece) ? clusterEnds(piece).size() : characterCount(piece);
  return int64_t(cells) * characterSpacing_;
}

// Offsets are bytes of the whole text. Shaped text is cut between clusters, other text between
// characters.
uint32_t RDParagraphElement::FitFromStart(uint32_t from, uint32_t to, int64_t limit) const {
  const Advances& advances = advancesOf(look_.GetFont());
  const auto fitting = [&](std::string_view piece) {
    if (needsShaping(piece)) {
      const size_t length = fittingBeginning(piece, [&](std::string_view part) {
        return TextWidth(from, uint32_t(from + part.size())) <= limit;
      });
      return std::max(length, clusterEnd(piece, 0));
    }
    Advances::Sum sum;
    size_t length = 0;
    for (int64_t count = 1; length < piece.size(); ++count) {
      size_t end = length;
      advances.add(sum, nextCharacter(piece, end));
      // The first character is taken even if it is too wide, so that a caller gets ahead. With a
      // spacing of 100 and a limit of 250, the third makes 300 and two remain.
      if (count > 1 && (HasFixedPitch() ? count * characterSpacing_ : advances.width(sum)) > limit) break;
      length = end;
    }
    return length;
  };
  size_t length = 0;
  tryBeginnings(std::string_view(text_).substr(from, to - from), [&](std::string_view beginning) {
    length = fitting(beginning);
    return length < beginning.size() / 2;  // far from where the beginning was cut
  });
  return uint32_t(from + length);
}

// Unlike FitFromStart, this may answer "to" itself, when not even the last character fits.
uint32_t RDParagraphElement::FitFromEnd(uint32_t from, uint32_t to, int64_t limit) const {
  if (const auto piece = std::string_view(text_).substr(from, to - from); needsShaping(piece)) {
    const size_t length = fittingEnd(
        piece, [&](std::string_view part) { return TextWidth(uint32_t(to - part.size()), to) <= limit; });
    return uint32_t(to - length);
  }
  const Advances& advances = advancesOf(look_.GetFont());
  Advances::Sum sum;
  size_t fitting = to;
  for (int64_t count = 1; fitting > from; ++count) {
    const size_t start = std::max<size_t>(characterStart(text_, fitting - 1), from);
    size_t end = start;
    advances.add(sum, nextCharacter(text_, end));
    if ((HasFixedPitch() ? count * characterSpacing_ : advances.width(sum)) > limit) break;
    fitting = start;
  }
  return uint32_t(fitting);
}

int32_t RDParagraphElement::ComputePositions(uint32_t from, uint32_t to,
                                             std::vector<int32_t>& advances) const {
  advances.assign(to - from, 0);
  int32_t firstInset = 0;
  size_t previous = 0;
  // Each advance runs from one character's left edge to the next one's. With cells of 200 and
  // widths of 100 and 60, the insets are 50 and 70: the first advance is 150 + 70 = 220, the
  // second 130, and 50 is answered. Bytes inside a character keep 0.
  for (size_t at = from; at < to;) {
    const size_t index = at - from;
    const auto inset = int32_t((characterSpacing_ - characterWidth(nextCharacter(text_, at))) / 2);
    advances[index] = toTwips(int64_t(characterSpacing_) - inset);
    if (index)
      advances[previous] = toTwips(int64_t(advances[previous]) + inset);
    else
      firstInset = inset;
    previous = index;
  }
  return firstInset;
}

int32_t widthOfLine(std::string_view text, const LogicalFont& font) {
  const TextSegments segments(text);
  int64_t width = 0;
  for (size_t at = 0; at < text.size();) {
    const size_t end = segments.from(at).end;
    width += font.GetAdvances().width(text.substr(at, end - at));
    at = end;
  }
  // Segments rounded one by one may add up to less than the whole, or to more; the greater width
  // holds both.
  return toTwips(std::max<int64_t>(width, font.GetAdvances().width(text)));
}

}  // namespace vr

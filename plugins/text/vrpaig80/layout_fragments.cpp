// Places the text of one line. Between two tabs, text that needs shaping stands in the order of its
// directions; blanks at the end of the line follow the text and push nothing aside.
#include <algorithm>
#include <cstdlib>
#include <span>

#include "platform/base/text.h"
#include "platform/draw/scripts.h"
#include "plugins/text/vrpaig80/layout.h"

namespace vr::textEngine {
namespace {

// Turns the segments of one line into pieces with a left edge and a width, and answers where a
// caret stands in a piece. fragmentsOf() picks the segments that the line touches, cuts those that
// reach over its ends, and hands them to a LinePlacer. That gathers text until a tab or finish()
// comes, because the order from left to right is known only for a whole stretch. xOf() and
// offsetAt() need pieces that are already placed.
constexpr std::string_view kEmbedLetter = "\uFFFC";

// The first run that has a direction decides for the whole paragraph, so a line that begins with
// text of the other direction still gets the same one as its neighbours.
TextDirection directionOf(const Paragraph& paragraph) {
  for (const Run& run : paragraph.runs)
    if (const auto direction = vr::directionOf(run.text)) return *direction;
  return TextDirection::LeftToRight;
}

// The bytes [from, to) of the fragment's own text.
Fragment partOf(const Fragment& whole, size_t from, size_t to) {
  if (whole.run->embed) return whole;
  Fragment part = whole;
  part.from = whole.from + uint32_t(from);
  part.to = whole.from + uint32_t(to);
  part.begin += int32_t(characterCount(whole.text().substr(0, from)));
  part.end = part.begin + int32_t(characterCount(part.text()));
  // Only a real cut is measured again. Of 11 bytes, [0, 5) is measured, and [0, 11) keeps the
  // width that the segments gave.
  part.width = from || to < whole.text().size() ? widthOf(*whole.run->style, part.text()) : whole.width;
  return part;
}

std::vector<Fragment> inOrder(std::span<const Fragment> fragments, TextDirection ofLine) {
  std::string text(directionMark(ofLine));  // Belongs to no fragment, and so drops out again.
  std::vector<size_t> starts;
  for (const Fragment& fragment : fragments) {
    starts.push_back(text.size());
    text += fragment.run->embed ? kEmbedLetter : fragment.text();
  }
  starts.push_back(text.size());

  std::vector<Fragment> ordered;
  for (const DirectedRun& run : visualRuns(text)) {
    const auto first = std::ptrdiff_t(ordered.size());
    for (size_t i = 0; i < fragments.size(); ++i) {
      // A directed run may cover several fragments, and a fragment may lie in several runs. With
      // starts 3, 8, 12 and a run [6, 12), the first fragment gives its bytes [3, 5) and the
      // second [0, 4).
      const size_t from = std::max(run.from, starts[i]), to = std::min(run.to, starts[i + 1]);
      if (from >= to) continue;
      ordered.push_back(partOf(fragments[i], from - starts[i], to - starts[i]));
      ordered.back().fromRight = run.direction == TextDirection::RightToLeft;
    }
    // The parts were added in reading order, but here the first one stands rightmost. Only those
    // of this run are turned round.
    if (run.direction == TextDirection::RightToLeft) std::reverse(ordered.begin() + first, ordered.end());
  }
  return ordered;
}

class LinePlacer {
 public:
  LinePlacer(const Paragraph& paragraph, const Lines& lines, const Line& line)
      : lines_(lines),
        line_(line),
        direction_(lines.shaped ? directionOf(paragraph) : TextDirection::LeftToRight),
        x_(int64_t(line.left) + line.shift) {}

  void add(Fragment fragment) {
    if (fragment.kind != SegmentKind::Tab) {
      (fragment.begin < line_.textEnd ? text_ : blanks_).push_back(fragment);
      return;
    }
    // Text before a tab gets no extra width; only the stretch behind the last tab is justified.
    placeText(0);
    fragment.left = x_;
    // The places in tabs don't include the shift. With a shift of 100 and a place of 1440, a tab
    // that begins at 600 ends at 1540 and is 940 wide. When tabs has run out, the width is 0.
    if (tab_ < line_.tabs.size()) x_ = int64_t(line_.shift) + line_.tabs[tab_++];
    fragment.width = x_ - fragment.left;
    placed_.push_back(fragment);
  }

  std::vector<Fragment> finish() {
    placeText(line_.gapExtra);
    return std::move(placed_);
  }

 private:
  void placeText(int32_t gapExtra) {
    const int64_t left = x_;
    for (Fragment& fragment : lines_.shaped ? inOrder(text_, direction_) : text_) {
      if (fragment.kind == SegmentKind::Space) fragment.width += gapExtra;
      place(fragment);
    }
    text_.clear();
    int64_t leftOfText = left;
    for (Fragment& blank : blanks_) {
      blank.fromRight = direction_ == TextDirection::RightToLeft;
      if (!blank.fromRight) {
        place(blank);
        continue;
      }
      // Such blanks go leftwards from where the text began, and x_ stays. If that was 500, two
      // blanks of 60 stand at 440 and 380.
      blank.left = leftOfText -= blank.width;
      placed_.insert(placed_.begin(), blank);
    }
    blanks_.clear();
  }

  void place(Fragment& fragment) {
    fragment.left = x_;
    x_ += fragment.width;
    placed_.push_back(fragment);
  }

  const Lines& lines_;
  const Line& line_;
  const TextDirection direction_;
  std::vector<Fragment> text_, blanks_;  // since the last tab
  std::vector<Fragment> placed_;
  int64_t x_;
  size_t tab_ = 0;
};

}  // namespace

int64_t Fragment::xOf(int32_t offset) const {
  int64_t fromBegin = offset >= end ? width : 0;
  if (offset > begin && offset < end && !run->embed) {
    size_t bytes = 0;
    for (int32_t i = begin; i < offset; ++i) nextCharacter(text(), bytes);
    fromBegin = widthOf(*run->style, text().substr(0, bytes));
  }
  // From the right the distance is mirrored: left 100, width 50 and a measured 20 give 130 instead
  // of 120.
  return fromRight ? left + width - fromBegin : left + fromBegin;
}

int32_t Fragment::offsetAt(int64_t x) const {
  if (run->embed || kind == SegmentKind::Tab)
    return std::abs(x - xOf(begin)) <= std::abs(x - xOf(end)) ? begin : end;
  int32_t nearest = begin, offset = begin;
  size_t from = 0;
  // Offsets within a cluster are no candidates. A tie keeps the earlier place, and empty text
  // gives begin.
  for (size_t to : clusterEnds(text())) {
    offset += int32_t(characterCount(text().substr(from, to - from)));
    from = to;
    if (std::abs(x - xOf(offset)) < std::abs(x - xOf(nearest))) nearest = offset;
  }
  return nearest;
}

std::vector<Fragment> fragmentsOf(const Paragraph& paragraph, const Lines& lines, size_t index) {
  const Line& line = lines.lines[index];
  // The last segment is only an end mark: its begin ends the paragraph, and its left gives the
  // width of the segment before it.
  const std::span segments(lines.segments.begin(), lines.segments.end() - 1);
  const int32_t end =
      index + 1 < lines.lines.size() ? lines.lines[index + 1].begin : lines.segments.back().begin;
  LinePlacer placer(paragraph, lines, line);
  // The line starts in the last segment that begins at or before it. With begins 0, 5, 9 and a
  // line from 7, the search gives 2 and the loop starts at 1.
  auto next =
      std::ranges::upper_bound(lines.segments, line.begin, {}, &Segment::begin) - lines.segments.begin();
  for (size_t i = size_t(next) - 1; i < segments.size() && segments[i].begin < end; ++i) {
    const Segment &segment = segments[i], &behind = lines.segments[i + 1];
    Fragment whole{
        &paragraph.runs[segment.run], segment.from, segment.to, segment.begin, behind.begin, segment.kind};
    whole.width = behind.left - segment.left;
    const auto bytesTo = [&](int32_t offset) {
      size_t bytes = 0;
      for (int32_t at = whole.begin; at < offset && bytes < whole.text().size(); ++at)
        nextCharacter(whole.text(), bytes);
      return bytes;
    };
    const bool isCut = segment.begin < line.begin || behind.begin > end;
    placer.add(isCut ? partOf(whole, bytesTo(line.begin), bytesTo(end)) : whole);
  }
  return placer.finish();
}

}  // namespace vr::textEngine

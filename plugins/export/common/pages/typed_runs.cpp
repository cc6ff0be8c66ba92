#include "plugins/export/common/pages/typed_runs.h"

#include "framework/draw/scale.h"

namespace vr {
namespace {

constexpr int32_t kRounding = 2;  // twips

bool isNear(int64_t a, int64_t b) {
  return std::abs(a - b) <= kRounding;
}

// Whether the text can stand among words that are read from the right: blanks and numbers look the same.
bool standsFromRight(const TypedRun& run) {
  constexpr std::string_view kDigits = "0123456789", kWithinNumbers = "0123456789.,:/-";
  const std::string& text = run.text;
  return run.rightToLeft || text.find_first_not_of(' ') == text.npos ||
         (kDigits.find(text.front()) != text.npos && kDigits.find(text.back()) != text.npos &&
          text.find_first_not_of(kWithinNumbers) == text.npos);
}

// Puts both texts together in the order in which they are read, if they look as they did apart.
bool joins(TypedRun& left, const TypedRun& right) {
  const bool fromRight = left.rightToLeft || right.rightToLeft;
  if (left.font != right.font || left.isSpaced || right.isSpaced ||
      (fromRight && !(standsFromRight(left) && standsFromRight(right))))
    return false;
  // A gap stands for one blank, which is `wider` than the font's. One of more than three times the font's
  // size is none. All blanks of a run are equally wide, so a run with wide ones takes nothing without a gap.
  const int64_t gap = int64_t(right.x) - left.end(), wider = gap - left.font->blank;
  const bool hasBlanks = left.text.find(' ') != std::string::npos;
  std::string between;
  if (!isNear(gap, 0) || left.widerBlanks) {
    if (wider < -kRounding || wider > left.font->font.size * 3 || right.text.find(' ') != std::string::npos ||
        (hasBlanks && !isNear(left.widerBlanks, wider)))
      return false;
    between = ' ';
    left.widerBlanks = int32_t(wider);
  }
  left.text = fromRight ? right.text + between + left.text : left.text + between + right.text;
  left.width = int32_t(right.end() - left.x);
  left.rightToLeft = fromRight;
  left.place = std::min(left.place, right.place);
  return true;
}

}  // namespace

void dropBlanksAtEnd(TypedRun& run) {
  const size_t length = run.text.find_last_not_of(' ') + 1;
  run.width -= int32_t(run.text.size() - length) * run.font->blank;
  run.text.resize(length);
}

// Behind a blank, a justified line may leave more room than its cell has.
bool isFollowed(const TypedRun& letter, const TypedRun& next) {
  return letter.cellWidth && next.cellWidth && letter.place == next.place &&
         (letter.text == " " || isNear(letter.end(), next.left()));
}

std::vector<TypedRun> runsOf(const PageLine& line, const FontTable& fonts, LongNumbers numbers) {
  std::vector<TypedRun> runs;
  for (size_t i = 0; i < line.texts.size(); ++i) {
    const PageText& text = line.texts[i];
    const bool isWhole = numbers == LongNumbers::Whole && !text.number.empty();
    const std::string& shown = isWhole ? text.number : text.text;
    if (shown.empty()) continue;
    TypedRun run{text.x, text.width, &fonts[text.font], shown, 0, text.rightToLeft, text.place};
    if (text.cellWidth) {
      run.isSpaced = true;
      if (text.rightToLeft)  // Takes off the room behind the letter in its cell.
        run.width -= text.cellWidth - text.width;
      else
        run.cellWidth = text.cellWidth;
    }
    // The blanks of a justified line are a part of the gap that follows them.
    if (!run.cellWidth && i + 1 < line.texts.size() && line.texts[i + 1].x > run.end() + kRounding)
      dropBlanksAtEnd(run);
    if (run.text.empty()) continue;
    if (runs.empty() || !joins(runs.back(), run)) runs.push_back(std::move(run));
  }
  return runs;
}

Anchor anchorOf(const std::vector<TypedRun>& runs, const Rect& box) {
  if (runs.empty()) return Anchor::Left;
  const int64_t before = runs.front().left() - box.left, behind = int64_t(box.right) - runs.back().end();
  if (before < -kRounding && isNear(behind, 0)) return Anchor::Right;  // too long for the box
  if (before <= kRounding) return Anchor::Left;
  return isNear(before, behind) ? Anchor::Center : before < behind ? Anchor::Left : Anchor::Right;
}

Rect uprightBoxOf(const PageObject& object) {
  if (!object.rotation) return object.textBox;
  QMRotation rotation;
  rotation.Set(object.textBox, object.rotation);
  return rotation.UnrotateRect(object.textBox);
}

}  // namespace vr

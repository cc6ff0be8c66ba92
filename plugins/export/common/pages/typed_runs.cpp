#include "plugins/export/common/pages/typed_runs.h"

#include "framework/draw/scale.h"

namespace vr {
namespace {

constexpr int32_t kRounding = 2;  // twips

bool isNear(int64_t a, int64_t b) {
  return std::abs(a - b) <= kRounding;
}

// Puts the text behind those before, if both together look as they did apart.
bool joins(TypedRun& before, const TypedRun& next) {
  if (before.font != next.font || before.rightToLeft || next.rightToLeft) return false;
  const int64_t gap = int64_t(next.x) - before.end(), wider = gap - before.font->blank;
  const bool hasBlanks = before.text.find(' ') != std::string::npos;
  if (isNear(gap, 0) && !before.widerBlanks) {
    before.text += next.text;
  } else if (wider >= -kRounding && wider <= before.font->font.size * 3 &&
             next.text.find(' ') == std::string::npos && (!hasBlanks || isNear(before.widerBlanks, wider))) {
    before.text += ' ' + next.text;
    before.widerBlanks = int32_t(wider);
  } else {
    return false;
  }
  before.width = int32_t(next.end() - before.x);
  return true;
}

}  // namespace

std::vector<TypedRun> runsOf(const PageLine& line, const FontTable& fonts, LongNumbers numbers) {
  std::vector<TypedRun> runs;
  for (const PageText& text : line.texts) {
    if (text.text.empty()) continue;
    const bool isWhole = numbers == LongNumbers::Whole && !text.number.empty();
    TypedRun run{text.x, text.width,      &fonts[text.font], isWhole ? text.number : text.text,
                 0,      text.rightToLeft};
    if (runs.empty() || !joins(runs.back(), run)) runs.push_back(std::move(run));
  }
  return runs;
}

Anchor anchorOf(const std::vector<TypedRun>& runs, const Rect& box) {
  if (runs.empty()) return Anchor::Left;
  const int64_t before = int64_t(runs.front().x) - box.left, behind = int64_t(box.right) - runs.back().end();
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

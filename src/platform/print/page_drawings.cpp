/*
 * Records drawing calls and plays them back later on a PdfTarget, in the same order. Each call
 * adds a step to steps_ and, unless it begins or ends a page, its arguments to the list of its
 * kind; drawOn walks the steps with one iterator for each list. Arrays behind spans are copied
 * into memory_, so the caller's may vanish after the call. A step and its entry must therefore be
 * added together.
 */
#include "platform/print/page_drawings.h"

#include <cstring>

#include "platform/print/pdf_target.h"

namespace vr {

// The sides are widened before multiplying, as 50000 by 50000 pixels exceed an int. A single pixel
// that carries a JPEG of 300000 bytes counts as 300004.
size_t sizeInMemory(const Bitmap& picture) {
  const size_t pixels = size_t(picture.width()) * size_t(picture.height());
  return pixels * sizeof(uint32_t) + (picture.jpeg ? picture.jpeg->size() : 0);
}

// The copy is made byte by byte and no destructor runs for it, so T must be trivially copyable. It
// lives until clear().
template <class T>
std::span<const T> PageDrawings::keep(std::span<const T> values) {
  if (values.empty()) return {};
  size_ += values.size_bytes();
  void* copy = memory_.allocate(values.size_bytes(), alignof(T));
  memcpy(copy, values.data(), values.size_bytes());
  return {static_cast<const T*>(copy), values.size()};
}

PageDrawings::Outline PageDrawings::keep(const Path& path) {
  return {keep(std::span(path.verbs)), keep(std::span(path.points))};
}

// Taking the clip away is recorded as an empty entry, since drawOn moves on by one entry for each
// SetClip. The copied Clip holds its own boxes and paths, which are counted here because keep()
// does not see them.
void PageDrawings::setClip(const Clip* clip) {
  steps_.push_back(SetClip);
  clips_.push_back(clip ? std::optional(*clip) : std::nullopt);
  if (!clip) return;
  size_ += std::span(clip->boxes).size_bytes();
  for (const Path& path : clip->paths)
    size_ += std::span(path.verbs).size_bytes() + std::span(path.points).size_bytes();
}

void PageDrawings::fill(const Path& path, const Fill& fill) {
  steps_.push_back(FillArea);
  areas_.push_back({keep(path), fill});
}

void PageDrawings::stroke(const Path& path, const Stroke& stroke) {
  steps_.push_back(StrokeLine);
  lines_.push_back({keep(path), stroke});
  // Until this line the copied stroke still refers to the caller's dashes.
  lines_.back().stroke.dashes = keep(stroke.dashes);
}

void PageDrawings::text(const GlyphRun& run) {
  steps_.push_back(DrawText);
  // The copy's spans point at the caller's arrays, so each is replaced below.
  GlyphRun& kept = texts_.emplace_back(run);
  kept.glyphs = keep(run.glyphs);
  kept.positions = keep(run.positions);
  kept.characters = keep(run.characters);
  kept.clusters = keep(run.clusters);
  kept.rises = keep(run.rises);
  kept.font = nullptr;  // It is for metafiles.
}

void PageDrawings::picture(const Bitmap& pixels, Rect from, const Transform& to, uint32_t operation) {
  steps_.push_back(DrawPicture);
  pictures_.push_back({pixels, from, to, operation});
  size_ += sizeInMemory(pixels);
}

void PageDrawings::drawOn(PdfTarget& pages) const {
  auto clip = clips_.begin();
  auto area = areas_.begin();
  auto line = lines_.begin();
  auto text = texts_.begin();
  auto picture = pictures_.begin();
  Path path;
  // One Path serves all outlines and keeps its capacity; the result holds only until the next
  // call.
  auto pathOf = [&](const Outline& outline) -> const Path& {
    path.verbs.assign(outline.verbs.begin(), outline.verbs.end());
    path.points.assign(outline.points.begin(), outline.points.end());
    return path;
  };
  for (Step step : steps_) switch (step) {
      case BeginPage: pages.beginPage(); break;
      case EndPage: pages.endPage(); break;
      case SetClip:
        pages.setClip(*clip ? &**clip : nullptr);
        ++clip;
        break;
      case FillArea:
        pages.fill(pathOf(area->outline), area->fill);
        ++area;
        break;
      case StrokeLine:
        pages.stroke(pathOf(line->outline), line->stroke);
        ++line;
        break;
      case DrawText: pages.text(*text++); break;
      case DrawPicture:
        pages.picture(picture->pixels, picture->from, picture->to, picture->operation);
        ++picture;
        break;
    }
}

// The entries go before the memory that their spans refer to. All lists must be emptied along with
// the steps, or the next drawOn would pair steps with old entries.
void PageDrawings::clear() {
  steps_.clear();
  clips_.clear();
  areas_.clear();
  lines_.clear();
  texts_.clear();
  pictures_.clear();
  memory_.release();
  size_ = 0;
}

}  // namespace vr

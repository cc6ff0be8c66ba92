#include "platform/print/background_pages.h"

namespace vr {
namespace {

// The bytes of some pages of text. To wake the thread for less costs more time than it saves.
constexpr size_t kMuch = 1 << 16;
// To copy a picture of more bytes would cost too much memory. It is drawn at once.
constexpr size_t kLargePicture = 1 << 20;

}  // namespace

void BackgroundPages::beginPage() {
  isOpen_ = true;
  noted().beginPage();
}

void BackgroundPages::endPage() {
  isOpen_ = false;
  noted().endPage();
  handOverIfMuch();
}

void BackgroundPages::finish() {
  drawing_.Finish();
  draw(noted());
}

void BackgroundPages::discard() {
  try {
    drawing_.Finish();
  } catch (...) {  // Nobody wants these pages any more.
  }
  noted().clear();
  pages_.discardPage();
  isOpen_ = false;
}

void BackgroundPages::draw(PageDrawings& list) {
  list.drawOn(pages_);
  list.clear();
}

void BackgroundPages::handOverIfMuch() {
  if (noted().size() < kMuch) return;
  drawing_.Add([this, &list = noted()] { draw(list); });
  current_ = (current_ + 1) % lists_.size();  // The next list is drawn and empty, or Add would have waited.
}

void BackgroundPages::setClip(const Clip* clip) {
  noted().setClip(clip);
}

void BackgroundPages::fill(const Path& path, const Fill& fill) {
  if (!isOpen_) return;
  noted().fill(path, fill);
  handOverIfMuch();
}

void BackgroundPages::stroke(const Path& path, const Stroke& stroke) {
  if (!isOpen_) return;
  noted().stroke(path, stroke);
  handOverIfMuch();
}

void BackgroundPages::text(const GlyphRun& run) {
  if (!isOpen_) return;
  noted().text(run);
  handOverIfMuch();
}

void BackgroundPages::picture(const Bitmap& pixels, Rect from, const Transform& to, uint32_t operation) {
  if (!isOpen_) return;
  if (sizeInMemory(pixels) < kLargePicture) {
    noted().picture(pixels, from, to, operation);
    return handOverIfMuch();
  }
  finish();
  pages_.picture(pixels, from, to, operation);
}

}  // namespace vr

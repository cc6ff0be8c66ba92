/*
 * Loads pictures from the resources and cuts strips of them into equal parts that are found by
 * number. The parts are copies, so the strip may go afterwards. They sit in one Images object that
 * copies of a list share; a list without one counts 0 pictures, and adding to it fails.
 */
#include "platform/window/image_list.h"

#include <QImage>

#include "platform/draw/dc.h"
#include "platform/draw/pixel.h"
#include "platform/window/internal.h"
#include "platform/window/resource_picture.h"

namespace vr {

std::optional<Bitmap> LoadBitmap(std::string_view idOrName, FileKind kind) {
  return LoadBitmap(resources(), idOrName, kind);
}

std::optional<Bitmap> LoadBitmap(const Resources& from, std::string_view idOrName, FileKind kind) {
  const std::string* file = from.file(kind, idOrName);
  QImage picture;
  if (!file || !picture.loadFromData(reinterpret_cast<const uchar*>(file->data()), int(file->size())))
    return {};
  return fromQt(picture);
}

struct CImageList::Images {
  Size size;
  std::vector<Bitmap> all;
};

CImageList::CImageList(Size s) : images_(std::make_shared<Images>()) {
  images_->size = s;
}
CImageList::CImageList(std::string_view idOrName, int width, Color mask) {
  auto strip = LoadBitmap(idOrName);
  // images_ stays null here, so the new list tests false.
  if (!strip) return;
  *this = CImageList(Size{width, strip->height()});
  Add(*strip, mask);
}

static Bitmap partOf(const Bitmap& from, int left, Size size) {
  Bitmap part(size.cx, size.cy);
  for (int y = 0; y < size.cy; ++y) {
    // How many pixels of this row the source has: from a source 10 wide, a part 16 wide at left 0
    // gets 10, and the other 6 stay 0, which is transparent.
    int there = y < from.height() ? std::clamp(from.width() - left, 0, size.cx) : 0;
    std::fill_n(part.row(y), size.cx, 0);
    if (there) std::copy_n(from.row(y) + left, there, part.row(y));
  }
  return part;
}

int CImageList::Add(const Bitmap& strip, std::optional<Color> mask) {
  // With a width of 0 the loop below would stay at left 0 for ever.
  if (!images_ || images_->size.cx <= 0) return -1;
  // The count so far is the number of the first new picture. A strip 40 wide gives two pictures of
  // 16, and its last 8 columns are dropped.
  int first = GetImageCount();
  // A strip that is narrower than one picture still gives one; the rest of it is transparent.
  for (int left = 0; left == 0 || left + images_->size.cx <= strip.width(); left += images_->size.cx) {
    Bitmap b = partOf(strip, left, images_->size);
    for (int y = 0; y < b.height() && mask; ++y)
      for (uint32_t* p = b.row(y); p != b.row(y) + b.width(); ++p)
        if (colorOfPixel(*p) == *mask) *p = 0;
    images_->all.push_back(std::move(b));
  }
  return first;
}
bool CImageList::Replace(int image, const Bitmap& b) {
  if (!GetImage(image)) return false;
  // A larger picture is cut at the right and bottom, a smaller one filled up; no mask applies.
  images_->all[size_t(image)] = partOf(b, 0, images_->size);
  return true;
}
bool CImageList::Remove(int image) {
  // Any negative number clears the list, even an empty one; other numbers must exist.
  if (!images_ || (image >= 0 && !GetImage(image))) return false;
  if (image < 0)
    images_->all.clear();
  else
    images_->all.erase(images_->all.begin() + image);
  return true;
}
int CImageList::GetImageCount() const {
  return images_ ? int(images_->all.size()) : 0;
}
Size CImageList::GetImageSize() const {
  return images_ ? images_->size : Size{};
}
// The pointer leads into the shared vector, so Add() or Remove() through any copy of the list can
// leave it dangling.
const Bitmap* CImageList::GetImage(int image) const {
  return image >= 0 && image < GetImageCount() ? &images_->all[size_t(image)] : nullptr;
}
bool CImageList::Draw(CDC& dc, int image, Point at) const {
  const Bitmap* b = GetImage(image);
  if (b)
    dc.DrawBitmap(*b, {at.x, at.y, at.x + b->width(), at.y + b->height()}, {0, 0, b->width(), b->height()});
  return b != nullptr;
}

}  // namespace vr

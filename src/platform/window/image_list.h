// Pictures of one size that controls show by their numbers.
#pragma once
#include <memory>
#include <optional>
#include <string_view>

#include "platform/draw/bitmap.h"
#include "platform/res/resource.h"

namespace vr {

class CDC;

// A picture of the resources, by its id or name.
std::optional<Bitmap> LoadBitmap(std::string_view idOrName, FileKind = FileKind::Picture);

// The state of an item in a tree or table holds the number of its state image, 0 for none.
inline constexpr uint32_t kStateImages = 0xF000;
constexpr int stateImageOf(uint32_t state) {
  return int((state & kStateImages) >> 12);
}
constexpr uint32_t INDEXTOSTATEIMAGEMASK(int image) {
  return uint32_t(image) << 12 & kStateImages;
}

// Copies share their pictures: a control that was given a list shows also what is added to it later, and
// keeps the pictures when the program's list is gone.
class CImageList {
 public:
  CImageList() = default;
  explicit CImageList(Size);  // Makes an empty list for pictures of this size.
  // A picture of the resources holds them side by side, each so wide. What has the colour of the mask is
  // transparent.
  CImageList(std::string_view idOrName, int width, Color mask);
  explicit operator bool() const { return images_ != nullptr; }

  int Add(const Bitmap&,
          std::optional<Color> mask = {});  // all that lie side by side; answers the first one's number
  bool Replace(int image, const Bitmap&);
  bool Remove(int image);  // the numbers after it move up; -1: all
  int GetImageCount() const;
  Size GetImageSize() const;
  const Bitmap* GetImage(int image) const;  // null when there is none
  bool Draw(CDC&, int image, Point) const;

 private:
  struct Images;
  std::shared_ptr<Images> images_;
};

}  // namespace vr

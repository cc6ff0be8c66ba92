// The picture of an object, kept beside its data so that it can be shown without its program.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "platform/draw/bitmap.h"
#include "platform/draw/metafile.h"
#include "platform/ole/ole.h"

namespace vr {

enum : uint32_t { DVASPECT_CONTENT = 1, DVASPECT_THUMBNAIL = 2, DVASPECT_ICON = 4, DVASPECT_DOCPRINT = 8 };

struct Presentation {
  ClipFormat format = 0;  // CF_DIB, CF_METAFILEPICT or CF_ENHMETAFILE; others are kept, but not drawn
  uint32_t aspect = DVASPECT_CONTENT;
  Size extent;       // hundredths of a millimetre
  std::string data;  // CF_METAFILEPICT: a placeable metafile
};
std::optional<Presentation> readPresentation(
    std::string_view stream);  // a cache stream; its data may be damaged
std::string writePresentation(const Presentation&);

// Converts from and to a picture file: a bitmap or a metafile of any age, with or without its file header.
std::optional<Presentation> readPictureFile(std::string_view);
std::string writePictureFile(const Presentation&);

// An old metafile gets the header that tells its size; one that has it stays.
std::string placeable(std::string_view oldMetafile, Size hundredthsOfMillimetre);
Presentation presentationOf(const Bitmap&);
Size twipsOfExtent(Size hundredthsOfMillimetre);

class DecodedPresentation {
 public:
  // Answers null if the picture is unknown or damaged.
  static std::shared_ptr<const DecodedPresentation> of(const Presentation&);
  void Draw(CDC&, Rect) const;
  Bitmap bitmap() const;  // a metafile is drawn at 96 dots an inch

 private:
  explicit DecodedPresentation(std::variant<Bitmap, Metafile> p) : picture_(std::move(p)) {}
  std::variant<Bitmap, Metafile> picture_;
};

}  // namespace vr

// An OLE object block, as databases hold them. Numbers are little-endian.
//
//   0     2 bytes   0x15 0x1C
//   10    2 bytes   the length of the class name
//   14    2 bytes   where the class name begins
//   behind it       the object as OLE 1.0 stored it
//   last  4 bytes   a trailer
#include "framework/picture/block_picture.h"

#include "framework/draw/draw_context.h"
#include "framework/picture/global_dib.h"
#include "framework/picture/picture_file.h"
#include "platform/draw/bytes.h"
#include "platform/draw/dc.h"
#include "platform/ole/ole1.h"
#include "platform/ole/stored_object.h"

namespace vr {
namespace {

class DibPicture final : public BlockPicture {
 public:
  // Attach may raise a low resolution, and does so in a copy if others hold the block, so the
  // caller's block stays as it was.
  explicit DibPicture(Block block) { dib_.Attach(std::move(block)); }
  bool GetSize(Size& twips) const override {
    twips = dib_.GetSize();
    return true;
  }
  bool Draw(QMDrawContext& context, const Rect& twips) const override {
    return context.DrawBitmap(dib_, twips);
  }
  Block CopyDib() const override { return dib_.Duplicate(); }

 private:
  GlobalDib dib_;
};

// Shows the picture that is stored with the object; its program is never started.
class OlePicture final : public BlockPicture {
 public:
  // The object must not be null, since it is asked at once for its presentation. object_ has to be
  // declared before isBlank_: members are set in that order, and the parameter is empty once it
  // has been moved from.
  explicit OlePicture(std::unique_ptr<StoredObject> object)
      : object_(std::move(object)), isBlank_(!object_->presentation()) {}
  bool GetSize(Size& twips) const override {
    // Without an extent the size is that of an empty Size, and false tells the caller not to rely
    // on it.
    const auto extent = object_->extent();
    twips = twipsOfExtent(extent.value_or(Size{}));
    return extent.has_value();
  }
  bool Draw(QMDrawContext& context, const Rect& twips) const override {
    CDC* dc = context.GetDC();
    // An object without a presentation paints nothing and still counts as drawn; only a missing DC
    // gives false.
    if (dc && !isBlank_) object_->Draw(*dc, context.TwipsRectToDevice(twips));
    return dc != nullptr;
  }
  Block CopyDib() const override {
    const auto dib = object_->data(CF_DIB);
    return dib ? makeBlock(*dib) : nullptr;
  }

 private:
  std::unique_ptr<StoredObject> object_;
  bool isBlank_;
};

class DecodedPicture final : public BlockPicture {
 public:
  explicit DecodedPicture(PictureFile file) : file_(std::move(file)) {}
  bool GetSize(Size& twips) const override {
    twips = file_.GetSize();
    return true;
  }
  bool Draw(QMDrawContext& context, const Rect& twips) const override {
    const Bitmap& bitmap = file_.GetBitmap();
    if (CDC* dc = context.GetDC())
      dc->DrawBitmap(bitmap, context.TwipsRectToDevice(twips), {0, 0, bitmap.width(), bitmap.height()});
    return true;
  }
  Block CopyDib() const override { return file_.MakeDib(); }

 private:
  PictureFile file_;
};

// Empty: there is none.
std::string_view ExtractOleStream(Bytes block) {
  constexpr size_t kNameLengthAt = 10, kNameOffsetAt = 14, kTrailer = 4;
  // With the name at 20 and 8 bytes long the object begins at 28; from a block of 100 bytes, 100 -
  // 28 - 4 = 68 are handed on. The sum is made in size_t, so two large 16-bit numbers do not wrap.
  const size_t start = size_t(block.u16(kNameOffsetAt)) + block.u16(kNameLengthAt);
  // This check must precede the subtraction below, which would otherwise wrap to a huge length.
  if (!start || start + kTrailer > block.size()) return {};
  return block.part(start, block.size() - start - kTrailer);
}

std::unique_ptr<StoredObject> LoadOleObjectFromBlock(const Block& block) {
  // Each step needs the one before: the storage is made, the conversion fills it, and the object
  // is loaded from it. The first failure ends the chain.
  ComPtr<IStorage> storage;
  std::unique_ptr<StoredObject> object;
  if (failed(StgCreateInMemory(storage)) ||
      failed(OleConvertOLESTREAMToIStorage(ExtractOleStream(Bytes(bytesOf(block))), *storage)) ||
      failed(StoredObject::load(storage, object)))
    return nullptr;
  return object;
}

}  // namespace

bool IsSupportedPicture(const Block& block) {
  return IsValidDib(block) || IsOleObjectBlock(block) || DecodeImageBlock(block);
}

bool IsOleObjectBlock(const Block& block) {
  return bytesOf(block).starts_with("\x15\x1C");
}

bool DecodeImageBlock(const Block& block) {
  return isPicture(bytesOf(block));
}

std::unique_ptr<BlockPicture> CreatePictureFromBlock(const Block& block) {
  if (IsValidDib(block)) return std::make_unique<DibPicture>(block);
  // The first two bytes choose one reader for good: an OLE block that fails to load is not tried
  // as a picture file.
  return IsOleObjectBlock(block) ? CreatePictureFromOleObject(block) : CreateDecodedPicture(block);
}

std::unique_ptr<BlockPicture> CreatePictureFromOleObject(const Block& block) {
  auto object = LoadOleObjectFromBlock(block);
  return object ? std::make_unique<OlePicture>(std::move(object)) : nullptr;
}

std::unique_ptr<BlockPicture> CreateDecodedPicture(const Block& block) {
  auto file = PictureFile::Decode(bytesOf(block));
  return file ? std::make_unique<DecodedPicture>(std::move(*file)) : nullptr;
}

}  // namespace vr

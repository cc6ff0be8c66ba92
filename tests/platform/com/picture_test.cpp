/*
 * Makes pictures from a red bitmap, from a metafile and from nothing, and checks what they tell,
 * draw and save. Both sources cover the same size and colour, so the tests can run one set of
 * checks over either kind. Saving goes into Written, a stream that keeps its bytes in memory, and
 * these are compared with the file the source makes by itself.
 */
#include "platform/com/picture.h"

#include "platform/com/dispatch.h"
#include "platform/com/object.h"
#include "platform/draw/dc.h"
#include "platform/storage/storage.h"

using namespace vr;

namespace {

constexpr Color kRed = rgb(255, 0, 0);
Bitmap redBitmap() {
  Bitmap bitmap(96, 48);
  // 0xFFFF0000 is opaque red, the same colour as kRed.
  for (int y = 0; y < 48; ++y) std::fill_n(bitmap.row(y), 96, 0xFFFF0000);
  return bitmap;
}
Metafile redMetafile() {
  // Hundredths of a millimetre: 2540 by 1270 is 1 by 1/2 inch, which 96 by 48 pixels make at 96 to
  // the inch.
  MetafileRecorder recorder({2540, 1270});
  recorder.dc().FillSolidRect({0, 0, 96, 48}, kRed);
  return recorder.finish();
}

struct Written : Parts<CCmdTarget, IStream> {
  std::string bytes;
  HRESULT Write(const void* from, uint32_t size, uint32_t*) override {
    // Blocks are appended, so pieces written one after another add up to the file.
    bytes.append(static_cast<const char*>(from), size);
    return S_OK;
  }
  HRESULT Read(void*, uint32_t, uint32_t*) override { return E_NOTIMPL; }
  HRESULT Seek(int64_t, int, uint64_t*) override { return E_NOTIMPL; }
  HRESULT SetSize(uint64_t) override { return E_NOTIMPL; }
  HRESULT CopyTo(IStream&, uint64_t, uint64_t*, uint64_t*) override { return E_NOTIMPL; }
  HRESULT Commit(uint32_t) override { return E_NOTIMPL; }
  HRESULT Revert() override { return E_NOTIMPL; }
  HRESULT Stat(StorageStat&) override { return E_NOTIMPL; }
  HRESULT Clone(ComPtr<IStream>&) override { return E_NOTIMPL; }
};

}  // namespace

TEST_CASE("a picture tells its size and draws itself, whatever it was made of") {
  struct {
    ComPtr<IPicture> picture;
    int16_t type;
  } cases[] = {{OleCreatePicture(redBitmap()), PICTYPE_BITMAP},
               {OleCreatePicture(redMetafile()), PICTYPE_ENHMETAFILE}};
  for (auto& c : cases) {
    REQUIRE(c.picture);
    int16_t type = 0;
    CHECK(c.picture->get_Type(&type) == S_OK);
    CHECK(type == c.type);
    Variant width, height;
    CHECK(getProperty(c.picture.as<IPictureDisp>().get(), "Width", width) == S_OK);
    CHECK(getProperty(c.picture.as<IDispatch>().get(), "Height", height) == S_OK);
    CHECK(width.lVal == 2540);  // an inch
    CHECK(height.lVal == 1270);

    auto page = std::make_shared<Bitmap>(20, 20);
    CDC dc = CDC::onBitmap(page);
    CHECK(c.picture->Render(dc.handle(), {5, 5, 15, 15}) == S_OK);
    // The picture fills 5 to 15: the point inside is red, the one at 2 keeps the white of the
    // page.
    CHECK(dc.GetPixel({10, 10}) == kRed);
    CHECK(dc.GetPixel({2, 2}) == rgb(255, 255, 255));
  }
  CHECK(cases[0].picture->Render(0, {0, 0, 1, 1}) == E_INVALIDARG);
}

TEST_CASE("a picture is saved as a file of its kind") {
  struct {
    ComPtr<IPicture> picture;
    std::string file;
  } cases[] = {{OleCreatePicture(redBitmap()), writeBitmapFile(redBitmap())},
               {OleCreatePicture(redMetafile()), redMetafile().bytes()}};
  for (auto& [picture, file] : cases) {
    auto* written = new Written;
    ComPtr<IStream> stream(written);
    int32_t size = 0;
    CHECK(picture->SaveAsFile(stream.get(), &size) == S_OK);
    CHECK(size == int32_t(file.size()));
    CHECK(written->bytes == file);
  }
}

TEST_CASE("an empty picture draws nothing") {
  ComPtr<IPicture> picture = OleCreatePicture();
  // Starts at 7 so that the 0 read later must have been written by the picture.
  int16_t type = 7;
  uint32_t handle = 7;
  CHECK(picture->get_Type(&type) == S_OK);
  CHECK(picture->get_Handle(&handle) == S_OK);
  CHECK(type == PICTYPE_NONE);
  CHECK(handle == 0);
}

/*
 * Checks how PictureScale limits its crops and works out its scales in thousandths, then how both
 * are stored. The record form goes through QMTSLVStream with high bytes first, the archive form
 * through QMArchive with low bytes first. Refused input must leave a default PictureScale as it
 * was.
 */
#include "framework/picture/picture_scale.h"

#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "framework/objects/record_stream.h"
#include "samples.h"

using namespace vr;
using namespace std::literals;

namespace {

// In 16 bits, -100 does not fit an unsigned field and 0x8000 does not fit a signed one, which puts
// the compact crops to the test.
constexpr PictureScale kCropped{{-100, 1, 0x8000, 300}, 1500, 333};

}  // namespace

TEST_CASE("Crops leave 180 twips of the picture") {
  struct {
    // The second crop gives way first: of 1000 twips 820 may go, so 500 and 400 become 500 and
    // 320. A negative crop wins no room for the other side.
    int32_t size, first, second, clampedFirst, clampedSecond;
  } cases[] = {
      {1000, 400, 420, 400, 420}, {1000, 500, 400, 500, 320}, {1000, 900, 300, 820, 0},
      {1000, 900, -50, 820, -50}, {1000, -50, 900, -50, 820}, {1000, -50, -60, -50, -60},
      {100, 30, -50, 0, -50},     {180, 1, 1, 0, 0},          {1000, INT32_MAX, INT32_MAX, 820, 0},
  };
  for (auto& c : cases) {
    PictureScale across{{c.first, 0, c.second, 0}}, down{{0, c.first, 0, c.second}};
    across.ClampCrop({c.size, 5000});
    down.ClampCrop({5000, c.size});
    CHECK(across.crop == Rect{c.clampedFirst, 0, c.clampedSecond, 0});
    CHECK(down.crop == Rect{0, c.clampedFirst, 0, c.clampedSecond});
  }
}

TEST_CASE("The scale is the displayed size by the cropped one, rounded") {
  struct {
    // For example, 500 * 1000 / (2000 - 500 - 500) = 500. The product 5000000 * 1000 no longer
    // fits 32 bits.
    int32_t natural, crop, displayed, scale;  // the crop is that of each side
  } cases[] = {
      {2000, 0, 3000, 1500},  {3, 0, 1, 333},          {3, 0, 2, 667},
      {2000, 500, 500, 500},  {1000, -500, 1000, 500}, {5000000, 0, 5000000, 1000},
      {1000, 500, 700, 1000},  // nothing is left: as it was
  };
  for (auto& c : cases) {
    PictureScale across{{c.crop, 0, c.crop, 0}}, down{{0, c.crop, 0, c.crop}};
    across.SetScale({c.natural, 10}, {c.displayed, 20});
    down.SetScale({10, c.natural}, {20, c.displayed});
    CHECK(across == PictureScale{across.crop, c.scale, 2000});
    CHECK(down == PictureScale{down.crop, 2000, c.scale});
  }
}

TEST_CASE("Crop and scale as a record") {
  // The first crop, -100, is stored as 0, and 0x8000 takes four bytes with the top bit set instead
  // of two.
  const std::string compact =
      "\0\0"
      "\0\1"
      "\x80\0\x80\0"
      "\1\x2C"
      "\0\0\5\xDC"
      "\0\0\1\x4D"s;
  const std::string full =
      "\xFF\xFF\xFF\x9C"
      "\0\0\0\1"
      "\0\0\x80\0"
      "\0\0\1\x2C"s;
  QMMemFile written;
  QMTSLVStream out(&written, 0x700);
  REQUIRE(kCropped.Save(out) == 0);
  REQUIRE(out.Flush() == 0);
  CHECK(written.GetBytes() == "\x40\x09\x22" + compact + full);

  // Length 0x22 covers 18 compact and 16 full bytes. With 0x12 the full crops are absent, so the
  // compact 0 is read where -100 was; with 0x24 the two extra bytes are skipped.
  struct {
    const char* what;
    std::string bytes;
    ErrorCode error;
    PictureScale read;
  } cases[] = {
      {"whole", written.GetBytes(), 0, kCropped},
      {"with more behind", "\x40\x09\x24" + compact + full + "??", 0, kCropped},
      {"without the signed crops", "\x40\x09\x12" + compact, 0, {{0, 1, 0x8000, 300}, 1500, 333}},
      {"behind the stop tag", "\0\x65"s + written.GetBytes(), 14565, {}},
      {"of a newer version", "\x60\x09\x07\x01\x22" + compact + full, 14598, {}},
  };
  for (auto& c : cases) {
    INFO(std::string(c.what));
    QMMemFile file(c.bytes);
    QMTSLVStream in(&file, 0x700);
    PictureScale scale;
    CHECK(scale.Read(in) == c.error);
    CHECK(scale == c.read);
  }
}

TEST_CASE("Crop and scale in an archive") {
  const std::string fields = littleEndian(4, {uint32_t(-100), 1, 0x8000, 300, 1500, 333});
  QMMemFile written;
  QMArchive out(written, CArchive::store);
  // Serialize works in both directions and so may change its object, which is why a copy of the
  // constant is stored.
  REQUIRE(PictureScale(kCropped).Serialize(out) == 0);
  REQUIRE(out.Close() == 0);
  CHECK(written.GetBytes() == littleEndian(2, {1280}) + fields);

  struct {
    uint32_t version;
    ErrorCode error;
    PictureScale read;
  } cases[] = {{1280, 0, kCropped}, {1281, 14598, {}}, {1279, 14598, {}}};
  for (auto& c : cases) {
    QMMemFile file(littleEndian(2, {c.version}) + fields);
    QMArchive in(file, CArchive::load);
    PictureScale scale;
    CHECK(scale.Serialize(in) == c.error);
    CHECK(scale == c.read);
  }
}

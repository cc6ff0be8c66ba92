/*
 * Checks how pictures from blob fields and OLE objects are cropped, scaled, cut at page ends and
 * drawn. The source is a bitmap of 8 by 4 parts, and the colour of a part tells its column and
 * row. PictureSheet puts that bitmap into the report as field bytes or as an OLE item, the shared
 * helpers format or paginate the object, and partsAt draws the piece and reads back which part
 * shows at a given place. An expected string such as "00 73" therefore checks position, crop and
 * scale at once.
 */
#include "output/formatting/objects/formatted_picture.h"

#include "platform/com/picture.h"
#include "platform/draw/bitmap.h"
#include "report/fields/field_data_value.h"
#include "report/objects/blob_object.h"
#include "report/objects/ole_object.h"
#include "sheet.h"

using namespace vr;

namespace {

constexpr Size kPixels{192, 96};  // 2880 x 1440 twips
constexpr int kPart = 24;         // In pixels. Each part has a shade of its own, by its column and row.

// The column goes into the high digit of red and the row into that of green, while blue stays 0x80
// as the mark of a picture pixel. The pixel at x 60, y 30 lies in column 2 and row 1 and becomes
// 0xFF201080.
Bitmap checkered() {
  Bitmap picture(kPixels.cx, kPixels.cy);
  for (int y = 0; y < kPixels.cy; ++y)
    for (int x = 0; x < kPixels.cx; ++x)
      picture.row(y)[x] = 0xFF000000 | uint32_t(x / kPart * 16) << 16 | uint32_t(y / kPart * 16) << 8 | 0x80;
  return picture;
}

// The whole page in pixels of a tenth of an inch.
struct Canvas {
  static constexpr int32_t kPixel = 15;

  // Members are built in the order of their declaration, so the bitmap must stay ahead of the
  // device context, and that ahead of the drawing context. White has a blue of 0xFF, so untouched
  // places read as "-".
  Canvas() { dc.PatBlt({0, 0, bitmap->width(), bitmap->height()}, WHITENESS); }
  std::string at(Point twips) const {  // "31": the part in column 3 and row 1
    // Places must lie from 0 to 5999 twips both ways, which is what 400 pixels of 15 twips cover.
    const uint32_t pixel = bitmap->row(twips.y / kPixel)[twips.x / kPixel] & 0xFFFFFF;
    if ((pixel & 0xFF) != 0x80) return "-";
    return std::to_string(pixel >> 20) + std::to_string(pixel >> 12 & 0xF);
  }

  std::shared_ptr<Bitmap> bitmap = std::make_shared<Bitmap>(400, 400);
  CDC dc = CDC::onBitmap(bitmap);
  QMDrawContext context{dc};
};

struct PictureSheet : Sheet {
  RDBlobFieldObject& addPhoto(const std::string& bytes, const PictureScale& scale, Size size, bool canGrow) {
    reader->values[&report.field("Orders.Photo")] = ValueBytes(bytes.data(), bytes.size());
    auto& photo = static_cast<RDBlobFieldObject&>(report.details().AddObject(
        std::make_unique<RDBlobFieldObject>(&report.details(), &report.field("Orders.Photo"))));
    // The 600 twips on the left leave blank canvas beside the picture, where a test can see that
    // nothing is drawn outside the box.
    photo.SetPosition({600, 0});
    photo.SetSize(size);
    photo.RestoreCropScale(scale);
    editFormat(photo, [&](auto& format) { format.canGrow = canGrow; });
    return photo;
  }
  RDOleObject& addOle() {
    OwnedOleItem item(new RDOleItem(report.document()));
    REQUIRE(item->CreateStaticFromDib(checkered()));
    auto& object = static_cast<RDOleObject&>(
        report.details().AddObject(std::make_unique<RDOleObject>(&report.details(), std::move(item))));
    object.SetPosition({600, 0});
    return object;
  }
};

std::string partsAt(PFFormattedObject& piece, std::initializer_list<Point> places) {
  // A new canvas for the call keeps earlier drawings out of the result.
  Canvas canvas;
  piece.Draw(canvas.context, {0, 0, 6000, 6000}, {});
  std::string parts;
  for (Point place : places) parts += (parts.empty() ? "" : " ") + canvas.at(place);
  return parts;
}

}  // namespace

TEST_CASE_FIXTURE(PictureSheet, "a picture from a field is cropped and scaled") {
  const std::string png = writePng(checkered());
  const struct {
    const char* what;
    // The crop is in twips of the unscaled picture and the scale in thousandths, so 500 turns 2880
    // x 1440 into 1440 x 720.
    PictureScale scale;
    Size box;
    bool canGrow;
    Size shown;
    // Read 60 twips inside the corners of the box. With 720 cut off at the left and 360 at the
    // top, the first place is pixel 52, 28 of the source, which is in part 21.
    const char *topLeft, *bottomRight;
  } cases[] = {
      {"it fills its box", {}, {1440, 2160}, false, {1440, 2160}, "00", "73"},
      {"it grows to its own size", {}, {100, 100}, true, {2880, 1440}, "00", "73"},
      {"and shrinks to half", {.scaleX = 500, .scaleY = 500}, {4000, 4000}, true, {1440, 720}, "00", "73"},
      {"its sides are cut", {{720, 360, 720, 360}}, {100, 100}, true, {1440, 720}, "21", "52"},
      {"and the rest fills the box", {{720, 360, 720, 360}}, {2880, 720}, false, {2880, 720}, "21", "52"},
      {"a negative crop is a margin", {{-300, -300, -300, -300}}, {1, 1}, true, {3480, 2040}, "-", "-"},
  };
  for (auto& c : cases) {
    INFO(std::string(c.what));
    const Piece piece = format(addPhoto(png, c.scale, c.box, c.canGrow));
    CHECK(piece->GetSize() == c.shown);
    const Rect box = piece->GetRect();
    CHECK(partsAt(*piece, {{box.left + 60, box.top + 60}, {box.right - 60, box.bottom - 60}}) ==
          c.topLeft + std::string(" ") + c.bottomRight);
    // Places left of the box and below it must have stayed blank, so what is cropped may not spill
    // over the frame.
    CHECK(partsAt(*piece, {{box.left - 60, box.top + 60}, {box.left + 60, box.bottom + 60}}) == "- -");
  }
}

TEST_CASE_FIXTURE(PictureSheet, "a picture that crosses the end of a page goes on at the next") {
  RDBlobFieldObject& photo = addPhoto(writePng(checkered()), {}, {100, 100}, true);
  std::string rows;
  // The picture is 1440 high, so the second piece starts at pixel row 48 and shows the part rows 2
  // and 3. The third place lies below the page end at 720 and must be blank.
  for (const Piece& piece : paginate(photo, 720)) {
    CHECK(piece->GetSize().cy == 720);
    rows += partsAt(*piece, {{660, 60}, {660, 660}, {660, 780}}) + "|";
  }
  CHECK(rows == "00 01 -|02 03 -|");

  for (bool open : {false, true}) {
    editBorder(photo, [](auto& border) { border.SetLineStyles(vrLSDoubleLine); });
    editFormat(photo, [&](auto& format) { format.notClosedAtPageBreak = open; });
    // Steps of 10 twips put the page end at many distances from the border lines.
    for (int32_t page = 200; page < 1700; page += 10) {
      INFO(open, " ", page);
      int32_t height = 0;
      for (const Piece& piece : paginate(photo, page)) {
        height += piece->GetSize().cy;
        REQUIRE(piece->GetSize().cy > 0);
        REQUIRE(piece->GetRect().bottom + piece->GetBottomBorderExtent() <= page);
      }
      REQUIRE((height == 1440 || (open && height == 1441)));  // The line that closes it may go on alone.
    }
  }
}

TEST_CASE_FIXTURE(PictureSheet, "a picture that cannot be read is a failure, and no empty frame") {
  struct : DSSpillStore {
    ErrorCode ReadSpilled(uint32_t, void*, uint32_t) override { return QMSetError(error::dosError); }
  } lost;
  RDBlobFieldObject& photo = addPhoto("", {}, {1440, 720}, false);
  // The value goes straight to Create, not through the reader, and its store fails when read. That
  // dosError must come out as storedValueNotRead, with no piece made.
  const auto value = makeRef<DSSpilledDataValue>(&report.field("Orders.Photo"), &lost, 100u, 0u);
  std::unique_ptr<PFFormattedObject> piece;
  CHECK(PFFormattedBlobFieldObject::Create(photo, value.get(), piece) == error::storedValueNotRead);
  CHECK_FALSE(piece);
}

TEST_CASE_FIXTURE(PictureSheet, "what is no picture leaves an empty frame") {
  const std::string png = writePng(checkered());
  // Sixty bytes keep the PNG signature and the header with the size, but not the whole image, so
  // the data begin like a real picture.
  for (const std::string& bytes : {std::string(), std::string("no picture"), png.substr(0, 60)})
    for (bool canGrow : {false, true}) {
      RDBlobFieldObject& photo = addPhoto(bytes, {}, {1440, 720}, canGrow);
      editBorder(photo, [](auto& border) { border.SetLineStyles(vrLSSingleLine); });
      const Piece piece = format(photo);
      CHECK(piece->GetSize() == Size{1440, 720});
      CHECK(partsAt(*piece, {{660, 60}}) == "-");
      // Called for the count of shapes it leaves in seen, which shows that the border was drawn.
      drawn(*piece);
      CHECK(seen->shapes > 0);
    }
}

TEST_CASE_FIXTURE(PictureSheet, "an object of another program shows its picture, or that of a client") {
  RDOleObject& object = addOle();
  // A crop of 720 twips is 48 pixels, or two columns, so the first part shown is 20. The size is
  // read after this call, since the second place is measured from it.
  object.ComputeCropScale({{720, 0, 0, 0}, 1000, 1000});
  const Size size = object.GetSize();
  CHECK(partsAt(*format(object), {{660, 60}, {600 + size.cx - 60, size.cy - 60}}) == "20 73");

  object.RestoreCropScale({});
  object.SetSize({1440, 1440});
  object.formattingPicture = OleCreatePicture(checkered()).as<IUnknown>();
  CHECK(partsAt(*format(object), {{660, 60}, {1980, 1380}}) == "00 73");
  object.ClearFormattingState();
}

TEST_CASE_FIXTURE(PictureSheet, "a picture is drawn through a bitmap, however large it is") {
  const Piece piece = format(addPhoto(writePng(checkered()), {}, {2880, 1440}, false));
  auto& picture = static_cast<PFFormattedGraphicObject&>(*piece);
  Canvas canvas;
  must(picture.DrawViaBitmap(canvas.context, {0, 0, 5760, 2880}));
  CHECK(canvas.at({100, 100}) + canvas.at({5600, 2800}) == "0073");
  // At this size a part is 7200 twips wide and high, more than the 6000 of the canvas, so part 00
  // shows at both places.
  must(picture.DrawViaBitmap(canvas.context, {0, 0, 57600, 28800}));
  CHECK(canvas.at({100, 100}) + canvas.at({5600, 5600}) == "0000");
}

// What clients do with the pictures of a report.
#include "automation/pictures/picture_proxies.h"
#include "client/BlobFieldObject.h"
#include "client/Report.h"
#include "client/VROleObject.h"
#include "platform/com/picture.h"
#include "platform/draw/bitmap.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/orders_pages.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// In twips, 1440 to the inch: two inches wide and one high.
constexpr Size kNatural{2880, 1440};
constexpr const char *kCropping = "Invalid cropping value.", *kScaling = "Invalid scaling value.";

// The top byte of each pixel is set here, so callers give just the three colour bytes.
Bitmap plain(Size pixels, uint32_t colour) {
  Bitmap picture(pixels.cx, pixels.cy);
  for (int y = 0; y < pixels.cy; ++y) std::fill_n(picture.row(y), pixels.cx, 0xFF000000 | colour);
  return picture;
}

// A report with one picture field in its details section. The section owns the object, so the
// reference is good until the object is removed or the report ends; the client handle is made from
// the object's proxy and must come after it.
struct Photo {
  TestReport report;
  RDBlobFieldObject& object = static_cast<RDBlobFieldObject&>(
      InsertObject(report.definition(),
                   std::make_unique<RDBlobFieldObject>(&report.details(), &report.field("Orders.Photo")),
                   report.details(), {0, 0, 1440, 1440}));
  client::BlobFieldObject client = handleOf<client::BlobFieldObject>(*object.GetProxy());

  // Sets the natural size, computes the scale without a crop and makes the section as high as the
  // picture, so that later growth of the section can be seen.
  Photo() {
    object.SetNaturalSize(kNatural);
    object.ComputeCropScale({});
    SetSectionHeight(report.definition(), report.details(), kNatural.cy, true);
  }
};

}  // namespace

TEST_CASE("A picture is cropped as long as some of it shows") {
  Photo photo;
  const auto& client = photo.client;
  // The rows work on one picture, in order. Of 2880 twips, a left crop of 2870 leaves 10, the
  // least that is allowed. A negative crop adds a margin: -100 on the right makes the width 110.
  // That margin doesn't count as picture, so a left crop of 2871 is still refused although 109
  // twips would remain. The two extreme integers must be refused as well, without an overflow
  // making them look valid.
  const struct {
    const char* what;
    std::function<void()> put;
    std::string failure;
    Size size;
  } kPuts[] = {
      {"10 twips are left", [&] { client.setLeftCropping(2870); }, "", {10, 1440}},
      {"9 twips", [&] { client.setLeftCropping(2871); }, kCropping, {10, 1440}},
      {"nothing for the other side", [&] { client.setRightCropping(1); }, kCropping, {10, 1440}},
      {"a margin", [&] { client.setRightCropping(-100); }, "", {110, 1440}},
      {"a margin is no room to crop", [&] { client.setLeftCropping(2871); }, kCropping, {110, 1440}},
      {"from the top", [&] { client.setTopCropping(440); }, "", {110, 1000}},
      {"a margin beyond all lengths", [&] { client.setRightCropping(INT32_MIN); }, kCropping, {110, 1000}},
      {"far too much", [&] { client.setBottomCropping(INT32_MAX); }, kCropping, {110, 1000}},
  };
  for (auto& row : kPuts) {
    INFO(row.what);
    // An empty failure means that the call went through. After a refusal the size must equal that
    // of the row before.
    CHECK(failureOf(row.put) == row.failure);
    CHECK(photo.object.GetSize() == row.size);
  }
}

TEST_CASE("A picture is scaled from 1 to 10000 percent, and its section grows with it") {
  Photo photo;
  const auto& client = photo.client;
  const struct {
    double factor;
    std::string failure;
    // Thousandths, rounded to the nearest: 1.005 * 1000 comes out just below 1005 in doubles, and
    // cutting it off would store 1004. Refused factors leave the 100000 of the row before. NaN
    // compares false with both limits, so it has a row of its own.
    int32_t stored;
  } kPuts[] = {
      {1.5, "", 1500},
      {1.005, "", 1005},
      {0.01, "", 10},
      {100, "", 100000},
      {0.0099, kScaling, 100000},
      {100.01, kScaling, 100000},
      {std::nan(""), kScaling, 100000},
  };
  for (auto& row : kPuts) {
    CAPTURE(row.factor);
    CHECK(failureOf([&] { client.setXScaling(row.factor); }) == row.failure);
    CHECK(photo.object.GetCropScale().scaleX == row.stored);
    CHECK(client.XScaling() == row.stored / 1000.0);
  }
  // Scaling the width has left the section's height alone.
  CHECK(photo.report.details().GetHeight() == 1440);
  photo.report.changes.clear();
  // 1440 twips at twice the height need 2880, so the section grows, and the change of its height
  // is reported last.
  client.setYScaling(2);
  CHECK(photo.report.details().GetHeight() == 2880);
  CHECK(photo.report.changes.back() == ChangeSectionHeight);
  CHECK(photo.report.sent(ChangeObjectMoved));
  client.setHasDropShadow(true);
  client.setYScaling(3);
  // The shadow reaches below the picture, and the section must have room for the shadow too, not
  // just for the content.
  CHECK(photo.object.GetFullRect().bottom > photo.object.GetContentRect().bottom);
  CHECK(photo.report.details().GetHeight() == photo.object.GetFullRect().bottom);
}

TEST_CASE("Another width leaves the scaling of the height") {
  Photo photo;
  photo.client.setTopCropping(930);
  photo.client.setYScaling(1.33);  // 678 of 510 twips, which alone would mean 1.329
  photo.client.setWidth(1000);
  CHECK(photo.client.YScaling() == 1.33);
  // 1000 of 2880 twips are 0.3472, kept as 347 thousandths.
  CHECK(photo.client.XScaling() == 0.347);
}

TEST_CASE("Another width leaves a crop from the top, however little that leaves") {
  Photo photo;
  photo.client.setTopCropping(1400);
  photo.client.setWidth(1000);
  CHECK(photo.client.TopCropping() == 1400);
  // 1440 less 1400 leaves 40 twips, and setting the width must not disturb them.
  CHECK(photo.client.Height() == 40);
}

TEST_CASE("A picture that was made tiny can't be cropped away") {
  Photo photo;
  photo.client.setXScaling(0.01);
  // At 1 percent the width is 28.8 twips, rounded to 29. Calculating back from 29 would give 2900,
  // where a crop of 2885 seems to fit, but the picture is just 2880 wide.
  CHECK(failureOf([&] { photo.client.setLeftCropping(2885); }) == kCropping);
  CHECK(photo.client.Width() == 29);
}

TEST_CASE("A stored scaling of nothing counts as full size") {
  Photo photo;
  // Scales of 0 are restored as a stored report might hold them. The limits then match those of
  // full size: 2871 leaves 9 twips and is refused, 100 is taken.
  photo.object.RestoreCropScale({{}, 0, 0});
  CHECK(failureOf([&] { photo.client.setLeftCropping(2871); }) == kCropping);
  CHECK(failureOf([&] { photo.client.setLeftCropping(100); }) == "");
}

TEST_CASE("A picture in a field tells its field until it is deleted") {
  Photo photo;
  CHECK(photo.client.Kind() == vrBlobFieldObject);
  CHECK(photo.client.Field().DatabaseFieldName() == "Photo");
  // Asking twice gives the same object, so clients can compare fields by identity.
  CHECK(photo.client.Field().get() == photo.client.Field().get());
  // From here on photo.object must not be used; the client handle remains, and its call fails with
  // E_POINTER.
  REQUIRE(!RemoveObject(photo.report.definition(), photo.object));
  CHECK(failureOf([&] { photo.client.Field(); }) == "E_POINTER");
}

TEST_CASE("A format event shows another picture in place of an object; the design keeps its own") {
  TestReport report;
  TestFolder folder;
  writeFile(folder / "green.bmp", writeBitmapFile(plain({96, 48}, 0x00C000)));
  writeFile(folder / "note.txt", "a note");
  // 96 pixels become 1440 twips, the natural size that the design must still have at the end.
  OwnedOleItem item(new RDOleItem(report.document()));
  REQUIRE(item->CreateStaticFromDib(plain({96, 96}, 0x0000C0)));
  auto& object = static_cast<RDOleObject&>(
      report.details().AddObject(std::make_unique<RDOleObject>(&report.details(), std::move(item))));
  const auto client = handleOf<client::VROleObject>(*object.GetProxy());
  CHECK(client.Kind() == vrOleObject);

  const auto red = OleCreatePicture(plain({10, 10}, 0xC00000)),
             blue = OleCreatePicture(plain({10, 10}, 0xC0));
  // The inner function refers to the picture instead of copying it, so it has to be called while
  // that picture exists.
  const auto show = [&](const ComPtr<IPicture>& picture) {
    return [&] {
      client.setFormattedPicture(picture ? picture.as<IPictureDisp>() : nullptr);
    };
  };
  // The file name is copied into the inner function because the parameter is gone once load
  // returns.
  const auto load = [&](const char* file) {
    return [&, file] {
      client.SetOleLocation(folder / file);
    };
  };
  // Outside a format event both ways of changing the picture are refused.
  for (auto& call : {std::function<void()>(show(red)), std::function<void()>(load("green.bmp"))})
    CHECK(failureOf(call) == "E_ACCESSDENIED");

  // Takes an extra reference to learn the count. The AddRef further down gives one more than this
  // if nothing else still holds red; the two calls to Release undo both.
  const uint32_t held = red->AddRef();
  {
    // Opens a format event for the section, in which the picture may be replaced. Before one is
    // set, reading it gives E_NOTIMPL.
    const RDSection::FormatEventScope event(report.details());
    CHECK(failureOf([&] { client.FormattedPicture(); }) == "E_NOTIMPL");
    CHECK(failureOf(show(nullptr)) == "E_INVALIDARG");
    CHECK(failureOf(show(red)) == "");
    CHECK(failureOf(show(blue)) == "");
    CHECK(client.FormattedPicture().get() == blue.as<IPictureDisp>().get());
    CHECK(red->AddRef() == held + 1);  // the second picture has released the first

    CHECK(failureOf(load("missing.bmp")) == "Invalid file name.");
    CHECK(!object.formattingItem);
    CHECK(failureOf(load("green.bmp")) == "");
    // A bitmap file becomes a static picture, which can't be read back as FormattedPicture; the
    // text file below becomes an embedded object instead.
    CHECK(object.formattingItem->GetType() == OleKind::Static);
    CHECK(failureOf([&] { client.FormattedPicture(); }) == "E_NOTIMPL");
    CHECK(failureOf(load("note.txt")) == "");
    CHECK(object.formattingItem->GetType() == OleKind::Embedded);
  }
  red->Release();
  red->Release();
  // Leaving the formatting drops the replacement, and the designed picture is back with its own
  // size.
  report.details().LeaveFormatting();
  CHECK(!object.formattingItem);
  CHECK(object.GetNaturalSize() == Size{1440, 1440});
}

TEST_CASE("A picture that a handler makes narrower for one printing is as wide as designed in the next") {
  const TestFolder folder;
  writeFile(folder / "design.bmp", writeBitmapFile(plain({96, 96}, 0)));
  TestReport report;
  const auto shown = handleOf<client::Report>(report.document())
                         .Sections()["D"]
                         .AddPictureObject(folder / "design.bmp", 0, 0);
  {
    const RDSection::FormatEventScope event(report.details());
    shown.setWidth(720);
    shown.setWidth(360);
    // 360 of the designed 1440 twips are 0.25; the width of 720 set in between plays no part.
    CHECK(shown.XScaling() == 0.25);
  }
  report.details().LeaveFormatting();
  CHECK(shown.Width() == 1440);
  CHECK(shown.XScaling() == 1);
}

TEST_CASE("A handler gives every record its own picture") {
  const TestFolder folder;
  writeFile(folder / "design.bmp", writeBitmapFile(plain({12, 12}, 0)));
  const auto report = handleOf<client::Report>(ordersReport(folder / "orders", 4).document());
  const client::Section details = report.Sections()["D"];
  const client::VROleObject shown = details.AddPictureObject(folder / "design.bmp", 9000, 0);
  int32_t records = 0;
  const auto listening = details.onFormat([&](const client::Object&) {
    // Four records come by in each pass, so the remainder gives a record the same number, 0 to 3,
    // in both.
    const int32_t record = records++ % 4;  // the report counts its pages first
    // The width tells the pictures apart in the PDF: 101 for the first record, 104 for the last.
    const Bitmap picture = plain({101 + record, 20}, 0xC00000);
    // Odd records hand over a picture object, even ones a file. Record 2 overwrites the file of
    // record 0, so the report must have taken the picture in by then.
    if (record % 2) return shown.setFormattedPicture(OleCreatePicture(picture).as<IPictureDisp>());
    writeFile(folder / "record.bmp", writeBitmapFile(picture));
    shown.SetOleLocation(folder / "record.bmp");
  });
  report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", folder / "orders.pdf");
  report.setDisplayProgressDialog(false);
  report.PrintOut(false);
  writeFile(folder / "found.txt", outputOf({"pdfimages", "-list", folder / "orders.pdf"}));
  // Skips the two heading lines of the pdfimages list and prints its fourth column, the width, in
  // the order of the images.
  CHECK(outputOf({"awk", "NR > 2 { printf \"%s \", $4 }", folder / "found.txt"}) == "101 102 103 104 ");
}

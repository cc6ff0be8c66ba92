/*
 * Builds streams in the format of OLE 1 and turns them into storages with
 * OleConvertOLESTREAMToIStorage. StoredObject::load then reads each storage, which shows that the
 * result is an object of today with its kind, class, picture and link. All storages are in memory,
 * and each conversion starts with a new one, except where the stream is refused.
 */
#include "platform/ole/ole1.h"

#include "old_bytes.h"
#include "platform/ole/stored_object.h"

using namespace vr;

namespace {
constexpr uint32_t kVersion = 0x501;
// A picture is its format's name, width, height and counted data. The height is negative here, but
// an object's extent is not: 1000 and -500 are read as 1000 x 500.
Bytes picture(std::string_view format, std::string_view data) {
  Bytes b;
  return b.u32(kVersion).u32(5).text(format).u32(1000).u32(uint32_t(-500)).counted(data);
}
}  // namespace

TEST_CASE("objects of old reports become objects of today") {
  std::string metafilePict = std::string(8, '\0') + smallMetafile();
  // A device bitmap of 8 x 1 pixels with one bit each. One byte would hold the row, but rows fill
  // whole 16-bit words, so it takes two. It is expected back as CF_DIB.
  Bytes deviceBits;
  deviceBits.u16(0)
      .u16(8)
      .u16(1)
      .u16(2)
      .number(uint8_t(1))
      .number(uint8_t(1))
      .u32(0)
      .raw(std::string_view("\xF0\0", 2));
  // A known class gets a readable name, "PBrush" becoming "Paintbrush Picture", while "Custom"
  // stays as it is. An empty optional stands for an object without a picture.
  struct {
    std::string name;
    Bytes stream;
    OleKind kind;
    std::string userType;
    std::optional<ClipFormat> picture;
  } cases[] = {
      {"embedded",
       Bytes().u32(kVersion).u32(2).text("PBrush").text("").text("").counted("native").raw(
           picture("DIB", smallDib())),
       OleKind::Embedded, "Paintbrush Picture", CF_DIB},
      {"embedded, without a picture",
       Bytes().u32(kVersion).u32(2).text("Custom").text("").text("").counted("native").u32(kVersion).u32(0),
       OleKind::Embedded,
       "Custom",
       {}},
      {"linked",
       Bytes()
           .u32(kVersion)
           .u32(1)
           .text("PBrush")
           .text("C:\\A.BMP")
           .text("0 0 9 9")
           .u32(0)
           .u32(0)
           .u32(2)
           .raw(picture("METAFILEPICT", metafilePict)),
       OleKind::Linked, "Paintbrush Picture", CF_METAFILEPICT},
      {"static metafile",
       Bytes().u32(kVersion).u32(3).text("METAFILEPICT").u32(1000).u32(500).counted(metafilePict),
       OleKind::Static, "Picture (Metafile)", CF_METAFILEPICT},
      {"static device bitmap", picture("BITMAP", deviceBits), OleKind::Static,
       "Picture (Device Independent Bitmap)", CF_DIB},
  };
  for (auto& c : cases) {
    CAPTURE(c.name);
    ComPtr<IStorage> storage;
    REQUIRE(StgCreateInMemory(storage) == S_OK);
    REQUIRE(OleConvertOLESTREAMToIStorage(c.stream, *storage) == S_OK);
    std::unique_ptr<StoredObject> object;
    REQUIRE(StoredObject::load(storage, object) == S_OK);
    CHECK(object->kind() == c.kind);
    CHECK(object->objectClass().userType == c.userType);
    auto picture = object->presentation();
    // Compared before the format, because c.picture may be empty and must not be dereferenced
    // then.
    CHECK(picture.has_value() == c.picture.has_value());
    if (picture) CHECK(picture->format == *c.picture);
    if (c.kind == OleKind::Embedded)
      CHECK(readStream(*storage, "\1Ole10Native") == std::string("\6\0\0\0native", 10));
    if (c.kind == OleKind::Linked) {
      // The old stream keeps file and item apart; the display name joins them with an exclamation
      // mark.
      CHECK(object->link()->displayName() == "C:\\A.BMP!0 0 9 9");
      CHECK(object->link()->update == OLEUPDATE_ONCALL);
    }
    // Cut short anywhere, it is refused or lacks its picture; nothing is read beyond its end.
    for (size_t size = 0; size < c.stream.size(); ++size) {
      ComPtr<IStorage> scratch;
      // New for each length, so nothing that a shorter stream left behind can affect the next
      // attempt.
      REQUIRE(StgCreateInMemory(scratch) == S_OK);
      // The result is ignored because success and refusal are both right: a cut within the picture
      // can still leave a usable object.
      static_cast<void>(OleConvertOLESTREAMToIStorage(std::string(c.stream, 0, size), *scratch));
    }
  }
}

TEST_CASE("an object that was a whole storage is that storage again") {
  ComPtr<IStorage> inner, outer;
  REQUIRE(StgCreateInMemory(inner) == S_OK);
  constexpr GUID clsid{"0BAC5E22-44C9-11D1-ABEC-00A0C9274B91"};
  REQUIRE(inner->SetClass(clsid) == S_OK);
  REQUIRE(writeStream(*inner, "Contents", "report") == S_OK);
  std::string file;
  // Taken only after the class and the stream are set, since these bytes become the native data of
  // the old object.
  REQUIRE(StgBytes(*inner, file) == S_OK);
  REQUIRE(StgCreateInMemory(outer) == S_OK);
  Bytes stream = Bytes()
                     .u32(kVersion)
                     .u32(2)
                     .text("Report.1")
                     .text("")
                     .text("")
                     .counted(file)
                     .raw(picture("DIB", smallDib()));
  REQUIRE(OleConvertOLESTREAMToIStorage(stream, *outer) == S_OK);
  std::unique_ptr<StoredObject> object;
  REQUIRE(StoredObject::load(outer, object) == S_OK);
  // The class comes from the inner storage, not from the name "Report.1". Its streams lie directly
  // in the outer storage, not packed in a stream of native data.
  CHECK(object->objectClass().clsid == clsid);
  CHECK(readStream(*outer, "Contents") == "report");
  CHECK(object->extent() == Size{1000, 500});
}

TEST_CASE("other bytes are no object") {
  ComPtr<IStorage> storage;
  REQUIRE(StgCreateInMemory(storage) == S_OK);
  // Two kinds of failure are told apart: a stream that ends too early, and one whose kind of
  // object, here 9, is unknown. A class name that claims 0xFFFFFFFF bytes with none left counts as
  // ending too early.
  CHECK(OleConvertOLESTREAMToIStorage("", *storage) == CONVERT10_E_OLESTREAM_GET);
  CHECK(OleConvertOLESTREAMToIStorage(Bytes().u32(kVersion).u32(9), *storage) == CONVERT10_E_OLESTREAM_FMT);
  CHECK(OleConvertOLESTREAMToIStorage(Bytes().u32(kVersion).u32(2).u32(0xFFFFFFFF), *storage) ==
        CONVERT10_E_OLESTREAM_GET);
}

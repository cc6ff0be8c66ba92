/*
 * Checks how a link's source is read from a stream, written to one, and found on disk. One stream
 * is built byte by byte, as other programs write it; the others come from writeOleStream, so that
 * reading has to undo writing.
 */
#include "platform/ole/link_source.h"

#include "old_bytes.h"
#include "support/folder.h"

using namespace vr;

namespace {
constexpr GUID kFile{"00000303-0000-0000-C000-000000000046"};
// The number of folders to go up is stored apart from the path: 1 with "PICS\A.BMP" is read back
// as "../PICS\A.BMP". The path is counted with its final 0.
std::string fileMoniker(uint16_t up, std::string_view path) {
  Bytes b;
  b.number(kFile).u16(up).text(path).u16(0xFFFF).u16(0xDEAD).raw(std::string(20, '\0')).u32(0);
  return b;
}
}  // namespace

TEST_CASE("a link's source is read whether or not a moniker's size counts itself") {
  std::string relative = fileMoniker(1, "PICS\\A.BMP"), absolute = fileMoniker(0, "C:\\DOCS\\PICS\\A.BMP");
  // Some sizes include their own four bytes and some do not. The reader has to find the second
  // moniker and the fields after it in both cases.
  for (uint32_t counted : {4, 0}) {
    CAPTURE(counted);
    Bytes b;
    b.u32(0x02000001).u32(1).u32(OLEUPDATE_ONCALL).u32(0).u32(0);
    b.u32(uint32_t(relative.size()) + counted).raw(relative);
    b.u32(uint32_t(absolute.size()) + counted).raw(absolute);
    b.u32(0xFFFFFFFF).number(GUID{"D3E34B21-9D75-101A-8C3D-00AA001A1652"}).u32(0).u32(0).number(int64_t(77));
    auto link = readOleStream(b);
    REQUIRE(link);
    CHECK(link->path == "C:\\DOCS\\PICS\\A.BMP");
    CHECK(link->relative == "../PICS\\A.BMP");
    CHECK(link->update == OLEUPDATE_ONCALL);
    CHECK(link->modified == 77);
    // The display name may not grow beyond the whole path, which would mean that bytes from
    // elsewhere got into it.
    for (size_t size = 0; size < b.size(); ++size)  // cut short anywhere: a link to nowhere, or no link
      if (auto cut = readOleStream(std::string_view(b).substr(0, size)))
        CHECK(cut->displayName().size() <= link->path.size());
  }
}

TEST_CASE("a link keeps its source, in any language") {
  LinkSource link;
  link.path = "/data/Ελλάδα/sales.ods";
  link.relative = "../Ελλάδα/sales.ods";
  link.item = "Übersicht";
  link.clsid = GUID{"0BAC5E22-44C9-11D1-ABEC-00A0C9274B91"};
  link.modified = 132000000000000000;
  auto read = readOleStream(writeOleStream(&link));
  REQUIRE(read);
  CHECK(read->path == link.path);
  CHECK(read->relative == link.relative);
  CHECK(read->item == link.item);
  CHECK(read->clsid == link.clsid);
  CHECK(read->modified == link.modified);
  // The item follows the path after an exclamation mark.
  CHECK(read->displayName() == "/data/Ελλάδα/sales.ods!Übersicht");
  // A stream written without a link is read as no link, not as an empty one.
  CHECK(!readOleStream(writeOleStream()));
}

TEST_CASE("a linked file is found where it was, or as near to the document as it was") {
  TestFolder folder;
  writeFile(folder / "a.bmp", "x");
  // The path is enough by itself if the file is there; otherwise the relative path is tried from
  // the document's folder. Backslashes separate folders too, so "sub\..\a.bmp" leads to a.bmp
  // although no folder "sub" exists. If neither leads to a file, the answer is empty.
  struct {
    std::string path, relative, found;
  } cases[] = {
      {folder / "a.bmp", "", folder / "a.bmp"},
      {"C:\\DOCS\\a.bmp", "a.bmp", folder / "a.bmp"},
      {"/gone/a.bmp", "sub\\..\\a.bmp", folder / "a.bmp"},
      {"/gone/a.bmp", "b.bmp", ""},
      {folder.path, "", ""},  // a folder is no file
  };
  for (auto& c : cases) {
    LinkSource link;
    link.path = c.path;
    link.relative = c.relative;
    CHECK(link.find(folder.path) == c.found);
  }
}

/*
 * Checks COleClientItem, an object or link held by a document, through its life: made from data,
 * files, a storage or a program, then drawn, saved, copied and read back. A saved item has a
 * storage of its own below the document's root, named after its number, and it keeps a picture so
 * that it can be shown without its program. Saving has an order: WriteItem fills the storage,
 * CommitItems settles where the item lives from then on, and a transacted root needs its own
 * Commit. Tests release an item's storage before they open it themselves.
 */
#include "platform/ole/client_item.h"

#include <sys/stat.h>

#include <filesystem>

#include "old_bytes.h"
#include "platform/com/class_factory.h"
#include "platform/draw/dc.h"
#include "platform/object/archive.h"
#include "platform/ole/status.h"
#include "platform/system/processes.h"
#include "support/counter_program.h"
#include "support/folder.h"

using namespace vr;

namespace {

// Just enough of a document to own items. Tests set rootStorage and path directly, and changes
// counts the calls to SetModifiedFlag, whatever the flag's value.
struct Document : COleDocument {
  std::string path;
  int changes = 0;
  // Without a root the document gets one in memory, so that only tests about files need a folder.
  explicit Document(ComPtr<IStorage> root = {}) {
    rootStorage = std::move(root);
    if (!rootStorage) REQUIRE(StgCreateInMemory(rootStorage) == S_OK);
  }
  void SetModifiedFlag(bool) override { ++changes; }
  std::string GetPathName() const override { return path; }
};

COleDataSource pictureData() {
  COleDataSource data;
  data.CacheGlobalData(CF_DIB, smallDib());
  return data;
}
// Draws the item on 20 by 20 pixels and answers the colour of one of them. smallDib() is red on
// the left and blue on the right, so the default point gives 0xFF0000 and (15, 10) gives 0x0000FF.
uint32_t drawn(COleClientItem& item, Point at = {5, 10}) {
  auto surface = std::make_shared<Bitmap>(20, 20);
  {
    // The inner block ends the device context before the surface is read.
    CDC dc = CDC::onBitmap(surface);
    CHECK(item.Draw(dc, {0, 0, 20, 20}));
  }
  return surface->row(at.y)[at.x] & 0xFFFFFF;
}
std::vector<std::string> elementsOf(IStorage& storage) {
  std::vector<StorageStat> stats;
  REQUIRE(storage.Elements(stats) == S_OK);
  std::vector<std::string> names;
  for (auto& s : stats) names.push_back(s.name);
  // Sorted, so that a comparison does not depend on the storage's order.
  std::sort(names.begin(), names.end());
  return names;
}

}  // namespace

TEST_CASE("a picture becomes an item, is stored with its document and read back") {
  TestFolder folder;
  COleClientItem::Record record;
  {
    ComPtr<IStorage> root;
    // In a transacted storage nothing reaches the file before the root's own Commit.
    REQUIRE(StgCreateDocfile(folder / "a.rpt",
                             STGM_CREATE | STGM_READWRITE | STGM_TRANSACTED | STGM_SHARE_DENY_WRITE,
                             root) == S_OK);
    Document document(root);
    // The item joins its document, which owns it from here on; that is why no test calls delete on
    // one.
    auto* item = new COleClientItem(&document);
    REQUIRE(item->CreateStaticFromData(pictureData()));
    CHECK(document.changes == 1);
    Size extent;
    REQUIRE(item->GetExtent(extent));
    CHECK(extent == Size{53, 26});
    REQUIRE(item->GetExtentInTwips(extent));
    // The first extent is in hundredths of a millimetre, 2540 to the inch, and a twip is 1/1440
    // inch: 53 * 1440 / 2540 = 30, and 26 gives 14.7, rounded to 15.
    CHECK(extent == Size{30, 15});
    CHECK(drawn(*item) == 0xFF0000);
    CHECK(elementsOf(*root).empty());  // what is never saved leaves nothing behind
    REQUIRE(item->WriteItem() == S_OK);
    document.CommitItems(false);
    REQUIRE(root->Commit() == S_OK);
    // The record outlives the block, at whose end the document and its storage are closed. Record
    // and file together are then enough to find the item again.
    record = item->GetRecord();
    CHECK(record.number == 1);
  }
  ComPtr<IStorage> root;
  REQUIRE(StgOpenStorage(folder / "a.rpt", STGM_READWRITE | STGM_TRANSACTED | STGM_SHARE_DENY_WRITE, root) ==
          S_OK);
  CHECK(elementsOf(*root) == std::vector<std::string>{"Embedding 1"});
  Document document(root);
  auto* item = new COleClientItem(&document);
  REQUIRE(item->ReadItem(record) == S_OK);
  CHECK(item->GetType() == OleKind::Static);
  CHECK(item->GetPresentationData(CF_DIB) == smallDib());
  CHECK(drawn(*item, {15, 10}) == 0x0000FF);
  // Reading number 1 moves the next free number past it, so that a new item cannot be given a
  // storage already in use.
  CHECK(document.nextItemNumber == 2);
  CHECK_FALSE((new COleClientItem(&document))->TakeRecord(record));  // The other item has that number.
  CHECK(!item->Activate(OLEIVERB_PRIMARY));
  CHECK(item->GetLastStatus() == OLE_E_STATIC);
  item->Delete();
  // Deleting removes the item's storage and frees its number, which the next line takes again.
  CHECK(elementsOf(*root).empty());
  CHECK((new COleClientItem(&document))->TakeRecord(record));
}

TEST_CASE("an item without its program is shown, kept whole and copied; to edit it fails") {
  ComPtr<IStorage> source;
  REQUIRE(StgCreateInMemory(source) == S_OK);
  constexpr GUID unknown{"11111111-2222-3333-4444-555555555555"};
  struct {
    std::string name;
    std::string cache;
    // Where the cached picture cannot be read, a black frame with a white middle is drawn in its
    // place.
    uint32_t colour;  // at the frame's side and in the middle
    uint32_t middle;
  } cases[] = {
      {"with a picture", writePresentation({CF_DIB, DVASPECT_CONTENT, {100, 50}, smallDib()}), 0xFF0000,
       0xFF0000},
      {"damaged", writePresentation({CF_DIB, DVASPECT_CONTENT, {100, 50}, "damaged"}), 0x000000, 0xFFFFFF},
      {"unknown", writePresentation({RegisterClipboardFormat("Odd"), DVASPECT_CONTENT, {100, 50}, "?"}),
       0x000000, 0xFFFFFF},
      {"cut off", "\xFF", 0x000000, 0xFFFFFF},
  };
  for (auto& c : cases) {
    CAPTURE(c.name);
    // The cases share one source storage, and each round overwrites the streams of the round
    // before.
    REQUIRE(source->SetClass(unknown) == S_OK);
    REQUIRE(writeStream(*source, "\2OlePres000", c.cache) == S_OK);
    REQUIRE(writeStream(*source, "Own data", "its own") == S_OK);
    Document from, to;
    auto* item = new COleClientItem(&from);
    REQUIRE(item->CreateFromStorage(*source));
    CHECK(item->GetType() == OleKind::Embedded);
    CHECK(!item->Activate(OLEIVERB_PRIMARY));
    CHECK(item->GetLastStatus() == REGDB_E_CLASSNOTREG);

    COleDataSource data;
    item->GetClipboardData(data);
    CHECK(COleClientItem::CanCreateFromData(data));
    CHECK(!COleClientItem::CanCreateLinkFromData(data));
    auto* copy = new COleClientItem(&to);
    REQUIRE(copy->CreateFromData(data));
    CHECK(copy->GetClassID() == unknown);
    CHECK(drawn(*copy, {0, 10}) == c.colour);
    CHECK(drawn(*copy) == c.middle);
    REQUIRE(copy->WriteItem() == S_OK);
    ComPtr<IStorage> stored;
    // The item holds its storage open, which would clash with opening it exclusively below.
    copy->ReleaseStorage();
    REQUIRE(to.rootStorage->OpenStorage("Embedding 1", STGM_READ | STGM_SHARE_EXCLUSIVE, stored) == S_OK);
    CHECK(readStream(*stored, "Own data") == "its own");
    // Even a picture that could not be read is kept byte for byte, so nothing is lost that its own
    // program might still understand.
    CHECK(readStream(*stored, "\2OlePres000") == c.cache);
  }
}

TEST_CASE("items go with their document to a new place, or stay when only a copy is saved") {
  Document document;
  auto* item = new COleClientItem(&document);
  REQUIRE(item->CreateStaticFromData(pictureData()));
  REQUIRE(item->WriteItem() == S_OK);
  // First only a copy is saved and the item stays where it was; then the document moves to the new
  // root for good.
  for (bool remember : {false, true}) {
    ComPtr<IStorage> old = document.rootStorage, next;
    REQUIRE(StgCreateInMemory(next) == S_OK);
    document.rootStorage = next;
    // The item has not changed since it was last written. The flag says that the root is another
    // one, so the item has to be written there in full all the same.
    document.sameAsLoad = false;
    REQUIRE(item->WriteItem() == S_OK);
    document.CommitItems(remember);
    document.sameAsLoad = true;
    // After saving a copy the document goes back to its old root, where the item must still find
    // its data.
    if (!remember) document.rootStorage = old;
    CHECK(elementsOf(*next) == std::vector<std::string>{"Embedding 1"});
    old = nullptr;  // with `remember` nothing of the old place is needed
    CHECK(item->GetPresentationData(CF_DIB) == smallDib());
  }
  // The file is replaced under the document.
  std::string file;
  // Items must let go of their storages before the root is replaced, and can reopen them only once
  // the new root is in place. In between, the item has no storage and must still be drawn.
  document.ReleaseItemStorages();
  CHECK(drawn(*item) == 0xFF0000);
  REQUIRE(StgBytes(*document.rootStorage, file) == S_OK);
  REQUIRE(StgOpenInMemory(file, document.rootStorage) == S_OK);
  document.ReopenItemStorages();
  CHECK(item->GetPresentationData(CF_DIB) == smallDib());
}

TEST_CASE("an item that a client holds outlives its document") {
  COleClientItem* item;
  {
    Document document;
    item = new COleClientItem(&document);
    REQUIRE(item->CreateStaticFromData(pictureData()));
    // The client becomes a second holder beside the document. When the document goes, it cuts its
    // tie to the item but leaves it alive; the last release answers 0.
    item->ExternalAddRef();
  }
  CHECK(!item->GetDocument());
  CHECK(drawn(*item) == 0xFF0000);
  CHECK(item->ExternalRelease() == 0);
}

TEST_CASE("files become packages, picture files with their picture") {
  TestFolder folder;
  writeFile(folder / "notes.txt", "some notes");
  writeFile(folder / "small.bmp", writePictureFile({CF_DIB, DVASPECT_CONTENT, {}, smallDib()}));
  Document document;
  auto* item = new COleClientItem(&document);
  // A missing file and a folder are both refused, and the item stays empty and fit for the next
  // attempt.
  CHECK(!item->CreateFromFile(folder / "missing.txt"));
  CHECK(item->GetLastStatus() == STG_E_FILENOTFOUND);
  CHECK(!item->CreateFromFile(folder.path));
  CHECK(!item->HasObject());
  REQUIRE(item->CreateFromFile(folder / "notes.txt"));
  CHECK(item->GetClassID() == CLSID_Package);
  Size extent;
  CHECK(item->GetExtent(extent));
  REQUIRE(item->WriteItem() == S_OK);
  ComPtr<IStorage> stored;
  item->ReleaseStorage();
  REQUIRE(document.rootStorage->OpenStorage("Embedding 1", STGM_READ | STGM_SHARE_EXCLUSIVE, stored) == S_OK);
  std::string native = readStream(*stored, "\1Ole10Native").value_or("");
  CHECK(native.find("notes.txt") != std::string::npos);
  // The file's content follows its length: 0x0A is the 10 bytes of the text. The 14 is needed
  // because the string has zeros within it.
  CHECK(native.find(std::string("\x0A\0\0\0some notes", 14)) != std::string::npos);
  // The first four bytes hold the size of what follows, not counting themselves.
  CHECK(*reinterpret_cast<const uint32_t*>(native.data()) == native.size() - 4);
  // The same item takes a new object in place of the first.
  REQUIRE(item->CreateFromFile(folder / "small.bmp"));
  CHECK(drawn(*item) == 0xFF0000);
}

TEST_CASE("a link shows its file's picture, and the new one after an update") {
  TestFolder folder;
  std::string red = smallDib(), blue = red;
  // Bytes 40 to 42 and 43 to 45 are the two pixels. Swapping their outer bytes exchanges red and
  // blue, so the side that drawn looks at turns blue.
  std::swap(blue[40], blue[43]);
  std::swap(blue[42], blue[45]);
  auto bitmapFile = [](const std::string& dib) {
    return writePictureFile({CF_DIB, DVASPECT_CONTENT, {}, dib});
  };
  writeFile(folder / "a.bmp", bitmapFile(red));
  Document document;
  document.path = folder / "report.rpt";
  auto* item = new COleClientItem(&document);
  REQUIRE(item->CreateLinkFromFile(folder / "a.bmp"));
  CHECK(item->GetType() == OleKind::Linked);
  // Document and picture share a folder, so the relative name is the bare file name. The
  // document's path has to be set before the link is made.
  CHECK(item->GetLink()->relative == "a.bmp");
  CHECK(item->IsLinkUpToDate());
  CHECK(document.HasLinksToUpdate());
  CHECK(drawn(*item) == 0xFF0000);

  writeFile(folder / "a.bmp", bitmapFile(blue));
  // Two writes in quick succession could bear the same time, and the change would go unnoticed; so
  // the time is set ahead.
  std::filesystem::last_write_time(folder / "a.bmp",
                                   std::filesystem::file_time_type::clock::now() + std::chrono::seconds(5));
  CHECK(!item->IsLinkUpToDate());
  // Drawing uses the picture kept in the item; the new one is not fetched before UpdateLink.
  CHECK(drawn(*item) == 0xFF0000);
  REQUIRE(item->UpdateLink());
  CHECK(item->IsLinkUpToDate());
  CHECK(drawn(*item) == 0x0000FF);

  COleDataSource data;
  item->GetClipboardData(data);
  CHECK(COleClientItem::CanCreateLinkFromData(data));
  auto* copy = new COleClientItem(&document);
  REQUIRE(copy->CreateLinkFromData(data));
  CHECK(copy->GetLink()->path == folder / "a.bmp");

  std::filesystem::remove(folder / "a.bmp");
  CHECK(!item->UpdateLink());
  CHECK(item->GetLastStatus() == MK_E_CANTOPENFILE);
  // A failed update leaves the last picture in place.
  CHECK(drawn(*item) == 0x0000FF);
  const int changes = document.changes;
  REQUIRE(item->SetLinkUpdateOptions(OLEUPDATE_ONCALL));
  CHECK(document.changes == changes + 1);
  REQUIRE(copy->SetLinkUpdateOptions(OLEUPDATE_ONCALL));
  // Both links had to be set to update on call; a single automatic one would make the answer true.
  CHECK(!document.HasLinksToUpdate());
}

TEST_CASE("a copied link keeps its file in a document of another folder, which has one of that name") {
  TestFolder folder;
  for (const char* name : {"first", "other"}) {
    std::filesystem::create_directory(folder / name);
    writeFile(folder / (std::string(name) + "/a.bmp"),
              writePictureFile({CF_DIB, DVASPECT_CONTENT, {}, smallDib()}));
  }
  Document first, other;
  first.path = folder / "first/report.rpt";
  other.path = folder / "other/report.rpt";
  auto* item = new COleClientItem(&first);
  REQUIRE(item->CreateLinkFromFile(folder / "first/a.bmp"));
  // Copies the link, as it stands at the moment of the call, into the other document.
  const auto copied = [&] {
    COleDataSource data;
    item->GetClipboardData(data);
    auto* copy = new COleClientItem(&other);
    REQUIRE(copy->CreateFromData(data));
    return copy;
  };

  // The document has moved together with its picture.
  std::filesystem::rename(folder / "first", folder / "moved");
  // The absolute path from when the link was made is out of date now. The relative name, taken
  // from the document's new path, still leads to the picture, and the copy has to receive that
  // place.
  first.path = folder / "moved/report.rpt";
  COleClientItem* copy = copied();
  CHECK(copy->GetLink()->path == folder / "moved/a.bmp");
  CHECK(copy->UpdateLink());

  std::filesystem::remove(folder / "moved/a.bmp");
  // One copy was made before the file went and one is made after. Neither may fall back on
  // other/a.bmp, which has the same relative name but is not the linked file.
  for (COleClientItem* one : {copy, copied()}) {
    CHECK(!one->UpdateLink());
    CHECK(one->GetLastStatus() == MK_E_CANTOPENFILE);
  }
}

// Becoming another user takes root's rights, so the test is skipped for anyone else.
TEST_CASE("a link to a file that may not be read keeps its last picture" * doctest::skip(geteuid() != 0)) {
  constexpr uid_t kNobody = 65534;
  TestFolder folder;
  // Others may enter the folder, so that the refusal comes from the file's own mode of 0600.
  REQUIRE_FALSE(chmod(folder.path.c_str(), 0755));
  const std::string path = folder / "a.bmp";
  writeFile(path, writePictureFile({CF_DIB, DVASPECT_CONTENT, {}, smallDib()}));
  Document document;
  auto* item = new COleClientItem(&document);
  REQUIRE(item->CreateLinkFromFile(path));
  // setuid to an ordinary user cannot be taken back, so it happens in another process. The answer
  // names the step that failed: 1 for the setup, 2 for a link that was bound or gave another
  // status, 3 for the wrong picture.
  const int failure = inAnotherProcess([&] {
    if (chmod(path.c_str(), 0600) || setuid(kNobody)) return 1;
    if (item->BindLink() || item->GetLastStatus() != MK_E_CANTOPENFILE) return 2;
    return drawn(*item) == 0xFF0000 ? 0 : 3;
  });
  CHECK(failure == 0);
}

TEST_CASE("a link to a document that is of another class now needs to be bound anew") {
  TestFolder folder;
  // Writes the file anew with the given class. The storage is closed on return, before the link
  // opens the file.
  auto document = [&](const GUID& clsid) {
    ComPtr<IStorage> storage;
    REQUIRE(StgCreateDocfile(folder / "a.doc", STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE,
                             storage) == S_OK);
    REQUIRE(storage->SetClass(clsid) == S_OK);
  };
  document(GUID{"11111111-0000-0000-0000-000000000000"});
  Document owner;
  auto* item = new COleClientItem(&owner);
  REQUIRE(item->CreateLinkFromFile(folder / "a.doc"));
  document(GUID{"22222222-0000-0000-0000-000000000000"});
  // UpdateLink refuses a file whose class differs from the one that the link was made with.
  // BindLink accepts the new class, after which updating works again.
  CHECK(!item->UpdateLink());
  CHECK(item->GetLastStatus() == OLE_E_CLASSDIFF);
  CHECK(item->BindLink());
  CHECK(item->UpdateLink());
}

TEST_CASE("the document's archive holds its items") {
  static constexpr ArchivedClass classes[] = {archived<COleClientItem>("OleTestItem")};
  registerArchivedClasses(classes);
  CMemFile file;
  ComPtr<IStorage> root;
  {
    Document document;
    // Keeps the root alive beyond its document: the archive holds the items' records and the
    // storage their content, and reading needs both.
    root = document.rootStorage;
    for (int i = 0; i < 2; ++i) REQUIRE((new COleClientItem(&document))->CreateStaticFromData(pictureData()));
    CArchive ar(file, CArchive::store, &document);
    document.Serialize(ar);
    ar.Close();
  }
  Document document(root);
  file.Seek(0, CFile::begin);
  // The archive carries the document that the items read from it are to join.
  CArchive ar(file, CArchive::load, &document);
  document.Serialize(ar);
  REQUIRE(document.items().size() == 2);
  CHECK(drawn(*document.items()[1]) == 0xFF0000);
  CHECK(document.items()[1]->GetRecord().number == 2);
}

// ---- An object whose program lives in this process

namespace {

struct Watched : COleClientItem {
  using COleClientItem::COleClientItem;
  // Collects the calls in order, so that one comparison shows both which came and when.
  std::string seen;
  void OnActivate() override { seen += "activated "; }
  void OnDeactivateUI(bool) override { seen += "deactivated "; }
  void OnChange(OleChange what, uint32_t) override {
    if (what == OleChange::Closed) seen += "closed ";
  }
};

}  // namespace

TEST_CASE("an item is edited by its program when that lives in this process") {
  static constexpr ClassEntry classes[] = {creatable<Counter>("OleTest.Counter", kCounter)};
  // Registered for one test and revoked at its end, since others register the same class id, one
  // of them with a different program.
  registerClasses(classes);
  Document document;
  auto* item = new Watched(&document);
  REQUIRE(item->CreateNewItem(kCounter));
  CHECK(!item->Activate(7));
  CHECK(item->GetLastStatus() == OLEOBJ_E_INVALIDVERB);
  REQUIRE(item->Activate(OLEIVERB_PRIMARY));
  CHECK(item->IsActive());
  // The program counts each activation, and its colour alternates: blue, red and blue in the three
  // drawings of this test. A count that was not kept would begin with blue again after the item
  // was closed.
  CHECK(drawn(*item) == 0x0000FF);
  item->Close();
  CHECK(!item->IsActive());
  CHECK(!item->GetServer());
  CHECK(item->seen == "activated deactivated closed ");
  REQUIRE(item->Activate(OLEIVERB_PRIMARY));
  CHECK(drawn(*item) == 0xFF0000);  // it was saved when it closed, and counted on
  REQUIRE(item->WriteItem() == S_OK);
  item->ReleaseStorage();
  REQUIRE(item->ReopenStorage() == S_OK);
  REQUIRE(item->Activate(OLEIVERB_PRIMARY));
  CHECK(drawn(*item) == 0x0000FF);
  revokeClasses(classes);
}

TEST_CASE("a program's own picture file is not taken for the item's picture of it") {
  static constexpr ClassEntry classes[] = {creatable<Counter>("OleTest.Counter", kCounter)};
  registerClasses(classes);
  const std::string own = writePictureFile({CF_DIB, DVASPECT_CONTENT, {}, smallDib()});
  ComPtr<IStorage> source, copy;
  REQUIRE(StgCreateInMemory(source) == S_OK);
  REQUIRE(source->SetClass(kCounter) == S_OK);
  REQUIRE(writeStream(*source, "CONTENTS", own) == S_OK);
  Document document;
  auto* item = new COleClientItem(&document);
  REQUIRE(item->CreateFromStorage(*source));
  CHECK(drawn(*item) == 0xFF0000);  // there is no other picture yet
  REQUIRE(item->Activate(OLEIVERB_PRIMARY));
  // The program has supplied a picture by now, and it takes precedence over the one in CONTENTS.
  CHECK(drawn(*item) == 0x0000FF);
  REQUIRE(item->WriteItem() == S_OK);
  item->ReleaseStorage();
  REQUIRE(document.rootStorage->OpenStorage("Embedding 1", STGM_READ | STGM_SHARE_EXCLUSIVE, copy) == S_OK);
  // Saving must not put the new picture into the program's own stream.
  CHECK(readStream(*copy, "CONTENTS") == own);
  revokeClasses(classes);
}

TEST_CASE("of several pictures that a program has left, the one that is shown is renewed") {
  static constexpr ClassEntry classes[] = {creatable<Counter>("OleTest.Counter", kCounter)};
  registerClasses(classes);
  ComPtr<IStorage> source;
  REQUIRE(StgCreateInMemory(source) == S_OK);
  REQUIRE(source->SetClass(kCounter) == S_OK);
  // Both streams hold a picture of the same kind. If only the one that is not shown were renewed,
  // the item would stay red.
  for (const char* stream : {"\2OlePres000", "\2OlePres001"})
    REQUIRE(writeStream(*source, stream,
                        writePresentation({CF_DIB, DVASPECT_CONTENT, {100, 50}, smallDib()})) == S_OK);
  Document document;
  auto* item = new COleClientItem(&document);
  REQUIRE(item->CreateFromStorage(*source));
  CHECK(drawn(*item) == 0xFF0000);
  REQUIRE(item->Activate(OLEIVERB_PRIMARY));
  CHECK(drawn(*item) == 0x0000FF);
  item->Close();
  revokeClasses(classes);
}

TEST_CASE("a change that nobody sees changes the document when the program hands it over") {
  static constexpr ClassEntry classes[] = {creatable<Counter>("OleTest.Counter", kCounter)};
  registerClasses(classes);
  Document document;
  auto* item = new COleClientItem(&document);
  REQUIRE(item->CreateNewItem(kCounter));
  REQUIRE(item->Activate(OLEIVERB_PRIMARY));
  // The server is the Counter object itself, as the program runs in this process, so the test can
  // reach its fields.
  auto& program = *static_cast<Counter*>(item->GetServer());
  COleDataSource copy;
  // Closing comes last, because it lets go of the program that the other ways still use.
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"the program saves",
       [&] {
         CHECK(program.site->SaveObject() == S_OK);
       }},
      {"the item is copied",
       [&] {
         item->GetClipboardData(copy);
       }},
      {"the item is closed",
       [&] {
         item->Close();
       }},
  };
  for (const auto& [way, handOver] : ways) {
    INFO(way);
    // The program is changed without telling anybody, so the document can learn of it only from
    // the handing over, and must then count it exactly once.
    program.dirty = true;
    document.changes = 0;  // as after a save
    handOver();
    CHECK(document.changes == 1);
  }
  revokeClasses(classes);
}

TEST_CASE("a change by a program that cannot draw changes the document") {
  struct Blind : Counter {
    // With no new picture to be had, the notice alone has to mark the document as changed.
    HRESULT Draw(uint32_t, CDC&, Rect) override { return E_FAIL; }
  };
  static constexpr ClassEntry classes[] = {creatable<Blind>("OleTest.Counter", kCounter)};
  registerClasses(classes);
  Document document;
  auto* item = new COleClientItem(&document);
  REQUIRE(item->CreateNewItem(kCounter));
  REQUIRE(item->Activate(OLEIVERB_PRIMARY));
  document.changes = 0;  // as after a save
  // Sent by hand through the sink that the item gave to the program; -1 stands for the whole
  // content.
  static_cast<Counter*>(item->GetServer())->sink->OnViewChange(DVASPECT_CONTENT, -1);
  CHECK(document.changes == 1);
  item->Close();
  revokeClasses(classes);
}

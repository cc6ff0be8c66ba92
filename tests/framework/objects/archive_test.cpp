/*
 * Writes values, objects and side streams through an archive and compares them with exact bytes,
 * then loads them back, or loads hand-made bytes that must fail with a given code. One helper runs
 * a writer over a file in memory and answers its bytes as hex; another opens an archive over such
 * hex. Three small registered classes, two of them related, show which objects a reader accepts.
 */
#include "framework/objects/archived_class.h"
#include "framework/objects/document_base.h"
#include "support/hex.h"
#include "support/limited_file.h"

using namespace vr;

namespace {

struct Label : QMObject {
  std::string text;
  ErrorCode SerializeEx(QMArchive& archive) override {
    // The word 1280 is version 0x500, stored as 00 05 ahead of the text. On loading, a different
    // version ends here and the text is not read.
    if (auto e = archive.IsStoring() ? archive.WriteWord(1280) : archive.ReadVersion({1280})) return e;
    return archive.IsStoring() ? archive.WriteString(text) : archive.ReadString(text);
  }
};
// Inherits the stored form of Label, so the class name in the bytes is what tells the two apart.
struct Heading : Label {};
struct Stranger : QMObject {};

void registerClasses() {
  static constexpr ArchivedClass kClasses[] = {archived<Label>("Lb"), archived<Heading>("Hd"),
                                               archived<Stranger>("St")};
  // More than one test calls this in the same process; the static makes the registration happen
  // once.
  [[maybe_unused]] static const bool once = [] {
    registerArchivedClasses(kClasses);
    return true;
  }();
}

std::string stored(const std::function<ErrorCode(QMArchive&)>& write, bool textInMemory = false) {
  QMMemFile file;
  QMArchive archive(file, CArchive::store, nullptr, textInMemory);
  // The archive must be closed before the bytes are taken, since it may still hold some back.
  REQUIRE((!write(archive) && !archive.Close()));
  return hexOf(file.GetBytes());
}

struct Loading {
  explicit Loading(std::string_view hex) : file(bytesOfHex(hex)) {}
  QMArchive* operator->() { return &archive; }
  // Declared before the archive that is built over it, so it exists earlier and is destroyed
  // later.
  QMMemFile file;
  QMArchive archive{file, CArchive::load};
};

}  // namespace

TEST_CASE("Archives: values have their bytes") {
  // A string starts with its count, and a letter that has no single-byte form becomes a question
  // mark: Ω is stored as 3F. An optional string starts with a word that is 1 when there is no
  // text.
  const struct {
    ErrorCode (*write)(QMArchive&);
    const char* bytes;
  } cases[] = {
      {[](QMArchive& a) { return a.WriteBool(-1); }, "FF FF"},
      {[](QMArchive& a) {
         return a.WriteSize({1, -2});
       },
       "01 00 00 00 FE FF FF FF"},
      {[](QMArchive& a) { return a.WriteString("éΩ"); }, "02 E9 3F"},
      {[](QMArchive& a) { return a.WriteOptionalString(std::nullopt); }, "01 00"},
      {[](QMArchive& a) { return a.WriteOptionalString(""); }, "00 00 00"},
  };
  for (auto& c : cases) CHECK(stored(c.write) == c.bytes);

  Rect rect;
  CHECK(!Loading(stored([](QMArchive& a) { return a.WriteRect({1, 2, 3, -4}); }))->ReadRect(rect));
  CHECK(rect == Rect{1, 2, 3, -4});
  int32_t number = 0;
  CHECK(!Loading("FF FF")->ReadWordAsInt(number));
  CHECK(number == -1);
  std::optional<std::string> text = "before";
  // A stored absence leaves the variable as it was, while a stored empty text replaces it.
  CHECK((!Loading("01 00")->ReadOptionalString(text) && text == "before"));
  CHECK((!Loading("00 00 00")->ReadOptionalString(text) && text == ""));

  QMStringArray texts{"Ω", "", "漢"}, loaded{"before"};
  // The last argument sets textInMemory, which keeps letters that the plain form loses.
  Loading fromMemory(stored([&](QMArchive& a) { return SerializeStrings(a, texts); }, true));
  CHECK(!SerializeStrings(fromMemory.archive, loaded));
  CHECK(loaded == texts);
}

TEST_CASE("Archives: failures are codes") {
  std::string text;
  CHECK(Loading("05 61")->ReadString(text) == error::archiveEndOfFile);
  CHECK(Loading("")->WriteByte(1) == error::archiveReadOnly);
  CHECK(Loading("01 05")->ReadVersion({0x500}) == error::unsupportedVersion);
  // One byte of room is too little for a word, but the archive buffers it, so the failure shows at
  // Close.
  LimitedFile full(1);
  QMArchive archive(full, CArchive::store);
  CHECK(!archive.WriteWord(1));
  CHECK(archive.Close() == error::diskFull);
}

TEST_CASE("Archives: lists of objects keep their classes and their gaps") {
  registerClasses();
  QMOwnerArray<Label> list, loaded;
  list.Add(std::make_unique<Heading>()).text = "a";
  list.InsertAt(At{1}, nullptr);
  const std::string bytes = stored([&](QMArchive& a) { return SerializeObjects(a, list); });
  // The count 2 comes first, then FF FF for a new class, 00 00, the length and letters of Hd, the
  // version and the text. The closing 00 00 is the null entry.
  CHECK(bytes == "02 00 00 00 FF FF 00 00 02 00 48 64 00 05 01 61 00 00");
  Loading loading(bytes);
  REQUIRE(!SerializeObjects(loading.archive, loaded));
  REQUIRE(loaded.GetSize() == 2);
  CHECK((dynamic_cast<Heading*>(loaded[0]) && loaded[0]->text == "a" && !loaded[1]));

  std::unique_ptr<Label> newer;
  CHECK(Loading("FF FF 00 00 02 00 4C 62 01 05 00")->ReadObject(newer) == error::unsupportedVersion);
}

TEST_CASE("Archives: only classes of the expected kind are made") {
  registerClasses();
  auto classOf = [](const CObject& object) {
    return stored([&](QMArchive& a) { return WriteClassOf(a, object); });
  };
  const struct {
    std::string bytes;
    ErrorCode code;
  } cases[] = {
      {classOf(Label())},
      {classOf(Heading())},
      {classOf(Stranger()), error::notSupported},
      {"FF FF 00 00 02 00 3F 3F", error::archiveBadClass},
      {"00 00", error::archiveBadIndex},
      {"FF FF 00", error::archiveEndOfFile},
  };
  for (auto& c : cases) {
    Loading loading(c.bytes);
    // Starts with an object in place, so that a failure is seen to clear it.
    auto label = std::make_unique<Label>();
    CHECK(CreateArchived(loading.archive, label) == c.code);
    CHECK((c.code ? !label : classOf(*label) == c.bytes));
  }
}

TEST_CASE("Archives: side streams lie beside the main one") {
  struct Document : QMDocBase {
    // Storing goes ahead for 0x502 despite this answer; loading then refuses it.
    bool IsFeatureSupported(uint16_t id) const override { return id != 0x502; }
  } document;
  REQUIRE(StgCreateInMemory(document.rootStorage) == S_OK);
  QMOleStreamFile contents;
  REQUIRE(!contents.CreateStream(*document.rootStorage, "Contents",
                                 CFile::modeCreate | CFile::modeReadWrite | CFile::shareExclusive));
  QMArchive storing(contents, CArchive::store, &document);
  for (uint16_t id : {257, 0x502, 0x601}) {
    QMArchive* side = storing.GetSlipStream(id);
    REQUIRE(side);
    CHECK(side == storing.GetSlipStream(id));
    CHECK(!side->WriteWord(id));
  }
  REQUIRE(!storing.Close());
  CHECK(QMOleStreamFile().OpenStream(*document.rootStorage, "Contents SS 257l", CFile::shareExclusive) == 0);

  QMArchive loading(contents, CArchive::load, &document);
  for (uint16_t id : {257, 0x601}) {
    QMArchive* side = loading.GetSlipStream(id);
    REQUIRE(side);
    CHECK(side->GetDocument() == &document);
    CHECK(!side->ReadVersion({id}));
  }
  CHECK(!loading.GetSlipStream(0x502));  // it is there, but not in files of this version
  CHECK(!loading.GetSlipStream(0x50A));
  // Asking in vain for a stream must not create it.
  CHECK(!document.StreamExists(0x50A, "Contents SS"));
  QMMemFile clipboard;
  // A file in memory has no storage around it in which a side stream could lie.
  CHECK(!QMArchive(clipboard, CArchive::store, &document).GetSlipStream(257));
}

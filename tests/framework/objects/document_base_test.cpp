/*
 * Tries what a document does for its storage, its clients and its named objects. Streams are named
 * from a base and an id, then made, opened and destroyed under those names in a storage held in
 * memory. Nested documents write a letter as they end, which makes the order of their destruction
 * visible. Named objects register with a document, are looked up in any letter case, and may
 * outlive it.
 */
#include "framework/objects/document_base.h"

#include "framework/files/file.h"
#include "framework/objects/proxy.h"

using namespace vr;

TEST_CASE("Streams are named by base name and id") {
  const struct {
    const char* base;
    uint32_t id;
    const char* name;
    // The limit is 31 characters: 19 for the base, a space, ten digits and the l. Letters count,
    // not bytes, so 19 Greek characters fit as well. A name that is too long is still written out.
    bool fits;
  } cases[] = {
      {"DataSource1", 7, "DataSource1 7l", true},
      {"", 0, "Binary Data 0l", true},
      {"Contents SS", 257, "Contents SS 257l", true},
      {"nineteen characters", 4294967295, "nineteen characters 4294967295l", true},
      {"twenty characters...", 4294967295, "twenty characters... 4294967295l", false},
      {"δεκαεννιά γράμματα!", 4294967295, "δεκαεννιά γράμματα! 4294967295l", true},
  };
  for (auto& c : cases) {
    std::string name;
    CHECK(QMDocBase::MakeStreamName(name, c.base, c.id) == c.fits);
    CHECK(name == c.name);
  }
}

TEST_CASE("A document knows its streams") {
  QMDocBase document;
  CHECK(!document.StreamExists(5));
  CHECK(!document.DestroyStream(5));
  REQUIRE(StgCreateInMemory(document.rootStorage) == S_OK);
  {
    // The scope gives back the exclusively opened stream before the document looks for it.
    ComPtr<IStream> stream;
    REQUIRE(document.rootStorage->CreateStream(
                "IndexStream 5l", STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream) == S_OK);
  }
  CHECK(document.StreamExists(5, "IndexStream"));
  CHECK(!document.StreamExists(5));
  CHECK(document.DestroyStream(5, "IndexStream"));
  CHECK(!document.StreamExists(5, "IndexStream"));
}

TEST_CASE("Streams are made and opened by id, which the document remembers") {
  constexpr uint32_t kOpen = CFile::modeReadWrite | CFile::shareExclusive, kMake = kOpen | CFile::modeCreate;
  QMDocBase document;
  CHECK(!document.OpenStreamFile(1, kMake));  // nowhere to make it
  REQUIRE(StgCreateInMemory(document.rootStorage) == S_OK);
  ComPtr<IStorage> other;
  REQUIRE(StgCreateInMemory(other) == S_OK);
  const struct {
    uint32_t id, flags;
    const char* base;
    // Null stands for the document's root storage. Stream 7 was made there, so it is not found in
    // the other one.
    IStorage* storage;
    const char* name;  // null: cannot be had
    // Rises to one past the highest id asked for, even when opening failed, as with 9; asking for
    // 3 after 7 leaves it at 8. The last id has no successor in 32 bits, and its refused name
    // leaves the number at 10.
    uint32_t next;
  } cases[] = {
      {7, kMake, "Totals", nullptr, "Totals 7l", 8},
      {3, kMake, "", nullptr, "Binary Data 3l", 8},
      {7, kOpen, "Totals", nullptr, "Totals 7l", 8},
      {7, kOpen, "Totals", other.get(), nullptr, 8},
      {8, kMake, "Totals", other.get(), "Totals 8l", 9},
      {9, kOpen, "Totals", nullptr, nullptr, 10},
      {4294967295, kMake, "a name that is far too long", nullptr, nullptr, 10},
  };
  for (auto& c : cases) {
    auto file = document.OpenStreamFile(c.id, c.flags, c.base, c.storage);
    CHECK((file ? file->GetStreamName() : "none") == (c.name ? c.name : "none"));
    CHECK(document.nextStreamId == c.next);
  }
}

TEST_CASE("A client of a document within others holds the root, which goes last") {
  struct Document : QMDocBase {
    std::string& ends;
    char name;
    Document(std::string& e, char n) : ends(e), name(n) {}
    Document(Document& parent, char n) : QMDocBase(parent), ends(parent.ends), name(n) {}
    ~Document() override { ends += name; }
  };
  std::string ends;
  auto* root = new Document(ends, 'R');
  auto* middle = new Document(*root, 'M');
  auto* inner = new Document(*middle, 'I');
  // Plays the part of the owners. The documents delete themselves when their last hold goes, so
  // the test has no delete.
  for (Document* d : {root, middle, inner}) d->Keep();
  CHECK(&inner->GetRootDocument() == root);

  inner->ExternalAddRef();
  inner->ExternalAddRef();
  for (Document* d : {root, middle, inner}) d->LetGo();  // their owners are gone
  // Nothing holds the middle document, so it goes at once. The inner one must therefore keep hold
  // of the root without going through its parent.
  CHECK(ends == "M");
  inner->ExternalRelease();
  CHECK(ends == "M");
  // Two references were added, so this second release is the one that ends the inner document and
  // then the root.
  inner->ExternalRelease();
  CHECK(ends == "MIR");
}

namespace {
struct Named : QMNamedObjectWithProxy {
  using QMNamedObjectWithProxy::TakeName;
  QMDocBase* GetDocument() const override { return nullptr; }
  Kept<QMProxy> CreateProxy() override { return nullptr; }
  std::string GetDefaultNamePrefix() const override { return "Thing"; }
  uint16_t GetNameKind() const override { return 1; }
};
}  // namespace

TEST_CASE("A named object may outlive its document") {
  Named object;
  auto document = std::make_unique<QMDocBase>();
  object.TakeName("Total", document.get());
  REQUIRE(document->FindNamedObject("total") == &object);
  document = nullptr;
  // The object still has its name after the document died, and giving it up must not reach into
  // the dead document.
  CHECK(object.UnregisterName());
}

TEST_CASE("A name belongs to one object, in any letter case") {
  QMDocBase document;
  Named a, b;
  a.TakeName("Größe1", &document);
  // TakeName has registered the object already, as the test above shows. The holder of a name may
  // register again; another object may not take it.
  CHECK(document.RegisterNamedObject(a));
  b.TakeName("GRÖßE1", &document);
  CHECK(!document.RegisterNamedObject(b));
  // The failed attempt must leave the entry of the other object in place, which the next lookup
  // confirms.
  CHECK(!document.UnregisterNamedObject(b));
  CHECK(document.FindNamedObject("gRößE1") == &a);
  CHECK(document.UnregisterNamedObject(a));
  CHECK(!document.UnregisterNamedObject(a));
  CHECK(!document.FindNamedObject("Größe1"));
}

TEST_CASE("Whatever names come and go, each object is found by its own") {
  QMDocBase document;
  // Sized once, because the document finds objects by their address and they must not move while
  // registered.
  std::vector<Named> objects(500);
  const auto nameOf = [](size_t i) {
    return "Object" + std::to_string(i);
  };
  for (size_t i = 0; i < objects.size(); ++i) objects[i].TakeName(nameOf(i), &document);
  // Takes out 167 of the 500 names, so that the lookups have to get past the gaps and still find
  // the other 333.
  for (size_t i = 0; i < objects.size(); i += 3) CHECK(objects[i].UnregisterName());
  for (size_t i = 0; i < objects.size(); ++i)
    CHECK(document.FindNamedObject(nameOf(i)) == (i % 3 ? &objects[i] : nullptr));
}

TEST_CASE("Default names are numbered by kind") {
  QMDocBase document;
  CHECK(document.NextKindNumber(4) == 1);
  CHECK(document.NextKindNumber(4) == 2);
  // Kind 5 has its own count, which the two numbers given to kind 4 did not advance.
  CHECK(document.NextKindNumber(5) == 1);
}

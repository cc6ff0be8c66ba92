/*
 * Pins down how objects reach COM clients and how they are named within a document. The first
 * cases follow references: a client holds a proxy, the proxy holds the document while it has
 * clients, and the document owns its items. Words added to the string ends record what was
 * destroyed and in which order, so the string is declared before the objects that write to it. The
 * later cases work on the name space of a QMDocBase: setting, defaulting, moving, saving and
 * pasting names.
 */
#include "client_objects.h"
#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "platform/com/dispatch.h"
#include "platform/com/error_info.h"

using namespace client_objects;

TEST_CASE("Proxy: all clients together hold the document once, and the proxy outlives them") {
  std::string ends;
  auto document = makeKept<Document>(ends);
  Item& item = document->add();
  QMProxy* proxy = item.GetProxy();
  CHECK(item.GetIDispatch(false));
  CHECK(!item.GetInterface(IEnumVARIANT::iid, true));
  // GetIDispatch(false) hands out a pointer without counting it, so there is no client yet and the
  // document is not held.
  CHECK(document->RefCount() == 0);
  {
    auto first = item.dispatch();
    ComPtr<INamed> second;
    CHECK(item.QueryInterface(INamed::iid, second.outVoid()) == S_OK);
    // Each client counts on the proxy, but the proxy takes just one reference to the document,
    // however many clients it has.
    CHECK(proxy->RefCount() == 2);
    CHECK(document->RefCount() == 1);
  }
  CHECK(document->RefCount() == 0);
  // Losing its last client does not destroy the proxy. It goes with its item in DeleteAll.
  CHECK(item.GetProxy() == proxy);
  CHECK(ends == "");
  document->items.DeleteAll();
  CHECK(ends == "proxy ");
}

TEST_CASE("Proxy: a client keeps it beyond its object, its document and the root") {
  std::string ends;
  auto root = makeKept<Document>(ends);
  auto inner = makeKept<Document>(*root);
  Item& item = inner->add();
  auto client = item.dispatch();
  CHECK(QMProxy::FromUnknown(client.get()) == &item);

  Variant name;
  SUBCASE("the object goes first") {
    // Deleting the item cuts the proxy off from it but not from the document: property calls then
    // answer E_UNEXPECTED, and both documents live until the client lets go.
    inner->items.DeleteAll();
    inner.reset();
    root.reset();
    CHECK(getProperty(client.get(), "parameterName", name) == E_UNEXPECTED);
    CHECK(!QMProxy::FromUnknown(client.get()));
    CHECK(ends == "");
    client = nullptr;
    CHECK(ends == "proxy subdocument root ");
  }
  SUBCASE("the object goes with its document") {
    // The item stays alive here, because the client's proxy still holds the inner document. On
    // release the item is destroyed as part of that document, so "proxy" comes after
    // "subdocument".
    inner.reset();
    root.reset();
    CHECK(getProperty(client.get(), "parameterName", name) == S_OK);
    CHECK(name.text() == "Text1");
    CHECK(ends == "");
    client = nullptr;
    CHECK(ends == "subdocument proxy root ");
  }
}

TEST_CASE("Proxy: an object whose proxy cannot be made hands nothing out") {
  struct Poor : Item {
    Poor() : Item(nullptr) {}
    Kept<QMProxy> CreateProxy() override { throw std::bad_alloc(); }
  } item;
  // Starts as a valid address, so that the check for null proves that QueryInterface cleared it on
  // failure.
  void* out = &item;
  CHECK(item.QueryInterface(IDispatch::iid, &out) == E_OUTOFMEMORY);
  CHECK(!out);
  CHECK(!item.GetIDispatch(true));
  CHECK(!item.GetInterface(INamed::iid, true));
}

TEST_CASE("Proxy: wrappers belong to their clients, and only proxies lead to an object") {
  std::string ends;
  auto document = makeKept<Document>(ends);
  // The client's reference is the only one to the wrapper. Releasing it destroys the wrapper,
  // which until then keeps the document alive.
  auto* wrapper = new QMDualWrapperObject(document.get());
  ComPtr<IUnknown> client(static_cast<IUnknown*>(wrapper->GetInterface(IUnknown::iid, false)));
  CHECK(QMDualObject::FromUnknown(client.get()) == wrapper);
  CHECK(wrapper->RefCount() == 1);
  CHECK(!QMProxy::FromUnknown(client.get()));
  CHECK(!QMDualObject::FromUnknown(createErrorInfo({}).get()));
  CHECK(!QMDualObject::FromUnknown(nullptr));
  document.reset();
  CHECK(ends == "");
  client = nullptr;
  CHECK(ends == "root ");
}

TEST_CASE("Proxy: an object that answers a bare code fails its archive") {
  struct Refusing : QMCOMObject {
    ErrorCode SerializeEx(QMArchive&) override { return error::invalidName; }
  } object;
  QMMemFile file;
  QMArchive archive(file, CArchive::store);
  // Clears what earlier cases may have left, so that the code seen below comes from SerializeEx.
  QMClearError();
  CHECK(guarded([&] { object.Serialize(archive); }) == error::invalidName);
}

TEST_CASE("Names: letters and digits, once in a document") {
  const struct {
    const char* asked;
    bool accepted;
    const char* then;
  } cases[] = {
      {"Feld2", true, "Feld2"},    {"Größe", true, "Größe"},  {"合計1", true, "合計1"},
      {"OLD", true, "Old"},  // its own, which keeps its letters
      {"tOTAL", false, "Old"},     {"Field_1", false, "Old"}, {"1Field", false, "Old"},
      {"Two words", false, "Old"}, {"a\xFF", false, "Old"},   {"", false, "Old"},
  };
  for (auto& c : cases) {
    CAPTURE(c.asked);
    // A new document for each case keeps an accepted name from being taken in the next one.
    QMDocBase document;
    Item other(&document), item(&document);
    REQUIRE((other.SetName("Total") && item.SetName("Old")));
    CHECK(item.SetName(c.asked) == c.accepted);
    CHECK(item.GetName() == c.then);
    CHECK(document.FindNamedObject(c.then) == &item);
    // The other item can have "Old" just when the first has given it up: it is free after "Feld2",
    // but still in use after "OLD" or the refused "tOTAL".
    CHECK(other.SetName("Old") == (item.GetName() != "Old"));
  }
  CHECK(!Item(nullptr).SetName(""));
}

TEST_CASE("Names: default ones skip those that are there, and never come twice") {
  QMDocBase document;
  Item one(&document), two(&document);
  REQUIRE((one.SetName("Text1") && two.SetName("TEXT2")));
  // TEXT2 blocks Text2, since case does not count. The temporary dies at the end of this statement
  // and its name with it, yet the copy below gets Text4: a number once given out is not used
  // again.
  CHECK(Item(&document).GetName() == "Text3");
  CHECK(!document.FindNamedObject("Text3"));
  CHECK(Item(one).GetName() == "Text4");
  CHECK(Item(&document, "Line").GetName() == "Line1");
  CHECK(Item(&document, "").GetName() == "");
  CHECK(Item(nullptr).GetName() == "");
}

TEST_CASE("Names: an object leaves its name space and enters another, where its name is free") {
  QMDocBase here, there;
  Item item(&here), rival(&here);
  REQUIRE(item.SetName("Logo"));
  // Entering the other document also frees the name in the first, where rival then takes it and so
  // bars the way back.
  CHECK(item.RegisterName(&there));
  CHECK(there.FindNamedObject("Logo") == &item);
  CHECK(rival.SetName("Logo"));
  CHECK(!item.RegisterName());
  CHECK(item.UnregisterName());
  CHECK(item.UnregisterName());
  CHECK(!there.FindNamedObject("Logo"));
  CHECK(here.FindNamedObject("Logo") == &rival);
}

TEST_CASE("Names: archives keep them beside the main stream") {
  QMDocBase saved, loaded;
  REQUIRE(StgCreateInMemory(saved.rootStorage) == S_OK);
  // Both documents share one storage, so that one opens what the other has written.
  loaded.rootStorage = saved.rootStorage;
  auto transfer = [](QMDocBase& document, CArchive::Mode mode, std::initializer_list<Item*> items) {
    uint32_t flags = CFile::modeReadWrite | CFile::shareExclusive;
    auto file = document.OpenStreamFile(1, mode == CArchive::store ? flags | CFile::modeCreate : flags);
    REQUIRE(file);
    QMArchive archive(*file, mode, &document);
    for (Item* item : items)
      if (auto e = item->SerializeEx(archive)) return e;
    return archive.Close();
  };
  Item logo(&saved), unnamed(&saved), first(&loaded), second(&loaded);
  logo.SetName("Logo");
  logo.dispatchId = 7;

  SUBCASE("with names") {
    REQUIRE(!transfer(saved, CArchive::store, {&logo, &unnamed, &logo}));
    {
      // Reads "Logo" while first already holds that name. The block ends before the lookup, to
      // show that the twin's end leaves the entry of first in place.
      Item twin(&loaded);
      REQUIRE(!transfer(loaded, CArchive::load, {&first, &second, &twin}));
      CHECK(twin.GetName() == "Logo");
    }
    CHECK(loaded.FindNamedObject("Logo") == &first);  // the twin took nothing with it
    CHECK(first.dispatchId == 7);
    CHECK(second.dispatchId == -1);
    CHECK(second.GetName() == "Text1");
  }
  SUBCASE("from before there were names") {
    // An archive without a single name loads with default ones, but one that runs out after some
    // names is an error, as the next case shows.
    REQUIRE(!transfer(saved, CArchive::store, {}));
    CHECK(!transfer(loaded, CArchive::load, {&first}));
    CHECK(first.GetName() == "Text1");
  }
  SUBCASE("with too few") {
    REQUIRE(!transfer(saved, CArchive::store, {&logo}));
    CHECK(transfer(loaded, CArchive::load, {&first, &second}));
  }
  SUBCASE("without a document") {
    QMMemFile file;
    QMArchive archive(file, CArchive::store);
    CHECK(logo.SerializeEx(archive) == error::memoryFull);
  }
}

TEST_CASE("Names: a pasted object keeps its own where it is free") {
  QMDocBase source, target;
  Item logo(&source), copy(&source), moved(&target);
  logo.SetName("Logo");
  QMMemFile file;
  QMArchive writing(file, CArchive::store);
  REQUIRE((!logo.WriteName(writing) && !writing.Close()));
  for (Item* item : {&copy, &moved}) {
    // Each reader starts at the beginning of its own file. "Logo" is taken in source, so copy
    // falls back to a default name, while target has it free.
    QMMemFile pasted(file.GetBytes());
    QMArchive reading(pasted, CArchive::load);
    CHECK(!item->ReadName(reading));
  }
  CHECK(copy.GetName() == "Text1");
  CHECK(moved.GetName() == "Logo");
}

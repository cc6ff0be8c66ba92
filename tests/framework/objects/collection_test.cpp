/*
 * Walks a collection of five named items as an enumerating client would, by resetting, skipping,
 * fetching several at once and cloning. The collection takes its count and items from the live
 * document, so a test can remove them or make one unavailable between two calls.
 */
#include "framework/objects/collection.h"

#include "client_objects.h"
#include "platform/com/variant.h"

using namespace client_objects;

namespace {

struct Items : QMCollection {
  Document& document;
  // An index counted from 1, so 0 means that no item is missing. Another value also makes cloning
  // fail.
  int32_t missing = 0;
  explicit Items(Document& d) : QMCollection(&d), document(d) {}
  ComPtr<QMCollection> CreateClone() override {
    return missing ? nullptr : ComPtr<QMCollection>(new Items(document));
  }
  int32_t GetCount() override { return document.items.GetSize(); }
  ComPtr<IDispatch> GetItem(int32_t index) override {
    return index == missing ? nullptr : document.items[index - 1]->dispatch();
  }
};

struct FiveItems {
  std::string ends;
  Kept<Document> document = makeKept<Document>(ends);
  ComPtr<Items> items{new Items(*document)};
  FiveItems() {
    for (auto* name : {"a", "b", "c", "d", "e"}) document->add().SetName(name);
  }
};

std::string next(IEnumVARIANT& items, uint32_t count, HRESULT expected) {
  std::vector<Variant> fetched(count);
  // A count that no test expects, so a Next that does not set it fails the check below. That check
  // relies on names of one letter.
  uint32_t got = 99;
  CHECK(items.Next(count, fetched.data(), &got) == expected);
  std::string names;
  for (Variant& v : fetched)
    if (v.vt == VT_DISPATCH) names += static_cast<Item*>(QMProxy::FromUnknown(v.pdispVal))->GetName();
  CHECK(got == names.size());
  return names;
}

}  // namespace

TEST_CASE_FIXTURE(FiveItems, "Collections: clients skip and fetch") {
  const struct {
    uint32_t skip;
    HRESULT skipped;
    uint32_t fetch;
    HRESULT fetched;
    const char* names;
  } cases[] = {
      {0, S_OK, 2, S_OK, "ab"}, {1, S_OK, 4, S_OK, "bcde"},    {3, S_OK, 3, S_FALSE, "de"},
      {5, S_OK, 0, S_OK, ""},   {10, S_FALSE, 1, S_FALSE, ""}, {UINT32_MAX, S_FALSE, 1, S_FALSE, ""},
  };
  for (auto& c : cases) {
    CHECK(items->Reset() == S_OK);
    // Skipping exactly to the end succeeds and going past it answers S_FALSE. UINT32_MAX must not
    // wrap the position round to an earlier item.
    CHECK(items->Skip(c.skip) == c.skipped);
    CHECK(next(*items, c.fetch, c.fetched) == c.names);
  }
}

TEST_CASE_FIXTURE(FiveItems, "Collections: a clone begins anew") {
  CHECK(next(*items, 2, S_OK) == "ab");
  ComPtr<IEnumVARIANT> clone;
  REQUIRE(items->Clone(clone.out()) == S_OK);
  CHECK(next(*clone, 1, S_OK) == "a");
  CHECK(next(*items, 1, S_OK) == "c");
}

TEST_CASE_FIXTURE(FiveItems, "Collections: what can go wrong") {
  Variant two[2];
  // The place for the fetched count may be left out for a single item, but not for two.
  CHECK(items->Next(2, two, nullptr) == E_INVALIDARG);
  CHECK(items->Next(1, nullptr, nullptr) == E_POINTER);
  CHECK(items->Next(1, two, nullptr) == S_OK);

  items->missing = 3;
  // The cursor stands after a, so b is delivered before the missing third item stops the fetch,
  // with one item counted.
  CHECK(next(*items, 3, E_UNEXPECTED) == "b");
  ComPtr<IEnumVARIANT> clone;
  CHECK(items->Clone(clone.out()) == E_OUTOFMEMORY);

  document->items.DeleteAll();  // under the cursor
  CHECK(items->Skip(1) == S_FALSE);
  CHECK(next(*items, 1, S_FALSE) == "");
}

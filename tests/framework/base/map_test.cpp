/*
 * Checks three maps: one of words, one that owns its objects, and one that also keeps them in a
 * list sorted by a function. Names are gathered into strings, so the order of a list or of
 * deletions is compared in one step. Replacing or removing a key changes both the lookup and the
 * sorted list.
 */
#include "framework/base/map.h"

using namespace vr;

namespace {

struct Entry {
  int rank;
  char name;
};
using Ordered = QMOrderedStringMap<Entry>;

bool rising(const Entry& listed, const Entry& added) {
  // True sends the added entry before the listed one. Equal ranks give false, so the newcomer goes
  // behind.
  return added.rank < listed.rank;
}
bool set(Ordered& map, std::string key, int rank, char name) {
  return map.SetAtSorted(key, std::make_unique<Entry>(rank, name));
}
std::string listOf(const Ordered& map) {
  std::string names;
  for (const Entry* entry : map) names += entry->name;
  return names;
}

}  // namespace

TEST_CASE("A map of words tells a stored 0 from none") {
  QMPtrToWordMap map;
  int a, b;
  map.SetAt(&a, 7);
  map.SetAt(&a, 0);
  uint16_t word = 9;
  CHECK(!map.Lookup(&b, word));
  // A failed lookup leaves the caller's value alone.
  CHECK(word == 9);
  CHECK(map.Lookup(&a, word));
  CHECK(word == 0);
  CHECK(map.GetCount() == 1);
}

TEST_CASE(
    "An owning map deletes what is replaced or left, once it cannot be found, and hands the rest back") {
  struct Value;
  using Map = QMStringToPtrMap<std::unique_ptr<Value>>;
  struct Value {
    Map& map;
    std::string key, &deleted;
    // The destructor looks itself up in the map, so an object must be out of the map before it is
    // deleted.
    ~Value() { deleted += map.Lookup(key) == this ? "still there" : key; }
  };
  std::string deleted;
  std::unique_ptr<Value> kept;
  Map map;
  for (const char* key : {"a", "b", "a"}) map.SetAt(key, std::make_unique<Value>(map, key, deleted));
  CHECK(deleted == "a");
  CHECK(!map.RemoveKey("c"));
  kept = map.RemoveKey("a");
  CHECK(kept->key == "a");
  map.RemoveAll();
  CHECK(deleted == "ab");
  // Locals die in reverse order, the map before kept, and the destructor of kept's object still
  // uses the map, so it has to go now.
  kept.reset();
}

TEST_CASE("An ordered map lists by its function, equal objects as they came") {
  Ordered map(rising);
  struct {
    const char* key;
    int rank;
    char name;
    const char* list;
  } steps[] = {
      {"k1", 5, 'a', "a"},    {"k2", 1, 'b', "ba"},   {"k3", 5, 'c', "bac"},
      {"k4", 3, 'd', "bdac"}, {"k2", 9, 'e', "dace"},  // the key's earlier object leaves the list
  };
  for (auto& step : steps) {
    CHECK(set(map, step.key, step.rank, step.name));
    CHECK(listOf(map) == step.list);
  }
  CHECK(map.Lookup("k2")->name == 'e');
  CHECK(map.RemoveKey("k1")->name == 'a');
  CHECK(listOf(map) == "dce");

  SUBCASE("without a function it lists nothing new, and nothing that is gone") {
    CHECK((map.SetCompareFunction(nullptr) == rising));
    // False says that the object is not listed; it is stored all the same, and Lookup finds it.
    CHECK(!set(map, "k5", 0, 'f'));
    CHECK(map.Lookup("k5")->name == 'f');
    map.RemoveKey("k3");
    CHECK(listOf(map) == "de");
    map.RemoveAll();
    CHECK(listOf(map) == "");
    CHECK(map.IsEmpty());
  }
}

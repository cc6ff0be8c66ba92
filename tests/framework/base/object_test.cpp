/*
 * Checks how a source notifies its dependents, how plain objects compare, and how the array types
 * place, hand out and destroy elements. Each Dependent appends its letter to a string shared by
 * the test, so the order of calls can be compared as text. Its optional action runs inside the
 * notification, where it adds, removes, notifies again, throws or destroys the source.
 */
#include "framework/base/object.h"

#include <functional>

#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"

using namespace vr;

namespace {
struct Source : QMObjectWithDependencies {};
struct Dependent : QMObject {
  char name;
  std::string& calls;
  std::function<void()> act;
  Dependent(char n, std::string& c) : name(n), calls(c) {}
  void OnDependencyChanged(QMObject*, int32_t, intptr_t) override {
    // The letter is noted before the action runs, so a call that throws or ends the source still
    // leaves its trace.
    calls += name;
    // Runs a copy, because the action may clear the very member it came from, and a std::function
    // must not be destroyed while it is running.
    if (auto now = act) now();
  }
};
}  // namespace

TEST_CASE("Dependents are told once each, the last first, whatever they do meanwhile") {
  const struct {
    const char* dependents;  // in the order of adding
    char actor;
    const char* removes;
    const char* adds;
    const char* calls;
  } cases[] = {
      {"", 0, "", "", ""},
      {"ABC", 0, "", "", "CBA"},
      {"ABCB", 0, "", "", "BCBA"},  // added twice, told twice
      {"ABC", 'B', "B", "", "CBA"},
      {"ABC", 'C', "AB", "", "C"},
      {"ABCD", 'C', "A", "", "DCB"},  // those that are left still come once
      {"ABCD", 'C', "AC", "", "DCB"},
      {"ABCD", 'B', "DC", "", "DCBA"},
      {"ABC", 'B', "", "D", "CBA"},  // who comes meanwhile waits for the next change
      {"ABC", 'C', "B", "B", "CA"},
  };
  for (auto& c : cases) {
    std::string calls;
    // Map nodes never move, so the addresses given to AddDependent stay valid.
    std::map<char, Dependent> all;
    for (char n : std::string("ABCD")) all.try_emplace(n, n, calls);
    Source source;
    for (const char* d = c.dependents; *d; ++d) source.AddDependent(&all.at(*d));
    if (c.actor)
      all.at(c.actor).act = [&] {
        for (const char* d = c.removes; *d; ++d) source.RemoveDependent(&all.at(*d));
        for (const char* d = c.adds; *d; ++d) source.AddDependent(&all.at(*d));
      };
    // With "ABC" and C taking out B and adding it again, B counts as a newcomer: after C only A is
    // told, hence "CA".
    source.NotifyDependents(HintDeleted);
    CHECK(calls == c.calls);
  }
}

TEST_CASE("A change within a change, and the end of the source") {
  std::string calls;
  Dependent a('A', calls), b('B', calls), c('C', calls);
  auto source = std::make_unique<Source>();
  for (Dependent* d : {&a, &b, &c}) source->AddDependent(d);
  b.act = [&] {
    b.act = nullptr;
    source->RemoveDependent(&a);
    source->NotifyDependents(1);
  };
  source->NotifyDependents(1);
  // C and B hear the outer change. B then drops A and starts the inner one, which reaches C and B
  // again, and nobody is left for the outer one.
  CHECK(calls == "CBCB");

  calls.clear();
  c.act = [&] {
    source.reset();
  };
  source->NotifyDependents(1);
  // B is still registered but is not told, since the source is gone once C's action returns.
  CHECK(calls == "C");
}

TEST_CASE("A dependent that throws ends the notification, not the source") {
  std::string calls;
  Dependent a('A', calls), b('B', calls);
  Source source;
  source.AddDependent(&a);
  source.AddDependent(&b);
  b.act = [] {
    throw 1;
  };
  CHECK_THROWS(source.NotifyDependents(1));
  source.RemoveDependent(&b);
  // B was told before it threw, and A is reached only by this second round, which gives "BA".
  source.NotifyDependents(1);
  CHECK(calls == "BA");
}

TEST_CASE("Equal is the same object, unless a class knows better") {
  QMObject a, b;
  CHECK(a.IsEqual(&a));
  CHECK(!a.IsEqual(&b));
  CHECK(!a.IsSortable());
}

TEST_CASE("Lists") {
  QMStringArray names{"a", "b"};
  names.InsertAt(At{0}, "first");
  names.InsertAt(At{-1}, "last");
  // Index -1 and an index past the end both append without leaving a gap. SetAtGrow below does
  // leave one: five names grow to seven, and index 5 is filled with an empty string.
  names.InsertAt(At{9}, "behind");
  CHECK(names == QMStringArray{"first", "a", "b", "last", "behind"});
  CHECK(names.Find("b") == 2);
  CHECK(names.Find("B") == kNotFound);
  names.SetAtGrow(At{6}, "far");
  CHECK(names.GetSize() == 7);
  CHECK(names[5].empty());

  std::string calls;
  struct Item : QMObject {
    QMOwnerArray<Item>& list;
    std::string& calls;
    char name;
    Item(QMOwnerArray<Item>& l, std::string& c, char n) : list(l), calls(c), name(n) {}
    ~Item() override {
      calls += name;
      CHECK(list.Find(this) == kNotFound);  // nobody finds half an object
    }
  };
  QMOwnerArray<Item> items;
  for (char n : std::string("ABCD")) items.Add(std::make_unique<Item>(items, calls, n));
  items.DeleteAt(1);
  // Remove hands the ownership back, so A does not end with the list. It is declared after items,
  // so its destructor can still search the list.
  auto kept = items.Remove(items[0]);
  CHECK(items.FindEqual(items[1]) == items[1]);
  // An object that is not in the list is refused and not destroyed; kept still owns it.
  CHECK(!items.Delete(kept.get()));
  items.DeleteAll();
  CHECK(calls == "BDC");
}

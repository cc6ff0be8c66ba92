/*
 * Checks the counted pointers: when the object is deleted, what a copy of an object does to the
 * count, and that counting holds up across threads.
 */
#include "framework/base/ref.h"

#include <thread>

using namespace vr;

namespace {

struct Counted : QMRefObject {
  std::function<void()> whenDeleted;
  ~Counted() override {
    if (whenDeleted) whenDeleted();
  }
};

}  // namespace

TEST_CASE("The last owner deletes a counted object, and does not point to it any more by then") {
  int deleted = 0;
  Ref<Counted> first = makeRef<Counted>();
  Ref<const QMRefObject> second = first;
  first->whenDeleted = [&] {
    // Adds one only if the pointer was already cleared when the destructor runs.
    deleted += second == nullptr;
  };
  CHECK(second->GetRefCount() == 2);
  first = nullptr;
  CHECK(deleted == 0);
  CHECK(!second->IsShared());
  second.reset();
  CHECK(deleted == 1);
}

TEST_CASE("An object may be replaced by one that only it holds") {
  struct Link : RefCounted {
    Ref<Link> next;
  };
  auto head = makeRef<Link>();
  head->next = makeRef<Link>(*head);  // a copy counts for itself
  // The old head is the sole owner of the new one, so the new reference must be taken before the
  // old one is dropped.
  head = head->next;
  CHECK(head->GetRefCount() == 1);
}

TEST_CASE("Threads share an object, with more owners than 16 bits can count") {
  auto object = makeRef<Counted>();
  std::vector<Ref<Counted>> owners[4];
  {
    std::vector<std::jthread> threads;
    for (auto& own : owners) threads.emplace_back([&] { own.assign(20000, Ref<Counted>(object.get())); });
  }
  // Four times 20000 owners and the first one, well above 65535.
  CHECK(object->GetRefCount() == 80001);
}

// Reads for which there is no memory at one moment or another. This program's own operator new serves the
// library and its drivers too.
#include <cstdlib>
#include <new>

#include "database/access/read/read.h"
#include "database/access/read/shop.h"

#if !defined(__SANITIZE_ADDRESS__)  // which has its own

namespace {

thread_local int requestsLeft = 0;  // until one is refused; 0: none will be

// Answers whether the work came so far.
bool refuseRequest(int number, const std::function<void()>& work) {
  requestsLeft = number;
  try {
    work();
  } catch (const std::bad_alloc&) {
  }
  return !std::exchange(requestsLeft, 0);
}

}  // namespace

__attribute__((visibility("default"), noinline)) void* operator new(size_t size) {
  void* const memory = requestsLeft && !--requestsLeft ? nullptr : std::malloc(size ? size : 1);
  if (!memory) throw std::bad_alloc();
  return memory;
}
__attribute__((visibility("default"), noinline)) void operator delete(void* memory) noexcept {
  std::free(memory);
}
__attribute__((visibility("default"), noinline)) void operator delete(void* memory, size_t) noexcept {
  std::free(memory);
}

using namespace vr;

TEST_CASE("A statement for which there is no memory leaves the database free for the next read") {
  Shop shop;
  shop.add("orders", Place::Sqlite);
  shop.use("orders.id");
  SQLGeneratedParts statement;
  REQUIRE(DBDefRunRead(shop.database, statement) == 0);
  const std::string select = statement.select;
  int refused = 1;
  while (refuseRequest(refused, [&] { static_cast<void>(DBDefRunRead(shop.database, statement)); })) {
    CAPTURE(refused);
    REQUIRE_FALSE(shop.database.read);
    ++refused;
  }
  CHECK(refused > 10);
  CHECK(DBDefRunRead(shop.database, statement) == 0);
  CHECK(statement.select == select);
}

#endif

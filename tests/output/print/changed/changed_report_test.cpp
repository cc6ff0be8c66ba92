// Opens and prints copies of a report with changed bytes. A copy's number decides its changes, so
// VR_COPIES=FIRST-LAST repeats some of them or runs many more; then each number is shown before its copy.
#include <ctime>
#include <map>
#include <random>

#include "support/changed_orders.h"
#include "support/test_pch.h"

using namespace vr;
using Outcome = ChangedOrders::Outcome;

namespace {

// Most copies have one changed byte, since few with more still open. Half of the bytes get a value at which
// numbers become large or negative.
std::vector<uint8_t> changesOfCopy(uint32_t copy, size_t size) {
  constexpr uint8_t kTelling[] = {0x00, 0x01, 0x02, 0x0F, 0x40, 0x7F, 0x80, 0xFF};
  std::mt19937 random(copy);
  std::vector<uint8_t> changes;
  for (uint32_t left = copy % 4 ? 1 : 3; left; --left) {
    const size_t where = random() % size;
    const uint8_t what = random() % 2 ? kTelling[random() % std::size(kTelling)] : uint8_t(random());
    changes.insert(changes.end(), {uint8_t(where >> 8), uint8_t(where), what});
  }
  return changes;
}

}  // namespace

TEST_CASE("A report with changed bytes is refused, or printed within seconds") {
  constexpr double kMostSeconds = 5;
  uint32_t first = 1, last = 200;
  const char* asked = getenv("VR_COPIES");
  REQUIRE((!asked || sscanf(asked, "%u-%u", &first, &last) == 2));
  ChangedOrders orders;
  REQUIRE(orders.recordsSize() <= UINT16_MAX);
  REQUIRE(orders.print({}) == Outcome::Printed);

  std::map<Outcome, int> outcomes;
  double slowest = 0;
  for (uint32_t copy = first; copy <= last; ++copy) {
    CAPTURE(copy);
    if (asked) fprintf(stderr, "copy %u\n", copy);
    const std::clock_t start = std::clock();
    ++outcomes[orders.print(changesOfCopy(copy, orders.recordsSize()))];
    const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;
    CHECK(seconds < kMostSeconds);
    slowest = std::max(slowest, seconds);
  }
  if (asked)
    printf("%d refused, %d opened but not printed, %d printed; the slowest took %.2f s\n",
           outcomes[Outcome::Refused], outcomes[Outcome::NotPrinted], outcomes[Outcome::Printed], slowest);
}

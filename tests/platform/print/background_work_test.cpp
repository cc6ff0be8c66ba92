/*
 * Queues small functions on a BackgroundWork and checks their order, that Finish() waits for them,
 * and that an exception from one reaches the caller and stops the rest.
 */
#include "platform/print/background_work.h"

#include <numeric>

#include "support/test_pch.h"

using namespace vr;

TEST_CASE("Work in the background is done in order") {
  std::vector<int> done, all(20);
  std::iota(all.begin(), all.end(), 0);
  BackgroundWork work;
  for (int i : all) work.Add([&done, i] { done.push_back(i); });
  work.Finish();
  CHECK(done == all);
}

TEST_CASE("Each piece of work in the background can be waited for") {
  int done = 0, early = 0;
  BackgroundWork work;
  // Waiting after each piece, 2000 times over, gives a Finish() that returns too soon many chances
  // to show.
  for (int i = 1; i <= 2000; i++) {
    work.Add([&done] { done++; });
    work.Finish();
    if (done != i) early++;
  }
  CHECK(early == 0);
}

TEST_CASE("A failure in the background comes out at a later call, and nothing is done after it") {
  bool goesOn = false;
  BackgroundWork work;
  auto addAndFinish = [&] {
    work.Add([] { throw std::runtime_error("disk full"); });
    work.Add([&] { goesOn = true; });
    // The exception may already come out of the second Add, or else here.
    work.Finish();
  };
  CHECK_THROWS_WITH(addAndFinish(), "disk full");
  CHECK(!goesOn);
}

/*
 * Checks that a list of named groups survives the way into a client's array and back. What is not
 * a two-dimensional array of the right shape is refused, and the list read before keeps its
 * content.
 */
#include "automation/structure/specified_groups.h"

#include "platform/com/safe_array.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("Named groups go to clients and back as an array of names and conditions") {
  const RDValueRangeList groups{{{"South", "{Country} = \"Italy\""}, {"North", "{Country} = \"Norway\""}}};
  const Variant array = arrayOfGroups(&groups);
  RDValueRangeList read;
  CHECK(!takeGroups(array, read));
  CHECK(read == groups);

  SUBCASE("A group without a condition is left out") {
    // The first index chooses the name (0) or the condition (1), the second the group. This
    // empties the condition of South, so North alone remains.
    const int32_t place[] = {1, 0};
    REQUIRE(SafeArrayPutElement(array.parray, place, nullptr) == S_OK);
    CHECK(!takeGroups(array, read));
    CHECK(read.ranges == std::vector{groups.ranges[1]});
  }
  SUBCASE("What is no such array changes nothing") {
    const SAFEARRAYBOUND flat{4, 0}, oneRow[] = {{1, 0}, {4, 0}};
    Variant wrong;
    wrong.vt = VT_ARRAY | VT_BSTR;
    wrong.parray = SafeArrayCreate(VT_BSTR, 1, &flat);
    CHECK(takeGroups(wrong, read).platform == E_INVALIDARG);
    // The array must be freed before the pointer is overwritten.
    REQUIRE(SafeArrayDestroy(wrong.parray) == S_OK);
    wrong.parray = SafeArrayCreate(VT_BSTR, 2, oneRow);
    CHECK(takeGroups(wrong, read).platform == E_INVALIDARG);
    CHECK(takeGroups(Variant("South"), read).platform == E_INVALIDARG);
    CHECK(takeGroups(arrayOfGroups(nullptr), read).platform == E_INVALIDARG);
    CHECK(read == groups);
  }
}

/*
 * Copies the bytes out of a variant's array, with each step checked as a requirement of the
 * running test.
 */
#include "support/byte_array.h"

#include "platform/com/safe_array.h"
#include "support/test_pch.h"

using namespace vr;

std::string bytesOf(const VARIANT& array) {
  REQUIRE(array.vt == (VT_ARRAY | VT_UI1));
  int32_t last = -1;
  REQUIRE(SafeArrayGetUBound(array.parray, 1, &last) == S_OK);
  void* data = nullptr;
  REQUIRE(SafeArrayAccessData(array.parray, &data) == S_OK);
  // The bound is the last index: 2 means three bytes, -1 none.
  const std::string bytes(static_cast<const char*>(data), size_t(last + 1));
  REQUIRE(SafeArrayUnaccessData(array.parray) == S_OK);
  return bytes;
}

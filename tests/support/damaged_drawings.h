// A report whose saved drawings of charts are damaged opens, prints and is saved without harm. The input is 1
// byte for the stream, then a list of changes to it: 2 bytes where, 1 byte what.
#pragma once
#include <cstddef>
#include <cstdint>

namespace vr {

void openDamagedDrawings(const uint8_t* data, size_t size);

}  // namespace vr

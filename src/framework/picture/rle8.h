// Packs rows of 8 bits a pixel as BI_RLE8:
//
//   count, value        1 to 255 equal pixels
//   0, count, pixels    3 to 255 pixels as they are, filled up to an even length
//   0, 0                the end of a row
//   0, 1                the end of the bitmap
#pragma once
#include <string>
#include <string_view>

namespace vr {

struct DibLayout;

std::string encodeRle8(const DibLayout&, std::string_view rows);  // the layout must be readable with them

}  // namespace vr

// What the demo's shop sells, with pictures, and its logo.
//
//   products   name  picture
#pragma once
#include <string>

struct sqlite3;

namespace vr {

void addProducts(sqlite3&);
std::string shopLogo();  // a PNG file

}  // namespace vr

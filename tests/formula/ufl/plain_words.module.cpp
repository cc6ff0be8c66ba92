// Stands in for the library that spells amounts.
#include <cstdio>
#include <cstdlib>

#include "formula/ufl/vrufl.h"

char* TranslateNumberToWords(double amount, int32_t decimals) {
  constexpr size_t kRoom = 64;
  char* words = amount < 0 ? nullptr : static_cast<char*>(std::malloc(kRoom));
  if (words) std::snprintf(words, kRoom, "%g \x80 to %d places", amount, decimals);
  return words;
}

// Stands in for the library that spells amounts.
#include <cstdio>
#include <cstdlib>

#include "formula/ufl/vrufl.h"

// A negative amount gives null. Other words lie in memory from malloc, which is not released here.
char* TranslateNumberToWords(double amount, int32_t decimals) {
  constexpr size_t kRoom = 64;
  char* words = amount < 0 ? nullptr : static_cast<char*>(std::malloc(kRoom));
  const char* form = amount != 100 ? "%g \x80 to %d places" : "\xEF\xBB\xBF%g złotych";
  if (words) std::snprintf(words, kRoom, form, amount, decimals);
  return words;
}

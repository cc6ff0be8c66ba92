// Sorting names by QMStrCmpI, with and without their sort prefixes, against the collation library's own
// comparison.
#include <unicode/ucol.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <random>
#include <string>
#include <vector>

#include "framework/text.h"

using namespace vr;

constexpr size_t kNames = 300'000;

template <class Item, class Less>
static double sorting(std::vector<Item> items, Less less) {
  auto start = std::chrono::steady_clock::now();
  std::sort(items.begin(), items.end(), less);
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

static std::vector<std::string> names() {
  constexpr const char* kSyllables[] = {"an", "ber", "co", "del", "e",   "for", "gan", "ha",
                                        "il", "jo",  "ka", "lin", "mar", "no",  "ov",  "pe",
                                        "ri", "son", "ta", "u",   "vé",  "wi"};
  std::mt19937 random(1);
  auto word = [&] {
    std::string text;
    for (auto count = 2 + random() % 3; count--;) text += kSyllables[random() % std::size(kSyllables)];
    text[0] = char(text[0] - 'a' + 'A');
    return text;
  };
  std::vector<std::string> all(kNames);
  for (auto& name : all) name = word() + (random() % 10 ? " " : "-") + word();
  return all;
}

int main() {
  std::vector<std::string> all = names();
  std::vector<std::string_view> views(all.begin(), all.end());

  UErrorCode status = U_ZERO_ERROR;
  UCollator* collator = ucol_open("en_US", &status);
  ucol_setStrength(collator, UCOL_SECONDARY);
  double peer = sorting(views, [&](auto a, auto b) {
    return ucol_strcollUTF8(collator, a.data(), int32_t(a.size()), b.data(), int32_t(b.size()), &status) < 0;
  });
  ucol_close(collator);

  double plain = sorting(views, [](auto a, auto b) { return QMStrCmpI(a, b) < 0; });

  auto start = std::chrono::steady_clock::now();
  std::vector<std::pair<uint64_t, std::string_view>> keyed;
  for (auto name : views) keyed.emplace_back(QMStrSortPrefix(name), name);
  double withPrefixes = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  withPrefixes += sorting(keyed, [](auto& a, auto& b) {
    return a.first != b.first ? a.first < b.first : QMStrCmpI(a.second, b.second) < 0;
  });

  printf("bench text_order ratio %.2f (ours %.3f s, ucol_strcollUTF8 %.3f s)\n", peer / plain, plain, peer);
  printf("bench text_order_prefixes ratio %.2f (ours %.3f s, ucol_strcollUTF8 %.3f s)\n", peer / withPrefixes,
         withPrefixes, peer);
}

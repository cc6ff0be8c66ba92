// Sorting names by QMStrCmpI, with and without their sort prefixes, against the collation library's own
// comparison.
#include <unicode/ucol.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <random>
#include <string>
#include <vector>

#include "framework/base/text.h"

using namespace vr;

constexpr size_t kNames = 100'000;

// Answers the best of nine runs in processor time, since other work on the machine can only make a
// run slower.
template <class Work>
static double bestSeconds(Work work) {
  double best = 1e9;
  for (int run = 0; run < 9; ++run) {
    std::clock_t start = std::clock();
    work();
    best = std::min(best, double(std::clock() - start) / CLOCKS_PER_SEC);
  }
  return best;
}

// Each run sorts new views in the original order; sorting the same views again would start from
// sorted input. Making them is part of the time on both sides. They point into `texts`, which must
// not change meanwhile.
template <class Less>
static double sorting(const std::vector<std::string>& texts, Less less) {
  return bestSeconds([&] {
    std::vector<std::string_view> views(texts.begin(), texts.end());
    std::sort(views.begin(), views.end(), less);
  });
}

static std::vector<std::string> names() {
  constexpr const char* kSyllables[] = {"an", "ber", "co", "del", "e",   "for", "gan", "ha",
                                        "il", "jo",  "ka", "lin", "mar", "no",  "ov",  "pe",
                                        "ri", "son", "ta", "u",   "vé",  "wi"};
  // The fixed seed gives the same names in each run of the program.
  std::mt19937 random(1);
  auto word = [&] {
    std::string text;
    // Two to four syllables.
    for (auto count = 2 + random() % 3; count--;) text += kSyllables[random() % std::size(kSyllables)];
    // Works because each syllable begins with a plain small letter, even "vé": 'b' becomes 'B'.
    text[0] = char(text[0] - 'a' + 'A');
    return text;
  };
  std::vector<std::string> all(kNames);
  // About one name in ten has a hyphen instead of the space.
  for (auto& name : all) name = word() + (random() % 10 ? " " : "-") + word();
  return all;
}

int main() {
  std::vector<std::string> all = names();

  // Must start as success, because ICU functions do nothing when they are given a status that
  // already holds an error.
  UErrorCode status = U_ZERO_ERROR;
  UCollator* collator = ucol_open("en_US", &status);
  // This strength ignores case but tells accents apart: "Beran" equals "BERAN", while "ve" and
  // "vé" differ.
  ucol_setStrength(collator, UCOL_SECONDARY);
  double peer = sorting(all, [&](auto a, auto b) {
    return ucol_strcollUTF8(collator, a.data(), int32_t(a.size()), b.data(), int32_t(b.size()), &status) < 0;
  });
  ucol_close(collator);

  double plain = sorting(all, [](auto a, auto b) { return QMStrCmpI(a, b) < 0; });

  // Makes the prefixes inside the timed work, so their cost counts against what they save.
  double withPrefixes = bestSeconds([&] {
    std::vector<std::pair<uint64_t, std::string_view>> keyed;
    for (auto& name : all) keyed.emplace_back(QMStrSortPrefix(name), name);
    std::sort(keyed.begin(), keyed.end(), [](auto& a, auto& b) {
      // Most of the gain lies in comparing two integers. This needs prefixes that never contradict
      // `QMStrCmpI`; equal ones decide nothing, so the full comparison follows.
      return a.first != b.first ? a.first < b.first : QMStrCmpI(a.second, b.second) < 0;
    });
  });

  printf("bench text_order ratio %.2f (ours %.3f s, ucol_strcollUTF8 %.3f s)\n", peer / plain, plain, peer);
  printf("bench text_order_prefixes ratio %.2f (ours %.3f s, ucol_strcollUTF8 %.3f s)\n", peer / withPrefixes,
         withPrefixes, peer);
}

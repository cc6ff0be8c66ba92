// Texts by id against glibc's dgettext on the same texts, and how long everything takes to load.
#include <libintl.h>

#include <algorithm>
#include <chrono>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <string>
#include <vector>

#include "platform/res/resource.h"

using namespace vr;
namespace fs = std::filesystem;

// Builds a resource script and a gettext catalogue from the same 10,000 sentences, then times
// 5,000,000 lookups in each. The script is loaded and checked first, with both times printed; the
// catalogue goes into a temporary folder where dgettext finds it. Both loops follow the same
// random order and add up first characters, so unequal sums reveal a wrong answer.
constexpr int kTexts = 10'000, kDialogs = 1'000, kLookups = 5'000'000;

template <class F>
static double seconds(F&& run) {
  auto start = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The number makes each sentence unique, as a catalogue needs, and the quotes make script() escape
// them.
static std::string sentence(int n) {
  return "The library \"" + std::to_string(n * 7919) + "\" cannot be opened. Please check its configuration.";
}
static std::string script() {
  std::string all = "strings\n";
  for (int i = 0; i < kTexts; ++i) {
    std::string text = sentence(i);
    // The insertion moves the quote one place on, so the search resumes two further. In a"b the
    // quote is at 1, then at 2 behind its backslash, and the search goes on at 3; a smaller step
    // would find the same quote again.
    for (size_t quote = 0; (quote = text.find('"', quote)) != text.npos; quote += 2) text.insert(quote, "\\");
    all += "  " + std::to_string(14336 + i) + " name" + std::to_string(i) + " \"" + text + "\"\n";
  }
  for (int i = 0; i < kDialogs; ++i)
    all += "dialog " + std::to_string(i) +
           " \"Create Alert\" 261x103\n"
           "  text \"&Name\"     edit 17706  button 17710 \"Con&dition\"\n"
           "  text \"&Message\"  edit 17707  button 16712 \"IZ;FFNEWFORMULA\"\n"
           "  check 17273 \"&Enabled\"\n"
           "  list 17274\n"
           "  right  button 1 \"&OK\" default  button 2 \"&Cancel\"  button 57670 \"&Help\"\n";
  return all;
}

// A compiled catalogue, with the hash table that its own tools write:
//   magic, revision 0, count, place of the originals, place of the translations, size and place of the hash
//   table; originals in byte order and translations as length and place; slots of the hash table hold number
//   + 1
static std::string catalogue(const std::vector<std::string>& sortedTexts) {
  // Texts must come in byte order. For 10,000 of them this gives 13,333, and the loop below goes
  // on to the prime 13,337. A prime size lets the steps of a probe reach every slot, and with more
  // slots than texts a free one is always found.
  uint32_t count = uint32_t(sortedTexts.size()), slots = count * 4 / 3 | 1;
  // Tries odd divisors only, which is enough because slots is odd from the start.
  auto isPrime = [](uint32_t n) {
    for (uint32_t d = 3; d * d <= n; d += 2)
      if (n % d == 0) return false;
    return true;
  };
  while (!isPrime(slots)) slots += 2;
  // The header has seven words, so 28 bytes. With 10,000 texts the translations start at 80,028,
  // the hash table at 160,028 and the texts at 213,376.
  uint32_t originals = 28, translations = originals + count * 8, hashes = translations + count * 8;
  std::vector<uint32_t> words{0x950412de, 0, count, originals, translations, slots, hashes};
  std::vector<uint32_t> table(slots);
  std::string bytes;
  std::vector<uint32_t> places;
  for (uint32_t i = 0; i < count; ++i) {
    const std::string& text = sortedTexts[i];
    // The length leaves out the closing zero byte, which is written all the same.
    places.push_back(uint32_t(text.size()));
    places.push_back(hashes + slots * 4 + uint32_t(bytes.size()));
    bytes += text + '\0';
    uint32_t hash = 0;
    // This must be the very hash that gettext computes, or lookups would probe other slots. The
    // top four bits are folded into lower ones and cleared; unsigned char keeps bytes above 127
    // from turning negative.
    for (unsigned char c : text) {
      hash = (hash << 4) + c;
      if (uint32_t high = hash & 0xF0000000) hash ^= high >> 24 ^ high;
    }
    uint32_t slot = hash % slots, step = 1 + hash % (slots - 2);
    while (table[slot]) slot = (slot + step) % slots;
    // 0 marks a free slot, hence the + 1.
    table[slot] = i + 1;
  }
  // Originals and translations share one list of places, so each text is its own translation.
  for (int twice = 0; twice < 2; ++twice) words.insert(words.end(), places.begin(), places.end());
  words.insert(words.end(), table.begin(), table.end());
  return std::string(reinterpret_cast<const char*>(words.data()), words.size() * 4) + bytes;
}

int main() {
  std::string all = script();
  Resources r;
  double load = seconds([&] { r.add(all, "all.res"); });
  double check = seconds([&] { r.check(); });
  printf("%d texts and %d dialogs load in %.1f ms; every dialog laid out: %.0f ms\n", kTexts, kDialogs,
         load * 1e3, check * 1e3);

  char folder[] = "/tmp/vr-bench-XXXXXX";
  if (!mkdtemp(folder)) return 1;
  fs::path messages = fs::path(folder) / "xx/LC_MESSAGES";
  fs::create_directories(messages);
  std::vector<std::string> texts, sorted;
  for (int i = 0; i < kTexts; ++i) texts.push_back(sentence(i));
  sorted = texts;
  // Only the copy is sorted: texts keeps its order, since index i belongs to id 14336 + i.
  std::sort(sorted.begin(), sorted.end());
  std::ofstream(messages / "bench.mo", std::ios::binary) << catalogue(sorted);
  setenv("LANGUAGE", "xx", 1);
  // gettext ignores LANGUAGE while the locale is plain "C".
  setlocale(LC_ALL, "C.UTF-8");
  bindtextdomain("bench", folder);

  std::mt19937 random(1);
  std::vector<int> order(4096);
  for (auto& n : order) n = int(random() % kTexts);
  // The translation equals the original, so only the address tells whether the catalogue was used.
  // This first call also makes glibc load the catalogue, outside the timed loop.
  bool found =
      dgettext("bench", texts[5].c_str()) != texts[5].c_str();  // else it answers what it was asked for

  size_t ourLength = 0, peerLength = 0;
  // Each sentence starts with T, which is 84, so both sums should be 420,000,000.
  double ours = seconds([&] {
    for (int i = 0; i < kLookups; ++i)
      ourLength += size_t(r.textView(uint32_t(14336 + order[size_t(i) % 4096]))->data()[0]);
  });
  double peer = seconds([&] {
    for (int i = 0; i < kLookups; ++i)
      peerLength += size_t(dgettext("bench", texts[size_t(order[size_t(i) % 4096])].c_str())[0]);
  });
  fs::remove_all(folder);
  if (!found || ourLength != peerLength) {
    printf("the two do not answer the same\n");
    return 1;
  }
  // A ratio above 1 means that our lookup is the faster one.
  printf("bench resources ratio %.1f (ours %.3f s, dgettext %.3f s)\n", peer / ours, ours, peer);
}

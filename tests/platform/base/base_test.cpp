/*
 * Checks the helpers for scaling numbers, rectangles, GUIDs and text against fixed values. Several
 * cases sit in small tables that a loop runs through, so a new case needs no more than a new row.
 * The text tests go both ways, from bytes to UTF-8 and back, since reading and writing do not
 * accept the same things everywhere.
 */
#include "platform/base/guid.h"
#include "platform/base/text.h"
#include "platform/base/types.h"

using namespace vr;

TEST_CASE("MulDiv rounds half away from zero and answers -1 beyond 32 bits") {
  struct {
    int32_t a, b, c, result;
  } cases[] = {{10, 3, 4, 8},
               {-10, 3, 4, -8},
               {7, 1, 2, 4},
               {-7, 1, 2, -4},
               {7, 1, -2, -4},
               {1, 1, 0, -1},
               {INT32_MAX, 2, 2, INT32_MAX},
               {INT32_MAX, 2, 1, -1},
               {INT32_MIN, 1, 1, INT32_MIN}};
  // The product may pass 32 bits as long as the quotient fits: INT32_MAX * 2 / 2 is answered,
  // INT32_MAX * 2 / 1 gives -1, as does a divisor of 0.
  for (auto& c : cases) CHECK(MulDiv(c.a, c.b, c.c) == c.result);
}

TEST_CASE("rectangles meet and join; empty ones do not count") {
  Rect a{0, 0, 10, 10}, b{5, 5, 20, 20}, empty{50, 50, 50, 60};
  CHECK(a.intersected(b) == Rect{5, 5, 10, 10});
  CHECK(a.united(b) == Rect{0, 0, 20, 20});
  CHECK(a.united(empty) == a);
  // Rectangles that only touch share no area, as the right edge does not belong to them.
  CHECK(a.intersected(Rect{10, 0, 20, 10}) == Rect{});
}

TEST_CASE("GUIDs are read in any letter case, with or without braces") {
  constexpr GUID g{"0BAC5E22-44C9-11D1-ABEC-00A0C9274B91"};
  CHECK(guidText(g) == "{0BAC5E22-44C9-11D1-ABEC-00A0C9274B91}");
  CHECK(guidFromText("{0bac5e22-44c9-11d1-abec-00a0c9274b91}") == g);
  CHECK(guidFromText("0BAC5E22-44C9-11D1-ABEC-00A0C9274B91") == g);
  for (const char* bad : {"", "{0BAC5E22-44C9-11D1-ABEC-00A0C9274B91", "0BAC5E2244C911D1ABEC00A0C9274B910000",
                          "0BAC5E22-44C9-11D1-ABEC-00A0C9274BXX"})
    CHECK(!guidFromText(bad));
  CHECK(newGuid() != newGuid());
}

TEST_CASE("text survives UTF-16, and damaged text is repaired byte by byte") {
  for (const char* text : {"", "plain", "Größe €", "Ελλάδα", "𝄞 and 😀"})
    CHECK(fromUtf16(toUtf16(text)) == text);
  CHECK(characterCount("Größe €𝄞") == 8);
  // € takes bytes 1 to 3, so offset 3 lies on its last byte and leads back to 1.
  CHECK(characterStart("a€b", 3) == 1);
  struct {
    std::string bytes, repaired;
  } cases[] = {{"a\xFF"
                "b",
                "a\uFFFDb"},
               {"\xC3", "\uFFFD"},
               {"\xC0\x80", "\uFFFD\uFFFD"},            // 0 in two bytes
               {"\xED\xA0\x80", "\uFFFD\uFFFD\uFFFD"},  // half of a pair
               {"\xF5\x80\x80\x80", "\uFFFD\uFFFD\uFFFD\uFFFD"}};
  for (auto& c : cases) {
    CHECK(repairText(c.bytes) == c.repaired);
    CHECK(!isValidText(c.bytes));
    CHECK(isValidText(c.repaired));
  }
  CHECK(fromUtf16(std::u16string(1, char16_t(0xD800))) == "\uFFFD");
}

TEST_CASE("code pages: every byte of 1252 survives, characters it lacks become a question mark") {
  std::string all;
  for (int i = 0; i < 256; ++i) all += char(i);
  CHECK(toCodePage(fromCodePage(all)) == all);
  CHECK(fromCodePage("Gr\xF6\xDF"
                     "e \x80") == "Größe €");
  CHECK(toCodePage("Ωmega") == "?mega");
  CHECK(fromCodePage("\xC5\xEB\xEB\xDC\xF2", 1253) == "Ελλάς");
  CHECK(toCodePage("Ελλάς", 1253) == "\xC5\xEB\xEB\xDC\xF2");
  CHECK(fromCodePage("\x83\x65", 932) == "テ");
  CHECK(fromCodePage("\xA5\xC6", 51932) == "テ");
  // 0x80 is read as € as in 1252, but 28591 has no € to write, so the way back gives a question
  // mark.
  CHECK(fromCodePage("\x80 5", 28591) == "€ 5");
  CHECK(toCodePage("€ 5", 28591) == "? 5");
  CHECK(toCodePage("Größe", 850) ==
        "Gr\x94\xE1"
        "e");
}

/*
 * Checks the scrambling of texts both ways: bytes become groups of characters and come back, and a
 * text that does not decode as groups is taken as raw bytes of the older variant.
 */
#include "olap/cubes/text_scrambler.h"

#include "support/test_pch.h"

using namespace vr;

TEST_CASE("What was scrambled is read again") {
  const std::string_view secret("PWD=\"\0\xFF\"", 8);
  for (size_t length = 0; length <= secret.size(); ++length) {
    const std::string text = ScrambleToText(secret.substr(0, length));
    // For 8 bytes these are 3 groups of 4 characters and 5 more, so 17; no bytes give an empty
    // text.
    CHECK(text.size() == (length ? (length + 2) / 3 * 4 + 5 : 0));
    CHECK(UnscrambleText(text) == secret.substr(0, length));
  }
  CHECK(UnscrambleText(ScrambleTextEncode(ScrambleBytes("older", ScrambleVariant::Older))) == "older");
}

TEST_CASE("Texts that are no groups are scrambled bytes themselves") {
  CHECK(ScrambleTextEncode("abc") == "0003HF9S");
  for (const std::string text : {"0003HF9", "0004HF9S", "0003HF9p", "z0003HF9p", "plain", "é"}) {
    CHECK_FALSE(ScrambleTextDecode(text));
    CHECK(UnscrambleText(text) == ScrambleBytes(text, ScrambleVariant::Older));
  }
}

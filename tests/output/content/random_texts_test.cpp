// Texts of any alignment, with indents, tabs and breaks: viewers place each letter where it stands on paper.
#include "output/formatting/book.h"
#include "output/formatting/objects/sheet.h"
#include "report/text/text_object.h"
#include "support/seeds.h"
#include "support/stream_look.h"
#include "together/chance.h"

using namespace vr;

namespace {

std::string randomWords(Chance& chance) {
  constexpr const char* kWords[] = {"a",   "the",  "12.50", "quick",    "averylongwordindeed", "-3.5",
                                    "Zoë", "fox,", "(so)",  "1,234.56", "well-known"};
  // Repeats set the odds: five gaps in nine are a single space, two are tabs, one is a double
  // space and one a break.
  constexpr const char* kGaps[] = {" ", " ", " ", " ", " ", "  ", "\t", "\t", "\r"};
  std::string all = chance.oneIn(4) ? "\t" : "";
  for (uint32_t left = 1 + chance.below(9); left; --left) {
    all += chance.any(kWords);
    // Words are always kept apart, but the last is followed by a gap only half the time, so that
    // texts ending in white space are tried too.
    if (left > 1 || chance.oneIn(2)) all += chance.any(kGaps);
  }
  return all;
}

// A box that grows is as wide as its text, and may end before the stop at which that had no room.
ParagraphFormat randomFormat(Chance& chance, bool canGrow) {
  ParagraphFormat format{.alignment = int32_t(chance.below(5))};
  if (chance.oneIn(2)) format.leftIndent = int32_t(chance.below(500));
  if (chance.oneIn(3)) format.rightIndent = int32_t(chance.below(400));
  // Subtracting no more than the left indent keeps the first line from starting left of the box:
  // an indent of 120 allows -120 at least, and one of 450 allows -300. The cast comes first so
  // that the difference can be negative.
  if (chance.oneIn(2)) format.firstLineIndent = int32_t(chance.below(700)) - std::min(300, format.leftIndent);
  const TabAlignment kTabs[] = {TabAlignment::Left, TabAlignment::Right, TabAlignment::Decimal,
                                canGrow ? TabAlignment::Left : TabAlignment::Centre};
  // Up to three stops, added in no order of position. They reach 3099, so in a narrow box some lie
  // beyond its right edge.
  for (uint32_t left = chance.below(4); left; --left) {
    const int32_t position = int32_t(100 + chance.below(3000));
    format.AddTabStop({position, chance.any(kTabs)});
  }
  return format;
}

}  // namespace

TEST_CASE("However a text is aligned and indented, viewers show it as paper does") {
  forEachSeed(seedsUpTo(150), [](uint32_t seed) {
    // All choices come from the seed, so a failing case can be repeated; one more draw changes
    // those after it.
    Chance chance(seed);
    Book book({"a1", "b1"});
    book.paper = {12000, int32_t(10 + chance.below(60)) * Book::kLine};
    for (uint32_t left = 1 + chance.below(3); left; --left) {
      LogicalFont* font = book.report.definition().GetFontManager()->GetFont(
          {.face = chance.oneIn(2) ? "Arial" : "Courier New", .size = int32_t(140 + 20 * chance.below(8))});
      RDSection& details = book.details();
      auto& text = static_cast<RDTextObject&>(
          details.AddObject(RDTextObject::CreateWithText(&details, randomWords(chance), font)));
      // Drawn once for both the tab stops and the object's own format, which must agree.
      const bool canGrow = chance.oneIn(2);
      text.GetParagraphs()[0]->EditFormat() = randomFormat(chance, canGrow);
      // Boxes start 3900 apart and are at most 3799 wide, so as designed they never overlap, and
      // the third ends by 11599 on paper 12000 wide.
      text.SetPosition({int32_t(left - 1) * 3900, 0});
      text.SetSize({int32_t(900 + chance.below(2900)), int32_t(300 + chance.below(1200))});
      Sheet::editFormat(text, [&](auto& format) { format.canGrow = canGrow; });
      // The section grows to the tallest box so far, so this must follow SetSize.
      details.SetHeight(std::max(details.GetHeight(), text.GetHeight()));
    }
    CHECK(differenceOfStreams(book) == "");
  });
}

TEST_CASE("So they do on each page over which a text goes on, in either direction") {
  constexpr const char* kWords[] = {"a",    "the",   "12.50", "averylongwordindeed", "fox,",
                                    "(so)", "-3.5-", "quick", "well-known",          "\u05d0\u05d1,"};
  // The text is a formula in quotes. The last gap closes the literal, adds a break and opens a new
  // one, so the quotes still pair; a word with an apostrophe would upset that.
  constexpr const char* kGaps[] = {" ", " ", " ", "  ", "' + Chr (13) + '"};
  forEachSeed(seedsUpTo(150), [&](uint32_t seed) {
    Chance chance(seed);
    Book book({"a1", "b1"});
    book.paper = {12000, int32_t(4 + chance.below(8)) * Book::kLine};
    // Neither the section nor the field below is kept together, so that the text may break across
    // these low pages.
    Book::options(book.details()).keepTogether = false;
    std::string text = "'";
    // The length is drawn once and counts the formula's characters, quotes and Chr calls included,
    // not those shown.
    for (const size_t length = 40 + chance.below(190); text.size() < length;)
      text += chance.any(kWords) + std::string(chance.any(kGaps));
    RDFieldObject& field = book.show(book.details(), text + "'");
    field.SetSize({int32_t(900 + chance.below(2900)), int32_t(240 + chance.below(500))});
    book.details().SetHeight(field.GetHeight());
    Sheet::editFormat(field, [&](auto& format) {
      format.horAlignment = int32_t(chance.below(5));
      format.canGrow = !chance.oneIn(4);
      format.keepTogether = false;
    });
    const FontKey font{.face = "Courier New", .size = int32_t(200 + 20 * chance.below(6))};
    must(field.SetFontColour(RDFontColour(book.report.definition().GetFontManager()->GetFont(font), {})));
    CHECK(differenceOfStreams(book, vrAllowComplexFieldFormatting) == "");
  });
}

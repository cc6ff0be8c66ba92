/*
 * Checks how fields and texts are divided over pages. paginate cuts an object into pieces for
 * pages of a given height, and drawn joins their texts with "|" between the pieces. Where the
 * single steps matter, the tests call format, Split and Withdraw themselves, with snapshots that
 * carry the place of the cut from one page to the next. Many cases run for the kinds in kKinds,
 * which must be cut alike.
 */
#include <algorithm>

#include "framework/base/text.h"
#include "report/bands/design_limits.h"
#include "sheet.h"

using namespace vr;

namespace {

constexpr Kind kKinds[] = {Kind::String, Kind::Memo, Kind::TransientMemo, Kind::Text};

}  // namespace

TEST_CASE_FIXTURE(Sheet, "fields and texts are cut between lines") {
  const struct {
    int words;
    double box;
    bool canGrow;
    uint16_t mostLines;
    // In lines, like the box. A page of 2.9 takes two whole lines, and the third goes on.
    double page;
    // "w001||" is three pieces, the last two without text: a box of 5 lines on pages of 2 is cut
    // into 2, 2 and 1. A limit of lines counts over the pieces together, so a limit of 5 ends on
    // the third page with "w00…".
    const char* pages;
  } cases[] = {
      {3, 1, true, 0, 3, "w001 w002 w003"},
      {3, 1, true, 0, 2.9, "w001 w002|w003"},
      {10, 1, true, 0, 4, "w001 w002 w003 w004|w005 w006 w007 w008|w009 w010"},
      {3, 1, true, 0, 0.5, "w001|w002|w003"},  // every page takes one
      {5, 1, true, 2, 9, "w001 w00…"},
      {9, 1, true, 5, 2, "w001 w002|w003 w004|w00…"},
      {9, 3, false, 0, 9, "w001 w002 w00…"},
      {9, 5, false, 0, 2, "w001 w002|w003 w004|w00…"},
      {1, 5, false, 0, 2, "w001||"},            // the box goes on alone
      {3, 6, false, 0, 4.5, "w001 w002|w003"},  // but takes a line along if it can
  };
  for (Kind kind : kKinds)
    for (auto& c : cases) {
      INFO(int(kind), ": ", std::string(c.pages));
      RDReportObject& object = add(kind, words(c.words), c.box, c.canGrow);
      limitLines(object, c.mostLines);
      CHECK(drawn(paginate(object, int32_t(c.page * line))) == c.pages);
    }
}

TEST_CASE_FIXTURE(Sheet, "no line is lost or printed twice, and no piece overhangs its page") {
  const std::string text = words(11);
  for (Kind kind : kKinds)
    for (bool canGrow : {true, false})
      for (bool open : {true, false}) {
        RDReportObject& object = add(kind, text, canGrow ? 2 : 14, canGrow);
        // Insets and border lines use up page height besides the text, so a cut that counted lines
        // alone would overhang the page.
        object.contentInsets = {0, 30, 0, 50};
        editBorder(object, [](auto& border) { border.SetLineStyles(vrLSDoubleLine); });
        editFormat(object, [&](auto& format) { format.notClosedAtPageBreak = open; });
        for (int32_t page = 2 * line + 50; page < 16 * line; page += 37) {
          INFO(int(kind), " ", canGrow, " ", open, " ", page);
          std::string all;
          for (const Piece& piece : paginate(object, page)) {
            // A piece may hold just a part of the box and draw no text. It must add no blank, or
            // the joined text would differ from the original.
            if (const std::string part = drawn(*piece); !part.empty()) all += (all.empty() ? "" : " ") + part;
            REQUIRE(piece->GetRect().bottom + piece->GetBottomBorderExtent() <= page);
            REQUIRE(piece->GetSize().cx == object.GetWidth());
            REQUIRE(piece->GetSize().cy > 0);  // Viewers get no other.
          }
          REQUIRE(all == text);
        }
      }
}

TEST_CASE_FIXTURE(Sheet, "a search finds each word on the page that shows it, and there alone") {
  const struct {
    double box;
    bool canGrow;
    uint16_t mostLines;
    int pages;  // The last one also finds the words that have no room.
  } cases[] = {{1, true, 0, 5}, {1, true, 5, 3}, {5, false, 0, 3}};
  // With a line break between them the words are paragraphs of their own, not the wrapped lines of
  // one paragraph.
  for (const char* between : {" ", "\r\n"}) {
    std::string text = words(9);
    QMString::Replace(text, " ", between);
    for (Kind kind : kKinds)
      for (auto& c : cases) {
        RDReportObject& object = add(kind, text, c.box, c.canGrow);
        limitLines(object, c.mostLines);
        const std::vector<Piece> pieces = paginate(object, 2 * line);
        REQUIRE(int(pieces.size()) == c.pages);
        // For a transient memo the words of the last page are left out: with 5 pages words 1 to 8
        // are searched for, with 3 pages words 1 to 4.
        const int found = kind == Kind::TransientMemo ? 2 * c.pages - 2 : 9;
        for (int word = 1; word <= found; ++word)
          for (int page = 0; page < c.pages; ++page) {
            INFO(int(kind), ": word ", word, " on page ", page, " of ", c.pages);
            int32_t position = 0;
            // Two words go on a page, so word 3 belongs to page 1, counted from 0. Word 9 would
            // come on page 4; where there are 3 pages, the last one, page 2, has to find it.
            CHECK(pieces[size_t(page)]->FindText({"w00" + std::to_string(word)}, position) ==
                  (std::min((word - 1) / 2, c.pages - 1) == page));
          }
      }
  }
}

TEST_CASE_FIXTURE(Sheet, "a memo of more than 65,535 lines prints whole") {
  // The count is past what 16 bits hold: a line number of that size would wrap round to 4,464.
  const std::string text = words(70000);
  for (Kind kind : {Kind::Memo, Kind::TransientMemo}) {
    std::string all = drawn(paginate(add(kind, text, 1, true), 80 * line));
    std::ranges::replace(all, '|', ' ');
    // The inner parentheses hand the macro a plain bool, so that a failure does not print both
    // long strings.
    CHECK((all == text));
  }
}

TEST_CASE_FIXTURE(Sheet, "a line of any spacing leaves a piece that can be placed") {
  auto& object = static_cast<RDFieldObject&>(add(Kind::String, words(1), 1, true));
  editFieldFormat(object, [](auto& format) {
    format.string.edit().lineSpacingType = vrExactSpacing;
    // The largest int32_t: adding to it would overflow, so the height must be held to
    // kLongestDesignLength.
    format.string.edit().lineSpacing = INT32_MAX;
  });
  CHECK(paginate(object, 9 * line)[0]->GetSize().cy == kLongestDesignLength);
}

TEST_CASE_FIXTURE(Sheet, "a border is open or closed at page breaks") {
  RDReportObject& object = add(Kind::Memo, words(6), 1, true);
  editBorder(object, [](auto& border) { border.topLineStyle = border.bottomLineStyle = vrLSSingleLine; });
  // A copy of the border, so that the check at the end can tell whether cutting the object changed
  // its design.
  const RDAdornmentTypeInstance design = **object.GetAdornment();
  for (bool open : {true, false}) {
    editFormat(object, [&](auto& format) { format.notClosedAtPageBreak = open; });
    std::vector<int> lines, tops;
    for (const Piece& piece : paginate(object, 2 * line + 100)) {
      drawn(*piece);
      lines.push_back(seen->shapes);
      tops.push_back(piece->GetPosition().y);
    }
    // When open, the top line goes with the first piece and the bottom line with the last, and the
    // middle one has none. When closed, the three pieces have both.
    CHECK(lines == (open ? std::vector{1, 0, 1} : std::vector{2, 2, 2}));
    // A closed border moves the later pieces down by 40 twips from the top of their page.
    CHECK(tops == (open ? std::vector{0, 0, 0} : std::vector{0, 40, 40}));
  }
  CHECK(**object.GetAdornment() == design);
}

TEST_CASE_FIXTURE(Sheet, "what cannot be cut is not kept, unless it must be") {
  RDReportObject &number = addField("Orders.Amount"), &turned = add(Kind::String, words(9), 6, false);
  editFormat(turned, [](auto& format) { format.rotation = 90; });
  for (RDReportObject* object : {&number, &turned})
    for (bool force : {false, true}) {
      const Ref<FLVariableSnapshot> next = newState();
      const Piece piece = format(*object, {.reader = *reader,
                                           .measuring = context,
                                           .bottomLimit = line / 2,
                                           .pageStateOut = next.get(),
                                           .noRetry = true});
      // Half a line is too little for either object. Split may then refuse, and the caller has to
      // withdraw the piece; when forced, it keeps the piece whole at its design size. In both
      // cases no split state is left, so the next page has nothing to continue.
      SplitRequest split{line / 2, nullptr, next.get(), force};
      bool kept;
      must(piece->Split(kept, split));
      CHECK(kept == force);
      CHECK(piece->GetSize() == object->GetSize());
      if (!kept) piece->Withdraw(nullptr, next.get());
      CHECK(findSplitState(next.get(), *object) == nullptr);
    }
}

TEST_CASE_FIXTURE(Sheet, "turned text that can grow shows all its words") {
  const struct {
    std::string text;
    int32_t page;
    // Cells run along the turned lines, and lines are counted across. Fourteen words on 2 lines
    // are 7 to a line: 28 cells of letters and 6 blanks make 34. On the shorter page 4 words to a
    // line make 19 cells, which takes 4 lines.
    int cellsHigh, linesWide;
  } cases[] = {
      {words(2), 9000, 5, 2},    // it fits as it is
      {words(14), 9000, 34, 2},  // its lines grow longer
      {words(14), 2400, 19, 4},  // but not beyond the page
      {"w001\r\nw002\r\nw003", 9000, 5, 3},
  };
  const auto check = [&](Kind kind, const auto& c, bool byFormula) {
    // c must be a reference to the element itself, because its index is worked out from its
    // address.
    INFO(int(kind), ": ", &c - cases, byFormula ? " by formula" : "");
    RDReportObject& object = add(kind, c.text, 1, true);
    object.SetSize({2 * line, 5 * kCell});
    RDReportObjectFormat format = *object.GetObjectFormat();
    if (byFormula)
      format.SetFormula(ObjectAttribute::Rotation, report.conditional(kNumberAttribute, "90"));
    else
      format.edit().rotation = 90;
    must(object.SetObjectFormat(format));
    const std::vector<Piece> pieces = paginate(object, c.page);
    REQUIRE(pieces.size() == 1);
    // A word has one "w", so the count shows lost words wherever the lines are broken.
    CHECK(std::ranges::count(drawn(pieces), 'w') == std::ranges::count(c.text, 'w'));
    CHECK(pieces[0]->GetSize().cy / kCell == c.cellsHigh);
    CHECK(pieces[0]->GetSize().cx / line == c.linesWide);
  };
  for (Kind kind : kKinds)
    for (const auto& c : cases)
      for (const bool byFormula : {false, true}) check(kind, c, byFormula);
}

TEST_CASE_FIXTURE(Sheet, "a field that is kept together overhangs the page") {
  RDReportObject& object = add(Kind::TransientMemo, words(10), 1, true);
  editFormat(object, [](auto& format) { format.keepTogether = true; });
  const Ref<FLVariableSnapshot> next = newState();
  const Piece piece = format(
      object, {.reader = *reader, .measuring = context, .bottomLimit = 1000, .pageStateOut = next.get()});
  // Ten lines come to 10 twips more than the limit of 1000, and the piece keeps them.
  CHECK(piece->GetSize().cy == 1010);
  CHECK_FALSE(piece->CanSplit());
}

TEST_CASE_FIXTURE(Sheet, "a piece may be cut again, or leave the page") {
  for (Kind kind : kKinds) {
    RDReportObject& object = add(kind, words(7), 1, true);
    const Ref<FLVariableSnapshot> second = newState(), third = newState();
    const Piece first = format(
        object,
        {.reader = *reader, .measuring = context, .bottomLimit = 4 * line, .pageStateOut = second.get()});
    for (int lines : {3, 2}) {
      SplitRequest split{lines * line, nullptr, second.get()};
      bool kept;
      must(first->Split(kept, split));
    }
    CHECK(drawn(*first) == "w001 w002");
    CHECK(findSplitState(second.get(), object)->line == 2);
    CHECK(findSplitState(second.get(), object)->offset == 2 * line);

    // This piece takes a line of the second page and is then withdrawn. The third state must again
    // start where the second did, at w003 and not at w004.
    format(object, {.reader = *reader,
                    .measuring = context,
                    .bottomLimit = line,
                    .pageStateIn = second.get(),
                    .pageStateOut = third.get()})
        ->Withdraw(second.get(), third.get());
    CHECK(drawn(*format(object, {.reader = *reader, .measuring = context, .pageStateIn = third.get()})) ==
          "w003 w004 w005 w006 w007");
  }
}

TEST_CASE_FIXTURE(Sheet, "a hidden object is cut by its height") {
  for (Kind kind : kKinds) {
    RDReportObject& object = add(kind, words(20), 5, true);
    editFormat(object, [](auto& format) { format.shown = false; });
    const std::vector<Piece> pieces = paginate(object, 2 * line);
    // While hidden, the 20 words do not make the box grow: its 5 lines on pages of 2 give three
    // pieces, the last of one line.
    CHECK(drawn(pieces) == "||");
    CHECK(pieces.back()->GetSize().cy == line);
  }
}

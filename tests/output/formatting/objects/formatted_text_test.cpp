/*
 * Checks what text objects show, how high and wide they come out, and which points their bounds
 * take in. The shared Sheet makes the object and supplies the reader and the measuring context,
 * format turns the design into a piece, and drawn reads the text back from it. Resolved texts and
 * bounds go through the creation steps by hand.
 */
#include "sheet.h"

using namespace vr;

TEST_CASE_FIXTURE(Sheet, "a text shows the values of its fields") {
  RDTextObject& object = addText("Dear ");
  object.GetParagraphs().Last().AddElement(makeRef<RDFieldElement>(report.field("Customers.Country"), font));
  object.RebuildFieldIndex();
  object.SetSuppressIfDuplicated(true);  // only for texts without fields
  reader->firstOnPage = false;
  // This piece is drawn after the reader has moved to row 2 and must still say Chile: a piece
  // keeps the values it was formatted with.
  const Piece first = format(object);
  reader->row = 2;
  CHECK(drawn(*format(object)) == "Dear Sweden");
  CHECK(drawn(*first) == "Dear Chile");
}

TEST_CASE_FIXTURE(Sheet, "the height of a text") {
  const struct {
    // Box, limit and height are counted in lines, with one word to a line. Without a limit the box
    // is the least height, so one word in a box of 3 stays at 3.
    int words, box;
    bool canGrow;
    uint16_t mostLines;
    int height;
  } cases[] = {
      {5, 2, false, 0, 2}, {5, 2, true, 0, 5}, {1, 3, true, 0, 3},
      {5, 2, true, 4, 4},  {1, 3, true, 4, 1},  // with a limit it also shrinks
  };
  for (auto& c : cases) {
    RDReportObject& object = add(Kind::Text, words(c.words), c.box, c.canGrow);
    limitLines(object, c.mostLines);
    CHECK(format(object)->GetSize().cy == c.height * line);
  }
}

TEST_CASE_FIXTURE(Sheet, "a text that may grow is as wide as its one line") {
  const struct {
    const char* text;
    bool canGrow;
    VRAlignment alignment;
    // In cells, counted from the left edge at 1200. The box has room for 4, so "ab" leaves 2 free:
    // one goes to its left when centred, both when aligned right.
    int left, cells;
  } cases[] = {
      {"ab", true, vrLeftAlign, 0, 2},         {"ab", true, vrHorCenterAlign, 1, 2},
      {"ab", true, vrRightAlign, 2, 2},        {"ab", false, vrRightAlign, 0, 4},
      {"w001 w002", true, vrRightAlign, 0, 4},  // two lines
  };
  for (auto& c : cases) {
    auto& object = static_cast<RDTextObject&>(add(Kind::Text, c.text, 1, c.canGrow));
    object.SetHorAlignment(c.alignment);
    const Piece piece = format(object);
    piece->FitToContent(context);
    CHECK((piece->GetPosition().x - 1200) / kCell == c.left);
    CHECK(piece->GetSize().cx / kCell == c.cells);
    CHECK(drawn(*piece) == c.text);
  }
}

TEST_CASE_FIXTURE(Sheet, "a resolved text replaces the design's, also when it is empty") {
  struct Source : ResolvedTextSource {
    ErrorCode GetResolvedText(DSRecordReader&, std::string& text) const override {
      text = given;
      return 0;
    }
    std::string given;
  } source;
  RDTextObject& object = addText("design");
  for (const char* text : {"Europe", ""}) {
    PFFormattedResolvedTextObject piece(object);
    source.given = text;
    piece.SetTextSource(&source);
    // The source must be set by now, and the text resolved before Format makes lines of it. An
    // empty text still gives one paragraph.
    must(piece.ResolveText(*reader));
    bool dropped = false;
    must(piece.Format(dropped, {*reader, context}));
    CHECK(drawn(piece) == text);
    CHECK(piece.GetParagraphs()->GetSize() == 1);
  }
}

TEST_CASE_FIXTURE(Sheet, "bounds take in the border, but not their right and bottom edges") {
  RDTextObject& object = addText("ab");
  editBorder(object, [](auto& border) { border.dropShadow = true; });
  Piece piece;
  must(object.CreateFormattedObject(piece, *reader));
  must(piece->PlaceAtDesignBounds(*reader));
  piece->UpdateBounds();
  const Rect full = object.GetFullRect();
  CHECK(piece->ContainsPoint(full.topLeft()));
  CHECK(piece->ContainsPoint({full.right - 1, full.bottom - 1}));
  CHECK_FALSE(piece->ContainsPoint({full.right, full.top}));
  CHECK_FALSE(piece->ContainsPoint({full.left, full.bottom}));
}

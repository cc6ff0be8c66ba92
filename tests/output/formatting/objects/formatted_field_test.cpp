/*
 * Formats single report objects and checks what they draw, when they count as blank, which formats
 * they share and how tight borders, searches and cells of a grid treat them. The Sheet fixture
 * makes the objects and holds the reader, whose row decides the value, so the row must be set
 * before an object is formatted. What a drawing looked like is left in seen, and the next call of
 * drawn() replaces it. Formats and borders are likewise edited first, since a piece is made from
 * the object as it is at that time.
 */
#include "report/fields/special_fields.h"
#include "sheet.h"

using namespace vr;

namespace {

// A tight border closes in around the text, which stays in its place.
Piece fitInPlace(Sheet& sheet, RDFieldObject& object) {
  Sheet::editBorder(object, [](auto& border) { border.tightHorizontal = true; });
  Piece piece = sheet.format(object);
  const std::string text = sheet.drawn(*piece);
  // The positions are copied here because the second drawing overwrites them. The left ends of the
  // first and the last letter together show that the text has neither moved nor been spread.
  const int32_t first = sheet.seen->left, last = sheet.seen->lastLeft;
  piece->FitToContent(sheet.context);
  CHECK(sheet.drawn(*piece) == text);
  CHECK(std::abs(sheet.seen->left - first) <= 1);
  CHECK(std::abs(sheet.seen->lastLeft - last) <= 1);
  return piece;
}

}  // namespace

TEST_CASE_FIXTURE(Sheet, "a field shows its value, or is blank") {
  const struct {
    const char* field;
    size_t row;
    bool suppressZero;
    const char* shown;
  } cases[] = {
      {"Orders.Amount", 0, false, "120.50"}, {"Orders.Amount", 2, true, "-15.25"},
      {"Orders.Discount", 1, false, "0.00"}, {"Orders.Discount", 1, true, ""},
      {"Orders.Discount", 2, false, ""},  // null
      {"Orders.Shipped", 1, false, "False"}, {"Customers.Name", 0, false, "Ana"},
      {"Orders.Notes", 0, false, "rush"},    {"Orders.Notes", 2, false, ""},
  };
  for (auto& c : cases) {
    INFO(std::string(c.field), " ", c.row);
    RDFieldObject& object = addField(c.field);
    editFieldFormat(object, [&](auto& format) {
      // Both formats are set, so that a case need not know whether its field is shown as a number
      // or as a currency.
      format.number.edit().suppressIfZero = format.currency.edit().suppressIfZero = c.suppressZero;
    });
    reader->row = c.row;
    const Piece piece = format(object);
    CHECK(drawn(*piece) == c.shown);
    // A zero is blank only if it is suppressed, while a null is blank in any case. The expected
    // text therefore also tells whether the piece is blank.
    CHECK(piece->IsBlank() == !*c.shown);
    // A blank piece keeps the full size of its object, too.
    CHECK(piece->GetRect() == object.GetContentRect());
  }
}

TEST_CASE_FIXTURE(Sheet, "blanks are blank unless a line runs through them") {
  auto& object = static_cast<RDFieldObject&>(add(Kind::String, "  ", 1, false));
  CHECK(format(object)->IsBlank());
  // The text stays two blanks. Only the underline gives the eye something to see, so the same
  // object is no longer blank.
  const FontRef underlined =
      report.definition().GetFontManager()->GetFont({.face = "Courier New", .size = 200, .underline = true});
  must(object.SetFontColour(RDFontColour(underlined)));
  CHECK_FALSE(format(object)->IsBlank());
}

TEST_CASE_FIXTURE(Sheet, "formatted text is blank when its marks are all there is") {
  // The same kind of marks can count or not: "<p></p>" is nothing in HTML but seven visible
  // letters in standard text, and underlined blanks in RTF draw a line.
  const struct {
    VRTextFormat format;
    const char* text;
    bool isBlank;
  } cases[] = {
      {vrHTMLText, "<html><body><p> </p></body></html>", true},
      {vrHTMLText, "<p>a</p>", false},
      {vrRTFText, "{\\rtf1 {\\fonttbl{\\f0 Arial;}}\\f0\\fs20\\par}", true},
      {vrRTFText, "{\\rtf1 {\\ul    }}", false},  // a line to sign on
      {vrStandardText, "<p></p>", false},
  };
  for (auto& c : cases) {
    CAPTURE(c.text);
    auto& object = static_cast<RDFieldObject&>(add(Kind::Memo, c.text, 1, true));
    editFieldFormat(object, [&](auto& format) { format.string.edit().textFormat = c.format; });
    CHECK(format(object)->IsBlank() == c.isBlank);
    // This piece gets its value, formats and colour but is not formatted, so IsBlank() has to
    // judge by the text and its marks instead of by finished lines.
    PFFormattedFieldObject unformatted(object);  // as exports ask
    must(unformatted.TakeValue(*reader, makeRef<DSCachedDataValue>(object.GetFieldDefinition(), c.text)));
    must(unformatted.ResolveFormats({reader.get()}));
    must(unformatted.ResolveFontColour({reader.get()}));
    CHECK(unformatted.IsBlank() == c.isBlank);
  }
}

TEST_CASE_FIXTURE(Sheet, "the first record of a page has its duplicates") {
  RDFieldObject& name = addField("Customers.Name");
  RDTextObject& label = addText("Name");
  label.SetSuppressIfDuplicated(true);
  editFieldFormat(name, [](auto& format) { format.common.edit().suppressIfDuplicated = true; });
  // The result joins the label and the first two bytes of the name. Record 1 is shown in full at
  // the top of a page and hidden further down, where it repeats the one before. At record 2 the
  // name changes and appears, while the label is still the same and stays hidden.
  auto row = [&](size_t number, bool firstOnPage) {
    reader->row = number;
    reader->firstOnPage = firstOnPage;
    return drawn(*format(label)) + "," + drawn(*format(name)).substr(0, 2);
  };
  CHECK(row(1, true) == "Name,An");
  CHECK(row(1, false) == ",");
  CHECK(row(2, false) == ",Bj");
}

TEST_CASE_FIXTURE(Sheet, "a field keeps its value when the record moves on") {
  std::string record = "first";
  RDFieldObject& object = addField("Customers.Name");
  PFFormattedFieldObject piece(object);
  must(piece.TakeValue(*reader, makeRef<DSFieldDataValue>(object.GetFieldDefinition(), record.c_str())));
  // The new text is as long as the old one and takes its place in memory, so a piece that had kept
  // only the pointer would now show "other".
  record = "other";
  bool dropped = false;
  must(piece.Format(dropped, {*reader, context}));
  CHECK(drawn(piece) == "first");
}

TEST_CASE_FIXTURE(Sheet, "formats are shared unless a formula changes them") {
  RDFieldObject& object = addField("Orders.Amount");
  const Piece plain = format(object);
  auto& field = static_cast<PFFormattedFieldObject&>(*plain);
  // These comparisons are of addresses: without a formula the piece uses the very instances of its
  // object and makes no copies.
  CHECK(field.GetFormatInstance() == object.GetObjectFormat()->values().get());
  CHECK(field.GetBorderInstance() == object.GetAdornment()->values().get());
  CHECK(field.GetFieldFormat() == object.GetFieldFormat()->values().get());
  CHECK(field.GetFontColour() == object.GetFontColour()->values().get());

  auto colourBy = [&](const char* formula) {
    RDFontColour look(font);
    look.SetFormula(FontAttribute::Colour,
                    report.conditional(kNumberAttribute, formula, object.GetFieldDefinition()));
    must(object.SetFontColour(look));
  };
  colourBy("if CurrentFieldValue < 0 then 255 else 0");
  for (size_t row : {0u, 2u}) {
    reader->row = row;
    // The drawing is needed only for the colour that it leaves in seen. The amount is 120.50 in
    // row 0, which gives black, and -15.25 in row 2, which gives red.
    drawn(*format(object));
    CHECK(seen->colour == rgb(row ? 255 : 0, 0, 0));
  }

  // The reader still stands at row 2 from the loop above. The formula divides by zero where the
  // order's number is 3.
  colourBy("1 / ({Orders.Id} - 3)");
  Piece failing;
  // The piece is made and formatted step by step here, so that the error can be compared and does
  // not have to be a success.
  must(object.CreateFormattedObject(failing, *reader));
  bool dropped = false;
  CHECK(failing->Format(dropped, {*reader, context}) == error::fieldNotFormatted);
}

TEST_CASE_FIXTURE(Sheet, "what needs the count of pages may wait for it") {
  RDFieldDefinition& left = report.addFormula("Left", "TotalPageCount - PageNumber");
  reader->values[&left] = ValueBytes::Of(100.0);
  RDFieldObject &waiting = addField(left), &other = addField("Orders.Id");
  // Two things must come together for a field to wait: the request allows placeholders, and the
  // formula needs the count of pages. The checks below take away one at a time, and in both cases
  // nothing is deferred.
  const FormatRequest request{.reader = *reader, .measuring = context, .placeholder = true};
  CHECK(format(waiting, request)->WritesAsPlaceholder());
  CHECK(drawn(*format(waiting, request)).empty());
  CHECK_FALSE(format(waiting)->IsDeferred());
  CHECK_FALSE(format(other, request)->IsDeferred());
}

TEST_CASE_FIXTURE(Sheet, "a tight border draws up to the value, which stays where it is") {
  for (const char* name : {"Customers.Name", "Orders.Amount"})
    for (VRAlignment alignment : {vrLeftAlign, vrHorCenterAlign, vrRightAlign}) {
      INFO(std::string(name), " ", alignment);
      RDFieldObject& object = addField(name);
      object.contentInsets = {20, 0, 40, 0};
      editFormat(object, [&](auto& format) { format.horAlignment = alignment; });
      const Piece piece = fitInPlace(*this, object);
      const int cells = drawn(*piece) == "Ana" ? 3 : 7;  // with the room for a sign
      // The insets of 20 and 40 make up the 60. "Ana" has three cells, and 120.50 has six and one
      // more for the sign.
      CHECK(std::abs(piece->GetSize().cx - cells * kCell - 60) <= 2);
    }
}

TEST_CASE_FIXTURE(Sheet,
                  "a tight border leaves a centred amount in its place beside the symbol at the edge") {
  RDFieldObject& object = addField("Orders.Amount");
  editFieldFormat(object, [](auto& format) {
    // The symbol keeps to the edge while the amount stands in the middle, so there is a gap
    // between them that the border must not close by moving the amount.
    format.currency.edit().currencySymbolType = vrCSTFixedSymbol;
    format.currency.edit().useOneSymbolPerPage = false;
  });
  editFormat(object, [](auto& format) { format.horAlignment = vrHorCenterAlign; });
  fitInPlace(*this, object);
}

TEST_CASE_FIXTURE(Sheet, "a tight border leaves a memo's indents their room") {
  constexpr int32_t kIndent = 240;
  for (VRAlignment alignment : {vrLeftAlign, vrRightAlign}) {
    CAPTURE(alignment);
    RDReportObject& object = add(Kind::TransientMemo, "one two", 1, false);
    object.SetSize({20 * kCell, line});
    editFieldFormat(static_cast<RDFieldObject&>(object), [&](auto& format) {
      // The indent is set on the side against which the text is aligned: the first line's for
      // left, the right one for right. The conditional chooses the field that is assigned to.
      auto& text = format.string.edit();
      (alignment == vrLeftAlign ? text.firstLineIndent : text.rightIndent) = kIndent;
    });
    editFormat(object, [&](auto& format) { format.horAlignment = alignment; });
    editBorder(object, [](auto& border) { border.tightHorizontal = true; });
    const Piece piece = format(object);
    piece->FitToContent(context);
    // The text "one two" has seven cells, and the indent is added to them, not swallowed by the
    // border.
    CHECK(std::abs(piece->GetSize().cx - 7 * kCell - kIndent) <= 2);
  }
}

TEST_CASE_FIXTURE(Sheet, "a tight border is as narrow as the longest line of a memo that goes over several") {
  for (VRAlignment alignment : {vrLeftAlign, vrHorCenterAlign, vrRightAlign, vrJustified}) {
    CAPTURE(alignment);
    RDReportObject& object = add(Kind::TransientMemo, "one two three", 2, false);
    // Eleven cells break the text after "one two", which with seven cells is longer than "three"
    // with five. The border must take the longer line, whichever comes last.
    object.SetSize({11 * kCell, 2 * line});
    editFormat(object, [&](auto& format) { format.horAlignment = alignment; });
    editBorder(object, [](auto& border) { border.tightHorizontal = true; });
    const Piece piece = format(object);
    piece->FitToContent(context);
    const int cells = alignment == vrJustified ? 11 : 7;  // A justified line fills the field.
    CHECK(std::abs(piece->GetSize().cx - cells * kCell) <= 2);
  }
}

TEST_CASE_FIXTURE(Sheet, "a search counts characters, and takes no-break spaces for blanks") {
  // Positions count characters from 0: the first à is at 4, the second at 6, and "la" at 8.
  // Counted in bytes they would be higher, since à and the no-break space take two each in UTF-8.
  // The whole word à is found only at 6, as the one at 4 ends "voilà", and "carte" begins at 11,
  // so a search from 12 misses it.
  const struct {
    TextSearch search;
    int32_t from, at;
  } cases[] = {
      {{"à la"}, 0, 6},          {{"LA"}, 0, 8},      {{"LA", true}, 0, -1}, {{"à"}, 5, 6},
      {{"à", true, true}, 0, 6}, {{"carte"}, 12, -1},
  };
  for (Kind kind : {Kind::String, Kind::Text}) {
    const Piece piece = format(add(kind, "voilà à\u00A0la carte", 1, true));
    for (auto& c : cases) {
      int32_t position = c.from;
      // The position is looked at only if something was found; otherwise -1 stands for it.
      CHECK((piece->FindText(c.search, position) ? position : -1) == c.at);
    }
  }
}

TEST_CASE_FIXTURE(Sheet, "a field in a cell lies where its grid does") {
  const Piece grid = format(addText("grid"));
  RDFieldObjectInCrossTab object(grid->GetReportObject(), &report.field("Customers.Name"), font);
  const auto value = makeRef<DSCachedDataValue>(object.GetFieldDefinition(), "w001 w002");
  Piece piece;
  must(object.CreateFormattedObjectInGrid(piece, *reader, nullptr, value.get()));
  auto& cell = dynamic_cast<PFFormattedFieldObjectInCrossTab&>(*piece);
  bool dropped = false;
  must(cell.Format(dropped, {*reader, context}));
  cell.SetGrid(grid.get());
  // This position is counted from the grid and not from the page. The grid lies at 1200 across, so
  // 100 becomes 1300, and at 0 down, so 200 stays.
  cell.SetPosition({100, 200});
  // Six cells are too few for the nine characters, so the text must break at the blank and fill
  // two rows.
  must(cell.Relayout({6 * kCell, 2 * line}));
  CHECK(cell.GetRect() == Rect{1300, 200, 1300 + 6 * kCell, 200 + 2 * line});
  CHECK(drawn(cell) == "w001 w002");
  CHECK(seen->rows.size() == 2);
}

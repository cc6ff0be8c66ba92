// What depends on where lines stand: places, the mouse, up and down, scrolling and drawing.
#include "engine.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/system/thread.h"
#include "platform/window/application.h"
#include "platform/window/client_dc.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::textEngine;

namespace {

constexpr EngineScale kZooms[] = {{1, 2}, {1, 1}, {2, 1}};
constexpr uint32_t kWhite = 0xFFFFFF;

// What the document draws, on a page of its area at this zoom.
std::shared_ptr<Bitmap> pictureOf(TestDocument& document, EngineScale zoom) {
  // The picture reaches from the origin to the right and bottom of the area, not just over the
  // area's own width and height, so a place in the document is the same place in the picture.
  EngineRect seen{}, lines{};
  pgAreaBounds(document, &seen, &lines);
  const EngineRect size = scaled(seen, zoom);
  auto picture = std::make_shared<Bitmap>(size.right, size.bottom);
  CDC context = CDC::onBitmap(picture);
  // The device in use before is kept and handed back below, while the context still lives, so that
  // the document doesn't go on drawing to a bitmap context that is gone.
  const HDC before = pgSetScaledDrawingDevice(document, context.handle(), &zoom);
  pgErasePageArea(document, 0);
  pgDisplay(document, 0, 0, 0, 0, 1);
  pgReleaseDrawingDevice(document, before);
  return picture;
}

// The smallest box around all that is not white.
EngineRect inkOf(const Bitmap& picture) {
  // The box starts inside out, with its top and left at the far edges, so the first dark pixel
  // sets all four sides. Bottom and right lie one past the ink. A blank picture keeps the inverted
  // box, whose top is greater than its bottom.
  EngineRect ink{picture.height(), picture.width(), 0, 0};
  for (int32_t y = 0; y < picture.height(); ++y)
    for (int32_t x = 0; x < picture.width(); ++x)
      if ((picture.row(y)[x] & kWhite) != kWhite)
        ink = {std::min(ink.top, y), std::min(ink.left, x), std::max(ink.bottom, y + 1),
               std::max(ink.right, x + 1)};
  return ink;
}

int32_t lineOf(const TestDocument& document) {
  // The -1 asks for the line of the current position instead of a given offset. Lines count from
  // 1.
  return pgOffsetToLineNum(document, -1, 1);
}

}  // namespace

TEST_CASE("Up and down strive to stay in the column where they began") {
  TestDocument document("a long first line\rab\ra long third line");
  document.setArea(1000, 1000);
  // Offset 12 is just behind "first". The short line has no such column, so the caret stops at its
  // end, offset 20, but the column is still remembered for the next step down.
  pgSetSelection(document, 12, 12, 0, 1);
  document.press(kEngineKeys.down);
  CHECK(document.selection().begin == 20);  // the end of the short line
  pgSetSelection(document, 0, 5, 0, 0);     // A look elsewhere changes nothing.
  pgSetSelection(document, 20, 20, 0, 0);
  document.press(kEngineKeys.down, true);
  CHECK(lineOf(document) == 3);
  CHECK(document.selection().begin == 20);
  // The letters before the caret differ between the two lines, so the places can't match exactly,
  // and a few pixels are allowed.
  CHECK(std::abs(document.letter(document.selection().end).left - document.letter(12).left) < 4);
  document.press(kEngineKeys.down);  // There is no line below.
  CHECK(lineOf(document) == 3);
}

TEST_CASE("Lines have numbers, ends and bounds") {
  TestDocument document("one two three\r\rlast\r");
  // The wide area comes first so that letter 10 is measured on an unbroken line. The second width
  // then ends inside "three", which moves to the next line as a whole.
  document.setArea(1000, 1000);
  document.setArea(document.letter(10).left, 1000);  // "one two " and no more
  // A wrapped line ends one short of the next line's start: the first holds offsets 0 to 7, as a
  // caret at 8 stands on the second. The empty paragraph is {14, 14}, and the return at 19 opens
  // no fifth line.
  const struct { int32_t begin, end; } lines[] = {{0, 7}, {8, 13}, {14, 14}, {15, 19}};
  REQUIRE(pgNumLines(document) == 4);
  int32_t bottom = 0;
  for (int32_t number = 1; number <= 4; ++number) {
    CAPTURE(number);
    int32_t begin = 0, end = 0;
    pgLineNumToOffset(document, number, &begin, &end);
    CHECK(begin == lines[number - 1].begin);
    CHECK(end == lines[number - 1].end);  // A caret there stands on this line.
    CHECK(pgOffsetToLineNum(document, end, 1) == number);
    EngineRect bounds{};
    pgLineNumToBounds(document, number, 0, 0, &bounds);
    // Each line must begin where the one above ended, so the last bottom is also the height of the
    // whole text.
    CHECK(bounds.top == bottom);
    bottom = bounds.bottom;
  }
  CHECK(pgTotalTextHeight(document, 1) == bottom);
  // Offset 8 is both the end of the wrapped line and the start of the next. With 0 as the last
  // argument it counts to the line before.
  CHECK(pgOffsetToLineNum(document, 8, 0) == 1);
}

TEST_CASE("A double click selects a word, and dragging on takes whole words") {
  TestDocument document("one two three four");
  document.setArea(1000, 100);
  // Offset 9 lies in "three", which covers 8 to 13. That word stays selected in whichever
  // direction the drag goes: on to 16 gives 8 to 18, back to 5 gives 4 to 13.
  document.drag(EngineDrag::Press, 9, kEngineWords);
  CHECK(document.selection().begin == 8);
  CHECK(document.selection().end == 13);
  document.drag(EngineDrag::Move, 16, kEngineWords);
  CHECK(document.selection().end == 18);
  document.drag(EngineDrag::Move, 5, kEngineWords);
  CHECK(document.selection().begin == 4);
  CHECK(document.selection().end == 13);
  document.drag(EngineDrag::Release, 5, kEngineWords);
  document.drag(EngineDrag::Move, 0);  // The button is up.
  CHECK(document.selection().begin == 4);
}

TEST_CASE("The view follows the caret, and stops where the text ends") {
  std::string text = "0";
  for (int i = 1; i < 40; ++i) text += "\r" + std::to_string(i);
  TestDocument document(text);
  document.setArea(200, 100);
  // The text begins at the top of the view, so the bottom of its first letter is also the height
  // of a line.
  const int32_t line = document.letter(0).bottom, height = pgTotalTextHeight(document, 1);
  CHECK_FALSE(pgScrollToView(document, 0, 0, 2, 1, 1));
  // The answer tells whether the view had to move: true here, and false when the same place is
  // asked for again.
  CHECK(pgScrollToView(document, pgTextSize(document), 0, 2, 1, 1));
  CHECK(document.letter(pgTextSize(document)).bottom == 100);
  CHECK_FALSE(pgScrollToView(document, pgTextSize(document), 0, 2, 1, 1));
  pgScroll(document, 0, EngineScroll::PageOn, 0);
  // Letter places move with the view, so at the end of the text the first letter stands at 100 -
  // height, above the view. Another page on must not go past that, and a page back moves by the
  // view's height of 100.
  CHECK(document.letter(0).top == 100 - height);
  pgScroll(document, 0, EngineScroll::PageBack, 0);
  CHECK(document.letter(0).top == 200 - height);
  pgScroll(document, 0, EngineScroll::Top, 0);
  for (int32_t lines = 1; lines <= 20; ++lines) {
    const int32_t before = document.letter(0).top;
    pgScroll(document, 0, EngineScroll::LineOn, 0);
    CHECK(std::abs(before - document.letter(0).top - line) <= 1);  // pixels are rounded
  }
  // Far more than was scrolled, so the view must stop at the start of the text.
  pgScrollPixels(document, 0, -1000, 0);
  CHECK(document.letter(0).top == 0);
}

TEST_CASE("What is drawn lies where the places are, at any zoom") {
  TestDocument document("HHH HHH HHH HHH");
  document.setArea(120, 100);
  for (const EngineScale zoom : kZooms) {
    CAPTURE(zoom.numerator);
    CAPTURE(zoom.denominator);
    pgSetScaling(document, &zoom, 0);
    // With the highlight hidden the letters are the sole ink, so their box can be compared with
    // the places that the engine gives.
    pgSetHiliteStates(document, EngineHilite::Hidden, EngineHilite::Hidden, 0);
    const EngineRect text = inkOf(*pictureOf(document, zoom));
    const EngineRect first = document.letter(0), last = document.letter(14);
    CHECK(text.left >= first.left);
    CHECK(text.left <= first.right);
    CHECK(text.top > first.top);
    CHECK(text.bottom > last.top);
    CHECK(text.bottom <= last.bottom);

    pgSetHiliteStates(document, EngineHilite::Shown, EngineHilite::Shown, 0);
    pgSetSelection(document, 5, 7, 0, 1);
    const EngineRect from = document.letter(5), to = document.letter(6);
    const auto selected = pictureOf(document, zoom);
    // The topmost row of the line lies above the letters, so a black pixel there comes from the
    // selection and not from an H. The selection covers letters 5 and 6, and the pixel at the
    // right edge of 6 already belongs to the space behind it.
    CHECK((selected->row(from.top)[from.left] & kWhite) == 0);
    CHECK((selected->row(from.top)[to.right - 1] & kWhite) == 0);
    CHECK((selected->row(from.top)[to.right] & kWhite) == kWhite);

    pgSetSelection(document, 5, 5, 0, 1);
    const auto caret = pictureOf(document, zoom);
    CHECK((caret->row(from.top)[from.left] & kWhite) == 0);
    // A caret is black at its place and gone two pixels further, at each zoom.
    CHECK((caret->row(from.top)[from.left + 2] & kWhite) == kWhite);
  }
}

TEST_CASE("Embeds are drawn into their boxes on the context in use, and found there") {
  // The callback captures nothing, so it hands over what it saw through these statics. They
  // outlive a run of the test and are therefore cleared first.
  static std::vector<EngineRect> drawn;
  static Point onPicture;
  drawn.clear();
  const auto callback = [](EngineDocument* document, EngineEmbed*, int32_t, EngineEmbedCommand command,
                           int32_t, EngineRect* box, int32_t) -> int32_t {
    if (command != EngineEmbedCommand::Draw) return 0;
    const CDC* context = CDC::from(static_cast<EngineDocRecord*>(UseMemory(document))->drawingContext);
    REQUIRE(context);
    drawn.push_back(*box);
    onPicture = context->LPtoDP({box->right, box->bottom});
    return 0;
  };
  TestDocument document("ab");
  document.setArea(200, 100);
  int element = 0;
  EngineEmbedRef* embed = document.insertEmbed(&element, callback);
  pictureOf(document, {2, 1});
  REQUIRE(drawn.size() == 1);
  // The box is in the document's own units, without the zoom of the picture. The zoom of 2 shows
  // up just when the context turns the corner into device points.
  CHECK(drawn[0].right - drawn[0].left == TestDocument::kEmbedWidth);
  CHECK(drawn[0].bottom - drawn[0].top == TestDocument::kEmbedHeight);
  CHECK(onPicture == Point{2 * drawn[0].right, 2 * drawn[0].bottom});  // The context has the zoom.

  EngineRect bounds{};
  pgGetEmbedBounds(document, 1, nullptr, &bounds, 0, 0);
  CHECK(bounds.left == 0);  // The selection holds none.
  const EngineRange all{0, 4};
  pgGetEmbedBounds(document, 1, &all, &bounds, 0, 0);
  CHECK(bounds.right - bounds.left == TestDocument::kEmbedWidth);
  // An EnginePoint names the vertical place first, whereas a Point begins with x. One point lies a
  // pixel inside the right edge, the other a pixel beyond it.
  const EnginePoint inside{bounds.top + 1, bounds.right - 1}, outside{bounds.top + 1, bounds.right + 1};
  int32_t offset = 0;
  CHECK(pgPtInEmbed(document, &inside, &offset, 0, 0) == embed);
  CHECK(offset == 2);
  CHECK(pgPtInEmbed(document, &outside, &offset, 0, 0) == nullptr);
}

TEST_CASE("A window shows what is typed into its document, and follows the caret") {
  struct Editor : CWnd {
    TestDocument document;
    bool painted = false;
    void OnPaint(CDC&) override {
      painted = true;
      pgErasePageArea(document, 0);
      pgDisplay(document, 0, 0, 0, 0, 1);
    }
    bool hasInk(int32_t top) {
      // Any painting still due has to happen before the pixels are read, or the strip would show
      // an older state.
      UpdateWindow();
      CClientDC context(*this);
      for (int32_t y = top; y < top + 12; ++y)
        for (int32_t x = 0; x < 20; ++x)
          if (context.GetPixel({x, y}) != Color(kWhite)) return true;
      return false;
    }
  } window;
  REQUIRE(window.Create(nullptr, {0, 0, 200, 40}, 0));
  window.ShowWindow();
  // The window is painted when its messages are pumped, which may take a while. Nobody signals the
  // new event, so Lock is a pause of about a millisecond, and the loop gives up after 1000 rounds.
  for (int i = 0; i < 1000 && !window.painted; ++i) {
    PumpMessages();
    CEvent().Lock(1);
  }
  EngineDevice device{};
  pgInitDevice(&window.document.engine.globals, window.handle(), 0, &device);
  // From here on, edits draw straight to the window, on the device made from its handle.
  pgSetDefaultDevice(window.document, &device);
  window.document.setArea(200, 40);
  CHECK_FALSE(window.hasInk(0));
  const auto type = [&](std::string_view text) {
    pgInsert(window.document, text.data(), int32_t(text.size()), -1, EngineInsertMode::Keystroke, 0, 1);
  };
  type("M");
  CHECK(window.hasInk(0));
  for (int i = 0; i < 5; ++i) type("\r");
  // Six lines don't fit into a height of 40, so the view has to scroll, which takes the M out of
  // the strip at the top.
  CHECK(pgScrollToView(window.document, pgTextSize(window.document), 0, 2, 1, 1));
  CHECK_FALSE(window.hasInk(0));
}

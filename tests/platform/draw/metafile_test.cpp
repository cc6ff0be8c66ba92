/*
 * Records drawings as metafiles, plays them into bitmaps or notes, and compares the outcome with
 * drawing directly. Most drawings take both ways, through the enhanced format and through the old
 * one made from it. Other metafiles are put together byte by byte from small helpers, to cover
 * records the recorder need not write itself. The last test feeds in shortened and altered bytes.
 */
#include "platform/draw/metafile.h"

#include "drawing.h"

using namespace vr;
using namespace std::literals;

namespace {

constexpr Size kPixels{24, 12};
// 24 pixels of 1/96 inch are 6.35 mm, and 12 are 3.175 mm, rounded up to 318.
constexpr Size kFrame{635, 318};  // the same in hundredths of a millimetre

void drawing(CDC& dc) {
  // Without this the gaps of the hatched box would be filled with the background colour.
  dc.SetBkOpaque(false);
  dc.FillSolidRect({1, 1, 8, 6}, kRed);
  dc.SelectPen({PenStyle::Solid, 1, kBlue});
  dc.MoveTo({0, 10});
  dc.LineTo({20, 10});
  Brush falling{BrushStyle::Hatched, kGreen};
  falling.hatch = 0;
  dc.FillRect({10, 0, 16, 8}, falling);
  Bitmap picture(2, 1);
  picture.row(0)[0] = 0xFF0000FF;
  picture.row(0)[1] = 0;  // the second pixel is transparent
  dc.DrawBitmap(picture, {16, 0, 24, 4}, {0, 0, 2, 1});
  // Comes last, as it limits all that follows: the black fill may only show in the upper left 4 by
  // 4 pixels. If playing lost the clip, the whole picture would be black.
  dc.IntersectClipRect({0, 0, 4, 4});
  dc.FillSolidRect({0, 0, 24, 12}, kBlack);
}

Metafile recorded(const std::function<void(CDC&)>& draw) {
  // The frame gives the size at which the drawing is meant to appear, apart from the pixels it is
  // drawn in.
  MetafileRecorder recorder(kFrame, "Reports");
  draw(recorder.dc());
  return recorder.finish();
}

// Stretches the metafile's frame over the whole bitmap, so kPixels plays kFrame at its natural
// size.
std::string played(const Metafile& metafile, Size size = kPixels) {
  return drawn(size, [&](CDC& dc) { dc.PlayMetafile(metafile, {0, 0, size.cx, size.cy}); });
}

}  // namespace

TEST_CASE("a metafile plays what was drawn, also after a way through the old format") {
  std::string direct = drawn(kPixels, drawing);
  Metafile metafile = recorded(drawing);
  CHECK(played(metafile) == direct);
  CHECK(metafile.size() == kFrame);
  CHECK(metafile.bounds() == Rect{0, 0, 24, 12});
  auto again = Metafile::read(metafile.bytes());
  REQUIRE(again);
  // Reading and giving out again must not change a byte.
  CHECK(again->bytes() == metafile.bytes());

  std::string old = metafile.oldFormat();
  // The suffix makes a std::string of all six bytes; a plain literal would end at the first zero.
  CHECK(old.substr(0, 6) == "\1\0\11\0\0\3"s);
  // The old format by itself does not tell its size, so the frame is handed in.
  auto back = Metafile::read(old, kFrame);
  REQUIRE(back);
  CHECK(back->size() == kFrame);
  CHECK(played(*back) == direct);
}

namespace {

// Writes each value with its lowest byte first. With a size of 2 the upper half is dropped: 0x300
// becomes the bytes 0 and 3.
std::string numbers(std::initializer_list<uint32_t> values, int size = 4) {
  std::string result;
  for (uint32_t v : values)
    for (int i = 0; i < size; ++i) result += char(v >> (8 * i));
  return result;
}
// The length counts its own 8 bytes of type and length too: a record without data says 8.
std::string record(uint32_t type, const std::string& data) {
  return numbers({type, uint32_t(8 + data.size())}) + data;
}
// Gives the bits of a float as an integer, so that fractions can stand among the values of
// numbers: 1.0_f is 0x3F800000.
constexpr uint32_t operator""_f(long double v) {
  return std::bit_cast<uint32_t>(float(v));
}

// A picture of 8 x 6 pixels on a device of ten dots a millimetre.
Metafile foreign(const std::string& records) {
  // 2540 dots on 254 mm make ten a millimetre, so the frame of 80 by 60 hundredths is 8 by 6
  // pixels. The bounds name the last pixel, 7 and 5. The counts of bytes and records stay 0, so
  // reading must manage without them.
  std::string header =
      numbers({0, 0, 7, 5, 0, 0, 80, 60, 0x464D4520, 0x10000, 0, 0, 9, 0, 0, 0, 2540, 2540, 254, 254});
  // The result is used unchecked, so the header has to be one that read accepts. The closing
  // record's 20 is its own length, 8 + 12.
  return *Metafile::read(record(1, header) + records + record(14, numbers({0, 0, 20})));
}

// Makes object 1 and selects it. Colours have red in the lowest byte here, unlike the pixels of a
// Bitmap.
const std::string kRedBrush = record(39, numbers({1, 0, 0x0000FF, 0})) + record(37, numbers({1}));
// The high bit marks an object that is always there and needs no record to create it.
const std::string kNullPen = record(37, numbers({0x80000008}));
// The bounds that polygons and some other records carry ahead of their own data.
const std::string kBox = numbers({0, 0, 7, 5});

}  // namespace

TEST_CASE("text keeps its letters and places in both formats") {
  Metafile metafile = recorded([](CDC& dc) {
    dc.SetBkOpaque(false);
    dc.SelectFont(fontOf("Arial", -12));
    dc.TextOut({2, 3}, "aöЖΩ");
  });
  CDC measuring = CDC::forMeasuring();
  // kFrame is 24 pixels wide and is played 2400 wide, so the font of 12 comes out 100 times as
  // large.
  measuring.SelectFont(fontOf("Arial", -1200));
  for (const Metafile& played : {metafile, *Metafile::read(metafile.oldFormat(), kFrame)}) {
    auto notes = std::make_shared<Notes>();
    CDC(notes).PlayMetafile(played, {0, 0, 2400, 1200});
    std::u32string text;
    // The text may arrive in several runs, so the letters are joined before they are compared.
    for (auto& run : notes->runs) text += run.text;
    CHECK(text == U"aöЖΩ");
    // The tolerances are relative: 0.01 allows 12 in 1200. They leave room for rounding in the
    // recorded coordinates.
    CHECK(notes->runs[0].size == doctest::Approx(1200).epsilon(0.01));
    CHECK(notes->runs[0].origin.x == doctest::Approx(200).epsilon(0.02));
    // The end of the last run shows the width of the whole text, however it was divided.
    CHECK(notes->runs.back().origin.x + notes->runs.back().width ==
          doctest::Approx(200 + measuring.GetTextExtent("aöЖΩ").cx).epsilon(0.01));
  }
}

TEST_CASE("the thin line through a text shows wherever it falls on a coarser display") {
  // 1440 dots to the inch are 15 for each pixel at 96, so these values of y try every position
  // within a pixel.
  for (int32_t y = 0; y < 15; ++y) {
    MetafileRecorder recorder(kFrame, {}, 1440);
    LOGFONT font = fontOf("Arial", -120);
    font.strikeOut = true;
    recorder.dc().SelectFont(font);
    recorder.dc().SetBkOpaque(false);
    recorder.dc().TextOut({0, y}, "    ");  // nothing but the line
    // The font of 120 dots is 8 pixels high here and its line thinner than one, yet it must show
    // unbroken for at least 8 pixels.
    CHECK(played(recorder.finish()).find("########") != std::string::npos);
  }
}

TEST_CASE("metafiles of other programs play too") {
  // Each case adds its records to the header of foreign and is played at one pixel a dot. The
  // transformed ones can be checked by hand: a square of 2 scaled by 2 and moved by 1 fills
  // columns 1 to 4, and 300 of 800 units across 8 pixels fill 3.
  struct {
    const char* what;
    std::string records;
    const char* picture;
  } cases[] = {
      {"a rectangle: right and bottom lie inside", kRedBrush + record(43, numbers({1, 1, 5, 3})),
       "........\n.#####..\n.#rrr#..\n.#####..\n........\n........\n"},
      {"a polygon of 16 bits",
       kNullPen + kRedBrush + record(86, kBox + numbers({4}) + numbers({1, 1, 4, 1, 4, 3, 1, 3}, 2)),
       "........\n.rrr....\n.rrr....\n........\n........\n........\n"},
      {"two polygons, one a hole",
       kNullPen + kRedBrush +
           record(8, kBox + numbers({2, 8, 4, 4, 0, 0, 6, 0, 6, 5, 0, 5, 2, 1, 4, 1, 4, 4, 2, 4})),
       "rrrrrr..\nrr..rr..\nrr..rr..\nrr..rr..\nrrrrrr..\n........\n"},
      {"a path",
       kNullPen + kRedBrush + record(59, "") + record(27, numbers({0, 0})) + record(54, numbers({3, 0})) +
           record(6, kBox + numbers({2, 3, 2, 0, 2})) + record(61, "") + record(60, "") + record(62, kBox),
       "rrr.....\nrrr.....\n........\n........\n........\n........\n"},
      {"a clip path",
       kRedBrush + record(59, "") + record(43, numbers({0, 0, 2, 1})) + record(60, "") +
           record(67, numbers({1})) + kNullPen + record(43, numbers({0, 0, 7, 5})),
       "rrr.....\nrrr.....\n........\n........\n........\n........\n"},
      {"a scaled and moved world",
       kNullPen + kRedBrush + record(35, numbers({2.0_f, 0, 0, 2.0_f, 1.0_f, 0})) +
           record(3, kBox + numbers({4, 0, 0, 2, 0, 2, 2, 0, 2})),
       ".rrrr...\n.rrrr...\n.rrrr...\n.rrrr...\n........\n........\n"},
      {"a window in other units",
       kNullPen + kRedBrush + record(17, numbers({8})) + record(9, numbers({800, 600})) +
           record(11, numbers({8, 6})) + record(3, kBox + numbers({4, 0, 0, 300, 0, 300, 100, 0, 100})),
       "rrr.....\n........\n........\n........\n........\n........\n"},
      {"saved and restored, never below the start",
       kNullPen + kRedBrush + record(33, "") + record(30, numbers({0, 0, 1, 1})) +
           record(34, numbers({uint32_t(-1)})) + record(34, numbers({uint32_t(-1)})) +
           record(3, kBox + numbers({4, 0, 0, 2, 0, 2, 2, 0, 2})),
       "rr......\nrr......\n........\n........\n........\n........\n"},
      {"a brush on an area",
       kRedBrush + record(76, kBox + numbers({2, 1, 3, 2, 0x00F00021, 0, 0, 1.0_f, 0, 0, 1.0_f, 0, 0, 0, 0, 0,
                                              0, 0, 0})),
       "........\n..rrr...\n..rrr...\n........\n........\n........\n"},
      {"a region",
       kRedBrush + record(75, numbers({64, 5, 32, 1, 2, 32, 0, 0, 8, 6, 0, 0, 1, 6, 3, 0, 4, 6})) + kNullPen +
           record(43, numbers({0, 0, 7, 1})),
       "r..r....\n........\n........\n........\n........\n........\n"},
      {"a region, but for what it shares with the former one",
       kRedBrush + record(75, numbers({64, 5, 32, 1, 2, 32, 0, 0, 8, 6, 0, 0, 1, 6, 3, 0, 4, 6})) +
           record(75, numbers({48, 3, 32, 1, 1, 16, 0, 0, 8, 6, 0, 0, 4, 1})) + kNullPen +
           record(43, numbers({0, 0, 7, 2})),
       ".rr.....\nr..r....\n........\n........\n........\n........\n"},
  };
  for (auto& c : cases) {
    INFO(c.what);
    CHECK(played(foreign(c.records), {8, 6}) == c.picture);
  }
}

TEST_CASE("a placeable metafile knows its size") {
  // The sides are 1440 and 720 units with 1440 to the inch, thus 2540 and 1270 hundredths of a
  // millimetre.
  std::string placeable = numbers({0x9AC6CDD7}) + numbers({0, 0, 0, 1440, 720, 1440, 0, 0, 0}, 2);
  // Lengths are counted in words of 16 bits here and take two of them, lower half first; 7, 0
  // opens a record of 14 bytes.
  std::string records = numbers({1, 9, 0x300, 40, 0, 1, 5, 0, 0}, 2) +
                        numbers({7, 0, 0x2FC, 0, 0xFF, 0, 0}, 2) +
                        numbers({4, 0, 0x12D, 0}, 2) +  // a red brush
                        numbers({8, 0, 0x2FA, 5, 0, 0, 0, 0}, 2) + numbers({4, 0, 0x12D, 1}, 2) +  // no pen
                        numbers({7, 0, 0x41B, 720, 720, 0, 0}, 2) + numbers({3, 0, 0}, 2);
  auto metafile = Metafile::read(placeable + records);
  REQUIRE(metafile);
  CHECK(metafile->size() == Size{2540, 1270});
  // The box is 720 units square: half the width, which is 2 of 4 pixels, and the full height.
  CHECK(played(*metafile, {4, 2}) == "rr..\nrr..\n");
  // Without the leading part the size passed in is taken.
  CHECK(Metafile::read(records, {5080, 2540})->size() == Size{5080, 2540});
}

TEST_CASE("damaged metafiles end early and harm nothing") {
  for (const std::string& bytes : {recorded(drawing).bytes(), recorded(drawing).oldFormat()}) {
    for (size_t i = 0; i < bytes.size(); i += 5) {
      std::string damaged = bytes;
      // Exclusive or with a value other than 0 changes the byte for certain, whatever it was.
      damaged[i] = char(damaged[i] ^ 0xC7);
      // Reading may refuse the bytes or return a metafile, and both are fine; what is returned is
      // played as well, since damage may only matter then. At i = 0 the shortened text is empty.
      for (const std::string& tried : {bytes.substr(0, i), damaged})
        if (auto metafile = Metafile::read(tried, kFrame)) played(*metafile);
    }
  }
  for (const char* bytes : {"", "\1\0\0\0",
                            "no metafile at all, but long enough to hold a header or even more than that, "
                            "as the enhanced ones have 88 bytes at least"})
    CHECK(!Metafile::read(bytes));
}

// Text that needs ordering and shaping: how it is measured, and what targets are given.
#include "platform/draw/scripts.h"

#include "drawing.h"
#include "platform/base/text.h"
#include "platform/draw/advances.h"
#include "platform/draw/metafile.h"

using namespace vr;

namespace {

// Each sample needs a blank, as the test of widths splits it at the first one.
constexpr std::string_view kScriptSamples[] = {
    "السَّلَامُ عليكم 2024", "שלום (עולם) 12.50", "हिन्दी क्षत्रिय", "น้ำ ที่นี่ ผู้ใหญ่", "Vie\u0323\u0302t x\u0302\u0301",
};

// The opaque ground is off so that the target's fills hold no boxes behind the text. The large
// font keeps rounding small beside the widths.
CDC scriptContext(std::shared_ptr<DrawTarget> target) {
  CDC dc(std::move(target));
  dc.SetBkOpaque(false);
  dc.SelectFont(fontOf("Arial", -200));
  return dc;
}

// Notes where the glyphs stand.
struct GlyphNotes : Notes {
  using Notes::Notes;
  void text(const GlyphRun& run) override {
    // Keeps the runs as well, so a test can look at letters and glyphs of the same drawing.
    Notes::text(run);
    for (size_t i = 0; i < run.glyphs.size(); ++i) {
      glyphs.push_back(run.glyphs[i]);
      // Both lists grow together: places[i] belongs to glyphs[i], across all runs.
      places.push_back(run.placeOf(i));
    }
  }
  std::vector<uint32_t> glyphs;
  std::vector<PointF> places;
};

}  // namespace

TEST_CASE("clusters keep marks, syllables and joined signs together") {
  const struct {
    std::string_view text, clusters;
    bool shaped;
  } cases[] = {
      {"Größe €", "G|r|ö|ß|e| |€|", false},
      {"Việt Жук 日本", "V|i|ệ|t| |Ж|у|к| |日|本|", false},
      {"e\u0323\u0302t", "e\u0323\u0302|t|", true},
      {"हिन्दी", "हि|न्दी|", true},
      {"น้ำดี", "น้ำ|ดี|", true},
      {"か\u3099き", "か\u3099|き|", true},
      {"\u1112\u1161\u11AB글", "\u1112\u1161\u11AB|글|", true},
      {"\xE0\xA4\u0301\xFF", "\xE0|\xA4\u0301|\xFF|", true},  // damaged bytes
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    std::string clusters;
    size_t start = 0;
    // The ends are byte offsets, each also the start of the next cluster. A damaged byte is a
    // cluster of its own and can still take a mark.
    for (size_t end : clusterEnds(c.text)) {
      clusters.append(c.text.substr(start, end - start)) += '|';
      start = end;
    }
    CHECK(clusters == c.clusters);
    // Composed letters such as ệ do without shaping, while the same letter with separate marks
    // needs it.
    CHECK(needsShaping(c.text) == c.shaped);
  }
}

TEST_CASE("ideographs take two columns of a plain text, and accents none") {
  // "山田 12" has two wide signs, a blank and two digits: 4 + 1 + 2 = 7. Halfwidth kana count one
  // each.
  const std::pair<std::string_view, int64_t> cases[] = {
      {"", 0},           {"Größe €", 7}, {"山田 12", 7}, {"e\u0323\u0302t", 2},
      {"か\u3099き", 4}, {"한글", 4},    {"ｱﾝ", 2}};
  for (const auto& [text, columns] : cases) {
    CAPTURE(text);
    CHECK(columnsOf(text) == columns);
  }
}

TEST_CASE("a line is drawn from the left, in the direction of its first letter") {
  // Texts are written in reading order and results as seen from the left. Numbers and foreign
  // words keep their own direction inside the line. The invisible mark U+200F counts as a first
  // letter from right to left, but is not drawn.
  const struct {
    std::string_view text;
    std::u32string fromLeft;
  } cases[] = {
      {"אבג", U"גבא"},
      {"אב 123 גד", U"דג 123 בא"},
      {"אב one two!", U"!one two בא"},
      {"one אב גד!", U"one דג בא!"},
      {"\u200Fone אב!", U"!בא one"},
      {"عدد ١٢٣", U"١٢٣ ددع"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    auto notes = std::make_shared<Notes>();
    scriptContext(notes).TextOut({0, 0}, c.text);
    std::u32string seen;
    double reached = 0;
    for (const Notes::Run& run : notes->runs) {
      // Runs must arrive from left to right without gaps or overlap: each begins where the widths
      // so far have led.
      CHECK(run.origin.x == doctest::Approx(reached));
      reached += run.width;
      seen += run.text;
    }
    CHECK((seen == c.fromLeft));
  }
}

TEST_CASE("brackets open towards what they enclose") {
  auto plain = std::make_shared<GlyphNotes>(), hebrew = std::make_shared<GlyphNotes>();
  scriptContext(plain).TextOut({0, 0}, "(a)");
  scriptContext(hebrew).TextOut({0, 0}, "(א)");
  // The opening bracket of the Hebrew text stands on the right and is turned round, so seen from
  // the left both lines begin and end with the same glyphs.
  CHECK(hebrew->glyphs.front() == plain->glyphs.front());
  CHECK(hebrew->glyphs.back() == plain->glyphs.back());
}

TEST_CASE("a shaped line is as wide as it is drawn, and as its words are") {
  for (std::string_view text : kScriptSamples) {
    CAPTURE(text);
    auto notes = std::make_shared<Notes>();
    CDC dc = scriptContext(notes);
    dc.TextOut({0, 0}, text);
    // Drawing began at 0, so the right edge of the last run is the width.
    const double drawnWidth = notes->runs.back().origin.x + notes->runs.back().width;
    const Advances advances = dc.GetAdvances();
    CHECK(advances.exactWidth(advances.sumOf(text)) == doctest::Approx(drawnWidth));
    const size_t blank = text.find(' ');
    double parts = 0;
    // Before the blank, the blank, and the rest: measuring piece by piece must give the same sum,
    // or wrapped lines would not fit their measured width.
    for (std::string_view part : {text.substr(0, blank), text.substr(blank, 1), text.substr(blank + 1)})
      parts += advances.exactWidth(advances.sumOf(part));
    CHECK(parts == doctest::Approx(drawnWidth));

    std::vector<int32_t> ends;
    CHECK(dc.GetTextExtentEx(text, ends).cx == std::lround(drawnWidth));
    size_t start = 0;
    // The list has an entry for each byte. The first and last byte of a cluster must have the same
    // end, so that no position falls inside it; exchange returns the old start and moves on to the
    // next.
    for (size_t end : clusterEnds(text)) CHECK(ends[std::exchange(start, end)] == ends[end - 1]);
  }
}

TEST_CASE("a letter is the same with its accents composed and apart, and other accents are stacked") {
  auto picture = [](std::string_view text) {
    return drawn({80, 60}, [&](CDC& dc) {
      dc.SelectFont(fontOf("Arial", -24));
      dc.TextOut({5, 20}, text);
    });
  };
  CHECK(picture("Vie\u0323\u0302t") == picture("Việt"));
  auto topRow = [&](std::string_view text) {
    // A row takes 80 letters and a line break, so the position of the first ink divided by 81 is
    // its row.
    return picture(text).find_first_not_of(".\n") / 81;
  };
  // A smaller row is higher up: the second accent must add more than two rows instead of covering
  // the first.
  CHECK(topRow("x\u0302\u0301") + 2 < topRow("x\u0302"));
}

TEST_CASE("a metafile plays the same glyphs in the same places") {
  // Recording and playing use the same resolution, and the frame of 4 by 1 inches is played at
  // 5760 by 1440 dots, so places can be compared without scaling.
  constexpr int kDpi = 1440;
  constexpr Size kInches{4 * 2540, 2540};
  for (std::string_view text : kScriptSamples) {
    CAPTURE(text);
    auto direct = std::make_shared<GlyphNotes>(kDpi);
    scriptContext(direct).TextOut({100, 300}, text);
    MetafileRecorder recorder(kInches, {}, kDpi);
    recorder.dc().SetBkOpaque(false);
    recorder.dc().SelectFont(fontOf("Arial", -200));
    recorder.dc().TextOut({100, 300}, text);
    const Metafile enhanced = recorder.finish();

    for (bool isOld : {false, true}) {
      CAPTURE(isOld);
      auto played = std::make_shared<GlyphNotes>(kDpi);
      CDC(played).PlayMetafile(isOld ? *Metafile::read(enhanced.oldFormat(), kInches) : enhanced,
                               {0, 0, 4 * kDpi, kDpi});
      // The old format draws outlines for the words that no code page has.
      REQUIRE(played->glyphs.size() + played->fills.size() == direct->glyphs.size());
      // With outlines among them the glyphs no longer line up one by one, and only the count can
      // be checked.
      if (isOld && !played->fills.empty()) continue;
      REQUIRE(played->glyphs == direct->glyphs);
      for (size_t i = 0; i < direct->places.size(); ++i) {
        const PointF off = played->places[i] - direct->places[i];
        // Less than 2 dots of 1/1440 inch, which allows for rounding to whole units.
        CHECK(std::hypot(off.x, off.y) < 2);
      }
    }
  }
}

TEST_CASE("text in a box is cut between clusters") {
  auto notes = std::make_shared<Notes>();
  // Too narrow for any cluster, so each gets a line of its own, but none may be split to fit.
  Rect narrow{0, 0, 1, 5000};
  scriptContext(notes).DrawText("น้ำดี", narrow, DT_WORDBREAK | DT_EDITCONTROL);
  REQUIRE(notes->runs.size() == 2);
  CHECK((notes->runs[0].text == U"น้ำ"));
}

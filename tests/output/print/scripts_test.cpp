// A printed page in five scripts, judged by other programs.
#include <iterator>
#include <set>

#include "model/IReport.h"
#include "output/formatting/book.h"
#include "pdf_pages.h"
#include "platform/base/text.h"
#include "platform/draw/target.h"
#include "report/text/text_object.h"
#include "support/orders_report.h"

using namespace vr;

namespace {

// The words are all different, and the tests rely on that: a count of 2 then means once from each
// of the two copies. The escapes spell letters with separate combining marks, which have to
// survive in this order.
const std::vector<std::string> kScriptLines[] = {
    {"السلام", "عليكم", "مُحَمَّد", "للتجارة"},
    {"הזמנה", "1234", "בסך", "56.78", "שקלים"},
    {"हिन्दी", "किताब", "क्षत्रिय", "शर्मा", "कुँवर"},
    {"น้ำ", "ที่นี่", "ผู้ใหญ่", "ปี่", "กรุงเทพมหานคร"},
    {"Nguyễn", "Thị", "Hường", "Vie\u0323\u0302t", "Nguye\u0302\u0303n"},
};

// Joins words with spaces and lines with newlines. The last word of a line is told by its address,
// not its value, so an equal word earlier in the line would still get a space. The final newline
// is taken off.
std::string scriptsText() {
  std::string text;
  for (const auto& words : kScriptLines)
    for (const std::string& word : words) text += word + (&word == &words.back() ? '\n' : ' ');
  text.pop_back();
  return text;
}

// The lines stand on the page twice: as a column of the database, and as a text object.
struct ScriptsPage : Book {
  ScriptsPage() : Book({"a1", "a2"}, scriptsText()) {
    constexpr Size kBox{7000, 2600};
    const FontRef font = report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 400});
    RDSection& last = section(AreaKind::Report, false);
    RDReportObject* objects[] = {
        &details().AddObject(std::make_unique<RDFieldObject>(&details(), &report.field("T.Notes"), font)),
        &last.AddObject(RDTextObject::CreateWithText(&last, scriptsText(), font))};
    for (RDReportObject* object : objects) {
      object->SetPosition({kWidth, 0});
      object->SetSize(kBox);
    }
    // Each section is as high as its box. Two boxes of 2600 fit well within the paper height of
    // 14000, so both copies share page 1.
    details().SetHeight(kBox.cy);
    last.SetHeight(kBox.cy);
    paper = {10000, 14000};
  }
};

// Keeps each shaped run as hb-shape would print it.
struct ShapedRuns : DrawTarget {
  struct Run {
    // Not owned. The first test reads the font file through it after the page is gone, so the face
    // must outlive the page.
    const FontFace* face;
    std::string text, glyphs;
  };
  const DeviceInfo& device() const override { return info; }
  void setClip(const Clip*) override {}
  void picture(const Bitmap&, Rect, const Transform&, uint32_t) override {}
  void stroke(const Path&, const Stroke&) override {}
  void fill(const Path&, const Fill&) override {}
  // Turns a run into the text that hb-shape gets as input and the line it should answer with. A
  // run without clusters leaves no entry.
  void text(const GlyphRun& run) override {
    if (run.clusters.empty()) return;
    Run seen{run.face};
    for (const GlyphCluster& cluster : run.clusters) {
      std::string letter;
      for (char32_t c : run.characters.subspan(cluster.firstCharacter, cluster.characterCount))
        appendCharacter(letter, c);
      // Clusters arrive from left to right as drawn. In a run from the right each goes in front of
      // the earlier ones, so C, B, A becomes ABC, while the characters inside a cluster keep their
      // order.
      seen.text.insert(run.rightToLeft ? 0 : seen.text.size(), letter);
    }
    // Offsets go from device units to font units. With 2048 units per em and size 400 the factor
    // is 5.12, so an offset of 100 becomes 512.
    const double toUnits = run.face->unitsPerEm / run.size;
    for (size_t i = 0; i < run.glyphs.size(); ++i) {
      const long x = std::lround(run.positions[i] * toUnits), y = std::lround(run.rises[i] * toUnits);
      seen.glyphs += (i ? "|" : "[") + std::to_string(run.glyphs[i]);
      // An offset is written only when x or y is not zero. Glyph 5 at the start and glyph 7 at 512
      // give "[5|7@512,0]" and a newline.
      if (x || y) seen.glyphs += "@" + std::to_string(x) + "," + std::to_string(y);
    }
    seen.glyphs += "]\n";
    runs.push_back(seen);
  }
  // One device unit is one twip, so positions arrive in the units of the layout.
  DeviceInfo info{.dpiX = kTwipsPerInch, .dpiY = kTwipsPerInch, .size = {20000, 20000}};
  std::vector<Run> runs;
};

}  // namespace

TEST_CASE_FIXTURE(ScriptsPage, "the glyphs of a page and their places are those of hb-shape") {
  auto seen = std::make_shared<ShapedRuns>();
  CDC dc(seen);
  QMDrawContext context(dc);
  context.SetPrinterContext(true);
  // The variable in the loop head keeps the page alive while its sections are walked.
  for (const auto shown = page(1); auto& placed : shown->GetSections())
    for (auto& object : placed->GetObjects()) object->Draw(context, {0, 0, 20000, 20000}, placed->position);

  TestFolder folder;
  std::multiset<std::string> words;
  for (const ShapedRuns::Run& run : seen->runs) {
    CAPTURE(run.text);
    words.insert(run.text);
    writeFile(folder / "font", run.face->file());
    writeFile(folder / "text", run.text);
    // Glyph names are turned off to get numbers, and --ned leaves out clusters and advances, so
    // the offsets carry the whole placement.
    CHECK(run.glyphs == outputOf({"hb-shape", "--no-glyph-names", "--ned", "--text-file=" + folder / "text",
                                  folder / "font"}));
    CHECK_FALSE(run.glyphs.starts_with("[0"));  // the sign for a missing glyph
  }
  // Each of these must be a single run, once per copy. The last is only the e of a Vietnamese word
  // with its two marks, which have to stay in one run with their letter.
  for (const char* whole : {"السلام", "مُحَمَّد", "שקלים", "क्षत्रिय", "ผู้ใหญ่", "e\u0323\u0302"})
    CHECK_MESSAGE(words.count(whole) == 2, whole);
}

TEST_CASE_FIXTURE(ScriptsPage, "pdftotext gives the words of every script back") {
  TestFolder folder;
  const std::string path = folder / "scripts.pdf";
  choosePdf(report.definition(), path);
  PrintExportJob* job = nullptr;
  must(report.document().GetPrintExportJob(job));
  // Has to come before the job prints.
  formatter();  // reads the rows
  REQUIRE(job->PrintOut(Variant(false), {}, {}, {}, {}, IReport::iid) == S_OK);

  std::string text = outputOf({"pdftotext", path, "-"});
  // The program puts embeddings around what runs from the right.
  for (std::string_view steering : {"\u202A", "\u202B", "\u202C"})
    for (size_t at; (at = text.find(steering)) != text.npos;) text.replace(at, steering.size(), " ");
  std::istringstream all(text);
  const std::multiset<std::string> found{std::istream_iterator<std::string>(all), {}};
  CAPTURE(text);
  // The comparison is by bytes, so combining marks must come back in the order they were written.
  for (const auto& words : kScriptLines)
    for (const std::string& word : words) CHECK_MESSAGE(found.count(word) == 2, word);
  CHECK(linesOfPdf(path).size() == 1);
}

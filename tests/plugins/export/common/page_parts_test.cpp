// Pages made by hand, as parts of documents.
#include "platform/draw/bitmap.h"
#include "platform/draw/scripts.h"
#include "plugins/export/common/html/html_pages.h"
#include "plugins/export/common/html/html_text.h"
#include "plugins/export/common/pages/page_job.h"
#include "plugins/export/common/rtf/rtf_pages.h"
#include "plugins/export/common/safe_link.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// One section, with texts in a font whose letters are 120 twips wide.
struct MadePage : PageContent {
  static constexpr int32_t kLetter = 120;

  MadePage() {
    number = 1;
    printable = {9000, 12000};
    width = 9000;
    fonts = {{.face = "Courier New", .size = 200}};
    sections = {{.rect = {0, 0, 9000, 12000}}};
  }
  PageObject& add(const std::string& text, int32_t x, int32_t y, int32_t boxLeft = -1,
                  int32_t boxRight = -1) {
    const int32_t wide = int32_t(text.size()) * kLetter;
    PageObject& object = sections[0].objects.emplace_back();
    object.rect =
        object.textBox = {boxLeft < 0 ? x : boxLeft, y - 200, boxRight < 0 ? x + wide : boxRight, y + 40};
    if (wide) object.lines = {{y, {{.x = x, .width = wide, .text = text}}}};
    return object;
  }
};

// Empty pages of these widths.
template <class Pages>
std::string written(Pages& pages, std::initializer_list<int32_t> widths) {
  std::string text;
  for (const int32_t width : widths) {
    MadePage page;
    page.width = width;
    pages.Write(page, text);
  }
  return text;
}

}  // namespace

TEST_CASE("Texts and links from outside do no harm in HTML") {
  const std::pair<const char*, const char*> texts[] = {
      {"a<b>&\"c\"", "a&lt;b&gt;&amp;&quot;c&quot;"},
      {"Łódź \x01\x0C!", "Łódź !"},
      {"\xEF\xBF\xBE\xC2\x85x", "x"},
  };
  for (auto& [text, html] : texts) CHECK(htmlText(text) == html);

  const std::pair<const char*, const char*> links[] = {
      {"http://a.b/c?d=1&e", "http://a.b/c?d=1&e"},
      {"HTTPS://a", "HTTPS://a"},
      {" mailto:a@b", "mailto:a@b"},
      {"javascript:alert(1)", ""},
      {"file:///etc/passwd", ""},
      {"data:text/html,x", ""},
      {"orders.rpt", ""},
      {"", ""},
      {"httpx://a", ""},
  };
  for (auto& [link, safe] : links) CHECK(safeLink(link) == safe);

  MadePage page;
  page.fonts[0].face = "Bad'</style><script>";
  page.add("<script>", 0, 400).toolTip = "\" onclick=\"x";
  page.add("click", 0, 800).link = "javascript:x";
  page.add("go", 0, 1200).link = "http://a/\"><b>";
  HtmlPages pages;
  std::string html;
  pages.Write(page, html);
  html = pages.GetHead("</title><script>") + html;
  for (const char* harm : {"<script", "javascript", "\" onclick=\"", "\"><b>"})
    CHECK(html.find(harm) == html.npos);
  CHECK(html.find("href=\"http://a/&quot;&gt;&lt;b&gt;\"") != html.npos);
}

TEST_CASE("Whoever shows a page says where clicks lead and where pictures lie") {
  MadePage page;
  page.sections[0].name = "GroupHeader1";
  page.add("A", 0, 400);
  HtmlPages pages(
      {.linkOf = [](const PageSection& section, const PageObject&) { return "?group=" + section.name; },
       .linkTarget = "frame"});
  std::string html;
  pages.Write(page, html);
  CHECK(html.find("href=\"?group=GroupHeader1\" target=\"frame\"") != html.npos);
}

TEST_CASE("HTML cuts the letters that leave a box, as the page does, but for blanks alone it cuts none") {
  const std::pair<const char*, bool> cases[] = {{"fits", false}, {"fits ", false}, {"too long", true}};
  for (const auto& [text, isCut] : cases) {
    MadePage page;
    page.add(text, 0, 400, 0, 4 * MadePage::kLetter);
    std::string html;
    HtmlPages().Write(page, html);
    const std::string_view object = std::string_view(html).substr(0, html.find("<span"));
    CHECK_MESSAGE(object.substr(object.rfind("<div")).starts_with("<div class=\"clip\"") == isCut,
                  std::string(text));
  }
}

TEST_CASE("Rich text writes all but ASCII by number, and nothing from outside as a command") {
  const std::pair<const char*, const char*> cases[] = {
      {"a{b}\\c", "a\\{b\\}\\\\c"}, {"é", "\\u233?"},         {"漢", "\\u28450?"},
      {"😀", "\\u-10179?\\u-8704?"}, {"x\ty\r\n", "x\\tab y"},
  };
  for (auto& [text, rtf] : cases) CHECK(rtfText(text) == rtf);
}

TEST_CASE("Words of a justified line are one text again, and parts of a number too") {
  MadePage page;
  FontTable fonts;
  fonts.TurnTo(page);
  struct Part {
    int32_t x;
    const char* text;
  };
  const struct {
    std::vector<Part> parts;
    std::string runs;
  } cases[] = {
      {{{0, "The"}, {600, "quick"}, {1440, "fox"}}, "The quick fox"},
      {{{0, "The "}, {600, "quick "}, {1440, "fox"}}, "The quick fox"},  // with their blanks
      {{{0, "$"}, {120, "12.50"}}, "$12.50"},
      {{{0, "left"}, {3000, "right"}}, "left|right"},
      {{{0, "two words"}, {1400, "more"}}, "two words|more"},
      {{{0, "ב"}, {240, "21"}, {600, "א"}}, "א 21 ב"},
      {{{0, "ב"}, {240, "abc"}, {720, "א"}}, "ב|abc|א"},
  };
  for (auto& c : cases) {
    PageLine line;
    for (const Part& part : c.parts)
      line.texts.push_back({.x = part.x,
                            .width = int32_t(clusterEnds(part.text).size()) * MadePage::kLetter,
                            .text = part.text,
                            .rightToLeft = directionOf(part.text) == TextDirection::RightToLeft});
    std::string runs;
    for (const TypedRun& run : runsOf(line, fonts)) runs += (runs.empty() ? "" : "|") + run.text;
    CHECK(runs == c.runs);
  }
}

TEST_CASE("HTML has the texts of a line in the order in which they are read") {
  MadePage page;
  page.add("", 0, 400).lines = {{400,
                                 {{.x = 0, .width = 120, .text = "ב", .rightToLeft = true, .place = 7},
                                  {.x = 400, .width = 360, .text = "abc", .place = 3},
                                  {.x = 900, .width = 120, .text = "א", .rightToLeft = true}}}};
  HtmlPages pages;
  std::string html;
  pages.Write(page, html);
  CHECK(html.find("א") < html.find("abc"));
  CHECK(html.find("abc") < html.find("ב"));
  CHECK(html.find("left:0\">ב") != html.npos);
}

TEST_CASE("Rich text has the links of its texts, but none that does harm") {
  const std::pair<const char*, const char*> links[] = {
      {"https://a.b/c?d={é}",
       "{\\field{\\*\\fldinst{HYPERLINK \"https://a.b/c?d=%7B%C3%A9%7D\"}}{\\fldrslt{"},
      {"file:///etc/passwd", ""}};
  for (auto& [link, field] : links) {
    CAPTURE(std::string(link));
    MadePage page;
    page.add("go", 0, 400).link = link;
    std::string rtf;
    RtfPages().Write(page, rtf);
    CHECK((rtf.find("\\field") == rtf.npos) == std::string_view(field).empty());
    CHECK(rtf.find(field) != rtf.npos);
    CHECK(std::ranges::count(rtf, '{') == std::ranges::count(rtf, '}'));
  }
}

TEST_CASE("Rich text that is wider than any paper goes on at another sheet") {
  MadePage page;  // Three of its sheets fit on the widest paper.
  page.width = 45000;
  page.borders = {{.background = rgb(1, 2, 3)}};
  page.boxes = {{{0, 0, 45000, 100}, 0}};
  page.add("begins", 200, 400);
  page.add("ends", 30000, 400);
  RtfPages pages;
  std::string rtf;
  pages.Write(page, rtf);
  CHECK(pages.GetHead("").find("\\paperw27000") != std::string::npos);
  const size_t second = rtf.find("\\sect");
  REQUIRE(second != rtf.npos);
  CHECK(rtf.find("\\sect\\", second + 1) == rtf.npos);
  CHECK(rtf.find("begins}") < second);
  CHECK(rtf.find("begins}", second) == rtf.npos);
  CHECK(rtf.find("ends}") > second);
  CHECK(rtf.find("\\shpleft0\\shptop0\\shpright27000") < second);
  CHECK(rtf.find("\\shpleft0\\shptop0\\shpright18000", second) != rtf.npos);
}

TEST_CASE("In rich text, a box ends with the paper, and what begins beyond that is left out as on paper") {
  MadePage page;
  page.leftMargin = page.rightMargin = 700;
  page.borders = {{.background = rgb(1, 2, 3)}};
  page.boxes = {{{5000, 0, 14000, 100}, 0}, {{9800, 200, 14000, 300}, 0}};
  page.add("begins here", 8500, 400, 8500, 14000);
  page.add("beyond", 9800, 400);
  std::string rtf;
  RtfPages().Write(page, rtf);
  CHECK(rtf.find("\\shpleft5700\\shptop0\\shpright10400\\") != rtf.npos);
  CHECK(rtf.find("\\shptop200\\") == rtf.npos);
  CHECK(rtf.find("begins here}") != rtf.npos);
  CHECK(rtf.find("beyond") == rtf.npos);
}

TEST_CASE("In rich text, a wide page leaves the paper of the others as it is") {
  RtfPages pages;
  std::string rtf = written(pages, {9000, 9000, 18000, 9000});
  CHECK(pages.GetHead("").find("\\paperw9000\\paperh12000") != std::string::npos);
  std::erase(rtf, '\n');
  const std::string sheet = "\\pard\\plain\\sl-20\\slmult0\\fs2\\par";
  CHECK(rtf == sheet + "\\sect" + sheet + "\\sect\\sectd\\pgwsxn18000\\pghsxn12000\\lndscpsxn" + sheet +
                   "\\sect\\sectd\\pgwsxn9000\\pghsxn12000" + sheet);
}

TEST_CASE("In rich text, complex scripts have size and weight, and words from the right their order") {
  MadePage page;
  page.fonts = {{.face = "Arial", .size = 200, .weight = 700}};
  const struct {
    std::vector<PageText> words;
    std::string rtf;
  } cases[] = {
      {{{.text = "ab"}}, "{\\cf1\\f0\\fs20\\b ab}"},
      {{{.text = "ก"}}, "{\\cf1\\rtlch\\fcs1\\af0\\afs20\\ab\\ltrch\\fcs0\\f0\\fs20\\b \\u3585?}"},
      {{{.text = ")", .rightToLeft = true}}, "\\rtlch\\fcs1\\af0\\afs20\\ab \\u8206?\\u8207?)\\u8207?"},
      // The marks keep them apart from other such words beside them.
      {{{.text = "ב", .rightToLeft = true}, {.text = "א", .rightToLeft = true}},
       "{\\cf1\\ltrch\\fcs0\\f0\\fs20\\b\\rtlch\\fcs1\\af0\\afs20\\ab \\u8206?\\u8207?\\u1488?"},
  };
  for (auto c : cases) {
    int32_t x = 0;
    for (PageText& word : c.words) {
      word.x = x;
      word.width = 120;
      x += 180;
    }
    page.add("a", 0, 400).lines[0].texts = c.words;
    std::string rtf;
    RtfPages().Write(page, rtf);
    CHECK(rtf.find(c.rtf) != rtf.npos);
  }
}

TEST_CASE("Spaced letters are one text, and each has its place") {
  MadePage page;  // Each letter stands in the middle of its cell.
  PageLine& line = page.add("", 0, 400, 0, 2000).lines.emplace_back(400);
  std::string rtf, html, expectedRtf, expectedHtml;
  for (int32_t cell = 0; const std::string letter : {"a", "b", " ", "c"}) {
    line.texts.push_back({.x = cell + 90, .width = 210, .text = letter, .cellWidth = 300});
    cell += 300;
    expectedRtf += "{\\cf1\\f0\\fs20 " + std::string(letter == "c" ? "" : "\\expndtw180 ") + letter + '}';
    expectedHtml += "<span class=\"f0\" style=\"width:15pt;text-indent:4.5pt\">" + letter + "</span>";
  }
  RtfPages().Write(page, rtf);
  CHECK(rtf.find(expectedRtf + "\\par") != rtf.npos);
  HtmlPages().Write(page, html);
  CHECK(html.find(";left:0\">" + expectedHtml + "</span>") != html.npos);
}

TEST_CASE("In rich text, a line at the right ends there, whatever blanks follow it") {
  for (const char* text : {"two", "two ", "two  "}) {
    MadePage page;
    page.add(text, 5000, 400, 1000, 5000 + 3 * MadePage::kLetter);
    std::string rtf;
    RtfPages().Write(page, rtf);
    CHECK(rtf.find("\\qr\\ri0\\") != rtf.npos);
    CHECK(rtf.find(" two}") != rtf.npos);
  }
}

TEST_CASE("In rich text, a line has room for wider letters, and stays on the paper") {
  constexpr int32_t kText = 14 * MadePage::kLetter, kSpare = 100 + kText / 3;
  const struct {
    int32_t x, boxLeft, boxRight;
    int32_t left, right;  // of the shape
  } cases[] = {
      {1000, 1000, 1200, 1000, 1000 + kText + kSpare},                   // in a narrow box
      {1000, 1000, 8000, 1000, 8000},                                    // there is room
      {8000 - kText, 7000, 8000, 8000 - kText - kSpare, 8000},           // at the right
      {2000, 1900, 2100 + kText, 2000 - kSpare, 2000 + kText + kSpare},  // in the middle
      {9000 - kText, 9000 - kText, 8900, 9000 - kText, 9000},            // at the edge of the paper
  };
  for (auto& c : cases) {
    CAPTURE(c.x);
    MadePage page;
    page.add("United Kingdom", c.x, 400, c.boxLeft, c.boxRight);
    std::string rtf;
    RtfPages().Write(page, rtf);
    const size_t at = rtf.find("\\shpleft");
    CHECK(std::stoi(rtf.substr(at + 8)) == c.left);
    CHECK(std::stoi(rtf.substr(rtf.find("\\shpright") + 9)) == c.right);
  }
}

TEST_CASE("In rich text, dashes and dots are drawn one by one") {
  const std::pair<int32_t, const char*> cases[] = {
      {3, "{\\sn pVerticies}{\\sv 8;6;(0,0);(270,0);(360,0);(630,0);(720,0);(800,0)}"},
      {4, "{\\sn pVerticies}{\\sv 8;18;(0,0);(45,0);(90,0);(135,0);"},
  };
  for (auto& [style, points] : cases) {
    MadePage page;
    page.borders = {{.top = style}};
    page.lines = {{{1000, 500, 1800, 500}, 0}};
    std::string rtf;
    RtfPages().Write(page, rtf);
    CHECK(rtf.find(points) != rtf.npos);
  }
}

TEST_CASE("A browser prints each page of HTML on paper of its size") {
  HtmlPages pages;
  const std::string html = written(pages, {9000, 18000, 9000, 18000});
  const std::string head = pages.GetHead("");
  CHECK(head.find("@page{size:450pt 600pt;margin:0}\n@page paper1{size:900pt 600pt;margin:0}\n") !=
        head.npos);
  std::vector<std::string> sizes;
  for (size_t at = 0; (at = html.find("width:", at)) != html.npos; ++at)
    sizes.push_back(html.substr(at, html.find('"', at) - at));
  const std::string usual = "width:450pt;height:600pt", wide = "width:900pt;height:600pt;page:paper1";
  CHECK(sizes == std::vector{usual, wide, usual, wide});
}

TEST_CASE("In rich text, texts lie above all backgrounds and pictures") {
  MadePage page;
  page.borders = {{.background = rgb(1, 2, 3)}};
  page.boxes = {{{0, 0, 9000, 900}, 0}};
  page.add("first", 0, 400);
  page.add("second", 0, 800).border = 0;
  std::string rtf;
  RtfPages().Write(page, rtf);
  std::vector<int> heights;
  for (size_t at = 0; (at = rtf.find("\\shpz", at)) != rtf.npos;)
    heights.push_back(std::stoi(rtf.substr(at += 5)));
  REQUIRE(heights.size() == 4);  // a box, a text, a background, a text
  CHECK(heights[0] < heights[2]);
  CHECK(heights[2] < heights[1]);
  CHECK(heights[1] < heights[3]);
}

// LibreOffice hides a text that follows a picture under the background of its section, and one that comes
// before it under the picture, unless that stands in a text box.
TEST_CASE("In rich text, pictures come behind the texts of their page") {
  MadePage page;
  page.pictures = {makeBlock(writeDib(Bitmap(2, 2)))};
  page.add("", 0, 400).picture = 0;
  page.add("title", 0, 400);
  std::string rtf;
  RtfPages pages;
  for (int i = 0; i < 2; ++i) pages.Write(page, rtf);
  const size_t title = rtf.find("title"), picture = rtf.find("pngblip"), next = rtf.find("\\sect");
  CHECK(title < picture);
  CHECK(picture < next);
  CHECK(rtf.find("pngblip", picture + 1) > next);
  CHECK(next != rtf.npos);
  const auto boxOf = [&](size_t shown) {
    return rtf.rfind("{\\shptxt", shown);
  };
  CHECK(boxOf(picture) > title);
  CHECK(boxOf(title) < title);
}

TEST_CASE("Pages are named by the report's title, or by its file") {
  const struct {
    const char *title, *file, *name;
  } cases[] = {{"Sales", "/tmp/a.rpt", "Sales"},
               {"", "/tmp/Sales of May.rpt", "Sales of May"},
               {"", "~untitled.rpt", ""},
               {nullptr, nullptr, ""}};
  for (auto& c : cases) CHECK(titleOf({.fileName = c.file, .title = c.title}) == c.name);
}

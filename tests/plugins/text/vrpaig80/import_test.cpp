#include "plugins/text/vrpaig80/import.h"

#include <arpa/inet.h>
#include <sys/inotify.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>

#include "engine.h"
#include "platform/base/text.h"
#include "platform/system/file.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::textEngine;
using namespace std::string_literals;

namespace {

const CharacterStyle kImported{.face = "Serif", .halfPoints = 20};

// "|" stands between paragraphs.
std::string textOf(const Piece& piece) {
  std::string text;
  for (const Paragraph& paragraph : piece.paragraphs) {
    if (&paragraph != &piece.paragraphs.front()) text += '|';
    for (const Run& run : paragraph.runs) text += run.text;
  }
  return text;
}

// "[b 24 Arial c00000]" before text, with what differs from the text for which the input names nothing.
std::string looksOf(const Piece& piece) {
  std::string shown;
  for (const Paragraph& paragraph : piece.paragraphs)
    for (const Run& run : paragraph.runs) {
      const CharacterStyle& look = run.style->look;
      std::string named;
      if (look.bold) named += "b ";
      if (look.italic) named += "i ";
      if (look.underline) named += "u ";
      if (look.strikeOut) named += "s ";
      if (look.halfPoints != kImported.halfPoints) named += std::to_string(look.halfPoints) + " ";
      if (look.face != kImported.face) named += look.face + " ";
      if (look.textColour != Color{}) {
        char colour[8];
        snprintf(colour, sizeof colour, "%02x%02x%02x ", redOf(look.textColour), greenOf(look.textColour),
                 blueOf(look.textColour));
        named += colour;
      }
      if (!named.empty()) named.pop_back();
      shown += "[" + named + "]" + run.text;
    }
  return shown;
}

// "c 600 0 -300 t900r" and a comma for each paragraph: alignment, indents, and then tabs and spacing, if any.
std::string formatsOf(const Piece& piece) {
  std::string shown;
  for (const Paragraph& paragraph : piece.paragraphs) {
    const ParagraphStyle& format = *paragraph.format;
    if (!shown.empty()) shown += ", ";
    shown += "lcrj"[int(format.justification)];
    for (int32_t indent : {format.leftIndent, format.rightIndent, format.firstLineIndent})
      shown += " " + std::to_string(indent);
    for (const EngineTab& tab : format.tabs)
      shown += " t" + std::to_string(tab.position) + " lcrd"[int(tab.kind)];
    if (format.exactSpacing) shown += " =" + std::to_string(format.exactSpacing);
    if (format.lineSpacing != 0x10000) shown += " x" + std::to_string(format.lineSpacing * 100 / 0x10000);
  }
  return shown;
}

struct ImportCase {
  std::string_view input, expected;
};

// The words of both samples in tests/fuzz, as pandoc reads them.
constexpr std::string_view kSampleWords =
    "Spring offers Dear customers our new prices are valid from Monday the old ones end "
    "Καλημέρα κόσμε ευχαριστούμε πολύ Zażółć gęślą jaźń źdźbło 中文報表 價格表 和 中国客户 "
    "Apples fresh Pears sweet 1 Order 2 Pay 3 Receive Fruits and their prices "
    "Item Price Gruszka 12 Μήλο 7 Best regards";

std::string wordsOf(const Piece& piece) {
  std::string words;
  const std::string text = textOf(piece);
  for (size_t at = 0; at < text.size();) {
    const char32_t c = nextCharacter(text, at);
    const bool isPunctuation = c < '0' || (c > '9' && c < 'A') || c == '|' || (c >= 0x2000 && c < 0x2100);
    if (!isPunctuation)
      appendCharacter(words, c);
    else if (!words.empty() && words.back() != ' ')
      words += ' ';
  }
  return words;
}

std::string repeated(std::string_view text, int times) {
  std::string all;
  while (times-- > 0) all += text;
  return all;
}

}  // namespace

TEST_CASE("RTF gives its text") {
  constexpr ImportCase kCases[] = {
      {R"({\rtf1 One\par Two\par})", "One|Two"},
      {R"({\rtf1 One\par\par})", "One|"},
      {R"({\rtf1 a\line b\tab c\~d \{\\\}})", "a|b\tc\u00A0d {\\}"},
      {"{\\rtf1 one\r\n word\\\nnext}", "one word|next"},
      {"plain text", "plain text"},
      {"", ""},
      // bytes, by the font's code page or the file's
      {R"({\rtf1\ansi\ansicpg1250 \'b9\'9c})", "ąś"},
      {R"({\rtf1{\fonttbl{\f0\fcharset0 A;}{\f1\fcharset238 B;}{\f2\fcharset161 C;}}\f0\'e6{\f1\'e6\f2\'e6}\'e6})",
       "æćζæ"},
      {R"({\rtf1{\fonttbl{\f0\fcharset128 A;}}\f0\'83A\'83\'5c})", "アソ"},
      {"{\\rtf1\\ansicpg1250 za\xBF}", "zaż"},
      {"{\\rtf1\\ansicpg1250 zaż}", "zaż"},
      // UTF-16, and what stands for it in old readers
      {R"({\rtf1 Za\u380\'bf\u243 ?\u322 lx})", "Zażółx"},
      {R"({\rtf1\uc2\u20013\'d6\'d0\u25991??!{\uc0\u-10179\u-8704}})", "中文!😀"},
      {R"({\rtf1\uc0 \u55357\uc1 \u56832\'3fx})", "😀x"},
      {R"({\rtf1\u-10179 ?x})", "\uFFFDx"},
      {R"({\rtf1\uc3\u65 ?} text})", "A"},
      // what is no text
      {R"({\rtf1{\info{\title T}}{\header H}{\*\unknown{x}}{\pict 00ff}a{\v secret\par}\bin3 }}}b})", "ab"},
      {R"({\rtf1{\field{\*\fldinst HYPERLINK "http://x"}{\fldrslt link}}{\upr{?}{\*\ud{\u322 ?}}}})",
       "linkł"},
      {R"({\rtf1 a\'1éb\éc\bin1 éd})", "abcd"},  // Half of a character is none.
      {R"({\rtf1{\shp{\*\shpinst\shpleft0{\sp{\sn a}{\sv 1}}{\shptxt In a box\par}}{\shprslt In a box}}x})",
       "In a box|x"},
      {R"({\rtf1 a{\super\chftn{\*\footnote\chftn  note}}})", "a note"},
      // tables and lists
      {R"({\rtf1\trowd\cellx1\cellx2 a\cell b\cell\row\trowd\cellx1 c\cell\row\pard d})", "a\tb\t|c\t|d"},
      {R"({\rtf1\intbl\itap2 a\nestcell{\*\nesttableprops\trowd\nestrow}{\nonesttables\par}\itap1 b\cell\row})",
       "a\t|b\t"},
      {R"({\rtf1{\fonttbl{\f0 A;}{\f1\fcharset2 Symbol;}}{\pntext\f1\'b7\tab}a\par{\pntext 2.\tab}b})",
       "•\ta|2.\tb"},
  };
  for (const auto& [input, expected] : kCases) {
    CAPTURE(input);
    CHECK(textOf(readRtf(input, kImported)) == expected);
  }
}

TEST_CASE("RTF gives the looks of its text and the formats of its paragraphs") {
  constexpr ImportCase kLooks[] = {
      {R"({\rtf1 a{\b b\i c}\ul d\ulnone\strike e\plain f})", "[]a[b]b[b i]c[u]d[s]e[]f"},
      {R"({\rtf1{\uldashd a}{\ulthdash b}\ulc2 c})", "[u]ab[]c"},
      {R"({\rtf1\deff1{\fonttbl{\f0 Arial;}{\f1 Georgia{\*\falt X};}}a\f0\fs24 b\plain c})",
       "[Georgia]a[24 Arial]b[Georgia]c"},
      {R"({\rtf1{\colortbl;\red192\green0\blue0;}\cf1 a\cf0 b\cf9 c})", "[c00000]a[]bc"},
  };
  for (const auto& [input, expected] : kLooks) CHECK(looksOf(readRtf(input, kImported)) == expected);

  constexpr ImportCase kFormats[] = {
      {R"({\rtf1\qc a\par\pard\li720\ri100\fi-360 b\par\qj c})", "c 0 0 0, l 720 100 -360, j 720 100 -360"},
      {R"({\rtf1\tqr\tx2000\tx900\tqdec\tx3000 a})", "l 0 0 0 t900l t2000r t3000d"},
      {R"({\rtf1\sl360\slmult1 a\par\sl-245\slmult0 b\par\sl240\slmult0 c})",
       "l 0 0 0 x150, l 0 0 0 =245, l 0 0 0"},
      {R"({\rtf1\pard\intbl a\cell\qr b\cell\row})", "l 0 0 0"},
  };
  for (const auto& [input, expected] : kFormats) CHECK(formatsOf(readRtf(input, kImported)) == expected);
}

TEST_CASE("HTML gives its text") {
  constexpr ImportCase kCases[] = {
      {"<p>One</p>\n<p>Two</p>\n", "One|Two"},
      {"One<br>Two<br>", "One|Two"},
      {"<div>a<p> b  \n c <b> d</b> </p></div>e", "a|b c d|e"},
      {"a<p></p><p>&nbsp;</p><br>b", "a|\u00A0||b"},
      {"plain &lt;text&gt; &amp; &Scaron;&#380;&#x1F600;", "plain <text> & Šż😀"},
      {"<pre>a  b\n\tc\n</pre>d", "a  b|\tc|d"},
      {"<b>a</b> b <i>c</i> d<p>e</p><b>f</b>g", "a b c d|e|fg"},
      {"<HTML><Body><b>a</b> b", "a b"},
      {"", ""},
      {{"One\0", 4}, "One"},  // as the clipboard has it
      // what is no text
      {"<html><head><title>T</title><style>p{}</style></head><body>a<script>x()</script><!-- c "
       "--></body></html>",
       "a"},
      {"<![if !supportLists]>1.<![endif]> a<!--[if x]> b<![endif]-->c <![", "1. ac <!["},
      {"a<span style='display: none'>b<p>c</p></span><img src='x.png' alt='y'>d", "ad"},
      // tables and lists
      {"<table><tr><th>a</th><td><p>b</p><p>c</p></td></tr>\n<tr><td></td><td>d</table>e",
       "a\tb|c\t|\td\t|e"},
      {"x<ul><li>a<li><p>b</p></ul><ol start=3><li>c<ul><li>d</li></ul></li><li></li><li>e</li></ol>f",
       "x|•\ta|•\tb|3.\tc|•\td|4.\t|5.\te|f"},
      // bytes of old files
      {"<meta charset='iso-8859-2'><p>za\xBF", "zaż"},
      {"<meta charset='iso-8859-10'><p>\xAA", "Š"},
      {"<meta charset='iso-8859-11'><p>\xA1", "ก"},
      {"<meta charset='tis-620'><p>\xA1", "ก"},
      {"<meta charset='iso-8859-14'><p>\xA1", "Ḃ"},
      {"caf\xE9 \x80", "café €"},
      {"<meta charset=utf-8>a\xC0 ż", "a\uFFFD ż"},
      {{"\xFF\xFE<\0p\0>\0\x7C\x01", 10}, "ż"},
      {"\uFEFF<meta charset='iso-8859-2'>ż", "ż"},
  };
  for (const auto& [input, expected] : kCases) {
    CAPTURE(input);
    CHECK(textOf(readHtml(input, kImported)) == expected);
  }
}

TEST_CASE("HTML gives the looks of its text and the formats of its paragraphs") {
  constexpr ImportCase kLooks[] = {
      {"a<b>b<i>c</i></b><u>d</u><strike>e</strike>", "[]a[b]b[b i]c[u]d[s]e"},
      {"<font face='Arial, Helvetica' size=5 color=#C00000>a</font><font size='+1' color=navy>b</font>",
       "[36 Arial c00000]a[23 000080]b"},
      {"<span style=\"font-family: 'Times'; FONT-SIZE: 14pt; color: rgb(1, 2, 3); font-weight: "
       "700\">a</span>",
       "[b 28 Times 010203]a"},
      {"<b style='font-weight:normal; font-style:italic; text-decoration: underline line-through'>a</b>",
       "[i u s]a"},
      {"<p style=\"font: bold 12pt/1.5 'Times New Roman', serif; color: red !important\">a</p>",
       "[b 24 Times New Roman ff0000]a"},
      {"<h1>a<span style='font-size:50%'>b</span></h1>", "[b 40]a[b]b"},
  };
  for (const auto& [input, expected] : kLooks) CHECK(looksOf(readHtml(input, kImported)) == expected);

  constexpr ImportCase kFormats[] = {
      {"<p align=center>a</p><center>b</center><p style='text-align: justify'>c</p>d",
       "c 0 0 0, c 0 0 0, j 0 0 0, l 0 0 0"},
      {"<p style='margin-left: 36pt; margin-right: 0.5in; text-indent: -10px'>a</p>", "l 720 720 -150"},
      {"<p style='line-height: 150%'>a</p><p style='line-height: 2'>b</p><p style='line-height: 14pt'>c</p>",
       "l 0 0 0 x150, l 0 0 0 x200, l 0 0 0 =280"},
      {"<p style='margin: 0 10pt 0 36pt; font: 9pt/150% Arial'>a</p>", "l 720 200 0 x150"},
      {"<ul><li><p>a</p><p>b</p></li></ul>", "l 600 0 -300 t600l, l 600 0 0"},
      {"<table><tr><td align=right>a</td></tr></table>", "l 0 0 0"},
  };
  for (const auto& [input, expected] : kFormats) CHECK(formatsOf(readHtml(input, kImported)) == expected);
}

TEST_CASE("What a word processor wrote gives its words in order") {
  const std::string seeds = sourceFolder() + "/tests/fuzz/";
  const Piece rtf = readRtf(readFile(seeds + "rtf.seeds/offers.rtf"), kImported);
  const Piece html = readHtml(readFile(seeds + "html.seeds/offers.html"), kImported);
  CHECK(wordsOf(rtf) == kSampleWords);
  CHECK(wordsOf(html) == kSampleWords);
  for (const Piece* piece : {&rtf, &html}) {
    const std::string looks = looksOf(*piece);
    CHECK(looks.find("c00000]Monday") != looks.npos);
    CHECK(looks.find("[b 28 Liberation Serif]Dear customers") != looks.npos);
  }
}

TEST_CASE("Damaged input gives the text so far, quickly") {
  const auto start = std::chrono::steady_clock::now();
  constexpr int kMany = 100'000;
  CHECK(textOf(readRtf(R"({\rtf1 One\par Tw)", kImported)) == "One|Tw");
  CHECK(textOf(readRtf(R"({\rtf1 One\par Two\)", kImported)) == "One|Two");
  CHECK(textOf(readRtf(R"({\rtf1 One\'4)", kImported)) == "One");
  CHECK(textOf(readRtf(R"({\rtf1 One\bin2000000000 Two)", kImported)) == "One");
  CHECK(textOf(readRtf("{\\rtf1 One" + repeated("{", kMany), kImported)) == "One");
  CHECK(textOf(readRtf("{\\rtf1 One" + repeated("{\\b x", kMany), kImported)).starts_with("Onexxx"));
  CHECK(textOf(readRtf("{\\rtf1 One" + repeated("}", kMany), kImported)) == "One");
  CHECK(textOf(readHtml("<p>One<b>Two<table><tr><td>Three<a href='x", kImported)) == "OneTwo|Three\t");
  CHECK(textOf(readHtml("One" + repeated("<b>", kMany) + repeated("</i>", kMany), kImported)) == "One");
  CHECK(textOf(readHtml("One" + repeated("<", kMany), kImported)).starts_with("One"));
  CHECK(textOf(readHtml("One" + repeated("<ul><li>", kMany), kImported)).starts_with("One|"));
  CHECK(std::chrono::steady_clock::now() - start < std::chrono::seconds(10));
}

TEST_CASE("Import opens no file and no connection") {
  TestFolder folder;
  writeFile(folder / "x", "<!ENTITY e 'text'>");
  const int watch = inotify_init1(IN_NONBLOCK);
  REQUIRE(inotify_add_watch(watch, folder.path.c_str(), IN_OPEN) >= 0);
  const int server = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
  sockaddr_in address{
      .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  socklen_t size = sizeof address;
  REQUIRE(bind(server, reinterpret_cast<sockaddr*>(&address), size) == 0);
  REQUIRE(listen(server, 1) == 0);
  REQUIRE(getsockname(server, reinterpret_cast<sockaddr*>(&address), &size) == 0);

  for (const std::string& place : {folder / "x", "file://" + folder.path + "/x",
                                   "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/x"}) {
    const std::string quoted = "\"" + place + "\"";
    CHECK(textOf(readHtml("<!DOCTYPE html SYSTEM " + quoted + "><link rel=stylesheet href=" + quoted +
                              "><a href=" + quoted + ">One</a><img src=" + quoted + "><iframe src=" + quoted +
                              "></iframe><div style='background: url(" + place + ")'>Two</div>",
                          kImported)) == "One|Two");
    CHECK(textOf(readRtf("{\\rtf1{\\*\\template " + place + "}One{\\field{\\*\\fldinst INCLUDEPICTURE " +
                             quoted + "}{\\fldrslt Two}}}",
                         kImported)) == "OneTwo");
  }
  char event[4096];
  CHECK(read(watch, event, sizeof event) == -1);
  CHECK(accept(server, nullptr, nullptr) == -1);
  close(watch);
  close(server);
}

TEST_CASE("A text file gives its characters, whichever encoding it has") {
  const std::string cases[] = {
      "Grüße\r\nan alle",
      "\xEF\xBB\xBFGrüße\r\nan alle",
      "Gr\xFC\xDF"
      "e\r\nan alle",
      "\xFF\xFEG\0r\0\xFC\0\xDF\0e\0\r\0\n\0a\0n\0 \0a\0l\0l\0e\0"s,
      "\xFE\xFF\0G\0r\0\xFC\0\xDF\0e\0\r\0\n\0a\0n\0 \0a\0l\0l\0e"s,
  };
  const TestFolder folder;
  for (const std::string& bytes : cases) {
    writeFile(folder / "text.txt", bytes);
    const TestDocument document;
    CFile file(folder / "text.txt", CFile::modeRead);
    CHECK(pgXimportFile(document, 0, &file) == 0);
    CHECK(document.text() == "Grüße\ran alle");
  }
}

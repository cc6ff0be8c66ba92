// Random reports, whose outputs must agree. VR_SEEDS=FIRST-LAST runs some of them again, or many more; then
// each number is shown before its report.
#include <filesystem>
#include <iterator>
#include <thread>

#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/ExportOptions.h"
#include "client/FieldMappingData.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ReportObjects.h"
#include "client/SQLExpressionFieldDefinition.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "client/Sections.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "client/viewer/page_source.h"
#include "grouped_report.h"
#include "orders/report_parts.h"
#include "output/content/view_names_api.h"
#include "output/print/pdf_pages.h"
#include "output/print/viewed.h"
#include "pasted_objects.h"
#include "platform/base/text.h"
#include "platform/com/safe_array.h"
#include "platform/draw/emf_records.h"
#include "platform/window/script.h"
#include "platform/window/window.h"
#include "random_changes.h"
#include "random_designs.h"
#include "random_formula.h"
#include "random_names.h"
#include "random_parts.h"
#include "random_report.h"
#include "random_selection.h"
#include "random_tables.h"
#include "report/definition/report_definition.h"
#include "report/document/report_tree.h"
#include "support/dictionary_maker.h"
#include "support/exported_file.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/orders_database.h"
#include "support/region.h"
#include "support/seeds.h"
#include "support/slow_clock.h"

using namespace vr;
using client::Application;
using client::Report;

namespace {

using Words = std::vector<std::string>;

// Splits at any white space, so runs of blanks and line ends leave no empty words.
Words wordsIn(const std::string& text) {
  std::istringstream in(text);
  return Words(std::istream_iterator<std::string>(in), {});
}

// Asks for one page after the other, from number 1, until one says that it is the last. There is
// at least one page in the result, on which callers rely when they draw a page by chance. An empty
// view means the report itself, another one what a drill-down has opened.
std::vector<PageContent> contentsOf(client::PageSource& source, const client::ReportViewName& view = {}) {
  std::vector<PageContent> pages;
  do pages.push_back(source.GetPage(view, int32_t(pages.size()) + 1));
  while (!pages.back().isLast);
  return pages;
}
std::vector<PageContent> contentsOf(const Report& report) {
  // The dialog would otherwise come up during the run. The setting stays with the report after
  // this call.
  report.setDisplayProgressDialog(false);
  client::PageSource source(report.get());
  return contentsOf(source);
}

// For comparisons in which a group may take its name from any of its records, so that "Peru" and
// "peru" are equally right. Both sides have to pass through it.
std::vector<std::string> lowerCase(std::vector<std::string> pages) {
  for (std::string& page : pages) page = withoutCase(std::move(page));
  return pages;
}

// The texts of a metafile, in the order in which it draws them.
std::string textsOf(std::string_view metafile) {
  // Offsets within a record that draws text: its size, the number of its characters, and where
  // they begin, counted from the record's own start.
  constexpr size_t kSize = 4, kLength = 44, kPlace = 48;
  const Bytes bytes(metafile);
  std::u16string texts;
  // A record has at least its type and its size, 8 bytes. The minimum keeps the loop moving if a
  // size of 0 is read.
  for (size_t at = 0; at < bytes.size(); at += std::max(bytes.u32(at + kSize), 8u))
    if (bytes.u32(at) == emf::ExtTextOutW)
      for (uint32_t i = 0; i < bytes.u32(at + kLength); ++i)
        texts += char16_t(bytes.u16(at + bytes.u32(at + kPlace) + 2 * i));
  return fromUtf16(texts);
}

// Frames, and what is coloured. A picture is a word too, and so is each drawing of a chart or a map. "Peru"
// takes another width than "peru", and so the drawing of a group that may have either name is as good as its
// texts.
void appendLooks(const PageContent& page, const PageSheet& sheet, std::string& words) {
  // Makes one word without blanks of each look, so that words can be compared, shown and left out
  // by their beginning. A box from 10, 20 to 110, 40 that is open only at its top gives
  // "frame-10-20-110-40-1-0".
  const auto append = [&](const char* what, std::initializer_list<int32_t> numbers) {
    words += std::string(" ") + what;
    for (const int32_t number : numbers) words += "-" + std::to_string(number);
  };
  for (const std::vector<DrawnShape>* shapes : {&sheet.boxes, &sheet.lines})
    for (const DrawnShape& shape : *shapes)
      append("frame", {shape.rect.left, shape.rect.top, shape.rect.right, shape.rect.bottom, shape.openTop,
                       shape.openBottom});
  for (const PageSection& section : sheet.sections)
    for (const PageObject& object : section.objects) {
      // A negative index means that the object has no border entry, and the index must not be used
      // then. A transparent background leaves no word.
      if (object.border >= 0 && page.borders[size_t(object.border)].background != kTransparent)
        append("back", {int32_t(uint32_t(page.borders[size_t(object.border)].background))});
      // Only what differs from the default colour is told, once for each text.
      for (const PageLine& line : object.lines)
        for (const PageText& text : line.texts)
          if (page.fonts[text.font].colour != Color{})
            append("colour", {int32_t(uint32_t(page.fonts[text.font].colour))});
      if (object.kind == PageObject::Kind::Picture) {
        // Of a picture only the width is compared, not its bytes.
        append("picture", {object.rect.right - object.rect.left});
      } else if (object.picture >= 0) {
        // Charts, maps and other drawn objects refer to a metafile among the page's pictures.
        const std::vector<uint8_t>& bytes = *page.pictures[size_t(object.picture)];
        const std::string_view drawing(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        const std::string texts = withoutCase(textsOf(drawing));
        const bool hasEitherName = texts.find("peru") != texts.npos;
        // The hash stands for the whole drawing, or for its texts without case where the name
        // occurs. Such values hold within one run of the program, so they may be compared here but
        // not kept.
        words += " drawing-" + std::to_string(std::hash<std::string_view>()(hasEitherName ? texts : drawing));
      }
      // The sheets of a subreport use the fonts, borders and pictures of the page that holds them,
      // so the same page is passed down.
      for (const PageSheet& subreport : object.subreport) appendLooks(page, subreport, words);
    }
}

// One string for a page: first its texts, then its looks. Most checks compare pages in this form,
// so a moved frame or another colour counts as a difference as well as another word does.
std::string shownOn(const PageContent& page) {
  std::string words = vr::wordsOn(page.sections);
  appendLooks(page, page, words);
  return words;
}
std::vector<std::string> shownOn(const std::vector<PageContent>& pages) {
  std::vector<std::string> words;
  for (const PageContent& page : pages) words.push_back(shownOn(page));
  return words;
}
std::vector<std::string> pagesOf(const Report& report) {
  return shownOn(contentsOf(report));
}

// In a chart or a map it is any place, perhaps on a bar.
std::optional<Point> anyObjectOn(const PageContent& page, Chance& chance) {
  // An empty page or section gives no place. How many numbers are drawn depends on the page, so
  // equal places need equal pages as well as equal seeds.
  if (page.sections.empty()) return {};
  const PageSection& section = page.sections[chance.below(page.sections.size())];
  if (section.objects.empty()) return {};
  const PageObject& object = section.objects[chance.below(section.objects.size())];
  // Other objects are hit a little inside their corner, which avoids the edge shared with a
  // neighbour.
  if (object.kind != PageObject::Kind::Chart && object.kind != PageObject::Kind::Map)
    return object.rect.topLeft() + Point{10, 10};
  return object.rect.topLeft() + Point{int32_t(chance.below(size_t(object.rect.width()))),
                                       int32_t(chance.below(size_t(object.rect.height())))};
}

// What opens where somebody clicks, a group or a subreport, and what opens from within that.
std::vector<std::string> openedFrom(const Report& report, const std::vector<PageContent>& pages,
                                    uint32_t seed) {
  // The clicks depend on the seed and on the pages that the caller passes. To compare two reports,
  // callers pass the pages of one of them for both; then both are clicked at the same places.
  client::PageSource source(report.get());
  Chance chance(seed);
  std::vector<std::string> shown;
  // Each attempt starts at the report itself and goes up to four clicks deep, each one into what
  // the click before has opened.
  for (int attempt = 0; attempt < 4; ++attempt) {
    client::ReportViewName view;
    std::vector<PageContent> opened;
    // A failure becomes a part of the result. Two reports that fail alike at the same click are
    // therefore equal.
    const std::string failure = failureOf([&] {
      for (int depth = 0; depth < 4; ++depth) {
        // The first click goes to the caller's pages, later ones to those of the view opened last.
        const std::vector<PageContent>& all = depth ? opened : pages;
        const PageContent& page = all[chance.below(all.size())];
        const auto place = anyObjectOn(page, chance);
        const auto next = place ? source.GetViewAt(view, page, *place) : std::nullopt;
        // Leaves only the lambda: where nothing opens, this attempt ends and the next one begins.
        if (!next) return;
        shown.push_back(next->title);
        view = next->name;
        opened = contentsOf(source, view);
        for (const PageContent& inner : opened) shown.push_back(shownOn(inner));
      }
    });
    if (!failure.empty()) shown.push_back(failure);
  }
  return shown;
}

// A wide page goes over several sheets of paper.
size_t sheetsOf(const PageContent& page) {
  // Rounds up: a page 2500 wide on a printable width of 1000 takes (2500 + 999) / 1000 = 3 sheets.
  // An empty page still takes one.
  return size_t(std::max(1, (page.width + page.printable.cx - 1) / page.printable.cx));
}
// Their words stand in pictures.
bool hasChart(const std::vector<PageSection>& sections) {
  // Looks into subreports too, at any depth.
  return std::ranges::any_of(sections, [](const PageSection& section) {
    return std::ranges::any_of(section.objects, [](const PageObject& object) {
      return object.kind == PageObject::Kind::Chart || object.kind == PageObject::Kind::Map ||
             std::ranges::any_of(object.subreport,
                                 [](const PageSheet& sheet) { return hasChart(sheet.sections); });
    });
  });
}

// The records and the formulas that a client reads without pages.
std::string rowsOf(const Report& report) {
  // Asks for up to a hundred records from the first one on. The same variable bounds the loop
  // below.
  int32_t count = 100;
  const client::Value rows = report.GetNextRows(1, count);
  int32_t lastColumn = 0;
  // The second dimension holds the columns and the first one the records, and the indexes below
  // follow that order. Without an array there is no bound, and the result says so instead of
  // failing.
  if (SafeArrayGetUBound(rows.parray, 2, &lastColumn) != S_OK) return "no rows";
  std::string words;
  for (int32_t row = 0; row < count; ++row)
    for (int32_t column = 0; column <= lastColumn; ++column) {
      const int32_t place[] = {row, column};
      client::Value item;
      // A place outside the array gives no element and is left out, so fewer records than asked
      // for do no harm.
      if (SafeArrayGetElement(rows.parray, place, &item) == S_OK) words += item.text() + " ";
    }
  return words;
}

// The words that begin with one of these letters, in their order. A number without room is "####".
std::string marked(const std::vector<std::string>& pages, std::string_view first,
                   std::string_view second = {}) {
  // Keeps the order of the pages, so a comparison also finds records in the wrong order. From "#3
  // Lima N1=2 ####" the beginning "#" takes "#3 " alone. Each word is followed by a blank, as in
  // the result of joined.
  std::string found;
  for (const std::string& page : pages)
    for (const std::string& word : wordsIn(page))
      if (word.find_first_not_of('#') != word.npos &&
          (word.starts_with(first) || (!second.empty() && word.starts_with(second))))
        found += word + " ";
  return found;
}

// The first column of each row, with a blank after each, which is the form that marked gives. So
// the answer of a query can be compared with the words on pages directly.
std::string joined(const std::vector<std::vector<std::string>>& rows) {
  std::string all;
  for (const auto& row : rows) all += row.at(0) + " ";
  return all;
}

// "" or the first place in which pages differ, with some words around it.
template <class Pages>
std::string difference(const Pages& pages, const Pages& expected) {
  // Takes pages that are strings, or lists of words. Where their numbers differ, only that is
  // told.
  if (pages.size() != expected.size())
    return std::to_string(pages.size()) + " pages, not " + std::to_string(expected.size());
  for (size_t page = 0; page < pages.size(); ++page) {
    // Stops at the end of the shorter one too. A page that merely has more at its end is thus a
    // difference, and both places must be the end for equality.
    const auto [one, other] = std::ranges::mismatch(pages[page], expected[page]);
    if (one == pages[page].end() && other == expected[page].end()) continue;
    const auto around = [](const auto& all, auto place) {
      std::string text;
      // For a string the unit is a character, for a list it is a word, so 60 characters or 5 words
      // are shown on either side.
      constexpr ptrdiff_t kAround = std::is_same_v<decltype(all), const std::string&> ? 60 : 5;
      // Begins no earlier than the page does, and stops at its end.
      for (auto i = place - std::min(kAround, place - all.begin()); i != all.end() && i - place < kAround;
           ++i) {
        text += *i;
        if constexpr (!std::is_same_v<decltype(all), const std::string&>) text += ' ';
      }
      return text;
    };
    return "page " + std::to_string(page + 1) + ": " + around(pages[page], one) + "\n instead of " +
           around(expected[page], other);
  }
  return "";
}

// A selection by a group that was removed, for instance, is refused.
std::vector<std::string> pagesOrFailure(const Report& report) {
  // Gives the pages without case, or the message of a failure as the only page. Reports that
  // refuse with the same message are therefore equal, and a refusal on one side alone shows up as
  // a difference.
  std::vector<std::string> pages;
  const std::string failure = failureOf([&] { pages = lowerCase(pagesOf(report)); });
  return failure.empty() ? pages : std::vector{failure};
}

// One string for each sheet, with its lines in the order of the PDF's reader and a blank after
// each.
std::vector<std::string> sheetsOfPdf(const std::string& path) {
  std::vector<std::string> sheets;
  for (const auto& lines : linesOfPdf(path)) {
    sheets.emplace_back();
    for (const std::string& line : lines) sheets.back() += line + " ";
  }
  return sheets;
}

struct PlacedWord {
  std::string text;
  double x, y;  // points; the pages stand below each other
};
std::vector<PlacedWord> placesInPdf(const std::string& path) {
  std::vector<PlacedWord> words;
  // With this option the tool writes a line for each page and one for each word with its corners.
  std::string output = outputOf({"pdftotext", "-bbox", path, "-"});
  constexpr std::string_view kOfEmptyPages = "no word list\n";  // told anywhere, even within a line
  for (size_t at; (at = output.find(kOfEmptyPages)) != output.npos;) output.erase(at, kOfEmptyPages.size());
  std::istringstream all(output);
  double x, y, page = 0;
  for (std::string line; std::getline(all, line);) {
    // Puts the pages below each other, so that one number tells both page and height: a word at 50
    // on the second page gets 20,050.
    if (line.find("<page ") != line.npos) page += 10'000;
    // Only the line of a word fills both numbers. Its text keeps the closing tag, which is
    // harmless as both files have it.
    if (sscanf(line.c_str(), " <word xMin=\"%lf\" yMin=\"%lf\"", &x, &y) == 2)
      words.push_back({line.substr(line.find('>') + 1), x, page + y});
  }
  return words;
}

// "" or a word that stands elsewhere in the second file. Its lines may begin in another order: a hair decides
// which of two words in different fonts is the higher one.
std::string movedWord(const std::string& pdf, const std::string& expected) {
  // Each match is taken out, so a word that stands twice in one file needs two partners in the
  // other.
  std::vector<PlacedWord> left = placesInPdf(expected);
  for (const PlacedWord& word : placesInPdf(pdf)) {
    const auto same = std::ranges::find_if(left, [&](const PlacedWord& other) {
      // Half a point of tolerance in either direction, for rounding.
      return other.text == word.text && std::abs(other.x - word.x) < 0.5 && std::abs(other.y - word.y) < 0.5;
    });
    if (same == left.end()) return word.text;
    left.erase(same);
  }
  // What is left stands only in the expected file.
  return left.empty() ? "" : left[0].text;
}

// Nothing that begins at its section's edge, such as that of a column or of a subreport, or beyond it appears
// on paper. The stream keeps it. `beyond` keeps what begins so little behind the edge.
void dropWhatIsCut(std::vector<PageSection>& sections, int32_t beyond, int32_t edge = INT32_MAX) {
  constexpr int32_t kSliver = 2;  // all that is left of a field that was put beyond a column
  for (PageSection& section : sections) {
    // With an edge at 5000 things must begin before 4998, or before 5098 if `beyond` is 100. A
    // subreport passes the edge that surrounds it, and the nearer of both counts.
    const int32_t right = std::min(section.rect.right, edge), end = right - kSliver + beyond;
    // Whatever begins too far right goes as a whole. The steps below then look at the lines and
    // texts of objects that begin earlier.
    std::erase_if(section.objects, [&](const PageObject& object) { return object.rect.left >= end; });
    for (PageObject& object : section.objects) {
      // A number stands at the right of a cell that begins before the edge, and so may a turned line.
      if (!object.rotation)
        for (PageLine& line : object.lines)
          std::erase_if(line.texts, [&](const PageText& text) { return text.x >= end; });
      else
        std::erase_if(object.lines, [&](const PageLine& line) {
          // The lines of turned text follow each other across the page, so their place comes from
          // the baseline's distance to the top of the box before turning. At 90 degrees it counts
          // from the left: 100 and a distance of 30 give 130. Otherwise it counts from the right:
          // 400 gives 370.
          QMRotation rotation;
          rotation.Set(object.textBox, object.rotation);
          const int32_t across = line.baseline - rotation.UnrotateRect(object.textBox).top;
          const int32_t x = object.rotation == 90 ? object.rect.left + across : object.rect.right - across;
          return x >= end;
        });
      for (PageSheet& subreport : object.subreport)
        dropWhatIsCut(subreport.sections, beyond, std::min(object.rect.right, right));
    }
  }
}
// Works on a copy, since the sections lose what is cut, and callers need the page again.
std::string wordsOnPaper(std::vector<PageSection> sections, int32_t beyond = 0) {
  dropWhatIsCut(sections, beyond);
  return vr::wordsOn(sections);
}

// A symbol or a sign may stand close to its number.
Words sortedWords(std::string text) {
  for (const char symbol : {'$', '%', '-', '(', ')'})
    for (size_t at = text.find(symbol); at != text.npos; at = text.find(symbol, at + 3))
      text.replace(at, 1, {' ', symbol, ' '});
  Words words = wordsIn(text);
  // The order in which a PDF's reader finds words differs from that of the page. The function that
  // compares two lists needs both of them sorted.
  std::ranges::sort(words);
  return words;
}

// The numbers after "#", sorted. Colours are longer, and entities follow an "&".
std::vector<int> idsIn(const std::string& text) {
  std::vector<int> ids;
  for (size_t at = text.find('#'); at != text.npos; at = text.find('#', at + 1)) {
    // The end of the digits, or of the text if they reach it.
    const size_t end = std::min(text.find_first_not_of("0123456789", at + 1), text.size());
    // Takes numbers of one or two digits. "#7, #12" gives 7 and 12, while "#808080", "#1a" and the
    // entity "&#39;" give nothing.
    const bool isId = end > at + 1 && end < at + 4 && (!at || text[at - 1] != '&') &&
                      (end == text.size() || !isalnum(uint8_t(text[end])));
    if (isId) ids.push_back(std::stoi(text.substr(at + 1, end - at - 1)));
  }
  // Formats may put records in other places, so only which numbers there are, and how often, is
  // compared.
  std::ranges::sort(ids);
  return ids;
}

// The sorted words that others lack.
std::string without(const Words& words, const Words& others) {
  Words left;
  // Counts repetitions: a word that stands twice in the first list and once in the second is left
  // once. Both lists must be sorted.
  std::ranges::set_difference(words, others, std::back_inserter(left));
  std::string text;
  for (const std::string& word : left) text += word + " ";
  return text;
}

// Words of two columns may touch, and are one word of a PDF then.
std::string lettersOf(std::string words) {
  // "Peru 12" and "Peru12" have the same letters. The order is given up as well, because the words
  // come in sorted order and not in that of the line.
  std::erase(words, ' ');
  std::ranges::sort(words);
  return words;
}

// Each is part of a word like "BoO'Hara". On a page with a chart, whose words only the PDF has, letters tell
// nothing.
bool areJoined(const std::string& missing, const std::string& added, const Words& shown) {
  // Each missing word has to stand directly before or after another shown word somewhere in what
  // was added. If nothing is missing, the answer is yes.
  return std::ranges::all_of(wordsIn(missing), [&](const std::string& word) {
    return std::ranges::any_of(shown, [&](const std::string& other) {
      return added.find(word + other) != added.npos || added.find(other + word) != added.npos;
    });
  });
}

// Only on such a page can letters lie beyond the paper, so only there may the ends of words be
// missing.
bool reachesOver(const std::vector<PageSection>& sections) {
  return std::ranges::any_of(sections, [](const PageSection& section) {
    return std::ranges::any_of(
        section.objects, [&](const PageObject& object) { return object.rect.right > section.rect.right; });
  });
}

// A PDF's reader leaves out the letters that lie beyond the paper: "12:15P" of a time in the last column.
// Words that touch are one for it: "#2212:15P".
bool lackEnds(const std::string& printed, const std::string& shown) {
  // Takes the printed words apart. With "#22 12:15PM" shown, "#2212:15P" begins with "#22", which
  // is cut off; "12:15P" is then the beginning of "12:15PM". Both shown words are used up, and the
  // answer is yes.
  Words left = wordsIn(shown);
  for (std::string word : wordsIn(printed))
    while (!word.empty()) {
      // A shown word that continues the printed one ends the loop for it; otherwise a shown word
      // that the printed one begins with is cut off, and the rest is looked at again.
      auto part = std::ranges::find_if(left, [&](const auto& whole) { return whole.starts_with(word); });
      if (part == left.end())
        part = std::ranges::find_if(left, [&](const auto& whole) { return word.starts_with(whole); });
      if (part == left.end()) return false;
      // The shown word may be longer than what is left of the printed one. Then the whole rest is
      // erased.
      word.erase(0, part->size());
      left.erase(part);
    }
  // A shown word that has no printed counterpart at all is not excused by a cut end.
  return left.empty();
}

// For the report and its subreports.
void letServerHelp(const Report& report, bool byIndex, bool byGroups) {
  // Sets both options in the definitions of the document and its subreports. The checks call it
  // after the design and before the pages are asked for, so that the run goes by them.
  forEachReport(documentOf(report.get()), [&](RDReportDocument& document) {
    RDReportDefinition& each = *document.GetReportDefinition();
    each.GetDatabaseDefinition().options().useIndexForSpeed = byIndex;
    // Grouping on the server would end the conversion of nulls.
    if (!each.GetDatabaseOptions().convertNullFieldToDefault) each.SetPerformGroupingOnServer(byGroups);
  });
}

// For the thread that makes it. Without one, each table would log on anew, which takes longer than the
// report.
class PostgresLogOn {
 public:
  explicit PostgresLogOn(const SampleDatabase& shop) : shop_(shop) {
    for (const char* driver : kDrivers)
      application_.LogOnServer(driver, shop_.server(), {}, kPostgresUser, kPostgresPassword);
  }
  // Logs off from the same drivers. A failure is recorded by the check and does not leave the
  // destructor, which could end the program.
  ~PostgresLogOn() {
    for (const char* driver : kDrivers)
      CHECK(failureOf([&] { application_.LogOffServer(driver, shop_.server(), {}, kPostgresUser); }) == "");
  }
  PostgresLogOn(const PostgresLogOn&) = delete;

 private:
  static constexpr const char* kDrivers[] = {"XQSODBC.DLL", "XQSADO.DLL"};  // of tables and of commands
  // Only a reference: the database must outlive this object, since the destructor asks it for its
  // server again.
  const SampleDatabase& shop_;
  // Made by the thread that makes the object, and ready before the constructor's body logs on
  // through it.
  const Application application_ = Application::create();
};

// Puts each page together again with one blank after each word. The result differs from the
// original even if nothing was left out, so both sides of a comparison must pass through it.
std::vector<std::string> withoutWords(std::vector<std::string> pages, std::string_view beginning) {
  for (std::string& page : pages) {
    std::string left;
    for (const std::string& word : wordsIn(page))
      if (!word.starts_with(beginning)) left += word + " ";
    page = left;
  }
  return pages;
}
// Their titles name fields.
std::vector<std::string> withoutCharts(const std::vector<std::string>& pages) {
  return withoutWords(pages, "drawing-");
}
// A cross-tab keeps the widths of its cells when its columns get other types.
std::vector<std::string> withoutFrames(const std::vector<std::string>& pages) {
  return withoutWords(pages, "frame-");
}

// Cancels the report's run while it serves messages for the n-th time.
class LaterCancel : CWnd {
 public:
  // A timer of no length sends its message whenever the queue is otherwise served, and so counts
  // how often the running report serves messages. The object must live as long as the step that it
  // is to cancel.
  LaterCancel(const Report& report, uint32_t wait) : report_(report), left_(wait) {
    Create(nullptr, {}, 0);
    SetTimer(1, 0);
  }
  ~LaterCancel() { DestroyWindow(); }
  // Tells whether the cancel came before the step was over. Where it has not, the step must have
  // succeeded in full.
  bool hasCome = false;

 private:
  intptr_t OnMessage(const Msg& m) override {
    if (m.id != WM_TIMER) return CWnd::OnMessage(m);
    // With a wait of 2 two messages are passed over and the third one cancels. Afterwards the flag
    // comes first and the counter is not looked at any more.
    if (hasCome || left_--) return 0;
    // Set before the cancel, so that a message served within that call does not cancel again.
    hasCome = true;
    report_.CancelPrinting();
    return 0;
  }
  const Report& report_;
  uint32_t left_;
};

// Holds what the checks share: a folder, the two databases, a witness that queries one of them
// directly, and the application. A check designs its report from a seed and compares it with a
// second one from the same seed, or with SQL. A check that changes columns makes a database of its
// own; one that hides the sales gives them back before it ends.
class Together {
 public:
  void check(uint32_t seed) {
    const RandomReport made = RandomReport::design(application_, sqlite_, seed);
    CAPTURE(made.recordsInSql());
    // The first run of the report. The checks below compare with its pages, so those that leave
    // the design as it is come first.
    const std::vector<PageContent> contents = contentsOf(made.report);
    const std::vector<std::string> pages = shownOn(contents);
    if (!made.choosesGroups) checkRecords(made, pages);
    if (!made.choosesGroups) checkGroup(made, seed);
    checkSearches(made.report, pages);
    checkPaper(made, contents);
    checkValues(made.report, pages);
    checkFormat(made, pages, seed);
    checkCopies(made.report, pages, seed);
    // Leaves "saved.rpt" with its data in the folder, where the next check opens it. The order of
    // these two matters.
    checkFiles(sqlite_, made.report, contents, seed);
    // Changes the report for good, so nothing after it may compare with the pages above.
    checkChanges(made.report, seed);
    checkSelections(seed);
    checkNames(seed);
  }

  // Whoever works beside other threads sees what one sees alone.
  void checkThreads(uint32_t seed) {
    constexpr uint32_t kThreads = 4;
    // Filled by this thread alone before the others start; they only read it.
    std::vector<std::vector<std::string>> expected;
    // Each thread writes to the element with its own number, so no lock is needed.
    std::array<std::string, kThreads> differences;
    // Each call makes an application of its own, in the thread that calls. Odd numbers take
    // SQLite, even ones PostgreSQL.
    const auto show = [&](uint32_t number) {
      const Application application = Application::create();
      const SampleDatabase& shop = number % 2 ? sqlite_ : postgres_;
      return pagesOrFailure(RandomReport::design(application, shop, seed + number).report);
    };
    for (uint32_t number = 0; number < kThreads; ++number) expected.push_back(show(number));
    std::vector<std::jthread> threads;
    for (uint32_t thread = 0; thread < kThreads; ++thread)
      threads.emplace_back([&, thread] {
        const PostgresLogOn logOn(postgres_);
        for (uint32_t i = 0; i < kThreads; ++i) {
          // The threads begin with different reports: thread 1 shows 1, 2, 3 and 0. In the end
          // each thread has shown all four.
          const uint32_t number = (thread + i) % kThreads;
          // An exception that left a thread would end the program, so it is turned into a text for
          // the check below.
          const std::string failure =
              failureOf([&] { differences[thread] += difference(show(number), expected[number]); });
          differences[thread] += failure;
        }
      });
    // Destroying the threads waits for their ends. Only then may the differences be read.
    threads.clear();
    for (const std::string& other : differences) CHECK(other == "");
  }

  // With each of the options for speed and without. One of the four reports goes through files too.
  void checkServer(BackEnd server, uint32_t seed) {
    const SampleDatabase& shop = server == BackEnd::Sqlite ? sqlite_ : postgres_;
    // What is expected comes from SQLite, with the options as the design sets them, whichever
    // server is checked.
    const RandomReport plain = RandomReport::design(application_, sqlite_, seed);
    const std::vector<PageContent> contents = contentsOf(plain.report);
    // Without case, as another server or another way of grouping may give a group the name of
    // another of its records.
    const std::vector<std::string> pages = lowerCase(shownOn(contents)),
                                   views = lowerCase(openedFrom(plain.report, contents, seed)),
                                   rows = lowerCase({rowsOf(plain.report)});
    for (const bool usesIndex : {false, true})
      for (const bool serverGroups : {false, true}) {
        CAPTURE(usesIndex);
        CAPTURE(serverGroups);
        const RandomReport made = RandomReport::design(application_, shop, seed);
        letServerHelp(made.report, usesIndex, serverGroups);
        const std::vector<PageContent> own = contentsOf(made.report);
        CHECK(difference(lowerCase(shownOn(own)), pages) == "");
        // The places are chosen on the pages of the plain report, so that both are clicked alike.
        CHECK(difference(lowerCase(openedFrom(made.report, contents, seed)), views) == "");
        // One combination for each seed, as files take time. Seed 6 has the rest 2, and so takes
        // the index without the grouping.
        if (seed % 4 == usesIndex * 2u + serverGroups) checkFiles(shop, made.report, own, seed);
        CHECK(difference(lowerCase({rowsOf(made.report)}), rows) == "");
      }
  }

  // Groups that the server forms show what those of all records show, also after changes. Answers whether it
  // has formed them.
  bool checkGroups(BackEnd server, uint32_t seed) {
    const SampleDatabase& shop = server == BackEnd::Sqlite ? sqlite_ : postgres_;
    // Two reports from one seed, which differ only in whether the server helps them.
    const auto design = [&](bool helped) {
      const Report report = groupedReport(application_, shop, seed);
      letServerHelp(report, helped, helped);
      return report;
    };
    const Report plain = design(false), helped = design(true);
    const std::vector<PageContent> contents = contentsOf(plain), own = contentsOf(helped);
    // Asked after the pages were made and before drill-downs, exports and changes, which could
    // read records anew.
    const bool showsGroups = showsGroupsOfServer(helped);
    CHECK(difference(lowerCase(shownOn(own)), lowerCase(shownOn(contents))) == "");
    CHECK(difference(lowerCase(openedFrom(helped, contents, seed)),
                     lowerCase(openedFrom(plain, contents, seed))) == "");
    // Odd seeds compare exports and those that four divides go through files; the others do
    // neither.
    if (seed % 2) checkExports(helped, plain, seed);
    if (seed % 4 == 0) checkFiles(shop, helped, own, seed);
    CHECK(difference(lowerCase({rowsOf(helped)}), lowerCase({rowsOf(plain)})) == "");
    std::string changes;
    // The second change comes on top of the first, in reports that have been shown in between.
    for (const uint32_t now : {seed, seed + 1}) {
      std::string refusals[2];
      // The plain report fills the first place and the helped one the second. Both draw the same
      // change from the same number, and both must accept or refuse it.
      for (const Report* report : {&plain, &helped})
        refusals[report == &helped] = failureOf([&] { changes += changeRandomly(*report, now) + "; "; });
      CAPTURE(changes);
      CHECK(refusals[0] == refusals[1]);
      const std::vector<std::string> pages = pagesOrFailure(plain);
      CHECK(difference(pagesOrFailure(helped), pages) == "");
    }
    return showsGroups;
  }

  // Groups keep their own records, in the order of the region that saved them or of this one.
  void checkRegions(uint32_t seed) {
    // The numbers of the records and the counts of the outermost groups, in their order. A record
    // that moved into another group changes this text.
    const auto groupsOf = [](const Report& report) {
      return marked(pagesOf(report), "#", "N1=");
    };
    const auto design = [&] {
      const Report report = RandomReport::design(application_, sqlite_, seed).report;
      letServerHelp(report, false, false);
      return report;
    };
    std::string there;
    {
      // Holds until the end of the block, so the report is designed, run and saved under one
      // region before the other one begins.
      const UserRegion english("en_US");
      const Report report = design();
      there = groupsOf(report);
      documentOf(report.get()).SetSaveDataWithReport(true);
      // Even seeds have this flag set, odd ones not, so both kinds of file are opened.
      documentOf(report.get()).SetSecondSavedDataFlag(seed % 2 == 0);
      report.SaveAs(folder_ / "abroad.rpt", vr80FileFormat);
    }
    const UserRegion swedish("sv_SE");  // Å is one of its last letters.
    // What a report that is made in this region shows, as the second permitted answer.
    const std::string here = groupsOf(design());
    const Report opened = application_.OpenReport(folder_ / "abroad.rpt");
    setParameters(opened);
    const std::string shown = groupsOf(opened);
    // Either order will do, but the whole text must be that of one region. A mixture of both
    // fails.
    if (shown != there) CHECK(shown == here);
  }

  // Each record counts anew where a change has the formulas evaluated again: also one that was left out, if
  // the selection rests on what is counted.
  void checkCounts(uint32_t seed, const std::string& selection) {
    CAPTURE(selection);
    const auto design = [&] {
      const Report report = RandomReport::design(application_, sqlite_, seed).report;
      letServerHelp(report, false, false);
      // Goes up by one with each record that is read, so its value rests on how often and in which
      // order records are evaluated. The other formula rests on the record alone.
      report.FormulaFields().Add("Tally", "WhileReadingRecords; NumberVar tally := tally + 1");
      report.FormulaFields().Add("Rest", "WhileReadingRecords; NumberVar rest := {sales.id} mod 3");
      const std::string now = report.RecordSelectionFormula();
      // The brackets keep an "or" of the former selection together: "a or b" becomes "(a or b) and
      // {@Rest} <> 1".
      report.setRecordSelectionFormula((now.empty() ? "" : "(" + now + ") and ") + selection);
      // Puts the count on the page, so a wrong one is seen even where the selection happens to
      // agree.
      band(report, "D", kLine).AddFieldObject("{@Tally}", 9000, 0);
      return report;
    };
    const Report fresh = design(), shown = design();
    // Only this report has run before the change, so it has records and counts that could wrongly
    // be used again. The other one runs for the first time afterwards.
    static_cast<void>(pagesOrFailure(shown));
    std::string changes, refusals[2];
    for (const Report* report : {&fresh, &shown})
      refusals[report == &shown] = failureOf([&] { changes = changeRandomly(*report, seed); });
    CAPTURE(changes);
    // The change itself must be accepted or refused alike, whether the report has run or not.
    CHECK(refusals[0] == refusals[1]);
    CHECK(difference(pagesOrFailure(shown), pagesOrFailure(fresh)) == "");
  }

  // What an impatient reader cancels leaves nothing that passes for the whole, and whatever follows is whole.
  void checkCancels(uint32_t seed) {
    // The first report is never cancelled and tells what is right. The second one gets the
    // cancels, and both get the same changes of design.
    const Report fresh = RandomReport::design(application_, sqlite_, seed).report,
                 shown = RandomReport::design(application_, sqlite_, seed).report;
    // Kept through all steps, so what a cancelled step has left in it meets the steps after it.
    client::PageSource window(shown.get());
    shown.setDisplayProgressDialog(false);
    Chance chance(seed);
    std::vector<PageContent> contents = contentsOf(fresh);
    std::string steps;
    const SlowClock clock(300);
    for (int step = 0; step < 8; ++step) {
      // Short waits hit the beginning of a run, long ones its later parts or nothing at all.
      const uint32_t kind = chance.below(12), wait = chance.below(chance.oneIn(2) ? 6 : 60);
      std::optional<LaterCancel> cancel;
      // The last two kinds change the design of both reports. They must not be cancelled, or the
      // two designs would part. The timer ends with the step.
      if (kind < 10 && chance.oneIn(2)) cancel.emplace(shown, wait);
      steps += std::to_string(kind) + (cancel ? " cancelled at " + std::to_string(wait) : "") + "; ";
      CAPTURE(steps);
      const std::vector<std::string> pages = shownOn(contents);
      // A step without pages to compare leaves the first list empty. Where nothing else is set,
      // the pages of the uncancelled report are expected.
      std::vector<std::string> now, expected = pages;
      const std::string failure = failureOf([&] {
        // The returns leave only the lambda. The first steps just ask for something, and their
        // effect shows in what follows.
        switch (kind) {
          case 0: return static_cast<void>(window.GetPage({}, int32_t(chance.below(pages.size())) + 1));
          case 1: return static_cast<void>(window.GetLastPageNumber({}));
          case 2: return static_cast<void>(window.FindText({}, "#nothing", 1));
          case 3: return static_cast<void>(window.GetGroupTree({}));
          case 4: return shown.ReadRecords();
          case 5:
            now = openedFrom(shown, contents, seed);
            expected = openedFrom(fresh, contents, seed);
            break;
          case 6: now = shownOn(contentsOf(window)); break;
          case 7:
          case 8:
          case 9: return checkCancelledExport(shown, fresh, chance, cancel);
          case 10: {
            // One number is drawn for both, and each report gets its own sequence from it. Sharing
            // a single sequence would give them different selections.
            const uint32_t number = chance.below(1000);
            for (const Report& report : {fresh, shown}) {
              Chance same(number);
              selectOtherwise(report, same);
            }
            break;
          }
          case 11:
            // The step's number makes each change another one, while both reports get the same.
            for (const Report& report : {fresh, shown}) changeRandomly(report, seed + uint32_t(step));
        }
      });
      // A cancel that was planned but came too late counts as none.
      const bool hasCancelled = cancel && cancel->hasCome;
      if (!hasCancelled) CHECK(failure == "");
      // Who has cancelled a reading sees the records read so far, and is told so.
      if (!now.empty() && !hasCancelled && window.HasAllRecords())
        CHECK(difference(lowerCase(now), lowerCase(expected)) == "");
      // After a change of design the expected pages are made again. If the new design is refused,
      // there is nothing left to compare.
      if (kind >= 10 && !failureOf([&] { contents = contentsOf(fresh); }).empty()) return;
    }
    CAPTURE(steps);
    // Reads once without a cancel. Then the report has to show the whole, whatever the steps
    // before have interrupted.
    shown.ReadRecords();
    CHECK(difference(lowerCase(pagesOf(shown)), lowerCase(shownOn(contents))) == "");
  }

  // What has left a report that was shown chooses no record any more. An opened one never had it.
  void checkRemovals(uint32_t seed) {
    const Report shown = RandomReport::design(application_, sqlite_, seed).report;
    Chance chance(seed);
    // Drawn from the seed, so that both ways of selecting meet the removals.
    shown.setEnableSelectDistinctRecords(chance.oneIn(2));
    joinCapitals(shown, sqlite_, chance);
    // The run comes before the removals, so that the report has records which rest on what is
    // taken away later.
    pagesOrFailure(shown);
    std::string removed;
    // Removals add up. After each one the saved design is opened as a new report, which knows only
    // what is left.
    for (int round = 0; round < 4; ++round) {
      removed += removeRandomly(shown, chance) + "; ";
      CAPTURE(removed);
      const std::string path = folder_ / "less.rpt";
      shown.Save(path);
      const Report opened = application_.OpenReport(path);
      // An opened report needs the answers again before it runs.
      setParameters(opened);
      CHECK(difference(pagesOrFailure(shown), pagesOrFailure(opened)) == "");
    }
  }

  // Between two looks, also at the first page alone, somebody designs, takes steps back, refreshes, and
  // answers otherwise. The report then shows what its saved design shows, and so do one that was opened with
  // its data, one that is saved with its data before anybody looks, and one whose server helps. Its exports
  // are the same too.
  void checkDesign(uint32_t seed) {
    const Report shown = RandomReport::design(application_, sqlite_, seed).report;
    pagesOrFailure(shown);
    documentOf(shown.get()).ClearHistory();  // An opened report has none.
    // This one starts with the records of a file, the other one with those of its run. From here
    // on both get the same steps.
    const Report opened = openedAgain(shown, "read.rpt", true);
    answer(opened, 9);
    std::string steps;
    for (uint32_t look = 0; look < 4; ++look) {
      std::string names;
      for (const Report* report : {&opened, &shown}) {
        // Both reports start from the same number and so draw the same steps. Four numbers belong
        // to a seed: 4 to 7 to seed 1, and 8 to 11 to seed 2.
        Chance chance(seed * 4 + look);
        // Started anew for each report, since both give the same list and it is to be told once.
        names = "";
        // One to four steps, each with a number of its own.
        for (uint32_t left = 1 + chance.below(4); left; --left)
          names += designRandomly(*report, chance.below(UINT32_MAX)) + ", ";
        if (!chance.oneIn(4)) continue;
        names += "refresh";
        report->DiscardSavedData();
      }
      steps += names + "; ";
      CAPTURE(steps);
      // The answer changes from look to look, 9 and 6 in turn, so records read for one answer must
      // not pass for those of the other.
      const int32_t most = look % 2 ? 6 : 9;
      // Saved from the report that was worked on, but without its records. So it has the design as
      // it is now and must read everything itself.
      const Report fresh = openedAgain(shown, "design.rpt", false);
      for (const Report& report : {fresh, opened, shown}) answer(report, most);
      std::vector<PageContent> contents;
      if (!failureOf([&] { contents = contentsOf(fresh); }).empty()) {
        // Where the saved design is refused, the shown report must refuse too. The next look goes
        // on from there.
        CHECK(failureOf([&] { contentsOf(shown); }) != "");
        continue;
      }
      const std::vector<std::string> pages = shownOn(contents);
      // The rest of seed and look picks what is tried besides: 0 a file with data, 1 the first
      // page alone, 2 what opens by clicks, 3 the server's help and exports. Four looks go through
      // all of them.
      if ((seed + look) % 4 == 0) {
        const Report unseen = openedAgain(shown, "unseen.rpt", true);
        // The file was saved with the data at hand, possibly before the changed design was shown.
        // Its own run must still agree.
        answer(unseen, most);
        CHECK(difference(pagesOrFailure(unseen), lowerCase(pages)) == "");
      }
      if ((seed + look) % 4 == 3) {
        const Report helped = openedAgain(shown, "helped.rpt", false);
        letServerHelp(helped, seed % 8 < 4, true);
        answer(helped, most);
        CHECK(difference(pagesOrFailure(helped), lowerCase(pages)) == "");
        checkExports(shown, fresh, seed);
      }
      for (const Report& report : {shown, opened}) {
        CAPTURE((report.get() == opened.get()));
        if ((seed + look) % 4 == 1) {
          report.setDisplayProgressDialog(false);
          // Asks for one page and no others, so the next look changes a report of which nobody has
          // seen the rest.
          const std::string first = shownOn(client::PageSource(report.get()).GetPage({}, 1));
          CHECK(difference(lowerCase({first}), lowerCase({pages[0]})) == "");
          continue;
        }
        CHECK(difference(pagesOrFailure(report), lowerCase(pages)) == "");
        if ((seed + look) % 4 == 2)
          CHECK(difference(lowerCase(openedFrom(report, contents, seed)),
                           lowerCase(openedFrom(fresh, contents, seed))) == "");
      }
    }
  }

  // A report that has followed its tables shows what one shows that is made for them.
  void checkNewTables(uint32_t seed) {
    Chance chance(seed);
    // A database of its own, because the rebuilt tables would otherwise remain for the other
    // checks.
    const SampleDatabase shop(BackEnd::Sqlite, randomShop(BackEnd::Sqlite));
    const auto design = [&] {
      return RandomReport::design(application_, shop, seed).report;
    };
    const auto shownBy = [](const Report& report) {
      // A failure on both sides is equal here too, while frames are left out on both.
      return withoutFrames(pagesOrFailure(report));
    };
    const Report shown = design();
    const bool wasRun = chance.oneIn(2);
    // Half of the reports have run before the tables change, and so have records of the former
    // types.
    if (wasRun) static_cast<void>(shownBy(shown));
    documentOf(shown.get()).SetSaveDataWithReport(chance.oneIn(2));
    // Saved before the first change of the tables, so this file describes the former ones.
    shown.Save(folder_ / "before.rpt");
    const Report opened = application_.OpenReport(folder_ / "before.rpt");
    setParameters(opened);
    std::string changes;
    for (int round = 0; round < 2; ++round) {
      changes += rebuildTables(shop, chance) + "; ";
      CAPTURE(wasRun);
      CAPTURE(changes);
      // The expectation is made anew in each round, from a design that has met no other tables
      // than these.
      const std::vector<std::string> pages = shownBy(design());
      for (const Report& report : {shown, opened}) {
        CAPTURE((report.get() == shown.get()));
        CHECK(failureOf([&] { report.Database().Verify(); }) == "");
        // Set again after the report has followed its tables, and before it runs.
        setParameters(report);
        CHECK(difference(shownBy(report), pages) == "");
      }
    }
    // At last all three are changed alike, to see that a report which has followed its tables can
    // still be worked on. The new one goes first and tells what is right.
    const Report fresh = design();
    std::string refusals[3];
    int number = 0;
    for (const Report& report : {fresh, shown, opened})
      refusals[number++] = failureOf([&] { changes += changeRandomly(report, seed) + "; "; });
    CAPTURE(changes);
    CHECK(refusals[1] == refusals[0]);
    CHECK(refusals[2] == refusals[0]);
    const std::vector<std::string> pages = shownBy(fresh);
    CHECK(difference(shownBy(shown), pages) == "");
    CHECK(difference(shownBy(opened), pages) == "");
  }

  // A report follows columns that are called otherwise for a while.
  void checkRenamedColumns(uint32_t seed) {
    Chance chance(seed);
    // Its columns get other names below, so it must not be the database that other checks use.
    const SampleDatabase shop(BackEnd::Sqlite, randomShop(BackEnd::Sqlite));
    const Report report = RandomReport::design(application_, shop, seed).report;
    const std::vector<std::string> pages = pagesOrFailure(report);
    // Lets the report ask through the event below which column has taken the place of a missing
    // one.
    report.setFieldMappingType(vrEventFieldMapping);
    std::vector<std::string> renamed;
    for (const char* column :
         {"id", "country", "name", "price", "pieces", "day", "sent", "paid", "stock", "due"})
      if (chance.oneIn(3)) renamed.emplace_back(column);
    // First the chosen columns get new names, then they get their old ones back. The report has to
    // follow both times.
    for (const bool back : {false, true}) {
      std::string changes;
      for (const std::string& column : renamed)
        changes += "ALTER TABLE sales RENAME " +
                   (back ? "new_" + column + " TO " + column : column + " TO new_" + column) + ";";
      CAPTURE(changes);
      shop.execute(changes);
      // Called while the report verifies its tables, with the fields that it knows and the columns
      // that are there now.
      const client::Listening listening = report.onFieldMapping(
          [&](const client::Value& fields, const client::Value& columns, bool& useDefault) {
            // Only so does the mapping made here count.
            useDefault = false;
            for (const client::Object& object : fields.objects()) {
              const auto field = object.as<client::FieldMappingData>();
              const std::string name = field.FieldName();
              for (const client::Object& other : columns.objects())
                if (const auto column = other.as<client::FieldMappingData>();
                    back ? name == "new_" + column.FieldName() : column.FieldName() == "new_" + name)
                  field.setMappingToFieldIndex(column.MappingToFieldIndex());
            }
          });
      CHECK(failureOf([&] { report.Database().Verify(); }) == "");
      setParameters(report);
      // Half of the time nobody looks at the report under the new names, so it comes back without
      // a run in between.
      if (!back && chance.oneIn(2)) continue;
      const std::vector<std::string> now = withoutFrames(pagesOrFailure(report)),
                                     before = withoutFrames(pages);
      // Under the new names a chart may have other titles, so its drawing is left out. After the
      // return it must be the same as at first.
      CHECK(difference(back ? now : withoutCharts(now), back ? before : withoutCharts(before)) == "");
    }
  }

  // A report that moves to another server and back shows what one shows that is made there.
  void checkMoves(uint32_t seed) {
    // Moves the tables of one report. Only PostgreSQL gets a user and a password. The location is
    // set after the log-on, to the name of the table, which both databases have.
    const auto move = [&](const Report& report, const SampleDatabase& shop) {
      for (const client::DatabaseTable& table : report.Database().Tables()) {
        if (shop.isSqlite())
          table.SetLogOnInfo(shop.server());
        else
          table.SetLogOnInfo(shop.server(), {}, kPostgresUser, kPostgresPassword);
        table.setLocation(table.Name());
      }
    };
    const Report report = RandomReport::design(application_, sqlite_, seed).report;
    // Odd seeds have run before they move, and so bring records from the former server.
    if (seed % 2) static_cast<void>(pagesOrFailure(report));
    for (const SampleDatabase* shop : {&postgres_, &sqlite_}) {
      CAPTURE(shop->isSqlite());
      // What is expected is designed directly on the server that the report moves to.
      const std::vector<std::string> pages =
          withoutFrames(pagesOrFailure(RandomReport::design(application_, *shop, seed).report));
      move(report, *shop);
      RDReportDocument& document = documentOf(report.get());
      // Subreports have tables of their own, which do not move along with those of the report
      // around them.
      for (int32_t i = 0; i < document.GetSubreportCount(); ++i)
        move(handleOf<Report>(*document.GetSubreport(i)), *shop);
      // Every third seed runs without having verified its tables first.
      if (seed % 3) CHECK(failureOf([&] { report.Database().Verify(); }) == "");
      setParameters(report);
      CHECK(difference(withoutFrames(pagesOrFailure(report)), pages) == "");
    }
  }

  // A subreport bears changes like a report, also where its tables are away for a while.
  void checkSubreport(uint32_t seed) {
    // Both are built alike, but only the first one runs before the change.
    const Report shown = reportAround(seed), fresh = reportAround(seed);
    const std::vector<std::string> before = pagesOrFailure(shown);
    documentOf(shown.get()).SetSaveDataWithReport(true);
    shown.SaveAs(folder_ / "around.rpt", vr80FileFormat);
    const Report opened = application_.OpenReport(folder_ / "around.rpt");
    // The parameters belong to the subreport, so they are set there and not in the report around
    // it.
    setParameters(subreportOf(opened));
    CHECK(difference(pagesOrFailure(opened), before) == "");
    std::string changes, refusal;
    // The same change in all three. Name and refusal are kept from the last one, and only to be
    // shown with a failure.
    for (const Report& report : {fresh, opened, shown})
      refusal = failureOf([&] { changes = changeRandomly(subreportOf(report), seed); });
    CAPTURE(changes);
    CAPTURE(refusal);
    const std::vector<std::string> pages = pagesOrFailure(fresh);
    for (const Report& report : {opened, shown}) {
      // First without the tables and then with them: what the first attempt leaves behind must not
      // spoil the second.
      checkWithoutTables(report, pages);
      CHECK(difference(pagesOrFailure(report), pages) == "");
    }
  }

  // The older format shows the same, or refuses what it cannot store.
  void checkOlderFormat(uint32_t seed) {
    const Report report = RandomReport::design(application_, sqlite_, seed).report;
    const std::vector<std::string> pages = pagesOf(report);
    const std::string path = folder_ / "older.rpt";
    for (const bool withData : {false, true}) {
      CAPTURE(withData);
      documentOf(report.get()).SetSaveDataWithReport(withData);
      documentOf(report.get()).SetSecondSavedDataFlag(seed % 2);
      const std::string refusal = failureOf([&] { report.SaveAs(path, vr70FileFormat); });
      // This refusal ends the check, as there is nothing to compare then. Any other message is a
      // failure.
      if (refusal.ends_with("cannot be saved to Vantrel Reports 7.0 format.")) return;
      REQUIRE(refusal == "");
      const Report opened = application_.OpenReport(path);
      if (withData) {
        // An opened report that was never shown must hand on its data when it is saved again. Both
        // files are then shown without the tables.
        opened.SaveAs(folder_ / "again.rpt", vr70FileFormat);  // before anybody has seen it
        checkWithoutDatabase(sqlite_, folder_ / "again.rpt", pages);
        // Ends the pass with data. What follows below is for the file without any, which has to
        // read the tables.
        return checkWithoutDatabase(sqlite_, path, pages);
      }
      setParameters(opened);
      CHECK(difference(pagesOf(opened), pages) == "");
    }
  }

 private:
  // Saves the report and opens the file as a second one. Whether it saves its data remains set in
  // the first report.
  Report openedAgain(const Report& report, const std::string& name, bool withData) {
    documentOf(report.get()).SetSaveDataWithReport(withData);
    report.Save(folder_ / name);
    return application_.OpenReport(folder_ / name);
  }
  // Gives all parameters their usual values first, then another one to "Most", if the report has
  // it.
  static void answer(const Report& report, int32_t most) {
    setParameters(report);
    for (const client::ParameterFieldDefinition& parameter : report.ParameterFields())
      if (parameter.ParameterFieldName() == "Most") parameter.SetCurrentValue(most);
  }
  // Rests on the place at which reportAround imports the subreport, in this section and as this
  // object.
  static Report subreportOf(const Report& report) {
    return report.Sections()["RF"].ReportObjects()[1].as<client::SubreportObject>().OpenSubreport();
  }
  // Shows a random report for the name of its last record.
  Report reportAround(uint32_t seed) {
    RandomReport::design(application_, sqlite_, seed).report.Save(folder_ / "inner.rpt");
    const Report report = newReport(application_, "Around");
    addSales(report, sqlite_);
    const client::SubreportObject inner =
        report.Sections()["RF"].ImportSubreport(folder_ / "inner.rpt", 0, 0);
    inner.setWidth(kWidth);
    // Odd seeds link the subreport, so that it runs for one name. The others show it with all
    // records.
    if (seed % 2) inner.Links().Add("{sales.name}", "{sales.name}");
    setParameters(subreportOf(report));
    return report;
  }

  // There is a whole file, or none after a cancel.
  void checkCancelledExport(const Report& shown, const Report& fresh, Chance& chance,
                            const std::optional<LaterCancel>& cancel) {
    constexpr VRExportFormatType kFormats[] = {vrEFTCommaSeparatedValues, vrEFTText, vrEFTXML,
                                               vrEFTRecordStyle, vrEFTPortableDocFormat};
    const VRExportFormatType format = chance.any(kFormats);
    CAPTURE(format);
    const std::string path = folder_ / "shown.txt", other = folder_ / "fresh.txt";
    // A file of an earlier step would otherwise pass for the result of this one.
    std::filesystem::remove(path);
    const std::string failure = failureOf([&] { exportTo(shown, format, path); });
    const bool isThere = std::filesystem::exists(path);
    // A file may be there only if the export succeeded. It may be missing only if the cancel has
    // really come.
    CHECK((isThere ? failure.empty() : cancel && cancel->hasCome));
    if (!isThere) return;
    exportTo(fresh, format, other);
    const auto textOf = [&](const std::string& file) {
      // Of a PDF the words of its sheets are compared, of other formats the whole file.
      return lowerCase(format == vrEFTPortableDocFormat ? sheetsOfPdf(file) : std::vector{readFile(file)});
    };
    CHECK(difference(textOf(path), textOf(other)) == "");
  }

  void checkExports(const Report& report, const Report& other, uint32_t seed) {
    constexpr VRExportFormatType kFormats[] = {vrEFTCommaSeparatedValues, vrEFTText, vrEFTXML,
                                               vrEFTRecordStyle, vrEFTRichText};
    // Seeds 7 and 6 both give 7 / 2 = 6 / 2 = 3, the fourth format.
    const VRExportFormatType format = kFormats[seed / 2 % std::size(kFormats)];
    CAPTURE(format);
    std::vector<std::string> files;
    for (const Report* one : {&report, &other}) {
      // Both go to the same path, and the first file is read before the second one replaces it.
      exportTo(*one, format, folder_ / "exported.txt");
      files.push_back(readFile(folder_ / "exported.txt"));
    }
    CHECK(difference(lowerCase({files[0]}), lowerCase({files[1]})) == "");
  }

  void checkRecords(const RandomReport& made, const std::vector<std::string>& pages) {
    // The witness has to compare strings as the report does, or names that differ in case would be
    // selected or grouped otherwise in SQL.
    witness_.setReportCollation(documentOf(made.report.get()).GetReportDefinition()->GetStringCompare());
    const std::string records = joined(witness_.query(made.recordsInSql()));
    // The order counts as well as the records. A report that hides its details must show none.
    CHECK(marked(pages, "#") == (made.hidesDetails ? "" : records));
    if (records.empty()) return;
    if (made.runningLevel && !made.hidesDetails)
      CHECK(marked(pages, "R=") == joined(witness_.query(made.runningTotalsInSql())));
    // Goes from 0 up to and including the innermost level that is shown: with two groups and one
    // level shown, 0 and 1 are compared.
    for (size_t level = 0; level <= std::min(made.groups.size(), made.levelsShown); ++level) {
      const std::string number = std::to_string(level) + "=";
      // Takes counts and sums together in the order of the page, as the query gives them.
      CHECK(marked(pages, "N" + number, "S" + number) == joined(witness_.query(made.totalsInSql(level))));
    }
  }

  // A group by itself shows the records that its total counts. Those that wait for a drill-down wait for one
  // into the innermost group.
  void checkGroup(const RandomReport& made, uint32_t seed) {
    client::PageSource source(made.report.get());
    const GroupTree tree = source.GetGroupTree({});
    if (tree.groups.empty()) return;
    // The seed picks one group of the whole tree, so different seeds reach different depths.
    const TreeGroup& group = tree.groups[seed % tree.groups.size()];
    // The length of a path is the depth of its group. With hidden details only a group of the
    // innermost level shows records when it is opened.
    if (made.hidesDetails && group.path.size() < made.groups.size()) return;
    CAPTURE(pathText(group.path));
    const std::vector<std::string> pages = shownOn(contentsOf(source, {pathText(group.path)}));
    const Words records = wordsIn(marked(pages, "#"));
    const std::string count = "N" + std::to_string(group.path.size());
    // Only where nothing restricts the records shown can the total be compared with them. A group
    // at depth 2 with three records must show "N2=3 " and that once.
    if (made.shown == "1 = 1")
      CHECK(marked(pages, count) == count + "=" + std::to_string(records.size()) + " ");
    const std::string all = joined(witness_.query(made.recordsInSql()));
    // The blank ends the number, so that "#1" is not found within "#12".
    CHECK(
        std::ranges::all_of(records, [&](const std::string& id) { return all.find(id + " ") != all.npos; }));
  }

  // The header of its group may stand on an earlier page than a record.
  void checkSearches(const Report& report, const std::vector<std::string>& pages) {
    const std::vector<int> ids = idsIn(marked(pages, "#"));
    if (ids.empty()) return;
    // The highest number, as they are sorted, and not necessarily the last record.
    const std::string id = std::to_string(ids.back());
    const auto shows = [&](const std::string& page) {
      // Compares whole words, since "#1" is also the beginning of "#12".
      return std::ranges::count(wordsIn(page), "#" + id) > 0;
    };
    const auto page = int32_t(std::ranges::find_if(pages, shows) - pages.begin()) + 1;
    // The text must be found on the first page that shows it, counted from 1.
    CHECK(client::PageSource(report.get()).FindText({}, "#" + id, 1) == page);
    PrintExportJob* job = nullptr;
    must(documentOf(report.get()).GetPrintExportJob(job));
    // Goes in as the page at which the search starts and comes back as the one that was found.
    uint32_t found = 1;
    CHECK(job->SearchByFormula({}, "", "{sales.id} = " + id, found, vrForward, kCaller) == S_OK);
    CHECK((found > 0 && int32_t(found) <= page));
  }

  // A PDF has the words in the order of its lines, and those of charts too.
  void checkPaper(const RandomReport& made, const std::vector<PageContent>& pages) {
    const Report& report = made.report;
    const std::string printed = folder_ / "printed.pdf", exported = folder_ / "exported.pdf";
    // Read before the printer is selected and set again afterwards, so that the pages keep the
    // shape in which they were shown.
    const VRPaperOrientation orientation = report.PaperOrientation();
    report.SelectPrinter("PDF", "PDF", printed);
    report.setPaperOrientation(orientation);
    report.setPaperSize(vrPaperA4);
    report.PrintOut(false);
    const std::vector<std::string> sheets = sheetsOfPdf(printed);
    // Runs along the sheets of paper, while the loop runs along the pages. A wide page moves it by
    // more than one.
    size_t sheet = 0;
    for (const PageContent& page : pages) {
      CAPTURE(page.number);
      // What stands at the edge of a sheet is cut, and continues on the next one.
      if (!made.overlaps && sheetsOf(page) == 1 && sheet < sheets.size()) {
        // What must be on paper: everything but what begins at the edge.
        const Words onPaper = sortedWords(sheets[sheet]), shown = sortedWords(wordsOnPaper(page.sections));
        // A PDF also has a hidden text that begins less than a quarter of its height behind the edge.
        constexpr int32_t kQuarter = 100;
        // What may be on paper: also what begins a little behind the edge. So a word there is
        // accepted whether the PDF has it or not.
        const Words found = sortedWords(wordsOnPaper(page.sections, kQuarter));
        const std::string missing = without(shown, onPaper), added = without(onPaper, found);
        CAPTURE(missing);
        CAPTURE(added);
        // The words differ but nothing is lost if they merely touch, which leaves the same
        // letters. On a page that reaches over its section, cut ends explain the difference too.
        const bool same = lettersOf(missing) == lettersOf(added) ||
                          (reachesOver(page.sections) && lackEnds(added, missing));
        const bool charted = hasChart(page.sections);
        // With a chart the PDF has further words, so letters prove nothing. There, missing words
        // must be found joined to others.
        CHECK((missing.empty() || same || (charted && areJoined(missing, added, shown))));
        // Added words are accepted without a look on a page with a chart, as its own words are
        // among them.
        CHECK((added.empty() || same || charted));
      }
      sheet += sheetsOf(page);
    }
    // Neither a sheet too many nor one too few.
    CHECK(sheet == sheets.size());
    exportTo(report, vrEFTPortableDocFormat, exported);
    // The exported file must have its words where the printed one has them. Where objects overlap
    // this is not asked.
    if (!made.overlaps) CHECK(movedWord(exported, printed) == "");
  }

  void checkValues(const Report& report, const std::vector<std::string>& pages) {
    exportTo(report, vrEFTCommaSeparatedValues, folder_ / "values.csv");
    std::string csv = readFile(folder_ / "values.csv");
    // Makes words of the values, so that the numbers of the records can be picked out as from a
    // page.
    std::ranges::replace(csv, ',', ' ');
    CHECK(marked({csv}, "#") == marked(pages, "#"));
  }

  // Formats have the same records, wherever they put them.
  void checkFormat(const RandomReport& made, const std::vector<std::string>& pages, uint32_t seed) {
    constexpr VRExportFormatType kFormats[] = {
        vrEFTText,          vrEFTTabSeparatedText, vrEFTPaginatedText, vrEFTTabSeparatedValues, vrEFTRichText,
        vrEFTExactRichText, vrEFTHTML40,           vrEFTXML,           vrEFTRecordStyle};
    // The seed picks one of the nine formats; seeds in a row go through all of them.
    const VRExportFormatType format = kFormats[seed % std::size(kFormats)];
    CAPTURE(format);
    const std::string path = folder_ / "exported.txt";
    exportTo(made.report, format, path);
    // Sorted on both sides, so only the records count and not their places in the file.
    CHECK(idsIn(readFile(path)) == idsIn(marked(pages, "#")));
  }

  // Whoever jumps to a page sees what one sees who comes there page by page.
  void checkJumps(const Report& report, const std::vector<std::string>& pages, uint32_t seed) {
    // One source for all jumps, which may go back as well as forward.
    client::PageSource source(report.get());
    Chance chance(seed);
    for (int jump = 0; jump < 3; ++jump) {
      const uint32_t page = chance.below(pages.size());
      CAPTURE(page);
      CHECK(difference(std::vector{shownOn(source.GetPage({}, int32_t(page) + 1))},
                       std::vector{pages[page]}) == "");
    }
    // Asked after the jumps, so the number must be right although the pages were not visited in
    // turn.
    CHECK(source.GetLastPageNumber({}) == int32_t(pages.size()));
  }

  // The pages need nothing but the file.
  void checkWithoutDatabase(const SampleDatabase& shop, const std::string& path,
                            const std::vector<std::string>& pages) {
    const Report opened = application_.OpenReport(path);
    setParameters(opened);
    // With the sales out of the way, a report that still reads its tables fails here.
    shop.execute("ALTER TABLE sales RENAME TO away");
    // Catches what is thrown, so that the table gets its name back before the check reports
    // anything. The checks after this one need it.
    const std::string failure = failureOf([&] { CHECK(difference(pagesOf(opened), pages) == ""); });
    shop.execute("ALTER TABLE away RENAME TO sales");
    CHECK(failure == "");
  }

  void checkFiles(const SampleDatabase& shop, const Report& report, const std::vector<PageContent>& contents,
                  uint32_t seed) {
    // The drill-downs are taken from the report before it is saved, and those of the opened files
    // are compared with them.
    const std::vector<std::string> pages = shownOn(contents), views = openedFrom(report, contents, seed);
    // The pass with data comes last, so that the file left in the folder has its records.
    for (const bool withData : {false, true}) {
      CAPTURE(withData);
      const std::string path = folder_ / "saved.rpt";
      documentOf(report.get()).SetSaveDataWithReport(withData);
      documentOf(report.get()).SetSecondSavedDataFlag(seed % 2);  // whether totals are saved too
      report.Save(path);
      const Report opened = application_.OpenReport(path);
      CHECK(documentOf(opened.get()).HasSavedData(true) ==
            withData);  // A subreport may never have been read.
      if (withData) checkWithoutDatabase(shop, path, pages);
      setParameters(opened);
      opened.setDisplayProgressDialog(false);
      checkJumps(opened, pages, seed);
      CHECK(difference(pagesOf(opened), pages) == "");
      CHECK(difference(openedFrom(opened, contents, seed), views) == "");
      if (!withData) continue;
      // Afterwards the report must read the tables itself, and its design alone has to give the
      // same pages.
      opened.DiscardSavedData();
      setParameters(opened);  // Their values have gone with the records.
      CHECK(difference(pagesOf(opened), pages) == "");
    }
  }

  // What it has serves the change, or nothing is shown.
  void checkWithoutTables(const Report& changed, const std::vector<std::string>& pages) {
    sqlite_.execute("ALTER TABLE sales RENAME TO away");
    // A failure is caught in there, so the table certainly gets its name back in the next step.
    const std::vector<std::string> left = pagesOrFailure(changed);
    sqlite_.execute("ALTER TABLE away RENAME TO sales");
    DialogScript::failures();  // The driver's own messages.
    // Only this message is accepted as a refusal. Pages that are shown all the same must be the
    // right ones, not what is left of the former design.
    if (left != std::vector<std::string>{"The table \"sales\" does not exist."})
      CHECK(difference(left, pages) == "");
  }

  // The records of a run and those of a file bear the same changes as the tables, also one after the other.
  void checkChanges(const Report& shown, uint32_t seed) {
    // Needs the file with data that checkFiles has left for the same seed.
    const Report opened = application_.OpenReport(folder_ / "saved.rpt");
    setParameters(opened);
    std::string changes;
    std::vector<std::string> pages;
    for (const uint32_t now : {seed, seed + 1}) {
      // Designed anew in each round, so it has not run before its changes. The others carry their
      // records from round to round.
      const Report fresh = RandomReport::design(application_, sqlite_, seed).report;
      // In the second round the new report first catches up on the change of the first one.
      if (now != seed) changeRandomly(fresh, seed);
      std::string names;
      for (const Report& report : {fresh, opened, shown}) names = changeRandomly(report, now);
      changes += names + "; ";
      CAPTURE(changes);
      pages = pagesOrFailure(fresh);
      // Some are saved before anybody sees them.
      if ((seed / 2 + now) % 2) static_cast<void>(failureOf([&] { shown.Save(folder_ / "unseen.rpt"); }));
      if (seed % 2)
        for (const Report& report : {opened, shown}) checkWithoutTables(report, pages);
      CHECK(difference(pagesOrFailure(opened), pages) == "");
      CHECK(difference(pagesOrFailure(shown), pages) == "");
    }
    if (changes.find("ask") != changes.npos) return;  // Files keep no answers.
    shown.Save(folder_ / "changed.rpt");
    const Report again = application_.OpenReport(folder_ / "changed.rpt");
    setParameters(again);
    CHECK(difference(pagesOrFailure(again), pages) == "");
  }

  // After a run, each selection finds the records that it finds in a new report.
  void checkSelections(uint32_t seed) {
    const Report shown = RandomReport::design(application_, sqlite_, seed).report;
    // The run gives the report records of its first selection, which later ones must not take for
    // all there are.
    pagesOrFailure(shown);
    Chance chance(seed);
    std::string selections;
    for (int count = 1; count <= 3; ++count) {
      selections += selectOtherwise(shown, chance) + "\n";
      CAPTURE(selections);
      const Report fresh = RandomReport::design(application_, sqlite_, seed).report;
      // Draws from the start the same selections that the shown report has got one by one. The new
      // report takes them all without a run in between.
      Chance same(seed);
      for (int i = 0; i < count; ++i) selectOtherwise(fresh, same);
      const std::vector<std::string> pages = pagesOrFailure(fresh);
      CHECK(difference(pagesOrFailure(shown), pages) == "");
      std::vector<PageContent> contents;
      // Where the selection is refused there is nothing to click at, but the next one is still
      // tried.
      if (!failureOf([&] { contents = contentsOf(fresh); }).empty()) continue;
      CHECK(difference(lowerCase(openedFrom(shown, contents, seed)),
                       lowerCase(openedFrom(fresh, contents, seed))) == "");
    }
  }

  void checkCopies(const Report& original, const std::vector<std::string>& pages, uint32_t seed) {
    const Report report = RandomReport::design(application_, sqlite_, seed).report;
    // The target has the same design from the same seed, so with the pasted objects it must show
    // the same pages.
    pasteObjectsOf(original, report);
    CHECK(difference(pagesOf(report), pages) == "");
  }

  void checkNames(uint32_t seed) {
    const Report report = RandomReport::design(application_, sqlite_, seed).report;
    const std::vector<std::string> pages = pagesOrFailure(report);
    const std::string names = renameRandomly(report, seed);
    CAPTURE(names);
    // Titles of charts contain names, so drawings are left out. Everything else must stay as it
    // was before.
    CHECK(difference(withoutCharts(pagesOrFailure(report)), withoutCharts(pages)) == "");
  }

  const TestFolder folder_{"/dev/shm"};  // Storages wait for the disk whenever they commit.
  // The members are made in this order and destroyed in the reverse one. What refers to another
  // member has to stand below it.
  const SampleDatabase sqlite_{BackEnd::Sqlite, randomShop(BackEnd::Sqlite)},
      postgres_{BackEnd::Postgres, randomShop(BackEnd::Postgres)};
  // Asks the SQLite file directly, without any report, and so tells independently which records
  // and totals are right.
  SqliteDatabase witness_{sqlite_.server()};
  const Application application_ = Application::create();
  // Serves the thread of the test. It keeps a reference to the database above it.
  const PostgresLogOn logOn_{postgres_};
};

}  // namespace

// One report after the other. What fails stops only its own check.
static void forEachReportSeed(const std::function<void(uint32_t)>& check) {
  // The last one has a line into details that show only when their group is opened.
  forEachSeed({1, 2, 3, 4, 7001262}, [&](uint32_t seed) { CHECK(failureOf([&] { check(seed); }) == ""); });
}

TEST_CASE("What a random report shows is the same everywhere, and in its database") {
  Together together;
  forEachReportSeed([&](uint32_t seed) { together.check(seed); });
}

TEST_CASE("No report depends on how much of its work SQLite does") {
  Together together;
  forEachReportSeed([&](uint32_t seed) { together.checkServer(BackEnd::Sqlite, seed); });
}

TEST_CASE("No report depends on how much of its work PostgreSQL does") {
  Together together;
  forEachReportSeed([&](uint32_t seed) { together.checkServer(BackEnd::Postgres, seed); });
}

// The same records, whoever selects and whatever was selected before.
TEST_CASE("A report selects the records for which its formula is true") {
  const SampleDatabase sqlite(BackEnd::Sqlite, randomShop(BackEnd::Sqlite)),
      postgres(BackEnd::Postgres, randomShop(BackEnd::Postgres));
  const Application application = Application::create();
  const PostgresLogOn logOn(postgres);
  const auto listOf = [&](const SampleDatabase& shop, const std::string& id) {
    const Report report = newReport(application, "List");
    addSales(report, shop);
    report.SQLExpressionFields().Add("Twice", "sales.pieces * 2");
    // A fixed date, so that a condition which rests on the date of printing gives the same on any
    // day.
    constexpr DATE kPrinted = 45362;  // March 11, 2024
    report.setPrintDate(kPrinted);
    // Sorted by number, so that lists from different servers can be compared as texts.
    report.RecordSortFields().Add(report.Database().Tables()[1].Fields().GetItemByName("id"),
                                  vrAscendingOrder);
    report.FormulaFields().Add("Id", id);
    report.Sections()["D"].AddFieldObject("{@Id}", 0, 0);
    return report;
  };
  forEachSeed(seedsUpTo(20), [&](uint32_t seed) {
    Chance chance(seed);
    const std::string id = "\"#\" + ToText ({sales.id}, 0, \"\")";
    // One report may leave work to either server, while the other one selects everything itself.
    const Report helped = listOf(chance.oneIn(2) ? sqlite : postgres, id), plain = listOf(sqlite, id);
    letServerHelp(helped, true, false);
    letServerHelp(plain, false, false);
    for (int attempt = 0; attempt < 4; ++attempt) {
      const std::string formula = randomCondition(chance, 3);
      CAPTURE(formula);
      std::string expected;
      const auto find = [&] {
        // Finds what is right without any selection: a formula prints the number only where the
        // condition is true, for each record of the whole table.
        expected = marked(pagesOf(listOf(sqlite, "if " + formula + " then " + id)), "#");
      };
      // A condition that fails when it is evaluated says nothing about selecting, so another one
      // is drawn.
      if (!failureOf(find).empty()) continue;
      for (const Report& report : {helped, plain}) {
        // Both reports keep their records from the attempt before, which the new formula must not
        // be misled by.
        report.setRecordSelectionFormula(formula);
        CHECK(marked(pagesOf(report), "#") == expected);
      }
    }
  });
}

TEST_CASE("No report depends on which of its tables lie in files") {
  const SampleDatabase shop(BackEnd::Sqlite, randomShop(BackEnd::Sqlite)),
      mixed(BackEnd::Sqlite, randomShop(BackEnd::Sqlite)),
      files(BackEnd::Sqlite, randomShop(BackEnd::Sqlite));
  // Two tables lie in files in both databases, and the sales in only one of them. So a report may
  // join a file with a server's table.
  for (const SampleDatabase* each : {&mixed, &files}) {
    putInFile(*each, "people", "NAME C(20); BORN I; FACE G");
    putInFile(*each, "capitals", "COUNTRY C(20); CAPITAL C(20)");
  }
  // The columns come in another order than in the database, and with another code page than the
  // usual one.
  putInFile(
      files, "sales",
      "COUNTRY C(20) null; CAUSE I null; STOCK I null; NAME C(20); ID I; PRICE N(8,2); PIECES I; DAY D; "
      "SENT T; PAID L; NOTE C(200); HTML C(200); RTF M; DUE D",
      "cp850");
  const Application application = Application::create();
  forEachReportSeed([&](uint32_t seed) {
    const Report plain = RandomReport::design(application, shop, seed).report;
    const std::vector<std::string> pages = lowerCase(pagesOf(plain));
    const bool hasExpressions = plain.SQLExpressionFields().Count() > 0;  // which need a server
    for (const bool usesIndex : {false, true}) {
      // Reports with SQL expressions and those of odd seeds keep their sales in the database; the
      // others read only files.
      const Report report =
          RandomReport::design(application, hasExpressions || seed % 2 ? mixed : files, seed).report;
      letServerHelp(report, usesIndex, usesIndex);
      CHECK(difference(lowerCase(pagesOf(report)), pages) == "");
    }
  });
}

TEST_CASE("No report depends on whether it reads its tables through a dictionary") {
  const SampleDatabase shop(BackEnd::Sqlite, randomShop(BackEnd::Sqlite)),
      described(BackEnd::Sqlite, randomShop(BackEnd::Sqlite));
  described.execute(
      "CREATE UNIQUE INDEX by_name ON people(name); CREATE UNIQUE INDEX by_country ON capitals(country)");
  DictionaryMaker dictionary;
  dictionary.path = dictionaryBeside(described);
  // Described table by table, then joined in one view, then written. The reports are designed only
  // after the file is there.
  for (const char* table : {"sales", "people", "capitals"})
    dictionary.addServerTable(table, sqliteLogOn(described.server()));
  dictionary.addViewOfAll(
      {{"sales.name", "people.name"}, {"sales.country", "capitals.country", SQLJoinType::LeftOuter}});
  dictionary.write();
  const Application application = Application::create();
  forEachReportSeed([&](uint32_t seed) {
    const std::vector<std::string> pages =
        lowerCase(pagesOf(RandomReport::design(application, shop, seed).report));
    for (const bool usesIndex : {false, true}) {
      // The expected pages come from a database without a dictionary, the others from the one
      // beside which it was written.
      const Report report = RandomReport::design(application, described, seed).report;
      letServerHelp(report, usesIndex, usesIndex);
      CHECK(difference(lowerCase(pagesOf(report)), pages) == "");
    }
  });
}

// Also after the same changes, and where some tables are read as such.
TEST_CASE("No report depends on whether it reads its tables through commands") {
  const SampleDatabase sqlite(BackEnd::Sqlite, randomShop(BackEnd::Sqlite)),
      postgres(BackEnd::Postgres, randomShop(BackEnd::Postgres));
  const Application application = Application::create();
  const PostgresLogOn logOn(postgres);
  forEachReportSeed([&](uint32_t seed) {
    const SampleDatabase& shop = seed % 2 ? sqlite : postgres;
    const auto design = [&](bool hasCommands) {
      // Both designs begin with the same sequence, so they make the same choices apart from the
      // commands.
      Chance chance(seed);
      const bool all = chance.oneIn(2);
      commandFor = nullptr;  // An earlier design may have failed.
      if (hasCommands)
        commandFor = [all, chance](const std::string& table) mutable {
          // Ends that a query must bear when it is used inside another one: a comment, a
          // semicolon, and a condition of its own.
          constexpr const char* kEnds[] = {"", " -- all", ";", " AS t WHERE 1 = 1"};
          return all || !chance.oneIn(3) ? "SELECT * FROM " + table + chance.any(kEnds) : "";
        };
      const Report report = seed % 4 < 2 ? RandomReport::design(application, shop, seed).report
                                         : groupedReport(application, shop, seed);
      // The hook is shared by all designs, so it is taken away as soon as this one is ready.
      commandFor = nullptr;
      // Null for records with five pieces or fewer, so a group by it also has one for nulls.
      report.SQLExpressionFields().Add("Case", "CASE WHEN sales.pieces > 5 THEN sales.name END");
      band(report, "D", kLine).AddFieldObject("{%Case}", 9000, 0);
      if (chance.oneIn(3))
        report.AddGroup(0, report.SQLExpressionFields().GetItemByName("Case"), vrGCAnyValue,
                        vrAscendingOrder);
      report.setEnableSelectDistinctRecords(all &&
                                            chance.oneIn(2));  // not where tables lie in several places
      // Seeds that three divides get no help, and the others get both kinds.
      letServerHelp(report, seed % 3, seed % 3);
      return report;
    };
    const Report plain = design(false), commanded = design(true);
    CHECK(difference(pagesOrFailure(commanded), pagesOrFailure(plain)) == "");
    std::string changes, refusals[2];
    // The plain report goes first, into the first place. The last name of the change is kept only
    // to be shown.
    for (const Report* report : {&plain, &commanded})
      refusals[report == &commanded] = failureOf([&] { changes = changeRandomly(*report, seed); });
    CAPTURE(changes);
    CHECK(refusals[0] == refusals[1]);
    CHECK(difference(pagesOrFailure(commanded), pagesOrFailure(plain)) == "");
  });
  // A design that has failed in the last report may have left it set.
  commandFor = nullptr;
}

TEST_CASE("A changed subreport shows the same as a new one") {
  Together together;
  // The last change discards what has been read.
  forEachSeed({1, 2, 27},
              [&](uint32_t seed) { CHECK(failureOf([&] { together.checkSubreport(seed); }) == ""); });
}

TEST_CASE("Whatever somebody designs between two looks, a report shows what its design says") {
  Together together;
  forEachSeed({1, 2, 3}, [&](uint32_t seed) { CHECK(failureOf([&] { together.checkDesign(seed); }) == ""); });
}

TEST_CASE("What has left a report after a run chooses none of its records") {
  Together together;
  forEachReportSeed([&](uint32_t seed) { together.checkRemovals(seed); });
}

TEST_CASE("A report that has followed its changed tables shows the same as a new one") {
  Together together;
  forEachReportSeed([&](uint32_t seed) { together.checkNewTables(seed); });
}

TEST_CASE("A report follows columns that get other names") {
  Together together;
  forEachReportSeed([&](uint32_t seed) { together.checkRenamedColumns(seed); });
}

TEST_CASE("A report that has moved to another server shows the same as a new one") {
  Together together;
  forEachReportSeed([&](uint32_t seed) { together.checkMoves(seed); });
}

TEST_CASE("After a cancel, the next run is whole") {
  Together together;
  // With the second, all records are read after some were shown.
  forEachSeed({1, 326}, [&](uint32_t seed) { CHECK(failureOf([&] { together.checkCancels(seed); }) == ""); });
  DialogScript::failures();  // Nobody wants to go on with the records read so far.
}

TEST_CASE("A changed report that selects by what a formula counts shows the same as a new one") {
  Together together;
  // The first selection rests on how many records were counted before, the second on the record
  // alone.
  for (const char* selection : {"{@Tally} mod 3 <> 1", "{@Rest} <> 1"})
    forEachSeed({6, 68, 80}, [&](uint32_t seed) {
      CHECK(failureOf([&] { together.checkCounts(seed, selection); }) == "");
    });
}

TEST_CASE("A report with its data shows each group with its own records in any region") {
  Together together;
  forEachSeed({1, 53}, [&](uint32_t seed) { CHECK(failureOf([&] { together.checkRegions(seed); }) == ""); });
}

TEST_CASE("Several threads can work at once, each with reports of its own") {
  Together together;
  forEachReportSeed([&](uint32_t seed) { together.checkThreads(seed); });
}

TEST_CASE("A report in the older format shows the same") {
  Together together;
  forEachReportSeed([&](uint32_t seed) { together.checkOlderFormat(seed); });
}

static void checkGroupsOfServer(BackEnd server, std::vector<uint32_t> seeds) {
  Together together;
  int reports = 0, grouped = 0;
  forEachSeed(std::move(seeds), [&](uint32_t seed) {
    ++reports;
    // An exception adds nothing to the number of grouped reports and is recorded as a failure of
    // its own.
    CHECK(failureOf([&] { grouped += together.checkGroups(server, seed); }) == "");
  });
  if (areSeedsAsked()) fprintf(stderr, "The server has grouped %d of %d reports.\n", grouped, reports);
  // At least half of the chosen reports must have been grouped by the server: with four reports,
  // two are enough. Seeds that somebody asks for may fall short of it.
  CHECK((areSeedsAsked() || grouped * 2 >= reports));  // Others tell nothing of its groups.
}

// The first two open groups whose names differ in blanks. The others need all records: one shows no total
// twice, and one counts the records in hidden groups.
TEST_CASE("Groups that SQLite forms show the same as those of all records") {
  checkGroupsOfServer(BackEnd::Sqlite, {18, 36, 12, 8020348});
}

// One of them tells "İ" from "i".
TEST_CASE("Groups that PostgreSQL forms show the same as those of all records") {
  checkGroupsOfServer(BackEnd::Postgres, {18, 73});
}

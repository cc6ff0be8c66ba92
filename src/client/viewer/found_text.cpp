/*
 * Searches the text of one page, object by object, and returns where each match stands. For an
 * object, the texts of its lines are joined into one string, with a note of which characters came
 * from which text. A match in that string is turned back through these notes into rectangles, one
 * for each text it touches. Subreports are searched like the page itself, and the matches are
 * sorted once at the end.
 */
#include "client/viewer/found_text.h"

#include <algorithm>

#include "framework/base/text.h"
#include "output/content/page_fonts.h"
#include "platform/draw/scripts.h"
#include "values/layout.h"

namespace vr::client {
namespace {

// Keeps a reference to the text sought, which must outlive it. Its places are moved out at the
// end, so it serves for one search.
class PageSearch {
 public:
  PageSearch(const PageContent& page, const std::string& text) : text_(text) {
    for (const PageFont& font : page.fonts) fonts_.Add(font);
  }

  void search(const PageSheet& sheet) {
    for (const PageSection& section : sheet.sections)
      for (const PageObject& object : section.objects) {
        if (!object.shown) continue;
        search(object);
        for (const PageSheet& subreport : object.subreport) search(subreport);
      }
  }

  std::vector<TextPlace> TakePlaces() {
    std::ranges::stable_sort(
        places_, {}, [](const TextPlace& place) { return std::pair(place.front().top, place.front().left); });
    return std::move(places_);
  }

 private:
  // A text of a line, and where it begins among all characters of its object.
  struct Piece {
    const PageLine* line;
    const PageText* text;
    int32_t from = 0, to = 0;
  };

  // Lines that a new paragraph begins are sought with a blank between them. A word that is wider than its
  // box goes on in the next line without one.
  void search(const PageObject& object) {
    // For lines "wonder" and "ful", the first pass sees "wonder ful" and misses "wonderful"; the
    // second sees "wonderful". It runs only if the first found nothing, so no match is listed
    // twice.
    if (!search(object, /*separatesLines=*/true)) search(object, /*separatesLines=*/false);
  }

  bool search(const PageObject& object, bool separatesLines) {
    std::string whole;
    std::vector<Piece> pieces;
    int32_t length = 0;
    const auto addBlank = [&] {
      // No blank at the start or after another one, so that a single blank in the text sought
      // matches.
      if (whole.empty() || whole.ends_with(' ')) return;
      whole += ' ';
      ++length;
    };
    for (const PageLine& line : object.lines) {
      if (separatesLines) addBlank();
      const size_t first = pieces.size();
      for (const PageText& text : line.texts) pieces.push_back({&line, &text});
      std::ranges::stable_sort(std::span(pieces).subspan(first), {},
                               [](const Piece& piece) { return piece.text->place; });
      uint32_t tabs = 0;
      for (Piece& piece : std::span(pieces).subspan(first)) {
        if (std::exchange(tabs, piece.text->tabs) != piece.text->tabs) addBlank();
        piece.from = length;
        whole += piece.text->text;
        piece.to = length += QMString::GetLength(piece.text->text);
      }
    }
    const size_t placesBefore = places_.size();
    const int32_t wanted = QMString::GetLength(text_);
    // The search sets `at` to the match. Going on by one character also finds matches that
    // overlap.
    for (int32_t at = 0; FLFindText(whole, text_, at, {.caseSensitive = false, .wholeWord = false}); ++at) {
      TextPlace place;
      for (const Piece& piece : pieces)
        if (piece.from < at + wanted && at < piece.to)
          place.push_back(placeIn(object, piece, std::max(at - piece.from, 0),
                                  std::min(at + wanted, piece.to) - piece.from));
      // A match on nothing but an added blank touches no piece. Leaving it out keeps `front()`
      // valid in the sort.
      if (!place.empty()) places_.push_back(std::move(place));
    }
    return places_.size() > placesBefore;
  }

  // Shaped letters are not cut, and a turned line is not followed.
  Rect placeIn(const PageObject& object, const Piece& piece, int32_t from, int32_t to) const {
    const PageText& text = *piece.text;
    const LogicalFont* font = fonts_[text.font];
    if (object.rotation || !font) return object.rect;
    int32_t left = text.x, right = text.x + text.width;
    if (!needsShaping(text.text)) {
      // The right edge comes first, while `left` is still the start of the whole text.
      right = left + fonts_.GetWidth(text.font, QMString::Mid(text.text, 0, to));
      left += fonts_.GetWidth(text.font, QMString::Mid(text.text, 0, from));
    }
    const int32_t top = piece.line->baseline - font->GetMetrics().ascent;
    const Rect place{left, top, right, top + font->GetMetrics().height};
    const Rect shown = place.intersected(object.textBox);
    return shown.empty() ? object.rect : shown;
  }

  const std::string& text_;
  PageFonts fonts_;
  std::vector<TextPlace> places_;
};

}  // namespace

std::vector<TextPlace> FindOnPage(const PageContent& page, const std::string& text) {
  if (text.empty()) return {};
  PageSearch search(page, text);
  search.search(page);
  return search.TakePlaces();
}

}  // namespace vr::client

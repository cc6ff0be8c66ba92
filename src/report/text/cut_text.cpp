#include "report/text/cut_text.h"

#include "report/text/line_runs.h"
#include "values/shortened_text.h"

namespace vr {
namespace {

constexpr char kBlanks[] = " \t\r\n";

struct LinePosition {
  int32_t paragraph = 0;
  uint32_t line = 0;
};
struct TextEnd {
  size_t element = 0, offset = 0;
};

bool hasLettersFrom(const RDParagraphArray& text, int32_t paragraph, TextEnd from) {
  for (; paragraph < text.GetSize(); ++paragraph, from = {}) {
    const auto& elements = text[paragraph]->GetElements();
    for (; from.element < elements.size(); from = {from.element + 1})
      if (HasLetters(std::string_view(elements[from.element]->GetText()).substr(from.offset))) return true;
  }
  return false;
}

TextEnd startOf(const RDParagraph& paragraph, uint32_t line) {
  const TextPlace& start = paragraph.GetLineStart(line).start;
  return {start.element, start.offset};
}

// Where the letters of a line end: above the last quarter of its height. What a wide line spacing adds does
// not count.
int64_t bottomOfLetters(const RDParagraph& paragraph, uint32_t line) {
  const int32_t top = paragraph.GetLineTop(line), spaced = paragraph.GetLineTop(line + 1) - top;
  const int32_t own = paragraph.GetLineStart(line + 1).bottom - paragraph.GetLineStart(line).bottom;
  return int64_t(top) + std::min(spaced, own) * int64_t(3) / 4;
}

// The last line that is shown, if letters are lost behind it.
std::optional<LinePosition> findCut(const RDParagraphArray& text, LineRoom room, uint32_t mostLines) {
  std::optional<LinePosition> last;
  uint32_t count = 0;
  int64_t top = 0;
  for (int32_t i = 0; i < text.GetSize(); ++i) {
    const RDParagraph& paragraph = *text[i];
    for (uint32_t line = 0; line < paragraph.GetLineCount(); ++line, ++count) {
      const bool fits = (!mostLines || count < mostLines) &&
                        (room.fillAll || top + bottomOfLetters(paragraph, line) <= room.height);
      if (last && !fits) return hasLettersFrom(text, i, startOf(paragraph, line)) ? last : std::nullopt;
      last = {i, line};
    }
    const LineList* lines = paragraph.GetLines();
    if (!last || !lines) return {};
    // A right-aligned text that is kept on one line loses its beginning (line_breaker.cpp).
    const bool lacksBeginning = lines->clipped && lines->records.front().start.offset;
    if (!lines->finished)
      return lacksBeginning || hasLettersFrom(text, i, startOf(paragraph, paragraph.GetLineCount()))
                 ? last
                 : std::nullopt;
    top += paragraph.GetHeight();
  }
  return {};
}

// How far the text goes that fits into the width together with "…".
TextEnd fillLine(const RDParagraph& paragraph, TextEnd from, int64_t width) {
  const auto& elements = paragraph.GetElements();
  for (;; from = {from.element + 1}) {
    const RDParagraphElement& element = *elements[from.element];
    const std::string& text = element.GetText();
    const size_t end = std::min(text.find_first_of("\r\n", from.offset), text.size());
    const LogicalFont* font = element.GetFontColour().GetFont();
    const int64_t mark = element.HasFixedPitch() ? element.GetCharacterSpacing()
                         : font                  ? font->GetAdvances().width(kEllipsis)
                                                 : 0;
    const auto begin = uint32_t(from.offset);
    const size_t fitting =
        begin < end && width > mark ? element.FitFromStart(begin, uint32_t(end), width - mark) : begin;
    if (fitting < text.size() || from.element + 1 == elements.size()) return {from.element, fitting};
    width -= element.TextWidth(begin, uint32_t(end));
  }
}

TextEnd withoutBlanksAtEnd(const RDParagraph& paragraph, TextEnd end) {
  while (true) {
    const std::string_view text = paragraph.GetElement(end.element).GetText();
    end.offset = text.substr(0, end.offset).find_last_not_of(kBlanks) + 1;
    if (end.offset || !end.element) return end;
    --end.element;
    end.offset = paragraph.GetElement(end.element).GetText().size();
  }
}

// A run that looks like the element.
Ref<RDTextElement> runLike(const RDParagraphElement& element, std::string text) {
  auto run = makeRef<RDTextElement>(std::move(text), element.GetFontColour());
  run->SetCharacterSpacing(element.GetCharacterSpacing());
  run->fieldValue = element.IsFieldValueText();
  return run;
}

// The text up to that place in one of its paragraphs.
Ref<RDParagraphArray> endAt(const RDParagraphArray& text, int32_t index, TextEnd cut) {
  auto result = makeRef<RDParagraphArray>();
  for (int32_t i = 0; i < index; ++i) result->Add(text[i]->Share());
  const RDParagraph& paragraph = *text[index];
  const TextEnd end = withoutBlanksAtEnd(paragraph, cut);
  RDParagraph& last = result->Add(std::make_unique<RDParagraph>(paragraph.GetOwner(), paragraph.GetFormat()));
  for (size_t i = 0; i < end.element; ++i) last.AddElement(paragraph.GetElements()[i]);
  const RDParagraphElement& element = paragraph.GetElement(end.element);
  std::string shown = element.GetText().substr(0, end.offset);
  if (hasLettersFrom(text, index, cut)) shown += kEllipsis;
  last.AddElement(runLike(element, std::move(shown)));
  return result;
}

std::unique_ptr<RDParagraph> restOf(const RDParagraph& paragraph, TextEnd from) {
  if (!from.element && !from.offset) return paragraph.Share();
  ParagraphFormat format = paragraph.GetFormat();
  format.firstLineIndent = 0;
  auto rest = std::make_unique<RDParagraph>(paragraph.GetOwner(), std::move(format));
  const auto& elements = paragraph.GetElements();
  const RDParagraphElement& first = *elements[from.element];
  rest->AddElement(runLike(first, first.GetText().substr(from.offset)));
  for (size_t i = from.element + 1; i < elements.size(); ++i) rest->AddElement(elements[i]);
  return rest;
}

// What follows the start of that line stands on it, in one font: a larger one would be as high as two lines.
Ref<RDParagraphArray> joinedFrom(uint32_t line, const RDParagraphArray& text) {
  auto result = makeRef<RDParagraphArray>();
  int32_t index = 0;
  for (; line >= text[index]->GetLineCount(); ++index) {
    line -= text[index]->GetLineCount();
    result->Add(text[index]->Share());
  }
  const RDParagraph& paragraph = *text[index];
  RDParagraph& last = result->Add(std::make_unique<RDParagraph>(paragraph.GetOwner(), paragraph.GetFormat()));
  if (paragraph.GetElements().empty()) return result;
  const TextEnd start = startOf(paragraph, line);
  for (size_t i = 0; i < start.element; ++i) last.AddElement(paragraph.GetElements()[i]);

  const RDParagraphElement& first = paragraph.GetElement(start.element);
  std::string rest;
  for (TextEnd from = start; index < text.GetSize(); ++index, from = {}) {
    const auto& elements = text[index]->GetElements();
    for (; from.element < elements.size(); from = {from.element + 1})
      rest += elements[from.element]->GetText().substr(from.offset);
    rest += '\n';
  }
  std::string joined = first.GetText().substr(0, start.offset);
  for (size_t at = 0; (at = rest.find_first_not_of("\r\n", at)) != rest.npos;) {
    const size_t end = rest.find_first_of("\r\n", at);
    joined.append(at ? " " : "").append(rest, at, end - at);
    at = end;
  }
  last.AddElement(runLike(first, std::move(joined)));
  return result;
}

}  // namespace

bool ShowsAll(const RDParagraphArray& text, LineRoom room, uint32_t mostLines) {
  return !findCut(text, room, mostLines);
}

Ref<RDParagraphArray> MarkIfCut(const RDParagraphArray& text, LineRoom room, uint32_t mostLines) {
  if (room.fillAll && !mostLines) return nullptr;
  const std::optional<LinePosition> last = findCut(text, room, mostLines);
  if (!last) return nullptr;
  const RDParagraph& paragraph = *text[last->paragraph];
  const ParagraphFormat& format = paragraph.GetFormat();
  const TextEnd start = paragraph.GetLines()->clipped ? TextEnd{} : startOf(paragraph, last->line);
  int64_t width = int64_t(room.width) - format.leftIndent - format.rightIndent -
                  (paragraph.StartsAfterBreak(last->line) ? format.firstLineIndent : 0);
  // Words are rounded one by one, and tabs have a width that is known only now: it may take several tries.
  for (int64_t less = 20;; width -= less, less *= 2) {
    const Ref<RDParagraphArray> marked = endAt(text, last->paragraph, fillLine(paragraph, start, width));
    marked->BreakAllParagraphs(room);
    if (width <= 0 || ShowsAll(*marked, room, mostLines)) return marked;
  }
}

// Both texts have the same runs up to the mark.
Ref<RDParagraphArray> WholeTextFrom(LineRange shown, const RDParagraphArray& marked,
                                    const RDParagraphArray& whole) {
  int32_t index = 0;
  uint32_t line = shown.first;
  for (; line >= marked[index]->GetLineCount(); ++index) line -= marked[index]->GetLineCount();
  auto result = makeRef<RDParagraphArray>();
  result->Add(restOf(*whole[index], line ? startOf(*marked[index], line) : TextEnd{}));
  while (++index < whole.GetSize()) result->Add(whole[index]->Share());
  result->BreakAllParagraphs({INT32_MAX});
  const uint32_t room = shown.limit - shown.first;
  if (result->GetTotalLineCount() <= room) return result;
  result = joinedFrom(room - 1, *result);
  result->BreakAllParagraphs({INT32_MAX});
  return result;
}

}  // namespace vr

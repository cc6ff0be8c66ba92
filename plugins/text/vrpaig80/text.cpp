/*
 * Holds a text as paragraphs of runs and keeps the begins of paragraphs, their cached lines and
 * the use counts of embeds in step with it. Reading turns an offset into a paragraph and an offset
 * within it, then walks the runs. Changing builds a Piece first: type makes one from plain text
 * and pastes it, while restyle and reformat copy a range and alter the copy. Then exchange splices
 * the piece in, updates paragraphs_, begins_, lines_ and size_ together, and answers with what
 * stood there.
 */
#include "plugins/text/vrpaig80/text.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "platform/base/text.h"

namespace vr::textEngine {
namespace {

size_t bytesOf(std::string_view text, int32_t characters) {
  size_t at = 0;
  for (; characters > 0 && at < text.size(); --characters) nextCharacter(text, at);
  return at;
}
size_t bytesOf(const Run& run, int32_t characters) {
  // As many bytes as characters means one byte for each, so the offset needs no walk. An embed has
  // characters but no text, and the walk gives 0 for it.
  return run.text.size() == size_t(run.characters) ? size_t(characters) : bytesOf(run.text, characters);
}

Run partOf(const Run& run, int32_t begin, int32_t end) {
  if (run.embed || (!begin && end == run.characters)) return run;
  const size_t from = bytesOf(run, begin), to = bytesOf(run, end);
  return {run.text.substr(from, to - from), run.style, nullptr, end - begin};
}

// An embed belongs to the part in which it begins.
Paragraph partOf(const Paragraph& whole, int32_t begin, int32_t end) {
  Paragraph part{whole.format, {}, whole.end};
  int32_t at = 0;
  for (const Run& run : whole.runs) {
    // The range as seen from this run. With runs of 3 and 4 characters, the range 2 to 5 takes 2
    // to 3 of the first and 0 to 2 of the second.
    const int32_t from = std::max(begin - at, 0), to = std::min(end - at, run.characters);
    // An embed is taken whole even if the range ends inside it, so a part can be longer than the
    // range asked for.
    if (from < to && !(run.embed && from)) part.runs.push_back(partOf(run, from, to));
    at += run.characters;
  }
  return part;
}

// Takes the runs behind the offset off the paragraph.
std::vector<Run> takeFrom(Paragraph& paragraph, int32_t offset) {
  std::vector<Run>& runs = paragraph.runs;
  // The loop stops with offset at 0 between two runs, or below 0 within the last one passed. With
  // runs of 3 and 4 characters, offset 5 ends at -2: the last two characters of the second run lie
  // behind. An embed that is cut this way stays in front.
  size_t first = 0;
  while (first < runs.size() && offset > 0) offset -= runs[first++].characters;
  std::vector<Run> taken;
  if (offset < 0 && !runs[first - 1].embed) {
    Run& cut = runs[first - 1];
    taken.push_back(partOf(cut, cut.characters + offset, cut.characters));
    // The part taken is the tail of the run, so its size in bytes is what the run must lose.
    cut.text.resize(cut.text.size() - taken[0].text.size());
    cut.characters += offset;
  }
  const auto rest = runs.begin() + std::ptrdiff_t(first);
  taken.insert(taken.end(), std::make_move_iterator(rest), std::make_move_iterator(runs.end()));
  runs.erase(rest, runs.end());
  return taken;
}

// The page has one font for both, whatever family a pasted text names with it.
bool lookAlike(const StyleRef& a, const StyleRef& b) {
  if (a == b) return true;
  // Only pitchAndFamily is evened out; a different charSet still parts two runs. When append joins
  // them, the style of the earlier run stays.
  CharacterStyle look = a->look;
  look.pitchAndFamily = b->look.pitchAndFamily;
  return look == b->look;
}

void appendAll(Paragraph& to, std::vector<Run> runs) {
  for (Run& run : runs) append(to, std::move(run));
}

// Puts the new elements where some others were.
template <class Element>
void replace(std::vector<Element>& all, size_t first, size_t removed, std::vector<Element> added) {
  // Overwrites as many elements as both sides have, then erases the surplus or inserts the
  // remainder. With 3 removed and 1 added, one is overwritten and two are erased.
  const size_t kept = std::min(removed, added.size());
  const auto from = added.begin() + std::ptrdiff_t(kept);
  const auto rest = std::move(added.begin(), from, all.begin() + std::ptrdiff_t(first));
  if (removed > kept) all.erase(rest, rest + std::ptrdiff_t(removed - kept));
  if (added.size() > kept)
    all.insert(rest, std::make_move_iterator(from), std::make_move_iterator(added.end()));
}

template <class Action>
void forEachEmbed(const std::vector<Paragraph>& paragraphs, Action action) {
  for (const Paragraph& paragraph : paragraphs)
    for (const Run& run : paragraph.runs)
      if (run.embed) action(*run.embed);
}

void countUses(const std::vector<Paragraph>& paragraphs) {
  forEachEmbed(paragraphs, [](Embed& embed) { ++embed.record.uses; });
}
void forgetUses(const std::vector<Paragraph>& paragraphs) {
  forEachEmbed(paragraphs, [](Embed& embed) {
    // The element goes back as soon as no text shows the embed, though an undo step or a copy may
    // still hold the Embed itself.
    if (!--embed.record.uses) embed.releaseElement();
  });
}

}  // namespace

void Embed::releaseElement() {
  if (!record.element || !callback) return;
  EngineRect nowhere{};
  callback(nullptr, &record, 0, EngineEmbedCommand::Dispose, 0, &nowhere, 0);
  // The destructor calls this again, and the null keeps the callback from being told twice.
  record.element = nullptr;
}

int32_t lengthOf(const Paragraph& paragraph) {
  int32_t length = 0;
  for (const Run& run : paragraph.runs) length += run.characters;
  return length;
}

void append(Paragraph& paragraph, Run run) {
  Run* last = paragraph.runs.empty() ? nullptr : &paragraph.runs.back();
  if (!last || last->embed || run.embed || !lookAlike(last->style, run.style)) {
    // Dropping a run of no characters here keeps empty runs out of the paragraph.
    if (run.characters) paragraph.runs.push_back(std::move(run));
    return;
  }
  last->text += run.text;
  last->characters += run.characters;
}

int32_t Piece::size() const {
  // Breaks lie only between paragraphs: two of 3 and 0 characters make 4. The max keeps a piece
  // without paragraphs at 0 instead of -1.
  int32_t size = std::max(int32_t(paragraphs.size()) - 1, 0);
  for (const Paragraph& paragraph : paragraphs) size += lengthOf(paragraph);
  return size;
}

Piece pieceOf(std::string_view text, const StyleRef& style, const ParagraphStyleRef& format) {
  std::string repaired;
  // text is only a view, so repaired has to hold the mended bytes until the loop is done.
  if (!isValidText(text)) text = repaired = repairText(text);
  Piece piece;
  while (true) {
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    Paragraph& paragraph = piece.paragraphs.emplace_back(Paragraph{format, {}, style});
    const std::string_view line = text.substr(0, end);
    append(paragraph, {std::string(line), style, nullptr, int32_t(characterCount(line))});
    // A break at the very end leaves an empty rest, which still becomes a paragraph: "ab\r" gives
    // "ab" and an empty one.
    if (end == text.size()) return piece;
    text.remove_prefix(end + (text.substr(end).starts_with("\r\n") ? 2 : 1));
  }
}

Range Selection::range() const {
  return {std::min(anchor, caret), std::max(anchor, caret)};
}

// The three vectors run parallel and start with one entry each, for the single empty paragraph.
// Its lines have room -1, so they count as not yet made.
Text::Text(StyleRef style, ParagraphStyleRef format)
    : paragraphs_{{std::move(format), {}, std::move(style)}}, begins_{0}, lines_(1) {}

Text::~Text() {
  forgetUses(paragraphs_);
}

// ---- Reading

Place Text::placeOf(int32_t offset) const {
  offset = std::clamp(offset, 0, size_);
  // Finds the first paragraph that begins behind the offset and steps back one; begins_[0] is 0,
  // so there is one to step back to. With begins 0 and 4, offset 3 is the break of the first
  // paragraph and 4 the start of the second.
  const auto next = std::ranges::upper_bound(begins_, offset);
  return {size_t(next - begins_.begin()) - 1, offset - *std::prev(next)};
}

Range Text::rangeOf(size_t paragraph) const {
  return {begins_[paragraph], paragraph + 1 < begins_.size() ? begins_[paragraph + 1] : size_};
}

std::string Text::textIn(Range range) const {
  std::string text;
  for (const Piece piece = copy(range); const Paragraph& paragraph : piece.paragraphs) {
    if (&paragraph != &piece.paragraphs.front()) text += '\r';
    for (const Run& run : paragraph.runs) text += run.text;
  }
  return text;
}

char32_t Text::characterAt(int32_t offset) const {
  if (offset < 0 || offset >= size_) return 0;
  Place place = placeOf(offset);
  for (const Run& run : paragraphs_[place.paragraph].runs) {
    if (place.offset < run.characters) {
      size_t at = bytesOf(run, place.offset);
      return run.embed ? 0 : nextCharacter(run.text, at);
    }
    place.offset -= run.characters;
  }
  // The offset is within the text but behind all runs of its paragraph, so it is the break.
  return '\r';
}

Piece Text::copy(Range range) const {
  // A range whose end lies before its begin is taken as empty at its begin.
  const Place first = placeOf(range.begin), last = placeOf(std::max(range.begin, range.end));
  Piece piece;
  for (size_t i = first.paragraph; i <= last.paragraph; ++i)
    piece.paragraphs.push_back(partOf(paragraphs_[i], i == first.paragraph ? first.offset : 0,
                                      i == last.paragraph ? last.offset : lengthOf(paragraphs_[i])));
  return piece;
}

StyleRef Text::styleAt(int32_t offset) const {
  Place place = placeOf(offset);
  const Paragraph& paragraph = paragraphs_[place.paragraph];
  for (const Run& run : paragraph.runs) {
    // The <= gives a boundary to the run before it: with runs of 3 and 4 characters, offset 3 has
    // the style of the first and 4 that of the second. Only a paragraph without runs gets past the
    // loop.
    if (place.offset <= run.characters) return run.style;
    place.offset -= run.characters;
  }
  return paragraph.end;
}

const ParagraphStyleRef& Text::formatAt(int32_t offset) const {
  return paragraphs_[placeOf(offset).paragraph].format;
}

StyleRef Text::typingStyle() const {
  if (selection.typing) return selection.typing;
  const Range selected = selection.range();
  // styleAt looks at the character before an offset, so the first selected one is asked for at
  // begin + 1. If that one is a break, begin + 1 would already be in the next paragraph.
  if (selected.empty() || characterAt(selected.begin) == '\r') return styleAt(selected.begin);
  return styleAt(selected.begin + 1);
}

Text::FoundEmbed Text::nextEmbed(int32_t from) const {
  for (size_t i = placeOf(from).paragraph; i < paragraphs_.size(); ++i) {
    int32_t offset = begins_[i];
    for (const Run& run : paragraphs_[i].runs) {
      if (run.embed && offset >= from) return {run.embed, offset};
      offset += run.characters;
    }
  }
  return {};
}

std::vector<Text::FoundEmbed> Text::embedsIn(Range range) const {
  std::vector<FoundEmbed> found;
  // An embed at 4 lies in a range that ends at 6, but not in one that ends at 5. They come in
  // rising order, so the first that reaches too far ends the search.
  for (FoundEmbed next = nextEmbed(range.begin); next.embed && next.offset + kEmbedCharacters <= range.end;
       next = nextEmbed(next.offset + kEmbedCharacters))
    found.push_back(next);
  return found;
}

std::pair<size_t, size_t> Text::paragraphsIn(Range range) const {
  const size_t first = placeOf(range.begin).paragraph;
  const Place last = placeOf(range.end);
  // The range ends where its last paragraph begins, and holds nothing of it.
  const bool onlyBegins = last.paragraph > first && !last.offset && range.end < size_;
  return {first, last.paragraph - onlyBegins};
}

// ---- Changing

void Text::select(int32_t anchor, int32_t caret) {
  const bool forwards = caret >= anchor;
  // The lower end moves backwards and the upper one forwards, so the range can only grow. If both
  // are equal, both move forwards and stay together.
  selection = {caretPlace(anchor, !forwards || anchor == caret), caretPlace(caret, forwards), nullptr};
  left_ = {};
}

void Text::selectForNow(int32_t anchor, int32_t caret) {
  // A selection without a style, a column or a direction of its own may be such a look itself. Then the one
  // before it is still to be given back.
  const bool looksElsewhere =
      !selection.typing && selection.column < 0 && selection.caret >= selection.anchor;
  const Selection left = looksElsewhere ? left_ : selection;
  const bool forwards = caret >= anchor;
  selection = {outOfEmbed(anchor, !forwards || anchor == caret), outOfEmbed(caret, forwards), nullptr};
  if (selection.range() == left.range()) selection = left;
  // Outlasts several looks in a row: if 2 to 6 was selected backwards, looks at 8 to 9 and then 12
  // to 13 still leave it here.
  left_ = left;
}

Piece Text::exchange(Range range, Piece piece) {
  const Place begin = placeOf(range.begin), end = placeOf(std::max(range.begin, range.end));
  const auto first = paragraphs_.begin() + std::ptrdiff_t(begin.paragraph);
  const auto last = paragraphs_.begin() + std::ptrdiff_t(end.paragraph);
  // Mere removal is an exchange for one empty paragraph, which joins what remains on both sides.
  // It has the format of the first and the break of the last.
  if (piece.paragraphs.empty()) piece.paragraphs.push_back({first->format, {}, last->end});
  // Must come before forgetUses below. An embed that is in both the old and the new part would
  // otherwise fall to 0 uses in between, and its element would be released.
  countUses(piece.paragraphs);
  // Measured now, because the text that stays before and behind is joined to the piece further
  // down.
  const int32_t sizeOfPiece = piece.size();

  // The back is cut off first, since both ends may be in one paragraph. Of "abcdef" with the range
  // 2 to 4, this takes "ef", the next cut takes "cd", and "ab" stays.
  std::vector<Run> behind = takeFrom(*last, end.offset);
  Piece before;
  before.paragraphs.push_back({first->format, takeFrom(*first, begin.offset), first->end});
  if (first != last)
    before.paragraphs.insert(before.paragraphs.end(), std::make_move_iterator(first + 1),
                             std::make_move_iterator(last + 1));

  Paragraph joined{piece.paragraphs.front().format, std::move(first->runs), piece.paragraphs.front().end};
  appendAll(joined, std::move(piece.paragraphs.front().runs));
  piece.paragraphs.front() = std::move(joined);
  // If the piece has one paragraph, its back is also the front just joined, and the rest of the
  // line follows it there.
  appendAll(piece.paragraphs.back(), std::move(behind));

  const size_t added = piece.paragraphs.size(), removed = before.paragraphs.size();
  replace(paragraphs_, begin.paragraph, removed, std::move(piece.paragraphs));
  replace(lines_, begin.paragraph, removed, std::vector<Lines>(added));
  // The first paragraph begins where it did, so its entry stays and one fewer is replaced on each
  // side.
  replace(begins_, begin.paragraph + 1, removed - 1, std::vector<int32_t>(added - 1));
  for (size_t i = begin.paragraph + 1; i < begin.paragraph + added; ++i)
    begins_[i] = begins_[i - 1] + lengthOf(paragraphs_[i - 1]) + 1;
  // Counts what was really taken out, which differs from the size of the range if an end of it lay
  // within an embed.
  const int32_t growth = sizeOfPiece - before.size();
  for (size_t i = begin.paragraph + added; i < begins_.size(); ++i) begins_[i] += growth;
  size_ += growth;

  left_ = {};
  forgetUses(before.paragraphs);
  return before;
}

void Text::paste(Piece piece) {
  const Range range = selection.range();
  if (range.empty() && piece.empty()) return;
  const Place begin = placeOf(range.begin), end = placeOf(range.end);
  // These refer into paragraphs_, so they must not be used after the exchange.
  const Paragraph &first = paragraphs_[begin.paragraph], &last = paragraphs_[end.paragraph];
  const bool textBefore = begin.offset, textBehind = end.offset < lengthOf(last);
  if (piece.paragraphs.empty()) piece.paragraphs.push_back({first.format, {}, typingStyle()});

  // If the last paragraph has text then, its break keeps its style. An empty one takes that of the piece, in
  // which typing goes on.
  const bool withinParagraph = piece.paragraphs.size() == 1;
  Paragraph& back = piece.paragraphs.back();
  if (textBehind) back.format = last.format;
  // Comes after the line for the back on purpose: with a single paragraph both set the same
  // format, and that of the first one wins.
  if (textBefore || (withinParagraph && textBehind)) piece.paragraphs.front().format = first.format;
  if (textBehind || !back.runs.empty() || (withinParagraph && textBefore)) back.end = last.end;

  // The caret stays there even if the text behind it goes on with the same letter: what is typed next may
  // part them, as in scripts that join consonants, and in pictures of several characters.
  const int32_t behind = range.begin + piece.size();
  exchange(range, std::move(piece));
  selection = {behind, behind, nullptr};
}

void Text::type(std::string_view text) {
  paste(pieceOf(text, typingStyle(), formatAt(selection.range().begin)));
}

void Text::restyle(Range range, const std::function<void(CharacterStyle&)>& change) {
  StyleRef known, itsChange;
  const auto changed = [&](const StyleRef& style) {
    // Neighbours often share a style, so the last answer is kept and the change is not worked out
    // again for them.
    if (style == known) return itsChange;
    CharacterStyle look = style->look;
    change(look);
    known = style;
    return itsChange = sharedStyle(look);
  };

  Piece piece = copy(range);
  // With nothing selected in a paragraph that has text, only the typing style changes. An empty
  // paragraph goes on below, where its end takes the change.
  if (range.empty() && !paragraphs_[placeOf(range.begin).paragraph].runs.empty()) {
    selection.typing = changed(typingStyle());
    return;
  }
  for (Paragraph& paragraph : piece.paragraphs) {
    // The runs are taken out and appended anew, so that those which the change has made alike
    // become one.
    for (Run& run : std::exchange(paragraph.runs, {})) {
      run.style = changed(run.style);
      append(paragraph, std::move(run));
    }
    // The break of the last paragraph lies behind the range, unless the text ends there.
    if (&paragraph != &piece.paragraphs.back() || range.empty() || range.end == size_)
      paragraph.end = changed(paragraph.end);
  }
  exchange(range, std::move(piece));
  // typingStyle prefers this to the style of the text, so a leftover would hide the new one.
  selection.typing = nullptr;
}

void Text::reformat(Range range, const std::function<void(ParagraphStyle&)>& change) {
  const auto [first, last] = paragraphsIn(range);
  // Reaches over whole paragraphs, but without the last break, so that exchange gives the new
  // formats to just these.
  const Range whole{begins_[first], begins_[last] + lengthOf(paragraphs_[last])};
  Piece piece = copy(whole);
  bool changes = false;
  for (Paragraph& paragraph : piece.paragraphs) {
    ParagraphStyle format = *paragraph.format;
    change(format);
    // If no format differs, there is no exchange, and the lines already made stay valid.
    if (format == *paragraph.format) continue;
    paragraph.format = sharedStyle(format);
    changes = true;
  }
  if (changes) exchange(whole, std::move(piece));
}

}  // namespace vr::textEngine

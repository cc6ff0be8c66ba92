#include "plugins/text/vrpaig80/undo.h"

#include <algorithm>

namespace vr::textEngine {
namespace {

// The embeds in the order in which they stand.
std::vector<EmbedRef> embedsOf(const Piece& piece) {
  std::vector<EmbedRef> embeds;
  for (const Paragraph& paragraph : piece.paragraphs)
    for (const Run& run : paragraph.runs)
      if (run.embed) embeds.push_back(run.embed);
  return embeds;
}

// The text may show the same fields by other embeds than those that the undo step's caller holds. These take
// their places again, in the same order.
void replaceEmbeds(Piece& piece, const std::vector<EmbedRef>& known) {
  if (embedsOf(piece).size() != known.size()) return;
  auto next = known.begin();
  for (Paragraph& paragraph : piece.paragraphs)
    for (Run& run : paragraph.runs)
      if (run.embed) run.embed = *next++;
}

// Gives back the elements of embeds that stand in no text any more.
void releaseUnseen(const std::vector<EmbedRef>& embeds) {
  for (const EmbedRef& embed : embeds)
    if (!embed->record.uses) embed->releaseElement();
}

}  // namespace

Range rangeOfEdit(const Text& text, EngineUndoVerb verb) {
  const Range selected = text.selection.range();
  if (verb == EngineUndoVerb::Format) {
    const auto [first, last] = text.paragraphsIn(selected);
    return {text.rangeOf(first).begin, text.rangeOf(last).begin + lengthOf(text.paragraphs()[last])};
  }
  if (!selected.empty()) return selected;
  if (verb == EngineUndoVerb::Backspace) return {text.caretPlace(selected.begin - 1, false), selected.end};
  if (verb == EngineUndoVerb::ForwardDelete) return {selected.begin, text.caretPlace(selected.end + 1, true)};
  return selected;
}

UndoStep stepFor(const Text& text, EngineUndoVerb verb) {
  const Range range = rangeOfEdit(text, verb);
  UndoStep step{range.begin, text.size() - range.end, text.copy(range), text.selection, {}, {}};
  if (verb == EngineUndoVerb::Format) {
    step.shown = embedsOf(step.before);  // A format leaves them where they are.
    for (const Text::FoundEmbed& found : text.embedsIn({0, text.size()})) step.others.push_back(found.embed);
  }
  return step;
}

std::optional<UndoStep> undo(Text& text, const UndoStep& step) {
  const Range range{step.begin, text.size() - step.behind};
  if (range.size() < 0) return {};
  UndoStep opposite{step.begin, step.behind, {}, text.selection, embedsOf(step.before), step.others};
  opposite.before = text.exchange(range, step.before);
  replaceEmbeds(opposite.before, step.shown);
  const auto within = [&](int32_t offset) {
    return std::clamp(offset, 0, text.size());
  };
  text.selection = {within(step.selection.anchor), within(step.selection.caret), step.selection.typing};

  for (const auto* embeds : {&step.shown, &step.others}) releaseUnseen(*embeds);
  return opposite;
}

}  // namespace vr::textEngine

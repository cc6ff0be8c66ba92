/*
 * Changes how fields and texts look: font, colour and spacing, the formats of paragraphs, and the
 * options of a text, in ways that can be undone. A font change reads the looks of the runs,
 * resizes the object if the new font calls for it, sets the changed looks through SetFontLooks and
 * lastly lets a text outside a cross-tab grow. A paragraph change sets the new formats and then
 * lets the text grow. Looks and formats are matched to paragraphs by position, so the text must
 * have the same paragraphs when they are set again.
 */
#include "report/commands/formats/font_commands.h"

#include <algorithm>
#include <span>
#include <tuple>

#include "framework/draw/font_manager.h"
#include "platform/base/text.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/commands/objects/move_resize.h"
#include "report/commands/text/text_room.h"
#include "report/definition/report_definition.h"
#include "report/needs/grids.h"
#include "report/objects/field_object.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

struct FontLook {
  FontKey font;
  Color colour{};
  int32_t characterSpacing = 0;
  int32_t paragraph = 0, characters = 0;  // Of a text: which paragraph (from 0), and how long the run is.
};

FontLook lookOf(const RDFontColour& look) {
  return {look.GetFont() ? look.GetFont()->GetKey() : FontKey{}, look.GetColour()};
}

// `from` and `to` count bytes.
Ref<RDParagraphElement> partOf(const RDParagraphElement& run, size_t from, size_t to) {
  auto part = makeRef<RDTextElement>(run.GetText().substr(from, to - from), run.GetFontColour());
  // The constructor takes the font and colour but not the spacing, which both parts of a cut run
  // need.
  part->SetCharacterSpacing(run.GetCharacterSpacing());
  return part;
}

// Gives a paragraph the looks that its runs had when these were read. The editor has joined runs that looked
// the same since. So each look holds for so many characters, and a run may have to be cut. `fonts` has one
// for each look.
void setLooks(RDParagraph& paragraph, std::span<const FontLook> looks, LogicalFont* const* fonts) {
  size_t next = 0, now = 0;  // The look to take next, and the present one.
  int32_t left = 0;          // characters that the present look is for
  // With looks for 3 and 2 characters and one run "abcde", the first round cuts off "abc" for the
  // first look and leaves "de" in `rest`; the second round gives that the second look.
  for (Ref<RDParagraphElement> rest : paragraph.TakeElements())
    while (rest) {
      const int32_t length = rest->GetTextLength();
      if (!left) {  // Looks without characters are those of empty runs, and only an empty run takes one.
        while (length && next + 1 < looks.size() && !looks[next].characters) ++next;
        // An empty run that meets a look with characters goes on with the present look, and the
        // one it met stays for the next run that has characters.
        if (next < looks.size() && (length || !looks[next].characters)) left = looks[now = next++].characters;
      }
      const Ref<RDParagraphElement> element = std::exchange(rest, nullptr);
      Ref<RDParagraphElement> part = element;
      // The last look holds to the end of the paragraph, and a field is never cut.
      if (left && left < length && next < looks.size() && element->IsTextElement()) {
        // The look counts characters and partOf counts bytes, so the end of the cut is found by
        // stepping over the characters one by one.
        size_t end = 0;
        for (int32_t i = 0; i < left; ++i) nextCharacter(element->GetText(), end);
        part = partOf(*element, 0, end);
        rest = partOf(*element, end, element->GetText().size());
      }
      // An uncut run may be longer than what is left: a field of 5 characters with 2 left brings
      // this to 0, and the next run asks for a new look.
      left -= std::min(left, part->GetTextLength());
      part->SetFont(fonts[now]);
      part->SetColour(looks[now].colour);
      part->SetCharacterSpacing(looks[now].characterSpacing);
      paragraph.AddElement(std::move(part));
    }
}

// The looks of a text's elements in their order; other objects have one.
class SetFontLooks : public ValueCommand<std::vector<FontLook>, ObjectCommand> {
 public:
  SetFontLooks(RDReportDocument& report, const ObjectLocation& location, std::vector<FontLook> looks)
      : ValueCommand(std::move(looks), report, kNoName, location) {}

  // Runs that look the same now are joined here and not in `set`, which also serves Undo: that gives all runs
  // back, also those that looked the same before.
  ErrorCode Do() override {
    if (auto e = ValueCommand::Do()) return e;
    if (const auto* text = dynamic_cast<RDTextObject*>(GetObject()))
      for (auto& paragraph : text->GetParagraphs()) paragraph->JoinEqualRuns();
    return 0;
  }

  static ErrorCode read(RDReportObject& object, std::vector<FontLook>& looks) {
    auto* text = dynamic_cast<RDTextObject*>(&object);
    looks.clear();
    if (!text) {
      looks.push_back(lookOf(*object.GetFontColour()));
      return 0;
    }
    if (auto e = text->ReadBackEdits()) return e;
    // The looks come out sorted by paragraph, which the searches in setInText rely on.
    for (int32_t i = 0; i < text->GetParagraphs().GetSize(); ++i)
      for (auto& element : text->GetParagraphs()[i]->GetElements()) {
        FontLook& look = looks.emplace_back(lookOf(element->GetFontColour()));
        look.characterSpacing = element->GetCharacterSpacing();
        look.paragraph = i;
        look.characters = element->GetTextLength();
      }
    return 0;
  }

 private:
  ErrorCode get(std::vector<FontLook>& looks) const override {
    RDReportObject* object = nullptr;
    if (auto e = findObject(object)) return e;
    return read(*object, looks);
  }

  ErrorCode set(const std::vector<FontLook>& looks) override {
    RDReportObject* object = nullptr;
    if (auto e = findObject(object)) return e;
    // All fonts are found before the object is touched, so a missing one leaves it as it was.
    std::vector<LogicalFont*> fonts;
    for (const FontLook& look : looks) {
      fonts.push_back(GetReportDefinition().GetFontManager()->GetFont(look.font));
      if (!fonts.back()) return QMSetError(error::memoryFull);
    }
    auto* text = dynamic_cast<RDTextObject*>(object);
    // Other objects use the first look, so the list must not be empty for them; `read` gives them
    // one.
    if (auto e = text ? setInText(*text, looks, fonts) : setInObject(*object, looks[0], fonts[0])) return e;
    object->RefreshTextProxy();
    return 0;
  }

  ErrorCode setInObject(RDReportObject& object, const FontLook& look, LogicalFont* font) {
    RDFontColour changed = *object.GetFontColour();
    changed.SetFont(font);
    changed.SetColour(look.colour);
    return SetObjectProperty(GetReportDefinition(), object, changed);
  }

  ErrorCode setInText(RDTextObject& text, const std::vector<FontLook>& looks,
                      const std::vector<LogicalFont*>& fonts) {
    if (auto e = text.ReadBackEdits()) return e;
    for (int32_t i = 0; i < text.GetParagraphs().GetSize(); ++i) {
      // For looks of the paragraphs 0, 0 and 2, paragraph 0 gets the first two and paragraph 2 the
      // third, with `fonts` starting at the same place. Paragraph 1 has no looks and is left out,
      // since setLooks needs at least one.
      const auto first = std::ranges::lower_bound(looks, i, {}, &FontLook::paragraph);
      const auto last = std::ranges::upper_bound(looks, i, {}, &FontLook::paragraph);
      if (first != last)
        setLooks(*text.GetParagraphs()[i], {first, last}, &fonts[size_t(first - looks.begin())]);
    }
    if (auto e = text.OnParagraphsChanged()) return e;
    TellObjectChanged(text, ChangeObjectFont);
    return 0;
  }
};

// A cell's object keeps its width, and its height while that suits the font. It shrinks only if nothing
// beside it needs the height.
Size sizeInGrid(const RDReportObject& object, const LogicalFont& before, const LogicalFont& font) {
  // With a height of 300 and an old line of 240, a line of 280 keeps the height and one of 320
  // raises it to 320. A line of 200 keeps it if the line height beside the object is 200 or more,
  // and otherwise brings it down to 200.
  const Size size = object.GetSize();
  const int64_t line = lineHeightOf(font.GetMetrics()), oldLine = lineHeightOf(before.GetMetrics());
  if (line >= oldLine && line <= size.cy) return size;
  const auto* grid = dynamic_cast<const GridContents*>(object.GetOwningGridObject());
  if (line < oldLine && grid && grid->GetLineHeightBeside(object) >= line) return size;
  return {size.cx, int32_t(line)};
}

bool isCell(const RDReportObject& object) {
  return object.IsFieldObjectInCrossTab() || object.IsTextObjectInCrossTab();
}

Size sizeWithFont(const RDReportObject& object, const LogicalFont& font) {
  if (isCell(object)) return sizeInGrid(object, *object.GetFont(), font);
  const auto* text = dynamic_cast<const RDTextObject*>(&object);
  const auto* field = dynamic_cast<const RDFieldObject*>(&object);
  Size size = text ? text->ResizeForFont(font) : field ? field->SizeForFont(font) : object.GetSize();
  const int32_t edge = text ? RoomBeside(object).right : object.GetSection()->GetWidth();
  // The limit is never below the present width. At x 1000 with the edge at 5000, a wanted 4500 is
  // cut to 4000, but an object that is 4200 wide already gets 4200.
  size.cx = std::min(size.cx, std::max(edge - object.GetPosition().x, object.GetWidth()));
  return size;
}

MoveResizeRequest resizeForFont(const RDReportObject& object, Size size, const LogicalFont& font) {
  MoveResizeRequest request{.rect = Rect{0, 0, size.cx, size.cy}.moved(object.GetPosition()),
                            .newBaseline = font.GetMetrics().ascent};
  if (!object.FindGuidelineConnection()) return request;
  request.arrange = !object.GetSection()->GetSectionOptions()->freeFormPlacement;
  request.oldBaseline = object.GetBaselineOrHeight();
  return request;
}

// Leaves out the character set: whoever names a font may leave that open.
bool isSameFont(const FontKey& one, const FontKey& other) {
  const auto look = [](const FontKey& key) {
    return std::tie(key.face, key.size, key.weight, key.italic, key.underline, key.strikeout);
  };
  return look(one) == look(other);
}

}  // namespace

ChangeFontCommand::ChangeFontCommand(RDReportDocument& report, const RDReportObject& object,
                                     FontCharFormat changes, std::optional<Color> colour,
                                     std::optional<int32_t> characterSpacing)
    : ObjectCommand(report, textId::changeFont, object),
      changes_(std::move(changes)),
      colour_(colour),
      characterSpacing_(characterSpacing),
      steps_(document) {}

ErrorCode ChangeFontCommand::Do() {
  RDReportObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  const LogicalFont* before = object->GetFont();
  if (!before) return QMSetError(error::notSupported);
  std::vector<FontLook> looks;
  if (auto e = SetFontLooks::read(*object, looks)) return e;
  // A cell counts as no text here: it gets its size from sizeInGrid and does not grow with its
  // lines at the end.
  auto* text = isCell(*object) ? nullptr : dynamic_cast<RDTextObject*>(object);
  std::optional<TextExtent> extent;
  // Measured while the text has its old font, since GrowWithText needs that state once the looks
  // have changed.
  if (text) extent.emplace(*text);
  if (changes_.mask) {
    const LogicalFont* font = GetReportDefinition().GetFontManager()->GetFontForCharFormat(changes_, *before);
    if (!font) return QMSetError(error::memoryFull);
    // The looks are set also if the object's font stays the same, because runs may have other
    // fonts.
    if (!isSameFont(before->GetKey(), font->GetKey()))
      if (auto e = makeRoom(*object, *font)) return e;
  }
  for (FontLook& look : looks) {
    // Changes each run's own font: if the mask names just the weight, runs of size 10 and 12 stay
    // at 10 and 12.
    look.font = look.font.changedBy(changes_);
    if (colour_) look.colour = *colour_;
    if (characterSpacing_) look.characterSpacing = *characterSpacing_;
  }
  if (auto e = steps_.run(std::make_unique<SetFontLooks>(GetDocument(), location_, std::move(looks))))
    return e;
  // Comes last, as the lines have to be measured in the new font.
  return text ? steps_.run(GrowWithText(GetDocument(), *text, *extent)) : ErrorCode(0);
}

ErrorCode ChangeFontCommand::makeRoom(const RDReportObject& object, const LogicalFont& font) {
  const Size size = sizeWithFont(object, font);
  const MoveResizeRequest request = resizeForFont(object, size, font);
  // A field may have room for the font, and its baseline elsewhere then. A text is placed when it has the
  // font.
  const bool leavesGuideline =
      request.arrange && !object.IsTextObject() && request.newBaseline != request.oldBaseline;
  // With the same size, a baseline going from 200 to 220 still needs the step for a field that is
  // arranged.
  if (size == object.GetSize() && !leavesGuideline) return 0;
  return steps_.run(std::make_unique<MoveResizeCommand>(GetDocument(), object, request));
}

// ---- Paragraphs

ChangeParagraphsCommand::ChangeParagraphsCommand(RDReportDocument& report, const RDReportObject& text,
                                                 Change change, ChangeCode notice)
    : ObjectCommand(report, textId::changeFormat, text),
      change_(std::move(change)),
      notice_(notice),
      growth_(document) {}

ErrorCode ChangeParagraphsCommand::Do() {
  RDTextObject* text = nullptr;
  if (auto e = findObject(text)) return e;
  if (auto e = text->ReadBackEdits()) return e;
  const TextExtent extent(*text);
  // The formats are appended, so before_ must be empty: a command is done once, and repeated
  // through Redo, which sets after_ without calling change_ again.
  for (auto& paragraph : text->GetParagraphs()) before_.push_back(paragraph->GetFormat());
  after_ = before_;
  std::ranges::for_each(after_, change_);
  if (auto e = set(after_)) return recoverFrom(e, document, [&] { return set(before_); });
  const ErrorCode failure = growth_.run(GrowWithText(GetDocument(), *text, extent));
  return failure ? recoverFrom(failure, document, [&] { return set(before_); }) : 0;
}

ErrorCode ChangeParagraphsCommand::Undo() {
  // Goes backwards: the object gets its old size while the text still has the new formats, the
  // state in which the growth was done.
  if (auto e = growth_.undo()) return e;
  return set(before_);
}

ErrorCode ChangeParagraphsCommand::Redo() {
  if (auto e = set(after_)) return e;
  return growth_.redo();
}

ErrorCode ChangeParagraphsCommand::set(const std::vector<ParagraphFormat>& formats) {
  RDTextObject* text = nullptr;
  if (auto e = findObject(text)) return e;
  if (auto e = text->ReadBackEdits()) return e;
  const RDParagraphArray& paragraphs = text->GetParagraphs();
  // Formats belong to paragraphs by their index. Another count is refused before the first
  // paragraph is changed.
  if (size_t(paragraphs.GetSize()) != formats.size()) return QMSetError(error::notSupported);
  for (int32_t i = 0; i < paragraphs.GetSize(); ++i) paragraphs[i]->EditFormat() = formats[size_t(i)];
  if (auto e = text->OnParagraphsChanged()) return e;
  TellObjectChanged(*text, notice_);
  return 0;
}

// The lambda copies the alignment, because change_ is called in Do, after this parameter is gone.
ChangeTextFormatCommand::ChangeTextFormatCommand(RDReportDocument& report, const RDReportObject& text,
                                                 VRAlignment alignment)
    : ChangeParagraphsCommand(
          report, text, [=](ParagraphFormat& format) { format.alignment = alignment; }, ChangeTextAlignment) {
}

// ---- Options

TextOptions TextOptions::of(const RDTextObject& text) {
  // The values follow the order of the members in TextOptions. Both flags are bool, so the
  // compiler would not notice if they were swapped.
  return {text.GetStoredSuppressIfDuplicated(), text.suppressEmbeddedFieldBlankLines,
          text.GetMaxNumberOfLines()};
}

ChangeTextOptionsCommand::ChangeTextOptionsCommand(RDReportDocument& report, const RDReportObject& text,
                                                   const TextOptions& options)
    : ValueCommand(options, report, textId::changeFormat, text) {}

ErrorCode ChangeTextOptionsCommand::get(TextOptions& options) const {
  RDTextObject* text = nullptr;
  if (auto e = findObject(text)) return e;
  options = TextOptions::of(*text);
  return 0;
}

// Serves Do and Undo alike, so it writes every member of TextOptions; a member that `get` reads
// but this leaves out would not come back.
ErrorCode ChangeTextOptionsCommand::set(const TextOptions& options) {
  RDTextObject* text = nullptr;
  if (auto e = findObject(text)) return e;
  text->SetSuppressIfDuplicated(options.suppressIfDuplicated);
  text->suppressEmbeddedFieldBlankLines = options.suppressEmbeddedFieldBlankLines;
  text->SetMaxNumberOfLines(options.maxNumberOfLines);
  TellObjectChanged(*text, ChangeTextFormat);
  return 0;
}

}  // namespace vr

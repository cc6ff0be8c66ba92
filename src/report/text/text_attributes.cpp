// Alignment, indents, spacing, fonts and colours of a text object.
#include "framework/draw/font_manager.h"
#include "report/text/editor_units.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Leaves the caret at the start.
template <class Change>
void changeWholeText(RDRichTextDocument* editor, Change change) {
  // Until a text is loaded into an editor there is none, and the paragraphs carry the change
  // alone: loadParagraphs hands their look and format to an editor made later.
  if (!editor) return;
  editor->SelectAll();
  change(*editor);
  editor->SetSelection({});
}

// The lines go first, since they were measured with the old attributes. A change can make
// neighbouring runs alike, so they are joined once the loop over them has ended.
template <class Change>
void changeElements(const RDParagraphArray& paragraphs, Change change) {
  for (auto& paragraph : paragraphs) {
    paragraph->DiscardLines();
    for (auto& element : paragraph->GetElements()) change(*element);
    paragraph->JoinEqualRuns();
  }
}

// False: there is no such font, and the element stays as it is.
bool changeFont(RDParagraphElement& element, const FontCharFormat& changes, FontManager* fonts) {
  // An element with a font has the changes laid over that font. One without gets a font from the
  // changes alone, and without a font manager no font is found.
  const LogicalFont* own = element.GetFontColour().GetFont();
  LogicalFont* font = !fonts ? nullptr
                      : own  ? fonts->GetFontForCharFormat(changes, *own)
                             : fonts->GetFontFromCharFormat(changes);
  if (font) element.SetFont(font);
  return font != nullptr;
}

}  // namespace

// Gives a reference, so the default format for an empty text is static and outlives the call.
const ParagraphFormat& RDTextObject::firstFormat() const {
  static const ParagraphFormat kNew;
  return paragraphs_.IsEmpty() ? kNew : paragraphs_[0]->GetFormat();
}

// The last one, if the text is shorter.
RDParagraphElement* RDTextObject::elementAt(int32_t position) const {
  // Takes each run's length off the position until it falls below zero. With runs of 5 and 3
  // characters, position 5 leaves 0 after the first run and so finds the second; position 9 ends
  // at 1 and gives the last. A text without elements gives null.
  RDParagraphElement* reached = nullptr;
  for (auto& paragraph : paragraphs_)
    for (auto& element : paragraph->GetElements()) {
      reached = element.get();
      if ((position -= reached->GetTextLength()) < 0) return reached;
    }
  return reached;
}

RDParagraphElement* RDTextObject::firstElement() const {
  return paragraphs_.IsEmpty() || paragraphs_[0]->GetElements().empty() ? nullptr
                                                                        : &paragraphs_[0]->GetElement(0);
}

// The editor measures a field only when it is inserted, so each is replaced by a changed copy.
ErrorCode RDTextObject::replaceEmbeds(TextRange range, const std::function<void(RDFieldElement&)>& change) {
  // Each replacement moves the selection, so the caller's is kept here and put back, after a
  // failure too. A failure ends the loop, and fields replaced before it stay replaced.
  const TextRange selection = engine_->GetSelection();
  ErrorCode failure = 0;
  for (int32_t n = 1; !failure && n <= engine_->GetEmbedCount(); ++n) {
    const auto [old, offset] = engine_->GetEmbedAt(n);
    // The range is half open: a field that begins at range.end is left alone, and an empty range
    // changes none.
    if (!old || offset < range.begin || offset >= range.end) continue;
    // The paragraphs can hold the very same field object, as readEngineRuns puts it there, so the
    // change is made to a copy.
    const Ref<RDFieldElement> fresh = old->Duplicate();
    change(*fresh);
    // The old field's characters are selected so that the insertion takes their place, which keeps
    // the count and the later offsets as they were.
    engine_->SetSelection({offset, offset + RDFieldElement::kCharacters});
    failure = InsertFieldIntoEngine(*fresh);
  }
  engine_->SetSelection(selection);
  return failure;
}

// ---- Paragraphs

int32_t RDTextObject::GetHorAlignment() const {
  // An alignment set during a format event outranks the design's. Otherwise the first paragraph
  // speaks for the whole text, and the default alignment is reported as left.
  if (eventAlignment_) return *eventAlignment_;
  return firstFormat().alignment == vrDefaultAlign ? vrLeftAlign : firstFormat().alignment;
}

// In a format event the value is only kept aside in eventAlignment_, and the design's paragraphs
// stay as they are.
void RDTextObject::SetHorAlignment(int32_t alignment) {
  if (inFormatEvent())
    eventAlignment_ = alignment;
  else
    setDesignAlignment(alignment);
}

// The paragraphs and the editor both hold the text, so both are changed; otherwise the next
// SyncParagraphsFromEngine would bring the old alignment back.
void RDTextObject::setDesignAlignment(int32_t alignment) {
  for (auto& paragraph : paragraphs_) paragraph->EditFormat().alignment = alignment;
  changeWholeText(engine_.get(), [&](auto& editor) { editor.SetAlignment(alignment); });
}

int32_t RDTextObject::GetIndentValue(Indent which) const {
  return firstFormat().indent(which);
}

void RDTextObject::SetParagraphIndent(Indent which, int32_t twips) {
  for (auto& paragraph : paragraphs_) paragraph->EditFormat().indent(which) = twips;
  changeWholeText(engine_.get(), [&](auto& editor) { editor.SetIndent(which, twips); });
}

void RDTextObject::GetLineSpacing(int32_t& value, VRLineSpacingType& type) const {
  value = firstFormat().lineSpacing;
  type = firstFormat().lineSpacingType;
}

void RDTextObject::SetLineSpacing(int32_t value, VRLineSpacingType type) {
  for (auto& paragraph : paragraphs_) {
    ParagraphFormat& format = paragraph->EditFormat();
    format.lineSpacing = value;
    format.lineSpacingType = type;
  }
  changeWholeText(engine_.get(), [&](auto& editor) { editor.SetLineSpacing(value, type); });
}

int32_t RDTextObject::GetCharacterSpacing() const {
  return firstElement() ? firstElement()->GetCharacterSpacing() : 0;
}

ErrorCode RDTextObject::SetCharacterSpacing(int32_t twips) {
  return guarded([&]() -> ErrorCode {
    // Takes the base class, so the same change serves the runs of the paragraphs and the fields in
    // the editor.
    auto change = [&](RDParagraphElement& element) {
      element.SetCharacterSpacing(twips);
    };
    changeElements(paragraphs_, change);
    changeWholeText(engine_.get(),
                    [&](auto& editor) { editor.SetCharSpacing(EditorUnits::characterSpacing(twips)); });
    return engine_ ? replaceEmbeds({0, engine_->GetTextSize()}, change) : 0;
  });
}

// ---- Fonts and colours

const RDFontColour* RDTextObject::lookAt(int32_t position) const {
  // The look set in a format event holds for the whole text, whatever the position. The pointer is
  // null only when there is neither such a look nor an element.
  if (eventLook_) return &*eventLook_;
  const RDParagraphElement* element = elementAt(position);
  return element ? &element->GetFontColour() : nullptr;
}

LogicalFont* RDTextObject::GetFontAt(int32_t position) const {
  const RDFontColour* look = lookAt(position);
  return look ? look->GetFont() : nullptr;
}

LOGFONT RDTextObject::GetLogFontAt(int32_t position) const {
  const RDParagraphElement* element = elementAt(position);
  const LogicalFont* font = element ? element->GetFontColour().GetFont() : nullptr;
  return font ? font->GetKey().toLogFont(font->GetSize()) : LOGFONT{};
}

Color RDTextObject::GetTextColourAt(int32_t position) const {
  const RDFontColour* look = lookAt(position);
  return look ? look->GetColour() : Color{};
}

// eventLook_ holds font and colour together, so the half that is not set comes from the look in
// force. A font and then a colour set in the same event are thus both kept.
void RDTextObject::SetTextColour(Color colour) {
  if (inFormatEvent())
    eventLook_ = RDFontColour(GetFontAt(0), colour);
  else
    setDesignColour(colour);
}

void RDTextObject::setDesignColour(Color colour) {
  changeElements(paragraphs_, [&](RDParagraphElement& element) { element.SetColour(colour); });
  changeWholeText(engine_.get(), [&](auto& editor) {
    editor.SetTextColor(colour);
    // A colour does not alter a field's width, so the fields are coloured where they stand and
    // need no replaceEmbeds.
    for (RDFieldElement* element : editor.GetFieldElements()) element->SetColour(colour);
  });
}

void RDTextObject::SetTextFont(LogicalFont* font) {
  if (!font) return;
  if (inFormatEvent())
    eventLook_ = RDFontColour(font, GetTextColourAt(0));
  else
    ApplyCharFormat(font->GetCharFormat());
}

// True only if every element found a font and all fields went back into the editor. An element
// without a match keeps its font, while the others are still changed.
bool RDTextObject::ApplyCharFormat(const FontCharFormat& changes) {
  bool applied = true;
  auto change = [&](RDParagraphElement& element) {
    applied &= changeFont(element, changes, fonts());
  };
  changeElements(paragraphs_, change);
  changeWholeText(engine_.get(), [&](auto& editor) { editor.ApplyFontDescription(changes); });
  // The fields are replaced before applied is read, because their change can still clear it.
  return !(engine_ && replaceEmbeds({0, engine_->GetTextSize()}, change)) && applied;
}

// Works on the editor alone; the paragraphs follow at the next SyncParagraphsFromEngine. A mere
// caret is an empty range and touches no field.
bool RDTextObject::ApplyCharFormatToSelectedFields(const FontCharFormat& changes, Color colour) {
  bool applied = true;
  auto change = [&](RDFieldElement& field) {
    applied &= changeFont(field, changes, fonts());
    field.SetColour(colour);
  };
  return !(engine_ && replaceEmbeds(engine_->GetSelection(), change)) && applied;
}

const RDFontColour* RDTextObject::GetFirstFontColour() const {
  return firstElement() ? &firstElement()->GetFontColour() : nullptr;
}

void RDTextObject::SetFirstFontColour(const RDFontColour& look) {
  if (!firstElement()) return;
  firstElement()->SetFont(look);
  // Another font gives other widths, so the first paragraph has to be broken into lines again.
  paragraphs_[0]->DiscardLines();
}

void RDTextObject::SetFirstTextColour(Color colour) {
  if (firstElement()) firstElement()->SetColour(colour);
}

}  // namespace vr

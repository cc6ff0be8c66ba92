// Fields in the text. The engine holds one use of each, which EmbedCallback gives back. Plain numbers in
// calls of the engine are explained beside its entries in engine_api.h.
#include <algorithm>

#include "report/fields/field_definition.h"
#include "report/text/editor/engine_formats.h"
#include "report/text/editor/rich_text_editor.h"
#include "report/text/field_element.h"

namespace vr {
namespace {

RDFieldElement* elementOf(EngineEmbedRef* reference) {
  const UsedMemory<EngineEmbed> embed(reference);
  return embed ? static_cast<RDFieldElement*>(embed->element) : nullptr;
}

EngineRange allOf(EngineDocument* document) {
  return {0, pgTextSize(document)};
}

}  // namespace

// ---- Inserting and deleting

ErrorCode RDRichTextEditor::InsertEmbed(RDFieldElement& field, Size size, int32_t descent, bool noScrolling,
                                        EngineEmbedRef*& inserted) {
  const EngineLock lock;
  inserted = pgNewEmbedRef(&GetEngineGlobals()->memory, kEngineFieldEmbed, 0, 0, 0, 0, 0, 0);
  if (!inserted) return QMSetError(error::memoryFull);
  field.AddRef();
  *UsedMemory<EngineEmbed>(inserted).get() = {size.cx, size.cy, descent, &field, 0};
  pgInsertEmbedRef(document_, inserted, -1, 0, EmbedCallback, 0, 0);
  if (clicked_) clicked_ = inserted;  // A click selects a field, so this one has taken its place.
  if (!noScrolling && IsHighlightActive()) scrolled_ = ScrollToView();
  selection_ = GetSelection();
  return 0;
}

ErrorCode RDRichTextEditor::InsertFieldWithUndo(RDFieldElement& field, Size size, int32_t descent,
                                                UndoState* undo, bool noScrolling) {
  const EngineLock lock;
  if (undo) {
    if (auto e = PrepareUndoForEmbed(*undo)) return e;
  }
  const int32_t offset = GetSelection().begin;
  EngineEmbedRef* inserted = nullptr;
  const ErrorCode failure = InsertEmbed(field, size, descent, noScrolling, inserted);
  if (failure && undo) *undo = nullptr;
  if (!failure && undo) static_cast<RDEngineUndoState&>(**undo).inserted_.push_back({inserted, offset});
  return failure;
}

void RDRichTextEditor::DeleteField(const RDFieldElement& field) {
  const EngineLock lock;
  TextRange selected = GetSelection();
  for (int32_t number = GetEmbedCount(); number > 0; --number) {
    const auto [element, offset] = GetEmbedAt(number);
    if (element != &field) continue;
    SetSelection({offset, offset + RDFieldElement::kCharacters});
    DeleteSelection();
    for (int32_t* end : {&selected.begin, &selected.end})
      if (*end > offset) *end -= RDFieldElement::kCharacters;
  }
  SetSelection(selected);
}

void RDRichTextEditor::DetachSharedEmbeds() {
  const EngineLock lock;
  const EngineRange all = allOf(document_);
  for (int32_t number = GetEmbedCount(); number > 0; --number) {
    const UsedMemory<EngineEmbed> embed(pgGetIndEmbed(document_, &all, number, nullptr, 0));
    if (embed && embed->uses > 1) ReleaseField(*embed.get());
  }
}

// ---- Finding them

int32_t RDRichTextEditor::GetEmbedCount() const {
  const EngineLock lock;
  const EngineRange all = allOf(document_);
  return pgNumEmbeds(document_, &all);
}

RDRichTextDocument::Embed RDRichTextEditor::GetEmbedAt(int32_t number) const {
  const EngineLock lock;
  const EngineRange all = allOf(document_);
  int32_t offset = 0;
  EngineEmbedRef* const embed = pgGetIndEmbed(document_, &all, number, &offset, 0);
  return {elementOf(embed), offset};
}

std::vector<EngineEmbedRef*> RDRichTextEditor::embeds() const {
  std::vector<EngineEmbedRef*> all;
  int32_t offset = 0;
  while (EngineEmbedRef* embed = pgFindNextEmbed(document_, &offset, 0, 0)) {
    all.push_back(embed);
    offset += RDFieldElement::kCharacters;
  }
  return all;
}

std::vector<RDFieldElement*> RDRichTextEditor::GetFieldElements() const {
  const EngineLock lock;
  std::vector<RDFieldElement*> elements;
  for (EngineEmbedRef* embed : embeds())
    if (RDFieldElement* element = elementOf(embed)) elements.push_back(element);
  return elements;
}

RDFieldElement* RDRichTextEditor::FirstEmbedElement() const {
  return GetEmbedAt(1).element;
}

EngineEmbedRef* RDRichTextEditor::embedAt(int32_t offset) const {
  int32_t found = offset;
  EngineEmbedRef* const embed = pgFindNextEmbed(document_, &found, 0, 0);
  return found == offset ? embed : nullptr;
}

void RDRichTextEditor::SnapOutOfEmbed(int32_t& offset) const {
  const EngineLock lock;
  if (offset > 0 && embedAt(offset - 1)) ++offset;
}

// ---- In the selection

int32_t RDRichTextEditor::GetSelectedEmbedCount() const {
  const EngineLock lock;
  return pgNumEmbeds(document_, nullptr);
}

bool RDRichTextEditor::IsEmbedSelected() const {
  return GetSelectedEmbedCount() > 0;
}

RDFieldElement* RDRichTextEditor::GetSelectedEmbedAt(int32_t number) const {
  const EngineLock lock;
  return elementOf(pgGetIndEmbed(document_, nullptr, number, nullptr, 0));
}

RDFieldElement* RDRichTextEditor::FindEmbedInSelection() const {
  const EngineLock lock;
  int32_t offset = GetSelection().begin;
  return elementOf(pgFindNextEmbed(document_, &offset, 0, 0));
}

// The field may have gone from the text since it was clicked.
RDFieldElement* RDRichTextEditor::GetClickedEmbedElement() const {
  const EngineLock lock;
  return std::ranges::count(embeds(), clicked_) ? elementOf(clicked_) : nullptr;
}

std::string RDRichTextEditor::GetSelectedFieldName() const {
  const RDFieldElement* element = GetSelectedEmbedAt(1);
  const RDFieldDefinition* field = element ? element->GetFieldDefinition() : nullptr;
  return field ? field->GetFormulaName() : "";
}

void RDRichTextEditor::SelectNextEmbed() {
  const EngineLock lock;
  int32_t offset = GetSelection().begin;
  if (pgFindNextEmbed(document_, &offset, 0, 0)) select({offset, offset + RDFieldElement::kCharacters}, true);
}

void RDRichTextEditor::SelectEmbedAt(int32_t number) {
  const EngineLock lock;
  int32_t offset = 0;
  if (pgGetIndEmbed(document_, nullptr, number, &offset, 0))
    SetSelection({offset, offset + RDFieldElement::kCharacters});
}

void RDRichTextEditor::SelectEmbedBeforeCaret() {
  const EngineLock lock;
  const TextRange selected = GetSelection();
  SetSelection({selected.begin - RDFieldElement::kCharacters, selected.end});
  clicked_ = pgGetIndEmbed(document_, nullptr, 1, nullptr, 0);
}

Rect RDRichTextEditor::GetEmbedBounds() const {
  const EngineLock lock;
  EngineRect bounds{}, seen{};
  pgGetEmbedBounds(document_, 1, nullptr, &bounds, 0, 0);
  pgScaleRectToRect(&zoom_, &bounds, &seen, 0);
  return rectOf(seen);
}

void RDRichTextEditor::SetEmbedBounds(const Rect& bounds) {
  const EngineLock lock;
  const EngineRect given = engineRectOf(bounds);
  pgSetEmbedBounds(document_, 1, nullptr, &given, 0, 0);
}

}  // namespace vr

// What takes edits back. The engine gives the fields back that an edit removes; so a step that it refuses has
// lost none.
#include "report/fields/field_definition.h"
#include "report/text/editor/rich_text_editor.h"
#include "report/text/field_element.h"
#include "report/text/text_object.h"

namespace vr {

// ---- Preparing

// The embeds that lie within what the edit deletes.
ErrorCode RDRichTextEditor::CaptureEmbeds(EngineUndoVerb verb, RDEngineUndoState& state) const {
  const TextRange selected = GetSelection();
  EngineRange deleted{selected.begin, selected.end};
  if (!HasSelection() && verb == EngineUndoVerb::Backspace) deleted.begin -= RDFieldElement::kCharacters;
  if (!HasSelection() && verb == EngineUndoVerb::ForwardDelete) deleted.end += RDFieldElement::kCharacters;
  const int32_t count = pgNumEmbeds(document_, &deleted);
  for (int32_t number = 1; number <= count; ++number) {
    int32_t offset = 0;
    EngineEmbedRef* const embed = pgGetIndEmbed(document_, &deleted, number, &offset, 0);
    state.removed_.push_back({embed, offset});
  }
  if (auto e = RDEngineUndoState::StoreFields(state.removed_, *this))
    return QMSetError(error::removedFieldNotSaved, e);
  return 0;
}

void RDRichTextEditor::RecordAllEmbeds(RDEngineUndoState& state) const {
  const EngineRange all{0, GetTextSize()};
  const int32_t count = GetEmbedCount();
  for (int32_t number = 1; number <= count; ++number)
    state.kept_.push_back(pgGetIndEmbed(document_, &all, number, nullptr, 0));
}

ErrorCode RDRichTextEditor::prepareUndo(EngineUndoVerb verb, const int32_t* data, UndoState& prepared) {
  const EngineLock lock;
  prepared = nullptr;
  return guarded([&]() -> ErrorCode {
    auto state = std::make_unique<RDEngineUndoState>();
    if (verb == EngineUndoVerb::Format)
      RecordAllEmbeds(*state);
    else if (auto e = CaptureEmbeds(verb, *state))
      return e;
    state->SetUndoRef(pgPrepareUndo(document_, verb, data));
    if (!state->undo_) return QMSetError(error::memoryFull);
    prepared = std::move(state);
    return 0;
  });
}

ErrorCode RDRichTextEditor::PrepareUndoForTyping(UndoState& state) {
  const ErrorCode failure = prepareUndo(EngineUndoVerb::Typing, nullptr, state);
  return withCause(error::typingUndoFailed, failure);
}
ErrorCode RDRichTextEditor::PrepareUndoForDelete(EngineUndoVerb verb, UndoState& state) {
  const ErrorCode failure = prepareUndo(verb, nullptr, state);
  return withCause(error::deleteUndoFailed, failure);
}
ErrorCode RDRichTextEditor::PrepareUndoForFormat(UndoState& state) {
  const ErrorCode failure = prepareUndo(EngineUndoVerb::Format, nullptr, state);
  return withCause(error::formatUndoFailed, failure);
}
ErrorCode RDRichTextEditor::PrepareUndoForInsert(int32_t data, UndoState& state) {
  return prepareUndo(EngineUndoVerb::Insertion, &data, state);
}
ErrorCode RDRichTextEditor::PrepareUndoForEmbed(UndoState& state) {
  const ErrorCode failure = prepareUndo(EngineUndoVerb::Embed, nullptr, state);
  return withCause(error::insertFieldUndoFailed, failure);
}

// ---- Undoing

ErrorCode RDRichTextEditor::Undo(RDRichTextUndoState& given, RDTextObject& owner, bool draw) {
  const EngineLock lock;
  auto& state = static_cast<RDEngineUndoState&>(given);
  auto& leaving = state.isUndone_ ? state.removed_ : state.inserted_;
  auto& returning = state.isUndone_ ? state.inserted_ : state.removed_;
  EngineUndo* opposite = nullptr;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = RDEngineUndoState::StoreFields(leaving, *this)) return e;
    if (auto e = RDEngineUndoState::RestoreFields(returning, owner)) return e;
    state.RelinkFields(*this);
    opposite = pgUndo(document_, state.undo_, 1, draw);
    return opposite ? 0 : QMSetError(error::undoTextFailed, error::memoryFull);
  });
  if (failure) {
    state.ReleaseUnseenFields();
    return failure;
  }
  state.SetUndoRef(opposite);
  state.isUndone_ = !state.isUndone_;
  if (draw) scrolled_ = ScrollToView();
  selection_ = GetSelection();
  if (selection_.end - selection_.begin == RDFieldElement::kCharacters)
    clicked_ = pgGetIndEmbed(document_, nullptr, 1, nullptr, 0);
  return 0;
}

RDEngineUndoState::~RDEngineUndoState() {
  SetUndoRef(nullptr);
}

void RDEngineUndoState::SetUndoRef(EngineUndo* undo) {
  const EngineLock lock;
  if (EngineUndo* before = std::exchange(undo_, undo)) pgDisposeUndo(before);
}

// ---- Fields

// The text may be shown by another editor than the one in which the edit was made. So its elements are found
// by their places.
ErrorCode RDEngineUndoState::StoreFields(SavedFields& fields, const RDRichTextEditor& editor) {
  for (SavedField& field : fields) {
    const UsedMemory<EngineEmbed> embed(editor.embedAt(field.offset));
    if (field.block || !embed || !embed->element) continue;
    const auto& element = *static_cast<RDFieldElement*>(embed->element);
    std::string block;
    if (auto e = element.SaveToGlobalMemory(block)) return e;
    if (const RDFieldDefinition& shown = *element.GetFieldDefinition(); shown.IsSummaryField())
      if (auto e = SnapshotField(*shown.GetReportDefinition(), shown, field.summary.emplace())) return e;
    field.block = std::move(block);
  }
  return 0;
}

ErrorCode RDEngineUndoState::RestoreFields(const SavedFields& fields, RDTextObject& owner) {
  for (const SavedField& field : fields) {
    const UsedMemory<EngineEmbed> embed(field.embed);
    if (!field.block || embed->element) continue;
    auto element = makeRef<RDFieldElement>();
    if (auto e = element->LoadFromGlobalMemory(*field.block, *owner.GetSection())) return e;
    if (field.summary) {
      FieldReference summary;
      if (auto e = RestoreField(*owner.GetReportDefinition(), *field.summary, summary)) return e;
      element->SetFieldDefinition(summary.get());
    }
    element->SetOwner(&owner);
    embed->element = element.detach();
  }
  return 0;
}

// A change of formats leaves the fields where they are, but perhaps on other embeds.
void RDEngineUndoState::RelinkFields(const RDRichTextEditor& editor) {
  int32_t number = 0;
  for (EngineEmbedRef* reference : kept_) {
    const UsedMemory<EngineEmbed> embed(reference);
    RDFieldElement* element = editor.GetEmbedAt(++number).element;
    if (!embed->element && element) embed->element = Ref<RDFieldElement>(element).detach();
  }
}

void RDEngineUndoState::ReleaseUnseenFields() {
  const auto release = [](EngineEmbedRef* reference) {
    const UsedMemory<EngineEmbed> embed(reference);
    if (!embed->uses) EmbedCallback(nullptr, embed.get(), 0, EngineEmbedCommand::Dispose, 0, nullptr, 0);
  };
  for (const auto* fields : {&removed_, &inserted_})
    for (const SavedField& field : *fields) release(field.embed);
  for (EngineEmbedRef* embed : kept_) release(embed);
}

}  // namespace vr

// A text object and the editor's copy of its text: from the paragraphs there, back, and editing in place.
#include "framework/app/message.h"
#include "framework/draw/draw_context.h"
#include "framework/draw/font_manager.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "platform/window/window.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/formats/border.h"
#include "report/text/editor/engine_binding.h"
#include "report/text/editor_units.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr Color kWhite = rgb(255, 255, 255), kBlack = rgb(0, 0, 0);

void applyLook(RDRichTextDocument& editor, const RDParagraphElement& element) {
  editor.SetTextColor(element.GetFontColour().GetColour());
  if (const LogicalFont* font = element.GetFontColour().GetFont())
    editor.ApplyFontDescription(font->GetCharFormat());
  editor.SetCharSpacing(EditorUnits::characterSpacing(element.GetCharacterSpacing()));
}

void applyFormat(RDRichTextDocument& editor, const ParagraphFormat& format) {
  editor.SetAlignment(format.alignment);
  for (Indent which : {Indent::FirstLine, Indent::Left, Indent::Right})
    editor.SetIndent(which, format.indent(which));
  editor.SetLineSpacing(format.lineSpacing, format.lineSpacingType);
  editor.ReplaceTabs(format.tabStops);
}

// The width of a shown text, as the design view measures it when it breaks lines.
int32_t widthOnPage(const RDFieldElement& field, std::string shown) {
  const auto length = uint32_t(shown.size());
  RDTextElement text(std::move(shown), field.GetFontColour());
  text.SetCharacterSpacing(field.GetCharacterSpacing());
  return toTwips(text.TextWidth(0, length));
}

}  // namespace

RDPaigeManager* RDTextObject::GetPaigeManager() const {
  RDReportDefinition* definition = GetReportDefinition();
  return definition ? definition->GetPaigeManager() : nullptr;
}

// ---- To the editor

ErrorCode RDTextObject::EnsureEngineDocument() {
  if (engine_) {
    fitEditor();  // A grid gives its texts another size without a word.
    return 0;
  }
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = RDRichTextDocument::Create(engine_)) return e;
    return loadEngineDocument();
  });
  if (failure) engine_ = nullptr;  // half a text must not come back
  return failure;
}

ErrorCode RDTextObject::EnsureEngineDocumentLoaded() {
  if (auto e = EnsureEngineDocument()) return e;
  simpleText = false;
  return 0;
}

// Values are imported without a word: nobody may sit before the screen.
ErrorCode RDTextObject::EnsureEngineDocumentForEditing() {
  const ErrorCode failure = EnsureEngineDocumentLoaded();
  if (failure && !LoadEngine())
    QMMessageBoxIds(textId::textObjectCaption, textId::textLibraryNotFound, MB_ICONEXCLAMATION);
  return failure;
}

void RDTextObject::ReleaseEngineDocument() {
  simpleText = !editDepth_ && (!engine_ || engine_->GetNumLines() <= 1) && IsSinglePlainRun();
  if (simpleText) engine_ = nullptr;
}

ErrorCode RDTextObject::loadEngineDocument() {
  engine_->UseMeasuringContext(GetPaigeManager());
  if (auto e = loadParagraphs()) return e;
  SetEditArea(textRect());
  return 0;
}

ErrorCode RDTextObject::loadParagraphs() {
  applyLook(*engine_, RDTextElement("", newTextFont(), kBlack));
  applyFormat(*engine_, {});
  for (auto& paragraph : paragraphs_)
    if (auto e = loadParagraph(*paragraph, paragraph.get() == &paragraphs_.Last())) return e;
  return 0;
}

// A window may work with this very document, and the next edit with its selection.
ErrorCode RDTextObject::OnParagraphsChanged() {
  for (auto& paragraph : paragraphs_) paragraph->InvalidateLines();
  if (!engine_) return 0;
  // The former fields go when the editor has all of the new text: who hears of that may ask for the text.
  std::vector<Ref<RDFieldElement>> former;
  for (RDFieldElement* element : engine_->GetFieldElements()) former.emplace_back(element);
  const TextRange selected = engine_->GetSelection();
  if (auto e = engine_->ReplaceAllText("")) return e;
  if (auto e = loadParagraphs()) return e;
  engine_->SetSelection(selected);
  return 0;
}

ErrorCode RDTextObject::loadParagraph(const RDParagraph& paragraph, bool isLast) {
  applyFormat(*engine_, paragraph.GetFormat());
  bool ended = false;
  for (auto& element : paragraph.GetElements()) {
    ended = element->IsTextElement() && element->GetText().ends_with('\r');
    if (auto e = InsertElementIntoEngine(*element)) return e;
  }
  return ended || isLast ? 0 : engine_->Insert("\r");
}

ErrorCode RDTextObject::InsertElementIntoEngine(RDParagraphElement& element) {
  if (element.IsFieldElement()) return InsertFieldIntoEngine(static_cast<RDFieldElement&>(element));
  if (auto e = EnsureEngineDocument()) return e;
  // This deletes the selection, so that the look goes to the new text: a selected end of a line takes none.
  if (auto e = engine_->Insert("")) return e;
  applyLook(*engine_, element);
  return engine_->Insert(element.GetText());
}

void RDTextObject::LinkFieldElements(RDRichTextDocument& editor, RDTextObject* owner) {
  for (RDFieldElement* element : editor.GetFieldElements()) element->SetOwner(owner);
}

// A subreport's field that is dropped into the main report, or the other way round.
ErrorCode RDTextObject::takeIntoOwnReport(RDFieldElement& element) {
  const RDFieldDefinition* field = element.GetFieldDefinition();
  if (!field || !GetReportDefinition() || field->GetReportDefinition() == GetReportDefinition()) return 0;
  std::string block;
  if (auto e = element.SaveToGlobalMemory(block)) return e;
  return element.LoadFromGlobalMemory(std::move(block), *GetSection());
}

ErrorCode RDTextObject::InsertFieldIntoEngine(RDFieldElement& field,
                                              std::unique_ptr<RDRichTextUndoState>* undo) {
  std::string shown;
  if (auto e = EnsureEngineDocument()) return e;
  if (auto e = takeIntoOwnReport(field)) return e;
  if (auto e = field.GetDisplayText(shown)) return e;
  LogicalFont* font = field.GetFontColour().GetFont();
  if (!font) return QMSetError(error::systemResourcesLow);
  const FontMetrics& metrics = font->GetMetrics();
  Size size{field.width, metrics.ascent + metrics.descent};
  if (!size.cx) size.cx = widthOnPage(field, std::move(shown));

  if (auto e = engine_->InsertFieldWithUndo(field, size, metrics.descent, undo, /*noScrolling=*/MayGrow()))
    return e;
  field.SetOwner(this);
  // The look is for what is typed behind the field. What it replaced must come back in its own.
  const int32_t caret = engine_->GetSelection().end;
  engine_->SetSelection({caret - RDFieldElement::kCharacters, caret});
  applyLook(*engine_, field);
  engine_->SetSelection({caret, caret});
  return 0;
}

ErrorCode RDTextObject::InsertFieldAtSelection(RDFieldElement& field,
                                               std::unique_ptr<RDRichTextUndoState>* undo) {
  if (auto e = EnsureEngineDocument()) return e;
  TextRange selection = engine_->GetSelection();
  engine_->SnapOutOfEmbed(selection.begin);
  engine_->SnapOutOfEmbed(selection.end);
  engine_->SetSelection(selection);
  return InsertFieldIntoEngine(field, undo);
}

// ---- Back from it

ErrorCode RDTextObject::SyncParagraphsFromEngine() {
  if (!engine_) return 0;
  return guarded([&]() -> ErrorCode {
    const int32_t count = engine_->GetNumPars();
    simpleText = simpleText && count == 1 && engine_->GetNumLines() <= 1;  // Imports lay nothing out.
    RDParagraphArray edited;
    for (int32_t number = 1; number <= count; ++number) {
      ParagraphFormat format;
      if (auto e = engine_->GetParagraphFormat(number, format)) return e;
      RDParagraph& paragraph = edited.Add(std::make_unique<RDParagraph>(this, std::move(format)));
      if (auto e = readEngineRuns(number, paragraph)) return e;
    }
    replaceParagraphs(std::move(edited));
    if (GetExistingProxy()) refreshFontObject(*this);
    return 0;
  });
}

ErrorCode RDTextObject::ReadBackEdits() {
  return isBeingEdited() ? SyncParagraphsFromEngine() : 0;
}

// A field of another text, as in a copy of its selection, stays with that one.
ErrorCode RDTextObject::readEngineRuns(int32_t number, RDParagraph& paragraph) {
  auto [offset, end] = engine_->GetParagraphRange(number);
  do {
    RDRichTextDocument::Run run = engine_->ReadRun(offset, end);
    if (run.field) {
      const bool foreign = run.field->GetOwner() && run.field->GetOwner() != this;
      paragraph.AddElement(foreign ? run.field->Duplicate() : Ref<RDFieldElement>(run.field));
      continue;
    }
    LogicalFont* font = fonts() ? fonts()->GetFont(run.font) : nullptr;
    if (!font) return QMSetError(error::memoryFull);
    auto text = makeRef<RDTextElement>(std::move(run.text), font, run.colour);
    text->SetCharacterSpacing(EditorUnits::characterSpacingInTwips(run.characterSpacing));
    paragraph.AddElement(std::move(text));
  } while (offset < end);
  return 0;
}

// ---- Editing in place

ErrorCode RDTextObject::BeginInPlaceEdit(CWnd& window, const Rect* client) {
  if (auto e = EnsureEngineDocumentForEditing()) return e;
  engine_->SetEditMode();
  StartHighlight(&window);
  if (client) SetWindowArea(*client);
  window.SetFocus();
  if (!editDepth_++) engine_->changed = false;
  engine_->SetSelection(savedSelection_);
  engine_->ScrollToView();
  return 0;
}

void RDTextObject::EndInPlaceEdit(CWnd* window) {
  if (editDepth_) --editDepth_;
  if (!engine_) return;
  savedSelection_ = engine_->GetSelection();
  engine_->SetSelection({savedSelection_.begin, savedSelection_.begin});
  SetEditHighlight(false);
  const bool modified = engine_->changed;
  engine_->SetDisplayMode();
  if (editDepth_ || (!modified && engine_->GetEmbedCount() == GetFieldElementCount())) return;
  if (window) window->InvalidateRect(engine_->GetAreaBounds());
  report(SyncParagraphsFromEngine());
}

// Text whose background has the colour set here gets none drawn. So where windows are not white, a white text
// object has the white behind its text drawn while it is edited.
void RDTextObject::SetEditHighlight(bool on) {
  editHighlight_ = on;
  if (!engine_) return;
  // The engine fills nothing behind text of this colour. So it must not be white where a white text stands in
  // a window of another colour.
  if (!on)
    engine_->SetEngineBackColor(kWhite);
  else if (GetSysColor(COLOR_WINDOW) != kWhite && (*GetAdornment())->backColour == kWhite)
    engine_->SetEngineBackColor(kBlack);
  engine_->SetHiliteStates(on);
}

void RDTextObject::StartHighlight(CWnd* device) {
  if (engine_) engine_->SetDeviceWindow(device);
  SetEditHighlight(true);
}

void RDTextObject::StopHighlight() {
  SetEditHighlight(false);
  if (engine_) engine_->SetDeviceWindow(nullptr);
}

Color RDTextObject::backColour(Color otherwise) const {
  const Color own = (*GetAdornment())->backColour;
  if (own != kNoColour) return own;
  const Color behind = GetSection() ? GetSection()->GetSectionOptions()->backColor : kNoColour;
  return behind != kNoColour ? behind : otherwise;
}

void RDTextObject::SetEngineBackColour(bool editing, bool selected) {
  if (engine_)
    engine_->SetPageColor(
        backColour(editing ? GetSysColor(selected ? COLOR_WINDOW : COLOR_APPWORKSPACE) : kWhite));
}

void RDTextObject::SetEditArea(const Rect& twips) {
  if (engine_) engine_->SetAreaBounds(engine_->GetDisplayDC().TwipsRectToDevice(twips), twips.width());
}

void RDTextObject::SetWindowArea(const Rect& pixels) {
  if (engine_) engine_->SetAreaBounds(pixels, textRect().width());
}

void RDTextObject::SetEngineSelection(TextRange selection) {
  if (engine_) engine_->SetSelection(selection);
}

}  // namespace vr

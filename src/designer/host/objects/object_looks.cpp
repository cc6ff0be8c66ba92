// The font and the alignment of fields and texts. While a text is edited, they are those of what is selected
// in it.
#include "automation/objects/report_object_proxy.h"
#include "automation/served/connected_font.h"
#include "designer/format/text/changed_look.h"
#include "designer/host/objects/object_design.h"
#include "framework/draw/font_manager.h"
#include "platform/base/enum_value.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/text/text_groups.h"
#include "report/definition/report_definition.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

RDTextObject* editedText(RDReportObject& object) {
  auto* const text = dynamic_cast<RDTextObject*>(&object);
  return text && text->IsInEditHighlight() && text->GetEngineDocument() ? text : nullptr;
}

// What is neither a field nor a text ends the call.
ConnectedFont& fontObjectOf(RDReportObject& object) {
  auto* const proxy = dynamic_cast<RDReportObjectProxy*>(object.GetProxy());
  ConnectedFont* const font = proxy ? proxy->fontObject() : nullptr;
  if (!font) throw COleException(E_UNEXPECTED);
  return *font;
}

// A text with several fonts keeps the rest of them: in bold, its large words stay large. Where nothing
// differs from the font that getFont answers, all of it counts.
FontCharFormat changesOf(const FontKey& before, const LogicalFont& wanted) {
  const FontCharFormat changes = GetFontChanges(before, wanted.GetKey());
  return changes.mask ? changes : wanted.GetCharFormat();
}

const LogicalFont* selectedFont(const RDReportDefinition& report, const RDTextObject& edited) {
  return report.GetFontManager()->GetFont(editorOf(edited).GetFontAndStyle());
}

}  // namespace

Result<ComPtr<IFontDisp>> ObjectDesign::getFont() const {
  const RDTextObject* const text = editedText(object());
  if (!text) return fontObjectOf(object()).Get(object().GetFont());
  const LogicalFont* const font = selectedFont(report(), *text);
  const ComPtr<IFont> made = font ? font->CreateOleFont() : nullptr;
  if (!made) return E_OUTOFMEMORY;
  return made.as<IFontDisp>();
}

Status ObjectDesign::setFont(Ready, IFontDisp* given) {
  ConnectedFont& fontObject = fontObjectOf(object());
  const ComPtr<IFont> font = given ? ComPtr<IFontDisp>(given).as<IFont>() : nullptr;
  if (!font) return given ? E_NOINTERFACE : E_INVALIDARG;
  const LogicalFont* const logical = report().GetFontManager()->GetFontFromOleFont(*font);
  if (!logical) return E_OUTOFMEMORY;
  const RDTextObject* const text = editedText(object());
  const LogicalFont* const present = text ? selectedFont(report(), *text) : object().GetFont();
  // The present font as the report takes it from a font object: in whole points. So 10.5 points stay while
  // another attribute changes, and become 10 when somebody asks for 10.
  const ComPtr<IFont> told = present ? present->CreateOleFont() : nullptr;
  std::optional<FontKey> before = told ? FontKey::from(*told) : std::nullopt;
  if (before && describe(*told).size.value != describe(*font).size.value) before->size = present->GetSize();
  const FontCharFormat changes = before ? changesOf(*before, *logical) : logical->GetCharFormat();
  if (text) return submit<TextChangeGroupCommand>(*text, TextLook{.font = changes}, textId::changeFont);
  if (auto failure = submit<ChangeFontCommand>(object(), changes)) return failure;
  return fontObject.Hold(given);
}

Result<VRAlignment> ObjectDesign::getAlignment() const {
  if (const RDTextObject* const text = editedText(object()))
    return VRAlignment(editorOf(*text).GetAlignment());
  if (const auto* const text = dynamic_cast<RDTextObject*>(&object()))
    return VRAlignment(text->GetHorAlignment());
  if (!object().IsFieldObject()) return E_UNEXPECTED;
  return VRAlignment((*object().GetObjectFormat())->horAlignment);
}

// Aligns the paragraphs that the selection touches.
Status ObjectDesign::alignSelection(RDTextObject& text, VRAlignment alignment) {
  const TextBeforeEdit before(text);
  TextObjectCommand::UndoState undo;
  if (auto e = editorOf(text).PrepareUndoForFormat(undo)) return e;
  editorOf(text).SetAlignment(alignment);
  return undo ? submit<EditTextCommand>(textId::editText, text, std::move(undo), before) : Status();
}

Status ObjectDesign::setAlignment(Ready, VRAlignment alignment) {
  if (!isKnownValue(alignment)) return QMSetError(error::invalidAlignment);
  if (auto* const text = dynamic_cast<RDTextObject*>(&object())) {
    const VRAlignment shown = alignment == vrDefaultAlign ? vrLeftAlign : alignment;
    if (editedText(*text)) return alignSelection(*text, shown);
    return submit<ChangeTextFormatCommand>(*text, shown);
  }
  if (!object().IsFieldObject()) return E_UNEXPECTED;
  RDReportObjectFormat format = *object().GetObjectFormat();
  format.edit().horAlignment = alignment;
  return submit<ChangeObjectFormatCommand>(object(), format);
}

}  // namespace vr

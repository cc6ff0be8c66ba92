#include "report/commands/text/text_commands.h"

#include <algorithm>

#include "framework/draw/draw_context.h"
#include "report/bands/section.h"
#include "report/commands/text/text_room.h"
#include "report/definition/report_definition.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// How wide the object can be where it stands.
int32_t widestSize(const RDTextObject& text) {
  return text.GetSection()->GetWidth() - text.GetPosition().x;
}

}  // namespace

TextBeforeEdit::TextBeforeEdit(RDTextObject& text)
    : severalLines(editorOf(text).IsMultiLine()), simpleText(text.simpleText) {}

TextObjectCommand::TextObjectCommand(RDReportDocument& report, int32_t nameId, const RDTextObject& text,
                                     UndoState undo, const TextBeforeEdit& before, int32_t insertedLength)
    : ObjectCommand(report, nameId, text),
      before_(before),
      undo_(std::move(undo)),
      insertedLength_(insertedLength),
      steps_(document) {}

// While it is pending, the edit is made but Do was not called: the command was refused.
TextObjectCommand::~TextObjectCommand() {
  if (isPending_) static_cast<void>(guarded([this] { return takeBack(); }));
}

ErrorCode TextObjectCommand::Do() {
  isPending_ = false;
  RDTextObject* text = nullptr;
  if (auto e = findObject(text)) return e;
  editorOf(*text).BeginUpdate();  // It has no end: it marks the text as changed, for readBack.
  const TextRange selected = editorOf(*text).GetSelection();
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = readBack(*text)) return e;
    return makeRoom(*text);
  });
  if (failure) return recoverFrom(failure, document, [this] { return takeBack(); });
  // The group goes on there. Who heard of the new size may have selected something else, or ended the editing.
  if (belongsToGroup_) editorOf(*text).SetSelection(selected);
  tell(*text);
  return 0;
}

ErrorCode TextObjectCommand::Undo() {
  RDTextObject* text = nullptr;
  if (auto e = findObject(text)) return e;
  if (auto e = readBeforeResizing(*text)) return e;
  if (auto e = steps_.undo()) return e;
  return takeBack();
}

ErrorCode TextObjectCommand::Redo() {
  RDTextObject* text = nullptr;
  if (auto e = turn(text)) return e;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = readBeforeResizing(*text)) return e;
    return steps_.redo();
  });
  if (failure) return recoverFrom(failure, document, [this] { return takeBack(); });
  tell(*text);
  return 0;
}

ErrorCode TextObjectCommand::takeBack() {
  RDTextObject* text = nullptr;
  if (auto e = turn(text)) return e;
  text->simpleText = before_.simpleText;
  tell(*text);
  return 0;
}

// The editor may be another one than that in which the edit was made.
ErrorCode TextObjectCommand::turn(RDTextObject*& text) {
  if (auto e = findObject(text)) return e;
  if (auto e = text->EnsureEngineDocument()) return e;
  RDRichTextEditor& editor = editorOf(*text);
  // Edits without a name are made while nobody edits the text in place: then there is nothing to draw.
  if (auto e = editor.Undo(*undo_, *text, nameId != kNoName)) return e;
  editor.BeginUpdate();
  return readBack(*text);
}

ErrorCode TextObjectCommand::readBack(RDTextObject& text) const {
  return belongsToGroup_ ? 0 : ReadTextBack(text);
}

// A cross-tab loads the texts of its cells anew into their editors when one changes its size.
ErrorCode TextObjectCommand::readBeforeResizing(RDTextObject& text) const {
  return belongsToGroup_ && hasResized_ ? ReadTextBack(text) : 0;
}

void TextObjectCommand::tell(RDTextObject& text) const {
  if (!belongsToGroup_) TellTextEdited(GetReportDefinition(), text, nameId);
}

// ---- The size

ErrorCode TextObjectCommand::makeRoom(RDTextObject& text) {
  Size size = text.GetSize();
  if (text.MayGrow()) {
    if (!belongsToGroup_) size.cy = text.MeasureText();
    return resizeTo(text, size);
  }
  if (!isTurned((*text.GetObjectFormat())->rotation)) AdjustSize(text, editorOf(text), size);
  if (auto e = resizeTo(text, size)) return e;
  return belongsToGroup_ ? 0 : resizeTo(text, SizeForLines(text));
}

ErrorCode TextObjectCommand::resizeTo(RDTextObject& text, Size size) {
  const uint16_t tag = nameId == textId::editText;  // In the notices 1 means typing.
  std::unique_ptr<QMCommand> resize = ResizeForText(GetDocument(), text, size, tag);
  if (!resize) return 0;
  hasResized_ = true;
  if (auto e = readBeforeResizing(text)) return e;
  return steps_.run(std::move(resize));
}

void TextObjectCommand::AdjustSize(RDTextObject& text, RDRichTextEditor& editor, Size& size) const {
  const int32_t most = widestSize(text);
  if (size.cx >= most) {
    if (text.IsInEditHighlight()) editor.ScrollToView();
    return;
  }
  if (before_.severalLines || editor.GetNumLines() <= 1 || editor.GetNumPars() > 1) return;
  // The only line has just been broken. One typed character needs little more width; an inserted text is
  // measured.
  if (insertedLength_ == 1)
    editor.AddFontHeight(size.cx);
  else
    editor.GetUnwrappedWidth(size.cx);
  size.cx = std::min(size.cx, most);
}

void EditTextCommand::AdjustSize(RDTextObject& text, RDRichTextEditor& editor, Size& size) const {
  const bool isEdited = text.IsInEditHighlight();
  if (editor.GetNumPars() == 1 && editor.GetNumLines() == 1) {
    const int32_t line = editor.GetDisplayDC().GetScaler().FromDeviceHeight(editor.GetLinesHeight(1, 1));
    size.cy = isEdited ? line : std::max(size.cy, line);
  }
  const int32_t most = widestSize(text);
  if (size.cx >= most || before_.severalLines || !isEdited) return;
  editor.GetUnwrappedWidth(size.cx);
  size.cx = std::min(size.cx, most);
}

}  // namespace vr

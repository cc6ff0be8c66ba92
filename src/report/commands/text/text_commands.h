// Edits of a text object that its editor has already made, as commands. They make room for the text, tell the
// report, and take the edit back and make it again through the editor.
//
//   const TextBeforeEdit before(text);
//   RDRichTextEditor::UndoState undo;
//   if (auto e = editor.KeyInsert(c, {}, undo)) return e;
//   if (undo)
//     report.SubmitCommand(std::make_unique<TextObjectCommand>(report, textId::editText, text,
//                                                              std::move(undo), before));
//
// An edit whose command fails, or is never done, is taken back.
#pragma once
#include "report/commands/command_steps.h"
#include "report/commands/report_command.h"
#include "report/text/editor/rich_text_editor.h"

namespace vr {

// What an edit may change, and its command needs. The object must have an editor.
struct TextBeforeEdit {
  explicit TextBeforeEdit(RDTextObject&);
  bool severalLines;
  bool simpleText;  // the object's member of that name
};

// Typing and deleting. An object that cannot grow on a page becomes wider when its only line no longer fits,
// and as high as its lines.
class TextObjectCommand : public ObjectCommand {
 public:
  using UndoState = RDRichTextEditor::UndoState;
  // The name says what the report is told.
  // `insertedLength` counts characters. An object whose only line no longer fits gets a little wider for a
  // single one, and for more of them as wide as the whole line.
  TextObjectCommand(RDReportDocument&, int32_t nameId, const RDTextObject&, UndoState, const TextBeforeEdit&,
                    int32_t insertedLength = 1);
  ~TextObjectCommand() override;

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

  // For a step of a group, which reads the text back and fits a growing object to it when all is done.
  void LeaveTextToGroup() { belongsToGroup_ = true; }
  bool HasResized() const { return hasResized_; }

 protected:
  // What else an object that cannot grow needs than room for its lines.
  virtual void AdjustSize(RDTextObject&, RDRichTextEditor&, Size&) const;

  const TextBeforeEdit before_;

 private:
  ErrorCode makeRoom(RDTextObject&);
  ErrorCode resizeTo(RDTextObject&, Size);
  ErrorCode turn(RDTextObject*&);  // Takes the edit back, or makes it again. Answers the object.
  ErrorCode takeBack();
  ErrorCode readBack(RDTextObject&) const;
  ErrorCode readBeforeResizing(RDTextObject&) const;
  void tell(RDTextObject&) const;

  UndoState undo_;
  const int32_t insertedLength_;
  bool isPending_ = true, belongsToGroup_ = false, hasResized_ = false;
  CommandSteps steps_;
};

// A change of formats. One line gets the height that it needs.
class EditTextCommand : public TextObjectCommand {
 public:
  using TextObjectCommand::TextObjectCommand;

 protected:
  void AdjustSize(RDTextObject&, RDRichTextEditor&, Size&) const override;
};

class InsertFieldInTextCommand : public TextObjectCommand {
 public:
  using TextObjectCommand::TextObjectCommand;

 protected:
  void AdjustSize(RDTextObject&, RDRichTextEditor&, Size&) const override {}
};

}  // namespace vr

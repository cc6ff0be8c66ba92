// Several edits of one text object that stand in the history as one. Unlike the single edits, these commands
// make them: nothing has changed before Do.
#pragma once
#include "framework/draw/char_format.h"
#include "report/commands/fields/pasted_fields.h"
#include "report/commands/text/text_commands.h"

namespace vr {

class TextObjectGroupCommand : public ObjectCommand {
 public:
  TextObjectGroupCommand(RDReportDocument&, const RDTextObject&, int32_t nameId);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

 protected:
  // Edits the text. Each edit is given to `keep` before the next one; after a failure those are taken back.
  virtual ErrorCode Edit(RDTextObject&, RDRichTextEditor&) = 0;
  ErrorCode keep(std::unique_ptr<TextObjectCommand>);
  // The field replaces what is selected.
  ErrorCode insertField(RDTextObject&, RDFieldElement&, int32_t nameId);

  CommandSteps edits_;
  bool hasResized_ = false;

 private:
  ErrorCode fit(RDTextObject&);
  void tell(RDTextObject&) const;

  bool simpleText_ = false;       // of the object, before the edits
  std::vector<int32_t> notices_;  // the names of the edits, which say what to tell
  CommandSteps resize_;
};

struct TextLook {
  FontCharFormat font;  // What its mask names is applied.
  std::optional<Color> colour;
  std::optional<int32_t> characterSpacing;  // twips
};

// Changes the look of what is selected in the editor, with the fields in it. Where nothing is selected, it
// inserts a blank that has the new look, and selects that.
class TextChangeGroupCommand : public TextObjectGroupCommand {
 public:
  TextChangeGroupCommand(RDReportDocument&, const RDTextObject&, TextLook, int32_t nameId);

 private:
  ErrorCode Edit(RDTextObject&, RDRichTextEditor&) override;
  ErrorCode changeSelectedField(RDTextObject&, const RDRichTextEditor&);

  const TextLook look_;
};

// Replaces what is selected by the paragraphs of another text object, which lose their formats: only the
// looks of their runs come along. With fields the object may grow from then on, unless it is turned. A text
// of more than 500 paragraphs cannot be undone, after a question.
class TextParagraphCommand : public TextObjectGroupCommand {
 public:
  TextParagraphCommand(RDReportDocument&, const RDTextObject&, std::unique_ptr<RDTextObject> source,
                       PastedFields = {});
  ~TextParagraphCommand() override;

  bool CanUndo() const override { return canUndo_; }
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

 private:
  ErrorCode Edit(RDTextObject&, RDRichTextEditor&) override;
  ErrorCode letGrow(const RDTextObject&);
  ErrorCode insert(RDTextObject&, RDParagraphElement&);
  ErrorCode prepare(RDTextObject&, int32_t length, std::unique_ptr<TextObjectCommand>&);
  void showTop() const;

  std::unique_ptr<RDTextObject> source_;  // gone after Do
  PastedFields fields_;                   // that have come with the source
  const bool canUndo_;
};

}  // namespace vr

// The font and the colour of a field or a text, and the alignment of a text.
#pragma once
#include <functional>
#include <vector>

#include "framework/draw/char_format.h"
#include "framework/draw/font_key.h"
#include "model/enums.h"
#include "report/commands/value_command.h"
#include "report/definition/change.h"
#include "report/text/paragraph.h"

namespace vr {

class RDTextObject;

// The object also gets the size at which it shows as much as before, and a text room for all of its lines.
class ChangeFontCommand : public ObjectCommand {
 public:
  // Changes what the format's mask names, the colour if there is one, and in a text the spacing.
  ChangeFontCommand(RDReportDocument&, const RDReportObject&, FontCharFormat changes,
                    std::optional<Color> = {}, std::optional<int32_t> characterSpacing = {});

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override { return steps_.undo(); }
  ErrorCode Redo() override { return steps_.redo(); }

 private:
  ErrorCode makeRoom(const RDReportObject&, const LogicalFont&);

  FontCharFormat changes_;
  std::optional<Color> colour_;
  std::optional<int32_t> characterSpacing_;  // twips
  CommandSteps steps_;
};
// In a text all runs and fields change, whatever fonts they have.
using ChangeTextFontCommand = ChangeFontCommand;

// Changes the formats of all paragraphs. The object grows if its text needs more room then.
class ChangeParagraphsCommand : public ObjectCommand {
 public:
  using Change = std::function<void(ParagraphFormat&)>;
  ChangeParagraphsCommand(RDReportDocument&, const RDReportObject& text, Change,
                          ChangeCode = ChangeTextFormat);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

 private:
  ErrorCode set(const std::vector<ParagraphFormat>&);

  Change change_;
  ChangeCode notice_;
  std::vector<ParagraphFormat> before_, after_;
  CommandSteps growth_;  // gives the object the room that its text needs in the new formats
};

class ChangeTextFormatCommand : public ChangeParagraphsCommand {
 public:
  ChangeTextFormatCommand(RDReportDocument&, const RDReportObject& text, VRAlignment);
};

struct TextOptions {
  static TextOptions of(const RDTextObject&);
  bool operator==(const TextOptions&) const = default;

  bool suppressIfDuplicated = false, suppressEmbeddedFieldBlankLines = false;
  uint16_t maxNumberOfLines = 0;  // 0: no limit
};

class ChangeTextOptionsCommand : public ValueCommand<TextOptions, ObjectCommand> {
 public:
  ChangeTextOptionsCommand(RDReportDocument&, const RDReportObject& text, const TextOptions&);

 private:
  ErrorCode get(TextOptions&) const override;
  ErrorCode set(const TextOptions&) override;
};

}  // namespace vr

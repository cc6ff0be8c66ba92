// A text object as its design host edits it, in place. Points and rectangles are pixels of the host's window,
// and its zoom is num / den.
#pragma once
#include <functional>

#include "designer/host/design.h"
#include "report/fields/field_definition.h"
#include "report/text/editor/rich_text_editor.h"
#include "report/text/text_object.h"
#include "served/IDTextObject.h"

namespace vr {

class PastedFields;

class TextDesign : public Faces<TextDesign, DesignOf<RDTextObject>, IDTextObject> {
 public:
  using Faces::Faces;

  One isCurrentEditing() const;
  Status startEditing(Ready, HostWindow, int32_t clientLeft, int32_t clientTop, int32_t clientRight,
                      int32_t clientBottom);
  Status endEditing();
  Status startInsertingEmbeddedField(Ready, HostWindow, HostDevice, int16_t num, int16_t den,
                                     int32_t clientLeft, int32_t clientTop, int32_t clientRight,
                                     int32_t clientBottom);
  Status endInsertingEmbeddedField();
  Status activateTextObject(Ready, HostWindow);
  Status deactivateTextObject();
  Status handleOnChar(Ready, int16_t nChar);
  Status handleOnKeyDown(Ready, int16_t nChar, bool shiftDown, bool controlDown, bool altDown);
  Status handleLButtonDown(HostWindow, int16_t nFlags, int32_t pointX, int32_t pointY);
  Status handleLButtonUp(int16_t nFlags, int32_t pointX, int32_t pointY);
  Status handleMouseMove(int16_t nFlags, int32_t pointX, int32_t pointY);
  Status handleDoubleClick(int16_t nFlags, int32_t pointX, int32_t pointY);
  Status handleOnScroll(int16_t num, int16_t den, int32_t clientLeft, int32_t clientTop, int32_t clientRight,
                        int32_t clientBottom);
  Status getSelection(int32_t& start, int32_t& end) const;
  // The lower right corner of the character at the end of the selection, as if nothing were scrolled.
  Status getCurrentSelectionOffset(int32_t& xOffset, int32_t& yOffset) const;
  Result<std::string> getSelectedText() const;
  Status performPaste(Ready, const std::string& text);
  Status insertEmbeddedField(Ready, HostWindow, RDFieldDefinition& fieldDefinition);
  Status insertSpecialVarField(Ready, HostWindow, VRSpecialVarType specialVarType);
  Status setSelectionByPoint(int32_t pointX, int32_t pointY);
  Status copyTextToClipboard();
  Status getSelectedEmbeddedField(VARIANT_BOOL& selected, BSTR& fieldName) const;
  Status formatEmbededField(Ready, HostWindow);
  One isTextObjectInCrossTab() const;
  One hasEmbeddedFieldSelected() const;
  Status getSelectedEmbededFieldRect(int32_t& left, int32_t& top, int32_t& right, int32_t& bottom) const;
  // The width is in the editor's units; 0: that of what the field shows.
  Status changeEmbeddedFieldSize(Ready, int32_t width);
  RDReportObject* getTextObjectInCrossTabParent() const;
  Status insertFromFile(Ready, HostWindow);

 private:
  RDRichTextEditor& editor() const;  // E_UNEXPECTED ends the call if the text has none.
  // Runs an edit of the editor, and then its command.
  using Edit = std::function<ErrorCode(RDRichTextEditor&, RDRichTextEditor::UndoState&)>;
  Status runEdit(const Edit&);
  Status insertParagraphs(std::unique_ptr<RDTextObject>);  // in place of the selection
  // What was copied from a text of a report, if it reads like this; else null.
  std::unique_ptr<RDTextObject> copiedText(const std::string& text, PastedFields&) const;

  char16_t highSurrogate_ = 0;  // waits for the other half of its character
};

}  // namespace vr

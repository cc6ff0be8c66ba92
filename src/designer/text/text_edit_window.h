// The window in which an expert lets the user write a text, with fields in it, before there is a report.
//
// It keeps no text: what it shows and changes is the editor's document of the text object. The object takes
// the changes over when the window lets it go.
#pragma once
#include <array>
#include <functional>
#include <vector>

#include "platform/ole/ole.h"
#include "platform/window/window.h"
#include "report/text/editor/rich_text_editor.h"

namespace vr {

class RDFieldDefinition;
class RDReportDefinition;
class RDTextObject;

class RDTextEditWnd : public CWnd {
 public:
  // What the window needs of the expert around it.
  struct ExpertInfo {
    std::function<void()> textChanged;  // The expert may now be able to finish, or no longer.
    // The fields that were dropped; `dropped` is what QM_DROP has brought.
    std::function<std::vector<RDFieldDefinition*>(intptr_t dropped)> fieldsOf;
  };

  explicit RDTextEditWnd(RDReportDefinition& report) : report_(report) {}
  ~RDTextEditWnd() override;
  void SetExpertInfo(ExpertInfo expert) { expert_ = std::move(expert); }
  // Null for none. The object must live until another one takes its place.
  ErrorCode SetTextObject(RDTextObject*);

  // The editing commands work on the selection. Without a text object they answer error::memoryFull.
  ErrorCode SelectAll();
  ErrorCode CopyToClipboard();  // Leaves the clipboard alone if nothing is selected.
  ErrorCode Cut();
  ErrorCode PasteFromClipboard();  // Does nothing if the clipboard has none of the formats.
  void DeleteSelection();
  ErrorCode InsertParagraphs(const RDTextObject& source);  // without breaks between them
  ErrorCode InsertEmbeddedField(RDFieldDefinition&);

  static std::array<ClipFormat, 2> GetClipboardFormats();  // that can be pasted, the best first
  static bool CanPaste(const DataObject&);

 protected:
  intptr_t OnMessage(const Msg&) override;
  void OnPaint(CDC&) override;

 private:
  ErrorCode attach(RDTextObject&);
  ErrorCode detach();
  void onKeyDown(uint16_t key);
  void onCharacter(char32_t);
  bool onDragOver(Point& screen);  // moves the point, which tells who drags that he may drop here
  bool onDrop(intptr_t dropped);
  void textChanged();
  void tellExpert();
  void showCaret();
  void hideCaret();
  void restartCaret();
  void blink();

  RDReportDefinition& report_;
  ExpertInfo expert_;
  RDTextObject* text_ = nullptr;
  Ref<RDRichTextEditor> editor_;  // the text object's, while there is one
  bool caretShown_ = false;
};

}  // namespace vr

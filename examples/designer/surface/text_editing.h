// A text that is being edited in place, from a double click until a click elsewhere, Escape, or anything that
// needs the report as it is written. The report's own editor does the work: it gets the keys and the mouse,
// and draws the caret and the selection with the text.
#pragma once
#include "client/DReportObject.h"
#include "client/DTextObject.h"
#include "designer/surface/scale.h"
#include "platform/window/window.h"

struct DraggedField;
class Surface;

class TextEditing {
 public:
  // Begins, with the caret where the mouse was. A failure is thrown, and leaves nothing behind.
  TextEditing(Surface&, const vr::client::ReportObject& text, vr::Point pixel);
  TextEditing(const TextEditing&) = delete;
  ~TextEditing();  // The report takes the text over.

  const vr::client::ReportObject& object() const { return object_; }
  // The object that draws the text: the text object itself, or the cross-tab that has it.
  const vr::client::ReportObject& drawnBy() const { return drawnBy_; }
  bool contains(vr::Point pixel) const;

  // Whether the message was for the text.
  bool handle(const vr::Msg&);

  // ---- What is selected in it
  bool hasSelection() const;
  void copy();
  void paste();   // what the clipboard has as text
  void remove();  // or what follows the caret
  void selectAll();
  // Inserts a field in place of the selection.
  void insert(const DraggedField&);
  // Shows where a field would go that is dropped here.
  void aim(vr::Point pixel);

 private:
  void followView();  // before each call that depends on where the text is shown
  void press(uint16_t key, bool shift = false, bool control = false);
  void type(char32_t character);
  bool onPress(const vr::Msg&);

  Surface& surface_;
  const vr::client::ReportObject object_;
  const vr::client::DTextObject text_;
  const vr::client::ReportObject drawnBy_;
  vr::Rect shown_;  // as the editor knows it: the pixels and the zoom
  Scale scale_;
  bool isPressed_ = false;  // The mouse selects.
};

// A small dialog in the middle of the diagram. It tells the user where tables come from, while the diagram
// has none or he is still to choose among many.
#pragma once
#include "dialogs/link-tables.h"
#include "framework/controls/window_object.h"
#include "framework/dialogs/control_dialog.h"

namespace vr {

class VLinkTablesPrompt : public TDialog {
 public:
  explicit VLinkTablesPrompt(CWnd& diagram)
      : TDialog(&diagram, kTemplate), diagram_(diagram), ground_(diagram) {}
  // Shows the prompt in the middle of the diagram, or hides it.
  void Show(bool);
  void Recentre() {
    if (ground_ && ground_.IsWindowVisible()) Show(true);
  }

 private:
  using enum linkTablesPrompt::Id;
  void OnOK() override { Show(false); }
  void OnCancel() override { Show(false); }
  intptr_t OnMessage(const Msg&) override;

  // A dialog inside another window has no background of its own. This window is the background, so that boxes
  // behind the prompt do not shine through.
  class Ground : public TWindowObject {
   public:
    explicit Ground(CWnd& diagram) : TWindowObject(&diagram) { attributes_.style |= WS_BORDER; }
    WindowClass GetWindowClass() const override { return {.background = COLOR_BTNFACE}; }
  };

  CWnd& diagram_;
  Ground ground_;
};

}  // namespace vr

// Frames: a window with bars around its content. The user may dock a bar at another side, let it float, or
// hide it.
//
//   bool FormulaFrame::OnInitDialog() {
//     toolBar_.CreateEx(0, toolBar_.windowClass(), "Tools", WS_CHILD | WS_VISIBLE, {}, this, 59392);
//     DockControlBar(toolBar_, DockSide::Top);
//     fields_.CreateEx(0, fields_.windowClass(), "Field Tree", WS_CHILD | WS_VISIBLE, {}, this, 16407);
//     DockControlBar(fields_, DockSide::Left, 200);
//     SetClient(text_);
//
// It runs modally, like a dialog, and scripts know it by its id. It has no default button: keys are for the
// control that has the focus, and for the accelerators.
//
// Commands that the frame does not handle go to its content. While there is nothing else to do it asks for
// the state of each command in its tool bars (window/command_ui.h), and before a menu opens for those in the
// menu.
#pragma once
#include <string>
#include <string_view>

#include "platform/res/resource.h"
#include "platform/window/menu.h"
#include "platform/window/window.h"

namespace vr {

class CToolBarCtrl;

enum class DockSide : uint8_t { Left, Right, Top, Bottom };

class CFrameWnd : public CDialog {
 public:
  explicit CFrameWnd(uint16_t id, CWnd* owner = nullptr) : CDialog(id, owner) {}
  uint16_t accelerators = 0;      // a table of the resources
  std::vector<Accelerator> keys;  // a program's own; they come before those

  void SetClient(CWnd& child);  // fills what the bars leave
  void SetMenu(CMenu);          // The menu consists of popups, and stands below the title.
  CMenu& GetMenu() { return menu_; }
  bool IsZoomed() const;  // maximized

  // Any child of the frame, with its text as the title; ids tell them apart. `extent` is its width at the
  // left and right, its height at the top and bottom; 0: what it needs. Those at one side share its length.
  void DockControlBar(CWnd& bar, DockSide, int extent = 0);
  void ShowControlBar(const CWnd& bar, bool show);
  bool IsBarVisible(const CWnd& bar) const;
  std::string GetBarState() const;           // where the bars are, for the next time
  bool SetBarState(std::string_view state);  // Answers false if the state is damaged, or of another version.

  bool PreTranslateMessage(const Msg&) override;

 protected:
  intptr_t OnMessage(const Msg&) override;
  std::shared_ptr<Peer> makeWindow(CWnd* parent) override;

 private:
  HWND client_ = 0;
  CMenu menu_;
};

void UpdateToolBar(CToolBarCtrl&, CWnd& target);  // asks for the state of each of its commands

}  // namespace vr

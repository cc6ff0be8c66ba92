// A plain window that knows how it is to be made, and may scroll. A class sets its attributes in its
// constructor, and paints in Paint:
//
//   Diagram::Diagram(CWnd* parent) : TWindowObject(parent) {
//     attributes_.style |= WS_HSCROLL | WS_VSCROLL;
//     scroller_ = std::make_unique<WindowScroller>(*this, Size{8, 8}, Size{100, 100});
//   }
#pragma once
#include "platform/window/application.h"
#include "platform/window/style.h"
#include "platform/window/window_scroller.h"

namespace vr {

class TWindowObject : public CWnd {
 public:
  struct Attributes {
    uint32_t style = 0, exStyle = 0;
    // Empty: the system chooses. Its size follows the window's, unless that is minimized or maximized.
    Rect place;
    uint16_t id = 0xFFFF;  // by which nobody looks for a child window
    std::string title;
  };
  struct WindowClass {
    CursorKind cursor = CursorKind::Arrow;
    int background = COLOR_WINDOW;
  };

  // With a parent the window is a visible child, else a visible window of its own.
  explicit TWindowObject(CWnd* parent, std::string_view title = {});
  using CWnd::Create;
  TWindowObject* Create();  // itself; null when no window was made

  virtual std::string_view GetClassName() const { return "VRW::DEFAULT"; }
  virtual WindowClass GetWindowClass() const { return {}; }
  virtual bool CanClose() { return true; }  // False: WM_CLOSE does nothing.
  const Attributes& GetAttributes() const { return attributes_; }
  WindowScroller* GetScroller() const { return scroller_.get(); }

  intptr_t WindowProc(const Msg&) override;

 protected:
  virtual bool CreateWindowEx(std::string_view className, const Attributes&, CWnd* parent);
  virtual void SetupWindow() {}              // The window is there, and not yet shown.
  virtual void Paint(CDC&, Rect invalid) {}  // The rectangle is in client coordinates.
  intptr_t OnMessage(const Msg&) override;
  void OnPaint(CDC&) override;

  Attributes attributes_;
  std::unique_ptr<WindowScroller> scroller_;
  int status_ = 0;  // A positive value after SetupWindow makes Create fail.

 private:
  intptr_t OnCreate(const Msg&);
  void OnSize(uintptr_t kind);
  void beginAutoScroll();
  void endAutoScroll();

  CWnd* parent_;
  Point mouse_;
  bool autoScrolling_ = false;
};

}  // namespace vr

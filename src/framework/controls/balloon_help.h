// A help text beside the mouse, which is hidden meanwhile. As soon as the mouse moves or a key is pressed,
// the balloon asks its owner to put it away:
//
//   balloon_ = BalloonHelpWnd::Show(*this, text);
//   ...
//   case QM_DISMISS_BALLOON: return BalloonHelpWnd::Dismiss(balloon_);
#pragma once
#include "framework/controls/window_object.h"
#include "platform/draw/font.h"

namespace vr {

class BalloonHelpWnd : public TWindowObject {
 public:
  // Null: no window could be made.
  static std::unique_ptr<BalloonHelpWnd> Show(CWnd& owner, std::string_view text);
  static bool Dismiss(std::unique_ptr<BalloonHelpWnd>&);  // Always true. It may be null.

  BalloonHelpWnd(CWnd& owner, std::string_view text);
  ~BalloonHelpWnd() override;
  // Only the class under which the window is registered: no code here looks for the name.
  std::string_view GetClassName() const override { return "OrvathBalloonHelp"; }

 protected:
  void SetupWindow() override { Layout(); }
  void Paint(CDC&, Rect invalid) override;
  intptr_t OnMessage(const Msg&) override;

 private:
  void Layout();
  bool hasMouseLeft(Point inClient) const;

  LOGFONT font_;
  std::string text_;
  Point cursor_;  // on the screen, when the balloon was placed
};

}  // namespace vr

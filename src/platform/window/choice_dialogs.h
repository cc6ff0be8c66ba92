// The toolkit's dialogs for colours and fonts. Scripts (script.h) choose by SetCurrent... and press Enter.
#pragma once
#include "platform/draw/font.h"
#include "platform/window/window.h"

namespace vr {

inline constexpr uint32_t CC_SHOWHELP = 8;

class CColorDialog : public CDialog {
 public:
  explicit CColorDialog(Color initial = {}, uint32_t flags = 0, CWnd* parent = nullptr);
  Color GetColor() const { return color_; }
  void SetCurrentColor(Color);

 protected:
  std::shared_ptr<Peer> makeWindow(CWnd* parent) override;

 private:
  Color color_;
  uint32_t flags_;
};

class CFontDialog : public CDialog {
 public:
  explicit CFontDialog(const LOGFONT& initial, CWnd* parent = nullptr);  // its height in pixels
  const LOGFONT& GetCurrentFont() const { return font_; }
  void SetCurrentFont(const LOGFONT&);

 protected:
  std::shared_ptr<Peer> makeWindow(CWnd* parent) override;

 private:
  LOGFONT font_;
};

}  // namespace vr

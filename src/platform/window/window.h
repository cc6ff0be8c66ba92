// Windows. Every message enters through WindowProc; a class answers its own in a switch over m.key().
//
//   intptr_t AlertDialog::OnMessage(const Msg& m) {
//     switch (m.key()) {
//       case command(kEnabled): updateOk(); return 0;
//     }
//     return CDialog::OnMessage(m);
//   }
#pragma once
#include <string>
#include <string_view>

#include "platform/com/object.h"
#include "platform/window/message.h"

namespace vr {

class CDC;
struct LOGFONT;
struct Peer;  // the toolkit's side
enum class CursorKind : uint8_t {
  Arrow, Cross, Wait, Text, SizeAll, SizeHorizontal, SizeVertical, SizeFalling, SizeRising, Hand, Forbidden, Help
};

class CWnd : public CCmdTarget {
 public:
  CWnd() = default;
  ~CWnd() override;
  HWND handle() const;                                    // 0 when there is no window
  explicit operator bool() const { return peer_ != nullptr; }
  virtual bool Create(CWnd* parent, Rect, uint16_t id);   // a child, or a window of its own without a parent
  virtual bool DestroyWindow();

  intptr_t SendMessage(uint32_t id, uintptr_t w = 0, intptr_t l = 0);
  void PostMessage(uint32_t id, uintptr_t w = 0, intptr_t l = 0);  // from any thread
  virtual intptr_t WindowProc(const Msg& m) { return OnMessage(m); }

  CWnd* GetDlgItem(uint16_t id) const;  // never a temporary: a control has one object
  template <class T>
  T* item(uint16_t id) const {
    return dynamic_cast<T*>(GetDlgItem(id));
  }
  bool SubclassDlgItem(uint16_t id, CWnd& parent);
  uint16_t GetDlgCtrlID() const;
  CWnd* GetParent() const;
  std::string GetWindowText() const;
  void SetWindowText(std::string_view);
  void EnableWindow(bool = true);
  bool IsWindowEnabled() const;
  void ShowWindow(bool = true);
  bool IsWindowVisible() const;
  void SetFocus();
  static CWnd* GetFocus();
  void SetCapture();
  static void ReleaseCapture();
  static CWnd* GetCapture();
  Rect GetClientRect() const;
  Rect GetWindowRect() const;           // on the screen
  Rect GetWindowRectInParent() const;
  void MoveWindow(Rect);                // in the parent
  Point ClientToScreen(Point) const;
  Point ScreenToClient(Point) const;
  void SetFont(const LOGFONT&);
  LOGFONT GetFont() const;
  void SetCursor(CursorKind);
  void Invalidate();
  void InvalidateRect(Rect);
  void UpdateWindow();
  uint32_t SetTimer(uint32_t id, uint32_t milliseconds);  // WM_TIMER with the id
  void KillTimer(uint32_t id);

 protected:
  virtual intptr_t OnMessage(const Msg& m) { return DefWindowProc(m); }
  virtual void OnPaint(CDC&) {}                                      // a window of our own; controls paint themselves
  virtual bool OnChildNotify(const Msg&, intptr_t&) { return false; }  // a control sees its notification first
  virtual void PostNcDestroy() {}                                    // the last call; may delete the object
  intptr_t DefWindowProc(const Msg&);
  friend struct Peer;
  Peer* peer_ = nullptr;
};
CWnd* windowFrom(HWND);  // null when it is gone
HWND adoptHostWindow(uint64_t nativeId);  // a host's own window as a parent for ours

class CDialog : public CWnd {
 public:
  explicit CDialog(uint16_t templateId, CWnd* parent = nullptr) : template_(templateId), parentWindow_(parent) {}
  virtual int DoModal();                 // without a display: IDCANCEL, unless a script drives it
  virtual bool Create(CWnd* parent);     // modeless
  using CWnd::Create;
  void EndDialog(int result);
  uint16_t templateId() const { return template_; }

 protected:
  intptr_t OnMessage(const Msg&) override;
  virtual bool OnInitDialog() { return true; }  // false: the focus is set already
  virtual void OnOK() { EndDialog(IDOK); }
  virtual void OnCancel() { EndDialog(IDCANCEL); }

 private:
  uint16_t template_;
  CWnd* parentWindow_;
};

}  // namespace vr

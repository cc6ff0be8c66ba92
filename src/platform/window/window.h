// Windows. Every message enters through WindowProc; a class answers its own in a switch over m.key().
//
//   intptr_t AlertDialog::OnMessage(const Msg& m) {
//     switch (m.key()) {
//       case command(kEnabled): updateOk(); return 0;
//     }
//     return CDialog::OnMessage(m);
//   }
//
// A window has one object, which may be deleted at any time, also in its own message: the window goes too.
// Windows belong to the thread that first made one; other threads post and send.
#pragma once
#include <atomic>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/com/object.h"
#include "platform/window/message.h"

namespace vr {

class Bitmap;
class CDC;
struct CDataExchange;
struct DialogTemplate;
struct LOGFONT;
struct SCROLLINFO;
struct Peer;  // the toolkit's side
enum class CursorKind : uint8_t {
  Arrow,
  Cross,
  Wait,
  Text,
  SizeAll,
  SizeHorizontal,
  SizeVertical,
  SizeFalling,
  SizeRising,
  Hand,
  Forbidden,
  Help
};

// ShowWindow; false hides and true shows
inline constexpr int SW_HIDE = 0, SW_SHOWNORMAL = 1, SW_SHOWMINIMIZED = 2, SW_SHOWMAXIMIZED = 3,
                     SW_SHOWNOACTIVATE = 4, SW_SHOW = 5, SW_SHOWNA = 8, SW_RESTORE = 9;

class CWnd : public CCmdTarget {
 public:
  CWnd() = default;
  ~CWnd() override;
  HWND handle() const { return handle_; }  // 0 when there is no window
  explicit operator bool() const { return peer_ != nullptr; }
  // What Create makes: a control's class, or none for a plain window.
  virtual std::string_view windowClass() const { return {}; }
  virtual bool Create(CWnd* parent, Rect, uint16_t id);  // a child, or a window of its own without a parent
  // With styles (window/style.h), and of any class.
  bool CreateEx(uint32_t exStyle, std::string_view windowClass, std::string_view text, uint32_t style, Rect,
                CWnd* parent, uint16_t id);
  virtual bool DestroyWindow();

  intptr_t SendMessage(uint32_t id, uintptr_t w = 0, intptr_t l = 0);
  void PostMessage(uint32_t id, uintptr_t w = 0, intptr_t l = 0);
  virtual intptr_t WindowProc(const Msg& m) { return OnMessage(m); }
  // Keys and mouse on their way to a window: it is asked first, then those around it. True takes them away.
  virtual bool PreTranslateMessage(const Msg&) { return false; }

  CWnd* GetDlgItem(uint16_t id) const;  // never a temporary: a control has one object
  template <class T>
  T* item(uint16_t id) const {
    return dynamic_cast<T*>(GetDlgItem(id));
  }
  bool SubclassDlgItem(uint16_t id, CWnd& parent);
  bool SubclassWindow(CWnd& window);  // takes the window over from its present object
  uint16_t GetDlgCtrlID() const;
  CWnd* GetParent() const;
  CWnd* GetTopLevelParent() const;
  std::vector<CWnd*> children() const;  // in tab order
  // Whether `within` is a child of this window, or lies in one.
  bool IsChild(const CWnd* within) const;
  std::string_view GetClassName() const;
  uint32_t GetStyle() const;
  uint32_t GetExStyle() const;
  bool ModifyStyle(uint32_t remove, uint32_t add);  // true when that changes it
  std::string GetWindowText() const;
  void SetWindowText(std::string_view);
  void EnableWindow(bool = true);
  bool IsWindowEnabled() const;  // True only if the windows around it are enabled too.
  void ShowWindow(int command = SW_SHOW);
  bool IsWindowVisible() const;
  void SetFocus();
  static CWnd* GetFocus();
  void SetCapture();
  static void ReleaseCapture();
  static CWnd* GetCapture();
  Rect GetClientRect() const;
  Rect GetWindowRect() const;  // on the screen
  Rect GetWindowRectInParent() const;
  void MoveWindow(Rect);  // in the parent
  // Null: over its parent or owner; without one, on its screen.
  void CenterWindow(CWnd* over = nullptr);
  void BringWindowToTop();
  Point ClientToScreen(Point) const;
  Point ScreenToClient(Point) const;
  void SetFont(const LOGFONT&);
  LOGFONT GetFont() const;
  void SetIcon(const Bitmap*);
  void SetCursor(CursorKind);
  void Invalidate();
  void InvalidateRect(Rect);
  void UpdateWindow();
  void ScrollWindow(int dx, int dy);               // the content, with the windows in it
  void SetScrollInfo(int bar, const SCROLLINFO&);  // the window's own bars (window/scroll.h)
  SCROLLINFO GetScrollInfo(int bar) const;
  void SetRedraw(bool on) { SendMessage(WM_SETREDRAW, on); }
  uint32_t SetTimer(uint32_t id, uint32_t milliseconds);  // WM_TIMER with the id
  void KillTimer(uint32_t id);

 protected:
  virtual intptr_t OnMessage(const Msg& m) { return DefWindowProc(m); }
  virtual void OnPaint(CDC&) {}  // Called for plain windows; controls paint themselves.
  // A control sees first what it tells its parent. If this answers true, the parent does not hear of it.
  virtual bool OnChildNotify(const Msg&, intptr_t& answer) { return false; }
  virtual void PostNcDestroy() {}  // the last call; may delete the object
  intptr_t DefWindowProc(const Msg&);
  friend struct Peer;
  Peer* peer_ = nullptr;

 private:
  std::atomic<HWND> handle_{0};  // other threads post by it
};
CWnd* windowFrom(HWND);                                                // null when it is gone
void PostMessage(HWND, uint32_t id, uintptr_t w = 0, intptr_t l = 0);  // lost when it is gone
// A class of plain windows for templates' custom controls and CreateEx: `make` gives each its object. The
// first one of a name stays.
void RegisterWindowClass(std::string_view name, std::unique_ptr<CWnd> (*make)());
HWND adoptHostWindow(uint64_t nativeId);  // a host's own window as a parent for ours

class CDialog : public CWnd {
 public:
  explicit CDialog(uint16_t templateId, CWnd* parent = nullptr);
  explicit CDialog(DialogTemplate, CWnd* parent = nullptr);  // made by the program
  ~CDialog() override;
  virtual int DoModal();                            // without a display: IDCANCEL, unless a script drives it
  virtual bool Create(CWnd* parent);                // modeless
  bool CreateChild(CWnd* parent, uint16_t id = 0);  // within the parent, as a page or a control
  using CWnd::Create;
  void EndDialog(int result);
  // False: a control refused its value, and the user was told. While its controls are filled, the dialog
  // hears none of their notifications.
  virtual bool UpdateData(bool save = true);
  // Puts a child that the program has made (a tree, a panel) where a control of the template stands, and
  // keeps it there. The control is hidden, unless it is a tab control: then the child is one of its pages.
  // The dialog grows when a panel needs more room. False: there is no such control, or `child` is no child of
  // the dialog.
  bool PlaceOver(uint16_t control, CWnd& child);
  uint16_t templateId() const { return template_; }
  Rect MapDialogRect(Rect units) const;  // to pixels
  uint16_t GetDefID() const;             // the button that Enter presses; 0: none
  void SetDefID(uint16_t button);

 protected:
  intptr_t OnMessage(const Msg&) override;
  // Whether the template's rules place the controls when its size changes. If not, the class moves them
  // itself.
  virtual bool LaysOutControls() const { return true; }
  virtual void DoDataExchange(CDataExchange&) {}  // window/data_exchange.h
  virtual bool OnInitDialog();                    // Answer false if the focus is set already.
  virtual void OnOK();
  virtual void OnCancel() { EndDialog(IDCANCEL); }
  // Makes the dialog's window and its controls. A dialog of the toolkit (files, fonts) makes its own instead.
  virtual std::shared_ptr<Peer> makeWindow(CWnd* parent);

 private:
  friend struct DialogPeer;
  std::shared_ptr<Peer> open(CWnd* parent);
  CWnd* owner() const;
  uint16_t template_;
  std::unique_ptr<DialogTemplate> own_;
  CWnd* parentWindow_;
  HWND parentHandle_;  // the parent may be gone when the dialog opens
  bool isChild_ = false;
  uint16_t childId_ = 0;
};

}  // namespace vr

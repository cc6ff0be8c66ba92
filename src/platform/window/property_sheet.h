// Sheets of pages under tabs, with one row of buttons for all of them.
//
//   CPropertySheet sheet(17006, this);
//   sheet.AddPage(common);
//   sheet.AddPage(border);
//   if (sheet.DoModal() == IDOK) ...
//
// A page is a dialog from a template, whose caption is its tab's text. Its window is made when it is shown
// for the first time, and goes with the sheet or when the page is removed; the object stays the program's.
// Leaving a page takes its controls' values into its members, if the page agrees. OK and Apply ask the page
// that is shown to be left, and then all pages that have a window to apply what they hold.
//
// A sheet without a loop of its own (Create, CreateChild) has no buttons: the window around it has.
//
// Scripts know a sheet by the id of its caption, and its pages by onPage (window/script_steps.h).
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "dialogs/common-dialogs.h"
#include "platform/window/window.h"

namespace vr {

class CPropertySheet;
class CTabCtrl;

class CPropertyPage : public CDialog {
 public:
  explicit CPropertyPage(uint16_t templateId, uint16_t caption = 0)
      : CDialog(templateId), caption_(caption) {}
  void SetModified(bool on = true);  // Apply is enabled while any page is modified.
  virtual std::string GetCaption() const;

  // What the sheet asks of its pages.
  // Called when the page is shown; the base shows its members again. Answering false goes back to the page
  // before.
  virtual bool OnSetActive();
  virtual bool OnKillActive();  // Answering false keeps the page shown.
  virtual bool OnApply();       // Answering false keeps the sheet open, on this page.
  virtual void OnReset() {}     // the sheet was cancelled

 protected:
  void OnOK() override {}  // OnApply calls it; a page does not end itself
  void OnCancel() override {}

 private:
  friend class CPropertySheet;
  uint16_t caption_;
  bool modified_ = false, shownBefore_ = false;
};

inline constexpr uint32_t PSH_NOAPPLYNOW = 0x80;
inline constexpr uint16_t ID_APPLY_NOW = sheetButtons::kApply, AFX_IDC_TAB_CONTROL = sheetButtons::kTabs;

class CPropertySheet : public CDialog {
 public:
  explicit CPropertySheet(uint16_t caption, CWnd* parent = nullptr, int selectPage = 0);
  explicit CPropertySheet(std::string_view caption, CWnd* parent = nullptr, int selectPage = 0);
  uint32_t flags = 0;  // PSH_, before the sheet opens

  void AddPage(CPropertyPage&);  // behind the others; also while the sheet is open
  void RemovePage(int index);
  void RemovePage(CPropertyPage& p) { RemovePage(GetPageIndex(p)); }
  int GetPageCount() const { return int(pages_.size()); }
  CPropertyPage* GetPage(int index) const;        // Answers null if there is none.
  int GetPageIndex(const CPropertyPage&) const;   // -1: it is not in the sheet
  int GetActiveIndex() const { return active_; }  // before the sheet opens: the one to begin with
  CPropertyPage* GetActivePage() const { return GetPage(active_); }
  bool SetActivePage(int index);  // Answers false if the page that is shown does not want to be left.
  bool SetActivePage(const CPropertyPage& p) { return SetActivePage(GetPageIndex(p)); }
  CTabCtrl* GetTabControl() const;
  int DoModal() override;
  bool PreTranslateMessage(const Msg&) override;

 protected:
  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;
  Rect placeOfPages() const;

 private:
  friend class CPropertyPage;
  void makeControls();
  void arrange();
  void makeRoom(Size more);
  int widthOfTabs() const;
  bool leave();  // Asks the page that is shown to be left.
  void show(int index);
  void begin();
  bool apply();
  void pageChanged();
  std::vector<CPropertyPage*> pages_;
  int active_;
  bool modal_ = false;
};

}  // namespace vr

// The view of a file dialog that browses web folders, in place of its own list.
#pragma once
#include "framework/choosers/web_folders.h"
#include "platform/window/file_dialog.h"
#include "platform/window/list_view.h"

namespace vr {

// Shows names and addresses. It fills the dialog's file name, and enables its button for going up.
class QMWebFolderList : public CListCtrl {
 public:
  static constexpr uint16_t kId = 4354;

  bool CreateList(CFileDialog& owner, uint32_t viewStyle);
  // One list of patterns for each filter, such as "*.rpt;*.rpx". An index outside of them shows all files.
  void SetFilters(std::vector<std::string> patterns, int index);
  void SetFilterIndex(int index);

  void ShowRoot();
  // Opening a folder that is missing or cannot be read answers false, and the list stays as it was.
  bool Navigate(QMShellFolderNode&);
  bool UpOneLevel();
  bool OpenFolder(std::string_view name);
  bool HasItem(std::string_view name) const { return current_->HasChild(name); }
  const QMShellFolderNode& GetCurrentFolder() const { return *current_; }
  std::string GetCurrentPath() const;  // where that is mounted, with a slash; empty at the root
  QMShellFolderNode* GetSelectedEntry() const;
  // By the name that the list shows: the selected one if several look alike. Null: there is none.
  QMShellFolderNode* FindEntry(std::string_view shownName) const;

 protected:
  intptr_t OnMessage(const Msg&) override;
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

 private:
  void loadImages();
  void fitAddresses();
  void fill();
  bool matchesFilter(std::string_view name) const;
  void OnItemChanged();
  void OnDblClk();

  CFileDialog* owner_ = nullptr;
  QMShellFolderNode root_;
  QMShellFolderNode* current_ = &root_;
  std::vector<std::string> patterns_;
  int filterIndex_ = 0;
};

class QMWebFolderPane {
 public:
  // The pane lies over the dialog's "Look in" and its list, and follows them. It is hidden until Show.
  bool Create(CFileDialog& owner, std::vector<std::string> patterns, int filterIndex);
  void SetListStyle() { setViewStyle(LVS_LIST); }
  void SetDetailsStyle() { setViewStyle(LVS_REPORT); }
  bool UpOneLevel() { return list_.UpOneLevel(); }
  bool OpenFolder(std::string_view name) { return list_.OpenFolder(name); }
  void Show(bool);               // The dialog's own controls are shown while it is not.
  void DisableToolBarButtons();  // all but those for list and details
  QMWebFolderList& GetList() { return list_; }

 private:
  void setViewStyle(uint32_t);

  CFileDialog* owner_ = nullptr;
  CComboBox viewName_;
  QMWebFolderList list_;
  uint32_t viewStyle_ = LVS_LIST;
};

}  // namespace vr

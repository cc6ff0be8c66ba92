// The designer's dialog for opening and saving files. It has a bar of places at its left, can show the
// picture or the properties of the selected file, and browses web folders.
//
//   QMPreviewFileDialog dialog(true, "rpt", "", 0, "Reports|*.rpt||", parent);
//   if (dialog.DoModal() == IDOK) open(dialog.GetPathName());
//
// The path of a file in a web folder is that under which it is mounted.
#pragma once
#include "dialogs/files.h"
#include "framework/choosers/file_preview.h"
#include "framework/choosers/web_folder_pane.h"
#include "platform/window/tool_bar.h"

namespace vr {

class QMPreviewFileDialog : public CFileDialog {
 public:
  // The places to offer. One that has no folder on this machine gets no button.
  enum Places : uint32_t {
    kHistory = 1,
    kDesktop = 2,
    kDocuments = 4,
    kFavorites = 8,
    kWebFolders = 16,
    kLocalPlaces = 15,
    kAllPlaces = 31
  };
  enum : uint16_t {
    kPlacesBar = filePlaces::kBar,
    kPreviewPane = 4355,
    kViewProperties = 10000,
    kViewPreview = 10001
  };

  // As CFileDialog, but the folder must exist, and so must a file to be opened.
  QMPreviewFileDialog(bool open, std::string_view extension, std::string_view fileName, uint32_t flags,
                      std::string_view filter, CWnd* parent, uint32_t places = kLocalPlaces);
  int DoModal() override;

 protected:
  virtual void OnViewList();
  virtual void OnViewDetails();
  virtual void OnViewProperties() { showPreview(QMFilePreview::Mode::Properties); }
  virtual void OnViewPreview() { showPreview(QMFilePreview::Mode::Thumbnail); }
  // Handlers for "up one level" and OK. They answer true when the web folders are shown, which have then done
  // it.
  virtual bool OnUpOneLevel();
  virtual bool OnParentOK();
  virtual void OpenWebFolder();     // shows the web folders
  virtual void ShowFolderView();    // shows what belongs to the present view
  virtual void UpdateListLayout();  // shares the list's room with the preview
  virtual void AddPlaces();
  virtual void OnBeforeLayout() {}  // All controls are there, and have yet to get their places.

  intptr_t OnMessage(const Msg&) override;
  void OnInitDone() override;
  void OnFileNameChange() override;
  void OnFolderChange() override;
  void OnTypeChange() override;
  void OnOK() override;

 private:
  CToolBarCtrl& bar(uint16_t id) const { return *item<CToolBarCtrl>(id); }
  void addPreviewButtons();
  void fitPlaceButtons();
  intptr_t drawPlacesBar(NMCUSTOMDRAW&);
  bool OnPlace(uint16_t command);
  void SetCurrentPlace(uint16_t command);
  void markPlaceOfFolder();
  void leaveWebFolders();
  void showPreview(QMFilePreview::Mode);
  void hidePreview();
  bool goToWebFolder(std::string_view name);
  void takeWebName(const std::string& typed);
  void refusePath(const std::string& name);

  uint32_t places_;
  uint16_t currentPlace_ = 0;  // its command; 0: none
  QMFilePreview preview_;
  bool previewOn_ = false;
  std::unique_ptr<QMWebFolderPane> webPane_;  // made when it is first shown
  bool webViewOn_ = false;
};

}  // namespace vr

// Choosing a file to open, a name to save under, or a folder.
//
//   CFileDialog d(true, "rpt", "", OFN_FILEMUSTEXIST, "Reports (*.rpt)|*.rpt|All Files|*||", this);
//   if (d.DoModal() == IDOK) open(d.GetPathName());
//
// A program may put controls of its own into the dialog: a template, which stands below the standard
// controls, or around them where it has a control filePlaces::kStandardControls. Their messages come to the
// dialog's object like all others.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "dialogs/common-dialogs.h"
#include "platform/window/window.h"

namespace vr {

struct DialogTemplate;

inline constexpr uint32_t OFN_OVERWRITEPROMPT = 2, OFN_ALLOWMULTISELECT = 0x200, OFN_PATHMUSTEXIST = 0x800,
                          OFN_FILEMUSTEXIST = 0x1000;
// Without a meaning here: the dialog has no read-only box, leaves the process's folder alone, and makes no
// file.
inline constexpr uint32_t OFN_HIDEREADONLY = 4, OFN_NOCHANGEDIR = 8, OFN_SHAREAWARE = 0x4000,
                          OFN_NOTESTFILECREATE = 0x10000;

bool matchesAnyPattern(std::string_view name, std::string_view patterns);  // of a filter: "*.mdb; *.db"

class CFileDialog : public CDialog {
 public:
  // The standard controls, and the buttons of the tool bar.
  using fileDialog::kList, fileDialog::kLookIn, fileDialog::kName, fileDialog::kTools, fileDialog::kType;
  enum : uint16_t { kUp = 40961, kNewFolder = 40962, kAsList = 40963, kDetails = 40964 };

  // The extension is added to new names that have none. The file name may be a pattern such as "*.mdb;*.db".
  // The filter holds pairs of names and patterns. "*.db;begins:SQLite format 3" also finds files of any name
  // that begin with these bytes.
  explicit CFileDialog(bool open, std::string_view extension = {}, std::string_view fileName = {},
                       uint32_t flags = 0, std::string_view filter = {}, CWnd* parent = nullptr);
  std::string title;          // If empty, it is Open or Save As.
  std::string initialFolder;  // where the name has no folder, and the user has not chosen a file before
  int filterIndex = 1;        // the first is 1
  uint16_t templateOfOwn = 0;

  const std::string& GetPathName() const { return path_; }  // while it is open: what is named now
  // All that were chosen: with OFN_ALLOWMULTISELECT there may be several, of which GetPathName is the first.
  const std::vector<std::string>& GetPathNames() const { return paths_; }
  std::string GetFileName() const;                              // without the folder
  const std::string& GetFolderPath() const { return folder_; }  // The folder that is shown.
  bool OpenFolder(std::string_view);  // Shows the folder. Answers false if it is none.

 protected:
  virtual bool OnFileNameOK() { return false; }  // Answering true keeps the dialog open.
  virtual void OnInitDone() {}                   // everything is there but the files
  virtual void OnFileNameChange() {}
  virtual void OnFolderChange() {}
  virtual void OnTypeChange() {}

  // Gives the right half of the list's room to a child of the dialog, at any size. Null takes it back.
  void ShareListWith(CWnd* pane);
  std::vector<std::string> patternsOfFilters() const;
  // Ends the dialog with these files, if they pass the checks of the flags. A new name gets the extension.
  void choose(std::vector<std::string> paths);
  int ask(uint32_t text, const std::string& path, uint32_t style);  // a message box; the text holds "%s"

  CFileDialog(uint16_t standardTemplate, CWnd* parent);
  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;
  void OnOK() override;
  std::shared_ptr<Peer> makeWindow(CWnd* parent) override;

  struct Entry {
    std::string name;
    bool isFolder;
    uint64_t size, modified;
  };
  const Entry* selected() const;
  std::string path_, folder_;

 private:
  struct Filter {
    std::string name, patterns;
  };
  const Entry* entryShownAs(std::string_view name) const;
  std::string fullPath(std::string name) const;
  void goUp();
  std::string begin();  // the folder to begin in
  void fillTools();
  void makeColumns();
  void fitColumns();
  void widenList();
  void narrowList();
  void showFolders();
  void showFiles();
  void makeFolder();
  intptr_t rename(int item, const std::string& name);
  bool mayTake(const std::string& path);
  std::vector<std::string> selectedFiles() const;
  std::vector<std::string> namedFiles() const;
  void nameSelected();
  uint16_t template_;
  HWND besideList_ = 0;
  Rect wholeList_;  // its place before it was shared
  bool open_ = true;
  uint32_t flags_ = 0;
  std::string extension_, pattern_;  // a pattern that was typed goes before the filter's
  std::vector<Filter> filters_;
  std::vector<std::string> paths_;
  std::vector<Entry> entries_;
  std::vector<std::string> places_;  // the rows of the folder list
};

class CFolderDialog : public CFileDialog {
 public:
  explicit CFolderDialog(std::string_view initial = {}, CWnd* parent = nullptr);
  // After OK GetPathName is the folder, with a slash at its end.

 protected:
  void OnOK() override;
};

}  // namespace vr

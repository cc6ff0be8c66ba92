// Dialogs about objects of other programs. Their templates are in res/dialogs/other-programs.res.
#pragma once
#include <vector>

#include "platform/ole/client_item.h"
#include "platform/window/window.h"

namespace vr {

// Programs whose objects can be made here: classes that the registry calls insertable, with a class object to
// be had.
std::vector<ObjectClass> insertableClasses();

// Insert Object: a new object of a program, or a file, whole or as a link to it.
class COleInsertDialog : public CDialog {
 public:
  explicit COleInsertDialog(CWnd* parent = nullptr);
  bool CreateItem(COleClientItem&) const;  // what was chosen; its status tells why not

 protected:
  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;

 private:
  void browse();
  void enable();
  std::vector<ObjectClass> classes_;
  int fromFile_ = 0, class_ = 0, link_ = 0;
  std::string path_;
};

// Updates the links of a document that are to be updated when it opens, and tells how far it is. Without a
// display it updates them too.
class COleUpdateDialog : public CDialog {
 public:
  explicit COleUpdateDialog(COleDocument&, CWnd* parent = nullptr);
  int DoModal() override;

 protected:
  virtual HRESULT UpdateLink(COleClientItem&);  // one that fails does not stop the others
  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;

 private:
  bool updateNext();  // Answers false if there are no more links.
  COleDocument& document_;
  std::vector<COleClientItem*> links_;
  size_t done_ = 0;
  bool opened_ = false;
};

}  // namespace vr

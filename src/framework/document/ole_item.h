// An object of another program in a report: a picture, a sheet, a document. Its record stands with the report
// object that shows it, its data in the storage "Embedding N" of the document.
//
//   number      4 bytes
//   moniker     2 bytes   1: the object was given a name within the document
//   aspect      4 bytes
#pragma once
#include <functional>

#include "framework/base/error.h"
#include "platform/ole/client_item.h"

namespace vr {

class Bitmap;
class QMDoc;
class QMTSLVStream;

class QMOleItem : public COleClientItem {
 public:
  explicit QMOleItem(QMDoc&);  // made with new, ended with Delete; at the latest with its document
  QMOleItem() = default;       // for archives, which tell it its document
  virtual ErrorCode SaveToStream(QMTSLVStream&);
  ErrorCode LoadFromStream(QMTSLVStream&);
  bool LoadFromStorage(IStorage& source) { return CreateFromStorage(source); }  // Makes a copy of the source.
  bool CreateStaticFromDib(std::string dib);
  bool CreateStaticFromDib(const Bitmap&);
  ErrorCode CreateFromPictureFile(const std::string& path);  // a static picture
  ErrorCode CreateFromFile(const std::string& path);
  bool UpdateLink();  // Also works if its source is of another class now.
  // A view that is a QMView is asked for leave. The user is told when it fails.
  bool Activate(int32_t verb, CWnd* view = nullptr) override;
  // An aspect of 0 is the item's own. Answers true at once when the item is being drawn already.
  bool Draw(CDC&, const Rect&, uint32_t aspect = 0);
  std::string GetLinkSourceName() const;              // empty for what is no link
  // Runs an operation of this item. Answers the status that it has left, or that of what it has thrown.
  HRESULT StatusOf(const std::function<void()>& operation);
  // Called when activating or updating has failed. Answers false if the user has yet to be told.
  virtual bool ReportError(HRESULT);

  bool linkUnavailable = false;  // The last automatic update has failed.

 protected:
  void OnActivate() override;  // closes what else is active in the view
  void OnDeactivateUI(bool undoable) override;

 private:
  bool drawing_ = false;
};

}  // namespace vr

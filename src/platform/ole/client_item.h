// An object of another program in a document: embedded, linked, or only a picture. Its program is needed to
// edit it; everything else works without: showing, copying, saving, moving.
//
// Operations that make or change an item answer whether it worked, and GetLastStatus why not.
#pragma once
#include <memory>
#include <string>

#include "platform/ole/document.h"
#include "platform/ole/ole.h"
#include "platform/ole/server.h"
#include "platform/ole/stored_object.h"

namespace vr {

struct IPersistStorage;
struct ItemSite;
// Saved, Closed and Renamed are what the object's program has done; State: it was activated. Nothing here
// tells Aspect.
enum class OleChange { Changed, Saved, Closed, Renamed, State, Aspect };

class COleClientItem : public CCmdTarget {
 public:
  explicit COleClientItem(COleDocument* = nullptr);
  ~COleClientItem() override;
  // The item is deleted once no client holds it. With `withStorage` the document's storage forgets the object
  // too.
  void Delete(bool withStorage = true);

  // ---- Making. A picture file is shown as its picture, any other as a package with its name.
  bool CreateNewItem(const GUID& clsid);  // needs its program
  bool CreateFromFile(const std::string& path);
  bool CreateLinkFromFile(const std::string& path);
  bool CreateFromData(const DataObject&);
  bool CreateLinkFromData(const DataObject&);
  bool CreateStaticFromData(const DataObject&, ClipFormat = 0);  // 0: the best picture that is there
  bool CreateFromStorage(IStorage&);                             // Makes a copy of the object in the storage.
  static bool CanCreateFromData(const DataObject&);
  static bool CanCreateLinkFromData(const DataObject&);
  static bool CanCreateStaticFromData(const DataObject&);

  // ---- Looking. An aspect of 0 is the item's own.
  bool HasObject() const { return object_ != nullptr; }
  OleKind GetType() const { return object_ ? object_->kind() : OleKind::Static; }
  GUID GetClassID() const { return object_ ? object_->objectClass().clsid : GUID{}; }
  std::string GetUserType() const { return object_ ? object_->objectClass().userType : std::string(); }
  HRESULT GetLastStatus() const { return status_; }
  COleDocument* GetDocument() const { return document_; }
  uint32_t GetDrawAspect() const { return record_.aspect; }
  // Answers false if no picture tells the extent.
  bool GetExtent(Size& hundredthsOfMillimetre, uint32_t aspect = 0) const;
  bool GetExtentInTwips(Size&, uint32_t aspect = 0) const;
  bool Draw(CDC&, Rect, uint32_t aspect = 0);
  std::optional<std::string> GetPresentationData(ClipFormat f) const {
    return object_ ? object_->data(f) : std::nullopt;
  }
  // Puts a copy there. In pixels: where the mouse took it, and how large it is shown; null: its own extent.
  void GetClipboardData(COleDataSource&, const Point* hotSpot = nullptr, const Size* pixels = nullptr);

  // ---- Links
  const LinkSource* GetLink() const { return object_ ? object_->link() : nullptr; }
  bool SetLinkUpdateOptions(uint32_t);
  bool IsLinkUpToDate() const;
  bool UpdateLink();  // OLE_E_CLASSDIFF: the source is of another class now
  bool BindLink();    // to the source as it is now, whatever its class
  // Names the source by where it lies now. Call it before the document is saved to a folder: if it then moves
  // together with the source, the link finds that again.
  void KeepWayToSource(const std::string& documentFolder);

  // ---- The object's program
  virtual bool Activate(int32_t verb, CWnd* view = nullptr);
  void Close(uint32_t save = OLECLOSE_SAVEIFDIRTY);  // Changes that cannot be saved keep it open.
  void CloseWithView();  // The same, but the view is about to go: its program stays without one.
  bool IsActive() const { return active_; }
  CWnd* GetView() const { return view_; }                  // where it was activated
  IOleObject* GetServer() const { return server_.get(); }  // null while it does not run

  // ---- Storing. The record lies with whoever owns the item, the object in the document's storage.
  struct Record {
    uint32_t number = 0;   // that of its storage, "Embedding N"; 0 before it is first written
    bool moniker = false;  // the object was given a name within the document; only stored
    uint32_t aspect = DVASPECT_CONTENT;
  };
  const Record& GetRecord() const { return record_; }
  // For an item that takes the place of a deleted one. Answers false if another item has that number.
  bool TakeRecord(const Record&);
  void AssignMoniker() { record_.moniker = true; }
  HRESULT WriteItem();              // to the document's storage, under its number
  HRESULT ReadItem(const Record&);  // from there
  void Serialize(CArchive&) override;
  // A document calls these for all its items, see COleDocument.
  void CloseWritten();
  void CommitItem(bool success);
  void ReleaseStorage();
  HRESULT ReopenStorage();

 protected:
  virtual void OnChange(OleChange, uint32_t aspect) {}
  virtual bool CanActivate() { return true; }  // with false, Activate fails with E_ABORT
  virtual void OnActivate() {}
  virtual void OnDeactivateUI(bool undoable) {}  // `undoable` is always false.
  void OnFinalRelease() override;

 private:
  friend class COleDocument;
  friend struct ItemSite;
  template <class Fill>
  bool create(Fill fill);
  bool createFromCopied(IStorage&);
  bool answer(HRESULT status) {
    status_ = status;
    return succeeded(status);
  }
  std::string folder() const;
  HRESULT updateLink(bool evenIfClassDiffers);
  HRESULT runServer();
  HRESULT saveServer();
  void serverClosed();
  void takePicture();
  HRESULT keepIfUnwritten();
  void moveTo(ComPtr<IStorage>);
  void changed(OleChange);

  COleDocument* document_;
  Record record_;
  std::unique_ptr<StoredObject> object_;
  bool inDocument_ = false;       // it lives in the document's storage; before it is first written in its own
  ComPtr<IStorage> nextStorage_;  // written elsewhere, but not yet committed
  bool wasWritten_ = false;       // the same, when that storage has been closed
  HRESULT status_ = S_OK;
  ComPtr<IOleObject> server_;
  ComPtr<IPersistStorage> serverData_;
  ComPtr<ItemSite> site_;
  uint32_t connection_ = 0;
  CWnd* view_ = nullptr;
  bool active_ = false, deleted_ = false;
};

}  // namespace vr

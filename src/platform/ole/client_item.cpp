/*
 * Keeps an object of another program in a document: makes it, draws and copies it, runs its
 * program and moves its bytes between storages. The ways of making an item lead to create(), which
 * fills a new storage, loads a StoredObject from it and then replaces the old object. From a
 * successful runServer until serverClosed, server_, serverData_ and site_ are all set, and
 * ItemSite passes the program's notices on to the item. Saving takes two steps: WriteItem writes,
 * and when the document goes to another file the new storage waits until CommitItem or
 * ReleaseStorage settles where the item lives.
 */
#include "platform/ole/client_item.h"

#include <unistd.h>

#include <filesystem>

#include "platform/base/units.h"
#include "platform/com/class_factory.h"
#include "platform/draw/dc.h"
#include "platform/object/archive.h"
#include "platform/ole/byte_reader.h"
#include "platform/ole/object_descriptor.h"
#include "platform/ole/ole1.h"
#include "platform/ole/package.h"
#include "platform/ole/status.h"

namespace vr {
namespace {

// Transacted: what is written to an item's storage counts only once it is committed, as WriteItem
// does.
constexpr uint32_t kItemMode = STGM_TRANSACTED | STGM_READWRITE | STGM_SHARE_EXCLUSIVE;
// In order of preference for embeddedIn. GetClipboardData offers its copy under the first name.
constexpr std::string_view kEmbeddedFormats[] = {"Embedded Object", "Embed Source"};
// CreateStaticFromData takes the first of these that it can read, so metafiles win over a bitmap.
constexpr ClipFormat kPictureFormats[] = {CF_ENHMETAFILE, CF_METAFILEPICT, CF_DIB};

// Number 3 gives "Embedding 3". Items are found again by this name alone, so two items of a
// document must not share a number.
std::string storageName(uint32_t number) {
  return "Embedding " + std::to_string(number);
}
HRESULT createOwnStorage(ComPtr<IStorage>& out) {  // for an item that does not lie in its document's
  return StgCreateDocfile({}, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, out);
}
// A format that is announced but yields no storage does not end the search; the next one is tried.
// Null if none works.
ComPtr<IStorage> embeddedIn(const DataObject& data) {
  for (std::string_view name : kEmbeddedFormats)
    if (ClipFormat format = RegisterClipboardFormat(name); data.has(format))
      if (auto storage = data.storage(format)) return storage;
  return {};
}
// Callers take an empty answer as "no file offered".
std::string fileIn(const DataObject& data) {
  return data.data(RegisterClipboardFormat("FileName")).value_or("");
}
// Asks only for the presence of the formats and opens nothing, so making the item can still fail
// after a yes.
bool offersObject(const DataObject& data) {
  auto has = [&](std::string_view name) {
    return data.has(RegisterClipboardFormat(name));
  };
  return std::any_of(std::begin(kEmbeddedFormats), std::end(kEmbeddedFormats), has);
}
// The clipboard format does not tell a link from an embedded object, so the object is loaded to
// ask its kind. One that cannot be loaded counts as no link.
bool isLink(IStorage& storage) {
  std::unique_ptr<StoredObject> object;
  return succeeded(StoredObject::load(ComPtr<IStorage>(&storage), object)) &&
         object->kind() == OleKind::Linked;
}

// Lets the running program draw into a metafile, which becomes the item's stored picture. Empty if
// the program has no view, tells no positive extent or fails to draw.
std::optional<Presentation> drawnBy(IOleObject& program, uint32_t aspect) {
  auto view = ComPtr(&program).as<IViewObject>();
  Size extent;
  if (!view || failed(view->GetExtent(aspect, &extent)) || extent.cx <= 0 || extent.cy <= 0) return {};
  MetafileRecorder recorder(extent);
  CDC& dc = recorder.dc();
  // The extent is in hundredths of a millimetre, the box in pixels of the recorder: one inch, 2540
  // hundredths, becomes 96 pixels at 96 dpi.
  Rect box{0, 0, MulDiv(extent.cx, dc.GetDeviceCaps(LOGPIXELSX), kHundredthsPerInch),
           MulDiv(extent.cy, dc.GetDeviceCaps(LOGPIXELSY), kHundredthsPerInch)};
  if (failed(view->Draw(aspect, dc, box))) return {};
  return Presentation{CF_ENHMETAFILE, aspect, extent, recorder.finish().bytes()};
}

}  // namespace

// What the object's program sees of the item. It may hold this longer than the item lives.
struct ItemSite : Parts<CCmdTarget, IOleClientSite, IAdviseSink> {
  explicit ItemSite(COleClientItem& i) : item(&i) {}
  HRESULT SaveObject() override {  // The document then has to save what only the program had.
    // The item has let go of this site, but the program still calls it.
    if (!item) return E_FAIL;
    // S_OK from IsDirty means changed. Any other answer, a failure included, counts as nothing to
    // save.
    if (!item->serverData_ || item->serverData_->IsDirty() != S_OK) return S_OK;
    HRESULT status = item->saveServer();
    if (succeeded(status) && item->document_) item->document_->SetModifiedFlag();
    return status;
  }
  HRESULT GetMoniker(uint32_t, uint32_t, IMoniker**) override { return E_NOTIMPL; }
  HRESULT GetContainer(IOleContainer**) override { return E_NOINTERFACE; }
  HRESULT ShowObject() override { return S_OK; }
  HRESULT OnShowWindow(int32_t) override { return S_OK; }
  HRESULT RequestNewObjectLayout() override { return E_NOTIMPL; }
  void OnDataChange() override { OnViewChange(DVASPECT_CONTENT, -1); }
  // Whatever aspect the program names, the item records its own aspect anew. OnDataChange comes
  // here too, since new data means a new picture.
  void OnViewChange(uint32_t, int32_t) override {
    if (item) item->takePicture();
  }
  void OnRename(IMoniker*) override {
    if (item) item->OnChange(OleChange::Renamed, item->record_.aspect);
  }
  void OnSave() override {
    if (item) item->OnChange(OleChange::Saved, item->record_.aspect);
  }
  // Comes when the program ends by itself, but also from within COleClientItem::Close;
  // serverClosed copes with both.
  void OnClose() override {
    if (item) item->serverClosed();
  }
  // Not owned. serverClosed sets it to null, as does runServer when loading fails, so the calls
  // above test it before use.
  COleClientItem* item;
};

// The document's list holds plain pointers: whoever ends the item has to take it out again, as the
// destructor and Delete do.
COleClientItem::COleClientItem(COleDocument* document) : document_(document) {
  if (document_) document_->items_.push_back(this);
}

COleClientItem::~COleClientItem() {
  // Unsaved changes are dropped. From a destructor the virtual calls in Close reach this class's
  // own OnChange and OnDeactivateUI, so a derived class that wants to hear of the closing must
  // close earlier.
  Close(OLECLOSE_NOSAVE);
  if (document_) std::erase(document_->items_, this);
}

void COleClientItem::Delete(bool withStorage) {
  Close(OLECLOSE_NOSAVE);
  if (object_) {
    // Has to come before the storage is handed off.
    static_cast<void>(object_->extent());  // a client that still draws the item needs its picture
    object_->handOffStorage();
  }
  nextStorage_ = nullptr;
  // With document_ null, neither later changes nor the destructor reach the document again, though
  // clients may keep the item for long.
  if (COleDocument* document = std::exchange(document_, nullptr)) {
    std::erase(document->items_, this);
    // Number 0 means that the item was never given a storage name, so there is nothing to destroy.
    if (withStorage && document->rootStorage && record_.number)  // perhaps never saved
      static_cast<void>(document->rootStorage->DestroyElement(storageName(record_.number)));
  }
  // Set before the count is tested: if clients remain, OnFinalRelease sees it and deletes the item
  // later. Nothing may touch members after the next line.
  deleted_ = true;
  if (!RefCount()) delete this;
}

void COleClientItem::OnFinalRelease() {
  if (deleted_) delete this;  // before that the engine owns it
}

// ---- Making

template <class Fill>
bool COleClientItem::create(Fill fill) {
  // `fill` writes an object into a new storage. Until that has been filled and loaded, the old
  // object stays untouched, so a failure changes nothing but status_.
  ComPtr<IStorage> storage;
  std::unique_ptr<StoredObject> object;
  HRESULT status = createOwnStorage(storage);
  if (succeeded(status)) status = fill(*storage);
  if (succeeded(status)) status = StoredObject::load(storage, object);
  if (failed(status)) return answer(status);
  // A running program belongs to the old object and has to let go of that storage before the
  // object is replaced.
  Close(OLECLOSE_NOSAVE);
  object_ = std::move(object);
  // Makes the next WriteItem create the document's element afresh, even if the item already has a
  // number from its previous object.
  inDocument_ = false;
  changed(OleChange::Changed);
  return answer(S_OK);
}

bool COleClientItem::CreateNewItem(const GUID& clsid) {
  ComPtr<IPersistStorage> data;
  if (HRESULT status = createInstance(clsid, data); failed(status)) return answer(status);
  return create([&](IStorage& storage) {
    // The order matters: InitNew gives the program its storage before Save, and HandsOffStorage
    // makes it let go before create() loads from there. This instance serves for the making alone;
    // Activate starts another.
    HRESULT status = storeObject(storage, {clsid, {}, {}}, nullptr);
    if (succeeded(status)) status = data->InitNew(&storage);
    if (succeeded(status)) status = data->Save(&storage, /*sameAsLoad=*/true);
    if (succeeded(status)) status = data->HandsOffStorage();
    return status;
  });
}
bool COleClientItem::CreateFromFile(const std::string& path) {
  ComPtr<IClassFactory> program;
  ComPtr<IStorage> document;
  GUID clsid = classOfFile(path);
  // The class factory is fetched only to learn whether the program is available here. If the class
  // is unknown, its program is missing or the file is no storage, the file is stored by
  // storePackage instead.
  if (clsid != GUID{} && succeeded(CoGetClassObject(clsid, IClassFactory::iid, program.outVoid())) &&
      succeeded(StgOpenStorage(path, STGM_READ | STGM_TRANSACTED | STGM_SHARE_DENY_NONE, document)))
    return CreateFromStorage(*document);  // a document that can be edited in place of a package
  return create([&](IStorage& storage) { return storePackage(storage, path); });
}
bool COleClientItem::CreateLinkFromFile(const std::string& path) {
  return create([&](IStorage& storage) { return storeLink(storage, path, folder()); });
}
bool COleClientItem::CreateFromStorage(IStorage& source) {
  return create([&](IStorage& storage) {
    StorageStat stat;
    HRESULT status = source.CopyTo(storage);
    if (succeeded(status)) status = source.Stat(stat);
    return succeeded(status) ? storage.SetClass(stat.clsid) : status;
  });
}
// For objects from the clipboard or a drop. Embedded ones are done after the copy; links need
// their relative way adapted to this document.
bool COleClientItem::createFromCopied(IStorage& source) {
  if (!CreateFromStorage(source)) return false;
  if (!GetLink()) return true;
  // The way to the link's source began in the other document's folder. From here it may lead to another file.
  LinkSource link = *GetLink();
  // Starts from the full path and not from find(), which is given a folder and could follow the
  // old relative way.
  link.relative = relativePath(folder(), link.path);
  return answer(object_->setLink(link));
}
bool COleClientItem::CreateFromData(const DataObject& data) {
  // An embedded object is preferred to a file name. If it is there but cannot be copied, the file
  // name is not tried.
  if (auto storage = embeddedIn(data)) return createFromCopied(*storage);
  std::string file = fileIn(data);
  return file.empty() ? answer(DV_E_FORMATETC) : CreateFromFile(file);
}
bool COleClientItem::CreateLinkFromData(const DataObject& data) {
  // An object that is embedded and no link is passed over here, and the file name decides.
  if (auto storage = embeddedIn(data); storage && isLink(*storage)) return createFromCopied(*storage);
  std::string file = fileIn(data);
  return file.empty() ? answer(DV_E_FORMATETC) : CreateLinkFromFile(file);
}
bool COleClientItem::CreateStaticFromData(const DataObject& data, ClipFormat wanted) {
  for (ClipFormat format : kPictureFormats) {
    // `wanted` of 0 accepts each format in turn.
    if (!data.has(format) || (wanted && wanted != format)) continue;
    auto bytes = data.data(format);
    auto picture = bytes ? readPictureFile(*bytes) : std::nullopt;
    // Data that cannot be read leads to the next format, but once a picture has been read, the
    // result of create() is final.
    if (picture) return create([&](IStorage& storage) { return storeStatic(storage, *picture); });
  }
  return answer(DV_E_FORMATETC);
}

bool COleClientItem::CanCreateFromData(const DataObject& data) {
  return offersObject(data) || data.has(RegisterClipboardFormat("FileName"));
}
bool COleClientItem::CanCreateLinkFromData(const DataObject& data) {
  // Tested first because the other way has to open and load an object.
  if (data.has(RegisterClipboardFormat("FileName"))) return true;
  auto storage = embeddedIn(data);
  return storage && isLink(*storage);
}
bool COleClientItem::CanCreateStaticFromData(const DataObject& data) {
  return std::any_of(std::begin(kPictureFormats), std::end(kPictureFormats),
                     [&](ClipFormat f) { return data.has(f); });
}

// ---- Looking

bool COleClientItem::GetExtent(Size& extent, uint32_t aspect) const {
  // The caller's `extent` stays as it was when no picture tells one.
  auto known = object_ ? object_->extent(aspect ? aspect : record_.aspect) : std::nullopt;
  if (known) extent = *known;
  return known.has_value();
}

// One inch is 2540 hundredths of a millimetre and 1440 twips.
bool COleClientItem::GetExtentInTwips(Size& extent, uint32_t aspect) const {
  Size length;
  if (!GetExtent(length, aspect)) return false;
  extent = twipsOfExtent(length);
  return true;
}

// Draws from the stored object and not through its program, so it works while none runs.
// takePicture keeps the stored picture current while one does.
bool COleClientItem::Draw(CDC& dc, Rect to, uint32_t aspect) {
  if (!object_) return answer(OLE_E_BLANK);
  object_->Draw(dc, to, aspect ? aspect : record_.aspect);
  return answer(S_OK);
}

void COleClientItem::GetClipboardData(COleDataSource& to, const Point* hotSpot, const Size* pixels) {
  // If that fails, the object is copied as it was last saved.
  if (site_) static_cast<void>(site_->SaveObject());
  // Brings a link's full path up to date before the copy is made, because createFromCopied on the
  // receiving side works out the new relative way from it.
  KeepWayToSource(folder());
  ComPtr<IStorage> copy;
  // A copy in memory, so that later changes to the item do not alter what was put on the
  // clipboard.
  if (!object_ || !object_->storage() || failed(StgCreateInMemory(copy))) return;
  if (failed(object_->storage()->CopyTo(*copy)) || failed(copy->SetClass(GetClassID()))) return;
  to.CacheStorage(RegisterClipboardFormat(kEmbeddedFormats[0]), copy);

  // Tells the receiver size and grip in hundredths of a millimetre. If kScreenDpi is 96, 48 pixels
  // become 1270. Without `pixels` the item's own extent is used, and if there is none the size
  // keeps its default.
  ObjectDescriptor d;
  d.clsid = GetClassID();
  d.aspect = record_.aspect;
  if (pixels)
    d.size = {MulDiv(pixels->cx, kHundredthsPerInch, kScreenDpi),
              MulDiv(pixels->cy, kHundredthsPerInch, kScreenDpi)};
  else
    GetExtent(d.size);
  if (hotSpot)
    d.point = {MulDiv(hotSpot->x, kHundredthsPerInch, kScreenDpi),
               MulDiv(hotSpot->y, kHundredthsPerInch, kScreenDpi)};
  d.userType = GetUserType();
  to.CacheGlobalData(RegisterClipboardFormat("Object Descriptor"), writeObjectDescriptor(d));

  // For receivers that can take a picture but not the object.
  if (auto picture = object_->presentation(record_.aspect))
    to.CacheGlobalData(picture->format, std::move(picture->data));
}

// ---- Links

std::string COleClientItem::folder() const {
  // Empty without a document or before that has a path.
  std::string path = document_ ? document_->GetPathName() : std::string();
  return path.empty() ? path : std::filesystem::path(path).parent_path().string();
}

bool COleClientItem::SetLinkUpdateOptions(uint32_t update) {
  if (!GetLink()) return answer(OLE_E_NOCONNECTION);
  // setLink takes the whole source, so a copy is changed and handed back.
  LinkSource link = *GetLink();
  link.update = update;
  if (HRESULT status = object_->setLink(link); failed(status)) return answer(status);
  if (document_) document_->SetModifiedFlag();
  return answer(S_OK);
}

bool COleClientItem::IsLinkUpToDate() const {
  const LinkSource* link = GetLink();
  // Tests for equality, not for "newer": a source replaced by an older file counts as changed too.
  // A link without a recorded time is not up to date.
  return link && link->modified && timeOfFile(link->find(folder())) == link->modified;
}

void COleClientItem::KeepWayToSource(const std::string& documentFolder) {
  // The source is looked for from the folder where the document lies now, while the new relative
  // way starts from `documentFolder`, where it is about to go.
  const std::string file = GetLink() ? GetLink()->find(folder()) : std::string();
  if (file.empty()) return;  // A source that is lost may come back to where it was.
  LinkSource link = *GetLink();
  link.path = file;
  link.relative = relativePath(documentFolder, file);
  // A link that already names the right places is not written again.
  if (link.path != GetLink()->path || link.relative != GetLink()->relative)
    static_cast<void>(object_->setLink(link));
}

HRESULT COleClientItem::updateLink(bool evenIfClassDiffers) {
  if (!GetLink()) return OLE_E_NOCONNECTION;
  LinkSource link = *GetLink();
  std::string file = link.find(folder());
  if (file.empty() || access(file.c_str(), R_OK)) return MK_E_CANTOPENFILE;
  GUID clsid = classOfFile(file);
  // Classes differ only if both are known: when either is the zero GUID, the update goes on.
  if (clsid != link.clsid && clsid != GUID{} && link.clsid != GUID{} && !evenIfClassDiffers)
    return OLE_E_CLASSDIFF;
  // BindLink skips this test and so renews the link even if the file has not changed.
  if (!evenIfClassDiffers && IsLinkUpToDate()) return S_OK;
  if (clsid != GUID{}) link.clsid = clsid;
  link.path = file;
  link.relative = relativePath(folder(), file);
  // Read before the picture is made: if the file is written in between, its time no longer matches
  // and the next IsLinkUpToDate notices.
  link.modified = timeOfFile(file);
  HRESULT status = object_->setLink(link);
  // Only its program could draw a changed document: the last picture says more than a sheet with a name.
  bool keep = clsid != GUID{} && object_->extent();
  if (succeeded(status) && !keep) status = object_->setPresentation(pictureOfFile(file));
  if (succeeded(status)) changed(OleChange::Changed);
  return status;
}
bool COleClientItem::UpdateLink() {
  return answer(updateLink(/*evenIfClassDiffers=*/false));
}
bool COleClientItem::BindLink() {
  return answer(updateLink(/*evenIfClassDiffers=*/true));
}

// ---- The object's program

HRESULT COleClientItem::runServer() {
  // Has to precede the test for Static, because GetType answers Static for a missing object too.
  if (!object_) return OLE_E_BLANK;
  if (server_) return S_OK;
  if (GetType() == OleKind::Static) return OLE_E_STATIC;
  // The storage is away between ReleaseStorage and ReopenStorage, and the program could load
  // nothing.
  if (!object_->storage()) return STG_E_REVERTED;
  ComPtr<IOleObject> server;
  HRESULT status = createInstance(GetClassID(), server);
  if (failed(status)) return status;
  auto data = server.as<IPersistStorage>();
  if (!data) return E_NOINTERFACE;
  // The site is set before Load, so that the program can ask its container for things while it
  // loads.
  site_ = ComPtr<ItemSite>(new ItemSite(*this));
  static_cast<void>(server->SetClientSite(site_.get()));  // a program may do without
  status = data->Load(object_->storage());
  if (failed(status)) {
    static_cast<void>(server->SetClientSite(nullptr));
    // The program may still hold the site, so cutting its pointer to the item matters more than
    // dropping our reference.
    std::exchange(site_, nullptr)->item = nullptr;
    return status;
  }
  // Set only after loading: notices that arrive during Load find server_ null, and takePicture
  // ignores them.
  server_ = server;
  serverData_ = data;
  // 0 stands for no connection; serverClosed then has nothing to undo, and the program runs
  // without telling of its changes.
  if (failed(server_->Advise(site_.get(), &connection_))) connection_ = 0;
  return S_OK;
}

bool COleClientItem::Activate(int32_t verb, CWnd* view) {
  if (!CanActivate()) return answer(E_ABORT);
  HRESULT status = runServer();
  // If the verb fails, the program keeps running, and the next Activate uses it again.
  if (succeeded(status)) status = server_->DoVerb(verb, nullptr, site_.get(), -1, 0, nullptr);
  if (failed(status)) return answer(status);
  // Hiding is no activation: active_ and view_ stay as they were and OnActivate is not called.
  if (verb == OLEIVERB_HIDE) return answer(S_OK);
  active_ = true;
  view_ = view;
  OnActivate();
  changed(OleChange::State);
  return answer(S_OK);
}

HRESULT COleClientItem::saveServer() {
  if (!serverData_) return S_OK;
  if (!object_->storage()) return STG_E_REVERTED;
  // After Save the program must not write to its storage until SaveCompleted. Null there means
  // that it goes on with the storage it has.
  HRESULT status = serverData_->Save(object_->storage(), /*sameAsLoad=*/true);
  return succeeded(status) ? serverData_->SaveCompleted(nullptr) : status;
}

void COleClientItem::Close(uint32_t save) {
  if (!server_) return;
  // Without this reference, OnClose arriving during server->Close would clear server_ and could
  // free the program in the middle of the call.
  ComPtr<IOleObject> server = server_;  // it may tell that it has closed before Close returns
  if (save != OLECLOSE_NOSAVE) {
    status_ = site_->SaveObject();
    if (failed(status_)) return;  // Only the program has the changes. Saving the document tries again.
  }
  // The exchange makes sure that one activation is ended by one OnDeactivateUI.
  if (std::exchange(active_, false)) OnDeactivateUI(/*undoable=*/false);
  static_cast<void>(server->Close(OLECLOSE_NOSAVE));  // it has been saved
  // Does nothing if the program's OnClose has already led there.
  serverClosed();
}

void COleClientItem::CloseWithView() {
  Close();
  // Close may have kept the program open.
  if (std::exchange(active_, false)) OnDeactivateUI(/*undoable=*/false);
  // Cleared even if the program stays open, as the window would otherwise be used after it has
  // gone.
  view_ = nullptr;
}

// Can be reached twice for one closing, through OnClose and then from Close. The first call
// empties server_, and the second returns at once.
void COleClientItem::serverClosed() {
  ComPtr<IOleObject> server = std::exchange(server_, nullptr);
  if (!server) return;
  ComPtr<IPersistStorage> data = std::exchange(serverData_, nullptr);
  if (connection_) static_cast<void>(server->Unadvise(std::exchange(connection_, 0)));
  // The program gives up the storage and the site before the members' last references go, so one
  // that lives on can no longer reach the item.
  static_cast<void>(data->HandsOffStorage());
  static_cast<void>(server->SetClientSite(nullptr));
  std::exchange(site_, nullptr)->item = nullptr;
  active_ = false;
  view_ = nullptr;
  // Last, so that an override finds the item already without a program. It goes past changed(),
  // because closing does not modify the document.
  OnChange(OleChange::Closed, record_.aspect);
}

void COleClientItem::takePicture() {
  // A notice may come before loading is complete or after the program was closed.
  if (!server_) return;
  // Of a program that cannot draw, the last picture stays.
  if (auto picture = drawnBy(*server_, record_.aspect)) static_cast<void>(object_->setPresentation(*picture));
  // Told even when no new picture could be made, since the object itself has changed.
  changed(OleChange::Changed);
}

void COleClientItem::changed(OleChange what) {
  if (document_) document_->SetModifiedFlag();
  OnChange(what, record_.aspect);
}

// ---- Storing

HRESULT COleClientItem::WriteItem() {
  if (!object_) return OLE_E_BLANK;
  if (!document_ || !document_->rootStorage) return E_UNEXPECTED;
  // Changes that only the program has must reach the object's storage before that is written on.
  if (serverData_ && serverData_->IsDirty() == S_OK)
    if (HRESULT status = saveServer(); failed(status)) return status;
  // Given once and then kept. If nextItemNumber is 3, the item becomes "Embedding 3" and the next
  // one gets 4.
  if (!record_.number) record_.number = document_->nextItemNumber++;
  ComPtr<IStorage> to(object_->storage());
  // True when the item already lives in the file being saved: it is then written back to its
  // present storage. Otherwise a new element is created under its number.
  bool stays = inDocument_ && document_->sameAsLoad;
  HRESULT status = S_OK;
  if (!stays)
    status = document_->rootStorage->CreateStorage(storageName(record_.number), STGM_CREATE | kItemMode, to);
  if (succeeded(status)) status = object_->save(*to);
  if (succeeded(status)) status = to->Commit(STGC_ONLYIFCURRENT);
  if (failed(status) || stays) return status;
  // In a save to the same file the item moves into its new element at once. In a save to another
  // file it keeps its old storage until CommitItem, so that a failed save loses nothing.
  if (document_->sameAsLoad)
    moveTo(to);
  else
    nextStorage_ = to;
  return status;
}

void COleClientItem::moveTo(ComPtr<IStorage> storage) {
  // A running program has to let go of the old storage before the object changes over, and
  // SaveCompleted then hands it the new one. Another order would leave it with a storage that is
  // no longer the object's.
  if (serverData_) static_cast<void>(serverData_->HandsOffStorage());
  object_->takeStorage(storage);
  inDocument_ = true;
  if (serverData_) static_cast<void>(serverData_->SaveCompleted(storage.get()));
}

// Copies the object into a storage of its own, unless the save has written it to the next place.
HRESULT COleClientItem::keepIfUnwritten() {
  // Nothing to do if the item was written to the next place, already has a storage of its own or
  // has none open.
  if (nextStorage_ || !inDocument_ || !object_ || !object_->storage()) return S_OK;
  ComPtr<IStorage> own;
  HRESULT status = createOwnStorage(own);
  if (succeeded(status)) status = object_->save(*own);
  if (failed(status)) return status;
  moveTo(own);
  // moveTo has just set this to true, but the new storage is not the document's.
  inDocument_ = false;
  return S_OK;
}

void COleClientItem::CloseWritten() {
  // Remembers that something was written, though the storage itself is closed. `|=` keeps that
  // when a second call finds nextStorage_ empty.
  wasWritten_ |= std::exchange(nextStorage_, nullptr) != nullptr;
}

void COleClientItem::CommitItem(bool success) {
  ComPtr<IStorage> next = std::exchange(nextStorage_, nullptr);
  wasWritten_ = false;
  // After a failed save the written storage is just dropped, and object and program go on with the
  // old one.
  if (next && success) moveTo(next);
}

void COleClientItem::ReleaseStorage() {
  // What was just written elsewhere is found there again when that has become the document's file.
  CloseWritten();
  inDocument_ |= std::exchange(wasWritten_, false);
  // An item with a storage of its own does not depend on the document's file and keeps it open.
  if (!object_ || !inDocument_) return;
  // The program keeps running without a storage until ReopenStorage passes it one through moveTo.
  if (serverData_) static_cast<void>(serverData_->HandsOffStorage());
  static_cast<void>(object_->extent());  // it can be drawn meanwhile
  object_->handOffStorage();
}

HRESULT COleClientItem::ReopenStorage() {
  // Items that ReleaseStorage left alone still have their storage and are skipped.
  if (!object_ || object_->storage()) return S_OK;
  if (!document_ || !document_->rootStorage) return E_UNEXPECTED;
  ComPtr<IStorage> storage;
  HRESULT status = document_->rootStorage->OpenStorage(storageName(record_.number), kItemMode, storage);
  if (status == STG_E_FILENOTFOUND) return S_OK;  // nobody stored the item: its picture is all that is left
  if (succeeded(status)) moveTo(storage);
  return status;
}

HRESULT COleClientItem::ReadItem(const Record& record) {
  if (!document_ || !document_->rootStorage) return E_UNEXPECTED;
  ComPtr<IStorage> storage;
  HRESULT status = document_->rootStorage->OpenStorage(storageName(record.number), kItemMode, storage);
  if (succeeded(status)) status = StoredObject::load(storage, object_);
  if (failed(status)) return status;
  // Taken over only after the object has loaded, so a failure leaves the old record.
  record_ = record;
  inDocument_ = true;
  // Keeps new numbers clear of stored ones: after reading number 7 the next is at least 8.
  document_->nextItemNumber = std::max(document_->nextItemNumber, record.number + 1);
  return S_OK;
}

bool COleClientItem::TakeRecord(const Record& record) {
  if (document_ && record.number) {
    // Two items with one number would write over each other's storage. Number 0 is exempt, as it
    // names none yet.
    for (const COleClientItem* item : document_->items_)
      if (item != this && item->record_.number == record.number) return false;
    document_->nextItemNumber = std::max(document_->nextItemNumber, record.number + 1);
  }
  record_ = record;
  return true;
}

void COleClientItem::Serialize(CArchive& ar) {
  if (ar.IsStoring()) {
    // WriteItem would give the number too, but only after the record has gone into the archive.
    if (!record_.number && document_) record_.number = document_->nextItemNumber++;
    ar.Write(record_.number);
    ar.Write(uint16_t(record_.moniker));
    ar.Write(record_.aspect);
    // Serialize returns nothing, so a failure can leave it only as an exception.
    if (HRESULT status = WriteItem(); failed(status)) throw COleException(status);
    return;
  }
  // An item made by the archive has no document yet and joins the archive's. One that has a
  // document is not listed a second time. If the archive's is no COleDocument, ReadItem fails with
  // E_UNEXPECTED.
  if (!document_ && (document_ = dynamic_cast<COleDocument*>(ar.Document())))
    document_->items_.push_back(this);
  Record record;
  // Order and widths must match the writing above; the flag takes 16 bits.
  record.number = ar.Read<uint32_t>();
  record.moniker = ar.Read<uint16_t>() != 0;
  record.aspect = ar.Read<uint32_t>();
  if (HRESULT status = ReadItem(record); failed(status)) throw COleException(status);
}

}  // namespace vr

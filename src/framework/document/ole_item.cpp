/*
 * Stores the objects of other programs that a report shows, makes them from pictures and files,
 * and activates and draws them through the platform's COleClientItem. A short record goes into the
 * report's stream, while WriteItem and ReadItem deal with the object's own data. Failures mostly
 * arrive as an OLE status, which becomes a framework error with that status as its cause or, for
 * Activate, a message to the user. Where the source of a link has changed its class, the link is
 * bound anew and the operation tried once more.
 */
#include "framework/document/ole_item.h"

#include "framework/app/message.h"
#include "framework/document/document.h"
#include "framework/objects/record_form.h"
#include "platform/draw/bitmap.h"
#include "platform/ole/status.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

using Record = COleClientItem::Record;
// Serves reading and writing alike, so the order and widths here are the stored layout: 4 + 2 + 4
// = 10 bytes.
constexpr Step<Record> kRecordSteps[] = {
    field<&Record::number>(As::DWord),
    field<&Record::moniker>(As::Word),
    field<&Record::aspect>(As::DWord),
};

ErrorCode errorWithOleCause(HRESULT status) {
  if (succeeded(status)) return 0;
  return QMSetErrorWithCause(QMErrorFromHResult(status), QMErrorInfo::CreateOle(status));
}

}  // namespace

QMOleItem::QMOleItem(QMDoc& document) : COleClientItem(&document) {}

// ---- Storing

ErrorCode QMOleItem::SaveToStream(QMTSLVStream& records) {
  if (auto e = errorWithOleCause(WriteItem())) return e;  // first: a new item gets its number there
  Record record = GetRecord();
  FieldSink sink(records, true);
  return TransferFields(sink, record, kRecordSteps);
}

ErrorCode QMOleItem::LoadFromStream(QMTSLVStream& records) {
  Record record;
  FieldSink sink(records, false);
  if (auto e = TransferFields(sink, record, kRecordSteps)) return e;
  return errorWithOleCause(ReadItem(record));
}

// ---- Making

bool QMOleItem::CreateStaticFromDib(std::string dib) {
  COleDataSource source;
  source.CacheGlobalData(CF_DIB, std::move(dib));
  return CreateStaticFromData(source, CF_DIB);
}

bool QMOleItem::CreateStaticFromDib(const Bitmap& bitmap) {
  return CreateStaticFromDib(writeDib(bitmap));
}

ErrorCode QMOleItem::CreateFromFile(const std::string& path) {
  return COleClientItem::CreateFromFile(path) ? ErrorCode() : errorWithOleCause(GetLastStatus());
}

// ---- Links

bool QMOleItem::UpdateLink() {
  if (COleClientItem::UpdateLink()) return true;
  return GetLastStatus() == OLE_E_CLASSDIFF && BindLink() && COleClientItem::UpdateLink();
}

std::string QMOleItem::GetLinkSourceName() const {
  return GetLink() ? GetLink()->displayName() : std::string();
}

// ---- The object's program

bool QMOleItem::Activate(int32_t verb, CWnd* view) {
  // A null view, or one that is no QMView, is not asked. A refusal ends quietly, without a
  // message.
  if (auto* asked = dynamic_cast<QMView*>(view); asked && !asked->CanActivate(*this)) return false;
  auto attempt = [&] {
    return StatusOf([&] { COleClientItem::Activate(verb, view); });
  };
  HRESULT status = attempt();
  // The source of a link may be of another class now.
  if (status == OLE_E_CLASSDIFF && BindLink()) status = attempt();
  if (succeeded(status)) return true;
  // True means that the user needs no further message: low memory was reported there, and E_ABORT
  // passes in silence.
  if (!ReportError(status))
    applicationMessageBox(resourceText(textId::objectNotActivated), MB_ICONEXCLAMATION);
  return false;
}

HRESULT QMOleItem::StatusOf(const std::function<void()>& operation) {
  if (!guarded(operation)) return GetLastStatus();
  HRESULT thrown = QMGetCurrentError()->status();
  // An exception may carry a status that is no failure; E_FAIL keeps it from passing for success.
  return failed(thrown) ? thrown : E_FAIL;
}

bool QMOleItem::ReportError(HRESULT status) {
  if (status == E_OUTOFMEMORY) QMShowLowMemoryMessage();
  return status == E_OUTOFMEMORY || status == E_ABORT;
}

void QMOleItem::OnActivate() {
  if (GetDocument() && GetView()) {
    // Goes over a copy of the list, because closing an item may change the document's own.
    for (COleClientItem* other : std::vector(GetDocument()->items()))
      if (other != this && other->IsActive() && other->GetView() == GetView())
        other->Close(OLECLOSE_SAVEIFDIRTY);
  }
  COleClientItem::OnActivate();
}

// An object that could stay active without its menus and bars (OLEMISC_INSIDEOUT) is hidden.
void QMOleItem::OnDeactivateUI(bool undoable) {
  COleClientItem::OnDeactivateUI(undoable);
  IOleObject* server = GetServer();
  uint32_t status = 0;
  if (!server || failed(server->GetMiscStatus(GetDrawAspect(), &status)) || !(status & OLEMISC_INSIDEOUT))
    return;
  ComPtr<IOleClientSite> site;
  if (succeeded(server->GetClientSite(site.out())))
    static_cast<void>(server->DoVerb(OLEIVERB_HIDE, nullptr, site.get(), -1, 0, nullptr));
}

bool QMOleItem::Draw(CDC& dc, const Rect& to, uint32_t aspect) {
  // Sets the flag and learns whether it was set: a nested call for the same item returns here. The
  // guard below keeps an exception from leaving the flag set.
  if (std::exchange(drawing_, true)) return true;
  bool drawn = false;
  ErrorCode e = guarded([&] { drawn = COleClientItem::Draw(dc, to, aspect); });
  drawing_ = false;
  return drawn && !e;
}

}  // namespace vr

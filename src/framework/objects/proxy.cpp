/*
 * Gives report objects their COM side through a proxy made on demand, and gives named objects a
 * name that is unique in their document. COM requests go from the object to its proxy, and the
 * proxy's pointer back is cleared when the object dies. Names pass through TakeName, which leaves
 * the old registration before it changes the text and enters the new one. While an object is
 * registered, nameSpace_ tells which document's table holds it.
 */
#include "framework/objects/proxy.h"

#include "framework/objects/archive.h"
#include "framework/objects/document_base.h"
#include "platform/base/text.h"
#include "platform/system/locale.h"

namespace vr {

QMProxy::QMProxy(QMObjectWithProxy& object) : document_(object.GetDocument()), object_(&object) {}

CCmdTarget* QMProxy::GetParent() const {
  return document_;
}

void QMProxy::Detach(const QMObjectWithProxy* object) {
  if (object_ == object) object_ = nullptr;
}

QMObjectWithProxy* QMProxy::FromUnknown(IUnknown* unknown) {
  auto* proxy = dynamic_cast<QMProxy*>(QMDualObject::FromUnknown(unknown));
  return proxy ? proxy->object_ : nullptr;
}

// ---- Objects with a proxy

QMObjectWithProxy::~QMObjectWithProxy() {
  if (proxy_) proxy_->Detach(this);
}

QMProxy* QMObjectWithProxy::GetProxy() {
  // When creation fails, proxy_ stays empty and the next call tries again.
  if (!proxy_ && guarded([&] { proxy_ = CreateProxy(); })) return nullptr;
  return proxy_.get();
}

HRESULT QMObjectWithProxy::QueryInterface(const GUID& iid, void** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  QMProxy* proxy = GetProxy();
  return proxy ? proxy->ExternalQueryInterface(iid, out) : E_OUTOFMEMORY;
}

void* QMObjectWithProxy::GetInterface(const GUID& iid, bool addRef) {
  QMProxy* proxy = GetProxy();
  return proxy ? proxy->GetInterface(iid, addRef) : nullptr;
}

IDispatch* QMObjectWithProxy::GetIDispatch(bool addRef) {
  QMProxy* proxy = GetProxy();
  return proxy ? proxy->GetIDispatch(addRef) : nullptr;
}

// ---- Named objects

static bool isIdentifier(std::string_view text) {
  size_t at = 0;
  // nextCharacter moves `at` on, so the text is checked by characters, not bytes. "Text3" passes;
  // "3Text" and an empty text do not.
  if (text.empty() || !IsCharAlpha(nextCharacter(text, at))) return false;
  while (at < text.size())
    if (!IsCharAlphaNumeric(nextCharacter(text, at))) return false;
  return true;
}

QMNamedObjectWithProxy::~QMNamedObjectWithProxy() {
  UnregisterName();
}

const std::string& QMNamedObjectWithProxy::GetName() {
  // The answer can still be empty, when there is no document or no prefix to make a name from.
  if (name_.empty()) MakeDefaultName();
  return name_;
}

bool QMNamedObjectWithProxy::IsValidName(std::string_view name) const {
  if (!isIdentifier(name)) return false;
  const QMDocBase* document = GetDocument();
  const QMNamedObjectWithProxy* holder = document ? document->FindNamedObject(name) : nullptr;
  // Its own registered name is valid for the object.
  return !holder || holder == this;
}

bool QMNamedObjectWithProxy::SetName(std::string_view name) {
  // In another letter case it is the same name, which stays as it is written.
  if (!name_.empty() && toLower(name) == toLower(name_)) return true;
  if (!IsValidName(name)) return false;
  TakeName(std::string(name), GetDocument());
  return true;
}

void QMNamedObjectWithProxy::TakeName(std::string name, QMDocBase* nameSpace) {
  // This must come before name_ changes, because the table finds the object by its present name.
  UnregisterName();
  name_ = std::move(name);
  // If the name is taken, the object keeps the text unregistered, and a search finds the other
  // holder.
  if (!name_.empty()) RegisterName(nameSpace);
}

bool QMNamedObjectWithProxy::RegisterName(QMDocBase* nameSpace) {
  if (!nameSpace) nameSpace = GetDocument();
  if (!nameSpace || name_.empty() || !nameSpace->RegisterNamedObject(*this)) return false;
  // The old document is left only after the new one has accepted the name, so a refusal leaves the
  // former registration in place.
  if (nameSpace != nameSpace_) UnregisterName();
  nameSpace_ = nameSpace;
  return true;
}

bool QMNamedObjectWithProxy::UnregisterName() {
  // Having been registered nowhere counts as success.
  QMDocBase* nameSpace = std::exchange(nameSpace_, nullptr);
  return !nameSpace || nameSpace->UnregisterNamedObject(*this);
}

void QMNamedObjectWithProxy::MakeDefaultName() {
  QMDocBase* document = GetDocument();
  std::string prefix = GetDefaultNamePrefix();
  if (!document || prefix.empty()) return;
  std::string name;
  // Numbers whose names are taken are skipped: if stored names hold Text1 and Text2, a new count
  // ends at Text3.
  do name = prefix + std::to_string(document->NextKindNumber(GetNameKind()));
  while (document->FindNamedObject(name));
  TakeName(std::move(name), document);
}

ErrorCode QMNamedObjectWithProxy::SerializeEx(QMArchive& archive) {
  constexpr uint16_t kNameStream = 257;
  if (auto e = QMObjectWithProxy::SerializeEx(archive)) return e;
  QMArchive* names = archive.GetSlipStream(kNameStream);
  // Storing fails without the side stream, while reading goes on without it and leaves name and
  // dispatch id as they were.
  if (archive.IsStoring()) {
    if (!names) return error::memoryFull;
    // The stored name is written, not GetName(), so saving gives no default name to an object
    // without one.
    if (auto e = names->WriteString(name_)) return e;
    return names->WriteLong(dispatchId);
  }
  if (!names) return 0;
  std::string name;
  if (auto e = names->ReadString(name)) return e;
  if (auto e = names->ReadLong(dispatchId)) return e;
  // The name goes to the archive's document, which need not be asked of the object.
  TakeName(std::move(name), archive.GetDocument());
  return 0;
}

ErrorCode QMNamedObjectWithProxy::WriteName(QMArchive& archive) {
  return archive.WriteString(name_);
}

ErrorCode QMNamedObjectWithProxy::ReadName(QMArchive& archive) {
  std::string name;
  if (auto e = archive.ReadString(name)) return e;
  SetName(name);  // a pasted copy finds it taken, and gets a default name
  return 0;
}

}  // namespace vr

#include "framework/objects/com_object.h"

#include "framework/objects/archive.h"

namespace vr {

void QMCOMObject::Serialize(CArchive& archive) {
  QMThrowError(SerializeEx(static_cast<QMArchive&>(archive)));
}

void* QMCOMObject::GetInterface(const GUID& iid, bool addRef) {
  void* part = findPart(iid);
  if (part && addRef) ExternalAddRef();
  return part;
}

IDispatch* QMCOMObject::GetIDispatch(bool addRef) {
  return static_cast<IDispatch*>(GetInterface(IDispatch::iid, addRef));
}

void QMCOMObject::OnFirstReference() {
  if (CCmdTarget* parent = GetParent()) parent->ExternalAddRef();
}

// The parent goes last: the child's destructor may still need it.
void QMCOMObject::OnFinalRelease() {
  CCmdTarget* parent = GetParent();
  CCmdTarget::OnFinalRelease();
  if (parent) parent->ExternalRelease();
}

QMDualObject* QMDualObject::FromUnknown(IUnknown* unknown) {
  ComPtr<IObjectIdentity> identity;
  if (!unknown || failed(unknown->QueryInterface(IObjectIdentity::iid, identity.outVoid()))) return nullptr;
  QMDualObject* object = nullptr;
  return succeeded(identity->GetObject(&object)) ? object : nullptr;
}

}  // namespace vr

#include "automation/pictures/picture_proxies.h"

#include "report/fields/field_definition.h"

namespace vr {

Result<ComPtr<IPictureDisp>> RDOleObjectProxy::FormattedPicture() const {
  if (!isInFormatEvent()) return E_ACCESSDENIED;
  const ComPtr<IUnknown>& picture = object().formattingPicture;
  if (!picture) return E_NOTIMPL;
  ComPtr<IPictureDisp> found;
  if (const HRESULT status = picture->QueryInterface(IPictureDisp::iid, found.outVoid()); failed(status))
    return status;
  return found;
}

Status RDOleObjectProxy::SetFormattedPicture(IPictureDisp* given) {
  if (!isInFormatEvent()) return E_ACCESSDENIED;
  if (!given) return E_INVALIDARG;
  ComPtr<IPicture> picture;
  if (const HRESULT status = given->QueryInterface(IPicture::iid, picture.outVoid()); failed(status))
    return status;
  object().formattingPicture = picture.as<IUnknown>();
  return {};
}

// The item belongs to no document, so that none stores it, and pages may show it as long as they like.
Status RDOleObjectProxy::SetOleLocation(const std::string& path) {
  if (!isInFormatEvent()) return E_ACCESSDENIED;
  const std::shared_ptr<QMOleItem> item(new QMOleItem, [](QMOleItem* item) { item->Delete(); });
  if (item->CreateFromPictureFile(path) && item->CreateFromFile(path))
    return QMSetError(error::invalidFileName);
  object().formattingItem = item;
  object().formattingPicture = nullptr;  // It would be shown instead.
  return {};
}

}  // namespace vr

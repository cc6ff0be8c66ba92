// Classes that are not built yet.
#include "automation/exports.h"
#include "errors.h"
#include "platform/com/error_info.h"
#include "platform/res/resource.h"
#include "text_ids.h"

namespace vr {
namespace {

// Builds the one failure that both creators below return: E_NOTIMPL with the caller's interface id
// and two texts from the resources. A text that cannot be loaded becomes an empty string.
HRESULT notImplemented(const GUID& iid) {
  return raiseError(E_NOTIMPL, {iid, LoadString(error::notImplemented.value).value_or(""),
                                LoadString(textId::designerComponent).value_or("")});
}

}  // namespace

// The out pointer is never written; go by the HRESULT.
HRESULT createReport(const GUID& iid, void**) {
  return notImplemented(iid);
}
HRESULT createApplication(const GUID& iid, void**) {
  return notImplemented(iid);
}

}  // namespace vr

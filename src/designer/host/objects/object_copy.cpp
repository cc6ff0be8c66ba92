#include "designer/host/objects/object_design.h"
#include "framework/app/message.h"
#include "platform/ole/ole.h"
#include "text_ids.h"

namespace vr {

// What could not be pasted again is refused, or a host that cuts it would lose it. After a failure the
// clipboard is as it was.
Status ObjectDesign::copyToClipboard() {
  if (!object().CanCopy()) return QMSetError(error::notSupported);
  const auto data = std::make_shared<COleDataSource>();
  if (auto e = object().CopyToClipboard(*data, {})) return e;
  data->SetClipboard(data);  // The clipboard keeps it alive from now on.
  return {};
}

}  // namespace vr
